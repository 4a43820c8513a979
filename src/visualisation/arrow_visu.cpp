// The arrows of marks.
#include "interfaces/callout_profile.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/generation_spec.h"

// Line and head look as the arrow says; the colour is that of its mark.
class VekDrwMarkupArrowVisu : public VekExtElementVisu {
  VEK_COMPONENT(VekDrwMarkupArrowVisu, VekBaseUnknown)
 public:
  VekRep* BuildRep() override;
};
VEK_EXTENSION(VekDrwMarkupArrowVisu, VekDataExtension, "MarkupArrow")
VEK_ANSWERS(VekDrwMarkupArrowVisu, VekI2DGeoVisu)

static bool EndsAtHead(const VekISpecObject_var& viewOperator) {
  // Stays 0 for an operator that has no version, and the answer is then no. Versions 5020002 to
  // 5999999 and those from 6209000 on say yes; 6100000, in the gap, says no.
  int version = 0;
  if (VekIDftGenVersion_var versioned = viewOperator) versioned->GetGenVersion(&version);
  return (version >= 5020002 && version < 6000000) || version >= 6209000;
}

// The mark is looked up as the arrow's father. Without one the arrow is still drawn, with default
// properties, scale 1 and not attached.
VekRep* VekDrwMarkupArrowVisu::BuildRep() {
  constexpr int kSizesOnPaper = 0xF0, kLineEndsAtHead = 5;
  VekIDrwMarkupArrow_var arrow = GetImpl(0);
  if (!arrow) return nullptr;
  VekDrwLeaderAndArrowVisuData head;
  VekVisPropertiesValues look;
  double scale = 1;
  bool isAttached = false;
  if (VekIDrwCallout_var callout = VekISpecObject_var(arrow)->GetFather()) {
    if (VekIVisProperties_var properties = callout)
      properties->GetPropertiesAtt(look, VekPropertyAll, VekGeomLines);
    // Line type and width are set after the mark's properties have been read, since that read
    // fills the same values and would replace them. The colour is left as the mark gave it.
    look.SetLineType(1);
    look.SetWidth(arrow->GetThickness());
    if (EndsAtHead(callout->GetFeature())) head.mode = kLineEndsAtHead;
    // One bit of 0xF0 in the mode is enough, whatever the sign: -16 becomes 16 and takes
    // GetScale(), while 1 leaves the scale at 1.
    if (std::abs(callout->GetVisibilityMode()) & kSizesOnPaper) scale = GetScale();
    VekDrwProfileCallout* profile = VekFindProfileCallout(callout);
    isAttached = profile && profile->GetArrowsAttachement();
  }

  const auto [tip, tail] = FindArrowLine(*arrow, isAttached, scale);
  const float line[] = {static_cast<float>(tip.GetX()), static_cast<float>(tip.GetY()),
                        static_cast<float>(tail.GetX()), static_cast<float>(tail.GetY())};
  head.symbolType = arrow->GetHeadType();
  head.symbolAngle = static_cast<float>(arrow->GetHeadAngle());
  // Divided by the scale that FindArrowLine was given too, so that line and head fit: a length of
  // 6 at scale 2 becomes 3. The angle needs no scaling.
  head.symbolLength = static_cast<float>(arrow->GetHeadLength() / scale);
  VekDrwLeaderRep* rep = VekDrwLeaderRep::CreateRep(line, 2, nullptr, 0, head, nullptr);
  if (rep) rep->ApplyVisProperties(look);
  return rep;
}

// All else is said by the arrow itself, and by its mark.
class VekDrwMarkupArrowExtIVisProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekDrwMarkupArrowExtIVisProperties, VekExtIVisProperties)
 public:
  HRESULT GetSubTypeFromPath(VekPathElement& path, int propertyType, int& geomType, int& subType) override {
    // Depends on the numeric order of the property constants: those from layer to pick go on to
    // the base class, and the others fail.
    if (propertyType < VekPropertyLayer || propertyType > VekPropertyPick) return E_FAIL;
    return VekExtIVisProperties::GetSubTypeFromPath(path, propertyType, geomType, subType);
  }
  HRESULT IsGeomTypeDefined(int geomType) override { return geomType == VekGeomObject ? S_OK : E_FAIL; }
};
VEK_EXTENSION(VekDrwMarkupArrowExtIVisProperties, VekDataExtension, "MarkupArrow")
VEK_ANSWERS(VekDrwMarkupArrowExtIVisProperties, VekIVisProperties)
