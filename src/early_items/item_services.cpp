#include "early_items/item_services.h"

#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"
#include "startup/traces.h"

VEK_EXTENSION(VekEEarlyGenItemPathAccess, VekDirectExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekEEarlyGenItemPathAccess, VekIPathAccess)
VEK_EXTENSION(VekEarlyGenItemAliasExt, VekDataExtension, "VekEarlyGenItem", "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemAliasExt, VekIAlias)
VEK_EXTENSION(VekEarlyGenItemForCst, VekDirectExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "VekDrwItemCurve", "VekDrwItemPoint", "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemForCst, VekICstElement)
VEK_EXTENSION(VekEarlyGenItemGenGeomExt, VekDataExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemGenGeomExt, VekIDftGenGeom)
VEK_EXTENSION(VekEarlyGenItemInView, VekDirectExtension, "VekEarlyGenItem", "VekEarlyGenPoint", "HlrViewFeat",
              "VekEarlyHRVStabilizer", "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemInView, VekIDrwEltInView)
VEK_EXTENSION(VekSktEarlyGenItem, VekDataExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "VekEarlyHRVStabilizer", "DrwGenHybridItem")
VEK_ANSWERS(VekSktEarlyGenItem, VekISketchElement)
VEK_EXTENSION(VekCstParentGenItemExt, VekCodeExtension, "VekEarlyGenItem", "DrwGenHybridItem")
VEK_ANSWERS(VekCstParentGenItemExt, VekISktConstraintParent)
VEK_EXTENSION(VekDftGenElementInViewExt, VekDirectExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "VekEarlyGenShape", "DrwGenHybridItem")
VEK_ANSWERS(VekDftGenElementInViewExt, VekIDftElementInView)

// ---- Paths ----

VekPathElement* VekEEarlyGenItemPathAccess::GetPath() {
  VekISpecObject_var item = GetImpl(0);
  auto broken = [](const char* what) -> VekPathElement* {
    VekAssertionFailed(what, "", "VekEEarlyGenItemPathAccess", __LINE__);
    return nullptr;
  };
  if (!item) return broken("NULL handler");
  VekISpecObject_var father = item->GetFather();
  if (!father) return new VekPathElement(item);
  VekISpecObject_var view = father->GetFather();
  if (!view) return broken("NULL handler");
  VekIPathAccess_var access = view;
  if (!access) return broken("no VekIPathAccess");
  VekPathElement* path = access->GetPath();
  if (path) {
    path->AddChildElement(father);
    path->AddChildElement(item);
  }
  return path;
}

// ---- Names ----

VekUnicodeString VekEarlyGenItemAliasExt::GetAlias() {
  return alias_.IsEmpty() ? VekMsgCatalog::BuildMessage("VekEarlyGenItem", "VekEarlyGenItem.Alias") : alias_;
}

// ---- Generated geometry ----

HRESULT VekEarlyGenItemGenGeomExt::GetGeometry(VekGeometry** geometry) {
  if (!Item()) return E_FAIL;
  if (!geometry) return E_INVALIDARG;
  VekGeometry_var curve = Item()->GetGeom();
  return curve ? curve.GiveTo(geometry) : E_FAIL;
}

HRESULT VekEarlyGenItemGenGeomExt::GetCells(VekListPtrVekGeometry** cells, unsigned char load) {
  VekIDrawItem_var item = Item();
  if (!item) return E_FAIL;
  if (!cells) return E_INVALIDARG;
  auto found = std::make_unique<VekListPtrVekGeometry>();
  auto add = [&](VekGeometry* cell) {
    VekGeometry* counted = nullptr;
    if (SUCCEEDED(VekGeometry_var(cell).GiveTo(&counted))) found->Append(counted);
  };
  for (VekFace* face : item->GetProvFaces(load, 0)) add(face);
  std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(load, 0));
  if (edges)
    for (VekEdge* edge : *edges) add(edge);
  if (found->Size() == 0)
    if (VekVertex* vertex = item->GetProvVertex(load, 0)) found->Append(vertex);  // with its reference
  if (found->Size() == 0) return E_FAIL;
  *cells = found.release();
  return S_OK;
}

HRESULT VekEarlyGenItemGenGeomExt::GetBody(VekBody** body, unsigned char load) {
  if (!Item()) return E_FAIL;
  if (!body) return E_INVALIDARG;
  VekBody_var found = Item()->GetBody(load, 0);
  return found ? found.GiveTo(body) : E_FAIL;
}

HRESULT VekEarlyGenItemGenGeomExt::GetLinkedObject(VekBaseUnknown** object) {
  if (!Item()) return E_FAIL;
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var instance;
  if (FAILED(Item()->GetRepInstance(instance.Receive())) || !instance) return E_FAIL;
  return instance->GetObjectInContext(VekBaseUnknown::ClassId(), reinterpret_cast<void**>(object));
}

HRESULT VekEarlyGenItemGenGeomExt::GetFeature(const IID& iid, void** out, unsigned char load) {
  if (!Item()) return E_FAIL;
  if (!out) return E_INVALIDARG;
  VekISpecObject_var feature;
  if (FAILED(Item()->Get3DFeature(feature.Receive(), load)) || !feature) return E_FAIL;
  return SUCCEEDED(feature->QueryInterface(iid, out)) ? S_OK : E_FAIL;
}

HRESULT VekEarlyGenItemGenGeomExt::GetKind(int* kind) {
  if (!Item()) return E_FAIL;
  if (!kind) return E_INVALIDARG;
  switch (Item()->GetShowMode()) {
    case VekDrwHidden:
      *kind = 0;
      return S_OK;
    case VekDrwVisible:
    case VekDrwZigZag:
      *kind = 1;
      return S_OK;
    case VekDrwUnmarked:
      *kind = 2;
      return S_OK;
    case VekDrwHiddenByClient:
    case VekDrwNotDrawn:
    case VekDrwReplaced:
      *kind = 3;
      return S_OK;
    default:
      return E_FAIL;
  }
}
HRESULT VekEarlyGenItemGenGeomExt::SetKind(int kind) {
  if (!Item()) return E_FAIL;
  if (kind < 0 || kind > 3) return E_INVALIDARG;
  Item()->SetShowMode("cvrh"[kind]);
  return S_OK;
}

HRESULT VekEarlyGenItemGenGeomExt::GetTransformation(VekMathTransformation** transformation) {
  if (!Item()) return E_FAIL;
  if (!transformation) return E_INVALIDARG;
  *transformation = Item()->GetTransfo();
  if (!*transformation) *transformation = new VekMathTransformation;
  return S_OK;
}

HRESULT VekEarlyGenItemGenGeomExt::IsCut(bool* cut) {
  if (!Item()) return E_FAIL;
  if (!cut) return E_INVALIDARG;
  VekISpecObject_var sectionData;
  int isCut = 0;
  if (FAILED(Item()->GetSectionDataCut(sectionData.Receive(), isCut))) return E_FAIL;
  *cut = isCut == 1;
  return S_OK;
}

// ---- The view ----

VekIView_var FindViewAbove(VekISpecObject_var element) {
  while (element && (element = element->GetFather()))
    if (VekIView_var view = element) return view;
  return nullptr;
}
VekEarlyGenItemInView::VekEarlyGenItemInView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekEarlyGenItemInView::VekEarlyGenItemInView");
}
VekEarlyGenItemInView::~VekEarlyGenItemInView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekEarlyGenItemInView::~VekEarlyGenItemInView");
}
VekIView_var VekEarlyGenItemInView::GetView() {
  return FindViewAbove(GetImpl(0));
}

HRESULT VekSktEarlyGenItem::GetSketch(const IID& iid, void** out) {
  VekISpecObject_var item = GetImpl(0), father = item ? item->GetFather() : VekISpecObject_var(),
                     view = father ? father->GetFather() : VekISpecObject_var();
  return view ? view->QueryInterface(iid, out) : E_FAIL;
}

HRESULT VekDftGenElementInViewExt::GetView(VekIDftView** out) {
  if (!out) return E_INVALIDARG;
  VekIDrwEltInView_var element = GetImpl(0);
  VekIView_var view = element ? element->GetView() : VekIView_var();
  return view ? view->QueryInterface(VekIDftView::ClassId(), reinterpret_cast<void**>(out)) : E_FAIL;
}
