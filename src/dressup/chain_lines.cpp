/*
 * Keeps chain lines in a view from running into each other. FitChainLines collects the axis and
 * center lines, works out how far each end may run on beside others on the same endless line, and
 * stores these rooms in the generated elements. SpareAxesInBends cuts lines back to their longest
 * piece beside the axes, or drops them when too little is left; it treats draw items and raster
 * primitives alike through BendSpace. Both take their gap from the paper and convert it by the
 * scale of the view.
 */
#include "dressup/chain_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/primitives.h"
#include "platform/visualisation/properties.h"

using namespace vek::dress_up;

namespace {

// What an element marks on one of its lines, without what it runs on. Lines with the same angle and offset
// lie on one endless line.
struct ChainLine {
  // These point into the rooms of an Element in elements_. The first belongs to the end at `from`,
  // the second to the one at `to`. A negative room means that the end has to draw back.
  std::array<double*, 2> rooms;  // of its element: how far this end may run on
  long angle;                    // in steps
  // All three are measured from the origin of the view: the offset across the direction of the
  // line, the others along it.
  double offset, from, to;
};

// Divided by the scale on paper, this gives lengths in the view: 1.4 at a scale of 0.5.
constexpr double kGapOnPaper = 0.7;

// An element whose show mode can't be read counts as shown.
bool IsHidden(VekBaseUnknown* element) {
  int isHidden = 0;
  return SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(element, isHidden)) && isHidden;
}

class ChainLines {
 public:
  explicit ChainLines(const VekIView_var& view);
  void ShareOut();
  void StoreRooms() const;

 private:
  struct Element {
    VekBaseUnknown_var element;
    // Infinite means that nothing is in the way of this end.
    std::array<double, 4> rooms = {VekMathInfinite, VekMathInfinite, VekMathInfinite, VekMathInfinite};
    // How many rooms are in use: 2 for an axis line, 4 for the arms of a cross.
    int count;
  };
  void Add(const VekMathPoint2D& start, const VekMathPoint2D& end, std::array<double*, 2> rooms);
  bool LieOnOne(const ChainLine& a, const ChainLine& b) const {
    return a.angle == b.angle && std::abs(a.offset - b.offset) < tolerance_;
  }

  double tolerance_;
  double gap_;  // as between two dashes: short lines are one dash each, and would look like a solid one
  std::vector<Element> elements_;
  std::vector<ChainLine> lines_;
};

ChainLines::ChainLines(const VekIView_var& view)
    : tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view)),
      gap_(kGapOnPaper / VekGetScaleOnPaper(view)) {
  VekListValVekBaseUnknown_var axisLines, centerLines;
  view->ListElements(VekIDrwAxisLine::ClassId(), axisLines);
  view->ListElements(VekIDrwCenterLine::ClassId(), centerLines);  // threads too
  // Must cover all elements before the first is added: lines_ keeps pointers to their rooms, which
  // would dangle if the vector had to grow.
  elements_.reserve(axisLines.Size() + centerLines.Size());
  for (const VekBaseUnknown_var& element : axisLines) {
    const VekRawColldouble ends = VekFields(element).GetDoubles(kGeometry);
    // Hidden lines take no part, so others needn't make room for them.
    if (ends.Size() != 4 || IsHidden(element)) continue;
    std::array<double, 4>& rooms = elements_.emplace_back(element).rooms;
    elements_.back().count = 2;
    Add({ends[1], ends[2]}, {ends[3], ends[4]}, {&rooms[0], &rooms[1]});
  }
  for (const VekBaseUnknown_var& element : centerLines) {
    // Comes before ReadCross, so that the cross is read after any change this makes to the
    // element.
    if (VekDrwAxlCtrlThdServices::IsGenerated(element)) EndAtOpening(element);
    const std::optional<Cross> cross = ReadCross(element);
    if (!cross || IsHidden(element)) continue;
    std::array<double, 4>& rooms = elements_.emplace_back(element).rooms;
    elements_.back().count = 4;
    const VekMathVector2D right = cross->right, up(-right.GetY(), right.GetX());
    // The arms are in the order right, left, up, down, and the rooms follow it. This line starts
    // at the left, hence room 1 before room 0.
    Add(cross->center - right * cross->arms[1], cross->center + right * cross->arms[0],
        {&rooms[1], &rooms[0]});
    Add(cross->center - up * cross->arms[3], cross->center + up * cross->arms[2], {&rooms[3], &rooms[2]});
  }
}

void ChainLines::Add(const VekMathPoint2D& start, const VekMathPoint2D& end, std::array<double*, 2> rooms) {
  constexpr double kLevel = 1e-6, kStep = 1e-4;
  VekMathDirection2D along = end - start;
  // Gives lines drawn in opposite directions the same one: upwards, or to the right when level.
  // Without the margin, rounding noise could give one level line an angle near 0 and another one
  // near pi. The rooms are swapped along with the direction, so the first still belongs to the
  // lower end.
  if (along.GetY() < -kLevel || (along.GetY() < kLevel && along.GetX() < 0)) {
    along = start - end;
    std::swap(rooms[0], rooms[1]);
  }
  const VekMathVector2D a = start - VekMathPoint2D(), b = end - VekMathPoint2D();
  const auto [from, to] = std::minmax({a * along, b * along});
  // Rounding the angle to whole steps lets LieOnOne compare it exactly: 0.78541 becomes 7854.
  lines_.push_back({rooms, std::lround(std::atan2(along.GetY(), along.GetX()) / kStep), along ^ a, from, to});
}

void ChainLines::ShareOut() {
  // Brings lines that lie on one endless line next to each other, so that one pass finds the
  // groups.
  std::sort(lines_.begin(), lines_.end(), [](const ChainLine& a, const ChainLine& b) {
    return std::tie(a.angle, a.offset) < std::tie(b.angle, b.offset);
  });
  for (auto first = lines_.begin(); first != lines_.end();) {
    auto end = first + 1;
    while (end != lines_.end() && LieOnOne(*first, *end)) ++end;
    // The longest of those that begin together comes first.
    std::sort(first, end, [&](const ChainLine& a, const ChainLine& b) {
      // Starts are rounded to steps instead of compared within a tolerance: "nearly equal" doesn't
      // carry over from one pair to the next, and std::sort needs an order that does.
      const double startOfA = std::round(a.from / tolerance_), startOfB = std::round(b.from / tolerance_);
      return startOfA == startOfB ? a.to > b.to : startOfA < startOfB;
    });
    auto last = first;
    // Neighbors share the space between them, less one gap. If one ends at 10 and the next begins
    // at 14 with a gap of 1, each may run on by 1.5. If the next begins at 8, both get -1.5 and
    // end at 8.5 and 9.5, again 1 apart. The outer ends of the group keep their infinite room.
    for (auto line = first + 1; line != end; ++line) {
      // This line reaches no further than the one before, so it is covered whole, and both its
      // ends get a room of minus infinity.
      if (line->to < last->to + tolerance_) {
        *line->rooms[0] = *line->rooms[1] = -VekMathInfinite;
        continue;
      }
      *last->rooms[1] = *line->rooms[0] = (line->from - last->to - gap_) / 2;
      // Covered lines are passed over, so the next space is measured from the end that reaches
      // furthest.
      last = line;
    }
    first = end;
  }
}

void ChainLines::StoreRooms() const {
  for (const Element& each : elements_) {
    // Other elements have influenced the rooms of their neighbors, but aren't changed themselves.
    if (!VekDrwAxlCtrlThdServices::IsGenerated(each.element)) continue;
    VekRawColldouble rooms;
    const auto end = each.rooms.begin() + each.count;
    // If no end is limited, the list stays empty; otherwise it holds all rooms in use, infinite
    // ones included.
    if (std::any_of(each.rooms.begin(), end, [](double room) { return room < VekMathInfinite; }))
      for (auto room = each.rooms.begin(); room != end; ++room) rooms.Append(*room);
    const VekRawColldouble old = VekFields(each.element).GetDoubles(kRoom);
    // Lengths are compared as well. Unchanged rooms are not written again, and no event is sent
    // for them.
    if (std::equal(old.begin(), old.end(), rooms.begin(), rooms.end())) continue;
    VekFields(each.element).SetDoubles(kRoom, rooms);
    VekDibVisuEventsToolbox::DispatchModify(each.element);
  }
}

}  // namespace

void FitChainLines(const VekIView_var& view) {
  ChainLines lines(view);
  lines.ShareOut();
  lines.StoreRooms();
}

namespace {

// From 0 to its length.
struct Stretch {
  double from, to;
};

using DrawnEnds = std::array<VekMathPoint2D, 2>;

std::vector<DrawnEnds> ListAxes(const VekIView_var& view) {
  std::vector<DrawnEnds> axes;
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekIDrwAxisLine::ClassId(), elements);
  for (const VekBaseUnknown_var& element : elements)
    if (const auto ends = GetDrawnEnds(element); ends && !IsHidden(element)) axes.push_back(*ends);
  return axes;
}

// Where axes lie on the line, and as much beside them.
std::vector<Stretch> FindCovered(const std::vector<DrawnEnds>& axes, const DrawnEnds& line, double beside,
                                 double tolerance) {
  const VekMathLine2D endless(line[0], line[1]);
  const VekMathDirection2D along = line[1] - line[0];
  std::vector<Stretch> covered;
  for (const DrawnEnds& axis : axes) {
    // Both ends have to be near the line, which leaves out axes that merely cross it.
    if (endless.DistanceTo(axis[0]) > tolerance || endless.DistanceTo(axis[1]) > tolerance) continue;
    // Positions count from the start of the line and may lie below 0 or beyond its length;
    // FindFree cuts them off.
    const auto [from, to] = std::minmax({(axis[0] - line[0]) * along, (axis[1] - line[0]) * along});
    covered.push_back({from - beside, to + beside});
  }
  return covered;
}

// The longest piece beside them.
Stretch FindFree(std::vector<Stretch> covered, double length) {
  std::sort(covered.begin(), covered.end(),
            [](const Stretch& a, const Stretch& b) { return a.from < b.from; });
  // An empty stretch at the end, so that the piece behind the last axis is looked at too.
  covered.push_back({length, length});
  Stretch longest{0, 0};
  double reached = 0;
  // With length 100 and -5 to 20 and 60 to 70 covered, the pieces are 20 to 60 and 70 to 100, and
  // the first wins. If all is covered, the result has length 0.
  for (const Stretch& one : covered) {
    const double end = std::min(one.from, length);
    if (end - reached > longest.to - longest.from) longest = {reached, end};
    // A stretch that lies inside an earlier one must not set this back.
    reached = std::max(reached, one.to);
  }
  return longest;
}

// What is left of a line at a bend beside the axes of its view.
class BendSpace {
 public:
  explicit BendSpace(const VekIView_var& view)
      : axes_(ListAxes(view)),
        tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view)),
        gap_(kGapOnPaper / VekGetScaleOnPaper(view)),
        dash_(kDashOnPaper / VekGetScaleOnPaper(view)) {}

  // True when axes take some of the line, or all: then nothing is left in `ends`.
  bool Shorten(std::optional<DrawnEnds>& ends) const {
    // `ends` has to hold a line on entry.
    const VekMathPoint2D start = (*ends)[0];
    const double length = start.DistanceTo((*ends)[1]);
    const Stretch free = FindFree(FindCovered(axes_, *ends, gap_, tolerance_), length);
    // Comparing exactly works here: with nothing covered, FindFree returns 0 and this very length.
    if (free.to - free.from == length) return false;
    const VekMathDirection2D along = (*ends)[1] - start;
    ends.reset();
    // At a scale of 1, a rest of 5 stays, while one of 3 is dropped.
    if (free.to - free.from >= dash_) ends = DrawnEnds{start + along * free.from, start + along * free.to};
    return true;
  }

 private:
  static constexpr double kDashOnPaper = 4;  // less would be a loose end
  std::vector<DrawnEnds> axes_;
  double tolerance_, gap_, dash_;
};

constexpr int kSolid = 1;

void SpareAxes(const VekIDrawItem_var& item, const BendSpace& space) {
  const VekPLine_var line = item->GetOperatorSegmentNumber() ? item->GetGeom() : nullptr;
  int type = kSolid;
  // Solid lines stay whole, and so does a line whose type can't be read.
  if (!line || FAILED(VekDftVisPropertiesToolbox::GetLineType(item, type)) || type == kSolid) return;
  const VekSurParam start = line->GetStart(), end = line->GetEnd();
  std::optional<DrawnEnds> ends{{{{start.GetU(), start.GetV()}, {end.GetU(), end.GetV()}}}};
  if (!space.Shorten(ends)) return;
  // The shorter line is made in the same container and on the same surface. If nothing is left,
  // the item remains but isn't drawn.
  if (ends)
    item->SetGeom(line->GetContainer()->CreatePLine((*ends)[0], (*ends)[1], line->GetSurface()));
  else
    item->SetShowMode(VekDrwNotDrawn);
}

// Lines at a bend have no cell of the model.
void SpareAxes(VekIDftHRVStabilizer& raster, const BendSpace& space) {
  int count = 0;
  raster.GetNbPrimitives(&count);
  // Runs backwards, so that removing a primitive doesn't shift those still to be visited.
  for (int i = count - 1; i >= 0; --i) {
    const VekGraphicPrimitive_var primitive = raster.GetPrimitive(i);
    const auto* line = dynamic_cast<const Vek2DLineGP*>(primitive.Get());
    VekGraphicAttributeSet attributes;
    raster.GetPrimitiveAttributes(i, &attributes);
    // Skips what isn't a line, what carries a tag, and solid lines.
    if (!line || line->GetTag() || attributes.GetLineType() == kSolid) continue;
    const float* xy = nullptr;
    int corners = 0;
    line->GetPoints(xy, corners);
    // Only a line of two points can be cut as one straight piece; `xy` holds x and y in turn.
    if (corners != 2) continue;
    std::optional<DrawnEnds> ends{{{{xy[0], xy[1]}, {xy[2], xy[3]}}}};
    if (!space.Shorten(ends)) continue;
    raster.RemovePrimitive(primitive);
    if (!ends) continue;
    const float left[] = {float((*ends)[0].GetX()), float((*ends)[0].GetY()), float((*ends)[1].GetX()),
                          float((*ends)[1].GetY())};
    // The attributes were read before the removal, so the shorter line looks like the old one.
    raster.AddPrimitive(new Vek2DLineGP(left, 2, 1, Vek2DLineGP::kSegments), attributes);
  }
}

}  // namespace

void SpareAxesInBends(const VekIView_var& view) {
  // The axes are listed once, before any line is cut, and serve all items and raster results.
  const BendSpace space(view);
  const VekIHlrView_var generated = VekGetGenerated<VekIHlrView>(view);
  for (const VekIDrawItem_var& item : generated->GetDrawItemList()) SpareAxes(item, space);
  VekIUnknownList_var rasterResults;
  // Stays 0 if there is no list of raster results, and the loop below then does nothing.
  unsigned count = 0;
  if (SUCCEEDED(generated->GetHRVStabilizerList(rasterResults.Receive())) && rasterResults)
    rasterResults->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftHRVStabilizer_var result;
    rasterResults->Item(i, VekIDftHRVStabilizer::ClassId(), result.ReceiveAny());
    if (result) SpareAxes(*result, space);
  }
}
