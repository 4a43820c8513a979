// The application around the library: frame, editors, selection, menus and progress. All of it may be
// missing: without a screen the getters answer null, and callers go on without their panel.
#pragma once

#include <unordered_set>

#include "platform/dialogs/widgets.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// ---- Frame and editors ----

class VekApplication : public VekDlgWindow {
 public:
  static VekApplication* MainApplication() { return nullptr; }
};

// The window around the documents. A host or a test that shows panels makes one; it is the frame as long as
// it lives.
class VekApplicationFrame {
 public:
  VekApplicationFrame();
  VekApplicationFrame(const VekApplicationFrame&) = delete;
  ~VekApplicationFrame();
  static VekApplicationFrame* GetFrame();

  VekDlgWindow* GetMainWindow() { return &mainWindow_; }
  // Of the current layout.
  VekDlgWindow* GetCurrentWindow() { return &mainWindow_; }
  VekDlgWindow* GetApplicationDocument() { return &mainWindow_; }

 private:
  VekDlgWindow mainWindow_;
};

// Selected objects, as path elements. Positions count from 1.
class VekSO : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekSO)
 public:
  // `element`: a path element.
  explicit VekSO(VekBaseUnknown* element = nullptr, int = 1) {
    if (element) elements_.Append(element);
  }
  int GetSize() const { return elements_.Size(); }
  // Without reference.
  VekBaseUnknown* operator[](int position) const { return elements_[position]; }
  virtual void RemoveElement(VekBaseUnknown* element) { elements_.RemoveValue(element); }
  // Called once after the objects were added to the current selection.
  void Complete() {}

 protected:
  VekListValVekBaseUnknown_var elements_;
};
VEK_HANDLES(VekSO);

// The current selection of an editor.
class VekCSO : public VekSO {
  VEK_COMPONENT(VekCSO, VekSO)
 public:
  // Those that are selected already are left out.
  HRESULT AddSO(VekSO* objects, int mode = 0);
  void RemoveElement(VekBaseUnknown* element) override;
  // While the answer stays the same, whatever was selected still is, in its place.
  int CountRemovals() const { return removals_; }

 private:
  std::unordered_set<const VekBaseUnknown*> selected_;
  int removals_ = 0;
};
VEK_HANDLES(VekCSO);

// Editor of a document. A host or a test makes one; the last one made is the current one as long as it lives.
class VekFrmEditor : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekFrmEditor)
 public:
  VekFrmEditor();
  ~VekFrmEditor() override;
  static VekFrmEditor* GetCurrentEditor();
  VekCSO* GetCSO() { return selection_; }

 private:
  VekCSO_var selection_;
};
VEK_HANDLES(VekFrmEditor);

// ---- Menus ----

class VekCmdHeader {
 public:
  void SetAvailable(bool available) { available_ = available; }
  bool IsAvailable() const { return available_; }

 private:
  bool available_ = true;
};

// An entry of a menu. It keeps a reference on the next one, so that the first holds the whole chain.
class VekCmdAccess : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekCmdAccess)
 public:
  void SetNext(VekCmdAccess* next) { next_ = next; }
  VekCmdAccess* GetNext() const { return next_; }
  // Cuts the entry from the next one.
  void Unlink() { next_ = nullptr; }

 private:
  VekHandle<VekCmdAccess> next_;
};
VEK_HANDLES(VekCmdAccess);

// An entry that starts a command.
class VekCmdStarter : public VekCmdAccess {
  VEK_COMPONENT(VekCmdStarter, VekCmdAccess)
 public:
  explicit VekCmdStarter(const char* id = "", int persistence = 2) : id_(id) {}
  const VekUnicodeString& GetId() const { return id_; }
  void SetCommand(const VekUnicodeString& name) { command_ = name; }
  const VekUnicodeString& GetCommand() const { return command_; }
  VekCmdHeader* GetHeader() { return &header_; }

 private:
  VekUnicodeString id_, command_;
  VekCmdHeader header_;
};
VEK_HANDLES(VekCmdStarter);

class VekIContextualSubMenu : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIContextualSubMenu)
  // First entry of a chain that stays the object's; null for no menu.
  virtual VekCmdStarter* GetContextualSubMenu() = 0;
};
VEK_HANDLES(VekIContextualSubMenu);

class VekExtIContextualSubMenu : public VekIContextualSubMenu {
  VEK_COMPONENT(VekExtIContextualSubMenu)
 public:
  VekCmdStarter* GetContextualSubMenu() override { return nullptr; }
};

// ---- Progress ----

class VekIProcessManager : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIProcessManager)
  // Announces the next task of an update. 1 when the user stops it, else 0.
  virtual int GoToTask(const VekUnicodeString& key, const VekUnicodeString& name,
                       const VekUnicodeString& text, int, int) = 0;
};
VEK_HANDLES(VekIProcessManager);
