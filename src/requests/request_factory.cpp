#include "requests/request_factory.h"

#include "requests/generation_results.h"
#include "requests/load_dependency.h"
#include "requests/request_with_matrix.h"
#include "requests/specifications.h"
#include "requests/style_overloads.h"

VEK_EXTENSION(VekDftGenRequestFactoryImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenRequestFactoryImpl, VekIDftGenRequestFactory)
VEK_CREATES(VekDftGenRequestFactoryImpl)

template <class Class, class Handle>
static HRESULT Create(Handle& handle) {
  handle = new Class;
  return S_OK;
}

HRESULT VekDftGenRequestFactoryImpl::CreateGenLoadDependency(VekIDftGenLoadDependency_var& dependency) {
  return Create<VekDftGenLoadDependencyImpl>(dependency);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenRequestWithMatrix(VekIDftGenRequestWithMatrix_var& request) {
  return Create<VekDftGenRequestWithMatrixImpl>(request);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenResult(VekIDftGenResult_var& result) {
  return Create<VekDftGenResultImpl>(result);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenLightResult(VekIDftGenLightResult_var& result) {
  return Create<VekDftGenLightResultImpl>(result);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenHybridResult(VekIDftGenHybridResult_var& result) {
  return Create<VekDftGenHybridResultImpl>(result);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenSRSpecification(
    VekIDftGenSymbolicRepresentationSpecification_var& specification) {
  return Create<VekDftGenSymbolicRepresentationSpecificationImpl>(specification);
}
HRESULT VekDftGenRequestFactoryImpl::CreateGenGVSOverloadQuery(VekIDftGenGVSReader* reader,
                                                               VekIDftGenGVSOverload_var& query) {
  if (!reader) return E_INVALIDARG;
  query = new VekDftGenGVSOverloadQuery(reader);
  return S_OK;
}
