/*
 * Works out what the items of a view take over from 3D. Decide settles whether the view inherits
 * at all and copies what products_ holds into the instance table; until then Find and
 * FindOfProduct answer E_FAIL. A question goes from the entry of the instance to that of the cell,
 * then to a read of the whole representation, and last to a read of the one cell. What is read
 * goes into the entries, so that later questions end earlier. state_ carries the decision between
 * calls until Forget opens it again.
 */
#include "view_feature/properties_from_3d.h"

#include "links/scanned_tree.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/part/requests.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "view_feature/gen_version.h"

namespace {

// In older views white was drawn black, as on paper.
constexpr int kWhiteStaysWhite = 5019000;

struct Color {
  unsigned red = 0, green = 0, blue = 0;
};
// A view of version 5018999 turns 255, 255, 255 into 0, 0, 0; from 5019000 on white stays.
// Near-whites such as 254, 255, 255 pass unchanged in either case.
Color OnPaper(Color color, int version) {
  bool isWhite = color.red == 255 && color.green == 255 && color.blue == 255;
  return isWhite && version < kWhiteStaysWhite ? Color() : color;
}

// Puts what is set into the key.
void Keep(const VekVisPropertiesValues& values, int version, VekDrawEdgeProv& key) {
  // A getter that fails leaves the key as it was, so a partial set of values does not wipe what
  // the entry holds. Symbol and layer are not handled here; ReadRepresentation sets them itself.
  Color color;
  unsigned value = 0;
  if (SUCCEEDED(values.GetColor(color.red, color.green, color.blue))) {
    color = OnPaper(color, version);
    key.SetColor(color.red, color.green, color.blue);
  }
  // Line type 0 is stored as 1; other numbers go in as they are.
  if (SUCCEEDED(values.GetLineType(value))) key.SetLineType(value ? value : 1);
  if (SUCCEEDED(values.GetWidth(value))) key.SetLineThickness(value);
}

// Answers one property per call, and false when the key has none. VekPropertyAll has no case, so
// FindOfProduct asks for the properties one by one.
bool ReadKey(const VekDrawEdgeProv& key, VekVisPropertyType type, VekVisPropertiesValues& values) {
  int red = 0, green = 0, blue = 0;
  unsigned value = 0;
  switch (type) {
    case VekPropertyColor:
      if (FAILED(key.GetColor(red, green, blue))) return false;
      values.SetColor(red, green, blue, 0);
      return true;
    case VekPropertyLineType:
      if (FAILED(key.GetLineType(value))) return false;
      values.SetLineType(value, 0);
      return true;
    case VekPropertyWidth:
      if (FAILED(key.GetLineThickness(value))) return false;
      values.SetWidth(value, 0);
      return true;
    case VekPropertySymbol:
      if (FAILED(key.GetPointSymbol(value))) return false;
      values.SetSymbolType(static_cast<VekSymbolType>(value));
      return true;
    case VekPropertyLayer:
      if (FAILED(key.GetLayer(value))) return false;
      values.SetLayer(value);
      return true;
    default:
      return false;
  }
}

}  // namespace

// ---- Whether the view inherits anything ----

void PropertiesFrom3D::BeginComputation() {
  constexpr int kFew = 10;
  products_ = std::make_unique<VekEdgeProvenanceTable>(VekDrawEdgeProv::HashKeyVekRepInstanceProv,
                                                       VekDrawEdgeProv::CompareVekRepInstanceProv, kFew);
  // The state must go back too: in kInherits Decide returns early and would not copy from the new
  // table.
  Forget();
}
// A null table differs from an empty one: null makes Decide call AskProducts, while the empty one
// from BeginComputation stands for products that handed down nothing.
void PropertiesFrom3D::ForgetProducts() {
  products_.reset();
  Forget();
}

HRESULT PropertiesFrom3D::KeepProduct(const VekIDftLinkableObject_var& representation,
                                      const VekVisPropertiesValues* values) {
  if (!representation || !values) return E_INVALIDARG;
  VekBaseUnknown_var occurrence = VekOccurrenceOf(representation);
  if (!occurrence) return E_FAIL;
  if (!products_) BeginComputation();
  bool isNew = false;
  VekDrawEdgeProv& key = products_->FindOrAdd(occurrence, &isNew);
  if (isNew) Keep(*values, GenVersionOf(&viewFeature_, -1), key);
  return S_OK;
}

// After undo, or when the drawing was opened again: the places of the products tell what an update would
// find.
void PropertiesFrom3D::AskProducts(const VekEdgeProvenanceTable& instances) {
  // Makes the table even if no place answers below, so the next Decide does not ask again.
  BeginComputation();
  const VekIHlrView_var feature = &viewFeature_;
  VekIDftGenViewLinks_var links;
  VekIUnknownList_var scenes;
  VekIPLMState_var scene;
  if (SUCCEEDED(feature->GetViewLinks(links.Receive())) &&
      SUCCEEDED(links->GetPositiveLinks(VekIPLMState::ClassId(), scenes.Receive())))
    scenes->Item(0, VekIPLMState::ClassId(), scene.ReceiveAny());
  VekHandle<VekDftGenUpdateBufferTreeImpl> tree;
  for (int i = 0; i < instances.Size(); ++i) {
    // One item is enough, since the items of an entry share their occurrence.
    const VekListValVekIDrawItem_var items = instances.Get(i)->Items().ToList();
    VekIDftLinkableObject_var place;
    VekListValVekIPrdObject_var path;
    // Lists count from 1, so items[1] is the first, and the size must be tested before it is
    // touched. An instance that fails here is left without an entry in products_.
    if (!items.Size() || FAILED(items[1]->GetRepInstance(place.Receive())) || !place ||
        FAILED(place->GetPathOfInstances(path)))
      continue;
    if (const VekIPrdObject_var representation = place->GetRepInstance()) path.Append(representation);
    if (!tree) {
      tree = new VekDftGenUpdateBufferTreeImpl(place->GetRootProduct(), nullptr, feature, scene);
      tree->InitGraphicalPropertiesServices();
    }
    VekIDftGenUpdateBufferNode_var node;
    VekVisPropertiesValues looks;
    if (SUCCEEDED(tree->InsertPath(path, node)) && SUCCEEDED(node->GetVisProperties(looks)))
      KeepProduct(place, &looks);
  }
}

static bool StyleInherits(VekIDftGenParamAccess* access) {
  for (const char* name :
       {"ViewDressup.3DInheritance.Solid.Color", "ViewDressup.3DInheritance.Wireframe.Color",
        "ViewDressup.3DInheritance.3DPoints.Color", "Generate.Using3DColors",
        "ViewDressup.3DInheritance.Wireframe.Linetype", "ViewDressup.3DInheritance.Wireframe.Thickness",
        "ViewDressup.3DInheritance.Solid.Linetype", "ViewDressup.3DInheritance.Solid.Thickness",
        "ViewDressup.3DInheritance.3DPoints.Symbol", "ViewDressup.3DInheritance.Wireframe.Layer",
        "ViewDressup.3DInheritance.Solid.Layer", "ViewDressup.3DInheritance.3DPoints.Layer"}) {
    VekUnicodeString value;
    if (SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(access, name, value)) && value == "Yes") return true;
  }
  int symbol = -1;  // 0: points look as they do in 3D
  return SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(access, "ViewDressup.GeneratedGeometry.3DPoints.Symbol",
                                                     symbol)) &&
         symbol == 0;
}

// Asks in turn the generation spec for colours, the spec for the point symbol and, if followsStyle
// is set, the style. A yes ends the questions.
bool PropertiesFrom3D::Inherits(bool followsStyle) {
  VekIHlrView_var feature = &viewFeature_;
  VekIGenerSpec_var spec = VekISpecObject_var(feature)->GetFather();
  if (!spec) return false;
  int inherited = 0, symbol = 1;
  HRESULT rc = spec->Get3DColorInheritance(&inherited);
  if (SUCCEEDED(rc) && !inherited) {
    rc = spec->Get3DPointsSymbol(&symbol);
    inherited = symbol == 0;
  }
  VekUnicodeString style;
  VekIDftGenParamAccess_var access = feature;
  // The view must be set on access before StyleInherits reads attributes through it. rc stays that
  // of the spec, so a failed spec call means false whatever the style says.
  if (followsStyle && !inherited && access && SUCCEEDED(feature->GetGPSName(&style)) &&
      SUCCEEDED(access->SetViewForGVSAccess(feature)))
    inherited = StyleInherits(access);
  return SUCCEEDED(rc) && inherited;
}

static void CopyProperties(const VekDrawEdgeProv& from, VekDrawEdgeProv& to) {
  int red = 0, green = 0, blue = 0;
  unsigned value = 0;
  if (SUCCEEDED(from.GetColor(red, green, blue))) to.SetColor(red, green, blue);
  if (SUCCEEDED(from.GetLineType(value))) to.SetLineType(value);
  if (SUCCEEDED(from.GetLineThickness(value))) to.SetLineThickness(value);
  if (SUCCEEDED(from.GetPointSymbol(value))) to.SetPointSymbol(value);
}

HRESULT PropertiesFrom3D::Decide(bool followsStyle) {
  VekEdgeProvenanceTable* instances = provenance_.GetInstances();
  // A refusal lasts until Forget. An acceptance counts only while the instance table exists: once
  // that is dropped, the copied properties are gone and the work below is done again.
  if (state_ == kRefused) return E_FAIL;
  if (state_ == kInherits && instances) return S_OK;
  state_ = kUndecided;
  if (!Inherits(followsStyle)) {
    state_ = kRefused;
    return E_FAIL;
  }
  if (Switch::DRW_InitCacheForHLRVisu) provenance_.BuildGeometry();
  provenance_.BuildInstances();
  instances = provenance_.GetInstances();
  // state_ remains kUndecided here, so unlike a refusal this failure is tried again at the next
  // call.
  if (!instances || !instances->Size()) return E_FAIL;
  if (!products_) AskProducts(*instances);
  // Has to follow AskProducts, whose BeginComputation sets the state back to kUndecided.
  state_ = kInherits;
  for (int i = 0; i < instances->Size(); ++i)
    if (VekDrawEdgeProv* product = products_->Find(instances->Get(i)->KeyObject()))
      CopyProperties(*product, *instances->Get(i));
  return S_OK;
}

void PropertiesFrom3D::Release() {
  // A table that is not built is skipped by the loop condition. The Forget below makes the next
  // Decide copy products_ into the entries again.
  if (state_ == kInherits)
    for (VekEdgeProvenanceTable* table : {provenance_.GetInstances(), provenance_.GetGeometry()})
      for (int i = 0; table && i < table->Size(); ++i) table->Get(i)->ResetProperties();
  Forget();
}

// ---- One property ----

HRESULT PropertiesFrom3D::FindOfProduct(VekCell* cell, const VekIDftLinkableObject_var& representation,
                                        VekVisPropertyType type, VekVisPropertiesValues& values) {
  constexpr int kEdgesStayBlack = 0x400;
  if (!representation) return E_INVALIDARG;
  VekEdgeProvenanceTable* instances = provenance_.GetInstances();
  VekDrawEdgeProv* key =
      state_ == kInherits && instances ? instances->Find(VekOccurrenceOf(representation)) : nullptr;
  if (!key) return E_FAIL;
  bool found = false;
  // The symbol is not among these, so a question for it fails here and Find goes on to the cell.
  // For VekPropertyAll one hit makes the answer S_OK, even if other properties are missing.
  for (VekVisPropertyType one : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth, VekPropertyLayer})
    if (type == one || type == VekPropertyAll) found |= ReadKey(*key, one, values);
  bool isFace = cell && cell->GetDimension() == 2;
  // Overrides the colour that was just read: with the bit set, a red product gives 0, 0, 0 for an
  // edge and stays red for a face. Without a cell the product's colour stands.
  if (found && cell && !isFace && (type == VekPropertyColor || type == VekPropertyAll) &&
      (VekLP3DVisuServices::getProductColorInheritanceMode() & kEdgesStayBlack))
    values.SetColor(0, 0, 0, 0);
  return found ? S_OK : E_FAIL;
}

HRESULT PropertiesFrom3D::Find(VekCell* cell, const VekBody_var& body,
                               const VekIDftLinkableObject_var& representation, VekVisPropertyType type,
                               VekVisPropertiesValues& values) {
  if (!representation) return E_INVALIDARG;
  if (state_ != kInherits) return E_FAIL;
  if (SUCCEEDED(FindOfProduct(cell, representation, type, values))) return S_OK;
  if (!body || !cell) return E_INVALIDARG;
  provenance_.BuildGeometry();
  VekDrawEdgeProv* key = provenance_.GetGeometry() ? provenance_.GetGeometry()->Find(cell) : nullptr;
  if (!key) return E_FAIL;
  if (ReadKey(*key, type, values)) return S_OK;
  // The first cell asked for brings those of the whole representation.
  HRESULT rc = ReadRepresentation(representation, cell, type, values);
  // ReadCell takes over when the representation was already read, could not be opened, or had
  // nothing of this type for the cell.
  return SUCCEEDED(rc) ? rc : ReadCell(body, cell, *key, type, values);
}

HRESULT PropertiesFrom3D::ReadRepresentation(VekIDftLinkableObject* representation, VekGeometry* cell,
                                             VekVisPropertyType type, VekVisPropertiesValues& values) {
  VekEdgeProvenanceTable &instances = *provenance_.GetInstances(), &geometry = *provenance_.GetGeometry();
  VekDrawEdgeProv* whole = instances.Find(VekOccurrenceOf(representation));
  // The mark allows one read for each representation, however many of its cells are asked for. It
  // is set after Close, so a document that could not be opened is tried again.
  if (!whole || whole->IsFastInitRepGeomVisuPropertiesDone()) return E_FAIL;
  VekDocument* document = VekDftRepManagementToolbox::GetDocument(representation->GetRepOccurrence());
  VekIMmiExportVisProperties_var source = document;
  VekIContainerOfDocument_var containers = document;
  VekGeoFactory_var factory =
      containers ? VekGeoFactory_var(containers->GetResultContainer()) : VekGeoFactory_var();
  if (!source || !factory || FAILED(source->Open())) return E_FAIL;

  int version = GenVersionOf(&viewFeature_, -1);
  VekListPtrVekBody bodies;
  source->GetBodies(bodies);
  for (VekBody* body : bodies) {
    if (!provenance_.GetBodies()->ItemsOf(body).Size()) continue;
    VekVisPropertiesValues ofBody, *ofCells = nullptr;
    unsigned* tags = nullptr;
    int count = 0;
    source->GetBodyProperties(body, ofBody, &tags, &ofCells, &count);
    // GetBodyProperties hands over two raw arrays; their owners are made anew for each body and
    // free them at the end of the pass.
    std::unique_ptr<unsigned[]> ownedTags(tags);
    std::unique_ptr<VekVisPropertiesValues[]> ownedValues(ofCells);
    unsigned layer = 0;
    bool hasLayer = SUCCEEDED(ofBody.GetLayer(layer));
    for (int i = 0; i < count; ++i) {
      // A tag becomes a cell through the factory, and the cell leads to its entry. Cells without
      // an entry are skipped.
      VekGeometry_var own = factory->FindObject(tags[i]);
      VekDrawEdgeProv* key = own ? geometry.Find(own) : nullptr;
      if (!key) continue;
      Keep(ofCells[i], version, *key);
      VekSymbolType symbol = 0;
      if (SUCCEEDED(ofCells[i].GetSymbolType(symbol)))
        key->SetPointSymbol(static_cast<unsigned char>(symbol));
      if (hasLayer) key->SetLayer(layer);
    }
  }
  source->Close();
  whole->SetFastInitRepGeomVisuPropertiesDone();
  VekDrawEdgeProv* key = geometry.Find(cell);
  return key && ReadKey(*key, type, values) ? S_OK : E_FAIL;
}

// Whole bodies lie on a layer.
static HRESULT ReadLayer(VekISpecObject_var feature, VekVisPropertiesValues& values) {
  while (feature && !VekIBasicTool_var(feature)) feature = feature->GetFather();
  VekIVisProperties_var ofBody = feature;
  VekVisPropertiesValues found;
  // The number for no layer is also refused as an answer, so values stays untouched when the body
  // lies on none.
  unsigned layer = VekLayerNumber::GetNoneLayerNumber();
  if (!ofBody || FAILED(ofBody->GetPropertiesAtt(found, VekPropertyLayer, VekGeomObject)) ||
      FAILED(found.GetLayer(layer)) || layer == VekLayerNumber::GetNoneLayerNumber())
    return E_FAIL;
  values.SetLayer(layer);
  return S_OK;
}

HRESULT ReadPropertiesIn3D(VekCell* cell, VekBody* body, VekVisPropertyType type,
                           VekVisPropertiesValues& values) {
  const int dimension = cell ? cell->GetDimension() : 0;
  if (dimension != 1 && dimension != 2) return E_FAIL;
  VekIBRepAccess_var access = VekBRepDecodeCellInBody(cell, body, nullptr);
  if (!access) return E_FAIL;
  if (type == VekPropertyLayer) return ReadLayer(access->GetFeature(), values);
  VekIVisProperties_var own = access;
  // Faces are asked themselves first; edges go straight to their feature, with VekGeomEdges.
  if (dimension == 2 && own && SUCCEEDED(own->GetPropertiesAtt(values, type, VekGeomFaces))) return S_OK;
  VekIVisProperties_var feature = access->GetFeature();
  if (!feature) return E_FAIL;
  return feature->GetPropertiesAtt(values, type, dimension == 1 ? VekGeomEdges : VekGeomFaces);
}

HRESULT PropertiesFrom3D::ReadCell(VekBody* body, VekGeometry* cell, VekDrawEdgeProv& key,
                                   VekVisPropertyType type, VekVisPropertiesValues& values) {
  HRESULT rc = ReadPropertiesIn3D(VekCell_var(cell), body, type, values);
  if (FAILED(rc)) return rc;
  Keep(values, GenVersionOf(&viewFeature_, kWhiteStaysWhite), key);
  // Read back from the key so that the first question gets what later ones will: in an old view a
  // white face comes as 255, 255, 255, Keep stores 0, 0, 0, and that is returned. For a type that
  // Keep does not store, values stays as 3D gave it.
  ReadKey(key, type, values);
  return rc;
}
