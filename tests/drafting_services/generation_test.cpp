// What travels with a computation: contexts, buffers, and the requests that sources answer.
#include <gtest/gtest.h>

#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_requests.h"
#include "platform/products/occurrences.h"

VEK_MODULE()

namespace {

const VekMathTransformation kAlongX(VekMathVector(10, 0, 0));
const VekMathTransformation kQuarterTurn(VekPIBY2, VekMathPoint(), VekMathVector(0, 0, 1));

// ---- Small stand-ins for what the request factory makes ----

struct TestRequestWithMatrix : VekIDftGenRequestWithMatrix {
  VEK_COMPONENT(TestRequestWithMatrix)
 public:
  HRESULT SetGenRequest(const VekBaseUnknown_var& object) override {
    held.SetGenRequest(object);
    return S_OK;
  }
  HRESULT GetGenRequest(VekBaseUnknown_var& object) override {
    object = held.GetGenRequest();
    return S_OK;
  }
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) override {
    held.SetAbsolutePathOfInstances(path);
    return S_OK;
  }
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) override {
    if (!held.GetAbsolutePathOfInstances()) return E_FAIL;
    *path = new VekListValVekIPrdObject_var(*held.GetAbsolutePathOfInstances());
    return S_OK;
  }
  HRESULT SetTransfo(const VekMathTransformation* placement) override {
    held.SetTransfo(placement);
    return S_OK;
  }
  HRESULT GetTransfo(VekMathTransformation** placement) override {
    *placement = new VekMathTransformation(*held.GetTransfo());
    return S_OK;
  }
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer**, bool) override { return E_FAIL; }
  HRESULT GetGVSOverload(VekIDftGenGVSOverload**) override { return E_FAIL; }
  VekDftGenRequestWithMatrix held;
};
VEK_EXTENSION(TestRequestWithMatrix, VekStandalone, VekNull)
VEK_ANSWERS(TestRequestWithMatrix, VekIDftGenRequestWithMatrix)

struct TestLightResult : VekIDftGenLightResult {
  VEK_COMPONENT(TestLightResult)
 public:
  HRESULT SetRep(VekRep*) override { return S_OK; }
  HRESULT GetRep(VekRep**) override { return E_FAIL; }
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var*) override { return S_OK; }
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var**) override { return E_FAIL; }
  HRESULT SetRelativeTransformation(const VekMathTransformation* placement) override {
    held = *placement;
    return S_OK;
  }
  HRESULT GetRelativeTransformation(VekMathTransformation** placement) override {
    if (!held) return E_FAIL;
    *placement = new VekMathTransformation(*held);
    return S_OK;
  }
  HRESULT SetRepToDestroy(bool) override { return S_OK; }
  HRESULT GetRepToDestroy(bool&) override { return E_FAIL; }
  HRESULT DestroyRep() override { return E_FAIL; }
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer**, bool) override { return E_FAIL; }
  std::optional<VekMathTransformation> held;
};
VEK_EXTENSION(TestLightResult, VekStandalone, VekNull)
VEK_ANSWERS(TestLightResult, VekIDftGenLightResult)

struct TestFactory : VekIDftGenRequestFactory {
  VEK_COMPONENT(TestFactory)
 public:
  HRESULT CreateGenLoadDependency(VekIDftGenLoadDependency_var&) override { return E_FAIL; }
  HRESULT CreateGenRequestWithMatrix(VekIDftGenRequestWithMatrix_var& request) override {
    request = new TestRequestWithMatrix;
    return S_OK;
  }
  HRESULT CreateGenResult(VekIDftGenResult_var&) override { return E_FAIL; }
  HRESULT CreateGenLightResult(VekIDftGenLightResult_var& result) override {
    result = new TestLightResult;
    return S_OK;
  }
  HRESULT CreateGenHybridResult(VekIDftGenHybridResult_var&) override { return E_FAIL; }
  HRESULT CreateGenSRSpecification(VekIDftGenSymbolicRepresentationSpecification_var&) override {
    return E_FAIL;
  }
  HRESULT CreateGenGVSOverloadQuery(VekIDftGenGVSReader*, VekIDftGenGVSOverload_var&) override {
    return E_FAIL;
  }
};
VEK_EXTENSION(TestFactory, VekStandalone, VekNull)
VEK_ANSWERS(TestFactory, VekIDftGenRequestFactory)

struct TestInstance : VekIPrdObject {
  VEK_COMPONENT(TestInstance)
 public:
  bool IsReference() override { return false; }
  HRESULT GetReference(const IID&, void**) override { return E_FAIL; }
  HRESULT GetFatherProduct(const IID&, void**) override { return E_FAIL; }
  HRESULT GetRootProduct(const IID&, void**) override { return E_FAIL; }
  bool IsInContext() override { return false; }
};
VEK_EXTENSION(TestInstance, VekStandalone, VekNull)
VEK_ANSWERS(TestInstance, VekIPrdObject)

// A source with one child, one instance below it, and a representation placed as the context says.
struct TestSource : VekDftGenRequestAdpt {
  VEK_COMPONENT(TestSource, VekDftGenRequestAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count) override {
    *requests = new VekDftGenRequestWithMatrix[*count = 2];  // the second one stays empty
    VekListValVekIPrdObject_var below{instance};
    (*requests)[0].SetGenRequest(child);
    (*requests)[0].SetTransfo(&kQuarterTurn);
    (*requests)[0].SetRelativePathOfInstances(&below);
    return S_OK;
  }
  HRESULT GetLightResults(VekDftGenContext* context, VekDftGenLightResult** results, int* count) override {
    std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
    *results = new VekDftGenLightResult[*count = 1];
    (*results)[0].SetRep(rep);
    (*results)[0].SetTransfo(placement.get());
    return S_OK;
  }
  VekBaseUnknown_var child = new VekObject("VekNull");
  VekIPrdObject_var instance = new TestInstance;
  VekRep* rep = reinterpret_cast<VekRep*>(this);  // only handed on
};
VEK_EXTENSION(TestSource, VekStandalone, VekNull)
VEK_ANSWERS(TestSource, VekIDftPublicGenRequest)

}  // namespace

// ---- Context ----

TEST(Context, ChangesOnlyWhileItIsNotLocked) {
  VekDftGenContext_var context = new VekDftGenContext;
  EXPECT_EQ(context->AddDescription("UnfoldedView"), S_OK);
  context->Lock();
  EXPECT_EQ(context->AddDescription("Thread"), E_ACCESSDENIED);
  EXPECT_EQ(context->Transform(kAlongX), E_ACCESSDENIED);
  VekDftGenContext_var copy = new VekDftGenContext(*context);
  EXPECT_EQ(context->Compare(copy), 0);
  EXPECT_EQ(copy->AddDescription("Unfolded"), S_OK) << "a copy is free";
  EXPECT_NE(context->Compare(copy), 0);
  EXPECT_EQ(context->IsStringContainedInDescription("Unfolded"), E_FAIL) << "keywords are compared whole";
  EXPECT_EQ(copy->IsStringContainedInDescription("Unfolded"), S_OK);
}

TEST(Context, BringsItsPlanesAlongWhenItGoesDown) {
  VekMathPlane front({0, 0, 0}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekDftGenContext_var context = new VekDftGenContext(VekListPtrVekMathPlane{&front});
  EXPECT_EQ(context->GetTransformation(), nullptr);
  context->Transform(kAlongX);
  context->Transform(kQuarterTurn);
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  EXPECT_LT((*placement * VekMathPoint(1, 0, 0)).DistanceTo({10, 1, 0}), 1e-12)
      << "the last placement acts first";
  const VekMathPlane& plane = *context->GetProjectionPlanes()[1];
  EXPECT_LT((*placement * plane.GetOrigin()).DistanceTo(front.GetOrigin()), 1e-12)
      << "the same plane in space";
  EXPECT_LT((*placement * plane.GetFirstDirection() - front.GetFirstDirection()).Norm(), 1e-12);
}

TEST(Context, TellsUnsetValues) {
  VekDftGenContext_var context = new VekDftGenContext;
  int version = 7, algorithm = 7, min = 2, max = 3;
  EXPECT_EQ(context->GetCurrentViewVersion(version), S_OK);
  EXPECT_EQ(version, 0);
  EXPECT_TRUE(FAILED(context->GetTimeStampAlgo(algorithm)));
  EXPECT_TRUE(FAILED(context->GetMinMaxDim(min, max)));
  EXPECT_EQ(algorithm + min + max, 12);

  VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  bool threads = true;
  EXPECT_TRUE(FAILED(properties->GetThreadExtractionMode(threads)));
  properties->SetThreadExtractionMode(false);
  EXPECT_EQ(properties->GetThreadExtractionMode(threads), S_OK);
  EXPECT_FALSE(threads);
}

// ---- Buffers ----

TEST(GenerationBuffers, ExistOnlyWhileTheirLifeIsActive) {
  auto* manager = VekDrwGenBufferMgr::GetDrwGenBufferMgr();
  auto buffer = [] { return VekDrwGenBufferMgr::GetDrwGenBuffer(2, "ViewVersion", 3, 1, 1, 1); };
  EXPECT_EQ(buffer(), nullptr);
  manager->ActivateBuffer(2);
  ASSERT_TRUE(buffer());
  int version = 6425003, read = 0, pair[2] = {0, 0};
  buffer()->AddInfo("ViewVersion", 1, 1, &version);
  EXPECT_EQ(buffer()->GetInfo("ViewVersion", 1, &read), S_OK);
  EXPECT_EQ(read, version);
  EXPECT_TRUE(FAILED(buffer()->GetInfo("ViewVersion", 2, pair))) << "it holds one value";

  VekDrwGenBuffer_var kept = buffer();
  manager->ResetAndReleaseAllBuffer(2);
  EXPECT_EQ(buffer(), nullptr);
  EXPECT_TRUE(FAILED(kept->GetInfo("ViewVersion", 1, &read))) << "nobody goes on with old values";
  manager->ActivateBuffer(2);
  EXPECT_TRUE(FAILED(buffer()->GetInfo("ViewVersion", 1, &read)));
  manager->ResetAndReleaseAllBuffer(2);
}

TEST(GenerationBuffers, FindObjectsByWhatTheyAre) {
  struct Key : VekBaseUnknown, VekDrwGenBufferKey {
    explicit Key(int number) : number(number) {}
    std::size_t GetHash() const override { return number; }
    int IsEqual(const VekBaseUnknown* other) const override {
      auto* key = dynamic_cast<const Key*>(other);
      return key && key->number == number;
    }
    int number;
  };
  VekDrwGenBuffer_var buffer = new VekDrwGenBuffer;
  VekBaseUnknown_var one = new Key(1), same = new Key(1), two = new Key(2);
  int stamp = 42, read = 0;
  buffer->AddInfo(one, 1, 1, &stamp);
  EXPECT_EQ(buffer->GetInfo(same, 1, &read), S_OK);
  EXPECT_EQ(read, 42);
  EXPECT_TRUE(FAILED(buffer->GetInfo(two, 1, &read)));
}

// ---- Requests ----

TEST(Requests, CarryAbsolutePlacesToTheOutside) {
  VekDftGenContext_var context = new VekDftGenContext;
  VekIPrdObject_var above = new TestInstance;
  context->Transform(kAlongX);
  context->SetCurrentPathOfInstances(VekListValVekIPrdObject_var{above});
  VekHandle<TestSource> source = new TestSource;
  VekIDftGenRequestFactory_var factory = new TestFactory;
  VekIDftGenRequestWithMatrix_var top = new TestRequestWithMatrix;
  top->SetGenRequest(VekBaseUnknown_var(source));

  VekListValVekIDftGenRequestWithMatrix_var requests;
  ASSERT_EQ(VekDftGenRequestServices::GetPublicGenRequest(context, factory, top, requests), S_OK);
  ASSERT_EQ(requests.Size(), 1) << "an empty carrier asks for nothing";
  ASSERT_EQ(VekDftGenRequestServices::TransformContext(context, requests[1]), S_OK);
  std::unique_ptr<VekMathTransformation> placement(context->GetTransformation());
  EXPECT_LT((*placement * VekMathPoint(1, 0, 0)).DistanceTo({10, 1, 0}), 1e-12);
  VekListValVekIPrdObject_var* path = nullptr;
  ASSERT_EQ(context->GetCurrentPathOfInstances(&path), S_OK);
  std::unique_ptr<VekListValVekIPrdObject_var> owned(path);
  ASSERT_EQ(path->Size(), 2);
  EXPECT_TRUE((*path)[1] == above && (*path)[2] == source->instance);

  EXPECT_TRUE(FAILED(VekDftGenRequestServices::GetPublicGenRequest(context, factory, requests[1], requests)))
      << "the child is no source";
  EXPECT_EQ(source->GetPublicGenRequest(VekIDftGenContext_var(context), nullptr, nullptr, requests),
            E_INVALIDARG);
}

// The reader applies the placement of the request: kept in the result too, it would move the representation
// twice.
TEST(Requests, PlaceARepresentationOnce) {
  VekDftGenContext_var context = new VekDftGenContext;
  context->Transform(kAlongX);
  VekHandle<TestSource> source = new TestSource;
  VekListValVekIDftGenLightResult_var results;
  ASSERT_EQ(source->GetPublicLightResults(VekIDftGenContext_var(context), VekIDftGenRequestInfo_var(context),
                                          VekIDftGenRequestFactory_var(new TestFactory), results),
            S_OK);
  ASSERT_EQ(results.Size(), 1);
  VekMathTransformation* relative = nullptr;
  EXPECT_TRUE(FAILED(results[1]->GetRelativeTransformation(&relative)));
}
