// What a 3D source wants to see in a view beyond its bodies.
#pragma once

#include <optional>

#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/geometry/objects.h"
#include "platform/visualisation/properties.h"

// A symbolic representation: the 2D object that shows it, and the element that it stands for.
class VekDftGenSymbolicRepresentationSpecificationImpl
    : public VekIDftGenSymbolicRepresentationSpecification {
  VEK_COMPONENT(VekDftGenSymbolicRepresentationSpecificationImpl)
 public:
  HRESULT SetKindFlag(bool flag) override;
  // Fails, and makes the kind 0, when it is none of the two that a flag can tell apart.
  HRESULT GetKindFlag(bool& flag) override;
  HRESULT SetKind(int kind) override;
  HRESULT GetKind(int& kind) override;
  HRESULT SetFirstText(const VekUnicodeString& text) override;
  HRESULT GetFirstText(VekUnicodeString& text) override;
  HRESULT SetSecondText(const VekUnicodeString& text) override;
  HRESULT GetSecondText(VekUnicodeString& text) override;
  HRESULT SetReference(VekBaseUnknown* object) override;
  HRESULT GetReference(VekBaseUnknown** object) override;
  HRESULT SetObject2D(VekBaseUnknown* object) override;
  HRESULT GetObject2D(VekBaseUnknown** object) override;
  HRESULT DeleteObject2D() override;
  HRESULT SetFirstTextList(const VekListValVekUnicodeString& texts) override;
  HRESULT GetFirstTextList(VekListValVekUnicodeString& texts) override;
  HRESULT SetSecondTextList(const VekListValVekUnicodeString& texts) override;
  HRESULT GetSecondTextList(VekListValVekUnicodeString& texts) override;

 private:
  int kind_ = 0;
  VekUnicodeString firstText_, secondText_;
  VekBaseUnknown_var reference_, object2D_;
  VekListValVekUnicodeString firstTexts_, secondTexts_;
};

// A point or curve, with its graphic properties as they are.
class VekDftGenGeomSpecificationImpl : public VekIDftGenGeomSpecification {
  VEK_COMPONENT(VekDftGenGeomSpecificationImpl)
 public:
  HRESULT SetGeometry(VekGeometry* geometry) override;
  HRESULT GetGeometry(VekGeometry** geometry) override;
  // Also out of its geometric container. S_FALSE when there is none.
  HRESULT RemoveGeometry() override;
  HRESULT SetFirstReference(VekBaseUnknown* reference) override;
  HRESULT GetFirstReference(VekBaseUnknown** reference) override;
  HRESULT SetSecondReference(VekBaseUnknown* reference) override;
  HRESULT GetSecondReference(VekBaseUnknown** reference) override;
  HRESULT SetVisuProperties(const VekVisPropertiesValues* properties) override;
  HRESULT GetVisuProperties(VekVisPropertiesValues** properties) override;
  HRESULT SetOption(int option) override;
  HRESULT GetOption(int& option) override;

 private:
  VekGeometry_var geometry_;
  VekBaseUnknown_var firstReference_, secondReference_;
  std::optional<VekVisPropertiesValues> properties_;
  int option_ = 0;
};
