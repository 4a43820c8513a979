// Marks in the view that another one was taken from: what all kinds have in common.
#pragma once

#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/letter_room.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"

// It owns its letters and arrows: they come and go with it.
class VekDrwCallout : public VekSpecObjectExt, public virtual VekDrwLineCallout {
  VEK_COMPONENT(VekDrwCallout, VekSpecObjectExt)
 public:
  VekUnicodeString GetDisplayName() override;
  void SetDisplayName(const VekUnicodeString& name) override;
  void Remove(const VekBaseUnknown_var& child, int mode = 0) override;

  // Below 0 while its profile is being drawn: it then hears of changes of the sketch.
  void SetVisibilityMode(int mode) override;
  int GetVisibilityMode() override;
  VekISpecObject_var GetFeature() override;
  void SetFeature(const VekISpecObject_var& feature) override;
  VekIViewName_var GetViewName() override;
  void SetViewName(const VekIViewName_var& name) override;
  VekISpecObject_var GetText1() override;
  void SetText1(const VekISpecObject_var& text) override { SetText("Text1", text); }
  VekISpecObject_var GetText2() override;
  void SetText2(const VekISpecObject_var& text) override { SetText("Text2", text); }

  int GetProfileThickness() override { return Fields().GetInteger("ProfileThickness"); }
  int GetProfileLinetype() override { return Fields().GetInteger("ProfileLinetype"); }
  void SetProfileThickness(int thickness) override { SetLook("ProfileThickness", thickness); }
  void SetProfileLinetype(int lineType) override { SetLook("ProfileLinetype", lineType); }
  VekIDrwMarkupArrow_var GetStartArrow() override { return Fields().GetFeature("StartArrow"); }
  VekIDrwMarkupArrow_var GetEndArrow() override { return Fields().GetFeature("EndArrow"); }

  // ---- Letters beside arrows, all in the view's coordinates

  // An arrow's line runs from the profile to its far end. The letter stands beside that end, on the side of
  // the point `beside`, and off the line between profile and point.
  static void PositionTextForSectionAndAuxiliary(const VekIDrwText_var& text, const VekMathPoint2D& farEnd,
                                                 const VekMathPoint2D& onProfile,
                                                 const VekMathPoint2D& beside);
  // When the letter meets the line, it goes out from there.
  static void KeepOffProfile(const VekIDrwText_var& letter, const VekMathPoint2D& from,
                             const VekMathPoint2D& to, const VekMathDirection2D& out);
  // Where an arrow starts on the profile, and the way that it points, in degrees.
  struct ArrowPlace {
    VekMathPoint2D onProfile;
    double angle = 0;
  };
  // Where a point beside an arrow comes to lie when the arrow moves.
  static VekMathPoint2D MoveTextWithArrow(const ArrowPlace& former, const ArrowPlace& now,
                                          const VekMathPoint2D& point);

 protected:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // Of what the type lacks, nothing is kept.
  virtual void SetLook(const char* attribute, int value) {
    if (Fields().Has(attribute)) Fields().SetInteger(attribute, value);
  }
  // The visibility mode; of marks that are hidden or edited, the one in which they are seen otherwise. After
  // a copy, or when the drawing was opened again, the letter of a hidden one tells it.
  int GetForm();
  // A new letter of the marked view, which looks as the style says; null when the view has none.
  VekIDrwText_var CreateLetter(const char* style);
  // Sizes are divided by it: that of the view when they are those on paper.
  double GetScaleOfSizes();
  void FollowScale(const VekISpecObject_var& letter, const VekMathPoint2D& from, double former);
  // Answers how far it moved. `shift`: how far the breaks of the view move what is drawn there, the letter
  // and the line from `from` to `to`, beside which it stands.
  VekMathVector2D MakeRoom(const VekIDrwText_var& letter, const VekMathPoint2D& from,
                           const VekMathPoint2D& to, const VekMathVector2D& shift, VekDrawnLines& drawn);
  static VekMathBox2D GetBox(const VekIDrwText_var& letter, const VekMathVector2D& shift = {});
  static void Move(const VekIDrwText_var& letter, const VekMathVector2D& way);  // no event without one
  static bool StandsFree(VekMathBox2D letter, double scale, const VekDrawnLines& drawn);
  // On paper, between a letter that has to move and whatever else is drawn. Other marks and texts are farther
  // off than its own mark, by as much.
  static constexpr double kRoom = 1;

 private:
  void SetText(const char* attribute, const VekISpecObject_var& text);
  void FollowSketch(bool follow);

  int lastForm_ = 0;  // in which it was seen; 0 when nobody changed that yet
};

class VekIDftStyle;
// What a style says of the letters of a mark.
void ApplyLetterStyle(VekIDftStyle* style, const VekISpecObject_var& letter);
