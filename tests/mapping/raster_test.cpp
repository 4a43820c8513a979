// Changes of raster results: the record knows a primitive by the tags of its body and cell.
#include <gtest/gtest.h>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/representations.h"
#include "tests/support/changed_view.h"

VEK_MODULE()

namespace {

struct DestroyRep {
  void operator()(Vek2DCustomRep* rep) const { rep->Destroy(); }
};
using OwnRep = std::unique_ptr<Vek2DCustomRep, DestroyRep>;

// Holds primitives, and nothing else that the mapping does not ask for.
class Stabilizer : public VekIDftHRVStabilizer {
  VEK_COMPONENT(Stabilizer)
 public:
  HRESULT SetRepInstance(VekIDftLinkableObject* instance) override {
    place_ = instance;
    return S_OK;
  }
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override { return place_.GiveTo(instance); }
  HRESULT SetBodyTag(int tag) override {
    bodyTag_ = tag;
    return S_OK;
  }
  HRESULT GetBodyTag(int* tag) override {
    *tag = bodyTag_;
    return S_OK;
  }
  HRESULT SetTransformation(VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT SetSecondTransformation(VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT GetTransformation(VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT GetSecondTransformation(VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT SetSectionData(VekBaseUnknown*, int) override { return E_NOTIMPL; }
  HRESULT GetSectionData(VekBaseUnknown**, int*) override { return E_FAIL; }
  HRESULT AddPrimitive(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes) override {
    rep_->AddGP(primitive, attributes);
    return S_OK;
  }
  HRESULT RemovePrimitiveAt(int) override { return E_NOTIMPL; }
  HRESULT RemovePrimitive(VekGraphicPrimitive* primitive) override {
    return rep_->RemoveGP(primitive) ? S_OK : E_FAIL;
  }
  VekGraphicPrimitive* GetPrimitive(int index) override { return rep_->GetGP(index); }
  HRESULT GetPrimitiveAttributes(int index, VekGraphicAttributeSet* attributes) override {
    rep_->GetAttribut(index, *attributes);
    return S_OK;
  }
  HRESULT GetNbPrimitives(int* count) override {
    *count = rep_->GetSize();
    return S_OK;
  }
  Vek2DBagRep* BuildBagRep() override { return nullptr; }
  Vek2DCustomRep* GetRep() override { return rep_.get(); }
  Vek2DCustomRep* GetCustomRep() override { return rep_.get(); }
  VekListValVekIDrawItem_var GetDrawItems() override { return {}; }
  VekListValVekIDrawItem_var GetDrawItemsOfTag(int) override { return {}; }
  HRESULT CreateGenRep() override { return E_NOTIMPL; }
  HRESULT ComputeBox(Vek2DBoundingBox*) override { return E_NOTIMPL; }
  HRESULT CopyRep(VekIDftHRVStabilizer*) override { return E_NOTIMPL; }
  HRESULT SetStoreLock(unsigned char) override { return S_OK; }
  HRESULT StoreRep() override { return S_OK; }

 private:
  OwnRep rep_{Vek2DCustomRep::CreateRep()};
  VekIDftLinkableObject_var place_;
  int bodyTag_ = 0;
};
VEK_EXTENSION(Stabilizer, VekDataExtension, "TestStabilizer")
VEK_ANSWERS(Stabilizer, VekIDftHRVStabilizer)
VEK_FEATURE_TYPES(stabilizers, {.name = "TestStabilizer"})

struct RasterMapping : testing::Test, DrawingFixture {
  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var content = VekProductServices::AddRepresentation(product, bracket.document);
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view, product};
  VekIDftGen2DTo3DStabilizerTable_var table = VekFields(shown.Feature()).GetFeature("GMETable");
  VekIDftLinkableObject_var place;
  VekIDftHRVStabilizer_var stabilizer;

  RasterMapping() {
    shown.Feature()->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    NewResult();
  }
  // Two lines of body 7, of the cells 1 and 2.
  void NewResult(int bodyTag = 7) {
    VekFields(shown.Feature()).Unset("OtherGeneratedObjects");
    VekISpecObject_var made;
    VekOsmSUHandler("TestStabilizer")
        .Instanciate(made, VekISpecObject_var(shown.Feature())->GetFeatContainer());
    stabilizer = made;
    stabilizer->SetRepInstance(place);
    stabilizer->SetBodyTag(bodyTag);
    for (unsigned tag : {1, 2}) {
      const float ends[] = {0, 0, 10, float(tag)};
      VekGraphicPrimitive_var line = new Vek2DLineGP(ends, 2);
      line->SetTag(tag);
      stabilizer->AddPrimitive(line, {});
    }
    shown.Feature()->AddHRVStabilizer(stabilizer);
  }
  VekGraphicAttributeSet Look(int index) const {
    VekGraphicAttributeSet look;
    stabilizer->GetPrimitiveAttributes(index, &look);
    return look;
  }
};

}  // namespace

TEST_F(RasterMapping, ChangesReturnToTheirPrimitives) {
  VekVisPropertiesValues values;
  values.SetColor(255, 0, 0);
  values.SetWidth(60);  // more than there are
  values.SetShowAttr(VekHidden);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(values, place, 7, 2, 0, 0, nullptr), S_OK);
  values.SetColor(0, 0, 255);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(values, place, 7, 2, 0, 0, nullptr), S_OK);
  ASSERT_EQ(shown.Elements().Size(), 1) << "one element for each line";

  NewResult();
  table->InternalUpdate(0);
  EXPECT_EQ(Look(0), VekGraphicAttributeSet());
  EXPECT_EQ(Look(1).color, 0x0000FFFFu);
  EXPECT_EQ(Look(1).GetThickness(), 1u);
  EXPECT_TRUE(Look(1).IsHidden());

  // Drawn on the sheet, where the view has its place.
  OwnRep copy(Vek2DCustomRep::CreateRep());
  int count = 0;
  EXPECT_EQ(table->FindGPFromHrvGME(shown.Elements()[1], count, copy.get()), S_OK);
  ASSERT_EQ(copy->GetSize(), 1);
  float low[2], high[2];
  double x = 0, y = 0, farX = 0, farY = 0;
  VekDftGenCoordConvertor convertor(view);
  convertor.ViewToSheet(0, 0, x, y), convertor.ViewToSheet(10, 2, farX, farY);
  copy->GetGP(0)->GetBox().GetCorners(low, high);
  EXPECT_NE(x, 0);
  EXPECT_FLOAT_EQ(low[0], x);
  EXPECT_FLOAT_EQ(low[1], y);
  EXPECT_FLOAT_EQ(high[0], farX);
  EXPECT_FLOAT_EQ(high[1], farY);

  NewResult(8);
  table->InternalUpdate(0);
  EXPECT_EQ(shown.Elements().Size(), 0) << "the body is gone";
}

// A line of type 0 is held as a zig-zag, and gets its corners back with another type.
TEST_F(RasterMapping, ZigZagsComeAndGoWithTheLineType) {
  auto pointsAfter = [&](unsigned lineType) {
    VekVisPropertiesValues values;
    values.SetLineType(lineType);
    table->AddInstanceMgtOnHRV(values, place, 7, 1, 0, 0, nullptr);
    table->InternalUpdate(0);
    const float* xy = nullptr;
    int count = 0;
    EXPECT_EQ(stabilizer->GetPrimitive(0)->GetTag(), 1u);
    EXPECT_EQ(Look(0).GetLineType(), lineType);
    dynamic_cast<Vek2DLineGP*>(stabilizer->GetPrimitive(0))->GetPoints(xy, count);
    return std::vector<float>(xy, xy + 2 * count);
  };
  EXPECT_EQ(pointsAfter(2), (std::vector<float>{0, 0, 10, 1}));
  EXPECT_GT(pointsAfter(0).size(), 4u);
  EXPECT_EQ(pointsAfter(3), (std::vector<float>{0, 0, 10, 1}));
}

TEST_F(RasterMapping, DeletedPrimitivesStayAway) {
  VekVisPropertiesValues none;
  EXPECT_EQ(table->AddInstanceMgtOnHRV(none, place, 7, 1, 1, 0, nullptr), S_OK);
  EXPECT_EQ(table->AddInstanceMgtOnHRV(none, place, 0, 1, 1, 0, nullptr), E_INVALIDARG) << "no such body";
  ASSERT_EQ(shown.Elements().Size(), 1);
  table->InternalUpdate(0x40);
  int count = 0;
  stabilizer->GetNbPrimitives(&count);
  EXPECT_EQ(count, 2) << "deletions were left out";
  table->InternalUpdate(0);
  stabilizer->GetNbPrimitives(&count);
  ASSERT_EQ(count, 1);
  EXPECT_EQ(stabilizer->GetPrimitive(0)->GetTag(), 2u);
}
