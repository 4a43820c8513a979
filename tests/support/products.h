// Ways to the places of a product structure.
#pragma once

#include "platform/products/occurrences.h"

// What stands at the end of a path of instances below the root.
inline VekBaseUnknown_var FindOccurrence(const VekIPrdObject_var& root,
                                         const VekListValVekIPrdObject_var& instances) {
  VekIPLMNavOccurrence_var top;
  VekIDftGenRootOccurrenceMgt_var(root)->GetRootOccurrence(top.Receive());
  return VekPLMOccurrenceWrapper(top, instances).GetOccurrence();
}
