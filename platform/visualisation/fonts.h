// The lettering of drawings.
#pragma once

#include <string>

namespace vek {

// Families to look for, the best first, in the words of a style sheet. The first one has the letters of ISO
// 3098.
inline constexpr char kFontFamilies[] = "osifont, 'DejaVu Sans', sans-serif";
inline constexpr char kFontFamily[] = "osifont";

// Both for letters whose capitals are one unit high. The text must be clean.
double GetTextWidth(const std::string& text);
double GetFontSize();

// The text as valid UTF-8 without control characters: what both XML and fonts can take.
std::string CleanText(const std::string& text);

}  // namespace vek
