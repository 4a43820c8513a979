/*
 * Finds the requests below the entries of a view, lets the filter drop items and loads
 * representations for what is left. Run begins empty each time and keeps the items it found, so
 * that Load can be called again with another need without a new scan.
 */
#include "loading/loading_pass.h"

#include "startup/switches.h"

std::vector<ScannedRequest> LoadingPass::Run(const LoadingNeed& need, bool joinsFilters) {
  items_.clear();
  modes_ = {};
  if (!entries_.root) return {};
  requests_.GetPlaces().Reset();
  RequestScan scan(entries_, view_, requests_, box_);
  if (StopsAtDetail(need)) scan.LimitTo({view_.request.detail->region, view_.request.plane});
  const bool isAnyFound = scan.Run(joinsFilters);
  items_ = std::move(scan.items);
  if (isAnyFound) Load(need);
  return std::move(scan.found);
}

void LoadingPass::Load(const LoadingNeed& need) {
  RepresentationLoader loader(view_, need, items_, modes_);
  if (loader.IsEmpty()) return;
  if (UsesFilter(need)) {
    loader.LoadMissingPictures();
    filter_.Filter(items_);
  }
  loader.Load();
}

bool LoadingPass::UsesFilter(const LoadingNeed& need) const {
  return !Switch::DRW_GD_NOFILTER && filter_.IsActive() && !need.filledFaces && !need.unfolded &&
         need.mode != VekIPrdWorkMode::VisualisationMode;
}

// Most of a large assembly need not be looked at for a detail.
bool LoadingPass::StopsAtDetail(const LoadingNeed& need) const {
  const ViewRequest& request = view_.request;
  const bool isDetail = request.detail && !request.detail->region.IsEmpty() && !request.section;
  const bool isRaster = view_.representationMode == VekDftVisualisation && !Switch::DRW_GD_NOFILTER;
  // A view in the visualisation representation is limited to the detail even when the need itself
  // rules the filter out, for instance with filled faces.
  return isDetail && (isRaster || UsesFilter(need)) && filter_.Uses(VekDrwFilter::kProfiles) &&
         !entries_.selections.Size();
}
