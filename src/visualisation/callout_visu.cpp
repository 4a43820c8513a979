/*
 * Draws the mark that a view shows for another view, as far as the kinds of marks have this in
 * common. BuildRep gathers the operator, the parent view's plane and a pen, then lets the derived
 * class fill the bag through BuildCalloutGeometry, which can use the static helpers for lines and
 * elements. GetStamp mixes the stamps of what the drawing depends on, and DecodeGraphic turns a
 * pick back into a path. ChoosePen keeps state between builds: the colour to restore once the
 * profile lies in the plane again.
 */
#include "visualisation/callout_visu.h"

#include "interfaces/callout_profile.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/planes.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/renders.h"
#include "startup/switches.h"
#include "view_spec/plane_motion.h"

VEK_EXTENSION(VekExtIVisuCallout, VekStandalone, VekNull)

// ---- Looks ----

VekGraphicAttributeSet CalloutPen::GetLine(int thickness, int lineType) const {
  VekGraphicAttributeSet look;
  look.SetThickness(thickness);
  look.SetLineType(std::max(lineType, 1));  // 0 would be a zig-zag
  look.SetColor(red, green, blue);
  return look;
}

void CalloutPen::ApplyTo(VekRep& rep) const {
  rep.SetColorRGBA(red, green, blue, 255);
  if (isOutOfPlane) rep.SetInheritanceMode(VekInheritColor | VekInheritOpacity);
}

void VekExtIVisuCallout::AddLine(Vek2DBagRep& group, const VekMathPoint2D& from, const VekMathPoint2D& to,
                                 const VekGraphicAttributeSet& look) {
  const float start[] = {static_cast<float>(from.GetX()), static_cast<float>(from.GetY())},
              end[] = {static_cast<float>(to.GetX()), static_cast<float>(to.GetY())};
  Vek2DLineRep* line = Vek2DLineRep::CreateRep(start, end);
  line->SetGraphicAttributeSet(look);
  group.AddChild(line);
}

// A null element, or one for which no representation can be built, adds nothing, so callers need
// not test for a missing text or arrow.
void VekExtIVisuCallout::AddElement(const Drawing& drawing, Vek2DBagRep& group, VekBaseUnknown* element) {
  VekRep* rep = element ? VekVisManager::GetVisManager()->BuildRep(VekModelIdentificator(element)) : nullptr;
  if (!rep) return;
  drawing.pen.ApplyTo(*rep);
  group.AddChild(rep);
}

// ---- Building ----

int VekExtIVisuCallout::GetStamp() {
  VekISpecObject_var callout = GetImpl(0), parent = callout->GetFather();
  const VekISpecObject_var viewOperator = VekFields(callout).GetFeature("FeatureDef");
  VekIGenerSpec_var parameters = parent;
  const int stamp = MixStamps({callout, viewOperator, FindIdentifier(viewOperator),
                               parameters ? parameters->GetBreakView() : VekISpecObject_var()});
  // The parent view itself changes with each of its marks.
  VekISpecAttribute_var axis = parent ? parent->GetAttribute(kSketchAxis) : VekISpecAttribute_var();
  return axis ? MixStamps(stamp, axis->GetStamp()) : stamp;
}

VekRep* VekExtIVisuCallout::BuildRep() {
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  VekIDrwCallout_var callout = GetImpl(0);
  const VekISpecObject_var viewOperator = callout->GetFeature();
  VekISpecObject_var parent = VekISpecObject_var(callout)->GetFather();
  if (!parent) parent = VekFields(viewOperator).GetFeature("CalloutViewDef");
  VekIGenerSpec_var parameters = parent;
  // A hidden mark, or one without operator or view parameters, answers an empty bag rather than
  // null. A negative mode passes and is left to the derived class.
  if (callout->GetVisibilityMode() == 0 || !viewOperator || !parameters) return bag;
  const VekMathPlane plane = parameters->GetProjectionPlane();
  // ChoosePen runs before anything is drawn, and may store a new colour with the mark.
  BuildCalloutGeometry({viewOperator, parameters, plane, ChoosePen(plane), bag});
  // It stays as it is until it is built anew, and each new mark asks all others where they lie.
  bag->SetBoundingElement(bag->GetBoundingElement());
  return bag;
}

HRESULT VekExtIVisuCallout::DecodeGraphic(VekPickPath& pick, VekPathElement& path) {
  path.AddChildElement(GetImpl(0));
  VekRep* picked = pick.GoToNextRep();
  // The mark is already in the path here, so stopping at an arrow selects the mark itself. Another
  // element, such as its text, is decoded further.
  if (!picked || VekIDrwMarkupArrow_var(picked->GetModelObject())) return S_OK;
  return VekVisManager::GetVisManager()->DecodeNextGraphicElement(pick, path);
}

// ---- Marks whose profile has left the plane ----

bool VekExtIVisuCallout::IsProfileOutOfPlane(const VekMathPlane& plane) {
  VekISketch_var sketch = VekFields(VekIDrwCallout_var(GetImpl(0))->GetFeature()).GetFeature("Sketch");
  return sketch && !LookAlike(*VekGetSketchPlane(sketch), plane);
}

CalloutPen VekExtIVisuCallout::ChoosePen(const VekMathPlane& plane) {
  constexpr CalloutPen kRed{255, 0, 0, true};
  int red = 0, green = 0, blue = 0;
  VekDftVisPropertiesToolbox::GetColor(GetImpl(0), red, green, blue);
  const CalloutPen own{static_cast<unsigned>(red), static_cast<unsigned>(green), static_cast<unsigned>(blue)};
  const bool isOut = IsProfileOutOfPlane(plane);
  // Without the switch the colour is worked out afresh for each build and nothing is stored.
  if (!Switch::DRW_GEN_FORCE_REDCALLOUT) return isOut ? kRed : own;
  // The colour is then stored with the mark, for other programs to see.
  if (isOut == isPaintedRed_) return own;
  isPaintedRed_ = isOut;
  // Once red is stored, GetColor reads that red. So the former colour is saved first: a blue mark
  // (0, 0, 255) goes into own_, is stored as red, and gets 0, 0, 255 back when its profile returns
  // to the plane.
  if (isOut) own_ = own;
  StoreColor(isOut ? kRed : own_);
  return isOut ? kRed : own_;
}

void VekExtIVisuCallout::StoreColor(const CalloutPen& color) {
  VekVisPropertiesValues values;
  values.SetColor(color.red, color.green, color.blue);
  if (VekIVisProperties_var properties = GetImpl(0))
    properties->SetPropertiesAtt(values, VekPropertyColor, VekGeomLines);
}
