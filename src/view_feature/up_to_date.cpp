/*
 * Decides whether a view has to be computed anew. IsResultUpToDate puts its questions in a row and
 * stops at the first that settles the matter: view kind and locks, stamps, filters, the result
 * itself, then patterns, operators, section and mother view. BuildView asks IsUpdateAllowed before
 * it starts and stores a new stamp after the computation, which AreStampsEqual compares later.
 * KeepStamps opens and closes a bracket around a series of such questions.
 */
#include "view_feature/up_to_date.h"

#include <unordered_set>

#include "interfaces/mapping.h"
#include "interfaces/view_filters.h"
#include "interfaces/view_links.h"
#include "links/generation_context.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/products/filters.h"
#include "platform/runtime/system.h"
#include "startup/traces.h"
#include "view_feature/gen_version.h"
#include "view_feature/update_operators.h"
#include "view_spec/drafting_material.h"
#include "view_spec/drawn_lines.h"
#include "view_spec/drawn_profile.h"
#include "view_spec/hatching_choice.h"

static VekISpecObject_var ViewOf(const VekIHlrView_var& feature) {
  return VekISpecObject_var(feature)->GetFather();
}

static std::pair<int, int> ExtractionOf(const VekIHlrView_var& feature) {
  const VekIDftExtractableViewInfo_var extraction = feature;
  // The initial pair is neither (0, 0) nor (3, 2). A view that cannot be asked is thus not
  // extractable, but its filter does not count as unusable either.
  std::pair status(1, 1);
  VekDftGenContext_var context;
  if (extraction && SUCCEEDED(NewGenContext(ViewOf(feature), context.Receive(), nullptr, true)))
    extraction->GetExtractionStatus(context, &status.first, &status.second);
  return status;
}

bool IsExtractable(const VekIHlrView_var& feature) {
  return ExtractionOf(feature) == std::pair(0, 0);
}

// One of the two locks is enough, that of the feature or that of the view. A lock that is missing
// or cannot be read does not hold the view.
static bool IsLocked(const VekIHlrView_var& feature) {
  bool locked = false;
  VekIDftGenLockUpdate_var updateLock = feature;
  if (updateLock && SUCCEEDED(updateLock->IsLocked(&locked)) && locked) return true;
  VekIDrwLock_var viewLock = ViewOf(feature);
  return viewLock && SUCCEEDED(viewLock->IsLocked("", locked)) && locked;
}

static bool IsCutOffFromModel(const VekIHlrView_var& feature) {
  const VekIView_var view = ViewOf(feature);
  return view && view->GetViewKind() != 0;
}

bool IsUpdateAllowed(const VekIHlrView_var& feature) {
  if (IsCutOffFromModel(feature) || IsLocked(feature)) return false;
  // The extraction status matters just for a view that offers a lock; without that interface the
  // update is allowed whatever the status is.
  return !VekIDrwLock_var(ViewOf(feature)) || IsExtractable(feature);
}

bool HasUnusableFilter(const VekIHlrView_var& feature) {
  return ExtractionOf(feature) == std::pair(3, 2);
}

// One link of several is enough: what it showed may be drawn no longer. So it is with a filter that fails.
static bool HasLostSource(const VekIHlrView_var& feature) {
  if (HasUnusableFilter(feature)) return true;
  VekIDftGenViewLinks_var links;
  unsigned broken = 0;
  if (FAILED(feature->GetViewLinks(links.Receive())) || !links) return false;
  const VekISpecAttribute_var objects = VekISpecObject_var(links)->GetAttribute("PositiveLinks");
  // With three links of which one is broken the answer is true. Where the list of links is missing
  // or empty, broken ones are not even counted.
  return objects && objects->GetListSize() && SUCCEEDED(links->GetNbBrokenLinks(&broken)) && broken;
}

// ---- Stamps ----

static VekDftGenContext_var StatusContext(const VekIHlrView_var& feature) {
  VekDftGenContext_var context;
  NewGenContext(feature, context.Receive());
  if (context) context->AddDescription("DrwUpdateStatus");
  return context;
}

static void TraceStoredStamp(const VekIHlrView_var& feature, int stamp) {
  if (!VekDevelopmentStage() || !Trace::DRW_GEN_UPDATE_STATUS.IsActive()) return;
  VekIAlias_var view = ViewOf(feature);
  Trace::DRW_GEN_UPDATE_STATUS.TraPutLN(
      "DRW_GEN_UPDATE_STATUS:" + (view ? view->GetAlias() : "").ToStdString() +
      ",Stored TS = " + std::to_string(stamp));
}

// Where there is nothing to compare, for want of links, analyzer or context, the stamps count as
// equal. Where a stamp should be there but cannot be read, they count as different, which leads to
// an update.
bool AreStampsEqual(const VekIHlrView_var& feature) {
  VekIDftGenViewLinks_var links;
  if (FAILED(feature->GetViewLinks(links.Receive()))) return true;
  int stored = 0;
  if (FAILED(links->GetStoredDocStamp(&stored))) return false;
  TraceStoredStamp(feature, stored);
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context = analyzer ? StatusContext(feature) : VekDftGenContext_var();
  if (!context) return true;
  int stamp = 0, second = 0;
  analyzer->InitUse(context);
  HRESULT rc = analyzer->GetCumulatedTS(context, stamp, second);
  // The bracket is closed before the result is looked at, so that it ends after a failure, too.
  analyzer->EndUse(context);
  return SUCCEEDED(rc) && stamp == stored;
}

// A failure when ending has a use: UpdateFilters opens the bracket again only if it could end one,
// and so starts none that nobody asked for.
HRESULT KeepStamps(const VekIHlrView_var& feature, bool keep) {
  VekIDftGenViewLinks_var links;
  if (FAILED(feature->GetViewLinks(links.Receive()))) return E_UNEXPECTED;
  links->ResetCache();
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  // To describe the view takes far longer than to ask whether there is anything to end.
  if (const VekIDftGenLinksUse_var use = links; !keep && use && !use->IsInUse()) return E_UNEXPECTED;
  VekDftGenContext_var context = StatusContext(feature);
  if (!analyzer || !context) return E_FAIL;
  return keep ? analyzer->InitUse(context) : analyzer->EndUse(context);
}

// ---- The result ----

// The standard chose the pattern, as the part had no material then.
static bool HasMaterialNow(VekIPatternMappingTable& table) {
  constexpr int kNoMaterial = 1;
  VekIDftLinkableObject_var object;
  return table.GetMaterStamp() == kNoMaterial && table.IsPatternNotFromMaterial() <= 0 &&
         SUCCEEDED(table.GetDftLink(object.Receive())) && FindMaterialPattern(object);
}

static bool ArePatternsUpToDate(VekIHlrView& feature) {
  const bool followsMaterials = VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(ViewOf(&feature));
  std::unordered_set<VekBaseUnknown*> known;  // a part has many areas, and one table
  for (const VekIDrawShape_var shape : feature.GetShapeList()) {
    const VekISpecObject_var pattern = shape ? shape->GetPattern() : VekIDrwPattern_var();
    const VekIPatternMappingTable_var table = pattern ? pattern->GetFather() : VekISpecObject_var();
    // The same table is tested once, however many areas lead to it: 40 areas with one table make
    // one test. The implementation is compared, as pointers to different interfaces of one table
    // may differ.
    if (!table || !known.insert(table->GetImpl(0)).second) continue;
    if (table->IsPatternUpToDate() == 0 || (followsMaterials && HasMaterialNow(*table))) return false;
  }
  return true;
}

static bool IsSectionUpToDate(const VekIHlrView_var& feature) {
  constexpr int kSectionsAnswer = 6420000;
  // Views of earlier versions are not judged by their section: 6410000 is answered with true at
  // once, 6420000 is tested.
  if (GenVersionOf(feature, 1) < kSectionsAnswer) return true;
  VekIGenerSpec_var spec = ViewOf(feature);
  VekISection_var section = spec ? spec->GetSection() : VekISpecObject_var();
  if (!section) return true;
  const VekIDetail_var detail = spec->GetDetail();
  // In a detail view the profile alone is not enough. The cuts must also agree with those of the
  // view that holds its callout.
  const VekIGenerSpec_var mother = detail ? detail->GetCalloutView() : VekIView_var();
  return section->IsProfileUpToDate() && (!mother || !AreCutsApart(mother->GetSection(), section, true));
}

bool IsResultUpToDate(const VekIHlrView_var& feature) {
  const VekFields fields(feature);
  // This has to come before the next test. IsUpdateAllowed refuses such a view as well, and a
  // broken link would then make it out of date.
  if (IsCutOffFromModel(feature)) return true;
  if (!IsUpdateAllowed(feature)) return IsLocked(feature) || !HasLostSource(feature);
  // BuildView removes this mark when it starts, so it holds until the next update that is allowed.
  if (fields.Has("SimplifiedView")) return false;
  if (!AreStampsEqual(feature)) {
    // The question has an effect here: when the stamps differ, the table of the user's changes is
    // initialised before the answer is given.
    if (VekIGenItemMappingTable_var changes = fields.GetFeature("GMETable")) changes->Init(1);
    return false;
  }
  VekIDftInternalGenMultiFilteredView_var filters = feature;
  bool filtersUpToDate = true;
  // Filters whose state cannot be read are passed over and do not make the view out of date.
  if (filters && SUCCEEDED(filters->AreFiltersUpToDate(&filtersUpToDate)) && !filtersUpToDate) return false;
  VekIDrwResult_var result = feature;
  if (result && !result->HasGeneratedResult()) return false;
  const VekIGenerSpec_var parameters = ViewOf(feature);
  return ArePatternsUpToDate(*feature) && AreOperatorsUpToDate(ViewOf(feature)) &&
         IsSectionUpToDate(feature) && !(parameters && HasMotherChangedSinceDrawn(*parameters));
}
