// Who reads which records of a STEP file. Inside this service only.
#pragma once

#include <optional>
#include <vector>

#include "platform/math/transformations.h"
#include "platform/products/step_records.h"

namespace vek::step {

// Solids can be read side by side, as they refer to nothing but their own geometry. All that tells where they
// stand, and how they look, is read by one.
class Division {
 public:
  struct Share {
    std::vector<int> solids;
    std::size_t size = 0;  // of their text
  };

  explicit Division(const Records& records);

  // One for each process; none when they wouldn't pay.
  std::vector<Share> FindShares();
  // The records of a share: its solids, each with its representation, which tells its units.
  std::vector<bool> Choose(const Share& share) const;
  // All that doesn't belong to solids. Of these it needs only what else refers to: a solid without its faces,
  // or a face that has a colour, without its edges.
  std::vector<bool> ChooseRest() const;

  // Around all corners of the file, as they stand there.
  const VekMathBox& GetExtent() const { return extent_; }

 private:
  enum Kind : char { kOther, kSolid, kShell, kFace, kEdge, kVertex, kAxes, kRepresentation, kStyle };
  static constexpr int kNone = -1, kSeveral = -2;

  static Kind FindKind(std::string_view type);
  bool IsShared(int record) const { return representationOf_[record] >= 0; }
  bool IsCell(int record) const { return kinds_[record] >= kShell && kinds_[record] <= kVertex; }
  bool Measure();
  bool MayMove() const;
  void FindRepresentations();
  std::size_t TakeOut(int solid);

  const Records& records_;
  std::vector<Kind> kinds_;
  std::vector<int> solidOf_;           // the last one, if any, that needs a record
  std::vector<int> representationOf_;  // of solids that can be read apart
  VekMathBox extent_;
};

}  // namespace vek::step
