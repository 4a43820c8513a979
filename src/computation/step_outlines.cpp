/*
 * Collects the lines of a pass that lie at a step, a bend or an end of the profile, and then gives
 * them their final look: an outline where cut material ends, the look of the section where it goes
 * on. AddEdge must have seen all edges before Draw, because the split of a line depends on the cut
 * faces on both sides of it. The records are kept by address and must live until then.
 */
#include "computation/step_outlines.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "computation/cut_edges.h"
#include "computation/edge_dressup.h"
#include "computation/line_pieces.h"
#include "computation/remove_item.h"
#include "platform/hidden_line/exact.h"
#include "platform/polyhedral/body.h"
#include "platform/sketch/curves.h"

StepOutlines::StepOutlines(const SectionProfile& section, const VekMathPlane& view)
    : section_(section), view_(view), steps_(section, view) {}

// The box is in the coordinates of the body, so the caller applies the placement. The centre only
// has to show on which side of the step the face lies.
static VekMathPoint FindMiddle(const VekDrwHLRBodyRecord& record, const VekHLRFace& face) {
  VekMathBox box;
  if (VekFace* exact = face.Get3DFace()) {
    exact->GetBoundingBox(box);
  } else {
    const std::vector<VekMathPoint>& points = record.solid->PolyBody->GetPolyBody()->GetPoints();
    for (const VekPolyTriangle& triangle : face.GetPolyFace()->GetTriangles())
      for (int corner : triangle) box.AddPoint(points[corner]);
  }
  return box.GetCenter();
}

// Between its planes a section makes faces that are seen edge-on. Where a cut face ends, a wall of the body
// may stand as well.
StepOutlines::Edge StepOutlines::Examine(const VekDrwHLRBodyRecord& record,
                                         const VekHLRResultBrowser& browser) const {
  Edge edge;
  if (record.faceInfos.empty()) return edge;
  const VekHLRFace* cut = nullptr;
  for (int i = 1; i <= browser.GetNbFaces(); ++i) {
    VekHLRFace* face = browser.GetFace(i);
    const VekDrwHLRBodyRecord::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !ShowsMaterial(info->maker)) continue;
    // A face seen edge-on is a wall: it marks the line as made by the section only if the section
    // made that face, not the model. Any other face that shows material is the cut one, but it is
    // handed out only after all points of the edge have proved to lie on the line.
    if (!IsSeenEdgeOn(*face, -view_.GetNormal()))
      cut = face;
    else if (info->maker == FaceMaker::kSection)
      edge.isOfStep = true;
  }
  double* coordinates = nullptr;
  int count = 0;
  if (!cut || FAILED(browser.GetPoints2D(coordinates, count))) return edge;
  const std::unique_ptr<double[]> xy(coordinates);
  if (count < 2) return edge;
  edge.from = {xy[0], xy[1]};
  edge.to = {xy[2 * count - 2], xy[2 * count - 1]};
  // The edge of a bore may begin and end there.
  for (int i = 1; i < count; ++i)
    if (!steps_.FindSegment(edge.from, {xy[2 * i], xy[2 * i + 1]})) return edge;
  edge.cut = cut;
  return edge;
}

bool StepOutlines::LiesAtStep(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) const {
  const Edge edge = Examine(record, browser);
  return edge.isOfStep || edge.cut;
}

void StepOutlines::AddEdge(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser, int line) {
  const Edge edge = Examine(record, browser);
  if (edge.isOfStep && line >= 0) lines_.push_back({line, &record, false});
  if (!edge.cut) return;
  // A line is noted once. If the section made the edge, that was done above, even when a cut face
  // ends there as well.
  if (!edge.isOfStep && line >= 0) lines_.push_back({line, &record, true});
  double x = 0, y = 0;
  view_.Project(record.placement * FindMiddle(record, *edge.cut), x, y);
  // Of an unfolded section each piece has a record of its own.
  steps_.AddEdge(record.owner.Get(), {x, y}, edge.from, edge.to);
}

namespace {
struct Ends {
  VekMathPoint2D from, to;
};
}  // namespace

static std::optional<Ends> FindEnds(const IDMCurve2D_var& line) {
  double range[2], points[4];
  if (!line || FAILED(line->GetParamRange(&range[0], &range[1])) ||
      FAILED(line->EvalPoints(2, range, points)))
    return std::nullopt;
  return Ends{{points[0], points[1]}, {points[2], points[3]}};
}

void StepOutlines::Name(VekIDrawItem& item, int segment) const {
  if (!segment) return;
  // At the end of the profile the number is one more than there are segments. With three segments,
  // 4 takes the line of the third, but is stored as 4.
  const int last = static_cast<int>(section_.segments.size());
  item.SetSectionData(section_.segments[std::min(segment, last) - 1].line);
  item.SetOperatorSegmentNumber(segment);
}

void StepOutlines::Draw(LinePieces& lines, const EdgeDressup& dressup) {
  // Taking the list out leaves lines_ empty for the next pass.
  for (const auto& [line, record, isOfModel] : std::exchange(lines_, {})) {
    const VekIDrawItem_var item = lines.GetItems()[line];
    if (item->IsNull() || VekDrwIsHiddenLine(item->GetShowMode())) continue;
    const std::optional<Ends> ends = FindEnds(item);
    if (!ends) continue;
    if (!isOfModel || !item->GetProvFaces(0, 0).Size()) Name(*item, steps_.FindSegment(ends->from, ends->to));
    if (section_.type == VekSectionFacesOnly && isOfModel) continue;  // it looks as it should
    auto dress = [&](VekIDrawItem& piece, bool goesOn) {
      // A line made by the section starts with the look of the section, an edge of the model with
      // that of an outline. Only the opposite answer needs a change.
      if (goesOn == !isOfModel) return;  // it looks like that already
      if (goesOn) return dressup.MakeLookLikeSection(piece, *record);
      if (piece.GetShowMode() == VekDrwNotDrawn) piece.SetShowMode(VekDrwVisible);
      dressup.MakeLookLikeSolid(piece, *record);
    };
    const std::vector<SectionSteps::Piece> pieces = steps_.Split(ends->from, ends->to);
    // Lines at the ends of the profile stop here: they can be named, but there is no step at which
    // to split them.
    if (pieces.empty()) continue;
    // What is drawn of a mesh cannot be shortened.
    const bool staysInPart = pieces.size() == 1 || item->GetGeom();
    // staysInPart counts as 0 or 1, so when the item keeps the first piece, new lines begin with
    // the second. For three pieces an item with geometry gets two new lines; one without gets
    // three and is then removed.
    for (std::size_t i = staysInPart; i < pieces.size(); ++i)
      if (const VekIDrawItem_var added = lines.Add(line, pieces[i].from, pieces[i].to))
        dress(*added, pieces[i].goesOn);
    if (!staysInPart) {
      RemoveItem(item);
      continue;
    }
    if (pieces.size() > 1) lines.Shorten(line, pieces[0].from, pieces[0].to);
    dress(*item, pieces[0].goesOn);
  }
}
