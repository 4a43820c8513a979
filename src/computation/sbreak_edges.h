// Round bodies that a detail or a break cuts off end in an S instead of a straight line, where the style of
// the view asks for it.
//
// Such an end is a dress-up element that lasts: an update that finds the same cut again gives it its new
// place.
#pragma once

#include <optional>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"

class VekDrwSBreakEdgeGenerator {
 public:
  enum Mode { kBrokenView, kDetail };
  explicit VekDrwSBreakEdgeGenerator(Mode mode) : mode_(mode) {}

  // S_OK when the style asks for S-breaks, S_FALSE when not: then nothing else has an effect.
  HRESULT Init(const VekIView_var& view, const VekIHlrView_var& feature);

  // What an operator cut: the point in which it cut an outline of the body, or without point the whole item,
  // drawn where it cut. `side` tells which part of the operator it was: of a break, 1 is the first line.
  // E_FAIL when the item shows no cylinder from the side; otherwise its radius is answered.
  HRESULT CollectCutCylinders(const VekIDrawItem_var& item, const VekISpecObject_var& viewOperator, int side,
                              double& radius, const VekMathPoint2D* point = nullptr);
  // Makes the ends, or moves those that are there. S_FALSE when some cut had another shape.
  HRESULT GenerateEdges(VekListValVekBaseUnknown_var& first, VekListValVekBaseUnknown_var& second);

 private:
  struct Cut {
    VekIDftLinkableObject_var object;
    VekFace_var face;
    VekBody_var body;
    double radius;
    VekMathVector2D axis;  // in the view
    VekISpecObject_var viewOperator;
    int side;
    VekListValVekIDrawItem_var items;
    std::vector<VekMathPoint2D> points;
    VekIDrwBreakS_var known;  // from an earlier update
  };
  struct Segment {
    VekMathPoint2D from, to;
    double angle;  // against the straight cut
  };
  void FindKnown(Cut& cut) const;
  std::optional<Segment> FindSegment(const Cut& cut) const;
  void Orient(const Cut& cut, Segment& segment) const;
  VekIDrwBreakS_var Create(const Cut& cut, const VekMathPoint2D& center, const VekMathVector2D& direction,
                           double angle) const;

  Mode mode_;
  bool isEnabled_ = false;
  VekIView_var view_;
  VekMathPlane plane_;
  std::vector<VekIDrwBreakS_var> earlier_;
  std::vector<Cut> cuts_;
  int color_[3] = {0, 0, 0}, lineType_ = 1, thickness_ = 1, ratio_ = 0;
  unsigned char filled_ = 1, hollow_ = 0;
};

// Around an update of the view: ends that it did not find again go.
class SBreakSpan {
 public:
  explicit SBreakSpan(const VekIView_var& view);
  ~SBreakSpan();
  SBreakSpan(const SBreakSpan&) = delete;

 private:
  std::vector<VekIDrwBreakS_var> ends_;
};
