// Marks of section and auxiliary views: a line with corners where one looks from, and at each of its ends an
// arrow with a letter.
#include "interfaces/callout_profile.h"
#include "interfaces/closed_descendants.h"
#include "operators/callout.h"
#include "operators/letter_pair.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/object_services.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/events.h"

namespace {

constexpr char kCornerLength[] = "CornerLength_double";
constexpr char kOldCornerLength[] = "CornerLength";  // in whole millimetres
constexpr char kAttached[] = "ArrowsAttachement";
constexpr char kArrowPosition[] = "ArrowPosition";

double GetTolerance(double value) {
  return VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, value);
}

// A unit vector, counterclockwise from the x axis: 0 gives (1, 0) and 90 gives (0, 1).
VekMathVector2D GetDirection(double degrees) {
  const double angle = degrees * VekPI / 180;
  return {std::cos(angle), std::sin(angle)};
}

// The two kinds differ in their operator, and in the style that they take.
class ProfileCallout : public VekDrwCallout,
                       public virtual VekDrwProfileCallout,
                       public VekIDrwCalloutOnPaper,
                       public VekClosedDescendants {
 public:
  int Update(const VekBaseUnknown_var&) override {
    VekDrwCallout::Update();
    return 0;
  }
  int Build() override;
  void FollowScale(double former) override;
  void MakeRoomForLetters(VekDrawnLines& drawn) override;

  int GetCornerThickness() override { return Fields().GetInteger("CornerThickness"); }
  int GetCornerLinetype() override { return Fields().GetInteger("CornerLinetype"); }
  double GetCornerLength() override;
  bool GetArrowsAttachement() override { return Fields().GetInteger(kAttached) != 0; }
  // 50 stands when the feature holds no position.
  int GetArrowPosition() override { return Fields().GetInteger(kArrowPosition, 50); }
  void SetCornerThickness(int thickness) override { SetLook("CornerThickness", thickness); }
  void SetCornerLinetype(int lineType) override { SetLook("CornerLinetype", lineType); }
  void SetCornerLength(double length) override;
  void SetArrowsAttachement(int attached) override;
  // A position outside 0 to 100 is ignored without any sign to the caller.
  void SetArrowPosition(int position) override {
    if (position >= 0 && position <= 100) Fields().SetInteger(kArrowPosition, position);
  }

  // ---- In the tree it only has what its profile was drawn on
  void GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override;

 protected:
  // Tells whether the operator is of the kind that this callout belongs to. Build leaves
  // everything as it is when the answer is false.
  virtual bool Marks(const VekISpecObject_var& viewOperator) = 0;
  // AddLetter creates new letters in this style.
  virtual const char* GetStyleName() = 0;
  // What a letter of an old drawing is reported as.
  virtual const char* GetKindName() = 0;

 private:
  // The setters for thickness and line type end here, and so does a virtual call from the base
  // class. Values outside 1 to 127 are dropped before the base class sees them.
  void SetLook(const char* attribute, int value) override {
    if (value > 0 && value < 128) VekDrwCallout::SetLook(attribute, value);
  }
  ArrowPlace GetPlace(const VekIDrwMarkupArrow_var& arrow);
  ArrowPlace MoveArrow(const VekIDrwMarkupArrow_var& arrow, const ProfileEnd& end);
  VekISpecObject_var AddLetter(const VekIDrwMarkupArrow_var& arrow, const ProfileEnd& end);
  void ReportOldText(const VekISpecObject_var& letter);
};

// ---- Arrows and letters ----

ProfileCallout::ArrowPlace ProfileCallout::GetPlace(const VekIDrwMarkupArrow_var& arrow) {
  // Reads the end of the profile back from the arrow as it stands, the reverse of MoveArrow. The
  // answer depends on the arrow and on the attachment flag, so callers take it before they change
  // either.
  return {FindEndOnProfile(*arrow, GetArrowsAttachement()), arrow->GetAngle()};
}

// Its point is the tip, which lies on the profile or an arrow's length before it.
ProfileCallout::ArrowPlace ProfileCallout::MoveArrow(const VekIDrwMarkupArrow_var& arrow,
                                                     const ProfileEnd& end) {
  const VekMathPoint2D tip = GetArrowsAttachement() ? end.point : end.point + end.sight * arrow->GetLength();
  // GetAngleTo answers in radians, while arrows and ArrowPlace count in degrees.
  const double angle = VekMathVector2D(1, 0).GetAngleTo(end.sight) * 180 / VekPI;
  arrow->SetPoint(tip.GetX(), tip.GetY());
  arrow->SetAngle(angle);
  if (VekIModelEvents_var events = GetImpl(0)) events->ConnectTo(arrow);
  VekDibVisuEventsToolbox::DispatchModify(arrow);
  // The end of the profile goes back, not the tip, so that the result compares with what GetPlace
  // gives.
  return {end.point, angle};
}

// Beside the upper end of its segment.
VekISpecObject_var ProfileCallout::AddLetter(const VekIDrwMarkupArrow_var& arrow, const ProfileEnd& end) {
  VekIDrwText_var letter = CreateLetter(GetStyleName());
  // Build copes with null: it hands it to the setter and sends no event.
  if (!letter) return nullptr;
  const double scale = GetScaleOfSizes();
  const VekMathDirection2D outwards = end.point - end.next;
  // When the end itself is the upper point, the place is pushed outwards by half a corner. With
  // the end at (0, 20), the next point at (0, 0), a corner of 4 and a scale of 0.5, that is 20 + 4
  // / 2 / 0.5 = 24. On a level segment the next point is taken.
  const VekMathPoint2D upper =
      end.point.GetY() > end.next.GetY() ? end.point + outwards * (GetCornerLength() / 2 / scale) : end.next;
  // Leads to the end of the arrow that is off the profile. An attached arrow touches the profile
  // with its tip and has its tail behind, hence the minus.
  const double reach = (GetArrowsAttachement() ? -1 : 1) * arrow->GetLength() / scale;
  PositionTextForSectionAndAuxiliary(letter, end.point + end.sight * reach, end.point, upper);
  return letter;
}

// Letters stay upright: beside an arrow that has turned, they take up more room, or less.
static double KeepGap(double distance, const VekMathVector2D& box, const VekMathVector2D& former,
                      const VekMathVector2D& now) {
  // Half of the room that the box takes up along an axis: a box of 10 by 4 reaches 5 along x, 2
  // along y, and about 4.95 at 45 degrees.
  const auto reach = [&](const VekMathVector2D& axis) {
    return (box.GetX() * std::abs(axis.GetX()) + box.GetY() * std::abs(axis.GetY())) / 2;
  };
  // The middle is nearer than the box reaches, so the letter lies across the line and there is no
  // gap to keep.
  if (std::abs(distance) < reach(former)) return 0;
  return std::copysign(reach(now) - reach(former), distance);
}

static void MoveLetter(const VekIDrwText_var& letter, const VekDrwCallout::ArrowPlace& former,
                       const VekDrwCallout::ArrowPlace& now, const ProfileEnd* end = nullptr) {
  VekMathPoint2D corners[4];
  double x = 0, y = 0;
  letter->GetBoundingBox(corners);
  letter->GetPosition(x, y);
  // Corners 0 and 3 are used as opposite ones: their difference is width and height, and half of
  // it leads to the middle.
  const VekMathVector2D box = corners[3] - corners[0];
  const VekMathPoint2D middle = corners[0] + box / 2,
                       moved = VekDrwCallout::MoveTextWithArrow(former, now, middle);
  VekMathVector2D move = moved - middle;
  // First along the arrow, then across it. Both distances are measured from `moved`, so the
  // correction in one direction doesn't change the other.
  for (int turn : {0, 90}) {
    const VekMathVector2D before = GetDirection(former.angle + turn), axis = GetDirection(now.angle + turn);
    move = move + axis * KeepGap((moved - now.onProfile) * axis, box, before, axis);
  }
  // The position of a text need not be the middle of its box, so it is shifted by the same move
  // instead of being set to the middle.
  letter->SetPosition(x + move.GetX(), y + move.GetY());
  const VekMathVector2D arrow = GetDirection(now.angle);
  // Only Build passes `end`. After a turn the letter may have come to lie over the profile; it is
  // pushed along the arrow's line, towards the side where its middle already is.
  if (end && now.angle != former.angle)
    VekDrwCallout::KeepOffProfile(letter, end->point, end->next,
                                  (moved - now.onProfile) * arrow > 0 ? arrow : -arrow);
}

// Brings arrows and letters to where the profile runs now. The answer is 0 in every case, also
// when it stops early, and by then nothing has been changed: it needs a father with generation
// parameters, an operator of the right kind and two points at least.
int ProfileCallout::Build() {
  VekIView_var parent = GetFather();
  const VekISpecObject_var marked = GetFeature();
  if (!parent || !parent->GetGenerSpec() || !marked || !Marks(marked)) return 0;
  const CalloutProfile profile = ReadCalloutProfile(marked, parent);
  if (profile.points.size() < 2) return 0;

  const ProfileEnds ends(profile);
  // Lets one loop serve both ends; `keep` is the setter for the letter of that end. The entries
  // refer into `ends`, which therefore has to outlive them.
  const struct {
    const ProfileEnd& end;
    VekIDrwMarkupArrow_var arrow;
    VekISpecObject_var letter;
    void (VekIDrwCallout::*keep)(const VekISpecObject_var&);
  } both[] = {{ends.start, GetStartArrow(), GetText1(), &VekIDrwCallout::SetText1},
              {ends.end, GetEndArrow(), GetText2(), &VekIDrwCallout::SetText2}};
  bool hasMoved = false;
  for (const auto& [end, arrow, letter, keep] : both) {
    if (!arrow) continue;
    // The order in this declaration counts: `former` is initialized first, and MoveArrow then
    // overwrites what GetPlace has read.
    const ArrowPlace former = GetPlace(arrow), now = MoveArrow(arrow, end);
    if (!letter) {
      const VekISpecObject_var added = AddLetter(arrow, end);
      (this->*keep)(added);
      // Sent after the callout has taken the letter, so that a listener finds the two already
      // joined.
      if (added) VekDrwTextFactory::SendEvent(VekIDrwText_var(added), VekDrwTextFactory::kCreated);
    } else {
      if (VekIDrwText_var text = letter) MoveLetter(text, former, now, &end);
      ReportOldText(letter);
      // A letter added just now doesn't count, as it was placed for this profile. Points are
      // compared within the tolerance but angles exactly, so the slightest turn counts as a move.
      hasMoved |= former.onProfile.DistanceTo(now.onProfile) > VekGetDefaultTolerance().GetLength() ||
                  former.angle != now.angle;
    }
  }
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
  // Room is made once, after both arrows and both letters have their new places.
  if (hasMoved) VekMakeRoomForLetters(parent, {GetImpl(0)});
  return 0;
}

// One letter can be reported twice: as a default text, which also takes an identifier on the
// operator, and as a simple text.
void ProfileCallout::ReportOldText(const VekISpecObject_var& letter) {
  const std::string text = std::string("SimpleText not accepted for ") + GetKindName() + " callout";
  VekIDrwSubString_var parts = letter;
  VekUnicodeString shown;
  if (parts && FindIdentifier(GetFeature())) {
    parts->SetRange(0, 0, 0);
    parts->GetText(shown);
    if (shown == "SetAsDefault") VekSysLogAbend((text + " (default)").c_str());
  }
  if (VekIDrwSimpleText_var(letter)) VekSysLogAbend(text.c_str());
}

void ProfileCallout::FollowScale(double former) {
  // Letters follow about the ends that the arrows mark before Build. Were Build to run first, the
  // arrows would have moved, and GetPlace would no longer tell where the letters had stood.
  if (VekIDrwMarkupArrow_var arrow = GetStartArrow())
    VekDrwCallout::FollowScale(GetText1(), GetPlace(arrow).onProfile, former);
  if (VekIDrwMarkupArrow_var arrow = GetEndArrow())
    VekDrwCallout::FollowScale(GetText2(), GetPlace(arrow).onProfile, former);
  Build();  // the profile of an auxiliary view may depend on the scale
}

void ProfileCallout::MakeRoomForLetters(VekDrawnLines& drawn) {
  const std::pair<VekIDrwMarkupArrow_var, VekIDrwText_var> both[] = {{GetStartArrow(), GetText1()},
                                                                     {GetEndArrow(), GetText2()}};
  const double scale = GetScaleOfSizes();
  std::vector<std::pair<VekIDrwText_var, VekMathVector2D>> letters;  // moved so far by the breaks of the view
  // Runs in step with `letters`, index by index: an end that is skipped is missing from both.
  // Points and boxes here are those shown in the broken view.
  std::vector<LetterAtArrow> placed;
  for (const auto& [arrow, letter] : both) {
    if (!arrow || !letter) continue;
    const ArrowPlace place = GetPlace(arrow);
    const double reach = (GetArrowsAttachement() ? -1 : 1) * arrow->GetLength() / scale;
    VekMathPoint2D shown;
    if (GetPointInBrokenView(GetFather(), place.onProfile, shown) != S_OK) continue;  // it is left out
    letters.emplace_back(letter, shown - place.onProfile);
    placed.push_back({{GetImpl(0), shown, shown + GetDirection(place.angle) * reach},
                      GetBox(letter, letters.back().second)});
  }
  // The two letters are first weighed against each other, which takes both ends. With one end left
  // out, the remaining letter goes straight to the search below.
  if (letters.size() == 2) {
    const auto moves = MakeRoomForPair({placed[0], placed[1]}, 1 / scale, drawn);
    for (int i : {0, 1}) Move(letters[i].first, moves[i]);
  }
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const auto& [letter, shift] = letters[i];
    // Taking the shift off leads back to the coordinates of the unbroken view: an end at x = 100
    // that is shown at 80 has a shift of -20, and 80 + 20 is 100 again.
    MakeRoom(letter, placed[i].arrow.from - shift, placed[i].arrow.to - shift, shift, drawn);
  }
}

// ---- Looks ----

double ProfileCallout::GetCornerLength() {
  // The old attribute counts only where the new one is missing, and 1 where both are.
  const double length = Fields().GetDouble(kCornerLength, Fields().GetInteger(kOldCornerLength, 1));
  // Zero, a negative length or one below the tolerance is answered with a small substitute; the
  // stored value stays as it is.
  return GetTolerance(1e-10) > length ? GetTolerance(0.1) : length;
}
void ProfileCallout::SetCornerLength(double length) {
  // Lengths out of range are ignored. The old attribute isn't written, as the new one goes before
  // it when read.
  if (length > 0 && length < VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLargestCoordinate, 1e6))
    Fields().SetDouble(kCornerLength, length);
}

// The arrows go to the other side of the profile, and their letters with them.
void ProfileCallout::SetArrowsAttachement(int attached) {
  const int former = Fields().GetInteger(kAttached);
  // Setting the same value again must not reach the loop, which would throw the letters across the
  // profile once more.
  if (former == attached) return;
  const std::pair<VekIDrwMarkupArrow_var, VekISpecObject_var> both[] = {{GetStartArrow(), GetText1()},
                                                                        {GetEndArrow(), GetText2()}};
  for (const auto& [arrow, letter] : both) {
    if (!arrow) continue;
    const ArrowPlace place = GetPlace(arrow);
    const VekMathPoint2D tip =
        place.onProfile + GetDirection(place.angle) * (attached ? 0 : arrow->GetLength());
    arrow->SetPoint(tip.GetX(), tip.GetY());
    VekDibVisuEventsToolbox::DispatchModify(arrow);
    // The arrow keeps its angle and only its tip moves. The half turn is there for the letter
    // alone, to bring it across the end of the profile.
    if (VekIDrwText_var text = letter) MoveLetter(text, place, {place.onProfile, place.angle + 180});
  }
  // Stored last, because GetPlace in the loop has to read the arrows by the former flag.
  if (Fields().Has(kAttached)) Fields().SetInteger(kAttached, attached);
}

void ProfileCallout::GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) {
  // Through the string class the text is compared; two plain char pointers would be compared by
  // address. For other interfaces the list is left untouched.
  if (interfaceName != VekUnicodeString(VekIDbiSynchronizableObject::ClassName())) return;
  // The sources behind the connectors are listed, not the imported geometry itself. Geometry
  // without a connector is passed over.
  for (const VekIDrwImportedGeometry_var imported : VekFields(GetFeature()).GetFeatures("ImportedGeomList"))
    if (VekIDbiSynchronizableObject_var source = imported ? imported->GetConnector() : VekIConnector_var())
      children.Append(source);
}

}  // namespace

// ---- The two kinds ----

class VekDrwSectionCallout : public ProfileCallout, public VekIDrwSectionCallout {
  VEK_COMPONENT(VekDrwSectionCallout, VekDrwCallout)
 protected:
  // The handle is null when the operator doesn't answer the interface, so the conversion itself is
  // the test of its kind.
  bool Marks(const VekISpecObject_var& viewOperator) override { return VekISection_var(viewOperator); }
  const char* GetStyleName() override { return "SectionCallout"; }
  const char* GetKindName() override { return "section"; }
};
class VekDrwProjectionCallout : public ProfileCallout, public VekIDrwProjectionCallout {
  VEK_COMPONENT(VekDrwProjectionCallout, VekDrwCallout)
 protected:
  bool Marks(const VekISpecObject_var& viewOperator) override { return VekIProjection_var(viewOperator); }
  const char* GetStyleName() override { return "ProjectionCallout"; }
  const char* GetKindName() override { return "projection"; }
};

// Keeps the two kinds alike in the interfaces that they answer. Only their own interface and the
// late type differ, so an interface added here comes to both.
#define PLENDOR_PROFILE_CALLOUT(Class, Interface, lateType) \
  VEK_EXTENSION(Class, VekDataExtension, lateType)          \
  VEK_ANSWERS(Class, Interface)                             \
  VEK_ANSWERS(Class, VekIDrwCallout)                        \
  VEK_ANSWERS(Class, VekIDrwCalloutOnPaper)                 \
  VEK_ANSWERS(Class, VekISpecObject)                        \
  VEK_ANSWERS(Class, LifeCycleObject)                       \
  VEK_ANSWERS(Class, VekIDescendants)
PLENDOR_PROFILE_CALLOUT(VekDrwSectionCallout, VekIDrwSectionCallout, "DrwSectionCallout")
PLENDOR_PROFILE_CALLOUT(VekDrwProjectionCallout, VekIDrwProjectionCallout, "DrwProjectionCallout")
