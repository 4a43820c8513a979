/*
 * Settles who owns the sketch of a profile, what points it gives and which view plane follows from
 * it. Points come out of ReadPolyline in the sketch's own coordinates, and the plane from GetPlane
 * turns them into 3D. FindSide makes a sight direction into 1 or -1, and LookFromLine makes a line
 * and a sight into the plane of the new view. Nothing is kept between calls: each reads the sketch
 * as it stands.
 */
#include "operators/profile_sketch.h"

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/events.h"

void AdoptProfile(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch) {
  VekISpecObject_var profile = sketch;
  if (!viewOperator || !profile) return;
  VekISpecAttribute_var target = viewOperator->GetAttribute("Sketch");
  VekISpecObject_var father = profile->GetFather();
  VekISpecObject_var makeUp;
  // A make-up is looked for only when the sketch hangs under another father. Otherwise storing it
  // in the attribute is all there is to do.
  if (father && father != viewOperator)
    VekDftModelToolbox::FindMakeup(profile, VekISpecObject::ClassId(), makeUp.ReceiveAny());
  if (!makeUp) {
    // Storing it again would delete the sketch, as the one whose place is taken.
    if (target && target->GetSpecObject() != profile) target->SetSpecObject(profile);
    return;
  }
  // The order counts: the make-up hears that the sketch goes and is disconnected from it, then the
  // sketch changes its father, and the make-up is removed last, when it no longer holds the
  // sketch.
  if (VekIModelEvents_var events = makeUp) {
    VekDelete notification(profile);
    events->Dispatch(notification);
    events->DeconnectFrom(profile);
  }
  profile->ChangeFather(father->GetAttribute("ViewList"), viewOperator, target);
  if (VekISpecObject_var holder = makeUp->GetFather()) holder->Remove(makeUp, 0);
}

VekISketch_var CreateProfile(const VekIView_var& view) {
  const VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  // The factory stays null without generation parameters, so the one check below covers a null
  // view, a view drawn by hand and a container that is no factory.
  const VekIDrwFactory_var factory =
      parameters ? VekISpecObject_var(view)->GetFeatContainer() : VekIContainer_var();
  VekIView_var made;
  if (!factory || FAILED(factory->CreateView(VekIView::ClassId(), made.ReceiveAny())) || !made)
    return nullptr;
  made->SetViewType(VekDrwProfileSketch);
  if (VekIGenerSpec_var own = made) own->SetProjectionPlane(parameters->GetProjectionPlane());
  return made;
}

VekMathPlane GetPlane(const VekISketch_var& sketch) {
  // A null sketch throws at `operator->`. A sketch that gives no plane is answered with the
  // default plane.
  return VekGetSketchPlane(sketch.operator->()).value_or(VekMathPlane());
}

VekListValVekI2DWFGeometry_var ListLines(const VekISketch_var& sketch) {
  VekListValVekI2DWFGeometry_var lines;
  if (sketch) sketch->GetComponents("VekI2DLine", lines);
  return lines;
}

// Lines that are a result of the sketch belong to no profile.
std::vector<VekMathPoint2D> ReadPolyline(const VekISketch_var& sketch) {
  auto touch = [](const VekMathPoint2D& a, const VekMathPoint2D& b) {
    return a.DistanceTo(b) <= VekGetDefaultTolerance().GetLength();
  };
  std::vector<VekMathPoint2D> points;
  for (const VekI2DWFGeometry_var& element : ListLines(sketch)) {
    if (VekI2DOutParameters_var(element)) continue;
    double ends[2][2];
    // One line that can't be read voids the whole profile, as a polyline with a piece missing
    // would describe another cut.
    if (FAILED(VekI2DLine_var(element)->GetEndPoints(ends[0], ends[1]))) return {};
    VekMathPoint2D start(ends[0][0], ends[0][1]), end(ends[1][0], ends[1][1]);
    if (points.empty()) points.push_back(start);
    // Only the second line shows which way the first one runs. After (10, 0)-(0, 0) comes (10,
    // 0)-(10, 5): it touches the first point, so the two are swapped and the result is (0, 0),
    // (10, 0), (10, 5).
    const bool isSecond = points.size() == 2;
    if (isSecond && !touch(points[1], start) && !touch(points[1], end) &&
        (touch(points[0], start) || touch(points[0], end)))
      std::swap(points[0], points[1]);
    const bool isTurned = !touch(points.back(), start) && touch(points.back(), end);
    // Each line adds one point, and the first line two, so n lines give n + 1 points. Callers rely
    // on it: a list that isn't empty has a points[1].
    points.push_back(isTurned ? start : end);
  }
  return points;
}

std::optional<int> FindSide(const VekISketch_var& sketch, const VekMathVector& sight, int along) {
  const std::vector<VekMathPoint2D> points = ReadPolyline(sketch);
  if (points.empty()) return std::nullopt;
  const VekMathPlane plane = GetPlane(sketch);
  // The sight in the two axes of the sketch; what points out of its plane drops out. For a line
  // along (1, 0) and a sight of (0, 1) the angle is a positive quarter turn, which gives 1.
  const VekMathVector2D inSketch(sight * plane.GetFirstDirection(), sight * plane.GetSecondDirection());
  const double angle = VekMathVector2D(points[1] - points[0]).GetAngleTo(inSketch);
  if (angle == 0) return along;
  return angle > 0 ? 1 : -1;
}

// In radians.
static double ChooseTurn(double angle, ProfileTurn turn) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance);
  const bool isUpright = std::abs(std::abs(angle) - VekPIBY2) <= tolerance;
  if (turn == ProfileTurn::kNone || (turn == ProfileTurn::kLevelUnlessUpright && isUpright)) return 0;
  // Folds the angle into the range above -90 up to 90 degrees, so that the view turns by a quarter
  // at most: 135 becomes -45, -135 becomes 45, and -90 becomes 90.
  if (angle <= -VekPIBY2) return angle + VekPI;
  return angle > VekPIBY2 ? angle - VekPI : angle;
}

VekMathPlane LookFromLine(const VekMathPlane& parent, const VekMathDirection& line,
                          const VekMathDirection& sight, ProfileTurn turn) {
  // Chooses the quarter turn after which the normal points against the sight. With z as parent
  // normal, x as line and y as sight, the side is 1, and turning z by 90 degrees about x gives -y.
  const double side = (line ^ sight) * parent.GetNormal() > 0 ? 1 : -1;
  VekMathPlane plane = parent;
  plane.Rotate(VekMathLine(parent.GetOrigin(), line), side * VekPIBY2);
  const double angle = std::atan2(line * parent.GetSecondDirection(), line * parent.GetFirstDirection());
  // The sign is reversed because the turn is about the sight, and the new normal points the other
  // way.
  if (const double chosen = ChooseTurn(angle, turn); chosen != 0)
    plane.Rotate(VekMathLine(parent.GetOrigin(), sight), -chosen);
  return plane;
}

HRESULT TransferImportedGeometry(const VekISpecObject_var& viewOperator, const VekISketch_var& sketch) {
  constexpr char kImported[] = "ImportedGeomList", kDrawnOn[] = "Asso3DList";
  for (const VekISpecObject_var& geometry : VekFields(viewOperator).GetFeatures(kImported))
    VekDibProtectedServices::DeleteSpecAndConnection(geometry);
  VekISpecAttribute_var own = viewOperator->AddListAttribute(kImported, VekComponentAttribute);
  own->Unset();
  VekISpecObject_var feature = sketch;
  VekISpecAttribute_var drawnOn = feature ? feature->GetAttribute(kDrawnOn) : VekISpecAttribute_var();
  // The operator's former elements are gone by now, also when this fails.
  if (!drawnOn) return E_FAIL;
  // Counted down, because an element that changes its father leaves this list and the ones behind
  // it would move up.
  for (int i = drawnOn->GetListSize(); i > 0; --i) {
    VekISpecObject_var element = drawnOn->GetSpecObject(i);
    if (!element) continue;
    element->ChangeFather(drawnOn, viewOperator, own);
    if (VekIDrwImportedGeometry_var geometry = element) geometry->CreateConnector();
  }
  // With the list removed, a further call for the same sketch ends in E_FAIL.
  feature->RemoveAttribute(kDrawnOn);
  return S_OK;
}
