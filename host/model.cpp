#include "host/model.h"

#include <cstdio>

#include "host/annotations.h"

Model::Model(const std::string& path) {
  std::vector<VekUnicodeString> remarks;
  if (path.empty()) {
    example = std::make_unique<Bracket>();
    Annotate(*example);
    document = VekProductServices::CreateDocument();
    root = VekProductServices::CreateProduct(document, "Bracket");
    VekProductServices::AddRepresentation(root, example->document);
  } else {
    document = VekReadStep(path.c_str(), &remarks);
    root = VekProductServices::GetRoot(document);
  }
  for (const VekUnicodeString& remark : remarks) std::fprintf(stderr, "%s\n", remark.ConvertToChar());
}
