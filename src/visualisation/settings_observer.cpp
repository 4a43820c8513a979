// Redraws a view when the 2D settings change that it shows.
#include <optional>

#include "interfaces/view_feature.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/features/feature.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/events.h"

// Register subscribes to the settings and notes how the view looks; SettingChanged then compares
// the new look with the noted one and redraws only what differs. View and settings may both be
// gone by then, so each is fetched and tested before use.
class VekDftGenToolsOptionsHlrViewObserver : public VekI2DbSettingsObserver {
  VEK_COMPONENT(VekDftGenToolsOptionsHlrViewObserver)
 public:
  explicit VekDftGenToolsOptionsHlrViewObserver(VekBaseUnknown* view) : view_(view) { VekAssert(view); }
  void Register();
  void Unregister();
  HRESULT SettingChanged(VekI2DbSettingsObservable* settings) override;

 private:
  // Identifiers of the settings. The first one switches all others.
  enum Setting { kIsOn = 0, kHasColor = 1, kColor = 2, kShowsHatching = 5, kHatching = 6 };
  // The settings at one moment, reduced to what affects the drawing, so that two moments can be
  // compared.
  struct Look {
    explicit Look(VekI2DbSettingsObservable& settings);
    bool showsHatching = true, hasColor = true;
    int hatching = 0;
    unsigned color = 0;
  };

  VekBaseUnknown_WR view_, settings_;
  // Empty until Register has found the settings.
  std::optional<Look> shown_;
};
VEK_EXTENSION(VekDftGenToolsOptionsHlrViewObserver, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenToolsOptionsHlrViewObserver, VekI2DbSettingsObserver)

VekDftGenToolsOptionsHlrViewObserver::Look::Look(VekI2DbSettingsObservable& settings) {
  bool isOn = true;
  int red = 0, green = 0, blue = 0;
  VekAssert(SUCCEEDED(settings.GetBoolSetting(kIsOn, isOn)));
  VekAssert(SUCCEEDED(settings.GetBoolSetting(kShowsHatching, showsHatching)));
  VekAssert(SUCCEEDED(settings.GetIntSetting(kHatching, hatching)));
  VekAssert(SUCCEEDED(settings.GetBoolSetting(kHasColor, hasColor)));
  VekAssert(SUCCEEDED(settings.GetColorSetting(kColor, red, green, blue)));
  // With the main switch off neither hatching nor colour counts, whatever their own settings say.
  // Their values are still read, but SettingChanged passes over them then.
  showsHatching &= isOn;
  hasColor &= isOn;
  // Red lies in the highest byte and the lowest is always 255: 255, 128, 0 becomes 0xFF8000FF. Red
  // is made unsigned first because shifting 255 by 24 does not fit a signed int.
  color = static_cast<unsigned>(red) << 24 | green << 16 | blue << 8 | 255;
}

void VekDftGenToolsOptionsHlrViewObserver::Register() {
  VekISpecObject_var view = view_.Get();
  VekI2DbSettingsObservable_var settings = view ? view->GetFeatContainer() : VekIContainer_var();
  // Without settings nothing is noted, and Unregister later finds nothing to leave.
  if (!VekAssert(settings)) return;
  for (int setting : {kIsOn, kShowsHatching, kHatching, kHasColor, kColor})
    VekAssert(SUCCEEDED(settings->AddObserver(this, setting)));
  // Kept so that Unregister can reach the settings without asking the view for them.
  settings_ = VekBaseUnknown_WR(settings);
  shown_ = Look(*settings);
}

void VekDftGenToolsOptionsHlrViewObserver::Unregister() {
  if (VekI2DbSettingsObservable_var settings = settings_.Get()) settings->RemoveObserver(this);
}

HRESULT VekDftGenToolsOptionsHlrViewObserver::SettingChanged(VekI2DbSettingsObservable* settings) {
  VekIHlrView_var view = view_.Get();
  if (!VekAssert(settings)) return E_UNEXPECTED;
  if (!view || view->IsNull()) return S_OK;  // it was deleted, and may come back
  // Without a noted look the new one is compared with itself, and nothing is redrawn.
  const Look now(*settings), before = shown_.value_or(now);
  shown_ = now;
  // The hatching value matters only while it is shown: going from 2 to 5 with hatching off redraws
  // nothing, switching it on does.
  if (now.showsHatching != before.showsHatching || (now.showsHatching && now.hatching != before.hatching)) {
    const auto shapes = view->GetShapeList();
    // The list counts from 1, so it ends at 1 and not at 0.
    for (int i = shapes.Size(); i > 0; --i)
      if (VekIDrawShape_var shape = shapes[i]; VekAssert(shape))
        VekDibVisuEventsToolbox::DispatchModify(shape);
  }
  // The colour concerns the view itself and not its areas, so a single event is enough.
  if (now.hasColor != before.hasColor || (now.hasColor && now.color != before.color))
    VekDibVisuEventsToolbox::DispatchModify(view, VekIHlrView::ClassId());
  return S_OK;
}

// ---- One for each view that was displayed ----

class VekEGenToolsOptionsInitHlrViewObserver : public VekIDrwGenToolsOptionsInitObserver {
  VEK_COMPONENT(VekEGenToolsOptionsInitHlrViewObserver)
 public:
  ~VekEGenToolsOptionsInitHlrViewObserver() override {
    // The settings would otherwise keep notifying an observer whose view is no longer served.
    if (observer_) observer_->Unregister();
  }
  HRESULT InitObserver() override {
    // May be called again for the same view; a second observer would redraw everything twice.
    if (observer_) return S_OK;
    observer_ = new VekDftGenToolsOptionsHlrViewObserver(GetImpl(0));
    observer_->Register();
    return S_OK;
  }

 private:
  VekHandle<VekDftGenToolsOptionsHlrViewObserver> observer_;
};
VEK_EXTENSION(VekEGenToolsOptionsInitHlrViewObserver, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEGenToolsOptionsInitHlrViewObserver, VekIDrwGenToolsOptionsInitObserver)
