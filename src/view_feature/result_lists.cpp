// What the last update produced. The lasting lists are attributes; those in memory are filled from them
// again.
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/products/structure.h"
#include "platform/visualisation/events.h"
#include "view_feature/hlr_view.h"

static constexpr char kItems[] = "GeneratedGeometry", kOthers[] = "OtherGeneratedObjects";
static constexpr char kPlacements[] = "TransfoList", kProducts[] = "ProductList";

// ---- Items ----

bool VekHlrView::AppendAndConnect(VekBaseUnknown* object) {
  VekISpecObject_var feature = object;
  if (!feature || feature->GetFather()) return false;
  Fields().AddFeature(kItems, feature);
  if (VekIModelEvents_var events = GetImpl(0)) events->ConnectTo(object);
  return true;
}

void VekHlrView::StoreAllProvenance(VekIDrawItem* item) {
  StoreRepInstanceProvenanceAssoc(item);
  StorePersistentGeomProvenanceAssoc(item);
  StoreTemporaryGeomProvenanceAssoc(item);
  StorePersistentBodyProvenanceAssoc(item);
  StoreTemporaryBodyProvenanceAssoc(item);
  StoreFeatureProvenanceAssoc(item);
}

void VekHlrView::AddDrawItem(const VekIDrawItem_var& item) {
  if (!item) return;
  drawItems_.Append(item);
  AppendAndConnect(item);
  StoreAllProvenance(item);
}

void VekHlrView::AddOccludedDrawItem(const VekIDrawItem_var& item) {
  if (!item) return;
  occluded_.push_back({item, false});
  AppendAndConnect(item);
}

HRESULT VekHlrView::PersistOccludedDrawItem(const VekIDrawItem_var& item) {
  if (!item) return E_INVALIDARG;
  for (OccludedItem& occluded : occluded_)
    if (occluded.item == item) {
      occluded.persist = true;
      return S_OK;
    }
  return E_FAIL;
}

void VekHlrView::AddDrawShape(const VekIDrawShape_var& shape, VekIDftLinkableObject* object,
                              unsigned char noTableSearch) {
  if (!shape) return;
  drawShapes_.Insert(shape, 1);
  Fields().AddFeature(kItems, shape);
  if (VekIModelEvents_var events = GetImpl(0)) events->ConnectTo(shape);
  if (object || SUCCEEDED(IsAResultHRV())) shape->SetLinkableObject(object, noTableSearch);
}

// An undo, or a reopened drawing, leaves the attribute alone with what it holds.
void VekHlrView::InitGenList() {
  VekISpecAttribute_var geometry = GetAttribute(kItems);
  if (!geometry) return;
  int known = drawItems_.Size() + drawShapes_.Size() + static_cast<int>(occluded_.size());
  if (known == geometry->GetListSize()) return;
  drawItems_.RemoveAll();
  drawShapes_.RemoveAll();
  VekIModelEvents_var events = GetImpl(0);
  for (const VekBaseUnknown_var& object : geometry->ListComponents(VekISpecObject::ClassName())) {
    if (VekIDrawItem_var item = object)
      drawItems_.Append(item);
    else if (VekIDrawShape_var(object))
      drawShapes_.Insert(object, 1);
    else
      continue;
    if (events) events->ConnectTo(object);
  }
}

VekHlrView::Items VekHlrView::GetDrawItemList() {
  if (FAILED(IsAResultHRV())) {
    InitGenList();
    return drawItems_.ToList();
  }
  Items items;
  for (const VekBaseUnknown_var& stabilizer : Others(VekIDftHRVStabilizer::ClassName()))
    items.Append(VekIDftHRVStabilizer_var(stabilizer)->GetDrawItems());
  return items;
}

VekHlrView::Items VekHlrView::GetOccludedDrawItemList() {
  Items items;
  for (const OccludedItem& occluded : occluded_) items.Append(occluded.item);
  return items;
}

VekIHlrView::Objects VekHlrView::GetShapeList() {
  InitGenList();
  return drawShapes_;
}
VekIHlrView::Objects VekHlrView::GetShapeListFromTag(int tag) {
  VekIHlrView::Objects shapes;
  for (const VekBaseUnknown_var& object : GetShapeList()) {
    VekIDrawShape_var shape = object;
    int own = 0;
    if (shape && SUCCEEDED(shape->GetHFRTag(own)) && (tag == 0 || own == tag)) shapes.Append(object);
  }
  return shapes;
}

// ---- Raster results and pictures ----

VekListValVekBaseUnknown_var VekHlrView::Others(const char* interfaceName) {
  VekISpecAttribute_var others = GetAttribute(kOthers);
  return others ? others->ListComponents(interfaceName) : VekListValVekBaseUnknown_var();
}

HRESULT VekHlrView::IsAResultHRV() {
  VekISpecAttribute_var others = GetAttribute(kOthers);
  return others && others->GetListSize() > 0 && VekIDftHRVStabilizer_var(others->GetSpecObject(1)) ? S_OK
                                                                                                   : E_FAIL;
}
bool VekHlrView::IsEmpty() {
  VekISpecAttribute_var items = GetAttribute(kItems), others = GetAttribute(kOthers);
  return items && others && items->GetListSize() == 0 && others->GetListSize() == 0;
}

HRESULT VekHlrView::AddHRVStabilizer(VekIDftHRVStabilizer* stabilizer) {
  if (!stabilizer) return E_INVALIDARG;
  VekISpecAttribute_var others = GetAttribute(kOthers);
  if (!others || !VekISpecObject_var(stabilizer)) return E_FAIL;
  others->SetSpecObject(stabilizer);
  if (VekIModelEvents_var events = GetImpl(0)) events->ConnectTo(stabilizer);
  return S_OK;
}

HRESULT VekHlrView::GetHRVStabilizerList(VekIUnknownList** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekBaseUnknown_var& stabilizer : Others(VekIDftHRVStabilizer::ClassName()))
    list->Add(count++, stabilizer);
  return count ? list.GiveTo(out) : E_FAIL;
}
HRESULT VekHlrView::GetHRVStabilizerListFromProduct(VekIUnknownList** out, VekIProduct* product) {
  if (!out || !product) return E_INVALIDARG;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const VekBaseUnknown_var& object : Others(VekIDftHRVStabilizer::ClassName())) {
    VekIDftLinkableObject_var link;
    if (SUCCEEDED(VekIDftHRVStabilizer_var(object)->GetRepInstance(link.Receive())) && link &&
        product->IsEqual(link->GetProduct()))
      list->Add(count++, object);
  }
  return list.GiveTo(out);
}

VekIHlrView::Objects VekHlrView::GetImageList() {
  return Others(VekIDrwPicture::ClassName());
}

// Raster results are not there yet.
Vek2DRep* VekHlrView::GetImageRep() {
  return nullptr;
}

// ---- Placements: one feature for each distinct one ----

static bool AreEqual(const VekMathTransformation& a, const VekMathTransformation& b, double tolerance) {
  double first[12], second[12];
  a.GetCoef(first, 12);
  b.GetCoef(second, 12);
  for (int i = 0; i < 12; ++i)
    if (std::abs(first[i] - second[i]) > tolerance) return false;
  return true;
}

VekISpecObject_var VekHlrView::AddTransfo(VekMathTransformation& transformation) {
  VekISpecAttribute_var list = GetAttribute(kPlacements);
  if (!list) return nullptr;
  if (static_cast<int>(placements_.size()) != list->GetListSize()) {
    placements_.clear();
    for (const VekBaseUnknown_var& object : list->ListComponents(VekISpecObject::ClassName())) {
      VekIDftGenPersistentTransfo_var stored = object;
      std::unique_ptr<VekMathTransformation> own(stored ? stored->GetTransfo() : nullptr);
      // One that cannot be read keeps its place, and is never answered.
      placements_.push_back(
          {own ? *own : VekMathTransformation(), own ? VekISpecObject_var(object) : nullptr});
    }
  }
  if (placementTolerance_ < 0)
    placementTolerance_ = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 8, GetImpl(0));
  for (const Placement& placement : placements_)
    if (placement.feature && AreEqual(placement.transformation, transformation, placementTolerance_))
      return placement.feature;

  VekIDrwHLREltFactory_var factory = GetImpl(0);
  if (!factory) VekFatalError("AssertionFailed:0", __FILE__, __LINE__);
  VekISpecObject_var made = factory->CreateTransfoInView(&transformation);
  if (made) placements_.push_back({transformation, made});
  return made;
}

// ---- External links: one for each product and each 3D feature that the view shows ----

static unsigned HashOf(VekBaseUnknown* object) {
  return object ? VekSimpleHashIt(object->GetImpl(0)) : 0;
}

unsigned VekHashOfPlace(VekIDftLinkableObject& link) {
  unsigned hash = HashOf(link.GetRootProduct()) + HashOf(link.GetRepInstance());
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  for (const VekIPrdObject_var& instance : path) hash += HashOf(instance);
  return hash;
}
static unsigned HashOf(VekIDftLinkableObject& link, bool isFeature) {
  return isFeature ? VekHashOfPlace(link) + HashOf(link.GetTarget()) : VekHashOfPlace(link);
}

void VekHlrView::InitExternalLinkTable() {
  VekISpecAttribute_var list = GetAttribute(kProducts);
  if (!list || list->GetStamp() == productListStamp_) return;
  products_ = externalFeatures_ = {};
  for (const VekISpecObject_var& element : Fields().GetFeatures(kProducts)) {
    VekIDftGenExternalLink_var link = element;
    if (!link) continue;
    int kind = 4;
    link->GetLinkKind(&kind);
    bool isFeature = kind != 0;
    VekIDftLinkableObject_var target;
    HRESULT rc = isFeature ? link->GetLinkedObjects(target.Receive(), 0, nullptr)
                           : link->GetProductLink(target.Receive());
    if (FAILED(rc) || !target) continue;
    (isFeature ? externalFeatures_ : products_)
        .entries.insert({HashOf(*target, isFeature), {target, element}});
  }
  productListStamp_ = list->GetStamp();
}

VekISpecObject_var VekHlrView::FindOrAddLink(LinkTable& table, VekIDftLinkableObject* target,
                                             bool isFeature) {
  if (!target) return nullptr;
  VekIDftLinkableObject_var kept = target;
  InitExternalLinkTable();
  auto leadsThere = [&](const LinkTable::Entry& entry) {
    return entry.target && (entry.target.Get() == target || entry.target->Compare(target) == S_OK);
  };
  if (leadsThere(table.last)) return table.last.link;
  unsigned hash = HashOf(*target, isFeature);
  auto [first, end] = table.entries.equal_range(hash);
  for (auto entry = first; entry != end; ++entry)
    if (leadsThere(entry->second)) return (table.last = entry->second).link;

  VekIDrwHLREltFactory_var factory = GetImpl(0);
  VekISpecObject_var made = factory ? factory->CreateExternalLink(target) : VekISpecObject_var();
  if (!made) return nullptr;
  table.entries.insert({hash, table.last = {kept, made}});
  productListStamp_ = GetAttribute(kProducts)->GetStamp();
  return made;
}
VekISpecObject_var VekHlrView::AddProduct(VekIDftLinkableObject* product) {
  return FindOrAddLink(products_, product, false);
}
VekISpecObject_var VekHlrView::AddExternalSpec(VekIDftLinkableObject* feature) {
  return FindOrAddLink(externalFeatures_, feature, true);
}

HRESULT VekHlrView::GetListOfSeenRepInstances(VekListValVekIDftLinkableObject_var& instances) {
  HRESULT rc = E_FAIL;
  for (const VekISpecObject_var& element : Fields().GetFeatures(kProducts)) {
    VekIDftGenExternalLink_var link = element;
    VekIDftLinkableObject_var target;
    if (!link || FAILED(link->GetProductLink(target.Receive())) || !target) continue;
    instances.Append(target);
    rc = S_OK;
  }
  return rc;
}
HRESULT VekHlrView::GetListOfSeenProduct(VekIHlrView::Objects& products) {
  VekListValVekIDftLinkableObject_var instances;
  if (FAILED(GetListOfSeenRepInstances(instances))) return E_FAIL;
  for (const VekIDftLinkableObject_var& instance : instances)
    if (VekIProduct_var product = instance->GetProduct(); product && !products.Locate(product))
      products.Append(product);
  return products.Size() ? S_OK : E_FAIL;
}
int VekHlrView::GetNbSeenRepInstances() {
  VekISpecAttribute_var list = GetAttribute(kProducts);
  return list ? list->GetListSize() : 0;
}
