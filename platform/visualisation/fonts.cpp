#include "platform/visualisation/fonts.h"

#include <cairo.h>

#include <memory>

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

double vek::GetTextWidth(const std::string& text) {
  cairo_text_extents_t extents;
  cairo_scaled_font_text_extents(TheFont().scaled, text.c_str(), &extents);
  return extents.x_advance / 1000 * TheFont().size;
}
