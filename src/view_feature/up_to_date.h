// What makes a view out of date, asked of its generation feature.
#pragma once

#include "platform/drafting/generation_spec.h"

// Whether the objects that the view shows let it take over what they show.
bool IsExtractable(const VekIHlrView_var& feature);
// A locked view stays as it is.
bool IsUpdateAllowed(const VekIHlrView_var& feature);
bool HasUnusableFilter(const VekIHlrView_var& feature);
// Whether the stamps of what the view is linked to are those of its last update.
bool AreStampsEqual(const VekIHlrView_var& feature);
// Links, filters, patterns and section. A view that may not be updated counts as up to date, unless some of
// what it shows is gone.
bool IsResultUpToDate(const VekIHlrView_var& feature);
// While the stamps are kept, a series of questions reads each of them once.
HRESULT KeepStamps(const VekIHlrView_var& feature, bool keep);
