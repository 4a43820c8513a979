#include "platform/hidden_line/raster_image.h"

#include "platform/hidden_line/backdrop.h"
#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/raster_crossings.h"

namespace vek::hlr {

namespace {

// In cells.
constexpr int kLargestTile = 264;  // fits into the cache of a core
constexpr int kBorder = 2;         // lines are judged by what lies beside them

using RasterLine = RasterScene::Line;

double Length(const RasterImage::Run& run) {
  double sum = 0;
  for (std::size_t i = 1; i < run.points.size(); ++i) sum += Length2(run.points[i] - run.points[i - 1]);
  return sum;
}

// How near a plane is where another point is seen.
double Follow(const Vec& origin, const Vec& normal, const Vec& point) {
  return origin.z - Dot2(normal, point - origin) / normal.z;
}

Vec FindMiddle(const TriangleMesh& mesh, int triangle) {
  const int* corners = mesh.GetTriangles()[triangle].corners;
  const std::vector<Vec>& points = mesh.GetPoints();
  return (points[corners[0]] + points[corners[1]] + points[corners[2]]) * (1.0 / 3);
}

// Whether a triangle of a line lies on the same side of it as a place in the image.
bool LiesTowards(const TriangleMesh& mesh, int triangle, const Vec& point, const Vec& along,
                 const Vec& place) {
  return Cross2(along, FindMiddle(mesh, triangle) - point) * Cross2(along, place - point) > 0;
}

// Whether a triangle lies at a place in the image.
bool LiesAt(const TriangleMesh& mesh, int triangle, const Vec& place) {
  const int* corners = mesh.GetTriangles()[triangle].corners;
  const std::vector<Vec>& points = mesh.GetPoints();
  const double turn = mesh.GetNormal(triangle).z > 0 ? 1 : -1;
  for (int i = 0; i < 3; ++i) {
    const Vec& from = points[corners[i]];
    if (turn * Cross2(points[corners[(i + 1) % 3]] - from, place - from) < 0) return false;
  }
  return true;
}

// How near a triangle is at a place in the image, or at the nearest place of its border.
double FindDepth(const TriangleMesh& mesh, int triangle, const Vec& place) {
  const int* corners = mesh.GetTriangles()[triangle].corners;
  const std::vector<Vec>& points = mesh.GetPoints();
  if (LiesAt(mesh, triangle, place)) return Follow(points[corners[0]], mesh.GetNormal(triangle), place);
  double nearest = 1e300, depth = 0;
  for (int i = 0; i < 3; ++i) {
    const Vec &from = points[corners[i]], along = points[corners[(i + 1) % 3]] - from, way = place - from;
    const double length = Dot2(along, along);
    const double at = length > 0 ? std::clamp(Dot2(way, along) / length, 0.0, 1.0) : 0;
    const double distance = Length2(way - along * at);
    if (distance < nearest) {
      nearest = distance;
      depth = from.z + along.z * at;
    }
  }
  return depth;
}

// How near a triangle beside a line is in a cell; it goes on to its own side of the line only. Where its face
// is seen there, that may go on beyond the triangle.
double DepthBeside(const TriangleMesh& mesh, int triangle, const Vec& point, const Vec& along,
                   const Vec& cell, int seenFace) {
  constexpr double kSideways = 1e-3;
  if (triangle < 0 || std::abs(mesh.GetNormal(triangle).z) < kSideways ||
      !LiesTowards(mesh, triangle, point, along, cell))
    return point.z;
  if (mesh.GetTriangles()[triangle].face != seenFace) return FindDepth(mesh, triangle, cell);
  // By no more than another triangle like this one: farther off it is another turn of a coil.
  double low = 1e300, high = -1e300;
  for (int corner : mesh.GetTriangles()[triangle].corners) {
    low = std::min(low, mesh.GetPoints()[corner].z);
    high = std::max(high, mesh.GetPoints()[corner].z);
  }
  // Where a rounded rim goes over into its wall, triangles are narrow and steep.
  constexpr double kSteep = 16;
  return std::min(Follow(point, mesh.GetNormal(triangle), cell),
                  std::max(high + (high - low), point.z + kSteep));
}

// How much nearer the outline of a round body may be than the edge that stands for it: up to half of the
// narrower triangle beside it. A pin that fills its hole has its outline in the plane of a cut through both.
// Where a plane that is seen edge on goes over into the round face, the outline is the edge itself.
double FindLift(const RasterScene& scene, const TriangleMesh::Edge& edge) {
  const TriangleMesh& mesh = scene.mesh;
  const std::vector<Vec>& points = mesh.GetPoints();
  const Vec &start = points[edge.from], along = (points[edge.to] - start).Unit();
  double least = 1e300;
  for (int triangle : {edge.left, edge.right}) {
    const bool isPlane = scene.roundFaces[mesh.GetTriangles()[triangle].face] == RasterScene::kPlane;
    if (isPlane && std::abs(mesh.GetNormal(triangle).z) < RasterScene::kSideways) return 0;
    for (int corner : mesh.GetTriangles()[triangle].corners) {
      if (corner == edge.from || corner == edge.to) continue;
      const Vec way = points[corner] - start;
      least = std::min(least, std::abs((way - along * (way * along)).z) / 2);
    }
  }
  return least;
}

}  // namespace

// ---- Cells ----

namespace {

// Each cut face that turns to the eye. Cells tell by a negative face which one they show.
void CloseCuts(const RasterScene& scene, int number, const Vec& corner, VekDepthBuffer& cells) {
  for (int i = 0; i < static_cast<int>(scene.cuts.size()); ++i) {
    if (scene.areas[i].place.z.Unit().z < 1e-3) continue;
    scene.cuts[i].ForEachSpan(corner.y, cells.GetHeight(), [&](Vec start, Vec end) {
      if (!scene.areas[i].FindTaken(start, end, 1)) return;
      CutSegment(start, end, scene.areas, {i, i}, [&](const Vec& from, const Vec& to) {
        const Vec first = from - corner, last = to - corner;
        cells.DrawSpan({first.x, first.y, first.z}, {last.x, last.y, last.z}, number, -2 - i);
      });
    });
  }
}

// `corner`: of the image, where the cells begin.
void DrawChunk(const PlacedScene& body, const RasterScene::Chunk& chunk, int number, const Vec& corner,
               const Backdrop& backdrop, VekDepthBuffer& cells) {
  const TriangleMesh& mesh = body.scene->mesh;
  const Vec move = body.offset - corner;
  for (int i = chunk.first; i < chunk.end; ++i) {
    VekDepthBuffer::Point points[3];
    Box box;
    for (int k = 0; k < 3; ++k) {
      const Vec point = mesh.GetPoints()[mesh.GetTriangles()[i].corners[k]] + move;
      points[k] = {point.x, point.y, point.z};
      box.Add(point);
    }
    if (!backdrop.Hides(box)) cells.DrawTriangle(points[0], points[1], points[2], number, i);
  }
}

// A part of a body that may show in some cells.
struct DrawnChunk {
  const RasterScene::Chunk* chunk;
  int body;
  double nearest;
};

std::vector<DrawnChunk> ListChunks(const std::vector<PlacedScene>& bodies, const std::vector<int>& numbers,
                                   const Vec& corner, const VekDepthBuffer& cells) {
  const Box all = {{0, 0, -1e300}, {double(cells.GetWidth()), double(cells.GetHeight()), 1e300}};
  std::vector<DrawnChunk> chunks;
  for (int number : numbers)
    for (const RasterScene::Chunk& chunk : bodies[number].scene->chunks) {
      const Box box = chunk.box.Moved(bodies[number].offset - corner);
      if (box.Meets(all)) chunks.push_back({&chunk, number, box.high.z});
    }
  return chunks;
}

// Some of the bodies, by their numbers; the nearest parts first, since they hide most of a large model.
void Draw(const std::vector<PlacedScene>& bodies, const std::vector<int>& numbers, const Vec& corner,
          VekDepthBuffer& cells) {
  for (int number : numbers) CloseCuts(*bodies[number].scene, number, corner - bodies[number].offset, cells);
  std::vector<DrawnChunk> chunks = ListChunks(bodies, numbers, corner, cells);
  std::sort(chunks.begin(), chunks.end(),
            [](const DrawnChunk& a, const DrawnChunk& b) { return a.nearest > b.nearest; });
  constexpr int kFew = 4;
  Backdrop backdrop(cells);
  int drawn = 0, nextLook = kFew;
  for (const DrawnChunk& each : chunks) {
    const PlacedScene& body = bodies[each.body];
    if (backdrop.Hides(each.chunk->box.Moved(body.offset - corner))) continue;
    DrawChunk(body, *each.chunk, each.body, corner, backdrop, cells);
    if (++drawn < nextLook) continue;
    backdrop.LookAgain();
    nextLook += std::max(kFew, drawn / 4);
  }
}

}  // namespace

// ---- Lines on lines ----

// Which line was drawn in a cell, at which of its looks, and where it runs to.
struct RasterImage::Mark {
  bool IsOfCut() const { return line < 0; }
  int solid = -1, line = 0;  // below 0 for the border of a cut face
  int look = 0;
  float x = 0, y = 0;
  float turn = 0;  // from one look to the next; small holes turn fast
};

class RasterImage::Marks {
 public:
  Marks(int width, int height) : width_(width + 2), places_(std::size_t(width_) * (height + 2)), marks_(1) {}
  // Lines that run along each other may lie in cells beside each other. Those that touch do not run along.
  bool IsTaken(int column, int row, const Mark& by, bool byItself) const {
    constexpr int kOwn = 8;  // a ring seen from the side comes back on itself
    constexpr float kParallel = 0.05f;
    for (const int beside : {0, 1, -1, width_, -width_}) {
      const Mark& mark = marks_[places_[Find(column, row) + beside]];
      const bool isOther = mark.line != by.line || std::abs(mark.look - by.look) > kOwn,
                 counts =
                     mark.solid != by.solid || (byItself && isOther) || (mark.IsOfCut() && !by.IsOfCut());
      if (mark.solid >= 0 && counts && std::abs(mark.x * by.y - mark.y * by.x) < kParallel + by.turn)
        return true;
    }
    return false;
  }
  void Set(int column, int row, const Mark& mark) {
    places_[Find(column, row)] = static_cast<int>(marks_.size());
    marks_.push_back(mark);
  }
  void Clear() {
    std::fill(places_.begin(), places_.end(), 0);
    marks_.resize(1);
  }

 private:
  int Find(int column, int row) const { return (row + 1) * width_ + column + 1; }

  int width_;
  std::vector<int> places_;  // of each cell's mark
  std::vector<Mark> marks_;  // the first one is none
};

// ---- One tile ----

class RasterImage::Tile {
 public:
  Tile(RasterImage& image, int number)
      : image_(image), cells_(image.TakeCells()), left_(image.GetLeft(number)), low_(image.GetLow(number)) {
    const Vec corner = {left_ - double(kBorder), low_ - double(kBorder), 0};
    Draw(image.bodies_, image.bodiesOfTiles_[number], corner, *cells_);
  }
  ~Tile() {
    std::lock_guard lock(image_.mutex_);
    image_.spareCells_.push_back(std::move(cells_));
  }

  const VekDepthBuffer::Cell& At(int column, int row) const {
    return cells_->At(column - left_ + kBorder, row - low_ + kBorder);
  }

  std::vector<Stretch> ListStretches(const PlacedScene& body) const {
    std::vector<Stretch> stretches;
    const std::vector<Vec>& points = body.scene->mesh.GetPoints();
    const Borders columns = FindBorders(left_, image_.tileWidth_, image_.width_),
                  rows = FindBorders(low_, image_.tileHeight_, image_.height_);
    for (int number = 0; number < static_cast<int>(body.scene->lines.size()); ++number) {
      const RasterLine& line = body.scene->lines[number];
      if (!line.box.Moved(body.offset).Meets(GetBox())) continue;
      for (std::size_t i = 0; i + 1 < line.points.size(); ++i) {
        const Vec from = points[line.points[i]], step = points[line.points[i + 1]] - from;
        const int first = line.looks[i], count = line.looks[i + 1] - first;
        const Range inX = FindLooks(from.x + body.offset.x, step.x, count, columns.low, columns.high),
                    inY = FindLooks(from.y + body.offset.y, step.y, count, rows.low, rows.high);
        const Vec aside = Vec{-step.y, step.x, 0}.Unit();
        for (int k = std::max(inX.first, inY.first); k < std::min(inX.end, inY.end); ++k) {
          Exposure exposure = LookAt(body, line.edges[i], line.kind == VekHRVSilhouette,
                                     from + step * ((k + 0.5) / count), step, aside);
          if (line.isBehind && exposure != kCovered) exposure = kUnderLine;
          // The far border of a cut face that is seen from the side, and a smooth edge that goes on behind an
          // outline.
          if ((line.kind == VekHRVCutEdge || line.kind == VekHRVTangentEdge) && exposure == kFreeOnOneSide)
            exposure = kCovered;
          Add({number, first + k, first + k + 1, exposure}, stretches);
        }
      }
    }
    return stretches;
  }
  std::vector<int> ListMarkers(const PlacedScene& body) const {
    std::vector<int> visible;
    for (int i = 0; i < static_cast<int>(body.scene->markers.size()); ++i) {
      const Vec point = body.scene->markers[i].second + body.offset;
      const int column = static_cast<int>(std::floor(point.x)), row = static_cast<int>(std::floor(point.y));
      const bool isHere = column >= left_ && column < left_ + image_.tileWidth_ && column < image_.width_ &&
                          row >= low_ && row < low_ + image_.tileHeight_ && row < image_.height_;
      if (isHere && !Covers(column, row, point, point.z)) visible.push_back(i);
    }
    return visible;
  }

 private:
  Box GetBox() const {
    return {{left_ - 1.0, low_ - 1.0, -1e300},
            {left_ + image_.tileWidth_ + 1.0, low_ + image_.tileHeight_ + 1.0, 1e300}};
  }

  // ---- Visibility

  // Whether what is seen in a cell beside the point stands before it. `own` is how near the faces of the
  // point's own edge are there.
  static constexpr double kSlack = 0.5;  // of a cell
  bool Covers(int column, int row, const Vec& point, double own) const {
    const VekDepthBuffer::Cell& cell = At(column, row);
    if (cell.IsEmpty() || cell.depth <= own + kSlack) return false;
    // A face on which the point lies does not count, however steep it is.
    const RasterScene& scene = *image_.bodies_[cell.body].scene;
    const Vec normal =
        cell.face < 0 ? scene.areas[-2 - cell.face].place.z.Unit() : scene.mesh.GetNormal(cell.face);
    const Vec seen = {column + 0.5, row + 0.5, cell.depth};
    return std::abs(normal * (seen - point)) > kSlack;
  }

  // Its own cut hides all that lies behind it, as the back of a sheet that is thinner than a cell.
  static constexpr double kOnCut = 0.05;  // of a cell; points are rounded
  static double GetDepthBelowCut(const RasterScene& scene, int face, const Vec& point) {
    const Frame& cut = scene.areas[-2 - face].place;
    return cut.z.Unit() * (cut.o - point);
  }

  // Whether the body is on that side of its outline. Where this runs between the corners of triangles, only
  // normals tell. So they do of a facet that is seen edge on: a shaft bends back from it, a bore forwards.
  static bool IsOnBody(const RasterScene& scene, const TriangleMesh::Edge& edge, const Vec& point,
                       const Vec& along, const Vec& step) {
    constexpr double kEdgeOn = 0.05;
    const Vec &left = scene.mesh.GetNormal(edge.left), &right = scene.mesh.GetNormal(edge.right);
    const bool liesBehind = Dot2(left + right, step) < 0;
    if (scene.sides[edge.left] != RasterScene::kUnknown || scene.sides[edge.right] != RasterScene::kUnknown)
      return liesBehind;
    // Both of its triangles lie on that side, but one that is seen edge on lies on the outline itself.
    const bool isLeftWider = std::abs(left.z) > std::abs(right.z);
    if (std::max(std::abs(left.z), std::abs(right.z)) > kEdgeOn)
      return LiesTowards(scene.mesh, isLeftWider ? edge.left : edge.right, point, along, point + step);
    const Vec apart = FindMiddle(scene.mesh, edge.right) - FindMiddle(scene.mesh, edge.left);
    return liesBehind == ((right - left) * apart >= 0);
  }

  // On how many sides of a line nothing stands before it. Where it is free on one side only, it runs right
  // under a nearer line, or where its own body bends away from the eye: then it is as good as the outline
  // there. An outline has its own body on one side, which bends towards the eye: that side tells only whether
  // another body hides all but the outline, as equal ones do that stand behind each other. Where round bodies
  // touch, each bends before the outline of the other one, but leaves the side that this one has itself. One
  // that stands in this body goes on before the outline.
  Exposure LookAt(const PlacedScene& body, const TriangleMesh::Edge* edge, bool isOutline, const Vec& point,
                  const Vec& along, const Vec& aside) const {
    int freeSides = 0;
    bool hidesBody = false, showsBody = false, isBesideOther = false;
    for (double side : {1.0, -1.0}) {
      const Vec step = aside * side;
      const bool isFree = IsFree(body, edge, isOutline, point, along, point + step),
                 isOwn = isOutline && IsOnBody(*body.scene, *edge, point, along, step);
      if (isFree || isOwn) ++freeSides;
      if (!isOutline || (isFree && !isOwn)) continue;
      const bool isSeen = IsSeen(body, point + step);
      hidesBody |= isOwn && !isFree && !isSeen;
      showsBody |= isOwn && isFree && isSeen;
      isBesideOther |= !isOwn && !isSeen && !GoesOnBefore(body, point, step);
    }
    if (freeSides == 2) return hidesBody ? kFreeOnOneSide : kFree;
    const bool isSeen = !isOutline || (showsBody && isBesideOther);
    return freeSides == 1 && isSeen ? kFreeOnOneSide : kCovered;
  }

  bool IsSeen(const PlacedScene& body, const Vec& point) const {
    const Vec inImage = point + body.offset;
    const VekDepthBuffer::Cell& seen =
        At(static_cast<int>(std::floor(inImage.x)), static_cast<int>(std::floor(inImage.y)));
    return !seen.IsEmpty() && &image_.bodies_[seen.body] == &body;
  }

  // Whether the triangle that is seen on one side of an outline reaches over to the other side, before it.
  bool GoesOnBefore(const PlacedScene& body, const Vec& point, const Vec& step) const {
    const Vec inImage = point + body.offset, beside = inImage + step;
    const VekDepthBuffer::Cell& seen =
        At(static_cast<int>(std::floor(beside.x)), static_cast<int>(std::floor(beside.y)));
    if (seen.IsEmpty() || seen.face < 0) return false;
    const PlacedScene& other = image_.bodies_[seen.body];
    const TriangleMesh& mesh = other.scene->mesh;
    const Vec place = inImage - other.offset;
    return LiesAt(mesh, seen.face, place - step * 0.5) &&
           Follow(mesh.GetPoints()[mesh.GetTriangles()[seen.face].corners[0]], mesh.GetNormal(seen.face),
                  place) > place.z + kSlack;
  }

  bool IsFree(const PlacedScene& body, const TriangleMesh::Edge* edge, bool isOutline, const Vec& point,
              const Vec& along, const Vec& beside) const {
    const TriangleMesh& mesh = body.scene->mesh;
    const Vec inImage = beside + body.offset;
    const int column = static_cast<int>(std::floor(inImage.x)), row = static_cast<int>(std::floor(inImage.y));
    const VekDepthBuffer::Cell& seen = At(column, row);
    const bool isOtherBody = seen.IsEmpty() || &image_.bodies_[seen.body] != &body;
    if (!isOutline && !isOtherBody && seen.face < 0)
      return GetDepthBelowCut(*body.scene, seen.face, point) < kOnCut;
    if (seen.depth <= point.z + body.offset.z + kSlack) return true;
    const int seenFace = isOtherBody || seen.face < 0 ? -1 : mesh.GetTriangles()[seen.face].face;
    double own = isOutline && isOtherBody ? point.z + FindLift(*body.scene, *edge) : point.z;
    if (edge)
      for (int triangle : {edge->left, edge->right})
        own = std::max(own, DepthBeside(mesh, triangle, point, along,
                                        Vec{column + 0.5, row + 0.5, 0} - body.offset, seenFace));
    return !Covers(column, row, point + body.offset, own + body.offset.z);
  }

  // Which of the looks at a segment fall between two borders. Each falls to one tile, whoever asks.
  struct Range {
    int first, end;
  };
  static Range FindLooks(double from, double step, int count, double low, double high) {
    auto before = [&](double border) {
      return static_cast<int>(
          std::clamp(std::ceil((border - from) / step * count - 0.5), 0.0, double(count)));
    };
    if (step > 0) return {before(low), before(high)};
    if (step < 0) return {before(high), before(low)};
    return {0, from >= low && from < high ? count : 0};
  }
  // What lies at the border of the image is in it. The middle of symmetric parts is that of the image: lines
  // that lie on each other there must fall to the same tile, however their points are rounded.
  struct Borders {
    double low, high;
  };
  static Borders FindBorders(int low, int tile, int size) {
    constexpr double kAside = 0.38;
    return {low ? low - kAside : -1.0, low + tile < size ? low + tile - kAside : size + 1.0};
  }

  RasterImage& image_;
  std::unique_ptr<VekDepthBuffer> cells_;
  const int left_, low_;
};

// Where the lines of a tile lie on each other.
class RasterImage::Overlaps {
 public:
  Overlaps(RasterImage& image, int tile)
      : image_(image), left_(image.GetLeft(tile)), low_(image.GetLow(tile)) {}

  // The stretches of each body. Cuts bound areas: nothing covers them.
  void CoverStretches(const std::vector<int>& bodies, std::vector<std::vector<Stretch>>& all) const {
    int outlines = 0;  // the first one covers the others
    auto mayBeCovered = [&](std::size_t i, const Stretch& stretch) {
      const PlacedScene& body = image_.bodies_[bodies[i]];
      const Rank rank = GetRank(body, stretch);
      if (rank == kFirst && body.scene->lines[stretch.line].kind == VekHRVSilhouette) ++outlines;
      return (rank > kFirst && rank != kNone) || outlines > 1;
    };
    const RasterScene& first = *image_.bodies_[bodies.front()].scene;
    bool isAny = bodies.size() > 1 || !first.areas.empty() || first.CountSolids() > 1;
    for (std::size_t i = 0; i < bodies.size() && !isAny; ++i)
      isAny = std::any_of(all[i].begin(), all[i].end(),
                          [&](const Stretch& stretch) { return mayBeCovered(i, stretch); });
    if (!isAny) return;
    std::unique_ptr<Marks> marks = image_.TakeMarks();
    for (const Rank rank : {kCut, kFirst, kMinorOutline, kHalfFree, kHidden})
      for (std::size_t i = 0; i < bodies.size(); ++i) {
        if (rank == kHidden && !image_.bodies_[bodies[i]].showsHidden) continue;
        std::vector<Stretch> judged;
        for (const Stretch& stretch : all[i])
          if (GetRank(image_.bodies_[bodies[i]], stretch) == rank)
            Cover(stretch, bodies[i], rank > kFirst, *marks, judged);
          else
            judged.push_back(stretch);
        all[i] = std::move(judged);
      }
    image_.GiveBack(std::move(marks));
  }

 private:
  // Borders of cut faces take their cells first, then other lines that are seen, minor outlines, what is free
  // on one side only, and hidden lines.
  enum Rank { kCut, kFirst, kMinorOutline, kHalfFree, kHidden, kNone };
  // One along a smooth edge may run on the border of a face that is seen from the side, and that of a hole
  // through a thin wall on the edge of the hole.
  static bool IsMinorOutline(const RasterLine& line) {
    constexpr int kShort = 24;
    return line.isAlongSmoothEdge || line.isOnEdge ||
           (line.kind == VekHRVSilhouette && line.looks.back() < kShort);
  }
  static Rank GetRank(const PlacedScene& body, const Stretch& stretch) {
    switch (stretch.exposure) {
      case kFree:
        if (body.scene->lines[stretch.line].kind == VekHRVCutEdge) return kCut;
        return IsMinorOutline(body.scene->lines[stretch.line]) ? kMinorOutline : kFirst;
      case kFreeOnOneSide:
        return kHalfFree;
      case kCovered:
        return body.showsHidden ? kHidden : kNone;
      case kUnderLine:
        break;
    }
    return kNone;
  }

  // Where the line runs to in the image. Between the corners of a curve it turns evenly, so that two circles
  // run along each other wherever they have their corners.
  static Vec FindDirection(const PlacedScene& body, const RasterLine& line, std::size_t segment, double at) {
    const std::vector<Vec>& points = body.scene->mesh.GetPoints();
    auto way = [&](std::size_t i) {
      const Vec step = points[line.points[i + 1]] - points[line.points[i]];
      return Vec{step.x, step.y, 0}.Unit();
    };
    constexpr double kCorner = 0.9;
    const Vec along = way(segment);
    const std::size_t count = line.points.size() - 1;
    const bool isRing = line.points.front() == line.points.back(), isEarly = at < 0.5;
    if (!isRing && (isEarly ? segment == 0 : segment + 1 == count)) return along;
    const Vec beside = way((segment + (isEarly ? count - 1 : 1)) % count);
    if (along * beside < kCorner) return along;
    return (along + (beside - along) * std::abs(0.5 - at)).Unit();
  }

  // Where bodies touch, both have an edge: one of them is enough. So it is where a cut runs along an edge,
  // and where a body is as round behind as before.
  void Cover(const Stretch& stretch, int body, bool byItself, Marks& marks,
             std::vector<Stretch>& judged) const {
    const PlacedScene& placed = image_.bodies_[body];
    const RasterLine& line = placed.scene->lines[stretch.line];
    const std::vector<Vec>& points = placed.scene->mesh.GetPoints();
    const bool isHalfFree = stretch.exposure == kFreeOnOneSide;
    byItself |= line.kind == VekHRVSilhouette;
    const int name = line.kind == VekHRVCutEdge ? ~stretch.line : stretch.line,
              solid = placed.firstSolid + placed.scene->primitives[line.primitive].solid;
    std::size_t segment =
        std::upper_bound(line.looks.begin(), line.looks.end(), stretch.first) - line.looks.begin() - 1;
    auto measureTurn = [&] {
      const Vec start = FindDirection(placed, line, segment, 0),
                end = FindDirection(placed, line, segment, 1);
      const double turned = std::abs(Cross2(start, end)) / (line.looks[segment + 1] - line.looks[segment]);
      // One that touches a nearer line from behind comes out beside it until it is a cell away.
      return static_cast<float>(turned + (isHalfFree ? std::sqrt(2 * turned) : 0));
    };
    float turn = measureTurn();
    for (int look = stretch.first; look < stretch.end; ++look) {
      if (look == line.looks[segment + 1]) ++segment, turn = measureTurn();
      const double at = (look - line.looks[segment] + 0.5) / (line.looks[segment + 1] - line.looks[segment]);
      const Vec &from = points[line.points[segment]], &to = points[line.points[segment + 1]],
                point = from + (to - from) * at + placed.offset,
                along = FindDirection(placed, line, segment, at);
      const int column = static_cast<int>(std::floor(point.x)) - left_ + kBorder,
                row = static_cast<int>(std::floor(point.y)) - low_ + kBorder;
      const Mark mark{solid, name, look, static_cast<float>(along.x), static_cast<float>(along.y), turn};
      const bool isCovered = marks.IsTaken(column, row, mark, byItself);
      // Smooth edges may stay undrawn.
      if (!isCovered && line.kind != VekHRVTangentEdge) marks.Set(column, row, mark);
      const Exposure seen = stretch.exposure == kFreeOnOneSide ? kFree : stretch.exposure;
      Add({stretch.line, look, look + 1, isCovered ? kUnderLine : seen}, judged);
    }
  }

  RasterImage& image_;
  const int left_, low_;
};

// ---- The image ----

RasterImage::RasterImage(int width, int height, std::vector<PlacedScene> bodies, bool isLookedAt)
    : width_(std::max(width, 1)),
      height_(std::max(height, 1)),
      columns_((width_ - 1) / kLargestTile + 1),
      rows_((height_ - 1) / kLargestTile + 1),
      tileWidth_((width_ - 1) / columns_ + 1),
      tileHeight_((height_ - 1) / rows_ + 1),
      bodies_(std::move(bodies)),
      isLookedAt_(isLookedAt) {
  int solids = 0;
  for (PlacedScene& body : bodies_) {
    body.firstSolid = solids;
    if (body.scene) solids += body.scene->CountSolids();
  }
  SortIntoTiles();
}
RasterImage::~RasterImage() {
  kept_.clear();  // tiles give their cells back
}

void RasterImage::SortIntoTiles() {
  bodiesOfTiles_.resize(std::size_t(columns_) * rows_);
  auto find = [](double at, int tile, int count) {
    return static_cast<int>(std::clamp(std::floor(at / tile), 0.0, count - 1.0));
  };
  for (int i = 0; i < static_cast<int>(bodies_.size()); ++i) {
    if (!bodies_[i].scene || bodies_[i].scene->box.IsEmpty()) continue;
    const Box box = bodies_[i].scene->box.Moved(bodies_[i].offset).Grown(kBorder + 1);
    for (int row = find(box.low.y, tileHeight_, rows_); row <= find(box.high.y, tileHeight_, rows_); ++row)
      for (int column = find(box.low.x, tileWidth_, columns_);
           column <= find(box.high.x, tileWidth_, columns_); ++column)
        bodiesOfTiles_[std::size_t(row) * columns_ + column].push_back(i);
  }
}

std::unique_ptr<VekDepthBuffer> RasterImage::TakeCells() {
  {
    std::lock_guard lock(mutex_);
    if (!spareCells_.empty()) {
      std::unique_ptr<VekDepthBuffer> cells = std::move(spareCells_.back());
      spareCells_.pop_back();
      cells->Clear();
      return cells;
    }
  }
  return std::make_unique<VekDepthBuffer>(tileWidth_ + 2 * kBorder, tileHeight_ + 2 * kBorder);
}

std::unique_ptr<RasterImage::Marks> RasterImage::TakeMarks() {
  {
    std::lock_guard lock(mutex_);
    if (!spareMarks_.empty()) {
      std::unique_ptr<Marks> marks = std::move(spareMarks_.back());
      spareMarks_.pop_back();
      return marks;
    }
  }
  return std::make_unique<Marks>(tileWidth_ + 2 * kBorder, tileHeight_ + 2 * kBorder);
}
void RasterImage::GiveBack(std::unique_ptr<Marks> marks) {
  marks->Clear();
  std::lock_guard lock(mutex_);
  spareMarks_.push_back(std::move(marks));
}

std::shared_ptr<RasterImage::Tile> RasterImage::GetTile(int number) {
  constexpr std::size_t kMostKept = 128;  // all of an image with the usual level of detail
  if (!isLookedAt_) return std::make_shared<Tile>(*this, number);
  {
    std::lock_guard lock(mutex_);
    for (auto tile = kept_.begin(); tile != kept_.end(); ++tile)
      if (tile->first == number) {
        kept_.splice(kept_.begin(), kept_, tile);
        return kept_.front().second;
      }
  }
  const auto tile = std::make_shared<Tile>(*this, number);
  std::shared_ptr<Tile> oldest;  // lets its cells go when nobody holds the lock
  std::lock_guard lock(mutex_);
  kept_.emplace_front(number, tile);
  if (kept_.size() > kMostKept) {
    oldest = std::move(kept_.back().second);
    kept_.pop_back();
  }
  return tile;
}

static RasterImage::Sight ToSight(const VekDepthBuffer::Cell& cell) {
  if (cell.IsEmpty()) return {};
  return {cell.body, cell.face < 0 ? -2 - cell.face : -1, cell.depth};
}

RasterImage::Sight RasterImage::Look(double x, double y) {
  isLookedAt_ = true;
  if (!Contains(x, y)) return {};
  return ToSight(GetTile(FindTile(x, y))->At(static_cast<int>(x), static_cast<int>(y)));
}

std::vector<RasterImage::Sight> RasterImage::LookThrough(double x, double y) const {
  std::vector<Sight> sights;
  if (!Contains(x, y)) return sights;
  const Vec corner = {x - 0.5, y - 0.5, 0};  // of a cell with the point in its middle
  VekDepthBuffer cell(1, 1);
  for (int body : bodiesOfTiles_[FindTile(x, y)]) {
    const Box box = bodies_[body].scene->box.Moved(bodies_[body].offset);
    if (x < box.low.x || x > box.high.x || y < box.low.y || y > box.high.y) continue;
    cell.Clear();
    Draw(bodies_, {body}, corner, cell);
    if (!cell.At(0, 0).IsEmpty()) sights.push_back(ToSight(cell.At(0, 0)));
  }
  std::stable_sort(sights.begin(), sights.end(),
                   [](const Sight& a, const Sight& b) { return a.depth > b.depth; });
  return sights;
}

// ---- Lines ----

void RasterImage::Add(const Stretch& look, std::vector<Stretch>& stretches) {
  Stretch* last = stretches.empty() ? nullptr : &stretches.back();
  if (last && last->line == look.line && last->end == look.first && last->exposure == look.exposure)
    last->end = look.end;
  else
    stretches.push_back(look);
}

void RasterImage::HideMoments(const RasterScene& scene, std::vector<Stretch*> pieces) {
  constexpr int kMoment = 6, kMomentOfOutline = 48;
  std::sort(pieces.begin(), pieces.end(), [](const Stretch* a, const Stretch* b) {
    return std::pair(a->line, a->first) < std::pair(b->line, b->first);
  });
  auto goesOn = [&](std::size_t next) {
    return next < pieces.size() && pieces[next]->line == pieces[next - 1]->line &&
           pieces[next]->first == pieces[next - 1]->end;
  };
  for (std::size_t first = 0, end = 0; first < pieces.size(); first = end) {
    const Exposure exposure = pieces[first]->exposure;
    for (end = first + 1; goesOn(end) && pieces[end]->exposure == exposure;) ++end;
    const RasterLine& line = scene.lines[pieces[first]->line];
    const bool isOutline = line.kind == VekHRVSilhouette, begins = pieces[first]->first == 0,
               ends = pieces[end - 1]->end == line.looks.back();
    const int length = pieces[end - 1]->end - pieces[first]->first;
    if (exposure != kFreeOnOneSide || length >= (isOutline ? kMomentOfOutline : kMoment) ||
        (isOutline && begins && ends))
      continue;
    auto isHidden = [&](std::size_t piece) { return isOutline || pieces[piece]->exposure == kCovered; };
    const bool beginsHidden = begins || (first > 0 && goesOn(first) && isHidden(first - 1)),
               endsHidden = ends || (goesOn(end) && isHidden(end));
    if (beginsHidden && endsHidden)
      for (std::size_t piece = first; piece < end; ++piece) pieces[piece]->exposure = kCovered;
  }
}

std::vector<RasterImage::Seen> RasterImage::FindWhatIsSeen() {
  struct InTile {  // of each of its bodies
    std::vector<std::vector<Stretch>> stretches;
    std::vector<std::vector<int>> markers;
  };
  std::vector<InTile> tiles(bodiesOfTiles_.size());
  ForEach(static_cast<int>(tiles.size()), 1, [&](int number) {
    const std::vector<int>& bodies = bodiesOfTiles_[number];
    if (bodies.empty()) return;
    const std::shared_ptr<Tile> tile = GetTile(number);
    for (int body : bodies) {
      tiles[number].stretches.push_back(tile->ListStretches(bodies_[body]));
      tiles[number].markers.push_back(tile->ListMarkers(bodies_[body]));
    }
  });
  std::vector<std::vector<Stretch*>> pieces(bodies_.size());
  for (std::size_t tile = 0; tile < tiles.size(); ++tile)
    for (std::size_t i = 0; i < bodiesOfTiles_[tile].size(); ++i)
      for (Stretch& stretch : tiles[tile].stretches[i]) pieces[bodiesOfTiles_[tile][i]].push_back(&stretch);
  ForEach(static_cast<int>(bodies_.size()), 16, [&](int body) {
    if (bodies_[body].scene) HideMoments(*bodies_[body].scene, std::move(pieces[body]));
  });
  ForEach(static_cast<int>(tiles.size()), 1, [&](int number) {
    const std::vector<int>& bodies = bodiesOfTiles_[number];
    if (!bodies.empty()) Overlaps(*this, number).CoverStretches(bodies, tiles[number].stretches);
  });

  std::vector<Seen> seen(bodies_.size());
  std::vector<std::vector<Stretch>> stretches(bodies_.size());
  for (std::size_t tile = 0; tile < tiles.size(); ++tile)
    for (std::size_t i = 0; i < bodiesOfTiles_[tile].size(); ++i) {
      const int body = bodiesOfTiles_[tile][i];
      const std::vector<Stretch>& lines = tiles[tile].stretches[i];
      const std::vector<int>& markers = tiles[tile].markers[i];
      stretches[body].insert(stretches[body].end(), lines.begin(), lines.end());
      seen[body].markers.insert(seen[body].markers.end(), markers.begin(), markers.end());
    }
  tiles.clear();
  ForEach(static_cast<int>(seen.size()), 16, [&](int body) {
    std::sort(seen[body].markers.begin(), seen[body].markers.end());
    if (bodies_[body].scene) seen[body].runs = JoinRuns(bodies_[body], std::move(stretches[body]));
  });
  MoveEndsToCrossings(seen, bodies_, width_, height_);
  return seen;
}

// Runs of one line that follow each other become one where they are alike, or where one of them is too short
// to mean something: a cell more or less decides at steep faces and at corners, and lines that cross others
// are not covered by them. An outline behind the body is, where it comes out from under another one for a
// moment.
static void DropSpecks(std::vector<RasterImage::Run>& runs, std::size_t first, bool isBehind) {
  constexpr double kSpeck = 3, kCrossing = 24;
  auto joins = [](const RasterImage::Run& before, const RasterImage::Run& next) {
    return Length2(before.points.back() - next.points.front()) == 0;
  };
  const auto [doubtful, usual] = isBehind ? std::pair(VekHRVHidden, VekHRVHiddenUnderLine)
                                          : std::pair(VekHRVHiddenUnderLine, VekHRVHidden);
  for (std::size_t i = first; i < runs.size(); ++i) {
    const bool follows = i > first && runs[i - 1].visibility == usual,
               goesOn = i + 1 < runs.size() && runs[i + 1].visibility == usual;
    if (runs[i].visibility == doubtful && Length(runs[i]) < kCrossing && (follows || goesOn))
      runs[i].visibility = usual;
  }
  // Nor are lines that run along another one at the distance of a cell.
  for (std::size_t i = first + 1; i + 1 < runs.size(); ++i)
    if (!isBehind && runs[i].visibility == VekHRVHiddenUnderLine && runs[i - 1].visibility == VekHRVVisible &&
        runs[i + 1].visibility == VekHRVVisible &&
        Length(runs[i]) < std::min(kCrossing, Length(runs[i - 1]) + Length(runs[i + 1])))
      runs[i].visibility = VekHRVVisible;
  for (std::size_t i = first; i + 1 < runs.size();) {
    RasterImage::Run &run = runs[i], &next = runs[i + 1];
    const bool isSpeck = Length(run) < kSpeck || Length(next) < kSpeck;
    if (!joins(run, next) || (run.visibility != next.visibility && !isSpeck)) {
      ++i;
      continue;
    }
    if (Length(run) < Length(next)) run.visibility = next.visibility;
    run.points.insert(run.points.end(), next.points.begin() + 1, next.points.end());
    runs.erase(runs.begin() + i + 1);
    if (i > first) --i;
  }
  // Where a ring begins nothing ends.
  if (runs.size() < first + 2 || runs[first].visibility != runs.back().visibility ||
      !joins(runs.back(), runs[first]))
    return;
  std::vector<Vec>& last = runs.back().points;
  last.insert(last.end(), runs[first].points.begin() + 1, runs[first].points.end());
  runs.erase(runs.begin() + first);
}

std::vector<RasterImage::Run> RasterImage::JoinRuns(const PlacedScene& body,
                                                    std::vector<Stretch> stretches) const {
  std::sort(stretches.begin(), stretches.end(), [](const Stretch& a, const Stretch& b) {
    return std::pair(a.line, a.first) < std::pair(b.line, b.first);
  });
  // Borders of tiles leave no points behind.
  std::vector<Stretch> joined;
  for (const Stretch& stretch : stretches) Add(stretch, joined);
  stretches = std::move(joined);

  auto visibilityOf = [](Exposure exposure) {
    if (exposure == kCovered) return VekHRVHidden;
    return exposure == kUnderLine ? VekHRVHiddenUnderLine : VekHRVVisible;
  };
  std::vector<Run> runs;
  std::size_t firstOfLine = 0;
  for (std::size_t i = 0; i < stretches.size(); ++i) {
    const Stretch& stretch = stretches[i];
    const RasterLine& line = body.scene->lines[stretch.line];
    if (i == 0 || stretches[i - 1].line != stretch.line) firstOfLine = runs.size();
    const RasterScene& scene = *body.scene;
    runs.push_back(
        {stretch.line, visibilityOf(stretch.exposure), {scene.GetPoint(line, stretch.first) + body.offset}});
    std::vector<Vec>& points = runs.back().points;
    for (std::size_t k =
             std::upper_bound(line.looks.begin(), line.looks.end(), stretch.first) - line.looks.begin();
         k < line.looks.size() && line.looks[k] < stretch.end; ++k)
      points.push_back(scene.mesh.GetPoints()[line.points[k]] + body.offset);
    points.push_back(scene.GetPoint(line, stretch.end) + body.offset);
    if (i + 1 == stretches.size() || stretches[i + 1].line != stretch.line)
      DropSpecks(runs, firstOfLine, line.isBehind);
  }
  return runs;
}

}  // namespace vek::hlr
