// Whole bodies that the user takes out of a view: the next update computes it as if they were not there.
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

HRESULT VekGenItemMappingTable::AddOrModifyGME_DiscardBody(VekIDftLinkableObject* place,
                                                           const VekBody_var& body) {
  if (!GetAttribute(kElements)) return E_FAIL;
  for (const DiscardedBody& known : ListDiscardedBodies())
    if (known.body == body && known.place->Compare(place) == S_OK) return S_OK;
  const VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return E_FAIL;
  element->MarkAsBodyFilter();
  element->SetDeleted(1);
  if (const HRESULT rc = element->SetProvBody(body, place, View()); FAILED(rc)) {
    VekDibProtectedServices::DeleteSpecAndConnection(made);
    return rc;
  }
  MarkOutOfDate(VekBaseUnknown_var(GetFather()));
  return S_OK;
}

std::vector<VekIGenItemMappingTable::DiscardedBody> VekGenItemMappingTable::ListDiscardedBodies() {
  std::vector<DiscardedBody> bodies;
  for (const VekISpecObject_var& element : Elements()) {
    const VekGenItemMappingElt2_var light = element;
    if (!light || FAILED(light->IsABodyFilter())) continue;
    light->ResetCache();  // no cell may be left that tells of a change of the part
    const DiscardedBody discarded{light->GetRepOccurrence(), light->GetBody()};
    if (discarded.place && discarded.body) bodies.push_back(discarded);
  }
  return bodies;
}
