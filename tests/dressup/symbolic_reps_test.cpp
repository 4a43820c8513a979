// What 3D sources publish for a view, and what becomes of it there.
#include <gtest/gtest.h>

#include "dressup/symbolic_rep_generator.h"
#include "dressup/thread_reps.h"
#include "tests/dressup/shown_part.h"

VEK_MODULE()

namespace {

// A representation that draws one point, when the operators of the view leave it.
class TestRep : public VekDrwSRImpl {
  VEK_COMPONENT(TestRep, VekDrwSRImpl)
 public:
  HRESULT StoreInView(VekIUnknownList*, Objects*) override { return ++stored, answer; }
  bool IsKept(const VekIView_var& view, VekMathPoint2D point) const { return IsPointKept(view, point); }
  using VekDrwSRImpl::ApplyUpdateStatus;
  int stored = 0;
  HRESULT answer = S_OK;
};
VEK_EXTENSION(TestRep, VekStandalone)
VEK_ANSWERS(TestRep, VekIDftGenSymbolicRep)

VekHandle<VekDftListOfOperatorType> Operators(std::initializer_list<VekDftGenOperatorType> types) {
  VekHandle<VekDftListOfOperatorType> list = new VekDftListOfOperatorType;
  for (VekDftGenOperatorType type : types) list->Append(type);
  return list;
}

}  // namespace

TEST(SymbolicRep, KeepsWhatItIsGiven) {
  VekHandle<TestRep> rep = new TestRep;
  VekBaseUnknown_var context = new VekIUnknownListImpl, out;
  int value = 7;
  EXPECT_EQ(rep->SetInstanceContext(context), S_OK);
  EXPECT_EQ(rep->SetInstanceContext(context), E_FAIL) << "it is kept already";
  EXPECT_EQ(rep->GetGenResult(out.Receive()), E_FAIL);
  EXPECT_EQ(rep->GetOrigin(out.Receive()), E_INVALIDARG);
  EXPECT_EQ(rep->SetSpecKind(&value), E_NOTIMPL);
  value = 0;
  rep->GetSpecKind(&value);
  EXPECT_EQ(value, 7);

  VekString name;
  EXPECT_EQ(rep->GetUpdateStatus(&value), E_FAIL);
  rep->SetUpdateStatus(0);
  EXPECT_EQ(rep->SetOwnerName("Mine"), E_FAIL) << "elements that stay as they are keep their owner";
  rep->GetOwnerName(name);
  EXPECT_EQ(name, "GenDrwSR");
}

TEST(SymbolicRep, PointsAreTestedOnlyWhenAskedFor) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIDftGenView_var parameters = GenerationOf(view);
  parameters->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);

  VekHandle<TestRep> rep = new TestRep;
  EXPECT_TRUE(rep->IsKept(view, {100, 10}));
  rep->SetRelimitation(1, nullptr);
  EXPECT_FALSE(rep->IsKept(view, {100, 10}));
  EXPECT_TRUE(rep->IsKept(view, {10, 10}));
  rep->SetRelimitation(1, Operators({VekDftGenSection}));
  EXPECT_TRUE(rep->IsKept(view, {100, 10})) << "only sections count now";
}

TEST(SymbolicRep, ThreadsRefuseRelimitationAndTellTheirKind) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIDftGenSRFactory_var factory = GenerationOf(view);
  ASSERT_TRUE(factory);
  VekIDftGenSRThread_var thread;
  VekIDftGenSymbolicRep_var rep;
  ASSERT_EQ(factory->CreateThreadSR(VekIDftGenSRThread::ClassId(), thread.ReceiveAny()), S_OK);
  rep = thread;
  IID kind;
  EXPECT_EQ(VekIDftGenSRThreadBase_var(thread)->GetThreadKind(&kind), S_OK);
  EXPECT_EQ(kind, VekIDftGenSRThread::ClassId());
  EXPECT_EQ(rep->SetRelimitation(1, nullptr), E_NOTIMPL);
  EXPECT_EQ(factory->CreateTPSViewSR(VekIDftGenSymbolicRep::ClassId(), rep.ReceiveAny()), E_NOINTERFACE);
  VekBaseUnknown_var container;
  EXPECT_EQ(factory->GetGeometryContainer(GenerationOf(view), container.Receive()), E_FAIL)
      << "nothing is generated";
}

// Temporary bodies leave the part with the symbol, or when others take their place.
TEST(SymbolicRep, SymbolOfAThreadOwnsItsBodies) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekBody_var first = factory->CreateBody(), second = factory->CreateBody(), third = factory->CreateBody();
  VekListPtrVekFace faces, *found = nullptr;
  VekHandle<VekDrwSRThread2DSymbolImpl> symbol = new VekDrwSRThread2DSymbolImpl;
  VekListPtrVekBody one{first.Get()}, two{second.Get(), third.Get()};
  VekBody_var single;
  EXPECT_EQ(symbol->SetSymbolBodies(&one, &faces), S_OK);
  EXPECT_EQ(symbol->GetSymbolBody(single.Receive(), &found), S_OK) << "one body is a single one";
  delete found;
  EXPECT_EQ(symbol->SetSymbolBodies(&two, &faces), S_OK);
  EXPECT_TRUE(first->IsNull());
  EXPECT_FALSE(second->IsNull());
  symbol = nullptr;
  EXPECT_TRUE(second->IsNull());
  EXPECT_TRUE(third->IsNull());
}

TEST(SymbolicRepGenerator, CountsWhatItStored) {
  Bracket bracket;
  ShownPart shown(bracket, FromAbove());
  VekDftGenContext_var context = new VekDftGenContext;
  VekIDftGenView_var view = GenerationOf(shown.view);
  VekHandle<VekDrwSRGenerator> generator = new VekDrwSRGenerator({}, view, context);
  VekHandle<TestRep> good = new TestRep, bad = new TestRep;
  bad->answer = E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  list->Add(0, good);
  list->Add(1, bad);
  EXPECT_EQ(generator->AddSR(nullptr), E_FAIL);
  EXPECT_EQ(generator->AddSR(list), S_OK);
  int count = 0;
  EXPECT_EQ(generator->ComputeSR(nullptr, &count), E_FAIL) << "no request was asked";
  EXPECT_EQ(count, 1);
  EXPECT_EQ(bad->stored, 1);
  EXPECT_EQ(shown.List<VekIDrwThread>().Size(), 1) << "threads of features stay";
}
