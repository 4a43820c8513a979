// Sketches and the planes in which they lie.
#pragma once

#include <optional>

#include "platform/math/basics.h"
#include "platform/sketch/sketches.h"

// None for what is no sketch.
std::optional<VekMathPlane> VekGetSketchPlane(const VekISketch_var& sketch);
HRESULT VekSetSketchPlane(const VekISketch_var& sketch, const VekMathPlane& plane);
// Null without factory.
VekISketch_var VekCreateSketch(const VekISketchFactory_var& factory, const VekMathPlane& plane);
