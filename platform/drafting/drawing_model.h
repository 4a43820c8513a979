// The drawing model: drawings, sheets, make-ups and views as features, and what each of them answers.
//
// All state stands in attributes, so undo, copies and saving need nothing of their own.
#pragma once

#include "platform/drafting/dress_up.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"

// A new drawing document with one sheet, which has its main and its background view. Hold it as long as you
// work with anything in it.
VekDocument_var VekCreateDrawing(const VekUnicodeString& name = "Drawing");
VekIDrawing_var VekGetDrawing(VekDocument* document);

// Size of a sheet in millimetres, and the name of its format in the title block.
struct VekSheetSize {
  VekUnicodeString format = "A3";
  double width = 420, height = 297;
};
VekISheet_var VekAddSheet(VekIDrawing* drawing, const VekSheetSize& size, double scale = 1);
VekSheetSize VekGetSheetSize(VekISheet* sheet);
void VekSetSheetSize(VekISheet* sheet, const VekSheetSize& size);
// What the title block says. Views have scales of their own: `VekIDftView::SetScale`.
void VekSetSheetScale(VekISheet* sheet, double scale);
// As drawings tell it: "1:2", "5:1". Empty for what is no scale.
VekUnicodeString VekWriteScale(double scale);

// Writes the sheet; the ending of the path tells the format. Empty when it is written, otherwise a sentence
// that says why not.
VekUnicodeString VekPrintSheet(VekISheet* sheet, const VekUnicodeString& path, double dotsPerInch = 200);

// Changes a 2D setting for all drawings, and tells the observers of this one. Colours are red, green and
// blue, from the third byte down.
HRESULT VekChangeDraftingSetting(VekDocument* drawing, int id, int value);

// An element that hears of others begins to listen; all others ignore it.
void VekConnectSubscriber(VekBaseUnknown* element);

class VekEDrawing : public VekIDrawing, public VekIDftDrawing, public VekIDrawingServices {
  VEK_COMPONENT(VekEDrawing)
 public:
  VekListValVekISpecObject_var GetSheets() override;
  HRESULT ListViews(VekListValVekISpecObject_var& views) override;
  HRESULT GetStandardName(VekUnicodeString& name) override;
  HRESULT GetSourceName(VekUnicodeString& name) override;
};

// On the document.
class VekEDrawingDocument : public VekIDftDocumentServices {
  VEK_COMPONENT(VekEDrawingDocument)
 public:
  HRESULT GetDrawing(const IID& iid, void** drawing) override;
  VekIStandardManager_var GetStandardManager() override;
};

class VekESheet : public VekISheet,
                  public VekIDftSheet,
                  public VekIGenerativeSheet,
                  public VekISheetViewsObservable,
                  public VekIADrawingSheet {
  VEK_COMPONENT(VekESheet)
 public:
  VekIDrawing_var GetDrawing() override;
  VekListValVekISpecObject_var GetViews() override;
  VekIView_var GetCurrentView() override;
  void SetCurrentView(const VekIView_var& view) override;
  bool IsCurrent() override;
  void SetCurrent() override;
  HRESULT AddViewMakeUp(const VekIDftViewMakeUp_var& makeUp, int) override;
  HRESULT GetDrawing(const IID& iid, void** drawing) override;
  HRESULT GetScale(double& scale) override;
  HRESULT CreateView(double x, double y, const VekMathPlane& plane, int viewType,
                     const VekUnicodeString& name, VekIDftView** view) override;
  HRESULT GetPositioningState(int& state) override;
  VekIDrwGenDim_var GetGenDim() override;
  void SetGenDim(const VekIDrwGenDim_var& record) override;
  HRESULT AddObserver(const VekBaseUnknown_var& observer) override;
  HRESULT RemoveObserver(const VekBaseUnknown_var& observer) override;

 private:
  VekListValVekBaseUnknown_var observers_;
};

class VekEViewMakeUp : public VekIDftViewMakeUp, public VekIDibViewMakeUp, public VekIDftVMUObservable {
  VEK_COMPONENT(VekEViewMakeUp)
 public:
  VekIView_var GetView() override;
  // Of a view that is positioned on another one: relative to that one.
  HRESULT GetPosition(double& x, double& y) override;
  HRESULT SetPosition(double x, double y) override;
  HRESULT GetScale(double& scale) override;
  HRESULT SetScale(double scale) override;
  HRESULT GetAngle(double& angle) override;
  HRESULT SetAngle(double angle) override;
  HRESULT GetPositionReference(VekIDftViewMakeUp** reference, VekICkeRelation** relation) override;
  HRESULT AddObserver(VekIDftVMUObserver* observer) override;
  HRESULT RemoveObserver(VekIDftVMUObserver* observer) override;

 private:
  void Changed(int kind);  // 0 scale, 1 angle, 2 position
  void SortOutObservers();

  std::vector<VekBaseUnknown_WR> observers_;  // a deleted one comes back with an undo, or dies
  bool isMoving_ = false;
};

class VekEView : public VekIView,
                 public VekIDftView,
                 public VekIDibView,
                 public VekIADrawingView,
                 public VekIViewNameOwner,
                 public VekIDrwLock,
                 public VekIDibViewMakeUp,
                 public VekIDrwDressUpContainer,
                 public VekIDrwDressUpMediator,
                 public VekIDftGenSpecsOwner,
                 public VekIDftGenCalloutOwner,
                 public VekIDrwEltInView,
                 public VekIDftElementInView {
  VEK_COMPONENT(VekEView)
 public:
  VekISheet_var GetSheet() override;
  VekIGenerSpec_var GetGenerSpec() override;
  int GetViewKind() override;
  int GetViewType() override;
  void SetViewType(int type) override;
  Features GetCallouts() override;
  HRESULT CreateCallout(const VekISpecObject_var& viewOperator, int) override;
  HRESULT ListElements(const IID& iid, VekListValVekBaseUnknown_var& elements) override;
  VekIDrwDressUpContainer_var GetElementContainer() override;
  HRESULT GetElements(Features& dimensions, Features& texts, Features& symbols, Features& others) override;
  Features GetDimensions() override;
  HRESULT GetAnnotations(VekListValVekBaseUnknown_var& tied, VekListValVekBaseUnknown_var& free) override;
  HRESULT RemoveElement(VekISpecObject* element) override;
  HRESULT SetLink(const VekILinkableObject_var& object) override;
  VekILinkableObject_var GetLinkedObject() override;
  VekIViewName_var GetViewName() override;
  HRESULT SetName(const char16_t* name) override;
  double GetScale() override;
  void SetGenerativeState(int state) override;

  HRESULT GetGenView(const IID& iid, void** out) override;
  HRESULT GetSheet(const IID& iid, void** sheet) override;
  HRESULT GetDrawing(const IID& iid, void** drawing) override;
  HRESULT GetPosition(double& x, double& y) override;
  HRESULT SetPosition(double x, double y) override;
  HRESULT GetScale(double& scale) override;
  HRESULT SetScale(double scale) override;
  HRESULT GetAngle(double& angle) override;
  HRESULT SetAngle(double angle) override;
  HRESULT SetReferenceView(VekIDftView* reference, int, int) override;
  VekISketch_var GetClipping() override;

  HRESULT get_ReferenceView(VekIADrawingView** view) override;
  HRESULT Move(double dx, double dy) override;
  HRESULT IsLocked(const VekUnicodeString& name, bool& locked) override;
  HRESULT AddSpec(const VekISpecObject_var& viewOperator) override;
  HRESULT RemoveSpec(const VekISpecObject_var& viewOperator) override;
  HRESULT AddCallout(const VekISpecObject_var& callout) override;
  HRESULT RemoveCallout(const VekISpecObject_var& callout) override;
  VekIView_var GetView() override;
  HRESULT GetView(VekIDftView** view) override;

 private:
  VekISpecObject_var Self() { return GetImpl(0); }
  VekIDftViewMakeUp_var MakeUp();
};
