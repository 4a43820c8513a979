// Views that went through the clipboard.
#pragma once

#include "platform/drafting/views.h"
#include "platform/runtime/object_services.h"
#include "platform/runtime/paths.h"
#include "tests/support/drawings.h"

// They lie on the sheet again, or on that of another drawing, in the order in which they are given.
inline std::vector<VekIDftView_var> Copy(const DrawingFixture& f, const std::vector<VekIDftView_var>& views,
                                         const DrawingFixture* other = nullptr) {
  const DrawingFixture& target = other ? *other : f;
  const VekICutAndPastable_var clipboard = f.document->GetSpecContainer(),
                               there = target.document->GetSpecContainer();
  const VekHandle<VekPathElement> into = new VekPathElement;
  into->AddChildElement(target.sheet);
  VekListValVekBaseUnknown_var originals, extracted, targets, pasted;
  targets.Append(into);
  for (const VekIDftView_var& view : views) originals.Append(view);
  clipboard->Extract(extracted, originals, VekFormat::Find("VekDrwCont"));
  there->Paste(extracted, &targets, VekFormat::Find("VekDrwCont"), pasted);
  std::vector<VekIDftView_var> copies;
  for (const VekHandle<VekPathElement> path : pasted)
    copies.push_back(VekISpecObject_var(path->InitToLeafElement()));
  return copies;
}
