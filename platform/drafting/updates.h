// Whether what is shown is up to date, and who takes part in the update of views.
#pragma once

#include "platform/drafting/generation_protocol.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// ---- Views and their sources ----

// Answered by 3D sources. The stamp grows with every change that a view would show.
class VekIDftGenUpdateDetection : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenUpdateDetection)
  // What callers ask; sources answer the second one.
  HRESULT GetUpdateStamp(int& stamp, int& second, VekDftGenContext* context) {
    return RetrieveUpdateStamp(stamp, second, context);
  }
  virtual HRESULT RetrieveUpdateStamp(int& stamp, int& second, VekDftGenContext* context) = 0;
};
VEK_HANDLES(VekIDftGenUpdateDetection);

class VekIDrwUpdateObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwUpdateObservable)
  virtual bool IsDrwUpToDate() = 0;
  // Objects to be marked when this one changes, and listeners to be told. They are kept, and nobody marks or
  // tells them yet: ask `VekIDftGenViewUpdate::IsViewUpToDate`.
  virtual HRESULT AddUpdateImpact(VekBaseUnknown* object) = 0;
  virtual HRESULT RemoveUpdateImpact(VekBaseUnknown* object) = 0;
  virtual HRESULT AddApplicativeUpdateListener(VekBaseUnknown* listener) = 0;
  virtual HRESULT RemoveApplicativeUpdateListener(VekBaseUnknown* listener) = 0;
};
VEK_HANDLES(VekIDrwUpdateObservable);

// Client applications that take part in the update of a view.
class VekIDftGenViewUpdateTransactions : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewUpdateTransactions)
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;
  virtual HRESULT GetKey(VekUnicodeString& key) = 0;
  virtual HRESULT BeginUpdate(VekDftGenContext* context) = 0;
  virtual HRESULT AfterObjectsRetrieval(VekDftGenContext* context, VekIDftGenRequestFactory* factory,
                                        Requests& first, Requests& second, Requests& third) = 0;
  virtual HRESULT EndUpdate(VekDftGenContext* context) = 0;
  virtual HRESULT HasAffectedTheUpdate(VekDftGenContext* context, bool& affected) = 0;
};
VEK_HANDLES(VekIDftGenViewUpdateTransactions);

// Marks those of the library itself.
class VekIDftGenViewUpdateTransactionsInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewUpdateTransactionsInternal)
};
VEK_HANDLES(VekIDftGenViewUpdateTransactionsInternal);

class VekIDftGenViewUpdateTransactionsPrivate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewUpdateTransactionsPrivate)
  virtual HRESULT IsCalledLast(bool& last) = 0;
  virtual HRESULT NeedsRequestOverrideMode(VekDftGenContext* context, bool& needed) = 0;
};
VEK_HANDLES(VekIDftGenViewUpdateTransactionsPrivate);

// A client application that loads the 3D data of views itself.
class VekIDftGenLoad3DDataDelegation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenLoad3DDataDelegation)
  virtual HRESULT LoadViews(const VekListValVekBaseUnknown_var& views) = 0;
};
VEK_HANDLES(VekIDftGenLoad3DDataDelegation);

// Reaches a generation buffer from other layers.
class VekIDrwGenBuffer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenBuffer)
  virtual HRESULT DumpBuffer(int) = 0;
  virtual HRESULT EmptyBuffer() = 0;
  virtual int GetBufferType() = 0;
};
VEK_HANDLES(VekIDrwGenBuffer);

// ---- Bills of material, extensions of products ----

// On a drawing that has bills of material.
class VekIDftBOMAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftBOMAccess)
  virtual HRESULT ListBOM(VekListValVekBaseUnknown_var& bills) = 0;
};
VEK_HANDLES(VekIDftBOMAccess);

class VekIDftGenBOM : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenBOM)
};
VEK_HANDLES(VekIDftGenBOM);

// Component "VekDftPLMExtensionServices": what a product says of itself to drawings.
class VekIDftPLMExtensionServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftPLMExtensionServices)
  virtual VekBaseUnknown_var GetDraftingExtension(const VekBaseUnknown_var& reference) = 0;
  virtual HRESULT GetStates(const VekBaseUnknown_var& extension, int& first, int& second) = 0;
};
VEK_HANDLES(VekIDftPLMExtensionServices);
