/*
 * Keeps a tree of the product places that a view update meets and decides at which node a
 * generation request is recorded. The constructor settles the root product, fills the table of
 * selected places if filter results came along, then makes the root node. Adding a request runs
 * through finding its node, which in turn inserts its path: missing nodes are made step by step
 * from a start node and the last one gets its specs. The same nodes are later walked from the top
 * to collect the requests. Without a root node, inserting and finding fail with E_FAIL.
 */
#include "links/scanned_tree.h"

#include "links/link_table.h"
#include "links/navigation_services.h"
#include "links/scanned_node.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/products/occurrences.h"

VEK_EXTENSION(VekDftGenUpdateBufferTreeImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenUpdateBufferTreeImpl, VekIDftGenUpdateBufferTree)

using Instances = VekListValVekIPrdObject_var;

// ---- Table of what workspace filters selected ----

static unsigned HashEntry(void* entry) {
  if (!entry) VekFatalError("AssertionFailed:NULL != DftLink", __FILE__, __LINE__);
  // The table hands back plain void pointers, so this cast and those in AreLinksEqual rely on
  // Insert passing exactly a VekIDftLinkableObject pointer.
  return VekHashOfTarget(*static_cast<VekIDftLinkableObject*>(entry));
}
static int AreLinksEqual(void* a, void* b) {
  auto *first = static_cast<VekIDftLinkableObject*>(a), *second = static_cast<VekIDftLinkableObject*>(b);
  if (!first) VekFatalError("AssertionFailed:NULL != DftLink1", __FILE__, __LINE__);
  if (!second) VekFatalError("AssertionFailed:NULL != DftLink2", __FILE__, __LINE__);
  return SUCCEEDED(first->Compare(second));
}

// Holds each link as long as it stands in the table.
class VekDftGenUpdateBufferTreeImpl::FilterTable {
 public:
  void Insert(const VekIDftLinkableObject_var& link) {
    // The table itself stores a bare pointer. A link that it takes in is also put into links_,
    // which keeps it alive; one that it refuses is not kept.
    if (table_.Insert(link.Get())) links_.push_back(link);
  }
  VekSysSimpleHashTable* Get() { return &table_; }

 private:
  VekSysSimpleHashTable table_{HashEntry, AreLinksEqual, 10};
  std::vector<VekIDftLinkableObject_var> links_;
};

// Makes one link for each beginning of the path, so the places on the way count as selected too.
// For root, A, B these are the root with an empty path, then A, then A and B. False means that the
// path could not be understood and that nothing of it was inserted.
bool VekDftGenUpdateBufferTreeImpl::AddFilteredPath(const VekListPtrVekIPLMComponent& components) {
  std::vector<VekIDftLinkableObject_var> links;
  Instances path;
  VekListPtrVekIPLMComponent below;
  // A copy: an occurrence looked up below serves this path alone, and rootOccurrence_ stays as the
  // constructor got it.
  VekIPLMNavOccurrence_var root = rootOccurrence_;
  auto link = [&](VekIPLMNavRepOccurrence* representation) {
    VekIDftLinkableObject_var made;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root_, path, representation, made.Receive());
    // A link that could not be made is left out here and shows up as a wrong count after the loop.
    if (made) links.push_back(made);
  };

  for (VekIPLMComponent* component : components) {
    VekBaseUnknown_var object = component;
    // The path has to start with the root product itself. If it starts with something else, no
    // link is made for that step, so the count comes out short and the path is refused.
    if (component == components[1]) {
      if (object == root_) {
        link(nullptr);
        if (!root) VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root_, root);
        continue;
      }
      VekSysLogAbend(
          "VekDftGenUpdateBufferTreeImpl : Impossible to retrieve the root for a PLM filter result !");
    } else if (VekIPLMNavInstance_var(object)) {
      // Two lists grow side by side: path holds the product instances for the links, below holds
      // the components from which the occurrence of a representation is found.
      path.Append(object);
      below.Append(component);
      link(nullptr);
    } else if (VekIPLMNavRepInstance_var(object)) {
      // A representation instance goes into below but not into path, because the link takes its
      // occurrence as a separate argument.
      below.Append(component);
      VekIPLMNavRepOccurrence_var representation = VekPLMOccurrenceWrapper(root, below).GetOccurrence();
      // Without an occurrence the whole path is dropped, its products included, but this does not
      // count as a failure: the results of the other paths stay valid.
      if (!representation) return true;
      link(representation);
    } else {
      VekSysLogAbend(
          "VekDftGenUpdateBufferTreeImpl : Impossible to build the path of first instances for a PLM filter "
          "result !");
    }
  }
  // One link is due for each component, the root included. Four components with three links mean
  // that a step failed.
  if (static_cast<int>(links.size()) != components.Size()) {
    VekSysLogAbend(
        "VekDftGenUpdateBufferTreeImpl : Unexpected number of validated PLM objects for a PLM filter result "
        "!");
    return false;
  }
  // Inserted only after the check, so a refused path leaves no part of itself in the table.
  for (const VekIDftLinkableObject_var& place : links) filterTable_->Insert(place);
  return true;
}

// All or nothing: one unreadable result or one refused path empties the table at the end. The
// loops still run to their end, which also frees each path that was handed out.
void VekDftGenUpdateBufferTreeImpl::BuildFilterTable(const FilterResults& results) {
  filterTable_ = std::make_unique<FilterTable>();
  bool complete = true;
  for (const VekIWSPPVSResult_var& result : results) {
    VekListPtr<VekListPtrVekIPLMComponent> paths;
    if (!result || FAILED(result->GetComponentPaths(paths))) {
      VekSysLogAbend("VekDftGenUpdateBufferTreeImpl : Impossible to retrieve the PLM filter results !");
      complete = false;
    }
    for (VekListPtrVekIPLMComponent* path : paths) {
      std::unique_ptr<VekListPtrVekIPLMComponent> owned(path);
      std::vector<VekIPLMComponent_var> components(path->Size());
      // The handles take the pointers over and let go of them after AddFilteredPath has used them.
      // Platform lists count from 1, hence i + 1.
      for (int i = 0; i < path->Size(); ++i) *components[i].Receive() = (*path)[i + 1];
      // An empty path is passed over and does not count as a failure.
      if (path->Size()) complete &= AddFilteredPath(*path);
    }
  }
  if (complete) return;
  // Nothing is shown rather than the wrong things.
  VekSysLogAbend(
      "VekDftGenUpdateBufferTreeImpl : A failure happened during the initialization of the hashtable of PLM "
      "filter results. The hashtable is cleared out !");
  // An empty table, not a null pointer: with null, InsertPathUnder would skip the filter and each
  // place would count as selected.
  filterTable_ = std::make_unique<FilterTable>();
}

// ---- The tree ----

VekDftGenUpdateBufferTreeImpl::VekDftGenUpdateBufferTreeImpl(VekIPrdObject* root,
                                                             VekIPLMNavOccurrence* rootOccurrence,
                                                             VekIHlrView* view, VekIPLMState* scene,
                                                             const FilterResults* filterResults)
    : rootOccurrence_(rootOccurrence), view_(view), scene_(scene) {
  // Has to come first, since both the filter table and the root node are built from root_.
  if (root) root->GetReference(VekIPrdObject::ClassId(), root_.ReceiveAny());
  if (filterResults) BuildFilterTable(*filterResults);
  BuildRootNode();
}
VekDftGenUpdateBufferTreeImpl::~VekDftGenUpdateBufferTreeImpl() {
  // Parent and child nodes hold handles on each other, so letting go of rootNode_ alone would not
  // take the tree apart.
  if (rootNode_) rootNode_->Detach();
}

HRESULT VekDftGenUpdateBufferTreeImpl::BuildRootNode() {
  // Cleared first, so that after a failure no node of the former tree is left as root.
  rootNode_ = nullptr;
  if (!root_) return E_FAIL;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(root_, Instances(), nullptr, link.Receive());
  if (link) rootNode_ = new VekDftGenUpdateBufferNodeImpl(link);
  if (rootNode_) return S_OK;
  VekSysLogAbend("VekDftGenUpdateBufferTreeImpl : Failed to initialize the root node !");
  return E_FAIL;
}

HRESULT VekDftGenUpdateBufferTreeImpl::Reset() {
  // Detached before BuildRootNode overwrites the handle. The root product, the view, the graphical
  // services and the filter table stay as they are.
  if (rootNode_) rootNode_->Detach();
  BuildRootNode();
  return S_OK;
}
HRESULT VekDftGenUpdateBufferTreeImpl::ReleaseVisuReps() {
  if (rootNode_) rootNode_->ReleaseVisuReps();
  return S_OK;
}

// The output is overwritten in either case, so E_FAIL comes with a null handle.
static HRESULT HandOut(const VekBaseUnknown_var& object, VekBaseUnknown_var& out) {
  out = object;
  return object ? S_OK : E_FAIL;
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetRootProduct(VekBaseUnknown_var& product) {
  return HandOut(root_, product);
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetRootNode(VekBaseUnknown_var& node) {
  return HandOut(rootNode_, node);
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetView(VekBaseUnknown_var& view) {
  return HandOut(view_, view);
}

HRESULT VekDftGenUpdateBufferTreeImpl::InitGraphicalPropertiesServices() {
  if (!graphicalProperties_)
    VekInstantiateComponent("PLMPersistentGraphicalPropertiesServices",
                            PLMIPersistentGraphicalPropertiesServices::ClassId(),
                            graphicalProperties_.ReceiveAny());
  return S_OK;
}

// ---- Walks: each node before its children ----

using Requests = VekIDftGenUpdateBufferTree::Requests;
using Collect = HRESULT (VekIDftGenUpdateBufferNode::*)(Requests&);
// The member pointer chooses which requests a node adds, so one walk serves both kinds. All nodes
// append to the same list, a parent ahead of what lies below it.
static HRESULT CollectBelow(const VekIDftGenUpdateBufferNode_var& node, Collect collect, Requests& requests) {
  if (!node) return E_FAIL;
  (node.Get()->*collect)(requests);
  VekListValVekBaseUnknown* children = nullptr;
  node->GetChildren(&children);
  // The caller owns the list of children, which is freed when the walk leaves this node.
  std::unique_ptr<VekListValVekBaseUnknown> owned(children);
  if (children)
    for (const VekBaseUnknown_var& child : *children) CollectBelow(child, collect, requests);
  return S_OK;
}

HRESULT VekDftGenUpdateBufferTreeImpl::GetAllGenRequests(Requests& requests) {
  return GetAllGenRequestsUnder(rootNode_, requests);
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetAllGenRequestsUnder(VekIDftGenUpdateBufferNode* node,
                                                              Requests& requests) {
  return CollectBelow(node, &VekIDftGenUpdateBufferNode::GetGenRequests, requests);
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetAllUnprocessedGenRequests(Requests& requests) {
  return GetAllUnprocessedGenRequestsUnder(rootNode_, requests);
}
HRESULT VekDftGenUpdateBufferTreeImpl::GetAllUnprocessedGenRequestsUnder(VekIDftGenUpdateBufferNode* node,
                                                                         Requests& requests) {
  return CollectBelow(node, &VekIDftGenUpdateBufferNode::GetUnprocessedGenRequests, requests);
}

// ---- Paths ----

// Occurrences stand for the instances that they show. False when something else is in the path.
static bool ToInstances(const Instances& path, Instances& instances) {
  for (const VekIPrdObject_var& step : path) {
    VekIPrdObject_var instance = step;
    if (VekIPLMNavOccurrence_var occurrence = step)
      occurrence->GetRelatedObject(VekIPrdObject::ClassId(), instance.ReceiveAny());
    else if (VekIPLMNavRepOccurrence_var representation = step)
      representation->GetRelatedObject(VekIPrdObject::ClassId(), instance.ReceiveAny());
    else if (!VekIPLMNavInstance_var(step) && !VekIPLMNavRepInstance_var(step)) {
      VekSysLogAbend("VekDftGenUpdateBufferTreeImpl : Insert of an invalid path of instances !");
      return false;
    }
    // A step whose occurrence names no instance is left out, which makes the result shorter than
    // the path but not invalid.
    if (instance) instances.Append(instance);
  }
  return true;
}

static Instances PathOf(VekIDftLinkableObject* link) {
  Instances path;
  link->GetPathOfInstances(path);
  // The representation goes last, as in the paths that ToInstances gives, so the two can be
  // compared step by step.
  if (VekIPrdObject_var representation = link->GetRepInstance()) path.Append(representation);
  return path;
}

HRESULT VekDftGenUpdateBufferTreeImpl::InsertPath(const Path& path, VekIDftGenUpdateBufferNode_var& node) {
  return rootNode_ ? InsertPathUnder(rootNode_, path, node) : E_FAIL;
}

// The path counts from the root even when start lies deeper, and has to begin with the path of
// start. With start at A, B, the path A, B, C, D adds C and D, the path A, B gives start itself,
// and A, C is refused. The node handle must be null on entry.
HRESULT VekDftGenUpdateBufferTreeImpl::InsertPathUnder(VekIDftGenUpdateBufferNode* start, const Path& path,
                                                       VekIDftGenUpdateBufferNode_var& node) {
  if (!root_ || !rootNode_ || node) return E_FAIL;
  if (!start) return E_INVALIDARG;
  VekBaseUnknown_var place;
  start->GetLinkableObject(place);
  VekIDftLinkableObject_var link = place;
  if (!link) return E_FAIL;
  const Instances before = PathOf(link);
  Instances instances;
  // The sizes are compared first because std::equal reads as many steps from instances as before
  // has.
  if (!ToInstances(path, instances) || before.Size() > instances.Size() ||
      !std::equal(before.begin(), before.end(), instances.begin()))
    return E_INVALIDARG;

  VekIDftGenUpdateBufferNode_var reached = start;
  for (int i = before.Size() + 1; i <= instances.Size(); ++i) {
    VekIDftGenUpdateBufferNode_var child;
    // AddChild answers S_FALSE for a child that was there already. That is no failure, so paths
    // with a common beginning share their nodes.
    if (FAILED(reached->AddChild(rootOccurrence_, instances[i], child)) || !child) return E_INVALIDARG;
    reached = child;
  }
  // From here on just the end of the path is asked to compute, not the nodes passed on the way.
  reached->ComputeMappingSpecs(view_);
  reached->ComputeUncutInSections();
  if (graphicalProperties_)
    reached->ComputeVisProperties(rootOccurrence_, graphicalProperties_, scene_, view_);
  // Without a table the node keeps its initial -1, which FindNodeForGenRequestUnder does not treat
  // as rejected.
  if (filterTable_) reached->ComputeInFilterResults(filterTable_->Get());
  node = reached;
  return S_OK;
}

// ---- Requests ----

HRESULT VekDftGenUpdateBufferTreeImpl::FindNodeForGenRequest(VekIDftGenRequestWithMatrix* request,
                                                             VekIDftGenUpdateBufferNode_var& node) {
  return rootNode_ ? FindNodeForGenRequestUnder(rootNode_, request, node) : E_FAIL;
}

// Not a mere lookup: the path is inserted, and its nodes stay even if the answer is S_FALSE. That
// answer means that the request is not wanted here or is known already, and node is then left
// null.
HRESULT VekDftGenUpdateBufferTreeImpl::FindNodeForGenRequestUnder(VekIDftGenUpdateBufferNode* start,
                                                                  VekIDftGenRequestWithMatrix* request,
                                                                  VekIDftGenUpdateBufferNode_var& node) {
  if (!root_ || !rootNode_ || node) return E_FAIL;
  VekBaseUnknown_var object;
  Instances* path = nullptr;
  if (!start || !request || FAILED(request->GetGenRequest(object)) || !object ||
      FAILED(request->GetAbsolutePathOfInstances(&path)) || !path)
    return E_INVALIDARG;
  std::unique_ptr<Instances> owned(path);
  // A separate handle, so the caller's node is set only when the request may be added.
  VekIDftGenUpdateBufferNode_var reached;
  if (FAILED(InsertPathUnder(start, *path, reached))) return E_INVALIDARG;

  if (reached->GetInFilterResults() == 0) return S_FALSE;
  int use = reached->GetUseSpec();
  VekIDftGenRequestWithMatrixInternal_var internal = request;
  // The spec of the node wins. Only when it is -1 is the request asked, and if that gives no
  // answer either, -1 passes, since just 0 refuses. A node with 1 accepts a request that says 0
  // itself.
  if (use == -1 && internal) use = internal->GetUseWhenProjected();
  if (use == 0 || reached->HasGenRequest(request)) return S_FALSE;
  node = reached;
  return S_OK;
}

HRESULT VekDftGenUpdateBufferTreeImpl::AddGenRequest(VekIDftGenRequestWithMatrix* request,
                                                     VekIDftGenUpdateBufferNode_var& node) {
  return rootNode_ ? AddGenRequestUnder(rootNode_, request, node) : E_FAIL;
}
HRESULT VekDftGenUpdateBufferTreeImpl::AddGenRequestUnder(VekIDftGenUpdateBufferNode* start,
                                                          VekIDftGenRequestWithMatrix* request,
                                                          VekIDftGenUpdateBufferNode_var& node) {
  HRESULT rc = FindNodeForGenRequestUnder(start, request, node);
  // S_FALSE and errors go to the caller unchanged, and nothing is added then.
  return rc == S_OK && node ? node->AddGenRequest(request) : rc;
}
