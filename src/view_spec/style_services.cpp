#include "view_spec/style_services.h"

#include <algorithm>
#include <memory>

#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

using Overloads = std::unique_ptr<VekListValVekIDftGenGVSAttributeDescription>;

// ---- A style named by its file ----

VEK_EXTENSION(VekDftGenGVSPropertiesLegacy, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenGVSPropertiesLegacy, VekIDftGVSProperties)

HRESULT VekDftGenGVSPropertiesLegacy::DetachFrom(const VekBaseUnknown_var& component) {
  if (!component) return E_INVALIDARG;
  VekIDftGenView_var view = component;
  VekIDftComponentWithGVS_var styled = component;
  if (!view || !styled) return E_FAIL;
  VekFields(component).Unset("GPSName");
  if (VekIDftGVSOverloadOwner_var owner = styled->GetGVSOverloadOwner()) owner->ResetGVSOverload();
  return S_OK;
}

// ---- What a view overrides ----

static Overloads ListOverloads(VekIDftGVSOverload* overload) {
  VekListValVekIDftGenGVSAttributeDescription* list = nullptr;
  return overload && SUCCEEDED(overload->ListAttributeDescriptions(&list)) ? Overloads(list) : nullptr;
}

static void CopyOverload(VekIDftGenGVSAttributeDescription& from, VekIDftGenGVSOverloadAccess& to) {
  enum { kInteger, kReal, kText, kTriple };
  int type = -1, integer = 0, triple[3] = {};
  double real = 0;
  VekUnicodeString name, text;
  from.GetName(name);
  from.GetType(type);
  if (type == kInteger && SUCCEEDED(from.GetIntegerValue(integer))) to.SetIntegerOverload(name, integer);
  if (type == kReal && SUCCEEDED(from.GetRealValue(real))) to.SetRealOverload(name, real);
  if (type == kText && SUCCEEDED(from.GetStringValue(text))) to.SetStringOverload(name, text);
  if (type == kTriple && SUCCEEDED(from.GetTripleValue(triple[0], triple[1], triple[2])))
    to.SetTripleOverload(name, triple[0], triple[1], triple[2]);
}

static HRESULT CopyOverloads(const Overloads& overloads, const VekIDftGenGVSSpecsAccess_var& view) {
  VekIDftGenGVSOverloadAccess_var access;
  if (FAILED(view->GetGVSOverloadAccess(access, true))) return E_FAIL;
  if (overloads)
    for (const VekIDftGenGVSAttributeDescription_var& overload : *overloads)
      if (overload) CopyOverload(*overload, *access);
  return S_OK;
}

HRESULT VekDftGVSModelerServices::ApplyGVSOverridesToView(VekIDftGenView* view, VekIDftView* drawingView) {
  if (!view || !drawingView) return E_INVALIDARG;
  const VekIHlrView_var feature = view;
  const auto ofDrawing = VekGetGenerated<VekIHlrView>(drawingView);
  if (!VekAssert(feature) || !VekAssert(ofDrawing)) return E_UNEXPECTED;
  VekUnicodeString name, nameOfDrawing;
  feature->GetGPSName(&name);
  ofDrawing->GetGPSName(&nameOfDrawing);
  VekIDftGVSOverloadOwner_var owner = drawingView;
  if (!(name == nameOfDrawing) || !owner) return E_FAIL;
  VekIDftGVSOverload_var overload = owner->GetGVSOverload();
  if (!overload) return S_FALSE;
  VekIDftGenGVSSpecsAccess_var target = view;
  // Listed first: both may be the same store.
  return target ? CopyOverloads(ListOverloads(overload), target) : E_FAIL;
}

// ---- Which style ----

HRESULT VekDftGVSModelerServices::GetGVSFrom3DView(VekIDftGenView* view,
                                                   VekIDftComponentWithGVS_var& component) {
  constexpr int kFirstWithStyleOf3DView = 6209000;
  component = nullptr;
  if (!view) return E_INVALIDARG;
  VekIDftGenVersion_var versioned = view;
  int version = 0;
  if (!versioned || FAILED(versioned->GetGenVersion(&version)) || version < kFirstWithStyleOf3DView)
    return E_FAIL;
  VekIDftGenViewLinks_var links;
  VekIDftGenViewLinks::Links shown;
  if (FAILED(view->GetViewLinks(links.Receive())) || !links || FAILED(links->GetPositiveLinks(shown)))
    return E_FAIL;
  if (shown.Size() == 1) component = shown[1]->GetLinkedObject(1);
  return component ? S_OK : E_FAIL;
}

HRESULT VekDftGVSModelerServices::GetGVSManager(VekIDftGVSManager_var& manager, VekISpecObject* feature) {
  if (!feature) return E_INVALIDARG;
  manager = feature->GetFeatContainer();
  return manager ? S_OK : E_FAIL;
}

// The names listed are all that is accepted: a name from a drawing never becomes a path.
static bool HasStyle(VekIDftGVSManager& manager, const VekUnicodeString& name) {
  const auto embedded = manager.ListEmbededViewStyles();
  return manager.ListExternalViewStyles().Locate(name) ||
         std::any_of(embedded.begin(), embedded.end(),
                     [&](const VekIDftGVSProperties_var style) { return style && style->GetName() == name; });
}
static VekIDftGVSProperties_var FindStyle(VekIDftGVSManager& manager, const VekUnicodeString& name) {
  for (const VekIDftGVSProperties_var style : manager.ListEmbededViewStyles())
    if (style && style->GetName() == name) return style;
  return manager.ListExternalViewStyles().Locate(name) ? manager.AddViewStyleProperties(name)
                                                       : VekIDftGVSProperties_var();
}

HRESULT VekDftGVSModelerServices::ApplyGVSToView(const VekUnicodeString& name, VekIDftGenView* view) {
  if (!view || name.IsEmpty()) return E_INVALIDARG;
  VekIDftComponentWithGVS_var component = view;
  VekISpecObject_var feature = view;
  VekIDftGVSManager_var manager;
  if (!component || !component->IsGVSModifiable() || FAILED(GetGVSManager(manager, feature))) return E_FAIL;
  if (VekIDftGVSProperties_var old = component->GetGVS()) {
    if (old->GetName() == name) return S_FALSE;
    old->DetachFrom(component);
  }
  if (!VekFields(feature).Has("GVS_ts")) feature->AddAttribute("GVS_ts", VekIntegerAttribute);
  VekIDftGVSProperties_var style = FindStyle(*manager, name);
  return style ? style->AttachTo(feature) : E_FAIL;
}

HRESULT VekDftGVSModelerServices::Migrate(VekIDftGenView* view) {
  if (!view) return E_INVALIDARG;
  VekIDftGenGVSSpecsAccess_var access = view;
  VekIDftComponentWithGVS_var component = view;
  if (!access || !component) return E_FAIL;
  VekIDftGVSProperties_var style = component->GetGVS();
  if (!style || !VekSysDynamicCast<VekDftGenGVSPropertiesLegacy>(style->GetImpl(1)) ||
      style->GetName().IsEmpty())
    return S_FALSE;

  // Where the file of the style is missing, a later update finds it.
  VekIDftGVSManager_var manager;
  if (FAILED(GetGVSManager(manager, VekISpecObject_var(view))) || !HasStyle(*manager, style->GetName()))
    return E_FAIL;
  VekIDftGenGVSOverloadAccess_var held;
  Overloads overloads;
  if (SUCCEEDED(access->GetGVSOverloadAccess(held, false))) overloads = ListOverloads(held);
  style->DetachFrom(component);
  HRESULT rc = ApplyGVSToView(style->GetName(), view);
  if (overloads) CopyOverloads(overloads, access);
  return rc;
}
