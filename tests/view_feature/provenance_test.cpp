// From generated edges to the 3D model, and back.
#include <gtest/gtest.h>

#include "platform/features/services.h"
#include "tests/support/features.h"
#include "tests/support/generated.h"
#include "view_feature/properties_from_3d.h"
#include "view_feature/provenance_index.h"
#include "view_feature/result_lists.h"

namespace {

// A view that shows an assembly in which one bolt is used twice.
struct AssemblyView : DrawingFixture {
  Assembly assembly;
  VekIView_var view = AddView(100, 100, "Front");
  VekIHlrView_var generation = GenerationOf(view);
  ShownBody bracket = Show(assembly.bracketPart, assembly.root, assembly.bracket);
  ShownBody bolt1 = Show(assembly.boltPart, assembly.root, assembly.firstBolt);
  ShownBody bolt2 = Show(assembly.boltPart, assembly.root, assembly.secondBolt);
  VekListValVekIDrawItem_var ofBracket, ofBolt1, ofBolt2;

  AssemblyView() {
    ofBracket = Generate(generation, bracket);
    ofBolt1 = Generate(generation, bolt1);
    ofBolt2 = Generate(generation, bolt2);
  }
  int CountFrom(VekGeometry* cell, const VekIDftLinkableObject_var& context = nullptr) const {
    VekListPtrVekGeometry cells = {cell};
    return generation->SearchListDrawItem(&cells, context).Size();
  }
};

}  // namespace

TEST(Provenance, LeadsFromThe3DModelToItsEdges) {
  AssemblyView shown;
  ASSERT_TRUE(shown.generation);
  ASSERT_GT(shown.ofBolt1.Size(), 10);
  EXPECT_EQ(shown.generation->GetDrawItemList().Size(),
            shown.ofBracket.Size() + shown.ofBolt1.Size() + shown.ofBolt2.Size());

  VekListPtrVekEdge edges;
  VekListPtrVekFace faces;
  shown.bolt1.body->GetCells(1, edges);
  shown.bolt1.body->GetCells(2, faces);
  EXPECT_EQ(shown.CountFrom(edges[1]), 2) << "once for each bolt";
  EXPECT_EQ(shown.CountFrom(edges[1], shown.bolt1.representation), 1);

  VekListPtrVekEdge around;
  faces[1]->GetEdges(around);
  EXPECT_EQ(shown.CountFrom(faces[1], shown.bolt2.representation), around.Size());

  VekListPtrVekCell neighbours;
  shown.bolt1.body->GetNeighbours(edges[1], 2, neighbours);
  ASSERT_EQ(neighbours.Size(), 2);
  VekListPtrVekGeometry both = {neighbours[1], neighbours[2]};
  VekListValVekIDrawItem_var between =
      shown.generation->SearchListDrawItem(&both, shown.bolt1.representation);
  ASSERT_EQ(between.Size(), 1) << "only the edge between the two faces";
  EXPECT_EQ(between[1], shown.ofBolt1[1]);

  EXPECT_EQ(shown.generation->SearchListDrawItemFromBody(shown.bracket.body, nullptr).Size(),
            shown.ofBracket.Size());
  EXPECT_EQ(shown.generation->SearchListDrawItem(nullptr, shown.bolt2.representation).Size(),
            shown.ofBolt2.Size());
  std::unique_ptr<VekListValVekIDrawItem_var> ofFeature(
      shown.generation->SearchListDrawItemFromFeature(shown.bracket.feature));
  ASSERT_TRUE(ofFeature);
  EXPECT_EQ(ofFeature->Size(), shown.ofBracket.Size());
}

// A feature has the lines of the faces that it made, a body all of them.
TEST(Provenance, LeadsFromFeaturesToTheLinesOfTheirFaces) {
  const AssemblyView shown;
  const Bracket& part = shown.assembly.bracketPart;
  auto count = [&](const VekBaseUnknown_var& element) {
    return shown.generation->SearchListDrawItemFromFBRep(element, nullptr, nullptr).Size();
  };
  const int all = shown.ofBracket.Size();
  VekListPtrVekFace faces;
  VekListPtrVekEdge around;
  shown.bracket.body->GetCells(2, faces);
  faces[1]->GetEdges(around);
  EXPECT_EQ(count(VekBaseUnknown_var(faces[1])), around.Size());
  EXPECT_EQ(count(VekBaseUnknown_var(shown.bracket.body)), all);
  EXPECT_EQ(count(part.body), all);
  for (const VekISpecObject_var& feature : {part.boss, part.hole, part.bossFillet}) {
    EXPECT_GT(count(feature), 0);
    EXPECT_LT(count(feature), all / 2);
  }
}

TEST(Provenance, IsToldByEachEdge) {
  AssemblyView shown;
  const VekIDrawItem_var& item = shown.ofBolt2[3];
  VekListPtrVekEdge edges;
  shown.bolt2.body->GetCells(1, edges);
  EXPECT_EQ(item->GetBody(0, 0), shown.bolt2.body);
  std::unique_ptr<VekListPtrVekEdge> own(item->GetProvEdges(0, 0));
  ASSERT_TRUE(own && own->Size() == 1);
  EXPECT_TRUE((*own)[1]->IsEqual(edges[3]));
  EXPECT_EQ(item->GetProvFaces(0, 0).Size(), 2);
  VekIDftLinkableObject_var instance;
  ASSERT_EQ(item->GetRepInstance(instance.Receive()), S_OK);
  EXPECT_EQ(instance->Compare(shown.bolt2.representation), S_OK);
  EXPECT_NE(instance->Compare(shown.bolt1.representation), S_OK);
  std::unique_ptr<VekMathTransformation> placement(item->GetTransfo());
  ASSERT_TRUE(placement);
  EXPECT_LT((placement->GetVector() - VekMathVector(110, 70, 0)).Norm(), 1e-9);
}

TEST(Provenance, FollowsRemovalAndUndo) {
  AssemblyView shown;
  VekListPtrVekEdge edges;
  shown.bolt1.body->GetCells(1, edges);
  ASSERT_EQ(shown.CountFrom(edges[2]), 2);
  VekUndoManager::Begin("Delete");
  VekDibProtectedServices::DeleteSpecAndConnection(shown.ofBolt1[2]);
  EXPECT_EQ(shown.CountFrom(edges[2]), 1);
  EXPECT_EQ(shown.generation->GetDrawItemList().Locate(shown.ofBolt1[2]), 0);
  VekUndoManager::Commit();
  ASSERT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(shown.CountFrom(edges[2]), 2);
  ASSERT_EQ(VekUndoManager::Redo(), S_OK);
  EXPECT_EQ(shown.CountFrom(edges[2]), 1);
}

TEST(Provenance, SharesLinksAndPlacements) {
  AssemblyView shown;
  EXPECT_EQ(shown.generation->GetNbSeenRepInstances(), 6)
      << "a representation and a feature for each of three";
  VekListValVekBaseUnknown_var products;
  ASSERT_EQ(shown.generation->GetListOfSeenProduct(products), S_OK);
  EXPECT_EQ(products.Size(), 3);

  VekMathTransformation place(VekMathVector(1, 2, 3)), same(VekMathVector(1, 2, 3 + 1e-6)),
      other(VekMathVector(1, 2, 4));
  VekISpecObject_var feature = shown.generation->AddTransfo(place);
  ASSERT_TRUE(feature);
  EXPECT_EQ(shown.generation->AddTransfo(same), feature);
  EXPECT_NE(shown.generation->AddTransfo(other), feature);
  shown.generation->RemovePrivateData();
  EXPECT_EQ(shown.generation->AddTransfo(same), feature) << "found again in the drawing";
}

TEST(ProvenanceIndex, FindsWhatComesFromAllGeometriesAtOnce) {
  FeatureDocument document;
  VekISpecObject_var feature = document.Make("HlrViewFeat");
  ResultLists results(*feature);
  ProvenanceIndex index(results);
  Bracket bracket;
  VekListPtrVekFace faces;
  bracket.GetBody()->GetCells(2, faces);

  VekIDrawItem_var corner = document.MakeEarly("VekEarlyGenItem"),
                   border = document.MakeEarly("VekEarlyGenItem");
  EXPECT_EQ(index.Add(Source::kPersistentGeometry, faces[1], corner), E_FAIL) << "nobody has searched yet";
  ASSERT_EQ(index.BuildGeometry(), S_OK);
  EXPECT_EQ(index.BuildGeometry(), S_FALSE);
  for (VekFace* face : {faces[1], faces[2], faces[3]}) index.Add(Source::kPersistentGeometry, face, corner);
  index.Add(Source::kPersistentGeometry, faces[1], border);
  index.Add(Source::kTemporaryGeometry, faces[1], border);

  const struct {
    const char* name;
    VekListPtrVekGeometry geometries;
    ProvenanceIndex::Items found;
  } cases[] = {
      {"one face", {faces[1]}, {corner, border}},
      {"two faces", {faces[1], faces[2]}, {corner}},
      {"a face that shows nothing", {faces[1], faces[4]}, {}},
      {"none", {}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ProvenanceIndex::Items found = index.Find(c.geometries, nullptr);
    EXPECT_TRUE(std::equal(found.begin(), found.end(), c.found.begin(), c.found.end()))
        << found.Size() << " items";
  }
  EXPECT_EQ(index.FindFromFaces({faces[1], faces[2]}).Size(), 2) << "each item once";
}

TEST(PropertiesFrom3D, ComeFromTheProductOfEachInstance) {
  AssemblyView shown;
  VekISpecObject_var feature = shown.generation;
  ResultLists results(*feature);
  ProvenanceIndex index(results);
  PropertiesFrom3D properties(*feature, index);
  VekIGenerSpec_var parameters = shown.view;
  parameters->Set3DColorInheritance(0);
  parameters->Set3DPointsSymbol(1);
  EXPECT_EQ(properties.Decide(false), E_FAIL) << "the view inherits nothing";
  parameters->Set3DColorInheritance(1);
  EXPECT_EQ(properties.Decide(false), E_FAIL) << "it was decided already";
  properties.Release();

  VekVisPropertiesValues red, blue;
  red.SetColor(255, 0, 0);
  blue.SetColor(0, 0, 255);
  EXPECT_EQ(properties.KeepProduct(shown.bolt1.representation, &red), S_OK);
  EXPECT_EQ(properties.KeepProduct(shown.bolt1.representation, &blue), S_OK);
  ASSERT_EQ(properties.Decide(false), S_OK);
  auto colorOf = [&](const ShownBody& body) {
    unsigned color[3] = {};
    VekVisPropertiesValues values;
    HRESULT rc = properties.FindOfProduct(nullptr, body.representation, VekPropertyColor, values);
    values.GetColor(color[0], color[1], color[2]);
    return SUCCEEDED(rc) ? std::vector<unsigned>(color, color + 3) : std::vector<unsigned>();
  };
  EXPECT_EQ(colorOf(shown.bolt1), (std::vector<unsigned>{255, 0, 0})) << "the first colour counts";
  EXPECT_TRUE(colorOf(shown.bolt2).empty()) << "its twin has none";
  properties.Release();
  EXPECT_TRUE(colorOf(shown.bolt1).empty());
}
