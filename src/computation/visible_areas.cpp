/*
 * Finds which parts of flat faces can be seen in a view and gives them as closed contours in view
 * coordinates. Add flattens a face into polylines; Find draws these and the visible lines nearby
 * into a grid of cells, takes the regions in between, and keeps those with an inner point that
 * lies in the face and has nothing before it. Faces compete with those they lie on, so a face
 * added after a Find had no say in its result. The zig-zag part bends contours that run along a
 * cut onto the zig-zag drawn there, and can also put them back.
 */
#include "computation/visible_areas.h"

#include <algorithm>

#include "computation/curve_filter.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/measures.h"
#include "platform/math/polygons.h"
#include "startup/switches.h"
#include "visualisation/zig_zags.h"

using vek::hlr::Box;
using vek::hlr::Vec;

// ---- Zig-zags ----

static constexpr double kOnLine = 0.001;

// The two functions are stored and outlive this call, so they capture the points by value.
void ZigZagEnds::Add(const VekMathPoint2D& from, const VekMathPoint2D& to, double scaleOnPaper) {
  // The detour over the point may be at most kOnLine longer than the straight way. That is wider
  // sideways than kOnLine itself: halfway along a line of length 100, a point 0.2 beside it makes
  // a detour of 0.0008 and still counts.
  auto isOn = [=](const VekMathPoint2D& point) {
    return std::abs(from.DistanceTo(point) + point.DistanceTo(to) - from.DistanceTo(to)) < kOnLine;
  };
  // Drops the point at a right angle onto the line: from (0, 0) to (10, 0), the point (4, 1) goes
  // to (4, 0).
  auto putOn = [=, along = VekMathVector2D(VekMathDirection2D(to - from))](const VekMathPoint2D& point) {
    return from + along * ((point - from) * along);
  };
  if (Points drawn = TraceZigZag(from, to, scaleOnPaper); drawn.size() > 1)
    ends_.push_back({{from, to}, isOn, putOn, std::move(drawn), VekMathLine2D(from, to)});
}

// Lines go to the other Add and circles are handled here; curves of other kinds leave no end.
void ZigZagEnds::Add(VekPCurve* curve, double scaleOnPaper) {
  if (VekPLine_var line = curve) return Add(line->GetStart(), line->GetEnd(), scaleOnPaper);
  VekPCircle_var circle = curve;
  Points drawn = TraceZigZag(curve, scaleOnPaper);
  if (!circle || drawn.size() < 2) return;
  const VekMathPoint2D center = circle->GetCenter();
  const double radius = circle->GetRadius();
  // Tests the full circle even for an arc. GetRun later refuses runs that do not join the ends of
  // what was drawn.
  auto isOn = [=](const VekMathPoint2D& point) {
    return std::abs(point.DistanceTo(center) - radius) < kOnLine;
  };
  // Moves the point along its radius: around (0, 0) with radius 5, (6, 8) goes to (3, 4). The
  // point must not be the center.
  auto putOn = [=](const VekMathPoint2D& point) {
    return center + (point - center) * (radius / point.DistanceTo(center));
  };
  const VekMathVector2D reach(radius, radius);
  ends_.push_back({{center - reach, center + reach}, isOn, putOn, std::move(drawn), std::nullopt});
}

ZigZagEnds::Points ZigZagEnds::End::GetRun(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  Points run;
  if (!line) {
    // On an arc the zig-zag is taken whole, in one direction or the other, or not at all.
    auto joins = [&](const VekMathPoint2D& start, const VekMathPoint2D& end) {
      return from.DistanceTo(start) <= tolerance && to.DistanceTo(end) <= tolerance;
    };
    if (joins(drawn.front(), drawn.back())) run = drawn;
    if (joins(drawn.back(), drawn.front())) run.assign(drawn.rbegin(), drawn.rend());
    return run;
  }
  // Several bodies may share one line, each with a part of the zig-zag. That never turns back along it.
  const double start = line->GetParam(from), end = line->GetParam(to);
  const double low = std::min(start, end), high = std::max(start, end);
  // Clips the zig-zag to the stretch between the two points. With its corners at parameters 0, 2,
  // 4 and 6 and a stretch from 1 to 5, the run has points at 1, 2, 4 and 5.
  for (std::size_t i = 1; i < drawn.size(); ++i) {
    const double before = line->GetParam(drawn[i - 1]), behind = line->GetParam(drawn[i]);
    // Pieces that do not advance are skipped too, which keeps the divisor below positive.
    if (behind <= low || before >= high || behind <= before) continue;
    auto at = [&](double place) {
      // Clamping lets one function give both the cut inside a piece and the piece's own end.
      const double ratio = std::clamp((place - before) / (behind - before), 0.0, 1.0);
      return drawn[i - 1] + (drawn[i] - drawn[i - 1]) * ratio;
    };
    if (run.empty()) run.push_back(at(low));
    run.push_back(at(high));
  }
  // The run was gathered by rising parameter; a contour that passes the line the other way needs
  // it reversed.
  if (start > end) std::reverse(run.begin(), run.end());
  return run;
}

// A side of the contour may run on where the zig-zag ends.
void ZigZagEnds::End::SplitSides(Points& contour) const {
  if (!line) return;
  for (const VekMathPoint2D& point : {drawn.front(), drawn.back()})
    for (std::size_t i = 0; i < contour.size(); ++i) {
      const VekMathPoint2D &from = contour[i], &to = contour[(i + 1) % contour.size()];
      const VekMathVector2D side = to - from, way = point - from;
      // The product is the distance along the side times its length, hence the factor in the
      // limits: on a side of length 10, a point 4 along gives 40, between 0.01 and 99.99, and
      // splits it. Points at a corner do not.
      const double length = side.Norm(), place = way * side;
      if (std::abs(way ^ side) > kOnLine * length || place < kOnLine * length ||
          place > (length - kOnLine) * length)
        continue;
      // Inserting ends the validity of `from` and `to`, so the search for this point stops here.
      contour.insert(contour.begin() + i + 1, point);
      break;
    }
}

// What lies on the line gives way to the zig-zag.
void ZigZagEnds::Follow(Points& contour) const {
  VekMathBox2D near;
  for (const VekMathPoint2D& point : contour) near.AddPoint(point);
  near.Inflate(kOnLine);
  for (const End& end : ends_) {
    if (!near.Intersects(end.box)) continue;
    end.SplitSides(contour);
    // Looks for a point off the line, where the walk below can begin.
    const auto beside = std::find_if_not(contour.begin(), contour.end(), end.isOn);
    if (beside == contour.end()) {
      contour.assign(end.drawn.begin(), end.drawn.end() - 1);  // a whole circle
      continue;
    }
    // Starting off the line keeps a stretch on it from being torn in two by the end of the list.
    std::rotate(contour.begin(), beside, contour.end());
    for (auto first = contour.begin(); first != contour.end();) {
      first = std::find_if(first, contour.end(), end.isOn);
      const auto behind = std::find_if_not(first, contour.end(), end.isOn);
      // A single point on the line is a mere touch and stays as it is; a run needs two.
      const Points run = behind - first < 2 ? Points() : end.GetRun(*first, *(behind - 1));
      // Both branches continue behind the stretch. After a replacement that means behind the new
      // points, too, as some of them may lie on the line and would be found again.
      if (run.empty())
        first = behind;
      else
        first = contour.insert(contour.erase(first, behind), run.begin(), run.end()) + run.size();
    }
  }
}

// Whether the point lies on the zig-zag itself. Cross and dot product both carry the piece's
// length as a factor, so the limits do as well.
bool ZigZagEnds::End::IsDrawnAt(const VekMathPoint2D& point) const {
  for (std::size_t i = 1; i < drawn.size(); ++i) {
    const VekMathVector2D along = drawn[i] - drawn[i - 1], way = point - drawn[i - 1];
    const double length = along.Norm(), place = way * along;
    if (std::abs(way ^ along) <= kOnLine * length && place >= -kOnLine * length &&
        place <= (length + kOnLine) * length)
      return true;
  }
  return false;
}

// Points already on the straight line do not count, so a contour that merely touches it there
// answers false. The number of points stays the same.
bool ZigZagEnds::Straighten(Points& contour) const {
  bool followed = false;
  for (VekMathPoint2D& point : contour)
    for (const End& end : ends_)
      if (!end.isOn(point) && end.IsDrawnAt(point)) {
        point = end.putOn(point);
        followed = true;
      }
  return followed;
}

// ---- Areas ----

void VisibleAreas::Area::Add(const Points& contour) {
  // The coordinates of all contours follow each other without a gap, and the counts part them:
  // contours of 4 and 3 points give counts 4, 3 and 14 coordinates.
  pointCounts.push_back(static_cast<int>(contour.size()));
  for (const VekMathPoint2D& point : contour)
    coordinates.insert(coordinates.end(), {point.GetX(), point.GetY()});
}

// The tree is made for space; with a depth of 0 on all boxes, x and y alone decide what meets.
static Box BoxOf(const VekMathBox2D& box) {
  return {{box.GetXMin(), box.GetYMin(), 0}, {box.GetXMax(), box.GetYMax(), 0}};
}

// The browser, the lines and the zig-zags are kept by reference and must outlive this object.
VisibleAreas::VisibleAreas(const VekMathPlane& view, const VekHLRResultBrowser& browser,
                           const std::vector<VekIDrawItem_var>& lines,
                           const std::vector<VekPCurve_var>& wavyEnds, const ZigZagEnds& zigZags)
    : view_(view), browser_(browser), lines_(lines), zigZags_(zigZags) {
  constexpr double kWavySag = 0.01;
  std::vector<Box> boxes;
  for (int i = 0; i < static_cast<int>(lines.size()); ++i) {
    if (!lines[i] || lines[i]->IsNull()) continue;
    const char mode = lines[i]->GetShowMode();
    if (mode == VekDrwNotDrawn || VekDrwIsHiddenLine(mode)) continue;
    visible_.push_back(i);
    boxes.push_back(BoxOf(lines[i]->Get2DBox()));
  }
  tree_ = vek::hlr::BoxTree(boxes);
  for (const VekPCurve_var& curve : wavyEnds)
    wavyEnds_.push_back(Trace(curve, {curve->GetStartParam(), curve->GetEndParam()}, kWavySag));
}

// ---- Curves as points of the view ----

VisibleAreas::Points VisibleAreas::Trace(VekCurve* curve, const VekCrvLimits& limits, double sag,
                                         VekMathPoint* onCurve) const {
  Points points;
  VekOwned<VekCurveTessellator> tessellator(VekZulCreateCurveTessellator(curve, limits, sag));
  if (!tessellator) return points;
  tessellator->Run();
  VekMathPoint* inSpace = nullptr;
  int count = 0;
  tessellator->GetPoints(inSpace, count);
  // The array passes to the caller, and this frees it even when adding a point throws.
  const std::unique_ptr<VekMathPoint[]> owned(inSpace);
  for (int i = 0; i < count; ++i) {
    // Projecting on the two directions of the view drops the depth.
    const VekMathVector from = inSpace[i] - view_.GetOrigin();
    points.emplace_back(from * view_.GetFirstDirection(), from * view_.GetSecondDirection());
  }
  // One point is kept in space, as PlaceOn needs it to find the depth again.
  if (onCurve && count) *onCurve = inSpace[0];
  return points;
}

VisibleAreas::Points VisibleAreas::Trace(const VekIDrawItem_var& line, double sag) const {
  if (VekPCurve* curve = line->GetGeom())
    return Trace(curve, {curve->GetStartParam(), curve->GetEndParam()}, sag);
  // Items without a curve bring their points along; these are taken as they are, whatever the sag.
  VekIDftGenHybridItemData_var data = line;
  double* xy = nullptr;
  int count = 0;
  Points points;
  if (!data || FAILED(data->GetCoordinates(&xy, &count))) return points;
  const std::unique_ptr<double[]> owned(xy);
  for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
  return points;
}

// Matches by the two ends, in either direction. The result keeps its own direction, so the caller
// has to turn it where needed.
const VisibleAreas::Points* VisibleAreas::FindWavyEnd(const VekMathPoint2D& from,
                                                      const VekMathPoint2D& to) const {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  auto joins = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
    return a.DistanceTo(from) <= tolerance && b.DistanceTo(to) <= tolerance;
  };
  for (const Points& end : wavyEnds_)
    if (end.size() > 1 && (joins(end.front(), end.back()) || joins(end.back(), end.front()))) return &end;
  return nullptr;
}

// ---- The face in the view ----

// What lies closer together than a cell is taken for one. Long profiles have thin walls, too: beyond this
// size, cells grow no further.
static int CountCells(double size) {
  // Up to a size of 300 the number of cells is the precision itself; 900 gets three times as many.
  // From 3e7 on the number stays at its limit.
  constexpr double kLargest = 300, kMost = 1e5;
  return static_cast<int>(Switch::HatchingPrecision() * std::clamp(size / kLargest, 1.0, kMost));
}

// Points are at most a part of the precision away from the face's border: where other lines run along it,
// both are taken for one.
static double ChooseSag(VekHLRFace& face) {
  // Points between the ends matter: a full circle as one edge has both ends in the same place, and
  // its box would have no size.
  constexpr double kRatios[] = {0, 0.25, 0.5, 0.75, 1};
  VekMathBox box;
  for (int l = 1; l <= face.GetNbLoops(); ++l)
    for (int c = 1; c <= face.GetLoop(l)->GetNbCoedges(); ++c) {
      const VekHLRCoedge* coedge = face.GetLoop(l)->GetCoedge(c);
      VekCrvLimits limits;
      coedge->GetLimits(limits);
      for (double ratio : kRatios) box.AddPoint(coedge->GetCurve()->EvalPoint(limits.GetParam(ratio)));
    }
  const double size =
      std::max({box.GetXMax() - box.GetXMin(), box.GetYMax() - box.GetYMin(), box.GetZMax() - box.GetZMin()});
  // A quarter of a cell. If the precision were 1000, a face of size 300 would have cells of 0.3
  // and a sag of 0.075.
  return size / CountCells(size) / 4;
}

void VisibleAreas::Trace(VekHLRFace& face, Face& traced) const {
  const double sag = ChooseSag(face);
  // Written this way round, the test also turns away a sag that is not a number. The face is then
  // left without loops.
  if (!(sag > 0)) return;
  for (int l = 1; l <= face.GetNbLoops(); ++l) {
    Points loop;
    for (int c = 1; c <= face.GetLoop(l)->GetNbCoedges(); ++c) {
      const VekHLRCoedge* coedge = face.GetLoop(l)->GetCoedge(c);
      VekCrvLimits limits;
      coedge->GetLimits(limits);
      // Each traced edge overwrites onFace. The face is flat, so one point of it serves as well as
      // another.
      Points points = Trace(coedge->GetCurve(), limits, sag, &traced.onFace);
      // An edge without points has no front or back to compare below.
      if (points.empty()) continue;
      // Compared while the points still run as the curve does. The wavy end is brought into that
      // direction first, so that the turn for the coedge below fits both.
      if (const Points* wavy = FindWavyEnd(points.front(), points.back())) {
        const bool isAlong =
            wavy->front().DistanceTo(points.front()) <= wavy->back().DistanceTo(points.front());
        points = *wavy;
        if (!isAlong) std::reverse(points.begin(), points.end());
      }
      // Edges are strung together end to start, so one that its loop uses backwards has to be
      // turned.
      if (coedge->GetOrientation() != 1) std::reverse(points.begin(), points.end());
      loop.insert(loop.end(), points.begin(), points.end());
    }
    // The box takes its points before the loop is moved away.
    for (const VekMathPoint2D& point : loop) traced.box.AddPoint(point);
    if (!loop.empty()) traced.loops.push_back(std::move(loop));
  }
}

int VisibleAreas::Add(VekHLRFace& face, std::vector<int> ofFace) {
  // This reference holds until the next face is added, which may move them all.
  Face& traced = faces_.emplace_back();
  traced.lines = std::move(ofFace);
  face.GetNormal(0.5, 0.5, traced.normal);
  try {
    Trace(face, traced);
  } catch (const VekErrorPtr<VekError>&) {
    traced.loops.clear();  // damaged: nothing is seen of it
  }
  std::vector<Box> boxes;
  for (const Points& loop : traced.loops) {
    VekMathBox2D box;
    for (const VekMathPoint2D& point : loop) box.AddPoint(point);
    boxes.push_back(BoxOf(box));
  }
  traced.loopTree = vek::hlr::BoxTree(boxes);
  // The first loop is the outer one and the rest are holes: a plate of 10 by 10 with two holes of
  // 2 by 2 has 100 - 4 - 4 = 92. Taking the absolute value makes the sense of rotation irrelevant.
  for (std::size_t i = 0; i < traced.loops.size(); ++i)
    traced.area += (i ? -1 : 1) * std::abs(VekGetArea(traced.loops[i]));
  return static_cast<int>(faces_.size()) - 1;
}

// Only loops around the point count: a plate has thousands of holes.
bool VisibleAreas::Face::Contains(const VekMathPoint2D& point) const {
  bool isInside = false;
  const Box at = BoxOf({point, point});
  loopTree.Search([&](const Box& box) { return box.Meets(at); },
                  [&](int loop) {
                    // Flips with each loop around the point: inside the plate's outline alone
                    // gives true, inside one of its holes as well gives false. Answering false
                    // keeps the search going through the remaining loops.
                    isInside ^= AreaTestInternalToFace(point, {&loops[loop], 1});
                    return false;
                  });
  return isInside;
}

// The loops as they were traced, with wavy ends but without zig-zags, which Find alone applies.
VisibleAreas::Area VisibleAreas::GetWhole(int face) const {
  Area whole;
  for (const Points& loop : faces_[face].loops) whole.Add(loop);
  return whole;
}

// ---- What stands before it ----

std::vector<int> VisibleAreas::FindLinesNear(const Face& face) const {
  const Box around = BoxOf(face.box);
  std::vector<int> near;
  tree_.Search([&](const Box& other) { return other.Meets(around); },
               [&](int item) {
                 const int line = visible_[item];
                 // The face's own edges are left out, as Find draws its loops anyway. The search
                 // relies on their rising order.
                 if (!std::binary_search(face.lines.begin(), face.lines.end(), line)) near.push_back(line);
                 return false;
               });
  // Puts the lines back in the order of the pass, whatever order the tree found them in.
  std::sort(near.begin(), near.end());
  return near;
}

void VisibleAreas::IndexFaces() {
  // Built again when the number of faces has changed. Faces without loops go in, too, so that an
  // item's number is the face's number.
  if (faceTree_.Size() == static_cast<int>(faces_.size())) return;
  std::vector<Box> boxes;
  for (const Face& face : faces_) boxes.push_back(BoxOf(face.box));
  faceTree_ = vek::hlr::BoxTree(boxes);
}

VekMathPoint VisibleAreas::PlaceOn(const Face& face, const VekMathPoint2D& point) const {
  const VekMathVector sight = view_.GetNormal();
  const VekMathPoint inView = view_.GetOrigin() + view_.GetFirstDirection() * point.GetX() +
                              view_.GetSecondDirection() * point.GetY();
  // Goes along the line of sight to the plane of the face. Seen along z from the plane z = 0, a
  // level face at z = 5 puts (2, 3) at (2, 3, 5). The normal must not be at a right angle to the
  // sight.
  return inView + sight * ((face.onFace - inView) * face.normal / (face.normal * sight));
}

// Whether nothing stands before the face there. Of faces that lie on each other the smallest is seen.
bool VisibleAreas::IsSeen(const VekMathPoint2D& point, int number, double cell) const {
  constexpr double kTouching = 1e-4;
  const Face& face = faces_[number];
  // A face seen edge-on shows no area, and PlaceOn would divide by zero.
  if (face.normal * view_.GetNormal() == 0) return false;
  const VekMathPoint onFace = PlaceOn(face, point);
  // Equal areas are settled by number, so that of two equal faces exactly one comes first: of 2
  // and 5 it is 2.
  auto comesFirst = [&](int other) {
    return std::pair(faces_[other].area, other) < std::pair(face.area, number);
  };
  auto liesOnIt = [&](int i) {
    return i != number && comesFirst(i) &&
           std::abs((onFace - faces_[i].onFace) * faces_[i].normal) < kTouching && faces_[i].Contains(point);
  };
  const Box at = BoxOf({point, point});
  // A smaller face in the same place already shows this point, so the browser need not be asked.
  if (faceTree_.Search([&](const Box& box) { return box.Meets(at); }, liesOnIt)) return false;
  // The edge of a screw often runs down its middle, exactly there. No edge runs through all of these places.
  constexpr double kBeside[][2] = {{0, 0}, {0.09, 0.04}, {-0.05, 0.08}, {-0.07, -0.06}};
  // The first place for which the browser has an answer decides. The offsets stay below a tenth of
  // a cell; if no place gets an answer, the point counts as not seen.
  for (const auto& [x, y] : kBeside)
    if (const auto isCovered =
            browser_.IsCovered(PlaceOn(face, {point.GetX() + x * cell, point.GetY() + y * cell})))
      return !*isCovered;
  return false;
}

std::vector<VisibleAreas::Area> VisibleAreas::Find(int number) {
  // Lines are numbered from 1 below, which leaves 0 for the face's own border.
  constexpr int kBorder = 0;
  IndexFaces();
  const Face& face = faces_[number];
  std::vector<Area> areas;
  if (face.loops.empty()) return areas;
  VekGenCurveFilter filter;
  filter.SetBox(face.box);
  const VekMathVector2D size = face.box.GetHigh() - face.box.GetLow();
  // Counted from the size in the view, which is smaller than that in space when the face is
  // tilted.
  filter.SetMaxCells(CountCells(std::max(size.GetX(), size.GetY())));
  for (const Points& loop : face.loops) filter.DrawPolyline(loop, kBorder, true);
  for (int line : FindLinesNear(face))
    filter.DrawPolyline(Trace(lines_[line], filter.GetCellSize() / 4), line + 1);
  // The lines part what is seen from what is not, so one inner point can speak for its whole
  // region.
  for (PlanarRegion& region : filter.ExtractRegionContours()) {
    const VekMathPoint2D inside = AreaPositionPointFace(region);
    // Regions in the face's holes or outside its border are dropped before the costlier question
    // of what stands before them.
    if (!face.Contains(inside) || !IsSeen(inside, number, filter.GetCellSize())) continue;
    Area& area = areas.emplace_back();
    // The contours are bent after the test, so the inner point belongs to the region as it was
    // extracted. Holes follow as well, since a cut can bound them, too.
    zigZags_.Follow(region.outline);
    area.Add(region.outline);
    for (Points& hole : region.holes) {
      zigZags_.Follow(hole);
      area.Add(hole);
    }
  }
  return areas;
}
