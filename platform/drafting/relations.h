// Relations of a drawing: which products its views lead to, and how to lead them elsewhere.
#pragma once

#include "platform/products/components.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/links.h"

// What a drawing is stored as. Its relations are the links of its views to 3D, with their path of instances
// below the root product; a link to the root itself has the root as its path.
class VekDrawingRepresentation : public VekIPLMComponent, public VekIOmbRelationalContent {
  VEK_COMPONENT(VekDrawingRepresentation)
 public:
  explicit VekDrawingRepresentation(VekIContainer* drawing = nullptr) : drawing_(drawing) {}
  // None: a drawing is a document of its own.
  HRESULT GetAdpIdentificator(VekIAdpPLMIdentificator** identificator) override { return E_NOTIMPL; }
  HRESULT GetRelationSpecifications(VekOmbRelationSpecifications** specifications) override;

 private:
  VekIContainer_var drawing_;
};
