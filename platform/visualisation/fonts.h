// The lettering of drawings.
#pragma once

#include <string>

namespace vek {

// Families to look for, the best first, in the words of a style sheet. The first one has the letters of ISO
// 3098.
inline constexpr char kFontFamilies[] = "osifont, 'DejaVu Sans', sans-serif";
inline constexpr char kFontFamily[] = "osifont";

// Both for letters whose capitals are one unit high.
double GetTextWidth(const std::string& text);
double GetFontSize();

}  // namespace vek
