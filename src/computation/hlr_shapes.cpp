// The areas of faces that operators cut, each filled with the pattern of its 3D object.
#include <algorithm>

#include "computation/hlr_computer.h"
#include "computation/visible_areas.h"
#include "links/generation_context.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "visualisation/zig_zags.h"

// Hidden ones, too: what covers the border of a face may leave its middle free.
void VekDrwHLRComputer::NoteCutFaces(Record& record, int line) {
  // Called with the place of the edge's item in items_, or a negative number where it has none.
  // The face is noted in both cases, since its area may be visible even if this edge is not.
  if (!generatesPatterns_ || record.faceInfos.empty()) return;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (info && VekDrwHLRInfoTools::IsOfCut(info->code)) record.functionalFaces.push_back({face, line});
  }
}

// Each once, in the order of their finding, with the positions of its edges among the drawn lines.
static std::vector<std::pair<VekHLRFace*, std::vector<int>>> ListCutFaces(const VekDrwHLRBodyRecord& record) {
  std::vector<std::pair<VekHLRFace*, std::vector<int>>> faces;
  std::unordered_map<VekHLRFace*, std::size_t> positions;
  for (const auto& [face, line] : record.functionalFaces) {
    // faces.size() is the place that a new face is about to take, so it must be read before the
    // push_back.
    const auto [known, isNew] = positions.try_emplace(face, faces.size());
    if (isNew) faces.push_back({face, {}});
    if (line >= 0) faces[known->second].second.push_back(line);
  }
  return faces;
}

// Takes the normal at the middle of the face's parameters and turns it by both orientations. It
// must point against the sight by more than 1e-7, so faces seen edge-on drop out, as do those
// whose normal cannot be computed.
static bool IsTurnedToEye(VekHLRFace& face, const VekMathVector& sight) {
  VekMathVector normal;
  return SUCCEEDED(face.GetNormal(0.5, 0.5, normal)) &&
         normal * sight * (face.GetOrientation() * face.GetSurfaceOrientation()) < -1e-7;
}

// Where cuts end, in breakouts above all.
void VekDrwHLRComputer::NoteZigZags() {
  const double scale = VekGetScaleOnPaper(view_);
  for (const Record& record : records_)
    for (const auto& [face, line] : record.functionalFaces) {
      // Starts as something other than a zig-zag, and counts only if GetLineType succeeds.
      int lineType = 1;
      const VekIDrawItem_var item = line >= 0 ? items_[line] : VekIDrawItem_var();
      if (item && !item->IsNull() && VekDrwIsDrawn(item->GetShowMode()) &&
          SUCCEEDED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)) && lineType == kZigZagLine)
        zigZags_.Add(item->GetGeom(), scale);
    }
}

void VekDrwHLRComputer::ExtractDrawShapes() {
  if (std::all_of(records_.begin(), records_.end(),
                  [](const Record& record) { return record.functionalFaces.empty(); }))
    return;
  const std::vector<VekPCurve_var> wavyEnds = partialEdges_->ListStrokes();
  // A copy, so that emptying the threads leaves items_ alone. Their places are set to null, not
  // erased, because the faces refer to lines by position.
  std::vector<VekIDrawItem_var> lines = items_;
  for (int thread : threadLines_) lines[thread] = nullptr;  // hatching goes on below them
  // Must come before VisibleAreas is built, which is given zigZags_.
  NoteZigZags();
  VisibleAreas areas(request_.plane, *browser_, lines, wavyEnds, zigZags_);
  std::vector<std::pair<const Record*, int>> faces;
  // Faces are all added first and filled in a second loop, so areas knows the complete set before
  // it is asked for any of them. The pointers to records hold because records_ does not change in
  // between.
  for (const Record& record : records_)
    for (auto& [face, linesOfFace] : ListCutFaces(record))
      if (IsTurnedToEye(*face, sight_)) faces.emplace_back(&record, areas.Add(*face, std::move(linesOfFace)));
  for (const auto& [record, face] : faces) BuildFaceShapes(*record, areas, face);
}

// May answer null when no link can be built; BuildFaceShapes then falls back on the record's
// owner.
VekIDftLinkableObject_var VekDrwHLRComputer::LinkToBody(const Record& record) {
  VekIDftLinkableObject_var body;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(record.solid->LinkableFeature), record.owner,
                                      body.Receive());
  return body;
}

// A body with several unfilled faces is named once.
void VekDrwHLRComputer::AddName(const Record& record, VekListValVekUnicodeString& names) {
  const VekUnicodeString name = GetNodeName(record.owner);
  if (!names.Locate(name)) names.Append(name);
}

// One that cannot be filled costs no other face its pattern.
void VekDrwHLRComputer::BuildFaceShapes(const Record& record, VisibleAreas& areas, int face) {
  try {
    const VekIDftLinkableObject_var body =
        feature_->GetGenShapesOnBodiesMode() ? LinkToBody(record) : VekIDftLinkableObject_var();
    const VekIDftLinkableObject_var object = body ? body : record.owner;
    // The switch fills the whole face without looking for what is visible of it. Otherwise a face
    // may yield several areas, each a shape of its own, or none and so no shape.
    const std::vector<VisibleAreas::Area> found =
        Switch::DRW_BREAKOUT_HATCHING_R13 ? std::vector{areas.GetWhole(face)} : areas.Find(face);
    for (const VisibleAreas::Area& area : found)
      factory_->CreateDrawShapeInView(static_cast<int>(area.pointCounts.size()), area.pointCounts.data(),
                                      area.coordinates.data(), 0, 0, object, view_, 0);
  } catch (const VekErrorPtr<VekError>&) {
    // The error ends here: the trace notes it, the name is kept in unfilled_, and the loop in
    // ExtractDrawShapes goes on with the next face.
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::BuildFaceShapes -----> Face sans motif");
    AddName(record, unfilled_);
  }
}
