// Details and breakouts cut the bodies of a view, and nothing else.
#include "preprocessing/part_preprocessor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>
#include <stdexcept>

#include "host/examples.h"
#include "links/generation_context.h"
#include "loading/data_retriever.h"
#include "platform/geometry/measures.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/operator_manager.h"
#include "preprocessing/topological_services.h"
#include "startup/view_errors.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"

namespace {

HRESULT ProcessParts(const VekIView_var& view, const DocumentInstances& instances) {
  const ViewRequest request = ReadViewRequest(view);
  return VekDrwPartPreprocessor(view, request, {}).ProcessParts(instances);
}

class PartPreprocessorTest : public testing::Test, protected DrawingFixture {
 protected:
  PartPreprocessorTest() {
    links = LinksOf(view);
    links->AddPositiveLink(assembly.root);
  }
  DocumentInstances Retrieve() {
    VekDftGenContext_var context;
    NewGenContext(view, context.Receive(), nullptr, true);
    context->AddProjectionPlane(VekMathPlane());
    VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
    EXPECT_EQ(retriever->RetrieveData(), S_OK);
    return retriever->TakePartInstances();
  }
  DocumentInstances Cut() {
    DocumentInstances instances = Retrieve();
    EXPECT_EQ(ProcessParts(view, instances), S_OK);
    return instances;
  }
  // As a view of meshes would find them.
  static void TurnIntoMeshes(const DocumentInstances& instances) {
    for (const auto& instance : instances) {
      auto mesh = std::make_shared<VekDrwSolStruct>();
      VekRep* shown = VekI3DGeoVisu_var(instance->GetSolids()[0]->Body)->GetRep();
      mesh->PolyBody = new VekDrwPolyBody(GetPolyBodiesFromRep(shown)[0].body, 1);
      instance->SetSolids({mesh});
      instance->SetContainer(nullptr);  // files of meshes have none
    }
  }
  void AddSection(double x, double y, double toX, int type, const VekMathVector& sight) {
    view = AddView(100, 100, "View");
    links = LinksOf(view);
    links->AddPositiveLink(assembly.root);
    VekISketch_var profile = NewProfile(document);
    const double start[] = {x, y}, end[] = {toX, y};
    VekI2DWFFactory_var(profile)->CreateLine(start, end);
    ASSERT_EQ(VekIGenerSpec_var(view)->CreateSection(profile, 0, type, sight, AddView(0, 0, "Mother"), 0,
                                                     nullptr, nullptr),
              S_OK);
  }
  // By the name of the instance.
  static const VekDocumentInstance& Of(const DocumentInstances& instances, const std::string& name) {
    for (const auto& instance : instances)
      if (GetNodeName(instance->GetDftLinkableObject()).ToStdString().ends_with(" " + name)) return *instance;
    throw std::runtime_error(name + " is missing");
  }
  // Where the faces that look upwards in the model lie; rounded.
  static std::set<int> LevelsOf(const VekDocumentInstance& instance) {
    std::set<int> levels;
    for (const auto& solid : instance.GetSolids()) {
      if (!solid->Body) continue;
      std::unique_ptr<VekTopMathEvalToolKit> toolKit(
          VekPGMCreateTopMathEvalToolKit(instance.GetGeoFactory()));
      VekListPtrVekFace faces;
      solid->Body->GetCells(2, faces);
      for (VekFace* face : faces) {
        VekMathPoint point;
        VekMathVector normal;
        if (SUCCEEDED(toolKit->Evaluate(face, point, normal)) &&
            (instance.GetTransformation() * normal).GetZ() > 0.99)
          levels.insert(static_cast<int>(std::lround((instance.GetTransformation() * point).GetZ())));
      }
    }
    return levels;
  }
  int CountGeometry() const {
    int count = 0;
    for (const ExamplePart* part : std::initializer_list<const ExamplePart*>{
             &assembly.basePart, &assembly.bracketPart, &assembly.boltPart})
      count += part->document->GetResultContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
    return count;
  }

  Assembly assembly;
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenViewLinks_var links;
};

// As some sources give them, and older models.
TEST_F(PartPreprocessorTest, BoxesCutBodiesAndMeshesOfOneInstance) {
  const VekIDftGenView_var generation = GenerationOf(view);
  generation->SetBox3DPoints({-5, -5, -5}, {50, -5, -5}, {-5, 500, -5}, {-5, -5, 500});
  generation->SetBox3DClipping(0, 0);
  DocumentInstances instances = Retrieve();
  for (const auto& instance : instances) {
    const auto exact = instance->GetSolids()[0], mesh = std::make_shared<VekDrwSolStruct>();
    VekRep* shown = VekI3DGeoVisu_var(exact->Body)->GetRep();
    mesh->PolyBody = new VekDrwPolyBody(GetPolyBodiesFromRep(shown)[0].body, 1);
    instance->SetSolids({mesh, exact, mesh});
  }
  ASSERT_EQ(VekDrw3DOperatorMgr::Apply(VekIGenerSpec_var(view)->Get3DOperators(), instances), S_OK);
  const auto& solids = Of(instances, "Base plate.1").GetSolids();
  ASSERT_EQ(solids.size(), 3u);
  for (const int position : {0, 1, 2}) {
    VekMathBox box;
    if (position == 1)
      solids[position]->Body->GetBoundingBox(box);
    else
      VekPolyGetBoundingBox(solids[position]->PolyBody->GetPolyBody(), nullptr, box);
    EXPECT_NEAR(box.GetHigh().GetX(), 50, 0.01) << position;
  }
  EXPECT_TRUE(Of(instances, "Bolt.2").GetSolids().empty()) << "it stands beside the box";
}

TEST_F(PartPreprocessorTest, BreakoutsFollowEachOther) {
  using Levels = std::set<int>;
  const int before = CountGeometry();
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 50, 200), 6, 100), S_OK);
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 15, 200), 3, 100), S_OK);
  {
    const DocumentInstances instances = Cut();
    const VekDocumentInstance &base = Of(instances, "Base plate.1"), &cutBolt = Of(instances, "Bolt.1"),
                              &wholeBolt = Of(instances, "Bolt.2");
    EXPECT_EQ(LevelsOf(base), (Levels{3, 6, 12}));
    EXPECT_EQ(LevelsOf(cutBolt), Levels{6});
    EXPECT_EQ(LevelsOf(wholeBolt), (Levels{0, 25})) << "the same part, cut at another place only";

    std::set<FaceMaker> makers;
    for (const VekDrwFacStruct& face : base.GetFunctionnalFaces(0)) {
      makers.insert(face.Maker);
      EXPECT_TRUE(base.GetSolids()[0]->Body->BelongsTo(face.Face));
      EXPECT_EQ(face.Maker == FaceMaker::kBreakoutEnd, face.Operator != nullptr);
    }
    EXPECT_EQ(makers, (std::set{FaceMaker::kBreakoutSide, FaceMaker::kBreakoutEnd}))
        << "walls along the profile, and floors";
    EXPECT_TRUE(wholeBolt.GetFunctionnalFaces(0).empty());
  }
  EXPECT_EQ(CountGeometry(), before) << "the parts are as they were";
}

TEST_F(PartPreprocessorTest, SomeBodiesStayWhole) {
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 50, 200), 6, 100), S_OK);
  DocumentInstances instances = Retrieve();
  const std::set<int> whole = LevelsOf(Of(instances, "Base plate.1"));
  for (const auto& instance : instances)
    for (const auto& solid : instance->GetSolids()) solid->Flags |= VekDrwSolStruct::kNoBreakouts;
  EXPECT_EQ(ProcessParts(view, instances), S_OK);
  EXPECT_EQ(LevelsOf(Of(instances, "Base plate.1")), whole);

  instances = Retrieve();
  for (const auto& instance : instances) {
    VekHandle<VekListOfVekDftGenOperatorType> inhibited = new VekListOfVekDftGenOperatorType;
    inhibited->Append(VekDftGenBreakout);
    instance->GetSolids()[0]->OperatorTypes = inhibited;
  }
  EXPECT_EQ(ProcessParts(view, instances), S_OK);
  EXPECT_EQ(LevelsOf(Of(instances, "Base plate.1")), whole);
}

TEST_F(PartPreprocessorTest, DetailsDropWhatTheyMiss) {
  VekISketch_var profile = NewProfile(document);
  const double center[] = {30, 30};
  VekI2DWFFactory_var(profile)->CreateCircle(center, 4);
  ASSERT_EQ(VekIGenerSpec_var(view)->CreateClipping(profile, AddView(0, 0, "Mother"), 0), S_OK);
  const int before = CountGeometry();
  {
    const DocumentInstances instances = Cut();
    for (const auto& [name, isThere] : {std::pair("Bolt.1", true), {"Bolt.2", false}, {"Base plate.1", true}})
      EXPECT_EQ(!Of(instances, name).GetSolids().empty(), isThere) << name;
    VekMathBox box;
    Of(instances, "Base plate.1").GetSolids()[0]->Body->GetBoundingBox(box);
    EXPECT_NEAR(box.GetXMax() - box.GetXMin(), 8, 0.01);
    for (const VekDrwFacStruct& face : Of(instances, "Base plate.1").GetFunctionnalFaces(0))
      EXPECT_EQ(face.Maker, FaceMaker::kDetail);
  }
  EXPECT_EQ(CountGeometry(), before);
}

// One bolt stands in the cut at y = 30, the other one behind it, upside down.
TEST_F(PartPreprocessorTest, SectionsKeepWhatLiesBehindThem) {
  const int before = CountGeometry();
  struct {
    const char* name;
    double start;
    VekMathVector sight;
    unsigned flags;                       // of all bodies
    double firstBolt, secondBolt, plate;  // how much of each is left along y, as a part of the whole
    double depth = 0;
    int version = SectionProfile::kCurrentTools;
  } cases[] = {
      {"looking back", -5, {0, 1, 0}, 0, 0.5, 1, 0.7},
      {"looking to the front", -5, {0, -1, 0}, 0, 0.5, 0, 0.3},
      {"whole bodies", -5, {0, -1, 0}, VekDrwSolStruct::kUncutInSections, 1, 0, 1},
      {"excluded bodies", -5, {0, -1, 0}, VekDrwSolStruct::kExcluded, 1, 1, 1},
      {"ending in the model", 60, {0, 1, 0}, 0, 0, 1, 0.7},
      {"down to a depth", -5, {0, 1, 0}, 0, 0.5, 0, 0.1, 10},
      {"of an older drawing, which knew no depth", -5, {0, 1, 0}, 0, 0.5, 1, 0.7, 10, 0},
      {"whole bodies of an older drawing", -5, {0, -1, 0}, VekDrwSolStruct::kUncutInSections, 1, 0, 1, 0, 0},
      {"excluded bodies of an older drawing", -5, {0, -1, 0}, VekDrwSolStruct::kExcluded, 1, 1, 1, 0, 0},
  };
  auto getWidth = [](const VekDocumentInstance& instance) {
    if (instance.GetSolids().empty()) return 0.0;
    const VekMathBox box = GetBoxOf(*instance.GetSolids()[0]);
    return box.GetYMax() - box.GetYMin();
  };
  for (const auto& c : cases)
    for (bool areMeshes : {false, true}) {
      SCOPED_TRACE(c.name + std::string(areMeshes ? ", meshes" : ""));
      AddSection(c.start, 30, 150, VekSectionAndBehind, c.sight);
      const VekFields section(VekIGenerSpec_var(view)->GetSection());
      section.SetInteger("Version", c.version);
      section.SetDouble("SectionDepth", c.depth);
      section.SetDouble("MaxSectionDepth", 50);
      const DocumentInstances instances = Retrieve();
      if (areMeshes) TurnIntoMeshes(instances);
      std::map<std::string, double> whole;
      for (const char* name : {"Bolt.1", "Bolt.2", "Base plate.1"})
        whole[name] = getWidth(Of(instances, name));
      for (const auto& instance : instances)
        for (const auto& solid : instance->GetSolids()) solid->Flags |= c.flags;
      EXPECT_EQ(ProcessParts(view, instances), S_OK);
      EXPECT_NEAR(section.GetDouble("MaxSectionDepth"), c.sight.GetY() > 0 ? 70 : 50, 1e-6);
      for (const auto& [name, left] :
           {std::pair("Bolt.1", c.firstBolt), {"Bolt.2", c.secondBolt}, {"Base plate.1", c.plate}})
        EXPECT_NEAR(getWidth(Of(instances, name)) / whole[name], left, 0.01) << name;
    }
  EXPECT_EQ(CountGeometry(), before);
}

// A whole screw takes the place of what it is screwed into, but not of its own part.
TEST_F(PartPreprocessorTest, ScrewsSpareTheirOwnPart) {
  AddSection(-5, 30, 150, VekSectionAndBehind, {0, 1, 0});
  const DocumentInstances instances = Retrieve();
  // As large as the plate, where the bracket stands.
  ThreadPreparation threads;
  threads.simplifiedBodies = {CloneBody(Of(instances, "Base plate.1").GetSolids()[0]->Body)};
  for (const auto& instance : instances)
    if (instance.get() == &Of(instances, "Bracket.1")) threads.simplifiedOwners = {instance.get()};
  const ViewRequest request = ReadViewRequest(view);
  EXPECT_EQ(VekDrwPartPreprocessor(view, request, threads).ProcessParts(instances), S_OK);
  EXPECT_FALSE(Of(instances, "Bracket.1").GetSolids().empty());
  for (const auto& [name, isCut] : {std::pair("Bolt.1", true), {"Bracket.1", false}}) {
    const std::vector<VekDrwFacStruct> faces = Of(instances, name).GetFunctionnalFaces(0);
    EXPECT_EQ(std::any_of(faces.begin(), faces.end(),
                          [](const VekDrwFacStruct& face) { return face.Maker == FaceMaker::kScrew; }),
              isCut)
        << name;
  }
}

// Where material before them stays, they could come out of it.
TEST_F(PartPreprocessorTest, WholePartsStepBeforeABreakoutAlongThem) {
  auto getPlace = [&](const DocumentInstances& instances) {
    const VekDocumentInstance& bolt = Of(instances, "Bolt.1");
    return VekMeasureInPlace(*bolt.GetSolids()[0]->Body, bolt.GetPlacementOf(*bolt.GetSolids()[0]));
  };
  const VekMathBox whole = getPlace(Retrieve());
  const VekMathPoint middle = whole.GetCenter();
  const struct {
    const char* name;
    double low, high;  // of what is opened
    double before;     // the middle of the bolt, in parts of how deep that is
    bool steps;
  } cases[] = {{"opened beside its axis", -50, 50, 0.2, true},
               {"opened in part, along its axis", -50, middle.GetZ(), 0, true},
               {"opened in part, beside its axis", -50, middle.GetZ(), 0.2, false},
               {"opened above it", 80, 90, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    view = AddView(100, 100, "View");
    links = LinksOf(view);
    links->AddPositiveLink(assembly.root);
    const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 0, 1},
                 corners[][2] = {{-50, c.low}, {200, c.low}, {200, c.high}, {-50, c.high}};
    const VekISketch_var profile =
        VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
    for (int i = 0; i < 4; ++i) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[(i + 1) % 4]);
    auto at = [](double y) {
      return VekMathPlane(VekMathPoint(0, y, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    };
    const double cut = middle.GetY() - c.before * (whole.GetYMax() - whole.GetYMin());
    ASSERT_EQ(VekIGenerSpec_var(view)->CreateBreakout(profile, {0, -1, 0}, at(cut), at(-100)), S_OK);
    const DocumentInstances instances = Retrieve();
    Of(instances, "Bolt.1").GetSolids()[0]->Flags |= VekDrwSolStruct::kNoBreakouts;
    EXPECT_EQ(ProcessParts(view, instances), S_OK);
    const VekMathBox box = getPlace(instances);
    EXPECT_EQ(box.GetCenter().GetY() < middle.GetY() - 1e-6, c.steps);
    EXPECT_NEAR(box.GetCenter().GetX(), middle.GetX(), 1e-6);
    EXPECT_NEAR(box.GetCenter().GetZ(), middle.GetZ(), 1e-6);
  }
}

// Else the material around them would hide their outline when the cut runs a little before it.
TEST_F(PartPreprocessorTest, WholePartsStepBeforeACutAlongThem) {
  const struct {
    const char* name;
    double before;  // the middle of the bolt, in parts of how deep that is
    bool steps;
  } cases[] = {{"along its axis", 0, true},
               {"beside it", 0.2, true},
               {"far from it", 0.4, false},
               {"behind it", -0.2, false}};
  auto getPlace = [&](const DocumentInstances& instances) {
    const VekDocumentInstance& bolt = Of(instances, "Bolt.1");
    return VekMeasureInPlace(*bolt.GetSolids()[0]->Body, bolt.GetPlacementOf(*bolt.GetSolids()[0]));
  };
  const VekMathBox whole = getPlace(Retrieve());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const double cut = whole.GetCenter().GetY() - c.before * (whole.GetYMax() - whole.GetYMin());
    AddSection(-5, cut, 150, VekSectionAndBehind, {0, 1, 0});
    const DocumentInstances instances = Retrieve();
    Of(instances, "Bolt.1").GetSolids()[0]->Flags |= VekDrwSolStruct::kUncutInSections;
    EXPECT_EQ(ProcessParts(view, instances), S_OK);
    const VekMathBox box = getPlace(instances);
    EXPECT_EQ(box.GetCenter().GetY() < cut, c.steps || c.before < 0);
    EXPECT_EQ(box.GetCenter().GetY() < whole.GetCenter().GetY() - 1e-6, c.steps);
    EXPECT_NEAR(box.GetCenter().GetX(), whole.GetCenter().GetX(), 1e-6);
    EXPECT_NEAR(box.GetCenter().GetZ(), whole.GetCenter().GetZ(), 1e-6);
  }
}

// Whose source asks for it.
TEST_F(PartPreprocessorTest, PartsMayStayOutOfBridgeViews) {
  for (bool isBridge : {false, true}) {
    SCOPED_TRACE(isBridge);
    AddSection(-5, 30, 150, VekSectionAndBehind, {0, 1, 0});
    const VekFields section(VekIGenerSpec_var(view)->GetSection());
    section.SetInteger("Depli", 1);
    section.SetInteger("BridgeView", isBridge);
    const DocumentInstances instances = Retrieve();
    VekDrwSolStruct& bolt = *Of(instances, "Bolt.1").GetSolids()[0];
    bolt.OperatorTypes = new VekListOfVekDftGenOperatorType;
    bolt.OperatorTypes->Append(VekDftGenUnfoldedSection);
    const VekBody_var whole = bolt.Body;
    EXPECT_EQ(ProcessParts(view, instances), S_OK);
    const VekDrwSolStruct& left = *Of(instances, "Bolt.1").GetSolids()[0];
    EXPECT_EQ(left.Body == whole, isBridge);
    EXPECT_EQ(left.ToolTransformation.has_value(), !isBridge);
    EXPECT_FALSE(Of(instances, "Base plate.1").GetFunctionnalFaces(1).empty());
  }
}

// Of a section cut only the faces are left: those of the first bolt, and of the plate around it.
TEST_F(PartPreprocessorTest, SectionCutsLeaveFacesAlone) {
  const int before = CountGeometry();
  for (bool areMeshes : {false, true}) {
    SCOPED_TRACE(areMeshes);
    AddSection(-5, 30, 150, VekSectionFacesOnly, {0, 1, 0});
    const DocumentInstances instances = Retrieve();
    if (areMeshes) TurnIntoMeshes(instances);
    EXPECT_EQ(ProcessParts(view, instances), S_OK);
    EXPECT_TRUE(Of(instances, "Bolt.2").GetSolids().empty());
    for (const char* name : {"Bolt.1", "Base plate.1"}) {
      const VekDocumentInstance& instance = Of(instances, name);
      ASSERT_EQ(instance.GetSolids().size(), 1u) << name;
      const VekMathBox box = GetBoxOf(*instance.GetSolids()[0]);
      EXPECT_NEAR(box.GetYMax() - box.GetYMin(), 0, 0.001) << name;
      EXPECT_GT(box.GetZMax() - box.GetZMin(), 10) << name;
      const std::vector<VekDrwFacStruct> faces = instance.GetFunctionnalFaces(1);
      ASSERT_FALSE(faces.empty()) << name;
      for (const VekDrwFacStruct& face : faces) EXPECT_EQ(face.SegmentNumber, 1);
    }
  }
  EXPECT_EQ(CountGeometry(), before);
}

TEST_F(PartPreprocessorTest, MeshesAreCutToo) {
  ASSERT_EQ(AddBreakout(view, NewRectangle(document, -5, -5, 50, 200), 6, 100), S_OK);
  const DocumentInstances instances = Retrieve();
  TurnIntoMeshes(instances);
  EXPECT_EQ(ProcessParts(view, instances), S_OK);
  for (const auto& [name, highest] : {std::pair("Bolt.1", 6.0), {"Bolt.2", 25.0}, {"Base plate.1", 12.0}}) {
    SCOPED_TRACE(name);
    const VekDocumentInstance& instance = Of(instances, name);
    ASSERT_EQ(instance.GetSolids().size(), 1u);
    VekMathBox box;
    VekPolyGetBoundingBox(instance.GetSolids()[0]->PolyBody->GetPolyBody(), &instance.GetTransformation(),
                          box);
    EXPECT_NEAR(box.GetZMax(), highest, 0.01);
    EXPECT_EQ(instance.GetFunctionnalFaces(0).empty(), name == std::string("Bolt.2")) << "which is not cut";
  }
}

TEST_F(PartPreprocessorTest, ProfilesMustBeThere) {
  ASSERT_EQ(AddBreakout(view, NewProfile(document), 6, 100), S_OK);
  const DocumentInstances instances = Retrieve();
  EXPECT_THROW(ProcessParts(view, instances), VekErrorPtr<VekDrwViewError>);
}

}  // namespace

// A piece of an angled section is turned about an edge of its document, wherever in that the body stands.
TEST(DocumentInstance, LaysPiecesOfSectionsFlat) {
  const VekMathTransformation place(VekMathVector(100, 0, 0));
  const VekModelInstance instance(nullptr, nullptr, &place);
  VekDrwSolStruct piece;
  piece.Placement = VekMathTransformation(VekMathVector(10, 0, 0));
  piece.ToolTransformation = VekMathTransformation(VekMathLine({}, VekMathVector(0, 0, 1)), std::acos(0.0));
  EXPECT_LT((instance.GetPlacementOf(piece) * VekMathPoint(1, 0, 0)).DistanceTo({100, 11, 0}), 1e-9);
}

// ---- Meshes ----

TEST(CellHelpers, StrayPointsAndEdges) {
  const double corners[24] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 0, 1, 1, 0, 1, 0, 1, 1, 1, 1, 1};
  VekHandle<VekPolyBody> box;
  *box.Receive() = CreatePolyBodyFromBox(corners, true);
  EXPECT_FALSE(HasIsolatedPolyVertices(box));
  EXPECT_FALSE(HasWirePolyEdges(box));
  EXPECT_FALSE(HasIsolatedPolyVertices(nullptr));
  EXPECT_FALSE(HasWirePolyEdges(nullptr));

  const float lone[] = {2, 0, 0}, wire[] = {0, 0, 0, 0, 0, -5};
  auto *points = new Vek3DLeafRep, *wires = new Vek3DLeafRep;
  points->AddGP(new Vek3DMarkerGP(lone, 1, 1), {});
  wires->AddGP(new Vek3DLineGP(wire, 2), {});
  auto* bag = Vek3DBagRep::CreateRep();
  bag->AddChild(*points);
  bag->AddChild(*wires);
  HRESULT answer = E_FAIL;
  std::vector<PlacedPolyBody> bodies = GetPolyBodiesFromRep(bag, &answer);
  EXPECT_EQ(answer, S_OK);
  ASSERT_EQ(bodies.size(), 2u);
  EXPECT_TRUE(HasIsolatedPolyVertices(bodies[0].body));
  EXPECT_TRUE(HasWirePolyEdges(bodies[1].body));
  wires->SetShowMode(1);
  EXPECT_EQ(GetPolyBodiesFromRep(bag).size(), 1u);
  bag->SetShowMode(1);
  EXPECT_TRUE(GetPolyBodiesFromRep(bag, &answer).empty());
  EXPECT_EQ(answer, S_FALSE) << "hidden";
  GetPolyBodiesFromRep(nullptr, &answer);
  EXPECT_EQ(answer, E_INVALIDARG);
  bag->Destroy();
}
