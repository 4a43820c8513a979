/*
 * Finds the parts behind a selection of views or behind a sheet. ComputeSpec follows a chain from
 * views to the objects they are linked to, from there to the representations that each view's
 * generation context yields, and from each representation to its part. Repeats are dropped twice,
 * first among the linked objects and then among the parts, both times by the address of the
 * implementation. Places and parts are appended in pairs, so what is added at one position belongs
 * together.
 */
#include <unordered_map>

#include "dimensions/dimension_services.h"
#include "dimensions/view_scan.h"
#include "links/data_toolbox.h"
#include "links/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/part/features.h"
#include "platform/products/filters.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"

using Objects = VekListValVekBaseUnknown_var;
using Places = VekListValVekIDftLinkableObject_var;

// ---- Views ----

static bool MayHaveDimensions(const VekIView_var& view) {
  int locked = 0;
  return IsViewOfModel(view) && !VekFields(view).GetInteger("UnfoldedView") &&
         SUCCEEDED(VekDfuDSVToolbox::GetLockStatus(view, locked, 0)) && !locked;
}

static Objects ListViews(const Objects& selected, const VekISheet_var& sheet) {
  // A selection is taken as it stands, even with locked or unfolded views in it. The sheet is used
  // only without one, so it may be null otherwise.
  if (selected.Size()) return selected;
  Objects views;
  for (const VekISpecObject_var& view : sheet->GetViews())
    if (MayHaveDimensions(view)) views.Append(view);
  return views;
}

static VekIDftGenViewLinks_var GetLinks(const VekIView_var& view) {
  const auto generated = VekGetGenerated<VekIDftGenView>(VekIDftView_var(view));
  VekIDftGenViewLinks_var links;
  // A view that isn't generated has no links, and the callers skip it.
  if (generated) generated->GetViewLinks(links.Receive());
  return links;
}

// ---- What they are linked to ----

namespace {

struct LinkedObject {
  VekBaseUnknown_var object;
  VekIDftLinkableObject_var link;
  VekIView_var view;  // the first one that is linked to it
};

LinkedObject Resolve(const VekIDftLinkableObject_var& link, const VekIView_var& view) {
  const VekBaseUnknown_var pointed = link->GetLinkedObject(1);
  // Objects that offer neither of these two interfaces keep the link they came with. A null object
  // is returned as it is, and ListLinkedObjects drops it.
  if (!pointed || (!VekIPLMState_var(pointed) && !VekIWSPPVS_var(pointed))) return {pointed, link, view};
  const VekILinkableObject_var object = link->GetTarget();
  VekIDftLinkableObject_var occurrence;
  VekDfsLinksToolbox::BuildDftLinkOcc(object, static_cast<VekIProduct*>(nullptr), nullptr,
                                      occurrence.Receive());
  // The target takes the place of the object pointed to. If no link to its occurrence can be
  // built, the original one still serves.
  return {object, occurrence ? occurrence : link, view};
}

std::vector<LinkedObject> ListLinkedObjects(const Objects& views) {
  std::vector<LinkedObject> found;
  // Keyed by implementation, because handles to different interfaces of one object need not share
  // an address.
  std::unordered_map<VekBaseUnknown*, int> known;
  for (const VekIView_var view : views) {
    const VekIDftGenViewLinks_var links = view ? GetLinks(view) : VekIDftGenViewLinks_var();
    Places linked;
    if (!links || FAILED(links->GetPositiveLinks(linked))) continue;
    for (const VekIDftLinkableObject_var& link : linked) {
      const LinkedObject object = Resolve(link, view);
      // emplace reports false for a known object, so the first view wins: if views A and B are
      // both linked to P, one entry with view A remains.
      if (object.object && known.emplace(object.object->GetImpl(0), 1).second) found.push_back(object);
    }
  }
  return found;
}

}  // namespace

// ---- Their representations ----

static Places ListRepresentations(const std::vector<LinkedObject>& objects) {
  Places all;
  VekIDrwGenerativeToolBox_var toolbox;
  VekCreateVekIDrwGenerativeToolBox(toolbox.Receive());
  for (const LinkedObject& object : objects) {
    // The links and the context have to come from the view in which the object was found, so they
    // are fetched anew for each object.
    const VekIDftGenViewLinks_var links = GetLinks(object.view);
    VekDftGenContext_var context;
    Places found;
    // An object that fails here is skipped, and the others still give their representations.
    if (!toolbox || !links ||
        FAILED(toolbox->CreateGenContext(VekIDftView_var(object.view), context.Receive(), nullptr, 1)) ||
        !context)
      continue;
    toolbox->ComputeListOfResultRepresentations(links, context, object.link, found);
    all.Append(found);
  }
  return all;
}

// Goes from the occurrence to its data, to the document and to the container in it. Null as soon
// as a step leads nowhere, as for a representation that isn't a part.
static VekIPrtContainer_var FindPart(const VekIDftLinkableObject_var& place) {
  VekBaseUnknown_var data;
  const VekIPLMNavRepOccurrence_var occurrence = place->GetRepOccurrence(0);
  if (!occurrence ||
      FAILED(VekDftRepManagementToolbox::GetRepresentationReferenceData2(occurrence, data.Receive())))
    return nullptr;
  const VekILinkableObject_var linkable = data;
  const VekIContainerOfDocument_var containers =
      linkable ? VekBaseUnknown_var(linkable->GetDocument()) : VekBaseUnknown_var();
  return containers ? VekBaseUnknown_var(containers->GetSpecContainer()) : VekBaseUnknown_var();
}

HRESULT VekGenDimServices::ComputeSpec(Objects selected, VekISheet_var sheet, unsigned char, Places& places,
                                       Objects& parts) {
  if (!selected.Size() && !sheet) return E_INVALIDARG;
  const Places shown = ListRepresentations(ListLinkedObjects(ListViews(selected, sheet)));
  Objects occurrences;
  for (const VekIDftLinkableObject_var& place : shown) occurrences.Append(place->GetRepOccurrence(0));
  // Done for all occurrences at once, before FindPart asks for their data.
  VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(occurrences, VekIPrdWorkMode::EditionMode);

  std::unordered_map<VekBaseUnknown*, int> known;
  // Parts that the caller passes in count as known and aren't added again.
  for (const VekBaseUnknown_var& part : parts) known.emplace(part->GetImpl(0), 1);
  for (const VekIDftLinkableObject_var& place : shown) {
    const VekIPrtContainer_var part = FindPart(place);
    // A part that is used several times keeps the first place where it is seen: three instances of
    // one bolt give one part and one place.
    if (!part || !known.emplace(part->GetImpl(0), 1).second) continue;
    parts.Append(part);
    places.Append(place);
  }
  // Both lists grow by the same number, so they differ only if they came in with different sizes.
  // Finding nothing is no failure.
  return places.Size() == parts.Size() ? S_OK : E_FAIL;
}
