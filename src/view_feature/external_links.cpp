/*
 * Finds or makes the feature that links a view to a 3D target, and indexes the links in
 * "ProductList" by that target. Products have one table and all other links another. Lookups go
 * through Read, which rebuilds both tables when the stamp of the list differs from the one
 * remembered. The passes that enumerate, migrate or clean up links work on the attribute directly
 * and do not touch the tables.
 */
#include "view_feature/external_links.h"

#include <unordered_set>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "startup/switches.h"

static constexpr char kLinks[] = "ProductList";

// The last target and link go along with the tables, since FindOrAdd would otherwise return a link
// that may have left the list. Stamp 0 makes Read compare afresh.
void ExternalLinks::Forget() {
  for (Table* table : {&products_, &features_}) {
    table->links.RemoveAll();
    table->lastTarget = nullptr;
    table->lastLink = nullptr;
  }
  stamp_ = 0;
}

void ExternalLinks::Read() {
  VekISpecAttribute_var list = viewFeature_.GetAttribute(kLinks);
  if (!list || list->GetStamp() == stamp_) return;
  Forget();
  for (const VekBaseUnknown_var& element : list->ListComponents(VekIDftGenExternalLink::ClassName())) {
    constexpr int kProduct = 0, kUnknown = 4;
    VekIDftGenExternalLink_var link = element;
    int kind = kUnknown;
    // When the kind cannot be read it stays 4, and the link is treated like one to a feature.
    link->GetLinkKind(&kind);
    VekIDftLinkableObject_var target;
    HRESULT rc = kind == kProduct ? link->GetProductLink(target.Receive())
                                  : link->GetLinkedObjects(target.Receive(), 0, nullptr);
    // A link whose target cannot be resolved is left out of the tables, so FindOrAdd does not find
    // it.
    if (FAILED(rc) || !target) continue;
    VekISpecObject_var& first = (kind == kProduct ? products_ : features_).links.FindOrAdd(target);
    // The first link to a target wins; later duplicates stay in the list but are not indexed.
    if (!first) first = element;
  }
  stamp_ = list->GetStamp();
}

VekISpecObject_var ExternalLinks::FindOrAdd(Table& table, VekIDftLinkableObject* target) {
  if (!target) return nullptr;
  VekIDftLinkableObject_var held = target;
  Read();
  const VekIDftLinkableObject_var& last = table.lastTarget;
  // Repeated requests for the same target are answered without a search. This comes after Read,
  // which clears the pair when the list has changed.
  if (last && (last.Get() == target || last->Compare(target) == S_OK)) return table.lastLink;
  VekISpecObject_var* known = table.links.Find(target);
  VekISpecObject_var link = known ? *known : nullptr;
  if (!link) {
    VekIDrwHLREltFactory_var factory = viewFeature_.GetImpl(0);
    link = factory ? factory->CreateExternalLink(target) : VekISpecObject_var();
    if (!link) return nullptr;
    table.links.FindOrAdd(held) = link;
    // Creating the link may change the list. Taking its stamp now keeps the next Read from
    // rebuilding tables that already contain the new link.
    stamp_ = viewFeature_.GetAttribute(kLinks)->GetStamp();
  }
  table.lastTarget = held;
  return table.lastLink = link;
}

// ---- What the view shows ----

bool ExternalLinks::Has(VekIDftLinkableObject* product) {
  Read();
  return products_.links.Find(product) != nullptr;
}

ExternalLinks::Links ExternalLinks::GetInstances() const {
  Links products;
  for (const VekISpecObject_var& element : VekFields(&viewFeature_).GetFeatures(kLinks)) {
    VekIDftGenExternalLink_var link = element;
    VekIDftLinkableObject_var target;
    if (link && SUCCEEDED(link->GetProductLink(target.Receive())) && target) products.Append(target);
  }
  return products;
}

void ExternalLinks::AppendProducts(VekListValVekBaseUnknown_var& products) const {
  // Products are compared by their implementation object, so two instances of one product add it
  // once, and one already in the caller's list is not added again. That list must hold no null
  // entries.
  std::unordered_set<VekBaseUnknown*> known;
  for (const VekBaseUnknown_var& product : products) known.insert(product->GetImpl(0));
  for (const VekIDftLinkableObject_var& instance : GetInstances())
    if (VekIProduct_var product = instance->GetProduct(); product && known.insert(product->GetImpl(0)).second)
      products.Append(product);
}

int ExternalLinks::Size() const {
  VekISpecAttribute_var list = viewFeature_.GetAttribute(kLinks);
  return list ? list->GetListSize() : 0;
}

// ---- Care ----

void ExternalLinks::ResetData() const {
  for (const VekISpecObject_var& element : VekFields(&viewFeature_).GetFeatures(kLinks))
    if (VekIDftGenExternalLink_var link = element) link->ResetData();
}

void ExternalLinks::Migrate() const {
  constexpr char kState[] = "PX1ToPX2Imported";  // odd: to be migrated
  const VekFields fields(&viewFeature_);
  const int state = fields.GetInteger(kState);
  // State 1 becomes 2 and state 3 becomes 4, so the links are migrated once per odd state.
  if (state != 1 && state != 3) return;
  VekListValVekISpecObject_var links = fields.GetFeatures(kLinks);
  for (int i = links.Size(); i >= 1; --i)
    if (VekIDftGenExternalLink_var link = links[i]) link->MigrateProductLink();
  fields.SetInteger(kState, state + 1);
}

void ExternalLinks::RemoveUnused() const {
  VekListValVekISpecObject_var links = VekFields(&viewFeature_).GetFeatures(kLinks);
  for (int i = links.Size(); i >= 1; --i) {
    VekIDftGenExternalLink_var link = links[i];
    if (!link) continue;
    link->ResetData();
    // A link goes when IsShared fails, whatever the switch says. CheckLinks can condemn it only
    // while DRWNOCleanPRDLinks is off.
    if (FAILED(link->IsShared()) || (!Switch::DRWNOCleanPRDLinks && FAILED(link->CheckLinks())))
      viewFeature_.Remove(links[i], 0);
  }
}
