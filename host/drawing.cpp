#include "host/drawing.h"

#include "host/dimensions.h"
#include "host/error_list.h"
#include "host/front_view.h"
#include "host/marks.h"
#include "host/refusal.h"
#include "host/sheet_room.h"
#include "host/view_places.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/geometry/tessellation.h"
#include "platform/hidden_line/kept_shapes.h"
#include "platform/products/structure.h"

bool DrawnView::Compute() {
  isComputed = true;
  const bool isComplete = VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1) == S_OK;
  VekMathBox2D drawn;
  VekGetGenerated<VekIHlrView>(view)->GetBox2D(&drawn);
  hasFailed = drawn.IsEmpty();
  return isComplete;
}

bool DrawnView::IsToBeComputed() const {
  bool isUpToDate = false;
  if (isComputed) VekGetGenerated<VekIDftGenViewUpdate>(view)->IsViewUpToDate(&isUpToDate);
  return !isUpToDate;
}

Drawing::Drawing(const VekIPrdObject_var& model)
    : product_(model),
      document_(VekCreateDrawing(VekIAlias_var(model)->GetAlias())),
      sheet_(VekGetDrawing(document_)->GetSheets()[1]),
      sources_(new VekIUnknownListImpl) {
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(model, link.Receive());
  sources_->Add(0, link);
}

bool Drawing::Make(const DrawingWork& work) {
  const vek::hlr::KeptShapes shapes;  // all views show the same bodies
  looks_ = work.looks;
  for (const auto& prepare : work.preparations) prepare(*product_);
  if (!MeasureModel(work.firstBreak)) return false;
  for (const auto& step : work.steps) step(*this);
  for (SheetPlace place : {kFrontPlace, kTopPlace, kLeftPlace}) GetMainView(place);
  ViewPlaces places(*this);
  places.Find();
  bool complete = true;
  for (DrawnView& view : views_) {
    if (view.IsToBeComputed()) complete &= view.Compute();
    if (FitBreakLines(view) && view.IsToBeComputed()) view.Compute();
  }
  for (const DrawnView& view : views_) TurnCenterMarks(view.view);
  if (work.hasDimensions) AddDimensions(*this, places);
  places.MoveViews();
  SheetRoom room(sheet_);
  for (const DrawnView& view : views_) AddTitle(view.view, places.FindTop(view), room);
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
  const bool isComplete = view.Compute();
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

VekMathBox2D Drawing::GetShown(const DrawnView& view) const {
  if (!view.shown.IsEmpty()) return view.shown;
  return model_.ProjectOnPlane(VekIGenerSpec_var(view.view)->GetProjectionPlane());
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
