// Geometry that a client application makes for one update of a view, and takes back afterwards.
#include <gtest/gtest.h>

#include "platform/drafting/generation_requests.h"
#include "platform/features/services.h"
#include "platform/geometry/operators.h"
#include "platform/geometry/topology.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/source_provider.h"

// Makes a body for each update, and takes it back as soon as it is asked to.
class GaugeSource : public VekDftGenRequestAdpt {
  // The test places the instance and the model here and reads the result here, because the
  // platform calls the two methods below itself.
  VEK_COMPONENT(GaugeSource, VekDftGenRequestAdpt)
 public:
  static inline VekBody_var model, made;
  static inline VekGeoFactory_var own;
  static inline VekISpecObject_var source;

  // Hands out a copy of the model, made in a factory of its own, so that the body can be removed
  // later without touching the part it came from.
  HRESULT GetPublicTemporaryGeometry(const Context&, const Info&, const Factory& factory,
                                     VekListValVekIDftGenResult_var& results) override {
    own = VekCreateGeoFactory();
    VekCloneManager copier(own, 100);
    copier.Add(model.Get());
    copier.Run();
    // The image can be read after Run only, as that is what makes the copies.
    made = VekBaseUnknown_var(copier.ReadImage(model.Get()));
    VekIDftGenResult_var result;
    factory->CreateGenResult(result);
    result->SetBody(made);
    results.Append(result);
    return S_OK;
  }
  // The body goes before its factory is let go. An empty made is how the test sees that this
  // method has run.
  HRESULT ReleasePublicTemporaryGeometry() override {
    own->Remove(made, 1);
    made = nullptr;
    own = nullptr;
    return S_OK;
  }
};
VEK_FEATURE_TYPES(gauges, {.name = "TestGaugeSource"})
VEK_EXTENSION(GaugeSource, VekDataExtension, "TestGaugeSource")
VEK_ANSWERS(GaugeSource, VekIDftPublicGenRequest)

class GaugeProvider : public SourceProvider<GaugeSource> {
  VEK_COMPONENT(GaugeProvider)
};
VEK_EXTENSION(GaugeProvider, VekCodeExtension, "DftGenDiscipline_TestGauges")
VEK_ANSWERS(GaugeProvider, VekIDftGenRequestProvider)

TEST(ClientGeometry, IsForgottenOnceItIsDrawn) {
  ExamplePart part("Gauge");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30), 10);
  part.Update();
  GaugeSource::model = part.GetBody();
  // The name is the type declared above, and the new instance lands in the static that the test
  // clears at its end.
  VekOsmSUHandler("TestGaugeSource").Instanciate(GaugeSource::source, part.document->GetSpecContainer());
  const VekDocument_var products = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Product"),
                          shown = VekProductServices::CreateProduct(products, "Part");
  VekProductServices::AddRepresentation(shown, part.document);
  VekProductServices::AddInstance(root, shown, VekMathTransformation(VekMathVector(5, 0, 0)));
  // The value is the ending of DftGenDiscipline_TestGauges, the name under which GaugeProvider is
  // registered.
  VekProductServices::SetAttribute(shown, "V_discipline", "TestGauges");
  const DrawingFixture drawing;
  const ChangedView view(drawing.AddView(100, 100, "View", ChangedView::Plane()), root);
  for (int update = 0; update < 2; ++update) {
    SCOPED_TRACE(update);
    // The view has been drawn by now, yet the body it was drawn from is already gone.
    EXPECT_FALSE(GaugeSource::made);
    EXPECT_EQ(view.Feature()->GetDrawItemList().Size(), 5);
    for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList()) {
      // Starts with the opposite of the expected state, so a call that writes nothing fails the
      // check.
      VekDrwGeomState state = VekDrwGeomTemporary;
      EXPECT_EQ(item->Get3DGeometryState(state), S_OK);
      EXPECT_EQ(state, VekDrwGeomPersistent);
      EXPECT_FALSE(item->GetBody(0, 0));
      EXPECT_EQ(item->GetProvFaces(0, 0).Size(), 0);
    }
    // Nothing in the part has changed, so the feature is marked by hand to have it generated once
    // more.
    VekISpecObject_var(view.Feature())->SetUpToDate(false);
    view.Update();
  }
  // Statics outlive the test, so they let go here, while the part and its document still exist.
  GaugeSource::model = nullptr;
  GaugeSource::source = nullptr;
}
