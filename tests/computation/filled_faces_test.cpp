// Faces that a source marks are filled where they can be seen.
#include <gtest/gtest.h>

#include <sstream>

#include "platform/drafting/generation_requests.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/mesh_document.h"
#include "tests/support/products.h"

// Shows a body, with all faces marked that lie higher than this.
class MarkingSource : public VekDftGenRequestAdpt, public VekILinkableObject {
  VEK_COMPONENT(MarkingSource, VekDftGenRequestAdpt)
 public:
  static inline VekDocument_var document;
  static inline VekBody_var body;
  static inline double level = 0;
  VekDocument* GetDocument() override { return document; }
  VekIContainer* GetContainer() override { return nullptr; }
  HRESULT GetPublicResults(const Context&, const Info&, const Factory& factory,
                           VekListValVekIDftGenResult_var& results) override {
    VekIDftGenResult_var result;
    factory->CreateGenResult(result);
    result->SetBody(body);
    VekIDftGenResultInternal_var details = result;
    details->SetFilledTag(7);
    VekListPtrVekFace faces;
    body->GetCells(2, faces);
    for (VekFace* face : faces) {
      VekMathBox box;
      face->GetBoundingBox(box);
      if (box.GetZMin() > level) details->SetFilledFace(face);
    }
    results.Append(result);
    return S_OK;
  }
};
VEK_EXTENSION(MarkingSource, VekDataExtension, "TestMarkingSource")
VEK_ANSWERS(MarkingSource, VekIDftPublicGenRequest)
VEK_ANSWERS(MarkingSource, VekILinkableObject)

// Shows it in place of products that are marked.
class MarkingProvider : public VekIDftGenRequestProvider {
  VEK_COMPONENT(MarkingProvider)
 public:
  HRESULT GetGenRequest(VekBaseUnknown*, VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count,
                        bool* overload) override {
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(VekBaseUnknown_var(new VekObject("TestMarkingSource")));
    *count = 1;
    *overload = true;
    return S_OK;
  }
};
VEK_EXTENSION(MarkingProvider, VekCodeExtension, "DftGenDiscipline_TestMarks")
VEK_ANSWERS(MarkingProvider, VekIDftGenRequestProvider)

namespace {

std::vector<std::string> ListAreas(const VekIView_var& view) {
  std::istringstream dump(Dump(view));
  std::vector<std::string> areas;
  for (std::string text; std::getline(dump, text);)
    if (text.starts_with("area")) areas.push_back(text);
  return areas;
}

}  // namespace

// A plate with a block on it, and a bar above both.
TEST(FilledFaces, AreSeenBetweenOtherBodies) {
  ExamplePart part("Marked"), bar("Bar");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 100, 60), 10);
  part.factory->CreatePad(ExampleSketch(part, 10).AddRectangle(0, 0, 20, 60), 10);
  part.Update();
  bar.factory->CreatePad(ExampleSketch(bar, 50).AddRectangle(-10, 20, 70, 30), 5);
  bar.Update();
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product");
  for (const ExamplePart* shown : {&part, &bar}) {
    const VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Part");
    VekProductServices::AddRepresentation(product, shown->document);
    VekProductServices::AddInstance(root, product, VekMathTransformation());
    if (shown == &part) VekProductServices::SetAttribute(product, "V_discipline", "TestMarks");
  }
  MarkingSource::document = part.document;
  MarkingSource::body = part.GetBody();
  const struct {
    const char* name;
    double level;
    std::vector<std::string> areas;
  } cases[] = {
      {"none", 30, {}},
      {"top of the block",
       15,
       {"area 400 in 0,0 20,20 of Part.1; Normal at 45", "area 600 in 0,30 20,60 of Part.1; Normal at 45"}},
      {"both",
       5,
       {"area 400 in 0,0 20,20 of Part.1; Normal at 45", "area 4300 in 20,0 100,60 of Part.1; Normal at 45",
        "area 600 in 0,30 20,60 of Part.1; Normal at 45"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    MarkingSource::level = c.level;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const ChangedView shown(view, root);
    EXPECT_EQ(ListAreas(view), c.areas) << Dump(view);
    EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 11) << "all lines are there, too";
    int tag = 0;
    for (const VekIDrawShape_var shape : shown.Feature()->GetShapeList()) {
      EXPECT_EQ(shape->GetHFRTag(tag), S_OK);
      EXPECT_EQ(tag, 7);
    }
    VekISpecObject_var(shown.Feature())->SetUpToDate(false);
    EXPECT_EQ(shown.Update(), 0);
    EXPECT_EQ(ListAreas(view), c.areas) << "after another update";
  }
  {
    SCOPED_TRACE("behind a mesh");
    const MeshDocument mesh(bar.GetBody());
    const VekIPrdObject_var scan = VekProductServices::CreateProduct(document, "Scan");
    VekProductServices::AddRepresentation(scan, mesh.mesh);
    VekProductServices::AddInstance(root, scan, VekMathTransformation(VekMathVector(0, 20, 0)));
    MarkingSource::level = cases[1].level;
    const DrawingFixture drawing;
    const VekIView_var view = drawing.AddView(100, 100, "View");
    VekIGenerSpec_var(view)->SetPolyhedralDataIntegrationInExact(true);
    const ChangedView shown(view, root);
    EXPECT_EQ(ListAreas(view), (std::vector<std::string>{"area 200 in 0,30 20,40 of Part.1; Normal at 45",
                                                         "area 200 in 0,50 20,60 of Part.1; Normal at 45",
                                                         "area 400 in 0,0 20,20 of Part.1; Normal at 45"}))
        << Dump(view);
  }
  const DrawingFixture drawing;
  const VekMathPlane below(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, -1, 0));
  const VekIView_var view = drawing.AddView(100, 100, "View", below);
  const ChangedView shown(view, root);
  EXPECT_EQ(ListAreas(view), std::vector<std::string>()) << "the body itself is in front";
  MarkingSource::document = nullptr;
  MarkingSource::body = nullptr;
}
