// The links of a view to the 3D objects that it shows.
#pragma once

#include <optional>

#include "platform/drafting/links.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekIDftInternalGenMultiFilteredView);

// The instances that lead to all links of a view. They never end at a linked object itself.
class CommonWay {
 public:
  using Links = VekIDftGenViewLinks::Links;
  // `links` may have grown since the last call, at its end: only those are looked at.
  const VekListValVekIPrdObject_var& Of(const Links& links);
  // One of them is gone.
  void Remove(const Links& others);

 private:
  void Add(VekIDftLinkableObject* link);

  int known_ = 0;
  VekListValVekIPrdObject_var way_;
};

// What any kind of view links has in common: the operations that only combine others. The rest is refused.
class VekDftGenViewLinksAdpt : public VekIDftGenViewLinks {
  VEK_COMPONENT(VekDftGenViewLinksAdpt)
 public:
  HRESULT AddPositiveLink(VekBaseUnknown*) override { return E_NOTIMPL; }
  HRESULT GetPositiveLinks(Links&) override { return E_NOTIMPL; }
  HRESULT GetPositiveLinks(const IID&, VekIUnknownList**) override { return E_NOTIMPL; }
  HRESULT RemoveLink(VekBaseUnknown*) override { return E_NOTIMPL; }
  HRESULT RemoveAllLinks() override { return E_NOTIMPL; }
  // Answers the first link that cannot be added; the others are there.
  HRESULT ReplacePositiveLinks(const Links& links) override;
  HRESULT CopyLinksTo(VekIDftGenViewLinks* target) override;
  HRESULT CopyGenFiltersTo(VekIDftGenViewLinks*) override { return E_NOTIMPL; }

  HRESULT SetReferenceFeature(VekBaseUnknown*, bool) override { return E_NOTIMPL; }
  HRESULT ComputeReferenceFeature() override;
  HRESULT GetReferenceFeature(const IID&, void**) override { return E_NOTIMPL; }
  HRESULT GetReferencePosition(VekMathTransformation&) override { return E_NOTIMPL; }
  bool HasRootInfo() override { return false; }
  bool IsAnOldPositioningMode() override { return false; }
  HRESULT GetRootContext(VekIPrdObject** root) override;
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence**) override { return E_NOTIMPL; }
  HRESULT SetRootOccurrence(VekIPLMNavOccurrence*) override { return E_NOTIMPL; }

  HRESULT ValuateDocStamp(int) override { return E_NOTIMPL; }
  HRESULT GetStoredDocStamp(int*) override { return E_NOTIMPL; }
  HRESULT GetProductUpdateStampForDimension(VekIProduct* product, int* stamp) override;

  HRESULT GetPositiveEntryFeatures(Links& entries) override;
  HRESULT GetPositiveEntryFeatures(const IID& iid, VekIUnknownList** entries) override;
  HRESULT GetPositiveEntryFeaturesFromGenFilters(Links&) override { return E_NOTIMPL; }
  HRESULT GetPositiveEntryFeaturesFromGenFilters(const IID&, VekIUnknownList**) override { return E_NOTIMPL; }

  HRESULT GetNbBrokenLinks(unsigned*) override { return E_NOTIMPL; }
  HRESULT GetPointedDocumentType(VekUnicodeString*) override { return E_NOTIMPL; }
  HRESULT ResetCache() override { return E_NOTIMPL; }

 protected:
  // For these positive links, which are not empty.
  HRESULT SetReferenceOf(const Links& links, CommonWay& way);
};

// The links that a view keeps in its drawing.
class VekDftGenViewLinksExt : public VekDftGenViewLinksAdpt,
                              public VekIDftExternalLinkForOpen,
                              public VekIDrwUndoRedo {
  VEK_COMPONENT(VekDftGenViewLinksExt, VekDftGenViewLinksAdpt)
 public:
  HRESULT AddPositiveLink(VekBaseUnknown* object) override;
  HRESULT GetPositiveLinks(Links& links) override;
  HRESULT GetPositiveLinks(const IID& iid, VekIUnknownList** objects) override;
  HRESULT RemoveLink(VekBaseUnknown* object) override;
  HRESULT RemoveAllLinks() override;
  HRESULT CopyGenFiltersTo(VekIDftGenViewLinks* target) override;

  HRESULT SetReferenceFeature(VekBaseUnknown* object, bool rootInfo) override;
  HRESULT GetReferenceFeature(const IID& iid, void** out) override;
  HRESULT GetReferencePosition(VekMathTransformation& transformation) override;
  bool HasRootInfo() override;
  bool IsAnOldPositioningMode() override;
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) override;
  HRESULT SetRootOccurrence(VekIPLMNavOccurrence* occurrence) override;

  HRESULT ValuateDocStamp(int stamp) override;
  HRESULT GetStoredDocStamp(int* stamp) override;

  HRESULT GetPositiveEntryFeaturesFromGenFilters(Links& entries) override;
  HRESULT GetPositiveEntryFeaturesFromGenFilters(const IID& iid, VekIUnknownList** entries) override;

  HRESULT GetNbBrokenLinks(unsigned* count) override;
  HRESULT GetPointedDocumentType(VekUnicodeString* type) override;
  HRESULT ResetCache() override;

  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;
  void AfterUndoRedo() override;

 private:
  // The positive links as they were last followed.
  struct Followed {
    int count = 0;  // of all, broken ones too
    Links links;
    unsigned broken = 0;
    bool harmless = true;           // no target is really gone
    unsigned workspaceFilters = 0;  // which count as broken while the session is offline
    std::vector<unsigned> hashes;   // of the links, as far as somebody searched them
    CommonWay way;
  };

  VekISpecObject_var Father();
  VekIDftInternalGenMultiFilteredView_var Filters();
  bool IsRefused();
  const Followed& Follow();
  // Goes on behind the last link that was followed.
  void FollowNew();
  static HRESULT Check(const Followed& found);
  HRESULT CheckLinks();
  bool KnowsLinks();
  int Find(VekIDftLinkableObject* link);
  HRESULT RenewReference();
  VekIDftLinkableObject_var ReadReference();
  HRESULT ComputeStamp(int& stamp);

  std::optional<Followed> followed_;
  VekIPLMNavOccurrence_var rootOccurrence_;
};
