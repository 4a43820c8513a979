/*
 * Delivers events in three ways: through a process-wide table of callbacks by publisher, through
 * the client list of an observable, and through the session's callbacks by event class. A receiver
 * may add or remove registrations while it runs, so each sender walks a snapshot and checks before
 * a call that the registration still stands. The table and the observable hold objects weakly and
 * drop dead entries along the way; the session tracks no lifetimes. Nothing here locks.
 * VekTransSynthesis stands apart and gathers the changes of a transaction.
 */
#include "platform/runtime/events.h"

#include <algorithm>
#include <unordered_map>

VEK_EXTENSION(VekNotification, VekStandalone)
VEK_EXTENSION(VekEventSubscriber, VekStandalone)
VEK_EXTENSION(VekDbiInvokeOperation, VekStandalone)
VEK_EXTENSION(VekDbiObservable, VekStandalone)
VEK_EXTENSION(VekOmbSwitchEvent, VekStandalone)
VEK_EXTENSION(VekOmbAfterSwitchEvent, VekStandalone)

// ---- Callbacks ----

namespace {

// One subscription in the table. Its handles are weak, so it keeps neither side alive; data goes
// back to the method as it came and is not freed here.
struct Callback {
  int id;
  VekUnicodeString eventName;
  VekBaseUnknown_WR publisher, subscriber;
  VekSubscriberMethod method;
  void* data;

  bool IsAlive() const { return publisher.Get() && subscriber.Get(); }
};

struct Callbacks {
  std::unordered_map<VekBaseUnknown*, std::vector<Callback>> byPublisher;
  // One counter for all publishers. New callbacks go to the end of their list and erasing keeps
  // the order, so ids ascend within each list, which the binary search in VekSendEvent needs.
  int lastId = 0;
};

Callbacks& TheCallbacks() {
  // Not destroyed at exit, so destructors of other static objects can still reach the table.
  static Callbacks& callbacks = *new Callbacks;
  return callbacks;
}

}  // namespace

int AddCallback(VekBaseUnknown* subscriber, VekBaseUnknown* publisher, const VekUnicodeString& eventName,
                VekSubscriberMethod method, void* data) {
  if (!subscriber || !publisher) return 0;
  // Dead callbacks are swept only when the next push_back would have to grow the vector: with 8
  // slots full and 5 of them dead, 3 stay and no memory is allocated.
  std::vector<Callback>& list = TheCallbacks().byPublisher[publisher->GetImpl(0)];
  // Now and then: some publishers have thousands of subscribers.
  if (list.size() == list.capacity())
    std::erase_if(list, [](const Callback& callback) { return !callback.IsAlive(); });
  int id = ++TheCallbacks().lastId;
  list.push_back(
      {id, eventName, VekBaseUnknown_WR(publisher), VekBaseUnknown_WR(subscriber), std::move(method), data});
  return id;
}

// The id alone finds the callback, as ids are unique across publishers; the subscriber is not
// looked at.
HRESULT RemoveCallback(VekBaseUnknown*, VekBaseUnknown* publisher, int id) {
  if (!publisher) return E_INVALIDARG;
  auto& byPublisher = TheCallbacks().byPublisher;
  auto entry = byPublisher.find(publisher->GetImpl(0));
  if (entry == byPublisher.end()) return E_FAIL;
  auto removed = std::erase_if(entry->second, [&](const Callback& callback) { return callback.id == id; });
  if (entry->second.empty()) byPublisher.erase(entry);
  return removed ? S_OK : E_FAIL;
}

void VekSendEvent(VekBaseUnknown* publisher, const VekUnicodeString& eventName,
                  VekNotification* notification) {
  if (!publisher) return;
  VekBaseUnknown* object = publisher->GetImpl(0);
  auto& byPublisher = TheCallbacks().byPublisher;
  // Searches anew for each id: an earlier callback may have grown the vector or erased the map
  // entry, so no pointer or iterator may be kept across a call.
  auto find = [&](int id) -> const Callback* {
    auto entry = byPublisher.find(object);
    if (entry == byPublisher.end()) return nullptr;
    // With ids 3, 5 and 8, when callback 3 removes 5, the search for 5 lands on 8; the comparison
    // of ids then rejects it.
    const auto found = std::ranges::lower_bound(entry->second, id, {}, &Callback::id);
    // Where a dead publisher stood, another one can stand now.
    return found != entry->second.end() && found->id == id && found->IsAlive() ? &*found : nullptr;
  };

  std::vector<int> ids;
  auto entry = byPublisher.find(object);
  if (entry == byPublisher.end()) return;
  for (const Callback& callback : entry->second)
    if (callback.eventName == eventName) ids.push_back(callback.id);
  for (int id : ids) {
    const Callback* callback = find(id);
    if (!callback) continue;
    // Copies: the callback may remove itself, and its subscriber may let go of the last reference.
    VekBaseUnknown_var subscriber = callback->subscriber.Get();
    VekSubscriberMethod method = callback->method;
    method(eventName, publisher, notification, callback->data, id);
  }
}

// ---- Observers ----

static auto FindClient(std::vector<VekBaseUnknown_WR>& clients, VekBaseUnknown* client) {
  // Once the dead are gone, a null client matches nothing, so RemoveListener answers E_FAIL for
  // it.
  std::erase_if(clients, [](const VekBaseUnknown_WR& known) { return !known.Get(); });
  return std::find_if(clients.begin(), clients.end(),
                      [&](const VekBaseUnknown_WR& known) { return known.Get() == client; });
}

HRESULT VekDbiObservable::AddListener(VekBaseUnknown* client) {
  if (!client) return E_INVALIDARG;
  if (FindClient(clients_, client) != clients_.end()) return S_FALSE;
  clients_.emplace_back(client);
  return S_OK;
}

HRESULT VekDbiObservable::RemoveListener(VekBaseUnknown* client) {
  auto known = FindClient(clients_, client);
  if (known == clients_.end()) return E_FAIL;
  clients_.erase(known);
  return S_OK;
}

HRESULT VekDbiObservable::InvokeClients(VekDbiInvokeOperation* operation, int) {
  if (!operation) return E_INVALIDARG;
  // Keeps the observable alive if a client lets go of the last other reference to it.
  VekBaseUnknown_var self = this;
  const std::vector<VekBaseUnknown_WR> all = clients_;
  for (std::size_t i = 0; i < all.size(); ++i) {
    // Holds the client during its call. With A, B, C, when A leaves in its own call, B moves to
    // index 0 while i is 1: the quick look fails and the search finds B.
    const VekBaseUnknown_var client = all[i].Get();
    // It stands where it stood, unless another one left.
    const bool isThere = i < clients_.size() && clients_[i].Get() == client;
    if (client && (isThere || FindClient(clients_, client) != clients_.end())) operation->Invoke(client);
  }
  return S_OK;
}

bool VekDbiObservable::HasListeners() {
  return std::any_of(clients_.begin(), clients_.end(),
                     [](const VekBaseUnknown_WR& known) { return known.Get() != nullptr; });
}

// ---- The session ----

VekSession* VekSession::GetCurrent() {
  static VekSession& session = *new VekSession;
  return &session;
}

int VekSession::AddCallback(const char* eventClassName, VekSubscriberMethod function, void* data) {
  callbacks_.push_back({++lastId_, eventClassName, std::move(function), data});
  return lastId_;
}

void VekSession::RemoveCallback(int id) {
  std::erase_if(callbacks_, [&](const Callback& callback) { return callback.id == id; });
}

void VekSession::Send(VekNotification& event) {
  // The copy also keeps a function alive that removes itself while it runs.
  for (const Callback& callback : std::vector(callbacks_)) {
    bool stillThere = std::any_of(callbacks_.begin(), callbacks_.end(),
                                  [&](const Callback& other) { return other.id == callback.id; });
    if (stillThere && event.IsAKindOf(callback.eventClass.c_str()))
      callback.function(event.IsA(), this, &event, callback.data, callback.id);
  }
}

// ---- Transactions ----

void VekTransSynthesis::Add(VekBaseUnknown* owner, unsigned flags) {
  // Flags only accumulate: an object created and later deleted carries 0x28000000, and keeps the
  // place of its first change.
  for (VekSpecState& state : states_)
    if (vek::SameObject(state.GetOwner(), owner)) return state.AddFlags(flags);
  states_.emplace_back(owner, flags);
}
