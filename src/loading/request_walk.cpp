// How requests lead to requests, and the places of both in the product.
#include "links/scene_services.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/view_services.h"
#include "platform/runtime/system.h"
#include "startup/alias.h"
#include "startup/drafting_settings.h"
#include "startup/traces.h"

namespace {

constexpr char kDefaultStyle[] = "DefaultGenerativeStyle.xml";

VekIStandardManager_var FindStandardManager(VekDftGenContext* context) {
  VekBaseUnknown_var drawing = context->GetCurrentDrawing();
  // The active working form stands in when the context has no drawing. If that gives nothing
  // linkable either, the manager is null.
  if (!drawing) VekDftEditorToolbox::GetActiveWorkingForm(VekBaseUnknown::ClassId(), drawing.ReceiveAny());
  VekILinkableObject_var linkable = drawing;
  return linkable ? VekIStandardManager_var(linkable->GetContainer()) : VekIStandardManager_var();
}

// Without a view, its values are those of the usual style.
HRESULT UseDefaultStyle(VekBaseUnknown* object, VekDftGenContext* context) {
  VekIStandardManager_var manager = FindStandardManager(context);
  if (ReadDraftingSetting("DrwQuickPreview", 0) || !manager) return E_FAIL;
  VekIDftGenGVSReader_var reader = new VekDftGenGVSReaderImpl;
  if (FAILED(VekIDftGenGVSReaderInternal_var(reader)->DefineAccess(kDefaultStyle, manager))) return E_FAIL;
  // The reader is set before the object is tried. S_FALSE therefore means that the context can
  // read the style while the object has no access of its own; E_FAIL means that the context was
  // left as it was.
  context->SetGVSAccess(reader);
  VekIDftGenParamAccess_var ofObject = object;
  if (!ofObject || FAILED(ofObject->DefineAccess(kDefaultStyle, manager))) return S_FALSE;
  context->SetGenParamAccess(ofObject);
  return S_OK;
}

}  // namespace

bool VekDrwGenDataRetriever::UsesStyle() {
  // Asked once and then remembered, so later changes of the setting are not seen. A failed query
  // counts as no and is remembered too.
  if (!usesStyle_) {
    bool uses = false;
    usesStyle_ = SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(view_, uses)) && uses;
  }
  return *usesStyle_;
}

HRESULT VekDrwGenDataRetriever::SetStyleAccessOfContext(VekBaseUnknown* object, VekDftGenContext* context) {
  if (!object || !context) return E_INVALIDARG;
  VekIDftGenGVSReader_var reader;
  // A context that already has a reader keeps it, and just the access of the object is added.
  // Contexts copied from a parent take this way when the copy carries the reader. The style
  // setting is not asked again here.
  if (SUCCEEDED(context->GetGVSAccess(reader.Receive())) && reader) {
    VekIDftGenParamAccess_var ofObject = object;
    VekIDftGenGVSReaderInternal_var details = reader;
    if (!ofObject) return S_FALSE;
    VekIDftGenView_var view;
    // The view of the context decides how the object gets its access. Without one, the default
    // style is opened with the manager of the existing reader, or with null if the reader lacks
    // the internal interface.
    HRESULT answer =
        SUCCEEDED(VekDftGenContextToolbox::GetGenerativeView(context, view.Receive()))
            ? ofObject->SetViewForGVSAccess(view)
            : ofObject->DefineAccess(kDefaultStyle, details ? details->GetStandardManager() : nullptr);
    if (FAILED(answer)) return S_FALSE;
    context->SetGenParamAccess(ofObject);
    return S_OK;
  }
  if (!UsesStyle()) return E_FAIL;
  return view_ ? VekDftGVSToolbox::TransformContextForGVSAccess(object, context)
               : UseDefaultStyle(object, context);
}

VekDftGenContext_var VekDrwGenDataRetriever::CreateChildContext(VekBaseUnknown* object,
                                                                const VekDftGenContext& context) {
  VekDftGenContext_var child = new VekDftGenContext(context);
  SetStyleAccessOfContext(object, child);
  return child;
}

// One context serves a request and all below it: each request sets its place anew.
HRESULT VekDrwGenDataRetriever::RecurseRequests(Request* request, VekDftGenContext* context, Node* node,
                                                VekDrwSelectiveLoadingItem& item) {
  VekIDftGenRequestWithMatrixInternal_var parent = request;
  VekBaseUnknown_var object;
  // The order matters: the context is moved to the request first, then style access is set, and
  // only then are the children listed with it.
  if (!parent || FAILED(parent->GetGenRequest(object)) || !object ||
      FAILED(VekDftGenRequestServices::TransformContext(context, request)))
    return E_FAIL;
  SetStyleAccessOfContext(object, context);
  Requests children;
  // Failing to list children is not an error of the request itself, so the answer is still S_OK
  // and nothing is added below it.
  if (FAILED(VekDftGenRequestServices::GetPublicGenRequest(context, requestFactory_, request, children)))
    return S_OK;
  ++depth_;
  for (const VekIDftGenRequestWithMatrix_var& childRequest : children) {
    VekIDftGenRequestWithMatrixInternal_var child = childRequest;
    // The handle is reused for the child's object; from here on it no longer holds that of the
    // parent.
    if (!child || FAILED(child->GetGenRequest(object)) || !object) continue;
    DumpRequest(child);
    child->ComputeGVSSpecValues(parent, feature_);
    VekIDftGenUpdateBufferNode_var childNode = GetNodeOfRequest(child, node);
    if (!childNode) continue;
    // Set before the descent, since the recursive call reads the mark from this child to pass it
    // on to the next level.
    if (parent->IsLinkOnTool()) child->SetLinkOnTool();
    // The list is flat and runs depth first. If A has B below it and D is a sibling of A, the
    // order is A, B, D.
    item.below.push_back(child);
    RecurseRequests(child, context, childNode, item);
  }
  --depth_;
  return S_OK;
}

// ---- Places ----

VekIDftGenUpdateBufferNode_var VekDrwGenDataRetriever::GetNodeOfRequest(Request* request, Node* parent) {
  VekIDftGenUpdateBufferNode_var node;
  // A null parent is treated as a failed search below it, so the search in the whole tree follows
  // in both cases.
  HRESULT answer = parent ? tree_->AddGenRequestUnder(parent, request, node) : E_FAIL;
  if (FAILED(answer)) answer = tree_->AddGenRequest(request, node);
  if (FAILED(answer))
    VekAssertionFailed("BOOL IS FALSE",
                       "VekDrwGenDataRetriever : Invalid GenRequestWithMatrix for the tree buffer", __FILE__,
                       __LINE__);
  // A success code other than S_OK gives no node and no assertion; RecurseRequests then skips the
  // child with all below it.
  return answer == S_OK ? node : VekIDftGenUpdateBufferNode_var();
}

VekIDftGenUpdateBufferNode_var VekDrwGenDataRetriever::GetNodeOfPath(const Path& path, Node* parent) {
  VekListValVekIPrdObject instances;
  instances.Append(path);
  VekIDftGenUpdateBufferNode_var node;
  HRESULT answer = parent ? tree_->InsertPathUnder(parent, instances, node) : E_FAIL;
  if (FAILED(answer)) answer = tree_->InsertPath(instances, node);
  if (FAILED(answer) || !node)
    VekAssertionFailed("BOOL IS FALSE",
                       "VekDrwGenDataRetriever : Invalid path of first instances for the tree buffer",
                       __FILE__, __LINE__);
  return node;
}

void VekDrwGenDataRetriever::DumpRequest(Request* request) {
  if (!VekDevelopmentStage() || !Trace::GEN_DRW_GETRESULT.IsActive()) return;
  VekUnicodeString prefix;
  // The base is six dashes and each level adds three. RecurseRequests raises the depth before it
  // dumps, so the first children below a request at depth 0 get nine.
  for (int i = 0; i < depth_ + 2; ++i) prefix = prefix + "---";
  VekBaseUnknown_var object;
  request->GetGenRequest(object);
  const VekTrace& trace = Trace::GEN_DRW_GETRESULT;
  trace.TraPutLN(prefix + "o Genreq :" + GetAliasOf(object) + " [IsA : " + (object ? object->IsA() : "") +
                 "]");
  VekListValVekIPrdObject_var* path = nullptr;
  request->GetAbsolutePathOfInstances(&path);
  std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
  VekUnicodeString line = prefix + "-----Current instances path is :";
  if (path)
    for (const VekIPrdObject_var& instance : *path)
      line = line + (VekIAlias_var(instance) ? GetAliasOf(instance) : VekUnicodeString("ERROR")) + "|";
  trace.TraPutLN(line);
}
