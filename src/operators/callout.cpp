/*
 * Keeps what a mark is linked to (the view it marks, its letters, its name and mode) in the fields
 * of its feature, and places the letters beside arrows. Values are looked up through Fields() at
 * each call; only lastForm_ lives in the object. SetVisibilityMode ties the parts together: it
 * notes the form to come back to, starts or stops listening to the sketch, and rebuilds details.
 * Letters are placed in view coordinates, so sizes meant for paper are divided by the scale of the
 * view. KeepOffProfile and MakeRoom test the box of a letter before they shift it.
 */
#include "operators/callout.h"

#include "interfaces/callout_profile.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDrwCallout, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCallout, VekIDrwCallout)
VEK_ANSWERS(VekDrwCallout, VekISpecObject)
VEK_ANSWERS(VekDrwCallout, LifeCycleObject)

static constexpr char kCalloutName[] = "Name";
static constexpr char kMode[] = "VisibilityMode";

// ---- Names ----

// The default one says which view is marked: "SectionCallout (Section A-A).1".
VekUnicodeString VekDrwCallout::GetDisplayName() {
  const VekUnicodeString given = Fields().GetString(kCalloutName);
  if (!given.IsEmpty()) return given;
  VekUnicodeString name = VekSpecObjectExt::GetDisplayName();
  VekIView_var marked;
  VekDftGenModelToolbox::GetResultingView(this, marked.Receive());
  VekIAlias_var named = marked;
  // The alias goes in front of the dot, so the number stays last. Without a dot or an alias the
  // name stays as the base class gives it.
  const int number = name.SearchSubString(".", 0, true);
  if (named && number >= 0)
    name.ReplaceSubString(number, 0, VekUnicodeString(" (") + named->GetAlias() + ")");
  return name;
}
// Goes to both places, since GetDisplayName looks at the field first. An empty name makes it
// compose one again.
void VekDrwCallout::SetDisplayName(const VekUnicodeString& name) {
  Fields().SetString(kCalloutName, name);
  VekSpecObjectExt::SetDisplayName(name);
}

// ---- What it marks, and what it holds ----

VekISpecObject_var VekDrwCallout::GetFeature() {
  return Fields().GetFeature("FeatureDef");
}
void VekDrwCallout::SetFeature(const VekISpecObject_var& feature) {
  const VekFields fields = Fields();
  if (fields.Has("FeatureDef")) fields.SetLink("FeatureDef", feature);
}
VekIViewName_var VekDrwCallout::GetViewName() {
  return Fields().GetFeature("ViewNameDef");
}
// Null is ignored here, so a link once set can be replaced but not cleared; SetFeature passes null
// on.
void VekDrwCallout::SetViewName(const VekIViewName_var& name) {
  const VekFields fields = Fields();
  if (name && fields.Has("ViewNameDef")) fields.SetLink("ViewNameDef", name);
}
VekISpecObject_var VekDrwCallout::GetText1() {
  return Fields().GetFeature("Text1");
}
VekISpecObject_var VekDrwCallout::GetText2() {
  return Fields().GetFeature("Text2");
}
void VekDrwCallout::SetText(const char* attribute, const VekISpecObject_var& text) {
  const VekFields fields = Fields();
  // Storing it again would delete the text, as the one whose place is taken.
  if (fields.Has(attribute) && fields.GetFeature(attribute) != text) fields.SetLink(attribute, text);
}

void VekDrwCallout::Remove(const VekBaseUnknown_var& child, int mode) {
  Trace::DrwOper.TraPutLN("VekDrwCallout::Remove (Child)");
  VekI2DGeoVisu_var shown = child;
  VekIModelEvents_var events = GetImpl(0);
  // Dispatched before the base class takes the child out, while it still has its representation.
  // Children that show nothing need no event.
  if (shown && shown->GiveRep() && events) {
    VekDelete notification(child);
    events->Dispatch(notification);
  }
  VekSpecObjectExt::Remove(child, mode);
}

// ---- How it shows ----

int VekDrwCallout::GetVisibilityMode() {
  return Fields().GetInteger(kMode);
}

// Only the letter of the first form has a leader. Without letter there is nothing to tell it.
static int GuessForm(const VekIDrwEltWithLeader_var& letter) {
  if (!letter) return 0;
  return letter->GetLeaderCount() > 0 ? 1 : 2;
}

// An edited mark keeps its form as a negative mode, so -2 answers 2. Only mode 0 needs the
// remembered form, and the letter is asked last. The answer is 0 when that fails too.
int VekDrwCallout::GetForm() {
  if (const int mode = GetVisibilityMode(); mode != 0) return std::abs(mode);
  return lastForm_ != 0 ? lastForm_ : GuessForm(GetText1());
}

void VekDrwCallout::SetVisibilityMode(int mode) {
  const VekFields fields = Fields();
  const int former = fields.GetInteger(kMode);
  // What is hidden or edited may come back in another one.
  if (former > 0 || lastForm_ == 0) lastForm_ = GetForm();
  if (fields.Has(kMode)) fields.SetInteger(kMode, mode);
  // Going into edition ends here: nothing is rebuilt until the mode is positive again. Coming from
  // a hidden mark, 0, the sketch is not followed.
  if (mode < 0 && former > 0) return FollowSketch(true);
  if (former < 0) FollowSketch(false);
  if (mode < 1 || !VekIDetail_var(GetFeature())) return;
  // Only the first form has a leader, and its letter farther off.
  VekIDrwDetailCallout_var detail = GetImpl(0);
  // True only for a change between form 1 and another one. With 2, then 0, then 1, lastForm_ is
  // still 2 at the last step, so the letter is placed anew; with 2, then -2, then 2 it stays where
  // it was.
  const bool isPutBack = detail && lastForm_ != 0 && (lastForm_ == 1) != (mode == 1);
  // Has to be asked for before Build, which is to place the letter; room is made only afterwards,
  // when the letter has its new place.
  if (isPutBack) detail->RequestTextReposition();
  VekISpecObject_var(GetImpl(0))->Build();
  if (isPutBack) VekMakeRoomForLetters(GetFather(), {GetImpl(0)});
}

// Does nothing without a sketch. Both ways end with a modification event for the mark itself.
void VekDrwCallout::FollowSketch(bool follow) {
  VekISpecObject_var sketch = VekFields(GetFeature()).GetFeature("Sketch");
  VekIModelEvents_var events = GetImpl(0);
  if (!sketch || !events) return;
  follow ? events->ConnectTo(sketch) : events->DeconnectFrom(sketch);
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
}

// ---- Letters ----

double VekDrwCallout::GetScaleOfSizes() {
  // A flag in the second hex digit of the mode: 17 & 0xF0 is 16, which gives the scale of the
  // view, while modes 1 to 15 give 1. The absolute value keeps an edited mark at the same size.
  constexpr int kSizesOnPaper = 0xF0;
  return std::abs(GetVisibilityMode()) & kSizesOnPaper ? VekGetScaleOnPaper(GetImpl(0)) : 1;
}

VekIDrwText_var VekDrwCallout::CreateLetter(const char* style) {
  VekICkeParm_var identifier = FindIdentifier(GetFeature());
  VekIView_var parent = GetFather();
  VekIDrwText_var letter = parent && identifier ? VekDrwTextFactory::CreateIsolatedText(parent) : nullptr;
  if (!letter) return nullptr;
  // The text is linked to the identifier instead of getting a copy of its value.
  letter->SetParameterLink(1, identifier, "");
  ApplyLetterStyle(VekDftStyleToolbox::GetStyle(GetImpl(0), style), letter);
  return letter;
}

// Between a letter and what it stands beside.
static double GetGap(const VekIDrwText_var& letter) {
  constexpr double kOfSize = 0.75;
  double size = 0;
  VekIDrwTextProperties_var(letter)->GetFontSize(size);
  // The division turns a size on paper into a length in the view: a font size of 4 at scale 0.5
  // gives 0.75 * 4 / 0.5 = 6.
  return kOfSize * size / VekGetScaleOnPaper(letter);
}

void VekDrwCallout::KeepOffProfile(const VekIDrwText_var& letter, const VekMathPoint2D& from,
                                   const VekMathPoint2D& to, const VekMathDirection2D& out) {
  constexpr double kLeastGap = 0.3;  // of the usual one
  const double gap = GetGap(letter);
  VekMathPoint2D corners[4];
  letter->GetBoundingBox(corners);
  VekMathBox2D box = GetBox(letter);
  box.Inflate(kLeastGap * gap);
  // The margin of this test is smaller than the gap, so a letter that is a little too near, but
  // does not touch, stays where it is.
  if (!box.IntersectsSegment(from, to)) return;
  double way = 0, x = 0, y = 0;
  // Measures how far each corner lies from the line along `out` and takes the largest lack. With a
  // gap of 3 and corners at -1 and 4 the lacks are 4 and -1; moved by 4, the nearest corner lies
  // at 3.
  for (const VekMathPoint2D& corner : corners) way = std::max(way, gap - (corner - from) * out);
  letter->GetPosition(x, y);
  letter->SetPosition(x + way * out.GetX(), y + way * out.GetY());
}

// Placed as it is drawn: to the left of arrows that rise to the right, to the right of all others.
void VekDrwCallout::PositionTextForSectionAndAuxiliary(const VekIDrwText_var& text,
                                                       const VekMathPoint2D& farEnd,
                                                       const VekMathPoint2D& onProfile,
                                                       const VekMathPoint2D& beside) {
  constexpr double kAlongArrow = 0.66666;
  constexpr int kLowerLeft = 13, kLowerRight = 19;
  const auto trace = [](const char* step) {
    Trace::DrwOper.TraPutLN(VekUnicodeString("VekDrwCallout::PositionTextForSectionAndAuxiliary ---->> ") +
                            step);
  };
  trace("generation de la visu");
  if (!text) return trace("fin");

  trace("calcul du positionnement du texte: debut");
  // Both farEnd and beside must differ from onProfile, since directions are made from these
  // differences.
  const VekMathVector2D arrow = farEnd - onProfile;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 1e-6);
  const double gap = GetGap(text);
  const VekMathDirection2D out = arrow, to = beside - onProfile;
  // A profile that runs level or downwards from here counts as running to the right: (-1, 0)
  // becomes (1, 0). One that rises keeps its direction.
  const VekMathDirection2D side(to.GetY() < tolerance ? std::abs(to.GetX()) : to.GetX(), to.GetY());

  // Only the part of `side` across the arrow counts, so the letter leaves the arrow sideways even
  // when the profile is not square to it. Along an arrow of length 30 it then stands about 20 from
  // the profile.
  const VekMathPoint2D off = onProfile + (side - out * (side * out)) * gap,
                       corner = off + arrow * kAlongArrow;
  // The product is positive when both parts have the same sign, so arrows down to the left count
  // as well. Level and upright ones give 0 and have the letter on their right.
  const bool isLeft = arrow.GetX() * arrow.GetY() > tolerance * arrow.Norm();
  trace("calcul du positionnement du texte: fin");

  trace("Mise a jour de la position du texte");
  // The anchor decides which corner of the letter lies on the computed point, so the text grows
  // away from the arrow.
  text->SetAnchorPoint(isLeft ? kLowerRight : kLowerLeft);
  text->SetPosition(corner.GetX(), corner.GetY());
  KeepOffProfile(text, off, beside, out);
  trace("fin");
}

VekMathPoint2D VekDrwCallout::MoveTextWithArrow(const ArrowPlace& former, const ArrowPlace& now,
                                                const VekMathPoint2D& point) {
  constexpr double kDegree = VekPI / 180;
  const VekMathDirection2D before = VekTurn({1, 0}, former.angle * kDegree),
                           arrow = VekTurn({1, 0}, now.angle * kDegree);
  // Offsets are taken from the start of the arrow on the profile, so a mere shift of the arrow
  // carries the point along unchanged. When it turned round, only the part along the arrow is
  // reversed: (5, 2) beside (1, 0) becomes (-5, 2) beside (-1, 0), still above.
  const VekMathVector2D offset = point - former.onProfile;
  // An arrow that turned round stands on the other side of the profile.
  if (before.IsParallel(arrow))
    return now.onProfile + (before * arrow > 0 ? offset : offset - arrow * (2 * (offset * arrow)));
  const VekMathPoint2D moved = now.onProfile + VekTurn(offset, before.GetAngleTo(arrow));
  // Letters stand above their arrows.
  const VekMathLine2D line(now.onProfile, arrow);
  // For an arrow turned from (1, 0) to (-0.6, 0.8) the offset (5, 2) becomes (-4.6, 2.8). The line
  // is at (-3, 4) there, so the point is 1.2 below and is mirrored to (-1.4, 5.2).
  const double below = line.Project(moved).GetY() - moved.GetY();
  return below > VekGetDefaultTolerance().GetLength() ? line.Symmetric(moved) : moved;
}

void VekDrwCallout::FollowScale(const VekISpecObject_var& letter, const VekMathPoint2D& from, double former) {
  double x = 0, y = 0;
  VekIDrwAnnotationComponent_var placed = letter;
  if (!placed || FAILED(placed->GetPosition(x, y))) return;
  // Keeps the distance on paper: when the scale goes from 1 to 2, a letter 10 away from `from`
  // comes to lie 5 away.
  const VekMathPoint2D moved = from + (VekMathPoint2D(x, y) - from) * (former / VekGetScaleOnPaper(letter));
  placed->SetPosition(moved.GetX(), moved.GetY());
}

VekMathBox2D VekDrwCallout::GetBox(const VekIDrwText_var& letter, const VekMathVector2D& shift) {
  VekMathPoint2D corners[4];
  VekMathBox2D box;
  letter->GetBoundingBox(corners);
  for (const VekMathPoint2D& corner : corners) box.AddPoint(corner + shift);
  return box;
}

void VekDrwCallout::Move(const VekIDrwText_var& letter, const VekMathVector2D& way) {
  if (way.Norm() == 0) return;
  double x = 0, y = 0;
  letter->GetPosition(x, y);
  letter->SetPosition(x + way.GetX(), y + way.GetY());
}

bool VekDrwCallout::StandsFree(VekMathBox2D letter, double scale, const VekDrawnLines& drawn) {
  constexpr double kLeastRoom = 0.9;
  // Slightly less than kRoom, the distance asked for when a letter moves, so one that was moved by
  // MakeRoom is not at the very limit of this test.
  letter.Inflate(kLeastRoom / scale);
  return drawn.IsFree(letter);
}

VekMathVector2D VekDrwCallout::MakeRoom(const VekIDrwText_var& letter, const VekMathPoint2D& from,
                                        const VekMathPoint2D& to, const VekMathVector2D& shift,
                                        VekDrawnLines& drawn) {
  constexpr double kFarthest = 20;
  const double scale = VekGetScaleOnPaper(letter);
  const VekMathBox2D box = GetBox(letter, shift);
  const VekDrawnLines::LineOfMark own{GetImpl(0), from + shift, to + shift};
  VekMathVector2D move;
  // A letter also moves when it stands free but could be taken for that of another mark. If no way
  // out is found within the farthest distance, `move` stays zero and the letter keeps its place.
  if (!StandsFree(box, scale, drawn) || !drawn.IsTakenFor(own, box, 0))
    move = drawn.FindWayOut(own, box, kRoom / scale, kFarthest / scale).value_or(move);
  Move(letter, move);
  // Added after the move, so letters placed later with the same `drawn` keep clear of the final
  // place.
  drawn.AddText(GetBox(letter, shift));
  return move;
}
