// What sections cut: a section view keeps what lies behind its profile, a section cut the faces in it alone.
#pragma once

#include "preprocessing/cutting_prism.h"
#include "preprocessing/cutting_rule.h"
#include "preprocessing/cutting_skin.h"

// Whether there is a segment to cut along; the rules below ask for one.
bool HasLength(const SectionProfile& section);

class VekDrwSectionPartTools : public CuttingRule {
 public:
  // `model`: the box of all that the view shows; a section without depth reaches as far.
  VekDrwSectionPartTools(SectionProfile section, const VekMathBox& model, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 protected:
  // All of the profile, or one segment when it is unfolded.
  struct Piece {
    CuttingPrism behind;  // the profile
    CuttingPrism around;  // as wide, but on both sides of it: for bodies that stay whole
    const SectionSegment* unfolded = nullptr;
  };
  // Of a body that belongs to the piece from now on.
  static Cut StartCut(const Piece& piece, const VekDocumentInstance& instance);
  void StepForward(const Piece& piece, const VekDocumentInstance& instance, Cut& cut) const;

  const SectionProfile section_;
  const int version_;
  std::vector<Piece> pieces_;

 private:
  void AddPiece(int first, int last, const VekMathBox& model, int version);
};

// Sections of older drawings. They know no depth, and the first body of a part decides for all of them how
// they are cut.
class VekSectionPartTools : public VekDrwSectionPartTools {
 public:
  VekSectionPartTools(SectionProfile section, const VekMathBox& model, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  enum Mode { kBehind, kAroundWhereCut, kAround };
  // None when the section leaves the whole part alone.
  std::optional<Mode> FindMode(const VekDrwSolStruct& first) const;
  bool Crosses(const Piece& piece, const VekDocumentInstance& part) const;
};

class VekDrwSectionCutOperator : public CuttingRule {
 public:
  // As above.
  VekDrwSectionCutOperator(SectionProfile section, const VekMathBox& model, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  struct Piece {
    CuttingSkin skin;
    const SectionSegment& segment;
  };

  const SectionProfile section_;
  std::vector<Piece> pieces_;
};
