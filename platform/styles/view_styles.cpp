// Values of view styles: what overrides them, who reads them, and for which object.
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "platform/styles/style_sheet.h"

// ---- One named value ----

class VekGVSAttributeDescription : public VekIDftGenGVSAttributeDescription {
  VEK_COMPONENT(VekGVSAttributeDescription)
 public:
  VekGVSAttributeDescription(const VekUnicodeString& name, const VekStyleValue& value)
      : name_(name), value_(value) {}
  HRESULT GetName(VekUnicodeString& name) override {
    name = name_;
    return S_OK;
  }
  HRESULT GetType(int& type) override {
    type = static_cast<int>(value_.value.index());
    return S_OK;
  }
  HRESULT GetIntegerValue(int& value) override { return Get(value); }
  HRESULT GetRealValue(double& value) override { return Get(value); }
  HRESULT GetStringValue(VekUnicodeString& value) override { return Get(value); }
  HRESULT GetTripleValue(int& first, int& second, int& third) override {
    std::array<int, 3> values;
    if (FAILED(Get(values))) return E_FAIL;
    first = values[0];
    second = values[1];
    third = values[2];
    return S_OK;
  }
  const VekStyleValue& GetValue() const { return value_; }

 private:
  template <class T>
  HRESULT Get(T& value) const {
    const T* held = value_.As<T>();
    if (!held) return E_FAIL;
    value = *held;
    return S_OK;
  }
  VekUnicodeString name_;
  VekStyleValue value_;
};
VEK_EXTENSION(VekGVSAttributeDescription, VekStandalone, VekNull)
VEK_ANSWERS(VekGVSAttributeDescription, VekIDftGenGVSAttributeDescription)

// ---- What a view overrides ----

// Two lists of texts on the generative-view feature: names, and values with their kind in front ("i 4", "r
// 0.5", "t Yes", "c 255 0 0").
class VekGVSOverload : public VekIDftGenGVSOverloadAccess {
  VEK_COMPONENT(VekGVSOverload)
 public:
  static constexpr char kNames[] = "StyleOverloadNames", kValues[] = "StyleOverloadValues";
  explicit VekGVSOverload(const VekISpecObject_var& viewFeature) : feature_(viewFeature) {}

  HRESULT ListAttributeDescriptions(VekListValVekIDftGenGVSAttributeDescription** descriptions) override;
  HRESULT SetIntegerOverload(const VekUnicodeString& name, int value) override {
    return Set(name, "i " + std::to_string(value));
  }
  HRESULT SetRealOverload(const VekUnicodeString& name, double value) override {
    return Set(name, VekUnicodeString("r ") + VekUnicodeString().BuildFromNum(value, "%.17g"));
  }
  HRESULT SetStringOverload(const VekUnicodeString& name, const VekUnicodeString& value) override {
    return Set(name, VekUnicodeString("t ") + value);
  }
  HRESULT SetTripleOverload(const VekUnicodeString& name, int first, int second, int third) override {
    return Set(name,
               "c " + std::to_string(first) + " " + std::to_string(second) + " " + std::to_string(third));
  }

 private:
  HRESULT Set(const VekUnicodeString& name, const VekUnicodeString& value);
  VekISpecObject_var feature_;
};
VEK_EXTENSION(VekGVSOverload, VekStandalone, VekNull)
VEK_ANSWERS(VekGVSOverload, VekIDftGenGVSOverloadAccess)
VEK_ANSWERS(VekGVSOverload, VekIDftGVSOverload)

HRESULT VekGVSOverload::Set(const VekUnicodeString& name, const VekUnicodeString& value) {
  if (name.IsEmpty()) return E_INVALIDARG;
  VekISpecAttribute_var names = feature_->AddListAttribute(kNames, VekStringAttribute);
  VekISpecAttribute_var values = feature_->AddListAttribute(kValues, VekStringAttribute);
  int position = 1;
  while (position <= names->GetListSize() && !(names->GetString(position) == name)) ++position;
  VekMarkStyleChanged(feature_);
  HRESULT rc = names->SetString(name, position);
  return FAILED(rc) ? rc : values->SetString(value, position);
}

static bool Decode(const std::string& text, VekStyleValue& value) {
  int number, color[3];
  double real;
  if (text.rfind("t ", 0) == 0) {
    value.value = VekUnicodeString(text.substr(2));
    return true;
  }
  if (std::sscanf(text.c_str(), "i %d", &number) == 1) {
    value.value = number;
    return true;
  }
  if (VekUnicodeString(text).ConvertToNum(real, "r %lf") == 1) {
    value.value = real;
    return true;
  }
  if (std::sscanf(text.c_str(), "c %d %d %d", color, color + 1, color + 2) != 3) return false;
  value.value = std::array{color[0], color[1], color[2]};
  return true;
}

HRESULT VekGVSOverload::ListAttributeDescriptions(
    VekListValVekIDftGenGVSAttributeDescription** descriptions) {
  if (!descriptions) return E_INVALIDARG;
  auto* list = *descriptions = new VekListValVekIDftGenGVSAttributeDescription;
  VekISpecAttribute_var names = feature_->GetAttribute(kNames), values = feature_->GetAttribute(kValues);
  VekStyleValue value;
  for (int i = 1; names && values && i <= names->GetListSize(); ++i)
    if (Decode(values->GetString(i).ToStdString(), value))
      list->Append(new VekGVSAttributeDescription(names->GetString(i), value));
  return S_OK;
}

HRESULT VekDftGVSOverloadServices::GetGVSOverloadAccess(VekBaseUnknown* viewFeature, bool create,
                                                        VekIDftGenGVSOverloadAccess** access) {
  VekISpecObject_var feature = viewFeature;
  if (!feature || !access) return E_INVALIDARG;
  if (!create && !feature->GetAttribute(VekGVSOverload::kNames)) return E_FAIL;
  if (create) feature->AddListAttribute(VekGVSOverload::kNames, VekStringAttribute);
  return VekIDftGenGVSOverloadAccess_var(new VekGVSOverload(feature)).GiveTo(access);
}

HRESULT VekDftGVSOverloadServices::RemoveGVSOverloadAccess(VekBaseUnknown* viewFeature) {
  VekISpecObject_var feature = viewFeature;
  if (!feature) return E_INVALIDARG;
  for (const char* name : {VekGVSOverload::kNames, VekGVSOverload::kValues})
    if (feature->GetAttribute(name)) feature->RemoveAttribute(name);
  VekMarkStyleChanged(feature);
  return S_OK;
}

// The generative-view feature of a drawing view.
static VekISpecObject_var ViewFeatureOf(const VekISpecObject_var& view) {
  VekISpecAttribute_var attribute = view ? view->GetAttribute("HlrViewattr") : nullptr;
  return attribute ? attribute->GetSpecObject() : nullptr;
}

class VekEDrwGVSOverloadOwner : public VekIDftGVSOverloadOwner {
  VEK_COMPONENT(VekEDrwGVSOverloadOwner)
 public:
  VekIDftGVSOverload_var GetGVSOverload() override {
    VekIDftGenGVSOverloadAccess_var access;
    VekDftGVSOverloadServices::GetGVSOverloadAccess(ViewFeatureOf(this), false, access.Receive());
    return access;
  }
  HRESULT ResetGVSOverload() override {
    return VekDftGVSOverloadServices::RemoveGVSOverloadAccess(ViewFeatureOf(this));
  }
};
VEK_EXTENSION(VekEDrwGVSOverloadOwner, VekCodeExtension, "View")
VEK_ANSWERS(VekEDrwGVSOverloadOwner, VekIDftGVSOverloadOwner)

// ---- The reader of a style ----

VEK_EXTENSION(VekDftGenGVSReaderImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenGVSReaderImpl, VekIDftGenGVSReader)
VEK_ANSWERS(VekDftGenGVSReaderImpl, VekIDftGenGVSReaderInternal)
VEK_CREATES(VekDftGenGVSReaderImpl)

HRESULT VekDftGenGVSReaderImpl::DefineAccess(const VekUnicodeString& styleName,
                                             VekIStandardManager* manager) {
  VekUnicodeString name = VekDftGVSToolbox::ConvertStandardToGVSNaming(styleName);
  std::shared_ptr<const VekStyleSheet> style = VekFindStandard(manager, kViewStyles, name);
  if (!style) return E_FAIL;
  manager_ = VekBaseUnknown_WR(manager);
  name_ = name;
  style_ = style;
  return S_OK;
}

HRESULT VekDftGenGVSReaderImpl::SetOverload(const VekIDftGVSOverload_var& overload) {
  overloads_ = nullptr;
  VekListValVekIDftGenGVSAttributeDescription* list = nullptr;
  if (!overload || FAILED(overload->ListAttributeDescriptions(&list)) || !list) return S_OK;
  std::unique_ptr<VekListValVekIDftGenGVSAttributeDescription> descriptions(list);
  auto sheet = std::make_shared<VekStyleSheet>();
  for (const VekIDftGenGVSAttributeDescription_var& one : *descriptions) {
    VekUnicodeString name;
    auto* description = VekSysDynamicCast<VekGVSAttributeDescription>(one->GetImpl(1));
    if (description && SUCCEEDED(one->GetName(name))) sheet->Set(name.ToStdString(), description->GetValue());
  }
  overloads_ = sheet;
  return S_OK;
}

HRESULT VekDftGenGVSReaderImpl::GetStyleName(VekUnicodeString& name) {
  if (!style_) return E_FAIL;
  name = name_;
  return S_OK;
}

const VekStyleValue* VekDftGenGVSReaderImpl::Find(const VekUnicodeString& fullName) const {
  const std::string& path = fullName.ToStdString();
  if (!style_) return nullptr;
  if (overloads_) {
    // Overloads bear the full path, or the name as views read it.
    if (const VekStyleValue* value = overloads_->Find(path)) return value;
    if (const VekStyleValue* value = overloads_->Find(path.substr(path.find('.') + 1))) return value;
  }
  return style_->Find(path);
}

// A value that the style has in another type would never be read.
HRESULT VekDftGenGVSReaderImpl::Describe(const VekUnicodeString& name, const VekStyleValue& value,
                                         VekIDftGenGVSAttributeDescription** description) const {
  if (!description || name.IsEmpty()) return E_INVALIDARG;
  for (const VekUnicodeString& path : {name, VekUnicodeString("Drafting.") + name}) {
    const VekStyleValue* known = style_ ? style_->Find(path.ToStdString()) : nullptr;
    if (known && known->value.index() != value.value.index()) return E_INVALIDARG;
  }
  return VekIDftGenGVSAttributeDescription_var(new VekGVSAttributeDescription(name, value))
      .GiveTo(description);
}

HRESULT VekDftGenGVSReaderImpl::CreateIntegerDescription(const VekUnicodeString& name, int value,
                                                         VekIDftGenGVSAttributeDescription** description) {
  return Describe(name, {value}, description);
}
HRESULT VekDftGenGVSReaderImpl::CreateTextDescription(const VekUnicodeString& name,
                                                      const VekUnicodeString& value,
                                                      VekIDftGenGVSAttributeDescription** description, int) {
  return Describe(name, {value}, description);
}
HRESULT VekDftGenGVSReaderImpl::CreateRealDescription(const VekUnicodeString& name, double value,
                                                      VekIDftGenGVSAttributeDescription** description) {
  return Describe(name, {value}, description);
}
HRESULT VekDftGenGVSReaderImpl::CreateTripleDescription(const VekUnicodeString& name, int first, int second,
                                                        int third,
                                                        VekIDftGenGVSAttributeDescription** description) {
  return Describe(name, {std::array{first, second, third}}, description);
}

// ---- The values of one object ----

VEK_EXTENSION(VekDftGenGVSAccessAdpt, VekStandalone, VekNull)

const VekStyleValue* VekDftGenGVSAccessAdpt::Find(const VekUnicodeString& name) {
  auto* reader = reader_ ? VekSysDynamicCast<VekDftGenGVSReaderImpl>(reader_->GetImpl(1)) : nullptr;
  if (!reader) return nullptr;
  VekUnicodeString path;
  return SUCCEEDED(GetPathToObject(&path)) && !path.IsEmpty() ? reader->Find(path + "." + name)
                                                              : reader->Find(name);
}

template <class T>
static HRESULT ReadValue(const VekStyleValue* found, T& value) {
  return found && found->Read(value) ? S_OK : E_FAIL;
}

HRESULT VekDftGenGVSAccessAdpt::GetAttribute(const VekUnicodeString& name, int& first, int& second,
                                             int& third) {
  std::array<int, 3> values;
  if (FAILED(ReadValue(Find(name), values))) return E_FAIL;
  first = values[0];
  second = values[1];
  third = values[2];
  return S_OK;
}
HRESULT VekDftGenGVSAccessAdpt::GetAttribute(const VekUnicodeString& name, int& value) {
  return ReadValue(Find(name), value);
}
HRESULT VekDftGenGVSAccessAdpt::GetAttribute(const VekUnicodeString& name, long& value) {
  int number = 0;
  if (FAILED(ReadValue(Find(name), number))) return E_FAIL;
  value = number;
  return S_OK;
}
HRESULT VekDftGenGVSAccessAdpt::GetAttribute(const VekUnicodeString& name, VekUnicodeString& value) {
  return ReadValue(Find(name), value);
}
HRESULT VekDftGenGVSAccessAdpt::GetAttribute(const VekUnicodeString& name, double& value) {
  return ReadValue(Find(name), value);
}

HRESULT VekDftGenGVSAccessAdpt::GetName(VekUnicodeString* name) {
  if (!name) return E_INVALIDARG;
  return reader_ ? reader_->GetStyleName(*name) : E_FAIL;
}

HRESULT VekDftGenGVSAccessAdpt::GetPathToObject(VekUnicodeString* path) {
  return GetGPSName(path);
}

HRESULT VekDftGenGVSAccessAdpt::GetLineicGraphicProperties(const VekUnicodeString&, int&, int&, int*) {
  return E_NOTIMPL;
}

HRESULT VekDftGenGVSAccessAdpt::GetStdManager(VekIStandardManager** manager) {
  if (!manager) return E_INVALIDARG;
  return reader_ ? reader_->GetStandardManager().GiveTo(manager) : E_FAIL;
}

HRESULT VekDftGenGVSAccessAdpt::DefineAccess(const VekUnicodeString& styleName,
                                             VekIStandardManager* manager) {
  VekIDftGenGVSReaderInternal_var reader = new VekDftGenGVSReaderImpl;
  HRESULT rc = reader->DefineAccess(styleName, manager);
  if (SUCCEEDED(rc)) reader_ = reader;
  return rc;
}

HRESULT VekDftGenGVSAccessAdpt::SetViewForGVSAccess(VekBaseUnknown* view) {
  VekIDftGenGVSReader_var reader;
  // During an update the view hands everybody the same reader.
  VekIDftGenGVSSpecsAccess_var shared = view;
  VekIDftGenGVSSpecsAccessInternal_var own = view;
  HRESULT rc = E_FAIL;
  if (!AllowBuffer() && own)
    rc = own->GetGVSReaderNoCache(reader);
  else if (shared)
    rc = shared->GetGVSReader(reader);
  if (SUCCEEDED(rc)) reader_ = reader;
  return SUCCEEDED(rc) && !reader_ ? E_NOINTERFACE : rc;
}

// ---- The styles of a drawing ----

VEK_EXTENSION(VekDftGVSManagerAdapter, VekStandalone, VekNull)

VekListValVekBaseUnknown_var VekDftGVSManagerAdapter::ListStandardProperties() {
  VekIDftStdPropsManager_var held(this);
  return held ? held->ListProperties(kViewStyles) : VekListValVekBaseUnknown_var();
}

VekListValVekBaseUnknown_var VekDftGVSManagerAdapter::ListEmbededViewStyles() {
  return ListStandardProperties();
}
VekListValVekUnicodeString VekDftGVSManagerAdapter::ListExternalViewStyles() {
  return VekStandardFiles::List(kViewStyles);
}

VekListValVekBaseUnknown_var VekDftGVSManagerAdapter::ListUnusedViewStyles() {
  VekListValVekBaseUnknown_var unused;
  for (const VekBaseUnknown_var& one : ListEmbededViewStyles()) {
    VekIDftGVSProperties_var style = one;
    if (style && !style->ListUsers(nullptr).Size()) unused.Append(one);
  }
  return unused;
}

VekIDftGVSProperties_var VekDftGVSManagerAdapter::AddViewStyleProperties(const VekUnicodeString& name) {
  VekIStandardManager_var manager(this);
  if (!manager || FAILED(manager->ImportStandard(VekUnicodeString(kViewStyles) + ":" + name, nullptr)))
    return CreateLegacyStyle(name);
  for (const VekBaseUnknown_var& one : ListEmbededViewStyles()) {
    VekIDftGVSProperties_var style = one;
    if (!style || !(style->GetName() == name)) continue;
    OnStyleAdded(style);
    return style;
  }
  return nullptr;
}

HRESULT VekDftGVSManagerAdapter::RemoveViewStyleProperties(const VekIDftGVSProperties_var& style) {
  if (!style) return E_INVALIDARG;
  OnStyleRemoved(style);
  return VekDibProtectedServices::DeleteSpecAndConnection(style);
}

// ---- What everybody asks ----

// The object itself, its view, or a father that can have a style.
static VekIDftComponentWithGVS_var StyledViewOf(VekBaseUnknown* object) {
  for (VekBaseUnknown_var at = object; at;) {
    VekISpecObject_var feature = at;
    if (VekIDftComponentWithGVS_var styled = at) return styled;
    if (VekIDftComponentWithGVS_var styled = ViewFeatureOf(feature)) return styled;
    at = feature ? VekBaseUnknown_var(feature->GetFather()) : nullptr;
  }
  return nullptr;
}

HRESULT VekDftGVSToolbox::GetUseGVSSetting(VekBaseUnknown* object, bool& useStyle) {
  if (!object) {
    useStyle = false;
    return S_OK;
  }
  VekIDftComponentWithGVS_var view = StyledViewOf(object);
  if (!view) return E_FAIL;
  useStyle = view->GetGVS().Get();
  return S_OK;
}

HRESULT VekDftGVSToolbox::GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                          int& value) {
  return view ? view->GetAttribute(name, value) : E_INVALIDARG;
}
HRESULT VekDftGVSToolbox::GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                          double& value) {
  return view ? view->GetAttribute(name, value) : E_INVALIDARG;
}
HRESULT VekDftGVSToolbox::GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                          VekUnicodeString& value) {
  return view ? view->GetAttribute(name, value) : E_INVALIDARG;
}
HRESULT VekDftGVSToolbox::GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                          unsigned char& value) {
  VekUnicodeString text;
  HRESULT rc = GetGVSAttribute(view, name, text);
  if (SUCCEEDED(rc)) value = text == "Yes";
  return rc;
}
HRESULT VekDftGVSToolbox::GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                          int (&value)[3]) {
  return view ? view->GetAttribute(name, value[0], value[1], value[2]) : E_INVALIDARG;
}

HRESULT VekDftGVSToolbox::GetWeldExtractionContext(VekBaseUnknown*, bool& extract, int) {
  extract = false;
  return S_OK;
}
HRESULT VekDftGVSToolbox::GetFilledFacesExtractionContext(VekBaseUnknown*, bool& extract) {
  extract = false;
  return S_OK;
}
