// What client applications read and change of a generative view. All of it belongs to the view, its
// parameters, operators and links: each operation asks the one that knows.
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"

// A front without state of its own. An operation names a method of another interface, and Ask
// finds that interface and calls it. View and Feature are looked for on the object itself,
// Parameters through the drawing view that the object points to. Operations that need more than
// one call, or that turn links into objects, are written out after the class.
class VekEDftGenerSpec : public VekIDftGenerSpec {
  VEK_COMPONENT(VekEDftGenerSpec)

 public:
  HRESULT GetGenerationProperties(VekDftGenViewProperties* properties) override;

  // ---- What the view shows
  HRESULT Get3DLinks(VekIUnknownList** objects) override;
  HRESULT GetLinksAs(const IID& iid, VekIUnknownList** objects) override {
    // Links gives null when the feature has no links to offer, and that is reported as E_FAIL.
    VekIDftGenViewLinks_var links = Links();
    return links ? links->GetPositiveLinks(iid, objects) : E_FAIL;
  }
  HRESULT GetRootOccurrence(VekIPLMNavOccurrence** occurrence) override {
    VekIDftGenViewLinks_var links = Links();
    return links ? links->GetRootOccurrence(occurrence) : E_FAIL;
  }

  // ---- Where it is, and where it looks from
  HRESULT GetDrawingViewAs(const IID& iid, void** view) override {
    return Ask(&View::GetDrawingView, iid, view);
  }
  HRESULT GetViewPosition(double* x, double* y) override { return Ask(&View::GetPosition, x, y); }
  HRESULT SetViewPosition(double x, double y) override { return Ask(&View::SetPosition, x, y); }
  HRESULT GetProjectionPlane(VekMathPlane** plane) override {
    // Whatever goes wrong, be it a null pointer, an absent view or a failing call, the caller sees
    // E_INVALIDARG.
    return plane && SUCCEEDED(Ask(&View::GetProjectionPlane, plane)) ? S_OK : E_INVALIDARG;
  }
  HRESULT GetAxisSystem(VekOmbObjectInContext** axisSystem) override;
  HRESULT SetAxisSystem(VekOmbObjectInContext* axisSystem) override;

  // ---- Its style
  HRESULT GetGPSName(VekUnicodeString* name) override { return Ask(&Feature::GetGPSName, name); }
  HRESULT SetGPSName(const VekUnicodeString* name) override { return Ask(&Feature::SetGPSName, name, 1); }
  HRESULT RemoveGVS() override { return Ask(&Feature::RemoveGVS); }

  // ---- Its operators
  HRESULT GetSectionProfileInView(Points2D& points, int* type, int* orientation) override {
    return Ask(&Parameters::GetSectionProfile2D, points, type, orientation);
  }
  HRESULT GetOperatorCallout(VekIDrwCalloutAccess** callout) override {
    return Ask(&Parameters::GetCallout, callout);
  }
  HRESULT GetProjectionValues(VekMathPoint points[2], VekMathVector* direction) override {
    return Ask(&Parameters::GetProjectionRotation, points, direction);
  }
  HRESULT GetDetailProfile2D(bool* circle, Points2D& points, double* radius) override;
  HRESULT IsDetailClipped() override;
  HRESULT GetNbBreakouts(int* count) override;
  HRESULT GetBrokenLines(VekMathVector2D* direction, VekIUnknownListImpl* first, VekIUnknownListImpl* second,
                         VekRawColldouble& firstValues, VekRawColldouble& secondValues) override;
  HRESULT GetNbBrokenLines(int* count) override;
  HRESULT Get3DBoxCorners(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                          VekMathPoint* alongK) override {
    return Ask(&View::GetBox3DPoints, corner, alongI, alongJ, alongK);
  }
  HRESULT Get3DBoxMode(int* type, int* mode) override { return Ask(&View::GetBox3DClipping, type, mode); }
  HRESULT Has3DBox() override {
    int type = 0, mode = 0;
    // S_FALSE is also a success code, so callers must compare with S_OK; SUCCEEDED would hold in
    // both cases. Type and mode are read only to learn whether the view answers.
    return SUCCEEDED(Get3DBoxMode(&type, &mode)) ? S_OK : S_FALSE;
  }
  HRESULT Set3DClippingObject(VekOmbObjectInContext* object) override;
  HRESULT Get3DClippingObject(VekOmbObjectInContext** object) override;
  HRESULT Set3DClippingType(int type) override { return Ask(&Parameters::Set3DClippingType, type); }
  HRESULT Get3DClippingType(int* type) override { return Ask(&Parameters::Get3DClippingType, type); }
  HRESULT Remove3DClipping() override { return Ask(&Parameters::Remove3DClipping); }

 private:
  using View = VekIDftGenView;
  using Parameters = VekIGenerSpec;
  using Feature = VekIHlrView;

  // Parameters belong to the drawing view, so looking for them runs through GetDrawingViewAs,
  // which in turn calls Ask and Find for View. That second Find takes the GetImpl branch, so the
  // recursion ends after one step. Sending View down the first branch as well would never end. The
  // outcome is judged by the handle alone: null means not found.
  template <class Interface>
  VekHandle<Interface> Find() {
    VekHandle<Interface> found;
    if constexpr (std::is_same_v<Interface, Parameters>)
      GetDrawingViewAs(Parameters::ClassId(), found.ReceiveAny());
    else
      found = GetImpl(0);
    return found;
  }
  // The interface is deduced from the method pointer, so naming the method is enough to choose
  // where the call goes. Taken and Given are separate packs because an argument may need
  // converting to the parameter type, and forwarding keeps references, so collections such as
  // points are filled in place. Arguments are not checked here: a null pointer reaches the
  // operation as it is. E_FAIL stands for an interface that was not found as well as for a failure
  // of the operation itself.
  template <class Interface, class... Taken, class... Given>
  HRESULT Ask(HRESULT (Interface::*operation)(Taken...), Given&&... arguments) {
    VekHandle<Interface> asked = Find<Interface>();
    return asked ? (asked.Get()->*operation)(std::forward<Given>(arguments)...) : E_FAIL;
  }
  // The return code is dropped on purpose of the handle: callers have to test it for null before
  // use.
  VekIDftGenViewLinks_var Links() {
    VekIDftGenViewLinks_var links;
    Ask(&Feature::GetViewLinks, links.Receive());
    return links;
  }
  void CopyDressUp(VekIDftGenView& view, VekDftGenViewProperties& properties);
  void CopyRepresentation(VekIDftGenView& view, VekDftGenViewProperties& properties);
  void CopyExactMode(VekIGenerSpec& parameters, VekDftGenViewProperties& properties);
};
VEK_EXTENSION(VekEDftGenerSpec, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenerSpec, VekIDftGenerSpec)

// ---- All properties at once ----

HRESULT VekEDftGenerSpec::GetGenerationProperties(VekDftGenViewProperties* properties) {
  VekIDftGenView_var view = GetImpl(0);
  // An absent view or null properties is not reported as an error: the answer is S_OK and nothing
  // is copied.
  if (!view || !properties) return S_OK;
  CopyDressUp(*view, *properties);
  CopyRepresentation(*view, *properties);
  // Without a drawing view the exact mode settings are skipped, and the properties keep what they
  // held for them.
  if (VekIGenerSpec_var parameters = Find<Parameters>()) CopyExactMode(*parameters, *properties);
  unsigned char from2D = 0;
  // Set only when the feature answers; otherwise the value already in properties stays.
  if (SUCCEEDED(Ask(&Feature::GetGenerateGeometryFrom2DLView, from2D)))
    properties->Set2DLViewGenerationMode(from2D != 0);
  return S_OK;
}

// Return codes are ignored throughout. Every local starts at zero or false, so a getter that fails
// without writing makes the property zero or false; it does not preserve the former value.
void VekEDftGenerSpec::CopyDressUp(VekIDftGenView& view, VekDftGenViewProperties& properties) {
  int colors = 0, points = 0, symbol = 0, fillets = 0;
  // The lettered wireframe modes carry different things: here C gives the color inheritance, B the
  // extraction of points and D their symbol. Mode A, read in CopyRepresentation, is the one about
  // wires.
  view.GetWireframeModeC(&colors);
  properties.Set3DColorInheritance(colors != 0);
  view.GetWireframeModeB(&points);
  properties.Set3DPointExtractionMode(points != 0);
  view.GetWireframeModeD(&symbol);
  properties.Set3DPointsSymbol(symbol);

  // Dress-up modes are asked by type name. The flag is created anew for each question, so one
  // answer cannot leak into the next.
  auto extracted = [&](const char* type) {
    bool mode = false;
    view.GetDressUpMode(type, &mode);
    return mode;
  };
  properties.SetAxisLineExtractionMode(extracted(VekIDrwAxisLine::ClassName()));
  properties.SetCenterlineExtractionMode(extracted(VekIDrwCenterLine::ClassName()));
  properties.SetPatternGenerationMode(extracted(VekIDrwPattern::ClassName()));
  properties.SetSmoothEdgesGenerationMode(extracted(VekGenSmoothEdges));
  properties.SetThreadExtractionMode(extracted(VekIDrwThread::ClassName()));

  bool hidden = false, culling = false, clashes = false;
  double smallest = 0;
  view.GetFilletRep(&fillets);
  properties.SetFilletRep(fillets);
  view.GetHiddenLinesMode(&hidden);
  properties.SetHiddenLinesMode(hidden);
  view.GetLimitRepSize(&smallest);
  properties.SetLimitRepSize(smallest);
  view.GetOcclusionCullingMode(&culling);
  properties.SetOcclusionCullingMode(culling);
  view.GetClashDetectionMode(&clashes);
  properties.SetClashDetectionMode(clashes);
}

void VekEDftGenerSpec::CopyRepresentation(VekIDftGenView& view, VekDftGenViewProperties& properties) {
  // These starting values are what gets copied when a getter writes nothing: no wires, exact
  // representation, no raster.
  int wireframe = VekDrwNoWires, kind = VekDrwExactMode, raster = 0, screenDetail = 0, printDetail = 0;
  double screenDpi = 0, printDpi = 0;
  bool light = false;
  view.GetWireframeModeA(&wireframe);
  // One mode becomes two flags. Any value but VekDrwNoWires turns extraction on, and the second
  // flag is added only for VekDrwWiresAlwaysVisible.
  properties.SetWireframeExtractionMode(wireframe != VekDrwNoWires, wireframe == VekDrwWiresAlwaysVisible);
  view.GetGenerativeParametersMode(&kind);
  view.GetRasterMode(&raster, &light);
  view.GetRasterParameters(&screenDetail, &printDetail, &screenDpi, &printDpi);
  // Two settings fold into one number: 0 for exact, 1 for raster with raster mode 0, 2 for
  // approximate, 3 for raster with any other raster mode. A kind that is neither raster nor
  // approximate also ends as 0.
  if (kind == VekDrwRasterMode)
    properties.SetRepresentationMode(raster ? 3 : 1);
  else
    properties.SetRepresentationMode(kind == VekDrwApproximateMode ? 2 : 0);
  // Copied whatever the kind, so raster values can be present in the properties of an exact view.
  properties.SetRasterParameters(raster, screenDetail, printDetail, screenDpi, printDpi, light);
}

void VekEDftGenerSpec::CopyExactMode(VekIGenerSpec& parameters, VekDftGenViewProperties& properties) {
  constexpr int kUsualDetail = 4;
  int detail = kUsualDetail, scan = 0, kind = VekDrwExactMode;
  properties.SetAutoHiddenLinesMode(parameters.GetHiddenLinesMode(nullptr) == VekDrwAutomaticHiddenLines);
  // The default is put back after a failure, since the failed call may have changed detail before
  // giving up.
  if (FAILED(parameters.GetApproximateLevelOfDetail(&detail))) detail = kUsualDetail;
  properties.SetApproximateParameters(detail);
  parameters.GetScan3DRepsMode(&scan);
  properties.SetScan3DRepsMode(scan);
  // The kind starts as exact, so parameters that leave it unwritten are treated as exact and the
  // rest is copied.
  parameters.GetGenerationMode(&kind);
  // What follows concerns exact generation only. In other modes those properties are left as the
  // caller passed them.
  if (kind != VekDrwExactMode) return;

  bool polyhedral = false, shaded = false, inherited = false;
  int red = 0, green = 0, blue = 0;
  parameters.GetPolyhedralDataIntegrationInExact(&polyhedral);
  properties.SetPolyhedralDataIntegrationInExact(polyhedral);
  parameters.GetShadedBackgroundForExact(&shaded);
  properties.SetShadedbackgroundForExact(shaded);
  // The background color is asked for only when the shaded background is on, and set only when the
  // answer succeeds.
  if (shaded && SUCCEEDED(parameters.GetBckColorPropertyForOp(&inherited, &red, &green, &blue)))
    properties.SetBckColorPropertyForOp(inherited, red, green, blue);
}

// ---- Links and axis system ----

HRESULT VekEDftGenerSpec::Get3DLinks(VekIUnknownList** objects) {
  VekIDftGenViewLinks_var links = Links();
  VekIDftGenViewLinks::Links positive;
  if (!objects) return E_INVALIDARG;
  *objects = nullptr;
  // No positive links at all counts as a failure, with *objects already null.
  if (!links || FAILED(links->GetPositiveLinks(positive)) || !positive.Size()) return E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  unsigned position = 0;
  // Links that are null or lead to no object are skipped, and position moves on only when
  // something is added, so the list has no gaps: of three links with the second one empty, the
  // objects land at 0 and 1. If no link leads to an object, the caller gets an empty list and
  // S_OK.
  for (const VekIDftLinkableObject_var& link : positive)
    if (VekBaseUnknown_var object = link ? link->GetLinkedObject(1) : VekBaseUnknown_var())
      list->Add(position++, object);
  return list.GiveTo(objects);
}

// What the link was made from: an element in its place, or a component.
static HRESULT GiveInContext(VekIDftLinkableObject& link, VekOmbObjectInContext** object) {
  const VekBaseUnknown_var target = link.GetTarget();
  VekIPLMComponent* holder = link.GetPLMComponent();
  if (!target || !holder) return E_FAIL;
  // A component is its own place, so the object in context already known to the link is handed
  // out. Anything else needs a path built for it below.
  if (VekIPLMComponent_var(target)) {
    const VekOmbObjectInContext_var known = link.GetObjectInContext();
    return known ? known.GiveTo(object) : E_FAIL;
  }
  VekListPtrVekIPLMComponent path;
  link.GetComponentsOfPath(path);
  // The path must end with the component that holds the target. Lists count from 1, so
  // path[path.Size()] is the last entry, and the size is tested first because an empty path has
  // none. With holder C, the path A, B becomes A, B, C; with holder B it stays A, B.
  if (!path.Size() || !path[path.Size()]->IsEqual(holder)) path.Append(holder);
  return VekOmbObjectInContext::CreateElementInContext(path, target, object);
}

HRESULT VekEDftGenerSpec::GetAxisSystem(VekOmbObjectInContext** axisSystem) {
  VekIDftLinkableObject_var element;
  if (!axisSystem) return E_INVALIDARG;
  *axisSystem = nullptr;
  // A call that succeeds but gives no link means no axis system was chosen, and is answered with
  // E_FAIL too.
  if (FAILED(Ask(&Parameters::GetAxisSystemLink, element.Receive())) || !element) return E_FAIL;
  return GiveInContext(*element, axisSystem);
}
HRESULT VekEDftGenerSpec::SetAxisSystem(VekOmbObjectInContext* axisSystem) {
  VekIDftLinkableObject_var link;
  if (!axisSystem) return E_INVALIDARG;
  // The link is built before the parameters are touched, so an object that cannot be linked leaves
  // the present axis system in place and its error code is returned.
  HRESULT rc = VekDfsLinksToolbox::BuildDftLink(axisSystem, link.Receive());
  return SUCCEEDED(rc) ? Ask(&Parameters::SetAxisSystemLink, link.Get()) : rc;
}

// ---- Operators ----

HRESULT VekEDftGenerSpec::GetDetailProfile2D(bool* circle, Points2D& points, double* radius) {
  // The parameters deliver an int where callers expect a bool, hence the detour. The flag is
  // optional, and it is written even when rc is a failure.
  int isCircle = 0;
  HRESULT rc = Ask(&Parameters::GetDetailProfile2D, &isCircle, points, radius);
  if (circle) *circle = isCircle != 0;
  return rc;
}
HRESULT VekEDftGenerSpec::IsDetailClipped() {
  VekIGenerSpec_var parameters = Find<Parameters>();
  if (!parameters) return E_FAIL;
  VekISpecObject_var detail = parameters->GetDetail();
  // Three answers: E_FAIL without parameters, S_FALSE for a view with no detail or with a zero
  // Clipping field, S_OK when the detail is clipped.
  return detail && VekFields(detail).GetInteger("Clipping") ? S_OK : S_FALSE;
}
HRESULT VekEDftGenerSpec::GetNbBreakouts(int* count) {
  if (!count) return E_INVALIDARG;
  *count = 0;
  VekIGenerSpec_var parameters = Find<Parameters>();
  if (!parameters) return E_FAIL;
  *count = parameters->GetBreakouts().Size();
  return S_OK;
}

HRESULT VekEDftGenerSpec::GetBrokenLines(VekMathVector2D* direction, VekIUnknownListImpl* first,
                                         VekIUnknownListImpl* second, VekRawColldouble& firstValues,
                                         VekRawColldouble& secondValues) {
  Parameters::Features firstCurves, secondCurves;
  // The code is kept and returned last, so the lists are refreshed even after a failure and do not
  // go on showing curves from an earlier call.
  HRESULT rc =
      Ask(&Parameters::GetBreakDefinitions, direction, firstCurves, secondCurves, firstValues, secondValues);
  auto fill = [](VekIUnknownListImpl* list, const Parameters::Features& curves) {
    if (!list) return;
    // Emptied first, so the caller can reuse a list. Null curves are left out, which means that
    // the place of a curve in the list need not be the place of its value in firstValues or
    // secondValues.
    list->RemoveAll();
    for (const VekISpecObject_var& curve : curves)
      if (curve) list->Add(~0u, curve);
  };
  fill(first, firstCurves);
  fill(second, secondCurves);
  return rc;
}
HRESULT VekEDftGenerSpec::GetNbBrokenLines(int* count) {
  if (!count) return E_INVALIDARG;
  *count = 0;
  VekIGenerSpec_var parameters = Find<Parameters>();
  if (!parameters) return E_FAIL;
  // A view without a break view is a normal case: the count stays 0 and the result is S_OK.
  if (VekISpecObject_var breakView = parameters->GetBreakView())
    *count = VekFields(breakView).GetFeatures("BrokenLn").Size();
  return S_OK;
}

HRESULT VekEDftGenerSpec::Set3DClippingObject(VekOmbObjectInContext* object) {
  VekIDftLinkableObject_var link;
  // Null is not refused here as in SetAxisSystem; BuildDftLink gets the object as it is, and its
  // result decides whether the parameters are changed.
  HRESULT rc = VekDfsLinksToolbox::BuildDftLink(object, link.Receive());
  return SUCCEEDED(rc) ? Ask(&Parameters::Set3DClippingElement, link.Get()) : rc;
}
HRESULT VekEDftGenerSpec::Get3DClippingObject(VekOmbObjectInContext** object) {
  VekIDftGen3DClipping_var clipping;
  VekIDftLinkableObject_var link;
  if (!object) return E_INVALIDARG;
  *object = nullptr;
  // Two steps can come up empty: the view may have no clipping, and the clipping may have no
  // object. Both give E_FAIL with *object null.
  if (FAILED(Ask(&Parameters::Get3DClipping, clipping.Receive())) || !clipping) return E_FAIL;
  if (FAILED(clipping->GetClippingObject(link)) || !link) return E_FAIL;
  return GiveInContext(*link, object);
}
