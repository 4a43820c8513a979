// Views of chosen parts and of scenes, and views that go over to another instance of their part.
#include <gtest/gtest.h>

#include "interfaces/view_creation.h"
#include "interfaces/view_filters.h"
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/services.h"
#include "platform/products/choices.h"
#include "platform/products/loading.h"
#include "startup/view_errors.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/dump.h"
#include "tests/support/products.h"
#include "tests/support/refused_filter.h"
#include "tests/support/saved_files.h"

namespace {

using Occurrences = VekListValVekBaseUnknown_var;
// The two states that the tests compare with ChangedView::Status().
constexpr char kUpToDate = VekDftUpToDate, kOutOfDate = VekDftNotUpToDate;

// Looks the text up in the message catalog under its key, so that the tests compare with what the
// catalog holds now and do not repeat its wording.
std::string Message(const char* key) {
  return VekMsgCatalog::BuildMessage("VekMessageForViewUpdate", key).ToStdString();
}

// gtest makes a new fixture object for each test, so filters, scenes and moved parts of one test
// do not reach the next through assembly or drawing.
struct ChosenParts : testing::Test {
  // The name to refuse is static and outlives the fixture. It is cleared here so that a test that
  // sets it, or stops early at an ASSERT, does not make a filter fail in a later test.
  ~ChosenParts() override { RefusedFilter::name = ""; }
  // Gives one occurrence for each instance. The path has a single step, so the instances must
  // stand directly below assembly.root; an empty list gives an empty choice.
  Occurrences Places(const std::vector<VekIPrdObject_var>& instances) const {
    Occurrences places;
    for (const VekIPrdObject_var& instance : instances)
      places.Append(FindOccurrence(assembly.root, {instance}));
    return places;
  }
  // The views have the same origin, name and plane, so that a difference between two dumps comes
  // from what the views show.
  VekIView_var NewView() const { return drawing.AddView(0, 0, "View", ChangedView::Plane()); }
  // Goes through the interface for several filters, where a filter joins those that the view has
  // already. ApplyComponentFilters of VekIDftGenFilteredView, which some tests call directly, puts
  // the filter in the place of the others.
  static HRESULT Apply(const ChangedView& view, VekBaseUnknown* filter) {
    return VekIDftGenMultiFilteredView_var(view.Feature())->ApplyComponentFilters(filter, true);
  }
  static unsigned CountFilters(const ChangedView& view) {
    unsigned count = 0;
    VekIDftGenMultiFilteredView_var(view.Feature())->GetNbFilters(&count);
    return count;
  }
  // A view without an error gives an empty string, so callers can search the result without a
  // check for null.
  static std::string MessageOf(const ChangedView& view) {
    const VekDrwViewError_var error = view.Feature()->GetPossibleGenerationError();
    return error ? error->GetNLSMessage().ToStdString() : "";
  }
  // As a client that changed a filter brings its views in line.
  static void Refresh(const VekBaseUnknown_var& filter, const VekIView_var& view) {
    // The same toolbox object is used through two interfaces: the first brings the filter up to
    // date for drafting, the second opens the view on it again. The order matters, since the view
    // has to find the new state of the filter.
    VekIDftGenToolBox_var toolbox;
    VekInstantiateComponent("VekDftGenerativeToolBoxImpl", VekIDftGenToolBox::ClassId(),
                            toolbox.ReceiveAny());
    VekIAdpPLMIdentificator_var identificator;
    VekIPLMComponent_var(filter)->GetAdpIdentificator(identificator.Receive());
    EXPECT_EQ(toolbox->UpdateDraftingFilter(identificator, ""), S_OK);
    Occurrences views = {VekBaseUnknown_var(view)};
    // Both calls are expected to give S_OK even while RefusedFilter names the copy of the filter.
    // ChangeWithTheirFilter then sees the failure only in the status of the view and in its next
    // update.
    EXPECT_EQ(VekIDftGenerativeToolBox_var(toolbox)->OpenViewSpecifications(views), S_OK);
  }

  // Declared before drawing and so destroyed after it: the drawing goes before the products that
  // its views show.
  Assembly assembly;
  DrawingFixture drawing;
};

}  // namespace

// One view shows the occurrence of the bolt itself, the two others show the whole product through
// a filter, one of each kind. If filtering works, the three dumps are equal.
TEST_F(ChosenParts, AreDrawnAsIfTheOthersWereNotThere) {
  const VekIView_var alone = NewView(), filtered = NewView(), refined = NewView();
  const ChangedView ofBolt(alone, FindOccurrence(assembly.root, {assembly.firstBolt}));
  const ChangedView workspace(filtered, assembly.root), advanced(refined, assembly.root);
  const VekBaseUnknown_var first =
      VekChoiceServices::AddFilter(assembly.root, "Bolt", Places({assembly.firstBolt}));
  EXPECT_EQ(Apply(workspace, first), S_OK);
  EXPECT_EQ(Dump(filtered), Dump(alone));
  EXPECT_EQ(
      Apply(advanced, VekChoiceServices::AddFilter(assembly.root, "Refined", Places({assembly.firstBolt}),
                                                   VekFilterKind::kAdvanced)),
      S_OK);
  // The view with the workspace filter is compared right after Apply, the one with the advanced
  // filter only after this update.
  advanced.Update();
  EXPECT_EQ(Dump(refined), Dump(alone));
  EXPECT_EQ(workspace.Status(), kUpToDate);
  EXPECT_EQ(advanced.Status(), kUpToDate);

  // Makes a section and a detail of the given view, with the same arguments each time, and joins
  // their dumps into one string. The checks for more than 0 items are needed because two empty
  // views would have equal dumps as well.
  const auto derive = [&](const VekIView_var& from) {
    const VekIDftGenViewFactory_var views = drawing.sheet;
    VekIDftView_var section, detail;
    views->CreateSectionView(300, 100, 0, {{30, -50}, {30, 100}}, {1, 0, 0}, VekIDftView_var(from),
                             section.Receive(), "", 1, nullptr, 0);
    views->CreateDetailViewFromCircle(300, 200, 0, {30, 36}, 5, VekIDftView_var(from), detail.Receive(), "",
                                      1, nullptr, 0);
    EXPECT_GT(ChangedView(VekIView_var(section)).Feature()->GetDrawItemList().Size(), 0);
    EXPECT_GT(ChangedView(VekIView_var(detail)).Feature()->GetDrawItemList().Size(), 0);
    return Dump(VekIView_var(section)) + Dump(VekIView_var(detail));
  };
  const std::string derived = derive(alone);
  // Views derived from a filtered view must show the chosen part only, just as if they were
  // derived from the view of the bolt alone.
  for (const VekIView_var& view : {filtered, refined}) EXPECT_EQ(derive(view), derived);

  // A second filter adds its parts; each can be taken out again.
  const int ofOne = workspace.Feature()->GetDrawItemList().Size();
  const VekBaseUnknown_var second =
      VekChoiceServices::AddFilter(assembly.root, "Other bolt", Places({assembly.secondBolt}));
  EXPECT_EQ(Apply(workspace, second), S_OK);
  EXPECT_EQ(Apply(workspace, second), S_FALSE) << "it shows that already";
  EXPECT_EQ(CountFilters(workspace), 2u);
  EXPECT_GT(workspace.Feature()->GetDrawItemList().Size(), ofOne);
  const VekIDftGenMultiFilteredView_var filters = workspace.Feature();
  // Positions of filters count from 1. With two filters, 1 and 2 are valid, so 0 and 3 are the
  // nearest values outside on either side; both must be refused and leave the count at 2.
  for (int nowhere : {0, 3}) EXPECT_EQ(filters->RemoveFilter(nowhere, true), E_INVALIDARG);
  EXPECT_EQ(CountFilters(workspace), 2u);
  // Takes out the second filter, so that only the first bolt is left and the dump equals that of
  // the bolt alone again.
  EXPECT_EQ(filters->RemoveFilter(2, true), S_OK);
  EXPECT_EQ(Dump(filtered), Dump(alone));
  // Puts the second filter back, since the next call has to find two filters to take the place of.
  Apply(workspace, second);
  EXPECT_EQ(VekIDftGenFilteredView_var(filters)->ApplyComponentFilters(first, true), S_OK);
  EXPECT_EQ(Dump(filtered), Dump(alone)) << "one of two filters that takes the place of both";
  // Without filters the view falls back to the product that it was made for, which is why it is
  // compared with a view of the whole assembly.
  EXPECT_EQ(filters->RemoveFilters(true), S_OK);
  const VekIView_var whole = NewView();
  const ChangedView ofAll(whole, assembly.root);
  EXPECT_EQ(Dump(filtered), Dump(whole));
}

// The expected view has no filter: it gets both bolts as direct links. The other views get there
// through two filters, once given at creation and once copied from another view.
TEST_F(ChosenParts, MayComeFromSeveralFiltersAtOnce) {
  const VekIView_var expected = NewView(), copy = NewView();
  const ChangedView ofBolts(expected, FindOccurrence(assembly.root, {assembly.firstBolt})),
      copied(copy, assembly.root);
  VekIDftGenViewLinks_var links, ofCopy;
  ofBolts.Feature()->GetViewLinks(links.Receive());
  copied.Feature()->GetViewLinks(ofCopy.Receive());
  // The link is added to a view that is drawn already, so the second bolt is counted only after
  // the update below.
  links->AddPositiveLink(FindOccurrence(assembly.root, {assembly.secondBolt}));
  ofBolts.Update();

  // Positions in this list start at 0, while the lists of values, such as names further down, are
  // read from 1.
  const VekHandle<VekIUnknownListImpl> filters = new VekIUnknownListImpl;
  filters->Add(0, VekChoiceServices::AddFilter(assembly.root, "First", Places({assembly.firstBolt})));
  filters->Add(1, VekChoiceServices::AddFilter(assembly.root, "Second", Places({assembly.secondBolt}),
                                               VekFilterKind::kAdvanced));
  VekIDftView_var made;
  ASSERT_EQ(VekIDftIternalGenViewFactory_var(drawing.sheet)
                ->CreateFilteredFrontView(ChangedView::Plane(), assembly.root, filters, made.Receive(), "",
                                          nullptr),
            S_OK);
  const VekIView_var view = made;
  const ChangedView shown(view);
  shown.Update();
  // The count for both bolts without a filter; the view with the copied filters has to reach the
  // same number.
  const int lines = ofBolts.Feature()->GetDrawItemList().Size();
  const std::string drawn = Dump(view);
  // The parts are looked for by name in the dump: both bolts must be there, and the bracket, which
  // neither filter chooses, must not.
  for (const char* part : {"Bolt.1", "Bolt.2"}) EXPECT_NE(drawn.find(part), std::string::npos) << part;
  EXPECT_EQ(drawn.find("Bracket"), std::string::npos);
  EXPECT_EQ(shown.Status(), kUpToDate);

  const VekIDftInternalGenMultiFilteredView_var chosen = shown.Feature();
  EXPECT_EQ(chosen->UpdateFilters(), S_FALSE) << "they are up to date";
  // The filters go from the view that is asked to the one whose links are passed. Copying twice
  // shows that nothing piles up: two filters copied two times must leave 2 names in the target,
  // not 4.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(chosen->CopyFilter(VekISpecObject_var(ofCopy)), S_OK);
  copied.Update();
  EXPECT_EQ(copied.Feature()->GetDrawItemList().Size(), lines);
  VekListValVekUnicodeString names;
  VekIDftInternalGenMultiFilteredView_var(copied.Feature())->GetFilterNames(names);
  // An ASSERT, since names[1] and names[2] are read next. They also show that the copies keep the
  // order of the filters.
  ASSERT_EQ(names.Size(), 2) << "a second copy takes the place of the first";
  EXPECT_EQ(names[1], "First");
  EXPECT_EQ(names[2], "Second");
}

// Takes one view through the life of its filter: another choice, no choice, a filter that cannot
// be loaded, and one that loads again. Each step starts from the state that the step before it
// left.
TEST_F(ChosenParts, ChangeWithTheirFilter) {
  const VekIView_var view = NewView(), expected = NewView();
  const ChangedView shown(view, assembly.root);
  const VekBaseUnknown_var filter =
      VekChoiceServices::AddFilter(assembly.root, "Filter", Places({assembly.firstBolt}));
  ASSERT_EQ(Apply(shown, filter), S_OK);
  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(0, 0, 5)));
  EXPECT_EQ(shown.Status(), kUpToDate) << "the bracket is not shown";

  // The choice is changed in the filter alone. The view is expected to be out of date after
  // Refresh, and to show the other bolt only after its own update.
  VekChoiceServices::SetChoice(filter, Places({assembly.secondBolt}));
  Refresh(filter, view);
  EXPECT_EQ(shown.Status(), kOutOfDate);
  shown.Update();
  // This view is made for the comparison here and is not updated when the second bolt moves below,
  // so it is of no use for later steps.
  const ChangedView ofOther(expected, FindOccurrence(assembly.root, {assembly.secondBolt}));
  EXPECT_EQ(Dump(view), Dump(expected));
  EXPECT_EQ(shown.Status(), kUpToDate);
  VekProductServices::SetPosition(assembly.secondBolt, VekMathTransformation(VekMathVector(0, 0, 50)));
  EXPECT_EQ(shown.Status(), kOutOfDate);

  // An empty choice is valid. The update must not fall back to the whole product, but leave the
  // view empty and give it the message EmptyViewWng.
  VekChoiceServices::SetChoice(filter, {});
  Refresh(filter, view);
  shown.Update();
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 0) << "what chooses nothing shows nothing";
  EXPECT_NE(MessageOf(shown).find(Message("EmptyViewWng")), std::string::npos);

  // Back to a choice that draws something, so that there is a drawing to keep when the filter
  // fails.
  VekChoiceServices::SetChoice(filter, Places({assembly.firstBolt}));
  Refresh(filter, view);
  shown.Update();
  const std::string drawn = Dump(view);
  // The filter is called "Filter", but the name refused is that of its copy for drawings, with
  // _3dm at the end.
  RefusedFilter::name = "Filter_3dm";
  Refresh(filter, view);
  EXPECT_EQ(shown.Status(), kOutOfDate);
  // Update() gives 1 while the filter is refused and 0 below, where it loads again.
  EXPECT_EQ(shown.Update(), 1);
  // The lines stay as they were before the failure, and the dump ends with one more line that
  // holds the error.
  EXPECT_EQ(Dump(view), drawn + "error: " + Message("Load3DSpecPVSLinkError") + "\n")
      << "a filter that fails does not show the whole product";
  RefusedFilter::name = "";
  Refresh(filter, view);
  // Once the filter loads, the update must also take the error away: the dump is equal to drawn,
  // without the line added above.
  EXPECT_EQ(shown.Update(), 0);
  EXPECT_EQ(Dump(view), drawn);

  // Opening the view again with nothing changed must leave it up to date, and must not stop it
  // from noticing the move of its bolt afterwards.
  Refresh(filter, view);
  EXPECT_EQ(shown.Status(), kUpToDate);
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(0, 0, 50)));
  EXPECT_EQ(shown.Status(), kOutOfDate) << "also when the view was opened before";
}

TEST_F(ChosenParts, GoWhenAnAdvancedFilterChoosesNothing) {
  const VekIView_var view = NewView(), expected = NewView();
  const ChangedView shown(view, assembly.root),
      ofOther(expected, FindOccurrence(assembly.root, {assembly.secondBolt}));
  const VekBaseUnknown_var filter = VekChoiceServices::AddFilter(
      assembly.root, "Refined", Places({assembly.firstBolt}), VekFilterKind::kAdvanced);
  Apply(shown, filter);
  // Brings the view up to date first, so that the state kOutOfDate expected in choose comes from
  // the new choice.
  shown.Update();
  // Changes the choice and opens the view again, here through OpenViewSpec and without the call to
  // UpdateDraftingFilter that Refresh makes. The update has to come last, since the status is
  // checked between the two.
  const auto choose = [&](const Occurrences& chosen) {
    VekIDrwGenerativeToolBox_var toolbox;
    Occurrences views = {VekBaseUnknown_var(view)};
    VekCreateVekIDrwGenerativeToolBox(toolbox.Receive());
    VekChoiceServices::SetChoice(filter, chosen);
    toolbox->OpenViewSpec(views, nullptr);
    EXPECT_EQ(shown.Status(), kOutOfDate);
    shown.Update();
  };
  // From one bolt to none, and then to the other bolt: a view that became empty must be able to
  // fill again.
  choose({});
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 0);
  choose(Places({assembly.secondBolt}));
  EXPECT_EQ(Dump(view), Dump(expected));
}

TEST_F(ChosenParts, AreDrawnWhereOnlyTheirGeometryIsLoaded) {
  const VekIView_var loaded = NewView(), partly = NewView();
  // The expected view is made before the loading mode of the bracket changes, so it shows the
  // parts as they were loaded until then.
  const ChangedView expected(loaded, assembly.root);
  // An ASSERT, because without the change of mode both views would be made in the same way and
  // their equal dumps would prove nothing.
  ASSERT_EQ(
      VekIProperty_var(assembly.bracketPart.document)->SetProperty("LoadingMode", omb_cst().geometryMode),
      S_OK);
  const ChangedView shown(partly, assembly.root);
  EXPECT_GT(shown.Feature()->GetDrawItemList().Size(), 0);
  EXPECT_EQ(Dump(partly), Dump(loaded));
}

TEST_F(ChosenParts, AreStillThoseAfterReopening) {
  const SavedFiles files("ChosenParts");
  // Declared outside the block below, since the dumps are needed after the views and handles in it
  // are gone.
  std::vector<std::string> drawn;
  {
    const VekIView_var workspace = NewView(), advanced = NewView(), ofScene = NewView();
    const VekBaseUnknown_var scene = VekChoiceServices::AddScene(assembly.root, "Exploded");
    const ChangedView filtered(workspace, assembly.root), refined(advanced, assembly.root);
    Apply(filtered, VekChoiceServices::AddFilter(assembly.root, "Filter", Places({assembly.firstBolt})));
    Apply(refined, VekChoiceServices::AddFilter(assembly.root, "Refined", Places({assembly.secondBolt}),
                                                VekFilterKind::kAdvanced));
    refined.Update();
    // The scene hides the bracket, so that its view differs from one of the plain product and a
    // scene lost on the way would show.
    VekSceneChange hidden;
    hidden.looks.SetShowAttr(VekHidden);
    VekChoiceServices::SetInScene(scene, FindOccurrence(assembly.root, {assembly.bracket}), hidden);
    const ChangedView exploded(ofScene, scene);
    VekIDftView_var section;
    VekIDftGenViewFactory_var(drawing.sheet)
        ->CreateSectionView(300, 100, 0, {{20, -50}, {20, 100}}, {1, 0, 0}, VekIDftView_var(workspace),
                            section.Receive(), "", 1, nullptr, 0);
    // The order is that in which the views were made, with the section last. The loop after
    // reopening relies on it: views[i], counted from 1, is compared with drawn[i - 1].
    for (const VekIView_var& view : {workspace, advanced, ofScene, VekIView_var(section)})
      drawn.push_back(Dump(view));
    assembly.boltPart.document->Save(files("Bolt"));
    assembly.bracketPart.document->Save(files("Bracket"));
    assembly.basePart.document->Save(files("Base"));
    assembly.document->Save(files("Products"));
    drawing.document->Save(files("Drawing"));
  }
  const VekDocument_var opened = VekDocument::Open(files("Drawing"));
  Occurrences views, errors;
  // The sheet may also hold views that are not generated; GenerationOf gives nothing for these and
  // they are left out. Exactly four must remain, as the loop below reads positions 1 to 4.
  for (const VekIView_var view : VekISheet_var(VekGetDrawing(opened)->GetSheets()[1])->GetViews())
    if (GenerationOf(view)) views.Append(view);
  ASSERT_EQ(views.Size(), 4);
  VekIDrwGenerativeToolBox_var toolbox;
  VekCreateVekIDrwGenerativeToolBox(toolbox.Receive());
  EXPECT_EQ(toolbox->OpenViewSpec(views, &errors), S_OK);
  for (int i = 1; i <= 4; ++i) {
    SCOPED_TRACE(i);
    // The error at position i belongs to the view at i. The list may be shorter than that of the
    // views or hold errors of another class, and both cases give null here.
    const auto* error = i <= errors.Size() ? VekSysDynamicCast<VekDrwViewLoadError>(errors[i]) : nullptr;
    // The text behind << is evaluated only if the check fails, and then error is not null.
    EXPECT_FALSE(error) << error->GetNLSMessage().ToStdString() << error->GetMoreInfo().ToStdString();
    const ChangedView view{VekIView_var(views[i])};
    EXPECT_EQ(view.Status(), kUpToDate);
    // The update runs before the dump, so that the drawing is compared as an update from the
    // opened files leaves it, and not merely as it was saved.
    VekIDftGenViewUpdate_var(view.Feature())->RunUpdate(1);
    EXPECT_EQ(Dump(VekIView_var(views[i])), drawn[i - 1]);
  }
}

TEST_F(ChosenParts, AreToldByTheirFilters) {
  VekIDftGenToolBox_var toolbox;
  VekInstantiateComponent("VekDftGenerativeToolBoxImpl", VekIDftGenToolBox::ClassId(), toolbox.ReceiveAny());
  const VekBaseUnknown_var first = VekChoiceServices::AddFilter(assembly.root, "One",
                                                                Places({assembly.firstBolt})),
                           both = VekChoiceServices::AddFilter(
                               assembly.root, "Both", Places({assembly.firstBolt, assembly.secondBolt}));
  VekListValVekUnicodeString names;
  ASSERT_EQ(toolbox->ListFilterNames(assembly.root, names), S_OK);
  EXPECT_EQ(names.Size(), 2);
  // Asks for the specification of a filter by its name. The caller owns what comes back, so
  // unique_ptr takes it at once; the check ties the two results together: there is an object
  // exactly when the call succeeds.
  const auto specify = [&](const char* name) {
    VekAdpPLMExpandSpecification* specification = nullptr;
    const HRESULT rc = toolbox->GetFilterExpandSpecification(assembly.root, name, &specification);
    const std::unique_ptr<VekAdpPLMExpandSpecification> owned(specification);
    EXPECT_EQ(SUCCEEDED(rc), specification != nullptr);
    return rc;
  };
  for (const char* name : {"One", "Both"}) {
    EXPECT_TRUE(names.Locate(name));
    EXPECT_EQ(specify(name), S_OK);
  }
  EXPECT_EQ(specify("Neither"), E_INVALIDARG);
  // The list still holds the two filter names from above. A size of 1 shows that the call replaces
  // the contents and does not append, which would give 3.
  EXPECT_EQ(toolbox->ListGenerativeParameterFiles(names), S_OK);
  EXPECT_EQ(names.Size(), 1) << "styles take the place of filters";
  EXPECT_TRUE(names.Locate("DefaultGenerativeStyle"));

  // The answer comes as an HRESULT: success means that the instance is part of what the filter
  // chooses. The question is put with a link, so the occurrence is wrapped in one first.
  const auto isChosen = [&](const VekBaseUnknown_var& filter, const VekIPrdObject_var& instance) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(FindOccurrence(assembly.root, {instance}), link.Receive());
    return SUCCEEDED(VekDftGenPVSServices::IsPartOfPVSScope(VekIWSPPVS_var(filter), link));
  };
  EXPECT_TRUE(isChosen(first, assembly.firstBolt));
  EXPECT_FALSE(isChosen(first, assembly.secondBolt));
  EXPECT_TRUE(isChosen(both, assembly.secondBolt));

  // One number for both filters together. Its value means nothing to the test; it is only compared
  // with an earlier one.
  const auto stamp = [&] {
    int sum = 0;
    EXPECT_EQ(VekDftGenPVSServices::GetMultiPVSTimeStamp({first, both}, &sum), S_OK);
    return sum;
  };
  const int before = stamp();
  // Neither filter chooses the bracket, so its move must leave the sum alone. The second bolt is
  // chosen by "Both" only, and that is enough to change it.
  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(0, 0, 5)));
  EXPECT_EQ(stamp(), before);
  VekProductServices::SetPosition(assembly.secondBolt, VekMathTransformation(VekMathVector(0, 0, 5)));
  EXPECT_NE(stamp(), before);
}

// The first filter leads its view to another product; no other filter does.
TEST_F(ChosenParts, StandInOneProduct) {
  // A second assembly with a root of its own, so that its filters and occurrences are foreign to
  // the views of the fixture.
  const Assembly other;
  const Occurrences theirs = {FindOccurrence(other.root, {other.bracket})};
  const VekIView_var view = NewView(), refined = NewView(), expected = NewView();
  const ChangedView shown(view, assembly.root), advanced(refined, assembly.root),
      ofOther(expected, theirs[1]);
  // After the loop there are four filters: "Workspace" and "Advanced" in each of the two products.
  // The same name is refused twice in one product but accepted in another, and a filter is refused
  // if its parts do not belong to its root.
  for (const VekFilterKind kind : {VekFilterKind::kWorkspace, VekFilterKind::kAdvanced}) {
    const char* name = kind == VekFilterKind::kWorkspace ? "Workspace" : "Advanced";
    EXPECT_TRUE(VekChoiceServices::AddFilter(assembly.root, name, Places({assembly.firstBolt}), kind));
    EXPECT_FALSE(VekChoiceServices::AddFilter(assembly.root, name, Places({assembly.secondBolt}), kind))
        << "a view could not tell them apart";
    EXPECT_FALSE(VekChoiceServices::AddFilter(other.root, "Mixed", Places({assembly.firstBolt}), kind));
    EXPECT_TRUE(VekChoiceServices::AddFilter(other.root, name, theirs, kind));
  }
  const auto find = [](const VekIPrdObject_var& root, const char* name) {
    return VekChoiceServices::Find(root, name);
  };
  // The dump without a filter, to show below that the refused calls left nothing behind.
  const std::string before = Dump(view);
  // An advanced filter of another product is refused even as the first filter of the view; the
  // workspace filter of that product is accepted further down, where it is the first.
  EXPECT_EQ(Apply(shown, find(other.root, "Advanced")), E_FAIL);
  EXPECT_EQ(Apply(shown, find(assembly.root, "Workspace")), S_OK);
  EXPECT_EQ(Apply(shown, find(other.root, "Workspace")), E_FAIL) << "beside that of the own product";
  EXPECT_EQ(VekIDftGenMultiFilteredView_var(shown.Feature())->RemoveFilters(true), S_OK);
  EXPECT_EQ(Dump(view), before);
  // The filters were removed before, so this one is the first again. It is the same call that
  // failed above beside the filter of the own product, and now it leads the view to the bracket of
  // the other assembly.
  EXPECT_EQ(Apply(shown, find(other.root, "Workspace")), S_OK);
  EXPECT_EQ(Dump(view), Dump(expected));

  EXPECT_EQ(Apply(advanced, find(assembly.root, "Advanced")), S_OK);
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(theirs[1], link.Receive());
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  sources->Add(0, link);
  // The view is led to the other product by its link and not by a filter. Its own filter chooses a
  // bolt of the first assembly; if it still counted, the dump could not equal that of the other
  // bracket.
  EXPECT_EQ(VekIDftGenViewModification_var(advanced.Feature())->ReplaceLinks(sources, true), S_OK);
  EXPECT_EQ(Dump(refined), Dump(expected)) << "the filter stays behind with its product";
}

// The filter is changed after its first use and nobody calls Refresh. Applying it must be enough
// to fetch the present choice.
TEST_F(ChosenParts, AreThoseOfNowWhenAFilterIsApplied) {
  const VekIView_var expected = NewView();
  const ChangedView ofSecond(expected, FindOccurrence(assembly.root, {assembly.secondBolt}));
  for (const VekFilterKind kind : {VekFilterKind::kWorkspace, VekFilterKind::kAdvanced}) {
    SCOPED_TRACE(static_cast<int>(kind));
    const VekIView_var earlier = NewView(), later = NewView();
    const VekBaseUnknown_var filter =
        VekChoiceServices::AddFilter(assembly.root, kind == VekFilterKind::kWorkspace ? "Filter" : "Refined",
                                     Places({assembly.firstBolt}), kind);
    const ChangedView shown(earlier, assembly.root), second(later, assembly.root);
    EXPECT_EQ(Apply(shown, filter), S_OK);
    shown.Update();
    VekChoiceServices::SetChoice(filter, Places({assembly.secondBolt}));
    // The first view gets the filter for the first time, the second had it with the old choice.
    // Both have to end with the second bolt.
    for (const ChangedView* view : {&second, &shown}) {
      EXPECT_EQ(VekIDftGenFilteredView_var(view->Feature())->ApplyComponentFilters(filter, true), S_OK);
      view->Update();
    }
    EXPECT_EQ(Dump(later), Dump(expected));
    EXPECT_EQ(Dump(earlier), Dump(expected)) << "it had the filter already";
  }
}

TEST_F(ChosenParts, GoBackWithTheirFilter) {
  for (const VekFilterKind kind : {VekFilterKind::kWorkspace, VekFilterKind::kAdvanced}) {
    SCOPED_TRACE(static_cast<int>(kind));
    const VekIView_var view = NewView();
    const ChangedView shown(view, assembly.root);
    const VekBaseUnknown_var filter =
        VekChoiceServices::AddFilter(assembly.root, kind == VekFilterKind::kWorkspace ? "Filter" : "Refined",
                                     Places({assembly.firstBolt}), kind);
    Apply(shown, filter);
    shown.Update();
    const std::string before = Dump(view);
    // The new choice, the reload and the update are put in one step, so that a single Undo takes
    // back the filter together with the drawing.
    VekUndoManager::Begin("To the second bolt");
    VekChoiceServices::SetChoice(filter, Places({assembly.secondBolt}));
    // The two kinds are reloaded in different ways: a workspace filter as in the other tests, an
    // advanced one straight from its specification.
    if (kind == VekFilterKind::kWorkspace)
      Refresh(filter, view);
    else
      VekDftGenPVSServices::ReloadPVSSpec(filter);
    shown.Update();
    VekUndoManager::Commit();
    EXPECT_NE(Dump(view), before);
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    // Checked before the update: undoing must bring back a view that matches its filter and not
    // one that has yet to be redrawn.
    EXPECT_EQ(shown.Status(), kUpToDate);
    shown.Update();
    EXPECT_EQ(Dump(view), before);

    // Moves a part up by 5 from where it stands. The loop runs twice on the same assembly, so the
    // bolts end 5 and then 10 higher; a fixed position would change nothing in the second round,
    // and the status would stay as it was.
    const auto lift = [](const VekIPrdObject_var& part) {
      VekMathTransformation position;
      VekIMovable_var(part)->GetPosition(position);
      VekProductServices::SetPosition(part, VekMathTransformation(VekMathVector(0, 0, 5)) * position);
    };
    // After Undo the view must depend on the parts of the old choice again: the second bolt no
    // longer matters, the first does.
    lift(assembly.secondBolt);
    EXPECT_EQ(shown.Status(), kUpToDate);
    lift(assembly.firstBolt);
    EXPECT_EQ(shown.Status(), kOutOfDate);
  }
}

// The filter chooses the group and not the bolts in it. What is added below the group later
// belongs to the choice without any change to the filter.
TEST_F(ChosenParts, BecomeMoreWhereTheirGroupGrows) {
  const VekIPrdObject_var group = VekProductServices::CreateProduct(assembly.document, "Group"),
                          placed = VekProductServices::AddInstance(assembly.root, group, {});
  VekIPrdObject_var bolt;
  // firstBolt is an instance. Its reference is needed to place the same bolt again in another
  // product.
  assembly.firstBolt->GetReference(VekIPrdObject::ClassId(), bolt.ReceiveAny());
  VekProductServices::AddInstance(group, bolt, {});
  const ChangedView shown(NewView(), assembly.root);
  Apply(shown, VekChoiceServices::AddFilter(assembly.root, "Group", Places({placed})));
  const int ofOne = shown.Feature()->GetDrawItemList().Size();
  // Placed 100 away from the first one. The count can only double, to 2 * ofOne, if each bolt is
  // drawn in full beside the other.
  VekProductServices::AddInstance(group, bolt, VekMathTransformation(VekMathVector(100, 0, 0)));
  EXPECT_EQ(shown.Status(), kOutOfDate);
  shown.Update();
  EXPECT_EQ(shown.Feature()->GetDrawItemList().Size(), 2 * ofOne);
  EXPECT_EQ(shown.Status(), kUpToDate);
}

TEST_F(ChosenParts, StayWhenAFilterInTheirPlaceFails) {
  // The variable holds for the whole process, so it is taken away again further down, before other
  // tests run.
  setenv("DISABLE_COPY_FILTERS", "1", 1);
  const VekIView_var view = NewView();
  const ChangedView shown(view, assembly.root);
  EXPECT_EQ(Apply(shown, VekChoiceServices::AddFilter(assembly.root, "Works", Places({assembly.firstBolt}))),
            S_OK);
  shown.Update();
  const std::string before = Dump(view);
  // With the variable set, the filter is refused under its own name, without the _3dm that
  // ChangeWithTheirFilter needs.
  RefusedFilter::name = "Fails";
  EXPECT_EQ(Apply(shown, VekChoiceServices::AddFilter(assembly.root, "Fails", Places({assembly.bracket}))),
            E_FAIL);
  unsetenv("DISABLE_COPY_FILTERS");
  // The refused filter must leave no trace: even a later update draws what the first filter chose.
  shown.Update();
  EXPECT_EQ(Dump(view), before);
}

// Copies for drawings are found by their names, which the user may have taken for filters of his own.
TEST_F(ChosenParts, AreThoseOfTheFilterWhateverOthersAreCalled) {
  // The two expected views are kept only through their features; the comparisons below get back to
  // the view with GetFather().
  const ChangedView ofBolt(NewView(), FindOccurrence(assembly.root, {assembly.firstBolt})),
      ofBracket(NewView(), FindOccurrence(assembly.root, {assembly.bracket}));
  const auto show = [&](const VekBaseUnknown_var& filter) {
    const VekIView_var view = NewView();
    EXPECT_EQ(Apply(ChangedView(view, assembly.root), filter), S_OK);
    return view;
  };
  const auto add = [&](const char* name, const VekIPrdObject_var& instance) {
    return VekChoiceServices::AddFilter(assembly.root, name, Places({instance}));
  };
  // The second filter bears the very name that the copy of the first would get. Each view must
  // still show the part of its own filter: the bolt for "Bolt", the bracket for "Bolt_3dm".
  const VekBaseUnknown_var bolt = add("Bolt", assembly.firstBolt),
                           bracket = add("Bolt_3dm", assembly.bracket);
  const VekIView_var first = show(bolt), second = show(bracket);
  // The first round compares the views as applying the filters left them, the second after both
  // filters have been refreshed, one after the other.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Dump(first), Dump(VekISpecObject_var(ofBolt.Feature())->GetFather()));
    EXPECT_EQ(Dump(second), Dump(VekISpecObject_var(ofBracket.Feature())->GetFather()));
    Refresh(bolt, first);
    Refresh(bracket, second);
  }
  // Takes both names under which a copy of "Pin" could be made. Applying "Pin" must then fail and
  // leave the view without a filter, rather than use a filter of the user as the copy.
  add("Pin_3dm", assembly.bracket);
  add("Pin_Drafting", assembly.bracket);
  const ChangedView none(NewView(), assembly.root);
  EXPECT_EQ(Apply(none, add("Pin", assembly.firstBolt)), E_FAIL) << "there is no name for its copy";
  EXPECT_EQ(CountFilters(none), 0u);
}

TEST_F(ChosenParts, AreUpdatedWithTheFilterThatTheyHaveAlready) {
  const ChangedView shown(NewView(), assembly.root);
  const VekBaseUnknown_var filter =
      VekChoiceServices::AddFilter(assembly.root, "Bolt", Places({assembly.firstBolt}));
  // Uses the interface for a single filter, which is called three times with the same one: for the
  // first time, after a part has moved, and with nothing to do.
  const auto applySame = [&] {
    return VekIDftGenFilteredView_var(shown.Feature())->ApplyComponentFilters(filter, true);
  };
  ASSERT_EQ(applySame(), S_OK);
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(0, 0, 5)));
  EXPECT_EQ(shown.Status(), kOutOfDate);
  // Applying the filter again does the update itself: the status is checked right after it, with
  // no call to Update() between. S_OK tells that there was work, S_FALSE below that there was
  // none.
  EXPECT_EQ(applySame(), S_OK);
  EXPECT_EQ(shown.Status(), kUpToDate);
  EXPECT_EQ(applySame(), S_FALSE);
}

TEST_F(ChosenParts, StandNotBesideFilters) {
  const VekIView_var view = NewView();
  const ChangedView shown(view, assembly.root);
  const std::string before = Dump(view);
  // Holds a link to a filter and a link to an occurrence, two kinds of source that one view cannot
  // have together.
  const VekHandle<VekIUnknownListImpl> mixed = new VekIUnknownListImpl;
  for (const VekBaseUnknown_var& source :
       {VekChoiceServices::AddFilter(assembly.root, "Bolt", Places({assembly.firstBolt})),
        FindOccurrence(assembly.root, {assembly.bracket})}) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(source, link.Receive());
    mixed->Add(~0u, link);
  }
  // The list is refused as a whole. The view takes neither of the two sources and stays up to date
  // with its old drawing.
  EXPECT_EQ(VekIDftGenViewModification_var(shown.Feature())->ReplaceLinks(mixed, true), E_FAIL);
  EXPECT_EQ(shown.Status(), kUpToDate);
  EXPECT_EQ(Dump(view), before);
}

TEST_F(ChosenParts, StandAndLookAsASceneSays) {
  const VekIView_var view = NewView(), expected = NewView();
  const VekBaseUnknown_var scene = VekChoiceServices::AddScene(assembly.root, "Exploded");
  const ChangedView shown(view, scene), whole(expected, assembly.root);
  EXPECT_EQ(Dump(view), Dump(expected)) << "a new scene changes nothing";

  // Changes one instance in the scene only and takes the view through the full round: out of date
  // after the change, up to date after the update. The view is therefore drawn anew when the
  // helper returns.
  const auto change = [&](const VekIPrdObject_var& instance, const VekSceneChange& how) {
    EXPECT_EQ(VekChoiceServices::SetInScene(scene, FindOccurrence(assembly.root, {instance}), how), S_OK);
    EXPECT_EQ(shown.Status(), kOutOfDate);
    shown.Update();
    EXPECT_EQ(shown.Status(), kUpToDate);
  };
  VekSceneChange hidden, moved;
  hidden.looks.SetShowAttr(VekHidden);
  VekMathTransformation position;
  VekIMovable_var(assembly.firstBolt)->GetPosition(position);
  // The shift is put before the present position, so the bolt moves 60 along z from where it
  // stands and keeps its orientation.
  const VekMathTransformation pulledOut = VekMathTransformation(VekMathVector(0, 0, 60)) * position;
  moved.position = pulledOut;
  change(assembly.secondBolt, hidden);
  change(assembly.firstBolt, moved);

  // Now the product itself gets what the scene only pretended: the hidden bolt is removed and the
  // other one moved. Only the expected view is updated, since the view of the scene was drawn
  // before these changes.
  VekProductServices::Remove(assembly.secondBolt);
  VekProductServices::SetPosition(assembly.firstBolt, pulledOut);
  whole.Update();
  EXPECT_EQ(Dump(view), Dump(expected)) << "as if the product had been changed";
  // A change that sets neither looks nor position counts as a change too: the helper expects the
  // view to go out of date again.
  change(assembly.firstBolt, {});
}

// ---- To another instance ----

namespace {

// ReplaceLinks takes a list of links, not an occurrence, so the single occurrence is wrapped in a
// link and the link in a list.
VekHandle<VekIUnknownListImpl> SourceAt(const VekBaseUnknown_var& occurrence) {
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(occurrence, link.Receive());
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  sources->Add(0, link);
  return sources;
}
// Leads the view to another occurrence in place of what it shows, and hands on the result so that
// the caller can check it.
HRESULT Lead(const ChangedView& view, const VekBaseUnknown_var& occurrence) {
  return VekIDftGenViewModification_var(view.Feature())->ReplaceLinks(SourceAt(occurrence), true);
}
VekBaseUnknown_var ShownBy(const ChangedView& view) {
  VekIDftGenViewLinks_var links;
  VekIDftGenViewLinks::Links found;
  view.Feature()->GetViewLinks(links.Receive());
  links->GetPositiveLinks(found);
  // Anything but exactly one link gives null. A view that kept its old link beside the new one
  // would have two, and so fails the comparison with an occurrence.
  return found.Size() == 1 ? found[1]->GetLinkedObject(0) : VekBaseUnknown_var();
}

}  // namespace

TEST_F(ChosenParts, KeepTheirChangesInAnotherInstance) {
  const VekBaseUnknown_var first = FindOccurrence(assembly.root, {assembly.firstBolt}),
                           second = FindOccurrence(assembly.root, {assembly.secondBolt});
  // Both views show the same bolt, so that a change that reaches too far would show in the second
  // one.
  const ChangedView view(NewView(), first), other(NewView(), first);
  // One line is colored by hand. Red() finds it again, which tells whether changes by the user
  // survive the switch.
  ChangedView::Color(view.Feature()->GetDrawItemList()[1], 255, 0, 0);
  ASSERT_EQ(view.Red().Size(), 1);

  VekUndoManager::Begin("To the second bolt");
  EXPECT_EQ(Lead(view, second), S_OK);
  VekUndoManager::Commit();
  EXPECT_EQ(ShownBy(view), second);
  // Checked here and again after the update: the color has to survive both the exchange of the
  // link and the redrawing of the lines.
  EXPECT_EQ(view.Red().Size(), 1);
  EXPECT_EQ(ShownBy(other), first) << "other views stay";
  view.Update();
  EXPECT_EQ(view.Red().Size(), 1);
  EXPECT_EQ(view.Status(), kUpToDate);

  // A product without any instance in it, so there is no place in it for the bolt. The call must
  // fail and leave the view with the link that it had.
  const VekBaseUnknown_var nowhere = VekProductServices::CreateProduct(assembly.document, "Elsewhere");
  EXPECT_TRUE(FAILED(VekDftGenViewLinksToolBox::RerouteExistingLinkToAnotherOneAssociatedBundledView(
      VekIDftGenView_var(view.Feature()), VekIPrdObject_var(second), VekIPrdObject_var(nowhere))));
  EXPECT_EQ(ShownBy(view), second);
}

TEST_F(ChosenParts, GoBackWithUndo) {
  const VekBaseUnknown_var first = FindOccurrence(assembly.root, {assembly.firstBolt}),
                           second = FindOccurrence(assembly.root, {assembly.secondBolt});
  const ChangedView view(NewView(), first);
  ChangedView::Color(view.Feature()->GetDrawItemList()[1], 255, 0, 0);
  VekUndoManager::Begin("To the second bolt");
  Lead(view, second);
  VekUndoManager::Commit();
  // Takes back the link and must keep the color, which was set before the step began. The update
  // afterwards shows that the color is still tied to a line of the first bolt.
  EXPECT_EQ(VekUndoManager::Undo(), S_OK);
  EXPECT_EQ(ShownBy(view), first);
  EXPECT_EQ(view.Red().Size(), 1);
  view.Update();
  EXPECT_EQ(view.Red().Size(), 1);
}

// The product is placed in a larger one, and taken out again: all views that show something of it follow.
TEST_F(ChosenParts, FollowTheirProductIntoALargerOne) {
  const VekBaseUnknown_var bolt = FindOccurrence(assembly.root, {assembly.firstBolt});
  const ChangedView view(NewView(), bolt), whole(NewView(), assembly.root);
  ChangedView::Color(view.Feature()->GetDrawItemList()[1], 255, 0, 0);
  // The assembly that the views show becomes an instance in the plant, so their paths can start
  // one level higher.
  const VekIPrdObject_var plant = VekProductServices::CreateProduct(assembly.document, "Plant"),
                          inPlant = VekProductServices::AddInstance(plant, assembly.root, {});
  // Only this view is passed to the calls below, yet the view of the whole product is expected to
  // follow as well.
  const VekIDftGenView_var led = view.Feature();
  // Run after each of the two moves. The color is checked before and after the updates, since it
  // could be lost in either step.
  const auto expectRed = [&] {
    EXPECT_EQ(view.Red().Size(), 1);
    for (const ChangedView* one : {&view, &whole}) {
      one->Update();
      EXPECT_EQ(one->Status(), kUpToDate);
    }
    EXPECT_EQ(view.Red().Size(), 1);
  };
  // Puts the instance in front of the paths: the bolt, until now {firstBolt} below assembly.root,
  // becomes {inPlant, firstBolt} below plant. For the view of the whole product, the root becomes
  // inPlant.
  EXPECT_EQ(VekDftGenViewLinksToolBox::RerouteToSameInstanceAssociatedBundledView(led, plant, inPlant, true),
            S_OK);
  EXPECT_EQ(ShownBy(view), FindOccurrence(plant, {inPlant, assembly.firstBolt}));
  EXPECT_EQ(ShownBy(whole), VekBaseUnknown_var(inPlant));
  expectRed();
  // The way back: the first step of the path is cut off, and the paths start at assembly.root
  // again.
  EXPECT_EQ(VekDftGenViewLinksToolBox::RabottageAssociatedBundledView(led, assembly.root), S_OK);
  EXPECT_EQ(ShownBy(view), bolt);
  EXPECT_EQ(ShownBy(whole), VekBaseUnknown_var(assembly.root));
  expectRed();
}

TEST_F(ChosenParts, StayWhenOthersFollowTheirProductIntoALargerOne) {
  const VekIView_var workspace = NewView(), advanced = NewView();
  const ChangedView whole(NewView(), assembly.root), filtered(workspace, assembly.root),
      refined(advanced, assembly.root);
  Apply(filtered, VekChoiceServices::AddFilter(assembly.root, "Filter", Places({assembly.firstBolt})));
  Apply(refined, VekChoiceServices::AddFilter(assembly.root, "Refined", Places({assembly.firstBolt}),
                                              VekFilterKind::kAdvanced));
  refined.Update();
  // One dump serves for both filtered views, since both filters choose the first bolt.
  const std::string before = Dump(workspace);
  const VekIPrdObject_var plant = VekProductServices::CreateProduct(assembly.document, "Plant"),
                          inPlant = VekProductServices::AddInstance(plant, assembly.root, {});
  EXPECT_EQ(VekDftGenViewLinksToolBox::RerouteToSameInstanceAssociatedBundledView(
                VekIDftGenView_var(whole.Feature()), plant, inPlant, true),
            S_OK);
  EXPECT_EQ(ShownBy(whole), VekBaseUnknown_var(inPlant));
  // The filtered views show the same product as the one that moved, but must keep their sources.
  // They stay up to date, and an update draws what it drew before.
  for (const ChangedView* view : {&filtered, &refined}) {
    EXPECT_EQ(view->Status(), kUpToDate);
    view->Update();
    EXPECT_EQ(Dump(VekISpecObject_var(view->Feature())->GetFather()), before);
  }
}

// Each engine holds the same pump, and stands in a machine of its own.
TEST(ChosenPartsTest, GoOverToAnotherRoot) {
  const SavedFiles files("AnotherRoot");
  {
    const Bracket pump;
    const VekDocument_var products = VekProductServices::CreateDocument();
    const auto make = [&](const char* name) { return VekProductServices::CreateProduct(products, name); };
    const VekIPrdObject_var part = make("Pump"), car = make("Car"), boat = make("Boat"),
                            carEngine = make("Engine"), boatEngine = make("Diesel");
    VekProductServices::AddRepresentation(part, pump.document);
    const auto place = [](const VekIPrdObject_var& father, const VekIPrdObject_var& one, double z) {
      return VekProductServices::AddInstance(father, one, VekMathTransformation(VekMathVector(0, 0, z)));
    };
    // The pump stands at 10 in one engine and at 30 in the other. The two paths, car to pump and
    // boat to pump, share no instance, only the product at their end.
    const VekIPrdObject_var inCar = place(car, carEngine, 0), inBoat = place(boat, boatEngine, 0),
                            ofCar = place(carEngine, part, 10), ofBoat = place(boatEngine, part, 30);
    const DrawingFixture drawing;
    const ChangedView view(drawing.AddView(0, 0, "Pump", ChangedView::Plane()),
                           FindOccurrence(car, {inCar, ofCar})),
        other(drawing.AddView(0, 0, "Car", ChangedView::Plane()), car);
    ChangedView::Color(view.Feature()->GetDrawItemList()[1], 255, 0, 0);
    EXPECT_EQ(Lead(view, FindOccurrence(boat, {inBoat, ofBoat})), S_OK);
    EXPECT_EQ(ShownBy(view), FindOccurrence(boat, {inBoat, ofBoat}));
    EXPECT_EQ(ShownBy(other), car);
    EXPECT_EQ(view.Red().Size(), 1);
    pump.document->Save(files("Pump"));
    products->Save(files("Products"));
    drawing.document->Save(files("Drawing"));
  }
  // The products, the drawing and the views of the block are gone by now, so the link and the
  // color must come from the saved files.
  const VekDocument_var opened = VekDocument::Open(files("Drawing"));
  const ChangedView view(FindView(opened));
  EXPECT_EQ(view.Red().Size(), 1);
  EXPECT_EQ(view.Status(), kUpToDate);
  view.Update();
  EXPECT_EQ(view.Red().Size(), 1);
}

// ---- What lines stand for ----

TEST_F(ChosenParts, AreFoundBehindCenterLines) {
  const VekIView_var view = drawing.AddView(0, 0, "Top");
  const VekIGenerSpec_var parameters = view;
  // Both modes are switched on before the ChangedView is made for the product, so that center
  // lines and threads are there when the view is drawn.
  for (const char* kind : {VekIDrwCenterLine::ClassName(), VekIDrwThread::ClassName()})
    parameters->SetExtractionMode(kind, true);
  const ChangedView shown(view, assembly.root);
  VekIDftGenerativeToolBox_var toolbox;
  VekInstantiateComponent("VekDftGenerativeToolBoxImpl", VekIDftGenerativeToolBox::ClassId(),
                          toolbox.ReceiveAny());
  Occurrences lines;
  VekIDftView_var(view)->ListElements(VekIDrwCenterLine::ClassId(), lines);
  // Without lines the loop below would check nothing and the test would still pass.
  ASSERT_GT(lines.Size(), 0);
  for (const VekBaseUnknown_var& line : lines) {
    VekIUnknownList_var paths;
    unsigned count = 0;
    ASSERT_EQ(toolbox->GetLinkedElementPaths(line, paths.Receive()), S_OK);
    paths->Count(&count);
    // The list holds threads too, since they are also center lines. A thread is expected to name
    // three elements, a plain center line two.
    EXPECT_EQ(count, VekIDrwThread_var(line) ? 3u : 2u);
  }
  // A view is not a line that stands for something. The call must refuse it and leave the result
  // null.
  VekIUnknownList_var none;
  EXPECT_EQ(toolbox->GetLinkedElementPaths(view, none.Receive()), E_INVALIDARG);
  EXPECT_FALSE(none);
}
