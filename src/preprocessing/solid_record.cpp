#include "preprocessing/solid_record.h"

#include "platform/runtime/documents.h"

VekUnicodeString VekDrwSolStruct::GetBodyName() const {
  VekIAlias_var name = VekILinkableObject_var(LinkableFeature);
  return name ? name->GetAlias() : VekUnicodeString();
}

void VekDrwSolStruct::SetOwnedJournal(std::unique_ptr<VekZulJournalList> journal) {
  if (journal)
    JournalList = *journal;
  else
    JournalList.reset();
}
