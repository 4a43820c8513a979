// The elements of a view's mapping table: each keeps what the user changed of one item, or of a product.
#pragma once

#include <optional>
#include <ranges>

#include "mapping/element_index.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"

class ElementList {
 public:
  static constexpr char kAttribute[] = "ListOfGME";

  explicit ElementList(VekISpecObject& table) : table_(table) {}
  VekIHlrView_var GetViewFeature() const { return table_.GetFather(); }
  VekIView_var GetView() const;

  // False for a table that cannot take any.
  bool IsThere() const { return table_.GetAttribute(kAttribute) != nullptr; }
  VekListValVekISpecObject_var Read() const { return VekFields(table_.GetImpl(0)).GetFeatures(kAttribute); }

  // A new one stands in the list at once, or it could link to nothing. Once it knows what it comes from it is
  // entered, to be found by that, or taken back.
  VekISpecObject_var Make(const char* type);
  void Enter(const VekISpecObject_var& made);
  void TakeBack(const VekISpecObject_var& made);

  // The last one that comes from there and passes; null when there is none. What it says holds: an update
  // goes through all in order.
  template <class Test>
  VekISpecObject_var FindLast(const VekMappingElementIndex::Origin& origin, Test passes) {
    Index();
    const VekISpecAttribute_var list = table_.GetAttribute(kAttribute);
    for (int position : index_->Find(origin) | std::views::reverse)
      if (VekISpecObject_var element = list->GetSpecObject(position); passes(element)) return element;
    return nullptr;
  }
  // Another one whenever something else than a new element changed the list, as undo does: what was found out
  // about its elements may be wrong then.
  int GetEdition() {
    Index();
    return edition_;
  }
  // The cells by which elements are found change with the view's items.
  void ForgetOrigins() { index_.reset(); }

 private:
  bool IsIndexed() const;
  void Index();  // unless it is

  VekISpecObject& table_;
  std::optional<VekMappingElementIndex> index_;  // of the list with this stamp
  int stamp_ = 0, edition_ = 0;
  bool wasIndexed_ = false;  // before the newest one came
};
