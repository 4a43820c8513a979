/*
 * Changes a generative view for scripts: breaks, details, breakouts, 3D box, projection plane,
 * properties and updates. Each method goes through Ask, which fetches the platform interface of
 * the view and runs a lambda on it, and the lambda checks the script's arrays and numbers before
 * it calls the platform. Most lengths are measured against tolerances of the view itself.
 * Arguments that can't be read give E_INVALIDARG, while an unfit outline gives E_FAIL.
 */
#include "scripting/gen_view.h"

#include "platform/drafting/generation_context.h"
#include "platform/drafting/tolerances.h"
#include "scripting/script_profiles.h"

// The extension sits on every view, also on one that is not generative. There Ask finds no
// interface and fails.
VEK_EXTENSION(VekDrwGenViewExt, VekDataExtension, "View")
VEK_ANSWERS(VekDrwGenViewExt, VekIADrawingGenView)

using Modification = VekIDftGenViewModification;

static double GetLengthTolerance(VekBaseUnknown* view) {
  // The tolerance depends on the view, so it is asked for at each call and not kept.
  return VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
}

// ---- Breaks and details ----

HRESULT VekDrwGenViewExt::MakeBreak(SAFEARRAY* array, double direction, double unused) {
  return Ask<Modification>(1, [&](Modification& view) {
    constexpr double kVertical = 1;
    // Eight numbers are four points, of which only the first (0 and 1) and the last (6 and 7) are
    // used. Numbers 2 to 5 must be there but have no effect.
    const auto numbers = ReadNumbers(array, "points", 8);
    if (!numbers || !AreFinite({direction, unused})) return E_INVALIDARG;
    const VekMathPoint2D first((*numbers)[0], (*numbers)[1]), last((*numbers)[6], (*numbers)[7]);
    if (!VekDemand(first.DistanceTo(last) >= GetLengthTolerance(&view), "the first point is the last one"))
      return E_INVALIDARG;
    // Only exactly 1 means vertical. Any other finite direction, such as 0 or 2, counts as not
    // vertical.
    return view.AddBreak(first, last, direction == kVertical, true, true);
  });
}

// A detail shows what the model is there, a quick one cuts the lines that are drawn.
static int GetDetailKind(VARIANT_BOOL computesAnew) {
  // Any value but 0 counts as true, so VARIANT_TRUE, which is -1, gives 0 and VARIANT_FALSE gives
  // 1.
  return computesAnew ? 0 : 1;
}

HRESULT VekDrwGenViewExt::SetCircularDetailProfile(double x, double y, double radius,
                                                   VARIANT_BOOL computesAnew) {
  return Ask<Modification>(2, [&](Modification& view) {
    // Has its own tolerance for radii, apart from the one for lengths. The radius must be larger,
    // not equal.
    const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekRadiusTolerance, &view);
    if (!AreFinite({x, y, radius}) || !VekDemand(radius > smallest, "the radius is too small"))
      return E_INVALIDARG;
    return view.ClipByCircle(GetDetailKind(computesAnew), {x, y}, radius, true);
  });
}

HRESULT VekDrwGenViewExt::SetPolygonalDetailProfile(SAFEARRAY* array, VARIANT_BOOL computesAnew) {
  return Ask<Modification>(3, [&](Modification& view) {
    const auto points = ReadPoints(array);
    if (!points) return E_INVALIDARG;
    return IsOutline(*points) ? view.ClipByPolygon(GetDetailKind(computesAnew), *points, true) : E_FAIL;
  });
}

HRESULT VekDrwGenViewExt::RemoveBreakView() {
  // Operation numbers follow the interface and not this file, so 9 and 10 stand before 4.
  return Ask<Modification>(9, [](Modification& view) { return view.RemoveBreakView(true); });
}
HRESULT VekDrwGenViewExt::RemoveDetail() {
  return Ask<Modification>(10, [](Modification& view) { return view.RemoveClipping(true); });
}

// ---- Breakouts and 3D box ----

HRESULT VekDrwGenViewExt::SetProfileInPlane(SAFEARRAY* array, SAFEARRAY* planeArray) {
  return Ask<Modification>(4, [&](Modification& view) {
    // The array is read twice: as nine numbers, to compare the directions with the tolerance, and
    // then as a plane.
    const auto numbers = ReadNumbers(planeArray, "plane", 9);
    if (!numbers || !GetDirections(*numbers).AreLongerThan(GetLengthTolerance(&view))) return E_INVALIDARG;
    const auto depth = ReadPlane(planeArray, "plane");
    const auto points = ReadPoints(array);
    // The plane must also fit the sight of this view, so a plane that is good in one view can be
    // refused in another.
    if (!depth || !points || !LiesAcrossSight(*depth, this)) return E_INVALIDARG;
    if (!IsOutline(*points)) return E_FAIL;
    return view.AddBreakoutFromPolygon(*points, *depth, true);
  });
}

HRESULT VekDrwGenViewExt::SetBox3D(SAFEARRAY* array) {
  return Ask<Modification>(5, [&](Modification& view) {
    const auto numbers = ReadNumbers(array, "corners", 12);
    if (!numbers) return E_INVALIDARG;
    // Takes three numbers from i on: point(6) reads 6, 7 and 8. Twelve numbers thus hold the
    // points at 0, 3, 6 and 9.
    auto point = [&](int i) { return VekMathPoint((*numbers)[i], (*numbers)[i + 1], (*numbers)[i + 2]); };
    const VekMathPoint corner = point(0), alongI = point(3), alongJ = point(6), origin;
    const double tolerance = GetLengthTolerance(&view);
    // Compares all three pairs of the first three points, since two of them at one place span no
    // box.
    const bool areApart = corner.DistanceTo(alongI) >= tolerance && alongJ.DistanceTo(alongI) >= tolerance &&
                          alongJ.DistanceTo(corner) >= tolerance;
    if (!VekDemand(areApart, "two corners are the same")) return E_INVALIDARG;
    // SetBox3D wants vectors after the corner. Subtracting `origin` turns each point into one.
    return view.SetBox3D(corner, alongI - origin, alongJ - origin, point(9) - origin, true);
  });
}

HRESULT VekDrwGenViewExt::RemoveBreakout() {
  return Ask<Modification>(11, [](Modification& view) { return view.RemoveBreakouts(true); });
}

bool VekDrwGenViewExt::IsOther(const VekIDftView_var& view) {
  // Uses the view without a null test, so callers test it before, in the same condition.
  return VekDemand(!view->IsEqual(GetImpl(0)), "the other view is the same one");
}
HRESULT VekDrwGenViewExt::CopyBreakoutsTo(VekIADrawingView* other) {
  return Ask<Modification>(6, [&](Modification& view) {
    const VekIView_var target = other;
    if (!target || !IsOther(target)) return E_INVALIDARG;
    return view.CopyBreakoutsTo(target, true);
  });
}
HRESULT VekDrwGenViewExt::CopyBox3DTo(VekIADrawingView* other) {
  return Ask<Modification>(7, [&](Modification& view) {
    const VekIDftView_var target = other;
    if (!target || !IsOther(target)) return E_INVALIDARG;
    if (FAILED(view.CopyBox3DTo(target, true))) return E_FAIL;
    // The copy changes the other view, so that one is updated and not this one. If it has no
    // update interface the result is E_FAIL, though the box is already copied.
    const auto update = VekGetGenerated<VekIDftGenViewUpdate>(target);
    return update ? update->RunUpdate(1) : E_FAIL;
  });
}

// ---- Plane and properties ----

HRESULT VekDrwGenViewExt::SetProjectionPlane(SAFEARRAY* array) {
  return Ask<Modification>(8, [&](Modification& view) {
    const auto numbers = ReadNumbers(array, "directions", 6);
    if (!numbers) return E_INVALIDARG;
    const ScriptDirections directions = GetDirections(*numbers);
    const auto plane = directions.GetPlane();
    // The directions must make a plane and also be longer than the tolerance, which is stricter
    // than the zero used for new views.
    if (!plane || !directions.AreLongerThan(GetLengthTolerance(&view))) return E_INVALIDARG;
    return view.ChangeProjectionPlane(*plane, true, false);
  });
}

HRESULT VekDrwGenViewExt::GetGenerationProperties(VekIADrawingGenViewProperties** out) {
  return Ask<VekIDftGenerSpec>(12, [&](VekIDftGenerSpec& view) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // The script gets a new object that the view has filled. To change the view, it must hand the
    // object back through ApplyGenerationProperties.
    const VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
    if (FAILED(view.GetGenerationProperties(properties))) return E_FAIL;
    return VekIADrawingGenViewProperties_var(properties).GiveTo(out);
  });
}

HRESULT VekDrwGenViewExt::ApplyGenerationProperties(VekIADrawingGenViewProperties* given) {
  return Ask<Modification>(13, [&](Modification& view) {
    if (!given) return E_INVALIDARG;
    // The platform needs its own class, not the script interface, so another implementation of
    // that interface ends in E_FAIL.
    auto* properties = VekSysDynamicCast<VekDftGenViewProperties>(given->GetImpl(0));
    return properties ? view.SetGenerationProperties(properties, true) : E_FAIL;
  });
}

// ---- Updates ----

HRESULT VekDrwGenViewExt::RunUpdate() {
  return Ask<VekIDftGenViewUpdate>(14, [](VekIDftGenViewUpdate& view) { return view.RunUpdate(1); });
}
HRESULT VekDrwGenViewExt::UpdateView() {
  return Ask<VekIDftGenViewUpdate>(15, [](VekIDftGenViewUpdate& view) { return view.UpdateView(1); });
}
