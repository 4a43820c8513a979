// What all operators of a view have in common: their names, and that their view hears of their removal.
#include <gtest/gtest.h>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"

namespace {

// Creates operators by the name of their type, attaches them to a view and checks two things: the
// names they show, and the stamp that their view keeps in its links. Add() both instantiates an
// operator and makes it known to the view; tests that need one without a view, or below another
// operator, instantiate it themselves.
struct OperatorFeatureTest : testing::Test {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(100, 100, "Front");

  VekISpecObject_var Add(const char* type) const {
    VekISpecObject_var made;
    EXPECT_EQ(VekOsmSUHandler(type).Instanciate(made, drawing.document->GetSpecContainer()), S_OK);
    EXPECT_EQ(VekIDftGenSpecsOwner_var(view)->AddSpec(made), S_OK);
    return made;
  }
  VekIDftGenViewLinks_var GetLinks() const { return LinksOf(view); }
};

}  // namespace

TEST_F(OperatorFeatureTest, NamesSayWhatAnOperatorDoes) {
  struct {
    const char *type, *flag, *label;
  } cases[] = {
      {"Section", nullptr, "Section"},         {"Section", "Type", "Section cut"},
      {"Detail", nullptr, "Detail"},           {"Detail", "Clipping", "Clipping"},
      {"QuickDetail", nullptr, "QuickDetail"}, {"QuickDetail", "Clipping", "Quick clipping"},
      {"DrwBreakOut", nullptr, "DrwBreakOut"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.label);
    VekISpecObject_var made = Add(c.type);
    if (c.flag) VekFields(made).SetInteger(c.flag, 1);
    // Read after the flag is set. The number at its end, from the last dot on, differs from object
    // to object, so it is taken over into the expected alias.
    const std::string usual = made->GetDisplayName().ToStdString();
    VekIAlias_var named = made;
    EXPECT_EQ(named->GetAlias().ToStdString(), c.label + usual.substr(usual.rfind('.')));
    named->SetAlias("Cut through v1.2");
    EXPECT_EQ(named->GetAlias(), "Cut through v1.2");
    EXPECT_EQ(made->GetDisplayName(), "Cut through v1.2");
    VekFields(made).SetString("Name", "");
    named->SetAlias("");
    EXPECT_EQ(made->GetDisplayName().ToStdString(), usual) << "without a name it has the usual one again";
  }
}

TEST_F(OperatorFeatureTest, ViewOfARemovedOperatorIsOutOfDate) {
  // The lines hang below the break and are not added to the view themselves, so word of their
  // removal has to reach it through their father.
  VekISpecObject_var breaks = Add("DrwBreakView"), lines;
  VekOsmSUHandler("BrokenLines").Instanciate(lines, drawing.document->GetSpecContainer());
  VekFields(breaks).AddFeature("BrokenLn", lines);
  for (const VekISpecObject_var& one : {Add("Section"), Add("DrwBox3D"), lines}) {
    SCOPED_TRACE(one->GetType().ToStdString());
    VekIDbiApplicativeRemove_var application = one;
    // A known stamp, set anew in each round. It has to survive OnRemove() and turn to -1 when the
    // object is really deleted.
    GetLinks()->ValuateDocStamp(7);
    EXPECT_EQ(application->OnRemove(1), S_OK);
    EXPECT_EQ(VekFields(GetLinks()).GetInteger("DocStamp"), 7);
    VekDibProtectedServices::DeleteSpecAndConnection(one);
    EXPECT_EQ(VekFields(GetLinks()).GetInteger("DocStamp"), -1);
  }
  // Belongs to no view, so there is nobody to tell; that must not count as a failure.
  VekISpecObject_var free;
  VekOsmSUHandler("Section").Instanciate(free, drawing.document->GetSpecContainer());
  EXPECT_EQ(VekIDbiApplicativeRemove_var(free)->OnRemove(0), S_OK);
}
