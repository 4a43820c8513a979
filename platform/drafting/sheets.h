// The drawing, its sheets, and the factories of a drawing's container.
//
// Lists of sheets and views are in tree order. Views 1 and 2 of a sheet are the main and the background view;
// generated views start at 3. Positions are in millimetres on the sheet, scale is paper / model.
#pragma once

#include "platform/features/feature.h"

class VekDrwCoordConverter;
class VekMathPlane;
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIDftViewMakeUp);
VEK_HANDLES(VekIDrwGenDim);
VEK_HANDLES(VekISketch);
VEK_HANDLES(VekIStandardManager);
VEK_HANDLES(VekIView);

// ---- Drawing ----

// Root feature of a drawing document.
class VekIDrawing : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrawing)
  virtual VekListValVekISpecObject_var GetSheets() = 0;
};
VEK_HANDLES(VekIDrawing);

// The same drawing for link and context services.
class VekIDftDrawing : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftDrawing)
  // All views of all sheets.
  virtual HRESULT ListViews(VekListValVekISpecObject_var& views) = 0;
};
VEK_HANDLES(VekIDftDrawing);

class VekIDrawingServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrawingServices)
  // "ISO", "JIS", "ANSI" …
  virtual HRESULT GetStandardName(VekUnicodeString& name) = 0;
  // Views of 3D annotations can be made only from sources of the same name.
  virtual HRESULT GetSourceName(VekUnicodeString& name) = 0;
  virtual void SetCoordConverter(VekDrwCoordConverter*) {}
};
VEK_HANDLES(VekIDrawingServices);

// On a drawing document.
class VekIDftDocumentServices : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftDocumentServices)
  virtual HRESULT GetDrawing(const IID& iid, void** drawing) = 0;
  virtual VekIStandardManager_var GetStandardManager() = 0;
};
VEK_HANDLES(VekIDftDocumentServices);

// ---- Sheets ----

class VekISheet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISheet)
  virtual VekIDrawing_var GetDrawing() = 0;
  virtual VekListValVekISpecObject_var GetViews() = 0;
  // The view in edition; the main view until another is set.
  virtual VekIView_var GetCurrentView() = 0;
  virtual void SetCurrentView(const VekIView_var& view) = 0;
  // In its drawing.
  virtual bool IsCurrent() = 0;
  virtual void SetCurrent() = 0;
  // The make-up's view becomes the last view of the sheet.
  virtual HRESULT AddViewMakeUp(const VekIDftViewMakeUp_var& makeUp, int = 1) = 0;
  virtual bool NeedsCoordConverter() { return false; }
};
VEK_HANDLES(VekISheet);

// The sheet for the view factory.
class VekIDftSheet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftSheet)
  virtual HRESULT GetDrawing(const IID& iid, void** drawing) = 0;
  // Handed to every new make-up.
  virtual HRESULT GetScale(double& scale) = 0;
  // Make-up, view, plane, type and position in one call.
  virtual HRESULT CreateView(double x, double y, const VekMathPlane& plane, int viewType,
                             const VekUnicodeString& name, VekIDftView** view) = 0;
  virtual HRESULT AddViewMakeUp(const VekIDftViewMakeUp_var& makeUp, int = 1) = 0;
};
VEK_HANDLES(VekIDftSheet);

class VekIGenerativeSheet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenerativeSheet)
  // 1 lets the positions of views be recorded.
  virtual HRESULT GetPositioningState(int& state) = 0;
  virtual VekIDrwGenDim_var GetGenDim() = 0;
  // The sheet becomes the record's father.
  virtual void SetGenDim(const VekIDrwGenDim_var& record) = 0;
};
VEK_HANDLES(VekIGenerativeSheet);

class VekISheetViewsObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISheetViewsObservable)
  virtual HRESULT AddObserver(const VekBaseUnknown_var& observer) = 0;
  virtual HRESULT RemoveObserver(const VekBaseUnknown_var& observer) = 0;
};
VEK_HANDLES(VekISheetViewsObservable);

// The scripting sheet: only its presence counts.
class VekIADrawingSheet : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingSheet)
};
VEK_HANDLES(VekIADrawingSheet);

// ---- Factories of a drawing's feature container ----

// On the container and on the generative-view feature.
class VekIDrwAccessContainer : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwAccessContainer)
  // Asked for VekGeoFactory: the drawing's own geometry, kept with the drawing.
  virtual HRESULT GetContainer(const IID& iid, void** container) = 0;
};
VEK_HANDLES(VekIDrwAccessContainer);

// New features of the drafting catalogs. What a creator is given, it stores in the feature.
class VekIDrwFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwFactory)
  using Features = VekListValVekISpecObject_var;
  // A make-up that holds a new view with its generative-view feature.
  virtual HRESULT CreateViewMakeUp(const IID& iid, void** makeUp) = 0;
  // A view without make-up, which is also a sketch.
  virtual HRESULT CreateView(const IID& iid, void** view) = 0;
  virtual HRESULT CreateAxisSystem(const IID& iid, void** axisSystem) = 0;
  virtual HRESULT CreateProjectedAxis(const IID& iid, void** axis) = 0;
  virtual HRESULT CreateProjectedPlane(const IID& iid, void** plane) = 0;
  virtual HRESULT CreateSection(const VekIView_var& parent, const IID& iid, void** section) = 0;
  virtual HRESULT CreateProjection(const VekIView_var& parent, const IID& iid, void** projection) = 0;
  // Detail and quick detail; the parent may be null.
  virtual HRESULT CreateClipping(const VekISketch_var& profile, const VekIView_var& parent, const IID& iid,
                                 void** detail) = 0;
  virtual HRESULT CreateQuickClipping(const VekISketch_var& profile, const VekIView_var& parent,
                                      const IID& iid, void** detail) = 0;
  virtual HRESULT CreateBreakout(const VekISketch_var& profile, const IID& iid, void** breakout) = 0;
  virtual HRESULT CreateBreakView(const VekISpecObject_var& sketchSupport, const IID& iid,
                                  void** breakView) = 0;
  virtual HRESULT CreateBrokenLines(const Features& first, const Features& second, const IID& iid,
                                    void** lines) = 0;
  virtual HRESULT CreateBox3D(const IID& iid, void** box) = 0;
  virtual HRESULT Create3DClipping(const IID& iid, void** clipping) = 0;
  // 0 plain, 1 hatching, 2 dotting, 3 colouring, 4, 6; other kinds fail.
  virtual HRESULT CreatePattern(int kind, const IID& iid, void** pattern) = 0;
  virtual HRESULT CreatePatternMappingTable(const IID& iid, void** table) = 0;
  virtual HRESULT CreateGenRep(const IID& iid, void** representation) = 0;
};
VEK_HANDLES(VekIDrwFactory);

// ---- 2D drafting settings ----

class VekI2DbSettingsObservable;
class VekI2DbSettingsObserver : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DbSettingsObserver)
  virtual HRESULT SettingChanged(VekI2DbSettingsObservable* settings) = 0;
};
VEK_HANDLES(VekI2DbSettingsObserver);

class VekI2DbSettingsObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DbSettingsObservable)
  virtual HRESULT AddObserver(VekI2DbSettingsObserver* observer, int settingId) = 0;
  virtual HRESULT RemoveObserver(VekI2DbSettingsObserver* observer) = 0;
  virtual HRESULT GetBoolSetting(int id, bool& value) = 0;                       // ids 0, 1, 5
  virtual HRESULT GetColorSetting(int id, int& red, int& green, int& blue) = 0;  // id 2
  virtual HRESULT GetIntSetting(int id, int& value) = 0;                         // id 6
};
VEK_HANDLES(VekI2DbSettingsObservable);
