// The links of a view that need no drawing yet: what would it show, and when did that change last?
#pragma once

#include "links/view_links.h"
#include "platform/drafting/generation_spec.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

class VekDftGenTmpViewLinks : public VekDftGenViewLinksAdpt, public VekIDrwGenServicesAccess {
  VEK_COMPONENT(VekDftGenTmpViewLinks, VekDftGenViewLinksAdpt)
 public:
  VekDftGenTmpViewLinks() = default;
  // The view that the links stand for, which may be null, and the stamp that it was drawn with.
  VekDftGenTmpViewLinks(int stamp, VekIDftGenView* view) : storedStamp_(stamp), view_(view) {}

  // A filter that the user made is replaced by what it selects. A null object counts as a broken link.
  HRESULT AddPositiveLink(VekBaseUnknown* object) override;
  HRESULT AddLink(VekBaseUnknown* object) override { return AddPositiveLink(object); }
  HRESULT GetPositiveLinks(Links& links) override;
  // S_FALSE when only some of the linked objects answer.
  HRESULT GetPositiveLinks(const IID& iid, VekIUnknownList** objects) override;
  HRESULT GetNbBrokenLinks(unsigned* count) override;

  // Whether it is a root makes no difference here.
  HRESULT SetReferenceFeature(VekBaseUnknown* object, bool rootInfo) override;
  HRESULT GetReferenceFeature(const IID& iid, void** out) override;
  bool IsAnOldPositioningMode() override { return oldPositioning_; }
  HRESULT SetOldPositioningMode(bool old) {
    oldPositioning_ = old;
    return S_OK;
  }
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) override;
  HRESULT SetRootOccurrence(VekIPLMNavOccurrence* occurrence) override;

  // Writes the stamp into the drawing's view; 0 computes it. E_NOTIMPL without a view.
  HRESULT ValuateDocStamp(int stamp) override;
  HRESULT GetStoredDocStamp(int* stamp) override;
  HRESULT GetView(VekIDftGenView** view);
  // Around all that the links lead to.
  HRESULT GetBoundingBox(VekDftGenContext* context, VekMathBox** box) override;

 private:
  void ComputeRootOccurrence(const VekIPrdObject_var& root);

  Links links_;
  VekIPLMNavOccurrence_var rootOccurrence_;
  VekBaseUnknown_var reference_;
  unsigned broken_ = 0;
  int storedStamp_ = 0;
  VekIDftGenView_var view_;
  bool oldPositioning_ = false;
};
