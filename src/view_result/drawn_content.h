// What a view has drawn, cut along the borders of regions: in the view itself, or for another one.
//
// All cuts are worked out first. Where one fails, it is thrown, and the view is as it was.
#pragma once

#include "computation/clipped_raster.h"
#include "computation/image_computer.h"
#include "computation/line_cutter.h"
#include "computation/visible_areas.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"

// What stays of a picture. Beside it, the paper is blank.
std::vector<VekDrwCapturedImage> CutPicture(const VekDrwCapturedImage& picture, const LineCutter& cutter);

// What a raster view shows; none for others.
std::vector<VekIDftHRVStabilizer_var> ListRasterResults(VekIHlrView& view);

class DrawnContent {
 public:
  DrawnContent(const VekIHlrView_var& view, LineCutter& cutter);

  bool IsEmpty() const { return cuts_.empty() && rasters_.empty() && areas_.empty() && pictures_.empty(); }
  bool LeavesNothing() const;

  // Where borders cut visible lines. To be asked before they are cut.
  struct CutEnd {
    VekIDrawItem_var item;
    VekMathPoint2D point;
  };
  std::vector<CutEnd> ListCutEnds() const;

  // Takes away what does not stay. Lines that no border cuts are the same objects as before, and the first
  // piece of a cut line is the line itself.
  void Trim() const;
  // Adds what stays to another view. It knows where all of it comes from.
  void CopyTo(const VekIHlrView_var& target) const;

 private:
  using Points = LineCutter::Points;
  // One line or point.
  struct Cut {
    VekIDrawItem_var item;
    bool isOccluded = false;
    bool isWhole = false;
    std::vector<VekCrvLimits> stretches = {};  // of its curve
    std::vector<Points> polylines = {};        // of one without
  };
  struct Area {
    VekIDrawShape_var shape;
    bool isWhole = false;
    std::vector<std::vector<Points>> pieces = {};
  };
  struct Picture {
    VekISpecObject_var feature;
    bool isWhole = false;
    std::vector<VekDrwCapturedImage> pieces = {};
  };
  void CutItems(LineCutter& cutter);
  static Cut CutItem(const VekIDrawItem_var& item, LineCutter& cutter);
  static Area CutShape(const VekIDrawShape_var& shape, const LineCutter& cutter, const ZigZagEnds& zigZags);
  // Areas end at them. Each piece of a cut one has kinks of its own, as large as the scale wants them.
  ZigZagEnds ListWholeZigZags() const;
  ZigZagEnds ListZigZags(const VekIHlrView_var& target) const;
  static Picture CutPicture(const VekISpecObject_var& feature, const LineCutter& cutter);

  VekIHlrView_var view_;
  std::vector<Cut> cuts_;
  std::vector<ClippedRaster> rasters_;  // in place of lines and points
  std::vector<Area> areas_;
  std::vector<Picture> pictures_;
};
