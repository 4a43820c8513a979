/*
 * Stores view errors on the generation feature of a view and reads them back, in the same session
 * and from a saved and reopened drawing. There are two forms: a list written by SetErrors with an
 * overflow count beside it, and a single error written by SetErrorAttributes. GetErrors returns
 * both, the list first, and RemoveErrors clears both. The fixture's Read wraps GetErrors and
 * leaves the overflow in a member, so that member belongs to the latest Read.
 */
#include "startup/view_error_store.h"

#include <gtest/gtest.h>

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "startup/view_errors.h"
#include "tests/support/drawings.h"

namespace {

// The error gets no view here, so a view found on it after reading must come from the place where
// it was stored.
VekDrwViewUpdateError_var UpdateError(const char* key, int severity,
                                      std::vector<VekUnicodeString> parameters = {}) {
  VekDrwViewUpdateError_var error = new VekDrwViewUpdateError(key, "VekMessageForViewUpdate");
  error->SetInformationOnErrorType(severity);
  error->SetNLSParameterList(std::move(parameters));
  error->SetMoreInfo("more");
  return error;
}

// The order of the members matters: each of view, feature and store is initialised from the one
// before it.
struct ViewErrorStore : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(0, 0, "Front view");
  VekISpecObject_var feature = VekISpecObject_var(view)->GetAttribute("HlrViewattr")->GetSpecObject();
  VekIDftViewErrorsMng_var store = feature;

  // Also checks the result code, so a plain Read() asserts S_OK even where the list is empty.
  std::vector<VekDrwViewError_var> Read(HRESULT expected = S_OK) {
    VekListPtrVekDrwViewError list;
    EXPECT_EQ(store->GetErrors(list, overflow), expected);
    std::vector<VekDrwViewError_var> errors(list.Size());
    // The list counts from 1 and the vector from 0: errors[0] takes list[1].
    for (int i = 0; i < list.Size(); ++i) *errors[i].Receive() = list[i + 1];
    return errors;
  }
  // Starts at -1, which no count can be, so a read that leaves it untouched shows.
  int overflow = -1;
};

}  // namespace

TEST_F(ViewErrorStore, ErrorsNameTheirView) {
  VekDrwViewError_var error = new VekDrwViewError(view, "NoGeometryViewError");
  EXPECT_EQ(error->FailureTitle(), "The view 'Front view' cannot be generated");
  EXPECT_EQ(error->GetSheetName(), VekIAlias_var(drawing.sheet)->GetAlias());
  // Two empty names would satisfy the comparison above, so this rules them out.
  EXPECT_NE(error->GetSheetName(), "");
}

// Parameters and details were once stored, but not read back: a reopened drawing listed sentences with holes.
TEST_F(ViewErrorStore, ErrorsComeBackComplete) {
  EXPECT_TRUE(Read().empty());
  VekDrwViewUpdateError_var body = UpdateError("BooleanPartViewError", 1, {"Part.1", "Body.2"}),
                            empty = UpdateError("EmptyViewWng", 3);
  // An empty list is refused and does not serve to clear the store; RemoveErrors does that.
  EXPECT_EQ(store->SetErrors({}), E_FAIL);
  // The null in the middle is skipped: three entries go in, two come back, in their order.
  ASSERT_EQ(store->SetErrors({body.Get(), nullptr, empty.Get()}), S_OK);
  // Overflows add up: 3 and then 4 are read back as 7.
  store->SetErrorOverflow(3);
  store->SetErrorOverflow(4);

  auto errors = Read();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_EQ(overflow, 7);
  EXPECT_EQ(errors[0]->GetNLSMessage(), body->GetNLSMessage());
  EXPECT_EQ(errors[0]->GetMoreInfo(), "more");
  EXPECT_EQ(errors[0]->GetInformationOnErrorType(), VekErrorCritical);
  EXPECT_EQ(errors[0]->GetView(), view);
  EXPECT_EQ(errors[1]->GetInformationOnErrorType(), VekErrorWarning);

  VekUnicodeString path = testing::TempDir() + "drawing_with_errors";
  drawing.document->Save(path);
  VekDocument_var document = VekDocument::Open(path);
  VekISheet_var sheet = VekGetDrawing(document)->GetSheets()[1];
  // Lists count from 1, so the index Size() is the last view, the one that the fixture added.
  VekIView_var reopened = sheet->GetViews()[sheet->GetViews().Size()];
  // Read works on the store member, so this turns it to the reopened drawing.
  store = VekFields(reopened).GetFeature("HlrViewattr");
  errors = Read();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_EQ(errors[0]->GetNLSMessage(), body->GetNLSMessage());
  EXPECT_EQ(errors[0]->GetView(), reopened);

  // The overflow goes with the errors, from 7 back to 0.
  EXPECT_EQ(store->RemoveErrors(), S_OK);
  EXPECT_TRUE(Read().empty());
  EXPECT_EQ(overflow, 0);
}

TEST_F(ViewErrorStore, TheOlderFormHoldsOneError) {
  EXPECT_EQ(store->SetErrorAttributes(nullptr), E_INVALIDARG);
  VekDrwViewError_var first = new VekDrwViewError(view, "BooleanPartViewError"),
                      second = new VekDrwViewError(view, "BooleanModelViewError");
  first->SetNLSParameters(2, "Part.1", "Body.2");
  second->SetNLSParameters(1, "Part.3");
  second->SetInformationOnErrorType(VekErrorFatal);
  second->SetDisplayViewError(false);
  ASSERT_EQ(store->SetErrorAttributes(first), S_OK);
  // The second error replaces the first completely. The first had two parameters and the second
  // has one, so a count of 1 shows that "Body.2" did not stay behind.
  ASSERT_EQ(store->SetErrorAttributes(second), S_OK);

  VekDrwViewError_var read = store->GetErrorFromAttributes();
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetMsgId(), "BooleanModelViewError");
  EXPECT_EQ(read->GetNbParams(), 1);
  EXPECT_EQ(read->GetInformationOnErrorType(), VekErrorFatal);
  EXPECT_FALSE(read->GetDisplayViewError());

  // Behind those of the newer form, and shown from now on.
  VekDrwViewUpdateError_var newer = UpdateError("EmptyViewWng", 3);
  // Writing the newer form leaves the older error in place, so Read finds two.
  store->SetErrors({newer.Get()});
  auto errors = Read();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_EQ(errors[1]->GetMsgId(), "BooleanModelViewError");
  EXPECT_TRUE(errors[1]->GetDisplayViewError());
  store->RemoveErrors();
  EXPECT_FALSE(VekDrwViewError_var(store->GetErrorFromAttributes()));
}
