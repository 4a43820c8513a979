// The small services: dialogs, knowledge, materials, check and clean.
#include <gtest/gtest.h>

#include "platform/check_clean/check_clean.h"
#include "platform/dialogs/application.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/errors.h"
#include "tests/support/german.h"

// ---- Dialogs ----

namespace {

struct Panel : VekDlgDialog {
  explicit Panel(VekDlgWindow* parent, int* alive) : VekDlgDialog(parent, "Panel"), alive(alive) {
    ++*alive;
    list = new VekDlgMultiList(this, "List");
    detail = new VekDlgEditor(this, "Detail");
    AddCallback(list, Selection, &Panel::OnSelection);
    AddCallback(this, Close, &Panel::OnClose);
  }
  ~Panel() override { --*alive; }
  void OnSelection() {
    VekRawCollint rows = list->GetSelectedRows();
    detail->SetText(rows.Size() == 1 ? list->GetColumnText(rows[1], 1) : "");
  }
  void OnClose() {
    RequestDelayedDestruction();
    RequestDelayedDestruction();
    detail->SetText("still here");  // the callback may go on with its widgets
  }
  int* alive;
  VekDlgMultiList* list;
  VekDlgEditor* detail;
};

}  // namespace

TEST(Dialogs, CanBeDrivenWithoutAScreen) {
  EXPECT_EQ(VekApplicationFrame::GetFrame(), nullptr);
  int alive = 0;
  VekApplicationFrame frame;
  ASSERT_EQ(VekApplicationFrame::GetFrame(), &frame);
  auto* panel = new Panel(frame.GetMainWindow(), &alive);
  int row = panel->list->AddRow();
  panel->list->SetColumnText(row, 1, "no profile");
  panel->list->SetColumnIcon(row, 0, VekDlgMultiList::Stop, "");
  panel->list->SetColumnVisibility(0, false);
  panel->list->SelectRow(row, false);
  EXPECT_EQ(panel->detail->GetText(), "");
  panel->list->SelectRow(row, true);
  EXPECT_EQ(panel->detail->GetText(), "no profile");
  EXPECT_EQ(panel->list->GetColumnIcon(row, 0), VekDlgMultiList::Stop);
  EXPECT_FALSE(panel->list->IsColumnVisible(0));
  EXPECT_EQ(panel->list->GetColumnText(7, 7), "");

  new Panel(frame.GetMainWindow(), &alive);  // deleted with the frame
  EXPECT_EQ(alive, 2);
  panel->Send(VekDlgWindow::Close);
  EXPECT_EQ(alive, 1);
  EXPECT_EQ(frame.GetMainWindow()->GetChildren().size(), 1u);
}

TEST(Dialogs, TheSelectionHoldsEachObjectOnce) {
  EXPECT_EQ(VekFrmEditor::GetCurrentEditor(), nullptr);
  VekFrmEditor_var editor = new VekFrmEditor;
  VekBaseUnknown_var a = new VekError(1), b = new VekError(2);
  VekCSO* selection = VekFrmEditor::GetCurrentEditor()->GetCSO();
  selection->AddSO(VekSO_var(new VekSO(a)));
  selection->AddSO(VekSO_var(new VekSO(b)));
  selection->AddSO(VekSO_var(new VekSO(a)));
  ASSERT_EQ(selection->GetSize(), 2);
  selection->RemoveElement(a);
  EXPECT_EQ((*selection)[1], b.Get());
  editor = nullptr;
  EXPECT_EQ(VekFrmEditor::GetCurrentEditor(), nullptr);
}

// ---- Knowledge ----

TEST(Knowledge, ValuesConvertBetweenKinds) {
  VekIValue_var yes = VekParmDictionary::CreateReal("flag", 1.0),
                text = VekParmDictionary::CreateString("n", "2.5"),
                no = VekParmDictionary::CreateBoolean("flag", false);
  EXPECT_TRUE(yes->AsBoolean());
  EXPECT_FALSE(no->AsBoolean());
  EXPECT_EQ(text->AsReal(), 2.5);
  EXPECT_EQ(text->AsInteger(), 2);
  EXPECT_EQ(yes->AsString(), "1");
  EXPECT_TRUE(yes->IsEqual(yes));
  EXPECT_FALSE(yes->IsEqual(VekIValue_var(VekParmDictionary::CreateReal("flag", 1.0))))
      << "a value is itself, not its number";
  VekIValue_var object = VekParmDictionary::CreateObject(yes);
  EXPECT_EQ(object->AsObject(), yes.Get());
  VekIList_var list = VekIValue_var(VekParmDictionary::CreateList("all", {yes, text}));
  ASSERT_TRUE(list);
  EXPECT_EQ(list->Item(2), text.Get());
  EXPECT_EQ(list->Item(3), nullptr);
}

TEST(Knowledge, StoredValuesAreInMillimetresAndDegrees) {
  VekHandle<VekCkeParm> length = new VekCkeParm("depth", 0.025, VekCkeParm::Length);
  VekIParmAsStored_var angle = new VekCkeParm("angle", 1.5707963267948966, VekCkeParm::Angle);
  EXPECT_DOUBLE_EQ(length->GetReal(), 0.025);
  EXPECT_DOUBLE_EQ(VekIParmAsStored_var(length)->GetStoredValue(), 25);
  EXPECT_DOUBLE_EQ(angle->GetStoredValue(), 90);
  double low = 7, high = 7;
  EXPECT_TRUE(FAILED(length->GetTolerance(low, high)));
  length->SetTolerance(-0.1, 0.2);
  EXPECT_EQ(length->GetTolerance(low, high), S_OK);
  EXPECT_EQ(high, 0.2);
}

TEST(Knowledge, ReadsAttributesOfProducts) {
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var bolt = VekProductServices::CreateProduct(products, "Bolt");
  VekProductServices::SetAttribute(bolt, "V_CADFileOrigin", "STEP");
  VekICkeObject_var known = bolt;
  ASSERT_TRUE(known);
  EXPECT_EQ(VekCkeObjectAttrReadServices::GetValue(known, "V_CADFileOrigin")->AsString(), "STEP");
  EXPECT_FALSE(VekCkeObjectAttrReadServices::GetValue(known, "V_Other"));
}

// ---- Check and clean ----

namespace {

struct Rule : VekCheckRule {
  HRESULT Detect(VekBaseUnknown*, int) override { return E_FAIL; }
};

class CheckTwoRules : public VekCheckFeature {
  VEK_COMPONENT(CheckTwoRules, VekCheckFeature)
 public:
  HRESULT DetectAllRules(VekCheckReport* report) override {
    HRESULT found = S_OK;
    for (const char* code : {"ONE_0", "TWO_0"})
      if (report->IsActive(code)) {
        auto* rule = new Rule;
        rule->code = code;
        found = rule->Detect(this, 0);
        report->AddRuleAndObject(rule, this);
      }
    return found;
  }
};
VEK_EXTENSION(CheckTwoRules, VekStandalone)

}  // namespace

TEST(CheckAndClean, SpecificRulesRunAlone) {
  VekHandle<CheckTwoRules> object = new CheckTwoRules;
  VekCheckReport report;
  report.SetActive("ONE_0", true);
  report.SetActive("ONE_0", true);
  EXPECT_EQ(object->DetectSpecificRules({"TWO_0"}, &report), E_FAIL);
  ASSERT_EQ(report.GetFaults().size(), 1u);
  EXPECT_EQ(report.GetFaults()[0].rule->code, "TWO_0");
  report.SetActive("ONE_0", false);
  EXPECT_EQ(object->DetectAllRules(&report), S_OK) << "the usual rules are active again, and none is left";
}

TEST(UnicodeString, WritesAndReadsNumbersAlikeInEveryLanguage) {
  const InGerman german;
  double read = 0;
  EXPECT_EQ(VekUnicodeString().BuildFromNum(0.5), "0.5");
  EXPECT_EQ(VekUnicodeString("0.5").ConvertToNum(read, "%lf"), 1);
  EXPECT_EQ(read, 0.5);
}
