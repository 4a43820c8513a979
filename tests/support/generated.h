// Generated edges of a view, made by hand: one for each edge of a body, with all that it comes from.
#pragma once

#include "host/examples.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/products/occurrences.h"
#include "tests/support/drawings.h"

struct ShownBody {
  VekBody_var body;
  VekIDftLinkableObject_var representation;  // where the view sees it
  VekISpecObject_var feature;                // that made it
};

// A body of the part as it is seen through a path of instances below the root.
inline ShownBody Show(const ExamplePart& part, const VekIPrdObject_var& root,
                      const VekIPrdObject_var& instance) {
  ShownBody shown{part.GetBody(), nullptr, part.body};
  VekIDftLinkableObject_var feature;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(part.body), root, {instance}, nullptr,
                                      feature.Receive());
  if (feature)
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, root, {instance}, feature->GetRepOccurrence(),
                                        shown.representation.Receive());
  return shown;
}

inline VekIHlrView_var GenerationOf(const VekIView_var& view) {
  return VekFields(view).GetFeature("HlrViewattr");
}
// To the 3D objects that the view shows.
inline VekIDftGenViewLinks_var LinksOf(const VekIView_var& view) {
  VekIDftGenViewLinks_var links;
  GenerationOf(view)->GetViewLinks(links.Receive());
  return links;
}

// One generated edge that comes from faces of the body. The curve lies in the view's plane.
inline VekIDrawItem_var GenerateItem(const VekIHlrView_var& view, const ShownBody& shown, VekPCurve* curve,
                                     const VekListValVekBaseUnknown_var& faces) {
  VekIDftLinkableObject_var source;
  VekListValVekIPrdObject_var path;
  shown.representation->GetPathOfInstances(path);
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(shown.feature),
                                      shown.representation->GetRootProduct(), path,
                                      shown.representation->GetRepOccurrence(), source.Receive());
  VekMathTransformation placement;
  shown.representation->GetTransformation(placement);
  VekIDrawItem_var item =
      VekIDrwHLREltFactory_var(view)->CreateGenItem(curve, nullptr, VekDrwVisible, nullptr);
  item->SetRepInstance(shown.representation);
  item->SetTransfo(view->AddTransfo(placement));
  item->Set3DFeature(source);
  item->SetPersistentProvBody(shown.body);
  item->AddPersistentProvFaces(faces);
  return item;
}

// Each edge becomes a straight line between its ends: where it lies does not matter here.
inline VekListValVekIDrawItem_var Generate(const VekIHlrView_var& view, const ShownBody& shown) {
  VekISpecObject_var feature = view;
  VekGeoFactory_var geometry = VekIContainerOfDocument_var(feature->GetFeatContainer())->GetResultContainer();
  VekPlane* plane = geometry->CreatePlane(VekMathPlane());
  VekListValVekIDrawItem_var items;
  VekListPtrVekEdge edges;
  shown.body->GetCells(1, edges);
  for (VekEdge* edge : edges) {
    VekPoint *start = nullptr, *end = nullptr;
    edge->GetEndPoints(start, end);
    VekMathPoint a, b(1, 1, 0);
    if (start) start->GetMathPoint(a);
    if (end && end != start) end->GetMathPoint(b);
    VekPLine* line = geometry->CreatePLine(VekSurParam(a.GetX(), a.GetY()),
                                           VekSurParam(b.GetX() + 1, b.GetY() + b.GetZ() + 1), plane);
    VekListPtrVekCell faces;
    shown.body->GetNeighbours(edge, 2, faces);
    VekListValVekBaseUnknown_var provenance;
    for (VekCell* face : faces) provenance.Append(face);
    VekIDrawItem_var item = GenerateItem(view, shown, line, provenance);
    item->AddPersistentProvEdges({VekBaseUnknown_var(edge)});
    items.Append(item);
  }
  return items;
}
