/*
 * Tells how an edge of a hidden line result lies to the cut faces of its body. The functions take
 * the record of the body and a browser standing on the edge, and look up in the record what made
 * the faces beside it. LiesBetweenPieces instead compares the edge's points in the view with the
 * ends of a segment of an unfolded section.
 */
#include "computation/cut_edges.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/hidden_line/exact.h"

// A line in the middle of a face, which a solid has from no edge of its own: there a cut only touched it.
static bool IsTraceOfCut(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) {
  VekEdge* edge = browser.Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  if (!edge || !body || record.GetBodyDimension() != 3) return false;
  const VekListPtrVekGeometry ancestors = record.GetAncestors(edge);
  // An ancestor that belongs to the solid's body makes this an edge of its own. With no ancestors
  // at all it counts as a trace.
  return std::none_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekEdge_var own = ancestor;
    return own && body->BelongsTo(own);
  });
}

CutAtEdge FindCutAtEdge(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) {
  constexpr double kParallel = 1e-6;
  if (record.faceInfos.empty()) return CutAtEdge::kNone;
  if (!browser.GetNbFaces()) return IsTraceOfCut(record, browser) ? CutAtEdge::kGoesOn : CutAtEdge::kNone;
  std::vector<VekMathVector> normals;
  bool isAllCut = true;
  for (int i = 1; i <= browser.GetNbFaces(); ++i) {
    VekHLRFace* face = browser.GetFace(i);
    const VekDrwHLRBodyRecord::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !ShowsMaterial(info->maker))
      isAllCut = false;
    else
      face->GetNormal(0.5, 0.5, normals.emplace_back());
  }
  // The cross product vanishes for parallel normals, whether they point the same way or opposite
  // ways. This comes before the other answers, so one such pair decides even if a further face is
  // no cut.
  for (std::size_t i = 1; i < normals.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      if ((normals[i] ^ normals[k]).Norm() < kParallel) return CutAtEdge::kGoesOn;
  if (normals.empty()) return CutAtEdge::kNone;
  // Two cut faces at a right angle and no other face meet; a cut face beside an ordinary one, or
  // alone, ends.
  return isAllCut && normals.size() > 1 ? CutAtEdge::kMeet : CutAtEdge::kEnds;
}

bool IsSeenEdgeOn(const VekHLRFace& face, const VekMathVector& sight) {
  constexpr double kLeastSine = 1e-4;
  VekMathVector normal;
  // For unit vectors the product is the sine of the angle between the sight and the face; the
  // limit is about 0.006 degrees.
  return SUCCEEDED(face.GetNormal(0.5, 0.5, normal)) && std::abs(normal * sight) < kLeastSine;
}

bool LiesAtBorder(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser,
                  const VekMathVector& sight) {
  for (int i = 1; i <= browser.GetNbFaces(); ++i) {
    VekHLRFace* face = browser.GetFace(i);
    const VekDrwHLRBodyRecord::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (info && info->maker != FaceMaker::kSection && ShowsMaterial(info->maker) &&
        IsSeenEdgeOn(*face, sight))
      return true;
  }
  return false;
}

const SectionSegment* FindPieceOfSection(const VekDrwHLRBodyRecord& record, const ViewRequest& request) {
  return request.section && request.section->IsUnfolded()
             ? request.section->Find(record.solid->ProfileElement)
             : nullptr;
}

bool LiesBetweenPieces(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser,
                       const ViewRequest& request) {
  constexpr double kAtEnd = 1e-4;
  const SectionSegment* segment = FindPieceOfSection(record, request);
  double* coordinates = nullptr;
  int count = 0;
  if (!segment || FAILED(browser.GetPoints2D(coordinates, count))) return false;
  const std::unique_ptr<double[]> owned(coordinates);
  // An edge with more than two points is not taken for a straight border between pieces.
  if (count != 2) return false;
  const VekMathVector along = segment->unfolding * (segment->end - segment->start);
  double alongU = 0, alongV = 0, u = 0, v = 0;
  request.plane.Project(request.plane.GetOrigin() + along, alongU, alongV);
  const double length = std::hypot(alongU, alongV);
  auto liesAt = [&](const VekMathPoint& end) {
    request.plane.Project(segment->unfolding * end, u, v);
    // Gives the distance along the segment's direction times its length, which is why the limit is
    // multiplied by the length as well. Both points must lie at the end, so the edge has to run
    // across the segment.
    auto distance = [&](const double* xy) { return (xy[0] - u) * alongU + (xy[1] - v) * alongV; };
    return std::abs(distance(coordinates)) < kAtEnd * length &&
           std::abs(distance(coordinates + 2)) < kAtEnd * length;
  };
  const std::vector<SectionSegment>& all = request.section->segments;
  // The outer ends of the first and last segments have no neighbour and do not count. A segment
  // seen along its own direction has length 0 in the view and gives no answer.
  return length > 0 && ((segment != &all.front() && liesAt(segment->start)) ||
                        (segment != &all.back() && liesAt(segment->end)));
}
