// When what filters choose changed last.
#include "links/generation_context.h"
#include "links/link_table.h"
#include "links/multi_filter.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "links/update_stamps.h"
#include "links/view_links_toolbox.h"
#include "platform/products/occurrences.h"

// Boils the state of what filters choose down to one integer, so that a change shows as a
// different number. For a single filter it adds the stamps of the components along the chosen
// paths; for several it adds those of the distinct chosen links, their instances and the filter
// roots. Both sums run in unsigned arithmetic, where overflow wraps, and drawings chosen as
// content add nothing. The results are meant for comparing with an earlier stamp and do not tell
// which component changed.
class VekEPVSGenUpdateDetection : public VekDftGenUpdateDetectionAdpt {
  VEK_COMPONENT(VekEPVSGenUpdateDetection, VekDftGenUpdateDetectionAdpt)
 public:
  HRESULT RetrieveUpdateStamp(int& stamp, int&, VekDftGenContext* context) override {
    return SUCCEEDED(VekDftGenPVSServices::GetPVSTimeStamp(VekIWSPPVS_var(GetImpl()), context, &stamp))
               ? S_OK
               : E_FAIL;
  }
};
VEK_EXTENSION(VekEPVSGenUpdateDetection, VekCodeExtension, "PLMWspSpecPVS", "PCCMemPLMWspSpecPVS",
              "OSM_PLMWspSpecPVS")
VEK_ANSWERS(VekEPVSGenUpdateDetection, VekIDftGenUpdateDetection)

HRESULT VekDftGenMultiPVSMgr::RetrieveUpdateStamp(int& stamp, int&, VekDftGenContext*) {
  return VekDftGenPVSServices::GetMultiPVSTimeStamp(filters_, &stamp);
}

static bool IsDrawing(VekBaseUnknown* reference) {
  const VekIPsiRepresentationReference_var content = reference;
  VekUnicodeString type;
  return content && SUCCEEDED(content->GetType(type)) && type == "VekDrawing";
}
// A missing object counts as 0. The cast makes negative stamps wrap as well, where adding signed
// integers could overflow.
static unsigned StampOf(const VekIPrdObject_var& object) {
  return object ? static_cast<unsigned>(VekDftGenUpdateStampServices::GetPrdObjectTS(object)) : 0;
}

HRESULT VekDftGenPVSServices::GetPVSTimeStamp(VekIWSPPVS* filter, VekDftGenContext* context, int* stamp) {
  constexpr int kFirstWithSums = 6211000;  // older views ask the filter itself
  if (!filter || !stamp) return E_INVALIDARG;
  VekIWSPPVSResult_var result;
  if (FAILED(GetPVSResult(filter, result)) || !result) return E_FAIL;
  int version = 0;
  if (context) context->GetCurrentViewVersion(version);
  // Version 0 means unknown and takes the sums. So 6210999 asks the filter result, while 6211000
  // and 0 go on below.
  if (version && version < kFirstWithSums) return result->GetUpdateStamp(stamp);

  VekListPtr<VekListPtrVekIPLMComponent> paths;
  if (FAILED(result->GetComponentPaths(paths))) return E_FAIL;
  unsigned sum = 0;  // wraps
  for (VekListPtrVekIPLMComponent* received : paths) {
    // Each path list is owned here and is deleted at the end of its round.
    const std::unique_ptr<VekListPtrVekIPLMComponent> path(received);
    for (VekIPLMComponent* one : *path) {
      VekIPLMComponent_var component;
      *component.Receive() = one;  // with the reference that the list brings
      const VekIPrdObject_var object = component;
      VekIPrdObject_var reference;
      if (object) object->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
      const bool isLast = one == (*path)[path->Size()];
      // Only a drawing at the end of a path is left out, with both its stamps. A path of assembly,
      // part and drawing adds four stamps: instance and reference of the first two. A component
      // shared by two paths is added twice.
      if (!isLast || !IsDrawing(reference)) sum += StampOf(object) + StampOf(reference);
    }
  }
  *stamp = static_cast<int>(sum);
  return S_OK;
}

HRESULT VekDftGenPVSServices::GetMultiPVSTimeStamp(const VekListValVekBaseUnknown_var& filters, int* stamp) {
  if (!stamp) return E_INVALIDARG;
  *stamp = 0;
  // The stamp is already 0 at this point, so a caller that overlooks the failure reads a defined
  // value.
  if (filters.Size() < 2) return E_FAIL;
  VekLinkTable<bool> known(VekHashOfTarget);  // what several filters choose counts once
  unsigned sum = 0;
  for (const VekIWSPPVS_var filter : filters) {
    VekIPrdObject_var root;
    VekIPLMNavOccurrence_var top;
    VekListValVekIDftLinkableObject_var chosen;
    // A filter that cannot be evaluated is passed over and the others still count, so the call
    // succeeds even when none of them adds anything.
    if (!filter || FAILED(GetPVSFilteredRoot(filter, root)) ||
        FAILED(VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root, top)) ||
        FAILED(VekDftGenViewLinksToolBox::GetObjectInViewFromPVS(filter, root, top, chosen)))
      continue;
    for (const VekIDftLinkableObject_var& link : chosen) {
      const VekIPrdObject_var representation = link->GetRepInstance();
      VekIPrdObject_var content;
      if (representation) representation->GetReference(VekIPrdObject::ClassId(), content.ReceiveAny());
      if (!content || known.Find(link)) continue;
      known.FindOrAdd(link);
      if (IsDrawing(content)) continue;
      VekListValVekIPrdObject_var instances;
      link->GetPathOfInstances(instances);
      // The root is added once per link, not once per filter: three new links from one filter
      // bring its root stamp in three times.
      sum += StampOf(root) + StampOf(representation) + StampOf(content);
      for (const VekIPrdObject_var& instance : instances) sum += StampOf(instance);
    }
  }
  *stamp = static_cast<int>(sum);
  return S_OK;
}
