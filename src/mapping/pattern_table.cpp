// The table that a view keeps for each 3D object that it cuts: which pattern fills its areas, and which state
// of the material's pattern that was.
#include "early_items/shape_pattern.h"
#include "links/navigation_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/features/undo_visitors.h"
#include "platform/products/structure.h"
#include "platform/styles/styles.h"
#include "platform/visualisation/events.h"
#include "view_spec/drafting_material.h"

using Keys = VekKeySetDraftCatalog;

namespace {

// The chosen field is written as 0 when it is first read, and the stamp field is added when a
// stamp is first set.
constexpr char kPattern[] = "Pattern", kChosen[] = "PatternNotFromMaterial", kStamp[] = "MaterStamp",
               kImported[] = "PX1ToPX2Imported";

// Any other stamp is the update stamp that the material's pattern had when it was last taken, so
// these two must be tested before a stamp is compared.
enum MaterialStamp { kNeverTaken = 0, kNoMaterial = 1 };
// What questions about the material are answered.
enum Answer { kNo = 0, kYes = 1, kUnknown = 2 };

}  // namespace

// The lasting data are attributes of the feature. The four handles at the end only cache what was
// read from them, and a null handle means that the next getter looks again. Code that changes the
// attributes by another way than the setters must therefore drop the handles as well.
class VekPatternMappingTable : public VekSpecObjectExt,
                               public VekIPatternMappingTable,
                               public VekIDftExternalLinkForOpen,
                               public VekIDrwUndoRedo {
  VEK_COMPONENT(VekPatternMappingTable, VekSpecObjectExt)
 public:
  // ---- The 3D object
  HRESULT GetDftLink(VekIDftLinkableObject** link) override;
  void SetDftLink(VekIDftLinkableObject* link) override;
  VekILinkableObject_var GetPart() override;
  VekIProduct_var GetProduct() override;
  int IsSameTable(VekBaseUnknown* other) override;
  HRESULT MigrateImportedPart() override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;

  // ---- Its pattern
  VekISpecObject_var GetPattern() override;
  void SetPattern(const VekISpecObject_var& pattern) override;
  int IsPatternNotFromMaterial() override;
  void SetPatternNotFromMaterial(int chosen) override { Fields().SetInteger(kChosen, chosen); }
  HRESULT GetNbPointingElements(int* count) override;

  // ---- Its material
  void SetMaterStamp(int stamp) override;
  int GetMaterStamp() override { return Fields().GetInteger(kStamp); }
  HRESULT UpdateMaterStamp() override;
  int IsPatternUpToDate() override;
  int CompareMaterStamp() override;
  int GetCutPatternOrigin() override;

  // Undo changes the attributes beneath the cached handles. All four are dropped here, so the next
  // getter reads the restored values.
  void AfterUndoRedo() override {
    Forget();
    pattern_ = nullptr;
  }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekISpecAttrAccess_var Access() { return GetImpl(0); }
  VekIDftLinkableObject_var ResolvePart(int flavour, int flag);
  // The pattern is left out on purpose of scope: MigrateImportedPart changes the 3D object only,
  // and the cached pattern stays valid there.
  void Forget() {
    link_ = nullptr;
    part_ = nullptr;
    product_ = nullptr;
  }
  // Below 0 the table only says that it is to stay.
  bool IsChosenByUser() { return IsPatternNotFromMaterial() > 0; }

  VekISpecObject_var pattern_;
  VekILinkableObject_var part_;
  VekIProduct_var product_;
  VekIDftLinkableObject_var link_;
};
VEK_EXTENSION(VekPatternMappingTable, VekDataExtension, "PatternMappingTable")
VEK_ANSWERS(VekPatternMappingTable, VekIPatternMappingTable)
VEK_ANSWERS(VekPatternMappingTable, VekISpecObject)
VEK_ANSWERS(VekPatternMappingTable, VekINavigateObject)
VEK_ANSWERS(VekPatternMappingTable, LifeCycleObject)
VEK_ANSWERS(VekPatternMappingTable, VekIDftExternalLinkForOpen)
VEK_ANSWERS(VekPatternMappingTable, VekIDrwUndoRedo)

// ---- The 3D object ----

VekIDftLinkableObject_var VekPatternMappingTable::ResolvePart(int flavour, int flag) {
  // The link stays null when the key is missing or has no value, so callers test the handle and
  // not a return code.
  VekIDftLinkableObject_var link;
  const VekISpecAttrAccess_var access = Access();
  const VekISpecAttrKey_var key = Keys::GetKeyPatternMappingTablePart(access);
  if (key && access->HasValue(key))
    VekDfsLinksToolbox::GetExternalObject(access, key, 0, flavour, flag, nullptr, link.Receive());
  return link;
}

// There are three sources, in this order: the cached link, a link built from part and product for
// older tables, and the link stored under the part key. Only the last one is cached here; that of
// an older table is built anew at each call.
HRESULT VekPatternMappingTable::GetDftLink(VekIDftLinkableObject** link) {
  if (!link) return E_INVALIDARG;
  const VekISpecAttrAccess_var access = Access();
  // Older tables name part and product apart.
  const VekISpecAttrKey_var product = Keys::GetKeyPatternMappingTableProduct(access);
  // The cached link is tested first, so one given through SetDftLink wins over a product attribute
  // that is still there from before.
  if (!link_ && product && access->HasValue(product))
    return VekDfsLinksToolbox::BuildDftLinkOcc(GetPart(), GetProduct(), nullptr, link);
  if (!link_) link_ = ResolvePart(3, 0);
  return link_ ? link_.GiveTo(link) : E_FAIL;
}

// A null link is ignored and the table keeps what it has. Otherwise the attribute is written first
// and the caches are filled from the same link, which saves GetPart and GetProduct from resolving
// it again.
void VekPatternMappingTable::SetDftLink(VekIDftLinkableObject* link) {
  if (!link) return;
  const VekISpecAttrAccess_var access = Access();
  VekDfsLinksToolbox::SetExternalObject(link, access, Keys::GetKeyPatternMappingTablePart(access));
  link_ = link;
  part_ = link->GetLinkedObject(0);
  if (const VekIProduct_var product = link->GetProduct()) product_ = product;
}

// This goes to ResolvePart and not to GetDftLink, because GetDftLink calls GetPart and GetProduct
// for older tables and the two would call each other without end.
VekILinkableObject_var VekPatternMappingTable::GetPart() {
  if (!part_)
    if (const VekIDftLinkableObject_var link = ResolvePart(2, 1)) part_ = link->GetLinkedObject(0);
  return part_;
}
VekIProduct_var VekPatternMappingTable::GetProduct() {
  if (!product_)
    if (const VekIDftLinkableObject_var link = ResolvePart(3, 1)) product_ = link->GetProduct();
  return product_;
}

// Two different tables are the same only when both take their pattern from the material and have
// equal part and product. Any value but 0 in the chosen field rules this out, also one below 0.
int VekPatternMappingTable::IsSameTable(VekBaseUnknown* other) {
  if (!other) return kNo;
  if (IsEqual(other)) return kYes;
  VekIPatternMappingTable_var table = other;
  if (!table || IsPatternNotFromMaterial() || table->IsPatternNotFromMaterial()) return kNo;
  // The two getters come first because they fill part_ and product_, which are compared after
  // them. A table that lacks either one equals no other table.
  return GetPart() && GetProduct() && part_.IsEqual(table->GetPart()) &&
         product_.IsEqual(table->GetProduct());
}

// From then on it stands for the product's representation, and no longer for an element in it.
HRESULT VekPatternMappingTable::MigrateImportedPart() {
  // Only a table that bears the import mark is changed. For others the caches are dropped and the
  // result is S_OK.
  const VekISpecObject_var table = GetImpl(0);
  HRESULT rc = S_OK;
  if (table->GetAttribute(kImported)) {
    VekListValVekIDftLinkableObject_var representations;
    if (const VekIPrdObject_var product = GetProduct())
      VekDftGenNavigationServices::GetFavoriteRepInstancesFromPrdObject(product, representations,
                                                                        vekDftGenRepPolicy(0));
    // The list counts from 1, so this is the first representation, or null when the product is
    // missing or has none.
    const VekIDftLinkableObject_var link =
        representations.Size() ? representations[1] : VekIDftLinkableObject_var();
    // With a null link this call does nothing: the old part attribute stays and the result becomes
    // E_FAIL.
    SetDftLink(link);
    rc = link ? S_OK : E_FAIL;
    // The mark goes in either case, so a second call finds nothing to migrate.
    table->RemoveAttribute(kImported);
  }
  // This also drops the product that was resolved through the old link, and the next getter starts
  // from the attribute.
  Forget();
  return rc;
}

HRESULT VekPatternMappingTable::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys,
                                                 int* count, unsigned char* mandatory) {
  // Nothing is written to the outputs before the arguments and the key have been checked.
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  const VekISpecAttrAccess_var own = Access();
  const VekISpecAttrKey_var key = Keys::GetKeyPatternMappingTablePart(own);
  if (!key) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  // The array comes from new[] and no pointer to it is kept here, so releasing it falls to the
  // caller.
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 0;
  return own.GiveTo(access);
}

// ---- Its pattern ----

VekISpecObject_var VekPatternMappingTable::GetPattern() {
  // While the field is empty the handle stays null, and each call reads the field again.
  if (!pattern_) pattern_ = Fields().GetFeature(kPattern);
  return pattern_;
}

void VekPatternMappingTable::SetPattern(const VekISpecObject_var& pattern) {
  // The former one is deleted.
  if (const VekISpecAttribute_var attribute = VekISpecObject_var(GetImpl(0))->GetAttribute(kPattern))
    attribute->SetSpecObject(pattern);
  pattern_ = pattern;
  VekRedrawAreas(Access());
}

// A mere question can write here: a field that is not set yet becomes 0. A caller that must not
// change the table has to keep this in mind, and IsSameTable, UpdateMaterStamp and
// IsPatternUpToDate all may come this way.
int VekPatternMappingTable::IsPatternNotFromMaterial() {
  if (!Fields().IsSet(kChosen)) Fields().SetInteger(kChosen, 0);
  return Fields().GetInteger(kChosen);
}

// S_OK means that something points at the table, S_FALSE that nothing does. When counting fails
// the count is already 0, and the result is E_FAIL.
HRESULT VekPatternMappingTable::GetNbPointingElements(int* count) {
  if (!count) return E_INVALIDARG;
  *count = 0;
  const int pointing = VekDftCleanToolbox::GetNbFeaturePointingElements(GetImpl(0));
  if (pointing < 0) return E_FAIL;
  *count = pointing;
  return pointing ? S_OK : S_FALSE;
}

// ---- Its material ----

void VekPatternMappingTable::SetMaterStamp(int stamp) {
  constexpr int kInput = 1;
  const VekISpecAttribute_var attribute =
      VekISpecObject_var(GetImpl(0))->AddAttribute(kStamp, VekIntegerAttribute, kInput);
  if (attribute) attribute->SetInteger(stamp);
}

// Takes over the present stamp of the material's pattern. S_FALSE means that there is no material
// to follow. With stamp 5 stored and the pattern now at 8, a chosen value of 0 or -1 leads to 8
// and S_OK, whereas 1 gives E_FAIL and leaves 5.
HRESULT VekPatternMappingTable::UpdateMaterStamp() {
  const int stamp = GetMaterStamp();
  if (stamp == kNoMaterial) return S_FALSE;
  VekIDftLinkableObject_var link;
  if (stamp == kNeverTaken || IsChosenByUser() || FAILED(GetDftLink(link.Receive()))) return E_FAIL;
  const VekISpecObject_var pattern = FindMaterialPattern(link);
  if (!pattern) return E_FAIL;
  SetMaterStamp(pattern->GetUpdateStamp());
  return S_OK;
}

// Stamps are compared for equality only, so an older one counts as a difference just like a newer
// one. Without a pattern to compare with the answer is kUnknown.
int VekPatternMappingTable::CompareMaterStamp() {
  VekIDftLinkableObject_var link;
  GetDftLink(link.Receive());
  const VekISpecObject_var pattern = FindMaterialPattern(link);
  if (!pattern) return kUnknown;
  return pattern->GetUpdateStamp() == GetMaterStamp() ? kYes : kNo;
}

// The special stamps are settled first, then the user's choice, which holds whatever became of the
// material. Stamp 1 gives kYes and 0 gives kUnknown, even for a chosen pattern. Stamp 5 against a
// pattern at 8 gives kNo, or kYes when the user chose.
int VekPatternMappingTable::IsPatternUpToDate() {
  const int stamp = GetMaterStamp();
  if (stamp == kNoMaterial) return kYes;
  if (stamp == kNeverTaken) return kUnknown;
  return IsChosenByUser() ? kYes : CompareMaterStamp();
}

int VekPatternMappingTable::GetCutPatternOrigin() {
  // These share the return value with kUnknown, which is 2, so a further origin must not use that
  // number.
  constexpr int kOfStandard = 0, kOfMaterial = 1;
  VekISpecObject_var father = pattern_;
  // The loop stops at a missing father. The null handle then passes through the casts below and
  // ends as kUnknown.
  for (int i = 0; father && i < 3; ++i) father = father->GetFather();  // the table, the generation, the view
  VekIDftElementWithStandard_var view = VekIView_var(father);
  VekIDrwStandard_var standard = view ? view->GetStandard() : VekIDftStandard_var();
  VekUnicodeString origin;
  if (!standard || FAILED(standard->GetString("View.Generation.MaterialCutPattern", origin))) return kUnknown;
  if (origin == "Standard") return kOfStandard;
  if (origin != "Material") return kUnknown;
  // Even where the standard asks for the material's pattern, a table without a material counts as
  // filled from the standard.
  return GetMaterStamp() == kNoMaterial ? kOfStandard : kOfMaterial;
}

// ---- Undo ----

class VekPatternMappingTableUndoVisitor : public VekRichUndoVisitor {
  VEK_COMPONENT(VekPatternMappingTableUndoVisitor, VekRichUndoVisitor)
 public:
  using VekRichUndoVisitor::VekRichUndoVisitor;

 protected:
  // SetPattern redraws the areas itself, but an undo does not pass through it, so the same call is
  // made here.
  HRESULT Process() override {
    VekRedrawAreas(GetOwner());
    return S_OK;
  }
};
VEK_EXTENSION(VekPatternMappingTableUndoVisitor, VekStandalone)
VEK_ANSWERS(VekPatternMappingTableUndoVisitor, VekIUndoVisitor)

class VekPatternMappingTableVisuAppUndo : public VekRichAppUndoExt,
                                          public VekIPatternMappingTableVisuAppUndo {
  VEK_COMPONENT(VekPatternMappingTableVisuAppUndo, VekRichAppUndoExt)
 protected:
  VekRichUndoVisitor* CreateVisitor(VekTransSynthesis* synthesis, int undoMode) override {
    return new VekPatternMappingTableUndoVisitor(synthesis, GetImpl(0), undoMode);
  }
};
VEK_EXTENSION(VekPatternMappingTableVisuAppUndo, VekDataExtension, "PatternMappingTable")
VEK_ANSWERS(VekPatternMappingTableVisuAppUndo, VekIPatternMappingTableVisuAppUndo)
VEK_ANSWERS(VekPatternMappingTableVisuAppUndo, VekIRichAppUndo)
