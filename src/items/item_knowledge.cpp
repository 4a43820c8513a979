// Lines, points and areas of a view as rules and formulas see them.
#include "platform/drafting/generated_items.h"
#include "platform/knowledge/knowledge.h"
#include "platform/products/structure.h"
#include "platform/runtime/errors.h"

// Lets generated items and generated shapes be read as typed instances of one package. Both
// extension classes answer a type name and the package, and leave the rest to their base. Items
// add one value, the instance name, which is worked out from the product at each request; nothing
// is stored here.
static constexpr char kPackage[] = "DrwGenPackage";

class VekDrwGenItemInstanceExt : public VekDrwInstanceAdapt {
  VEK_COMPONENT(VekDrwGenItemInstanceExt, VekDrwInstanceAdapt)
 public:
  // The qualified call is not virtual, so a GetValue in VekDrwInstanceAdapt would not be reached
  // from here.
  VekIValue* GetValue(const VekUnicodeString& name) override {
    return name == "InstanceNameGenItem" ? ReadInstanceName() : VekCkeBasicAdapter::GetValue(name);
  }
  VekUnicodeString GetTypeName() override { return "VekEarlyGenItem"; }
  VekUnicodeString GetPackageName() override { return kPackage; }

 private:
  VekIValue* ReadInstanceName();
};
VEK_EXTENSION(VekDrwGenItemInstanceExt, VekDataExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "VekDrwItemCurve", "VekDrwItemPoint", "DrwGenHybridItem")
VEK_ANSWERS(VekDrwGenItemInstanceExt, VekIInstance)
VEK_ANSWERS(VekDrwGenItemInstanceExt, VekIInstanceAttributes)
VEK_ANSWERS(VekDrwGenItemInstanceExt, VekIParmPublisher)

// What the part is called where it stands.
VekIValue* VekDrwGenItemInstanceExt::ReadInstanceName() {
  const VekIDrawItem_var item = this;
  if (!VekAssert(item)) return nullptr;
  const VekIPrdObject_var product = item->GetProduct();
  const VekIPsiPLMProperties_var properties = product;
  VekIValue_var name;
  // Covers a missing product too, since the product itself is not tested above. Null comes back
  // quietly here, while a failed read of the name below also raises an assertion.
  if (!properties) return nullptr;
  if (SUCCEEDED(properties->GetValue("Name", name.Receive())) && name)
    return VekParmDictionary::CreateString("Name", name->AsString());
  VekAssertionFailed("BOOL IS FALSE", "Impossible to retrieve instance name", __FILE__, __LINE__);
  return nullptr;
}

class VekDrwGenShapeInstanceExt : public VekDrwInstanceAdapt {
  VEK_COMPONENT(VekDrwGenShapeInstanceExt, VekDrwInstanceAdapt)
 public:
  VekUnicodeString GetTypeName() override { return "VekEarlyGenShape"; }
  VekUnicodeString GetPackageName() override { return kPackage; }
};
VEK_EXTENSION(VekDrwGenShapeInstanceExt, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekDrwGenShapeInstanceExt, VekIInstance)
VEK_ANSWERS(VekDrwGenShapeInstanceExt, VekIInstanceAttributes)
VEK_ANSWERS(VekDrwGenShapeInstanceExt, VekIParmPublisher)
