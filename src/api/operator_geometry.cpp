/*
 * Turns the operators of a generative view, such as sections, boxes, breakouts, details and
 * breaks, into points, planes and vectors in space. The OperatorGeometry methods start from the
 * view they hold, get its parameters or generation spec, and pick out the operator asked for.
 * Profiles drawn in two dimensions are then placed in space through the plane of their sketch.
 * S_FALSE tells that the view lacks what was asked for, so callers must test for S_OK and not just
 * for success. Indices count from 1, as the library's lists do.
 */
#include "api/operator_geometry.h"

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/sketch/planes.h"

// Compared directly with the type that Get3DBoxMode delivers, so these numbers must not be changed
// on their own.
enum BoxType { kBox = 0, kSlab = 1, kBackPlane = 2 };

// A null profile gives an empty list, which spares callers a test of their own.
static VekListValVekI2DWFGeometry_var ListElements(const VekISketch_var& profile, const char* type) {
  VekListValVekI2DWFGeometry_var elements;
  if (profile) profile->GetComponents(type, elements);
  return elements;
}

// ---- Sections ----

HRESULT OperatorGeometry::GetSectionProfile(VekMathPoint** points, int* count, VekMathVector* direction,
                                            bool* aligned, bool* sectionCut) const {
  if (!view || !points || !count) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  // The empty handle stands in for absent parameters, so one test below covers both a view without
  // parameters and one without a section.
  VekISection_var section = parameters ? parameters->GetSection() : VekISpecObject_var();
  if (!section) return S_FALSE;
  // Starts as drawn, so aligned becomes true only if the section reports some other unfolding.
  int unfolding = VekSectionAsDrawn;
  *points = nullptr;
  section->GetProfile3D(*count, *points, &unfolding, direction);
  if (aligned) *aligned = unfolding != VekSectionAsDrawn;
  if (sectionCut) *sectionCut = section->GetType() == VekSectionFacesOnly;
  return S_OK;
}

HRESULT GetProfileLinePlane(VekBaseUnknown* object, VekMathPlane* plane, bool* cut) {
  if (!object || !plane) return E_INVALIDARG;
  VekIDrawItem_var item = object;
  if (!item) return E_FAIL;
  VekISpecObject_var drawnBy;
  // Starts as cut, and becomes false only when the item says so.
  int isCut = 1;
  if (FAILED(item->GetSectionDataCut(drawnBy.Receive(), isCut))) return S_FALSE;
  if (cut) *cut = isCut != 0;
  // The same drawn line is used in two roles: as a sketch element it leads to its sketch, as a
  // curve it gives its end points.
  VekISketchElement_var element = drawnBy;
  VekI2DCurve_var line = drawnBy;
  VekISketch_var sketch;
  double start[2], end[2];
  if (!element || !line || FAILED(element->GetSketch(VekISketch::ClassId(), sketch.ReceiveAny())) ||
      FAILED(line->GetEndPoints(start, end)))
    return E_FAIL;
  const std::optional<VekMathPlane> drawnIn = VekGetSketchPlane(sketch);
  if (!drawnIn) return E_FAIL;
  // The end points are in sketch coordinates. For a line from (2, 1) to (12, 6) the first
  // direction is 10 * first + 5 * second in space. With the sketch normal as the other direction,
  // the plane stands upright on the sketch, parallel to the line.
  const VekMathVector &first = drawnIn->GetFirstDirection(), &second = drawnIn->GetSecondDirection();
  *plane = {drawnIn->GetOrigin(), first * (end[0] - start[0]) + second * (end[1] - start[1]),
            drawnIn->GetNormal()};
  return S_OK;
}

// ---- 3D box ----

static bool HasBoxOfType(const VekIDftGenerSpec_var& spec, BoxType wanted) {
  int type = 0, mode = 0;
  // The success test cannot be left out: type starts at 0, which equals kBox, so a failed call
  // would pass for a box.
  return SUCCEEDED(spec->Get3DBoxMode(&type, &mode)) && type == wanted;
}

HRESULT OperatorGeometry::GetClippingBoxCorners(VekMathPoint* corner, VekMathPoint* alongI,
                                                VekMathPoint* alongJ, VekMathPoint* alongK) const {
  if (!view) return E_INVALIDARG;
  const auto spec = VekGetGenerated<VekIDftGenerSpec>(VekIDftView_var(view));
  if (!spec) return E_FAIL;
  return HasBoxOfType(spec, kBox) ? spec->Get3DBoxCorners(corner, alongI, alongJ, alongK) : S_FALSE;
}
HRESULT OperatorGeometry::GetClippingSlabPlanes(VekMathPlane* first, VekMathPlane* second) const {
  if (!view || !first || !second) return E_INVALIDARG;
  const auto spec = VekGetGenerated<VekIDftGenerSpec>(VekIDftView_var(view));
  if (!spec) return E_FAIL;
  // All four are points, not vectors. The directions come from subtracting corner, while alongK
  // serves directly as the origin of the second plane. With corner (0, 0, 0) and alongK (0, 0,
  // 50), the two planes are parallel and lie 50 apart.
  VekMathPoint corner, alongI, alongJ, alongK;
  if (!HasBoxOfType(spec, kSlab) || FAILED(spec->Get3DBoxCorners(&corner, &alongI, &alongJ, &alongK)))
    return S_FALSE;
  *first = {corner, alongI - corner, alongJ - corner};
  *second = {alongK, alongI - corner, alongJ - corner};
  return S_OK;
}
HRESULT OperatorGeometry::GetClippingPlane(VekMathPlane* plane) const {
  if (!view || !plane) return E_INVALIDARG;
  const auto spec = VekGetGenerated<VekIDftGenerSpec>(VekIDftView_var(view));
  if (!spec) return E_FAIL;
  if (!HasBoxOfType(spec, kBackPlane)) return S_FALSE;
  const VekIGenerSpec::Features operators = VekIGenerSpec_var(view)->Get3DOperators();
  // The first 3D operator is taken as the box; an empty list gives a null handle and so E_FAIL.
  VekIDftGenBox3D_var box = operators.Size() ? operators[1] : VekISpecObject_var();
  return box ? box->GetPlane(*plane) : E_FAIL;
}

// ---- Profiles drawn in the view ----

// Null when its lines bound nothing. Its origin need not be that of its view.
static VekMathPoint* PlaceCorners(const VekISketch_var& profile, int* count) {
  constexpr int kFewest = 3;
  const VekListValVekI2DWFGeometry_var lines = ListElements(profile, "VekI2DLine");
  // Fewer than three lines cannot enclose an area. *count is not written in that case.
  if (lines.Size() < kFewest) return nullptr;
  // A sketch that yields no plane falls back on the default one.
  const VekMathPlane plane = VekGetSketchPlane(profile).value_or(VekMathPlane());
  *count = lines.Size();
  auto* points = new VekMathPoint[lines.Size()];
  // The list counts from 1 and the array from 0, so lines[1] fills points[0]. Only the start of
  // each line is taken, because in a closed outline its end is the start of the next: four lines
  // give four corners. A line that cannot be read keeps a default point, so the count still
  // matches the number of lines.
  for (int i = 1; i <= lines.Size(); ++i) {
    double start[2], end[2];
    IDMCurve2D_var line = lines[i];
    if (line && SUCCEEDED(line->GetEndPoints(start, end))) points[i - 1] = plane.Eval(start[0], start[1]);
  }
  return points;
}

HRESULT OperatorGeometry::GetBreakoutProfile(int index, VekMathPoint** points, int* count,
                                             VekMathPlane* first, VekMathPlane* second) const {
  if (!view || !points || !count) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  const VekIGenerSpec::Features breakouts =
      parameters ? parameters->GetBreakouts() : VekIGenerSpec::Features();
  // Comes before the index test, so asking for breakout 1 of a view that has none gives S_FALSE
  // and not an error.
  if (!breakouts.Size()) return S_FALSE;
  if (index < 1 || index > breakouts.Size()) return E_INVALIDARG;
  VekIDftGenBreakOut_var breakout = breakouts[index];
  VekISketch_var profile;
  if (FAILED(breakout->GetSketchSupport(profile.Receive()))) return E_FAIL;
  VekMathPoint* corners = PlaceCorners(profile, count);
  if (!corners) return E_FAIL;
  *points = corners;
  // The corners already belong to the caller at this point, even if the planes then fail, and have
  // to be released either way.
  return breakout->GetPlanes(first, second);
}

// S_OK promises a profile that is not null. The flags are optional and are written as soon as a
// detail exists, so they can be set although the result is S_FALSE for want of a sketch.
static HRESULT FindDetail(const VekIView_var& view, VekISketch_var& profile, bool* clipping, bool* quick) {
  if (!view) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  VekIDetail_var detail = parameters ? parameters->GetDetail() : VekISpecObject_var();
  if (!detail) return S_FALSE;
  // IsClipping answers with an HRESULT, where S_FALSE is a success too, hence the comparison with
  // S_OK.
  if (clipping) *clipping = detail->IsClipping() == S_OK;
  if (quick) *quick = detail->IsQuickDetail() != 0;
  profile = detail->GetSketch();
  return profile ? S_OK : S_FALSE;
}
HRESULT OperatorGeometry::GetDetailPolygon(VekMathPoint** points, int* count, bool* clipping,
                                           bool* quick) const {
  if (!points || !count) return E_INVALIDARG;
  VekISketch_var profile;
  // Not FAILED(rc): S_FALSE must also stop here, since profile may be null then.
  if (HRESULT rc = FindDetail(view, profile, clipping, quick); rc != S_OK) return rc;
  VekMathPoint* corners = PlaceCorners(profile, count);
  if (corners) *points = corners;
  // A detail drawn as a circle has no lines, so it ends here with S_FALSE; GetDetailCircle is the
  // one to ask.
  return corners ? S_OK : S_FALSE;
}
HRESULT OperatorGeometry::GetDetailCircle(VekMathPoint* center, double* radius, bool* clipping,
                                          bool* quick) const {
  if (!center || !radius) return E_INVALIDARG;
  VekISketch_var profile;
  if (HRESULT rc = FindDetail(view, profile, clipping, quick); rc != S_OK) return rc;
  const VekListValVekI2DWFGeometry_var circles = ListElements(profile, "VekI2DCircle");
  // Only the first circle of the profile counts.
  VekI2DCircle_var circle = circles.Size() ? circles[1] : VekI2DWFGeometry_var();
  double middle[2] = {};
  if (!circle) return S_FALSE;
  // The radius goes straight to the caller, while the center is still in sketch coordinates and is
  // placed in space next.
  circle->GetCenterAndRadius(middle, radius);
  *center = VekGetSketchPlane(profile).value_or(VekMathPlane()).Eval(middle[0], middle[1]);
  return S_OK;
}

// ---- Breaks ----

HRESULT OperatorGeometry::GetBreakPlanes(int index, VekMathPlane* first, VekMathPlane* second,
                                         VekMathVector* firstShift, VekMathVector* secondShift) const {
  if (!view || !first || !second || !firstShift || !secondShift) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  VekMathVector2D direction;
  VekIGenerSpec::Features firstLines, secondLines;
  VekRawColldouble firstMoves, secondMoves;
  if (!parameters ||
      FAILED(parameters->GetBreakDefinitions(&direction, firstLines, secondLines, firstMoves, secondMoves)))
    return S_FALSE;
  // Lines are paired by index, so lists of different length cannot be matched.
  if (firstLines.Size() != secondLines.Size()) return E_FAIL;
  // The moves are checked too, as they are read with the same index further down.
  if (index < 1 || index > firstLines.Size() || index > firstMoves.Size() || index > secondMoves.Size())
    return E_INVALIDARG;
  const VekDftGenCoordConvertor convertor(view);
  VekMathVector inSpace;
  convertor.ViewToSpace(direction, inSpace);
  // Both shifts run along this one direction and differ only in their factor; a negative move
  // reverses the vector.
  const VekMathDirection along = inSpace;
  *firstShift = along * firstMoves[index];
  *secondShift = along * secondMoves[index];
  // Puts a plane through the start of a break line. False means the line could not be read or
  // placed, and the plane is then untouched.
  auto place = [&](const VekISpecObject_var& line, VekMathPlane& plane) {
    IDMCurve2D_var curve = line;
    double start[2], end[2];
    VekMathPoint origin;
    if (!curve || FAILED(curve->GetEndPoints(start, end)) ||
        FAILED(convertor.ViewToSpace(VekMathPoint2D(start[0], start[1]), origin)))
      return false;
    const VekMathDirection across = VekIGenerSpec_var(view)->GetProjectionPlane().GetNormal();
    // The order of the cross product sets the side the normal points to. With along (1, 0, 0) and
    // across (0, 0, 1), along ^ across is (0, -1, 0), and across ^ (0, -1, 0) gives (1, 0, 0)
    // again.
    plane = {origin, across, along ^ across};  // its normal is the direction of the break
    return true;
  };
  // The second line is not tried when the first fails. On E_FAIL the shifts, and perhaps the first
  // plane, have already been written.
  return place(firstLines[index], *first) && place(secondLines[index], *second) ? S_OK : E_FAIL;
}
