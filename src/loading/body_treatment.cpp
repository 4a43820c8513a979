/*
 * Decides how one body is treated and packs the decision into the flags of its record.
 * FindBodyModes asks its sources in order of rank, and for each mode the first one that has a say
 * wins; -1 from a place means that it says nothing. The small functions before it bring the
 * answers of places and results to the scale of BodyModes. FlagsOfModes then turns the finished
 * modes into bits and adds what the place alone knows.
 */
#include "loading/body_treatment.h"

#include "preprocessing/solid_record.h"

// ---- As BodyModes::uncutInSections ----

static int UncutByPlace(int cutSpec) {
  // The place says whether to cut, the mode says whether not to, so 0 becomes 1. A 2 stays 2, and
  // the rest, such as 1, means cut. The caller has sorted out -1 before.
  if (cutSpec == 0) return 1;
  return cutSpec == 2 ? 2 : 0;
}

static int UncutByResult(VekDftGenCutModeForSection cut) {
  if (cut == VekDftCut) return 0;
  return cut == VekDftNotCut ? 1 : 2;
}

// ---- As BodyModes::hiddenLines ----

// None where the result leaves it to the view.
static std::optional<int> HiddenLinesByResult(VekDftGenHiddenLineMode mode) {
  // No hidden lines is an answer too: it fills the optional and so keeps the style from being
  // asked. Only nullopt passes the question on.
  switch (mode) {
    case VekDftHiddenLinesAsView:
      return std::nullopt;
    case VekDftHiddenLines:
      return VekDrwAllHiddenLines;
    case VekDftHiddenLinesAutoHide:
      return VekDrwAutomaticHiddenLines;
    default:
      return VekDrwNoHiddenLines;
  }
}

BodyModes FindBodyModes(const RetrievedView& view, VekIDftGenUpdateBufferNode& place,
                        VekIDftGenRequestWithMatrix* request, const ResultModes& ofResult) {
  VekIDftGenRequestWithMatrixInternal_var style = request;
  const bool uncutByStyle = style && style->GetCutInSection() == 0;
  const int uncutByProduct = view.isFrom2DLayout ? -1 : place.GetUncutInSections();
  // Of a product's extension; -1 when it says nothing.
  auto state = [&](int value) { return view.isFrom2DLayout ? -1 : value; };
  // 0 without a section, so that none of the version bits tested below is set.
  const int sectionVersion = view.request.section ? view.request.section->version : 0;
  BodyModes modes;

  const int cut = place.GetCutSpec(), resolved = place.GetResolvedCutSpec();
  if (cut != -1)
    modes.uncutInSections = UncutByPlace(cut);
  else if (int extension = state(place.GetPLMExtensionState1()); extension != -1)
    modes.uncutInSections = extension;
  else if (uncutByProduct != -1)
    modes.uncutInSections = 1;
  else if ((sectionVersion & SectionProfile::kCurrentTools) && ofResult.cut != VekDftCutAsRequested)
    modes.uncutInSections = UncutByResult(ofResult.cut);
  else
    modes.uncutInSections = uncutByStyle;
  // Whichever source asked for uncut, 1 is raised to 2 here; a body that is cut stays at 0.
  if (modes.uncutInSections && (sectionVersion & SectionProfile::kShowsAllUncut)) modes.uncutInSections = 2;

  const bool otherwise = uncutByProduct != -1 || uncutByStyle;
  const int extension = state(place.GetPLMExtensionState2());
  // A resolved specification settles both: 0 skips screws and breakouts alike. With -1, an
  // extension state of 0 and a style that says uncut, skipsScrewNut is true but skipsBreakouts is
  // false.
  modes.skipsScrewNut = resolved != -1 ? resolved == 0 : otherwise;
  modes.skipsBreakouts = resolved == -1 && extension != -1 ? extension != 0 : modes.skipsScrewNut;

  // A 0 from the user beats even the request of the view. Any other value of the user yields to
  // that request and otherwise means all hidden lines.
  const int hidden = place.GetHiddenSpec();
  if (hidden == 0)
    modes.hiddenLines = VekDrwNoHiddenLines;
  else if (view.request.hiddenLines)
    modes.hiddenLines = view.request.hiddenLines;
  else if (hidden != -1)
    modes.hiddenLines = VekDrwAllHiddenLines;
  else if (const std::optional<int> mode = HiddenLinesByResult(ofResult.hiddenLines))
    modes.hiddenLines = *mode;
  else if (style && style->GetHiddenLines() == 1)
    modes.hiddenLines = VekDrwAllHiddenLines;
  return modes;
}

unsigned FlagsOfModes(const BodyModes& modes, VekIDftGenUpdateBufferNode& place) {
  using Record = VekDrwSolStruct;
  unsigned flags = 0;
  if (modes.uncutInSections == 1) flags |= Record::kUncutInSections;
  if (modes.uncutInSections == 2) flags |= Record::kUncutInSections2;
  if (modes.skipsBreakouts) flags |= Record::kNoBreakouts;
  if (modes.skipsScrewNut) flags |= Record::kNoScrewNut;
  // Must stay ahead of the flags below: the load mark only counts while no exception from the
  // operators is set, and hidden lines or the background would make `flags` nonzero.
  if (!flags && place.GetLoadMark()) flags |= Record::kExcluded;
  if (modes.hiddenLines) flags |= Record::kHiddenLines;
  if (modes.hiddenLines == VekDrwAutomaticHiddenLines) flags |= Record::kAutoHide;
  if (IsInBackground(place)) flags |= Record::kUnshaded;
  return flags;
}

bool IsInBackground(VekIDftGenUpdateBufferNode& place) {
  return place.GetBackgroundSpec() == 1;
}
