// Failed cuts as a panel of the host gets them.
#include <gtest/gtest.h>

#include <set>

#include "host/examples.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/boolean_error_report.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/cut_report.h"
#include "startup/switches.h"
#include "startup/view_errors.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/drawings.h"

// Takes what it is shown, or not.
class TestErrorPanel : public VekIDrwBooleanErrorMgr {
  // The tests reach the panel through its registration below and hold no object of it, so what it
  // is told and what it sees are kept in statics.
  VEK_COMPONENT(TestErrorPanel)
 public:
  static inline bool takes = false;
  static inline int shown = 0, faultyFaces = 0, faultyReps = 0;
  static inline std::string message;
  static inline std::vector<VekBody_var> bodies;
  static inline std::vector<Vek3DRep*> nodes;

  int ShowReport(const VekISpecObject_var&, unsigned char, VekBody* first, VekBody* second,
                 const VekListPtrVekBody&, int reps, const VekRawCollPV& all, const VekListPtrVekFace& faces,
                 const VekListPtrVekFace&, const VekRawCollint& flags,
                 const VekUnicodeString& text) override {
    EXPECT_EQ(all.Size(), 5);
    EXPECT_EQ(faces.Size(), flags.Size());
    ++shown;
    faultyFaces = faces.Size();
    faultyReps = reps;
    message = text.ToStdString();
    if (takes) {
      // Answering true means that the panel keeps the copies, so it has to remember them until
      // Close. Answering false leaves them to the report.
      bodies = {first, second};
      for (int i = 1; i <= all.Size(); ++i) nodes.push_back(static_cast<Vek3DRep*>(all[i]));
    }
    return takes;
  }
  // What it took: nodes that hang on others go with them.
  static void Close() {
    // The top nodes are picked before any is destroyed, since IsHeld must not be asked of a node
    // that went with its parent. The set keeps a node listed twice from being destroyed twice.
    std::set<Vek3DRep*> tops;
    for (Vek3DRep* rep : nodes)
      if (rep && !rep->IsHeld()) tops.insert(rep);
    nodes.clear();
    for (Vek3DRep* top : tops) top->Destroy();
    for (const VekBody_var& body : bodies)
      if (body) body->remove(0);
    bodies.clear();
  }
};
VEK_EXTENSION(TestErrorPanel, VekDataExtension, "VekDrwBooleanErrorMgr")
VEK_ANSWERS(TestErrorPanel, VekIDrwBooleanErrorMgr)

namespace {

class ExplainedFailures : public testing::Test, protected DrawingFixture {
 protected:
  // The line at y = 0 from x = -5 to 50 gives the view a section, which the failures below name as
  // their operator. The view is there already, since members are initialised before this body
  // runs.
  ExplainedFailures() {
    VekISketch_var line = NewProfile(document);
    const double start[] = {-5, 0}, end[] = {50, 0};
    VekI2DWFFactory_var(line)->CreateLine(start, end);
    VekIGenerSpec_var(view)->CreateSection(line, 0, VekSectionFacesOnly, {0, 1, 0}, AddView(0, 0, "Mother"),
                                           0, nullptr, nullptr);
    TestErrorPanel::shown = 0;
  }
  // Also clears up after a test that an ASSERT ended early.
  ~ExplainedFailures() override { TestErrorPanel::Close(); }
  int CountGeometry() const {
    return bolt.document->GetResultContainer()->ListMembersHere(VekGeometry::ClassName()).Size();
  }
  // Nothing is cut here: the bolt's own body stands for both operands, and the error is made up to
  // have a text to look for.
  BooleanFailure Failure() const {
    BooleanFailure failure;
    failure.viewOperator = VekIGenerSpec_var(view)->GetSection();
    failure.partName = "Bolt.1";
    failure.bodyName = "Body.7";
    failure.first = failure.second = bolt.GetBody();
    failure.error = new VekTopOpInError("Two faces cross.");
    return failure;
  }
  static bool Says(const std::string& text) {
    return TestErrorPanel::message.find(text) != std::string::npos;
  }

  Bolt bolt;
  VekIView_var view = AddView(100, 100, "Cut view");
};

// With DRW_VIEW_UPDATE_BOOLEAN_ERROR_WF_LO1 the names are those of the features.
TEST_F(ExplainedFailures, NameWhatFailedAndMarkItForDebugging) {
  const int before = CountGeometry();
  const bool isDetailed = bool(Switch::DRW_VIEW_UPDATE_BOOLEAN_ERROR_WF_LO1);
  for (bool isLocated : {false, true})
    for (bool takes : {false, true}) {
      SCOPED_TRACE(isLocated + 2 * takes);
      BooleanFailure failure = Failure();
      // A located body has its faces marked, which on the bolt are more than five. Without one,
      // the panel gets five or fewer.
      if (isLocated) failure.located.Append(failure.first);
      TestErrorPanel::takes = takes;
      VekDrwBooleanErrorMgr_var report = new VekDrwBooleanErrorMgr;
      ASSERT_EQ(report->ReportError(failure), S_OK);
      EXPECT_EQ(report->Show(), takes);
      for (const char* text : {"View: Cut view", "Part: Bolt.1", "Section cut", "Two faces cross."})
        EXPECT_TRUE(Says(text)) << text << " is missing in " << TestErrorPanel::message;
      EXPECT_EQ(Says("Body: Body.7"), !isDetailed) << TestErrorPanel::message;
      EXPECT_EQ(TestErrorPanel::faultyFaces > 5, isLocated);
      EXPECT_EQ(TestErrorPanel::faultyReps, isLocated || isDetailed);
      // The report is released before the count, because copies that nobody took go with it. If
      // the panel took them, the two bodies stay until Close.
      report = nullptr;
      EXPECT_EQ(CountGeometry(), before + 2 * takes) << "copies belong to the panel, or go";
      // Empties the panel, so that the count taken before the loops holds for the next round too.
      TestErrorPanel::Close();
    }
  BooleanFailure failure = Failure();
  failure.viewOperator = VekISpecObject_var(view);
  EXPECT_EQ(VekDrwBooleanErrorMgr_var(new VekDrwBooleanErrorMgr)->ReportError(failure), E_FAIL)
      << "of no view";
}

TEST_F(ExplainedFailures, DiagnoseMeshes) {
  BooleanFailure failure;
  VekRep* shape = VekI3DGeoVisu_var(bolt.GetBody())->GetRep();
  const PlacedPolyBody mesh = GetPolyBodiesFromRep(shape)[0];
  // The same mesh serves as operand and tool, and its number 12 comes back in the text as
  // "Polybody #12". The message can be read right after ReportError, without showing a panel.
  failure.operand = failure.tool = mesh.body;
  failure.number = 12;
  VekDrwBooleanErrorMgr_var report = new VekDrwBooleanErrorMgr;
  ASSERT_EQ(report->ReportError(failure), S_OK);
  const std::string text = report->GetMessage().ToStdString();
  for (const char* line : {"Polybody #12 is", "Polybody diag: error = ", "Polybody Orientation "})
    EXPECT_NE(text.find(line), std::string::npos) << line << " is missing in " << text;
}

// Nobody looks at panels where there is no window. What one has shown needs no other.
TEST_F(ExplainedFailures, ReachThePanelOfTheHost) {
  VekModelInstance instance(nullptr, nullptr, nullptr);
  VekDrwSolStruct solid;
  solid.Body = bolt.GetBody();
  // Makes a new CutReport each time, so no call depends on the one before. The result tells
  // whether the view should still display the error itself.
  auto fail = [&] {
    try {
      CutReport(view).Add(instance, solid,
                          {solid.Body, solid.Body, VekError_var(new VekTopOpInError("It crosses."))},
                          VekIGenerSpec_var(view)->GetSection());
    } catch (const VekErrorPtr<VekDrwViewError>& error) {
      EXPECT_EQ(error->GetMsgId(), "BooleanSectionCutViewError");
      return error->GetDisplayViewError();
    }
    ADD_FAILURE() << "nothing was thrown";
    // ADD_FAILURE does not leave the lambda, so it still has to return a value.
    return true;
  };
  EXPECT_TRUE(fail());
  EXPECT_EQ(TestErrorPanel::shown, 0);
  // From here on there is a window, for as long as this object lives. The call above ran without
  // one and did not reach the panel.
  const VekApplicationFrame frame;
  for (bool takes : {false, true}) {
    TestErrorPanel::takes = takes;
    EXPECT_EQ(fail(), !takes);
  }
  // Both rounds ask the panel, also the one in which it declines and the error stays on display.
  EXPECT_EQ(TestErrorPanel::shown, 2);
  EXPECT_TRUE(Says("It crosses."));
}

// A 3D box meets many meshes that cannot be cut.
TEST_F(ExplainedFailures, TellOfMeshesInBoxesWhoAsksForDebugging) {
  VekIDftGenView_var changed = VekFields(view).GetFeature("HlrViewattr");
  ASSERT_EQ(changed->SetBox3DPoints({0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}), S_OK);
  ASSERT_EQ(changed->SetBox3DClipping(0, 0), S_OK);
  // The list counts from 1, so this is the first operator, the box set above.
  const VekISpecObject_var box = VekIGenerSpec_var(view)->Get3DOperators()[1];
  const VekApplicationFrame frame;
  VekModelInstance instance(nullptr, nullptr, nullptr);
  VekDrwSolStruct solid;
  solid.PolyBody =
      new VekDrwPolyBody(GetPolyBodiesFromRep(VekI3DGeoVisu_var(bolt.GetBody())->GetRep())[0].body, 12);
  CutReport report(view);
  // Unlike the exact body in the test before, a mesh makes Add return normally; the report only
  // remembers that it was left out.
  report.Add(instance, solid, {solid.PolyBody, box, nullptr}, box);
  EXPECT_TRUE(report.LeftOutMeshes());
  // The condition counts as 1 or 0: one panel where both the stage and the switch ask for it,
  // otherwise none.
  EXPECT_EQ(TestErrorPanel::shown, VekDevelopmentStage() && Switch::DRW_ALWAYS_DISPLAY_ERROR_PANEL);
  EXPECT_EQ(Says("Polybody #12 is"), TestErrorPanel::shown == 1);
}

}  // namespace
