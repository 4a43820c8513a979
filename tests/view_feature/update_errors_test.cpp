// What an update reports, without a view around it.
#include "view_feature/update_errors.h"

#include <gtest/gtest.h>

#include "interfaces/view_feature.h"
#include "platform/drafting/views.h"
#include "startup/view_errors.h"

namespace {

VekDrwViewUpdateError_var NewError(VekErrorSeverity severity, const char* argument = "") {
  VekDrwViewUpdateError_var error = new VekDrwViewUpdateError("EmptyViewWng", "VekMessageForViewUpdate");
  error->SetInformationOnErrorType(severity);
  error->SetMoreInfo(argument);
  return error;
}

// What would be saved with the drawing.
struct Kept : VekIDftViewErrorsMng {
  int errors = 0, lost = 0;
  HRESULT SetErrorAttributes(VekDrwViewError*) override { return E_NOTIMPL; }
  HRESULT SetErrors(const VekListPtrVekDrwViewUpdateError& list) override {
    errors = list.Size();
    return S_OK;
  }
  HRESULT SetErrorOverflow(int count) override {
    lost = count;
    return S_OK;
  }
  HRESULT GetErrors(VekListPtrVekDrwViewError&, int&) override { return E_NOTIMPL; }
  VekDrwViewError* GetErrorFromAttributes() override { return nullptr; }
  HRESULT RemoveErrors() override { return E_NOTIMPL; }
};

}  // namespace

TEST(UpdateErrors, TellWhatMakesAnUpdateFail) {
  const struct {
    const char* name;
    std::vector<VekErrorSeverity> errors;
    int listed;
    bool fails;
  } cases[] = {
      {"nothing went wrong", {}, 0, false},
      {"warnings and informations are listed",
       {VekErrorWarning, VekErrorInformation, VekErrorWarning},
       3,
       false},
      {"a critical error is not", {VekErrorWarning, VekErrorCritical}, 1, true},
      {"one of unknown severity counts as critical", {VekErrorUnrated}, 0, true},
      {"of two critical ones the second is dropped",
       {VekErrorFatal, VekErrorCritical, VekErrorWarning},
       1,
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    UpdateErrors errors;
    for (VekErrorSeverity severity : c.errors) errors.Add(NewError(severity));
    EXPECT_EQ(errors.Size(), c.listed);
    VekHandle<VekDrwViewError> critical = errors.NewCriticalError(nullptr);
    EXPECT_EQ(critical != nullptr, c.fails);
    errors.Clear();
    EXPECT_EQ(errors.Size(), 0);
    EXPECT_FALSE(errors.NewCriticalError(nullptr));
  }
}

TEST(UpdateErrors, CountWhatALongListLeavesOut) {
  UpdateErrors errors;
  for (int i = 0; i < 53; ++i) errors.Add(NewError(VekErrorWarning));
  errors.Add(NewError(VekErrorUnrated));
  EXPECT_FALSE(errors.NewCriticalError(nullptr)) << "in a full list only errors known as such are critical";
  errors.Add(NewError(VekErrorCritical));
  VekHandle<VekDrwViewError> critical = errors.NewCriticalError(nullptr);
  EXPECT_TRUE(critical) << "it is not lost, however many warnings came before";
  auto kept = VekHandle<Kept>(new Kept);
  errors.KeepIn(*kept);
  EXPECT_EQ(kept->errors, 50);
  EXPECT_EQ(kept->lost, 4);
}
