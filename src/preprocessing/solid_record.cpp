#include "preprocessing/solid_record.h"

void VekDrwSolStruct::SetOwnedJournal(std::unique_ptr<VekZulJournalList> journal) {
  if (journal)
    JournalList = *journal;
  else
    JournalList.reset();
}
