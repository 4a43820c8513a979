/*
 * Names a body record after its request and puts a journal into it.
 */
#include "preprocessing/solid_record.h"

#include "platform/runtime/documents.h"
#include "startup/alias.h"

VekUnicodeString VekDrwSolStruct::GetBodyName() const {
  return GetAliasOf(VekILinkableObject_var(LinkableFeature));
}

void VekDrwSolStruct::SetOwnedJournal(std::unique_ptr<VekZulJournalList> journal) {
  // Copied by value; the passed list is freed on return.
  if (journal)
    JournalList = *journal;
  else
    JournalList.reset();
}
