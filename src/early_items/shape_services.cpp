// Generated areas as any other element of their view: named, found in it, removed, and made independent of
// the 3D model.
#include <memory>

#include "early_items/item_services.h"
#include "early_items/plain_copies.h"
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

// Answers the interface but declines both requests and leaves the outputs untouched, so a caller
// has to look at the result before it reads them.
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
  // An empty alias brings back the name from the message catalogue.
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

class VekEarlyGenShapeInView : public VekIDrwEltInView {
  // Holds no state of its own; constructor and destructor do nothing but trace.
  VEK_COMPONENT(VekEarlyGenShapeInView)
 public:
  VekEarlyGenShapeInView() {
    Trace::GEN_DRW_RSLT.TraPutXLN(8, "GEN_DRW_RSLT : VekEarlyGenShapeInView::VekEarlyGenShapeInView");
  }
  ~VekEarlyGenShapeInView() override {
    Trace::GEN_DRW_RSLT.TraPutXLN(7, "GEN_DRW_RSLT : VekEarlyGenShapeInView::~VekEarlyGenShapeInView");
  }
  // Looks upwards at each call instead of remembering the view. IsLocked relies on this answer and
  // takes an area without a view as locked.
  VekIView_var GetView() override { return FindViewAbove(GetImpl(0)); }
};
VEK_EXTENSION(VekEarlyGenShapeInView, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeInView, VekIDrwEltInView)

class VekEarlyGenShapeLifeCycleExt : public VekSpecLifeCycleObjectExt {
  // Adds nothing of its own: creation, removal and the like behave as in the base class.
  VEK_COMPONENT(VekEarlyGenShapeLifeCycleExt, VekSpecLifeCycleObjectExt)
};
VEK_EXTENSION(VekEarlyGenShapeLifeCycleExt, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeLifeCycleExt, LifeCycleObject)

// ---- Isolation ----

class VekEarlyGenShapeIsolateExt : public VekIIsolate {
  VEK_COMPONENT(VekEarlyGenShapeIsolateExt)
 public:
  // Puts independent copies in place of the area and then deletes it. The new elements are added
  // to the list if one is given.
  HRESULT Isolate(VekListValVekBaseUnknown_var* created) override;
};
VEK_EXTENSION(VekEarlyGenShapeIsolateExt, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeIsolateExt, VekIIsolate)

HRESULT VekEarlyGenShapeIsolateExt::Isolate(VekListValVekBaseUnknown_var* created) {
  const VekBaseUnknown_var shape = GetImpl(0);
  const VekIDrwEltInView_var inView = shape;
  // The copies come first because they are made from the area, which has to exist until they are
  // done. An area that does not answer as an element of a view passes a null view.
  const VekListValVekBaseUnknown_var areas =
      CopyVisPropertiesForGenShape(shape, inView ? inView->GetView() : VekIView_var());
  if (!areas.Size()) return E_FAIL;  // without anything to take its place the area stays
  // Appends, so entries from areas isolated earlier into the same list are kept.
  if (created) created->VekList1::Append(areas);
  // The result is that of the deletion alone. If it fails, the copies already exist and are in the
  // caller's list.
  return VekDibProtectedServices::DeleteSpecAndConnection(shape);
}
