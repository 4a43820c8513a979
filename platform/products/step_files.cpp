#include "platform/products/step_files.h"

#include <Standard_Failure.hxx>
#include <filesystem>
#include <fstream>
#include <map>

#include "platform/products/separate_process.h"
#include "platform/products/step_common.h"
#include "platform/runtime/errors.h"

namespace vek::step {

namespace {

namespace fs = std::filesystem;

// What the kernel would only call unreadable is told apart here.
void CheckFile(const fs::path& file) {
  const VekUnicodeString path = file.string();
  std::error_code error;
  if (!fs::exists(file, error)) Throw("FileMissing", {path});
  // Asked first: opening a pipe waits for whoever writes into it.
  if (!fs::is_regular_file(file, error)) Throw("FileUnreadable", {path});
  std::ifstream in(file, std::ios::binary);
  if (!in) Throw("FileUnreadable", {path});
  auto size = static_cast<std::streamoff>(fs::file_size(file, error));
  if (size == 0) Throw("FileEmpty", {path});

  // Comments may stand before the first line and behind the last one.
  constexpr std::streamoff kEnough = 4096;
  std::string start(std::min(size, kEnough), ' '), end = start;
  in.read(start.data(), static_cast<std::streamsize>(start.size()));
  in.seekg(size - static_cast<std::streamoff>(end.size()));
  in.read(end.data(), static_cast<std::streamsize>(end.size()));
  if (start.find("ISO-10303-21") == std::string::npos) Throw("FileForeign", {path});
  if (end.find("END-ISO-10303-21") == std::string::npos) Throw("FileCut", {path});
}

// The kernel trusts the records of a file. Wrong ones make it crash, or search for ever: only another process
// may meet them.
Content ReadSafely(const std::string& file) {
  std::error_code error;
  const std::optional<std::string> bytes =
      RunApart(LimitReading(fs::file_size(file, error)), [&] { return ToBytes(ReadContent(file)); });
  if (!bytes) Throw("FileDamaged", {file});
  try {
    return FromBytes(*bytes);
  } catch (const Standard_Failure&) {
    Throw("FileDamaged", {file});
  }
}

// Each file has a process of its own, so a damaged one spoils no other.
class Gatherer {
 public:
  explicit Gatherer(std::vector<VekUnicodeString>& remarks) : remarks_(remarks) {}

  Content Gather(const std::string& path) {
    all_.roots = AddFile(path);
    if (!all_.roots.empty()) return std::move(all_);
    std::string reasons;
    for (const VekUnicodeString& remark : remarks_)
      reasons += (reasons.empty() ? "" : " ") + remark.ToStdString();
    Throw("NoSoundSolid", {path, reasons});
  }

 private:
  // By their position among all. Several where a file has no product that holds them together.
  using Products = std::vector<int>;

  // Its roots.
  Products AddFile(const fs::path& path) {
    CheckFile(path);
    std::error_code error;
    files_.try_emplace(fs::canonical(path, error));
    Content content = ReadSafely(path.string());
    for (const auto& [key, about] : content.remarks) {
      const VekUnicodeString name = about;
      remarks_.push_back(VekMsgCatalog::BuildMessage("VekProducts", key, &name, 1, key));
    }
    if (!content.problem.empty())
      Throw(content.problem.c_str(), {path.string(), remarks_.empty() ? "" : remarks_.back()});
    std::vector<Products> added;
    for (Content::Product& product : content.products)
      added.push_back(product.file.empty() ? AddProduct(std::move(product), added)
                                           : AddPartFile(FindFile(path, product.file)));
    Products roots;
    for (int root : content.roots) roots.insert(roots.end(), added[root].begin(), added[root].end());
    return roots;
  }

  // Nothing when all that it places is missing.
  Products AddProduct(Content::Product product, const std::vector<Products>& added) {
    for (const Content::Instance& instance : std::exchange(product.instances, {})) {
      for (int placed : added[instance.product]) {
        product.instances.push_back(instance);
        product.instances.back().product = placed;
      }
    }
    if (product.solids.empty() && product.instances.empty()) return {};
    all_.products.push_back(std::move(product));
    return {static_cast<int>(all_.products.size()) - 1};
  }

  // Beside the assembly; or beside what it is a link to, when only the assembly is one.
  static fs::path FindFile(const fs::path& assembly, const std::string& name) {
    std::error_code error;
    const fs::path file = assembly.parent_path() / name;
    const fs::path other = fs::canonical(assembly, error).parent_path() / name;
    return fs::exists(file, error) || !fs::exists(other, error) ? file : other;
  }

  Products AddPartFile(const fs::path& path) {
    std::error_code error;
    const fs::path file = fs::weakly_canonical(path, error);
    if (const auto known = files_.find(file); known != files_.end()) return known->second;
    try {
      files_[file] = AddFile(path);
    } catch (const VekErrorPtr<VekError>& problem) {
      const VekUnicodeString key = problem->GetMsgId(), name = path.string();
      if (key == "FileMissing")
        remarks_.push_back(VekMsgCatalog::BuildMessage("VekProducts", "PartFileMissing", &name, 1));
      else if (key != "NoShape")  // some programs write parts without any
        remarks_.push_back(problem->GetNLSMessage());
    }
    return files_[file];
  }

  std::vector<VekUnicodeString>& remarks_;
  Content all_;
  std::map<fs::path, Products> files_;  // with their roots: none yet while one is read, should it hold itself
};

}  // namespace

Content ReadFiles(const VekUnicodeString& path, std::vector<VekUnicodeString>& remarks) {
  return Gatherer(remarks).Gather(path.ToStdString());
}

}  // namespace vek::step
