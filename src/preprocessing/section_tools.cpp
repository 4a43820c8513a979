#include "preprocessing/section_tools.h"

#include <algorithm>
#include <cmath>

#include "platform/features/fields.h"
#include "platform/sketch/sketches.h"
#include "preprocessing/body_cutter.h"
#include "preprocessing/placed_box.h"
#include "preprocessing/uncut_parts.h"

bool HasLength(const SectionProfile& section) {
  return std::any_of(section.segments.begin(), section.segments.end(),
                     [](const SectionSegment& segment) { return segment.HasLength(); });
}

// From the point to beyond the model, so that no face of a tool lies on one of its own.
static double GetReach(const VekMathBox& model, const VekMathPoint& from, const VekMathDirection& direction) {
  constexpr double kMargin = 10;
  double reach = 0;
  for (int i = 0; i < 8 && !model.IsEmpty(); ++i)
    reach = std::max(reach, (model.GetCorner(i) - from) * direction);
  return reach + kMargin;
}

static SectionProfile SpanModel(SectionProfile section, const VekMathBox& model) {
  if (!section.spansModel || section.segments.size() != 1) return section;
  SectionSegment& segment = section.segments.front();
  const VekMathDirection along = segment.end - segment.start;
  const VekMathPoint start = segment.start;
  segment.start = start - along * GetReach(model, start, along * -1);
  segment.end = start + along * GetReach(model, start, along);
  return section;
}

// A line that ends on the outline of a body cuts right through: the end is then no face of the tool.
static SectionProfile ReachPastEnds(SectionProfile section) {
  constexpr double kPast = 0.001;
  if (section.segments.empty()) return section;
  SectionSegment &first = section.segments.front(), &last = section.segments.back();
  const VekMathVector start = first.end - first.start, end = last.end - last.start;
  if (first.HasLength()) first.start = first.start - start * (kPast / start.Norm());
  if (last.HasLength()) last.end = last.end + end * (kPast / end.Norm());
  return section;
}

// A piece is turned in the document of its body.
static VekMathTransformation GetUnfolding(const SectionSegment& segment,
                                          const VekDocumentInstance& instance) {
  const VekMathTransformation& place = instance.GetTransformation();
  return place.Inverse() * segment.unfolding * place;
}

static VekDrwFacStruct DescribeCutFace(int version) {
  VekDrwFacStruct face;
  face.Maker = FaceMaker::kSection;
  face.GenerationVersion = version;
  return face;
}

// ---- Section view ----

// Greater depths make no difference: who offers a choice ends it there. It never shrinks.
static void KeepGreatestDepth(const SectionProfile& section, const VekMathBox& model) {
  constexpr char kGreatestDepth[] = "MaxSectionDepth";
  const VekFields fields(section.section);
  double depth = 0;
  for (const SectionSegment& segment : section.segments)
    for (int i = 0; i < 8 && !model.IsEmpty(); ++i)
      depth = std::max(depth, (model.GetCorner(i) - segment.start) * segment.sight);
  if (fields.IsSet(kGreatestDepth) && fields.GetDouble(kGreatestDepth) < depth)
    fields.SetDouble(kGreatestDepth, depth);
}

VekDrwSectionPartTools::VekDrwSectionPartTools(SectionProfile section, const VekMathBox& model, int version)
    : CuttingRule(section.section),
      section_(ReachPastEnds(SpanModel(std::move(section), model))),
      version_(version) {
  const int count = static_cast<int>(section_.segments.size());
  if (!section_.IsUnfolded()) AddPiece(0, count, model, version);
  for (int i = 0; i < count && section_.IsUnfolded(); ++i) {
    if (!section_.segments[i].HasLength()) continue;
    AddPiece(i, i + 1, model, version);
    pieces_.back().unfolded = &section_.segments[i];
  }
  KeepGreatestDepth(section_, model);
}

void VekDrwSectionPartTools::AddPiece(int first, int last, const VekMathBox& model, int version) {
  const VekMathPoint &start = section_.segments[first].start, &end = section_.segments[last - 1].end;
  const VekMathDirection sight = section_.segments[first].sight;
  const std::vector<VekMathPoint> ends = section_.GetPoints();
  VekMathBox all = model;
  for (const VekMathPoint& point : ends) all.AddPoint(point);
  // A depth counts from the rearmost cut: one that stood out from each end would run across a stepped
  // profile.
  const VekMathPoint rearmost =
      *std::max_element(ends.begin() + first, ends.begin() + last + 1,
                        [&](const VekMathPoint& a, const VekMathPoint& b) { return (b - a) * sight > 0; });
  auto reach = [&](const VekMathPoint& from) {
    const double depth = section_.depth.value_or(0);
    return from + sight * (depth > 0 ? (rearmost - from) * sight + depth : GetReach(all, from, sight));
  };
  auto reachBack = [&](const VekMathPoint& from) { return from - sight * GetReach(all, from, sight * -1); };

  // Its ends are cuts as well, but of no line. The far side is none.
  const VekDrwFacStruct face = DescribeCutFace(version);
  std::vector<VekMathPoint> contour{reach(end), reach(start), start};
  std::vector<VekDrwFacStruct> cuts;
  for (int i = first; i < last; ++i) {
    const SectionSegment& segment = section_.segments[i];
    if (!segment.HasLength()) continue;
    contour.push_back(segment.end);
    VekDrwFacStruct& cut = cuts.emplace_back(face);
    if (!segment.cuts) continue;
    cut.SegmentNumber = i + 1;
    cut.Tool = segment.line;
  }
  const VekMathDirection direction = section_.plane.GetNormal();
  Piece& piece = pieces_.emplace_back(
      Piece{{contour, direction}, {{reach(end), reach(start), reachBack(start), reachBack(end)}, direction}});
  piece.behind.SetSide(1, face);
  for (std::size_t i = 0; i < cuts.size(); ++i) piece.behind.SetSide(static_cast<int>(i) + 2, cuts[i]);
  piece.behind.SetSide(static_cast<int>(cuts.size()) + 2, face);
  for (int end : {1, 3}) piece.around.SetSide(end, face);
}

CuttingRule::Cut VekDrwSectionPartTools::StartCut(const Piece& piece, const VekDocumentInstance& instance) {
  Cut cut;
  if (!piece.unfolded) return cut;
  cut.unfolding = GetUnfolding(*piece.unfolded, instance);
  cut.profileElement = piece.unfolded->line;
  return cut;
}

void VekDrwSectionPartTools::StepForward(const Piece& piece, const VekDocumentInstance& instance,
                                         Cut& cut) const {
  constexpr double kRounding = 1e-6;
  const VekMathDirection up = section_.plane.GetNormal(),
                         sight = (piece.unfolded ? *piece.unfolded : section_.segments.front()).sight;
  const UncutParts parts(instance, VekDrwSolStruct::kUncutInSections | VekDrwSolStruct::kUncutInSections2,
                         sight, up);
  for (const SectionSegment& segment : section_.segments) {
    if (!segment.HasLength() || (piece.unfolded && piece.unfolded != &segment)) continue;
    const VekMathVector along = segment.end - segment.start, normal = up ^ along;
    if (std::abs(normal * sight) < kRounding * normal.Norm()) continue;  // a step of the profile
    const double behind = (parts.GetMiddle() - segment.start) * normal / (normal * sight);
    const double place = (parts.GetMiddle() - sight * behind - segment.start) * along / (along * along);
    const auto forward = parts.StepBefore(behind);
    if (place < 0 || place > 1 || !forward) continue;
    cut.unfolding = cut.unfolding ? *cut.unfolding * *forward : *forward;
    return;
  }
}

static bool IsBefore(const CuttingShape& behind, const VekDocumentInstance& instance,
                     const VekDrwSolStruct& solid) {
  return behind.Meet(GetBoxOf(solid), instance.GetPlacementOf(solid)).place ==
         CuttingShape::Meeting::kOutside;
}

// A thread has lines of its own for each direction in which an unfolded section looks. A piece shows those
// that lie side by side there. Where two pieces stand at a right angle, lines for the other one may be level
// as well, but close together.
static bool ShowsIn(const SectionSegment* piece, const VekDocumentInstance& instance,
                    const VekDrwSolStruct& solid) {
  constexpr double kLevel = 1e-4, kCloseTogether = 0.7;
  if (!piece || solid.Edges.Size() < 2) return true;
  const VekMathTransformation placement = instance.GetPlacementOf(solid);
  std::vector<VekMathPoint> starts;
  for (VekEdge* edge : solid.Edges) {
    VekPoint *start = nullptr, *end = nullptr;
    edge->GetEndPoints(start, end);
    if (!start) return true;
    start->GetMathPoint(starts.emplace_back());
  }
  double widest = 0, sideBySide = 0;
  for (const VekMathPoint& one : starts)
    for (const VekMathPoint& other : starts) {
      const VekMathVector apart = placement * other - placement * one;
      widest = std::max(widest, apart.Norm());
      if (std::abs(apart * piece->sight) < kLevel) sideBySide = std::max(sideBySide, apart.Norm());
    }
  return sideBySide >= kCloseTogether * widest;
}

// A thread shows wherever its screw does: it alone may lie before the cut. Null for other bodies, and in
// parts of several, where nobody can tell whose thread it is.
static std::shared_ptr<VekDrwSolStruct> FindCarrier(const VekDocumentInstance& instance,
                                                    const VekDrwSolStruct& solid) {
  using Solid = VekDrwSolStruct;
  if (solid.BodyClass != Solid::kThread && solid.BodyClass != Solid::kThreadInHole) return nullptr;
  std::shared_ptr<VekDrwSolStruct> carrier;
  for (const auto& other : instance.GetSolids()) {
    const bool isThread =
        other && (other->BodyClass == Solid::kThread || other->BodyClass == Solid::kThreadInHole);
    if (!other || isThread || !other->Body || other->Body->GetDimension() != 3) continue;
    if (carrier) return nullptr;
    carrier = other;
  }
  return carrier;
}

std::vector<CuttingRule::Cut> VekDrwSectionPartTools::GetCuts(const VekDocumentInstance& instance,
                                                              const VekDrwSolStruct& solid) {
  using Solid = VekDrwSolStruct;
  // What was excluded because it lies behind the cut may lie beyond the depth, too.
  const bool isExcluded = solid.Flags & Solid::kExcluded && section_.depth.value_or(0) <= 0;
  const bool isLeftAlone = isExcluded || solid.Inhibits(VekDftGenSection);
  const bool staysWhole = solid.Flags & (Solid::kUncutInSections | Solid::kUncutInSections2);
  constexpr int kThreadsFollowTheirScrew = 6419000;
  const auto carrier = version_ >= kThreadsFollowTheirScrew ? FindCarrier(instance, solid) : nullptr;
  std::vector<Cut> cuts;
  for (const Piece& piece : pieces_) {
    if (!ShowsIn(piece.unfolded, instance, solid)) continue;
    Cut& cut = cuts.emplace_back(StartCut(piece, instance));
    // What lies before the cut is gone, whole or not.
    if (!isLeftAlone && solid.Flags & Solid::kUncutInSections) cut.within = &piece.behind;
    cut.carrier = carrier;
    if (!isLeftAlone) cut.shape = staysWhole ? &piece.around : &piece.behind;
    if (staysWhole) StepForward(piece, instance, cut);
  }
  return cuts;
}

// ---- Section view of older drawings ----

static SectionProfile WithoutDepth(SectionProfile section) {
  section.depth.reset();
  return section;
}

VekSectionPartTools::VekSectionPartTools(SectionProfile section, const VekMathBox& model, int version)
    : VekDrwSectionPartTools(WithoutDepth(std::move(section)), model, version) {}

std::optional<VekSectionPartTools::Mode> VekSectionPartTools::FindMode(const VekDrwSolStruct& first) const {
  constexpr int kLastThatSparesParts = 6210000;
  const bool isAngled = section_.IsUnfolded() && section_.segments.size() > 1;
  const bool isFirst = first.Flags & VekDrwSolStruct::kUncutInSections,
             isSecond = first.Flags & VekDrwSolStruct::kUncutInSections2;
  if (first.Flags & VekDrwSolStruct::kExcluded) {
    if (!isAngled || version_ <= kLastThatSparesParts) return std::nullopt;
    return kAroundWhereCut;
  }
  if (isFirst && (isAngled || isSecond)) return kAroundWhereCut;
  return isSecond ? kAround : kBehind;
}

// Whether the line of the piece, drawn on at both ends, runs through it.
bool VekSectionPartTools::Crosses(const Piece& piece, const VekDocumentInstance& part) const {
  const VekMathPoint &start = piece.unfolded ? piece.unfolded->start : section_.segments.front().start,
                     &end = piece.unfolded ? piece.unfolded->end : section_.segments.back().end;
  const VekMathDirection normal = section_.plane.GetNormal() ^ (end - start);
  return std::any_of(part.GetSolids().begin(), part.GetSolids().end(), [&](const auto& solid) {
    const VekMathBox box = GetBoxOf(*solid);
    return !box.IsEmpty() && !PlacedBox(box, part.GetPlacementOf(*solid)).IsApart(normal, start);
  });
}

std::vector<CuttingRule::Cut> VekSectionPartTools::GetCuts(const VekDocumentInstance& instance,
                                                           const VekDrwSolStruct& solid) {
  constexpr int kCutsWhatStaysWhole = 2;  // the version of the section from which it does
  constexpr int kVersionBits = 3;         // what else the number says is no version
  using Solid = VekDrwSolStruct;
  const std::optional<Mode> mode = FindMode(*instance.GetSolids().front());
  if (!mode) return {{}};
  const bool staysWhole = solid.Flags & (Solid::kUncutInSections | Solid::kUncutInSections2) &&
                          ((section_.version & kVersionBits) < kCutsWhatStaysWhole || mode == kBehind);
  std::vector<Cut> cuts;
  for (const Piece& piece : pieces_) {
    if (!ShowsIn(piece.unfolded, instance, solid)) continue;
    if (solid.Inhibits(VekDftGenSection)) {
      cuts.emplace_back();
      continue;
    }
    const bool isAround = mode == kAround || (mode == kAroundWhereCut && Crosses(piece, instance));
    const CuttingPrism& shape = isAround ? piece.around : piece.behind;
    if (staysWhole && IsBefore(shape, instance, solid)) continue;
    Cut& cut = cuts.emplace_back(StartCut(piece, instance));
    if (!staysWhole) cut.shape = &shape;
  }
  return cuts;
}

// ---- Section cut ----

VekDrwSectionCutOperator::VekDrwSectionCutOperator(SectionProfile section, const VekMathBox& model,
                                                   int version)
    : CuttingRule(section.section), section_(ReachPastEnds(SpanModel(std::move(section), model))) {
  VekDrwFacStruct face = DescribeCutFace(version);
  face.Operator = section_.section;
  for (const SectionSegment& segment : section_.segments) {
    ++face.SegmentNumber;
    if (!segment.cuts || !segment.HasLength()) continue;
    face.Tool = segment.line;
    pieces_.push_back({{segment.start, segment.end, section_.plane.GetNormal(), face}, segment});
  }
}

std::vector<CuttingRule::Cut> VekDrwSectionCutOperator::GetCuts(const VekDocumentInstance& instance,
                                                                const VekDrwSolStruct& solid) {
  if (solid.Flags & VekDrwSolStruct::kExcluded || solid.Inhibits(VekDftGenSection)) return {{}};
  std::vector<Cut> cuts;
  for (const Piece& piece : pieces_) {
    Cut& cut = cuts.emplace_back();
    cut.shape = &piece.skin;
    if (section_.IsUnfolded()) cut.unfolding = GetUnfolding(piece.segment, instance);
    cut.profileElement = cut.provenance = piece.segment.line;
  }
  return cuts;
}
