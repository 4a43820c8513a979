/*
 * Replaces marks by plain lines, circles, arrows and texts of the view, which no longer depend on
 * what was marked. Sections, projections and details first leave edition and are built again, so
 * that the geometry read afterwards is current; then an IsolatedMark draws it, and SetCalloutView
 * is called without a view. IsolatedMark holds the view, the look of the mark and the optional
 * list of created elements, and deletes arrows and letters that it has replaced. Points are
 * shifted by the breaks of the view, as the new elements are drawn where the mark was seen. Break
 * lines take a path of their own, through CreateBreakLineGeometry.
 */
#include "operators/callout_isolation.h"

#include <cmath>

#include "interfaces/operator_place.h"
#include "operators/plain_arrow.h"
#include "platform/annotation/leader_shape.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"
#include "visualisation/mark_trace.h"
#include "visualisation/marked_break.h"
#include "visualisation/zig_zags.h"

namespace {

// One mark on its way to plain elements of the view.
class IsolatedMark {
 public:
  // The defaults are set first, so a mark without visual properties still gives a complete look:
  // black, shown, on layer 0 and pickable. The color is that of its lines; show, layer and pick
  // are those of the whole object.
  IsolatedMark(const VekIView_var& view, VekDrwLineCallout& callout, VekListValVekBaseUnknown_var* created)
      : view_(view), lines_(view), callout_(callout), created_(created) {
    const VekIVisProperties_var properties = &callout;
    look_.SetColor(0, 0, 0);
    look_.SetShowAttr(VekShown);
    look_.SetLayer(0);
    look_.SetPickAttr(1);
    if (!properties) return;
    properties->GetPropertiesAtt(look_, VekPropertyColor, VekGeomLines);
    for (int property : {VekPropertyShow, VekPropertyLayer, VekPropertyPick})
      properties->GetPropertiesAtt(look_, property, VekGeomObject);
  }

  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to, int thickness, int lineType);
  void AddCircle(const VekMathPoint2D& center, double radius, const ArcTrace& arc);
  // `move`: how far the breaks of the view move it.
  void AddArrow(const VekIDrwMarkupArrow_var& arrow, bool isAttached, const VekMathVector2D& move);
  void AddArrowhead(const VekMathPoint2D& tip, const VekMathVector2D& direction);
  void AddLetter(const VekISpecObject_var& letter, const VekMathVector2D& move);
  // Of old drawings, with its leader: an arrow, and a level line that goes on from its start.
  void AddOldLetter(const VekIDrwSimpleText_var& letter, const VekMathVector2D& move);
  void AddOldLeader(const VekMathVector2D& move);

  // Of what keeps its size on paper.
  double GetScaleOfSizes() const {
    // The same flag as in VekDrwCallout::GetScaleOfSizes. The two have to agree, or arrows would
    // change their size when they are isolated.
    constexpr int kSizesOnPaper = 0xF0;
    return std::abs(callout_.GetVisibilityMode()) & kSizesOnPaper ? VekGetScaleOnPaper(view_) : 1;
  }

 private:
  // Creation may answer null, which is passed over. Elements are listed only when the caller gave
  // a list.
  void Add(VekBaseUnknown* element, VekVisPropertiesValues& look) {
    if (!element) return;
    ApplyLook(element, look);
    if (created_) created_->Append(element);
  }
  // Takes the look by value, since it gives it another color while the caller goes on to use its
  // own for the letter.
  void AddLeaders(const VekIDrwText_var& letter, VekVisPropertiesValues look, const VekMathVector2D& move);
  PlainArrow MakeArrow(double headLength, double angleBetweenSides, int headType) const;

  VekIView_var view_;
  // The same view, asked for its interface that creates lines and circles.
  VekI2DWFFactory_var lines_;
  // Only a reference: the mark has to outlive this object.
  VekDrwLineCallout& callout_;
  // Belongs to the caller and may be null.
  VekListValVekBaseUnknown_var* created_;
  // Color, show, layer and pick stay as the constructor read them; AddLine and AddCircle set width
  // and line type anew before each use.
  VekVisPropertiesValues look_;
};

// ---- Lines ----

// Line type 0 would be a zig-zag.
void IsolatedMark::AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to, int thickness,
                           int lineType) {
  const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
  look_.SetWidth(thickness);
  look_.SetLineType(std::max(lineType, kSolidLine));
  // Points that coincide give no line.
  if (from.DistanceTo(to) > 0) Add(lines_->CreateLine(start, end), look_);
}

void IsolatedMark::AddCircle(const VekMathPoint2D& center, double radius, const ArcTrace& arc) {
  const double middle[] = {center.GetX(), center.GetY()};
  // A span of a full turn needs a circle without ends. From 0 to 2 pi is whole; from 0.5 to 6
  // spans only 5.5 and becomes an arc between these angles, in radians.
  const bool isWhole = arc.end - arc.start >= 2 * VekPI;
  look_.SetWidth(callout_.GetProfileThickness());
  look_.SetLineType(std::max(callout_.GetProfileLinetype(), kSolidLine));
  Add(isWhole ? lines_->CreateCircle(middle, radius)
              : lines_->CreateCircle(middle, radius, arc.start, arc.end),
      look_);
}

// ---- Arrows ----

// Arrows of marks give the length of the line below the head.
PlainArrow IsolatedMark::MakeArrow(double headLength, double angleBetweenSides, int headType) const {
  PlainArrow plain;
  // Plain arrows take the angle between the shaft and one side: 40 between both sides gives 20. It
  // has to be set before the next line, which computes the head length with it.
  plain.headAngle = angleBetweenSides / 2;
  plain.headLength = FindHeadLength(view_, headLength, plain.headAngle);
  plain.headType = headType;
  look_.GetColor(plain.color[0], plain.color[1], plain.color[2]);
  return plain;
}

void IsolatedMark::AddArrow(const VekIDrwMarkupArrow_var& arrow, bool isAttached,
                            const VekMathVector2D& move) {
  if (!arrow) return;
  VekVisPropertiesValues look;
  MergeCalloutVisProperties(&callout_, arrow, look, true);
  look.SetWidth(arrow->GetThickness());
  look.SetLineType(kSolidLine);
  PlainArrow plain = MakeArrow(arrow->GetHeadLength(), arrow->GetHeadAngle(), arrow->GetHeadType());
  // Replaces the color of the mark, set by MakeArrow, by that merged for this arrow.
  look.GetColor(plain.color[0], plain.color[1], plain.color[2]);
  plain.scale = GetScaleOfSizes();
  const ArrowLine line = FindArrowLine(*arrow, isAttached, plain.scale);
  // Tip and tail get the same shift, so a break of the view moves the arrow without turning or
  // stretching it.
  plain.tip = line.tip + move;
  plain.tail = line.tail + move;
  const VekListValVekISpecObject_var elements = CreateArrowGeometry(view_, plain);
  for (const VekISpecObject_var& element : elements) Add(element, look);
  // The arrow goes only when something was created in its place, and last, as all values above are
  // read from it.
  if (elements.Size()) VekDibProtectedServices::DeleteSpecAndConnection(arrow);
}

// Of a detail whose frame opens between two of them.
void IsolatedMark::AddArrowhead(const VekMathPoint2D& tip, const VekMathVector2D& direction) {
  const VekIDrwMarkupArrow_var start = callout_.GetStartArrow(), end = callout_.GetEndArrow();
  // The start arrow gives size, angle and look, the end arrow only the type of head. Neither is
  // deleted, because this runs once for each end of an arc.
  if (!start || !end) return;
  constexpr int kHeadAlone = 0;
  const int type = end->GetHeadType();
  // The length is one on paper: 5 at scale 0.5 is 10 in the view.
  const double length = start->GetHeadLength() / VekGetScaleOnPaper(view_);
  VekVisPropertiesValues look;
  MergeCalloutVisProperties(&callout_, start, look, true);
  PlainArrow plain = MakeArrow(length, start->GetHeadAngle(), type == VekSimpleArrow ? kHeadAlone : type);
  plain.tip = tip;
  // Puts the tail one head length behind the tip, which holds only while `direction` has length 1.
  plain.tail = tip - direction * length;
  for (const VekISpecObject_var& element : CreateArrowGeometry(view_, plain)) Add(element, look);
}

// ---- Letters ----

// Leaders have the color of their mark, not that of the letter.
void IsolatedMark::AddLeaders(const VekIDrwText_var& letter, VekVisPropertiesValues look,
                              const VekMathVector2D& move) {
  const VekIDrwEltWithLeader_var leaders = letter;
  // Leaders are counted from 1. A letter of another kind, without leaders, skips the loop.
  for (int i = 1; leaders && i <= leaders->GetLeaderCount(); ++i) {
    const VekLeaderShape shape = VekReadLeaderShape(letter, leaders->GetLeader(i));
    const std::size_t count = shape.points.size();
    if (count < 2) continue;
    for (std::size_t k = 2; k < count; ++k)
      AddLine(shape.points[k - 2] + move, shape.points[k - 1] + move, 1, kSolidLine);
    PlainArrow plain = MakeArrow(shape.headLength, shape.headAngle, shape.headType);
    plain.tip = shape.points[count - 1] + move;
    plain.tail = shape.points[count - 2] + move;
    // MakeArrow took this color from look_, that is, from the mark.
    look.SetColor(plain.color[0], plain.color[1], plain.color[2]);
    for (const VekISpecObject_var& element : CreateArrowGeometry(view_, plain)) Add(element, look);
  }
}

void IsolatedMark::AddLetter(const VekISpecObject_var& letter, const VekMathVector2D& move) {
  const VekIDrwAnnotationFactory_var texts = view_;
  const VekIDrwText_var text = letter;
  // Old letters do not answer as VekIDrwText; they are handled there, and the check below then
  // ends this method.
  if (const VekIDrwSimpleText_var old = letter; old && !text) AddOldLetter(old, move);
  if (!texts || !text) return;
  VekVisPropertiesValues look;
  MergeCalloutVisProperties(&callout_, letter, look, false);
  // Has to come before the letter is deleted at the end, since the leaders are read from it.
  AddLeaders(text, look, move);
  double x = 0, y = 0, angle = 0;
  int anchor = 0;
  VekUnicodeString shown;
  text->GetPosition(x, y);
  text->GetAnchorPoint(anchor);
  text->GetString(0, 0, shown);
  // Gets the string as it reads now, at the shifted place. No parameter link is set on it, unlike
  // on the letters that CreateLetter makes.
  const VekIDrwText_var plain = texts->CreateText(x + move.GetX(), y + move.GetY(), shown);
  if (!plain) return;
  plain->SetAnchorPoint(anchor);
  VekIDrwTextProperties_var(plain)->CopyFrom(VekIDrwTextProperties_var(letter));
  if (SUCCEEDED(VekIDrwAnnotation_var(letter)->GetAngle(angle)))
    VekIDrwAnnotation_var(plain)->SetAngle(angle);
  Add(plain, look);
  // Last, since anchor, text properties, angle and look are all taken from the letter. When no
  // plain text could be created, the letter stays.
  VekDibProtectedServices::DeleteSpecAndConnection(letter);
}

void IsolatedMark::AddOldLetter(const VekIDrwSimpleText_var& letter, const VekMathVector2D& move) {
  const VekIDrwAnnotationFactory_var texts = view_;
  const VekIDrwAnnotationComponent_var placed = letter;
  double x = 0, y = 0;
  if (placed) placed->GetPosition(x, y);
  VekUnicodeString all;
  // Joins the parts, counted from 1, into one text with line breaks: "A" and "B" give "A\nB". A
  // part that is missing leaves an empty line.
  for (int i = 1; i <= letter->GetSubTextCount(); ++i) {
    VekUnicodeString line;
    if (const VekIDrwSubText_var part = letter->GetSubText(i)) part->GetString(line);
    all = i == 1 ? line : all + "\n" + line;
  }
  const VekIDrwText_var plain =
      texts ? texts->CreateText(x + move.GetX(), y + move.GetY(), all) : VekIDrwText_var();
  if (!plain) return;
  const VekIDrwTextProperties_var properties = plain, former = letter;
  if (former) properties->CopyFrom(former);
  // Set after CopyFrom, so that the values of the old letter cannot replace these two.
  properties->SetParameter(4, 0.2);
  properties->SetParameter(2, 2.0);
  VekIVisProperties_var(plain)->SetPropertiesAtt(look_, VekPropertyShow, VekGeomObject, 0, 1);
  VekDibProtectedServices::DeleteSpecAndConnection(letter);
}

void IsolatedMark::AddOldLeader(const VekMathVector2D& move) {
  const VekIDrwMarkupArrow_var start = callout_.GetStartArrow(), end = callout_.GetEndArrow();
  if (!start || !end) return;
  // Read before AddArrow, which deletes the start arrow once it is replaced.
  const VekMathPoint2D bend = FindArrowLine(*start, false, GetScaleOfSizes()).tail + move;
  const ArrowLine level = FindArrowLine(*end, false, 1);
  // The end arrow serves only as a vector, laid against the bend. With the bend at (10, 5) and an
  // end arrow from (0, 0) to (8, 0) the line runs to (18, 5).
  AddLine(bend, bend + (level.tip - level.tail), start->GetThickness(), kSolidLine);
  AddArrow(start, false, move);
}

// One whose profile is being drawn would show no more than that.
void EndEdition(const VekIDrwCallout_var& callout) {
  // Changing -2 to 2 this way also makes the mark stop listening to its sketch, which writing the
  // field alone would not do.
  if (const int mode = callout->GetVisibilityMode(); mode < 0) callout->SetVisibilityMode(-mode);
}

// ---- Sections and auxiliary views ----

HRESULT IsolateProfileCallout(const VekIView_var& view, VekDrwProfileCallout& callout,
                              VekListValVekBaseUnknown_var* created) {
  const VekISpecObject_var viewOperator = callout.GetFeature();
  EndEdition(&callout);
  VekISpecObject_var(&callout)->Build();  // its profile may have moved since the last one
  const CalloutProfile profile = ReadCalloutProfile(viewOperator, view);
  // A profile of fewer than two points has no line, and mode 0 shows none. The mark is then still
  // released below, and the result is S_OK.
  if (profile.points.size() >= 2 && callout.GetVisibilityMode() != 0) {
    IsolatedMark mark(view, callout, created);
    const ProfileTrace trace = TraceProfile(callout, profile, view);
    // Corners have a thickness and a line type of their own, apart from the rest of the profile.
    for (const ProfileTrace::Line& line : trace.lines)
      line.isCorner
          ? mark.AddLine(line.from, line.to, callout.GetCornerThickness(), callout.GetCornerLinetype())
          : mark.AddLine(line.from, line.to, callout.GetProfileThickness(), callout.GetProfileLinetype());
    const auto addEnd = [&](const VekMathPoint2D& end, const VekIDrwMarkupArrow_var& arrow,
                            const VekISpecObject_var& letter) {
      // The shift at this end of the profile is used for both arrow and letter, so they keep their
      // places relative to each other. The two ends may be moved differently by breaks.
      VekMathPoint2D shown;
      GetPointInBrokenView(view, end, shown);
      mark.AddArrow(arrow, callout.GetArrowsAttachement(), shown - end);
      mark.AddLetter(letter, shown - end);
    };
    if (trace.showsStart) addEnd(profile.points.front(), callout.GetStartArrow(), callout.GetText1());
    if (trace.showsEnd) addEnd(profile.points.back(), callout.GetEndArrow(), callout.GetText2());
  }
  SetCalloutView(viewOperator, nullptr);
  return S_OK;
}

}  // namespace

HRESULT IsolateSectionCallout(const VekIView_var& view, const VekIDrwSectionCallout_var& callout,
                              VekListValVekBaseUnknown_var* created) {
  if (!view || !callout) return E_INVALIDARG;
  // The kind of the marked feature is checked before anything is changed, so E_FAIL leaves the
  // mark as it was.
  return VekISection_var(callout->GetFeature()) ? IsolateProfileCallout(view, *callout, created) : E_FAIL;
}

HRESULT IsolateProjectionCallout(const VekIView_var& view, const VekIDrwProjectionCallout_var& callout,
                                 VekListValVekBaseUnknown_var* created) {
  if (!view || !callout) return E_INVALIDARG;
  return VekIProjection_var(callout->GetFeature()) ? IsolateProfileCallout(view, *callout, created) : E_FAIL;
}

// ---- Details ----

static void IsolateFrameAndLetter(const VekIView_var& view, const VekIDrwDetailCallout_var& callout,
                                  const DetailFrame& frame, VekListValVekBaseUnknown_var* created) {
  IsolatedMark mark(view, *callout, created);
  const int mode = callout->GetVisibilityMode();
  for (const DetailFrame::Curve& curve : frame.curves) {
    // No positive radius means a straight piece. A break may cut it, so it is drawn as the pieces
    // that remain visible, already in shifted coordinates.
    if (!(curve.radius > 0)) {
      for (const auto& [from, to] : VekClipSegmentInBrokenView(view, curve.start, curve.end).pieces)
        mark.AddLine(from, to, callout->GetProfileThickness(), callout->GetProfileLinetype());
      continue;
    }
    const ArcTrace arc = TraceArc(frame, curve, mode, VekGetScaleOnPaper(view));
    VekMathPoint2D center;
    // A circle is not cut but moved as a whole with its center. The angles of the arc therefore
    // stay valid.
    GetPointInBrokenView(view, curve.center, center);
    mark.AddCircle(center, curve.radius, arc);
    if (mode != kArrowheadMark) continue;
    // Both heads point out of the arc into the opening, along the tangent. At a start angle of 0,
    // `out` is (1, 0) and the head points to (0, -1), against the way the arc runs; at the end the
    // sign is reversed.
    for (const auto& [angle, turn] : {std::pair(arc.start, 1), std::pair(arc.end, -1)}) {
      const VekMathVector2D out(std::cos(angle), std::sin(angle));
      mark.AddArrowhead(center + out * curve.radius, VekMathVector2D(out.GetY(), -out.GetX()) * turn);
    }
  }
  VekMathPoint2D reference;
  GetPointInBrokenView(view, frame.GetReference(), reference);
  // One shift for letter and leader, taken at the reference point of the frame, so they stay
  // together even when the breaks move other parts differently.
  const VekMathVector2D move = reference - frame.GetReference();
  // Comes before AddLetter, which may delete the text that is asked for here.
  if (mode == kLeaderMark && VekIDrwSimpleText_var(callout->GetText1())) mark.AddOldLeader(move);
  mark.AddLetter(callout->GetText1(), move);
}

HRESULT IsolateDetailCallout(const VekIView_var& view, const VekIDrwDetailCallout_var& callout,
                             VekListValVekBaseUnknown_var* created) {
  if (!view || !callout) return E_INVALIDARG;
  const VekISpecObject_var detail = callout->GetFeature();
  if (!VekIDetail_var(detail)) return E_FAIL;
  EndEdition(callout);
  // After the edition has ended and before the frame is read, as for profiles.
  VekISpecObject_var(callout)->Build();
  const DetailFrame frame = ReadDetailFrame(detail, view);
  if (!frame.curves.empty() && callout->GetVisibilityMode() != 0)
    IsolateFrameAndLetter(view, callout, frame, created);
  SetCalloutView(detail, nullptr);
  return S_OK;
}

// ---- Breaks ----

HRESULT CreateBreakLineGeometry(const VekIDrwBreakViewCallout_var& callout, const VekI2DWFFactory_var& target,
                                VekListValVekBaseUnknown_var* created) {
  constexpr unsigned kWidest = 16;
  if (!target) return E_INVALIDARG;
  // A hidden mark counts as success with nothing created.
  if (callout->GetVisibilityMode() == 0) return S_OK;  // its lines are not drawn
  const MarkedBreak marked(callout->GetFeature());
  if (!marked.IsWhole()) return E_FAIL;
  VekVisPropertiesValues look;
  // Complete without the properties too, which then replace what they know.
  look.SetColor(0, 0, 0);
  look.SetLineType(kSolidLine);
  look.SetWidth(1);
  look.SetShowAttr(VekShown);
  if (const VekIVisProperties_var properties = callout) {
    properties->GetPropertiesAtt(look, VekPropertyAll, VekGeomLines);
    properties->GetPropertiesAtt(look, VekPropertyShow, VekGeomObject);
  }
  unsigned width = 1, lineType = kSolidLine;
  look.GetWidth(width);
  look.GetLineType(lineType);
  // A width outside 1 to 16 falls back to 1.
  if (width < 1 || width > kWidest) look.SetWidth(1);
  // Only the look changes: `lineType` keeps its value, because TraceBreakLine needs it to put the
  // kinks into the points.
  if (lineType == kZigZagLine) look.SetLineType(kSolidLine);  // its kinks become lines

  for (const MarkedBreak::Side& side : marked.sides) {
    const std::vector<VekMathPoint2D> points =
        TraceBreakLine(side, marked.view, lineType, VekGetScaleOnPaper(marked.view));
    // Each pair of neighbours gives one line, so 5 points give 4. Starting at 1 also covers an
    // empty or single-point trace, which gives none. Both ends get the shift of their side of the
    // break.
    for (std::size_t i = 1; i < points.size(); ++i) {
      double ends[4];
      (points[i - 1] + side.move).GetCoord(ends[0], ends[1]);
      (points[i] + side.move).GetCoord(ends[2], ends[3]);
      const VekI2DLine_var line = target->CreateLine(&ends[0], &ends[2]);
      // A line that could not be created is left out; the others still follow.
      if (!line) continue;
      ApplyLook(line, look);
      if (created) created->Append(line);
    }
  }
  return S_OK;
}

HRESULT IsolateBreakViewCallout(const VekIView_var& view, const VekIDrwCallout_var& callout,
                                VekListValVekBaseUnknown_var* created) {
  if (!view || !callout) return E_INVALIDARG;
  const VekIDrwBreakViewCallout_var mark = callout;
  // Other kinds of marks are refused before anything is read or deleted.
  if (!mark) return E_NOTIMPL;
  const VekISpecObject_var lines = callout->GetFeature();
  const HRESULT rc = CreateBreakLineGeometry(mark, view, created);
  // The feature that holds the break lines is deleted only when the call above succeeded. That
  // includes a hidden mark, whose lines go without any replacement.
  if (SUCCEEDED(rc)) VekDibProtectedServices::DeleteSpecAndConnection(lines);
  return S_OK;
}
