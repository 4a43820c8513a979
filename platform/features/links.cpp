#include "platform/features/links.h"

#include <optional>

#include "platform/features/linked_objects.h"
#include "platform/features/storage.h"

using vek::ExternalLink;
using vek::Shared;
using vek::Value;

VEK_EXTENSION(VekOsmLinkListener, VekStandalone, VekNull)

// ---- Targets ----

static std::optional<ExternalLink> LinkToMember(VekBaseUnknown* object) {
  VekILinkableObject_var linkable = object;
  VekContainer_var container =
      linkable ? VekContainer_var(static_cast<VekBaseUnknown*>(linkable->GetContainer())) : nullptr;
  if (!container) return {};
  ExternalLink link;
  link.name = container->GetLinkName(object).ToStdString();
  if (link.name.empty()) return {};
  link.container = container->GetMetaObject()->GetName();
  if (VekDocument* document = container->GetDocument()) {
    link.document = document->GetIdentifier().ToStdString();
    link.documentType = document->GetType().ToStdString();
    link.path = document->GetPath().ToStdString();
  }
  return link;
}

Value vek::LinkToObject(VekBaseUnknown* object) {
  VekILinkInContext_var placed = object;
  std::optional<ExternalLink> link = LinkToMember(placed ? placed->GetElement() : VekBaseUnknown_var(object));
  if (!link) return {};
  if (placed)
    if (std::optional<ExternalLink> context = LinkToMember(placed->GetContext()))
      link->context.push_back(std::move(*context));
  return Shared(std::move(*link));
}

VekBaseUnknown_var vek::FindTarget(VekDocument& document, const ExternalLink& link) {
  const VekContainer_var container =
      static_cast<VekBaseUnknown*>(document.GetContainer(link.container.c_str()));
  return container ? container->FindLinked(link.name) : nullptr;
}

static VekBaseUnknown_var FindMember(VekFeature& holder, const ExternalLink& link, bool mayOpen) {
  VekDocument* own = holder.GetDocument();
  VekDocument* document =
      own ? own->FindLinkedDocument(link.document, link.path, mayOpen) : VekDocument::FindOpen(link.document);
  return document ? vek::FindTarget(*document, link) : nullptr;
}

VekBaseUnknown_var vek::FindTarget(VekFeature& holder, const Value& value, bool mayOpen) {
  auto link = std::get_if<Shared<ExternalLink>>(&value);
  return link ? FindMember(holder, **link, mayOpen) : nullptr;
}

static const ExternalLink* LinkOf(VekFeature* feature, const VekISpecAttrKey_var& key, int position) {
  auto link = feature ? std::get_if<Shared<ExternalLink>>(&feature->Read(key, position)) : nullptr;
  return link ? &**link : nullptr;
}
static const ExternalLink* ContextOf(VekFeature* feature, const VekISpecAttrKey_var& key, int position) {
  const ExternalLink* link = LinkOf(feature, key, position);
  return link && !link->context.empty() ? &link->context[0] : nullptr;
}

VekBaseUnknown_var VekSpecLinkServices::GetContext(const VekISpecAttrAccess_var& access,
                                                   const VekISpecAttrKey_var& key, int position,
                                                   bool mayOpen) {
  VekFeature* feature = VekFeature::Of(access);
  const ExternalLink* context = ContextOf(feature, key, position);
  return context ? FindMember(*feature, *context, mayOpen) : nullptr;
}

namespace {
class DocumentId : public VekIDocId {
  VEK_COMPONENT(DocumentId)
 public:
  explicit DocumentId(const ExternalLink& link) : type_(link.documentType), identifier_(link.document) {}
  VekUnicodeString GetType() override { return type_; }
  HRESULT GetIdentifier(VekUnicodeString& identifier) override {
    identifier = identifier_;
    return S_OK;
  }

 private:
  VekUnicodeString type_, identifier_;
};
VEK_EXTENSION(DocumentId, VekStandalone, VekNull)
VEK_ANSWERS(DocumentId, VekIDocId)
}  // namespace

VekIDocId_var VekSpecLinkServices::GetPointedDocId(const VekISpecAttrAccess_var& access,
                                                   const VekISpecAttrKey_var& key, int position) {
  const ExternalLink* link = LinkOf(VekFeature::Of(access), key, position);
  return link ? new DocumentId(*link) : nullptr;
}
VekIDocId_var VekSpecLinkServices::GetContextDocId(const VekISpecAttrAccess_var& access,
                                                   const VekISpecAttrKey_var& key, int position) {
  const ExternalLink* context = ContextOf(VekFeature::Of(access), key, position);
  return context ? new DocumentId(*context) : nullptr;
}

// ---- Listeners ----

namespace {
struct Registration {
  VekHandle<VekOsmLinkListener> listener;
  VekUnicodeString catalog, type, attribute;
  bool operator==(const Registration&) const = default;
};
std::vector<Registration>& Registrations() {
  static auto& registrations = *new std::vector<Registration>;
  return registrations;
}
}  // namespace

HRESULT VekOsmSession::RegisterExternalLinkListener(VekOsmLinkListener* listener,
                                                    const VekUnicodeString& catalog,
                                                    const VekUnicodeString& type,
                                                    const VekUnicodeString& attribute) {
  if (!listener) return E_INVALIDARG;
  Registration wanted{listener, catalog, type, attribute};
  std::vector<Registration>& known = Registrations();
  if (std::find(known.begin(), known.end(), wanted) != known.end()) return E_FAIL;
  known.push_back(wanted);
  return S_OK;
}

HRESULT VekOsmSession::UnregisterExternalLinkListener(VekOsmLinkListener* listener,
                                                      const VekUnicodeString& catalog,
                                                      const VekUnicodeString& type,
                                                      const VekUnicodeString& attribute) {
  return std::erase(Registrations(), Registration{listener, catalog, type, attribute}) ? S_OK : E_FAIL;
}

static bool SameTarget(const ExternalLink& a, const ExternalLink& b) {
  return a.document == b.document && a.container == b.container && a.name == b.name &&
         std::equal(a.context.begin(), a.context.end(), b.context.begin(), b.context.end(), SameTarget);
}
static bool SameTarget(const Value& a, const Value& b) {
  auto one = std::get_if<Shared<ExternalLink>>(&a), other = std::get_if<Shared<ExternalLink>>(&b);
  return one && other && SameTarget(**one, **other);
}

vek::LinkChange::LinkChange(VekFeature& feature, const AttributeKey& key, const Value& old, const Value& next)
    : event_(feature.As<VekISpecObject>()) {
  if (IsSet(old) && IsSet(next))
    kind_ = SameTarget(old, next) ? None : Rerouted;
  else if (IsSet(old))
    kind_ = Unsolved;
  else
    kind_ = IsSet(next) ? Solved : None;
  if (kind_ == None) return;
  for (const Registration& one : Registrations())
    if (one.attribute == key.name.c_str() && event_.GetFeature()->IsSubTypeOf(one.type) &&
        (one.catalog.IsEmpty() || one.catalog == feature.type->catalog.c_str()))
      listeners_.push_back(one.listener);
  static constexpr Call kCalls[] = {nullptr, &VekOsmLinkListener::BeforeOnLinkSolved,
                                    &VekOsmLinkListener::BeforeOnLinkRerouted,
                                    &VekOsmLinkListener::BeforeOnLinkUnsolved};
  Tell(kCalls[kind_]);
}

void vek::LinkChange::Done() {
  static constexpr Call kCalls[][2] = {
      {},
      {&VekOsmLinkListener::OnLinkSolved, &VekOsmLinkListener::AfterOnLinkSolved},
      {&VekOsmLinkListener::OnLinkRerouted, &VekOsmLinkListener::AfterOnLinkRerouted},
      {&VekOsmLinkListener::OnLinkUnsolved, &VekOsmLinkListener::AfterOnLinkUnsolved}};
  if (kind_ == None) return;
  Tell(kCalls[kind_][0]);
  Tell(kCalls[kind_][1]);
  Tell(&VekOsmLinkListener::OnLinkModified);
}

void vek::LinkChange::Tell(Call call) {
  for (const auto& listener : listeners_) (listener.Get()->*call)(event_);
}

// ---- Leading them elsewhere ----

namespace {
class LinkReplacer {
 public:
  using Replace = std::function<VekBaseUnknown_var(const VekBaseUnknown_var&)>;
  LinkReplacer(const char* containerKind, const Replace& replace)
      : containerKind_(containerKind), replace_(replace) {}

  void Visit(VekFeature& feature) {
    // Written once all were read: writing moves them.
    struct Found {
      vek::AttributeKey* key;
      int position;
      Value link;
    };
    std::vector<Found> inAttributes;
    std::vector<std::pair<int, Value>> inFields;
    for (const vek::Attribute& attribute : feature.attributes) {
      int position = 0;
      vek::ForEachIn(attribute.value, [&](const Value& value) {
        ++position;
        if (std::optional<Value> replaced = Renew(feature, value))
          inAttributes.push_back({attribute.key, attribute.key->isList ? position : 0, std::move(*replaced)});
      });
    }
    if (feature.block)
      for (const auto& field : feature.block->others.All())
        if (std::optional<Value> replaced = Renew(feature, field.value))
          inFields.emplace_back(field.number & (vek::EarlyBlock::kMostFields - 1), std::move(*replaced));

    for (Found& found : inAttributes) {
      vek::LinkChange change(feature, *found.key, feature.Read(found.key, found.position), found.link);
      if (SUCCEEDED(feature.Write(found.key, std::move(found.link), found.position))) change.Done();
    }
    for (auto& [number, link] : inFields) feature.WriteField(VekExternalAttribute, number, std::move(link));
    for (const VekHandle<VekFeature>& child : feature.Components()) Visit(*child);
  }

 private:
  std::optional<Value> Renew(VekFeature& feature, const Value& value) const {
    const auto* held = std::get_if<Shared<ExternalLink>>(&value);
    if (!held) return {};
    ExternalLink renewed = **held;
    bool isOther = RenewOne(feature, renewed);
    for (ExternalLink& context : renewed.context) isOther |= RenewOne(feature, context);
    return isOther ? std::optional<Value>(Shared(std::move(renewed))) : std::nullopt;
  }
  // The link alone, without context. False when it stays.
  bool RenewOne(VekFeature& feature, ExternalLink& link) const {
    if (link.container != containerKind_) return false;
    const VekBaseUnknown_var object = FindMember(feature, link, false);
    const VekBaseUnknown_var other = object ? replace_(object) : VekBaseUnknown_var();
    std::optional<ExternalLink> renewed = other ? LinkToMember(other) : std::nullopt;
    if (!renewed) return false;
    renewed->context = std::move(link.context);
    link = std::move(*renewed);
    return true;
  }

  const char* containerKind_;
  const Replace& replace_;
};
}  // namespace

void VekReplaceLinkedObjects(VekBaseUnknown* object, const char* containerKind,
                             const std::function<VekBaseUnknown_var(const VekBaseUnknown_var&)>& replace) {
  if (VekFeature* feature = VekFeature::Of(object)) LinkReplacer(containerKind, replace).Visit(*feature);
}
