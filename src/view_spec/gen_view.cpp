// The generative view for its clients: its parameters, links, 3D box and place on the sheet.
#include "interfaces/view_feature.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/runtime/documents.h"
#include "view_spec/plane_motion.h"

// Clients take the success of most setters for granted: those answer S_OK whatever became of the value.
class VekEDftGenView : public VekIDftGenView {
  // The component has no fields: each call looks up the view and its parameters anew, and either
  // can come back null.
  VEK_COMPONENT(VekEDftGenView)
  using Parameters = VekIGenerSpec;

 public:
  HRESULT IsWithoutProjection(bool* without) override {
    if (!without) return E_INVALIDARG;
    *without = true;
    // The output is already true here, so a caller that ignores E_FAIL takes a feature without a
    // view for one without projection.
    if (!OfView()) return E_FAIL;
    *without = !OfView()->HasProjection();
    return S_OK;
  }
  HRESULT GetHiddenLinesMode(bool* hiddenLines) override {
    return GetValue(&Parameters::GetHiddenLinesMode, hiddenLines);
  }
  HRESULT SetHiddenLinesMode(bool hiddenLines) override {
    return SetValue(&Parameters::SetHiddenLinesMode, hiddenLines);
  }
  HRESULT GetFilletRep(int* fillets) override {
    // Get runs first, as an argument, and writes the output; Asked then drops its HRESULT. A
    // refusal by the parameters still gives S_OK, and only a null output or a missing view is
    // reported.
    return Asked(fillets, Get(&Parameters::GetFilletRepresentation, fillets));
  }
  HRESULT SetFilletRep(int fillets) override {
    // A setter has no output to test, so it passes this, which is never null, and only the test
    // for a view remains.
    return Asked(this, Set(&Parameters::SetFilletRepresentation, fillets));
  }
  HRESULT GetDressUpMode(const VekUnicodeString& type, bool* extracted) override;
  HRESULT SetDressUpMode(const VekUnicodeString& type, bool extracted) override {
    return Asked(this, Set(&Parameters::SetExtractionMode, type, extracted));
  }
  HRESULT GetProjectionPlane(VekMathPlane** plane) override;
  HRESULT SetProjectionPlane(const VekMathPlane* plane) override;

  HRESULT GetGenerativeParametersMode(int* mode) override {
    return Asked(mode, Get(&Parameters::GetGenerationMode, mode));
  }
  HRESULT SetGenerativeParametersMode(int mode) override {
    return Asked(this, Set(&Parameters::SetGenerationMode, mode));
  }
  HRESULT GetWireframeModeA(int* mode) override { return GetValue(&Parameters::GetWireframeMode, mode); }
  HRESULT SetWireframeModeA(int mode) override { return SetValue(&Parameters::SetWireframeMode, mode); }
  HRESULT GetResultValue(VekDraftingBox2D** box) override;
  HRESULT GetWireframeModeB(int* points) override {
    return GetValue(&Parameters::Get3DPointsExtraction, points);
  }
  HRESULT SetWireframeModeB(int points) override {
    return SetValue(&Parameters::Set3DPointsExtraction, points);
  }
  // C and D, unlike A and B, hand on the HRESULT of the parameters, so a refusal reaches the
  // client.
  HRESULT GetWireframeModeC(int* colors) override { return Get(&Parameters::Get3DColorInheritance, colors); }
  HRESULT SetWireframeModeC(int colors) override { return Set(&Parameters::Set3DColorInheritance, colors); }
  HRESULT GetWireframeModeD(int* symbol) override { return Get(&Parameters::Get3DPointsSymbol, symbol); }
  HRESULT SetWireframeModeD(int symbol) override { return Set(&Parameters::Set3DPointsSymbol, symbol); }

  HRESULT GetRasterMode(int* mode, bool* light) override {
    return Get(&Parameters::GetRasterMode, mode, light);
  }
  // The properties of new views call shading 2.
  HRESULT SetRasterMode(int mode, bool light) override {
    // Here shading is 1, so 2 and 1 end up as the same mode and other values go through unchanged.
    // GetRasterMode translates nothing back.
    constexpr int kShadedView = 2, kShading = 1;
    return Set(&Parameters::SetRasterMode, mode == kShadedView ? kShading : mode, light);
  }
  HRESULT GetRasterParameters(int* screenMode, int* printMode, double* screenDpi, double* printDpi) override {
    return Get(&Parameters::GetRasterResolutionModes, screenMode, printMode, screenDpi, printDpi);
  }
  HRESULT SetRasterLevels(int screenMode, int printMode) override;
  HRESULT GetOcclusionCullingMode(bool* culling) override {
    return Get(&Parameters::GetOcclusionCullingMode, culling);
  }
  HRESULT SetOcclusionCullingMode(bool culling) override {
    return Set(&Parameters::SetOcclusionCullingMode, culling);
  }
  HRESULT GetLimitRepSize(double* size) override {
    return Get(&Parameters::GetSmallestDimensionForPart, size);
  }
  HRESULT SetLimitRepSize(double size) override {
    return Set(&Parameters::SetSmallestDimensionForPart, size);
  }
  HRESULT GetClashDetectionMode(bool* detection) override {
    return Get(&Parameters::GetClashDetectionMode, detection);
  }
  HRESULT SetClashDetectionMode(bool detection) override {
    return Set(&Parameters::SetClashDetectionMode, detection);
  }
  HRESULT GetShadedBackgroundMode(bool* shaded) override {
    return Get(&Parameters::GetShadedBackgroundForExact, shaded);
  }
  HRESULT SetShadedBackgroundMode(bool shaded) override {
    return Set(&Parameters::SetShadedBackgroundForExact, shaded);
  }
  HRESULT GetOperatorsBackgroundColor(bool* inherited, int* red, int* green, int* blue) override {
    return Get(&Parameters::GetBckColorPropertyForOp, inherited, red, green, blue);
  }
  HRESULT SetOperatorsBackgroundColor(bool inherited, int red, int green, int blue) override {
    return Set(&Parameters::SetBckColorPropertyForOp, inherited, red, green, blue);
  }

  HRESULT GetViewLinks(VekIDftGenViewLinks** links) override;
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) override;
  HRESULT GetDrawingView(const IID& iid, void** view) override;
  HRESULT GetPosition(double* x, double* y) override;
  HRESULT SetPosition(double x, double y) override;

  HRESULT GetBox3DPoints(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                         VekMathPoint* alongK) override;
  HRESULT SetBox3DPoints(const VekMathPoint& corner, const VekMathPoint& alongI, const VekMathPoint& alongJ,
                         const VekMathPoint& alongK) override;
  HRESULT GetBox3DClipping(int* type, int* mode) override;
  HRESULT SetBox3DClipping(int type, int mode) override;
  HRESULT HasBox3D(bool* has) override;
  HRESULT RemoveBox3D() override;

 private:
  VekIView_var View() {
    VekIDrwEltInView_var element = GetImpl(0);
    return element ? element->GetView() : VekIView_var();
  }
  // The generation parameters belong to the drawing view that holds this feature.
  VekIGenerSpec_var OfView() {
    // The father is converted to VekIGenerSpec on return, so the result is also null when the
    // father does not have that interface.
    VekISpecObject_var feature = GetImpl(0);
    return feature ? feature->GetFather() : VekISpecObject_var();
  }
  // For operations that succeed once there was somebody to ask, whatever the answer.
  HRESULT Asked(const void* output, HRESULT) {
    if (!output) return E_INVALIDARG;
    return OfView() ? S_OK : E_FAIL;
  }

  // Getters of the parameters may have one more output, which tells whether the view follows its style.
  template <class... Taken, class... Outputs>
  HRESULT Get(HRESULT (Parameters::*getter)(Taken...), Outputs*... outputs) {
    // One null output refuses the whole call before the parameters are asked, so the outputs are
    // never written in part.
    if (!(outputs && ...)) return E_INVALIDARG;
    VekIGenerSpec_var parameters = OfView();
    if (!parameters) return E_FAIL;
    // Taken comes from the signature of the getter, Outputs from the call. A getter with two
    // parameters called with one output gives 2 > 1, and the second parameter gets nullptr. Only
    // one may be left over, else the call does not compile.
    if constexpr (sizeof...(Taken) > sizeof...(Outputs))
      return (parameters.Get()->*getter)(outputs..., nullptr);
    else
      return (parameters.Get()->*getter)(outputs...);
  }
  // Each value is cast to the type that the setter takes at its place, so the client's type may
  // differ from it. There must be as many values as parameters, since both packs are expanded
  // together.
  template <class... Taken, class... Values>
  HRESULT Set(HRESULT (Parameters::*setter)(Taken...), const Values&... values) {
    VekIGenerSpec_var parameters = OfView();
    return parameters ? (parameters.Get()->*setter)(static_cast<Taken>(values)...) : E_FAIL;
  }
  // For getters that answer by return value and so cannot report a failure: S_OK means that there
  // was a view. With a bool output, any answer but 0 reads as true.
  template <class Value>
  HRESULT GetValue(int (Parameters::*getter)(bool*), Value* value) {
    if (!value) return E_INVALIDARG;
    VekIGenerSpec_var parameters = OfView();
    if (!parameters) return E_FAIL;
    *value = (parameters.Get()->*getter)(nullptr);
    return S_OK;
  }
  HRESULT SetValue(void (Parameters::*setter)(int), int value) {
    VekIGenerSpec_var parameters = OfView();
    if (!parameters) return E_FAIL;
    (parameters.Get()->*setter)(value);
    return S_OK;
  }

  // Finds the first 3D operator of the view that is a box. E_FAIL means that the view was searched
  // and has none, E_UNEXPECTED that it could not be searched. SetBox3DPoints adds a box only in
  // the first case, so the two codes must stay apart.
  HRESULT FindBox3D(VekIDftGenBox3D_var& box);
  // To be called only after FindBox3D answered E_FAIL. That shows that the view and its parameters
  // exist, which is not tested again, and that the view does not get a second box.
  HRESULT AddBox3D(const VekMathPoint& corner, const VekMathPoint& alongI, const VekMathPoint& alongJ,
                   const VekMathPoint& alongK);
};
VEK_EXTENSION(VekEDftGenView, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenView, VekIDftGenView)

// ---- Parameters ----

HRESULT VekEDftGenView::GetDressUpMode(const VekUnicodeString& type, bool* extracted) {
  // Get takes only pointers to outputs and could not pass the type, hence the checks written out
  // here. The result of GetExtractionMode is dropped, so S_OK does not prove that the output was
  // written.
  VekIGenerSpec_var parameters = OfView();
  if (!extracted) return E_INVALIDARG;
  if (!parameters) return E_FAIL;
  parameters->GetExtractionMode(type, extracted);
  return S_OK;
}

// The plane handed out is a copy made with new, which nobody here keeps: the caller deletes it,
// and changing it does not move the view.
HRESULT VekEDftGenView::GetProjectionPlane(VekMathPlane** plane) {
  VekIGenerSpec_var parameters = OfView();
  if (!plane) return E_INVALIDARG;
  if (!parameters) return E_FAIL;
  *plane = new VekMathPlane(parameters->GetProjectionPlane());
  return S_OK;
}
HRESULT VekEDftGenView::SetProjectionPlane(const VekMathPlane* plane) {
  VekIGenerSpec_var parameters = OfView();
  // An unsound plane gets the same code as a null one, and is refused before the parameters see
  // it.
  if (!plane || !IsSound(*plane)) return E_INVALIDARG;
  if (!parameters) return E_FAIL;
  parameters->SetProjectionPlane(*plane);
  return S_OK;
}

// Hands on the pointer that the parameters return, without a copy such as GetProjectionPlane
// makes. S_OK does not exclude a null box.
HRESULT VekEDftGenView::GetResultValue(VekDraftingBox2D** box) {
  VekIGenerSpec_var parameters = OfView();
  if (!box) return E_INVALIDARG;
  if (!parameters) return E_FAIL;
  *box = parameters->GetBox2D();
  return S_OK;
}

// Levels other than the custom one have a resolution of their own: a stored one stays for when it is wanted
// again.
HRESULT VekEDftGenView::SetRasterLevels(int screenMode, int printMode) {
  // The setter takes modes and resolutions together, so the resolutions are read first and written
  // back: with 200 and 600 stored, the modes 1 and 2 go in as 1, 2, 200, 600. The old modes are
  // read only because Get refuses a null output.
  int oldScreenMode = 0, oldPrintMode = 0;
  // These values are what gets written if the reading fails, as its result is not looked at.
  // Without a view, Set fails as well.
  double screenDpi = 150, printDpi = 300;
  GetRasterParameters(&oldScreenMode, &oldPrintMode, &screenDpi, &printDpi);
  return Set(&Parameters::SetRasterResolutionModes, screenMode, printMode, screenDpi, printDpi);
}

// ---- Links, drawing and position ----

HRESULT VekEDftGenView::GetViewLinks(VekIDftGenViewLinks** links) {
  VekIHlrView_var feature = GetImpl(0);
  if (!links) return E_INVALIDARG;
  return feature ? feature->GetViewLinks(links) : E_UNEXPECTED;
}
HRESULT VekEDftGenView::GetRootOccurrence(VekIPLMNavOccurrence** occurrence) {
  VekIDftGenViewLinks_var links;
  if (!occurrence) return E_INVALIDARG;
  // The call has to stand before the test of the pointer, which it fills; success without links
  // also ends as E_FAIL.
  return SUCCEEDED(GetViewLinks(links.Receive())) && links ? links->GetRootOccurrence(occurrence) : E_FAIL;
}
HRESULT VekEDftGenView::GetDrawingView(const IID& iid, void** view) {
  VekIView_var own = View();
  if (!view) return E_INVALIDARG;
  return own ? own->QueryInterface(iid, view) : E_FAIL;
}

HRESULT VekEDftGenView::GetPosition(double* x, double* y) {
  VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(View());
  if (!x || !y) return E_INVALIDARG;
  return makeUp && SUCCEEDED(makeUp->GetPosition(*x, *y)) ? S_OK : E_FAIL;
}
// Through the make-up, which takes along the views that are placed by this one.
HRESULT VekEDftGenView::SetPosition(double x, double y) {
  VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(View());
  return makeUp && SUCCEEDED(makeUp->SetPosition(x, y)) ? S_OK : E_FAIL;
}

// ---- 3D box ----

HRESULT VekEDftGenView::FindBox3D(VekIDftGenBox3D_var& box) {
  VekIView_var view = View();
  VekIGenerSpec_var parameters = view;
  if (!VekAssert(view) || !VekAssert(parameters)) return E_UNEXPECTED;
  for (const VekISpecObject_var& viewOperator : parameters->Get3DOperators()) {
    if (!VekAssert(viewOperator)) return E_UNEXPECTED;
    // The assignment asks the operator for the box interface and gives null for another kind. With
    // a clipping followed by a box, the first pass goes on and the second returns.
    box = viewOperator;
    if (box) return S_OK;
  }
  return E_FAIL;
}

HRESULT VekEDftGenView::GetBox3DPoints(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                                       VekMathPoint* alongK) {
  VekIDftGenBox3D_var box;
  return SUCCEEDED(FindBox3D(box)) ? box->GetCuboidPoints(corner, alongI, alongJ, alongK, 1) : E_FAIL;
}
HRESULT VekEDftGenView::SetBox3DPoints(const VekMathPoint& corner, const VekMathPoint& alongI,
                                       const VekMathPoint& alongJ, const VekMathPoint& alongK) {
  const VekMathPoint origin;
  // One distance covers all coordinates of a point, since a NaN or infinite one makes it NaN or
  // infinite too. The points are tested before the view is looked up, so a bad one neither changes
  // a box nor creates one.
  for (const VekMathPoint& point : {corner, alongI, alongJ, alongK})
    if (!std::isfinite(point.DistanceTo(origin))) return E_INVALIDARG;
  VekIDftGenBox3D_var box;
  // Success moves the box that is there, and E_UNEXPECTED goes back to the client; only E_FAIL
  // leads on to a new box.
  if (HRESULT rc = FindBox3D(box); rc != E_FAIL)
    return FAILED(rc) ? rc : box->SetCuboidPoints(corner, alongI, alongJ, alongK);
  return AddBox3D(corner, alongI, alongJ, alongK);
}
// A view has a 3D box or a 3D clipping, not both. Points that make no box leave it as it is.
HRESULT VekEDftGenView::AddBox3D(const VekMathPoint& corner, const VekMathPoint& alongI,
                                 const VekMathPoint& alongJ, const VekMathPoint& alongK) {
  const VekIDrwFactory_var factory = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
  if (!VekAssert(factory)) return E_UNEXPECTED;
  VekIDftGenBox3D_var box;
  factory->CreateBox3D(VekIDftGenBox3D::ClassId(), box.ReceiveAny());
  if (!VekAssert(box)) return E_UNEXPECTED;
  // The points are set before the box joins the view, so after a refusal only the new box has to
  // be deleted, and a 3D clipping of the view stays.
  if (HRESULT rc = box->SetCuboidPoints(corner, alongI, alongJ, alongK); FAILED(rc)) {
    VekDibProtectedServices::DeleteSpecAndConnection(box);
    return rc;
  }
  const VekIGenerSpec_var parameters = View();
  parameters->AddOperator(box);
  // This comes last, when no early return can follow: otherwise a failure could cost the view its
  // clipping without giving it a box.
  parameters->Remove3DClipping();
  return S_OK;
}
HRESULT VekEDftGenView::GetBox3DClipping(int* type, int* mode) {
  VekIDftGenBox3D_var box;
  if (!type || !mode) return E_INVALIDARG;
  return SUCCEEDED(FindBox3D(box)) ? box->GetClippingTypeAndMode(*type, *mode) : E_FAIL;
}
HRESULT VekEDftGenView::SetBox3DClipping(int type, int mode) {
  VekIDftGenBox3D_var box;
  // No box is made for the sake of its clipping, so the points have to be set first on a view
  // without one.
  return SUCCEEDED(FindBox3D(box)) ? box->SetClippingTypeAndMode(type, mode) : E_FAIL;
}

// The box of a view that shows a 2D layout belongs to the layout.
HRESULT VekEDftGenView::HasBox3D(bool* has) {
  if (!has) return E_INVALIDARG;
  *has = false;
  VekIOwner_var owner = View();
  VekUnicodeString name;
  // A view of a layout thus answers S_OK with false, whatever its operators are. Elsewhere S_OK
  // comes with true, and a view without a box gives E_FAIL with false.
  if (owner && SUCCEEDED(owner->GetOwnerName(&name)) && name == "ViewFrom2DLView") return S_OK;
  VekIDftGenBox3D_var box;
  *has = SUCCEEDED(FindBox3D(box));
  return *has ? S_OK : E_FAIL;
}
// Deletes the box itself, not just its place among the operators. A 3D clipping that AddBox3D
// removed does not come back.
HRESULT VekEDftGenView::RemoveBox3D() {
  VekIDftGenBox3D_var box;
  if (FAILED(FindBox3D(box))) return E_FAIL;
  VekDibProtectedServices::DeleteSpecAndConnection(box);
  return S_OK;
}

// ---- Override mode of the running update ----

class VekEDftInternalGenerSpecImpl : public VekIDftInternalGenerSpec {
  // Keeps the mode from one call to the next and does nothing else with it. Nothing here sets it
  // back to false, so whoever turns it on must also turn it off.
  VEK_COMPONENT(VekEDftInternalGenerSpecImpl)
 public:
  HRESULT SetGenRequestOverrideMode(bool mode) override {
    overrides_ = mode;
    return S_OK;
  }
  bool GetGenRequestOverrideMode() override { return overrides_; }

 private:
  bool overrides_ = false;
};
VEK_EXTENSION(VekEDftInternalGenerSpecImpl, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftInternalGenerSpecImpl, VekIDftInternalGenerSpec)
