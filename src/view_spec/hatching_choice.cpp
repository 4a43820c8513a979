/*
 * Gives the cut parts of a view different hatchings by stepping through the angles and patterns of
 * its drafting standard. The position is kept in static variables that all views share, so the
 * sequence goes on only while successive calls name the same view. Without a standard, a built-in
 * list of angles is used.
 */
#include "view_spec/hatching_choice.h"

#include <cmath>
#include <vector>

#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/styles/styles.h"

static VekIDrwStandard_var StandardOf(const VekIView_var& view) {
  VekIDftElementWithStandard_var element = view;
  return element ? element->GetStandard() : VekIDftStandard_var();
}

unsigned char VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(VekIView_var view) {
  VekIDrwStandard_var standard = StandardOf(view);
  VekUnicodeString origin;
  return standard && SUCCEEDED(standard->GetString("View.Generation.MaterialCutPattern", origin, 1)) &&
         origin == "Material";
}

static std::vector<double> ListAngles(const VekIView_var& view) {
  constexpr double kUnreadable = 45;
  VekIDrwStandard_var standard = StandardOf(view);
  int count = 0;
  if (!standard || FAILED(standard->GetListSize("Patterns.AngleList", count)) || count <= 0)
    return {45,    -45, 30,  -30, 60,  -60, 15,  -15, 75,  -75, 22.5, -22.5, 67.5,
            -67.5, 10,  -10, 20,  -20, 40,  -40, 50,  -50, 70,  -70,  80,    -80};
  // An unreadable entry becomes 45 instead of being dropped, so the list keeps its length and is
  // never empty.
  std::vector<double> angles(count, kUnreadable);
  for (int i = 0; i < count; ++i) {
    double angle = 0;
    if (SUCCEEDED(standard->GetDouble("Patterns.AngleList.Angle", i + 1, angle))) angles[i] = angle;
  }
  return angles;
}

HRESULT VekDftGenPatternsToolbox::GetNextPatternToUse(VekIView_var view, VekUnicodeString& pattern,
                                                      double& angle) {
  // How far the view came that was asked for last. Each one starts anew.
  static std::size_t nextPattern = 0, nextAngle = 0;
  static VekUnicodeString lastView;

  VekListValVekUnicodeString patterns;
  if (view) VekDftPatternToolBox::GetStdPatternList(patterns, 0, view);
  const std::vector<double> angles = ListAngles(view);
  VekISpecObject_var feature = view;
  const VekUnicodeString name = feature ? feature->GetName() : VekUnicodeString();
  if (name != lastView) {
    nextPattern = nextAngle = 0;
    lastView = name;
  }
  if (nextPattern >= static_cast<std::size_t>(patterns.Size())) nextPattern = 0;
  // Starts over after the last angle when there are no patterns, and covers a list that became
  // shorter since the last call.
  if (nextAngle >= angles.size()) nextAngle = 0;

  const bool isNamed = patterns.Size() > 0;
  const double turn = isNamed ? 180 : 360;
  pattern = isNamed ? patterns[static_cast<int>(nextPattern) + 1] : VekUnicodeString();
  // Brings negative angles into range: -45 becomes 135 with a named pattern and 315 without one.
  angle = std::fmod(angles[nextAngle] + turn, turn);
  // With 26 angles, the 27th call for a view is the first with its second pattern.
  if (++nextAngle == angles.size() && isNamed) {
    nextAngle = 0;
    ++nextPattern;
  }
  return S_OK;
}
