/*
 * Puts a dress-up element in place of the straight end of a cut cylinder, in three stages. Init
 * reads the style and gathers the ends already in the view; CollectCutCylinders groups cut lines
 * and points by cylinder, object, operator and side; GenerateEdges turns each group into one
 * oriented segment, then moves the known end there or creates one. The last two fail unless Init
 * has set isEnabled_. SBreakSpan stands apart: it opens the ends of a view, and later closes them
 * and deletes those that are to go.
 */
#include "computation/sbreak_edges.h"

#include <algorithm>
#include <memory>

#include "interfaces/view_request.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/services.h"
#include "platform/part/naming.h"
#include "platform/styles/style_services.h"

static std::vector<VekIDrwBreakS_var> ListEnds(const VekIView_var& view) {
  VekListValVekBaseUnknown_var elements;
  if (view) view->ListElements(VekIDrwBreakS::ClassId(), elements);
  return {elements.begin(), elements.end()};
}

SBreakSpan::SBreakSpan(const VekIView_var& view) : ends_(ListEnds(view)) {
  for (const VekIDrwBreakS_var& end : ends_) end->Open();
}
// Close comes before the question whether an end is to go. The list dates from the constructor, so
// ends created in between are not asked.
SBreakSpan::~SBreakSpan() {
  for (const VekIDrwBreakS_var& end : ends_) {
    end->Close();
    if (end->IsToRemove()) VekDibProtectedServices::DeleteSpecAndConnection(end);
  }
}

// ---- The style ----

HRESULT VekDrwSBreakEdgeGenerator::Init(const VekIView_var& view, const VekIHlrView_var& feature) {
  if (!view || !feature) return E_INVALIDARG;
  view_ = view;
  isEnabled_ = false;
  if (VekIGenerSpec_var parameters = view) plane_ = parameters->GetProjectionPlane();
  VekIDftGenParamAccess_var style = feature;
  if (!style) return S_FALSE;
  auto read = [&](const char* name, auto& value) {
    VekDftGVSToolbox::GetGVSAttribute(style, VekUnicodeString(name), value);
  };
  VekUnicodeString edge;
  read(mode_ == kDetail ? "ViewDressup.Operators.Detail.CylinderLimitEdge"
                        : "ViewDressup.Operators.Break.CylinderLimitEdge",
       edge);
  if (edge != "SBreak") return S_FALSE;
  isEnabled_ = true;
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Color", color_);
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Linetype", lineType_);
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Thickness", thickness_);
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Filled", filled_);
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Hollow", hollow_);
  read("ViewDressup.GeneratedGeometry.SBreakEdges.Ratio", ratio_);
  // A view can hold ends of both modes, so each generator takes only those whose operator fits its
  // own; a break must not take over the end of a detail.
  for (const VekIDrwBreakS_var& end : ListEnds(view))
    if (SUCCEEDED(end->GetStatus()) && bool(VekIDetail_var(end->GetOperator())) == (mode_ == kDetail))
      earlier_.push_back(end);
  return S_OK;
}

// ---- What was cut ----

// A cylinder may come in two halves.
static bool IsSameCylinder(VekFace& a, VekFace& b) {
  // Both cross products must be shorter than this: the first vanishes for parallel or opposite
  // axes, the second is the distance between them. With axis (0, 0, 1), an offset of (0.002, 0,
  // 50) gives 0.002 and means two cylinders, (0, 0, 50) gives 0.
  constexpr double kNear = 1e-3;
  auto find = [](VekFace& face) {
    VekSurface* surface = face.GetSurface();
    return surface ? dynamic_cast<VekCylinder*>(surface->GetBasicSurface()) : nullptr;
  };
  VekCylinder *first = find(a), *second = find(b);
  if (a.IsEqual(&b)) return true;
  if (!first || !second || std::abs(first->GetRadius() - second->GetRadius()) > kNear) return false;
  const VekMathVector way = second->GetAxis().GetOrigin() - first->GetAxis().GetOrigin(),
                      axis = first->GetAxisDirection();
  return (axis ^ second->GetAxisDirection()).Norm() < kNear && (way ^ axis).Norm() < kNear;
}

// The same face of the same instance, cut by the same side of the same operator.
void VekDrwSBreakEdgeGenerator::FindKnown(Cut& cut) const {
  // The loop does not stop at a match, so of several fitting ends the last is taken. With none,
  // `known` stays null and GenerateEdges creates one.
  for (const VekIDrwBreakS_var& end : earlier_) {
    const VekIDftLinkableObject_var object = end->GetLinkableObject();
    if (end->GetSideIndex() != cut.side || !(end->GetOperator() == cut.viewOperator) || !object ||
        !(object->IsEqual(cut.object) || object->Compare(cut.object) == S_OK))
      continue;
    const std::unique_ptr<VekListPtrVekFace> faces(end->GetFaces());
    if (faces && std::any_of(faces->begin(), faces->end(),
                             [&](VekFace* face) { return IsSameCylinder(*face, *cut.face); }))
      cut.known = end;
  }
}

HRESULT VekDrwSBreakEdgeGenerator::CollectCutCylinders(const VekIDrawItem_var& item,
                                                       const VekISpecObject_var& viewOperator, int side,
                                                       double& radius, const VekMathPoint2D* point) {
  if (!item || !viewOperator) return E_INVALIDARG;
  if (!isEnabled_ || !dynamic_cast<VekPLine*>(item->GetGeom())) return E_FAIL;
  const VekListPtrVekFace faces = item->GetProvFaces(1, 0);
  VekIDftLinkableObject_var object;
  item->GetRepInstance(object.Receive());
  for (VekFace* face : faces) {
    VekSurface* surface = face->GetSurface();
    auto* cylinder = surface ? dynamic_cast<VekCylinder*>(surface->GetBasicSurface()) : nullptr;
    if (!cylinder || !object) continue;
    VekMathTransformation placement;
    VekDfsLinksToolbox::GetRelativeTransfo(object, view_, placement);
    const VekMathDirection axis = placement * VekMathVector(cylinder->GetAxisDirection());
    const double tolerance =
        VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.001, view_);
    // The product of the two directions is near 0 for a cylinder seen from the side and near 1 for
    // one seen end-on; only the former is accepted.
    if (std::abs(axis * plane_.GetNormal()) >= tolerance) continue;

    radius = cylinder->GetRadius();
    const VekMathVector2D seen(axis * plane_.GetFirstDirection(), axis * plane_.GetSecondDirection());
    // The halves of a cylinder must land in one cut: the line of one half may show only part of
    // the diameter, which FindSegment refuses.
    auto cut = std::find_if(cuts_.begin(), cuts_.end(), [&](const Cut& other) {
      return other.object->IsEqual(object) && other.viewOperator == viewOperator && other.side == side &&
             IsSameCylinder(*other.face, *face);
    });
    if (cut == cuts_.end()) {
      cuts_.push_back({object, face, item->GetBody(1, 0), radius, seen, viewOperator, side, {}, {}, nullptr});
      cut = cuts_.end() - 1;
      FindKnown(*cut);
    }
    if (point)
      cut->points.push_back(*point);
    else
      cut->items.Append(item);
    return S_OK;
  }
  return E_FAIL;
}

// ---- Where the end runs ----

static std::optional<std::pair<VekMathPoint2D, VekMathPoint2D>> Unite(
    const VekListValVekIDrawItem_var& items) {
  // The first line sets the span and later ones stretch it, whichever way round they run. A single
  // piece that bends off, is no line or is hidden by the client voids the whole span.
  constexpr double kStraight = 0.1;  // radians
  std::optional<std::pair<VekMathPoint2D, VekMathPoint2D>> span;
  for (const VekIDrawItem_var& item : items) {
    auto* line = dynamic_cast<VekPLine*>(item->GetGeom());
    if (!line || item->GetShowMode() == VekDrwHiddenByClient) return std::nullopt;
    const VekMathPoint2D start = line->GetStart(), end = line->GetEnd();
    if (!span) {
      span = {start, end};
      continue;
    }
    const VekMathDirection2D along = span->second - span->first, own = end - start;
    if (std::abs(along.GetX() * own.GetY() - along.GetY() * own.GetX()) > std::sin(kStraight))
      return std::nullopt;
    // A copy, because span->first may move in the loop while the distances need one fixed zero. A
    // span from (0, 0) to (10, 0) that meets a line from (15, 0) to (8, 0) grows to (15, 0); the 8
    // lies within.
    const VekMathPoint2D origin = span->first;
    for (const VekMathPoint2D& point : {start, end}) {
      const double at = (point - origin) * along;
      if (at < (span->first - origin) * along) span->first = origin + along * at;
      if (at > (span->second - origin) * along) span->second = origin + along * at;
    }
  }
  return span;
}

std::optional<VekDrwSBreakEdgeGenerator::Segment> VekDrwSBreakEdgeGenerator::FindSegment(
    const Cut& cut) const {
  constexpr double kNear = 0.1;
  Segment segment{};
  // Items go first; points serve only where these give no span, and then there must be exactly
  // two.
  if (const auto span = Unite(cut.items))
    std::tie(segment.from, segment.to) = *span;
  else if (cut.points.size() == 2)
    segment = {cut.points[0], cut.points[1], 0};
  else
    return std::nullopt;
  // Has to precede the angle, since it may swap the ends and so reverse `way`.
  Orient(cut, segment);
  VekMathDirection2D across = VekMathVector2D(cut.axis.GetY(), -cut.axis.GetX());
  const VekMathVector2D way = segment.to - segment.from;
  // Measured across the axis, the cut must show the full diameter. With radius 5, a cut 10 wide
  // passes, however slanted; one 8 wide gives 4 and is refused.
  if (std::abs(std::abs(way * across) / 2 - cut.radius) >= kNear) return std::nullopt;
  if (std::abs(way * cut.axis) > kNear) {
    if (way * across < 0) across = VekMathVector2D(-cut.axis.GetY(), cut.axis.GetX());
    segment.angle = VekMathVector2D(across).GetAngleTo(way);
  }
  return segment;
}

// The side that was taken away lies to the right.
void VekDrwSBreakEdgeGenerator::Orient(const Cut& cut, Segment& segment) const {
  const VekMathDirection2D right =
      VekMathVector2D(segment.to.GetY() - segment.from.GetY(), segment.from.GetX() - segment.to.GetX());
  bool isTurned = false;
  if (VekIDetail_var detail = cut.viewOperator) {
    const VekMathPoint2D middle = segment.from + (segment.to - segment.from) / 2;
    // Probes a point a tenth of the segment's length to the right of its middle: if the detail
    // keeps that point, the kept side is on the right and the ends must be swapped.
    const double step = 0.1 * segment.from.DistanceTo(segment.to);
    isTurned = ReadRegion(detail->GetSketch(), ViewRegion::kInside).Keeps(middle + right * step);
  } else if (VekIDrwBrokenLines_var lines = cut.viewOperator) {
    VekListValVekISpecObject_var *first = nullptr, *second = nullptr;
    if (FAILED(lines->GetSketchElements(&first, &second))) return;
    const std::unique_ptr<VekListValVekISpecObject_var> ownedFirst(first), ownedSecond(second);
    if (!first->Size() || !second->Size()) return;
    double from[2] = {}, to[2] = {}, end[2];
    VekI2DCurve_var((*first)[1])->GetEndPoints(from, end);
    VekI2DCurve_var((*second)[1])->GetEndPoints(to, end);
    // A break takes away what lies between its lines, so from side 1 that is towards the second
    // line. With lines at x = 0 and x = 20 and `right` as (1, 0), this is 20: side 1 stays, the
    // other is turned.
    const double towards = VekMathVector2D(to[0] - from[0], to[1] - from[1]) * right;
    isTurned = cut.side == 1 ? towards < 0 : towards > 0;
  }
  if (isTurned) std::swap(segment.from, segment.to);
}

// ---- Making it ----

VekIDrwBreakS_var VekDrwSBreakEdgeGenerator::Create(const Cut& cut, const VekMathPoint2D& center,
                                                    const VekMathVector2D& direction, double angle) const {
  CntrFactCtx context(view_, cut.object);
  CntrFactTopoSpecK2 cell(cut.face, cut.body);
  VekIDrwBreakS_var end;
  if (FAILED(VekDrwAxlCtrlThdServices::CreateGenDrwBreakS(context, &cell, nullptr, cut.viewOperator, 0,
                                                          center, direction, cut.radius, angle, cut.side,
                                                          mode_, hollow_, filled_, ratio_, end.Receive())))
    return nullptr;
  // Only a new end gets its look here; a known one is moved without passing through Create.
  if (VekIVisProperties_var look = end) {
    VekVisPropertiesValues values;
    values.SetColor(color_[0], color_[1], color_[2]);
    values.SetLineType(lineType_);
    values.SetWidth(thickness_);
    for (VekVisPropertyType type : {VekPropertyColor, VekPropertyLineType, VekPropertyWidth})
      look->SetPropertiesAtt(values, type, VekGeomLines);
  }
  return end;
}

HRESULT VekDrwSBreakEdgeGenerator::GenerateEdges(VekListValVekBaseUnknown_var& first,
                                                 VekListValVekBaseUnknown_var& second) {
  constexpr double kOblique = 0.1;  // radians
  if (!isEnabled_ || cuts_.empty()) return E_FAIL;
  bool isMade = false, isLeftOut = false;
  for (Cut& cut : cuts_) {
    const std::optional<Segment> segment = FindSegment(cut);
    if (!segment) {
      isLeftOut = true;
      continue;
    }
    // The segment turned a quarter to the left, away from the removed side: from (0, 0) to (0, 10)
    // it gives (-10, 0).
    const VekMathVector2D kept(segment->from.GetY() - segment->to.GetY(),
                               segment->to.GetX() - segment->from.GetX());
    VekMathDirection2D direction = kept;
    // Past 0.1 radians the end follows the cylinder instead of the normal of the cut, with the
    // axis reversed if it points to the removed side.
    if (std::abs(segment->angle) > kOblique) direction = cut.axis * kept > 0 ? cut.axis : cut.axis * -1;
    const VekMathPoint2D center = segment->from + (segment->to - segment->from) / 2;
    VekIDrwBreakS_var end = cut.known;
    if (end)
      end->Update(center, direction, cut.radius, segment->angle);
    else
      end = Create(cut, center, direction, segment->angle);
    if (!end) continue;
    isMade = true;
    if (!cut.points.empty()) (cut.side == 1 ? first : second).Append(end);
    // Items give way only once an end exists, so a failed creation leaves the straight lines as
    // they were.
    if (!end->KeepsItems())
      for (const VekIDrawItem_var& item : cut.items) item->SetShowMode(VekDrwReplaced);
    end->SetItems(cut.items);
  }
  if (!isMade) return E_FAIL;
  return isLeftOut ? S_FALSE : S_OK;
}
