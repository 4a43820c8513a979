#include "platform/drafting/drawing_model.h"

#include <cstdio>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/features/fields.h"
#include "platform/geometry/factory.h"
#include "platform/sketch/planes.h"
#include "platform/styles/standards.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/print.h"

namespace {
constexpr char kDrawing[] = "DrwDrawing";
constexpr char kSheets[] = "Sheets";
constexpr char kCurrentSheet[] = "CurrentSheet";
constexpr char kMakeUps[] = "ViewMakeUps";
constexpr char kCurrentView[] = "CurrentView";
constexpr char kViewOfMakeUp[] = "ViewList";
}  // namespace

VEK_FEATURE_TYPES(drawings,
                  {.name = kDrawing,
                   .attributes = {{.name = "Name", .kind = VekStringAttribute},
                                  {.name = kSheets, .kind = VekComponentAttribute, .list = true},
                                  {.name = kCurrentSheet, .kind = VekFeatureAttribute}}},
                  {.name = "Sheet",
                   .attributes = {{.name = kMakeUps, .kind = VekComponentAttribute, .list = true},
                                  {.name = kCurrentView, .kind = VekFeatureAttribute},
                                  {.name = "Scale", .kind = VekRealAttribute, .value = 1.0},
                                  {.name = "Format", .kind = VekStringAttribute, .value = "A3"},
                                  {.name = "Width", .kind = VekRealAttribute, .value = 420.0},
                                  {.name = "Height", .kind = VekRealAttribute, .value = 297.0},
                                  {.name = "GenDim", .kind = VekComponentAttribute}}})

VEK_EXTENSION(VekEDrawing, VekCodeExtension, kDrawing)
VEK_ANSWERS(VekEDrawing, VekIDrawing)
VEK_ANSWERS(VekEDrawing, VekIDftDrawing)
VEK_ANSWERS(VekEDrawing, VekIDrawingServices)

VEK_EXTENSION(VekEDrawingDocument, VekCodeExtension, "VekDrawing")
VEK_ANSWERS(VekEDrawingDocument, VekIDftDocumentServices)

VEK_EXTENSION(VekESheet, VekDataExtension, "Sheet")
VEK_ANSWERS(VekESheet, VekISheet)
VEK_ANSWERS(VekESheet, VekIDftSheet)
VEK_ANSWERS(VekESheet, VekIGenerativeSheet)
VEK_ANSWERS(VekESheet, VekISheetViewsObservable)
VEK_ANSWERS(VekESheet, VekIADrawingSheet)

// ---- Documents ----

static VekISpecObject_var MakeFeature(const char* type, const VekIContainer_var& container) {
  VekISpecObject_var feature;
  VekOsmSUHandler(type).Instanciate(feature, container);
  return feature;
}

VekDocument_var VekCreateDrawing(const VekUnicodeString& name) {
  VekDocument_var document = new VekDocument("VekDrawing");
  VekContainer_var features = new VekDrwCont;
  document->AddContainer(features);
  document->AddContainer(VekContainer_var(new VekGeoCont));
  VekISpecObject_var drawing = MakeFeature(kDrawing, features);
  VekFields(drawing).SetString("Name", name);
  VekAddSheet(VekIDrawing_var(drawing), {});
  return document;
}

HRESULT VekEDrawingDocument::GetDrawing(const IID& iid, void** drawing) {
  auto* document = VekSysDynamicCast<VekDocument>(GetImpl(0));
  VekFeatureContainer_var features = document ? document->GetSpecContainer() : VekIContainer_var();
  if (!features || !drawing) return E_FAIL;
  constexpr int kFirstTag = 1;  // it is made before all others
  const VekIDrawing_var found = features->GetFromTag(kFirstTag);
  return found ? found->QueryInterface(iid, drawing) : E_FAIL;
}
VekIStandardManager_var VekEDrawingDocument::GetStandardManager() {
  auto* document = VekSysDynamicCast<VekDocument>(GetImpl(0));
  return document ? document->GetSpecContainer() : VekIContainer_var();
}

VekIDrawing_var VekGetDrawing(VekDocument* document) {
  VekIDrawing_var drawing;
  if (VekIDftDocumentServices_var services = document)
    services->GetDrawing(VekIDrawing::ClassId(), reinterpret_cast<void**>(drawing.Receive()));
  return drawing;
}

// ---- Drawing ----

VekListValVekISpecObject_var VekEDrawing::GetSheets() {
  return VekFields(GetImpl(0)).GetFeatures(kSheets);
}

HRESULT VekEDrawing::ListViews(VekListValVekISpecObject_var& views) {
  for (const VekISpecObject_var& sheet : GetSheets())
    views.VekList1::Append(VekISheet_var(sheet)->GetViews());
  return S_OK;
}
HRESULT VekEDrawing::GetStandardName(VekUnicodeString& name) {
  name = "ISO";
  return S_OK;
}
HRESULT VekEDrawing::GetSourceName(VekUnicodeString& name) {
  return GetStandardName(name);
}

// ---- Sheets ----

VekISheet_var VekAddSheet(VekIDrawing* drawing, const VekSheetSize& size, double scale) {
  VekISpecObject_var owner = drawing;
  if (!owner) return nullptr;
  VekISpecObject_var sheet = MakeFeature("Sheet", owner->GetFeatContainer());
  VekSetSheetSize(VekISheet_var(sheet), size);
  VekSetSheetScale(VekISheet_var(sheet), scale);
  VekFields(owner).AddFeature(kSheets, sheet);
  // The main view and the background come first on every sheet.
  for (int i = 0; i < 2; ++i) {
    VekISpecObject_var makeUp = MakeFeature("ViewMakeUp", owner->GetFeatContainer());
    VekFields(makeUp).AddFeature(kViewOfMakeUp, MakeFeature("View", owner->GetFeatContainer()));
    VekISheet_var(sheet)->AddViewMakeUp(makeUp);
  }
  return sheet;
}

VekSheetSize VekGetSheetSize(VekISheet* sheet) {
  VekFields fields(sheet);
  return {fields.GetString("Format"), fields.GetDouble("Width"), fields.GetDouble("Height")};
}

void VekSetSheetSize(VekISheet* sheet, const VekSheetSize& size) {
  const VekFields fields(sheet);
  fields.SetString("Format", size.format);
  fields.SetDouble("Width", size.width);
  fields.SetDouble("Height", size.height);
}

void VekSetSheetScale(VekISheet* sheet, double scale) {
  VekFields(sheet).SetDouble("Scale", scale);
}

VekIDrawing_var VekESheet::GetDrawing() {
  return VekISpecObject_var(GetImpl(0))->GetFather();
}

VekListValVekISpecObject_var VekESheet::GetViews() {
  VekListValVekISpecObject_var views;
  for (const VekISpecObject_var& makeUp : VekFields(GetImpl(0)).GetFeatures(kMakeUps))
    if (VekISpecObject_var view = VekFields(makeUp).GetFeature(kViewOfMakeUp)) views.Append(view);
  return views;
}

VekIView_var VekESheet::GetCurrentView() {
  if (VekIView_var current = VekFields(GetImpl(0)).GetFeature(kCurrentView)) return current;
  const VekISpecAttribute_var makeUps = VekISpecObject_var(GetImpl(0))->GetAttribute(kMakeUps);
  for (int i = 1; i <= makeUps->GetListSize(); ++i)
    if (const VekIView_var view = VekFields(makeUps->GetSpecObject(i)).GetFeature(kViewOfMakeUp)) return view;
  return nullptr;
}
void VekESheet::SetCurrentView(const VekIView_var& view) {
  VekFields(GetImpl(0)).SetLink(kCurrentView, view);
}

bool VekESheet::IsCurrent() {
  VekISpecObject_var current = VekFields(GetDrawing()).GetFeature(kCurrentSheet);
  VekListValVekISpecObject_var sheets =
      GetDrawing() ? GetDrawing()->GetSheets() : VekListValVekISpecObject_var();
  if (!current && sheets.Size()) current = sheets[1];
  return current == VekISpecObject_var(GetImpl(0));
}
void VekESheet::SetCurrent() {
  VekFields(GetDrawing()).SetLink(kCurrentSheet, GetImpl(0));
}

HRESULT VekESheet::AddViewMakeUp(const VekIDftViewMakeUp_var& makeUp, int) {
  if (!makeUp) return E_INVALIDARG;
  HRESULT rc = VekFields(GetImpl(0)).AddFeature(kMakeUps, makeUp);
  if (SUCCEEDED(rc)) VekDibVisuEventsToolbox::DispatchCreate(makeUp, GetImpl(0));
  return rc;
}
HRESULT VekESheet::GetDrawing(const IID& iid, void** drawing) {
  VekIDrawing_var own = GetDrawing();
  return own ? own->QueryInterface(iid, drawing) : E_FAIL;
}
HRESULT VekESheet::GetScale(double& scale) {
  scale = VekFields(GetImpl(0)).GetDouble("Scale", 1);
  return S_OK;
}

HRESULT VekESheet::CreateView(double x, double y, const VekMathPlane& plane, int viewType,
                              const VekUnicodeString& name, VekIDftView** out) {
  VekIDrwFactory_var factory = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
  VekIDftViewMakeUp_var makeUp;
  if (!out || !factory) return E_FAIL;
  HRESULT rc =
      factory->CreateViewMakeUp(VekIDftViewMakeUp::ClassId(), reinterpret_cast<void**>(makeUp.Receive()));
  if (FAILED(rc)) return rc;
  VekIView_var view = makeUp->GetView();
  double scale = 1;
  GetScale(scale);
  makeUp->SetScale(scale);
  makeUp->SetPosition(x, y);
  view->SetViewType(viewType);
  std::unique_ptr<char16_t[]> wide(name.ConvertToUTF16());
  if (!name.IsEmpty()) view->SetName(wide.get());
  VekSetSketchPlane(view, plane);
  AddViewMakeUp(makeUp, 1);
  return VekIDftView_var(view).GiveTo(out);
}

HRESULT VekESheet::GetPositioningState(int& state) {
  state = 1;
  return S_OK;
}
VekIDrwGenDim_var VekESheet::GetGenDim() {
  return VekFields(GetImpl(0)).GetFeature("GenDim");
}
void VekESheet::SetGenDim(const VekIDrwGenDim_var& record) {
  VekISpecObject_var(GetImpl(0))->GetAttribute("GenDim")->SetSpecObject(record);
}
HRESULT VekESheet::AddObserver(const VekBaseUnknown_var& observer) {
  if (!observer) return E_INVALIDARG;
  if (!observers_.Locate(observer)) observers_.Append(observer);
  return S_OK;
}
HRESULT VekESheet::RemoveObserver(const VekBaseUnknown_var& observer) {
  return observers_.RemoveValue(observer) ? S_OK : E_FAIL;
}

// ---- Printing ----

VekUnicodeString VekWriteScale(double scale) {
  if (!(scale > 0)) return {};
  const double ratio = scale >= 1 ? scale : 1 / scale;
  const VekUnicodeString number =
      VekUnicodeString().BuildFromNum(ratio, ratio < 1000 ? "%.4g" : "%.0f");  // never as 1:2e+04
  return scale >= 1 ? number + ":1" : VekUnicodeString("1:") + number;
}

VekUnicodeString VekPrintSheet(VekISheet* sheet, const VekUnicodeString& path, double dotsPerInch) {
  if (!sheet) return "There is no sheet to print: add one to the drawing.";
  if (!VekISpecObject_var(sheet)->GetFeatContainer())
    return "The sheet can't be printed: its drawing is closed. Hold the document until the end.";
  VekSheetSize size = VekGetSheetSize(sheet);
  VekSheetFormat format;
  format.width = size.width;
  format.height = size.height;
  format.format = size.format;
  format.drawing = VekFields(sheet->GetDrawing()).GetString("Name");
  format.scale = VekWriteScale(VekFields(sheet).GetDouble("Scale", 1));
  VekSheetPrinter printer(format);
  for (const VekISpecObject_var& view : sheet->GetViews()) {
    VekIDftViewMakeUp_var makeUp = view->GetFather();
    VekIDibPrintGeoVisu_var shape = view;
    VekRep* rep = shape ? shape->GetRep() : nullptr;
    if (!makeUp || !rep) continue;
    double x = 0, y = 0, scale = 1, angle = 0;
    VekDftGenCoordConvertor(view).ViewToSheet(0, 0, x, y);
    makeUp->GetScale(scale);
    makeUp->GetAngle(angle);
    printer.AddView(VekIAlias_var(view)->GetAlias(), *rep, Vek3x3Matrix::Placement(scale, angle, x, y));
  }
  return printer.Write(path, dotsPerInch);
}
