#include "host/kept_drawing.h"

#include <unistd.h>

#include <cctype>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <set>

#include "host/new_folder.h"
#include "host/refusal.h"
#include "platform/drafting/drawing_model.h"
#include "platform/products/structure.h"
#include "platform/runtime/document_file.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/new_file.h"

namespace fs = std::filesystem;

static constexpr const char* kSheets = "sheets";

[[noreturn]] static void RefuseFolder(const std::string& folder, int reason) {
  throw Refusal("The drawing can't be kept in " + folder + ": " + std::strerror(reason) +
                ". Choose another folder.");
}

// Through links.
static fs::path FindPlace(const std::string& folder) {
  std::error_code error;
  const fs::path place = fs::weakly_canonical(fs::absolute(folder, error), error);
  if (error) RefuseFolder(folder, error.value());
  return place;
}

// As SaveAll names them, and what is left of sheets whose program was killed as it mended them.
static bool IsOfDrawing(const fs::path& file) {
  const std::string name = file.filename();
  std::error_code error;
  if (name.starts_with(std::string(kSheets) + vek::kTemporary)) return fs::is_regular_file(file, error);
  return IsDocumentFile(file) && (name == kSheets || name == kKeptProduct || std::isdigit(name[0]));
}

// Another program may put its drawing there just now: then files go, and others come.
static bool IsStrange(const fs::path& file) {
  std::error_code error;
  return !IsOfDrawing(file) && fs::exists(fs::symlink_status(file, error)) && !IsOfDrawing(file);
}

// Whoever protects a drawing wants to keep it, though its folder could be moved aside. What can't be read may
// be anything.
static void CheckMayBeReplaced(const fs::path& file, const std::string& folder) {
  if (access(file.c_str(), R_OK | W_OK) != 0 && errno != ENOENT) RefuseFolder(folder, errno);
}

void CheckDrawingFolder(const std::string& folder) {
  const fs::path place = FindPlace(folder);
  if (NewFolder(place).GetName().empty()) RefuseFolder(folder, errno);
  std::error_code error;
  if (!fs::exists(place, error)) return;
  CheckMayBeReplaced(place, folder);
  for (fs::directory_iterator file(place, error), end; !error && file != end; file.increment(error)) {
    CheckMayBeReplaced(*file, folder);
    if (IsStrange(*file))
      throw Refusal(folder + " holds other files, which would be lost. Choose another name for the drawing.");
  }
  if (error) RefuseFolder(folder, error.value());
}

// Numbers keep parts of the same name apart. Memory sticks and Windows take no name with one of these signs.
static std::string NameFile(const VekBaseUnknown_var& part, std::size_t number) {
  constexpr std::size_t kLongest = 100;
  std::string name = VekIAlias_var(part)->GetAlias().ToStdString();
  for (char& letter : name)
    if (std::strchr("/\\:*?\"<>|", letter) || static_cast<unsigned char>(letter) < ' ') letter = '_';
  if (name.size() > kLongest) {
    std::size_t end = kLongest;
    while (end > 0 && (name[end] & 0xC0) == 0x80) --end;  // within a letter
    name.resize(end);
  }
  return std::to_string(number) + " " + name + ".part";
}

// Links note where their targets are saved: these come first.
static void SaveAll(const VekDocument_var& drawing, const VekIPrdObject_var& model, const fs::path& folder) {
  VekDocument* product = VekILinkableObject_var(model)->GetDocument();
  std::set<VekDocument*> parts;
  for (const VekContainer_var& container : product->GetContainers())
    for (const VekBaseUnknown_var& part :
         container->ListMembersHere(VekIPsiRepresentationReference::ClassName())) {
      VekDocument* document = VekILinkableObject_var(part)->GetDocument();
      if (document && parts.insert(document).second)
        document->Save((folder / NameFile(part, parts.size())).c_str());
    }
  product->Save((folder / kKeptProduct).c_str());
  drawing->Save((folder / kSheets).c_str());
}

void KeepDrawing(const VekDocument_var& drawing, const VekIPrdObject_var& model, const std::string& folder) {
  CheckDrawingFolder(folder);
  NewFolder complete(FindPlace(folder));
  if (complete.GetName().empty()) RefuseFolder(folder, errno);
  try {
    SaveAll(drawing, model, complete.GetName());
  } catch (const VekErrorPtr<VekDocumentError>& error) {  // names a folder that nobody knows
    std::string reason = error->GetNLSMessage().ToStdString();
    if (const std::size_t at = reason.find(complete.GetName()); at != std::string::npos)
      reason.replace(at, complete.GetName().size(), folder);
    throw Refusal(reason);
  }
  if (const std::error_code error = complete.TakePlace()) RefuseFolder(folder, error.value());
}

VekDocument_var OpenKeptDrawing(const std::string& folder) {
  const fs::path sheets = fs::path(folder) / kSheets;
  std::error_code error;
  const VekDocument_var document = fs::exists(sheets, error) ? VekDocument::Open(sheets.c_str()) : nullptr;
  const VekIDrawing_var drawing = VekGetDrawing(document);
  if (!drawing || drawing->GetSheets().Size() == 0)
    throw Refusal(folder + " holds no drawing. Choose a model, or a folder in which a drawing was kept.");
  return document;
}
