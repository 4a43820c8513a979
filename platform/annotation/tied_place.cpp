/*
 * Converts a point shown in a drawing view into a point of the part, and back. FindPlaceInPart
 * undoes the view's breaks, lifts the point into space, gives it a depth along the line of sight
 * and stores it in part coordinates with the box of the cells. ShowPlaceInPart fits that point to
 * the present box and goes the same way in reverse. Both take the placement from FindPlacement and
 * answer nothing when a step fails.
 */
#include "platform/annotation/tied_place.h"

#include "platform/annotation/tied_cells.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/views.h"

namespace vek {

// Lines of sight tell no depth: edges know theirs, and outlines of round faces lie as deep as their axis.
static VekMathPoint FindSameDepth(const VekTiedCells& tied, const VekMathTransformation& placement,
                                  const VekMathPoint& inPlane, const VekMathVector& sight) {
  const VekMathPoint middle = placement * tied.GetBox().GetCenter();
  const VekEdge_var edge = tied.cells.Size() == 1 ? VekEdge_var(tied.cells[1]) : VekEdge_var();
  VekPoint* ends[2] = {};
  if (edge) edge->GetEndPoints(ends[0], ends[1]);
  if (!ends[0] || !ends[1]) return middle;
  VekMathPoint from, to;
  ends[0]->GetMathPoint(from);
  ends[1]->GetMathPoint(to);
  from = placement * from;
  const VekMathVector along = placement * to - from;
  // An edge seen end on, or one whose ends meet, has no length across the sight to divide by
  // below.
  const VekMathVector seen = along - sight * (along * sight);
  constexpr double kEndOn = 1e-6;
  if (seen.Norm() < kEndOn) return middle;
  // From (0, 0, 0) to (10, 0, 5), seen along Z, a point at (4, 0, 0) gives 40 / 100 = 0.4, hence
  // (4, 0, 2). The fraction isn't clamped, so the line goes on past the ends.
  return from + along * ((inPlane - from) * seen / seen.SquareNorm());
}

// From the part to the model as the view unfolds it.
static std::optional<VekMathTransformation> FindPlacement(const VekIView_var& view,
                                                          const VekTiedCells& tied) {
  VekMathTransformation toModel;
  const VekMathBox box = tied.GetBox();
  if (box.IsEmpty() || FAILED(VekDfsLinksToolbox::GetRelativeTransfo(tied.place, view, toModel))) return {};
  return VekGetUnfoldingAt(view, toModel * box.GetCenter()) * toModel;
}

std::optional<PlaceInPart> FindPlaceInPart(const VekIView_var& view, VekBaseUnknown* tie,
                                           const VekMathPoint2D& shown) {
  const VekTiedCells tied(tie);
  const std::optional<VekMathTransformation> placement = FindPlacement(view, tied);
  VekMathPoint2D unbroken;
  VekMathPoint inPlane;
  if (!placement || FAILED(GetPointInUnbreakView(view, shown, unbroken)) ||
      FAILED(VekDftGenCoordConvertor(view).ViewToSpace(unbroken, inPlane)))
    return {};
  const VekMathVector sight = VekIGenerSpec_var(view)->GetProjectionPlane().GetNormal();
  // Only the distance along the sight is taken over, so the point doesn't shift sideways in the
  // view.
  const double depth = (FindSameDepth(tied, *placement, inPlane, sight) - inPlane) * sight;
  return PlaceInPart{placement->Inverse() * (inPlane + sight * depth), tied.GetBox()};
}

// What has no extent this way can't stretch: it moves.
static double Stretch(double at, double oldLow, double oldHigh, double low, double high) {
  constexpr double kFlat = 1e-6;
  // Shifts by the distance between the middles, without dividing by a width near 0: from 2..2 to
  // 5..5, 2 becomes 5.
  if (oldHigh - oldLow < kFlat || high - low < kFlat) return at + (low + high - oldLow - oldHigh) / 2;
  // Keeps the proportion: 3 in 0..10 becomes 6 in 0..20.
  return low + (at - oldLow) * (high - low) / (oldHigh - oldLow);
}

static VekMathPoint Stretch(const PlaceInPart& place, const VekMathBox& now) {
  const VekMathPoint& at = place.point;
  const VekMathBox& old = place.cells;
  return {Stretch(at.GetX(), old.GetXMin(), old.GetXMax(), now.GetXMin(), now.GetXMax()),
          Stretch(at.GetY(), old.GetYMin(), old.GetYMax(), now.GetYMin(), now.GetYMax()),
          Stretch(at.GetZ(), old.GetZMin(), old.GetZMax(), now.GetZMin(), now.GetZMax())};
}

std::optional<VekMathPoint2D> ShowPlaceInPart(const VekIView_var& view, VekBaseUnknown* tie,
                                              const PlaceInPart& place) {
  const VekTiedCells tied(tie);
  const std::optional<VekMathTransformation> placement = FindPlacement(view, tied);
  if (!placement) return {};
  const VekMathPoint now = *placement * Stretch(place, tied.GetBox());
  VekMathPoint2D unbroken, shown;
  if (FAILED(VekDftGenCoordConvertor(view).SpaceToView(now, unbroken)) ||
      FAILED(GetPointInBrokenView(view, unbroken, shown)))
    return {};
  return shown;
}

}  // namespace vek
