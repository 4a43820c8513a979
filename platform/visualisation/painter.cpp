/*
 * Flattens a tree of 2D representations into the elements of a View: shapes, labels and pictures,
 * placed in its coordinates. Paint starts a Painter, and the traversal in VekRender calls it back:
 * matrices go onto a stack of placements, each representation settles which kind is drawn, and
 * attributes are noted for the primitives that follow them. DrawPrimitive sends each primitive to
 * the method for its geometry. Lines and curves end in Stroke, which chooses the pen and computes
 * how its dashes fit the length; GetDashes applies that fit when somebody asks for the pattern of
 * the finished shape.
 */
#include "platform/visualisation/painter.h"

#include <numeric>

#include "platform/visualisation/fonts.h"

// ---- Pens of the drafting standard ----

namespace vek {

constexpr int kThin = 1, kThick = 2;  // thickness indexes: one is half as wide as the other

Pen GetStandardPen(VekDrawnKind kind) {
  switch (kind) {
    case VekDrawnKind::Visible:
      return {VekGetMMThickness(kThick)};
    case VekDrawnKind::Hidden:
      return {VekGetMMThickness(kThin), Dashes::Dashed};
    case VekDrawnKind::Axis:
      return {VekGetMMThickness(kThin), Dashes::Chain};
    case VekDrawnKind::Frame:
      return {0.7};
    case VekDrawnKind::TitleBlock:
      return {VekGetMMThickness(kThick)};
    default:
      return {VekGetMMThickness(kThin)};
  }
}

// Lengths of dash and gap by turns, empty for a solid line. A dashed pen 0.5 wide gives 5.5 and 2,
// which round ends make look like 6 and 1.5; a dot is almost without length and becomes as long as
// the pen is wide.
std::vector<double> GetDashes(const Pen& pen) {
  // Round ends make a dash longer and a gap shorter by the width of the line.
  const double w = pen.width, gap = 4 * w, dot = 0.01 * w;
  switch (pen.dashes) {
    case Dashes::Dashed:
      return {11 * w, gap};
    case Dashes::Chain:
      return {23 * w, gap, dot, gap};
    case Dashes::DoubleChain:
      return {23 * w, gap, dot, gap, dot, gap};
    case Dashes::Dotted:
      return {dot, gap};
    default:
      return {};
  }
}

// Stretches or shrinks the pattern by what Stroke found: with length 100 and dashLength 103
// everything becomes 100/103 as long. A dashLength of 0 leaves the pattern as it is. Beyond
// kLongest the line is solid, which limits the number of dashes.
std::vector<double> GetDashes(const Shape& shape) {
  constexpr double kLongest = 1e5;
  if (shape.length > kLongest) return {};
  std::vector<double> dashes = GetDashes(shape.pen);
  if (shape.dashLength > 0)
    for (double& dash : dashes) dash *= shape.length / shape.dashLength;
  return dashes;
}

}  // namespace vek

const char* VekGetName(VekDrawnKind kind) {
  switch (kind) {
    case VekDrawnKind::Visible:
      return "visible";
    case VekDrawnKind::Hidden:
      return "hidden";
    case VekDrawnKind::Smooth:
      return "smooth";
    case VekDrawnKind::Axis:
      return "axis";
    case VekDrawnKind::Thread:
      return "thread";
    case VekDrawnKind::Hatch:
      return "hatch";
    case VekDrawnKind::Area:
      return "area";
    case VekDrawnKind::Text:
      return "text";
    case VekDrawnKind::Dimension:
      return "dimension";
    case VekDrawnKind::Callout:
      return "callout";
    case VekDrawnKind::Point:
      return "point";
    case VekDrawnKind::Picture:
      return "picture";
    case VekDrawnKind::Frame:
      return "frame";
    case VekDrawnKind::TitleBlock:
      return "titleblock";
    default:
      return "other";
  }
}

namespace {

using namespace vek;

// Several numbers share a pattern. 1 and all numbers not listed are solid.
Dashes DashesOf(unsigned lineType) {
  switch (lineType) {
    case 2:
    case 3:
      return Dashes::Dashed;
    case 4:
    case 7:
      return Dashes::Chain;
    case 5:
      return Dashes::DoubleChain;
    case 6:
      return Dashes::Dotted;
    default:
      return Dashes::Solid;
  }
}

// A line whose object tells nothing shows by its type what it is.
VekDrawnKind KindOfLine(const VekGraphicAttributeSet& attributes, VekDrawnKind thinOnes) {
  // The dashes decide before the thickness, so a thick dashed line is hidden, too. Double chains
  // and dots are told apart by thickness alone, like solid lines.
  Dashes dashes = DashesOf(attributes.GetLineType());
  if (dashes == Dashes::Dashed) return VekDrawnKind::Hidden;
  if (dashes == Dashes::Chain) return VekDrawnKind::Axis;
  return attributes.GetThickness() == kThin ? thinOnes : VekDrawnKind::Visible;
}

// A placement in double precision, so that deep groups lose nothing.
struct Placement {
  // A point (u, v) goes to (a·u + c·v + x, b·u + d·v + y).
  double a = 1, b = 0, c = 0, d = 1, x = 0, y = 0;

  explicit Placement(const Vek3x3Matrix& matrix) {
    float first[2], second[2], origin[2];
    matrix.GetComponents(first, second, origin);
    a = first[0];
    b = first[1];
    c = second[0];
    d = second[1];
    x = origin[0];
    y = origin[1];
  }
  // Applies `inner` first.
  Placement operator*(const Placement& inner) const {
    // Only a start, as there is no default constructor: all six numbers are overwritten. A shift
    // by 10 along x times a scale of 2 gives a = d = 2 and x = 10, so that (1, 0) lands at 12.
    Placement m = *this;
    Turn(inner.a, inner.b, m.a, m.b);
    Turn(inner.c, inner.d, m.c, m.d);
    Apply(inner.x, inner.y, m.x, m.y);
    return m;
  }
  // For directions and radii, which a shift must not move; Apply is for points.
  void Turn(double u, double v, double& outU, double& outV) const {
    outU = a * u + c * v;
    outV = b * u + d * v;
  }
  void Apply(double u, double v, double& outX, double& outY) const {
    Turn(u, v, outX, outY);
    outX += x;
    outY += y;
  }
  // The root of the factor by which areas grow: 2 along one axis and 8 along the other give 4.
  // Mirrored placements give a positive scale, too.
  double GetScale() const { return std::sqrt(std::abs(a * d - b * c)); }
};

// The last placement is the one in force, and the first, from the constructor, stays below all
// others. Kind and thin lines are inherited down the tree, while the attributes are simply those
// set last.
class Painter : public VekRender {
 public:
  Painter(const Vek3x3Matrix& placement, View& view) : placements_{Placement(placement)}, view_(view) {}

  // Push and pop ask the same question, so they balance only while the current group is the same
  // at both. The same render goes on for the children; only the stack grows.
  VekRender* PushMatrix() override {
    if (GetCurrent2DBag())
      placements_.push_back(placements_.back() * Placement(*GetCurrent2DBag()->GetMatrix()));
    return this;
  }
  void PopMatrix(VekRender*) override {
    if (GetCurrent2DBag()) placements_.pop_back();
  }
  // A representation's own kind counts most, then that of its model object, then that of the group
  // around it: a line without kind inside a callout is a callout. The former values return
  // afterwards, so siblings do not affect each other.
  void DrawRepresentation(VekRep& rep) override {
    const VekDrawnKind outer = kind_, outerThinLines = thinLines_;
    VekDrawnKind own = rep.GetDrawnKind();
    // The object is asked only when the representation does not know its kind; its word on thin
    // lines is heard only then, too.
    VekIDrawnObject_var object = own == VekDrawnKind::Unknown ? rep.GetModelObject() : nullptr;
    if (object) own = object->GetDrawnKind();
    if (own != VekDrawnKind::Unknown) kind_ = own;
    if (object && object->AreThinLinesSmooth()) thinLines_ = VekDrawnKind::Smooth;
    VekRender::DrawRepresentation(rep);
    kind_ = outer;
    thinLines_ = outerThinLines;
  }
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }
  void DrawPrimitive(VekGraphicPrimitive& primitive) override;
  void DrawImage(Vek2DImagePixelRep& image) override;
  void DrawImageArea(Vek2DAreaGP& area, VekPixelImage& image) override;

 private:
  const Placement& Here() const { return placements_.back(); }
  Command To(Command::Kind kind, const float* xy) const {
    Command command{kind, {}};
    Here().Apply(xy[0], xy[1], command.v[0], command.v[1]);
    return command;
  }
  Pen GetPen(VekDrawnKind kind) const;

  void AddLines(const Vek2DLineGP& line);
  void AddCurve(const Vek2DCurveGP& curve);
  void AddArc(const float center[2], const double a[2], const double b[2], double start, double end);
  void AddMarkers(const Vek2DMarkerGP& markers);
  void AddText(const Vek2DTextGP& text);
  Shape AreaOf(const Vek2DAreaGP& area) const;
  // A length of 0 means that the dashes are not to be fitted.
  void Stroke(std::vector<Command> path, double length, bool closed);
  // Shapes without a path are dropped here, for instance areas whose loops are all too small.
  void Add(Shape shape) {
    if (!shape.path.empty()) view_.elements.emplace_back(std::move(shape));
  }

  std::vector<Placement> placements_;
  View& view_;
  VekGraphicAttributeSet attributes_;
  VekDrawnKind kind_ = VekDrawnKind::Unknown, thinLines_ = VekDrawnKind::Visible;
};

// The standard pen of the kind, with what the element's own properties change.
Pen Painter::GetPen(VekDrawnKind kind) const {
  Pen pen = GetStandardPen(kind);
  if (attributes_.GetThickness() > 0) pen.width = VekGetMMThickness(attributes_.GetThickness());
  Dashes own = DashesOf(attributes_.GetLineType());
  // The standards that models come from number the dashes of hidden and axis lines in different ways.
  bool keeps = (kind == VekDrawnKind::Hidden || kind == VekDrawnKind::Axis) && own != Dashes::DoubleChain &&
               own != Dashes::Dotted;
  // A hidden line keeps its standard dashes with line types 1 or 4, though these mean solid and
  // chain, but type 5 makes it a double chain. Lines of other kinds follow their own type.
  if (!keeps) pen.dashes = own;
  pen.color = attributes_.color >> 8;
  return pen;
}

void Painter::DrawPrimitive(VekGraphicPrimitive& primitive) {
  // The first cast that fits wins, so a type has to be asked for before any that it derives from.
  // Primitives of other types draw nothing.
  if (auto* curve = dynamic_cast<Vek2DCurveGP*>(&primitive)) return AddCurve(*curve);
  if (auto* line = dynamic_cast<Vek2DLineGP*>(&primitive)) return AddLines(*line);
  if (auto* circle = dynamic_cast<Vek2DArcCircleGP*>(&primitive)) {
    float center[2];
    circle->GetCenter(center);
    // A circle is an ellipse with two equal, perpendicular radii, so both go through AddArc.
    const double a[] = {circle->GetRadius(), 0}, b[] = {0, circle->GetRadius()};
    return AddArc(center, a, b, circle->GetStartAngle(), circle->GetEndAngle());
  }
  if (auto* ellipse = dynamic_cast<Vek2DArcEllipseGP*>(&primitive)) {
    float center[2];
    ellipse->GetCenter(center);
    // The longer radius lies along the axis angle, whichever it is: radii 2 and 5 at angle 0 give
    // a = (5, 0) and b = (0, 2).
    double major = std::max(ellipse->GetFirstRadius(), ellipse->GetSecondRadius());
    double minor = std::min(ellipse->GetFirstRadius(), ellipse->GetSecondRadius());
    double cosine = std::cos(ellipse->GetAxisAngle()), sine = std::sin(ellipse->GetAxisAngle());
    const double a[] = {major * cosine, major * sine}, b[] = {-minor * sine, minor * cosine};
    return AddArc(center, a, b, ellipse->GetStartAngle(), ellipse->GetEndAngle());
  }
  if (auto* markers = dynamic_cast<Vek2DMarkerGP*>(&primitive)) return AddMarkers(*markers);
  if (auto* text = dynamic_cast<Vek2DTextGP*>(&primitive)) return AddText(*text);
  if (auto* area = dynamic_cast<Vek2DAreaGP*>(&primitive)) return Add(AreaOf(*area));
  if (auto* rectangle = dynamic_cast<Vek2DRectangleGP*>(&primitive)) {
    float low[2], high[2];
    rectangle->GetBox().GetCorners(low, high);
    const float corners[] = {low[0], low[1], high[0], low[1], high[0], high[1], low[0], high[1]};
    const int count = 4;
    if (rectangle->GetType() == Vek2DRectangleGP::kFilled)
      Add(AreaOf(Vek2DAreaGP(corners, &count, 1)));
    else
      AddLines(Vek2DLineGP(corners, 4, 1, Vek2DLineGP::kClosed));
  }
}

// ---- Lines and curves ----

void Painter::Stroke(std::vector<Command> path, double length, bool closed) {
  if (path.empty()) return;
  Shape shape(std::move(path), kind_ == VekDrawnKind::Unknown ? KindOfLine(attributes_, thinLines_) : kind_);
  shape.pen = GetPen(shape.kind);
  if (std::vector<double> dashes = GetDashes(shape.pen); !dashes.empty() && length > 0) {
    // An open line ends with a dash as it begins, so one dash is set apart from the whole periods;
    // a closed one runs on into its start. With dashes 5.5 and gaps 2 on a length of 100, (100 -
    // 5.5) / 7.5 = 12.6 becomes 13 periods, and dashLength 13 · 7.5 + 5.5 = 103.
    double period = std::accumulate(dashes.begin(), dashes.end(), 0.0), last = closed ? 0 : dashes[0];
    double periods = (length - last) / period;
    // At least one period, as 0 would make dashLength 0, which GetDashes takes for not fitted.
    if (closed)
      periods = std::max(std::round(periods), 1.0);
    else if (shape.pen.dashes == Dashes::Chain)
      // An even number puts a dash into the middle, where the axes of a hole cross.
      periods = 2 * std::round(std::max(periods, 0.0) / 2);
    else
      periods = std::round(std::max(periods, 0.0));
    // An open line shorter than one dash gets 0 periods: the single dash is then shrunk to the
    // whole length, and the line looks solid.
    shape.dashLength = periods * period + last;
    shape.length = length;
  }
  view_.elements.emplace_back(std::move(shape));
}

void Painter::AddLines(const Vek2DLineGP& line) {
  const float* xy = nullptr;
  int count = 0;
  line.GetPoints(xy, count);
  if (count < 2) return;
  std::vector<Command> path;
  path.reserve(count + 1);
  double length = 0;
  bool separate = line.GetLineKind() == Vek2DLineGP::kSegments;
  // Segments take their points in pairs, and an odd last one is dropped: of 5 points 4 are used.
  for (int i = 0; i < (separate ? count / 2 * 2 : count); ++i) {
    bool starts = separate ? i % 2 == 0 : i == 0;
    path.push_back(To(starts ? Command::Move : Command::Line, xy + 2 * i));
    const Command &to = path.back(), &from = i ? path[i - 1] : to;
    if (!starts) length += std::hypot(to.v[0] - from.v[0], to.v[1] - from.v[1]);
  }
  bool closed = line.GetLineKind() == Vek2DLineGP::kClosed;
  // The way back to the start belongs to the length, or the dashes would not meet there.
  if (closed) {
    length += std::hypot(path[0].v[0] - path.back().v[0], path[0].v[1] - path.back().v[1]);
    path.push_back({Command::Close, {}});
  }
  // One pattern cannot fit several segments of different lengths, so these keep the nominal
  // dashes.
  Stroke(std::move(path), separate && count > 2 ? 0 : length, closed);
}

void Painter::AddCurve(const Vek2DCurveGP& curve) {
  const float* c = nullptr;
  int arcs = 0;
  curve.GetControls(c, arcs);
  if (arcs < 1) return;
  std::vector<Command> path{To(Command::Move, c)};
  // Each arc starts where the former ended, so it adds only three points, or six floats: two arcs
  // have 7 points. c[0] and c[1] are the start, and the loop reads c[2] to c[7].
  for (int arc = 0; arc < arcs; ++arc, c += 6) {
    Command command{Command::Curve, {}};
    for (int i = 0; i < 3; ++i)
      Here().Apply(c[2 + 2 * i], c[3 + 2 * i], command.v[2 * i], command.v[2 * i + 1]);
    path.push_back(command);
  }
  // The length is measured along the curve's points before placing, then scaled. It is an
  // approximation, above all where the placement scales its axes unevenly, but only the fit of the
  // dashes depends on it.
  const float* xy = nullptr;
  int count = 0;
  curve.GetPoints(xy, count);
  double length = 0;
  for (int i = 1; i < count; ++i)
    length += std::hypot(xy[2 * i] - xy[2 * i - 2], xy[2 * i + 1] - xy[2 * i - 1]);
  Stroke(std::move(path), length * Here().GetScale(), false);
}

// Exact for a circle; the arc length of an ellipse has no elementary formula, so speeds at the
// middles of 100 steps are added up.
double LengthOfArc(double radius1, double radius2, double start, double sweep) {
  if (radius1 == radius2) return radius1 * std::abs(sweep);
  constexpr int kSteps = 100;
  double length = 0;
  for (int i = 0; i < kSteps; ++i) {
    double t = start + sweep * (i + 0.5) / kSteps;
    length += std::hypot(radius1 * std::sin(t), radius2 * std::cos(t)) * std::abs(sweep) / kSteps;
  }
  return length;
}

// The arc center + a·cos t + b·sin t. A placement may turn the two into any pair of vectors, from which the
// axes of the ellipse are found again.
void Painter::AddArc(const float center[2], const double a[2], const double b[2], double start, double end) {
  double ax, ay, bx, by;
  Here().Turn(a[0], a[1], ax, ay);
  Here().Turn(b[0], b[1], bx, by);
  double dot = ax * bx + ay * by, difference = ax * ax + ay * ay - bx * bx - by * by;
  double size = ax * ax + ay * ay + bx * bx + by * by;
  // The angle t at which a·cos t + b·sin t is longest, from tan 2t = 2·dot / difference. For a =
  // (1, 0) and b = (0, 3) the difference is -8 and the shift a quarter turn, so b becomes the
  // major axis. In a circle every direction is as long, and rounding errors would choose one at
  // random; 0 keeps a.
  double shift = std::hypot(dot, difference) <= 1e-6 * size ? 0 : 0.5 * std::atan2(2 * dot, difference);
  double cosine = std::cos(shift), sine = std::sin(shift);
  double majorX = ax * cosine + bx * sine, majorY = ay * cosine + by * sine;
  double minorX = bx * cosine - ax * sine, minorY = by * cosine - ay * sine;
  double direction = majorX * minorY - majorY * minorX < 0 ? -1 : 1;  // mirrored arcs run the other way

  double sweep = VekGetSweep(start, end);
  Command arc{Command::Arc, {}};
  Here().Apply(center[0], center[1], arc.v[0], arc.v[1]);
  arc.v[2] = std::hypot(majorX, majorY);
  arc.v[3] = std::hypot(minorX, minorY);
  // Made exactly equal, because LengthOfArc compares them with ==.
  if (std::abs(arc.v[2] - arc.v[3]) <= 1e-6 * arc.v[2]) arc.v[3] = arc.v[2];
  arc.v[4] = std::atan2(majorY, majorX);
  // Angles now count from the major axis, hence less the shift. With a = (2, 0) and b = (0, -1), a
  // quarter turn from 0 has sweep -90 degrees and ends at b, as it should.
  arc.v[5] = (start - shift) * direction;
  arc.v[6] = sweep * direction;
  Stroke({arc}, LengthOfArc(arc.v[2], arc.v[3], arc.v[5], arc.v[6]), sweep > 2 * VekPI - kTurnTolerance);
}

// ---- Points, texts, areas, pictures ----

void Painter::AddMarkers(const Vek2DMarkerGP& markers) {
  constexpr double kHalf = 0.75, kDot = 0.5;  // on the sheet, whatever the scale of the view
  const float* xy = nullptr;
  int count = 0;
  markers.GetPoints(xy, count);
  // Markers in, say, a dimension or an axis keep that kind; only those of visible geometry or
  // without kind become points.
  bool isPoint = kind_ == VekDrawnKind::Unknown || kind_ == VekDrawnKind::Visible;
  Shape shape({}, isPoint ? VekDrawnKind::Point : kind_);
  shape.pen.color = attributes_.color >> 8;
  bool isDot = markers.GetSymbolType() == VekDotSymbol;
  if (isDot) shape.pen.width = kDot;
  for (int i = 0; i < count; ++i) {
    double x, y;
    Here().Apply(xy[2 * i], xy[2 * i + 1], x, y);
    if (isDot) {  // a line without length has round ends
      shape.path.insert(shape.path.end(), {{Command::Move, {x, y}}, {Command::Line, {x, y}}});
      continue;
    }
    // Every symbol but the dot becomes this upright cross, 1.5 from end to end.
    shape.path.insert(shape.path.end(), {{Command::Move, {x - kHalf, y}},
                                         {Command::Line, {x + kHalf, y}},
                                         {Command::Move, {x, y - kHalf}},
                                         {Command::Line, {x, y + kHalf}}});
  }
  Add(std::move(shape));
}

void Painter::AddText(const Vek2DTextGP& text) {
  Label label{};
  float position[2];
  text.GetPosition(position);
  label.height = text.GetHeight() * Here().GetScale();
  // Written this way round, it also stops a height that is not a number. A placement that flattens
  // everything gives 0 and ends here, too.
  if (!(label.height > 0)) return;
  double u, v;
  Here().Turn(std::cos(text.GetAngle()), std::sin(text.GetAngle()), u, v);
  label.angle = std::atan2(v, u);
  Here().Apply(position[0], position[1], label.x, label.y);
  // Moves the label across its writing direction by half its height for each unit of GetVertical:
  // at height 4, vertical 1 and angle 0, y falls by 2; at 90 degrees, x grows by 2 instead.
  double drop = label.height * text.GetVertical() / 2;
  label.x += drop * std::sin(label.angle);
  label.y -= drop * std::cos(label.angle);
  label.horizontal = text.GetHorizontal();
  label.text = CleanText(text.GetText().ToStdString());
  label.kind = kind_ == VekDrawnKind::Unknown ? VekDrawnKind::Text : kind_;
  label.color = attributes_.color >> 8;
  if (!label.text.empty()) view_.elements.emplace_back(std::move(label));
}

Shape Painter::AreaOf(const Vek2DAreaGP& area) const {
  const float* xy = nullptr;
  const int* sizes = nullptr;
  int loops = 0;
  area.GetLoops(xy, sizes, loops);
  Shape shape({}, kind_ == VekDrawnKind::Unknown ? VekDrawnKind::Area : kind_);
  shape.filled = true;
  shape.pen.color = attributes_.color >> 8;
  // The step to the next loop is in the loop's head, so that it also happens for loops skipped
  // because fewer than three points enclose nothing.
  for (int loop = 0; loop < loops; xy += 2 * sizes[loop++]) {
    if (sizes[loop] < 3) continue;
    for (int i = 0; i < sizes[loop]; ++i)
      shape.path.push_back(To(i ? Command::Line : Command::Move, xy + 2 * i));
    shape.path.push_back({Command::Close, {}});
  }
  return shape;
}

void Painter::DrawImageArea(Vek2DAreaGP& area, VekPixelImage& image) {
  Shape shape = AreaOf(area);
  shape.tile = &image;
  Add(std::move(shape));
}

// Large images in parts: Cairo draws none of twice as many columns or rows.
void Painter::DrawImage(Vek2DImagePixelRep& image) {
  constexpr int kMost = 1 << 14;
  VekPixelImage& whole = *image.GetImage();
  float position[2];
  image.GetPosition(position);
  for (int row = 0; row < whole.GetHeight(); row += kMost)
    for (int column = 0; column < whole.GetWidth(); column += kMost) {
      const bool isLarge = std::max(whole.GetWidth(), whole.GetHeight()) > kMost;
      // Sub-images count columns and rows from 1. An image 20000 wide is cut at column 16384,
      // while one within the limit on both sides is used as it is.
      Picture picture{isLarge ? whole.CreateSubImage(column + 1, row + 1, kMost, kMost) : &whole,
                      {Here().a, Here().b},
                      {Here().c, Here().d},
                      {}};
      // One pixel is one unit before placing, so a part starts as many units further as it has
      // columns and rows before it.
      Here().Apply(position[0] + column, position[1] + row, picture.origin[0], picture.origin[1]);
      view_.elements.emplace_back(std::move(picture));
    }
}

}  // namespace

void vek::Paint(VekRep& rep, const Vek3x3Matrix& placement, View& view) {
  // Elements are only appended, so what the view already contains stays in front of the new ones
  // in the list.
  Painter painter(placement, view);
  painter.DrawRepresentation(rep);
}
