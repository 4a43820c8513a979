// Generated areas as any other element of their view: named, found in it, removed, and made independent of
// the 3D model.
#include <memory>

#include "early_items/item_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/behaviour.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/curves.h"
#include "platform/styles/pattern_descriptions.h"
#include "startup/traces.h"

class VekEarlyGenShape2DEquivalentGeometryExt : public VekI2DEquivalentGeometry {
  VEK_COMPONENT(VekEarlyGenShape2DEquivalentGeometryExt)
 public:
  HRESULT Get2DEquivalentGeometry(VekGeoFactory*, VekGeometry**, int*) override { return E_NOTIMPL; }
  HRESULT Add2DEquivalentGeometry(VekGeoFactory*, VekListPtrVekGeometry&, int*) override { return E_NOTIMPL; }
};
VEK_EXTENSION(VekEarlyGenShape2DEquivalentGeometryExt, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShape2DEquivalentGeometryExt, VekI2DEquivalentGeometry)

// The name is kept as long as the area is in memory, and not saved.
class VekEarlyGenShapeAliasExt : public VekIAlias {
  VEK_COMPONENT(VekEarlyGenShapeAliasExt)
 public:
  void SetAlias(const VekUnicodeString& alias) override { alias_ = alias; }
  VekUnicodeString GetAlias() override {
    return alias_.IsEmpty() ? VekMsgCatalog::BuildMessage("VekEarlyGenShape", "VekEarlyGenShape.Alias")
                            : alias_;
  }

 private:
  VekUnicodeString alias_;
};
VEK_EXTENSION(VekEarlyGenShapeAliasExt, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeAliasExt, VekIAlias)

class VekEarlyGenShapeInView : public VekEarlyGenItemInView {
  VEK_COMPONENT(VekEarlyGenShapeInView, VekEarlyGenItemInView)
 public:
  VekEarlyGenShapeInView() {
    Trace::GEN_DRW_RSLT.TraPutXLN(8, "GEN_DRW_RSLT : VekEarlyGenShapeInView::VekEarlyGenShapeInView");
  }
  ~VekEarlyGenShapeInView() override {
    Trace::GEN_DRW_RSLT.TraPutXLN(7, "GEN_DRW_RSLT : VekEarlyGenShapeInView::~VekEarlyGenShapeInView");
  }
};
VEK_EXTENSION(VekEarlyGenShapeInView, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeInView, VekIDrwEltInView)

class VekEarlyGenShapeLifeCycleExt : public VekSpecLifeCycleObjectExt {
  VEK_COMPONENT(VekEarlyGenShapeLifeCycleExt, VekSpecLifeCycleObjectExt)
};
VEK_EXTENSION(VekEarlyGenShapeLifeCycleExt, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeLifeCycleExt, LifeCycleObject)

// ---- Isolation ----

class VekEarlyGenShapeIsolateExt : public VekIIsolate {
  VEK_COMPONENT(VekEarlyGenShapeIsolateExt)
 public:
  HRESULT Isolate(VekListValVekBaseUnknown_var* created) override;

 private:
  VekIDrwAreaFill_var CreateAreaFill(VekIDrawShape& shape, const VekIView_var& view);
};
VEK_EXTENSION(VekEarlyGenShapeIsolateExt, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeIsolateExt, VekIIsolate)

// A pattern of its own: that of the table stays with the other areas of the 3D object.
static VekIDrwPattern_var CopyPattern(VekIDrawShape& shape) {
  const VekIDrwPattern_var pattern = shape.GetPattern();
  const std::unique_ptr<VekPatternVisu> description(pattern ? pattern->GetDescription() : nullptr);
  VekIDrwFactory_var factory = VekISpecObject_var(&shape)->GetFeatContainer();
  VekIDrwPattern_var copy;
  if (!description || !factory ||
      FAILED(factory->CreatePattern(description->GetKind(), VekIDrwPattern::ClassId(), copy.ReceiveAny())))
    return nullptr;
  copy->SetFromDescription(description.get());
  return copy;
}

VekIDrwAreaFill_var VekEarlyGenShapeIsolateExt::CreateAreaFill(VekIDrawShape& shape,
                                                               const VekIView_var& view) {
  VekIDrwDressUpFactory_var factory = view;
  const VekIDrwPattern_var pattern = factory ? CopyPattern(shape) : VekIDrwPattern_var();
  if (!pattern) return nullptr;
  int count = 0;
  const int* pointCounts = nullptr;
  const double* xy = nullptr;
  shape.GetContours(count, pointCounts, xy);
  VekIDrwAreaFill_var area;
  for (int contour = 0; contour < count; ++contour) {
    VekListVal<VekMathPoint2D> points;
    for (int i = 0; i < pointCounts[contour]; ++i, xy += 2) points.Append(VekMathPoint2D(xy[0], xy[1]));
    if (area)
      area->AddInnerBoundary(points);
    else if (area = factory->CreateAreaFill(points); !area)
      break;
  }
  if (area) area->SetPattern(pattern);
  return area;
}

HRESULT VekEarlyGenShapeIsolateExt::Isolate(VekListValVekBaseUnknown_var* created) {
  VekIDrawShape_var shape = GetImpl(0);
  VekIDrwEltInView_var inView = GetImpl(0);
  VekIEarlySpec_var early = GetImpl(0);
  const VekIView_var view = inView ? inView->GetView() : VekIView_var();
  // Without anything to take its place the area stays.
  const VekIDrwAreaFill_var area =
      shape && early && view ? CreateAreaFill(*shape, view) : VekIDrwAreaFill_var();
  if (!area) return E_FAIL;
  int hidden = 0;
  if (SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(shape, hidden)) && hidden == 1)
    VekDftVisPropertiesToolbox::SetShowMode(area, 1);
  if (created) created->Append(area);
  return VekDibProtectedServices::DeleteSpecAndConnection(shape);
}
