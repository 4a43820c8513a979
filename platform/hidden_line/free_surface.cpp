#include "platform/hidden_line/free_surface.h"

#include <GeomAdaptor_Surface.hxx>
#include <TColStd_Array1OfReal.hxx>

namespace vek::hlr {

namespace {

// The kernel's surface with the parameters scaled.
class Source {
 public:
  Source(const Handle(Geom_Surface) & surface, double scaleU, double scaleV)
      : adaptor_(surface), scaleU_(scaleU), scaleV_(scaleV) {}

  struct Sample {
    Vec point, alongU, alongV, twist;
  };
  Sample At(double u, double v) const {
    gp_Pnt point;
    gp_Vec du, dv, duu, dvv, duv;
    adaptor_.D2(u / scaleU_, v / scaleV_, point, du, dv, duu, dvv, duv);
    auto toVec = [](const gp_XYZ& p, double scale) { return Vec{p.X(), p.Y(), p.Z()} * (1 / scale); };
    return {toVec(point.XYZ(), 1), toVec(du.XYZ(), scaleU_), toVec(dv.XYZ(), scaleV_),
            toVec(duv.XYZ(), scaleU_ * scaleV_)};
  }

  // Lines of constant u, or v, so close that the surface turns little from one to the next, and cubics
  // between them are as good as the surface.
  std::vector<double> ChooseLines(const Box& parameters, bool ofU) const {
    const Vec &low = parameters.low, &high = parameters.high;
    double begin = ofU ? low.x : low.y, end = ofU ? high.x : high.y;
    std::vector<double> breaks = FindBreaks(begin, end, ofU), lines = {breaks.front()};
    auto at = [&](double value, double across) {
      Sample sample =
          ofU ? At(value, low.y + across * (high.y - low.y)) : At(low.x + across * (high.x - low.x), value);
      return Line{{value, sample.point, ofU ? sample.alongU : sample.alongV},
                  (sample.alongU ^ sample.alongV).Unit()};
    };
    auto refine = [&](auto& self, double from, double to, int depth) -> void {
      bool isClose = true;
      for (double across : {0.02, 0.5, 0.98})
        isClose = isClose && AreClose(at(from, across), at((from + to) / 2, across), at(to, across));
      if (isClose || depth == 0) {
        lines.push_back(to);
      } else {
        self(self, from, (from + to) / 2, depth - 1);
        self(self, (from + to) / 2, to, depth - 1);
      }
    };
    for (std::size_t i = 1; i < breaks.size(); ++i) refine(refine, breaks[i - 1], breaks[i], 7);
    return lines;
  }

 private:
  struct Line {
    Curve::Knot knot;
    Vec normal;
  };

  static bool AreClose(const Line& a, const Line& middle, const Line& b) {
    constexpr double kCosine = 0.97;  // 14 degrees
    auto turns = [](const Line& p, const Line& q) {
      return p.normal * q.normal < kCosine ||
             p.knot.d * q.knot.d < kCosine * p.knot.d.Length() * q.knot.d.Length();
    };
    return !turns(a, middle) && !turns(middle, b) && !turns(a, b) &&
           (Hermite(a.knot, b.knot, middle.knot.t) - middle.knot.p).Length() <= kFitTolerance;
  }

  std::vector<double> FindBreaks(double begin, double end, bool ofU) const {
    int count = ofU ? adaptor_.NbUIntervals(GeomAbs_C2) : adaptor_.NbVIntervals(GeomAbs_C2);
    TColStd_Array1OfReal intervals(1, count + 1);
    ofU ? adaptor_.UIntervals(intervals, GeomAbs_C2) : adaptor_.VIntervals(intervals, GeomAbs_C2);
    // Some surfaces have spans without width, mostly at their ends. Slopes there mean nothing, and a patch
    // that begins with them reaches anywhere: it begins right behind them.
    double least = 1e-6 * (end - begin), behind = 1e-4 * least;
    std::vector<double> breaks = {begin};
    for (double value : intervals) {
      value *= ofU ? scaleU_ : scaleV_;
      if (value <= begin + behind || value >= end - behind) continue;
      if (value > end - least)
        end = value - behind;
      else if (value < breaks.back() + least)
        breaks.back() = value + behind;
      else
        breaks.push_back(value);
    }
    breaks.push_back(end);
    return breaks;
  }

  GeomAdaptor_Surface adaptor_;
  double scaleU_, scaleV_;
};

}  // namespace

Patches::Patches(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV)
    : parameters_(parameters) {
  Source source(surface, scaleU, scaleV);
  us_ = source.ChooseLines(parameters, true);
  vs_ = source.ChooseLines(parameters, false);
  for (double v : vs_) {
    for (double u : us_) {
      Source::Sample sample = source.At(u, v);
      corners_.push_back({sample.point, sample.alongU, sample.alongV, sample.twist});
    }
  }
  for (double v : vs_)
    for (double u : us_) normals_.push_back(NormalAt({u, v, 0}));
  FindSides();
  IndexPatches();
}

void Patches::FindSides() {
  int width = static_cast<int>(us_.size()), height = static_cast<int>(vs_.size());
  sides_ = {{0, width, height}, {width - 1, width, height}, {0, 1, width}, {At(0, height - 1), 1, width}};
  auto isSame = [&](int a, int b) {
    return (corners_[a].point - corners_[b].point).Length() <= kFitTolerance;
  };
  for (Side& side : sides_) {
    const Side& opposite = sides_[(&side - sides_.data()) ^ 1];
    side.isSeam = side.isPole = true;
    for (int i = 0; i < side.count; ++i) {
      int at = side.first + i * side.step, beyond = opposite.first + i * side.step;
      side.isPole = side.isPole && isSame(side.first, at);
      side.isSeam = side.isSeam && isSame(at, beyond) && normals_[at] * normals_[beyond] > 0.999;
    }
  }
  for (const Side& side : sides_)
    if (side.isPole) UnitePole(side);
}

// Unless it is the tip of a cone it has one normal, and rounding must not let outlines run along it.
void Patches::UnitePole(const Side& side) {
  Vec sum;
  for (int i = side.first, n = 0; n < side.count; ++n, i += side.step) {
    if (normals_[i] * normals_[side.first] < 1 - 1e-6) return;
    sum = sum + normals_[i];
  }
  for (int i = side.first, n = 0; n < side.count; ++n, i += side.step) normals_[i] = sum.Unit();
}

Patches::Point Patches::Evaluate(const Vec& parameters) const {
  // Weights of value and slope at both ends, and their derivatives.
  struct Weights {
    int position;
    double value[4], slope[4];

    Weights(const std::vector<double>& lines, double at) {
      auto after = std::upper_bound(lines.begin() + 1, lines.end() - 1, at);
      position = static_cast<int>(after - lines.begin()) - 1;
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
  Weights u(us_, parameters.x), v(vs_, parameters.y);
  Point at;
  for (int j : {0, 1}) {
    for (int i : {0, 1}) {
      const Corner& corner = corners_[At(u.position + i, v.position + j)];
      auto sum = [&](const double* ofU, const double* ofV) {
        return (corner.point * ofU[i] + corner.alongU * ofU[i + 2]) * ofV[j] +
               (corner.alongV * ofU[i] + corner.twist * ofU[i + 2]) * ofV[j + 2];
      };
      at.point = at.point + sum(u.value, v.value);
      at.alongU = at.alongU + sum(u.slope, v.value);
      at.alongV = at.alongV + sum(u.value, v.slope);
    }
  }
  at.normal = at.alongU ^ at.alongV;
  return at;
}

Vec Patches::NormalAt(const Vec& parameters) const {
  Point at = Evaluate(parameters);
  if (at.normal.Length() <= 1e-10) {
    // At a pole, where a side has no length, the normal is that of a point nearby on the way from the pole.
    Vec inwards = (parameters_.Middle() - parameters) * 1e-6;
    bool isAlongU = at.alongU.Length() < at.alongV.Length();
    at = Evaluate(parameters + (isAlongU ? Vec{0, inwards.y, 0} : Vec{inwards.x, 0, 0}));
  }
  return at.normal.Unit();
}

void Patches::IndexPatches() {
  std::vector<Box> patches;
  for (int j = 0; j + 1 < static_cast<int>(vs_.size()); ++j) {
    for (int i = 0; i + 1 < static_cast<int>(us_.size()); ++i) {
      int corners[] = {At(i, j), At(i + 1, j), At(i, j + 1), At(i + 1, j + 1)};
      Box box;
      double cosine = 1;
      for (int corner : corners) {
        box.Add(corners_[corner].point);
        cosine = std::min(cosine, normals_[corner] * normals_[corners[0]]);
      }
      // An arc that turns by an angle rises above its chord by an eighth of it.
      double turn = std::acos(std::clamp(cosine, -1.0, 1.0));
      patches.push_back(box.Grown(box.Size() * (turn / 4 + 1e-3)));
      space_.Add(patches.back());
    }
  }
  parts_ = BoxTree(patches);
}

// ---- Hits ----

void Patches::FindHits(const Vec& o, const Vec& d, std::vector<Hit>& hits) const {
  std::size_t first = hits.size();
  double tolerance = 1e-10 * space_.Size();
  const Vec &low = parameters_.low, &high = parameters_.high;
  parts_.Search(LineTest(o, d), [&](int patch) {
    int width = static_cast<int>(us_.size()) - 1, i = patch % width, j = patch / width;
    Vec size = {us_[i + 1] - us_[i], vs_[j + 1] - vs_[j], 0}, start = {us_[i], vs_[j], 0};
    Vec at = start + size * 0.5;
    for (int step = 0; step < 15; ++step) {
      // The plane that touches the surface here, cut by the line.
      Point point = Evaluate(at);
      Vec across = point.alongU ^ point.alongV;
      double volume = across * d;
      if (volume == 0) return false;
      Vec gap = point.point - o;
      double distance = across * gap / volume;
      Vec miss = d * distance - gap;
      double u = (miss ^ point.alongV) * d / volume, v = (point.alongU ^ miss) * d / volume;
      if (miss.Length() <= tolerance) {
        for (std::size_t k = first; k < hits.size(); ++k)
          if ((hits[k].parameters - at).Length() < 1e-6 * size.Length())
            return false;  // from the patch beside
        hits.push_back({distance, point.normal.Unit(), at});
        return false;
      }
      // Steps of a patch at most, and never off the surface.
      at.x = std::clamp(at.x + std::clamp(u, -size.x, size.x), low.x, high.x);
      at.y = std::clamp(at.y + std::clamp(v, -size.y, size.y), low.y, high.y);
      if (std::abs(at.x - start.x - size.x / 2) > 2 * size.x ||
          std::abs(at.y - start.y - size.y / 2) > 2 * size.y)
        return false;
    }
    return false;
  });
}

// A swept surface runs along the direction only as nearly as it was made. Nobody sees how wide it is then.
bool Patches::IsSeenFromSide(const Vec& d, double tolerance) const {
  constexpr double kSweptSlope = 1e-5;
  const double steepest = std::max({tolerance, kSweptSlope, kSweptTolerance / space_.Size()});
  return std::all_of(normals_.begin(), normals_.end(),
                     [&](const Vec& n) { return std::abs(n * d) < steepest; });
}

Vec Patches::NormalBeside(const Vec& parameters, const Vec& step) const {
  Point at = Evaluate(parameters);
  double uu = at.alongU * at.alongU, uv = at.alongU * at.alongV, vv = at.alongV * at.alongV;
  double determinant = uu * vv - uv * uv, u = at.alongU * step, v = at.alongV * step;
  if (determinant == 0) return at.normal.Unit();
  return NormalAt(parameters + Vec{u * vv - v * uv, v * uu - u * uv, 0} * (1 / determinant));
}

// ---- Outlines ----

// Finds where outlines cross the lines of the grid, links the crossings through its cells, and follows the
// links.
class Patches::Tracer {
 public:
  Tracer(const Patches& grid, const Vec& direction, std::vector<Outline>& outlines)
      : grid_(grid),
        direction_(direction),
        width_(static_cast<int>(grid.us_.size())),
        height_(static_cast<int>(grid.vs_.size())),
        outlines_(outlines) {}

  void Trace() {
    for (const Vec& normal : grid_.normals_) towards_.push_back(normal * direction_);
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
    return grid_.NormalAt({std::clamp(parameters.x, within_.low.x, within_.high.x),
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
      const std::vector<double>& lines = i < 2 ? grid_.us_ : grid_.vs_;
      double at = i % 2 ? lines.back() : lines.front(), next = i % 2 ? lines[lines.size() - 2] : lines[1];
      *limits[i] = at + 1e-3 * (next - at);
      for (int n = 0, point = side.first; n < side.count; ++n, point += side.step)
        towards_[point] = TowardsAt({grid_.us_[point % width_], grid_.vs_[point / width_], 0});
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
    Vec from = {grid_.us_[i], grid_.vs_[j], 0}, to = {grid_.us_[k], grid_.vs_[l], 0};
    Vec zero = FindZero(from, to, atLow, atHigh);
    crossings_.push_back({zero, grid_.Evaluate(zero).point});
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
          Vec middle = {(grid_.us_[i] + grid_.us_[i + 1]) / 2, (grid_.vs_[j] + grid_.vs_[j + 1]) / 2, 0};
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
      if ((grid_.Evaluate(parameters).point - crossing.point).Length() <= 10 * kFitTolerance)
        return parameters;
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
    Point at = grid_.Evaluate(parameters);
    onSurface.push_back({t, parameters, along});
    return {t, at.point, at.alongU * along.x + at.alongV * along.y};
  }

  const Patches& grid_;
  Vec direction_;
  Box within_{{-1e300, -1e300, 0}, {1e300, 1e300, 0}};  // parameters where outlines are looked for
  int width_, height_;
  std::vector<Outline>& outlines_;
  std::vector<double> towards_;  // at the grid's points
  std::vector<Crossing> crossings_;
  std::vector<int> alongU_, alongV_;  // crossing on the line that leaves a point of the grid, or -1
};

void Patches::FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const {
  Tracer(*this, direction, outlines).Trace();
}

}  // namespace vek::hlr
