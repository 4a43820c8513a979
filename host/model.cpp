#include "host/model.h"

#include <cstdio>

#include "host/annotations.h"
#include "host/refusal.h"
#include "platform/runtime/document_file.h"

Model::Model(const std::string& path) {
  if (path.empty()) {
    example = std::make_unique<Bracket>();
    Annotate(*example);
    Show(example->document);
  } else if (IsDocumentFile(path)) {
    Open(path);
  } else {
    ReadStep(path);
  }
}

void Model::ReadStep(const std::string& path) {
  std::vector<VekUnicodeString> remarks;
  document = VekReadStep(path.c_str(), &remarks);
  root = VekProductServices::GetRoot(document);
  for (const VekUnicodeString& remark : remarks) std::fprintf(stderr, "%s\n", remark.ConvertToChar());
}

void Model::Open(const std::string& path) {
  const VekDocument_var saved = VekDocument::Open(path);
  if (saved->GetType() == "VekPart") {
    Show(saved);
  } else if (saved->GetType() == "VekProduct") {
    document = saved;
    root = VekProductServices::GetRoot(saved);
  }
  if (!root) throw Refusal(path + " holds no model. Choose a STEP file, or a saved part or product.");

  std::string missing;
  for (const VekUnicodeString& part : VekProductServices::ListMissingParts(root))
    missing += (missing.empty() ? "" : ", ") + part.ToStdString();
  if (!missing.empty())
    throw Refusal(path + " needs parts that are missing, damaged or not yours to read: " + missing +
                  ". Put them into its folder, then draw it again.");
}

// Drawings show products only.
void Model::Show(const VekDocument_var& part) {
  const VekIPrtContainer_var features = part->GetSpecContainer();
  const VekISpecObject_var feature = features ? features->GetPart() : nullptr;
  if (!feature) return;
  document = VekProductServices::CreateDocument();
  root = VekProductServices::CreateProduct(document, feature->GetDisplayName());
  VekProductServices::AddRepresentation(root, part);
}
