#include "host/whole_parts.h"

#include "host/names.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"

void KeepWhole(VekIPrdObject& model, const std::string& name) {
  bool isThere = false;
  for (const VekContainer_var& container : VekILinkableObject_var(&model)->GetDocument()->GetContainers())
    for (const VekBaseUnknown_var& product : container->ListMembersHere(VekIPLMProducts::ClassName())) {
      if (VekIAlias_var(product)->GetAlias() != name.c_str()) continue;
      VekProductServices::SetAttribute(VekIPrdObject_var(product), "E_DrwUncutInSections", true);
      isThere = true;
    }
  if (!isThere) RefusePart(&model, name);
}
