/*
 * Brings sketch curves onto a modeler surface, makes skins of them, lists where a view is broken,
 * clones bodies, warns of unstored representations and fills a bag with debug copies. The profile
 * functions build on each other: GetCurvesFromSketch puts its curves on one surface, and
 * CreateSkinFromPCurves reads that surface back from the first curve. VekCreateHptFromBody fetches
 * the body's representation and leaves the rest to VekCreateHptFromRep, which works on a copy from
 * CopyRep. Failure comes back as null, an empty list or an HRESULT.
 */
#include "preprocessing/topological_services.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "links/data_toolbox.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/operators.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/view_errors.h"

// ---- Profiles ----

std::vector<VekPCurve*> GetCurvesFromSketch(const VekISketch_var& sketch, const VekGeoFactory_var& factory,
                                            VekSurface* surface) {
  std::vector<VekPCurve*> curves;
  if (!sketch || !factory || !surface) return curves;
  VekListValVekI2DWFGeometry_var elements;
  sketch->GetComponents(VekI2DCurve::ClassName(), elements);
  for (const VekI2DWFGeometry_var& element : elements) {
    VekI2DEquivalentGeometry_var equivalent = element;
    VekGeometry_var made;
    int isNew = 0;
    // An element that cannot be converted is skipped without a sign, so positions in the result
    // need not match positions in the sketch.
    if (!equivalent || FAILED(equivalent->Get2DEquivalentGeometry(factory, made.Receive(), &isNew))) continue;
    VekPCurve_var curve = made;
    if (!curve) continue;
    // Must be read before SetSurface, after which the curve would answer with the shared surface.
    // The old one is removed once the curve no longer lies on it, and only if this call made the
    // geometry: otherwise it may serve others.
    const VekGeometry_var own = curve->GetSurface();  // made for it
    curve->SetSurface(surface);
    if (isNew && own) factory->Remove(own);
    curves.push_back(curve);
  }
  return curves;
}

VekPCurve* GetPCurveFrom2DCurve(const VekI2DCurve_var& curve, const VekGeoFactory_var& factory,
                                VekSurface* surface) {
  if (!curve || !factory || !surface) return nullptr;
  double start[2], end[2], middle[2], from = 0, to = 0;
  curve->GetEndPoints(start, end);
  const VekSurParam first(start[0], start[1]), last(end[0], end[1]);
  if (VekI2DLine_var(curve)) return factory->CreatePLine(first, last, surface);
  if (VekI2DCircle_var(curve)) {
    curve->GetParamRange(&from, &to);
    // End points alone do not tell which way round an arc runs, so a third point is taken at half
    // the parameter range: a range from 0 to 3 is evaluated at 1.5.
    curve->EvalPoint((from + to) / 2, middle);
    return factory->CreatePCircle(first, VekSurParam(middle[0], middle[1]), last, surface);
  }
  Trace::GEN_DRW_ERR.TraPutXLN(
      3,
      "GEN_DRW_ERR : VekDrwTopologicalServices::GetPCurveFrom2DCurve -----> Ni une line, ni un cercle, on "
      "sort en erreur");
  return nullptr;
}

VekBody_var CreateSkinFromPCurves(std::vector<VekPCurve*> curves, const VekGeoFactory_var& factory) {
  if (curves.empty() || !factory) return nullptr;
  const VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get());
  // The first curve's surface stands for all of them, so the curves must share it.
  VekSurface* surface = curves.front() ? curves.front()->GetSurface() : nullptr;
  VekOwned<VekPGMSkin> skin(
      VekPGMCreateTopOldSkin(factory, &data, surface, static_cast<int>(curves.size()), curves.data()));
  if (!skin) return nullptr;
  skin->Run();
  // The result exists only after Run. The operator itself is released on return, and so is the
  // configuration that its data was built with.
  return skin->GetResult();
}

BrokenInfo GetBrokenInfo(const BreaksRequest& breaks) {
  constexpr double kAlong = 0.99;
  BrokenInfo info;
  // Normalized, X is the cosine of the angle to U, so 0.99 allows about 8 degrees, in either
  // sense. A direction of (1, 0.1) gives 0.995 and counts as along U; (1, 0.2) gives 0.981 and
  // counts as V.
  info.runsAlongU = std::abs(breaks.direction.Normalized().GetX()) > kAlong;
  // One point of each border line is enough, as only its coordinate along the break direction
  // counts. Bands at 30 to 40 and 10 to 20 end up as 10, 20, 30, 40; after the sort, neighbours
  // pair up to bands as long as the bands do not overlap.
  for (const ViewBreak& band : breaks.breaks)
    for (const VekMathPoint2D& point : {band.first[0], band.second[0]})
      info.positions.push_back(info.runsAlongU ? point.GetX() : point.GetY());
  std::sort(info.positions.begin(), info.positions.end());
  return info;
}

// ---- Bodies ----

VekBody_var CloneBody(VekBody* body) {
  VekGeoFactory* factory = body ? body->GetContainer() : nullptr;
  if (!factory) return nullptr;
  // A default configuration, not the running update's, so a clone does not depend on whether an
  // update is under way.
  const VekOwned<VekSoftwareConfiguration> configuration(new VekSoftwareConfiguration);
  VekCloneManager copier(factory, 1, configuration.get());
  copier.Add(body);
  copier.Run();
  // The copy is looked up by its original, which works only once Run has made it.
  return copier.ReadImage(body);
}

VekHandle<VekDrwViewError> VekCreateDrwViewErrorVolatileSNS(const VekIPLMNavRepOccurrence_var& representation,
                                                            const VekIView_var& view) {
  constexpr int kIsChanged = 1, kIsStored = 2;
  VekIPsiRepresentationReference_var reference;
  VekBaseUnknown_var data;
  // Each step needs the one before it, and a failure anywhere means no warning, not an error: the
  // caller cannot tell "unchanged" from "could not find out".
  if (!representation ||
      FAILED(representation->GetRepReference(VekIPsiRepresentationReference::ClassId(),
                                             reference.ReceiveAny())) ||
      !reference || !reference->IsVolatile() ||
      FAILED(VekDftRepManagementToolbox::GetRepresentationReferenceData2(representation, data.Receive())))
    return nullptr;
  VekIContainerOfDocument_var document = data;
  const VekIContainer_var container = document ? document->GetResultContainer() : VekIContainer_var();
  VekOsmContainerMask changes;
  // Both bits count: changed and already stored gives no warning, changed and not stored does.
  if (!container || FAILED(VekOsmContainerServices::GetCurrentModificationType(container, changes)) ||
      !changes.BitValuated(kIsChanged) || changes.BitValuated(kIsStored))
    return nullptr;
  VekHandle<VekDrwViewError> error = new VekDrwViewError(VekBaseUnknown_var(view), "VolatileNoShow");
  error->SetInformationOnErrorType(VekErrorWarning);
  return error;
}

// ---- To look at ----

Vek3DRep* CopyRep(Vek3DRep& rep) {
  constexpr int kSetting = 38;
  char* buffer = nullptr;
  int length = 0;
  if (FAILED(VekWriteSceneGraph(&rep, kSetting, buffer, length))) return nullptr;
  // The buffer is released with free, not delete, and must live until the read below is done.
  const std::unique_ptr<char, decltype(&std::free)> owned(buffer, &std::free);
  return VekSysDynamicCast<Vek3DRep>(VekReadSceneGraph(buffer, length));
}

static void GiveLook(Vek3DBagRep& bag, const VekVisPropertiesValues& look) {
  unsigned red = 150, green = 150, blue = 255, opacity = 80, value = 0;
  // Opacity is applied only together with a colour. A look without a colour leaves the bag's own
  // colour and opacity alone, while line type and width are still taken one by one.
  look.GetOpacity(opacity);
  if (SUCCEEDED(look.GetColor(red, green, blue))) bag.SetColorRGBA(red, green, blue, opacity);
  if (SUCCEEDED(look.GetLineType(value))) bag.SetLineType(static_cast<int>(value));
  if (SUCCEEDED(look.GetWidth(value))) bag.SetThickness(static_cast<int>(value));
  bag.SetInheritanceMode(VekInheritColor | VekInheritOpacity | VekInheritThickness);
  bag.SetTransparentMode(1);
}

static Vek3DBagRep* Write(const VekUnicodeString& text, const VekMathPointf& place,
                          const VekVisPropertiesValues* look) {
  constexpr int kCentered = 4;
  const float position[] = {place.x, place.y, place.z};
  Vek3DCustomRep* leaf = Vek3DCustomRep::CreateRep();
  leaf->AddGP(new Vek3DAnnotationTextGP(position, text, kCentered), VekGraphicAttributeSet());
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  unsigned red = 0, green = 0, blue = 0;
  if (look && SUCCEEDED(look->GetColor(red, green, blue)) && red && green && blue) {
    bag->SetColorRGBA(red, green, blue, 255);
    bag->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  }
  bag->AddChild(*leaf);
  return bag;
}

HRESULT VekCreateHptFromRep(Vek3DRep* rep, Vek3DBagRep& bag, const DebugLook& look) {
  constexpr float kLineHeight = 10;
  constexpr int kForDebugging = 3;
  if (!Switch::DRW_GEN_VISUAL_DEBUG) return E_NOTIMPL;
  Vek3DRep* copy = rep ? CopyRep(*rep) : nullptr;
  // Also catches a null rep, before it is used below. Nothing has been added to the bag up to
  // here, so a failure leaves it as it was.
  if (!copy) return E_FAIL;
  Vek4x4Matrix matrix;
  if (look.placement) VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(look.placement, matrix);
  // Measured on the rep before placement. Texts and copy then get the same matrix, so they stay
  // together wherever the placement puts them. With the center at height 0, the texts stand at
  // -10, -20 and so on.
  const VekMathPointf center = rep->GetBoundingElement().GetCenter();
  float below = 0;
  for (const VekUnicodeString& text : look.texts) {
    below += kLineHeight;
    Vek3DBagRep* written = Write(text, {center.x, center.y, center.z - below}, look.properties);
    written->SetMatrix(matrix);
    bag.AddChild(*written);
  }
  Vek3DBagRep* placed = Vek3DBagRep::CreateRep();
  placed->AddChild(*copy);
  placed->SetMatrix(matrix);
  if (look.properties) GiveLook(*placed, *look.properties);
  bag.AddChild(*placed);
  bag.SetViewMode(kForDebugging);
  return S_OK;
}

HRESULT VekCreateHptFromBody(VekBody* body, Vek3DBagRep& bag, const DebugLook& look) {
  if (!Switch::DRW_GEN_VISUAL_DEBUG) return E_NOTIMPL;
  if (!body) return E_INVALIDARG;
  VekI3DGeoVisu_var visualisation = body;
  // A body without a 3D representation is passed on as null, which ends in E_FAIL there.
  return VekCreateHptFromRep(visualisation ? VekSysDynamicCast<Vek3DRep>(visualisation->GetRep()) : nullptr,
                             bag, look);
}
