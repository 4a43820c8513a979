// How dimensions are drawn.
#include <cmath>

#include "platform/annotation/dimension_figure.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/views.h"

class VekDimensionShape : public VekExtElementVisu {
  VEK_COMPONENT(VekDimensionShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override;

 protected:
  // Texts turn with the view, to be read on the sheet.
  int GetStamp() override {
    return MixStamps(VekExtElementVisu::GetStamp(), static_cast<int>(std::lround(GetTurn() * 1e6)));
  }

 private:
  double GetTurn() {
    double turn = 0;
    if (const VekIDftView_var view = VekIDrwEltInView_var(GetImpl(0))->GetView()) view->GetAngle(turn);
    return turn;
  }
};
VEK_EXTENSION(VekDimensionShape, VekDataExtension, vek::DimensionKeys::kFeature)
VEK_ANSWERS(VekDimensionShape, VekI2DGeoVisu)

namespace {

struct Narrow {
  explicit Narrow(const VekMathPoint2D& point)
      : xy{static_cast<float>(point.GetX()), static_cast<float>(point.GetY())} {}
  explicit Narrow(const VekMathVector2D& vector)
      : xy{static_cast<float>(vector.GetX()), static_cast<float>(vector.GetY())} {}
  float xy[2];
};

// Thin and black, until somebody wants it otherwise.
class Drawing {
 public:
  explicit Drawing(VekBaseUnknown* dimension) {
    pen_.SetThickness(1);
    if (VekIVisProperties_var properties = dimension) properties->GetGraphicAttributSet(pen_, VekGeomLines);
  }
  void Add(VekRep* rep, bool isChain = false) {
    constexpr int kChain = 4;
    VekGraphicAttributeSet pen = pen_;
    if (isChain) pen.SetLineType(kChain);
    rep->SetGraphicAttributeSet(pen);
    bag->AddChild(rep);
  }
  Vek2DBagRep* const bag = Vek2DBagRep::CreateRep();

 private:
  VekGraphicAttributeSet pen_;
};

}  // namespace

VekRep* VekDimensionShape::BuildRep() {
  const VekFields fields(GetImpl(0));
  vek::DimensionPlace place(fields);
  if (!place.IsDrawn()) return nullptr;
  place.turn = GetTurn();
  const double paper = 1 / GetScale();
  const vek::DimensionFigure figure(fields, place, paper);
  Drawing drawing(GetImpl(0));
  for (const auto& [from, to] : figure.lines)
    drawing.Add(Vek2DLineRep::CreateRep(Narrow(from).xy, Narrow(to).xy));
  for (const auto& [arc, isChain] : {std::pair(figure.arc, false), {figure.circle, true}})
    if (arc.radius > 0)
      drawing.Add(Vek2DArcCircleRep::CreateRep(Narrow(arc.center).xy, static_cast<float>(arc.radius),
                                               static_cast<float>(arc.start),
                                               static_cast<float>(arc.start + arc.sweep)),
                  isChain);
  constexpr float kHeadAngle = 30;
  const float head = static_cast<float>(vek::DimensionFigure::kHead * paper);
  for (const auto& [tip, direction] : figure.heads)
    drawing.Add(Vek2DArrowSymbolRep::CreateRep(Narrow(tip).xy, Narrow(direction).xy, head, kHeadAngle,
                                               VekFilledArrow));
  if (!figure.heads.empty())
    drawing.Add(
        Vek2DTextRep::CreateRep(new Vek2DTextGP(Narrow(figure.textMiddle).xy, figure.text.c_str(),
                                                static_cast<float>(vek::DimensionFigure::kTextHeight * paper),
                                                static_cast<float>(figure.textAngle), Vek2DTextGP::kMiddle)));
  VekShowObject(*drawing.bag, GetImpl(0));
  return drawing.bag;
}
