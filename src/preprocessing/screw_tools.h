// Whole screws in a cut: they take the place of what they are screwed into, or its thread would show through
// theirs.
#pragma once

#include <unordered_map>

#include "preprocessing/cutting_rule.h"
#include "preprocessing/placed_box.h"

class VekDrwScrewNutPartTools : public CuttingRule {
 public:
  explicit VekDrwScrewNutPartTools(int version) : CuttingRule(nullptr), version_(version) {}
  // The simplified body of a screw. `toView` leads there from its coordinates.
  void Add(const VekBody_var& body, const VekMathTransformation& toView, const VekDocumentInstance& owner);
  // What stays whole itself is no nut that a screw could show through, nor is any body of the screw's part.
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  struct Screw {
    VekBody_var body;
    int kind;  // equal for equal screws
    VekMathTransformation toView;
    VekMathBox inView;
    const VekDocumentInstance* owner;
  };
  // All screws but those of one part.
  class Screws : public CuttingShape {
   public:
    Screws(const std::vector<Screw>& all, const VekDocumentInstance* except, int version)
        : all_(all), except_(except), version_(version) {}
    Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const override;
    std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                      const VekMathTransformation& toView) const override;

   private:
    std::vector<const Screw*> FindNear(const VekMathBox& body, const VekMathTransformation& toView) const;

    const std::vector<Screw>& all_;
    const VekDocumentInstance* except_;
    int version_;
  };

  int version_;
  std::vector<Screw> screws_;
  std::unordered_map<const VekBody*, int> kinds_;
  std::unordered_map<const VekDocumentInstance*, Screws> shapes_;  // for null: of parts without screws
};
