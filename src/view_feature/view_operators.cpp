// The operators of a view: features of their own that change what it generates.
#include "view_feature/view_operators.h"

#include "interfaces/generated_view.h"
#include "interfaces/view_operators.h"
#include "interfaces/view_request.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/products/structure.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/events.h"
#include "startup/drafting_settings.h"
#include "startup/traces.h"
#include "view_feature/gener_spec.h"

static constexpr char kOperators[] = "Operator";

// The container of the view's feature makes the operators. The handle is null if the container is
// no such factory, which the Create methods assert before they use it.
static VekIDrwFactory_var FactoryOf(const VekISpecObject_var& view) {
  return view->GetFeatContainer();
}

// ---- New operators ----

// Only newer views wait for an operator that changed.
static void MarkForUpdate(const VekISpecObject_var& viewOperator, int version) {
  // The attribute is added without a value being set here. A view of version 6209000 gets none,
  // one of 6210000 does.
  constexpr int kWaitsForOperators = 6210000;
  if (version >= kWaitsForOperators) viewOperator->AddAttribute("UpdateNeeded", VekIntegerAttribute);
}

static void Announce(const VekISpecObject_var& view, const VekISpecObject_var& viewOperator) {
  VekIModelEvents_var events = view;
  if (!events) return;
  // The view is connected to the operator before the event goes out, so that the connection exists
  // when listeners hear of the new child.
  events->ConnectTo(viewOperator);
  VekDbiModifyAddChild notification(view, viewOperator);
  events->Dispatch(notification);
}

// Makes an operator known that is in the view's list already: it is marked, connected to what it
// depends on, announced to the view's listeners and, if asked for, handed to its owner. Register
// does the same for operators made here.
void AnnounceOperator(const VekISpecObject_var& view, const VekISpecObject_var& viewOperator,
                      bool isAggregated) {
  MarkForUpdate(viewOperator, ReadGenerationVersion(view));
  if (VekIDrwSubscriber_var subscriber = viewOperator) subscriber->DoConnection();
  Announce(view, viewOperator);
  // An operator that is not to be aggregated becomes a null handle, which skips the step. One that
  // does not support aggregation is skipped in the same way.
  if (VekIDftAggregatedObject_var aggregated = isAggregated ? viewOperator : VekISpecObject_var())
    aggregated->AddToOwner(view);
}

// Makes the operator that carries the breaks, still without any break lines. The factory is used
// unchecked, so the caller makes sure of it first, as CreateBreak does. No event is sent here;
// CreateBreak notifies once the lines are in.
VekIDrwBreakView_var CreateBreakView(const VekISpecObject_var& view, const VekISpecObject_var& sketch,
                                     const VekMathVector2D& direction) {
  VekIDrwBreakView_var broken;
  FactoryOf(view)->CreateBreakView(sketch, VekIDrwBreakView::ClassId(), broken.ReceiveAny());
  if (!broken) return nullptr;
  VekFields(view).AddFeature(kOperators, broken);
  broken->SetDirection(direction.GetX(), direction.GetY());
  if (VekIDrwSubscriber_var subscriber = broken) subscriber->DoConnection();
  return broken;
}

// The extent the view would have without its breaks. The corners of the shown box are mapped back
// one by one; if nothing is drawn yet, the 3D extent is projected on the view's plane instead. The
// result is a default box when neither is known.
VekMathBox2D GetUnbrokenBox(const VekIView_var& view) {
  const VekIHlrView_var feature = FindViewFeature(view);
  // GetBox2D and GetBox3D answer new boxes, which the unique_ptr frees.
  const std::unique_ptr<VekDraftingBox2D> shown(feature ? feature->GetBox2D() : nullptr);
  VekMathBox2D box;
  if (!shown || shown->IsEmpty()) {
    const std::unique_ptr<VekDraftingBox3D> model(feature ? feature->GetBox3D() : nullptr);
    return model ? model->VekMathBox::ProjectOnPlane(VekIGenerSpec_var(view)->GetProjectionPlane()) : box;
  }
  for (const VekMathPoint2D& corner : {shown->GetLow(), shown->GetHigh()}) {
    VekMathPoint2D unbroken;
    GetPointInUnbreakView(view, corner, unbroken);
    box.AddPoint(unbroken);
  }
  return box;
}

HRESULT VekGenerSpec::Register(const VekISpecObject_var& viewOperator, bool isAggregated) {
  if (!VekAssert(viewOperator)) return E_UNEXPECTED;
  // The Create methods that set up an operator before registering it have put it in the list
  // themselves. The test for a father keeps it from being added a second time; a clipping arrives
  // without that step.
  if (!viewOperator->GetFather()) OfView().AddFeature(kOperators, viewOperator);
  AnnounceOperator(View(), viewOperator, isAggregated);
  return S_OK;
}

HRESULT VekGenerSpec::CreateSection(const VekISketch_var& profile, int unfold, int type,
                                    const VekMathVector& sightDirection, const VekIView_var& parent,
                                    int sectionMode, VekBaseUnknown* profile3D, VekBaseUnknown* product) {
  VekIDrwFactory_var factory = FactoryOf(View());
  VekISection_var section;
  // The order within the condition matters: the factory is tested before it is called, and the
  // section after that.
  if (!VekAssert(profile && factory) ||
      FAILED(factory->CreateSection(parent, VekISection::ClassId(), section.ReceiveAny())) ||
      !VekAssert(section))
    return E_UNEXPECTED;
  // The section joins the view before it is initialized and linked, so the calls below work on a
  // feature that has its place in the drawing.
  OfView().AddFeature(kOperators, section);
  section->SetCurrentVersion();
  section->Initialize(profile, &unfold, &type, sightDirection);
  // A 3D profile comes in one of two forms: a link, which is passed on as it is, or a feature,
  // which needs the product it lies in to be found again. Without a 3D profile the section depends
  // on the sketch alone.
  if (VekIDftLinkableObject_var link = profile3D)
    section->SetLinkTo3DSketch(link);
  else if (profile3D)
    section->SetLinkTo3DSketch(VekISpecObject_var(profile3D), VekIProduct_var(product));
  VekISpecObject_var feature = section;
  VekISpecAttribute_var mode = feature->AddAttribute("SectionMode", VekIntegerAttribute);
  // The attribute is there in any case, but a value is written just for a mode in use: 2, as
  // CreateSectionFromBody passes it, is stored, while 0 and 4 leave it without one.
  if (mode && sectionMode != 0 && sectionMode < 4) mode->SetInteger(sectionMode);
  return Register(feature, false);
}

HRESULT VekGenerSpec::CreateProjection(const VekISketch_var& profile, const VekMathVector& sightDirection,
                                       const VekIView_var& parent) {
  VekIDrwFactory_var factory = FactoryOf(View());
  VekIProjection_var projection;
  if (!VekAssert(profile && factory) ||
      FAILED(factory->CreateProjection(parent, VekIProjection::ClassId(), projection.ReceiveAny())) ||
      !VekAssert(projection))
    return E_UNEXPECTED;
  OfView().AddFeature(kOperators, projection);
  projection->Initialize(profile, sightDirection);
  return Register(projection, false);
}

HRESULT VekGenerSpec::CreateClipping(const VekISketch_var& profile, const VekIView_var& motherView,
                                     int quick) {
  if (motherView && motherView->IsEqual(GetImpl(0)))
    VekSysLogAbend("Invalid Clipping creation: mother view is the current view!");
  VekIDrwFactory_var factory = FactoryOf(View());
  // A view of this type may have a detail without an outline; for others the profile is required.
  const bool isProfile = OfView().GetInteger("ViewType") == VekDrwProfileSketch;
  if (!VekAssert(factory && (profile || isProfile))) return E_UNEXPECTED;
  VekISpecObject_var detail;
  // The caller can ask for the quick kind, and a view in approximate mode gets it whatever the
  // caller says.
  if (quick || GetGenerativeParametersMode() == VekDrwApproximateMode)
    factory->CreateQuickClipping(profile, motherView, VekISpecObject::ClassId(), detail.ReceiveAny());
  else
    factory->CreateClipping(profile, motherView, VekISpecObject::ClassId(), detail.ReceiveAny());
  // One without outline clips nothing: it stands for the box of a detail that the profile was drawn in.
  return profile ? Register(detail, true) : OfView().AddFeature(kOperators, detail);
}

HRESULT VekGenerSpec::CreateBreakout(const VekISketch_var& profile, const VekMathPoint& depth,
                                     const VekMathPlane& plane1, const VekMathPlane& plane2) {
  VekIDrwFactory_var factory = FactoryOf(View());
  VekIDftGenBreakOut_var breakout;
  if (!VekAssert(profile && factory) ||
      FAILED(factory->CreateBreakout(profile, VekIDftGenBreakOut::ClassId(), breakout.ReceiveAny())) ||
      !VekAssert(breakout))
    return E_UNEXPECTED;
  OfView().AddFeature(kOperators, breakout);
  // Subtracting a default point turns the depth from a point into a vector, which is what
  // SetDirection takes.
  breakout->SetDirection(depth - VekMathPoint());
  breakout->SetPlanes(plane1, plane2);
  return Register(breakout, true);
}

// A broken view takes any number of breaks.
HRESULT VekGenerSpec::CreateBreak(const VekISpecObject_var& sketchSupport, const double direction[2],
                                  const Features& first, const Features& second) {
  VekIDrwFactory_var factory = FactoryOf(View());
  if (!VekAssert(sketchSupport && factory)) return E_UNEXPECTED;
  // The first break makes the operator and fixes its direction. Later ones add their lines to the
  // same operator, and the direction passed with them is not used.
  VekIDrwBreakView_var broken = GetBreakView();
  if (!broken) broken = CreateBreakView(View(), sketchSupport, {direction[0], direction[1]});
  if (!VekAssert(broken)) return E_UNEXPECTED;
  VekIDrwBrokenLines_var lines;
  factory->CreateBrokenLines(first, second, VekIDrwBrokenLines::ClassId(), lines.ReceiveAny());
  if (!VekAssert(lines)) return E_UNEXPECTED;
  // The gap comes from the drafting settings, with 5.0 as the value when the setting is absent.
  lines->SetGapSize(ReadDraftingSetting("VekDrwBreakLinesGap", 5.0));
  broken->AddBreakLines(lines);
  // Neither Register nor AddOperator runs for break lines, so the change is notified here, after
  // the lines are in place.
  if (VekIDftGenViewOperatorsEvents_var events = GetImpl(0)) events->NotifyOperatorsChanged();
  return S_OK;
}

// A second way in beside Register, used by Define3DClipping. It adds the operator to the list
// without looking for a father, also enters it as input of the generation feature, and hands it to
// its owner whenever it supports aggregation.
HRESULT VekGenerSpec::AddOperator(const VekISpecObject_var& viewOperator) {
  if (!VekAssert(viewOperator)) return E_UNEXPECTED;
  OfView().AddFeature(kOperators, viewOperator);
  if (VekISpecAttribute_var inputs =
          GenerationFeature() ? GenerationFeature()->GetAttribute("In_Objects") : nullptr)
    inputs->SetSpecObject(viewOperator);
  MarkForUpdate(viewOperator, GenVersion());
  Announce(View(), viewOperator);
  if (VekIDftAggregatedObject_var aggregated = viewOperator) aggregated->AddToOwner(View());
  return S_OK;
}

// ---- Finding them ----

template <class Interface>
VekISpecObject_var VekGenerSpec::FindOperator() {
  // The list holds operators of all kinds in one attribute, and the interface tells them apart.
  // The first match in list order wins; a view with several breakouts needs GetBreakouts instead.
  for (const VekISpecObject_var& viewOperator : OfView().GetFeatures(kOperators))
    if (VekHandle<Interface>(viewOperator)) return viewOperator;
  return nullptr;
}
VekISpecObject_var VekGenerSpec::GetSection() {
  return FindOperator<VekISection>();
}
VekISpecObject_var VekGenerSpec::GetDetail() {
  return FindOperator<VekIDetail>();
}
VekISpecObject_var VekGenerSpec::GetProjection() {
  return FindOperator<VekIProjection>();
}
VekISpecObject_var VekGenerSpec::GetBreakView() {
  return FindOperator<VekIDrwBreakView>();
}
VekISpecObject_var VekGenerSpec::GetBreakout() {
  return FindOperator<VekIDftGenBreakOut>();
}

VekIGenerSpec::Features VekGenerSpec::GetBreakouts() {
  Features breakouts;
  for (const VekISpecObject_var& viewOperator : OfView().GetFeatures(kOperators))
    if (VekIDftGenBreakOut_var(viewOperator)) breakouts.Append(viewOperator);
  return breakouts;
}
VekIGenerSpec::Features VekGenerSpec::Get3DOperators() {
  Features operators;
  // An operator counts if it is a 3D box or a 3D clipping, and one that is both is still listed
  // once.
  for (const VekISpecObject_var& viewOperator : OfView().GetFeatures(kOperators))
    if (VekIDftGenBox3D_var(viewOperator) || VekIDftGen3DClipping_var(viewOperator))
      operators.Append(viewOperator);
  return operators;
}
int VekGenerSpec::CountClippings() {
  int count = 0;
  // A detail may or may not be a clipping, and just S_OK says that it is. S_FALSE is a success
  // code too, so SUCCEEDED would count the other details.
  for (const VekISpecObject_var& viewOperator : OfView().GetFeatures(kOperators))
    if (VekIDetail_var detail = viewOperator; detail && detail->IsClipping() == S_OK) ++count;
  return count;
}

// ---- Sections ----

static VekISection_var SectionOrTrace(const VekISpecObject_var& section) {
  // A missing section is traced and then passed on as null; it does not stop the caller. Each
  // getter for sections has to handle the null itself.
  if (!section)
    Trace::DRWERROR.TraPutLN(
        "DRWERROR : VekGenerSpec::GetSection -----> Erreur recuperation operateur section");
  return section;
}
int VekGenerSpec::IsSectionView() {
  return SectionOrTrace(GetSection()) ? 1 : 0;
}
int VekGenerSpec::GetSectionType() {
  VekISection_var section = SectionOrTrace(GetSection());
  // The 0 for a view without section cannot be told from a section of type 0, so IsSectionView has
  // to be asked where that matters.
  return section ? section->GetType() : 0;
}
void VekGenerSpec::GetSectionProfile(int& count, VekMathPoint*& points, int* unfoldMode, int* flag) {
  // Both outputs are set first, so that a view without section gives an empty profile and no stray
  // pointer.
  count = 0;
  points = nullptr;
  // GetProfile3D wants a direction as well. It is not passed on to the caller, who gets the points
  // and the mode.
  VekMathVector sight(1, 0, 0);
  if (VekISection_var section = SectionOrTrace(GetSection()))
    section->GetProfile3D(count, points, unfoldMode, &sight, flag ? *flag : 1);
}

static VekMathPlane PlaneOf(const VekIView_var& view) {
  VekIGenerSpec_var spec = view;
  return spec ? spec->GetProjectionPlane() : VekMathPlane();
}

// The section lies in space, but its profile is wanted in the view that carries the callout. Each
// corner is projected on that view's plane and then converted to its coordinates.
HRESULT VekGenerSpec::GetSectionProfile2D(Points2D& points, int* unfoldMode, int*) {
  const SectionProfile profile = ReadSectionProfile(SectionOrTrace(GetSection()));
  if (profile.segments.empty()) return E_FAIL;
  // Written before the callout view is looked for, so the mode may be set although the call fails.
  if (unfoldMode) *unfoldMode = profile.unfolding;
  VekIView_var parent = profile.section->GetCalloutView();
  if (!parent) return E_FAIL;
  VekDftGenCoordConvertor convertor(parent);
  VekMathPlane plane = PlaneOf(parent);
  HRESULT rc = E_FAIL;
  for (const VekMathPoint& corner : profile.GetPoints()) {
    VekMathPoint2D point;
    // A corner that cannot be converted is left out. One that succeeds is enough for S_OK, so the
    // number of points may be smaller than that of the corners.
    if (FAILED(convertor.SpaceToView(plane.Project(corner), point))) continue;
    points.Append(new VekMathPoint2D(point));
    rc = S_OK;
  }
  return rc;
}

// The wire as it is seen along the second direction of the view: null when nothing of it is straight.
static VekISketch_var DrawWire(VekIDftLinkableObject& link, const VekIView_var& view,
                               const VekMathPlane& ofView) {
  // First direction and reversed normal span the sketch plane, which makes the view's second
  // direction its normal. With axes (1, 0, 0), (0, 1, 0) and normal (0, 0, 1) the plane is spanned
  // by (1, 0, 0) and (0, 0, -1), and their cross product is (0, 1, 0).
  const VekMathPlane plane(ofView.GetOrigin(), ofView.GetFirstDirection(), ofView.GetNormal() * -1);
  VekISketchFactory_var sketches = view->GetSheet();
  VekBody_var wire = GetLinkedBody(link);
  // The analysed curves are made with this factory, so it has to live until they are copied into
  // the sketch.
  const VekGeoFactory_var scratch = VekCreateGeoFactory();
  VekListPtrVekCurve curves;
  if (!sketches || !wire ||
      FAILED(
          VekDftGenModelToolbox::AnalyseBody(wire, view, VekOffsetSectionProfile, &plane, *scratch, curves)))
    return nullptr;
  VekISketch_var sketch = VekCreateSketch(sketches, plane);
  if (!sketch) return nullptr;
  VekMathTransformation placement;
  // The link's own transformation goes into the copy, so that the profile is drawn where the
  // linked object is placed.
  link.GetTransformation(placement);
  VekDftGenModelToolbox::CopyMultiCurveProfileInSketch(curves, view, placement, sketch);
  VekListValVekI2DWFGeometry_var lines;
  sketch->GetComponents("VekI2DLine", lines);
  if (lines.Size()) return sketch;
  // The sketch already exists in the sheet at this point. Without the deletion a wire of curves
  // alone would leave a useless sketch in the drawing.
  VekDibProtectedServices::DeleteSpecAndConnection(sketch);
  return nullptr;
}

HRESULT VekGenerSpec::CreateSectionFromBody(VekBaseUnknown* element) {
  constexpr int kSectionOfBody = 2;
  // A view takes one section this way; an existing one is not replaced.
  if (GetSection()) return E_UNEXPECTED;
  VekIDftLinkableObject_var link;
  if (HRESULT rc = VekDfsLinksToolbox::BuildDftLink(element, link.Receive()); FAILED(rc)) return rc;
  VekIHlrView_var feature = GenerationFeature();
  VekIDftGenViewLinks_var links;
  VekIPrdObject_var root;
  if (!feature || FAILED(feature->GetViewLinks(links.Receive()))) return E_FAIL;
  links->GetRootContext(root.Receive());
  // The body has to come from the product tree that the view shows. A section through a body of
  // another root is refused before anything is drawn.
  if (!root || !root->IsEqual(link->GetRootProduct())) return E_INVALIDARG;

  VekIView_var view = GetImpl(0);
  const VekMathPlane plane = GetProjectionPlane();
  VekISketch_var profile = DrawWire(*link, view, plane);
  if (!profile) return E_FAIL;
  // The view is passed as its own parent, its normal is the direction of sight, and the section
  // mode is 2.
  HRESULT rc = CreateSection(profile, 0, 0, plane.GetNormal(), view, kSectionOfBody, nullptr, nullptr);
  if (FAILED(rc)) return rc;
  VekFields section(GetSection());
  // Values are filled in just where the new section has none, so that what its creation set is
  // kept.
  if (!section.Has("SectionDepth")) section.SetDouble("SectionDepth", 1);
  if (!section.Has("MaxSectionDepth")) section.SetDouble("MaxSectionDepth", 0);
  if (!section.Has("BridgeView")) section.SetInteger("BridgeView", 1);
  // Comes last, when the section has all its values, so that the next update generates the view
  // with it.
  MarkOutOfDate(feature);
  return S_OK;
}

// ---- Details ----

static void TellNormal(const VekIDetail_var& detail, double* x, double* y, double* z) {
  VekMathDirection normal = detail->GetNormal();
  // Each component is optional: a caller who passes null for one does not get it.
  if (x) *x = normal.GetX();
  if (y) *y = normal.GetY();
  if (z) *z = normal.GetZ();
}

HRESULT VekGenerSpec::GetDetailDefinition(int, VekISketch** profile, double* x, double* y, double* z) {
  VekIDetail_var detail = GetDetail();
  if (!detail) return E_FAIL;
  TellNormal(detail, x, y, z);
  return detail->GetSketch().GiveTo(profile);
}

static VekListValVekI2DWFGeometry_var ProfileElements(const VekIDetail_var& detail, const char* className) {
  VekListValVekI2DWFGeometry_var elements;
  // A null detail and a detail without sketch both give an empty list, so callers may ask before
  // they test the detail.
  if (VekISketch_var profile = detail ? detail->GetSketch() : VekISketch_var())
    profile->GetComponents(className, elements);
  return elements;
}

HRESULT VekGenerSpec::GetDetailCircle(int, VekMathPoint* center, double* radius, double* x, double* y,
                                      double* z) {
  if (!center || !radius) return E_INVALIDARG;
  *radius = 0;
  VekIDetail_var detail = GetDetail();
  VekListValVekI2DWFGeometry_var circles = ProfileElements(detail, "VekI2DCircle");
  if (!detail) return E_FAIL;
  // The normal is told before the circle is looked for, so it is set even when the outline is no
  // circle and the call fails.
  TellNormal(detail, x, y, z);
  if (!circles.Size()) return E_FAIL;
  // Lists count from 1, so the size is the index of the last circle: with two circles the second
  // is taken.
  VekI2DCircle_var circle = circles[circles.Size()];
  double middle[2] = {};
  circle->GetCenterAndRadius(middle, radius);
  // The centre is in the coordinates of the view where the outline was drawn, and has to be
  // converted to space through that same view.
  VekIView_var drawnIn = detail->GetCalloutView();
  if (!drawnIn) drawnIn = GetImpl(0);  // it clips the view itself
  return VekDftGenCoordConvertor(drawnIn).ViewToSpace(VekMathPoint2D(middle[0], middle[1]), *center);
}

HRESULT VekGenerSpec::GetDetailProfile2D(int* isCircle, Points2D& points, double* radius) {
  if (!isCircle || !radius) return E_INVALIDARG;
  *isCircle = 0;
  VekIDetail_var detail = GetDetail();
  double point[2] = {};
  // Exactly one circle makes the outline a circle, told by its centre and radius. With none or two
  // the lines are read instead, and the radius is not written.
  if (VekListValVekI2DWFGeometry_var circles = ProfileElements(detail, "VekI2DCircle"); circles.Size() == 1) {
    VekI2DCircle_var circle = circles[1];
    circle->GetCenterAndRadius(point, radius);
    points.Append(new VekMathPoint2D(point[0], point[1]));
    *isCircle = 1;
    return S_OK;
  }
  HRESULT rc = E_FAIL;
  for (const VekI2DWFGeometry_var& element : ProfileElements(detail, "VekI2DLine")) {
    // Elements with this interface are skipped, as they are not taken for part of the outline.
    if (VekI2DOutParameters_var(element)) continue;
    double end[2] = {};
    VekI2DCurve_var(element)->GetEndPoints(point, end);
    // Just the start of each line is kept, since its end is the start of the next. A closed
    // outline of four lines gives four points, and the first is not repeated at the end.
    points.Append(new VekMathPoint2D(point[0], point[1]));
    rc = S_OK;
  }
  return rc;
}

// ---- Projections and breaks ----

HRESULT VekGenerSpec::GetProjectionRotation(VekMathPoint points[2], VekMathVector* direction) {
  VekIProjection_var projection = GetProjection();
  if (!projection || !direction) return E_FAIL;
  projection->GetProfile(points, *direction);
  return S_OK;
}

HRESULT VekGenerSpec::GetBreakVector(VekMathVector2D* direction) {
  if (!direction) return E_INVALIDARG;
  *direction = VekIDrwBreakView_var(GetBreakView())->GetDirection();
  return S_OK;
}

HRESULT VekGenerSpec::GetBreakDefinitions(VekMathVector2D* direction, Features& first, Features& second,
                                          VekRawColldouble& firstPositions,
                                          VekRawColldouble& secondPositions) {
  VekIDrwBreakView_var broken = GetBreakView();
  VekIUnknownList_var breaks;
  unsigned count = 0;
  if (!broken || FAILED(broken->GetBreakLines(0, breaks.Receive())) || !breaks) return E_FAIL;
  // The direction is told at unit length, however long the stored one is.
  if (direction) *direction = broken->GetDirection().Normalized();
  breaks->Count(&count);
  HRESULT rc = E_FAIL;
  // This list counts from 0, unlike those indexed from 1 elsewhere. A break whose lines cannot be
  // read is passed over, and the others still count.
  for (unsigned i = 0; i < count; ++i) {
    VekIDrwBrokenLines_var lines;
    double x = 0, y = 0;
    VekListValVekISpecObject_var *ownFirst = nullptr, *ownSecond = nullptr;
    if (FAILED(breaks->Item(i, VekIDrwBrokenLines::ClassId(), lines.ReceiveAny())) ||
        FAILED(lines->GetSketchElements(&ownFirst, &ownSecond)))
      continue;
    // GetSketchElements hands over two new lists. They are owned from here on, so that each way
    // out of the loop frees them.
    std::unique_ptr<VekListValVekISpecObject_var> a(ownFirst), b(ownSecond);
    first.Append(*a);
    second.Append(*b);
    if (FAILED(lines->GetTranslation(&x, &y))) continue;
    firstPositions.Append(x);
    secondPositions.Append(y);
    rc = S_OK;
  }
  return rc;
}

// ---- Callout: in the view that the operator was taken from ----

template <class Interface>
static VekIView_var CalloutViewOf(const VekISpecObject_var& viewOperator) {
  VekHandle<Interface> known = viewOperator;
  return known ? known->GetCalloutView() : VekIView_var();
}

HRESULT VekGenerSpec::GetCallout(VekIDrwCalloutAccess** callout) {
  VekISpecObject_var own[] = {GetProjection(), GetSection(), GetDetail()};
  VekIView_var parent;
  // The order decides when a view has several operators: projection first, then section, then
  // detail. A view with a section and a detail is searched for in the section's callout view.
  if (own[0])
    parent = CalloutViewOf<VekIProjection>(own[0]);
  else if (own[1])
    parent = CalloutViewOf<VekISection>(own[1]);
  else
    parent = CalloutViewOf<VekIDetail>(own[2]);
  if (!parent) return E_FAIL;
  VekIDrwCallout_var found;
  for (const VekISpecObject_var& object : parent->GetCallouts()) {
    VekIDrwCallout_var candidate = object;
    VekISpecObject_var marked = candidate ? candidate->GetFeature() : VekISpecObject_var();
    // A callout fits if it marks one of the three operators, whichever of them gave the parent.
    // The loop does not stop at a match, so the last fitting callout is returned.
    for (const VekISpecObject_var& viewOperator : own)
      if (marked && viewOperator && marked->IsEqual(viewOperator)) found = candidate;
  }
  return found ? VekIDrwCalloutAccess_var(found).GiveTo(callout) : E_FAIL;
}

// ---- 3D clipping: a view has one, or a 3D box, not both ----

HRESULT VekGenerSpec::Get3DClipping(VekIDftGen3DClipping** clipping) {
  VekIDftGen3DClipping_var found = FindOperator<VekIDftGen3DClipping>();
  return found ? found.GiveTo(clipping) : E_FAIL;
}
// Lets the caller's function set the clipping, making one if the view has none. The setters for
// element and type both go through here, so either may come first and the second finds what the
// first made.
HRESULT VekGenerSpec::Define3DClipping(const std::function<HRESULT(VekIDftGen3DClipping&)>& define) {
  VekIDftGen3DClipping_var clipping;
  if (SUCCEEDED(Get3DClipping(clipping.Receive()))) return define(*clipping);
  VekIDrwFactory_var factory = FactoryOf(View());
  if (!VekAssert(factory) ||
      FAILED(factory->Create3DClipping(VekIDftGen3DClipping::ClassId(), clipping.ReceiveAny())) ||
      !VekAssert(clipping))
    return E_UNEXPECTED;
  // The new clipping is defined before it is added to the view. If that fails it can be deleted
  // without the view or its listeners having heard of it.
  if (const HRESULT rc = define(*clipping); FAILED(rc)) {
    VekDibProtectedServices::DeleteSpecAndConnection(clipping);
    return rc;
  }
  const HRESULT rc = AddOperator(clipping);
  // The 3D box goes after the clipping has been added, which keeps the rule of one or the other.
  // The result returned is that of the adding, not of the deletion.
  VekISpecObject_var box = FindOperator<VekIDftGenBox3D>();
  if (box) VekDibProtectedServices::DeleteSpecAndConnection(box);
  return rc;
}
HRESULT VekGenerSpec::Get3DClippingType(int* type) {
  VekIDftGen3DClipping_var clipping;
  if (!type) return E_INVALIDARG;
  return SUCCEEDED(Get3DClipping(clipping.Receive())) ? clipping->GetClippingType(*type) : E_FAIL;
}
HRESULT VekGenerSpec::Set3DClippingElement(VekBaseUnknown* element) {
  if (!element) return E_FAIL;
  return Define3DClipping(
      [&](VekIDftGen3DClipping& clipping) { return clipping.SetClippingObject(element); });
}
HRESULT VekGenerSpec::Set3DClippingType(int type) {
  return Define3DClipping([&](VekIDftGen3DClipping& clipping) { return clipping.SetClippingType(type); });
}
HRESULT VekGenerSpec::Remove3DClipping() {
  VekISpecObject_var clipping = FindOperator<VekIDftGen3DClipping>();
  // Removing from a view without clipping is reported as E_FAIL, so a caller who just wants it
  // gone can ignore that code.
  return clipping ? VekDibProtectedServices::DeleteSpecAndConnection(clipping) : E_FAIL;
}
