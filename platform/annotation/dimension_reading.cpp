#include "platform/annotation/dimension_reading.h"

#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/part/measured_elements.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/events.h"

namespace vek {

using Keys = DimensionKeys;

DimensionReader::DimensionReader(const VekIView_var& view)
    : view_(view), breaks_(view), area_(view), edges_(view) {}

// ---- Where the view shows it ----

ShownArea::ShownArea(const VekIView_var& view) : view_(view) {
  // Round bodies have corners in raster views, which lie on their outline, and their sides within it.
  constexpr double kAtOutline = 0.01, kAtCorners = 0.005;
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  VekMathBox2D box;
  VekListValVekIDftLinkableObject_var shown;
  if (generated) generated->GetBox2D(&box);
  if (generated && box.IsEmpty()) generated->GetListOfSeenRepInstances(shown);
  if (!box.IsEmpty())
    box.Inflate(SUCCEEDED(generated->IsAResultHRV()) ? kAtCorners * box.GetLow().DistanceTo(box.GetHigh())
                                                     : kAtOutline);
  if (!box.IsEmpty() || shown.Size()) drawn_ = box;
}

bool ShownArea::Find(const VekMathPoint& inModel, VekMathPoint2D& shown) const {
  const HRESULT rc = VekGetShownPoint(view_, inModel, shown);
  return !drawn_ || (rc == S_OK && !drawn_->IsEmpty() && drawn_->Contains(shown));
}

bool ShownArea::ShowsEndsOf(const VekDimMath& math, const VekMathTransformation& place) const {
  VekMathPoint ends[2], line[2];
  VekMathPoint2D shown;
  math.GetMeasuredPoints(ends[0], ends[1]);
  math.GetDimLinePoints(line[0], line[1]);
  const bool isFirstShown = Find(place * ends[0], shown), isSecondShown = Find(place * ends[1], shown);
  VekIDimCst_var constraint;
  VekBaseUnknown_var elements[3];
  math.GetElements(constraint, elements[0], elements[1], elements[2]);
  constexpr double kSame = 1e-6;
  const bool isOnCircle = ends[0].DistanceTo(line[0]) + ends[1].DistanceTo(line[1]) < kSame;
  if (!constraint || elements[1] || !isOnCircle) return isFirstShown && isSecondShown;
  // A leader touches an arc in one place. Its middle may lie anywhere.
  return isSecondShown || (isFirstShown && VekGetShownRoundness(constraint).isDiameter);
}

// What a dimension is tied to, and where that stands in the space of the view.
struct DimensionReader::Source {
  VekBaseUnknown_var object;
  bool isAway = false;  // its file can't be found: what the dimension shows may still be right
  bool isSeen = true;   // the view shows its part, there
  VekMathTransformation place;
  VekIDftLinkableObject_var instance;  // of the part; null when the model has no places

  // The plane of the view in the part's own space. Where the view is unfolded, it depends on the point.
  VekMathPlane FindPlane(const VekIView_var& view, const VekMathPoint& point) const {
    const VekIGenerSpec_var parameters = view;
    const VekMathPlane plane =
        parameters ? parameters->GetProjectionPlane() : VekGetSketchPlane(view).value_or(VekMathPlane());
    return (VekGetUnfoldingAt(view, place * point) * place).Inverse() * plane;
  }
};

VekIDftLinkableObject_var FindPlace(const VekISpecAttrAccess_var& dimension, const char* attribute) {
  VekIDftLinkableObject_var found;
  const VekBaseUnknown_var place =
      VekSpecLinkServices::GetContext(dimension, dimension->GetAttrKey(attribute), 0, true);
  if (place)
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, VekIProduct_var(place), VekIPLMNavRepOccurrence_var(place),
                                        found.Receive());
  return found;
}

DimensionReader::Source DimensionReader::GetSource(const VekISpecObject_var& dimension,
                                                   const char* attribute) const {
  Source source;
  VekIDftLinkableObject_var link;
  const VekISpecAttrAccess_var access = dimension;
  int status = VekDfsLinkStatus::kOther;
  dimension->GetAttribute(attribute)->GetExternalObject(0, 0, source.object);
  VekDfsLinksToolbox::GetExternalObject(access, access->GetAttrKey(attribute), 0, 0, 0, &status,
                                        link.Receive());
  // The part may live on in its file, and the model be without it.
  if (!link && status == VekDfsLinkStatus::kTargetMissing) source.object = nullptr;
  source.isAway = status == VekDfsLinkStatus::kComponentMissing;
  if (link) VekDfsLinksToolbox::GetRelativeTransfo(link, view_, source.place);
  source.instance = FindPlace(access, attribute);
  const auto generated = VekGetGenerated<VekIHlrView>(view_);
  source.isSeen = !generated || !source.instance || generated->IsSeen(source.instance);
  return source;
}

// Breaks bring both ends nearer, and the dimension line with them.
VekMeasure DimensionReader::Show(const VekDimMath& math, const VekMathTransformation& place) const {
  VekMathPoint ends[2], line[2];
  math.GetMeasuredPoints(ends[0], ends[1]);
  math.GetDimLinePoints(line[0], line[1]);
  const VekMathTransformation unfolded = VekGetUnfoldingAt(view_, place * ends[0]) * place;
  const VekDftGenCoordConvertor convertor(view_);
  VekMathPoint2D shown[2], shownLine[2];
  for (const int i : {0, 1}) {
    VekMathVector2D aside;
    convertor.SpaceToView(unfolded * (line[i] - ends[i]), aside);
    area_.Find(place * ends[i], shown[i]);
    shownLine[i] = shown[i] + aside;
  }
  // Unfolded sections turn each end in its own way, but a height stays upright.
  const VekMathVector way = line[1] - line[0];
  if (way.Norm() > 0 && way.IsOrthogonal(line[0] - ends[0]) && way.IsOrthogonal(line[1] - ends[1])) {
    VekMathVector2D along;
    convertor.SpaceToView(unfolded * way, along);
    along.Normalize();
    shownLine[1] = shownLine[0] + along * ((shown[1] - shown[0]) * along);
  }
  return {.from = shown[0],
          .to = shown[1],
          .lineFrom = shownLine[0],
          .lineTo = shownLine[1],
          .isShown = area_.ShowsEndsOf(math, place)};
}

// ---- Constraints ----

static bool IsOnCircle(const VekMeasure& measure) {
  return measure.from.DistanceTo(measure.lineFrom) + measure.to.DistanceTo(measure.lineTo) < 1e-9;
}

// The middle of a curve, and the way on which it bulges out there, of length 1. Nothing for a straight one.
static std::optional<std::pair<VekMathPoint2D, VekMathVector2D>> FindBulge(const IDMCurve2D_var& curve) {
  constexpr double kStraight = 0.01;
  double start = 0, end = 0, points[6];
  if (!curve || FAILED(curve->GetParamRange(&start, &end))) return {};
  const double parameters[] = {start, (start + end) / 2, end};
  if (FAILED(curve->EvalPoints(3, parameters, points))) return {};
  const VekMathPoint2D from(points[0], points[1]), middle(points[2], points[3]), to(points[4], points[5]);
  const VekMathVector2D chord = to - from, bulge = middle - (from + chord * 0.5);
  if (bulge.Norm() <= kStraight * chord.Norm()) return {};
  VekMathVector2D across(-chord.GetY(), chord.GetX());
  if (chord.Norm() == 0) across = bulge;
  return std::pair(middle, across.Normalized() * (across * bulge < 0 ? -1 : 1));
}

void DimensionReader::GoToDrawnArc(const Source& source, const VekMeasuredElement& round,
                                   VekMeasure& measure) const {
  const auto generated = VekGetGenerated<VekIHlrView>(view_);
  if (!generated || !source.instance) return;
  constexpr double kSame = 0.01;
  VekListPtrVekGeometry faces;
  for (VekCell* face : round.faces) faces.Append(face);
  const double radius = measure.from.DistanceTo(measure.to);
  VekMathPoint2D center = measure.from;
  VekMathVector2D outwards = measure.to - measure.from;
  double least = INFINITY;
  for (const IDMCurve2D_var arc : generated->SearchListDrawItem(&faces, source.instance)) {
    const auto bulge = FindBulge(arc);
    if (!bulge) continue;
    const auto& [middle, way] = *bulge;
    if (std::abs(middle.DistanceTo(measure.from) - radius) < kSame * radius) return;  // as it is
    if (middle.DistanceTo(measure.to) >= least) continue;
    least = middle.DistanceTo(measure.to);
    center = middle - way * radius;
    outwards = way * radius;
  }
  measure.from = measure.lineFrom = center;
  measure.to = measure.lineTo = center + outwards;
}

std::optional<VekMeasure> DimensionReader::ReadConstraint(const Source& source) const {
  const VekIDimCst_var constraint = source.object;
  const VekIParmAsStored_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
  VekBaseUnknown_var e1, e2, e3;
  if (!value || FAILED(constraint->GetElements(nullptr, e1, e2, e3))) return {};
  const std::optional<VekMeasuredElement> element = VekLookAtElement(e2 ? e2 : e1);
  VekDimMath math;
  if (!element || !VekSolveConstraint(constraint, source.FindPlane(view_, element->point), math)) return {};
  VekMeasure measure = Show(math, source.place);
  // A pad that goes the other way is as long.
  const VekShownRoundness shown = VekGetShownRoundness(constraint);
  measure.value = std::abs(value->GetStoredValue()) * shown.factor;
  const bool isRound =
      element->kind == VekMeasuredElement::kRound || element->kind == VekMeasuredElement::kRing;
  if (isRound && !e2 && !shown.isDiameter && IsOnCircle(measure)) GoToDrawnArc(source, *element, measure);
  return measure;
}

// ---- Threads ----

// Where a pattern repeats a thread, seen from the first one.
struct CopyOfThread {
  VekMathVector2D way;
  bool isShown;
};

// The one that lies nearest to where the dimension was.
static VekMeasure ChooseCopy(const VekMeasure& first, const std::vector<CopyOfThread>& copies,
                             const VekMeasure& last) {
  VekMeasure nearest = first;
  auto distance = [&](const VekMeasure& one) {
    return (one.from + (one.to - one.from) * 0.5).DistanceTo(last.from + (last.to - last.from) * 0.5);
  };
  for (const auto& [way, isShown] : copies) {
    VekMeasure copy = first;
    for (VekMathPoint2D* point : {&copy.from, &copy.to, &copy.lineFrom, &copy.lineTo}) *point += way;
    copy.isShown = isShown;
    if (distance(copy) < distance(nearest)) nearest = copy;
  }
  return nearest;
}

// The thread tells its own dimensions, in views from the side.
std::optional<VekMeasure> DimensionReader::ReadThread(const Source& source, int type,
                                                      const VekMeasure& last) const {
  const VekIDimVisualization_var thread = source.object;
  const VekITerTechResBase_var result = source.object;
  VekMathAxis axis;
  if (!thread || !result || FAILED(result->GetAxis(axis, ""))) return {};
  const VekHandle<VekCkeParm> value = new VekCkeParm("", 0.0, VekCkeParm::Length);
  const VekDimContextDftDim asked(VekDimIsDiameter(type) ? "TRThreadDiameter" : "TRThreadDepth", view_,
                                  VekIValue_var(value), type);
  const VekMathPlane plane = source.FindPlane(view_, axis.GetOrigin());
  VekDimContext context;
  context.SetSupports(1, &plane);
  context.SetCtxExtension(&asked);
  VekDimSolution solution(context, nullptr);
  thread->BuildThreadDimensions(solution);
  const VekDimMath* math = solution.GetDimMath(0);
  if (!math) return {};

  std::vector<CopyOfThread> copies;
  VekMathPoint2D first;
  const bool isFirstShown = area_.Find(source.place * axis.GetOrigin(), first);
  if (const VekIThreadedFaces_var faces = source.object)
    for (const VekThreadedFace& face : faces->ListThreadedFaces()) {
      VekMathPoint2D start;
      const bool isShown = area_.Find(source.place * face.start, start);
      copies.push_back({start - first, isShown});
    }
  VekMeasure measure = Show(*math, source.place);
  measure.value = value->GetStoredValue();
  measure.isShown = isFirstShown;
  return ChooseCopy(measure, copies, last);
}

// ---- All of them ----

VekMeasureKind GetMeasureKind(int dimensionType) {
  return VekDimIsDiameter(dimensionType) ? VekMeasureKind::kDiameter : VekMeasureKind::kLength;
}

std::optional<VekMeasure> DimensionReader::ReadEdge(const VekISpecObject_var& dimension,
                                                    const VekMeasure& last) {
  const VekFields fields(dimension);
  std::optional<VekMeasure> now =
      edges_.Measure(fields.GetFeature(Keys::kEdge), last, GetMeasureKind(fields.GetInteger(Keys::kType)));
  if (!now) return {};
  const VekMathVector2D aside = last.lineFrom - last.from;
  now->lineFrom += aside;
  now->lineTo += aside;
  return now;
}

static VekMeasure GetLast(const DimensionPlace& place) {
  return {place.from, place.to, place.lineFrom, place.lineTo};
}

// The line stays in its row, and that across a circle keeps its direction, as does a leader that was moved.
// False for a part that was turned, and shows a circle where it had sides: no row is left to keep then.
static bool KeepPlace(const DimensionPlace& last, int type, VekMeasure& now) {
  if (!last.isComplete || VekDimIsAngle(type)) return true;
  if (IsOnCircle(now) != last.IsOnCircle()) return false;
  const VekMathVector2D before = last.lineTo - last.lineFrom, after = now.lineTo - now.lineFrom;
  if (before.Norm() == 0 || after.Norm() == 0) return true;
  if (!last.IsOnCircle()) {
    const VekMathVector2D aside = VekMathVector2D(-after.GetY(), after.GetX()) * (1 / after.Norm());
    const VekMathVector2D shift = aside * ((last.lineFrom - now.lineFrom) * aside);
    now.lineFrom += shift;
    now.lineTo += shift;
  } else if (VekDimIsRadius(type)) {
    if (last.isPlacedByHand) now.to = now.lineTo = now.from + before * (after.Norm() / before.Norm());
  } else if (VekDimIsDiameter(type)) {
    const VekMathPoint2D center = now.from + after * 0.5;
    const VekMathVector2D reach = before * (after.Norm() / before.Norm() / 2);
    now.from = now.lineFrom = center - reach;
    now.to = now.lineTo = center + reach;
  }
  return true;
}

bool KeepMeasure(VekBaseUnknown* dimension, const VekMeasure& measure) {
  const VekFields fields(dimension);
  DimensionPlace place(fields);
  place.from = measure.from;
  place.to = measure.to;
  place.lineFrom = measure.lineFrom;
  place.lineTo = measure.lineTo;
  const bool moved = place.Keep(fields);
  if (fields.IsSet(Keys::kValue) && fields.GetDouble(Keys::kValue) == measure.value) return moved;
  fields.SetDouble(Keys::kValue, measure.value);
  return true;
}

static bool KeepCircle(const VekFields& dimension, const VekIDimCst_var& constraint) {
  VekBaseUnknown_var first, second, third;
  if (constraint) constraint->GetElements(nullptr, first, second, third);
  const bool drawsCircle = !second && VekIsConstructionCircle(first);
  if (dimension.GetBoolean(Keys::kDrawsCircle) == drawsCircle) return false;
  dimension.SetBoolean(Keys::kDrawsCircle, drawsCircle);
  return true;
}

static bool KeepCount(const VekFields& dimension, const VekIDimCst_var& constraint) {
  const int count = constraint ? VekCountPlaces(constraint) : 0;
  if (!constraint || dimension.GetInteger(Keys::kCount) == count) return false;
  dimension.SetInteger(Keys::kCount, count);
  return true;
}

// "M10" becomes "M12" with its thread, and the plain diameter without it, unless somebody wrote another text.
static bool FollowThreadText(const VekFields& dimension, const VekIDimCst_var& constraint) {
  if (!constraint || !VekDimMayNameThread(dimension.GetInteger(Keys::kType))) return false;
  const VekIPrtThreadStandard_var thread = VekISpecObject_var(constraint)->GetFather();
  VekUnicodeString text;
  if (thread && thread->GetParameter() == constraint->GetValueParameter()) thread->GetText(text);
  const VekUnicodeString last = dimension.GetString(Keys::kThreadText);
  if (text == last) return false;
  dimension.SetString(Keys::kThreadText, text);
  if (dimension.IsSet(Keys::kText) && dimension.GetString(Keys::kText) != last) return false;
  if (text.IsEmpty())
    dimension.Unset(Keys::kText);
  else
    dimension.SetString(Keys::kText, text);
  return true;
}

HRESULT DimensionReader::Read(VekBaseUnknown* object) {
  if (view_ && view_->GetViewKind() != 0) return S_FALSE;  // what it measured stays there as it was
  const VekISpecObject_var dimension = object;
  const VekFields fields(dimension);
  const DimensionPlace place(fields);
  const int type = fields.GetInteger(Keys::kType);
  std::optional<VekMeasure> now;
  bool changed = false, isInSight = true;
  if (fields.IsSet(Keys::kEdge)) {
    now = ReadEdge(dimension, GetLast(place));
  } else {
    const bool isOfThread = fields.IsSet(Keys::kThread);
    if (!isOfThread && !fields.IsSet(Keys::kConstraint)) return S_FALSE;
    const Source source = GetSource(dimension, isOfThread ? Keys::kThread : Keys::kConstraint);
    if (source.isAway && source.isSeen) return E_FAIL;
    const VekIMechanicalProperties_var state = source.object;
    if (!state || state->IsDeactivated() != 1)
      now = isOfThread ? ReadThread(source, type, GetLast(place)) : ReadConstraint(source);
    isInSight = source.isSeen && (now ? now->isShown : place.isInSight);
    if (!isInSight) now.reset();
    if (now && !KeepPlace(place, type, *now))
      for (const char* beside : {Keys::kShift, Keys::kLeader, Keys::kPlacedByHand}) fields.Unset(beside);
    changed = KeepCount(fields, source.object);
    changed |= KeepCircle(fields, source.object);
    changed |= FollowThreadText(fields, source.object);
  }
  if (now) {
    changed |= FollowSize(fields, now->value);
    changed |= KeepMeasure(dimension, *now);
  } else if (fields.IsSet(Keys::kValue)) {
    fields.Unset(Keys::kValue);
    changed = true;
  }
  if (place.isInSight != isInSight) {
    fields.SetBoolean(Keys::kOutOfSight, !isInSight);
    changed = true;
  }
  if (changed) VekDibVisuEventsToolbox::DispatchModify(dimension);
  return now ? S_OK : E_FAIL;
}

}  // namespace vek
