// How marks of other views are drawn: what all kinds have in common.
#pragma once

#include "platform/drafting/element_shapes.h"

VEK_HANDLES(VekIDrwCallout);
VEK_HANDLES(VekIView);

// Everything in a mark has one colour: its own, or red when its profile has left the plane of the view.
struct CalloutPen {
  unsigned red = 0, green = 0, blue = 0;
  bool isOutOfPlane = false;

  VekGraphicAttributeSet GetLine(int thickness, int lineType) const;
  void ApplyTo(VekRep& rep) const;
};

// A representation is made anew after each change of the mark, its operator, the letter of the marked view,
// or the plane, breaks or scale of the view that shows it. Arrows and letters get fresh ones with it.
class VekExtIVisuCallout : public VekExtElementVisu, public VekIDrwPrintable {
  VEK_COMPONENT(VekExtIVisuCallout, VekExtElementVisu)
 public:
  VekRep* BuildRep() override;
  VekRep* BuildPrintRep() override { return BuildRep(); }
  // A pick of an arrow selects the mark.
  HRESULT DecodeGraphic(VekPickPath& pick, VekPathElement& path) override;

 protected:
  // The mark as it is to be drawn.
  struct Drawing {
    VekISpecObject_var viewOperator;
    VekIView_var parent;
    VekMathPlane plane;  // of the parent view
    CalloutPen pen;
    Vek2DBagRep* bag;
  };
  // E_FAIL when it can't be drawn.
  virtual HRESULT BuildCalloutGeometry(const Drawing& drawing) = 0;
  virtual bool IsProfileOutOfPlane(const VekMathPlane& plane);
  int GetStamp() override;

  static void AddLine(Vek2DBagRep& group, const VekMathPoint2D& from, const VekMathPoint2D& to,
                      const VekGraphicAttributeSet& look);
  // A fresh representation of an arrow or letter.
  static void AddElement(const Drawing& drawing, Vek2DBagRep& group, VekBaseUnknown* element);

 private:
  CalloutPen ChoosePen(const VekMathPlane& plane);
  void StoreColor(const CalloutPen& color);

  CalloutPen own_;  // what the mark had before it was painted red
  bool isPaintedRed_ = false;
};

// Colour, line type and width are those of a mark's lines; layer, show and pick belong to the whole. E_FAIL
// for all else.
HRESULT FindGeomTypeOfMark(int propertyType, int& geomType, int& subType);
