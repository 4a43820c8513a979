// Sketches in which operators keep their profiles.
#pragma once

#include <optional>
#include <vector>

#include "platform/features/feature.h"
#include "platform/math/basics.h"
#include "platform/sketch/sketches.h"

VEK_HANDLES(VekIView);

// The sketch becomes a component of the operator, in its attribute "Sketch". One that was drawn in a make-up
// of its own leaves it, and the make-up goes.
void AdoptProfile(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch);

// A new one in the plane of the view that it changes; nobody holds it yet. Null for a view that is drawn by
// hand.
VekISketch_var CreateProfile(const VekIView_var& view);

// Where the sketch lies; throws without sketch.
VekMathPlane GetPlane(const VekISketch_var& sketch);
VekListValVekI2DWFGeometry_var ListLines(const VekISketch_var& sketch);
// The ends of its lines, one after the other, whichever way each line was drawn. None without lines.
std::vector<VekMathPoint2D> ReadPolyline(const VekISketch_var& sketch);

// On which side of its first line one looks at the profile: 1 when `sight` leads to the left of the line, -1
// when to the right. Straight along it there is no side, and `along` is answered. None without line.
std::optional<int> FindSide(const VekISketch_var& sketch, const VekMathVector& sight, int along = -1);

// How the image of the profile's line is turned in the new view.
enum class ProfileTurn {
  kNone,
  kLevel,              // it runs level, and never backwards
  kLevelUnlessUpright  // the same, but upright lines stay upright
};
// The plane of the view that shows what `sight` meets when one looks from a line in the parent's plane.
VekMathPlane LookFromLine(const VekMathPlane& parent, const VekMathDirection& line,
                          const VekMathDirection& sight, ProfileTurn turn);

// The operator takes over the 3D elements on which the sketch was drawn, and lets go those that it had.
// E_FAIL when the sketch has none.
HRESULT TransferImportedGeometry(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch);
