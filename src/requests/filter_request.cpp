/*
 * Answers a view in one of two ways. When the first link of the context is an extractable view
 * info, an Extraction walks the component paths of the filter's result and gathers requests in
 * three lists, which HandOut joins into one array with a path and, where one can be computed, a
 * placement for each. Otherwise the services answer with the filtered root. Read has to run before
 * HandOut, which fails when nothing was gathered.
 */
#include "requests/filter_request.h"

#include "links/data_toolbox.h"
#include "links/pvs_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/math/transformations.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "startup/traces.h"

VEK_EXTENSION(VekPVSGenRequestImpl, VekCodeExtension, "PLMWspSpecPVS", "PCCMemPLMWspSpecPVS",
              "OSM_PLMWspSpecPVS")
VEK_ANSWERS(VekPVSGenRequestImpl, VekIDftGenRequest)
VEK_ANSWERS(VekPVSGenRequestImpl, VekIDftPublicGenRequest)

namespace {

using Path = VekListValVekIPrdObject_var;

// One thing to generate, and the instances that lead to it.
struct Selected {
  VekBaseUnknown_var request;
  Path path;

  // The path counts as well as the request, so one request reached along two paths makes two
  // entries. Both ends are given to the comparison, so that paths of different length are unequal
  // instead of being read past their end.
  bool operator==(const Selected& other) const {
    return request == other.request &&
           std::equal(path.begin(), path.end(), other.path.begin(), other.path.end());
  }
};

// Lists all that a filter selects: representations, what extensions of the products add, and what the
// applications of their disciplines do.
class Extraction {
 public:
  explicit Extraction(VekDftGenContext& context)
      : root_(context.GetRootOccurrence()), context_(new VekDftGenContext(context)) {}

  void Read(VekIWSPPVS* filter) {
    VekIWSPPVSResult_var result;
    VekListPtr<VekListPtrVekIPLMComponent> paths;
    if (FAILED(VekDftGenPVSServices::GetPVSResult(filter, result)) || !result ||
        FAILED(result->GetComponentPaths(paths)))
      return;
    for (VekListPtrVekIPLMComponent* received : paths) {
      // Each inner list is deleted at the end of its round. Writing through Receive puts the bare
      // pointer into the handle without counting it again, so the vector takes over the reference
      // that came with the list.
      std::unique_ptr<VekListPtrVekIPLMComponent> owned(received);
      std::vector<VekIPLMComponent_var> components;
      for (VekIPLMComponent* component : *received) *components.emplace_back().Receive() = component;
      ReadPath(components);
    }
  }

  HRESULT HandOut(VekDftGenRequestWithMatrix** requests, int* count) const {
    // The order of the result is fixed here: representations first, then extensions, then what
    // providers gave.
    std::vector<Selected> all = representations_;
    all.insert(all.end(), fromExtensions_.begin(), fromExtensions_.end());
    all.insert(all.end(), fromProviders_.begin(), fromProviders_.end());
    if (all.empty()) return E_FAIL;
    HRESULT rc = E_FAIL;
    *count = static_cast<int>(all.size());
    *requests = new VekDftGenRequestWithMatrix[all.size()];
    for (std::size_t i = 0; i < all.size(); ++i) {
      VekIDftGenRequest_var request = all[i].request;
      // Such an entry leaves its slot unfilled but stays in the count, so that slots and entries
      // keep the same index. The result is a success as soon as one slot is filled.
      if (!request) continue;
      VekMathTransformation placement;
      (*requests)[i].SetGenRequest(request);
      (*requests)[i].SetAbsolutePathOfInstances(&all[i].path);
      // A placement that cannot be computed is no failure: the request goes out without a matrix.
      if (Place(all[i].path, placement)) (*requests)[i].SetTransfo(&placement);
      rc = S_OK;
    }
    return rc;
  }

 private:
  // The path grows while the components are walked, and each component is asked with the path that
  // leads to it. For instances A and B and a representation instance R that is a product object
  // too, it is A, then A B, then A B R, where AddRepresentation puts the occurrence in place of R.
  // A reference adds nothing to the path but is still asked for a provider and for extensions.
  void ReadPath(const std::vector<VekIPLMComponent_var>& components) {
    Path path;
    for (const VekIPLMComponent_var& component : components) {
      VekIPrdObject_var product = component;
      if (product && !product->IsReference()) path.Append(product);
      if (VekIPrdRepInstance_var(component)) {
        AddRepresentation(path);
      } else {
        // Ends this component path only. What was gathered higher up on it stays, and the other
        // paths are still read.
        if (AddFromProvider(component, path)) return;
        AddFromExtensions(component, path);
      }
    }
  }

  // The path goes on with the representation's occurrence in place of its instance.
  void AddRepresentation(Path& path) {
    VekIPLMNavRepOccurrence_var representation;
    VekPLMOccurrenceWrapper(root_, path)
        .GetPLMNavRepOccurrenceObject(VekIPLMNavRepOccurrence::ClassId(), representation.ReceiveAny());
    // Without an occurrence the path keeps the instance, and nothing is listed.
    if (!representation) return;
    path = WithoutLast(path);
    path.Append(representation);
    // The path was changed before this test, so the occurrence stands in it even when it is no
    // public request and is not listed.
    if (VekIDftPublicGenRequest_var(representation)) representations_.push_back({representation, path});
  }

  // True when the application speaks for all below the component, too.
  bool AddFromProvider(const VekIPLMComponent_var& component, const Path& path) {
    VekUnicodeString discipline;
    VekIDftGenRequestProvider_var provider;
    VekDrwGenDataToolBox::GetDiscipline(component, discipline, provider.Receive());
    if (!provider) return false;
    if (VekDevelopmentStage() && Trace::GEN_DRW_GETRESULT.IsActive()) {
      VekIAlias_var named = provider;
      Trace::GEN_DRW_GETRESULT.TraPutLN("VekIDftGenRequestProvider-----> Found provider :" +
                                        (named ? named->GetAlias().ToStdString() : "") +
                                        "[IsA : " + provider->IsA() + "]");
    }
    VekDftGenContext_var context = VekDftGVSToolbox::CreateContextForGVSAccess(provider, context_);
    VekBaseUnknown_var occurrence;
    // A provider is asked about the occurrence where there is one, and about the component itself
    // otherwise.
    if (FAILED(VekDfsLinksToolbox::FromPOFIToOccurrence(root_, path, occurrence.Receive())) || !occurrence)
      occurrence = component;
    VekDftGenRequestWithMatrix* received = nullptr;
    int count = 0;
    bool isAll = false;
    const HRESULT rc = provider->GetGenRequest(occurrence, context, &received, &count, &isAll);
    // Takes over the array before the result code is looked at, so that it is freed on every way
    // out, a failed call included.
    std::unique_ptr<VekDftGenRequestWithMatrix[]> requests(received);
    for (int i = 0; SUCCEEDED(rc) && requests && i < count; ++i) {
      // With A B as the path so far, a request with the relative path C is listed under A B C, one
      // with the absolute path X Y under X Y, and one with neither under A B. An absolute path
      // wins when both are given.
      Path own = path;
      if (const Path* absolute = requests[i].GetAbsolutePathOfInstances())
        own = *absolute;
      else if (const Path* relative = requests[i].GetRelativePathOfInstances())
        for (const VekIPrdObject_var& instance : *relative) own.Append(instance);
      AddNew({requests[i].GetGenRequest(), own}, fromProviders_);
    }
    return isAll;
  }

  void AddFromExtensions(const VekIPLMComponent_var& component, const Path& path) {
    VekListValVekBaseUnknown_var extensions;
    VekDrwGenDataToolBox::QueryPLMExtensions(component, VekIDftGenRequest::ClassId(), extensions);
    for (const VekBaseUnknown_var& extension : extensions) AddNew({extension, path}, fromExtensions_);
  }

  // Paths of one filter often share their beginning. For A B and A C, the component A is met twice
  // with the same path A, and its extension is listed once because request and path are both
  // equal. What is not a public request is dropped.
  static void AddNew(const Selected& selected, std::vector<Selected>& list) {
    if (VekIDftPublicGenRequest_var(selected.request) &&
        std::find(list.begin(), list.end(), selected) == list.end())
      list.push_back(selected);
  }

  // Positions start at 1 and the last one is left out: of three entries, 1 and 2 are copied. A
  // path of one entry or none gives an empty one.
  static Path WithoutLast(const Path& path) {
    Path shorter;
    for (int i = 1; i < path.Size(); ++i) shorter.Append(path[i]);
    return shorter;
  }

  static bool Place(const Path& path, VekMathTransformation& placement) {
    Path instances = path;
    const VekIPrdObject_var last = path.Size() ? path[path.Size()] : VekIPrdObject_var();
    // The link is built from product instances, so a representation at the end is taken off first.
    // A path that held nothing else has no placement.
    if (VekIPLMNavRepOccurrence_var(last) || VekIPrdRepInstance_var(last)) instances = WithoutLast(path);
    if (!instances.Size()) return false;
    VekIPrdObject_var root;
    VekIDftLinkableObject_var link;
    // The root is asked from the first instance of the path, not taken from the context.
    instances[1]->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny());
    return root && SUCCEEDED(VekDfsLinksToolbox::BuildDftLink(root, instances, nullptr, link.Receive())) &&
           link && SUCCEEDED(link->GetTransformation(placement));
  }

  VekIPLMNavOccurrence_var root_;
  VekDftGenContext_var context_;  // for providers
  std::vector<Selected> representations_, fromExtensions_, fromProviders_;
};

// Only the first link decides. Its index is 0 here, whereas the lists of this code start at 1. A
// context without links is not for extraction.
bool IsForExtraction(const VekDftGenContext& context) {
  VekIUnknownList_var links;
  VekBaseUnknown_var first;
  return SUCCEEDED(context.GetLinkList(links.Receive())) && links &&
         SUCCEEDED(links->Item(0, first.Receive())) && VekIDftExtractableViewInfo_var(first);
}

}  // namespace

HRESULT VekPVSGenRequestImpl::GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                                            int* count) {
  if (!context || !requests || !count) return E_INVALIDARG;
  VekIWSPPVS_var filter = GetImpl(0);
  // A context whose description contains this word is turned away before anything of the filter is
  // read.
  if (!filter || SUCCEEDED(context->IsStringContainedInDescription("NoConfigCIDUpdate"))) return E_FAIL;
  if (!IsForExtraction(*context)) return VekDftGenPVSServices::RequestFilteredRoot(filter, requests, count);
  Extraction extraction(*context);
  extraction.Read(filter);
  return extraction.HandOut(requests, count);
}

HRESULT VekPVSGenRequestImpl::GetOpenDependencies(VekDftGenContext*, VekListPtrVekIPLMComponent&,
                                                  VekListPtrVekIPLMComponent& roots) {
  VekIWSPPVS_var filter = GetImpl(0);
  if (!filter) return E_FAIL;
  VekIPrdObject_var root;
  const HRESULT rc = VekDftGenPVSServices::LoadPVSSpec(filter, root.Receive());
  // The root is named even when loading reported a failure, as long as one came back; the caller
  // still gets that result code. The list of components is left as it was.
  if (VekIPLMComponent_var component = root) {
    VekIPLMComponent* handedOut = nullptr;
    // The list holds bare pointers and the handle ends with this block, so GiveTo hands the
    // pointer out instead of lending it.
    component.GiveTo(&handedOut);
    roots.Append(handedOut);
  }
  return rc;
}
