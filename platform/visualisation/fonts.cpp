#include "platform/visualisation/fonts.h"

#include <cairo.h>

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace {

struct Font {
  cairo_scaled_font_t* scaled = nullptr;
  double size = 0;  // that makes capitals one unit high

  Font() {
    constexpr double kEm = 1000;
    cairo_font_face_t* face =
        cairo_toy_font_face_create(vek::kFontFamily, CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_matrix_t em, identity;
    cairo_matrix_init_scale(&em, kEm, kEm);
    cairo_matrix_init_identity(&identity);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    scaled = cairo_scaled_font_create(face, &em, &identity, options);
    cairo_font_options_destroy(options);
    cairo_font_face_destroy(face);

    cairo_text_extents_t capital;
    cairo_scaled_font_text_extents(scaled, "H", &capital);
    size = capital.height > 0 ? kEm / capital.height : 1.4;
  }
};

const Font& TheFont() {
  static const Font& font = *new Font;
  return font;
}

}  // namespace

double vek::GetFontSize() {
  return TheFont().size;
}

static double Measure(const std::string& text) {
  cairo_text_extents_t extents;
  cairo_scaled_font_text_extents(TheFont().scaled, text.c_str(), &extents);
  return extents.x_advance / 1000 * TheFont().size;
}

// The letters of all marks in a view are looked at again with each new one.
double vek::GetTextWidth(const std::string& text) {
  constexpr std::size_t kMostKnown = 1000;
  thread_local std::unordered_map<std::string, double> known;
  if (const auto found = known.find(text); found != known.end()) return found->second;
  if (known.size() == kMostKnown) known.clear();
  return known[text] = Measure(text);
}

// Length of the character that begins here; 0 when these bytes are none.
static int LengthOfCharacter(const std::string& text, std::size_t at) {
  auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  unsigned first = byte(at);
  if (first < 0x80) return 1;
  int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  if (first < 0xC2 || first > 0xF4) return 0;
  for (int i = 1; i < length; ++i)
    if ((byte(at + i) & 0xC0) != 0x80) return 0;
  unsigned second = byte(at + 1);
  bool overlong = (first == 0xE0 && second < 0xA0) || (first == 0xF0 && second < 0x90);
  bool surrogate = first == 0xED && second >= 0xA0, beyond = first == 0xF4 && second >= 0x90;
  bool noCharacter = first == 0xEF && second == 0xBF && byte(at + 2) >= 0xBE;
  return overlong || surrogate || beyond || noCharacter ? 0 : length;
}

std::string vek::CleanText(const std::string& text) {
  std::string clean;
  for (std::size_t at = 0; at < text.size();) {
    int length = LengthOfCharacter(text, at);
    unsigned char first = text[at];
    if (length == 0)
      clean += "\uFFFD";
    else if (first == '\t' || first == '\n')
      clean += ' ';
    else if (first >= 0x20 && first != 0x7F)
      clean.append(text, at, length);
    at += std::max(length, 1);
  }
  return clean;
}
