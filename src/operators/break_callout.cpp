// The mark of the breaks in a view. It has no letters: its lines stand where the view is broken.
#include "operators/callout.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

class VekDrwBreakViewCallout : public VekDrwCallout, public VekIDrwBreakViewCallout {
  VEK_COMPONENT(VekDrwBreakViewCallout, VekDrwCallout)
 public:
  int Build() override;
  int GetProfileThickness() override { return VekFields(GetImpl(0)).GetInteger("ProfileThickness"); }
  int GetProfileLinetype() override { return VekFields(GetImpl(0)).GetInteger("ProfileLinetype"); }
  void SetProfileThickness(int thickness) override { SetLook("ProfileThickness", thickness); }
  void SetProfileLinetype(int lineType) override { SetLook("ProfileLinetype", lineType); }

 private:
  void SetLook(const char* attribute, int value) {
    const VekFields fields(GetImpl(0));
    if (fields.Has(attribute)) fields.SetInteger(attribute, value);
  }
};
VEK_EXTENSION(VekDrwBreakViewCallout, VekDataExtension, "DrwBreakCallout")
VEK_ANSWERS(VekDrwBreakViewCallout, VekIDrwBreakViewCallout)
VEK_ANSWERS(VekDrwBreakViewCallout, VekIDrwCallout)
VEK_ANSWERS(VekDrwBreakViewCallout, VekISpecObject)
VEK_ANSWERS(VekDrwBreakViewCallout, LifeCycleObject)

// The lines run across all that the view shows. That is found now: drawing them changes nothing.
int VekDrwBreakViewCallout::Build() {
  VekIDftView_var parent = GetFather();
  VekIHlrView_var generated;
  if (parent && SUCCEEDED(parent->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny())))
    delete generated->GetBox2D();
  return VekDrwCallout::Build();
}
