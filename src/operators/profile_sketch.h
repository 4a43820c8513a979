// Sketches in which operators keep their profiles.
#pragma once

#include "platform/features/feature.h"
#include "platform/math/basics.h"
#include "platform/sketch/sketches.h"

// The sketch becomes a component of the operator, in its attribute "Sketch". One that was drawn in a make-up
// of its own leaves it, and the make-up goes.
void AdoptProfile(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch);

// Where the sketch lies; throws without sketch.
VekMathPlane GetPlane(const VekISketch_var& sketch);
