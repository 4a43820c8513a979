/*
 * Holds the tips of leaders on edges of a view while updates move those edges. Tying a leader
 * stores in its own fields the ends of the edge, the tip as it was put and, where one is found,
 * the matching place in the part. After an update each tied leader's edge is measured again; the
 * new tip comes from the stored place, or else from carrying the old tip along with the ends, and
 * is then put on the nearest piece of the edge. The annotation moves with its first leader, and
 * marks whose letters the moved annotations now cover go to VekMakeRoomForLetters.
 */
#include "platform/annotation/tied_leaders.h"

#include <algorithm>

#include "platform/annotation/measured_edges.h"
#include "platform/annotation/texts.h"
#include "platform/annotation/tied_place.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/sketch/curves.h"

namespace vek {

// All five are attributes of the leader. UntieLeader unsets them as a group, so a new one must
// join its list or it would outlive the tie.
static constexpr char kTie[] = "TiedEdge";
static constexpr char kPlace[] = "TiedEdgeEnds";  // where they were last: x, y, x, y
static constexpr char kIsLost[] = "TiedEdgeIsLost";
static constexpr char kChoice[] = "TiedPlace";  // what the user chose, in the part, and the box of its cells
static constexpr char kShownTip[] = "TiedTip";  // where the tip was put for that: the user may move it since

static constexpr double kSame = 1e-6;

// ---- The tip ----

static int GetTipIndex(VekIDrwLeader& leader) {
  // The tip is the last point. GetPoint and SetPoint count from 0 while lists count from 1, so a
  // leader of three points has its tip at index 2.
  VekListVal<VekMathPoint2D> points;
  leader.GetPoints(points);
  return points.Size() - 1;
}

static VekMathPoint2D GetTip(const VekIDrwLeader_var& leader) {
  double x = 0, y = 0;
  leader->GetPoint(GetTipIndex(*leader), x, y);
  return {x, y};
}

// Without pieces the point itself comes back. Of equally near pieces the first wins, as the
// comparison is strict.
static VekMathPoint2D FindNearestPoint(const std::vector<VekBaseUnknown_var>& pieces,
                                       const VekMathPoint2D& point) {
  std::optional<VekMathPoint2D> nearest;
  for (const VekBaseUnknown_var& piece : pieces) {
    const VekMathPoint2D place = VekFindNearestPoint(piece, point);
    if (!nearest || place.DistanceTo(point) < nearest->DistanceTo(point)) nearest = place;
  }
  return nearest.value_or(point);
}

// ---- What the user chose ----

static std::optional<PlaceInPart> ReadChoice(const VekIDrwLeader_var& leader) {
  // Nine numbers in the order KeepChoice writes them: the point, then the low and the high corner
  // of the box. An array of another size counts as no choice.
  const VekRawColldouble kept = VekFields(leader).GetDoubles(kChoice);
  if (kept.Size() != 9) return {};
  return PlaceInPart{{kept[1], kept[2], kept[3]}, {{kept[4], kept[5], kept[6]}, {kept[7], kept[8], kept[9]}}};
}

static void KeepChoice(const VekIDrwLeader_var& leader, const PlaceInPart& place) {
  VekRawColldouble kept;
  for (const VekMathPoint& point : {place.point, place.cells.GetLow(), place.cells.GetHigh()})
    for (const double coordinate : {point.GetX(), point.GetY(), point.GetZ()}) kept.Append(coordinate);
  VekFields(leader).SetDoubles(kChoice, kept);
}

// Stores the tip and moves the leader to it in one go. ShowChoice relies on both being equal: a
// later difference means that the tip was moved by other hands.
static void Keep(const VekIDrwLeader_var& leader, const VekMeasure& edge, const VekMathPoint2D& tip) {
  const VekFields fields(leader);
  fields.SetDoubles(kPlace, {edge.from.GetX(), edge.from.GetY(), edge.to.GetX(), edge.to.GetY()});
  fields.SetDoubles(kShownTip, {tip.GetX(), tip.GetY()});
  leader->SetPoint(GetTipIndex(*leader), tip.GetX(), tip.GetY());
}

// Tests the box around the cells, not the cells themselves. The box is widened because that of a
// straight or flat cell can have no thickness, and rounding alone would put the point outside.
static bool IsOnCells(const PlaceInPart& place) {
  constexpr double kRounding = 1e-3;
  VekMathBox all = place.cells;
  all.Inflate(kRounding);
  return all.Contains(place.point);
}

HRESULT TieLeader(const VekIView_var& view, const VekISpecObject_var& leader, const VekIDrawItem_var& edge) {
  const VekIDrwEltInView_var place = edge;
  if (place && place->GetView() != view) return E_INVALIDARG;
  // Measured before the old tie is dropped, so an edge that can't be measured leaves the leader
  // tied as it was.
  const std::optional<VekMeasure> measure = VekMeasureCurve(edge, VekMeasureKind::kExtent);
  if (!measure) return E_FAIL;
  // Clears the lost mark and the choice of an earlier edge too, which would otherwise be applied
  // to the new one. The attribute itself remains, hence the test before it is added.
  UntieLeader(leader);
  if (!VekFields(leader).Has(kTie)) leader->AddAttribute(kTie, VekComponentAttribute);
  const HRESULT rc = VekTieToEdge(view, leader, kTie, edge);
  if (FAILED(rc)) return rc;
  const VekMathPoint2D tip = VekFindNearestPoint(measure->curve, GetTip(leader));
  Keep(leader, *measure, tip);
  // The view may be older than the place of the part: then the next update tells.
  const auto choice = FindPlaceInPart(view, VekFields(leader).GetFeature(kTie), tip);
  if (choice && IsOnCells(*choice)) KeepChoice(leader, *choice);
  return rc;
}

void UntieLeader(const VekISpecObject_var& leader) {
  const VekFields fields(leader);
  for (const char* attribute : {kTie, kPlace, kIsLost, kChoice, kShownTip})
    if (fields.IsSet(attribute)) fields.Unset(attribute);
}

bool HasTie(const VekISpecObject_var& leader) {
  return VekFields(leader).IsSet(kTie);
}

bool IsTiedToEdge(const VekISpecObject_var& leader) {
  return HasTie(leader) && !VekFields(leader).GetBoolean(kIsLost);
}

// ---- After an update ----

static bool IsSame(const VekMeasure& last, const VekMeasure& now) {
  // Compares the ends in their order, so an edge whose ends have changed places counts as moved.
  return now.from.DistanceTo(last.from) + now.to.DistanceTo(last.to) < kSame;
}

// As the edge was moved, turned and stretched.
static VekMathPoint2D MoveAlong(const VekMathPoint2D& point, const VekMeasure& last, const VekMeasure& now) {
  // Splits the way from the first end into shares along and across the old edge, and applies them
  // to the new one. With the edge (0,0)-(10,0) and the point (5,2), along is 0.5 and aside 0.2; if
  // the edge becomes (0,0)-(0,20), the point goes to (-4,10). The distance from the edge grows
  // with its length, here from 2 to 4.
  const VekMathVector2D before = last.to - last.from, after = now.to - now.from, way = point - last.from;
  const double along = (way * before) / before.SquareNorm(), aside = (before ^ way) / before.SquareNorm();
  return now.from + after * along + VekMathVector2D(-after.GetY(), after.GetX()) * aside;
}

// Where the view shows it now, or would if nothing covered it or took it out. Nothing once the user moved the
// tip.
static std::optional<VekMathPoint2D> ShowChoice(const VekIView_var& view, const VekIDrwLeader_var& leader) {
  const VekFields fields(leader);
  const VekRawColldouble put = fields.GetDoubles(kShownTip);
  const std::optional<PlaceInPart> choice = ReadChoice(leader);
  if (!choice || put.Size() != 2 || GetTip(leader).DistanceTo({put[1], put[2]}) >= kSame) return {};
  return ShowPlaceInPart(view, fields.GetFeature(kTie), *choice);
}

// Used when no stored choice applies. The place is carried along with the edge first and only then
// looked up in the part, since the view already shows the new state.
static VekMathPoint2D ChooseAnew(const VekIView_var& view, const VekIDrwLeader_var& leader,
                                 const VekMeasure& last, const VekMeasure& now) {
  const VekMathPoint2D tip = GetTip(leader), place = IsSame(last, now) ? tip : MoveAlong(tip, last, now);
  if (const auto choice = FindPlaceInPart(view, VekFields(leader).GetFeature(kTie), place))
    KeepChoice(leader, *choice);
  return place;
}

// True when it had to move.
static bool FollowEdge(VekMeasuredEdges& edges, const VekIView_var& view, const VekIDrwLeader_var& leader,
                       VekIDrwAnnotation* text) {
  const VekFields fields(leader);
  const VekRawColldouble ends = fields.GetDoubles(kPlace);
  if (!fields.IsSet(kTie) || ends.Size() != 4) return false;
  const VekMeasure last = {{ends[1], ends[2]}, {ends[3], ends[4]}};
  const VekISpecObject_var tie = fields.GetFeature(kTie);
  // Has to come before Keep, which overwrites the stored tip and moves the leader.
  const std::optional<VekMathPoint2D> chosen = ShowChoice(view, leader);
  const std::optional<VekMeasure> now = edges.Measure(tie, last, VekMeasureKind::kExtent, chosen);
  // Written only when it changes, so an update that finds nothing new leaves the leader's fields
  // alone.
  if (fields.GetBoolean(kIsLost) != !now) fields.SetBoolean(kIsLost, !now);
  // The stored ends stay as they are, so an edge that comes back is compared with where it was
  // last found.
  if (!now) return false;
  const VekMathPoint2D place = chosen ? *chosen : ChooseAnew(view, leader, last, *now), tip = GetTip(leader);
  const VekMathPoint2D seen = FindNearestPoint(edges.ListPieces(tie, *now), place);
  // Both tests are needed: the tip can have to move although the ends stand still, and the new
  // ends must be stored even if the tip stays.
  if (IsSame(last, *now) && seen.DistanceTo(tip) < kSame) return false;
  Keep(leader, *now, seen);
  // The text keeps its place beside what it is about.
  const VekMathVector2D way = seen - tip;
  double x = 0, y = 0;
  if (text && SUCCEEDED(text->GetPosition(x, y))) text->SetPosition(x + way.GetX(), y + way.GetY());
  return true;
}

// ---- Letters of marks ----

static bool Covers(const VekIDrwEltWithLeader_var& annotation, const VekMathBox2D& letter) {
  // The box is parallel to the axes, so for a turned text it is larger than the text. An
  // annotation that isn't a text is judged by its leaders alone.
  VekMathPoint2D corners[4];
  const VekIDrwText_var text = annotation;
  if (text && SUCCEEDED(text->GetBoundingBox(corners))) {
    VekMathBox2D written;
    for (const VekMathPoint2D& corner : corners) written.AddPoint(corner);
    if (written.Intersects(letter)) return true;
  }
  for (int i = 1; i <= annotation->GetLeaderCount(); ++i) {
    VekListVal<VekMathPoint2D> points;
    annotation->GetLeader(i)->GetPoints(points);
    for (int end = 2; end <= points.Size(); ++end)
      if (letter.IntersectsSegment(points[end - 1], points[end])) return true;
  }
  return false;
}

static VekMathBox2D GetShownBox(const VekIView_var& view, const VekIDrwText_var& letter) {
  VekMathPoint2D corners[4];
  VekMathBox2D box;
  if (!letter || FAILED(letter->GetBoundingBox(corners))) return box;
  for (VekMathPoint2D& corner : corners) {
    // The corner is copied because the same variable receives the result. Covers takes the
    // positions of annotations without this conversion.
    GetPointInBrokenView(view, VekMathPoint2D(corner), corner);
    box.AddPoint(corner);
  }
  return box;
}

// Only those that the annotations have come to lie on: where others stand may be the user's will.
static void MakeRoom(const VekIView_var& view, const std::vector<VekIDrwEltWithLeader_var>& moved) {
  const auto isCovered = [&](const VekISpecObject_var& letter) {
    const VekMathBox2D box = GetShownBox(view, letter);
    return std::ranges::any_of(moved, [&](const auto& annotation) { return Covers(annotation, box); });
  };
  VekListValVekISpecObject_var covered;
  // One covered letter is enough, and a mark with both covered is still listed once.
  for (const VekIDrwCallout_var mark : view->GetCallouts())
    if (isCovered(mark->GetText1()) || isCovered(mark->GetText2())) covered.Append(mark);
  VekMakeRoomForLetters(view, covered);
}

void FollowEdges(const VekIView_var& view) {
  const VekReadBreaksOnce breaks(view);
  VekMeasuredEdges edges(view);
  VekListValVekBaseUnknown_var annotations;
  view->ListElements(VekIDrwEltWithLeader::ClassId(), annotations);
  std::vector<VekIDrwEltWithLeader_var> moved;
  for (const VekIDrwEltWithLeader_var annotation : annotations) {
    bool hasMoved = false;
    // The operator |= calls FollowEdge for every leader, where || would stop at the first that
    // moved. Only the first leader passes the annotation on, or it would be shifted once per
    // leader. The temporary handle lives until the call has returned.
    for (int i = 1; i <= annotation->GetLeaderCount(); ++i)
      hasMoved |= FollowEdge(edges, view, annotation->GetLeader(i),
                             i == 1 ? VekIDrwAnnotation_var(annotation).Get() : nullptr);
    if (hasMoved) moved.push_back(annotation);
  }
  // After the loop, so that letters are tested against the final places of all annotations.
  if (!moved.empty()) MakeRoom(view, moved);
}

}  // namespace vek
