// What users are offered when they right-click breaks: to remove them, and to change the gap of a single one.
#include "platform/dialogs/application.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/runtime/paths.h"

// Builds the menu anew each time from the current selection. The starters are chained behind the
// first one, which this object holds, so the pointer it hands out lasts until the next call at
// most.
class VekBreakCalloutContextualSubMenu : public VekExtIContextualSubMenu {
  VEK_COMPONENT(VekBreakCalloutContextualSubMenu, VekExtIContextualSubMenu)
 public:
  VekCmdStarter* GetContextualSubMenu() override;

 private:
  VekCmdStarter_var first_;  // holds the others
};
VEK_EXTENSION(VekBreakCalloutContextualSubMenu, VekDataExtension, "DrwBreakCallout", "DrwGenBreakS")
VEK_ANSWERS(VekBreakCalloutContextualSubMenu, VekIContextualSubMenu)

namespace {

struct Selection {
  int count = 0;
  VekIView_var view;  // null when there is no menu for what is selected
};

// Either marks of breaks, or generated break edges.
Selection ReadSelection() {
  VekFrmEditor* editor = VekFrmEditor::GetCurrentEditor();
  VekCSO* selected = editor ? editor->GetCSO() : nullptr;
  if (!selected || !selected->GetSize()) return {};
  int callouts = 0, edges = 0;
  VekISpecObject_var first;
  for (int i = 1; i <= selected->GetSize(); ++i) {
    VekPathElement_var path = (*selected)[i];
    VekISpecObject_var leaf = path ? path->InitToLeafElement() : nullptr;
    // The first selected element decides which view the menu is about.
    if (i == 1) first = leaf;
    if (VekIDrwCallout_var(leaf))
      ++callouts;
    else if (VekIDrwBreakS_var(leaf))
      ++edges;
  }
  const int count = selected->GetSize();
  // Two marks and one edge give no menu. An element without a leaf counts as neither kind, so past
  // this check the first leaf is not null.
  if (callouts != count && edges != count) return {};
  VekISpecObject_var view = first->GetFather();
  // A mark stands directly in its view, a generated edge one level deeper.
  if (edges && view) view = view->GetFather();
  return {count, view};
}

bool IsProfileDrawn(const VekIView_var& view) {
  // One callout with a negative visibility mode is enough to block changes to the breaks.
  for (const VekIDrwCallout_var callout : view->GetCallouts())
    if (callout && callout->GetVisibilityMode() < 0) return true;
  return false;
}

bool CanBeExtracted(const VekIView_var& view) {
  const auto info = VekGetGenerated<VekIDftExtractableViewInfo>(view);
  if (!info) return true;
  VekIDrwGenerativeToolBox_var toolbox;
  VekDftGenContext_var context;
  // Both start as 1, which means no: when the toolbox or the context cannot be had, the view
  // counts as one that cannot be extracted. Only two zeros allow it.
  int first = 1, second = 1;
  if (SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive())) &&
      SUCCEEDED(toolbox->CreateGenContext(view, context.Receive(), nullptr, 1)))
    info->GetExtractionStatus(context, &first, &second);
  return !first && !second;
}

bool MayChangeBreaks(const VekIView_var& view) {
  int locked = 0;
  VekDfuDSVToolbox::GetLockStatus(view, locked, 0);
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  // CanBeExtracted stands last because it creates a generation context, which is spared when a
  // simpler condition already fails.
  return !view->GetStatus() && parameters && !locked && !IsProfileDrawn(view) && parameters->GetBreakView() &&
         CanBeExtracted(view);
}

VekCmdStarter_var MakeEntry(const char* command, bool isAvailable) {
  VekCmdStarter_var entry = new VekCmdStarter(command);
  entry->SetCommand(command);
  entry->GetHeader()->SetAvailable(isAvailable);
  return entry;
}

}  // namespace

VekCmdStarter* VekBreakCalloutContextualSubMenu::GetContextualSubMenu() {
  first_ = nullptr;
  const Selection selection = ReadSelection();
  if (!selection.view) return nullptr;
  const bool isAvailable = MayChangeBreaks(selection.view);
  // When changes are not allowed the entries still appear, but unavailable.
  first_ = MakeEntry("UnBreak", isAvailable);
  // A gap belongs to one break, so this entry is left out when several are selected.
  if (selection.count == 1) first_->SetNext(MakeEntry("VekDrwBrokenChangeGapSizeHdr", isAvailable));
  return first_;
}
