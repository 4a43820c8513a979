// The panel that lists the errors of views, and what can be done about them.
#pragma once

#include "platform/dialogs/widgets.h"
#include "startup/view_errors.h"

VEK_HANDLES(VekIDrawing);

class VekDrwViewErrorDlg : public VekDlgDialog {
 public:
  enum Column { kSeverity, kIcon, kView, kSheet, kDescription, kMoreInfo };

  // `mode`: a VekViewErrorPanelMode.
  VekDrwViewErrorDlg(VekDlgWindow* parent, int mode, VekIDrawing* drawing);
  VekUnicodeString GetResourceFilename(int index) override;
  void AddError(VekDrwViewError& error);
  // Opens it with the first error selected.
  void Show();

  VekDlgMultiList* GetErrorList() const { return errors_; }
  VekDlgEditor* GetDetails() const { return details_; }
  // Null where nothing can be loaded.
  VekDlgPushButton* GetRootButton() const { return rootButton_; }

 private:
  void AddErrorList(VekDlgWindow* parent);
  void AddDetails(VekDlgWindow* parent);
  void AddRootButton(VekDlgWindow* parent);
  void AddRoot(VekDrwViewError& error);
  void DescribeSelected();
  void OpenRoots();

  const int mode_;
  const VekHandle<VekIDrawing> drawing_;
  VekDlgMultiList* errors_ = nullptr;
  VekDlgEditor* details_ = nullptr;
  VekDlgPushButton* rootButton_ = nullptr;
  // What would have to be loaded, each once.
  std::vector<VekBaseUnknown_var> roots_;
};
