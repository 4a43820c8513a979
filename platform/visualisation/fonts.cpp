/*
 * Measures text in units of a capital's height, picks a font for each piece of it and turns raw
 * bytes into valid UTF-8. ChooseFonts splits a text into runs, each with the first listed font
 * that has its letters, and GetTextWidth adds up the widths of these runs and remembers the sum.
 * The fonts are loaded on first use and stay for the life of the process.
 */
#include "platform/visualisation/fonts.h"

#include <cairo.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <unordered_map>

namespace {

constexpr double kEm = 1000;

// From space to tilde in the first font, for capitals that are so high. Its releases space these letters
// differently, and a sheet is to be laid out alike on every machine.
constexpr double kHeightOfCapitals = 1510;
constexpr char kFirstLetter = ' ', kLastLetter = '~';
constexpr short kWidths[] = {
    890,  450,  801,  1256, 954,  1564, 1258, 417,  522,  522,  1078, 952,  477,  952,  413,  1006,
    1162, 994,  1172, 1176, 1179, 1248, 1205, 1183, 1209, 1234, 455,  522,  952,  950,  952,  951,
    1660, 1258, 1374, 1228, 1345, 1227, 1255, 1411, 1462, 662,  847,  1393, 1203, 1616, 1440, 1371,
    1348, 1404, 1463, 1371, 1269, 1430, 1455, 1811, 1430, 1482, 1344, 544,  946,  544,  798,  952,
    646,  1112, 1226, 1025, 1213, 1211, 1109, 1253, 1199, 615,  670,  1231, 786,  1525, 1193, 1191,
    1249, 1193, 1016, 1192, 977,  1208, 1192, 1561, 1219, 1219, 950,  644,  452,  644,  954};
static_assert(std::size(kWidths) == kLastLetter - kFirstLetter + 1);

// Copies share one scaled_, and nothing releases it. ListFonts copies its fonts out of an
// initializer list, so a destructor that freed it would leave those in the vector with a dead
// pointer.
class Font {
 public:
  explicit Font(const char* family) : family(family) {
    cairo_font_face_t* face =
        cairo_toy_font_face_create(family, CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_matrix_t em, identity;
    cairo_matrix_init_scale(&em, kEm, kEm);
    cairo_matrix_init_identity(&identity);
    cairo_font_options_t* options = cairo_font_options_create();
    // With metric hinting cairo would round advances to whole units of the device.
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    scaled_ = cairo_scaled_font_create(face, &em, &identity, options);
    cairo_font_options_destroy(options);
    cairo_font_face_destroy(face);
  }

  cairo_text_extents_t Measure(const std::string& text) const {
    cairo_text_extents_t extents;
    cairo_scaled_font_text_extents(scaled_, text.c_str(), &extents);
    return extents;
  }
  bool HasAll(const std::string& text) const {
    cairo_glyph_t* glyphs = nullptr;
    int count = 0;
    cairo_scaled_font_text_to_glyphs(scaled_, 0, 0, text.data(), static_cast<int>(text.size()), &glyphs,
                                     &count, nullptr, nullptr, nullptr);
    // Index 0 is the glyph that a font shows for a letter it lacks. An empty text has no glyphs
    // and passes.
    const bool hasAll =
        std::all_of(glyphs, glyphs + count, [](const auto& glyph) { return glyph.index != 0; });
    cairo_glyph_free(glyphs);
    return hasAll;
  }

  const char* const family;

 private:
  cairo_scaled_font_t* scaled_;
};

// The best first; one that lacks a letter leaves it to the next.
const std::vector<Font>& ListFonts() {
  static const auto& fonts =
      *new std::vector<Font>{Font("osifont"), Font("DejaVu Sans"), Font("DejaVu Sans Mono")};
  return fonts;
}

const Font& ChooseFont(const std::string& letter) {
  for (const Font& font : ListFonts())
    if (font.HasAll(letter)) return font;
  return ListFonts().front();
}

double MeasureWith(const Font& font, const std::string& text) {
  double width = 0;
  std::string others;
  for (const char letter : text) {
    // The first font is recognised by its address, so callers must pass an element of ListFonts
    // and not a copy. 'A' is entry 65 - 32 = 33, thus 1258 / 1510, about 0.83 of a capital's
    // height. Bytes of longer characters lie outside the range and gather in the other string,
    // whole and in order.
    if (&font == &ListFonts().front() && letter >= kFirstLetter && letter <= kLastLetter)
      width += kWidths[letter - kFirstLetter] / kHeightOfCapitals;
    else
      others += letter;
  }
  return others.empty() ? width : width + font.Measure(others).x_advance / kEm * vek::GetFontSize();
}

}  // namespace

// Makes capitals one unit high.
double vek::GetFontSize() {
  static const double height = ListFonts().front().Measure("H").height;
  // If the H has no height, a fixed size avoids dividing by zero.
  return height > 0 ? kEm / height : 1.4;
}

// Length of the character that begins here; 0 when these bytes are none.
static int LengthOfCharacter(const std::string& text, std::size_t at) {
  // Past the end this gives 0, which is no continuation byte, so a character cut off by the end of
  // the text counts as invalid.
  auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  unsigned first = byte(at);
  if (first < 0x80) return 1;
  int length = 2 + (first >= 0xE0) + (first >= 0xF0);
  if (first < 0xC2 || first > 0xF4) return 0;
  for (int i = 1; i < length; ++i)
    if ((byte(at + i) & 0xC0) != 0x80) return 0;
  unsigned second = byte(at + 1);
  bool overlong = (first == 0xE0 && second < 0xA0) || (first == 0xF0 && second < 0x90);
  bool surrogate = first == 0xED && second >= 0xA0, beyond = first == 0xF4 && second >= 0x90;
  // U+FFFE and U+FFFF are well-formed UTF-8, but XML does not allow them.
  bool noCharacter = first == 0xEF && second == 0xBF && byte(at + 2) >= 0xBE;
  return overlong || surrogate || beyond || noCharacter ? 0 : length;
}

std::vector<vek::Lettering> vek::ChooseFonts(const std::string& text) {
  std::vector<Lettering> parts;
  auto add = [&parts](const Font& font, const std::string& letters) {
    if (parts.empty() || parts.back().family != font.family) parts.push_back({font.family, "", 0});
    parts.back().text += letters;
    parts.back().width += MeasureWith(font, letters);
  };
  if (ListFonts().front().HasAll(text)) {
    add(ListFonts().front(), text);
    return parts;
  }
  for (std::size_t at = 0; at < text.size();) {
    // At least one byte is taken, or an invalid one would keep the loop here for ever.
    const std::string letter = text.substr(at, std::max(LengthOfCharacter(text, at), 1));
    add(ChooseFont(letter), letter);
    at += letter.size();
  }
  return parts;
}

static double Measure(const std::string& text) {
  double width = 0;
  for (const vek::Lettering& part : vek::ChooseFonts(text)) width += part.width;
  return width;
}

// The letters of all marks in a view are looked at again with each new one.
double vek::GetTextWidth(const std::string& text) {
  constexpr std::size_t kMostKnown = 1000;
  thread_local std::unordered_map<std::string, double> known;
  if (const auto found = known.find(text); found != known.end()) return found->second;
  // Emptying the whole table bounds its memory. Each thread has its own, so no lock is needed.
  if (known.size() == kMostKnown) known.clear();
  return known[text] = Measure(text);
}

std::string vek::CleanText(const std::string& text) {
  std::string clean;
  for (std::size_t at = 0; at < text.size();) {
    int length = LengthOfCharacter(text, at);
    unsigned char first = text[at];
    // Each invalid byte gets its own mark: a three-byte character that lacks its last byte gives
    // two. Tab and line feed keep words apart as spaces, while other ASCII control characters
    // match no branch and vanish, so a carriage return with a line feed leaves one space.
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
