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
  bool HasLeader() { return GetForm() == 1; }
  double GetReach();
  VekMathPoint2D FindLetterPlace(const VekMathPoint2D& onFrame);
  void PlaceArrows(const VekMathPoint2D& onFrame);
  void AddLetter(const VekMathPoint2D& place, const VekMathPoint2D& onFrame);
  void AddLeaderOfStyle(const VekMathPoint2D& onFrame);
  void KeepIdentifier(const VekISpecObject_var& letter);
  void MoveLetter(const VekIDrwText_var& letter, const VekMathVector2D& move);
  void PutLetterBack(const VekIDrwText_var& letter, const VekMathPoint2D& place,
                     const VekMathPoint2D& onFrame);
  VekIDrwLeader_var FindLeader();
  VekMathPoint2D FindTip();  // of the leader, if there is one
  void AimLeader(const VekMathPoint2D& tip);
  struct Letter;
  struct Place;
  Place FindRoom(const DetailFrame& frame, Letter letter, const VekMathVector2D& shift,
                 const VekDrawnLines& drawn);
  int CountMistakes(const Letter& letter, const VekMathPoint2D& tip, const VekDrawnLines& drawn);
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

// As its view shows it: upright on the sheet, it may be slanted there. `right` and `up` lead from its middle
// to its sides.
struct VekDrwDetailCallout::Letter {
  Letter(const VekIDrwText_var& text, const VekMathVector2D& shift) {
    VekMathPoint2D corners[4];
    text->GetBoundingBox(corners);
    middle = corners[0] + (corners[3] - corners[0]) / 2 + shift;
    right = (corners[1] - corners[0]) / 2;
    up = (corners[2] - corners[0]) / 2;
  }
  VekMathBox2D GetBox() const {
    const VekMathVector2D half(std::abs(right.GetX()) + std::abs(up.GetX()),
                               std::abs(right.GetY()) + std::abs(up.GetY()));
    return {middle - half, middle + half};
  }
  // How far its box reaches in this direction.
  double GetReach(const VekMathDirection2D& out) const {
    const VekMathVector2D half = GetBox().GetHigh() - middle;
    return half.GetX() * std::abs(out.GetX()) + half.GetY() * std::abs(out.GetY());
  }
  // Leaders start beside the letter.
  VekMathPoint2D StartLeader(const VekMathPoint2D& tip, double scale) const {
    VekMathPoint2D start = middle;
    for (const VekMathVector2D& side : {right, up}) {
      if (side.Norm() == 0) continue;
      const VekMathDirection2D way = side;
      const double farthest = side.Norm() + kLeaderGap / scale;
      start += way * std::clamp((tip - middle) * way, -farthest, farthest);
    }
    return start;
  }

  VekMathPoint2D middle;
  VekMathVector2D right, up;
};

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

  const bool isPutBack = std::exchange(putsLetterBack_, false);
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
  if (isPutBack)
    PutLetterBack(letter, place, frame.upperRight);
  else
    MoveLetter(letter, move);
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
  if (HasLeader()) AddLeaderOfStyle(onFrame);
}

// Its head is that of the arrows, which the style has shaped.
void VekDrwDetailCallout::AddLeaderOfStyle(const VekMathPoint2D& onFrame) {
  AddTextLeader(&onFrame);
  if (const VekIDrwLeader_var leader = FindLeader()) leader->SetHeadType(GetStartArrow()->GetHeadType());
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

void VekDrwDetailCallout::MoveLetter(const VekIDrwText_var& letter, const VekMathVector2D& move) {
  if (!letter) return;
  const VekMathPoint2D tip = FindTip() + move;
  Move(letter, move);
  AimLeader(tip);
}

// Only now the letter gets the leader that it had no use for at the frame: one that the user deleted later
// stays away.
void VekDrwDetailCallout::PutLetterBack(const VekIDrwText_var& letter, const VekMathPoint2D& place,
                                        const VekMathPoint2D& onFrame) {
  if (!letter) return;
  letter->SetPosition(place.GetX(), place.GetY());
  if (HasLeader() && !FindLeader())
    AddLeaderOfStyle(onFrame);
  else
    AimLeader(onFrame);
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

// By which the letter is taken for that of another mark, or another one for that of this mark. The first
// counts double: within the frame of a larger detail, the leader has to cross that.
int VekDrwDetailCallout::CountMistakes(const Letter& letter, const VekMathPoint2D& tip,
                                       const VekDrawnLines& drawn) {
  const double scale = VekGetScaleOnPaper(GetImpl(0));
  const VekDrawnLines::LineOfMark leader{GetImpl(0), letter.StartLeader(tip, scale), tip};
  return (drawn.IsTakenFor(leader, letter.GetBox(), kRoom / scale) ? 0 : 2) +
         drawn.CountMistakes(leader, (kLeaderGap + kRoom) / scale);
}

// Long leaders are bad, those that cross something are worse. Worst are places where the letter could be
// taken for that of another mark.
VekDrwDetailCallout::Place VekDrwDetailCallout::FindRoom(const DetailFrame& frame, Letter letter,
                                                         const VekMathVector2D& shift,
                                                         const VekDrawnLines& drawn) {
  constexpr double kShortest = 9, kLongest = 60, kStep = 2, kOfDirection = 4, kOfCrossing = 15,
                   kOfMistake = 100;
  const double scale = VekGetScaleOnPaper(GetImpl(0));
  Place best;
  for (const VekMathPoint2D& point : frame.outline) {
    const VekMathDirection2D out = point - frame.GetMiddle();
    const double reach = letter.GetReach(out), turn = std::abs(VekMathVector2D(1, 1).GetAngleTo(out));
    for (double length = kShortest; length <= kLongest; length += kStep) {
      Place place{point + shift, point + shift + out * (length / scale + reach)};
      letter.middle = place.middle;
      place.cost = length + kOfDirection * turn;
      if (place.cost >= best.cost) break;  // and the longer ones cost more
      VekMathBox2D box = letter.GetBox();
      box.Inflate(kRoom / scale);
      if (!drawn.IsFree(box)) continue;
      place.cost += kOfCrossing * CountCrossed(letter.StartLeader(place.tip, scale), place.tip, scale, drawn);
      if (place.cost < best.cost) place.cost += kOfMistake * CountMistakes(letter, place.tip, drawn);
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
  if (!IsWellPlaced(letter, shift, drawn)) {
    const Letter former(letter, shift);
    const Place place = FindRoom(frame, former, shift, drawn);
    const VekMathVector2D move = place.middle - former.middle;
    double x = 0, y = 0;
    letter->GetPosition(x, y);
    if (place.cost < VekMathInfinite) {
      letter->SetPosition(x + move.GetX(), y + move.GetY());
      AimLeader(place.tip - shift);
    }
  }
  const Letter placed(letter, shift);
  drawn.AddText(placed.GetBox());
  const VekMathPoint2D tip = FindTip() + shift;
  if (FindLeader()) drawn.AddLeader(placed.StartLeader(tip, VekGetScaleOnPaper(letter)), tip);
}

// Whoever moved the letter to where its leader crosses something had a reason.
bool VekDrwDetailCallout::IsWellPlaced(const VekIDrwText_var& letter, const VekMathVector2D& shift,
                                       const VekDrawnLines& drawn) {
  constexpr double kMoved = 0.01;
  const double scale = VekGetScaleOnPaper(letter);
  const Letter placed(letter, shift);
  if (!StandsFree(placed.GetBox(), scale, drawn)) return false;
  double x = 0, y = 0, chosenX = 0, chosenY = 0;
  letter->GetPosition(x, y);
  GetStartArrow()->GetPoint(chosenX, chosenY);
  const VekMathPoint2D tip = FindTip() + shift;
  return std::hypot(x - chosenX, y - chosenY) > kMoved / scale ||
         (!CountCrossed(placed.StartLeader(tip, scale), tip, scale, drawn) &&
          !CountMistakes(placed, tip, drawn));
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
  const VekMathPoint2D start = Letter(letter, {}).StartLeader(tip, VekGetScaleOnPaper(letter));
  leader->SetPoint(0, start.GetX(), start.GetY());
  leader->SetPoint(1, tip.GetX(), tip.GetY());
}
