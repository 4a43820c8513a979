// Dimensions of lengths stand in rows beside what a view shows; diameters, where a row would mislead, on
// their step of the shaft. Inside this service only.
#pragma once

#include <vector>

#include "platform/annotation/dimension_figure.h"
#include "platform/drafting/letter_room.h"
#include "platform/features/feature.h"

namespace vek {

// What it costs a line to run through a text: more than any way around.
inline constexpr double kThroughText = 1000;

struct LaidOutDimension {
  // `paper` is a millimetre on paper.
  LaidOutDimension(const VekISpecObject_var& dimension, double turnOfView, double paper);
  DimensionFigure GetFigure(double paper) const { return DimensionFigure(text, place, paper); }

  VekISpecObject_var feature;
  DimensionText text;
  DimensionPlace place;
};

// What the view shows without its dimensions.
struct ViewOutline {
  bool IsAlongBox(const VekMathVector2D& direction) const;
  // How far it reaches in this direction.
  double GetReach(const VekMathVector2D& direction) const;

  std::vector<VekMathPoint2D> corners;  // of its box, as it stands on the sheet
  std::vector<VekMathPoint2D> points;   // of its lines, when something is measured askew to the box
};

// Each direction has rows on two sides. Dimensions whose lines would cross stand on different sides, where
// that can be; all others where they are nearer to what they measure. The shortest one is the innermost.
// Texts stand above the middle of their line, or where other lines leave them room. All are added to what is
// drawn.
void LayOutInRows(std::vector<LaidOutDimension*> lengths, const ViewOutline& outline, double paper,
                  VekDrawnLines& drawn);

void AddToDrawn(const DimensionFigure& figure, VekDrawnLines& drawn);
// Whether nothing comes nearer to the text than `room`.
bool HasRoomForText(const DimensionFigure& figure, double room, const VekDrawnLines& drawn);

}  // namespace vek
