// Base of scripting extensions whose operations are reported: whoever records what scripts do hears of each
// call before it begins and after it returned.
#pragma once

#include "platform/runtime/scripting.h"

// Also when the work throws, which counts as a failure.
template <class Work>
HRESULT ReportCall(VekBaseUnknown* object, int operation, Work work) {
  struct Call {
    Call(VekBaseUnknown* object, int operation) : object(object), operation(operation) {
      ExitBeforeCall(object, operation);
    }
    ~Call() { ExitAfterCall(object, operation, answer); }
    VekBaseUnknown* const object;
    const int operation;
    HRESULT answer = E_FAIL;
  } call(object, operation);
  return call.answer = work();
}

// `kOwn`: how many operations the interface has itself. The five of all scripting objects follow them.
template <class Interface, int kOwn>
class ReportedObject : public Interface, public VekBaseObject {
 public:
  HRESULT get_Application(VekIABase** application) override {
    return Report(kOwn + 1, [&] { return VekBaseObject::get_Application(application); });
  }
  HRESULT get_Parent(VekIABase** parent) override {
    return Report(kOwn + 2, [&] { return VekBaseObject::get_Parent(parent); });
  }
  HRESULT get_Name(BSTR* name) override {
    return Report(kOwn + 3, [&] { return VekBaseObject::get_Name(name); });
  }
  HRESULT put_Name(const char16_t* name) override {
    return Report(kOwn + 4, [&] { return VekBaseObject::put_Name(name); });
  }
  HRESULT GetItem(const VARIANT& id, VekIABase** item) override {
    return Report(kOwn + 5, [&] { return VekBaseObject::GetItem(id, item); });
  }

 protected:
  template <class Work>
  HRESULT Report(int operation, Work work) {
    return ReportCall(this->GetImpl(0), operation, work);
  }
};
