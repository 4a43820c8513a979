/*
 * Turns the XML of a standard or view style into typed values that are looked up by dotted path.
 * Parse loads the text with pugixml and lets a Reader walk it depth first, Root to Group to Value,
 * filling two maps of the sheet: values by full path, and child names by group path. The first
 * failure writes the problem, returns false through each level and discards the half-filled sheet,
 * so callers get a complete one or null. After that, lookups only read the maps, and the Read
 * overloads copy a value out when its type fits.
 */
#include "platform/styles/style_sheet.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <pugixml.hpp>

#include "platform/runtime/errors.h"

// ---- Values ----

bool VekStyleValue::Read(int& out) const {
  // A real is not rounded to fit: 5.0 read as an integer returns false and leaves the output as it
  // was.
  const int* number = As<int>();
  if (number) out = *number;
  return number;
}

bool VekStyleValue::Read(double& out) const {
  if (const double* real = As<double>()) {
    out = *real;
    return true;
  }
  // Widens an integer, so a 4 in the file arrives as 4.0.
  const int* number = As<int>();
  if (number) out = *number;
  return number;
}

bool VekStyleValue::Read(VekUnicodeString& out) const {
  const VekUnicodeString* text = As<VekUnicodeString>();
  if (text) out = *text;
  return text;
}

bool VekStyleValue::Read(std::array<int, 3>& out) const {
  const std::array<int, 3>* color = As<std::array<int, 3>>();
  if (color) out = *color;
  return color;
}

// ---- Reading ----

static std::string Join(const std::string& group, const std::string& name) {
  // The root's path is empty, so its children become "Drafting" and not ".Drafting".
  return group.empty() ? name : group + "." + name;
}

// The whole text as so many numbers separated by blanks.
template <class Number>
static bool ReadNumbers(const char* text, Number* numbers, int count) {
  const char* end = text + std::strlen(text);
  auto skip = [&] { text = std::find_if(text, end, [](char c) { return !std::strchr(" \t\r\n", c); }); };
  for (int i = 0; i < count; ++i) {
    skip();
    // from_chars skips no blanks itself, hence the skip before each number. It does accept "inf"
    // and "nan" for reals, which the finite test turns away.
    auto [next, error] = std::from_chars(text, end, numbers[i]);
    if (error != std::errc() || !std::isfinite(static_cast<double>(numbers[i]))) return false;
    text = next;
  }
  skip();
  // Leftover text fails the value: "1.5" read as an integer stops after 1 with ".5" remaining.
  return text == end;
}

// Walks the tree of one file, and stops at the first thing that is wrong.
struct VekStyleSheet::Reader {
  VekStyleSheet& sheet;
  const std::string& xml;
  const VekUnicodeString& file;
  VekUnicodeString& problem;

  bool Fail(std::ptrdiff_t offset, const char* key, const char* what = "") {
    auto line =
        1 + std::count(xml.begin(), xml.begin() + std::clamp<std::ptrdiff_t>(offset, 0, xml.size()), '\n');
    const VekUnicodeString parameters[] = {file, VekUnicodeString(std::to_string(line)), what};
    problem = VekMsgCatalog::BuildMessage("VekStandards", key, parameters, 3, key);
    return false;
  }

  bool Root(const pugi::xml_document& document) {
    pugi::xml_node root = document.child("standard");
    sheet.category_ = root.attribute("category").value();
    sheet.name_ = root.attribute("name").value();
    // pugixml answers empty strings for a missing node, so the reads above need no check of their
    // own.
    if (!root || sheet.category_.IsEmpty() || sheet.name_.IsEmpty())
      return Fail(document.first_child().offset_debug(), "NoStandard");
    // Names stand for files elsewhere.
    for (const VekUnicodeString* name : {&sheet.category_, &sheet.name_})
      if (name->ToStdString().find_first_of("/\\:") != std::string::npos)
        return Fail(root.offset_debug(), "BadName", name->ConvertToChar());
    return Group(root, "", 0);
  }

  bool Group(const pugi::xml_node& group, const std::string& path, int depth) {
    constexpr int kDeepest = 50;
    // Bounds the recursion, and so the stack, for any input. The root is depth 0, so 50 nested
    // groups pass and the 51st fails.
    if (depth > kDeepest) return Fail(group.offset_debug(), "TooDeep");
    for (const pugi::xml_node& node : group.children()) {
      if (node.type() != pugi::node_element) continue;
      std::string name = node.attribute("name").value();
      if (name.empty()) return Fail(node.offset_debug(), "NoName", node.name());
      // Two groups of the same name share one path, so their contents merge in file order.
      sheet.groups_[path].push_back(name);
      bool read = !std::strcmp(node.name(), "group") ? Group(node, Join(path, name), depth + 1)
                                                     : Value(node, Join(path, name));
      if (!read) return false;
    }
    return true;
  }

  bool Value(const pugi::xml_node& node, const std::string& path) {
    // Gives "" for an element without text: a valid empty text, but a bad number.
    const char *kind = node.name(), *text = node.child_value();
    VekStyleValue read;
    bool good = true;
    if (!std::strcmp(kind, "text"))
      read.value = VekUnicodeString(text);
    else if (!std::strcmp(kind, "integer"))
      good = ReadNumbers(text, &read.value.emplace<int>(), 1);
    else if (!std::strcmp(kind, "real"))
      good = ReadNumbers(text, &read.value.emplace<double>(), 1);
    else if (!std::strcmp(kind, "color"))
      good = ReadNumbers(text, read.value.emplace<std::array<int, 3>>().data(), 3);
    else
      return Fail(node.offset_debug(), "UnknownElement", kind);
    if (!good) return Fail(node.offset_debug(), "BadValue", path.c_str());
    // Appending makes repeated names a list, where the second one read is position 2.
    sheet.values_[path].push_back(std::move(read));
    return true;
  }
};

std::shared_ptr<const VekStyleSheet> VekStyleSheet::Parse(const std::string& xml,
                                                          const VekUnicodeString& file,
                                                          VekUnicodeString& problem) {
  auto sheet = std::make_shared<VekStyleSheet>();
  Reader reader{*sheet, xml, file, problem};
  pugi::xml_document document;
  pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
  if (!result) {
    reader.Fail(result.offset, "BadXml", result.description());
    return nullptr;
  }
  if (!reader.Root(document)) return nullptr;
  sheet->source_ = xml;
  return sheet;
}

// ---- Looking up ----

const VekStyleValue* VekStyleSheet::Find(const std::string& path, int position) const {
  auto found = values_.find(path);
  // With three values, positions 1 to 3 are found, while 0 and 4 give null.
  if (found == values_.end() || position < 1 || position > static_cast<int>(found->second.size()))
    return nullptr;
  return &found->second[position - 1];
}

int VekStyleSheet::GetNumberOf(const std::string& path) const {
  auto found = values_.find(path);
  return found == values_.end() ? 0 : static_cast<int>(found->second.size());
}

const std::vector<std::string>& VekStyleSheet::GetNames(const std::string& group) const {
  // Outlives the call because a reference to it is returned. An empty group gets it as well as an
  // unknown one, and so do paths filled only through Set, which records no names.
  static const std::vector<std::string> none;
  auto found = groups_.find(group);
  return found == groups_.end() ? none : found->second;
}
