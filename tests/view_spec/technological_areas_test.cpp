// From a part to the notes that describe areas with a treatment of their own.
#include "view_spec/technological_areas.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "platform/drafting/annotation_context.h"
#include "platform/features/services.h"
#include "platform/styles/style_services.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

// Makes up two feature types, a set that owns a list of notes and the note itself, so that the
// classes below can be attached to them by name.
VEK_FEATURE_TYPES(technological_areas_test,
                  {.name = "TestAnnotationSet",
                   .attributes = {{.name = "Notes", .kind = VekComponentAttribute, .list = true}}},
                  {.name = "TestAreaNote"})

class TestAnnotationSet : public VekITPSSet {
  VEK_COMPONENT(TestAnnotationSet)
};
VEK_EXTENSION(TestAnnotationSet, VekCodeExtension, "TestAnnotationSet")
VEK_ANSWERS(TestAnnotationSet, VekITPSSet)

class TestAreaNote : public VekDftGenRequestAdpt, public VekITPSNoa {
  VEK_COMPONENT(TestAreaNote, VekDftGenRequestAdpt)
 public:
  // Holds the identity of each note that was asked, so one asked several times in an update counts
  // once. It is shared by all notes and has to be emptied before each pass.
  static inline std::set<const void*> asked;
  HRESULT GetGenRequest(VekDftGenContext*, VekDftGenRequestWithMatrix**, int*) override {
    asked.insert(GetImpl(0));
    // Being asked is all that matters here; failing contributes no request and leaves the caller's
    // array and count untouched.
    return E_FAIL;
  }
};
VEK_EXTENSION(TestAreaNote, VekCodeExtension, "TestAreaNote")
VEK_ANSWERS(TestAreaNote, VekIDftGenRequest)
VEK_ANSWERS(TestAreaNote, VekIDftPublicGenRequest)
VEK_ANSWERS(TestAreaNote, VekITPSNoa)

class TestStyle : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(TestStyle, VekDftGenGVSAccessAdpt)
 public:
  // Static, so a test can change the answer of a style that is already part of a context.
  static inline const char* mode = "Yes";
  // Knows a single attribute and fails for any other. Overriding this overload would hide the
  // others of the base class, hence the using declaration after it.
  HRESULT GetAttribute(const VekUnicodeString& name, VekUnicodeString& value) override {
    if (name != "TechnologicalAreaGenerationMode") return E_FAIL;
    value = mode;
    return S_OK;
  }
  using VekDftGenGVSAccessAdpt::GetAttribute;
};
VEK_EXTENSION(TestStyle, VekStandalone)
VEK_ANSWERS(TestStyle, VekIDftGenParamAccess)

static VekISpecObject_var Add(VekBaseUnknown* father, const char* list, const char* type) {
  VekISpecObject_var made, owner = father;
  VekOsmSUHandler(type).Instanciate(made, owner->GetFeatContainer());
  if (!owner->GetAttribute(list)) owner->AddListAttribute(list, VekComponentAttribute);
  VekFields(owner).AddFeature(list, made);
  return made;
}

TEST(TechnologicalAreas, ViewsAskEachNoteWhenTheirStyleWantsAreas) {
  const std::string path = testing::TempDir() + "WithAreas.xml";
  std::ofstream(path) << R"(<standard category="generativeparameters" name="WithAreas">
    <group name="FunctionalTolerancingAndAnnotation"><group name="NoteObjectAttribute">
    <group name="TechnologicalAreaGeneration"><text name="TechnologicalAreaGenerationMode">Yes</text>
    </group></group></group></standard>)";
  ASSERT_EQ(VekStandardFiles::Add(VekUnicodeString(path)), "");
  const Bracket bracket;
  const VekISpecObject_var set = Add(bracket.part, "AnnotationSets", "TestAnnotationSet");
  for (int i = 0; i < 2; ++i) Add(set, "Notes", "TestAreaNote");
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  // The usual style asks no note, the one registered above asks both. Each style gets a view of
  // its own.
  for (const auto& [style, count] : {std::pair("DefaultGenerativeStyle", 0u), std::pair("WithAreas", 2u)}) {
    const VekIView_var view = drawing.AddView(100, 100, "View");
    const VekUnicodeString name = style;
    EXPECT_EQ(GenerationOf(view)->SetGPSName(&name), S_OK);
    TestAreaNote::asked.clear();
    // Shows that the view was really generated. Otherwise the count of 0 for the usual style would
    // also be met by an update that did nothing.
    EXPECT_GT(ChangedView(view, product.root).Feature()->GetDrawItemList().Size(), 10);
    EXPECT_EQ(TestAreaNote::asked.size(), count) << style;
  }
}

TEST(TechnologicalAreas, EachNoteAnswersOnceWhereTheStyleWantsAreas) {
  const Bracket bracket;
  const DrawingFixture drawing;
  const VekISpecObject_var set = Add(bracket.part, "AnnotationSets", "TestAnnotationSet");
  const VekISpecObject_var note = Add(set, "Notes", "TestAreaNote");
  Add(set, "Notes", "TestAreaNote");

  const VekIView_var view = drawing.AddView(100, 100, "View");
  // The view itself names the style under which the test before saw no note asked. That two
  // requests come back nevertheless is due to the TestStyle in the context.
  const VekUnicodeString name = "DefaultGenerativeStyle";
  GenerationOf(view)->SetGPSName(&name);
  VekDftGenContext_var context = new VekDftGenContext;
  const VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, GenerationOf(view));
  context->SetViews(views);
  const VekIDftGenParamAccess_var style = new TestStyle;
  context->SetGenParamAccess(style);

  const VekHandle<VekEDftGenHatchAreaReq> request = new VekEDftGenHatchAreaReq;
  // A plate inside the part is refused; the request wants the part itself.
  EXPECT_EQ(request->SetPart(bracket.plate), E_FAIL);
  ASSERT_EQ(request->SetPart(bracket.part), S_OK);
  VekDftGenRequestWithMatrix* children = nullptr;
  int count = 0;
  ASSERT_EQ(request->GetGenRequest(context, &children, &count), S_OK);
  // One child for each note, in the order in which they were added to the set, and each entry
  // examined has what it needs: the first its note, the second a transformation.
  ASSERT_EQ(count, 2);
  EXPECT_EQ(VekISpecObject_var(children[0].GetGenRequest()), note);
  EXPECT_TRUE(children[1].GetTransfo());
  // The array was allocated by the request and belongs to the caller.
  delete[] children;

  // The same request and context now fail, since the style is asked anew at each call. The mode is
  // static and is set back afterwards, or it would carry over to other users of TestStyle.
  TestStyle::mode = "No";
  EXPECT_EQ(request->GetGenRequest(context, &children, &count), E_FAIL);
  TestStyle::mode = "Yes";
  VekUnicodeString path;
  VekIDftGenParamAccess_var(request)->GetPathToObject(&path);
  // The groups are the same as in the style file of the first test, joined by dots from the
  // outside in.
  EXPECT_EQ(path, "FunctionalTolerancingAndAnnotation.NoteObjectAttribute.TechnologicalAreaGeneration");
}
