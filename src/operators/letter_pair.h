// The letters of a section or an auxiliary view, each beside its arrow.
#pragma once

#include <array>

#include "platform/drafting/letter_room.h"

// As their view shows them. The arrow runs from the profile to its far end.
struct LetterAtArrow {
  VekDrawnLines::LineOfMark arrow;
  VekMathBox2D letter;
};

// How far each has to move. Letters that stand alike beside their arrows, or as in a mirror, go on doing so
// if there is room for both. Otherwise they stay: each has to find a place of its own. So does one that
// somebody moved alone. `paper` is a millimetre on paper.
std::array<VekMathVector2D, 2> MakeRoomForPair(const std::array<LetterAtArrow, 2>& pair, double paper,
                                               const VekDrawnLines& drawn);
