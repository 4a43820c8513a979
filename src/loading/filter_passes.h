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
  // The mask is that of VekDrwFilter. Elements smaller than the size on the view are out; 0 lets all pass.
  VekDrwFilterPass(VekIView* view, VekIDftGenView* generative, VekIGenerSpec* parameters, int mask,
                   double smallestSize = 0);

  HRESULT ClassifyPlainly(Elements& elements);
  HRESULT ClassifyWithPlaneSets(Elements& elements);

 private:
  using Plane = VekDrwFilterPlane;
  struct Interval {
    double from, to;
  };
  struct Codes;

  bool Has(int bits) const { return mask_ & bits; }
  void ReadOperators();
  bool IsSectionCut() const { return sectionType_ != 0; }
  int CountSegments() const;
  // Turns what a segment cut into the view; only of a profile that is unfolded.
  VekMathTransformation SegmentTransformation(int segment) const;

  Plane& AddPlane(Plane::Kind kind, const VekMathPlane& plane, double tolerance);
  void AddSegments(double tolerance, const VekMathVector& sight);
  bool AddBreakouts(double tolerance, bool bothSides);
  bool AddBoxes(double tolerance, bool bothSides);
  bool BuildPlainPlanes();
  bool BuildPlaneSet(bool findsHidden);
  void ReadIntervals();
  VekHandle<Vek2DMultiPlaneBBRender> MakeRender();

  int StatusInIntervals(const Plane::Boxes& boxes) const;
  void ClassifyPlainly(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render, HRESULT& rc);
  void HidePlainly(Elements& elements);
  void Classify(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render, std::vector<int>& seen);
  void Hide(Elements& elements, const std::vector<std::vector<int>>& seen);
  double PixelsPerUnit() const;

  VekIView* view_;
  VekIDftGenView* generative_;
  VekIGenerSpec* parameters_;
  const int mask_;
  const double smallestSize_;
  VekMathPlane viewPlane_;
  std::optional<int> version_;
  bool hiddenLines_ = false;

  VekISketch_var detailProfile_;
  VekIDetail_var detail_;
  VekIDrwBreakView_var breaks_;
  VekISection_var section_;
  std::vector<VekMathPoint> profile_;  // of the section
  VekMathVector sight_{1, 0, 0};
  int sectionType_ = 0;
  bool isContinuous_ = false;  // each point starts a segment; else they stand in pairs
  VekListValVekISpecObject_var breakouts_, boxes_;

  std::vector<std::unique_ptr<Plane>> planes_;
  std::vector<Interval> intervals_;
  bool breaksAlongU_ = true;
};
