#include "platform/visualisation/print.h"

#include <cairo.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cmath>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/images/images.h"
#include "platform/visualisation/fonts.h"
#include "platform/visualisation/representations.h"

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

static constexpr float kTurn = 6.2831853f;
static const VekSheetFormat kBlank{.width = 260, .height = 260, .drawing = "", .date = "", .hasFrame = false};
static const VekUnicodeString kNasty = "A–A <g onload='x()'>&\"";

// A plate with a hole, a slot and a spline edge, the cut through it, and a dimension.
static Vek2DBagRep* MakeView() {
  Vek2DBagRep* view = Vek2DBagRep::CreateRep();
  auto add = [&](VekDrawnKind kind, VekGraphicPrimitive* primitive) {
    auto* rep = new Vek2DPrimitiveRep(primitive);
    rep->SetDrawnKind(kind);
    view->AddChild(rep);
  };
  auto line = [&](VekDrawnKind kind, float x1, float y1, float x2, float y2) {
    const float xy[] = {x1, y1, x2, y2};
    add(kind, new Vek2DLineGP(xy, 2));
  };

  const float outline[] = {0, 30, 0, 0, 120, 0, 120, 70, 60, 70};
  const float spline[] = {60, 70, 40, 70, 35, 50, 20, 50, 10, 50, 0, 45, 0, 30};
  const float hole[] = {85, 35}, slot[] = {35, 20};
  add(VekDrawnKind::Visible, new Vek2DPolylineGP(outline, 5));
  add(VekDrawnKind::Visible, new Vek2DCurveGP(spline, 2));
  add(VekDrawnKind::Visible, new Vek2DArcCircleGP(hole, 15, 0, kTurn));
  add(VekDrawnKind::Thread, new Vek2DArcCircleGP(hole, 18, 0, 0.75f * kTurn));
  add(VekDrawnKind::Visible, new Vek2DArcEllipseGP(slot, 9, 20, 0, kTurn, 0.3f));
  add(VekDrawnKind::Smooth, new Vek2DArcEllipseGP(slot, 24, 13, 0.5f, 2.5f, 0.3f));
  line(VekDrawnKind::Axis, 62, 35, 108, 35);
  line(VekDrawnKind::Axis, 85, 12, 85, 58);
  line(VekDrawnKind::Hidden, 0, 8, 120, 8);

  const float cut[] = {128, 0, 150, 0, 150, 20, 128, 20, 128, 50, 150, 50, 150, 70, 128, 70};
  const int loops[] = {4, 4};
  add(VekDrawnKind::Hatch, Vek2DAreaGP(cut, loops, 2).CreateHatching(VekPI / 4, 2.5));
  add(VekDrawnKind::Visible, new Vek2DLineGP(cut, 4, 1, Vek2DLineGP::kClosed));
  add(VekDrawnKind::Visible, new Vek2DLineGP(cut + 8, 4, 1, Vek2DLineGP::kClosed));

  Vek2DBagRep* dimension = Vek2DBagRep::CreateRep();
  dimension->SetDrawnKind(VekDrawnKind::Dimension);
  const float lines[] = {0, -1, 0, -16, 120, -1, 120, -16, 3, -14, 117, -14};
  dimension->AddChild(new Vek2DPrimitiveRep(new Vek2DLineGP(lines, 6)));
  const float left[] = {0, -14}, right[] = {120, -14}, west[] = {-1, 0}, east[] = {1, 0}, above[] = {60, -13};
  dimension->AddChild(Vek2DArrowSymbolRep::CreateRep(left, west, 3, 20, VekFilledArrow));
  dimension->AddChild(Vek2DArrowSymbolRep::CreateRep(right, east, 3, 20, VekFilledArrow));
  dimension->AddChild(
      Vek2DTextRep::CreateRep(new Vek2DTextGP(above, "120 ±0.1", 3.5f, 0, Vek2DTextGP::kMiddle)));
  view->AddChild(dimension);

  const float title[] = {75, 80};
  view->AddChild(Vek2DTextRep::CreateRep(new Vek2DTextGP(title, kNasty, 5, 0, Vek2DTextGP::kMiddle)));
  return view;
}

static VekSheetPrinter PrintBracket() {
  VekSheetFormat format;
  format.drawing = "Bracket";
  VekSheetPrinter printer(format);
  Vek2DBagRep* view = MakeView();
  printer.AddView("Front <view>", *view, Vek3x3Matrix::Placement(1, 0, 60, 150));
  printer.AddView("Turned view", *view, Vek3x3Matrix::Placement(0.5, 0.5, 300, 80));
  view->Destroy();
  return printer;
}

static std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// ---- Looking at the ink on a printed picture ----

class Ink {
 public:
  Ink(const VekSheetPrinter& printer, double height) : height_(height) {
    std::string path = testing::TempDir() + "ink.png";
    EXPECT_EQ(printer.Write(path, 254), "");
    surface_ = cairo_image_surface_create_from_png(path.c_str());
  }
  ~Ink() { cairo_surface_destroy(surface_); }

  // Within a tenth of a millimetre of the place.
  bool IsAt(double x, double y) const {
    int column = static_cast<int>(x * 10), row = static_cast<int>((height_ - y) * 10);
    for (int j = row - 1; j <= row + 1; ++j)
      for (int i = column - 1; i <= column + 1; ++i)
        if (IsDark(i, j)) return true;
    return false;
  }
  int GetWidth() const { return cairo_image_surface_get_width(surface_); }
  int GetHeight() const { return cairo_image_surface_get_height(surface_); }
  bool IsDark(int column, int row) const {
    if (column < 0 || row < 0 || column >= GetWidth() || row >= GetHeight()) return false;
    const unsigned char* pixel =
        cairo_image_surface_get_data(surface_) + row * cairo_image_surface_get_stride(surface_) + 4 * column;
    return pixel[0] < 160;
  }

 private:
  double height_;
  cairo_surface_t* surface_;
};

struct Spot {
  double x, y;
};

// Calls the function with each element of that name.
static void ForEach(const std::string& svg, const std::string& name,
                    const std::function<void(std::string)>& visit) {
  for (std::size_t at = 0; (at = svg.find("<" + name + " ", at)) != std::string::npos; ++at)
    visit(svg.substr(at, svg.find('>', at) - at));
}
static std::string Attribute(const std::string& element, const std::string& name) {
  std::size_t begin = element.find(" " + name + "=\"") + name.size() + 3;
  return element.substr(begin, element.find('"', begin) - begin);
}

// Reads paths of SVG on its own terms, so that it finds what a viewer would.
static void WalkPath(const std::string& data, const std::function<void(Spot)>& visit) {
  std::string spaced;
  for (char c : data) spaced += std::isalpha(c) ? std::string{' ', c, ' '} : std::string{c};
  std::istringstream in(spaced);
  Spot start{}, at{};
  auto line = [&](Spot to) {
    int steps = static_cast<int>(2 * std::hypot(to.x - at.x, to.y - at.y)) + 1;
    for (int i = 0; i <= steps; ++i)
      visit({at.x + (to.x - at.x) * i / steps, at.y + (to.y - at.y) * i / steps});
    at = to;
  };
  for (std::string command; in >> command;) {
    Spot p{}, q{}, to{};
    if (command == "M") {
      in >> start.x >> start.y;
      at = start;
    } else if (command == "L") {
      in >> to.x >> to.y;
      line(to);
    } else if (command == "Z") {
      line(start);
    } else if (command == "C") {
      in >> p.x >> p.y >> q.x >> q.y >> to.x >> to.y;
      for (int i = 0; i <= 100; ++i) {
        double t = i / 100.0, s = 1 - t, a = s * s * s, b = 3 * s * s * t, c = 3 * s * t * t, d = t * t * t;
        visit({a * at.x + b * p.x + c * q.x + d * to.x, a * at.y + b * p.y + c * q.y + d * to.y});
      }
      at = to;
    } else if (command == "A") {
      double rx, ry, turn;
      int large, sweep;
      in >> rx >> ry >> turn >> large >> sweep >> to.x >> to.y;
      // In the frame of the unit circle the centre lies on the perpendicular bisector of both ends.
      double c = std::cos(turn * kTurn / 360), s = std::sin(turn * kTurn / 360);
      auto unit = [&](Spot v) { return Spot{(c * v.x + s * v.y) / rx, (c * v.y - s * v.x) / ry}; };
      Spot a = unit(at), b = unit(to), middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
      double half = std::hypot(b.x - a.x, b.y - a.y) / 2, height = std::sqrt(std::max(0.0, 1 - half * half));
      double side = (large == sweep ? -1 : 1) * height / half / 2;
      Spot center{middle.x - side * (b.y - a.y), middle.y + side * (b.x - a.x)};
      double from = std::atan2(a.y - center.y, a.x - center.x),
             angle = std::atan2(b.y - center.y, b.x - center.x) - from;
      if (sweep && angle < 0) angle += kTurn;
      if (!sweep && angle > 0) angle -= kTurn;
      for (int i = 0; i <= 100; ++i) {
        double t = from + angle * i / 100, x = rx * (center.x + std::cos(t)),
               y = ry * (center.y + std::sin(t));
        visit({c * x - s * y, s * x + c * y});
      }
      at = to;
    } else {
      FAIL() << "unknown command " << command;
    }
  }
}

TEST(Print, SvgAndPngShowTheSamePicture) {
  VekSheetPrinter printer = PrintBracket();
  std::string svg = printer.ToSvg();
  Ink ink(printer, 297);
  ASSERT_EQ(ink.GetWidth(), 4200);
  std::vector<bool> explained(std::size_t(ink.GetWidth()) * ink.GetHeight());
  int visited = 0, dry = 0;
  auto visit = [&](Spot spot, bool solid) {
    ++visited;
    dry += solid && !ink.IsAt(spot.x, 297 - spot.y);
    for (int j = -6; j <= 6; ++j)
      for (int i = -6; i <= 6; ++i) {
        int column = static_cast<int>(spot.x * 10) + i, row = static_cast<int>(spot.y * 10) + j;
        if (column >= 0 && row >= 0 && column < ink.GetWidth() && row < ink.GetHeight())
          explained[std::size_t(row) * ink.GetWidth() + column] = true;
      }
  };
  ForEach(svg, "path", [&](const std::string& path) {
    std::string kind = Attribute(path, "class");
    bool solid = kind != "hidden" && kind != "axis";
    WalkPath(Attribute(path, "d"), [&](Spot spot) { visit(spot, solid); });
  });
  ForEach(svg, "circle", [&](const std::string& circle) {
    auto number = [&](const char* name) { return std::stod(Attribute(circle, name)); };
    for (double t = 0; t < kTurn; t += 0.01)
      visit({number("cx") + number("r") * std::cos(t), number("cy") + number("r") * std::sin(t)}, true);
  });
  EXPECT_GT(visited, 5000);
  EXPECT_EQ(dry, 0) << "places where SVG has a line and PNG none";

  // What is left must be letters: above the front view, in its dimension and in the title block.
  int unexplained = 0;
  for (int row = 0; row < ink.GetHeight(); ++row)
    for (int column = 0; column < ink.GetWidth(); ++column) {
      double x = column / 10.0, y = row / 10.0;
      bool letters = (y > 60 && y < 70) || (y > 155 && y < 161) || y > 262 || x > 280;
      unexplained +=
          !letters && ink.IsDark(column, row) && !explained[std::size_t(row) * ink.GetWidth() + column];
    }
  EXPECT_EQ(unexplained, 0);
}

TEST(Print, ArcsFollowTheirPlacement) {
  const float center[] = {20, 10}, origin[] = {100, 100};
  struct {
    const char* name;
    Vek3x3Matrix placement;
  } cases[] = {
      {"turned", Vek3x3Matrix::Placement(1.5, 2, 100, 100)},
      {"mirrored", Vek3x3Matrix(-1, 1, origin)},
      {"stretched", Vek3x3Matrix(2, 0.7f, origin)},
      {"stretched, then turned", Vek3x3Matrix(2, 0.7f, center) * Vek3x3Matrix::Placement(1, 0.8, 100, 100)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekSheetPrinter printer(kBlank);
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    bag->AddChild(Vek2DArcCircleRep::CreateRep(center, 20, 1, 4));
    bag->AddChild(new Vek2DPrimitiveRep(new Vek2DArcEllipseGP(center, 30, 12, 5, 1, 0.4f)));
    printer.AddView("", *bag, c.placement);
    bag->Destroy();
    Ink ink(printer, kBlank.height);
    auto isInked = [&](double radius1, double radius2, double axis, double t) {
      double u = radius1 * std::cos(t), v = radius2 * std::sin(t);
      float x = static_cast<float>(center[0] + u * std::cos(axis) - v * std::sin(axis));
      float y = static_cast<float>(center[1] + u * std::sin(axis) + v * std::cos(axis));
      c.placement.Apply(x, y);
      return ink.IsAt(x, y);
    };
    for (double t = 1; t <= 4; t += 0.05) EXPECT_TRUE(isInked(20, 20, 0, t)) << t;
    for (double t = 5; t <= 1 + kTurn; t += 0.05) EXPECT_TRUE(isInked(30, 12, 0.4, t)) << t;
    EXPECT_FALSE(isInked(20, 20, 0, 5.5));
    EXPECT_FALSE(isInked(30, 12, 0.4, 3));
  }
}

// ---- What programs and people find in the files ----

TEST(Print, SvgTellsViewsAndKinds) {
  std::string svg = PrintBracket().ToSvg();
  EXPECT_THAT(svg, HasSubstr("<g class=\"view\" data-name=\"Front &lt;view&gt;\">"));
  for (const char* kind : {"visible", "hidden", "smooth", "axis", "hatch", "thread", "text", "dimension"})
    EXPECT_THAT(svg, HasSubstr(std::string(" class=\"") + kind + "\"")) << kind;
  EXPECT_THAT(svg, HasSubstr("<circle class=\"visible\" cx=\"145\" cy=\"112\" r=\"15\"/>"));
  EXPECT_THAT(svg, HasSubstr("A–A &lt;g onload=&#39;x()&#39;&gt;&amp;&quot;"));
  EXPECT_THAT(svg, Not(HasSubstr("<g onload")));
  EXPECT_THAT(svg, Not(HasSubstr(">Date<")));
}

// Programs find the centre of an arc from its rounded ends: of such a narrow one they would find it anywhere.
TEST(Print, CirclesSeenFromTheSideAreCurvesInSvg) {
  const float center[] = {20, 10};
  VekSheetPrinter printer(kBlank);
  Vek2DPrimitiveRep* rim = new Vek2DPrimitiveRep(new Vek2DArcEllipseGP(center, 4, 0.001f, 0, 0.75f, 0));
  printer.AddView("", *rim, Vek3x3Matrix());
  rim->Destroy();
  EXPECT_THAT(printer.ToSvg(), HasSubstr("d=\"M24 250C24 250 23.616 250 22.927 249.999\""));
}

TEST(Print, TextsThatNoFileCanHoldAreCleaned) {
  VekSheetFormat format;
  format.drawing = std::string("a\x01z\xC3 \xED\xA0\x80\xFFé\t!");
  std::string svg = VekSheetPrinter(format).ToSvg();
  EXPECT_THAT(svg, HasSubstr(">az\uFFFD \uFFFD\uFFFD\uFFFD\uFFFDé !</text>"));
}

// Cut between letters.
TEST(Print, LongNamesLoseTheirEnd) {
  for (const char* start : {"", "a", "ab"}) {
    VekSheetFormat format;
    std::string name = start;
    for (int i = 0; i < 10000; ++i) name += "⌀";
    format.drawing = name;
    const std::string svg = VekSheetPrinter(format).ToSvg();
    EXPECT_THAT(svg, HasSubstr("⌀...</text>"));
    EXPECT_THAT(svg, Not(HasSubstr("\uFFFD")));
  }
}

// Only damaged drawings hold such.
TEST(Print, WhatHasNoPlaceOrSizeEndsAllTheSame) {
  const float center[] = {20, 10}, far[] = {20, 10, INFINITY, 10, 20, -1e30f, NAN, NAN};
  VekSheetPrinter printer(kBlank);
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  bag->AddChild(new Vek2DPrimitiveRep(new Vek2DPolylineGP(far, 4)));
  for (const float end : {-1e20f, 1e20f, -INFINITY, INFINITY, NAN})
    bag->AddChild(new Vek2DPrimitiveRep(new Vek2DArcEllipseGP(center, 5, 3, 1e20f, end, 0)));
  printer.AddView("", *bag, {});
  bag->Destroy();
  const std::string svg = printer.ToSvg();
  EXPECT_LT(svg.size(), 10000u);
  EXPECT_THAT(svg, HasSubstr("d=\"M20 250L1000000000 "));
  for (const float end : {-1e20f, 1e20f, 7.f}) {
    const double sweep = VekGetSweep(1e20f, end);
    EXPECT_TRUE(sweep >= 0 && sweep <= 2 * VekPI) << sweep;
  }
}

TEST(Print, LettersThatTheDrawingFontLacksComeFromAnother) {
  const std::vector<vek::Lettering> parts = vek::ChooseFonts("⌀ ½″ ⟂ 3");
  ASSERT_EQ(parts.size(), 5u);
  const char* pieces[] = {"⌀ ½", "″", " ", "⟂", " 3"};
  double width = 0;
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(parts[i].text, pieces[i]);
    EXPECT_EQ(parts[i].family == parts[0].family, i % 2 == 0) << pieces[i];
    width += parts[i].width;
  }
  EXPECT_NEAR(vek::GetTextWidth("⌀ ½″ ⟂ 3"), width, 1e-9);
}

TEST(Print, OwnPropertiesChangeThePen) {
  const float start[] = {0, 0}, end[] = {50, 0};
  Vek2DLineRep* line = Vek2DLineRep::CreateRep(start, end);
  line->SetColorRGBA(255, 0, 128, 255);
  line->SetThickness(4);
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  bag->AddChild(line);
  auto print = [&] {
    VekSheetPrinter printer({});
    printer.AddView("", *bag, {});
    return printer.ToSvg();
  };
  EXPECT_THAT(print(), HasSubstr("<path class=\"visible\" style=\"stroke-width:0.7;stroke:#ff0080\" d="));
  bag->SetColorRGBA(0, 0, 255, 255);
  EXPECT_THAT(print(), HasSubstr("#ff0080"));
  bag->SetInheritanceMode(VekInheritColor);  // now the group decides
  EXPECT_THAT(print(), HasSubstr("#0000ff"));
  line->SetShowMode(1);
  EXPECT_THAT(print(), Not(HasSubstr("<path class=\"visible\"")));
  bag->Destroy();
}

TEST(Print, LinesOfNoKindAreKnownByTheirPen) {
  struct {
    int lineType, thickness;
    const char* kind;
  } cases[] = {{1, 0, "visible"}, {1, 2, "visible"}, {1, 1, "visible"}, {2, 1, "hidden"}, {4, 1, "axis"}};
  for (const auto& c : cases) {
    const float start[] = {0, 0}, end[] = {50, 0};
    Vek2DLineRep* line = Vek2DLineRep::CreateRep(start, end);
    line->SetLineType(c.lineType);
    line->SetThickness(c.thickness);
    VekSheetPrinter printer(kBlank);
    printer.AddView("", *line, {});
    line->Destroy();
    EXPECT_THAT(printer.ToSvg(), HasSubstr(std::string("<path class=\"") + c.kind + "\" ")) << c.lineType;
  }
}

TEST(Print, PicturesStandAsTheyWereTaken) {
  VekPixelImage_var image = new VekPixelImage(2, 2, VekPixelImage::kGrey);
  const unsigned char pixels[] = {0, 255, 255, 255};  // dark at the lower left
  std::copy_n(pixels, 4, image->GetPixels());
  const float zero[] = {0, 0}, place[] = {30, 40};
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  bag->AddChild(Vek2DImagePixelRep::CreateRep(image, zero));
  bag->SetMatrix(Vek3x3Matrix(10, 10, place));
  const float ends[] = {47, 50, 47, 60};
  Vek2DLineRep* beneath = Vek2DLineRep::CreateRep(ends, ends + 2);
  VekSheetPrinter printer(kBlank);
  printer.AddView("", *beneath, {});
  printer.AddView("", *bag, {});
  beneath->Destroy();
  bag->Destroy();
  Ink ink(printer, kBlank.height);
  EXPECT_TRUE(ink.IsAt(47, 55)) << "where the picture is empty";
  EXPECT_TRUE(ink.IsAt(33, 43));
  EXPECT_FALSE(ink.IsAt(47, 43));
  EXPECT_FALSE(ink.IsAt(33, 57));
  EXPECT_THAT(printer.ToSvg(), HasSubstr("href=\"data:image/png;base64,iVBORw0KGgo"));
}

TEST(Print, LargePicturesAreThereToTheirEnd) {
  constexpr int kColumns = 40000, kRows = 100;
  const VekPixelImage_var black = new VekPixelImage(kColumns, kRows, VekPixelImage::kGrey);
  Vek2DBagRep* bag = VekShowImage(black, 30, 40, 100, 10);
  VekSheetPrinter printer(kBlank);
  printer.AddView("", *bag, {});
  bag->Destroy();
  const Ink ink(printer, kBlank.height);
  for (double x : {31, 111, 113, 129}) EXPECT_TRUE(ink.IsAt(x, 45)) << x;
  EXPECT_FALSE(ink.IsAt(131, 45));
  EXPECT_THAT(printer.ToSvg(), testing::Not(HasSubstr("base64,\"")));
}

// ---- Files ----

TEST(Print, EqualSheetsGiveEqualFiles) {
  for (const char* ending : {".svg", ".pdf", ".png", ".SVG"}) {
    std::string path = testing::TempDir() + "sheet" + ending, first;
    for (int round = 0; round < 2; ++round) {
      ASSERT_EQ(PrintBracket().Write(path), "") << ending;
      first = round ? first : ReadFile(path);
    }
    EXPECT_FALSE(first.empty());
    EXPECT_EQ(first, ReadFile(path)) << ending;
    if (std::string(ending) == ".pdf") {
      EXPECT_THAT(first, StartsWith("%PDF"));
      EXPECT_THAT(first, HasSubstr("/MediaBox [ 0 0 1190.551"));  // 420 mm
      EXPECT_THAT(first, Not(HasSubstr("/CreationDate")));
    }
  }
}

TEST(Print, PicturesTellTheirSize) {
  const std::string path = testing::TempDir() + "size.png";
  ASSERT_EQ(VekSheetPrinter(kBlank).Write(path), "");
  const char chunk[] = "\0\0\0\x09pHYs\0\0\x1e\xc2\0\0\x1e\xc2\x01\x6e\xd0\x75\x3e";  // 200 dots per inch
  EXPECT_EQ(ReadFile(path).substr(33, sizeof chunk - 1), std::string(chunk, sizeof chunk - 1));
}

TEST(Print, AFullDiskLeavesTheOldDrawing) {
  const std::string folder = testing::TempDir() + "full", path = folder + "/sheet.svg";
  std::filesystem::create_directory(folder);
  ASSERT_EQ(VekSheetPrinter(kBlank).Write(path), "");
  const std::string old = ReadFile(path);
  const auto usualAnswer = std::signal(SIGXFSZ, SIG_IGN);
  rlimit usual, full{100, 100};
  getrlimit(RLIMIT_FSIZE, &usual);
  full.rlim_max = usual.rlim_max;
  setrlimit(RLIMIT_FSIZE, &full);
  const VekUnicodeString problem = PrintBracket().Write(path);
  setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, usualAnswer);
  EXPECT_THAT(problem.ToStdString(), HasSubstr("can't be written: File too large."));
  EXPECT_EQ(ReadFile(path), old);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

TEST(Print, FailuresAreSentences) {
  VekSheetPrinter printer({});
  EXPECT_EQ(printer.Write("/no/such/folder/sheet.svg"),
            "\"/no/such/folder/sheet.svg\" can't be written: No such file or directory.");
  EXPECT_EQ(printer.Write("sheet.dwg"), "\"sheet.dwg\" tells no format: end it with .svg, .pdf or .png.");
  EXPECT_EQ(printer.Write("sheet.png", 1e6),
            "The sheet is too large to be printed as \"sheet.png\": ask for fewer dots per inch.");
  EXPECT_EQ(printer.Write("sheet.png", 0), "A picture needs more than 0 dots per inch.");
}
