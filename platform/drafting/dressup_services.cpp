#include "platform/drafting/dressup_services.h"

#include <algorithm>
#include <optional>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/shared_outlines.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/topology.h"
#include "platform/part/threads.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/sketch.h"

using namespace vek::dress_up;

namespace {

constexpr char kGenerated[] = "GenDrw";
constexpr char kGeneratedSR[] = "GenDrwSR";
constexpr HRESULT kSeenOtherwise = 0x40202;  // than the question expects

// ---- Making elements ----

bool IsTechnologicalResult(VekBaseUnknown* feature) {
  return dynamic_cast<VekITerTechResBase*>(feature) != nullptr;
}

// What the element stands for: the object, and the cell and feature in it.
void SetReferences(VekBaseUnknown* element, CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                   CntrFactTopoSpecK2* k2, VekBaseUnknown* feature) {
  VekIDftLinkableObject_var object = context.GetObject(), linked;
  if (!object) VekDfsLinksToolbox::BuildDftLink(context.GetObject(), object.Receive());
  if (object) StoreLink(element, kLinkedObject, object);
  if (feature) {
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(feature), object, linked.Receive());
    StoreLink(element, kReferenceFeature, linked ? VekBaseUnknown_var(linked) : VekBaseUnknown_var(feature));
  }
  VekISpecAttrAccess_var access = element;
  CntrFactCtx owned = context;
  owned.SetOwner(access, access->GetAttrKey(kConnector));
  if (k1) VekDbiDrwConnectorFact::CreateDrwConnector(owned, *k1);
  if (k2) VekDbiDrwConnectorFact::CreateDrwConnector(owned, *k2);
}

VekISpecObject_var Make(const char* type, CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                        CntrFactTopoSpecK2* k2, VekBaseUnknown* feature, bool drawsItself) {
  VekIView_var view = context.GetView();
  VekISpecObject_var element = view ? VekAddViewElement(view, type) : VekISpecObject_var();
  if (!element) return nullptr;
  SetReferences(element, context, k1, k2, feature);
  VekUnicodeString owner = drawsItself ? kGeneratedSR : kGenerated;
  VekIOwner_var(element)->SetOwnerName(&owner);
  return element;
}

VekUnicodeString OwnerOf(VekBaseUnknown* element) {
  VekUnicodeString name;
  if (VekIOwner_var owner = element) owner->GetOwnerName(&name);
  return name;
}

}  // namespace

HRESULT VekDrwAxlCtrlThdServices::CreateGenDrwAxisLine(CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                                                       CntrFactTopoSpecK2* k2, VekBaseUnknown* feature, int,
                                                       const VekMathLine2D& line, VekIDrwAxisLine** out) {
  VekIDrwAxisLine_var element = Make(kAxisLine, context, k1, k2, feature, feature != nullptr);
  if (!element) return E_FAIL;
  element->SetLine(line);
  return element.GiveTo(out);
}

HRESULT VekDrwAxlCtrlThdServices::CreateGenDrwCenterLine(CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                                                         CntrFactTopoSpecK2* k2, VekBaseUnknown* feature, int,
                                                         const VekMathPoint2D& center, double radius,
                                                         VekIDrwCenterLine** out) {
  VekIDrwCenterLine_var element = Make(kCenterLine, context, k1, k2, feature, feature != nullptr);
  if (!element) return E_FAIL;
  PlaceCenterLine(element, center, {radius});
  return element.GiveTo(out);
}

HRESULT VekDrwAxlCtrlThdServices::CreateGenDrwThread(CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                                                     CntrFactTopoSpecK2* k2, VekBaseUnknown* feature, int,
                                                     const VekMathPoint2D* center, const double* radius,
                                                     const double* secondRadius, VekIDrwThread** out) {
  bool ofResult = IsTechnologicalResult(feature);
  VekIDrwThread_var element = Make(kThread, context, k1, k2, feature, ofResult);
  if (!element) return E_FAIL;
  VekFields fields(element);
  fields.SetBoolean(kOfResult, ofResult);
  if (secondRadius) fields.SetDouble(kThreadRadius, *secondRadius);
  if (center && radius)
    PlaceCenterLine(element, *center, {*radius});
  else
    VekISpecObject_var(element)->Build();
  return element.GiveTo(out);
}

// It lies below the generative-view feature, beside the other results.
HRESULT VekDrwAxlCtrlThdServices::CreateGenDrwBreakS(CntrFactCtx& context, CntrFactTopoSpecK2* k2,
                                                     CntrFactTopoSpecK1* k1, VekBaseUnknown* viewOperator,
                                                     int, const VekMathPoint2D& center,
                                                     const VekMathVector2D& direction, double radius,
                                                     double angle, int sideIndex, int, bool hollow, bool, int,
                                                     VekIDrwBreakS** out) {
  VekISpecObject_var generated = VekFields(context.GetView()).GetFeature("HlrViewattr"), element;
  if (!generated || FAILED(VekOsmSUHandler(kBreakS).Instanciate(element, generated->GetFeatContainer())))
    return E_FAIL;
  VekFields(generated).AddFeature(kBreakEdges, element);
  SetReferences(element, context, k1, k2, nullptr);
  VekFields fields(element);
  fields.SetLink(kOperator, viewOperator);
  fields.SetInteger(kSide, sideIndex);
  fields.SetBoolean(kHollow, hollow);
  VekIDrwBreakS_var edge = element;
  edge->Update(center, direction, radius, angle);
  return edge.GiveTo(out);
}

HRESULT VekDrwAxlCtrlThdServices::ReplaceReference(VekIDrwCenterLine* element, CntrFactCtx& context,
                                                   CntrFactTopoSpecK1* k1, CntrFactTopoSpecK2* k2,
                                                   VekBaseUnknown* feature, const VekMathPoint2D& center,
                                                   double radius, int) {
  if (!element) return E_INVALIDARG;
  SetReferences(element, context, k1, k2, feature);
  return PlaceCenterLine(element, center, {radius});
}

bool VekDrwAxlCtrlThdServices::IsGenerated(VekBaseUnknown* element) {
  return OwnerOf(element).SearchSubString(kGenerated) >= 0;
}
bool VekDrwAxlCtrlThdServices::IsGeneratedSR(VekBaseUnknown* element) {
  return OwnerOf(element) == kGeneratedSR;
}
bool VekDrwAxlCtrlThdServices::WaitsForItsFile(VekIDrwDressUp* element) {
  return element && VekDftRepManagementToolbox::IsFileMissing(element->GetLinkableObject());
}

// ---- Center lines and threads ----

HRESULT VekDrwAxisLineServices::ModifyCenterLine(VekIDrwCenterLine* centerLine, const VekMathPoint2D& center,
                                                 double size1, const double* size2, const double* size3,
                                                 const double* size4) {
  if (!centerLine) return E_INVALIDARG;
  if (!size2 && !size3 && !size4) return PlaceCenterLine(centerLine, center, {size1});
  return PlaceCenterLine(centerLine, center,
                         {size1, size2 ? *size2 : size1, size3 ? *size3 : size1, size4 ? *size4 : size1});
}

int VekDrwThreadServices::GetLinkType(VekIDrwThread* thread) {
  constexpr int kFace = 4, kFeature = 8, kResult = 0x10;
  VekFields fields(thread);
  int type = fields.GetBoolean(kOfResult) ? kResult : 0;
  if (fields.IsSet(kConnector)) type |= kFace;
  return type || !fields.IsSet(kReferenceFeature) ? type : kFeature;
}

HRESULT VekDrwThreadServices::BuildFast(VekIDrwThread* thread, const VekListPtrVekFace& faces,
                                        const VekRawColldouble& diameters) {
  if (!thread) return E_INVALIDARG;
  VekListPtrVekFace own;
  VekCntrTopoUtilities::GetFacesFromElem(VekFields(thread).GetFeature(kConnector), 0, own);
  for (VekFace* face : own) {
    int position = faces.Locate(face);
    if (!position || !FollowFace(thread)) continue;
    if (position > diameters.Size()) return S_OK;
    return VekFields(thread).SetDouble(kThreadRadius, diameters[position] / 2);
  }
  return E_FAIL;
}

HRESULT VekDrwThreadServices::RemoveInvalidFacesArrangeFaceListSequence(
    VekListPtrVekFace& faces, VekRawColldouble& values, VekIHlrView* generatedView,
    VekIDftLinkableObject* link, VekBaseUnknown* view, const VekMathTransformation* transformation,
    const VekMathPlane& plane) {
  if (!generatedView) return E_INVALIDARG;
  struct Entry {
    VekFace* face;
    double value;
    VekMathPoint2D center;
  };
  constexpr double kSameCenter = 0.01;
  std::vector<Entry> kept;
  bool valued = values.Size() == faces.Size();
  for (int i = 1; i <= faces.Size(); ++i) {
    VekListPtrVekGeometry one;
    one.Append(faces[i]);
    if (!generatedView->SearchListDrawItem(&one, link).Size()) continue;
    Entry entry{faces[i], valued ? values[i] : 0, {}};
    VekDrwFaceAnalyzer(faces[i], plane, view, link, transformation).GetCenter(entry.center);
    // Behind the last one with the same centre.
    auto place = std::find_if(kept.rbegin(), kept.rend(), [&](const Entry& other) {
      return other.center.DistanceTo(entry.center) < kSameCenter;
    });
    kept.insert(place == kept.rend() ? kept.end() : place.base(), entry);
  }
  faces.RemoveAll();
  if (valued) values.RemoveAll();
  for (const Entry& entry : kept) {
    faces.Append(entry.face);
    if (valued) values.Append(entry.value);
  }
  return S_OK;
}

// ---- One face as a view shows it ----

VekDrwFaceAnalyzer::VekDrwFaceAnalyzer(VekFace* face, const VekMathPlane& plane, VekBaseUnknown* view,
                                       VekIDftLinkableObject* link,
                                       const VekMathTransformation* transformation, int, int)
    : face_(face), view_(view), link_(link), plane_(plane) {
  if (transformation) placement_ = *transformation;
}

bool VekDrwFaceAnalyzer::IsSeenAlong(const RoundFace& face) const {
  constexpr double kTolerance = 1e-3;  // radians: angles of views are often given in whole degrees
  return (face.GetDirection() ^ plane_.GetNormal()).Norm() < kTolerance;
}

bool VekDrwFaceAnalyzer::IsSeenAcross(const RoundFace& face) const {
  constexpr double kTolerance = 0.02;
  return std::abs(face.GetDirection() * plane_.GetNormal()) < kTolerance;
}

// It may be known by its generation feature.
VekISpecObject_var VekDrwFaceAnalyzer::FindView() const {
  const VekISpecObject_var view = view_;
  return view && !VekIView_var(view) ? view->GetFather() : view;
}

bool VekDrwFaceAnalyzer::FindInView(const VekMathPoint& point, VekMathPoint2D& inView) const {
  double u = 0, v = 0;
  plane_.Project(point, u, v);
  const VekISpecObject_var view = FindView();
  inView = {u, v};
  return !view || GetPointInBrokenView(view, inView, inView) == S_OK;
}

bool VekDrwFaceAnalyzer::IsInGap(const RoundFace& face) const {
  constexpr double kFar = 1e6;
  double u1 = 0, v1 = 0, u2 = 0, v2 = 0;
  plane_.Project(face.GetOrigin() - face.GetDirection() * kFar, u1, v1);
  plane_.Project(face.GetOrigin() + face.GetDirection() * kFar, u2, v2);
  const VekISpecObject_var view = FindView();
  return view && VekFindSeenOfSegment(view, {u1, v1}, {u2, v2}) == VekSeenOfSegment::kNothing;
}

VekListValVekIDrawItem_var VekDrwFaceAnalyzer::FindItems() const {
  return FindItems(face_);
}

VekListPtrVekFace VekDrwFaceAnalyzer::ListTurned(bool asSeen) const {
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  if (!face) return {};
  return face->ListTurned([&](VekFace* turned) {
    return !asSeen || turned->GetPlane() ||
           (!RoundFace::Look(turned, placement_) && !ListDrawn(turned).empty());
  });
}

VekListValVekIDrawItem_var VekDrwFaceAnalyzer::FindItems(VekFace* face) const {
  const VekIDftView_var view = view_;
  const VekIHlrView_var generated = view ? VekGetGenerated<VekIHlrView>(view) : VekIHlrView_var(view_);
  VekListPtrVekGeometry faces;
  faces.Append(face);
  const VekListValVekIDrawItem_var items =
      generated ? generated->SearchListDrawItem(&faces, link_) : VekListValVekIDrawItem_var();
  if (!piece_) return items;
  VekListValVekIDrawItem_var ofPiece;
  for (const VekIDrawItem_var& item : items) {
    VekISpecObject_var line;
    int isCut = 0;
    if (FAILED(item->GetSectionDataCut(line.Receive(), isCut)) || (line && line == piece_))
      ofPiece.Append(item);
  }
  return ofPiece;
}

std::vector<VekIDrawItem_var> VekDrwFaceAnalyzer::ListDrawn(VekFace* face) const {
  std::vector<VekIDrawItem_var> drawn;
  for (const VekIDrawItem_var& item : FindItems(face))
    if (VekDrwIsDrawn(item->GetShowMode())) drawn.push_back(item);
  return drawn;
}

// A generated item as the view shows it.
struct ShownCurve {
  VekMathPoint2D start, end, center;
  double radius = 0, arc = 0;  // of a circle, in radians
};
static std::optional<ShownCurve> Look(const VekIDrawItem_var& item) {
  ShownCurve shown;
  if (VekPCurve_var curve = item->GetGeom()) {
    VekCrvLimits limits;
    VekSurParam ends[2];
    curve->GetLimits(limits);
    curve->EvalOnSurface(limits.GetStart(), &ends[0]);
    curve->EvalOnSurface(limits.GetEnd(), &ends[1]);
    shown.start = ends[0];
    shown.end = ends[1];
    if (auto* circle = dynamic_cast<VekPCircle*>(curve.Get())) {
      shown.center = circle->GetCenter();
      shown.radius = circle->GetRadius();
      shown.arc = (limits.GetEnd() - limits.GetStart()) / shown.radius;
    }
    return shown;
  }
  // Items of polyhedral bodies have points only.
  IDMCurve2D_var points = item;
  double start[2], end[2];
  if (!points || FAILED(points->GetEndPoints(start, end))) return {};
  shown.start = {start[0], start[1]};
  shown.end = {end[0], end[1]};
  return shown;
}

// On the item, from end to end: the corners of a mesh line, or some points of a curve.
static std::vector<VekMathPoint2D> ListPoints(const VekIDrawItem_var& item) {
  std::vector<VekMathPoint2D> points;
  if (VekPCurve_var curve = item->GetGeom()) {
    const int steps = dynamic_cast<VekPLine*>(curve.Get()) ? 1 : 32;
    VekCrvLimits limits;
    curve->GetLimits(limits);
    for (int i = 0; i <= steps; ++i) {
      VekSurParam point;
      curve->EvalOnSurface(limits.GetParam(double(i) / steps), &point);
      points.push_back(point);
    }
    return points;
  }
  int count = 0;
  VekMathPoint2D* array = nullptr;
  if (FAILED(item->GetDiscretisation(0, VekMathInfinite, 0, &count, &array))) return points;
  const std::unique_ptr<VekMathPoint2D[]> corners(array);
  points.assign(array, array + count);
  return points;
}

// A kink of a zig-zag turns back at once. The end of a narrow ellipse turns as sharply, but goes on that way.
static bool IsKink(const std::vector<VekMathPoint2D>& points, std::size_t i) {
  constexpr double kSharpest = 0.5;
  auto turnAt = [&](std::size_t k) {
    if (k == 0 || k + 1 >= points.size()) return 0.0;
    const double turn = (points[k] - points[k - 1]).GetAngleTo(points[k + 1] - points[k]);
    return std::abs(turn) > kSharpest ? turn : 0;
  };
  const double turn = turnAt(i);
  return turn * turnAt(i - 1) < 0 || turn * turnAt(i + 1) < 0;
}

// A line of many corners, or a free-form one, may be a circle around the centre. Nothing when it is none. Its
// ends may lie between two corners of the whole circle, a little inside.
static std::optional<ShownCurve> LookForArc(const VekIDrawItem_var& item, const VekMathPoint2D& center,
                                            double tolerance) {
  const std::vector<VekMathPoint2D> corners = ListPoints(item);
  if (corners.empty()) return {};
  ShownCurve shown{corners.front(), corners.back(), center, 0, 0};
  double widest = 0;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    shown.radius = std::max(shown.radius, corners[i].DistanceTo(center));
    const double turn = i ? (corners[i - 1] - center).GetAngleTo(corners[i] - center) : 0;
    widest = std::max(widest, std::abs(turn));
    shown.arc += turn;
  }
  constexpr double kWidest = 0.6;  // or a straight line across the circle would be one
  if (widest > kWidest) return {};
  constexpr double kSag = 0.01;  // of the radius: where a cut runs across triangles, its corners lie inside
  if (!item->GetGeom()) tolerance += kSag * shown.radius;
  const double inside = shown.radius * (1 - std::cos(widest / 2));
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const bool isEnd = i == 0 || i + 1 == corners.size();
    if (shown.radius - corners[i].DistanceTo(center) > tolerance + (isEnd ? inside : 0)) return {};
  }
  return shown;
}

// The lower one in the view first. One that a break left out sets no limit, and the other one neither.
std::array<ShownLength::Rim, 2> VekDrwFaceAnalyzer::FindEnds(const RoundFace& face,
                                                             const VekMathLine2D& axis) const {
  const double slant = std::abs(face.GetDirection() * plane_.GetNormal());
  std::array<ShownLength::Rim, 2> rims;
  for (int i : {0, 1}) {
    const RoundFace::End end = face.GetEnds()[i];
    VekMathPoint2D center;
    if (!FindInView(face.GetOrigin() + face.GetDirection() * end.at, center))
      return {{{-VekMathInfinite, end.radius, 0}, {VekMathInfinite, end.radius, 0}}};
    rims[i] = {axis.GetParam(center), end.radius, end.radius * slant};
  }
  if (rims[0].at > rims[1].at) std::swap(rims[0], rims[1]);
  return rims;
}

static ShownLength::Place PlaceAlong(const VekMathLine2D& axis, const VekMathPoint2D& point) {
  return {axis.GetParam(point), axis.GetDirection() ^ (point - axis.GetOrigin())};
}

// Without the kinks of zig-zags.
static ShownLength::Line PlaceAlong(const VekMathLine2D& axis, const VekIDrawItem_var& item) {
  const std::vector<VekMathPoint2D> points = ListPoints(item);
  ShownLength::Line line;
  for (std::size_t i = 0; i < points.size(); ++i)
    if (i == 0 || !IsKink(points, i)) line.push_back(PlaceAlong(axis, points[i]));
  return line;
}

// Of a hole, the end nearer to the eye.
bool VekDrwFaceAnalyzer::IsMouth(const RoundFace& face, const RoundFace::SmoothRim& rim) const {
  if (IsSeenAcross(face) || !face.IsHollow()) return false;
  double beyondMiddle = -(face.GetEnds()[0].at + face.GetEnds()[1].at) / 2;
  for (const VekMathPoint& point : rim.points)
    beyondMiddle += (point - face.GetOrigin()) * face.GetDirection() / rim.points.size();
  return beyondMiddle * (face.GetDirection() * plane_.GetNormal()) > 0;
}

ShownLength::SmoothEdge VekDrwFaceAnalyzer::PlaceEdge(const RoundFace& face, const RoundFace::SmoothRim& rim,
                                                      const VekMathLine2D& axis) const {
  ShownLength::SmoothEdge edge;
  for (const VekMathPoint& point : rim.points)
    if (VekMathPoint2D inView; FindInView(point, inView)) edge.line.push_back(PlaceAlong(axis, inView));
  edge.isMouth = IsMouth(face, rim);
  edge.isOutlined = edge.isMouth && !ListDrawn(rim.continuation).empty();
  return edge;
}

bool VekDrwFaceAnalyzer::IsOfAxisOnly(VekIDrawItem& item, const RoundFace& round) const {
  const VekListPtrVekFace faces = item.GetProvFaces(0, 1);
  return std::all_of(faces.begin(), faces.end(), [&](VekFace* face) {
    const std::optional<RoundFace> other = face == face_ ? round : RoundFace::Look(face, placement_);
    return other && other->IsAbout(round);
  });
}

VekDrwFaceAnalyzer::CutThrough VekDrwFaceAnalyzer::FindCutThrough(const RoundFace& face) const {
  constexpr double kNear = 1e-3, kSliver = 0.25;  // of the radius: rims may reach a little past the half
  const VekMathVector toEye = plane_.GetNormal();
  const VekMathPoint middle =
      face.GetOrigin() + face.GetDirection() * ((face.GetEnds()[0].at + face.GetEnds()[1].at) / 2);
  for (const CutLine& cut : cuts_) {
    const VekMathVector way = cut.end - cut.start;
    const double along = (middle - cut.start) * way;
    const bool isBeside = cuts_.size() > 1 && (along < 0 || along > way.SquareNorm());
    if (isBeside || std::abs((middle - cut.start) * toEye) > kNear) continue;
    const auto [low, high] = face.GetExtent(toEye);
    if (low > -kSliver * face.GetRadius()) return kTakesAll;
    if (high < kSliver * face.GetRadius()) return kLeavesAll;
  }
  return kElsewhere;
}

// Nobody marks what is printed on a face, or the grooves and ribs of a grip.
static bool IsTrifle(const RoundFace& face, double lineWidth) {
  constexpr double kNarrow = 6;  // in lines
  return face.IsPrinted(lineWidth) || (2 * face.GetRadius() < kNarrow * lineWidth && face.IsHalfRound());
}

HRESULT VekDrwFaceAnalyzer::GetRelimitedAxis2D(VekMathLine2D& line, int&, int, VekListValVekMathPoint2D*) {
  constexpr double kHalfTurn = VekPI - 0.01;  // nobody marks the axes of rounded edges
  constexpr double kLineWidth = 0.35;         // on paper
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  if (!face) return E_FAIL;
  const std::vector<VekIDrawItem_var> items = ListDrawn(face_);
  const VekListPtrVekFace walls = face->ListWalls();
  const VekHandle<SharedOutlines> shared = SharedOutlines::Of(FindView());
  const std::vector<const SharedOutlines::Outline*> outlines =
      shared->Find(face_, VekIDftLinkableObject_var(link_), piece_);
  if (items.empty() && outlines.empty() && !walls.Size() && IsSeenAcross(*face))
    return kSeenOtherwise;  // most holes are hidden
  if (face->GetWholeTurn() < kHalfTurn) return E_FAIL;
  if (IsSeenAlong(*face)) return kSeenOtherwise;
  const double lineWidth = kLineWidth / VekGetScaleOnPaper(FindView());
  if (IsTrifle(*face, lineWidth)) return kSeenOtherwise;
  const CutThrough cut = FindCutThrough(*face);
  if (cut == kTakesAll) return kSeenOtherwise;
  VekMathPoint2D origin;
  // One side of a bore may stand at the very edge of a gap.
  if (!FindInView(face->GetOrigin(), origin) && IsInGap(*face)) return E_FAIL;

  VekMathLine2D axis(origin, VekMathVector2D(face->GetDirection() * plane_.GetFirstDirection(),
                                             face->GetDirection() * plane_.GetSecondDirection()));
  axis.SetLength(1);
  ShownLength shown(FindEnds(*face, axis), lineWidth);
  for (const RoundFace::SmoothRim& rim : face->ListSmoothRims()) shown.Add(PlaceEdge(*face, rim, axis));
  for (const SharedOutlines::Outline* outline : outlines)
    shown.Add({PlaceAlong(axis, outline->from), PlaceAlong(axis, outline->to)}, false);
  for (const VekIDrawItem_var& item : items) {
    if (shared->Has(item)) continue;
    ShownLength::Line drawn = PlaceAlong(axis, item);
    const bool goesOn = shown.IsPassedBy(drawn) && IsOfAxisOnly(*item, *face);
    shown.Add(std::move(drawn), goesOn);
  }
  // The sides of a slot's end may lie under the edges of its walls, and those of any round end in a cut along
  // its axis. Of an end that a section took away nothing is drawn, and the walls that were cut go on behind
  // it.
  const bool isDrawn = !items.empty() || !outlines.empty();
  if (cut == kLeavesAll || (isDrawn && walls.Size() && face->GetNormal() * plane_.GetNormal() > 0))
    for (VekFace* wall : walls)
      for (const VekIDrawItem_var& item : ListDrawn(wall))
        if (ShownLength::Line drawn = PlaceAlong(axis, item); shown.IsOnSide(drawn))
          shown.Add(std::move(drawn), false);
  std::optional<ShownLength::Range> range = shown.Find();
  if (!range) return kSeenOtherwise;
  PassCaps(*face, axis, *range);
  const bool isShort = range->beside > range->to - range->from;  // it might hang in the air
  if ((isShort || face->IsParted()) && !ShowsBothSides(*face, axis)) return kSeenOtherwise;
  return line.Set(axis.Eval(range->from), axis.Eval(range->to));
}

// Together with its other parts: where a cylinder is cut in four, each shows on one side at most. Edges
// across the axis may be longer than the face, and tell nothing.
bool VekDrwFaceAnalyzer::ShowsBothSides(const RoundFace& face, const VekMathLine2D& axis) const {
  constexpr double kRough = 0.02, kAcross = 0.1;  // of the radius, and of its length
  const VekHandle<SharedOutlines> shared = SharedOutlines::Of(FindView());
  std::vector<double> sides;  // how far beside the axis
  const auto look = [&](const ShownLength::Place& from, const ShownLength::Place& to) {
    if (std::abs(to.at - from.at) > kAcross * std::abs(to.beside - from.beside))
      sides.push_back((from.beside + to.beside) / 2);
  };
  VekListPtrVekFace parts = face.ListOtherParts();
  parts.Append(face_);
  for (VekFace* part : parts) {
    for (const VekIDrawItem_var& item : ListDrawn(part)) {
      const ShownLength::Line line = PlaceAlong(axis, item);
      for (std::size_t i = 1; i < line.size(); ++i) look(line[i - 1], line[i]);
    }
    for (const SharedOutlines::Outline* outline :
         shared->Find(part, VekIDftLinkableObject_var(link_), piece_))
      look(PlaceAlong(axis, outline->from), PlaceAlong(axis, outline->to));
  }
  const double near = kRough * face.GetRadius();
  return std::ranges::any_of(sides, [&](double side) {
    return side > near &&
           std::ranges::any_of(sides, [&](double other) { return std::abs(side + other) < near; });
  });
}

// Balls, roundings and hexagons at its ends have no axis of their own, and show on both sides of it. Where
// something hides the face beside them, they are left alone.
void VekDrwFaceAnalyzer::PassCaps(const RoundFace& face, const VekMathLine2D& axis,
                                  ShownLength::Range& range) const {
  constexpr double kNear = 1e-3;
  VekListPtrVekFace caps = face.ListSidesOfHeads();
  for (const RoundFace::SmoothRim& rim : face.ListSmoothRims())
    if (face.IsClosedBy(rim.continuation)) caps.Append(rim.continuation);
  for (VekFace* cap : caps) {
    double low = VekMathInfinite, high = -VekMathInfinite;
    for (const VekIDrawItem_var& item : ListDrawn(cap))
      for (const ShownLength::Place& place : PlaceAlong(axis, item)) {
        low = std::min(low, place.at);
        high = std::max(high, place.at);
      }
    if (low > range.to + kNear || high < range.from - kNear) continue;
    range = {std::min(range.from, low), std::max(range.to, high)};
  }
}

HRESULT VekDrwFaceAnalyzer::GetRadius(double& radius) {
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  if (!face) return E_FAIL;
  if (!IsSeenAlong(*face)) return kSeenOtherwise;
  radius = face->GetRadius();
  return S_OK;
}

HRESULT VekDrwFaceAnalyzer::GetCenter(VekMathPoint2D& center) {
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  return face && IsSeenAlong(*face) && FindInView(face->GetOrigin(), center) ? S_OK : E_FAIL;
}

double VekDrwFaceAnalyzer::GetReach(const VekMathVector2D& way) const {
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  if (!face) return VekMathInfinite;
  VekMathVector right, up;
  plane_.GetDirections(right, up);
  return face->GetReach(right * way.GetX() + up * way.GetY());
}

// How much of a circle is covered by arcs, from an angle on for another one. They may lie on each other.
static double CoverCircle(const std::vector<std::pair<double, double>>& arcs) {
  std::vector<std::pair<double, double>> spans;
  for (const auto& [start, arc] : arcs) {
    const double from = start - 2 * VekPI * std::floor(start / (2 * VekPI)), to = from + arc;
    spans.emplace_back(from, std::min(to, 2 * VekPI));
    if (to > 2 * VekPI) spans.emplace_back(0, std::min(to - 2 * VekPI, from));
  }
  std::sort(spans.begin(), spans.end());
  double covered = 0, reached = 0;
  for (const auto& [from, to] : spans) {
    covered += std::max(0.0, to - std::max(from, reached));
    reached = std::max(reached, to);
  }
  return covered;
}

HRESULT VekDrwFaceAnalyzer::GetAngle(double& angle, int mode) {
  VekMathPoint2D center;
  if (FAILED(GetCenter(center))) return E_FAIL;
  constexpr double kTolerance = 0.01, kSingle = 1e-6;  // lines of corners are kept in single precision
  constexpr double kRough = 2e-3;  // of the radius: edges of modelled threads are no rounder
  const std::optional<RoundFace> face = RoundFace::Look(face_, placement_);
  const double place = std::abs(center.GetX()) + std::abs(center.GetY()), radius = face->GetRadius();
  double largest = 0, widest = 0, rounding = 0;
  std::vector<std::pair<double, double>> arcs;  // of the widest circle
  VekListValVekIDrawItem_var items = FindItems(face_);
  if (mode != 0)
    for (VekFace* part : face->ListOtherParts()) items.Append(FindItems(part));
  for (const VekIDrawItem_var& item : items) {
    std::optional<ShownCurve> shown = Look(item);
    if (shown && shown->radius == 0) {
      rounding = kSingle * (place + center.DistanceTo(shown->start));
      shown = LookForArc(item, center, std::max(kTolerance, kRough * radius) + rounding);
    }
    if (!shown || shown->radius == 0 || center.DistanceTo(shown->center) > kTolerance) continue;
    const VekMathVector2D first = (shown->arc < 0 ? shown->end : shown->start) - center;
    double radius = shown->radius, arc = std::abs(shown->arc), start = std::atan2(first.GetY(), first.GetX());
    if (!item->GetGeom()) {  // or half a circle would be less than that
      start -= rounding / radius;
      arc += 2 * rounding / radius;
    }
    largest = std::max(largest, arc);
    // Arcs of a cone's other end count for themselves.
    if (radius > widest + kTolerance) {
      widest = radius;
      arcs.clear();
    }
    if (radius > widest - kTolerance) arcs.emplace_back(start, arc);
  }
  angle = mode == 0 ? std::min(largest, 2 * VekPI) : CoverCircle(arcs);
  return largest > 0 ? S_OK : E_FAIL;
}
