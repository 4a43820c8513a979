#include <Standard_Failure.hxx>
#include <filesystem>
#include <fstream>

#include "platform/features/feature.h"
#include "platform/part/modeling.h"
#include "platform/products/assembly.h"
#include "platform/products/separate_process.h"
#include "platform/products/step_common.h"
#include "platform/products/step_content.h"
#include "platform/runtime/errors.h"

using vek::step::Content;
using vek::step::Throw;

namespace {

// What the kernel would only call unreadable is told apart here.
void CheckFile(const VekUnicodeString& path) {
  std::error_code error;
  std::filesystem::path file = path.ToStdString();
  if (!std::filesystem::exists(file, error)) Throw("FileMissing", {path});
  // Asked first: opening a pipe waits for whoever writes into it.
  if (!std::filesystem::is_regular_file(file, error)) Throw("FileUnreadable", {path});
  std::ifstream in(file, std::ios::binary);
  if (!in) Throw("FileUnreadable", {path});
  auto size = static_cast<std::streamoff>(std::filesystem::file_size(file, error));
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
Content ReadSafely(const VekUnicodeString& path) {
  const std::string file = path.ToStdString();
  std::error_code error;
  const std::optional<std::string> bytes =
      vek::RunApart(vek::step::LimitReading(std::filesystem::file_size(file, error)),
                    [&] { return ToBytes(vek::step::ReadContent(file)); });
  if (!bytes) Throw("FileDamaged", {path});
  try {
    return vek::step::FromBytes(*bytes);
  } catch (const Standard_Failure&) {
    Throw("FileDamaged", {path});
  }
}

// ---- Products ----

class ProductBuilder {
 public:
  VekDocument_var Build(const Content& content, const VekUnicodeString& fileName) {
    for (const Content::Product& product : content.products)
      built_.push_back(product.instances.empty() ? MakePart(product) : MakeAssembly(product));
    // Several products side by side get one that holds them.
    if (content.roots.size() > 1) {
      VekIPrdObject_var all = VekProductServices::CreateProduct(document_, fileName);
      for (int root : content.roots) VekProductServices::AddInstance(all, built_[root], {});
    }
    return document_;
  }

 private:
  VekIPrdObject_var MakePart(const Content::Product& content) {
    VekUnicodeString name = content.name;
    VekDocument_var part = VekPartServices::CreatePart(name);
    for (const Content::Solid& solid : content.solids) {
      VekSolidColors colors = content.colors;
      if (solid.color) colors.all = solid.color;
      VekImportSolid(part, solid.shape, colors);
    }
    VekIPrtContainer_var(part->GetSpecContainer())->GetPart()->Update();
    VekIPrdObject_var product = VekProductServices::CreateProduct(document_, name);
    VekProductServices::AddRepresentation(product, part);
    return product;
  }

  VekIPrdObject_var MakeAssembly(const Content::Product& content) {
    VekIPrdObject_var assembly = VekProductServices::CreateProduct(document_, content.name);
    for (const Content::Instance& instance : content.instances) {
      const VekIPrdObject_var placed = VekProductServices::AddInstance(assembly, built_[instance.product],
                                                                       instance.position, instance.name);
      if (instance.color) VekProductServices::SetLooks(placed, HandedDown(VekGetLooks(*instance.color)));
    }
    return assembly;
  }

  // To all that stands below.
  static VekVisPropertiesValues HandedDown(VekVisPropertiesValues looks) {
    unsigned red = 0, green = 0, blue = 0, opacity = 0;
    if (SUCCEEDED(looks.GetColor(red, green, blue))) looks.SetColor(red, green, blue, 1);
    if (SUCCEEDED(looks.GetOpacity(opacity))) looks.SetOpacity(opacity, 1);
    return looks;
  }

  VekDocument_var document_ = VekProductServices::CreateDocument();
  std::vector<VekIPrdObject_var> built_;
};

}  // namespace

VekDocument_var VekReadStep(const VekUnicodeString& path, std::vector<VekUnicodeString>* remarks) {
  CheckFile(path);
  const Content content = ReadSafely(path);
  std::vector<VekUnicodeString> told;
  for (const auto& [key, about] : content.remarks) {
    const VekUnicodeString name = about;
    told.push_back(VekMsgCatalog::BuildMessage("VekProducts", key, &name, 1, key));
  }
  if (remarks) remarks->insert(remarks->end(), told.begin(), told.end());
  if (!content.problem.empty()) Throw(content.problem.c_str(), {path, told.empty() ? "" : told.back()});
  return ProductBuilder().Build(content, std::filesystem::path(path.ToStdString()).stem().string());
}
