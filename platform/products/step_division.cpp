#include "platform/products/step_division.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <thread>
#include <unordered_map>

#include "platform/geometry/tessellation.h"
#include "platform/products/step_distance.h"

namespace vek::step {

namespace {

// Records that are found one through another, each with all that it refers to, or only in brief.
class Choice {
 public:
  struct Found {
    int record;
    bool isWhole;
  };

  explicit Choice(int count) : chosen_(count), whole_(count) {}

  void Add(int record, bool isWhole) {
    if (whole_[record] || (chosen_[record] && !isWhole)) return;
    chosen_[record] = true;
    whole_[record] = isWhole;
    open_.push_back({record, isWhole});
  }
  std::optional<Found> Next() {
    if (open_.empty()) return {};
    const Found next = open_.back();
    open_.pop_back();
    return next;
  }
  std::vector<bool> Take() { return std::move(chosen_); }

 private:
  std::vector<bool> chosen_, whole_;
  std::vector<Found> open_;
};

std::optional<VekMathPoint> ReadPoint(std::string_view text) {
  double place[3];
  const char* at = text.data() + text.rfind('(') + 1;
  const char* const end = text.data() + text.size();
  for (double& coordinate : place) {
    while (at < end && (*at <= ' ' || *at == ',' || *at == '+')) ++at;
    const auto [stop, error] = std::from_chars(at, end, coordinate);
    if (error != std::errc()) return {};
    at = stop;
  }
  return VekMathPoint(place[0], place[1], place[2]);
}

}  // namespace

Division::Kind Division::FindKind(std::string_view type) {
  static const std::unordered_map<std::string_view, Kind> kinds = {
      {"MANIFOLD_SOLID_BREP", kSolid},
      {"BREP_WITH_VOIDS", kSolid},
      {"FACETED_BREP", kSolid},
      {"CLOSED_SHELL", kShell},
      {"ADVANCED_FACE", kFace},
      {"FACE_SURFACE", kFace},
      {"EDGE_CURVE", kEdge},
      {"VERTEX_POINT", kVertex},
      {"AXIS2_PLACEMENT_3D", kAxes},
      {"SHAPE_REPRESENTATION", kRepresentation},
      {"ADVANCED_BREP_SHAPE_REPRESENTATION", kRepresentation},
      {"FACETED_BREP_SHAPE_REPRESENTATION", kRepresentation},
      {"STYLED_ITEM", kStyle},
      {"OVER_RIDING_STYLED_ITEM", kStyle},
      {"PRESENTATION_LAYER_ASSIGNMENT", kStyle},
  };
  const auto found = kinds.find(type);
  return found == kinds.end() ? kOther : found->second;
}

Division::Division(const Records& records)
    : records_(records), solidOf_(records.GetCount(), kNone), representationOf_(records.GetCount(), kNone) {
  kinds_.reserve(records.GetCount());
  for (int i = 0; i < records.GetCount(); ++i) kinds_.push_back(FindKind(records.GetType(i)));
}

std::vector<Division::Share> Division::FindShares() {
  if (!Measure()) return {};
  FindRepresentations();
  std::vector<Share> solids;
  std::size_t size = 0;
  for (int i = 0; i < records_.GetCount(); ++i) {
    if (!IsShared(i)) continue;
    solids.push_back({{i}, TakeOut(i)});
    if (solids.back().size == 0) return {};
    size += solids.back().size;
  }
  constexpr std::size_t kSmallest = 1 << 17;  // takes some hundredths of a second, and starting a process one
  const std::size_t count =
      std::min({size / kSmallest, solids.size(), std::size_t{std::thread::hardware_concurrency()}});
  if (count < 2 || !MayMove()) return {};
  std::vector<Share> shares(count);
  std::ranges::stable_sort(solids, std::ranges::greater(), &Share::size);
  for (const Share& solid : solids) {
    Share& smallest = *std::ranges::min_element(shares, {}, &Share::size);
    smallest.solids.push_back(solid.solids[0]);
    smallest.size += solid.size;
  }
  return shares;
}

std::vector<bool> Division::Choose(const Share& share) const {
  Choice choice(records_.GetCount());
  for (const int solid : share.solids) {
    choice.Add(solid, true);
    choice.Add(representationOf_[solid], false);
  }
  while (const auto next = choice.Next()) {
    const std::span<const int> references = records_.GetReferences(next->record);
    for (const int reference : next->isWhole ? references : references.last(1)) choice.Add(reference, true);
  }
  return choice.Take();
}

std::vector<bool> Division::ChooseRest() const {
  Choice choice(records_.GetCount());
  for (int i = 0; i < records_.GetCount(); ++i)
    if (solidOf_[i] == kNone) choice.Add(i, true);
  while (const auto next = choice.Next()) {
    const auto [record, isWhole] = *next;
    const Kind kind = kinds_[record];
    std::span<const int> references = records_.GetReferences(record);
    if (!isWhole && kind == kShell) continue;
    if (!isWhole && kind == kFace && !references.empty()) references = references.last(1);  // its surface
    for (const int reference : references)
      choice.Add(reference, isWhole && kind != kStyle && !IsShared(reference));
  }
  return choice.Take();
}

// False when a corner has no place.
bool Division::Measure() {
  for (int i = 0; i < records_.GetCount(); ++i) {
    if (kinds_[i] != kVertex || records_.GetReferences(i).empty()) continue;
    const std::optional<VekMathPoint> corner = ReadPoint(records_.GetText(records_.GetReferences(i)[0]));
    if (!corner) return false;
    if (corner->DistanceTo({}) < kFarthest) extent_.AddPoint(*corner);
  }
  return true;
}

// Far from the origin all parts are moved by the same way. Where their axes have other uses none may be: who
// reads a share wouldn't see it.
bool Division::MayMove() const {
  if (VekChooseOrigin(extent_) == VekMathPoint()) return true;
  for (int i = 0; i < records_.GetCount(); ++i)
    for (const int reference : records_.GetReferences(i))
      if (kinds_[reference] == kAxes && solidOf_[reference] != kNone && solidOf_[i] == kNone) return false;
  return true;
}

void Division::FindRepresentations() {
  for (int i = 0; i < records_.GetCount(); ++i) {
    if (kinds_[i] != kRepresentation) continue;
    for (const int item : records_.GetReferences(i))
      if (kinds_[item] == kSolid) representationOf_[item] = representationOf_[item] == kNone ? i : kSeveral;
  }
}

// The size of its text; 0 when it has faces or corners in common with another one.
std::size_t Division::TakeOut(int solid) {
  std::size_t size = 0;
  std::vector<int> open{solid};
  solidOf_[solid] = solid;
  while (!open.empty()) {
    const int record = open.back();
    open.pop_back();
    size += records_.GetText(record).size();
    for (const int reference : records_.GetReferences(record)) {
      int& owner = solidOf_[reference];
      if (owner == kNone)
        open.push_back(reference);
      else if (owner != solid && IsCell(reference))
        return 0;
      owner = solid;
    }
  }
  return size;
}

}  // namespace vek::step
