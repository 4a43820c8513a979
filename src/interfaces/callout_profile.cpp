/*
 * Brings the profiles of view operators into the 2D coordinates of their parent view, so that
 * marks can be drawn there. A section or projection gives points and a direction of sight, which
 * are read in space first and then converted one by one; from the result ProfileEnds works out
 * what the arrow at each end needs. A detail gives its sketch curves instead, together with points
 * sampled along them, from which the place of the letter is chosen. The arrow functions at the end
 * work on the markup arrow alone and share one rule: the end on the profile is the fixed one.
 */
#include "interfaces/callout_profile.h"

#include "interfaces/operator_place.h"
#include "interfaces/view_request.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/planes.h"

namespace {

struct ProfileInSpace {
  std::vector<VekMathPoint> points;
  VekMathVector sight{1, 0, 0};
};

ProfileInSpace ReadProfile(VekBaseUnknown* viewOperator) {
  ProfileInSpace profile;
  // A section is tried first. A projection without a sketch leaves the points empty, which the
  // caller takes as no profile.
  if (VekISection_var section = viewOperator) {
    const SectionProfile cut = ReadSectionProfile(section);
    profile.points = cut.GetPoints();
    profile.sight = cut.sight;
  } else if (VekIProjection_var projection = viewOperator; projection && projection->GetSketch()) {
    profile.points.resize(2);
    projection->GetProfile(profile.points.data(), profile.sight);
  }
  return profile;
}

// Programs draw the profiles of auxiliary views 2 mm long: their arrows would cover each other.
void KeepArrowsApart(CalloutProfile& profile) {
  constexpr double kLeastOnPaper = 15;
  VekMathPoint2D &start = profile.points.front(), &end = profile.points.back();
  // At scale 0.5 a profile of length 4 is 2 mm on paper; 15 / 0.5 = 30 are needed, 26 are missing,
  // and each end moves out by 13. The division by length relies on the caller having dropped
  // profiles whose points coincide.
  const double length = start.DistanceTo(end), missing = kLeastOnPaper / profile.scale - length;
  if (missing <= 0) return;
  const VekMathVector2D longer = (end - start) * (missing / 2 / length);
  start = start - longer;
  end = end + longer;
}

}  // namespace

CalloutProfile ReadCalloutProfile(VekBaseUnknown* viewOperator, const VekIView_var& parent) {
  CalloutProfile profile;
  // Set before the early return, so the scale is valid even when there are no points.
  profile.scale = VekGetScaleOnPaper(parent);
  const ProfileInSpace inSpace = ReadProfile(viewOperator);
  const VekDftGenCoordConvertor convertor(parent);
  VekMathVector2D sight;
  if (inSpace.points.size() < 2 || FAILED(convertor.SpaceToView(inSpace.sight, sight))) return profile;
  profile.sight = sight;
  for (const VekMathPoint& point : inSpace.points) {
    VekMathPoint2D& inView = profile.points.emplace_back();
    convertor.SpaceToView(point, inView);
  }
  const auto isAtStart = [&](const VekMathPoint2D& point) {
    return point.DistanceTo(profile.points.front()) < VekGetDefaultTolerance().GetLength();
  };
  // A profile that shrinks to one spot in this view has no direction to draw along, so it counts
  // as none. This must come before the arrows are moved apart.
  if (std::all_of(profile.points.begin(), profile.points.end(), isAtStart)) profile.points.clear();
  if (!profile.points.empty() && VekIProjection_var(viewOperator)) KeepArrowsApart(profile);
  return profile;
}

ProfileEnds::ProfileEnds(const CalloutProfile& profile)
    : start{profile.points[0], profile.points[1], profile.sight},
      end{profile.points.back(), profile.points[profile.points.size() - 2], profile.sight} {
  const VekMathVector2D first = start.next - start.point, last = end.point - end.next;
  const VekMathVector2D left(-last.GetY(), last.GetX());
  // The sign tells on which side of the first segment the sight lies, and the last segment gets
  // its normal on that same side. With a first segment along (1, 0), sight (0, 1) and a last
  // segment along (0, 1), the end looks along (-1, 0). A sight parallel to the first segment tells
  // no side and stays as it is.
  if (const double side = first ^ profile.sight; side != 0) end.sight = side > 0 ? left : -left;
}

// ---- Details ----

VekMathPoint2D DetailFrame::GetMiddle() const {
  VekMathPoint2D middle;
  for (const VekMathPoint2D& point : outline) middle += (point - VekMathPoint2D()) / outline.size();
  return middle;
}

VekMathPoint2D DetailFrame::GetReference() const {
  for (const Curve& curve : curves)
    if (curve.radius > 0) return curve.center;
  return upperRight;
}

// Seen from the middle of the frame.
static VekMathPoint2D FindUpperRight(const DetailFrame& frame) {
  const VekMathPoint2D middle = frame.GetMiddle();
  const auto getAngle = [&](const VekMathPoint2D& point) {
    constexpr double kFirstOfEqualOnes = 1e-6;
    const double angle = VekMathVector2D(1, 1).GetAngleTo(point - middle);
    // Angles are compared in whole steps, so that rounding noise can't decide between points that
    // are equally near the diagonal: the first in the outline wins.
    return std::round(std::abs(angle) / kFirstOfEqualOnes);
  };
  return *std::min_element(
      frame.outline.begin(), frame.outline.end(),
      [&](const VekMathPoint2D& a, const VekMathPoint2D& b) { return getAngle(a) < getAngle(b); });
}

DetailFrame ReadDetailFrame(VekBaseUnknown* viewOperator, const VekIView_var& parent) {
  DetailFrame frame;
  const VekISketch_var sketch = FindProfile(viewOperator);
  VekListValVekI2DWFGeometry_var elements;
  const std::optional<VekMathPlane> plane = VekGetSketchPlane(sketch);
  if (!plane || FAILED(sketch->GetComponents("VekI2DCurve", elements))) return frame;
  const VekDftGenCoordConvertor convertor(parent);
  const auto show = [&](const double point[2]) {
    VekMathPoint2D inView;
    convertor.SpaceToView(plane->Eval(point[0], point[1]), inView);
    return inView;
  };
  VekMathVector2D right, up;
  convertor.SpaceToView(plane->GetFirstDirection(), right);
  convertor.SpaceToView(plane->GetSecondDirection(), up);
  // Seen from the front, right (1, 0) and up (0, 1) give 1; from behind, right becomes (-1, 0) and
  // the product -1.
  frame.isSeenFromBehind = (right ^ up) < 0;

  constexpr int kSamples = 8;
  for (const VekI2DCurve_var element : elements) {
    double first = 0, last = 0, start[2], end[2], center[2];
    if (!element || FAILED(element->GetParamRange(&first, &last)) ||
        FAILED(element->GetEndPoints(start, end)))
      continue;
    DetailFrame::Curve& curve = frame.curves.emplace_back();
    curve = {element, show(start), show(end), {}, 0};
    if (VekI2DCircle_var circle = element;
        circle && SUCCEEDED(circle->GetCenterAndRadius(center, &curve.radius)))
      curve.center = show(center);
    // The last parameter is left out, since in a closed outline the next curve starts there: a
    // range from 0 to 80 is sampled at 0, 10 and so on up to 70.
    for (int i = 0; i < kSamples; ++i)
      if (double point[2]; SUCCEEDED(element->EvalPoint(first + i * (last - first) / kSamples, point)))
        frame.outline.push_back(show(point));
  }
  // The search dereferences the smallest element, so it needs at least one point.
  if (!frame.outline.empty()) frame.upperRight = FindUpperRight(frame);
  return frame;
}

VekICkeParm_var FindIdentifier(const VekISpecObject_var& viewOperator) {
  VekIView_var marked = viewOperator ? viewOperator->GetFather() : VekISpecObject_var();
  VekIViewName_var name = marked ? marked->GetViewName() : VekIViewName_var();
  return name ? name->GetParameter("Ident") : VekICkeParm_var();
}

VekMathPoint2D FindEndOnProfile(VekIDrwMarkupArrow& arrow, bool isAttached) {
  double x = 0, y = 0;
  arrow.GetPoint(x, y);
  const double length = isAttached ? 0 : arrow.GetLength(), angle = arrow.GetAngle() * VekPI / 180;
  return {x - length * std::cos(angle), y - length * std::sin(angle)};
}

ArrowLine FindArrowLine(VekIDrwMarkupArrow& arrow, bool isAttached, double scale) {
  const VekMathPoint2D onProfile = FindEndOnProfile(arrow, isAttached);
  // The end on the profile was found with the stored length; only the drawn run is scaled. An
  // unattached arrow at (10, 0) with length 4, angle 0 and scale 0.5 starts at (6, 0) and has its
  // tip at (14, 0).
  const double angle = arrow.GetAngle() * VekPI / 180, length = arrow.GetLength() / scale;
  const VekMathVector2D run(length * std::cos(angle), length * std::sin(angle));
  return isAttached ? ArrowLine{onProfile, onProfile - run} : ArrowLine{onProfile + run, onProfile};
}

void SetArrowLength(VekIDrwMarkupArrow& arrow, double length, bool isAttached) {
  // Taken before the new length is set, as it needs the old one. Going from 4 to 6 moves an
  // unattached tip by 2 along the arrow, so its start stays put.
  const double longer = length - arrow.GetLength(), angle = arrow.GetAngle() * VekPI / 180;
  arrow.SetLength(length);
  if (isAttached) return;
  double x = 0, y = 0;
  arrow.GetPoint(x, y);
  arrow.SetPoint(x + longer * std::cos(angle), y + longer * std::sin(angle));
}
