// How marks of details are drawn: a frame, closed with a leader to its letter, or open where the letter
// stands.
#include "interfaces/callout_profile.h"
#include "interfaces/view_request.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "visualisation/callout_visu.h"
#include "visualisation/mark_trace.h"

// BuildCalloutGeometry reads the frame from the operator and draws it curve by curve. AddCurve
// returns the arc it drew, and AddArrowheads needs that same arc to find the two ends of the
// opening. The letter, with the lines of AddArrows if it has them, is built apart and added last.
class VekDrwDetailCalloutVisu : public VekExtIVisuCallout {
  VEK_COMPONENT(VekDrwDetailCalloutVisu, VekExtIVisuCallout)
 protected:
  HRESULT BuildCalloutGeometry(const Drawing& drawing) override;
  bool IsProfileOutOfPlane(const VekMathPlane& plane) override;

 private:
  ArcTrace AddCurve(const Drawing& drawing, const DetailFrame& frame, const DetailFrame::Curve& curve);
  void AddArrows(const Drawing& drawing, Vek2DBagRep& group);
  void AddArrowheads(const Drawing& drawing, const DetailFrame::Curve& circle, const ArcTrace& arc);
};
VEK_EXTENSION(VekDrwDetailCalloutVisu, VekDataExtension, "DrwDetailCallout")
VEK_ANSWERS(VekDrwDetailCalloutVisu, VekI2DGeoVisu)
VEK_ANSWERS(VekDrwDetailCalloutVisu, VekIDrwPrintable)

HRESULT VekDrwDetailCalloutVisu::BuildCalloutGeometry(const Drawing& drawing) {
  VekIDrwDetailCallout_var callout = GetImpl(0);
  const DetailFrame frame = ReadDetailFrame(drawing.viewOperator, drawing.parent);
  // This comes before the mode is looked at, so a frame without curves fails even while its
  // profile is being drawn.
  if (frame.curves.empty()) return E_FAIL;
  const int mode = callout->GetVisibilityMode();
  if (mode < 0) return S_OK;  // its profile is being drawn
  for (const DetailFrame::Curve& curve : frame.curves) {
    const ArcTrace arc = AddCurve(drawing, frame, curve);
    // A radius above 0 tells a circle from a straight segment, whose empty trace has no ends to
    // carry arrowheads.
    if (curve.radius > 0 && mode == kArrowheadMark) AddArrowheads(drawing, curve, arc);
  }
  // Letter and arrows share a bag of their own, so that one translation by the frame's reference
  // point moves them together.
  Vek2DBagRep* letter = Vek2DBagRep::CreateRep();
  AddElement(drawing, *letter, callout->GetText1());
  if (mode == kLeaderMark && VekIDrwSimpleText_var(callout->GetText1())) AddArrows(drawing, *letter);
  TranslateBagRepWithPoint(letter, frame.GetReference(), drawing.parent);
  drawing.bag->AddChild(letter);
  return S_OK;
}

// Answers what was drawn of a circle. In a broken view it stays whole, and moves with its center.
ArcTrace VekDrwDetailCalloutVisu::AddCurve(const Drawing& drawing, const DetailFrame& frame,
                                           const DetailFrame::Curve& curve) {
  VekIDrwDetailCallout_var callout = GetImpl(0);
  const VekGraphicAttributeSet look =
      drawing.pen.GetLine(callout->GetProfileThickness(), callout->GetProfileLinetype());
  // Breaks of the parent view can cut a segment into several pieces, and each becomes a line of
  // its own. Written as a negation, the test also sends a radius that is not a number this way.
  if (!(curve.radius > 0)) {
    for (const auto& [from, to] : VekClipSegmentInBrokenView(drawing.parent, curve.start, curve.end).pieces)
      AddLine(*drawing.bag, from, to, look);
    return {};
  }
  const ArcTrace arc = TraceArc(frame, curve, callout->GetVisibilityMode(), GetScale());
  VekMathPoint2D center;
  GetPointInBrokenView(drawing.parent, curve.center, center);
  const float middle[] = {static_cast<float>(center.GetX()), static_cast<float>(center.GetY())};
  Vek2DArcCircleRep* rep = Vek2DArcCircleRep::CreateRep(
      middle, static_cast<float>(curve.radius), static_cast<float>(arc.start), static_cast<float>(arc.end));
  rep->SetGraphicAttributeSet(look);
  drawing.bag->AddChild(rep);
  return arc;
}

// They touch the circle where it opens, and point into the opening.
void VekDrwDetailCalloutVisu::AddArrowheads(const Drawing& drawing, const DetailFrame::Curve& circle,
                                            const ArcTrace& arc) {
  VekIDrwDetailCallout_var callout = GetImpl(0);
  VekIDrwMarkupArrow_var start = callout->GetStartArrow(), end = callout->GetEndArrow();
  if (!start || !end) return;
  VekMathPoint2D center;
  GetPointInBrokenView(drawing.parent, circle.center, center);
  // `turn` sets which way along the tangent a head points. Take an arc from 0 to 270 degrees about
  // the origin with radius 5: its start is at (5, 0) with direction (0, -1), its end at (0, -5)
  // with direction (1, 0), so both point into the missing quarter.
  for (const auto& [angle, turn] : {std::pair(arc.start, 1), std::pair(arc.end, -1)}) {
    const VekMathVector2D out(std::cos(angle), std::sin(angle));
    const VekMathPoint2D tip = center + out * circle.radius;
    const float position[] = {static_cast<float>(tip.GetX()), static_cast<float>(tip.GetY())},
                direction[] = {static_cast<float>(turn * out.GetY()), static_cast<float>(-turn * out.GetX())};
    // The head length is divided by the scale to keep its size on paper: 3 at a scale of 0.5
    // becomes 6 in the view.
    Vek2DArrowSymbolRep* head = Vek2DArrowSymbolRep::CreateRep(
        position, direction, static_cast<float>(start->GetHeadLength() / GetScale()),
        static_cast<float>(start->GetHeadAngle()), end->GetHeadType(), 1);
    drawing.pen.ApplyTo(*head);
    drawing.bag->AddChild(head);
  }
}

// Instead of a leader, letters of old drawings have two arrows: one from the frame, and a level line that
// goes on from its start.
void VekDrwDetailCalloutVisu::AddArrows(const Drawing& drawing, Vek2DBagRep& group) {
  VekIDrwDetailCallout_var callout = GetImpl(0);
  VekIDrwMarkupArrow_var start = callout->GetStartArrow(), end = callout->GetEndArrow();
  if (!start || !end) return;
  // Angles come in degrees. The result is the vector from an arrow's start to its point.
  const auto run = [](VekIDrwMarkupArrow& arrow) {
    const double angle = arrow.GetAngle() * VekPI / 180;
    return VekMathVector2D(std::cos(angle), std::sin(angle)) * arrow.GetLength();
  };
  double x = 0, y = 0;
  start->GetPoint(x, y);
  // Going back from the first arrow's point gives its start. With point (10, 20), angle 90 and
  // length 5 that is (10, 15); a second arrow of angle 0 and length 8 then gives the line from
  // (10, 15) to (18, 15).
  const VekMathPoint2D bend = VekMathPoint2D(x, y) - run(*start);
  AddLine(group, bend, bend + run(*end), drawing.pen.GetLine(start->GetThickness(), 1));
  AddElement(drawing, group, start);
}

// ---- Details of sections ----

static SectionProfile ReadCut(const VekIGenerSpec_var& parameters) {
  // A view that is no section, or no view at all, answers an empty profile.
  VekISection_var section = parameters ? parameters->GetSection() : VekISpecObject_var();
  return section ? ReadSectionProfile(section) : SectionProfile();
}

// Or the parent view was cut elsewhere since: the detail then shows something else.
bool VekDrwDetailCalloutVisu::IsProfileOutOfPlane(const VekMathPlane& plane) {
  if (VekExtIVisuCallout::IsProfileOutOfPlane(plane)) return true;
  VekISpecObject_var callout = GetImpl(0);
  const VekISpecObject_var detail = VekIDrwCallout_var(callout)->GetFeature();
  const SectionProfile shown = ReadCut(callout->GetFather());
  // When the view that shows the mark is no section, the test of the plane alone decides.
  if (shown.segments.empty()) return false;
  const SectionProfile own = ReadCut(detail->GetFather());
  const std::vector<VekMathPoint> a = shown.GetPoints(), b = own.GetPoints();
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  // Both ranges are given with their ends, so profiles with different numbers of points count as
  // different instead of being read past the shorter one. The order of the points matters, too.
  return shown.unfolding != own.unfolding || !std::equal(a.begin(), a.end(), b.begin(), b.end(),
                                                         [&](const VekMathPoint& p, const VekMathPoint& q) {
                                                           return p.SquareDistanceTo(q) <= tolerance;
                                                         });
}
