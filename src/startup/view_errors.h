// What went wrong with a view: thrown to whoever handles the failure, or handed to the view's log.
#pragma once

#include "platform/runtime/errors.h"

VEK_HANDLES(VekIDrawing);
VEK_HANDLES(VekIHlrView);
VEK_HANDLES(VekIPLMComponent);
VEK_HANDLES(VekIView);

// Base of view errors.
class VekDbgViewError : public VekError {
  VEK_ERROR(VekDbgViewError, VekError)
 public:
  using VekError::VekError;

  // Sets the source file, and a line above 0, unless one is known.
  void SetFileLineIfNone(const char* file, int line);
  // The message; empty when the error has no key.
  VekUnicodeString GetDebugInfos() const;
  // Appends type, message and source position of an error that lies beneath.
  static void AddErrorInfosToString(const VekError* error, VekUnicodeString& text);

  virtual VekUnicodeString FailureTitle() const { return {}; }
  virtual bool PanelAllowed() const { return true; }
  virtual void SetPanelAllowed(bool allowed) {}

  // Hooks for those who want to stop at an error while they develop: nothing is shown, and all goes on.
  VekDbgViewError* Self() { return this; }
  bool ShowDebugPanel() const { return false; }
  static bool DbgNotif(const char* file, int line, const VekUnicodeString& text, VekError* error) {
    return false;
  }
  // In a development stage the error then also knows where that was.
  static bool ErrBreak(const char* file, int line, VekDbgViewError* viewError, const VekUnicodeString& text,
                       VekError* error);
  static int NotifyBreak(const VekUnicodeString& text, const VekUnicodeString& title) { return kGoOn; }
  static int NotifyBreak(const VekUnicodeString& text, const VekUnicodeString& title, const char* file,
                         int line) {
    return kGoOn;
  }

  // Of the whole process.
  static bool GlobalPanels() { return globalPanels_; }
  static void SetGlobalPanels(bool on) { globalPanels_ = on; }
  static bool WarningPanels() { return warningPanels_; }
  static void SetWarningPanels(bool on) { warningPanels_ = on; }

 private:
  static constexpr int kGoOn = 1;
  static bool globalPanels_, warningPanels_;
};

// What the panel of view errors is for. The last two have a button for the 3D roots that are missing.
enum VekViewErrorPanelMode { VekUpdateErrors = 1, VekLoadErrors, VekRootsToOpen, VekRootsToLoad };

// The error of one view. Say how bad it is with SetInformationOnErrorType.
class VekDrwViewError : public VekDbgViewError {
  VEK_ERROR(VekDrwViewError, VekDbgViewError)
 public:
  explicit VekDrwViewError(int number) : VekDbgViewError(number) {}
  VekDrwViewError(int number, const char* key, const char* catalog) : VekDbgViewError(number, key, catalog) {}
  VekDrwViewError(VekBaseUnknown* view, const char* key, const char* catalog = "VekMessageForViewUpdate");

  // Null for an error that was made from a number.
  VekIView_var GetView() const;
  VekUnicodeString GetViewName() const;
  VekUnicodeString GetSheetName() const;

  // Details below the message.
  const VekUnicodeString& GetMoreInfo() const { return moreInfo_; }
  void SetMoreInfo(const VekUnicodeString& text) { moreInfo_ = text; }
  // Whether the error may be shown in the panel of view errors.
  bool GetDisplayViewError() const { return display_; }
  void SetDisplayViewError(bool display) { display_ = display; }

  int GetNbParams() const { return GetNbNLSParameters(); }
  // A new list, which the caller deletes.
  VekListValVekUnicodeString* GetParams() const;
  // Null changes nothing.
  void SetParams(const VekListValVekUnicodeString* texts);

  VekUnicodeString FailureTitle() const override;
  // One switch for all view errors.
  bool PanelAllowed() const override { return panelAllowed_; }
  void SetPanelAllowed(bool allowed) override { panelAllowed_ = allowed; }

  // The error as a cell of an HTML table, and a list of errors as the table, which is left open.
  VekUnicodeString GetUserInfos() const;
  static VekUnicodeString GetUserInfos(const VekListPtr<VekDrwViewError>& errors);

  // Lists errors to the user; nothing without an application frame. `overflow`: how many more there were. The
  // drawing may be null.
  static void ShowPanel(const VekListPtr<VekDrwViewError>& errors, int mode, int overflow,
                        VekIDrawing* drawing);
  static void ShowPanel(const VekListPtr<VekDrwViewError>& errors, int mode, VekIDrawing* drawing);
  static void ShowPanel(VekDrwViewError* error, int mode, VekIDrawing* drawing);
  // 1 when something selected lies in a view that could not be generated as it should.
  static int IsThereAnyErrorViewInCSO();

 private:
  VekBaseUnknown_var view_;
  VekUnicodeString moreInfo_;
  bool display_ = true;
  static bool panelAllowed_;
};
VEK_HANDLES(VekDrwViewError);
// For an error that a computation of the view threw. It says whether memory ran out.
VekDrwViewError* MakeComputationViewError(VekError* error, const VekIView_var& view);

// During an update of the view: one warning for all that shares a reason. None when there are no names.
void WarnOf(const VekListValVekUnicodeString& names, const char* key, const VekIHlrView_var& feature);

// The 3D data of a view cannot be loaded. Loading its 3D root component, when one is known, would solve that.
class VekDrwViewLoadError : public VekDrwViewError {
  VEK_ERROR(VekDrwViewLoadError, VekDrwViewError)
 public:
  using VekDrwViewError::VekDrwViewError;
  // `proposesLoading`: the user is to load the root, not to open it.
  VekDrwViewLoadError(VekBaseUnknown* view, bool proposesLoading, const char* key,
                      const char* catalog = "VekMessageForViewUpdate");

  HRESULT SetRootOptionalLoad(VekIPLMComponent* component);
  // E_FAIL when no root is held. Also says in the more-info text what to do with the root.
  HRESULT GetRootOptionalLoad(VekIPLMComponent** component);
  // Forgets the root, and the text, when it is one of the components: it is loaded now.
  HRESULT ComputeValidity(const VekListPtr<VekIPLMComponent>& loaded);
  bool IsAMissingRoot() const { return root_ != nullptr; }

 private:
  VekBaseUnknown_var root_;
  bool proposesLoading_ = false;
};
VEK_HANDLES(VekDrwViewLoadError);

// A text and an error.
class VekDftGenErrorStruct : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDftGenErrorStruct)
 public:
  VekDftGenErrorStruct(const VekUnicodeString& text, VekError* error) : text(text), error(error) {}

  VekUnicodeString text;
  VekError_var error;
};
