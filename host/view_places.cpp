#include "host/view_places.h"

#include "host/marks.h"
#include "host/refusal.h"
#include "host/sheet_room.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/math/transformations.h"
#include "view_result/synchro_monitor.h"

double ViewPlaces::GetScale() const {
  return VekFields(sheet_).GetDouble("Scale", 1);
}

void ViewPlaces::Find() {
  LayOut();
  ClearOutlines();
  // At another scale, marks may have to step aside for each other.
  for (double scale = 0; MeasureSurroundings() && GetScale() != scale;) {
    scale = GetScale();
    LayOut();
    ClearOutlines();
  }
  leastScale_ = GetScale() / 2;
}

// ---- What the views cover ----

// Between these points lies what the view shows. A section may be turned: the box of the model in its own
// coordinates is too large then.
std::vector<VekMathPoint2D> ViewPlaces::ListEnds(const DrawnView& view) const {
  if (!view.closed.IsEmpty()) return ListCorners(view.closed);
  if (view.cut.empty()) return ListCorners(drawing_.GetShown(view));
  std::vector<VekMathPoint2D> ends;
  const VekDftGenCoordConvertor convertor(view.view);
  for (int corner = 0; corner < 8; ++corner)
    convertor.SpaceToView(model_.GetCorner(corner), ends.emplace_back());
  if (!view.shown.IsEmpty())  // unfolded
    for (const VekMathPoint2D& end : {view.cut.front(), view.cut.back()})
      ends.push_back(Drawing::See(view, end.GetX(), model_.GetCenter().GetZ()));
  return ends;
}

// As the view is turned on the sheet, around this point.
static VekMathBox2D Turn(const DrawnView& view, const std::vector<VekMathPoint2D>& points,
                         const VekMathPoint2D& around) {
  double angle = 0;
  view.view->GetAngle(angle);
  VekMathBox2D turned;
  for (const VekMathPoint2D& point : points)
    turned.AddPoint(VekMathPoint2D() + VekTurn(point - around, angle));
  return turned;
}

// All together, turned likewise.
VekMathBox2D ViewPlaces::FindSpots(const DrawnView& view, const VekMathPoint2D& around) const {
  VekMathBox2D all;
  for (const Spot& spot : ListSpots(view)) {
    VekMathBox2D marked = Turn(view, {spot.center}, around);
    marked.Inflate(spot.radius);
    all.AddBox(marked);
  }
  return all;
}

// ---- The sheet ----

// Views stay in line by the middle of the model.
void ViewPlaces::LayOut() {
  std::vector<SheetView*> views;
  for (DrawnView& view : views_) {
    VekMathPoint2D middle;
    VekDftGenCoordConvertor(view.view).SpaceToView(model_.GetCenter(), middle);
    view.extent = Turn(view, ListEnds(view), middle);
    view.spots = FindSpots(view, middle);
    views.push_back(&view);
  }
  const VekSheetSize size = VekGetSheetSize(sheet_);
  const double scale = LayOutSheet(views, size.width, size.height);
  VekSetSheetScale(sheet_, scale);
  for (const DrawnView& view : views_) view.view->SetScale(GetScaleOfView(view, scale));
}

static void FollowParent(const DrawnView& view) {
  VekHandle<VekDrwMonitorSynchro> monitor = new VekDrwMonitorSynchro;
  VekDrwMonitorSynchroCheck check = VekSynchroNotDiagnosed;
  if (SUCCEEDED(monitor->InitData(view.view))) monitor->SynchronizeSupportPlanesWithRef(check);
}

// ---- What stands around them ----

// Marks keep their size on paper, so they can only be placed once the scale is known.
void ViewPlaces::ClearOutlines() const {
  for (const DrawnView& view : views_) {
    const DrawnView* parent = FindMarked(view);
    const VekIGenerSpec_var parameters = view.view;
    if (!parent) continue;
    if (parameters->GetDetail())
      FollowParent(view);  // whose cutting line may be a longer one now
    else
      StandClearOf(drawing_.GetShown(*parent), parameters->GetSection(), parent->view);
  }
  MoveArrowsOut();
}

void ViewPlaces::MoveArrowsOut() const {
  for (const DrawnView& view : views_) {
    const VekISpecObject_var projection = VekIGenerSpec_var(view.view)->GetProjection();
    const DrawnView* parent = projection ? FindMarked(view) : nullptr;
    if (!parent) continue;
    VekMathBox2D outline = GetUnbrokenOutline(*parent);
    outline.AddBox(FindSpots(*parent, {}));
    StandBefore(*parent, outline, projection);
  }
}

// Turned as on the sheet, and as if the view had no breaks.
VekMathBox2D ViewPlaces::GetUnbrokenOutline(const DrawnView& view) const {
  return Turn(view, view.closed.IsEmpty() ? ListEnds(view) : ListCorners(drawing_.GetShown(view)), {});
}

// The point of one box that lies in it as a point does in the other one, or next to that.
static VekMathPoint2D Transfer(const VekMathPoint2D& point, const VekMathBox2D& from,
                               const VekMathBox2D& to) {
  const auto along = [](double at, double low, double high, double newLow, double newHigh) {
    return high > low ? newLow + (std::clamp(at, low, high) - low) / (high - low) * (newHigh - newLow)
                      : newLow;
  };
  return {along(point.GetX(), from.GetXMin(), from.GetXMax(), to.GetXMin(), to.GetXMax()),
          along(point.GetY(), from.GetYMin(), from.GetYMax(), to.GetYMin(), to.GetYMax())};
}

// What belongs to a mark keeps its distance from the next point of the outline.
std::vector<SheetView::Surrounding> ViewPlaces::ListMarks(const DrawnView& view) const {
  const VekMathBox2D outline = GetUnbrokenOutline(view);
  const double scale = VekGetScaleOnPaper(view.view);
  const VekMathPoint2D origin;
  std::vector<SheetView::Surrounding> marks;
  for (const VekISpecObject_var& mark : VekIView_var(view.view)->GetCallouts())
    for (const std::vector<VekMathPoint2D>& part : ListPartsOfMark(mark)) {
      const VekMathBox2D box = Turn(view, part, {});
      const VekMathPoint2D middle = box.GetLow() + (box.GetHigh() - box.GetLow()) / 2,
                           nearest = Transfer(middle, outline, outline),
                           anchor = Transfer(middle, outline, view.extent);
      marks.push_back(
          {{anchor, anchor},
           {origin + (box.GetLow() - nearest) * scale, origin + (box.GetHigh() - nearest) * scale}});
    }
  return marks;
}

// Over the middle of the view, and over the marks and sizes there.
static SheetView::Surrounding FindRoomOfTitle(const DrawnView& view) {
  const VekMathBox2D& extent = view.extent;
  const VekMathPoint2D top((extent.GetXMin() + extent.GetXMax()) / 2, extent.GetYMax()), origin;
  const double scale = VekGetScaleOnPaper(view.view);
  double low = 0;
  const auto keepAbove = [&](const VekMathPoint2D& lowest, const VekMathPoint2D& highest) {
    if (lowest.GetX() < kHalfTitle && highest.GetX() > -kHalfTitle) low = std::max(low, highest.GetY());
  };
  for (const auto& [part, reach] : view.surroundings)
    keepAbove(reach.GetLow() + (part.GetLow() - top) * scale,
              reach.GetHigh() + (part.GetHigh() - top) * scale);
  if (!view.spots.IsEmpty())
    keepAbove(origin + (view.spots.GetLow() - top) * scale, origin + (view.spots.GetHigh() - top) * scale);
  return {{top, top}, {{-kHalfTitle, low}, {kHalfTitle, low + kRoomOfTitle}}};
}

// What they need of the sheet around the view, in millimetres there, beyond the usual gap.
static VekMathBox2D GetRoomOfDimensions(const DrawnView& view, const VekMathBox2D& outline) {
  const VekMathBox2D place = GetPlaceOfDimensions(view.view);
  if (place.IsEmpty()) return {{0, 0}, {0, 0}};
  const VekMathVector2D low = place.GetLow() - outline.GetLow(), high = place.GetHigh() - outline.GetHigh();
  return {{std::min(0.0, low.GetX()), std::min(0.0, low.GetY())},
          {std::max(0.0, high.GetX()), std::max(0.0, high.GetY())}};
}

// True when there is anything around the views. What was there at another scale keeps its room, so that the
// scale never grows again. Sizes are found where their view stands on the sheet.
bool ViewPlaces::MeasureSurroundings() {
  bool found = false;
  for (DrawnView& view : views_) {
    for (const SheetView::Surrounding& mark : ListMarks(view)) view.surroundings.push_back(mark);
    const VekMathBox2D sizes = GetRoomOfDimensions(view, GetOutline(view, GetScale()));
    if (sizes.GetLow() != sizes.GetHigh()) view.surroundings.push_back({view.extent, sizes});
    if (FindMarked(view)) view.surroundings.push_back(FindRoomOfTitle(view));
    found |= !view.surroundings.empty();
  }
  return found;
}

const DrawnView* ViewPlaces::FindMarked(const DrawnView& view) const {
  VekIGenerSpec_var parameters = view.view;
  VekIDetail_var detail = parameters->GetDetail();
  VekISection_var section = parameters->GetSection();
  VekIProjection_var projection = parameters->GetProjection();
  VekIView_var marked;
  if (section) marked = section->GetCalloutView();
  if (projection) marked = projection->GetCalloutView();
  if (detail) marked = detail->GetCalloutView();
  for (const DrawnView& parent : views_)
    if (marked && parent.view == marked) return &parent;
  return nullptr;
}

// Where details are marked in the view, with its breaks closed.
std::vector<Spot> ViewPlaces::ListSpots(const DrawnView& view) const {
  std::vector<Spot> spots;
  for (const DrawnView& detail : views_) {
    if (!VekIGenerSpec_var(detail.view)->GetDetail() || FindMarked(detail) != &view) continue;
    const VekMathVector2D half = (detail.shown.GetHigh() - detail.shown.GetLow()) / 2;
    Spot& spot = spots.emplace_back();
    spot.radius = half.GetX();
    GetPointInBrokenView(view.view, detail.shown.GetLow() + half, spot.center);
  }
  return spots;
}

// Dimensions keep their size on paper. Where they would leave too small a scale to the views, a larger sheet
// is taken.
void ViewPlaces::LayOutWithDimensions() {
  const VekSheetSize kLarger[] = {{"A2", 594, 420}, {"A1", 841, 594}, {"A0", 1189, 841}};
  const VekFields sheet(sheet_);
  const auto fits = [&](double scale) {
    try {
      LayOut();
      return sheet.GetDouble("Scale", 1) > 0.99 * scale;
    } catch (const Refusal&) {
      return false;
    }
  };
  for (const VekSheetSize& size : kLarger) {
    if (fits(leastScale_)) return;
    VekSetSheetSize(sheet_, size);
  }
  if (!fits(0))
    throw Refusal(
        "The sizes of the model need more room than the largest sheet has: leave --dimensions out.");
}

// How much room they need shows once they are there. At another scale, marks step aside.
void ViewPlaces::MakeRoomForDimensions() {
  const double scaleBefore = GetScale();
  for (DrawnView& view : views_) view.surroundings.clear();
  for (double scale = 0; GetScale() != scale;) {
    scale = GetScale();
    MoveViews();
    MeasureSurroundings();
    LayOutWithDimensions();
    if (GetScale() != scale) MoveArrowsOut();
  }
  for (DrawnView& view : views_) {
    if (view.IsToBeComputed()) view.Compute();
    if (GetScale() != scaleBefore) VekLayOutDimensions(VekIView_var(view.view));
  }
  MoveViews();
}

// ---- On the sheet ----

void ViewPlaces::MoveViews() const {
  for (const DrawnView& view : views_) MoveToPosition(view);
}

// Only an updated view knows where the model lies in it. One that failed shows a cross in the middle of its
// detail, or else around its origin: this stands in the middle of the place that was meant for the view.
void ViewPlaces::MoveToPosition(const DrawnView& view) const {
  const VekDftGenCoordConvertor convertor(view.view);
  VekMathPoint2D middle, position = view.position;
  double x = 0, y = 0, oldX = 0, oldY = 0;
  if (!view.hasFailed) {
    convertor.SpaceToView(model_.GetCenter(), middle);
  } else {
    if (VekIGenerSpec_var(view.view)->GetDetail()) middle = GetMiddle(view.shown);
    position = GetMiddle(GetOutline(view, GetScale()));
  }
  convertor.ViewToSheet(middle.GetX(), middle.GetY(), x, y);
  view.view->GetPosition(oldX, oldY);
  view.view->SetPosition(oldX + position.GetX() - x, oldY + position.GetY() - y);
}

// The box of an unfolded cut reaches higher than the model does.
VekMathPoint2D ViewPlaces::FindTop(const DrawnView& view) const {
  constexpr double kHalfCross = 18;
  const VekMathBox2D outline = GetOutline(view, GetScale());
  if (view.hasFailed) return GetMiddle(outline) + VekMathVector2D(0, kHalfCross);
  const VekDftGenCoordConvertor convertor(view.view);
  VekMathBox2D model;
  for (int corner = 0; corner < 8; ++corner) {
    VekMathPoint2D point;
    double x = 0, y = 0;
    convertor.SpaceToView(model_.GetCorner(corner), point);
    convertor.ViewToSheet(point.GetX(), point.GetY(), x, y);
    model.AddPoint({x, y});
  }
  // Much of a detail's circle may be empty, and of what a section leaves.
  VekMathBox2D shown;
  VekGetGenerated<VekIHlrView>(view.view)->GetBox2D(&shown);
  shown = PutOnSheet(view.view, ListCorners(shown));
  VekMathPoint2D top(GetMiddle(shown).GetX(),
                     std::min({outline.GetYMax(), model.GetYMax(), shown.GetYMax()}));
  if (const VekMathBox2D sizes = GetPlaceOfDimensions(view.view); !sizes.IsEmpty())
    top.SetY(std::max(top.GetY(), sizes.GetYMax()));
  for (const Spot& spot : ListSpots(view)) {
    double x = 0, y = 0;
    convertor.ViewToSheet(spot.center.GetX(), spot.center.GetY(), x, y);
    const double radius = spot.radius * VekGetScaleOnPaper(view.view);
    if (std::abs(x - top.GetX()) < radius + kHalfTitle) top.SetY(std::max(top.GetY(), y + radius));
  }
  return top;
}
