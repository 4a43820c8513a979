/*
 * Keeps a tree that mirrors the product structure while it is scanned for a view: one node for the
 * root product, and below it one for each instance of a product or representation. AddChild grows
 * the tree, and each node collects the requests for the objects to generate there. The Compute
 * methods first let the parent compute, take over its values, then apply what the node says
 * itself; they remember the outcome, so the arguments of the first successful call count. The link
 * and the picture for filtering are made when first needed. Detach and ReleaseVisuReps go down
 * through the children.
 */
#include "links/scanned_node.h"

#include "links/navigation_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/requests.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/renders.h"

VEK_EXTENSION(VekDftGenUpdateBufferNodeImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenUpdateBufferNodeImpl, VekIDftGenUpdateBufferNode)

using Path = VekListValVekIPrdObject_var;

// Ties a bag for the picture to the time that the object is attached to a viewpoint. The
// destructor undoes both, so resetting the pointer to it is all the cleaning up that a node needs.
struct VekDftGenUpdateBufferNodeImpl::Visualisation {
  explicit Visualisation(VekBaseUnknown* object) : path(new VekPathElement(object)) {
    VekVisManager::GetVisManager()->AttachTo(*path, *viewpoint, {VekI3DGeoVisu::ClassId()});
    bag->Hold();  // filters destroy the groups that they put it in
  }
  ~Visualisation() {
    // Emptied first, so that the picture borrowed from the shown object is no longer inside when
    // the bag is destroyed. The bag is destroyed only if nobody else holds it once this hold is
    // given up.
    bag->Empty();
    bag->LetGo();
    if (!bag->IsHeld()) bag->Destroy();
    VekVisManager::GetVisManager()->DetachFrom(*path, *viewpoint);
  }
  Vek3DViewpoint_var viewpoint = new Vek3DViewpoint;
  VekPathElement_var path;
  Vek3DBagRep* bag = new Vek3DBagRep;
};

// The root comes with its link; other nodes build theirs in Link().
VekDftGenUpdateBufferNodeImpl::VekDftGenUpdateBufferNodeImpl(VekIDftLinkableObject* root)
    : object_(root->GetRootProduct()), link_(root) {}
VekDftGenUpdateBufferNodeImpl::VekDftGenUpdateBufferNodeImpl(VekDftGenUpdateBufferNodeImpl* parent,
                                                             VekBaseUnknown* instance)
    : parent_(parent), object_(instance) {}
// Defined here because Visualisation is complete only in this file, and the unique_ptr to it needs
// the full type to delete it.
VekDftGenUpdateBufferNodeImpl::~VekDftGenUpdateBufferNodeImpl() = default;

// ---- The place ----

Path VekDftGenUpdateBufferNodeImpl::ListPath() const {
  // The root adds nothing: the path starts below it and ends with this node. For root, A, B and a
  // representation R in B, the node of R gives A, B, R.
  if (!parent_) return Path();
  Path path = parent_->ListPath();
  path.Append(object_);
  return path;
}

bool VekDftGenUpdateBufferNodeImpl::IsRepresentation() const {
  return VekIPLMNavRepInstance_var(object_) != nullptr;
}

// A representation answers with the reference of the product that holds it. It has a parent to
// ask, since the root is made from a product, and one step is enough, since AddChild puts nothing
// below a representation. Null when no reference can be had.
VekIPrdObject_var VekDftGenUpdateBufferNodeImpl::GetReference() const {
  if (IsRepresentation()) return parent_->GetReference();
  VekIPrdObject_var product = object_, reference;
  if (product) product->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  return reference;
}

// Built on first use and kept. When building gives nothing, `link_` stays null and the next call
// tries again, so callers must test the result before they use `link_`.
VekIDftLinkableObject_var VekDftGenUpdateBufferNodeImpl::Link() {
  if (link_) return link_;
  const VekDftGenUpdateBufferNodeImpl* root = this;
  while (root->parent_) root = root->parent_;
  Path path = ListPath();
  VekIPrdRepInstance_var representation = object_;
  // The representation is handed over separately, so it must leave the path. Positions count from
  // 1, which makes Size() the last one: A, B, R becomes A, B with R beside it.
  if (representation) path.RemovePosition(path.Size());
  VekDfsLinksToolbox::BuildDftLink(VekIPrdObject_var(root->object_), path, representation, link_.Receive());
  return link_;
}

HRESULT VekDftGenUpdateBufferNodeImpl::GetLinkableObject(VekBaseUnknown_var& object) {
  object = Link();
  return object ? S_OK : E_FAIL;
}

// ---- Children ----

HRESULT VekDftGenUpdateBufferNodeImpl::GetChildren(VekListValVekBaseUnknown** children) {
  if (!children || *children) return E_INVALIDARG;
  // Without children `*children` stays null; otherwise the caller owns the new list.
  if (children_.IsEmpty()) return E_FAIL;
  *children = new VekListValVekBaseUnknown;
  for (const auto& [instance, child] : children_.GetAll()) (*children)->Append(child);
  return S_OK;
}

HRESULT VekDftGenUpdateBufferNodeImpl::Detach() {
  // The children are moved out before they are detached, so a call that comes back to this node
  // meanwhile finds none, and the loop does not run over a table that changes.
  const auto children = std::exchange(children_, {});
  for (const auto& [instance, child] : children.GetAll()) child->Detach();
  return S_OK;
}

// Whether the instance lies directly in this reference. A null reference, or an instance whose
// parent cannot be had, counts as no.
template <class Instance>
static bool StandsIn(const VekHandle<Instance>& instance, const VekIPrdObject_var& reference) {
  VekBaseUnknown_var parent;
  return reference &&
         SUCCEEDED(instance->GetParentReference(VekBaseUnknown::ClassId(), parent.ReceiveAny())) &&
         parent == reference;
}

// S_OK for a new child, S_FALSE with the existing one when the instance was added before. E_FAIL
// when this node is a representation, or when the instance belongs directly to another product
// than this node's: an instance two levels down must be added to the node between. The occurrence
// is not used.
HRESULT VekDftGenUpdateBufferNodeImpl::AddChild(VekIPLMNavOccurrence*, VekBaseUnknown* instance,
                                                VekIDftGenUpdateBufferNode_var& child) {
  child = nullptr;
  if (!instance) return E_INVALIDARG;
  // The key is the implementation behind the handle, so that different interfaces of one instance
  // lead to the same child. A known one passed the checks below when it was added.
  if (VekDftGenUpdateBufferNodeImpl* known = children_.Find(instance->GetImpl())) {
    child = known;
    return S_FALSE;
  }
  VekIPLMNavInstance_var product = instance;
  VekIPLMNavRepInstance_var representation = instance;
  if (!product && !representation) return E_INVALIDARG;
  if (IsRepresentation()) return E_FAIL;
  const VekIPrdObject_var reference = GetReference();
  if (product ? !StandsIn(product, reference) : !StandsIn(representation, reference)) return E_FAIL;

  VekDftGenUpdateBufferNodeImpl_var made = new VekDftGenUpdateBufferNodeImpl(this, instance);
  children_.Add(instance->GetImpl(), made);
  child = made;
  return S_OK;
}

// ---- Requests ----

static VekBaseUnknown* GeneratedObject(VekIDftGenRequestWithMatrix* request) {
  // The handle ends with this function and a bare pointer goes out, which serves as the key of the
  // request. It may be null when the request has no object.
  VekBaseUnknown_var object;
  request->GetGenRequest(object);
  return object ? object->GetImpl() : nullptr;  // the request holds it
}

// Compares the generated objects, not the requests: another request for the same object counts as
// present. Null is a fatal error here, whereas AddGenRequest answers it with E_INVALIDARG.
bool VekDftGenUpdateBufferNodeImpl::HasGenRequest(VekIDftGenRequestWithMatrix* request) {
  if (!request) VekFatalError("AssertionFailed:NULL != iGenRequest", __FILE__, __LINE__);
  return requests_.Find(GeneratedObject(request));
}

HRESULT VekDftGenUpdateBufferNodeImpl::AddGenRequest(VekIDftGenRequestWithMatrix* request) {
  VekBaseUnknown* object = request ? GeneratedObject(request) : nullptr;
  if (!object) return E_INVALIDARG;
  // One request for each object: a second is refused with E_FAIL even if its matrix differs, and
  // the first stays.
  if (requests_.Find(object)) return E_FAIL;
  requests_.Add(object, request);
  return S_OK;
}

HRESULT VekDftGenUpdateBufferNodeImpl::GetGenRequests(VekListValVekIDftGenRequestWithMatrix& requests) {
  for (const auto& [object, request] : requests_.GetAll()) requests.Append(request);
  return HasGenRequests() ? S_OK : E_FAIL;
}

// Leaves out the excluded requests, but the answer still tells whether the node has requests at
// all: with two, both excluded, it is S_OK and nothing is appended.
HRESULT VekDftGenUpdateBufferNodeImpl::GetUnprocessedGenRequests(
    VekListValVekIDftGenRequestWithMatrix& requests) {
  for (const auto& [object, request] : requests_.GetAll())
    if (VekIDftGenRequestWithMatrixInternal_var internal = request; internal && !internal->IsExcluded())
      requests.Append(request);
  return HasGenRequests() ? S_OK : E_FAIL;
}

// ---- What the user said of the instance ----

HRESULT VekDftGenUpdateBufferNodeImpl::ComputeMappingSpecs(VekIHlrView* view) {
  if (!view) return E_INVALIDARG;
  if (mappingIsKnown_) return S_OK;
  // Set before the work, so that a node without a table or an entry of its own is not looked up
  // again. It keeps what it took from its parent.
  mappingIsKnown_ = true;
  if (parent_) {
    parent_->ComputeMappingSpecs(view);
    mapping_ = parent_->mapping_;
  }
  VekIDftGen2DTo3DStabilizerTable_var table;
  VekIDftGen2DTo3DStabilizer_var element;
  // The order matters: Link() must have filled `link_` before the table is asked for it.
  if (FAILED(view->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), table.ReceiveAny())) || !table ||
      !Link() ||
      FAILED(table->GetInstanceMgtForProduct(link_, VekIDftGen2DTo3DStabilizer::ClassId(),
                                             element.ReceiveAny(), 1)) ||
      !element)
    return S_OK;
  // Replaces the inherited value only by one from 0 to `largest`. With an inherited cut of 1, an
  // own 2 gives 2, while -1 or 3 leaves 1.
  auto read = [&](HRESULT (VekIDftGen2DTo3DStabilizer::*getter)(int*), signed char& value, int largest) {
    int own = -1;
    if (SUCCEEDED((element.Get()->*getter)(&own)) && own >= 0 && own <= largest)
      value = static_cast<signed char>(own);
  };
  read(&VekIDftGen2DTo3DStabilizer::GetUseSpec, mapping_.use, 1);
  read(&VekIDftGen2DTo3DStabilizer::GetCutSpec, mapping_.cut, 2);
  read(&VekIDftGen2DTo3DStabilizer::GetHiddenSpec, mapping_.hidden, 1);
  read(&VekIDftGen2DTo3DStabilizer::GetBackgroundSpec, mapping_.background, 1);
  return S_OK;
}

// ---- Whether sections leave it uncut ----

static bool HasValue(VekIPsiPLMProperties* properties, const char* name, auto&& condition) {
  // The condition runs only on a value that was really read, so it need not test for null.
  VekIValue_var value;
  return SUCCEEDED(properties->GetValue(name, value.Receive())) && value && condition(*value);
}

// -1 stands for undecided. Once an ancestor has set `uncut`, the whole branch below copies it and
// looks no further.
HRESULT VekDftGenUpdateBufferNodeImpl::ComputeUncutInSections() {
  if (sectionsAreKnown_) return S_OK;
  sectionsAreKnown_ = true;
  if (parent_) {
    parent_->ComputeUncutInSections();
    sections_ = parent_->sections_;
  }
  // A representation is what its product is.
  if (sections_.uncut != -1 || IsRepresentation()) return S_OK;
  VekIPrdObject_var reference = GetReference();
  // The extension is looked for while no ancestor has given a state. Where a product has one, its
  // states are taken and the properties below are not read for it.
  if (sections_.firstState == -1) {
    VekIDftPLMExtensionServices_var services;
    VekInstantiateComponent("VekDftPLMExtensionServices", VekIDftPLMExtensionServices::ClassId(),
                            services.ReceiveAny());
    VekBaseUnknown_var extension =
        services ? services->GetDraftingExtension(reference) : VekBaseUnknown_var();
    if (extension) {
      services->GetStates(extension, sections_.firstState, sections_.secondState);
      return S_OK;
    }
  }
  // Either property is enough: a true E_DrwUncutInSections, or DRW_Uncut as the supplier name.
  // When neither holds, `uncut` stays -1 and the children look at their own products.
  VekIPsiPLMProperties_var properties = reference;
  if (properties && (HasValue(properties, "E_DrwUncutInSections",
                              [](VekIValue& value) { return value.AsBoolean() != 0; }) ||
                     HasValue(properties, "V_SupplierName",
                              [](VekIValue& value) { return value.AsString() == "DRW_Uncut"; })))
    sections_.uncut = 0;
  return S_OK;
}

// ---- Colours and lines ----

namespace {

// The kinds that a node can take over from its ancestors, each decided separately from the others.
constexpr int kInherited[] = {VekPropertyColor, VekPropertyOpacity, VekPropertyLineType, VekPropertyWidth};

// The numbers must match what the getters of VekVisPropertiesValues write as inheritance, since
// StateOf casts it to this type.
enum State { kMissing = -1, kForItself, kToBeInherited };
State StateOf(const VekVisPropertiesValues& values, int kind) {
  unsigned red, green, blue, value;
  // Stays kMissing if a getter writes nothing.
  int inheritance = kMissing;
  switch (kind) {
    case VekPropertyColor:
      values.GetColor(red, green, blue, &inheritance);
      break;
    case VekPropertyOpacity:
      values.GetOpacity(value, &inheritance);
      break;
    case VekPropertyLineType:
      values.GetLineType(value, &inheritance);
      break;
    default:
      values.GetWidth(value, &inheritance);
  }
  return State(inheritance);
}

// Takes over the values in the list and frees them. The list must be emptied as well, since
// OwnVisProperties uses it again for the next kind and would otherwise delete the same pointers
// twice.
void AddAndDelete(VekListPtr<VekVisPropertiesValues>& found, VekVisPropertiesValues& sum) {
  for (VekVisPropertiesValues* values : found) {
    if (values) sum += *values;
    delete values;
  }
  found.RemoveAll();
}

// False also when the view knows nothing of versions or the question fails; the scene is then
// ignored.
bool ReadsScenes(VekIHlrView* view) {
  VekIDftGenViewVersioning_var versions = view;
  bool reads = false;
  return versions && SUCCEEDED(versions->GetFixSlideGraphicPropsExtraction(reads)) && reads;
}

}  // namespace

// What is set on this very node, without its ancestors: first the stored properties, then those of
// the scene, which come second so that they replace the stored ones. Null `services` or `scene`
// leaves out that source.
VekVisPropertiesValues VekDftGenUpdateBufferNodeImpl::OwnVisProperties(
    VekIPLMNavOccurrence* rootOccurrence, PLMIPersistentGraphicalPropertiesServices* services,
    VekIPLMState* scene, VekIHlrView* view) {
  constexpr int kMode = 5;
  VekVisPropertiesValues own;
  VekListPtr<VekVisPropertiesValues> found;
  if (services) {
    // The whole path is handed over, not just the last instance. The root has an empty path, so
    // its reference is asked instead.
    VekListPtrVekIPLMComponent components;
    for (const VekIPrdObject_var& object : ListPath())
      if (VekIPLMComponent_var component = object) components.Append(component);
    VekIPLMComponent_var root = parent_ ? VekIPrdObject_var() : GetReference();
    for (int kind : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth, VekPropertyInheritance}) {
      if (parent_)
        services->GetProperties(components, kind, kMode, found);
      else if (root)
        services->GetProperties(root, kind, kMode, found);
      AddAndDelete(found, own);
    }
  }
  if (scene && ReadsScenes(view)) {
    // The occurrence passed in is that of the root; a node further down uses the one its link
    // leads to. If there is none, one is sought from the reference.
    VekIPLMNavOccurrence_var occurrence = rootOccurrence;
    if (parent_ && Link()) occurrence = link_->GetOccurrence();
    if (!occurrence) VekDftGenNavigationServices::GetOccurrenceFromPrdObject(GetReference(), occurrence);
    VekVisPropertiesValues inScene;
    for (int kind : {VekPropertyColor, VekPropertyOpacity, VekPropertyLineType, VekPropertyWidth,
                     VekPropertyInheritance})
      scene->GetVisProperties(occurrence, kind, kMode, inScene);
    // Kind by kind: a scene that gives only a colour to be inherited replaces the colour and
    // leaves a stored width alone.
    for (int kind : kInherited)
      if (StateOf(inScene, kind) == kToBeInherited) own.Take(inScene, kind);
  }
  return own;
}

// A null `properties_` means not computed yet. Nodes that add nothing share the object of their
// parent, so a large tree holds few copies.
HRESULT VekDftGenUpdateBufferNodeImpl::ComputeVisProperties(
    VekIPLMNavOccurrence* rootOccurrence, PLMIPersistentGraphicalPropertiesServices* services,
    VekIPLMState* scene, VekIHlrView* view) {
  if (properties_) return S_OK;
  if (parent_) {
    parent_->ComputeVisProperties(rootOccurrence, services, scene, view);
    properties_ = parent_->properties_;
  } else {
    properties_ = std::make_shared<VekVisPropertiesValues>();
  }
  const VekVisPropertiesValues own = OwnVisProperties(rootOccurrence, services, scene, view);
  // Works on a copy, since the shared object also belongs to ancestors and siblings, and writing
  // to it would change them too.
  VekVisPropertiesValues values = *properties_;
  bool changes = false;
  // With a colour from the parent, and a colour and a width of its own to be inherited, the node
  // keeps the parent's colour and adds only the width.
  for (int kind : kInherited)  // what an ancestor has wins
    if (StateOf(values, kind) == kMissing && StateOf(own, kind) == kToBeInherited)
      changes |= values.Take(own, kind);
  if (!changes) return S_OK;
  values.ResetInheritance();
  properties_ = std::make_shared<VekVisPropertiesValues>(values);
  return S_OK;
}

HRESULT VekDftGenUpdateBufferNodeImpl::GetVisProperties(VekVisPropertiesValues& values) {
  // E_FAIL until ComputeVisProperties has run; after that S_OK, even if no property is set.
  if (!properties_) return E_FAIL;
  values = *properties_;
  return S_OK;
}

// ---- Filters ----

HRESULT VekDftGenUpdateBufferNodeImpl::ComputeInFilterResults(VekSysSimpleHashTable* filterResults) {
  if (!filterResults) return E_INVALIDARG;
  // -1 means not looked up yet. Once known, the answer stays, even for another table; a missing
  // link leaves -1, so a later call can try again.
  if (inFilterResults_ != -1) return S_OK;
  if (!Link()) return E_FAIL;
  inFilterResults_ = filterResults->Locate(link_.Get()) != nullptr;
  return S_OK;
}

// The container of the document behind a representation; null for anything that has no such
// document.
VekIContainer_var FindContent(const VekBaseUnknown_var& object) {
  VekIPrdObject_var representation = object;
  VekIContainerOfDocument_var content;
  if (representation) representation->GetReference(VekIContainerOfDocument::ClassId(), content.ReceiveAny());
  return content ? content->GetSpecContainer() : VekIContainer_var();
}

// A representation is displayed by its content.
static VekI3DGeoVisu_var FindVisualisation(const VekBaseUnknown_var& object) {
  // An object that can be displayed itself goes before its content.
  if (VekI3DGeoVisu_var shown = object) return shown;
  return FindContent(object);
}

// The bag still belongs to the node: callers must not destroy it, nor count on it after
// ReleaseVisuReps or the end of the node. `*representation` must be null on entry.
HRESULT VekDftGenUpdateBufferNodeImpl::GetVisuRepForFiltering(VekRep** representation) {
  if (!representation || *representation) return E_INVALIDARG;
  if (!visualisation_ && Link()) {
    VekBaseUnknown_var object = link_->GetLinkedObject(1);
    VekI3DGeoVisu_var shown = FindVisualisation(object);
    // No Visualisation is made without a picture, so the field being set means that the bag has
    // something in it. Otherwise the next call tries again.
    if (VekRep* rep = shown ? shown->GetRep() : nullptr) {
      visualisation_ = std::make_unique<Visualisation>(shown);
      visualisation_->bag->AddChild(*rep);
    }
  }
  if (!visualisation_) {
    // Products have no picture of their own, and a part may have hidden all that it holds.
    if (link_ && link_->GetRepInstance() && !FindVisualisation(link_->GetLinkedObject(1)))
      VekSysLogAbend(
          "VekDftGenUpdateBufferNodeImpl ERROR : Impossible to retrieve the standard visu content of a "
          "representation for the filtering");
    return E_FAIL;
  }
  *representation = visualisation_->bag;
  return S_OK;
}

std::vector<VekMathBox> VekDftGenUpdateBufferNodeImpl::GetBodyBoxes() {
  if (!Link()) return {};
  // A representation is measured by its content; for a product there is none, and the object that
  // the link leads to is taken.
  const VekIContainer_var content = FindContent(link_->GetRepInstance());
  return VekListBodyBoxes(content ? VekBaseUnknown_var(content)
                                  : VekBaseUnknown_var(link_->GetLinkedObject(1)));
}

// Goes through the whole branch and ends the bags handed out before. GetVisuRepForFiltering makes
// new ones if asked again.
HRESULT VekDftGenUpdateBufferNodeImpl::ReleaseVisuReps() {
  visualisation_.reset();
  for (const auto& [instance, child] : children_.GetAll()) child->ReleaseVisuReps();
  return S_OK;
}
