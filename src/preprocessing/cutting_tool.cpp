#include "preprocessing/cutting_tool.h"

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cell_helpers.h"
#include "preprocessing/software_configuration.h"

CuttingTool::CuttingTool(const VekGeoFactory_var& factory)
    : factory_(factory), journal_(VekOwned<VekSoftwareConfiguration>(GetGenSoftwareConfiguration()).get()) {}

// What stands on other geometry goes first.
CuttingTool::~CuttingTool() {
  for (auto geometry = geometry_.rbegin(); geometry != geometry_.rend(); ++geometry) try {
      factory_->Remove(*geometry);
    } catch (const VekErrorPtr<VekError>&) {  // it went along with a body that stood on it
    }
}

void CuttingTool::SetBody(VekBody* body) {
  body_ = body;
  if (body) Own(body);
}

void CuttingTool::NameFaces(VekGeometry* source, const VekDrwFacStruct& like) {
  VekListPtrVekGeometry images;
  journal_.FindLasts(source, images);
  for (VekGeometry* image : images) {
    VekFace_var face = image;
    if (!face) continue;
    VekDrwFacStruct& named = faces_.emplace_back(like);
    named.Face = face;
    named.Body = body_;
    if (!named.Tool) named.Tool = source;
  }
}

// Its faces come in the order of the solid's.
VekPolyBody* CuttingTool::GetMesh() {
  if (mesh_) return mesh_;
  VekI3DGeoVisu_var shown = body_;
  const std::vector<PlacedPolyBody> meshes =
      shown ? GetPolyBodiesFromRep(shown->GetRep()) : std::vector<PlacedPolyBody>();
  if (meshes.empty()) return nullptr;
  mesh_ = meshes[0].body;
  VekPolyBody* mesh = mesh_;
  VekListPtrVekFace ofBody;
  body_->GetCells(2, ofBody);
  for (VekDrwFacStruct& face : faces_)
    if (const int position = ofBody.Locate(face.Face); position > 0 && position <= mesh->GetNbFaces())
      face.PolyFace = mesh->GetFace(position - 1);
  return mesh;
}

VekGeoFactory_var GetDrawingFactory(const VekIView_var& view) {
  VekIDrwResult_var result = view;
  VekIDrwAccessContainer_var drawing = result ? result->GetViewFeature() : VekISpecObject_var();
  VekGeoFactory_var factory;
  if (drawing) drawing->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny());
  return factory;
}
