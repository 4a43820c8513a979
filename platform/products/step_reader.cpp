#include <filesystem>

#include "platform/features/feature.h"
#include "platform/part/modeling.h"
#include "platform/products/assembly.h"
#include "platform/products/step_files.h"

using vek::step::Content;

namespace {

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
  std::vector<VekUnicodeString> told;
  const Content content = vek::step::ReadFiles(path, remarks ? *remarks : told);
  return ProductBuilder().Build(content, std::filesystem::path(path.ToStdString()).stem().string());
}
