#include "host/error_list.h"

#include <cstdio>

#include "platform/dialogs/application.h"
#include "startup/view_error_panel.h"

static void PrintRow(const VekDlgMultiList& list, int row) {
  constexpr const char* kSeverities[] = {"Error", "Critical", "Fatal", "Warning", "Information"};
  auto read = [&](VekDrwViewErrorDlg::Column column) { return list.GetColumnText(row, column); };
  int severity = 0;
  read(VekDrwViewErrorDlg::kSeverity).ConvertToNum(severity);
  const VekUnicodeString more = read(VekDrwViewErrorDlg::kMoreInfo);
  std::fprintf(stderr, "%s, %s: %s: %s%s%s\n", read(VekDrwViewErrorDlg::kSheet).ConvertToChar(),
               read(VekDrwViewErrorDlg::kView).ConvertToChar(),
               kSeverities[severity >= 1 && severity <= 4 ? severity : 0],
               read(VekDrwViewErrorDlg::kDescription).ConvertToChar(), more.IsEmpty() ? "" : " ",
               more.ConvertToChar());
}

bool ListErrors(const std::vector<VekDrwViewError_var>& errors, VekViewErrorPanelMode mode) {
  VekListPtr<VekDrwViewError> shown;
  bool isRight = true;
  for (const VekDrwViewError_var& error : errors) {
    shown.Append(error);
    isRight &= error->GetInformationOnErrorType() >= VekErrorWarning;
  }
  // Only now: while there is a frame, others would open boxes in it.
  VekApplicationFrame frame;
  VekDrwViewError::ShowPanel(shown, mode, nullptr);
  for (VekDlgWindow* window : frame.GetMainWindow()->GetChildren())
    if (auto* panel = dynamic_cast<VekDrwViewErrorDlg*>(window))
      for (int row = 0; row < panel->GetErrorList()->GetRowCount(); ++row)
        PrintRow(*panel->GetErrorList(), row);
  return isRight;
}
