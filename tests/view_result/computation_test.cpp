// What a whole view makes of its model and of its settings.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "platform/drafting/generation_context.h"
#include "platform/runtime/system.h"
#include "startup/switches.h"
#include "startup/view_errors.h"
#include "tests/preprocessing/breakouts.h"
#include "tests/support/changed_view.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

// Builds small products, computes whole views of them and checks the outcome: the items drawn,
// their colours, a picture for debugging, and documents that are no longer open afterwards. In
// most tests a part or assembly is made first, then a drawing with a view, and a ChangedView
// computes that view; the draw item list of its feature is what the checks read. Settings of a
// view have to be made before it is shown. The tests share no data, since each one builds its own
// model and drawing.
VEK_MODULE()

// Whoever closes a drawing has its memory back, and may open changed files again.
TEST(ViewResult, LetsGoOfAllDocuments) {
  // Each case changes the view after its construction and before it is shown, so that the
  // computation runs with that setting. The lambdas capture nothing, which is what lets them turn
  // into plain function pointers.
  struct {
    const char* name;
    void (*setUp)(const DrawingFixture&, const VekIView_var&);
  } cases[] = {
      {"plain", [](const DrawingFixture&, const VekIView_var&) {}},
      {"hidden lines", [](const DrawingFixture&,
                          const VekIView_var& view) { VekIGenerSpec_var(view)->SetHiddenLinesMode(1); }},
      {"breakout",
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         AddBreakout(view, NewRectangle(drawing.document, -5, -5, 15, 70), 5, 50);
       }},
      {"detail",
       [](const DrawingFixture& drawing, const VekIView_var& view) {
         VekIGenerSpec_var(view)->CreateClipping(NewRectangle(drawing.document, 63, -5, 105, 30),
                                                 drawing.AddView(0, 0, "Mother"), 0);
       }},
      {"box",
       [](const DrawingFixture&, const VekIView_var& view) {
         const VekIDftGenView_var generation = GenerationOf(view);
         // The first point is a corner, and each of the others differs from it along one axis
         // only: the box is 77 long in x, 35 in y and 55 in z.
         generation->SetBox3DPoints({-5, -5, -5}, {72, -5, -5}, {-5, 30, -5}, {-5, -5, 50});
         generation->SetBox3DClipping(0, 0);
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Only identifiers leave the block below, so the look-up at the end can run when everything
    // that used the documents is gone.
    std::vector<VekUnicodeString> documents;
    {
      // These locals are destroyed in reverse order at the end of the block: the view goes first,
      // then the drawing, the product and the part, so what uses a document goes before its owner.
      const Bracket bracket;
      const PartInProduct product(bracket);
      const DrawingFixture drawing;
      const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()));
      c.setUp(drawing, VekISpecObject_var(shown.Feature())->GetFather());
      shown.Show(product.root);
      // A view that drew nothing would have little to let go of, and the case would prove nothing.
      EXPECT_GT(shown.Feature()->GetDrawItemList().Size(), 0);
      EXPECT_EQ(VekIDrwResult_var(shown.Feature())->UpdateViewDimensions(), S_OK);
      documents = {bracket.document->GetIdentifier(), product.document->GetIdentifier(),
                   drawing.document->GetIdentifier()};
    }
    for (const VekUnicodeString& document : documents) EXPECT_FALSE(VekDocument::FindOpen(document));
  }
}

// Run once more with the switch, see CMakeLists.txt.
TEST(ViewResult, ShowsItsBodiesForDebuggingOnly) {
  const std::filesystem::path picture = (VekGetTempDirectory() + "preview_1.png").ToStdString();
  // A picture from an earlier run would make the check below see a file that this run never wrote.
  std::filesystem::remove(picture);
  const Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()), product.root);
  // The same line holds for both runs: with the switch the picture has to be there, without it
  // there must be none.
  EXPECT_EQ(std::filesystem::exists(picture), bool(Switch::DRW_GEN_VISUAL_DEBUG));
}

// The colour of a place is stronger than that of the part.
TEST(ViewResult, ShowsInstancesInTheirOwnColors) {
  const Assembly assembly;
  const DrawingFixture drawing;
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0, 1);  // handed on to what lies below
  VekProductServices::SetLooks(assembly.firstBolt, red);
  // Made without a product, so that nothing is computed until the colour inheritance is set and
  // Show is called.
  const ChangedView shown(drawing.AddView(100, 100, "View", ChangedView::Plane()));
  VekIGenerSpec_var(VekISpecObject_var(shown.Feature())->GetFather())->Set3DColorInheritance(1);
  shown.Show(assembly.root);
  int ofBolt = 0;
  for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
    VekIDftLinkableObject_var place;
    VekListValVekIPrdObject_var path;
    item->GetRepInstance(place.Receive());
    place->GetPathOfInstances(path);
    // These lists count from 1, and Locate answers 0 for what it does not find. The first entry of
    // the path therefore tells which instance under the root the item belongs to.
    ofBolt += path[1] == assembly.firstBolt;
    // Checked both ways: an item of the first bolt has to be red, and an item of anything else
    // must not be.
    EXPECT_EQ(shown.Red().Locate(item) != 0, path[1] == assembly.firstBolt);
  }
  // Without this, a view that shows no edge of the bolt would pass the loop.
  EXPECT_GT(ofBolt, 0);
}

// Each edge has the colour of the face that looks towards the eye, however the part was turned to stand
// there.
TEST(ViewResult, ShowsPartsInTheSameColorsWhereverTheyStand) {
  const Bracket bracket;
  unsigned color = 0;
  for (const VekISpecObject_var& feature : {bracket.plate, bracket.boss, bracket.tappedHole, bracket.pocket,
                                            bracket.corners, bracket.bossFillet, bracket.hole}) {
    // Seven steps give the plate a red of 30 and the hole 210, while green falls from 225 to 45.
    // Red alone tells the features apart, so it is the only part that is listed below.
    color += 30;
    VekVisPropertiesValues values;
    values.SetColor(color, 255 - color, 50);
    VekIVisProperties_var(feature)->SetPropertiesAtt(values, VekPropertyColor, VekGeomFaces);
  }
  // Computes the bracket in a new product and a new drawing on each call, so that nothing is
  // carried over from one turn to the next; only the bracket itself is shared.
  const auto listColors = [&](const VekMathTransformation& turn) {
    const DrawingFixture drawing;
    const VekDocument_var document = VekProductServices::CreateDocument();
    const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root"),
                            part = VekProductServices::CreateProduct(document, "Part");
    VekProductServices::AddRepresentation(part, bracket.document);
    VekProductServices::AddInstance(root, part, turn);
    const VekMathPlane plane = ChangedView::Plane();
    // The plane is turned together with the part. The eye thus sees the same picture each time,
    // and a difference can only come from how the turn was handled.
    const VekIView_var view = drawing.AddView(100, 100, "View", turn * plane);
    view->GetGenerSpec()->Set3DColorInheritance(1);
    const ChangedView shown(view, root);
    std::multiset<std::string> colors;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      if (item->GetShowMode() != VekDrwVisible) continue;
      int red = 0, green = 0, blue = 0;
      VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
      const VekMathBox2D box = item->Get2DBox();
      // An item becomes its red value and its box in tenths: red 30 and a box from (0, 0) to
      // (12.34, 5) give "30 0 0 123 50". The rounding absorbs the small errors that a turn brings
      // in.
      std::string text = std::to_string(red);
      for (const double end : {box.GetXMin(), box.GetYMin(), box.GetXMax(), box.GetYMax()})
        text += ' ' + std::to_string(std::lround(end * 10));
      colors.insert(text);
    }
    return colors;
  };
  const std::multiset<std::string> usual = listColors({});
  // Two empty lists would be equal as well.
  EXPECT_GT(usual.size(), 10u);
  EXPECT_EQ(listColors(VekMathTransformation(VekPI / 2, {}, VekMathVector(1, 0, 0))), usual);
  EXPECT_EQ(listColors(VekMathTransformation(VekPI, {}, VekMathVector(0, 1, 0))), usual);
}

// A piece of an unfolded section is seen from a side of its own, and has the colours of a section there.
TEST(ViewResult, ShowsPiecesOfUnfoldedSectionsInTheirColors) {
  const FrontViewFixture drawing;
  const Bracket bracket;
  unsigned color = 0;
  for (const VekISpecObject_var& feature : {bracket.plate, bracket.boss, bracket.pocket, bracket.corners}) {
    // Red runs from 50 for the plate to 200 for the corners, and nothing else differs, so one
    // number stands for the colour.
    color += 50;
    VekVisPropertiesValues values;
    values.SetColor(color, 0, 0);
    VekIVisProperties_var(feature)->SetPropertiesAtt(values, VekPropertyColor, VekGeomFaces);
  }
  const PartInProduct product(bracket);
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(product.root, link.Receive());
  sources->Add(0, link);
  const VekHandle<VekDftGenViewProperties> inColors = new VekDftGenViewProperties;
  inColors->Set3DColorInheritance(true);
  VekIDftView_var top, unfolded, straight;
  drawing.views->CreateFrontView(100, 100, {}, sources, top.Receive(), "", 1, inColors, 0);

  // A unit vector 10 degrees off the x axis. The second leg of the section starts at the bend and
  // ends 120 further on, near (153.2, 50.8).
  const VekMathVector2D way(std::cos(VekPI / 18), std::sin(VekPI / 18));
  const VekMathPoint2D bend(35, 30), end = bend + way * 120;
  drawing.views->CreateSectionView(300, 100, VekDrwAlignedSection, {{-20, 30}, bend, end}, {0, 1, 0}, top,
                                   unfolded.Receive(), "", 1, inColors, 0);
  // Cuts along the second leg alone. Its direction is the leg's own turned by 90 degrees, whereas
  // the unfolded section is given the normal of its first leg.
  drawing.views->CreateSectionView(300, 200, VekDrwOffsetSection, {bend, end}, {-way.GetY(), way.GetX(), 0},
                                   top, straight.Receive(), "", 1, inColors, 0);
  // By length and colour.
  const auto listLines = [](const VekIDftView_var& view) {
    std::multiset<std::pair<long, int>> lines;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList()) {
      const auto [from, to] = FrontViewFixture::EndsOf(item);
      int red = 0, green = 0, blue = 0;
      VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
      // The distance between the ends does not depend on where a piece lies on the sheet or how it
      // is turned there, which makes the two views comparable. For a bent line it is the chord and
      // not the length along it.
      lines.emplace(std::lround(from.DistanceTo(to) * 10), red);
    }
    return lines;
  };
  const auto all = listLines(unfolded), ofPiece = listLines(straight);
  std::multiset<std::pair<long, int>> missing;
  // Both sets are sorted, as set_difference requires, and equal entries are counted: three in the
  // piece against two in the whole leave one missing. Lines that only the unfolded view has, such
  // as those of its first leg, do not matter.
  std::set_difference(ofPiece.begin(), ofPiece.end(), all.begin(), all.end(),
                      std::inserter(missing, missing.end()));
  EXPECT_GT(ofPiece.size(), 10u);
  EXPECT_LE(missing.size(), 1u) << "the end of the one is the bend of the other";
}
