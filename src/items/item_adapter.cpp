/*
 * Connects a generated item to its stored early object, whose fields it reads and writes at the
 * positions that the Idx methods give, apart from the fixed one for the owner number. Geometry,
 * persistent body and product link are kept in handles once found; the temporary body stands in a
 * handle alone, and state_ packs the document type and the priorities of looks. Setters that touch
 * the view's provenance tables take the item out, change it and put it back, in that order. The
 * free functions near the top find geometry in documents and serve hybrid items as well.
 */
#include "items/item_adapter.h"

#include "interfaces/early_objects.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/sheets.h"
#include "platform/math/transformations.h"
#include "platform/older_models/older_models.h"
#include "platform/part/features.h"
#include "platform/products/structure.h"
#include "requests/older_models.h"
#include "startup/switches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDrwItemAdpt, VekDataExtension, VekNull)

namespace {

// Whatever the kind of item.
constexpr int kOwnerOfOlderElement = 8;

// States of a named geometric object: in use, let go, gone for good.
enum NamedState { kUsed = 0, kReleased = 1, kDeleted = 2 };

void SetNamedState(VekBaseUnknown* geometry, int state) {
  if (VekIGenericNamed_var named = geometry) named->SetState(state);
}

// A tag of 0 or less means that none is stored, so no search is made.
VekGeometry_var FindByTag(VekGeoFactory* factory, int tag) {
  return factory && tag > 0 ? factory->FindObject(tag, 1) : VekGeometry_var();
}

void TraceError(const char* text) {
  Trace::GEN_DRW_ERR.TraPutLN(text);
}

// Hands a link's 3D feature out; on failure everything that was handed out is taken back.
template <class First, class Second>
HRESULT Finish(HRESULT rc, First** first, Second** second) {
  if (SUCCEEDED(rc)) return rc;
  VekHandle<First> dropFirst;
  VekHandle<Second> dropSecond;
  // The raw pointer moves into the handle without a new reference, so the handle's destructor
  // releases the one that the caller would have received. std::exchange also nulls the caller's
  // variable.
  if (first) *dropFirst.Receive() = std::exchange(*first, nullptr);
  if (second) *dropSecond.Receive() = std::exchange(*second, nullptr);
  return rc;
}

}  // namespace

VekGeoFactory_var GetFactoryOf(VekDocument* document) {
  VekIContainerOfDocument_var containers = document;
  return containers ? containers->GetResultContainer() : VekIContainer_var();
}

bool IsOlderModel(const VekDocument& document) {
  return document.IsAKindOf("model") || document.IsAKindOf("DIVAvoved");
}
VekIContainer_var GetRootContainerOf(VekDocument* document) {
  VekHandle<VekInit> first = document;
  return first ? first->GetRootContainer(VekIContainer::ClassName()) : nullptr;
}

VekGeometry_var FindInPart(const VekIDftLinkableObject_var& place, int tag, unsigned char load) {
  if (tag < 1) return nullptr;
  VekDocument* document = VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(place, load);
  if (!document || !(document->IsAKindOf("VekPart") || document->IsAKindOf("VekShape"))) return nullptr;
  const VekGeoFactory_var factory = GetFactoryOf(document);
  return factory ? factory->FindObject(tag, 1) : VekGeometry_var();
}

VekListPtrVekFace ListFacesAt(const VekGeometry_var& cell, const VekBody_var& body) {
  VekListPtrVekFace faces;
  if (VekFace_var face = cell) faces.Append(face);
  const VekEdge_var edge = cell;
  if (!edge || !body) return faces;
  VekListPtrVekCell bounded;
  // Asks the body for the neighbours of dimension 2. An edge between two faces gives both; an edge
  // on the rim of a surface gives one.
  body->GetNeighbours(edge, 2, bounded);
  for (VekCell* neighbour : bounded)
    if (VekFace_var face = neighbour) faces.Append(face);
  return faces;
}

// ---- The early object and the view ----

VekIDftGenHlrViewInternal_var VekDrwItemAdpt::Tables() {
  return Early() ? Early()->GetOwner() : VekISpecObject_var();
}
VekIHlrViewLists_var VekDrwItemAdpt::Lists() {
  return Early() ? Early()->GetOwner() : VekISpecObject_var();
}

// An index of 0 or less stands for a field that this kind of item does not have.
VekISpecObject_var VekDrwItemAdpt::ReadObject(int index) {
  return index > 0 && Early() ? Early()->GetObject(index) : VekISpecObject_var();
}

// ---- Removal ----

void VekDrwItemAdpt::remove(int mode) {
  if (!GetImpl(0)->IsNull()) {
    // Asked for before the base class removes the item, since the search reads the early object.
    // It may also mark the geometry as used, so the new state has to be set after it.
    if (VekGeometry_var geometry = GetGeometry()) {
      bool keepsNothing = mode != 0 || Switch::DRW_WARN_FORCED ||
                          VekDrwGenBufferMgr::GetContextInformation(1) ||
                          VekDrwGenBufferMgr::GetContextInformation(2);
      // Mode 0 releases the geometry and goes no further, unless one of the conditions above
      // holds; then kDeleted follows at once. Another mode goes straight to kDeleted.
      if (mode == 0) SetNamedState(geometry, kReleased);
      if (keepsNothing) SetNamedState(geometry, kDeleted);
      geometry_ = nullptr;
    }
    VekSpecLifeCycleObjectExt::remove(mode);
  }
  ResetCache();
}

HRESULT VekDrwItemAdpt::ResetCache() {
  geometry_ = nullptr;
  temporaryBody_ = nullptr;
  persistentBody_ = nullptr;
  state_ = 0;
  SetTypeDoc(0);
  return S_OK;
}

// What stands in no field stays as it is, but for the priorities: the looks that they defend may be gone.
void VekDrwItemAdpt::ForgetReadFields() {
  geometry_ = nullptr;
  persistentBody_ = nullptr;
  repInstance_ = nullptr;
  state_ &= ~kPriorities;
}

void VekDrwItemAdpt::SetTypeDoc(int type) {
  state_ = (state_ & ~kDocumentType) | (type & kDocumentType);
}
int VekDrwItemAdpt::GetTypeDoc() {
  return static_cast<int>(state_ & kDocumentType);
}
HRESULT VekDrwItemAdpt::Get3DGeometryState(VekDrwGeomState& state) {
  state = HasTemporaryProvenance() ? VekDrwGeomTemporary : VekDrwGeomPersistent;
  return S_OK;
}

// ---- 2D geometry ----

VekGeometry_var VekDrwItemAdpt::GetGeometry() {
  // Found once by the stored tag, then answered from this handle. The search runs in the geometric
  // factory of the container that holds the early object.
  if (geometry_) return geometry_;
  VekIEarlySpec_var early = Early();
  VekIDrwAccessContainer_var access = early ? early->GetContainer() : nullptr;
  VekGeoFactory_var factory;
  if (!access ||
      FAILED(access->GetContainer(VekGeoFactory::ClassId(), reinterpret_cast<void**>(factory.Receive()))))
    return nullptr;
  geometry_ = FindByTag(factory, early->GetInteger(GetGeomTagIdx()));
  if (!geometry_) {
    TraceError("GEN_DRW_ERR : VekEarlyGenItemExt::GetGeom -----> return NULL_var");
    return nullptr;
  }
  // Geometry found through its tag counts as in use again, even if it had been released.
  SetNamedState(geometry_, kUsed);
  return geometry_;
}

void VekDrwItemAdpt::SetGeometry(VekGeometry* geometry) {
  VekIEarlySpec_var early = Early();
  if (!early || !VekIGenericNamed_var(geometry)) return;
  EarlyModification modification(early);
  SetNamedState(geometry, kUsed);
  early->SetInteger(static_cast<int>(geometry->GetPersistentTag()), GetGeomTagIdx());
  // With no geometry held before, there is nothing to replace and the method ends at the next
  // line. Otherwise the former one is released, unless the same one is set again: it was marked as
  // used above and must stay so. Derived data is reset in both of these cases.
  const VekGeometry_var before = std::exchange(geometry_, geometry);
  if (!before) return;
  if (before != geometry_) SetNamedState(before, kReleased);  // or it would stay in the drawing for ever
  TraceError("GEN_DRW_ERR : VekEarlyGenItemExt::SetGeom -----> Change of Geometry !! ");
  if (VekIDftGenGeomResetData_var derived = GetImpl(0)) derived->ResetGeomData();
}

VekPCurve* VekDrwItemAdpt::GetGeom() {
  return dynamic_cast<VekPCurve*>(GetGeometry().Get());
}
void VekDrwItemAdpt::SetGeom(VekCurve* curve) {
  SetGeometry(curve);
}

// ---- Provenance body ----

HRESULT VekDrwItemAdpt::SetTemporaryProvBody(const VekBody_var& body) {
  if (!body) return E_INVALIDARG;
  if (!Early()) return E_FAIL;
  VekIDftGenHlrViewInternal_var tables = Tables();
  // Both table calls receive the item alone, so the body that they can find in it is the one it
  // holds at that moment. The removal has to run with the old body in place and the storing with
  // the new one.
  if (tables) tables->RemoveTemporaryBodyProvenanceAssoc(this);
  SetTemporaryProvenance(true);
  temporaryBody_ = body;
  if (tables) tables->StoreTemporaryBodyProvenanceAssoc(this);
  return S_OK;
}

HRESULT VekDrwItemAdpt::GetTemporaryProvBody(VekBody_var& body) {
  body = temporaryBody_;
  if (body) return S_OK;
  TraceError("GEN_DRW_ERR : VekDrwItemAdpt::GetTemporaryProvBody -----> return NULL_var");
  return E_FAIL;
}

HRESULT VekDrwItemAdpt::SetPersistentProvBody(const VekBody_var& body) {
  if (!body) return E_INVALIDARG;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  // The kind of document is told from the body while none is known, and then kept until it is
  // reset.
  if (GetTypeDoc() == 0) SetTypeDoc(GetMorvaEntity(body) ? kOlderModel : kPart);
  int owner = 0, tag = 0;
  HRESULT known = E_FAIL;
  if (GetTypeDoc() == kOlderModel) {
    // An element of an older model is known by two numbers, its owner and its tag; in a part one
    // persistent tag is enough.
    known = GetK1ElementNumeles(body, owner, tag);
  } else if (GetTypeDoc() == kPart && VekIGenericNamed_var(body)) {
    tag = static_cast<int>(body->GetPersistentTag());
    known = S_OK;
  }
  // Neither fields nor tables have been touched up to here, so a body without a usable number
  // leaves them as they were.
  if (FAILED(known)) {
    TraceError("GEN_DRW_ERR : VekDrwItemAdpt::SetPersistentProvBody -----> No typed document associated");
    return E_FAIL;
  }
  EarlyModification modification(early);
  VekIDftGenHlrViewInternal_var tables = Tables();
  if (tables) tables->RemovePersistentBodyProvenanceAssoc(this);
  if (GetTypeDoc() == kOlderModel)
    early->SetInteger(owner, kOwnerOfOlderElement);
  else if (Switch::DRW_WARN_TOPO)
    SetNamedState(body, kUsed);
  early->SetInteger(tag, GetBodyTagIdx());
  persistentBody_ = body;
  if (tables) tables->StorePersistentBodyProvenanceAssoc(this);
  return S_OK;
}

HRESULT VekDrwItemAdpt::GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char) {
  // A failed search leaves persistentBody_ empty, so the next call tries again, perhaps with load
  // set.
  if (!persistentBody_ && Early() && Early()->GetInteger(GetBodyTagIdx()) > 0)
    if (VekDocument* document =
            VekDftGenViewLinksToolBox::GetPointedDocInCaseOfProduct(GetRepInstance(), load))
      GetBodyFromDocument(document, persistentBody_.Receive());
  body = persistentBody_;
  if (body) return S_OK;
  TraceError("GEN_DRW_ERR : VekDrwItemAdpt::GetPersistentProvBody -----> return NULL_var");
  return E_FAIL;
}

HRESULT VekDrwItemAdpt::GetBodyFromDocument(VekDocument* document, VekBody** body) {
  if (!document || !body) return E_INVALIDARG;
  *body = nullptr;
  if (!Early()) return E_FAIL;
  // Uses the numbers stored by SetPersistentProvBody: an older model is searched from its root
  // container with owner and tag, a part or shape in its result container with the tag alone.
  if (IsOlderModel(*document))
    return GetK1ElementFromNumeles(Early()->GetInteger(kOwnerOfOlderElement),
                                   Early()->GetInteger(GetBodyTagIdx()), GetRootContainerOf(document),
                                   VekBody::ClassId(), reinterpret_cast<void**>(body));
  if (!document->IsAKindOf("VekPart") && !document->IsAKindOf("VekShape")) return E_UNEXPECTED;
  VekGeometry_var found = FindByTag(GetFactoryOf(document), Early()->GetInteger(GetBodyTagIdx()));
  return found ? VekBody_var(found).GiveTo(body) : E_FAIL;
}

VekBody_var VekDrwItemAdpt::GetBody(unsigned char load, unsigned char compute, unsigned char* temporary) {
  if (temporary) *temporary = HasTemporaryProvenance();
  VekBody_var body = temporaryBody_;
  // The mark decides, not which bodies are there: while it is set, the persistent body is not
  // looked for, even if the temporary one is empty.
  if (!HasTemporaryProvenance()) GetPersistentProvBody(body, load, compute);
  if (!body) TraceError("GEN_DRW_ERR : VekDrwItemAdpt::GetBody -----> return NULL_var");
  return body;
}

// ---- Representation instance ----

HRESULT VekDrwItemAdpt::GetRepInstance(VekIDftLinkableObject** instance) {
  if (!instance) return E_INVALIDARG;
  *instance = nullptr;
  if (!repInstance_) {
    if (!Early()) return E_UNEXPECTED;
    repInstance_ = ReadObject(GetRepInstanceIdx());
  }
  // repInstance_ holds the link feature of the view; the instance itself is asked of that link at
  // each call.
  return repInstance_ ? repInstance_->GetProductLink(instance) : E_FAIL;
}
VekIDftLinkableObject_var VekDrwItemAdpt::GetRepInstance() {
  VekIDftLinkableObject_var instance;
  GetRepInstance(instance.Receive());
  return instance;
}

HRESULT VekDrwItemAdpt::SetRepInstance(VekIDftLinkableObject* instance) {
  VekIEarlySpec_var early = Early();
  if (!instance) {
    VekAssertionFailed("ON POINTER ", "VekEarlyGenItemExt::SetRepInstance :Rep instance is NULL !!!",
                       __FILE__, __LINE__);
    return E_UNEXPECTED;
  }
  if (!early) return E_UNEXPECTED;
  VekIDftGenHlrViewInternal_var tables = Tables();
  VekIHlrViewLists_var lists = Lists();
  if (!tables || !lists) return S_OK;
  EarlyModification modification(early);
  // Taken out while the old link is still in place, and put back below under the new one, or not
  // at all if the view made no link.
  tables->RemoveRepInstanceProvenanceAssoc(this);
  VekISpecObject_var link = lists->AddProduct(instance);
  early->SetObject(link, GetRepInstanceIdx(), 0, 0);
  repInstance_ = link;
  if (repInstance_) tables->StoreRepInstanceProvenanceAssoc(this);
  return S_OK;
}

VekIPrdObject_var VekDrwItemAdpt::GetProduct() {
  VekIDftLinkableObject_var instance = GetRepInstance();
  return Early() && instance ? instance->GetProduct(0) : VekIProduct_var();
}

VekMathTransformation* VekDrwItemAdpt::GetTransfo() {
  VekIDftLinkableObject_var instance = GetRepInstance();
  auto placement = std::make_unique<VekMathTransformation>();
  // The caller has to delete the released transformation; without a placement the unique_ptr frees
  // it and the answer is null.
  return instance && SUCCEEDED(instance->GetTransformation(*placement)) ? placement.release() : nullptr;
}

// ---- 3D feature ----

HRESULT VekDrwItemAdpt::Get3DFeature(VekIDftLinkableObject** feature, unsigned char load) {
  if (!feature) return E_INVALIDARG;
  *feature = nullptr;
  // Reads a link that is stored directly. Where Set3DSpec stored a transformation instead,
  // Get3DSpec is the way back to the link.
  VekIDftGenExternalLink_var link = ReadObject(GetFeature3DIdx());
  VekISpecObject* none = nullptr;
  return Finish(link ? link->GetLinkedObjects(feature, load != 0, nullptr) : E_FAIL, feature, &none);
}
HRESULT VekDrwItemAdpt::Get3DFeature(VekISpecObject** feature, unsigned char load) {
  if (!feature) return E_INVALIDARG;
  *feature = nullptr;
  VekIDftGenExternalLink_var link = ReadObject(GetFeature3DIdx());
  VekISpecObject* none = nullptr;
  return Finish(link ? link->GetLinkedFeatures(feature, load != 0, nullptr, nullptr, nullptr) : E_FAIL,
                feature, &none);
}

HRESULT VekDrwItemAdpt::Set3DFeature(VekIDftLinkableObject* feature) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  if (!feature) return E_INVALIDARG;
  VekIHlrViewLists_var lists = Lists();
  // The new link is made before the item leaves the tables, so a failure here changes nothing on
  // the item.
  VekISpecObject_var link = lists ? lists->AddExternalSpec(feature) : VekISpecObject_var();
  if (!link) return E_FAIL;
  lists->RemoveFeatureProvenanceAssoc(this);
  early->SetObject(link, GetFeature3DIdx(), 0, 0);
  lists->StoreFeatureProvenanceAssoc(this);
  return S_OK;
}

HRESULT VekDrwItemAdpt::Set3DSpec(VekIDftLinkableObject* feature,
                                  VekIDftLinkableObject* transformationFeature, const VekString& name,
                                  VekMathTransformation* transformation) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  if (!feature) return E_INVALIDARG;
  VekIHlrViewLists_var lists = Lists();
  VekISpecObject_var target = lists ? lists->AddExternalSpec(feature) : VekISpecObject_var();
  if (!target) return E_FAIL;
  HRESULT rc = S_OK;
  // Without a transformation the field points to the link itself. With one, a transformation
  // object is made through the link and the field points to that; Get3DSpec tells the two apart by
  // their interfaces and reaches the link as the father. A failure returns before the field is
  // written.
  if (transformationFeature) {
    VekIDftGenExternalLink_var link = target;
    target = nullptr;
    rc = link ? link->AddTransfoStable(transformationFeature, name, VekISpecObject::ClassId(),
                                       reinterpret_cast<void**>(target.Receive()), transformation)
              : E_FAIL;
    if (FAILED(rc)) return rc;
  }
  early->SetObject(target, GetFeature3DIdx(), 0, 0);
  return rc;
}

HRESULT VekDrwItemAdpt::Get3DSpec(VekIDftLinkableObject** feature,
                                  VekIDftLinkableObject** transformationFeature, VekString* name,
                                  VekMathTransformation* transformation) {
  if (!Early()) return E_FAIL;
  if (feature) *feature = nullptr;
  if (transformationFeature) *transformationFeature = nullptr;
  VekISpecObject_var stored = ReadObject(GetFeature3DIdx());
  VekIDftGenExternalLink_var link = stored;
  if (VekIDftGen3DTransfoStable_var stable = link ? VekISpecObject_var() : stored) {
    link = stored->GetFather();
    if (transformationFeature) stable->GetTransfoFeatureLink(transformationFeature);
    if (name) stable->GetInstanceName(name);
    if (transformation) stable->GetTransfo(transformation);
  }
  return Finish(link ? link->GetLinkedObjects(feature, 0, nullptr) : E_FAIL, feature, transformationFeature);
}

HRESULT VekDrwItemAdpt::Get3DSpec(VekISpecObject** feature, VekISpecObject** transformationFeature,
                                  VekString* name, VekMathTransformation* transformation) {
  if (!Early()) return E_FAIL;
  if (feature) *feature = nullptr;
  if (transformationFeature) *transformationFeature = nullptr;
  VekISpecObject_var stored = ReadObject(GetFeature3DIdx());
  VekIDftGenExternalLink_var link = stored;
  VekIDftGen3DTransfoStable_var stable = link ? VekISpecObject_var() : stored;
  if (stable) link = stored->GetFather();
  HRESULT rc = link ? link->GetLinkedFeatures(feature, 0, nullptr, nullptr, nullptr) : E_FAIL;
  // Stops at the first read that fails, unlike the other overload, whose answer comes from the
  // link alone. A late failure still takes back the feature, as Finish nulls both outputs.
  if (stable && SUCCEEDED(rc) && transformationFeature) rc = stable->GetTransfoFeature(transformationFeature);
  if (stable && SUCCEEDED(rc) && name) rc = stable->GetInstanceName(name);
  if (stable && SUCCEEDED(rc) && transformation) rc = stable->GetTransfo(transformation);
  return Finish(rc, feature, transformationFeature);
}

// ---- Section data ----

void VekDrwItemAdpt::SetSectionData(const VekISpecObject_var& sectionData) {
  VekIEarlySpec_var early = Early();
  // Where both indexes are equal, the field belongs to the 3D feature, and writing section data
  // would overwrite it.
  if (!sectionData || !early || GetSectionDataIdx() == GetFeature3DIdx())
    return;  // points keep no section data
  EarlyModification modification(early);
  early->SetObject(sectionData, GetSectionDataIdx(), 0, 0);
  VekIHlrView_var view = early->GetOwner();
  VekIDftGenProvenanceInfoInternal_var provenance;
  if (!view || FAILED(view->GetProvenanceBySpecObject(sectionData, provenance)) || !provenance) return;
  if (VekIDftGenPersistentApplicativeInfoAccess_var infos = GetImpl(0))
    infos->AddPersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo_var(provenance));
}

VekISpecObject_var VekDrwItemAdpt::GetSectionData() {
  // Section data of an item marked as uncut is held back here; GetSectionDataCut still hands it
  // out and sets cut to 0.
  if (!Early() || (GetSketchDataIdx() > 0 && (Early()->GetInteger(GetSketchDataIdx()) & 1))) return nullptr;
  return ReadObject(GetSectionDataIdx());
}

HRESULT VekDrwItemAdpt::GetSectionDataCut(VekISpecObject** sectionData, int& cut) {
  if (!Early()) return E_FAIL;
  cut = GetSketchDataIdx() > 0 && (Early()->GetInteger(GetSketchDataIdx()) & 1) ? 0 : 1;
  VekISpecObject_var stored = ReadObject(GetSectionDataIdx());
  return stored ? stored.GiveTo(sectionData) : E_FAIL;
}

// The lowest bit tells that sections leave the item whole; the segment number stands above the others.
static constexpr int kUncut = 1, kSegmentShift = 8;

HRESULT VekDrwItemAdpt::SetDataNoCut() {
  if (GetSketchDataIdx() < 0) return E_NOTIMPL;
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  EarlyModification modification(early);
  early->SetInteger(early->GetInteger(GetSketchDataIdx()) | kUncut, GetSketchDataIdx());
  return S_OK;
}

HRESULT VekDrwItemAdpt::SetOperatorSegmentNumber(int number) {
  VekIEarlySpec_var early = Early();
  if (GetSketchDataIdx() < 0 || !early) return E_NOTIMPL;
  EarlyModification modification(early);
  // Keeps the low eight bits: with flags 1 and number 3 the word becomes 1 | 3 << 8 = 769, and
  // GetOperatorSegmentNumber gets 769 >> 8 = 3 back.
  const int flags = early->GetInteger(GetSketchDataIdx()) & ((1 << kSegmentShift) - 1);
  early->SetInteger(flags | number << kSegmentShift, GetSketchDataIdx());
  return S_OK;
}
int VekDrwItemAdpt::GetOperatorSegmentNumber() {
  return GetSketchDataIdx() > 0 && Early() ? Early()->GetInteger(GetSketchDataIdx()) >> kSegmentShift : 0;
}

// ---- Visual properties and their priorities ----

static int PriorityShift(VekVisPropertyType type) {
  // A priority takes one byte of state_: colour bits 8 to 15, width 16 to 23, line type 24 to 31,
  // layer 32 to 39. An answer of 0 means that none is kept for the type, which the two accessors
  // below turn into E_FAIL.
  switch (type) {
    case VekPropertyColor:
      return 8;
    case VekPropertyWidth:
      return 16;
    case VekPropertyLineType:
      return 24;
    case VekPropertyLayer:
      return 32;
    default:
      return 0;
  }
}
HRESULT VekDrwItemAdpt::GetVisPropPriority(VekVisPropertyType type, int& priority) const {
  int shift = PriorityShift(type);
  if (!shift) return E_FAIL;
  priority = static_cast<int>(state_ >> shift & 0xFF);
  return S_OK;
}
HRESULT VekDrwItemAdpt::SetVisPropPriority(VekVisPropertyType type, int priority) {
  int shift = PriorityShift(type);
  if (!shift) return E_FAIL;
  // Mask and value are 64 bits wide because the layer's shift of 32 would overrun an int. Priority
  // 2 for the width clears the old byte and sets 2 << 16 = 131072. Values above 255 lose their
  // upper bits: 300 would be kept as 44.
  state_ = (state_ & ~(std::uint64_t{0xFF} << shift)) | std::uint64_t(priority & 0xFF) << shift;
  return S_OK;
}

// -1: the view tells no version.
static bool HeedsPriorities(int version) {
  // Two ranges heed priorities, with a gap between them: 6424999 does, 6425000 to 6425002 do not,
  // and 6425003 does again.
  return version == -1 || version >= 6425003 || (version >= 6424010 && version <= 6424999);
}

bool VekDrwItemAdpt::ApplyPriority() {
  // The switches come before the view's version, and the one that forces priorities on wins if
  // both are set.
  if (Switch::DRW_PriorityVP_FORCED) return true;
  if (Switch::DRW_NO_PriorityVP_FORCED) return false;
  VekISpecObject_var item = GetImpl(0);
  return HeedsPriorities(VekGetViewVersion(item ? item->GetFather() : VekISpecObject_var()));
}

HRESULT VekDrwItemAdpt::SetVisualProperty(VekLookOwner owner, VekVisPropertyType type,
                                          VekVisGeomType geometry, VekVisPropertiesValues& values) {
  int present = 0;
  GetVisPropPriority(type, present);
  // A lower number is the stronger owner, and 0 means that no priority is recorded. With 2 present
  // and priorities heeded, owner 3 gets S_FALSE and changes nothing, while owner 1 or 2 goes
  // through. S_FALSE passes SUCCEEDED, so a caller who needs to know has to compare.
  if (present != 0 && owner > present && ApplyPriority()) return S_FALSE;
  const HRESULT answer = VekDrawItemBase::SetVisualProperty(owner, type, geometry, values);
  // Recorded after the look itself was set, so a failed attempt does not hold off later ones.
  return SUCCEEDED(answer) ? SetVisPropPriority(type, owner) : answer;
}

HRESULT VekDrwItemAdpt::CopyGraphicPropertiesDef(const VekIDrawItem_var& source) {
  // The priorities in state_ go along with the looks: without them a weaker owner could overwrite
  // on the copy what the source defends.
  const HRESULT answer = VekDrawItemBase::CopyGraphicPropertiesDef(source);
  // Hybrid and raster items have no such state.
  if (source)
    if (auto* adapter = VekSysDynamicCast<VekDrwItemAdpt>(source->GetImpl(1))) state_ = adapter->state_;
  return answer;
}
