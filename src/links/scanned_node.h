// One place of the scanned tree. There is a node for each instance of the product: it keeps little, and makes
// its link only when somebody asks for it.
#pragma once

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "interfaces/view_links.h"
#include "platform/drafting/links.h"
#include "platform/products/filters.h"
#include "platform/visualisation/properties.h"

VEK_HANDLES(VekDftGenUpdateBufferNodeImpl);

class VekDftGenUpdateBufferNodeImpl : public VekIDftGenUpdateBufferNode {
  VEK_COMPONENT(VekDftGenUpdateBufferNodeImpl)
 public:
  // The place of the root product. Others are made by AddChild.
  explicit VekDftGenUpdateBufferNodeImpl(VekIDftLinkableObject* root);
  ~VekDftGenUpdateBufferNodeImpl() override;

  HRESULT GetLinkableObject(VekBaseUnknown_var& object) override;
  HRESULT GetChildren(VekListValVekBaseUnknown** children) override;
  bool HasGenRequests() override { return requests_ != nullptr; }
  HRESULT GetGenRequests(VekListValVekIDftGenRequestWithMatrix& requests) override;
  HRESULT GetUnprocessedGenRequests(VekListValVekIDftGenRequestWithMatrix& requests) override;
  int GetUseSpec() override { return mapping_.use; }
  int GetCutSpec() override { return mapping_.cut; }
  int GetResolvedCutSpec() override { return mapping_.cut == 2 ? 0 : mapping_.cut; }
  int GetHiddenSpec() override { return mapping_.hidden; }
  int GetBackgroundSpec() override { return mapping_.background; }
  int GetUncutInSections() override { return sections_.uncut; }
  HRESULT GetVisProperties(VekVisPropertiesValues& values) override;
  HRESULT GetVisuRepForFiltering(VekRep** representation) override;
  int GetFilterStatus() override { return filterStatus_; }
  void SetFilterStatus(bool kept) override { filterStatus_ = kept; }
  unsigned char GetLoadMark() override { return loadMark_; }
  void SetLoadMark(unsigned char mark) override { loadMark_ = mark; }
  int GetInFilterResults() override { return inFilterResults_; }
  HRESULT Detach() override;
  HRESULT ReleaseVisuReps() override;
  // S_FALSE when the child was there already.
  HRESULT AddChild(VekIPLMNavOccurrence* rootOccurrence, VekBaseUnknown* instance,
                   VekIDftGenUpdateBufferNode_var& child) override;
  bool HasGenRequest(VekIDftGenRequestWithMatrix* request) override;
  HRESULT AddGenRequest(VekIDftGenRequestWithMatrix* request) override;
  HRESULT ComputeMappingSpecs(VekIHlrView* view) override;
  HRESULT ComputeUncutInSections() override;
  HRESULT ComputeVisProperties(VekIPLMNavOccurrence* rootOccurrence,
                               PLMIPersistentGraphicalPropertiesServices* services, VekIPLMState* scene,
                               VekIHlrView* view) override;
  HRESULT ComputeInFilterResults(VekSysSimpleHashTable* filterResults) override;
  int GetPLMExtensionState1() override { return sections_.firstState; }
  int GetPLMExtensionState2() override { return sections_.secondState; }

 private:
  // -1: nobody said anything.
  struct Mapping {
    signed char use = -1, cut = -1, hidden = -1, background = -1;
  };
  struct Sections {
    int uncut = -1, firstState = -1, secondState = -1;
  };
  struct Requests {
    VekListValVekIDftGenRequestWithMatrix list;
    std::unordered_set<VekBaseUnknown*> objects;  // that they generate
  };
  struct Visualisation;
  // Where the node stands, also when the tree is gone.
  struct Place {
    std::shared_ptr<const Place> above;  // none for the root
    VekBaseUnknown_var object;           // an instance; of the root its product

    bool IsRepresentation() const;
    VekIPrdObject_var GetReference() const;  // of the product that stands here
    // From the root down, the representation instance at its end included.
    VekListValVekIPrdObject_var ListPath() const;
  };

  VekDftGenUpdateBufferNodeImpl(VekDftGenUpdateBufferNodeImpl* parent, VekBaseUnknown* instance);
  VekDftGenUpdateBufferNodeImpl* FindChild(VekBaseUnknown* instance) const;
  VekIDftLinkableObject_var Link();
  VekVisPropertiesValues OwnVisProperties(VekIPLMNavOccurrence* rootOccurrence,
                                          PLMIPersistentGraphicalPropertiesServices* services,
                                          VekIPLMState* scene, VekIHlrView* view);

  VekDftGenUpdateBufferNodeImpl* parent_ = nullptr;
  std::shared_ptr<const Place> place_;
  VekIDftLinkableObject_var link_;
  std::vector<VekDftGenUpdateBufferNodeImpl_var> children_;
  std::unique_ptr<std::unordered_map<VekBaseUnknown*, VekDftGenUpdateBufferNodeImpl*>>
      index_;  // of many children
  std::unique_ptr<Requests> requests_;
  std::shared_ptr<const VekVisPropertiesValues>
      properties_;  // shared along the way down while nothing is added
  std::unique_ptr<Visualisation> visualisation_;
  Sections sections_;
  Mapping mapping_;
  bool mappingIsKnown_ = false, sectionsAreKnown_ = false;
  signed char filterStatus_ = -1, inFilterResults_ = -1;
  unsigned char loadMark_ = 0;
};
