/*
 * Finds the axis or centre that neighbouring faces of a body have in common, as one line in the
 * view. AnalyseFaceAndNeighbours walks from face to face, AnalyseFace asks an analyzer about each,
 * and AddAxis or AddCircle extends the line or refuses. The Done sets come from the caller and
 * carry over from walk to walk, so that settled faces are not looked at again. IsInFrame drops
 * axes of which nothing lies in the part shown, and the section supplies its cuts and profile ends
 * to the analyzer.
 */
#include "dressup/face_analysis.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "dressup/line_of_sight.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/topology.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/sketches.h"

namespace {

using Kind = VekDrwDressUpContext::Kind;

// The one failure to find an axis after which AnalyseFace goes on to look for a centre.
constexpr HRESULT kSeenAlongAxis = 0x40202;
constexpr int kTakesFarthestEnd = 5018002;
constexpr int kQuickDetailsFollowSection = 5018006;

// What to look for on a face that was reached before; nothing when all is known.
std::optional<Kind> ChooseKind(Kind wanted, VekFace* face, const VekDrwDressUpContext::Done& done) {
  // A face may be settled for one kind and open for the other. If the walk is undecided and the
  // centre is settled, only the axis is still looked for.
  const bool axis = done.axis.Has(face), center = done.center.Has(face);
  if (wanted == VekDrwDressUpContext::kAxis) return axis ? std::nullopt : std::optional(wanted);
  if (wanted == VekDrwDressUpContext::kCenter) return center ? std::nullopt : std::optional(wanted);
  if (axis && center) return std::nullopt;
  if (center) return VekDrwDressUpContext::kAxis;
  return axis ? VekDrwDressUpContext::kCenter : wanted;
}

// `end`, or one of the two points when it lies beyond the end as seen from `other`.
VekMathPoint2D FarthestEnd(const VekMathPoint2D& end, const VekMathPoint2D& other, const VekMathPoint2D& a,
                           const VekMathPoint2D& b, int generationVersion) {
  // A negative product with this vector means a point lies outwards of the end. With end 0, other
  // 10, a at -2 and b at -5, both are beyond and b is taken as the farther one. Before that
  // version b wins whenever it is beyond, even if a is farther.
  const VekMathVector2D inwards = other - end;
  const bool aBeyond = (a - end) * inwards < 0, bBeyond = (b - end) * inwards < 0;
  if (aBeyond && bBeyond && generationVersion >= kTakesFarthestEnd) return (b - a) * inwards >= 0 ? a : b;
  if (bBeyond) return b;
  return aBeyond ? a : end;
}

}  // namespace

CutBy FindCutBy(const VekDrwSolStruct& solid) {
  // A record with the excluded flag is cut by neither boxes nor section, whatever else it
  // inhibits.
  const bool isCut = !(solid.Flags & VekDrwSolStruct::kExcluded);
  return {isCut && !solid.Inhibits(VekDftGen3DBox), isCut && !solid.Inhibits(VekDftGenSection),
          solid.ProfileElement};
}

// Whether the line of sight through the point meets what a 3D box leaves of the model.
static bool ShowsThrough(const VekIDftGenBox3D_var& box, const VekMathPoint& point,
                         const VekMathVector& sight) {
  int type = 0, mode = 0;
  VekMathPoint corner, ends[3];
  // A box whose type or corners cannot be read, or whose type is not 0, hides nothing: the line is
  // kept rather than lost.
  return FAILED(box->GetClippingTypeAndMode(type, mode)) || type != 0 ||
         FAILED(box->GetCuboidPoints(&corner, &ends[0], &ends[1], &ends[2], 1)) ||
         MeetsCuboid({corner, {ends[0] - corner, ends[1] - corner, ends[2] - corner}}, point, sight);
}

bool IsInFrame(const VekMathLine2D& line, const VekIView_var& view, const ViewRequest& request, CutBy cutBy) {
  constexpr int kSteps = 64;
  const ViewRegion* region =
      request.detail && !request.detail->region.IsEmpty() ? &request.detail->region : nullptr;
  std::vector<VekIDftGenBox3D_var> boxes;
  for (const VekIDftGenBox3D_var box : request.operators3D)
    if (box && cutBy.boxes) boxes.push_back(box);
  const bool mayEnd = cutBy.section && request.section && !request.section->spansModel;
  // Without a region, a box or a section that ends within the model nothing can cut the line off,
  // and the sampling is spared.
  if (!region && boxes.empty() && !mayEnd) return true;
  const VekMathVector sight = request.plane.GetNormal();
  const VekDftGenCoordConvertor convertor(view);
  const std::vector<VekMathLine2D> cuts =
      mayEnd ? ListShownCuts(*request.section, cutBy.line, convertor) : std::vector<VekMathLine2D>();
  // Tests 65 points, both ends included. One point that meets all limits at once is enough; limits
  // met at different points do not add up.
  for (int i = 0; i <= kSteps; ++i) {
    VekMathPoint2D point = line.Eval(double(i) / kSteps);
    GetPointInUnbreakView(view, point, point);
    VekMathPoint inSpace;
    double u = 0, v = 0;
    // A point that cannot be brought to space counts as shown, so that the line stays.
    if (FAILED(convertor.ViewToSpace(point, inSpace))) return true;
    if (region) region->plane.Project(inSpace, u, v);
    if ((!region || region->Keeps({u, v})) && IsInLineWithCut(cuts, point) &&
        std::all_of(boxes.begin(), boxes.end(),
                    [&](const VekIDftGenBox3D_var& box) { return ShowsThrough(box, inSpace, sight); }))
      return true;
  }
  return false;
}

VekDrwDressUpContext::VekDrwDressUpContext(const VekIView_var& view, const ViewRequest& request,
                                           const VekIDftLinkableObject_var& link,
                                           const VekDrwSolStruct* solid)
    : view_(view),
      generated_(FindViewFeature(view)),
      request_(request),
      tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view)),
      link_(link),
      solid_(solid) {}

VekDrwDressUpContext::Items VekDrwDressUpContext::FindItems(VekFace* face) const {
  VekDrwFaceAnalyzer analyzer(face, request_.plane, view_, link_, nullptr);
  analyzer.KeepToPiece(piece_);
  return analyzer.FindItems();
}

VekDrwFaceAnalyzer VekDrwDressUpContext::Look(VekFace* face, const VekMathTransformation* transformation) {
  // Worked out at the first look and kept, as the request does not change during the life of the
  // context.
  if (!quickDetailIndicator_) quickDetailIndicator_ = GetQuickDetailIndicator();
  VekDrwFaceAnalyzer analyzer(face, request_.plane, view_, link_, transformation, *quickDetailIndicator_);
  analyzer.KeepToPiece(piece_);
  analyzer.SetCuts(ListCuts());
  return analyzer;
}

std::vector<VekDrwFaceAnalyzer::CutLine> VekDrwDressUpContext::ListCuts() const {
  std::vector<VekDrwFaceAnalyzer::CutLine> cuts;
  // A record that the section leaves whole has no cuts. Without a record all cutting segments
  // count.
  if (!request_.section || (solid_ && !FindCutBy(*solid_).section)) return cuts;
  for (const SectionSegment& segment : request_.section->segments)
    if (segment.cuts) cuts.push_back({segment.unfolding * segment.start, segment.unfolding * segment.end});
  return cuts;
}

bool VekDrwDressUpContext::IsFullCircle(double arc) {
  // Half a turn less the tolerance, which is converted from degrees. With a tolerance of 0.5
  // degrees an arc of 179.5 would pass. It is computed once, at the first call.
  static const double smallest =
      VekPI - VekDftGenEScaleServices::GetNewDftGenTolerance(4, VekAngleTolerance) * VekPI / 180;
  return arc >= smallest;
}

bool VekDrwDressUpContext::IsFullCircle(VekDrwFaceAnalyzer& analyzer) {
  double angle = 0;
  if (analyzer.GetAngle(angle, 0) != S_OK) return false;
  // The second angle is asked only when the first is too small; either one is enough.
  return IsFullCircle(angle) || (analyzer.GetAngle(angle, 1) == S_OK && IsFullCircle(angle));
}

FaceSet VekDrwDressUpContext::AnalyseFaceAndNeighbours(VekFace* first, const Items& itemsOfFirst, Done& done,
                                                       std::optional<VekMathLine2D>& line, Kind& kind,
                                                       const VekMathTransformation* transformation) {
  FaceSet visited;
  std::deque<VekFace*> queue{first};
  while (!queue.empty()) {
    VekFace* face = queue.front();
    queue.pop_front();
    // The first face is looked at even if it is in the Done sets. Others may stand in the queue
    // several times, and the sets sort out the repeats here.
    std::optional<Kind> wanted = face == first ? std::optional(kind) : ChooseKind(kind, face, done);
    // A face that fails ends the walk in its direction: it is not reported and its neighbours are
    // not queued. Its kind was only tried on a copy, so an undecided walk stays undecided until a
    // face succeeds.
    if (!face || !wanted || FAILED(AnalyseFace(face, done, line, *wanted, transformation))) continue;
    if (kind == kUndecided) kind = *wanted;
    done.AddToBoth(face);
    visited.Add(face);
    for (const VekIDrawItem_var& item : face == first ? itemsOfFirst : FindItems(face))
      for (VekFace* neighbour : item->GetProvFaces(0, 1))
        if (neighbour && neighbour != face && !done.axis.Has(neighbour) && !done.center.Has(neighbour))
          queue.push_back(neighbour);
  }
  return visited;
}

HRESULT VekDrwDressUpContext::AnalyseFace(VekFace* face, Done& done, std::optional<VekMathLine2D>& line,
                                          Kind& kind, const VekMathTransformation* transformation) {
  VekDrwFaceAnalyzer analyzer = Look(face, transformation);
  VekMathLine2D axis;
  double radius = 0;
  if (kind != kCenter) {
    VekListValVekMathPoint2D profile = GetProfileSegmentPoints();
    int mode = 1;
    const HRESULT rc = analyzer.GetRelimitedAxis2D(axis, mode, request_.version, &profile);
    if (rc == S_OK) {
      // An axis out of the frame settles the face for both kinds, so no centre is tried instead.
      if (!IsInFrame(axis, view_, request_, solid_ ? FindCutBy(*solid_) : CutBy())) {
        done.AddToBoth(face);
        return E_FAIL;
      }
      kind = kAxis;
      // When the axis does not go with the line, the face stays out of the Done sets and can start
      // a walk of its own.
      return AddAxis(axis, line);
    }
    if (kind == kAxis) {
      done.axis.Add(face);
      // Other results, such as an axis seen end-on, leave the face open for a later search for its
      // centre.
      if (rc == E_FAIL || rc == S_FALSE) done.center.Add(face);
      return E_FAIL;
    }
    if (rc != kSeenAlongAxis) {
      done.AddToBoth(face);
      return E_FAIL;
    }
  }
  if (const HRESULT rc = analyzer.GetRadius(radius); rc != S_OK) {
    done.center.Add(face);
    // When only a centre was wanted, the face may stay open for an axis.
    if (kind == kUndecided || rc == E_FAIL || rc == S_FALSE) done.axis.Add(face);
    return E_FAIL;
  }
  VekMathPoint2D center;
  if (!IsFullCircle(analyzer) || analyzer.GetCenter(center) != S_OK) {
    done.AddToBoth(face);
    return E_FAIL;
  }
  kind = kCenter;
  return AddCircle(center, radius, line);
}

// The line grows over the new axis when both are about the same one.
HRESULT VekDrwDressUpContext::AddAxis(const VekMathLine2D& axis, std::optional<VekMathLine2D>& line) const {
  if (!line) {
    line = axis;
    return S_OK;
  }
  // Parallel is not enough: the new axis must also lie on the line, within the tolerance.
  if (!axis.GetDirection().IsParallel(line->GetDirection()) ||
      line->DistanceTo(axis.GetOrigin()) > tolerance_)
    return E_FAIL;
  // Both old ends are copied first, as each new end is judged against the old opposite one. A line
  // from 0 to 10 and an axis from 8 to 15 give 0 to 15; an axis from 3 to 7 changes nothing.
  const VekMathPoint2D start = line->GetOrigin(), end = line->Eval(1), a = axis.GetOrigin(), b = axis.Eval(1);
  line->Set(FarthestEnd(start, end, a, b, request_.version), FarthestEnd(end, start, a, b, request_.version));
  return S_OK;
}

HRESULT VekDrwDressUpContext::AddCircle(const VekMathPoint2D& center, double radius,
                                        std::optional<VekMathLine2D>& line) const {
  if (!line) {
    // The direction has no meaning here, only origin and length count. Radii 5, 8 and 3 about one
    // centre leave a length of 8.
    line = VekMathLine2D(center, VekMathVector2D(radius, 0));
    return S_OK;
  }
  if (line->GetOrigin().DistanceTo(center) > tolerance_) return E_FAIL;
  line->SetLength(std::max(line->GetLength(), radius));
  return S_OK;
}

// ---- Sections ----

VekListValVekMathPoint2D VekDrwDressUpContext::GetProfileSegmentPoints() const {
  if (!solid_ || !request_.section || !request_.section->IsUnfolded()) return {};
  const SectionSegment* segment = request_.section->Find(solid_->ProfileElement);
  if (!segment) return {};
  const VekDftGenCoordConvertor convertor(request_.section->section->GetCalloutView());
  VekListValVekMathPoint2D points;
  for (const VekMathPoint& end : {segment->start, segment->end}) {
    VekMathPoint2D point;
    // An end that cannot be converted is left out, so the list may hold fewer than two points.
    if (SUCCEEDED(convertor.SpaceToView(segment->unfolding * end, point))) points.Append(point);
  }
  return points;
}

int VekDrwDressUpContext::GetQuickDetailIndicator() const {
  if (request_.version < kQuickDetailsFollowSection || !request_.section || !request_.detail ||
      !request_.detail->isQuick || !request_.detail->detail->GetCalloutView())
    return VekSectionAsDrawn;
  return request_.section->unfolding;
}
