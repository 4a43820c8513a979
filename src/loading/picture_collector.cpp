/*
 * Gathers the pictures of a request and of those below it into one bag, and measures the box
 * around them. Add for a request puts in its light results, each placed by the request's
 * transformation and its own relative one, then goes on to the children, which ScanBelow finds
 * where no earlier scan has listed them. The box and shownWhole_ carry over from one call to the
 * next, so a collector belongs to one bag.
 */
#include "loading/picture_collector.h"

#include "platform/drafting/generation_requests.h"
#include "platform/drafting/tolerances.h"
#include "platform/runtime/system.h"
#include "requests/light_bag.h"

bool PictureCollector::Add(const ScannedRequest& scanned) {
  constexpr int kLightResultsLeadOn = 5018008;
  VekListValVekIDftGenLightResult_var results;
  const bool hasPictures = SUCCEEDED(VekDftGenRequestServices::GetPublicLightResults(
      scanned.context, requests_.GetFactory(), scanned.request, results));
  if (hasPictures) {
    std::unique_ptr<VekMathTransformation> placement(scanned.context->GetTransformation());
    if (!placement)
      VekSysLogAbend(
          "VekDrwGenDataRetriever::RecurseAndRetrieveVisuAndBbox ERROR : The context does not contain a "
          "transformation");
    for (const VekIDftGenLightResult_var& result : results)
      if (result) Add(*result, placement ? *placement : VekMathTransformation());
    int version = 0;
    // Only a known version below the limit stops here: 5018007 returns with the request's own
    // pictures, while 5018008 or 0 goes on to the children.
    view_.context->GetCurrentViewVersion(version);
    if (version && version < kLightResultsLeadOn) return true;
  }
  // What a document holds is the same wherever it stands: it is looked through once.
  VekBaseUnknown_var object;
  scanned.request->GetGenRequest(object);
  if (hasPictures && shownWhole_.contains(object)) return true;
  bool isAnyBelow = false;
  const auto found = scanned.below ? std::vector<ScannedRequest>() : ScanBelow(scanned);
  // There is no short cut once one child has a picture: Add must run for each of them, as it is
  // what fills the bag.
  for (const ScannedRequest& child : scanned.below ? *scanned.below : found) isAnyBelow |= Add(child);
  if (hasPictures && !isAnyBelow) shownWhole_.insert(object);
  return hasPictures || isAnyBelow;
}

// What was loaded is found where the scan for it stopped.
std::vector<ScannedRequest> PictureCollector::ScanBelow(const ScannedRequest& scanned) {
  std::vector<ScannedRequest> below;
  for (const VekIDftGenRequestWithMatrixInternal_var child :
       requests_.ListBelow(scanned.request, scanned.context)) {
    if (!child) continue;
    const VekIDftGenUpdateBufferNode_var place = requests_.Add(child, scanned.request, scanned.place);
    if (!place) continue;
    // Each child gets its own copy of the context, so that transforming it moves neither the
    // parent nor the siblings.
    below.push_back({child, new VekDftGenContext(*scanned.context), place, {}});
    VekDftGenRequestServices::TransformContext(below.back().context, child);
  }
  return below;
}

void PictureCollector::Add(VekIDftGenLightResult& result, const VekMathTransformation& ofRequest) {
  VekRep* rep = nullptr;
  if (FAILED(result.GetRep(&rep)) || !rep) return;
  VekMathTransformation placement = ofRequest;
  VekMathTransformation* relative = nullptr;
  result.GetRelativeTransformation(&relative);
  if (std::unique_ptr<VekMathTransformation> owned(relative); relative) placement = placement * *relative;
  bool isToDestroy = false;
  result.GetRepToDestroy(isToDestroy);
  Vek3DBagRep* placed = PutIntoBag(*rep, isToDestroy, placement);
  bag_.AddChild(*placed);

  // The reference follows the running box. A picture whose box lies wholly inside cannot widen it,
  // so the measuring is spared.
  const VekMathBox around = placed->GetBox(), &all = GetBox();
  if (!around.IsEmpty() && all.Contains(around.GetLow()) && all.Contains(around.GetHigh())) return;
  const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLineTolerance, entries_.root);
  const std::optional<VekMathBox> box = box_.Measure(placed);
  // With a tolerance of 0.1, a box whose diagonal is 0.05 counts only if the view accepts points;
  // its picture is in the bag all the same.
  if (box && (box->GetDiagonal() >= smallest || view_.acceptsPoints)) box_.Add(*box);
}
