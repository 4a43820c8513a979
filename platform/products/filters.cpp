/*
 * Stores filters as features in the document of their product and answers what they choose. A
 * holder feature links to the product by an external attribute, and a filter below it keeps its
 * chosen occurrences as texts. These texts become places again when somebody asks, so a choice
 * outlives the objects in memory, and a text that no longer finds its occurrence drops out. A
 * definition is a copy of the texts at one moment, while a result follows the filter and the
 * product as they change. Filters also get identities computed from their tags, by which they can
 * be found like other components.
 */
#include "platform/products/filters.h"

#include <unordered_set>

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/choices.h"
#include "platform/products/kept_choices.h"

// ---- Where they are kept ----

namespace {

constexpr char kHolder[] = "PrdChoices", kProduct[] = "Product", kFilters[] = "Filters", kScenes[] = "Scenes",
               kChosen[] = "Chosen";

}  // namespace

// PLMWspUserSpecPVS derives from PLMWspSpecPVS and so has both texts and passes the type test in
// ListConnections. PCCMemUbrStrRefinementSpecification derives straight from PrdFilter: it shares
// the chosen list and the identity, but is no workspace filter.
VEK_FEATURE_TYPES(filters,
                  {.name = kHolder,
                   .attributes = {{kProduct, VekExternalAttribute},
                                  {kFilters, VekComponentAttribute, true},
                                  {kScenes, VekComponentAttribute, true}}},
                  {.name = "PrdFilter", .attributes = {{kChosen, VekStringAttribute, true}}},
                  {.name = "PLMWspSpecPVS",
                   .base = "PrdFilter",
                   .attributes = {{"Text1", VekStringAttribute}, {"Text2", VekStringAttribute}}},
                  {.name = "PLMWspUserSpecPVS", .base = "PLMWspSpecPVS"},
                  {.name = "PCCMemUbrStrRefinementSpecification", .base = "PrdFilter"})

static VekPrdReference* ProductOf(const VekISpecObject_var& holder) {
  // A null holder gives a null link and so a null product; VekFindChoosingProduct relies on this
  // when it has climbed past the topmost father.
  const VekISpecAttribute_var link = holder ? holder->GetAttribute(kProduct) : VekISpecAttribute_var();
  VekBaseUnknown_var product;
  if (link) link->GetExternalObject(0, 0, product);
  return product ? dynamic_cast<VekPrdReference*>(product->GetImpl()) : nullptr;
}

// Climbs from the object itself through its fathers to the nearest holder and follows the link of
// that one. Null for null and for a feature that stands below no holder.
VekPrdReference* VekFindChoosingProduct(VekBaseUnknown* object) {
  VekISpecObject_var feature = object;
  while (feature && feature->GetType() != kHolder) feature = feature->GetFather();
  return ProductOf(feature);
}

// With `makes` false this is a pure lookup: it adds neither container nor holder, so asking leaves
// the document unchanged. With `makes` true both are added when missing.
VekISpecObject_var VekFindChoiceHolder(VekPrdReference* product, bool makes) {
  VekDocument* document = product ? product->GetDocument() : nullptr;
  if (!document) return nullptr;
  VekIContainer_var container = document->GetContainer(VekFeatureContainer::ClassName());
  // The link decides, not the position: a member that is linked to another product, or is no
  // holder, is passed over.
  if (container)
    for (const VekISpecObject_var holder : container->ListMembersHere(VekIDMUPersistencySupport::ClassName()))
      if (ProductOf(holder) == product) return holder;
  if (!makes) return nullptr;
  if (!container) {
    const VekContainer_var added = new VekFeatureContainer;
    document->AddContainer(added);
    container = added;
  }
  VekISpecObject_var holder;
  VekOsmSUHandler(kHolder).Instanciate(holder, container);
  // The next search knows the holder by this link. Without it, each call that makes would add one
  // more holder.
  if (holder) holder->GetAttribute(kProduct)->SetExternalObject(product);
  return holder;
}

// Does not look whether the name is taken; AddFilter does that before it calls. Null when the
// holder or the feature could not be made.
VekISpecObject_var VekAddChoice(VekPrdReference* product, const char* list, const char* type,
                                const VekUnicodeString& name) {
  const VekISpecObject_var holder = VekFindChoiceHolder(product, true);
  VekISpecObject_var added;
  // The feature is made in the container of its holder, so that both stand in the same document.
  if (!holder || FAILED(VekOsmSUHandler(type).Instanciate(added, holder->GetFeatContainer()))) return nullptr;
  // ListConnections and Find go through this list, so a feature outside it would not be found by
  // its name.
  VekFields(holder).AddFeature(list, added);
  added->SetDisplayName(name);
  return added;
}

// ---- Occurrences as texts ----

VekUnicodeString VekNameOccurrence(VekPrdReference* product, VekBaseUnknown* occurrence) {
  auto* place = occurrence ? dynamic_cast<VekPrdPlace*>(occurrence->GetImpl()) : nullptr;
  auto* container = product ? dynamic_cast<VekPrdContainer*>(product->GetContainer()) : nullptr;
  // An occurrence has a name here if the root of its tree is this very product. The same part seen
  // from a larger assembly has another root and gives the empty text, which AddFilter and
  // SetChoice take as a refusal.
  const bool standsBelow = container && place && place->GetRoot()->GetRelated() == product;
  return standsBelow ? container->GetLinkName(place) : VekUnicodeString();
}

// The way back from VekNameOccurrence. The text is looked up at the time of the call, so callers
// must expect null for an occurrence that has since gone.
VekPrdPlace_var VekFindNamedOccurrence(VekPrdReference* product, const VekUnicodeString& name) {
  auto* container = product ? dynamic_cast<VekPrdContainer*>(product->GetContainer()) : nullptr;
  const VekBaseUnknown_var found = container ? container->FindLinked(name) : VekBaseUnknown_var();
  return found ? dynamic_cast<VekPrdPlace*>(found->GetImpl()) : nullptr;
}

// ---- What a filter chooses ----

namespace {

using Texts = std::vector<VekUnicodeString>;

Texts ReadChosen(const VekISpecObject_var& filter) {
  const VekISpecAttribute_var chosen = filter->GetAttribute(kChosen);
  Texts texts;
  // The values of a list attribute count from 1, so the last index is the size itself.
  for (int i = 1; i <= chosen->GetListSize(); ++i) texts.push_back(chosen->GetString(i));
  return texts;
}
void WriteChosen(const VekISpecObject_var& filter, const Texts& texts) {
  // An equal list is not written again, which spares the feature a needless change: its update
  // stamp is part of what results compare. The order counts, so the same names in another order
  // are written.
  if (ReadChosen(filter) == texts) return;
  const VekISpecAttribute_var chosen = filter->GetAttribute(kChosen);
  // SetString without an index adds to the list, so the old texts must go first or the new ones
  // would stand behind them.
  chosen->Unset();
  for (const VekUnicodeString& text : texts) chosen->SetString(text);
}

std::vector<VekPrdPlace_var> FindChosen(const VekISpecObject_var& filter) {
  VekPrdReference* product = VekFindChoosingProduct(filter);
  std::vector<VekPrdPlace_var> places;
  // Keeps the stored order and skips texts that find nothing. A product of null finds nothing at
  // all, so the answer is then empty.
  for (const VekUnicodeString& text : ReadChosen(filter))
    if (VekPrdPlace_var place = VekFindNamedOccurrence(product, text)) places.push_back(place);
  return places;
}

}  // namespace

// The definition of a filter as it was when somebody asked: it can be given to another one.
class VekPrdQuery : public VekIWSPDefinition, public VekIPLMQueryFilter {
  VEK_COMPONENT(VekPrdQuery)
 public:
  VekPrdQuery() = default;
  // Takes copies, so later changes of the filter do not show here. The texts mean something only
  // together with the product, which is why both are kept.
  explicit VekPrdQuery(const VekISpecObject_var& filter)
      : product(VekFindChoosingProduct(filter)), chosen(ReadChosen(filter)) {}
  HRESULT Reserved1() override { return E_NOTIMPL; }
  HRESULT Reserved2() override { return E_NOTIMPL; }
  // The definition is its own query and hands itself out under the other interface.
  // FillPyrSpecFromExistingFilter casts it back to reach the texts. There is no separate first
  // filter, so that answer is null, and callers may pass null for it.
  HRESULT GetFilters(VekBaseUnknown** first, VekIPLMQueryFilter** query) override {
    if (first) *first = nullptr;
    return VekIPLMQueryFilter_var(this).GiveTo(query);
  }
  const VekPrdReference_var product;
  const Texts chosen;
};
VEK_EXTENSION(VekPrdQuery, VekStandalone)
VEK_ANSWERS(VekPrdQuery, VekIWSPDefinition)
VEK_ANSWERS(VekPrdQuery, VekIPLMQueryFilter)

// Every representation at or below what the filter chooses, once. Products and choices may change, and change
// back, while somebody keeps this: it tells what is chosen now.
class VekPrdSelection : public VekIWSPPVSResult {
  VEK_COMPONENT(VekPrdSelection)
 public:
  VekPrdSelection() = default;
  explicit VekPrdSelection(VekBaseUnknown* filter) : filter_(filter) {}

  // A path begins with the root product, which the path of a place does not contain. If the filter
  // chooses an assembly A with a part P that carries a representation R, the path is root, A, P,
  // R.
  HRESULT GetComponentPaths(VekListPtr<VekListPtrVekIPLMComponent>& paths) override {
    VekPrdReference* root = VekFindChoosingProduct(filter_.Get());
    for (const VekPrdPlace_var& place : ListPlaces()) {
      auto* path = new VekListPtrVekIPLMComponent;
      paths.Append(path);
      HandOut(root, *path);
      for (VekPrdComponent* component : place->ListPath()) HandOut(component, *path);
    }
    return S_OK;
  }
  // Answers contents, not places: a part that stands twice in the product gives two places for its
  // representation, but one element to open.
  HRESULT GetElementsToOpen(VekListPtrVekIAdpPLMIdentificator& elements) override {
    std::unordered_set<VekPrdComponent*> known;
    for (const VekPrdPlace_var& place : ListPlaces()) {
      // Add keeps only places below which nothing more is listed, so they are taken for instances
      // of representations; the cast to a reference throws for anything else.
      VekPrdRepReference* content = dynamic_cast<VekPrdRepInstance&>(*place->GetRelated()).GetPlaced();
      VekIAdpPLMIdentificator* element = nullptr;
      // The content is noted before its identificator is asked for, so one that fails is not tried
      // again at its next place.
      if (known.insert(content).second && SUCCEEDED(content->GetAdpIdentificator(&element)))
        elements.Append(element);
    }
    return S_OK;
  }
  // Adds up the stamps of the filter and of the components on the paths, so that a change of one
  // of them moves the sum. A product above several places counts once for each: with a filter at 5
  // and two representations at 1 and 2 below a product at 3, the sum is 5 + 3 + 1 + 3 + 2 = 14.
  HRESULT GetUpdateStamp(int* stamp) override {
    if (!stamp) return E_INVALIDARG;
    const VekISpecObject_var filter = filter_.Get();
    // Unsigned, because an overflow of a signed sum would be undefined.
    unsigned sum = filter ? filter->GetUpdateStamp() : 0;  // wraps
    for (const VekPrdPlace_var& place : ListPlaces())
      for (VekPrdComponent* component : place->ListPath()) sum += component->GetUpdateStamp();
    *stamp = static_cast<int>(sum);
    return S_OK;
  }

 private:
  // Expands the choice again only when the stamp of the filter or the count of component changes
  // differs from last time. The reference stays good until a later call rebuilds the list, so
  // callers must not keep it.
  const std::vector<VekPrdPlace_var>& ListPlaces() {
    const VekISpecObject_var filter = filter_.Get();
    const std::pair state(filter ? filter->GetUpdateStamp() : 0, VekPrdComponent::CountChanges());
    if (state == state_) return places_;
    state_ = state;
    places_.clear();
    // Must be emptied together with the places: otherwise Add would take the places of the last
    // round for known and leave them out.
    known_.clear();
    if (filter)
      for (const VekPrdPlace_var& place : FindChosen(filter)) Add(place);
    return places_;
  }
  // Goes down recursively until it meets places that are no products; these are the
  // representations that are kept. A product itself does not enter the list, so one without
  // representations below it adds nothing.
  void Add(const VekPrdPlace_var& place) {
    auto* product = dynamic_cast<VekPrdOccurrence*>(place.Get());
    if (!product) {
      // A filter may choose an assembly and also a part in it; the representations of the part
      // then come up twice and are kept once. The set holds plain pointers, and the handles in
      // `places_`, filled in the same step, keep their objects alive.
      if (known_.insert(place).second) places_.push_back(place);
      return;
    }
    VekListValVekBaseUnknown_var below;
    product->ListRepOccurrences(below);
    product->ListChildren(below);
    for (const VekBaseUnknown_var& one : below) Add(dynamic_cast<VekPrdPlace*>(one->GetImpl()));
  }
  static void HandOut(VekIPLMComponent* component, VekListPtrVekIPLMComponent& path) {
    // The lists hold plain pointers and the caller releases them, so each entry needs a reference
    // of its own, also the root, which stands in every path.
    component->AddRef();
    path.Append(component);
  }

  VekBaseUnknown_WR filter_;  // which may keep this in turn
  std::pair<int, unsigned> state_;
  std::vector<VekPrdPlace_var> places_;
  std::unordered_set<VekPrdPlace*> known_;
};
VEK_EXTENSION(VekPrdSelection, VekStandalone)
VEK_ANSWERS(VekPrdSelection, VekIWSPPVSResult)

// ---- Filters as components of their product ----

// Their numbers lie behind those of all references and instances.
static constexpr std::uint64_t kFirstFilter = std::uint64_t(1) << 32;

// Gives a filter an identity without storing one: it is worked out from the tag of the feature and
// the identity of the product. VekFindLoadedComponent reverses this, so the two must change
// together.
class VekPrdFilter : public VekIPLMComponent, public VekIPLMClientCoreSpecializedEntity {
  VEK_COMPONENT(VekPrdFilter)
 public:
  HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) override {
    const VekISpecObject_var feature = GetImpl(0);
    auto* container = dynamic_cast<VekFeatureContainer*>(feature->GetFeatContainer()->GetImpl());
    VekPrdReference* product = VekFindChoosingProduct(feature);
    if (!container || !product) return E_FAIL;
    // Tag 7 gives the low half 4294967296 + 7 = 4294967303, and the high half comes from the
    // product. The cast to unsigned keeps the tag within 32 bits, so the sum cannot fall below
    // kFirstFilter.
    const GUID identity(kFirstFilter + static_cast<unsigned>(container->GetTag(feature)),
                        product->GetIdentity().high);
    return VekMakeIdentificator(identity).GiveTo(identificator);
  }
  int GetUpdateStamp() override { return VekISpecObject_var(GetImpl(0))->GetUpdateStamp(); }
};
VEK_EXTENSION(VekPrdFilter, VekCodeExtension, "PrdFilter")
VEK_ANSWERS(VekPrdFilter, VekIPLMComponent)
VEK_ANSWERS(VekPrdFilter, VekIPLMClientCoreSpecializedEntity)

VekIPLMComponent_var VekFindLoadedComponent(const VekPLMID& id) {
  const GUID& identity = id.GetIdentity();
  // Numbers below 2^32 belong to references and instances, which have their own lookup.
  if (identity.low < kFirstFilter) return VekFindPrdComponent(id);
  // The identity does not tell in which document the filter stands, so the loaded containers are
  // tried one after the other.
  for (VekPrdContainer* products : VekPrdContainer::ListAll()) {
    VekDocument* document = products->GetDocument();
    VekIContainer* container = document ? document->GetContainer(VekFeatureContainer::ClassName()) : nullptr;
    auto* features = dynamic_cast<VekFeatureContainer*>(container);
    // Takes the tag back out: 4294967303 - 4294967296 = 7.
    const VekIPLMComponent_var found =
        features ? features->GetFromTag(static_cast<int>(identity.low - kFirstFilter)) : VekISpecObject_var();
    VekIAdpPLMIdentificator_var own;
    // Tags are counted per container, so another document may have a feature with the same tag.
    // The identity is worked out anew and compared whole, which also rejects a filter of another
    // product.
    if (found && SUCCEEDED(found->GetAdpIdentificator(own.Receive())) && own->GetIdentity() == identity)
      return found;
  }
  return nullptr;
}

HRESULT VekWMMPConnections::ListConnections(VekBaseUnknown* type, const VekUnicodeString& name,
                                            VekListValVekBaseUnknown_var& connections) const {
  auto* product = reference_ ? dynamic_cast<VekPrdReference*>(reference_->GetImpl()) : nullptr;
  const VekISpecObject_var holder = VekFindChoiceHolder(product, false);
  // A null product has given a null holder above, so this test has to come before the next one: a
  // product without a holder simply has no filters, which is a success with nothing appended.
  if (!type || !product) return E_INVALIDARG;
  if (!holder) return S_OK;
  for (const VekISpecObject_var& filter : VekFields(holder).GetFeatures(kFilters)) {
    VekBaseUnknown_var plain;
    VekPLMTypeH("PLMWspSpecPVS").GetIAdpType(plain.Receive());
    // The caller must ask for the base type exactly, but filters of derived types are listed too.
    // Another type asked for gives an empty answer, not an error.
    const bool isOfType = type->IsEqual(plain) && filter->IsSubTypeOf("PLMWspSpecPVS");
    // An empty name stands for all filters of the type.
    if (isOfType && (name.IsEmpty() || filter->GetDisplayName() == name)) connections.Append(filter);
  }
  return S_OK;
}

// ---- Workspace filters ----

class VekPrdRootIdentification : public VekIWSPRootIdentification {
  VEK_COMPONENT(VekPrdRootIdentification)
 public:
  VekPrdRootIdentification() = default;
  // Keeps the identity by value and so needs neither the filter nor the product later.
  explicit VekPrdRootIdentification(const GUID& identity) : identity_(identity) {}
  bool IsSame(VekIAdpPLMIdentificator* component) override {
    return component && component->GetIdentity() == identity_;
  }

 private:
  GUID identity_;
};
VEK_EXTENSION(VekPrdRootIdentification, VekStandalone)
VEK_ANSWERS(VekPrdRootIdentification, VekIWSPRootIdentification)

// The product keeps the filter itself, so that it is its own connection, too.
class VekPrdWorkspaceFilter : public VekIWSPPVS,
                              public VekIWSPContextReference,
                              public VekIWSPContextConnection {
  VEK_COMPONENT(VekPrdWorkspaceFilter)
 public:
  HRESULT SetDefinition(VekIWSPDefinition* definition) override {
    auto* query = definition ? dynamic_cast<VekPrdQuery*>(definition->GetImpl()) : nullptr;
    // The texts are names within one product and would mean nothing in another, so a definition
    // from elsewhere is refused before anything is written.
    if (!query || query->product != Product()) return E_INVALIDARG;
    WriteChosen(Feature(), query->chosen);
    return S_OK;
  }
  HRESULT GetDefinition(VekIWSPDefinition** definition) override {
    return VekIWSPDefinition_var(new VekPrdQuery(Feature())).GiveTo(definition);
  }
  HRESULT GetRootProduct(VekIPrdObject** root) override { return VekIPrdObject_var(Product()).GiveTo(root); }
  HRESULT GetRootIdentification(VekIWSPRootIdentification** identification) override {
    if (!Product()) return E_FAIL;
    return VekIWSPRootIdentification_var(new VekPrdRootIdentification(Product()->GetIdentity()))
        .GiveTo(identification);
  }
  // Finds no occurrences yet: the result does that when it is first asked, and again after
  // changes. It refers to the filter weakly, so the filter may hold on to it without a cycle.
  HRESULT Execute(VekIWSPPVSResult** result) override {
    return VekIWSPPVSResult_var(new VekPrdSelection(Feature())).GiveTo(result);
  }

  HRESULT GetText1(VekUnicodeString& text) override { return Read("Text1", text); }
  HRESULT GetText2(VekUnicodeString& text) override { return Read("Text2", text); }
  HRESULT SetText1(const VekUnicodeString& text) override {
    return VekFields(GetImpl(0)).SetString("Text1", text);
  }
  HRESULT SetText2(const VekUnicodeString& text) override {
    return VekFields(GetImpl(0)).SetString("Text2", text);
  }
  HRESULT SetName(const VekUnicodeString& name) override {
    Feature()->SetDisplayName(name);
    return S_OK;
  }

 private:
  VekISpecObject_var Feature() { return GetImpl(0); }
  VekPrdReference* Product() { return VekFindChoosingProduct(GetImpl(0)); }
  HRESULT Read(const char* name, VekUnicodeString& text) {
    const VekFields fields(GetImpl(0));
    // Tells a text that was not set, which is a failure, from one that was set to be empty.
    if (!fields.IsSet(name)) return E_FAIL;
    text = fields.GetString(name);
    return S_OK;
  }
};
VEK_EXTENSION(VekPrdWorkspaceFilter, VekCodeExtension, "PLMWspSpecPVS")
VEK_ANSWERS(VekPrdWorkspaceFilter, VekIWSPPVS)
VEK_ANSWERS(VekPrdWorkspaceFilter, VekIWSPContextReference)
VEK_ANSWERS(VekPrdWorkspaceFilter, VekIWSPContextConnection)

class VekPrdFilterCopies : public VekWSPPVSCopyFactory {
 public:
  // Carries over the choice under a new name, not the two descriptive texts. SetDefinition refuses
  // a definition of another product, so copying works only within the product of the filter.
  HRESULT Copy(VekIWSPPVS* filter, VekIPLMComponent* product, const VekUnicodeString& name,
               VekIWSPPVS** copy) override {
    auto* holder = product ? dynamic_cast<VekPrdReference*>(product->GetImpl()) : nullptr;
    VekIWSPDefinition_var definition;
    // The definition is fetched last, after the pointers have been tested.
    if (!filter || !holder || !copy || FAILED(filter->GetDefinition(definition.Receive())))
      return E_INVALIDARG;
    const VekISpecObject_var made = VekAddChoice(holder, kFilters, "PLMWspSpecPVS", name);
    // Null when nothing was made as well as when the feature does not answer the interface.
    const VekIWSPPVS_var added = made;
    if (!added) return E_FAIL;
    if (FAILED(added->SetDefinition(definition))) {
      // The new filter already stands in the list of the product; left there, it would show up as
      // a filter that chooses nothing.
      VekDibProtectedServices::DeleteSpecAndConnection(made);
      return E_FAIL;
    }
    return added.GiveTo(copy);
  }
};
VekWSPPVSCopyFactory* VekWSPPVSCopyManager::GetFactory() {
  // One factory for the whole process, made at the first call; callers must not delete it.
  static VekPrdFilterCopies factory;
  return &factory;
}

HRESULT VekDibPLMFilterSpecializationServices::GetPLMFilterSpecializations(
    VekListValVekBaseUnknown_var& specializations) {
  // The caller owns the list of names, so the pointer frees it on each way out.
  const std::unique_ptr<VekListValVekUnicodeString> names(
      VekMetaClass::ListOfSupportingClasses(VekIDibPLMFilterSpecialization::ClassName()));
  if (!names) return S_OK;
  for (const VekUnicodeString& name : *names) {
    VekIDibPLMFilterSpecialization_var judge;
    VekInstantiateComponent(name.ConvertToChar(), VekIDibPLMFilterSpecialization::ClassId(),
                            judge.ReceiveAny());
    // A class that cannot be instantiated is passed over and does not keep the others from being
    // listed.
    if (judge) specializations.Append(judge);
  }
  return S_OK;
}

// ---- What to load of a product ----

VekAdpPLMExpandSpecification::VekAdpPLMExpandSpecification(VekIPrdObject* root, const VekAdpPLMExpandFilter&)
    : root_(root) {}
VekAdpPLMExpandSpecification::~VekAdpPLMExpandSpecification() = default;
VekIPrdObject_var VekAdpPLMExpandSpecification::GetRoot() const {
  // The root is kept as a plain VekBaseUnknown and is asked for its product interface here.
  return root_;
}

HRESULT VekAdpExpandSpecification::FillPyrSpecFromExistingFilter(
    VekIPLMQueryFilter* filter, VekAdpPLMExpandSpecification* specification) {
  auto* query = filter ? dynamic_cast<VekPrdQuery*>(filter->GetImpl()) : nullptr;
  if (!query || !specification) return E_FAIL;
  // What an earlier filter left is dropped, but after the test above, so a refused query leaves
  // the specification as it was.
  specification->occurrences_.RemoveAll();
  // The texts are those of the time when the definition was taken, but they are looked up in the
  // product as it is now. The occurrences go in as chosen, without being expanded to
  // representations.
  for (const VekUnicodeString& name : query->chosen)
    if (VekPrdPlace_var place = VekFindNamedOccurrence(query->product, name))
      specification->occurrences_.Append(place);
  return S_OK;
}

// ---- Advanced filters ----

namespace {
// Null for anything else.
VekISpecObject_var FindAdvancedFilter(const VekPLMID& id) {
  const VekISpecObject_var found = VekFindLoadedComponent(id);
  // Keeps workspace filters out, which have identities of the same form and would be found as
  // well.
  return found && found->IsSubTypeOf("PCCMemUbrStrRefinementSpecification") ? found : VekISpecObject_var();
}
}  // namespace

// The paths lead to the chosen occurrences themselves and leave out the root, which is answered
// separately; VekPrdSelection instead goes down to representations and starts its paths with the
// root. New paths are appended to what the list already holds.
HRESULT UbrNextGenFilterServices::ExecuteFilter(const VekPLMID& id, VekPLMID& root,
                                                VekListVal<VekListVal<VekPLMID>>& paths, int,
                                                VekOmxJsonObject&) {
  const VekISpecObject_var filter = FindAdvancedFilter(id);
  VekPrdReference* product = VekFindChoosingProduct(filter);
  // Covers an unknown identity too, since a null filter has no product.
  if (!product) return E_FAIL;
  root = VekPLMID(product->GetIdentity());
  for (const VekPrdPlace_var& place : FindChosen(filter)) {
    VekListVal<VekPLMID> path;
    for (VekPrdComponent* component : place->ListPath()) path.Append(VekPLMID(component->GetIdentity()));
    paths.Append(path);
  }
  return S_OK;
}

HRESULT UbrNextGenFilterServices::GetFilterInfos(const VekPLMID& id, VekPLMID& root, VekUnicodeString& name,
                                                 VekUnicodeString&, void*, VekOmxJsonObject&) {
  const VekISpecObject_var filter = FindAdvancedFilter(id);
  VekPrdReference* product = VekFindChoosingProduct(filter);
  // A product was found only if there is a filter, so the filter can be used below without a test
  // of its own.
  if (!product) return E_FAIL;
  root = VekPLMID(product->GetIdentity());
  name = filter->GetDisplayName();
  return S_OK;
}

// ---- As hosts make them ----

static VekPrdReference* AsReference(VekIPrdObject* root) {
  return root ? dynamic_cast<VekPrdReference*>(root->GetImpl()) : nullptr;
}

VekBaseUnknown_var VekChoiceServices::AddFilter(VekIPrdObject* root, const VekUnicodeString& name,
                                                const Occurrences& occurrences, VekFilterKind kind) {
  VekPrdReference* product = AsReference(root);
  // All occurrences are tested before anything is made, so a refused call leaves neither a holder
  // nor a half-filled filter behind.
  for (const VekBaseUnknown_var& occurrence : occurrences)
    if (VekNameOccurrence(product, occurrence).IsEmpty()) return nullptr;
  // Find looks through scenes as well, so the name of a scene is taken, too. A null product gets
  // this far only with an empty list of occurrences.
  if (!product || Find(root, name)) return nullptr;  // copies of filters are found by their names
  const VekISpecObject_var filter = VekAddChoice(
      product, kFilters,
      kind == VekFilterKind::kWorkspace ? "PLMWspUserSpecPVS" : "PCCMemUbrStrRefinementSpecification", name);
  // The occurrences have passed the same test above. If no filter could be made, SetChoice turns
  // the null down and null is returned.
  SetChoice(filter, occurrences);
  return filter;
}

HRESULT VekChoiceServices::SetChoice(VekBaseUnknown* filter, const Occurrences& occurrences) {
  const VekISpecObject_var feature = filter;
  if (!feature || !feature->IsSubTypeOf("PrdFilter")) return E_INVALIDARG;
  // The names are gathered first and written at the end, so one unsuitable occurrence leaves the
  // old choice untouched. An empty list is accepted and clears the choice.
  Texts chosen;
  for (const VekBaseUnknown_var& occurrence : occurrences) {
    chosen.push_back(VekNameOccurrence(VekFindChoosingProduct(feature), occurrence));
    if (chosen.back().IsEmpty()) return E_INVALIDARG;
  }
  WriteChosen(feature, chosen);
  return S_OK;
}

// Goes through the filters before the scenes and returns the first match, so a filter wins over a
// scene of the same name. The lookup does not make a holder.
VekBaseUnknown_var VekChoiceServices::Find(VekIPrdObject* root, const VekUnicodeString& name) {
  const VekISpecObject_var holder = VekFindChoiceHolder(AsReference(root), false);
  for (const char* list : {kFilters, kScenes})
    for (const VekISpecObject_var& choice : VekFields(holder).GetFeatures(list))
      if (choice->GetDisplayName() == name) return choice;
  return nullptr;
}
