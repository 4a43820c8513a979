// Workspace filters as the 3D content of views.
#pragma once

#include "interfaces/view_filters.h"
#include "platform/products/filters.h"

class VekDftGenContext;
class VekDftGenRequestWithMatrix;

// Executing a filter is expensive: it keeps what the last execution gave until somebody releases it.
class VekDftGenPVSServices {
 public:
  // Executes the filter, or gives again what it gave last: a failure too. S_OK without result when it gave
  // none.
  static HRESULT GetPVSResult(VekIWSPPVS* filter, VekIWSPPVSResult_var& result);
  // Why it failed. E_FAIL when it did not.
  static HRESULT GetPVSExecutionError(VekIWSPPVS* filter, VekError** error);
  static HRESULT ReleasePVSBuffer(VekIWSPPVS* filter);
  // The product that the filter selects from; E_FAIL while it is not loaded.
  static HRESULT GetPVSFilteredRoot(VekIWSPPVS* filter, VekIPrdObject_var& root);
  static HRESULT GetPVSFilteredRoot(VekIWSPContextReference* reference, VekIPrdObject_var& root);
  // That product as the one thing to generate, in a new array.
  static HRESULT RequestFilteredRoot(VekIWSPPVS* filter, VekDftGenRequestWithMatrix** requests, int* count);
  // Whether the filter selects from this component.
  static bool IsAValidPVS(VekIWSPPVS* filter, VekIPLMComponent* component);
  static HRESULT GetPVSFromWSCtxRef(VekBaseUnknown* object, VekIWSPPVS** filter);
  // Several filters as one source. E_FAIL for less than two, or when the list holds anything else.
  static HRESULT GetMultiPVSManager(const VekListValVekBaseUnknown_var& filters, VekBaseUnknown_var& manager);

  // ---- When what they select changed last. The context may be null; `stamp` is 0 when nothing is selected.
  static HRESULT GetPVSTimeStamp(VekIWSPPVS* filter, VekDftGenContext* context, int* stamp);
  // Of several together. E_FAIL for less than two.
  static HRESULT GetMultiPVSTimeStamp(const VekListValVekBaseUnknown_var& filters, int* stamp);

  // ---- Filters that a product keeps. Appended; E_FAIL when there is none.
  static HRESULT GetAllPVSConnections(const VekIPrdObject_var& product,
                                      VekListValVekBaseUnknown_var& connections);
  static HRESULT GetAllPVSConnections(const VekIPrdObject_var& product,
                                      VekListPtrVekIAdpPLMIdentificator& connections);
  // The filter's copy for drawings, which its product keeps: S_FALSE when it had one already. Without a name
  // it gets that of the filter and this end, or "_Drafting" where a filter of the user has that name.
  static constexpr char kEndOfCopies[] = "_3dm";
  static HRESULT InstanciatePVSRef(VekIPLMComponent* product, VekIWSPPVS* filter,
                                   const VekUnicodeString* name, VekIWSPPVS** copy);
  // Lets the copy select what the filter does now. An empty name stands for the filter's own.
  static HRESULT UpdateCopy(VekIWSPPVS* filter, const VekUnicodeString& name);
  // A new one, which loads what the filter selects.
  static HRESULT NewExpandSpecification(VekIWSPPVS* filter, VekAdpPLMExpandSpecification** specification);
  // S_OK when the filter selects what the link leads to, or something in it.
  static HRESULT IsPartOfPVSScope(VekIWSPPVS* filter, VekIDftLinkableObject* link);
  // Of the same drawing, also the view that has this one.
  static VekListValVekISpecObject_var GetViewsLinkedToSamePLMFilter(VekIDftGenFilter* filter);

  // Opens what the filter selects: S_FALSE when only a part of it was found, E_FAIL when nothing was. `root`
  // may be null, and receives the product that it selects from.
  static HRESULT LoadPVSSpec(VekIWSPPVS* filter, VekIPrdObject** root);
  // The same after a new execution. An advanced filter of the product structure selects anew.
  static HRESULT ReloadPVSSpec(const VekBaseUnknown_var& object);
  // Whether the library made the workspace filter as a copy, and not the user.
  static bool IsCopyForDrawings(VekBaseUnknown* filter);
  // Whether the user made the filter, which is opened then.
  static HRESULT IsNotADuplicatedFilter(VekBaseUnknown* filter, bool* isOfUser);
  // A workspace filter or an advanced one.
  static bool IsFilter(const VekBaseUnknown_var& object);
  static HRESULT GetNameOfPLMFilter(VekBaseUnknown* object, VekUnicodeString& name);
};

// What a filter keeps of its last execution.
class VekDftGenPVSBufferExt : public VekIDftGenPVSBuffer {
  VEK_COMPONENT(VekDftGenPVSBufferExt)
 public:
  bool IsFilled() override { return result_ || error_ || code_ != kNothingHeld; }
  HRESULT SetResult(VekIWSPPVSResult* result, HRESULT code) override;
  HRESULT GetResult(VekIWSPPVSResult_var& result) override;
  HRESULT SetExecutionError(VekError* error, HRESULT code) override;
  HRESULT GetExecutionError(VekError** error) override;
  HRESULT ReleaseBuffer() override;

 private:
  static constexpr HRESULT kNothingHeld = E_NOTIMPL;
  VekIWSPPVSResult_var result_;
  VekError_var error_;
  HRESULT code_ = kNothingHeld;
};
