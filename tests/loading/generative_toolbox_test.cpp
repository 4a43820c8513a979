// Places, extents and names of 3D elements in a view.
#include "loading/generative_toolbox.h"

#include <gtest/gtest.h>

#include "platform/geometry/curves_surfaces.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "preprocessing/solid_record.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

namespace {

// The view is linked to the root of the whole assembly before each test. Tests that want a
// narrower view first drop that link with RemoveAllLinks.
struct ToolboxTest : testing::Test, DrawingFixture {
  ToolboxTest() {
    links = LinksOf(view);
    links->AddPositiveLink(assembly.root);
  }
  // Builds the link through the same path that occurrences use below the root. An empty path
  // stands for the root itself, as NamesAndRepresentations relies on.
  VekIDftLinkableObject_var LinkTo(const VekListValVekIPrdObject_var& path,
                                   const VekIPLMNavRepOccurrence_var& representation = nullptr) const {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, assembly.root, path, representation, link.Receive());
    return link;
  }

  Assembly assembly;
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenViewLinks_var links;
  VekHandle<VekDrwGenerativeToolBoxImpl> toolbox = new VekDrwGenerativeToolBoxImpl;
};

TEST_F(ToolboxTest, Places) {
  VekDftGenContext_var context;
  NewGenContext(view, context.Receive());
  VekMathTransformation expected, place;
  VekIMovable_var(assembly.secondBolt)->GetPosition(expected);
  // The same bolt is handed over in both forms, as an occurrence and as a link, and both must give
  // one place.
  const VekBaseUnknown_var occurrence = FindOccurrence(assembly.root, {assembly.secondBolt}),
                           link = LinkTo({assembly.secondBolt});
  for (const VekBaseUnknown_var& element : {occurrence, link}) {
    EXPECT_EQ(toolbox->GetTransfoAccordingToView(context, element, place), S_OK);
    // The inverse of the expected place undoes the answer, so the product is the identity just
    // when the two agree within tolerance.
    EXPECT_TRUE((expected.Inverse() * place).IsIdentity());
  }
  // Older views stand to their reference element.
  links->RemoveAllLinks();
  // With the old position set and the bolt as the sole positive link, the bolt is its own
  // reference element, so it has no offset from itself. The link to the root had to go first.
  VekFields(GenerationOf(view)).SetBoolean("GenOldPosition", true);
  links->AddPositiveLink(occurrence);
  EXPECT_EQ(toolbox->GetTransfoFromElemAccordingToView(view, occurrence, place), S_OK);
  EXPECT_TRUE(place.IsIdentity());

  // A missing or unsuitable argument is told apart from a context that is there but has no view:
  // the first gives E_INVALIDARG, the second E_FAIL.
  EXPECT_EQ(toolbox->GetTransfoAccordingToView(nullptr, occurrence, place), E_INVALIDARG);
  EXPECT_EQ(toolbox->GetTransfoFromElemAccordingToView(view, nullptr, place), E_INVALIDARG);
  EXPECT_EQ(toolbox->GetTransfoFromElemAccordingToView(view, sheet, place), E_INVALIDARG) << "no 3D element";
  VekDftGenContext_var withoutView = new VekDftGenContext;
  EXPECT_EQ(toolbox->GetTransfoAccordingToView(withoutView, occurrence, place), E_FAIL);
}

TEST_F(ToolboxTest, PlaceOfAnEdge) {
  links->RemoveAllLinks();
  ChangedView drawn(view, FindOccurrence(assembly.root, {assembly.bracket}));
  VekMathTransformation expected, place;
  VekIMovable_var(assembly.bracket)->GetPosition(expected);
  // Lists count from 1, so an empty one must stop the test before its first item is read.
  ASSERT_TRUE(drawn.Feature()->GetDrawItemList().Size());
  EXPECT_EQ(toolbox->GetTransfoFromGenItem(drawn.Feature()->GetDrawItemList()[1], place), S_OK);
  EXPECT_TRUE((expected.Inverse() * place).IsIdentity());
  EXPECT_EQ(toolbox->GetTransfoFromGenItem(nullptr, place), E_INVALIDARG);
}

TEST_F(ToolboxTest, FacesSeenFromTheirEdge) {
  VekListPtrVekIPLMComponent path;
  // The path runs from the root down to the bolt, so the face is judged where the assembly puts it
  // and not in the part's own axes.
  for (const VekIPLMComponent_var component : {assembly.root, assembly.secondBolt}) path.Append(component);
  VekListPtrVekFace faces;
  assembly.boltPart.GetBody()->GetCells(2, faces);
  int across = 0, along = 0, curved = 0;
  for (VekFace* face : faces) {
    VekHandle<VekOmbObjectInContext> inContext;
    ASSERT_EQ(VekOmbObjectInContext::CreateElementInContext(path, face, inContext.Receive()), S_OK);
    // Preset along Z to show whether the call writes it: a face that is not perpendicular must
    // leave Z at 1, while a normal handed out has Z 0.
    VekMathDirection normal(0, 0, 1);
    // 2 is no possible answer, so the 0 checked after a failure must have been written by the
    // call.
    unsigned char perpendicular = 2;
    const HRESULT answer = toolbox->IsPlanarFacePerpendicularToGenView(inContext, VekIDftView_var(view),
                                                                       &perpendicular, &normal);
    if (FAILED(answer)) {
      ++curved;
      EXPECT_EQ(perpendicular, 0);
      continue;
    }
    ++(perpendicular ? across : along);
    EXPECT_NEAR(normal.GetZ(), perpendicular ? 0 : 1, 1e-9) << "handed out for such faces only";
  }
  EXPECT_EQ(across, 6) << "the sides of the head";
  // Ends of the bolt face the view, and its round faces fail. Only lower bounds are kept for both,
  // while the six sides are exact.
  EXPECT_GE(along, 2);
  EXPECT_GE(curved, 1);
}

TEST_F(ToolboxTest, NamesAndRepresentations) {
  EXPECT_EQ(GetNodeName(nullptr), "");
  EXPECT_EQ(GetNodeName(LinkTo({assembly.secondBolt})), " -- Bolt.2");
  EXPECT_EQ(VekDrwSolStruct().GetBodyName(), "");
  VekDrwSolStruct body;
  body.LinkableFeature = assembly.boltPart.body;
  EXPECT_EQ(body.GetBodyName(), VekIAlias_var(assembly.boltPart.body)->GetAlias());

  VekDftGenContext_var context;
  NewGenContext(view, context.Receive());
  VekListValVekIDftLinkableObject_var shown;
  // The root stands for all it holds, so four representations come back, the second bolt last.
  EXPECT_EQ(toolbox->ComputeListOfResultRepresentations(links, context, LinkTo({}), shown), S_OK);
  ASSERT_EQ(shown.Size(), 4);
  const VekUnicodeString last = GetNodeName(shown[4]);
  EXPECT_TRUE(last.ToStdString().ends_with(" -- Bolt.2")) << last.ToStdString();
  // The list still holds four entries here and must come back with one, so earlier results are
  // replaced and not added to.
  EXPECT_EQ(toolbox->ComputeListOfResultRepresentations(links, context, LinkTo({assembly.bracket}), shown),
            S_OK);
  EXPECT_EQ(shown.Size(), 1);
  EXPECT_EQ(toolbox->ComputeListOfResultRepresentations(links, context, nullptr, shown), E_FAIL);

  // Starts at a value other than 0, to show that the version is reset even when the call fails.
  int version = 5;
  EXPECT_EQ(toolbox->GetGenVersionDebug(VekISpecObject_var(GenerationOf(view)), version), E_FAIL)
      << "nobody answers it";
  EXPECT_EQ(version, 0);
  EXPECT_TRUE(toolbox->Get2DBoundingBoxRender(nullptr, VekMathPlane(), 1e6).IsEmpty());
}

}  // namespace
