// How breaks are marked: with the two lines of each, where the halves of the broken view end.
#include <memory>

#include "interfaces/view_operators.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/element_shapes.h"
#include "platform/features/feature.h"
#include "platform/runtime/errors.h"
#include "platform/styles/style_services.h"
#include "visualisation/callout_visu.h"
#include "visualisation/marked_break.h"
#include "visualisation/zig_zags.h"

// An object that is no callout gives the MarkedBreak of an empty feature, not an error. That is
// why BuildRep asks IsWhole and ReadStyle tests the view and the generated object before using
// them.
static MarkedBreak ReadBreak(VekBaseUnknown* object) {
  VekIDrwCallout_var callout = object;
  return MarkedBreak(callout ? callout->GetFeature() : VekISpecObject_var());
}

// ---- The lines ----

class VekDrwBreakCalloutVisuExt : public VekExtElementVisu {
  VEK_COMPONENT(VekDrwBreakCalloutVisuExt, VekExtElementVisu)
 public:
  VekRep* BuildRep() override;
  int ModifyRep(VekNotification& notification) override;

 protected:
  int GetStamp() override;

 private:
  Vek2DRep* BuildLine(const MarkedBreak::Side& side, const VekIView_var& view, unsigned lineType);

  // Set by BuildRep for use in ModifyRep; both stay null after a build that returned an empty
  // group.
  Vek2DBagRep* bags_[2] = {};  // of the two lines, below the representation
  // The shift of each line at the last build, kept so that ModifyRep can restore it without
  // reading the break again.
  VekMathVector2D moves_[2];
};
VEK_EXTENSION(VekDrwBreakCalloutVisuExt, VekDataExtension, "DrwBreakCallout")
VEK_ANSWERS(VekDrwBreakCalloutVisuExt, VekI2DGeoVisu)

static void Place(Vek2DBagRep& bag, const VekMathVector2D& move) {
  const float translation[] = {static_cast<float>(move.GetX()), static_cast<float>(move.GetY())};
  bag.SetMatrix(Vek3x3Matrix(translation));
}

// Besides the callout itself, the stamp takes in objects of the same MarkedBreak that BuildRep
// draws from, so that it depends on more than the callout's own state.
int VekDrwBreakCalloutVisuExt::GetStamp() {
  const MarkedBreak marked = ReadBreak(GetImpl(0));
  return MixStamps({GetImpl(0), marked.breakView, marked.lines, marked.generated});
}

// Gives an empty group, not null, when the callout is hidden (mode 0) or its break is not whole.
// The bags are cleared before those returns, so that ModifyRep can't reach into the bags of an
// earlier build.
VekRep* VekDrwBreakCalloutVisuExt::BuildRep() {
  Vek2DBagRep* group = Vek2DBagRep::CreateRep();
  bags_[0] = bags_[1] = nullptr;
  VekIDrwBreakViewCallout_var callout = GetImpl(0);
  VekIVisProperties_var properties = GetImpl(0);
  if (!callout || !properties || callout->GetVisibilityMode() == 0) return group;
  const MarkedBreak marked = ReadBreak(callout);
  if (!VekAssert(marked.IsWhole())) return group;

  VekGraphicAttributeSet look;
  // This read comes to GetGraphicAttributSet of the properties class below, which keeps it from
  // writing to the callout. The look is set once on the group, and the inheritance mode passes it
  // down to both lines.
  properties->GetGraphicAttributSet(look, VekGeomLines, 0);
  group->SetGraphicAttributeSet(look);
  group->SetInheritanceMode(VekInheritColor | VekInheritThickness | VekInheritLineType | VekInheritOpacity);
  for (int i : {0, 1}) {
    bags_[i] = Vek2DBagRep::CreateRep();
    bags_[i]->AddChild(BuildLine(marked.sides[i], marked.view, look.GetLineType()));
    // The line is traced where it lies without the break, and its shift sits in the bag's matrix
    // alone. Clearing the matrix is therefore enough to take the line back.
    moves_[i] = marked.sides[i].move;
    Place(*bags_[i], moves_[i]);
    group->AddChild(bags_[i]);
  }
  VekShowObject(*group, GetImpl(0));
  return group;
}

Vek2DRep* VekDrwBreakCalloutVisuExt::BuildLine(const MarkedBreak::Side& side, const VekIView_var& view,
                                               unsigned lineType) {
  std::vector<float> xy;
  for (const VekMathPoint2D& point : TraceBreakLine(side, view, lineType, GetScale()))
    xy.insert(xy.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
  // The array holds two numbers for each point, so 3 points make 6 floats and a count of 3.
  return Vek2DLineRep::CreateRep(xy.data(), static_cast<int>(xy.size() / 2), 1, 1, 0);
}

// Whoever shows the view without its breaks moves the lines back where they were drawn.
int VekDrwBreakCalloutVisuExt::ModifyRep(VekNotification& notification) {
  // Messages about other interfaces go to the base class. For the callout's own, the lines are
  // moved in place and not built again; 0 is returned if the representation or a bag is missing, 1
  // otherwise.
  auto* modified = dynamic_cast<VekModify*>(&notification);
  if (!modified || modified->GetInterfaceID() != VekIDrwBreakViewCallout::ClassId())
    return VekExtElementVisu::ModifyRep(notification);
  for (int i : {0, 1}) {
    if (!VekAssert(GiveRep() && bags_[i])) return 0;
    const Vek3x3Matrix* matrix = bags_[i]->GetMatrix();
    // IsRepWillDie serves here as the sign to drop the shift, and it works as a switch. With a
    // move of (0, 5), the first such message clears the matrix; a second one finds no shift left
    // and puts (0, 5) back. A message without the sign restores the shift in either case.
    if (matrix && !matrix->IsIdentity() && modified->IsRepWillDie())
      bags_[i]->ResetMatrix();
    else
      Place(*bags_[i], moves_[i]);
  }
  return 1;
}

// ---- Their properties ----

// The style of the view decides first, then the callout's own attributes. Drawing it changes none of them.
class VekDrwBreakCalloutExtIVisProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekDrwBreakCalloutExtIVisProperties, VekExtIVisProperties)
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned option,
                           int flag) override;
  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned option,
                           int flag) override;
  HRESULT GetStandardProperties(VekVisPropertiesValues& values, int propertyType, int geomType) override;
  HRESULT GetSubTypeFromPath(VekPathElement& path, int propertyType, int& geomType, int& subType) override;
  HRESULT IsGeomTypeDefined(int geomType) override {
    return geomType == VekGeomObject || geomType == VekGeomLines ? S_OK : E_FAIL;
  }
  HRESULT GetGraphicAttributSet(VekGraphicAttributeSet& set, int geomType, int flag) override {
    // The base call may come back to the overrides of this class. While the flag is up,
    // GetPropertiesAtt and GetStandardProperties answer without storing anything, so that drawing
    // doesn't set off further changes.
    isDrawing_ = true;
    const HRESULT rc = VekExtIVisProperties::GetGraphicAttributSet(set, geomType, flag);
    isDrawing_ = false;
    return rc;
  }

 protected:
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override;

 private:
  static bool ReadStyle(const MarkedBreak& marked, VekVisPropertiesValues& values, int propertyType);

  bool isDrawing_ = false;
};
VEK_EXTENSION(VekDrwBreakCalloutExtIVisProperties, VekDataExtension, "DrwBreakCallout")
VEK_ANSWERS(VekDrwBreakCalloutExtIVisProperties, VekIVisProperties)

bool VekDrwBreakCalloutExtIVisProperties::ReadStyle(const MarkedBreak& marked, VekVisPropertiesValues& values,
                                                    int propertyType) {
  // The style counts if the view exists and uses one, and if the generated object gives access to
  // it. That object has to be told its view before the first attribute is read. If one of these
  // fails, the result is false and values is untouched.
  bool isUsed = false;
  VekIDftGenParamAccess_var style = marked.generated;
  if (!marked.view || FAILED(VekDftGVSToolbox::GetUseGVSSetting(marked.view, isUsed)) || !isUsed || !style ||
      FAILED(style->SetViewForGVSAccess(VekIDftGenView_var(marked.generated))))
    return false;
  const auto read = [&](const char* name, auto& value) {
    // The attribute's name completes a fixed path: "Color" is read from
    // "ViewDressup.Operators.Break.Color".
    const VekUnicodeString path = VekUnicodeString("ViewDressup.Operators.Break.") + name;
    return SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(style, path, value));
  };
  int color[3] = {}, number = 0;
  unsigned char endsInS = 0;
  VekUnicodeString visible = "Yes";
  switch (propertyType) {
    case VekPropertyColor:
      if (!read("Color", color)) return false;
      values.SetColor(color[0], color[1], color[2]);
      return true;
    case VekPropertyLineType:
      if (!read("Linetype", number)) return false;
      values.SetLineType(number);
      return true;
    case VekPropertyWidth:
      if (!read("Thickness", number)) return false;
      values.SetWidth(number);
      return true;
    case VekPropertyShow:
      if (!read("Visible", visible)) return false;
      // Two sources decide together: the lines are shown if the style says "Yes" and the flag of
      // the break lines is 0. "Yes" with a flag of 1 hides them, and so does any other word.
      if (VekIDftInternalBreakLines_var flag = marked.lines) flag->GetShowFlag(&endsInS);
      values.SetShowAttr(visible == "Yes" && !endsInS ? VekShown : VekHidden);
      return true;
    case VekPropertyAll: {
      // The &= doesn't stop at the first failure, so each of the four is tried. If one is missing
      // the result is false, though values may already hold the others; GetOneStandardProperty
      // then sets colour, line type and width anew.
      bool isWhole = true;
      for (int one : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth, VekPropertyShow})
        isWhole &= ReadStyle(marked, values, one);
      return isWhole;
    }
  }
  return false;
}

// Returns 1 when the style or the callout has answered. Without a style, colour is black and line
// type and width are those of the callout's profile; visibility and other properties are left to
// the base class.
int VekDrwBreakCalloutExtIVisProperties::GetOneStandardProperty(VekVisPropertiesValues& values,
                                                                int propertyType, int geomType) {
  VekIDrwBreakViewCallout_var callout = GetImpl(0);
  if (callout && ReadStyle(ReadBreak(callout), values, propertyType)) return 1;
  const bool isAll = propertyType == VekPropertyAll;
  const bool isOwn = isAll || propertyType == VekPropertyColor || propertyType == VekPropertyLineType ||
                     propertyType == VekPropertyWidth;
  if (!callout || !isOwn || FAILED(IsGeomTypeDefined(geomType)))
    return VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
  // This has to come first, because it fills the whole set and the next lines replace three of its
  // values. The base class is named because the override of this class would call back here
  // without end.
  if (isAll) VekExtIVisProperties::GetStandardProperties(values, VekPropertyAll, geomType);
  if (isAll || propertyType == VekPropertyColor) values.SetColor(0, 0, 0);
  if (isAll || propertyType == VekPropertyLineType) values.SetLineType(callout->GetProfileLinetype());
  if (isAll || propertyType == VekPropertyWidth) values.SetWidth(callout->GetProfileThickness());
  return 1;
}

HRESULT VekDrwBreakCalloutExtIVisProperties::GetStandardProperties(VekVisPropertiesValues& values,
                                                                   int propertyType, int geomType) {
  constexpr int kKeepsThem = 6424000;
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  const bool isOwn = propertyType == VekPropertyColor || propertyType == VekPropertyLineType ||
                     propertyType == VekPropertyWidth || propertyType == VekPropertyShow ||
                     propertyType == VekPropertyAll;
  if (!isOwn) return VekExtIVisProperties::GetStandardProperties(values, propertyType, geomType);
  // The int is passed on as the result. A 1 counts as success for SUCCEEDED but is not equal to
  // S_OK.
  const int rc = GetOneStandardProperty(values, propertyType, geomType);
  int version = 0;
  VekIDftGenVersion_var versioned = ReadBreak(GetImpl(0)).breakView;
  // Asking for the standard can also store it. This happens outside drawing, for a break view of
  // version 6424000 or later; at 6423999 the values are just returned.
  if (rc != 1 || isDrawing_ || !versioned || FAILED(versioned->GetGenVersion(&version)) ||
      version < kKeepsThem)
    return rc;
  VekVisPropertiesValues present;
  // Reads what is stored through the base class, since the override would mix in the callout's own
  // values and might write them. Setting is skipped when both sets are equal, which spares the
  // curves and the view a needless change.
  VekExtIVisProperties::GetPropertiesAtt(present, propertyType, geomType);
  if (!(present == values)) SetPropertiesAtt(values, propertyType, geomType, 0, 0);
  return rc;
}

// Line type and width live in two places, as stored properties and on the callout. A stored value
// other than 0 wins and is copied to the callout; a 0 means that the callout's own is used.
HRESULT VekDrwBreakCalloutExtIVisProperties::GetPropertiesAtt(VekVisPropertiesValues& values,
                                                              int propertyType, int geomType, unsigned option,
                                                              int flag) {
  VekIDrwBreakViewCallout_var callout = GetImpl(0);
  const HRESULT rc = VekExtIVisProperties::GetPropertiesAtt(values, propertyType, geomType, option, flag);
  if (!callout || FAILED(IsGeomTypeDefined(geomType))) return rc;
  const bool isAll = propertyType == VekPropertyAll;
  // What is stored is the callout's own from now on.
  unsigned stored = 0;
  if (isAll || propertyType == VekPropertyLineType) {
    const int own = callout->GetProfileLinetype();
    values.GetLineType(stored);
    // A stored line type is translated by GetLineTypeOfStyle before it is compared, while a width
    // is compared as it is. With an own width of 2, a stored 0 gives 2 and writes nothing; a
    // stored 4 gives 4 and sets the callout to 4, or leaves it at 2 while drawing.
    const int type = stored == 0 ? own : GetLineTypeOfStyle(stored);
    if (type != own && !isDrawing_) callout->SetProfileLinetype(type);
    values.SetLineType(type);
  }
  // Cleared again, so that the line type read above can't pass for a width if GetWidth sets
  // nothing.
  stored = 0;
  if (isAll || propertyType == VekPropertyWidth) {
    const int own = callout->GetProfileThickness();
    values.GetWidth(stored);
    const int width = stored == 0 ? own : stored;
    if (width != own && !isDrawing_) callout->SetProfileThickness(width);
    values.SetWidth(width);
  }
  // For these the callout has supplied a value in any case, so a failure of the base class no
  // longer matters.
  return isAll || propertyType == VekPropertyLineType || propertyType == VekPropertyWidth ? S_OK : rc;
}

HRESULT VekDrwBreakCalloutExtIVisProperties::SetPropertiesAtt(VekVisPropertiesValues& values,
                                                              int propertyType, int geomType, unsigned option,
                                                              int flag) {
  VekIDrwBreakViewCallout_var callout = GetImpl(0);
  if (FAILED(IsGeomTypeDefined(geomType)) || !callout) return E_FAIL;
  // The base class stores first; then line type and width are copied to the callout as far as
  // values holds them. Taking one of the two makes the call a success even if the base class
  // refused.
  HRESULT rc = VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, option, flag);
  const bool isAll = propertyType == VekPropertyAll;
  unsigned value = 0;
  if ((isAll || propertyType == VekPropertyLineType) && SUCCEEDED(values.GetLineType(value))) {
    callout->SetProfileLinetype(value);
    rc = S_OK;
  }
  if ((isAll || propertyType == VekPropertyWidth) && SUCCEEDED(values.GetWidth(value))) {
    callout->SetProfileThickness(value);
    rc = S_OK;
  }
  if (FAILED(rc)) return rc;
  const MarkedBreak marked = ReadBreak(callout);
  // The curves of both sides get the same values as the callout, so that they don't drift apart.
  // The view is told last, when callout and curves agree; after a failure neither step is reached.
  for (const MarkedBreak::Side& side : marked.sides)
    if (VekIVisProperties_var curve = side.curve)
      curve->SetPropertiesAtt(values, propertyType, geomType, option, flag);
  VekDftVisuToolbox::DispatchModify(callout);
  return rc;
}

HRESULT VekDrwBreakCalloutExtIVisProperties::GetSubTypeFromPath(VekPathElement&, int propertyType,
                                                                int& geomType, int& subType) {
  // The path plays no part: the kind of property alone decides, by the rule shared with the other
  // marks.
  return FindGeomTypeOfMark(propertyType, geomType, subType);
}
