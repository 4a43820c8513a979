#include "platform/hidden_line/free_surface.h"

namespace vek::hlr {

// Evaluates the surface, mostly several times within one patch.
class Patches::Walker {
 public:
  explicit Walker(const Patches& patches) : grid_(patches.grid_), parameters_(patches.parameters_) {}

  Point At(const Vec& parameters) {
    const int i = FindPosition(grid_.GetUs(), parameters.x, i_),
              j = FindPosition(grid_.GetVs(), parameters.y, j_);
    if (i != i_ || j != j_) {
      for (int corner = 0; corner < 4; ++corner)
        corners_[corner] = grid_.GetCorner(i + corner % 2, j + corner / 2);
      i_ = i;
      j_ = j;
    }
    const Weights u(grid_.GetUs(), i, parameters.x), v(grid_.GetVs(), j, parameters.y);
    Point at;
    for (int corner = 0; corner < 4; ++corner) {
      const PatchGrid::Corner& own = corners_[corner];
      auto sum = [&](const double* ofU, const double* ofV) {
        const int k = corner % 2, l = corner / 2;
        return (own.point * ofU[k] + own.alongU * ofU[k + 2]) * ofV[l] +
               (own.alongV * ofU[k] + own.twist * ofU[k + 2]) * ofV[l + 2];
      };
      at.point = at.point + sum(u.value, v.value);
      at.alongU = at.alongU + sum(u.slope, v.value);
      at.alongV = at.alongV + sum(u.value, v.slope);
    }
    at.normal = at.alongU ^ at.alongV;
    return at;
  }

  Vec NormalAt(const Vec& parameters) {
    Point at = At(parameters);
    if (at.normal.Length() <= 1e-10) {
      // At a pole, where a side has no length, the normal is that of a point nearby on the way from the pole.
      Vec inwards = (parameters_.Middle() - parameters) * 1e-6;
      bool isAlongU = at.alongU.Length() < at.alongV.Length();
      at = At(parameters + (isAlongU ? Vec{0, inwards.y, 0} : Vec{inwards.x, 0, 0}));
    }
    return at.normal.Unit();
  }

 private:
  // Weights of value and slope at both ends, and their derivatives.
  struct Weights {
    double value[4], slope[4];

    Weights(const std::vector<double>& lines, int position, double at) {
      double h = lines[position + 1] - lines[position], t = (at - lines[position]) / h, r = 1 - t;
      value[0] = r * r * (1 + 2 * t);
      value[1] = t * t * (1 + 2 * r);
      value[2] = h * t * r * r;
      value[3] = -h * t * t * r;
      slope[0] = -6 * t * r / h;
      slope[1] = -slope[0];
      slope[2] = r * (r - 2 * t);
      slope[3] = t * (t - 2 * r);
    }
  };

  static int FindPosition(const std::vector<double>& lines, double at, int last) {
    if (last >= 0 && lines[last] <= at && at < lines[last + 1]) return last;
    return static_cast<int>(std::upper_bound(lines.begin() + 1, lines.end() - 1, at) - lines.begin()) - 1;
  }

  const PatchGrid& grid_;
  const Box& parameters_;
  int i_ = -1, j_ = -1;
  PatchGrid::Corner corners_[4];
};

// What is asked of each corner while the surface is made ready.
struct Patches::CornerList {
  std::vector<Vec> points, normals;
};

Patches::Patches(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV)
    : parameters_(parameters),
      grid_(surface, parameters, scaleU, scaleV),
      width_(static_cast<int>(grid_.GetUs().size())),
      height_(static_cast<int>(grid_.GetVs().size())) {
  CornerList corners;
  Walker walker(*this);
  for (int j = 0; j < height_; ++j) {
    for (int i = 0; i < width_; ++i) {
      const PatchGrid::Corner corner = grid_.GetCorner(i, j);
      corners.points.push_back(corner.point);
      corners.normals.push_back(NormalOf(corner, i, j, walker));
    }
  }
  FindSides(corners);
  IndexPatches(corners);
}

void Patches::FindSides(CornerList& corners) {
  sides_ = {
      {0, width_, height_}, {width_ - 1, width_, height_}, {0, 1, width_}, {At(0, height_ - 1), 1, width_}};
  auto isSame = [&](int a, int b) {
    return (corners.points[a] - corners.points[b]).Length() <= kFitTolerance;
  };
  for (Side& side : sides_) {
    const Side& opposite = sides_[(&side - sides_.data()) ^ 1];
    side.isSeam = side.isPole = true;
    for (int i = 0; i < side.count; ++i) {
      int at = side.first + i * side.step, beyond = opposite.first + i * side.step;
      side.isPole = side.isPole && isSame(side.first, at);
      side.isSeam =
          side.isSeam && isSame(at, beyond) && corners.normals[at] * corners.normals[beyond] > 0.999;
    }
  }
  for (Side& side : sides_)
    if (side.isPole) UnitePole(side, corners.normals);
}

// Unless it is the tip of a cone it has one normal, and rounding must not let outlines run along it.
void Patches::UnitePole(Side& side, std::vector<Vec>& normals) {
  Vec sum;
  for (int i = side.first, n = 0; n < side.count; ++n, i += side.step) {
    if (normals[i] * normals[side.first] < 1 - 1e-6) return;
    sum = sum + normals[i];
  }
  side.normal = sum.Unit();
  for (int i = side.first, n = 0; n < side.count; ++n, i += side.step) normals[i] = *side.normal;
}

Vec Patches::NormalOf(const PatchGrid::Corner& corner, int i, int j, Walker& walker) const {
  const Vec normal = corner.alongU ^ corner.alongV;
  return normal.Length() > 1e-10 ? normal.Unit() : walker.NormalAt({grid_.GetUs()[i], grid_.GetVs()[j], 0});
}

Vec Patches::NormalOfCorner(const PatchGrid::Corner& corner, int i, int j, Walker& walker) const {
  const bool isOn[] = {i == 0, i == width_ - 1, j == 0, j == height_ - 1};
  for (int side = 3; side >= 0; --side)
    if (isOn[side] && sides_[side].normal) return *sides_[side].normal;
  return NormalOf(corner, i, j, walker);
}

Vec Patches::NormalAt(const Vec& parameters) const {
  return Walker(*this).NormalAt(parameters);
}

// Of a patch, by the first of its corners; so many stand in a row.
Box Patches::BoxAround(const Vec* points, const Vec* normals, int width) {
  Box box;
  double cosine = 1;
  for (int corner : {0, 1, width, width + 1}) {
    box.Add(points[corner]);
    cosine = std::min(cosine, normals[corner] * normals[0]);
  }
  // An arc that turns by an angle rises above its chord by an eighth of it.
  double turn = std::acos(std::clamp(cosine, -1.0, 1.0));
  return box.Grown(box.Size() * (turn / 4 + 1e-3));
}

// Boxes take more room than all else: of a large grid only those of some patches together are kept.
void Patches::IndexPatches(const CornerList& corners) {
  constexpr int kMany = 4096;
  tile_ = width_ * height_ > kMany ? kTile : 1;
  const int columns = (width_ - 2) / tile_ + 1, rows = (height_ - 2) / tile_ + 1;
  std::vector<Box> tiles(static_cast<std::size_t>(columns) * rows);
  for (int j = 0; j + 1 < height_; ++j) {
    for (int i = 0; i + 1 < width_; ++i) {
      const Box box = BoxAround(&corners.points[At(i, j)], &corners.normals[At(i, j)], width_);
      tiles[j / tile_ * columns + i / tile_].Add(box);
      space_.Add(box);
    }
  }
  parts_ = BoxTree(tiles);
}

// ---- Hits ----

void Patches::FindHits(const Vec& o, const Vec& d, std::vector<Hit>& hits) const {
  const std::size_t first = hits.size();
  const LineTest test(o, d);
  Walker walker(*this);
  parts_.Search(test, [&](int tile) {
    const int columns = (width_ - 2) / tile_ + 1, left = tile % columns * tile_, low = tile / columns * tile_;
    const int right = std::min(left + tile_, width_ - 1), high = std::min(low + tile_, height_ - 1);
    if (tile_ == 1) {
      FindHit(left, low, o, d, walker, first, hits);
      return false;
    }
    Vec points[kTile + 1][kTile + 1], normals[kTile + 1][kTile + 1];
    for (int j = low; j <= high; ++j) {
      for (int i = left; i <= right; ++i) {
        const PatchGrid::Corner corner = grid_.GetCorner(i, j);
        points[j - low][i - left] = corner.point;
        normals[j - low][i - left] = NormalOfCorner(corner, i, j, walker);
      }
    }
    for (int j = low; j < high; ++j)
      for (int i = left; i < right; ++i)
        if (test(BoxAround(&points[j - low][i - left], &normals[j - low][i - left], kTile + 1)))
          FindHit(i, j, o, d, walker, first, hits);
    return false;
  });
}

// Within a patch, or right beside it. Hits from `first` on are known.
void Patches::FindHit(int i, int j, const Vec& o, const Vec& d, Walker& walker, std::size_t first,
                      std::vector<Hit>& hits) const {
  const std::vector<double>&us = grid_.GetUs(), &vs = grid_.GetVs();
  const double tolerance = 1e-10 * space_.Size();
  const Vec &low = parameters_.low, &high = parameters_.high;
  const Vec size = {us[i + 1] - us[i], vs[j + 1] - vs[j], 0}, start = {us[i], vs[j], 0};
  Vec at = start + size * 0.5;
  for (int step = 0; step < 15; ++step) {
    // The plane that touches the surface here, cut by the line.
    Point point = walker.At(at);
    Vec across = point.alongU ^ point.alongV;
    double volume = across * d;
    if (volume == 0) return;
    Vec gap = point.point - o;
    double distance = across * gap / volume;
    Vec miss = d * distance - gap;
    double u = (miss ^ point.alongV) * d / volume, v = (point.alongU ^ miss) * d / volume;
    if (miss.Length() <= tolerance) {
      for (std::size_t k = first; k < hits.size(); ++k)
        if ((hits[k].parameters - at).Length() < 1e-6 * size.Length()) return;  // from the patch beside
      hits.push_back({distance, point.normal.Unit(), at});
      return;
    }
    // Steps of a patch at most, and never off the surface.
    at.x = std::clamp(at.x + std::clamp(u, -size.x, size.x), low.x, high.x);
    at.y = std::clamp(at.y + std::clamp(v, -size.y, size.y), low.y, high.y);
    if (std::abs(at.x - start.x - size.x / 2) > 2 * size.x ||
        std::abs(at.y - start.y - size.y / 2) > 2 * size.y)
      return;
  }
}

// A swept surface runs along the direction only as nearly as it was made. Nobody sees how wide it is then.
bool Patches::IsSeenFromSide(const Vec& d, double tolerance) const {
  constexpr double kSweptSlope = 1e-5;
  const double steepest = std::max({tolerance, kSweptSlope, kSweptTolerance / space_.Size()});
  Walker walker(*this);
  for (int j = 0; j < height_; ++j)
    for (int i = 0; i < width_; ++i)
      if (std::abs(NormalOfCorner(grid_.GetCorner(i, j), i, j, walker) * d) >= steepest) return false;
  return true;
}

Vec Patches::NormalBeside(const Vec& parameters, const Vec& step) const {
  Walker walker(*this);
  Point at = walker.At(parameters);
  double uu = at.alongU * at.alongU, uv = at.alongU * at.alongV, vv = at.alongV * at.alongV;
  double determinant = uu * vv - uv * uv, u = at.alongU * step, v = at.alongV * step;
  if (determinant == 0) return at.normal.Unit();
  return walker.NormalAt(parameters + Vec{u * vv - v * uv, v * uu - u * uv, 0} * (1 / determinant));
}

// ---- Outlines ----

// Finds where outlines cross the lines of the grid, links the crossings through its cells, and follows the
// links.
class Patches::Tracer {
 public:
  Tracer(const Patches& grid, const Vec& direction, std::vector<Outline>& outlines)
      : grid_(grid),
        direction_(direction),
        us_(grid.grid_.GetUs()),
        vs_(grid.grid_.GetVs()),
        width_(grid.width_),
        height_(grid.height_),
        outlines_(outlines),
        walker_(grid) {}

  void Trace() {
    for (int j = 0; j < height_; ++j)
      for (int i = 0; i < width_; ++i)
        towards_.push_back(grid_.NormalOfCorner(grid_.grid_.GetCorner(i, j), i, j, walker_) * direction_);
    LookWithinSides();
    FindCrossings();
    LinkCrossings();
    LinkAcrossSeams();
    LinkAcrossPoles();
    // Open chains first, from an end; what is left runs in rings.
    int count = static_cast<int>(crossings_.size());
    for (int i = 0; i < count; ++i)
      if (!crossings_[i].isDone && crossings_[i].next[0] >= 0 && crossings_[i].next[1] < 0) Follow(i);
    for (int i = 0; i < count; ++i)
      if (!crossings_[i].isDone && crossings_[i].next[1] >= 0) Follow(i);
  }

 private:
  struct Crossing {
    Vec parameters, point;
    int next[2] = {-1, -1};
    int acrossSeam = -1;  // the same point on the other side of the grid
    bool isDone = false;

    void Link(int other) { next[next[0] < 0 ? 0 : 1] = other; }
  };

  // An outline as far as it was followed, and its parameters.
  struct Way {
    std::vector<Curve::Knot> knots, parameters;
    double end = 0;
  };

  // Where the surface runs along the direction, rounding must not decide about the sign.
  static bool IsPositive(double towards) { return towards > -kFromSide; }
  double TowardsAt(const Vec& parameters) const {
    return walker_.NormalAt({std::clamp(parameters.x, within_.low.x, within_.high.x),
                             std::clamp(parameters.y, within_.low.y, within_.high.y), 0}) *
           direction_;
  }

  // A side of the grid that is seen from the side all along is an edge of the face or a pole, and no outline.
  // Where outlines reach it, the surface right within tells.
  void LookWithinSides() {
    double* limits[] = {&within_.low.x, &within_.high.x, &within_.low.y, &within_.high.y};
    for (int i = 0; i < 4; ++i) {
      const Side& side = grid_.sides_[i];
      if (side.isSeam || !IsSeenFromSide(side)) continue;
      const std::vector<double>& lines = i < 2 ? us_ : vs_;
      double at = i % 2 ? lines.back() : lines.front(), next = i % 2 ? lines[lines.size() - 2] : lines[1];
      *limits[i] = at + 1e-3 * (next - at);
      for (int n = 0, point = side.first; n < side.count; ++n, point += side.step)
        towards_[point] = TowardsAt({us_[point % width_], vs_[point / width_], 0});
    }
  }

  bool IsSeenFromSide(const Side& side) const {
    for (int n = 0, point = side.first; n < side.count; ++n, point += side.step)
      if (std::abs(towards_[point]) > kFromSide) return false;
    return true;
  }

  void FindCrossings() {
    alongU_.assign(towards_.size(), -1);
    alongV_.assign(towards_.size(), -1);
    for (int j = 0; j < height_; ++j) {
      for (int i = 0; i < width_; ++i) {
        if (i + 1 < width_) alongU_[grid_.At(i, j)] = Cross(i, j, i + 1, j);
        if (j + 1 < height_) alongV_[grid_.At(i, j)] = Cross(i, j, i, j + 1);
      }
    }
  }

  int Cross(int i, int j, int k, int l) {
    double atLow = towards_[grid_.At(i, j)], atHigh = towards_[grid_.At(k, l)];
    if (IsPositive(atLow) == IsPositive(atHigh)) return -1;
    Vec from = {us_[i], vs_[j], 0}, to = {us_[k], vs_[l], 0};
    Vec zero = FindZero(from, to, atLow, atHigh);
    crossings_.push_back({zero, walker_.At(zero).point});
    return static_cast<int>(crossings_.size()) - 1;
  }

  // Between two points on different sides.
  Vec FindZero(const Vec& from, const Vec& to, double atLow, double atHigh) const {
    double low = 0, high = 1, ratio = 0;
    for (int i = 0; i < 60 && high - low > 1e-13; ++i) {
      // False position, halved now and then so that both ends come near.
      ratio =
          i % 3 == 2 || atLow == atHigh ? (low + high) / 2 : low + (high - low) * atLow / (atLow - atHigh);
      ratio = std::clamp(ratio, low, high);
      double value = TowardsAt(from + (to - from) * ratio);
      if (std::abs(value) < 1e-13) break;
      bool isLow = IsPositive(value) == IsPositive(atLow);
      (isLow ? low : high) = ratio;
      (isLow ? atLow : atHigh) = value;
    }
    return from + (to - from) * ratio;
  }

  void LinkCrossings() {
    for (int j = 0; j + 1 < height_; ++j) {
      for (int i = 0; i + 1 < width_; ++i) {
        int sides[] = {alongU_[grid_.At(i, j)], alongV_[grid_.At(i + 1, j)], alongU_[grid_.At(i, j + 1)],
                       alongV_[grid_.At(i, j)]};
        int found[4], count = 0;
        for (int side : sides)
          if (side >= 0) found[count++] = side;
        if (count == 2) Link(found[0], found[1]);
        if (count == 4) {
          // A saddle: the middle tells which corners belong together.
          Vec middle = {(us_[i] + us_[i + 1]) / 2, (vs_[j] + vs_[j + 1]) / 2, 0};
          bool withFirst = IsPositive(TowardsAt(middle)) == IsPositive(towards_[grid_.At(i, j)]);
          Link(sides[0], sides[withFirst ? 1 : 3]);
          Link(sides[2], sides[withFirst ? 3 : 1]);
        }
      }
    }
  }

  // Where the surface meets itself, an outline goes on at the other side of the grid.
  void LinkAcrossSeams() {
    for (int j = 0; j < height_ && grid_.sides_[0].isSeam; ++j)
      LinkSamePoint(alongV_[grid_.At(0, j)], alongV_[grid_.At(width_ - 1, j)]);
    for (int i = 0; i < width_ && grid_.sides_[2].isSeam; ++i)
      LinkSamePoint(alongU_[grid_.At(i, 0)], alongU_[grid_.At(i, height_ - 1)]);
  }

  // An outline that reaches a pole leaves it on the other side.
  void LinkAcrossPoles() {
    for (const Side& side : grid_.sides_) {
      if (!side.isPole) continue;
      std::vector<int> found;
      for (int n = 0, point = side.first; n + 1 < side.count; ++n, point += side.step)
        if (int crossing = (side.step == 1 ? alongU_ : alongV_)[point]; crossing >= 0)
          found.push_back(crossing);
      if (found.size() == 2) LinkSamePoint(found[0], found[1]);
    }
  }

  void LinkSamePoint(int a, int b) {
    if (a < 0 || b < 0) return;
    Link(a, b);
    crossings_[a].acrossSeam = b;
    crossings_[b].acrossSeam = a;
  }

  void Link(int a, int b) {
    crossings_[a].Link(b);
    crossings_[b].Link(a);
  }

  void Follow(int start) {
    std::vector<int> line = {start};
    int before = start, at = crossings_[start].next[0];
    crossings_[start].isDone = true;
    while (at >= 0 && at != start) {
      Crossing& crossing = crossings_[at];
      crossing.isDone = true;
      line.push_back(at);
      int next = crossing.next[crossing.next[0] == before ? 1 : 0];
      before = at;
      at = next;
    }
    bool closes = at == start;
    if (closes) line.push_back(start);
    AddOutline(line, closes);
  }

  void AddOutline(const std::vector<int>& line, bool closes) {
    // Around a pole, where steps across mean nothing, it stays beside them.
    const bool hasPole =
        std::any_of(grid_.sides_.begin(), grid_.sides_.end(), [](const Side& side) { return side.isPole; });
    const int depth = hasPole ? 0 : 8;
    Way way;
    for (std::size_t i = 0; i + 1 < line.size(); ++i) {
      const Crossing &crossing = crossings_[line[i]], &next = crossings_[line[i + 1]];
      bool isSamePoint = (next.point - crossing.point).Length() <= 10 * kFitTolerance;
      if (crossing.acrossSeam == line[i + 1] || isSamePoint) continue;
      AddStretch(AcrossFrom(next, crossing), AcrossFrom(crossing, next), depth, way);
    }
    if (way.knots.empty()) return;
    double from = way.knots.front().t, to = way.knots.back().t;
    outlines_.push_back(
        {Curve::Chain(std::move(way.knots)), Curve::Chain(std::move(way.parameters)), from, to, closes});
  }

  // Every stretch has a speed of its own, so there are two knots where two of them join. Where the outline
  // bends away from the straight step it takes several. False when it cannot be followed.
  bool AddStretch(const Vec& from, const Vec& to, int depth, Way& way) const {
    Vec step = to - from, aside = {-step.y, step.x, 0}, middle;
    std::vector<Curve::Knot> onSurface;
    const double start = way.end;
    bool isLost = false;
    auto at = [&](double t) { return FollowAt(from, step, aside, t - start, t, onSurface, isLost); };
    Curve stretch = Curve::Fit(at, {start, start + 1}, kFitTolerance);
    std::sort(onSurface.begin(), onSurface.end(),
              [](const Curve::Knot& a, const Curve::Knot& b) { return a.t < b.t; });
    isLost = isLost || Jumps(onSurface, 4 * step.Length());
    if (isLost && depth > 0 && FindBeside(from, to, middle)) {
      Way bent = way;
      if (AddStretch(from, middle, depth - 1, bent) && AddStretch(middle, to, depth - 1, bent)) {
        way = std::move(bent);
        return true;
      }
    }
    way.knots.insert(way.knots.end(), stretch.Knots().begin(), stretch.Knots().end());
    way.parameters.insert(way.parameters.end(), onSurface.begin(), onSurface.end());
    ++way.end;
    return !isLost;
  }

  // Whether the points are farther apart than the speed allows: they lie on different bends then.
  static bool Jumps(const std::vector<Curve::Knot>& knots, double speed) {
    for (std::size_t i = 1; i < knots.size(); ++i)
      if ((knots[i].p - knots[i - 1].p).Length() > speed * (knots[i].t - knots[i - 1].t)) return true;
    return false;
  }

  // The outline's point that is the nearest to the middle between two places, at a right angle to the way.
  // It may be far: outlines run into a cell and out again like fingers.
  bool FindBeside(const Vec& from, const Vec& to, Vec& found) const {
    constexpr double kFirst = 0.1, kGrowth = 1.5, kFarthest = 30;
    Vec middle = (from + to) * 0.5, aside = {from.y - to.y, to.x - from.x, 0};
    const Vec &low = grid_.parameters_.low, &high = grid_.parameters_.high;
    struct {
      Vec place;
      double towards;
    } before[2];
    before[0] = before[1] = {middle, TowardsAt(middle)};
    bool isPositive = IsPositive(before[0].towards);
    for (double off = kFirst; off < kFarthest; off *= kGrowth)
      for (int side : {0, 1}) {
        Vec place = middle + aside * (side ? off : -off);
        if (place.x < low.x || place.x > high.x || place.y < low.y || place.y > high.y) continue;
        double towards = TowardsAt(place);
        if (IsPositive(towards) != isPositive) {
          found = FindZero(before[side].place, place, before[side].towards, towards);
          return true;
        }
        before[side] = {place, towards};
      }
    return false;
  }

  // Parameters of a crossing. At a pole, where one of them means nothing, it is that of the crossing before
  // or behind: then the way between them is straight.
  Vec AcrossFrom(const Crossing& other, const Crossing& crossing) const {
    for (const Vec& parameters : {Vec{other.parameters.x, crossing.parameters.y, 0},
                                  Vec{crossing.parameters.x, other.parameters.y, 0}})
      if ((walker_.At(parameters).point - crossing.point).Length() <= 10 * kFitTolerance) return parameters;
    return crossing.parameters;
  }

  // The outline's point beside a point of the straight step between two others; `isLost` when there is none.
  Curve::Knot FollowAt(const Vec& from, const Vec& step, const Vec& aside, double ratio, double t,
                       std::vector<Curve::Knot>& onSurface, bool& isLost) const {
    Vec foot = from + step * ratio;
    const Vec &low = grid_.parameters_.low, &high = grid_.parameters_.high;
    auto slope = [&](const Vec& parameters, const Vec& direction, double towards) {
      constexpr double kStep = 1e-5;
      return (TowardsAt(parameters + direction * kStep) - towards) / kStep;
    };
    double off = 0, towards = TowardsAt(foot), across = slope(foot, aside, towards);
    for (int i = 0; i < 8 && std::abs(towards) > 1e-12 && across != 0; ++i) {
      double next = std::clamp(off - towards / across, -0.5, 0.5);
      Vec parameters = foot + aside * next;
      if (next == off || parameters.x < low.x || parameters.x > high.x || parameters.y < low.y ||
          parameters.y > high.y)
        break;
      double value = TowardsAt(parameters);
      if (value != towards) across = (value - towards) / (next - off);
      off = next;
      towards = value;
    }
    isLost = isLost || std::abs(towards) > 1e-6;
    Vec parameters = foot + aside * off;
    across = slope(parameters, aside, towards);
    Vec along = across != 0 ? step - aside * (slope(parameters, step, towards) / across) : step;
    Point at = walker_.At(parameters);
    onSurface.push_back({t, parameters, along});
    return {t, at.point, at.alongU * along.x + at.alongV * along.y};
  }

  const Patches& grid_;
  Vec direction_;
  const std::vector<double>&us_, &vs_;
  Box within_{{-1e300, -1e300, 0}, {1e300, 1e300, 0}};  // parameters where outlines are looked for
  int width_, height_;
  std::vector<Outline>& outlines_;
  std::vector<double> towards_;  // at the grid's points
  std::vector<Crossing> crossings_;
  mutable Walker walker_;
  std::vector<int> alongU_, alongV_;  // crossing on the line that leaves a point of the grid, or -1
};

void Patches::FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const {
  Tracer(*this, direction, outlines).Trace();
}

}  // namespace vek::hlr
