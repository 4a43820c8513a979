/*
 * Makes a new edge on a curve and gives it what the source edge carries. VekCreatePieceOf has the
 * source's father build the piece, then copies graphic properties, provenance and specifications
 * onto it. The helpers read through getters and write only what was found, so whatever the source
 * lacks stays as the factory left it.
 */
#include "items/item_pieces.h"

#include "platform/drafting/links.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/runtime/documents.h"

// Hands the list that the getter makes to the setter.
template <class Get, class Set>
static void CopyCells(Get get, Set set) {
  VekIDrawItem::Objects* received = nullptr;
  const HRESULT answer = get(&received);
  // Owned before the answer is tested, so a list that comes with a failure is freed too.
  std::unique_ptr<VekIDrawItem::Objects> cells(received);
  if (SUCCEEDED(answer) && cells && cells->Size()) set(*cells);
}

static void CopyProvenance(VekIDrawItem& from, VekIDrawItem& to) {
  VekBody_var body;
  if (SUCCEEDED(from.GetPersistentProvBody(body, 0, 0)) && body) to.SetPersistentProvBody(body);
  if (SUCCEEDED(from.GetTemporaryProvBody(body)) && body) to.SetTemporaryProvBody(body);
  CopyCells([&](auto** cells) { return from.GetProvFacesList(cells, 0); },
            [&](const auto& cells) { to.AddPersistentProvFaces(cells); });
  CopyCells([&](auto** cells) { return from.GetProvEdgesList(cells, 0); },
            [&](const auto& cells) { to.AddPersistentProvEdges(cells); });
  CopyCells([&](auto** cells) { return from.GetTemporaryProvFaceList(cells); },
            [&](const auto& cells) { to.AddTemporaryProvFaces(cells); });
  CopyCells([&](auto** cells) { return from.GetTemporaryProvEdgeList(cells); },
            [&](const auto& cells) { to.AddTemporaryProvEdges(cells); });
}

static void CopySpecifications(VekIDrawItem& from, VekIDrawItem& to) {
  VekIDftLinkableObject_var instance, feature, transformationFeature;
  if (SUCCEEDED(from.GetRepInstance(instance.Receive()))) to.SetRepInstance(instance);
  VekISpecObject_var sectionData;
  // Starts as cut, so SetDataNoCut runs only when the getter writes 0.
  int isCut = 1;
  if (SUCCEEDED(from.GetSectionDataCut(sectionData.Receive(), isCut))) {
    to.SetSectionData(sectionData);
    if (!isCut) to.SetDataNoCut();
  }
  VekString name;
  VekMathTransformation transformation;
  if (SUCCEEDED(from.Get3DSpec(feature.Receive(), transformationFeature.Receive(), &name, &transformation)))
    to.Set3DSpec(feature, transformationFeature, name, &transformation);
  if (from.IsFromFillet()) to.SetProvFromFillet();
}

VekIDrawItem_var VekCreatePieceOf(const VekIDrawItem_var& source, VekCurve* curve, const VekIView_var& view) {
  VekISpecObject_var feature = source;
  // A null source gives no feature and so no factory, and the next test returns before source is
  // used.
  VekIDrwHLREltFactory_var factory = feature ? feature->GetFather() : VekISpecObject_var();
  if (!factory || !curve) return nullptr;
  VekIDrawItem_var piece = factory->CreateGenItem(curve, nullptr, source->GetShowMode(), view);
  if (!piece) return nullptr;
  // Once the factory has made the piece it is returned, even if one of these copies fails.
  piece->CopyGraphicPropertiesDef(source);
  CopyProvenance(*source, *piece);
  CopySpecifications(*source, *piece);
  return piece;
}
