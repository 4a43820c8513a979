// Tells which 3D elements a view can show at all, so that the others are neither loaded nor computed.
#pragma once

#include <memory>
#include <vector>

#include "links/filter_criteria_list.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/renders.h"

class Vek2DBoundingBoxRender;
class VekDrwFilterPlane;

// Where an element lies, as the filter says it.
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

struct VekDrwFilteredElement {
  VekRep* element = nullptr;   // the caller's
  bool skipsSections = false;  // sections do not cut it
  bool skipsBreakouts = false;
  bool keptWhenHidden = false;
  bool noOcclusion1 = false;  // either keeps it out of the search for what hides what
  bool noOcclusion2 = false;
  VekDftGenFilterCriteriaList criteria;
  int status = VekDrwFilterStatus::kUndecided;
  bool fullyInside = false;  // in the kept region of every operator
};

// Lives for one retrieval or one computation of a view.
class VekDrwFilter {
 public:
  // Bits of the mask that ComputeStatus takes.
  enum Mask { kProfiles = 1, kSections = 2, kBoxSize = 4, kOcclusion = 8 };

  explicit VekDrwFilter(const VekIView_var& view);
  ~VekDrwFilter();
  VekDrwFilter(const VekDrwFilter&) = delete;

  // The new number of elements; 0, and nothing added, for null.
  int AddElement(VekRep* element, bool skipsSections, bool skipsBreakouts, bool keptWhenHidden,
                 bool noOcclusion1, bool noOcclusion2, const VekDftGenFilterCriteriaList* criteria = nullptr);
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

 private:
  friend class VekDrwFilterPass;
  void ReadSmallestSize();

  VekIView_var view_;
  VekIDftGenView_var genView_;
  VekIGenerSpec_var parameters_;
  bool usesPlaneSets_ = false;  // the newer classification
  bool boxIsTested_ = false, projectedBoxIsTested_ = false;
  double smallestSize_ = 0;
  VekHandle<Vek3DBoundingBoxRender> boxRender_;
  VekHandle<Vek2DBoundingBoxRender> projectedBoxRender_;
  std::vector<VekDrwFilteredElement> elements_;
  std::vector<std::unique_ptr<VekDrwFilterPlane>> planes_;
};
