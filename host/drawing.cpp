#include "host/drawing.h"

#include "host/dimensions.h"
#include "host/error_list.h"
#include "host/front_view.h"
#include "host/marks.h"
#include "host/refusal.h"
#include "host/sheet_room.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/geometry/tessellation.h"
#include "platform/hidden_line/kept_shapes.h"
#include "platform/products/structure.h"
#include "view_result/synchro_monitor.h"

Drawing::Drawing(const VekIPrdObject_var& model)
    : product_(model),
      document_(VekCreateDrawing(VekIAlias_var(model)->GetAlias())),
      sheet_(VekGetDrawing(document_)->GetSheets()[1]),
      sources_(new VekIUnknownListImpl) {
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(model, link.Receive());
  sources_->Add(0, link);
}

static bool Update(DrawnView& view) {
  view.isComputed = true;
  const bool isComplete = VekGetGenerated<VekIDftGenViewUpdate>(view.view)->UpdateView(1) == S_OK;
  VekMathBox2D shown;
  VekGetGenerated<VekIHlrView>(view.view)->GetBox2D(&shown);
  view.hasFailed = shown.IsEmpty();
  return isComplete;
}

// Breaks and raster views are drawn for one scale: that of the sheet is known late.
static bool IsToBeComputed(const DrawnView& view) {
  bool isUpToDate = false;
  if (view.isComputed) VekGetGenerated<VekIDftGenViewUpdate>(view.view)->IsViewUpToDate(&isUpToDate);
  return !isUpToDate;
}

bool Drawing::Make(const DrawingWork& work) {
  const vek::hlr::KeptShapes shapes;  // all views show the same bodies
  looks_ = work.looks;
  for (const auto& prepare : work.preparations) prepare(*product_);
  if (!MeasureModel(work.firstBreak)) return false;
  for (const auto& step : work.steps) step(*this);
  for (SheetPlace place : {kFrontPlace, kTopPlace, kLeftPlace}) GetMainView(place);
  LayOut();
  ClearOutlines();
  // At another scale, marks may have to step aside for each other.
  for (double scale = 0; MeasureSurroundings() && GetScale() != scale;) {
    scale = GetScale();
    LayOut();
    ClearOutlines();
  }
  bool complete = true;
  for (DrawnView& view : views_) {
    if (IsToBeComputed(view)) complete &= Update(view);
    if (FitBreakLines(view) && IsToBeComputed(view)) Update(view);
  }
  for (const DrawnView& view : views_) TurnCenterMarks(view.view);
  if (work.hasDimensions) AddDimensions();
  for (const DrawnView& view : views_) MoveToPosition(view);
  SheetRoom room(sheet_);
  for (const DrawnView& view : views_) AddTitle(view.view, FindTop(view), room);
  PlaceLetters(sheet_);
  // Letters have left places where sizes stand better: the next update would find these.
  if (work.hasDimensions)
    for (const DrawnView& view : views_) VekLayOutDimensions(VekIView_var(view.view));
  return complete;
}

// ---- Views ----

// The isometric view comes first: it tells how large the model is.
bool Drawing::MeasureModel(double firstBreak) {
  DrawnView& view = GetMainView(kIsometricPlace);
  const bool isComplete = Update(view);
  VekGetGenerated<VekIHlrView>(view.view)->GetBox3DResult(&model_);
  if (model_.IsEmpty()) {
    ListErrors(sheet_);
    throw Refusal("The model has no shape that can be drawn. Add a body to it, then save it again.");
  }
  return isComplete && PlaceOrigin(view, firstBreak);
}

// What is drawn has single precision, counted from the origin of its view: kilometres away it would be off by
// millimetres. Exact and raster views close up what lies around the origin in different ways: it stands
// before all breaks.
bool Drawing::PlaceOrigin(const DrawnView& view, double firstBreak) {
  origin_ = VekChooseOrigin(model_);
  if (firstBreak <= origin_.GetX()) origin_.SetX(firstBreak - 1);
  if (origin_ == VekMathPoint()) return true;
  VekMathPlane plane = VekIGenerSpec_var(view.view)->GetProjectionPlane();
  plane.SetOrigin(origin_);
  const auto modification = VekGetGenerated<VekIDftGenViewModification>(view.view);
  return modification->ChangeProjectionPlane(plane, true, true) == S_OK;
}

DrawnView& Drawing::GetMainView(SheetPlace place) {
  for (DrawnView& view : views_)
    if (view.place == place) return view;

  const struct {
    const char* name;
    VekMathVector right, up;
  } kUsual[kMainPlaces] = {{"Front view", {1, 0, 0}, {0, 0, 1}},
                           {"Top view", {1, 0, 0}, {0, 1, 0}},
                           {"Left view", {0, -1, 0}, {0, 0, 1}},
                           {"Isometric view", {1, 1, 0}, {-1, 1, 2}}};
  const auto& usual = kUsual[place];
  const VekMathPlane plane(origin_, usual.right, usual.up);
  VekIDftView_var view;
  if (place == kIsometricPlace)
    GetFactory()->CreateIsometricView(0, 0, plane, sources_, view.Receive(), "", 0, nullptr);
  else
    GetFactory()->CreateFrontView(0, 0, plane, sources_, view.Receive(), "", 0, nullptr, 1);
  return AddView(view, usual.name, place);
}

static void GiveUsualLook(const DrawnView& view) {
  const bool isIsometric = view.place == kIsometricPlace;
  const auto parameters = VekGetGenerated<VekIDftGenView>(view.view);
  parameters->SetHiddenLinesMode(false);
  // Without their borders rounded bodies would seem to float in the isometric view. Not all smooth edges, or
  // the seam would show where a system cuts each cylinder in two.
  parameters->SetFilletRep(isIsometric ? VekFilletBoundaries : VekFilletNone);
  parameters->SetDressUpMode(VekGenSmoothEdges, false);
  for (const char* dressUp :
       {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName(), VekIDrwThread::ClassName()})
    parameters->SetDressUpMode(dressUp, !isIsometric);
}

DrawnView& Drawing::AddView(const VekIDftView_var& view, const std::string& name, SheetPlace place) {
  if (!view) throw Refusal("The " + name + " can't be made of this model.");
  for (const DrawnView& other : views_)
    if (place != kOtherPlace && other.place == place)
      throw Refusal("Two views can't stand in the same place of the sheet: leave one out.");
  DrawnView& added = views_.emplace_back();
  added.view = view;
  added.place = place;
  VekIView_var(view)->SetName(
      std::unique_ptr<char16_t[]>(VekUnicodeString(name.c_str()).ConvertToUTF16()).get());
  GiveUsualLook(added);
  for (const auto& look : looks_) look(added);
  return added;
}

VekMathPoint2D Drawing::See(const DrawnView& front, double x, double z) {
  const VekMathPlane plane = VekIGenerSpec_var(front.view)->GetProjectionPlane();
  const auto project = [&](const VekMathPoint2D& point) {
    double u = 0, v = 0;
    plane.Project({point.GetX(), point.GetY(), z}, u, v);
    return VekMathPoint2D(u, v);
  };
  const ProfileLine& cut = front.cut;
  if (cut.empty()) return project({x, 0});

  // Beyond its ends the line goes on as it began or ended.
  const auto distance = [&](std::size_t piece) {
    const auto [low, high] = std::minmax({cut[piece].GetX(), cut[piece + 1].GetX()});
    return std::max({0.0, low - x, x - high});
  };
  std::size_t nearest = 0;
  for (std::size_t piece = 1; piece + 1 < cut.size(); ++piece)
    if (distance(piece) < distance(nearest)) nearest = piece;
  const VekMathVector2D way = cut[nearest + 1] - cut[nearest];
  double length = way.GetX() != 0 ? (x - cut[nearest].GetX()) / way.GetX() * way.Norm() : 0;
  for (std::size_t piece = 0; piece < nearest; ++piece) length += (cut[piece + 1] - cut[piece]).Norm();
  const VekMathPoint2D start = project(cut[0]);
  return start + VekMathDirection2D(project(cut[1]) - start) * length;
}

void Drawing::CheckIsWithin(const DrawnView& view, const VekMathBox2D& spot, const std::string& what) const {
  VekMathBox2D shown = GetShown(view);
  if (shown.Intersects(spot)) return;
  double x = 0, y = 0;  // where the options count from
  VekIGenerSpec_var(view.view)->GetProjectionPlane().Project({}, x, y);
  if (!view.cut.empty()) {
    shown = {{model_.GetCorner(0).GetX(), model_.GetCorner(0).GetZ()},
             {model_.GetCorner(7).GetX(), model_.GetCorner(7).GetZ()}};
    x = y = 0;
  }
  char reach[200];
  auto round = [](double length) { return std::round(length * 100) / 100 + 0.0; };  // without "-0"
  std::snprintf(reach, sizeof reach, "%.12g,%.12g to %.12g,%.12g", round(shown.GetXMin() - x),
                round(shown.GetYMin() - y), round(shown.GetXMax() - x), round(shown.GetYMax() - y));
  throw Refusal(what + " lies beside the " + VekIAlias_var(view.view)->GetAlias().ToStdString() +
                ", which shows " + reach + ".");
}

// ---- Their places ----

VekMathBox2D Drawing::GetShown(const DrawnView& view) const {
  if (!view.shown.IsEmpty()) return view.shown;
  return model_.ProjectOnPlane(VekIGenerSpec_var(view.view)->GetProjectionPlane());
}

// Between these points lies what the view shows. A section may be turned: the box of the model in its own
// coordinates is too large then.
std::vector<VekMathPoint2D> Drawing::ListEnds(const DrawnView& view) const {
  if (!view.closed.IsEmpty()) return ListCorners(view.closed);
  if (view.cut.empty()) return ListCorners(GetShown(view));
  std::vector<VekMathPoint2D> ends;
  const VekDftGenCoordConvertor convertor(view.view);
  for (int corner = 0; corner < 8; ++corner)
    convertor.SpaceToView(model_.GetCorner(corner), ends.emplace_back());
  if (!view.shown.IsEmpty())  // unfolded
    for (const VekMathPoint2D& end : {view.cut.front(), view.cut.back()})
      ends.push_back(See(view, end.GetX(), model_.GetCenter().GetZ()));
  return ends;
}

// As the view is turned on the sheet, around this point.
static VekMathBox2D Turn(const DrawnView& view, const std::vector<VekMathPoint2D>& points,
                         const VekMathPoint2D& around) {
  double angle = 0;
  view.view->GetAngle(angle);
  VekMathBox2D turned;
  for (const VekMathPoint2D& point : points) {
    const VekMathVector2D from = point - around;
    turned.AddPoint({from.GetX() * std::cos(angle) - from.GetY() * std::sin(angle),
                     from.GetX() * std::sin(angle) + from.GetY() * std::cos(angle)});
  }
  return turned;
}

// All together, turned likewise.
VekMathBox2D Drawing::FindSpots(const DrawnView& view, const VekMathPoint2D& around) const {
  VekMathBox2D all;
  for (const Spot& spot : ListSpots(view)) {
    VekMathBox2D marked = Turn(view, {spot.center}, around);
    marked.Inflate(spot.radius);
    all.AddBox(marked);
  }
  return all;
}

// Views stay in line by the middle of the model.
void Drawing::LayOut() {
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

// Marks keep their size on paper, so they can only be placed once the scale is known.
void Drawing::ClearOutlines() const {
  for (const DrawnView& view : views_) {
    const DrawnView* parent = FindMarked(view);
    const VekIGenerSpec_var parameters = view.view;
    if (!parent) continue;
    if (parameters->GetDetail())
      FollowParent(view);  // whose cutting line may be a longer one now
    else
      StandClearOf(GetShown(*parent), parameters->GetSection(), parent->view);
  }
  MoveArrowsOut();
}

void Drawing::MoveArrowsOut() const {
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
VekMathBox2D Drawing::GetUnbrokenOutline(const DrawnView& view) const {
  return Turn(view, view.closed.IsEmpty() ? ListEnds(view) : ListCorners(GetShown(view)), {});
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
std::vector<SheetView::Surrounding> Drawing::ListMarks(const DrawnView& view) const {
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

// True when there is anything around the views. What was there at another scale keeps its room, so that the
// scale never grows again. Sizes are found where their view stands on the sheet.
bool Drawing::MeasureSurroundings() {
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

const DrawnView* Drawing::FindMarked(const DrawnView& view) const {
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
std::vector<Spot> Drawing::ListSpots(const DrawnView& view) const {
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

// Dimensions keep their size on paper. Where they would leave a smaller scale than this to the views, a
// larger sheet is taken.
void Drawing::LayOutWithDimensions(double least) {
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
    if (fits(least)) return;
    VekSetSheetSize(sheet_, size);
  }
  if (!fits(0))
    throw Refusal(
        "The sizes of the model need more room than the largest sheet has: leave --dimensions out.");
}

// How much room they need shows once they are there. At another scale, marks step aside.
void Drawing::MakeRoomForDimensions(double leastScale) {
  const double scaleBefore = GetScale();
  for (DrawnView& view : views_) view.surroundings.clear();
  for (double scale = 0; GetScale() != scale;) {
    scale = GetScale();
    for (const DrawnView& view : views_) MoveToPosition(view);
    MeasureSurroundings();
    LayOutWithDimensions(leastScale);
    if (GetScale() != scale) MoveArrowsOut();
  }
  for (DrawnView& view : views_) {
    if (IsToBeComputed(view)) Update(view);
    if (GetScale() != scaleBefore) VekLayOutDimensions(VekIView_var(view.view));
  }
  for (const DrawnView& view : views_) MoveToPosition(view);
}

static void ShowHiddenLines(DrawnView& view, bool isShown) {
  VekGetGenerated<VekIDftGenView>(view.view)->SetHiddenLinesMode(isShown);
  Update(view);
}

static bool IsCut(const DrawnView& view) {
  const VekIGenerSpec_var parameters = view.view;
  return parameters->GetSection() || parameters->GetBreakout();
}

// The isometric view shows slanted ones in full length, too, but nobody looks for sizes there.
void Drawing::GenerateDimensions() {
  const VekFields isometric(GetMainView(kIsometricPlace).view);
  isometric.SetBoolean("Locked", true);
  VekIGenDimSheet_var(sheet_)->GenerateDimensions();
  isometric.SetBoolean("Locked", false);
}

// Sizes may end at edges that their view hides: it shows them then. A cut may have taken them away: these
// look for another view that shows them.
void Drawing::ShowMeasuredEdges() {
  for (DrawnView& view : views_)
    if (!IsCut(view) && VekHasDimensionsOfUnseenEdges(VekIView_var(view.view))) ShowHiddenLines(view, true);
  for (const DrawnView& cut : views_)
    for (const SheetPlace place : {kFrontPlace, kTopPlace, kLeftPlace}) {
      DrawnView& other = GetMainView(place);
      if (IsCut(cut) && !IsCut(other) && VekHasDimensionsOfUnseenEdges(VekIView_var(cut.view)))
        MoveDimensionsTo(other);
    }
}

// Those that cut views lack, when this one shows them with its hidden lines.
void Drawing::MoveDimensionsTo(DrawnView& to) {
  const VekIView_var view = to.view;
  const int count = view->GetDimensions().Size();
  bool hadHiddenLines = false;
  VekGetGenerated<VekIDftGenView>(to.view)->GetHiddenLinesMode(&hadHiddenLines);
  if (!hadHiddenLines) ShowHiddenLines(to, true);
  GenerateDimensions();
  if (!hadHiddenLines && view->GetDimensions().Size() == count) ShowHiddenLines(to, false);
}

void Drawing::AddDimensions() {
  const double leastScale = GetScale() / 2;
  ShowTolerances(sheet_);
  GenerateDimensions();
  ShowMeasuredEdges();
  MakeRoomForDimensions(leastScale);
  VekListValVekIView_var marked;
  for (const DrawnView& view : views_)
    if (const VekIView_var drawn = view.view; drawn->GetCallouts().Size()) marked.Append(drawn);
  if (!marked.Size()) return;
  // They go around the letters of marks, farther out than before.
  PlaceLetters(sheet_);
  for (const VekIView_var& view : marked) VekLayOutDimensions(view);
  MakeRoomForDimensions(leastScale);
}

// Only an updated view knows where the model lies in it. One that failed shows a cross in the middle of its
// detail, or else around its origin: this stands in the middle of the place that was meant for the view.
void Drawing::MoveToPosition(const DrawnView& view) const {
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
VekMathPoint2D Drawing::FindTop(const DrawnView& view) const {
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
  VekMathPoint2D top((outline.GetXMin() + outline.GetXMax()) / 2,
                     std::min(outline.GetYMax(), model.GetYMax()));
  // Much of a detail's circle may be empty, and of what a section leaves.
  VekMathBox2D shown;
  VekGetGenerated<VekIHlrView>(view.view)->GetBox2D(&shown);
  shown = PutOnSheet(view.view, ListCorners(shown));
  const bool isBeside = top.GetX() < shown.GetXMin() || top.GetX() > shown.GetXMax();
  if (isBeside || VekIGenerSpec_var(view.view)->GetDetail())
    top.SetX((shown.GetXMin() + shown.GetXMax()) / 2);
  top.SetY(std::min(top.GetY(), shown.GetYMax()));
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

// ---- What comes out ----

bool ListErrors(const VekISheet_var& sheet) {
  std::vector<VekDrwViewError_var> errors;
  for (const VekIDftView_var view : sheet->GetViews()) {
    const auto generated = VekGetGenerated<VekIHlrView>(view);
    VekListPtr<VekDrwViewError> found;
    int lost = 0;
    if (generated) generated->GetPossibleGenerationErrors(found, lost);
    for (VekDrwViewError* error : found) *errors.emplace_back().Receive() = error;
  }
  return ListErrors(errors, VekUpdateErrors);
}
