/*
 * Decides which selective loading items a view can show, so that the rest can be left out. Filter
 * first hands the conditions of all items to one VekDrwFilter, lets it compute every status in a
 * single pass, then reads the results back into conditions and items and empties the filter.
 * Conditions whose box is too small are settled early by IsTooSmall, which keeps its verdict on
 * the buffer node for later questions. Boxes of what was filtered out can also be gathered in the
 * ContentBox.
 */
#include "loading/item_filter.h"

#include "loading/body_treatment.h"
#include "platform/drafting/tolerances.h"
#include "requests/light_bag.h"
#include "startup/update_monitor.h"

using Status = VekDrwFilterStatus;

ItemFilter::ItemFilter(const RetrievedView& view, ContentBox& box, int mask)
    : view_(view), box_(box), mask_(mask) {
  // Clearing the bit here also changes Add: without occlusion, corner boxes may stand in for full
  // pictures.
  if (view.discarded.Size()) mask_ &= ~VekDrwFilter::kOcclusion;  // what those bodies hid is seen now
}
ItemFilter::~ItemFilter() = default;

VekDrwFilter& ItemFilter::GetFilter() {
  // Built on first use and then kept, so element numbers given out by AddElement and read in
  // ReadStatus refer to the same filter.
  if (!filter_) filter_ = std::make_unique<VekDrwFilter>(view_.view, view_.request);
  return *filter_;
}

bool ItemFilter::IsTooSmall(VekIDftGenUpdateBufferNode& place) {
  if (!view_.view || !Uses(VekDrwFilter::kBoxSize)) return false;
  // A negative status means not yet decided. Otherwise 0 stands for too small and answers true,
  // while 1 answers false.
  if (const int known = place.GetFilterStatus(); known >= 0) return !known;
  int status = Status::kIn;
  if (GetFilter().IsBoxFilterActive()) {
    VekRep *corners = ShowCorners(place.GetBodyBoxes()), *rep = corners;
    if (rep || (SUCCEEDED(place.GetVisuRepForFiltering(&rep)) && rep))
      status = GetFilter().ComputeBoxSizeStatus(rep);
    // Only the corners made here are destroyed; a rep obtained from the node is left alone.
    if (corners) corners->Destroy();
  }
  // Any other status is not stored, so the next call tries again.
  if (status == Status::kIn || status == Status::kOut) place.SetFilterStatus(status == Status::kIn);
  return status == Status::kOut;
}

void ItemFilter::Filter(Items& items) {
  if (!view_.view) return;
  UpdateProbe probe("Filter");
  int added = 0, fullyInside = 0;
  for (VekDrwSelectiveLoadingItem& item : items)
    for (auto& condition : item.conditions) added += Add(*condition, item);
  if (added) {
    // Must follow the loop over all items: what one element hides can only be judged once the
    // others are in the filter.
    GetFilter().ComputeStatus(mask_);
    fullyInside =
        ReadStatus(items, VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view_.view));
    // Comes after ReadStatus, which still looks the elements up by their number.
    GetFilter().RemoveElements(true);
  } else {
    // Still needed with nothing added, since Add may have set conditions to kOut by itself and the
    // items must take that over.
    ReadStatus(items, 0);
  }
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  monitor->AddInteger("ReceiveSLRequests", static_cast<int>(items.size()), "Filter");
  monitor->AddInteger("ElementsToFilter", added, "Filter");
  monitor->AddInteger("BufferedNodes", fullyInside, "Filter");
}

// ---- What is looked at ----

static VekMathTransformation PlacementOf(const VekDrwSelectiveLoadingItem& item,
                                         VekIDftGenLoadDependency& dependency) {
  std::unique_ptr<VekMathTransformation> absolute(item.context->GetTransformation());
  VekMathTransformation* relative = nullptr;
  dependency.GetRelativeTransformation(&relative);
  // Takes ownership of the raw pointer, which stays usable for the product below. A missing
  // transformation on either side simply drops out of the product.
  std::unique_ptr<VekMathTransformation> owned(relative);
  const VekMathTransformation placement = absolute ? *absolute : VekMathTransformation();
  return relative ? placement * *relative : placement;
}

bool ItemFilter::Add(VekDrwSelectiveLoadingCondition& condition, const VekDrwSelectiveLoadingItem& item) {
  VekIDftGenLoadDependency* dependency = condition.GetLoadDependency();
  VekIDftGenUpdateBufferNode& place = *condition.GetBufferNode();
  bool active = false;
  if (Uses(VekDrwFilter::kBoxSize) &&
      SUCCEEDED(dependency->GetFilterCriterionActivation(VekDftFilterBoxSize, active)) && active &&
      IsTooSmall(place)) {
    // Settled without an element, hence the false: the condition is not counted as added.
    condition.filterStatus = Status::kOut;
    return false;
  }
  VekDftGenFilterCriteriaList criteria;
  criteria.BuildFromLoadDependency(dependency);
  if (!criteria.IsThereAFilterCriterionActivated()) return false;

  VekRep* rep = nullptr;
  bool destroy = false;
  dependency->GetRep(&rep, destroy);
  // A picture takes longer: it is only needed to see what hides what.
  const bool isMeasured = !Uses(VekDrwFilter::kOcclusion) && !GetFilter().IsProjectedBoxFilterActive();
  if (!rep && isMeasured) {
    rep = ShowCorners(place.GetBodyBoxes());
    // True only if corners were really made, so that the bag disposes of them. If there were none,
    // the node's own picture is tried next, with destroy still false.
    destroy = rep;
  }
  if (!rep && (FAILED(place.GetVisuRepForFiltering(&rep)) || !rep)) return false;

  const BodyModes modes = FindBodyModes(view_, place);
  // Element numbers start at 1, and ReadStatus subtracts 1 to index the list.
  condition.filterElement =
      GetFilter().AddElement({.element = PutIntoBag(*rep, destroy, PlacementOf(item, *dependency)),
                              .skipsSections = modes.uncutInSections != 0,
                              .skipsBreakouts = modes.skipsBreakouts,
                              .keptWhenHidden = modes.hiddenLines != VekDrwNoHiddenLines,
                              .noOcclusion1 = IsInBackground(place),
                              .criteria = criteria});
  return true;
}

// ---- What was found ----

// An item is out when all of its conditions are. Answers how many elements lie fully inside the view.
int ItemFilter::ReadStatus(Items& items, double tolerance) {
  int fullyInside = 0;
  for (VekDrwSelectiveLoadingItem& item : items) {
    bool undecided = false;
    for (auto& condition : item.conditions) {
      if (condition->filterElement > 0) {
        const VekDrwFilteredElement& element = GetFilter().GetElements()[condition->filterElement - 1];
        ReadStatus(*condition, element, tolerance);
        fullyInside += element.fullyInside;
      }
      undecided |= condition->filterStatus == Status::kUndecided;
      // Taking the maximum relies on kOut being the lowest status: with conditions kOut and kIn
      // the item becomes kIn. A single undecided condition overrides this afterwards, whatever the
      // others say.
      item.status = std::max(item.status, condition->filterStatus);
    }
    if (undecided) item.status = Status::kUndecided;
  }
  return fullyInside;
}

void ItemFilter::ReadStatus(VekDrwSelectiveLoadingCondition& condition, const VekDrwFilteredElement& element,
                            double tolerance) {
  condition.filterStatus = element.status;
  if (element.fullyInside) condition.GetBufferNode()->SetLoadMark(1);
  // Boxes are measured only for what was left out, and only if the content box collects them. A
  // box whose diagonal equals the tolerance still counts; a smaller one is dropped.
  if (element.status != Status::kOut || !box_.HoldsFiltered()) return;
  const std::optional<VekMathBox> box = box_.Measure(element.element);
  if (box && box->GetDiagonal() >= tolerance) box_.AddFiltered(*box);
}
