// How constraints look in 3D: what is measured, the dimension line, and the value in the middle of it.
#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimensions.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"

class VekConstraintShape : public VekExtFeatureVisu {
  VEK_COMPONENT(VekConstraintShape, VekExtFeatureVisu)
 public:
  VekRep* BuildRep() override {
    const VekIDimCst_var constraint = GetImpl(0);
    const VekIParmAsStored_var value = constraint->GetValueParameter();
    VekDimMath math;
    if (!value || !VekSolveConstraint(constraint, math)) return nullptr;
    VekMathPoint from, to, lineFrom, lineTo, middle;
    math.GetMeasuredPoints(from, to);
    math.GetDimLinePoints(lineFrom, lineTo);
    math.GetDimLineMiddle(middle);
    Vek3DCustomRep* rep = Vek3DCustomRep::CreateRep();
    for (const auto& [start, end] : {std::pair(from, lineFrom), {to, lineTo}, {lineFrom, lineTo}}) {
      const float ends[] = {Narrow(start.GetX()), Narrow(start.GetY()), Narrow(start.GetZ()),
                            Narrow(end.GetX()),   Narrow(end.GetY()),   Narrow(end.GetZ())};
      if (start.DistanceTo(end) > VekGetDefaultTolerance().GetLength())
        rep->AddGP(new Vek3DLineGP(ends, 2), VekGraphicAttributeSet());
    }
    constexpr int kCentered = 4;
    const float at[] = {Narrow(middle.GetX()), Narrow(middle.GetY()), Narrow(middle.GetZ())};
    const double shown = value->GetStoredValue() * VekGetShownRoundness(constraint).factor;
    const std::string text = vek::WriteSize(vek::GetDimensionType(constraint), shown);
    rep->AddGP(new Vek3DAnnotationTextGP(at, text.c_str(), kCentered), VekGraphicAttributeSet());
    VekShowObject(*rep, GetImpl(0));
    return rep;
  }

 protected:
  // Anything in the part may move what it measures.
  int GetStamp() override {
    const VekIPrtContainer_var part = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
    return part ? part->GetPart()->GetUpdateStamp() : VekExtFeatureVisu::GetStamp();
  }

 private:
  static float Narrow(double number) { return static_cast<float>(number); }
};
VEK_EXTENSION(VekConstraintShape, VekDataExtension, "DimConstraint")
VEK_ANSWERS(VekConstraintShape, VekI3DGeoVisu)
