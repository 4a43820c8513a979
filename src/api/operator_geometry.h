// Where the operators of a view lie in space. Answers are those of VekIDftGenToolBox: S_FALSE when the view
// has no such operator; arrays are new[], for the caller.
#pragma once

#include "platform/drafting/views.h"
#include "platform/math/transformations.h"

struct OperatorGeometry {
  VekIView_var view;

  HRESULT GetSectionProfile(VekMathPoint** points, int* count, VekMathVector* direction, bool* aligned,
                            bool* sectionCut) const;
  HRESULT GetClippingBoxCorners(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                                VekMathPoint* alongK) const;
  HRESULT GetClippingSlabPlanes(VekMathPlane* first, VekMathPlane* second) const;
  HRESULT GetClippingPlane(VekMathPlane* plane) const;
  HRESULT GetBreakoutProfile(int index, VekMathPoint** points, int* count, VekMathPlane* first,
                             VekMathPlane* second) const;
  HRESULT GetBreakPlanes(int index, VekMathPlane* first, VekMathPlane* second, VekMathVector* firstShift,
                         VekMathVector* secondShift) const;
  HRESULT GetDetailPolygon(VekMathPoint** points, int* count, bool* clipping, bool* quick) const;
  HRESULT GetDetailCircle(VekMathPoint* center, double* radius, bool* clipping, bool* quick) const;
};

// The plane in which a line of a section's profile cuts, for an item that was drawn there.
HRESULT GetProfileLinePlane(VekBaseUnknown* item, VekMathPlane* plane, bool* cut);
