// Stretches that lie on one another in the view.
#pragma once

#include <vector>

namespace vek::hlr {

struct Stretch;

// Finds which stretches run on the same line or curve of the view, and marks as covered what lies exactly
// under a nearer one. Stretches are cut where that begins or ends.
void MarkCovered(std::vector<Stretch>& stretches);

}  // namespace vek::hlr
