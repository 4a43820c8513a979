// Splits the faces of a solid where the plane walls of a tool cut them, and the walls where they meet it.
//
// The kernel compares edges and faces by their tolerances. Where edges lie as far off their faces as in most
// modelled threads, it takes different crossings for one, and finds no whole pieces. Here a mesh of the solid
// tells which edges and faces a wall crosses, and in which order. Faces share the corners of the mesh with
// their neighbours, so that each cut through an edge goes on in both. The curves are exact.
#pragma once

#include <BRepTools_History.hxx>
#include <TopoDS_Face.hxx>
#include <vector>

namespace vek::geometry {

// What it misses is not cut.
struct SplittingMesh {
  double sag;
  // On faces that turn round and round, triangles of the kernel may lead right across the middle. Those of
  // our own mesh don't, but take longer.
  bool isOurs = false;
};

// What became of the faces and their edges. Throws a Standard_Failure when a wall is not plane, or faces and
// walls don't fit. No edge of the solid may lie in a wall (`ClearWalls`).
Handle(BRepTools_History) SplitAtWalls(const std::vector<TopoDS_Face>& solid,
                                       const std::vector<TopoDS_Face>& walls, const SplittingMesh& mesh);

}  // namespace vek::geometry
