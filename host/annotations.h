// The views with notes that the designer put into the parts of the model.
#pragma once

#include "host/drawing.h"
#include "host/examples.h"

// One drawing view for each of them. A part that stands several times gives its views once.
void AddAnnotationViews(Drawing& drawing);

// What the example says of its tapped hole.
void Annotate(const Bracket& bracket);
