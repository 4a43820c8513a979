// The regions that the operators of a view keep or remove, and where elements lie to them.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "interfaces/view_request.h"
#include "platform/visualisation/renders.h"

// Where an element lies.
struct VekDrwFilterStatus {
  enum {
    kUndecided = 0,
    kOut = 1,
    kOutsideProfile = 2,  // also in a removed band, or beyond the end of a section's segment
    kInFront = 3,         // of the cutting plane
    kHidden = 4,          // kept, but other elements hide it
    kIn = 5,
    kNotFiltered = 6,  // set by the caller before the classification
    kCut = 7,          // by a side
    kPartlyIn = 8,     // for some segments of a section only
    kAcross = 9,       // a cutting plane or depth limit, or kept without a test
  };
};

// The boxes of an element are given in the coordinates of the plane: u, v and the normal w. An element may
// have several, one for each of its pieces.
class VekDrwFilterPlane : public VekMathPlane {
 public:
  enum Kind {
    kViewPlane,    // everything but what lies outside the profile or in a band
    kSectionView,  // one segment: what lies behind the plane
    kSectionCut,   // one segment: what touches the plane
    kBreakout,     // a prism that is removed
    kBox,          // only what lies in it
  };
  using Boxes = std::vector<VekMathBox>;
  struct Range {
    double low = -VekMathInfinite, high = VekMathInfinite;
    bool IsFinite() const { return low > -VekMathInfinite && high < VekMathInfinite; }
  };
  // Tests that an element may do without.
  struct Criteria {
    bool profile = true, bands = true, plane = true, extent = true;
  };

  VekDrwFilterPlane(Kind kind, const VekMathPlane& plane, double tolerance)
      : VekMathPlane(plane), kind(kind), tolerance_(tolerance) {}
  ~VekDrwFilterPlane();
  VekDrwFilterPlane(const VekDrwFilterPlane&) = delete;

  const Kind kind;
  Range u, v, w;
  bool findsHidden = false;  // takes part in the search for what hides what
  int renderIndex = -1;

  // The transformation leads from the sketch to where the plane is.
  void SetProfile(const ViewRegion& profile, const VekMathTransformation& transformation,
                  const VekMathPlane& sketch);
  void SetBreakBands(const std::vector<ViewBreak>& breaks, const VekMathTransformation& transformation,
                     const VekMathPlane& sketch);
  void SetMinimumSize(double size) {
    if (size > tolerance_) minimumSize_ = size;
  }
  bool HasProfile() const { return circle_ || polygon_.GetNbPoints(); }

  // ---- Older views: one test for all kinds. The version is that of the view.
  int ComputePlainStatus(const Boxes& boxes, bool skipped, int version) const;
  int MergeStatus(int known, int found) const;

  // ---- Newer views: a test for each kind
  int ComputeViewPlaneStatus(const Boxes& boxes, const Criteria& criteria) const;
  int ComputeSectionStatus(const Boxes& boxes, bool skipped, const Criteria& criteria) const;
  int ComputeBreakoutStatus(const Boxes& boxes) const;
  int ComputeBoxStatus(const Boxes& boxes) const;
  // Of several pieces or segments, one after the other.
  static int CombineSectionStatus(int known, int found);

  // ---- What hides what, seen through the plane
  void AddOcclusionCandidate(VekRep* element, const Boxes& boxes);
  bool IsOcclusionCandidate(VekRep* element) const { return candidateSet_.count(element); }
  // E_FAIL, with the former answers kept, when nothing can be seen. May throw a view error.
  HRESULT ComputeHardOcclusion(double pixelsPerUnit, VekBaseUnknown* view);
  // kIn or kHidden; kUndecided for an element that is no candidate.
  int GetOcclusionStatus(VekRep* element) const;

 private:
  struct Circle {
    VekMathPoint2D center;
    double radius;
  };
  struct Band {
    VekMathLine2D across;
    double from, to;
  };
  int PlainStatusOf(const VekMathBox& box, bool skipped) const;
  int CircleStatus(const VekMathBox2D& box) const;
  int PolygonStatus(const VekMathBox2D& box, double tolerance) const;
  int ProfileStatus(const VekMathBox& box) const;
  int BandStatus(const VekMathBox& box) const;

  double tolerance_;
  std::optional<double> minimumSize_;
  std::optional<Circle> circle_;
  VekMathSetOfPointsND polygon_{2};
  std::vector<Band> bands_;
  VekMathBox occlusionBox_;
  Vek3DBagRep* candidates_ = nullptr;
  std::unordered_set<VekRep*> candidateSet_, visible_;
};
