// Listeners to changes of links and representations, and the tree of what one update generates.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekRep;
class VekSysSimpleHashTable;
class VekVisPropertiesValues;
VEK_HANDLES(VekDbiObservable);
VEK_HANDLES(PLMIPersistentGraphicalPropertiesServices);
VEK_HANDLES(VekIDftGenRequestWithMatrix);
VEK_HANDLES(VekIDftGenUpdateBufferNode);
VEK_HANDLES(VekIHlrView);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIPLMState);
VEK_HANDLES(VekIPrdObject);

// Listens for its observers, from the first that arrives to the last that leaves.
class VekIDftGenListener : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenListener)
  virtual HRESULT AddObserver(VekBaseUnknown* observer) = 0;
  virtual HRESULT RemoveObserver(VekBaseUnknown* observer) = 0;
  // E_FAIL without observers.
  virtual HRESULT GetObservableServices(VekDbiObservable*& observable) = 0;
  virtual HRESULT StartListening() = 0;
  virtual HRESULT StopListening() = 0;
};
VEK_HANDLES(VekIDftGenListener);

// Beside the analyzer of a view's links.
class VekIDftGenLinksUse : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenLinksUse)
  // Whether somebody has begun to use it, in whatever context, and not ended yet.
  virtual bool IsInUse() = 0;
};
VEK_HANDLES(VekIDftGenLinksUse);

// A place of the product structure, with the requests to generate there. Values are -1 until they are
// computed.
class VekIDftGenUpdateBufferNode : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenUpdateBufferNode)
  virtual HRESULT GetLinkableObject(VekBaseUnknown_var& object) = 0;
  // A new list, which the caller deletes. E_FAIL without children.
  virtual HRESULT GetChildren(VekListValVekBaseUnknown** children) = 0;
  virtual bool HasGenRequests() = 0;
  virtual HRESULT GetGenRequests(VekListValVekIDftGenRequestWithMatrix& requests) = 0;
  virtual HRESULT GetUnprocessedGenRequests(VekListValVekIDftGenRequestWithMatrix& requests) = 0;
  virtual int GetUseSpec() = 0;
  virtual int GetCutSpec() = 0;
  virtual int GetResolvedCutSpec() = 0;
  virtual int GetHiddenSpec() = 0;
  virtual int GetBackgroundSpec() = 0;
  virtual int GetUncutInSections() = 0;
  virtual HRESULT GetVisProperties(VekVisPropertiesValues& values) = 0;
  virtual HRESULT GetVisuRepForFiltering(VekRep** representation) = 0;
  // Of the bodies that stand here, before they are placed. None when only the representation tells.
  virtual std::vector<VekMathBox> GetBodyBoxes() = 0;
  virtual int GetFilterStatus() = 0;
  virtual void SetFilterStatus(bool kept) = 0;
  virtual unsigned char GetLoadMark() = 0;
  virtual void SetLoadMark(unsigned char mark) = 0;
  virtual int GetInFilterResults() = 0;
  // Parents and children hold each other: whoever drops the tree detaches its root first.
  virtual HRESULT Detach() = 0;
  virtual HRESULT ReleaseVisuReps() = 0;
  virtual HRESULT AddChild(VekIPLMNavOccurrence* rootOccurrence, VekBaseUnknown* instance,
                           VekIDftGenUpdateBufferNode_var& child) = 0;
  virtual bool HasGenRequest(VekIDftGenRequestWithMatrix* request) = 0;
  virtual HRESULT AddGenRequest(VekIDftGenRequestWithMatrix* request) = 0;
  virtual HRESULT ComputeMappingSpecs(VekIHlrView* view) = 0;
  virtual HRESULT ComputeUncutInSections() = 0;
  virtual HRESULT ComputeVisProperties(VekIPLMNavOccurrence* rootOccurrence,
                                       PLMIPersistentGraphicalPropertiesServices* services,
                                       VekIPLMState* state, VekIHlrView* view) = 0;
  virtual HRESULT ComputeInFilterResults(VekSysSimpleHashTable* filterResults) = 0;
  virtual int GetPLMExtensionState1() = 0;
  virtual int GetPLMExtensionState2() = 0;
};

class VekIDftGenUpdateBufferTree : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenUpdateBufferTree)
  using Requests = VekListValVekIDftGenRequestWithMatrix;
  using Path = VekListValVekIPrdObject;
  virtual HRESULT Reset() = 0;
  virtual HRESULT ReleaseVisuReps() = 0;
  virtual HRESULT GetRootProduct(VekBaseUnknown_var& product) = 0;
  virtual HRESULT GetRootNode(VekBaseUnknown_var& node) = 0;
  virtual HRESULT GetView(VekBaseUnknown_var& view) = 0;
  virtual HRESULT InitGraphicalPropertiesServices() = 0;
  virtual HRESULT GetAllGenRequests(Requests& requests) = 0;
  virtual HRESULT GetAllGenRequestsUnder(VekIDftGenUpdateBufferNode* node, Requests& requests) = 0;
  virtual HRESULT GetAllUnprocessedGenRequests(Requests& requests) = 0;
  virtual HRESULT GetAllUnprocessedGenRequestsUnder(VekIDftGenUpdateBufferNode* node, Requests& requests) = 0;
  // The node of the path below the root, or below `start`; made when there is none yet.
  virtual HRESULT InsertPath(const Path& path, VekIDftGenUpdateBufferNode_var& node) = 0;
  virtual HRESULT InsertPathUnder(VekIDftGenUpdateBufferNode* start, const Path& path,
                                  VekIDftGenUpdateBufferNode_var& node) = 0;
  virtual HRESULT AddGenRequest(VekIDftGenRequestWithMatrix* request,
                                VekIDftGenUpdateBufferNode_var& node) = 0;
  virtual HRESULT AddGenRequestUnder(VekIDftGenUpdateBufferNode* start, VekIDftGenRequestWithMatrix* request,
                                     VekIDftGenUpdateBufferNode_var& node) = 0;
  virtual HRESULT FindNodeForGenRequest(VekIDftGenRequestWithMatrix* request,
                                        VekIDftGenUpdateBufferNode_var& node) = 0;
  virtual HRESULT FindNodeForGenRequestUnder(VekIDftGenUpdateBufferNode* start,
                                             VekIDftGenRequestWithMatrix* request,
                                             VekIDftGenUpdateBufferNode_var& node) = 0;
};
VEK_HANDLES(VekIDftGenUpdateBufferTree);
