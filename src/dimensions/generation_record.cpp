#include "dimensions/generation_record.h"

#include "early_items/early_types.h"
#include "platform/drafting/dimensions_scripting.h"
#include "startup/traces.h"

namespace {

constexpr char kType[] = "VekGenDimEarly";
constexpr char kBlock[] = "MainSpecs";
constexpr int kOptions = 1;  // the field, one bit an option

class GenerationRecordType : public VekEarlyType {
 public:
  using VekEarlyType::VekEarlyType;
  void Prepare(VekIEarlySpec& record) override { record.UseBlock(kBlock); }
} theType({kType, "VekGenDimEarlyData", kBlock, 1, "gendim", "VekDftGenDim.m/src/VekGenDimEarly", 47});

class TracedCall {
 public:
  explicit TracedCall(const char* name) : name_(name) { Trace("===> VekGenDimEarly::"); }
  ~TracedCall() { Trace("<=== VekGenDimEarly::"); }

 private:
  void Trace(const char* arrow) const {
    if (Trace::DrwRimbelTrace.IsActive())
      Trace::DrwRimbelTrace.TraPutLN((std::string(arrow) + name_).c_str());
  }
  const char* name_;
};

}  // namespace

class VekGenDimEarlyExt : public VekIDrwGenDim {
  VEK_COMPONENT(VekGenDimEarlyExt)
 public:
  HRESULT SetRootAttribute(int index, int value) override {
    const TracedCall traced("SetRootAttribute");
    if (!IsOption(index)) return E_FAIL;
    const VekIEarlySpec_var record = GetImpl(0);
    const int before = record->GetInteger(kOptions), others = before & ~(1 << index);
    const int after = value == 1 ? others | 1 << index : others;
    if (after != before) record->SetInteger(after, kOptions);  // or the drawing would count as changed
    return S_OK;
  }
  HRESULT GetRootAttribute(int index, int& value) override {
    const TracedCall traced("GetRootAttribute");
    value = 0;
    if (!IsOption(index)) return E_FAIL;
    value = VekIEarlySpec_var(GetImpl(0))->GetInteger(kOptions) >> index & 1;
    return S_OK;
  }

 private:
  static bool IsOption(int index) { return index >= 0 && index < 8; }
};
VEK_EXTENSION(VekGenDimEarlyExt, VekCodeExtension, kType)
VEK_ANSWERS(VekGenDimEarlyExt, VekIDrwGenDim)

HRESULT VekGenDimEarlyServices::CreateGenDim(VekIContainer* container, const IID& iid, void** record) {
  if (!container || !record) return E_INVALIDARG;
  const VekIEarlySpec_var made = VekCreateEarlySpec(kType, kType, container);
  if (!made) return E_FAIL;
  made->SetInteger(1, kOptions);
  return made->QueryInterface(iid, record);
}
