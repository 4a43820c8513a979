// Records of what the user changed of a view, kept with the view: here the older kind, and what both kinds
// share.
#pragma once

#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"

// S_OK stands for yes and E_FAIL for no wherever a record is asked what it is.
inline HRESULT VekYesNo(bool yes) {
  return yes ? S_OK : E_FAIL;
}

// What a kind of record does not keep answers E_NOTIMPL.
class VekMappingElementExt : public VekSpecObjectExt, public VekIDftGen2DTo3DStabilizer {
 public:
  HRESULT SetProduct(VekIDftLinkableObject*) override { return E_NOTIMPL; }
  HRESULT GetProduct(VekIDftLinkableObject**) override { return E_NOTIMPL; }
  HRESULT SetUseSpec(int) override { return E_NOTIMPL; }
  HRESULT GetUseSpec(int*) override { return E_NOTIMPL; }
  HRESULT SetCutSpec(int) override { return E_NOTIMPL; }
  HRESULT GetCutSpec(int*) override { return E_NOTIMPL; }
  HRESULT SetHiddenSpec(int) override { return E_NOTIMPL; }
  HRESULT GetHiddenSpec(int*) override { return E_NOTIMPL; }
  HRESULT SetBackgroundSpec(int) override { return E_NOTIMPL; }
  HRESULT GetBackgroundSpec(int*) override { return E_NOTIMPL; }
  HRESULT SetGMEOperatorReference(const VekISpecObject_var&) override { return E_NOTIMPL; }
  HRESULT GetGMEOperatorReference(VekISpecObject_var&) override { return E_NOTIMPL; }
  HRESULT SetGMEOperSegmentNumber(int) override { return E_NOTIMPL; }
  HRESULT GetGMEOperSegmentNumber(int&) override { return E_NOTIMPL; }
  HRESULT ResetCache() override { return S_OK; }

 protected:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // A link out of the drawing; null when it is not set or leads nowhere. Position 0 is the single link.
  // `status`: a VekDfsLinkStatus, set when the link leads nowhere.
  VekIDftLinkableObject_var Resolve(const char* attribute, int position = 0, int* status = nullptr);
  // The view's link to the product that the record stands for.
  VekIDftGenExternalLink_var ProductLink() { return Fields().GetFeature("RefProduct"); }
  HRESULT KeepProductLink(VekIDftLinkableObject* product);
};

// Stands for the items of one thread, or for a whole product whose look or use in the view was changed.
class VekGenItemMappingElt : public VekMappingElementExt {
  VEK_COMPONENT(VekGenItemMappingElt, VekSpecObjectExt)
 public:
  HRESULT SetProduct(VekIDftLinkableObject* product) override { return KeepProductLink(product); }
  HRESULT GetProduct(VekIDftLinkableObject** product) override;
  HRESULT SetUseSpec(int specification) override { return SetSpec(kUse, specification); }
  HRESULT GetUseSpec(int* specification) override { return GetSpec(kUse, specification); }
  HRESULT SetCutSpec(int specification) override { return SetSpec(kCut, specification); }
  HRESULT GetCutSpec(int* specification) override;
  HRESULT SetHiddenSpec(int specification) override { return SetSpec(kHiddenLines, specification); }
  HRESULT GetHiddenSpec(int* specification) override { return GetSpec(kHiddenLines, specification); }
  HRESULT SetBackgroundSpec(int specification) override { return SetSpec(kBackground, specification); }
  HRESULT GetBackgroundSpec(int* specification) override { return GetSpec(kBackground, specification); }
  HRESULT SetDeleted(int deleted) override;
  HRESULT IsDeleted() override { return VekYesNo(Fields().GetInteger("DeletedByUser") != 0); }
  HRESULT GetElementType(int& type) override;
  HRESULT IsProductValuated() override { return VekYesNo(Fields().GetFeature("RefProduct") != nullptr); }

  // What the items are: hidden lines, contours of a section.
  enum Style : unsigned { kHidden = 1, kFromSection = 2 };
  void SetStyle(unsigned style) { Fields().SetInteger("DrawItemSpecs", static_cast<int>(style)); }
  HRESULT IsHidden() { return VekYesNo(Fields().GetInteger("DrawItemSpecs") & kHidden); }
  HRESULT IsFromSection() { return VekYesNo(Fields().GetInteger("DrawItemSpecs") & kFromSection); }
  HRESULT IsFromK1() { return VekYesNo(Fields().Has("LinkK1")); }
  HRESULT GetThreadStabilizer(VekISpecObject** stabilizer);
  // E_FAIL when no link of the view owns the stabilizer; it is kept all the same.
  HRESULT SetThreadStabilizer(const VekISpecObject_var& stabilizer);
  // Where the items come from: a representation or product as the view sees it. May be null.
  VekIDftLinkableObject_var GetRepOccurrence();
  // 1 while it is attached to the 3D model, else -1.
  int InternalUpdate();

 private:
  enum Spec { kUse = 1, kCut, kHiddenLines, kBackground };
  HRESULT SetSpec(Spec spec, int value);
  HRESULT GetSpec(Spec spec, int* value);
};
VEK_HANDLES(VekGenItemMappingElt);
