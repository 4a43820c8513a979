// Lengths of visible and hidden lines, from the engine and from others that know them.
#pragma once

#include "platform/hidden_line/engine.h"
#include "tests/hidden_line/bodies.h"

// Lengths in the view. Smooth edges count only where the body turns away from the eye.
struct LineLengths {
  double visible = 0, hidden = 0;     // what is covered counts as hidden
  std::vector<double> visibleOfEdge;  // of all shapes, in their order; smooth edges have none
};

LineLengths MeasureEngine(const bodies::Shapes& shapes, const TestView& view);
LineLengths MeasureKernel(const bodies::Shapes& shapes, const TestView& view);

// Length of the lines whose visibility contradicts a fine mesh of the shapes. Where two surfaces nearly
// touch, the mesh cannot tell; those places stay out.
double LengthAgainstMesh(const bodies::Shapes& shapes, const TestView& view);

// A drawing to look at.
void WriteSvg(const vek::hlr::Result& result, const char* path);
