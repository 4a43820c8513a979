// The standards and view styles that a drawing holds.
#include "platform/styles/standards.h"

#include <gtest/gtest.h>

#include "platform/annotation/texts.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/styles/style_services.h"
#include "tests/support/drawings.h"
#include "tests/support/features.h"

VEK_MODULE()

struct Drawing : FeatureDocument {
  VekDrwCont_var drawn = new VekDrwCont;
  // Replaces the document and container of the base by those of a drawing. drawn, container and
  // the container in the document are one object, and drawn keeps its own type, from which the
  // tests get the standard manager.
  Drawing() {
    document = new VekDocument("VekDrawing");
    container = drawn;
    document->AddContainer(drawn);
  }
};

TEST(Standards, ADrawingKeepsWhatItUses) {
  Drawing drawing, other;
  // The manager is another interface of the drawing's container, so each drawing has its own set
  // of standards.
  VekIStandardManager_var manager = drawing.drawn, copies = other.drawn;
  ASSERT_TRUE(manager);
  // The part before the colon is the category, the part after it the name of the standard.
  const VekUnicodeString key = "generativeparameters:DefaultGenerativeStyle";
  EXPECT_EQ(manager->ImportStandard(key, nullptr), S_OK);
  // S_FALSE also counts as success for SUCCEEDED, so the exact value is compared to tell "already
  // there" from "imported".
  EXPECT_EQ(manager->ImportStandard(key, nullptr), S_FALSE) << "it is there already";
  EXPECT_TRUE(FAILED(manager->ImportStandard("generativeparameters:Nobody", nullptr)));
  EXPECT_TRUE(FAILED(manager->ImportStandard("../../etc:passwd", nullptr)));
  // With a manager as second argument the standard comes from that drawing; with null, as above,
  // no source drawing is given.
  EXPECT_EQ(copies->ImportStandard(key, manager), S_OK);
  VekListValVekUnicodeString keys;
  copies->ListStandards(keys);
  ASSERT_EQ(keys.Size(), 1);
  EXPECT_EQ(keys[1], key);

  VekISpecObject_var view = drawing.Make("HlrViewFeat");
  // Lists count from 1, and the style imported above is the first of its category.
  VekIDftGVSProperties_var style =
      VekIDftStdPropsManager_var(manager)->ListProperties("generativeparameters")[1];
  EXPECT_EQ(style->AttachTo(view), S_OK);
  // Attaching the same view again succeeds, but it is still counted as one user.
  EXPECT_EQ(style->AttachTo(view), S_OK);
  EXPECT_EQ(style->ListUsers(nullptr).Size(), 1);
  VekDibProtectedServices::DeleteSpecAndConnection(view);
  EXPECT_EQ(style->ListUsers(nullptr).Size(), 0) << "a deleted view follows no style";
}

TEST(Standards, OneIsAlwaysInForce) {
  Drawing drawing;
  VekISpecObject_var view = drawing.Make("View");
  // Nothing was imported into this drawing, and the view still gets a standard.
  VekIDftStandard_var standard = VekIDftElementWithStandard_var(view)->GetStandard();
  ASSERT_TRUE(standard);
  int index = 0, type = 0, count = 0;
  double width = 0;
  VekUnicodeString pattern;
  // The index read here is the input of the next call: the standard names a thickness by number,
  // and LineThickness.mm turns that number into a width, 0.35.
  EXPECT_EQ(standard->GetInteger("View.Generation.ThicknessIndex", index), S_OK);
  EXPECT_EQ(standard->GetDouble("LineThickness.mm", index, width), S_OK);
  // An exact comparison of doubles is sound here, as the value is read and not computed: the same
  // decimal text gives the same double.
  EXPECT_EQ(width, 0.35);
  EXPECT_EQ(standard->GetString("View.Generation.MaterialCutPattern", pattern), S_OK);
  EXPECT_EQ(pattern, "Material");
  EXPECT_EQ(standard->GetParameterInfo("General.AllowedToleranceFormats", type, count), S_OK);
  EXPECT_EQ(type, 6);
  EXPECT_EQ(standard->GetListSize("Patterns.AngleList", count), S_OK);
  EXPECT_EQ(count, 10);
  // A list that does not exist is a failure, not a list of size 0.
  EXPECT_TRUE(FAILED(standard->GetListSize("Patterns.NoSuchList", count)));
}

TEST(Standards, OverloadsWinAndGoWithTheStyle) {
  Drawing drawing;
  VekISpecObject_var view = drawing.Make("View"), feature = drawing.Make("HlrViewFeat");
  // Ties the feature to the view. The overloads are written through the feature, but it is the
  // view that hands them out and resets them, so both must belong together.
  view->GetAttribute("HlrViewattr")->SetSpecObject(feature);
  VekIDftGVSOverloadOwner_var owner = view;
  ASSERT_TRUE(owner);
  EXPECT_FALSE(owner->GetGVSOverload());
  VekIDftGenGVSOverloadAccess_var overloads;
  // The view had no overload a moment ago; with true, one is made for it.
  ASSERT_EQ(VekDftGVSOverloadServices::GetGVSOverloadAccess(feature, true, overloads.Receive()), S_OK);
  overloads->SetStringOverload("Generate.Fillets", "None");
  // A second value for the same name replaces the first, so "Symbolic" is what the reader finds.
  overloads->SetStringOverload("Generate.Fillets", "Symbolic");
  overloads->SetTripleOverload("Generate.ShadedBackground.OperatorsColor", 1, 2, 3);
  overloads->SetRealOverload("ViewDressup.GeneratedGeometry.HandDrawnEdges.Step", 0.1);

  VekHandle<VekDftGenGVSReaderImpl> reader = new VekDftGenGVSReaderImpl;
  // The style was not imported into this drawing beforehand, and the reader is bound to it all the
  // same.
  ASSERT_EQ(reader->DefineAccess("DefaultGenerativeStyle", VekIStandardManager_var(drawing.drawn)), S_OK);
  reader->SetOverload(owner->GetGVSOverload());
  // Gives an empty text both for a name that is not found and for a value that cannot be read as
  // text.
  auto text = [&](const char* name) {
    VekUnicodeString value;
    const VekStyleValue* found = reader->Find(name);
    return found && found->Read(value) ? value.ToStdString() : "";
  };
  // Overloads are named without the leading "Drafting." that the reader expects. Fillets has an
  // overload and takes it; Patterns has none and falls back on the style's "Yes".
  EXPECT_EQ(text("Drafting.Generate.Fillets"), "Symbolic");
  EXPECT_EQ(text("Drafting.Generate.Patterns"), "Yes");
  double step = 0;
  reader->Find("Drafting.ViewDressup.GeneratedGeometry.HandDrawnEdges.Step")->Read(step);
  EXPECT_EQ(step, 0.1);
  owner->ResetGVSOverload();
  EXPECT_FALSE(owner->GetGVSOverload());
  // The reader was handed the overload separately, so resetting the owner is not enough: it must
  // be given null before the style's own "Boundaries" is expected again.
  reader->SetOverload(nullptr);
  EXPECT_EQ(text("Drafting.Generate.Fillets"), "Boundaries");
}

// A callout as far as styles go: one text.
class StyledText : public VekDftElementWithStyle {
  VEK_COMPONENT(StyledText, VekDftElementWithStyle)
 public:
  explicit StyledText(const VekIDrwText_var& text) : text_(text) {}
  // Passes on the font found under "Text.Font" in the style and nothing else; the second argument
  // is not used.
  HRESULT ApplyStyle(VekIDftStyle* style, VekBaseUnknown*) override {
    return SetFontProperties(style, "Text.Font", VekIDrwTextProperties_var(text_));
  }
  HRESULT GetStyleTypes(char16_t***, int*) override { return E_NOTIMPL; }

 private:
  VekIDrwText_var text_;
};
VEK_EXTENSION(StyledText, VekStandalone)
VEK_ANSWERS(StyledText, VekIDftElementWithStyle)

TEST(Standards, DressNewElements) {
  DrawingFixture drawing;
  VekIDrwText_var text = VekIDrwAnnotationFactory_var(drawing.AddView(0, 0, "View"))->CreateText(0, 0, "A");
  // The element is a mere wrapper that is not in the drawing. The effect is therefore checked on
  // the text it holds.
  VekBaseUnknown_var element = new StyledText(text);
  EXPECT_EQ(VekDftStyleToolbox::ApplyStyle(element, "DetailCallout"), S_OK);
  double size = 0;
  VekIDrwTextProperties_var(text)->GetFontSize(size);
  EXPECT_EQ(size, 5);
  EXPECT_EQ(VekFields(text).GetString("FontName"), "ISO 3098");
  // An unknown style is reported as a failure and not passed over.
  EXPECT_TRUE(FAILED(VekDftStyleToolbox::ApplyStyle(element, "NoSuchCallout")));
}
