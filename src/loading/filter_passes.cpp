/*
 * Compares the boxes of elements with planes that stand for the view, its section segments,
 * breakouts and 3D boxes, and gives each element a status. A pass builds its planes, registers
 * them with one render, draws the elements into it one by one and merges what the planes say. The
 * plain way puts the view plane before the segments; a plane set holds either the view plane or
 * the segments. Occlusion comes last, because it needs the candidates that classification has left
 * on the planes. The planes stay in the pass, so it serves one classification.
 */
#include "loading/filter_passes.h"

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/tolerances.h"
#include "preprocessing/topological_services.h"
#include "startup/traces.h"

using Status = VekDrwFilterStatus;
using Boxes = VekDrwFilterPlane::Boxes;

static double SizeTolerance() {
  return VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance);
}

// ---- The operators of the view ----

template <class Operator>
static const Operator* FindIn(const std::optional<Operator>& known, bool isWanted) {
  // The result points into the request, which must therefore outlive the pass. Null stands for an
  // operator that is absent or not wanted by the mask, so later code need not look at the mask
  // again.
  return known && isWanted ? &*known : nullptr;
}

VekDrwFilterPass::VekDrwFilterPass(VekIView* view, VekIDftGenView* generative, const ViewRequest& request,
                                   int mask, double smallestSize)
    : view_(view),
      generative_(generative),
      request_(request),
      mask_(mask),
      smallestSize_(smallestSize),
      detail_(FindIn(request.detail, Has(VekDrwFilter::kProfiles))),
      breaks_(FindIn(request.breaks, Has(VekDrwFilter::kProfiles))),
      section_(FindIn(request.section, Has(VekDrwFilter::kSections))),
      breakouts_(request.breakouts) {
  // A detail without a region limits nothing and is treated like no detail at all.
  if (detail_ && detail_->region.IsEmpty()) detail_ = nullptr;
  if (section_)
    for (const SectionSegment& segment : section_->segments)
      if (segment.cuts) cuts_.push_back(&segment);
  for (const VekISpecObject_var& feature : request.operators3D)
    if (VekIDftGenBox3D_var box = feature) boxes_.push_back(box);
}

// ---- Planes ----

VekDrwFilterPlane& VekDrwFilterPass::AddPlane(Plane::Kind kind, const VekMathPlane& plane, double tolerance) {
  // Planes live on the heap, so the reference stays valid while more of them are added.
  return *planes_.emplace_back(std::make_unique<Plane>(kind, plane, tolerance));
}

void VekDrwFilterPass::AddSegments(double tolerance, const VekMathVector& sight) {
  for (const SectionSegment* cut : cuts_) {
    // The up direction comes from the first segment for all of them, which gives bent sections one
    // common orientation. The range along u is the length of the segment: from (0, 0) to (3, 4) it
    // is 0 to 5.
    const VekMathVector up = (cuts_[0]->end - cuts_[0]->start) ^ sight;
    AddPlane(IsSectionCut() ? Plane::kSectionCut : Plane::kSectionView,
             {cut->start, cut->end - cut->start, up}, tolerance)
        .u = {0, cut->start.DistanceTo(cut->end)};
  }
}

// The side of the plane on which the point lies, up to its distance; older views look at the front side only.
static VekDrwFilterPlane::Range DepthTo(const VekMathPlane& plane, const VekMathPoint& point, double depth,
                                        bool bothSides) {
  // For a point 30 behind the plane the range is -30 to 0 when both sides count, and 0 to 30
  // otherwise.
  const bool isBehind = bothSides && (point - plane.GetOrigin()) * plane.GetNormal() < 0;
  return isBehind ? VekDrwFilterPlane::Range{-depth, 0} : VekDrwFilterPlane::Range{0, depth};
}

// Gives up at the first breakout that has no region or no planes. Planes added before it remain,
// but both callers then fail as a whole instead of classifying with an incomplete set.
bool VekDrwFilterPass::AddBreakouts(double tolerance, bool bothSides) {
  for (const BreakoutRequest& breakout : breakouts_) {
    VekMathPlane near, far;
    if (breakout.region.IsEmpty() ||
        FAILED(breakout.breakout->GetPlanesForView(VekIView_var(view_), &near, &far)))
      return false;
    Plane& plane = AddPlane(Plane::kBreakout, near, tolerance);
    plane.w = DepthTo(near, far.GetOrigin(), near.DistanceTo(far.GetOrigin()), bothSides);
    plane.SetProfile(breakout.region, VekMathTransformation(), breakout.region.plane);
  }
  return true;
}

bool VekDrwFilterPass::AddBoxes(double tolerance, bool bothSides) {
  for (const VekIDftGenBox3D_var& box : boxes_) {
    VekMathPoint corner, i, j, k;
    if (FAILED(box->GetCuboidPoints(&corner, &i, &j, &k, 0))) return false;
    // The first two edges span the plane and the third gives its depth. An edge k that points
    // against the normal of i and j needs the range on the negative side, which DepthTo chooses
    // only when both sides count.
    Plane& plane = AddPlane(Plane::kBox, {corner, i - corner, j - corner}, tolerance);
    plane.u = {0, corner.DistanceTo(i)};
    plane.v = {0, corner.DistanceTo(j)};
    plane.w = DepthTo(plane, k, corner.DistanceTo(k), bothSides);
  }
  return true;
}

VekHandle<Vek2DMultiPlaneBBRender> VekDrwFilterPass::MakeRender() {
  VekHandle<Vek2DMultiPlaneBBRender> render =
      new Vek2DMultiPlaneBBRender(VekSupport_var(new VekSupport(100, 100)), Vek4x4Matrix());
  // The index is the only way back from a plane to its recorded boxes, so all planes must have
  // been added before the render is made.
  for (const auto& plane : planes_) plane->renderIndex = render->AddPlane(*plane);
  render->ActivateElementRecording();
  return render;
}

double VekDrwFilterPass::PixelsPerUnit() const {
  // Ten pixels per unit on paper: a view at scale 0.5 gets 5 pixels per unit of the model.
  return 10 * VekGetScaleOnPaper(view_);
}

// ---- Older views ----

bool VekDrwFilterPass::BuildPlainPlanes() {
  const bool hides = Has(VekDrwFilter::kOcclusion);
  const ViewRegion profile = detail_ ? detail_->region : ViewRegion();
  // The view plane must be added first: the segments are found at i + 1 below, and ClassifyPlainly
  // expects the view plane at index 0.
  Plane& view = AddPlane(Plane::kViewPlane, request_.plane, SizeTolerance());
  view.SetProfile(profile, VekMathTransformation(), request_.plane);
  // With a section, what hides what is decided on the segments of a section view instead, since
  // the view plane knows nothing of the material that was cut away.
  view.findsHidden = hides && !section_;
  view.SetMinimumSize(smallestSize_);

  // A detail that was computed from a section cut looks in a direction of its own.
  const bool detailLeads = detail_ && !detail_->isQuick && section_ && section_->type == VekSectionFacesOnly;
  if (section_) AddSegments(0, detailLeads ? VekMathVector(profile.plane.GetNormal()) : section_->sight);
  for (std::size_t i = 0; i < cuts_.size(); ++i) {
    Plane& segment = *planes_[i + 1];
    segment.SetProfile(profile, cuts_[i]->unfolding.Inverse(),
                       detailLeads ? VekMathPlane(segment) : request_.plane);
    segment.SetMinimumSize(smallestSize_);
    segment.findsHidden = hides && segment.kind == Plane::kSectionView;
  }
  // Breakouts matter for occlusion as well, because they open the view to what lies behind. The 3D
  // boxes are added whatever the mask says.
  const bool looksAtBreakouts = Has(VekDrwFilter::kSections | VekDrwFilter::kOcclusion);
  return (!looksAtBreakouts || AddBreakouts(0, false)) && AddBoxes(0, false);
}

void VekDrwFilterPass::CollectIntervals() {
  // Without intervals the breaks have no say in the plain classification. This is so for unfolded
  // sections of several segments.
  if (!breaks_ || (cuts_.size() > 1 && IsUnfolded())) return;
  const auto [runsAlongU, positions] = GetBrokenInfo(*breaks_);
  breaksAlongU_ = runsAlongU;
  // Positions are taken in pairs: 10, 20, 50, 60 remove 10 to 20 and 50 to 60. A last one without
  // partner is ignored.
  for (std::size_t i = 0; i + 1 < positions.size(); i += 2)
    intervals_.push_back({positions[i], positions[i + 1]});
}

int VekDrwFilterPass::StatusInIntervals(const Boxes& boxes) const {
  auto isOut = [&](const VekMathBox& box) {
    const double low = breaksAlongU_ ? box.GetXMin() : box.GetYMin(),
                 high = breaksAlongU_ ? box.GetXMax() : box.GetYMax();
    return std::any_of(intervals_.begin(), intervals_.end(),
                       [&](const Interval& removed) { return low > removed.from && high < removed.to; }) ||
           std::max(box.GetXMax() - box.GetXMin(), box.GetYMax() - box.GetYMin()) < smallestSize_;
  };
  // Each box must be gone by itself, be it inside one removed interval or too small. With 10 to 20
  // removed, a box from 12 to 18 is out, but a second one from 12 to 25 keeps the element in.
  // Having no boxes counts as out.
  return std::all_of(boxes.begin(), boxes.end(), isOut) ? Status::kOut : Status::kIn;
}

void VekDrwFilterPass::ClassifyPlainly(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render,
                                       HRESULT& rc) {
  const bool hasOtherPlanes = planes_.size() > 1, hasRemovals = !breakouts_.empty() || !boxes_.empty();
  int status = Status::kUndecided;
  bool isInOne = false, isOutOfOne = false;
  Boxes inView;
  for (const auto& plane : planes_) {
    Boxes boxes;
    rc = render.GetElementBoxes(plane->renderIndex, boxes);
    if (FAILED(rc)) break;
    int found = Status::kUndecided;
    // The view plane can settle an element alone, which saves asking the others. A detail is
    // tested here only without cuts; otherwise the segments carry its profile.
    if (plane == planes_[0]) {
      inView = boxes;
      if (detail_ && cuts_.empty())
        found = plane->ComputePlainStatus(boxes, false, request_.version);
      else if (!intervals_.empty())
        found = StatusInIntervals(boxes);
      else if (smallestSize_ > 0)
        found = plane->ComputePlainStatus(boxes, false, request_.version);
      if (found == Status::kOut) {
        element.status = Status::kOut;
        return;
      }
      // Not being removed by a break does not yet mean being in: the other planes still have to
      // say so.
      if (!intervals_.empty() && hasOtherPlanes) found = Status::kUndecided;
    } else {
      const bool skipped = plane->kind == Plane::kSectionView
                               ? element.skipsSections
                               : plane->kind == Plane::kBreakout && element.skipsBreakouts;
      found = plane->ComputePlainStatus(boxes, skipped, request_.version);
    }
    if (plane->kind == Plane::kSectionView) {
      if (plane->findsHidden && (found == Status::kUndecided || found == Status::kIn ||
                                 found == Status::kCut || found == Status::kPartlyIn))
        plane->AddOcclusionCandidate(element.element, boxes);
      // In an unfolded section the segments lie side by side. An element that is in for the first
      // and out for the second becomes kPartlyIn, which later lets occlusion decide about it.
      if (IsUnfolded() && (found == Status::kIn || found == Status::kOut)) {
        (found == Status::kIn ? isInOne : isOutOfOne) = true;
        if (isInOne && isOutOfOne) found = Status::kPartlyIn;
      }
    }
    status = plane->MergeStatus(status, found);
  }
  // A cut element may hide others only when no breakout or 3D box exists, because these may have
  // removed the very part that would do the hiding. HidePlainly repeats this condition.
  if (planes_[0]->findsHidden &&
      (status == Status::kIn || status == Status::kUndecided || (status == Status::kCut && !hasRemovals)))
    planes_[0]->AddOcclusionCandidate(element.element, inView);
  // Must be set before kUndecided is turned into kIn: an element that no operator has confirmed
  // stays in the view but is not known to be fully inside.
  element.fullyInside = status == Status::kIn;
  element.status = status == Status::kUndecided ? int(Status::kIn) : status;
}

HRESULT VekDrwFilterPass::ClassifyPlainly(Elements& elements) {
  // A single element is left with the status it came with.
  if (elements.size() < 2) return S_FALSE;
  if (!BuildPlainPlanes()) return E_FAIL;
  CollectIntervals();
  VekHandle<Vek2DMultiPlaneBBRender> render = MakeRender();
  HRESULT rc = S_OK;
  for (VekDrwFilteredElement& element : elements) {
    if (element.status == Status::kNotFiltered) continue;
    // The plain way cannot switch off single operators for one element. Such an element gets
    // kAcross without being drawn; it becomes no occlusion candidate, and HidePlainly leaves it
    // alone.
    if (element.criteria.IsThereAFilterCriterionDeactivated()) {
      element.status = Status::kAcross;
      continue;
    }
    element.element->Draw(*render, 1);
    ClassifyPlainly(element, *render, rc);
    if (Trace::GEN_DRW_PERF.IsActive())
      Trace::GEN_DRW_PERF.TraPutLN("Rep index " + std::to_string(&element - elements.data()) + " | " +
                                   (element.status == Status::kOut ? "Out" : ""));
    // Otherwise the boxes of this element would be taken for those of the next.
    render->ResetElementRecords();
  }
  if (!Has(VekDrwFilter::kOcclusion)) return FAILED(rc) ? rc : S_OK;
  HidePlainly(elements);
  return S_OK;
}

void VekDrwFilterPass::HidePlainly(Elements& elements) {
  auto first =
      std::find_if(planes_.begin(), planes_.end(), [](const auto& plane) { return plane->findsHidden; });
  if (first == planes_.end()) return;
  // Cut elements did not become candidates in this case. If they were reopened below, no plane
  // could see them and they would end as hidden or out.
  const bool keepsCut = first == planes_.begin() && (!breakouts_.empty() || !boxes_.empty());
  std::vector<int> before;
  // Elements that could be hidden are set back to kUndecided and must be seen by some plane to
  // return. The former status is kept for planes whose occlusion cannot be computed.
  for (VekDrwFilteredElement& element : elements) {
    before.push_back(element.status);
    if (element.status == Status::kIn || (element.status == Status::kCut && !keepsCut))
      element.status = Status::kUndecided;
  }
  for (const auto& plane : planes_) {
    if (!plane->findsHidden) continue;
    // A smallest size makes the picture coarser: at scale 1 and size 2 it has 10 / 2 = 5 pixels
    // per unit.
    const bool known = SUCCEEDED(plane->ComputeHardOcclusion(
        PixelsPerUnit() / (smallestSize_ > 0 ? smallestSize_ : 1), VekBaseUnknown_var(view_)));
    for (std::size_t i = 0; i < elements.size(); ++i) {
      VekDrwFilteredElement& element = elements[i];
      int& status = element.status;
      // Once a plane has seen the element its status is kIn or kAcross, so later planes cannot
      // hide it again.
      if (status != Status::kUndecided && status != Status::kPartlyIn) continue;
      if (!known) {
        // Nobody knows what is hidden: the element stays what it was.
        if (plane->IsOcclusionCandidate(element.element)) status = before[i];
      } else if (plane->GetOcclusionStatus(element.element) == Status::kIn) {
        // An element that was partly in remains incomplete even when it is seen, hence kAcross.
        status = status == Status::kPartlyIn ? Status::kAcross : Status::kIn;
      } else if (status == Status::kPartlyIn && plane == planes_.back() && !request_.hiddenLines &&
                 !element.keptWhenHidden) {
        // Only at the last plane is it certain that no other will see the element. Opened here, it
        // falls to kOut in the loop below.
        status = Status::kUndecided;
      }
    }
  }
  // What is still open now was seen by no plane.
  for (VekDrwFilteredElement& element : elements)
    if (element.status == Status::kUndecided)
      element.status = element.keptWhenHidden || request_.hiddenLines ? Status::kHidden : Status::kOut;
}

// ---- Newer views ----

bool VekDrwFilterPass::BuildPlaneSet(bool findsHidden) {
  const double tolerance = SizeTolerance();
  if (cuts_.empty())
    AddPlane(Plane::kViewPlane, request_.plane, tolerance);
  else
    AddSegments(tolerance, section_->sight);
  // Runs before breakouts and boxes are added, as it would give them the profile and the search
  // for hidden elements too. Here planes and cuts share their index, because no view plane stands
  // in front of the segments.
  for (std::size_t i = 0; i < planes_.size(); ++i) {
    const VekMathTransformation transformation =
        cuts_.empty() ? VekMathTransformation() : cuts_[i]->unfolding.Inverse();
    if (detail_) planes_[i]->SetProfile(detail_->region, transformation, request_.plane);
    if (breaks_) planes_[i]->SetBreakBands(breaks_->breaks, transformation, request_.plane);
    planes_[i]->findsHidden = findsHidden;
  }
  // Emptying the lists also tells the later tests, which ask whether they are empty, that these
  // operators play no part.
  if (!Has(VekDrwFilter::kSections)) {
    breakouts_.clear();
    boxes_.clear();
  }
  if (AddBreakouts(tolerance, true) && AddBoxes(tolerance, true)) return true;
  VekSysLogAbend("VekDrwFilter ERROR : Failed to create all the filter planes during filtering.");
  return false;
}

// Which operators the element heeds.
struct VekDrwFilterPass::Tests : Plane::Criteria {
  bool breakouts = true, boxes = true;
  bool HasSections() const { return plane && extent; }
};

VekDrwFilterPass::Tests VekDrwFilterPass::FindTests(const VekDrwFilteredElement& element) const {
  auto isActive = [&](VekDftGenFilterCriterion criterion) {
    return element.criteria.GetFilterCriterionActivation(criterion);
  };
  const bool isClipping = detail_ && detail_->isClipping, isSectionCut = IsSectionCut();
  Tests tests;
  // A detail that clips obeys another criterion than one that does not; the section criteria are
  // chosen in the same way by the type of the section.
  tests.profile = isActive(isClipping ? VekDftFilterClipping : VekDftFilterDetail);
  tests.bands = isActive(VekDftFilterBrokenView);
  tests.plane = isActive(isSectionCut ? VekDftFilterSectionCut1 : VekDftFilterSectionView1);
  tests.extent = isActive(isSectionCut ? VekDftFilterSectionCut2 : VekDftFilterSectionView2);
  tests.breakouts = isActive(VekDftFilterBreakout);
  tests.boxes = isActive(VekDftFilter3DBox);
  return tests;
}

// What each kind of operator says.
struct VekDrwFilterPass::Codes {
  int view = 0, section = 0, breakout = 0, box = 0;
  void Add(const Plane& plane, int found, bool isUnfolded) {
    switch (plane.kind) {
      case Plane::kViewPlane:
        view = found;
        break;
      case Plane::kSectionView:
      case Plane::kSectionCut:
        // Without unfolding, the segment with the largest code speaks for the whole section.
        section = isUnfolded ? Plane::CombineSectionStatus(section, found) : std::max(section, found);
        break;
      case Plane::kBreakout:
        Remove(breakout, found);
        break;
      case Plane::kBox:
        Remove(box, found);
    }
  }
  // Out for one, out for all.
  static void Remove(int& code, int found) {
    code = code == Status::kOut || found == Status::kOut ? int(Status::kOut) : std::max(code, found);
  }
  // For breakouts and boxes.
  bool IsWhole() const { return (!breakout || breakout == Status::kIn) && (!box || box == Status::kIn); }
  // The four kinds are independent, so one that says out or hidden settles it. Otherwise the
  // largest code wins; 0 means that no plane of that kind has spoken.
  int Merge() const {
    for (int code : {view, section, breakout, box})
      if (code >= Status::kOut && code <= Status::kHidden) return Status::kOut;
    return std::max({view, section, breakout, box});
  }
};

int VekDrwFilterPass::Ask(const Plane& plane, const VekDrwFilteredElement& element, const Boxes& pieces,
                          const Tests& tests) {
  switch (plane.kind) {
    case Plane::kViewPlane:
      return plane.ComputeViewPlaneStatus(pieces, tests);
    case Plane::kSectionView:
    case Plane::kSectionCut:
      return plane.ComputeSectionStatus(pieces, element.skipsSections, tests);
    case Plane::kBreakout:
      // An operator that the element does not heed answers kIn, as if it had removed nothing, so
      // that it cannot spoil IsWhole.
      return tests.breakouts && !element.skipsBreakouts ? plane.ComputeBreakoutStatus(pieces)
                                                        : int(Status::kIn);
    case Plane::kBox:
      return tests.boxes ? plane.ComputeBoxStatus(pieces) : int(Status::kIn);
  }
  return Status::kUndecided;
}

// An element that does without an operator of the view neither hides others nor is hidden.
bool VekDrwFilterPass::TakesPartInHiding(const VekDrwFilteredElement& element, const Tests& tests) const {
  return !element.noOcclusion1 && !element.noOcclusion2 &&
         element.criteria.GetFilterCriterionActivation(VekDftFilterOcclusionCandidate) &&
         (boxes_.empty() || tests.boxes) && (breakouts_.empty() || tests.breakouts) &&
         (cuts_.empty() || tests.HasSections());
}

bool VekDrwFilterPass::IsFullyInside(const Codes& codes, const Tests& tests) const {
  const bool isSectionView = !cuts_.empty() && !IsSectionCut();
  // A view without section view, breakout or detail gives false even for an element that is in:
  // there is no kept region to be inside of.
  return (isSectionView || !breakouts_.empty() || detail_) &&
         (breakouts_.empty() || (tests.breakouts && codes.breakout == Status::kIn)) &&
         (!detail_ || tests.profile) && (!isSectionView || tests.HasSections()) &&
         (cuts_.empty() ? codes.view : codes.section) == Status::kIn;
}

void VekDrwFilterPass::Classify(VekDrwFilteredElement& element, Vek2DMultiPlaneBBRender& render,
                                std::vector<int>& seen) {
  const Tests tests = FindTests(element);
  const bool isCandidate = TakesPartInHiding(element, tests);
  Codes codes;
  // Breakouts and boxes stand last: only what they leave whole can hide others.
  for (std::size_t i = planes_.size(); i-- > 0;) {
    Plane& plane = *planes_[i];
    Boxes pieces;
    const bool isKnown = SUCCEEDED(render.GetElementBoxes(plane.renderIndex, pieces));
    const int found = isKnown ? Ask(plane, element, pieces, tests) : int(Status::kUndecided);
    codes.Add(plane, found, IsUnfolded());
    // The entry then stays 0, which Hide reads as seen. An element that takes no part in hiding is
    // thus not hidden by any plane.
    if (!plane.findsHidden || !isCandidate || !codes.IsWhole()) continue;
    if (found == Status::kIn || found == Status::kCut) {
      seen[i] = found;
      plane.AddOcclusionCandidate(element.element, pieces);
    } else if (found < Status::kIn) {
      // Out of this plane's region: the element cannot be seen here, but another segment may still
      // show it.
      seen[i] = Status::kOut;
    }
  }
  element.fullyInside = IsFullyInside(codes, tests);
  element.status = codes.Merge();
}

HRESULT VekDrwFilterPass::ClassifyWithPlaneSets(Elements& elements) {
  // A single element has nothing to hide it, yet it is still tested against the planes, unlike in
  // the plain way.
  const bool findsHidden = Has(VekDrwFilter::kOcclusion) && !IsSectionCut() && elements.size() >= 2;
  if (elements.empty()) return S_FALSE;
  if (!BuildPlaneSet(findsHidden)) return E_FAIL;
  VekHandle<Vek2DMultiPlaneBBRender> render = MakeRender();
  VekIOwner_var owner = view_;
  VekUnicodeString ownerName;
  // In these views, points and wires that are not shown must not enlarge the boxes by which an
  // element is judged.
  if (owner && SUCCEEDED(owner->GetOwnerName(&ownerName)) && ownerName == "ViewFrom2DLView") {
    if (!request_.showsPoints) render->DisableMarkerElements();
    if (request_.wires == VekDrwNoWires) render->DisableLineicElements();
  }
  // One row per element and one column per plane, all 0. Elements that are not filtered keep their
  // row of zeros.
  std::vector<std::vector<int>> seen(elements.size(), std::vector<int>(planes_.size()));
  for (std::size_t i = 0; i < elements.size(); ++i) {
    if (elements[i].status == Status::kNotFiltered) continue;
    elements[i].element->Draw(*render, 1);
    Classify(elements[i], *render, seen[i]);
    render->ResetElementRecords();
  }
  if (findsHidden) Hide(elements, seen);
  return S_OK;
}

// An element is hidden when no plane sees it. One that is out of a plane's region is not seen there.
void VekDrwFilterPass::Hide(Elements& elements, const std::vector<std::vector<int>>& seen) {
  // Starts with hidden, and one plane that sees the element is enough to clear it. Out of the
  // first segment and covered in the second stays hidden; out of the first and visible in the
  // second does not.
  std::vector<bool> hidden(elements.size(), true);
  for (std::size_t p = 0; p < planes_.size(); ++p) {
    if (!planes_[p]->findsHidden) continue;
    const bool known =
        SUCCEEDED(planes_[p]->ComputeHardOcclusion(PixelsPerUnit(), VekBaseUnknown_var(view_)));
    for (std::size_t i = 0; i < elements.size(); ++i) {
      const int before = seen[i][p];
      const bool isCandidate = before == Status::kIn || before == Status::kCut;
      // When the occlusion of a plane cannot be computed, its candidates count as seen, so a
      // failure leaves too much in the view rather than too little.
      const bool isHidden =
          isCandidate ? known && planes_[p]->GetOcclusionStatus(elements[i].element) == Status::kHidden
                      : before == Status::kOut;
      if (!isHidden) hidden[i] = false;
    }
  }
  for (std::size_t i = 0; i < elements.size(); ++i) {
    VekDrwFilteredElement& element = elements[i];
    // Occlusion does not touch elements that are already out, not filtered, or exempt from its
    // verdict by their criteria.
    if (hidden[i] && element.status != Status::kOut && element.status != Status::kNotFiltered &&
        element.criteria.GetFilterCriterionActivation(VekDftFilterOcclusionVerdict))
      element.status = element.keptWhenHidden || request_.hiddenLines ? Status::kHidden : Status::kOut;
  }
}
