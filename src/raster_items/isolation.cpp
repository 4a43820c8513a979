/*
 * Turns the primitives of a generated raster result into independent 2D elements with the same
 * look. CopyPrimitives does the work for both entries: it picks a maker by the primitive's type,
 * then copies colour, line or symbol style and visibility. CopyVisPropertiesForHRVStabilizer stops
 * there and leaves the result alone. Isolate creates the elements in the view itself, records
 * every raster item it can make so that an update does not draw it again, and removes the result
 * last, because the steps before still read from it.
 */
#include "raster_items/isolation.h"

#include <cmath>

#include "early_items/isolation.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"
#include "raster_items/raster_item.h"

class VekHRVStabExtIsolate : public VekIIsolate {
  VEK_COMPONENT(VekHRVStabExtIsolate)
 public:
  HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) override;
};
VEK_EXTENSION(VekHRVStabExtIsolate, VekDirectExtension, "VekEarlyHRVStabilizer")
VEK_ANSWERS(VekHRVStabExtIsolate, VekIIsolate)

namespace {

using Elements = VekListValVekBaseUnknown_var;

Elements MakeLines(VekI2DWFFactory& factory, const Vek2DLineGP& line) {
  const float* xy = nullptr;
  int count = 0;
  line.GetPoints(xy, count);
  // The factory takes doubles, the primitive holds floats, two for each point.
  std::vector<double> points(xy, xy + 2 * count);
  if (line.GetLineKind() != Vek2DLineGP::kSegments)
    return {factory.CreateCurve(count, points.data(), line.GetLineKind() == Vek2DLineGP::kClosed)};
  Elements lines;
  for (int i = 0; i + 1 < count; i += 2) lines.Append(factory.CreateLine(&points[2 * i], &points[2 * i + 2]));
  return lines;
}

VekBaseUnknown_var MakeArc(VekI2DWFFactory& factory, const Vek2DArcCircleGP& arc, VekBaseUnknown* view) {
  float center[2];
  arc.GetCenter(center);
  const double middle[] = {center[0], center[1]}, turn = 2 * VekPI;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance, view);
  // An end that misses the full turn by less than the tolerance is set to it exactly, so that a
  // full circle closes. With a tolerance of 0.001, an end at 6.2831 becomes 2 pi, while 6.2 stays
  // as it is.
  const double end = std::abs(arc.GetEndAngle() - turn) < tolerance ? turn : arc.GetEndAngle();
  return factory.CreateCircle(middle, arc.GetRadius(), arc.GetStartAngle(), end);
}

VekBaseUnknown_var MakeArc(VekI2DWFFactory& factory, const Vek2DArcEllipseGP& arc) {
  float center[2];
  arc.GetCenter(center);
  const double middle[] = {center[0], center[1]};
  // The factory wants the axis as a direction: an angle of 0 becomes (1, 0).
  const double axis[] = {std::cos(arc.GetAxisAngle()), std::sin(arc.GetAxisAngle())};
  return factory.CreateEllipse(middle, axis, std::max(arc.GetFirstRadius(), arc.GetSecondRadius()),
                               std::min(arc.GetFirstRadius(), arc.GetSecondRadius()), arc.GetStartAngle(),
                               arc.GetEndAngle());
}

Elements MakePoints(VekI2DWFFactory& factory, const Vek2DMarkerGP& marker) {
  const float* xy = nullptr;
  int count = 0;
  marker.GetPoints(xy, count);
  Elements points;
  // One marker may hold several points and then becomes as many elements, which all get the look
  // of that marker.
  for (int i = 0; i < count; ++i) points.Append(factory.CreatePoint(xy[2 * i], xy[2 * i + 1]));
  return points;
}

Elements MakeElements(VekI2DWFFactory& factory, VekGraphicPrimitive* primitive, VekBaseUnknown* view) {
  if (auto* marker = dynamic_cast<Vek2DMarkerGP*>(primitive)) return MakePoints(factory, *marker);
  if (auto* line = dynamic_cast<Vek2DLineGP*>(primitive)) return MakeLines(factory, *line);
  if (auto* circle = dynamic_cast<Vek2DArcCircleGP*>(primitive)) return {MakeArc(factory, *circle, view)};
  if (auto* ellipse = dynamic_cast<Vek2DArcEllipseGP*>(primitive)) return {MakeArc(factory, *ellipse)};
  // Other kinds of primitives, and a null one, become nothing. Callers must expect an empty list.
  return {};
}

void GiveLook(VekBaseUnknown* element, VekGraphicPrimitive* primitive,
              const VekGraphicAttributeSet& attributes) {
  const VekIVisProperties_var look = element;
  auto* marker = dynamic_cast<Vek2DMarkerGP*>(primitive);
  // Two sets, because they go to different places: colour and style to the points or lines of the
  // element, visibility to the element as a whole.
  VekVisPropertiesValues own, show;
  unsigned red = 0, green = 0, blue = 0;
  attributes.GetColor(red, green, blue);
  own.SetColor(red, green, blue);
  if (marker) {
    own.SetSymbolType(marker->GetSymbolType());
  } else {
    own.SetLineType(attributes.GetLineType());
    own.SetWidth(attributes.GetThickness());
  }
  show.SetShowAttr(attributes.IsHidden() ? VekHidden : VekShown);
  for (auto [geometry, values] :
       {std::pair(marker ? VekGeomPoints : VekGeomLines, &own), std::pair(VekGeomObject, &show)}) {
    // An element without visual properties, or without this type of geometry, is passed over; the
    // other set may still apply.
    if (!look || FAILED(look->IsGeomTypeDefined(geometry))) continue;
    look->SetPropertiesAtt(*values, VekPropertyAll, geometry);
    // Sent after the values are set, so whoever reacts finds them on the element.
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(element, geometry, VekPropertyAll, *values);
  }
}

}  // namespace

// ---- The whole ----

// What one primitive became, for each of them.
static std::vector<Elements> CopyPrimitives(VekIDftHRVStabilizer& result, VekI2DWFFactory& factory,
                                            const VekIView_var& view) {
  int count = 0;
  if (FAILED(result.GetNbPrimitives(&count))) return {};
  // One entry for each primitive, in order, so an entry stays empty where nothing was made.
  std::vector<Elements> copies(count);
  for (int i = 0; i < count; ++i) {
    VekGraphicPrimitive* primitive = result.GetPrimitive(i);
    VekGraphicAttributeSet attributes;
    result.GetPrimitiveAttributes(i, &attributes);
    for (const VekBaseUnknown_var& element : MakeElements(factory, primitive, view)) {
      // A factory call may have given null; such an element gets no look and does not reach the
      // caller.
      if (!element) continue;
      GiveLook(element, primitive, attributes);
      copies[i].Append(element);
    }
  }
  return copies;
}

Elements CopyVisPropertiesForHRVStabilizer(const VekBaseUnknown_var& stabilizer,
                                           const VekBaseUnknown_var& target, const VekIView_var& view) {
  const VekIDftHRVStabilizer_var result = stabilizer;
  const VekI2DWFFactory_var factory = target;
  Elements elements;
  // All three are needed, the view for the angle tolerance of arcs. If one is missing, the list
  // comes back empty.
  if (result && factory && view)
    for (const Elements& copies : CopyPrimitives(*result, *factory, view)) elements.VekList1::Append(copies);
  return elements;
}

HRESULT VekHRVStabExtIsolate::Isolate(VekListValVekBaseUnknown_var* created) {
  const VekISpecObject_var result = GetImpl(0);
  const VekISpecObject_var feature = result ? result->GetFather() : VekISpecObject_var();
  // Without a feature above it there is no way to a view: the result is removed, and the missing
  // factory ends the call below with E_UNEXPECTED.
  if (result && !feature) RemoveFromView(result);
  const VekIView_var view = feature ? feature->GetFather() : VekISpecObject_var();
  const VekI2DWFFactory_var factory = view;
  const VekIDftHRVStabilizer_var stabilizer = GetImpl(0);
  int count = 0;
  // Checked before anything is made, so a failure here leaves no elements behind in the view.
  if (!factory || !stabilizer || FAILED(stabilizer->GetNbPrimitives(&count))) return E_UNEXPECTED;

  VekVisPropertiesValues none;
  // The call in the loop head makes the elements, so they appear in the view even when the caller
  // passes no list to collect them.
  for (const Elements& copies : CopyPrimitives(*stabilizer, *factory, view))
    if (created) created->VekList1::Append(copies);
  // Runs over the primitives, not the copies, so those that became no element are recorded too. A
  // primitive that gives no raster item is skipped.
  for (int i = 0; i < count; ++i)
    if (VekDrwItem_var item = MakeRasterItem(stabilizer->GetPrimitive(i), i, stabilizer))
      item->Record(none, true);  // else the next update draws it again
  // Must stay last: the primitives and items above come from this result.
  RemoveFromView(result);
  return S_OK;
}
