// How a view finds its style and reads the style's values.
#include "interfaces/view_feature.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "view_spec/style_services.h"

// The view stays without a component when no 3D view lends it a style. Callers test for null to
// choose between that style and the view's own.
static VekIDftComponentWithGVS_var StyleOf3DView(VekBaseUnknown* view) {
  VekIDftComponentWithGVS_var component;
  VekDftGVSModelerServices::GetGVSFrom3DView(VekIDftGenView_var(view), component);
  return component;
}

// ---- The style of a view ----

class VekEDftGenComponentWithGVS : public VekIDftComponentWithGVS {
  VEK_COMPONENT(VekEDftGenComponentWithGVS)
 public:
  // A style that comes from a 3D view cannot be changed from here.
  bool IsGVSModifiable() override { return !StyleOf3DView(GetImpl(0)); }
  VekIDftGVSProperties_var GetGVS() override;
  int GetGVSTimeStamp() override;
  VekIDftGVSOverloadOwner_var GetGVSOverloadOwner() override {
    return VekISpecObject_var(GetImpl(0))->GetFather();
  }
};
VEK_EXTENSION(VekEDftGenComponentWithGVS, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenComponentWithGVS, VekIDftComponentWithGVS)

VekIDftGVSProperties_var VekEDftGenComponentWithGVS::GetGVS() {
  // Three sources are tried in order: the 3D view, the styles of the drawing, and the name stored
  // in the view. The first that answers wins, so a 3D style hides a style that the drawing assigns
  // to the same view.
  if (VekIDftComponentWithGVS_var of3D = StyleOf3DView(GetImpl(0))) return of3D->GetGVS();
  VekISpecObject_var feature = GetImpl(0);
  VekIDftStdPropsManager_var styles = feature->GetFeatContainer();
  if (!VekAssert(styles)) return nullptr;
  // The link is kept on the side of the style, so the view has to look for itself among the users
  // of each one.
  for (const VekIDftStdProperties_var style : styles->ListProperties(kViewStyles))
    if (style && style->ListUsers(feature).Locate(feature)) return style;

  // Older drawings name the file of the style only.
  VekUnicodeString name =
      VekDftGVSToolbox::ConvertStandardToGVSNaming(VekFields(feature).GetString("GPSName"));
  // This branch makes a new object at each call, so two results cannot be compared by their
  // pointers.
  return name.IsEmpty() ? nullptr : new VekDftGenGVSPropertiesLegacy(name);
}

int VekEDftGenComponentWithGVS::GetGVSTimeStamp() {
  constexpr int kStampsOf3DStyles = 32;
  int variants = 0;
  VekIDftGenViewVersioning_var versioning = GetImpl(0);
  // Only views computed with this variant follow the stamp of the 3D style. The value 509, which
  // SetTSAlgoComputation writes, contains 32 (509 = 256 + 128 + 64 + 32 + 16 + 8 + 4 + 1), so it
  // qualifies. A view with 0 keeps to its own GVS_ts, even if its style comes from a 3D view.
  if (versioning && SUCCEEDED(versioning->GetTSAlgoComputation(variants)) && (variants & kStampsOf3DStyles))
    if (VekIDftComponentWithGVS_var of3D = StyleOf3DView(GetImpl(0))) return of3D->GetGVSTimeStamp();
  return VekFields(GetImpl(0)).GetInteger("GVS_ts");
}

// ---- Its values ----

// During an update everybody who asks shares one reader, and the name is looked up once.
class VekDftGenGVSSpecsAccessHlrView : public VekIDftGenGVSSpecsAccess,
                                       public VekIDftGenGVSSpecsAccessInternal,
                                       public VekIDftGenGVSAccesCacheManager {
  VEK_COMPONENT(VekDftGenGVSSpecsAccessHlrView)
 public:
  HRESULT GetGVSName(VekUnicodeString& name) override;
  HRESULT GetGVSReader(VekIDftGenGVSReader_var& reader) override;
  HRESULT GetGVSReaderNoCache(VekIDftGenGVSReader_var& reader) override;
  // Success always comes with an access: a service that succeeds but hands out nothing is reported
  // as E_FAIL, and other success codes become S_OK.
  HRESULT GetGVSOverloadAccess(VekIDftGenGVSOverloadAccess_var& access, bool create) override {
    access = nullptr;
    HRESULT rc = VekDftGVSOverloadServices::GetGVSOverloadAccess(GetImpl(0), create, access.Receive());
    return SUCCEEDED(rc) && access ? S_OK : E_FAIL;
  }
  HRESULT RemoveGVSOverloadAccess() override {
    return SUCCEEDED(VekDftGVSOverloadServices::RemoveGVSOverloadAccess(GetImpl(0))) ? S_OK : E_FAIL;
  }
  // Only switches the use of the cache. name_ and reader_ keep their content until ResetCache, so
  // whatever was kept before comes back when the cache is switched on again without a reset.
  HRESULT SetCacheActive(bool active) override {
    caches_ = active;
    return S_OK;
  }
  HRESULT ResetCache() override {
    name_ = "";
    reader_ = nullptr;
    return S_OK;
  }

 private:
  VekIDftGenGVSReader_var MakeReader();

  // Off at first: until SetCacheActive(true), each request looks up the name and makes a reader
  // anew.
  bool caches_ = false;
  VekUnicodeString name_;
  VekIDftGenGVSReader_var reader_;
};
VEK_EXTENSION(VekDftGenGVSSpecsAccessHlrView, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDftGenGVSSpecsAccessHlrView, VekIDftGenGVSSpecsAccess)
VEK_ANSWERS(VekDftGenGVSSpecsAccessHlrView, VekIDftGenGVSSpecsAccessInternal)
VEK_ANSWERS(VekDftGenGVSSpecsAccessHlrView, VekIDftGenGVSAccesCacheManager)

static VekUnicodeString StyleNameOf(VekBaseUnknown* view) {
  // Goes through the component, not the stored field, so that a style lent by a 3D view gives its
  // name too. Empty if there is no component or no style.
  VekIDftComponentWithGVS_var component = view;
  VekIDftGVSProperties_var style = component ? component->GetGVS() : VekIDftGVSProperties_var();
  return style ? style->GetName() : VekUnicodeString();
}

HRESULT VekDftGenGVSSpecsAccessHlrView::GetGVSName(VekUnicodeString& name) {
  // Without the cache, name starts empty, which forces a new lookup and leaves name_ alone. An
  // empty name that was kept is looked up again as well, so a failure is not remembered.
  name = caches_ ? name_ : VekUnicodeString();
  if (name.IsEmpty()) name = VekDftGVSToolbox::ConvertStandardToGVSNaming(StyleNameOf(GetImpl(0)));
  if (caches_) name_ = name;
  return name.IsEmpty() ? E_FAIL : S_OK;
}

VekIDftGenGVSReader_var VekDftGenGVSSpecsAccessHlrView::MakeReader() {
  VekUnicodeString name = StyleNameOf(GetImpl(0));
  VekIStandardManager_var manager = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
  VekIDftGenGVSReaderInternal_var reader = new VekDftGenGVSReaderImpl;
  // A reader is handed out only once its access is defined; a missing name or manager ends in
  // null.
  if (name.IsEmpty() || !manager || FAILED(reader->DefineAccess(name, manager))) return nullptr;
  // The component needs no test here: the name is not empty, and StyleNameOf could only get it
  // from that component. Without an owner, the reader is given a null overload.
  VekIDftGVSOverloadOwner_var owner = VekIDftComponentWithGVS_var(GetImpl(0))->GetGVSOverloadOwner();
  reader->SetOverload(owner ? owner->GetGVSOverload() : VekIDftGVSOverload_var());
  return reader;
}

// With a 3D style, the request goes to the access of the 3D view, through its ordinary
// GetGVSReader. The reader is cleared first, so a view without an access to ask returns null along
// with E_FAIL.
HRESULT VekDftGenGVSSpecsAccessHlrView::GetGVSReaderNoCache(VekIDftGenGVSReader_var& reader) {
  reader = nullptr;
  if (VekIDftComponentWithGVS_var of3D = StyleOf3DView(GetImpl(0))) {
    VekIDftGenGVSSpecsAccess_var access = of3D;
    return access ? access->GetGVSReader(reader) : E_FAIL;
  }
  reader = MakeReader();
  return reader ? S_OK : E_FAIL;
}

// The reader of a 3D view belongs to that view, which may change it: it is never kept.
HRESULT VekDftGenGVSSpecsAccessHlrView::GetGVSReader(VekIDftGenGVSReader_var& reader) {
  // The 3D style is asked for at each call, even with the cache on, so a reader kept earlier is
  // not used once a 3D view lends its style.
  if (!caches_ || StyleOf3DView(GetImpl(0))) return GetGVSReaderNoCache(reader);
  // A failed attempt leaves reader_ null, and the next call tries again.
  if (!reader_) reader_ = MakeReader();
  reader = reader_;
  return reader ? S_OK : E_FAIL;
}

// ---- As parameters ----

class VekEDftViewGenParamAccessXML : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(VekEDftViewGenParamAccessXML, VekDftGenGVSAccessAdpt)
 public:
  HRESULT GetName(VekUnicodeString* name) override {
    VekIHlrView_var view = GetImpl(0);
    if (!name) return E_INVALIDARG;
    return view && SUCCEEDED(view->GetGPSName(name)) ? S_OK : E_FAIL;
  }
  // A view reads its own style, whatever it is told.
  HRESULT DefineAccess(const VekUnicodeString&, VekIStandardManager*) override {
    return SetViewForGVSAccess(GetImpl(0));
  }
  HRESULT GetPathToObject(VekUnicodeString* path) override {
    if (!path) return E_INVALIDARG;
    *path = "Drafting";
    return S_OK;
  }
  HRESULT GetStdManager(VekIStandardManager** manager) override {
    if (!manager) return E_INVALIDARG;
    if (!GetCurrentAccess()) return E_FAIL;
    // The manager already known is preferred. Only if there is none is the access set up from the
    // view, and GetCurrentAccess() is then asked again instead of reusing the earlier answer.
    if (VekIStandardManager_var known = GetCurrentAccess()->GetStandardManager())
      return known.GiveTo(manager);
    SetViewForGVSAccess(GetImpl(0));
    return GetCurrentAccess()->GetStandardManager().GiveTo(manager);
  }

 protected:
  int AllowBuffer() override { return 0; }
};
VEK_EXTENSION(VekEDftViewGenParamAccessXML, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftViewGenParamAccessXML, VekIDftGenParamAccess)

// Styles that say how the bodies of a part are drawn are still on trial.
class VekEDftMechToolGPSAccess : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(VekEDftMechToolGPSAccess, VekDftGenGVSAccessAdpt)
 public:
  HRESULT GetPathToObject(VekUnicodeString* path) override {
    if (!path) return E_INVALIDARG;
    *path = "MechanicalTool";
    return S_OK;
  }
};
extern "C" int VekPreCondMechToolGPSAccess() {
  // The conversion through bool turns any value that is set into 1.
  return bool(Switch::GPS_TEST);
}
VEK_EXTENSION(VekEDftMechToolGPSAccess, VekDataExtension, "MechanicalTool")
VEK_ANSWERS(VekEDftMechToolGPSAccess, VekIDftGenParamAccess)
VEK_PRECONDITION(VekEDftMechToolGPSAccess, VekPreCondMechToolGPSAccess)

// ---- The styles of a drawing ----

class VekEDftGenGVSManager : public VekDftGVSManagerAdapter {
  VEK_COMPONENT(VekEDftGenGVSManager, VekDftGVSManagerAdapter)
 public:
  VekIDftGVSProperties_var AddViewStyleProperties(const VekUnicodeString& name) override {
    VekIDftGVSProperties_var style = VekDftGVSManagerAdapter::AddViewStyleProperties(name);
    // Redrawn after the style has been added, so that the tree can show it.
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
    return style;
  }
  HRESULT RemoveViewStyleProperties(const VekIDftGVSProperties_var& style) override {
    if (!style) return E_INVALIDARG;
    // The views let go of the style before it is removed; otherwise they would still refer to a
    // style that is gone. The list of users comes from the style itself, so this must run while it
    // still exists.
    for (const VekIHlrView_var view : style->ListUsers(GetImpl(0)))
      if (view) view->RemoveGVS();
    // The result is kept for the return, and the tree is redrawn even if the removal failed, since
    // the views have already changed.
    HRESULT rc = VekDftGVSManagerAdapter::RemoveViewStyleProperties(style);
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
    return rc;
  }
};
VEK_EXTENSION(VekEDftGenGVSManager, VekCodeExtension, "VekDrwCont")
VEK_ANSWERS(VekEDftGenGVSManager, VekIDftGVSManager)
