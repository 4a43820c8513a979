// Assemblies in STEP files whose parts may lie in files of their own. Inside this service only.
#pragma once

#include "platform/products/step_content.h"
#include "platform/runtime/values.h"

namespace vek::step {

// What the file holds, with all that it takes from others. What is missing or wrong somewhere is added to the
// remarks. Throws what leaves nothing to be drawn.
Content ReadFiles(const VekUnicodeString& path, std::vector<VekUnicodeString>& remarks);

}  // namespace vek::step
