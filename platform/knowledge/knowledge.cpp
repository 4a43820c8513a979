#include "platform/knowledge/knowledge.h"

#include <numbers>

VEK_EXTENSION(VekCkeParm, VekStandalone)
VEK_ANSWERS(VekCkeParm, VekIValue)
VEK_ANSWERS(VekCkeParm, VekICkeParm)
VEK_ANSWERS(VekCkeParm, VekIParmAsStored)
VEK_ANSWERS(VekCkeParm, VekIParmTolerance)
VEK_EXTENSION(VekCkeBasicAdapter, VekStandalone)
VEK_EXTENSION(VekCkeInstanceAdapter, VekStandalone)
VEK_EXTENSION(VekDrwInstanceAdapt, VekStandalone)

// ---- VekCkeParm ----

double VekCkeParm::AsReal() {
  double number = 0;
  VekUnicodeString text;
  if (FAILED(value_.GetDouble(number)) && SUCCEEDED(value_.GetString(text))) text.ConvertToNum(number);
  return number;
}

VekUnicodeString VekCkeParm::AsString() {
  VekUnicodeString text;
  double number = 0;
  if (FAILED(value_.GetString(text)) && SUCCEEDED(value_.GetDouble(number))) text.BuildFromNum(AsReal());
  return text;
}

VekBaseUnknown* VekCkeParm::AsObject() {
  VekBaseUnknown_var object;
  value_.GetObject(object);
  return object;  // the parameter keeps a reference
}

HRESULT VekCkeParm::SetValue(double value) {
  value_ = value;
  return S_OK;
}

double VekCkeParm::GetStoredValue() {
  constexpr double kUnit[] = {1, 1000, 180 / std::numbers::pi};
  return AsReal() * kUnit[kind_];
}

HRESULT VekCkeParm::GetTolerance(double& lower, double& upper) {
  if (tolerance_.empty()) return E_FAIL;
  lower = tolerance_[0];
  upper = tolerance_[1];
  return S_OK;
}

// ---- VekParmDictionary ----

class VekCkeListParm : public VekCkeParm, public VekIList {
  VEK_COMPONENT(VekCkeListParm, VekCkeParm)
 public:
  VekCkeListParm() = default;
  VekCkeListParm(const VekUnicodeString& name, const VekListValVekIValue& items)
      : VekCkeParm(name, items.Size() ? items[1]->AsString() : VekUnicodeString()), items_(items) {}
  int Count() override { return items_.Size(); }
  VekIValue* Item(int position) override {
    return position >= 1 && position <= Count() ? items_[position].Get() : nullptr;
  }

 private:
  VekListValVekIValue items_;
};
VEK_EXTENSION(VekCkeListParm, VekStandalone)
VEK_ANSWERS(VekCkeListParm, VekIList)

VekIValue* VekParmDictionary::CreateBoolean(const VekUnicodeString& name, bool value) {
  return CreateInteger(name, value);
}
VekIValue* VekParmDictionary::CreateInteger(const VekUnicodeString& name, int value) {
  return new VekCkeParm(name, value);
}
VekIValue* VekParmDictionary::CreateReal(const VekUnicodeString& name, double value) {
  return new VekCkeParm(name, value);
}
VekIValue* VekParmDictionary::CreateString(const VekUnicodeString& name, const VekUnicodeString& value) {
  return new VekCkeParm(name, value);
}
VekIValue* VekParmDictionary::CreateObject(VekBaseUnknown* object) {
  return new VekCkeParm("", object);
}
VekIValue* VekParmDictionary::CreateList(const VekUnicodeString& name, const VekListValVekIValue& items) {
  return new VekCkeListParm(name, items);
}

// ---- Visitors ----

VekCkeVisitor* VekCkeCreateStandardVisitor(const char* interfaceName, VekListValVekBaseUnknown_var* found) {
  struct Collector : VekCkeVisitor {
    std::string interfaceName;
    VekListValVekBaseUnknown_var* found;
    void Visit(VekBaseUnknown* object) override {
      VekBaseUnknown_var answer;
      if (object) *answer.Receive() = object->QueryInterface(interfaceName.c_str());
      if (answer && found) found->Append(object);
    }
  };
  auto* collector = new Collector;
  collector->interfaceName = interfaceName;
  collector->found = found;
  return collector;
}

// ---- Scales ----

static VekIScalesServices_var theScalesServices;
VekIScalesServices* VekGlobalFunctions2::GetScalesServices() {
  return theScalesServices;
}
void VekGlobalFunctions2::SetScalesServices(const VekIScalesServices_var& services) {
  theScalesServices = services;
}
