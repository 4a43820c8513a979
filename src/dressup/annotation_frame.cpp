// Annotations that are drawn as a text with a frame and a ditto: after copying both agree again in place and
// size.
#include <cmath>

#include "dressup/annotation_duplicator.h"
#include "platform/annotation/texts.h"
#include "platform/math/transformations.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"

using Duplicator = VekDrwADSRDuplicatorImpl;

// Annotations give their angles in degrees, VekTurn takes radians: 90 becomes pi / 2.
static VekMathVector2D Turn(const VekMathVector2D& vector, double degrees) {
  return VekTurn(vector, degrees * VekPI / 180);
}

// The order counts. The angle is read before Adopt can change it. The ditto is rescaled before it
// is measured, so that the extent has the new size. MoveText needs the old frame and runs before
// FitText empties the text. The ditto is placed last, as its origin depends on the frame that the
// text has after Adopt.
HRESULT Duplicator::FitPair(const VekBaseUnknown_var& text, const VekI2DDitto_var& ditto, bool movesText,
                            const LeaderEnds& ends, Objects& elements) const {
  if (!VekAssert(text && ditto)) return E_UNEXPECTED;
  double degrees = 0;
  if (const VekIDrwAnnotation_var annotation = text) annotation->GetAngle(degrees);
  RescaleDitto(*ditto);
  const std::optional<Extent> extent = Measure(ditto);
  if (!VekAssert(extent)) return E_UNEXPECTED;
  if (movesText) MoveText(text, *extent, ends);
  FitText(text, *extent);
  // The ends are empty here because MoveText has already dealt with the leaders of a text that
  // moves.
  for (const VekBaseUnknown_var& element : {text, VekBaseUnknown_var(ditto)})
    if (HRESULT rc = Adopt(element, {}, elements); FAILED(rc)) return rc;
  PlaceDitto(*ditto, text, *extent, degrees);
  return S_OK;
}

std::optional<double> Duplicator::ScaleRatio() const {
  // A scale of 0.5 over a source scale of 0.25 gives 2. A quotient that is infinite, negative or
  // not a number counts as none, and callers then leave the sizes alone.
  const double ratio = scale_ == 0 ? 1 : scale_ / sourceScale_;
  return std::isfinite(ratio) && ratio > 0 ? std::optional(ratio) : std::nullopt;
}

void Duplicator::RescaleDitto(VekI2DDitto& ditto) const {
  const std::optional<double> ratio = ScaleRatio();
  double c0, c1, c2, c3, x, y;
  // Only the four factors are multiplied, not x and y: the ditto grows about its origin, which
  // stays in place.
  if (ratio && SUCCEEDED(ditto.GetMatrix(c0, c1, c2, c3, x, y)))
    ditto.SetMatrix(c0 * *ratio, c1 * *ratio, c2 * *ratio, c3 * *ratio, x, y);
}

std::optional<Duplicator::Extent> Duplicator::Measure(VekBaseUnknown* ditto) {
  const VekI2DGeoVisu_var visualisation = ditto;
  const auto* drawn = visualisation ? dynamic_cast<Vek2DRep*>(visualisation->GetRep()) : nullptr;
  if (!drawn) return std::nullopt;
  const Vek2DBoundingBox box = drawn->GetBoundingElement();
  double c0, c1, c2, c3, x, y;
  if (box.IsEmpty() || box.IsInfinite() || FAILED(VekI2DDitto_var(ditto)->GetMatrix(c0, c1, c2, c3, x, y)))
    return std::nullopt;
  float low[2], high[2];
  box.GetCorners(low, high);
  // With the origin at (10, 20) and a box from (12, 20) to (18, 24), the center is (5, 2), the
  // width 6 and the height 4.
  return Extent{{(low[0] + high[0]) / 2 - x, (low[1] + high[1]) / 2 - y}, high[0] - low[0], high[1] - low[1]};
}

// Frames 7 and 8 have a tip at one end, which doesn't count.
std::optional<VekMathPoint2D> Duplicator::FindMiddleOfFrame(VekBaseUnknown* text, double& degrees) const {
  constexpr int kTipAtEnd = 7, kTipAtStart = 8;
  constexpr double kMargin = 2;  // on paper
  const VekIDrwAnnotation_var annotation = text;
  const VekIDrwAnnotationComponent_var component = text;
  int frame = 0;
  VekMathPoint2D p[4];
  if (!annotation || !component || FAILED(component->GetFrame(frame)) ||
      FAILED(component->GetFramePoints(p)) || FAILED(annotation->GetAngle(degrees)))
    return std::nullopt;
  // The side without the tip loses the margin, the other one the tip. At source scale 1 and 10
  // between p[0] and p[2], the tip is (10 - 4) / 2 = 3: for frame 7 p[0] moves on by 2 and p[3]
  // back by 3, so the middle shifts by half a unit towards the start.
  if (frame == kTipAtEnd || frame == kTipAtStart) {
    if (!(sourceScale_ > 0)) return std::nullopt;
    const VekMathDirection2D along = p[1] - p[0];
    const double margin = kMargin / sourceScale_, tip = (p[0].DistanceTo(p[2]) - 2 * margin) / 2;
    p[3] = p[3] - along * (frame == kTipAtEnd ? tip : margin);
    p[0] = p[0] + along * (frame == kTipAtEnd ? margin : tip);
  }
  return p[0] + (p[3] - p[0]) / 2;
}

void Duplicator::MoveText(VekBaseUnknown* text, const Extent& extent, const LeaderEnds& ends) const {
  constexpr int kMiddle = 5;
  const VekIDrwTextProperties_var properties = text;
  int anchor = 0;
  double degrees = 0;
  if (!VekAssert(properties)) return;
  // This lets anchors 5, 15 and 25 through. With others the position stays, and just the leaders
  // are moved.
  if (SUCCEEDED(properties->GetAnchorPoint(anchor)) && anchor % 10 == kMiddle && anchor < 30) {
    const std::optional<VekMathPoint2D> middle = FindMiddleOfFrame(text, degrees);
    if (!VekAssert(middle)) return;
    // The text moves by the same offset that PlaceDitto later takes off again to find the origin
    // of the ditto.
    const VekMathPoint2D position = *middle + Turn(extent.center, degrees);
    VekIDrwAnnotation_var(text)->SetPosition(position.GetX(), position.GetY());
  }
  MoveLeaders(text, ends);
}

// The text itself is empty: its frame holds what the ditto draws.
void Duplicator::FitText(VekBaseUnknown* text, const Extent& extent) const {
  static const VekUnicodeString kFont = "ISO 3098";
  constexpr int kWrapsAtWidth = 1, kFitsFrame = 2;
  const VekIDrwTextProperties_var properties = text;
  const std::optional<double> ratio = ScaleRatio();
  if (!VekAssert(properties) || !ratio) return;
  VekIDrwText_var(text)->SetString("");
  properties->SetFontName(kFont);
  VekUnicodeString regular;
  VekDrwFontList().GetRegularVariant(kFont, regular);
  const VekFont* font = VekFont::sGetFont(regular);
  double size = 0;
  if (!VekAssert(font) || FAILED(properties->GetFontSize(size))) return;
  const double lines = (font->GetAscent() - font->GetDescent()) / font->GetUnitsPerEm();
  // The extent already contains the ratio, so it is divided out again here and for the width. With
  // an ascent of 800, a descent of -200 and 1000 units per em, a line is as high as the font size:
  // a height of 10 at ratio 2 gives size 5.
  if (lines > 0) properties->SetFontSize(extent.height / *ratio / lines);
  properties->SetWrapping(kWrapsAtWidth, extent.width / *ratio);
  properties->SetLayoutMode(kFitsFrame);
}

void Duplicator::PlaceDitto(VekI2DDitto& ditto, VekBaseUnknown* text, const Extent& extent,
                            double degrees) const {
  double turned = 0, c0, c1, c2, c3, x, y;
  const std::optional<VekMathPoint2D> middle = FindMiddleOfFrame(text, turned);
  if (!VekAssert(middle) || FAILED(ditto.GetMatrix(c0, c1, c2, c3, x, y))) return;
  // The middle of what it draws comes to lie in the middle of the frame.
  const VekMathPoint2D origin = *middle - Turn(extent.center, turned);
  // The factors turn by the source angle alone, but the offset by the angle the text has now,
  // since it was measured before Adopt. Turning both pairs alike keeps size and shape.
  const VekMathVector2D first = Turn({c0, c1}, degrees), second = Turn({c2, c3}, degrees);
  ditto.SetMatrix(first.GetX(), first.GetY(), second.GetX(), second.GetY(), origin.GetX(), origin.GetY());
}
