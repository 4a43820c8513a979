/*
 * Moves the two letters of a mark together, so that they keep standing alike or mirrored beside
 * their arrows. Each letter is reduced to an offset from its arrow's start, candidate offsets are
 * tried on both arrows against the drawn lines, and the result is the difference from the present
 * offsets. Nothing is changed here: the caller gets zero moves where the pair is unlike, has room
 * already or finds none.
 */
#include "operators/letter_pair.h"

#include <algorithm>

using Pair = std::array<LetterAtArrow, 2>;
using Offsets = std::array<VekMathVector2D, 2>;  // of the letters, from where their arrows start

static VekMathVector2D GetOffset(const LetterAtArrow& one) {
  return one.letter.GetLow() + (one.letter.GetHigh() - one.letter.GetLow()) / 2 - one.arrow.from;
}

// On the other side of the arrow.
static VekMathVector2D Mirror(const VekMathVector2D& offset, const LetterAtArrow& one) {
  const VekMathVector2D along = (one.arrow.to - one.arrow.from).Normalized();
  // An offset of (3, 4) beside an arrow along (1, 0) becomes (3, -4).
  return along * (2 * (offset * along)) - offset;
}

// The letters of one mark must not read as one word, either.
static bool HaveRoom(const Pair& pair, const Offsets& offsets, double around, double farther, double paper,
                     const VekDrawnLines& drawn) {
  constexpr double kApart = 6;
  VekMathBox2D boxes[2];
  for (int i : {0, 1}) {
    const VekMathVector2D way = offsets[i] - GetOffset(pair[i]);
    const VekMathBox2D& letter = pair[i].letter;
    boxes[i] = {letter.GetLow() + way, letter.GetHigh() + way};
    VekMathBox2D withRoom = boxes[i];
    withRoom.Inflate(around * paper);
    if (!drawn.IsFree(withRoom) || !drawn.IsTakenFor(pair[i].arrow, boxes[i], farther * paper)) return false;
  }
  // One box grown by the whole gap is enough to keep 6 mm on paper between both.
  boxes[0].Inflate(kApart * paper);
  return !boxes[0].Intersects(boxes[1]);
}

static Offsets FindRoom(const Pair& pair, const Offsets& now, double paper, const VekDrawnLines& drawn) {
  constexpr double kFarthest = 12, kRoom = 1;
  constexpr int kLengths = 12;
  std::vector<VekMathVector2D> ways = VekDrawnLines::ListWaysOut(kFarthest * paper, kLengths);
  // Staying in place is tried first, so that mirroring one letter alone can be enough.
  ways.insert(ways.begin(), VekMathVector2D());
  for (const VekMathVector2D& way : ways) {
    const VekMathVector2D moved = now[0] + way, mirrored = Mirror(moved, pair[0]);
    for (const Offsets& both : {Offsets{moved, moved}, {moved, mirrored}, {mirrored, moved}})
      if (HaveRoom(pair, both, kRoom, kRoom, paper, drawn)) return both;
  }
  return now;
}

Offsets MakeRoomForPair(const Pair& pair, double paper, const VekDrawnLines& drawn) {
  constexpr double kAlike = 0.01, kLeastRoom = 0.9;
  const Offsets now = {GetOffset(pair[0]), GetOffset(pair[1])};
  const double unlike = std::min((now[0] - now[1]).Norm(), (Mirror(now[0], pair[0]) - now[1]).Norm());
  // Less room is asked here than FindRoom gives, 0.9 against 1, so a pair it has placed is not
  // moved again for a rounding error.
  if (unlike > kAlike * paper || HaveRoom(pair, now, kLeastRoom, 0, paper, drawn)) return {};
  const Offsets found = FindRoom(pair, now, paper, drawn);
  return {found[0] - now[0], found[1] - now[1]};
}
