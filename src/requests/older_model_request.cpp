// What a model of the older generation answers to a view: its solids, what else it displays, also through
// dittos, and its whole picture.
#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "platform/drafting/generation_requests.h"
#include "platform/math/transformations.h"
#include "platform/older_models/older_models.h"
#include "platform/polyhedral/body.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"
#include "preprocessing/cell_helpers.h"
#include "startup/switches.h"

namespace {

// ---- Kinds of elements ----

constexpr const char *kSolids[] = {"Vek_16_1", "Vek_17_2", "Vek_13_1", "Vek_24_1", "Vek_6_1"},
                     *kVolume[] = {"Vek_7_1"},
                     *kBehindDittos[] = {"Vek_17_2", "Vek_6_1", "Vek_13_1", "Vek_7_1"},
                     *kDisplayed[] = {"Vek_17_1", "Vek_5_1",  "Vek_64_1", "Vek_64_3",
                                      "Vek_63_1", "Vek_63_2", "Vek_63_3", "Vek_63_4"};
// An element of the first kind is a ditto itself, met while walking the tree of the model. One of
// the second kind is what a container lists for an element seen through a ditto, so the two names
// serve different searches.
constexpr char kDitto[] = "Vek_28_1", kThroughDitto[] = "VekK1ElementThroughDitto";
enum ElementType { kSet = 0, kDittoType = 28 };

// A null element is of no kind, so callers may pass what they failed to bind without asking first.
bool IsOneOf(VekBaseUnknown* element, std::span<const char* const> kinds) {
  return element && std::any_of(kinds.begin(), kinds.end(),
                                [&](const char* kind) { return element->GetImpl()->IsAKindOf(kind) != 0; });
}

// Both modes must be on. `otherwise` is the answer for what has no graphic properties at all:
// callers pass false for elements in their own right and true for dittos and what is seen through
// them.
bool CanBeSeen(VekBaseUnknown* element, bool otherwise) {
  const VekIGraphicProperties_var looks = element;
  return looks ? looks->GetShowMode() && looks->GetPickMode() : otherwise;
}

// The layers that a model shows, read for the first element that asks. What has no layer of the table passes.
class LayerFilter {
 public:
  // The table comes from the model of the first element that has an entity; until one has, each
  // call tries again. A filter must therefore serve one model only. When the table cannot be read
  // `flags_` stays empty and everything passes, as does a layer outside 0 to 254.
  bool Passes(VekBaseUnknown* element, int number) {
    if (!wasRead_) Read(element);
    const int layer = lecniv(number);
    return !flags_ || layer < 0 || layer >= kLayers || (*flags_)[layer];
  }

 private:
  static constexpr int kLayers = 255;
  void Read(VekBaseUnknown* element) {
    MorvaEntity* entity = GetMorvaEntity(element);
    if (!entity) return;
    wasRead_ = true;
    entity->PrepareLayers();
    std::array<unsigned char, kLayers> flags;
    // The array has no content before this call, so it is kept only when the call reports success
    // with 0.
    if (ReadLayFil(entity->IsOfModel(), 0, flags.data()) == 0) flags_ = flags;
  }
  bool wasRead_ = false;
  std::optional<std::array<unsigned char, kLayers>> flags_;
};

// ---- Solids ----

class ListingThroughDittos {
 public:
  ListingThroughDittos() {
    if (isUsed_) SetListMembersOnDittosOn();
  }
  ~ListingThroughDittos() {
    if (isUsed_) SetListMembersOnDittosOff();
  }
  ListingThroughDittos(const ListingThroughDittos&) = delete;

 private:
  // The switch is read once for each guard, so the destructor turns off exactly what the
  // constructor turned on, even if the switch changes in between.
  const bool isUsed_ = !Switch::DRW_NO_K1_DITTO;
};

bool IsShownSolid(const VekBaseUnknown_var& member, LayerFilter& layers) {
  // A member of these kinds is decided here and never reaches the test for dittos below. It needs
  // an element number, because its layer is looked up by that number.
  if (IsOneOf(member, kSolids) || (Switch::DRW_VOLUMEK1 && IsOneOf(member, kVolume))) {
    const VekImplementationMorva_var implementation = member;
    int number = 0;
    return implementation && SUCCEEDED(implementation->GetElementNumber(number)) &&
           CanBeSeen(member, false) && layers.Passes(member, number);
  }
  // What is seen through a ditto is judged by the element behind it, and no layer is asked for. A
  // volume counts here without the switch DRW_VOLUMEK1, which is needed for a volume that lies
  // directly in the model.
  const VekIK1ElementThroughDitto_var through = member;
  VekBaseUnknown* received = nullptr;
  if (!through || !member->GetImpl()->IsAKindOf(kThroughDitto) || !CanBeSeen(member, true) ||
      FAILED(through->GetElement(received)))
    return false;
  VekBaseUnknown_var element;
  *element.Receive() = received;
  return IsOneOf(element, kBehindDittos);
}

std::vector<VekBody_var> ListSolids(const VekIContainer_var& model) {
  // The guard has to outlive both loops: the listing mode must still be on when the bodies of the
  // last container are listed. One filter serves all containers, since they belong to the same
  // model.
  const ListingThroughDittos listing;
  LayerFilter layers;
  std::vector<VekBody_var> solids;
  for (const VekIContainer_var container : model->ListMembersHere(VekIContainer::ClassName()))
    for (const VekBaseUnknown_var& member : container->ListMembersHere(VekBody::ClassName()))
      if (IsShownSolid(member, layers)) solids.push_back(member);
  return solids;
}

// ---- Everything else that is displayed ----

// Three axes and the origin, in single precision, as the model shows them.
std::optional<VekMathTransformation> ReadPlacement(int element) {
  // Twelve numbers are read from this block: 0 to 2, 3 to 5 and 6 to 8 are the axes, 9 to 11 the
  // origin. Each goes through float and back, so 0.1 becomes about 0.1000000015.
  constexpr int kPlacement = 2;
  double* data = nullptr;
  if (adresc(element, kPlacement, data) != 0 || !data) return {};
  const auto read = [&](int first) {
    const auto round = [](double value) { return static_cast<double>(static_cast<float>(value)); };
    return VekMathVector(round(data[first]), round(data[first + 1]), round(data[first + 2]));
  };
  return VekMathTransformation(VekMath3x3Matrix(read(0), read(3), read(6)), read(9));
}

// Walks the tree of a model and gathers the polyhedral bodies of what it displays, each with its
// placement in the model. Displayed kinds give their picture, dittos are followed into their
// details, and other elements are only searched for children. `bodies` grows over all calls.
class DisplayedElements {
 public:
  // False when something of them cannot be converted.
  bool AddBelow(const VekINavigateModel_var& parent) {
    VekIUnknownList_var children;
    *children.Receive() = parent->GetChildren();
    unsigned count = 0;
    if (children) children->Count(&count);
    bool isComplete = true;
    LayerFilter layers;
    for (unsigned i = 0; i < count; ++i) {
      VekINavigateModel_var child;
      children->Item(i, VekINavigateModel::ClassId(), child.ReceiveAny());
      // The operator &= evaluates Add even when `isComplete` is already false, so one element that
      // fails does not stop its later siblings from being added.
      if (child) isComplete &= Add(child, layers);
    }
    return isComplete;
  }
  std::vector<PlacedPolyBody> bodies;

 private:
  bool Add(const VekINavigateModel_var& element, LayerFilter& layers) {
    const int number = GetMorvaJele(element);
    if (element->GetImpl()->IsAKindOf(kDitto)) {
      MorvaEntity* entity = GetMorvaEntity(element);
      // A ditto counts as converted whatever comes of it; only elements outside dittos can make
      // the answer false. The identity is passed as the parent, since this ditto lies directly in
      // the model.
      if (entity && number) AddDitto(entity->IsOfModel(), number, {});
      return true;
    }
    if (!IsOneOf(element, kDisplayed)) return AddBelow(element);
    // What is left out on purpose, having no number, being hidden or lying on a filtered layer,
    // counts as success. Only a picture that cannot be converted gives false.
    return !number || !CanBeSeen(element, false) || !layers.Passes(element, number) ||
           AddPicture(element, {});
  }

  bool AddPicture(const VekI3DGeoVisu_var& element, const VekMathTransformation& placement) {
    VekRep* rep = element ? element->GetRep() : nullptr;
    // Without a representation there is nothing to draw, which is no failure.
    if (!rep) return true;
    HRESULT answer = S_OK;
    std::vector<PlacedPolyBody> found = GetPolyBodiesFromRep(rep, &answer);
    if (FAILED(answer)) return false;
    // The placement within the representation applies first, then that of the dittos around it.
    // The order of the product matters as soon as one of them rotates.
    for (PlacedPolyBody& one : found) bodies.push_back({one.body, placement * one.placement});
    return true;
  }

  // A detail that contains itself ends where it begins again.
  void AddDitto(MorvaModel* model, int ditto, const VekMathTransformation& parent) {
    int set = 0;
    const auto own = ReadPlacement(ditto);
    // All tests come before the detail is put on the way, so an early return needs no pop. If
    // detail A holds a ditto of B and B one of A, the way is A, B and the second A is refused. Two
    // dittos of A side by side are both drawn, because the first has left the way again.
    if (!model || !own || lecdpa(ditto, set) != 0 || std::ranges::count(way_, set) ||
        !CanBeSeen(MorvaBindInterface(model, ditto, VekBaseUnknown::ClassName()), true))
      return;
    way_.push_back(set);
    // Placements multiply from the outside in: a ditto within a ditto gets outer * inner, and its
    // elements get the whole product.
    const VekMathTransformation placement = parent * *own;
    const int number = model->GetMnum();
    for (; set; set = gisset(number, set)) {
      if (lectyp(set) != kSet) continue;
      // Zero asks for the first element of the set, and a returned zero ends it. Elements in a
      // detail are taken by kind alone; visibility is asked of the dittos that lead to them.
      for (int element = gisels(number, set, 0); element; element = gisels(number, set, element)) {
        if (lectyp(element) == kDittoType) {
          AddDitto(model, element, placement);
          continue;
        }
        VekBaseUnknown* object = MorvaBindInterface(model, element, VekBaseUnknown::ClassName());
        if (IsOneOf(object, kDisplayed)) AddPicture(VekI3DGeoVisu_var(object), placement);
      }
    }
    way_.pop_back();
  }

  std::vector<int> way_;  // the details that lead to the present one, by their first sets
};

}  // namespace

// Answers for the model as a whole. Exact and hybrid results list the solids anew at each call,
// while the light result keeps its bag of representations for as long as this object lives.
class VekMasterGenRequestImpl : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekMasterGenRequestImpl, VekDftGenRequestAdpt)
 public:
  ~VekMasterGenRequestImpl() override {
    if (!picture_) return;
    // Emptied first, so that Destroy finds no child in the bag and the representation of the model
    // survives it.
    picture_->Empty();
    picture_->Destroy();
  }

  HRESULT GetResults(VekDftGenContext*, VekDftGenResult** results, int* count) override {
    if (!results || !count) return E_INVALIDARG;
    const VekIContainer_var model = GetImpl();
    if (!model) return E_UNEXPECTED;
    const std::vector<VekBody_var> solids = ListSolids(model);
    // A model without solids is a failure here, and the outputs stay as they were. Otherwise the
    // new array passes to the caller.
    if (solids.empty()) return E_FAIL;
    *count = static_cast<int>(solids.size());
    *results = new VekDftGenResult[solids.size()];
    for (std::size_t i = 0; i < solids.size(); ++i) (*results)[i].SetBody(solids[i]);
    return S_OK;
  }

  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override {
    if (!context || !results || !count) return E_INVALIDARG;
    const VekI3DGeoVisu_var model = GetImpl();
    // The bag is built at the first call that finds a representation and used again afterwards.
    // While the model has none, each call asks it anew.
    VekRep* rep = picture_ || !model ? nullptr : model->GetRep();
    if (rep) {
      picture_ = new Vek3DBagRep;
      picture_->AddChild(*rep);
    }
    if (!picture_) return E_FAIL;
    const std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
    *count = 1;
    *results = new VekDftGenLightResult[1];
    (*results)->SetRep(picture_);
    (*results)->SetTransfo(placement.get());
    return S_OK;
  }

  // The displayed elements first, then the solids.
  HRESULT GetPublicHybridResults(const Context&, const Info&, const Factory& factory,
                                 VekListValVekIDftGenHybridResult_var& results) override {
    if (!factory) return E_INVALIDARG;
    const VekIContainer_var model = GetImpl();
    if (!model) return E_UNEXPECTED;
    const std::vector<VekBody_var> solids = ListSolids(model);
    DisplayedElements displayed;
    const VekINavigateModel_var elements = GetImpl();
    const bool isComplete = elements && displayed.AddBelow(elements);
    // Displayed elements count only when all could be converted. With 3 solids and one failed
    // picture the caller gets the 3 solids alone; without solids the same picture makes the call
    // fail. An empty model that converts completely gives S_OK and no results.
    if (solids.empty() && !isComplete) return E_FAIL;
    if (isComplete)
      for (const PlacedPolyBody& one : displayed.bodies) {
        VekIDftGenHybridResult_var result;
        // A result that the factory cannot create is left out, and the others still follow.
        if (!one.body || FAILED(factory->CreateGenHybridResult(result))) continue;
        result->SetPolyhedralBody(one.body);
        result->SetRelativeTransformation(&one.placement);
        results.Append(result);
      }
    for (const VekBody_var& solid : solids) {
      VekIDftGenHybridResult_var result;
      if (FAILED(factory->CreateGenHybridResult(result))) continue;
      result->SetExactBody(solid);
      results.Append(result);
    }
    return S_OK;
  }

 private:
  Vek3DBagRep* picture_ = nullptr;  // holds that of the model, which stays the model's
};
VEK_EXTENSION(VekMasterGenRequestImpl, VekDataExtension, "Vek_1000_1")
VEK_ANSWERS(VekMasterGenRequestImpl, VekIDftGenRequest)
VEK_ANSWERS(VekMasterGenRequestImpl, VekIDftPublicGenRequest)
