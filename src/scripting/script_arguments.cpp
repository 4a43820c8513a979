#include "scripting/script_arguments.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

bool Demand(bool holds, const char* otherwise) {
  if (!holds) VekExplainRefusal(otherwise);
  return holds;
}

bool AreFinite(std::initializer_list<double> numbers) {
  const bool areFinite =
      std::all_of(numbers.begin(), numbers.end(), [](double number) { return std::isfinite(number); });
  return Demand(areFinite, "a number is infinite, or none");
}

std::optional<std::vector<double>> ReadNumbers(SAFEARRAY* array, std::size_t count) {
  VARIANT* values = nullptr;
  int size = 0;
  if (FAILED(ConvertToVariantArray(array, &values, size))) return std::nullopt;
  const std::unique_ptr<VARIANT[]> owned(values);
  if (count && count != static_cast<std::size_t>(size)) {
    const std::string needed = std::to_string(count), found = std::to_string(size);
    VekExplainRefusal(("a list needs " + needed + " numbers, and has " + found).c_str());
    return std::nullopt;
  }
  std::vector<double> numbers(size);
  for (int i = 0; i < size; ++i)
    if (!Demand(SUCCEEDED(BuildAnyFromVariant(values[i]).GetDouble(numbers[i])),
                "a list of numbers holds something else") ||
        !AreFinite({numbers[i]}))
      return std::nullopt;
  return numbers;
}

std::optional<VekListValVekMathPoint2D> ReadPoints(SAFEARRAY* array) {
  const auto numbers = ReadNumbers(array);
  if (!numbers || !Demand(!numbers->empty() && numbers->size() % 2 == 0, "each point needs an X and a Y"))
    return std::nullopt;
  VekListValVekMathPoint2D points;
  for (std::size_t i = 0; i < numbers->size(); i += 2)
    points.Append(VekMathPoint2D((*numbers)[i], (*numbers)[i + 1]));
  return points;
}

std::optional<VekListValVekBaseUnknown_var> ReadObjects(SAFEARRAY* array) {
  VekListValVekBaseUnknown_var scripted, objects;
  if (!array || !Demand(ConvertVariant(array, scripted) == static_cast<int>(array->values.size()),
                        "a list of objects holds something else"))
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
  return Demand(isLonger(first) && isLonger(second), "a direction has no length");
}

std::optional<VekMathPlane> ScriptDirections::GetPlane(const VekMathPoint& origin) const {
  VekMathPlane plane;
  const HRESULT rc = plane.Set(origin, VekMathDirection(first), VekMathDirection(second));
  if (!Demand(SUCCEEDED(rc), "the two directions are parallel")) return std::nullopt;
  return plane;
}

ScriptDirections GetDirections(const std::vector<double>& numbers) {
  const double* last = numbers.data() + numbers.size();
  return {{last[-6], last[-5], last[-4]}, {last[-3], last[-2], last[-1]}};
}

std::optional<VekMathPlane> ReadPlane(SAFEARRAY* array) {
  const auto numbers = ReadNumbers(array, 9);
  if (!numbers) return std::nullopt;
  return GetDirections(*numbers).GetPlane({(*numbers)[0], (*numbers)[1], (*numbers)[2]});
}

// ---- Texts ----

std::optional<VekUnicodeString> ReadStyleName(const char16_t* text) {
  VekUnicodeString name;
  if (text) name.BuildFromBSTR(text);
  const bool isInFolder =
      name.ToStdString().find_first_of("/\\:") == std::string::npos && name.SearchSubString("..") < 0;
  if (!Demand(isInFolder, "a style is named without its folder")) return std::nullopt;
  return name;
}
