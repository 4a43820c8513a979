// Work that may crash or never end: a process of its own does it, and hands back what it found.
#pragma once

#include <functional>
#include <optional>
#include <string>

namespace vek {

// What the work returned. Nothing when it crashed, threw, or computed for longer than so many seconds.
//
// It sees everything as it is now, and changes nothing here.
std::optional<std::string> RunApart(unsigned seconds, const std::function<std::string()>& work);

}  // namespace vek
