// Drawn tile by tile with a depth buffer.
#include "platform/visualisation/capture.h"

#include <cmath>
#include <future>

#include "platform/images/depth_buffer.h"
#include "platform/visualisation/renders.h"

namespace {

enum ViewMode { kShaded = 0x1, kEdges = 0x2, kLinesOnly = 0x20, kHiddenEdges = 0x40 };

struct Color {
  float red, green, blue;
};

// Corners stand in pixels of the whole picture, their depth too.
struct Triangle {
  VekDepthBuffer::Point corners[3];
  VekMathVector normals[3];
  Color color;
  bool isEven;  // as bright everywhere: this is its colour in the light
};

struct Edge {
  std::vector<VekDepthBuffer::Point> points;
  Color color;
  int width;
};

// Where the eye stands, and how large things are drawn.
struct Camera {
  VekMathVector right, up, back;  // back points to the eye
  VekMathVector center;
  double scale, middleX, middleY;

  Camera(const Vek3DViewer& viewer, int width, int height) {
    const Vek3DViewpoint& viewpoint = *viewer.GetMain3DViewpoint();
    back = viewpoint.GetSightDirection() * -1;
    right = VekMathDirection(viewpoint.GetUpDirection() ^ back);
    up = back ^ right;
    VekMathPoint c = viewer.GetFrame().GetCenter();
    center = c - VekMathPoint();
    scale = std::min(width, height) / (2 * 1.05 * std::max<double>(viewer.GetFrame().GetRadius(), 1e-6));
    middleX = width / 2.0, middleY = height / 2.0;
  }

  VekDepthBuffer::Point Project(const VekMathPoint& point) const {
    VekMathVector p = (point - VekMathPoint() - center) * scale;
    return {p * right + middleX, p * up + middleY, p * back};
  }
  VekMathVector Turn(const VekMathVector& v) const { return {v * right, v * up, v * back}; }
};

class Lighting {
 public:
  explicit Lighting(const Vek3DViewer& viewer)
      : lights_(viewer.GetLights()), ambient_(viewer.GetAmbientLight()) {}

  bool DependsOnNormal() const { return !lights_.empty(); }
  Color Shade(const Color& own, VekMathVector normal) const {
    double light = 0, shine = 0;
    if (normal.GetZ() < 0) normal = normal * -1;  // the back of a face is lit as its front
    for (const Vek3DViewer::Light& source : lights_) {
      const double facing = std::max(0.0, -(normal * source.direction));
      light += source.ambient + source.diffuse * facing;
      const double fourth = facing * facing * facing * facing;
      shine += source.specular * fourth * fourth * fourth * fourth * fourth;
    }
    auto lit = [&](float component, float base) {
      return static_cast<float>(component * (base + light) + 255 * shine);
    };
    return {lit(own.red, ambient_[0]), lit(own.green, ambient_[1]), lit(own.blue, ambient_[2])};
  }

 private:
  const std::vector<Vek3DViewer::Light>& lights_;
  const float* ambient_;
};

// Collects what the viewer shows, as the camera sees it.
class Scene : public VekPlacedRender {
 public:
  Scene(const Camera& camera, const Lighting& lighting) : camera_(camera), lighting_(lighting) {}

  void DrawRepresentation(VekRep& rep) override {
    int width = fixedWidth_;
    auto* rep3D = dynamic_cast<Vek3DRep*>(&rep);
    if (rep3D && rep3D->GetFixedThickness() > 0 && !fixedWidth_) fixedWidth_ = rep3D->GetFixedThickness();
    VekRender::DrawRepresentation(rep);
    fixedWidth_ = width;
  }
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }

  void Draw3DFace(Vek3DFaceGP& face) override {
    if (attributes_.GetOpacity() == 0) return;
    const VekFaceMesh& mesh = face.GetMesh();
    const std::vector<int> corners = face.ListTriangles();
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      Triangle triangle;
      VekMathPoint points[3];
      for (int k = 0; k < 3; ++k) {
        const float* v = &mesh.vertices[corners[i + k]];
        points[k] = matrix_ * VekMathPoint(v[0], v[1], v[2]);
        triangle.corners[k] = camera_.Project(points[k]);
      }
      VekMathDirection flat = (points[1] - points[0]) ^ (points[2] - points[0]);
      for (int k = 0; k < 3; ++k) {
        bool smooth = mesh.normals.size() == mesh.vertices.size();
        const float* n = smooth ? &mesh.normals[corners[i + k]] : nullptr;
        triangle.normals[k] =
            camera_.Turn(n ? VekMathDirection(matrix_ * VekMathVector(n[0], n[1], n[2])) : flat);
      }
      triangle.color = GetColor();
      triangle.isEven = !lighting_.DependsOnNormal() || (triangle.normals[0] == triangle.normals[1] &&
                                                         triangle.normals[0] == triangle.normals[2]);
      if (triangle.isEven) triangle.color = lighting_.Shade(triangle.color, triangle.normals[0]);
      triangles.push_back(triangle);
    }
  }

  void Draw3DLine(Vek3DLineGP& line) override {
    const float* xyz = nullptr;
    int count = 0;
    line.GetPoints(xyz, count);
    Edge edge{{}, GetColor(), fixedWidth_ ? fixedWidth_ : std::max<int>(attributes_.GetThickness(), 1)};
    for (int i = 0; i < count; ++i)
      edge.points.push_back(
          camera_.Project(matrix_ * VekMathPoint(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2])));
    edges.push_back(std::move(edge));
  }

  std::vector<Triangle> triangles;
  std::vector<Edge> edges;

 private:
  Color GetColor() const {
    unsigned red = 0, green = 0, blue = 0;
    attributes_.GetColor(red, green, blue);
    return {float(red), float(green), float(blue)};
  }

  const Camera& camera_;
  const Lighting& lighting_;
  VekGraphicAttributeSet attributes_;
  int fixedWidth_ = 0;
};

// One tile of the picture. Around it, a few more cells tell what its border pixels lie beside: tiles that
// meet show no seam.
class Tile {
 public:
  Tile(const Scene& scene, const Lighting& lighting, const Vek3DViewer& viewer, VekPixelImage& image,
       int left, int low)
      : scene_(scene),
        lighting_(lighting),
        viewer_(viewer),
        image_(image),
        left_(left - kMargin),
        low_(low - kMargin),
        depths_(image.GetWidth() + 2 * kMargin, image.GetHeight() + 2 * kMargin) {}

  void Draw() {
    for (std::size_t i = 0; i < scene_.triangles.size(); ++i) {
      const auto& c = scene_.triangles[i].corners;
      depths_.DrawTriangle(Move(c[0]), Move(c[1]), Move(c[2]), 0, static_cast<int>(i));
    }
    FillFaces();
    int mode = viewer_.GetViewMode();
    if (mode & (kEdges | kLinesOnly)) {
      DrawOutlines();
      for (const Edge& edge : scene_.edges) DrawEdge(edge);
    } else if (scene_.triangles.empty()) {
      for (const Edge& edge : scene_.edges) DrawEdge(edge);
    }
  }

 private:
  static constexpr int kMargin = 2;

  VekDepthBuffer::Point Move(VekDepthBuffer::Point p) const {
    p.x -= left_, p.y -= low_;
    return p;
  }

  // Of a cell that lies in the picture.
  unsigned char* GetPixel(int x, int y) {
    return image_.GetPixels() + 3 * (std::size_t(y - kMargin) * image_.GetWidth() + x - kMargin);
  }
  static void Write(const Color& color, unsigned char* pixel) {
    const float components[] = {color.red, color.green, color.blue};
    for (int i = 0; i < 3; ++i)
      pixel[i] = static_cast<unsigned char>(std::clamp(components[i] + 0.5f, 0.0f, 255.0f));
  }
  void Put(int x, int y, const Color& color) {
    if (x >= kMargin && y >= kMargin && x < depths_.GetWidth() - kMargin && y < depths_.GetHeight() - kMargin)
      Write(color, GetPixel(x, y));
  }

  void FillFaces() {
    const float* back = viewer_.GetBackgroundColor();
    const Color background{255 * back[0], 255 * back[1], 255 * back[2]};
    bool linesOnly = viewer_.GetViewMode() & kLinesOnly;
    for (int y = kMargin; y < depths_.GetHeight() - kMargin; ++y) {
      const VekDepthBuffer::Cell* row = depths_.GetRow(y);
      unsigned char* pixel = GetPixel(kMargin, y);
      for (int x = kMargin; x < depths_.GetWidth() - kMargin; ++x, pixel += 3)
        Write(row[x].IsEmpty() || linesOnly ? background : Shade(scene_.triangles[row[x].face], x, y), pixel);
    }
  }

  Color Shade(const Triangle& t, int x, int y) const {
    return t.isEven ? t.color : lighting_.Shade(t.color, GetNormal(t, left_ + x + 0.5, low_ + y + 0.5));
  }

  static VekMathVector GetNormal(const Triangle& t, double x, double y) {
    const auto &a = t.corners[0], &b = t.corners[1], &c = t.corners[2];
    double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    double v = ((x - a.x) * (c.y - a.y) - (y - a.y) * (c.x - a.x)) / area;
    double w = ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / area;
    return VekMathDirection(t.normals[0] * (1 - v - w) + t.normals[1] * v + t.normals[2] * w);
  }

  // How much the depth changes from this cell to the next, in either direction.
  double GetSlope(const VekDepthBuffer::Cell& cell) const {
    const auto& c = scene_.triangles[cell.face].corners;
    double ux = c[1].x - c[0].x, uy = c[1].y - c[0].y, uz = c[1].depth - c[0].depth;
    double vx = c[2].x - c[0].x, vy = c[2].y - c[0].y, vz = c[2].depth - c[0].depth;
    double area = ux * vy - uy * vx;
    return (std::abs(uz * vy - vz * uy) + std::abs(vz * ux - uz * vx)) / std::abs(area);
  }

  // Round bodies have no edge where they turn away from the eye: there the depth jumps.
  void DrawOutlines() {
    const Color black{0, 0, 0};
    auto isFarBehind = [&](const VekDepthBuffer::Cell& next, const VekDepthBuffer::Cell& cell) {
      return next.face != cell.face &&
             (next.IsEmpty() || cell.depth - next.depth > 3 + GetSlope(cell) + GetSlope(next));
    };
    for (int y = kMargin; y < depths_.GetHeight() - kMargin; ++y) {
      const VekDepthBuffer::Cell *row = depths_.GetRow(y), *below = depths_.GetRow(y - 1),
                                 *above = depths_.GetRow(y + 1);
      for (int x = kMargin; x < depths_.GetWidth() - kMargin; ++x)
        if (const VekDepthBuffer::Cell& cell = row[x];
            !cell.IsEmpty() && (isFarBehind(row[x + 1], cell) || isFarBehind(row[x - 1], cell) ||
                                isFarBehind(above[x], cell) || isFarBehind(below[x], cell)))
          Write(black, GetPixel(x, y));
    }
  }

  // An edge lies on its own faces, which may stand nearly upright here: one cell beside it that is not nearer
  // shows it.
  bool IsVisible(int x, int y, double depth) const {
    for (int j = y - 1; j <= y + 1; ++j)
      for (int i = x - 1; i <= x + 1; ++i)
        if (!depths_.Contains(i, j) || depths_.At(i, j).depth <= depth + 1) return true;
    return false;
  }

  void DrawEdge(const Edge& edge) {
    constexpr double kDash = 8, kGap = 5;
    const bool showsHidden = viewer_.GetViewMode() & kHiddenEdges;
    double run = 0;
    for (std::size_t i = 0; i + 1 < edge.points.size(); ++i) {
      const VekDepthBuffer::Point &a = edge.points[i], &b = edge.points[i + 1];
      // Only the part that crosses the tile: the whole line may be much longer.
      double from = 0, to = 1;
      const bool isHere = Clip(a.x - left_, b.x - left_, depths_.GetWidth(), from, to) &&
                          Clip(a.y - low_, b.y - low_, depths_.GetHeight(), from, to);
      if (!isHere && !showsHidden) continue;
      const double length = std::hypot(b.x - a.x, b.y - a.y);
      // All tiles look at the same places.
      const double steps = std::ceil(length) + 1;
      for (double k = std::floor(from * steps); isHere && k <= std::ceil(to * steps); ++k) {
        const double t = k / steps;
        const int x = static_cast<int>(std::floor(a.x + (b.x - a.x) * t) - left_);
        const int y = static_cast<int>(std::floor(a.y + (b.y - a.y) * t) - low_);
        const bool visible = IsVisible(x, y, a.depth + (b.depth - a.depth) * t);
        if (!visible && !(showsHidden && std::fmod(run + length * t, kDash + kGap) < kDash)) continue;
        const int width = visible ? edge.width : 1;
        for (int j = 0; j < width; ++j)
          for (int l = 0; l < width; ++l) Put(x + l - width / 2, y + j - width / 2, edge.color);
      }
      run += length;
    }
  }

  static bool Clip(double a, double b, double size, double& from, double& to) {
    constexpr double kBeside = 4;
    if (!std::isfinite(a) || !std::isfinite(b)) return false;
    if (a == b) return a >= -kBeside && a <= size + kBeside;
    double t = (-kBeside - a) / (b - a), u = (size + kBeside - a) / (b - a);
    from = std::max(from, std::min(t, u)), to = std::min(to, std::max(t, u));
    return from <= to;
  }

  const Scene& scene_;
  const Lighting& lighting_;
  const Vek3DViewer& viewer_;
  VekPixelImage& image_;
  int left_, low_;  // of the first cell
  VekDepthBuffer depths_;
};

}  // namespace

VekCaptureViewer::VekCaptureViewer(Vek3DViewer* viewer, int, void (*progress)(int))
    : viewer_(viewer), progress_(progress) {}
VekCaptureViewer::~VekCaptureViewer() = default;

VekPixelImage* VekCaptureViewer::GrabTiledViewer(int width, int height) {
  if (!viewer_ || !viewer_->GetFrame().IsValid()) return nullptr;
  Camera camera(*viewer_, width, height);
  const Lighting lighting(*viewer_);
  Scene scene(camera, lighting);
  for (VekRep* rep : viewer_->GetMain3DViewpoint()->GetReps()) scene.DrawRepresentation(*rep);

  int tileWidth = tileWidth_ > 0 ? tileWidth_ : width, tileHeight = tileHeight_ > 0 ? tileHeight_ : height;
  auto* image = new VekPixelImage(width, height, format_);
  if (image->GetFormat() == VekPixelImage::kNotCreated) return VekPixelImage_var(image), nullptr;
  struct Part {
    int left, low;
    VekPixelImage_var picture;
    std::future<void> isDrawn;
  };
  std::vector<Part> parts;
  for (int low = 0; low < height; low += tileHeight)
    for (int left = 0; left < width; left += tileWidth) parts.push_back({left, low, nullptr, {}});

  auto begin = [&](Part& part) {
    part.picture = new VekPixelImage(std::min(tileWidth, width - part.left),
                                     std::min(tileHeight, height - part.low), VekPixelImage::kRGB);
    part.isDrawn = std::async(
        tilesAtOnce_ > 1 ? std::launch::async : std::launch::deferred,
        [&, tile = &part] { Tile(scene, lighting, *viewer_, *tile->picture, tile->left, tile->low).Draw(); });
  };
  for (std::size_t i = 0, next = 0; i < parts.size(); ++i) {
    for (; next < std::min(i + tilesAtOnce_, parts.size()); ++next) begin(parts[next]);
    parts[i].isDrawn.get();
    image->InsertPixelImage(parts[i].picture, parts[i].left, parts[i].low);
    parts[i].picture = nullptr;
    if (progress_) progress_(static_cast<int>(i) + 1);
  }
  return image;
}
