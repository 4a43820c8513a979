// Relations of a drawing: which products its views lead to, and how to lead them elsewhere.
#pragma once

#include "platform/products/components.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/links.h"

// What a drawing is stored as. Its relations lead from each view to each place in a product to which anything
// in the view has a link: what it shows, what the user changed, patterns, symbols, connectors. A place is
// told by its path of instances below the root product; the root itself has the root as its path.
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
