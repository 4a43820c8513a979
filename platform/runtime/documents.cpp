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

// In the order of opening.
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

static std::string FolderOf(const VekUnicodeString& path) {
  return std::filesystem::path(path.ToStdString()).parent_path();
}

// Those that were never saved have no path.
static VekDocument* FindOpenAt(const std::string& canonical) {
  for (VekDocument* open : OpenDocuments())
    if (open->GetPath() == canonical && !canonical.empty()) return open;
  return nullptr;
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
  const std::string canonical = Canonical(path);
  if (const VekDocument* other = FindOpenAt(canonical); other && other != this)
    VekThrow(new VekDocumentError("Taken", {path}));
  const std::vector<std::string> folders = WithFolder(folders_, FolderOf(canonical));
  VekByteWriter header;
  header.Text(identifier_.ToStdString());
  header.Number(containers_.size());
  header.Number(folders.size());
  for (const std::string& folder : folders) header.Text(folder);
  std::vector<DocumentSection> sections = {{GetType().ToStdString(), header.Take()}};
  objectWithoutFile_.reset();
  for (const VekContainer_var& container : containers_)
    sections.push_back({container->GetMetaObject()->GetName(), container->Save()});
  if (objectWithoutFile_) VekThrow(new VekDocumentError("SaveOthersFirst", {path, *objectWithoutFile_}));
  WriteDocumentFile(path.ToStdString(), sections);
  if (path_ != canonical) KeepLinksToThis();
  path_ = canonical;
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
  if (VekDocument* open = FindOpenAt(canonical)) return open;

  std::vector<DocumentSection> sections = ReadDocumentFile(path.ToStdString());
  try {
    VekDocument_var document = new VekDocument(sections.front().kind.c_str());
    VekByteReader header(sections.front().bytes);
    document->identifier_ = std::string(header.Text());
    document->path_ = canonical;
    if (header.Number() != sections.size() - 1) VekByteReader::ThrowDamaged();
    if (!header.AtEnd())
      for (std::size_t i = header.Count(); i > 0; --i) document->folders_.emplace_back(header.Text());
    for (std::size_t i = 1; i < sections.size(); ++i) {
      VekContainer_var container = MakeContainer(sections[i].kind);
      if (!container) VekThrow(new VekDocumentError("UnknownContent", {path, sections[i].kind}));
      document->AddContainer(container);
      container->Load(std::move(sections[i].bytes));
    }
    document->folders_ = WithFolder(std::move(document->folders_), FolderOf(canonical));
    for (const VekContainer_var& container : document->containers_) container->AfterLoad();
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

static bool LiesAt(const std::string& canonical, const VekUnicodeString& identifier) {
  if (const VekDocument* open = FindOpenAt(canonical)) return open->GetIdentifier() == identifier;
  try {
    const std::string header = ReadDocumentFile(canonical, 1).front().bytes;
    return identifier == std::string(VekByteReader(header).Text());
  } catch (const VekErrorPtr<VekDocumentError>&) {
    return false;
  }
}

// Empty when it is gone.
std::string VekDocument::FindLinkedFile(const VekUnicodeString& identifier, const std::string& seen) const {
  if (seen.empty()) return "";
  std::vector<std::filesystem::path> candidates;
  if (!path_.IsEmpty()) {
    // Whoever copies or moves a folder wants the links to stay in it.
    const std::filesystem::path folder = FolderOf(path_);
    for (const std::string& before : folders_)
      candidates.push_back(
          (folder / std::filesystem::path(seen).lexically_relative(before)).lexically_normal());
    candidates.push_back(folder / std::filesystem::path(seen).filename());
  }
  candidates.push_back(seen);
  for (const std::filesystem::path& candidate : candidates)
    if (const std::string file = Canonical(candidate.string()); LiesAt(file, identifier)) return file;
  return "";
}

VekDocument* VekDocument::FindLinkedDocument(const VekUnicodeString& identifier, const VekUnicodeString& path,
                                             bool mayOpen) {
  if (identifier == identifier_) return this;
  VekBaseUnknown_WR& target = targets_[{identifier.ToStdString(), path.ToStdString()}];
  if (const VekDocument_var known = target.Get()) return known;

  VekDocument* found = FindOpen(identifier);
  if (!found && !mayOpen) return nullptr;
  if (const std::string file = FindLinkedFile(identifier, path.ToStdString()); !file.empty()) {
    found = FindOpenAt(file);
    if (!found && !mayOpen) return nullptr;
    try {
      if (!found) found = linked_.emplace_back(Open(file));
    } catch (const VekErrorPtr<VekDocumentError>&) {
    }
  }
  target = VekBaseUnknown_WR(found);
  return found;
}

VekUnicodeString VekDocument::TakeLink(const VekUnicodeString& identifier, const VekUnicodeString& path) {
  std::string file;
  if (identifier == identifier_)
    file = path_.ToStdString();
  else if (folders_.empty() || folders_.front() != FolderOf(path_))
    file = FindLinkedFile(identifier, path.ToStdString());
  if (file.empty()) file = path.ToStdString();
  targets_.try_emplace({identifier.ToStdString(), file});
  return file;
}

void VekDocument::KeepLinksToThis() {
  for (VekDocument* open : OpenDocuments()) {
    const auto target = open->targets_.find({identifier_.ToStdString(), path_.ToStdString()});
    if (target != open->targets_.end() && !target->second.Get()) target->second = VekBaseUnknown_WR(this);
  }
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
