/*
 * Builds, reads and compares links from drawings to products, their representations and elements
 * inside these. A link starts from an element, a place or both: Make settles that pair, and Locate
 * turns the place into a root, a path of instances and a representation, from which FindOccurrence
 * can reach an occurrence again. A link to a picked object bypasses Make, so its constructor
 * settles the pair itself. The toolbox functions bring many kinds of input to these two ways,
 * store links in attributes, read them back with a status for what is missing, and work out
 * positions. Links share the table of weak references in GetObjectInContext.
 */
#include "platform/drafting/link_services.h"

#include <unordered_map>

#include "platform/drafting/relations.h"
#include "platform/drafting/sheets.h"
#include "platform/geometry/topology.h"
#include "platform/products/components.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"

VEK_EXTENSION(VekDftLinkableObject, VekStandalone, VekNull)
VEK_ANSWERS(VekDftLinkableObject, VekIDftLinkableObject)
VEK_ANSWERS(VekDftLinkableObject, VekILinkInContext)
VEK_ANSWERS(VekDftLinkableObject, VekIAlias)
VEK_ANSWERS(VekDftLinkableObject, VekINavigateObject)

VEK_EXTENSION(VekDftBRepModeLinkImpl, VekStandalone, "VekDftBRepModeLinkImpl")
VEK_ANSWERS(VekDftBRepModeLinkImpl, VekIDftBRepModeLink)
VEK_ANSWERS(VekDftBRepModeLinkImpl, VekILinkableObject)

VEK_EXTENSION(VekDftPLMExtensionServices, VekStandalone, VekNull)
VEK_ANSWERS(VekDftPLMExtensionServices, VekIDftPLMExtensionServices)
VEK_CREATES(VekDftPLMExtensionServices)

using Path = VekListValVekIPrdObject_var;

// ---- Occurrences ----

static VekIPLMNavOccurrence_var RootOccurrenceOf(VekBaseUnknown* root) {
  // An occurrence stands for itself; a product is asked for the one it holds. When it offers
  // neither, the result is null, and searches that start here find nothing.
  VekIPLMNavOccurrence_var occurrence = root;
  VekIDftGenRootOccurrenceMgt_var holder = root;
  if (!occurrence && holder) holder->GetRootOccurrence(occurrence.Receive());
  return occurrence;
}

// The occurrence at the end of a path, of a representation when there is one. Null when the path leads
// nowhere.
static VekBaseUnknown_var FindOccurrence(VekBaseUnknown* root, const Path& path,
                                         VekBaseUnknown* representation) {
  VekIPLMNavOccurrence_var top = RootOccurrenceOf(root);
  if (!top) return nullptr;
  // The representation goes last, as one more step below the products: a path of two instances and
  // a representation make three steps. The copy keeps the caller's path as it was.
  Path steps = path;
  if (VekIPrdObject_var last = representation) steps.Append(last);
  return VekPLMOccurrenceWrapper(top, steps).GetOccurrence();
}

// The representation below a product that an element is part of: the one with its document.
static VekBaseUnknown_var FindRepresentation(VekBaseUnknown* element, VekBaseUnknown* product) {
  // An element that is null or not linkable ends the search at once, so callers may pass what they
  // have without a test.
  VekILinkableObject_var linkable = element;
  VekIPLMNavOccurrence_var occurrence = RootOccurrenceOf(product);
  if (!linkable || !occurrence) return nullptr;
  VekListValVekBaseUnknown_var representations;
  occurrence->ListRepOccurrences(representations);
  for (const VekBaseUnknown_var& one : representations) {
    VekILinkableObject_var content;
    VekIPLMNavRepOccurrence_var(one)->GetRepReference(VekILinkableObject::ClassId(), content.ReceiveAny());
    // Being part of a representation is judged by the document alone. The first match wins, so of
    // two representations below the product that share a document, the earlier one is taken.
    if (content && content->GetDocument() == linkable->GetDocument()) return one;
  }
  return nullptr;
}

// ---- Where a link leads ----

VekDftLinkableObject::VekDftLinkableObject(VekBaseUnknown* element, VekBaseUnknown* place)
    : element_(element), place_(place) {
  Locate();
}

// Nothing can be returned from here when the picked object has no context: all members stay null,
// and whoever builds the link has to ask IsValid.
VekDftLinkableObject::VekDftLinkableObject(VekIPLOInfo* picked) {
  VekOmbObjectInContext_var context;
  if (!picked || FAILED(picked->GetObjectInContext(context.Receive()))) return;
  picked->GetObject(element_.Receive());
  place_ = context->GetOccurrence();
  // Without an occurrence, the context itself serves as the place.
  if (!place_) context->QueryInterface(IID_IUnknown, place_.ReceiveAny());
  // Picking a product gives that product as the object too. As an element it would make GetType
  // answer kElement, so it is dropped and the link leads to the place.
  if (VekIPrdObject_var(element_) || vek::SameObject(element_, place_)) element_ = nullptr;
  // This has to follow the line above: once the element is dropped, no representation is looked
  // for and a picked product stays the place. For a real element, the place narrows from the
  // product to the representation that holds it.
  if (VekBaseUnknown_var representation = FindRepresentation(element_, place_)) place_ = representation;
  Locate();
}

// Root, path and representation are kept as references and instances: they stay the same whatever occurrence
// shows them.
void VekDftLinkableObject::Locate() {
  // An element linked without a place ends here, with root, path and representation empty. The
  // methods that need an occurrence then have none to offer.
  VekIPrdObject_var product = place_;
  if (!product) return;
  if (VekIPLMNavRepOccurrence_var shown = place_)
    shown->GetRelatedObject(IID_IUnknown, representation_.ReceiveAny());
  else if (VekIPrdRepInstance_var(place_))
    representation_ = place_;
  // The path ends at the product above the representation, which is kept apart. FindOccurrence
  // appends it again, so a path that held it too would name it twice.
  if (representation_) {
    VekIPrdObject_var father;
    product->GetFatherProduct(VekIPrdObject::ClassId(), father.ReceiveAny());
    product = father;
  }
  // A representation without a father is still known, but has no root, and GetPathOfInstances
  // reports failure for it.
  if (!product) return;

  VekGetPLOFactory()->GetProductPath(product, path_);
  VekIPrdObject_var root;
  if (SUCCEEDED(product->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny())))
    root->GetReference(IID_IUnknown, root_.ReceiveAny());
}

// A place that is an occurrence is returned as it is. Any other is looked up from the root at each
// call, as the result is not kept.
VekBaseUnknown_var VekDftLinkableObject::Occurrence() {
  if (VekIPLMNavOccurrence_var(place_) || VekIPLMNavRepOccurrence_var(place_)) return place_;
  return FindOccurrence(root_, path_, representation_);
}

// The element comes before its place. The place may be one particular occurrence, which is why
// Compare uses GetTarget instead.
VekBaseUnknown_var VekDftLinkableObject::GetLinkedObject(int) {
  return element_ ? element_ : place_;
}
HRESULT VekDftLinkableObject::GetLinkedObject(int load, const IID& iid, void** object) {
  VekBaseUnknown_var linked = GetLinkedObject(load);
  return linked ? linked->QueryInterface(iid, object) : E_FAIL;
}

// The order matters: a link to an element in a representation has both members set and must answer
// 3, not 2. Without either it answers 1, even when it leads nowhere.
int VekDftLinkableObject::GetType() {
  enum { kProduct = 1, kRepresentation, kElement };
  if (element_) return kElement;
  return representation_ ? kRepresentation : kProduct;
}

// A representation is not a product itself, so its father is taken. Null when there is no place.
VekIProduct_var VekDftLinkableObject::GetProduct(int) {
  if (VekIProduct_var product = place_) return product;
  VekIPrdObject_var representation = place_;
  VekIProduct_var father;
  if (representation) representation->GetFatherProduct(VekIProduct::ClassId(), father.ReceiveAny());
  return father;
}

VekIPrdObject_var VekDftLinkableObject::GetRootProduct() {
  return root_;
}

// An empty path with a root is a success: the link leads to the root itself. The path is copied
// even on failure, so it replaces what the caller had.
HRESULT VekDftLinkableObject::GetPathOfInstances(Path& path) {
  path = path_;
  return root_ ? S_OK : E_FAIL;
}

// Appends to the list without emptying it first. Neither the root nor the representation is among
// the components; GetPLMComponent gives the last one separately.
HRESULT VekDftLinkableObject::GetComponentsOfPath(VekListPtrVekIPLMComponent& components) {
  for (const VekIPrdObject_var& instance : path_)
    if (VekIPLMComponent_var component = instance) components.Append(component);
  return root_ ? S_OK : E_FAIL;
}

// From the most exact to the least: element, representation, last instance, root, place. Lists
// count from 1, so the index Size() is the last instance.
VekBaseUnknown_var VekDftLinkableObject::GetTarget() {
  if (element_) return element_;
  if (representation_) return representation_;
  if (path_.Size()) return path_[path_.Size()];
  return root_ ? root_ : place_;
}

// E_FAIL means that the links differ as well as that there is nothing to compare. One element
// reached by the paths A/B and A/C has the same target but counts as two, and so do paths of
// different lengths.
HRESULT VekDftLinkableObject::Compare(VekIDftLinkableObject* other) {
  if (!other || !vek::SameObject(GetTarget(), other->GetTarget())) return E_FAIL;
  Path path;
  other->GetPathOfInstances(path);
  bool same = vek::SameObject(root_, other->GetRootProduct()) &&
              std::equal(path_.begin(), path_.end(), path.begin(), path.end());
  return same ? S_OK : E_FAIL;
}

VekIPrdRepInstance_var VekDftLinkableObject::GetRepInstance(int) {
  return representation_;
}
// Null for a link to a product, whose occurrence is not that of a representation.
VekIPLMNavRepOccurrence_var VekDftLinkableObject::GetRepOccurrence(int) {
  return Occurrence();
}
// The same representation seen from another root occurrence: the stored path is followed from
// there instead of from the link's own root.
VekIPLMNavRepOccurrence_var VekDftLinkableObject::GetRepOccurrence(const VekBaseUnknown_var& rootOccurrence) {
  return representation_ ? FindOccurrence(rootOccurrence, path_, representation_) : nullptr;
}
// Gives the product even when the link leads to a representation or an element, as the
// representation is left out of the search.
VekIPLMNavOccurrence_var VekDftLinkableObject::GetProductOccurrence(
    const VekBaseUnknown_var& rootOccurrence) {
  return FindOccurrence(rootOccurrence, path_, nullptr);
}
VekIPLMNavOccurrence_var VekDftLinkableObject::GetOccurrence(int) {
  return FindOccurrence(root_, path_, nullptr);
}

VekOmbObjectInContext* VekDftLinkableObject::GetObjectInContext() {
  // Tables are keyed by this object, so an occurrence has one at a time, whatever link asks.
  static auto& known = *new std::unordered_map<VekBaseUnknown*, VekBaseUnknown_WR>;
  // Once found, the object is kept in this link and later calls return it without looking into the
  // table. Without an occurrence or a component there is nothing to make it from, and the result
  // is null.
  VekBaseUnknown_var occurrence = Occurrence();
  VekIPLMComponent* component = GetPLMComponent();
  if (inContext_ || !occurrence || !component) return inContext_;
  // The first question about an occurrence adds an empty weak reference here, which is filled
  // below.
  VekBaseUnknown_WR& one = known[occurrence->GetImpl()];
  if (VekBaseUnknown_var alive = one.Get())
    inContext_ = VekSysDynamicCast<VekOmbObjectInContext>(alive);
  else {
    VekListPtrVekIPLMComponent components;
    GetComponentsOfPath(components);
    VekOmbObjectInContext::CreateObjectInContext(components, component, inContext_.Receive());
    // The table holds it weakly and the link strongly, so the table keeps no object alive. When
    // the last holder lets go, the next link that asks makes a new one in the same entry.
    one = VekBaseUnknown_WR(inContext_);
  }
  return inContext_;
}

// What is returned here is the occurrence, not the VekOmbObjectInContext of the method above.
HRESULT VekDftLinkableObject::GetObjectInContext(const IID& iid, void** object) {
  VekBaseUnknown_var occurrence = Occurrence();
  return occurrence ? occurrence->QueryInterface(iid, object) : E_FAIL;
}

// An element linked without a place has no occurrence to ask. It still succeeds, with a default
// transformation; failure is left for links that lead nowhere.
HRESULT VekDftLinkableObject::GetTransformation(VekMathTransformation& transformation) {
  VekIMovable_var placed = Occurrence();
  if (placed) return placed->GetPosition(transformation);
  transformation = {};
  return IsValid() ? S_OK : E_FAIL;
}

// The reference of the place, also when the link leads to an element in it.
VekBaseUnknown_var VekDftLinkableObject::GetReference() {
  VekIPrdObject_var product = place_;
  VekBaseUnknown_var reference;
  if (product) product->GetReference(IID_IUnknown, reference.ReceiveAny());
  return reference;
}

// The end of what Locate found: the representation, else the last instance, else the root. An
// element is not considered, since it is reached through one of these.
VekIPLMComponent* VekDftLinkableObject::GetPLMComponent() {
  VekBaseUnknown_var last = path_.Size() ? VekBaseUnknown_var(path_[path_.Size()]) : root_;
  return VekIPLMComponent_var(representation_ ? representation_ : last);
}

VekIDftPublicGenRequest_var VekDftLinkableObject::GetPublicRequest() {
  return GetLinkedObject(0);
}

// A handle can be set while its object answers that it is null, so both are tested.
bool VekDftLinkableObject::IsValid() {
  VekBaseUnknown_var linked = GetLinkedObject(0);
  return linked && !linked->IsNull();
}

// Falls back to the place when there is no element. GetType tells the two cases apart.
VekBaseUnknown_var VekDftLinkableObject::GetElement() {
  return GetLinkedObject(0);
}
// A link to a product or representation is its own place, so a context is given for elements
// alone.
VekBaseUnknown_var VekDftLinkableObject::GetContext() {
  return element_ ? Occurrence() : nullptr;
}

// ---- Names: those of the linked object ----

void VekDftLinkableObject::SetAlias(const VekUnicodeString& alias) {
  // An object without a name is passed over in silence.
  if (VekIAlias_var named = GetLinkedObject(0)) named->SetAlias(alias);
}
VekUnicodeString VekDftLinkableObject::GetAlias() {
  VekIAlias_var named = GetLinkedObject(0);
  return named ? named->GetAlias() : VekUnicodeString();
}
VekListValVekUnicodeString* VekDftLinkableObject::GetIdentificators() {
  VekINavigateObject_var named = GetLinkedObject(0);
  return named ? named->GetIdentificators() : nullptr;
}
VekListValVekBaseUnknown_var* VekDftLinkableObject::GetChildren() {
  VekINavigateObject_var parent = GetLinkedObject(0);
  // Children come as an empty list rather than null, unlike the identificators above. This link
  // keeps no pointer to the new list.
  return parent ? parent->GetChildren() : new VekListValVekBaseUnknown_var;
}

// ---- Making links ----

static HRESULT Make(VekBaseUnknown* element, const VekBaseUnknown_var& place, VekIDftLinkableObject** link) {
  if (!link) return E_INVALIDARG;
  // The call below repeats at most once, as it passes no element. If a place came with the
  // product, it is the place that gets linked.
  VekBaseUnknown_var object = element;
  // A product given as element is linked as itself.
  if (VekIPrdObject_var(object)) return Make(nullptr, place ? place : object, link);
  // One of the two is enough: an element alone has no position in a product, and a place alone is
  // linked as itself.
  if (!object && !place) return E_FAIL;
  // A product is narrowed to the representation whose document holds the element, so that the link
  // remembers it. A place that is no product, or has no such representation, is kept as given.
  VekBaseUnknown_var representation =
      object && VekIProduct_var(place) ? FindRepresentation(object, place) : nullptr;
  return VekIDftLinkableObject_var(new VekDftLinkableObject(object, representation ? representation : place))
      .GiveTo(link);
}

HRESULT VekDfsLinksToolbox::BuildDftLink(VekILinkableObject* element, VekIProduct* product,
                                         VekIPrdRepInstance* representation, VekIDftLinkableObject** link) {
  VekBaseUnknown_var place = product ? VekBaseUnknown_var(product) : VekBaseUnknown_var(representation);
  if (product && representation) {
    // The representation alone would forget the way to its product.
    VekDftLinkableObject way(nullptr, product);
    Path path;
    way.GetPathOfInstances(path);
    // The temporary link serves to learn root and path; the representation is then found as one
    // step below them. If that fails, the bare representation is linked, without its way.
    VekBaseUnknown_var occurrence = FindOccurrence(way.GetRootProduct(), path, representation);
    place = occurrence ? occurrence : VekBaseUnknown_var(representation);
  }
  return Make(element, place, link);
}

HRESULT VekDfsLinksToolbox::BuildDftLink(VekIPrdObject* root, const Path& path,
                                         VekIPrdRepInstance* representation, VekIDftLinkableObject** link) {
  if (!root) return E_INVALIDARG;
  // The root alone is linked directly, which works even when it has no root occurrence. The search
  // below needs one.
  if (!path.Size() && !representation) return Make(nullptr, root, link);
  VekBaseUnknown_var place = FindOccurrence(root, path, representation);
  // A path that leads nowhere is an error here; no link to the root is made in its stead.
  return place ? Make(nullptr, place, link) : E_FAIL;
}

HRESULT VekDfsLinksToolbox::BuildDftLink(const VekPLMOccurrenceWrapper& occurrence,
                                         VekIDftLinkableObject** link) {
  return Make(nullptr, occurrence.GetOccurrence(), link);
}

HRESULT VekDfsLinksToolbox::BuildDftLink(VekBaseUnknown* object, VekIDftLinkableObject** link) {
  if (!object) return E_INVALIDARG;
  // What is already a link is handed back itself, not wrapped in another one.
  if (VekIDftLinkableObject_var made = object) return made.GiveTo(link);
  VekIPLOInfo_var picked = object;
  if (auto* context = VekSysDynamicCast<VekOmbObjectInContext>(object->GetImpl()))
    VekGetPLOFactory()->CreatePLOInfo(context, picked.Receive());
  // Neither picked nor in a context: it is linked without a place, provided it is linkable.
  if (!picked) return VekILinkableObject_var(object) ? Make(object, nullptr, link) : E_NOINTERFACE;
  VekIDftLinkableObject_var made = new VekDftLinkableObject(picked);
  // The constructor cannot report that the picked object had no context, so the link is asked
  // before it is given out.
  return made->IsValid() ? made.GiveTo(link) : E_FAIL;
}

HRESULT VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject* element, VekIProduct* product,
                                            VekIPLMNavRepOccurrence* representation,
                                            VekIDftLinkableObject** link) {
  // The representation is the more exact place, so it wins over the product. With a product alone,
  // Make looks for the representation.
  return Make(element, representation ? VekBaseUnknown_var(representation) : VekBaseUnknown_var(product),
              link);
}

HRESULT VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject* element, VekIPrdObject* root,
                                            const Path& path, VekIPLMNavRepOccurrence* representation,
                                            VekIDftLinkableObject** link) {
  // The cases go from exact to vague: a representation makes root and path needless, and without a
  // root an element can still be linked by itself.
  if (representation) return Make(element, representation, link);
  if (!root) return element ? Make(element, nullptr, link) : E_INVALIDARG;
  VekBaseUnknown_var place = path.Size() ? FindOccurrence(root, path, nullptr) : VekBaseUnknown_var(root);
  return place ? Make(element, place, link) : E_FAIL;
}

HRESULT VekDfsLinksToolbox::BuildDftLinkOcc(VekIPLMNavOccurrence* occurrence, VekIDftLinkableObject** link) {
  return occurrence ? Make(nullptr, occurrence, link) : E_INVALIDARG;
}

HRESULT VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject* element, VekIDftLinkableObject* context,
                                            VekIDftLinkableObject** link) {
  VekBaseUnknown_var place;
  // A context without an occurrence still offers its product as the place. If that is null too, or
  // no context is given, the element is linked alone.
  if (context && FAILED(context->GetObjectInContext(IID_IUnknown, place.ReceiveAny())))
    place = context->GetProduct(0);
  return Make(element, place, link);
}

// ---- Links in attributes ----

static int PositionIn(VekISpecAttrKey* key, int position) {
  // A position counts in lists alone. For a key of another kind, 3 becomes 0, and so it does for a
  // null key.
  return key && key->GetKind() == VekListAttribute ? position : 0;
}

HRESULT VekDfsLinksToolbox::SetExternalObject(VekBaseUnknown* link, VekISpecAttrAccess* access,
                                              VekISpecAttrKey* key, int position, VekBaseUnknown*) {
  if (!link || !access || !key) return E_INVALIDARG;
  return access->SetExternalObject(key, link, PositionIn(key, position));
}

// Why nothing was found in the document.
static int StatusBehind(const VekIDocId_var& document) {
  // Tells a lost object from a lost document: when the document is open, its object must be gone;
  // when it is not, the document itself is what could not be reached. Without an identifier
  // neither can be told.
  VekUnicodeString identifier;
  if (!document || FAILED(document->GetIdentifier(identifier))) return VekDfsLinkStatus::kOther;
  return VekDocument::FindOpen(identifier) ? VekDfsLinkStatus::kTargetMissing
                                           : VekDfsLinkStatus::kComponentMissing;
}

HRESULT VekDfsLinksToolbox::GetExternalObject(VekISpecAttrAccess* access, VekISpecAttrKey* key, int position,
                                              int, int, int* status, VekIDftLinkableObject** link) {
  if (!access || !key || !link) return E_INVALIDARG;
  position = PositionIn(key, position);
  VekBaseUnknown_var object;
  using Services = VekSpecLinkServices;
  // A closed document is opened: whether its object still exists cannot be told otherwise.
  if (SUCCEEDED(access->GetExternalObject(key, position, 0, object))) {
    const VekBaseUnknown_var context = Services::GetContext(access, key, position, true);
    const VekIDocId_var place = context ? VekIDocId_var() : Services::GetContextDocId(access, key, position);
    // Three cases: a context was found and is used; none was ever stored, so the object is linked
    // alone; or its document is known but the context was not found, which fails below.
    if (!place) return Make(object, context, link);
    // Without its place the object would stand elsewhere, or for all of its instances.
    if (status) *status = StatusBehind(place);
    return E_FAIL;
  }
  // Here the object itself is missing, so the status comes from the document it was in, not from
  // that of its context. On success the status is left as the caller set it.
  if (status) *status = StatusBehind(Services::GetPointedDocId(access, key, position));
  return E_FAIL;
}

// ---- Places ----

HRESULT VekDfsLinksToolbox::GetRelativeTransfo(VekIDftLinkableObject* link, VekBaseUnknown* view,
                                               VekMathTransformation& transformation) {
  if (!link) return E_INVALIDARG;
  VekMathTransformation inRoot;
  HRESULT rc = link->GetTransformation(inRoot);
  if (FAILED(rc)) return rc;
  // Set before the view is looked at, as this is already the answer for most ways out below. When
  // the reference cannot be read, the call fails with this value left in place, so the result code
  // has to be heeded.
  transformation = inRoot;

  // Older views have their plane in the coordinates of what they refer to, not in those of the root.
  VekISpecObject_var drawn = view;
  VekISpecAttribute_var holder = drawn ? drawn->GetAttribute("HlrViewattr") : nullptr;
  // The attributes may sit on a feature behind the view; otherwise they are looked for on the view
  // itself.
  VekISpecObject_var feature = holder ? holder->GetSpecObject() : drawn;
  VekISpecAttribute_var old = feature ? feature->GetAttribute("GenOldPosition") : nullptr;
  VekISpecAttribute_var links = feature ? feature->GetAttribute("ViewLinks") : nullptr;
  if (!old || !old->GetBoolean() || !links) return S_OK;
  VekISpecAttrAccess_var access = links->GetSpecObject();
  VekIDftLinkableObject_var reference;
  VekMathTransformation position;
  if (!access ||
      FAILED(GetExternalObject(access, access->GetAttrKey("RefElt"), 0, 3, 0, nullptr, reference.Receive())))
    return E_FAIL;
  reference->GetTransformation(position);
  // From the object to the root, then back into the reference, so the inverse stands on the left.
  // Without rotations, a reference at x = 100 and an object at x = 130 give x = 30.
  transformation = position.Inverse() * inRoot;
  return S_OK;
}

HRESULT VekDfsLinksToolbox::FromPOFIToOccurrence(VekIPLMNavOccurrence* root, const Path& path,
                                                 VekBaseUnknown** occurrence) {
  VekBaseUnknown_var found = FindOccurrence(root, path, nullptr);
  return found ? found.GiveTo(occurrence) : E_FAIL;
}

// ---- Documents behind products ----

VekILinkableObject* VekDfsLinksToolbox::GetLinkableFromContainerAndId(VekBaseUnknown* container,
                                                                      int identifier) {
  // The container may be that of a document, which leads to its factory, or the factory itself.
  // Identifiers of 0 or less find nothing, and neither does one of an object that is no body.
  VekIContainerOfDocument_var document = container;
  VekGeoFactory_var factory =
      document ? VekGeoFactory_var(document->GetResultContainer()) : VekGeoFactory_var(container);
  // The factory holds the body.
  VekBody_var body = factory && identifier > 0 ? VekBody_var(factory->FindObject(identifier)) : nullptr;
  return VekILinkableObject_var(body);
}

// What a part document says of itself: "LoadingMode" is the text of VekOmbConstants for how it was loaded.
class VekPartDocumentProperties : public VekEOmbProperty {
  VEK_COMPONENT(VekPartDocumentProperties, VekEOmbProperty)
};
VEK_EXTENSION(VekPartDocumentProperties, VekDataExtension, "VekPart", "VekShape")
VEK_ANSWERS(VekPartDocumentProperties, VekIProperty)

HRESULT VekDfsLinksToolbox::GetBRepModeLinkableOnPrtContFromDocument(VekDocument* document, const IID& iid,
                                                                     void** out) {
  if (!document || !out) return E_INVALIDARG;
  *out = nullptr;
  const VekIProperty_var properties = document;
  CORBAAny value;
  VekUnicodeString mode;
  const VekILinkableObject_var container = document->GetSpecContainer();
  // Each condition guards the next: the text is read after the property was found, and compared
  // after it was read. Documents loaded in any other mode are refused, with the output already
  // null.
  if (!container || !properties || FAILED(properties->GetProperty("LoadingMode", value)) ||
      FAILED(value.GetString(mode)) || mode != omb_cst().geometryMode)
    return E_FAIL;
  // The handle owns the new object during the query: if the interface is not answered, the object
  // goes with it.
  return VekBaseUnknown_var(new VekDftBRepModeLinkImpl(container))->QueryInterface(iid, out);
}

HRESULT VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(VekOmbObjectInContext* object, VekIPLOInfo** info) {
  return object ? VekGetPLOFactory()->CreatePLOInfo(object, info) : E_INVALIDARG;
}

HRESULT VekDftRepManagementToolbox::GetRepresentationReferenceData(VekIPrdRepInstance* representation,
                                                                   VekBaseUnknown** data, int* loaded) {
  VekIPrdObject_var object = VekBaseUnknown_var(representation);
  if (!object || !data) return E_INVALIDARG;
  // Reported as 0 in each case, before the reference is even looked for.
  if (loaded) *loaded = 0;
  VekBaseUnknown_var reference;
  object->GetReference(IID_IUnknown, reference.ReceiveAny());
  return reference ? reference.GiveTo(data) : E_FAIL;
}

HRESULT VekDftRepManagementToolbox::GetRepresentationReferenceData2(VekIPLMNavRepOccurrence* representation,
                                                                    VekBaseUnknown** data) {
  if (!representation || !data) return E_INVALIDARG;
  VekBaseUnknown_var reference;
  representation->GetRepReference(IID_IUnknown, reference.ReceiveAny());
  return reference ? reference.GiveTo(data) : E_FAIL;
}

VekDocument* VekDftRepManagementToolbox::GetDocument(VekIPLMNavRepOccurrence* representation) {
  VekBaseUnknown_var data;
  // The result code can be ignored: on failure, for a null representation too, the data stays null
  // and so does the document.
  GetRepresentationReferenceData2(representation, data.Receive());
  VekILinkableObject_var linkable = data;
  return linkable ? linkable->GetDocument() : nullptr;
}
// A link without a representation, such as one to a product, has no file to miss and answers
// false.
bool VekDftRepManagementToolbox::IsFileMissing(VekIDftLinkableObject* place) {
  const VekIPLMNavRepOccurrence_var representation = place ? place->GetRepOccurrence() : nullptr;
  return representation && !GetDocument(representation);
}

HRESULT VekDftDrawingPLMServices::GetDrawingRepresentation(VekIDrawing* drawing,
                                                           VekIPLMComponent** representation) {
  VekISpecObject_var feature = drawing;
  if (!feature) return E_INVALIDARG;
  // Each call makes a new object around the drawing's container, so two results for one drawing
  // are not the same pointer.
  return VekIPLMComponent_var(new VekDrawingRepresentation(feature->GetFeatContainer()))
      .GiveTo(representation);
}

VekUnicodeString VekDfsLinksServicesDbg::PathAsProdInstanceName(VekBaseUnknown* object) {
  Path path;
  VekGetPLOFactory()->GetProductPath(object, path);
  VekUnicodeString text;
  for (const VekIPrdObject_var& instance : path) {
    VekIAlias_var named = instance;
    // Instances named A and B give "/A/B". One without a name still adds its slash, so the number
    // of slashes is the length of the path unless names contain some.
    text += VekUnicodeString("/") + (named ? named->GetAlias() : VekUnicodeString());
  }
  return text;
}
