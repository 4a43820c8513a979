// A view whose edges the user changes, found by the 3D points through which they run.
#pragma once

#include <cmath>

#include "host/examples.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/events.h"
#include "tests/support/generated.h"

// From above and from the front, so that most edges lie apart.
class ChangedView {
 public:
  using Items = VekListValVekIDrawItem_var;
  // The second direction has length 1, as 0.64 + 0.36 = 1, and is at right angles to the first.
  // The point (10, 5, 5) therefore lands at x = 10 and y = 0.8 * 5 + 0.6 * 5 = 7.
  static VekMathPlane Plane() { return {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0.8, 0.6)}; }

  // Keeps the generation feature and not the view; the other methods start from it. Nothing is
  // updated here.
  explicit ChangedView(const VekIView_var& view) : feature_(GenerationOf(view)) {}
  // The mode for hidden lines is set before Show, because Show ends with an update and the mode
  // has to be in force by then.
  ChangedView(const VekIView_var& view, VekBaseUnknown* shown, bool hiddenLines = false) : ChangedView(view) {
    VekIGenerSpec_var(view)->SetHiddenLinesMode(hiddenLines);
    Show(shown);
  }
  // Adds to what the view already shows, so a second call does not replace the first object. The
  // result of the update is dropped here; call Update to see it.
  void Show(VekBaseUnknown* shown) const {
    VekIDftGenViewLinks_var links;
    feature_->GetViewLinks(links.Receive());
    links->AddPositiveLink(shown);
    Update();
  }
  int Update() const { return VekIDftGenViewUpdate_var(feature_)->UpdateView(1); }
  // The status belongs to the father of the feature, not to the feature itself. The -1 remains if
  // none is written.
  int Status() const {
    int status = -1;
    VekDfuDSVToolbox::GetViewUpdateStatus(VekISpecObject_var(feature_)->GetFather(), status);
    return status;
  }
  const VekIHlrView_var& Feature() const { return feature_; }
  // Takes two steps: the feature holds a table, and the table holds the list of elements.
  VekListValVekISpecObject_var Elements() const {
    return VekFields(VekFields(feature_).GetFeature("GMETable")).GetFeatures("ListOfGME");
  }

  // The edge that runs through the point: null when none comes near, or several do. Mode VekDrwHidden looks
  // for hidden lines.
  VekIDrawItem_var At(const VekMathPoint& point, char mode = VekDrwVisible) const {
    const VekMathPlane plane = Plane();
    // Projects the point onto the plane and drops its depth. Edges that lie behind one another
    // fall together, and At then returns null because more than one is near.
    VekMathVector from = point - plane.GetOrigin();
    const double x = from * plane.GetFirstDirection(), y = from * plane.GetSecondDirection();
    Items near;
    // The cheap test of the mode comes first, so the curves of other items are not sampled.
    for (const VekIDrawItem_var& item : feature_->GetDrawItemList())
      if (item->GetShowMode() == mode && DistanceTo(*item, x, y) < 0.05) near.Append(item);
    // Lists count from 1, so near[1] is the one hit.
    return near.Size() == 1 ? near[1] : VekIDrawItem_var();
  }

  static void Color(const VekIDrawItem_var& item, unsigned red, unsigned green, unsigned blue) {
    VekVisPropertiesValues values;
    values.SetColor(red, green, blue);
    Change(item, VekPropertyColor, values);
  }
  static void MakeZigZag(const VekIDrawItem_var& item) {
    VekVisPropertiesValues values;
    values.SetLineType(0);
    Change(item, VekPropertyLineType, values);
  }
  // A show mode of 1 means hidden; Hidden below collects the items whose mode is not 0.
  static void Hide(const VekIDrawItem_var& item) { VekDftVisPropertiesToolbox::SetShowMode(item, 1); }
  void Delete(const VekIDrawItem_var& item) const { VekISpecObject_var(feature_)->Remove(item); }

  // Gives -1 if no thickness is written.
  static int WidthOf(const VekIDrawItem_var& item) {
    int width = -1;
    VekILineicGraphicProperties_var(item)->GetThickness(width);
    return width;
  }
  Items Hidden() const {
    return Select([](const VekIDrawItem_var& item) {
      int hidden = 0;
      return SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(item, hidden)) && hidden;
    });
  }
  // An item whose colour cannot be read is left out. Blue is read but not compared, so 255, 0, 128
  // counts as well.
  Items Red() const {
    return Select([](const VekIDrawItem_var& item) {
      int red = 0, green = 0, blue = 0;
      return SUCCEEDED(VekDftVisPropertiesToolbox::GetColor(item, red, green, blue)) && red == 255 &&
             green == 0;
    });
  }

 private:
  // The properties are set first and the change announced afterwards, so that whoever hears of it
  // finds the new values. Both calls must name the same type and the same kind of geometry.
  static void Change(const VekIDrawItem_var& item, VekVisPropertyType type, VekVisPropertiesValues& values) {
    VekIVisProperties_var(item)->SetPropertiesAtt(values, type, VekGeomLines);
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(item, VekGeomLines, type, values);
  }
  template <class Test>
  Items Select(Test passes) const {
    Items selected;
    for (const VekIDrawItem_var& item : feature_->GetDrawItemList())
      if (passes(item)) selected.Append(item);
    return selected;
  }
  // Measures to the nearest of 401 samples, both ends included, and not to the curve itself. On an
  // evenly parametrised line of length 20 they lie 0.05 apart, so a point on it is at most 0.025
  // from one, within the 0.05 that At allows. Longer edges have wider gaps.
  static double DistanceTo(VekIDrawItem& item, double x, double y) {
    constexpr int kSteps = 400;
    IDMCurve2D_var curve = &item;
    double least = 1e9, start = 0, end = 0, at[2];
    // An item without a curve or a range keeps the huge start value and so never counts as near.
    if (!curve || FAILED(curve->GetParamRange(&start, &end))) return least;
    for (int i = 0; i <= kSteps; ++i) {
      const double parameter = start + (end - start) * i / kSteps;
      curve->EvalPoints(1, &parameter, at);
      least = std::min(least, std::hypot(at[0] - x, at[1] - y));
    }
    return least;
  }

  VekIHlrView_var feature_;
};
