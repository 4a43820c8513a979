// The cumulated stamp of a view's links, which tells whether the view is up to date.
#pragma once

#include <memory>
#include <vector>

#include "interfaces/view_links.h"
#include "loading/view_preview.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/links.h"

VEK_HANDLES(VekIDftGenVersion);
VEK_HANDLES(VekISpecObject);

// What the stamp of a link depends on: the key under which it is kept while views are tested.
class VekDftTSData : public virtual VekBaseUnknown, public VekDrwGenBufferKey {
  VEK_COMPONENT(VekDftTSData)
 public:
  using Links = VekListValVekIDftLinkableObject_var;
  VekDftTSData() = default;
  // What is null counts 0.
  VekDftTSData(VekIDftLinkableObject* link, VekIDftGenVersion* version, const vekDftGenRepPolicy* policy,
               const int* algorithms);
  // Several workspace filters, which are seen as one.
  VekDftTSData(const Links& links, VekIDftGenVersion* version, const vekDftGenRepPolicy* policy,
               const int* algorithms);

  int IsEqual(const VekBaseUnknown* other) const override;
  std::size_t GetHash() const override;

  // Null for several links.
  VekIDftLinkableObject* GetLink() const { return isList_ || !links_.Size() ? nullptr : links_[1].Get(); }
  const Links& GetLinks() const { return links_; }
  int GetVersion() const { return version_; }
  int GetAlgorithms() const { return algorithms_; }

 private:
  Links links_;
  bool isList_ = false;
  int version_ = 0, policy_ = 0, algorithms_ = 0;
};

// The links of one view under one context, from InitUse to EndUse.
class VekDftViewLinkAnalyzerBuffer : public VekIDftGenViewLinksAnalyzer {
  VEK_COMPONENT(VekDftViewLinkAnalyzerBuffer)
 public:
  explicit VekDftViewLinkAnalyzerBuffer(VekIDftGenViewLinks* links);
  VekDftGenContext* GetGenContext() const { return context_; }

  HRESULT InitUse(VekDftGenContext* context) override;
  HRESULT EndUse(VekDftGenContext* context) override;
  HRESULT GetCumulatedTS(VekDftGenContext* context, int& stamp, int& second) override;
  HRESULT GetPrevisualisationRep(VekDftGenContext* context, Vek3DRep** rep, int& state) override;
  HRESULT ReleasePrevisualisationRep(VekDftGenContext* context) override;
  HRESULT GetBoundingBox(VekDftGenContext* context, VekMathBox** box) override;
  HRESULT GetRelativeTransformation(VekDftGenContext* context, VekBaseUnknown* support,
                                    VekBaseUnknown* object, VekMathTransformation** transformation) override;
  HRESULT GetObjectTransformation(VekDftGenContext* context, VekBaseUnknown* object,
                                  VekMathTransformation** transformation, int mode) override;

 private:
  VekISpecObject_var View() const;
  HRESULT ComputePreview();
  int GetLinkTS(VekDftTSData* key, VekDrwGenBuffer* known);
  int GetFeatureTS(VekBaseUnknown* target);
  int GetPathOfInstancesTS(const VekDftTSData& key);
  int GetMultiPVSTS(const VekDftTSData::Links& links);

  VekIDftGenViewLinks* viewLinks_;  // which have this buffer
  VekDftTSData::Links links_;       // the entry features
  bool ready_ = false;              // no link is broken
  VekDftGenContext_var context_;
  ViewPreview preview_;
};

// Gives each view its analyzer: one buffer for each context that compares equal.
class VekDftGenViewLinksAnalyzerExt : public VekIDftGenViewLinksAnalyzer, public VekIDftGenLinksUse {
  VEK_COMPONENT(VekDftGenViewLinksAnalyzerExt)
 public:
  bool IsInUse() override { return !uses_.empty(); }
  HRESULT InitUse(VekDftGenContext* context) override;
  HRESULT EndUse(VekDftGenContext* context) override;
  HRESULT GetCumulatedTS(VekDftGenContext* context, int& stamp, int& second) override;
  HRESULT GetPrevisualisationRep(VekDftGenContext* context, Vek3DRep** rep, int& state) override;
  HRESULT ReleasePrevisualisationRep(VekDftGenContext* context) override;
  HRESULT GetBoundingBox(VekDftGenContext* context, VekMathBox** box) override;
  HRESULT GetRelativeTransformation(VekDftGenContext* context, VekBaseUnknown* support,
                                    VekBaseUnknown* object, VekMathTransformation** transformation) override;
  HRESULT GetObjectTransformation(VekDftGenContext* context, VekBaseUnknown* object,
                                  VekMathTransformation** transformation, int mode) override;

 private:
  struct Use {
    VekHandle<VekDftViewLinkAnalyzerBuffer> buffer;
    int count = 0;
  };
  std::vector<Use>::iterator Find(VekDftGenContext* context);
  template <class... Parameters, class... Arguments>
  HRESULT Ask(HRESULT (VekDftViewLinkAnalyzerBuffer::*operation)(VekDftGenContext*, Parameters...),
              VekDftGenContext* context, Arguments&&... arguments);

  std::vector<Use> uses_;
};
