// Classifies the elements of a view against its operators, in the way of older views or in that of newer
// ones. The two differ in their tests and in how they merge them: views keep the one that they were made
// with.
#pragma once

#include <memory>

#include "loading/box_renders.h"
#include "loading/element_filter.h"

class VekDrwFilterPass {
 public:
  using Elements = std::vector<VekDrwFilteredElement>;
  // The request must outlive the pass. The mask is that of VekDrwFilter. Elements smaller than the size on
  // the view are out; 0 lets all pass.
  VekDrwFilterPass(VekIView* view, VekIDftGenView* generative, const ViewRequest& request, int mask,
                   double smallestSize = 0);

  HRESULT ClassifyPlainly(Elements& elements);
  HRESULT ClassifyWithPlaneSets(Elements& elements);

 private:
  using Plane = VekDrwFilterPlane;
  struct Interval {
    double from, to;
  };
  struct Tests;
  struct Codes;

  bool Has(int bits) const { return mask_ & bits; }
  bool IsSectionCut() const { return section_ && section_->type != VekSectionAndBehind; }
  bool IsUnfolded() const { return section_ && section_->IsUnfolded(); }

  Plane& AddPlane(Plane::Kind kind, const VekMathPlane& plane, double tolerance);
  void AddSegments(double tolerance, const VekMathVector& sight);
  bool AddBreakouts(double tolerance, bool bothSides);
  bool AddBoxes(double tolerance, bool bothSides);
  bool BuildPlainPlanes();
  bool BuildPlaneSet(bool findsHidden);
  void CollectIntervals();
  VekHandle<Vek2DMultiPlaneBBRender> MakeRender();

  int StatusInIntervals(const Plane::Boxes& boxes) const;
  void ClassifyPlainly(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render, HRESULT& rc);
  void HidePlainly(Elements& elements);
  Tests FindTests(const VekDrwFilteredElement& element) const;
  static int Ask(const Plane& plane, const VekDrwFilteredElement& element, const Plane::Boxes& pieces,
                 const Tests& tests);
  bool TakesPartInHiding(const VekDrwFilteredElement& element, const Tests& tests) const;
  bool IsFullyInside(const Codes& codes, const Tests& tests) const;
  void Classify(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render, std::vector<int>& seen);
  void Hide(Elements& elements, const std::vector<std::vector<int>>& seen);
  double PixelsPerUnit() const;

  VekIView* view_;
  VekIDftGenView* generative_;
  const ViewRequest& request_;
  const int mask_;
  const double smallestSize_;

  // Null when the mask leaves them out, or the view has none.
  const DetailRequest* detail_;
  const BreaksRequest* breaks_;
  const SectionProfile* section_;
  std::vector<const SectionSegment*> cuts_;  // without the steps between them
  std::vector<BreakoutRequest> breakouts_;
  std::vector<VekIDftGenBox3D_var> boxes_;

  std::vector<std::unique_ptr<Plane>> planes_;
  std::vector<Interval> intervals_;
  bool breaksAlongU_ = true;
};
