// A sheet as SVG: a group for each view, a class for each kind of element, and one style sheet for all pens.
#include <algorithm>
#include <cmath>

#include "platform/visualisation/fonts.h"
#include "platform/visualisation/painter.h"

namespace vek {
namespace {

class SvgWriter {
 public:
  explicit SvgWriter(const Sheet& sheet) : sheet_(sheet) {}

  std::string Write() {
    // What all lines have in common stands here: rules for every path would also hold for the other pictures
    // of a web page.
    out_ +=
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<svg xmlns=\"http://www.w3.org/2000/svg\" "
        "xmlns:xlink=\"http://www.w3.org/1999/xlink\" fill=\"none\" stroke=\"#000\" stroke-linecap=\"round\" "
        "stroke-linejoin=\"round\" font-family=\"";
    (out_ += kFontFamilies) += "\" width=\"";
    Number(sheet_.width) += "mm\" height=\"";
    Number(sheet_.height) += "mm\" viewBox=\"0 0 ";
    Number(sheet_.width) += ' ';
    Number(sheet_.height) += "\">\n";
    WriteStyles();
    out_ += "<rect class=\"paper\" width=\"100%\" height=\"100%\"/>\n";
    for (const View& view : sheet_.views) {
      out_ += "<g class=\"view\" data-name=\"";
      Escaped(view.name) += "\">\n";
      for (const Element& element : view.elements) std::visit([this](const auto& e) { Add(e); }, element);
      out_ += "</g>\n";
    }
    return std::move(out_ += "</svg>\n");
  }

 private:
  // In thousandths, which is finer than any printer.
  std::string& Number(double value) {
    constexpr double kFarthest = 1e9;  // beyond any sheet
    const double written = std::isnan(value) ? 0 : std::clamp(value, -kFarthest, kFarthest);
    long long thousandths = std::llround(written * 1000);
    if (thousandths < 0) out_ += '-';
    thousandths = std::abs(thousandths);
    char digits[24];
    char* end = digits + sizeof digits;
    char* begin = end;
    int decimals = 3;
    while (decimals > 0 && thousandths % 10 == 0) {
      thousandths /= 10;
      --decimals;
    }
    if (decimals > 0) {
      for (; decimals > 0; --decimals, thousandths /= 10)
        *--begin = static_cast<char>('0' + thousandths % 10);
      *--begin = '.';
    }
    do *--begin = static_cast<char>('0' + thousandths % 10);
    while (thousandths /= 10);
    return out_.append(begin, end);
  }
  std::string& Point(double x, double y) {
    Number(x) += ' ';
    return Number(sheet_.height - y);
  }
  std::string& Escaped(const std::string& text) {
    for (char c : text) switch (c) {
        case '&':
          out_ += "&amp;";
          break;
        case '<':
          out_ += "&lt;";
          break;
        case '>':
          out_ += "&gt;";
          break;
        case '"':
          out_ += "&quot;";
          break;
        case '\'':
          out_ += "&#39;";
          break;
        default:
          out_ += c;
      }
    return out_;
  }
  std::string& Color(std::uint32_t color) {
    constexpr char kDigits[] = "0123456789abcdef";
    out_ += '#';
    for (int bit = 20; bit >= 0; bit -= 4) out_ += kDigits[color >> bit & 15];
    return out_;
  }
  // Goes on in a list of properties.
  std::string& Property(const char* name) {
    if (out_.back() != '"' && out_.back() != '{') out_ += ';';
    return (out_ += name) += ':';
  }
  void Dasharray(const std::vector<double>& dashes) {
    Property("stroke-dasharray");
    if (dashes.empty()) out_ += "none";
    for (std::size_t i = 0; i < dashes.size(); ++i) {
      if (i) out_ += ' ';
      Number(dashes[i]);
    }
  }

  void WriteStyles() {
    out_ +=
        "<style>\n@page{size:";  // browsers print on their usual paper otherwise, and lose what lies beyond
    Number(sheet_.width) += "mm ";
    Number(sheet_.height) += "mm;margin:0}\n.paper{fill:#fff;stroke:none}\n";
    for (int kind = 0; kind <= int(VekDrawnKind::TitleBlock); ++kind) {
      Pen pen = GetStandardPen(VekDrawnKind(kind));
      (out_ += '.') += VekGetName(VekDrawnKind(kind));
      out_ += '{';
      Property("stroke-width");
      Number(pen.width);
      if (pen.dashes != Dashes::Solid) Dasharray(GetDashes(pen));
      out_ += "}\n";
    }
    out_ += ".filled{fill:#000;fill-rule:evenodd;stroke:none}\n</style>\n";
  }

  // What differs from the style of the class.
  void OwnStyle(const Shape& shape) {
    const Pen standard = GetStandardPen(shape.kind);
    if (shape.pen == standard && !shape.tile && shape.dashLength == 0) return;
    out_ += " style=\"";
    if (shape.tile) {
      Property("fill") += "url(#tile" + std::to_string(tiles_) + ")";
    } else if (shape.filled) {
      Property("fill");
      Color(shape.pen.color);
    } else {
      if (shape.pen.width != standard.width) {
        Property("stroke-width");
        Number(shape.pen.width);
      }
      if (shape.pen.color != standard.color) {
        Property("stroke");
        Color(shape.pen.color);
      }
      if (shape.pen.dashes != Dashes::Solid || standard.dashes != Dashes::Solid) Dasharray(GetDashes(shape));
    }
    out_ += '"';
  }

  void Add(const Shape& shape) {
    if (shape.tile) AddTile(*shape.tile);
    const Command& first = shape.path[0];
    bool circle = shape.path.size() == 1 && first.kind == Command::Arc && first.v[2] == first.v[3] &&
                  std::abs(first.v[6]) > 2 * VekPI - kTurnTolerance;
    (out_ += circle ? "<circle class=\"" : "<path class=\"") += VekGetName(shape.kind);
    out_ += shape.filled ? " filled\"" : "\"";
    OwnStyle(shape);
    if (circle) {
      out_ += " cx=\"";
      Number(first.v[0]) += "\" cy=\"";
      Number(sheet_.height - first.v[1]) += "\" r=\"";
      Number(first.v[2]);
    } else {
      out_ += " d=\"";
      for (const Command& command : shape.path) Add(command, &command == &first);
    }
    out_ += "\"/>\n";
  }

  void Add(const Command& command, bool isFirst) {
    const double* v = command.v;
    switch (command.kind) {
      case Command::Move:
        out_ += 'M';
        Point(v[0], v[1]);
        break;
      case Command::Line:
        out_ += 'L';
        Point(v[0], v[1]);
        break;
      case Command::Curve:
        out_ += 'C';
        for (int i = 0; i < 6; i += 2) {
          if (i) out_ += ' ';
          Point(v[i], v[i + 1]);
        }
        break;
      case Command::Arc:
        AddArc(v, isFirst);
        break;
      case Command::Close:
        out_ += 'Z';
    }
  }

  void AddArc(const double* v, bool isFirst) {
    const double cosine = std::cos(v[4]), sine = std::sin(v[4]);
    // In the axes of the ellipse, whose halves count 1.
    auto point = [&](double along, double across) {
      const double x = v[2] * along, y = v[3] * across;
      Point(v[0] + x * cosine - y * sine, v[1] + x * sine + y * cosine);
    };
    auto end = [&](double t) { point(std::cos(t), std::sin(t)); };
    out_ += isFirst ? 'M' : 'L';
    end(v[5]);
    // Two ends and the radii tell where the centre is. Of half a turn, and of circles that are seen nearly
    // from the side, they do so badly: rounded ends would shift the whole arc along.
    constexpr double kWidest = 0.8 * VekPI, kNarrow = 0.1;
    if (std::min(v[2], v[3]) < kNarrow * std::max(v[2], v[3])) return AddCurves(v[5], v[6], point);
    const int parts = std::max(1, static_cast<int>(std::ceil(std::abs(v[6]) / kWidest)));
    for (int part = 1; part <= parts; ++part) {
      out_ += 'A';
      Number(v[2]) += ' ';
      Number(v[3]) += ' ';
      Number(-v[4] * 180 / VekPI) += v[6] > 0 ? " 0 0 " : " 0 1 ";
      end(v[5] + v[6] * part / parts);
    }
  }

  // Each goes on from the last point. An eighth of a turn keeps within a hundred-thousandth of the radius.
  template <class WritePoint>
  void AddCurves(double start, double sweep, const WritePoint& point) {
    constexpr double kWidest = VekPI / 4;
    const int parts = std::max(1, static_cast<int>(std::ceil(std::abs(sweep) / kWidest)));
    const double step = sweep / parts, reach = 4.0 / 3 * std::tan(step / 4);
    for (int part = 0; part < parts; ++part) {
      const double from = start + step * part, to = from + step;
      out_ += 'C';
      point(std::cos(from) - reach * std::sin(from), std::sin(from) + reach * std::cos(from));
      out_ += ' ';
      point(std::cos(to) + reach * std::sin(to), std::sin(to) - reach * std::cos(to));
      out_ += ' ';
      point(std::cos(to), std::sin(to));
    }
  }

  void Add(const Label& label) {
    constexpr const char* kAnchors[] = {"", " text-anchor=\"middle\"", " text-anchor=\"end\""};
    (out_ += "<text class=\"") += VekGetName(label.kind);
    out_ += "\" fill=\"";
    Color(label.color) += "\" stroke=\"none\" x=\"";
    Number(label.x) += "\" y=\"";
    Number(sheet_.height - label.y) += "\" font-size=\"";
    Number(label.height * GetFontSize()) += "\" textLength=\"";
    Number(label.height * GetTextWidth(label.text)) += "\" lengthAdjust=\"spacingAndGlyphs\"";
    out_ += kAnchors[std::clamp(label.horizontal, 0, 2)];
    if (std::abs(label.angle) > 1e-6) {
      out_ += " transform=\"rotate(";
      Number(-label.angle * 180 / VekPI) += ' ';
      Point(label.x, label.y) += ")\"";
    }
    out_ += " xml:space=\"preserve\">";
    Escaped(label.text) += "</text>\n";
  }

  void AddImage(const VekPixelImage& image) {
    out_ += "<image width=\"" + std::to_string(image.GetWidth()) + "\" height=\"" +
            std::to_string(image.GetHeight()) +
            "\" preserveAspectRatio=\"none\" xlink:href=\"data:image/png;base64,";
    Base64(EncodePng(image));
    out_ += "\"/>";
  }

  void Add(const Picture& picture) {
    double height = picture.image->GetHeight();
    const double *x = picture.xAxis, *y = picture.yAxis, *o = picture.origin;
    out_ += "<g class=\"picture\" transform=\"matrix(";
    for (double number : {x[0], -x[1], -y[0], y[1]})
      out_ += VekUnicodeString().BuildFromNum(number, "%f ").ToStdString();
    Point(o[0] + y[0] * height, o[1] + y[1] * height) += ")\">";
    AddImage(*picture.image);
    out_ += "</g>\n";
  }

  void AddTile(const VekPixelImage& image) {
    out_ += "<pattern id=\"tile" + std::to_string(++tiles_) + "\" patternUnits=\"userSpaceOnUse\" width=\"" +
            std::to_string(image.GetWidth()) + "\" height=\"" + std::to_string(image.GetHeight()) +
            "\" patternTransform=\"scale(";
    Number(kTilePixel) += ")\">";
    AddImage(image);
    out_ += "</pattern>\n";
  }

  void Base64(const std::string& bytes) {
    constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
      std::uint32_t group = 0;
      for (std::size_t k = 0; k < 3; ++k)
        group = group << 8 | (i + k < bytes.size() ? static_cast<unsigned char>(bytes[i + k]) : 0);
      for (std::size_t k = 0; k < 4; ++k)
        out_ += i + k > bytes.size() ? '=' : kDigits[group >> (18 - 6 * k) & 63];
    }
  }

  const Sheet& sheet_;
  std::string out_;
  int tiles_ = 0;
};

}  // namespace

std::string WriteSvg(const Sheet& sheet) {
  return SvgWriter(sheet).Write();
}

}  // namespace vek
