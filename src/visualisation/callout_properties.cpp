// Graphic properties of marks: line type and thickness are attributes of their own, which the drawing of the
// mark reads; colours go on to the letters.
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/features/feature.h"
#include "platform/visualisation/objects.h"
#include "visualisation/callout_visu.h"

namespace {

// The line that users mean: of a profile its thick ends.
class MarkLine {
 public:
  // Both pointers may be null, and thickness and line type then read as 1. The object is made anew
  // for each call from the callout at hand and isn't kept.
  explicit MarkLine(VekBaseUnknown* callout)
      : profile_(VekFindProfileCallout(callout)), line_(VekFindLineCallout(callout)) {}
  // The line alone decides whether there is something to read or set, even though a profile takes
  // precedence for the thickness.
  explicit operator bool() const { return line_; }

  int GetThickness() const {
    if (profile_) return profile_->GetCornerThickness();
    return line_ ? line_->GetProfileThickness() : 1;
  }
  int GetLineType() const { return line_ ? line_->GetProfileLinetype() : 1; }
  void SetThickness(int thickness) const {
    if (profile_)
      profile_->SetCornerThickness(thickness);
    else if (line_)
      line_->SetProfileThickness(thickness);
  }
  // Unlike the thickness, the line type has no separate value for the corners, so a profile and a
  // plain line are treated alike.
  void SetLineType(int type) const {
    if (line_) line_->SetProfileLinetype(type);
  }

 private:
  VekDrwProfileCallout* profile_;
  VekDrwLineCallout* line_;
};

}  // namespace

class VekDrwCalloutGraphicProp : public VekExtILineicGraphicProperties {
  VEK_COMPONENT(VekDrwCalloutGraphicProp, VekExtILineicGraphicProperties)
 public:
  HRESULT SetThickness(int thickness) override {
    // Nothing is changed on a mark without a line, yet the answer is S_OK, as it is for the other
    // three methods here.
    MarkLine(GetImpl(0)).SetThickness(thickness);
    return S_OK;
  }
  HRESULT GetThickness(int& thickness) override {
    thickness = MarkLine(GetImpl(0)).GetThickness();
    return S_OK;
  }
  HRESULT SetLineType(int type) override {
    MarkLine(GetImpl(0)).SetLineType(type);
    return S_OK;
  }
  HRESULT GetLineType(int& type) override {
    type = MarkLine(GetImpl(0)).GetLineType();
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwCalloutGraphicProp, VekDataExtension, "DrwCallout")
VEK_ANSWERS(VekDrwCalloutGraphicProp, VekILineicGraphicProperties)

// ---- Properties ----

HRESULT FindGeomTypeOfMark(int propertyType, int& geomType, int& subType) {
  switch (propertyType) {
    case VekPropertyColor:
    case VekPropertyLineType:
    case VekPropertyWidth:
      geomType = VekGeomLines;
      break;
    case VekPropertyLayer:
    case VekPropertyShow:
    case VekPropertyPick:
      geomType = VekGeomObject;
      break;
    default:
      return E_FAIL;
  }
  subType = 0;
  return S_OK;
}

namespace {

// Shared behaviour of the marks registered at the end. Line type and thickness are read from and
// written to the mark's line through MarkLine, while other properties stay with the base class.
// The component macro is left to the derived classes, one for each kind of mark.
class CalloutProperties : public VekExtIVisProperties {
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned flags,
                           int mode) override;
  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned flags,
                           int mode) override;
  HRESULT GetSubTypeFromPath(VekPathElement&, int propertyType, int& geomType, int& subType) override {
    return FindGeomTypeOfMark(propertyType, geomType, subType);
  }
  HRESULT IsGeomTypeDefined(int geomType) override {
    return geomType == VekGeomObject || geomType == VekGeomLines ? S_OK : E_FAIL;
  }

 protected:
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override;

 private:
  HRESULT Write(VekVisPropertiesValues& values, int propertyType, int geomType);
  void ColorLetters(unsigned red, unsigned green, unsigned blue);
};

int CalloutProperties::GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType,
                                              int geomType) {
  // These standards hold for each of the two properties asked for singly, whatever the geometry
  // type. A request for all of them goes to the base class.
  constexpr int kLineType = 3, kThickness = 3;
  if (propertyType == VekPropertyLineType) {
    values.SetLineType(kLineType);
    return 0;
  }
  if (propertyType == VekPropertyWidth) {
    values.SetWidth(kThickness);
    return 0;
  }
  return VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
}

HRESULT CalloutProperties::GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                            unsigned flags, int mode) {
  const MarkLine line(GetImpl(0));
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  const bool isAll = propertyType == VekPropertyAll;
  const bool isOfLine = propertyType == VekPropertyLineType || propertyType == VekPropertyWidth;
  HRESULT rc = S_OK;
  // The base class is skipped when one property of the line is asked for and the line exists. For
  // all properties it has to run first, because the mark's line type and thickness then replace
  // what it filled in.
  if (!isOfLine || !line)
    rc = VekExtIVisProperties::GetPropertiesAtt(values, propertyType, geomType, flags, mode);
  if (line && (isAll || propertyType == VekPropertyLineType)) values.SetLineType(line.GetLineType());
  if (line && (isAll || propertyType == VekPropertyWidth)) values.SetWidth(line.GetThickness());
  return rc;
}

HRESULT CalloutProperties::SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                            unsigned flags, int mode) {
  if (FAILED(IsGeomTypeDefined(geomType))) return E_FAIL;
  // Write is tried first and needs a line. If it fails, as it does for a layer, the base class
  // stores the property and no modification is sent from here; if it succeeds, the mark is told to
  // redraw after all values are in place.
  if (!MarkLine(GetImpl(0)) || FAILED(Write(values, propertyType, geomType)))
    return VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, flags, mode);
  VekDftVisuToolbox::DispatchModify(GetImpl(0));
  return S_OK;
}

// Fails for what is kept like the properties of any other element.
HRESULT CalloutProperties::Write(VekVisPropertiesValues& values, int propertyType, int geomType) {
  const MarkLine line(GetImpl(0));
  const bool isAll = propertyType == VekPropertyAll;
  unsigned type = 0, width = 0, red = 0, green = 0, blue = 0;
  // Stays a failure until one part has been stored, which is how SetPropertiesAtt learns that
  // nothing here was responsible.
  HRESULT rc = E_FAIL;
  if (isAll || propertyType == VekPropertyColor) {
    const bool hasColor = SUCCEEDED(values.GetColor(red, green, blue));
    // A colour asked for alone has to be present, but a full set may come without one. All
    // properties with a width of 4 and no colour leave the letters as they are, go to the base
    // class and set the thickness to 4.
    if (!isAll && !hasColor) return E_FAIL;
    if (hasColor) ColorLetters(red, green, blue);
    // The base class is named, because the override would come back to Write. For a full set this
    // one call stores all the properties, and the line's own two are then copied to the mark
    // below.
    rc = VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType);
  }
  if ((isAll || propertyType == VekPropertyLineType) && SUCCEEDED(values.GetLineType(type))) {
    line.SetLineType(type);
    rc = S_OK;
  }
  if ((isAll || propertyType == VekPropertyWidth) && SUCCEEDED(values.GetWidth(width))) {
    line.SetThickness(width);
    rc = S_OK;
  }
  return rc;
}

// A mark may have one letter, two or none; a text that is missing or has no text properties is
// passed over.
void CalloutProperties::ColorLetters(unsigned red, unsigned green, unsigned blue) {
  VekIDrwCallout_var callout = GetImpl(0);
  for (const VekIDrwTextProperties_var letter : {callout->GetText1(), callout->GetText2()})
    if (letter) letter->SetColor(red, green, blue, 255);
}

}  // namespace

// Each use defines two extensions for one late type: the properties, with the behaviour of
// CalloutProperties, and a print adapter that adds nothing to its base. Both have to be registered
// under the same late type to serve the same mark.
#define PLENDOR_CALLOUT_PROPERTIES(Class, Print, lateType) \
  class Class : public CalloutProperties {                 \
    VEK_COMPONENT(Class, VekExtIVisProperties)             \
  };                                                       \
  VEK_EXTENSION(Class, VekDataExtension, lateType)         \
  VEK_ANSWERS(Class, VekIVisProperties)                    \
  class Print : public VekDftPrintGeoVisuAdapter {         \
    VEK_COMPONENT(Print, VekDftPrintGeoVisuAdapter)        \
  };                                                       \
  VEK_EXTENSION(Print, VekDataExtension, lateType)         \
  VEK_ANSWERS(Print, VekIDibPrintGeoVisu)
// Break callouts aren't listed, since they register a properties class of their own under
// "DrwBreakCallout". A further kind of mark needs two new class names and its late type.
PLENDOR_CALLOUT_PROPERTIES(VekDrwSectionCalloutExtIVisProperties, VekDrwSectionCalloutPrintGeoVisu,
                           "DrwSectionCallout")
PLENDOR_CALLOUT_PROPERTIES(VekDrwProjectionCalloutExtIVisProperties, VekDrwProjectionCalloutPrintGeoVisu,
                           "DrwProjectionCallout")
PLENDOR_CALLOUT_PROPERTIES(VekDrwDetailCalloutExtIVisProperties, VekDrwDetailCalloutPrintGeoVisu,
                           "DrwDetailCallout")
