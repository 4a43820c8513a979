/*
 * Shows a product as bare triangles, taken either from the display mesh of a body or from a list
 * the test supplies. The static settings of MeshDocument are read when the representation is
 * built, so they must be set before that.
 */
#include "tests/support/mesh_document.h"

#include "platform/visualisation/representations.h"

MeshDocument::MeshDocument(VekBody* body) {
  shown = body;
  product = VekProductServices::CreateProduct(products, "Scan");
  VekProductServices::AddRepresentation(product, mesh);
}

namespace {

// The faces of the body, or all of their triangles in one.
Vek3DRep* MakeMesh(VekRep& ofBody) {
  VekSurfacicRep* mesh = VekSurfacicRep::CreateRep();
  VekFaceMesh all;
  Vek3DRepHierarchyIterator nodes(&ofBody);
  while (VekRep* node = nodes.Next()) {
    auto* leaf = dynamic_cast<Vek3DLeafRep*>(node);
    for (int i = 0; leaf && i < leaf->GetSize(); ++i) {
      auto* face = dynamic_cast<Vek3DFaceGP*>(leaf->GetGP(i));
      // Without these two settings the body's own graphic primitives are reused, one for each
      // face.
      if (!MeshDocument::inOneFace && !MeshDocument::isInsideOut) {
        mesh->AddGP(leaf->GetGP(i), MeshDocument::look);
      } else if (face) {
        // Corners are offsets into the array of floats, so each face's are shifted by what is
        // there already: after four points, or 12 floats, corner 3 becomes 15.
        const int first = static_cast<int>(all.vertices.size());
        const std::vector<float>& vertices = face->GetMesh().vertices;
        all.vertices.insert(all.vertices.end(), vertices.begin(), vertices.end());
        for (int corner : face->ListTriangles()) all.triangles.push_back(first + corner);
      }
    }
  }
  // Swapping two corners of each triangle reverses the way it turns, and with it the side it
  // faces.
  for (std::size_t i = 0; MeshDocument::isInsideOut && i < all.triangles.size(); i += 3)
    std::swap(all.triangles[i], all.triangles[i + 1]);
  // Leaves one triangle, whose corners all point to 1048576, far beyond a small mesh.
  if (MeshDocument::isDamaged) all.triangles.assign(3, 1 << 20);
  if (!all.triangles.empty()) mesh->AddGP(new Vek3DFaceGP(std::move(all)), MeshDocument::look);
  return mesh;
}

class MeshShow : public VekExtIVisu {
  VEK_COMPONENT(MeshShow, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    // A body takes precedence over the supplied triangles.
    if (MeshDocument::shown) return MakeMesh(*VekI3DGeoVisu_var(MeshDocument::shown)->GetRep());
    VekSurfacicRep* mesh = VekSurfacicRep::CreateRep();
    mesh->AddGP(new Vek3DFaceGP(MeshDocument::triangles), {});
    return mesh;
  }
};

}  // namespace

VEK_EXTENSION(MeshShow, VekDataExtension, "TestMesh")
VEK_ANSWERS(MeshShow, VekI3DGeoVisu)
