// Events: callbacks of publishers, observers, the session, and the changes of a transaction.
//
// Events are delivered inside the dispatch, in the order of registration. Callbacks fall away with their
// subscriber or publisher.
#pragma once

#include <functional>
#include <type_traits>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// ---- Notifications and callbacks ----

// Base of notifications. They are told apart by IsA and IsAKindOf, and may live on the stack: receivers make
// no handle on one, and clone it to keep it.
class VekNotification : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekNotification)
 public:
  virtual VekNotification* Clone() const { return new VekNotification(*this); }
};
VEK_HANDLES(VekNotification);

// Event name, publisher, notification, data as registered, callback id.
using VekSubscriberMethod = std::function<void(const VekUnicodeString&, void*, VekNotification*, void*, int)>;

// Answers the callback's id, never 0 unless subscriber or publisher is null.
int AddCallback(VekBaseUnknown* subscriber, VekBaseUnknown* publisher, const VekUnicodeString& eventName,
                VekSubscriberMethod method, void* data = nullptr);
template <class Subscriber, class Class>
int AddCallback(Subscriber* subscriber, VekBaseUnknown* publisher, const VekUnicodeString& eventName,
                void (Class::*method)(const VekUnicodeString&, void*, VekNotification*, void*, int),
                void* data = nullptr) {
  return AddCallback(
      static_cast<VekBaseUnknown*>(subscriber), publisher, eventName,
      VekSubscriberMethod([subscriber, method](const VekUnicodeString& name, void* from,
                                               VekNotification* notification, void* data, int id) {
        (subscriber->*method)(name, from, notification, data, id);
      }),
      data);
}
template <class Subscriber, class Method>
int AddCallback(const VekHandle<Subscriber>& subscriber, VekBaseUnknown* publisher,
                const VekUnicodeString& eventName, Method method, void* data = nullptr) {
  return AddCallback(subscriber.Get(), publisher, eventName, method, data);
}
// E_FAIL when there is no such callback.
HRESULT RemoveCallback(VekBaseUnknown* subscriber, VekBaseUnknown* publisher, int id);
// For publishers: calls whoever subscribed to the event. What subscribes or leaves meanwhile is respected: a
// callback that is gone is not called, and a new one waits for the next event.
void VekSendEvent(VekBaseUnknown* publisher, const VekUnicodeString& eventName,
                  VekNotification* notification);

// Base of subscribers: what they subscribed to ends with them.
class VekEventSubscriber : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekEventSubscriber)
 public:
  template <class... Arguments>
  static int AddCallback(Arguments&&... arguments) {
    return ::AddCallback(std::forward<Arguments>(arguments)...);
  }
  static HRESULT RemoveCallback(VekBaseUnknown* subscriber, VekBaseUnknown* publisher, int id) {
    return ::RemoveCallback(subscriber, publisher, id);
  }
};
VEK_HANDLES(VekEventSubscriber);

// Answered by features that publish events.
class VekInterfaceEvents : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekInterfaceEvents)
};
VEK_HANDLES(VekInterfaceEvents);

// ---- Observers ----

// One notification to the clients of an observable, made on the stack: clients make no handle on it.
class VekDbiInvokeOperation : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDbiInvokeOperation)
 public:
  explicit VekDbiInvokeOperation(VekBaseUnknown* sender = nullptr) : sender_(sender) {}
  VekBaseUnknown* GetSender() const { return sender_; }
  virtual HRESULT Invoke(VekBaseUnknown* client) { return S_OK; }

 private:
  VekBaseUnknown_var sender_;
};

// Clients to notify, in the order in which they came. It holds them weakly: dead ones drop out.
class VekDbiObservable : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDbiObservable)
 public:
  explicit VekDbiObservable(const char* name = nullptr) {}
  // S_FALSE for a client that is there already.
  virtual HRESULT AddListener(VekBaseUnknown* client);
  // E_FAIL for an unknown client.
  virtual HRESULT RemoveListener(VekBaseUnknown* client);
  // A client may leave, and new ones may come, while others are called; new ones wait for the next call.
  virtual HRESULT InvokeClients(VekDbiInvokeOperation* operation, int = 0);
  virtual bool HasListeners();

 private:
  std::vector<VekBaseUnknown_WR> clients_;
};
VEK_HANDLES(VekDbiObservable);

// ---- The session ----

class VekSession {
 public:
  // Lives until the process ends.
  static VekSession* GetCurrent();
  // Called for events of this class and of the classes derived from it.
  int AddCallback(const char* eventClassName, VekSubscriberMethod function, void* data = nullptr);
  void RemoveCallback(int id);
  void Send(VekNotification& event);

 private:
  struct Callback {
    int id;
    std::string eventClass;
    VekSubscriberMethod function;
    void* data;
  };
  std::vector<Callback> callbacks_;
  int lastId_ = 0;
};

// A representation that changed, or is to change, its loading mode ("Authoring_Mode",
// "AuthoringFullEdit_Mode", "PartEdit_Mode", "PartBRep_Mode" for those in which it can be edited).
class VekOmbSwitchOperation {
 public:
  VekOmbSwitchOperation(VekBaseUnknown* component, const VekUnicodeString& initialMode,
                        const VekUnicodeString& targetMode)
      : component_(component), initialMode_(initialMode), targetMode_(targetMode) {}
  VekBaseUnknown* GetComponent() const { return component_; }
  // E_FAIL when the mode is not known.
  HRESULT GetTargetLoadingMode(VekUnicodeString& name) const { return Give(targetMode_, name); }
  HRESULT GetInitialLoadingMode(VekUnicodeString& name) const { return Give(initialMode_, name); }

 private:
  static HRESULT Give(const VekUnicodeString& mode, VekUnicodeString& name) {
    if (mode.IsEmpty()) return E_FAIL;
    name = mode;
    return S_OK;
  }
  VekBaseUnknown_var component_;
  VekUnicodeString initialMode_, targetMode_;
};
using VekListPtrVekOmbSwitchOperation = VekListPtr<VekOmbSwitchOperation>;

// Sent by the session when representations change their loading mode.
class VekOmbSwitchEvent : public VekNotification {
  VEK_COMPONENT(VekOmbSwitchEvent, VekNotification)
 public:
  explicit VekOmbSwitchEvent(const VekListPtrVekOmbSwitchOperation& operations) : operations_(operations) {}
  VekNotification* Clone() const override { return new VekOmbSwitchEvent(*this); }
  // Live as long as the event is sent.
  const VekListPtrVekOmbSwitchOperation& GetSwitchOperations() const { return operations_; }

 private:
  VekListPtrVekOmbSwitchOperation operations_;
};

// The same, once they have changed.
class VekOmbAfterSwitchEvent : public VekOmbSwitchEvent {
  VEK_COMPONENT(VekOmbAfterSwitchEvent, VekOmbSwitchEvent)
 public:
  using VekOmbSwitchEvent::VekOmbSwitchEvent;
  VekNotification* Clone() const override { return new VekOmbAfterSwitchEvent(*this); }
};

// ---- Transactions ----

// What a transaction did to one object.
class VekSpecState {
 public:
  enum Flag : unsigned { Deleted = 0x8000000, Modified = 0x10000000, Created = 0x20000000 };
  VekSpecState(VekBaseUnknown* owner, unsigned flags) : owner_(owner), flags_(flags) {}
  VekBaseUnknown* GetOwner() const { return owner_; }
  unsigned GetFlags() const { return flags_; }
  void AddFlags(unsigned flags) { flags_ |= flags; }

 private:
  VekBaseUnknown_var owner_;
  unsigned flags_;
};

// The changed objects of a transaction, in the order of their first change.
class VekTransSynthesis {
 public:
  // Joins the flags when the object is there already.
  void Add(VekBaseUnknown* owner, unsigned flags);

 private:
  friend class VekTransSynthIterator;
  std::vector<VekSpecState> states_;
};

class VekTransSynthIterator {
 public:
  explicit VekTransSynthIterator(VekTransSynthesis* synthesis) : synthesis_(synthesis) {}
  // Null at the end. Valid until the synthesis changes.
  VekSpecState* Next() {
    return synthesis_ && next_ < synthesis_->states_.size() ? &synthesis_->states_[next_++] : nullptr;
  }

 private:
  VekTransSynthesis* synthesis_;
  std::size_t next_ = 0;
};
