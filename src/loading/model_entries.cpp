/*
 * Resolves the links of a view into a root product, a scene, the results of workspace filters and
 * the names of products under another root. The constructor needs this order: the links first,
 * then the root, then the filters; it reports an abend when there are view links but no link or no
 * root came out of them. The other public methods only read what it left.
 */
#include "loading/model_entries.h"

#include "links/pvs_services.h"
#include "links/scene_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"
#include "startup/alias.h"
#include "startup/view_errors.h"

ModelEntries::ModelEntries(VekIDftGenViewLinks* viewLinks) : viewLinks(viewLinks) {
  if (!viewLinks) return;
  viewLinks->GetPositiveEntryFeatures(links);
  FindRoot();
  ReadFilters();
  if (!links.Size() || !root)
    VekSysLogAbend(
        "VekDrwGenDataRetriever ERROR : Failed to initialize some mandatory data members at creation of the "
        "data retriever");
}

// A filter's, a scene's or a product's.
void ModelEntries::FindRoot() {
  for (const VekIDftLinkableObject_var& link : links) {
    VekBaseUnknown_var pointed = link->GetLinkedObject(1);
    VekIPLMState_var linkedScene = pointed;
    if (linkedScene) scene = linkedScene;
    // The first link that yields a root settles it; while a link yields none, the next one may
    // try. The scene is taken before this test, so there the last link that leads to one wins.
    if (root) {
      NoteIfElsewhere(*link);
      continue;
    }
    if (VekIWSPPVS_var filter = pointed)
      VekDftGenPVSServices::GetPVSFilteredRoot(filter, root);
    else if (linkedScene)
      VekDftGenSceneServices::GetSceneRoot(linkedScene, root);
    else
      root = link->GetRootProduct();
  }
}

void ModelEntries::NoteIfElsewhere(VekIDftLinkableObject& link) {
  const VekIPrdObject_var ofLink = link.GetRootProduct();
  VekBaseUnknown_var first, other;
  // Two different root objects can still share one reference, which is no other root. When either
  // reference cannot be read, nothing is noted.
  if (!ofLink || ofLink == root ||
      FAILED(root->GetReference(VekBaseUnknown::ClassId(), first.ReceiveAny())) ||
      FAILED(ofLink->GetReference(VekBaseUnknown::ClassId(), other.ReceiveAny())) || first == other)
    return;
  const VekUnicodeString name = GetAliasOf(ofLink);
  if (!elsewhere.Locate(name)) elsewhere.Append(name);
}

// A product beside filters shows all that it has: then they select nothing.
void ModelEntries::ReadFilters() {
  for (const VekIDftLinkableObject_var& link : links) {
    VekIWSPPVS_var filter = link->GetLinkedObject(1);
    VekIWSPPVSResult_var result;
    if (!filter) {
      // The failure is forgotten along with the results, otherwise RefuseFailedFilter would throw
      // for a view that shows the whole product anyhow.
      failedFilter = nullptr;
      selections.RemoveAll();
      return;
    }
    if (SUCCEEDED(VekDftGenPVSServices::GetPVSResult(filter, result)) && result)
      selections.Append(result);
    else
      failedFilter = filter;
  }
}

void ModelEntries::RefuseFailedFilter(const VekIView_var& view) const {
  if (!failedFilter) return;
  VekError_var reason;
  VekDftGenPVSServices::GetPVSExecutionError(failedFilter, reason.Receive());
  const VekDrwViewError_var error = new VekDrwViewError(VekBaseUnknown_var(view), "Load3DSpecPVSLinkError");
  error->SetMoreInfo(GetAliasOf(failedFilter) + (reason ? " " + reason->GetNLSMessage().ToStdString() : ""));
  VekThrow(error);
}

VekIDftLinkableObject_var ModelEntries::FindReference() const {
  VekIDftLinkableObject_var reference;
  if (viewLinks) viewLinks->GetReferenceFeature(VekIDftLinkableObject::ClassId(), reference.ReceiveAny());
  return reference;
}

VekIDftLinkableObject_var ModelEntries::FindPlace(VekListValVekIPrdObject_var path) const {
  VekIDftLinkableObject_var place;
  if (!root) return place;
  VekIPLMNavRepOccurrence_var occurrence;
  VekIPrdRepInstance_var instance;
  // Lists count from 1, so this is the last element. A representation's occurrence or instance is
  // taken off the path and handed over separately.
  if (path.Size()) occurrence = path[path.Size()];
  if (path.Size() && !occurrence) instance = path[path.Size()];
  if (occurrence || instance) path.RemovePosition(path.Size());
  if (instance)
    VekDfsLinksToolbox::BuildDftLink(root, path, instance, place.Receive());
  else
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, path, occurrence, place.Receive());
  return place;
}
