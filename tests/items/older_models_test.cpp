// Edges of older models: the drawing finds their faces again by numbering codes.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/drafting/generated_items.h"
#include "tests/support/features.h"
#include "tests/support/older_model.h"

// Checks that a drawn edge finds the faces it came from after the drawing was saved and loaded
// again. A small older model supplies a solid and two faces, which are stored in the edge as its
// origin. The edge then goes through Save and Load into a second document, where InitProvFaces
// must connect it with the model before the faces can be listed.
VEK_MODULE()

// A face of which nobody asks more than what it is.
class OlderFace : public VekFace {
  VEK_COMPONENT(OlderFace)
 public:
  bool IsATypeOf(int) override { return false; }
  int GetDimension() override { return 2; }
  int BelongsTo(VekBody*) override { return 0; }
  VekGeometry* GetGeometry() override { return nullptr; }
  void GetBoundingCells(VekListPtrVekCell&) override {}
  HRESULT GetMathPoint(VekMathPoint&) override { return E_FAIL; }
  void GetBoundingBox(VekMathBox&) override {}
  VekSurface* GetSurface(short*) override { return nullptr; }
  void GetSurLimits(VekSurLimits&) override {}
  VekPlane* GetPlane() override { return nullptr; }
  void GetInteriorParam(VekSurParam&) override {}
  HRESULT GetNormalInside(VekMathVector&) override { return E_FAIL; }
  short GetSideOf(VekCell*) override { return 0; }
  void GetEdges(VekListPtrVekEdge&) override {}
};
VEK_EXTENSION(OlderFace, VekDataExtension, "Vek_11_1")
VEK_ANSWERS(OlderFace, VekCell)
VEK_ANSWERS(OlderFace, VekFace)

TEST(EdgesOfOlderModels, FindTheirFacesAgain) {
  OlderModel model;
  VekDocument_var document = new VekDocument("model");
  const VekBaseUnknown_var solid = model.Add(16, 1)->GetImpl();
  // This entry is neither the solid nor one of the faces handed to the edge, and it stands between
  // them in the model.
  model.Add(0, 1);
  const VekIDrawItem::Objects faces{VekBaseUnknown_var(model.Add(11, 1)->GetImpl()),
                                    VekBaseUnknown_var(model.Add(11, 1)->GetImpl())};
  // Two documents, so that the loaded edge can know nothing but what was saved.
  FeatureDocument drawing, reopened;
  VekIDrawItem_var edge = drawing.MakeEarly("VekEarlyGenItem");
  ASSERT_EQ(edge->SetPersistentProvBody(VekBody_var(solid)), S_OK);
  ASSERT_EQ(edge->AddPersistentProvFaces(faces), S_OK);
  EXPECT_EQ(edge->GetTypeDoc(), 1);

  reopened.container->Load(drawing.container->Save());
  edge = reopened.container->ListMembersHere(VekIDrawItem::ClassName())[1];
  EXPECT_EQ(edge->GetTypeDoc(), 0) << "it is not saved";
  // The loaded edge is given the document and the root container of the model to look for its
  // faces in.
  ASSERT_EQ(edge->InitProvFaces(document, VekIContainer_var(model.GetRoot()->GetImpl())), S_OK);
  VekIDrawItem::Objects* found = nullptr;
  ASSERT_EQ(edge->GetProvFacesList(&found, 0), S_OK);
  // The caller owns the returned list, so the unique_ptr frees it. The faces must come back in the
  // order in which they were given.
  EXPECT_THAT(*std::unique_ptr<VekIDrawItem::Objects>(found), testing::ElementsAre(faces[1], faces[2]));
}
