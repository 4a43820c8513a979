// Tells which 3D elements a view can show at all, so that the others are neither loaded nor computed.
#pragma once

#include <memory>
#include <vector>

#include "links/filter_criteria_list.h"
#include "loading/filter_planes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/renders.h"

class Vek2DBoundingBoxRender;
class Vek3DBagRep;
class Vek3DRep;

struct VekDrwFilteredElement {
  VekRep* element = nullptr;   // the caller's
  bool skipsSections = false;  // sections do not cut it
  bool skipsBreakouts = false;
  bool keptWhenHidden = false;
  bool noOcclusion1 = false;  // either keeps it out of the search for what hides what
  bool noOcclusion2 = false;
  VekDftGenFilterCriteriaList criteria = {};
  int status = VekDrwFilterStatus::kUndecided;
  bool fullyInside = false;  // in the kept region of every operator
};

// The corners of the boxes: enough to measure where bodies lie, not to see what they hide. Null without
// boxes.
VekRep* ShowCorners(const std::vector<VekMathBox>& boxes);

// Lives for one retrieval or one computation of a view.
class VekDrwFilter {
 public:
  // Bits of the mask that ComputeStatus takes.
  enum Mask { kProfiles = 1, kSections = 2, kBoxSize = 4, kOcclusion = 8 };

  // The request must outlive the filter.
  VekDrwFilter(const VekIView_var& view, const ViewRequest& request);
  ~VekDrwFilter();
  VekDrwFilter(const VekDrwFilter&) = delete;

  // The new number of elements; 0, and nothing added, for one without representation.
  int AddElement(const VekDrwFilteredElement& element);
  std::vector<VekDrwFilteredElement>& GetElements() { return elements_; }
  // Destroys the representations too when asked to.
  void RemoveElements(bool destroyElements = false);

  // S_FALSE when there was nothing to classify. May throw a view error.
  HRESULT ComputeStatus(int mask);

  // ---- Elements too small to be seen: kIn, or kOut. The size in space, or that in the view: a view has one
  // test.
  bool IsBoxFilterActive() const { return boxIsTested_; }
  int ComputeBoxSizeStatus(VekRep* element);
  bool IsProjectedBoxFilterActive() const { return projectedBoxIsTested_; }
  void InitProjectedBoxFilter(bool lineicElements, bool markerElements);
  int ComputeProjectedBoxStatus(VekRep* element);
  // In a bag of its own, which the caller destroys. Null when it would be too small to be seen.
  Vek3DBagRep* Place(Vek3DRep& rep, const VekMathTransformation& placement);

 private:
  void ReadSmallestSize();

  VekIView_var view_;
  const ViewRequest& request_;
  VekIDftGenView_var genView_;
  VekIGenerSpec_var parameters_;
  bool usesPlaneSets_ = false;  // the newer classification
  bool boxIsTested_ = false, projectedBoxIsTested_ = false;
  double smallestSize_ = 0;
  VekHandle<Vek3DBoundingBoxRender> boxRender_;
  VekHandle<Vek2DBoundingBoxRender> projectedBoxRender_;
  std::vector<VekDrwFilteredElement> elements_;
};
