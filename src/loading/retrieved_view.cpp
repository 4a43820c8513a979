/*
 * Collects, while the object is being built, what the asking view and its context say about the
 * retrieval. The constructor copies the context and reads its settings, then ReadView fills in
 * what depends on a view, ending with the table of discarded bodies. IsDiscarded later only looks
 * things up in that table.
 */
#include "loading/retrieved_view.h"

#include <algorithm>

#include "interfaces/generated_view.h"
#include "interfaces/mapping.h"
#include "interfaces/view_filters.h"
#include "platform/features/fields.h"
#include "platform/styles/style_services.h"

RetrievedView::RetrievedView(const VekDftGenContext& given) : context(new VekDftGenContext(given)) {
  int smallest = 2, largest = 3, points = 0;
  context->GetRepresentationMode(representationMode);
  // Only the lower bound decides: a range of 1 to 3 accepts wires, 2 to 3 does not, and a context
  // that fails to answer accepts none.
  acceptsWires = SUCCEEDED(context->GetMinMaxDim(smallest, largest)) && smallest == 1;
  acceptsPoints = SUCCEEDED(context->Get3DPointGeneration(points)) && points == 1;
  if (SUCCEEDED(context->GetView(VekIView::ClassId(), view.ReceiveAny())) && view) ReadView();
  bool uses = false;
  usesStyle = SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(view, uses)) && uses;
}

void RetrievedView::ReadView() {
  feature = FindViewFeature(view);
  parameters = view->GetGenerSpec();
  request = ReadViewRequest(view);

  VekIDftInternalGenMultiFilteredView_var filters = feature;
  if (filters) filters->HasFilterFeatures(&isMultiFiltered);
  VekIOwner_var owner = view;
  VekUnicodeString ownerName;
  isFrom2DLayout = owner && SUCCEEDED(owner->GetOwnerName(&ownerName)) && ownerName == "ViewFrom2DLView";
  // The box setting and the discarded bodies are read from the feature, so without one both keep
  // their defaults.
  if (!feature) return;
  boxHoldsFiltered = VekFields(VekISpecObject_var(feature)).GetBoolean("NewBBoxComputationWhenFiltering");
  if (const VekIGenItemMappingTable_var changes = VekFields(feature).GetFeature("GMETable"))
    for (const auto& [place, body] : changes->ListDiscardedBodies())
      discarded.FindOrAdd(place).push_back(body);
}

bool RetrievedView::IsDiscarded(VekIDftGenUpdateBufferNode& node, VekBaseUnknown* body) {
  if (!discarded.Size() || !body) return false;
  VekBaseUnknown_var place;
  node.GetLinkableObject(place);
  const std::vector<VekBody_var>* bodies = discarded.Find(VekIDftLinkableObject_var(place));
  // Bodies are compared with IsEqual, not by pointer, and only against those recorded for the same
  // place.
  return bodies && std::any_of(bodies->begin(), bodies->end(),
                               [&](const VekBody_var& known) { return known->IsEqual(body); });
}
