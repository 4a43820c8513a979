/*
 * Redraws generated edges, points, mesh lines and areas as plain elements, through the factories
 * that the target answers. Each public function first checks its factory and its source, then
 * creates the geometry, and only then hands on the look, because the look needs an element to sit
 * on. Edges and mesh lines share the drawing through a row of points and the choice of line type.
 * Areas take another path: a description of the filling, an outline cut into boundaries, then a
 * pattern. Nothing here removes the original.
 */
#include "early_items/plain_copies.h"

#include <algorithm>
#include <memory>

#include "early_items/isolation.h"
#include "items/hybrid_item.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/sketch/sketches.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/events.h"
#include "visualisation/area_outline.h"
#include "visualisation/zig_zags.h"

// ---- Edges and points ----

static VekPCircle* CreateCircleLike(VekPEllipse& ellipse) {
  // Dividing the parameters by the radius gives angles, and adding the angle of the major axis
  // keeps the arc in place, as the circle is given no axis of its own. With radius 10, axis angle
  // 0.5 and parameters 0 and 20, the arc runs from 0.5 to 2.5.
  const double radius = ellipse.GetMajorRadius(), turned = ellipse.GetMajorAxisAngle();
  const double start = turned + ellipse.GetStartParam() / radius;
  const double end = turned + ellipse.GetEndParam() / radius;
  return ellipse.GetContainer()->CreatePCircle(ellipse.GetCenter(), radius, start, end, ellipse.GetSurface());
}

// The curve as users take it: an inverted line runs the other way round, and a hole that leans by less than a
// degree is a circle. `temporary` holds what was made for that.
static VekPCurve* PlainCurve(const VekIDrawItem_var& item, VekPCurve_var& temporary) {
  VekPCurve* curve = item->GetGeom();
  if (auto* line = dynamic_cast<VekPLine*>(curve); line && item->IsInverted() == S_OK)
    temporary = line->GetContainer()->CreatePLine(line->GetEnd(), line->GetStart(), line->GetSurface());
  // The cast to a reference throws on anything but an ellipse, so this relies on
  // IsNotCircularEllipse answering true for lines and other curves.
  if (!IsNotCircularEllipse(curve)) temporary = CreateCircleLike(dynamic_cast<VekPEllipse&>(*curve));
  return temporary ? temporary.Get() : curve;
}

static void ResetProperties(const VekISpecObject_var& made) {
  const VekI2DProperties_var properties = made;
  if (!properties) return;
  properties->ResetProperties(nullptr);
  VekDibVisuEventsToolbox::DispatchModify(made, VekI2DProperties::ClassId());
}

// The coordinates are laid out as x0, y0, x1, y1 and so on, so &xy[2] is the second point. Two
// points give a line, more give one single curve.
static VekISpecObject_var CreateLineThrough(const std::vector<VekMathPoint2D>& points,
                                            VekI2DWFFactory& factory) {
  std::vector<double> xy;
  for (const VekMathPoint2D& point : points) xy.insert(xy.end(), {point.GetX(), point.GetY()});
  if (points.size() == 2) return factory.CreateLine(&xy[0], &xy[2]);
  return factory.CreateCurve(static_cast<int>(points.size()), xy.data(), 0);
}

// The kinks of a zig-zag are drawn, and hidden lines are dashed whatever their type says.
static void GiveLook(const VekIDrawItem_var& item, const VekISpecObject_var& made) {
  CopyGraphicProperties(item, made, {VekGeomLines, VekGeomObject});
  // Starts as solid, so that a query which sets nothing still leads to the choice below. A type
  // above solid came over with the copied properties and is left alone.
  int lineType = kSolidLine;
  VekDftVisPropertiesToolbox::GetLineType(item, lineType);
  if (lineType > kSolidLine) return;
  VekVisPropertiesValues drawn;
  drawn.SetLineType(VekDrwIsHiddenLine(item->GetShowMode()) ? kDashedLine : kSolidLine);
  VekIVisProperties_var(made)->SetPropertiesAtt(drawn, VekPropertyLineType, VekGeomLines, 0, 1);
}

static VekISpecObject_var CopyCurve(const VekIDrawItem_var& item, VekI2DWFFactory& factory) {
  // A trace with fewer than two points cannot be drawn; the item then falls through and is copied
  // as the curve it is.
  if (IsZigZag(item))
    if (const auto kinks = TraceZigZag(item->GetGeom(), VekGetScaleOnPaper(item)); kinks.size() > 1)
      return CreateLineThrough(kinks, factory);
  VekPCurve_var temporary;
  const VekISpecObject_var made = factory.CreateCurve(PlainCurve(item, temporary));
  // Only the helper curve is removed, and only after the factory has used it. Where PlainCurve
  // returned the item's own geometry, the handle is empty and nothing is deleted.
  if (temporary) temporary->GetContainer()->Remove(temporary, 1);
  return made;
}

VekISpecObject_var CopyVisPropertiesForGenItem(const VekBaseUnknown_var& edge,
                                               const VekBaseUnknown_var& target) {
  const VekI2DWFFactory_var factory = target;
  const VekIDrawItem_var item = edge;
  if (!factory || !item || !item->GetGeom()) return nullptr;
  const VekISpecObject_var made = CopyCurve(item, *factory);
  if (!made) return nullptr;
  // The reset comes before the look; the other way round it would undo what was copied from the
  // edge.
  ResetProperties(made);
  GiveLook(edge, made);
  return made;
}

VekISpecObject_var CopyVisPropertiesForGenPoint(const VekBaseUnknown_var& point,
                                                const VekBaseUnknown_var& target) {
  const VekI2DWFFactory_var factory = target;
  const VekIEarlyGenPoint_var data = point;
  if (!factory || !data) return nullptr;
  double x = 0, y = 0;
  data->GetCoordinates(x, y);
  const VekISpecObject_var made = factory->CreatePoint(x, y);
  if (!made) return nullptr;
  ResetProperties(made);
  CopyGraphicProperties(point, made, {VekGeomPoints, VekGeomObject});
  return made;
}

VekISpecObject_var CopyVisPropertiesForHybridItem(const VekBaseUnknown_var& item,
                                                  const VekBaseUnknown_var& target) {
  const VekI2DWFFactory_var factory = target;
  std::vector<VekMathPoint2D> points = VekGetHybridPoints(item);
  if (!factory || points.size() < 2) return nullptr;
  // The straight run of points is replaced by its zig-zag, sized by the item's scale on paper.
  if (IsZigZag(item)) points = TraceZigZag(points, VekGetScaleOnPaper(item));
  const VekISpecObject_var made = CreateLineThrough(points, *factory);
  if (made) GiveLook(item, made);
  return made;
}

// ---- Areas ----

// That of the table stays with the other areas of the 3D object. Where the drawing makes none of its kind,
// the next one serves.
static VekIDrwPattern_var CopyPattern(const VekPatternVisu& description, const VekISpecObject_var& target) {
  // The order is the order of fallback. A description of kind VekDotting tries dotting, then
  // colouring, image, named hatching and no pattern, but never goes back to hatching. A kind that
  // is not listed gives null.
  constexpr int kKinds[] = {VekHatching,     VekDotting,       VekColoring,
                            VekImagePattern, VekNamedHatching, VekNoPattern};
  const VekIDrwFactory_var factory = target ? target->GetFeatContainer() : VekIContainer_var();
  if (!factory) return nullptr;
  VekIDrwPattern_var copy;
  for (const int* kind = std::find(std::begin(kKinds), std::end(kKinds), description.GetKind());
       kind != std::end(kKinds); ++kind)
    if (SUCCEEDED(factory->CreatePattern(*kind, VekIDrwPattern::ClassId(), copy.ReceiveAny()))) {
      copy->SetFromDescription(&description);
      return copy;
    }
  return nullptr;
}

VekListValVekBaseUnknown_var CopyVisPropertiesForGenShape(const VekBaseUnknown_var& original,
                                                          const VekBaseUnknown_var& target) {
  const VekIDrawShape_var shape = original;
  const VekIDrwDressUpFactory_var factory = target;
  const VekIDrwEltInView_var inView = original;
  const VekIView_var view = inView ? inView->GetView() : VekIView_var();
  const std::unique_ptr<VekPatternVisu> description = DescribeFilling(shape, view);
  if (!factory || !description) return {};

  const AreaOutline outline(*shape, view);
  // The coordinates of all contours lie one after the other, and the pointer moves on across them.
  // With counts 4 and 3, the first 8 numbers form the outer boundary and the next 6 a hole. The
  // first contour must therefore be the outer one.
  const double* xy = outline.xy;
  VekIDrwAreaFill_var area;
  for (const int count : outline.counts) {
    VekListVal<VekMathPoint2D> points;
    for (int i = 0; i < count; ++i, xy += 2) points.Append(VekMathPoint2D(xy[0], xy[1]));
    if (area)
      area->AddInnerBoundary(points);
    else if (area = factory->CreateAreaFill(points); !area)
      return {};
  }
  if (!area) return {};
  // Without a pattern the area is still handed out, with the filling that the factory gave it.
  if (const VekIDrwPattern_var own = CopyPattern(*description, target)) area->SetPattern(own);
  VekDibVisuEventsToolbox::DispatchModify(area);
  // The copy is hidden only if the original's state could be read and is 1; in every other case
  // its show mode stays untouched.
  int hidden = 0;
  if (SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(original, hidden)) && hidden == 1)
    VekDftVisPropertiesToolbox::SetShowMode(area, 1);
  return {VekBaseUnknown_var(area)};
}
