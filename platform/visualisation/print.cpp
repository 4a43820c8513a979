#include "platform/visualisation/print.h"

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/runtime/new_file.h"
#include "platform/visualisation/fonts.h"
#include "platform/visualisation/painter.h"

using namespace vek;

struct VekSheetPrinter::Content {
  Sheet sheet;
};

// ---- Frame and title block ----

namespace {

void RemoveLastLetter(std::string& utf8) {
  auto goesOn = [](char byte) { return (byte & 0xC0) == 0x80; };
  while (utf8.size() > 1 && goesOn(utf8.back())) utf8.pop_back();
  utf8.pop_back();
}

// Lines and letters of the sheet itself.
class FormDrawer {
 public:
  explicit FormDrawer(View& view) : view_(view) {}

  void Line(double x1, double y1, double x2, double y2, VekDrawnKind kind, double width = 0) {
    Add({{Command::Move, {x1, y1}}, {Command::Line, {x2, y2}}}, kind, width);
  }
  void Rectangle(double x1, double y1, double x2, double y2, VekDrawnKind kind) {
    Polygon({{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}}, kind);
  }
  void Polygon(const std::vector<VekMathPoint2D>& corners, VekDrawnKind kind) {
    std::vector<Command> path;
    for (const VekMathPoint2D& corner : corners)
      path.push_back({path.empty() ? Command::Move : Command::Line, {corner.GetX(), corner.GetY()}});
    path.push_back({Command::Close, {}});
    Add(std::move(path), kind, 0);
  }
  void Circle(double x, double y, double radius, VekDrawnKind kind) {
    Add({{Command::Arc, {x, y, radius, radius, 0, 0, 2 * VekPI}}}, kind, 0);
  }
  // A text too long for its place gets smaller letters, as long as they can be read, and then loses its end.
  void Text(double x, double y, double height, double room, const std::string& text) {
    std::string clean = CleanText(text);
    if (clean.empty()) return;
    constexpr double kSmallest = 2;
    constexpr std::size_t kMost = 500;  // more fit into no title block, and measuring them takes its time
    const bool isFarTooLong = clean.size() > kMost;
    if (isFarTooLong) {
      clean.resize(kMost);
      RemoveLastLetter(clean);  // it may have lost its end
    }
    const bool isTooLong = isFarTooLong || GetTextWidth(clean) * kSmallest > room;
    while (GetTextWidth(clean + "...") * kSmallest > room && isTooLong && clean.size() > 1)
      RemoveLastLetter(clean);
    if (isTooLong) clean += "...";
    height = std::min(height, room / GetTextWidth(clean));
    view_.elements.emplace_back(Label{x, y, height, 0, 0, clean, VekDrawnKind::TitleBlock});
  }

 private:
  void Add(std::vector<Command> path, VekDrawnKind kind, double width) {
    Shape shape(std::move(path), kind);
    if (width > 0) shape.pen.width = width;
    view_.elements.emplace_back(std::move(shape));
  }
  View& view_;
};

constexpr double kFilingMargin = 20, kMargin = 10;

double FindTitleBlock(const VekSheetFormat& format) {
  constexpr double kWidth = 180;
  return std::max(kFilingMargin, format.width - kMargin - kWidth);
}

void DrawFrame(const VekSheetFormat& format, FormDrawer& form) {
  constexpr double kMark = 5;  // how far centring marks reach into the frame
  double w = format.width, h = format.height;
  form.Rectangle(kFilingMargin, kMargin, w - kMargin, h - kMargin, VekDrawnKind::Frame);
  form.Line(0, h / 2, kFilingMargin + kMark, h / 2, VekDrawnKind::Frame);
  form.Line(w, h / 2, w - kMargin - kMark, h / 2, VekDrawnKind::Frame);
  // On narrow sheets the title block lies there.
  form.Line(w / 2, 0, w / 2, FindTitleBlock(format) < w / 2 ? kMargin : kMargin + kMark, VekDrawnKind::Frame);
  form.Line(w / 2, h, w / 2, h - kMargin - kMark, VekDrawnKind::Frame);
}

// A blunt cone and its view from the left, which stands to the right in first-angle projection.
void DrawProjectionSymbol(double middle, double y, FormDrawer& form) {
  constexpr double kWide = 5, kNarrow = kWide / 2, kLength = kWide, kGap = 3.5, kOverhang = 1;
  constexpr VekDrawnKind kind = VekDrawnKind::TitleBlock;
  const double thin = GetStandardPen(VekDrawnKind::Axis).width;
  const double start = middle - (kLength + kGap + kWide) / 2, end = start + kLength;
  form.Polygon(
      {{start, y - kNarrow / 2}, {end, y - kWide / 2}, {end, y + kWide / 2}, {start, y + kNarrow / 2}}, kind);
  form.Line(start - kOverhang, y, end + kOverhang, y, kind, thin);

  const double x = end + kGap + kWide / 2, reach = kWide / 2 + kOverhang;
  for (double diameter : {kNarrow, kWide}) form.Circle(x, y, diameter / 2, kind);
  form.Line(x - reach, y, x + reach, y, kind, thin);
  form.Line(x, y - reach, x, y + reach, kind, thin);
}

// Two rows: the drawing's name, and below it a field for each of the other facts and the projection method.
void DrawTitleBlock(const VekSheetFormat& format, FormDrawer& form) {
  constexpr double kNameRow = 14, kFieldRow = 11, kIndent = 2, kCaption = 1.8, kValue = 3.5, kName = 5;
  double right = format.width - kMargin, low = kMargin;
  double left = FindTitleBlock(format), middle = low + kFieldRow, top = middle + kNameRow;
  auto field = [&](double x, double end, double row, double rowTop, double height, const char* caption,
                   const VekUnicodeString& value) {
    form.Text(x + kIndent, rowTop - kIndent - kCaption, kCaption, end - x - 2 * kIndent, caption);
    form.Text(x + kIndent, row + kIndent, height, end - x - 2 * kIndent, value.ToStdString());
  };

  form.Rectangle(left, low, right, top, VekDrawnKind::TitleBlock);
  field(left, right, middle, top, kName, "Drawing", format.drawing);

  struct {
    const char* caption;
    const VekUnicodeString& value;
  } fields[] = {{"Scale", format.scale}, {"Format", format.format}, {"Date", format.date}};
  form.Line(left, middle, right, middle, VekDrawnKind::TitleBlock);
  constexpr double kSymbolField = 20;
  const double last = right - kSymbolField;
  int count = 0, drawn = 0;
  for (const auto& fact : fields) count += !fact.value.IsEmpty();
  for (const auto& fact : fields) {
    if (fact.value.IsEmpty()) continue;
    double x = left + (last - left) * drawn / count, end = left + (last - left) * (drawn + 1) / count;
    if (drawn++) form.Line(x, low, x, middle, VekDrawnKind::TitleBlock);
    field(x, end, low, middle, kValue, fact.caption, fact.value);
  }
  form.Line(last, low, last, middle, VekDrawnKind::TitleBlock);
  DrawProjectionSymbol((last + right) / 2, (low + middle) / 2, form);
}

}  // namespace

// ---- The printer ----

VekSheetPrinter::VekSheetPrinter(const VekSheetFormat& format) : content_(new Content) {
  content_->sheet.width = format.width;
  content_->sheet.height = format.height;
  if (!format.hasFrame) return;
  View& view = content_->sheet.views.emplace_back();
  view.name = "Sheet";
  FormDrawer form(view);
  DrawFrame(format, form);
  DrawTitleBlock(format, form);
}

VekSheetPrinter::VekSheetPrinter(VekSheetPrinter&&) noexcept = default;
VekSheetPrinter::~VekSheetPrinter() = default;

void VekSheetPrinter::AddView(const VekUnicodeString& name, VekRep& rep, const Vek3x3Matrix& placement) {
  View& view = content_->sheet.views.emplace_back();
  view.name = CleanText(name.ToStdString());
  Paint(rep, placement, view);
}

std::string VekSheetPrinter::ToSvg() const {
  return WriteSvg(content_->sheet);
}

static VekUnicodeString DescribeFailure(const std::string& name, int error) {
  const std::string reason = error ? std::strerror(error) : "the disk did not take it";
  return "\"" + name + "\" can't be written: " + reason + ".";
}

// ".svg", also of "SHEET.SVG".
static std::string GetEnding(const std::string& name) {
  std::string ending = std::filesystem::path(name).extension();
  std::transform(ending.begin(), ending.end(), ending.begin(),
                 [](unsigned char letter) { return std::tolower(letter); });
  return ending;
}

bool VekSheetPrinter::HasFormat(const VekUnicodeString& path) {
  const std::string ending = GetEnding(path.ToStdString());
  return ending == ".svg" || ending == ".pdf" || ending == ".png";
}

VekUnicodeString VekSheetPrinter::FindProblem(const VekUnicodeString& path) {
  const std::string& name = path.ToStdString();
  if (!HasFormat(path)) return "\"" + name + "\" tells no format: end it with .svg, .pdf or .png.";
  if (access(name.c_str(), W_OK) == 0) return {};
  if (errno != ENOENT) return DescribeFailure(name, errno);
  const std::string folder = std::filesystem::path(name).parent_path().string();  // of a new file
  return access(folder.empty() ? "." : folder.c_str(), W_OK) == 0 ? "" : DescribeFailure(name, errno);
}

static bool WriteInto(const std::string& name, const std::string& bytes) {
  std::ofstream file(name, std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  file.close();
  return bool(file);
}
// A pipe or a device has nothing to lose. Where the folder takes no new file, the old one can't be spared.
static bool Replace(const std::string& name, const std::string& bytes) {
  std::error_code error;
  if (std::filesystem::exists(name, error) && !std::filesystem::is_regular_file(name, error))
    return WriteInto(name, bytes);
  NewFile file(name);
  if (file.GetName().empty()) return errno != ENOSPC && errno != EDQUOT && WriteInto(name, bytes);
  return WriteInto(file.GetName(), bytes) && file.TakePlace();
}

VekUnicodeString VekSheetPrinter::Write(const VekUnicodeString& path, double dotsPerInch) const {
  if (const VekUnicodeString problem = FindProblem(path); !problem.IsEmpty()) return problem;
  const std::string& name = path.ToStdString();
  const std::string ending = GetEnding(name);
  if (ending == ".png" && !(dotsPerInch > 0)) return "A picture needs more than 0 dots per inch.";
  std::string bytes;
  if (ending == ".svg")
    bytes = ToSvg();
  else if (ending == ".pdf")
    bytes = WritePdf(content_->sheet);
  else
    bytes = WritePng(content_->sheet, dotsPerInch);
  if (bytes.empty())
    return "The sheet is too large to be printed as \"" + name + "\": ask for fewer dots per inch.";

  errno = 0;
  return Replace(name, bytes) ? "" : DescribeFailure(name, errno);
}
