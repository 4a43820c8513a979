// Leads from a 2D element out of the drawing: to the 3D feature that it shows, and to the product in which it
// is seen.
#pragma once

#include "interfaces/early_objects.h"
#include "platform/drafting/links.h"
#include "platform/features/behaviour.h"

// An early object; what its links resolve to is kept until ResetData.
class VekDrwExternalLinkExt : public VekSpecObjectExt,
                              public VekIDftGenExternalLink,
                              public VekIDftGenResetData,
                              public VekIDrwUndoRedo {
  VEK_COMPONENT(VekDrwExternalLinkExt, VekSpecObjectExt)
 public:
  // What a link leads to.
  enum Kind { kProduct = 0, kFeature = 1, kObjects = 2, kFeatureOnly = 3, kUnknown = 4 };

  // Null when the product cannot be obtained; use the overload with a result code to learn why.
  VekIProduct_var GetProduct() override;
  HRESULT GetProductLink(VekIDftLinkableObject** link) override;
  HRESULT GetProduct(VekIProduct** product) override;
  // `second` may be null if it is not wanted. The result tells only about the first link, so
  // `second` has to be tested separately.
  HRESULT GetLinkedObjects(VekIDftLinkableObject** first, int load, VekIDftLinkableObject** second) override;
  HRESULT GetLinkedFeatures(VekISpecObject** first, int load, VekISpecObject** second,
                            VekIProduct** firstProduct, VekIProduct** secondProduct) override;
  HRESULT SetProductLink(VekIDftLinkableObject* link) override;
  HRESULT SetLinkedObjects(VekIDftLinkableObject* first, VekIDftLinkableObject* second) override;
  HRESULT GetPosition(VekMathTransformation& transformation) override;
  // Returns the existing transformation if object and name are already known; otherwise it creates
  // one that this link owns.
  HRESULT AddTransfoStable(VekIDftLinkableObject* object, const VekString& name, const IID& iid, void** out,
                           const VekMathTransformation* transformation) override;
  HRESULT SetFlag(bool flag) override;
  HRESULT IsFlagSet() override;
  HRESULT GetTransfoStables(const IID& iid, VekIUnknownList** transformations) override;
  HRESULT SetFeatureStamp(int stamp) override;
  // Both comparisons return S_OK for equal and S_FALSE for different, so SUCCEEDED does not tell
  // the two apart.
  HRESULT IsDifferentFrom(VekIDftLinkableObject* product, VekIDftLinkableObject* feature,
                          VekIDftLinkableObject* object, const VekString& name) override;
  HRESULT IsDifferentFromLink(VekIDftGenExternalLink* other) override;
  HRESULT SetLinkKind(int kind) override;
  HRESULT GetLinkKind(int* kind) override;
  HRESULT GetTechResIdentifier(VekUnicodeString* identifier) override;
  HRESULT SetTechResIdentifier(const VekUnicodeString& identifier) override;
  // The numbers are positions in the list of second links, whose position 1 is served by
  // GetLinkedObjects.
  HRESULT SetSecondLink2(VekIDftLinkableObject* link) override { return SetSecondLink(link, 2); }
  HRESULT SetSecondLink3(VekIDftLinkableObject* link) override { return SetSecondLink(link, 3); }
  HRESULT GetSecondLink2(VekIDftLinkableObject** link, int load) override {
    return GetSecondLink(link, load, 2);
  }
  HRESULT GetSecondLink3(VekIDftLinkableObject** link, int load) override {
    return GetSecondLink(link, load, 3);
  }
  HRESULT HasSecondLink2() override { return HasSecondLink(2); }
  HRESULT HasSecondLink3() override { return HasSecondLink(3); }
  HRESULT MigrateProductLink() override;
  HRESULT ResetData() override;
  // Undo and redo can change the stored links, which makes the kept targets stale.
  void AfterUndoRedo() override { ResetData(); }
  HRESULT IsShared() override;
  HRESULT CheckLinks() override;
  HRESULT CreateExternalData(bool evolved) override;

 private:
  // Can be null, so callers test the result before they touch fields or open a modification.
  VekIEarlySpec_var Early() { return GetImpl(0); }
  // `status` may be null.
  VekIDftLinkableObject_var Resolve(const char* attribute, int position, int load, int* status = nullptr);
  HRESULT Link(const char* attribute, VekIDftLinkableObject* target, int position = 0);
  VekIDftLinkableObject_var FindTechnologicalResult();
  bool IsBroken(const char* attribute);
  HRESULT SetSecondLink(VekIDftLinkableObject* link, int position);
  HRESULT GetSecondLink(VekIDftLinkableObject** link, int load, int position);
  HRESULT HasSecondLink(int position);
  VekListValVekBaseUnknown_var TransfoStables();

  // Filled by the first successful GetProduct and dropped by SetProductLink and ResetData.
  VekIProduct_var product_;
  // Null means not resolved yet or not found; either way the next getter tries again. The second
  // links at positions 2 and 3 are not kept here.
  VekIDftLinkableObject_var first_, second_, productLink_;
  // Copy of the kind held in the flags, set by SetLinkKind or worked out by GetLinkKind while it
  // is still kUnknown.
  int kind_ = kUnknown;
};
