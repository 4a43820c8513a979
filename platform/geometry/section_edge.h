// The edge in which a plane cuts a face.
#pragma once

#include <BRepAdaptor_Surface.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Pln.hxx>
#include <gp_Pnt2d.hxx>
#include <vector>

namespace vek::geometry {

// A point of the face.
struct FacePoint {
  gp_Pnt2d onFace;
  gp_Pnt point;
};

// Below 0 on the back of the plane.
double GetHeight(const gp_Pln& plane, const gp_Pnt& point);

// Where the surface lies in the plane, near the parameters.
FacePoint FindInPlane(const BRepAdaptor_Surface& surface, const gp_Pln& plane, const gp_Pnt2d& near);

// A plane of the tool all but touches a face, or an edge of it runs along one: where they cross can't be
// told, unless the tool moves.
struct GrazedFace : Standard_Failure {
  using Standard_Failure::Standard_Failure;
};

// Follows the surface in the plane, through points in a row along it. It begins and ends at these corners,
// which may lie as far off the face as its own edges do.
TopoDS_Edge MakeSectionEdge(const BRepAdaptor_Surface& surface, const gp_Pln& plane,
                            std::vector<FacePoint> points, const TopoDS_Vertex& from,
                            const TopoDS_Vertex& to);

}  // namespace vek::geometry
