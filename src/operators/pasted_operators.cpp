// Operators that change the view that has them, when they are copied into another one. That takes them in
// where they fit; all others go, and the view is as before.
#include <algorithm>
#include <optional>

#include "interfaces/view_feature.h"
#include "interfaces/view_operators.h"
#include "interfaces/view_request.h"
#include "links/view_links_toolbox.h"
#include "loading/operator_queries.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/sketch/planes.h"
#include "view_feature/view_operators.h"

// It must not be among the view's operators before this is asked: the view would count it as one that it had.
class VekEDrwOperatorCCP : public VekDrwElement {
  VEK_COMPONENT(VekEDrwOperatorCCP, VekDrwElement)
 public:
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override;
};
VEK_EXTENSION(VekEDrwOperatorCCP, VekCodeExtension, "Detail", "QuickDetail", "BrokenLines", "DrwBreakOut",
              "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDrwOperatorCCP, VekIDrwElement)

// The view shows it with its next update.
static void ShowWithNextUpdate(const VekIDftView_var& view) {
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  if (!generative || FAILED(MarkOutOfDate(generative))) return;
  if (const VekIDftGenViewSimplifiedUpdate_var simplified = generative) simplified->Compute();
  VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
}

// ---- Clippings, breakouts, 3D boxes and clippings ----

// Of an operator that has a place in other views.
static std::optional<VekDftGenOperatorList> FindKind(const VekISpecObject_var& viewOperator) {
  const VekIDetail_var detail = viewOperator;
  if (detail && detail->IsClipping() == S_OK)
    return detail->IsQuickDetail() ? VekDftQuickClippedDetailBit : VekDftExactClippedDetailBit;
  if (VekIDftGenBreakOut_var(viewOperator)) return VekDftBreakoutBit;
  if (VekIDftGenOperator_var(viewOperator)) return VekDft3DBoxBit;
  return std::nullopt;
}

static bool LooksAlong(const VekIGenerSpec_var& parameters, const VekMathVector& direction) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekCosineTolerance);
  return std::abs(1 - direction * parameters->GetProjectionPlane().GetNormal()) <= tolerance;
}

// Lines that were made from a picture can only be opened towards the eye.
static bool CanBeOpened(const VekIGenerSpec_var& parameters, VekIDftGenBreakOut& breakout) {
  VekMathVector direction;
  return parameters->GetGenerativeParametersMode() != VekDrwApproximateMode ||
         (SUCCEEDED(breakout.GetDirection(&direction)) && LooksAlong(parameters, direction));
}

// The one that the operator takes the place of; null when that cannot be.
static VekISpecObject_var FindPredecessor(const VekIGenerSpec_var& parameters,
                                          const VekISpecObject_var& viewOperator) {
  if (const VekIDetail_var clipping = viewOperator)
    return LooksAlong(parameters, clipping->GetNormal()) ? parameters->GetDetail() : VekISpecObject_var();
  const VekListValVekISpecObject_var boxes = parameters->Get3DOperators();
  return boxes.Size() && !VekIDftGenBreakOut_var(viewOperator) ? boxes[1] : VekISpecObject_var();
}

// A clipping stands where it stood in its first view, on the sheet: what lies there may be something else.
static void ClipInPlaneOf(const VekIGenerSpec_var& parameters, VekIDetail& clipping) {
  VekSetSketchPlane(clipping.GetSketch(), parameters->GetProjectionPlane());
  if (clipping.IsQuickDetail()) clipping.SetCalloutView(nullptr);
}

static bool TakeIn(const VekISpecObject_var& viewOperator, const VekIView_var& view) {
  const std::optional<VekDftGenOperatorList> kind = FindKind(viewOperator);
  const OperatorFit fit = kind ? FindOperatorFit(view, *kind) : OperatorFit::kNever;
  if (fit == OperatorFit::kNever) return false;
  const VekIGenerSpec_var parameters = view;
  const VekIDftGenBreakOut_var breakout = viewOperator;
  if (breakout && !CanBeOpened(parameters, *breakout)) return false;
  if (fit == OperatorFit::kInPlaceOfOther) {
    const VekISpecObject_var predecessor = FindPredecessor(parameters, viewOperator);
    if (!predecessor) return false;
    VekISpecObject_var(view)->Remove(predecessor, 0);
  }
  if (const VekIDetail_var clipping = viewOperator) ClipInPlaneOf(parameters, *clipping);
  VekFields(view).AddFeature("Operator", viewOperator);
  AnnounceOperator(view, viewOperator);
  return true;
}

// ---- Breaks ----

namespace {

double PlaceAlong(const VekMathDirection2D& direction, const VekMathPoint2D& point) {
  return (point - VekMathPoint2D()) * direction;
}

// Where the lines of a copied break stood.
struct CopiedBreak {
  explicit CopiedBreak(const VekISpecObject_var& lines) {
    if (const VekIDftCopiedBreakLines_var copied = lines)
      for (const VekMathPoint2D& end : copied->GetPoints()) ends.push_back(end);
  }
  bool IsKnown() const { return ends.size() == 4 && ends[0].DistanceTo(ends[1]) > 0; }
  // In which it makes a view shorter.
  VekMathDirection2D GetDirection() const {
    const VekMathVector2D line = ends[1] - ends[0];
    return VekMathVector2D(line.GetY(), -line.GetX());
  }
  std::pair<double, double> GetBand(const VekMathDirection2D& along) const {
    return std::minmax({PlaceAlong(along, ends[0]), PlaceAlong(along, ends[2])});
  }

  std::vector<VekMathPoint2D> ends;  // of the first line, then of the second
};

}  // namespace

// Else its lines would stand beside the view, or nothing would be left of that.
static bool LeavesOutAPart(const CopiedBreak& copied, const VekMathBox2D& box) {
  if (box.IsEmpty()) return true;
  const VekMathDirection2D along = copied.GetDirection();
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  const auto [low, high] = std::minmax({PlaceAlong(along, box.GetLow()), PlaceAlong(along, box.GetHigh()),
                                        PlaceAlong(along, {box.GetXMin(), box.GetYMax()}),
                                        PlaceAlong(along, {box.GetXMax(), box.GetYMin()})});
  const auto [start, end] = copied.GetBand(along);
  const bool meetsView = end > low + tolerance && start < high - tolerance,
             coversView = start <= low + tolerance && end >= high - tolerance;
  return meetsView && !coversView;
}

static bool HasRoomFor(const CopiedBreak& copied, const BreaksRequest& present) {
  const VekMathDirection2D along = present.direction;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance);
  if (std::abs(along ^ copied.GetDirection()) > tolerance) return false;
  const auto [start, end] = copied.GetBand(along);
  return std::none_of(present.breaks.begin(), present.breaks.end(),
                      [&, start = start, end = end](auto& band) {
                        return end >= PlaceAlong(along, band.first.front()) &&
                               start <= PlaceAlong(along, band.second.front());
                      });
}

static VekIDrwBreakView_var MakeBroken(const VekIView_var& view, const VekMathVector2D& direction) {
  const VekISpecObject_var sketch = CreateProfile(view);
  const VekIDrwBreakView_var broken = sketch ? CreateBreakView(view, sketch, direction) : nullptr;
  if (sketch && !broken) VekDibProtectedServices::DeleteSpecAndConnection(sketch);
  return broken;
}

// The curves stayed behind in the first view.
static void DrawAgain(const CopiedBreak& copied, const VekISketch_var& sketch, VekIDrwBrokenLines& lines) {
  const auto draw = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
    const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
    return VekListValVekISpecObject_var{
        VekISpecObject_var(VekI2DWFFactory_var(sketch)->CreateLine(start, end))};
  };
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  lines.SetSketchElements(draw(copied.ends[0], copied.ends[1]), draw(copied.ends[2], copied.ends[3]));
  sketch->CloseEdition();
  sketch->Evaluate();
}

static bool TakeInBreak(const VekIDrwBrokenLines_var& lines, const VekIView_var& view) {
  const CopiedBreak copied(lines);
  const OperatorFit fit = FindOperatorFit(view, VekDftBreakLinesBit);
  if (!copied.IsKnown() || fit == OperatorFit::kNever || fit == OperatorFit::kInPlaceOfOther ||
      !LeavesOutAPart(copied, GetUnbrokenBox(view)))
    return false;
  VekIDrwBreakView_var broken = VekIGenerSpec_var(view)->GetBreakView();
  const bool isNew = !broken;
  if (isNew) broken = MakeBroken(view, copied.GetDirection());
  if (!broken || (!isNew && !HasRoomFor(copied, ReadBreaks(broken)))) return false;
  DrawAgain(copied, broken->GetSketchSupport(), *lines);
  broken->AddBreakLines(lines);
  const VekIDftGenViewOperatorsEvents_var events = isNew ? view : VekIView_var();
  if (events) events->NotifyOperatorsChanged();
  return true;
}

// ---- All of them ----

HRESULT VekEDrwOperatorCCP::UpdateAfterPaste(const VekBaseUnknown_var& target) {
  const VekISpecObject_var viewOperator = GetImpl(0);
  const VekIView_var view = target;
  const VekIDrwBrokenLines_var lines = viewOperator;
  const bool isTakenIn = view && (lines ? TakeInBreak(lines, view) : TakeIn(viewOperator, view));
  if (!isTakenIn) return VekDibProtectedServices::DeleteSpecAndConnection(viewOperator);
  ShowWithNextUpdate(view);
  return S_OK;
}
