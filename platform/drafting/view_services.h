// Views, sheets and drawings: their container, their states, and what becomes of their features.
#pragma once

#include "platform/features/services.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekI2DDitto);
VEK_HANDLES(VekIDftViewMakeUp);
VEK_HANDLES(VekIDrwUpdateProcess);
VEK_HANDLES(VekISheet);
VEK_HANDLES(VekISketch);
VEK_HANDLES(VekIView);

// The feature container of a drawing document, and its late type: the factories of drafting features, the
// settings, the standards and the view styles of a drawing are its extensions.
class VekDrwCont : public VekFeatureContainer {
  VEK_COMPONENT(VekDrwCont, VekFeatureContainer)
 public:
  // What hears of others is connected again.
  void AfterLoad() override;
};
VEK_HANDLES(VekDrwCont);

// ---- Make-ups ----

class VekDftModelToolbox {
 public:
  // The make-up that holds a view, or a sketch while it is drawn.
  static HRESULT FindMakeup(VekBaseUnknown* view, const IID& iid, void** makeUp);
};
// The same; null when there is none.
VekIDftViewMakeUp_var VekFindViewMakeUp(VekBaseUnknown* view);
// The make-up that it is positioned on, and those that are positioned on it; other features may be among
// them. None is asked for anything: of thousands, whoever knows some already need not fetch these from
// memory.
VekListValVekBaseUnknown_var VekListLinkedByPosition(const VekIDftViewMakeUp_var& makeUp);

class VekDftGenerativeModelToolbox {
 public:
  // How the view was placed: a number that is kept with the make-up, and answered with 1 (0 when none was
  // ever set).
  static HRESULT SetDrwAlgoPosOnMakeUp(VekBaseUnknown* makeUp, int algorithm);
  static HRESULT GetDrwAlgoPosOnMakeUp(VekBaseUnknown* makeUp, int& algorithm);
};

// ---- States ----

enum VekDftUpdateStatus : int {
  VekDftNotUpToDate = 0,
  VekDftUpToDate = 1,
  VekDft3DDataDeleted = 3,
  VekDftNo3DDataLoaded = 6
};

class VekDfuDSVToolbox {
 public:
  // 1 locked, 0 free.
  static HRESULT GetLockStatus(VekBaseUnknown* view, int& locked, int = 0);
  static HRESULT GetViewUpdateStatus(VekBaseUnknown* view, int& status);
  // `kind`: 0 the sheet has views to judge, 1 it has nothing to update, 2 unknown. The counts are those of
  // all generated views, of those not up to date, locked, with deleted and without loaded 3D data.
  static HRESULT GetSheetUpdateStatus(VekBaseUnknown* sheet, int& kind, int& views, int& notUpToDate,
                                      int& locked, int& deleted, int& notLoaded);
  // The same counts over all sheets; the last one is of everything that is not up to date.
  static HRESULT GetDrawingUpdateStatus(VekBaseUnknown* drawing, int& views, int& locked, int& deleted,
                                        int& notLoaded, int& notUpToDate);
};

class VekDftGenToolbox {
 public:
  // Whether a view shows ceilings as a mirror on the floor would: none does.
  static HRESULT GetRCPViewMode(VekBaseUnknown* view) { return E_FAIL; }
};

class VekDftEditorToolbox {
 public:
  // Drawing and sheet of the open editor. Without a user interface there is none.
  static HRESULT GetActiveWorkingForm(const IID& iid, void** drawing) { return E_FAIL; }
  static HRESULT GetActiveWorkingSheet(VekISheet** sheet) { return E_FAIL; }
};

// ---- Names and types ----

class VekDbiViewToolbox {
 public:
  // What titles and marks call a view: prefix, letter, suffix and formula, then the whole. All are empty for
  // views that have no letter. The name in the tree is that of `VekIAlias`.
  static HRESULT GetViewNameValues(VekBaseUnknown* view, VekUnicodeString& prefix,
                                   VekUnicodeString& identifier, VekUnicodeString& suffix,
                                   VekUnicodeString& formula, VekUnicodeString& name);
  static HRESULT SetViewName(VekBaseUnknown* view, const VekUnicodeString& prefix,
                             const VekUnicodeString& identifier, const VekUnicodeString& suffix,
                             const VekUnicodeString& formula);
};

class VekDfsPrivateSpecToolbox {
 public:
  // Type of a detail of the view. A failure leaves what the caller proposes.
  static HRESULT GetCreationViewType(VekBaseUnknown* referenceView, int& type) { return E_FAIL; }
};

// ---- Features ----

class VekDftCleanToolbox {
 public:
  // How many features point at this one through any attribute; -1 when that cannot be told.
  static int GetNbFeaturePointingElements(VekBaseUnknown* feature);
};

class VekDftLoadToolbox {
 public:
  // Materials are loaded with their product.
  static HRESULT SmartLoadMaterial(VekBaseUnknown* product) { return E_FAIL; }
  static int DrwReadRenderingStyleFromSettings();
  static void DrwWriteRenderingStyleToSettings(int style);
};

// Views and callouts follow their sources without being told.
class VekDbiSynchronizeToolbox {
 public:
  static HRESULT Synchronize(VekBaseUnknown* viewOrCallout) { return S_OK; }
};
class VekDbiUpdateToolbox {
 public:
  static HRESULT UpdateSheetExtensions(VekBaseUnknown* sheet) { return S_OK; }
};

class VekDfsDetailServices {
 public:
  // Light-weight mode of details: a flag that copies of views switch on.
  static bool IsActive();
  static void Activate();
  static void Deactivate();
  static HRESULT CleanForLightWeightMode(VekBaseUnknown* feature) { return S_OK; }
};

class VekDfsDittoServices {
 public:
  // An instance of the source in the target.
  static HRESULT CreateDitto(VekISketch* target, VekISketch* source, VekI2DDitto** ditto);
};

// ---- Updates ----

class VekIDrwUpdateProcess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwUpdateProcess)
  virtual HRESULT Init(const VekListValVekISpecObject_var& features, const VekUnicodeString& option, int,
                       const VekUnicodeString& process) = 0;
  // One update of each feature; with the option "Force" whether it is up to date or not.
  virtual HRESULT Run() = 0;
};
HRESULT VekCreateVekIDrwUpdateProcess(VekIDrwUpdateProcess** process);
