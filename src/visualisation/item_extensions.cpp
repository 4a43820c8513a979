// Properties and events of the library's objects that need nothing of their own: the platform's classes under
// the names by which hosts know them.
#include "platform/drafting/generation_spec.h"
#include "platform/features/feature.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/properties.h"
#include "visualisation/item_properties.h"

#define PLENDOR_ADAPTER(Class, Base, Interface, ...)  \
  class Class : public Base {                         \
    VEK_COMPONENT(Class, Base)                        \
  };                                                  \
  VEK_EXTENSION(Class, VekDataExtension, __VA_ARGS__) \
  VEK_ANSWERS(Class, Interface)

PLENDOR_ADAPTER(VekBaseGraphicProperties, VekExtILineicGraphicProperties, VekILineicGraphicProperties,
                "VekEarlyGenItem", "DrwGenHybridItem")
PLENDOR_ADAPTER(VekDrwHlrViewExtIGraphicProperties, VekElementGraphicProperties, VekIGraphicProperties,
                "HlrViewFeat")

// The view feature hears of what it holds: to connect a hundred thousand items would cost an object for each.
class VekGenMechFeatModelEventsExt : public VekMechFeatModelEvent {
  VEK_COMPONENT(VekGenMechFeatModelEventsExt, VekMechFeatModelEvent)
 protected:
  VekBaseUnknown_var FindHolder() override {
    const VekISpecObject_var feature = GetImpl(0);
    return feature ? VekIHlrView_var(feature->GetFather()) : VekIHlrView_var();
  }
};
VEK_EXTENSION(VekGenMechFeatModelEventsExt, VekDataExtension, "VekEarlyGenItem", "HlrViewFeat",
              "VekEarlyGenPoint", "VekEarlyHRVStabilizer", "DrwAxisSysteme", "VekDrwItemCurve",
              "VekDrwItemPoint", "DrwSectionCallout", "DrwProjectionCallout", "DrwDetailCallout",
              "DrwBreakCallout", "VekEarlyGenShape", "DrwGenHybridItem")
VEK_ANSWERS(VekGenMechFeatModelEventsExt, VekIModelEvents)

// ---- Objects that have lines or points only at times ----

VEK_EXTENSION(VekEarlyGenShapeExtIVisProperties, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeExtIVisProperties, VekIVisProperties)

// A record of the user's changes keeps the properties of whatever it stands for. It has those alone that the
// user changed: a standard value would pass for a change, too.
class VekGIMEExtIVisProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekGIMEExtIVisProperties, VekExtIVisProperties)
 public:
  HRESULT IsGeomTypeDefined(int geomType) override {
    return geomType == VekGeomObject || geomType == VekGeomLines || geomType == VekGeomPoints ? S_OK : E_FAIL;
  }

 protected:
  int GetOneStandardProperty(VekVisPropertiesValues&, int, int) override { return E_FAIL; }
};
VEK_EXTENSION(VekGIMEExtIVisProperties, VekDataExtension, "GenItemMappingElt", "LigthGenItemMappingElt")
VEK_ANSWERS(VekGIMEExtIVisProperties, VekIVisProperties)
