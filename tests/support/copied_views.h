// Views and their elements that went through the clipboard.
#pragma once

#include "platform/drafting/views.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"
#include "tests/support/drawings.h"

using CopiedFeatures = std::vector<VekISpecObject_var>;

// What the clipboard holds then.
inline VekListValVekBaseUnknown_var CopyOut(const CopiedFeatures& originals) {
  VekListValVekBaseUnknown_var objects, extracted;
  for (const VekISpecObject_var& original : originals) objects.Append(original);
  VekICutAndPastable_var(originals[0]->GetFeatContainer())
      ->Extract(extracted, objects, VekFormat::Find("VekDrwCont"));
  return extracted;
}

// Into a view, or on a sheet. Those that stayed, in the order in which they were copied.
inline CopiedFeatures PasteInto(const VekISpecObject_var& target,
                                const VekListValVekBaseUnknown_var& extracted,
                                const char* format = "VekDrwCont") {
  VekListValVekBaseUnknown_var targets, pasted;
  targets.Append(new VekPathElement(target));
  VekICutAndPastable_var(target->GetFeatContainer())
      ->Paste(extracted, &targets, VekFormat::Find(format), pasted);
  CopiedFeatures copies;
  for (const VekHandle<VekPathElement> path : pasted) copies.push_back(path->InitToLeafElement());
  return copies;
}

// They lie on the sheet again, or on that of another drawing, in the order in which they are given.
inline std::vector<VekIDftView_var> Copy(const DrawingFixture& f, const std::vector<VekIDftView_var>& views,
                                         const DrawingFixture* other = nullptr) {
  const CopiedFeatures copies = PasteInto((other ? *other : f).sheet, CopyOut({views.begin(), views.end()}));
  return {copies.begin(), copies.end()};
}
