// How geometry, symbols, texts and copies that 3D sources publish for a view are drawn.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <list>

#include "platform/annotation/dimensions.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/geometry/operators.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"
#include "tests/dressup/shown_part.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

using Objects = VekListValVekBaseUnknown_var;

// The calls that draw take a list of views, while the tests here draw in one view at a time, so
// the view is wrapped in a list of one.
VekIUnknownList_var ListOf(VekBaseUnknown* view) {
  VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, view);
  return views;
}

// Fetches the factory from the generation object of the view and calls the creation method passed
// as a member pointer. The interface id comes from the template argument, so Interface and the
// method have to belong together, such as VekIDftGenSRSymbol with CreateSymbolSR.
template <class Interface>
VekHandle<Interface> Make(const VekIView_var& view,
                          HRESULT (VekIDftGenSRFactory::*create)(const IID&, void**)) {
  VekHandle<Interface> made;
  (VekIDftGenSRFactory_var(GenerationOf(view)).Get()->*create)(Interface::ClassId(), made.ReceiveAny());
  return made;
}

// A closed right triangle with legs of 4 and 3, its right angle at the origin of the sketch. Its
// size matters: the frame expected for a framed annotation further down is computed from 4 and 3.
VekISketch_var Triangle(const VekDocument_var& document) {
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var sketch =
      VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
  const double corners[][2] = {{0, 0}, {4, 0}, {0, 3}};
  // The modulo closes the outline: for i = 2 the end is corner 0, so the third line runs from (0,
  // 3) back to (0, 0).
  for (int i = 0; i < 3; ++i) VekI2DWFFactory_var(sketch)->CreateLine(corners[i], corners[(i + 1) % 3]);
  return sketch;
}

// As it is drawn.
VekMathBox2D BoxOf(VekBaseUnknown* element) {
  // The corners come back in single precision, which is why comparisons of these boxes allow 1e-4
  // or 1e-3 where others ask for 1e-6 or 1e-9.
  float low[2], high[2];
  // The cast is to a reference, so an element whose representation is not a 2D one throws and
  // fails the test instead of yielding an empty box.
  dynamic_cast<Vek2DRep&>(*VekI2DGeoVisu_var(element)->GetRep()).GetBoundingElement().GetCorners(low, high);
  return {VekMathPoint2D(low[0], low[1]), VekMathPoint2D(high[0], high[1])};
}

}  // namespace

// A feature of a part that shows a thread as a 2D symbol: a circle above all else tells that it is seen.
class SymbolOfPocket : public VekDftGenRequestAdpt, public VekIGenDrwThreadableList {
  VEK_COMPONENT(SymbolOfPocket, VekDftGenRequestAdpt)
 public:
  static inline VekGeoFactory_var geometry;  // of the part; null: it shows nothing
  // The face that the published symbol names as threaded. Like the geometry it is static, because
  // the test holds no instance of this class and has no other way to pass it in.
  static inline VekFace_var threaded;

  // Refuses to name faces, so the symbol from GetSymbolicRep is all that this class contributes to
  // a view.
  HRESULT GetThreadFaces(const VekMathDirection&, const VekUnicodeString&, VekBaseUnknown*,
                         VekListPtrVekFace**, VekRawColldouble&, VekRawColldouble&) override {
    return E_FAIL;
  }

  // Answers with one symbol, and only when the description of the context contains BeforeHlr. It
  // carries a body, which is the circle, and the data of the thread, which name the face.
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID&,
                         VekIUnknownList** representations) override {
    VekIDftGenSRThread2DSymbol_var symbol;
    // The order counts: the null check comes first so that a silent feature does nothing more, and
    // the symbol is created last, once it is known to be wanted.
    if (!geometry || FAILED(context->IsStringContainedInDescription("BeforeHlr")) ||
        FAILED(factory->CreateThread2DSymbolSR(VekIDftGenSRThread2DSymbol::ClassId(), symbol.ReceiveAny())))
      return E_FAIL;
    // A circle of radius 3 around (50, 30, 40), in a plane parallel to XY, so a view from above
    // shows it as a full circle.
    VekCurve* circle =
        geometry->CreateCircle({{50, 30, 40}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)}, 3);
    // The limits are those of the curve itself, so the edge covers the whole circle.
    VekCrvLimits limits;
    circle->GetLimits(limits);
    VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(geometry, nullptr, circle, limits));
    wire->Run();
    // The curve was just the input of the operator. It goes after Run, which still needs it, and
    // it has to go because the test compares how much geometry the container of the part holds
    // before and after.
    circle->remove(0);
    const VekBody_var body = wire->GetResult();
    // An empty list, passed by address: the body of the symbol is tied to no face here. The
    // threaded face follows separately in SetSymbol.
    const VekListPtrVekFace none;
    symbol->SetSymbolBody(body, &none);
    // SetSymbol takes everything by address. The values are locals that live until this method
    // returns.
    const VekListPtrVekFace faces{threaded.Get()};
    const int kind = 1;
    const double inner = 6.6, outer = 8;
    const VekListPtr<VekMathLine> lines;
    symbol->SetSymbol(&kind, &faces, &inner, &outer, &lines);
    VekIUnknownList_var all = new VekIUnknownListImpl;
    all->Add(0, symbol);
    // Hands the list over to the caller through the output argument and supplies the result of the
    // method.
    return all.GiveTo(representations);
  }
};
// The extension is bound to the type name Pocket and not to one object, so pockets shown by other
// tests may meet it too. This is why the geometry has to be null whenever no test wants the
// symbol.
VEK_EXTENSION(SymbolOfPocket, VekCodeExtension, "Pocket")
VEK_ANSWERS(SymbolOfPocket, VekIDftGenRequest)
VEK_ANSWERS(SymbolOfPocket, VekIGenDrwThreadableList)

// They only tell where threads can be seen, also in a cut view.
TEST(Published, SymbolsOfThreadsLeaveNoLines) {
  const Bracket bracket;
  const VekIContainer_var part = bracket.document->GetResultContainer();
  // The number of geometric objects in the part before anything is shown. Each round compares with
  // it, so a helper curve left behind by the symbol would be noticed.
  const int before = part->ListMembersHere(VekGeometry::ClassName()).Size();
  VekListPtrVekCell hole;
  VekPartServices::PickFace(bracket.body, {88.35, 50, 5})->GetCells(hole);
  // Lists of the platform count from 1, so this is the first cell of the picked face.
  SymbolOfPocket::threaded = hole[1];
  struct Shown {
    int lines, threads;
  };
  // Shows the part from above, with or without a breakout, and counts the lines and threads of the
  // view. The geometry is set just while the view is being made and is null again before the
  // counting, so the published symbol cannot leak into a later round.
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
    // The view without the symbol is the yardstick. The bracket has lines and threads of its own,
    // and comparing the two counts cancels them out.
    const Shown without = show(isCut, nullptr), with = show(isCut, part);
    EXPECT_EQ(with.lines, without.lines);
    // The extra thread is required in the uncut view alone. For the cut view the test asks that no
    // line is added and nothing stays behind in the part.
    if (!isCut) {
      EXPECT_EQ(with.threads, without.threads + 1);
    }
    EXPECT_EQ(part->ListMembersHere(VekGeometry::ClassName()).Size(), before);
  }
  // The static would otherwise keep referring to a face of the bracket after the bracket of this
  // test is gone.
  SymbolOfPocket::threaded = nullptr;
}

// One representation goes through its states: empty, refused, set twice and already drawn.
// StoreInView has to fail in each of them but the one where valid geometry waits to be drawn.
TEST(Published, GeometryIsDrawnOnceAsItWasSetLast) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const auto geometry = Make<VekIDftGenSR2DGeometry>(view, &VekIDftGenSRFactory::Create2DGeometrySR);
  const VekIDftGenSymbolicRep_var rep = geometry;
  Objects drawn;
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  geometry->SetCircle({5, 5}, 3);
  // A radius of 0 is refused, and the refusal also discards the circle of radius 3 set just
  // before. Storing therefore fails as if nothing had been set.
  EXPECT_EQ(geometry->SetCircle({5, 5}, 0), E_FAIL);
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL) << "the refused circle took the first one away";

  geometry->SetPoint({1, 1});
  // Replaces the single point set one line above. The result has to be one curve, which shows that
  // the two settings do not add up.
  geometry->SetPoints({VekMathPoint2D(0, 0), VekMathPoint2D(9, 0), VekMathPoint2D(9, 9)});
  ASSERT_EQ(rep->StoreInView(ListOf(view), &drawn), S_OK);
  EXPECT_TRUE(VekI2DCurve_var(drawn[1]));
  // The geometry was used up by the first call. The second fails and leaves the list of drawn
  // objects at one entry.
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  EXPECT_EQ(drawn.Size(), 1);
}

// Each case places the same sketch at (10, 20, 30). Seen from the front, x stays and z becomes the
// height, so the symbol has to stand at (10, 30) whatever its scale and direction.
TEST(Published, SymbolsStandWhereTheirPointIsSeen) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View", FromTheFront());
  // A scale other than 1 is needed to tell the two scale modes apart: mode 0 expects the factor 1
  // / 2 = 0.5, mode 1 expects 1.
  VekFindViewMakeUp(view)->SetScale(2);
  const VekISketch_var sketch = Triangle(drawing.document);
  const struct {
    const char* name;
    int scaleMode;
    // The directions of the symbol in space. Zero vectors mean that the case sets no frame, and
    // the symbol then stands upright in the view.
    VekMathVector first, second;
    // The images of the two axes of the sketch, then the position. For "turned", z is seen as (0,
    // 1) and -x as (-1, 0). If the second direction shrinks to a point, it is taken at a right
    // angle to the first, which gives the same matrix. If the first one shrinks, the second is not
    // used either and the symbol stays unturned.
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
    // A fresh symbol is made for each case, so the lack of a sketch is tested every time, before
    // the sketch is set.
    EXPECT_EQ(VekIDftGenSymbolicRep_var(symbol)->StoreInView(ListOf(view), &drawn), E_FAIL) << "no sketch";
    EXPECT_EQ(symbol->SetSymbolScale(-1), E_INVALIDARG);
    symbol->SetSymbolSketch(sketch);
    symbol->SetSymbolPosition({10, 20, 30});
    symbol->SetScaleMode(c.scaleMode);
    // Compares the length with 0 because the cases without a frame hold zero vectors, which give
    // no direction.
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
  // Renders the view as SVG, so the test sees the colors that reach the paper and not just the
  // stored properties. The frame of the sheet is left out, so that the view is what gets printed.
  const auto print = [&] {
    VekSheetFormat format;
    format.hasFrame = false;
    VekSheetPrinter printer(format);
    printer.AddView("", *VekIDibPrintGeoVisu_var(view)->GetRep(), Vek3x3Matrix::Placement(1, 0, 0, 0));
    return printer.ToSvg();
  };
  // Four distinct colors, one for each kind of source and one for the user. Each can then be
  // searched for in the SVG by its hexadecimal code, for instance 255, 128, 0 as #ff8000.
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
  // The copy takes its color from the representation as well, although the text it copies lies in
  // another document and has been given no color.
  const auto copies = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  copies->SetDuplicationType("TrueTPS");
  copies->SetSourceElement(from);
  copies->SetAnnotations({VekBaseUnknown_var(VekIAnnBaseFactory_var(from)->CreateText(0, 20, "Polished"))});
  VekIDftGenSymbolicRep_var(copies)->SetGraphicProperties(blue);
  ASSERT_EQ(VekIDftGenSymbolicRep_var(copies)->StoreInView(ListOf(view), &drawn), S_OK);

  // Each successful call appends to the same list, so the three calls leave a symbol, a text and a
  // copy.
  ASSERT_EQ(drawn.Size(), 3);
  for (const char* color : {"#ff0000", "#00ff00", "#0000ff"}) EXPECT_THAT(print(), testing::HasSubstr(color));
  // Plays the part of the user. The source colors must then vanish completely, which would not
  // happen if they were stuck to the pieces inside an element.
  for (const VekIVisProperties_var element : drawn)
    element->SetPropertiesAtt(orange, VekPropertyColor, VekGeomLines);
  for (const char* color : {"#ff0000", "#00ff00", "#0000ff"})
    EXPECT_THAT(print(), testing::Not(testing::HasSubstr(color)));
  EXPECT_THAT(print(), testing::HasSubstr("#ff8000"));
}

// Stores a symbol whose sketch lives in another document, saves just the drawing, and reads it
// back. The sketch can be found again only if it was brought into the drawing.
TEST(Published, SymbolsOfAnotherDocumentAreKeptWithTheDrawing) {
  const SavedFiles path("symbol sketch");
  {
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    // This document is not saved. It goes out of scope together with the drawing at the end of the
    // block, so the reopened drawing cannot lean on it.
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
  // The sketch behind the ditto as the reopened drawing knows it. It has to exist and still hold
  // the three lines of the triangle.
  const VekISketch_var sketch = VekI2DDitto_var(dittos[1])->GetBaseObject();
  ASSERT_TRUE(sketch);
  sketch->GetComponents("VekI2DLine", lines);
  EXPECT_EQ(lines.Size(), 3);
}

// Two instances of one part share the same body and therefore the same edges. The edge alone does
// not tell which instance is meant, so the context of the instance has to decide.
TEST(Published, LooksReachTheEdgesOfTheirInstanceOnly) {
  const Bracket bracket;
  const PartTwice products(bracket);
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const ShownBody shown = Show(bracket, products.root, products.first);
  // The first item drawn for each instance. They show the same edge in two places, and just the
  // one of the first instance may turn red.
  const VekIDrawItem_var item = Generate(GenerationOf(view), shown)[1],
                         other =
                             Generate(GenerationOf(view), Show(bracket, products.root, products.second))[1];

  const auto dress = Make<VekIDftGenSRDress>(view, &VekIDftGenSRFactory::CreateDressSR);
  const VekIDftGenSymbolicRep_var rep = dress;
  Objects none;
  // With no curve added there is nothing to dress, which is reported as S_FALSE and not as an
  // error.
  EXPECT_EQ(rep->StoreInView(ListOf(GenerationOf(view)), &none), S_FALSE);
  // The owner is a unique_ptr because a refused curve stays with the caller. After E_INVALIDARG
  // the same curve gets its provenance and is offered again, and release gives it away with the
  // call that is accepted.
  auto curve = std::make_unique<VekDftGen3DCurveWithProvenance>();
  EXPECT_EQ(dress->AddCurve(curve.get()), E_INVALIDARG) << "it says not what it is";
  VekListPtrVekEdge edges;
  shown.body->GetCells(1, edges);
  curve->SetProvenance({edges[1]});
  curve->SetColor(255, 0, 0);
  ASSERT_EQ(dress->AddCurve(curve.release()), S_OK);
  // Ties the look to the first instance. Without it, nothing in the curve would distinguish the
  // two, since the provenance is an edge of the shared body.
  rep->SetInstanceContext(shown.representation->GetObjectInContext());
  EXPECT_EQ(rep->StoreInView(ListOf(GenerationOf(view)), &none), S_OK);
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
  EXPECT_EQ(red, 255);
  VekDftVisPropertiesToolbox::GetColor(other, red, green, blue);
  EXPECT_EQ(red, 0);
}

// First puts a text in the place of an edge and checks its properties, then gives the same
// representation an anchor, an attachment and a leader and stores it again.
TEST(Published, TextsStandInTheMiddleOfWhatTheyReplace) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const ShownPart shown(product.root, FromAbove());
  const auto text = Make<VekIDftGenSRGeoReplText>(shown.view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
  const VekIDftGenSymbolicRep_var rep = text;
  // The same object seen through another interface, so what is set here belongs to the text that
  // is stored later.
  const VekIDftTextProperties_var wanted = text;
  const VekIUnknownList_var views = ListOf(GenerationOf(shown.view));
  Objects drawn;
  text->SetText("Ground");
  EXPECT_EQ(rep->StoreInView(views, &drawn), E_INVALIDARG) << "it stands nowhere";
  int value = 0;
  // A property that was not set is reported as a failure, so a caller can tell it from one that
  // was set to some value.
  EXPECT_EQ(wanted->GetTextInteger2(&value), E_FAIL);
  wanted->SetTextInteger2(4);
  wanted->SetTextFlag3(0);
  wanted->SetTextColor(0xFF000000);

  // The edge of the plate from (12, 0, 10) to (88, 0, 10), less its rounded corners.
  for (const VekIDrawItem_var& item : GenerationOf(shown.view)->GetDrawItemList()) {
    // The list belongs to the caller, hence the unique_ptr. It can be null or empty, and both are
    // checked before its first edge is used.
    const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(0, 0));
    const VekMathBox2D box = item->Get2DBox();
    // Picks the long line at the lower border: it lies at a height of about 0 and is 88 - 12 = 76
    // wide, more than the 50 asked for.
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
  // The middle of the edge, (12 + 88) / 2 = 50, at the height 0 on which the edge lies.
  EXPECT_NEAR(x, 50, 1e-6);
  EXPECT_NEAR(y, 0, 1e-6);
  EXPECT_NEAR(angle, 10, 1e-6);
  EXPECT_EQ(VekIDftTextProperties_var(made)->GetTextInteger2(&value), S_OK);
  EXPECT_EQ(value, 4);
  unsigned char flag = 1;
  EXPECT_EQ(VekIDftTextProperties_var(made)->GetTextFlag3(&flag), E_FAIL)
      << "a flag that is off changes nothing";

  // Unlike 2D geometry, a text can be stored a second time. The new one is appended, so it is
  // drawn[2].
  text->SetAnchor3D({20, 20, 10});
  text->SetAttachment3D({72, 30, 25});
  text->SetLeaderKind(1);
  ASSERT_EQ(rep->StoreInView(views, &drawn), S_OK);
  const VekIDrwLeader_var leader = VekIDftElementWithLeader_var(drawn[2])->GetLeader(1);
  ASSERT_TRUE(leader);
  VekListVal<VekMathPoint2D> points;
  leader->GetPoints(points);
  // The last point of the leader is its tip. From above, the attachment (72, 30, 25) is seen at
  // (72, 30).
  EXPECT_LT(points[points.Size()].DistanceTo(VekMathPoint2D(72, 30)), 1e-6);
}

// What is drawn stands in its place already: it was moved once more.
TEST(Published, TextsStandOnWhatABrokenViewShows) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (int isRelimited : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "mode " << mode << ", relimited " << isRelimited);
      const ShownPart shown(product.root, FromAbove());
      shown.view->GetGenerSpec()->SetGenerationMode(mode);
      const VekIHlrView_var generated = GenerationOf(shown.view);
      // Breaks the view between x = 30 and x = 50. What lies to the right closes up, so a place in
      // the part and its place on the drawing differ there.
      ASSERT_EQ(VekIDftGenViewModification_var(generated)->AddBreak({30, 0}, {50, 0}, 0, true, true), S_OK);
      VekBaseUnknown_var edge;
      double place = 0;  // of the middle of the one that is farthest to the right
      // Looks for the line whose middle lies farthest to the right, beyond the break, where a
      // wrong shift shows. Items without an edge or without end points are passed over. The place
      // is read from the drawn line, so it already includes the shift.
      for (const VekIDrawItem_var& item : generated->GetDrawItemList()) {
        const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 1));
        double start[2], end[2];
        if (!edges || !edges->Size() || FAILED(IDMCurve2D_var(item)->GetEndPoints(start, end)) ||
            (start[0] + end[0]) / 2 <= place)
          continue;
        edge = (*edges)[1];
        place = (start[0] + end[0]) / 2;
      }
      ASSERT_TRUE(edge);
      const auto text = Make<VekIDftGenSRGeoReplText>(shown.view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
      text->SetText("Side");
      text->SetReplacedGeometry(edge);
      VekIDftGenSymbolicRep_var(text)->SetRelimitation(isRelimited, nullptr);
      Objects drawn;
      ASSERT_EQ(VekIDftGenSymbolicRep_var(text)->StoreInView(ListOf(generated), &drawn), S_OK);
      double x = 0, y = 0;
      VekIDrwText_var(drawn[1])->GetPosition(x, y);
      // A text moved by the break once more would miss this place by the amount of the shift.
      EXPECT_NEAR(x, place, 0.01);
    }
}

// How deep a point lies that is given in the plane of the view, nobody knows.
TEST(Published, PointsOfTheViewStayWhereItShowsSomethingBehindThem) {
  // Tells whether a text anchored at this point of the view is drawn. Relimitation is switched on,
  // so storing fails where the view shows nothing.
  const auto isKept = [](const VekIView_var& view, const VekMathPoint2D& point) {
    const auto text = Make<VekIDftGenSRGeoReplText>(view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
    text->SetText("Here");
    text->SetAnchor2D(point);
    VekIDftGenSymbolicRep_var(text)->SetRelimitation(1, nullptr);
    Objects drawn;
    return SUCCEEDED(VekIDftGenSymbolicRep_var(text)->StoreInView(ListOf(view), &drawn));
  };
  const Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  // The box covers 0 to 40 in x and y and reaches up to 90. With a height of 5 it starts above z =
  // 0, so a point simply taken at depth 0 would fall outside and (20, 20) would be lost.
  for (double height : {-50., 5.}) {
    SCOPED_TRACE(height);
    const VekIView_var view = drawing.AddView(100, 100, "Box");
    const VekIDftGenView_var parameters = GenerationOf(view);
    parameters->SetBox3DPoints({0, 0, height}, {40, 0, height}, {0, 40, height}, {0, 0, 90});
    parameters->SetBox3DClipping(0, 0);
    EXPECT_TRUE(isKept(view, {20, 20}));
    EXPECT_FALSE(isKept(view, {60, 20}));
  }
  for (int type : {VekSectionAndBehind, VekSectionFacesOnly})
    for (double y : {10., 30., 50.}) {
      SCOPED_TRACE(testing::Message() << "section " << type << " at " << y);
      const ShownPart shown(product.root, FromTheFront());
      // The section line runs from x = 20 to x = 80. In the front view x = 50 lies within it and x
      // = 90 beyond its end, whatever the y of the cut.
      const double start[] = {20, y}, end[] = {80, y}, origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
      const VekISketch_var cut =
          VekISketchFactory_var(shown.drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
      VekI2DWFFactory_var(cut)->CreateLine(start, end);
      shown.view->GetGenerSpec()->CreateSection(cut, type, 0, {0, 1, 0},
                                                shown.drawing.AddView(100, 200, "Top"), 0, nullptr, nullptr);
      EXPECT_TRUE(isKept(shown.view, {50, 5}));
      EXPECT_FALSE(isKept(shown.view, {90, 5}));
    }
}

// Only what it points to must be shown.
TEST(Published, TextsMayStandBesideAClippedView) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View");
  const VekIDftGenView_var parameters = GenerationOf(view);
  // The box covers 0 to 40 in x and y and -50 to 50 in z, so the three places used below differ
  // just in whether x lies within 0 to 40.
  parameters->SetBox3DPoints({0, 0, -50}, {40, 0, -50}, {0, 40, -50}, {0, 0, 50});
  parameters->SetBox3DClipping(0, 0);
  const auto text = Make<VekIDftGenSRGeoReplText>(view, &VekIDftGenSRFactory::CreateGeoReplTextSR);
  const VekIDftGenSymbolicRep_var rep = text;
  Objects drawn;
  rep->SetRelimitation(1, nullptr);
  text->SetText("Ground");
  text->SetLeaderKind(1);
  // Lies outside the box. With no attachment given yet, the text is refused.
  text->SetAnchor3D({100, 20, 0});
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  text->SetAttachment3D({90, 10, 0});
  EXPECT_EQ(rep->StoreInView(ListOf(view), &drawn), E_FAIL);
  // The tip is now inside the box, and that is enough: the text is drawn and keeps its anchor at x
  // = 100, outside the box.
  text->SetAttachment3D({10, 10, 0});
  ASSERT_EQ(rep->StoreInView(ListOf(view), &drawn), S_OK);
  double x = 0, y = 0;
  VekIDrwText_var(drawn[1])->GetPosition(x, y);
  EXPECT_EQ(x, 100);
  EXPECT_EQ(y, 20);
}

// Publishes the top of a thread twice for each case. The view must end up with one thread if the
// hole is seen from its end, and with none if it is seen from the side.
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
    // The view draws threads by itself. For the cases that need an empty start they are deleted
    // first.
    if (!c.hasOwnThreads)
      for (const VekISpecObject_var& own : shown.List<VekIDrwCenterLine>())
        VekDibProtectedServices::DeleteSpecAndConnection(own);
    auto publish = [&] {
      VekListPtr<VekDftGenDrsupTags> tags;
      // The tags hold pointers to these elements. A std::list keeps its elements in place while it
      // grows, whereas a vector could move them and leave the pointers dangling.
      std::list<VekDftGenDrsupTags> elements;
      for (const VekISpecObject_var& element : shown.List<VekIDrwCenterLine>())
        tags.Append(&elements.emplace_back(element));
      const auto top =
          Make<VekIDftGenSRThreadTopFromTR>(shown.view, &VekIDftGenSRFactory::CreateThreadTopFromTRSR);
      const VekIDftGenSymbolicRep_var rep = top;
      top->SetOriginObject(bracket.tappedHole);
      top->SetDressUpTags(&tags);
      VekIDftLinkableObject_var instance;
      // The instance is taken from the first line drawn, since the published thread needs to know
      // in which instance its hole lies.
      GenerationOf(shown.view)->GetDrawItemList()[1]->GetRepInstance(instance.Receive());
      rep->SetInstanceContext(instance->GetObjectInContext());
      Objects drawn;
      return rep->StoreInView(ListOf(GenerationOf(shown.view)), &drawn);
    };
    EXPECT_EQ(SUCCEEDED(publish()), c.threads > 0);
    // The second call finds the thread of the first among the tags. It has to succeed as well, and
    // the count below shows that it does not add another thread.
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

// The same duplicator is used for four rounds: marks without a source, a copied text, a framed
// text with its symbol, and both turned. Settings persist between rounds, so each one clears or
// replaces what it does not want.
TEST(Published, AnnotationsOfAnotherDocumentAreCopiedAsTheyLie) {
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const VekIDrwText_var text = VekIAnnBaseFactory_var(from)->CreateText(10, 20, "Ground");
  const auto duplicator = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  const VekIDftGenSymbolicRep_var rep = duplicator;
  Objects drawn;
  EXPECT_EQ(rep->CreateInView(ListOf(view), &drawn), E_FAIL) << "nobody said what is copied";
  // An unknown type is refused with an error of its own, and a valid one can still be set
  // afterwards.
  EXPECT_EQ(duplicator->SetDuplicationType("3D"), E_UNEXPECTED);
  ASSERT_EQ(duplicator->SetDuplicationType("TrueTPS"), S_OK);
  // Centers and radii go in pairs. The radius 5 is kept, while the 0 comes out as 3.75 in the dump
  // below.
  duplicator->SetCircles({VekMathPoint2D(0, 0), VekMathPoint2D(30, 0)}, {0, 5});
  duplicator->SetAxisPoints({VekMathPoint2D(0, 0), VekMathPoint2D(30, 0)});
  ASSERT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 3) << "two center lines and an axis";
  EXPECT_EQ(DumpDressUp(view), "axis 0,0 30,0\ncenter 0,0 3.75\ncenter 30,0 5\n");
  // The center line around (30, 0). Being symmetric, its left and right ends add up to 2 * 30 =
  // 60, and it reaches beyond the circle, whose edge is at 30 + 5 = 35.
  const VekMathBox2D cross = BoxOf(drawn[2]);
  EXPECT_NEAR(cross.GetXMin() + cross.GetXMax(), 60, 1e-4) << "it reaches as far to all sides";
  EXPECT_NEAR(cross.GetYMin() + cross.GetYMax(), 0, 1e-4);
  EXPECT_GT(cross.GetXMax(), 35);

  duplicator->SetCircles({}, {});
  duplicator->SetAxisPoints({});
  duplicator->SetSourceElement(from);
  duplicator->SetAnnotations({VekBaseUnknown_var(text)});
  duplicator->SetScale(2);
  duplicator->SetTransformation(VekMathTransformation2D(VekMathVector2D(5, 0)));
  // Successful calls append, so the list is emptied to let the count and drawn[1] refer to this
  // round.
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
  // The text stood at x = 10 and is shifted by 5. The scale of 2 doubles the size of the font but
  // does not touch the position, or x would not be 15.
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
  // The scale of 2 is on the diagonal. The symbol starts at x = 10 + 5 = 15 and y = 20 - 2 * 3 =
  // 14, so the triangle, 3 high and doubled, ends at the height of the text.
  EXPECT_THAT(m, testing::Pointwise(testing::DoubleNear(1e-6), {2., 0., 0., 2., 15., 14.}));
  EXPECT_LT(frame[0].DistanceTo({15, 14}), 1e-6);
  EXPECT_LT(frame[3].DistanceTo({15 + 2 * 4, 14 + 2 * 3}), 1e-6);

  // Both turn together, once.
  duplicator->SetScale(1);
  // A quarter turn sends the first axis to (0, 1). Turned twice, it would be (-1, 0), which the
  // two checks at the end tell apart. The scale was put back to 1 so that m[1] is 1 and not 2.
  duplicator->SetTransformation(VekMathTransformation2D(VekPIBY2, VekMathPoint2D()));
  drawn.RemoveAll();
  EXPECT_EQ(rep->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 2);
  VekI2DDitto_var(drawn[2])->GetMatrix(m[0], m[1], m[2], m[3], m[4], m[5]);
  EXPECT_NEAR(m[0], 0, 1e-6);
  EXPECT_NEAR(m[1], 1, 1e-6);
}

// Some kinds stayed where their source had them.
TEST(Published, CopiesOfAllKindsAreMovedAlike) {
  // Taking the log empties it, so the check at the end sees just the errors that arise in this
  // test.
  VekTakeErrorLog();
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const VekI2DWFFactory_var curves = from;
  const VekIDrwDressUpFactory_var marks = from;
  const VekI2DLine_var line = VekIAnnBaseFactory_var(from)->CreateLine({60, 10}, {90, 10});
  VekIDrwDimDimension_var dimension;
  ASSERT_EQ(VekDrwDimFactory(from).CreateDimension(
                [&] {
                  VekDimensionDefinition length(VekDimLength);
                  length.SetDimElement(0, line, {});
                  return length;
                }(),
                dimension),
            S_OK);
  const VekColoringPattern red;
  const VekISpecObject_var points[] = {curves->CreatePoint(10, 30), curves->CreatePoint(40, 35)};
  const std::pair<const char*, VekBaseUnknown_var> kinds[] = {
      {"line", line},
      {"dimension", dimension},
      {"area",
       marks->CreateAreaFill({VekMathPoint2D(0, 0), VekMathPoint2D(9, 0), VekMathPoint2D(9, 5)},
                             VekDftPatternToolBox::CreatePatternFromPatternVisu(&red, source.factory))},
      {"axis line", marks->CreateAxisLine(points[0], points[1])},
      {"center line", marks->CreateCenterLine(points[1])}};
  // The product applies the turn first and then the shift: (60, 10) becomes (-10, 60) and then
  // (990, 60). The long shift makes a copy that stayed in place obvious.
  const VekMathTransformation2D turn(VekPIBY2, VekMathPoint2D()), shift(VekMathVector2D(1000, 0));
  for (const auto& [name, original] : kinds)
    for (const VekMathTransformation2D& motion : {shift, shift * turn}) {
      SCOPED_TRACE(name);
      const auto copies = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
      copies->SetDuplicationType("2DL");
      copies->SetSourceElement(from);
      copies->SetAnnotations({original});
      copies->SetTransformation(motion);
      Objects drawn;
      ASSERT_EQ(VekIDftGenSymbolicRep_var(copies)->CreateInView(ListOf(view), &drawn), S_OK);
      ASSERT_EQ(drawn.Size(), 1);
      const VekMathBox2D before = BoxOf(original), now = BoxOf(drawn[1]);
      // After a quarter turn the image of the low corner need not be the low corner. A box from
      // (0, 0) to (9, 5) gives (1000, 0) and (995, 9), so the expected box is rebuilt from the
      // smaller and larger coordinates. This is exact because quarter turns keep the sides
      // parallel to the axes.
      const VekMathPoint2D corner = motion * before.GetLow(), opposite = motion * before.GetHigh();
      const VekMathBox2D expected(
          {std::min(corner.GetX(), opposite.GetX()), std::min(corner.GetY(), opposite.GetY())},
          {std::max(corner.GetX(), opposite.GetX()), std::max(corner.GetY(), opposite.GetY())});
      EXPECT_LT(now.GetLow().DistanceTo(expected.GetLow()), 1e-3);
      EXPECT_LT(now.GetHigh().DistanceTo(expected.GetHigh()), 1e-3);
    }
  EXPECT_THAT(VekTakeErrorLog(), testing::IsEmpty());
}

// The tip of its leader, and not the bend; the copy itself is tied to nothing.
TEST(Published, LeadersOfCopiesEndAtTheirAnchors) {
  const DrawingFixture drawing, source;
  const VekIView_var view = drawing.AddView(100, 100, "View"), from = source.AddView(50, 50, "Source");
  const VekIDrwText_var text = VekIAnnBaseFactory_var(from)->CreateText(10, 20, "Ground");
  // Pairs of x and y: the leader starts at the text (10, 20), bends at (20, 40) and ends at (40,
  // 40).
  const double points[] = {10, 20, 20, 40, 40, 40};
  VekIDrwLeader_var leader;
  ASSERT_EQ(VekIDrwEltWithLeader_var(text)->CreateLeader(3, points, 0, leader.Receive()), S_OK);
  // The line begins at the tip of the leader. The original must be anchored, so that the copy has
  // an anchor to be replaced.
  leader->AttachTo(VekIAnnBaseFactory_var(from)->CreateLine({40, 40}, {60, 40}));
  ASSERT_TRUE(leader->IsAnchored());
  const auto duplicator = Make<VekIDftGenADSRDuplicator>(view, &VekIDftGenSRFactory::CreateADSRDuplicator);
  duplicator->SetDuplicationType("TrueTPS");
  duplicator->SetSourceElement(from);
  duplicator->SetAnnotations({VekBaseUnknown_var(text)});
  auto* anchors = new VekRawCollPV;
  // One entry for the one annotation, itself a list with one point for its one leader.
  anchors->Append(new VekListVal<VekMathPoint>{VekMathPoint(70, 70, 0)});
  duplicator->SetLeaderAnchors(anchors);
  Objects drawn;
  ASSERT_EQ(VekIDftGenSymbolicRep_var(duplicator)->CreateInView(ListOf(view), &drawn), S_OK);
  ASSERT_EQ(drawn.Size(), 1);
  VekListVal<VekMathPoint2D> copied;
  VekIDftElementWithLeader_var(drawn[1])->GetLeader(1)->GetPoints(copied);
  ASSERT_EQ(copied.Size(), 3);
  // The bend stays at (20, 40), while the tip moves from (40, 40) to the given anchor (70, 70).
  EXPECT_LT(copied[2].DistanceTo({20, 40}), 1e-6);
  EXPECT_LT(copied[3].DistanceTo({70, 70}), 1e-6);
}
