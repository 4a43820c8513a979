#include "host/dimensions.h"

#include <set>

#include "dimensions/generation_record.h"
#include "host/refusal.h"
#include "host/sheet_room.h"
#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/drafting/link_services.h"
#include "platform/part/features.h"
#include "platform/products/occurrences.h"

// Each part is looked at once, wherever it stands.
static bool HasSizes(const VekIPLMNavOccurrence_var& product, std::set<const void*>& met) {
  VekIPLMNavReference_var reference;
  product->GetRelatedReference(reference.Receive());
  if (!reference || !met.insert(reference->GetImpl(0)).second) return false;
  VekListValVekBaseUnknown_var representations, products;
  product->ListRepOccurrences(representations);
  product->ListChildren(products);
  for (const VekIPLMNavRepOccurrence_var representation : representations) {
    const VekIContainerOfDocument_var document =
        VekBaseUnknown_var(VekDftRepManagementToolbox::GetDocument(representation));
    const VekIPrtContainer_var part = document ? document->GetSpecContainer() : VekIContainer_var();
    VekListValVekISpecObject_var constraints;
    if (part) VekIDescendants_var(part->GetPart())->GetAllChildren(VekIDimCst::ClassName(), constraints);
    if (constraints.Size()) return true;
  }
  for (const VekIPLMNavOccurrence_var child : products)
    if (HasSizes(child, met)) return true;
  return false;
}

void CheckHasSizes(Drawing& drawing) {
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(drawing.GetModel())->GetRootOccurrence(root.Receive());
  std::set<const void*> met;
  if (!HasSizes(root, met))
    throw Refusal("The model has no sizes of its own, as parts from STEP files: leave --dimensions out.");
}

void ShowTolerances(const VekISheet_var& sheet) {
  const VekISpecObject_var feature = sheet;
  VekIDrwGenDim_var options;
  if (FAILED(VekGenDimEarlyServices::CreateGenDim(feature->GetFeatContainer(), VekIDrwGenDim::ClassId(),
                                                  options.ReceiveAny())))
    return;
  for (int option = VekGenDimWires; option <= VekGenDimAssembly; ++option)
    options->SetRootAttribute(option, 1);
  VekIGenerativeSheet_var(sheet)->SetGenDim(options);
}

VekMathBox2D GetPlaceOfDimensions(const VekIDftView_var& view) {
  return PutOnSheet(view, VekListEndsOfDimensions(VekIView_var(view)));
}

VekMathBox2D GetRoomOfDimensions(const DrawnView& view, const VekMathBox2D& outline) {
  const VekMathBox2D place = GetPlaceOfDimensions(view.view);
  if (place.IsEmpty()) return {{0, 0}, {0, 0}};
  const VekMathVector2D low = place.GetLow() - outline.GetLow(), high = place.GetHigh() - outline.GetHigh();
  return {{std::min(0.0, low.GetX()), std::min(0.0, low.GetY())},
          {std::max(0.0, high.GetX()), std::max(0.0, high.GetY())}};
}
