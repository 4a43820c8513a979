// Faces that their source marked, filled wherever they can be seen.
#include "area_fill/area_scene.h"
#include "computation/contours.h"
#include "computation/hlr_computer.h"
#include "links/data_toolbox.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/patterns.h"
#include "platform/geometry/tessellation.h"
#include "startup/traces.h"

namespace {

VekFaceMesh ToMesh(const VekTessellation::Face& face) {
  VekFaceMesh mesh;
  mesh.vertices = face.vertices;
  mesh.normals = face.normals;
  for (int vertex : face.triangles) mesh.triangles.push_back(3 * vertex);
  return mesh;
}

VekFaceMesh ToMesh(const VekPolyBody& body) {
  VekFaceMesh mesh;
  for (const VekMathPoint& point : body.GetPoints())
    for (double at : {point.GetX(), point.GetY(), point.GetZ()})
      mesh.vertices.push_back(static_cast<float>(at));
  for (int i = 0; i < body.GetNbFaces(); ++i)
    for (const VekPolyTriangle& triangle : body.GetFace(i)->GetTriangles())
      for (int corner : triangle) mesh.triangles.push_back(3 * corner);
  return mesh;
}

// As fine as on the screen.
double FindSag(const std::deque<VekDrwHLRBodyRecord>& records) {
  double size = 0;
  for (const VekDrwHLRBodyRecord& record : records) {
    VekMathBox box;
    if (record.solid->Body) record.solid->Body->GetBoundingBox(box);
    if (!box.IsEmpty()) size = std::max(size, box.GetDiagonal());
  }
  return std::clamp(size / 5000, 0.001, 0.1);
}

}  // namespace

// All at once: looking at a hundred faces takes little longer than at one. The body of a face hides it like
// any other; on the face itself both are equally near, and the face wins.
void VekDrwHLRComputer::ComputeFilledFaces() {
  if (std::none_of(records_.begin(), records_.end(),
                   [](const Record& record) { return record.solid->Geometries.Size() > 0; }))
    return;
  const double sag = FindSag(records_);
  AreaScene scene(sag);
  Vek4x4Matrix toView(request_.plane.GetFirstDirection(), request_.plane.GetSecondDirection(),
                      request_.plane.GetNormal(), request_.plane.GetOrigin());
  toView.Invert();
  std::vector<const Record*> marked;  // by the kind of their area
  for (const Record& record : records_) {
    Vek4x4Matrix placement;
    VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&record.placement, placement);
    const VekTessellation shape =
        record.solid->Body ? VekTessellate(record.solid->Body, sag) : VekTessellation();
    std::vector<VekFaceMesh> all;
    std::vector<std::vector<VekFaceMesh>> parts(record.solid->Geometries.Size());  // of each marked face
    for (const VekTessellation::Face& face : shape.faces) {
      all.push_back(ToMesh(face));
      for (VekGeometry* ancestor : GetAncestors(record, face.face))
        if (const int place = record.solid->Geometries.Locate(ancestor))
          parts[place - 1].push_back(all.back());
    }
    if (!record.solid->Body && record.solid->PolyBody)
      all.push_back(ToMesh(*record.solid->PolyBody->GetPolyBody()));
    auto add = [&](const std::vector<VekFaceMesh>& faces, int kind) {
      TessellatedBody body;
      if (SUCCEEDED(MakeBody(faces, placement, body))) scene.Add(body, toView, kind);
    };
    add(all, AreaScene::kEmpty);
    for (const std::vector<VekFaceMesh>& faces : parts) {
      marked.push_back(&record);
      add(faces, AreaScene::kSurface + static_cast<int>(marked.size()) - 1);
    }
  }
  std::unordered_map<const Record*, VekBaseUnknown_var> tables;
  for (const PlanarRegion& area : scene.FindAreas(true)) {
    if (area.kind < AreaScene::kSurface) continue;
    const Record& record = *marked[area.kind - AreaScene::kSurface];
    VekBaseUnknown_var& table = tables[&record];
    if (VekIDrawShape_var shape = FillArea(record, area, table); shape && !table)
      table = shape->GetPatternMappingTable();
  }
}

// What one source marked looks alike, and unlike its cut faces: the first area gets a pattern of its own,
// whose table goes to the others.
VekIDrawShape_var VekDrwHLRComputer::FillArea(const Record& record, const PlanarRegion& area,
                                              const VekBaseUnknown_var& table) {
  Contours contours{area.outline};
  contours.insert(contours.end(), area.holes.begin(), area.holes.end());
  const PackedContours packed(contours);
  try {
    VekIDftLinkableObject_var object;
    if (!table)
      VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(record.solid->LinkableFeature), record.owner,
                                          object.Receive());
    VekIDrawShape_var shape = factory_->CreateDrawShapeInView(
        packed.Size(), packed.pointCounts.data(), packed.coordinates.data(), 0, 0, object, view_, 1);
    if (shape && table) shape->SetPatternMappingTable(table);
    if (shape && !table) shape->SetHFRTag(record.solid->Tag);
    return shape;
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::ComputeFilledFaces -----> Face not filled");
    return nullptr;
  }
}
