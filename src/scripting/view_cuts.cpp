// Scripts break views, open them, and clip them.
#include "interfaces/view_creation.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/feature.h"
#include "platform/runtime/errors.h"
#include "scripting/generative_view_behavior.h"
#include "scripting/script_profiles.h"
#include "startup/drafting_settings.h"

// ---- Breaks ----

// Along X or Y, and nothing between.
static std::optional<VekMathVector2D> ReadBreakDirection(double dx, double dy, double tolerance) {
  const bool runsAlongX = std::abs(dx) > tolerance, runsAlongY = std::abs(dy) >= tolerance;
  if (!AreFinite({dx, dy}) ||
      !VekDemand(runsAlongX != runsAlongY, "one of dx and dy must be 0, and the other one not"))
    return std::nullopt;
  return runsAlongX ? VekMathVector2D(1, 0) : VekMathVector2D(0, 1);
}

// Lines may stand beside what the view shows, as long as one of their points does not: it is left out up to
// its end.
static bool FitLines(const VekMathBox2D& shown, const VekMathVector2D& direction,
                     const std::vector<double>& numbers, VekMathPoint2D& first, VekMathPoint2D& second) {
  const VekMathPoint2D origin;
  const double low = (shown.GetLow() - origin) * direction, high = (shown.GetHigh() - origin) * direction;
  auto position = [&](int i) { return (VekMathPoint2D(numbers[i], numbers[i + 1]) - origin) * direction; };
  bool isAnyWithin = false;
  for (int i = 0; i < 8; i += 2) isAnyWithin |= position(i) >= low && position(i) <= high;
  first = origin + direction * std::clamp(position(0), low, high);
  second = origin + direction * std::clamp(position(4), low, high);
  return isAnyWithin;
}

HRESULT VekGenerativeViewBehavior::AddBreak(SAFEARRAY* lines, double dx, double dy) {
  const VekIView_var view = this;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  const auto direction = ReadBreakDirection(dx, dy, tolerance);
  if (!direction) return E_INVALIDARG;
  const VekIGenerSpec_var parameters = Parameters();
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this));
  if (!parameters || !modification || !VekDemand(!parameters->GetBreakView(), "the view has a break already"))
    return E_FAIL;
  const auto numbers = ReadNumbers(lines, "lines", 8);
  if (!numbers) return E_INVALIDARG;
  VekMathPoint2D first((*numbers)[0], (*numbers)[1]), second((*numbers)[4], (*numbers)[5]);
  const VekMathPoint2D end((*numbers)[2], (*numbers)[3]);
  if (!VekDemand(std::abs((end - first) ^ *direction) > tolerance, "the first line must run across dx, dy"))
    return E_INVALIDARG;
  const std::unique_ptr<VekDraftingBox2D> shown(parameters->GetBox2D());
  const bool isBeside = shown && !shown->IsEmpty() && !FitLines(*shown, *direction, *numbers, first, second);
  if (!VekDemand(!isBeside, "both lines stand beside what the view shows")) return E_INVALIDARG;

  const bool isVertical = direction->GetY() != 0;
  if (HRESULT rc = modification->AddBreak(first, second, isVertical, false, true); FAILED(rc)) return rc;
  for (const VekISpecObject_var& dimension : view->GetDimensions()) dimension->SetUpToDate(false);
  ForceUpdate();
  return S_OK;
}

// ---- Breakouts ----

HRESULT VekGenerativeViewBehavior::CopyBreakoutsTo(View* given) {
  const VekIView_var target = given;
  const VekIGenerSpec_var parameters = Parameters(),
                          ofTarget = target ? target->GetGenerSpec() : VekIGenerSpec_var();
  if (!VekAssert(given) || !VekAssert(parameters)) return E_UNEXPECTED;
  if (!parameters->GetBreakouts().Size()) return S_OK;
  if (!VekAssert(ofTarget)) return E_UNEXPECTED;
  int locked = 0;
  VekDfuDSVToolbox::GetLockStatus(target, locked, 0);
  if (!VekDemand(!ofTarget->GetBreakView() && !locked, "the other view is broken, or locked")) return E_FAIL;
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this));
  if (!modification) return E_UNEXPECTED;
  if (HRESULT rc = modification->CopyBreakoutsTo(target, false); FAILED(rc)) return rc;
  const VekIAGenerativeViewBehavior_var behavior = target;
  if (behavior && !ReadDraftingSetting("VekDrwPreventAutoUpdate", 0)) behavior->ForceUpdate();
  return S_OK;
}

HRESULT VekGenerativeViewBehavior::DefineBreakoutFromProfile(SAFEARRAY* array, SAFEARRAY* depthArray,
                                                             SAFEARRAY* frontArray) {
  const VekIView_var view = this;
  const auto modification = VekGetGenerated<VekIDftIternalGenViewModification>(VekIDftView_var(this));
  const auto points = ReadOutline(array);
  const auto depth = ReadPlane(depthArray, "depth"), front = ReadPlane(frontArray, "front");
  if (!modification || !points || points->Size() < 3 || !depth || !front) return E_FAIL;
  if (!LiesAcrossSight(*depth, view) || !LiesAcrossSight(*front, view)) return E_FAIL;
  NewProfile profile(view);
  if (FAILED(profile.DrawLines(*points, true)) || FAILED(profile.Check(VekClosedProfile))) return E_FAIL;
  VekMathVector towardsFront = depth->GetNormal();
  if (towardsFront * (front->GetOrigin() - depth->GetOrigin()) < 0) towardsFront = -towardsFront;
  return SUCCEEDED(modification->AddBreakoutFromSketch(profile, towardsFront, *depth, *front, false))
             ? S_OK
             : E_FAIL;
}

// ---- Clippings ----

HRESULT VekGenerativeViewBehavior::ClipByCircle(double x, double y, double radius) {
  if (!AreFinite({x, y, radius}) || !IsRadius(radius)) return E_INVALIDARG;
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this));
  if (!modification) return E_FAIL;
  return SUCCEEDED(modification->ClipByCircle(VekDrwExactDetail, {x, y}, std::abs(radius), false)) ? S_OK
                                                                                                   : E_FAIL;
}

static HRESULT Clip(const VekIDftGenViewModification_var& view, VekDrwDetailKind kind, SAFEARRAY* array) {
  const auto points = ReadOutline(array);
  return view && points && SUCCEEDED(view->ClipByPolygon(kind, *points, false)) ? S_OK : E_FAIL;
}
HRESULT VekGenerativeViewBehavior::ClipByPolygonAlternate(SAFEARRAY* points) {
  return Clip(VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this)), VekDrwQuickDetail, points);
}
HRESULT VekGenerativeViewBehavior::ClipByPolygon(SAFEARRAY* points) {
  return Clip(VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this)), VekDrwExactDetail, points);
}
