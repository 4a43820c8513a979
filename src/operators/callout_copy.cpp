// What becomes of a mark that was pasted: it stays when it alone marks its view.
#include "interfaces/operator_place.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"

class VekDrwCalloutCCP : public VekDrwElement {
  VEK_COMPONENT(VekDrwCalloutCCP, VekDrwElement)
 public:
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override;
};
VEK_EXTENSION(VekDrwCalloutCCP, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCalloutCCP, VekIDrwElement)

// A copy of a view alone still leads to the views that were taken from its source. They would follow both.
static bool IsMarkedElsewhere(const VekISpecObject_var& viewOperator, const VekIView_var& view) {
  VekListValVekBaseUnknown_var marks;
  VekISpecAttrAccess_var(viewOperator)->ListPointingObjects(VekIDrwCallout::ClassName(), marks);
  return std::any_of(marks.begin(), marks.end(), [&](const VekISpecObject_var& mark) {
    return !VekSpecIsClipSource(mark->GetFeatContainer()) && mark->GetFather() != view;
  });
}

HRESULT VekDrwCalloutCCP::UpdateAfterPaste(const VekBaseUnknown_var& target) {
  const VekIDrwCallout_var callout = GetImpl(0);
  const VekIView_var view = VekISpecObject_var(callout)->GetFather();
  const VekISpecObject_var marked = callout->GetFeature();  // none when it lies in another document
  if (!VekISheet_var(target) || !view || !marked || (DerivesView(marked) && IsMarkedElsewhere(marked, view)))
    return VekDibProtectedServices::DeleteSpecAndConnection(callout);
  SetCalloutView(marked, view);
  for (const VekIDrwSimpleText_var letter : {callout->GetText1(), callout->GetText2()})  // of old drawings
    if (const VekIDrwElement_var element = letter) element->UpdateAfterPaste(view);
  return S_OK;
}
