/*
 * Remembers what a dimension stands for in 3D and works out how that comes into the view.
 * Elements, feature, geometry and product are kept in one external link, which is an attribute of
 * this object; section data and identifier are attributes beside it. SetLinkedElements makes the
 * link if need be, whereas the other methods that store or read linked objects only look it up and
 * fail without it, so it has to be called first. GetTransformation combines the places kept in the
 * link with the unfolding of the section.
 */
#include "dimensions/dimension_info.h"

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/part/naming.h"
#include "platform/products/structure.h"

VEK_EXTENSION(VekDrwGenDimInfoExt, VekDataExtension, "GenDimInfo")
VEK_ANSWERS(VekDrwGenDimInfoExt, VekIDftGenDimInfo)
VEK_ANSWERS(VekDrwGenDimInfoExt, VekINavigateObject)
VEK_ANSWERS(VekDrwGenDimInfoExt, VekISpecObject)

static constexpr char kIdentifier[] = "ApplicativeIdentifier";

// ---- The link that keeps it all ----

VekIDftGenExternalLink_var VekDrwGenDimInfoExt::GetLink() {
  const VekISpecAttrKey_var key = VekKeySetDraftCatalog::GetKeyGenDimInfoProductAndTransfo(this);
  // Null if the key is unknown or nothing is stored under it yet.
  return key ? GetSpecObject(key) : VekISpecObject_var();
}

VekIDftGenExternalLink_var VekDrwGenDimInfoExt::GetOrMakeLink() {
  if (VekIDftGenExternalLink_var link = GetLink()) return link;
  const VekISpecAttrKey_var key = VekKeySetDraftCatalog::GetKeyGenDimInfoProductAndTransfo(this);
  const VekIContainer_var container = GetFeatContainer();
  // Checked before anything is created, so that no link is made that couldn't be stored.
  if (!key || !container) return nullptr;
  VekIDftGenExternalLink_var made = VekCreateEarlySpec("VekDrwExternalLink", "VekDrwExternalLink", container);
  if (!made) return nullptr;
  made->CreateExternalData(false);
  // From here on GetLink finds it, and later calls reuse this link instead of making another.
  SetSpecObject(key, made);
  return made;
}

// To an object of the part that the dimension shows, seen in the same product.
static VekIDftLinkableObject_var LinkBeside(VekIDftGenExternalLink& link, VekILinkableObject* object) {
  VekIDftLinkableObject_var made;
  // A null object gives a null link, which the callers report as E_FAIL. That covers elements that
  // can't be linked to.
  if (object) VekDfsLinksToolbox::BuildDftLink(object, link.GetProduct(), nullptr, made.Receive());
  return made;
}

HRESULT VekDrwGenDimInfoExt::SetLinkedElements(VekIDftLinkableObject* main, VekISpecObject* sectionData,
                                               VekIDftLinkableObject* second) {
  if (!main) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetOrMakeLink();
  if (!link) return E_FAIL;
  link->SetLinkedObjects(main, second);
  // Records the state of the feature at the time of linking. SetElementStamp can replace the stamp
  // later.
  if (const VekISpecObject_var feature = main->GetLinkedObject(0))
    link->SetFeatureStamp(feature->GetUpdateStamp());
  // Null doesn't erase: section data from an earlier call stays in place.
  if (sectionData) SetSpecObject(VekKeySetDraftCatalog::GetKeyGenDimInfoDataSection(this), sectionData);
  return S_OK;
}

HRESULT VekDrwGenDimInfoExt::SetElementStamp(int stamp) {
  const VekIDftGenExternalLink_var link = GetLink();
  return link ? link->SetFeatureStamp(stamp) : E_FAIL;
}

HRESULT VekDrwGenDimInfoExt::GetElementFeatures(VekISpecObject** main, VekISpecObject** second) {
  const VekIDftGenExternalLink_var link = GetLink();
  if (!link) return E_FAIL;
  link->ResetData();
  VekISpecObject_var unwanted;
  // The link is always given somewhere to put the main feature, so a caller who wants only the
  // second may pass null for the first.
  const HRESULT rc = link->GetLinkedFeatures(main ? main : unwanted.Receive(), 0, second, nullptr, nullptr);
  return main ? rc : E_FAIL;
}

HRESULT VekDrwGenDimInfoExt::GetElementProduct(VekIProduct** product) {
  const VekIDftGenExternalLink_var link = GetLink();
  if (!link) return E_FAIL;
  link->ResetData();
  return link->GetProduct(product);
}

HRESULT VekDrwGenDimInfoExt::GetProductOccurrenceLink(VekIDftLinkableObject** out) {
  const VekIDftGenExternalLink_var link = GetLink();
  VekIDftLinkableObject_var main;
  // Starts from the main object of the link, so it fails as long as none has been set.
  if (!link || FAILED(link->GetLinkedObjects(main.Receive(), 0, nullptr))) return E_FAIL;
  return VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, main, out);
}

// ---- The way into the view ----

HRESULT VekDrwGenDimInfoExt::AddStableTransfo(VekISpecObject* element, const VekString& name,
                                              VekMathTransformation* transformation) {
  if (!element) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetLink();
  const VekIDftLinkableObject_var target =
      link ? LinkBeside(*link, VekILinkableObject_var(element)) : VekIDftLinkableObject_var();
  // Either there is no link yet, or the element can't be linked to.
  if (!target) return E_FAIL;
  VekIDftGen3DTransfoStable_var stable;
  return link->AddTransfoStable(target, name, VekIDftGen3DTransfoStable::ClassId(), stable.ReceiveAny(),
                                transformation);
}

// The view then shows the product where that lies in the root.
bool VekDrwGenDimInfoExt::IsPlacedByRoot() {
  VekISpecObject_var above = GetFather();
  // Starts at the father and climbs two more levels, so the result is looked for three levels
  // above this object. A shorter chain ends in null and the answer is false.
  for (int level = 1; above && level < 3; ++level) above = above->GetFather();
  const VekIDrwResult_var result = above;
  const VekIHlrView_var view = result ? result->GetViewFeature() : VekISpecObject_var();
  VekIDftGenViewLinks_var links;
  VekListValVekIDftLinkableObject_var shown;
  // Only the first object that the view shows is judged. Anything missing on the way there counts
  // as not placed by the root.
  if (!view || FAILED(view->GetViewLinks(links.Receive())) || FAILED(links->GetPositiveLinks(shown)) ||
      !shown.Size() || !shown[1]->IsRootPositioned())
    return false;
  VekIDftLinkableObject_var product;
  VekDfsLinksToolbox::BuildDftLink(VekBaseUnknown_var(shown[1]->GetProduct()), product.Receive());
  // True only if the view's own link is positioned in the root while a fresh link to the same
  // product is not; that difference shows that the view chose the root.
  return product && !product->IsRootPositioned();
}

static VekMathTransformation GetPlace(VekIDftGenExternalLink& link) {
  VekMathTransformation place;
  VekIDftLinkableObject_var product;
  // The link to the product knows its place best; the position stored in the external link is used
  // when there is no such link.
  if (SUCCEEDED(link.GetProductLink(product.Receive())))
    product->GetTransformation(place);
  else
    link.GetPosition(place);
  return place;
}

// A pattern may have several; dimensions stand for the first.
static VekMathTransformation GetPlaceInPattern(VekIDftGenExternalLink& link) {
  VekMathTransformation place;
  VekIUnknownList_var stables;
  VekBaseUnknown_var first;
  // Items count from 0 here, unlike the platform's lists. With no stable transformation, first
  // stays null and the default transformation is returned.
  if (SUCCEEDED(link.GetTransfoStables(VekIDftGen3DTransfoStable::ClassId(), stables.Receive())))
    stables->Item(0, first.Receive());
  if (const VekIDftGen3DTransfoStable_var stable = first) stable->GetTransfo(&place);
  return place;
}

HRESULT VekDrwGenDimInfoExt::GetTransformation(VekBaseUnknown* object, VekMathTransformation** out) {
  if (!object || !out) return E_INVALIDARG;
  VekMathTransformation place;
  if (const VekIDftGenExternalLink_var link = GetLink()) {
    // Factors on the right act first: from the pattern into the product, then from the product
    // into the root. The second step is left out when the view already shows the product where it
    // lies.
    place = GetPlaceInPattern(*link);
    if (!IsPlacedByRoot()) place = GetPlace(*link) * place;
  }
  VekMathTransformation* unfolding = nullptr;
  const VekISpecObject_var sectionData = VekFields(GetImpl(0)).GetFeature("DataSection");
  // Unfolding comes last, since it works on geometry that is already in place. As in the creation
  // of dimensions, the object received is deleted here.
  if (sectionData && SUCCEEDED(GetDepliTransfo(sectionData, &unfolding)) && unfolding)
    place = *std::unique_ptr<VekMathTransformation>(unfolding) * place;
  *out = new VekMathTransformation(place);
  return S_OK;
}

// ---- What else it remembers ----

HRESULT VekDrwGenDimInfoExt::SetApplicativeIdentifier(const VekUnicodeString& identifier) {
  return VekFields(GetImpl(0)).SetString(kIdentifier, identifier);
}
HRESULT VekDrwGenDimInfoExt::GetApplicativeIdentifier(VekUnicodeString& identifier) {
  const VekFields fields(GetImpl(0));
  // Tells an identifier that was never set, which is a failure, from one that was set to an empty
  // text.
  if (!fields.Has(kIdentifier)) return E_FAIL;
  identifier = fields.GetString(kIdentifier);
  return S_OK;
}

HRESULT VekDrwGenDimInfoExt::SetLinkedFeature(VekISpecObject* feature) {
  if (!feature) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetLink();
  const VekISpecObject_var father = feature->GetFather();
  // A feature that belongs to a connection is represented by that connection, so GetLinkedFeature
  // returns the father and not the feature passed in here.
  const VekILinkableObject_var linked = VekIConnection_var(father) ? father : VekISpecObject_var(feature);
  const VekIDftLinkableObject_var target = link ? LinkBeside(*link, linked) : VekIDftLinkableObject_var();
  return target ? link->SetSecondLink2(target) : E_FAIL;
}
HRESULT VekDrwGenDimInfoExt::GetLinkedFeature(VekISpecObject** feature) {
  if (!feature) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetLink();
  VekIDftLinkableObject_var target;
  if (!link || FAILED(link->GetSecondLink2(target.Receive(), 0))) return E_FAIL;
  const VekISpecObject_var found = target->GetLinkedObject(0);
  return found ? found.GiveTo(feature) : E_FAIL;
}

HRESULT VekDrwGenDimInfoExt::SetLinkedGeometry(VekBaseUnknown* geometry) {
  if (!geometry) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetLink();
  const VekIDftLinkableObject_var target =
      link ? LinkBeside(*link, VekILinkableObject_var(geometry)) : VekIDftLinkableObject_var();
  // Uses another slot of the link than SetLinkedFeature, so neither overwrites the other.
  return target ? link->SetSecondLink3(target) : E_FAIL;
}
HRESULT VekDrwGenDimInfoExt::GetLinkedGeometry(VekIBRepAccess** geometry) {
  if (!geometry) return E_INVALIDARG;
  const VekIDftGenExternalLink_var link = GetLink();
  VekIDftLinkableObject_var target;
  if (!link || FAILED(link->GetSecondLink3(target.Receive(), 0))) return E_FAIL;
  // Fails if the stored object no longer resolves or gives no access to its geometry.
  const VekIBRepAccess_var found = target->GetLinkedObject(0);
  return found ? found.GiveTo(geometry) : E_FAIL;
}
