#include "view_spec/plane_motion.h"

#include <cmath>

#include "interfaces/operator_place.h"
#include "links/view_links_toolbox.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/ahead.h"
#include "platform/features/fields.h"
#include "platform/runtime/object_set.h"
#include "platform/runtime/scripting.h"
#include "platform/sketch/planes.h"
#include "platform/sketch/sketch.h"
#include "view_spec/annotation_views.h"
#include "view_spec/axis_system.h"

bool IsSound(const VekMathPlane& plane) {
  constexpr double kUpright = 1 - 1e-6;  // the sine of nearly a right angle: others shear what is drawn
  const VekMathVector first = plane.GetFirstDirection(), second = plane.GetSecondDirection();
  return std::isfinite((plane.GetOrigin() - VekMathPoint()).Norm()) &&
         VekDemand((first ^ second).Norm() > kUpright, "the two directions are not square to each other");
}

bool LookAlike(const VekMathPlane& a, const VekMathPlane& b) {
  const double angle = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance);
  return std::abs(a.GetNormal() * b.GetNormal() - 1) <=
             VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekCosineTolerance) &&
         a.GetFirstDirection().GetAngleTo(b.GetFirstDirection()) <= angle &&
         a.GetSecondDirection().GetAngleTo(b.GetSecondDirection()) <= angle;
}

// ---- One view ----

VekMathTransformation ComputePlaneMotion(const VekMathPlane& from, const VekMathPlane& to) {
  auto frame = [](const VekMathPlane& plane) {
    VekMathAxis axes;
    axes.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
    return axes;
  };
  return {frame(from), frame(to)};
}

static void MoveSketch(const VekISketch_var& sketch, const VekMathTransformation& motion) {
  if (const std::optional<VekMathPlane> plane = VekGetSketchPlane(sketch))
    VekSetSketchPlane(sketch, motion * *plane);
}

static bool IsTiedTo3D(const VekISpecObject_var& viewOperator) {
  VekISection_var section = viewOperator;
  VekBaseUnknown_var profile3D;
  return VekFields(viewOperator).GetFeatures("ImportedGeomList").Size() ||
         (section && SUCCEEDED(section->Get3DSketch(VekBaseUnknown::ClassId(), profile3D.ReceiveAny())));
}

// It lies in the plane of its view, whose origin may be another one: an axis system moves that alone.
static void MoveDetailFrame(const VekIGenerSpec_var& frame, const VekMathPlane& view,
                            const VekMathTransformation& motion) {
  if (!frame) return;
  VekMathPlane moved = view;
  moved.SetOrigin(motion * frame->GetProjectionPlane().GetOrigin());
  frame->SetProjectionPlane(moved);
}

static void MoveBreakout(VekIDftGenBreakOut& breakout, const VekMathTransformation& motion) {
  VekMathPlane first, second;
  VekMathVector direction;
  MoveSketch(FindProfile(&breakout), motion);
  if (SUCCEEDED(breakout.GetPlanes(&first, &second))) breakout.SetPlanes(motion * first, motion * second);
  if (SUCCEEDED(breakout.GetDirection(&direction))) breakout.SetDirection(motion * direction);
}

static void MoveOperators(VekIGenerSpec& parameters, const VekMathTransformation& motion) {
  for (const VekISpecObject_var& viewOperator : VekFields(&parameters).GetFeatures("Operator")) {
    if (VekIDetail_var(viewOperator))
      MoveDetailFrame(FindProfile(viewOperator), parameters.GetProjectionPlane(), motion);
    else if (DerivesView(viewOperator) && !IsTiedTo3D(viewOperator))
      MoveSketch(FindProfile(viewOperator), motion);
    else if (const VekIDftGenBreakOut_var breakout = viewOperator)
      MoveBreakout(*breakout, motion);
  }
}

HRESULT MoveView(const VekIView_var& view, const VekMathTransformation& motion) {
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_INVALIDARG;
  VekMathPlane plane = motion * parameters->GetProjectionPlane();
  plane.SetOrigin({});
  parameters->SetProjectionPlane(plane);
  MoveOperators(*parameters, motion);
  return S_OK;
}

// ---- All that follow ----

namespace {

// Visits all that can be reached, each once. Of thousands of views each is fetched from memory when it is
// visited, and its neighbours are looked up while it is still at hand.
class DependentsWalk {
 public:
  DependentsWalk(const VekIView_var& start, const ViewVisitor& visit) : visit_(visit) {
    Remember(start);
    ForEachNeighbour(start, [&](const VekIView_var& neighbour) { Visit(neighbour); });
    while (!next_.empty()) {
      const std::vector<VekIView_var> views = std::exchange(next_, {});
      for (const VekIView_var& view : views)
        if (!IsKnown(view)) Visit(view);
    }
  }

 private:
  bool IsKnown(VekBaseUnknown* object) const { return known_.Contains(object->GetImpl(0)); }
  void Remember(const VekIView_var& view) {
    known_.Insert(view->GetImpl(0));
    if (const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view)) known_.Insert(makeUp->GetImpl(0));
  }
  void Visit(const VekIView_var& view) {
    Remember(view);
    visit_(view);
    ForEachNeighbour(view, [&](const VekIView_var& neighbour) { next_.push_back(neighbour); });
  }
  // Calls `function(view)` for those that are not known yet.
  template <class Function>
  void ForEachNeighbour(const VekIView_var& view, Function function);

  const ViewVisitor& visit_;
  VekObjectSet known_;              // views, and the make-ups that place them
  std::vector<VekIView_var> next_;  // found beside those that were visited
};

// The views that the next callouts lead to, with what will be read of them.
static void FetchViewsOfCallouts(const VekIView_var& view, int from) {
  const VekFeaturesAhead operators = VekFeaturesAhead(view, "Callouts", from).Follow("FeatureDef"),
                         views = operators.GetFathers();
  operators.Follow("Sketch").FetchNumbers(kSketchAxis);
  views.FetchNumbers(kSketchAxis);
  views.GetFathers();
  views.Follow("HlrViewattr").Follow("ViewLinks");
}

// Whether the views turn together because one is positioned on the other. A view that was taken from a third
// one looks where that one says, and only stands in line.
static bool TurnTogether(const VekIView_var& view, const VekIDftViewMakeUp_var& makeUp,
                         const VekIView_var& other, const VekIDftViewMakeUp_var& ofOther) {
  VekIDftViewMakeUp_var reference;
  makeUp->GetPositionReference(reference.Receive(), nullptr);
  const bool isPositioned = reference == ofOther;
  const VekIGenerSpec_var positioned = isPositioned ? view : other;
  const VekIView_var parent = positioned ? FindParentView(*positioned) : VekIView_var();
  return !parent || parent == (isPositioned ? other : view);
}

template <class Function>
void DependentsWalk::ForEachNeighbour(const VekIView_var& view, Function function) {
  // One by one: to list them all would fetch each from memory twice.
  const VekISpecAttribute_var callouts = VekISpecObject_var(view)->GetAttribute("Callouts");
  for (int i = 1; callouts && i <= callouts->GetListSize(); ++i) {
    if (i % VekFeaturesAhead::kMost == 1) FetchViewsOfCallouts(view, i);
    const VekIDrwCallout_var callout = callouts->GetSpecObject(i);
    VekIView_var taken;
    if (callout && SUCCEEDED(VekDftGenModelToolbox::GetResultingView(callout, taken.Receive())) &&
        !IsKnown(taken))
      function(taken);
  }
  const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view);
  if (!makeUp) return;
  for (const VekBaseUnknown_var& linked : VekListLinkedByPosition(makeUp)) {
    if (IsKnown(linked)) continue;
    const VekIDftViewMakeUp_var other = linked;
    const VekIView_var placed = other ? other->GetView() : VekIView_var();
    if (placed && !IsKnown(placed) && TurnTogether(view, makeUp, placed, other)) function(placed);
  }
}

}  // namespace

void VisitDependentViews(const VekIView_var& view, const ViewVisitor& visit) {
  if (view) DependentsWalk(view, visit);
}

std::vector<VekIView_var> ListDependentViews(const VekIView_var& view) {
  std::vector<VekIView_var> found;
  VisitDependentViews(view, [&](const VekIView_var& dependent) { found.push_back(dependent); });
  return found;
}

// ---- Those that turn along ----

VekIView_var FindParentView(VekIGenerSpec& parameters) {
  const VekIDetail_var detail = parameters.GetDetail();
  if (detail && detail->IsClipping() != S_OK) return detail->GetCalloutView();
  const VekISpecObject_var projection = parameters.GetProjection();
  return FindCalloutView(projection ? projection : parameters.GetSection());
}

// The view whose turns this one follows. Views that were only placed in line with another have none.
static VekIView_var FindLeader(const VekIView_var& view) {
  const VekIGenerSpec_var parameters = view;
  if (!parameters || VekDftGenModelerTPSToolBox::IsViewTPS(view)) return nullptr;
  if (const VekIView_var parent = FindParentView(*parameters)) return parent;
  const int type = view->GetViewType();
  const bool isUnfolded = (type >= VekDrwLeftView && type <= VekDrwRearView) || type == VekDrwProjectionView;
  const VekIDftViewMakeUp_var makeUp = isUnfolded ? VekFindViewMakeUp(view) : VekIDftViewMakeUp_var();
  VekIDftViewMakeUp_var reference;
  if (!makeUp || FAILED(makeUp->GetPositionReference(reference.Receive(), nullptr))) return nullptr;
  return reference->GetView();
}

// `views`: all that may lie between the two.
static bool IsLedBy(VekIView_var view, const VekIView_var& leader, const std::vector<VekIView_var>& views) {
  for (std::size_t step = 0; step < views.size() && view; ++step)
    if (view = FindLeader(view); view == leader) return true;
  return false;
}

// ---- All at once ----

static void Mark(const VekIView_var& view) {
  if (const auto generative = VekGetGenerated<VekIDftGenView>(view)) MarkOutOfDate(generative);
  VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(view);
}

// An isolated view stays as it was drawn.
void TurnView(const VekIView_var& view, const VekMathTransformation& motion) {
  if (view->GetViewKind() != 0) return;
  MoveView(view, motion);
  Mark(view);
}

void MoveOrigin(const VekIView_var& view, const VekMathPoint& origin,
                const std::vector<VekIView_var>& dependents) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  const bool isAway =
      std::max({std::abs(origin.GetX()), std::abs(origin.GetY()), std::abs(origin.GetZ())}) > tolerance;
  if (!isAway && !VekFields(view).GetFeature("AxisSysteme")) return;
  const VekISpecObject_var axes = SetAxisSystemOrigin(view, origin);
  for (const VekIView_var& dependent : dependents)
    if (const VekIGenerSpec_var other = dependent; other && dependent->GetViewKind() == 0)
      other->CopyAxisSystem(axes);
}

// What the user wrote beside the model turns along with the view, and keeps its place there. By itself a view
// would hold it at its place in space, which may come to lie edge-on.
class PlacesOfNotes {
 public:
  void Remember(const VekIView_var& view) {
    VekListValVekBaseUnknown_var tied, free;
    view->GetAnnotations(tied, free);
    for (const VekIDrwAnnotation_var note : free)
      if (double x = 0, y = 0; note && SUCCEEDED(note->GetPosition(x, y))) places_.push_back({note, x, y});
  }
  void Restore() const {
    for (const Place& place : places_) place.note->SetPosition(place.x, place.y);
  }

 private:
  struct Place {
    VekIDrwAnnotation_var note;
    double x, y;
  };
  std::vector<Place> places_;
};

void TurnWithDependents(const VekIView_var& view, const VekMathPlane& plane) {
  const VekMathTransformation motion =
      ComputePlaneMotion(VekIGenerSpec_var(view)->GetProjectionPlane(), plane);
  const std::vector<VekIView_var> dependents = ListDependentViews(view);
  std::vector<VekIView_var> led;
  for (const VekIView_var& dependent : dependents)
    if (IsLedBy(dependent, view, dependents))
      led.push_back(dependent);
    else
      Mark(dependent);
  PlacesOfNotes notes;
  notes.Remember(view);
  for (const VekIView_var& dependent : led) notes.Remember(dependent);
  MoveOrigin(view, plane.GetOrigin(), led);
  TurnView(view, motion);
  for (const VekIView_var& dependent : led) TurnView(dependent, motion);
  notes.Restore();
}

void MarkWithDependents(const VekIView_var& view) {
  Mark(view);
  VisitDependentViews(view, Mark);
}
