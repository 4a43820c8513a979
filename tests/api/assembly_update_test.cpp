// The update of a whole assembly, in which drawings take part.
#include "platform/drafting/assembly_update.h"

#include <gmock/gmock.h>

#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/front_view.h"

namespace {

// Notes when it was updated.
struct Actor : VekIAssemblyUpdateActor {
  VEK_COMPONENT(Actor)
 public:
  struct Dependencies : VekPLMUpdateDepIterator {
    explicit Dependencies(const std::vector<Actor*>& actors) : left(actors.rbegin(), actors.rend()) {}
    HRESULT Next(VekIAssemblyUpdateActor** actor) override {
      if (left.empty()) return E_FAIL;
      const VekIAssemblyUpdateActor_var next = left.back();
      left.pop_back();
      return next.GiveTo(actor);
    }
    std::vector<Actor*> left;
  };
  HRESULT GetInDependencies(VekPLMUpdateDepIterator** dependencies) override {
    *dependencies = new Dependencies(first);
    return S_OK;
  }
  HRESULT GetUpdateStatus(int* result) override {
    *result = status;
    return S_OK;
  }
  HRESULT GetActorFlags(int*) override { return E_NOTIMPL; }
  HRESULT Update(VekIPLMUpdateErrorIterator** errors) override {
    order->push_back(this);
    if (!fails) return S_OK;
    VekIPLMUpdateErrorFactory_var factory;
    VekInstantiateComponent("StandardPLMUpdateErrorFactory", VekIPLMUpdateErrorFactory::ClassId(),
                            factory.ReceiveAny());
    factory->CreateIterator(errors);
    (*errors)->Add(factory->CreateError(this, "Pump", "It leaks."));
    return E_FAIL;
  }

  std::vector<Actor*> first;
  std::vector<Actor*>* order = nullptr;
  int status = VekAssemblyNotUpToDate;
  bool fails = false;
};

}  // namespace

VEK_EXTENSION(Actor, VekStandalone)
VEK_ANSWERS(Actor, VekIAssemblyUpdateActor)

TEST(UpdateWalk, ComesToEachActorOnceAfterAllThatItDependsOn) {
  std::vector<Actor*> order;
  const VekHandle<Actor> engine = new Actor, pump = new Actor, valve = new Actor, screw = new Actor;
  for (Actor* actor : {engine.Get(), pump.Get(), valve.Get(), screw.Get()}) actor->order = &order;
  engine->first = {pump, valve};
  pump->first = {screw, valve};
  valve->first = {screw};
  screw->first = {engine};  // a ring
  valve->status = VekAssemblyUpToDate;
  pump->fails = true;
  VekListValVekIPLMUpdateError_var errors;
  EXPECT_FALSE(VekUpdateAssembly(engine, errors));
  EXPECT_THAT(order, testing::ElementsAre(screw.Get(), pump.Get(), engine.Get()));
  ASSERT_EQ(errors.Size(), 1);
  EXPECT_EQ(errors[1]->GetObject(), pump);
  EXPECT_EQ(errors[1]->GetTitle() + ": " + errors[1]->GetText(), "Pump: It leaks.");
}

struct AssemblyUpdate : testing::Test, FrontViewFixture {
  bool Update() {
    errors.RemoveAll();
    return VekUpdateAssembly(VekIAssemblyUpdateActor_var(drawing), errors);
  }
  VekIDftView_var other = NewView(200, 100, Front()), locked = NewView(300, 100, Front());
  VekListValVekIPLMUpdateError_var errors;
};

TEST_F(AssemblyUpdate, BringsAllViewsUpToDateButLockedOnes) {
  EXPECT_TRUE(Update());
  const int before = CountLines(locked);
  VekFields(locked).SetBoolean("Locked", true);
  VekProductServices::Remove(assembly.secondBolt);
  EXPECT_FALSE(IsUpToDate(front));
  EXPECT_TRUE(Update());
  EXPECT_TRUE(IsUpToDate(front));
  EXPECT_TRUE(IsUpToDate(other));
  EXPECT_LT(CountLines(other), before);
  EXPECT_EQ(CountLines(locked), before);
  // It keeps nothing in mind that would hide the next change.
  VekProductServices::Remove(assembly.firstBolt);
  EXPECT_FALSE(IsUpToDate(front));
}

TEST_F(AssemblyUpdate, ReportsWhatWentWrong) {
  for (const VekIPrdObject_var& part :
       {assembly.base, assembly.bracket, assembly.firstBolt, assembly.secondBolt})
    VekProductServices::Remove(part);
  EXPECT_FALSE(Update());
  ASSERT_EQ(errors.Size(), 3);
  EXPECT_EQ(errors[1]->GetObject(), sheet);
  EXPECT_THAT(errors[1]->GetText().ToStdString(), testing::HasSubstr("shows nothing"));
}

TEST_F(AssemblyUpdate, GoesFromDrawingsToSheets) {
  const VekISheet_var second = VekAddSheet(drawing, {});
  VekPLMUpdateDepIterator* found = nullptr;
  ASSERT_EQ(VekIAssemblyUpdateActor_var(drawing)->GetInDependencies(&found), S_OK);
  const std::unique_ptr<VekPLMUpdateDepIterator> sheets(found);
  for (int round = 0; round < 2; ++round) {  // it begins anew
    VekIAssemblyUpdateActor_var next;
    for (const VekISheet_var& expected : {sheet, second}) {
      EXPECT_EQ(sheets->Next(next.Receive()), S_OK);
      EXPECT_EQ(next, expected);
    }
    EXPECT_EQ(sheets->Next(next.Receive()), E_FAIL);
  }
  int status = 7, flags = 0;
  VekIAssemblyUpdateActor_var(second)->GetUpdateStatus(&status);
  EXPECT_EQ(status, VekAssemblyUpToDate);
  VekIAssemblyUpdateActor_var(second)->GetActorFlags(&flags);
  EXPECT_EQ(flags, 0x40000000);
}
