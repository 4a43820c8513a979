// What a generative view shows on its sheet: everything that its last update made. Of a broken view each
// piece lies in a group of its own, so that the pieces can be moved together and apart.
#include <algorithm>
#include <optional>

#include "interfaces/view_feature.h"
#include "interfaces/view_request.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/hidden_line/box_tree.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/objects.h"
#include "visualisation/hrv_toolbox.h"
#include "visualisation/marked_break.h"
#include "visualisation/notifications.h"
#include "visualisation/zig_zags.h"

static vek::hlr::Box ToBox(const VekMathBox2D& area) {
  return {{area.GetXMin(), area.GetYMin()}, {area.GetXMax(), area.GetYMax()}};
}

static VekMathBox2D BoxOf(VekIDrawShape& area) {
  VekMathBox2D box;
  int loops = 0;
  const int* pointCounts = nullptr;
  const double* xy = nullptr;
  area.GetContours(loops, pointCounts, xy);
  for (int loop = 0; loop < loops; ++loop)
    for (int i = 0; i < pointCounts[loop]; ++i, xy += 2) box.AddPoint({xy[0], xy[1]});
  return box;
}

// Where the lines and areas of a result lie.
struct ContentByPlace {
  explicit ContentByPlace(const VekIHlrView_var& view) : stamp(VekISpecObject_var(view)->GetUpdateStamp()) {
    std::vector<vek::hlr::Box> all;
    const auto add = [&](VekBaseUnknown* object, const VekMathBox2D& box) {
      if (box.IsEmpty()) return;
      objects.push_back(object);
      all.push_back(ToBox(box));
    };
    for (const VekIDrawItem_var& item : view->GetDrawItemList())
      if (item) add(item, item->Get2DBox());
    for (const VekIDrawShape_var area : view->GetShapeList())
      if (area) add(area, BoxOf(*area));
    boxes = vek::hlr::BoxTree(all);
  }
  int stamp;  // of the view then
  std::vector<VekBaseUnknown_var> objects;
  vek::hlr::BoxTree boxes;
};

class VekHlrViewVisu : public VekExtIVisu, public VekIDrwPrintable, public VekIDrwShownNearby {
  VEK_COMPONENT(VekHlrViewVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override;
  VekRep* BuildPrintRep() override;
  // An update empties it first: whoever asks next gets what was generated since.
  VekRep* GetRep() override {
    if (isEmptied_ && !isEmptying_) Renew();
    FollowPaper();
    return VekExtIVisu::GetRep();
  }
  int ModifyRep(VekNotification& notification) override;
  void UnreferenceRep() override {
    pieces_.clear();
    VekExtIVisu::UnreferenceRep();
  }
  void DrawNear(const VekMathBox2D& area, VekRender& render) override;

 private:
  enum Medium { kScreen = 0, kPrint = 2 };
  // How the view lay on its sheet when it was shown last, and where its areas were broken off.
  struct OnPaper {
    double scale = 1, angle = 0;
    std::vector<BreakLook> breaks = {};
    bool operator==(const OnPaper&) const = default;
  };
  struct Piece {
    Vek2DBagRep* bag;  // a child of the view's group
    double end;        // where the next one begins, along the break direction
    VekMathVector2D offset;
  };

  VekIHlrView_var GeneratedView();
  bool IsWaiting();  // for its update
  void ApplyViewColor(VekRep& rep);
  HRESULT Fill(Vek2DBagRep& bag, Medium medium);
  void CreatePieces(Vek2DBagRep& bag);
  Vek2DBagRep& PieceAt(Vek2DBagRep& whole, const VekMathPoint2D& point, Medium medium);
  Vek2DBagRep& PieceOf(Vek2DBagRep& whole, const VekIDftHRVStabilizer_var& result, Medium medium);
  void AddAll(Vek2DBagRep& bag, Medium medium);
  void EmptyRep();
  void RefreshPatternsAndZigZags(int kind);
  void FollowPaper();
  void TogglePieces();

  std::vector<Piece> pieces_;
  VekMathVector2D breakDirection_;
  bool isEmptying_ = false, isEmptied_ = false;
  std::optional<OnPaper> onPaper_;
  int stampOfBreaks_ = 0;
  std::unique_ptr<ContentByPlace> places_;  // once somebody asked what lies near
};
VEK_EXTENSION(VekHlrViewVisu, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewVisu, VekI2DGeoVisu)
VEK_ANSWERS(VekHlrViewVisu, VekIDrwPrintable)
VEK_ANSWERS(VekHlrViewVisu, VekIDrwShownNearby)

class VekHlrViewPrintGeoVisu : public VekDftPrintGeoVisuAdapter {
  VEK_COMPONENT(VekHlrViewPrintGeoVisu, VekDftPrintGeoVisuAdapter)
};
VEK_EXTENSION(VekHlrViewPrintGeoVisu, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewPrintGeoVisu, VekIDibPrintGeoVisu)

// The feature stands for itself when somebody looks for what is seen of it.
class VekGenSpecVisible : public VekISpecVisible {
  VEK_COMPONENT(VekGenSpecVisible)
 public:
  HRESULT GetVisibility(int* visibility) override {
    if (visibility) *visibility = 0;
    return S_OK;
  }
  HRESULT GetVisibleObject(VekBaseUnknown** object) override {
    if (object) VekBaseUnknown_var(GetImpl(0)).GiveTo(object);
    return S_OK;
  }
};
VEK_EXTENSION(VekGenSpecVisible, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekGenSpecVisible, VekISpecVisible)

// ---- Building ----

// In the middle of a detail, which may lie far from the origin of its view.
static VekMathPoint2D FindPlaceOfCross(const VekIGenerSpec_var& view) {
  const VekIDetail_var detail = view ? view->GetDetail() : VekISpecObject_var();
  const ViewRegion region = detail ? ReadRegion(detail->GetSketch(), ViewRegion::kInside) : ViewRegion();
  if (region.IsEmpty()) return {};
  VekMathBox2D box(region.center, region.center);
  if (!region.IsCircle()) box.SetEmpty();
  for (const VekMathPoint2D& corner : region.corners) box.AddPoint(corner);
  const VekMathPoint2D middle = box.GetLow() + (box.GetHigh() - box.GetLow()) / 2;
  double x = 0, y = 0;
  view->GetProjectionPlane().Project(region.plane.Eval(middle.GetX(), middle.GetY()), x, y);
  return {x, y};
}

// Stands for a view that has no result. It keeps its size on paper, or it would cover the whole sheet where a
// detail is much enlarged.
static Vek2DBagRep* BuildNotGeneratedCross(const VekISpecObject_var& feature) {
  constexpr double kHalfOnPaper = 18;
  constexpr int kRed = 247;
  const double half = kHalfOnPaper / VekGetScaleOnPaper(feature);
  const VekMathPoint2D place = FindPlaceOfCross(feature->GetFather());
  Vek2DBagRep* cross = Vek2DBagRep::CreateRep();
  for (double side : {half, -half}) {
    const float from[2] = {static_cast<float>(place.GetX() - side), static_cast<float>(place.GetY() + half)},
                to[2] = {static_cast<float>(place.GetX() + side), static_cast<float>(place.GetY() - half)};
    Vek2DLineRep* line = Vek2DLineRep::CreateRep(from, to);
    line->SetColor(kRed);
    line->SetThickness(2);
    cross->AddChild(line);
  }
  cross->SetPickMode(1);
  return cross;
}

VekIHlrView_var VekHlrViewVisu::GeneratedView() {
  VekIHlrView_var view = GetImpl(0);
  return view && view->GetUpdateStatus() == 0 ? view : VekIHlrView_var();
}

bool VekHlrViewVisu::IsWaiting() {
  bool isSimplified = false;
  VekIDftGenViewSimplifiedUpdate_var delayed = GetImpl(0);
  return delayed && SUCCEEDED(delayed->IsASimplifiedView(&isSimplified)) && isSimplified;
}

// The settings may ask for one colour for all generated geometry.
void VekHlrViewVisu::ApplyViewColor(VekRep& rep) {
  constexpr int kIsOn = 0, kHasColor = 1, kColor = 2, kGrey = 185;
  if (IsWaiting()) return;
  VekI2DbSettingsObservable_var settings = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
  bool isOn = false, hasColor = false;
  int red = kGrey, green = kGrey, blue = kGrey;
  const bool isForced = settings && SUCCEEDED(settings->GetBoolSetting(kIsOn, isOn)) && isOn &&
                        SUCCEEDED(settings->GetBoolSetting(kHasColor, hasColor)) && hasColor &&
                        SUCCEEDED(settings->GetColorSetting(kColor, red, green, blue));
  VekGraphicAttributeSet attributes;
  attributes.SetLineType(1);
  attributes.SetThickness(2);
  attributes.SetColor(red, green, blue);
  rep.SetInheritanceMode(0);
  if (isForced) rep.SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  rep.SetGraphicAttributeSet(attributes);
}

// The frame of a view that waits for its update.
static void AddFrame(Vek2DBagRep& bag) {
  const Vek2DBoundingBox box = bag.GetBoundingElement();
  float low[2], high[2];
  box.GetCorners(low, high);
  const float dx = (high[0] - low[0]) / 40, dy = (high[1] - low[1]) / 40;
  const float x0 = low[0] - dx, x1 = high[0] + dx, y0 = low[1] - dy, y1 = high[1] + dy;
  const float shadow = std::max(dx, dy);
  auto add = [&](float left, float low, float right, float high, int type) {
    const float a[2] = {left, low}, b[2] = {right, high};
    Vek2DCustomRep* rep = Vek2DCustomRep::CreateRep();
    rep->AddGP(new Vek2DRectangleGP(a, b, type), VekGraphicAttributeSet());
    bag.AddChild(rep);
  };
  add(x0 + shadow, y0, x1 + shadow, y0 - shadow, 1);
  add(x1, y1 - shadow, x1 + shadow, y0, 1);
  add(x0, y0, x1, y1, 2);
}

VekRep* VekHlrViewVisu::BuildRep() {
  if (isEmptying_ && !GiveRep()) return nullptr;
  isEmptied_ = false;
  if (!GeneratedView() || isEmptying_) return BuildNotGeneratedCross(GetImpl(0));
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  Fill(*bag, kScreen);
  if (IsWaiting())
    AddFrame(*bag);
  else
    ApplyViewColor(*bag);
  if (VekIDrwGenToolsOptionsInitObserver_var observer = GetImpl(0)) observer->InitObserver();
  return bag;
}

VekRep* VekHlrViewVisu::BuildPrintRep() {
  if (!GeneratedView()) return BuildNotGeneratedCross(GetImpl(0));
  FollowPaper();
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  Fill(*bag, kPrint);
  return bag;
}

HRESULT VekHlrViewVisu::Fill(Vek2DBagRep& bag, Medium medium) {
  VekDrwGenBufferSpan buffers(VekDrwViewUpdateBuffer);  // what all items of the view share is found once
  if (medium == kScreen) CreatePieces(bag);
  AddAll(bag, medium);
  return S_OK;
}

static VekMathPoint2D StartOf(const VekIDrawItem_var& item) {
  VekMathPoint2D* point = nullptr;
  if (SUCCEEDED(item->GetMathPoint(&point)) && point) {
    std::unique_ptr<VekMathPoint2D> owned(point);
    return *point;
  }
  VekSurParam start;
  if (VekPCurve* curve = item->GetGeom()) curve->EvalOnSurface(curve->GetStartParam(), &start);
  return start;
}

// None of a view with exact lines.
static std::vector<VekIDftHRVStabilizer_var> ListRasterResults(VekIHlrView& view) {
  std::vector<VekIDftHRVStabilizer_var> results;
  VekIUnknownList_var list;
  unsigned count = 0;
  if (SUCCEEDED(view.IsAResultHRV()) && SUCCEEDED(view.GetHRVStabilizerList(list.Receive())) && list)
    list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftHRVStabilizer_var result;
    list->Item(i, VekIDftHRVStabilizer::ClassId(), result.ReceiveAny());
    if (result) results.push_back(result);
  }
  return results;
}

void VekHlrViewVisu::AddAll(Vek2DBagRep& bag, Medium medium) {
  VekIHlrView_var view = GetImpl(0);
  auto add = [&](Vek2DBagRep& to, VekBaseUnknown* object) {
    VekDftVisuToolbox::RetrieveAndAddRep(&to, object, medium);
  };
  // Behind the lines.
  const auto images = view->GetImageList();
  if (medium == kScreen)
    for (const VekBaseUnknown_var& image : images) add(bag, image);
  else if (Vek2DRep* printed = images.Size() ? view->GetImageRep() : nullptr)
    bag.AddChild(printed);
  if (SUCCEEDED(view->IsAResultHRV())) {
    for (const VekIDftHRVStabilizer_var& result : ListRasterResults(*view))
      add(PieceOf(bag, result, medium), result);
  } else {
    for (const VekIDrawItem_var& item : view->GetDrawItemList()) {
      if (!item) continue;
      add(pieces_.empty() || medium == kPrint ? bag : PieceAt(bag, StartOf(item), medium), item);
      // Its look may have changed without an event since it was drawn, if only to find room beside it.
      const VekI2DGeoVisu_var drawn = item;
      if (VekRep* rep = medium == kPrint && drawn ? drawn->GiveRep() : nullptr) VekShowObject(*rep, item);
    }
    view->ReleaseColorTable();
  }
  for (const VekBaseUnknown_var& object : view->GetShapeList()) {
    VekIDrawShape_var shape = object;
    int loops = 0;
    const int* pointCounts = nullptr;
    const double* xy = nullptr;
    if (shape) shape->GetContours(loops, pointCounts, xy);
    if (shape && loops && pointCounts[0]) add(PieceAt(bag, {xy[0], xy[1]}, medium), shape);
  }
}

static VekIDrwBreakView_var BreakViewOf(VekBaseUnknown* feature) {
  VekISpecObject_var father = VekISpecObject_var(feature)->GetFather();
  VekIGenerSpec_var parameters = father;
  return parameters ? parameters->GetBreakView() : VekISpecObject_var();
}

// Letters are placed in views that nobody looks at yet: most items need no representation for that.
void VekHlrViewVisu::DrawNear(const VekMathBox2D& area, VekRender& render) {
  const VekIHlrView_var view = GeneratedView();
  if (!view || IsWaiting() || BreakViewOf(GetImpl(0)) || SUCCEEDED(view->IsAResultHRV())) {
    if (VekRep* whole = GetRep()) whole->Draw(render, 1);
    return;
  }
  FollowPaper();
  if (!places_ || places_->stamp != VekISpecObject_var(view)->GetUpdateStamp())
    places_ = std::make_unique<ContentByPlace>(view);
  VekDrwGenBufferSpan buffers(VekDrwViewUpdateBuffer);
  const vek::hlr::Box wanted = ToBox(area);
  places_->boxes.Search([&](const vek::hlr::Box& box) { return box.Meets(wanted); },
                        [&](int i) {
                          const VekI2DGeoVisu_var shown = places_->objects[i];
                          if (VekRep* rep = shown ? shown->GetRep() : nullptr) rep->Draw(render, 1);
                          return false;
                        });
  view->ReleaseColorTable();
}

// ---- Pieces of a broken view ----

void VekHlrViewVisu::CreatePieces(Vek2DBagRep& bag) {
  pieces_.clear();
  VekIDrwBreakView_var broken = BreakViewOf(GetImpl(0));
  VekIUnknownList_var lines;
  unsigned count = 0;
  if (!broken || FAILED(broken->GetBreakLines(0, lines.Receive())) || !lines) return;
  lines->Count(&count);
  breakDirection_ = broken->GetDirection();
  double second = 0;
  for (unsigned i = 0; i < count; ++i) {
    VekIDrwBrokenLines_var gap;
    double first = 0;
    VekListValVekISpecObject_var *before = nullptr, *after = nullptr;
    lines->Item(i, VekIDrwBrokenLines::ClassId(), gap.ReceiveAny());
    if (!VekAssert(gap) || FAILED(gap->GetTranslation(&first, &second)) ||
        FAILED(gap->GetSketchElements(&before, &after)))
      return;
    std::unique_ptr<VekListValVekISpecObject_var> ownedBefore(before), ownedAfter(after);
    VekI2DCurve_var curve = before && before->Size() ? (*before)[1] : VekISpecObject_var();
    double start[2], end[2];
    if (!VekAssert(curve) || FAILED(curve->GetEndPoints(start, end))) return;
    const double position = start[0] * breakDirection_.GetX() + start[1] * breakDirection_.GetY() + first;
    pieces_.push_back({Vek2DBagRep::CreateRep(), position, breakDirection_ * -first});
    bag.AddChild(pieces_.back().bag);
  }
  if (!count) return;
  pieces_.push_back({Vek2DBagRep::CreateRep(), VekMathInfinite, breakDirection_ * -second});
  bag.AddChild(pieces_.back().bag);
}

Vek2DBagRep& VekHlrViewVisu::PieceAt(Vek2DBagRep& whole, const VekMathPoint2D& point, Medium medium) {
  if (medium == kPrint || pieces_.empty()) return whole;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, GetImpl(0));
  const double position = point.GetX() * breakDirection_.GetX() + point.GetY() * breakDirection_.GetY();
  for (const Piece& piece : pieces_)
    if (piece.end + tolerance >= position) return *piece.bag;
  return *pieces_.back().bag;
}

// A raster result lies in one piece as a whole, and knows how far it was moved with that.
Vek2DBagRep& VekHlrViewVisu::PieceOf(Vek2DBagRep& whole, const VekIDftHRVStabilizer_var& result,
                                     Medium medium) {
  if (medium == kPrint || pieces_.empty()) return whole;
  VekMathTransformation motion;
  VekMathVector2D way;
  if (SUCCEEDED(result->GetSecondTransformation(&motion)))
    VekDftGenCoordConvertor(VekISpecObject_var(GetImpl(0))->GetFather()).SpaceToView(motion.GetVector(), way);
  const auto distance = [&](const Piece& piece) { return (piece.offset + way).Norm(); };
  return *std::ranges::min_element(pieces_, {}, distance)->bag;
}

// Each piece goes to its place in the broken view, or back to where it was generated.
void VekHlrViewVisu::TogglePieces() {
  for (const Piece& piece : pieces_) {
    const Vek3x3Matrix* matrix = piece.bag->GetMatrix();
    if (matrix && !matrix->IsIdentity())
      piece.bag->ResetMatrix();
    else
      piece.bag->SetMatrix(Vek3x3Matrix::Placement(1, 0, piece.offset.GetX(), piece.offset.GetY()));
  }
}

// ---- Changes ----

void VekHlrViewVisu::EmptyRep() {
  isEmptying_ = true;
  VekDftVisuToolbox::EmptyRepAndDestroyOrphans(GiveRep());
  pieces_.clear();
  isEmptying_ = false;
  isEmptied_ = true;
}

static void RefreshZigZags(VekIHlrView& view) {
  for (const VekIDftHRVStabilizer_var& result : ListRasterResults(view))
    VekDrwHRVToolbox::RenewZigZags(result);
  if (SUCCEEDED(view.IsAResultHRV())) return;
  for (const VekIDrawItem_var& item : view.GetDrawItemList())
    if (item && IsZigZag(item)) VekDibVisuEventsToolbox::DispatchModify(item);
}

// Kind 0: the scale changed, which zig-zags and patterns do not follow. Kind 1: the angle, for patterns only.
void VekHlrViewVisu::RefreshPatternsAndZigZags(int kind) {
  VekIHlrView_var view = GetImpl(0);
  if (!view || kind < 0 || kind > 1) return;
  if (kind == 0) RefreshZigZags(*view);
  for (const VekBaseUnknown_var& shape : view->GetShapeList()) VekDibVisuEventsToolbox::DispatchModify(shape);
  for (const VekBaseUnknown_var& image : view->GetImageList()) VekDibVisuEventsToolbox::DispatchModify(image);
}

// No event tells what an undo did to the scale or to a break, nor reaches a view that is only printed.
void VekHlrViewVisu::FollowPaper() {
  const VekIDftView_var view = VekISpecObject_var(GetImpl(0))->GetFather();
  if (!view) return;
  OnPaper now{VekGetScaleOnPaper(view)};
  view->GetAngle(now.angle);
  const int stampOfBreaks = GetStampOfBreaks(VekIView_var(view));
  const bool isSame = std::exchange(stampOfBreaks_, stampOfBreaks) == stampOfBreaks;
  now.breaks = isSame && onPaper_ ? onPaper_->breaks : ReadBreakLooks(view);
  const std::optional<OnPaper> before = std::exchange(onPaper_, now);
  if (before && *before != now) RefreshPatternsAndZigZags(before->scale != now.scale ? 0 : 1);
}

int VekHlrViewVisu::ModifyRep(VekNotification& notification) {
  if (!GiveRep() || isEmptying_) return 1;
  if (auto* moved = dynamic_cast<VekModifyPositionMatrix*>(&notification)) {
    RefreshPatternsAndZigZags(moved->GetKind());
    return 1;
  }
  if (dynamic_cast<VekHlrViewNotifPreUpdate*>(&notification)) {
    EmptyRep();
    return 1;
  }
  auto* modified = dynamic_cast<VekModify*>(&notification);
  if (modified && modified->GetInterfaceID() == VekIDrwResult::ClassId()) {
    if (GeneratedView()) TogglePieces();
    return 1;
  }
  if (modified && modified->GetInterfaceID() == VekIHlrView::ClassId()) {
    ApplyViewColor(*GiveRep());
    return 1;
  }
  return VekExtIVisu::ModifyRep(notification);
}
