#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "platform/runtime/errors.h"
#include "platform/runtime/system.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "platform/styles/style_sheet.h"

namespace {

using Sheet = std::shared_ptr<const VekStyleSheet>;
using Key = std::pair<VekUnicodeString, VekUnicodeString>;  // category and name

// What was read so far. Null for a file that cannot be read, so that it is complained about once.
std::map<Key, Sheet>& Known() {
  static std::map<Key, Sheet>& known = *new std::map<Key, Sheet>;
  return known;
}

Sheet Read(const VekUnicodeString& path, VekUnicodeString& problem) {
  std::ifstream file(path.ToStdString(), std::ios::binary);
  std::ostringstream xml;
  if (file && xml << file.rdbuf())
    return VekStyleSheet::Parse(xml.str(), path, problem);  // a folder gives nothing
  problem = VekMsgCatalog::BuildMessage("VekStandards", "Missing", &path, 1, path);
  return nullptr;
}

std::set<VekUnicodeString> InFolder(const VekUnicodeString& category) {
  if (!(category == kStandards || category == kViewStyles)) return {};  // it becomes part of a path
  std::set<VekUnicodeString> names;
  std::unique_ptr<VekListValVekUnicodeString> files(
      VekStdServices::GetStandardFiles(category.ConvertToChar()));
  if (files)
    for (const VekUnicodeString& file : *files)
      names.insert(VekDftGVSToolbox::ConvertStandardToGVSNaming(file));
  return names;
}

}  // namespace

VekUnicodeString VekStandardFiles::Add(const VekUnicodeString& path) {
  VekUnicodeString problem;
  if (Sheet sheet = Read(path, problem)) Known()[{sheet->GetCategory(), sheet->GetName()}] = sheet;
  return problem;
}

VekListValVekUnicodeString VekStandardFiles::List(const VekUnicodeString& category) {
  std::set<VekUnicodeString> names = InFolder(category);
  for (const auto& [key, sheet] : Known())
    if (sheet && key.first == category) names.insert(key.second);
  VekListValVekUnicodeString list;
  for (const VekUnicodeString& name : names) list.Append(name);
  return list;
}

Sheet VekStandardFiles::Find(const VekUnicodeString& category, const VekUnicodeString& name) {
  Key key(category, name);
  auto known = Known().find(key);
  if (known != Known().end()) return known->second;
  // Only what the folder lists: a name may come from a drawing, and must not lead elsewhere.
  if (!InFolder(category).count(name)) return nullptr;
  VekUnicodeString problem;
  Sheet sheet = Read(VekGetResourceDirectory() + "standards/" + category + "/" + name + ".xml", problem);
  if (!sheet) VekSysLogError(problem.ConvertToChar());
  return Known()[key] = sheet;
}

VekUnicodeString VekDftGVSToolbox::ConvertStandardToGVSNaming(const VekUnicodeString& name) {
  int end = name.SearchSubString(".xml");
  return end < 0 ? name : name.SubString(0, end);
}
