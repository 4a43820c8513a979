#include "platform/drafting/letter_room.h"

#include <array>
#include <set>
#include <unordered_set>

#include "platform/drafting/broken_view.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/renders.h"

using Item = VekDrawnLines::Item;

// ---- What is drawn ----

namespace {

VekMathBox2D Place(const Vek2DBoundingBox& box, const Vek3x3Matrix& matrix = {}) {
  VekMathBox2D placed;
  if (box.IsEmpty()) return placed;
  float low[2], high[2];
  box.GetCorners(low, high);
  for (float cornerX : {low[0], high[0]})
    for (float cornerY : {low[1], high[1]}) {
      float x = cornerX, y = cornerY;
      matrix.Apply(x, y);
      placed.AddPoint({x, y});
    }
  return placed;
}

// Lists what lies in the area. Arcs become lines, close enough for letters. Long slanting lines, whose boxes
// nearly everything meets, are listed by pieces of a letter's size.
class Lister : public VekRender {
 public:
  Lister(const std::unordered_set<VekBaseUnknown*>& leftOut, const VekMathBox2D& area, double sizeOfPieces,
         std::vector<Item>& items)
      : leftOut_(leftOut), area_(area), sizeOfPieces_(sizeOfPieces), items_(items) {}

  VekRender* PushMatrix() override {
    outer_.push_back(matrix_);
    if (GetCurrent2DBag()) matrix_ = *GetCurrent2DBag()->GetMatrix() * matrix_;
    return this;
  }
  void PopMatrix(VekRender*) override {
    matrix_ = outer_.back();
    outer_.pop_back();
  }
  void DrawRepresentation(VekRep& rep) override {
    if (!leftOut_.count(rep.GetModelObject())) VekRender::DrawRepresentation(rep);
  }
  void DrawPrimitive(VekGraphicPrimitive& primitive) override;

 private:
  VekMathPoint2D PlacePoint(const float* xy) const {
    float x = xy[0], y = xy[1];
    matrix_.Apply(x, y);
    return {x, y};
  }
  // Thousands of details may show one and the same spot: their circles count once. False for one that is
  // known.
  bool AddToKnown(const Vek2DArcCircleGP& circle, const VekMathBox2D& box) {
    return knownCircles_
        .insert({box.GetXMin(), box.GetYMin(), box.GetXMax(), box.GetYMax(), circle.GetStartAngle(),
                 circle.GetEndAngle()})
        .second;
  }
  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to);
  void AddLines(const float* xy, int count, int kind);
  void AddArc(const float center[2], double radius1, double radius2, double axis, double start, double end);

  const std::unordered_set<VekBaseUnknown*>& leftOut_;
  const VekMathBox2D area_;
  const double sizeOfPieces_;
  std::vector<Item>& items_;
  std::set<std::array<double, 6>> knownCircles_;  // their boxes and angles
  Vek3x3Matrix matrix_;
  std::vector<Vek3x3Matrix> outer_;
};

void Lister::AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to) {
  constexpr double kMostPieces = 100;
  const VekMathVector2D way = to - from;
  const double slant = std::min(std::abs(way.GetX()), std::abs(way.GetY()));
  const int pieces = 1 + static_cast<int>(std::min(slant / sizeOfPieces_, kMostPieces));
  for (int i = 0; i < pieces; ++i)
    items_.push_back({from + way * (double(i) / pieces), from + way * (double(i + 1) / pieces), false});
}

void Lister::AddLines(const float* xy, int count, int kind) {
  const bool isSeparate = kind == Vek2DLineGP::kSegments;
  const auto add = [&](int from, int to) { AddLine(PlacePoint(xy + 2 * from), PlacePoint(xy + 2 * to)); };
  for (int i = 1; i < count; i += isSeparate ? 2 : 1) add(i - 1, i);
  if (kind == Vek2DLineGP::kClosed && count > 2) add(count - 1, 0);
}

void Lister::AddArc(const float center[2], double radius1, double radius2, double axis, double start,
                    double end) {
  constexpr int kPieces = 32;
  const double sweep = VekGetSweep(start, end), cosine = std::cos(axis), sine = std::sin(axis);
  float xy[2 * (kPieces + 1)];
  for (int i = 0; i <= kPieces; ++i) {
    const double t = start + sweep * i / kPieces, x = radius1 * std::cos(t), y = radius2 * std::sin(t);
    xy[2 * i] = static_cast<float>(center[0] + x * cosine - y * sine);
    xy[2 * i + 1] = static_cast<float>(center[1] + x * sine + y * cosine);
  }
  AddLines(xy, kPieces + 1, Vek2DLineGP::kOpen);
}

void Lister::DrawPrimitive(VekGraphicPrimitive& primitive) {
  const VekMathBox2D box = Place(primitive.GetBox(), matrix_);
  if (!area_.Intersects(box)) return;
  const float* xy = nullptr;
  int count = 0;
  float center[2];
  if (auto* line = dynamic_cast<Vek2DLineGP*>(&primitive)) {
    line->GetPoints(xy, count);
    AddLines(xy, count, line->GetLineKind());
  } else if (auto* circle = dynamic_cast<Vek2DArcCircleGP*>(&primitive)) {
    if (!AddToKnown(*circle, box)) return;
    circle->GetCenter(center);
    AddArc(center, circle->GetRadius(), circle->GetRadius(), 0, circle->GetStartAngle(),
           circle->GetEndAngle());
  } else if (auto* ellipse = dynamic_cast<Vek2DArcEllipseGP*>(&primitive)) {
    ellipse->GetCenter(center);
    const auto [minor, major] = std::minmax({ellipse->GetFirstRadius(), ellipse->GetSecondRadius()});
    AddArc(center, major, minor, ellipse->GetAxisAngle(), ellipse->GetStartAngle(), ellipse->GetEndAngle());
  } else if (auto* area = dynamic_cast<Vek2DAreaGP*>(&primitive)) {
    const int* sizes = nullptr;
    area->GetLoops(xy, sizes, count);
    for (int loop = 0; loop < count; xy += 2 * sizes[loop++]) AddLines(xy, sizes[loop], Vek2DLineGP::kClosed);
  } else if (dynamic_cast<Vek2DTextGP*>(&primitive)) {
    items_.push_back({box.GetLow(), box.GetHigh(), true});
  }
}

vek::hlr::Box GetBox(const Item& item) {
  vek::hlr::Box box;
  box.Add(vek::hlr::Vec{item.from.GetX(), item.from.GetY()});
  box.Add(vek::hlr::Vec{item.to.GetX(), item.to.GetY()});
  return box;
}

Vek2DRep* GetRep(const VekI2DGeoVisu_var& object) {
  return object ? dynamic_cast<Vek2DRep*>(object->GetRep()) : nullptr;
}

// Where letters of these callouts may look for a place.
VekMathBox2D GetArea(const VekIView_var& view, const VekListValVekISpecObject_var& callouts) {
  constexpr double kOnPaper = 70;
  VekMathBox2D area;
  for (const VekISpecObject_var& callout : callouts)
    if (Vek2DRep* rep = GetRep(callout)) area.AddBox(Place(rep->GetBoundingElement()));
  area.Inflate(kOnPaper / VekGetScaleOnPaper(view));
  return area;
}

VekIHlrView_var FindGenerated(const VekIView_var& view) {
  VekIDftView_var drawn = view;
  VekIHlrView_var generated;
  if (drawn) drawn->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny());
  return generated;
}

}  // namespace

static std::unordered_set<VekBaseUnknown*> ListLetters(const VekListValVekISpecObject_var& callouts) {
  std::unordered_set<VekBaseUnknown*> letters;
  for (const VekIDrwCallout_var callout : callouts)
    for (const VekISpecObject_var& letter : {callout->GetText1(), callout->GetText2()})
      if (letter) letters.insert(letter->GetImpl(0));
  return letters;
}

VekDrawnLines::VekDrawnLines(const VekIView_var& view, const VekListValVekISpecObject_var& callouts)
    : VekDrawnLines(view, GetArea(view, callouts), ListLetters(callouts)) {}

VekDrawnLines::VekDrawnLines(const VekIView_var& view, const VekMathBox2D& area,
                             const std::unordered_set<VekBaseUnknown*>& leftOut)
    : view_(view) {
  constexpr double kPieceOnPaper = 3;
  Lister lister(leftOut, area, kPieceOnPaper / VekGetScaleOnPaper(view), items_);
  const auto list = [&](Vek2DRep* rep) {
    if (rep && area.Intersects(Place(rep->GetBoundingElement()))) rep->Draw(lister, 1);
  };
  if (const VekIDrwShownNearby_var generated = FindGenerated(view)) generated->DrawNear(area, lister);
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekI2DGeoVisu::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements)
    if (!leftOut.count(element->GetImpl(0))) list(GetRep(element));
  // There may be thousands, which have not changed since they were drawn.
  for (const VekI2DGeoVisu_var callout : view->GetCallouts()) {
    auto* drawn = callout ? dynamic_cast<Vek2DRep*>(callout->GiveRep()) : nullptr;
    list(drawn ? drawn : GetRep(callout));
  }
  IndexFrom(0);
}

// Smaller indexes are taken into the new one, so that there are only a few, and an item is sorted in again
// only when their number has grown.
void VekDrawnLines::IndexFrom(int first) {
  const int end = static_cast<int>(items_.size());
  while (!indexes_.empty() && indexes_.back().tree.Size() <= 2 * (end - first)) {
    first = indexes_.back().first;
    indexes_.pop_back();
  }
  std::vector<vek::hlr::Box> boxes;
  boxes.reserve(end - first);
  for (int i = first; i < end; ++i) boxes.push_back(GetBox(items_[i]));
  indexes_.push_back({first, vek::hlr::BoxTree(boxes)});
}

void VekDrawnLines::CutBackTo(int count) {
  items_.erase(items_.begin() + count, items_.end());
  int first = count;
  for (; !indexes_.empty() && indexes_.back().first + indexes_.back().tree.Size() > count;
       indexes_.pop_back())
    first = std::min(first, indexes_.back().first);
  if (first < count) IndexFrom(first);
}

template <class Visit>
bool VekDrawnLines::FindNear(const vek::hlr::Box& box, const Visit& visit) const {
  // Where marks crowd, it is mostly letters placed last that are in the way.
  return std::any_of(indexes_.rbegin(), indexes_.rend(), [&](const Index& index) {
    return index.tree.Search([&](const vek::hlr::Box& near) { return near.Meets(box); },
                             [&](int item) { return visit(items_[index.first + item]); });
  });
}

// ---- Who meets whom ----

bool Item::Meets(const VekMathBox2D& box) const {
  return isText ? box.Intersects(VekMathBox2D(from, to)) : box.IntersectsSegment(from, to);
}

bool Item::Crosses(const VekMathPoint2D& start, const VekMathPoint2D& end) const {
  if (isText) return VekMathBox2D(from, to).IntersectsSegment(start, end);
  const auto lieApart = [](const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& p,
                           const VekMathPoint2D& q) {
    return ((b - a) ^ (p - a)) * ((b - a) ^ (q - a)) <= 0;
  };
  return lieApart(from, to, start, end) && lieApart(start, end, from, to);
}

static bool ReachesIntoGap(const VekIView_var& view, const VekMathBox2D& box) {
  VekMathPoint2D low, high;
  GetPointInUnbreakView(view, box.GetLow(), low);
  GetPointInUnbreakView(view, box.GetHigh(), high);
  return VekFindSeenOfSegment(view, low, high) != VekSeenOfSegment::kAll;
}

bool VekDrawnLines::IsFree(const VekMathBox2D& box) const {
  return !FindNear(GetBox({box.GetLow(), box.GetHigh(), true}), [&](const Item& item) {
    return item.Meets(box);
  }) && !ReachesIntoGap(view_, box);
}

int VekDrawnLines::CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to, int most) const {
  int count = 0;
  FindNear(GetBox({from, to, false}), [&](const Item& item) {
    count += item.Crosses(from, to);
    return count >= most;
  });
  return count;
}

bool VekDrawnLines::MeetsText(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  return FindNear(GetBox({from, to, false}),
                  [&](const Item& item) { return item.isText && item.Crosses(from, to); });
}

std::optional<VekMathVector2D> VekDrawnLines::FindWayOut(const VekMathBox2D& box, double room,
                                                         double distance) const {
  constexpr int kRings = 40, kDirections = 16;
  for (int ring = 1; ring <= kRings; ++ring)
    for (int i = 0; i < kDirections; ++i) {
      const double angle = 2 * VekPI * i / kDirections, way = distance * ring / kRings;
      const VekMathVector2D move(way * std::cos(angle), way * std::sin(angle));
      VekMathBox2D moved(box.GetLow() + move, box.GetHigh() + move);
      moved.Inflate(room);
      if (IsFree(moved)) return move;
    }
  return std::nullopt;
}

// ---- Letters ----

// Generated or drawn by hand. A view whose update failed shows a cross.
static bool HasContent(const VekIView_var& view) {
  const VekIHlrView_var generated = FindGenerated(view);
  VekMathBox2D box;
  return !generated ||
         (generated->GetUpdateStatus() == 0 && SUCCEEDED(generated->GetBox2D(&box)) && !box.IsEmpty());
}

static int theWaiters = 0;
VekLettersWait::VekLettersWait() {
  ++theWaiters;
}
VekLettersWait::~VekLettersWait() {
  --theWaiters;
}

void VekMakeRoomForLetters(const VekIView_var& view, const VekListValVekISpecObject_var& callouts) {
  if (theWaiters || !callouts.Size() || !HasContent(view)) return;
  const VekReadBreaksOnce breaks(view);
  VekDrawnLines drawn(view, callouts);
  for (const VekIDrwCalloutOnPaper_var callout : callouts)
    if (callout) callout->MakeRoomForLetters(drawn);
  for (const VekISpecObject_var& callout : callouts) GetRep(callout);  // others find the letters there
}
