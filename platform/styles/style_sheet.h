// What a file of a standard or view style says.
//
//   <standard category="generativeparameters" name="MyStyle">
//     <group name="Drafting">
//       <group name="Generate">
//         <text name="Fillets">Symbolic</text>
//         <integer name="LevelOfDetail">4</integer>
//         <real name="Step">5.0</real>
//         <color name="Color">255 0 0</color>
//
// Values are found by the names of their groups and their own, joined by dots. A name that occurs several
// times in a group is a list.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

#include "platform/runtime/values.h"

struct VekStyleValue {
  std::variant<int, double, VekUnicodeString, std::array<int, 3>> value;

  // Null when the value is of another type. Numbers without fraction serve as reals too.
  template <class T>
  const T* As() const {
    return std::get_if<T>(&value);
  }
  bool Read(int& out) const;
  bool Read(double& out) const;
  bool Read(VekUnicodeString& out) const;
  bool Read(std::array<int, 3>& out) const;
};

class VekStyleSheet {
 public:
  // Null, with a sentence that says what is wrong and in which line, for a text that is no such file.
  static std::shared_ptr<const VekStyleSheet> Parse(const std::string& xml, const VekUnicodeString& file,
                                                    VekUnicodeString& problem);

  const VekUnicodeString& GetCategory() const { return category_; }
  const VekUnicodeString& GetName() const { return name_; }
  // The text that it was read from.
  const std::string& GetSource() const { return source_; }

  // Positions count from 1. Null when there is no such value.
  const VekStyleValue* Find(const std::string& path, int position = 1) const;
  int GetNumberOf(const std::string& path) const;
  // Names of what stands in a group, in order; a list repeats its name.
  const std::vector<std::string>& GetNames(const std::string& group) const;

  // For sheets that are put together in memory.
  void Set(const std::string& path, VekStyleValue value) { values_[path] = {std::move(value)}; }

 private:
  struct Reader;

  VekUnicodeString category_, name_;
  std::string source_;
  std::unordered_map<std::string, std::vector<VekStyleValue>> values_;
  std::unordered_map<std::string, std::vector<std::string>> groups_;
};
