// Whole screws in a cut: they take the place of what they are screwed into, or its thread would show through
// theirs.
#pragma once

#include <unordered_map>

#include "preprocessing/cutting_rule.h"
#include "preprocessing/placed_box.h"

class VekDrwScrewNutPartTools : public CuttingRule {
 public:
  explicit VekDrwScrewNutPartTools(int version) : CuttingRule(nullptr), screws_(version) {}
  // The simplified body of a screw. `toView` leads there from its coordinates.
  void Add(const VekBody_var& screw, const VekMathTransformation& toView) { screws_.Add(screw, toView); }
  // What stays whole itself is no nut that a screw could show through.
  std::vector<Cut> GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) override;

 private:
  class Screws : public CuttingShape {
   public:
    explicit Screws(int version) : version_(version) {}
    void Add(const VekBody_var& body, const VekMathTransformation& toView);
    Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const override;
    std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                      const VekMathTransformation& toView) const override;

   private:
    struct Screw {
      VekBody_var body;
      int kind;  // equal for equal screws
      VekMathTransformation toView;
      VekMathBox inView;
    };
    std::vector<int> FindNear(const VekMathBox& body, const VekMathTransformation& toView) const;

    int version_;
    std::vector<Screw> screws_;
    std::unordered_map<const VekBody*, int> kinds_;
  };
  Screws screws_;
};
