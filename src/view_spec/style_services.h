// Generative view styles: which one a view follows, and what it overrides.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/styles/styles.h"

VEK_HANDLES(VekIDftView);

class VekDftGVSModelerServices {
 public:
  // Takes a style that the drawing holds, else brings it in from the standards' folder. S_FALSE when the view
  // has it already. Fails for a view that follows its 3D view, and for an unknown name, which leaves the view
  // without style.
  static HRESULT ApplyGVSToView(const VekUnicodeString& style, VekIDftGenView* view);
  // Copies what the drawing view overrides to a generative view of the same style. S_FALSE when there is
  // nothing.
  static HRESULT ApplyGVSOverridesToView(VekIDftGenView* view, VekIDftView* drawingView);
  // The 3D view whose style holds for this one; fails when there is none.
  static HRESULT GetGVSFrom3DView(VekIDftGenView* view, VekIDftComponentWithGVS_var& component);
  static HRESULT GetGVSManager(VekIDftGVSManager_var& manager, VekISpecObject* feature);
  // Views of older drawings name their style by its file only: gives them the style itself, with what they
  // override. S_FALSE for all others.
  static HRESULT Migrate(VekIDftGenView* view);
};

// A style that an older view names by its file. It lasts until the view is migrated.
class VekDftGenGVSPropertiesLegacy : public VekIDftGVSProperties {
  VEK_COMPONENT(VekDftGenGVSPropertiesLegacy)
 public:
  explicit VekDftGenGVSPropertiesLegacy(const VekUnicodeString& name) : name_(name) {}
  VekUnicodeString GetName() override { return name_; }
  VekListValVekBaseUnknown_var ListUsers(const VekBaseUnknown_var&) override { return {}; }
  HRESULT AttachTo(const VekBaseUnknown_var&) override { return E_NOTIMPL; }
  HRESULT DetachFrom(const VekBaseUnknown_var& component) override;

 private:
  VekUnicodeString name_;
};
