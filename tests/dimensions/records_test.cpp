// What is kept of generated dimensions: options with the sheet, and the 3D element with each dimension.
#include <gtest/gtest.h>

#include "dimensions/generation_record.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/part/naming.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

struct GenerationRecord : testing::Test, DrawingFixture {
  VekIDrwGenDim_var Make() const {
    VekIDrwGenDim_var record;
    EXPECT_EQ(S_OK, VekGenDimEarlyServices::CreateGenDim(document->GetSpecContainer(),
                                                         VekIDrwGenDim::ClassId(), record.ReceiveAny()));
    return record;
  }
  static int Get(const VekIDrwGenDim_var& record, int index, HRESULT expected = S_OK) {
    int value = -1;
    EXPECT_EQ(expected, record->GetRootAttribute(index, value)) << index;
    return value;
  }
};

TEST_F(GenerationRecord, KeepsEightOptions) {
  const VekIDrwGenDim_var record = Make();
  for (int index = 1; index < 8; ++index) EXPECT_EQ(S_OK, record->SetRootAttribute(index, 1));
  EXPECT_EQ(S_OK, record->SetRootAttribute(3, 2)) << "only 1 counts as set";
  for (int index = 1; index < 8; ++index) EXPECT_EQ(index != 3, Get(record, index)) << index;
  for (int index : {-1, 8}) {
    EXPECT_EQ(E_FAIL, record->SetRootAttribute(index, 1));
    EXPECT_EQ(0, Get(record, index, E_FAIL));
  }
  VekIDrwGenDim_var unmade;
  EXPECT_EQ(E_INVALIDARG,
            VekGenDimEarlyServices::CreateGenDim(nullptr, VekIDrwGenDim::ClassId(), unmade.ReceiveAny()));
}

TEST(GenerationRecordOfSheet, IsSavedWithIt) {
  const SavedFiles files("generation_record");
  {
    const DrawingFixture drawn;
    VekIDrwGenDim_var record;
    VekGenDimEarlyServices::CreateGenDim(drawn.document->GetSpecContainer(), VekIDrwGenDim::ClassId(),
                                         record.ReceiveAny());
    record->SetRootAttribute(4, 1);
    VekIGenerativeSheet_var(drawn.sheet)->SetGenDim(record);
    drawn.document->Save(files("sheet.drawing"));
  }
  const VekDocument_var reopened = VekDocument::Open(files("sheet.drawing"));
  const VekIDrwGenDim_var record =
      VekIGenerativeSheet_var(VekGetDrawing(reopened)->GetSheets()[1])->GetGenDim();
  ASSERT_TRUE(record);
  int value = 0;
  for (int index : {0, 4, 5}) {
    EXPECT_EQ(S_OK, record->GetRootAttribute(index, value));
    EXPECT_EQ(index != 5, value) << index;
  }
}

struct DimensionInfo : testing::Test, DrawingFixture {
  DimensionInfo() {
    VekOsmSUHandler("GenDimInfo").Instanciate(feature, document->GetSpecContainer());
    info = feature;
  }
  VekIDftLinkableObject_var Link(const VekISpecObject_var& element) const {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(element), VekIProduct_var(bracket), nullptr,
                                        link.Receive());
    return link;
  }
  VekMathPoint Place(const VekMathPoint& point) {
    VekMathTransformation* place = nullptr;
    EXPECT_EQ(S_OK, info->GetTransformation(feature, &place));
    return *std::unique_ptr<VekMathTransformation>(place) * point;
  }

  Assembly assembly;
  VekBaseUnknown_var bracket = FindOccurrence(assembly.root, {assembly.bracket});
  VekISpecObject_var hole = assembly.bracketPart.hole, feature;
  VekIDftGenDimInfo_var info;
};

TEST_F(DimensionInfo, HasNothingAtFirst) {
  ASSERT_TRUE(info);
  VekISpecObject_var found;
  VekUnicodeString text = "as before";
  EXPECT_EQ(E_INVALIDARG, info->SetLinkedElements(nullptr, nullptr, nullptr));
  EXPECT_EQ(E_FAIL, info->GetElementFeatures(found.Receive(), nullptr));
  EXPECT_EQ(E_FAIL, info->SetLinkedFeature(hole));
  EXPECT_EQ(E_FAIL, info->GetApplicativeIdentifier(text));
  EXPECT_EQ("as before", text);
  EXPECT_EQ(VekMathPoint(1, 2, 3), Place({1, 2, 3}));
}

TEST_F(DimensionInfo, LeadsBackToThePart) {
  ASSERT_EQ(S_OK, info->SetLinkedElements(Link(hole), nullptr, nullptr));
  VekISpecObject_var found;
  VekIProduct_var product;
  VekIDftLinkableObject_var occurrence;
  EXPECT_EQ(S_OK, info->GetElementFeatures(found.Receive(), nullptr));
  EXPECT_EQ(hole, found);
  EXPECT_EQ(E_FAIL, info->GetElementFeatures(nullptr, nullptr));
  EXPECT_EQ(S_OK, info->GetElementProduct(product.Receive()));
  EXPECT_EQ(bracket, product);
  EXPECT_EQ(S_OK, info->GetProductOccurrenceLink(occurrence.Receive()));
  EXPECT_EQ(bracket, VekBaseUnknown_var(occurrence->GetProduct()));

  const VekISpecObject_var plate = assembly.bracketPart.plate;
  const VekIBRepAccess_var top = VekPartServices::PickFace(assembly.bracketPart.body, {50, 5, 10});
  VekIBRepAccess_var geometry;
  EXPECT_EQ(S_OK, info->SetLinkedFeature(plate));
  EXPECT_EQ(S_OK, info->SetLinkedGeometry(top));
  EXPECT_EQ(S_OK, info->GetLinkedFeature(found.Receive()));
  EXPECT_EQ(S_OK, info->GetLinkedGeometry(geometry.Receive()));
  EXPECT_EQ(plate, found);
  EXPECT_TRUE(top->IsEqual(geometry));

  VekUnicodeString text;
  EXPECT_EQ(S_OK, info->SetApplicativeIdentifier("mine"));
  EXPECT_EQ(S_OK, info->GetApplicativeIdentifier(text));
  EXPECT_EQ("mine", text);
}

// The bracket stands at 20, 20, 12.
TEST_F(DimensionInfo, PlacesThePartAsTheProductDoes) {
  info->SetLinkedElements(Link(hole), nullptr, nullptr);
  EXPECT_EQ(VekMathPoint(20, 20, 12), Place({}));
  VekMathTransformation inPattern(VekMathVector(80, 0, 0));
  const VekISpecObject_var pattern = assembly.bracketPart.holes;
  EXPECT_EQ(S_OK, info->AddStableTransfo(pattern, "Instance.2", &inPattern));
  EXPECT_EQ(VekMathPoint(100, 20, 12), Place({}));
  inPattern = VekMathTransformation(VekMathVector(0, 40, 0));
  EXPECT_EQ(S_OK, info->AddStableTransfo(pattern, "Instance.2", &inPattern)) << "the first one stays";
  EXPECT_EQ(VekMathPoint(100, 20, 12), Place({}));
}

}  // namespace
