// Geometry, symbols and lines that 3D sources publish for a view.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <list>
#include <set>

#include "platform/annotation/texts.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/geometry/operators.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/dressup/shown_part.h"
#include "tests/dressup/symbol_source.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

using Objects = VekListValVekBaseUnknown_var;

VekIUnknownList_var ListOf(VekBaseUnknown* view) {
  VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, view);
  return views;
}

template <class Interface>
VekHandle<Interface> Make(const VekIView_var& view,
                          HRESULT (VekIDftGenSRFactory::*create)(const IID&, void**)) {
  VekHandle<Interface> made;
  (VekIDftGenSRFactory_var(GenerationOf(view)).Get()->*create)(Interface::ClassId(), made.ReceiveAny());
  return made;
}

VekISketch_var Triangle(const VekDocument_var& document) {
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var sketch =
      VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double corners[][2] = {{0, 0}, {4, 0}, {0, 3}};
  for (int i = 0; i < 3; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 3]);
  return sketch;
}

}  // namespace

// A feature of a part that shows a thread as a 2D symbol: a circle above all else tells that it is seen.
class SymbolOfPocket : public VekDftGenRequestAdpt, public VekIGenDrwThreadableList {
  VEK_COMPONENT(SymbolOfPocket, VekDftGenRequestAdpt)
 public:
  static inline VekGeoFactory_var geometry;  // of the part; null: it shows nothing
  static inline VekFace_var threaded;

  HRESULT GetThreadFaces(const VekMathDirection&, const VekUnicodeString&, VekBaseUnknown*,
                         VekListPtrVekFace**, VekRawColldouble&, VekRawColldouble&) override {
    return E_FAIL;
  }

  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID&,
                         VekIUnknownList** representations) override {
    VekIDftGenSRThread2DSymbol_var symbol;
    if (!geometry || FAILED(context->IsStringContainedInDescription("BeforeHlr")) ||
        FAILED(factory->CreateThread2DSymbolSR(VekIDftGenSRThread2DSymbol::ClassId(), symbol.ReceiveAny())))
      return E_FAIL;
    VekCurve* circle =
        geometry->CreateCircle({{50, 30, 40}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}, 3);
    VekCrvLimits limits;
    circle->GetLimits(limits);
    VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(geometry, nullptr, circle, limits));
    wire->Run();
    circle->remove(0);
    const VekBody_var body = wire->GetResult();
    const VekListPtrVekFace none;
    symbol->SetSymbolBody(body, &none);
    const VekListPtrVekFace faces{threaded.Get()};
    const int kind = 1;
    const double inner = 6.6, outer = 8;
    const VekListPtr<VekMathLine> lines;
    symbol->SetSymbol(&kind, &faces, &inner, &outer, &lines);
    VekIUnknownList_var all = new VekIUnknownListImpl;
    all->Add(0, symbol);
    return all.GiveTo(representations);
  }
};
VEK_EXTENSION(SymbolOfPocket, VekCodeExtension, "Pocket")
VEK_ANSWERS(SymbolOfPocket, VekIDftGenRequest)
VEK_ANSWERS(SymbolOfPocket, VekIGenDrwThreadableList)

// They only tell where threads can be seen, also in a cut view.
TEST(Published, SymbolsOfThreadsLeaveNoLines) {
  const Bracket bracket;
  const VekIContainer_var part = bracket.document->GetResultContainer();
  const int before = part->ListMembersHere(VekGeometry::ClassName()).Size();
  VekListPtrVekCell hole;
  VekPartServices::PickFace(bracket.body, {88.35, 50, 5})->GetCells(hole);
  SymbolOfPocket::threaded = hole[1];
  struct Shown {
    int lines, threads;
  };
  auto show = [&](bool isCut, const VekGeoFactory_var& geometry) {
    SymbolOfPocket::geometry = geometry;
    const ShownPart shown(bracket, FromAbove(), [&](const DrawingFixture& drawing, const VekIView_var& view) {
      if (isCut) AddBreakout(view, NewRectangle(drawing.document, 40, 20, 50, 200), 6, 100);
    });
    SymbolOfPocket::geometry = nullptr;
    return Shown{GenerationOf(shown.view)->GetDrawItemList().Size(), shown.List<VekIDrwThread>().Size()};
  };
  for (bool isCut : {false, true}) {
    SCOPED_TRACE(isCut);
    const Shown without = show(isCut, nullptr), with = show(isCut, part);
    EXPECT_EQ(with.lines, without.lines);
    if (!isCut) {
      EXPECT_EQ(with.threads, without.threads + 1);
    }
    EXPECT_EQ(part->ListMembersHere(VekGeometry::ClassName()).Size(), before);
  }
  SymbolOfPocket::threaded = nullptr;
}

TEST(Published, GeometryIsDrawnOnceAsItWasSetLast) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const auto geometry = Make<VekIDftGenSR2DGeometry>(view, &VekIDftGenSRFactory::Create2DGeometrySR);
  const VekIDftGenSymbolicRep_var rep = geometry;
  Objects drawn;
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  geometry->SetCircle({5, 5}, 3);
  EXPECT_EQ(geometry->SetCircle({5, 5}, 0), E_FAIL);
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL) << "the refused circle took the first one away";

  geometry->SetPoint({1, 1});
  geometry->SetPoints({VekMathPoint2D(0, 0), VekMathPoint2D(9, 0), VekMathPoint2D(9, 9)});
  ASSERT_EQ(rep->StoreInView(ListOf(view), &drawn), S_OK);
  EXPECT_TRUE(VekI2DCurve_var(drawn[1]));
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  EXPECT_EQ(drawn.Size(), 1);
}

TEST(Published, SymbolsStandWhereTheirPointIsSeen) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", FromTheFront());
  VekFindViewMakeUp(view)->SetScale(2);
  const VekISketch_var sketch = Triangle(drawing.document);
  const struct {
    const char* name;
    int scaleMode;
    VekMathVector first, second;
    std::vector<double> matrix;
  } cases[] = {{"on paper", 0, {}, {}, {0.5, 0, 0, 0.5, 10, 30}},
               {"in the view", 1, {}, {}, {1, 0, 0, 1, 10, 30}},
               {"turned", 1, {0, 0, 1}, {-1, 0, 0}, {0, 1, -1, 0, 10, 30}},
               {"its second direction seen from the end", 1, {0, 0, 1}, {0, 1, 0}, {0, 1, -1, 0, 10, 30}},
               {"its first direction seen from the end", 1, {0, 1, 0}, {1, 0, 0}, {1, 0, 0, 1, 10, 30}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto symbol = Make<VekIDftGenSRSymbol>(view, &VekIDftGenSRFactory::CreateSymbolSR);
    Objects drawn;
    EXPECT_EQ(VekIDftGenSymbolicRep_var(symbol)->StoreInView(ListOf(view), &drawn), E_FAIL) << "no sketch";
    EXPECT_EQ(symbol->SetSymbolScale(-1), E_INVALIDARG);
    symbol->SetSymbolSketch(sketch);
    symbol->SetSymbolPosition({10, 20, 30});
    symbol->SetScaleMode(c.scaleMode);
    if (c.first.Norm() > 0) symbol->SetSymbolFrame(c.first, c.second);
    ASSERT_EQ(VekIDftGenSymbolicRep_var(symbol)->StoreInView(ListOf(view), &drawn), S_OK);
    ASSERT_EQ(drawn.Size(), 1);
    std::vector<double> m(6);
    VekI2DDitto_var(drawn[1])->GetMatrix(m[0], m[1], m[2], m[3], m[4], m[5]);
    EXPECT_THAT(m, testing::Pointwise(testing::DoubleNear(1e-9), c.matrix));
  }
}

// As thick and as coloured as its source wants it, until the user decides otherwise.
TEST(Published, LooksThatTheirSourceWantsAreDrawn) {
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const auto print = [&] {
    VekSheetFormat format;
    format.hasFrame = false;
    VekSheetPrinter printer(format);
    printer.AddView("", *VekIDibPrintGeoVisu_var(view)->GetRep(), Vek3x3Matrix::Placement(1, 0, 0, 0));
    return printer.ToSvg();
  };
  VekVisPropertiesValues red, green, blue, orange;
  red.SetColor(255, 0, 0);
  green.SetColor(0, 255, 0);
  blue.SetColor(0, 0, 255);
  orange.SetColor(255, 128, 0);
  Objects drawn;

  const auto symbol = Make<VekIDftGenSRSymbol>(view, &VekIDftGenSRFactory::CreateSymbolSR);
  symbol->SetSymbolSketch(Triangle(drawing.document));
  symbol->SetSymbolProperties(red);
  ASSERT_EQ(VekIDftGenSymbolicRep_var(symbol)->StoreInView(ListOf(view), &drawn), S_OK);
  const auto text = Make<VekIDftGenSRGeoReplText>(view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
  text->SetText("Ground");
  text->SetAnchor2D({20, 0});
  VekIDftGenSymbolicRep_var(text)->SetGraphicProperties(green);
  ASSERT_EQ(VekIDftGenSymbolicRep_var(text)->StoreInView(ListOf(view), &drawn), S_OK);
  const auto copies = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  copies->SetDuplicationType("TrueTPS");
  copies->SetSourceElement(from);
  copies->SetAnnotations({VekBaseUnknown_var(VekIAnnBaseFactory_var(from)->CreateText(0, 20, "Polished"))});
  VekIDftGenSymbolicRep_var(copies)->SetGraphicProperties(blue);
  ASSERT_EQ(VekIDftGenSymbolicRep_var(copies)->StoreInView(ListOf(view), &drawn), S_OK);

  ASSERT_EQ(drawn.Size(), 3);
  for (const char* color : {"#ff0000", "#00ff00", "#0000ff"}) EXPECT_THAT(print(), testing::HasSubstr(color));
  for (const VekIVisProperties_var element : drawn)
    element->SetPropertiesAtt(orange, VekPropertyColor, VekGeomLines);
  for (const char* color : {"#ff0000", "#00ff00", "#0000ff"})
    EXPECT_THAT(print(), testing::Not(testing::HasSubstr(color)));
  EXPECT_THAT(print(), testing::HasSubstr("#ff8000"));
}

TEST(Published, SymbolsOfAnotherDocumentAreKeptWithTheDrawing) {
  const SavedFiles path("symbol sketch");
  {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const VekDocument_var library = VekCreateDrawing("Library");
    const auto symbol = Make<VekIDftGenSRSymbol>(view, &VekIDftGenSRFactory::CreateSymbolSR);
    Objects drawn;
    symbol->SetSymbolSketch(Triangle(library));
    VekIDftGenSymbolicRep_var(symbol)->StoreInView(ListOf(view), &drawn);
    drawing.document->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  Objects dittos;
  FindView(drawing)->ListElements(VekI2DDitto::ClassId(), dittos);
  ASSERT_EQ(dittos.Size(), 1);
  VekListValVekI2DWFGeometry_var lines;
  const VekISketch_var sketch = VekI2DDitto_var(dittos[1])->GetBaseObject();
  ASSERT_TRUE(sketch);
  sketch->GetComponents("VekI2DLine", lines);
  EXPECT_EQ(lines.Size(), 3);
}

TEST(Published, LooksReachTheEdgesOfTheirInstanceOnly) {
  const Bracket bracket;
  const PartTwice products(bracket);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ShownBody shown = Show(bracket, products.root, products.first);
  const VekIDrawItem_var item = Generate(GenerationOf(view), shown)[1],
                         other =
                             Generate(GenerationOf(view), Show(bracket, products.root, products.second))[1];

  const auto dress = Make<VekIDftGenSRDress>(view, &VekIDftGenSRFactory::CreateDressSR);
  const VekIDftGenSymbolicRep_var rep = dress;
  Objects none;
  EXPECT_EQ(rep->StoreInView(ListOf(GenerationOf(view)), &none), S_FALSE);
  auto curve = std::make_unique<VekDftGen3DCurveWithProvenance>();
  EXPECT_EQ(dress->AddCurve(curve.get()), E_INVALIDARG) << "it says not what it is";
  VekListPtrVekEdge edges;
  shown.body->GetCells(1, edges);
  curve->SetProvenance({edges[1]});
  curve->SetColor(255, 0, 0);
  ASSERT_EQ(dress->AddCurve(curve.release()), S_OK);
  rep->SetInstanceContext(shown.representation->GetObjectInContext());
  EXPECT_EQ(rep->StoreInView(ListOf(GenerationOf(view)), &none), S_OK);
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
  EXPECT_EQ(red, 255);
  VekDftVisPropertiesToolbox::GetColor(other, red, green, blue);
  EXPECT_EQ(red, 0);
}

TEST(Published, TextsStandInTheMiddleOfWhatTheyReplace) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const ShownPart shown(product.root, FromAbove());
  const auto text = Make<VekIDftGenSRGeoReplText>(shown.view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
  const VekIDftGenSymbolicRep_var rep = text;
  const VekIDftTextProperties_var wanted = text;
  const VekIUnknownList_var views = ListOf(GenerationOf(shown.view));
  Objects drawn;
  text->SetText("Ground");
  EXPECT_EQ(rep->StoreInView(views, &drawn), E_INVALIDARG) << "it stands nowhere";
  int value = 0;
  EXPECT_EQ(wanted->GetTextInteger2(&value), E_FAIL);
  wanted->SetTextInteger2(4);
  wanted->SetTextFlag3(0);
  wanted->SetTextColor(0xFF000000);

  // The edge of the plate from (12, 0, 10) to (88, 0, 10), less its rounded corners.
  for (const VekIDrawItem_var& item : GenerationOf(shown.view)->GetDrawItemList()) {
    const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(0, 0));
    const VekMathBox2D box = item->Get2DBox();
    if (edges && edges->Size() && box.GetYMax() < 0.1 && box.GetXMax() - box.GetXMin() > 50)
      text->SetReplacedGeometry((*edges)[1]);
  }
  text->SetTextAngle(1, 10);
  ASSERT_EQ(rep->StoreInView(views, &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 1);
  const VekIDrwText_var made = drawn[1];
  double x = 0, y = 0, angle = 0;
  made->GetPosition(x, y);
  VekIDrwAnnotation_var(made)->GetAngle(angle);
  EXPECT_NEAR(x, 50, 1e-6);
  EXPECT_NEAR(y, 0, 1e-6);
  EXPECT_NEAR(angle, 10, 1e-6);
  EXPECT_EQ(VekIDftTextProperties_var(made)->GetTextInteger2(&value), S_OK);
  EXPECT_EQ(value, 4);
  unsigned char flag = 1;
  EXPECT_EQ(VekIDftTextProperties_var(made)->GetTextFlag3(&flag), E_FAIL)
      << "a flag that is off changes nothing";

  text->SetAnchor3D({20, 20, 10});
  text->SetAttachment3D({72, 30, 25});
  text->SetLeaderKind(1);
  ASSERT_EQ(rep->StoreInView(views, &drawn), S_OK);
  const VekIDrwLeader_var leader = VekIDftElementWithLeader_var(drawn[2])->GetLeader(1);
  ASSERT_TRUE(leader);
  VekListVal<VekMathPoint2D> points;
  leader->GetPoints(points);
  EXPECT_LT(points[points.Size()].DistanceTo(VekMathPoint2D(72, 30)), 1e-6);
}

// Only what it points to must be shown.
TEST(Published, TextsMayStandBesideAClippedView) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const VekIDftGenView_var parameters = GenerationOf(view);
  parameters->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);
  const auto text = Make<VekIDftGenSRGeoReplText>(view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
  const VekIDftGenSymbolicRep_var rep = text;
  Objects drawn;
  rep->SetRelimitation(1, nullptr);
  text->SetText("Ground");
  text->SetLeaderKind(1);
  text->SetAnchor3D({100, 20, 0});
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  text->SetAttachment3D({90, 10, 0});
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  text->SetAttachment3D({10, 10, 0});
  ASSERT_EQ(rep->StoreInView(ListOf(view), &drawn), S_OK);
  double x = 0, y = 0;
  VekIDrwText_var(drawn[1])->GetPosition(x, y);
  EXPECT_EQ(x, 100);
  EXPECT_EQ(y, 20);
}

TEST(Published, ThreadsStandWhereTheyAreSeenFromTheirEnd) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const struct {
    const char* name;
    VekMathPlane plane;
    bool hasOwnThreads;
    int threads;
  } cases[] = {{"in the place of the view's own", FromAbove(), true, 1},
               {"new", FromAbove(), false, 1},
               {"from the side", FromTheFront(), false, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ShownPart shown(product.root, c.plane);
    if (!c.hasOwnThreads)
      for (const VekISpecObject_var& own : shown.List<VekIDrwCenterLine>())
        VekDibProtectedServices::DeleteSpecAndConnection(own);
    auto publish = [&] {
      VekListPtr<VekDftGenDrsupTags> tags;
      std::list<VekDftGenDrsupTags> elements;
      for (const VekISpecObject_var& element : shown.List<VekIDrwCenterLine>())
        tags.Append(&elements.emplace_back(element));
      const auto top =
          Make<VekIDftGenSRThreadTopFromTR>(shown.view, &VekIDftGenSRFactory::CreateThreadTopFromTRSR);
      const VekIDftGenSymbolicRep_var rep = top;
      top->SetOriginObject(bracket.tappedHole);
      top->SetDressUpTags(&tags);
      VekIDftLinkableObject_var instance;
      GenerationOf(shown.view)->GetDrawItemList()[1]->GetRepInstance(instance.Receive());
      rep->SetInstanceContext(instance->GetObjectInContext());
      Objects drawn;
      return rep->StoreInView(ListOf(GenerationOf(shown.view)), &drawn);
    };
    EXPECT_EQ(SUCCEEDED(publish()), c.threads > 0);
    EXPECT_EQ(SUCCEEDED(publish()), c.threads > 0);
    const VekListValVekISpecObject_var threads = shown.List<VekIDrwThread>();
    ASSERT_EQ(threads.Size(), c.threads);
    if (!c.threads) continue;
    VekCell_var cell;
    VekBody_var body;
    VekIDftLinkableObject_var link;
    VekMathPoint2D center;
    double radius = 0;
    VekIDrwThread_var(threads[1])->GetReference(cell, body, link, center, radius);
    EXPECT_LT(center.DistanceTo(VekMathPoint2D(72, 30)), 1e-6);
    EXPECT_NEAR(VekFields(threads[1]).GetDouble("ThreadRadius"), 5, 1e-6);
  }
}

TEST(Published, AnnotationsOfAnotherDocumentAreCopiedAsTheyLie) {
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const VekIDrwText_var text = VekIAnnBaseFactory_var(from)->CreateText(10, 20, "Ground");
  const auto duplicator = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  const VekIDftGenSymbolicRep_var rep = duplicator;
  Objects drawn;
  EXPECT_EQ(rep->CreateInView(ListOf(view), &drawn), E_FAIL) << "nobody said what is copied";
  EXPECT_EQ(duplicator->SetDuplicationType("3D"), E_UNEXPECTED);
  ASSERT_EQ(duplicator->SetDuplicationType("TrueTPS"), S_OK);
  duplicator->SetCircles({VekMathPoint2D(0, 0), VekMathPoint2D(30, 0)}, {0, 5});
  duplicator->SetAxisPoints({VekMathPoint2D(0, 0), VekMathPoint2D(30, 0)});
  ASSERT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  EXPECT_EQ(drawn.Size(), 3) << "two center lines and an axis";

  duplicator->SetCircles({}, {});
  duplicator->SetAxisPoints({});
  duplicator->SetSourceElement(from);
  duplicator->SetAnnotations({VekBaseUnknown_var(text)});
  duplicator->SetScale(2);
  duplicator->SetTransformation(VekMathTransformation2D(VekMathVector2D(5, 0)));
  drawn.RemoveAll();
  ASSERT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 1);
  const VekIDrwText_var copy = drawn[1];
  VekUnicodeString string, owner;
  double x = 0, y = 0, size = 0, usual = 0;
  copy->GetString(0, 0, string);
  copy->GetPosition(x, y);
  VekIOwner_var(copy)->GetOwnerName(&owner);
  VekIDrwTextProperties_var(copy)->GetFontSize(size);
  VekIDrwTextProperties_var(text)->GetFontSize(usual);
  EXPECT_EQ(string, "Ground");
  EXPECT_EQ(owner, "AnnotFromTPSView");
  EXPECT_EQ(x, 15);
  EXPECT_EQ(y, 20);
  EXPECT_EQ(size, 2 * usual);
  EXPECT_EQ(VekISpecObject_var(copy)->GetFather(), view);

  // A text whose frame tells where the symbol stands that is drawn in its place, and how large it is.
  VekI2DDitto_var ditto;
  VekDfsDittoServices::CreateDitto(VekISketch_var(from), Triangle(source.document), ditto.Receive());
  VekFields(text).SetInteger("FrameType", 1);
  duplicator->SetAnnotations({});
  ASSERT_EQ(duplicator->SetFramedAnnotations({VekBaseUnknown_var(text)}, {VekBaseUnknown_var(ditto)}, {0}),
            S_OK);
  drawn.RemoveAll();
  EXPECT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 2);
  VekMathPoint2D frame[4];
  std::vector<double> m(6);
  VekIDrwAnnotationComponent_var(drawn[1])->GetFramePoints(frame);
  VekI2DDitto_var(drawn[2])->GetMatrix(m[0], m[1], m[2], m[3], m[4], m[5]);
  EXPECT_THAT(m, testing::Pointwise(testing::DoubleNear(1e-6), {2., 0., 0., 2., 15., 14.}));
  EXPECT_LT(frame[0].DistanceTo({15, 14}), 1e-6);
  EXPECT_LT(frame[3].DistanceTo({15 + 2 * 4, 14 + 2 * 3}), 1e-6);

  // Both turn together, once.
  duplicator->SetScale(1);
  duplicator->SetTransformation(VekMathTransformation2D(VekPIBY2, VekMathPoint2D()));
  drawn.RemoveAll();
  EXPECT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 2);
  VekI2DDitto_var(drawn[2])->GetMatrix(m[0], m[1], m[2], m[3], m[4], m[5]);
  EXPECT_NEAR(m[0], 0, 1e-6);
  EXPECT_NEAR(m[1], 1, 1e-6);
}

// The tip of its leader, and not the bend; the copy itself is tied to nothing.
TEST(Published, LeadersOfCopiesEndAtTheirAnchors) {
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const VekIDrwText_var text = VekIAnnBaseFactory_var(from)->CreateText(10, 20, "Ground");
  const double points[] = {10, 20, 20, 40, 40, 40};
  VekIDrwLeader_var leader;
  ASSERT_EQ(VekIDrwEltWithLeader_var(text)->CreateLeader(3, points, 0, leader.Receive()), S_OK);
  leader->AttachTo(VekIAnnBaseFactory_var(from)->CreateLine({40, 40}, {60, 40}));
  ASSERT_TRUE(leader->IsAnchored());
  const auto duplicator = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  duplicator->SetDuplicationType("TrueTPS");
  duplicator->SetSourceElement(from);
  duplicator->SetAnnotations({VekBaseUnknown_var(text)});
  auto* anchors = new VekRawCollPV;
  anchors->Append(new VekListVal<VekMathPoint>{VekMathPoint(70, 70, 0)});
  duplicator->SetLeaderAnchors(anchors);
  Objects drawn;
  ASSERT_EQ(VekIDftGenSymbolicRep_var(duplicator)->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 1);
  VekListVal<VekMathPoint2D> copied;
  VekIDftElementWithLeader_var(drawn[1])->GetLeader(1)->GetPoints(copied);
  ASSERT_EQ(copied.Size(), 3);
  EXPECT_LT(copied[2].DistanceTo({20, 40}), 1e-6);
  EXPECT_LT(copied[3].DistanceTo({70, 70}), 1e-6);
}

// One of each kind at the boss, which a part shows to the view from the front.
static HRESULT PublishAll(const SymbolSource::Request& request, const VekISpecObject_var& feature,
                          VekISketch* symbolSketch, int kind) {
  using Factory = VekIDftGenSRFactory;
  auto at = [&](double x, double y, double z) { return request.placement * VekMathPoint(x, y, z); };
  auto seenAt = [&](double x, double z) { return VekMathPoint2D(at(x, 0, z).GetX(), at(x, 0, z).GetZ()); };

  const auto axis = request.Make<VekIDftGenAxisLineWithProvSR>(&Factory::CreateAxisLineWithProvSR);
  const VekMathLine line({30, 30, -5}, VekMathVector(0, 0, 20));
  axis->SetAxis(&line, nullptr, nullptr);
  axis->SetElement(feature);
  axis->SetColor(0, 0, 255);
  request.Publish(axis, feature, kind);
  const auto center = request.Make<VekIDftGenSRCenterLine>(&Factory::CreateCenterLineSR);
  const VekMathCircle circle({50, 0, 40}, {1, 0, 0}, {0, 0, 1}, 6);
  center->SetCircle(&circle);
  center->SetElement(feature);
  request.Publish(center, feature, kind);

  const auto curve = request.Make<VekIDftGenSR2DGeometry>(&Factory::Create2DGeometrySR);
  curve->SetPoints({seenAt(10, 50), seenAt(20, 55), seenAt(30, 50)});
  request.Publish(curve, feature, kind, "curve");
  const auto area = request.Make<VekIDftGenSRAreaFill>(&Factory::CreateAreaFillSR);
  area->SetHatchingPattern(0, 45, 2, 1, 1, 0);
  area->SetContour({seenAt(40, 45), seenAt(50, 45), seenAt(50, 55)});
  request.Publish(area, feature, kind, "area");
  const auto text = request.Make<VekIDftGenSRGeoReplText>(&Factory::CreateGeoReplTextSR);
  text->SetText("Ground");
  text->SetAnchor3D(at(60, 0, 60));
  request.Publish(text, feature, kind, "text");
  const auto symbol = request.Make<VekIDftGenSRSymbol>(&Factory::CreateSymbolSR);
  symbol->SetSymbolSketch(symbolSketch);
  symbol->SetSymbolPosition(at(20, 0, 10));
  return request.Publish(symbol, feature, kind, "symbol");
}
static constexpr int kPublishedKinds = 6;

// All that sources published, also what the view has forgotten of.
static std::vector<VekISpecObject_var> ListPublished(const VekIView_var& view) {
  std::vector<VekISpecObject_var> published;
  Objects elements;
  view->ListElements(VekBaseUnknown::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements) {
    VekUnicodeString owner;
    VekIOwner_var(element)->GetOwnerName(&owner);
    if (owner != "GenDrw") published.push_back(element);
  }
  return published;
}
static int CountRemembered(const VekIView_var& view) {
  VekIDftGenSRMgr_var manager;
  VekIUnknownList_var all;
  unsigned count = 0;
  GenerationOf(view)->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
  if (SUCCEEDED(manager->GetAllSRMappingElements(all.Receive()))) all->Count(&count);
  return static_cast<int>(count);
}

TEST(Published, EachCopyOfAPartHasItsOwnThroughUpdates) {
  for (const int kind :
       {VekDftGenSRType::kTemporary, VekDftGenSRType::kSavable, VekDftGenSRType::kPermanent}) {
    SCOPED_TRACE(kind);
    const Bracket bracket;
    const PartTwice products(bracket, {150, 0, 0});
    const DrawingFixture library;
    const VekISketch_var sketch = Triangle(library.document);
    const SymbolSource::Of source(products.part, [&](const SymbolSource::Request& request) {
      return PublishAll(request, bracket.boss, sketch, kind);
    });
    const ShownPart shown(products.root, FromTheFront());
    const auto first = ListPublished(shown.view);
    ASSERT_EQ(first.size(), 2u * kPublishedKinds);
    for (int i = 0; i < 10; ++i) shown.Update();
    const auto last = ListPublished(shown.view);
    EXPECT_EQ(last.size(), first.size());
    EXPECT_EQ(last == first, kind != VekDftGenSRType::kTemporary) << "what is kept is not drawn anew";
    EXPECT_EQ(CountRemembered(shown.view), 2 * kPublishedKinds);

    VekProductServices::Remove(products.first);
    shown.Update();
    EXPECT_EQ(ListPublished(shown.view).size(), std::size_t(kPublishedKinds));
    EXPECT_EQ(CountRemembered(shown.view), kPublishedKinds);
  }
}

static void PublishAxis(const SymbolSource::Request& request, const VekMathLine& line,
                        const VekISpecObject_var& element, int kind = VekDftGenSRType::kPermanent,
                        const std::string& name = "", const VekListValVekUnicodeString& events = {}) {
  const auto axis =
      request.Make<VekIDftGenAxisLineWithProvSR>(&VekIDftGenSRFactory::CreateAxisLineWithProvSR);
  axis->SetAxis(&line, nullptr, nullptr);
  axis->SetElement(element);
  request.Publish(axis, element, kind, name.c_str(), events);
}

static void PublishCenter(const SymbolSource::Request& request, const VekMathCircle& circle,
                          const VekISpecObject_var& element, int kind = VekDftGenSRType::kPermanent,
                          const std::string& name = "", const VekListValVekUnicodeString& events = {}) {
  const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
  center->SetCircle(&circle);
  center->SetElement(element);
  request.Publish(center, element, kind, name.c_str(), events);
}

TEST(Published, LinesTakeThePlaceOfThoseOfTheView) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  std::vector<VekMathPoint> holes = {{10, 10, 10}, {72, 30, 25}};
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (const VekMathPoint& hole : holes) {
      PublishCenter(request, VekMathCircle(hole, {1, 0, 0}, {0, 1, 0}, 3), bracket.boss);
      PublishAxis(request, VekMathLine(hole, VekMathVector(0, 0, -30)), bracket.boss);
    }
    return S_OK;
  });
  const ShownPart shown(product.root, FromAbove());
  const std::string others =
      "center 10,50 3.3\ncenter 72,30 3\ncenter 90,10 3.3\ncenter 90,50 3.3\nthread 72,30 5\n";
  const auto first = ListPublished(shown.view);
  const int stamp = first[0]->GetUpdateStamp();
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(shown.Dump(), "center 10,10 3\n" + others);
    EXPECT_EQ(ListPublished(shown.view), first);
    EXPECT_EQ(CountRemembered(shown.view), 2);
    shown.Update();
  }
  EXPECT_EQ(first[0]->GetUpdateStamp(), stamp) << "whoever listens is told of real changes only";
  holes.erase(holes.begin());
  shown.Update();
  EXPECT_EQ(CountRemembered(shown.view), 1) << "the other one is gone with its line";

  shown.view->GetGenerSpec()->SetProjectionPlane(FromTheFront());
  shown.Update();
  EXPECT_EQ(shown.Dump(), "axis 72,-5 72,25\n");
  shown.view->GetGenerSpec()->SetProjectionPlane(FromAbove());
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 10,10 3.3\n" + others) << "an axis seen from its end is a point";
  EXPECT_EQ(CountRemembered(shown.view), 1);
}

TEST(Published, AxesGoWithWhatASectionTookAway) {
  const Bracket bracket;
  const PartTwice product(bracket);
  VekProductServices::Remove(product.second);
  // Before the cut, behind it, in it, and from before it to behind it.
  const VekMathLine axes[] = {{{10, 10, 12}, VekMathVector(0, 0, -14)},
                              {{10, 50, 12}, VekMathVector(0, 0, -14)},
                              {{72, 30, 27}, VekMathVector(0, 0, -14)},
                              {{40, 5, 5}, VekMathVector(20, 50, 0)}};
  const SymbolSource::Of source(product.part, [&](const SymbolSource::Request& request) {
    for (const VekMathLine& line : axes) PublishAxis(request, line, bracket.boss);
    return S_OK;
  });
  const ShownPart shown(product.root, FromTheFront());
  EXPECT_EQ(ListPublished(shown.view).size(), 4u);

  const double start[] = {-10, 30}, end[] = {110, 30}, origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var cut =
      VekISketchFactory_var(shown.drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(cut)->CreateLine(start, end);
  shown.view->GetGenerSpec()->CreateSection(cut, 0, 0, {0, 1, 0}, shown.drawing.AddView(100, 200, "Top"), 0,
                                            nullptr, nullptr);
  for (const bool isRaster : {false, true}) {
    shown.view->GetGenerSpec()->SetGenerationMode(isRaster ? VekDrwApproximateMode : VekDrwExactMode);
    for (const bool isWhole : {false, true, false}) {
      SCOPED_TRACE(testing::Message() << isRaster << isWhole);
      VekProductServices::SetAttribute(product.part, "E_DrwUncutInSections", isWhole);
      shown.Update();
      EXPECT_EQ(ListPublished(shown.view).size(), isWhole ? 4u : 3u);
    }
  }
}

// Seen from above: the tapped hole is 20 deep, from 25 down, and one of the others goes through the plate.
TEST(Published, CenterLinesAndThreadsGoWithTheirHole) {
  const Bracket bracket;
  const PartTwice product(bracket);
  VekProductServices::Remove(product.second);
  VekIView_var view;
  const SymbolSource::Of source(product.part, [&](const SymbolSource::Request& request) {
    for (const VekMathPoint& hole : {VekMathPoint(10, 10, 10), {72, 30, 25}}) {
      const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
      const VekMathCircle circle(hole, {1, 0, 0}, {0, 1, 0}, 3);
      center->SetCircle(&circle);
      center->SetElement(bracket.boss);
      request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    }
    VekListPtr<VekDftGenDrsupTags> tags;
    std::list<VekDftGenDrsupTags> elements;
    VekListValVekBaseUnknown_var known;
    view->ListElements(VekIDrwCenterLine::ClassId(), known);
    for (const VekBaseUnknown_var& element : known) tags.Append(&elements.emplace_back(element));
    const auto top = request.Make<VekIDftGenSRThreadTopFromTR>(&VekIDftGenSRFactory::CreateThreadTopFromTRSR);
    top->SetOriginObject(bracket.tappedHole);
    top->SetDressUpTags(&tags);
    request.Publish(top, bracket.boss, VekDftGenSRType::kPermanent);
    return S_OK;
  });
  const DrawingFixture drawing;
  view = drawing.AddView(100, 100, "View", FromAbove());
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, start[] = {-10, 30}, end[] = {110, 30};
  const VekISketch_var profile =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(profile)->CreateLine(start, end);
  view->GetGenerSpec()->CreateSection(profile, 0, 0, {0, 0, -1}, drawing.AddView(100, 200, "Front"), 0,
                                      nullptr, nullptr);
  LinksOf(view)->AddPositiveLink(product.root);
  const std::pair<std::string, std::string> kTapped("center 72,30 3\n", "thread 72,30 5\n");
  const struct {
    double height;
    std::pair<std::string, std::string> tappedHole;
    int mode = VekDrwExactMode;
  } cases[] = {{30, kTapped},
               {15, kTapped},
               {3, {}},
               {15, kTapped},
               {15, kTapped, VekDrwApproximateMode},
               {3, {}, VekDrwApproximateMode}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.height << " in mode " << c.mode);
    view->GetGenerSpec()->SetGenerationMode(c.mode);
    VekListValVekI2DWFGeometry_var lines;
    profile->GetComponents("VekI2DLine", lines);
    const double from[] = {-10, c.height}, to[] = {110, c.height};
    VekI2DLine_var(lines[1])->SetEndPoints(from, to);
    for (int i = 0; i < 2; ++i) {
      UpdateAgain(view);
      EXPECT_EQ(DumpDressUp(view), "center 10,10 3\ncenter 10,50 3.3\n" + c.tappedHole.first +
                                       "center 90,10 3.3\ncenter 90,50 3.3\n" + c.tappedHole.second);
    }
    Objects threads;
    view->ListElements(VekIDrwThread::ClassId(), threads);
    for (const VekIDrwCenterLine_var thread : threads) {
      if (&c == cases) thread->SetExtensions(9, 9, 9, 9);
      EXPECT_TRUE(VekFields(thread).IsSet(vek::dress_up::kOverruns)) << "as the user left it";
    }
  }
}

// Seen from above, where a breakout opens most of the bracket.
TEST(Published, LinesGoWithWhatABreakoutTookAway) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  // In the breakout, beneath it, and from beside it into it.
  const VekMathLine axes[] = {{{30, 10, 9}, VekMathVector(10, 0, 0)},
                              {{30, 10, 2}, VekMathVector(10, 0, 0)},
                              {{10, 10, 9}, VekMathVector(30, 0, 0)}};
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (const VekMathLine& line : axes) PublishAxis(request, line, bracket.boss);
    const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
    const VekMathCircle tappedHole({72, 30, 25}, {1, 0, 0}, {0, 1, 0}, 3);
    center->SetCircle(&tappedHole);
    center->SetElement(bracket.boss);
    request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    return S_OK;
  });
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const double depth : {8, 3}) {
      SCOPED_TRACE(testing::Message() << "down to " << depth << " in mode " << mode);
      const ShownPart shown(product.root, FromAbove());
      EXPECT_EQ(ListPublished(shown.view).size(), 4u);
      shown.view->GetGenerSpec()->SetGenerationMode(mode);
      AddBreakout(shown.view, NewRectangle(shown.drawing.document, 20, 3, 95, 55), depth, 50);
      shown.Update();
      const bool cutsHole = depth > 5;
      EXPECT_EQ(ListPublished(shown.view).size(), cutsHole ? 3u : 2u);
    }
}

TEST(Published, ASourceThatFailsCostsItsOwnSymbolsOnly) {
  const Bracket bracket;
  const PartTwice products(bracket, {150, 0, 0});
  const DrawingFixture library;
  const VekISketch_var sketch = Triangle(library.document);
  enum { kFine, kFails, kThrows } state = kFine;
  const SymbolSource::Of source(products.part, [&](const SymbolSource::Request& request) -> HRESULT {
    const bool isSecond = (request.placement * VekMathPoint()).GetX() > 0;
    PublishAll(request, bracket.boss, sketch, VekDftGenSRType::kTemporary);
    if (state == kThrows && !isSecond) VekThrow(new VekError("Test", "Symbols"));
    return state == kFails && !isSecond ? E_FAIL : S_OK;
  });
  const ShownPart shown(products.root, FromTheFront());
  const std::string edges = Dump(shown.view).substr(0, 500);
  for (const auto next : {kFails, kThrows, kFine}) {
    SCOPED_TRACE(next);
    state = next;
    for (int i = 0; i < 3; ++i) shown.Update();
    EXPECT_EQ(ListPublished(shown.view).size(), std::size_t(next == kFine ? 2 : 1) * kPublishedKinds);
    EXPECT_EQ(Dump(shown.view).substr(0, 500), edges);
  }
}

// Also while the file of the part is missing. They go with their 3D feature.
TEST(Published, KeptSymbolsStayAsTheUserColouredThem) {
  const SavedFiles path("kept symbols");
  auto colorAll = [](const VekIView_var& view) {
    for (const VekISpecObject_var& element : ListPublished(view)) {
      VekVisPropertiesValues red;
      red.SetColor(255, 0, 0);
      VekIVisProperties_var(element)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
    }
  };
  auto countRed = [](const VekIView_var& view) {
    int count = 0;
    for (const VekISpecObject_var& element : ListPublished(view)) {
      int red = 0, green = 0, blue = 0;
      VekDftVisPropertiesToolbox::GetColor(element, red, green, blue);
      count += red == 255;
    }
    return count;
  };
  const DrawingFixture library;
  const VekISketch_var sketch = Triangle(library.document);
  for (const int kind : {VekDftGenSRType::kSavable, VekDftGenSRType::kPermanent}) {
    SCOPED_TRACE(kind);
    VekISpecObject_var boss;
    auto publish = [&](const SymbolSource::Request& request) {
      return boss ? PublishAll(request, boss, sketch, kind) : E_FAIL;
    };
    VekUnicodeString name;
    {
      Bracket bracket;
      const PartTwice products(bracket, {150, 0, 0});
      boss = bracket.boss;
      name = boss->GetName();
      const SymbolSource::Of source(products.part, publish);
      const ShownPart shown(products.root, FromTheFront());
      colorAll(shown.view);
      VekFields(bracket.plate).SetDouble("Length", 15);
      bracket.Update();
      shown.Update();
      EXPECT_EQ(countRed(shown.view), 2 * kPublishedKinds);
      bracket.document->Save(path("part"));
      products.document->Save(path("products"));
      shown.drawing.document->Save(path("drawing"));
      boss = nullptr;
    }
    const Bracket other;
    const ShownPart forgetsTheFirst(other, FromAbove());
    SymbolSource::publish = publish;
    path.Rename("part", "away");
    {
      const VekDocument_var drawing = VekDocument::Open(path("drawing"));
      UpdateAgain(FindView(drawing));
      UpdateAgain(FindView(drawing));
      EXPECT_EQ(countRed(FindView(drawing)), 2 * kPublishedKinds);
      drawing->Save(path("drawing"));
    }
    path.Rename("away", "part");
    const VekDocument_var drawing = VekDocument::Open(path("drawing")),
                          part = VekDocument::Open(path("part"));
    VekListValVekISpecObject_var features;
    VekDbiProtectedServices::GetAllChildrenLike(VekIPrtContainer_var(part->GetSpecContainer())->GetPart(),
                                                "VekISpecObject", features);
    for (const VekISpecObject_var& feature : features)
      if (feature->GetName() == name) boss = feature;
    UpdateAgain(FindView(drawing));
    EXPECT_EQ(countRed(FindView(drawing)), 2 * kPublishedKinds);

    VekDibProtectedServices::DeleteSpecAndConnection(std::exchange(boss, nullptr));
    UpdateAgain(FindView(drawing));
    EXPECT_EQ(ListPublished(FindView(drawing)).size(), 0u);
    SymbolSource::publish = nullptr;
  }
}

TEST(Published, DetailsAndBreaksLeaveOutWhatTheyDoNotShow) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (const double x : {10, 50, 72}) {
      PublishAxis(request, VekMathLine({x, 0, 0}, VekMathVector(0, 0, 20)), bracket.boss);
      PublishCenter(request, VekMathCircle({x, 0, 5}, {1, 0, 0}, {0, 0, 1}, 2), bracket.boss);
    }
    return S_OK;
  });
  const ShownPart shown(product.root, FromTheFront());
  VekIDftView_var detail;
  VekIDftGenViewFactory_var(shown.drawing.sheet)
      ->CreateDetailViewFromCircle(300, 100, 0, {72, 10}, 15, VekIDftView_var(shown.view), detail.Receive(),
                                   "", 1, nullptr, 4);
  EXPECT_EQ(DumpDressUp(detail), "axis 72,0 72,20\ncenter 72,5 2\n");
  VekIDftGenViewModification_var change = GenerationOf(shown.view);
  ASSERT_EQ(change->AddBreak({40, 0}, {60, 0}, 0, true, true), S_OK);
  EXPECT_EQ(shown.Dump(), "axis 10,0 10,20\naxis 57,0 57,20\ncenter 10,5 2\ncenter 57,5 2\n");
}

// Each line as the user left it, whichever of its neighbours a break takes away; and none twice.
static void ExpectChangedLinesToWait(int kind, const VekListValVekUnicodeString& events, bool haveNames) {
  const Bracket bracket;
  const PartTwice products(bracket, {150, 0, 0});
  bool publishes = true, fails = false;
  const SymbolSource::Of source(products.part, [&](const SymbolSource::Request& request) {
    if (!publishes) return S_OK;
    for (const double x : {10, 50, 72}) {
      const std::string name = haveNames ? std::to_string(x) : "";
      PublishAxis(request, VekMathLine({x, 0, 0}, VekMathVector(0, 0, 20)), bracket.boss, kind,
                  haveNames ? "axis" + name : "", events);
      PublishCenter(request, VekMathCircle({x, 0, 5}, {1, 0, 0}, {0, 0, 1}, 2), bracket.boss, kind, name,
                    events);
    }
    return fails ? E_FAIL : S_OK;
  });
  const ShownPart shown(products.root, FromTheFront());
  const auto list = [&] {
    std::multiset<std::string> lines;
    for (const VekISpecObject_var& line : ListPublished(shown.view)) {
      std::string text;
      for (const char* values : {vek::dress_up::kGeometry, vek::dress_up::kOverruns})
        for (const double value : VekFields(line).GetDoubles(values))
          text += std::to_string(std::lround(value * 100)) + ' ';
      lines.insert(text);
    }
    return lines;
  };
  int number = 0;
  for (const VekISpecObject_var& line : ListPublished(shown.view)) {
    ++number;
    if (const VekIDrwAxisLine_var axis = line)
      axis->SetOverruns({double(number)}, {1});
    else
      VekIDrwCenterLine_var(line)->SetExtensions(number, 1, 1, 1);
  }
  const std::multiset<std::string> before = list();
  const std::string all = shown.Dump();
  ASSERT_EQ(before.size(), 12u);

  const VekIDftGenViewModification_var change = GenerationOf(shown.view);
  for (const double middle : {50, 72, 50}) {
    if (haveNames) break;  // its source keeps it there
    SCOPED_TRACE(middle);
    ASSERT_EQ(change->AddBreak({middle - 8, 0}, {middle + 8, 0}, 0, true, true), S_OK);
    shown.Update();
    EXPECT_EQ(list().size(), 10u);
    ASSERT_EQ(change->RemoveBreakView(true), S_OK);
    EXPECT_EQ(list(), before);
    EXPECT_EQ(shown.Dump(), all);
  }

  publishes = false;
  for (int i = 0; i < 4; ++i) {
    shown.Update();
    EXPECT_EQ(shown.List<VekIDrwCenterLine>().Size(), kind == VekDftGenSRType::kPermanent ? 6 : 0);
    publishes = fails = i > 0;
  }
  fails = false;
  shown.view->GetGenerSpec()->SetGenerationMode(VekDrwRasterMode);
  shown.view->GetGenerSpec()->SetRasterMode(3, true);
  for (int i = 0; i < 2; ++i) shown.Update();
  shown.view->GetGenerSpec()->SetGenerationMode(VekDrwExactMode);
  shown.Update();
  EXPECT_EQ(list(), before);
  EXPECT_EQ(shown.Dump(), all);
  EXPECT_EQ(CountRemembered(shown.view), 12);

  // Their source may go meanwhile.
  ASSERT_EQ(change->AddBreak({40, 0}, {60, 0}, 0, true, true), S_OK);
  VekDibProtectedServices::DeleteSpecAndConnection(bracket.boss);
  SymbolSource::publish = nullptr;
  shown.Update();
  const VekIContainer_var container = shown.drawing.document->GetSpecContainer();
  EXPECT_EQ(container->ListMembersHere(VekIDrwAxisLine::ClassName()).Size(),
            shown.List<VekIDrwAxisLine>().Size());
  EXPECT_EQ(container->ListMembersHere(VekIDrwCenterLine::ClassName()).Size(),
            shown.List<VekIDrwCenterLine>().Size());
  EXPECT_EQ(CountRemembered(shown.view), 0);
}

TEST(Published, ChangedLinesWaitWhileTheyAreOutOfSight) {
  for (const int kind :
       {VekDftGenSRType::kTemporary, VekDftGenSRType::kSavable, VekDftGenSRType::kPermanent}) {
    SCOPED_TRACE(kind);
    ExpectChangedLinesToWait(kind, {}, false);
    ExpectChangedLinesToWait(kind, {"VekDeleteUser"}, false);
  }
  ExpectChangedLinesToWait(VekDftGenSRType::kSavable, {"VekDeleteUser"}, true);
}

TEST(Published, AllStandsWhereAnAngledSectionAndABreakShowIts3DPlace) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const VekMathPoint hole(90, 50, 10);
  const DrawingFixture library;
  const VekISketch_var sketch = Triangle(library.document);
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    PublishAxis(request, {hole, VekMathVector(0, 0, -10)}, bracket.boss);
    const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
    const VekMathCircle circle(hole, {1, 0, 0}, {0, 1, 0}, 3);
    center->SetCircle(&circle);
    center->SetElement(bracket.boss);
    request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    const auto text = request.Make<VekIDftGenSRGeoReplText>(&VekIDftGenSRFactory::CreateGeoReplTextSR);
    text->SetText("hole");
    text->SetAnchor3D(hole);
    request.Publish(text, bracket.boss, VekDftGenSRType::kTemporary, "text");
    const auto symbol = request.Make<VekIDftGenSRSymbol>(&VekIDftGenSRFactory::CreateSymbolSR);
    symbol->SetSymbolSketch(sketch);
    symbol->SetSymbolPosition(hole);
    return request.Publish(symbol, bracket.boss, VekDftGenSRType::kTemporary, "symbol");
  });
  const ShownPart shown(product.root, FromAbove());
  VekIDftView_var angled;
  VekIDftGenViewFactory_var(shown.drawing.sheet)
      ->CreateSectionView(100, 300, 2, {{-5, 30}, {40, 30}, {115, 60}}, {0, 1, 0},
                          VekIDftView_var(shown.view), angled.Receive(), "", 1, nullptr, 4);
  const auto expectAt = [](const VekIView_var& view, double x) {
    VekListValVekBaseUnknown_var texts, symbols;
    view->ListElements(VekIDrwText::ClassId(), texts);
    view->ListElements(VekI2DDitto::ClassId(), symbols);
    ASSERT_EQ(texts.Size(), 1);
    ASSERT_EQ(symbols.Size(), 1);
    double m[4], ofText = 0, ofSymbol = 0, y = 0;
    VekIDrwAnnotation_var(texts[1])->GetPosition(ofText, y);
    VekI2DDitto_var(symbols[1])->GetMatrix(m[0], m[1], m[2], m[3], ofSymbol, y);
    EXPECT_NEAR(ofText, x, 1e-3);
    EXPECT_NEAR(ofSymbol, x, 1e-3);
  };
  EXPECT_EQ(DumpDressUp(angled), "axis 69.711,12 69.711,25\naxis 93.852,0 93.852,10\n");
  expectAt(angled, 93.852);
  VekIDftGenViewModification_var(GenerationOf(shown.view))->AddBreak({20, 0}, {50, 0}, 0, true, true);
  expectAt(shown.view, 65);

  const ShownPart bridge(product.root, FromAbove());
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0},
               corners[][2] = {{-5, 0}, {50, 0}, {105, 20}};
  const VekISketch_var profile = VekISketchFactory_var(bridge.drawing.sheet)->CreateSketch(origin, u, v);
  for (const int i : {0, 1}) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[i + 1]);
  const VekIGenerSpec_var parameters = bridge.view;
  parameters->CreateSection(profile, 1, 0, {0, 1, 0}, bridge.drawing.AddView(0, 0, "Mother"), 0, nullptr,
                            nullptr);
  VekFields(parameters->GetSection()).SetInteger("BridgeView", 1);
  bridge.Update();
  EXPECT_THAT(bridge.Dump(), testing::HasSubstr("center 109.679,33.32 3"));
  EXPECT_THAT(bridge.Dump(), testing::Not(testing::HasSubstr("center 90,50")));
  expectAt(bridge.view, 109.679);
}
