// The 2D settings of drawings, and who hears of them.
#include "platform/drafting/drawing_model.h"
#include "platform/runtime/system.h"

class VekE2DbSettings : public VekI2DbSettingsObservable {
  VEK_COMPONENT(VekE2DbSettings)
 public:
  HRESULT AddObserver(VekI2DbSettingsObserver* observer, int settingId) override {
    if (!observer) return E_INVALIDARG;
    subscriptions_.push_back({observer, settingId});
    return S_OK;
  }
  HRESULT RemoveObserver(VekI2DbSettingsObserver* observer) override {
    return std::erase_if(subscriptions_, [&](const Subscription& one) { return one.observer == observer; })
               ? S_OK
               : E_FAIL;
  }
  HRESULT GetBoolSetting(int id, bool& value) override {
    value = Read(id) != 0;
    return id == 0 || id == 1 || id == 5 ? S_OK : E_INVALIDARG;
  }
  HRESULT GetColorSetting(int id, int& red, int& green, int& blue) override {
    int color = Read(id);
    red = color >> 16 & 255;
    green = color >> 8 & 255;
    blue = color & 255;
    return id == 2 ? S_OK : E_INVALIDARG;
  }
  HRESULT GetIntSetting(int id, int& value) override {
    value = Read(id);
    return id == 6 ? S_OK : E_INVALIDARG;
  }

  void Tell(int id) {
    std::erase_if(subscriptions_,
                  [](const Subscription& one) { return one.observer->IsNull(); });  // deleted views
    std::vector<Subscription> all = subscriptions_;  // one that is called may leave
    for (const Subscription& one : all)
      if (one.id == id) one.observer->SettingChanged(this);
  }

  static std::string KeyOf(int id) { return "Drw_2DSetting_" + std::to_string(id); }

 private:
  struct Subscription {
    VekI2DbSettingsObserver_var observer;
    int id;
  };
  static int Read(int id) {
    int value = 0;
    VekSettingRepository::GetRepository("DraftingOptions")->ReadSetting(KeyOf(id).c_str(), &value);
    return value;
  }
  std::vector<Subscription> subscriptions_;
};
VEK_EXTENSION(VekE2DbSettings, VekDataExtension, "VekDrwCont")
VEK_ANSWERS(VekE2DbSettings, VekI2DbSettingsObservable)

HRESULT VekChangeDraftingSetting(VekDocument* drawing, int id, int value) {
  VekSettingRepository::GetRepository("DraftingOptions")
      ->WriteSetting(VekE2DbSettings::KeyOf(id).c_str(), value);
  VekHandle<VekE2DbSettings> settings = drawing ? drawing->GetSpecContainer() : VekIContainer_var();
  if (!settings) return E_FAIL;
  settings->Tell(id);
  return S_OK;
}
