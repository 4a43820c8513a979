#include "platform/annotation/dimension_rows.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <optional>
#include <utility>

#include "platform/annotation/dimensions.h"

namespace vek {

bool ViewOutline::IsAlongBox(const VekMathVector2D& direction) const {
  const VekMathVector2D side = corners[1] - corners[0];
  return side.IsParallel(direction) || side.IsOrthogonal(direction);
}

double ViewOutline::GetReach(const VekMathVector2D& direction) const {
  double reach = -INFINITY;
  for (const VekMathPoint2D& point : IsAlongBox(direction) || points.empty() ? corners : points)
    reach = std::max(reach, (point - VekMathPoint2D()) * direction);
  return reach;
}

LaidOutDimension::LaidOutDimension(const VekISpecObject_var& dimension, double turnOfView, double paper)
    : feature(dimension), text(VekFields(dimension), paper), place(VekFields(dimension)) {
  place.turn = turnOfView;
}

// Upright boxes along its middle, in which a line through a slanted text is found; its frame keeps others
// away.
static void AddSlantedText(const DimensionFigure& figure, VekDrawnLines& drawn) {
  const std::vector<VekMathPoint2D> corners = figure.ListTextCorners();
  for (std::size_t i = 0; i < corners.size(); ++i)
    drawn.AddLine(corners[i], corners[(i + 1) % corners.size()]);
  const VekMathVector2D height = corners[3] - corners[0], width = corners[1] - corners[0];
  const double size = height.Norm() / std::sqrt(2);
  const int pieces = static_cast<int>(std::ceil(width.Norm() / size));
  for (int i = 0; i < pieces; ++i) {
    const VekMathPoint2D middle = corners[0] + height * 0.5 + width * ((i + 0.5) / pieces);
    VekMathBox2D box(middle, middle);
    box.Inflate(size / 2);
    drawn.AddText(box);
  }
}

static void AddText(const DimensionFigure& figure, VekDrawnLines& drawn) {
  if (figure.IsTextSlanted())
    AddSlantedText(figure, drawn);
  else
    drawn.AddText(figure.GetTextBox());
}

void AddToDrawn(const DimensionFigure& figure, VekDrawnLines& drawn) {
  if (figure.heads.empty()) return;  // nothing is drawn
  const bool isLeader = figure.heads.size() == 1;
  for (const auto& [from, to] : figure.lines) isLeader ? drawn.AddLeader(from, to) : drawn.AddLine(from, to);
  for (const auto& [from, to] : figure.ListArcPieces()) drawn.AddLine(from, to);
  AddText(figure, drawn);
}

bool HasRoomForText(const DimensionFigure& figure, double room, const VekDrawnLines& drawn) {
  if (!figure.IsTextSlanted()) {
    VekMathBox2D box = figure.GetTextBox();
    box.Inflate(room);
    return drawn.IsFree(box);
  }
  const std::vector<VekMathPoint2D> corners = figure.ListTextCorners(room);
  for (std::size_t i = 0; i < corners.size(); ++i)
    for (std::size_t j = 0; j < i; ++j)
      if (drawn.CountCrossings(corners[i], corners[j], 1)) return false;
  return true;
}

namespace {

// Sizes on paper, in millimetres.
constexpr double kFirstRow = 10, kNextRow = 7;
constexpr double kHead = DimensionFigure::kHead, kGap = DimensionFigure::kGap;
constexpr double kCrossing = 300;  // what it costs dimensions to cross each other: more than any row farther

double At(const VekMathPoint2D& point, const VekMathVector2D& direction) {
  return (point - VekMathPoint2D()) * direction;
}

// ---- One dimension ----

constexpr int kOnStep = 2;  // of a shaft, which the line of its diameter runs across

struct Length {
  double GetLength() const { return high - low; }

  LaidOutDimension* dimension;
  double low, high;            // what is measured, along the line
  double takenLow, takenHigh;  // of its row, with a text that has no room on the line
  double waysOut[2] = {};      // of its extension lines to each side, on paper
  int side = 0, row = 0;       // or kOnStep, and none
  bool isPlaced = false;
  bool isOutermost = false;  // where no other line runs through its text
};

// On one side, an extension line of one runs through the line of the other, whichever stands farther out.
bool WouldCross(const Length& a, const Length& b, double apart) {
  const auto isBefore = [&](const Length& one, const Length& other) {
    return one.low + apart < other.low && other.low + apart < one.high && one.high + apart < other.high;
  };
  return isBefore(a, b) || isBefore(b, a);
}

// In one row, heads of both would lie over each other. Those that come together at one end may be the same.
bool WouldHeadsMeet(const Length& a, const Length& b, double paper) {
  const double head = kHead * paper, apart = 1e-6 * paper;
  const auto listHeads = [&](const Length& one) {
    const double inwards = DimensionFigure::HaveHeadsRoom(one.GetLength(), paper) ? head : -head;
    return std::array{std::minmax({one.low, one.low + inwards}), std::minmax({one.high - inwards, one.high})};
  };
  for (const auto& [low, high] : listHeads(a))
    for (const auto& [otherLow, otherHigh] : listHeads(b))
      if (std::abs(low - otherLow) > apart && low < otherHigh - apart && otherLow < high - apart) return true;
  return false;
}

// Counts from its middle, in millimetres on paper.
struct LineOnPaper {
  LineOnPaper(const LaidOutDimension& dimension, double paper)
      : middle(dimension.place.lineFrom + (dimension.place.lineTo - dimension.place.lineFrom) * 0.5 +
               dimension.place.shift * paper),
        step((dimension.place.lineTo - dimension.place.lineFrom).Normalized() * paper),
        halfLength(dimension.place.lineFrom.DistanceTo(dimension.place.lineTo) / paper / 2),
        halfText(dimension.text.width / paper / 2) {}
  VekMathPoint2D At(double distance) const { return middle + step * distance; }
  // How far a text can move to either side; not above 0 when it is too long for the line.
  double GetRoomForText() const { return halfLength - halfText - kGap / 2; }

  const VekMathPoint2D middle;
  const VekMathVector2D step;
  const double halfLength, halfText;
};

// ---- All parallel ones ----

class Direction {
 public:
  Direction(const VekMathVector2D& along, const ViewOutline& outline, double paper, VekDrawnLines& drawn)
      : along_(along), paper_(paper), drawn_(drawn) {
    for (const int side : {0, 1}) reaches_[side] = outline.GetReach(GetWayOut(side));
  }
  const VekMathVector2D& GetDirection() const { return along_; }
  void Add(LaidOutDimension& dimension);
  // The same two lines limit a thread and the rest of its shaft: each has its size where it is.
  void TellShanksFromThreads();
  // Those of other directions, which may not cross these.
  void KeepAwayFrom(const std::vector<VekDrawnLines::Item>& lines);
  std::vector<VekDrawnLines::Item> ListLines() const;
  void ChooseSides();
  void LeaveOutRepeated();
  void PutIntoRows();
  // Those that found no place where nothing runs through them go outwards.
  int PlaceTexts();

 private:
  VekMathVector2D GetWayOut(int side) const {
    return VekMathVector2D(-along_.GetY(), along_.GetX()) * (side ? 1 : -1);
  }
  double MeasureWayOut(const DimensionPlace& place, int side) const;
  std::optional<std::pair<double, double>> FindStep(const DimensionPlace& place) const;
  void PutOnStep(Length& diameter, double from, double to) const;
  double MeasureDoubledEdge(const VekMathPoint2D& start, int side) const;
  void KeepOffThickerSteps(Length& diameter) const;
  void PutOnShank(Length& diameter) const;
  std::vector<Length*> ListTangled(Length& first);
  void Untangle(const std::vector<Length*>& tangled) const;
  int FindRow(const Length& length) const;
  void TakeRoomForText(Length& length) const;
  bool HasRoomAround(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  void PutIntoRow(Length& length);
  void MoveToRow(Length& length, int row) const;
  bool PlaceText(LaidOutDimension& dimension);
  bool HasRoomForTextAt(double distance, LaidOutDimension& dimension) const;
  bool StandsOnOtherLine(const LineOnPaper& line, double text) const;

  const VekMathVector2D along_;
  const double paper_;
  VekDrawnLines& drawn_;
  double reaches_[2];
  std::vector<Length> lengths_;
};

void Direction::Add(LaidOutDimension& dimension) {
  const DimensionPlace& place = dimension.place;
  const auto [low, high] = std::minmax({At(place.from, along_), At(place.to, along_)});
  Length& added = lengths_.emplace_back(Length{&dimension, low, high, low, high});
  for (const int side : {0, 1}) added.waysOut[side] = MeasureWayOut(place, side);
  if (VekDimIsDiameter(dimension.text.type)) KeepOffThickerSteps(added);
}

// ---- Steps of shafts ----

// From where to where both sides of it are drawn, counted from the measured points towards side 1.
std::optional<std::pair<double, double>> Direction::FindStep(const DimensionPlace& place) const {
  const double near = 0.02 * paper_;
  const VekMathVector2D outwards = GetWayOut(1);
  std::pair<double, double> step(-INFINITY, INFINITY);
  for (const VekMathPoint2D& end : {place.from, place.to}) {
    std::pair<double, double> drawn(INFINITY, -INFINITY);
    for (const VekDrawnLines::Item& line : drawn_.GetItems()) {
      if (line.kind != VekDrawnLines::kLine || std::abs((line.from - end) * along_) > near ||
          std::abs((line.to - end) * along_) > near)
        continue;
      const auto [low, high] = std::minmax({(line.from - end) * outwards, (line.to - end) * outwards});
      if (low < near && high > -near) drawn = {std::min(drawn.first, low), std::max(drawn.second, high)};
    }
    step = {std::max(step.first, drawn.first), std::min(step.second, drawn.second)};
  }
  return step.first < step.second ? std::optional(step) : std::nullopt;
}

void Direction::PutOnStep(Length& diameter, double from, double to) const {
  constexpr double kNarrowest = 2.5;  // of a groove that has room for the heads
  if (to - from < kNarrowest * paper_) return;
  DimensionPlace& place = diameter.dimension->place;
  place.lineFrom = place.from + GetWayOut(1) * ((from + to) / 2);
  place.lineTo = place.lineFrom + along_ * (At(place.to, along_) - At(place.from, along_));
  place.shift = {};
  diameter.side = kOnStep;
}

// How far an extension line would run close beside edges, on paper: it looks like a second one there.
double Direction::MeasureDoubledEdge(const VekMathPoint2D& start, int side) const {
  constexpr double kClose = 1, kSame = 0.05;
  const VekMathVector2D outwards = GetWayOut(side);
  double length = 0;
  for (const VekDrawnLines::Item& line : drawn_.GetItems()) {
    const double from = std::abs((line.from - start) * along_) / paper_,
                 to = std::abs((line.to - start) * along_) / paper_;
    if (line.kind != VekDrawnLines::kLine || std::max(from, to) > kClose || std::min(from, to) < kSame)
      continue;
    const auto [low, high] = std::minmax({(line.from - start) * outwards, (line.to - start) * outwards});
    length += std::max(high, 0.0) - std::max(low, 0.0);
  }
  return length / paper_;
}

// Extension lines over a thicker step would look like a thread on it.
void Direction::KeepOffThickerSteps(Length& diameter) const {
  constexpr double kOverStep = 100, kDoubledEdge = 10;
  const VekMathPoint2D& start = diameter.dimension->place.from;
  const auto step = FindStep(diameter.dimension->place);
  if (!step) return;
  const auto runsOverStep = [&](int side) {
    const VekMathVector2D outwards = GetWayOut(side);
    const double end = (side ? step->second : -step->first) + 0.1 * paper_,
                 reach = reaches_[side] - At(start, outwards) + paper_;
    return end < reach && drawn_.CountCrossings(start + outwards * end, start + outwards * reach, 1) > 0;
  };
  double harm[2];
  for (const int side : {0, 1}) {
    harm[side] = (runsOverStep(side) ? kOverStep : 0) + kDoubledEdge * MeasureDoubledEdge(start, side);
    diameter.waysOut[side] += harm[side];
  }
  if (std::min(harm[0], harm[1]) >= kOverStep) PutOnStep(diameter, step->first, step->second);
}

void Direction::TellShanksFromThreads() {
  const auto isThread = [](const Length& one) {
    return VekFields(one.dimension->feature).IsSet(DimensionKeys::kThreadText);
  };
  for (const Length& thread : lengths_)
    for (Length& other : lengths_)
      if (isThread(thread) && !isThread(other) && VekDimIsDiameter(other.dimension->text.type) &&
          std::max(std::abs(other.low - thread.low), std::abs(other.high - thread.high)) < 0.1 * paper_)
        PutOnShank(other);
}

// A line across the shaft parts it from the thread, whose own lines run along it.
void Direction::PutOnShank(Length& diameter) const {
  const double near = 0.02 * paper_, middle = (diameter.low + diameter.high) / 2;
  const VekMathVector2D outwards = GetWayOut(1);
  const VekMathPoint2D& start = diameter.dimension->place.from;
  const auto step = FindStep(diameter.dimension->place);
  if (!step) return;
  std::vector<double> borders = {step->first, step->second};
  std::vector<std::pair<double, double>> threads;
  for (const VekDrawnLines::Item& line : drawn_.GetItems()) {
    if (line.kind != VekDrawnLines::kLine) continue;
    const auto [low, high] = std::minmax({At(line.from, along_), At(line.to, along_)});
    const auto [first, last] = std::minmax({(line.from - start) * outwards, (line.to - start) * outwards});
    if (last - first < near && low < diameter.low + near && high > diameter.high - near &&
        first > step->first && last < step->second)
      borders.push_back(first);
    if (high - low < near && low > diameter.low + near && high < diameter.high - near &&
        std::abs(low - middle) > diameter.GetLength() / 4)
      threads.emplace_back(first, last);
  }
  std::sort(borders.begin(), borders.end());
  for (std::size_t i = 1; i < borders.size(); ++i)
    if (std::none_of(threads.begin(), threads.end(), [&](const auto& thread) {
          return thread.first < borders[i] - near && thread.second > borders[i - 1] + near;
        }))
      PutOnStep(diameter, borders[i - 1], borders[i]);
}

// ---- Sides ----

std::vector<VekDrawnLines::Item> Direction::ListLines() const {
  std::vector<VekDrawnLines::Item> lines;
  for (const Length& length : lengths_)
    for (const auto& [from, to] : length.dimension->GetFigure(paper_).lines)
      lines.push_back({from, to, VekDrawnLines::kLine});
  return lines;
}

void Direction::KeepAwayFrom(const std::vector<VekDrawnLines::Item>& lines) {
  for (Length& length : lengths_)
    for (const int side : {1, 0}) {
      if (length.side == kOnStep) continue;
      length.side = side;
      MoveToRow(length, 0);
      for (const auto& [from, to] : length.dimension->GetFigure(paper_).lines)
        for (const VekDrawnLines::Item& line : lines)
          length.waysOut[side] += line.Crosses(from, to) ? kCrossing : 0;
    }
}

// No extension line may go through a text that stands there already.
double Direction::MeasureWayOut(const DimensionPlace& place, int side) const {
  const VekMathVector2D outwards = GetWayOut(side);
  double way = 0;
  for (const VekMathPoint2D& end : {place.from, place.to}) {
    const double toOutline = reaches_[side] - At(end, outwards);
    const VekMathPoint2D toRow = end + outwards * (toOutline + kFirstRow * paper_);
    way += toOutline / paper_ + (drawn_.MeetsText(end, toRow) ? kThroughText : 0);
  }
  return way;
}

// All that hang together by crossing each other. Neighbours go to different sides.
std::vector<Length*> Direction::ListTangled(Length& first) {
  std::vector<Length*> tangled = {&first};
  first.isPlaced = true;
  for (std::size_t i = 0; i < tangled.size(); ++i)
    for (Length& other : lengths_) {
      if (other.isPlaced || other.side == kOnStep || !WouldCross(*tangled[i], other, 0.1 * paper_)) continue;
      other.side = 1 - tangled[i]->side;
      other.isPlaced = true;
      tangled.push_back(&other);
    }
  return tangled;
}

// Where not all can go apart, or one would go through a text, each goes where it does less harm.
void Direction::Untangle(const std::vector<Length*>& tangled) const {
  constexpr int kPasses = 3;
  for (int pass = 0; pass < kPasses; ++pass)
    for (Length* one : tangled) {
      double costs[2] = {one->waysOut[0], one->waysOut[1]};
      for (const Length* other : tangled)
        if (WouldCross(*one, *other, 0.1 * paper_)) costs[other->side] += kCrossing;
      if (costs[1 - one->side] < costs[one->side]) one->side = 1 - one->side;
    }
}

void Direction::ChooseSides() {
  std::stable_sort(lengths_.begin(), lengths_.end(), [&](const Length& a, const Length& b) {
    return a.GetLength() < b.GetLength() - 1e-6 * paper_;
  });
  for (Length& first : lengths_) {
    if (first.isPlaced || first.side == kOnStep) continue;
    const std::vector<Length*> tangled = ListTangled(first);
    for (Length* one : tangled) one->isPlaced = false;
    const auto turn = [&] {  // all to the other side
      double cost = 0;
      for (Length* one : tangled) {
        one->side = 1 - one->side;
        cost += one->waysOut[one->side] + kNextRow * FindRow(*one);
      }
      return cost;
    };
    const double turned = turn(), asBefore = turn();
    if (turned < asBefore) turn();
    if (tangled.size() > 1) Untangle(tangled);
    for (Length* one : tangled) {
      one->row = FindRow(*one);
      one->isPlaced = true;
    }
  }
}

// Pockets of one depth, say, or grooves of one diameter: the extension lines of the farthest run past all.
void Direction::LeaveOutRepeated() {
  const double same = 0.01 * paper_;
  const auto repeats = [&](const Length& one, const Length& other) {
    const DimensionText &text = one.dimension->text, &otherText = other.dimension->text;
    if (one.side != other.side || one.side == kOnStep || std::abs(one.low - other.low) > same ||
        std::abs(one.high - other.high) > same || text.type != otherText.type || text.text != otherText.text)
      return false;
    const double way = one.waysOut[one.side], otherWay = other.waysOut[one.side];
    return way < otherWay || (way == otherWay && &other < &one);
  };
  for (Length& one : lengths_)
    one.dimension->place.repeats = std::any_of(lengths_.begin(), lengths_.end(),
                                               [&](const Length& other) { return repeats(one, other); });
  std::erase_if(lengths_, [](const Length& one) { return one.dimension->place.repeats; });
}

// ---- Rows ----

// The next one outwards from all that it stands beside. Chains share their ends.
int Direction::FindRow(const Length& length) const {
  const double apart = 1e-6 * paper_;
  int row = 0;
  for (const Length& other : lengths_) {
    if (!other.isPlaced || other.side != length.side) continue;
    const bool overlaps =
        other.takenLow < length.takenHigh - apart && length.takenLow < other.takenHigh - apart;
    if (overlaps || WouldHeadsMeet(length, other, paper_)) row = std::max(row, other.row + 1);
  }
  return row;
}

// Beside a line that is too short for it, where fewer extension lines come by.
void Direction::TakeRoomForText(Length& length) const {
  length.takenLow = length.low;
  length.takenHigh = length.high;
  const LaidOutDimension& dimension = *length.dimension;
  if (dimension.text.width + kGap * paper_ < length.GetLength()) return;
  const double taken = dimension.text.width + 2 * kHead * paper_;
  int below = 0, above = 0;
  for (const Length& other : lengths_)
    if (other.side == length.side)
      for (const double end : {other.low, other.high}) {
        below += end < length.low && end > length.low - taken;
        above += end > length.high && end < length.high + taken;
      }
  const bool usuallyAbove = At(dimension.place.to, along_) > At(dimension.place.from, along_);
  if (above < below || (above == below && usuallyAbove))
    length.takenHigh += taken;
  else
    length.takenLow -= taken;
}

void Direction::MoveToRow(Length& length, int row) const {
  length.row = row;
  DimensionPlace& place = length.dimension->place;
  const VekMathVector2D outwards = GetWayOut(length.side);
  const double along = At(place.to, along_) - At(place.from, along_);
  place.lineFrom = place.from + outwards * (reaches_[length.side] - At(place.from, outwards));
  place.lineTo = place.lineFrom + along_ * along;
  place.shift = outwards * (kFirstRow + kNextRow * row);
  place.leader = 0;
}

// Lines that run close beside it would be taken for its own.
bool Direction::HasRoomAround(const VekMathPoint2D& from, const VekMathPoint2D& to) const {
  const VekMathVector2D aside = VekMathVector2D(-along_.GetY(), along_.GetX()) * (1.5 * paper_);
  const VekMathPoint2D corners[] = {from - aside, to - aside, to + aside, from + aside};
  for (int i = 0; i < 4; ++i)
    if (drawn_.CountCrossings(corners[i], corners[(i + 1) % 4], 1)) return false;
  return true;
}

// Marks and notes may stand in the way.
void Direction::PutIntoRow(Length& length) {
  constexpr int kMostRowsFarther = 8, kMostCrossings = 10;
  TakeRoomForText(length);
  const int first = FindRow(length);
  int best = first, fewest = kMostCrossings + 1;
  DimensionText noText = length.dimension->text;
  noText.width = 0;
  for (int row = first; row <= first + kMostRowsFarther && fewest > 0; ++row) {
    MoveToRow(length, row);
    const auto [from, to] = DimensionFigure(noText, length.dimension->place, paper_).lines.back();
    const VekMathVector2D inside = (to - from).Normalized() * (0.1 * paper_);
    const int crossings = drawn_.CountCrossings(from + inside, to - inside, kMostCrossings) +
                          !HasRoomAround(from + inside, to - inside);
    if (crossings >= fewest) continue;
    fewest = crossings;
    best = row;
  }
  MoveToRow(length, best);
  length.isPlaced = true;
}

void Direction::PutIntoRows() {
  std::vector<Length*> order;
  for (Length& length : lengths_) {
    length.isPlaced = false;
    order.push_back(&length);
  }
  std::stable_partition(order.begin(), order.end(), [](const Length* one) { return !one->isOutermost; });
  for (Length* length : order)
    if (length->side != kOnStep) PutIntoRow(*length);
  for (const Length& length : lengths_) {
    const DimensionFigure figure = length.dimension->GetFigure(paper_);
    const DimensionPlace& place = length.dimension->place;
    for (std::size_t i = 0; i + 1 < figure.lines.size(); ++i)
      drawn_.AddLine(figure.lines[i].from, figure.lines[i].to);
    drawn_.AddLine(place.lineFrom + place.shift * paper_, place.lineTo + place.shift * paper_);
  }
}

// ---- Texts ----

int Direction::PlaceTexts() {
  int crossed = 0;
  for (Length& length : lengths_) {
    const bool isFree = PlaceText(*length.dimension);
    const DimensionFigure figure = length.dimension->GetFigure(paper_);
    drawn_.AddLine(figure.lines.back().from, figure.lines.back().to);
    AddText(figure, drawn_);
    crossed += !isFree;
    length.isOutermost |= !isFree;
    if (!isFree && length.side == kOnStep) length.side = length.waysOut[1] < length.waysOut[0];
  }
  return crossed;
}

bool Direction::HasRoomForTextAt(double distance, LaidOutDimension& dimension) const {
  constexpr double kRoom = 0.4;  // extension lines of the next row end just below a text
  dimension.place.leader = distance;
  return HasRoomForText(dimension.GetFigure(paper_), kRoom * paper_, drawn_);
}

// As near to the middle of the line as there is room; else beside its arrows, on the line made longer.
bool Direction::PlaceText(LaidOutDimension& dimension) {
  constexpr double kStep = 1;
  const LineOnPaper line(dimension, paper_);
  for (double distance = 0; distance < line.GetRoomForText(); distance += kStep)
    if (HasRoomForTextAt(distance, dimension) || HasRoomForTextAt(-distance, dimension)) return true;

  constexpr double kFarthest = 20, kAcrossLine = 10, kInNextStep = 25;
  constexpr int kMostCrossings = 10;
  const double beside = line.halfLength + 1.5 * kHead + line.halfText;
  double best = 0, least = INFINITY;
  for (double farther = 0; farther < std::min(kFarthest, least); farther += kStep)
    for (const int end : {1, -1}) {
      const double distance = end * (beside + farther);
      const VekMathPoint2D from = line.At(end * (line.halfLength + 0.1)),
                           to = line.At(distance + end * (line.halfText + kHead / 2));
      if (StandsOnOtherLine(line, distance) || !HasRoomForTextAt(distance, dimension) ||
          drawn_.MeetsText(from, to))
        continue;
      // Right before another extension line it reads as the size of the step that ends there.
      const bool fillsNextStep =
          drawn_.CountCrossings(line.At(distance + end * line.halfText),
                                line.At(distance + end * (line.halfText + 1.5 * kHead)), 1);
      const double cost = farther + kAcrossLine * drawn_.CountCrossings(from, to, kMostCrossings) +
                          (fillsNextStep ? kInNextStep : 0);
      if (cost >= least) continue;
      least = cost;
      best = distance;
    }
  const bool isUsual = best == beside && line.GetRoomForText() <= 0;
  dimension.place.leader = isUsual ? 0 : best;
  return least < INFINITY;
}

// It would seem to belong to that one.
bool Direction::StandsOnOtherLine(const LineOnPaper& line, double text) const {
  const VekMathVector2D aside = VekMathVector2D(-along_.GetY(), along_.GetX()) * (0.5 * kGap * paper_);
  for (const double end : {text - line.halfText, text + line.halfText})
    if (drawn_.CountCrossings(line.At(end) - aside, line.At(end) + aside, 1)) return true;
  return false;
}

// Upwards or to the right, so that parallel dimensions count alike.
VekMathVector2D GetDirection(const DimensionPlace& place) {
  const VekMathVector2D along = (place.lineTo - place.lineFrom).Normalized();
  constexpr double kLevel = 1e-6;
  const bool turns = along.GetX() < -kLevel || (along.GetX() < kLevel && along.GetY() < 0);
  return along * (turns ? -1 : 1);
}

// Slanted dimensions, which come last, look for their way between the others. But those choose their sides so
// that they leave one.
void ChooseSides(std::vector<Direction>& directions, const ViewOutline& outline, VekDrawnLines& drawn) {
  const int others = drawn.Count();
  const auto slanted = std::find_if(directions.begin(), directions.end(), [&](const Direction& direction) {
    return !outline.IsAlongBox(direction.GetDirection());
  });
  std::vector<VekDrawnLines::Item> lines;
  for (auto direction = slanted; direction != directions.end(); ++direction) {
    direction->ChooseSides();
    direction->PutIntoRows();
    for (const VekDrawnLines::Item& line : direction->ListLines()) lines.push_back(line);
  }
  drawn.CutBackTo(others);
  for (auto direction = directions.begin(); direction != slanted; ++direction) {
    if (!lines.empty()) direction->KeepAwayFrom(lines);
    direction->ChooseSides();
  }
}

}  // namespace

void LayOutInRows(std::vector<LaidOutDimension*> lengths, const ViewOutline& outline, double paper,
                  VekDrawnLines& drawn) {
  // What has shrunk to a point can't be drawn.
  std::erase_if(lengths, [&](const LaidOutDimension* one) {
    const VekMathVector2D way = one->place.lineTo - one->place.lineFrom;
    return std::abs((one->place.to - one->place.from) * way) <= 1e-6 * paper * way.Norm();
  });
  std::stable_partition(lengths.begin(), lengths.end(), [&](const LaidOutDimension* one) {
    return outline.IsAlongBox(one->place.lineTo - one->place.lineFrom);
  });
  std::vector<Direction> directions;
  for (LaidOutDimension* dimension : lengths) {
    const VekMathVector2D along = GetDirection(dimension->place);
    auto same = std::find_if(directions.begin(), directions.end(),
                             [&](const Direction& one) { return one.GetDirection().IsParallel(along); });
    if (same == directions.end()) {
      directions.emplace_back(along, outline, paper, drawn);
      same = std::prev(directions.end());
    }
    same->Add(*dimension);
  }
  for (Direction& direction : directions) direction.TellShanksFromThreads();
  const int others = drawn.Count();
  ChooseSides(directions, outline, drawn);
  for (Direction& direction : directions) direction.LeaveOutRepeated();
  std::erase_if(lengths, [](const LaidOutDimension* one) { return one->place.repeats; });

  // What a line runs through in spite of all goes farther out, and the rows are laid out again.
  constexpr int kMostTries = 4;
  std::vector<DimensionPlace> best;
  for (int i = 0, fewest = INT_MAX; i < kMostTries && fewest > 0; ++i) {
    drawn.CutBackTo(others);
    for (Direction& direction : directions) direction.PutIntoRows();
    int crossed = 0;
    for (Direction& direction : directions) crossed += direction.PlaceTexts();
    if (crossed >= fewest) continue;
    fewest = crossed;
    best.clear();
    for (const LaidOutDimension* dimension : lengths) best.push_back(dimension->place);
  }
  drawn.CutBackTo(others);
  for (std::size_t i = 0; i < lengths.size(); ++i) {
    lengths[i]->place = best[i];
    AddToDrawn(lengths[i]->GetFigure(paper), drawn);
  }
}

}  // namespace vek
