#include "platform/hidden_line/free_surface.h"

#include <numbers>

namespace vek::hlr {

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
  PatchWalker walker(grid_, parameters_);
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

Vec Patches::NormalOf(const PatchGrid::Corner& corner, int i, int j, PatchWalker& walker) const {
  const Vec normal = corner.alongU ^ corner.alongV;
  const double length = normal.Length();
  if (length > PatchWalker::kNoNormal) return normal * (1 / length);
  return walker.NormalAt({grid_.GetUs()[i], grid_.GetVs()[j], 0});
}

Vec Patches::NormalOfCorner(const PatchGrid::Corner& corner, int i, int j, PatchWalker& walker) const {
  const bool isOn[] = {i == 0, i == width_ - 1, j == 0, j == height_ - 1};
  for (int side = 3; side >= 0; --side)
    if (isOn[side] && sides_[side].normal) return *sides_[side].normal;
  return NormalOf(corner, i, j, walker);
}

Vec Patches::Clamped(const Vec& at) const {
  const Vec &low = parameters_.low, &high = parameters_.high;
  return {std::clamp(at.x, low.x, high.x), std::clamp(at.y, low.y, high.y), 0};
}

Vec Patches::NormalAt(const Vec& parameters) const {
  return PatchWalker(grid_, parameters_).NormalAt(parameters);
}

Vec Patches::PointFor(const Vec& /*point*/, const Vec& parameters) const {
  return PatchWalker(grid_, parameters_).At(parameters).point;
}

// Of a patch, by the first of its corners; so many stand in a row.
Box Patches::BoxAround(const Vec* points, const Vec* normals, int width) {
  double cosine = 1;
  for (int corner : {0, 1, width, width + 1}) cosine = std::min(cosine, normals[corner] * normals[0]);
  return BoxAround(points, width, std::acos(std::clamp(cosine, -1.0, 1.0)));
}

// Of a patch that turns by an angle at most.
Box Patches::BoxAround(const Vec* points, int width, double turn) {
  Box box;
  for (int corner : {0, 1, width, width + 1}) box.Add(points[corner]);
  // An arc that turns by an angle rises above its chord by an eighth of it.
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
      const Vec* normals = &corners.normals[At(i, j)];
      foldsBack_ = foldsBack_ || normals[0] * normals[1] < 0 || normals[0] * normals[width_] < 0;
      const Box box = BoxAround(&corners.points[At(i, j)], normals, width_);
      tiles[j / tile_ * columns + i / tile_].Add(box);
      space_.Add(box);
    }
  }
  parts_ = BoxTree(tiles);
  if (tile_ == 1) return;
  for (int tile = 0; tile < columns * rows; ++tile) cones_.push_back(ConeAround(corners, GetTile(tile)));
}

Patches::Tile Patches::GetTile(int number) const {
  const int columns = (width_ - 2) / tile_ + 1, left = number % columns * tile_,
            low = number / columns * tile_;
  return {left, low, std::min(left + tile_, width_ - 1), std::min(low + tile_, height_ - 1)};
}

// Which tile of the index holds a place of the surface, or the nearest one.
int Patches::FindPart(const Vec& parameters) const {
  auto find = [&](const std::vector<double>& lines, double at) {
    return static_cast<int>(std::upper_bound(lines.begin() + 1, lines.end() - 1, at) - lines.begin() - 1) /
           tile_;
  };
  const int columns = (width_ - 2) / tile_ + 1;
  return find(grid_.GetVs(), parameters.y) * columns + find(grid_.GetUs(), parameters.x);
}

Patches::Cone Patches::ConeAround(const CornerList& corners, const Tile& tile) const {
  Vec axis;
  double cosine = 1;
  for (int j = tile.low; j <= tile.high; ++j)
    for (int i = tile.left; i <= tile.right; ++i) axis = axis + corners.normals[At(i, j)];
  axis = axis.Unit();
  for (int j = tile.low; j <= tile.high; ++j)
    for (int i = tile.left; i <= tile.right; ++i) cosine = std::min(cosine, corners.normals[At(i, j)] * axis);
  const double sine = cosine > 0 ? std::sqrt(std::max(0.0, 1 - cosine * cosine)) : 1;
  auto rounded = [](double value) { return static_cast<float>(value); };
  return {rounded(axis.x), rounded(axis.y), rounded(axis.z), rounded(sine)};
}

int Patches::Cone::GetSide(const Vec& direction, double slack) const {
  const double towards = Vec{x, y, z} * direction;
  if (std::abs(towards) > sine + slack) return towards > 0 ? 1 : -1;
  return 0;
}

double Patches::Cone::GetTurn() const {
  constexpr double kRounding = 1e-3;
  return sine < 1 ? 2 * std::asin(sine) + kRounding : std::numbers::pi;
}

// ---- Hits ----

class Patches::HitSearch {
 public:
  HitSearch(const Patches& patches, const Vec& origin, const Vec& direction, const LineTest& test,
            std::vector<Hit>& hits)
      : patches_(patches),
        grid_(patches.grid_),
        o_(origin),
        d_(direction),
        test_(test),
        hits_(hits),
        first_(hits.size()),
        walker_(patches.grid_, patches.parameters_) {}

  // In a tile, or in a patch where all stand alone.
  void LookIn(int part) {
    if (patches_.tile_ > 1)
      LookInTile(part);
    else
      LookInPatch(part % (patches_.width_ - 1), part / (patches_.width_ - 1));
  }

 private:
  // Most patches of a tile are far from the line. That their points tell, and how much all of it turns.
  void LookInTile(int number) {
    const Tile tile = patches_.GetTile(number);
    const double turn = patches_.cones_[number].GetTurn();
    constexpr int kWidth = kTile + 1;
    Vec points[kWidth * kWidth];
    for (int j = tile.low; j <= tile.high; ++j)
      for (int i = tile.left; i <= tile.right; ++i)
        points[(j - tile.low) * kWidth + i - tile.left] = grid_.GetPoint(i, j);
    for (int j = tile.low; j < tile.high; ++j) {
      for (int i = tile.left; i < tile.right; ++i) {
        const Vec* corners = &points[(j - tile.low) * kWidth + i - tile.left];
        if (!test_(BoxAround(corners, kWidth, turn))) continue;
        Vec normals[kWidth + 2];
        for (int corner : {0, 1, kWidth, kWidth + 1}) {
          const int k = i + corner % kWidth, l = j + corner / kWidth;
          normals[corner] = patches_.NormalOfCorner(walker_.GetCorner(k, l), k, l, walker_);
        }
        if (test_(BoxAround(corners, normals, kWidth))) LookInPatch(i, j);
      }
    }
  }

  // Or right beside it.
  void LookInPatch(int i, int j) {
    const std::vector<double>&us = grid_.GetUs(), &vs = grid_.GetVs();
    const Vec size = {us[i + 1] - us[i], vs[j + 1] - vs[j], 0}, middle = Vec{us[i], vs[j], 0} + size * 0.5;
    Vec at = middle;
    const double slope = Approach(middle, size, at);
    if (slope == 0 || std::abs(slope) > kGrazing) return;
    // A line that grazes a bulge goes in and out again. The surface looks to the other side there: that is
    // found from the ends.
    const Vec along = walker_.At(at).Follow(d_);
    const double reach = std::min(size.x / std::abs(along.x), size.y / std::abs(along.y));
    if (!(reach < 1e300)) return;
    for (double ratio : {-0.5, 0.5}) {
      Vec end = patches_.Clamped(middle + along * (ratio * reach));
      if (walker_.At(end).normal * d_ * slope < 0) Approach(middle, size, end);
    }
  }

  // Within a patch nothing turns by more.
  static constexpr double kGrazing = 0.25;

  static bool IsBeside(const Vec& at, const Vec& middle, const Vec& size) {
    return std::abs(at.x - middle.x) <= 2 * size.x && std::abs(at.y - middle.y) <= 2 * size.y;
  }

  // Goes from a place to where the line meets the surface. Answers the sine of the angle between them there,
  // 0 when the way leads out of the patch.
  double Approach(const Vec& middle, const Vec& size, Vec& at) {
    const double tolerance = 1e-10 * patches_.space_.Size();
    for (int step = 0; step < 15; ++step) {
      // The plane that touches the surface here, cut by the line.
      const PatchWalker::Point point = walker_.At(at);
      const double volume = point.normal * d_;
      if (volume == 0) return 0;
      const Vec gap = point.point - o_;
      const double distance = point.normal * gap / volume;
      const Vec miss = d_ * distance - gap;
      if (miss.Length() <= tolerance) {
        const Vec normal = point.normal.Unit();
        Add({distance, normal, at}, 1e-6 * size.Length());
        return normal * d_.Unit();
      }
      const double u = (miss ^ point.alongV) * d_ / volume, v = (point.alongU ^ miss) * d_ / volume;
      // Steps of a patch at most, and never off the surface.
      at = patches_.Clamped(at + Vec{std::clamp(u, -size.x, size.x), std::clamp(v, -size.y, size.y), 0});
      if (!IsBeside(at, middle, size)) return 0;
    }
    return 0;
  }

  // Unless it came from the patch beside already.
  void Add(const Hit& hit, double tolerance) {
    for (std::size_t k = first_; k < hits_.size(); ++k)
      if ((hits_[k].parameters - hit.parameters).Length() < tolerance) return;
    hits_.push_back(hit);
  }

  const Patches& patches_;
  const PatchGrid& grid_;
  Vec o_, d_;
  const LineTest& test_;
  std::vector<Hit>& hits_;
  std::size_t first_;  // of this search
  PatchWalker walker_;
};

void Patches::FindHits(const Vec& o, const Vec& d, double reach, std::vector<Hit>& hits) const {
  const LineTest test(o, d, -reach, reach);
  HitSearch search(*this, o, d, test, hits);
  parts_.Search(test, [&](int part) {
    search.LookIn(part);
    return false;
  });
}

bool Patches::FindCover(const Vec& o, const Vec& d, double outwards, const HitTest& covers,
                        std::vector<Hit>& hits) const {
  constexpr double kWithinPatches = 0.1;  // there the surface may turn a little farther than at their corners
  const LineTest test(o, d, 0);
  const Vec towards = d.Unit();
  // Mostly the wave that stood before the last point stands before this one, too.
  const int first = hits.empty() ? -1 : FindPart(hits.back().parameters);
  hits.clear();
  HitSearch search(*this, o, d, test, hits);
  auto look = [&](int part) {
    if (tile_ > 1 && cones_[part].GetSide(towards, kWithinPatches) * outwards < 0) return false;
    const std::ptrdiff_t known = std::ssize(hits);
    search.LookIn(part);
    return std::any_of(hits.begin() + known, hits.end(), covers);
  };
  return (first >= 0 && look(first)) ||
         parts_.Search(test, [&](int part) { return part != first && look(part); });
}

template <class Visit>
bool Patches::VisitAlong(const Vec& from, const Vec& to, double margin, const Visit& visit) const {
  const LineTest test(from, to - from, 0, 1);
  return parts_.Search([&](const Box& part) { return test(part.Grown(margin)); },
                       [&](int part) {
                         const Tile tile = GetTile(part);
                         for (int j = tile.low; j < tile.high; ++j)
                           for (int i = tile.left; i < tile.right; ++i)
                             if (MayPatchMeet(i, j, from, to, margin) && visit(i, j)) return true;
                         return false;
                       });
}

// A box along the axes is wide around a patch that lies askew. This one is laid along the patch, around all
// that its cubics can reach.
bool Patches::MayPatchMeet(int i, int j, const Vec& from, const Vec& to, double margin) const {
  const double thirdU = (grid_.GetUs()[i + 1] - grid_.GetUs()[i]) / 3,
               thirdV = (grid_.GetVs()[j + 1] - grid_.GetVs()[j]) / 3;
  Vec poles[16];
  for (int corner = 0; corner < 4; ++corner) {
    const PatchGrid::Corner own = grid_.GetCorner(i + corner % 2, j + corner / 2);
    const double u = corner % 2 ? -thirdU : thirdU, v = corner / 2 ? -thirdV : thirdV;
    poles[corner] = own.point;
    poles[corner + 4] = own.point + own.alongU * u;
    poles[corner + 8] = own.point + own.alongV * v;
    poles[corner + 12] = poles[corner + 4] + own.alongV * v + own.twist * (u * v);
  }
  const Vec alongU = poles[1] + poles[3] - poles[0] - poles[2],
            alongV = poles[2] + poles[3] - poles[0] - poles[1], across = alongU ^ alongV;
  for (const Vec& axis : {across.Unit(), alongU.Unit(), alongV.Unit()}) {
    const double p = axis * from, q = axis * to;
    double low = 1e300, high = -1e300;
    for (const Vec& pole : poles) {
      low = std::min(low, axis * pole);
      high = std::max(high, axis * pole);
    }
    if (std::max(p, q) < low - margin || std::min(p, q) > high + margin) return false;
  }
  return true;
}

bool Patches::MayMeet(const Vec& from, const Vec& to, double margin) const {
  return VisitAlong(from, to, margin, [](int, int) { return true; });
}

bool Patches::IsNear(const Vec& point, double tolerance) const {
  constexpr int kSteps = 6;
  PatchWalker walker(grid_, parameters_);
  // To the foot of the point.
  return VisitAlong(point, point, tolerance, [&](int i, int j) {
    const std::vector<double>&us = grid_.GetUs(), &vs = grid_.GetVs();
    Vec at = Vec{us[i] + us[i + 1], vs[j] + vs[j + 1], 0} * 0.5;
    for (int step = 0; step < kSteps; ++step) {
      const PatchWalker::Point here = walker.At(at);
      const Vec gap = point - here.point;
      if (gap.Length() <= tolerance) return true;
      at = Clamped(at + here.Follow(gap));
    }
    return false;
  });
}

// A swept surface runs along the direction only as nearly as it was made. Nobody sees how wide it is then.
bool Patches::IsSeenFromSide(const Vec& d, double tolerance) const {
  constexpr double kSweptSlope = 1e-5;
  const double steepest = std::max({tolerance, kSweptSlope, kSweptTolerance / space_.Size()});
  PatchWalker walker(grid_, parameters_);
  for (int j = 0; j < height_; ++j)
    for (int i = 0; i < width_; ++i)
      if (std::abs(NormalOfCorner(grid_.GetCorner(i, j), i, j, walker) * d) >= steepest) return false;
  return true;
}

Vec Patches::NormalBeside(const Vec& parameters, const Vec& step) const {
  PatchWalker walker(grid_, parameters_);
  return walker.NormalAt(parameters + walker.At(parameters).Follow(step));
}

// ---- Outlines ----

// Finds where outlines cross the lines of the grid, links the crossings through its cells, and follows the
// links. Where two of them cross the same side of a cell, the grid gets another line between them.
class Patches::Tracer {
 public:
  Tracer(const Patches& surface, const Vec& direction, std::vector<Outline>& outlines)
      : surface_(surface),
        direction_(direction),
        us_(surface.grid_.GetUs()),
        vs_(surface.grid_.GetVs()),
        width_(surface.width_),
        height_(surface.height_),
        sides_(surface.sides_),
        outlines_(outlines),
        walker_(surface.grid_, surface.parameters_) {}

  void Trace() {
    LookAtCorners();
    LookWithinSides();
    MoveLines();
    AddLines();
    UniteSeams();
    SettleCorners();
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

  int At(int i, int j) const { return j * width_ + i; }
  // Where the surface runs along the direction, rounding must not decide about the sign.
  static bool IsPositive(double towards) { return towards > -kFromSide; }
  double TowardsAt(const Vec& parameters) const { return walker_.NormalAt(Within(parameters)) * direction_; }
  Vec Within(const Vec& parameters) const {
    return {std::clamp(parameters.x, within_.low.x, within_.high.x),
            std::clamp(parameters.y, within_.low.y, within_.high.y), 0};
  }

  // Most of a long surface looks clearly to one side: then which one is all that anybody asks.
  void LookAtCorners() {
    constexpr double kUnknown = 2, kRounding = 1e-5;
    towards_.assign(static_cast<std::size_t>(width_) * height_, kUnknown);
    auto lookAt = [&](const Tile& tile, int side) {
      for (int j = tile.low; j <= tile.high; ++j)
        for (int i = tile.left; i <= tile.right; ++i)
          if (double& towards = towards_[At(i, j)]; towards == kUnknown)
            towards = side != 0
                          ? side
                          : surface_.NormalOfCorner(walker_.GetCorner(i, j), i, j, walker_) * direction_;
    };
    if (surface_.cones_.empty()) return lookAt({0, 0, width_ - 1, height_ - 1}, 0);
    std::vector<int> clear;
    for (int tile = 0; tile < static_cast<int>(surface_.cones_.size()); ++tile) {
      if (surface_.cones_[tile].GetSide(direction_, kRounding) == 0)
        lookAt(surface_.GetTile(tile), 0);
      else
        clear.push_back(tile);
    }
    for (int tile : clear)
      lookAt(surface_.GetTile(tile), surface_.cones_[tile].GetSide(direction_, kRounding));
  }

  // A side of the grid that is seen from the side all along is an edge of the face or a pole, and no outline.
  // Where outlines reach it, the surface right within tells.
  void LookWithinSides() {
    double* limits[] = {&within_.low.x, &within_.high.x, &within_.low.y, &within_.high.y};
    for (int i = 0; i < 4; ++i) {
      const Side& side = sides_[i];
      if (side.isSeam || !IsSeenFromSide(side)) continue;
      const std::vector<double>& lines = i < 2 ? us_ : vs_;
      double at = i % 2 ? lines.back() : lines.front(), next = i % 2 ? lines[lines.size() - 2] : lines[1];
      *limits[i] = at + 1e-3 * (next - at);
      LookAlong(side);
    }
  }

  void LookAlong(const Side& line) {
    for (int n = 0, point = line.first; n < line.count; ++n, point += line.step)
      towards_[point] = TowardsAt({us_[point % width_], vs_[point / width_], 0});
  }

  // Over the crown of an arch the surface is seen from the side all across: a line of the grid there does not
  // tell where an outline crosses it. One right beside it does.
  void MoveLines() {
    constexpr double kShare = 0.1;
    for (bool ofU : {true, false}) {
      std::vector<double>& lines = ofU ? us_ : vs_;
      for (int i = 1; i + 1 < static_cast<int>(lines.size()); ++i) {
        const Side line = ofU ? Side{i, width_, height_} : Side{At(0, i), 1, width_};
        if (!IsSeenFromSide(line)) continue;
        lines[i] += kShare * (lines[i + 1] - lines[i]);
        hasAddedLines_ = true;
        LookAlong(line);
      }
    }
  }

  // Where an outline runs along a seam, rounding may let both sides look away from it, and it would be lost.
  void UniteSeams() {
    for (int i : {0, 2}) {
      const Side &side = sides_[i], &opposite = sides_[i + 1];
      for (int n = 0; n < side.count && side.isSeam; ++n)
        towards_[opposite.first + n * side.step] = towards_[side.first + n * side.step];
    }
  }

  // Beside an edge that it leaves in a curve, the surface runs so nearly along the direction that rounding
  // tells which way it looks: an outline would wind its way through there. It looks as all around it does.
  void SettleCorners() {
    constexpr double kClear = 10 * kFromSide;
    const bool closesU = sides_[0].isSeam, closesV = sides_[2].isSeam;
    std::vector<char> isDone(towards_.size());
    std::vector<int> doubtful;
    for (int start = 0; start < static_cast<int>(towards_.size()); ++start) {
      if (isDone[start] || std::abs(towards_[start]) > kClear) continue;
      bool looksHere = false, looksAway = false;
      auto visit = [&](int at) {
        looksHere = looksHere || towards_[at] > kClear;
        looksAway = looksAway || towards_[at] < -kClear;
        if (isDone[at] || std::abs(towards_[at]) > kClear) return;
        isDone[at] = true;
        doubtful.push_back(at);
      };
      doubtful.clear();
      visit(start);
      for (std::size_t next = 0; next < doubtful.size(); ++next) {
        const int i = doubtful[next] % width_, j = doubtful[next] / width_;
        if (i > 0 || closesU) visit(At((i + width_ - 1) % width_, j));
        if (i + 1 < width_ || closesU) visit(At((i + 1) % width_, j));
        if (j > 0 || closesV) visit(At(i, (j + height_ - 1) % height_));
        if (j + 1 < height_ || closesV) visit(At(i, (j + 1) % height_));
      }
      // Else an outline runs through there indeed.
      if (looksHere == looksAway) continue;
      for (int at : doubtful) towards_[at] = looksHere ? kClear : -kClear;
    }
  }

  bool IsSeenFromSide(const Side& side) const {
    for (int n = 0, point = side.first; n < side.count; ++n, point += side.step)
      if (std::abs(towards_[point]) > kFromSide) return false;
    return true;
  }

  // Where two outlines cross the same side of a cell, its ends look to the same side, and both would be lost.
  void AddLines() {
    const std::vector<double> us = FindLinesBetween(true), vs = FindLinesBetween(false);
    if (us.empty() && vs.empty()) return;
    const std::vector<double> knownUs = us_, knownVs = vs_, known = std::move(towards_);
    for (auto& [lines, added] : {std::pair(&us_, &us), std::pair(&vs_, &vs)}) {
      lines->insert(lines->end(), added->begin(), added->end());
      std::sort(lines->begin(), lines->end());
    }
    hasAddedLines_ = true;
    LaySides();
    towards_.clear();
    auto find = [](const std::vector<double>& lines, double at) {
      const auto found = std::lower_bound(lines.begin(), lines.end(), at);
      return found != lines.end() && *found == at ? static_cast<int>(found - lines.begin()) : -1;
    };
    for (int j = 0; j < height_; ++j) {
      const int row = find(knownVs, vs_[j]);
      for (int i = 0; i < width_; ++i) {
        const int column = row < 0 ? -1 : find(knownUs, us_[i]);
        towards_.push_back(column < 0 ? TowardsAtNewCorner(i, j) : known[row * knownUs.size() + column]);
      }
    }
  }

  // All over the grid: lines of constant u, or v.
  std::vector<double> FindLinesBetween(bool ofU) const {
    constexpr double kNear = 0.25;  // nothing turns by more from one line to the next
    const std::vector<double>&lines = ofU ? us_ : vs_, &across = ofU ? vs_ : us_;
    std::vector<double> added;
    for (int i = 0; i + 1 < static_cast<int>(lines.size()); ++i) {
      const std::size_t first = added.size();
      const double begin = lines[i], step = lines[i + 1] - begin;
      for (int j = 0; j < static_cast<int>(across.size()); ++j) {
        const double atLow = towards_[ofU ? At(i, j) : At(j, i)],
                     atHigh = towards_[ofU ? At(i + 1, j) : At(j, i + 1)];
        if (IsPositive(atLow) != IsPositive(atHigh) || std::min(std::abs(atLow), std::abs(atHigh)) > kNear)
          continue;
        auto towardsAt = [&](double at) {
          return TowardsAt(ofU ? Vec{at, across[j], 0} : Vec{across[j], at, 0});
        };
        // What parts two outlines at one place mostly does so beside it, too.
        if (std::any_of(added.begin() + first, added.end(),
                        [&](double at) { return IsPositive(towardsAt(at)) != IsPositive(atLow); }))
          continue;
        const std::optional<double> ratio =
            FindDip(atLow, atHigh, [&](double ratio) { return towardsAt(begin + ratio * step); });
        if (ratio) added.push_back(begin + *ratio * step);
      }
    }
    return added;
  }

  // A ratio at which a function looks to the other side than at 0 and 1, where it looks to the same.
  template <class Towards>
  static std::optional<double> FindDip(double atLow, double atHigh, const Towards& towardsAt) {
    constexpr double kClear = 0.02;  // so much a parabola may be off
    const double sign = IsPositive(atLow) ? 1 : -1;
    struct {
      double ratio, height;
    } a = {0, atLow * sign}, b = {0.5, towardsAt(0.5) * sign}, c = {1, atHigh * sign};
    if (b.height < 0) return b.ratio;
    for (int step = 0; step < 5; ++step) {
      // The lowest point of the parabola through all three.
      const double rise = (b.height - a.height) / (b.ratio - a.ratio),
                   bend = ((c.height - b.height) / (c.ratio - b.ratio) - rise) / (c.ratio - a.ratio);
      const double lowest = (a.ratio + b.ratio - rise / bend) / 2;
      if (!(bend > 0 && lowest > 0 && lowest < 1)) return {};
      const double height = a.height + (lowest - a.ratio) * (rise + bend * (lowest - b.ratio));
      if (height > kClear) return {};
      if (std::min({std::abs(lowest - a.ratio), std::abs(lowest - b.ratio), std::abs(lowest - c.ratio)}) <
          1e-4)
        return {};
      const double found = towardsAt(lowest);
      if (found * sign < -kFromSide) return lowest;
      // It takes the place of the farther end.
      (lowest - a.ratio > c.ratio - lowest ? a : c) = {lowest, found * sign};
      if (a.ratio > b.ratio) std::swap(a, b);
      if (b.ratio > c.ratio) std::swap(b, c);
    }
    return {};
  }

  double TowardsAtNewCorner(int i, int j) const {
    const bool isOn[] = {i == 0, i == width_ - 1, j == 0, j == height_ - 1};
    for (int side = 0; side < 4; ++side) {
      if (!isOn[side] || !sides_[side].normal) continue;
      if (const double towards = *sides_[side].normal * direction_; std::abs(towards) > kFromSide)
        return towards;
    }
    return TowardsAt({us_[i], vs_[j], 0});
  }

  void LaySides() {
    width_ = static_cast<int>(us_.size());
    height_ = static_cast<int>(vs_.size());
    const int firsts[] = {0, width_ - 1, 0, At(0, height_ - 1)};
    for (int i = 0; i < 4; ++i) {
      sides_[i].first = firsts[i];
      sides_[i].step = i < 2 ? width_ : 1;
      sides_[i].count = i < 2 ? height_ : width_;
    }
  }

  void FindCrossings() {
    alongU_.assign(towards_.size(), -1);
    alongV_.assign(towards_.size(), -1);
    for (int j = 0; j < height_; ++j) {
      for (int i = 0; i < width_; ++i) {
        if (i + 1 < width_) alongU_[At(i, j)] = Cross(i, j, i + 1, j);
        if (j + 1 < height_) alongV_[At(i, j)] = Cross(i, j, i, j + 1);
      }
    }
  }

  int Cross(int i, int j, int k, int l) {
    double atLow = towards_[At(i, j)], atHigh = towards_[At(k, l)];
    if (IsPositive(atLow) == IsPositive(atHigh)) return -1;
    const Vec from = {us_[i], vs_[j], 0}, to = {us_[k], vs_[l], 0}, step = to - from;
    if (hasAddedLines_) {
      const Vec zero = FindZero(from, to, atLow, atHigh);
      crossings_.push_back({zero, walker_.At(zero).point});
      return static_cast<int>(crossings_.size()) - 1;
    }
    const PatchBorder border(surface_.grid_, walker_, i, j, k, l);
    auto towardsAt = [&](double ratio) {
      const Vec exact = from + step * ratio, place = Within(exact);
      const bool isOnBorder = i == k ? place.x == exact.x : place.y == exact.y;
      const Vec normal = isOnBorder ? border.NormalAt(place) : Vec();
      const double length = normal.Length();
      return length > PatchWalker::kNoNormal ? normal * (1 / length) * direction_ : TowardsAt(place);
    };
    const Vec zero = from + step * FindZero(atLow, atHigh, towardsAt);
    crossings_.push_back({zero, border.PointAt(zero)});
    return static_cast<int>(crossings_.size()) - 1;
  }

  // Between two points on different sides.
  Vec FindZero(const Vec& from, const Vec& to, double atLow, double atHigh) const {
    const Vec step = to - from;
    return from +
           step * FindZero(atLow, atHigh, [&](double ratio) { return TowardsAt(from + step * ratio); });
  }

  // The ratio at which a function turns from one side to the other.
  template <class Towards>
  static double FindZero(double atLow, double atHigh, const Towards& towardsAt) {
    double low = 0, high = 1, ratio = 0;
    for (int i = 0; i < 60 && high - low > 1e-13; ++i) {
      // False position, halved now and then so that both ends come near.
      ratio =
          i % 3 == 2 || atLow == atHigh ? (low + high) / 2 : low + (high - low) * atLow / (atLow - atHigh);
      ratio = std::clamp(ratio, low, high);
      // It may come back to an end many times, and learns nothing there.
      if ((ratio == high && high < 1) || (ratio == low && low > 0)) continue;
      const double value = towardsAt(ratio);
      if (std::abs(value) < 1e-13) break;
      bool isLow = IsPositive(value) == IsPositive(atLow);
      (isLow ? low : high) = ratio;
      (isLow ? atLow : atHigh) = value;
    }
    return ratio;
  }

  void LinkCrossings() {
    for (int j = 0; j + 1 < height_; ++j) {
      for (int i = 0; i + 1 < width_; ++i) {
        int sides[] = {alongU_[At(i, j)], alongV_[At(i + 1, j)], alongU_[At(i, j + 1)], alongV_[At(i, j)]};
        int found[4], count = 0;
        for (int side : sides)
          if (side >= 0) found[count++] = side;
        if (count == 2) Link(found[0], found[1]);
        if (count == 4) {
          const int wayOut = FindWayOut(sides, towards_[At(i, j)]);
          Link(sides[0], sides[wayOut]);
          Link(sides[wayOut == 1 ? 2 : 1], sides[wayOut == 3 ? 2 : 3]);
        }
      }
    }
  }

  // On which side an outline leaves a cell that comes in below, when others cross there, too: the saddle
  // between them tells which corners belong together.
  int FindWayOut(const int (&sides)[4], double towardsAtFirst) const {
    const double towards = TowardsAt(FindSaddle(sides));
    // Where they cross they go straight on: one may run along the line of sight, and is no part of the other.
    if (std::abs(towards) <= kFromSide) return 2;
    return IsPositive(towards) == IsPositive(towardsAtFirst) ? 1 : 3;
  }

  // Between the crossings on all four sides of a cell. Two outlines that nearly meet there run almost
  // straight from side to side, and the saddle is where they would cross: mostly far from the middle.
  Vec FindSaddle(const int (&sides)[4]) const {
    const Vec &below = crossings_[sides[0]].parameters, &right = crossings_[sides[1]].parameters,
              &above = crossings_[sides[2]].parameters, &left = crossings_[sides[3]].parameters;
    const Vec across = right - left, upwards = above - below;
    const double area = Cross2(across, upwards);
    // 0 when both run from corner to corner.
    return below + upwards * (area > 0 ? Cross2(across, left - below) / area : 0.5);
  }

  // Where the surface meets itself, an outline goes on at the other side of the grid.
  void LinkAcrossSeams() {
    for (int j = 0; j < height_ && sides_[0].isSeam; ++j)
      LinkSamePoint(alongV_[At(0, j)], alongV_[At(width_ - 1, j)]);
    for (int i = 0; i < width_ && sides_[2].isSeam; ++i)
      LinkSamePoint(alongU_[At(i, 0)], alongU_[At(i, height_ - 1)]);
  }

  // An outline that reaches a pole leaves it on the other side.
  void LinkAcrossPoles() {
    for (const Side& side : sides_) {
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
        std::any_of(sides_.begin(), sides_.end(), [](const Side& side) { return side.isPole; });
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
    // Where a bump rises from a plane that is seen from the side, any way around it will do. Beside it the
    // surface hardly turns, and the outline is where it looks as at both ends, which are a little off.
    constexpr double kFlat = 1e-5, kHardlyTurning = 1e-2;
    const double ends[] = {TowardsAt(from), TowardsAt(to)},
                 slopes[] = {std::abs(SlopeAt(from, aside, ends[0])), std::abs(SlopeAt(to, aside, ends[1]))};
    const bool isFlat = std::max(slopes[0], slopes[1]) < kFlat,
               isNearlyFlat = std::min(slopes[0], slopes[1]) < kHardlyTurning;
    if (isFlat) aside = {};
    auto at = [&](double t) {
      const double ratio = t - start, wanted = isNearlyFlat ? ends[0] + ratio * (ends[1] - ends[0]) : 0;
      return FollowAt(from + step * ratio, step, aside, wanted, t, onSurface, isLost);
    };
    Curve stretch = Curve::Fit(at, {start, start + 1}, kFitTolerance);
    std::sort(onSurface.begin(), onSurface.end(),
              [](const Curve::Knot& a, const Curve::Knot& b) { return a.t < b.t; });
    isLost = !isFlat && (isLost || Jumps(onSurface, 4 * step.Length()));
    if (isLost && depth > 0 && FindBeside(from, to, middle)) {
      Way bent = way;
      if (AddStretch(from, middle, depth - 1, bent) && AddStretch(middle, to, depth - 1, bent)) {
        way = std::move(bent);
        return true;
      }
    }
    if (isLost) {
      stretch = GoStraight(from, step, start);
      onSurface = {{start, from, step}, {start + 1, to, step}};
    }
    way.knots.insert(way.knots.end(), stretch.Knots().begin(), stretch.Knots().end());
    way.parameters.insert(way.parameters.end(), onSurface.begin(), onSurface.end());
    ++way.end;
    return !isLost;
  }

  // How fast the surface turns to the eye on the way from a place into a direction.
  double SlopeAt(const Vec& parameters, const Vec& direction, double towards) const {
    constexpr double kStep = 1e-5;
    return (TowardsAt(parameters + direction * kStep) - towards) / kStep;
  }

  // Where all around is seen nearly from the side, rounding would lead an outline far off the surface.
  Curve GoStraight(const Vec& from, const Vec& step, double start) const {
    auto at = [&](double t) -> Curve::Knot {
      const PatchWalker::Point here = walker_.At(from + step * (t - start));
      return {t, here.point, here.alongU * step.x + here.alongV * step.y};
    };
    return Curve::Fit(at, {start, start + 1}, kFitTolerance);
  }

  // Whether the points are farther apart than the speed allows: they lie on different bends then. Where one
  // is faster, rounding tells which way the outline runs.
  static bool Jumps(const std::vector<Curve::Knot>& knots, double speed) {
    for (std::size_t i = 1; i < knots.size(); ++i)
      if ((knots[i].p - knots[i - 1].p).Length() > speed * (knots[i].t - knots[i - 1].t) ||
          knots[i].d.Length() > speed)
        return true;
    return false;
  }

  // The outline's point that is the nearest to the middle between two places, at a right angle to the way.
  // It may be far: outlines run into a cell and out again like fingers.
  bool FindBeside(const Vec& from, const Vec& to, Vec& found) const {
    constexpr double kFirst = 0.1, kGrowth = 1.5, kFarthest = 30;
    Vec middle = (from + to) * 0.5, aside = {from.y - to.y, to.x - from.x, 0};
    const Vec &low = surface_.parameters_.low, &high = surface_.parameters_.high;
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
  // There the surface looks to the eye as much as `wanted`.
  Curve::Knot FollowAt(const Vec& foot, const Vec& step, const Vec& aside, double wanted, double t,
                       std::vector<Curve::Knot>& onSurface, bool& isLost) const {
    constexpr double kSteepest = 10;
    const Vec &low = surface_.parameters_.low, &high = surface_.parameters_.high;
    double off = 0, towards = TowardsAt(foot);
    PatchWalker::Point at = walker_.At(foot);
    double across = SlopeAt(foot, aside, towards);
    for (int i = 0; i < 20 && std::abs(towards - wanted) > 1e-12 && across != 0; ++i) {
      double next = std::clamp(off - (towards - wanted) / across, -0.5, 0.5);
      Vec parameters = foot + aside * next;
      if (next == off || parameters.x < low.x || parameters.x > high.x || parameters.y < low.y ||
          parameters.y > high.y)
        break;
      double value = TowardsAt(parameters);
      at = walker_.At(parameters);
      if (value != towards) across = (value - towards) / (next - off);
      off = next;
      towards = value;
    }
    isLost = isLost || std::abs(towards - wanted) > 1e-6;
    Vec parameters = foot + aside * off;
    if (off != 0) across = SlopeAt(parameters, aside, towards);
    const double rise = across != 0 ? SlopeAt(parameters, step, towards) / across : 0;
    Vec along = step - aside * std::clamp(rise, -kSteepest, kSteepest);
    onSurface.push_back({t, parameters, along});
    return {t, at.point, at.alongU * along.x + at.alongV * along.y};
  }

  const Patches& surface_;
  Vec direction_;
  std::vector<double> us_, vs_;  // the lines of the surface's grid, and those that came between
  Box within_{{-1e300, -1e300, 0}, {1e300, 1e300, 0}};  // parameters where outlines are looked for
  int width_, height_;                                  // in corners
  std::vector<Side> sides_;
  bool hasAddedLines_ = false;
  std::vector<Outline>& outlines_;
  std::vector<double> towards_;  // at the grid's points
  std::vector<Crossing> crossings_;
  mutable PatchWalker walker_;
  std::vector<int> alongU_, alongV_;  // crossing on the line that leaves a point of the grid, or -1
};

void Patches::FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const {
  Tracer(*this, direction, outlines).Trace();
}

}  // namespace vek::hlr
