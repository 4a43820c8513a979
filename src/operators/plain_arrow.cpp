/*
 * Draws an arrow as separate lines in a view, with a filled area where the head type asks for it,
 * and carries the look of a mark over to what replaces it. CreateArrowGeometry has the corners of
 * the head worked out first, then draws everything from them. FindHeadLength is the inverse of
 * that measuring and shares its version test, so a change to one needs the same change in the
 * other. For the look, MergeCalloutVisProperties fills a set of values of the kind that ApplyLook
 * puts on an element.
 */
#include "operators/plain_arrow.h"

#include <cmath>

#include "interfaces/view_request.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/sketch/sketches.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"

// ---- Looks ----

HRESULT MergeCalloutVisProperties(const VekIVisProperties_var& callout,
                                  const VekIVisProperties_var& component, VekVisPropertiesValues& merged,
                                  bool takesColor) {
  if (!callout || !component) return E_INVALIDARG;
  VekVisPropertiesValues ofCallout, ofComponent;
  // Reads one property of both into the two holders above, and returns the results in the order
  // callout, component. Each block below uses the same holders, so it takes its values before the
  // next read.
  const auto read = [&](int property, int geometry) {
    const HRESULT rc = callout->GetPropertiesAtt(ofCallout, property, geometry, 0, 0);
    return std::pair(rc, component->GetPropertiesAtt(ofComponent, property, geometry, 0, 0));
  };
  constexpr unsigned kWhite = 255;
  unsigned red = 0, green = 0, blue = 0;
  if (const auto [first, second] = read(VekPropertyColor, VekGeomLines); SUCCEEDED(first)) {
    // White counts as no colour of its own: if the component has 255, 255, 255 and the callout
    // 255, 0, 0, the merged colour is 255, 0, 0. The parameter takesColor matters only when the
    // component's colour could not be read.
    const bool isOwn = SUCCEEDED(second) && SUCCEEDED(ofComponent.GetColor(red, green, blue)) &&
                       (red != kWhite || green != kWhite || blue != kWhite);
    if (isOwn || SUCCEEDED(second) || takesColor) {
      if (!isOwn) ofCallout.GetColor(red, green, blue);
      merged.SetColor(red, green, blue);
    }
  }
  if (const auto [first, second] = read(VekPropertyShow, VekGeomObject);
      SUCCEEDED(first) && SUCCEEDED(second)) {
    VekShowAttribut shows[] = {VekShown, VekShown};
    ofCallout.GetShowAttr(shows[0]);
    ofComponent.GetShowAttr(shows[1]);
    merged.SetShowAttr(shows[0] == VekHidden || shows[1] == VekHidden ? VekHidden : VekShown);
  }
  if (const auto [first, second] = read(VekPropertyLayer, VekGeomObject);
      SUCCEEDED(first) && SUCCEEDED(second)) {
    // The callout's layer counts only within these limits: 2 is kept, while 0 or 1 gives way to
    // the layer of the component.
    constexpr unsigned kFirst = 2, kLast = 999;
    unsigned layer = 0;
    ofCallout.GetLayer(layer);
    if (layer < kFirst || layer > kLast) ofComponent.GetLayer(layer);
    merged.SetLayer(layer);
  }
  const auto [picked, second] = read(VekPropertyPick, VekGeomObject);
  if (SUCCEEDED(picked) && SUCCEEDED(second)) {
    int picks[] = {1, 1};
    ofCallout.GetPickAttr(picks[0]);
    ofComponent.GetPickAttr(picks[1]);
    merged.SetPickAttr(picks[0] && picks[1]);
  }
  // Tells only whether the callout's pick could be read. Where an earlier read failed, that
  // property is not set in the merged values.
  return picked;
}

void ApplyLook(VekBaseUnknown* element, VekVisPropertiesValues& look) {
  const VekIVisProperties_var properties = element;
  if (!properties) return;
  // Each property goes with the geometry that it is set for. The event follows only a successful
  // set, so nobody is told of a change that did not happen.
  for (const auto& [property, geometry] :
       {std::pair(VekPropertyAll, VekGeomLines), std::pair(VekPropertyShow, VekGeomObject),
        std::pair(VekPropertyPick, VekGeomObject), std::pair(VekPropertyLayer, VekGeomObject)})
    if (SUCCEEDED(properties->SetPropertiesAtt(look, property, geometry, 0, 1)))
      VekDibVisuEventsToolbox::DispatchModifyVisProperties(element, geometry, property, look);
}

// ---- Arrows ----

namespace {

struct Head {
  VekMathPoint2D left, right, base;  // where the line ends, if it does so at the head
};

// Else the length of a head is that of the line below it.
bool MeasuresSides(const VekIView_var& view) {
  constexpr int kLastWithLongerSides = 5020000;
  // The limit itself still counts as old: 5020000 measures along the line, 5020001 along the
  // sides.
  return ReadGenerationVersion(view) > kLastWithLongerSides;
}

Head ShapeHead(const VekIView_var& view, const PlainArrow& arrow, const VekMathDirection2D& along) {
  // The scale divides, so it must not be zero; a scale of 2 halves the head.
  const double angle = arrow.headAngle * VekPI / 180, length = arrow.headLength / arrow.scale;
  // The direction after a quarter turn to the left: (1, 0) gives (0, 1).
  const VekMathVector2D left(-along.GetY(), along.GetX());
  // With the tip at (10, 0), direction (1, 0), length 5, scale 1 and 30 degrees, this is 4.33 and
  // half the width is 2.5, so the corners are (5.67, 2.5) and (5.67, -2.5) and each side is 5
  // long. Measured the old way it is 5, and the sides come to 5.77.
  const double below = MeasuresSides(view) ? length * std::cos(angle) : length;
  const VekMathPoint2D base = arrow.tip - along * below;
  const VekMathVector2D half = left * (below * std::tan(angle));
  return {base + half, base - half, base};
}

void FillHead(const VekIView_var& view, const PlainArrow& arrow, const Head& head,
              VekListValVekISpecObject_var& elements) {
  // Whatever cannot be had here ends the filling quietly; the outline is already in the list and
  // stays.
  const VekIDrwFactory_var patterns = VekISpecObject_var(view)->GetFeatContainer();
  const VekIDrwDressUpFactory_var areas = view;
  VekIDrwColoringPattern_var color;
  if (!patterns || !areas ||
      FAILED(patterns->CreatePattern(VekColoring, VekIDrwColoringPattern::ClassId(), color.ReceiveAny())))
    return;
  // One byte for each part, red highest and a fixed 255 lowest: 255, 0, 0 becomes 0xFF0000FF. A
  // part above 255 would spill into its neighbour.
  color->SetColor(arrow.color[0] << 24 | arrow.color[1] << 16 | arrow.color[2] << 8 | 255);
  VekListVal<VekMathPoint2D> corners;
  for (const VekMathPoint2D& corner : {arrow.tip, head.left, head.right}) corners.Append(corner);
  if (const VekIDrwAreaFill_var area = areas->CreateAreaFill(corners, color)) elements.Append(area);
}

}  // namespace

double FindHeadLength(const VekIView_var& view, double below, double headAngle) {
  // Undoes the cosine in ShapeHead: 4.33 at 30 degrees gives 5, which leads back to 4.33 there.
  // The angle must stay below 90 degrees, where the cosine reaches zero.
  return MeasuresSides(view) ? below / std::cos(headAngle * VekPI / 180) : below;
}

VekListValVekISpecObject_var CreateArrowGeometry(const VekIView_var& view, const PlainArrow& arrow) {
  VekListValVekISpecObject_var elements;
  const VekI2DWFFactory_var factory = view;
  const double length = arrow.tail.DistanceTo(arrow.tip);
  // The negated comparison also catches a length that is not a number. This must come before
  // ShapeHead, as equal ends give no direction to lay the head along.
  if (!factory || !(length > 0) ||
      length < VekDftGenEScaleServices::GetDftGenTolerance(nullptr, VekLengthTolerance, 0.001))
    return elements;
  const auto draw = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) {
    const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
    if (const VekI2DLine_var line = factory->CreateLine(start, end)) elements.Append(line);
  };
  const Head head = ShapeHead(view, arrow, arrow.tip - arrow.tail);
  draw(arrow.tip, head.left);
  draw(arrow.tip, head.right);
  const bool isClosed = arrow.headType == VekClosedArrow || arrow.headType == VekBlankedArrow ||
                        arrow.headType == VekFilledArrow;
  // In simple and closed heads the line runs on to the tip. In blanked and filled ones it ends at
  // the base, so that it does not cross the inside of the head.
  if (arrow.headType == VekSimpleArrow || arrow.headType == VekClosedArrow)
    draw(arrow.tail, arrow.tip);
  else if (isClosed)
    draw(arrow.tail, head.base);
  if (isClosed) draw(head.left, head.right);
  // The area comes last, after the lines around it. If all elements can be made, a filled arrow
  // has four lines and an area, a simple one three lines, and a type not named here just the two
  // sides.
  if (arrow.headType == VekFilledArrow) FillHead(view, arrow, head, elements);
  return elements;
}
