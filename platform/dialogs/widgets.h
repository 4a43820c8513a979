// Dialogs and widgets, as a model that can be read back: nothing is drawn, and whoever drives a panel (a
// host, a test) reads its texts and sends its events. Rows and columns count from 0.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/runtime/lists.h"

// A parent owns its children: they are deleted with it.
class VekDlgWindow {
 public:
  enum Event { Close, WindowClose, Selection, Activation };

  explicit VekDlgWindow(VekDlgWindow* parent = nullptr, const char* name = "", int style = 0);
  VekDlgWindow(const VekDlgWindow&) = delete;
  virtual ~VekDlgWindow();

  const VekUnicodeString& GetName() const { return name_; }
  int GetStyle() const { return style_; }
  VekDlgWindow* GetParent() const { return parent_; }
  const std::vector<VekDlgWindow*>& GetChildren() const { return children_; }
  void SetTitle(const VekUnicodeString& title) { title_ = title; }
  const VekUnicodeString& GetTitle() const { return title_; }
  void SetLongHelp(const VekUnicodeString& help) { longHelp_ = help; }
  const VekUnicodeString& GetLongHelp() const { return longHelp_; }
  void SetVisibility(bool visible) { visible_ = visible; }
  bool IsVisible() const { return visible_; }

  // Layout has no effect without a screen.
  void SetGridConstraints(int row, int column, int rows, int columns, int flags) {}
  void Attach4Sides(VekDlgWindow* child) {}
  void SetGridRowResizable(int row) {}
  void SetGridColumnResizable(int column) {}

  // `method` runs inside the sender's event, as long as both windows live.
  void AddCallback(VekDlgWindow* sender, Event event, std::function<void()> method);
  template <class Class>
  void AddCallback(VekDlgWindow* sender, Event event, void (Class::*method)()) {
    AddCallback(sender, event, [this, method] { (static_cast<Class*>(this)->*method)(); });
  }
  // What the user did.
  void Send(Event event);
  // Deletes the window once the present callback returned, at once when none runs.
  void RequestDelayedDestruction();

 private:
  struct Callback {
    Event event;
    VekDlgWindow* receiver;
    std::function<void()> method;
  };
  VekDlgWindow* parent_;
  VekUnicodeString name_, title_, longHelp_;
  int style_;
  bool visible_ = false;
  std::vector<VekDlgWindow*> children_;
  std::vector<Callback> callbacks_;     // on this window's events
  std::vector<VekDlgWindow*> senders_;  // whose events this window receives
};

class VekDlgDialog : public VekDlgWindow {
 public:
  using VekDlgWindow::VekDlgWindow;
  // Name of the resource file at a position from 0; empty past the end.
  virtual VekUnicodeString GetResourceFilename(int index) { return {}; }
  void SetDefaultButtonStyle(int style) {}
};

class VekDlgMultiList : public VekDlgWindow {
 public:
  enum Icon { NoIcon, Stop, Warning, Information };

  using VekDlgWindow::VekDlgWindow;
  void SetColumnTitles(const VekListValVekUnicodeString& titles) { titles_ = titles; }
  const VekListValVekUnicodeString& GetColumnTitles() const { return titles_; }
  void SetColumnVisibility(int column, bool visible);
  bool IsColumnVisible(int column) const { return hiddenColumns_.Locate(column) == 0; }

  // The new row's position.
  int AddRow();
  int GetRowCount() const { return static_cast<int>(rows_.size()); }
  void SetColumnText(int row, int column, const VekUnicodeString& text) {
    SetColumnIcon(row, column, NoIcon, text);
  }
  void SetColumnIcon(int row, int column, Icon icon, const VekUnicodeString& text);
  // Empty outside the list.
  VekUnicodeString GetColumnText(int row, int column) const { return GetCell(row, column).text; }
  Icon GetColumnIcon(int row, int column) const { return GetCell(row, column).icon; }

  // Positions of rows, from 0.
  VekRawCollint GetSelectedRows() const { return selectedRows_; }
  // Selects this row alone; `notify` sends the selection event.
  void SelectRow(int row, bool notify);

 private:
  struct Cell {
    VekUnicodeString text;
    Icon icon = NoIcon;
  };
  Cell GetCell(int row, int column) const;

  VekListValVekUnicodeString titles_;
  VekRawCollint hiddenColumns_, selectedRows_;
  std::vector<std::vector<Cell>> rows_;
};

class VekDlgEditor : public VekDlgWindow {
 public:
  using VekDlgWindow::VekDlgWindow;
  void SetText(const VekUnicodeString& text) { text_ = text; }
  const VekUnicodeString& GetText() const { return text_; }
  void SetVisibleTextWidth(int characters) {}
  void SetVisibleTextHeight(int lines) {}

 private:
  VekUnicodeString text_;
};

class VekDlgSplitter : public VekDlgWindow {
  using VekDlgWindow::VekDlgWindow;
};
class VekDlgFrame : public VekDlgWindow {
  using VekDlgWindow::VekDlgWindow;
};
class VekDlgPushButton : public VekDlgWindow {
  using VekDlgWindow::VekDlgWindow;
};
class VekDlgLabel : public VekDlgWindow {
  using VekDlgWindow::VekDlgWindow;
};

// A box that tells something.
class VekDlgNotify : public VekDlgWindow {
 public:
  using VekDlgWindow::VekDlgWindow;
  // Waits for the user to close it. Without a screen the text goes to the log, and the call returns.
  int DisplayBlocked(const VekUnicodeString& text, const VekUnicodeString& title);
};
