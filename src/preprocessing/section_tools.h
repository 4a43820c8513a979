// What sections cut: a section view keeps what lies behind its profile, a section cut the faces in it alone.
#pragma once

#include "preprocessing/cutting_prism.h"
#include "preprocessing/cutting_rule.h"
#include "preprocessing/cutting_skin.h"

class VekDrwSectionPartTools : public CuttingRule {
 public:
  // The profile has a segment with a length. `model`: the box of all that the view shows; a section without
  // depth reaches as far.
  VekDrwSectionPartTools(SectionProfile section, const VekMathBox& model, int version);
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  // All of the profile, or one segment when it is unfolded.
  struct Piece {
    CuttingPrism behind;  // the profile
    CuttingPrism around;  // as wide, but on both sides of it: for bodies that stay whole
    const SectionSegment* unfolded = nullptr;
  };
  void AddPiece(int first, int last, const VekMathBox& model, int version);

  const SectionProfile section_;
  std::vector<Piece> pieces_;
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
