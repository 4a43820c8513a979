// What the example models answer to a view, asked as a view asks.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

#include "host/examples.h"
#include "platform/drafting/generation_requests.h"
#include "platform/part/modeling.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"
#include "tests/requests/new_factory.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Requests = VekListValVekIDftGenRequestWithMatrix_var;
using Path = VekListValVekIPrdObject_var;

// Names on the way from the root.
std::string Name(const Path& path) {
  // An empty path gives an empty string, so the line of a part that is asked directly starts with
  // a space. An instance and its representation give "/Bracket.1/Bracket.1".
  std::string names;
  for (const VekIPrdObject_var& element : path)
    names += "/" + VekIAlias_var(element)->GetAlias().ToStdString();
  return names;
}

// Writes the colour of the faces as "red,green,blue". A source without visual properties keeps the
// defaults of VekVisPropertiesValues, so the line can still be formed.
std::string FaceColour(VekBaseUnknown* source) {
  VekIVisProperties_var visible = source;
  VekVisPropertiesValues values;
  unsigned red = 0, green = 0, blue = 0;
  if (visible) visible->GetPropertiesAtt(values, VekPropertyColor, VekGeomFaces);
  values.GetColor(red, green, blue);
  std::ostringstream text;
  text << red << "," << green << "," << blue;
  return text.str();
}

// How a view asks: a request in its place, and a context that follows it down.
struct Asked {
  // The starting point of a walk: the object itself, not moved, at the end of an empty path. The
  // path and the identity are locals that end with the constructor, so this relies on the request
  // copying them. The members below are initialised before this body runs, so the factory is
  // ready.
  explicit Asked(VekBaseUnknown* object) {
    factory->CreateGenRequestWithMatrix(request);
    const Path path;
    const VekMathTransformation identity;
    request->SetGenRequest(object);
    request->SetTransfo(&identity);
    request->SetAbsolutePathOfInstances(&path);
  }
  // A view's links, with what decides how products are shown in front.
  void Link(VekBaseUnknown* link) {
    // Makes a new list at each call and hands it to the context, so this serves for a single link.
    VekIUnknownList_var links = new VekIUnknownListImpl;
    links->Add(0, link);
    context->SetLinkList(links);
  }

  VekIDftGenRequestFactory_var factory = NewFactory();
  VekDftGenContext_var context = new VekDftGenContext;
  VekIDftGenRequestWithMatrix_var request;
};

// Walks requests down to bodies, one line for each: path, source, where its origin lands, volume and colour.
class Walk {
 public:
  // The whole walk runs in the constructor, after which the lines can be read from bodies.
  explicit Walk(const Asked& asked) : asked_(asked) { Visit(asked.request); }
  std::vector<std::string> bodies;

 private:
  // Describes the results of a request first and then goes down into its children, so the lines
  // come in the order of the product tree. Each request starts from a fresh copy of the context
  // that was asked with, as TransformContext changes it; otherwise the place of one branch would
  // leak into its siblings.
  void Visit(VekIDftGenRequestWithMatrix* request) {
    VekDftGenContext_var context = new VekDftGenContext(*asked_.context);
    VekDftGenRequestServices::TransformContext(context, request);
    VekListValVekIDftGenResult_var results;
    VekDftGenRequestServices::GetPublicResults(context, asked_.factory, request, results);
    for (const VekIDftGenResult_var& result : results) Describe(*request, *result);
    Requests children;
    VekDftGenRequestServices::GetPublicGenRequest(context, asked_.factory, request, children);
    for (const VekIDftGenRequestWithMatrix_var& child : children) Visit(child);
  }

  // Returns nothing because the ASSERT macros need a void function. When one of them fails, the
  // body gets no line, and the lists compared by the tests differ as well.
  void Describe(VekIDftGenRequestWithMatrix& request, VekIDftGenResult& result) {
    VekBaseUnknown_var source;
    request.GetGenRequest(source);
    Path* path = nullptr;
    result.GetAbsolutePathOfInstances(&path);
    std::unique_ptr<Path> ownedPath(path);
    VekMathTransformation *above = nullptr, *relative = nullptr;
    request.GetTransfo(&above);
    result.GetRelativeTransformation(&relative);
    // The getters hand over objects to delete. They are taken into ownership before the first
    // ASSERT, which may leave the function early.
    std::unique_ptr<VekMathTransformation> ownedAbove(above), ownedRelative(relative);
    VekBody_var body;
    VekGeoFactory_var geometry;
    ASSERT_EQ(result.GetBody(body.Receive()), S_OK);
    ASSERT_EQ(result.GetGeoFactory(geometry.Receive()), S_OK);
    ASSERT_TRUE(path && above && relative);
    // The factory given with a body must be the container in which that body lies.
    EXPECT_EQ(body->GetContainer(), geometry);

    // The result is placed relative to its request, and the request relative to the root, so the
    // relative placement has to be applied first and stands on the right.
    const VekMathTransformation placement = *above * *relative;
    // A second point, one above the origin, shows which way the body stands. For a bolt put in
    // upside down it lands below the origin, and the line says "down".
    const VekMathPoint origin = placement * VekMathPoint(), up = placement * VekMathPoint(0, 0, 1);
    std::ostringstream line;
    // Rounded, so that small numerical differences don't break the comparison of texts.
    line << Name(*path) << " " << source->IsA() << " at " << std::round(origin.GetX()) << ","
         << std::round(origin.GetY()) << "," << std::round(origin.GetZ())
         << (up.GetZ() > origin.GetZ() ? " up" : " down") << ", "
         << std::round(VekPartServices::GetVolume(VekISpecObject_var(source))) << " mm3, "
         << FaceColour(source);
    bodies.push_back(line.str());
  }

  const Asked& asked_;
};

// The temporary Asked lives until the end of the full expression, which is long enough for the
// reference that Walk keeps.
std::vector<std::string> BodiesOf(VekBaseUnknown* object) {
  return Walk(Asked(object)).bodies;
}

// The lines expected for the example assembly, in the order of its instances. A path names the
// instance and then the representation inside its part. Both bolts share one part, so "/Bolt.2"
// also ends in "/Bolt.1" and has the same volume.
constexpr char kBase[] = "/Base plate.1/Base plate.1 MechanicalTool at 0,0,0 up, 167179 mm3, 210,210,220";
constexpr char kBracket[] = "/Bracket.1/Bracket.1 MechanicalTool at 20,20,12 up, 60920 mm3, 210,210,220";
constexpr char kFirstBolt[] = "/Bolt.1/Bolt.1 MechanicalTool at 30,30,22 up, 1053 mm3, 210,210,220";
constexpr char kSecondBolt[] = "/Bolt.2/Bolt.1 MechanicalTool at 110,70,0 down, 1053 mm3, 210,210,220";

// Hides one instance and moves another one up by 100.
class Scene : public VekIPLMState {
  VEK_COMPONENT(Scene)
 public:
  // Both must be set before use. An object without an instance gives an empty handle, which would
  // equal a member that was left empty.
  VekIPrdObject_var hidden, moved;

  HRESULT GetState(int*) override { return E_FAIL; }
  HRESULT HasState(VekIPLMNavOccurrence*, int) override { return E_FAIL; }
  HRESULT IsShown(VekBaseUnknown* object, int* shown) override {
    *shown = Instance(object) != hidden;
    return S_OK;
  }
  // Gives a new object to the caller. The failure for all other instances leaves them where the
  // assembly has put them.
  HRESULT GetPosition(VekBaseUnknown* object, VekMathTransformation** position) override {
    if (Instance(object) != moved) return E_FAIL;
    *position = new VekMathTransformation(VekMathVector(0, 0, 100));
    return S_OK;
  }
  HRESULT GetTransformation(VekBaseUnknown*, VekMathTransformation&) override { return E_FAIL; }
  // Tells of the hidden instance a second way, through its show attribute, so that both questions
  // about visibility get the same answer.
  HRESULT GetVisProperties(VekIPLMNavOccurrence* occurrence, int, int,
                           VekVisPropertiesValues& values) override {
    if (Instance(occurrence) != hidden) return E_FAIL;
    values.SetShowAttr(VekHidden);
    return S_OK;
  }

 private:
  // The scene is asked about occurrences, but the tests name instances. This leads from one to the
  // other, and gives an empty handle for an object that is no occurrence.
  static VekIPrdObject_var Instance(VekBaseUnknown* object) {
    VekIPrdObject_var instance;
    if (VekIPLMNavOccurrence_var occurrence = object)
      occurrence->GetRelatedObject(VekIPrdObject::ClassId(), instance.ReceiveAny());
    return instance;
  }
};

// Refuses every call. It only has to be recognised as a filter among the links of a view.
class Filter : public VekIWSPPVS {
  VEK_COMPONENT(Filter)
 public:
  HRESULT SetDefinition(VekIWSPDefinition*) override { return E_FAIL; }
  HRESULT GetDefinition(VekIWSPDefinition**) override { return E_FAIL; }
  HRESULT GetRootProduct(VekIPrdObject**) override { return E_FAIL; }
  HRESULT GetRootIdentification(VekIWSPRootIdentification**) override { return E_FAIL; }
  HRESULT Execute(VekIWSPPVSResult**) override { return E_FAIL; }
};

// An application that draws its products in its own way: as the part that it was given.
class TestProvider : public VekIDftGenRequestProvider, public VekIDftGenRequestProviderLoad {
  VEK_COMPONENT(TestProvider)
 public:
  // Static, because the platform creates the provider by its registered name, and the tests have
  // no object to set up. What one test puts here stays until it is changed.
  static inline VekBaseUnknown_var request;
  // Handed out as the overload flag: false draws the request beside the product's own bodies, true
  // draws it in their place.
  static inline bool replaces = false;

  // Answers with an array of a single request for the part that the test chose. The array is made
  // with new[] and passes to the caller, together with its count.
  HRESULT GetGenRequest(VekBaseUnknown*, VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count, bool* overload) override {
    if (!context) return E_INVALIDARG;
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(request);
    *count = 1;
    *overload = replaces;
    return S_OK;
  }
  HRESULT GetPublicLoadDependencies(const VekIDftGenContext_var&, const VekIDftGenRequestInfo_var&,
                                    const VekIDftGenRequestFactory_var&,
                                    VekListValVekIDftGenLoadDependency_var&, bool&) override {
    return E_FAIL;
  }
};

}  // namespace

// TestProvider is registered under "DftGenDiscipline_" followed by the name of a discipline. A
// product whose "V_discipline" is "TestPlates" is led to it, so the two strings must be kept in
// step.
VEK_MODULE()
VEK_EXTENSION(Scene, VekStandalone, VekNull)
VEK_ANSWERS(Scene, VekIPLMState)
VEK_EXTENSION(Filter, VekStandalone, VekNull)
VEK_ANSWERS(Filter, VekIWSPPVS)
VEK_EXTENSION(TestProvider, VekCodeExtension, "DftGenDiscipline_TestPlates")
VEK_ANSWERS(TestProvider, VekIDftGenRequestProvider)
VEK_ANSWERS(TestProvider, VekIDftGenRequestProviderLoad)

TEST(Products, LeadToEveryPlacedBody) {
  Assembly model;
  EXPECT_THAT(BodiesOf(model.root), ElementsAre(kBase, kBracket, kFirstBolt, kSecondBolt));
  // An assembly in another one: placements and paths add up.
  VekIPrdObject_var plant = VekProductServices::CreateProduct(model.document, "Plant");
  // Puts the whole assembly, moved by 1000 along x, into a product of the same document. The
  // bracket at 20,20,12 then lands at 1020,20,12, and its path gains "/Cell" in front.
  VekProductServices::AddInstance(plant, model.root, VekMathTransformation(VekMathVector(1000, 0, 0)),
                                  "Cell");
  std::vector<std::string> bodies = BodiesOf(plant);
  // Asserted, as the next line reads the second body.
  ASSERT_EQ(bodies.size(), 4u);
  EXPECT_EQ(bodies[1], "/Cell/Bracket.1/Bracket.1 MechanicalTool at 1020,20,12 up, 60920 mm3, 210,210,220");
}

TEST(Products, ShowWhatTheViewAsksFor) {
  Assembly model;
  // The root shows a whole machine at once, and its parts in detail.
  VekIPrdObject_var overview = VekProductServices::AddRepresentation(model.root, model.boltPart.document,
                                                                     "Overview"),
                    content;
  // The nature belongs to the referenced representation and not to its instance in the root, so
  // the attribute is set on the reference.
  overview->GetReference(VekIPrdObject::ClassId(), content.ReceiveAny());
  VekProductServices::SetAttribute(content, "V_nature", "Overview");
  // The assembly has four bodies in its parts and one in the overview. Policy 2 gives all five, 3
  // gives none, 5 stops at the overview, and 0 leaves just the overview out.
  struct {
    const char* name;
    int policy;
    std::size_t bodies;
  } cases[] = {{"all", 2, 5}, {"products only", 3, 0}, {"one level", 5, 1}, {"definitions", 0, 4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Asked asked(model.root);
    // The policy travels as one keyword with its number at the end, such as "vekDftGenRepPolicy2".
    asked.context->AddDescription(VekUnicodeString("vekDftGenRepPolicy") + std::to_string(c.policy).c_str());
    EXPECT_EQ(Walk(asked).bodies.size(), c.bodies);
  }

  Asked filtered(model.root);
  filtered.context->AddDescription("vekDftGenRepPolicy3");
  VekBaseUnknown_var filter = new Filter;
  filtered.Link(filter);
  // Policy 3 alone gave no body above. With a filter among the links all five come back, so the
  // policy is not applied then.
  EXPECT_EQ(Walk(filtered).bodies.size(), 5u) << "filters choose for themselves";
}

TEST(Products, FollowAScene) {
  Assembly model;
  VekHandle<Scene> scene = new Scene;
  scene->hidden = model.firstBolt;
  // The base stands at 0,0,0 in the assembly, so the scene's placement makes it 0,0,100. The other
  // instances keep their own places.
  scene->moved = model.base;
  Asked asked(model.root);
  asked.Link(scene);
  EXPECT_THAT(Walk(asked).bodies,
              ElementsAre("/Base plate.1/Base plate.1 MechanicalTool at 0,0,100 up, 167179 mm3, 210,210,220",
                          kBracket, kSecondBolt));
  // Asked directly, a hidden one refuses.
  VekIPLMNavOccurrence_var root;
  VekListValVekBaseUnknown_var below;
  VekIDftGenRootOccurrenceMgt_var(model.root)->GetRootOccurrence(root.Receive());
  root->ListChildren(below);
  VekDftGenRequestWithMatrix* requests = nullptr;
  int count = 0;
  // The third child is the first bolt, which the linked scene hides. The walk leaves it out
  // without an error, while a direct question gets a failure.
  EXPECT_EQ(VekIDftGenRequest_var(below[3])->GetGenRequest(asked.context, &requests, &count), E_FAIL);
}

TEST(Products, AreDrawnByTheirDiscipline) {
  Assembly model;
  VekIPrdObject_var plate;
  model.base->GetReference(VekIPrdObject::ClassId(), plate.ReceiveAny());
  // Set on the referenced product, so it would hold for every instance of the plate.
  VekProductServices::SetAttribute(plate, "V_discipline", "TestPlates");
  TestProvider::request = model.boltPart.part;
  // The bolt's part in the place of the base plate, hence the bolt's volume. The path ends at the
  // instance, since the provider's request stands for the product directly and no representation
  // lies between.
  const std::string drawn = "/Base plate.1 MechanicalTool at 0,0,0 up, 1053 mm3, 210,210,220";
  TestProvider::replaces = false;
  EXPECT_THAT(BodiesOf(model.root), ElementsAre(drawn, kBase, kBracket, kFirstBolt, kSecondBolt));
  TestProvider::replaces = true;
  EXPECT_THAT(BodiesOf(model.root), ElementsAre(drawn, kBracket, kFirstBolt, kSecondBolt));

  Asked alone(model.root);
  // This keyword keeps the provider out: the plate is drawn by its own body again, although the
  // provider is still set to replace it.
  alone.context->AddDescription("NoConfigCIDUpdate");
  EXPECT_THAT(Walk(alone).bodies, ElementsAre(kBase, kBracket, kFirstBolt, kSecondBolt));
  // The static handle would otherwise keep the part beyond the end of its model.
  TestProvider::request = nullptr;
}

// Goes down by hand, from the root to the second bolt and on to its representation, and asks on
// the way what has to be opened and what has to be loaded.
TEST(Products, TellWhatMustBeLoadedAndOpened) {
  Assembly model;
  Asked asked(model.root);
  Requests products, representations;
  VekDftGenRequestServices::GetPublicGenRequest(asked.context, asked.factory, asked.request, products);
  ASSERT_EQ(products.Size(), 4);
  // A copy of the context that follows the way down: it is transformed for the product here, and
  // again for the representation before its dependencies are asked for.
  VekDftGenContext_var below = new VekDftGenContext(*asked.context);
  VekDftGenRequestServices::TransformContext(below, products[4]);
  VekListValVekIPLMComponent_var toOpen, roots;
  EXPECT_EQ(VekDftGenRequestServices::GetPublicOpenDependencies(below, products[4], toOpen, roots), S_OK);
  ASSERT_EQ(toOpen.Size(), 1);
  // The two lists go together by index: each component to open has its root at the same place.
  EXPECT_EQ(roots[1], model.root);
  auto* bolt = VekSysDynamicCast<VekQemNavComplexObj>(toOpen[1]->GetImpl());
  ASSERT_TRUE(bolt);
  // The path to open runs from the root product to the bolt's instance, and counts both.
  EXPECT_EQ(bolt->GetPath().Size(), 2);
  EXPECT_EQ(bolt->GetPath()[2], model.secondBolt);

  VekDftGenRequestServices::GetPublicGenRequest(below, asked.factory, products[4], representations);
  ASSERT_EQ(representations.Size(), 1);
  VekDftGenRequestServices::TransformContext(below, representations[1]);
  VekListValVekIDftGenLoadDependency_var dependencies;
  EXPECT_EQ(VekDftGenRequestServices::GetPublicLoadDependencies(below, asked.factory, representations[1],
                                                                dependencies),
            S_OK);
  ASSERT_EQ(dependencies.Size(), 1);
  Path* path = nullptr;
  dependencies[1]->GetAbsolutePathOfInstances(&path);
  std::unique_ptr<Path> owned(path);
  ASSERT_TRUE(path);
  // The path to load has two elements: the bolt's instance and, last, the instance of its
  // representation.
  ASSERT_EQ(path->Size(), 2) << Name(*path);
  EXPECT_TRUE(VekIPLMNavRepInstance_var((*path)[2]));
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(model.root)->GetRootOccurrence(root.Receive());
  // The path has to be one that can be followed from the root occurrence, or nothing could be
  // loaded by it.
  EXPECT_TRUE(VekPLMOccurrenceWrapper(root, *path).IsValid());
}

TEST(Products, CountTheirChanges) {
  Assembly model;
  // Reads the first stamp. The second one starts at 7 and must come back as it was.
  auto stamp = [&] {
    int first = 0, second = 7;
    EXPECT_EQ(VekIDftGenUpdateDetection_var(model.root)->GetUpdateStamp(first, second, nullptr), S_OK);
    EXPECT_EQ(second, 7);
    return first;
  };
  int before = stamp();
  // Asking alone must not change the stamp, or a view would look outdated each time it is checked.
  EXPECT_EQ(stamp(), before);
  // Moves an instance below the root; the stamp of the root has to show it.
  VekProductServices::SetPosition(model.bracket, VekMathTransformation());
  EXPECT_NE(stamp(), before);
}

TEST(Representations, WithoutContentGiveNothing) {
  const std::string folder = testing::TempDir();
  {
    // The block ends the model before the files are opened again, so the assembly has to be read
    // from disk.
    Assembly model;
    model.basePart.document->Save((folder + "base.part").c_str());
    model.boltPart.document->Save((folder + "bolt.part").c_str());
    model.bracketPart.document->Save((folder + "lost.part").c_str());
    model.document->Save((folder + "assembly.products").c_str());
  }
  // With its file gone, the bracket's part can't be found. The assembly still opens, and the
  // bracket gives no line while the others are unaffected.
  std::filesystem::remove(folder + "lost.part");
  VekDocument_var document = VekDocument::Open((folder + "assembly.products").c_str());
  EXPECT_THAT(BodiesOf(VekProductServices::GetRoot(document)), ElementsAre(kBase, kFirstBolt, kSecondBolt));
}

TEST(Parts, LeadToTheirBodies) {
  Bracket bracket;
  EXPECT_THAT(BodiesOf(bracket.part), ElementsAre(" MechanicalTool at 0,0,0 up, 60920 mm3, 210,210,220"));
  EXPECT_THAT(BodiesOf(ExamplePart("Empty").part), IsEmpty());

  // There is no sheet metal that could be unfolded. Only the whole word asks for it.
  Asked asked(bracket.part);
  // A longer word that contains the keyword must not count as the keyword. The next description is
  // added to the same context, and there the exact word leaves no body.
  asked.context->AddDescription("UnfoldedView");
  EXPECT_EQ(Walk(asked).bodies.size(), 1u);
  asked.context->AddDescription("Unfolded");
  EXPECT_THAT(Walk(asked).bodies, IsEmpty());
}

// Bodies, sets, and single surfaces of a set.
TEST(Parts, KeepTheirHiddenBodiesToThemselves) {
  Bracket bracket;
  const PartInProduct product(bracket);
  const DrawingFixture drawing;
  // Each count uses a new view, so no lines remain from an earlier generation.
  auto countLines = [&](int mode) {
    const VekIView_var view = drawing.AddView(100, 100, "View", ChangedView::Plane());
    view->GetGenerSpec()->SetGenerationMode(mode);
    return ChangedView(view, product.root).Feature()->GetDrawItemList().Size();
  };
  // Taken before anything is added to the bracket. Each mode is compared with its own count, as
  // the two need not agree.
  const int exact = countLines(VekDrwExactMode), raster = countLines(VekDrwApproximateMode);
  auto show = [](const VekISpecObject_var& feature, VekShowAttribut shown) {
    VekVisPropertiesValues values;
    values.SetShowAttr(shown);
    VekIVisProperties_var(feature)->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  };
  // Expects a feature that is shown and is the only addition to the bracket. More lines than
  // before prove that it is drawn at all; without this check, the equal counts after hiding would
  // say nothing. The feature is left hidden, so the next one starts from the same counts.
  auto expectGoneWhenHidden = [&](const VekISpecObject_var& feature) {
    EXPECT_GT(countLines(VekDrwExactMode), exact);
    EXPECT_GT(countLines(VekDrwApproximateMode), raster);
    show(feature, VekHidden);
    EXPECT_EQ(countLines(VekDrwExactMode), exact);
    EXPECT_EQ(countLines(VekDrwApproximateMode), raster);
  };
  const VekISpecObject_var rib = bracket.factory->CreateBody("Rib");
  bracket.factory->CreateImport(rib, Bolt().GetBody());
  bracket.Update();
  expectGoneWhenHidden(rib);

  const VekISpecObject_var skin = bracket.factory->CreateGeometricalSet("Skin"),
                           surface = bracket.factory->CreateImport(skin, Bolt().GetBody());
  bracket.Update();
  expectGoneWhenHidden(skin);
  // The surface lies in this set, which the call above left hidden. It must be shown again, or the
  // surface would not be drawn in the first place.
  show(skin, VekShown);
  expectGoneWhenHidden(surface);
}

TEST(Parts, GiveAllBodiesAtOnceThroughTheirContainer) {
  Bracket bracket;
  VekISpecObject_var rib = bracket.factory->CreateBody("Rib"), empty = bracket.factory->CreateBody("Empty");
  bracket.factory->CreateImport(rib, Bolt().GetBody());
  bracket.Update();
  // Asks the container of the part's features, which is a source of its own beside the part.
  VekIDftGenRequest_var container = bracket.part->GetFeatContainer();
  ASSERT_TRUE(container);
  VekDftGenContext_var context = new VekDftGenContext;
  VekDftGenResult* results = nullptr;
  int count = 0;
  EXPECT_EQ(container->GetResults(context, &results, &count), S_OK);
  std::unique_ptr<VekDftGenResult[]> owned(results);
  // Three bodies exist, but the empty one is left out. The main body comes first and the rib after
  // it.
  ASSERT_EQ(count, 2);
  EXPECT_EQ(VekBody_var(results[0].GetBody()), bracket.GetBody());
}

TEST(Parts, ShowThemselvesWhereTheContextPlacesThem) {
  Bracket bracket;
  const VekMathTransformation placement(VekMathVector(1, 2, 3));
  // The part and its container show themselves without further ado. A single body refuses, unless
  // the context carries "LinkOnTool".
  struct {
    VekBaseUnknown_var source;
    const char* keyword;
    HRESULT answer;
  } cases[] = {{bracket.part, "", S_OK},
               {bracket.part->GetFeatContainer(), "", S_OK},
               {bracket.body, "", E_FAIL},
               {bracket.body, "LinkOnTool", S_OK}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.source->IsA()) + " " + c.keyword);
    VekDftGenContext_var context = new VekDftGenContext;
    context->SetTransformation(placement);
    context->AddDescription(c.keyword);
    VekDftGenLightResult* results = nullptr;
    int count = 0;
    EXPECT_EQ(VekIDftGenRequest_var(c.source)->GetLightResults(context, &results, &count), c.answer);
    // Takes the array before the loop may go on to the next case; after a refusal the pointer is
    // still null, which is fine to own.
    std::unique_ptr<VekDftGenLightResult[]> owned(results);
    if (c.answer != S_OK) continue;
    ASSERT_EQ(count, 1);
    // The representation was made for this answer and is marked for the caller to destroy.
    // Deleting the array doesn't do that, so it is done by hand below.
    EXPECT_TRUE(results[0].GetRepToDestroy());
    // The 3 comes from the placement in the context, the vector (1, 2, 3).
    EXPECT_EQ(results[0].GetTransfo()->GetVector().GetZ(), 3);
    results[0].GetRep()->Destroy();
  }
}

TEST(Sources, RefuseMissingArguments) {
  Assembly model;
  VekIPLMNavOccurrence_var root;
  VekListValVekBaseUnknown_var representations;
  VekIDftGenRootOccurrenceMgt_var(model.root)->GetRootOccurrence(root.Receive());
  VekListValVekBaseUnknown_var products;
  root->ListChildren(products);
  // Leads from the first product to the occurrence of its representation, the second kind of
  // source tried below.
  VekIPLMNavOccurrence_var(products[1])->ListRepOccurrences(representations);
  VekDftGenContext_var context = new VekDftGenContext;
  Requests requests;
  // One source of each kind: product, representation occurrence, part and body. They answer
  // through the same interface, so each must check its arguments for itself.
  for (const VekBaseUnknown_var& source :
       {VekBaseUnknown_var(model.root), representations[1], VekBaseUnknown_var(model.bracketPart.part),
        VekBaseUnknown_var(model.bracketPart.body)}) {
    SCOPED_TRACE(source->IsA());
    int count = 0;
    VekDftGenRequestWithMatrix* below = nullptr;
    // One argument is missing at a time while the others are good, so a refusal can only be due to
    // the missing one.
    EXPECT_EQ(VekIDftGenRequest_var(source)->GetGenRequest(nullptr, &below, &count), E_INVALIDARG);
    EXPECT_EQ(VekIDftGenRequest_var(source)->GetGenRequest(context, nullptr, &count), E_INVALIDARG);
    EXPECT_EQ(VekIDftGenRequest_var(source)->GetGenRequest(context, &below, nullptr), E_INVALIDARG);
    EXPECT_EQ(VekIDftPublicGenRequest_var(source)->GetPublicGenRequest(context, context, nullptr, requests),
              E_INVALIDARG);
  }
}
