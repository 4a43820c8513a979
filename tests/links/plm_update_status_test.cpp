// Whether a drawing is up to date, as the product tells that holds it.
#include "links/plm_update_status.h"

#include <gtest/gtest.h>

#include "platform/drafting/drawing_model.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "tests/support/saved_files.h"

using StatusServices = VekDftGenPLMUpdateStatusServices;

namespace {

// Returns at the first reference met in container order, and null when no container holds one. It
// is asked once before saving and once after reopening, since a handle into the old document would
// not show what the file kept.
VekIPsiRepresentationReference_var FindDrawing(const VekDocument_var& products) {
  for (const VekContainer_var& container : products->GetContainers())
    for (const VekIPsiRepresentationReference_var found :
         container->ListMembersHere(VekIPsiRepresentationReference::ClassName()))
      return found;
  return nullptr;
}

}  // namespace

TEST(PLMUpdateStatus, IsToldWithoutOpeningTheDrawing) {
  const SavedFiles files("update_status");
  const VekTime noon(43'200'000'000);
  // These start values differ from the ones written below, so the failed read can be seen to leave
  // both arguments alone and the later read to fill them.
  VekDftGenUpdateStatus status = VekDftStatusUpToDate;
  VekTime computed(1);
  {
    const VekDocument_var drawing = VekCreateDrawing("Sheet"),
                          products = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Product");
    VekProductServices::AddRepresentation(root, drawing);
    const VekIPsiRepresentationReference_var reference = FindDrawing(products);
    EXPECT_EQ(StatusServices::RetrievePLMUpdateStatus(reference, status, computed), E_FAIL)
        << "never written";
    EXPECT_EQ(status, VekDftStatusUpToDate);
    EXPECT_EQ(computed, VekTime(1));
    EXPECT_EQ(StatusServices::WritePLMUpdateStatus(reference, VekDftStatusNotUpToDate, noon), S_OK);
    EXPECT_EQ(StatusServices::WritePLMUpdateStatus(nullptr, status, noon), E_INVALIDARG);
    drawing->Save(files("sheet.drawing"));
    products->Save(files("all.product"));
  }
  // Only the product file is opened here, so the status and the time must have been kept with the
  // reference and not in the drawing.
  const VekDocument_var products = VekDocument::Open(files("all.product"));
  const VekIPsiRepresentationReference_var reference = FindDrawing(products);
  EXPECT_EQ(StatusServices::RetrievePLMUpdateStatus(reference, status, computed), S_OK);
  EXPECT_EQ(status, VekDftStatusNotUpToDate);
  EXPECT_EQ(computed, noon);

  // Writing does not check the value: 7 is accepted. The read then succeeds and brings the new
  // time 5, while the status stays at NotUpToDate, which it already held from the read before.
  EXPECT_EQ(
      StatusServices::WritePLMUpdateStatus(reference, static_cast<VekDftGenUpdateStatus>(7), VekTime(5)),
      S_OK);
  EXPECT_EQ(StatusServices::RetrievePLMUpdateStatus(reference, status, computed), S_OK);
  EXPECT_EQ(status, VekDftStatusNotUpToDate) << "a text that names none";
  EXPECT_EQ(computed, VekTime(5));
  EXPECT_EQ(StatusServices::RetrievePLMUpdateStatus(nullptr, status, computed), E_INVALIDARG);
}
