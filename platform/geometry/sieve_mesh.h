// Meshes of our own, for faces with many holes. There the kernel's way compares each hole with every other
// one; where they stand in rows it may also get lost between them, and then takes hours. They also serve for
// the few other faces that it can't mesh.
#pragma once

#include <TopoDS_Face.hxx>

namespace vek::geometry {

bool IsSieve(const TopoDS_Face& face);

// Takes the chords of its edges from neighbours that have a mesh as fine as asked, and makes those that are
// missing. The face stays without mesh when its borders touch or cross.
void MeshSieve(const TopoDS_Face& face, double sag, double angle);

}  // namespace vek::geometry
