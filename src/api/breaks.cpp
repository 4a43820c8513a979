// Shortens long views: a break leaves out what lies between two lines that run straight across the view.
#include <algorithm>
#include <array>
#include <cmath>

#include "api/reference_view.h"
#include "api/view_modification.h"
#include "interfaces/view_request.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/services.h"
#include "platform/runtime/scripting.h"
#include "view_feature/view_operators.h"

namespace {

// Where the lines of a break stand, with the direction in which the view becomes shorter.
struct BreakPlace {
  // Either (1, 0) or (0, 1), as AddBreak sets it. GetEnds relies on this, since it looks at Y
  // alone.
  VekMathVector2D direction;
  // Coordinates along the direction, in the order in which the caller gave the points; first may
  // be the greater one.
  double first, second;
  VekMathBox2D box;  // of what the view shows without breaks

  // A line of the break runs at right angles to the direction, from one side of the box to the
  // other. For a box of 100 by 40 from the origin, direction (1, 0) and a place of 30, it goes
  // from (30, 0) to (30, 40).
  std::array<VekMathPoint2D, 2> GetEnds(double at) const {
    if (direction.GetY() != 0) return {VekMathPoint2D(box.GetXMin(), at), VekMathPoint2D(box.GetXMax(), at)};
    return {VekMathPoint2D(at, box.GetYMin()), VekMathPoint2D(at, box.GetYMax())};
  }
};

// Draws the two lines of a break. Unless they are kept, it takes them back, and with them a sketch that was
// made for them.
class BreakLines {
 public:
  BreakLines(const VekISketch_var& sketch, bool isNewSketch) : sketch_(sketch), isNewSketch_(isNewSketch) {}
  // Runs on each way out of AddBreak once the object exists. The edition is closed first, also
  // when the lines are kept, and the curves go before the sketch that holds them.
  ~BreakLines() {
    if (sketch_->IsInEdition()) sketch_->CloseEdition();
    if (isKept_) return;
    for (const auto* line : {&first, &second})
      for (const VekISpecObject_var& curve : *line) VekDibProtectedServices::DeleteSpecAndConnection(curve);
    if (isNewSketch_) VekDibProtectedServices::DeleteSpecAndConnection(sketch_);
  }
  // A copy would delete the same curves a second time.
  BreakLines(const BreakLines&) = delete;
  HRESULT Draw(const BreakPlace& place) {
    VekI2DWFFactory_var factory = sketch_;
    if (!factory) return E_FAIL;
    if (!sketch_->IsInEdition()) sketch_->OpenEdition();
    for (auto [line, at] : {std::pair(&first, place.first), {&second, place.second}}) {
      const auto ends = place.GetEnds(at);
      const double start[] = {ends[0].GetX(), ends[0].GetY()}, end[] = {ends[1].GetX(), ends[1].GetY()};
      const VekI2DCurve_var curve = factory->CreateLine(start, end);
      if (!curve || !curve->GetStartPoint() || !curve->GetEndPoint()) return E_FAIL;
      line->Append(curve);
    }
    return S_OK;
  }
  // To be called once the break exists; until then the destructor treats the lines as leftovers of
  // a failed attempt.
  void Keep() { isKept_ = true; }

  // The curves of each line, as CreateBreak expects them. They are filled by Draw and emptied from
  // the model by the destructor unless kept.
  VekListValVekISpecObject_var first, second;

 private:
  VekISketch_var sketch_;
  bool isNewSketch_, isKept_ = false;
};

}  // namespace

// Checks the new break against the box of the unbroken view and against the breaks already there,
// and draws only after that. Both points are in and out: unless the caller says that they are
// unbroken coordinates, they are overwritten with the converted ones.
HRESULT VekEDftGenViewModification::AddBreak(VekMathPoint2D& first, VekMathPoint2D& second, int direction,
                                             bool update, bool unbrokenCoordinates) {
  const VekIHlrView_var feature = GetImpl(0);
  const VekIView_var view = View();
  const VekIGenerSpec_var parameters = view;
  if (!feature) return E_FAIL;
  if (!parameters) return E_NOINTERFACE;
  if (direction != 0 && direction != 1) return E_INVALIDARG;
  TellOperatorsChanged(view);  // also when the break is refused
  if (!unbrokenCoordinates) {
    // The point is copied for the input because the same variable receives the result.
    GetPointInUnbreakView(view, VekMathPoint2D(first), first);
    GetPointInUnbreakView(view, VekMathPoint2D(second), second);
  }
  BreakPlace place{direction ? VekMathVector2D(0, 1) : VekMathVector2D(1, 0), 0, 0, GetUnbrokenBox(view)};
  if (!VekDemand(!place.box.IsEmpty(), "the view shows nothing")) return E_FAIL;
  const VekMathPoint2D origin;
  // The product with a unit vector along an axis picks one coordinate: (30, 12) with direction (1,
  // 0) gives 30.
  place.first = (first - origin) * place.direction;
  place.second = (second - origin) * place.direction;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, feature);
  // The limits are widened by the tolerance, so that a line right on the edge of the box is
  // accepted in spite of rounding. From 0 to 100 with a tolerance of 0.01, they become -0.01 and
  // 100.01.
  const double low = (place.box.GetLow() - origin) * place.direction - tolerance,
               high = (place.box.GetHigh() - origin) * place.direction + tolerance;
  // minmax returns references, here to the members of place, which must therefore outlive start
  // and end and keep their values.
  const auto [start, end] = std::minmax(place.first, place.second);
  if (!VekDemand(end - start >= tolerance, "the break ends where it begins") ||
      !VekDemand(start >= low && end <= high, "a break begins and ends within what the view shows"))
    return E_INVALIDARG;

  // All breaks of a view share a sketch, and the direction in which it becomes shorter.
  const VekIDrwBreakView_var broken = parameters->GetBreakView();
  // The cross product of parallel directions is zero, also when they point opposite ways; (1, 0)
  // against (0, 1) gives 1 and is refused.
  const bool runsElsewhere = broken && std::abs(broken->GetDirection() ^ place.direction) > tolerance;
  if (!VekDemand(!runsElsewhere, "the view is broken in the other direction already")) return E_FAIL;
  BreaksRequest breaks = ReadBreaks(broken);
  // Set here as well because the first break of a view finds no direction to read.
  breaks.direction = place.direction;
  breaks.breaks.push_back({nullptr, {first}, {second}});
  // The new break is judged together with the existing ones. Adding and subtracting the tolerance
  // undoes the widening above, so the true edges of the box count.
  if (!VekDemand(!breaks.LeavesNothing(low + tolerance, high - tolerance, tolerance),
                 "the break leaves nothing of the view"))
    return E_INVALIDARG;
  VekISketch_var sketch = broken ? broken->GetSketchSupport() : VekISketch_var();
  if (!sketch) sketch = NewProfile(view).Release();
  if (!sketch) return E_NOINTERFACE;
  // From here on a failure cleans up after itself: returning without Keep takes back what was
  // drawn.
  BreakLines lines(sketch, !broken);
  HRESULT rc = lines.Draw(place);
  const double along[] = {place.direction.GetX(), place.direction.GetY()};
  if (SUCCEEDED(rc)) rc = parameters->CreateBreak(sketch, along, lines.first, lines.second);
  if (FAILED(rc)) return rc;
  lines.Keep();
  return MarkProfileModified(View(), update);
}

// Removes the whole break view with its breaks, not a single one of them, and the marks that
// belong to it.
HRESULT VekEDftGenViewModification::RemoveBreakView(bool update) {
  const VekIView_var view = View();
  const VekIGenerSpec_var parameters = view;
  const VekIDrwBreakView_var broken = parameters ? parameters->GetBreakView() : VekISpecObject_var();
  if (!VekDemand(broken, "the view has no break")) return E_FAIL;
  const VekListValVekISpecObject_var marks = view->GetCallouts();
  for (int i = marks.Size(); i > 0; --i) {
    VekIDrwCallout_var mark = marks[i];
    const VekISpecObject_var lines = mark ? mark->GetFeature() : VekISpecObject_var();
    // Callouts of other features stay, and so do broken lines with another father.
    if (lines && VekIDrwBrokenLines_var(lines) && lines->GetFather() == VekISpecObject_var(broken))
      VekDibProtectedServices::DeleteSpecAndConnection(marks[i]);
  }
  // The break goes last, because the loop above recognises its marks by comparing their father
  // with it.
  VekDibProtectedServices::DeleteSpecAndConnection(broken);
  TellOperatorsChanged(view);
  return MarkProfileModified(View(), update);
}
