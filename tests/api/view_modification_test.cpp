// Finished views are changed: their settings, and who hears of it.
#include <gtest/gtest.h>

#include "interfaces/view_operators.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "tests/support/changed_view.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

// Changes views that are already generated and checks what reaches their parameters, lines, update
// state and observers. A properties object carries just the settings that a test asks for, and Set
// hands it to the front view, which regenerates only on request. The tests of copied changes use
// two views of one assembly on one plane: a line coloured red in the source must turn red in the
// target. The observer only counts its calls, which tells one notification from none or two.
class OperatorsObserver : public VekIViewOperatorsObserver {
  VEK_COMPONENT(OperatorsObserver)
 public:
  void OnOperatorsChanged() override { ++calls; }
  int calls = 0;
};
VEK_EXTENSION(OperatorsObserver, VekStandalone)
VEK_ANSWERS(OperatorsObserver, VekIViewOperatorsObserver)

struct ViewModificationTest : testing::Test, FrontViewFixture {
  // Updating is off by default, so that tests can look at a view whose settings are written but
  // whose lines are still the old ones. The result is passed on as it is, since callers tell S_OK
  // from other success codes.
  HRESULT Set(VekDftGenViewProperties* properties, bool update = false) const {
    return VekGetGenerated<VekIDftGenViewModification>(front)->SetGenerationProperties(properties, update);
  }
  VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  // This reads front while the fixture is being constructed, which works because base classes are
  // built before members.
  VekIGenerSpec_var parameters = front;
};

TEST_F(ViewModificationTest, PropertiesThatAreSetAreWrittenAndNoOthers) {
  // Threads are switched on directly and never mentioned in the properties. If Set wrote unset
  // properties too, this mode would be lost.
  parameters->SetExtractionMode(VekIDrwThread::ClassName(), true);
  const int before = CountLines(front);
  properties->SetHiddenLinesMode(1);
  EXPECT_EQ(Set(nullptr), E_INVALIDARG);
  ASSERT_EQ(Set(properties), S_OK);
  EXPECT_FALSE(IsUpToDate(front));
  EXPECT_EQ(CountLines(front), before) << "nobody asked for an update";
  // Starts as false, so the check can pass only if the getter really delivers true.
  bool threads = false;
  parameters->GetExtractionMode(VekIDrwThread::ClassName(), &threads);
  EXPECT_TRUE(threads);
  ASSERT_EQ(Set(properties, true), S_OK);
  EXPECT_TRUE(IsUpToDate(front));
  EXPECT_GT(CountLines(front), before) << "hidden lines show";
}

TEST_F(ViewModificationTest, ChangesOfLockedViewsShowWithTheirNextUpdate) {
  const VekIDftGenLockUpdate_var lock = VekGetGenerated<VekIDftGenLockUpdate>(front);
  const int before = CountLines(front);
  lock->SetLock(true);
  properties->SetHiddenLinesMode(1);
  // 1 is S_FALSE, a success code: the settings are stored though the lines are not regenerated.
  // SUCCEEDED alone would not tell the two outcomes apart.
  EXPECT_EQ(Set(properties, true), 1) << "it was not updated";
  lock->SetLock(false);
  // Unlocking doesn't regenerate anything, but the view still knows that it is out of date, so the
  // ordinary update below picks up the change.
  EXPECT_FALSE(IsUpToDate(front));
  VekISpecObject_var(front)->Update();
  EXPECT_GT(CountLines(front), before);
  EXPECT_TRUE(IsUpToDate(front));
}

TEST_F(ViewModificationTest, ModesFollowFromEachOther) {
  using Properties = VekDftGenViewProperties;
  // The rows run in order on the same view. The last one depends on the row before it: automatic
  // hidden lines are switched on first, and switching them off must leave all hidden lines
  // showing, not none.
  const struct {
    const char* name;
    std::function<void(Properties&)> ask;
    std::function<int(VekIGenerSpec&)> read;
    int expected;
  } cases[] = {
      {"a shaded picture is one of a raster mode",
       [](Properties& p) {
         p.SetRepresentationMode(3);
         p.SetRasterParameters(3, 1, 1, 150, 300, false);
       },
       [](VekIGenerSpec& v) {
         // -1 differs from the expected 3, so a getter that leaves the mode untouched fails the
         // row.
         int mode = -1;
         bool light = false;
         v.GetRasterMode(&mode, &light);
         return mode;
       },
       3},
      {"no wires, though always visible", [](Properties& p) { p.SetWireframeExtractionMode(false, true); },
       [](VekIGenerSpec& v) { return v.GetWireframeMode(); }, VekDrwNoWires},
      {"wires", [](Properties& p) { p.SetWireframeExtractionMode(true, false); },
       [](VekIGenerSpec& v) { return v.GetWireframeMode(); }, VekDrwWires},
      {"automatic hidden lines", [](Properties& p) { p.SetAutoHiddenLinesMode(true); },
       [](VekIGenerSpec& v) { return v.GetHiddenLinesMode(); }, VekDrwAutomaticHiddenLines},
      {"hidden lines stay when they are automatic no longer",
       [](Properties& p) { p.SetAutoHiddenLinesMode(false); },
       [](VekIGenerSpec& v) { return v.GetHiddenLinesMode(); }, VekDrwAllHiddenLines},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each row gets a fresh object; otherwise settings asked for by earlier rows would be written
    // again with this one.
    properties = new Properties;
    c.ask(*properties);
    EXPECT_EQ(Set(properties), S_OK);
    EXPECT_EQ(c.read(*parameters), c.expected);
  }
}

TEST_F(ViewModificationTest, NewViewsHaveThePropertiesAskedFor) {
  properties->SetHiddenLinesMode(1);
  VekIDftView_var view;
  // The properties go in with the creation itself. Set is not called, so the new view must have
  // taken them over by the time it is returned.
  ASSERT_EQ(
      views->CreateProjectionView(400, 100, {1, 0, 0}, front, view.Receive(), "", 1, properties, nullptr, 4),
      S_OK);
  EXPECT_EQ(VekIGenerSpec_var(view)->GetHiddenLinesMode(), VekDrwAllHiddenLines);
}

TEST_F(ViewModificationTest, ObserversOfOperatorsHearOfTheirViewAlone) {
  VekHandle<OperatorsObserver> ours = new OperatorsObserver, others = new OperatorsObserver;
  VekIViewOperatorsObservable_var view = front, other = AddView(0, 0, "Other");
  EXPECT_EQ(view->AddObserver(ours), S_OK);
  EXPECT_EQ(other->AddObserver(others), S_OK);
  EXPECT_EQ(view->AddObserver(front), E_UNEXPECTED) << "a view is no observer";
  VekIDftGenViewOperatorsEvents_var events = front;
  EXPECT_EQ(events->NotifyOperatorsChanged(), S_OK);
  EXPECT_EQ(view->RemoveObserver(ours), S_OK);
  // This second notification comes after the removal, so ours must stay at the 1 call it got from
  // the first. The observer of the other view stays at 0 throughout.
  events->NotifyOperatorsChanged();
  EXPECT_EQ(ours->calls, 1);
  EXPECT_EQ(others->calls, 0);
}

// The source is addressed by its generated feature, but the target by its view, which is that
// feature's father.
HRESULT CopyChanges(const ChangedView& from, const ChangedView& to) {
  return VekIDftGenViewModification_var(from.Feature())
      ->CopyGraphicOverloadsTo(VekIDftView_var(VekISpecObject_var(to.Feature())->GetFather()), true);
}

// Two views of the same, one with a red line.
struct CopiedChangesTest : ViewModificationTest {
  void SetUp() override {
    // Stops the test before its body if the point hits no line, since there would be nothing to
    // colour.
    ASSERT_TRUE(source.At(onBorder));
    ChangedView::Color(source.At(onBorder), 255, 0, 0);
  }
  // Has to be declared before source and target, whose initialisers use it; members are built in
  // the order of declaration.
  const VekMathPlane plane = ChangedView::Plane();
  const ChangedView source{AddView(0, 0, "Source", plane), assembly.root},
      target{AddView(0, 0, "Target", plane), assembly.root};
  // Finds the matching line in both views because they share assembly and plane. It may be
  // declared last, as it is first used in SetUp, after construction.
  const VekMathPoint onBorder{70, 20, 22};
};

TEST_F(CopiedChangesTest, AreThoseOfTheUser) {
  // Gives the target a change of its own on the same line. The copy must replace it, not merge
  // with it.
  ChangedView::Hide(target.At(onBorder));
  EXPECT_EQ(CopyChanges(source, target), S_OK);
  ASSERT_EQ(target.Red().Size(), 1);
  // These lists count from 1, so this is the first and only red line.
  EXPECT_EQ(target.Red()[1], target.At(onBorder));
  EXPECT_EQ(target.Hidden().Size(), 0) << "its own changes made room";
  // A copy that clears its target before reading the source would wipe the red line when both are
  // the same view.
  EXPECT_EQ(CopyChanges(source, source), S_OK);
  EXPECT_EQ(source.Red().Size(), 1) << "nothing is lost";

  // A second assembly has objects of its own, so even one that looks alike offers no lines to
  // carry the changes over to.
  const Assembly elsewhere;
  EXPECT_EQ(CopyChanges(source, ChangedView(AddView(0, 0, "Elsewhere", plane), elsewhere.root)), E_FAIL);
}

TEST_F(CopiedChangesTest, ReachLockedViewsLater) {
  const VekIDftGenLockUpdate_var lock = target.Feature();
  lock->SetLock(true);
  // A locked target doesn't change the result: the copy answers S_OK, whereas Set with an update
  // answers 1 for a locked view.
  EXPECT_EQ(CopyChanges(source, target), S_OK);
  lock->SetLock(false);
  EXPECT_FALSE(IsUpToDate(VekISpecObject_var(target.Feature())->GetFather()));
  target.Update();
  EXPECT_EQ(target.Red().Size(), 1);
}

// Also many times in a row, with what both views make of it.
TEST_F(CopiedChangesTest, GrowNothingAndCanBeUndone) {
  // Counts the features of the whole container that holds the target, so leftovers are found even
  // if they aren't attached to either view.
  const auto countFeatures = [&] {
    const VekContainer_var drawing = VekISpecObject_var(target.Feature())->GetFeatContainer();
    return drawing->ListMembersHere(VekISpecObject::ClassName()).Size();
  };
  // The first copy may add features for the red line, so the baseline is taken after it. Only
  // repeats have to leave the number alone.
  ASSERT_EQ(CopyChanges(source, target), S_OK);
  const int features = countFeatures();
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(CopyChanges(source, target), S_OK);
    source.Update();
  }
  EXPECT_EQ(countFeatures(), features);

  // Blue replaces red on the line. It happens before Begin, so the undo below takes back the copy
  // but not this colour.
  ChangedView::Color(target.At(onBorder), 0, 0, 255);
  EXPECT_EQ(target.Red().Size(), 0);
  VekUndoManager::Begin("Copy changes");
  EXPECT_EQ(CopyChanges(source, target), S_OK);
  VekUndoManager::Commit();
  EXPECT_EQ(target.Red().Size(), 1);
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  // The undo restores the stored changes; the target is updated before its lines are read again.
  target.Update();
  EXPECT_EQ(target.Red().Size(), 0) << "blue again";
  EXPECT_EQ(source.Red().Size(), 1);
}

TEST_F(ViewModificationTest, ViewsShowOtherObjects) {
  // Builds one link per object, each from its occurrence below the root. Empty braces give an
  // empty list, which is not the same as null: the calls below expect E_FAIL for the one and
  // E_INVALIDARG for the other.
  auto listOf = [&](const VekListValVekIPrdObject_var& objects) {
    VekHandle<VekIUnknownListImpl> list = new VekIUnknownListImpl;
    for (const VekIPrdObject_var& object : objects) {
      VekIDftLinkableObject_var link;
      VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {object}), link.Receive());
      list->Add(~0u, link);
    }
    return list;
  };
  VekIDftGenViewModification_var modification = VekGetGenerated<VekIDftGenViewModification>(front);
  const int before = CountLines(front);
  VekIDftView_var other = NewView(300, 100, Front());
  EXPECT_EQ(modification->ReplaceLinks(nullptr, true), E_INVALIDARG);
  EXPECT_EQ(modification->ReplaceLinks(listOf({}), true), E_FAIL);
  // Refused calls must not even mark the view as out of date.
  EXPECT_TRUE(IsUpToDate(front));
  EXPECT_EQ(modification->ReplaceLinks(listOf({assembly.firstBolt}), true), S_OK);
  const int ofBolt = CountLines(front);
  EXPECT_LT(ofBolt, before);
  // The lower bound keeps an empty view or a bare rectangle of 4 lines from passing as a bolt.
  EXPECT_GT(ofBolt, 4);

  // Raster lines name their new place at once, too.
  VekIGenerSpec_var(front)->SetGenerationMode(VekDrwApproximateMode);
  VekGetGenerated<VekIDftGenViewUpdate>(front)->UpdateView(1);
  // The view shows firstBolt by now, so starting with secondBolt makes both passes a real change.
  // Ending with firstBolt brings back the object that ofBolt was counted for.
  for (const VekIPrdObject_var& bolt : {assembly.secondBolt, assembly.firstBolt}) {
    EXPECT_EQ(modification->ReplaceLinks(listOf({bolt}), false), S_OK);
    VekIDftLinkableObject_var place;
    VekListValVekIPrdObject_var path;
    // No update stands between the replacement and this read, so the existing line itself must
    // already lead to the new bolt.
    VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()[1]->GetRepInstance(place.Receive());
    place->GetPathOfInstances(path);
    EXPECT_TRUE(path[1] == bolt);
  }

  EXPECT_EQ(modification->ChangeCreationOrigin(other, true), S_OK);
  EXPECT_EQ(CountLines(other), ofBolt);
  // S_FALSE is still a success: repeating the call is allowed and only reports that nothing had to
  // change.
  EXPECT_EQ(modification->ChangeCreationOrigin(other, true), S_FALSE) << "it shows the same already";
}
