// The geometry from which new views are made: profiles, work sketches, imported faces, axis systems.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/products/occurrences.h"

// An element that a client picked in 3D, with its product.
struct PickedElement {
  explicit PickedElement(VekBaseUnknown* picked);
  VekIDftLinkableObject_var Link() const;
  // The product in which it lies, as the one source of a view.
  HRESULT ListProduct(VekIUnknownList_var& sources) const;

  VekIPLOInfo_var info;
  VekBaseUnknown_var object;  // the element itself
};

struct CreationGeometry {
  enum ImportedKind : unsigned char { kProjectedAxis, kProjectedPlane };

  // An empty sketch in the drawing of the sheet; null when that makes none.
  static VekISketch_var CreateSketch(const VekISheet_var& sheet, const VekMathPlane& plane);
  // A view that belongs to no make-up, to draw the profile of another view in. `origin` may be null.
  static HRESULT CreateWorkSketch(const VekISheet_var& sheet, VekISketch_var& sketch,
                                  const VekMathPlane& plane, const VekMathPoint2D* origin);
  // Ties the profile of the view's section or projection to the 3D face that it was made from.
  static HRESULT SetImportedGeometry(ImportedKind kind, const VekIView_var& view,
                                     const VekIPLMNavRepOccurrence_var& occurrence, const VekFace_var& face,
                                     const VekBody_var& body);
  // The origin of the plane stays the origin of the view.
  static HRESULT CreateViewAxisSystem(const VekMathPlane& plane, const VekIView_var& view);

  // With its make-up.
  static HRESULT DeleteView(const VekIView_var& view);
  // The view in which the section was drawn.
  static HRESULT DeleteSectionReferenceView(const VekIView_var& view);

  static HRESULT BuildProductPLOInfo(VekBaseUnknown* product, VekIPLOInfo** info);
  // Whether the profile runs from one side of what a broken view leaves out to the other.
  static bool IsProfileAcrossBreak(const VekIView_var& view, const VekListValVekMathPoint2D& points);
};
