/*
 * Finds free places for the letters of callouts in a view. What the view shows near them is drawn
 * through Lister, which flattens it into straight pieces and text boxes; SetKinds then tells marks
 * and leaders from other lines, and IndexFrom sorts the boxes into trees for the queries to
 * search. VekMakeRoomForLetters builds one such list and hands it to the callouts in turn.
 * Coordinates are the view's, except for the frame, which stays in the sheet's, and lengths meant
 * for paper are divided by the scale. items_ and indexes_ have to change together, since queries
 * see just what is indexed.
 */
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

// Takes four corners through the matrix, because after a rotation any of them may be the
// outermost. The result is upright again and so may be larger than the turned box. An empty box
// stays empty.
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
         double besideTexts, std::vector<Item>& items)
      : leftOut_(leftOut),
        area_(area),
        sizeOfPieces_(sizeOfPieces),
        besideTexts_(besideTexts),
        items_(items) {}

  // The outer matrix is saved even when there is no bag, so that PopMatrix finds one entry for
  // each push.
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
    // The box is the placed one, so the same circle drawn under another matrix counts again unless
    // it lands on the same spot. Values have to be exactly equal.
    return knownCircles_
        .insert({box.GetXMin(), box.GetYMin(), box.GetXMax(), box.GetYMax(), circle.GetStartAngle(),
                 circle.GetEndAngle()})
        .second;
  }
  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to);
  void AddLines(const float* xy, int count, int kind);
  void AddArc(const float center[2], double radius1, double radius2, double axis, double start, double end);

  // Like items_, this belongs to the caller and has to outlive the Lister.
  const std::unordered_set<VekBaseUnknown*>& leftOut_;
  const VekMathBox2D area_;
  const double sizeOfPieces_, besideTexts_;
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
    items_.push_back(
        {from + way * (double(i) / pieces), from + way * (double(i + 1) / pieces), VekDrawnLines::kLine});
}

void Lister::AddLines(const float* xy, int count, int kind) {
  const bool isSeparate = kind == Vek2DLineGP::kSegments;
  const auto add = [&](int from, int to) { AddLine(PlacePoint(xy + 2 * from), PlacePoint(xy + 2 * to)); };
  // Four points give 0-1 and 2-3 as separate segments, but 0-1, 1-2 and 2-3 as a chain; a closed
  // chain adds 3-0 below. Two points are not closed, as that would list the same line twice.
  for (int i = 1; i < count; i += isSeparate ? 2 : 1) add(i - 1, i);
  if (kind == Vek2DLineGP::kClosed && count > 2) add(count - 1, 0);
}

void Lister::AddArc(const float center[2], double radius1, double radius2, double axis, double start,
                    double end) {
  constexpr int kPieces = 48;  // their ends lie where dimensions look for them, at multiples of 7.5°
  // The points stay in the primitive's own coordinates, since AddLines applies the matrix. For a
  // full circle of radius 10 the chords stray from the curve by about 0.02 at most.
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
  // Whatever meets the area is listed whole, including the parts that lie outside it.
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
    // The larger radius goes along the axis angle, whichever of the two comes first.
    const auto [minor, major] = std::minmax({ellipse->GetFirstRadius(), ellipse->GetSecondRadius()});
    AddArc(center, major, minor, ellipse->GetAxisAngle(), ellipse->GetStartAngle(), ellipse->GetEndAngle());
  } else if (auto* area = dynamic_cast<Vek2DAreaGP*>(&primitive)) {
    const int* sizes = nullptr;
    area->GetLoops(xy, sizes, count);
    // Here count is the number of loops, and xy moves on past the points of the loop just listed.
    // With sizes 4 and 3 the second loop starts 8 floats after the first.
    for (int loop = 0; loop < count; xy += 2 * sizes[loop++]) AddLines(xy, sizes[loop], Vek2DLineGP::kClosed);
  } else if (dynamic_cast<Vek2DTextGP*>(&primitive)) {
    // Texts are widened to the left and right but not in height.
    const VekMathVector2D beside(besideTexts_, 0);
    items_.push_back({box.GetLow() - beside, box.GetHigh() + beside, VekDrawnLines::kText});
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
  // Divided by the scale, so at a scale of 0.5 the area reaches 140 view units beyond the
  // callouts.
  constexpr double kOnPaper = 70;
  VekMathBox2D area;
  for (const VekISpecObject_var& callout : callouts)
    if (Vek2DRep* rep = GetRep(callout)) area.AddBox(Place(rep->GetBoundingElement()));
  area.Inflate(kOnPaper / VekGetScaleOnPaper(view));
  return area;
}

}  // namespace

// These letters are about to be placed anew, so their present places must not count as taken. The
// pointers come from GetImpl(0), as do those the constructor looks up here.
static std::unordered_set<VekBaseUnknown*> ListLetters(const VekListValVekISpecObject_var& callouts) {
  std::unordered_set<VekBaseUnknown*> letters;
  for (const VekIDrwCallout_var callout : callouts)
    for (const VekISpecObject_var& letter : {callout->GetText1(), callout->GetText2()})
      if (letter) letters.insert(letter->GetImpl(0));
  return letters;
}

static constexpr double kBetweenWords = 3;

VekDrawnLines::VekDrawnLines(const VekIView_var& view, const VekListValVekISpecObject_var& callouts)
    : VekDrawnLines(view, GetArea(view, callouts), ListLetters(callouts), kBetweenWords) {}

VekDrawnLines::VekDrawnLines(const VekIView_var& view, const VekMathBox2D& area,
                             const std::unordered_set<VekBaseUnknown*>& leftOut, double besideTexts)
    : view_(view), area_(area), convertor_(view) {
  constexpr double kPieceOnPaper = 3;
  const double scale = VekGetScaleOnPaper(view);
  Lister lister(leftOut, area, kPieceOnPaper / scale, besideTexts / scale, items_);
  const auto list = [&](Vek2DRep* rep) {
    if (rep && area.Intersects(Place(rep->GetBoundingElement()))) rep->Draw(lister, 1);
  };
  // No SetKinds follows, so lines drawn here stay kLine: they are in the way for IsFree and
  // CountCrossings, but CountMistakes and IsTakenFor pass over them.
  if (const auto generated = VekGetGenerated<VekIDrwShownNearby>(view)) generated->DrawNear(area, lister);
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekI2DGeoVisu::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements) {
    // Where the items of this element begin, so that SetKinds touches no others.
    const std::size_t first = items_.size();
    if (!leftOut.count(element->GetImpl(0))) list(GetRep(element));
    SetKinds(first, nullptr);
  }
  // There may be thousands, which have not changed since they were drawn.
  for (const VekI2DGeoVisu_var callout : view->GetCallouts()) {
    const std::size_t first = items_.size();
    auto* drawn = callout ? dynamic_cast<Vek2DRep*>(callout->GiveRep()) : nullptr;
    list(drawn ? drawn : GetRep(callout));
    if (callout) SetKinds(first, callout->GetImpl(0));
  }
  IndexFrom(0);
}

// Of what one object has drawn, for a mark or a text with all its lines.
void VekDrawnLines::SetKinds(std::size_t first, const VekBaseUnknown* mark) {
  const auto begin = items_.begin() + static_cast<std::ptrdiff_t>(first);
  // An element without a mark has its lines turned into leaders only if it also drew a text: a
  // note with two lines gives one kText and two kLeader, while a line on its own stays kLine.
  if (!mark && std::none_of(begin, items_.end(), [](const Item& item) { return item.kind == kText; })) return;
  for (auto item = begin; item != items_.end(); ++item) {
    if (item->kind == kLine) item->kind = mark ? kLineOfMark : kLeader;
    item->mark = mark;
  }
}

// Takes boxes in sheet coordinates and lists them as texts without a mark. A second call replaces
// the frame but adds to the taken places.
void VekDrawnLines::KeepWithin(const VekRoomOnSheet& room) {
  frame_ = room.frame;
  const std::size_t first = items_.size();
  for (const VekMathBox2D& taken : room.taken) {
    VekMathBox2D inView;
    for (double x : {taken.GetXMin(), taken.GetXMax()})
      for (double y : {taken.GetYMin(), taken.GetYMax()}) {
        VekMathPoint2D corner;
        convertor_.SheetToView({x, y}, corner);
        inView.AddPoint(corner);
      }
    if (!taken.IsEmpty() && area_.Intersects(inView))
      items_.push_back({inView.GetLow(), inView.GetHigh(), kText});
  }
  // With nothing added, IndexFrom would append an empty tree.
  if (items_.size() > first) IndexFrom(static_cast<int>(first));
}

// Smaller indexes are taken into the new one, so that there are only a few, and an item is sorted in again
// only when their number has grown.
void VekDrawnLines::IndexFrom(int first) {
  const int end = static_cast<int>(items_.size());
  // The trees cover the items without gaps, in order, each more than twice as large as the next,
  // so their number grows only with the logarithm of the items. Given trees of 100 and 10 and 5
  // new items, 10 <= 2 * 5 takes in the second tree; 100 > 2 * 15 leaves the first, and trees of
  // 100 and 15 remain.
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
  // Trees that reach beyond count go entirely, and their items before count are indexed again.
  // With trees over 0-99 and 100-114, cutting back to 105 drops the second and indexes 100-104
  // anew; cutting back to 100 needs no new tree.
  for (; !indexes_.empty() && indexes_.back().first + indexes_.back().tree.Size() > count;
       indexes_.pop_back())
    first = std::min(first, indexes_.back().first);
  if (first < count) IndexFrom(first);
}

// Hands over items whose boxes meet the given one, until a visit returns true; the result tells
// whether one did. Meeting boxes do not mean meeting lines, so the exact test is up to the
// visitor.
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
  // For a text, from and to are opposite corners of its box; otherwise they are the ends of a
  // segment.
  return kind == VekDrawnLines::kText ? box.Intersects(VekMathBox2D(from, to))
                                      : box.IntersectsSegment(from, to);
}

bool Item::Crosses(const VekMathPoint2D& start, const VekMathPoint2D& end) const {
  if (kind == VekDrawnLines::kText) return VekMathBox2D(from, to).IntersectsSegment(start, end);
  const auto lieApart = [](const VekMathPoint2D& a, const VekMathPoint2D& b, const VekMathPoint2D& p,
                           const VekMathPoint2D& q) {
    // The two products differ in sign when p and q lie on different sides of the line through a
    // and b. For (0,0)-(4,0) with (2,1) and (2,-1) they are 4 and -4. Zero counts too, so segments
    // that just touch cross. Both have to part each other, or a segment that merely points at the
    // other would count.
    return ((b - a) ^ (p - a)) * ((b - a) ^ (q - a)) <= 0;
  };
  return lieApart(from, to, start, end) && lieApart(start, end, from, to);
}

static bool ReachesIntoGap(const VekIView_var& view, const VekMathBox2D& box) {
  VekMathPoint2D low, high;
  GetPointInUnbreakView(view, box.GetLow(), low);
  GetPointInUnbreakView(view, box.GetHigh(), high);
  // The diagonal stands for the box: it has to be seen in full once its ends are taken back to the
  // unbroken view.
  return VekFindSeenOfSegment(view, low, high) != VekSeenOfSegment::kAll;
}

bool VekDrawnLines::IsInFrame(const VekMathBox2D& box) const {
  // Without KeepWithin the frame is empty, which means no limit.
  if (frame_.IsEmpty()) return true;
  for (double x : {box.GetXMin(), box.GetXMax()})
    for (double y : {box.GetYMin(), box.GetYMax()}) {
      double onSheet[2];
      convertor_.ViewToSheet(x, y, onSheet[0], onSheet[1]);
      if (!frame_.Contains({onSheet[0], onSheet[1]})) return false;
    }
  return true;
}

// Items of every kind are in the way here, plain lines included. The breaks are looked at last,
// just for boxes that pass the other tests.
bool VekDrawnLines::IsFree(const VekMathBox2D& box) const {
  return IsInFrame(box) &&
         !FindNear(GetBox({box.GetLow(), box.GetHigh(), kText}),
                   [&](const Item& item) { return item.Meets(box); }) &&
         !ReachesIntoGap(view_, box);
}

// Counts items, not objects: an outline crossed on two sides gives 2. The search ends once most is
// reached, so a result equal to most means at least that many.
int VekDrawnLines::CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to, int most) const {
  int count = 0;
  FindNear(GetBox({from, to, kLine}), [&](const Item& item) {
    count += item.Crosses(from, to);
    return count >= most;
  });
  return count;
}

bool VekDrawnLines::MeetsText(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  return FindNear(GetBox({from, to, kLine}),
                  [&](const Item& item) { return item.kind == kText && item.Crosses(from, to); });
}

// Returns 0 to 2, one for each sort of mistake and not for each item: running too close to a text
// or across a leader, and crossing lines of another mark. A line across three other marks and past
// a text gives 2. Texts count whichever mark they belong to.
int VekDrawnLines::CountMistakes(const LineOfMark& leader, double room) const {
  const auto& [mark, from, to] = leader;
  VekMathBox2D near(from, to);
  // Texts are widened by room below, so the search has to reach as far or it would miss some.
  near.Inflate(room);
  bool meetsLeader = false, meetsMark = false;
  FindNear(GetBox({near.GetLow(), near.GetHigh(), kText}), [&](const Item& item) {
    VekMathBox2D withRoom(item.from, item.to);
    withRoom.Inflate(room);
    if (item.kind == kText)
      meetsLeader |= withRoom.IntersectsSegment(from, to);
    else if (item.kind == kLeader)
      meetsLeader |= item.Crosses(from, to);
    else if (item.kind == kLineOfMark && item.mark != mark)
      meetsMark |= item.Crosses(from, to);
    return meetsLeader && meetsMark;
  });
  return meetsLeader + meetsMark;
}

// How far the box has to grow until it touches the line.
static double GetDistance(const VekMathBox2D& box, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  constexpr int kSteps = 20;
  // Halves the range between a growth that falls short and one that touches. Growing by the
  // distance from a corner to an end of the line surely reaches that end, which makes it a valid
  // start for far. Inflating works along the axes, so a point 3 to the right and 4 above the box
  // is 4 away, not 5.
  double near = 0, far = box.GetLow().DistanceTo(from);
  for (int i = 0; i < kSteps; ++i) {
    const double distance = (near + far) / 2;
    VekMathBox2D grown = box;
    grown.Inflate(distance);
    (grown.IntersectsSegment(from, to) ? far : near) = distance;
  }
  return far;
}

bool VekDrawnLines::IsTakenFor(const LineOfMark& own, VekMathBox2D letter, double farther) const {
  letter.Inflate(GetDistance(letter, own.from, own.to) + farther);
  return !FindNear(GetBox({letter.GetLow(), letter.GetHigh(), kText}), [&](const Item& item) {
    return item.kind != kLine && (!item.mark || item.mark != own.mark) && item.Meets(letter);
  });
}

// Shorter ways come first, which FindWayOut relies on. A distance of 10 in 40 lengths gives rings
// 0.25 apart with 16 directions each, 640 ways in all.
std::vector<VekMathVector2D> VekDrawnLines::ListWaysOut(double distance, int lengths) {
  constexpr int kDirections = 16;
  std::vector<VekMathVector2D> ways;
  for (int ring = 1; ring <= lengths; ++ring)
    for (int i = 0; i < kDirections; ++i) {
      const double angle = 2 * VekPI * i / kDirections, way = distance * ring / lengths;
      ways.emplace_back(way * std::cos(angle), way * std::sin(angle));
    }
  return ways;
}

// Prefers the shortest way to a place that is free and clearly the mark's own, and falls back on
// the shortest to one that is merely free. Empty if there is neither. Staying put is not among the
// ways, so the caller has to test the present place itself.
std::optional<VekMathVector2D> VekDrawnLines::FindWayOut(const LineOfMark& own, const VekMathBox2D& letter,
                                                         double room, double distance) const {
  constexpr int kLengths = 40;
  std::optional<VekMathVector2D> nearest;
  for (const VekMathVector2D& way : ListWaysOut(distance, kLengths)) {
    const VekMathBox2D moved(letter.GetLow() + way, letter.GetHigh() + way);
    VekMathBox2D withRoom = moved;
    withRoom.Inflate(room);
    if (!IsFree(withRoom)) continue;
    // Gets the box without room, because IsTakenFor adds it on its own.
    if (IsTakenFor(own, moved, room)) return way;
    if (!nearest) nearest = way;
  }
  return nearest;
}

// ---- Letters ----

// Generated or drawn by hand. A view whose update failed shows a cross.
static bool HasContent(const VekIView_var& view) {
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  VekMathBox2D box;
  // A view without generated content passes at once; a generated one needs a successful update and
  // a box that is not empty.
  return !generated ||
         (generated->GetUpdateStatus() == 0 && SUCCEEDED(generated->GetBox2D(&box)) && !box.IsEmpty());
}

// A count rather than a flag, so that waits may be nested. Calls of VekMakeRoomForLetters made
// meanwhile are dropped, not queued.
static int theWaiters = 0;
VekLettersWait::VekLettersWait() {
  ++theWaiters;
}
VekLettersWait::~VekLettersWait() {
  --theWaiters;
}

void VekMakeRoomForLetters(const VekIView_var& view, const VekListValVekISpecObject_var& callouts,
                           const VekRoomOnSheet* onSheet) {
  // Tested first, since listing what the view shows is the costly part.
  if (theWaiters || !callouts.Size() || !HasContent(view)) return;
  const VekReadBreaksOnce breaks(view);
  VekDrawnLines drawn(view, callouts);
  if (onSheet) drawn.KeepWithin(*onSheet);
  // They share one list, so whatever a callout adds to it is in the way of those that follow.
  for (const VekIDrwCalloutOnPaper_var callout : callouts)
    if (callout) callout->MakeRoomForLetters(drawn);
  for (const VekISpecObject_var& callout : callouts) GetRep(callout);  // others find the letters there
}
