#include "platform/runtime/documents.h"

#include <filesystem>
#include <random>

#include "platform/runtime/bytes.h"
#include "platform/runtime/document_file.h"
#include "platform/runtime/system.h"

VEK_EXTENSION(VekContainer, VekStandalone, VekNull)
VEK_ANSWERS(VekContainer, VekIContainer)
VEK_ANSWERS(VekContainer, VekILinkableObject)
VEK_ANSWERS(VekContainer, VekIContainerOfDocument)
VEK_EXTENSION(VekDocumentError, VekStandalone, VekNull)
VEK_EXTENSION(VekDocument, VekStandalone, VekNull)
VEK_ANSWERS(VekDocument, VekInit)
VEK_ANSWERS(VekDocument, VekIContainerOfDocument)
VEK_ANSWERS(VekDocument, VekICompoundContainer)
VEK_EXTENSION(VekEOmbProperty, VekStandalone, VekNull)
VEK_ANSWERS(VekEOmbProperty, VekIProperty)

VekIContainer_var VekContainer::GetResultContainer() {
  if (document_) return document_->GetResultContainer();
  return GetRole() == Result ? this : nullptr;
}
VekIContainer_var VekContainer::GetSpecContainer() {
  if (document_) return document_->GetSpecContainer();
  return GetRole() == Specification ? this : nullptr;
}

VekDocumentError::VekDocumentError(const char* key, std::vector<VekUnicodeString> parameters)
    : VekError(key, "VekDocument") {
  SetNLSParameterList(std::move(parameters));
}

// ---- VekDocument ----

// In the order of opening: of two copies, links lead to the one that was there first.
static std::vector<VekDocument*>& OpenDocuments() {
  static auto& documents = *new std::vector<VekDocument*>;
  return documents;
}

static VekUnicodeString NewIdentifier() {
  std::random_device random;
  char text[33];
  std::snprintf(text, sizeof text, "%08x%08x%08x%08x", random(), random(), random(), random());
  return text;
}

static std::string Canonical(const VekUnicodeString& path) {
  std::error_code error;
  std::filesystem::path canonical = std::filesystem::weakly_canonical(path.ToStdString(), error);
  return error ? path.ToStdString() : canonical.string();
}

VekDocument::VekDocument(const char* type)
    : kind_(VekLateType::KindOf(type, MetaObject())), identifier_(NewIdentifier()) {
  if (!VekHasResources()) VekThrow(new VekDocumentError("MissingResources"));
  OpenDocuments().push_back(this);
}

VekDocument::~VekDocument() {
  std::erase(OpenDocuments(), this);
  for (const VekContainer_var& container : containers_) container->document_ = nullptr;
}

VekUnicodeString VekDocument::GetType() const {
  return IsA();
}

void VekDocument::AddContainer(const VekContainer_var& container) {
  container->document_ = this;
  containers_.push_back(container);
}

HRESULT VekDocument::GetCompoundContainer(VekICompoundContainer** container) {
  return VekICompoundContainer_var(this).GiveTo(container);
}

VekIContainer* VekDocument::GetContainer(const char* kind) {
  for (const VekContainer_var& container : containers_)
    if (container->IsAKindOf(kind)) return container;
  return nullptr;
}

VekIContainer* VekDocument::GetRootContainer(const char* interfaceName) {
  if (containers_.empty()) return nullptr;
  VekBaseUnknown_var answer;
  *answer.Receive() = containers_.front()->QueryInterface(interfaceName);
  return answer ? containers_.front().Get() : nullptr;
}

VekIContainer_var VekDocument::FindRole(VekContainer::Role role) {
  for (const VekContainer_var& container : containers_)
    if (container->GetRole() == role) return container;
  return nullptr;
}

// Links to what was away keep the path that they had in an earlier folder, but hardly in so many.
static std::vector<std::string> WithFolder(std::vector<std::string> folders, const std::string& folder) {
  constexpr std::size_t kMost = 8;
  std::erase(folders, folder);
  folders.insert(folders.begin(), folder);
  if (folders.size() > kMost) folders.resize(kMost);
  return folders;
}

// The first section names the document and counts the others, whose kinds are the classes of the containers.
// The folders came later: older documents have none.
void VekDocument::Save(const VekUnicodeString& path) {
  const std::vector<std::string> folders =
      WithFolder(folders_, std::filesystem::path(Canonical(path)).parent_path());
  VekByteWriter header;
  header.Text(identifier_.ToStdString());
  header.Number(containers_.size());
  header.Number(folders.size());
  for (const std::string& folder : folders) header.Text(folder);
  std::vector<DocumentSection> sections = {{GetType().ToStdString(), header.Take()}};
  for (const VekContainer_var& container : containers_)
    sections.push_back({container->GetMetaObject()->GetName(), container->Save()});
  WriteDocumentFile(path.ToStdString(), sections);
  path_ = Canonical(path);
  folders_ = folders;
}

// Only containers are made by a name that comes from a file.
static VekContainer_var MakeContainer(const std::string& kind) {
  VekMetaClass* known = VekMetaClass::Find(kind.c_str());
  if (!known || !known->IsAKindOf(VekContainer::ClassName())) return nullptr;
  VekContainer_var container;
  VekInstantiateComponent(kind.c_str(), VekContainer::ClassId(), container.ReceiveAny());
  return container;
}

VekDocument_var VekDocument::Open(const VekUnicodeString& path) {
  std::string canonical = Canonical(path);
  for (VekDocument* open : OpenDocuments())
    if (open->path_ == canonical && !canonical.empty()) return open;

  std::vector<DocumentSection> sections = ReadDocumentFile(path.ToStdString());
  try {
    VekDocument_var document = new VekDocument(sections.front().kind.c_str());
    VekByteReader header(sections.front().bytes);
    document->identifier_ = std::string(header.Text());
    if (header.Number() != sections.size() - 1) VekByteReader::ThrowDamaged();
    if (!header.AtEnd())
      for (std::size_t i = header.Count(); i > 0; --i) document->folders_.emplace_back(header.Text());
    for (std::size_t i = 1; i < sections.size(); ++i) {
      VekContainer_var container = MakeContainer(sections[i].kind);
      if (!container) VekThrow(new VekDocumentError("UnknownContent", {path, sections[i].kind}));
      document->AddContainer(container);
      container->Load(std::move(sections[i].bytes));
    }
    for (const VekContainer_var& container : document->containers_) container->AfterLoad();
    document->path_ = canonical;
    return document;
  } catch (const VekErrorPtr<VekDocumentError>& error) {
    if (error->GetNbNLSParameters() == 0) error->SetNLSParameters(1, path);  // a container knows no path
    throw;
  }
}

VekDocument* VekDocument::FindOpen(const VekUnicodeString& identifier) {
  for (VekDocument* open : OpenDocuments())
    if (open->identifier_ == identifier) return open;
  return nullptr;
}

// Null when the file is gone, damaged or another document.
static VekDocument_var OpenIfItIs(const VekUnicodeString& identifier, const std::string& path) {
  try {
    std::string header = ReadDocumentFile(path, 1).front().bytes;
    if (identifier == std::string(VekByteReader(header).Text())) return VekDocument::Open(path);
  } catch (const VekErrorPtr<VekDocumentError>&) {
  }
  return nullptr;
}

VekDocument* VekDocument::FindLinkedDocument(const VekUnicodeString& identifier,
                                             const VekUnicodeString& path) {
  if (VekDocument* open = FindOpen(identifier)) return open;
  std::filesystem::path seen = path.ToStdString();
  if (seen.empty()) return nullptr;
  // Whoever copies or moves a folder wants the links to stay in it.
  const std::filesystem::path folder = std::filesystem::path(path_.ToStdString()).parent_path();
  std::vector<std::filesystem::path> candidates;
  for (const std::string& before : folders_)
    candidates.push_back((folder / seen.lexically_relative(before)).lexically_normal());
  candidates.push_back(folder / seen.filename());
  candidates.push_back(seen);
  for (const std::filesystem::path& candidate : candidates) {
    VekDocument_var document = OpenIfItIs(identifier, candidate);
    if (!document) continue;
    linked_.push_back(document);
    return document;
  }
  return nullptr;
}

// ---- Descendants and properties ----

HRESULT VekDbiProtectedServices::GetAllChildrenLike(VekBaseUnknown* feature, const char* interfaceName,
                                                    VekListValVekISpecObject_var& children) {
  VekIDescendants_var descendants = feature;
  if (!descendants) return E_NOINTERFACE;
  descendants->GetAllChildren(interfaceName, children);
  return S_OK;
}

HRESULT VekEOmbProperty::GetProperty(const VekUnicodeString& name, CORBAAny& value) {
  auto known = properties_.find(name);
  if (known == properties_.end()) return E_FAIL;
  value = known->second;
  return S_OK;
}
HRESULT VekEOmbProperty::SetProperty(const VekUnicodeString& name, const CORBAAny& value) {
  properties_[name] = value;
  return S_OK;
}
HRESULT VekEOmbProperty::ListProperties(VekListValVekUnicodeString& names) {
  for (const auto& [name, value] : properties_) names.Append(name);
  return S_OK;
}
HRESULT VekEOmbProperty::RemoveProperty(const VekUnicodeString& name) {
  return properties_.erase(name) ? S_OK : E_FAIL;
}
