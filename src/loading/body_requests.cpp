// The lists of bodies and parts as a drawing wants them: without what is excluded from generation, and with
// the objects that stand for features there.
#include "requests/request_operator.h"

namespace {

using Objects = VekListValVekBaseUnknown_var;
constexpr char kComplaint[] = "VekMfGenDrwBodyRequestExt::VekMfGenDrwBodyRequestExt ERROR";

}  // namespace

class VekDrwGenBodyRequestImpl : public VekIGenBodyRequest {
  VEK_COMPONENT(VekDrwGenBodyRequestImpl)
 public:
  // The last feature comes first, up to one that the modeler knows nothing of.
  HRESULT GetBodies(const IID&, const VekUnicodeString& context, Objects& bodies) override {
    VekIBodyRequest_var request = GetImpl();
    // Without an operator nothing can be judged: the loop below starts at 0 and `bodies` stays as
    // it came.
    VekIMmiDftGenRequestOperator* expert = operator_.Get(GetImpl(), kComplaint);
    Objects features;
    if (request) request->GetResults(context, features);
    // Positions count from 1. Of three features the third is asked first, so what stands for it is
    // also appended first.
    for (int i = expert ? features.Size() : 0; i > 0; --i) {
      unsigned char excluded = 0;
      VekBaseUnknown_var drawn;
      // A failure ends the walk but not the call: what was appended so far is kept and the result
      // is still S_OK.
      if (FAILED(expert->IsExcludedFromGeneration(features[i], excluded))) break;
      if (excluded) continue;
      if (FAILED(expert->GetObjectForGeneration(features[i], drawn.Receive()))) break;
      if (drawn) bodies.Append(drawn);
    }
    return S_OK;
  }
  HRESULT GetOtherBodies() override { return E_FAIL; }

 private:
  RequestOperator operator_;
};
VEK_EXTENSION(VekDrwGenBodyRequestImpl, VekDataExtension, "MechanicalTool", "HybridBody", "GSMTool")
VEK_ANSWERS(VekDrwGenBodyRequestImpl, VekIGenBodyRequest)

class VekDrwGenPartRequestImpl : public VekIGenPartRequest {
  VEK_COMPONENT(VekDrwGenPartRequestImpl)
 public:
  HRESULT GetSolidBodies(const VekUnicodeString& context, Objects& bodies) override {
    // Passed on as the part gives them; unlike the three lists below, these are not filtered.
    if (VekIPartRequest_var part = GetImpl()) part->GetSolidBodies(context, bodies);
    return S_OK;
  }
  HRESULT GetBodies(const VekUnicodeString& context, Objects& bodies) override {
    return GetFiltered(&VekIPartRequest::GetBodies, context, bodies);
  }
  HRESULT GetHybridBodies(const VekUnicodeString& context, Objects& bodies) override {
    return GetFiltered(&VekIPartRequest::GetHybridBodies, context, bodies);
  }
  HRESULT GetGeometricalSets(const VekUnicodeString& context, Objects& sets) override {
    return GetFiltered(&VekIPartRequest::GetGeometricalSets, context, sets);
  }
  // Works on the caller's list in place. A failure midway leaves out what was removed up to then.
  HRESULT RemoveExcluded(Objects& list) override {
    VekIMmiDftGenRequestOperator* expert = operator_.Get(GetImpl(), kComplaint);
    if (!expert) return E_FAIL;
    // From the end, since a removal only shifts what follows: taking out 3 of 5 moves 4 and 5,
    // which were judged already.
    for (int i = list.Size(); i > 0; --i) {
      unsigned char excluded = 0;
      if (FAILED(expert->IsExcludedFromGeneration(list[i], excluded))) return E_FAIL;
      if (excluded == 1) list.RemovePosition(i);
    }
    return S_OK;
  }

 private:
  // Calls the list method of the part that the member pointer names, then filters all of `found`,
  // including what the caller had in it before.
  HRESULT GetFiltered(HRESULT (VekIPartRequest::*list)(const VekUnicodeString&, Objects&),
                      const VekUnicodeString& context, Objects& found) {
    if (VekIPartRequest_var part = GetImpl()) (part.Get()->*list)(context, found);
    RemoveExcluded(found);
    return S_OK;
  }

  RequestOperator operator_;
};
VEK_EXTENSION(VekDrwGenPartRequestImpl, VekDataExtension, "MechanicalPart")
VEK_ANSWERS(VekDrwGenPartRequestImpl, VekIGenPartRequest)
