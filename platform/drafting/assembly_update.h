// The update of an assembly: whoever takes part says on whom he depends, and is brought up to date after
// them.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIAssemblyUpdateActor);

// ---- Errors ----

class VekIPLMUpdateError : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMUpdateError)
  // What could not be brought up to date.
  virtual VekBaseUnknown_var GetObject() = 0;
  virtual VekUnicodeString GetTitle() = 0;
  virtual VekUnicodeString GetText() = 0;
};
VEK_HANDLES(VekIPLMUpdateError);

// Collects the errors of one update, and hands them out in their order.
class VekIPLMUpdateErrorIterator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMUpdateErrorIterator)
  virtual HRESULT Add(VekBaseUnknown* error) = 0;
  // E_FAIL at the end.
  virtual HRESULT Next(VekIPLMUpdateError** error) = 0;
};
VEK_HANDLES(VekIPLMUpdateErrorIterator);

// Late type "StandardPLMUpdateErrorFactory".
class VekIPLMUpdateErrorFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMUpdateErrorFactory)
  virtual HRESULT CreateIterator(VekIPLMUpdateErrorIterator** errors) = 0;
  virtual VekBaseUnknown_var CreateError(VekBaseUnknown* object, const VekUnicodeString& title,
                                         const VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIPLMUpdateErrorFactory);

// ---- Actors ----

class VekPLMUpdateDepIterator {
 public:
  virtual ~VekPLMUpdateDepIterator() = default;
  // With a reference; E_FAIL at the end.
  virtual HRESULT Next(VekIAssemblyUpdateActor** actor) = 0;
};

enum VekAssemblyUpdateStatus : int {
  VekAssemblyUpToDate = 0,
  VekAssemblyNotUpToDate = 3,
  VekAssemblyStatusUnknown = 6
};

class VekIAssemblyUpdateActor : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAssemblyUpdateActor)
  // A new iterator over the actors to be updated before this one; the caller deletes it.
  virtual HRESULT GetInDependencies(VekPLMUpdateDepIterator** dependencies) = 0;
  virtual HRESULT GetUpdateStatus(int* status) = 0;  // VekAssemblyUpdateStatus
  virtual HRESULT GetActorFlags(int* flags) = 0;
  // A new iterator for the caller when something went wrong, else null.
  virtual HRESULT Update(VekIPLMUpdateErrorIterator** errors) = 0;
};

class VekIPLMUpdateGlobalCache : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPLMUpdateGlobalCache)
  virtual bool IsGlobalStatusInitialized() = 0;
  virtual HRESULT GetGlobalStatus(int& status) = 0;
  virtual HRESULT SetGlobalStatus(int status) = 0;
};
VEK_HANDLES(VekIPLMUpdateGlobalCache);

// Brings the actor up to date, and before it all that it depends on: each once, and only what is not up to
// date. An error stops nobody else. True when there was none; those that were told are appended.
bool VekUpdateAssembly(VekIAssemblyUpdateActor* actor, VekListValVekIPLMUpdateError_var& errors);
