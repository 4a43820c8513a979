// The places of the product structure that one view update went through, with the requests met there.
#pragma once

#include <memory>

#include "interfaces/view_links.h"
#include "platform/drafting/links.h"
#include "platform/products/filters.h"
#include "platform/products/structure.h"

// Filter results are read once, at construction, and hold for the life of the tree, across Reset
// too.
class VekDftGenUpdateBufferTreeImpl : public VekIDftGenUpdateBufferTree {
  VEK_COMPONENT(VekDftGenUpdateBufferTreeImpl)
 public:
  using FilterResults = VekListValVekIWSPPVSResult_var;
  // The root may be a product in any role; its occurrence, the scene and the filter results may be null.
  // Without filter results every place counts as selected.
  VekDftGenUpdateBufferTreeImpl(VekIPrdObject* root, VekIPLMNavOccurrence* rootOccurrence, VekIHlrView* view,
                                VekIPLMState* scene, const FilterResults* filterResults = nullptr);
  // Defined in the source file, where FilterTable is complete, as its unique_ptr needs for
  // deleting it.
  ~VekDftGenUpdateBufferTreeImpl() override;

  HRESULT Reset() override;
  HRESULT ReleaseVisuReps() override;
  HRESULT GetRootProduct(VekBaseUnknown_var& product) override;
  HRESULT GetRootNode(VekBaseUnknown_var& node) override;
  HRESULT GetView(VekBaseUnknown_var& view) override;
  // To be called before paths go in: a node inserted earlier gets no visual properties until its
  // path is inserted again.
  HRESULT InitGraphicalPropertiesServices() override;
  HRESULT GetAllGenRequests(Requests& requests) override;
  // Appends the requests of the given node as well as those below it; a null node gives E_FAIL.
  HRESULT GetAllGenRequestsUnder(VekIDftGenUpdateBufferNode* node, Requests& requests) override;
  HRESULT GetAllUnprocessedGenRequests(Requests& requests) override;
  HRESULT GetAllUnprocessedGenRequestsUnder(VekIDftGenUpdateBufferNode* node, Requests& requests) override;
  // A path that is known already leads to the node that stands there, with its specs computed
  // anew.
  HRESULT InsertPath(const Path& path, VekIDftGenUpdateBufferNode_var& node) override;
  HRESULT InsertPathUnder(VekIDftGenUpdateBufferNode* start, const Path& path,
                          VekIDftGenUpdateBufferNode_var& node) override;
  HRESULT AddGenRequest(VekIDftGenRequestWithMatrix* request, VekIDftGenUpdateBufferNode_var& node) override;
  HRESULT AddGenRequestUnder(VekIDftGenUpdateBufferNode* start, VekIDftGenRequestWithMatrix* request,
                             VekIDftGenUpdateBufferNode_var& node) override;
  HRESULT FindNodeForGenRequest(VekIDftGenRequestWithMatrix* request,
                                VekIDftGenUpdateBufferNode_var& node) override;
  HRESULT FindNodeForGenRequestUnder(VekIDftGenUpdateBufferNode* start, VekIDftGenRequestWithMatrix* request,
                                     VekIDftGenUpdateBufferNode_var& node) override;

 private:
  class FilterTable;
  HRESULT BuildRootNode();
  void BuildFilterTable(const FilterResults& results);
  bool AddFilteredPath(const VekListPtrVekIPLMComponent& components);

  // The reference of the product given to the constructor, which filter paths must name as their
  // first component.
  VekIPrdObject_var root_;
  // If null, AddFilteredPath looks one up for itself.
  VekIPLMNavOccurrence_var rootOccurrence_;
  // Null when there is no root product or no link to it could be made.
  VekIDftGenUpdateBufferNode_var rootNode_;
  VekIHlrView_var view_;
  VekIPLMState_var scene_;
  // Null until InitGraphicalPropertiesServices is called, and a later call keeps what is there.
  PLMIPersistentGraphicalPropertiesServices_var graphicalProperties_;
  std::unique_ptr<FilterTable> filterTable_;  // the places that workspace filters selected
};
