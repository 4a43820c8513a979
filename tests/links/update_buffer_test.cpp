// Client applications take part in the update of a view, each in its turn.
#include "links/update_buffer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/drafting/generation_context.h"

using testing::ElementsAre;

namespace {

// Shared by the applications, which are created by the platform and cannot be reached from the
// test. It has to be cleared before a run is checked.
std::vector<std::string> calls;

// Records the calls it gets under its name. The classes below differ mainly in which further
// interfaces they answer to, and that decides whether and when they are called.
class Application : public VekIDftGenViewUpdateTransactions {
 public:
  explicit Application(const char* name) : name_(name) {}
  HRESULT GetKey(VekUnicodeString& key) override {
    key = name_;
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override { return Note("begin "); }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    return Note("after ");
  }
  HRESULT EndUpdate(VekDftGenContext*) override { return Note("end "); }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    // Only the application named last claims an effect, so exactly one should be registered.
    affected = std::string(name_) == "last";
    return S_OK;
  }

 private:
  HRESULT Note(const std::string& step) {
    calls.push_back(step + name_);
    // The failure is on purpose: the buffer must go on to the next application and still report
    // S_OK itself.
    return E_FAIL;  // stops nobody
  }
  // Only the pointer is kept, so the text must outlive the object. The string literals passed
  // below do.
  const char* name_;
};

}  // namespace

class TestApplicationA : public Application, public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(TestApplicationA)
 public:
  TestApplicationA() : Application("A") {}
};
class TestApplicationB : public Application, public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(TestApplicationB)
 public:
  TestApplicationB() : Application("B") {}
};
// Answers to the private interface as well, where it asks to be called after the others.
class TestApplicationLast : public Application,
                            public VekIDftGenViewUpdateTransactionsInternal,
                            public VekIDftGenViewUpdateTransactionsPrivate {
  VEK_COMPONENT(TestApplicationLast)
 public:
  TestApplicationLast() : Application("last") {}
  HRESULT IsCalledLast(bool& last) override {
    last = true;
    return S_OK;
  }
  HRESULT NeedsRequestOverrideMode(VekDftGenContext*, bool&) override { return E_NOTIMPL; }
};
// Knows just the public interface and is there to show that this is not enough to be called.
class TestApplicationPlain : public Application {
  VEK_COMPONENT(TestApplicationPlain)
 public:
  TestApplicationPlain() : Application("plain") {}
};

// Registers a class as a creatable component with the public interface. The further interfaces are
// added one by one after each use, because a base class alone does not make the component answer
// to them.
#define TEST_APPLICATION(Class)                        \
  VEK_EXTENSION(Class, VekStandalone, VekNull)         \
  VEK_ANSWERS(Class, VekIDftGenViewUpdateTransactions) \
  VEK_CREATES(Class)
TEST_APPLICATION(TestApplicationA)
VEK_ANSWERS(TestApplicationA, VekIDftGenViewUpdateTransactionsInternal)
TEST_APPLICATION(TestApplicationB)
VEK_ANSWERS(TestApplicationB, VekIDftGenViewUpdateTransactionsInternal)
TEST_APPLICATION(TestApplicationLast)
VEK_ANSWERS(TestApplicationLast, VekIDftGenViewUpdateTransactionsInternal)
VEK_ANSWERS(TestApplicationLast, VekIDftGenViewUpdateTransactionsPrivate)
TEST_APPLICATION(TestApplicationPlain)

TEST(UpdateBuffer, ApplicationsAreCalledInTheirOrder) {
  EXPECT_FALSE(VekDftGenUpdateBuffer::GetBuffer());
  VekDftGenUpdateBuffer::InitializeBuffer();
  VekIDftGenContext_var context = new VekDftGenContext;
  calls.clear();
  EXPECT_EQ(VekDftGenUpdateBuffer::GetBuffer()->CallClientApplicationsOnBeginUpdate(context), S_OK);
  // The one found last comes first. Who knows the public interface only is not called.
  std::unique_ptr<VekListValVekUnicodeString> found(
      VekMetaClass::ListOfSupportingClasses("VekIDftGenViewUpdateTransactionsInternal"));
  std::string first = "begin B", second = "begin A";
  // The order in which the classes are found is not fixed here, so the expectation is derived from
  // it. If A is found at 1 and B at 2, B begins before A; if B is found first, the two are
  // swapped. The one that asks to be last stays behind both in either case.
  if (found->Locate("TestApplicationA") > found->Locate("TestApplicationB")) std::swap(first, second);
  EXPECT_THAT(calls, ElementsAre(first, second, "begin last"));

  VekDftGenUpdateBuffer::Requests requests;
  // No factory is passed, and the call is refused.
  EXPECT_EQ(VekDftGenUpdateBuffer::GetBuffer()->CallClientApplicationsOnAfterObjectsRetrieval(
                context, nullptr, requests, requests, requests),
            E_INVALIDARG);
  VekDftGenUpdateBuffer::Applications affecting;
  EXPECT_EQ(VekDftGenUpdateBuffer::GetBuffer()->GetClientApplicationsToRegister(context, affecting), S_OK);
  // The list counts from 1, and its first entry is read below, so the test stops if there is none.
  ASSERT_EQ(affecting.Size(), 1);
  VekUnicodeString key;
  affecting[1]->GetKey(key);
  EXPECT_EQ(key, "last");
  VekListValVekIDftPublicGenRequest_var sources;
  EXPECT_EQ(VekDftGenUpdateBuffer::GetBuffer()->GetGenRequestFeaturesToRegister(sources), E_FAIL);
  // The buffer is shared by the whole program. Clearing it here balances the initialisation above
  // and leaves none for the next test.
  VekDftGenUpdateBuffer::ClearBuffer();
}

TEST(UpdateBuffer, LastsAsLongAsTheOuterUpdate) {
  VekDftGenUpdateBuffer* outer = VekDftGenUpdateBuffer::InitializeBuffer();
  // A second initialisation does not replace the buffer but has to be balanced by its own
  // clearing: after two initialisations the first clearing keeps the buffer and the second ends
  // it.
  EXPECT_EQ(VekDftGenUpdateBuffer::InitializeBuffer(), outer);
  VekDftGenUpdateBuffer::ClearBuffer();
  EXPECT_EQ(VekDftGenUpdateBuffer::GetBuffer(), outer);
  VekDftGenUpdateBuffer::ClearBuffer();
  EXPECT_FALSE(VekDftGenUpdateBuffer::GetBuffer());
  // Clearing once too often must do no harm.
  VekDftGenUpdateBuffer::ClearBuffer();
}
