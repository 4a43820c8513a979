/*
 * Splits polylines, parametric curves and filled areas where they cross the borders of view
 * regions, and keeps the parts that every region keeps. The constructor first brings the regions
 * into the plane of the view, so all later work is two-dimensional. For lines and curves,
 * AddCrossings gathers the places where borders are met, PutInOrder sorts and thins them, and
 * Keeps judges each stretch by its middle; neighbouring stretches that stay are joined again.
 * Areas go through a planar map instead. Judge is a cheap test on a box that can spare a caller
 * the cutting. Border curves, made on first need, are shared by later curve cuts and removed by
 * the destructor.
 */
#include "computation/line_cutter.h"

#include <algorithm>

#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/math/polygons.h"
#include "platform/sketch/curves.h"

// What is nearer to a border lies on it; shorter pieces are none.
static constexpr double kNear = 0.001;

// ---- Regions ----

ViewRegion SeeFrom(const VekMathPlane& view, ViewRegion region) {
  // Goes through space: the old plane gives the 3D point, and the view gives its coordinates
  // there.
  auto see = [&](VekMathPoint2D& point) {
    double x = 0, y = 0;
    view.Project(region.plane.Eval(point.GetX(), point.GetY()), x, y);
    point = {x, y};
  };
  for (VekMathPoint2D& corner : region.corners) see(corner);
  // The radius is left as it is, so a circle keeps its true shape only if its plane is parallel to
  // the view.
  if (region.IsCircle()) see(region.center);
  // Has to come last, because the points above are still evaluated in the old plane.
  region.plane = view;
  return region;
}

std::vector<VekMathPoint2D> TraceRegion(const ViewRegion& region, int sidesOfCircle) {
  std::vector<VekMathPoint2D> border = region.corners;
  // The corners of this polygon lie on the circle, so its sides run slightly inside it. With 96
  // sides and a radius of 50 they are off by at most 50 · (1 − cos(π/96)), about 0.027.
  for (int i = 0; region.IsCircle() && i < sidesOfCircle; ++i) {
    const double angle = 2 * VekPI * i / sidesOfCircle;
    border.push_back(region.center + VekMathVector2D(std::cos(angle), std::sin(angle)) * region.radius);
  }
  return border;
}

// Keeps a flat copy and a bounding box of each region; for a circle the box is its centre grown by
// the radius. The curves stay empty until a parametric curve has to be cut.
LineCutter::LineCutter(const std::vector<ViewRegion>& regions, const VekMathPlane& view, bool keepsBorders)
    : keepsBorders_(keepsBorders) {
  for (const ViewRegion& region : regions) {
    Border& border = borders_.emplace_back();
    border.region = SeeFrom(view, region);
    for (const VekMathPoint2D& corner : border.region.corners) border.box.AddPoint(corner);
    if (!region.IsCircle()) continue;
    border.box.AddPoint(border.region.center);
    border.box.Inflate(region.radius);
  }
}
// The border curves were created in the container of the curve that was cut, so they have to be
// taken out of it again. Copying is forbidden, or two cutters would remove the same curves.
LineCutter::~LineCutter() {
  for (const Border& border : borders_)
    for (const VekPCurve_var& curve : border.curves)
      if (VekGeoFactory_var factory = curve->GetContainer()) factory->Remove(curve, 1);
}

template <class Act>
static void ForEachSide(const ViewRegion& region, Act act) {
  // The remainder leads from the last corner back to the first: a triangle gives 0-1, 1-2 and 2-0.
  // Without corners nothing is called.
  for (std::size_t i = 0; i < region.corners.size(); ++i)
    act(region.corners[i], region.corners[(i + 1) % region.corners.size()]);
}

static double GetDistance(const VekMathPoint2D& point, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  return point.DistanceTo(VekFindNearestOnSegment(point, from, to));
}

static bool IsOnBorder(const ViewRegion& region, const VekMathPoint2D& point) {
  // Counts on both sides of the circle, just inside as well as just outside.
  if (region.IsCircle()) return std::abs(point.DistanceTo(region.center) - region.radius) < kNear;
  bool isOn = false;
  ForEachSide(region, [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
    isOn |= GetDistance(point, from, to) < kNear;
  });
  return isOn;
}

bool LineCutter::Keeps(const VekMathPoint2D& point) const {
  // The border is asked about first, since rounding would make the region's own answer there a
  // matter of chance. One refusal is enough to drop the point, and without any regions all points
  // stay.
  return std::all_of(borders_.begin(), borders_.end(), [&](const Border& border) {
    return IsOnBorder(border.region, point) ? keepsBorders_ : border.region.Keeps(point);
  });
}

bool LineCutter::RunsAlongBorder(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  const VekMathVector2D along = VekMathDirection2D(to - from);
  const double length = from.DistanceTo(to);
  bool runsAlong = false;
  for (const Border& border : borders_)
    ForEachSide(border.region, [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
      const double start = (a - from) * along, end = (b - from) * along,
                   common = std::min(std::max(start, end), length) - std::max(std::min(start, end), 0.0);
      // Both ends of the side must also be close to the line sideways, so a side that crosses it
      // at a slant does not count.
      runsAlong |=
          common > kNear && std::abs((a - from) ^ along) < kNear && std::abs((b - from) ^ along) < kNear;
    });
  return runsAlong;
}

// Whether the line passes through a side there, instead of running along it, touching it or ending on it.
static bool PassesThrough(const LineCutter::Points& line, std::size_t i, const VekMathVector2D& alongSide) {
  // The sine of the angle between line and side, so about 11.5 degrees; anything flatter counts as
  // running along.
  constexpr double kLeastSlope = 0.2;
  if (i == 0 || i + 1 >= line.size()) return false;
  const VekMathVector2D before = line[i] - line[i - 1], after = line[i + 1] - line[i];
  const double in = alongSide ^ before, out = alongSide ^ after;
  // Equal signs mean that the line goes on to the same side of the border after the point as it
  // did before it.
  return in * out > 0 && std::abs(in) > kLeastSlope * before.Norm() &&
         std::abs(out) > kLeastSlope * after.Norm();
}

void LineCutter::PutOnSides(Points& line, double near) const {
  for (const Border& border : borders_)
    ForEachSide(border.region, [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
      const VekMathVector2D along = VekMathDirection2D(to - from);
      // For the first point, i − 1 wraps round to the largest index, which the size check turns
      // into false.
      auto isOn = [&](std::size_t i) { return i < line.size() && GetDistance(line[i], from, to) < near; };
      for (std::size_t i = 0; i < line.size(); ++i) {
        if (PassesThrough(line, i, along)) continue;  // or a circle would be none any more
        // The foot of the point on the endless line through the side, which may lie beyond the
        // ends of the side. It is used only if a neighbour is on the side, so that a line running
        // past a corner stays straight instead of bending to it.
        const VekMathPoint2D inLine = from + along * ((line[i] - from) * along);
        if (isOn(i))
          line[i] = VekFindNearestOnSegment(line[i], from, to);
        else if (line[i].DistanceTo(inLine) < near && (isOn(i - 1) || isOn(i + 1)))
          line[i] = inLine;
      }
    });
}

// Whether the segment comes into the box: it is apart from it only beside one of its sides, or across itself.
static bool Meets(const VekMathBox2D& box, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  // First the extents are compared along both axes, which settles most distant segments cheaply.
  if (std::max(from.GetX(), to.GetX()) < box.GetXMin() || std::min(from.GetX(), to.GetX()) > box.GetXMax() ||
      std::max(from.GetY(), to.GetY()) < box.GetYMin() || std::min(from.GetY(), to.GetY()) > box.GetYMax())
    return false;
  const VekMathVector2D along = to - from;
  double low = VekMathInfinite, high = -VekMathInfinite;
  for (double x : {box.GetXMin(), box.GetXMax()})
    for (double y : {box.GetYMin(), box.GetYMax()}) {
      // Tells by its sign on which side of the segment's line a corner lies. For the box from (0,
      // 0) to (1, 1) and the segment from (2, 0.5) to (0.5, 2), the four values run from 0.75 to
      // 3.75, so the box is wholly on one side, though the extents overlap.
      const double side = along.GetX() * (y - from.GetY()) - along.GetY() * (x - from.GetX());
      low = std::min(low, side);
      high = std::max(high, side);
    }
  // A segment of no length gives zero for all corners and so counts as met once the extents
  // overlap.
  return low <= 0 && high >= 0;
}

LineCutter::Fate LineCutter::Judge(const VekMathBox2D& box) const {
  // Grown by the tolerance, so that a box that merely comes near a border is not judged as clear
  // of it.
  VekMathBox2D near = box;
  near.Inflate(kNear);
  const VekMathPoint2D middle((box.GetXMin() + box.GetXMax()) / 2, (box.GetYMin() + box.GetYMax()) / 2);
  Fate fate = kStays;
  for (const Border& border : borders_) {
    bool isReached = false;
    if (border.box.Intersects(near)) {
      // For a circle, overlapping boxes are enough. This may say "may be cut" too often, which
      // costs time but loses nothing.
      isReached = border.region.IsCircle();
      ForEachSide(border.region, [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
        isReached = isReached || Meets(near, from, to);
      });
    }
    // A border that is not reached has the whole box on one side, so the middle speaks for all of
    // it. One region that refuses it settles the matter, while kMayBeCut does not, as a later
    // region may still drop the box.
    if (isReached)
      fate = kMayBeCut;
    else if (!border.region.Keeps(middle))
      return kGoes;
  }
  return fate;
}

// ---- Crossings ----

void LineCutter::AddCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to,
                              std::vector<double>& crossings) const {
  const VekMathVector2D along = to - from;
  for (const Border& border : borders_) {
    ForEachSide(border.region, [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
      const VekMathVector2D side = b - a, way = a - from;
      const double across = along.GetX() * side.GetY() - along.GetY() * side.GetX();
      // Parallel to the side, or one of them has no length: there is no single crossing, and the
      // division would fail.
      if (std::abs(across) < 1e-12) return;
      // From (0, 0) to (10, 0) against the side from (4, −1) to (4, 3): `across` is 40, `at` is 16
      // / 40 = 0.4 and `onSide` is 10 / 40 = 0.25. Only `onSide` is checked; values of `at`
      // outside 0 to 1 are left for PutInOrder to drop.
      const double at = (way.GetX() * side.GetY() - way.GetY() * side.GetX()) / across;
      const double onSide = (way.GetX() * along.GetY() - way.GetY() * along.GetX()) / across;
      const double slack = kNear / side.Norm();  // a line that runs along a side leaves it at its end
      if (onSide >= -slack && onSide <= 1 + slack) crossings.push_back(at);
    });
    if (!border.region.IsCircle()) continue;
    // |from + t·along − center| = radius
    const VekMathVector2D way = from - border.region.center;
    // Solves a·t² + 2b·t + c = 0. From (0, 0) to (10, 0) with the centre at (5, 0) and radius 3: a
    // = 100, b = −50, c = 16 and root = 900, so t is 0.2 and 0.8. A negative root means that the
    // circle is missed; a tangent gives the same value twice.
    const double a = along.SquareNorm(), b = way * along,
                 c = way.SquareNorm() - border.region.radius * border.region.radius, root = b * b - a * c;
    if (a == 0 || root < 0) continue;
    for (double sign : {-1.0, 1.0}) crossings.push_back((-b + sign * std::sqrt(root)) / a);
  }
}

// Most holes lie far from most borders.
static bool IsFarFrom(VekPCurve& side, VekPCurve& curve) {
  // Decides only for a circle against a straight side, and takes an arc as its full circle. False
  // means merely that the intersection has to be computed.
  auto* circle = dynamic_cast<VekPCircle*>(&curve);
  auto* line = dynamic_cast<VekPLine*>(&side);
  if (!circle || !line) return false;
  return GetDistance(circle->GetCenter(), line->GetStart(), line->GetEnd()) > circle->GetRadius() + kNear;
}

void LineCutter::AddCrossings(VekPCurve& curve, std::vector<double>& crossings) {
  // The border curves are made on the surface of the first curve and used again for the next ones,
  // so all curves given to one cutter have to lie on the same surface.
  VekSurface* surface = curve.GetSurface();
  const VekGeoFactory_var factory = curve.GetContainer();
  for (Border& border : borders_) {
    const ViewRegion& region = border.region;
    if (border.curves.empty() && region.IsCircle())
      border.curves.emplace_back(factory->CreatePCircle(region.center, region.radius, 0, 2 * VekPI, surface));
    if (border.curves.empty())
      ForEachSide(region, [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
        border.curves.emplace_back(factory->CreatePLine(from, to, surface));
      });
    for (const VekPCurve_var& side : border.curves) {
      if (IsFarFrom(*side, curve)) continue;
      VekOwned<VekPCurveIntersection> crossing(
          VekPGMCreateIntersectionPCrvPCrv(factory, nullptr, side, &curve));
      crossing->Run();
      // The curve to be cut is the second one of the intersection, so these are its parameters and
      // not those of the side. Points are counted from 1.
      VekCrvParam at;
      for (int i = 1; crossing->GetPointOnCurve2(i, at); ++i) crossings.push_back(at);
    }
  }
}

// ---- Pieces ----

// Rising, between the ends, and none twice. `getLength` tells how far apart two of them are.
template <class GetLength>
static std::vector<double> PutInOrder(std::vector<double> places, double start, double end, double least,
                                      GetLength getLength) {
  // Each place is compared with the last one accepted, so equal or nearly equal ones collapse into
  // the first. From 0 to 1 at a length of 10, the places 0.4, 0.4 and 1.2 give 0, 0.4, 1.
  std::sort(places.begin(), places.end());
  std::vector<double> ordered{start};
  for (double place : places)
    if (place > ordered.back() && place < end && getLength(ordered.back(), place) > least &&
        getLength(place, end) > least)
      ordered.push_back(place);
  // Both ends are in the result whatever the length, so there is at least one piece, even of a
  // curve shorter than `least`.
  ordered.push_back(end);
  return ordered;
}

static VekMathPoint2D Evaluate(VekPCurve& curve, double parameter) {
  VekSurParam point;
  curve.EvalOnSurface({parameter, curve.GetStartParam().GetClosedLength()}, &point);
  return point;
}

std::vector<double> ListPiecesOf(VekPCurve& curve, const std::vector<double>& cuts, double least) {
  // Exact enough for short pieces; the middle tells that a ring is none, though it ends where it begins.
  auto estimateLength = [&](double from, double to) {
    // A full circle of radius 10 would have length 0 from end to end; by way of its middle it has
    // 20 + 20 = 40.
    const VekMathPoint2D middle = Evaluate(curve, (from + to) / 2);
    return Evaluate(curve, from).DistanceTo(middle) + middle.DistanceTo(Evaluate(curve, to));
  };
  return PutInOrder(cuts, curve.GetStartParam(), curve.GetEndParam(), least, estimateLength);
}

std::vector<VekCrvLimits> LineCutter::Cut(VekPCurve& curve) {
  VekCrvLimits whole;
  curve.GetLimits(whole);
  const double start = whole.GetStart(), end = whole.GetEnd(), turn = whole.GetStart().GetClosedLength();
  std::vector<double> crossings;
  if (auto* line = dynamic_cast<VekPLine*>(&curve)) {
    AddCrossings(line->GetStart(), line->GetEnd(), crossings);
    // Crossings of a straight line come as fractions and are turned into parameters: with limits
    // 10 and 30, 0.4 becomes 18.
    for (double& at : crossings) at = start + at * (end - start);
  } else {
    AddCrossings(curve, crossings);
  }
  const std::vector<double> places = ListPiecesOf(curve, crossings, kNear);

  std::vector<VekCrvLimits> kept;
  // Lies before all places, so it matches none until a stretch has been kept.
  double reached = start - 1;
  for (std::size_t i = 1; i < places.size(); ++i) {
    // No border is crossed between neighbouring places, so the middle stands for the whole
    // stretch.
    if (!Keeps(Evaluate(curve, (places[i - 1] + places[i]) / 2))) continue;
    const VekCrvParam from(places[i - 1], turn), to(places[i], turn);
    // A stretch that begins where the last kept one ended extends it, so a border that is only
    // touched leaves no gap or split. The exact comparison works because both values come from the
    // same entry.
    if (!kept.empty() && reached == places[i - 1])
      kept.back() = {kept.back().GetStart(), to};
    else
      kept.emplace_back(from, to);
    reached = places[i];
  }
  // An arc has a closed length too, but its ends do not meet.
  const bool isClosed = turn > 0 && Evaluate(curve, start).DistanceTo(Evaluate(curve, end)) < kNear;
  if (isClosed && kept.size() > 1 && double(kept.front().GetStart()) == start && reached == end) {
    // The last stretch runs on into the first, past the end of the parameters. A circle from 0 to
    // 6.28 that loses 1 to 2 keeps 0 to 1 and 2 to 6.28, which become 2 to 7.28.
    kept.front() = {kept.back().GetStart(), {kept.front().GetEnd() + turn, turn}};
    kept.pop_back();
  }
  return kept;
}

static double GetLength(const LineCutter::Points& line) {
  double length = 0;
  for (std::size_t i = 1; i < line.size(); ++i) length += line[i - 1].DistanceTo(line[i]);
  return length;
}

// From one side, or the circle, back to it, and never farther from it than the sag. What runs along it is no
// touch, as an edge on a side, or one as round as the circle.
bool LineCutter::OnlyTouchesBorder(const Points& piece) const {
  auto findDepth = [&](auto getDistance) -> double {
    double depth = 0;
    if (std::max(getDistance(piece.front()), getDistance(piece.back())) > kNear) return VekMathInfinite;
    // Middles are measured as well, because a chord of two points has both on the border and would
    // seem to have no depth.
    for (std::size_t i = 1; i < piece.size(); ++i)
      depth =
          std::max({depth, getDistance(piece[i]), getDistance(piece[i - 1] + (piece[i] - piece[i - 1]) / 2)});
    return depth;
  };
  for (const Border& border : borders_) {
    const ViewRegion& region = border.region;
    // A chord that dips into a circle by the sag is no longer than this: with radius 50 and sag
    // 0.01 it is 2. A longer piece follows the circle instead of touching it.
    const double longestChord = 2 * std::sqrt(2 * region.radius * sag_);
    bool isTouch = region.IsCircle() && GetLength(piece) <= longestChord &&
                   findDepth([&](const VekMathPoint2D& point) {
                     return std::abs(point.DistanceTo(region.center) - region.radius);
                   }) <= sag_;
    ForEachSide(region, [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
      const double depth =
          findDepth([&](const VekMathPoint2D& point) { return GetDistance(point, from, to); });
      isTouch |= depth > kNear && depth <= sag_;
    });
    if (isTouch) return true;
  }
  return false;
}

std::vector<LineCutter::Points> LineCutter::Cut(const Points& polyline, bool isClosed) const {
  // An empty ring takes the open way, since CutClosed reads its first point. Touches are sorted
  // out only afterwards, when a piece across the start of the ring has been joined.
  std::vector<Points> pieces = isClosed && !polyline.empty() ? CutClosed(polyline) : CutOpen(polyline);
  if (sag_ > 0) std::erase_if(pieces, [&](const Points& piece) { return OnlyTouchesBorder(piece); });
  return pieces;
}

std::vector<LineCutter::Points> LineCutter::CutClosed(Points ring) const {
  ring.push_back(ring.front());
  std::vector<Points> pieces = CutOpen(ring);
  const bool goesOn =
      pieces.size() > 1 && pieces.front().front() == ring.front() && pieces.back().back() == ring.front();
  if (!goesOn) return pieces;
  // The first point of the front piece is left out, as the back piece already ends there: [A, p]
  // and [q, D, A] become [q, D, A, p]. A ring that stays whole is a single piece and never gets
  // here.
  pieces.back().insert(pieces.back().end(), pieces.front().begin() + 1, pieces.front().end());
  pieces.front() = std::move(pieces.back());
  pieces.pop_back();
  return pieces;
}

std::vector<LineCutter::Points> LineCutter::CutOpen(const Points& polyline) const {
  std::vector<Points> pieces;
  bool isOpen = false;  // the last piece goes on
  for (std::size_t i = 1; i < polyline.size(); ++i) {
    const VekMathPoint2D &from = polyline[i - 1], &to = polyline[i];
    const double length = from.DistanceTo(to);
    // Repeated points have no direction; skipping them leaves an open piece open.
    if (length == 0) continue;
    std::vector<double> crossings;
    AddCrossings(from, to, crossings);
    const std::vector<double> places =
        PutInOrder(crossings, 0, 1, kNear, [&](double a, double b) { return (b - a) * length; });
    for (std::size_t k = 1; k < places.size(); ++k) {
      const bool stays = Keeps(from + (to - from) * ((places[k - 1] + places[k]) / 2));
      // A piece begins only after a gap and gets its second point at once, so each has at least
      // two. If 4 to 7 is left out of a line from (0, 0) to (10, 0), the places 0, 0.4, 0.7, 1
      // give (0, 0)–(4, 0) and (7, 0)–(10, 0).
      if (stays && !isOpen) pieces.push_back({from + (to - from) * places[k - 1]});
      if (stays) pieces.back().push_back(from + (to - from) * places[k]);
      isOpen = stays;
    }
  }
  return pieces;
}

std::vector<std::vector<LineCutter::Points>> LineCutter::CutArea(const std::vector<Points>& contours) const {
  std::vector<PlanarLine> lines;
  for (const Points& contour : contours) lines.push_back({contour, 0, true});
  // Circles enter the map as polygons, so cut areas have straight sides there.
  for (const Border& border : borders_) lines.push_back({TraceRegion(border.region), 1, true});
  std::vector<std::vector<Points>> pieces;
  for (PlanarRegion& region : FindRegions(lines, kNear)) {
    // Taken before the outline is moved out of the region below. One inner point is enough, since
    // no contour or border runs through a region of the map.
    const VekMathPoint2D inside = AreaPositionPointFace(region);
    if (!AreaTestInternalToFace(inside, contours) || !Keeps(inside)) continue;
    std::vector<Points>& piece = pieces.emplace_back();
    piece.push_back(std::move(region.outline));
    for (Points& hole : region.holes) piece.push_back(std::move(hole));
  }
  return pieces;
}
