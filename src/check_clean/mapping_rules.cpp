// What the user changed of a view's lines: records that the view lost, or that lead to another part.
#include <unordered_map>
#include <unordered_set>

#include "check_clean/rules.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"

using Keys = VekKeySetDraftCatalog;

// ---- Listed or not ----

// The elements of one table: to search its list of thousands for each would take too long.
class ListedElements {
 public:
  bool IsOfLostTable() const { return !table_.Get(); }
  bool Has(const VekISpecAttrAccess_var& table, const VekISpecObject_var& element) {
    const VekISpecAttrKey_var list = table->GetAttrKey("ListOfGME");
    if (!list) return false;
    Read(table, list);
    return elements_.contains(element->GetImpl(0));
  }

 private:
  void Read(const VekISpecAttrAccess_var& table, VekISpecAttrKey* list) {
    const int stamp = table->GetStamp(list);
    if (table_.Get() == table && stamp == stamp_) return;
    table_ = VekBaseUnknown_WR(table);
    stamp_ = stamp;
    elements_.clear();
    for (const VekBaseUnknown_var& element : table->ListComponents(list, VekISpecObject::ClassName()))
      elements_.insert(element->GetImpl(0));
  }

  VekBaseUnknown_WR table_;  // another one may take its place in memory
  int stamp_ = 0;
  std::unordered_set<const VekBaseUnknown*> elements_;
};

// Elements of several views come in turns when the user changed their lines in turns.
static bool IsListed(const VekISpecObject_var& table, const VekISpecObject_var& element) {
  static std::unordered_map<const VekBaseUnknown*, ListedElements> tables;
  const VekBaseUnknown* key = table->GetImpl(0);
  if (!tables.contains(key))
    std::erase_if(tables, [](const auto& known) { return known.second.IsOfLostTable(); });
  return tables[key].Has(table, element);
}

int IsUnlisted(const VekISpecObject_var& mappingElement) {
  const VekISpecObject_var table = mappingElement->GetFather();
  return !table || !table->IsAKindOf("GenItemMappingTable") || !IsListed(table, mappingElement);
}

// ---- Of the part that the view shows, or of another one ----

static VekUnicodeString IdentifyPart(const VekIDocId_var& document) {
  VekUnicodeString identifier;
  if (document && document->GetType() == "VekPart") document->GetIdentifier(identifier);
  return identifier;
}

// Null unless the view shows a part by itself.
static VekIDftGenViewLinks_var FindLinksToPart(const VekISpecObject_var& mappingElement) {
  const VekISpecObject_var table = mappingElement->GetFather();
  const VekIDftGenView_var view = table ? table->GetFather() : VekISpecObject_var();
  VekIDftGenViewLinks_var links;
  VekUnicodeString type;
  const bool isOfPart = view && SUCCEEDED(view->GetViewLinks(links.Receive())) && links &&
                        SUCCEEDED(links->GetPointedDocumentType(&type)) && type == "VekPart";
  return isOfPart ? links : nullptr;
}

// Of a view with several links the last one counts.
static VekUnicodeString IdentifyShownDocument(const VekISpecAttrAccess_var& links) {
  const VekISpecAttrKey_var shown = links ? Keys::GetKeyDrwGenViewLinksPositiveLinks(links) : nullptr;
  const int count = shown ? links->GetListSize(shown) : 0;
  const VekIDocId_var document =
      count ? VekSpecLinkServices::GetPointedDocId(links, shown, count) : VekIDocId_var();
  VekUnicodeString identifier;
  if (document) document->GetIdentifier(identifier);
  return identifier;
}

int IsOfOtherPart(const VekISpecObject_var& mappingElement) {
  const VekIDftGenViewLinks_var links = FindLinksToPart(mappingElement);
  if (!links) return 0;
  const VekUnicodeString shown = IdentifyShownDocument(links);
  if (shown.IsEmpty()) return 1;

  const bool isOlder = mappingElement->IsAKindOf("GenItemMappingElt");
  const VekISpecAttrAccess_var access = mappingElement;
  const VekISpecAttrKey_var source = access->GetAttrKey(isOlder ? "LinkToProduct" : "Link3DGeometry");
  if (!source || !access->HasValue(source)) return 0;
  const int first = isOlder ? 0 : 1, last = isOlder ? 0 : access->GetListSize(source);
  for (int i = first; i <= last; ++i) {
    const VekUnicodeString part = IdentifyPart(VekSpecLinkServices::GetPointedDocId(access, source, i));
    if (!part.IsEmpty() && part != shown) return 1;
  }
  return 0;
}

Repair RefuseToReroute(const VekISpecObject_var&) {
  VekAssertionFailed("", "VekExtCheckDrwOldGME::Clean() Reroute forbidden !!! We are unable to clean !!!",
                     __FILE__, __LINE__);
  return E_FAIL;
}
