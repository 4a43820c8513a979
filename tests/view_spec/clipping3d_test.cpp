// A 3D clipping shows what lies in a volume of the model; and the zig-zags of break lines.
#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/features/services.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "tests/support/changed_view.h"
#include "tests/support/dump.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"
#include "view_spec/operator_services.h"

// Views that know a volume themselves: an empty box for those that don't.
class TestVolumeOfView : public VekIDftGenExtendSpecsAccesProvider,
                         public VekIDftGen3DSpaceClipping3DGeometry {
  VEK_COMPONENT(TestVolumeOfView)
 public:
  // A test can't hand a volume to an extension that the platform attaches to views, so it is
  // shared through this static member. While it is null, GetSpecObject fails and the views of the
  // other tests have no volume of their own; whoever sets it must clear it again.
  static inline VekBaseUnknown_var volume;
  // Gives out the extended view itself, not the volume.
  HRESULT GetSpecObject(VekBaseUnknown** object) override {
    return volume ? VekBaseUnknown_var(GetImpl(0)).GiveTo(object) : E_FAIL;
  }
  HRESULT GetBody(VekBody** body) override {
    return VekIDftGen3DClipping3DGeometry_var(volume)->GetBody(body);
  }
};
VEK_EXTENSION(TestVolumeOfView, VekCodeExtension, "View")
VEK_ANSWERS(TestVolumeOfView, VekIDftGenExtendSpecsAccesProvider)
VEK_ANSWERS(TestVolumeOfView, VekIDftGen3DSpaceClipping3DGeometry)

namespace {

// A part beside the model, whose one body is the volume.
struct Volume : ExamplePart {
  // The sketch lies at -5 and the pad rises from there, so a height of 50 reaches from -5 to 45.
  // This puts the lower side clear of the bracket, whose plate begins at 0.
  Volume(double left, double low, double right, double high, double height) : ExamplePart("Volume") {
    pad = factory->CreatePad(ExampleSketch(*this, -5).AddRectangle(left, low, right, high), height);
    Update();
  }
  VekISpecObject_var pad;
};

// Declaration order counts: the product is built from the bracket, and the parameters are an
// interface of the view, which needs the drawing.
struct Clipping3DTest : testing::Test {
  DrawingFixture drawing;
  Bracket bracket;
  PartInProduct product{bracket};
  VekIView_var view = drawing.AddView(100, 100, "Top");
  VekIGenerSpec_var parameters = view;

  static VekIDftLinkableObject_var LinkTo(const ExamplePart& part) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(part.body), link.Receive());
    return link;
  }
  // Joins the boxes of all items in the view, so one item that sticks out of the volume is enough
  // to show.
  static VekMathBox2D BoxOf(const VekIHlrView_var& feature) {
    VekMathBox2D box;
    for (const VekIDrawItem_var& item : feature->GetDrawItemList()) box.AddBox(item->Get2DBox());
    return box;
  }
};

TEST_F(Clipping3DTest, ShowsWhatLiesInTheVolume) {
  // The volume overlaps the bracket's left lower corner. It begins at -5, but there is material
  // only from 0, so the view runs from 0 to 40 and up to 30 instead of 100 × 60.
  Volume volume(-5, -5, 40, 30, 50);
  ASSERT_EQ(parameters->Set3DClippingElement(LinkTo(volume)), S_OK);
  const ChangedView shown(view, product.root);
  VekMathBox2D box = BoxOf(shown.Feature());
  EXPECT_NEAR(box.GetXMin(), 0, 0.01);
  EXPECT_NEAR(box.GetXMax(), 40, 0.01);
  EXPECT_NEAR(box.GetYMax(), 30, 0.01);

  auto isUpToDate = [&] {
    // A call that fails leaves false here and counts as out of date.
    bool upToDate = false;
    VekIDftGenViewUpdate_var(shown.Feature())->IsViewUpToDate(&upToDate);
    return upToDate;
  };
  EXPECT_TRUE(isUpToDate());
  // The volume now ends at -5 + 7 = 2. The bracket hasn't changed, so it is the clipping alone
  // that must make the view out of date.
  volume.pad->GetAttribute("Length")->SetDouble(7);  // it ends within the plate
  volume.Update();
  EXPECT_FALSE(isUpToDate());
  shown.Update();
  EXPECT_TRUE(isUpToDate());
  VekMathBox inSpace;
  shown.Feature()->GetBox3DResult(&inSpace);
  EXPECT_GT(shown.Feature()->GetDrawItemList().Size(), 3);
  // Nothing has changed since the update above, and this one reports 0.
  EXPECT_EQ(shown.Update(), 0);
  ASSERT_EQ(parameters->Remove3DClipping(), S_OK);
  shown.Update();
  EXPECT_NEAR(BoxOf(shown.Feature()).GetXMax(), 100, 0.01);
}

TEST_F(Clipping3DTest, InstancesAreCutWhereTheyStand) {
  VekIPrdObject_var row = VekProductServices::CreateProduct(product.document, "Row");
  for (int i = 0; i < 4; ++i)
    VekProductServices::AddInstance(row, product.root, VekMathTransformation(VekMathVector(200 * i, 0, 0)),
                                    ("Bracket." + std::to_string(i)).c_str());
  // The instances are 100 wide and start at 0, 200, 400 and 600. If each were cut in its own
  // coordinates, all would lie within the volume and the view would reach 700. Cut where they
  // stand, the second ends at 250 and the last two vanish.
  const Volume volume(-5, -5, 250, 70, 50);  // the first one wholly, and half of the second
  ASSERT_EQ(parameters->Set3DClippingElement(LinkTo(volume)), S_OK);
  const ChangedView shown(view, row);
  const VekMathBox2D box = BoxOf(shown.Feature());
  EXPECT_NEAR(box.GetXMin(), 0, 0.01);
  EXPECT_NEAR(box.GetXMax(), 250, 0.01);
}

TEST(Clipping3D, AVolumeThatIsAwayHasNotChanged) {
  // The documents are made and saved in a scope of their own, so that their handles are gone
  // before the files are renamed and opened again.
  const SavedFiles file("clipped view");
  {
    DrawingFixture drawing;
    const Bracket bracket;
    PartInProduct product{bracket};
    const Volume volume(-5, -5, 40, 30, 50);
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(volume.body), link.Receive());
    const VekIView_var view = drawing.AddView(100, 100, "Top");
    VekIGenerSpec_var(view)->Set3DClippingElement(link);
    const ChangedView shown(view, product.root);
    bracket.document->Save(file("bracket"));
    product.document->Save(file("product"));
    volume.document->Save(file("volume"));
    drawing.document->Save(file("drawing"));
  }
  // Under another name the volume can't be found through the link stored in the drawing.
  file.Rename("volume", "hidden");
  const VekDocument_var drawing = VekDocument::Open(file("drawing")),
                        product = VekDocument::Open(file("product")),
                        bracket = VekDocument::Open(file("bracket"));
  auto isUpToDate = [&] {
    bool upToDate = false;
    VekIDftGenViewUpdate_var(GenerationOf(FindView(drawing)))->IsViewUpToDate(&upToDate);
    return upToDate;
  };
  // A volume that can't be reached counts as unchanged; otherwise a view would be out of date
  // merely because a file is away.
  EXPECT_TRUE(isUpToDate());
  file.Rename("hidden", "volume");
  const VekDocument_var volume = VekDocument::Open(file("volume"));
  // Once it is back it can be compared again, and it is still as it was at the last update.
  EXPECT_TRUE(isUpToDate());
}

TEST_F(Clipping3DTest, WhatHasNoVolumeIsRefused) {
  const VekIDftGenView_var generation = GenerationOf(view);
  // The box is there before the refused calls, since a clipping that was accepted would take its
  // place.
  generation->SetBox3DPoints({-5, -5, -5}, {40, -5, -5}, {-5, 70, -5}, {-5, -5, 50});
  generation->SetBox3DClipping(0, 0);
  const ChangedView shown(view, product.root);
  const std::string before = Dump(view);
  // The features are counted to find any that a refused call might leave behind in the drawing.
  const int features = drawing.document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size();
  // One link leads to a product, the other to a pad; neither is accepted as a volume, while the
  // body of a part is.
  VekIDftLinkableObject_var links[2];
  VekDfsLinksToolbox::BuildDftLink(VekBaseUnknown_var(product.root), links[0].Receive());
  VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(bracket.plate), links[1].Receive());
  for (const VekIDftLinkableObject_var& link : links)
    EXPECT_EQ(parameters->Set3DClippingElement(link), E_FAIL);
  EXPECT_EQ(drawing.document->GetSpecContainer()->ListMembersHere("VekISpecObject").Size(), features);
  shown.Update();
  EXPECT_EQ(Dump(view), before) << "the box is still there";

  const Volume volume(-5, -5, 30, 30, 50);
  VekListPtrVekIPLMComponent path;
  const VekIPLMComponent_var component = product.root;
  path.Append(component);
  VekOmbObjectInContext_var inContext, kept;
  // The volume can also be given as a body together with the path of components that leads to it.
  ASSERT_EQ(VekOmbObjectInContext::CreateElementInContext(path, volume.body, inContext.Receive()), S_OK);
  const VekIDftGenerSpec_var client = shown.Feature();
  ASSERT_EQ(client->Set3DClippingObject(inContext), S_OK);
  ASSERT_EQ(client->Get3DClippingObject(kept.Receive()), S_OK);
  VekISpecObject_var body;
  // What comes back need not be the same object, so it is asked for the feature behind it.
  kept->QueryInterface(VekISpecObject::ClassId(), body.ReceiveAny());
  EXPECT_EQ(body, volume.body);
  // Setting what was just read is allowed, though it is the current volume already.
  EXPECT_EQ(client->Set3DClippingObject(kept), S_OK);
}

TEST_F(Clipping3DTest, TheUserIsToldThatTheVolumeIsLost) {
  const Volume volume(-5, -5, 40, 30, 50);
  ASSERT_EQ(parameters->Set3DClippingElement(LinkTo(volume)), S_OK);
  const ChangedView shown(view, product.root);
  // The view has been generated with the volume once, so the link is left pointing at a body that
  // is gone.
  VekDibProtectedServices::DeleteSpecAndConnection(volume.body);
  shown.Update();
  EXPECT_NE(Dump(view).find("Check that it still exists"), std::string::npos);
}

TEST_F(Clipping3DTest, TheViewMayKnowTheVolumeItself) {
  const Volume volume(-5, -5, 40, 30, 50);
  // With type 1 no element is linked; the volume comes from the view's own extension.
  ASSERT_EQ(parameters->Set3DClippingType(1), S_OK);
  TestVolumeOfView::volume = volume.body;
  const ChangedView shown(view, product.root);
  // Cleared as soon as the view is generated, because every view asks the same static member. The
  // items remain and can still be measured.
  TestVolumeOfView::volume = nullptr;
  EXPECT_NEAR(BoxOf(shown.Feature()).GetXMax(), 40, 0.01);
  EXPECT_NEAR(BoxOf(shown.Feature()).GetYMax(), 30, 0.01);
}

TEST_F(Clipping3DTest, KnowsWhereItsVolumeComesFrom) {
  VekIDftGen3DClipping_var clipping;
  // Setting the type creates the clipping before it has any object, so links and tool both fail at
  // first.
  EXPECT_EQ(parameters->Set3DClippingType(1), S_OK);
  ASSERT_EQ(parameters->Get3DClipping(clipping.Receive()), S_OK);
  VekIDftExternalLinkForOpen_var links = clipping;
  VekISpecAttrAccess_var access;
  VekISpecAttrKey** keys = nullptr;
  int count = 0, type = -1;
  unsigned char mandatory = 0;
  EXPECT_EQ(links->GetExternalLinks(access.Receive(), &keys, &count, &mandatory), E_FAIL);
  VekBody_var tool;
  EXPECT_EQ(clipping->ComputeClipTool(nullptr, nullptr, tool.Receive(), nullptr), E_FAIL);
  EXPECT_EQ(clipping->SetClippingObject(nullptr), E_INVALIDARG);
  EXPECT_EQ(clipping->SetClippingObject(bracket.plate), E_FAIL) << "a pad is no volume to clip with";
  const Volume volume(0, 0, 10, 10, 10);
  EXPECT_EQ(clipping->SetClippingObject(LinkTo(volume)), S_OK);
  EXPECT_EQ(clipping->GetClippingType(type), S_OK);
  // Giving it an object also turns the type from 1 back to 0.
  EXPECT_EQ(type, 0);
  EXPECT_EQ(links->GetExternalLinks(access.Receive(), &keys, &count, &mandatory), S_OK);
  ASSERT_EQ(count, 1);
  // The caller owns both the key and the array around it.
  keys[0]->Release();
  delete[] keys;
  EXPECT_EQ(clipping->ComputeClipTool(nullptr, nullptr, tool.Receive(), nullptr), S_OK);
  EXPECT_TRUE(tool);
}

// Each full zig-zag adds four points to the two ends: 22 points are 5 zig-zags, 42 are 10. At
// scale 2 everything is halved in the view, so it looks the same on paper. The short line has 5
// points because its zig-zag from 7 to 10 ends where the line does. A single one begins at (100 -
// 3) / 2 = 48.5.
TEST(ZigZags, KeepTheirSizeOnPaper) {
  const struct {
    const char* name;
    double length, scale;
    unsigned char single;
    int points;
    double firstZigZag, size;
    HRESULT answer;
  } cases[] = {{"long", 100, 1, 0, 22, 16, 3, S_OK},
               {"short: one at the end", 10, 1, 0, 5, 7, 3, S_OK},
               {"too short", 2, 1, 0, 2, 0, 0, S_OK},
               {"doubled", 100, 2, 0, 42, 8, 1.5, S_OK},
               {"one in the middle", 100, 1, 1, 6, 48.5, 3, S_OK},
               {"no line", 0, 1, 0, 2, 0, 0, S_FALSE}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    float* array = nullptr;
    int count = 0;
    EXPECT_EQ(VekDftGenOperatorServices::ComputePointsForZigzag(5, 7, 5 + c.length, 7, c.scale, &array,
                                                                &count, c.single),
              c.answer);
    const std::unique_ptr<float[]> points(array);
    ASSERT_EQ(count, c.points);
    // The array holds x and y in turn, so this is the x of the last point.
    EXPECT_FLOAT_EQ(points[2 * count - 2], 5 + c.length);
    // A line without a zig-zag has two points, that is four numbers, and the indices below would
    // run past the end.
    if (!c.size) continue;
    EXPECT_FLOAT_EQ(points[2], 5 + c.firstZigZag);
    // From the second point to the fifth, which is the length of one zig-zag.
    EXPECT_FLOAT_EQ(points[8] - points[2], c.size);
    EXPECT_FLOAT_EQ(points[5] - 7, 2 / c.scale);
  }
  float* none = nullptr;
  int count = 0;
  // Sizes are divided by the scale, so zero is refused.
  EXPECT_EQ(VekDftGenOperatorServices::ComputePointsForZigzag(0, 0, 9, 9, 0, &none, &count, 0), E_INVALIDARG);
}

}  // namespace
