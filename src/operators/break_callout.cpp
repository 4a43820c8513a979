// The mark of the breaks in a view. It has no letters: its lines stand where the view is broken.
#include "operators/callout.h"
#include "platform/features/fields.h"

class VekDrwBreakViewCallout : public VekDrwCallout, public VekIDrwBreakViewCallout {
  VEK_COMPONENT(VekDrwBreakViewCallout, VekDrwCallout)
 public:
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
