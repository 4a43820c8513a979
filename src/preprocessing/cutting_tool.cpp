/*
 * Holds a cutting solid with the geometry behind it, the descriptions of its faces and, on demand,
 * its mesh. The tool is filled in a fixed order: geometry is owned as it is made, then SetBody,
 * then the naming, and GetMesh last, because each step reads what the one before left. MeshBody
 * turns a body into triangles with shared points and reports which mesh face each face became.
 */
#include "preprocessing/cutting_tool.h"

#include <array>
#include <map>

#include "interfaces/generated_view.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/geometry/operators.h"
#include "platform/geometry/tessellation.h"
#include "platform/polyhedral/operators.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"

CuttingTool::CuttingTool(const VekGeoFactory_var& factory)
    : factory_(factory), journal_(VekOwned<VekSoftwareConfiguration>(GetGenSoftwareConfiguration()).get()) {}

// What stands on other geometry goes first.
CuttingTool::~CuttingTool() {
  // The try stands inside the loop, so one piece that is already gone does not keep the others in
  // the document.
  for (auto geometry = geometry_.rbegin(); geometry != geometry_.rend(); ++geometry) try {
      factory_->Remove(*geometry);
    } catch (const VekErrorPtr<VekError>&) {  // it went along with a body that stood on it
    }
}

void CuttingTool::SetBody(VekBody* body) {
  body_ = body;
  if (body) Own(body);
}

// Call it after SetBody, as each entry copies body_. One source may have several images, and each
// image that is a face gets its own copy of `like`.
void CuttingTool::NameFaces(VekGeometry* source, const VekDrwFacStruct& like) {
  VekListPtrVekGeometry images;
  journal_.FindLasts(source, images);
  for (VekGeometry* image : images) {
    VekFace_var face = image;
    if (!face) continue;
    VekDrwFacStruct& named = faces_.emplace_back(like);
    named.Face = face;
    named.Body = body_;
    // A Tool that `like` already names is kept.
    if (!named.Tool) named.Tool = source;
  }
}

void CuttingTool::NameAllFaces(const VekDrwFacStruct& like) {
  VekListPtrVekFace faces;
  if (body_) body_->GetCells(2, faces);
  for (VekFace* face : faces) {
    VekDrwFacStruct& named = faces_.emplace_back(like);
    named.Face = face;
    named.Body = body_;
  }
}

// How far the mesh may stay off round sides. What users set is taken when it can be a length. So fine a mesh
// of a long thread would take minutes, and fill the memory: it has the one of pictures.
static double GetSag(VekBody* body, const VekMathBox& box) {
  // Anything outside 0.0001 to 10, zero included, falls through to the defaults below.
  const double sag = Switch::DRW_POLYOP_SAG.Real();
  if (sag >= 0.0001 && sag <= 10) return sag;
  return VekIsLongThread(body) ? VekGetSagOfShapes(box.GetDiagonal()) : 0.01;
}

VekHandle<VekPolyBody> MeshBody(VekBody* body, const std::function<void(VekFace*, VekPolyFace*)>& onFace) {
  VekOwned<VekPolyBody> mesh(VekPolyBody::CreateNative());
  // Points are joined only when all three floats are equal; there is no tolerance.
  std::map<std::array<float, 3>, int> points;  // neighbouring faces share them
  VekMathBox box;
  body->GetBoundingBox(box);
  const VekMathPoint origin = VekChooseOrigin(box);
  for (const VekTessellation::Face& face : VekTessellateFaces(body, GetSag(body, box), origin)) {
    auto add = [&](int vertex) {
      const float* xyz = &face.vertices[3 * vertex];
      // The size is taken before the insertion, so the first point is noted as 0 and the third as
      // 2. This must agree with the numbers that AddPoint returns, so points may enter the mesh
      // only through here.
      const auto [known, isNew] = points.try_emplace({xyz[0], xyz[1], xyz[2]}, points.size());
      return isNew ? mesh->AddPoint(origin + VekMathVector(xyz[0], xyz[1], xyz[2])) : known->second;
    };
    std::vector<VekPolyTriangle> triangles;
    for (std::size_t i = 0; i + 2 < face.triangles.size(); i += 3) {
      const VekPolyTriangle corners{add(face.triangles[i]), add(face.triangles[i + 1]),
                                    add(face.triangles[i + 2])};
      // Once equal points are joined, a thin triangle can have the same corner twice; it has no
      // area and is left out.
      if (corners[0] != corners[1] && corners[1] != corners[2] && corners[2] != corners[0])
        triangles.push_back(corners);
    }
    // Such a face gets no mesh face, and onFace is not told of it.
    if (triangles.empty()) continue;
    VekPolyFace* meshed = mesh->AddFace(std::move(triangles));
    if (onFace) onFace(face.face, meshed);
  }
  int openEdges = 0;
  VekPolyBodyIsClosed::IsBodyClosed(mesh.get(), openEdges);
  // A mesh with open edges is a skin of dimension 2, a closed one a solid of dimension 3.
  mesh->SetDomainDimension(openEdges ? 2 : 3);
  return mesh->GetNbFaces() ? mesh.get() : nullptr;
}

VekPolyBody* CuttingTool::GetMesh() {
  if (!mesh_ && body_)
    mesh_ = MeshBody(body_, [&](VekFace* face, VekPolyFace* meshed) {
      // No early exit, since the same face may have been named more than once. Entries added after
      // the mesh exists get no PolyFace here.
      for (VekDrwFacStruct& named : faces_)
        if (named.Face == face) named.PolyFace = meshed;
    });
  return mesh_;
}

VekGeoFactory_var GetDrawingFactory(const VekIView_var& view) {
  VekIDrwAccessContainer_var drawing = FindViewFeature(view);
  VekGeoFactory_var factory;
  if (drawing) drawing->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny());
  return factory;
}
