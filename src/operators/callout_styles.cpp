// How marks look when they are new: as the standard of their drawing says.
#include "interfaces/callout_profile.h"
#include "operators/callout.h"
#include "platform/features/fields.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/representations.h"

namespace {

// Reads parameters of a style; what it lacks changes nothing.
class StyleReader {
 public:
  explicit StyleReader(VekIDftStyle* style) : style_(style) {}
  VekUnicodeString GetText(const char* name) const {
    VekUnicodeString value;
    style_->GetString(name, 1, value);
    return value;
  }
  template <class Object, class Base>
  void Pass(const char* name, Object& object, void (Base::*set)(int)) const {
    if (int value = 0; SUCCEEDED(style_->GetInteger(name, 1, value))) (object.*set)(value);
  }
  template <class Object, class Base>
  void Pass(const char* name, Object& object, void (Base::*set)(double)) const {
    if (double value = 0; SUCCEEDED(style_->GetDouble(name, 1, value))) (object.*set)(value);
  }

 private:
  VekIDftStyle* style_;
};

struct Choice {
  const char* name;
  int value;
};
template <std::size_t count>
int Find(const Choice (&choices)[count], const VekUnicodeString& name, int otherwise) {
  for (const Choice& choice : choices)
    if (name == choice.name) return choice.value;
  return otherwise;
}
constexpr Choice kProfileTypes[] = {{"Corners ans arrows", 2}, {"Only one arrow", 3}};
constexpr Choice kDetailTypes[] = {{"Arrowed circle", 2}, {"Circle", 3}};
constexpr Choice kHeads[] = {{"Filled arrow", VekFilledArrow},
                             {"Blanked arrow", VekBlankedArrow},
                             {"Closed arrow", VekClosedArrow},
                             {"Simple arrow", VekSimpleArrow}};

class CalloutStyle : public VekDftElementWithStyle {
 public:
  // Of a kind that takes one style.
  HRESULT GetStyleTypes(char16_t*** types, int* count) override {
    if (!types || !count) return E_INVALIDARG;
    *types = new char16_t*[1]{VekUnicodeString(GetStyleType()).ConvertToUTF16()};
    *count = 1;
    return S_OK;
  }
  static void ApplyToLetter(VekIDftStyle* style, const VekIDrwTextProperties_var& letter) {
    if (!style || !letter) return;
    SetFontProperties(style, "Text.Font", letter);
    VekAnnStyleToolbox::ApplyFrameStyle(style, "Text", letter);
  }

 protected:
  virtual const char* GetStyleType() = 0;

  void ApplyColor(VekIDftStyle* style) {
    VekRawCollint color;
    VekVisPropertiesValues values;
    VekIVisProperties_var properties = GetImpl(0);
    if (!properties || FAILED(style->GetIntegerArray("Color", 1, color)) || color.Size() < 3) return;
    values.SetColor(color[1], color[2], color[3]);
    properties->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines);
  }
  static void ApplyHead(const StyleReader& reader, VekIDrwMarkupArrow& arrow) {
    reader.Pass("Arrows.Head.Length", arrow, &VekIDrwMarkupArrow::SetHeadLength);
    reader.Pass("Arrows.Head.Angle", arrow, &VekIDrwMarkupArrow::SetHeadAngle);
    arrow.SetHeadType(Find(kHeads, reader.GetText("Arrows.Head.Type"), VekFilledArrow));
  }
};

// ---- Sections and projections ----

template <class Interface>
class ProfileCalloutStyle : public CalloutStyle {
 public:
  HRESULT ApplyStyle(VekIDftStyle* style, VekBaseUnknown*) override;

 private:
  static void ApplyArrowLength(VekIDftStyle& style, VekIDrwMarkupArrow& arrow, bool isAttached);
};

// The arrow of a section keeps its place on the profile; that of a projection is moved by its next build.
template <class Interface>
void ProfileCalloutStyle<Interface>::ApplyArrowLength(VekIDftStyle& style, VekIDrwMarkupArrow& arrow,
                                                      bool isAttached) {
  double length = 0;
  if (SUCCEEDED(style.GetDouble("Arrows.Length", 1, length)))
    SetArrowLength(arrow, length, isAttached || std::is_same_v<Interface, VekIDrwProjectionCallout>);
}

template <class Interface>
HRESULT ProfileCalloutStyle<Interface>::ApplyStyle(VekIDftStyle* style, VekBaseUnknown*) {
  constexpr int kSizesOnPaper = 0x10;
  if (!style) return E_INVALIDARG;
  VekHandle<Interface> answer = GetImpl(0);
  if (!answer) return E_FAIL;
  const StyleReader reader(style);
  VekDrwProfileCallout& callout = *answer;
  callout.SetVisibilityMode(Find(kProfileTypes, reader.GetText("Type"), 1) |
                            (reader.GetText("ViewScaleDependant") == "No" ? kSizesOnPaper : 0));
  reader.Pass("Profile.LineType", callout, &VekDrwProfileCallout::SetProfileLinetype);
  reader.Pass("Profile.Thickness", callout, &VekDrwProfileCallout::SetProfileThickness);
  reader.Pass("Corners.Length", callout, &VekDrwProfileCallout::SetCornerLength);
  reader.Pass("Corners.Thickness", callout, &VekDrwProfileCallout::SetCornerThickness);
  if (const VekUnicodeString end = reader.GetText("Attachment"); !end.IsEmpty())
    callout.SetArrowsAttachement(end == "Tail" ? 0 : 1);
  reader.Pass("Arrows.Position", callout, &VekDrwProfileCallout::SetArrowPosition);
  ApplyColor(style);
  for (const VekIDrwMarkupArrow_var& arrow : {callout.GetStartArrow(), callout.GetEndArrow()}) {
    if (!arrow) continue;
    ApplyArrowLength(*style, *arrow, callout.GetArrowsAttachement());
    ApplyHead(reader, *arrow);
    reader.Pass("Arrows.Thickness", *arrow, &VekIDrwMarkupArrow::SetThickness);
  }
  for (const VekISpecObject_var& letter : {callout.GetText1(), callout.GetText2()})
    ApplyLetterStyle(style, letter);
  return S_OK;
}

}  // namespace

class VekDrwSectionCalloutStyle : public ProfileCalloutStyle<VekIDrwSectionCallout> {
  VEK_COMPONENT(VekDrwSectionCalloutStyle, VekDftElementWithStyle)
 protected:
  const char* GetStyleType() override { return "SectionCallout"; }
};
VEK_EXTENSION(VekDrwSectionCalloutStyle, VekDirectExtension, "DrwSectionCallout")
VEK_ANSWERS(VekDrwSectionCalloutStyle, VekIDftElementWithStyle)

class VekDrwProjectionCalloutStyle : public ProfileCalloutStyle<VekIDrwProjectionCallout> {
  VEK_COMPONENT(VekDrwProjectionCalloutStyle, VekDftElementWithStyle)
 protected:
  const char* GetStyleType() override { return "ProjectionCallout"; }
};
VEK_EXTENSION(VekDrwProjectionCalloutStyle, VekDirectExtension, "DrwProjectionCallout")
VEK_ANSWERS(VekDrwProjectionCalloutStyle, VekIDftElementWithStyle)

void ApplyLetterStyle(VekIDftStyle* style, const VekISpecObject_var& letter) {
  CalloutStyle::ApplyToLetter(style, letter);
}

// ---- Details ----

class VekDrwDetailCalloutStyle : public CalloutStyle {
  VEK_COMPONENT(VekDrwDetailCalloutStyle, VekDftElementWithStyle)
 public:
  HRESULT ApplyStyle(VekIDftStyle* style, VekBaseUnknown*) override {
    if (!style) return E_INVALIDARG;
    VekIDrwDetailCallout_var callout = GetImpl(0);
    if (!callout) return E_FAIL;
    const StyleReader reader(style);
    callout->SetVisibilityMode(Find(kDetailTypes, reader.GetText("Type"), 1));
    reader.Pass("LineType", *callout, &VekIDrwDetailCallout::SetProfileLinetype);
    reader.Pass("Thickness", *callout, &VekIDrwDetailCallout::SetProfileThickness);
    ApplyColor(style);
    for (const VekIDrwMarkupArrow_var& arrow : {callout->GetStartArrow(), callout->GetEndArrow()})
      if (arrow) ApplyHead(reader, *arrow);
    ApplyLetterStyle(style, callout->GetText1());
    VekIDftElementWithLeader_var leaders = callout->GetText1();
    const int head = Find(kHeads, reader.GetText("Arrows.Head.Type"), 0);
    if (head && leaders && leaders->GetLeaderCount()) leaders->GetLeader(1)->SetHeadType(head);
    return S_OK;
  }

 protected:
  const char* GetStyleType() override { return "DetailCallout"; }
};
VEK_EXTENSION(VekDrwDetailCalloutStyle, VekDirectExtension, "DrwDetailCallout")
VEK_ANSWERS(VekDrwDetailCalloutStyle, VekIDftElementWithStyle)
