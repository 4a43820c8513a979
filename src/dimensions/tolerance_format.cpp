/*
 * Carries the tolerance of a constraint's parameter over to a drawing dimension, and gives a
 * format to those of its values that have none yet. The format comes from the drafting standard of
 * a given element, with a usual one to fall back on.
 */
#include "dimensions/dimension_services.h"
#include "platform/annotation/constraints.h"
#include "platform/knowledge/knowledge.h"
#include "platform/styles/styles.h"

static constexpr char kUsualFormat[] = "TOL_NUM2";

// Those that are not empty.
static VekListValVekUnicodeString ListAllowedFormats(VekIDftStandard& standard) {
  constexpr char kParameter[] = "General.AllowedToleranceFormats";
  constexpr int kTexts = 6;
  VekListValVekUnicodeString all, formats;
  int type = 0, count = 0;
  // A failed call or a parameter of another type gives an empty list, which the caller takes as no
  // restriction.
  if (FAILED(standard.GetParameterInfo(kParameter, type, count)) || type != kTexts || count < 1 ||
      FAILED(standard.GetParameterValues(kParameter, count, all, 0)))
    return {};
  for (const VekUnicodeString& format : all)
    if (!format.IsEmpty()) formats.Append(format);
  return formats;
}

VekUnicodeString VekGenDimServices::GetTolDescription(VekBaseUnknown_var& element) {
  const VekIDftElementWithStandard_var styled = element;
  const VekIDftStandard_var standard = styled ? styled->GetStandard() : VekIDftStandard_var();
  if (!standard) return kUsualFormat;
  const VekListValVekUnicodeString formats = ListAllowedFormats(*standard);
  // The usual format wins when it is allowed or nothing is listed; otherwise the first allowed one
  // is taken, as lists count from 1.
  return formats.Size() && !formats.Locate(kUsualFormat) ? formats[1] : VekUnicodeString(kUsualFormat);
}

// ---- The tolerance itself ----

static void SetFormat(const VekIDrwDimValueComponent_var& component, const VekUnicodeString& format) {
  const VekIDrwDimTolerance_var tolerance = component ? component->GetTolerance() : VekIDrwDimTolerance_var();
  VekUnicodeString name;
  if (!tolerance || FAILED(tolerance->GetName(name))) return;
  // Only a name of sixteen blanks is replaced, so a format that was set before stays.
  if (name == VekUnicodeString(std::string(16, ' '))) tolerance->SetName(format);
}

void CopyTolerance(VekIDrwDimDimension& dimension, const VekIDimCst_var& constraint,
                   VekBaseUnknown_var formatFor, int isReused) {
  const VekBaseUnknown_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
  const VekIParmTolerance_var tolerance = value;
  double first = 0, second = 0;
  if (!VekIParmAsStored_var(value) || !tolerance || !tolerance->HasTolerance() ||
      FAILED(tolerance->GetTolerance(first, second)))
    return;
  const double factor = VekGetShownRoundness(constraint).factor;  // kept for a radius, shown for a diameter
  // The two limits change places here: with a factor of 2, 0.1 and -0.2 are passed on as -0.4 and
  // 0.2.
  dimension.SetTolerance(second * factor, first * factor, isReused, 0);

  const VekUnicodeString format = VekGenDimServices::GetTolDescription(formatFor);
  if (const VekIDrwDimValue_var shown = dimension.GetValue()) {
    SetFormat(shown->GetMainComponent(), format);
    // The dual component must exist before it can take a format.
    if (!shown->GetDualComponent()) shown->AddComponent(nullptr);
    SetFormat(shown->GetDualComponent(), format);
  }
  if (const VekIDrwDimDimensionMdl_var model = &dimension) model->Update();
}
