// The factory that makes everything which a view generates.
#include <gtest/gtest.h>

#include "platform/products/assembly.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"

namespace {

// A document without exact geometry.
class ScannedBolt : public VekExtIVisu {
  VEK_COMPONENT(ScannedBolt, VekExtIVisu)
 public:
  // A new Bolt lends the picture of its body, so the product has something to show while this
  // class answers for VekI3DGeoVisu alone.
  VekRep* BuildRep() override { return VekI3DGeoVisu_var(Bolt().GetBody())->BuildRep(); }
};

int CountFeatures(const DrawingFixture& drawing) {
  return drawing.document->GetSpecContainer()->ListMembersHere(VekISpecObject::ClassName()).Size();
}

}  // namespace

// The mesh test creates its document with this same string, so the two have to change together.
VEK_EXTENSION(ScannedBolt, VekDataExtension, "ScannedBolt")
VEK_ANSWERS(ScannedBolt, VekI3DGeoVisu)

TEST(ElementFactory, LeavesNoFeatureBehindWhenItRefuses) {
  DrawingFixture drawing;
  VekIDrwHLREltFactory_var factory = GenerationOf(drawing.AddView(100, 100, "View"));
  const int counts[] = {3};
  // One outline of three points, given as pairs of x and y: (0, 0), (1, 0) and (0, 1).
  const double triangle[] = {0, 0, 1, 0, 0, 1};
  const VekMathPoint2D points[] = {{0, 0}, {1, 0}};
  VekMathTransformation placement;
  VekIDftHRVStabilizer_var stabilizer;
  // The argument is evaluated first, so the factory has already filled the stabilizer when the
  // body runs. The exchange hands it over and leaves null, so that no operation returns what an
  // earlier one made.
  auto held = [&](HRESULT) { return std::exchange(stabilizer, nullptr); };
  const struct {
    const char* name;
    std::function<VekBaseUnknown_var()> create;
  } operations[] = {
      {"area", [&] { return factory->CreateDrawShape(1, counts, triangle, 0, 0, nullptr); }},
      {"area in view",
       [&] { return factory->CreateDrawShapeInView(1, counts, triangle, 0, 0, nullptr, nullptr, 0); }},
      {"polyline", [&] { return factory->CreateHybridItem(points, 2, 1, 1); }},
      {"polyline in view", [&] { return factory->CreateHybridItemInView(points, 2, 1, 1); }},
      {"raster lines",
       [&] { return held(factory->CreateHRVStabilizer(nullptr, nullptr, 1, stabilizer.Receive())); }},
      {"raster lines in view",
       [&] {
         return held(factory->CreateHRVStabilizerInView(nullptr, &placement, 1, stabilizer.Receive()));
       }},
      {"no raster lines yet",
       [&] { return held(factory->CreateEmptyHRVStabilizerInView(stabilizer.Receive())); }},
  };
  for (const auto& operation : operations) {
    SCOPED_TRACE(operation.name);
    // Counted anew for each operation, because one that succeeded before may have left its
    // features in the drawing.
    const int before = CountFeatures(drawing);
    VekBaseUnknown_var made;
    try {
      made = operation.create();
    } catch (const VekErrorPtr<VekError>&) {
    }
    // An operation may succeed and add features. One that throws or returns null leaves made
    // empty, and then the count has to be what it was.
    EXPECT_TRUE(made || CountFeatures(drawing) == before);
  }
}

// They are saved with the drawing.
TEST(ElementFactory, UpdatesOfAMeshDoNotPileUpFeatures) {
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var scan = VekProductServices::CreateProduct(products, "Scan");
  VekProductServices::AddRepresentation(scan, new VekDocument("ScannedBolt"));
  DrawingFixture drawing;
  VekIView_var sheetView = drawing.AddView(100, 100, "View", ChangedView::Plane());
  sheetView->GetGenerSpec()->SetPolyhedralDataIntegrationInExact(true);
  ChangedView view(sheetView, scan);
  // The baseline is taken after the view is set up, so features added by that do not count.
  const int after = CountFeatures(drawing);
  for (int update = 0; update < 3; ++update) {
    // Marked as out of date in each round, so that Update has a reason to work again.
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    view.Update();
  }
  EXPECT_EQ(CountFeatures(drawing), after);
}
