#include "platform/runtime/events.h"

#include <gtest/gtest.h>

#include "platform/runtime/object_services.h"

namespace {

// Notes what it receives, and does something then.
class Receiver : public VekEventSubscriber {
 public:
  void OnEventCalled(const VekUnicodeString& event, void*, VekNotification*, void* data, int) {
    log->push_back(event.ToStdString() + (data ? " " + *static_cast<std::string*>(data) : ""));
    if (then) then();
  }
  std::vector<std::string>* log = nullptr;
  std::function<void()> then;
};

struct Events : testing::Test {
  VekHandle<Receiver> MakeReceiver() {
    VekHandle<Receiver> receiver = new Receiver;
    receiver->log = &log;
    return receiver;
  }
  void Send(const char* event) {
    VekNotification notification;
    VekSendEvent(publisher, event, &notification);
  }
  VekBaseUnknown_var publisher = new VekEventSubscriber;
  std::vector<std::string> log;
};

using Log = std::vector<std::string>;

}  // namespace

TEST_F(Events, ArriveInTheOrderOfRegistration) {
  std::string first = "first", second = "second";
  auto a = MakeReceiver(), b = MakeReceiver();
  int id = AddCallback(a, publisher, "change", &Receiver::OnEventCalled, &first);
  VekEventSubscriber::AddCallback(b, publisher, "change", &Receiver::OnEventCalled, &second);
  AddCallback(b, publisher, "other", &Receiver::OnEventCalled);
  EXPECT_NE(id, 0);
  Send("change");
  EXPECT_EQ(log, (Log{"change first", "change second"}));
  EXPECT_EQ(RemoveCallback(a, publisher, id), S_OK);
  EXPECT_EQ(RemoveCallback(a, publisher, id), E_FAIL);
  log.clear();
  Send("change");
  EXPECT_EQ(log, (Log{"change second"}));
  EXPECT_EQ(AddCallback(a, nullptr, "change", &Receiver::OnEventCalled), 0);
}

TEST_F(Events, SubscribersMayLeaveAndComeWhileOthersAreCalled) {
  auto a = MakeReceiver(), b = MakeReceiver(), c = MakeReceiver();
  int own = AddCallback(a, publisher, "change", &Receiver::OnEventCalled);
  AddCallback(b, publisher, "change", &Receiver::OnEventCalled);
  a->then = [&] {
    RemoveCallback(a, publisher, own);
    b = nullptr;  // dies before its turn
    AddCallback(c, publisher, "change", &Receiver::OnEventCalled);
  };
  Send("change");
  EXPECT_EQ(log, (Log{"change"}));
  Send("change");
  EXPECT_EQ(log, (Log{"change", "change"})) << "now the new one";
}

TEST_F(Events, ObserversAreHeldWeakly) {
  struct Call : VekDbiInvokeOperation {
    HRESULT Invoke(VekBaseUnknown* client) override {
      calls.push_back(client);
      return first ? first->RemoveListener(leaver) : S_OK;
    }
    std::vector<VekBaseUnknown*> calls;
    VekDbiObservable* first = nullptr;
    VekBaseUnknown* leaver = nullptr;
  } call;
  VekDbiObservable_var observable = new VekDbiObservable("test");
  VekBaseUnknown_var a = MakeReceiver(), b = MakeReceiver(), c = MakeReceiver();
  EXPECT_FALSE(observable->HasListeners());
  EXPECT_EQ(observable->AddListener(a), S_OK);
  EXPECT_EQ(observable->AddListener(a), S_FALSE);
  observable->AddListener(b);
  observable->AddListener(c);
  call.first = observable;
  call.leaver = b;
  observable->InvokeClients(&call, 0);
  EXPECT_EQ(call.calls, (std::vector<VekBaseUnknown*>{a, c}));
  EXPECT_EQ(observable->RemoveListener(b), E_FAIL);
  a = c = nullptr;
  EXPECT_FALSE(observable->HasListeners());
}

TEST_F(Events, TheSessionSendsAnEventToThoseWhoWaitForItsClass) {
  int switches = 0, afterwards = 0;
  VekSession* session = VekSession::GetCurrent();
  auto count = [](const VekUnicodeString&, void*, VekNotification* event, void* data, int) {
    auto* operations = &static_cast<VekOmbSwitchEvent*>(event)->GetSwitchOperations();
    *static_cast<int*>(data) += operations->Size();
  };
  int all = session->AddCallback("VekOmbSwitchEvent", count, &switches);
  int after = session->AddCallback("VekOmbAfterSwitchEvent", count, &afterwards);
  VekOmbSwitchOperation operation(publisher, "", "Authoring_Mode");
  VekOmbSwitchEvent before({&operation});
  VekOmbAfterSwitchEvent done({&operation});
  session->Send(before);
  session->Send(done);
  session->RemoveCallback(after);
  session->Send(done);
  session->RemoveCallback(all);
  EXPECT_EQ(switches, 3);
  EXPECT_EQ(afterwards, 1);
  VekUnicodeString mode;
  EXPECT_TRUE(FAILED(operation.GetInitialLoadingMode(mode)));
}

TEST_F(Events, ATransactionListsEachObjectOnce) {
  VekBaseUnknown_var other = MakeReceiver();
  VekTransSynthesis changes;
  changes.Add(publisher, VekSpecState::Created);
  changes.Add(other, VekSpecState::Modified);
  changes.Add(publisher, VekSpecState::Deleted);
  VekTransSynthIterator iterator(&changes);
  EXPECT_EQ(iterator.Next()->GetFlags(), 0x28000000u);
  EXPECT_EQ(iterator.Next()->GetOwner(), other);
  EXPECT_EQ(iterator.Next(), nullptr);
}

TEST_F(Events, CopiesAreFoundFromTheirSourcesAndBack) {
  VekBaseUnknown_var source = MakeReceiver(), copy = MakeReceiver(), left = MakeReceiver();
  VekBaseUnknown_Associations copies;
  copies.SetAssociation(source, copy);
  copies.SetAssociation(left, nullptr);
  EXPECT_EQ(copies.GetAssociated(source), copy);
  EXPECT_EQ(copies.WasAssociatedTo(copy), source);
  EXPECT_EQ(copies.GetAssociated(left), nullptr);
  EXPECT_TRUE(copies.IsAssociated(left));
  EXPECT_FALSE(copies.IsAssociated(copy));
  copies.SetAssociation(source, left);
  EXPECT_EQ(copies.WasAssociatedTo(copy), nullptr);
  EXPECT_EQ(copies.GetIsAssociatedTo().Size(), 1);
  EXPECT_EQ(VekFormat::Find("VekPrtCont")->GetName(), "VekPrtCont");
  EXPECT_EQ(VekFormat::Find("Text"), nullptr);
}
