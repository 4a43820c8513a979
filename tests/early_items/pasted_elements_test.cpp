// Generated elements that are copied alone: which ones come along, and who takes them.
#include <gtest/gtest.h>

#include "tests/support/copied_views.h"
#include "tests/support/generated.h"

namespace {

struct GeneratedElements : DrawingFixture {
  VekIView_var first = AddView(100, 100, "First"), second = AddView(200, 100, "Second");

  // A line, an area, a point and a line of a mesh.
  CopiedFeatures MakeAll() const {
    const VekIDrwHLREltFactory_var factory = GenerationOf(first);
    const VekGeoFactory_var geometry = document->GetResultContainer();
    VekPLine* line = geometry->CreatePLine({0, 0}, {30, 10}, geometry->CreatePlane(VekMathPlane()));
    const int corners[] = {3};
    const double triangle[] = {0, 0, 20, 0, 0, 20};
    VekMathPoint2D point(5, 6);
    const VekMathPoint2D polyline[] = {{0, 0}, {10, 5}, {20, 0}};
    return {
        VekISpecObject_var(factory->CreateGenItem(line, nullptr, VekDrwVisible, nullptr)),
        VekISpecObject_var(factory->CreateDrawShapeInView(1, corners, triangle, 1, 118, nullptr, nullptr, 0)),
        VekISpecObject_var(factory->CreateGenPointInView(&point)),
        VekISpecObject_var(factory->CreateHybridItemInView(polyline, 3, 1, 1))};
  }
  static int CountElements(const VekIView_var& view) {
    return GenerationOf(view)->GetDrawItemList().Size() + GenerationOf(view)->GetShapeList().Size();
  }
};

std::string FeaturesOf(const VekDocument_var& document) {
  return VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump();
}

}  // namespace

TEST(PastedElements, ComeAlongUnlessTheCopyLeavesThemOut) {
  const GeneratedElements drawing;
  const CopiedFeatures all = drawing.MakeAll();
  const struct {
    unsigned type;
    int copied;
  } cases[] = {{0, 4}, {3, 4}, {4, 0}, {8, 0}, {12, 2}, {16, 0}};
  for (const auto& c : cases) {
    VekCCP_global_services::SetCCPType(c.type);
    EXPECT_EQ(CopyOut(all).Size(), c.copied) << c.type;
  }
  VekCCP_global_services::SetCCPType(0);
}

TEST(PastedElements, StayInViewsThatFollowAModelOnly) {
  const GeneratedElements drawing, other;
  const Bracket part;
  const VekListValVekBaseUnknown_var extracted = CopyOut(drawing.MakeAll());
  ASSERT_EQ(extracted.Size(), 4);
  for (const VekIView_var& view : {drawing.first, drawing.second, other.second}) {
    const int before = GeneratedElements::CountElements(view);
    EXPECT_EQ(PasteInto(view, extracted).size(), 4u);
    EXPECT_EQ(GeneratedElements::CountElements(view), before + 4);
  }
  VekFields(drawing.second).SetInteger("ViewKind", 1);
  const std::string inDrawing = FeaturesOf(drawing.document), inPart = FeaturesOf(part.document);
  EXPECT_EQ(PasteInto(drawing.second, extracted).size(), 0u) << "drawn by hand, or isolated";
  EXPECT_EQ(PasteInto(drawing.sheet, extracted).size(), 0u);
  EXPECT_EQ(PasteInto(part.part, extracted, "VekPrtCont").size(), 0u);
  EXPECT_EQ(FeaturesOf(drawing.document), inDrawing);
  EXPECT_EQ(FeaturesOf(part.document), inPart);
}
