// What a view's generation tells of the features below it: what may lead to 3D objects, but not the lines, of
// which there may be a hundred thousand.
#include <algorithm>

#include "interfaces/closed_descendants.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"

class VekHlrViewDescendantsExt : public VekClosedDescendants {
  VEK_COMPONENT(VekHlrViewDescendantsExt)
 public:
  void GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override;
};
VEK_EXTENSION(VekHlrViewDescendantsExt, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewDescendantsExt, VekIDescendants)

void VekHlrViewDescendantsExt::GetAllChildren(const char* interfaceName,
                                              VekListValVekISpecObject_var& children) {
  // Filters by interface: a child is listed if it answers the one asked for. The answer serves as
  // a test and is dropped; what is appended is the feature itself. Null children are passed over,
  // so the lists need no cleaning first.
  const auto offer = [&](const VekISpecObject_var& child) {
    VekBaseUnknown_var answer;
    if (child) *answer.Receive() = child->QueryInterface(interfaceName);
    if (answer) children.Append(child);
  };
  const auto offerAll = [&](const auto& list) { std::for_each(list.begin(), list.end(), offer); };
  const VekIHlrView_var feature = GetImpl(0);
  const VekFields fields(GetImpl(0));
  // The order of these calls is the order of the answer: products, GME, shapes, symbol elements,
  // and the links last. The caller's list is added to, not cleared.
  offerAll(fields.GetFeatures("ProductList"));
  offerAll(VekFields(fields.GetFeature("GMETable")).GetFeatures("ListOfGME"));
  offerAll(feature->GetShapeList());
  offerAll(VekFields(fields.GetFeature("DrwSRMT")).GetFeatures("ListOfSRMappingElts"));
  // The links are one feature and not a list, so they go through the same filter singly, and are
  // left out when the view has none.
  VekIDftGenViewLinks_var links;
  if (SUCCEEDED(feature->GetViewLinks(links.Receive()))) offer(links);
}
