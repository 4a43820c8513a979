// What a printed sheet shows, in millimetres from its lower left corner, and the painter that finds it out.
// The writers of SVG, PDF and PNG draw exactly this. Inside this service only.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "platform/images/images.h"
#include "platform/visualisation/print.h"
#include "platform/visualisation/renders.h"

namespace vek {

// Line types that the drafting standard knows.
enum class Dashes : unsigned char { Solid, Dashed, Chain, DoubleChain, Dotted };

struct Pen {
  double width = 0.35;
  Dashes dashes = Dashes::Solid;
  std::uint32_t color = 0;  // red, green, blue
  bool operator==(const Pen&) const = default;
};
// How elements of a kind are drawn unless their own properties say otherwise.
Pen GetStandardPen(VekDrawnKind kind);
// Lengths of dash, gap, dash, gap …, for round ends; empty for a solid line.
std::vector<double> GetDashes(const Pen& pen);

struct Command {
  enum Kind : unsigned char { Move, Line, Curve, Arc, Close } kind;
  // Move, Line: x, y. Curve: two control points and the end. Arc: center, both radii, angle of the first
  // radius, start parameter and sweep; it continues the path, or begins one.
  double v[7];
};

// Angles come in single precision: an arc that lacks no more is a whole turn.
inline constexpr double kTurnTolerance = 1e-5;

struct Shape {
  Shape(std::vector<Command> path, VekDrawnKind kind)
      : path(std::move(path)), kind(kind), pen(GetStandardPen(kind)) {}

  std::vector<Command> path;
  VekDrawnKind kind;
  Pen pen;
  bool filled = false;
  // Length that stands for the whole path when dashes are laid out, so that they begin and end with a full
  // one; and the true length.
  double dashLength = 0, length = 0;
  VekPixelImage_var tile;  // fills the area
};
// Stretched so that they fit the shape. None on one that leads far off the sheet: they would take minutes.
std::vector<double> GetDashes(const Shape& shape);

struct Label {
  double x, y, height, angle;  // radians; the base line starts, centres or ends at x, y
  int horizontal;
  std::string text;  // valid UTF-8 without control characters
  VekDrawnKind kind;
  std::uint32_t color = 0;
};

inline constexpr double kTilePixel = 0.25;  // size of a pixel of an image that fills an area

// Column and row 0 lie at the origin; the axes are those of one pixel.
struct Picture {
  VekPixelImage_var image;
  double xAxis[2], yAxis[2], origin[2];
};

using Element = std::variant<Shape, Label, Picture>;
struct View {
  std::string name;
  std::vector<Element> elements;
};
struct Sheet {
  double width, height;
  std::vector<View> views;
};

// Draws a representation and all below it into a view.
void Paint(VekRep& rep, const Vek3x3Matrix& placement, View& view);

std::string WriteSvg(const Sheet& sheet);
std::string WritePdf(const Sheet& sheet);
// Empty when the picture would be too large.
std::string WritePng(const Sheet& sheet, double dotsPerInch);
// An image as PNG, its top row first.
std::string EncodePng(const VekPixelImage& image);

}  // namespace vek
