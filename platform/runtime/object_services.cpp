#include "platform/runtime/object_services.h"

#include "platform/runtime/documents.h"

VekFormat* VekFormat::Find(const char* name) {
  static VekFormat formats[] = {VekFormat("VekPrtCont"), VekFormat("VekDrwCont"), VekFormat("Vek2DLDrwCont"),
                                VekFormat("VekTPSDrwCont")};
  for (VekFormat& format : formats)
    if (format.GetName() == name) return &format;
  return nullptr;
}

// ---- VekBaseUnknown_Associations ----

void VekBaseUnknown_Associations::SetAssociation(VekBaseUnknown* source, VekBaseUnknown* copy) {
  if (!source) return;
  auto [known, isNew] = bySource_.try_emplace(source->GetImpl(0), pairs_.size());
  if (isNew) pairs_.emplace_back();
  Pair& pair = pairs_[known->second];
  if (pair.copy) byCopy_.erase(pair.copy->GetImpl(0));
  pair = {source, copy};
  if (copy) byCopy_[copy->GetImpl(0)] = known->second;
}

VekBaseUnknown* VekBaseUnknown_Associations::GetAssociated(VekBaseUnknown* source) const {
  auto known = source ? bySource_.find(source->GetImpl(0)) : bySource_.end();
  return known == bySource_.end() ? nullptr : pairs_[known->second].copy.Get();
}

bool VekBaseUnknown_Associations::IsAssociated(VekBaseUnknown* source) const {
  return source && bySource_.contains(source->GetImpl(0));
}

VekBaseUnknown* VekBaseUnknown_Associations::WasAssociatedTo(VekBaseUnknown* copy) const {
  auto known = copy ? byCopy_.find(copy->GetImpl(0)) : byCopy_.end();
  return known == byCopy_.end() ? nullptr : pairs_[known->second].source.Get();
}

VekListValVekBaseUnknown_var VekBaseUnknown_Associations::GetIsAssociatedTo() const {
  VekListValVekBaseUnknown_var copies;
  for (const Pair& pair : pairs_)
    if (pair.copy) copies.Append(pair.copy);
  return copies;
}

// ---- The running copy ----

static unsigned theCCPType = 0;
unsigned VekCCP_global_services::GetCCPType() {
  return theCCPType;
}
void VekCCP_global_services::SetCCPType(unsigned type) {
  theCCPType = type;
}

static VekDocument* theSourceDocument = nullptr;
VekDocument* VekGetSourceDocument() {
  return theSourceDocument;
}
VekPasteSource::VekPasteSource(VekDocument* document) : outer_(std::exchange(theSourceDocument, document)) {}
VekPasteSource::~VekPasteSource() {
  theSourceDocument = outer_;
}

// ---- Formats and documents ----

static VekUnicodeString NativeFormat(VekDocument* document) {
  if (!document) return {};
  return document->GetType() == "VekDrawing" ? "VekDrwCont" : "VekPrtCont";
}

int VekDbiCCPToolbox::IsFormatNative(VekBaseUnknown* object, VekFormat* format) {
  VekILinkableObject_var linkable = object;
  return linkable && format && format->GetName() == NativeFormat(linkable->GetDocument());
}

VekIContainer* VekGetApplicativeContainer(VekDocument* document, const char* kind, const IID& iid) {
  if (!document) return nullptr;
  VekIContainer_var container = document->GetContainer(kind);
  if (!container && NativeFormat(document) == kind) container = document->GetSpecContainer();
  void* answer = nullptr;
  if (!container || FAILED(container->QueryInterface(iid, &answer))) return nullptr;
  VekIContainer_var asked;
  *asked.Receive() = container;  // the reference that came with the answer
  return container;
}
