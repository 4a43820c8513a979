// From a part to the notes that describe areas with a treatment of their own.
#include "view_spec/technological_areas.h"

#include <gtest/gtest.h>

#include "platform/drafting/annotation_context.h"
#include "platform/features/services.h"
#include "platform/styles/style_services.h"
#include "tests/support/generated.h"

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
};
VEK_EXTENSION(TestAreaNote, VekCodeExtension, "TestAreaNote")
VEK_ANSWERS(TestAreaNote, VekIDftGenRequest)
VEK_ANSWERS(TestAreaNote, VekITPSNoa)

class TestStyle : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(TestStyle, VekDftGenGVSAccessAdpt)
 public:
  static inline const char* mode = "Yes";
  HRESULT GetAttribute(const VekUnicodeString& name, VekUnicodeString& value) override {
    if (name != "TechnologicalAreaGenerationMode") return E_FAIL;
    value = mode;
    return S_OK;
  }
  using VekDftGenGVSAccessAdpt::GetAttribute;
};
VEK_EXTENSION(TestStyle, VekStandalone)
VEK_ANSWERS(TestStyle, VekIDftGenParamAccess)

TEST(TechnologicalAreas, EachNoteAnswersOnceWhereTheStyleWantsAreas) {
  const Bracket bracket;
  const DrawingFixture drawing;
  auto add = [&](VekBaseUnknown* father, const char* list, const char* type) {
    VekISpecObject_var made, owner = father;
    VekOsmSUHandler(type).Instanciate(made, owner->GetFeatContainer());
    if (!owner->GetAttribute(list)) owner->AddListAttribute(list, VekComponentAttribute);
    VekFields(owner).AddFeature(list, made);
    return made;
  };
  const VekISpecObject_var set = add(bracket.part, "AnnotationSets", "TestAnnotationSet");
  const VekISpecObject_var note = add(set, "Notes", "TestAreaNote");
  add(set, "Notes", "TestAreaNote");

  const VekIView_var view = drawing.AddView(100, 100, "View");
  const VekUnicodeString name = "DefaultGenerativeStyle";
  GenerationOf(view)->SetGPSName(&name);
  VekDftGenContext_var context = new VekDftGenContext;
  const VekIUnknownList_var views = new VekIUnknownListImpl;
  views->Add(0, GenerationOf(view));
  context->SetViews(views);
  const VekIDftGenParamAccess_var style = new TestStyle;
  context->SetGenParamAccess(style);

  const VekHandle<VekEDftGenHatchAreaReq> request = new VekEDftGenHatchAreaReq;
  EXPECT_EQ(request->SetPart(bracket.plate), E_FAIL);
  ASSERT_EQ(request->SetPart(bracket.part), S_OK);
  VekDftGenRequestWithMatrix* children = nullptr;
  int count = 0;
  ASSERT_EQ(request->GetGenRequest(context, &children, &count), S_OK);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(VekISpecObject_var(children[0].GetGenRequest()), note);
  EXPECT_TRUE(children[1].GetTransfo());
  delete[] children;

  TestStyle::mode = "No";
  EXPECT_EQ(request->GetGenRequest(context, &children, &count), E_FAIL);
  TestStyle::mode = "Yes";
  VekUnicodeString path;
  VekIDftGenParamAccess_var(request)->GetPathToObject(&path);
  EXPECT_EQ(path, "FunctionalTolerancingAndAnnotation.NoteObjectAttribute.TechnologicalAreaGeneration");
}
