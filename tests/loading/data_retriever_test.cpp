/*
 * Runs VekDrwGenDataRetriever on views of a small assembly and checks which placed bodies, boxes
 * and requests for loading come out of it. Most tests change the links, the model or the clipping
 * and then call Retrieve, which builds a fresh context and gathers the answer, the instances and
 * the box in a Found. Found::At then looks an instance up by the place of its origin. Three test
 * components take the place of platform services to say how much is loaded and to note who is
 * asked to load more. They are steered through statics that outlive a test, so whoever changes
 * these has to set them back.
 */
#include "loading/data_retriever.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "host/examples.h"
#include "links/generation_context.h"
#include "loading/generative_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "platform/products/loading.h"
#include "platform/runtime/events.h"
#include "startup/view_errors.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"
#include "view_result/view_result.h"

// Representations of which little is loaded: the platform itself always has them whole.
class TestLoadMode : public PLMIRepresentationLoadMode {
  VEK_COMPONENT(TestLoadMode)
 public:
  static inline int mode = 0;  // 0: as the platform says
  HRESULT GetLoadMode(int* out) override {
    *out = mode;
    return S_OK;
  }
};
// The mode itself is the condition: 0 keeps TestLoadMode out of the way, and any other value lets
// it answer.
static int IsLoadModeTested() {
  return TestLoadMode::mode;
}
VEK_EXTENSION(TestLoadMode, VekCodeExtension, "QemRepOccurrence")
VEK_ANSWERS(TestLoadMode, PLMIRepresentationLoadMode)
VEK_PRECONDITION(TestLoadMode, IsLoadModeTested)

// Whoever is to be loaded further is asked for this interface.
class TestSwitch : public VekIPsiRepresentationLoadMode {
  VEK_COMPONENT(TestSwitch)
 public:
  static inline std::set<std::string> switched;
};
// Uses the precondition as a hook: it notes who was asked for the interface and then returns 0 in
// every case, so TestSwitch itself is not given out. While the mode is 0 nothing is noted, which
// keeps the set empty during the other tests.
static int NoteSwitch(VekBaseUnknown* representation) {
  if (TestLoadMode::mode)
    TestSwitch::switched.insert(VekIAlias_var(representation)->GetAlias().ToStdString());
  return 0;
}
VEK_EXTENSION(TestSwitch, VekCodeExtension, "PCCMemQemRepReference")
VEK_ANSWERS(TestSwitch, VekIPsiRepresentationLoadMode)
VEK_PRECONDITION(TestSwitch, NoteSwitch)

// It would rather ask the user.
class TestSwitchEngine : public VekIOmiSwitchEngine {
  VEK_COMPONENT(TestSwitchEngine)
 public:
  // When set, ComputeOperations still hands out its operations but answers S_FALSE in place of
  // S_OK.
  static inline bool asks = false;
  HRESULT SetRules(const VekOmbLoadingModeRuleSet&) override { return S_OK; }
  HRESULT AddObject(VekIPsiRepresentationLoadMode* representation) override {
    operations_.push_back(std::make_unique<VekOmbSwitchOperation>(representation, "", ""));
    return S_OK;
  }
  HRESULT ComputeOperations(VekListPtrVekOmbSwitchOperation& operations) override {
    // The list gets plain pointers. The engine keeps the operations, so they are valid only as
    // long as it lives.
    for (const auto& operation : operations_) operations.Append(operation.get());
    return asks ? S_FALSE : S_OK;
  }
  HRESULT Run(VekListPtrVekOmbSwitchOperation&) override { return S_OK; }

 private:
  std::vector<std::unique_ptr<VekOmbSwitchOperation>> operations_;
};
VEK_EXTENSION(TestSwitchEngine, VekStandalone)
VEK_ANSWERS(TestSwitchEngine, VekIOmiSwitchEngine)
VekBaseUnknown* CreateTestSwitchEngine() {
  return new TestSwitchEngine;
}

namespace {

// Holds all that one retrieval gave. Pointers from At are borrowed from instances and must not be
// used after the Found is gone.
struct Found {
  HRESULT answer;
  DocumentInstances instances;
  VekMathBox box;
  bool boxIsIncomplete;

  // What stands at that place; null when nothing does.
  const VekDocumentInstance* At(const VekMathVector& place) const {
    // Only the origin is compared, not the orientation: for a bolt placed at (30, 30, 22) the
    // point (0, 0, 0) lands on kFirstBolt. If two instances shared an origin, the first in the
    // list would be returned.
    for (const auto& instance : instances)
      if ((instance->GetTransformation() * VekMathPoint()).DistanceTo(VekMathPoint() + place) < 1e-6)
        return instance.get();
    return nullptr;
  }
};
// Does not check the answer itself, so that tests can also look at retrievals that fail. The
// filter mask decides which operators of the view count; with 0, a clipping of the view is not
// asked for.
Found Retrieve(const VekIView_var& view, int filterMask = 0, int representationMode = VekDftExact) {
  VekDftGenContext_var context;
  NewGenContext(view, context.Receive(), nullptr, true);
  context->SetRepresentationMode(representationMode);
  context->AddProjectionPlane(VekMathPlane());
  VekHandle<VekDrwGenDataRetriever> retriever =
      new VekDrwGenDataRetriever(LinksOf(view), *context, filterMask);
  // RetrieveData has to run first, as the instances and the box are its results. The instances are
  // taken out of the retriever and live on in the Found.
  Found found{retriever->RetrieveData(), {}, {}, false};
  found.instances = retriever->TakePartInstances();
  found.box = retriever->GetBoundingBox(&found.boxIsIncomplete);
  return found;
}

// Measures the first solid only. A null instance, as At returns for an empty place, or one without
// solids leaves the box as it was constructed.
double HeightOf(const VekDocumentInstance* instance) {
  VekMathBox box;
  if (instance && !instance->GetSolids().empty()) instance->GetSolids()[0]->Body->GetBoundingBox(box);
  return box.GetZMax() - box.GetZMin();
}

// Where the four instances of the assembly have their origins. The places have to differ from each
// other, or At could not tell the instances apart.
const VekMathVector kBase(0, 0, 0), kBracket(20, 20, 12), kFirstBolt(30, 30, 22), kSecondBolt(110, 70, 0);

class DataRetrieverTest : public testing::Test, protected DrawingFixture {
 protected:
  // The base class is built before the members, so AddView can be used in their initializers
  // below. The view has to be declared before the links that are read from it.
  DataRetrieverTest() { links->AddPositiveLink(assembly.root); }
  // The view shows what lies in the circle only.
  void Clip(double x, double y, double radius) {
    const double origin[3] = {}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, center[] = {x, y};
    VekISketch_var profile = VekISketchFactory_var(document->GetSpecContainer())->CreateSketch(origin, u, v);
    VekI2DWFFactory_var(profile)->CreateCircle(center, radius);
    // A failed assertion leaves only this helper, and the calling test goes on. The clipping
    // counts in retrievals that are given VekDrwFilter::kProfiles.
    ASSERT_EQ(VekIGenerSpec_var(view)->CreateClipping(profile, AddView(0, 0, "Mother"), 0), S_OK);
  }

  Assembly assembly;
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenViewLinks_var links = LinksOf(view);
};

TEST_F(DataRetrieverTest, FindsPlacedBodies) {
  const Found found = Retrieve(view);
  ASSERT_EQ(found.answer, S_OK);
  ASSERT_EQ(found.instances.size(), 4u);
  for (const VekMathVector& place : {kBase, kBracket, kFirstBolt, kSecondBolt}) {
    const VekDocumentInstance* instance = found.At(place);
    ASSERT_TRUE(instance);
    ASSERT_EQ(instance->GetSolids().size(), 1u);
    EXPECT_TRUE(instance->GetSolids()[0]->Body);
    EXPECT_TRUE(instance->GetDftLinkableObject());
  }
  EXPECT_NEAR(found.box.GetXMin(), 0, 1e-3);
  EXPECT_NEAR(found.box.GetXMax(), 140, 1e-3);
  // The base plate is 12 thick, and the bracket on top of it is 25 high, which makes 37.
  EXPECT_NEAR(found.box.GetZMax(), 12 + 25, 1e-3);

  // One bolt, placed twice: the body is not copied.
  const auto& first = found.At(kFirstBolt)->GetSolids()[0];
  const auto& second = found.At(kSecondBolt)->GetSolids()[0];
  EXPECT_NE(first, second);
  EXPECT_TRUE(first->Body->IsEqual(second->Body));
  // The two bolts share a body but are different things to link to. Otherwise what is drawn of one
  // could not be told from the other.
  EXPECT_FALSE(
      found.At(kFirstBolt)->GetDftLinkableObject()->Compare(found.At(kSecondBolt)->GetDftLinkableObject()) ==
      S_OK);
}

// As exact and as raster views ask for them. A turned disk needs no more room than any other.
TEST_F(DataRetrieverTest, BodiesAndPicturesAreMeasuredWhereTheyStand) {
  // The disk has a radius of 10 and is turned by 45 degrees. Turning its bounding box instead of
  // the disk would give about 14.1 for the greatest x, well outside the tolerance of 0.1.
  ExamplePart disk("Disk");
  disk.factory->CreatePad(ExampleSketch(disk, 0).AddCircle(0, 0, 10), 5);
  disk.Update();
  const VekIPrdObject_var product = VekProductServices::CreateProduct(assembly.document, "Disk"),
                          turned = VekProductServices::CreateProduct(assembly.document, "Turned");
  VekProductServices::AddRepresentation(product, disk.document);
  VekProductServices::AddInstance(
      turned, product, VekMathTransformation(VekPI / 4, VekMathPoint(), VekMathDirection(0, 0, 1)));
  // The fixture has linked the whole assembly, whose four instances would be found as well.
  links->RemoveAllLinks();
  links->AddPositiveLink(turned);
  for (const int mode : {VekDftExact, VekDftVisualisation}) {
    SCOPED_TRACE(mode);
    const Found found = Retrieve(view, 0, mode);
    ASSERT_EQ(found.instances.size(), 1u) << "once, though part and representation both could show it";
    EXPECT_EQ(found.instances[0]->GetSolids()[0]->Rep.Get() != nullptr, mode == VekDftVisualisation);
    EXPECT_NEAR(found.box.GetXMax(), 10, 0.1);
    EXPECT_NEAR(found.box.GetYMin(), -10, 0.1);
  }
}

TEST_F(DataRetrieverTest, PlainInstancesStandForWhatTheyPlace) {
  links->RemoveAllLinks();
  // This links the instance itself and not an occurrence of it. Its place within the assembly has
  // to be found all the same.
  ASSERT_EQ(links->AddPositiveLink(assembly.bracket), S_OK);
  const Found found = Retrieve(view);
  ASSERT_EQ(found.instances.size(), 1u);
  EXPECT_TRUE(found.At(kBracket));
  EXPECT_EQ(VekIDftGenViewUpdate_var(GenerationOf(view))->UpdateView(1), S_OK);
  EXPECT_TRUE(GenerationOf(view)->IsHlrViewUpToDate());
}

// In the coordinates of what all that they show has in common: there lies their plane, too.
TEST_F(DataRetrieverTest, OlderViewsStandToTheirReference) {
  // A further product places the assembly 1000 along x. Both shown objects lie in that group, so
  // the bracket is expected at (20, 20, 12) and not at (1020, 20, 12).
  const VekIPrdObject_var top = VekProductServices::CreateProduct(assembly.document, "Top"),
                          group = VekProductServices::AddInstance(
                              top, assembly.root, VekMathTransformation(VekMathVector(1000, 0, 0)));
  links->RemoveAllLinks();
  VekFields(VekISpecObject_var(links)->GetFather()).SetBoolean("GenOldPosition", true);
  const VekBaseUnknown_var shown[] = {FindOccurrence(top, {group, assembly.bracket}),
                                      FindOccurrence(top, {group, assembly.firstBolt})};
  for (const VekBaseUnknown_var& object : shown) links->AddPositiveLink(object);
  const Found found = Retrieve(view);
  ASSERT_EQ(found.instances.size(), 2u);
  for (const VekBaseUnknown_var& object : shown) {
    VekMathTransformation place;
    // The toolbox works the place out by itself and has to agree with the retriever. Subtracting
    // the origin turns the point into the vector that At takes.
    ASSERT_EQ(VekDrwGenerativeToolBoxImpl().GetTransfoFromElemAccordingToView(view, object, place), S_OK);
    EXPECT_TRUE(found.At(place * VekMathPoint() - VekMathPoint()));
  }
  EXPECT_TRUE(found.At(kBracket));
}

TEST_F(DataRetrieverTest, FollowsTheModel) {
  // The Found is a temporary that lives until the end of this statement, which is long enough for
  // the borrowed instance to be measured.
  EXPECT_NEAR(HeightOf(Retrieve(view).At(kBase)), 12, 1e-3);
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(30, 30, 60)));
  VekProductServices::Remove(assembly.secondBolt);
  VekFields(assembly.bracketPart.boss).SetDouble("Length", 30);
  // A wider hole does not change the height of the bracket. Only the comparison of the bodies at
  // the end can tell that it has arrived.
  VekFields(assembly.bracketPart.hole).SetDouble("Diameter", 9);
  assembly.bracketPart.Update();
  const Found found = Retrieve(view);
  EXPECT_EQ(found.instances.size(), 3u);
  EXPECT_TRUE(found.At(VekMathVector(30, 30, 60)));
  EXPECT_FALSE(found.At(kFirstBolt));
  EXPECT_FALSE(found.At(kSecondBolt));
  // The bracket was 25 high; 10 of the new height lie below the boss, and the boss now adds 30.
  EXPECT_NEAR(HeightOf(found.At(kBracket)), 40, 1e-3);
  EXPECT_TRUE(found.At(kBracket)->GetSolids()[0]->Body->IsEqual(assembly.bracketPart.GetBody()));
}

TEST_F(DataRetrieverTest, LeavesOutHiddenInstances) {
  VekVisPropertiesValues hidden;
  hidden.SetShowAttr(VekHidden);
  // The looks are set on one instance and not on the part, so the second place of the same bolt
  // stays visible.
  VekProductServices::SetLooks(assembly.firstBolt, hidden);
  const Found found = Retrieve(view);
  EXPECT_EQ(found.instances.size(), 3u);
  EXPECT_FALSE(found.At(kFirstBolt));
  EXPECT_TRUE(found.At(kSecondBolt)) << "only one of the two places is hidden";
}

TEST_F(DataRetrieverTest, LeavesOutWhatTheOperatorsCutAway) {
  // The circle lies around the second bolt. The first one is about 89 away from its centre and
  // drops out, while the bracket and the base plate are larger than the circle and stay to be cut.
  Clip(110, 70, 12);
  const Found found = Retrieve(view, VekDrwFilter::kProfiles);
  EXPECT_EQ(found.instances.size(), 3u);
  EXPECT_FALSE(found.At(kFirstBolt));
  for (const auto& [place, liesInside] : {std::pair(kSecondBolt, true), {kBracket, false}, {kBase, false}}) {
    const VekDocumentInstance* instance = found.At(place);
    ASSERT_TRUE(instance);
    EXPECT_EQ((instance->GetSolids()[0]->Flags & VekDrwSolStruct::kExcluded) != 0, liesInside)
        << "what lies inside need not be cut";
  }
}

TEST_F(DataRetrieverTest, BoxOfWhatWasCutAway) {
  // Only the base plate reaches into this circle. With the field set, the box still counts what
  // was left out, up to z = 37. Without it the box ends at the top of the plate, z = 12, and is
  // reported as incomplete.
  Clip(130, 50, 6);
  for (bool counts : {true, false}) {
    VekFields(GenerationOf(view)).SetBoolean("NewBBoxComputationWhenFiltering", counts);
    const Found found = Retrieve(view, VekDrwFilter::kProfiles);
    EXPECT_EQ(found.instances.size(), 1u);
    EXPECT_NEAR(found.box.GetZMax(), counts ? 12 + 25 : 12, 1e-3);
    EXPECT_NE(found.boxIsIncomplete, counts);
  }
}

TEST_F(DataRetrieverTest, LoadsWhatItNeeds) {
  using Names = std::set<std::string>;
  const Names all{"Base plate", "Bracket", "Bolt"};
  // Runs one retrieval under the given mode and returns the names noted during it. The mode is set
  // back, and the set is emptied by the exchange, so that each call starts afresh.
  auto switchedFrom = [&](int mode, int filterMask = 0) {
    TestLoadMode::mode = mode;
    Retrieve(view, filterMask);
    TestLoadMode::mode = 0;
    return std::exchange(TestSwitch::switched, {});
  };
  VekIGenerSpec_var parameters = view;
  // Threads are switched off first, because they alone make the geometry mode insufficient further
  // down.
  parameters->SetExtractionMode("VekIDrwThread", false);
  EXPECT_EQ(switchedFrom(VekIPrdWorkMode::VisualisationMode), all);
  EXPECT_EQ(switchedFrom(VekIPrdWorkMode::GeometryMode), Names());
  parameters->SetExtractionMode("VekIDrwThread", true);
  EXPECT_EQ(switchedFrom(VekIPrdWorkMode::GeometryMode), all) << "threads stand in no geometry";
  EXPECT_EQ(switchedFrom(VekIPrdWorkMode::EditionMode), Names());
  Clip(130, 50, 6);
  // The bracket and the bolts lie outside the circle, and what is filtered out must not be loaded.
  EXPECT_EQ(switchedFrom(VekIPrdWorkMode::VisualisationMode, VekDrwFilter::kProfiles), Names{"Base plate"});
}

TEST_F(DataRetrieverTest, ATestRunNamesWhatSomebodyShouldLoad) {
  VekFillDictionary::RegisterFunctionCreation("VekOmbSwitchEngine", CreateTestSwitchEngine);
  TestLoadMode::mode = VekIPrdWorkMode::VisualisationMode;
  TestSwitchEngine::asks = true;
  EXPECT_EQ(Retrieve(view).answer, S_OK) << "the engine itself asks the user";
  // The same retrieval that succeeded above now has to throw and to name the parts on the error
  // stream. The variable is the only thing that changed.
  setenv("BRQ_XTU_IN", "1", 1);
  testing::internal::CaptureStderr();
  EXPECT_THROW(Retrieve(view), VekErrorPtr<VekDrwViewError>);
  const std::string log = testing::internal::GetCapturedStderr();
  for (const char* name : {"Bracket", "Bolt", "Base plate"}) EXPECT_NE(log.find(name), std::string::npos);
  // The expectations above do not end the test when they fail, so this cleaning up is reached.
  // With ASSERT macros it could be skipped, and later tests would run with the variable and the
  // statics still set.
  unsetenv("BRQ_XTU_IN");
  TestSwitchEngine::asks = false;
  TestLoadMode::mode = 0;
}

TEST_F(DataRetrieverTest, ShowsWhatTheLinksSay) {
  links->RemoveAllLinks();
  // A view without links is reported by the answer and does not count as an empty success.
  EXPECT_NE(Retrieve(view).answer, S_OK);
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(assembly.root)->GetRootOccurrence(root.Receive());
  // Each link names an occurrence by its path below the root, here a single instance, so only the
  // two linked ones may be found.
  for (const VekIPrdObject_var& shown : {assembly.bracket, assembly.secondBolt})
    links->AddPositiveLink(VekPLMOccurrenceWrapper(root, VekListValVekIPrdObject_var{shown}).GetOccurrence());
  const Found found = Retrieve(view);
  EXPECT_EQ(found.answer, S_OK);
  EXPECT_EQ(found.instances.size(), 2u);
  EXPECT_TRUE(found.At(kSecondBolt));
}

TEST(DataRetriever, AfterSavingAndReopening) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "data_retriever";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  VekUnicodeString identifiers[3];
  {
    Assembly assembly;
    DrawingFixture drawing;
    LinksOf(drawing.AddView(100, 100, "Bolt"))
        ->AddPositiveLink(FindOccurrence(assembly.root, {assembly.secondBolt}));
    LinksOf(drawing.AddView(200, 100, "Whole"))->AddPositiveLink(assembly.root);
    const ExamplePart* parts[] = {&assembly.boltPart, &assembly.bracketPart, &assembly.basePart};
    for (int i = 0; i < 3; ++i) {
      // The identifiers are noted while the parts are open, in the order bolt, bracket, base
      // plate. They serve later to ask which of them were opened again.
      identifiers[i] = parts[i]->document->GetIdentifier();
      parts[i]->document->Save(path(std::to_string(i).c_str()));
    }
    assembly.document->Save(path("assembly.product"));
    drawing.document->Save(path("drawing"));
  }
  VekDocument_var drawing = VekDocument::Open(path("drawing"));
  std::vector<VekIView_var> views;
  // The sheet can hold views that generate nothing. They are skipped, and the two left are in the
  // order in which they were added.
  for (const VekIView_var view : VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews())
    if (GenerationOf(view)) views.push_back(view);
  ASSERT_EQ(views.size(), 2u);

  // The view of the single bolt has to come first: retrieving the whole assembly opens all parts,
  // and the check that the other two stay closed would fail.
  const Found bolt = Retrieve(views[0]);
  EXPECT_EQ(bolt.instances.size(), 1u);
  EXPECT_TRUE(bolt.At(kSecondBolt));
  EXPECT_TRUE(VekDocument::FindOpen(identifiers[0]));
  for (int i : {1, 2}) EXPECT_FALSE(VekDocument::FindOpen(identifiers[i])) << "nobody looks at it";

  const Found whole = Retrieve(views[1]);
  EXPECT_EQ(whole.instances.size(), 4u);
  for (const VekMathVector& place : {kBase, kBracket, kFirstBolt, kSecondBolt}) {
    ASSERT_TRUE(whole.At(place));
    EXPECT_TRUE(whole.At(place)->GetSolids()[0]->Body);
  }
  EXPECT_NEAR(whole.box.GetXMax(), 140, 1e-3);
}

}  // namespace
