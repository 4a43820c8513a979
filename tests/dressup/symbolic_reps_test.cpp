// What 3D sources publish for a view, and what becomes of it there.
#include <gtest/gtest.h>

#include "dressup/symbolic_rep_generator.h"
#include "dressup/thread_reps.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "tests/dressup/shown_part.h"

// Tests symbolic representations by themselves and then through the generator that stores them.
// TestRep replaces StoreInView, so it only counts calls and returns a chosen answer, while LineRep
// replaces CreateInView and is stored by the base class. The tests go from the values a
// representation keeps, through its placement and the points a view drops, to the owner, look and
// pattern of the stored elements. The last one runs the generator over a representation that
// succeeds and one that fails.
VEK_MODULE()

namespace {

// A representation that draws one point, when the operators of the view leave it.
class TestRep : public VekDrwSRImpl {
  VEK_COMPONENT(TestRep, VekDrwSRImpl)
 public:
  HRESULT StoreInView(VekIUnknownList*, Objects*) override {
    ++stored;
    return answer;
  }
  // Gives the tests direct access to the decision about a single point, with no element drawn.
  bool IsKept(const VekIView_var& view, VekMathPoint2D point) const { return IsPointKept(view, point); }
  using VekDrwSRImpl::ApplyUpdateStatus;
  int stored = 0;
  HRESULT answer = S_OK;
};
VEK_EXTENSION(TestRep, VekStandalone)
VEK_ANSWERS(TestRep, VekIDftGenSymbolicRep)

// Draws a line when both its ends are kept.
class LineRep : public VekDrwSRImpl {
  VEK_COMPONENT(LineRep, VekDrwSRImpl)
 public:
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override {
    for (const VekIView_var& view : GetViews(views)) {
      std::vector<VekMathPoint2D> ends = {{10, 10}, {100, 10}};
      // An empty view or a dropped end stops the whole call, so the views after it get no line.
      if (!view || !ArePointsKept(view, ends)) return E_FAIL;
      const double start[] = {ends[0].GetX(), ends[0].GetY()}, end[] = {ends[1].GetX(), ends[1].GetY()};
      if (HRESULT rc = Finish(VekI2DWFFactory_var(view)->CreateLine(start, end), elements); FAILED(rc))
        return rc;
    }
    return S_OK;
  }
};
VEK_EXTENSION(LineRep, VekStandalone)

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
  // The second call is refused even though it passes the same object.
  EXPECT_EQ(rep->SetInstanceContext(context), E_FAIL) << "it is kept already";
  EXPECT_EQ(rep->GetGenResult(out.Receive()), E_FAIL);
  EXPECT_EQ(rep->GetOrigin(out.Receive()), E_INVALIDARG);
  // The setter answers E_NOTIMPL and still keeps the value: the variable is reset to 0 below and
  // reads 7 again.
  EXPECT_EQ(rep->SetSpecKind(&value), E_NOTIMPL);
  value = 0;
  rep->GetSpecKind(&value);
  EXPECT_EQ(value, 7);

  VekString name;
  // There is no default status: reading it fails until one has been set.
  EXPECT_EQ(rep->GetUpdateStatus(&value), E_FAIL);
  rep->SetUpdateStatus(0);
  EXPECT_EQ(rep->SetOwnerName("Mine"), E_FAIL) << "elements that stay as they are keep their owner";
  // The refused name leaves no trace here. On stored elements, status 0 shows as the owner
  // GenDrwNotUpdatable, which a later test checks.
  rep->GetOwnerName(name);
  EXPECT_EQ(name, "GenDrwSR");
}

TEST(SymbolicRep, StandsWhereTheResultStandsThatItComesFrom) {
  const Assembly assembly;
  const VekListValVekIPrdObject_var path = {assembly.firstBolt};
  // A pure translation, so the placement can be checked by where it takes the origin: to (1, 2,
  // 3).
  const VekMathTransformation placement(VekMathVector(1, 2, 3));
  VekIDftGenRequestFactory_var factory;
  VekIDftGenResult_var result;
  VekCreateVekIDftGenRequestFactory(factory.Receive());
  factory->CreateGenResult(result);
  result->SetAbsolutePathOfInstances(&path);
  result->SetRelativeTransformation(&placement);

  VekHandle<TestRep> rep = new TestRep;
  ASSERT_EQ(rep->InitFromGenResult(result), S_OK);
  VekBaseUnknown_var context;
  VekIDftLinkableObject_var link;
  ASSERT_EQ(rep->GetInstanceContext(context.Receive()), S_OK);
  // The context is not read directly; a link built from it yields the path of instances, here the
  // one bolt.
  ASSERT_EQ(VekDfsLinksToolbox::BuildDftLink(context, link.Receive()), S_OK);
  VekListValVekIPrdObject_var found;
  link->GetPathOfInstances(found);
  ASSERT_EQ(found.Size(), 1);
  EXPECT_TRUE(found[1] == path[1]);
  VekMathTransformation* stored = nullptr;
  rep->GetPlacement(&stored);
  // GetPlacement hands over an object that the caller has to delete.
  const std::unique_ptr<VekMathTransformation> owned(stored);
  EXPECT_TRUE(*stored * VekMathPoint() == VekMathPoint(1, 2, 3));
}

TEST(SymbolicRep, PointsAreTestedOnlyWhenAskedFor) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIDftGenView_var parameters = GenerationOf(view);
  // The first point is a corner and each of the others ends an edge from it: 40 along x, 40 along
  // y and 100 along z. So (10, 10) lies inside and (100, 10) outside.
  parameters->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);

  VekHandle<TestRep> rep = new TestRep;
  // Without a call of SetRelimitation the box has no effect, and even the point outside is kept.
  EXPECT_TRUE(rep->IsKept(view, {100, 10}));
  // With relimitation on and no list of operators, the box does count.
  rep->SetRelimitation(1, nullptr);
  EXPECT_FALSE(rep->IsKept(view, {100, 10}));
  EXPECT_TRUE(rep->IsKept(view, {10, 10}));
  rep->SetRelimitation(1, Operators({VekDftGenSection}));
  EXPECT_TRUE(rep->IsKept(view, {100, 10})) << "only sections count now";
}

TEST(SymbolicRep, AClippedViewDropsWhatLiesOutside) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View"), mother = drawing.AddView(0, 0, "Mother");
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  VekISketch_var profile =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double corners[][2] = {{0, 0}, {30, 0}, {30, 30}, {0, 30}};
  // The modulo closes the square: the fourth side runs from (0, 30) back to (0, 0). Inside it lies
  // (10, 10), outside it (100, 100).
  for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[(i + 1) % 4]);
  ASSERT_EQ(view->GetGenerSpec()->CreateClipping(profile, mother, 0), S_OK);
  VekHandle<TestRep> rep = new TestRep;
  rep->SetRelimitation(1, nullptr);
  for (const char* kind : {"a detail of the mother", "a clipping of its own"}) {
    SCOPED_TRACE(kind);
    EXPECT_FALSE(rep->IsKept(view, {100, 100}));
    EXPECT_TRUE(rep->IsKept(view, {10, 10}));
    // Switches the view over for the second pass, so the same two points are tested against both
    // kinds. After the second pass the call has no further effect on the test.
    VekIDetail_var(view->GetGenerSpec()->GetDetail())->SetClipping();
  }
}

TEST(SymbolicRep, ElementsAreMarkedAndLookAsTheirSourceWants) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View"), other = drawing.AddView(200, 100, "Other");
  VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, GenerationOf(view));  // as the update hands them over
  views->Add(1, other);
  VekVisPropertiesValues looks;
  looks.SetColor(255, 0, 0);
  looks.SetLayer(7);
  const struct {
    int status;
    const char* owner;
  } cases[] = {{0, "GenDrwNotUpdatable"}, {1, "GenDrwUpdatable"}};
  for (const auto& [status, owner] : cases) {
    // Each case takes a new representation, so no status or look carries over from the one before.
    VekHandle<LineRep> rep = new LineRep;
    rep->SetUpdateStatus(status);
    rep->SetGraphicProperties(looks);
    LineRep::Objects lines;
    ASSERT_EQ(rep->StoreInView(views, &lines), S_OK);
    // One line for each view, in the order of the views; the list counts from 1.
    ASSERT_EQ(lines.Size(), 2);
    EXPECT_EQ(VekISpecObject_var(lines[1])->GetFather(), view);
    EXPECT_EQ(VekISpecObject_var(lines[2])->GetFather(), other);
    VekUnicodeString name;
    VekIOwner_var(lines[1])->GetOwnerName(&name);
    EXPECT_EQ(name, owner);
    // Green starts at 9, so the 0 expected below must have been written by GetColor.
    int red = 0, green = 9, blue = 9;
    VekDftVisPropertiesToolbox::GetColor(lines[1], red, green, blue);
    EXPECT_EQ(red, 255);
    EXPECT_EQ(green, 0);
    VekVisPropertiesValues stored;
    unsigned layer = 0;
    VekIVisProperties_var(lines[1])->GetPropertiesAtt(stored, VekPropertyLayer, VekGeomObject);
    EXPECT_EQ(stored.GetLayer(layer), S_OK);
    EXPECT_EQ(layer, 7u);
  }
}

TEST(SymbolicRep, OneEndOutsideTheBoxLeavesTheElementOut) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIDftGenView_var parameters = GenerationOf(view);
  // The line of LineRep runs from (10, 10) to (100, 10), and this box ends at x = 40: the first
  // end is kept, the second is not.
  parameters->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);
  VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, view);
  VekHandle<LineRep> rep = new LineRep;
  rep->SetRelimitation(1, nullptr);
  LineRep::Objects lines;
  EXPECT_EQ(rep->StoreInView(views, &lines), E_FAIL);
  // The failure comes before any line is created, so the caller's list stays empty.
  EXPECT_EQ(lines.Size(), 0);
  EXPECT_EQ(rep->StoreInView(views, nullptr), E_INVALIDARG);
  EXPECT_EQ(rep->StoreInView(nullptr, &lines), E_INVALIDARG);
}

TEST(SymbolicRep, AreasBringTheirPattern) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "View");
  VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, view);
  VekIDftGenSRAreaFill_var area;
  ASSERT_EQ(VekIDftGenSRFactory_var(GenerationOf(view))
                ->CreateAreaFillSR(VekIDftGenSRAreaFill::ClassId(), area.ReceiveAny()),
            S_OK);
  // The same object seen through another interface: what is set through `area` is what `rep`
  // draws.
  VekIDftGenSymbolicRep_var rep = area;
  LineRep::Objects elements;
  VekListVal<VekMathPoint2D> contour;
  EXPECT_EQ(area->GetContour(contour), E_FAIL);
  for (const VekMathPoint2D& corner : {VekMathPoint2D(0, 0), VekMathPoint2D(9, 0)}) contour.Append(corner);
  // A contour needs three corners: two are refused, and adding (9, 9) makes it a triangle that is
  // accepted.
  EXPECT_EQ(area->SetContour(contour), E_INVALIDARG);
  contour.Append(VekMathPoint2D(9, 9));
  EXPECT_EQ(area->SetContour(contour), S_OK);
  EXPECT_EQ(rep->StoreInView(views, &elements), E_FAIL) << "nothing to fill it with";
  area->SetDottingPattern(2, 1, 0, 0);
  // Both patterns are set, yet a single element results. Its pattern has the angle 30 passed here,
  // so it is the hatching that is found on it.
  area->SetHatchingPattern(0, 30, 4, 1, 1, 0);
  ASSERT_EQ(rep->StoreInView(views, &elements), S_OK);
  ASSERT_EQ(elements.Size(), 1);
  VekIDrwHatchingPattern_var pattern = VekIDrwAreaFill_var(elements[1])->GetPattern();
  ASSERT_TRUE(pattern);
  EXPECT_EQ(pattern->GetAngle(), 30);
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
  // The kind is told as the ID of the thread interface, so callers can tell thread symbols apart
  // without trying casts.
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
  // The lists hold plain pointers; the handles above keep the body objects reachable, so IsNull
  // can still be asked after a body has been removed.
  VekListPtrVekBody one{first.Get()}, two{second.Get(), third.Get()};
  VekBody_var single;
  EXPECT_EQ(symbol->SetSymbolBodies(&one, &faces), S_OK);
  EXPECT_EQ(symbol->GetSymbolBody(single.Receive(), &found), S_OK) << "one body is a single one";
  // The list of faces that GetSymbolBody returns belongs to the caller.
  delete found;
  // Setting new bodies removes the earlier one from its factory at once, and the new ones stay
  // alive.
  EXPECT_EQ(symbol->SetSymbolBodies(&two, &faces), S_OK);
  EXPECT_TRUE(first->IsNull());
  EXPECT_FALSE(second->IsNull());
  // Drops the last handle to the symbol; its destruction removes the two bodies it still holds.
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
  // This one is called like the other, but its answer makes storing fail.
  bad->answer = E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  list->Add(0, good);
  list->Add(1, bad);
  EXPECT_EQ(generator->AddSR(nullptr), E_FAIL);
  EXPECT_EQ(generator->AddSR(list), S_OK);
  int count = 0;
  // Storing goes ahead although the call returns E_FAIL for the missing request: both
  // representations are tried, and only the one that succeeds is counted.
  EXPECT_EQ(generator->ComputeSR(nullptr, &count), E_FAIL) << "no request was asked";
  EXPECT_EQ(count, 1);
  EXPECT_EQ(bad->stored, 1);
  // The thread that the view's own update generated is still there after the generator has run.
  EXPECT_EQ(shown.List<VekIDrwThread>().Size(), 1) << "threads of features stay";
}
