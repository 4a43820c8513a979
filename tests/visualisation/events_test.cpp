/*
 * Checks how notifications travel between connected objects, how their types are told apart and
 * how a path of objects is walked. Make gives an object a callback that writes its name and the
 * notification's type to a shared log, and Send clears that log, dispatches and returns it, so the
 * tests compare both receivers and order as one string.
 */
#include "platform/visualisation/events.h"

#include <gtest/gtest.h>

class NodeEvents : public VekExtIModelEvents {
  VEK_COMPONENT(NodeEvents, VekExtIModelEvents)
};
VEK_EXTENSION(NodeEvents, VekDataExtension, "TestNode")
VEK_ANSWERS(NodeEvents, VekIModelEvents)

class Events : public testing::Test {
 protected:
  VekIModelEvents_var Make(const char* name) {
    VekBaseUnknown_var object = new VekObject("TestNode");
    VekIModelEvents_var events = object;
    VekNotificationDispatcher* dispatcher = events->GetDispatcher();
    AddCallback(listener_, dispatcher, dispatcher->GetConnexion(),
                [=, this](const VekUnicodeString&, void*, VekNotification* notification, void*, int) {
                  heard_ += std::string(name) + ":" + notification->IsA() + " ";
                  // The reaction is taken out before it runs, so the notifications it sends itself
                  // do not start it again.
                  if (reaction_) std::exchange(reaction_, nullptr)();
                });
    return events;
  }
  std::string Send(const VekIModelEvents_var& events) {
    VekModify notification(events);
    heard_.clear();
    events->Dispatch(notification);
    return heard_;
  }

  VekBaseUnknown_var listener_ = new VekObject("TestNode");
  std::string heard_;
  std::function<void()> reaction_;
};

TEST_F(Events, RiseFromChildToParents) {
  VekIModelEvents_var item = Make("item"), view = Make("view"), sheet = Make("sheet");
  view->ConnectTo(item);
  // Connecting twice must neither double the callback nor need a second DeconnectFrom.
  view->ConnectTo(item);
  sheet->ConnectTo(view);
  EXPECT_EQ(Send(item), "item:VekModify view:VekModify sheet:VekModify ");
  EXPECT_EQ(Send(view), "view:VekModify sheet:VekModify ");
  view->DeconnectFrom(item);
  EXPECT_EQ(Send(item), "item:VekModify ");
  // A connection does not keep the parent alive: once its last handle is gone, it is no longer
  // told.
  sheet = nullptr;
  EXPECT_EQ(Send(view), "view:VekModify ");
}

TEST_F(Events, RingsAndReactionsEnd) {
  VekIModelEvents_var a = Make("a"), b = Make("b");
  a->ConnectTo(b);
  b->ConnectTo(a);
  EXPECT_EQ(Send(a), "a:VekModify b:VekModify ");
  // A callback may send again through the same objects.
  reaction_ = [&] { VekDibVisuEventsToolbox::DispatchModifyPositionMatrix(b, 1); };
  EXPECT_EQ(Send(a), "a:VekModify b:VekModifyPositionMatrix a:VekModifyPositionMatrix b:VekModify ");
}

TEST(Notifications, AreToldApart) {
  VekBaseUnknown_var object = new VekObject("TestNode");
  VekModifyShowAttribut show(object);
  EXPECT_TRUE(show.IsAKindOf("VekModify"));
  EXPECT_FALSE(show.IsAKindOf("VekModifyAttribut"));
  // The original is a temporary, so the copy must stand by itself and keep both type and kind.
  VekHandle<VekNotification> copy = VekModifyPositionMatrix(object, 1).Clone();
  EXPECT_STREQ(copy->IsA(), "VekModifyPositionMatrix");
  EXPECT_EQ(dynamic_cast<VekModifyPositionMatrix&>(*copy).GetKind(), 1);
}

TEST(Paths, AreWalkedFromBothEnds) {
  VekBaseUnknown_var top = new VekObject("TestTop"), leaf = new VekObject("TestNode");
  VekPathElement path(top);
  path.AddChildElement(leaf);
  // A null element is left out and does not count.
  path.AddChildElement(nullptr);
  EXPECT_EQ(path.GetSize(), 2);
  EXPECT_EQ(path.InitToLeafElement(), leaf.Get());
  EXPECT_EQ(path.NextFatherElement(), top.Get());
  EXPECT_EQ(path.NextFatherElement(), nullptr);
  // Walking past the top leaves the position just before it, so the next child is the top again.
  EXPECT_EQ(path.NextChildElement(), top.Get());
  VekIModelEvents_var events;
  // TestTop has no events extension here, so the search must pass it and end at the leaf.
  EXPECT_EQ(path.FindElement(VekIModelEvents::ClassId(), reinterpret_cast<void**>(events.Receive())), S_OK);
  EXPECT_TRUE(events == leaf);
  EXPECT_EQ(VekPathElement().InitToTopElement(), nullptr);
}
