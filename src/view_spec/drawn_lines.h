// Which lines a view was drawn with, and which ones it would show now.
//
// A quick detail shows the lines of its mother view: what counts for it is how that one is set, opened and
// cut. One that has breakouts or a box of its own is drawn as it says itself.
#pragma once

#include "platform/drafting/generation_spec.h"

// The view from which a quick detail can take its lines, once that one is up to date. Null when it has to
// compute them, and for all other views.
VekIGenerSpec_var FindSourceOfLines(VekIGenerSpec& view);
// A quick detail gets the settings of this source, which may still wait for its update.
void FollowSourceOfLines(VekIGenerSpec& view);

// True also of views from older drawings, which did not keep it.
bool AreLinesAsDrawn(VekIGenerSpec& view);
// From now on the view shows them as they are.
void KeepLinesAsDrawn(VekIGenerSpec& view);
// Whether a quick detail shows less than its mother view would by now, or more.
bool HasMotherChangedSinceDrawn(VekIGenerSpec& view);

// Whether lines end with their part where flush ones go on. In views from older drawings they run through,
// and belong to the first part.
bool DoLinesEndWithParts(const VekIHlrView_var& generation);
void EndLinesWithParts(const VekIHlrView_var& generation);
