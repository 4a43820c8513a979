#include "mapping/discarded_bodies.h"

#include <optional>

#include "links/view_links_toolbox.h"
#include "mapping/light_mapping_element.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"

// Nothing for other elements, and for bodies that are not there now.
static std::optional<DiscardedBody> ReadDiscardedBody(const VekISpecObject_var& element) {
  const VekGenItemMappingElt2_var light = element;
  if (!light || FAILED(light->IsABodyFilter())) return std::nullopt;
  light->ResetCache();  // no cell may be left that tells of a change of the part
  const DiscardedBody discarded{light->GetRepOccurrence(), light->GetBody()};
  return discarded.place && discarded.body ? std::optional(discarded) : std::nullopt;
}

HRESULT AddOrModifyGME_DiscardBody(ElementList& elements, const VekIDftLinkableObject_var& place,
                                   const VekBody_var& body) {
  if (!elements.IsThere()) return E_FAIL;
  VekMappingElementIndex::Origin origin{{}, place};
  origin.isWholeBody = true;
  const VekISpecObject_var known = elements.FindLast(origin, [&](const VekISpecObject_var& element) {
    const std::optional<DiscardedBody> discarded = ReadDiscardedBody(element);
    return discarded && discarded->body == body && discarded->place->Compare(place) == S_OK;
  });
  if (known) return S_OK;
  const VekISpecObject_var made = elements.Make("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return E_FAIL;
  element->MarkAsBodyFilter();
  element->SetDeleted(1);
  if (const HRESULT rc = element->SetProvBody(body, place, elements.GetView()); FAILED(rc)) {
    elements.TakeBack(made);
    return rc;
  }
  elements.Enter(made);
  MarkOutOfDate(elements.GetViewFeature());
  return S_OK;
}

std::vector<DiscardedBody> ListDiscardedBodies(const ElementList& elements) {
  std::vector<DiscardedBody> bodies;
  for (const VekISpecObject_var& element : elements.Read())
    if (const std::optional<DiscardedBody> discarded = ReadDiscardedBody(element))
      bodies.push_back(*discarded);
  return bodies;
}
