// A sheet as PDF and PNG.
#include <cairo-pdf.h>
#include <cairo.h>

#include <cmath>
#include <memory>

#include "platform/visualisation/fonts.h"
#include "platform/visualisation/painter.h"

namespace vek {
namespace {

constexpr double kInch = 25.4;

struct Release {
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
  void operator()(cairo_t* context) const { cairo_destroy(context); }
  void operator()(cairo_pattern_t* pattern) const { cairo_pattern_destroy(pattern); }
};
using Surface = std::unique_ptr<cairo_surface_t, Release>;
using Context = std::unique_ptr<cairo_t, Release>;
using Pattern = std::unique_ptr<cairo_pattern_t, Release>;

cairo_status_t Append(void* bytes, const unsigned char* data, unsigned length) {
  static_cast<std::string*>(bytes)->append(reinterpret_cast<const char*>(data), length);
  return CAIRO_STATUS_SUCCESS;
}

// The image with its top row first. White is empty: what other views show there is not covered.
Surface CreateSurface(const VekPixelImage& source) {
  VekPixelImage_var image = new VekPixelImage(source);
  image->ChangeFormat(VekPixelImage::kRGBA);
  int width = image->GetWidth(), height = image->GetHeight();
  Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
  unsigned char* target = cairo_image_surface_get_data(surface.get());
  if (!target) return surface;
  for (int row = 0; row < height; ++row) {
    const unsigned char* from = image->GetPixels() + 4 * std::size_t(height - 1 - row) * width;
    auto* to = reinterpret_cast<std::uint32_t*>(target + std::size_t(row) *
                                                             cairo_image_surface_get_stride(surface.get()));
    for (int column = 0; column < width; ++column, from += 4) {
      const bool isWhite = from[0] == 255 && from[1] == 255 && from[2] == 255;
      const unsigned opacity = isWhite ? 0 : from[3];
      auto weighted = [&](unsigned component) { return component * opacity / 255; };
      to[column] = opacity << 24 | weighted(from[0]) << 16 | weighted(from[1]) << 8 | weighted(from[2]);
    }
  }
  cairo_surface_mark_dirty(surface.get());
  return surface;
}

class CairoWriter {
 public:
  // One unit of the surface is `unit` millimetres long.
  CairoWriter(const Sheet& sheet, cairo_surface_t* surface, double unit)
      : sheet_(sheet), context_(cairo_create(surface)), cr_(context_.get()) {
    cairo_scale(cr_, 1 / unit, 1 / unit);
    cairo_set_line_cap(cr_, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(cr_, CAIRO_LINE_JOIN_ROUND);
    cairo_set_fill_rule(cr_, CAIRO_FILL_RULE_EVEN_ODD);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_set_font_options(cr_, options);
    cairo_font_options_destroy(options);
  }

  void Draw() {
    for (const View& view : sheet_.views)
      for (const Element& element : view.elements) std::visit([this](const auto& e) { Add(e); }, element);
  }

 private:
  void SetColor(std::uint32_t color) {
    cairo_set_source_rgb(cr_, (color >> 16 & 255) / 255.0, (color >> 8 & 255) / 255.0, (color & 255) / 255.0);
  }

  void Add(const Shape& shape) {
    cairo_new_path(cr_);
    for (const Command& command : shape.path) Add(command);
    SetColor(shape.pen.color);
    if (shape.tile) return FillWith(*shape.tile);
    if (shape.filled) return cairo_fill(cr_);
    const std::vector<double> dashes = GetDashes(shape);
    cairo_set_dash(cr_, dashes.data(), static_cast<int>(dashes.size()), 0);
    cairo_set_line_width(cr_, shape.pen.width);
    cairo_stroke(cr_);
  }

  void Add(const Command& command) {
    const double* v = command.v;
    const double height = sheet_.height;
    switch (command.kind) {
      case Command::Move:
        cairo_move_to(cr_, v[0], height - v[1]);
        break;
      case Command::Line:
        cairo_line_to(cr_, v[0], height - v[1]);
        break;
      case Command::Curve:
        cairo_curve_to(cr_, v[0], height - v[1], v[2], height - v[3], v[4], height - v[5]);
        break;
      case Command::Arc: {
        constexpr double kFlat = 1e-6;  // a radius of 0 has no transformation
        cairo_matrix_t sheet;
        cairo_get_matrix(cr_, &sheet);
        cairo_translate(cr_, v[0], height - v[1]);
        cairo_rotate(cr_, -v[4]);
        cairo_scale(cr_, std::max(v[2], kFlat), -std::max(v[3], kFlat));
        (v[6] > 0 ? cairo_arc : cairo_arc_negative)(cr_, 0, 0, 1, v[5], v[5] + v[6]);
        cairo_set_matrix(cr_, &sheet);
        break;
      }
      case Command::Close:
        cairo_close_path(cr_);
    }
  }

  void Add(const Label& label) {
    SetColor(label.color);
    cairo_save(cr_);
    cairo_translate(cr_, label.x, sheet_.height - label.y);
    cairo_rotate(cr_, -label.angle);
    cairo_set_font_size(cr_, label.height * GetFontSize());
    double x = -GetTextWidth(label.text) * label.height * std::clamp(label.horizontal, 0, 2) / 2;
    for (const Lettering& part : ChooseFonts(label.text)) {
      cairo_select_font_face(cr_, part.family, CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
      ShowSpaced(part.text, x, part.width * label.height);
      x += part.width * label.height;
    }
    cairo_restore(cr_);
  }

  // Spreads the letters over the width that the sheet was laid out for: the font may be of another release.
  void ShowSpaced(const std::string& text, double start, double width) {
    const int size = static_cast<int>(text.size());
    cairo_glyph_t* glyphs = nullptr;
    cairo_text_cluster_t* clusters = nullptr;
    int count = 0, clusterCount = 0;
    cairo_text_cluster_flags_t flags;
    cairo_scaled_font_text_to_glyphs(cairo_get_scaled_font(cr_), start, 0, text.data(), size, &glyphs, &count,
                                     &clusters, &clusterCount, &flags);
    cairo_text_extents_t natural;
    cairo_text_extents(cr_, text.c_str(), &natural);
    for (int i = 0; i < count; ++i) glyphs[i].x += (width - natural.x_advance) * (i + 0.5) / count;
    cairo_show_text_glyphs(cr_, text.data(), size, glyphs, count, clusters, clusterCount, flags);
    cairo_text_cluster_free(clusters);
    cairo_glyph_free(glyphs);
  }

  void Add(const Picture& picture) {
    Surface image = CreateSurface(*picture.image);
    double height = picture.image->GetHeight();
    const double *x = picture.xAxis, *y = picture.yAxis, *o = picture.origin;
    cairo_matrix_t place;
    cairo_matrix_init(&place, x[0], -x[1], -y[0], y[1], o[0] + y[0] * height,
                      sheet_.height - o[1] - y[1] * height);
    if (std::abs(x[0] * y[1] - x[1] * y[0]) < 1e-12) return;  // seen from the side
    cairo_save(cr_);
    cairo_transform(cr_, &place);
    cairo_set_source_surface(cr_, image.get(), 0, 0);
    cairo_paint(cr_);
    cairo_restore(cr_);
  }

  void FillWith(const VekPixelImage& tile) {
    Surface image = CreateSurface(tile);
    Pattern pattern(cairo_pattern_create_for_surface(image.get()));
    cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
    cairo_matrix_t toPixels;
    cairo_matrix_init_scale(&toPixels, 1 / kTilePixel, 1 / kTilePixel);
    cairo_pattern_set_matrix(pattern.get(), &toPixels);
    cairo_set_source(cr_, pattern.get());
    cairo_fill(cr_);
  }

  const Sheet& sheet_;
  Context context_;
  cairo_t* cr_;
};

}  // namespace

std::string WritePdf(const Sheet& sheet) {
  constexpr double kPoint = kInch / 72;
  std::string bytes;
  Surface surface(
      cairo_pdf_surface_create_for_stream(Append, &bytes, sheet.width / kPoint, sheet.height / kPoint));
  // Every viewer and printer reads this version, and all releases of Cairo write it alike.
  cairo_pdf_surface_restrict_to_version(surface.get(), CAIRO_PDF_VERSION_1_4);
  // The time of printing would make equal sheets different.
  cairo_pdf_surface_set_metadata(surface.get(), CAIRO_PDF_METADATA_CREATE_DATE, "");
  CairoWriter(sheet, surface.get(), kPoint).Draw();
  cairo_surface_finish(surface.get());
  return cairo_surface_status(surface.get()) == CAIRO_STATUS_SUCCESS ? bytes : "";
}

// Cairo does not write it. Without it programs take a dot for a point, and place the sheet three times as
// large.
static void TellResolution(std::string& png, double dotsPerInch) {
  constexpr std::size_t kBehindHeader = 33;
  std::string chunk = "pHYs";
  auto add = [&chunk](std::uint32_t number) {
    for (int bit = 24; bit >= 0; bit -= 8) chunk += static_cast<char>(number >> bit);
  };
  const auto dotsPerMetre = static_cast<std::uint32_t>(std::lround(dotsPerInch * 1000 / kInch));
  add(dotsPerMetre);
  add(dotsPerMetre);
  chunk += '\1';  // counted by metres
  std::uint32_t checksum = ~0u;
  for (const char byte : chunk) {
    checksum ^= static_cast<unsigned char>(byte);
    for (int bit = 0; bit < 8; ++bit) checksum = checksum >> 1 ^ (checksum & 1 ? 0xEDB88320u : 0);
  }
  add(~checksum);
  png.insert(kBehindHeader, std::string("\0\0\0\x09", 4) + chunk);
}

std::string WritePng(const Sheet& sheet, double dotsPerInch) {
  double dot = kInch / dotsPerInch, width = std::round(sheet.width / dot),
         height = std::round(sheet.height / dot);
  constexpr double kMostDots = 32767;
  if (!(width >= 1 && height >= 1 && width <= kMostDots && height <= kMostDots)) return "";
  Surface surface(
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, static_cast<int>(width), static_cast<int>(height)));
  if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS) return "";
  Context paper(cairo_create(surface.get()));
  cairo_set_source_rgb(paper.get(), 1, 1, 1);
  cairo_paint(paper.get());
  CairoWriter(sheet, surface.get(), dot).Draw();
  std::string bytes;
  if (cairo_surface_write_to_png_stream(surface.get(), Append, &bytes) != CAIRO_STATUS_SUCCESS) return "";
  TellResolution(bytes, dotsPerInch);
  return bytes;
}

std::string EncodePng(const VekPixelImage& image) {
  std::string bytes;
  cairo_surface_write_to_png_stream(CreateSurface(image).get(), Append, &bytes);
  return bytes;
}

}  // namespace vek
