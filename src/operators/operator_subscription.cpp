// Operators hear when the origin of their view moves, and keep their profiles where these are in space.
#include <algorithm>

#include "interfaces/operator_place.h"
#include "operators/operator_feature.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/events.h"

class VekDrwOperatorExt : public VekEventSubscriber, public VekIDrwSubscriber {
  VEK_COMPONENT(VekDrwOperatorExt, VekEventSubscriber)
 public:
  ~VekDrwOperatorExt() override { Unsubscribe(); }
  HRESULT DoConnection() override;
  HRESULT RemoveConnection() override;
  int IsConnected() override { return isConnected_; }
  void OnEventCalled(const VekUnicodeString&, void*, VekNotification* notification, void*, int) override;

 private:
  struct Subscription {
    VekBaseUnknown_WR publisher;
    int id;
  };
  // The parameters of the operator's view; null without view.
  VekIGenerSpec_var FindParameters();
  bool Subscribe(VekIGenerSpec& parameters);
  void SubscribeTo(VekBaseUnknown* publisher, const char* event);
  void Unsubscribe();
  void RedrawOthersInTree();

  bool isConnected_ = false;
  std::vector<Subscription> subscriptions_;
};
VEK_EXTENSION(VekDrwOperatorExt, VekDataExtension, "Section", "Projection", "Detail", "QuickDetail",
              "DrwBreakView", "DrwBreakOut", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekDrwOperatorExt, VekIDrwSubscriber)

// ---- Coming and going ----

VekIGenerSpec_var VekDrwOperatorExt::FindParameters() {
  VekISpecObject_var self = GetImpl(0);
  VekIView_var view = self ? self->GetFather() : VekISpecObject_var();
  return view ? view->GetGenerSpec() : VekIGenerSpec_var();
}

void VekDrwOperatorExt::SubscribeTo(VekBaseUnknown* publisher, const char* event) {
  const int id = AddCallback(this, publisher, event, &VekDrwOperatorExt::OnEventCalled);
  subscriptions_.push_back({VekBaseUnknown_WR(publisher), id});
}
void VekDrwOperatorExt::Unsubscribe() {
  for (const Subscription& subscription : std::exchange(subscriptions_, {}))
    if (VekBaseUnknown_var publisher = subscription.publisher.Get())
      RemoveCallback(this, publisher, subscription.id);
}

bool VekDrwOperatorExt::Subscribe(VekIGenerSpec& parameters) {
  VekISpecObject_var axisSystem;
  if (SUCCEEDED(parameters.GetAxisSystem(VekISpecObject::ClassId(), axisSystem.ReceiveAny()))) {
    VekIModelEvents_var events = axisSystem;
    if (!VekAssert(events)) return false;
    VekNotificationDispatcher* dispatcher = events->GetDispatcher();
    SubscribeTo(dispatcher, dispatcher->GetConnexion());
  }
  // A quick detail hears of the view that it was cut from, and of its own, for all operators beside it: if
  // each of them looked for it, a view with many would open slowly.
  VekIDetail_var detail = GetImpl(0);
  const VekIView_var mother = detail && detail->IsQuickDetail() ? detail->GetCalloutView() : VekIView_var();
  if (!mother) return true;
  for (const VekISpecEvents_var events :
       {VekISpecObject_var(mother), VekISpecObject_var(GetImpl(0))->GetFather()}) {
    if (!VekAssert(events)) return false;
    SubscribeTo(events, VekSpecNotification::ClassName());
  }
  return true;
}

HRESULT VekDrwOperatorExt::DoConnection() {
  if (isConnected_) return S_OK;
  if (!VekISpecObject_var(GetImpl(0))->GetFather())
    return E_UNEXPECTED;  // nobody to hear; check and clean finds it
  VekIGenerSpec_var parameters = FindParameters();
  if (!VekAssert(parameters)) return E_UNEXPECTED;
  isConnected_ = Subscribe(*parameters);
  if (!isConnected_) Unsubscribe();
  return isConnected_ ? S_OK : E_UNEXPECTED;
}

HRESULT VekDrwOperatorExt::RemoveConnection() {
  if (!isConnected_) return S_OK;
  if (!VekAssert(FindParameters())) return E_UNEXPECTED;
  Unsubscribe();
  isConnected_ = false;
  return S_OK;
}

// ---- What happens then ----

// What is tied to an element of the model goes where that is, once the sketch is evaluated. A fixture would
// hold a curve back, and goes.
static bool MovesWithSketch(VekI2DConstraintAnalysis& analysis, const VekI2DWFGeometry_var& curve) {
  VekListValVekBaseUnknown_var within, across;
  if (FAILED(analysis.Analyse({curve}, within, across))) return true;
  auto isOfType = [](VekSketchConstraintType type) {
    return [type](const VekI2DConstraint_var& constraint) { return constraint->GetType() == type; };
  };
  const auto fixture = std::find_if(within.begin(), within.end(), isOfType(VekSketchFixture));
  if (fixture == within.end())
    return std::none_of(across.begin(), across.end(), isOfType(VekSketchCoincidence));
  VekDibProtectedServices::DeleteSpecAndConnection(*fixture);
  return true;
}

// The sketch comes to stand on the new origin, and its curves where they were in space.
static void MoveSketch(const VekISketch_var& sketch, const VekMathPoint& to, bool isSection) {
  const VekMathPlane plane = GetPlane(sketch);
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  VekSetSketchPlane(sketch, {to, plane.GetFirstDirection(), plane.GetSecondDirection()});
  VekListValVekI2DWFGeometry_var curves, moving;
  sketch->GetComponents(VekI2DCurve::ClassName(), curves);
  VekI2DConstraintAnalysis_var analysis = sketch;
  for (const VekI2DWFGeometry_var& curve : curves)
    if (!isSection || MovesWithSketch(*analysis, curve)) moving.Append(curve);
  const VekMathVector back = plane.GetOrigin() - to;
  sketch->Translate(moving, back * plane.GetFirstDirection(), back * plane.GetSecondDirection());
  sketch->CloseEdition();
  sketch->Evaluate();
}

static void FollowAxisSystem(const VekISpecObject_var& viewOperator, VekIDftAxisSysteme& axisSystem) {
  const VekISketch_var profile = FindProfile(viewOperator);
  double x = 0, y = 0, z = 0;
  if (!profile || FAILED(axisSystem.GetOrigin(&x, &y, &z))) return;
  const VekMathVector way = VekMathPoint(x, y, z) - GetPlane(profile).GetOrigin();
  const VekIView_var marked = FindCalloutView(viewOperator);
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, marked);
  if (std::max({std::abs(way.GetX()), std::abs(way.GetY()), std::abs(way.GetZ())}) <= tolerance) return;
  MoveSketch(profile, {x, y, z}, bool(VekISection_var(viewOperator)));
  RebuildCallout(viewOperator, marked);
}

void VekDrwOperatorExt::OnEventCalled(const VekUnicodeString&, void*, VekNotification* notification, void*,
                                      int) {
  if (!VekAssert(notification)) return;
  if (auto* modified = dynamic_cast<VekModify*>(notification)) {
    if (!VekAssert(modified->GetObject())) return;
    if (VekIDftAxisSysteme_var axisSystem = modified->GetObject()) FollowAxisSystem(GetImpl(0), *axisSystem);
  } else if (dynamic_cast<VekSpecNotification*>(notification)) {
    RedrawOthersInTree();
  }
}

// Of a quick detail. One that only clips its view has no say in what others show.
void VekDrwOperatorExt::RedrawOthersInTree() {
  VekIGenerSpec_var parameters = FindParameters();
  VekIDetail_var detail = GetImpl(0);
  if (!parameters || detail->IsClipping() == S_OK || parameters->GetDetail() != detail) return;
  for (const VekIDrwSubscriber_var other :
       VekFields(VekISpecObject_var(detail)->GetFather()).GetFeatures("Operator"))
    if (other && other != GetImpl(0) && other->IsConnected())
      VekDbiSpecsTreeToolbox::RedrawSpecsTreeItem(other);
}
