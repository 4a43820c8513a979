// Pattern tables kept by generative views, sheets and the drawing.
#include "platform/drafting/dress_up.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

namespace {
constexpr char kOwn[] = "TechnoSpecs";
constexpr char kAttached[] = "SharedTechnoSpecs";
}  // namespace

VEK_FEATURE_TYPES(technological_specifications,
                  {.name = "Sheet",
                   .attributes = {{.name = kOwn, .kind = VekComponentAttribute, .list = true},
                                  {.name = kAttached, .kind = VekFeatureAttribute, .list = true}}},
                  {.name = "DrwDrawing",
                   .attributes = {{.name = kOwn, .kind = VekComponentAttribute, .list = true},
                                  {.name = kAttached, .kind = VekFeatureAttribute, .list = true}}})

class VekETechnoSpecs : public VekIDrwTechnoSpec {
  // A view hands its tables to its generation feature, a sheet or the drawing keeps its own. Every
  // method goes through Holder() first and works on the feature it returns.
  VEK_COMPONENT(VekETechnoSpecs)
 public:
  // The table becomes a component of the holder. Adding it twice is harmless, and a view without a
  // generation feature gets E_INVALIDARG.
  HRESULT AddTechnoSpec(const VekBaseUnknown_var& specification) override {
    VekISpecObject_var holder = Holder(), feature = specification;
    if (!feature || !holder) return E_INVALIDARG;
    // Most are new, and the list is long.
    if (holder.IsEqual(feature->GetFather()) && VekFields(holder).GetFeatures(kOwn).Locate(feature))
      return S_OK;
    return VekFields(holder).AddFeature(kOwn, feature);
  }

  // Makes a link and leaves the table with its father. A table that the holder owns or has
  // attached already stays as it is, with S_OK.
  HRESULT AttachTechnoSpec(const VekBaseUnknown_var& specification) override {
    const VekISpecObject_var holder = Holder(), feature = specification;
    if (!feature || !holder) return E_INVALIDARG;
    // Few have the table, but the list of each is long.
    VekListValVekBaseUnknown_var holders;
    VekISpecAttrAccess_var(feature)->ListPointingObjects(VekIDrwTechnoSpec::ClassName(), holders);
    // If the holder neither points at the table nor is its father, neither list can contain it,
    // and both searches are skipped.
    const bool mayBeListed = holders.Locate(holder) || holder.IsEqual(feature->GetFather());
    if (mayBeListed)
      for (const char* list : {kOwn, kAttached})
        if (VekFields(holder).GetFeatures(list).Locate(feature)) return S_OK;
    return VekFields(holder).AddFeature(kAttached, feature);
  }

  HRESULT ListTechnoSpecs(const VekUnicodeString& typeName, int mode,
                          VekListValVekBaseUnknown_var& found) override {
    // Mode 1 is refused like any other unknown value.
    if (mode != kHere && mode != kImported) return E_INVALIDARG;
    VekISpecObject_var holder = Holder();
    VekListValVekBaseUnknown_var here;
    // Owned tables come before attached ones. Without a holder both calls add nothing, and the
    // answer is S_OK with no table.
    for (const char* list : {kOwn, kAttached}) Append(holder, list, typeName, here);
    if (mode == kHere) {
      found.VekList1::Append(here);
      return S_OK;
    }
    // What was pasted waits at the sheet or the drawing until a view takes it.
    VekListValVekBaseUnknown_var above;
    // Climbs from the holder's father, so a sheet doesn't list its own tables as imported. Of
    // those above only the owned ones count, not the attached ones.
    for (VekISpecObject_var father = holder ? holder->GetFather() : holder; father;
         father = father->GetFather())
      if (VekISheet_var(father) || VekIDrawing_var(father)) Append(father, kOwn, typeName, above);
    // A table that the holder has attached from its sheet is in both lists and is left out here.
    for (const VekBaseUnknown_var& table : above)
      if (!here.Locate(table)) found.Append(table);
    return S_OK;
  }

  // The caller deletes it when nobody else needs it.
  HRESULT ReleaseElement(const VekBaseUnknown_var& specification) override {
    const VekISpecObject_var holder = Holder(), feature = specification;
    if (!holder || !feature) return E_FAIL;
    // Whoever releases many does so in their order.
    const VekISpecAttribute_var attached = holder->GetAttribute(kAttached);
    // Positions count from 1. Returning right after the removal matters, as the later positions
    // have shifted by then.
    for (int i = 1; attached && i <= attached->GetListSize(); ++i)
      if (feature.IsEqual(attached->GetSpecObject(i))) return attached->RemoveElement(i);
    // An owned table stays in the list: S_OK only confirms that it is the holder's.
    return VekFields(holder).GetFeatures(kOwn).Locate(feature) ? S_OK : E_FAIL;
  }

 private:
  enum Mode { kHere = 0, kImported = 2 };

  // A view's own are those of its generation.
  VekISpecObject_var Holder() {
    // Null for a view that has no generation feature yet, so callers have to test the result.
    VekISpecObject_var feature = GetImpl(0);
    return VekIView_var(feature) ? VekFields(feature).GetFeature("HlrViewattr") : feature;
  }
  static void Append(const VekISpecObject_var& holder, const char* list, const VekUnicodeString& typeName,
                     VekListValVekBaseUnknown_var& found) {
    // A missing holder or attribute counts as an empty list.
    VekISpecAttribute_var attribute = holder ? holder->GetAttribute(list) : VekISpecAttribute_var();
    if (attribute) found.VekList1::Append(attribute->ListComponents(typeName.ToStdString().c_str()));
  }
};
VEK_EXTENSION(VekETechnoSpecs, VekCodeExtension, "DrwDrawing", "Sheet", "View", "HlrViewFeat")
VEK_ANSWERS(VekETechnoSpecs, VekIDrwTechnoSpec)
