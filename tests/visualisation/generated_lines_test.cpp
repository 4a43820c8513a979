// How generated edges look: as the standard, the view's style, their 3D element or the user says.
#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/updates.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/saved_files.h"

namespace {

struct Look {
  // The start values are ones that no test expects, so a property that could not be read shows up
  // in the comparison.
  unsigned width = 99, lineType = 99, color = 0xBADBAD;
  auto operator<=>(const Look&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Look& look) {
  return out << "width " << look.width << " type " << look.lineType << " colour " << std::hex << look.color
             << std::dec;
}

Look LookOf(const VekIDrawItem_var& item) {
  Look look;
  VekVisPropertiesValues values;
  unsigned red = 0, green = 0, blue = 0;
  VekIVisProperties_var properties = item;
  // The three calls fill the same set of values, from which the look is read afterwards.
  for (int type : {VekPropertyWidth, VekPropertyLineType, VekPropertyColor})
    EXPECT_TRUE(SUCCEEDED(properties->GetPropertiesAtt(values, type, VekGeomLines)));
  values.GetWidth(look.width);
  values.GetLineType(look.lineType);
  // Packed as 0xRRGGBB: red 255 becomes 0xFF0000, and a plain 128 in the tests is a blue.
  if (SUCCEEDED(values.GetColor(red, green, blue))) look.color = red << 16 | green << 8 | blue;
  return look;
}

// Visible, hidden and smooth edges: each kind looks alike throughout the view. Threads come from no edge.
struct Looks {
  std::set<Look> visible, hidden, smooth, threads;
  explicit Looks(const ChangedView& view) {
    // The order of the questions matters: a line without faces is a thread even if hidden, and a
    // hidden line from a fillet counts as hidden, not as smooth. Equal looks fall together in a
    // set, so one entry means that the whole kind looks alike.
    for (const VekIDrawItem_var& item : view.Feature()->GetDrawItemList())
      (!item->GetProvFaces(0, 0).Size()      ? threads
       : item->GetShowMode() == VekDrwHidden ? hidden
       : item->IsFromFillet()                ? smooth
                                             : visible)
          .insert(LookOf(item));
  }
};
using Only = std::set<Look>;

}  // namespace

// Looks at the edges of another view whenever one is updated.
class CuriousApplication : public VekIDftGenViewUpdateTransactions,
                           public VekIDftGenViewUpdateTransactionsInternal {
  VEK_COMPONENT(CuriousApplication)
 public:
  // The tests do not create this object themselves, so they talk to it through static members.
  // Null means that nothing is watched; the pointer is borrowed, and the fixture clears it at its
  // end so that no later update follows it to a view that is gone.
  static inline const ChangedView* other = nullptr;
  static inline bool breaksOff = false;
  static inline std::set<Look> seen;

  HRESULT GetKey(VekUnicodeString& key) override {
    key = "CuriousApplication";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override { return Watch(); }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    // Thrown between BeginUpdate and EndUpdate, so the update stops halfway.
    if (breaksOff) VekThrow(new VekError(1, "Broken", "Test"));
    return Watch();
  }
  HRESULT EndUpdate(VekDftGenContext*) override { return Watch(); }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = false;
    return S_OK;
  }

 private:
  static HRESULT Watch() {
    // Called at three stages of an update, this collects the looks seen at them; a look that is
    // wrong at one stage stays in the set.
    if (other) seen.merge(Looks(*other).visible);
    return S_OK;
  }
};
VEK_EXTENSION(CuriousApplication, VekStandalone, VekNull)
VEK_ANSWERS(CuriousApplication, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(CuriousApplication, VekIDftGenViewUpdateTransactionsInternal)
VEK_CREATES(CuriousApplication)

namespace {

class GeneratedLines : public testing::Test, protected DrawingFixture {
 protected:
  static void SetUpTestSuite() {
    // Two styles that differ in the thickness of visible edges alone. Their other numbers differ
    // from the usual looks, so a test can tell which source a line took its look from.
    for (const char* thickness : {"5", "7"}) {
      const std::string name = std::string("Thick") + thickness, path = testing::TempDir() + name + ".xml";
      std::ofstream(path) << R"(<standard category="generativeparameters" name=")" << name
                          << R"("><group name="Drafting">
        <group name="Generate"><text name="Fillets">Boundaries</text><text name="SmoothEdges">Yes</text></group>
        <group name="ViewDressup"><group name="GeneratedGeometry">
          <group name="VividEdges"><integer name="Linetype">1</integer><integer name="Thickness">)"
                          << thickness << R"(</integer><color name="Color">0 0 128</color></group>
          <group name="HiddenEdges"><integer name="Linetype">4</integer><integer name="Thickness">3</integer>
            <color name="Color">0 128 0</color></group>
          <group name="Fillets"><integer name="Linetype">2</integer><integer name="Thickness">2</integer>
            <color name="Color">128 0 0</color></group>
        </group></group></group></standard>)";
      ASSERT_EQ(VekStandardFiles::Add(path), "");
    }
  }
  GeneratedLines() { VekProductServices::AddRepresentation(product, bracket.document); }
  ~GeneratedLines() override { CuriousApplication::other = nullptr; }

  ChangedView Show(const char* style = "") {
    VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
    // Smooth edges are asked for on the view itself, so views without a style have them too.
    VekIGenerSpec_var(view)->SetExtractionMode(VekGenSmoothEdges, true);
    // Without an argument no style is set, and the view falls back on the standard.
    if (*style) {
      const VekUnicodeString name = style;
      EXPECT_EQ(GenerationOf(view)->SetGPSName(&name), S_OK);
    }
    return ChangedView(view, product, true);
  }

  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
};

TEST_F(GeneratedLines, FollowTheStandard) {
  const Looks looks(Show());
  // Width, line type and colour, in this order. Comparing whole sets also fails if a kind has no
  // lines or more than one look.
  EXPECT_EQ(looks.visible, (Only{{2, 1, 0}}));
  EXPECT_EQ(looks.hidden, (Only{{1, 3, 0}}));
  EXPECT_EQ(looks.smooth, (Only{{1, 1, 0}}));
  EXPECT_EQ(looks.threads, (Only{{1, 3, 0}})) << "the bore is hidden by the boss";
}

TEST_F(GeneratedLines, FollowTheStyleOfTheirOwnView) {
  ChangedView five = Show("Thick5"), seven = Show("Thick7"), plain = Show();
  auto expect = [&] {
    EXPECT_EQ(Looks(five).visible, (Only{{5, 1, 128}}));
    EXPECT_EQ(Looks(seven).visible, (Only{{7, 1, 128}}));
    EXPECT_EQ(Looks(plain).visible, (Only{{2, 1, 0}}));
    // A shift by 8 is the green of the hidden edges in the style file, and one by 16 the red of
    // its fillets.
    EXPECT_EQ(Looks(five).hidden, (Only{{3, 4, 128 << 8}}));
    EXPECT_EQ(Looks(five).smooth, (Only{{2, 2, 128 << 16}}));
  };
  expect();
  // While the first view is updated, its style must not leak into the others, be they of another
  // style or of none. The set of looks seen must equal the usual one, which also proves that the
  // application was called.
  for (const ChangedView* other : {&seven, &plain}) {
    const std::set<Look> usual = Looks(*other).visible;
    CuriousApplication::other = other;
    CuriousApplication::seen.clear();
    five.Update();
    EXPECT_EQ(CuriousApplication::seen, usual) << "also while another view is updated";
    expect();
  }
}

TEST_F(GeneratedLines, TakeTheirColorFrom3DWhereTheViewWantsIt) {
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  // An edge takes its colour from the faces it comes from, so the features are painted alike to
  // give one expected colour.
  for (const VekISpecObject_var& feature : {bracket.plate, bracket.boss, bracket.tappedHole, bracket.pocket,
                                            bracket.corners, bracket.bossFillet, bracket.hole, bracket.holes})
    ASSERT_EQ(VekIVisProperties_var(feature)->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces), S_OK);
  ChangedView view = Show();
  VekIGenerSpec_var parameters = VekISpecObject_var(view.Feature())->GetFather();
  EXPECT_EQ(Looks(view).visible, (Only{{2, 1, 0}}));
  // Only the colour is inherited: width and line type stay those of the standard, for visible and
  // hidden lines alike.
  parameters->Set3DColorInheritance(1);
  view.Update();
  EXPECT_EQ(Looks(view).visible, (Only{{2, 1, 0xFF0000}}));
  EXPECT_EQ(Looks(view).hidden, (Only{{1, 3, 0xFF0000}}));
  // There is no update after this, so the colour has to be decided when it is asked for and not be
  // stored with the lines.
  parameters->Set3DColorInheritance(0);
  EXPECT_EQ(Looks(view).visible, (Only{{2, 1, 0}})) << "nothing was kept from the update";
}

// A product may give one of its instances a colour of its own.
TEST_F(GeneratedLines, KeepTheColorOfTheirInstance) {
  // Gives the paths under which the documents are saved below and the drawing is found again.
  const SavedFiles path("colours of instances");
  auto paint = [](const VekIPrdObject_var& instance, unsigned red, unsigned blue) {
    VekVisPropertiesValues looks;
    looks.SetColor(red, 0, blue, 1);
    EXPECT_EQ(VekProductServices::SetLooks(instance, looks), S_OK);
  };
  {
    const Assembly assembly;
    paint(assembly.firstBolt, 255, 0);
    const VekIView_var view = AddView(100, 100, "Assembly", ChangedView::Plane());
    view->GetGenerSpec()->Set3DColorInheritance(1);
    const ChangedView shown(view, assembly.root);
    const int red = shown.Red().Size();
    EXPECT_GT(red, 5);
    auto draw = [&] { return VekI2DGeoVisu_var(shown.Feature())->BuildRep(); };
    // BuildRep hands over a new representation, which the caller has to destroy. Drawing must not
    // change the colours counted before.
    draw()->Destroy();
    EXPECT_EQ(shown.Red().Size(), red) << "drawn once";

    paint(assembly.firstBolt, 0, 255);
    // Nothing asked for a colour between painting and this update, so an answer kept from earlier
    // would show here as red lines.
    shown.Update();
    EXPECT_EQ(shown.Red().Size(), 0) << "nobody looked at it since";
    paint(assembly.firstBolt, 255, 0);
    // The bolt is painted before Begin, so the step holds the update alone. Taking it back or
    // doing it again must leave as many red lines.
    VekUndoManager::Begin("Update");
    shown.Update();
    VekUndoManager::Commit();
    draw()->Destroy();
    for (const auto& step : {VekUndoManager::Undo, VekUndoManager::Redo}) {
      step();
      EXPECT_EQ(shown.Red().Size(), red);
    }
    assembly.bracketPart.document->Save(path("bracket"));
    assembly.boltPart.document->Save(path("bolt"));
    assembly.basePart.document->Save(path("base"));
    assembly.document->Save(path("products"));
    document->Save(path("drawing"));
  }
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const ChangedView shown(FindView(drawing));
  EXPECT_GT(shown.Red().Size(), 5);
  // Black lines of the standard width would mean that the parts which were not painted had lost
  // their own colour.
  EXPECT_FALSE(Looks(shown).visible.contains({2, 1, 0})) << "the others have that of their part";
}

TEST_F(GeneratedLines, LieOnTheLayerOfTheirBodyWhereTheStyleWantsIt) {
  const std::string path = testing::TempDir() + "Layered.xml";
  std::ofstream(path) << R"(<standard category="generativeparameters" name="Layered"><group name="Drafting">
    <group name="ViewDressup"><group name="3DInheritance"><group name="Solid"><text name="Layer">Yes</text>
    </group></group></group></group></standard>)";
  ASSERT_EQ(VekStandardFiles::Add(path), "");
  const ChangedView layered = Show("Layered"), usual = Show();
  // The setting belongs to the parameters of the view, the father of its feature, and is read from
  // the style here.
  VekIGenerSpec_var(VekISpecObject_var(layered.Feature())->GetFather())->InitializeFromSettings(1);
  // In the first round the body is left as it is, on layer 0. In the second it moves to 17, and
  // the lines of the view with the style must follow, while those of the usual view stay on 0.
  for (unsigned ofBody : {0u, 17u}) {
    SCOPED_TRACE(ofBody);
    VekVisPropertiesValues layer;
    layer.SetLayer(ofBody);
    if (ofBody) VekIVisProperties_var(bracket.body)->SetPropertiesAtt(layer, VekPropertyLayer, VekGeomObject);
    layered.Update();
    for (const auto& [view, expected] : {std::pair(&layered, ofBody), std::pair(&usual, 0u)}) {
      std::set<unsigned> layers;
      for (const VekIDrawItem_var& item : view->Feature()->GetDrawItemList()) {
        VekVisPropertiesValues values;
        // A value that neither round expects, so a layer that is not found fails the comparison.
        unsigned found = 99;
        VekIVisProperties_var(item)->GetPropertiesAtt(values, VekPropertyLayer, VekGeomObject);
        values.GetLayer(found);
        // Lines from fillets are left out of the comparison.
        if (!item->IsFromFillet()) layers.insert(found);
      }
      EXPECT_EQ(layers, std::set<unsigned>{expected});
    }
  }
}

// Also where the file of the style is on another computer.
TEST_F(GeneratedLines, LookAsUsualWhereTheStyleSaysNothing) {
  const std::string path = testing::TempDir() + "BlueOnly.xml";
  std::ofstream(path) << R"(<standard category="generativeparameters" name="BlueOnly"><group name="Drafting">
    <group name="ViewDressup"><group name="GeneratedGeometry"><group name="VividEdges">
    <color name="Color">0 0 128</color></group></group></group></group></standard>)";
  ASSERT_EQ(VekStandardFiles::Add(path), "");
  const ChangedView shown = Show("BlueOnly");
  // The colour comes from the style, while width 2 and line type 1, about which it says nothing,
  // come from the standard. Hidden edges are not mentioned in it and look entirely as usual.
  EXPECT_EQ(Looks(shown).visible, (Only{{2, 1, 128}}));
  EXPECT_EQ(Looks(shown).hidden, (Only{{1, 3, 0}}));
  const ChangedView other = Show();
  // Written straight into the field, as a name for which no style was added. The update must then
  // give the standard looks instead of failing.
  VekFields(other.Feature()).SetString("GPSName", "Nowhere.xml");
  other.Update();
  EXPECT_EQ(Looks(other).visible, (Only{{2, 1, 0}}));
  EXPECT_EQ(Looks(other).hidden, (Only{{1, 3, 0}}));
}

TEST_F(GeneratedLines, LookAsTheUserSays) {
  for (const char* style : {"", "Thick5"}) {
    SCOPED_TRACE(style);
    ChangedView view = Show(style);
    const VekMathPoint border(50, 0, 10);
    // The line is looked up by its place again for each check, so the looks are read from the
    // view's present state. With the style Thick5 this is {5, 1, 128}.
    const Look usual = LookOf(view.At(border));
    VekVisPropertiesValues values;
    values.SetWidth(9);
    values.SetLineType(6);
    VekIVisProperties_var properties = view.At(border);
    // All properties are addressed, but the values hold no colour, so the line keeps the one it
    // has: {9, 6, 128} with Thick5.
    EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyAll, VekGeomLines), S_OK);
    EXPECT_EQ(LookOf(view.At(border)), (Look{9, 6, usual.color}));
    // One look for the changed line and one for the rest.
    EXPECT_EQ(Looks(view).visible.size(), 2u) << "the others look as before";
    // Resetting one property leaves the others set by the user: the line type goes back to 1 while
    // the width stays 9.
    EXPECT_EQ(properties->ResetPropertiesAtt(VekPropertyLineType, VekGeomLines), S_OK);
    EXPECT_EQ(LookOf(view.At(border)), (Look{9, usual.lineType, usual.color}));
    EXPECT_EQ(properties->ResetPropertiesAtt(VekPropertyWidth, VekGeomLines), S_OK);
    EXPECT_EQ(LookOf(view.At(border)), usual);
    EXPECT_EQ(properties->SetPropertiesAtt(values, VekPropertyWidth, VekGeomPoints), E_FAIL)
        << "a line has no points";
  }
}

TEST_F(GeneratedLines, ShowWhatTheLastUpdateMade) {
  ChangedView view = Show();
  // Counts the parts of the representation the view has now, which must match its list of lines
  // after each change without being built anew by the test.
  auto shown = [&] { return VekI2DGeoVisu_var(view.Feature())->GetRep()->GetChildren().Size(); };
  auto generated = [&] { return view.Feature()->GetDrawItemList().Size(); };
  const int before = generated();
  EXPECT_EQ(shown(), before);

  // The change of the part and both updates form one step, so a single Undo brings back the holes
  // together with their lines.
  VekUndoManager::Begin("Fewer holes");
  VekFields(bracket.holes).SetInteger("Count2", 1);
  bracket.Update();
  view.Update();
  VekUndoManager::Commit();
  EXPECT_LT(generated(), before);
  EXPECT_EQ(shown(), generated());
  VekUndoManager::Begin("Delete an edge");
  view.Delete(view.Feature()->GetDrawItemList()[1]);
  VekUndoManager::Commit();
  EXPECT_EQ(shown(), generated());
  // The first Undo returns the deleted edge and the second the holes, after which the number is
  // that of the start.
  for (int i = 0; i < 2; ++i) {
    VekUndoManager::Undo();
    EXPECT_EQ(shown(), generated());
  }
  EXPECT_EQ(shown(), before);

  // The flag is static and would break later updates too, so it is cleared right after this one.
  CuriousApplication::breaksOff = true;
  view.Update();
  CuriousApplication::breaksOff = false;
  EXPECT_NE(view.Feature()->GetUpdateStatus(), 0);
  // A broken update shows two lines in place of the drawing, and the next good one must replace
  // them again.
  EXPECT_EQ(shown(), 2) << "a cross";
  view.Update();
  EXPECT_EQ(shown(), before);
}

}  // namespace
