// What a script hands over, read and checked: no value is answered for what makes no sense.
#pragma once

#include <array>
#include <initializer_list>
#include <optional>

#include "platform/math/transformations.h"
#include "platform/runtime/scripting.h"

bool AreFinite(std::initializer_list<double> numbers);

// Finite numbers only, as many as wanted; 0 takes any number of them. A script knows the list by its name.
std::optional<std::vector<double>> ReadNumbers(SAFEARRAY* array, const char* name, std::size_t count = 0);
// One point at least.
std::optional<VekListValVekMathPoint2D> ReadPoints(SAFEARRAY* array);
// Objects that scripting objects stand for. None when one of the values is no object.
std::optional<VekListValVekBaseUnknown_var> ReadObjects(SAFEARRAY* array);

// Two directions as they were given.
struct ScriptDirections {
  VekMathVector first, second;
  // Whether each has a coordinate beyond the tolerance.
  bool AreLongerThan(double tolerance) const;
  // With length 1: what has none becomes the X of the model. None for parallel ones.
  std::optional<VekMathPlane> GetPlane(const VekMathPoint& origin = {}) const;
};
// From the sixth of these numbers before their end on.
ScriptDirections GetDirections(const std::vector<double>& numbers);
// Nine numbers: the origin, and both directions.
std::optional<VekMathPlane> ReadPlane(SAFEARRAY* array, const char* name);

// The name of a view style, which is a file: none that leads out of the folder of styles. An empty one stands
// for no style.
std::optional<VekUnicodeString> ReadStyleName(const char16_t* text);
inline constexpr char kNoStyle[] = "the view has no style",
                      kNoSuchStyle[] = "there is no view style of this name";
