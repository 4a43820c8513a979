// What becomes of symbols and lines that 3D sources publish, while the model, the view and its cuts change.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <list>
#include <set>

#include "platform/annotation/texts.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/sketch/sketches.h"
#include "tests/dressup/shown_part.h"
#include "tests/dressup/symbol_source.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"
#include "tests/support/saved_files.h"

// One of each kind at the boss, which a part shows to the view from the front.
static HRESULT PublishAll(const SymbolSource::Request& request, const VekISpecObject_var& feature,
                          VekISketch* symbolSketch, int kind) {
  using Factory = VekIDftGenSRFactory;
  // Applies the placement of the requesting instance, so that two copies of one part publish at
  // different places from the same numbers.
  auto at = [&](double x, double y, double z) { return request.placement * VekMathPoint(x, y, z); };
  // The view from the front shows X and Z, so Y is dropped after the placement. With a copy moved
  // by 150 in X, seenAt(10, 50) gives (160, 50).
  auto seenAt = [&](double x, double z) { return VekMathPoint2D(at(x, 0, z).GetX(), at(x, 0, z).GetZ()); };

  const auto axis = request.Make<VekIDftGenAxisLineWithProvSR>(&Factory::CreateAxisLineWithProvSR);
  // Axis and circle stay in the part's own coordinates, while the four kinds below get placed
  // points. Mixing these up goes unnoticed with the first copy and shows only on a moved one.
  const VekMathLine line({30, 30, -5}, VekMathVector(0, 0, 20));
  axis->SetAxis(&line, nullptr, nullptr);
  axis->SetElement(feature);
  axis->SetColor(0, 0, 255);
  request.Publish(axis, feature, kind);
  const auto center = request.Make<VekIDftGenSRCenterLine>(&Factory::CreateCenterLineSR);
  // The circle is spanned by X and Z, so it faces the view from the front. Spanned by X and Y it
  // would be seen from its edge and leave no center line there.
  const VekMathCircle circle({50, 0, 40}, {1, 0, 0}, {0, 0, 1}, 6);
  center->SetCircle(&circle);
  center->SetElement(feature);
  request.Publish(center, feature, kind);

  const auto curve = request.Make<VekIDftGenSR2DGeometry>(&Factory::Create2DGeometrySR);
  // A plain 2D curve has no place in 3D, so its points have to be projected here before they are
  // handed over.
  curve->SetPoints({seenAt(10, 50), seenAt(20, 55), seenAt(30, 50)});
  request.Publish(curve, feature, kind, "curve");
  const auto area = request.Make<VekIDftGenSRAreaFill>(&Factory::CreateAreaFillSR);
  area->SetHatchingPattern(0, 45, 2, 1, 1, 0);
  area->SetContour({seenAt(40, 45), seenAt(50, 45), seenAt(50, 55)});
  request.Publish(area, feature, kind, "area");
  const auto text = request.Make<VekIDftGenSRGeoReplText>(&Factory::CreateGeoReplTextSR);
  text->SetText("Ground");
  text->SetAnchor3D(at(60, 0, 60));
  request.Publish(text, feature, kind, "text");
  const auto symbol = request.Make<VekIDftGenSRSymbol>(&Factory::CreateSymbolSR);
  symbol->SetSymbolSketch(symbolSketch);
  symbol->SetSymbolPosition(at(20, 0, 10));
  // The answer of this last publication stands for the whole; those of the five before it are
  // dropped.
  return request.Publish(symbol, feature, kind, "symbol");
}
// Has to match the number of Publish calls in PublishAll. The tests multiply it by the number of
// instances shown, for example 2 * 6 = 12 for a part that stands twice.
static constexpr int kPublishedKinds = 6;

// All that sources published, also what the view has forgotten of.
static std::vector<VekISpecObject_var> ListPublished(const VekIView_var& view) {
  // Found by elimination: what remains after the elements owned by "GenDrw" are left out counts as
  // published. The order is that of the view's list, which lets tests compare two results element
  // by element.
  std::vector<VekISpecObject_var> published;
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekBaseUnknown::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements) {
    VekUnicodeString owner;
    VekIOwner_var(element)->GetOwnerName(&owner);
    if (owner != "GenDrw") published.push_back(element);
  }
  return published;
}
// Counts what the manager has on record, apart from what stands in the view. Tests compare it with
// ListPublished to notice records without an element and elements without a record.
static int CountRemembered(const VekIView_var& view) {
  VekIDftGenSRMgr_var manager;
  VekIUnknownList_var all;
  // Stays 0 if the manager can't list its elements, so a failure looks like an empty record.
  unsigned count = 0;
  GenerationOf(view)->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
  if (SUCCEEDED(manager->GetAllSRMappingElements(all.Receive()))) all->Count(&count);
  return static_cast<int>(count);
}

// Runs through the three kinds with a part that stands twice, and checks that updates neither add
// nor lose symbols and that those of a removed instance go with it.
TEST(Published, EachCopyOfAPartHasItsOwnThroughUpdates) {
  for (const int kind :
       {VekDftGenSRType::kTemporary, VekDftGenSRType::kSavable, VekDftGenSRType::kPermanent}) {
    SCOPED_TRACE(kind);
    const Bracket bracket;
    const PartTwice products(bracket, {150, 0, 0});
    const DrawingFixture library;
    const VekISketch_var sketch = NewRectangle(library.document, 0, 0, 4, 3);
    // The source has to exist before the view is first generated, and it outlives the view because
    // locals are destroyed in reverse order.
    const SymbolSource::Of source(products.part, [&](const SymbolSource::Request& request) {
      return PublishAll(request, bracket.boss, sketch, kind);
    });
    const ShownPart shown(products.root, FromTheFront());
    const auto first = ListPublished(shown.view);
    ASSERT_EQ(first.size(), 2u * kPublishedKinds);
    // A symbol added or lost per update would add up over ten of them and break the count of 12.
    for (int i = 0; i < 10; ++i) shown.Update();
    const auto last = ListPublished(shown.view);
    EXPECT_EQ(last.size(), first.size());
    // Compares the elements themselves and not their looks: savable and permanent ones must be the
    // same objects as before, temporary ones must have been replaced.
    EXPECT_EQ(last == first, kind != VekDftGenSRType::kTemporary) << "what is kept is not drawn anew";
    EXPECT_EQ(CountRemembered(shown.view), 2 * kPublishedKinds);

    // Takes one of the two instances away, which must halve both counts from 12 to 6. The source
    // stays on the part and goes on publishing for the other.
    VekProductServices::Remove(products.first);
    shown.Update();
    EXPECT_EQ(ListPublished(shown.view).size(), std::size_t(kPublishedKinds));
    EXPECT_EQ(CountRemembered(shown.view), kPublishedKinds);
  }
}

// Line in the coordinates of the source's owner, as the placement is not applied here. The element
// is both what the axis refers to and what it is published for. The answer of Publish is not
// passed on.
static void PublishAxis(const SymbolSource::Request& request, const VekMathLine& line,
                        const VekISpecObject_var& element, int kind = VekDftGenSRType::kPermanent,
                        const std::string& name = "", const VekListValVekUnicodeString& events = {}) {
  const auto axis =
      request.Make<VekIDftGenAxisLineWithProvSR>(&VekIDftGenSRFactory::CreateAxisLineWithProvSR);
  axis->SetAxis(&line, nullptr, nullptr);
  axis->SetElement(element);
  request.Publish(axis, element, kind, name.c_str(), events);
}

// Counterpart of PublishAxis with the same defaults: permanent, without a name and without events.
static void PublishCenter(const SymbolSource::Request& request, const VekMathCircle& circle,
                          const VekISpecObject_var& element, int kind = VekDftGenSRType::kPermanent,
                          const std::string& name = "", const VekListValVekUnicodeString& events = {}) {
  const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
  center->SetCircle(&circle);
  center->SetElement(element);
  request.Publish(center, element, kind, name.c_str(), events);
}

// Published centers replace the view's own at the same place. The one at 10,10 is published with
// radius 3 where the view itself draws 3.3, so the dump tells which of the two stands there.
TEST(Published, LinesTakeThePlaceOfThoseOfTheView) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  // Captured by reference, so that erasing a hole below changes what the source publishes at the
  // next update.
  std::vector<VekMathPoint> holes = {{10, 10, 10}, {72, 30, 25}};
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (const VekMathPoint& hole : holes) {
      PublishCenter(request, VekMathCircle(hole, {1, 0, 0}, {0, 1, 0}, 3), bracket.boss);
      PublishAxis(request, VekMathLine(hole, VekMathVector(0, 0, -30)), bracket.boss);
    }
    return S_OK;
  });
  const ShownPart shown(product.root, FromAbove());
  // The center at 72,30 has radius 3 whether it was published or drawn by the view, so the dump
  // can't tell them apart and the remembered count has to.
  const std::string others =
      "center 10,50 3.3\ncenter 72,30 3\ncenter 90,10 3.3\ncenter 90,50 3.3\nthread 72,30 5\n";
  const auto first = ListPublished(shown.view);
  // Taken after the first generation, so the three updates below must leave it as it is.
  const int stamp = first[0]->GetUpdateStamp();
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(shown.Dump(), "center 10,10 3\n" + others);
    EXPECT_EQ(ListPublished(shown.view), first);
    // Two holes make four publications, but the two axes run along the view direction and leave
    // nothing, which leaves the two centers.
    EXPECT_EQ(CountRemembered(shown.view), 2);
    shown.Update();
  }
  EXPECT_EQ(first[0]->GetUpdateStamp(), stamp) << "whoever listens is told of real changes only";
  // Leaves the hole at 72,30. The view has to be updated before its record of the other one can
  // go.
  holes.erase(holes.begin());
  shown.Update();
  EXPECT_EQ(CountRemembered(shown.view), 1) << "the other one is gone with its line";

  // From the front the two change roles: the circle is seen from its edge and leaves nothing,
  // while the axis from Z 25 down by 30 appears as 72,-5 to 72,25.
  shown.view->GetGenerSpec()->SetProjectionPlane(FromTheFront());
  shown.Update();
  EXPECT_EQ(shown.Dump(), "axis 72,-5 72,25\n");
  // Back from above, 10,10 has radius 3.3, which is the view's own center now that none is
  // published there.
  shown.view->GetGenerSpec()->SetProjectionPlane(FromAbove());
  shown.Update();
  EXPECT_EQ(shown.Dump(), "center 10,10 3.3\n" + others) << "an axis seen from its end is a point";
  EXPECT_EQ(CountRemembered(shown.view), 1);
}

TEST(Published, AxesGoWithWhatASectionTookAway) {
  const Bracket bracket;
  const PartTwice product(bracket);
  // Leaves a single instance, so that the counts below are those of one set of axes.
  VekProductServices::Remove(product.second);
  // Before the cut, behind it, in it, and from before it to behind it.
  const VekMathLine axes[] = {{{10, 10, 12}, VekMathVector(0, 0, -14)},
                              {{10, 50, 12}, VekMathVector(0, 0, -14)},
                              {{72, 30, 27}, VekMathVector(0, 0, -14)},
                              {{40, 5, 5}, VekMathVector(20, 50, 0)}};
  // The axes are published unchanged at each update; what is missing afterwards was left out by
  // the view and not by the source.
  const SymbolSource::Of source(product.part, [&](const SymbolSource::Request& request) {
    for (const VekMathLine& line : axes) PublishAxis(request, line, bracket.boss);
    return S_OK;
  });
  const ShownPart shown(product.root, FromTheFront());
  EXPECT_EQ(ListPublished(shown.view).size(), 4u);

  // The sketch lies in the plane of X and Y, and its line runs at Y 30 from X -10 to 110, beyond
  // both ends of the plate.
  const double start[] = {-10, 30}, end[] = {110, 30}, origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0};
  const VekISketch_var cut =
      VekISketchFactory_var(shown.drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(cut)->CreateLine(start, end);
  // Looks along +Y, so what lies below Y 30 is cut away. That takes the axis at Y 10 and keeps
  // those at Y 50 and Y 30, as well as the one from Y 5 to 55: three of four.
  shown.view->GetGenerSpec()->CreateSection(cut, 0, 0, {0, 1, 0}, shown.drawing.AddView(100, 200, "Top"), 0,
                                            nullptr, nullptr);
  for (const bool isRaster : {false, true}) {
    shown.view->GetGenerSpec()->SetGenerationMode(isRaster ? VekDrwApproximateMode : VekDrwExactMode);
    // Ends with false again, to show that the axis goes once more after it returned, and to leave
    // the attribute unset for the next mode.
    for (const bool isWhole : {false, true, false}) {
      SCOPED_TRACE(testing::Message() << isRaster << isWhole);
      // A part that sections leave uncut loses nothing, so the axis before the cut returns and
      // there are four.
      VekProductServices::SetAttribute(product.part, "E_DrwUncutInSections", isWhole);
      shown.Update();
      EXPECT_EQ(ListPublished(shown.view).size(), isWhole ? 4u : 3u);
    }
  }
}

// A source on a product knows no more than that, and edges know the representation below it.
TEST(Published, SourcesOnAProductReachWhatItsPartsShow) {
  const Bracket bracket;
  const PartTwice products(bracket, {150, 0, 0});
  VekEdge_var edge;  // along the front of the plate
  // Gathers the answer of each publication, because the source itself reports success whatever
  // they were.
  std::vector<HRESULT> answers;
  // Lives outside the source, so that the address given to the thread stays valid after the source
  // has returned.
  VekListPtr<VekDftGenDrsupTags> nothingToReuse;
  const auto publishAll = [&](const SymbolSource::Request& request) {
    // While no edge is chosen, the source succeeds without publishing. The first generation is
    // needed to find the edge in the view.
    if (!edge) return S_OK;
    const auto publish = [&](const VekIDftGenSymbolicRep_var& symbol) {
      answers.push_back(request.Publish(symbol, bracket.boss, VekDftGenSRType::kTemporary));
    };
    const auto text = request.Make<VekIDftGenSRGeoReplText>(&VekIDftGenSRFactory::CreateGeoReplTextSR);
    text->SetText("Front");
    // No anchor is set, so the place of the text has to come from the edge. That is what the
    // expected places check.
    text->SetReplacedGeometry(edge);
    publish(text);
    const auto dress = request.Make<VekIDftGenSRDress>(&VekIDftGenSRFactory::CreateDressSR);
    auto curve = std::make_unique<VekDftGen3DCurveWithProvenance>();
    curve->SetProvenance({edge});
    curve->SetColor(255, 0, 0);
    // The dress takes the curve over here; the local pointer is empty afterwards.
    dress->AddCurve(curve.release());
    publish(dress);
    const auto top = request.Make<VekIDftGenSRThreadTopFromTR>(&VekIDftGenSRFactory::CreateThreadTopFromTRSR);
    top->SetOriginObject(bracket.tappedHole);
    top->SetDressUpTags(&nothingToReuse);
    publish(top);
    return S_OK;
  };
  // The expected places follow from who owns the source. On the part, the middle of the edge is at
  // 50, and at 50 + 150 = 200 for the second copy. On the assembly, one text stands for both, in
  // the middle between them: (50 + 200) / 2 = 125.
  const struct {
    const char* name;
    VekIPrdObject_var owner;
    std::multiset<double> places;  // of the texts: in the middle of all that the owner shows of the edge
  } cases[] = {{"the part, of which each instance has its own", products.part, {50, 200}},
               {"the assembly above it", products.root, {125}}};
  for (const auto& c : cases) {
    // Resets what the previous case chose, so that this view too is first generated without
    // symbols.
    edge = nullptr;
    const SymbolSource::Of source(c.owner, publishAll);
    const ShownPart shown(products.root, FromAbove());
    for (const VekIDrawItem_var& item : GenerationOf(shown.view)->GetDrawItemList()) {
      // The caller owns the list, and it may be null for an item that comes from no edge.
      const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(0, 0));
      const VekMathBox2D box = item->Get2DBox();
      // Picks a long item at the lower border of the view, where the front of the plate is seen
      // from above. If several match, the last one counts. The list starts at 1.
      if (edges && edges->Size() && box.GetYMax() < 0.1 && box.GetXMax() - box.GetXMin() > 50)
        edge = (*edges)[1];
    }
    // Without an edge the source would publish nothing, and the checks below would fail for a
    // misleading reason.
    ASSERT_TRUE(edge);
    // Returns to the exact mode at the end, so that both changes of mode are covered.
    for (const int mode : {VekDrwExactMode, VekDrwApproximateMode, VekDrwExactMode}) {
      SCOPED_TRACE(testing::Message() << "source on " << c.name << ", mode " << mode);
      shown.view->GetGenerSpec()->SetGenerationMode(mode);
      // Answers of earlier updates would otherwise be counted too.
      answers.clear();
      shown.Update();
      // Three publications for each place: six with the source on the part, which is asked for
      // both instances, and three on the assembly.
      EXPECT_THAT(answers, testing::AllOf(testing::SizeIs(3 * c.places.size()), testing::Each(S_OK)));
      std::multiset<double> places;
      for (const VekIDrwText_var text : shown.List<VekIDrwText>()) {
        double x = 0, y = 0;
        text->GetPosition(x, y);
        // Rounded to whole units, because the set is compared exactly.
        places.insert(std::round(x));
      }
      EXPECT_EQ(places, c.places);
      // Two in both cases: even a source that is asked once, for the assembly, must colour the
      // edge in both instances.
      EXPECT_EQ(ChangedView(shown.view).Red().Size(), 2);
      EXPECT_EQ(shown.List<VekIDrwThread>().Size(), 2) << "in the place of those that the view draws";
    }
    VekProductServices::SetAttribute(c.owner, "V_discipline", {});
  }
}

// Outlines, which come from no edge, as well.
TEST(Published, EdgesWithTheLooksOfASourceStayAsTheUserColouredThem) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    VekListPtrVekFace faces;
    VekListPtrVekGeometry dressed;
    bracket.GetBody()->GetCells(2, faces);
    // With all faces as provenance, the colour also reaches outlines, which belong to a face but
    // to no edge.
    for (VekFace* face : faces) dressed.Append(face);
    const auto dress = request.Make<VekIDftGenSRDress>(&VekIDftGenSRFactory::CreateDressSR);
    auto curve = std::make_unique<VekDftGen3DCurveWithProvenance>();
    curve->SetProvenance(dressed);
    curve->SetColor(0, 0, 255);
    dress->AddCurve(curve.release());
    request.Publish(dress, bracket.boss, VekDftGenSRType::kTemporary);
    return S_OK;
  });
  const ShownPart shown(product.root, ChangedView::Plane());
  const ChangedView lines(shown.view);
  // Colours what the view draws at the moment and returns how many items that were.
  const auto colorAll = [&] {
    const VekListValVekIDrawItem_var all = lines.Feature()->GetDrawItemList();
    for (const VekIDrawItem_var& item : all) ChangedView::Color(item, 255, 0, 0);
    return all.Size();
  };
  // The order matters: the items are coloured first, and the elements counted after that already
  // include what the colouring itself may have added.
  const int count = colorAll(), elements = lines.Elements().Size();
  shown.Update();
  // The source asks for blue at each update, so any item that lost the user's red would be missing
  // from this count.
  EXPECT_EQ(lines.Red().Size(), count);
  // Colouring the same items again must find what the first colouring left and add no elements.
  colorAll();
  EXPECT_EQ(lines.Elements().Size(), elements);
}

// Seen from above: the tapped hole is 20 deep, from 25 down, and one of the others goes through the plate.
TEST(Published, CenterLinesAndThreadsGoWithTheirHole) {
  const Bracket bracket;
  const PartTwice product(bracket);
  // One instance is enough here and keeps each hole in the dump once.
  VekProductServices::Remove(product.second);
  // Declared before the source, which looks into it for known center lines. It has to be set
  // before the first update calls the source.
  VekIView_var view;
  const SymbolSource::Of source(product.part, [&](const SymbolSource::Request& request) {
    for (const VekMathPoint& hole : {VekMathPoint(10, 10, 10), {72, 30, 25}}) {
      const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
      const VekMathCircle circle(hole, {1, 0, 0}, {0, 1, 0}, 3);
      center->SetCircle(&circle);
      center->SetElement(bracket.boss);
      request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    }
    VekListPtr<VekDftGenDrsupTags> tags;
    // The tags are handed on by address. A list leaves its elements where they are as it grows,
    // while a vector could move them and leave the addresses dangling.
    std::list<VekDftGenDrsupTags> elements;
    // Offers the thread the center lines that the view has at this moment, so that it can refer to
    // them.
    VekListValVekBaseUnknown_var known;
    view->ListElements(VekIDrwCenterLine::ClassId(), known);
    for (const VekBaseUnknown_var& element : known) tags.Append(&elements.emplace_back(element));
    const auto top = request.Make<VekIDftGenSRThreadTopFromTR>(&VekIDftGenSRFactory::CreateThreadTopFromTRSR);
    top->SetOriginObject(bracket.tappedHole);
    top->SetDressUpTags(&tags);
    request.Publish(top, bracket.boss, VekDftGenSRType::kPermanent);
    return S_OK;
  });
  const DrawingFixture drawing;
  view = drawing.AddView(100, 100, "View", FromAbove());
  // The profile lies in the plane of X and Z, so the second coordinate of its line is the height
  // of the cut.
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 0, 1}, start[] = {-10, 30}, end[] = {110, 30};
  const VekISketch_var profile =
      VekISketchFactory_var(drawing.document->GetSpecContainer())->CreateSketch(origin, u, v);
  VekI2DWFFactory_var(profile)->CreateLine(start, end);
  // Looks down, so what lies above the line is taken away. At height 30 that is nothing, as the
  // tapped hole starts at 25.
  view->GetGenerSpec()->CreateSection(profile, 0, 0, {0, 0, -1}, drawing.AddView(100, 200, "Front"), 0,
                                      nullptr, nullptr);
  // The part is linked last, once the view and its section are set up.
  LinksOf(view)->AddPositiveLink(product.root);
  // Two strings, because the center stands amid the others in the dump while the thread comes at
  // its end.
  const std::pair<std::string, std::string> kTapped("center 72,30 3\n", "thread 72,30 5\n");
  // The tapped hole reaches from 25 down to 25 - 20 = 5. A cut at 15 leaves its lower part and
  // thus its lines; a cut at 3 is below its bottom and takes them. Returning to 15 shows that they
  // come back, and the last two rows repeat this in the other mode.
  const struct {
    double height;
    std::pair<std::string, std::string> tappedHole;
    int mode = VekDrwExactMode;
  } cases[] = {{30, kTapped},
               {15, kTapped},
               {3, {}},
               {15, kTapped},
               {15, kTapped, VekDrwApproximateMode},
               {3, {}, VekDrwApproximateMode}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.height << " in mode " << c.mode);
    view->GetGenerSpec()->SetGenerationMode(c.mode);
    VekListValVekI2DWFGeometry_var lines;
    profile->GetComponents("VekI2DLine", lines);
    const double from[] = {-10, c.height}, to[] = {110, c.height};
    // Moves the existing line of the profile, so the section stays the same object and only its
    // height changes.
    VekI2DLine_var(lines[1])->SetEndPoints(from, to);
    // The second update starts from the lines that the first one left, and must neither double nor
    // drop them.
    for (int i = 0; i < 2; ++i) {
      UpdateAgain(view);
      // The center at 10,10 was published at Z 10, above a cut at 3, and still stays, because its
      // hole goes on below the cut.
      EXPECT_EQ(DumpDressUp(view), "center 10,10 3\ncenter 10,50 3.3\n" + c.tappedHole.first +
                                       "center 90,10 3.3\ncenter 90,50 3.3\n" + c.tappedHole.second);
    }
    VekListValVekBaseUnknown_var threads;
    view->ListElements(VekIDrwThread::ClassId(), threads);
    for (const VekIDrwCenterLine_var thread : threads) {
      // Changed in the first case only. The later ones check that the change is still there, even
      // after the cut at 3 took the thread away and it returned. Where there is no thread, the
      // loop does nothing.
      if (&c == cases) thread->SetExtensions(9, 9, 9, 9);
      EXPECT_TRUE(VekFields(thread).IsSet(vek::dress_up::kOverruns)) << "as the user left it";
    }
  }
}

// Seen from above, where a breakout opens most of the bracket.
TEST(Published, LinesGoWithWhatABreakoutTookAway) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  // In the breakout, beneath it, and from beside it into it.
  const VekMathLine axes[] = {{{30, 10, 9}, VekMathVector(10, 0, 0)},
                              {{30, 10, 2}, VekMathVector(10, 0, 0)},
                              {{10, 10, 9}, VekMathVector(30, 0, 0)}};
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    for (const VekMathLine& line : axes) PublishAxis(request, line, bracket.boss);
    const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
    const VekMathCircle tappedHole({72, 30, 25}, {1, 0, 0}, {0, 1, 0}, 3);
    center->SetCircle(&tappedHole);
    center->SetElement(bracket.boss);
    request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    return S_OK;
  });
  for (const int mode : {VekDrwExactMode, VekDrwApproximateMode})
    for (const double depth : {8, 3}) {
      SCOPED_TRACE(testing::Message() << "down to " << depth << " in mode " << mode);
      // A new view for each combination, because the breakout added below stays in its view.
      const ShownPart shown(product.root, FromAbove());
      // Three axes and one center, before anything is opened.
      EXPECT_EQ(ListPublished(shown.view).size(), 4u);
      shown.view->GetGenerSpec()->SetGenerationMode(mode);
      AddBreakout(shown.view, NewRectangle(shown.drawing.document, 20, 3, 95, 55), depth, 50);
      shown.Update();
      // The bottom of the tapped hole is at 5. Opened down to 8, some of the hole remains and its
      // center stays with two axes, which makes three. Down to 3 the hole is gone and two axes
      // remain. The axis at Z 9 that lies wholly inside goes in both cases.
      const bool cutsHole = depth > 5;
      EXPECT_EQ(ListPublished(shown.view).size(), cutsHole ? 3u : 2u);
    }
}

TEST(Published, ASourceThatFailsCostsItsOwnSymbolsOnly) {
  const Bracket bracket;
  const PartTwice products(bracket, {150, 0, 0});
  const DrawingFixture library;
  const VekISketch_var sketch = NewRectangle(library.document, 0, 0, 4, 3);
  enum { kFine, kFails, kThrows } state = kFine;
  const SymbolSource::Of source(products.part, [&](const SymbolSource::Request& request) -> HRESULT {
    // The first instance stands at the origin and the second is moved in X, so the placed origin
    // tells them apart.
    const bool isSecond = (request.placement * VekMathPoint()).GetX() > 0;
    // Publishes before it fails, so the view has to take back symbols that it already accepted.
    PublishAll(request, bracket.boss, sketch, VekDftGenSRType::kTemporary);
    if (state == kThrows && !isSecond) VekThrow(new VekError("Test", "Symbols"));
    return state == kFails && !isSecond ? E_FAIL : S_OK;
  });
  const ShownPart shown(products.root, FromTheFront());
  // The beginning of the dump serves as a sample of the edges, to show that a failing source
  // doesn't disturb the drawing itself.
  const std::string edges = Dump(shown.view).substr(0, 500);
  // Ends with the working state, in which the first instance must get its symbols back.
  for (const auto next : {kFails, kThrows, kFine}) {
    SCOPED_TRACE(next);
    state = next;
    for (int i = 0; i < 3; ++i) shown.Update();
    // While the source fails for the first instance, the six of the second remain; afterwards
    // there are twelve.
    EXPECT_EQ(ListPublished(shown.view).size(), std::size_t(next == kFine ? 2 : 1) * kPublishedKinds);
    EXPECT_EQ(Dump(shown.view).substr(0, 500), edges);
  }
}

// Also while the file of the part is missing. They go with their 3D feature.
TEST(Published, KeptSymbolsStayAsTheUserColouredThem) {
  const SavedFiles path("kept symbols");
  auto colorAll = [](const VekIView_var& view) {
    for (const VekISpecObject_var& element : ListPublished(view)) {
      VekVisPropertiesValues red;
      red.SetColor(255, 0, 0);
      VekIVisProperties_var(element)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
    }
  };
  // Goes by the red part of the colour alone. An element that the view had drawn anew would not
  // count.
  auto countRed = [](const VekIView_var& view) {
    int count = 0;
    for (const VekISpecObject_var& element : ListPublished(view)) {
      int red = 0, green = 0, blue = 0;
      VekDftVisPropertiesToolbox::GetColor(element, red, green, blue);
      count += red == 255;
    }
    return count;
  };
  const DrawingFixture library;
  const VekISketch_var sketch = NewRectangle(library.document, 0, 0, 4, 3);
  for (const int kind : {VekDftGenSRType::kSavable, VekDftGenSRType::kPermanent}) {
    SCOPED_TRACE(kind);
    // Shared with the source below by reference: while it is null, the source fails, as if its
    // feature could not be reached.
    VekISpecObject_var boss;
    auto publish = [&](const SymbolSource::Request& request) {
      return boss ? PublishAll(request, boss, sketch, kind) : E_FAIL;
    };
    // The feature is found again by its name later, since its handle can't outlive the document.
    VekUnicodeString name;
    {
      Bracket bracket;
      const PartTwice products(bracket, {150, 0, 0});
      boss = bracket.boss;
      name = boss->GetName();
      const SymbolSource::Of source(products.part, publish);
      const ShownPart shown(products.root, FromTheFront());
      colorAll(shown.view);
      // Changes the part itself, so that the update has something new to draw while the colours
      // must stay.
      VekFields(bracket.plate).SetDouble("Length", 15);
      bracket.Update();
      shown.Update();
      EXPECT_EQ(countRed(shown.view), 2 * kPublishedKinds);
      bracket.document->Save(path("part"));
      products.document->Save(path("products"));
      shown.drawing.document->Save(path("drawing"));
      // Released while the document is still open. From here on the source fails until the feature
      // is found again.
      boss = nullptr;
    }
    const Bracket other;
    const ShownPart forgetsTheFirst(other, FromAbove());
    // The source object of the block above is gone, so its function is set directly for the
    // documents opened below.
    SymbolSource::publish = publish;
    path.Rename("part", "away");
    {
      const VekDocument_var drawing = VekDocument::Open(path("drawing"));
      // Updated twice without the file of the part. The second update starts from what the first
      // one kept.
      UpdateAgain(FindView(drawing));
      UpdateAgain(FindView(drawing));
      EXPECT_EQ(countRed(FindView(drawing)), 2 * kPublishedKinds);
      // Saved in this state, so the drawing opened next has to rely on what was kept while the
      // part was missing.
      drawing->Save(path("drawing"));
    }
    path.Rename("away", "part");
    const VekDocument_var drawing = VekDocument::Open(path("drawing")),
                          part = VekDocument::Open(path("part"));
    VekListValVekISpecObject_var features;
    VekDbiProtectedServices::GetAllChildrenLike(VekIPrtContainer_var(part->GetSpecContainer())->GetPart(),
                                                "VekISpecObject", features);
    for (const VekISpecObject_var& feature : features)
      if (feature->GetName() == name) boss = feature;
    // The source now succeeds again and has to meet the kept symbols: still 12 and red, neither
    // doubled nor redrawn.
    UpdateAgain(FindView(drawing));
    EXPECT_EQ(countRed(FindView(drawing)), 2 * kPublishedKinds);

    // Clears the handle before the feature is deleted, so that the source fails at the next update
    // and doesn't touch a deleted feature.
    VekDibProtectedServices::DeleteSpecAndConnection(std::exchange(boss, nullptr));
    UpdateAgain(FindView(drawing));
    EXPECT_EQ(ListPublished(FindView(drawing)).size(), 0u);
    // The function refers to locals of this round, which end with it.
    SymbolSource::publish = nullptr;
  }
}

TEST(Published, DetailsAndBreaksLeaveOutWhatTheyDoNotShow) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    // The three places are chosen so that the detail shows one of them, and the break takes one,
    // leaves one and moves one.
    for (const double x : {10, 50, 72}) {
      PublishAxis(request, VekMathLine({x, 0, 0}, VekMathVector(0, 0, 20)), bracket.boss);
      PublishCenter(request, VekMathCircle({x, 0, 5}, {1, 0, 0}, {0, 0, 1}, 2), bracket.boss);
    }
    return S_OK;
  });
  const ShownPart shown(product.root, FromTheFront());
  VekIDftView_var detail;
  // The circle around 72,10 with radius 15 reaches from X 57 to 87, so only the lines at 72 are in
  // it.
  VekIDftGenViewFactory_var(shown.drawing.sheet)
      ->CreateDetailViewFromCircle(300, 100, 0, {72, 10}, 15, VekIDftView_var(shown.view), detail.Receive(),
                                   "", 1, nullptr, 4);
  EXPECT_EQ(DumpDressUp(detail), "axis 72,0 72,20\ncenter 72,5 2\n");
  VekIDftGenViewModification_var change = GenerationOf(shown.view);
  // The break takes X 40 to 60 and with it the lines at 50. What lies to the right moves by 15, so
  // 72 becomes 57.
  ASSERT_EQ(change->AddBreak({40, 0}, {60, 0}, 0, true, true), S_OK);
  EXPECT_EQ(shown.Dump(), "axis 10,0 10,20\naxis 57,0 57,20\ncenter 10,5 2\ncenter 57,5 2\n");
}

namespace {

// Axis and center lines of a part that stands twice in the view, each changed in its own way by the user.
struct ChangedLines {
  // The members are set up before this body runs, so the view has already been generated and its
  // lines can be changed here.
  ChangedLines(int kind, const VekListValVekUnicodeString& events, bool haveNames)
      : kind(kind), events(events), haveNames(haveNames) {
    // Gives each line a value of its own from 1 to 12, so a mix-up between two lines shows as well
    // as a loss.
    int number = 0;
    for (const VekISpecObject_var& line : ListPublished(shown.view)) {
      ++number;
      // Empty if the line is no axis; then it has to be a center line.
      if (const VekIDrwAxisLine_var axis = line)
        axis->SetOverruns({double(number)}, {1});
      else
        VekIDrwCenterLine_var(line)->SetExtensions(number, 1, 1, 1);
    }
    asChanged = List();
    drawn = shown.Dump();
    // Three places with an axis and a center each, in two instances: 3 * 2 * 2 = 12.
    EXPECT_EQ(asChanged.size(), 12u);
  }
  HRESULT Publish(const SymbolSource::Request& request) const {
    // Succeeds without publishing, which differs from failing below.
    if (!publishes) return S_OK;
    for (const double x : {10, 50, 72}) {
      // The axis gets a prefix, because it would otherwise have the same name as the center at the
      // same place.
      const std::string name = haveNames ? std::to_string(x) : "";
      PublishAxis(request, VekMathLine({x, 0, 0}, VekMathVector(0, 0, 20)), bracket.boss, kind,
                  haveNames ? "axis" + name : "", events);
      PublishCenter(request, VekMathCircle({x, 0, 5}, {1, 0, 0}, {0, 0, 1}, 2), bracket.boss, kind, name,
                    events);
    }
    // Fails after all six were published, not before.
    return fails ? E_FAIL : S_OK;
  }
  // What each line looks like, in no order.
  std::multiset<std::string> List() const {
    std::multiset<std::string> lines;
    for (const VekISpecObject_var& line : ListPublished(shown.view)) {
      std::string text;
      // Geometry and overruns together tell the lines apart. Values are rounded to hundredths, so
      // that noise from computing them again doesn't count as a change: 20 gives "2000 ".
      for (const char* values : {vek::dress_up::kGeometry, vek::dress_up::kOverruns})
        for (const double value : VekFields(line).GetDoubles(values))
          text += std::to_string(std::lround(value * 100)) + ' ';
      lines.insert(text);
    }
    return lines;
  }
  // Checks the values of the lines, what the view shows, and that no record was added for lines
  // that returned.
  void ExpectAsChanged() const {
    EXPECT_EQ(List(), asChanged);
    EXPECT_EQ(shown.Dump(), drawn);
    EXPECT_EQ(CountRemembered(shown.view), 12) << "none twice";
  }
  // What was published for good stays while its source says nothing of it.
  void ExpectAway() const {
    // Three center lines in two instances make six.
    EXPECT_EQ(shown.List<VekIDrwCenterLine>().Size(), kind == VekDftGenSRType::kPermanent ? 6 : 0);
  }
  VekIDftGenViewModification_var GetBreaks() const { return GenerationOf(shown.view); }

  // The order of the members matters: generating the view calls Publish, which reads everything
  // declared before it, up to the two switches and the part.
  const int kind;
  const VekListValVekUnicodeString events;
  const bool haveNames;
  bool publishes = true, fails = false;
  const Bracket bracket;
  const PartTwice products{bracket, {150, 0, 0}};
  // Holds on to this object, which therefore must not be copied or moved.
  const SymbolSource::Of source{products.part,
                                [this](const SymbolSource::Request& request) { return Publish(request); }};
  const ShownPart shown{products.root, FromTheFront()};
  std::multiset<std::string> asChanged;
  std::string drawn;
};

// Of every kind, also where the view records events for them, or their source finds them again by name.
void ForChangedLines(const std::function<void(ChangedLines&)>& test) {
  // Declared before the cases, which refer to them without copying.
  const VekListValVekUnicodeString none, events{"VekDeleteUser"};
  const struct {
    int kind;
    const VekListValVekUnicodeString& events;
    bool haveNames;
  } cases[] = {{VekDftGenSRType::kTemporary, none, false}, {VekDftGenSRType::kTemporary, events, false},
               {VekDftGenSRType::kSavable, none, false},   {VekDftGenSRType::kSavable, events, false},
               {VekDftGenSRType::kPermanent, none, false}, {VekDftGenSRType::kPermanent, events, false},
               {VekDftGenSRType::kSavable, events, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "kind " << c.kind << ", events " << c.events.Size()
                                    << (c.haveNames ? ", with names" : ""));
    // Each case starts with a new part, drawing and view, so the changes of one don't reach the
    // next.
    ChangedLines lines(c.kind, c.events, c.haveNames);
    test(lines);
  }
}

}  // namespace

// Whichever of its neighbours the break takes away.
TEST(Published, ChangedLinesReturnWhenABreakIsTakenBack) {
  ForChangedLines([](const ChangedLines& lines) {
    if (lines.haveNames) return;  // its source keeps it there
    for (const double middle : {50, 72, 50}) {
      SCOPED_TRACE(middle);
      // Reaches 8 to both sides: around 50 from 42 to 58, around 72 from 64 to 80. Either way one
      // place of the first instance is in it, with its axis and center.
      ASSERT_EQ(lines.GetBreaks()->AddBreak({middle - 8, 0}, {middle + 8, 0}, 0, true, true), S_OK);
      lines.shown.Update();
      // Twelve without the axis and the center inside the break.
      EXPECT_EQ(lines.List().size(), 10u);
      ASSERT_EQ(lines.GetBreaks()->RemoveBreakView(true), S_OK);
      // Checked without another update: taking the break back has to restore the lines by itself.
      lines.ExpectAsChanged();
    }
  });
}

TEST(Published, ChangedLinesWaitUntilTheirSourcePublishesThemAgain) {
  ForChangedLines([](ChangedLines& lines) {
    lines.publishes = false;
    // In the second update the lines are already away, and that must not make the view forget how
    // they were changed.
    for (int i = 0; i < 2; ++i) {
      lines.shown.Update();
      lines.ExpectAway();
    }
    lines.publishes = true;
    lines.shown.Update();
    lines.ExpectAsChanged();
  });
}

// What it published before it failed is taken back.
TEST(Published, ChangedLinesWaitWhileTheirSourceFails) {
  ForChangedLines([](ChangedLines& lines) {
    // Takes the lines away first, so that the failing updates have to deal with lines that are
    // already waiting.
    lines.publishes = false;
    lines.shown.Update();
    // Publishes everything and then reports failure, so the lines must stay away although they
    // were published again.
    lines.publishes = lines.fails = true;
    for (int i = 0; i < 2; ++i) {
      lines.shown.Update();
      lines.ExpectAway();
    }
    lines.fails = false;
    lines.shown.Update();
    lines.ExpectAsChanged();
  });
}

// Also those that waited before.
TEST(Published, ChangedLinesWaitWhileTheirViewIsAPicture) {
  ForChangedLines([](ChangedLines& lines) {
    const VekIGenerSpec_var parameters = lines.shown.view;
    for (const bool waitedBefore : {false, true}) {
      SCOPED_TRACE(waitedBefore);
      // In the second round, one update without publications puts the lines in waiting before the
      // view becomes a picture.
      lines.publishes = !waitedBefore;
      lines.shown.Update();
      // The source publishes again during the picture, so nothing but the mode keeps the lines
      // away.
      lines.publishes = true;
      parameters->SetGenerationMode(VekDrwRasterMode);
      parameters->SetRasterMode(3, true);
      // Two updates as a picture, so that the second one starts without lines.
      for (int i = 0; i < 2; ++i) lines.shown.Update();
      parameters->SetGenerationMode(VekDrwExactMode);
      lines.shown.Update();
      lines.ExpectAsChanged();
    }
  });
}

// Some of them wait behind a break then.
TEST(Published, ChangedLinesGoWithTheirSource) {
  ForChangedLines([](const ChangedLines& lines) {
    // Takes the lines at 50 in the first instance out of the view while they are still remembered.
    ASSERT_EQ(lines.GetBreaks()->AddBreak({40, 0}, {60, 0}, 0, true, true), S_OK);
    // Deletes the feature that the lines were published for, and not just the function that
    // publishes them.
    VekDibProtectedServices::DeleteSpecAndConnection(lines.bracket.boss);
    SymbolSource::publish = nullptr;
    lines.shown.Update();
    // The container also knows lines that stand in no view. Equal counts mean that none was left
    // behind, not even one from behind the break.
    const VekIContainer_var container = lines.shown.drawing.document->GetSpecContainer();
    EXPECT_EQ(container->ListMembersHere(VekIDrwAxisLine::ClassName()).Size(),
              lines.shown.List<VekIDrwAxisLine>().Size());
    EXPECT_EQ(container->ListMembersHere(VekIDrwCenterLine::ClassName()).Size(),
              lines.shown.List<VekIDrwCenterLine>().Size());
    EXPECT_EQ(CountRemembered(lines.shown.view), 0);
  });
}

TEST(Published, AllStandsWhereAnAngledSectionAndABreakShowIts3DPlace) {
  const Bracket bracket;
  const PartInProduct product(bracket);
  const VekMathPoint hole(90, 50, 10);
  const DrawingFixture library;
  const VekISketch_var sketch = NewRectangle(library.document, 0, 0, 4, 3);
  const SymbolSource::Of source(product.root, [&](const SymbolSource::Request& request) {
    // Axis, center, text and symbol all refer to the same point, so they have to move together in
    // each view below.
    PublishAxis(request, {hole, VekMathVector(0, 0, -10)}, bracket.boss);
    const auto center = request.Make<VekIDftGenSRCenterLine>(&VekIDftGenSRFactory::CreateCenterLineSR);
    const VekMathCircle circle(hole, {1, 0, 0}, {0, 1, 0}, 3);
    center->SetCircle(&circle);
    center->SetElement(bracket.boss);
    request.Publish(center, bracket.boss, VekDftGenSRType::kPermanent);
    const auto text = request.Make<VekIDftGenSRGeoReplText>(&VekIDftGenSRFactory::CreateGeoReplTextSR);
    text->SetText("hole");
    text->SetAnchor3D(hole);
    request.Publish(text, bracket.boss, VekDftGenSRType::kTemporary, "text");
    const auto symbol = request.Make<VekIDftGenSRSymbol>(&VekIDftGenSRFactory::CreateSymbolSR);
    symbol->SetSymbolSketch(sketch);
    symbol->SetSymbolPosition(hole);
    return request.Publish(symbol, bracket.boss, VekDftGenSRType::kTemporary, "symbol");
  });
  const ShownPart shown(product.root, FromAbove());
  VekIDftView_var angled;
  VekIDftGenViewFactory_var(shown.drawing.sheet)
      ->CreateSectionView(100, 300, 2, {{-5, 30}, {40, 30}, {115, 60}}, {0, 1, 0},
                          VekIDftView_var(shown.view), angled.Receive(), "", 1, nullptr, 4);
  // Expects exactly one text and one symbol in the view, both at the given place along the
  // horizontal.
  const auto expectAt = [](const VekIView_var& view, double x) {
    VekListValVekBaseUnknown_var texts, symbols;
    view->ListElements(VekIDrwText::ClassId(), texts);
    view->ListElements(VekI2DDitto::ClassId(), symbols);
    ASSERT_EQ(texts.Size(), 1);
    ASSERT_EQ(symbols.Size(), 1);
    double m[4], ofText = 0, ofSymbol = 0, y = 0;
    VekIDrwAnnotation_var(texts[1])->GetPosition(ofText, y);
    VekI2DDitto_var(symbols[1])->GetMatrix(m[0], m[1], m[2], m[3], ofSymbol, y);
    EXPECT_NEAR(ofText, x, 1e-3);
    EXPECT_NEAR(ofSymbol, x, 1e-3);
  };
  // The profile bends at X 40 and goes on towards (75, 30), with length 80.777. The hole is (50,
  // 20) from the bend, so it lies (50 * 75 + 20 * 30) / 80.777 = 53.852 along it, at 93.852. The
  // tapped hole, (32, 0) from the bend, comes to 40 + 29.711.
  EXPECT_EQ(DumpDressUp(angled), "axis 69.711,12 69.711,25\naxis 93.852,0 93.852,10\n");
  expectAt(angled, 93.852);
  // The break from 20 to 50 moves what lies to the right of it by 25, so the hole goes from 90 to
  // 65.
  VekIDftGenViewModification_var(GenerationOf(shown.view))->AddBreak({20, 0}, {50, 0}, 0, true, true);
  expectAt(shown.view, 65);

  const ShownPart bridge(product.root, FromAbove());
  const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0},
               corners[][2] = {{-5, 0}, {50, 0}, {105, 20}};
  const VekISketch_var profile = VekISketchFactory_var(bridge.drawing.sheet)->CreateSketch(origin, u, v);
  // The two lines share the middle corner, which makes one bent profile of them.
  for (const int i : {0, 1}) VekI2DWFFactory_var(profile)->CreateLine(corners[i], corners[i + 1]);
  const VekIGenerSpec_var parameters = bridge.view;
  parameters->CreateSection(profile, 1, 0, {0, 1, 0}, bridge.drawing.AddView(0, 0, "Mother"), 0, nullptr,
                            nullptr);
  // Set on the section after it was created, and it takes the update below to have an effect.
  VekFields(parameters->GetSection()).SetInteger("BridgeView", 1);
  bridge.Update();
  // Counted along the profile from its start: the first line is 55 long, and from the bend the
  // hole is (40, 50) away, which is 54.679 along the second line and 33.32 across it. That gives
  // 109.679, 33.32.
  EXPECT_THAT(bridge.Dump(), testing::HasSubstr("center 109.679,33.32 3"));
  // The center must have moved and not been drawn a second time at its place in the unbent view.
  EXPECT_THAT(bridge.Dump(), testing::Not(testing::HasSubstr("center 90,50")));
  expectAt(bridge.view, 109.679);
}
