// Whole bodies that the user takes out of a view: the next update computes it as if they were not there.
#include <optional>

#include "links/view_links_toolbox.h"
#include "mapping/mapping_table.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"

HRESULT VekGenItemMappingTable::Discard3DGeometricalElement(VekIDftLinkableObject* object,
                                                            VekBaseUnknown* geometricalElement) {
  if (!object || !geometricalElement) return E_INVALIDARG;
  const VekIGeometricalElement_var element = geometricalElement;
  const VekBody_var body = element ? element->GetBody() : VekBody_var();
  return body ? AddOrModifyGME_DiscardBody(object, body) : S_FALSE;
}

using DiscardedBody = VekIGenItemMappingTable::DiscardedBody;

// Nothing for other elements, and for bodies that are not there now.
static std::optional<DiscardedBody> ReadDiscardedBody(const VekISpecObject_var& element) {
  const VekGenItemMappingElt2_var light = element;
  if (!light || FAILED(light->IsABodyFilter())) return std::nullopt;
  light->ResetCache();  // no cell may be left that tells of a change of the part
  const DiscardedBody discarded{light->GetRepOccurrence(), light->GetBody()};
  return discarded.place && discarded.body ? std::optional(discarded) : std::nullopt;
}

HRESULT VekGenItemMappingTable::AddOrModifyGME_DiscardBody(VekIDftLinkableObject* place,
                                                           const VekBody_var& body) {
  const VekISpecAttribute_var elements = GetAttribute(kElements);
  if (!elements) return E_FAIL;
  VekMappingElementIndex::Origin origin{{}, place};
  origin.isWholeBody = true;
  for (int position : Index().Find(origin)) {
    const std::optional<DiscardedBody> known = ReadDiscardedBody(elements->GetSpecObject(position));
    if (known && known->body == body && known->place->Compare(place) == S_OK) return S_OK;
  }
  const VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return E_FAIL;
  element->MarkAsBodyFilter();
  element->SetDeleted(1);
  if (const HRESULT rc = element->SetProvBody(body, place, View()); FAILED(rc)) {
    VekDibProtectedServices::DeleteSpecAndConnection(made);
    return rc;
  }
  AddToIndex(made);
  MarkOutOfDate(VekBaseUnknown_var(GetFather()));
  return S_OK;
}

std::vector<DiscardedBody> VekGenItemMappingTable::ListDiscardedBodies() {
  std::vector<DiscardedBody> bodies;
  for (const VekISpecObject_var& element : Elements())
    if (const std::optional<DiscardedBody> discarded = ReadDiscardedBody(element))
      bodies.push_back(*discarded);
  return bodies;
}
