#include "host/marks.h"

#include <functional>
#include <memory>

#include "host/sheet_room.h"
#include "interfaces/callout_profile.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/operators.h"
#include "platform/features/feature.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"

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

std::vector<std::vector<VekMathPoint2D>> ListPartsOfMark(const VekISpecObject_var& mark) {
  std::vector<std::vector<VekMathPoint2D>> parts;
  VekDrwProfileCallout* profile = VekFindProfileCallout(mark);
  if (!profile) return parts;
  const double scale = VekGetScaleOnPaper(mark);
  const bool isAttached = profile->GetArrowsAttachement();
  for (const auto& [arrow, text] : {std::pair(profile->GetStartArrow(), profile->GetText1()),
                                    {profile->GetEndArrow(), profile->GetText2()}}) {
    if (!arrow) continue;
    if (parts.empty() || VekIDrwSectionCallout_var(mark)) parts.emplace_back();
    std::vector<VekMathPoint2D>& part = parts.back();
    const VekMathVector2D sight = VekTurn({1, 0}, arrow->GetAngle() * VekPI / 180),
                          corner = VekTurn(sight, VekPI / 2) * (profile->GetCornerLength() / 2 / scale);
    const VekMathPoint2D onProfile = FindEndOnProfile(*arrow, isAttached);
    part.insert(part.end(), {onProfile - corner, onProfile + corner,
                             onProfile + sight * ((isAttached ? -1 : 1) * arrow->GetLength() / scale)});
    const VekIDrwText_var letter = text;
    VekMathPoint2D corners[4];
    if (letter && SUCCEEDED(letter->GetBoundingBox(corners)))
      part.insert(part.end(), std::begin(corners), std::end(corners));
  }
  return parts;
}

// Away from the marks that stand there already.
static VekMathPoint2D KeepOffMarks(VekMathPoint2D center, const VekMathVector2D& sight, double scale,
                                   const VekIView_var& parent, const VekISpecObject_var& feature) {
  constexpr double kLetter = 8, kArrow = 10, kApart = 4;
  const VekMathVector2D along = VekTurn(sight, VekPI / 2);
  const VekMathBox2D own({-kArrow - kApart, -kBetweenArrows / 2 - kLetter},
                         {kApart, kBetweenArrows / 2 + kLetter});
  std::vector<std::vector<VekMathPoint2D>> others;
  for (const VekIDrwCallout_var mark : parent->GetCallouts()) {
    if (mark->GetFeature() == feature) break;
    for (const std::vector<VekMathPoint2D>& part : ListPartsOfMark(mark)) others.push_back(part);
  }
  for (std::size_t clear = 0, i = 0; clear < others.size(); i = (i + 1) % others.size()) {
    VekMathBox2D other;  // as one sees it from here
    for (const VekMathPoint2D& end : others[i])
      other.AddPoint({(end - center) * sight * scale, (end - center) * along * scale});
    ++clear;
    if (other.IsEmpty() || !own.Intersects(other)) continue;
    center = center - sight * ((own.GetXMax() - other.GetXMin() + kLevel) / scale);
    clear = 0;
  }
  return center;
}

void StandBefore(const DrawnView& parent, const VekMathBox2D& outline, const VekISpecObject_var& feature) {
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
  const VekMathPoint2D origin,
      middle = FindMiddleOfArrows(parent, outline, scale),
      side = GetNearSide(outline, middle, VekTurn(sight, angle)),
      before = origin + VekTurn(side - origin, -angle) - sight * (kBeforeOutline / scale),
      center = KeepOffMarks(before, sight, scale, VekIView_var(parent.view), feature);
  double ends[2][2];
  VekI2DLine_var line = lines[1];
  line->GetEndPoints(ends[0], ends[1]);
  const VekMathDirection2D along(ends[1][0] - ends[0][0], ends[1][1] - ends[0][1]);
  for (int end : {0, 1})
    (center + along * ((end - 0.5) * kBetweenArrows / scale)).GetCoord(ends[end][0], ends[end][1]);
  line->SetEndPoints(ends[0], ends[1]);
  VekIView_var(parent.view)->CreateCallout(feature);
}

// ---- Center marks ----

void TurnCenterMarks(const VekIView_var& view) {
  const VekDftGenCoordConvertor convertor(view);
  VekMathVector2D along;
  for (const VekMathVector& edge : {VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)})
    if (along.Norm() < kLevel) convertor.SpaceToView(edge, along);
  if (std::min(std::abs(along.GetX()), std::abs(along.GetY())) < kLevel) return;
  VekListValVekBaseUnknown_var marks;
  view->ListElements(VekIDrwCenterLine::ClassId(), marks);
  for (const VekIDrwCenterLine_var mark : marks) mark->SetReferenceDirection(along);
}

// ---- Titles ----

constexpr double kLettersOfTitle = 5, kGapBelowTitle = kRoomOfTitle - kLettersOfTitle;

// What merely shows less of itself than it could is none.
static bool IsDetail(const VekIView_var& view) {
  return view->GetViewType() == VekDrwDetailView;
}

// The title block says one scale for all views: "(2:1)" for one that has another. Details say theirs always.
static VekUnicodeString WriteOwnScale(const VekIView_var& view) {
  double ofSheet = 1;
  VekIDftSheet_var(view->GetSheet())->GetScale(ofSheet);
  const VekUnicodeString scale = VekWriteScale(VekGetScaleOnPaper(view));
  const bool isUsual = scale == VekWriteScale(ofSheet) && !IsDetail(view);
  return isUsual ? VekUnicodeString() : VekUnicodeString("(") + scale + ")";
}

// The parameter keeps the title in step with the letters of the mark.
static void Write(VekIDrwText& title, const VekIView_var& view, const VekUnicodeString& scale) {
  VekIDrwSubString_var parts = &title;
  // A detail of a section is cut, too.
  const bool isSection = !IsDetail(view) && view->GetGenerSpec()->GetSection();
  const VekUnicodeString between = isSection ? "-" : "";
  title.SetString(scale.IsEmpty() ? between : between + " " + scale);
  VekICkeParm* const letter = view->GetViewName()->GetParameter("Ident");
  parts->SetRange(0, 0);
  parts->InsertParameter(letter, "");
  if (!isSection) return;
  parts->SetRange(2, 2);
  parts->InsertParameter(letter, "");
}

// Between a view and arrows above it, the title would seem to be theirs.
static double FindTopOfMarks(const VekIDftView_var& view, const VekMathPoint2D& top) {
  double highest = top.GetY();
  for (const VekMathBox2D& marked : ListMarksOnSheet(view))
    if (marked.GetXMin() < top.GetX() + kHalfTitle && marked.GetXMax() > top.GetX() - kHalfTitle)
      highest = std::max(highest, marked.GetYMax());
  return highest;
}

// From the usual place, the best ones first: titles stand over the middle of their view.
static std::vector<VekMathVector2D> ListPlacesOfTitle() {
  constexpr int kHighest = 11, kLowest = -4, kPlacesAside = 20;
  constexpr double kStepAside = 3;
  std::vector<VekMathVector2D> ways;
  for (int i = 0; i <= kPlacesAside; ++i) {
    const double aside = (i % 2 ? kStepAside : -kStepAside) * ((i + 1) / 2);
    for (int up = 0; up <= kHighest; ++up) ways.emplace_back(aside, up);
    for (int down = -1; down >= kLowest; --down) ways.emplace_back(aside, down);
  }
  return ways;
}

// The box of a turned view has empty corners: how far its title may come down and still stand above all that
// is near it.
static double FindWayDown(const std::function<bool(const VekMathVector2D&)>& isFree, double farthest) {
  constexpr double kStepAside = 3;
  for (double way = 0; way < farthest; ++way)
    for (double aside = -farthest; aside <= farthest; aside += kStepAside)
      if (!isFree({aside, -way - 1 - kGapBelowTitle})) return way;
  return 0;
}

// Center lines reach beyond what they belong to, and other views may stand close by. The letters of marks are
// placed later.
static void FindRoomForTitle(const VekIDftView_var& view, const VekIDrwText_var& title,
                             const SheetRoom& room) {
  constexpr double kFarthest = 32, kRoom = 0.5;
  const double scale = VekGetScaleOnPaper(view);
  std::unordered_set<VekBaseUnknown*> leftOut{title->GetImpl(0)};
  for (const VekIDrwCallout_var mark : VekIView_var(view)->GetCallouts())
    for (const VekISpecObject_var& letter : {mark->GetText1(), mark->GetText2()})
      if (letter) leftOut.insert(letter->GetImpl(0));
  VekMathPoint2D corners[4];
  if (FAILED(title->GetBoundingBox(corners))) return;
  double angle = 0, x = 0, y = 0;
  view->GetAngle(angle);
  title->GetPosition(x, y);
  const double reach = angle != 0 ? 2 * kFarthest : kFarthest;
  VekMathBox2D box, area, onSheet = PutOnSheet(view, {std::begin(corners), std::end(corners)});
  for (const VekMathPoint2D& corner : corners) box.AddPoint(corner);
  area = box;
  area.Inflate(reach / scale);
  onSheet.Inflate(reach);
  box.Inflate(kRoom / scale);
  VekDrawnLines drawn(view, area, leftOut);
  const auto isFree = [&](const VekMathVector2D& way) {
    const VekMathVector2D move = VekTurn(way * (1 / scale), -angle);
    return drawn.IsFree({box.GetLow() + move, box.GetHigh() + move});
  };
  VekMathVector2D start;
  if (angle != 0) start.SetY(-FindWayDown(isFree, kFarthest));
  drawn.KeepWithin(room.GetRoomOf(view, onSheet));
  for (const VekMathVector2D& way : ListPlacesOfTitle()) {
    if (!isFree(start + way)) continue;
    const VekMathVector2D move = VekTurn((start + way) * (1 / scale), -angle);
    if (move.Norm() > 0) title->SetPosition(x + move.GetX(), y + move.GetY());
    return;
  }
}

void AddTitle(const VekIDftView_var& view, VekMathPoint2D top, SheetRoom& room) {
  constexpr int kMiddleBelow = 6;
  VekUnicodeString prefix, letter, suffix, formula, name;
  VekDbiViewToolbox::GetViewNameValues(view, prefix, letter, suffix, formula, name);
  const VekUnicodeString scale = WriteOwnScale(view);
  if (letter.IsEmpty() && scale.IsEmpty()) return;
  VekMathPoint2D place;
  double angle = 0;
  top.SetY(FindTopOfMarks(view, top));
  VekDftGenCoordConvertor(view).SheetToView(top + VekMathVector2D(0, kGapBelowTitle), place);
  view->GetAngle(angle);
  VekIDrwText_var title = VekIDrwAnnotationFactory_var(view)->CreateText(place.GetX(), place.GetY(), "");
  VekIDrwTextProperties_var(title)->SetFontSize(kLettersOfTitle);
  title->SetAnchorPoint(kMiddleBelow);
  VekIDrwAnnotation_var(title)->SetAngle(-angle * 180 / VekPI);
  if (letter.IsEmpty())
    title->SetString(scale);
  else
    Write(*title, view, scale);
  FindRoomForTitle(view, title, room);
  room.Measure(view);
}

// ---- Letters ----

// Upright, those of details on their frames. Nothing can stay there: from the frame it goes to the nearest
// place.
static void PutBackLetters(const VekIDftView_var& view) {
  const VekListValVekISpecObject_var marks = VekIView_var(view)->GetCallouts();
  double angle = 0;
  view->GetAngle(angle);
  for (const VekIDrwCallout_var mark : marks)
    for (const VekIDrwAnnotation_var letter : {mark->GetText1(), mark->GetText2()})
      if (letter && angle != 0) letter->SetAngle(-angle * 180 / VekPI);
  for (const VekIDrwDetailCallout_var detail : marks) {
    VekIDrwEltWithLeader_var letter = detail ? detail->GetText1() : VekISpecObject_var();
    VekListVal<VekMathPoint2D> leader;
    if (!letter || !letter->GetLeaderCount()) continue;
    letter->GetLeader(1)->GetPoints(leader);
    const VekMathPoint2D& tip = leader[leader.Size()];
    VekIDrwText_var(letter)->SetPosition(tip.GetX(), tip.GetY());
  }
}

void PlaceLetters(const VekISheet_var& sheet) {
  for (const VekIDftView_var view : sheet->GetViews()) PutBackLetters(view);
  SheetRoom room(sheet);
  for (const VekIDftView_var view : sheet->GetViews()) {
    const VekListValVekISpecObject_var marks = VekIView_var(view)->GetCallouts();
    if (!marks.Size()) continue;
    const VekRoomOnSheet left = room.GetRoomOf(view);
    VekMakeRoomForLetters(view, marks, &left);
    room.Measure(view);
  }
}
