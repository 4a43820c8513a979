// What a view remembers of one symbol that a 3D source published: which 2D object it is, what it stands for,
// and how long it lives.
#include <utility>
#include <vector>

#include "platform/drafting/elements.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/runtime/events.h"
#include "platform/visualisation/events.h"

class VekEDftGenSRMappingElement : public VekSpecObjectExt,
                                   public VekIDrwSubscriber,
                                   public VekIDftGenSRMappingElement,
                                   public VekIDftGenSymbolicRepresentation,
                                   public VekIDrwUndoRedo {
  VEK_COMPONENT(VekEDftGenSRMappingElement, VekSpecObjectExt)
 public:
  using Text = VekUnicodeString;
  using Texts = VekListValVekUnicodeString;
  ~VekEDftGenSRMappingElement() override { StopListening(); }
  void remove(int mode = 0) override;

  HRESULT InitTemporary(VekBaseUnknown* object2D, VekIDftLinkableObject* link, const Text& name,
                        const Text& tag) override;
  HRESULT InitPermanent(VekBaseUnknown* object2D, VekIDftLinkableObject* link, const Text& name,
                        const Text& tag, const Texts& eventsToListen, const Texts& eventsJournal) override {
    return InitLasting(VekDftGenSRType::kPermanent, object2D, link, name, tag, eventsToListen, eventsJournal);
  }
  HRESULT InitTemporarySavable(VekBaseUnknown* object2D, VekIDftLinkableObject* link, const Text& name,
                               const Text& tag, const Texts& eventsToListen,
                               const Texts& eventsJournal) override {
    return InitLasting(VekDftGenSRType::kSavable, object2D, link, name, tag, eventsToListen, eventsJournal);
  }

  HRESULT Check3DFeature() override;
  HRESULT Get3DFeature(VekIDftLinkableObject** feature) override;
  HRESULT Get3DObject(VekBaseUnknown** object) override;
  HRESULT GetImpacts(VekListValVekBaseUnknown_var& objects2D) override;
  HRESULT GetFirstImpact(VekBaseUnknown** object2D) override;

  HRESULT GetSRType(int* type) override;
  HRESULT GetPendingMark(unsigned* mark) override;
  HRESULT SetPendingMark(unsigned mark) override;
  HRESULT GetApplicationName(Text& name) override { return GetText("ApplicationName", name); }
  HRESULT GetApplicationTag(Text& tag) override { return GetText("ApplicationTag", tag); }

  HRESULT DoConnection() override;
  HRESULT RemoveConnection() override { return StopListening() ? S_OK : E_FAIL; }
  int IsConnected() override { return 1; }
  void AfterUndoRedo() override;
  void OnEventCalled(const Text& event, void* publisher, VekNotification* notification, void* data,
                     int id) override;
  HRESULT GetEventsToListen(Texts& events) override { return GetTexts("EventsToListen", events); }
  HRESULT GetEventsJournal(Texts& events) override { return GetTexts("EventsJournal", events); }
  HRESULT AddToEventsJournal(const Text& event) override;
  HRESULT ClearEventsJournal() override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  void AddAttributes();
  void Init(int type, VekBaseUnknown* object2D, VekIDftLinkableObject* link, const Text& name,
            const Text& tag);
  HRESULT InitLasting(int type, VekBaseUnknown* object2D, VekIDftLinkableObject* link, const Text& name,
                      const Text& tag, const Texts& eventsToListen, const Texts& eventsJournal);
  HRESULT FindFeature(VekIDftLinkableObject** feature, int* status);
  HRESULT GetText(const char* attribute, Text& text);
  HRESULT GetTexts(const char* attribute, Texts& texts);
  void SetTexts(const char* attribute, const Texts& texts);
  bool StopListening();

  std::vector<std::pair<VekNotificationDispatcher_var, int>> callbacks_;
  unsigned pendingMark_ = 0;
};
VEK_EXTENSION(VekEDftGenSRMappingElement, VekDataExtension, "DrwSRMappingElement")
VEK_ANSWERS(VekEDftGenSRMappingElement, VekIDrwSubscriber)
VEK_ANSWERS(VekEDftGenSRMappingElement, VekIDrwUndoRedo)
VEK_ANSWERS(VekEDftGenSRMappingElement, VekIDftGenSRMappingElement)
VEK_ANSWERS(VekEDftGenSRMappingElement, LifeCycleObject)
VEK_ANSWERS(VekEDftGenSRMappingElement, VekISpecObject)
VEK_ANSWERS(VekEDftGenSRMappingElement, VekIDftGenSymbolicRepresentation)

// Its listening would outlast it, or call what an undo may still bring back.
void VekEDftGenSRMappingElement::remove(int mode) {
  StopListening();
  VekSpecObjectExt::remove(mode);
}

// One that came back listens again.
void VekEDftGenSRMappingElement::AfterUndoRedo() {
  if (callbacks_.empty()) DoConnection();
}

// ---- What it is made of ----

// Older drawings have elements without them.
void VekEDftGenSRMappingElement::AddAttributes() {
  AddListAttribute("EventsToListen", VekStringAttribute);
  AddListAttribute("Impacts", VekFeatureAttribute);
  AddAttribute("ApplicationName", VekStringAttribute);
  AddAttribute("ApplicationTag", VekStringAttribute);
  AddListAttribute("EventsJournal", VekStringAttribute);
}

static constexpr const char* kTypeNames[] = {"DftGenSRTemporary", "DftGenSRTemporarySavable",
                                             "DftGenSRPermanent"};

void VekEDftGenSRMappingElement::Init(int type, VekBaseUnknown* object2D, VekIDftLinkableObject* link,
                                      const Text& name, const Text& tag) {
  AddAttributes();
  Fields().SetString("SRType", kTypeNames[type]);
  Fields().AddFeature("Impacts", object2D);
  if (VekISpecAttrKey_var key = GetAttrKey("3DFeature"); link && key)
    VekDfsLinksToolbox::SetExternalObject(link, this, key);
  if (!name.IsEmpty()) Fields().SetString("ApplicationName", name);
  Fields().SetString("ApplicationTag", tag);
}

HRESULT VekEDftGenSRMappingElement::InitTemporary(VekBaseUnknown* object2D, VekIDftLinkableObject* link,
                                                  const Text& name, const Text& tag) {
  if (!object2D) return E_INVALIDARG;
  Init(VekDftGenSRType::kTemporary, object2D, link, name, tag);
  return S_OK;
}

HRESULT VekEDftGenSRMappingElement::InitLasting(int type, VekBaseUnknown* object2D,
                                                VekIDftLinkableObject* link, const Text& name,
                                                const Text& tag, const Texts& eventsToListen,
                                                const Texts& eventsJournal) {
  if (!object2D || !link) return E_INVALIDARG;
  Init(type, object2D, link, name, tag);
  SetTexts("EventsToListen", eventsToListen);
  SetTexts("EventsJournal", eventsJournal);
  DoConnection();
  return S_OK;
}

// ---- What it stands for ----

HRESULT VekEDftGenSRMappingElement::FindFeature(VekIDftLinkableObject** feature, int* status) {
  constexpr int kAsItStands = 3;
  VekISpecAttrKey_var key = GetAttrKey("3DFeature");
  return VekDfsLinksToolbox::GetExternalObject(this, key, 0, kAsItStands, 0, status, feature);
}
HRESULT VekEDftGenSRMappingElement::Check3DFeature() {
  int status = VekDfsLinkStatus::kOther;
  VekIDftLinkableObject_var feature;
  const HRESULT found = FindFeature(feature.Receive(), &status);
  return status == VekDfsLinkStatus::kComponentMissing ? S_FALSE : found;
}
HRESULT VekEDftGenSRMappingElement::Get3DFeature(VekIDftLinkableObject** feature) {
  return FindFeature(feature, nullptr);
}
HRESULT VekEDftGenSRMappingElement::Get3DObject(VekBaseUnknown** object) {
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var feature;
  if (FAILED(Get3DFeature(feature.Receive())) || !feature) return E_FAIL;
  VekBaseUnknown_var linked = feature->GetLinkedObject(1);
  return linked ? linked.GiveTo(object) : E_FAIL;
}

HRESULT VekEDftGenSRMappingElement::GetImpacts(VekListValVekBaseUnknown_var& objects2D) {
  const VekListValVekISpecObject_var impacts = Fields().GetFeatures("Impacts");
  for (const VekISpecObject_var& object : impacts) objects2D.Append(object);
  return impacts.Size() ? S_OK : E_FAIL;
}
HRESULT VekEDftGenSRMappingElement::GetFirstImpact(VekBaseUnknown** object2D) {
  if (!object2D) return E_INVALIDARG;
  VekBaseUnknown_var first = Fields().GetFeature("Impacts", 1);
  return first ? first.GiveTo(object2D) : E_FAIL;
}

// ---- How long it lives ----

// Older elements don't say. What has a 3D feature lives as long as that.
HRESULT VekEDftGenSRMappingElement::GetSRType(int* type) {
  if (!type) return E_INVALIDARG;
  const Text name = Fields().GetString("SRType");
  for (int known = 0; known < 3; ++known)
    if (name == kTypeNames[known]) {
      *type = known;
      return S_OK;
    }
  *type = Fields().IsSet("3DFeature") ? VekDftGenSRType::kPermanent : VekDftGenSRType::kTemporary;
  return S_OK;
}

HRESULT VekEDftGenSRMappingElement::GetPendingMark(unsigned* mark) {
  int type = 0;
  if (!mark) return E_INVALIDARG;
  if (FAILED(GetSRType(&type)) || type != VekDftGenSRType::kSavable) return E_FAIL;
  *mark = pendingMark_;
  return S_OK;
}
HRESULT VekEDftGenSRMappingElement::SetPendingMark(unsigned mark) {
  int type = 0;
  if (FAILED(GetSRType(&type)) || type != VekDftGenSRType::kSavable) return E_FAIL;
  pendingMark_ = mark;
  return S_OK;
}

// ---- Texts ----

HRESULT VekEDftGenSRMappingElement::GetText(const char* attribute, Text& text) {
  const Text kept = Fields().GetString(attribute);
  if (kept.IsEmpty()) return E_FAIL;
  text = kept;
  return S_OK;
}
HRESULT VekEDftGenSRMappingElement::GetTexts(const char* attribute, Texts& texts) {
  VekISpecAttribute_var kept = GetAttribute(attribute);
  const int before = texts.Size();
  for (int i = 1; kept && i <= kept->GetListSize(); ++i)
    if (Text text = kept->GetString(i); !text.IsEmpty()) texts.Append(text);
  return texts.Size() > before ? S_OK : E_FAIL;
}
void VekEDftGenSRMappingElement::SetTexts(const char* attribute, const Texts& texts) {
  VekISpecAttribute_var kept = GetAttribute(attribute);
  for (int i = 1; i <= texts.Size(); ++i) kept->SetString(texts[i], i);
}

// ---- What happens to its 2D object ----

// Each call subscribes once more.
HRESULT VekEDftGenSRMappingElement::DoConnection() {
  Texts events;
  const VekISpecObject_var first = Fields().GetFeature("Impacts", 1);
  if (!first || FAILED(GetEventsToListen(events))) return E_FAIL;
  const VekNotificationDispatcher_var dispatcher = VekIModelEvents_var(first)->GetDispatcher();
  callbacks_.emplace_back(dispatcher, AddCallback(this, dispatcher, dispatcher->GetConnexion(),
                                                  &VekEDftGenSRMappingElement::OnEventCalled));
  return S_OK;
}

bool VekEDftGenSRMappingElement::StopListening() {
  const auto callbacks = std::exchange(callbacks_, {});
  for (const auto& [dispatcher, id] : callbacks) RemoveCallback(this, dispatcher, id);
  return !callbacks.empty();
}

void VekEDftGenSRMappingElement::OnEventCalled(const Text&, void*, VekNotification* notification, void*,
                                               int) {
  Texts events;
  if (notification && SUCCEEDED(GetEventsToListen(events)) && events.Locate(notification->IsA()))
    AddToEventsJournal(notification->IsA());
}

HRESULT VekEDftGenSRMappingElement::AddToEventsJournal(const Text& event) {
  if (VekISpecAttribute_var journal = GetAttribute("EventsJournal")) journal->SetString(event);
  return E_FAIL;  // clients are used to it
}
HRESULT VekEDftGenSRMappingElement::ClearEventsJournal() {
  Fields().Unset("EventsJournal");
  return E_FAIL;
}
