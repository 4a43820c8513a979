// The lettering of drawings.
#pragma once

#include <string>
#include <vector>

namespace vek {

// Families to look for, the best first, in the words of a style sheet. The first one has the letters of ISO
// 3098; the others have those that it lacks.
inline constexpr char kFontFamilies[] = "osifont, 'DejaVu Sans', 'DejaVu Sans Mono', sans-serif";

// Both for letters whose capitals are one unit high. The text must be clean.
double GetTextWidth(const std::string& text);
double GetFontSize();

// A piece of text that is written with one font.
struct Lettering {
  const char* family;
  std::string text;
  double width;  // as above
};
std::vector<Lettering> ChooseFonts(const std::string& text);

// The text as valid UTF-8 without control characters: what both XML and fonts can take.
std::string CleanText(const std::string& text);

}  // namespace vek
