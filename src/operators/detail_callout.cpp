// Marks of details: a frame around what is enlarged, with a letter beside it.
#include "interfaces/callout_profile.h"
#include "operators/callout.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/representations.h"
#include "startup/switches.h"

// Between two builds, the start arrow keeps the place that the last one chose for the letter: where the user
// moved it, it goes on from there.
class VekDrwDetailCallout : public VekDrwCallout, public VekIDrwDetailCallout, public VekIDrwCalloutOnPaper {
  VEK_COMPONENT(VekDrwDetailCallout, VekDrwCallout)
 public:
  int Update(const VekBaseUnknown_var&) override {
    VekDrwCallout::Update();
    return 0;
  }
  int Build() override;
  void FollowScale(double former) override;
  void MakeRoomForLetters(VekDrawnLines& drawn) override;

  VekISpecObject_var GetNearestProfileElement(const VekMathPoint2D& point) override;
  void RequestTextReposition() override { putsLetterBack_ = true; }
  void AddTextLeader(const VekMathPoint2D* point) override;

 private:
  DetailFrame ReadFrame() { return ReadDetailFrame(GetFeature(), GetFather()); }
  // Other forms have their letter at the frame.
  bool HasLeader() { return GetVisibilityMode() == 1; }
  double GetReach();
  VekMathPoint2D FindLetterPlace(const VekMathPoint2D& onFrame);
  void PlaceArrows(const VekMathPoint2D& onFrame);
  void AddLetter(const VekMathPoint2D& place, const VekMathPoint2D& onFrame);
  void KeepIdentifier(const VekISpecObject_var& letter);
  void MoveLetter(const VekIDrwText_var& letter, const VekMathVector2D& move, const VekMathPoint2D& onFrame);
  VekIDrwLeader_var FindLeader();
  VekMathPoint2D FindTip();  // of the leader, if there is one
  void AimLeader(const VekMathPoint2D& tip);
  struct Place;
  Place FindRoom(const DetailFrame& frame, const VekMathBox2D& letter, const VekMathVector2D& shift,
                 const VekDrawnLines& drawn);
  int CountMistakes(const VekMathBox2D& letter, const VekMathPoint2D& tip, const VekDrawnLines& drawn);
  bool IsWellPlaced(const VekIDrwText_var& letter, const VekMathVector2D& shift, const VekDrawnLines& drawn);

  bool putsLetterBack_ = false;  // at the next build
};
VEK_EXTENSION(VekDrwDetailCallout, VekDataExtension, "DrwDetailCallout")
VEK_ANSWERS(VekDrwDetailCallout, VekIDrwDetailCallout)
VEK_ANSWERS(VekDrwDetailCallout, VekIDrwCallout)
VEK_ANSWERS(VekDrwDetailCallout, VekIDrwCalloutOnPaper)
VEK_ANSWERS(VekDrwDetailCallout, VekISpecObject)
VEK_ANSWERS(VekDrwDetailCallout, LifeCycleObject)

static constexpr double kLeaderGap = 1.5;  // on paper, between the letter and its leader

static VekMathPoint2D StartLeader(VekMathBox2D letter, const VekMathPoint2D& tip, double scale) {
  letter.Inflate(kLeaderGap / scale);
  return {std::clamp(tip.GetX(), letter.GetXMin(), letter.GetXMax()),
          std::clamp(tip.GetY(), letter.GetYMin(), letter.GetYMax())};
}

// ---- The letter's place ----

// Of the line from the frame to the letter, and on below it.
double VekDrwDetailCallout::GetReach() {
  constexpr double kOnPaper = 20;
  return Switch::DRW_GEN_DETAIL_ARROW_LENGTH ? kOnPaper : kOnPaper / VekGetScaleOnPaper(GetImpl(0));
}

VekMathPoint2D VekDrwDetailCallout::FindLetterPlace(const VekMathPoint2D& onFrame) {
  constexpr double kRight = 5, kUp = 3.5;
  if (!HasLeader()) return onFrame;
  const double reach = GetReach(), scale = VekGetScaleOnPaper(GetImpl(0));
  const VekMathDirection2D slope(1, 1);
  return onFrame + slope * reach + VekMathVector2D(reach + kRight / scale, kUp / scale);
}

int VekDrwDetailCallout::Build() {
  const DetailFrame frame = ReadFrame();
  VekIDrwMarkupArrow_var start = GetStartArrow(), end = GetEndArrow();
  if (frame.curves.empty() || !start || !end) return 0;
  const VekMathPoint2D place = FindLetterPlace(frame.upperRight);
  double x = 0, y = 0;
  start->GetPoint(x, y);
  const VekMathVector2D move = x == 0 && y == 0 ? VekMathVector2D() : place - VekMathPoint2D(x, y);

  const VekISpecObject_var letter = GetText1();
  if (VekIDrwSimpleText_var(letter)) {
    PlaceArrows(frame.upperRight);
    return 0;
  }
  if (!letter)
    AddLetter(place, frame.upperRight);
  else
    KeepIdentifier(letter);
  start->SetPoint(place.GetX(), place.GetY());
  if (letter) MoveLetter(letter, move, frame.upperRight);
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
  if (letter && move.Norm() > VekGetDefaultTolerance().GetLength())
    VekMakeRoomForLetters(GetFather(), {GetImpl(0)});
  return 0;
}

// Letters of old drawings have no leader: the arrows run from the frame to them, with a bend.
void VekDrwDetailCallout::PlaceArrows(const VekMathPoint2D& onFrame) {
  constexpr double kBack = 225;
  VekIDrwMarkupArrow_var start = GetStartArrow(), end = GetEndArrow();
  const double reach = HasLeader() ? GetReach() : start->GetLength();
  const VekMathPoint2D bend = onFrame + VekMathDirection2D(1, 1) * reach;
  start->SetPoint(onFrame.GetX(), onFrame.GetY());
  start->SetAngle(kBack);
  end->SetPoint(bend.GetX() + reach, bend.GetY());
  end->SetAngle(0);
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
}

void VekDrwDetailCallout::AddLetter(const VekMathPoint2D& place, const VekMathPoint2D& onFrame) {
  constexpr int kLowerLeft = 3;
  VekIDrwText_var letter = CreateLetter("DetailCallout");
  if (!letter) return;
  letter->SetAnchorPoint(kLowerLeft);
  letter->SetPosition(place.GetX(), place.GetY());
  SetText1(letter);
  VekDrwTextFactory::SendEvent(letter, VekDrwTextFactory::kCreated);
  if (HasLeader()) AddTextLeader(&onFrame);
}

// A letter that the user replaced by a text shows the name of the view again.
void VekDrwDetailCallout::KeepIdentifier(const VekISpecObject_var& letter) {
  VekIDrwSubString_var parts = letter;
  VekICkeParm_var identifier = FindIdentifier(GetFeature());
  VekListValVekBaseUnknown_var linked;
  VekRawCollint positions;
  VekUnicodeString text;
  if (!parts || !identifier) return;
  parts->SetRange(0, 0);
  parts->GetText(text);
  parts->GetLinkedParameters(linked, positions);
  if (linked.Size() ? linked[1] == identifier : text != VekUnicodeString("SetAsDefault")) return;
  const int first = linked.Size() ? positions[1] : 0;
  parts->SetRange(first, first + 1);
  parts->InsertParameter(identifier, "");
}

void VekDrwDetailCallout::MoveLetter(const VekIDrwText_var& letter, const VekMathVector2D& move,
                                     const VekMathPoint2D& onFrame) {
  const bool isPutBack = std::exchange(putsLetterBack_, false);
  double x = 0, y = 0;
  if (!letter) return;
  const VekMathPoint2D tip = isPutBack ? onFrame : FindTip() + move;
  if (isPutBack) {
    GetStartArrow()->GetPoint(x, y);
  } else {
    letter->GetPosition(x, y);
    x += move.GetX(), y += move.GetY();
  }
  letter->SetPosition(x, y);
  AimLeader(tip);
}

void VekDrwDetailCallout::FollowScale(double former) {
  VekIDrwMarkupArrow_var start = GetStartArrow();
  const DetailFrame frame = ReadFrame();
  if (!start || frame.curves.empty() || VekIDrwSimpleText_var(GetText1())) return;
  const VekMathPoint2D place = FindLetterPlace(frame.upperRight);
  start->SetPoint(place.GetX(), place.GetY());
  const VekMathPoint2D tip = FindTip();
  VekDrwCallout::FollowScale(GetText1(), frame.upperRight, former);
  AimLeader(tip);
}

// ---- Room for the letter ----

struct VekDrwDetailCallout::Place {
  VekMathPoint2D tip, middle;  // of leader and letter
  double cost = VekMathInfinite;
};

// By a leader, whose tip lies on the frame.
static int CountCrossed(const VekMathPoint2D& start, const VekMathPoint2D& tip, double scale,
                        const VekDrawnLines& drawn) {
  constexpr double kTouch = 0.5;
  constexpr int kMostCrossed = 20;  // where more is crossed, another one does not matter
  const double length = start.DistanceTo(tip) * scale;
  return length > kTouch ? drawn.CountCrossings(start, tip + (start - tip) * (kTouch / length), kMostCrossed)
                         : 0;
}

// By which the letter is taken for that of another mark, or another one for that of this mark.
int VekDrwDetailCallout::CountMistakes(const VekMathBox2D& letter, const VekMathPoint2D& tip,
                                       const VekDrawnLines& drawn) {
  const double scale = VekGetScaleOnPaper(GetImpl(0));
  const VekDrawnLines::LineOfMark leader{GetImpl(0), StartLeader(letter, tip, scale), tip};
  return !drawn.IsTakenFor(leader, letter, kRoom / scale) +
         drawn.CountMistakes(leader, (kLeaderGap + kRoom) / scale);
}

// Long leaders are bad, those that cross something are worse. Worst are places where the letter could be
// taken for that of another mark.
VekDrwDetailCallout::Place VekDrwDetailCallout::FindRoom(const DetailFrame& frame, const VekMathBox2D& letter,
                                                         const VekMathVector2D& shift,
                                                         const VekDrawnLines& drawn) {
  constexpr double kShortest = 9, kLongest = 60, kStep = 2, kOfDirection = 4, kOfCrossing = 15,
                   kOfMistake = 100;
  const double scale = VekGetScaleOnPaper(GetImpl(0));
  const VekMathVector2D half = (letter.GetHigh() - letter.GetLow()) / 2;
  Place best;
  for (const VekMathPoint2D& point : frame.outline) {
    const VekMathDirection2D out = point - frame.GetMiddle();
    const double reach = half.GetX() * std::abs(out.GetX()) + half.GetY() * std::abs(out.GetY()),
                 turn = std::abs(VekMathVector2D(1, 1).GetAngleTo(out));
    for (double length = kShortest; length <= kLongest; length += kStep) {
      Place place{point + shift, point + shift + out * (length / scale + reach)};
      VekMathBox2D box(place.middle - half, place.middle + half);
      place.cost = length + kOfDirection * turn;
      if (place.cost >= best.cost) break;  // and the longer ones cost more
      const VekMathPoint2D start = StartLeader(box, place.tip, scale);
      box.Inflate(kRoom / scale);
      if (!drawn.IsFree(box)) continue;
      place.cost += kOfCrossing * CountCrossed(start, place.tip, scale, drawn);
      if (place.cost < best.cost)
        place.cost +=
            kOfMistake * CountMistakes({place.middle - half, place.middle + half}, place.tip, drawn);
      if (place.cost < best.cost) best = place;
    }
  }
  return best;
}

void VekDrwDetailCallout::MakeRoomForLetters(VekDrawnLines& drawn) {
  VekIDrwText_var letter = GetText1();
  const DetailFrame frame = ReadFrame();
  if (!letter || frame.curves.empty()) return;
  VekMathPoint2D reference;
  GetPointInBrokenView(GetFather(), frame.GetReference(), reference);
  const VekMathVector2D shift = reference - frame.GetReference();
  if (!HasLeader()) {
    const VekMathPoint2D tip = FindTip();
    AimLeader(tip + MakeRoom(letter, frame.upperRight, frame.upperRight, shift, drawn));
    return;
  }
  const VekMathBox2D box = GetBox(letter, shift);
  if (!IsWellPlaced(letter, shift, drawn)) {
    const Place place = FindRoom(frame, box, shift, drawn);
    const VekMathVector2D move = place.middle - (box.GetLow() + (box.GetHigh() - box.GetLow()) / 2);
    double x = 0, y = 0;
    letter->GetPosition(x, y);
    if (place.cost < VekMathInfinite) {
      letter->SetPosition(x + move.GetX(), y + move.GetY());
      AimLeader(place.tip - shift);
    }
  }
  const VekMathBox2D placed = GetBox(letter, shift);
  drawn.AddText(placed);
  const VekMathPoint2D tip = FindTip() + shift;
  if (FindLeader()) drawn.AddLeader(StartLeader(placed, tip, VekGetScaleOnPaper(letter)), tip);
}

// Whoever moved the letter to where its leader crosses something had a reason.
bool VekDrwDetailCallout::IsWellPlaced(const VekIDrwText_var& letter, const VekMathVector2D& shift,
                                       const VekDrawnLines& drawn) {
  constexpr double kMoved = 0.01;
  const double scale = VekGetScaleOnPaper(letter);
  const VekMathBox2D box = GetBox(letter, shift);
  if (!StandsFree(box, scale, drawn)) return false;
  double x = 0, y = 0, chosenX = 0, chosenY = 0;
  letter->GetPosition(x, y);
  GetStartArrow()->GetPoint(chosenX, chosenY);
  const VekMathPoint2D tip = FindTip() + shift;
  return std::hypot(x - chosenX, y - chosenY) > kMoved / scale ||
         (!CountCrossed(StartLeader(box, tip, scale), tip, scale, drawn) && !CountMistakes(box, tip, drawn));
}

// ---- The leader ----

VekISpecObject_var VekDrwDetailCallout::GetNearestProfileElement(const VekMathPoint2D& point) {
  const DetailFrame::Curve* nearest = nullptr;
  const DetailFrame frame = ReadFrame();
  const auto getDistance = [&](const DetailFrame::Curve& curve) {
    return VekMathLine2D(curve.start, curve.end).DistanceTo(point);
  };
  for (const DetailFrame::Curve& curve : frame.curves)
    if (!nearest || getDistance(curve) < getDistance(*nearest)) nearest = &curve;
  return nearest ? VekISpecObject_var(nearest->element) : VekISpecObject_var();
}

void VekDrwDetailCallout::AddTextLeader(const VekMathPoint2D* point) {
  VekIDrwEltWithLeader_var letter = GetText1();
  const DetailFrame frame = ReadFrame();
  if (!letter || frame.curves.empty()) return;
  const VekMathPoint2D end = point ? *point : frame.upperRight;
  double tip[2];
  end.GetCoord(tip[0], tip[1]);
  VekIDrwLeader_var leader;
  if (FAILED(letter->CreateLeader(1, tip, VekSimpleArrow, leader.Receive()))) return;
  const VekISpecObject_var element = GetNearestProfileElement(end);
  const bool isSingle = frame.curves.size() == 1 && !Switch::DRW_CALLOUT_LEADER_FREE_ORIENT;
  isSingle ? leader->AttachToSingleCurve(element) : leader->AttachTo(element);
  AimLeader(end);
  leader->CompleteLink();
  leader->CompleteLayout();
}

VekIDrwLeader_var VekDrwDetailCallout::FindLeader() {
  VekIDrwEltWithLeader_var letter = GetText1();
  return letter && letter->GetLeaderCount() ? letter->GetLeader(1) : VekIDrwLeader_var();
}

VekMathPoint2D VekDrwDetailCallout::FindTip() {
  VekListVal<VekMathPoint2D> points;
  if (VekIDrwLeader_var leader = FindLeader()) leader->GetPoints(points);
  return points.Size() ? points[points.Size()] : VekMathPoint2D();
}

void VekDrwDetailCallout::AimLeader(const VekMathPoint2D& tip) {
  VekIDrwLeader_var leader = FindLeader();
  if (!leader) return;
  VekIDrwText_var letter = GetText1();
  const VekMathPoint2D start = StartLeader(GetBox(letter), tip, VekGetScaleOnPaper(letter));
  leader->SetPoint(0, start.GetX(), start.GetY());
  leader->SetPoint(1, tip.GetX(), tip.GetY());
}
