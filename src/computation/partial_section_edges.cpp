#include "computation/partial_section_edges.h"

#include <algorithm>
#include <cmath>

#include "interfaces/generated_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/styles/style_services.h"
#include "preprocessing/hand_drawn.h"

// The cut reaches a little past its profile.
static constexpr double kPastProfile = 0.01;

PartialSectionEdges::PartialSectionEdges(const VekIView_var& view, const ViewRequest& request,
                                         const LineDressup& wavy, VekPlane* plane)
    : view_(view), request_(request), wavy_(wavy), plane_(plane) {}

void PartialSectionEdges::Add(VekIDrawItem& item, VekBody* body) {
  if (edges_.empty() || !edges_.back().item.IsEqual(&item)) edges_.push_back({&item, body});
}

void PartialSectionEdges::Draw() {
  const VekIHlrView_var feature = FindViewFeature(view_);
  const VekIDftGenParamAccess_var access = feature;
  if (edges_.empty() || !access || !request_.section || request_.section->segments.empty() || !plane_) return;
  access->SetViewForGVSAccess(VekIDftGenView_var(feature));
  VekUnicodeString look;
  VekDftGVSToolbox::GetGVSAttribute(access, "ViewDressup.Operators.Section.PartialSectionEdge", look);
  if (look == "Wavy") DrawWaves();
  if (look == "HandDrawn") DrawByHand();
}

std::vector<VekPCurve_var> PartialSectionEdges::ListStrokes() const {
  std::vector<VekPCurve_var> strokes;
  for (const Edge& edge : edges_)
    if (VekPSpline_var spline = edge.item->GetGeom()) strokes.push_back(spline);
  return strokes;
}

void PartialSectionEdges::GiveStroke(VekIDrawItem& item, const VekMathSetOfPointsND& points,
                                     const int (&color)[3]) const {
  item.SetGeom(plane_->GetContainer()->CreatePSpline(points, plane_));
  item.SetColor(VekLookOfSectionEnd, color[0], color[1], color[2]);
  item.SetWidth(VekLookOfSectionEnd, wavy_.thickness);
  item.SetLineType(VekLookOfSectionEnd, wavy_.lineType);
}

static std::vector<VekMathPoint2D> PointsAlong(VekCurve* curve, const VekDftGenCoordConvertor& convertor) {
  std::vector<VekMathPoint2D> points;
  if (!curve) return points;
  VekOwned<VekCurveTessellator> tessellator(
      VekZulCreateCurveTessellator(curve, curve->GetStartParam(), curve->GetEndParam(), 1.0, VekPI / 4));
  if (!tessellator) return points;
  tessellator->Run();
  VekMathPoint* inSpace = nullptr;
  int count = 0;
  tessellator->GetPoints(inSpace, count);
  std::unique_ptr<VekMathPoint[]> owned(inSpace);
  for (int i = 0; i < count; ++i) {
    VekMathPoint2D point;
    convertor.SpaceToView(inSpace[i], point);
    points.push_back(point);
  }
  return points;
}

// `alongView`: the profile runs across the view, and strokes stand at right angles to the edge.
static std::vector<VekMathPoint2D> ComputeWave(const VekMathPoint2D& from, const VekMathPoint2D& to,
                                               int strokes, bool alongView) {
  const double dx = to.GetX() - from.GetX(), dy = to.GetY() - from.GetY();
  std::vector<VekMathPoint2D> wave{from};
  if (alongView) {
    for (int s = 1; s < strokes; ++s) {
      const double side = (s % 2 ? 1 : -1) * 0.08;
      wave.emplace_back(from.GetX() + s * dx / strokes + side * std::abs(dy),
                        from.GetY() + s * dy / strokes + side * std::abs(dx));
    }
  } else {
    const int steps = 2 * strokes;
    VekMathPoint2D point = from;
    for (int s = 1; s < steps; ++s) {
      const double wide = s % 2 ? 1 : 3, high = s % 2 ? 3 : 1;
      point = {point.GetX() + wide * dx / steps, point.GetY() + high * dy / steps};
      if (std::abs(point.GetX() - to.GetX()) < 0.001 || std::abs(point.GetY() - to.GetY()) < 0.001) break;
      wave.push_back(point);
    }
  }
  wave.push_back(to);
  return wave;
}

// More strokes for bodies that are long and narrow; always an even number.
static int CountStrokes(VekBody* body, bool vertical) {
  VekMathBox box;
  body->GetBoundingBox(box);
  const double a = box.GetXMax() - box.GetXMin();
  const double b = vertical ? box.GetZMax() - box.GetZMin() : box.GetYMax() - box.GetYMin();
  if (a <= 0 || b <= 0) return 4;
  const int strokes = static_cast<int>(std::min(std::round(std::max(a / b, b / a)), 1000.0)) + 4;
  return strokes + strokes % 2;
}

bool PartialSectionEdges::IsAtEnd(const Edge& edge, const std::vector<VekMathPoint2D>& profile,
                                  bool vertical) const {
  const int unfoldMode = request_.section->unfolding;
  if (profile.size() < 3 || unfoldMode > VekSectionUnfolded) return true;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  const VekDftGenCoordConvertor convertor(view_);
  const std::vector<VekMathPoint2D> points = PointsAlong(edge.item->GetGeom(), convertor);
  if (unfoldMode == VekSectionAsDrawn) {
    auto position = [&](const VekMathPoint2D& p) { return vertical ? p.GetY() : p.GetX(); };
    return std::any_of(points.begin(), points.end(), [&](const VekMathPoint2D& p) {
      return std::abs(position(p) - position(profile.front())) < kPastProfile ||
             std::abs(position(p) - position(profile.back())) < kPastProfile;
    });
  }
  // Two pieces of an aligned section meet in edges that lie on each other: neither is an end.
  auto same = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) { return a.DistanceTo(b) <= tolerance; };
  for (const Edge& other : edges_) {
    if (other.item.IsEqual(edge.item) || points.size() < 2) continue;
    const std::vector<VekMathPoint2D> there = PointsAlong(other.item->GetGeom(), convertor);
    if (there.size() >= 2 && ((same(points[0], there[0]) && same(points[1], there[1])) ||
                              (same(points[0], there[1]) && same(points[1], there[0]))))
      return false;
  }
  return true;
}

void PartialSectionEdges::DrawWaves() const {
  const std::vector<VekMathPoint> points = request_.section->GetPoints();
  const VekDftGenCoordConvertor convertor(view_);
  std::vector<VekMathPoint2D> profile(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) convertor.SpaceToView(points[i], profile[i]);
  const VekMathVector segment = points[1] - points[0];
  const bool vertical = segment.IsParallel(request_.plane.GetSecondDirection());
  const bool alongView = vertical || segment.IsParallel(request_.plane.GetFirstDirection());

  // All of them first: a wave is no longer like another edge.
  std::vector<Edge> ends;
  for (const Edge& edge : edges_)
    if (IsAtEnd(edge, profile, vertical)) ends.push_back(edge);
  for (const auto& [item, body] : ends) {
    const std::vector<VekMathPoint2D> along = PointsAlong(item->GetGeom(), convertor);
    if (along.size() < 2 || !body) continue;
    const std::vector<VekMathPoint2D> wave =
        ComputeWave(along[0], along[1], CountStrokes(body, vertical), alongView);
    VekMathSetOfPointsND set(2);
    for (const VekMathPoint2D& point : wave) {
      const double coordinates[2] = {point.GetX(), point.GetY()};
      set.AddPoint(coordinates);
    }
    GiveStroke(*item, set, wavy_.color);
  }
}

// ---- By hand ----

// The profile's own ends lie on a line through the view; its pieces meet in edges that are none.
std::vector<VekIDrawItem_var> PartialSectionEdges::FindEndsOfProfile() const {
  const SectionProfile& section = *request_.section;
  const VekDftGenCoordConvertor convertor(view_);
  VekMathPoint2D first, second;
  convertor.SpaceToView(section.segments[0].start, first);
  convertor.SpaceToView(section.segments[0].end, second);
  const VekMathDirection2D along(second - first);
  double length = 0;
  for (const SectionSegment& segment : section.segments)
    if (segment.cuts) length += segment.start.DistanceTo(segment.end);
  auto isEnd = [&](const VekMathPoint2D& point) {
    const double at = (point - first) * along;
    return std::abs(at) < kPastProfile || std::abs(at - length) < kPastProfile;
  };

  std::vector<VekIDrawItem_var> ends;
  for (const auto& [item, body] : edges_) {
    const std::vector<VekMathPoint2D> points = PointsAlong(item->GetGeom(), convertor);
    if (section.segments.size() == 1 || (!points.empty() && (isEnd(points.front()) || isEnd(points.back()))))
      ends.push_back(item);
  }
  return ends;
}

// One edge may be too short for a stroke; the others are drawn all the same.
void PartialSectionEdges::DrawByHand() const {
  constexpr int kGrey[] = {10, 10, 10};
  // An end of the cut lies on no line of the profile that could give a seed: the section itself does.
  const unsigned seed = VekISpecObject_var(request_.section->section)->GetTimeStamp();
  SeedHandDrawnStyle(nullptr, &seed);
  const VekIHlrView_var feature = FindViewFeature(view_);
  for (const VekIDrawItem_var& item : FindEndsOfProfile()) {
    VekMathSetOfPointsND points(2);
    if (SUCCEEDED(ApplyHandDrawnStyle(item, feature, &points))) GiveStroke(*item, points, kGrey);
  }
}
