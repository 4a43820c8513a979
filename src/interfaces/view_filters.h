// Filters that restrict a view to a part of its product.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekError;
VEK_HANDLES(VekIDftGenFilter);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIWSPPVSResult);

// An advanced filter of the product structure.
class VekIDftAdvancedFilterInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftAdvancedFilterInfo)
  virtual HRESULT GetFilterName(VekUnicodeString& name) = 0;
  virtual HRESULT GetFilteredRoot(VekIPrdObject_var& root) = 0;
  // Appends links to the selected occurrences.
  virtual HRESULT GetLinkableObjects(VekListValVekIDftLinkableObject& links) = 0;
  // Changes when a selected product does.
  virtual HRESULT GetUpdateStamp(int* stamp) = 0;
  virtual HRESULT Reset() = 0;
};
VEK_HANDLES(VekIDftAdvancedFilterInfo);

// A filter feature of a view: its link to the filter, and what the filter last selected.
class VekIDftGenFilter : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenFilter)
  virtual HRESULT SetFilterObject(VekBaseUnknown* filter) = 0;
  virtual HRESULT GetFilterObject(const IID& iid, void** filter) = 0;
  virtual HRESULT GetFilterName(VekUnicodeString& name) = 0;
  // Appends links to what was selected; those that cannot be resolved are left out.
  virtual HRESULT GetResultLinks(VekListValVekIDftLinkableObject& links) = 0;
  virtual HRESULT IsUpToDate(bool* upToDate) = 0;
  virtual HRESULT Update() = 0;
  virtual HRESULT IsOnViewRoot(bool* onRoot) = 0;
  // Three more operations have their places, and no meaning yet.
  virtual HRESULT Reserved1() { return E_NOTIMPL; }
  virtual HRESULT Reserved2() { return E_NOTIMPL; }
  virtual HRESULT Reserved3() { return E_NOTIMPL; }
};

// All filter features of a view.
class VekIDftInternalGenMultiFilteredView : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftInternalGenMultiFilteredView)
  virtual HRESULT ApplyFilterList(VekIUnknownListImpl* filters) = 0;
  virtual HRESULT HasFilterFeatures(bool* hasSome) = 0;
  virtual HRESULT GetFilterResultLinks(VekListValVekIDftLinkableObject& links) = 0;
  virtual HRESULT GetFilterObjects(VekIUnknownListImpl** filters) = 0;
  virtual HRESULT GetFilterNames(VekListValVekUnicodeString& names) = 0;
  // Gives the view of these links copies of this view's filters, in place of its own.
  virtual HRESULT CopyFilter(VekISpecObject* viewLinks) = 0;
  virtual HRESULT AddFilter(VekIDftGenFilter* filter) = 0;
  virtual HRESULT AreFiltersUpToDate(bool* upToDate) = 0;
  // S_FALSE when all were up to date.
  virtual HRESULT UpdateFilters() = 0;
};
VEK_HANDLES(VekIDftInternalGenMultiFilteredView);

// What the last execution of a workspace filter gave.
class VekIDftGenPVSBuffer : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenPVSBuffer)
  virtual bool IsFilled() = 0;
  virtual HRESULT SetResult(VekIWSPPVSResult* result, HRESULT code) = 0;
  // Answers the code that was kept with the result.
  virtual HRESULT GetResult(VekIWSPPVSResult_var& result) = 0;
  virtual HRESULT SetExecutionError(VekError* error, HRESULT code) = 0;
  virtual HRESULT GetExecutionError(VekError** error) = 0;
  virtual HRESULT ReleaseBuffer() = 0;
};
VEK_HANDLES(VekIDftGenPVSBuffer);
