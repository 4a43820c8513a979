/*
 * Gathers the cut faces beside the edges of a view and in the end fills what is visible of them
 * with areas. AddEdge and AddPiece collect pairs of face and line; Make sorts them by body, notes
 * the zig-zag lines, joins the pairs into faces and creates the areas. The line numbers are
 * positions in the list later given to Make, so that list must keep its order; a negative number
 * stands for an edge without a line.
 */
#include "computation/cut_face_areas.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "interfaces/early_objects.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "visualisation/zig_zags.h"

CutFaceAreas::CutFaceAreas(const VekIView_var& view, const VekMathPlane& plane)
    : view_(view), feature_(FindViewFeature(view)), plane_(plane) {}

// Hidden ones, too: what covers the border of a face may leave its middle free.
void CutFaceAreas::AddEdge(const Record& record, const VekHLRResultBrowser& browser, int line) {
  if (record.faceInfos.empty()) return;
  for (int i = 1; i <= browser.GetNbFaces(); ++i) {
    VekHLRFace* face = browser.GetFace(i);
    const Record::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (info && ShowsMaterial(info->maker)) edges_.push_back({&record, face, line});
  }
}

void CutFaceAreas::AddPiece(int line, int piece) {
  // The count is taken beforehand so that new entries are not visited, and the edge is copied
  // because adding may move the whole vector.
  const std::size_t count = edges_.size();
  for (std::size_t i = 0; i < count; ++i)
    if (Edge edge = edges_[i]; edge.line == line) {
      edge.line = piece;
      edges_.push_back(edge);
    }
}

// Where cuts end, in breakouts above all.
void CutFaceAreas::NoteZigZags(const std::vector<VekIDrawItem_var>& lines) {
  const double scale = VekGetScaleOnPaper(view_);
  for (const Edge& edge : edges_) {
    int lineType = 1;
    // An edge without a line gets a null item, which the test below passes over like a hidden one.
    const VekIDrawItem_var item = edge.line >= 0 ? lines[edge.line] : VekIDrawItem_var();
    if (item && !item->IsNull() && VekDrwIsDrawn(item->GetShowMode()) &&
        SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)) && lineType == kZigZagLine)
      zigZags_.Add(item->GetGeom(), scale);
  }
}

// Each once, in the order of their finding, with the positions of its edges among the lines.
std::vector<CutFaceAreas::Face> CutFaceAreas::ListFaces() const {
  std::vector<Face> faces;
  std::unordered_map<VekHLRFace*, std::size_t> positions;
  // The first sight of a face fixes its position, later ones just add their lines: A with 3, B
  // with -1 and A with 7 give A with 3 and 7, then B with none.
  for (const auto& [record, face, line] : edges_) {
    const auto [known, isNew] = positions.try_emplace(face, faces.size());
    if (isNew) faces.push_back({record, face, {}});
    if (line >= 0) faces[known->second].lines.push_back(line);
  }
  return faces;
}

// A section cut leaves skins, which have no outside: how they lie depends on which way the profile was drawn.
bool CutFaceAreas::IsTurnedToEye(const Face& face) const {
  VekMathVector normal;
  if (FAILED(face.face->GetNormal(0.5, 0.5, normal))) return false;
  // The surface normal is corrected by both orientations, so for values of 1 and -1 being reversed
  // twice cancels out. The small limit below drops faces seen edge-on.
  const double toEye =
      normal * plane_.GetNormal() * (face.face->GetOrientation() * face.face->GetSurfaceOrientation());
  return (face.record->Is(Record::kSolidSection) ? std::abs(toEye) : toEye) > 1e-7;
}

std::vector<const CutFaceAreas::Record*> CutFaceAreas::Make(const VekHLRResultBrowser& browser,
                                                            const std::vector<VekIDrawItem_var>& lines,
                                                            const std::vector<VekPCurve_var>& strokes) {
  std::vector<const Record*> unfilled;
  if (edges_.empty()) return unfilled;
  // Lines of fillets come last, but areas in the order of the bodies.
  std::stable_sort(edges_.begin(), edges_.end(), [](const Edge& a, const Edge& b) {
    // A stable sort keeps the edges of one body in the order in which they were added, and with
    // them the order of its faces.
    return a.record->managerIndex < b.record->managerIndex;
  });
  NoteZigZags(lines);
  std::vector<VekIDrawItem_var> borders = lines;
  // Emptied, not erased: the edges refer to lines by position. NoteZigZags has already read the
  // full list, so zig-zags among these lines still count.
  for (int line : passedOver_) borders[line] = nullptr;
  VisibleAreas areas(plane_, browser, borders, strokes, zigZags_);
  std::vector<std::pair<const Record*, int>> faces;
  for (Face& face : ListFaces())
    if (IsTurnedToEye(face)) faces.emplace_back(face.record, areas.Add(*face.face, std::move(face.lines)));
  // From here the local list of faces is enough. Clearing before the filling means that the next
  // Make starts afresh even if an error of another kind leaves this one.
  edges_.clear();
  for (const auto& [record, face] : faces) {
    try {
      Fill(*record, Switch::DRW_BREAKOUT_HATCHING_R13 ? std::vector{areas.GetWhole(face)} : areas.Find(face));
    } catch (const VekErrorPtr<VekError>&) {  // it costs no other face its pattern
      Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::BuildFaceShapes -----> Face sans motif");
      // Entered once for each face that fails, so a body may appear several times in the result.
      unfilled.push_back(record);
    }
  }
  return unfilled;
}

void CutFaceAreas::Fill(const Record& record, const std::vector<VisibleAreas::Area>& areas) const {
  const VekIDftLinkableObject_var body =
      feature_->GetGenShapesOnBodiesMode() ? record.MakeLink() : VekIDftLinkableObject_var();
  // The areas hang on the body when the view asks for that and a link can be made, otherwise on
  // the owner.
  const VekIDftLinkableObject_var object = body ? body : record.owner;
  const VekIDrwHLREltFactory_var factory = feature_;
  for (const VisibleAreas::Area& area : areas)
    factory->CreateDrawShapeInView(static_cast<int>(area.pointCounts.size()), area.pointCounts.data(),
                                   area.coordinates.data(), 0, 0, object, view_, 0);
}
