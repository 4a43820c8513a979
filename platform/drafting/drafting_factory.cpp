// New features of the drafting catalogs.
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketches.h"

class VekEDrwFactory : public VekIDrwFactory {
  VEK_COMPONENT(VekEDrwFactory)
 public:
  HRESULT CreateViewMakeUp(const IID& iid, void** makeUp) override;
  HRESULT CreateView(const IID& iid, void** view) override { return Give(Make("View"), iid, view); }
  HRESULT CreateAxisSystem(const IID& iid, void** axis) override {
    return Give(Make("DrwAxisSysteme"), iid, axis);
  }
  HRESULT CreateProjectedAxis(const IID& iid, void** axis) override {
    return Give(Make("ProjectedAxis"), iid, axis);
  }
  HRESULT CreateProjectedPlane(const IID& iid, void** plane) override {
    return Give(Make("ProjectedPlane"), iid, plane);
  }
  HRESULT CreateSection(const VekIView_var& parent, const IID& iid, void** section) override {
    return Give(MakeOperator("Section", nullptr, parent), iid, section);
  }
  HRESULT CreateProjection(const VekIView_var& parent, const IID& iid, void** projection) override {
    return Give(MakeOperator("Projection", nullptr, parent), iid, projection);
  }
  HRESULT CreateClipping(const VekISketch_var& profile, const VekIView_var& parent, const IID& iid,
                         void** detail) override {
    return Give(MakeOperator("Detail", profile, parent), iid, detail);
  }
  HRESULT CreateQuickClipping(const VekISketch_var& profile, const VekIView_var& parent, const IID& iid,
                              void** detail) override {
    return Give(MakeOperator("QuickDetail", profile, parent), iid, detail);
  }
  HRESULT CreateBreakout(const VekISketch_var& profile, const IID& iid, void** breakout) override {
    VekISpecObject_var feature = Make("DrwBreakOut");
    if (feature && profile) feature->GetAttribute("SketchSupport")->SetSpecObject(profile);
    return Give(feature, iid, breakout);
  }
  HRESULT CreateBreakView(const VekISpecObject_var& sketchSupport, const IID& iid,
                          void** breakView) override {
    VekISpecObject_var feature = Make("DrwBreakView");
    VekFields(feature).SetLink("SketchSupport", sketchSupport);
    return Give(feature, iid, breakView);
  }
  HRESULT CreateBrokenLines(const Features& first, const Features& second, const IID& iid,
                            void** lines) override;
  HRESULT CreateBox3D(const IID& iid, void** box) override { return Give(Make("DrwBox3D"), iid, box); }
  HRESULT Create3DClipping(const IID& iid, void** clipping) override {
    return Give(Make("DrwGen3DClipping"), iid, clipping);
  }
  HRESULT CreatePattern(int kind, const IID& iid, void** pattern) override;
  HRESULT CreatePatternMappingTable(const IID& iid, void** table) override {
    return Give(Make("PatternMappingTable"), iid, table);
  }
  HRESULT CreateGenRep(const IID& iid, void** representation) override {
    return Give(Make("DrwGenRep"), iid, representation);
  }

 private:
  VekISpecObject_var Make(const char* type) {
    VekISpecObject_var feature;
    VekOsmSUHandler(type).Instanciate(feature, VekIContainer_var(GetImpl(0)));
    if (VekIDftGenVersion_var version = feature) version->Upgrade();
    return feature;
  }
  VekISpecObject_var MakeOperator(const char* type, const VekISketch_var& profile,
                                  const VekIView_var& parent) {
    VekISpecObject_var feature = Make(type);
    if (feature && profile) feature->GetAttribute("Sketch")->SetSpecObject(profile);
    if (feature && parent) VekFields(feature).SetLink("CalloutViewDef", parent);
    return feature;
  }
  // What does not answer the interface is of no use to the caller, and nobody else would ever find it.
  static HRESULT Give(const VekISpecObject_var& feature, const IID& iid, void** out) {
    if (!feature) return E_FAIL;
    HRESULT rc = feature->QueryInterface(iid, out);
    if (FAILED(rc)) VekDibProtectedServices::DeleteSpecAndConnection(feature);
    return rc;
  }
};
VEK_EXTENSION(VekEDrwFactory, VekCodeExtension, "VekDrwCont")
VEK_ANSWERS(VekEDrwFactory, VekIDrwFactory)

// The container, and the features in it that make sketches or lead to the drawing's geometry.
class VekESketchFactory : public VekISketchFactory, public VekIDrwAccessContainer {
  VEK_COMPONENT(VekESketchFactory)
 public:
  VekISketch_var CreateSketch(const double origin[3], const double u[3], const double v[3]) override;
  HRESULT GetContainer(const IID& iid, void** container) override;

 private:
  VekIContainer_var Container() {
    VekISpecObject_var feature = GetImpl(0);
    return feature ? feature->GetFeatContainer() : VekIContainer_var(GetImpl(0));
  }
};
VEK_EXTENSION(VekESketchFactory, VekCodeExtension, "VekDrwCont", "Sheet", "View", "HlrViewFeat")
VEK_ANSWERS(VekESketchFactory, VekISketchFactory)
VEK_ANSWERS(VekESketchFactory, VekIDrwAccessContainer)

// The view's generation feature brings its tables, its links and its container of informations along.
HRESULT VekEDrwFactory::CreateViewMakeUp(const IID& iid, void** out) {
  VekISpecObject_var makeUp = Make("ViewMakeUp"), view = Make("View"), generated = Make("HlrViewFeat");
  if (!makeUp || !view || !generated) return E_FAIL;
  view->GetAttribute("HlrViewattr")->SetSpecObject(generated);
  makeUp->GetAttribute("ViewList")->SetSpecObject(view);
  VekFields(generated).SetBoolean("OnCreation", true);  // until the first update
  VekConnectSubscriber(generated);
  VekConnectSubscriber(VekFields(generated).GetFeature("GMETable"));
  // It begins with the algorithms of today.
  if (VekIUpgrade_var algorithms = generated) algorithms->Upgrade();
  return Give(makeUp, iid, out);
}

// The curves of both lines in a row, and where each line begins.
HRESULT VekEDrwFactory::CreateBrokenLines(const Features& first, const Features& second, const IID& iid,
                                          void** out) {
  if (!first.Size() || !second.Size()) return E_INVALIDARG;
  VekISpecObject_var lines = Make("BrokenLines");
  if (!lines) return E_FAIL;
  for (const Features* curves : {&first, &second}) {
    lines->GetAttribute("IndexElem")->SetInteger(lines->GetAttribute("SketchElem")->GetListSize());
    for (const VekISpecObject_var& curve : *curves) VekFields(lines).AddFeature("SketchElem", curve);
  }
  return Give(lines, iid, out);
}

HRESULT VekEDrwFactory::CreatePattern(int kind, const IID& iid, void** pattern) {
  constexpr const char* kTypes[] = {"DfPattern",         "DfHatchingPattern", "DfDottingPattern",
                                    "DfColoringPattern", "DfPattern",         nullptr,
                                    "DfVectorPattern"};
  const char* type = kind >= 0 && kind <= 6 ? kTypes[kind] : nullptr;
  return type ? Give(Make(type), iid, pattern) : E_INVALIDARG;
}

VekISketch_var VekESketchFactory::CreateSketch(const double origin[3], const double u[3], const double v[3]) {
  VekISpecObject_var view;
  VekOsmSUHandler("View").Instanciate(view, Container());
  VekISketch_var sketch = view;
  if (sketch) sketch->SetAbsoluteAxis(origin, u, v);
  return sketch;
}

HRESULT VekESketchFactory::GetContainer(const IID& iid, void** container) {
  VekIContainerOfDocument_var document = Container();
  VekIContainer_var geometry = document ? document->GetResultContainer() : VekIContainer_var();
  return geometry ? geometry->QueryInterface(iid, container) : E_FAIL;
}
