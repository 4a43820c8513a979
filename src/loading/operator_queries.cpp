/*
 * Judges whether a drawing view may take one more clipping, break, breakout or 3D box, and finds
 * the items that its operators drew. FindOperatorFit condenses the generation parameters into a
 * ViewFacts, then decides by kind from those facts alone. The lists by operator go from the view
 * to its generating feature and read the provenance infos there, which tie features to items;
 * IsOneOfOperators picks them by mask. ListWeldingItems goes by geometry instead. Nothing is kept
 * between calls.
 */
#include "loading/operator_queries.h"

#include <optional>
#include <unordered_set>

#include "interfaces/generated_view.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketches.h"
#include "view_spec/plane_motion.h"

// ---- May the view have another one? ----

namespace {

// A section sets either isSectionCut or isSection, and a detail either isClipped or isDetail, so
// both flags of a pair are false when the view has no such operator.
struct ViewFacts {
  explicit ViewFacts(const VekIView_var& view);

  enum Mode { kUnknown, kExact, kRaster, kApproximate };
  Mode mode = kUnknown;
  bool isFromModelView = false;  // made from a 3D annotation view or a 2D layout
  bool isUnfolded = false;
  bool isSectionCut = false, isSection = false;
  bool isDetail = false, isClipped = false;
  bool hasBreaks = false, hasBreakout = false, hasBox = false;
};

// Raster settings outweigh the generation mode unless a shaded background is on: an exact view
// with raster 1 gives kRaster, but with shaded true it gives kExact. A failing GetGenerationMode
// gives kUnknown, which FindOperatorFit turns into kNever.
ViewFacts::Mode FindMode(VekIGenerSpec& parameters) {
  int generation = VekDrwExactMode, raster = 0;
  bool light = false, shaded = false;
  if (FAILED(parameters.GetGenerationMode(&generation))) return ViewFacts::kUnknown;
  parameters.GetShadedBackgroundForExact(&shaded);
  if (SUCCEEDED(parameters.GetRasterMode(&raster, &light)) && raster && !shaded) return ViewFacts::kRaster;
  if (generation == VekDrwRasterMode) return ViewFacts::kRaster;
  return generation == VekDrwApproximateMode ? ViewFacts::kApproximate : ViewFacts::kExact;
}

bool HasBox(const VekIDftView_var& view, VekIGenerSpec& parameters) {
  VekIDftGen3DClipping_var clipping;
  bool hasBox = false;
  if (const auto generated = VekGetGenerated<VekIDftGenView>(view)) generated->HasBox3D(&hasBox);
  return hasBox || (SUCCEEDED(parameters.Get3DClipping(clipping.Receive())) && clipping);
}

ViewFacts::ViewFacts(const VekIView_var& view) {
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  mode = FindMode(*parameters);
  VekUnicodeString owner;
  if (VekIOwner_var named = view; named && SUCCEEDED(named->GetOwnerName(&owner)))
    isFromModelView = owner == "ViewFrom2DLView" || owner == "ViewFromTPSView";
  isUnfolded = VekFields(view).GetInteger("UnfoldedView") != 0;
  if (VekISection_var section = parameters->GetSection()) {
    isSectionCut = section->GetType() == VekSectionFacesOnly;
    isSection = !isSectionCut;
  }
  if (VekIDetail_var detail = parameters->GetDetail()) {
    isClipped = detail->IsClipping() == S_OK;
    isDetail = !isClipped;
  }
  hasBreaks = bool(parameters->GetBreakView());
  hasBreakout = bool(parameters->GetBreakout());
  hasBox = HasBox(view, *parameters);
}

OperatorFit Allow(bool isAllowed, bool hasOne, OperatorFit whenThere) {
  if (!isAllowed) return OperatorFit::kNever;
  return hasOne ? whenThere : OperatorFit::kFree;
}

}  // namespace

OperatorFit FindOperatorFit(const VekIView_var& view, VekDftGenOperatorList kind) {
  using enum OperatorFit;
  if (!view || view->GetViewKind() != 0 || !view->GetGenerSpec()) return kNever;
  const ViewFacts is(view);
  const bool isExact = is.mode == ViewFacts::kExact, isRaster = is.mode == ViewFacts::kRaster;
  if (is.mode == ViewFacts::kUnknown) return kNever;
  switch (kind) {
    case VekDftExactClippedDetailBit:
      // Clipping and break lines shut each other out: hasBreaks refuses a clipping here, and
      // isClipped refuses break lines below. An existing clipping gives way to the new one, while
      // an unclipped detail gives kNever.
      return Allow(isExact && !is.isFromModelView && !is.isDetail && !is.hasBreaks, is.isClipped,
                   kInPlaceOfOther);
    case VekDftQuickClippedDetailBit: {
      // Exact views pass this test whatever they hold. Others must have no 3D box, and raster ones
      // no section or breakout either; a section cut sets isSectionCut, not isSection, and so does
      // not count here.
      const bool isFree = isExact || (!is.hasBox && !(isRaster && (is.isSection || is.hasBreakout)));
      return Allow(isFree && !is.isFromModelView && !is.isDetail && !is.hasBreaks, is.isClipped,
                   kInPlaceOfOther);
    }
    case VekDftBreakLinesBit: {
      const bool isFree = isExact || (!is.hasBox && !(isRaster && is.isSection));
      return Allow(isFree && !is.isDetail && !is.isClipped, is.hasBreaks, kBesideOthers);
    }
    case VekDftBreakoutBit:
      if (is.isSectionCut || isRaster) return kNever;
      if (is.mode == ViewFacts::kApproximate) return is.isFromModelView ? kNever : kFree;
      // Exact mode alone comes this far, since raster, approximate and unknown have returned. A
      // view from a model view is refused only if it is an unclipped detail as well.
      return Allow(!(is.isFromModelView && is.isDetail), is.hasBreakout, kBesideOthers);
    case VekDft3DBoxBit:
      return Allow(isExact && !is.isFromModelView && !is.isSectionCut && !is.isUnfolded, is.hasBox,
                   kInPlaceOfOther);
    default:
      return kNever;
  }
}

HRESULT HasReferenceView(VekBaseUnknown* viewOrParameters) {
  if (!viewOrParameters) return E_INVALIDARG;
  VekIGenerSpec_var parameters = viewOrParameters;
  VekIView_var view = viewOrParameters;
  // Parameters given directly win over those of the view. The kind is checked only on the way
  // through a view, and E_FAIL stands both for no parameters and for no parent.
  if (!parameters && view && view->GetViewKind() == 0) parameters = view->GetGenerSpec();
  return parameters && FindParentView(*parameters) ? S_OK : E_FAIL;
}

// ---- What did an operator draw? ----

bool IsOneOfOperators(VekDftGenOperatorList mask, VekISpecObject_var feature) {
  // From a curve this climbs two fathers at a time, over its sketch to the feature that holds it,
  // and at most twice. A missing father leaves feature null, which ends the loop and gives false.
  for (int level = 0; level < 2 && feature && VekI2DCurve_var(feature); ++level) {
    VekISpecObject_var sketch = feature->GetFather();
    feature = sketch ? sketch->GetFather() : VekISpecObject_var();
  }
  if (!feature) return false;
  if (VekIDetail_var detail = feature) {
    const bool isQuick = detail->IsQuickDetail() != 0;
    const int plain = isQuick ? VekDftQuickUnclippedDetailBit : VekDftExactUnclippedDetailBit,
              clipped = isQuick ? VekDftQuickClippedDetailBit : VekDftExactClippedDetailBit;
    // The general bit or the specific one will do: a quick clipped detail answers to
    // VekDftClippedDetailBit and to VekDftQuickClippedDetailBit. A detail is settled here and
    // never reaches the tests below.
    return mask & (detail->IsClipping() == S_OK ? VekDftClippedDetailBit | clipped
                                                : VekDftUnclippedDetailBit | plain);
  }
  return (mask & VekDftSectionBit && VekISection_var(feature)) ||
         (mask & VekDftBreakLinesBit && VekIDrwBreakElem_var(feature)) ||
         (mask & VekDftBreakoutBit && VekIDftGenBreakOut_var(feature)) ||
         (mask & VekDft3DBoxBit && VekIDftGenBox3D_var(feature));
}

static GeneratedItems ItemsOf(const VekIDftGenProvenanceInfoInternal_var& provenance) {
  VekIDftGenPersistentApplicativeInfo_var info = provenance;
  VekListValVekBaseUnknown_var* related = nullptr;
  GeneratedItems items;
  if (!info || FAILED(info->GetRelatedObjects(&related)) || !related) return items;
  // The list is taken over and deleted on return. Related objects that are not draw items become
  // null handles in the loop and are left out.
  const std::unique_ptr<VekListValVekBaseUnknown_var> owned(related);
  for (const VekIDrawItem_var item : *related)
    if (item) items.Append(item);
  return items;
}

// Calls `act` for each item that such an operator drew.
template <class Act>
static void ForEachItemOf(VekIHlrView& view, VekDftGenOperatorList mask, Act act) {
  VekListValVekIDftGenProvenanceInfoInternal_var infos;
  view.GetAllProvenanceInfo(infos);
  // An item related to two matching infos reaches act twice, so ListItemsOfOperators can append it
  // twice, while the set in ListItemsWithoutOperators holds it once.
  for (const VekIDftGenProvenanceInfoInternal_var& info : infos) {
    VekISpecObject_var feature;
    if (FAILED(info->GetProvenanceObject(feature)) || !IsOneOfOperators(mask, feature)) continue;
    for (const VekIDrawItem_var& item : ItemsOf(info)) act(item);
  }
}

HRESULT ListItemsOfOperators(const VekIDftView_var& view, VekDftGenOperatorList mask, GeneratedItems& items) {
  if (!view) return E_INVALIDARG;
  VekIHlrView_var feature = FindViewFeature(view);
  if (!feature) return E_FAIL;
  ForEachItemOf(*feature, mask, [&](const VekIDrawItem_var& item) { items.Append(item); });
  return S_OK;
}

HRESULT ListItemsOfFeature(const VekIDftView_var& view, const VekISpecObject_var& feature,
                           GeneratedItems& items) {
  if (!view) return E_INVALIDARG;
  VekIHlrView_var generation = FindViewFeature(view);
  VekIDftGenProvenanceInfoInternal_var info;
  if (!generation || FAILED(generation->GetProvenanceBySpecObject(feature, info)) || !info) return E_FAIL;
  for (const VekIDrawItem_var& item : ItemsOf(info)) items.Append(item);
  return S_OK;
}

HRESULT ListItemsWithoutOperators(const VekIDftView_var& view, VekDftGenOperatorList mask,
                                  GeneratedItems& items, const VekISpecObject_var& feature) {
  if (!view) return E_INVALIDARG;
  VekIHlrView_var generation = FindViewFeature(view);
  if (!generation) return E_FAIL;
  GeneratedItems all;
  if (!feature)
    all = generation->GetDrawItemList();
  else if (const std::unique_ptr<GeneratedItems> found{generation->SearchListDrawItemFromFeature(feature)})
    all = *found;
  std::unordered_set<const void*> drawn;
  // Items are told apart by the pointer that GetImpl gives, not by their handles, so both loops
  // must ask for it in the same way.
  ForEachItemOf(*generation, mask, [&](const VekIDrawItem_var& item) { drawn.insert(item->GetImpl(0)); });
  // Unlike the other lists, this one is replaced, and not before the view feature was found, so an
  // early error leaves the caller's items as they were.
  items.RemoveAll();
  for (const VekIDrawItem_var& item : all)
    if (!drawn.count(item->GetImpl(0))) items.Append(item);
  // The result tells of the items before filtering: if operators drew 5 out of 5, items ends up
  // empty and the result is still S_OK.
  return all.Size() ? S_OK : E_FAIL;
}

HRESULT AddProvenance(const VekIDrawItem_var& item, const VekISpecObject_var& feature, VekIHlrView_var view) {
  if (!VekAssert(item) || !VekAssert(feature)) return E_UNEXPECTED;
  VekISpecObject_var drawn = item;
  if (!view && drawn) view = drawn->GetFather();
  if (!view && drawn) view = FindViewFeature(drawn->GetFather());
  if (!VekAssert(view)) return E_UNEXPECTED;
  VekIDftGenProvenanceInfoInternal_var provenance;
  if (HRESULT rc = view->GetProvenanceBySpecObject(feature, provenance); FAILED(rc)) return rc;
  VekIDftGenPersistentApplicativeInfoAccess_var access = item;
  VekIDftGenPersistentApplicativeInfo_var info = provenance;
  return VekAssert(access) && VekAssert(info) ? access->AddPersistentApplicativeInfo(info) : E_UNEXPECTED;
}

// ---- Lines that pass by ----

namespace {

struct Foot {
  VekMathPoint2D point;
  double distance = 0;
};

// Of the point on the curve, between its ends.
std::optional<Foot> FindFoot(const IDMCurve2D_var& curve, const VekMathPoint2D& from) {
  // The array serves twice: ProjectPoints reads the given point from it, then EvalPoints writes
  // the foot into it. The ends themselves are refused, and min and max cope with a reversed range:
  // from 10 to 0, a foot at 0 is dropped and one at 4 is kept.
  double point[] = {from.GetX(), from.GetY()}, start = 0, end = 0, at = 0, distance = 0;
  if (!curve || FAILED(curve->GetParamRange(&start, &end)) ||
      FAILED(curve->ProjectPoints(1, point, nullptr, &distance, &at, nullptr)) ||
      at <= std::min(start, end) || at >= std::max(start, end) || FAILED(curve->EvalPoints(1, &at, point)))
    return std::nullopt;
  return Foot{{point[0], point[1]}, distance};
}

}  // namespace

HRESULT ListWeldingItems(VekIDrawItem* item, const VekMathPoint2D* point, GeneratedItems& items) {
  constexpr double kNear = 0.1;
  if (!item || !point) return E_INVALIDARG;
  VekISpecObject_var feature = item;
  VekIHlrView_var view = feature ? feature->GetFather() : VekISpecObject_var();
  if (!view) return E_FAIL;
  VekMathPoint2D reference = *point;
  // Distances are then measured from the item itself, not from a point picked beside it. Where the
  // item has no foot between its ends, the point is used as given.
  if (const auto foot = FindFoot(item, reference)) reference = foot->point;

  std::vector<VekIDrawItem_var> near;
  double least = 0;
  const GeneratedItems all = view->GetDrawItemList();
  // The list counts from 1 and is read backwards. Only the front place of near is in order:
  // distances met as 0.06, 0.02, 0.09, 0.05 end up as 0.02, 0.06, 0.09, 0.05. On a tie the one met
  // first stays in front.
  for (int i = all.Size(); i > 0; --i) {
    if (!all[i] || all[i]->GetShowMode() != VekDrwReplaced) continue;
    const auto foot = FindFoot(all[i], reference);
    if (!foot || foot->distance > kNear) continue;
    const bool isNearest = near.empty() || foot->distance < least;
    near.insert(isNearest ? near.begin() : near.end(), all[i]);
    if (isNearest) least = foot->distance;
  }
  for (const VekIDrawItem_var& other : near) items.Append(other);
  return near.empty() ? E_FAIL : S_OK;
}
