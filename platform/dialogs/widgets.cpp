/*
 * Links windows by ownership and by callbacks, and keeps both kinds of links valid while windows
 * come and go. Send runs the callbacks of an event and counts how deep such calls are nested;
 * windows that ask for destruction meanwhile wait in a shared list until the outermost call is
 * done. The list widget stores its cells as they are written.
 */
#include "platform/dialogs/widgets.h"

#include "platform/runtime/errors.h"

static int theRunningCallbacks = 0;
static std::vector<VekDlgWindow*>& WindowsToDelete() {
  // Allocated once and not freed, so that windows destroyed at program exit still find the list.
  static std::vector<VekDlgWindow*>& windows = *new std::vector<VekDlgWindow*>;
  return windows;
}

VekDlgWindow::VekDlgWindow(VekDlgWindow* parent, const char* name, int style)
    : parent_(parent), name_(name), style_(style) {
  if (parent_) parent_->children_.push_back(this);
}

VekDlgWindow::~VekDlgWindow() {
  // Leaving this list first prevents a second deletion. Each child takes itself off children_ in
  // its own destructor, which is what ends the loop below.
  std::erase(WindowsToDelete(), this);
  while (!children_.empty()) delete children_.back();
  if (parent_) std::erase(parent_->children_, this);
  // Callbacks are recorded at both ends, so both are cleared: no sender may call this window
  // later, and no receiver may keep it as a sender.
  for (VekDlgWindow* sender : senders_)
    std::erase_if(sender->callbacks_, [this](const Callback& callback) { return callback.receiver == this; });
  for (const Callback& callback : callbacks_) std::erase(callback.receiver->senders_, this);
}

void VekDlgWindow::AddCallback(VekDlgWindow* sender, Event event, std::function<void()> method) {
  if (!sender) return;
  sender->callbacks_.push_back({event, this, std::move(method)});
  senders_.push_back(sender);
}

void VekDlgWindow::Send(Event event) {
  ++theRunningCallbacks;
  // Runs over a copy because a callback may add or remove others. The live list is searched again
  // before each call, as an earlier callback may have destroyed the receiver.
  for (const Callback& callback : std::vector(callbacks_)) {
    bool receiverLives = std::any_of(callbacks_.begin(), callbacks_.end(), [&](const Callback& other) {
      return other.receiver == callback.receiver;
    });
    if (callback.event == event && receiverLives) callback.method();
  }
  // If a callback sends another event, the count goes from 2 to 1 here and nothing is deleted; the
  // outer call reaches 0 and deletes.
  if (--theRunningCallbacks > 0) return;
  while (!WindowsToDelete().empty()) delete WindowsToDelete().back();  // its destructor takes it off the list
}

void VekDlgWindow::RequestDelayedDestruction() {
  if (theRunningCallbacks == 0)
    delete this;
  else if (std::find(WindowsToDelete().begin(), WindowsToDelete().end(), this) == WindowsToDelete().end())
    WindowsToDelete().push_back(this);
}

// ---- VekDlgMultiList ----

void VekDlgMultiList::SetColumnVisibility(int column, bool visible) {
  hiddenColumns_.RemoveValue(column);
  if (!visible) hiddenColumns_.Append(column);
}

int VekDlgMultiList::AddRow() {
  rows_.emplace_back();
  return GetRowCount() - 1;
}

void VekDlgMultiList::SetColumnIcon(int row, int column, Icon icon, const VekUnicodeString& text) {
  if (row < 0 || row >= GetRowCount() || column < 0) return;
  std::vector<Cell>& cells = rows_[row];
  // A row grows only as far as its last written column; GetCell answers an empty cell beyond that.
  if (column >= static_cast<int>(cells.size())) cells.resize(column + 1);
  cells[column] = {text, icon};
}

VekDlgMultiList::Cell VekDlgMultiList::GetCell(int row, int column) const {
  bool known = row >= 0 && row < GetRowCount() && column >= 0 && column < static_cast<int>(rows_[row].size());
  return known ? rows_[row][column] : Cell();
}

void VekDlgMultiList::SelectRow(int row, bool notify) {
  // A row out of range clears the selection, and the event is still sent if asked for.
  selectedRows_.RemoveAll();
  if (row >= 0 && row < GetRowCount()) selectedRows_.Append(row);
  if (notify) Send(Selection);
}

// ---- VekDlgNotify ----

int VekDlgNotify::DisplayBlocked(const VekUnicodeString& text, const VekUnicodeString& title) {
  VekSysLogError((title.IsEmpty() ? text : title + ": " + text).ConvertToChar());
  return 0;
}
