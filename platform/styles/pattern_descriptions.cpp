/*
 * Stores area patterns as flat records of numbers and turns them into representations that fill
 * closed loops. A hatching keeps one record for each family of lines, while dottings, colourings,
 * images and named hatchings need just one. ToNumbers and FromNumbers carry the records through a
 * plain row of numbers, so both must agree on order and length. VekFillLoops chooses a
 * representation by the class of the pattern, converts lengths and angles from paper to view, and
 * collects the results in a bag. The representations build their area first, in the base
 * constructor, and then cut lines or rows of dots from it.
 */
#include "platform/styles/pattern_descriptions.h"

#include <cmath>
#include <memory>

#include "platform/math/basics.h"
#include "platform/visualisation/print.h"

VEK_EXTENSION(Vek2DPatternRep, VekStandalone, VekNull)
VEK_EXTENSION(Vek2DHatchingRep, VekStandalone, VekNull)
VEK_EXTENSION(Vek2DDottingRep, VekStandalone, VekNull)
VEK_EXTENSION(Vek2DColoringRep, VekStandalone, VekNull)
VEK_EXTENSION(Vek2DShapeRep, VekStandalone, VekNull)

// ---- Descriptions ----

bool VekPatternVisu::IsEqual(const VekPatternVisu& other) const {
  // The name and title are left out, and the order of the families counts: the same two families
  // swapped compare as different.
  return kind_ == other.kind_ && values_ == other.values_;
}

// Writes eight numbers a family: four reals, three integers and the colour. A double holds a
// float, an int and a 32-bit colour exactly, so nothing is lost on the way through FromNumbers.
VekRawColldouble VekPatternVisu::ToNumbers() const {
  VekRawColldouble numbers;
  for (const Values& family : values_) {
    for (float real : family.reals) numbers.Append(real);
    for (int number : family.numbers) numbers.Append(number);
    numbers.Append(family.color);
  }
  return numbers;
}

// The class has to fit the kind, because VekFillLoops casts to the derived classes. Kinds without
// a class of their own, and unknown ones, become a plain VekPatternVisu that still remembers the
// number given.
std::unique_ptr<VekPatternVisu> VekPatternVisu::FromNumbers(int kind, const VekRawColldouble& numbers) {
  std::unique_ptr<VekPatternVisu> pattern;
  if (kind == VekHatching) pattern = std::make_unique<VekHatchingPattern>(0);
  if (kind == VekDotting) pattern = std::make_unique<VekDottingPattern>();
  if (kind == VekColoring) pattern = std::make_unique<VekColoringPattern>();
  if (!pattern) pattern = std::make_unique<VekPatternVisu>();
  pattern->kind_ = static_cast<VekPatternKind>(kind);
  // The kinds with one family have it, whatever was stored.
  if (kind == VekImagePattern || kind == VekNamedHatching) pattern->values_.resize(1);
  // Must equal the count that ToNumbers writes for a family: 4 reals + 3 integers + 1 colour.
  constexpr int kNumbersOfFamily = 8;
  // The division drops an incomplete tail: 17 numbers make two families and the last number is
  // ignored. With fewer than eight, the families made so far stay as they are.
  if (numbers.Size() >= kNumbersOfFamily) pattern->values_.resize(numbers.Size() / kNumbersOfFamily);
  int at = 0;
  for (Values& family : pattern->values_) {
    // Stops a kind that has its one family by default from reading a row that is too short; the
    // family then keeps its zeros.
    if (at + kNumbersOfFamily > numbers.Size()) break;
    // The collection counts from 1, so the position is raised before each read, and `at` is the
    // number of values used up.
    for (float& real : family.reals) real = static_cast<float>(numbers[++at]);
    for (int& number : family.numbers) number = static_cast<int>(numbers[++at]);
    family.color = static_cast<unsigned>(numbers[++at]);
  }
  return pattern;
}

// Replaces whatever the object described before, and leaves the integers and the colour at zero.
void VekPatternVisu::SetImage(const double parameters[4]) {
  kind_ = VekImagePattern;
  values_.assign(1, {});
  for (int i = 0; i < 4; ++i) values_[0].reals[i] = static_cast<float>(parameters[i]);
}

HRESULT VekPatternVisu::GetImage(double parameters[4]) const {
  // The kind is tested before the record is touched, since other kinds may have no record at all.
  // The output is unchanged on failure.
  if (kind_ != VekImagePattern) return E_FAIL;
  for (int i = 0; i < 4; ++i) parameters[i] = values_[0].reals[i];
  return S_OK;
}

// Angle is the first real and length the second here, whereas a hatching family starts with its
// offset. The kind tells which reading applies.
void VekPatternVisu::SetNamedHatching(double angle, double length, int lineType, int thickness,
                                      unsigned color) {
  kind_ = VekNamedHatching;
  values_.assign(1, {{static_cast<float>(angle), static_cast<float>(length)}, {lineType, thickness}, color});
}

HRESULT VekPatternVisu::GetNamedHatching(double& angle, double& length, int& lineType, int& thickness,
                                         unsigned& color) const {
  if (kind_ != VekNamedHatching) return E_FAIL;
  const Values& values = values_[0];
  angle = values.reals[0];
  length = values.reals[1];
  lineType = values.numbers[0];
  thickness = values.numbers[1];
  color = values.color;
  return S_OK;
}

void VekPatternVisu::Paint(unsigned color) {
  // Recolours each family and keeps its geometry; a pattern without families is left as it is.
  for (Values& values : values_) values.color = color;
}

// Discards the families set before and starts with zeroed ones. A request for 5000 gives 1000 and
// a negative one gives none, so callers should loop up to GetNbHatches and not up to the number
// they asked for.
void VekHatchingPattern::InitHatch(int hatches) {
  constexpr int kMostHatches = 1000;  // the number comes from scripts and files
  values_.assign(std::clamp(hatches, 0, kMostHatches), {});
}

HRESULT VekHatchingPattern::SetHatch(int position, double offset, double angle, double pitch, int lineType,
                                     int thickness, unsigned color) {
  if (position < 0 || position >= GetNbHatches()) return E_INVALIDARG;
  // The order offset, angle, pitch must match GetHatch and also the rows already stored through
  // ToNumbers. The unused fourth real and third integer become zero, which keeps IsEqual
  // meaningful.
  values_[position] = {{static_cast<float>(offset), static_cast<float>(angle), static_cast<float>(pitch)},
                       {lineType, thickness},
                       color};
  return S_OK;
}

HRESULT VekHatchingPattern::GetHatch(int position, double& offset, double& angle, double& pitch,
                                     int& lineType, int& thickness, unsigned& color) const {
  if (position < 0 || position >= GetNbHatches()) return E_INVALIDARG;
  const Values& values = values_[position];
  offset = values.reals[0];
  angle = values.reals[1];
  pitch = values.reals[2];
  lineType = values.numbers[0];
  thickness = values.numbers[1];
  color = values.color;
  return S_OK;
}

void VekDottingPattern::SetDotting(double pitch, int dots, unsigned color, int shifted) {
  // The single record exists from the constructor on, and FromNumbers never takes it away, so no
  // position check is needed.
  values_[0] = {{static_cast<float>(pitch)}, {dots, shifted}, color};
}

void VekDottingPattern::GetDotting(double& pitch, int& dots, unsigned& color, int& shifted) const {
  const Values& values = values_[0];
  pitch = values.reals[0];
  dots = values.numbers[0];
  shifted = values.numbers[1];
  color = values.color;
}

// ---- Representations ----

static Vek2DAreaGP* MakeArea(int loops, const int* pointsOfLoop, const double* xy) {
  // The coordinates carry no length of their own, so it is the sum over the loops: loops of 4 and
  // 3 points mean 7 points and 14 numbers in `xy`.
  int points = 0;
  for (int i = 0; i < loops; ++i) points += pointsOfLoop[i];
  std::vector<float> single(xy, xy + 2 * points);
  return new Vek2DAreaGP(single.data(), pointsOfLoop, loops);
}

Vek2DPatternRep::Vek2DPatternRep(int loops, const int* pointsOfLoop, const double* xy,
                                 const VekGraphicAttributeSet& attributes)
    : area_(MakeArea(loops, pointsOfLoop, xy)) {
  SetGraphicAttributeSet(attributes);
}

Vek2DHatchingRep::Vek2DHatchingRep(int loops, const int* pointsOfLoop, const double* xy,
                                   const VekGraphicAttributeSet& attributes, int, double angle, double pitch,
                                   double offset, int, int, VekBaseUnknown* view,
                                   const VekUnicodeString& name, double factor)
    : Vek2DPatternRep(loops, pointsOfLoop, xy, attributes) {
  SetDrawnKind(VekDrawnKind::Hatch);
  VekPatternVisu* description = nullptr;
  // A pitch above zero draws one family directly. Otherwise the name is looked up in the standard,
  // and if that fails a single family is drawn with the factor as its pitch.
  if (pitch > 0 || FAILED(VekDftPatternToolBox::GetStdPattern(name, view, description)))
    AddFamily(attributes, angle, pitch > 0 ? pitch : factor, offset);
  // GetStdPattern hands over a new object, which is deleted here when the constructor ends. It is
  // still null if no lookup took place or the lookup failed.
  std::unique_ptr<VekPatternVisu> owned(description);
  auto* hatching = dynamic_cast<VekHatchingPattern*>(description);
  for (int i = 0; hatching && i < hatching->GetNbHatches(); ++i) {
    double familyOffset, familyAngle, familyPitch;
    int lineType, thickness;
    unsigned color;
    hatching->GetHatch(i, familyOffset, familyAngle, familyPitch, lineType, thickness, color);
    // The factor scales lengths and leaves angles alone: a family with pitch 2 and angle 45, drawn
    // with factor 0.5 and angle 10, gets pitch 1 and angle 55.
    AddFamily(attributes, angle + familyAngle, familyPitch * factor, familyOffset * factor);
  }
}

// How far the area reaches across the lines.
static double FindWidth(const Vek2DAreaGP& area, double angle) {
  const float* xy = nullptr;
  const int* pointsOfLoop = nullptr;
  int loops = 0;
  area.GetLoops(xy, pointsOfLoop, loops);
  double low = VekMathInfinite, high = -VekMathInfinite;
  // Measures the first loop alone, and `loops` is tested first so that an area without loops does
  // not read the counts.
  for (int i = 0; loops && i < pointsOfLoop[0]; ++i) {
    // Projects the point on the normal of the lines. At angle 0 this is simply y, at 90 degrees it
    // is -x.
    const double across = std::cos(angle) * xy[2 * i + 1] - std::sin(angle) * xy[2 * i];
    low = std::min(low, across);
    high = std::max(high, across);
  }
  return high - low;
}

// A nut that lies between two lines would seem uncut: small areas get closer ones, among them those of the
// others.
void Vek2DHatchingRep::AddFamily(const VekGraphicAttributeSet& attributes, double angle, double pitch,
                                 double offset) {
  constexpr int kMostHalvings = 2;
  const double radians = angle * VekPI / 180, width = FindWidth(*GetArea(), radians);
  // Halving keeps the original lines and adds new ones between them. For a width of 3 and a pitch
  // of 10 it goes 10, 5, 2.5; the limit of two keeps a tiny area from getting ever denser lines.
  for (int i = 0; i < kMostHalvings && width < pitch; ++i) pitch /= 2;
  AddGP(GetArea()->CreateHatching(radians, pitch, offset), attributes);
}

Vek2DDottingRep::Vek2DDottingRep(int loops, const int* pointsOfLoop, const double* xy,
                                 const VekGraphicAttributeSet& attributes, double angle, double pitch, int,
                                 int, int symbol, VekBaseUnknown*)
    : Vek2DPatternRep(loops, pointsOfLoop, xy, attributes) {
  SetDrawnKind(VekDrawnKind::Hatch);
  double turn = angle * VekPI / 180;
  // The hatching supplies the rows already clipped to the area, so the dots need no inside test of
  // their own.
  VekHandle<Vek2DLineGP> rows = GetArea()->CreateHatching(turn, pitch);
  if (!rows) return;
  constexpr std::size_t kMostDots = 1000000;
  VekMathVector2D along(std::cos(turn), std::sin(turn));
  const float* ends = nullptr;
  int count = 0;
  rows->GetPoints(ends, count);
  std::vector<float> dots;
  // Points come in pairs, the two ends of one piece of a row, with two floats a point.
  for (int i = 0; i + 1 < count; i += 2) {
    VekMathVector2D from(ends[2 * i], ends[2 * i + 1]), to(ends[2 * i + 2], ends[2 * i + 3]);
    double start = from * along, end = to * along;
    // Dots sit on multiples of the pitch measured from the origin, not from the end of the piece,
    // so they line up across rows and holes. A piece from 3.2 to 9 with pitch 2 gets dots at 4, 6
    // and 8. The limit is doubled because a dot takes two floats.
    for (double at = std::ceil(start / pitch) * pitch; at <= end && dots.size() < 2 * kMostDots;
         at += pitch) {
      VekMathVector2D dot = from + along * (at - start);
      dots.push_back(static_cast<float>(dot.GetX()));
      dots.push_back(static_cast<float>(dot.GetY()));
    }
  }
  AddGP(new Vek2DMarkerGP(dots.data(), static_cast<int>(dots.size()) / 2, symbol), attributes);
}

Vek2DColoringRep::Vek2DColoringRep(int loops, const int* pointsOfLoop, const double* xy,
                                   const VekGraphicAttributeSet& attributes, int, unsigned color, int, int)
    : Vek2DPatternRep(loops, pointsOfLoop, xy, attributes) {
  SetDrawnKind(VekDrawnKind::Area);
  // The area itself is the drawing here; its colour comes from the attributes.
  AddGP(GetArea(), attributes);
}

// ---- Filled loops ----

static VekGraphicAttributeSet AttributesOf(unsigned color, int lineType, int thickness) {
  VekGraphicAttributeSet attributes;
  // Unpacks red, green and blue from the upper three bytes: 0xFF800000 gives 255, 128, 0. A line
  // type or thickness of zero or less leaves the default in place.
  attributes.SetColor(color >> 24, color >> 16 & 255, color >> 8 & 255);
  if (lineType > 0) attributes.SetLineType(lineType);
  if (thickness > 0) attributes.SetThickness(thickness);
  return attributes;
}

VekRep* VekFillLoops(const VekPatternVisu& pattern, const std::vector<int>& pointsOfLoop, const double* xy,
                     double scale, double turn, VekBaseUnknown* view) {
  int loops = static_cast<int>(pointsOfLoop.size());
  const int* counts = pointsOfLoop.data();
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  if (auto* coloring = dynamic_cast<const VekColoringPattern*>(&pattern)) {
    unsigned color = coloring->GetColor();
    bag->AddChild(new Vek2DColoringRep(loops, counts, xy, AttributesOf(color, 0, 0), 0, color));
  } else if (auto* dotting = dynamic_cast<const VekDottingPattern*>(&pattern)) {
    double pitch;
    int dots, shifted;
    unsigned color;
    dotting->GetDotting(pitch, dots, color, shifted);
    bag->AddChild(
        new Vek2DDottingRep(loops, counts, xy, AttributesOf(color, 0, 0), -turn, pitch / scale, dots));
  } else if (auto* hatching = dynamic_cast<const VekHatchingPattern*>(&pattern)) {
    for (int i = 0; i < hatching->GetNbHatches(); ++i) {
      double offset, angle, pitch;
      int lineType, thickness;
      unsigned color;
      hatching->GetHatch(i, offset, angle, pitch, lineType, thickness, color);
      // Skips families without a positive pitch, because Vek2DHatchingRep would take such a pitch
      // as a request for a named pattern.
      if (pitch > 0)
        bag->AddChild(new Vek2DHatchingRep(loops, counts, xy, AttributesOf(color, lineType, thickness), 1,
                                           angle - turn, pitch / scale, offset / scale));
    }
  } else if (pattern.GetKind() == VekNamedHatching) {
    double angle, length;
    int lineType, thickness;
    unsigned color;
    pattern.GetNamedHatching(angle, length, lineType, thickness, color);
    // Pitch 0 makes the representation look the name up in the standard of the view, with the
    // length as the factor for the pitches and offsets found there.
    bag->AddChild(new Vek2DHatchingRep(loops, counts, xy, AttributesOf(color, lineType, thickness), 1,
                                       angle - turn, 0, 0, 1, 0, view, pattern.GetName(), length / scale));
  } else {
    // Images and patterns of no kind end here, so the bag still has the extent of the loops.
    bag->AddChild(new Vek2DShapeRep(loops, counts, xy, VekGraphicAttributeSet()));
  }
  return bag;
}
