// Drawn tile by tile with a depth buffer.
#include "platform/visualisation/capture.h"

#include <cmath>
#include <future>

#include "platform/visualisation/capture_scene.h"

using namespace vek::capture;

namespace {

// One tile of the picture. Around it, a few more cells tell what its border pixels lie beside: tiles that
// meet show no seam.
class Tile {
 public:
  Tile(const Scene& scene, const Vek3DViewer& viewer, VekPixelImage& image, int left, int low)
      : scene_(scene),
        viewer_(viewer),
        image_(image),
        margin_(scene.GetOutlineWidth() / 2 + 2),
        left_(left - margin_),
        low_(low - margin_),
        depths_(image.GetWidth() + 2 * margin_, image.GetHeight() + 2 * margin_),
        extent_({double(left_), double(low_)},
                {double(left_ + depths_.GetWidth()), double(low_ + depths_.GetHeight())}) {}

  void Draw() {
    const int mode = viewer_.GetViewMode();
    const bool hasGlass = scene_.HasGlass() && !(mode & kLinesOnly);
    DrawFaces(depths_, [&](const Face& face) { return !hasGlass || face.opacity == kOpaque; });
    FillFaces();
    if (mode & (kEdges | kLinesOnly)) DrawOutlines(depths_);
    if (hasGlass) LayGlassOver();
    if (mode & (kEdges | kLinesOnly) || !scene_.HasFaces())
      ForEach(&Body::edges,
              [&](const Edge& edge, int instance) { DrawEdge(edge, scene_.GetInstances()[instance]); });
  }

 private:
  // Lines reach a little beyond their extent.
  bool IsHere(const VekMathBox2D& extent) const {
    constexpr double kBeside = 4;
    return extent.Intersects(extent_, kBeside);
  }
  // Bodies and parts of them that lie in this tile: hands on each face or edge.
  template <class Part, class Draw>
  void ForEach(std::vector<Part> Body::* parts, Draw draw) {
    const std::vector<Instance>& instances = scene_.GetInstances();
    for (std::size_t i = 0; i < instances.size(); ++i) {
      const Instance& instance = instances[i];
      if (!IsHere(instance.extent)) continue;
      const bool isWhole =
          extent_.Contains(instance.extent.GetLow()) && extent_.Contains(instance.extent.GetHigh());
      for (const Part& part : instance.body->*parts)
        if (isWhole || IsHere(scene_.FindExtent(instance, part.shape->box))) draw(part, static_cast<int>(i));
    }
  }

  // A cell knows the number of its instance, and that of the triangle.
  template <class Test>
  void DrawFaces(VekDepthBuffer& depths, Test isDrawn) {
    ForEach(&Body::faces, [&](const Face& face, int instance) {
      if (!isDrawn(face)) return;
      scene_.Project(scene_.GetInstances()[instance], *face.shape, points_);
      for (VekDepthBuffer::Point& point : points_) point = Move(point);
      const std::vector<int>& corners = face.shape->corners;
      for (std::size_t k = 0; k + 2 < corners.size(); k += 3)
        depths.DrawTriangle(points_[corners[k] / 3], points_[corners[k + 1] / 3], points_[corners[k + 2] / 3],
                            instance, face.firstTriangle + static_cast<int>(k / 3));
    });
  }
  static bool IsSameFace(const VekDepthBuffer::Cell& a, const VekDepthBuffer::Cell& b) {
    return a.body == b.body && a.face == b.face;
  }
  // What is seen in a cell. Cells of the same triangle mostly lie together.
  const Triangle& Look(const VekDepthBuffer::Cell& cell) {
    Seen& seen = seen_[(31u * cell.body + cell.face) % seen_.size()];
    if (!IsSameFace(seen.cell, cell)) seen = {cell, scene_.Look(scene_.GetInstances()[cell.body], cell.face)};
    return seen.triangle;
  }
  VekDepthBuffer::Point Move(VekDepthBuffer::Point p) const {
    p.x -= left_;
    p.y -= low_;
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
        Write(row[x].IsEmpty() || linesOnly ? background : Shade(Look(row[x]), x, y), pixel);
    }
  }

  Color Shade(const Triangle& t, int x, int y) const {
    if (t.isEven && !t.picture) return t.color;
    const double middleX = left_ + x + 0.5, middleY = low_ + y + 0.5;
    const Light light =
        t.isEven ? t.picture->light : scene_.GetLighting().Fall(GetNormal(t, middleX, middleY), *t.surface);
    return light.On(t.picture ? GetTones(t, middleX, middleY) : t.color);
  }

  static Color GetTones(const Triangle& t, double x, double y) {
    const LaidPicture& picture = *t.picture;
    x -= t.corners[0].place.x;
    y -= t.corners[0].place.y;
    const VekTexture::Tones tones =
        t.surface->texture->GetTones({picture.origin.u + x * picture.alongRow.u + y * picture.alongColumn.u,
                                      picture.origin.v + x * picture.alongRow.v + y * picture.alongColumn.v},
                                     picture.size);
    return {tones.red, tones.green, tones.blue};
  }

  static VekMathVector GetNormal(const Triangle& t, double x, double y) {
    const auto &a = t.corners[0].place, &b = t.corners[1].place, &c = t.corners[2].place;
    double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    double v = ((x - a.x) * (c.y - a.y) - (y - a.y) * (c.x - a.x)) / area;
    double w = ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x)) / area;
    return VekMathDirection(t.corners[0].GetNormal() * (1 - v - w) + t.corners[1].GetNormal() * v +
                            t.corners[2].GetNormal() * w);
  }

  // The nearest of it alone: more would hardly be told apart.
  void LayGlassOver() {
    VekDepthBuffer glass(depths_.GetWidth(), depths_.GetHeight());
    DrawFaces(glass, [](const Face& face) { return face.opacity < kOpaque; });
    for (int y = margin_; y < glass.GetHeight() - margin_; ++y)
      for (int x = margin_; x < glass.GetWidth() - margin_; ++x) {
        const VekDepthBuffer::Cell& cell = glass.At(x, y);
        if (cell.IsEmpty() || cell.depth <= depths_.At(x, y).depth) continue;
        const Triangle& triangle = Look(cell);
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
  double GetSlope(const VekDepthBuffer::Cell& cell) {
    const Triangle& t = Look(cell);
    const auto &a = t.corners[0].place, &b = t.corners[1].place, &c = t.corners[2].place;
    double ux = b.x - a.x, uy = b.y - a.y, uz = b.depth - a.depth;
    double vx = c.x - a.x, vy = c.y - a.y, vz = c.depth - a.depth;
    double area = ux * vy - uy * vx;
    return (std::abs(uz * vy - vz * uy) + std::abs(vz * ux - uz * vx)) / std::abs(area);
  }

  // Lines are made of them: squares as wide as the line.
  struct Dot {
    Dot(double x, double y, int width) : left(FindStart(x, width)), low(FindStart(y, width)), width(width) {}
    static int FindStart(double middle, int width) {
      return static_cast<int>(std::floor(middle - width / 2.0 + 0.5));
    }
    int left, low, width;
  };
  // Without what the last dot filled in the same colour: most of it, in wide lines.
  void PutDot(const Dot& dot, const std::optional<Dot>& last, const Color& color) {
    for (int y = dot.low; y < dot.low + dot.width; ++y) {
      const bool isInLast = last && y >= last->low && y < last->low + last->width;
      for (int x = dot.left; x < dot.left + dot.width; ++x) {
        if (isInLast && x >= last->left && x < last->left + last->width) x = last->left + last->width;
        if (x < dot.left + dot.width) Put(x, y, color);
      }
    }
  }

  // Round bodies have no edge where they turn away from the eye: there the depth jumps.
  void DrawOutlines(const VekDepthBuffer& depths) {
    const int width = scene_.GetOutlineWidth();
    std::vector<int> filled(depths.GetWidth());  // up to this row, beginning where the last dot did
    auto put = [&](double x, double y) {
      const Dot dot(x, y, width);
      for (int column = std::max(dot.left, 0); column < std::min(dot.left + width, depths.GetWidth());
           ++column) {
        for (int row = std::max(dot.low, filled[column]); row < dot.low + width; ++row)
          Put(column, row, Color());
        filled[column] = dot.low + width;
      }
    };
    auto isSeen = [&](int x, int y) {
      const VekDepthBuffer::Cell& cell = depths.At(x, y);
      return !cell.IsEmpty() && cell.depth >= depths_.At(x, y).depth;
    };
    auto endsBefore = [&](int x, int y, int nextX, int nextY) {
      const VekDepthBuffer::Cell &cell = depths.At(x, y), &next = depths.At(nextX, nextY);
      return !IsSameFace(next, cell) &&
             (next.IsEmpty() || cell.depth - next.depth > 3 + GetSlope(cell) + GetSlope(next));
    };
    // The line lies around the border of two cells, and a little more on the nearer one. From below to above,
    // so that no dot begins lower than the last one.
    constexpr double kStart = 0.25, kMiddle = 0.5, kEnd = 0.75;
    for (int y = 1; y < depths.GetHeight() - 1; ++y) {
      for (int x = 1; x < depths.GetWidth() - 1; ++x)
        if (isSeen(x, y) && endsBefore(x, y, x, y - 1)) put(x + kMiddle, y + kStart);
      for (int x = 1; x < depths.GetWidth() - 1; ++x) {
        if (!isSeen(x, y)) continue;
        if (endsBefore(x, y, x - 1, y)) put(x + kStart, y + kMiddle);
        if (endsBefore(x, y, x + 1, y)) put(x + kEnd, y + kMiddle);
        if (endsBefore(x, y, x, y + 1)) put(x + kMiddle, y + kEnd);
      }
    }
  }

  // An edge lies on its own faces, which may stand nearly upright here: one cell beside it that is not nearer
  // shows it. Those before and behind it would show the ends of hidden edges.
  bool IsVisible(int x, int y, double depth, bool isSteep) const {
    for (int beside : {0, -1, 1}) {
      const int i = isSteep ? x + beside : x, j = isSteep ? y : y + beside;
      if (!depths_.Contains(i, j) || depths_.At(i, j).depth <= depth + 1) return true;
    }
    return false;
  }

  void DrawEdge(const Edge& edge, const Instance& instance) {
    const double unit = std::max(edge.width / 2.0, 1.0), dash = 8 * unit, gap = 5 * unit;
    const bool showsHidden = viewer_.GetViewMode() & kHiddenEdges;
    double run = 0;
    int lastX = -1, lastY = -1;  // where it was seen: short pieces fall into the same pixel again
    std::optional<Dot> last;
    scene_.Project(instance, *edge.shape, points_);
    for (std::size_t i = 0; i + 1 < points_.size(); ++i) {
      const VekDepthBuffer::Point &a = points_[i], &b = points_[i + 1];
      // Only the part that crosses the tile: the whole line may be much longer.
      double from = 0, to = 1;
      const bool isHere = Clip(a.x - left_, b.x - left_, depths_.GetWidth(), from, to) &&
                          Clip(a.y - low_, b.y - low_, depths_.GetHeight(), from, to);
      if (!isHere && !showsHidden) continue;
      const double length = std::hypot(b.x - a.x, b.y - a.y);
      const bool isSteep = std::abs(b.y - a.y) > std::abs(b.x - a.x);
      // All tiles look at the same places.
      const double steps = std::ceil(length) + 1;
      for (double k = std::floor(from * steps); isHere && k <= std::ceil(to * steps); ++k) {
        const double t = k / steps;
        const double atX = a.x + (b.x - a.x) * t, atY = a.y + (b.y - a.y) * t;
        const int x = static_cast<int>(std::floor(atX)) - left_, y = static_cast<int>(std::floor(atY)) - low_;
        if (x == lastX && y == lastY) continue;
        const bool visible = IsVisible(x, y, a.depth + (b.depth - a.depth) * t, isSteep);
        if (!visible && !(showsHidden && std::fmod(run + length * t, dash + gap) < dash)) continue;
        Dot dot(atX, atY, visible ? edge.width : std::max(edge.width / 2, 1));
        dot.left -= left_;
        dot.low -= low_;
        PutDot(dot, last, edge.color);
        last = dot;
        if (visible) {
          lastX = x;
          lastY = y;
        }
      }
      run += length;
    }
  }

  static bool Clip(double a, double b, double size, double& from, double& to) {
    constexpr double kBeside = 4;
    if (!std::isfinite(a) || !std::isfinite(b)) return false;
    if (a == b) return a >= -kBeside && a <= size + kBeside;
    double t = (-kBeside - a) / (b - a), u = (size + kBeside - a) / (b - a);
    from = std::max(from, std::min(t, u));
    to = std::min(to, std::max(t, u));
    return from <= to;
  }

  const Scene& scene_;
  const Vek3DViewer& viewer_;
  VekPixelImage& image_;
  const int margin_;      // as many cells as lines reach across the border
  const int left_, low_;  // of the first cell
  VekDepthBuffer depths_;
  const VekMathBox2D extent_;

  std::vector<VekDepthBuffer::Point> points_;  // of the face or edge that is drawn now
  struct Seen {
    VekDepthBuffer::Cell cell;
    Triangle triangle;
  };
  std::vector<Seen> seen_{1024};
};

}  // namespace

VekCaptureViewer::VekCaptureViewer(Vek3DViewer* viewer, int, void (*progress)(int))
    : viewer_(viewer), progress_(progress) {}
VekCaptureViewer::~VekCaptureViewer() = default;

VekPixelImage* VekCaptureViewer::GrabTiledViewer(int width, int height) {
  if (!viewer_ || !viewer_->GetFrame().IsValid()) return nullptr;
  const Scene scene(*viewer_, width, height, isRough_);
  int tileWidth = tileWidth_ > 0 ? tileWidth_ : width, tileHeight = tileHeight_ > 0 ? tileHeight_ : height;
  auto* image = new VekPixelImage(width, height, format_);
  if (image->GetFormat() == VekPixelImage::kNotCreated) {
    const VekPixelImage_var released = image;
    return nullptr;
  }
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
        [&, tile = &part] { Tile(scene, *viewer_, *tile->picture, tile->left, tile->low).Draw(); });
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
