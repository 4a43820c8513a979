// The standards and view styles that a drawing holds: features of its container, saved and undone with it.
#pragma once

#include <memory>
#include <vector>

#include "platform/features/feature.h"
#include "platform/styles/style_sheet.h"
#include "platform/styles/styles.h"

inline constexpr char kStandards[] = "drafting";  // categories
inline constexpr char kViewStyles[] = "generativeparameters";
inline constexpr char kDefaultViewStyle[] = "DefaultGenerativeStyle";

// One of them. A view style also knows the views that follow it.
class VekEDrwStandardProperties : public VekIDftStdProperties, public VekIDftGVSProperties {
  VEK_COMPONENT(VekEDrwStandardProperties)
 public:
  VekUnicodeString GetName() override;
  VekListValVekBaseUnknown_var ListUsers(const VekBaseUnknown_var& viewFeature) override;
  HRESULT AttachTo(const VekBaseUnknown_var& viewFeature) override;
  HRESULT DetachFrom(const VekBaseUnknown_var& component) override;

  VekUnicodeString GetCategory();
  // Null when the drawing was damaged.
  std::shared_ptr<const VekStyleSheet> GetSheet();

 private:
  VekISpecAttribute_var Attribute(const char* name);

  std::shared_ptr<const VekStyleSheet> sheet_;
  int stamp_ = 0;  // of the definition that the sheet was read from
};

// On the container.
class VekEDrwStandardManager : public VekIStandardManager, public VekIDftStdPropsManager {
  VEK_COMPONENT(VekEDrwStandardManager)
 public:
  HRESULT ListStandards(VekListValVekUnicodeString& keys) override;
  HRESULT ImportStandard(const VekUnicodeString& key, VekIStandardManager* source) override;
  VekListValVekBaseUnknown_var ListProperties(const VekUnicodeString& category) override;

  // Null when the drawing holds none of that name.
  VekEDrwStandardProperties* Find(const VekUnicodeString& category, const VekUnicodeString& name);
  HRESULT Add(const VekUnicodeString& category, const VekUnicodeString& name, const VekStyleSheet& sheet);

 private:
  const std::vector<VekISpecObject_var>& Standards();

  std::vector<VekISpecObject_var>
      standards_;  // also those that an undo took back, for as long as a redo may come
  bool listed_ = false;
};

// The one of the manager's drawing, else that of the standards' folder. Null when there is none.
std::shared_ptr<const VekStyleSheet> VekFindStandard(VekIStandardManager* manager,
                                                     const VekUnicodeString& category,
                                                     const VekUnicodeString& name);
// Brings one into the manager's drawing that was found in another one. S_FALSE when it has one of that name.
HRESULT VekAddStandard(VekIStandardManager* manager, const VekUnicodeString& category,
                       const VekUnicodeString& name, const VekStyleSheet& sheet);
// Raises the stamp that tells a view that its style, or what it overrides of it, is no longer the one it was
// made with.
void VekMarkStyleChanged(VekBaseUnknown* viewFeature);
// Short for what the standard in force and a view style say in the drawing that the object belongs to:
// drawings that answer the same draw a view alike.
VekUnicodeString VekSummarizeStandards(VekBaseUnknown* object, const VekUnicodeString& viewStyle);
// The manager of the drawing that the object belongs to.
VekIStandardManager_var VekGetStandardManager(VekBaseUnknown* object);
