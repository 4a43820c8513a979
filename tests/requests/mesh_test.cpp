// Representations without exact geometry.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/generation_requests.h"
#include "platform/polyhedral/body.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/objects.h"
#include "tests/requests/new_factory.h"

namespace {

// A document without exact geometry: it shows a bolt, raised by 50.
class MeshShow : public VekExtIVisu {
  VEK_COMPONENT(MeshShow, VekExtIVisu)
 public:
  // The bolt's own representation goes into a bag that carries the placement, so the offset lies
  // in the bag's matrix and not in the bolt's geometry. The matrix takes three axes and then the
  // origin: the axes are those of the identity, and the origin (0, 0, 50) is the raise.
  VekRep* BuildRep() override {
    Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
    bag->SetMatrix(Vek4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 50}));
    bag->AddChild(*VekI3DGeoVisu_var(Bolt().GetBody())->BuildRep());
    return bag;
  }
};

}  // namespace

// The string has to equal the one the test gives to VekDocument, since it ties MeshShow to
// documents of that type.
VEK_EXTENSION(MeshShow, VekDataExtension, "TestMesh")
VEK_ANSWERS(MeshShow, VekI3DGeoVisu)

TEST(Meshes, AreTakenFromWhatADocumentShows) {
  VekDocument_var products = VekProductServices::CreateDocument(), mesh = new VekDocument("TestMesh");
  VekIPrdObject_var scan = VekProductServices::CreateProduct(products, "Scan");
  // Attached before the occurrences are fetched, so that GetRepOccurrence below has a
  // representation to return.
  VekProductServices::AddRepresentation(scan, mesh);
  VekIPLMNavOccurrence_var root;
  VekIPLMNavRepOccurrence_var representation;
  VekIDftGenRootOccurrenceMgt_var(scan)->GetRootOccurrence(root.Receive());
  root->GetRepOccurrence(representation.Receive());
  VekIDftPublicGenRequest_var request = representation;
  VekIDftGenRequestFactory_var factory = NewFactory();
  VekDftGenContext_var context = new VekDftGenContext;

  VekListValVekIDftGenHybridResult_var hybrid;
  EXPECT_EQ(request->GetPublicHybridResults(context, context, factory, hybrid), S_OK);
  ASSERT_EQ(hybrid.Size(), 1);
  VekMathTransformation* placement = nullptr;
  ASSERT_EQ(hybrid[1]->GetRelativeTransformation(&placement), S_OK);
  // The getter hands over an object that the caller has to delete.
  std::unique_ptr<VekMathTransformation> owned(placement);
  // The 50 is found only in the bag's matrix, so the placement must have been read from the
  // representation.
  EXPECT_EQ(placement->GetVector().GetZ(), 50);

  VekListValVekIDftGenLightResult_var light;
  EXPECT_EQ(request->GetPublicLightResults(context, context, factory, light), S_OK);
  ASSERT_EQ(light.Size(), 1);
  VekRep* shown = nullptr;
  // Starts as true, so that the false expected below must have been written by GetRepToDestroy.
  bool toDestroy = true;
  light[1]->GetRep(&shown);
  light[1]->GetRepToDestroy(toDestroy);
  EXPECT_FALSE(toDestroy) << "the document keeps it";
  // Compares addresses: the result shares the very representation that the document shows, which
  // is why nobody here destroys it.
  EXPECT_EQ(shown, VekI3DGeoVisu_var(mesh)->GetRep());
}

// A result holds one kind of body at a time: setting either kind drops the other. Even a null
// exact body does so, and the mesh that was set before it can't be read any more.
TEST(Meshes, AndExactBodiesExcludeEachOther) {
  Bolt bolt;
  VekIDftGenHybridResult_var result;
  NewFactory()->CreateGenHybridResult(result);
  VekHandle<VekPolyBody> mesh, gotMesh;
  *mesh.Receive() = VekPolyBody::CreateNative();
  VekBody_var exact;
  result->SetExactBody(bolt.GetBody());
  EXPECT_EQ(result->GetExactBody(exact.Receive()), S_OK);
  result->SetPolyhedralBody(mesh);
  EXPECT_EQ(result->GetExactBody(exact.Receive()), E_FAIL);
  EXPECT_EQ(result->GetPolyhedralBody(gotMesh.Receive()), S_OK);
  result->SetExactBody(nullptr);
  EXPECT_EQ(result->GetPolyhedralBody(gotMesh.Receive()), E_FAIL);
}
