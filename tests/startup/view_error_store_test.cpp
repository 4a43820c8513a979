#include "startup/view_error_store.h"

#include <gtest/gtest.h>

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"
#include "startup/view_errors.h"
#include "tests/support/drawings.h"

namespace {

// Informations in memory, for as long as the library does not keep them itself.
class Info : public VekIDftGenPersistentBasicInfo, public VekIDftGenPersistentApplicativeInfo {
  VEK_COMPONENT(Info)
 public:
  HRESULT SetOwner(const VekUnicodeString& owner) override { return owner_ = owner, S_OK; }
  HRESULT GetOwner(VekUnicodeString& owner) override { return owner = owner_, S_OK; }
  HRESULT GetRelatedObjects(VekListValVekBaseUnknown_var**) override { return E_NOTIMPL; }
  HRESULT SetInteger(const VekUnicodeString& name, int value) override {
    return integers_[name] = value, S_OK;
  }
  HRESULT SetString(const VekUnicodeString& name, const VekUnicodeString& value) override {
    return texts_[name] = value, S_OK;
  }
  HRESULT GetInteger(const VekUnicodeString& name, int& value) override {
    return Get(integers_, name, value);
  }
  HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value) override {
    return Get(texts_, name, value);
  }
  HRESULT SetDouble(const VekUnicodeString&, double) override { return E_NOTIMPL; }
  HRESULT SetBoolean(const VekUnicodeString&, bool) override { return E_NOTIMPL; }
  HRESULT GetDouble(const VekUnicodeString&, double&) override { return E_NOTIMPL; }
  HRESULT GetBoolean(const VekUnicodeString&, bool&) override { return E_NOTIMPL; }
  HRESULT RemoveInteger(const VekUnicodeString&) override { return E_NOTIMPL; }
  HRESULT RemoveDouble(const VekUnicodeString&) override { return E_NOTIMPL; }
  HRESULT RemoveBoolean(const VekUnicodeString&) override { return E_NOTIMPL; }
  HRESULT RemoveString(const VekUnicodeString&) override { return E_NOTIMPL; }
  HRESULT RemoveAll() override { return E_NOTIMPL; }

 private:
  template <class Value>
  static HRESULT Get(const std::map<VekUnicodeString, Value>& values, const VekUnicodeString& name,
                     Value& value) {
    auto found = values.find(name);
    if (found == values.end()) return E_FAIL;
    value = found->second;
    return S_OK;
  }
  VekUnicodeString owner_;
  std::map<VekUnicodeString, int> integers_;
  std::map<VekUnicodeString, VekUnicodeString> texts_;
};
VEK_EXTENSION(Info, VekStandalone)
VEK_ANSWERS(Info, VekIDftGenPersistentBasicInfo)
VEK_ANSWERS(Info, VekIDftGenPersistentApplicativeInfo)

class InfosInMemory : public VekIDftGenPersistentApplicativeInfoAccess {
  VEK_COMPONENT(InfosInMemory)
 public:
  HRESULT CreatePersistentApplicativeInfo(const VekUnicodeString& owner,
                                          VekIDftGenPersistentBasicInfo** out) override {
    VekHandle<Info> info = new Info;
    info->SetOwner(owner);
    infos_.Append(info);
    return VekIDftGenPersistentBasicInfo_var(info).GiveTo(out);
  }
  HRESULT RemovePersistentApplicativeInfosOfOwner(const VekUnicodeString& owner, unsigned char) override {
    for (int i = infos_.Size(); i >= 1; --i) {
      VekUnicodeString name;
      infos_[i]->GetOwner(name);
      if (name == owner) infos_.RemovePosition(i);
    }
    return S_OK;
  }
  HRESULT GetAllPersistentApplicativeInfos(Infos** infos) override {
    if (!infos_.Size()) return E_FAIL;
    *infos = new Infos(infos_);
    return S_OK;
  }
  HRESULT AddPersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo*) override { return E_NOTIMPL; }
  HRESULT RemovePersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo*, unsigned char) override {
    return E_NOTIMPL;
  }
  HRESULT RemoveAllPersistentApplicativeInfos(unsigned char) override { return E_NOTIMPL; }
  HRESULT GetPersistentApplicativeInfosOfOwner(const VekUnicodeString&, Infos**) override {
    return E_NOTIMPL;
  }

 private:
  Infos infos_;
};
VEK_EXTENSION(InfosInMemory, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(InfosInMemory, VekIDftGenPersistentApplicativeInfoAccess)

int LibraryKeepsNone() {
  static bool keeps = VekMetaClass::Find("VekDftGenPersistentApplicativeInfoAccessHlrViewExt");
  return !keeps;
}
VEK_PRECONDITION(InfosInMemory, LibraryKeepsNone)

VekDrwViewUpdateError_var UpdateError(const char* key, int severity,
                                      std::vector<VekUnicodeString> parameters = {}) {
  VekDrwViewUpdateError_var error = new VekDrwViewUpdateError(key, "VekMessageForViewUpdate");
  error->SetInformationOnErrorType(severity);
  error->SetNLSParameterList(std::move(parameters));
  error->SetMoreInfo("more");
  return error;
}

struct ViewErrorStore : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(0, 0, "Front view");
  VekISpecObject_var feature = VekISpecObject_var(view)->GetAttribute("HlrViewattr")->GetSpecObject();
  VekIDftViewErrorsMng_var store = feature;

  std::vector<VekDrwViewError_var> Read(HRESULT expected = S_OK) {
    VekListPtrVekDrwViewError list;
    EXPECT_EQ(store->GetErrors(list, overflow), expected);
    std::vector<VekDrwViewError_var> errors(list.Size());
    for (int i = 0; i < list.Size(); ++i) *errors[i].Receive() = list[i + 1];
    return errors;
  }
  int overflow = -1;
};

}  // namespace

TEST_F(ViewErrorStore, ErrorsNameTheirView) {
  VekDrwViewError_var error = new VekDrwViewError(view, "NoGeometryViewError");
  EXPECT_EQ(error->FailureTitle(), "The view 'Front view' cannot be generated");
  EXPECT_EQ(error->GetSheetName(), VekIAlias_var(drawing.sheet)->GetAlias());
  EXPECT_NE(error->GetSheetName(), "");
}

// Parameters and details were once stored, but not read back: a reopened drawing listed sentences with holes.
TEST_F(ViewErrorStore, ErrorsComeBackComplete) {
  EXPECT_TRUE(Read().empty());
  VekDrwViewUpdateError_var body = UpdateError("BooleanPartViewError", 1, {"Part.1", "Body.2"}),
                            empty = UpdateError("EmptyViewWng", 3);
  EXPECT_EQ(store->SetErrors({}), E_FAIL);
  ASSERT_EQ(store->SetErrors({body.Get(), nullptr, empty.Get()}), S_OK);
  store->SetErrorOverflow(3);
  store->SetErrorOverflow(4);

  auto errors = Read();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_EQ(overflow, 7);
  EXPECT_EQ(errors[0]->GetNLSMessage(), body->GetNLSMessage());
  EXPECT_EQ(errors[0]->GetMoreInfo(), "more");
  EXPECT_EQ(errors[0]->GetInformationOnErrorType(), 1);
  EXPECT_EQ(errors[0]->GetView(), view);
  EXPECT_EQ(errors[1]->GetInformationOnErrorType(), 3);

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
  second->SetInformationOnErrorType(2);
  second->SetDisplayViewError(false);
  ASSERT_EQ(store->SetErrorAttributes(first), S_OK);
  ASSERT_EQ(store->SetErrorAttributes(second), S_OK);

  VekDrwViewError_var read = store->GetErrorFromAttributes();
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetMsgId(), "BooleanModelViewError");
  EXPECT_EQ(read->GetNbParams(), 1);
  EXPECT_EQ(read->GetInformationOnErrorType(), 2);
  EXPECT_FALSE(read->GetDisplayViewError());

  // Behind those of the newer form, and shown from now on.
  VekDrwViewUpdateError_var newer = UpdateError("EmptyViewWng", 3);
  store->SetErrors({newer.Get()});
  auto errors = Read();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_EQ(errors[1]->GetMsgId(), "BooleanModelViewError");
  EXPECT_TRUE(errors[1]->GetDisplayViewError());
  store->RemoveErrors();
  EXPECT_FALSE(VekDrwViewError_var(store->GetErrorFromAttributes()));
}
