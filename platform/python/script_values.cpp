/*
 * Converts what scripts pass into the arguments of operations, and results back into Python
 * objects. Each `Read` returns false for what does not fit. They rest on ReadNumber, ReadInteger
 * and ReadLetters, directly or through ReadValue, and these clear Python's error after a failed
 * try, so that the next conversion starts without one. `Give` does the opposite for what an
 * operation has filled in.
 */
#include "platform/python/script_values.h"

#include <cmath>
#include <limits>

py::object ToPython(const VekBaseUnknown_var& object) {
  return object ? py::cast(PythonObject{object}) : py::none();
}

std::string ReadText(py::handle given) {
  if (!given) return "";
  // `__str__` may be the script's own and may raise; the null that comes back then stays an empty
  // object instead of becoming a C++ exception.
  const auto text = py::reinterpret_steal<py::object>(PyObject_Str(given.ptr()));
  py::object bytes;
  if (text)
    bytes =
        py::reinterpret_steal<py::object>(PyUnicode_AsEncodedString(text.ptr(), "utf-8", "backslashreplace"));
  PyErr_Clear();
  return bytes ? PyBytes_AsString(bytes.ptr()) : "";
}

// ---- Given by scripts ----

static std::optional<double> ReadNumber(py::handle given) {
  const double number = PyFloat_AsDouble(given.ptr());
  // -1 is a valid number and also the sign of failure, so only the error state tells them apart.
  if (!PyErr_Occurred() && std::isfinite(number)) return number;
  PyErr_Clear();
  return std::nullopt;
}
// What no integer of that type holds is none.
template <class Integer>
static bool ReadInteger(py::handle given, Integer& integer) {
  // Floats have no `__index__`, so 3.0 is refused here, while True passes as 1.
  if (!PyIndex_Check(given.ptr())) return false;
  int overflow = 0;
  const py::object whole = py::reinterpret_steal<py::object>(PyNumber_Index(given.ptr()));
  const long long value = whole ? PyLong_AsLongLongAndOverflow(whole.ptr(), &overflow) : 0;
  if (PyErr_Occurred()) {
    PyErr_Clear();
    return false;
  }
  integer = static_cast<Integer>(value);
  // Narrowing shows in the comparison: 70000 becomes 4464 in 16 bits and is refused. Beyond `long
  // long` the value is -1, which would pass, hence `overflow`.
  return !overflow && integer == value;
}

bool Argument<double>::Read(py::handle given) {
  const auto number = ReadNumber(given);
  if (number) value = *number;
  return number.has_value();
}
bool Argument<int>::Read(py::handle given) {
  return ReadInteger(given, value);
}
bool Argument<std::int16_t>::Read(py::handle given) {
  return ReadInteger(given, value);
}
bool Argument<unsigned>::Read(py::handle given) {
  int withSign = 0;
  if (ReadInteger(given, value)) return true;
  // -16776961 fails as unsigned but fits an int, and its bits make 4278190335, which is
  // 0xFF0000FF.
  const bool fits = ReadInteger(given, withSign);
  value = static_cast<unsigned>(withSign);
  return fits;
}
// Those of numpy are no whole numbers.
static bool IsForeignBoolean(py::handle given) {
  return std::string(Py_TYPE(given.ptr())->tp_name).starts_with("numpy.bool");
}
bool Argument<VARIANT_BOOL>::Read(py::handle given) {
  if (IsForeignBoolean(given)) {
    value = PyObject_IsTrue(given.ptr()) ? VARIANT_TRUE : VARIANT_FALSE;
    return true;
  }
  long long number = 0;
  if (!ReadInteger(given, number)) return false;
  value = number ? VARIANT_TRUE : VARIANT_FALSE;
  return true;
}
// None for anything else, and for half letters, as the names of odd files have them.
static std::optional<VekUnicodeString> ReadLetters(py::handle given) {
  const char* const letters = py::isinstance<py::str>(given) ? PyUnicode_AsUTF8(given.ptr()) : nullptr;
  PyErr_Clear();
  return letters ? std::optional(VekUnicodeString(letters)) : std::nullopt;
}
bool Argument<const char16_t*>::Read(py::handle given) {
  const auto letters = ReadLetters(given);
  if (letters) text.reset(letters->ConvertToUTF16());
  return letters.has_value();
}

// The order decides the kind: 3 becomes an integer, 3.5 a double, and 3000000000, too large for 32
// bits, a double as well.
std::optional<VARIANT> ReadValue(py::handle given) {
  if (py::isinstance<PythonObject>(given)) return VARIANT(given.cast<PythonObject&>().object);
  if (const auto letters = ReadLetters(given)) return VARIANT(*letters);
  std::int32_t integer = 0;
  if (ReadInteger(given, integer)) return VARIANT(integer);
  const auto number = ReadNumber(given);
  return number ? std::optional(VARIANT(*number)) : std::nullopt;
}
bool Argument<const VARIANT&>::Read(py::handle given) {
  const auto read = ReadValue(given);
  if (read) value = *read;
  return read.has_value();
}
bool Argument<SAFEARRAY*>::Read(py::handle given) {
  // Texts and bytes are sequences too, and would fall apart into single letters or numbers.
  if (!PySequence_Check(given.ptr()) || py::isinstance<py::str>(given) || py::isinstance<py::bytes>(given))
    return false;
  for (const py::object element : py::reinterpret_borrow<py::sequence>(given)) {
    const auto value = ReadValue(element);
    if (!value) return false;
    array.values.push_back(*value);
  }
  return true;
}

// ---- Given back ----

py::object Argument<BSTR*>::Give() const {
  return text ? py::str(VekUnicodeString().BuildFromBSTR(text).ToStdString()) : py::object(py::none());
}

py::object Argument<SAFEARRAY**>::Give() const {
  if (!array) return py::none();
  py::list list;
  for (const VARIANT& value : array->values) {
    VekBaseUnknown_var object;
    VekUnicodeString text;
    double number = 0;
    // Numbers of each kind are read as a double, so 3 arrives as 3.0. A value that fits none of
    // the three is left out, which makes the list shorter than the array.
    if (SUCCEEDED(value.GetObject(object)))
      list.append(ToPython(object));
    else if (SUCCEEDED(value.GetString(text)))
      list.append(py::str(text.ToStdString()));
    else if (SUCCEEDED(value.GetDouble(number)))
      list.append(number);
  }
  return list;
}
