// Drawn tile by tile with a depth buffer.
#include "platform/visualisation/capture.h"

#include <cmath>
#include <deque>
#include <future>
#include <map>

#include "platform/images/depth_buffer.h"
#include "platform/visualisation/renders.h"
#include "platform/visualisation/texture.h"

namespace {

enum ViewMode { kShaded = 0x1, kEdges = 0x2, kTextures = 0x8, kLinesOnly = 0x20, kHiddenEdges = 0x40 };

constexpr unsigned kOpaque = 255;

struct Color {
  float red = 0, green = 0, blue = 0;
};

// In pixels of the whole picture, the depth too.
struct Vertex {
  VekDepthBuffer::Point place;
  float normal[3];
};

// What a body is made of.
struct Surface {
  float shine = 1;
  int sharpness = 20;
  const VekTexture* texture = nullptr;
};

// What falls on a spot: as much of its own colour is seen, and this much is thrown back as by a mirror.
struct Light {
  Color share;
  float shine;
  Color On(const Color& own) const {
    return {own.red * share.red + shine, own.green * share.green + shine, own.blue * share.blue + shine};
  }
};

struct Triangle {
  int corners[3];  // among the vertices of the scene
  Color color;
  int surface;
  int picture;  // what it shows of a texture; -1 shows its colour
  unsigned char opacity;
  bool isEven;  // as bright everywhere: this is its colour in the light
};

// The part of a texture that a triangle shows.
struct Picture {
  VekTexturePlace origin, alongRow, alongColumn;  // at the first corner, and its change from pixel to pixel
  int size;                                       // of the texture
  Light light;                                    // on even triangles
};

struct Edge {
  std::size_t first;  // among the points of all edges
  int count;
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

VekMathVector ToVector(const float* xyz) {
  return {xyz[0], xyz[1], xyz[2]};
}

class Lighting {
 public:
  explicit Lighting(const Vek3DViewer& viewer)
      : lights_(viewer.GetLights()), ambient_(viewer.GetAmbientLight()) {}

  bool DependsOnNormal() const { return !lights_.empty(); }
  Light Fall(VekMathVector normal, const Surface& surface) const {
    double light = 0, shine = 0;
    if (normal.GetZ() < 0) normal = normal * -1;  // the back of a face is lit as its front
    for (const Vek3DViewer::Light& source : lights_) {
      const double facing = std::max(0.0, -(normal * source.direction));
      light += source.ambient + source.diffuse * facing;
      shine += source.specular * Power(facing, surface.sharpness);
    }
    auto add = [&](float base) { return static_cast<float>(base + light); };
    return {{add(ambient_[0]), add(ambient_[1]), add(ambient_[2])},
            static_cast<float>(255 * shine * surface.shine)};
  }

 private:
  // Much faster than that of real exponents.
  static double Power(double base, int exponent) {
    double power = 1;
    for (; exponent > 0; exponent /= 2, base *= base)
      if (exponent % 2) power *= base;
    return power;
  }

  const std::vector<Vek3DViewer::Light>& lights_;
  const float* ambient_;
};

// Collects what the viewer shows, as the camera sees it.
class Scene : public VekPlacedRender {
 public:
  Scene(const Camera& camera, const Lighting& lighting, int viewMode)
      : camera_(camera), lighting_(lighting), viewMode_(viewMode) {}

  void DrawRepresentation(VekRep& rep) override {
    const int width = fixedWidth_;
    const std::size_t firstFace = firstFace_;
    firstFace_ = triangles.size();
    auto* rep3D = dynamic_cast<Vek3DRep*>(&rep);
    const Substance around = substance_;
    if (rep3D && rep3D->GetFixedThickness() > 0 && !fixedWidth_) fixedWidth_ = rep3D->GetFixedThickness();
    if (auto* bag = dynamic_cast<Vek3DBagRep*>(&rep)) EnterMaterial(*bag);
    VekRender::DrawRepresentation(rep);
    substance_ = around;
    fixedWidth_ = width;
    firstFace_ = firstFace;
  }
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }

  void Draw3DFace(Vek3DFaceGP& face) override {
    const auto opacity = static_cast<unsigned char>(std::min(GetOpacity(), kOpaque));
    if (!opacity) return;
    hasGlass |= opacity < kOpaque;
    outlineWidth = std::max(outlineWidth, fixedWidth_);
    const VekFaceMesh& mesh = face.GetMesh();
    const bool isLit = lighting_.DependsOnNormal();
    const bool hasNormals = isLit && mesh.normals.size() == mesh.vertices.size();
    const int first = static_cast<int>(vertices.size());
    for (std::size_t i = 0; i + 2 < mesh.vertices.size(); i += 3)
      vertices.push_back(Look(&mesh.vertices[i], hasNormals ? &mesh.normals[i] : nullptr));

    const std::vector<int> corners = face.ListTriangles();
    const Color own = GetColorOfFace();
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      Triangle triangle{{}, own, substance_.surface, -1, opacity, !hasNormals};
      for (int k = 0; k < 3; ++k) triangle.corners[k] = first + corners[i + k] / 3;
      const Vertex &a = vertices[triangle.corners[0]], &b = vertices[triangle.corners[1]],
                   &c = vertices[triangle.corners[2]];
      triangle.isEven |=
          std::equal(a.normal, a.normal + 3, b.normal) && std::equal(a.normal, a.normal + 3, c.normal);
      Light light{};
      if (triangle.isEven) {
        const bool isFlat = isLit && !hasNormals;
        light =
            lighting_.Fall(isFlat ? GetFlatNormal(a, b, c) : ToVector(a.normal), surfaces[triangle.surface]);
        triangle.color = light.On(triangle.color);
      }
      if (substance_.showsImage) LayPicture(triangle, mesh, &corners[i], light);
      triangles.push_back(triangle);
    }
  }

  void Draw3DLine(Vek3DLineGP& line) override {
    const bool drawsEdges = viewMode_ & (kEdges | kLinesOnly);
    if (!drawsEdges && !triangles.empty()) return;
    const float* xyz = nullptr;
    int count = 0;
    line.GetPoints(xyz, count);
    // The colour of a whole body goes over its edges too, which nobody would see then.
    const bool standsOut = viewMode_ & kEdges && triangles.size() > firstFace_;
    edges.push_back({edgePoints.size(), count, standsOut ? Color() : GetColor(),
                     fixedWidth_ ? fixedWidth_ : std::max<int>(attributes_.GetThickness(), 1)});
    for (int i = 0; i < count; ++i)
      edgePoints.push_back(
          camera_.Project(matrix_ * VekMathPoint(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2])));
  }

  std::vector<Vertex> vertices;
  std::vector<Triangle> triangles;
  std::vector<Surface> surfaces{{}};  // the first one is that of bodies without material
  std::vector<Picture> pictures;
  std::vector<Edge> edges;
  std::vector<VekDepthBuffer::Point> edgePoints;
  bool hasGlass = false;  // triangles through which others are seen
  int outlineWidth = 1;   // as wide as edges

 private:
  // What the groups above say of it.
  struct Substance {
    const VekGraphicMaterial* material = nullptr;
    const VekMaterialApplication* application = nullptr;
    VekMathTransformation toImage;  // from space
    int surface = 0;
    bool isForced = false, wantsImage = false, showsImage = false;
  };

  void EnterMaterial(const Vek3DBagRep& bag) {
    substance_.wantsImage |= (bag.GetViewMode() & kTextures) != 0;
    const VekGraphicMaterial* material = bag.GetGraphicMaterial();
    if (!material || substance_.isForced) return;
    substance_.material = material;
    substance_.application = bag.GetMaterialApplication();
    substance_.surface = FindSurface(*material);
    substance_.isForced = bag.GetMaterialInheritance() != 0;
    const VekMaterialApplication* application = substance_.application;
    substance_.showsImage = surfaces[substance_.surface].texture && application && application->width > 0 &&
                            application->height > 0 && (substance_.wantsImage || viewMode_ & kTextures);
    if (!substance_.showsImage) return;
    const Vek4x4Matrix body = bag.GetMatrix() ? *bag.GetMatrix() * matrix_ : matrix_;
    VekMathVector axes[3];
    VekMathPoint origin;
    body.GetComponents(axes[0], axes[1], axes[2], origin);
    const VekMathTransformation inSpace({axes[0], axes[1], axes[2]}, origin - VekMathPoint());
    substance_.toImage = (inSpace * application->place).Inverse();
  }

  int FindSurface(const VekGraphicMaterial& material) {
    const auto [known, isNew] = surfaceOf_.try_emplace(&material, static_cast<int>(surfaces.size()));
    if (!isNew) return known->second;
    Surface surface{material.shine, material.sharpness, nullptr};
    if (material.image && material.image->GetWidth() > 0)
      surface.texture = &textures_.emplace_back(*material.image);
    surfaces.push_back(surface);
    return known->second;
  }

  void LayPicture(Triangle& triangle, const VekFaceMesh& mesh, const int* corners, const Light& light) {
    VekMathPoint inImage[3];
    VekTexturePlace places[3];
    for (int k = 0; k < 3; ++k) {
      const float* point = &mesh.vertices[corners[k]];
      inImage[k] = substance_.toImage * (matrix_ * VekMathPoint(point[0], point[1], point[2]));
    }
    VekLayImage(*substance_.application, inImage, places);
    const auto &a = vertices[triangle.corners[0]].place, &b = vertices[triangle.corners[1]].place,
               &c = vertices[triangle.corners[2]].place;
    const double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    auto change = [&](double bx, double cx) {
      return VekTexturePlace{((places[1].u - places[0].u) * cx - (places[2].u - places[0].u) * bx) / area,
                             ((places[1].v - places[0].v) * cx - (places[2].v - places[0].v) * bx) / area};
    };
    const VekTexturePlace alongRow = change(b.y - a.y, c.y - a.y), alongColumn = change(a.x - b.x, a.x - c.x);
    if (!std::isfinite(alongRow.u + alongRow.v + alongColumn.u + alongColumn.v))
      return;  // seen from the side
    triangle.picture = static_cast<int>(pictures.size());
    pictures.push_back({places[0], alongRow, alongColumn,
                        surfaces[triangle.surface].texture->ChooseSize(alongRow, alongColumn), light});
  }

  unsigned GetOpacity() const {
    unsigned opacity = attributes_.GetOpacity();
    if (substance_.material) substance_.material->looks.GetOpacity(opacity);
    return opacity;
  }
  Color GetColorOfFace() const {
    unsigned red = 0, green = 0, blue = 0;
    if (!substance_.material || FAILED(substance_.material->looks.GetColor(red, green, blue)))
      return GetColor();
    return {float(red), float(green), float(blue)};
  }

  Vertex Look(const float* point, const float* normal) const {
    Vertex vertex{camera_.Project(matrix_ * VekMathPoint(point[0], point[1], point[2])), {}};
    if (!normal) return vertex;
    const VekMathVector turned =
        camera_.Turn(VekMathDirection(matrix_ * VekMathVector(normal[0], normal[1], normal[2])));
    vertex.normal[0] = static_cast<float>(turned.GetX());
    vertex.normal[1] = static_cast<float>(turned.GetY());
    vertex.normal[2] = static_cast<float>(turned.GetZ());
    return vertex;
  }
  static VekMathVector GetFlatNormal(const Vertex& a, const Vertex& b, const Vertex& c) {
    auto way = [&](const Vertex& to) {
      return VekMathVector(to.place.x - a.place.x, to.place.y - a.place.y, to.place.depth - a.place.depth);
    };
    return VekMathDirection(way(b) ^ way(c));
  }
  Color GetColor() const {
    unsigned red = 0, green = 0, blue = 0;
    attributes_.GetColor(red, green, blue);
    return {float(red), float(green), float(blue)};
  }

  const Camera& camera_;
  const Lighting& lighting_;
  const int viewMode_;
  VekGraphicAttributeSet attributes_;
  int fixedWidth_ = 0;
  std::size_t firstFace_ = 0;  // of the representation that is drawn now
  Substance substance_;
  std::map<const VekGraphicMaterial*, int> surfaceOf_;
  std::deque<VekTexture> textures_;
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
        margin_(scene.outlineWidth / 2 + 2),
        left_(left - margin_),
        low_(low - margin_),
        depths_(image.GetWidth() + 2 * margin_, image.GetHeight() + 2 * margin_) {}

  void Draw() {
    const int mode = viewer_.GetViewMode();
    const bool hasGlass = scene_.hasGlass && !(mode & kLinesOnly);
    DrawTriangles(depths_,
                  [&](const Triangle& triangle) { return !hasGlass || triangle.opacity == kOpaque; });
    FillFaces();
    if (mode & (kEdges | kLinesOnly)) DrawOutlines(depths_);
    if (hasGlass) LayGlassOver();
    if (mode & (kEdges | kLinesOnly) || scene_.triangles.empty())
      for (const Edge& edge : scene_.edges) DrawEdge(edge);
  }

 private:
  template <class Test>
  void DrawTriangles(VekDepthBuffer& depths, Test isDrawn) const {
    for (std::size_t i = 0; i < scene_.triangles.size(); ++i)
      if (const Triangle& t = scene_.triangles[i]; isDrawn(t))
        depths.DrawTriangle(Move(GetPlace(t, 0)), Move(GetPlace(t, 1)), Move(GetPlace(t, 2)), 0,
                            static_cast<int>(i));
  }
  const VekDepthBuffer::Point& GetPlace(const Triangle& triangle, int corner) const {
    return scene_.vertices[triangle.corners[corner]].place;
  }
  VekDepthBuffer::Point Move(VekDepthBuffer::Point p) const {
    p.x -= left_, p.y -= low_;
    return p;
  }

  // Of a cell that lies in the picture.
  unsigned char* GetPixel(int x, int y) {
    return image_.GetPixels() + 3 * (std::size_t(y - margin_) * image_.GetWidth() + x - margin_);
  }
  static void Write(const Color& color, unsigned char* pixel) {
    const float components[] = {color.red, color.green, color.blue};
    for (int i = 0; i < 3; ++i)
      pixel[i] = static_cast<unsigned char>(std::clamp(components[i] + 0.5f, 0.0f, 255.0f));
  }
  void Put(int x, int y, const Color& color) {
    if (x >= margin_ && y >= margin_ && x < depths_.GetWidth() - margin_ && y < depths_.GetHeight() - margin_)
      Write(color, GetPixel(x, y));
  }

  void FillFaces() {
    const float* back = viewer_.GetBackgroundColor();
    const Color background{255 * back[0], 255 * back[1], 255 * back[2]};
    bool linesOnly = viewer_.GetViewMode() & kLinesOnly;
    for (int y = margin_; y < depths_.GetHeight() - margin_; ++y) {
      const VekDepthBuffer::Cell* row = depths_.GetRow(y);
      unsigned char* pixel = GetPixel(margin_, y);
      for (int x = margin_; x < depths_.GetWidth() - margin_; ++x, pixel += 3)
        Write(row[x].IsEmpty() || linesOnly ? background : Shade(scene_.triangles[row[x].face], x, y), pixel);
    }
  }

  Color Shade(const Triangle& t, int x, int y) const {
    if (t.isEven && t.picture < 0) return t.color;
    const double middleX = left_ + x + 0.5, middleY = low_ + y + 0.5;
    const Surface& surface = scene_.surfaces[t.surface];
    const Light light =
        t.isEven ? scene_.pictures[t.picture].light : lighting_.Fall(GetNormal(t, middleX, middleY), surface);
    return light.On(t.picture < 0 ? t.color : GetTones(t, *surface.texture, middleX, middleY));
  }

  Color GetTones(const Triangle& t, const VekTexture& texture, double x, double y) const {
    const Picture& picture = scene_.pictures[t.picture];
    x -= GetPlace(t, 0).x, y -= GetPlace(t, 0).y;
    const VekTexture::Tones tones =
        texture.GetTones({picture.origin.u + x * picture.alongRow.u + y * picture.alongColumn.u,
                          picture.origin.v + x * picture.alongRow.v + y * picture.alongColumn.v},
                         picture.size);
    return {tones.red, tones.green, tones.blue};
  }

  VekMathVector GetNormal(const Triangle& t, double x, double y) const {
    const auto &a = GetPlace(t, 0), &b = GetPlace(t, 1), &c = GetPlace(t, 2);
    double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    double v = ((x - a.x) * (c.y - a.y) - (y - a.y) * (c.x - a.x)) / area;
    double w = ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / area;
    auto normal = [&](int corner) { return ToVector(scene_.vertices[t.corners[corner]].normal); };
    return VekMathDirection(normal(0) * (1 - v - w) + normal(1) * v + normal(2) * w);
  }

  // The nearest of it alone: more would hardly be told apart.
  void LayGlassOver() {
    VekDepthBuffer glass(depths_.GetWidth(), depths_.GetHeight());
    DrawTriangles(glass, [](const Triangle& triangle) { return triangle.opacity < kOpaque; });
    for (int y = margin_; y < glass.GetHeight() - margin_; ++y)
      for (int x = margin_; x < glass.GetWidth() - margin_; ++x) {
        const VekDepthBuffer::Cell& cell = glass.At(x, y);
        if (cell.IsEmpty() || cell.depth <= depths_.At(x, y).depth) continue;
        const Triangle& triangle = scene_.triangles[cell.face];
        const Color own = Shade(triangle, x, y);
        unsigned char* pixel = GetPixel(x, y);
        const float share = triangle.opacity / float(kOpaque);
        auto mix = [&](float component, unsigned char behind) {
          return std::clamp(component, 0.0f, 255.0f) * share + behind * (1 - share);
        };
        Write({mix(own.red, pixel[0]), mix(own.green, pixel[1]), mix(own.blue, pixel[2])}, pixel);
      }
    if (viewer_.GetViewMode() & kEdges) DrawOutlines(glass);
  }

  // How much the depth changes from this cell to the next, in either direction.
  double GetSlope(const VekDepthBuffer::Cell& cell) const {
    const Triangle& t = scene_.triangles[cell.face];
    const auto &a = GetPlace(t, 0), &b = GetPlace(t, 1), &c = GetPlace(t, 2);
    double ux = b.x - a.x, uy = b.y - a.y, uz = b.depth - a.depth;
    double vx = c.x - a.x, vy = c.y - a.y, vz = c.depth - a.depth;
    double area = ux * vy - uy * vx;
    return (std::abs(uz * vy - vz * uy) + std::abs(vz * ux - uz * vx)) / std::abs(area);
  }

  void PutDot(int x, int y, int width, const Color& color) {
    for (int j = 0; j < width; ++j)
      for (int i = 0; i < width; ++i) Put(x + i - width / 2, y + j - width / 2, color);
  }

  // Round bodies have no edge where they turn away from the eye: there the depth jumps.
  void DrawOutlines(const VekDepthBuffer& depths) {
    auto isFarBehind = [&](const VekDepthBuffer::Cell& next, const VekDepthBuffer::Cell& cell) {
      return next.face != cell.face &&
             (next.IsEmpty() || cell.depth - next.depth > 3 + GetSlope(cell) + GetSlope(next));
    };
    for (int y = 1; y < depths.GetHeight() - 1; ++y) {
      const VekDepthBuffer::Cell *row = depths.GetRow(y), *below = depths.GetRow(y - 1),
                                 *above = depths.GetRow(y + 1);
      for (int x = 1; x < depths.GetWidth() - 1; ++x)
        if (const VekDepthBuffer::Cell& cell = row[x];
            !cell.IsEmpty() && cell.depth >= depths_.At(x, y).depth &&
            (isFarBehind(row[x + 1], cell) || isFarBehind(row[x - 1], cell) || isFarBehind(above[x], cell) ||
             isFarBehind(below[x], cell)))
          PutDot(x, y, scene_.outlineWidth, Color());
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
    const double unit = std::max(edge.width / 2.0, 1.0), dash = 8 * unit, gap = 5 * unit;
    const bool showsHidden = viewer_.GetViewMode() & kHiddenEdges;
    double run = 0;
    const VekDepthBuffer::Point* points = scene_.edgePoints.data() + edge.first;
    for (int i = 0; i + 1 < edge.count; ++i) {
      const VekDepthBuffer::Point &a = points[i], &b = points[i + 1];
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
        if (!visible && !(showsHidden && std::fmod(run + length * t, dash + gap) < dash)) continue;
        PutDot(x, y, visible ? edge.width : std::max(edge.width / 2, 1), edge.color);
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
  const int margin_;      // as many cells as lines reach across the border
  const int left_, low_;  // of the first cell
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
  Scene scene(camera, lighting, viewer_->GetViewMode());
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
