// The view that asks for 3D content, as the steps of a retrieval need to know it. It is read once.
#pragma once

#include <vector>

#include "interfaces/view_links.h"
#include "interfaces/view_request.h"
#include "links/link_table.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"

struct RetrievedView {
  explicit RetrievedView(const VekDftGenContext& context);
  RetrievedView(const RetrievedView&) = delete;

  // Whether the user took the body out of the view.
  bool IsDiscarded(VekIDftGenUpdateBufferNode& place, VekBaseUnknown* body);

  VekDftGenContext_var context;  // a copy
  // What bodies are shown as, a VekDftRepresentationMode, and which are shown besides solids and surfaces.
  int representationMode = VekDftExact;
  bool acceptsPoints = false, acceptsWires = false;

  // Null when no view asks. Then the rest stays as it is here.
  VekIView_var view;
  VekIGenerSpec_var parameters;
  VekIHlrView_var feature;
  ViewRequest request;
  bool isMultiFiltered = false, isFrom2DLayout = false;
  bool usesStyle = false;
  bool boxHoldsFiltered = false;                     // what lies outside the view counts in its box
  VekLinkTable<std::vector<VekBody_var>> discarded;  // bodies, by their place

 private:
  void ReadView();
};
