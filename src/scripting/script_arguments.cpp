#include "scripting/script_arguments.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

bool AreFinite(std::initializer_list<double> numbers) {
  const bool areFinite =
      std::all_of(numbers.begin(), numbers.end(), [](double number) { return std::isfinite(number); });
  return VekDemand(areFinite, "a number is infinite, or none");
}

std::optional<std::vector<double>> ReadNumbers(SAFEARRAY* array, const char* name, std::size_t count) {
  VARIANT* values = nullptr;
  int size = 0;
  if (FAILED(ConvertToVariantArray(array, &values, size))) return std::nullopt;
  const std::unique_ptr<VARIANT[]> owned(values);
  const std::string mustHold = std::string(name) + " must hold ";
  const std::string otherCount =
      mustHold + std::to_string(count) + " numbers, and not " + std::to_string(size);
  if (!VekDemand(!count || count == static_cast<std::size_t>(size), otherCount.c_str())) return std::nullopt;
  std::vector<double> numbers(size);
  for (int i = 0; i < size; ++i)
    if (!VekDemand(SUCCEEDED(BuildAnyFromVariant(values[i]).GetDouble(numbers[i])),
                   (mustHold + "numbers alone").c_str()) ||
        !AreFinite({numbers[i]}))
      return std::nullopt;
  return numbers;
}

std::optional<VekListValVekMathPoint2D> ReadPoints(SAFEARRAY* array) {
  const auto numbers = ReadNumbers(array, "points");
  if (!numbers || !VekDemand(!numbers->empty() && numbers->size() % 2 == 0, "each point needs an X and a Y"))
    return std::nullopt;
  VekListValVekMathPoint2D points;
  for (std::size_t i = 0; i < numbers->size(); i += 2)
    points.Append(VekMathPoint2D((*numbers)[i], (*numbers)[i + 1]));
  return points;
}

std::optional<VekListValVekBaseUnknown_var> ReadObjects(SAFEARRAY* array) {
  VekListValVekBaseUnknown_var scripted, objects;
  if (!array || !VekDemand(ConvertVariant(array, scripted) == static_cast<int>(array->values.size()),
                           "objects must hold objects alone"))
    return std::nullopt;
  for (const VekBaseUnknown_var& one : scripted) {
    const VekIBaseAccess_var access = VekIABase_var(one);
    VekBaseUnknown_var object;
    if (!access || FAILED(access->GetObject(object.Receive())) || !object) return std::nullopt;
    objects.Append(object);
  }
  return objects;
}

// ---- Planes ----

bool ScriptDirections::AreLongerThan(double tolerance) const {
  const auto isLonger = [&](const VekMathVector& direction) {
    return std::max({std::abs(direction.GetX()), std::abs(direction.GetY()), std::abs(direction.GetZ())}) >
           tolerance;
  };
  return VekDemand(isLonger(first) && isLonger(second), "a direction has no length");
}

std::optional<VekMathPlane> ScriptDirections::GetPlane(const VekMathPoint& origin) const {
  VekMathPlane plane;
  const HRESULT rc = plane.Set(origin, VekMathDirection(first), VekMathDirection(second));
  if (!VekDemand(SUCCEEDED(rc), "the two directions are parallel")) return std::nullopt;
  return plane;
}

ScriptDirections GetDirections(const std::vector<double>& numbers) {
  const double* last = numbers.data() + numbers.size();
  return {{last[-6], last[-5], last[-4]}, {last[-3], last[-2], last[-1]}};
}

std::optional<VekMathPlane> ReadPlane(SAFEARRAY* array, const char* name) {
  const auto numbers = ReadNumbers(array, name, 9);
  if (!numbers) return std::nullopt;
  return GetDirections(*numbers).GetPlane({(*numbers)[0], (*numbers)[1], (*numbers)[2]});
}

// ---- Texts ----

std::optional<VekUnicodeString> ReadStyleName(const char16_t* text) {
  VekUnicodeString name;
  if (text) name.BuildFromBSTR(text);
  const bool isInFolder =
      name.ToStdString().find_first_of("/\\:") == std::string::npos && name.SearchSubString("..") < 0;
  if (!VekDemand(isInFolder, "a style is named without its folder")) return std::nullopt;
  return name;
}
