#include "view_spec/drawn_lines.h"

#include <algorithm>

#include "interfaces/view_request.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "view_spec/drawn_profile.h"

// Views of older drawings lack it.
static constexpr char kDrawnLines[] = "DrawnLines", kEndWithParts[] = "LinesEndWithParts";

namespace {

// One that decides which lines there are.
struct Setting {
  int (*get)(VekIGenerSpec&);
  void (*set)(VekIGenerSpec&, int);
};

int GetFillets(VekIGenerSpec& view) {
  int fillets = VekFilletNone;
  view.GetFilletRepresentation(&fillets);
  return fillets;
}
int GetSmoothEdges(VekIGenerSpec& view) {
  bool extracted = false;
  view.GetExtractionMode(VekGenSmoothEdges, &extracted);
  return extracted;
}

constexpr Setting kSettings[] = {
    {[](VekIGenerSpec& view) { return view.GetHiddenLinesMode(); },
     [](VekIGenerSpec& view, int mode) { view.SetHiddenLinesMode(mode); }},
    {[](VekIGenerSpec& view) { return view.GetWireframeMode(); },
     [](VekIGenerSpec& view, int mode) { view.SetWireframeMode(mode); }},
    {[](VekIGenerSpec& view) { return view.Get3DPointsExtraction(); },
     [](VekIGenerSpec& view, int extracted) { view.Set3DPointsExtraction(extracted); }},
    {GetFillets, [](VekIGenerSpec& view, int fillets) { view.SetFilletRepresentation(fillets); }},
    {GetSmoothEdges,
     [](VekIGenerSpec& view, int extracted) { view.SetExtractionMode(VekGenSmoothEdges, extracted != 0); }}};

}  // namespace

static VekIGenerSpec_var FindMother(VekIGenerSpec& view) {
  const VekIDetail_var detail = view.GetDetail();
  if (!detail || !detail->IsQuickDetail() || detail->IsClipping() == S_OK || view.GetBreakouts().Size() ||
      view.Get3DOperators().Size())
    return nullptr;
  const VekIView_var mother = detail->GetCalloutView();
  return mother ? mother->GetGenerSpec() : VekIGenerSpec_var();
}

static bool IsShaded(VekIGenerSpec& view) {
  bool isShaded = false;
  view.GetShadedBackgroundForExact(&isShaded);
  return isShaded;
}
// Exact or raster, and which kind of picture, if it is one.
static std::pair<int, int> GetModes(VekIGenerSpec& view) {
  int mode = VekDrwExactMode, picture = 0;
  bool isLit = false;
  view.GetGenerationMode(&mode);
  if (mode == VekDrwRasterMode) view.GetRasterMode(&picture, &isLit);
  return {mode, picture};
}

// The lines of a broken view lie elsewhere than the profile.
VekIGenerSpec_var FindSourceOfLines(VekIGenerSpec& view) {
  constexpr int kDetailsOfDetailsAreComputed = 6208000;
  const VekIGenerSpec_var mother = FindMother(view);
  if (!mother || mother->GetBreakView() || IsShaded(view) || IsShaded(*mother) ||
      GetModes(view) != GetModes(*mother) ||
      (mother->GetDetail() && ReadGenerationVersion(&view) >= kDetailsOfDetailsAreComputed))
    return nullptr;
  return mother;
}

// What is the same stays as it is: it may follow a style.
void FollowSourceOfLines(VekIGenerSpec& view) {
  const VekIGenerSpec_var source = FindSourceOfLines(view);
  if (!source) return;
  for (const Setting& setting : kSettings)
    if (const int ofSource = setting.get(*source); ofSource != setting.get(view)) setting.set(view, ofSource);
}

static void AddCuts(VekIGenerSpec& view, VekRawColldouble& lines) {
  for (const VekISpecObject_var& box : view.Get3DOperators()) lines.Append(ReadProfile(box));
  for (const VekISpecObject_var& breakout : view.GetBreakouts()) {
    VekMathPlane planes[2];
    lines.Append(ReadProfile(breakout));
    VekIDftGenBreakOut_var(breakout)->GetPlanes(&planes[0], &planes[1]);
    for (const VekMathPlane& plane : planes)
      for (double coordinate : {plane.GetOrigin().GetX(), plane.GetOrigin().GetY(), plane.GetOrigin().GetZ()})
        lines.Append(coordinate);
  }
}

static VekRawColldouble ReadLines(VekIGenerSpec& view) {
  const VekIGenerSpec_var mother = FindMother(view);
  VekRawColldouble lines;
  for (const Setting& setting : kSettings) lines.Append(setting.get(mother ? *mother : view));
  if (mother) AddCuts(*mother, lines);
  return lines;
}

bool AreLinesAsDrawn(VekIGenerSpec& view) {
  const VekRawColldouble drawn = VekFields(&view).GetDoubles(kDrawnLines), now = ReadLines(view);
  return !drawn.Size() || std::equal(drawn.begin(), drawn.end(), now.begin(), now.end());
}
void KeepLinesAsDrawn(VekIGenerSpec& view) {
  VekFields(&view).SetDoubles(kDrawnLines, ReadLines(view));
}
bool HasMotherChangedSinceDrawn(VekIGenerSpec& view) {
  return FindMother(view) && !AreLinesAsDrawn(view);
}

bool DoLinesEndWithParts(const VekIHlrView_var& generation) {
  return VekFields(generation).GetBoolean(kEndWithParts);
}
void EndLinesWithParts(const VekIHlrView_var& generation) {
  VekFields(generation).SetBoolean(kEndWithParts, true);
}
