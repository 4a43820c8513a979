// What the drawing asks of a mark: its name in the tree, what follows its removal, and whom it listens to.
#include "operators/callout.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"

// ---- Names ----

// The same as on the drawing: see VekDrwCallout.
class VekEDrwCalloutAlias : public VekEOsmAlias {
  VEK_COMPONENT(VekEDrwCalloutAlias, VekEOsmAlias)
 public:
  void SetAlias(const VekUnicodeString& alias) override {
    VekISpecObject_var(GetImpl(0))->SetDisplayName(alias);
  }
  VekUnicodeString GetAlias() override { return VekISpecObject_var(GetImpl(0))->GetDisplayName(); }
};
VEK_EXTENSION(VekEDrwCalloutAlias, VekDirectExtension, "DrwDetailCallout", "DrwProjectionCallout",
              "DrwSectionCallout")
VEK_ANSWERS(VekEDrwCalloutAlias, VekIAlias)

class VekDrwCalloutInstanceExt : public VekDrwInstanceAdapt {
  VEK_COMPONENT(VekDrwCalloutInstanceExt, VekDrwInstanceAdapt)
 protected:
  VekUnicodeString GetTypeName() override { return "DrwCallout"; }
  VekUnicodeString GetPackageName() override { return "DrwAnnotPackage"; }
};
VEK_EXTENSION(VekDrwCalloutInstanceExt, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCalloutInstanceExt, VekIInstance)
VEK_ANSWERS(VekDrwCalloutInstanceExt, VekIInstanceAttributes)

// ---- Removal ----

class VekEDrwCalloutApplicativeRemove : public VekIDbiApplicativeRemove {
  VEK_COMPONENT(VekEDrwCalloutApplicativeRemove)
 public:
  // Letters go with their mark; those of old drawings are elements of their own.
  HRESULT OnRemove(int) override {
    VekIDrwCallout_var callout = GetImpl(0);
    if (!VekAssert(callout)) return E_UNEXPECTED;
    for (const VekIDrwSimpleText_var letter : {callout->GetText1(), callout->GetText2()})
      if (letter) VekDibProtectedServices::DeleteSpecAndConnection(letter);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCalloutApplicativeRemove, VekCodeExtension, "DrwCallout")
VEK_ANSWERS(VekEDrwCalloutApplicativeRemove, VekIDbiApplicativeRemove)
