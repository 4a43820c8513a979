#include "platform/annotation/annotation_views.h"

#include <algorithm>
#include <memory>

#include "platform/annotation/texts.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/part/features.h"
#include "platform/sketch/planes.h"

namespace {
constexpr char kAnnotationView[] = "AnnotationView";
constexpr char kViews[] = "AnnotationViews";
constexpr char kKind[] = "AnnotationKind";
constexpr char kScale[] = "AnnotationScale";
constexpr char kProfile[] = "SectionProfile";
constexpr char kAligned[] = "SectionAligned";
constexpr char kStandard[] = "Standard";
}  // namespace

VEK_FEATURE_TYPES(annotation_views,
                  {.name = kAnnotationView,
                   .base = "View",
                   .attributes = {{.name = kKind, .kind = VekIntegerAttribute, .value = 1},
                                  {.name = kScale, .kind = VekRealAttribute},
                                  {.name = kProfile, .kind = VekRealAttribute, .list = true},
                                  {.name = kAligned, .kind = VekBooleanAttribute},
                                  {.name = kStandard, .kind = VekStringAttribute}},
                   .label = "Annotation View"})

static VekISpecObject_var PartOf(VekDocument* document) {
  VekIPrtContainer_var container = document ? document->GetSpecContainer() : VekIContainer_var();
  return container ? container->GetPart() : VekISpecObject_var();
}

// ---- What a drawing view is made from ----

class VekEAnnotationView : public VekIDftGenSelectTPSView,
                           public VekIDftExtractable3DView,
                           public VekIDft3DViewContext {
  VEK_COMPONENT(VekEAnnotationView)
 public:
  HRESULT IsSection(unsigned char& section) override {
    section = Fields().IsSet(kProfile);
    return S_OK;
  }
  HRESULT GetSelectedView(VekIView** view, int* viewKind) override {
    if (!view || !viewKind) return E_INVALIDARG;
    *viewKind = Fields().GetInteger(kKind);
    return VekIView_var(GetImpl()).GiveTo(view);
  }
  HRESULT GetSectionDefinition(VekUnicodeString* name, VekIView** parentView,
                               VekListPtr<VekMathPoint>& points, int* viewKind,
                               unsigned char& aligned) override {
    if (name) *name = VekISpecObject_var(GetImpl())->GetDisplayName();
    const VekRawColldouble numbers = Fields().GetDoubles(kProfile);
    for (int i = 1; i + 2 <= numbers.Size(); i += 3)
      points.Append(new VekMathPoint(numbers[i], numbers[i + 1], numbers[i + 2]));
    aligned = Fields().GetBoolean(kAligned);
    return GetSelectedView(parentView, viewKind);
  }
  // The drafting standard: notes of another one are no notes of the drawing.
  HRESULT GetSourceName(char16_t** name) override {
    if (!name) return E_INVALIDARG;
    *name = Fields().GetString(kStandard, "ISO").ConvertToUTF16();
    return S_OK;
  }
  HRESULT GetScale(double& scale) override {
    scale = Fields().GetDouble(kScale, 1);
    return S_OK;
  }

 private:
  VekFields Fields() { return VekFields(GetImpl()); }
};
VEK_EXTENSION(VekEAnnotationView, VekCodeExtension, kAnnotationView)
VEK_ANSWERS(VekEAnnotationView, VekIDftGenSelectTPSView)
VEK_ANSWERS(VekEAnnotationView, VekIDftExtractable3DView)
VEK_ANSWERS(VekEAnnotationView, VekIDft3DViewContext)

// ---- What the drawing view shows: the part, and copies of all elements ----

class VekEAnnotationViewRequest : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekEAnnotationViewRequest, VekDftGenRequestAdpt)
 public:
  HRESULT GetGenRequest(VekDftGenContext* context, VekDftGenRequestWithMatrix** requests,
                        int* count) override {
    if (!context || !requests || !count) return E_INVALIDARG;
    const VekMathTransformation identity;
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(VekISpecObject_var(GetImpl())->GetFather());
    (*requests)->SetTransfo(&identity);
    *count = 1;
    return S_OK;
  }
  HRESULT GetPublicSymbolicRepresentations(
      const Context& context, const Info&, const Factory&,
      VekListValVekIDftGenSymbolicRepresentationSpecification_var& specifications) override;

 private:
  // From the plane of this view into that of the drawing view; false when they look from opposite sides.
  bool FindMotion(VekDftGenContext& context, const VekIGenerSpec_var& shown, VekMathTransformation2D& motion);
};
VEK_EXTENSION(VekEAnnotationViewRequest, VekCodeExtension, kAnnotationView)
VEK_ANSWERS(VekEAnnotationViewRequest, VekIDftPublicGenRequest)
VEK_ANSWERS(VekEAnnotationViewRequest, VekIDftGenRequest)

bool VekEAnnotationViewRequest::FindMotion(VekDftGenContext& context, const VekIGenerSpec_var& shown,
                                           VekMathTransformation2D& motion) {
  VekMathPlane own = *VekGetSketchPlane(GetImpl());
  const VekMathPlane plane = shown->GetProjectionPlane();
  if (const std::unique_ptr<VekMathTransformation> placement(context.GetTransformation()); placement)
    own.Transform(*placement);
  // A section looks straight at the first line of its profile, which may run aslant here.
  if (own.GetNormal() * plane.GetNormal() <= 0) return false;
  double x = 0, y = 0;
  plane.Project(own.GetOrigin(), x, y);
  const VekMathDirection& right = own.GetFirstDirection();
  const double angle = std::atan2(right * plane.GetSecondDirection(), right * plane.GetFirstDirection());
  constexpr double kNoAngle = 1e-9;
  motion = VekMathTransformation2D(VekMathVector2D(x, y));
  if (std::abs(angle) > kNoAngle) motion = motion * VekMathTransformation2D(angle, VekMathPoint2D());
  return true;
}

static bool IsOwnedBy(VekBaseUnknown* object, const char* name) {
  VekIOwner_var owner = object;
  VekUnicodeString found;
  return owner && SUCCEEDED(owner->GetOwnerName(&found)) && found == name;
}

// Copies are made anew with every update. Where the user keeps them, those of the first one stay.
HRESULT VekEAnnotationViewRequest::GetPublicSymbolicRepresentations(
    const Context& context, const Info&, const Factory&,
    VekListValVekIDftGenSymbolicRepresentationSpecification_var&) {
  auto* inside = context ? VekSysDynamicCast<VekDftGenContext>(context->GetImpl()) : nullptr;
  VekIUnknownList_var views;
  VekIView_var view;
  VekIDftGenSRFactory_var factory;
  if (!inside || FAILED(inside->GetViews(VekIDftGenView::ClassId(), views.Receive())) ||
      FAILED(inside->GetView(VekIView::ClassId(), view.ReceiveAny())) ||
      FAILED(views->Item(0, VekIDftGenSRFactory::ClassId(), factory.ReceiveAny())))
    return E_FAIL;
  // Details and sections of it show the same part, but not its notes.
  VekMathTransformation2D motion;
  if (!IsOwnedBy(view, "ViewFromTPSView") || !FindMotion(*inside, view, motion)) return S_OK;
  VekListValVekBaseUnknown_var drawn, annotations, copies;
  view->ListElements(VekBaseUnknown::ClassId(), drawn);
  if (std::any_of(drawn.begin(), drawn.end(),
                  [](const VekBaseUnknown_var& one) { return IsOwnedBy(one, "AnnotFromTPSView"); }))
    return S_OK;

  const VekIView_var own = GetImpl();
  own->ListElements(VekBaseUnknown::ClassId(), annotations);
  VekIDftGenADSRDuplicator_var duplicator;
  if (!annotations.Size()) return S_OK;
  if (FAILED(factory->CreateADSRDuplicator(VekIDftGenADSRDuplicator::ClassId(), duplicator.ReceiveAny())))
    return E_FAIL;
  duplicator->SetDuplicationType("TrueTPS");
  duplicator->SetSourceElement(own);
  duplicator->SetAnnotations(annotations);
  duplicator->SetTransformation(motion);
  return VekIDftGenSymbolicRep_var(duplicator)->CreateInView(views, &copies);
}

// A view of it is out of date when the part has changed, or what is written in this view.
class VekEAnnotationViewChanges : public VekDftGenUpdateDetectionAdpt {
  VEK_COMPONENT(VekEAnnotationViewChanges, VekDftGenUpdateDetectionAdpt)
 public:
  HRESULT RetrieveUpdateStamp(int& stamp, int&, VekDftGenContext*) override {
    const VekISpecObject_var view = GetImpl(), part = view->GetFather();
    VekListValVekISpecObject_var shown = VekFields(part).GetFeatures("Bodies");
    VekIDescendants_var(view)->GetAllChildren(VekISpecObject::ClassName(), shown);
    stamp = view->GetUpdateStamp();
    for (const VekISpecObject_var& feature : shown) stamp = std::max(stamp, feature->GetUpdateStamp());
    return S_OK;
  }
};
VEK_EXTENSION(VekEAnnotationViewChanges, VekCodeExtension, kAnnotationView)
VEK_ANSWERS(VekEAnnotationViewChanges, VekIDftGenUpdateDetection)

// ---- In the part ----

VekIView_var VekAnnotationViews::Create(VekDocument* document, const VekUnicodeString& name,
                                        const VekMathPlane& plane, Kind kind) {
  const VekISpecObject_var part = PartOf(document);
  VekISpecObject_var view;
  if (!part || FAILED(VekOsmSUHandler(kAnnotationView).Instanciate(view, part->GetFeatContainer())))
    return nullptr;
  if (!part->GetAttribute(kViews)) part->AddListAttribute(kViews, VekComponentAttribute);
  VekFields(part).AddFeature(kViews, view);
  view->SetDisplayName(name);
  VekFields(view).SetInteger(kKind, kind);
  VekSetSketchPlane(view, plane);
  return view;
}

std::vector<VekIView_var> VekAnnotationViews::ListOf(VekDocument* document) {
  std::vector<VekIView_var> views;
  for (const VekISpecObject_var& view : VekFields(PartOf(document)).GetFeatures(kViews))
    views.push_back(view);
  return views;
}

HRESULT VekAnnotationViews::SetScale(VekIView* view, double scale) {
  return VekIDftGenSelectTPSView_var(view) && scale > 0 ? VekFields(view).SetDouble(kScale, scale)
                                                        : E_INVALIDARG;
}

HRESULT VekAnnotationViews::SetProfile(VekIView* view, const VekListVal<VekMathPoint>& points,
                                       bool isAligned) {
  if (!VekIDftGenSelectTPSView_var(view) || points.Size() < 2) return E_INVALIDARG;
  VekRawColldouble numbers;
  for (const VekMathPoint& point : points)
    for (double number : {point.GetX(), point.GetY(), point.GetZ()}) numbers.Append(number);
  VekFields(view).SetBoolean(kAligned, isAligned);
  return VekFields(view).SetDoubles(kProfile, numbers);
}
