// The representations of generated edges and points.
#include <cstdlib>

#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"

namespace {

struct FreeMemory {
  void operator()(float* memory) const { std::free(memory); }
};
using Coordinates = std::unique_ptr<float, FreeMemory>;

Vek2DRep* CreatePolyline(std::vector<float> xy, double scale) {
  if (xy.size() < 4) return nullptr;
  for (float& value : xy) value = static_cast<float>(value / scale);
  return Vek2DLineRep::CreateRep(xy.data(), static_cast<int>(xy.size() / 2), 1, 1, 0);
}

// What edges and hybrid items share: they change between a plain line and a zig-zag with their line type.
class ItemVisu : public VekExtIVisu {
 public:
  int ModifyRep(VekNotification& notification) override {
    if (!GiveRep()) return 1;
    int lineType = 0;
    const bool isRead = SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(GetImpl(0), lineType));
    const bool isSwitched = isRead && (lineType == 0) != isZigZag_;
    if (dynamic_cast<VekModify*>(&notification) && isSwitched) {
      isZigZag_ = lineType == 0;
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
    if (!lineTypeIsKnown_ && SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(GetImpl(0), lineType))) {
      isZigZag_ = lineType == 0;
      lineTypeIsKnown_ = true;
    }
    return item;
  }
  VekRep* Finish(Vek2DRep* rep) {
    if (!rep) return nullptr;
    VekShowObject(*rep, GetImpl(0));
    VekDibVisuToolbox::SetVisualPriority(rep, 12);
    return rep;
  }

  bool isZigZag_ = false, lineTypeIsKnown_ = false;
};

}  // namespace

// ---- Edges ----

class VekDrawEdgeVisu : public ItemVisu {
  VEK_COMPONENT(VekDrawEdgeVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    VekIDrawItem_var item = ItemToDraw();
    VekPCurve* curve = item ? item->GetGeom() : nullptr;
    if (!curve) return nullptr;
    if (Vek2DRep* zigZag = isZigZag_ ? BuildZigZag(curve) : nullptr) return Finish(zigZag);
    VekI2DGeoVisu_var visualisation = curve;
    VekRep* rep = visualisation ? visualisation->GetRep() : nullptr;
    if (!rep) return nullptr;
    visualisation->UnreferenceRep();
    rep->SetNewId(VekModelIdentificator(GetImpl(0)));  // it shows the item now, and not its curve
    Finish(VekSysDynamicCast<Vek2DRep>(rep));
    if (!Switch::DRW_No_GenItemDecoration && (VekPLine_var(curve) || VekPCircle_var(curve)))
      VekDftVisuToolbox::SetReviewDecoration(rep, GetImpl(0));
    return rep;
  }

 private:
  Vek2DRep* BuildZigZag(VekPCurve* curve) {
    const double scale = VekGetScaleOnPaper(GetImpl(0));  // zig-zags have one size, whatever the scale
    float* points = nullptr;
    int count = 0;
    HRESULT answer = E_FAIL;
    if (VekPLine_var line = curve) {
      const VekSurParam a = line->GetStart(), b = line->GetEnd();
      answer = VekDrwComputingToolbox::ComputeLineicZigzagPoints(
          a.GetU() * scale, a.GetV() * scale, b.GetU() * scale, b.GetV() * scale, 1, &points, &count);
    } else if (VekPCircle_var circle = curve) {
      const VekSurParam center = circle->GetCenter();
      answer = VekDrwComputingToolbox::ComputeCircularZigzagPoints(
          {center.GetU() * scale, center.GetV() * scale}, circle->GetRadius() * scale,
          circle->GetStartAngle(), circle->GetEndAngle(), 1, &points, &count);
    }
    Coordinates owned(points);
    return SUCCEEDED(answer) ? CreatePolyline({points, points + 2 * count}, scale) : nullptr;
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
    if (item && SUCCEEDED(item->GetMathPoint(&lonePoint))) {
      std::unique_ptr<VekMathPoint2D> owned(lonePoint);
      return Finish(Vek2DPointRep::CreateRep(lonePoint->GetX(), lonePoint->GetY(), 1));
    }
    VekIDftGenHybridItemData_var data = item;
    double* coordinates = nullptr;
    int count = 0;
    if (!data || FAILED(data->GetCoordinates(&coordinates, &count))) return nullptr;
    std::unique_ptr<double[]> owned(coordinates);
    Vek2DRep* zigZag = isZigZag_ ? BuildZigZag(coordinates, count) : nullptr;
    return Finish(zigZag ? zigZag : CreatePolyline({coordinates, coordinates + 2 * count}, 1));
  }

 private:
  Vek2DRep* BuildZigZag(const double* xy, int count) {
    const double scale = VekGetScaleOnPaper(GetImpl(0));
    std::vector<float> all;
    for (int i = 0; i + 1 < count; ++i) {
      float* points = nullptr;
      int added = 0;
      const double* p = xy + 2 * i;
      if (FAILED(VekDrwComputingToolbox::ComputeLineicZigzagPoints(p[0] * scale, p[1] * scale, p[2] * scale,
                                                                   p[3] * scale, 1, &points, &added)))
        return nullptr;
      Coordinates owned(points);
      all.insert(all.end(), points, points + 2 * added);
    }
    return CreatePolyline(std::move(all), scale);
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
