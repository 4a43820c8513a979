#include "mapping/element_list.h"

#include "platform/drafting/views.h"
#include "platform/features/services.h"

VekIView_var ElementList::GetView() const {
  const VekISpecObject_var feature = table_.GetFather();
  return feature ? feature->GetFather() : VekISpecObject_var();
}

bool ElementList::IsIndexed() const {
  return index_ && stamp_ == table_.GetAttribute(kAttribute)->GetStamp();
}

void ElementList::Index() {
  if (IsIndexed()) return;
  index_.emplace();
  stamp_ = table_.GetAttribute(kAttribute)->GetStamp();
  for (const VekISpecObject_var& element : Read()) index_->Add(element);
  ++edition_;
}

VekISpecObject_var ElementList::Make(const char* type) {
  wasIndexed_ = IsIndexed();
  VekISpecObject_var made;
  if (SUCCEEDED(VekOsmSUHandler(type, "", "DraftCatalog.feat").Instanciate(made, table_.GetFeatContainer())))
    VekFields(table_.GetImpl(0)).AddFeature(kAttribute, made);
  return made;
}

void ElementList::Enter(const VekISpecObject_var& made) {
  if (!wasIndexed_) return;
  index_->Add(made);
  stamp_ = table_.GetAttribute(kAttribute)->GetStamp();
}

void ElementList::TakeBack(const VekISpecObject_var& made) {
  VekDibProtectedServices::DeleteSpecAndConnection(made);
  if (wasIndexed_) stamp_ = table_.GetAttribute(kAttribute)->GetStamp();
}
