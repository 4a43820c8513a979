/*
 * Decides whether curves form a section line or a closed outline, copies curves into sketches, and
 * answers questions about the views and breaks around such profiles. Sketches and point lists are
 * first reduced to pieces with two ends, which one shared analysis puts in a row and then judges
 * by the type of profile. Wires in space take another path: their edges are ordered into a list of
 * curves, which can then be drawn into a sketch through a transformation and a plane. Whether two
 * points are the same is decided throughout by the default length tolerance.
 */
#include "platform/drafting/profile_services.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/scripting.h"
#include "platform/sketch/planes.h"

namespace {

// One curve of a profile, in the plane that it is looked at in.
struct ProfileCurve {
  // Chain may swap these two. After it succeeds, each start lies where the piece before it ends.
  VekMathPoint2D start, end;
  bool isLine;
};

bool Touch(const VekMathPoint2D& a, const VekMathPoint2D& b) {
  return a.DistanceTo(b) <= VekGetDefaultTolerance().GetLength();
}

// A sketch that yields no plane gets the default-constructed one, so callers cannot tell that it
// was missing.
VekMathPlane PlaneOf(VekISketch* sketch) {
  return VekGetSketchPlane(sketch).value_or(VekMathPlane());
}

// A null sketch gives an empty list, which callers see as a profile without curves.
VekListValVekI2DWFGeometry_var CurvesOf(VekISketch* sketch) {
  VekListValVekI2DWFGeometry_var curves;
  if (sketch) sketch->GetComponents("VekI2DCurve", curves);
  return curves;
}

// Keeps the order in which the sketch lists its curves, and of each curve just its ends and
// whether it is straight. An arc is therefore chained like a line, and it is isLine that later
// bars it from a section line.
std::vector<ProfileCurve> PiecesOf(VekISketch* sketch) {
  std::vector<ProfileCurve> pieces;
  for (const VekI2DCurve_var curve : CurvesOf(sketch)) {
    double start[2] = {}, end[2] = {};
    curve->GetEndPoints(start, end);
    pieces.push_back({{start[0], start[1]}, {end[0], end[1]}, VekI2DLine_var(curve) ? true : false});
  }
  return pieces;
}

// Turns each piece so that it runs on where the one before ended. False when there is a gap.
bool Chain(std::vector<ProfileCurve>& pieces, bool& turned) {
  turned = false;
  // Pieces change direction here but not place, so curves that are listed out of order count as a
  // gap even if they would meet in another order.
  for (std::size_t i = 1; i < pieces.size(); ++i) {
    ProfileCurve &before = pieces[i - 1], &piece = pieces[i];
    if (Touch(before.end, piece.start)) continue;
    // Only the first one is still free to turn.
    if (i == 1 && (Touch(before.start, piece.start) || Touch(before.start, piece.end))) {
      // For (5,0)-(0,0) followed by (5,0)-(9,0), the first becomes (0,0)-(5,0) and the second then
      // fits as it is. A later piece must not be turned this way, because its start is already
      // tied to the piece before it.
      std::swap(before.start, before.end);
      turned = true;
    }
    // Reads the end of the piece before after its possible swap. With (0,0)-(5,0) followed by
    // (9,0)-(5,0), it is the second piece that is turned.
    if (Touch(before.end, piece.end)) {
      std::swap(piece.start, piece.end);
      turned = true;
    }
    if (!Touch(before.end, piece.start)) return false;
  }
  return true;
}

// Lines that run farther than any model reaches would leave nothing of it but rounding errors.
bool IsWithinReach(const std::vector<ProfileCurve>& pieces) {
  // The limit holds for each coordinate on its own. A coordinate that is not a number fails the
  // comparison too, and so is refused.
  constexpr double kFarthest = 1e9;
  const auto isNear = [](const VekMathPoint2D& point) {
    return std::abs(point.GetX()) < kFarthest && std::abs(point.GetY()) < kFarthest;
  };
  return std::all_of(pieces.begin(), pieces.end(),
                     [&](const ProfileCurve& piece) { return isNear(piece.start) && isNear(piece.end); });
}

// Why curves that run on from each other make no line of a section. Null when they do.
const char* FindFaultOfLine(const std::vector<ProfileCurve>& pieces, bool isOffset) {
  // Compared with the cosine between two neighbouring directions, so it weighs differently in the
  // two tests below: a turn counts as folding back within about 2.5 degrees of a full reversal,
  // but a right angle may be off by only about 0.06 degrees.
  constexpr double kStraightAngle = 1e-3;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (!pieces[i].isLine) return "a section runs along straight lines";
    // Has to come before the directions are formed, as a piece without length has none. The piece
    // before was tested in the previous round.
    if (Touch(pieces[i].start, pieces[i].end)) return "two points in a row are the same";
    if (i == 0) continue;
    const VekMathDirection2D before = pieces[i - 1].end - pieces[i - 1].start,
                             here = pieces[i].end - pieces[i].start;
    // Directions (1,0) and (-1,0) give -1, which is below -0.999 and is refused.
    if (before * here < kStraightAngle - 1) return "the line folds back on itself";
    // A right angle gives 0 and passes, while a turn of 45 degrees gives about 0.71. Two lines
    // that run straight on give 1 and are refused here as well, though an aligned section may have
    // them.
    if (isOffset && std::abs(before * here) >= kStraightAngle)
      return "an offset section turns by right angles, and only an aligned one by others";
  }
  return nullptr;
}

// Takes the pieces by value, because Chain turns them and the caller's list must stay as it was.
HRESULT Analyse(std::vector<ProfileCurve> pieces, VekDftSectionProfileType type, int& diagnosis) {
  constexpr int kRunsToAndFro = 1;
  // Set first, so that each early return below leaves the profile marked as refused.
  diagnosis = VekDftRefusedProfile;
  bool turned = false;
  // The order matters: an empty list has to be stopped before front and back are read, and Chain
  // has to settle the directions before the two outer ends can be compared.
  if (!VekDemand(!pieces.empty(), "the points are all the same") ||
      !VekDemand(IsWithinReach(pieces), "the points lie too far away") ||
      !VekDemand(Chain(pieces, turned), "the lines do not meet"))
    return E_FAIL;
  // A single curve is both front and back, so one whose own ends meet counts as closed.
  const bool isClosed = Touch(pieces.front().start, pieces.back().end);
  // An outline may contain curves and turn by any angle, since the rules for lines are applied in
  // the other branch. Types other than VekClosedProfile all go there.
  if (type == VekClosedProfile) {
    if (!VekDemand(isClosed, "the outline is not closed")) return E_FAIL;
  } else {
    if (!VekDemand(!isClosed, "the line ends where it begins")) return E_FAIL;
    const char* const fault = FindFaultOfLine(pieces, type == VekOffsetSectionProfile);
    if (!VekDemand(!fault, fault)) return E_FAIL;
  }
  // A profile with turned pieces still succeeds. The value 1 tells the caller that its curves do
  // not all run the same way.
  diagnosis = turned ? kRunsToAndFro : VekDftGoodProfile;
  return S_OK;
}

// ---- Copies of curves ----

enum class Shape { Line, Circle, Other };

Shape ShapeOf(const VekI2DCurve_var& curve) {
  if (VekI2DLine_var(curve)) return Shape::Line;
  return VekI2DCircle_var(curve) ? Shape::Circle : Shape::Other;
}
// Looks at the class of the object itself, so a caller with a trimmed curve has to pass the basic
// curve beneath it.
Shape ShapeOf(VekCurve* curve) {
  if (dynamic_cast<VekLine*>(curve)) return Shape::Line;
  return dynamic_cast<VekCircle*>(curve) ? Shape::Circle : Shape::Other;
}

// The circle through three points; false when they lie on a line.
bool FindCircle(const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& c,
                VekMathPoint2D& center) {
  VekMathVector2D ab = b - a, ac = c - a;
  // Twice the cross product, which is four times the area of the triangle. For (0,0), (2,0) and
  // (0,2) it is 8, the vector below is (8,8), and the center becomes (1,1).
  double area = 2 * (ab ^ ac);
  // Points in a row, or two that coincide, would lead to a division by zero or nearly so.
  if (std::abs(area) < 1e-12) return false;
  center = a + VekMathVector2D(ac.GetY() * (ab * ab) - ab.GetY() * (ac * ac),
                               ab.GetX() * (ac * ac) - ac.GetX() * (ab * ab)) *
                   (1 / area);
  return true;
}

// Draws a curve that is known by its points, from 0 to 1. What was a circle stays one when it is seen
// face-on.
void Draw(const VekI2DWFFactory_var& sketch, Shape shape, const std::function<VekMathPoint2D(double)>& at) {
  // The function is called again for each point that is needed, so it has to give the same point
  // for the same ratio, already in the coordinates of the sketch.
  const double start[2] = {at(0).GetX(), at(0).GetY()}, end[2] = {at(1).GetX(), at(1).GetY()};
  if (shape == Shape::Line) {
    sketch->CreateLine(start, end);
    return;
  }
  VekMathPoint2D center;
  // The samples stop at 0.7 because on a full circle the point at 1 is the one at 0 again, and
  // three points would shrink to two. A circle seen edge-on gives points in a row and is drawn by
  // the sampling below.
  if (shape == Shape::Circle && FindCircle(at(0), at(0.35), at(0.7), center)) {
    double radius = center.DistanceTo(at(0));
    // Some circle passes through any three points that are not in a row, so a fourth one has to
    // confirm it. A circle seen at a slant is an ellipse and normally fails here.
    if (std::abs(center.DistanceTo(at(0.5)) - radius) <= VekGetDefaultTolerance().GetLength()) {
      const double middle[2] = {center.GetX(), center.GetY()};
      auto angleAt = [&](double ratio) {
        return std::atan2(at(ratio).GetY() - middle[1], at(ratio).GetX() - middle[0]);
      };
      // The sign of the cross product gives the sense of rotation. Even on a full circle the two
      // samples are just 36 degrees apart, so the sign is clear.
      bool clockwise = ((at(0.1) - center) ^ (at(0.2) - center)) < 0;
      // With both ends in one place the two angles would be equal, so a full circle is made
      // without them. A clockwise arc has its ends exchanged: one from 90 down to 0 degrees is
      // passed as 0 to 90.
      if (Touch(at(0), at(1)))
        sketch->CreateCircle(middle, radius);
      else
        sketch->CreateCircle(middle, radius, angleAt(clockwise ? 1 : 0), angleAt(clockwise ? 0 : 1));
      return;
    }
  }
  constexpr int kPieces = 64;
  std::vector<double> points;
  // Both ends are included, so 64 pieces make 65 points, stored as 130 numbers with x and y in
  // turn. The count handed over below is that of the points.
  for (int i = 0; i <= kPieces; ++i) {
    VekMathPoint2D point = at(double(i) / kPieces);
    points.push_back(point.GetX());
    points.push_back(point.GetY());
  }
  sketch->CreateCurve(kPieces + 1, points.data(), Touch(at(0), at(1)));
}

// The distance of the point from the plane is dropped, so points behind each other become the
// same.
VekMathPoint2D Flatten(const VekMathPlane& plane, const VekMathPoint& point) {
  double u = 0, v = 0;
  plane.Project(point, u, v);
  return {u, v};
}

}  // namespace

// ---- Is it a profile? ----

HRESULT VekDftGenModelToolbox::AnalyzeSketch(VekISketch* sketch, int, VekDftSectionProfileType type,
                                             int& diagnosis) {
  // A null sketch returns before the analysis, so diagnosis is then left unset.
  return sketch ? Analyse(PiecesOf(sketch), type, diagnosis) : E_INVALIDARG;
}

HRESULT VekDftGenModelToolbox::AnalyzeProfilePoints(const VekListValVekMathPoint2D& points, int,
                                                    const VekUnicodeString& type, int& diagnosis) {
  std::vector<ProfileCurve> pieces;
  // The list counts from 1. The points (0,0), (5,0) and (5,3) make two lines that meet at a right
  // angle, and fewer than two points make none, which the analysis refuses.
  for (int i = 2; i <= points.Size(); ++i) pieces.push_back({points[i - 1], points[i], true});
  // Any other name than the one for an offset section is treated as an aligned one.
  return Analyse(pieces,
                 type == "VekOffsetSectionProfile" ? VekOffsetSectionProfile : VekAlignedSectionProfile,
                 diagnosis);
}

HRESULT VekDftGenModelToolbox::AnalyseSketchWithLink(VekISketch* sketch, VekBaseUnknown* calloutView) {
  VekISketch_var view = calloutView;
  if (!sketch || !view) return E_INVALIDARG;
  VekMathPlane from = PlaneOf(sketch), seen = PlaneOf(view);
  std::vector<ProfileCurve> pieces = PiecesOf(sketch);
  // Each end goes from the sketch into space and from there into the plane of the view. A line
  // that points at the eye shrinks to one point there and is refused, however good the sketch is
  // in its own plane.
  for (ProfileCurve& piece : pieces)
    for (VekMathPoint2D* point : {&piece.start, &piece.end})
      *point = Flatten(seen, from.Eval(point->GetX(), point->GetY()));
  int diagnosis = 0;
  // The diagnosis is dropped, so a sketch whose lines had to be turned succeeds like any other.
  return Analyse(pieces, VekAlignedSectionProfile, diagnosis);
}

// ---- From 3D curves to a profile ----

// They stay where they are in space: the body may still have to be placed before it is seen in the view.
HRESULT VekDftGenModelToolbox::AnalyseBody(VekBody* body, VekBaseUnknown*, VekDftSectionProfileType type,
                                           const VekMathPlane*, VekGeoFactory& scratch,
                                           VekListPtrVekCurve& curves) {
  if (!body || body->GetDimension() != 1) return E_FAIL;

  struct Wire {
    VekCurve* curve;
    VekMathPoint start, end;
  };
  // The edges that have no place in the chain yet. Whatever is left here at the end was not
  // connected.
  std::vector<Wire> open;
  VekListPtrVekEdge edges;
  body->GetCells(1, edges);
  for (VekEdge* edge : edges) {
    VekCrvLimits limits;
    edge->GetLimits(limits);
    VekCurve* curve = edge->GetCurve();
    open.push_back({curve, curve->EvalPoint(limits.GetStart()), curve->EvalPoint(limits.GetEnd())});
  }
  auto touch = [](const VekMathPoint& a, const VekMathPoint& b) {
    return a.DistanceTo(b) <= VekGetDefaultTolerance().GetLength();
  };

  // From an end that no other edge shares; a closed wire starts anywhere.
  std::size_t first = 0;
  // Tries both ends of each edge against all the others. If no end is free, the chain starts at
  // the first edge, as it does for a closed profile.
  for (std::size_t i = 0; i < open.size() && type != VekClosedProfile; ++i)
    for (bool turn : {false, true}) {
      const VekMathPoint& end = turn ? open[i].end : open[i].start;
      bool shared = false;
      for (std::size_t k = 0; k < open.size(); ++k)
        shared |= k != i && (touch(open[k].start, end) || touch(open[k].end, end));
      if (shared) continue;
      // The free end has to become the start, since the chain below grows from the end of each
      // wire.
      if (turn) std::swap(open[i].start, open[i].end);
      first = i;
      // The break leaves just the inner loop; this makes the outer one stop as well.
      i = open.size() - 1;
      break;
    }
  while (!open.empty()) {
    // A copy, because the erase that follows moves the elements of the vector.
    Wire wire = open[first];
    open.erase(open.begin() + first);
    // Straight pieces are made anew, in the direction of the chain.
    curves.Append(dynamic_cast<VekLine*>(wire.curve->GetBasicCurve())
                      ? static_cast<VekCurve*>(scratch.CreateLine(wire.start, wire.end, nullptr))
                      : wire.curve);
    auto next = std::find_if(open.begin(), open.end(), [&](const Wire& other) {
      return touch(other.start, wire.end) || touch(other.end, wire.end);
    });
    if (next == open.end()) break;
    // The edge was found by either of its ends. If it is the far one that touches, the edge is
    // turned so that its end leads on.
    if (!touch(next->start, wire.end)) std::swap(next->start, next->end);
    first = next - open.begin();
  }
  // Fails for a body without edges, and for one with a gap or a branch that leaves edges over. The
  // list may by then hold part of the chain, so it is of use only after success.
  return open.empty() && curves.Size() ? S_OK : E_FAIL;
}

HRESULT VekDftGenModelToolbox::Copy3DProfileInSketch(VekISketch* source,
                                                     const VekMathTransformation& transformation,
                                                     VekDftSectionProfileType, VekISketch* sketch) {
  VekI2DWFFactory_var target = sketch;
  if (!source || !target) return E_INVALIDARG;
  // The target is emptied before the source is read, so the two must be different sketches.
  EraseMultiSketch(sketch);
  VekMathPlane from = PlaneOf(source), to = PlaneOf(sketch);
  for (const VekI2DCurve_var curve : CurvesOf(source)) {
    double start = 0, end = 0;
    curve->GetParamRange(&start, &end);
    // The ratio is spread over the curve's own range: from 2 to 6, a ratio of 0.25 gives 3. The
    // point is then lifted into space, transformed there, and flattened onto the target's plane.
    Draw(target, ShapeOf(curve), [&](double ratio) {
      double point[2] = {};
      curve->EvalPoint(start + ratio * (end - start), point);
      return Flatten(to, transformation * from.Eval(point[0], point[1]));
    });
  }
  return S_OK;
}

// Adds to what the sketch already holds, unlike Copy3DProfileInSketch. A caller that wants nothing
// else in it has to erase first.
HRESULT VekDftGenModelToolbox::CopyMultiCurveProfileInSketch(const VekListPtrVekCurve& curves,
                                                             VekBaseUnknown*,
                                                             const VekMathTransformation& transformation,
                                                             VekISketch* sketch,
                                                             const VekMathPlane* support) {
  VekI2DWFFactory_var target = sketch;
  if (!target || !curves.Size()) return E_INVALIDARG;
  VekMathPlane to = support ? *support : PlaneOf(sketch);
  for (VekCurve* curve : curves) {
    VekCrvLimits limits;
    curve->GetLimits(limits);
    VekCurve* basic = curve->GetBasicCurve();
    // The basic curve tells the shape, but the points come from the curve itself within its
    // limits, so that a trimmed circle is drawn as an arc.
    Draw(target, ShapeOf(basic), [&](double ratio) {
      return Flatten(to, transformation * curve->EvalPoint(limits.GetParam(ratio)));
    });
  }
  return S_OK;
}

HRESULT VekDftGenModelToolbox::EraseMultiSketch(VekISketch* sketch) {
  VekListValVekI2DWFGeometry_var elements;
  if (!sketch) return E_INVALIDARG;
  sketch->GetComponents("VekI2DWFGeometry", elements);
  // What ties them would stay behind, and tie nothing.
  VekListValVekBaseUnknown_var within, across;
  // The constraints are looked up through the elements, so this has to happen while those still
  // exist.
  if (VekI2DConstraintAnalysis_var analysis = sketch) analysis->Analyse(elements, within, across);
  for (const VekListValVekBaseUnknown_var* constraints : {&within, &across})
    for (const VekBaseUnknown_var& constraint : *constraints)
      VekDibProtectedServices::DeleteSpecAndConnection(constraint);
  for (const VekI2DWFGeometry_var& element : elements)
    VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(element));
  return S_OK;
}

// ---- Views that belong together ----

// The view's own horizontal, as the view shows it that the profile was drawn in.
HRESULT VekDftGenModelToolbox::GetOrientationAccordingToProfile(VekBaseUnknown* view, double& angle) {
  // A view with both a section and a projection follows the section. The angle is written only on
  // success.
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  VekISection_var section = parameters->GetSection();
  VekIProjection_var projection = parameters->GetProjection();
  VekIView_var drawnIn;
  if (section)
    drawnIn = section->GetCalloutView();
  else if (projection)
    drawnIn = projection->GetCalloutView();
  VekMathVector2D horizontal;
  if (!drawnIn || FAILED(VekDftGenCoordConvertor(drawnIn).SpaceToView(
                      VekMathVector(parameters->GetProjectionPlane().GetFirstDirection()), horizontal)))
    return E_FAIL;
  // A profile that runs towards the eye has no direction there.
  if (horizontal.Norm() < VekGetDefaultTolerance().GetLength()) return E_FAIL;
  // Lies between -pi and pi. A horizontal that the other view shows as (0,1) gives pi/2.
  angle = std::atan2(horizontal.GetY(), horizontal.GetX());
  return S_OK;
}

HRESULT VekDftGenModelToolbox::GetViewsLinkedByPosition(VekIGenerSpec* view,
                                                        VekListValVekISpecObject_var& views) {
  const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view);
  if (!makeUp) return E_FAIL;
  // Adds to the end of the list without looking for views that are already in it.
  for (const VekIDftViewMakeUp_var linked : VekListLinkedByPosition(makeUp))
    if (linked) views.Append(linked->GetView());
  return S_OK;
}

HRESULT VekDftGenModelToolbox::GetResultingView(VekIDrwCallout* callout, VekIView** view) {
  // A null callout leaves this null, so the loop does not run and the call fails without touching
  // the result.
  VekISpecObject_var viewOperator = callout ? callout->GetFeature() : VekISpecObject_var();
  // Break lines lie one level deeper than other operators.
  for (VekISpecObject_var father = viewOperator; father; father = father->GetFather())
    if (VekIView_var found = father) return found.GiveTo(view);
  return E_FAIL;
}

HRESULT VekDftGenModelToolbox::ChangeProjectionPlaneEnabled(VekBaseUnknown*, bool& enabled) {
  enabled = true;
  return S_OK;
}

HRESULT VekDftGenModelToolbox::FindDetailBE(VekIGenerSpec* view, VekMathBox2D& box) {
  VekIDetail_var detail = view ? view->GetDetail() : VekISpecObject_var();
  VekISketch_var profile = detail ? detail->GetSketch() : VekISketch_var();
  if (!profile) return E_FAIL;
  VekMathPlane drawnOn = PlaneOf(profile);
  VekDftGenCoordConvertor convertor(view);
  // Starts from an empty box, so what the caller had in it does not count, and an empty one at the
  // end means that no curve had a box.
  box = VekMathBox2D();
  for (const IDMCurve2D_var curve : CurvesOf(profile)) {
    double low[2], high[2];
    if (FAILED(curve->GetBoundingBox(low, high))) continue;
    // All four corners are needed because the view may be turned against the sketch. Turned by 45
    // degrees, the corners (0,0) and (2,2) land on one vertical line, and only the other two give
    // the box its width. The result encloses the profile but may be larger than it.
    for (double x : {low[0], high[0]})
      for (double y : {low[1], high[1]}) {
        VekMathPoint2D corner;
        convertor.SpaceToView(drawnOn.Eval(x, y), corner);
        box.AddPoint(corner);
      }
  }
  return box.IsEmpty() ? E_FAIL : S_OK;
}

bool VekDftGenModelToolbox::IsAFilletSurface(VekSurface* surface) {
  return VekFilletSurface_var(surface) ? true : false;
}

// ---- Callouts of broken views ----

HRESULT VekDftGenModelToolbox::IsCurrentProfileValid(VekBaseUnknown* view,
                                                     const VekListValVekMathPoint2D& points, int& status,
                                                     VekMathTransformation2D** transformation, int, int, int,
                                                     VekRep** rep) {
  if (transformation) *transformation = nullptr;
  if (rep) *rep = nullptr;
  // Without a segment there is nothing that a break could hide, so fewer than two points end up as
  // plain and not as unseen.
  bool isWhole = true, isSeen = points.Size() < 2;
  for (int i = 1; i < points.Size(); ++i) {
    const VekSeenOfSegment seen = VekFindSeenOfSegment(view, points[i], points[i + 1]);
    isWhole &= seen == VekSeenOfSegment::kAll;
    isSeen |= seen != VekSeenOfSegment::kNothing;
  }
  // Later lines override earlier ones. One segment seen in full and one not at all make the
  // profile broken, and it is unseen only if nothing is left of any segment.
  status = VekProfileBroken;
  if (isWhole) status = VekProfilePlain;
  if (!isSeen) status = VekProfileUnseen;
  return S_OK;
}
bool VekDftGenModelToolbox::CheckPerpendicularityRule(VekBaseUnknown* view, const VekMathLine2D& line,
                                                      const VekUnicodeString&, int, int& m, int& k) {
  const VekSeenOfSegment seen = VekFindSeenOfSegment(view, line.GetOrigin(), line.Eval(1));
  m = 0;
  // Stays 0 both for a segment seen in full and for one that is wholly hidden; the returned value
  // tells these two apart.
  k = seen == VekSeenOfSegment::kPart ? 1 : 0;
  return seen == VekSeenOfSegment::kAll;
}
// Clipping leaves what is seen of every segment.
bool VekDftGenModelToolbox::CheckEvenNumberedRule(VekBaseUnknown*, const VekMathPoint2D&,
                                                  const VekMathPoint2D&) {
  return true;
}
HRESULT VekDftGenModelToolbox::IsBreakOutProfileValid(VekBaseUnknown*, VekISketch*, int& profileType,
                                                      VekMathTransformation2D** transformation, int,
                                                      VekRep** rep) {
  // Accepts any profile without reading it, and clears the two optional results so that callers
  // find null there.
  profileType = 0;
  if (transformation) *transformation = nullptr;
  if (rep) *rep = nullptr;
  return S_OK;
}

// ---- Toolbox of generative views ----

HRESULT VekDftGenViewServices::IsPlanarFacePerpendicularToGenView(VekBaseUnknown* face, VekBaseUnknown* view,
                                                                  bool& perpendicular,
                                                                  VekMathVector& normal) {
  VekIDrwGenerativeToolBox_var toolbox;
  VekOmbObjectInContext_var inContext = face;
  VekIDftView_var drawn = view;
  if (HRESULT rc = VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()); FAILED(rc)) return rc;
  unsigned char answer = 0;
  VekMathDirection direction;
  HRESULT rc = toolbox->IsPlanarFacePerpendicularToGenView(inContext, drawn, &answer, &direction);
  // Both results are written after this point, so on failure the caller's values stay as they
  // were.
  if (FAILED(rc)) return rc;
  perpendicular = answer;
  normal = direction;
  return rc;
}
