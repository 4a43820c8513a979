// Drawing views made from views of the 3D model: annotation views and 2D layouts. They follow their source.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"
#include "platform/runtime/documents.h"

VEK_HANDLES(VekIDftGenView);
VEK_HANDLES(VekIDftLinkableObject);
struct AnnotationSection;

// What such a source says of itself, in the coordinates of the product.
struct Source3DView {
  // `placement`: of the source's part in the product. Fails when the object is no such view.
  HRESULT Read(VekBaseUnknown* source, const VekMathTransformation& placement);
  bool IsSection() const { return viewKind == VekDrwSectionView || viewKind == VekDrwSectionCut; }
  // In which the profile of the section is drawn: it sees the cut as a line.
  VekMathPlane GetProfilePlane() const;
  // The section that it defines, with its profile in this plane.
  HRESULT CutIn(const VekMathPlane& drawn, AnnotationSection& section) const;

  VekIView_var view;
  VekMathPlane plane;
  int viewKind = VekDrwNoView;
  bool hasProfile = false, isAligned = false;  // a section without profile cuts along its plane
  VekListVal<VekMathPoint> profile;
};

class VekDftGenModelerTPSToolBox {
 public:
  static bool IsViewTPS(const VekIView_var& view);
  // The link to what the view was made from. It may show other objects too; null when none of them is a view
  // of the 3D model, or several are.
  static VekIDftLinkableObject_var FindSource(VekIDftGenView* view);
  // Brings the view in line with its source, and all that derive from it along. Answers S_FALSE when nothing
  // had to change; within an update, always S_OK.
  static HRESULT TPSAction(const VekIView_var& view, int duringUpdate);
};
