#include "host/only_parts.h"

#include "host/names.h"
#include "host/refusal.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/products/choices.h"
#include "platform/products/occurrences.h"

static void AddPlaces(const VekIPLMNavOccurrence_var& place, const VekUnicodeString& name,
                      VekListValVekBaseUnknown_var& places) {
  VekIPLMNavReference_var part;
  place->GetRelatedReference(part.Receive());
  if (VekIAlias_var(part)->GetAlias() == name) {
    places.Append(place);
    return;
  }
  VekListValVekBaseUnknown_var below;
  place->ListChildren(below);
  for (const VekIPLMNavOccurrence_var child : below) AddPlaces(child, name, places);
}

// Filters are kept with the model: a second view finds that of the first one.
static VekBaseUnknown_var FindOrMakeFilter(const VekIPrdObject_var& model, const std::string& name) {
  if (VekBaseUnknown_var known = VekChoiceServices::Find(model, name.c_str())) return known;
  VekIPLMNavOccurrence_var root;
  VekListValVekBaseUnknown_var places;
  if (VekIDftGenRootOccurrenceMgt_var holder = model; holder) holder->GetRootOccurrence(root.Receive());
  if (root) AddPlaces(root, name.c_str(), places);
  if (!places.Size()) RefusePart(model, name);
  return VekChoiceServices::AddFilter(model, name.c_str(), places);
}

void ShowOnly(DrawnView& view, const std::string& name) {
  VekIDftGenViewLinks_var links;
  VekIPrdObject_var model;
  VekGetGenerated<VekIDftGenView>(view.view)->GetViewLinks(links.Receive());
  if (links) links->GetRootContext(model.Receive());
  const auto filtered = VekGetGenerated<VekIDftGenMultiFilteredView>(view.view);
  if (!filtered || FAILED(filtered->ApplyComponentFilters(FindOrMakeFilter(model, name), false)))
    throw Refusal("The views can't be limited to the part \"" + name + "\".");
}
