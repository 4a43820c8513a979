/*
 * Tests the view errors by themselves, without a drawing: how they are thrown and caught, copied,
 * turned into plain text and table rows, and how a load error ends. Two small root components
 * stand for 3D roots, one with a name that the advice to the user can quote. A load error is given
 * such a root, derives its advice from it, and drops the advice once ComputeValidity finds that
 * root among the loaded ones.
 */
#include "startup/view_errors.h"

#include <gtest/gtest.h>

#include "platform/products/components.h"
#include "platform/runtime/documents.h"

VEK_MODULE()

namespace {

// A 3D root component with a name, or without.
class Root : public VekIPLMComponent {
  VEK_COMPONENT(Root)
 public:
  // Fails on purpose, so no result in these tests can rest on the identifier of a root.
  HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator**) override { return E_NOTIMPL; }
};
// The name is fixed, since SetAlias ignores its argument; "Engine" reappears in the advice of the
// load error.
class NamedRoot : public Root, public VekIAlias {
  VEK_COMPONENT(NamedRoot, Root)
 public:
  void SetAlias(const VekUnicodeString&) override {}
  VekUnicodeString GetAlias() override { return "Engine"; }
};
// NamedRoot itself declares VekIAlias alone. That it can also be held as a VekIPLMComponent rests
// on its base Root, which answers that interface.
VEK_EXTENSION(Root, VekStandalone)
VEK_ANSWERS(Root, VekIPLMComponent)
VEK_EXTENSION(NamedRoot, VekStandalone)
VEK_ANSWERS(NamedRoot, VekIAlias)

}  // namespace

TEST(ViewErrors, AreCaughtAsWhatTheyAre) {
  try {
    VekThrow(new VekDrwViewLoadError(nullptr, true, "Load3DSpecKOTargetError"));
    // Without this the test would pass if VekThrow returned, because the checks stand in the catch
    // block.
    FAIL();
  } catch (const VekErrorPtr<VekDrwViewError>& error) {
    // The handle is of the base type, yet the error still names its own class.
    EXPECT_STREQ(error->IsA(), "VekDrwViewLoadError");
    for (const char* name : {"VekDrwViewLoadError", "VekDrwViewError", "VekDbgViewError", "VekError"})
      EXPECT_TRUE(error->IsAKindOf(name)) << name;
    EXPECT_EQ(error->GetNLSCatalog(), "VekMessageForViewUpdate");
    EXPECT_EQ(error->FailureTitle(), "") << "no view, no name";
    VekUnicodeString file;
    EXPECT_EQ(error->GetSourceFile(&file), S_OK);
  }
}

TEST(ViewErrors, CopiesAreIndependent) {
  VekDrwViewError_var error = new VekDrwViewError(nullptr, "BooleanPartViewError");
  VekListValVekUnicodeString names = {"Part", "Body"};
  error->SetParams(&names);
  // A null list leaves the parameters as they are: the copy below still has two.
  error->SetParams(nullptr);
  error->SetMoreInfo("more");
  error->SetDisplayViewError(false);
  VekDrwViewError_var copy = error->CloneSelf();
  ASSERT_TRUE(copy);
  // Changed after the copy is made, so a copy that shared its data would lose "more" as well.
  error->SetMoreInfo("");
  EXPECT_EQ(copy->GetMoreInfo(), "more");
  EXPECT_FALSE(copy->GetDisplayViewError());
  // The caller owns the list that GetParams returns, and the unique_ptr frees it.
  std::unique_ptr<VekListValVekUnicodeString> parameters(copy->GetParams());
  EXPECT_EQ(parameters->Size(), 2);
  EXPECT_EQ((*parameters)[2], "Body");
}

TEST(ViewErrors, TellWhatLiesBeneath) {
  VekError_var beneath = new VekError("EmptyHandle", "VekRuntime");
  beneath->SetNLSParameters(1, "X");
  VekUnicodeString text;
  VekDbgViewError::AddErrorInfosToString(beneath, text);
  VekUnicodeString plain =
      "Underlying error of type VekError :\nAn operation was called on an empty handle of type X.";
  EXPECT_EQ(text, plain);
  beneath->SetSourceFile("a.cpp");
  // Emptied before each call, so that each comparison sees the output of one call. The file line
  // appears once a file is set, and the line number once that is set too.
  text = "";
  VekDbgViewError::AddErrorInfosToString(beneath, text);
  EXPECT_EQ(text, plain + "\nFile > a.cpp");
  beneath->SetSourceLine(7);
  text = "";
  VekDbgViewError::AddErrorInfosToString(beneath, text);
  EXPECT_EQ(text, plain + "\nFile > a.cpp\nLine > 7");
}

// Names of objects come from documents, and may hold anything.
TEST(ViewErrors, NamesCannotBecomeMarkup) {
  VekDrwViewError_var error = new VekDrwViewError(nullptr, "BooleanPartViewError"),
                      empty = new VekDrwViewError(0);
  error->SetNLSParameters(2, "<script>", "A&B");
  error->SetInformationOnErrorType(VekErrorWarning);
  std::string cell = error->GetUserInfos().ToStdString();
  EXPECT_EQ(cell.find("<script>"), std::string::npos);
  EXPECT_NE(cell.find("A&amp;B"), std::string::npos);
  EXPECT_TRUE(cell.ends_with("</TD></TR>"));
  // An error without a message gives the opening of its cell and nothing more, not even the end of
  // the row.
  EXPECT_EQ(empty->GetUserInfos(), "<TD width=88%>");
  EXPECT_EQ(VekDrwViewError::GetUserInfos({}), "");
  std::string table = VekDrwViewError::GetUserInfos({error.Get(), nullptr, empty.Get()}).ToStdString();
  EXPECT_TRUE(table.starts_with("<TABLE width=100% border=\"0\""));
  // The bare cell follows directly on the finished warning row: the null entry adds nothing, and
  // the error without a message gets no severity cell.
  EXPECT_NE(table.find("<TR><TD width=12% align=middle> Warning</TD>" + cell + "<TD width=88%>"),
            std::string::npos);
}

TEST(ViewErrors, ALoadErrorEndsWhenItsRootIsLoaded) {
  VekDrwViewLoadError_var error = new VekDrwViewLoadError(nullptr, true, "Load3DSpecKOComponentError");
  VekIPLMComponent_var root = new NamedRoot, other = new Root, out;
  // Null is refused and leaves no root behind, so asking for the root fails as well.
  EXPECT_EQ(error->SetRootOptionalLoad(nullptr), E_FAIL);
  EXPECT_EQ(error->GetRootOptionalLoad(out.Receive()), E_FAIL);
  ASSERT_EQ(error->SetRootOptionalLoad(root), S_OK);
  ASSERT_EQ(error->GetRootOptionalLoad(out.Receive()), S_OK);
  EXPECT_EQ(out, root);
  EXPECT_EQ(error->GetMoreInfo(), "To solve this, load the 3D root Engine");
  // A loaded root that is not the missing one changes nothing, and the call still succeeds.
  EXPECT_EQ(error->ComputeValidity({other.Get()}), S_OK);
  EXPECT_TRUE(error->IsAMissingRoot());
  // The missing root comes second here, so looking at the first entry alone would not be enough.
  error->ComputeValidity({other.Get(), root.Get()});
  EXPECT_FALSE(error->IsAMissingRoot());
  EXPECT_EQ(error->GetMoreInfo(), "");
}
