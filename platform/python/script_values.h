// Between Python and the arguments of scripting interfaces. Inside this service only.
#pragma once

#include <pybind11/pybind11.h>

#include <memory>
#include <optional>

#include "platform/drafting/view_scripting.h"

namespace py = pybind11;

// An object as Python holds it.
struct PythonObject {
  VekBaseUnknown_var object;
};
// None for no object.
py::object ToPython(const VekBaseUnknown_var& object);

// As Python prints it. What has no text, or one that fails, costs letters and nothing else.
std::string ReadText(py::handle given);

// Text, number or object. None for anything else.
std::optional<VARIANT> ReadValue(py::handle given);

// ---- One argument of an operation. Its type tells whether a script gives it, or gets it back ----

// `Read` is false for what does not fit; `kind` tells what would.
template <class Type>
struct Argument;

template <class Value>
struct GivenArgument {
  static constexpr bool kIsGiven = true;
  Value& Pass() { return value; }
  Value value{};
};
template <class Value>
struct ReturnedArgument {
  static constexpr bool kIsGiven = false;
  Value& Pass() { return value; }
  Value value{};
};

template <>
struct Argument<double> : GivenArgument<double> {
  static constexpr const char* kind = "a number";
  bool Read(py::handle given);
};
template <>
struct Argument<int> : GivenArgument<int> {
  static constexpr const char* kind = "a whole number";
  bool Read(py::handle given);
};
template <>
struct Argument<std::int16_t> : GivenArgument<std::int16_t> {
  static constexpr const char* kind = "a whole number";
  bool Read(py::handle given);
};
// Colours alone have no sign. Scripts of old write a red as the negative number that has its bits.
template <>
struct Argument<unsigned> : GivenArgument<unsigned> {
  static constexpr const char* kind = "a colour as a whole number";
  bool Read(py::handle given);
};
template <>
struct Argument<VARIANT_BOOL> : GivenArgument<VARIANT_BOOL> {
  static constexpr const char* kind = "True or False";
  bool Read(py::handle given);
};
template <>
struct Argument<const VARIANT&> : GivenArgument<VARIANT> {
  static constexpr const char* kind = "a name or number";
  bool Read(py::handle given);
};
template <>
struct Argument<const char16_t*> {
  static constexpr bool kIsGiven = true;
  static constexpr const char* kind = "a text";
  bool Read(py::handle given);
  const char16_t* Pass() { return text.get(); }
  std::unique_ptr<char16_t[]> text;
};
template <>
struct Argument<SAFEARRAY*> {
  static constexpr bool kIsGiven = true;
  static constexpr const char* kind = "a list";
  bool Read(py::handle given);
  SAFEARRAY* Pass() { return &array; }
  SAFEARRAY array;
};

constexpr const char* DescribeKind(const VekIABase*) {
  return "an object";
}
constexpr const char* DescribeKind(const VekIADrawingView*) {
  return "a view";
}
constexpr const char* DescribeKind(const VekIADrawingGenViewProperties*) {
  return "generation properties";
}
constexpr const char* DescribeKind(const VekIAGenerativeViewLinks*) {
  return "links of a view";
}
template <class Interface>
struct Argument<Interface*> {
  static constexpr bool kIsGiven = true;
  static constexpr const char* kind = DescribeKind(static_cast<Interface*>(nullptr));
  bool Read(py::handle given) {
    if (!py::isinstance<PythonObject>(given)) return false;
    value = given.cast<PythonObject&>().object;
    return value;
  }
  Interface* Pass() { return value; }
  VekHandle<Interface> value;
};

template <class Number>
struct Argument<Number&> : ReturnedArgument<Number> {
  py::object Give() const { return py::cast(this->value); }
};
template <>
struct Argument<VARIANT_BOOL&> : ReturnedArgument<VARIANT_BOOL> {
  py::object Give() const { return py::bool_(value != VARIANT_FALSE); }
};
template <>
struct Argument<BSTR*> {
  static constexpr bool kIsGiven = false;
  BSTR* Pass() { return &text; }
  py::object Give() const;
  ~Argument() { delete[] text; }
  BSTR text = nullptr;
};
template <>
struct Argument<SAFEARRAY**> {
  static constexpr bool kIsGiven = false;
  SAFEARRAY** Pass() { return &array; }
  py::object Give() const;
  ~Argument() { delete array; }
  SAFEARRAY* array = nullptr;
};
template <class Interface>
struct Argument<Interface**> {
  static constexpr bool kIsGiven = false;
  Interface** Pass() { return value.Receive(); }
  py::object Give() const { return ToPython(value); }
  VekHandle<Interface> value;
};
