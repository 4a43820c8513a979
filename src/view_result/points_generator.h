// Brings the lone points of parts and products into a view.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "preprocessing/solid_record.h"

// Whether the style of the view names points after the features that made them.
bool NamesPoints(const VekIHlrView_var& view);

class VekDrw3DPointsGenerator {
 public:
  // The request must outlive the generator.
  VekDrw3DPointsGenerator(VekIView* view, const ViewRequest& request);

  // The body's own lone points, and those of its polyhedral body. `owner`: its place in the product.
  void AddBody(const std::shared_ptr<VekDrwSolStruct>& solid, const VekMathTransformation& placement,
               VekIDftLinkableObject* owner);
  // Makes the points. E_FAIL when there were none.
  HRESULT CreatePointsFromVertices();
  HRESULT CreatePointsFromPolyBodies();

 private:
  struct Body {
    std::shared_ptr<VekDrwSolStruct> solid;
    VekMathTransformation placement;
    VekIDftLinkableObject_var owner;
  };
  bool CreatePoint(const Body& body, VekVertex* vertex);
  VekGeometry_var FindOrigin(const Body& body, VekVertex* vertex) const;
  VekUnicodeString GetName(const Body& body, VekVertex* vertex) const;
  void Dress(const Body& body, VekIDrawItem& item) const;

  VekIView_var view_;
  VekIHlrView_var feature_;
  VekIDrwHLREltFactory_var factory_;
  const ViewRequest& request_;
  VekPlane_var surface_;  // of the drawing, for the points to lie on
  bool namesPoints_ = false;
  std::vector<Body> bodies_, polyBodies_;
};
