/*
 * Remembers the meshes loaded for each place while an object of the class lives, and tells whether
 * a tag is still found in them. Objects nest: a new one becomes current_ and gives way to the
 * outer one when it goes, so they must end in reverse order. Take and HaveLost use only the
 * current one.
 */
#include "computation/shown_meshes.h"

#include "computation/mesh_outlines.h"
#include "platform/polyhedral/body.h"
#include "platform/visualisation/primitives.h"
#include "platform/visualisation/renders.h"

void ShownMeshes::Take(const DocumentInstances& instances) {
  if (!current_) return;
  for (const auto& instance : instances)
    for (const std::shared_ptr<VekDrwSolStruct>& solid : instance->GetSolids())
      if (solid && !solid->Body && (solid->PolyBody || solid->Rep.Get()))
        current_->meshes_.FindOrAdd(instance->GetDftLinkableObject()).push_back({solid->PolyBody, solid});
}

namespace {

class TagLister : public VekRender {
 public:
  explicit TagLister(std::unordered_set<unsigned>& tags) : VekRender(0), tags_(tags) {}
  void Draw3DFace(Vek3DFaceGP& face) override { tags_.insert(face.GetTag()); }
  void Draw3DLine(Vek3DLineGP& line) override { tags_.insert(line.GetTag()); }
  void Draw3DMarker(Vek3DMarkerGP& marker) override { tags_.insert(marker.GetTag()); }

 private:
  std::unordered_set<unsigned>& tags_;
};

}  // namespace

void ShownMeshes::ListTags(Mesh& mesh) {
  constexpr unsigned kMostOutlines = 8;  // of one face
  const VekPolyBody* body = mesh.body ? mesh.body->GetPolyBody() : nullptr;
  // Without a polyhedral body the representation is sent through a render that draws nothing and
  // just notes the tags.
  if (!body && mesh.solid->Rep.Get()) TagLister(mesh.tags).DrawRepresentation(*mesh.solid->Rep.Get());
  for (int i = 0; body && i < body->GetNbEdges(); ++i) mesh.tags.insert(body->GetEdge(i)->GetTag());
  for (int i = 0; body && i < body->GetNbVertices(); ++i) mesh.tags.insert(body->GetVertex(i)->GetTag());
  // Tags are made for the numbers 0 to 7, however many outlines the face has.
  for (int i = 0; body && i < body->GetNbFaces(); ++i)
    for (unsigned number = 0; number < kMostOutlines; ++number)
      mesh.tags.insert(MeshOutlines::MakeTag(*body->GetFace(i), number));
}

bool ShownMeshes::HaveLost(unsigned cell, VekIDftLinkableObject* place) {
  std::vector<Mesh>* meshes = current_ ? current_->meshes_.Find(place) : nullptr;
  // A place for which nothing was loaded proves nothing and gives false. The search stops at the
  // first mesh that has the cell, so the tags of later ones need not be listed.
  return meshes && std::none_of(meshes->begin(), meshes->end(), [&](Mesh& mesh) {
           if (mesh.tags.empty()) ListTags(mesh);
           return mesh.tags.count(cell) > 0;
         });
}
