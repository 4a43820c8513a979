// Operators that were changed show in red what the next update of their view will do: on the screen alone.
#include <cmath>

#include "interfaces/callout_profile.h"
#include "interfaces/operator_place.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/objects.h"
#include "view_spec/drawn_profile.h"
#include "visualisation/marked_break.h"

namespace {

using Points = std::vector<VekMathPoint2D>;

// The corners go in as pairs of floats, x before y, while the count handed over is that of the
// corners: 4 corners make 8 floats and a count of 4.
void AddPolygon(Vek2DBagRep& bag, const Points& corners, int thickness = 1) {
  std::vector<float> xy;
  for (const VekMathPoint2D& corner : corners) {
    xy.push_back(static_cast<float>(corner.GetX()));
    xy.push_back(static_cast<float>(corner.GetY()));
  }
  Vek2DPolygonRep* polygon = Vek2DPolygonRep::CreateRep(xy.data(), static_cast<int>(corners.size()), 0);
  polygon->SetThickness(thickness);
  bag.AddChild(polygon);
}
void AddLine(Vek2DBagRep& bag, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  const float start[] = {static_cast<float>(from.GetX()), static_cast<float>(from.GetY())},
              end[] = {static_cast<float>(to.GetX()), static_cast<float>(to.GetY())};
  bag.AddChild(Vek2DLineRep::CreateRep(start, end));
}
// Both lists must be equally long, as only the first is measured. Callers get there by building
// both from the same corners.
void AddLinesBetween(Vek2DBagRep& bag, const Points& from, const Points& to) {
  for (std::size_t i = 0; i < from.size(); ++i) AddLine(bag, from[i], to[i]);
}

// A broken view shows its parts moved together, and so what is drawn in them.
VekMathPoint2D PlaceIn(const VekIView_var& view, VekMathPoint2D point) {
  // The point goes in as a copy because the same variable takes the result; otherwise it could
  // change while it is still being read.
  GetPointInBrokenView(view, VekMathPoint2D(point), point);
  return point;
}
Points PlaceIn(const VekIView_var& view, Points points) {
  for (VekMathPoint2D& point : points) point = PlaceIn(view, point);
  return points;
}

// ---- One function for each kind: null when something is missing ----

Vek2DBagRep* PreviewBreak(const VekISpecObject_var& feature) {
  // Null for a break that is not whole, so that BuildRep falls back to its empty node. The sides
  // are drawn where MarkedBreak has them, without going through PlaceIn.
  const MarkedBreak marked(feature);
  if (!VekAssert(marked.IsWhole())) return nullptr;
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  for (const MarkedBreak::Side& side : marked.sides) AddLine(*bag, side.from, side.to);
  return bag;
}

// A frame of one curve is drawn as a full circle; one of several becomes a polygon through the
// start points of its curves, so each curve's end is taken to be the start of the next.
Vek2DBagRep* PreviewDetail(const VekISpecObject_var& feature) {
  const VekIView_var view = feature->GetFather();
  const DetailFrame frame = ReadDetailFrame(feature, view);
  const bool isOne = frame.curves.size() == 1;
  // Only the single curve needs a radius above zero, since the polygon never reads it.
  if (!VekAssert(!frame.curves.empty()) || !VekAssert(!isOne || frame.curves[0].radius > 0)) return nullptr;
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  if (isOne) {
    const DetailFrame::Curve& circle = frame.curves[0];
    // Only the centre is moved with its part of a broken view; the radius stays as it was read.
    const VekMathPoint2D place = PlaceIn(view, circle.center);
    const float center[] = {static_cast<float>(place.GetX()), static_cast<float>(place.GetY())};
    bag->AddChild(Vek2DArcCircleRep::CreateRep(center, static_cast<float>(circle.radius), 0,
                                               static_cast<float>(2 * VekPI)));
    return bag;
  }
  Points corners;
  for (const DetailFrame::Curve& curve : frame.curves) corners.push_back(curve.start);
  AddPolygon(*bag, PlaceIn(view, corners));
  return bag;
}

// Corners stand 5 degrees apart: i = 18 is at 90 degrees and gives (x, y + radius), i = 71 is at
// 355, so the first is not repeated. Points, unlike an arc, can be projected one by one, also
// where the circle is seen at a slant. Empty when there is no circle or it can't be read.
Points TraceCircle(const IDMCircle2D_var& circle) {
  constexpr int kCorners = 72;
  double center[2], radius = 0;
  if (!circle || FAILED(circle->GetCenterAndRadius(center, &radius))) return {};
  Points points;
  for (int i = 0; i < kCorners; ++i) {
    const double angle = 2 * VekPI * i / kCorners;
    points.emplace_back(center[0] + radius * std::cos(angle), center[1] + radius * std::sin(angle));
  }
  return points;
}

// Takes the start of each curve only, so the order of the list is the order of the outline. A
// curve that gives no end points is skipped, and its neighbours are joined directly.
Points ListCorners(const VekListValVekI2DWFGeometry_var& curves) {
  Points corners;
  double start[2], end[2];
  for (const VekI2DCurve_var curve : curves)
    if (curve && SUCCEEDED(curve->GetEndPoints(start, end))) corners.emplace_back(start[0], start[1]);
  return corners;
}

// The prism that is taken away, between its two planes; seen along its edges, its outline is all.
Vek2DBagRep* PreviewBreakout(const VekIDftGenBreakOut_var& breakout) {
  constexpr int kWide = 2;
  VekIView_var view = VekISpecObject_var(breakout)->GetFather();
  VekIGenerSpec_var parameters = view;
  const VekISketch_var sketch = FindProfile(breakout);
  VekListValVekI2DWFGeometry_var curves;
  if (!sketch || !VekAssert(parameters) || FAILED(sketch->GetComponents("VekI2DCurve", curves)))
    return nullptr;
  // The sketch has its points in the two directions of this plane; Eval needs it to lift them into
  // space.
  const VekMathPlane drawnIn = *VekGetSketchPlane(sketch);
  VekMathPlane planes[2];
  breakout->GetPlanes(&planes[0], &planes[1]);
  const VekDftGenCoordConvertor convertor(view);
  Points outlines[2];
  // A single curve is taken for a circle, as it has no other corners to give. The list counts from
  // 1, hence curves[1] below.
  const bool isRound = curves.Size() == 1;
  // Each sketch point is lifted into space, projected onto both planes and turned into view
  // coordinates. Both outlines thus get one point per turn, and point i of one lies opposite point
  // i of the other, which AddLinesBetween relies on.
  for (const VekMathPoint2D& point : isRound ? TraceCircle(curves[1]) : ListCorners(curves)) {
    const VekMathPoint corner = drawnIn.Eval(point.GetX(), point.GetY());
    for (int i : {0, 1}) convertor.SpaceToView(planes[i].Project(corner), outlines[i].emplace_back());
  }
  // This comes after the projection, since the parts of a broken view are moved in view
  // coordinates.
  for (Points& outline : outlines) outline = PlaceIn(view, outline);
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  AddPolygon(*bag, outlines[0], kWide);
  // A line of sight at right angles to both sketch directions runs along the normal of the sketch.
  // With directions (1,0,0) and (0,1,0), sight (0,0,1) ends here with one outline, while sight
  // (1,0,0) goes on to the second.
  const VekMathVector sight = parameters->GetProjectionPlane().GetNormal();
  if (sight.IsOrthogonal(drawnIn.GetFirstDirection()) && sight.IsOrthogonal(drawnIn.GetSecondDirection()))
    return bag;
  AddPolygon(*bag, outlines[1], kWide);
  // Joining the outlines of a circle would draw 72 lines, one for each traced point, where there
  // is no edge.
  if (!isRound) AddLinesBetween(*bag, outlines[0], outlines[1]);
  return bag;
}

// A box that is seen along one of its edges shows one face.
Vek2DBagRep* PreviewBox(const VekIDftGenBox3D_var& box) {
  int type = 0, mode = 0;
  VekMathPoint corners[4];
  VekIView_var view = VekISpecObject_var(box)->GetFather();
  VekIGenerSpec_var parameters = view;
  // Only type 0 is drawn. The first of the four points is the corner that the three edges start
  // from, and the others are the far ends of those edges.
  box->GetClippingTypeAndMode(type, mode);
  if (type != 0 || FAILED(box->GetCuboidPoints(&corners[0], &corners[1], &corners[2], &corners[3], 0)) ||
      !VekAssert(parameters))
    return nullptr;
  const VekDftGenCoordConvertor convertor(view);
  const VekMathVector sight = parameters->GetProjectionPlane().GetNormal();
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  VekMathPoint2D corner;
  convertor.SpaceToView(corners[0], corner);
  VekMathVector2D edges[3];
  bool isFlat[3];
  // The edges are converted as vectors, so that they can be added to the converted corner. The
  // product with the sight tells how far an edge runs in depth: for sight (0,0,1), edge (30,0,0)
  // gives 0 and is flat, edge (0,0,50) gives 50 and is not.
  for (int i = 0; i < 3; ++i) {
    const VekMathVector edge = corners[i + 1] - corners[0];
    convertor.SpaceToView(edge, edges[i]);
    isFlat[i] = std::abs(sight * edge) <= tolerance;
  }
  // Goes round the face so that the polygon does not cross itself: corner (0,0) with edges (4,0)
  // and (0,3) gives (0,0), (4,0), (4,3), (0,3).
  const auto face = [&](int first, int second) {
    return Points{corner, corner + edges[first], corner + edges[first] + edges[second],
                  corner + edges[second]};
  };
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  // When two edges are flat the third runs along the sight, and the face between the two covers
  // the opposite one. If edges 0 and 2 are flat, face(0, 2) is drawn.
  for (const auto& [first, second] : {std::pair(0, 1), std::pair(0, 2), std::pair(1, 2)})
    if (isFlat[first] && isFlat[second]) {
      AddPolygon(*bag, PlaceIn(view, face(first, second)));
      return bag;
    }
  // Otherwise all twelve edges are drawn: two faces of four and four lines between them. The far
  // face must be shifted before PlaceIn, because a broken view may move each point by a different
  // amount.
  Points near = face(0, 1), far = near;
  for (VekMathPoint2D& point : far) point += edges[2];
  near = PlaceIn(view, near);
  far = PlaceIn(view, far);
  AddPolygon(*bag, near);
  AddPolygon(*bag, far);
  AddLinesBetween(*bag, near, far);
  return bag;
}

}  // namespace

// ---- The representation ----

class VekEDftGenSpecsVisu : public VekExtFeatureVisu {
  VEK_COMPONENT(VekEDftGenSpecsVisu, VekExtIVisu)
 public:
  // The highlight is kept by this object between selections, so it has to go with it.
  ~VekEDftGenSpecsVisu() override { DropHighlight(); }
  VekRep* BuildRep() override;
  // What it is made of may lie in other features, and change without it.
  VekRep* GetRep() override {
    // Renewing is also needed when nothing is changed any more but the last drawing showed a
    // change, or the red would stay. While a change lasts it is drawn anew each time, as the
    // change itself may have grown.
    if (GiveRep() && (showsChange_ || IsChanged())) Renew();
    return VekExtFeatureVisu::GetRep();
  }
  HRESULT BuildRepPath(VekPathElement& path, VekRepPath& reps) override;
  HRESULT BuildHighlightLook(VekPathElement& path, VekRepPath& reps) override;

 private:
  // `changed`: what the next update will do; else what the operator does.
  Vek2DBagRep* BuildPreview(bool changed);
  bool IsChanged() { return HasChangedSinceDrawn(GetImpl(0)); }
  bool WaitsForUpdate();
  VekRep* FindBreakCalloutRep();
  // The pointer is cleared because both the next highlight and the destructor come here, and a
  // second Destroy would hit a representation that is gone.
  void DropHighlight() {
    if (highlight_) highlight_->Destroy();
    highlight_ = nullptr;
  }

  // What IsChanged said at the last BuildRep, even if no preview could be drawn then.
  bool showsChange_ = false;
  VekRep* highlight_ = nullptr;  // as it was shown last
};
VEK_EXTENSION(VekEDftGenSpecsVisu, VekDataExtension, "BrokenLines", "Detail", "QuickDetail", "DrwBreakOut",
              "DrwBox3D", "Section", "Projection", "DrwGen3DClipping")
VEK_ANSWERS(VekEDftGenSpecsVisu, VekI2DGeoVisu)

Vek2DBagRep* VekEDftGenSpecsVisu::BuildPreview(bool changed) {
  // A break has no preview of its own unless it is changed; its highlight comes from its callout
  // instead. Nothing is drawn either while the view waits for its update.
  if (VekIDrwBrokenLines_var(GetImpl(0)))
    return changed && !WaitsForUpdate() ? PreviewBreak(GetImpl(0)) : nullptr;
  // A changed detail is drawn only if IsClipping answers exactly S_OK, so another success code
  // counts as no. For the highlight it is drawn without asking.
  if (VekIDetail_var detail = GetImpl(0))
    return !changed || detail->IsClipping() == S_OK ? PreviewDetail(detail) : nullptr;
  if (VekIDftGenBreakOut_var breakout = GetImpl(0)) return PreviewBreakout(breakout);
  if (VekIDftGenBox3D_var box = GetImpl(0)) return PreviewBox(box);
  return nullptr;
}

// The frame of the view says so then.
bool VekEDftGenSpecsVisu::WaitsForUpdate() {
  VekIDftGenViewSimplifiedUpdate_var delayed = MarkedBreak(GetImpl(0)).generated;
  bool isSimplified = false;
  // A view that can't be asked, or fails to answer, counts as not waiting, and the break is then
  // shown.
  return delayed && SUCCEEDED(delayed->IsASimplifiedView(&isSimplified)) && isSimplified;
}

// The state is noted before anything is drawn, because GetRep compares with it at the next call.
VekRep* VekEDftGenSpecsVisu::BuildRep() {
  showsChange_ = IsChanged();
  if (Vek2DBagRep* preview = showsChange_ ? BuildPreview(true) : nullptr) {
    // The lines and polygons in the bag got no colour of their own; opaque red is set once here
    // and handed down to them.
    preview->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
    preview->SetColorRGBA(255, 0, 0, 255);
    return preview;
  }
  // An empty node instead of null gives GetRep something to renew once a change comes.
  Vek2DCustomRep* nothing = Vek2DCustomRep::CreateRep();
  nothing->SetPickMode(1);
  return nothing;
}

// ---- When it is selected ----

VekRep* VekEDftGenSpecsVisu::FindBreakCalloutRep() {
  // Looks through the callouts of the marked view for the one whose feature is these break lines.
  // Null when the view is missing or no callout belongs to them.
  const MarkedBreak marked(GetImpl(0));
  if (!VekAssert(marked.view)) return nullptr;
  for (const VekISpecObject_var& callout : marked.view->GetCallouts()) {
    VekIDrwBreakViewCallout_var mark = callout;
    VekI2DGeoVisu_var shown = callout;
    if (mark && shown && mark->GetFeature() == marked.lines) return shown->GiveRep();
  }
  return nullptr;
}

HRESULT VekEDftGenSpecsVisu::BuildRepPath(VekPathElement& path, VekRepPath& reps) {
  // Broken lines are found on the screen through their callout, so the path leads to its
  // representation and not to their own.
  if (!VekIDrwBrokenLines_var(GetImpl(0))) return VekExtFeatureVisu::BuildRepPath(path, reps);
  reps.AddRep(FindBreakCalloutRep());
  return S_OK;
}

HRESULT VekEDftGenSpecsVisu::BuildHighlightLook(VekPathElement& path, VekRepPath& reps) {
  // The former highlight goes first on every way through, also when the operator has changed since
  // and the base class takes over.
  DropHighlight();
  if (IsChanged()) return VekExtFeatureVisu::BuildHighlightLook(path, reps);
  if (VekIDrwBrokenLines_var(GetImpl(0))) {
    reps.AddRep(FindBreakCalloutRep());
    return S_OK;
  }
  // These are drawn as they now work, without the red of a change. The result is kept in
  // highlight_, as it is not the representation that BuildRep made and must be destroyed
  // separately.
  if (VekIDetail_var(GetImpl(0)) || VekIDftGenBreakOut_var(GetImpl(0)) || VekIDftGenBox3D_var(GetImpl(0))) {
    highlight_ = BuildPreview(false);
    reps.AddRep(highlight_);
    return S_OK;
  }
  // For the other operators the representation of their father lights up; without one there is
  // nothing to show, and the call fails.
  VekI2DGeoVisu_var father = VekISpecObject_var(GetImpl(0))->GetFather();
  if (!VekAssert(father)) return E_UNEXPECTED;
  reps.AddRep(father->GiveRep());
  return S_OK;
}

// ---- Whom it hears ----

// A sketch that is only a profile in the making tells it nothing.
class VekEDrwOperatorME : public VekExtIModelEvents {
  VEK_COMPONENT(VekEDrwOperatorME, VekExtIModelEvents)
 public:
  void ConnectTo(VekBaseUnknown* child) override {
    // A child that is no view leaves this null and is connected as usual; a view is left out only
    // when its type is that of a profile sketch.
    VekIView_var view = child;
    if (!view || view->GetViewType() != VekDrwProfileSketch) VekExtIModelEvents::ConnectTo(child);
  }
};
// The same eight types as for VekEDftGenSpecsVisu above, so that what is drawn and what is heard
// belong to the same features.
VEK_EXTENSION(VekEDrwOperatorME, VekDataExtension, "Detail", "QuickDetail", "BrokenLines", "DrwBreakOut",
              "DrwBox3D", "Section", "Projection", "DrwGen3DClipping")
VEK_ANSWERS(VekEDrwOperatorME, VekIModelEvents)
