// The representations of generated edges and points.
#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"
#include "visualisation/zig_zags.h"

namespace {

// Flattens the points to x, y pairs, so two points become four floats. Fewer than two points give
// null, which Finish passes on, so callers need not check the count.
Vek2DRep* CreatePolyline(const std::vector<VekMathPoint2D>& points) {
  if (points.size() < 2) return nullptr;
  std::vector<float> xy;
  for (const VekMathPoint2D& point : points)
    xy.insert(xy.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
  return Vek2DLineRep::CreateRep(xy.data(), static_cast<int>(points.size()), 1, 1, 0);
}

// What edges and hybrid items share: they change between a plain line and a zig-zag with their line type.
class ItemVisu : public VekExtIVisu {
 public:
  // Without a representation there is nothing to change, and 1 is returned before the line type is
  // read. A switch between plain and zig-zag returns 0 whatever the base class answers; other
  // notifications hand its answer on.
  int ModifyRep(VekNotification& notification) override {
    if (!GiveRep()) return 1;
    int lineType = 0;
    const bool isRead = SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(GetImpl(0), lineType));
    // A failed read leaves lineType at 0 and must not pass for a change to a plain line, so isRead
    // comes first. Going from one plain type to another compares false with false and is no
    // switch; going from plain to zig-zag compares true with false and is one.
    const bool isSwitched = isRead && (lineType == kZigZagLine) != isZigZag_;
    if (dynamic_cast<VekModify*>(&notification) && isSwitched) {
      // The flag has to be set before the base class acts, since BuildRep chooses the shape by it.
      isZigZag_ = lineType == kZigZagLine;
      VekExtIVisu::ModifyRep(notification);
      return 0;
    }
    return VekExtIVisu::ModifyRep(notification);
  }

 protected:
  // Null for an item that is not drawn.
  VekIDrawItem_var ItemToDraw() {
    VekIDrawItem_var item = GetImpl(0);
    if (!item || !VekDrwIsDrawn(item->GetShowMode())) return nullptr;
    int lineType = 0;
    if (item->GetShowMode() == VekDrwZigZag) isZigZag_ = true;
    // Read until it succeeds once; a failure leaves the flag alone and is tried again at the next
    // build. After that, ModifyRep follows changes of the line type.
    if (!lineTypeIsKnown_ && SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(GetImpl(0), lineType))) {
      isZigZag_ = lineType == kZigZagLine;
      lineTypeIsKnown_ = true;
    }
    return item;
  }
  // Accepts null, so the result of a factory can be passed in directly. Ties the representation to
  // the item and gives it priority 12, where points get 13.
  VekRep* Finish(Vek2DRep* rep) {
    if (!rep) return nullptr;
    VekShowObject(*rep, GetImpl(0));
    VekDibVisuToolbox::SetVisualPriority(rep, 12);
    return rep;
  }

  // The shape that was last chosen: BuildRep draws by it, and ModifyRep compares the current line
  // type with it.
  bool isZigZag_ = false, lineTypeIsKnown_ = false;
};

}  // namespace

// ---- Edges ----

class VekDrawEdgeVisu : public ItemVisu {
  VEK_COMPONENT(VekDrawEdgeVisu, VekExtIVisu)
 public:
  // Tries the zig-zag first. If its trace has fewer than two points, the edge falls back to the
  // representation of its curve instead of vanishing.
  VekRep* BuildRep() override {
    VekIDrawItem_var item = ItemToDraw();
    VekPCurve* curve = item ? item->GetGeom() : nullptr;
    if (!curve) return nullptr;
    if (isZigZag_)
      if (Vek2DRep* zigZag = CreatePolyline(TraceZigZag(curve, VekGetScaleOnPaper(GetImpl(0)))))
        return Finish(zigZag);
    VekI2DGeoVisu_var visualisation = curve;
    VekRep* rep = visualisation ? visualisation->GetRep() : nullptr;
    if (!rep) return nullptr;
    // The representation was made for the curve. The curve's visualisation gives up its reference
    // before the identity is changed to that of the item.
    visualisation->UnreferenceRep();
    rep->SetNewId(VekModelIdentificator(GetImpl(0)));  // it shows the item now, and not its curve
    // The result is ignored on purpose of the return below: if the cast yields null, Finish does
    // nothing and the representation is still returned, without its tie to the item and without
    // the priority.
    Finish(VekSysDynamicCast<Vek2DRep>(rep));
    // Lines and circles are decorated, other curves are not. Zig-zags have returned above and get
    // no decoration.
    if (!Switch::DRW_No_GenItemDecoration && (VekPLine_var(curve) || VekPCircle_var(curve)))
      VekDftVisuToolbox::SetReviewDecoration(rep, GetImpl(0));
    return rep;
  }
};
VEK_EXTENSION(VekDrawEdgeVisu, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrawEdgeVisu, VekI2DGeoVisu)

// ---- Edges of polyhedral bodies ----

class VekDrawHybridEdgeVisu : public ItemVisu {
  VEK_COMPONENT(VekDrawHybridEdgeVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    VekIDrawItem_var item = ItemToDraw();
    VekMathPoint2D* lonePoint = nullptr;
    // An item that has a point is drawn as that point, and its coordinates are not asked for. A
    // null item skips this and ends at the test of data below.
    if (item && SUCCEEDED(item->GetMathPoint(&lonePoint))) {
      std::unique_ptr<VekMathPoint2D> owned(lonePoint);
      return Finish(Vek2DPointRep::CreateRep(lonePoint->GetX(), lonePoint->GetY(), 1));
    }
    VekIDftGenHybridItemData_var data = item;
    double* coordinates = nullptr;
    int count = 0;
    if (!data || FAILED(data->GetCoordinates(&coordinates, &count))) return nullptr;
    // The array is handed over and freed here. Its count is of points, not of numbers: a count of
    // 3 means six doubles, with point 1 at indices 2 and 3.
    std::unique_ptr<double[]> owned(coordinates);
    std::vector<VekMathPoint2D> points;
    for (int i = 0; i < count; ++i) points.emplace_back(coordinates[2 * i], coordinates[2 * i + 1]);
    // A zig-zag needs a segment to run along. A single coordinate pair stays as it is, and
    // CreatePolyline then gives null, so nothing is drawn.
    if (isZigZag_ && count > 1) points = TraceZigZag(points, VekGetScaleOnPaper(GetImpl(0)));
    return Finish(CreatePolyline(points));
  }
};
VEK_EXTENSION(VekDrawHybridEdgeVisu, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekDrawHybridEdgeVisu, VekI2DGeoVisu)

// ---- Points ----

class VekEarlyGenPointVisu : public VekExtIVisu {
  VEK_COMPONENT(VekEarlyGenPointVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    VekIDrawItem_var item = GetImpl(0);
    VekMathPoint2D* point = nullptr;
    // Unlike the edges, points are not tested for their show mode here. The point that is returned
    // belongs to this method, which frees it on leaving.
    if (!item || FAILED(item->GetMathPoint(&point)) || !point) return nullptr;
    std::unique_ptr<VekMathPoint2D> owned(point);
    Vek2DPointRep* rep = Vek2DPointRep::CreateRep(point->GetX(), point->GetY(), 1);
    VekShowObject(*rep, GetImpl(0));
    VekDibVisuToolbox::SetVisualPriority(rep, 13);
    if (!Switch::DRW_No_GenItemDecoration) VekDftVisuToolbox::SetReviewDecoration(rep, GetImpl(0));
    return rep;
  }
};
VEK_EXTENSION(VekEarlyGenPointVisu, VekDataExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekEarlyGenPointVisu, VekI2DGeoVisu)

// ---- Undo ----

// Items would go on to answer, and whoever shows the view to show, what was undone.
class VekGenItemUndoVisu : public VekIDrwUndoRedo {
  VEK_COMPONENT(VekGenItemUndoVisu)
 public:
  void AfterUndoRedo() override {
    // Forgetting comes first: whoever reacts to the event below reads the item again and would
    // otherwise get the values from before the undo. Items without a representation are not
    // announced.
    if (const VekIDftGenReadFields_var item = GetImpl(0)) item->ForgetReadFields();
    const VekI2DGeoVisu_var shown = GetImpl(0);
    if (shown && shown->GiveRep()) VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
  }
};
VEK_EXTENSION(VekGenItemUndoVisu, VekCodeExtension, "VekEarlyGenItem", "VekEarlyGenPoint", "VekEarlyGenShape",
              "DrwGenHybridItem")
VEK_ANSWERS(VekGenItemUndoVisu, VekIDrwUndoRedo)
