#include "view_feature/hlr_view.h"

#include "links/navigation_services.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/links.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "view_spec/style_services.h"

VEK_EXTENSION(VekHlrView, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrView, VekIHlrView)
VEK_ANSWERS(VekHlrView, VekIHlrViewLists)
VEK_ANSWERS(VekHlrView, VekIDftGenHlrViewInternal)
VEK_ANSWERS(VekHlrView, VekIDftGenUpdateErrorLog)
VEK_ANSWERS(VekHlrView, VekIDrwSubscriber)
VEK_ANSWERS(VekHlrView, VekIDrwUndoRedo)
VEK_ANSWERS(VekHlrView, VekINavigateObject)
VEK_ANSWERS(VekHlrView, VekISpecObject)
VEK_ANSWERS(VekHlrView, LifeCycleObject)

VekHlrView::VekHlrView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekHlrView::VekHlrView");
}
VekHlrView::~VekHlrView() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekHlrView::~VekHlrView");
}

// ---- Update ----

bool VekHlrView::IsUpToDate(const VekBaseUnknown_var& context) {
  auto findOut = [&] {
    if (!VekSpecObjectExt::IsUpToDate(context) || !IsResultUpToDate(GetImpl(0))) return false;
    const VekListValVekISpecObject_var operators = Fields().GetFeatures("In_Objects");
    return std::all_of(operators.begin(), operators.end(),
                       [&](const VekISpecObject_var& one) { return one->IsUpToDate(context); });
  };
  return status_.IsUpToDate(findOut, [&] {
    VekIDftComponentWithGVS_var styled = GetImpl(0);
    return styled ? styled->GetGVSTimeStamp() : 0;
  });
}

void VekHlrView::SetUpToDate(bool upToDate) {
  VekSpecObjectExt::SetUpToDate(upToDate);
  status_.SetAnswer(upToDate ? UpdateStatus::kUnknown : UpdateStatus::kOutOfDate);
}

HRESULT VekHlrView::InitStatusCache() {
  HRESULT rc = KeepStamps(GetImpl(0), true);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(VekDrwStatusTestBuffer);
  status_.ForgetAnswer();
  return rc;
}
HRESULT VekHlrView::ReleaseStatusCache() {
  HRESULT rc = KeepStamps(GetImpl(0), false);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  links_.ResetData();
  status_.ForgetAnswer();
  return rc;
}

int VekHlrView::GetConfigUpdate() {
  if (configUpdate_ == -1)
    configUpdate_ = Switch::DRW_NoCIDUpdate ? 1 : Fields().GetInteger("CreationOriginConfig");
  return configUpdate_;
}

HRESULT VekHlrView::BeginUpdate() {
  status_.Begin();
  bracket_.Begin(GetImpl(0));
  results_.ResetOccluded(bool(Switch::DRW_KeepOccludedGenItems));
  provenanceInfos_.RemoveAll();
  RefreshStyle();
  if (VekIDftViewErrorsMng_var kept = GetImpl(0)) kept->RemoveErrors();
  return S_OK;
}

HRESULT VekHlrView::EndUpdate() {
  status_.End();
  RefreshStyle();
  bracket_.End(GetImpl(0));
  if (VekIDftViewErrorsMng_var kept = GetImpl(0)) errors_.KeepIn(*kept);
  return S_OK;
}

// ---- The result ----

void VekHlrView::AddDrawItem(const VekIDrawItem_var& item) {
  if (!item) return;
  results_.AddItem(item);
  provenance_.AddToAll(item);
}

HRESULT VekHlrView::PersistOccludedDrawItem(const VekIDrawItem_var& item) {
  if (!item) return E_INVALIDARG;
  return results_.PersistOccluded(item) ? S_OK : E_FAIL;
}

void VekHlrView::AddDrawShape(const VekIDrawShape_var& shape, VekIDftLinkableObject* object,
                              unsigned char noTableSearch) {
  if (!shape) return;
  results_.AddShape(shape);
  if (object || results_.IsRaster()) shape->SetLinkableObject(object, noTableSearch);
}

VekIHlrView::Objects VekHlrView::GetShapeListFromTag(int tag) {
  VekIHlrView::Objects shapes;
  for (const VekBaseUnknown_var& object : results_.GetShapes()) {
    VekIDrawShape_var shape = object;
    int own = 0;
    if (shape && SUCCEEDED(shape->GetHFRTag(own)) && (tag == 0 || own == tag)) shapes.Append(object);
  }
  return shapes;
}

HRESULT VekHlrView::GetHRVStabilizerList(VekIUnknownList** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekBaseUnknown_var& stabilizer : results_.GetOthers(VekIDftHRVStabilizer::ClassName()))
    list->Add(count++, stabilizer);
  return count ? list.GiveTo(out) : E_FAIL;
}
HRESULT VekHlrView::GetHRVStabilizerListFromProduct(VekIUnknownList** out, VekIProduct* product) {
  if (!out || !product) return E_INVALIDARG;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekBaseUnknown_var& object : results_.GetOthers(VekIDftHRVStabilizer::ClassName())) {
    VekIDftLinkableObject_var link;
    if (SUCCEEDED(VekIDftHRVStabilizer_var(object)->GetRepInstance(link.Receive())) && link &&
        product->IsEqual(link->GetProduct()))
      list->Add(count++, object);
  }
  return list.GiveTo(out);
}

HRESULT VekHlrView::GetListOfSeenRepInstances(VekListValVekIDftLinkableObject_var& instances) {
  const ExternalLinks::Links seen = links_.GetProducts();
  instances.Append(seen);
  return seen.Size() ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetListOfSeenProduct(VekIHlrView::Objects& products) {
  const ExternalLinks::Links seen = links_.GetProducts();
  if (!seen.Size()) return E_FAIL;
  for (const VekIDftLinkableObject_var& instance : seen)
    if (VekIProduct_var product = instance->GetProduct(); product && !products.Locate(product))
      products.Append(product);
  return products.Size() ? S_OK : E_FAIL;
}

// ---- Provenance ----

HRESULT VekHlrView::RemoveHashTable(int all) {
  provenance_.Clear(all != 0);
  properties_.Forget();
  return S_OK;
}

HRESULT VekHlrView::GetProvenanceBySpecObject(const VekISpecObject_var& feature,
                                              VekIDftGenProvenanceInfoInternal_var& info) {
  if (!feature) return E_INVALIDARG;
  for (const VekIDftGenProvenanceInfoInternal_var& known : provenanceInfos_) {
    VekISpecObject_var object;
    if (FAILED(known->GetProvenanceObject(object)) || !feature->IsEqual(object)) continue;
    info = known;
    return S_OK;
  }
  VekIDrwHLREltFactory_var factory = GetImpl(0);
  VekIDftGenProvenanceInfoInternal_var made =
      factory ? factory->CreateProvenanceInfo(feature) : VekIDftGenProvenanceInfoInternal_var();
  if (!made) return E_FAIL;
  provenanceInfos_.Append(made);
  info = made;
  return S_OK;
}
HRESULT VekHlrView::GetAllProvenanceInfo(VekListValVekIDftGenProvenanceInfoInternal_var& infos) {
  if (!provenanceInfos_.Size()) return E_FAIL;
  infos.Append(provenanceInfos_);
  return S_OK;
}

// ---- Searches ----

void VekHlrView::InitSearch(int) {
  if (results_.IsRaster()) RemoveHashTable(1);
}

VekHlrView::Items VekHlrView::SearchListDrawItem(VekListPtrVekGeometry* geometries,
                                                 const VekIDftLinkableObject_var& context) {
  if (!geometries && !context) return {};
  if (results_.IsRaster()) {
    if (!IsResultUpToDate(GetImpl(0))) return {};
    return results_.FindRasterItems(geometries ? *geometries : VekListPtrVekGeometry(), context);
  }
  return geometries ? provenance_.Find(*geometries, context) : provenance_.FindFromInstance(context);
}

// A product may show the cell through several representations.
static VekHlrView::Items FromCell(VekHlrView& view, VekGeometry* cell, const VekIPrdObject_var& product) {
  VekHlrView::Items items;
  if (!cell) return items;
  VekListPtrVekGeometry cells = {cell};
  if (!product) return view.SearchListDrawItem(&cells, nullptr);
  VekListValVekIDftLinkableObject_var representations;
  VekDftGenNavigationServices::GetFavoriteRepInstancesFromPrdObject(product, representations,
                                                                    vekDftGenRepPolicy(0));
  for (const VekIDftLinkableObject_var& representation : representations)
    items.Append(view.SearchListDrawItem(&cells, representation));
  return items;
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromFace(const VekFace_var& face,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, face, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromEdge(const VekEdge_var& edge,
                                                         const VekIProduct_var& product) {
  return FromCell(*this, edge, product);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromVertex(const VekVertex_var& vertex,
                                                           const VekIProduct_var& product) {
  return FromCell(*this, vertex, product);
}

VekHlrView::Items VekHlrView::SearchListDrawItemFromBody(const VekBody_var& body,
                                                         const VekIDftLinkableObject_var& context) {
  return !body || results_.IsRaster() ? Items() : provenance_.FindFromBody(body, context);
}
VekHlrView::Items VekHlrView::SearchListDrawItemFromFBRep(const VekBaseUnknown_var& element,
                                                          const VekBaseUnknown_var&,
                                                          const VekBaseUnknown_var&) {
  VekListPtrVekFace faces;
  if (results_.IsRaster() || FAILED(VekCntrTopoUtilities::GetFacesFromElem(element, 0, faces))) return {};
  return provenance_.FindFromFaces(faces);
}

static VekHlrView::Items* NewListOrNull(VekHlrView::Items items) {
  return items.Size() ? new VekHlrView::Items(std::move(items)) : nullptr;
}
VekHlrView::Items* VekHlrView::SearchListDrawItemFromFeature(const VekISpecObject_var& feature) {
  return feature ? NewListOrNull(provenance_.FindFromFeature(feature)) : nullptr;
}
// Items point at the stabilizer of the thread that they draw.
VekHlrView::Items* VekHlrView::SearchListDrawItemFromThreadStabilizer(const VekISpecObject_var& stabilizer) {
  VekISpecAttrAccess_var access = stabilizer;
  VekListValVekBaseUnknown_var pointing;
  Items items;
  if (access && SUCCEEDED(access->ListPointingObjects(VekIEarlySpec::ClassName(), pointing)))
    for (const VekBaseUnknown_var& object : pointing)
      if (VekIDrawItem_var item = object) items.Append(item);
  return NewListOrNull(std::move(items));
}

VekHlrView::Items VekHlrView::SearchListOccludedDrawItem(VekGeometry* geometry,
                                                         const VekIDftLinkableObject_var& context) {
  return !geometry || results_.IsRaster() ? Items() : provenance_.FindOccluded(geometry, context);
}
VekHlrView::Items VekHlrView::SearchListOccludedDrawItemFromFeature(
    const VekISpecObject_var& feature, const VekIDftLinkableObject_var& context) {
  return !feature || results_.IsRaster() ? Items() : provenance_.FindOccludedFromFeature(feature, context);
}
VekHlrView::Items VekHlrView::SearchListOccludedAndVisibleDrawItem(VekGeometry* geometry,
                                                                   const VekIDftLinkableObject_var& context) {
  Items items = SearchListOccludedDrawItem(geometry, context);
  VekListPtrVekGeometry geometries = {geometry};
  if (geometry) items.Append(SearchListDrawItem(&geometries, context));
  return items;
}

// ---- What hangs on the feature ----

HRESULT VekHlrView::Get3DMgt(const IID& iid, void** manager) {
  const char* holder = iid == VekIDftGenSRMgr::ClassId() ? "DrwSRMT" : "GMETable";
  VekISpecObject_var table = Fields().GetFeature(holder);
  return table && SUCCEEDED(table->QueryInterface(iid, manager)) ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetViewLinks(VekIDftGenViewLinks** links) {
  if (!links) return E_INVALIDARG;
  *links = nullptr;
  VekISpecObject_var holder = Fields().GetFeature("ViewLinks");
  return holder ? VekIDftGenViewLinks_var(holder).GiveTo(links) : E_UNEXPECTED;
}
HRESULT VekHlrView::GetApplicativeInfoMgr(VekIDftGenApplicativeInfoMgr** manager) {
  VekIDftGenApplicativeInfoMgr_var container = Fields().GetFeature("ApplicativeInfoContainer");
  return container ? container.GiveTo(manager) : E_FAIL;
}

// ---- Errors ----

HRESULT VekHlrView::AddError(VekDrwViewUpdateError* error) {
  VekDrwViewUpdateError_var held = error;
  if (!held) return E_INVALIDARG;
  if (!status_.IsUpdating()) return S_FALSE;
  errors_.Add(held);
  return S_OK;
}
VekDrwViewError* VekHlrView::GetPossibleGenerationError() {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  return kept ? kept->GetErrorFromAttributes() : nullptr;
}
HRESULT VekHlrView::GetPossibleGenerationErrors(VekListPtr<VekDrwViewError>& errors, int& lost) {
  VekIDftViewErrorsMng_var kept = GetImpl(0);
  if (!kept) return E_FAIL;
  kept->GetErrors(errors, lost);
  return S_OK;
}

// ---- Settings ----

HRESULT VekHlrView::GetVersionStreamHpt(int& version) {
  version = Fields().GetInteger("VersionStreamHpt");
  return S_OK;
}
HRESULT VekHlrView::SetVersionStreamHpt(int version) {
  return Fields().SetInteger("VersionStreamHpt", version);
}

HRESULT VekHlrView::GetGenShapeOVPmode(int& mode) {
  mode = Fields().GetInteger("DrwGenShapeOVPK2Mode");
  return Fields().Has("DrwGenShapeOVPK2Mode") ? S_OK : E_FAIL;
}
HRESULT VekHlrView::SetGenShapeOVPmode(int mode) {
  return Switch::DRW_GenShapeNOOverloadPropMode ? S_OK : Fields().SetInteger("DrwGenShapeOVPK2Mode", mode);
}

bool VekHlrView::GetGenShapesOnBodiesMode() {
  return Fields().GetBoolean("TechnoFeatureLinksOnBodies") || Fields().GetInteger("PX1ToPX2Imported") != 0;
}

static constexpr char kFrom2DLayout[] = "ViewFrom3DParameter";

HRESULT VekHlrView::GetGenerateGeometryFrom2DLView(unsigned char& generate) {
  generate = 1;
  if (!Fields().Has(kFrom2DLayout)) {
    VekAssertionFailed("BOOL IS FALSE", "Attribut non present sur la HLRView", __FILE__, __LINE__);
    return E_FAIL;
  }
  generate = Fields().GetInteger(kFrom2DLayout, 1) != 0;
  return S_OK;
}
HRESULT VekHlrView::SetGenerateGeometryFrom2DLView(unsigned char generate) {
  bool known = Fields().Has(kFrom2DLayout);
  if (known) {
    VekIGenerSpec_var spec = View();
    bool follows = false;
    if (spec && SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(spec, follows)) && follows)
      spec->InitializeFromSettings(1);
    Fields().SetInteger(kFrom2DLayout, generate ? 1 : 0);
  } else {
    VekAssertionFailed("BOOL IS FALSE", "Attribut non present sur la HLRView", __FILE__, __LINE__);
  }
  Fields().SetBoolean("DrwForceHLROcclusionDetection", false);
  return known ? S_OK : E_FAIL;
}

HRESULT VekHlrView::MarkWithIdentifier(int identifier) {
  if (identifier) markedIdentifier_ = identifier;
  return identifier ? S_OK : E_FAIL;
}
HRESULT VekHlrView::GetMarkedIdentifier(int& identifier) {
  if (!markedIdentifier_) return E_FAIL;
  identifier = markedIdentifier_;
  return S_OK;
}

// ---- Style ----

// Cached for a view without style: no style is called so.
static constexpr char kNoStyle[] = "\x01";

void VekHlrView::RefreshStyle() {
  followsStyle_ = false;
  VekDftGVSToolbox::GetUseGVSSetting(GetImpl(0), followsStyle_);
  styleName_ = "";
}

HRESULT VekHlrView::GetGPSName(VekUnicodeString* name) {
  if (!name) return E_INVALIDARG;
  VekUnicodeString found = Updating() ? styleName_ : VekUnicodeString();
  if (found.IsEmpty()) {
    VekIDftComponentWithGVS_var component = GetImpl(0);
    if (VekIDftGVSProperties_var style = component ? component->GetGVS() : VekIDftGVSProperties_var())
      found = style->GetName();
    if (found.IsEmpty()) found = kNoStyle;
    if (Updating()) styleName_ = found;
  }
  if (found == kNoStyle) return E_FAIL;
  *name = found;
  return S_OK;
}

// The settings that the view already shows stop following the style.
static int KeepOwnWireframe(int word) {
  constexpr struct {
    int own, follows;
  } kFields[] = {{0x1, 0x2000}, {0x2, 0x4000}, {0x4, 0x8000}, {0xFF0, 0x10000}};
  for (const auto& field : kFields)
    if (word & field.own) word &= ~field.follows;
  return word;
}

HRESULT VekHlrView::SetGPSName(const VekUnicodeString* name, unsigned char) {
  if (!name) return E_INVALIDARG;
  VekUnicodeString style = VekDftGVSToolbox::ConvertStandardToGVSNaming(*name);
  if (style.IsEmpty()) style = "DefaultGenerativeStyle";
  if (FAILED(VekDftGVSModelerServices::ApplyGVSToView(style, VekIDftGenView_var(GetImpl(0))))) return E_FAIL;
  if (VekFields view(View()); view.Has("WFMode"))
    view.SetInteger("WFMode", KeepOwnWireframe(view.GetInteger("WFMode")));
  return S_OK;
}

HRESULT VekHlrView::RemoveGVS() {
  VekIDftComponentWithGVS_var component = GetImpl(0);
  if (VekIDftGVSProperties_var style = component ? component->GetGVS() : VekIDftGVSProperties_var())
    style->DetachFrom(GetImpl(0));
  Fields().Unset("GPSName");
  RefreshStyle();
  return S_OK;
}
