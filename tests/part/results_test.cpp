// What a part hands to a drawing: its bodies, holes and threads.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/features/fields.h"
#include "platform/geometry/operators.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/constraints.h"
#include "platform/part/requests.h"
#include "platform/part/threads.h"
#include "platform/visualisation/objects.h"

namespace {

std::vector<VekITerTechResBase_var> ListResults(const ExamplePart& part) {
  std::vector<VekITerTechResBase_var> results;
  VekIUnknownList_var groups, group;
  VekITerDocument_var(part.document)->GetResultGroups(groups.Receive());
  for (unsigned i = 0; SUCCEEDED(groups->Item(i, VekIUnknownList::ClassId(), group.ReceiveAny())); ++i) {
    VekITerTechResBase_var result;
    for (unsigned j = 0; SUCCEEDED(group->Item(j, VekITerTechResBase::ClassId(), result.ReceiveAny())); ++j)
      results.push_back(result);
  }
  return results;
}

VekListPtrVekFace FacesOf(const VekITerTechResBase_var& result, const char* context = "") {
  VekListPtrVekFace faces;
  result->GetFaces(faces, context);
  return faces;
}

}  // namespace

TEST(TechnologicalResults, TappedHole) {
  Bracket bracket;
  std::vector<VekITerTechResBase_var> results = ListResults(bracket);
  ASSERT_EQ(results.size(), 2u);
  EXPECT_EQ(results[0], bracket.tappedHole);

  VekMathAxis axis;
  ASSERT_EQ(results[0]->GetAxis(axis, ""), S_OK);
  EXPECT_LT(axis.GetOrigin().DistanceTo({72, 30, 25}), 1e-9);
  EXPECT_LT((axis.GetThirdDirection() - VekMathVector(0, 0, -1)).Norm(), 1e-9);

  VekIPrtTechResThread_var thread = results[0];
  ASSERT_TRUE(thread);
  VekUnicodeString text;
  double diameter = 0, depth = 0;
  thread->GetText(text);
  thread->GetDiameter(diameter);
  thread->GetDepth(depth);
  EXPECT_EQ(text, "M10");
  EXPECT_EQ(diameter, 10);
  EXPECT_EQ(depth, 16);
  EXPECT_DOUBLE_EQ(VekIPrtThreadStandard_var(thread)->GetParameter()->GetReal(), 0.01);
  EXPECT_EQ(FacesOf(results[0]).Size(), 1);
  EXPECT_EQ(FacesOf(results[0], "UnfoldedView").Size(), 0);
}

// Through the upper and the lower flange of a channel.
TEST(TechnologicalResults, ThreadsBeginOnceWhereTheirHolePassesACavity) {
  const struct {
    double depth;
    std::vector<double> lengths;
    bool isDepthTold = true;
  } cases[] = {{8, {8}}, {20, {10}, false}, {34, {4, 10}}, {0, {10, 10}}, {-1, {10, 10}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.depth);
    ExamplePart channel("Channel");
    channel.factory->CreatePad(ExampleSketch(channel, 0).AddRectangle(0, 0, 30, 30), 40);
    channel.factory->CreatePocket(ExampleSketch(channel, 30).AddRectangle(5, 0, 30, 30), 20);
    channel.factory->CreatePad(ExampleSketch(channel, 30).AddRectangle(0, 0, 30, 30), 10);
    const VekThreadData thread{"M6", 6, c.depth};
    const VekISpecObject_var hole =
        channel.factory->CreateHole(channel.body, {20, 15, 40}, {0, 0, -1}, 5, 0, &thread);
    channel.factory->CreateHole(channel.body, {20, 15, 0}, {0, 0, 1}, 5, 10);  // from the other side, too
    channel.Update();
    std::vector<double> lengths;
    for (const VekThreadedFace& face : VekIThreadedFaces_var(hole)->ListThreadedFaces())
      lengths.push_back(face.length);
    EXPECT_THAT(lengths, testing::UnorderedPointwise(testing::DoubleNear(1e-6), c.lengths));
    VekMathAxis axis;
    VekITerTechResBase_var(hole)->GetAxis(axis, "");
    EXPECT_NEAR(axis.GetOrigin().GetZ(), 40, 1e-6);
    const VekIDimCst_var depth = VekListConstraints(hole)[3];
    EXPECT_EQ(c.isDepthTold, static_cast<bool>(depth->GetValueParameter())) << "or it ends in the cavity";
  }
}

TEST(TechnologicalResults, APlainHoleIsNoThreadAndKnowsItsCopies) {
  Bracket bracket;
  VekITerTechResBase_var hole = bracket.hole;
  EXPECT_TRUE(VekIPrtTechResHole_var(hole));
  EXPECT_FALSE(VekIPrtTechResThread_var(hole));
  EXPECT_FALSE(VekIGenDrwThreadableList_var(hole));
  EXPECT_EQ(FacesOf(hole).Size(), 4);

  VekListPtrVekMathTransformation copies;
  EXPECT_EQ(VekIPattern_var(bracket.holes)->GetInstanceTransformations({"2.1", "9.9"}, copies), S_FALSE);
  ASSERT_EQ(copies.Size(), 1);
  EXPECT_EQ(*copies[1] * VekMathPoint(10, 10, 0), VekMathPoint(90, 10, 0));
  delete copies[1];
}

// The shaft of a bolt keeps its shape: the thread is drawn from its free end.
TEST(TechnologicalResults, ThreadOfABolt) {
  Bolt bolt;
  std::vector<VekITerTechResBase_var> results = ListResults(bolt);
  ASSERT_EQ(results.size(), 1u);
  VekMathAxis axis;
  results[0]->GetAxis(axis, "");
  EXPECT_LT(axis.GetOrigin().DistanceTo({0, 0, -25}), 1e-9);
  EXPECT_LT((axis.GetThirdDirection() - VekMathVector(0, 0, 1)).Norm(), 1e-9);

  VekListPtrVekFace* faces = nullptr;
  VekRawColldouble diameters, unused;
  VekIGenDrwThreadableList_var(results[0])->GetThreadFaces({0, 0, 1}, "", nullptr, &faces, diameters, unused);
  std::unique_ptr<VekListPtrVekFace> owned(faces);
  ASSERT_EQ(owned->Size(), 1);
  EXPECT_NEAR(diameters[1], 5.1, 1e-9) << "that of its thin line, which lies in the bolt";
}

// The thin line of a thread lies in the material, whichever way its pad grew.
TEST(TechnologicalResults, ThreadsKnowBoltsFromHoles) {
  for (const double length : {30, -30}) {
    SCOPED_TRACE(length);
    ExamplePart ring("Ring");
    ring.factory->CreatePad(ExampleSketch(ring, 0).AddCircle(0, 0, 10).AddCircle(0, 0, 5), length);
    ring.Update();
    const VekMathPoint outside(10, 0, length / 2), inside(5, 0, length / 2);
    const VekISpecObject_var bolt =
        ring.factory->CreateThread(VekPartServices::PickFace(ring.body, outside), {"M20", 20, 12});
    const VekISpecObject_var hole =
        ring.factory->CreateThread(VekPartServices::PickFace(ring.body, inside), {"M12", 12, 12});
    ring.Update();
    const std::vector<VekThreadedFace> onBolt = VekIThreadedFaces_var(bolt)->ListThreadedFaces(),
                                       inHole = VekIThreadedFaces_var(hole)->ListThreadedFaces();
    ASSERT_EQ(onBolt.size(), 1u);
    ASSERT_EQ(inHole.size(), 1u);
    EXPECT_FALSE(onBolt[0].inHole);
    EXPECT_NEAR(onBolt[0].drawnDiameter, 17, 1e-9);
    EXPECT_TRUE(inHole[0].inHole);
    EXPECT_NEAR(inHole[0].drawnDiameter, 12, 1e-9);
  }
}

TEST(PartRequests, BodiesAndTheirSolids) {
  Bracket bracket;
  VekListValVekBaseUnknown_var bodies, results, none;
  VekIPartRequest_var(bracket.part)->GetBodies("", bodies);
  ASSERT_EQ(bodies.Size(), 1);
  VekIBodyRequest_var(bodies[1])->GetResults("", results);
  ASSERT_EQ(results.Size(), 1);
  VekIPartRequest_var(bracket.part)->GetBodies("Unfolded", none);
  VekIBodyRequest_var(bodies[1])->GetResults("Unfolded", none);
  EXPECT_EQ(none.Size(), 0);

  VekIMmiDftGenRequestOperator_var requests;
  VekIMmiDftGenRequestOperatorFactory::CreateVekIMmiDftGenRequestOperator(bracket.body, requests.Receive());
  VekBody_var body;
  EXPECT_EQ(requests->GetBodyOfElement(results[1], body), S_OK);
  EXPECT_EQ(body, bracket.GetBody());

  int flag = 1;
  VekListPtrVekBrpScope scopes;
  VekIBrpIdentifierService_var identifiers;
  VekGeoFactory_var factory;
  EXPECT_EQ(requests->GetContainerScopes(bracket.document->GetSpecContainer(), "", nullptr, flag, scopes,
                                         identifiers.Receive(), factory.Receive()),
            S_OK);
  ASSERT_EQ(scopes.Size(), 1);
  VekBody_var scoped;
  EXPECT_EQ(VekMfGNServices::GetBody(scopes[1], scoped), S_OK);
  EXPECT_EQ(scoped, body);
  EXPECT_EQ(factory->FindObject(scopes[1]->GetTag()), body);
}

TEST(PartRequests, ASetOfSurfacesIsNoSolidBody) {
  Bracket bracket;
  ExamplePart part("Copy");
  VekISpecObject_var set = part.factory->CreateGeometricalSet("Skin");
  part.factory->CreateImport(set, bracket.GetBody());
  part.Update();
  EXPECT_FALSE(VekIMechanicalTool_var(set));
  EXPECT_TRUE(VekIGSMTool_var(set));
  EXPECT_EQ(VekMmrSetServices::IsAGSOrAnOGS(set), 1);
  VekListValVekBaseUnknown_var bodies, sets, results;
  VekIPartRequest_var(part.part)->GetBodies("", bodies);
  VekIPartRequest_var(part.part)->GetGeometricalSets("", sets);
  EXPECT_EQ(bodies.Size(), 1);  // the empty one that every part has
  ASSERT_EQ(sets.Size(), 1);
  VekIBodyRequest_var(sets[1])->GetResults("", results);
  ASSERT_EQ(results.Size(), 1);
  VekListValVekBody_var built;
  VekIShapeFeatureBody_var(results[1])->GetBodies(built);
  EXPECT_EQ(built[1]->GetNbCells(), bracket.GetBody()->GetNbCells());
}

TEST(PartRequests, ASetHandsOutEachElementAsABody) {
  ExamplePart part("Wires");
  VekGeoFactory_var geometry = part.document->GetResultContainer();
  VekISpecObject_var set = part.factory->CreateGeometricalSet("Paths"), line;
  for (double y : {0, 30}) {
    VekCrvLimits limits;
    VekCurve* curve = geometry->CreateLine(VekMathPoint(0, y, 0), VekMathPoint(50, y, 0), &limits);
    VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(geometry, nullptr, curve, limits));
    wire->Run();
    line = part.factory->CreateImport(set, VekBody_var(wire->GetResult()));
  }
  part.factory->CreateImport(set, Bracket().GetBody());
  VekISpecObject_var axes = part.factory->CreateAxisSystem(set, VekMathPoint(1, 2, 3));
  part.Update();
  VekListValVekBaseUnknown_var results;
  VekIBodyRequest_var(set)->GetResults("", results);
  std::vector<int> dimensions;
  for (const VekBaseUnknown_var& result : results) {
    VekListValVekBody_var built;
    VekIShapeFeatureBody_var(result)->GetBodies(built);
    ASSERT_EQ(built.Size(), 1);
    dimensions.push_back(built[1]->GetDimension());
    // The names of its cells lead back to them.
    VekListPtrVekEdge edges;
    built[1]->GetCells(1, edges);
    VekIBRepAccess_var name = VekBRepDecodeCellInBody(edges[1], built[1]);
    ASSERT_TRUE(name);
    EXPECT_EQ(name->GetFeature(), result);
    EXPECT_EQ(name->GetBody(), built[1]);
    VekListPtrVekCell cells;
    name->GetCells(cells);
    ASSERT_EQ(cells.Size(), 1);
    EXPECT_TRUE(cells[1]->IsEqual(edges[1]));
  }
  EXPECT_EQ(dimensions, (std::vector{1, 1, 3}));

  // Built again, it stays the body that it was, unless an element is left out.
  const int built = VekFields(set).GetInteger("BodyTag");
  set->SetUpToDate(false);
  part.Update();
  EXPECT_EQ(VekFields(set).GetInteger("BodyTag"), built);
  VekFields(results[1]).SetBoolean("Deactivated", true);
  part.Update();
  EXPECT_NE(VekFields(set).GetInteger("BodyTag"), built);
  results.RemoveAll();
  VekIBodyRequest_var(set)->GetResults("", results);
  EXPECT_EQ(results.Size(), 2);

  VekIMfMonoDimResult_var curve = line;
  ASSERT_TRUE(curve);
  EXPECT_EQ(curve->GetBody()->GetDimension(), 1);
  VekMathPoint origin;
  EXPECT_EQ(VekIMf3DAxisSystem_var(axes)->GetOrigin(origin), S_OK);
  EXPECT_EQ(origin, VekMathPoint(1, 2, 3));
}

// Fillets are short or long, and each says that it is one.
TEST(PartRequests, FilletsAreKnownAsSuch) {
  ExamplePart part("Bar");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 30, 30), 5);
  part.Update();
  part.factory->CreateFillet({VekPartServices::PickEdge(part.body, {30, 30, 2.5})}, 20);
  part.Update();
  VekListPtrVekFace faces;
  part.GetBody()->GetCells(2, faces);
  int fillets = 0;
  for (VekFace* face : faces) fillets += VekFilletSurface_var(face->GetSurface()) ? 1 : 0;
  EXPECT_EQ(fillets, 1);
}

TEST(PartRequests, APartShowsItsBodies) {
  Bracket bracket;
  for (const VekBaseUnknown_var& object :
       std::vector<VekBaseUnknown_var>{bracket.part, bracket.body, bracket.plate, bracket.document}) {
    VekI3DGeoVisu_var visualisation = object;
    ASSERT_TRUE(visualisation);
    auto* rep = dynamic_cast<Vek3DBagRep*>(visualisation->BuildRep());
    ASSERT_TRUE(rep);
    EXPECT_NEAR(rep->GetBox().GetZMax(), 25, 0.01);
    rep->DropChildren();
    rep->Destroy();
  }
}

TEST(PartRequests, APartShowsItselfAsItIs) {
  Bracket bracket;
  auto height = [](VekBaseUnknown* object) {
    auto* rep = dynamic_cast<Vek3DRep*>(VekI3DGeoVisu_var(object)->GetRep());
    return rep ? rep->GetBox().GetZMax() : 0;
  };
  const std::vector<VekBaseUnknown_var> shown = {bracket.part, bracket.body, bracket.document};
  for (const VekBaseUnknown_var& object : shown) EXPECT_NEAR(height(object), 25, 0.01);
  bracket.boss->GetAttribute("Length")->SetDouble(40);
  bracket.Update();
  for (const VekBaseUnknown_var& object : shown) EXPECT_NEAR(height(object), 50, 0.01);
}

TEST(PartServices, AlgorithmConfigurationOfAFeature) {
  Bracket bracket;
  VekSoftwareConfiguration* read = nullptr;
  int isNew = 0;
  EXPECT_NE(VekMfAlgoConfigServices::GetConfiguration(bracket.part, &read, &isNew), S_OK);
  VekMfAlgoConfigServices::CreateConfigurationData(bracket.part);
  ASSERT_EQ(VekMfAlgoConfigServices::GetConfiguration(bracket.part, &read, &isNew), S_OK);
  VekOwned<VekSoftwareConfiguration> first(read);
  EXPECT_EQ(isNew, 1);
  VekOwned<VekSoftwareConfiguration> stored(new VekSoftwareConfiguration("Level", -3, 700));
  EXPECT_EQ(VekMfAlgoConfigServices::StoreConfiguration(bracket.part, stored.get()), S_OK);
  VekMfAlgoConfigServices::GetConfiguration(bracket.part, &read, &isNew);
  VekOwned<VekSoftwareConfiguration> again(read);
  EXPECT_EQ(isNew, 0);
  EXPECT_TRUE(again->IsEqual(*stored));
}
