#include "platform/drafting/tolerances.h"

#include <iterator>

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/drafting_errors.h"

VEK_EXTENSION(VekListOfVekDftGenOperatorType, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwViewUpdateError, VekStandalone, VekNull)

namespace {

// By type. What a caller proposes counts only where `free` says so, and only when it is above 0: callers
// divide by tolerances, and some hand out an 8.0 where they test against 0.
struct Tolerance {
  double value;
  bool free = false;
};
constexpr Tolerance kTolerances[] = {{1e10, true},  {0.001},  {0.001},  {1e-6},  {0.0001},     {0.001},
                                     {0.001, true}, {0.0001}, {0.0001}, {0.001}, {0.01, true}, {1e-5, true}};

}  // namespace

double VekDftGenEScaleServices::GetNewDftGenTolerance(int context, int type, VekBaseUnknown* object) {
  return GetNewDftGenTolerance(context, type, 0.0, object);
}

double VekDftGenEScaleServices::GetNewDftGenTolerance(int, int type, double defaultValue, VekBaseUnknown*) {
  if (type < 0 || type >= static_cast<int>(std::size(kTolerances))) type = VekGeneralTolerance;
  const Tolerance& tolerance = kTolerances[type];
  return tolerance.free && defaultValue > 0 ? defaultValue : tolerance.value;
}

double VekDftGenEScaleServices::GetDftGenTolerance(VekBaseUnknown* object, int type, double defaultValue) {
  return GetNewDftGenTolerance(0, type, defaultValue, object);
}

double VekDibTolerances::GetTolerance(int kind) {
  return kind == 3 ? 1e-6 : 0.001;
}
