// What travels between a view and its 3D sources.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/drafting/generation_requests.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/polyhedral/body.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/representations.h"
#include "requests/private_request.h"
#include "requests/request_with_matrix.h"
#include "tests/support/generated.h"

using testing::ElementsAre;

namespace {

using Path = VekListValVekIPrdObject_var;

// Gives each test a factory of its own, through which the requests, results and dependencies are
// made. The tests then check the contract of these objects: who owns a pointer, which arguments
// are refused, and what a failing call leaves untouched.
class Protocol : public testing::Test {
 protected:
  Protocol() { VekCreateVekIDftGenRequestFactory(factory.Receive()); }
  VekIDftGenRequestFactory_var factory;
};

// A representation that tells when it goes.
class WatchedRep : public Vek3DCustomRep {
 public:
  // Clears the flag as well, so one flag can watch a second representation after the first has
  // gone.
  explicit WatchedRep(bool& gone) : gone_(gone) { gone = false; }
  ~WatchedRep() override { gone_ = true; }

 private:
  // Held by reference, so the flag must outlive the representation, which writes to it in its
  // destructor.
  bool& gone_;
};

// The least an application can provide: an identifier. The container finds, refuses and removes
// infos by it.
class Info : public VekIDftGenApplicativeInfo {
 public:
  explicit Info(const char* identifier) : identifier_(identifier) {}
  HRESULT GetIdentifier(VekUnicodeString& identifier) override {
    identifier = identifier_;
    return S_OK;
  }

 private:
  VekUnicodeString identifier_;
};

}  // namespace

TEST_F(Protocol, ResultsKeepCopiesOfWhatTheyAreTold) {
  VekIDftGenResult_var result;
  factory->CreateGenResult(result);
  VekMathTransformation* got = nullptr;
  VekVisPropertiesValues* properties = nullptr;
  // Something that was never set gives E_FAIL, while a missing place for the answer gives
  // E_INVALIDARG.
  EXPECT_EQ(result->GetRelativeTransformation(&got), E_FAIL);
  EXPECT_EQ(result->GetRelativeTransformation(nullptr), E_INVALIDARG);
  EXPECT_EQ(result->GetVisuProperties(&properties), E_FAIL);

  VekMathTransformation placement(VekMathVector(1, 2, 3));
  result->SetRelativeTransformation(&placement);
  // The caller's object is reset after it was handed over. The 3 read back below therefore comes
  // from a copy in the result.
  placement = {};
  EXPECT_EQ(result->GetRelativeTransformation(&got), S_OK);
  // Each successful getter hands out an object of its own, which the caller must delete.
  std::unique_ptr<VekMathTransformation> ownedPlacement(got);
  EXPECT_EQ(got->GetVector().GetZ(), 3);
  // Null is allowed here and takes the placement away again, so the getter fails as it did at
  // first.
  result->SetRelativeTransformation(nullptr);
  EXPECT_EQ(result->GetRelativeTransformation(&got), E_FAIL);

  // How the object is shown in 3D is no concern of the drawing.
  for (auto [given, kept] : {std::pair(8u, 0u), std::pair(3u, 3u)}) {
    // Opacity and show attribute are set here but missing from the expected values, so they must
    // come back at their defaults. The colour is kept. Line type 3 passes unchanged, while 8 comes
    // back as 0.
    VekVisPropertiesValues values;
    values.SetLineType(given);
    values.SetOpacity(100);
    values.SetShowAttr(VekHidden);
    values.SetColor(1, 2, 3);
    result->SetVisuProperties(&values);
    ASSERT_EQ(result->GetVisuProperties(&properties), S_OK);
    std::unique_ptr<VekVisPropertiesValues> owned(properties);
    VekVisPropertiesValues expected;
    expected.SetLineType(kept);
    expected.SetColor(1, 2, 3);
    EXPECT_TRUE(*properties == expected) << properties->ToText();
  }
}

// Results and load dependencies both hold a representation with a mark that says whether it is
// theirs to destroy. Each round tries both holders with the same mark, and the test itself
// destroys what they must leave alone.
TEST_F(Protocol, RepresentationsAreDestroyedOnlyWhenMarked) {
  for (bool marked : {true, false}) {
    SCOPED_TRACE(marked);
    bool gone = false;
    auto* rep = new WatchedRep(gone);
    VekIDftGenLightResult_var result;
    factory->CreateGenLightResult(result);
    EXPECT_EQ(result->DestroyRep(), E_FAIL);
    result->SetRep(rep);
    result->SetRepToDestroy(marked);
    // The call succeeds with either mark; only the flag of the representation shows whether it was
    // really destroyed.
    EXPECT_EQ(result->DestroyRep(), S_OK);
    EXPECT_EQ(gone, marked);
    if (!gone) rep->Destroy();

    bool otherGone = false;
    VekIDftGenLoadDependency_var dependency;
    factory->CreateGenLoadDependency(dependency);
    // The constructor sets the flag back to false, so what happened to the first representation
    // doesn't count here.
    rep = new WatchedRep(gone);
    auto* other = new WatchedRep(otherGone);
    dependency->SetRep(rep, marked);
    // Given the same representation twice, a dependency must not destroy the old one, as it would
    // then hold a dead pointer.
    dependency->SetRep(rep, marked);
    EXPECT_FALSE(gone) << "it replaces itself";
    // Replacing by another one does end the old one, provided that it was marked. The new one is
    // unmarked in both rounds.
    dependency->SetRep(other, false);
    EXPECT_EQ(gone, marked);
    if (!gone) rep->Destroy();
    // Releases the last handle to the dependency. The unmarked representation has to survive this,
    // and is then destroyed by hand.
    dependency = nullptr;
    EXPECT_FALSE(otherGone);
    other->Destroy();
  }
}

TEST_F(Protocol, LoadDependenciesRefuseModesThatMakeNoSense) {
  VekIDftGenLoadDependency_var dependency;
  factory->CreateGenLoadDependency(dependency);
  VekIDftGenLoadDependencyInternal_var inside = dependency;
  // The cases only need some condition that isn't null; what it answers plays no part in them.
  VekDftGenLoadCondition always = [](VekBaseUnknown*, VekBaseUnknown*, VekIDftGenLoadDependency*) {
    return true;
  };
  // Only the first row is accepted. The next three keep the condition but change the evaluation
  // mode, the loading mode or both, and the last row repeats the good modes without a condition.
  struct {
    int evaluation;
    VekDftGenLoadCondition condition;
    int loading;
    HRESULT answer;
  } cases[] = {{2, always, 3, S_OK},
               {3, always, 3, E_INVALIDARG},
               {1, always, 4, E_INVALIDARG},
               {4, always, 5, E_INVALIDARG},
               {2, nullptr, 3, E_INVALIDARG}};
  for (const auto& c : cases)
    EXPECT_EQ(inside->SetConditionalLoadingMode(c.evaluation, c.condition, c.loading), c.answer)
        << c.evaluation << " " << c.loading;
  int evaluation = 0, loading = 0;
  VekDftGenLoadCondition condition = nullptr;
  // A refused mode must not disturb what was set before: the 2 and 3 read back are those of the
  // first row, which the refused rows have not overwritten either.
  EXPECT_EQ(dependency->SetLoadingMode(1), E_INVALIDARG);
  inside->GetConditionalLoadingMode(evaluation, condition, loading);
  EXPECT_THAT((std::vector{evaluation, loading}), ElementsAre(2, 3));
  // Mode 0 is accepted and also drops the condition. The variable still holds the old function at
  // this point, so null must come from the getter.
  EXPECT_EQ(dependency->SetLoadingMode(0), S_OK);
  inside->GetConditionalLoadingMode(evaluation, condition, loading);
  EXPECT_FALSE(condition);

  bool active = false;
  // Criteria are active until switched off, and switching off one leaves the others alone. The
  // second getter starts with false in the variable, so the true is its own answer.
  dependency->SetFilterCriterionActivation(VekDftFilterDetail, false);
  dependency->GetFilterCriterionActivation(VekDftFilterDetail, active);
  EXPECT_FALSE(active);
  dependency->GetFilterCriterionActivation(VekDftFilterClipping, active);
  EXPECT_TRUE(active);

  Assembly model;
  // This path ends at a product instance, but it has to end at a representation. The same holds
  // for the occurrence below.
  Path toProduct = {model.bracket};
  EXPECT_EQ(dependency->SetAbsolutePathOfInstances(&toProduct), E_INVALIDARG)
      << "no representation at its end";
  EXPECT_EQ(dependency->SetRepOccurrence(model.bracket), E_INVALIDARG);
}

TEST_F(Protocol, RequestsAreTheSameThroughInstancesAndOccurrences) {
  Assembly model;
  VekIPLMNavOccurrence_var root;
  VekListValVekBaseUnknown_var products;
  VekIDftGenRootOccurrenceMgt_var(model.root)->GetRootOccurrence(root.Receive());
  root->ListChildren(products);
  // Makes a request for a source at the end of a path, where null stands for no path. It returns
  // the internal interface, as that is the one offering comparison and hash key.
  auto make = [&](VekBaseUnknown* object, const Path* path) {
    VekIDftGenRequestWithMatrix_var request;
    factory->CreateGenRequestWithMatrix(request);
    request->SetGenRequest(object);
    request->SetAbsolutePathOfInstances(path);
    return VekIDftGenRequestWithMatrixInternal_var(request);
  };
  // The children come in the order base, bracket, first bolt, second bolt. So the third occurrence
  // and the instance firstBolt name the same place in two ways.
  const Path byInstance = {model.firstBolt}, byOccurrence = {products[3]}, other = {model.secondBolt};
  VekBaseUnknown* bolt = model.boltPart.part;
  auto request = make(bolt, &byInstance);
  EXPECT_TRUE(request->IsSameRequest(make(bolt, &byOccurrence)));
  // Requests that count as the same must have the same key, or a lookup by hash would miss them.
  EXPECT_EQ(request->GetHashKey(), make(bolt, &byOccurrence)->GetHashKey());
  // Source and path both count: the other bolt has the same part but another path, and the base
  // plate has the same path but another source.
  EXPECT_FALSE(request->IsSameRequest(make(bolt, &other)));
  EXPECT_FALSE(request->IsSameRequest(make(bolt, nullptr)));
  EXPECT_FALSE(request->IsSameRequest(make(model.basePart.part, &byInstance)));
  EXPECT_FALSE(request->IsSameRequest(nullptr));
  // Nothing decides on a style unless a switch asks for it.
  request->ComputeGVSSpecValues(nullptr, nullptr);
  // The value that means undecided.
  EXPECT_EQ(request->GetCutInSection(), -1);
}

TEST_F(Protocol, StyleOverloadsAreJudgedByTheReader) {
  VekIDftGenGVSReader_var reader = new VekDftGenGVSReaderImpl;
  VekIDftGenGVSOverload_var query;
  EXPECT_EQ(factory->CreateGenGVSOverloadQuery(nullptr, query), E_INVALIDARG);
  ASSERT_EQ(factory->CreateGenGVSOverloadQuery(reader, query), S_OK);
  VekListValVekIDftGenGVSAttributeDescription* all = nullptr;
  // A query without attributes is no error, but S_FALSE tells the caller that there is no list to
  // take over.
  EXPECT_EQ(query->GetAttributeDescriptions(&all), S_FALSE);
  EXPECT_EQ(query->RemoveAttribute("Lines"), S_FALSE);
  ASSERT_EQ(query->SetIntegerAttribute("Lines", 1), S_OK);
  // Setting a name again replaces its value instead of adding a second attribute, hence one
  // description and the value 2.
  query->SetIntegerAttribute("Lines", 2);
  ASSERT_EQ(query->GetAttributeDescriptions(&all), S_OK);
  std::unique_ptr<VekListValVekIDftGenGVSAttributeDescription> owned(all);
  EXPECT_EQ(all->Size(), 1);
  int value = 0;
  VekUnicodeString text;
  EXPECT_EQ(query->GetIntegerAttribute("Lines", value), S_OK);
  EXPECT_EQ(value, 2);
  EXPECT_EQ(query->GetTextAttribute("Lines", text), E_FAIL) << "it is a number";

  // A source hands the same to all that lies below it, where nobody changes it.
  VekIDftGenRequestWithMatrix_var request;
  factory->CreateGenRequestWithMatrix(request);
  VekIDftGenGVSOverload_var overload;
  // An empty list doesn't create an overload, so asking for one still fails.
  VekIDftGenRequestWithMatrixInternal_var(request)->AddGVSAttributeDescriptions({});
  EXPECT_EQ(request->GetGVSOverload(overload.Receive()), E_FAIL);
  VekIDftGenRequestWithMatrixInternal_var(request)->AddGVSAttributeDescriptions(*all);
  ASSERT_EQ(request->GetGVSOverload(overload.Receive()), S_OK);
  // An overload received with a request is read-only, unlike the query above, and the refused 5
  // leaves the 2 in place.
  EXPECT_EQ(overload->SetIntegerAttribute("Lines", 5), E_FAIL);
  EXPECT_EQ(overload->GetIntegerAttribute("Lines", value), S_OK);
  EXPECT_EQ(value, 2);
}

TEST_F(Protocol, ApplicativeInfosHaveOneIdentifierEach) {
  VekIDftGenResult_var result;
  factory->CreateGenResult(result);
  VekIDftGenApplicativeInfoContainer_var infos, again;
  // The flag says whether to create a missing container. Once it exists, asking with false gives
  // the same one again.
  EXPECT_EQ(result->GetApplicativeInfoContainer(infos.Receive(), false), E_FAIL);
  ASSERT_EQ(result->GetApplicativeInfoContainer(infos.Receive(), true), S_OK);
  result->GetApplicativeInfoContainer(again.Receive(), false);
  EXPECT_EQ(infos, again);

  VekListValVekIDftGenApplicativeInfo_var* all = nullptr;
  // A container that never held an info fails here, whereas one that was emptied again answers
  // with an empty list, as at the end of the test.
  EXPECT_EQ(infos->RetrieveAllApplicativeInfos(&all), E_FAIL);
  VekIDftGenApplicativeInfo_var first = new Info("weld"), second = new Info("weld"), nameless = new Info("");
  EXPECT_EQ(infos->AddApplicativeInfo(first), S_OK);
  // A different object, but its identifier is taken. The first one stays, as the lookup below
  // confirms.
  EXPECT_EQ(infos->AddApplicativeInfo(second), E_FAIL);
  EXPECT_EQ(infos->AddApplicativeInfo(nameless), E_FAIL);
  VekIDftGenApplicativeInfo_var found;
  EXPECT_EQ(infos->RetrieveApplicativeInfoHavingIdentifier("weld", found.Receive()), S_OK);
  EXPECT_EQ(found, first);
  EXPECT_EQ(infos->RemoveApplicativeInfoHavingIdentifier("weld"), S_OK);
  EXPECT_EQ(infos->RetrieveAllApplicativeInfos(&all), S_OK);
  std::unique_ptr<VekListValVekIDftGenApplicativeInfo_var> owned(all);
  EXPECT_EQ(all->Size(), 0);
}

TEST_F(Protocol, ItemsLeadToTheirInfosDuringAnUpdate) {
  DrawingFixture drawing;
  Bolt bolt;
  VekIHlrView_var view = GenerationOf(drawing.AddView(0, 0, "Front"));
  ASSERT_TRUE(view);
  VekIDrwHLREltFactory_var items = view;
  // The geometry of a generated item has to lie in the result container of the view's own
  // document, so the factory is fetched from there.
  VekGeoFactory_var geometry =
      VekIContainerOfDocument_var(VekISpecObject_var(view)->GetFeatContainer())->GetResultContainer();
  VekPlane* plane = geometry->CreatePlane(VekMathPlane());
  // The smallest useful item: a visible straight line from (0, 0) to (1, 0) on a plane, without
  // any generation info yet.
  VekIDftGenGeomInfoAccessInternal_var item = items->CreateGenItem(
      geometry->CreatePLine(VekSurParam(0, 0), VekSurParam(1, 0), plane), nullptr, VekDrwVisible, nullptr);
  ASSERT_TRUE(item);
  VekIDftGenResult_var result;
  factory->CreateGenResult(result);
  VekIDftGenApplicativeInfoContainer_var infos, got;
  result->GetApplicativeInfoContainer(infos.Receive(), true);

  // Infos can be attached and fetched only between BeginUpdate and EndUpdate; before that even a
  // request to create a container fails.
  EXPECT_EQ(item->SetGenerationInfo(nullptr, infos), E_FAIL) << "no update runs";
  EXPECT_EQ(item->GetApplicativeInfoContainer(got.Receive(), true), E_FAIL);
  view->BeginUpdate();
  EXPECT_EQ(item->SetGenerationInfo(nullptr, infos), S_OK);
  // Nothing was given for the request's side, so only the result's side has infos to return.
  EXPECT_EQ(item->GetRequestApplicativeInfo(got.Receive()), E_FAIL);
  EXPECT_EQ(item->GetResultApplicativeInfo(got.Receive()), S_OK);
  EXPECT_EQ(got, infos);
  // A plain pointer that already points to something. The getter insists on null, since it can't
  // release what it would replace.
  VekIDftGenApplicativeInfoContainer* taken = infos;
  EXPECT_EQ(item->GetResultApplicativeInfo(&taken), E_INVALIDARG) << "it would overwrite a reference";
  EXPECT_EQ(item->GetApplicativeInfoContainer(got.Receive(), true), S_OK);
  view->EndUpdate();
  item->ResetGenerationInfo();
  EXPECT_EQ(item->GetApplicativeInfoContainer(got.Receive(), false), E_FAIL);
}

TEST_F(Protocol, SymbolsAndShapesAreDescribedAsTold) {
  VekIDftGenSymbolicRepresentationSpecification_var symbol;
  factory->CreateGenSRSpecification(symbol);
  int kind = 0;
  bool flag = false;
  // SetKind(1) doesn't decide the flag, and the kind read afterwards is 0. Only SetKindFlag does,
  // and with true the kind becomes 2.
  symbol->SetKind(1);
  EXPECT_EQ(symbol->GetKindFlag(flag), E_FAIL);
  symbol->GetKind(kind);
  EXPECT_EQ(kind, 0);
  symbol->SetKindFlag(true);
  EXPECT_EQ(symbol->GetKindFlag(flag), S_OK);
  symbol->GetKind(kind);
  EXPECT_EQ(kind, 2);

  DrawingFixture drawing;
  EXPECT_EQ(symbol->DeleteObject2D(), E_FAIL);
  VekISpecObject_var view = drawing.AddView(0, 0, "Front");
  symbol->SetObject2D(view);
  // Deletes the drawing object itself and not just the link to it, so the view's handle reports
  // null afterwards.
  EXPECT_EQ(symbol->DeleteObject2D(), S_OK);
  EXPECT_TRUE(view->IsNull());
}

// The owner's name alone decides: the same view is refused under "Weld" and accepted under
// "GenDrwSR". The 7 shows that refusals leave the output untouched.
TEST(Owners, TellWhetherTheDraftingMadeAnElement) {
  DrawingFixture drawing;
  VekIView_var view = drawing.AddView(0, 0, "Front");
  unsigned char generative = 7;
  EXPECT_EQ(VekDftGenSRServices::IsGenerative(nullptr, &generative), E_INVALIDARG);
  VekUnicodeString others = "Weld", own = "GenDrwSR";
  VekIOwner_var(view)->SetOwnerName(&others);
  EXPECT_EQ(VekDftGenSRServices::IsGenerative(view, &generative), E_FAIL);
  EXPECT_EQ(generative, 7);
  VekIOwner_var(view)->SetOwnerName(&own);
  EXPECT_EQ(VekDftGenSRServices::IsGenerative(view, &generative), S_OK);
  EXPECT_EQ(generative, 1);
}
