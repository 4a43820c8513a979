// How cut parts are told apart, and what materials say about it.
#include <gtest/gtest.h>

#include "platform/drafting/patterns.h"
#include "platform/material/material.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/styles/style_services.h"
#include "tests/support/drawings.h"
#include "view_spec/hatching_choice.h"

namespace {

// "Normal 45", the next one each time.
std::string Next(const VekIView_var& view) {
  // Asking moves the sequence on, so no call is a mere look. Without a view the pattern has no
  // name, and the text begins with the space, as in " 45".
  VekUnicodeString pattern;
  double angle = 0;
  EXPECT_EQ(VekDftGenPatternsToolbox::GetNextPatternToUse(view, pattern, angle), S_OK);
  return pattern.ToStdString() + ' ' + std::to_string(static_cast<int>(angle));
}

VekIDrwHatchingPattern_var MakeHatching(const DrawingFixture& drawing, const char* name, double angle) {
  VekIDrwHatchingPattern_var hatching;
  drawing.factory->CreatePattern(VekHatching, VekIDrwHatchingPattern::ClassId(), hatching.ReceiveAny());
  hatching->SetName(name);
  hatching->SetAngle(angle);
  return hatching;
}

// The feature goes into the drawing's own container, so the drawing must outlive its use.
VekISpecObject_var Make(const DrawingFixture& drawing, const char* type) {
  VekISpecObject_var feature;
  VekOsmSUHandler(type).Instanciate(feature, drawing.document->GetSpecContainer());
  return feature;
}

}  // namespace

TEST(Hatchings, GoRound) {
  const DrawingFixture drawing;
  const VekIView_var view = drawing.AddView(100, 100, "View"), other = drawing.AddView(200, 100, "Other");
  Next(nullptr);  // the view of an earlier test may have had the same name
  for (const char* expected : {"Normal 45", "Normal 135", "Normal 30", "Normal 150"})
    EXPECT_EQ(Next(view), expected);
  std::vector<int> angles = {45, 135, 30, 150};
  // Runs until the angles of the first pattern are used up and the next one starts at 45 again.
  for (std::string next = Next(view); next != "Narrow 45"; next = Next(view)) {
    // Stops the test at any other pattern, whose text could not be cut at the seventh letter to
    // get the angle.
    ASSERT_TRUE(next.starts_with("Normal ")) << next;
    angles.push_back(std::stoi(next.substr(7)));
    // The newest angle is compared with all before it but not with itself. 30 is just far enough
    // from 45, and 150 from 135.
    for (std::size_t i = 0; i + 1 < angles.size(); ++i)
      EXPECT_GE(std::abs(angles[i] - angles.back()), 15) << "nobody would tell them apart";
  }
  // The four angles checked first and six more from the loop.
  EXPECT_EQ(angles.size(), 10u);
  EXPECT_EQ(Next(other), "Normal 45") << "each view begins anew";
  // Without a view the order is another one: each angle is followed by 360 less that angle, as 45
  // by 315.
  for (const char* expected : {" 45", " 315", " 30", " 330"}) EXPECT_EQ(Next(nullptr), expected);
  EXPECT_TRUE(VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(view));
  EXPECT_FALSE(VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(nullptr));
}

TEST(DraftingMaterials, HaveOneManagerWithAPattern) {
  const DrawingFixture drawing;
  Next(drawing.AddView(100, 100, "View"));  // so that the next question begins anew
  const VekISpecObject_var root = Make(drawing, "DraftingRootFeature");
  VekIMaterialDomainRelay_var relay = root;
  VekISpecObject_var manager, again;
  EXPECT_EQ(relay->GetDomainManager("", manager.Receive()), E_FAIL);
  ASSERT_EQ(relay->FindOrCreateDomainManager("Drafting_MaterialDomainManager"), S_OK);
  ASSERT_EQ(relay->GetDomainManager("", manager.Receive()), S_OK);
  // The second call finds the manager that is there and makes no other.
  EXPECT_EQ(relay->FindOrCreateDomainManager("Drafting_MaterialDomainManager"), S_OK);
  EXPECT_EQ(relay->GetDomainManager("Another", again.Receive()), E_FAIL);
  // The call failed because of the name, yet it has given out the manager all the same; callers
  // must go by the answer, not by the handle.
  EXPECT_EQ(again, manager);
  VekUnicodeString name, text;
  VekISpecObject_var pattern;
  VekIDrwMaterial_var(manager)->GetDraftingInfo(name, text, pattern);
  EXPECT_EQ(name, "Default");
  VekUnicodeString numbers;
  const VekISpecObject_var material = Make(drawing, "DrwFeatureMaterial");
  // The material borrows the pattern of the manager, so the numbers dumped below describe the
  // default hatching.
  VekIDrwMaterial_var(material)->SetDraftingInfo("", "", pattern);
  VekIMatK2AttributeDump_var(material)->Dump(numbers);
  EXPECT_EQ(numbers, "10455111") << "one family: 0, 45, 5; 1, 1, 1";
}

TEST(DraftingMaterials, AreComparedByTheirLookAndCopied) {
  const DrawingFixture drawing;
  const VekISpecObject_var steel = Make(drawing, "DrwFeatureMaterial"),
                           brass = Make(drawing, "DrwFeatureMaterial");
  VekIDrwMaterial_var(steel)->SetDraftingInfo("Steel", "S235", MakeHatching(drawing, "Lines", 45));
  VekIDrwMaterial_var(brass)->SetDraftingInfo("Brass", "", MakeHatching(drawing, "Others", 60));
  VekIMatDomainCompare_var comparison = steel;
  // It starts as 1, so the false below must have been written by the comparison.
  unsigned char equal = 1;
  EXPECT_EQ(comparison->Compare(brass, equal), S_OK);
  EXPECT_FALSE(equal);
  EXPECT_TRUE(FAILED(comparison->Compare(nullptr, equal)));

  VekIMaterialDomainAuthoring_var authoring = Make(drawing, "Drafting_MaterialDomainManager");
  // Both references wrap the features made above, so a copy into the target changes brass itself.
  const VekIMaterialReference_var source = VekCreateMaterial(steel), target = VekCreateMaterial(brass);
  EXPECT_EQ(authoring->CopyDomain(source, nullptr), E_INVALIDARG);
  ASSERT_EQ(authoring->CopyDomain(source, target), S_OK);
  // The materials now count as equal although their patterns are two objects with different names,
  // "Lines" and "Copy of Lines": the name of a pattern is no part of its look.
  EXPECT_EQ(comparison->Compare(brass, equal), S_OK);
  EXPECT_TRUE(equal);
  VekUnicodeString name, text, patternName;
  VekISpecObject_var pattern;
  VekIDrwMaterial_var(brass)->GetDraftingInfo(name, text, pattern);
  // The text was empty before and comes from steel.
  EXPECT_EQ(text, "S235");
  VekIDrwPattern_var(pattern)->GetName(patternName);
  EXPECT_EQ(patternName, "Copy of Lines");
}
