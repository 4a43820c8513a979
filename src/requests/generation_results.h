// What 3D sources hand back: exact bodies, polyhedral bodies, and representations.
//
// Made by the request factory, and gone with the computation that they feed.
#pragma once

#include <algorithm>

#include "platform/drafting/generation_protocol.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/polyhedral/body.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"
#include "requests/applicative_infos.h"
#include "requests/held_values.h"

// What drawn items may take from 3D: how the object is shown there is no concern of theirs.
VekVisPropertiesValues KeepDrawnProperties(const VekVisPropertiesValues& properties);

// All that exact and hybrid results have in common.
template <class Interface>
class ResultOptions : public Interface {
 public:
  // The path is held as a value of its own, apart from the relative placement: setting one does
  // not touch the other.
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) override {
    return held::Keep(path, path_);
  }
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) override {
    return held::Give(path_, path);
  }
  HRESULT SetRelativeTransformation(const VekMathTransformation* placement) override {
    return held::Keep(placement, placement_);
  }
  HRESULT GetRelativeTransformation(VekMathTransformation** placement) override {
    return held::Give(placement_, placement);
  }
  HRESULT SetFeature(VekOmbObjectInContext* feature) override { return held::Keep(feature, feature_); }
  HRESULT GetFeature(VekOmbObjectInContext** feature) override { return held::Give(feature_, feature); }
  HRESULT SetGeoFactory(VekGeoFactory* factory) override { return held::Keep(factory, factory_); }
  HRESULT GetGeoFactory(VekGeoFactory** factory) override { return held::Give(factory_, factory); }
  HRESULT SetVisuProperties(const VekVisPropertiesValues* properties) override {
    // The outcome of Keep is read from the field and not from its result code, so this method
    // returns S_OK in either case.
    held::Keep(properties, properties_);
    // Works on the held values, so the caller's properties stay as they are. GetVisuProperties
    // therefore gives back less than was set: opacity and the show and pick states are gone, and
    // the line type is the converted one.
    if (properties_) properties_ = KeepDrawnProperties(*properties_);
    return S_OK;
  }
  HRESULT GetVisuProperties(VekVisPropertiesValues** properties) override {
    return held::Give(properties_, properties);
  }
  // The 3 in the parameter is not enforced by the language, which passes a mere pointer. The
  // caller has to provide three readable entries; only null is caught.
  HRESULT SetGraphicPriority(const VekDftGraphicPriority priorities[3]) override {
    if (!priorities) return E_INVALIDARG;
    // Copied entry by entry, so the caller's array may go after the call.
    std::copy_n(priorities, 3, priorities_);
    return S_OK;
  }
  HRESULT GetGraphicPriority(VekDftGraphicPriority priorities[3]) override {
    // Here the caller provides the room for three entries, and nothing is allocated.
    if (!priorities) return E_INVALIDARG;
    std::copy_n(priorities_, 3, priorities);
    return S_OK;
  }
  HRESULT SetViewOperatorsToInhibit(VekListOfVekDftGenOperatorType* operators) override {
    return held::Keep(operators, inhibited_);
  }
  HRESULT GetViewOperatorsToInhibit(VekListOfVekDftGenOperatorType** operators) override {
    return held::Give(inhibited_, operators);
  }
  // Both filters are replaced together: to change one, read the two and set them again.
  HRESULT SetBodyFilterDefinition(VekDftBodyFilterDefinition first,
                                  VekDftBodyFilterDefinition second) override {
    firstFilter_ = first;
    secondFilter_ = second;
    return S_OK;
  }
  HRESULT GetBodyFilterDefinition(VekDftBodyFilterDefinition& first,
                                  VekDftBodyFilterDefinition& second) override {
    first = firstFilter_;
    second = secondFilter_;
    return S_OK;
  }
  // The first call with create makes the container and leaves it in infos_. Calls after that reach
  // the same infos, whether they ask for creation or not.
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container, bool create) override {
    return GiveApplicativeInfos(infos_, container, create);
  }
  HRESULT SetHLRPriorityGroup(int group) override { return Set(priorityGroup_, group); }
  HRESULT GetHLRPriorityGroup(int& group) override { return Set(group, priorityGroup_); }
  HRESULT SetHiddenLineMode(VekDftGenHiddenLineMode mode) override { return Set(hiddenLines_, mode); }
  HRESULT GetHiddenLineMode(VekDftGenHiddenLineMode& mode) override { return Set(mode, hiddenLines_); }

  // Adds to the list where the other setters replace. After the faces F1, null and F2 it holds F1
  // and F2, and null still returns S_OK. Nothing here takes a face out again or looks for one
  // given twice.
  HRESULT SetFilledFace(VekFace* face) override {
    if (face) filledFaces_.Append(face);
    return S_OK;
  }
  // Returns the list directly, so having no filled face is not reported as a failure as it could
  // be through a result code.
  VekListValVekGeometry_var GetFilledFacesList() override { return filledFaces_; }
  HRESULT SetFilledTag(int tag) override { return Set(filledTag_, tag); }
  HRESULT GetFilledTag(int& tag) override { return Set(tag, filledTag_); }
  HRESULT SetIdentifier(int identifier) override { return Set(identifier_, identifier); }
  HRESULT GetIdentifier(int& identifier) override { return Set(identifier, identifier_); }
  HRESULT SetGeometryType(VekDftBodyGeomType type) override { return Set(geometryType_, type); }
  HRESULT GetGeometryType(VekDftBodyGeomType& type) override { return Set(type, geometryType_); }
  HRESULT SetCutModeForSection(VekDftGenCutModeForSection mode) override { return Set(cutMode_, mode); }
  HRESULT GetCutModeForSection(VekDftGenCutModeForSection& mode) override { return Set(mode, cutMode_); }

 private:
  // Serves both directions, since the first argument is the one written: setters name the field
  // first, getters the parameter. T is deduced from both arguments, so a field and its parameter
  // must have exactly the same type or the call does not compile.
  template <class T>
  static HRESULT Set(T& to, T from) {
    to = from;
    return S_OK;
  }

  // Optional, so that a path never set differs from a path without instances. The same goes for a
  // placement that was never set and one that moves nothing.
  std::optional<VekListValVekIPrdObject_var> path_;
  std::optional<VekMathTransformation> placement_;
  std::optional<VekVisPropertiesValues> properties_;
  VekOmbObjectInContext_var feature_;
  VekGeoFactory_var factory_;
  VekHandle<VekListOfVekDftGenOperatorType> inhibited_;
  VekIDftGenApplicativeInfoContainer_var infos_;
  VekListValVekGeometry_var filledFaces_;
  // The braces here and below set these values to zero, so that getters called before any setter
  // read defined values.
  VekDftGraphicPriority priorities_[3] = {};
  VekDftBodyFilterDefinition firstFilter_{}, secondFilter_{};
  VekDftBodyGeomType geometryType_{};
  VekDftGenHiddenLineMode hiddenLines_{};
  VekDftGenCutModeForSection cutMode_{};
  // Their getters succeed from the start. A group, tag or identifier of 0 therefore cannot be told
  // from one that was never set.
  int priorityGroup_ = 0, filledTag_ = 0, identifier_ = 0;
};

// Adds only the exact body to the shared options.
class VekDftGenResultImpl : public ResultOptions<VekIDftGenResultInternal> {
  VEK_COMPONENT(VekDftGenResultImpl)
 public:
  HRESULT SetBody(VekBody* body) override { return held::Keep(body, body_); }
  HRESULT GetBody(VekBody** body) override { return held::Give(body_, body); }

 private:
  // Held by a counting handle, unlike the representation of a light result, so the body lives at
  // least as long as this result holds it.
  VekBody_var body_;
};

// At most one of the two bodies is held.
class VekDftGenHybridResultImpl : public ResultOptions<VekIDftGenHybridResultInternal> {
  VEK_COMPONENT(VekDftGenHybridResultImpl)
 public:
  // The exact body is dropped first, whatever comes in. After SetExactBody with E and
  // SetPolyhedralBody with P, only P is held; keeping both would leave readers unable to tell
  // which one counts.
  HRESULT SetPolyhedralBody(VekPolyBody* body) override {
    exact_ = nullptr;
    return held::Keep(body, polyhedral_);
  }
  HRESULT GetPolyhedralBody(VekPolyBody** body) override { return held::Give(polyhedral_, body); }
  // The mirror of SetPolyhedralBody: the two have to stay in step when either is changed.
  HRESULT SetExactBody(VekBody* body) override {
    polyhedral_ = nullptr;
    return held::Keep(body, exact_);
  }
  HRESULT GetExactBody(VekBody** body) override { return held::Give(exact_, body); }

 private:
  VekBody_var exact_;
  VekPolyBody_var polyhedral_;
};

// The representation is not counted, and outlives the result unless DestroyRep is called.
class VekDftGenLightResultImpl : public VekIDftGenLightResultInternal {
  VEK_COMPONENT(VekDftGenLightResultImpl)
 public:
  HRESULT SetRep(VekRep* rep) override;
  HRESULT GetRep(VekRep** rep) override;
  // Path and placement are repeated here because this class does not derive from ResultOptions. A
  // change to how those are kept there does not reach light results.
  HRESULT SetAbsolutePathOfInstances(const VekListValVekIPrdObject_var* path) override {
    return held::Keep(path, path_);
  }
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) override {
    return held::Give(path_, path);
  }
  HRESULT SetRelativeTransformation(const VekMathTransformation* placement) override {
    return held::Keep(placement, placement_);
  }
  HRESULT GetRelativeTransformation(VekMathTransformation** placement) override {
    return held::Give(placement_, placement);
  }
  // Only notes the wish; nothing is destroyed before DestroyRep is called.
  HRESULT SetRepToDestroy(bool toDestroy) override;
  HRESULT GetRepToDestroy(bool& toDestroy) override;
  HRESULT DestroyRep() override;
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** container, bool create) override {
    return GiveApplicativeInfos(infos_, container, create);
  }

 private:
  // SetRep over an earlier pointer just forgets that one. To have it destroyed, DestroyRep must
  // run before the next SetRep.
  VekRep* rep_ = nullptr;
  // Off at first, so DestroyRep alone only lets go of the representation. The flag survives
  // DestroyRep and then applies to the next representation that is set.
  bool toDestroy_ = false;
  std::optional<VekListValVekIPrdObject_var> path_;
  std::optional<VekMathTransformation> placement_;
  VekIDftGenApplicativeInfoContainer_var infos_;
};

// Destroys a representation unless somebody else still shows it.
void DestroyUnusedRep(VekRep& rep);
