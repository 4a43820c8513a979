// The areas of faces that operators cut, each filled with the pattern of its 3D object.
#include <algorithm>

#include "computation/hlr_computer.h"
#include "computation/visible_areas.h"
#include "platform/drafting/link_services.h"
#include "startup/switches.h"
#include "startup/traces.h"

static bool IsCutFace(int code) {
  using Tools = VekDrwHLRInfoTools;
  return code == Tools::kSectionFace || code == Tools::kSection || code == Tools::kBreakout ||
         code == Tools::kBox3D;
}

// Hidden ones, too: what covers the border of a face may leave its middle free.
void VekDrwHLRComputer::NoteCutFaces(Record& record, int line) {
  if (!generatesPatterns_ || record.faceInfos.empty()) return;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? FindInfoOfFace(record, *face) : nullptr;
    if (info && IsCutFace(info->code)) record.functionalFaces.push_back({face, line});
  }
}

void VekDrwHLRComputer::ExtractDrawShapes() {
  if (std::all_of(records_.begin(), records_.end(),
                  [](const Record& record) { return record.functionalFaces.empty(); }))
    return;
  std::vector<VekPCurve_var> wavyEnds;
  for (const auto& [item, record] : partialEdges_)
    if (VekPSpline_var spline = item->GetGeom()) wavyEnds.push_back(spline);
  std::vector<VekIDrawItem_var> lines = items_;
  for (int thread : threadLines_) lines[thread] = nullptr;  // hatching goes on below them
  const VisibleAreas areas(request_.plane, *browser_, lines, wavyEnds);

  for (const Record& record : records_) {
    std::vector<std::pair<VekHLRFace*, std::vector<int>>> faces;  // in the order of their finding
    std::unordered_map<VekHLRFace*, std::size_t> positions;
    for (const Record::CutEdge& edge : record.functionalFaces) {
      const auto [known, isNew] = positions.try_emplace(edge.face, faces.size());
      if (isNew) faces.push_back({edge.face, {}});
      if (edge.line >= 0) faces[known->second].second.push_back(edge.line);
    }
    for (const auto& [face, linesOfFace] : faces) BuildFaceShapes(record, *face, linesOfFace, areas);
  }
}

VekIDftLinkableObject_var VekDrwHLRComputer::GetObjectToFill(const Record& record) const {
  VekIDftLinkableObject_var body;
  if (feature_->GetGenShapesOnBodiesMode())
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(record.solid->LinkableFeature), record.owner,
                                        body.Receive());
  return body ? body : record.owner;
}

static bool IsTurnedToEye(VekHLRFace& face, const VekMathVector& sight) {
  VekMathVector normal;
  return SUCCEEDED(face.GetNormal(0.5, 0.5, normal)) &&
         normal * sight * (face.GetOrientation() * face.GetSurfaceOrientation()) < -1e-7;
}

// One that cannot be filled costs no other face its pattern.
void VekDrwHLRComputer::BuildFaceShapes(const Record& record, VekHLRFace& face,
                                        const std::vector<int>& linesOfFace, const VisibleAreas& areas) {
  if (!IsTurnedToEye(face, sight_)) return;
  try {
    const VekIDftLinkableObject_var object = GetObjectToFill(record);
    const std::vector<VisibleAreas::Area> found = Switch::DRW_BREAKOUT_HATCHING_R13
                                                      ? std::vector{areas.FindWhole(face)}
                                                      : areas.Find(face, linesOfFace);
    for (const VisibleAreas::Area& area : found)
      factory_->CreateDrawShapeInView(static_cast<int>(area.pointCounts.size()), area.pointCounts.data(),
                                      area.coordinates.data(), 0, 0, object, view_, 0);
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::BuildFaceShapes -----> Face sans motif");
  }
}
