// One place of the scanned tree. There is a node for each instance of the product: it keeps little, and makes
// its link only when somebody asks for it.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "interfaces/view_links.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/links.h"
#include "platform/products/filters.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/properties.h"

VEK_HANDLES(VekDftGenUpdateBufferNodeImpl);

// Objects by the identity of another one: searched while they are few, looked up in a table from then on.
template <class T>
class VekIdentityList {
 public:
  T* Find(VekBaseUnknown* key) const {
    if (table_) {
      auto found = table_->find(key);
      return found == table_->end() ? nullptr : found->second;
    }
    for (const auto& [known, object] : items_)
      if (known == key) return object;
    return nullptr;
  }
  void Add(VekBaseUnknown* key, T* object) {
    constexpr std::size_t kMany = 16;
    items_.emplace_back(key, object);
    if (table_) {
      (*table_)[key] = object;
    } else if (items_.size() >= kMany) {
      table_ = std::make_unique<std::unordered_map<VekBaseUnknown*, T*>>();
      for (const auto& [known, other] : items_) (*table_)[known] = other;
    }
  }
  bool IsEmpty() const { return items_.empty(); }
  const std::vector<std::pair<VekBaseUnknown*, VekHandle<T>>>& GetAll() const { return items_; }

 private:
  std::vector<std::pair<VekBaseUnknown*, VekHandle<T>>> items_;
  std::unique_ptr<std::unordered_map<VekBaseUnknown*, T*>> table_;
};

// Of a representation; null for anything else.
VekIContainer_var FindContent(const VekBaseUnknown_var& object);

class VekDftGenUpdateBufferNodeImpl : public VekIDftGenUpdateBufferNode {
  VEK_COMPONENT(VekDftGenUpdateBufferNodeImpl)
 public:
  // The place of the root product. Others are made by AddChild.
  explicit VekDftGenUpdateBufferNodeImpl(VekIDftLinkableObject* root);
  ~VekDftGenUpdateBufferNodeImpl() override;

  HRESULT GetLinkableObject(VekBaseUnknown_var& object) override;
  HRESULT GetChildren(VekListValVekBaseUnknown** children) override;
  bool HasGenRequests() override { return !requests_.IsEmpty(); }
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
  std::vector<VekMathBox> GetBodyBoxes() override;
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
  struct Visualisation;

  VekDftGenUpdateBufferNodeImpl(VekDftGenUpdateBufferNodeImpl* parent, VekBaseUnknown* instance);
  // From the root down to this place, the representation instance at its end included.
  VekListValVekIPrdObject_var ListPath() const;
  bool IsRepresentation() const;
  // Of the product that stands here.
  VekIPrdObject_var GetReference() const;
  VekIDftLinkableObject_var Link();
  VekVisPropertiesValues OwnVisProperties(VekIPLMNavOccurrence* rootOccurrence,
                                          PLMIPersistentGraphicalPropertiesServices* services,
                                          VekIPLMState* scene, VekIHlrView* view);

  VekDftGenUpdateBufferNodeImpl_var parent_;  // also when the tree is gone: it tells where the node stood
  VekBaseUnknown_var object_;                 // an instance; of the root its product
  VekIDftLinkableObject_var link_;
  VekIdentityList<VekDftGenUpdateBufferNodeImpl> children_;  // by their instances
  VekIdentityList<VekIDftGenRequestWithMatrix> requests_;    // by the objects that they generate
  // Shared along the way down while nothing is added.
  std::shared_ptr<const VekVisPropertiesValues> properties_;
  std::unique_ptr<Visualisation> visualisation_;
  Sections sections_;
  Mapping mapping_;
  bool mappingIsKnown_ = false, sectionsAreKnown_ = false;
  signed char filterStatus_ = -1, inFilterResults_ = -1;
  unsigned char loadMark_ = 0;
};
