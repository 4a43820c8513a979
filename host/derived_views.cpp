#include "host/derived_views.h"

#include <cmath>

#include "host/refusal.h"
#include "platform/drafting/generation_spec.h"

void AddAuxiliary(Drawing& drawing, const Angle& angle) {
  // Where several views show a size equally well, the first one gets it: that is to be a main view.
  for (const SheetPlace place : {kFrontPlace, kTopPlace, kLeftPlace}) drawing.GetMainView(place);
  DrawnView& front = drawing.GetMainView(kFrontPlace);
  double turned = 0;
  front.view->GetAngle(turned);  // a section's is, so that the model stands upright in it
  const double onSheet = angle.degrees * VekPI / 180, inView = onSheet - turned;
  const VekMathPlane plane = VekIGenerSpec_var(front.view)->GetProjectionPlane();
  const VekMathVector sight =
      plane.GetFirstDirection() * std::cos(inView) + plane.GetSecondDirection() * std::sin(inView);
  VekIDftView_var view;
  drawing.GetFactory()->CreateProjectionView(0, 0, sight, front.view, view.Receive(), "", 0, nullptr, nullptr,
                                             0);
  DrawnView& auxiliary = drawing.AddView(view, "Auxiliary view");
  auxiliary.parent = &front;
  auxiliary.direction = onSheet;
}

void AddDetail(Drawing& drawing, const Spot& spot) {
  constexpr double kEnlargement = 2;
  const DrawnView& front = drawing.GetMainView(kFrontPlace);
  const VekMathPoint2D center = Drawing::See(front, spot.center.GetX(), spot.center.GetY());
  VekMathBox2D shown(center, center);
  shown.Inflate(spot.radius);
  drawing.CheckIsWithin(front, shown, "The detail");
  const VekMathBox2D whole = drawing.GetShown(front);
  if (const double size = whole.GetLow().DistanceTo(whole.GetHigh()); spot.radius > size)
    throw Refusal("The detail is larger than the " + VekIAlias_var(front.view)->GetAlias().ToStdString() +
                  ". Choose a radius below " + std::to_string(static_cast<int>(std::ceil(size))) + ".");
  for (const VekMathBox2D& gap : front.leftOut)
    if (shown.GetXMin() < gap.GetXMax() && gap.GetXMin() < shown.GetXMax())
      throw Refusal(
          "The detail shows some of what the break leaves out. Move one of them, or leave one out.");
  // Exact on raster sheets, too: the few parts in the spot take less time than lines of the whole model.
  VekIDftView_var view;
  drawing.GetFactory()->CreateDetailViewFromCircle(0, 0, VekDrwExactDetail, center, spot.radius, front.view,
                                                   view.Receive(), "", 0, nullptr, 0);
  // What is computed from the model is opened anew.
  if (VekIGenerSpec_var(front.view)->GetBreakout())
    VekGetGenerated<VekIDftGenViewModification>(front.view)->CopyBreakoutsTo(VekIView_var(view), false);
  DrawnView& detail = drawing.AddView(view, "Detail view");
  detail.enlargement = kEnlargement;
  detail.shown = shown;
}
