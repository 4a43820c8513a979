#include "host/marks.h"

#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/operators.h"
#include "platform/features/feature.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/curves.h"

static VekMathPoint2D GetMiddle(const VekMathBox2D& box) {
  return box.GetLow() + (box.GetHigh() - box.GetLow()) / 2;
}

// ---- Cutting lines ----

// How far from the outline an arrow stands whose line runs out that way: letters stand to its right, or
// above.
static double GetClearance(const VekMathVector2D& outwards) {
  constexpr double kLetterOutside = 5, kLetterInside = 11, kLevel = 1e-6;
  const double rise = std::abs(outwards.GetY()) > kLevel ? outwards.GetY() : outwards.GetX();
  return rise > 0 ? kLetterOutside : kLetterInside;
}

// Ends that lie well within the outline, or far off it, are meant to be there.
static VekMathPoint2D MoveOut(const VekMathPoint2D& end, const VekMathDirection2D& outwards,
                              VekMathBox2D shown, double scale) {
  constexpr double kOnOutline = 0.01;
  VekMathBox2D inside = shown;
  inside.Inflate(-kOnOutline);
  shown.Inflate(GetClearance(outwards) / scale);
  if (inside.Contains(end) || !shown.Contains(end)) return end;
  const double toSide[] = {outwards.GetX() > 0 ? shown.GetXMax() - end.GetX() : end.GetX() - shown.GetXMin(),
                           outwards.GetY() > 0 ? shown.GetYMax() - end.GetY() : end.GetY() - shown.GetYMin()};
  const double way = std::min(toSide[0] / std::abs(outwards.GetX()), toSide[1] / std::abs(outwards.GetY()));
  return end + outwards * way;
}

void StandClearOf(const VekMathBox2D& shown, const VekISpecObject_var& feature,
                  const VekIDftView_var& parent) {
  VekISection_var section = feature;
  VekISketch_var sketch = section ? section->GetSketch() : VekISketch_var();
  VekListValVekI2DWFGeometry_var lines;
  if (!sketch || FAILED(sketch->GetComponents("VekI2DLine", lines)) || !lines.Size()) return;
  const double scale = VekGetScaleOnPaper(parent);
  for (int which : {0, 1}) {
    VekI2DLine_var line = lines[which ? lines.Size() : 1];
    double ends[2][2];
    line->GetEndPoints(ends[0], ends[1]);
    const VekMathPoint2D end(ends[which][0], ends[which][1]), other(ends[1 - which][0], ends[1 - which][1]);
    const VekMathPoint2D moved = MoveOut(end, end - other, shown, scale);
    moved.GetCoord(ends[which][0], ends[which][1]);
    line->SetEndPoints(ends[0], ends[1]);
  }
  VekIView_var(parent)->CreateCallout(feature);
}

// ---- Lines of sight ----

// On paper. An arrow is 10 long.
constexpr double kBetweenArrows = 20, kBeforeOutline = 12, kLevel = 1e-6;

VekMathBox2D GetRoomOfArrows(const VekMathVector2D& sight) {
  constexpr double kArrow = 10, kLetter = 6, kUsualRoom = 14;
  // Arrows on one level with the middle of the view have their letters beside them, and not behind.
  auto reach = [](double along, double across) {
    const double tail = (kBeforeOutline + kArrow) * std::abs(along) + kBetweenArrows / 2 * std::abs(across);
    return std::abs(along) > kLevel ? std::max(0.0, tail + kLetter * std::abs(across) - kUsualRoom) : 0;
  };
  const double x = reach(sight.GetX(), sight.GetY()), y = reach(sight.GetY(), sight.GetX());
  VekMathBox2D room({0, 0}, {0, 0});
  room.AddPoint({sight.GetX() > 0 ? -x : x, sight.GetY() > 0 ? -y : y});
  return room;
}

// Of the box as one sees it: a corner, or a place on a side, next to the middle.
static VekMathPoint2D GetNearSide(const VekMathBox2D& box, const VekMathPoint2D& middle,
                                  const VekMathVector2D& sight) {
  VekMathPoint2D side = middle;
  if (std::abs(sight.GetX()) > kLevel) side.SetX(sight.GetX() > 0 ? box.GetXMin() : box.GetXMax());
  if (std::abs(sight.GetY()) > kLevel) side.SetY(sight.GetY() > 0 ? box.GetYMin() : box.GetYMax());
  return side;
}

// What reaches over a break goes with what is left out there: the arrows stand beside it, with their letters.
static VekMathPoint2D FindMiddleOfArrows(const DrawnView& parent, const VekMathBox2D& shown, double scale) {
  constexpr double kLetter = 10;
  if (parent.half.IsEmpty()) return GetMiddle(shown);
  const double reach = (kBetweenArrows / 2 + kLetter) / scale;
  VekMathPoint2D middle = GetMiddle(parent.half);
  if (parent.half.GetXMax() < shown.GetXMax())
    middle.SetX(std::min(middle.GetX(), parent.half.GetXMax() - reach));
  else
    middle.SetX(std::max(middle.GetX(), parent.half.GetXMin() + reach));
  return middle;
}

static VekMathVector2D Rotate(const VekMathVector2D& vector, double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  return {vector.GetX() * cosine - vector.GetY() * sine, vector.GetX() * sine + vector.GetY() * cosine};
}

void StandBefore(const DrawnView& parent, const VekMathBox2D& shown, const VekMathBox2D& spots,
                 const VekISpecObject_var& feature) {
  VekIProjection_var projection = feature;
  VekISketch_var sketch = projection ? projection->GetSketch() : VekISketch_var();
  VekListValVekI2DWFGeometry_var lines;
  if (!sketch || FAILED(sketch->GetComponents("VekI2DLine", lines)) || !lines.Size()) return;
  VekMathPoint profile[2];
  VekMathVector inSpace;
  VekMathVector2D sight;
  projection->GetProfile(profile, inSpace);
  VekDftGenCoordConvertor(parent.view).SpaceToView(inSpace, sight);

  const double scale = VekGetScaleOnPaper(parent.view);
  double angle = 0;
  parent.view->GetAngle(angle);
  VekMathBox2D marked = shown;
  if (!spots.IsEmpty()) marked.AddBox(spots);
  const VekMathPoint2D origin,
      middle = FindMiddleOfArrows(parent, shown, scale),
      side = GetNearSide(marked, middle, Rotate(sight, angle)),
      center = origin + Rotate(side - origin, -angle) - sight * (kBeforeOutline / scale);
  double ends[2][2];
  VekI2DLine_var line = lines[1];
  line->GetEndPoints(ends[0], ends[1]);
  const VekMathDirection2D along(ends[1][0] - ends[0][0], ends[1][1] - ends[0][1]);
  for (int end : {0, 1})
    (center + along * ((end - 0.5) * kBetweenArrows / scale)).GetCoord(ends[end][0], ends[end][1]);
  line->SetEndPoints(ends[0], ends[1]);
  VekIView_var(parent.view)->CreateCallout(feature);
}

// ---- Titles ----

// The parameter keeps the title in step with the letters of the mark.
static void Write(VekIDrwText& title, const VekIGenerSpec_var& parameters, VekICkeParm* letter) {
  VekIDrwSubString_var parts = &title;
  // A detail of a section is cut, too.
  const bool isDetail = parameters->GetDetail(), isSection = !isDetail && parameters->GetSection();
  if (isSection) title.SetString("-");
  if (isDetail) title.SetString(VekUnicodeString(" (") + VekWriteScale(VekGetScaleOnPaper(parameters)) + ")");
  parts->SetRange(0, 0);
  parts->InsertParameter(letter, "");
  if (!isSection) return;
  parts->SetRange(2, 2);
  parts->InsertParameter(letter, "");
}

void AddTitle(const VekIDftView_var& view, const VekMathPoint2D& top) {
  constexpr double kLetters = 5, kGap = 6;
  constexpr int kMiddleBelow = 6;
  VekUnicodeString prefix, letter, suffix, formula, name;
  if (FAILED(VekDbiViewToolbox::GetViewNameValues(view, prefix, letter, suffix, formula, name)) ||
      letter.IsEmpty())
    return;
  VekMathPoint2D place;
  double angle = 0;
  VekDftGenCoordConvertor(view).SheetToView(top + VekMathVector2D(0, kGap), place);
  view->GetAngle(angle);
  VekIDrwText_var title = VekIDrwAnnotationFactory_var(view)->CreateText(place.GetX(), place.GetY(), "");
  VekIDrwTextProperties_var(title)->SetFontSize(kLetters);
  title->SetAnchorPoint(kMiddleBelow);
  VekIDrwAnnotation_var(title)->SetAngle(-angle * 180 / VekPI);
  Write(*title, view, VekIView_var(view)->GetViewName()->GetParameter("Ident"));
}

// ---- Letters ----

void PlaceLetters(const VekIView_var& parent) {
  const VekListValVekISpecObject_var callouts = parent->GetCallouts();
  double angle = 0;
  VekIDftView_var(parent)->GetAngle(angle);
  for (const VekIDrwCallout_var callout : callouts)
    for (const VekIDrwAnnotation_var letter : {callout->GetText1(), callout->GetText2()})
      if (letter && angle != 0) letter->SetAngle(-angle * 180 / VekPI);  // upright on the sheet
  for (const VekIDrwDetailCallout_var detail : callouts) {
    VekIDrwEltWithLeader_var letter = detail ? detail->GetText1() : VekISpecObject_var();
    VekListVal<VekMathPoint2D> leader;
    if (!letter || !letter->GetLeaderCount()) continue;
    letter->GetLeader(1)->GetPoints(leader);
    // Nothing can stay on the frame itself: from there it goes to the nearest place.
    const VekMathPoint2D& tip = leader[leader.Size()];
    VekIDrwText_var(letter)->SetPosition(tip.GetX(), tip.GetY());
  }
  VekMakeRoomForLetters(parent, callouts);
}
