// The slices of which a raster view is put together. Each one shows the model cut along one plane, in its own
// part of the view. What other operators would call a section or a breakout is no more than that here.
#pragma once

#include <span>

#include "interfaces/view_request.h"

struct VekDrwSolStruct;
class Vek3DRep;

struct VekDrwHRVSlice {
  // Of a section cut only the cut faces are shown.
  enum Kind { kUncut, kSection, kSectionCut, kBreakout };

  // What takes something of the body there: the cut, or that of the section. Null for one that stays whole.
  const VekMathPlane* FindCut(const VekDrwSolStruct& solid) const;

  Kind kind = kUncut;
  VekMathTransformation toView;     // lays what an unfolded profile cuts in line with the rest
  VekMathPlane cut;                 // there; what its normal points to is gone
  std::optional<VekMathPlane> end;  // of a limited depth, in the same way
  // A breakout in a section: there that has cut, too, what the breakout leaves whole.
  std::optional<VekMathPlane> section;
  // The part of the view that the cut reaches, and those of deeper cuts. The slice shows what all of them
  // keep. None: all of it.
  std::vector<ViewRegion> regions;
  VekBaseUnknown_var source;  // the line of the profile, or the breakout
};

// How far above the plane of the view a cut runs at one of its points.
double GetHeight(const VekMathPlane& cut, const VekMathPlane& view, const VekMathPoint2D& point);

// From the eye into the depth. Throws a view error for breakouts that cannot be shown this way. `model`:
// where the model stands.
std::vector<VekDrwHRVSlice> ListSlices(const ViewRequest& request, const VekIView_var& view,
                                       const VekMathBox& model);

// Whether a section leaves out what it does not cut: all of it stands before the cuts of these slices.
bool IsBeforeSection(std::span<const VekDrwHRVSlice> slices, const VekMathPlane& view,
                     const VekDrwSolStruct& solid, Vek3DRep& rep);

// What 3D boxes leave out, as planes: all that their normals point to.
std::vector<VekMathPlane> ListBoxSides(const VekListValVekISpecObject_var& operators3D,
                                       const VekMathBox& model);
