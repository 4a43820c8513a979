/*
 * Implements a link that is stored in the attributes and numbered fields of an early object and
 * followed on demand. Resolve and Link read and write the link attributes, while the flags,
 * identifier, stamp and count of transformations sit in integer and text fields. GetProduct,
 * GetProductLink and GetLinkedObjects keep what they resolve in members, and ResetData drops these
 * so that the next call resolves afresh. SetProductLink, SetLinkedObjects and SetSecondLink write
 * inside an open modification, for which the early object must exist. The up-to-date hook compares
 * the stamp stored by SetFeatureStamp with that of the linked feature.
 */
#include "links/external_link.h"

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/errors.h"

VEK_EXTENSION(VekDrwExternalLinkExt, VekDataExtension, "VekDrwExternalLink")
VEK_ANSWERS(VekDrwExternalLinkExt, VekIDftGenExternalLink)
VEK_ANSWERS(VekDrwExternalLinkExt, VekIDftGenResetData)
VEK_ANSWERS(VekDrwExternalLinkExt, VekIDrwUndoRedo)

namespace {

constexpr char kProductLink[] = "Product", kFeatureLink[] = "SpecFeature", kSecondLinks[] = "SecondSpecFeat";
// Fields of the early object.
constexpr int kFlags = 1, kTransfoCount = 2, kFeatureStamp = 3;  // integers
// Numbered apart from the integers: this field and kFlags both carry 1 and are told apart by
// GetString and GetInteger.
constexpr int kIdentifier = 1;                                   // text
// Resolving: 0 may load the target, 3 takes it as it stands.
int Flavour(int load) {
  return load ? 0 : 3;
}

// Holds the early object open for changes as long as the instance lives, so that an early return
// still closes it. The reference must not be null, because the constructor calls through it at
// once; users test for the early object first.
class Modification {
 public:
  explicit Modification(const VekIEarlySpec_var& early) : early_(early) { early_->OpenModification(); }
  ~Modification() { early_->CloseModification(); }

 private:
  VekIEarlySpec_var early_;
};

// Bits 1 and up of the flags, by kind.
constexpr int kKindBits[] = {6, 2, 8, 4};

// A null on the left differs from everything, even from another null, so two targets that both
// fail to resolve do not count as the same.
bool IsSame(VekBaseUnknown* a, VekBaseUnknown* b) {
  return a && a->IsEqual(b);
}

// The stable transformation that decides how two links compare.
struct Placement {
  VekISpecObject_var object;
  VekString name;
};
// An object without the stable interface yields a null placement object, which IsSame then never
// matches.
Placement ReadPlacement(const VekBaseUnknown_var& transformation) {
  Placement placement;
  if (VekIDftGen3DTransfoStable_var stable = transformation) {
    stable->GetTransfoFeature(placement.object.Receive());
    stable->GetInstanceName(&placement.name);
  }
  return placement;
}

// A link is out of date once its 3D feature changed.
class ExternalLinkType : public VekOsmEarlyEmulator {
 public:
  // Runs during static initialisation through the single instance declared with the class, so no
  // explicit call is needed.
  ExternalLinkType() { Register("VekDrwExternalLink"); }
  // S_OK leaves the state of the link alone, also when its product or feature cannot be reached.
  // E_FAIL is returned only after the link has been marked as out of date.
  HRESULT BeforeIsUpToDate(const VekBaseUnknown_var& object) override {
    VekIEarlySpec_var early = object;
    if (!early) VekFatalError("AssertionFailed:Elink != NULL_var", __FILE__, __LINE__);
    VekISpecObject_var feature = object;
    if (!feature) VekFatalError("AssertionFailed:Slink != NULL_var", __FILE__, __LINE__);
    VekIDftGenExternalLink_var link = object;
    VekIProduct_var product;
    // E_UNEXPECTED says that no link to a product could be resolved; the check then goes on, since
    // the feature may still be found. Any other result without a product ends it.
    if (!link || (link->GetProduct(product.Receive()) != E_UNEXPECTED && !product)) return S_OK;
    VekISpecObject_var target;
    // Load 0 takes the target as it stands, so that merely asking for the state does not load the
    // 3D feature.
    if (FAILED(link->GetLinkedFeatures(target.Receive(), 0, nullptr, nullptr, nullptr)) || !target)
      return S_OK;
    // Only equality counts: with 5 stored and 7 reported the link is out of date, and so it is
    // with 7 stored and 5 reported.
    if (target->GetUpdateStamp() == early->GetInteger(kFeatureStamp)) return S_OK;
    feature->SetUpToDate(false);
    return E_FAIL;
  }
} theExternalLinkType;

}  // namespace

// ---- Following and setting links ----

VekIDftLinkableObject_var VekDrwExternalLinkExt::Resolve(const char* attribute, int position, int load,
                                                         int* status) {
  // An attribute without key or value gives null and leaves `status` as the caller set it.
  VekISpecAttrKey_var key = GetAttrKey(attribute);
  VekIDftLinkableObject_var link;
  if (key && HasValue(key))
    VekDfsLinksToolbox::GetExternalObject(this, key, position, Flavour(load), 1, status, link.Receive());
  return link;
}
HRESULT VekDrwExternalLinkExt::Link(const char* attribute, VekIDftLinkableObject* target, int position) {
  // Writes the attribute but not the members that keep resolved links, so a caller that replaces a
  // kept link has to renew or drop those itself.
  VekISpecAttrKey_var key = GetAttrKey(attribute);
  return key ? VekDfsLinksToolbox::SetExternalObject(target, this, key, position) : E_FAIL;
}

HRESULT VekDrwExternalLinkExt::GetProductLink(VekIDftLinkableObject** link) {
  if (!link) return E_INVALIDARG;
  // Only a success is kept; after a miss the next call tries again.
  if (!productLink_) productLink_ = Resolve(kProductLink, 0, 0);
  return productLink_ ? productLink_.GiveTo(link) : E_FAIL;
}
HRESULT VekDrwExternalLinkExt::GetProduct(VekIProduct** product) {
  if (!product) return E_INVALIDARG;
  if (!product_) {
    VekISpecAttrKey_var key = GetAttrKey(kProductLink);
    // The feature link stands in only when the product attribute is empty. A product attribute
    // that has a value but does not resolve is not replaced by it.
    VekIDftLinkableObject_var link = Resolve(key && HasValue(key) ? kProductLink : kFeatureLink, 0, 0);
    // Kept distinct from the E_FAIL below because BeforeIsUpToDate treats this code differently.
    if (!link) return E_UNEXPECTED;
    product_ = link->GetProduct();
  }
  return product_ ? product_.GiveTo(product) : E_FAIL;
}
VekIProduct_var VekDrwExternalLinkExt::GetProduct() {
  VekIProduct_var product;
  GetProduct(product.Receive());
  return product;
}

// A thread or hole is found again by its name, within the product.
VekIDftLinkableObject_var VekDrwExternalLinkExt::FindTechnologicalResult() {
  VekUnicodeString identifier;
  VekIDftLinkableObject_var product, link;
  VekIDrwTechnoResultServices_var services;
  // GetTechResIdentifier also fails for an empty name, so a link that stores none leaves here
  // before any search is made.
  if (FAILED(GetTechResIdentifier(&identifier)) || FAILED(GetProductLink(product.Receive())) ||
      FAILED(VekCreateVekIDrwTechnoResultServices(services.Receive())) || !services)
    return nullptr;
  VekIProduct_var inside = product->GetProduct();
  VekITerTechResBase_var found;
  *found.Receive() = services->GetTechnoResultByNameInProduct(identifier, inside, 0);
  // The new link takes over product and representation occurrence from the product link; if
  // nothing was found by that name, the result stays null.
  if (VekILinkableObject_var result = found)
    VekDfsLinksToolbox::BuildDftLinkOcc(result, inside, product->GetRepOccurrence(), link.Receive());
  return link;
}

HRESULT VekDrwExternalLinkExt::GetLinkedObjects(VekIDftLinkableObject** first, int load,
                                                VekIDftLinkableObject** second) {
  if (!first) return E_INVALIDARG;
  // A kept link is returned whatever `load` asks for later. A miss is not kept, so a call with
  // load 0 that finds nothing can be followed by one that may load.
  if (!first_) first_ = Resolve(kFeatureLink, 0, load);
  // The search by name comes second and serves links whose feature attribute is empty or no longer
  // resolves.
  if (!first_) first_ = FindTechnologicalResult();
  // Reads position 1 of the list; positions 2 and 3 go through GetSecondLink, which keeps nothing.
  // A missing second link does not make the call fail, since only the first decides the result.
  if (second && !second_) second_ = Resolve(kSecondLinks, 1, load);
  if (second && second_) second_.GiveTo(second);
  return first_ ? first_.GiveTo(first) : E_FAIL;
}

HRESULT VekDrwExternalLinkExt::GetLinkedFeatures(VekISpecObject** first, int load, VekISpecObject** second,
                                                 VekIProduct** firstProduct, VekIProduct** secondProduct) {
  VekIDftLinkableObject_var links[2];
  // The second link is resolved only if its feature or product is wanted. When it is missing, both
  // of its outputs stay unwritten, so callers should set them to null beforehand.
  if (FAILED(
          GetLinkedObjects(links[0].Receive(), load, second || secondProduct ? links[1].Receive() : nullptr)))
    return E_FAIL;
  if (firstProduct) links[0]->GetProduct(load).GiveTo(firstProduct);
  if (links[1] && secondProduct) links[1]->GetProduct(load).GiveTo(secondProduct);
  if (links[1] && second) VekISpecObject_var(links[1]->GetLinkedObject(load)).GiveTo(second);
  return VekISpecObject_var(links[0]->GetLinkedObject(load)).GiveTo(first);
}

HRESULT VekDrwExternalLinkExt::SetProductLink(VekIDftLinkableObject* link) {
  if (!link) return E_INVALIDARG;
  int kind = kUnknown;
  GetLinkKind(&kind);
  // A link already recorded or recognised as leading to features may not be turned into a pure
  // product link.
  if (kind != kProduct && kind != kUnknown) return E_ACCESSDENIED;
  if (!Early()) return E_FAIL;
  Modification modification(Early());
  HRESULT rc = Link(kProductLink, link);
  if (FAILED(rc)) return rc;
  productLink_ = link;
  // Dropped rather than computed, so that the next GetProduct derives it from the new link.
  product_ = nullptr;
  return SetLinkKind(kProduct);
}

// A null argument leaves the attribute concerned as it is. Failures are collected instead of
// returned at once, so that one failing link does not keep the other from being written or the
// kept members from being reset.
HRESULT VekDrwExternalLinkExt::SetLinkedObjects(VekIDftLinkableObject* first, VekIDftLinkableObject* second) {
  if (!Early()) return E_FAIL;
  Modification modification(Early());
  bool failed = false;
  if (first) {
    // A technological result also gets its name and a link to its product stored, which are the
    // two things that FindTechnologicalResult needs when the feature link itself no longer
    // resolves.
    if (VekITerTechResBase_var result = first->GetTarget()) {
      VekUnicodeString identifier;
      result->GetIdentifier(identifier);
      SetTechResIdentifier(identifier);
      VekIDftLinkableObject_var product;
      VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, first->GetProduct(), first->GetRepOccurrence(),
                                          product.Receive());
      if (product) failed |= FAILED(Link(kProductLink, product));
    }
    failed |= FAILED(Link(kFeatureLink, first));
  }
  if (second) failed |= FAILED(Link(kSecondLinks, second));
  // Has to follow the writes above, as the members may still hold the former targets.
  ResetData();
  SetLinkKind(kObjects);
  return failed ? E_FAIL : S_OK;
}

HRESULT VekDrwExternalLinkExt::SetSecondLink(VekIDftLinkableObject* link, int position) {
  if (!Early()) return E_FAIL;
  Modification modification(Early());
  return Link(kSecondLinks, link, position);
}
HRESULT VekDrwExternalLinkExt::GetSecondLink(VekIDftLinkableObject** link, int load, int position) {
  if (!link) return E_INVALIDARG;
  VekISpecAttrKey_var key = GetAttrKey(kSecondLinks);
  // A list of 2 entries answers position 2 but not position 3.
  if (!key || GetListSize(key) < position) return E_FAIL;
  VekIDftLinkableObject_var found = Resolve(kSecondLinks, position, load);
  return found ? found.GiveTo(link) : E_FAIL;
}
HRESULT VekDrwExternalLinkExt::HasSecondLink(int position) {
  VekISpecAttrKey_var key = GetAttrKey(kSecondLinks);
  // Looks only at the length of the list; the entry itself is not resolved, so GetSecondLink can
  // still fail after S_OK here.
  return key && GetListSize(key) >= position ? S_OK : E_FAIL;
}

// Prefers the transformation of the feature link and falls back on the position of the product,
// which fails if there is no product or it is not movable.
HRESULT VekDrwExternalLinkExt::GetPosition(VekMathTransformation& transformation) {
  if (VekIDftLinkableObject_var link = Resolve(kFeatureLink, 0, 0))
    if (SUCCEEDED(link->GetTransformation(transformation))) return S_OK;
  VekIMovable_var product = GetProduct();
  return product ? product->GetPosition(transformation) : E_FAIL;
}

// ---- Kind, flag, identifier, stamp ----

HRESULT VekDrwExternalLinkExt::SetLinkKind(int kind) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  kind_ = kind;
  // kUnknown and values out of range store no kind bits, so that GetLinkKind later decides from
  // the attributes.
  int bits = kind >= 0 && kind < kUnknown ? kKindBits[kind] : 0;
  // Bit 0 belongs to SetFlag and must survive: kProduct gives 6, or 7 if the flag was set.
  early->SetInteger((early->GetInteger(kFlags) & 1) | bits, kFlags);
  return S_OK;
}
HRESULT VekDrwExternalLinkExt::GetLinkKind(int* kind) {
  VekIEarlySpec_var early = Early();
  if (!kind) return E_INVALIDARG;
  if (!early) return E_FAIL;
  // Decided once and then kept. If neither flags nor attributes tell, it stays kUnknown and the
  // next call looks again.
  if (kind_ == kUnknown) {
    int flags = early->GetInteger(kFlags);
    auto has = [&](const char* attribute) { return HasValue(GetAttrKey(attribute)); };
    bool further = has(kFeatureLink) || has(kSecondLinks);
    // Tested from the highest value down, because bit 0 may add 1 to each kind: 7 is below 8 but
    // not below 6, hence kProduct, and 5 gives kFeatureOnly. Flags of 0 or 1 carry no kind, and
    // the filled attributes decide instead.
    if (flags >= 8)
      kind_ = kObjects;
    else if (flags >= 6)
      kind_ = kProduct;
    else if (flags >= 4)
      kind_ = kFeatureOnly;
    else if (flags >= 2)
      kind_ = kFeature;
    else if (has(kProductLink))
      kind_ = further ? kFeature : kProduct;  // written before kinds were kept
    else if (further)
      kind_ = kFeatureOnly;
  }
  *kind = kind_;
  return S_OK;
}

HRESULT VekDrwExternalLinkExt::SetFlag(bool flag) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  // A negative value counts as no flags; taken bit by bit, -1 would have every bit set. From 8,
  // setting the flag gives 9 and clearing it gives 8 again.
  int flags = std::max(early->GetInteger(kFlags), 0);
  early->SetInteger(flag ? flags | 1 : flags & ~1, kFlags);
  return S_OK;
}
HRESULT VekDrwExternalLinkExt::IsFlagSet() {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  // S_FALSE is a success code, so callers must compare with S_OK instead of using SUCCEEDED.
  return std::max(early->GetInteger(kFlags), 0) & 1 ? S_OK : S_FALSE;
}

HRESULT VekDrwExternalLinkExt::GetTechResIdentifier(VekUnicodeString* identifier) {
  VekIEarlySpec_var early = Early();
  if (!identifier) return E_INVALIDARG;
  if (!early || !early->HasField(VekStringAttribute, kIdentifier)) return E_FAIL;
  *identifier = early->GetString(kIdentifier);
  // An empty name is reported as a failure, which lets callers use this method as the test for a
  // technological result.
  return identifier->IsEmpty() ? E_FAIL : S_OK;
}
HRESULT VekDrwExternalLinkExt::SetTechResIdentifier(const VekUnicodeString& identifier) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  early->SetString(identifier, kIdentifier);
  return S_OK;
}
HRESULT VekDrwExternalLinkExt::SetFeatureStamp(int stamp) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  early->SetInteger(stamp, kFeatureStamp);
  return S_OK;
}

// ---- Stable transformations: owned objects, numbered from 1 ----

VekListValVekBaseUnknown_var VekDrwExternalLinkExt::TransfoStables() {
  VekListValVekBaseUnknown_var stables;
  VekIEarlySpec_var early = Early();
  // Slots without a usable object are passed over, so a position in the returned list can be lower
  // than the slot number.
  for (int i = 1; early && i <= early->GetInteger(kTransfoCount); ++i)
    if (VekISpecObject_var stable = early->GetOwnedObject(i)) stables.Append(stable);
  return stables;
}

HRESULT VekDrwExternalLinkExt::GetTransfoStables(const IID& iid, VekIUnknownList** out) {
  VekIUnknownList_var list = new VekIUnknownListImpl;
  // Advances only for objects that support the interface, which keeps the positions without gaps.
  // An empty list is still a success.
  unsigned position = 0;
  for (const VekBaseUnknown_var& stable : TransfoStables())
    if (stable->Supports(iid)) list->Add(position++, stable);
  return list.GiveTo(out);
}

HRESULT VekDrwExternalLinkExt::AddTransfoStable(VekIDftLinkableObject* object, const VekString& name,
                                                const IID& iid, void** out,
                                                const VekMathTransformation* transformation) {
  VekIEarlySpec_var early = Early();
  if (!object || !early) return E_FAIL;
  // A transformation is identified by its object together with its instance name. If the pair is
  // already there, that one is returned and `transformation` is not applied to it.
  for (const VekBaseUnknown_var& known : TransfoStables()) {
    Placement placement = ReadPlacement(known);
    if (placement.name == name && IsSame(placement.object, object->GetLinkedObject(0)))
      return known->QueryInterface(iid, out);
  }

  Modification modification(early);
  VekIDftGen3DTransfoStable_var stable =
      VekCreateEarlySpec("VekEarlyTransfoStable", "VekEarlyTransfoStable", early->GetContainer());
  if (!stable) return E_FAIL;
  stable->SetTransfoFeature(object);
  stable->SetInstanceName(name);
  // The new object goes into the slot after the last, and the count is raised only once the slot
  // is filled: with 2 stored, it becomes number 3.
  int count = early->GetInteger(kTransfoCount) + 1;
  early->SetOwnedObject(stable, count);
  early->SetInteger(count, kTransfoCount);
  HRESULT rc = stable->QueryInterface(iid, out);
  if (FAILED(rc)) return rc;
  // A transformation handed in is stored as given; without one the new object is built to work out
  // its own.
  if (transformation)
    stable->StoreTransfo(*transformation);
  else if (VekIBuild_var build = stable)
    build->Build();
  return rc;
}

// ---- Comparing ----

HRESULT VekDrwExternalLinkExt::IsDifferentFrom(VekIDftLinkableObject* product, VekIDftLinkableObject* feature,
                                               VekIDftLinkableObject* object, const VekString& name) {
  // S_OK means that everything matches and S_FALSE that something differs, contrary to what the
  // name suggests. E_FAIL means that this link's own feature or product could not be obtained.
  if (!product || !feature) return E_INVALIDARG;
  VekISpecObject_var ownFeature;
  VekIProduct_var ownProduct = GetProduct();
  if (FAILED(GetLinkedFeatures(ownFeature.Receive(), 0, nullptr, nullptr, nullptr)) || !ownProduct)
    return E_FAIL;
  if (!IsSame(ownFeature, feature->GetLinkedObject(0)) || !IsSame(ownProduct, product->GetProduct()))
    return S_FALSE;
  VekListValVekBaseUnknown_var stables = TransfoStables();
  // Without a transformation on either side the links are the same; with one on just one side they
  // differ.
  if (!stables.Size() || !object) return stables.Size() || object ? S_FALSE : S_OK;
  // Only the first transformation takes part in the comparison.
  Placement placement = ReadPlacement(stables[1]);
  return IsSame(placement.object, object->GetLinkedObject(0)) && placement.name == name ? S_OK : S_FALSE;
}

// Answers with the same codes as IsDifferentFrom: S_OK for equal links, S_FALSE for different
// ones.
HRESULT VekDrwExternalLinkExt::IsDifferentFromLink(VekIDftGenExternalLink* other) {
  if (!other) return E_INVALIDARG;
  VekISpecObject_var ownFeature, otherFeature;
  VekIProduct_var ownProduct = GetProduct(), otherProduct = other->GetProduct();
  if (FAILED(GetLinkedFeatures(ownFeature.Receive(), 0, nullptr, nullptr, nullptr)) ||
      FAILED(other->GetLinkedFeatures(otherFeature.Receive(), 0, nullptr, nullptr, nullptr)) || !ownProduct)
    return E_FAIL;
  if (!IsSame(ownFeature, otherFeature) || !IsSame(ownProduct, otherProduct)) return S_FALSE;
  VekIUnknownList_var others;
  VekBaseUnknown_var otherStable;
  // The other link is known only by its interface, so its transformations come as a list counted
  // from 0, while the own ones are counted from 1.
  if (SUCCEEDED(other->GetTransfoStables(VekIDftGen3DTransfoStable::ClassId(), others.Receive())))
    others->Item(0, otherStable.Receive());
  VekListValVekBaseUnknown_var stables = TransfoStables();
  if (!stables.Size() || !otherStable) return stables.Size() || otherStable ? S_FALSE : S_OK;
  Placement a = ReadPlacement(stables[1]), b = ReadPlacement(otherStable);
  return IsSame(a.object, b.object) && a.name == b.name ? S_OK : S_FALSE;
}

// ---- Upkeep ----

HRESULT VekDrwExternalLinkExt::ResetData() {
  product_ = nullptr;
  first_ = second_ = productLink_ = nullptr;
  return S_OK;
}

// S_OK if something beyond this link's own objects uses it, E_FAIL if nothing does. When the
// pointing objects cannot be listed it answers S_OK, so that doubt counts as shared.
HRESULT VekDrwExternalLinkExt::IsShared() {
  VekListValVekBaseUnknown_var pointing;
  if (FAILED(ListPointingObjects(VekISpecObject::ClassName(), pointing))) return S_OK;
  if (pointing.Size() != 1) return pointing.Size() ? S_OK : E_FAIL;
  if (!pointing[1]->IsEqual(this)) return S_OK;
  // Only what it owns points back: somebody must use one of those.
  for (const VekBaseUnknown_var& stable : TransfoStables()) {
    VekListValVekBaseUnknown_var users;
    VekISpecAttrAccess_var access = stable;
    if (access && SUCCEEDED(access->ListPointingObjects(VekISpecObject::ClassName(), users)) &&
        users.Size() > 1)
      return S_OK;
  }
  return E_FAIL;
}

bool VekDrwExternalLinkExt::IsBroken(const char* attribute) {
  VekISpecAttrKey_var key = GetAttrKey(attribute);
  if (!key || !HasValue(key)) return false;
  // This starting value makes a link that fails without a reported reason count as broken. An
  // empty attribute was already ruled out above.
  int status = VekDfsLinkStatus::kOther;
  return !Resolve(attribute, 0, 0, &status) && status != VekDfsLinkStatus::kHarmless;
}
HRESULT VekDrwExternalLinkExt::CheckLinks() {
  VekUnicodeString identifier;
  if (IsBroken(kProductLink)) return E_FAIL;
  // An unresolved feature link is tolerated if a name is stored, because the feature can then be
  // searched for by that name.
  return FAILED(GetTechResIdentifier(&identifier)) && IsBroken(kFeatureLink) ? E_FAIL : S_OK;
}

// Older links lead to a product where newer ones name its representation.
HRESULT VekDrwExternalLinkExt::MigrateProductLink() {
  VekIDftLinkableObject_var link = Resolve(kProductLink, 0, 0);
  // A link that already has a representation occurrence is in the newer form and needs nothing.
  if (!link || link->GetRepOccurrence()) return E_FAIL;
  VekIPLMNavOccurrence_var occurrence = link->GetOccurrence();
  VekListValVekBaseUnknown_var representations;
  if (!occurrence || FAILED(occurrence->ListRepOccurrences(representations)) || !representations.Size())
    return E_FAIL;
  VekIDftLinkableObject_var migrated;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, link->GetProduct(),
                                      VekIPLMNavRepOccurrence_var(representations[1]), migrated.Receive());
  // The kept product link still has the old form, so it is dropped as soon as the new one is
  // written.
  if (migrated && SUCCEEDED(Link(kProductLink, migrated))) ResetData();
  return E_FAIL;  // whatever happened: nobody asks
}

HRESULT VekDrwExternalLinkExt::CreateExternalData(bool evolved) {
  VekIEarlySpec_var early = Early();
  if (!early) return E_FAIL;
  constexpr int kEvolved = 1, kPlain = 0x400;
  early->AttachBlock(VekOsmCreateEarlateBlockByName("VekEarlyExternalDataEvol2"), "DrwExternalData",
                     evolved ? kEvolved : kPlain);
  return S_OK;
}
