// Views follow a style of the drawing or of the standards' folder, and override parts of it.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <memory>

#include "host/examples.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/styles/style_services.h"
#include "tests/support/drawings.h"
#include "view_spec/style_services.h"

namespace {

constexpr char kUsual[] = "DefaultGenerativeStyle";

// A product that is shown as if it were a 3D view with a style.
class StyledProduct : public VekIDftComponentWithGVS {
  VEK_COMPONENT(StyledProduct)
 public:
  // Switches the extension on for the length of a block. The flag is static, so without the reset
  // in the destructor later tests would also see a product with a style.
  struct Offer {
    Offer() { isOffered = true; }
    ~Offer() { isOffered = false; }
  };
  static inline bool isOffered = false;

  bool IsGVSModifiable() override { return true; }
  VekIDftGVSProperties_var GetGVS() override { return new VekDftGenGVSPropertiesLegacy("Of3D"); }
  // A number that is easy to recognise: if a view reports it, the stamp came from the product and
  // not from the view itself.
  int GetGVSTimeStamp() override { return 4711; }
  VekIDftGVSOverloadOwner_var GetGVSOverloadOwner() override { return nullptr; }
};
// Serves as the precondition of the extension, which ties the product's answers to the lifetime of
// an Offer.
int IsStyleOffered() {
  return StyledProduct::isOffered;
}
VEK_EXTENSION(StyledProduct, VekCodeExtension, "PCCMemQemReference")
VEK_ANSWERS(StyledProduct, VekIDftComponentWithGVS)
VEK_PRECONDITION(StyledProduct, IsStyleOffered)

struct StyledView {
  // The members below are initialised in the order of their declaration: the feature is read from
  // the view, and the three interfaces are then taken from the feature. Reordering them would read
  // a member before it is set.
  VekIView_var view;
  VekISpecObject_var feature = VekFields(view).GetFeature("HlrViewattr");
  VekIDftGenView_var generative = feature;
  VekIDftComponentWithGVS_var component = feature;
  VekIDftGenGVSSpecsAccess_var access = feature;

  HRESULT Apply(const char* style) { return VekDftGVSModelerServices::ApplyGVSToView(style, generative); }
  VekUnicodeString Style() {
    VekUnicodeString name;
    access->GetGVSName(name);
    return name;
  }
  int Level() {
    // Stays -1 if the call writes nothing, which cannot be mistaken for a level that a test
    // expects.
    int level = -1;
    VekIGenerSpec_var(view)->GetApproximateLevelOfDetail(&level);
    return level;
  }
  void Override(const char* name, int value) {
    VekIDftGenGVSOverloadAccess_var overloads;
    // A failing ASSERT leaves this helper, not the test that called it, so the test goes on
    // without the override.
    ASSERT_EQ(access->GetGVSOverloadAccess(overloads, true), S_OK);
    EXPECT_EQ(overloads->SetIntegerOverload(name, value), S_OK);
  }
};

// Each test gets a fresh drawing with one view, while the style "Fine" is registered once for the
// whole suite. The drawing has to be declared before the view that is added to it.
struct StyleTest : testing::Test {
  DrawingFixture drawing;
  StyledView front{drawing.AddView(100, 100, "Front")};
  VekIDftGVSManager_var manager = drawing.document->GetSpecContainer();

  static void SetUpTestSuite() {
    std::string path = testing::TempDir() + "Fine.xml";
    // The stream is a temporary, so the file is written out and closed at the end of this
    // statement, before it is registered. The level 12 differs from the 4 of the usual style,
    // which lets tests tell from the level which style is in force.
    std::ofstream(path) << R"(<standard category="generativeparameters" name="Fine"><group name="Drafting">
      <group name="Generate"><text name="HiddenLines">Yes</text><text name="AutoHide">No</text>
      <group name="Approximate"><integer name="LevelOfDetail">12</integer></group></group></group></standard>)";
    ASSERT_EQ(VekStandardFiles::Add(path), "");
  }
};

}  // namespace

TEST_F(StyleTest, AppliedByName) {
  EXPECT_EQ(front.component->GetGVS(), nullptr);
  EXPECT_EQ(front.component->GetGVSTimeStamp(), 0);
  EXPECT_EQ(front.Apply(kUsual), S_OK);
  // Applying the style that is already there reports S_FALSE instead of S_OK.
  EXPECT_EQ(front.Apply(kUsual), S_FALSE);
  EXPECT_EQ(front.Style(), kUsual);
  EXPECT_EQ(front.Level(), 4);

  int stamp = front.component->GetGVSTimeStamp();
  EXPECT_EQ(front.Apply("Fine"), S_OK);
  EXPECT_NE(front.component->GetGVSTimeStamp(), stamp) << "the view has to be generated anew";
  EXPECT_EQ(front.Level(), 12);
  VekIGenerSpec_var parameters = front.view;
  // Without a value of its own the view falls back on its style, where HiddenLines is "Yes"; that
  // is read as mode 1.
  VekFields(front.view).Unset("HiddenLinesMode");
  EXPECT_EQ(parameters->GetHiddenLinesMode(), 1);

  EXPECT_EQ(front.Apply("../drafting/ISO"), E_FAIL);
  EXPECT_EQ(front.component->GetGVS(), nullptr) << "an unknown style leaves none";
  EXPECT_EQ(front.Apply(""), E_INVALIDARG);
}

TEST_F(StyleTest, OverriddenByAView) {
  StyledView top{drawing.AddView(100, 200, "Top")};
  front.Apply("Fine");
  top.Apply("Fine");
  // The override belongs to one view: front reads 7, while top still reads the 12 of the style
  // they share.
  front.Override("Drafting.Generate.Approximate.LevelOfDetail", 7);
  EXPECT_EQ(front.Level(), 7);
  EXPECT_EQ(top.Level(), 12);

  // The first argument receives and the second gives. top has no overrides yet, so there is
  // nothing to hand over and the answer is S_FALSE; the next call goes the other way and brings
  // the 7 to top.
  EXPECT_EQ(VekDftGVSModelerServices::ApplyGVSOverridesToView(front.generative, VekIDftView_var(top.view)),
            S_FALSE);
  EXPECT_EQ(VekDftGVSModelerServices::ApplyGVSOverridesToView(top.generative, VekIDftView_var(front.view)),
            S_OK);
  EXPECT_EQ(top.Level(), 7);
  // With the overrides gone, the value of the style shows again.
  EXPECT_EQ(top.access->RemoveGVSOverloadAccess(), S_OK);
  EXPECT_EQ(top.Level(), 12);
  top.Apply(kUsual);
  EXPECT_EQ(VekDftGVSModelerServices::ApplyGVSOverridesToView(top.generative, VekIDftView_var(front.view)),
            E_FAIL)
      << "they follow different styles";
}

TEST_F(StyleTest, NamedByFileInOlderViews) {
  // Older views keep the file name of their style in a field instead of a link. The name is
  // reported without its extension, and the style object that stands for it refuses AttachTo.
  VekFields(front.feature).SetString("GPSName", "Fine.xml");
  front.Override("Drafting.Generate.Approximate.LevelOfDetail", 9);
  EXPECT_EQ(front.Style(), "Fine");
  EXPECT_EQ(front.component->GetGVS()->AttachTo(front.feature), E_NOTIMPL);

  // Migration replaces the field by a link: the style now lists one user, the field is unset and
  // the override of 9 survives. A second run finds nothing to do and returns S_FALSE.
  EXPECT_EQ(VekDftGVSModelerServices::Migrate(front.generative), S_OK);
  EXPECT_EQ(front.component->GetGVS()->ListUsers(front.feature).Size(), 1);
  EXPECT_FALSE(VekFields(front.feature).IsSet("GPSName"));
  EXPECT_EQ(front.Level(), 9);
  EXPECT_EQ(VekDftGVSModelerServices::Migrate(front.generative), S_FALSE);

  VekFields(front.feature).SetString("GPSName", ".xml");
  // Afterwards GetGVS finds no style, neither through the link that the migration made nor from
  // what was written into the field.
  front.component->GetGVS()->DetachFrom(front.feature);
  EXPECT_EQ(front.component->GetGVS(), nullptr);

  // No style of this name has been registered, so migration fails. It must leave the field as it
  // is, or the name would be lost for a later attempt.
  VekFields(front.feature).SetString("GPSName", "Elsewhere.xml");
  EXPECT_EQ(VekDftGVSModelerServices::Migrate(front.generative), E_FAIL);
  EXPECT_EQ(front.Style(), "Elsewhere") << "it may be there next time";
}

TEST_F(StyleTest, TakenFromTheDrawingWithItsUsers) {
  StyledView top{drawing.AddView(100, 200, "Top")};
  front.Apply("Fine");
  top.Apply("Fine");
  // Two views follow the style, yet the drawing holds it once. It counts as used as long as views
  // follow it.
  ASSERT_EQ(manager->ListEmbededViewStyles().Size(), 1);
  EXPECT_EQ(manager->ListUnusedViewStyles().Size(), 0);
  // Removing the style also releases the views that follow it, so neither is left pointing to a
  // style that the drawing no longer holds.
  EXPECT_EQ(manager->RemoveViewStyleProperties(front.component->GetGVS()), S_OK);
  EXPECT_EQ(front.component->GetGVS(), nullptr);
  EXPECT_EQ(top.component->GetGVS(), nullptr);
  EXPECT_EQ(manager->ListEmbededViewStyles().Size(), 0);
}

TEST_F(StyleTest, ReadOnceInAnUpdate) {
  front.Apply("Fine");
  VekIDftGenGVSAccesCacheManager_var cache = front.feature;
  VekIDftGenGVSReader_var first, second;
  // While the cache is active, the reader fetched first is handed out again, even after another
  // style is applied. One update thus sees the same style from start to end; GetGVSReaderNoCache
  // goes round the cache and gets a different reader.
  cache->SetCacheActive(true);
  EXPECT_EQ(front.access->GetGVSReader(first), S_OK);
  front.Style();
  front.Apply(kUsual);
  EXPECT_EQ(front.access->GetGVSReader(second), S_OK);
  EXPECT_EQ(first, second);
  EXPECT_EQ(front.Style(), "Fine");
  EXPECT_EQ(VekIDftGenGVSSpecsAccessInternal_var(front.feature)->GetGVSReaderNoCache(second), S_OK);
  EXPECT_NE(first, second);
  cache->SetCacheActive(false);
  // The style applied in the meantime is seen once the cache is switched off and emptied.
  cache->ResetCache();
  EXPECT_EQ(front.Style(), kUsual);
}

TEST_F(StyleTest, TakenFromThe3DViewThatIsShown) {
  Assembly assembly;
  VekIDftGenViewLinks_var links;
  ASSERT_EQ(front.generative->GetViewLinks(links.Receive()), S_OK);
  ASSERT_EQ(links->AddPositiveLink(assembly.root), S_OK);
  front.Apply("Fine");
  EXPECT_TRUE(front.component->IsGVSModifiable());
  {
    // From here to the end of the block the linked product has a style of its own. It takes
    // precedence over "Fine", and the view can no longer be given another one.
    StyledProduct::Offer offer;
    EXPECT_FALSE(front.component->IsGVSModifiable());
    EXPECT_EQ(front.Apply(kUsual), E_FAIL);
    EXPECT_EQ(front.Style(), "Of3D");
    EXPECT_EQ(front.component->GetGVSTimeStamp(), 4711);
    // A value of 0 makes the view ignore the stamp of the product, although the style itself still
    // comes from there.
    VekFields(front.feature).SetInteger("TSAlgoComputation", 0);
    EXPECT_NE(front.component->GetGVSTimeStamp(), 4711) << "older views look at their own stamp only";
    // The limit is 6209000: one below it the view reads its own style, and from the limit on that
    // of the product.
    VekFields(front.feature).SetInteger("GenVersion", 6208999);
    EXPECT_EQ(front.Style(), "Fine");
    VekFields(front.feature).SetInteger("GenVersion", 6209000);
    EXPECT_EQ(front.Style(), "Of3D");
    links->AddPositiveLink(assembly.bracketPart.part);
    EXPECT_EQ(front.Style(), "Fine") << "several objects have no common style";
  }
}

TEST_F(StyleTest, FoundAgainAfterSaving) {
  VekUnicodeString path = testing::TempDir() + "styled_drawing";
  front.Apply("Fine");
  front.Override("Drafting.Generate.Approximate.LevelOfDetail", 9);
  drawing.document->Save(path);
  VekDocument_var document = VekDocument::Open(path);
  ASSERT_TRUE(document);
  VekISheet_var sheet = VekGetDrawing(document)->GetSheets()[1];
  // Lists count from 1, so the index Size() picks the last view of the sheet, which is the one the
  // fixture added.
  StyledView reopened{sheet->GetViews()[sheet->GetViews().Size()]};
  EXPECT_EQ(reopened.Style(), "Fine");
  EXPECT_EQ(reopened.Level(), 9);
}

TEST_F(StyleTest, LeavesBordersOfOlderRasterDetailsAlone) {
  constexpr int kUsualThickness = 1, kOfStyle = 7;
  const VekMathPlane plane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
  const Assembly assembly;
  // The two versions lie on either side of the limit. At 5016001 the border keeps thickness 1 in
  // spite of the override, and at 5016002 it takes the 7.
  for (const int version : {5016001, 5016002}) {
    SCOPED_TRACE(version);
    const StyledView mother{drawing.AddView(100, 100, "Mother", plane)};
    VekIGenerSpec_var(mother.view)->SetGenerationMode(VekDrwApproximateMode);
    VekIDftGenViewLinks_var links;
    mother.generative->GetViewLinks(links.Receive());
    links->AddPositiveLink(assembly.root);
    VekIDftGenViewUpdate_var(mother.feature)->UpdateView(1);
    VekIDftView_var made;
    VekIDftGenViewFactory_var(drawing.sheet)
        ->CreateDetailViewFromCircle(300, 100, 1, {20, 10}, 9, VekIDftView_var(mother.view), made.Receive(),
                                     "", 0, nullptr, 0);
    StyledView detail{made};
    detail.Apply(kUsual);
    detail.Override("ViewDressup.Operators.Detail.Thickness", kOfStyle);
    // The version has to be set before the update below, whose result is then examined.
    VekFields(detail.feature).SetInteger("GenVersion", version);
    VekIDftGenViewUpdate_var(detail.feature)->UpdateView(1);
    VekGraphicAttributeSet look;
    VekIUnknownList_var stabilizers;
    VekIDftHRVStabilizer_var border;
    unsigned count = 0;
    VekIHlrView_var(detail.feature)->GetHRVStabilizerList(stabilizers.Receive());
    stabilizers->Count(&count);
    // The border is fetched as the last item, at count - 1 because this list counts from 0. More
    // than one item is required, so that something besides the border was generated.
    ASSERT_GT(count, 1u);
    stabilizers->Item(count - 1, VekIDftHRVStabilizer::ClassId(), border.ReceiveAny());
    ASSERT_EQ(border->GetPrimitiveAttributes(0, &look), S_OK);
    EXPECT_EQ(look.GetThickness(), version < 5016002 ? kUsualThickness : kOfStyle);
  }
}
