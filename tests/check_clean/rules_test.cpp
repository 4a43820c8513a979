// What rules find wrong in a drawing, and how they mend it.
#include <gmock/gmock.h>

#include <set>

#include "platform/check_clean/check_clean.h"
#include "platform/drafting/patterns.h"
#include "platform/features/services.h"
#include "tests/support/drawings.h"
#include "tests/support/faulty_drawing.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Fixture that turns the checking and cleaning interfaces into plain strings the tests can
// compare. Detect gives one "code text" string per fault and Clean one string per message; both
// also check the returned HRESULT, so a mismatch shows up inside the helper as well as in the
// calling test.
struct Check : DrawingFixture, testing::Test {
  static std::vector<std::string> ToTexts(const VekListValVekUnicodeString& list) {
    std::vector<std::string> texts;
    for (const VekUnicodeString& text : list) texts.push_back(text.ToStdString());
    return texts;
  }

  // What the rules say of one object.
  static std::vector<std::string> Detect(const VekISpecObject_var& object, std::vector<const char*> rules) {
    // A new report for each call keeps faults of an earlier call out of the result. Rules count
    // when they are switched on in the report, so an empty list of rules finds nothing.
    VekCheckReport report;
    for (const char* rule : rules) report.SetActive(rule, true);
    const HRESULT rc = VekICheckObject_var(object)->DetectAllRules(&report);
    // E_FAIL here means that faults were found, not that the check broke down. Answer and list of
    // faults must agree, whatever rules were passed.
    EXPECT_EQ(rc, report.GetFaults().empty() ? S_OK : E_FAIL);
    std::vector<std::string> texts;
    for (const VekCheckReport::Fault& fault : report.GetFaults())
      texts.push_back(fault.rule->code.ToStdString() + " " + fault.rule->errorText.ToStdString());
    return texts;
  }
  // Mends one rule on one object. A test that expects nothing to be mended passes E_FAIL as the
  // expected answer; the rule code is printed on a mismatch, as the failing line is the same for
  // every caller.
  static std::vector<std::string> Clean(const VekISpecObject_var& object, const char* rule,
                                        HRESULT expected = S_OK) {
    VekCheckReport report;
    report.SetCurrentCode(rule);
    EXPECT_EQ(VekICleanObject_var(object)->Clean(&report), expected) << rule;
    std::vector<std::string> messages;
    for (const VekUnicodeString& message : report.GetCleanMessages())
      messages.push_back(message.ToStdString());
    return messages;
  }
  // Looks the wording up in the message catalog, so that the expectations hold the keys and need
  // no change when a text is reworded.
  static std::string Text(const char* key) {
    return VekMsgCatalog::BuildMessage("VekDftGenCln", key).ToStdString();
  }
  static std::string NameOf(const VekISpecObject_var& feature) {
    return feature->GetDisplayName().ToStdString();
  }

  // The document belongs to the base class, which is constructed before this member, so it can be
  // used here.
  FaultMaker faults{document};
};

// The size of the list and that of the set must both be 23; a code listed twice would make the set
// smaller. A new rule has to raise both numbers.
TEST_F(Check, EveryTypeNamesItsRules) {
  const std::vector<std::string> codes = ToTexts(VekListCheckRules());
  EXPECT_EQ(codes.size(), 23u);
  EXPECT_EQ(std::set(codes.begin(), codes.end()).size(), 23u);
  // The caller owns the returned list, hence the unique_ptr.
  const std::unique_ptr<VekListValVekUnicodeString> ofView(
      VekICheckObject_var(faults.Make("HlrViewFeat"))->GetCheckRules());
  EXPECT_THAT(ToTexts(*ofView), ElementsAre("HLV_0", "HLV_1", "HLV_2"));
}

TEST_F(Check, ARuleTellsWhatItIs) {
  VekCheckReport report;
  report.SetActive("HLV_2", true);
  const VekISpecObject_var generation = faults.Make("HlrViewFeat");
  // Without a report there is nowhere to put faults, and the check answers E_FAIL although the
  // object has not been given a fault yet.
  EXPECT_EQ(VekICheckObject_var(generation)->DetectAllRules(nullptr), E_FAIL);
  // Positions count from 1, so this puts an empty entry at the head of the list, which is what
  // HLV_2 objects to.
  generation->GetAttribute("Internally_used_objects")->SetSpecObject(nullptr, 1);
  // Two codes are asked for, but HLV_2 alone is active in the report, and exactly one fault may
  // come back. Its rule object is then examined field by field.
  EXPECT_EQ(VekICheckObject_var(generation)->DetectSpecificRules({"HLV_0", "HLV_2"}, &report), E_FAIL);
  ASSERT_EQ(report.GetFaults().size(), 1u);
  VekCheckRule& rule = *report.GetFaults()[0].rule;
  EXPECT_EQ(rule.code, "HLV_2");
  EXPECT_EQ(rule.ruleNumber, 51409);
  EXPECT_EQ(rule.secondValue, 1);
  EXPECT_EQ(rule.thirdValue, 1);
  EXPECT_EQ(rule.shortMessage, "View with empty entries");
  // A rule that is asked about no object at all fails instead of reporting a clean result.
  EXPECT_EQ(rule.Detect(nullptr, 0), E_FAIL);
  EXPECT_EQ(report.GetFaults()[0].object, generation);
}

TEST_F(Check, OrphansAreDeletedWithAMessage) {
  // The code is what reports and cleaning go by, while the rule is the stem of the catalog keys:
  // GDI_0 finds its texts under DrwGenDimInfo_0.ErrorMessage and DrwGenDimInfo_0.CleanMessage. The
  // flag isEarly picks the way the object is made, and end is what follows the catalog text in the
  // cleaning message.
  struct {
    const char *type, *code, *rule;
    bool isEarly, isNamedInMessage;
    const char* end;
  } cases[] = {{"GenDimInfo", "GDI_0", "DrwGenDimInfo_0", false, true, ""},
               {"Section", "DOS_1", "DrwOpSection_1", false, true, ""},
               {"DfHatchingPattern", "DWT_1", "DrwPattern_1", false, true, "\n"},
               {"ProjectedAxis", "DWA_1", "DrwProjectedAxis_1", false, true, ""},
               {"DrwSectionCallout", "DWC_1", "DrwCallout_1", false, true, ""},
               {"PatternMappingTable", "DWP_1", "DrwPatternMappingTable_1", false, true, ""},
               {"VekGenDimEarly", "DWG_1", "DrwGenDim_1", true, true, ""},
               {"VekEarlyGenShape", "DWH_1", "DrwGenShape_1", true, true, ""},
               {"VekEarlyGenPoint", "GPT_0", "GenPoint_0", true, false, ""},
               {"VekEarlyGenItem", "GIE_0", "GenItem_0", true, false, ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rule);
    const VekISpecObject_var feature = c.isEarly ? faults.MakeEarly(c.type) : faults.Make(c.type);
    // The name has to be read now, because the feature is gone by the time the cleaning message is
    // compared.
    const std::string name = "'" + NameOf(feature) + "' : ", rule = c.rule;
    EXPECT_THAT(Detect(feature, {}), IsEmpty());
    // The inner parentheses matter: they make a std::string first, as two character pointers
    // cannot be added. For the first case the result reads GDI_0, the quoted name, a colon and the
    // catalog text.
    EXPECT_THAT(Detect(feature, {c.code}),
                ElementsAre(c.code + (" " + name) + Text((rule + ".ErrorMessage").c_str())));
    // The two types that leave their name out of the cleaning message also answer differently to a
    // rule that is not theirs: S_OK instead of E_FAIL. In both cases the object must stay.
    const HRESULT nothingToDo = c.isNamedInMessage ? E_FAIL : S_OK;
    EXPECT_THAT(Clean(feature, "HLV_0", nothingToDo), IsEmpty()) << "of another type";
    EXPECT_EQ(VekICleanObject_var(feature)->Clean(nullptr), nothingToDo);
    EXPECT_FALSE(feature->IsNull());
    EXPECT_THAT(Clean(feature, c.code), ElementsAre((c.isNamedInMessage ? name : "") +
                                                    Text((rule + ".CleanMessage").c_str()) + c.end));
    // The handle is still held, but the object behind it has been deleted, which IsNull tells.
    EXPECT_TRUE(feature->IsNull());
  }
}

TEST_F(Check, EmptyEntriesAreRemovedOneByOne) {
  const VekIView_var view = AddView(0, 0, "View");
  const VekISpecObject_var generation = GenerationOf(view);
  const VekISpecAttribute_var used = generation->GetAttribute("Internally_used_objects");
  // Setting the position just past the end appends. The list becomes five long, with empty entries
  // at 2 and 4.
  for (const VekISpecObject_var& entry :
       {generation, VekISpecObject_var(), generation, VekISpecObject_var(), generation})
    used->SetSpecObject(entry, used->GetListSize() + 1);
  // One fault stands for the whole list, while cleaning writes one message per removed entry: 1
  // fault, 2 messages, and 5 - 2 = 3 entries left. Cleaning again still answers S_OK, just without
  // messages.
  EXPECT_EQ(Detect(generation, {"HLV_2"}).size(), 1u);
  EXPECT_EQ(Clean(generation, "HLV_2").size(), 2u);
  EXPECT_EQ(used->GetListSize(), 3);
  EXPECT_THAT(Clean(generation, "HLV_2"), IsEmpty());
}

TEST_F(Check, ViewsAreJudgedByWhatTheyShow) {
  const VekIView_var view = AddView(0, 0, "View");
  const VekISpecObject_var generation = GenerationOf(view);
  EXPECT_EQ(Detect(generation, {"HLV_0", "HLV_1"}).size(), 1u) << "no link to 3D";
  const Bracket bracket;
  const PartInProduct product(bracket);
  LinksOf(view)->AddPositiveLink(product.root);
  EXPECT_THAT(Detect(generation, {"HLV_0", "HLV_1"}), IsEmpty());

  // With this view type the link to the root no longer satisfies HLV_1, while HLV_0 stays quiet.
  // Adding an unused link swaps the two, so at each step exactly one rule speaks.
  view->SetViewType(13);
  EXPECT_THAT(Detect(generation, {"HLV_0"}), IsEmpty());
  EXPECT_EQ(Detect(generation, {"HLV_1"}).size(), 1u) << "without products";
  faults.AddUnusedLink(view, product.root);
  EXPECT_EQ(Detect(generation, {"HLV_0"}).size(), 1u) << "with products";
  EXPECT_THAT(Detect(generation, {"HLV_1"}), IsEmpty());
}

TEST_F(Check, APatternWaitsForItsArea) {
  const VekIView_var view = AddView(0, 0, "View");
  const VekISpecObject_var table = faults.Make("PatternMappingTable");
  // A table on its own breaks DWP_1, as the orphan test shows. Here it hangs in a view, and the
  // fault that remains is the one cleaned as DWP_0 below.
  VekFields(GenerationOf(view)).AddFeature("TechnoSpecs", table);
  EXPECT_EQ(Detect(table, {"DWP_0", "DWP_1"}).size(), 1u) << "no area uses it";
  VekIPatternMappingTable_var(table)->SetPatternNotFromMaterial(1);
  EXPECT_THAT(Detect(table, {"DWP_0", "DWP_1"}), IsEmpty()) << "somebody chose it";
  // The mark of a chosen pattern silences both rules, so it is taken back before the cleaning,
  // which then deletes the table.
  VekIPatternMappingTable_var(table)->SetPatternNotFromMaterial(0);
  EXPECT_EQ(Clean(table, "DWP_0").size(), 1u);
  EXPECT_TRUE(table->IsNull());
}

TEST_F(Check, BreakoutsOfAViewAreMendedTogether) {
  const VekIView_var view = AddView(0, 0, "View");
  const VekISpecObject_var first = faults.AddOperator(view, "DrwBreakOut"),
                           second = faults.AddOperator(view, "DrwBreakOut");
  // Just the first breakout gets a connector, yet both are reported later: the fault concerns the
  // breakouts of the view as a group.
  first->AddAttribute("ConnectOrigin", VekComponentAttribute);
  VekFields(first).AddFeature("ConnectOrigin", faults.Make("DrwConnector"));
  EXPECT_THAT(Detect(second, {"DOB_0"}), IsEmpty()) << "the view still follows the model";
  // This value alone turns the quiet state above into a fault on both breakouts; nothing about the
  // breakouts themselves changes.
  VekFields(view).SetInteger("ViewKind", 1);
  EXPECT_EQ(Detect(first, {"DOB_0"}).size(), 1u);
  EXPECT_EQ(Detect(second, {"DOB_0"}).size(), 1u);
  // Cleaning the second mends the first as well. The first then has nothing left to do, so its
  // cleaning answers E_FAIL with no message and its check finds nothing.
  EXPECT_EQ(Clean(second, "DOB_0").size(), 1u);
  EXPECT_THAT(Clean(first, "DOB_0", E_FAIL), IsEmpty());
  EXPECT_THAT(Detect(first, {"DOB_0"}), IsEmpty());
}

TEST_F(Check, ASectionLosesItsTiesAtOnce) {
  const VekIView_var view = AddView(0, 0, "View");
  faults.AddConnections(view);
  const VekISpecObject_var section = view->GetGenerSpec()->GetSection(),
                           projection = view->GetGenerSpec()->GetProjection();
  // The section belongs to a view, so DOS_1, the rule for orphans, keeps silent. In this text the
  // name follows the message, whereas the orphan rules put it in front.
  EXPECT_THAT(Detect(section, {"DOS_0", "DOS_1"}),
              ElementsAre("DOS_0 " + Text("DrwOpSection_0.ErrorMessage") + " : " + NameOf(section)));
  // Gives the section a tie to a second view, so that the cleaning has something to cut;
  // afterwards the callout view must be empty.
  VekISection_var(section)->SetCalloutView(AddView(100, 0, "Parent"));
  EXPECT_EQ(Clean(section, "DOS_0").size(), 1u);
  EXPECT_FALSE(VekISection_var(section)->GetCalloutView());
  EXPECT_THAT(Detect(section, {"DOS_0"}), IsEmpty());
  // The projection is judged by its own rule and keeps its fault although the section has been
  // mended. It needs its own cleaning, and a second one fails because nothing is left.
  EXPECT_EQ(Detect(projection, {"DOP_0"}).size(), 1u);
  EXPECT_EQ(Clean(projection, "DOP_0").size(), 1u);
  EXPECT_THAT(Clean(projection, "DOP_0", E_FAIL), IsEmpty());
}

TEST_F(Check, AChangeOfAnotherPartStays) {
  const VekIView_var view = AddView(0, 0, "View");
  const Bracket shown;
  const Bolt other;
  faults.AddStrangeChange(view, shown, other);
  const VekISpecObject_var change =
      VekFields(VekFields(GenerationOf(view)).GetFeature("GMETable")).GetFeatures("ListOfGME")[1];
  EXPECT_THAT(Detect(change, {"GME_0", "GME_1"}),
              ElementsAre("GME_1 " + Text("DrwOldGME_1.ErrorMessage") + " : " + NameOf(change)));
  // Empties the log, so that the count after the cleaning covers that one call.
  VekTakeErrorLog();
  // GME_1 is reported but cannot be mended: the cleaning fails without a message, writes one entry
  // to the error log and leaves the change in place.
  EXPECT_THAT(Clean(change, "GME_1", E_FAIL), IsEmpty());
  EXPECT_EQ(VekTakeErrorLog().size(), 1u);
  EXPECT_FALSE(change->IsNull());

  // Pointing the link at the body of the part that is shown removes the fault, which proves that
  // the foreign geometry was its cause.
  VekISpecAttrAccess_var(change)->SetExternalObject(
      VekISpecAttrAccess_var(change)->GetAttrKey("Link3DGeometry"), shown.body, 1);
  EXPECT_THAT(Detect(change, {"GME_0", "GME_1"}), IsEmpty());
  // A change that stands in no table breaks GME_0 instead, and that rule can be cleaned.
  const VekISpecObject_var unlisted = faults.Make("GenItemMappingElt");
  EXPECT_EQ(Detect(unlisted, {"GME_0", "GME_1"}).size(), 1u);
  EXPECT_EQ(Clean(unlisted, "GME_0").size(), 1u);
}

TEST_F(Check, CleaningIsOneStep) {
  faults.AddOrphans();
  // The dump serves as a snapshot of the whole container: equal text before and after means that
  // nothing was changed.
  const std::string before = VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump();
  VekCheckReport found;
  found.SetActive(VekListCheckRules());
  VekCheckDocument(document, found);
  EXPECT_EQ(VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump(), before)
      << "a check changes nothing";
  VekCheckReport report;
  VekCleanDocument(document, "HLV_1", report);
  EXPECT_FALSE(report.GetCleanMessages().empty());
  EXPECT_NE(VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump(), before);
  // One Undo must bring back the first snapshot however many objects the cleaning touched. The
  // second answers S_FALSE: no further step is waiting, so the check did not leave one either.
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(VekHandle<VekFeatureContainer>(document->GetSpecContainer())->Dump(), before);
  EXPECT_EQ(VekUndoManager::Undo(), S_FALSE);
}

// A link to a hole that a changed line uses, and one to the axis system that places the origin of the view.
TEST_F(Check, OnlyWhatIsGoneForGoodIsLost) {
  const SavedFiles files("check_links");
  {
    // The block lets go of the part, the product and the links before the drawing is opened again,
    // so that the check has to go by the files.
    Bracket bracket;
    const PartInProduct product(bracket);
    const VekIView_var view = AddView(0, 0, "View");
    LinksOf(view)->AddPositiveLink(product.root);
    const VekISpecObject_var axes = bracket.factory->CreateAxisSystem(bracket.body, {});
    auto linkTo = [&](const VekISpecObject_var& feature) {
      VekIDftLinkableObject_var link;
      VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(feature), VekIProduct_var(product.root),
                                       nullptr, link.Receive());
      return link;
    };
    const VekIDftLinkableObject_var hole = linkTo(bracket.hole);
    const VekIDftGenExternalLink_var used =
        VekIDrwHLREltFactory_var(GenerationOf(view))->CreateExternalLink(hole);
    used->SetSecondLink2(hole);
    used->SetFlag(true);
    const VekISpecObject_var change = faults.Make("GenItemMappingElt");
    // The link has to be reached from the view, so the change that holds it is entered in the
    // table of the view.
    VekFields(change).SetLink("RefProduct", used);
    VekFields(VekFields(GenerationOf(view)).GetFeature("GMETable")).AddFeature("ListOfGME", change);
    const VekISpecObject_var origin = faults.Make("DrwAxisSysteme");
    VekFields(view).AddFeature("AxisSysteme", origin);
    VekIDftAxisSysteme_var(origin)->SetAxisLink(linkTo(axes));

    // The part is saved twice: first with the hole and the axis system, then, after both are
    // deleted, under another name. Product and drawing are saved in between, while the links still
    // have their targets.
    bracket.document->Save(files("bracket.part"));
    product.document->Save(files("model.product"));
    document->Save(files("sheet.drawing"));
    for (const VekISpecObject_var& feature : {VekISpecObject_var(bracket.hole), axes})
      VekDibProtectedServices::DeleteSpecAndConnection(feature);
    bracket.document->Save(files("without_them.part"));
  }
  // The handles of the fixture would keep the drawing in memory. The fault maker holds a document
  // too, so it is given another drawing.
  document = nullptr;
  sheet = nullptr;
  drawing = nullptr;
  factory = nullptr;
  faults = FaultMaker(VekCreateDrawing("Other"));
  // Opens the drawing anew on each call, so that each sees the files as they are then. Each code
  // is followed by a blank, also the last.
  auto check = [&] {
    const VekDocument_var reopened = VekDocument::Open(files("sheet.drawing"));
    VekCheckReport report;
    report.SetActive({"DAS_0", "DWE_0"});
    VekCheckDocument(reopened, report);
    std::string codes;
    for (const VekCheckReport::Fault& fault : report.GetFaults())
      codes += fault.rule->code.ToStdString() + " ";
    return codes;
  };
  EXPECT_EQ(check(), "");
  files.Rename("bracket.part", "elsewhere");
  EXPECT_EQ(check(), "") << "the file may come back";
  // Now the part is found under its old name but lacks both targets, so the loss is certain: one
  // fault for the changed line and one for the origin of the view.
  files.Rename("without_them.part", "bracket.part");
  EXPECT_EQ(check(), "DWE_0 DAS_0 ");
}

}  // namespace
