// Any mark as clients see it, whatever its kind.
#include "interfaces/callout_profile.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/visualisation/representations.h"

namespace {

// The numbers that GetCalloutType gives to clients; changing one changes the interface.
enum Kind { kSection = 0, kBreak = 1, kDetail = 2, kProjection = 3 };

// Kept apart from the mode proper, which SetVisibilityMode limits to 1 or 2. GetVisibilityMode
// masks these bits out and the setter carries them over.
constexpr int kSizesOnPaper = 0xF0;  // bits of the visibility mode
// Greatest values still accepted; the least is 1 in each case, so 0 is refused.
constexpr int kMostThickness = 55, kMostLineType = 63, kMostArrowThickness = 8;
// This limit itself is refused, unlike those above.
constexpr double kMostLength = 1e6;

bool IsWithin(int value, int least, int most) {
  return value >= least && value <= most;
}
// NaN fails both comparisons and is refused along with zero and negative lengths.
bool IsLength(double value) {
  return value > 0 && value < kMostLength;
}
// Shared ending of the simple getters. A null pointer gives E_INVALIDARG; otherwise the output is
// written in either case, with zero or false when the mark has no such value, and E_FAIL then
// tells this zero from a real one. Value is deduced from both the pointer and the value, so their
// types must agree.
template <class Value>
HRESULT Answer(Value* out, bool isKnown, Value value) {
  if (!out) return E_INVALIDARG;
  *out = isKnown ? value : Value();
  return isKnown ? S_OK : E_FAIL;
}

}  // namespace

// Finds out anew in each call what the mark is, by asking its object for the interfaces of the
// various kinds, and keeps no state of its own. A lookup that yields null means that the mark is
// of another kind, which the methods turn into an error code. Indices of arrows and texts count
// from 1.
class VekEDrwCalloutAccess : public VekIDrwCalloutAccess {
  VEK_COMPONENT(VekEDrwCalloutAccess)
 public:
  HRESULT GetCalloutType(int* type) override;
  HRESULT GetCalledOutView(VekIDftView** view) override;
  HRESULT GetVisibilityMode(int* mode) override;
  HRESULT GetProfileThickness(int* thickness) override;
  HRESULT GetProfileLinetype(int* lineType) override;
  HRESULT GetCornerThickness(int* thickness) override;
  HRESULT GetCornerLinetype(int* lineType) override;
  HRESULT GetCornerLength(double* length) override;
  HRESULT GetNbArrows(int* count) override;
  HRESULT GetArrow(int index, VekMathPoint2D* point, double* angle, double* length, double* headLength,
                   double* headAngle, int* headType) override;
  HRESULT GetArrowValue(int index, int* thickness) override;
  HRESULT GetArrowsAttachement(bool* attached) override;
  HRESULT GetArrowPosition(int* position) override;
  HRESULT GetNbTexts(int* count) override;
  HRESULT GetText(int index, VekIDftText** text) override;
  HRESULT SetVisibilityMode(int mode) override;
  HRESULT SetProfileThickness(int thickness) override;
  HRESULT SetProfileLinetype(int lineType) override;
  HRESULT SetCornerThickness(int thickness) override;
  HRESULT SetCornerLinetype(int lineType) override;
  HRESULT SetCornerLength(double length) override;
  HRESULT SetArrow(int index, double length, int headType, double headLength, double headAngle) override;
  HRESULT SetArrowValue(int index, int thickness) override;
  HRESULT SetArrowsAttachement(bool attached) override;
  HRESULT SetArrowPosition(int position) override;

 private:
  VekIDrwCallout_var Callout() { return GetImpl(0); }
  VekIDrwBreakViewCallout_var Breaks() { return GetImpl(0); }
  VekIDrwDetailCallout_var Detail() { return GetImpl(0); }
  // Of sections and projections.
  VekDrwProfileCallout* Profile() { return VekFindProfileCallout(GetImpl(0)); }
  // Two is also the answer for a mark of no known kind, so a valid index does not prove that there
  // is a profile; callers still have to test for it or for the arrow.
  int CountArrows() { return Breaks() || Detail() ? 0 : 2; }
  // Each index other than 1 gives the end arrow, so the range must be checked before. The result
  // may be null, either for want of a profile or because the profile has no such arrow.
  VekIDrwMarkupArrow_var FindArrow(int index) {
    VekDrwProfileCallout* profile = Profile();
    if (!profile) return nullptr;
    return index == 1 ? profile->GetStartArrow() : profile->GetEndArrow();
  }
  // Shared body of the setters for corners. The value is judged before the mark is looked up, so a
  // bad value gives E_INVALIDARG whatever the kind of mark, and a good one on a mark without
  // profile gives E_FAIL.
  template <class Value>
  HRESULT Change(bool isValid, void (VekDrwProfileCallout::*set)(Value), Value value) {
    if (!isValid) return E_INVALIDARG;
    VekDrwProfileCallout* profile = Profile();
    if (!profile) return E_FAIL;
    (profile->*set)(value);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCalloutAccess, VekDirectExtension, "DrwCallout")
VEK_ANSWERS(VekEDrwCalloutAccess, VekIDrwCalloutAccess)

// ---- What it marks ----

HRESULT VekEDrwCalloutAccess::GetCalloutType(int* type) {
  if (!type) return E_INVALIDARG;
  // The first interface that answers decides, and on failure the output keeps its old value.
  if (VekIDrwSectionCallout_var(GetImpl(0)))
    *type = kSection;
  else if (VekIDrwProjectionCallout_var(GetImpl(0)))
    *type = kProjection;
  else if (Detail())
    *type = kDetail;
  else if (Breaks())
    *type = kBreak;
  else
    return E_FAIL;
  return S_OK;
}

HRESULT VekEDrwCalloutAccess::GetCalledOutView(VekIDftView** view) {
  VekIView_var marked;
  if (!view) return E_INVALIDARG;
  // Sections and projections have a profile and details their own interface; breaks have neither
  // and end here, as they call out no view.
  if ((!Profile() && !Detail()) ||
      FAILED(VekDftGenModelToolbox::GetResultingView(Callout(), marked.Receive())))
    return E_FAIL;
  return VekIDftView_var(marked).GiveTo(view);
}

// ---- Lines ----

HRESULT VekEDrwCalloutAccess::GetVisibilityMode(int* mode) {
  if (!mode) return E_INVALIDARG;
  // For the rest, a stored value of -18 becomes 18, which is 0x12, and without the bits for the
  // sizes the client gets 2.
  if (!Callout() || Breaks()) return E_FAIL;
  *mode = std::abs(Callout()->GetVisibilityMode()) & ~kSizesOnPaper;  // negative while it is edited
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::GetProfileThickness(int* thickness) {
  // Thickness and line type of the profile go through the line callout, whereas the corners below
  // need the profile callout.
  VekDrwLineCallout* callout = VekFindLineCallout(GetImpl(0));
  return Answer(thickness, callout, callout ? callout->GetProfileThickness() : 0);
}
HRESULT VekEDrwCalloutAccess::GetProfileLinetype(int* lineType) {
  VekDrwLineCallout* callout = VekFindLineCallout(GetImpl(0));
  return Answer(lineType, callout, callout ? callout->GetProfileLinetype() : 0);
}
HRESULT VekEDrwCalloutAccess::GetCornerThickness(int* thickness) {
  return Answer(thickness, Profile(), Profile() ? Profile()->GetCornerThickness() : 0);
}
HRESULT VekEDrwCalloutAccess::GetCornerLinetype(int* lineType) {
  return Answer(lineType, Profile(), Profile() ? Profile()->GetCornerLinetype() : 0);
}
HRESULT VekEDrwCalloutAccess::GetCornerLength(double* length) {
  // The lookup can give null, so it is tested before the getter is called. The 0 becomes a double
  // through the conditional, which lets Value match the type of the output.
  return Answer(length, Profile(), Profile() ? Profile()->GetCornerLength() : 0);
}

// The sizes of the mark stay those on paper, or those of the view.
HRESULT VekEDrwCalloutAccess::SetVisibilityMode(int mode) {
  if (!IsWithin(mode, 1, 2)) return E_INVALIDARG;
  if (!Callout()) return E_FAIL;
  // Only the low part is replaced: with 0x12 stored, setting 1 writes 0x11. Without the old bits,
  // changing the visibility would also change how the mark is sized.
  Callout()->SetVisibilityMode(mode | (std::abs(Callout()->GetVisibilityMode()) & kSizesOnPaper));
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::SetProfileThickness(int thickness) {
  if (!IsWithin(thickness, 1, kMostThickness)) return E_INVALIDARG;
  VekDrwLineCallout* callout = VekFindLineCallout(GetImpl(0));
  // Change cannot be used here, since it takes setters of the profile callout.
  if (callout) callout->SetProfileThickness(thickness);
  return callout ? S_OK : E_FAIL;
}
HRESULT VekEDrwCalloutAccess::SetProfileLinetype(int lineType) {
  if (!IsWithin(lineType, 1, kMostLineType)) return E_INVALIDARG;
  VekDrwLineCallout* callout = VekFindLineCallout(GetImpl(0));
  if (callout) callout->SetProfileLinetype(lineType);
  return callout ? S_OK : E_FAIL;
}
HRESULT VekEDrwCalloutAccess::SetCornerThickness(int thickness) {
  return Change(IsWithin(thickness, 1, kMostThickness), &VekDrwProfileCallout::SetCornerThickness, thickness);
}
HRESULT VekEDrwCalloutAccess::SetCornerLinetype(int lineType) {
  return Change(IsWithin(lineType, 1, kMostLineType), &VekDrwProfileCallout::SetCornerLinetype, lineType);
}
HRESULT VekEDrwCalloutAccess::SetCornerLength(double length) {
  return Change(IsLength(length), &VekDrwProfileCallout::SetCornerLength, length);
}

// ---- Arrows ----

HRESULT VekEDrwCalloutAccess::GetNbArrows(int* count) {
  // Breaks and details have a known count of 0, so this succeeds for them instead of failing.
  return Answer(count, true, CountArrows());
}
HRESULT VekEDrwCalloutAccess::GetArrow(int index, VekMathPoint2D* point, double* angle, double* length,
                                       double* headLength, double* headAngle, int* headType) {
  if (!point || !angle || !length || !headLength || !headAngle || !headType) return E_INVALIDARG;
  // With a count of 0 no index is within the range, so breaks and details are refused here, before
  // an output is written.
  if (!IsWithin(index, 1, CountArrows())) return E_INVALIDARG;
  *point = {};
  *angle = *length = *headLength = *headAngle = *headType = 0;
  // The outputs are zeroed by now, so a failure from here on leaves defined values.
  if (!Profile()) return E_FAIL;
  VekIDrwMarkupArrow_var arrow = FindArrow(index);
  // An arrow that does not exist is reported as success with zeros throughout, while GetArrowValue
  // answers E_FAIL for it.
  if (!arrow) return S_OK;
  double x = 0, y = 0;
  arrow->GetPoint(x, y);
  *point = {x, y};
  *angle = arrow->GetAngle();
  *length = arrow->GetLength();
  *headLength = arrow->GetHeadLength();
  *headAngle = arrow->GetHeadAngle();
  // A head type outside the known range leaves the 0 from above, so clients do not see values that
  // SetArrow would refuse.
  if (IsWithin(arrow->GetHeadType(), VekSimpleArrow, VekFilledArrow)) *headType = arrow->GetHeadType();
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::GetArrowValue(int index, int* thickness) {
  if (!IsWithin(index, 1, CountArrows())) return E_INVALIDARG;
  VekIDrwMarkupArrow_var arrow = FindArrow(index);
  return Answer(thickness, arrow, arrow ? arrow->GetThickness() : 0);
}
HRESULT VekEDrwCalloutAccess::GetArrowsAttachement(bool* attached) {
  // Each failure of Answer becomes E_INVALIDARG, so a null pointer and a mark without profile look
  // alike to the caller. With a valid pointer, false is still written.
  return FAILED(Answer(attached, Profile(), Profile() && Profile()->GetArrowsAttachement())) ? E_INVALIDARG
                                                                                             : S_OK;
}
HRESULT VekEDrwCalloutAccess::GetArrowPosition(int* position) {
  // Here both cases give E_NOINTERFACE, the code that SetArrowPosition uses for a mark without
  // profile.
  return FAILED(Answer(position, Profile(), Profile() ? Profile()->GetArrowPosition() : 0)) ? E_NOINTERFACE
                                                                                            : S_OK;
}

HRESULT VekEDrwCalloutAccess::SetArrow(int index, double length, int headType, double headLength,
                                       double headAngle) {
  if (!IsWithin(index, 1, CountArrows()) || !IsWithin(headType, VekSimpleArrow, VekFilledArrow))
    return E_INVALIDARG;
  // The condition on the angle is negated as a whole so that NaN is refused too; 0 and 180 are
  // outside the range. Every argument is checked before the first setter runs, so a refused call
  // leaves the arrow as it was.
  if (!IsLength(length) || !IsLength(headLength) || !(headAngle > 0 && headAngle < 180)) return E_INVALIDARG;
  VekIDrwMarkupArrow_var arrow = FindArrow(index);
  if (!arrow) return E_FAIL;
  // Profile can be used without a test because FindArrow gives an arrow only when there is a
  // profile. The length is set through the helper, which also needs to know whether the arrows are
  // attached.
  SetArrowLength(*arrow, length, Profile()->GetArrowsAttachement());
  arrow->SetHeadType(headType);
  arrow->SetHeadLength(headLength);
  arrow->SetHeadAngle(headAngle);
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::SetArrowValue(int index, int thickness) {
  // Arrows have a much lower limit, 8, than the 55 for profiles and corners.
  if (!IsWithin(index, 1, CountArrows()) || !IsWithin(thickness, 1, kMostArrowThickness)) return E_INVALIDARG;
  VekIDrwMarkupArrow_var arrow = FindArrow(index);
  if (!arrow) return E_FAIL;
  arrow->SetThickness(thickness);
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::SetArrowsAttachement(bool attached) {
  if (!Profile()) return E_INVALIDARG;
  Profile()->SetArrowsAttachement(attached);
  return S_OK;
}
HRESULT VekEDrwCalloutAccess::SetArrowPosition(int position) {
  constexpr int kAtEnds = 0, kCentered = 50;
  // These are two choices and not a range: 25 is refused just like 51.
  if (position != kAtEnds && position != kCentered) return E_INVALIDARG;
  if (!Profile()) return E_NOINTERFACE;
  Profile()->SetArrowPosition(position);
  return S_OK;
}

// ---- Letters ----

HRESULT VekEDrwCalloutAccess::GetNbTexts(int* count) {
  VekIDrwCallout_var callout = Callout();
  // Each text that exists counts as one, so the result is 0, 1 or 2.
  return Answer(count, callout,
                callout ? int(bool(callout->GetText1())) + int(bool(callout->GetText2())) : 0);
}
HRESULT VekEDrwCalloutAccess::GetText(int index, VekIDftText** text) {
  if (!text || !IsWithin(index, 1, 2)) return E_INVALIDARG;
  VekIDrwCallout_var callout = Callout();
  if (!callout) return E_FAIL;
  // The index chooses the slot, not the nth text that exists, so a missing text gives E_FAIL even
  // when the other one is there.
  VekIDftText_var letter = index == 1 ? callout->GetText1() : callout->GetText2();
  return letter ? letter.GiveTo(text) : E_FAIL;
}

// ---- As an element that the drawing manages ----

class VekECalloutUseEntity : public VekDibUseEntityAdapter {
  // Answers yes for each callout without looking at it; the rest of the interface is left to the
  // adapter.
  VEK_COMPONENT(VekECalloutUseEntity, VekEUseEntityFeatureAdaptor)
 protected:
  HRESULT IsUseEntity(bool& useEntity) override {
    useEntity = true;
    return S_OK;
  }
};
VEK_EXTENSION(VekECalloutUseEntity, VekDirectExtension, "DrwCallout")
VEK_ANSWERS(VekECalloutUseEntity, VekIUseEntity)
