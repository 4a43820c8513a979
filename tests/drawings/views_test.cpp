// Single views, edge by edge, with what each comes from.
#include <gtest/gtest.h>

#include <functional>

#include "platform/drafting/drafting_keys.h"
#include "platform/features/services.h"
#include "platform/products/choices.h"
#include "platform/styles/style_services.h"
#include "tests/drawings/golden.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/paths.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "view_spec/style_services.h"

VEK_MODULE()

namespace {

const VekMathPlane kFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
const VekMathPlane kTop(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
const VekMathPlane kIsometric(VekMathPoint(), VekMathVector(1, 1, 0), VekMathVector(-1, 1, 2));

// A view that nobody has updated yet, and what it needs to be set up.
struct NewView : DrawingFixture {
  explicit NewView(const VekMathPlane& plane) : view(AddView(100, 100, "View", plane)) {}
  VekIView_var view;
  VekIGenerSpec_var parameters = view;
  VekIDftGenView_var generation = GenerationOf(view);

  VekISketch_var Chain(const std::vector<VekMathPoint2D>& points) const {
    VekISketch_var sketch = NewProfile(document);
    for (std::size_t i = 1; i < points.size(); ++i) {
      const double start[] = {points[i - 1].GetX(), points[i - 1].GetY()};
      const double end[] = {points[i].GetX(), points[i].GetY()};
      VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    }
    return sketch;
  }
  VekISketch_var Circle(double x, double y, double radius) const {
    VekISketch_var sketch = NewProfile(document);
    const double center[] = {x, y};
    VekI2DWFFactory_var(sketch)->CreateCircle(center, radius);
    return sketch;
  }
};

std::string Print(VekISheet* sheet) {
  const std::string path = testing::TempDir() + "view.svg";
  EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
  return ReadFile(path);
}

// One case: a model, from where it is seen, and how the view is set up before its first update.
void ExpectView(
    const std::string& name, VekBaseUnknown* shown, const VekMathPlane& plane,
    const std::function<void(const NewView&)>& setUp = [](const NewView&) {}) {
  NewView drawn(plane);
  setUp(drawn);
  ChangedView(drawn.view).Show(shown);
  ExpectGolden(name + ".txt", Dump(drawn.view));
}

TEST(Views, ThatAreCut) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  ExpectView("detail", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateClipping(v.Circle(72, 30, 14), v.AddView(0, 0, "Mother"), 0);
  });
  // Cut out of the lines that a whole view draws.
  ExpectView("quick_detail", product.root, kTop, [](const NewView& v) {
    const VekIView_var mother = v.AddView(0, 0, "Mother", kTop);
    v.parameters->CreateClipping(v.Circle(55, 30, 20), mother, 1);
  });
  // Its sides run over plate and boss, at several heights.
  ExpectView("corner", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateClipping(NewRectangle(v.document, 63, -5, 105, 30), v.AddView(0, 0, "Mother"), 0);
    v.parameters->SetHiddenLinesMode(1);
  });
  ExpectView("breakout", product.root, kFront,
             [](const NewView& v) { AddBreakout(v.view, NewRectangle(v.document, -5, -5, 15, 70), 5, 50); });
  // Along the axis of the thread, whose lines then lie on the cut.
  ExpectView("thread", product.root, kFront,
             [](const NewView& v) { AddBreakout(v.view, NewRectangle(v.document, 55, -5, 89, 30), -5, 50); });
  ExpectView("section", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 30}, {105, 30}}), 0, 0, {0, 1, 0}, v.AddView(0, 0, "Mother"), 0,
                                nullptr, nullptr);
  });
  ExpectView("stepped", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 30}, {40, 30}, {40, 10}, {105, 10}}), 0, 0, {0, 1, 0},
                                v.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  });
  ExpectView("aligned", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 30}, {72, 30}, {112, 60}}), 1, 0, {0, 1, 0},
                                v.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  });
  // The second piece cuts a hole that lies behind the cut of the first one: it has an axis in its own piece
  // only.
  ExpectView("folded", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 30}, {72, 30}, {10, 50}}), 1, 0, {0, 1, 0},
                                v.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    v.view->SetViewType(VekDrwSectionView);
  });
  // Seen from above in each of its pieces: the thread is a circle there, too.
  ExpectView("bridge", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 0}, {50, 0}, {105, 20}}), 1, 0, {0, 1, 0},
                                v.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    VekFields(v.parameters->GetSection()).SetInteger("BridgeView", 1);
  });
  // The cut faces alone. They look the same whichever way the profile was drawn.
  const std::vector<VekMathPoint2D> forwards{{-5, 30}, {40, 30}, {40, 10}, {105, 10}},
      backwards(forwards.rbegin(), forwards.rend());
  for (const std::vector<VekMathPoint2D>& profile : {forwards, backwards})
    ExpectView("cut", product.root, kTop, [&](const NewView& v) {
      v.parameters->CreateSection(v.Chain(profile), 0, 1, {0, 1, 0}, v.AddView(0, 0, "Mother"), 0, nullptr,
                                  nullptr);
    });
  ExpectView("cut_aligned", product.root, kTop, [](const NewView& v) {
    v.parameters->CreateSection(v.Chain({{-5, 30}, {72, 30}, {112, 60}}), 1, 1, {0, 1, 0},
                                v.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  });
  ExpectView("box", product.root, kIsometric, [](const NewView& v) {
    v.generation->SetBox3DPoints({-5, -5, -5}, {72, -5, -5}, {-5, 30, -5}, {-5, -5, 50});
    v.generation->SetBox3DClipping(0, 0);
  });
}

// Cut faces have outlines like any other; zig-zags stand only where the view ends and the model goes on.
TEST(Views, OfAnAssemblyInABox) {
  const Assembly assembly;
  const NewView drawn(kFront);
  drawn.generation->SetBox3DPoints({20, 30, -40}, {85, 30, -40}, {20, 100, -40}, {20, 30, 60});
  drawn.generation->SetBox3DClipping(0, 0);
  ChangedView(drawn.view).Show(assembly.root);
  ExpectGolden("box_assembly.svg", Print(drawn.sheet));
}

// One bolt is pulled out, the other one hidden, and the bracket coloured.
TEST(Views, OfAScene) {
  const Assembly assembly;
  const VekBaseUnknown_var scene = VekChoiceServices::AddScene(assembly.root, "Exploded");
  VekSceneChange pulledOut, hidden, red;
  VekMathTransformation place;
  VekIMovable_var(assembly.firstBolt)->GetPosition(place);
  pulledOut.position = VekMathTransformation(VekMathVector(0, 0, 40)) * place;
  hidden.looks.SetShowAttr(VekHidden);
  red.looks.SetColor(255, 0, 0, 1);
  for (const auto& [instance, change] :
       {std::pair(assembly.firstBolt, pulledOut), std::pair(assembly.secondBolt, hidden),
        std::pair(assembly.bracket, red)})
    EXPECT_EQ(VekChoiceServices::SetInScene(scene, FindOccurrence(assembly.root, {instance}), change), S_OK);
  const NewView drawn(kIsometric);
  drawn.parameters->Set3DColorInheritance(1);
  ChangedView(drawn.view).Show(scene);
  ExpectGolden("scene.svg", Print(drawn.sheet));
}

// Two breakouts of one depth make one opening. A box ends within it; nothing ends beside a kink. The detail
// takes the lines as they are drawn, with kinks of its own.
TEST(Views, ThatAreOpened) {
  const Assembly assembly;
  const NewView drawn(kFront);
  const ChangedView shown(drawn.view, assembly.root);
  auto open = [&](double left, double low, double right, double high) {
    const VekMathPlane middle({0, 50, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    VekIDftGenViewModification_var(GenerationOf(drawn.view))
        ->AddBreakoutFromPolygon({{left, low}, {right, low}, {right, high}, {left, high}}, middle, false);
  };
  open(20, -5, 60, 20);
  open(50, 5, 130, 30);
  drawn.generation->SetBox3DPoints({10, -100, 2}, {100, -100, 2}, {10, 200, 2}, {10, -100, 60});
  drawn.generation->SetBox3DClipping(0, 0);
  shown.Update();
  VekIDftView_var detail;
  VekIDftGenViewFactory_var(drawn.sheet)
      ->CreateDetailViewFromCircle(250, 100, 1, {55, 14}, 14, VekIDftView_var(drawn.view), detail.Receive(),
                                   "", 0, nullptr, 0);
  detail->SetScale(3);
  ChangedView(VekIView_var(detail)).Update();
  ExpectGolden("opened.svg", Print(drawn.sheet));
}

// Axes once went back to where their part stands in the model.
TEST(Views, OfUnfoldedSectionsKeepTheirAxes) {
  const Assembly assembly;
  struct {
    const char* name;
    std::vector<VekMathPoint2D> profile;
    VekMathPlane plane;
    bool isBridge;
  } cases[] = {{"aligned", {{-5, 30}, {70, 30}, {145, 90}}, kFront, false},
               {"bridge", {{5, 5}, {72, 30}, {145, 55}}, kTop, true},
               {"straight bridge", {{5, 5}, {72, 30}}, kTop, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const NewView drawn(c.plane);
    drawn.parameters->CreateSection(drawn.Chain(c.profile), 1, 0, {0, 1, 0}, drawn.AddView(0, 0, "Mother"), 0,
                                    nullptr, nullptr);
    if (c.isBridge) VekFields(drawn.parameters->GetSection()).SetInteger("BridgeView", 1);
    const ChangedView shown(drawn.view, assembly.root);
    const std::string before = Print(drawn.sheet);
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
    EXPECT_EQ(Print(drawn.sheet), before);
  }
}

// A long one with a hole, at a fifth of its size, with a spot as large as it is.
struct ShaftOnSheet : DrawingFixture {
  ShaftOnSheet() {
    VekIDftView_var(whole)->SetScale(0.2);
    ChangedView(whole).Show(VekProductServices::GetRoot(model));
  }
  VekIDftView_var Enlarge(int kind) const {
    VekIDftView_var detail;
    VekIDftGenViewFactory_var(sheet)->CreateDetailViewFromPolygon(
        100, 100, kind, {{40, -35}, {120, -35}, {120, 35}, {40, 35}}, VekIDftView_var(whole),
        detail.Receive(), "", 0, nullptr, 0);
    detail->SetScale(1);
    return detail;
  }
  void Save(const SavedFiles& path) const {
    const VekILinkableObject_var part =
        model->GetContainers()[0]->ListMembersHere(VekIPsiRepresentationReference::ClassName())[1];
    part->GetDocument()->Save(path("part"));
    model->Save(path("shaft"));
    document->Save(path("drawing"));
  }
  VekDocument_var model = VekReadStep(InProject("examples/shaft.step"));
  VekIView_var whole = AddView(150, 200, "Front", kFront);
};

TEST(Views, ThatEnlargeDrawnLines) {
  for (const auto& [mode, name] : {std::pair(VekDrwExactMode, "shaft_quick_detail.svg"),
                                   {VekDrwApproximateMode, "shaft_quick_detail_raster.svg"}}) {
    const ShaftOnSheet shaft;
    if (mode != VekDrwExactMode) {
      shaft.whole->GetGenerSpec()->SetGenerationMode(mode);
      ChangedView(shaft.whole).Update();
    }
    const VekIView_var detail = shaft.Enlarge(1);
    detail->GetGenerSpec()->SetGenerationMode(mode);
    ChangedView(detail).Update();
    ExpectGolden(name, Print(shaft.sheet));
  }
}

TEST(Views, OfRoundBodiesThatAreCutOff) {
  auto shaft = std::make_unique<ShaftOnSheet>();
  for (const VekIView_var& view : {VekIView_var(shaft->Enlarge(0)), shaft->whole}) {
    const VekBaseUnknown_var feature = GenerationOf(view);
    VekDftGVSModelerServices::ApplyGVSToView("DefaultGenerativeStyle", VekIDftGenView_var(feature));
    VekIDftGenGVSOverloadAccess_var style;
    VekIDftGenGVSSpecsAccess_var(feature)->GetGVSOverloadAccess(style, true);
    for (const char* cut : {"Detail", "Break"})
      style->SetStringOverload(VekUnicodeString("ViewDressup.Operators.") + cut + ".CylinderLimitEdge",
                               "SBreak");
    if (view == shaft->whole)
      for (const auto& [from, to] : {std::pair(150, 400), {420, 440}})
        VekIDftGenViewModification_var(feature)->AddBreak({double(from), 0}, {double(to), 0}, 0, false, true);
    // The second update finds the ends that are there.
    for (int i = 0; i < 2; ++i) ChangedView(view).Update();
  }
  const std::string drawn = Print(shaft->sheet);
  ExpectGolden("shaft_s_breaks.svg", drawn);
  const SavedFiles path("round ends");
  shaft->Save(path);
  shaft.reset();
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  EXPECT_EQ(Print(VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])), drawn);
}

// A detail of the whole view, which is broken afterwards: nothing changes with the next update, or when the
// drawing is opened again.
TEST(Views, OnAGridThatAreBrokenOrEnlarged) {
  auto shaft = std::make_unique<ShaftOnSheet>();
  shaft->whole->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  const ChangedView whole(shaft->whole);
  auto update = [](const ChangedView& view) {
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    EXPECT_EQ(view.Update(), S_OK);
  };
  update(whole);
  const VekIView_var spot = shaft->Enlarge(1);
  spot->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
  update(ChangedView(spot));
  EXPECT_EQ(GenerationOf(spot)->IsAResultHRV(), S_OK);
  VekIDftGenViewModification_var(whole.Feature())->AddBreak({150, 0}, {400, 0}, 0, false, true);
  update(whole);
  const std::string drawn = Print(shaft->sheet);
  update(whole);
  EXPECT_EQ(Print(shaft->sheet), drawn);
  const SavedFiles path("raster views");
  shaft->Save(path);
  shaft.reset();
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  EXPECT_EQ(Print(VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])), drawn);
}

// A screw in the tapped hole of the bracket, cut along its axis.
TEST(Views, OfScrews) {
  const Bracket bracket;
  ExamplePart screw("Screw");
  screw.factory->CreatePad(ExampleSketch(screw, 0).AddCircle(0, 0, 8), 6);
  screw.factory->CreatePad(ExampleSketch(screw, 0).AddCircle(0, 0, 5), -15);
  screw.Update();
  screw.factory->CreateThread(VekPartServices::PickFace(screw.body, {5, 0, -10}), {"M10", 10, 12});
  screw.Update();
  const PartInProduct product(bracket);
  const VekIPrdObject_var reference = VekProductServices::CreateProduct(product.document, "Screw");
  VekProductServices::AddRepresentation(reference, screw.document);
  VekProductServices::AddInstance(product.root, reference, VekMathTransformation(VekMathVector(72, 30, 25)));
  for (const std::string name : {"screw_cut", "screw_whole", "screw_hidden_lines", "screw_beside_cut"}) {
    ExpectView(name, product.root, kTop, [&](const NewView& v) {
      v.parameters->SetHiddenLinesMode(name == "screw_hidden_lines");
      const double y = name == "screw_beside_cut" ? 29.7 : 30;
      v.parameters->CreateSection(v.Chain({{55, y}, {90, y}}), 0, 0, {0, 1, 0}, v.AddView(0, 0, "Mother"), 0,
                                  nullptr, nullptr);
    });
    VekProductServices::SetAttribute(reference, "E_DrwUncutInSections", true);
  }
}

// Four upright ones at the corners, and one around the foot of the boss.
TEST(Views, OfFillets) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const char* names[] = {"fillets_none", "fillets_boundaries", "fillets_symbolic", "fillets_original",
                         "fillets_projected"};
  for (int mode = VekFilletNone; mode <= VekFilletProjectedOriginalEdges; ++mode)
    ExpectView(names[mode], product.root, kIsometric, [&](const NewView& v) {
      v.parameters->SetExtractionMode(VekGenSmoothEdges, false);
      v.parameters->SetFilletRepresentation(mode);
    });
}

// The foot of the boss runs on behind the cut, and once showed through it.
TEST(Views, OfFilletsBehindACut) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  auto countItems = [&](int fillets) {
    const NewView drawn(kFront);
    drawn.parameters->SetFilletRepresentation(fillets);
    drawn.parameters->CreateSection(drawn.Chain({{-5, 30}, {105, 30}}), 0, 0, {0, 1, 0},
                                    drawn.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
    return ChangedView(drawn.view, product.root).Feature()->GetDrawItemList().Size();
  };
  EXPECT_EQ(countItems(VekFilletOriginalEdges), countItems(VekFilletNone));
}

// Two faces of the plate lie in one plane: there is no edge between them.
TEST(Views, WithSmoothEdges) {
  ExamplePart plate("Plate");
  plate.factory->CreatePad(ExampleSketch(plate, 0).AddPolygon({{0, 0}, {20, 0}, {50, 0}, {50, 20}, {0, 20}}),
                           10);
  plate.Update();
  ExpectView("flat", PartInProduct(plate).root, kIsometric,
             [](const NewView& v) { v.parameters->SetExtractionMode(VekGenSmoothEdges, true); });
}

TEST(Views, InTheColorsOfTheirModel) {
  const Bracket bracket;
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  VekIVisProperties_var(bracket.boss)->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces);
  ExpectView("painted", PartInProduct(bracket).root, kFront,
             [](const NewView& v) { v.parameters->Set3DColorInheritance(1); });
}

// It goes on to show what lies exactly under a nearer edge.
TEST(Views, OfAnOldVersion) {
  ExpectView("old", PartInProduct(Bracket()).root, kFront, [](const NewView& v) {
    v.parameters->SetHiddenLinesMode(1);
    VekFields(v.generation).Remove("DrwForceHLROcclusionDetection");
    VekFields(v.generation).SetInteger("GenVersion", 6424001);
  });
}

TEST(Views, WithoutSmallParts) {
  ExpectView("large_parts", Assembly().root, kFront,
             [](const NewView& v) { v.parameters->SetSmallestDimensionForPart(50); });
}

// On a sheet that is on the screen while the model changes.
TEST(Views, ThatTheUserChanged) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(150, 150, "View", ChangedView::Plane()), product.root);
  ChangedView::Color(shown.At({10 - 3.3, 10, 10}), 255, 0, 0);
  ChangedView::Hide(shown.At({90 - 3.3, 10, 10}));
  ChangedView::MakeZigZag(shown.At({50, 0, 10}));
  shown.Delete(shown.At({60, 30, 18}));
  Print(drawing.sheet);

  VekFields(bracket.plate).SetDouble("Length", 20);
  bracket.Update();
  shown.Update();
  EXPECT_EQ(VekIIsolate_var(shown.At({50, 0, 0}))->Isolate(), S_OK);
  ExpectGolden("changed.svg", Print(drawing.sheet));
}

// The sheet stays on the screen: nobody updates it meanwhile.
TEST(Views, ShowWhatWasUndone) {
  for (int mode : {VekDrwExactMode, VekDrwApproximateMode}) {
    SCOPED_TRACE(mode);
    const Bracket bracket;
    const PartInProduct product(bracket);
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(150, 150, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(mode);
    const ChangedView shown(view, product.root);
    const std::function<void()> changes[] = {
        [&] { ChangedView::Color(shown.At({35, 18, 10}), 255, 0, 0); },
        [&] { ChangedView::Hide(shown.At({35, 42, 10})); },
        [&] { ChangedView::MakeZigZag(shown.At({50, 0, 0})); },
        [&] { shown.Delete(shown.At({50, 0, 10})); },
    };
    std::vector<std::string> states{Print(drawing.sheet)};
    for (const auto& change : changes) {
      VekUndoManager::Begin("Change");
      change();
      VekUndoManager::Commit();
      states.push_back(Print(drawing.sheet));
      EXPECT_NE(states.back(), states[states.size() - 2]);
    }
    for (int i = 3; i >= 0; --i) {
      EXPECT_EQ(VekUndoManager::Undo(), S_OK);
      EXPECT_EQ(Print(drawing.sheet), states[i]);
    }
    for (int i = 1; i <= 4; ++i) {
      EXPECT_EQ(VekUndoManager::Redo(), S_OK);
      EXPECT_EQ(Print(drawing.sheet), states[i]);
    }
  }
}

// The exact part, its mesh, and its mesh without faces look the same.
TEST(Views, OfMeshes) {
  const Bracket bracket;
  const PartInProduct exact(bracket);
  const MeshDocument mesh(bracket.GetBody()), withoutFaces(bracket.GetBody());
  const DrawingFixture drawing;
  double x = 75;
  for (const VekIPrdObject_var& root : {exact.root, mesh.product, withoutFaces.product}) {
    MeshDocument::inOneFace = root == withoutFaces.product;
    const VekIView_var view = drawing.AddView(x, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
    view->GetGenerSpec()->SetHiddenLinesMode(1);
    view->GetGenerSpec()->SetExtractionMode(VekGenSmoothEdges, true);
    ChangedView(view).Show(root);
    x += 125;
  }
  MeshDocument::inOneFace = false;
  ExpectGolden("meshes.svg", Print(drawing.sheet));
}

// A section in a 3D box, and two breakouts: the deeper one, which is round, takes a part of the other.
TEST(Views, ThatAreCutOnAGrid) {
  const Assembly assembly;
  const NewView inBox(kFront), opened(kTop);
  for (const NewView* v : {&inBox, &opened}) v->parameters->SetGenerationMode(VekDrwApproximateMode);
  inBox.generation->SetBox3DPoints({15, 5, -5}, {125, 5, -5}, {15, 90, -5}, {15, 5, 32});
  inBox.generation->SetBox3DClipping(0, 0);
  inBox.parameters->CreateSection(inBox.Chain({{-5, 50}, {145, 50}}), 0, 0, {0, 1, 0},
                                  inBox.AddView(0, 0, "Mother"), 0, nullptr, nullptr);
  AddBreakout(opened.view, NewRectangle(opened.document, 15, 15, 75, 65), 20, 50);
  AddBreakout(opened.view, opened.Circle(85, 65, 30), 6, 50);
  for (const auto& [view, name] : {std::pair(&inBox, "box_raster.svg"), {&opened, "breakouts_raster.svg"}}) {
    const ChangedView shown(view->view, assembly.root);
    const std::string drawn = Print(view->sheet);
    ExpectGolden(name, drawn);
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    shown.Update();
    EXPECT_EQ(Print(view->sheet), drawn);
  }
}

TEST(Views, ThatShowNothing) {
  VekDocument_var products = VekProductServices::CreateDocument();
  ExpectView("nothing", VekProductServices::CreateProduct(products, "Empty"), kFront);
}

}  // namespace
