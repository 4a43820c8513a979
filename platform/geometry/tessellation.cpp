/*
 * Turns faces, edges and bodies into triangles, normals and polylines for drawing. Tessellate has
 * the kernel mesh the shape first; the functions for faces and edges then mainly read what that
 * left on the shape, so the mesh has to come before them. Coordinates are taken relative to an
 * origin, which VekChooseOrigin can pick, and only then narrowed to float. The two
 * VekPrepareTessellation functions mesh many shapes ahead of time and pass over failures, which
 * are left to show when a shape is asked for by itself.
 */
#include "platform/geometry/tessellation.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <GCPnts_TangentialDeflection.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>

#include "platform/geometry/cells.h"
#include "platform/geometry/kernel.h"
#include "platform/geometry/shared_geometry.h"

using vek::kernel::ShapeOf;

static void Append(std::vector<float>& points, const gp_XYZ& p) {
  points.insert(points.end(),
                {static_cast<float>(p.X()), static_cast<float>(p.Y()), static_cast<float>(p.Z())});
}

// One for each vertex: what its triangles say, the larger ones louder.
static std::vector<float> FindNormals(const VekTessellation::Face& face, bool plane) {
  auto point = [&](int vertex) {
    const float* p = &face.vertices[3 * vertex];
    return gp_XYZ(p[0], p[1], p[2]);
  };
  // A plane gets a single normal for the whole face, other surfaces one for each vertex.
  // TessellateFace later tells the two apart by the size of the result.
  std::vector<gp_XYZ> sums(plane ? 1 : face.vertices.size() / 3);
  for (std::size_t i = 0; i < face.triangles.size(); i += 3) {
    const int* corners = &face.triangles[i];
    // The length of the cross product is twice the area of the triangle, which gives the weight
    // without further work: legs of 3 and 4 at a right angle add a vector of length 12.
    gp_XYZ normal = (point(corners[1]) - point(corners[0])) ^ (point(corners[2]) - point(corners[0]));
    for (int k = 0; k < (plane ? 1 : 3); ++k) sums[plane ? 0 : corners[k]] += normal;
  }
  std::vector<float> normals;
  normals.reserve(3 * sums.size());
  for (gp_XYZ& sum : sums) {
    // Triangles without area, or ones that cancel out, leave a zero sum. It stays zero, since it
    // can't be normalized.
    if (sum.Modulus() > 0) sum.Normalize();
    Append(normals, sum);
  }
  return normals;
}

// The surface knows better than its triangles which way it looks, except at tips and poles.
static void AskSurface(const TopoDS_Face& face, const Poly_Triangulation& mesh, bool turned,
                       std::vector<float>& normals) {
  // The flag leaves out the bounds of the face, which are not needed to evaluate at the nodes.
  const BRepAdaptor_Surface surface(face, false);
  for (int node = 1; node <= mesh.NbNodes(); ++node) {
    gp_Pnt point;
    gp_Vec alongU, alongV;
    surface.D1(mesh.UVNode(node).X(), mesh.UVNode(node).Y(), point, alongU, alongV);
    const gp_Vec normal = alongU ^ alongV;
    const double length = normal.Magnitude(), least = 1e-6 * alongU.Magnitude() * alongV.Magnitude();
    // The length divided by both derivatives is the sine of the angle between them. Below one
    // millionth, or where a derivative vanishes as at the tip of a cone, the direction means
    // nothing, and the normal from the triangles stays.
    if (length <= std::max(least, gp::Resolution())) continue;
    const double unit = (turned ? -1 : 1) / length;
    // The kernel counts nodes from 1 and the array from 0, so node 1 fills the places 0 to 2.
    for (int k = 0; k < 3; ++k)
      normals[3 * (node - 1) + k] = static_cast<float>(normal.XYZ().Coord(k + 1) * unit);
  }
}

static VekTessellation::Face TessellateFace(VekFace* face, const gp_XYZ& origin) {
  VekTessellation::Face result{face, {}, {}, {}};
  const TopoDS_Face shape = vek::kernel::FaceOf(face);
  TopLoc_Location location;
  Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(shape, location);
  // A face without a mesh still gives an entry, with nothing in it, so the result keeps one for
  // each face asked for.
  if (mesh.IsNull()) return result;
  result.sag = mesh->Deflection();
  const gp_Trsf& placement = location.Transformation();
  result.vertices.reserve(3 * mesh->NbNodes());
  // The origin is subtracted in double precision, before Append narrows to float. At 1,000,000
  // neighbouring floats are already 0.0625 apart, which would show as jagged surfaces.
  for (int node = 1; node <= mesh->NbNodes(); ++node)
    Append(result.vertices, mesh->Node(node).Transformed(placement).XYZ() - origin);
  // A mirrored placement turns the triangles round once more.
  bool turned = (shape.Orientation() == TopAbs_REVERSED) != placement.IsNegative();
  result.triangles.reserve(3 * mesh->NbTriangles());
  for (int triangle = 1; triangle <= mesh->NbTriangles(); ++triangle) {
    int a = 0, b = 0, c = 0;
    mesh->Triangle(triangle).Get(a, b, c);
    // Exchanging two corners turns the triangle over: nodes 1, 2, 3 are stored as 0, 2, 1 instead
    // of 0, 1, 2.
    if (turned) std::swap(b, c);
    result.triangles.insert(result.triangles.end(), {a - 1, b - 1, c - 1});
  }
  result.normals = FindNormals(result, face->GetPlane());
  // A plane fails this test, as its single normal is shorter than the list of vertices, and so
  // does a mesh without surface parameters. Both keep what the triangles gave.
  result.hasExactNormals = result.normals.size() == result.vertices.size() && mesh->HasUVNodes();
  if (result.hasExactNormals) AskSurface(shape, *mesh, turned, result.normals);
  return result;
}

// A closed face meets itself at its seam, where nothing is to be seen.
static bool IsSeam(const TopoDS_Edge& edge) {
  const auto* data = static_cast<const BRep_TEdge*>(edge.TShape().get());
  // An edge lying twice on the same surface, once for each side of the seam, has a representation
  // of this kind.
  for (const Handle(BRep_CurveRepresentation) & curve : data->Curves())
    if (curve->IsCurveOnClosedSurface()) return true;
  return false;
}

static VekTessellation::Edge TessellateEdge(VekEdge* edge, VekBody* body, double sag, const gp_XYZ& origin) {
  VekTessellation::Edge result{edge, {}};
  const TopoDS_Edge shape = vek::kernel::EdgeOf(edge);
  // Degenerated edges have no length, as at the pole of a sphere. The empty result is dropped at
  // the end of Tessellate.
  if (BRep_Tool::Degenerated(shape) || IsSeam(shape)) return result;
  constexpr double kAlike = 0.001;
  result.isSmooth = VekPGMTopTools::IsSmooth(edge, body);
  // The step in curvature is asked for only when the edge is smooth, so a sharp edge is never
  // seamless.
  result.isSeamless = result.isSmooth && VekPGMTopTools::GetCurvatureStep(edge, body, nullptr, kAlike) == 0;
  Handle(Poly_PolygonOnTriangulation) polygon;
  Handle(Poly_Triangulation) mesh;
  TopLoc_Location location;
  BRep_Tool::PolygonOnTriangulation(shape, polygon, mesh, location);
  // Where the edge borders a meshed face, its points are corners of the triangles, so the line
  // lies on the drawn face without gaps.
  if (!polygon.IsNull() && !mesh.IsNull()) {
    for (int i = 1; i <= polygon->NbNodes(); ++i)
      Append(result.points, mesh->Node(polygon->Node(i)).Transformed(location).XYZ() - origin);
    return result;
  }
  GCPnts_TangentialDeflection points(BRepAdaptor_Curve(shape), 0.35, sag);  // the edge of a wire
  for (int i = 1; i <= points.NbPoints(); ++i) Append(result.points, points.Value(i).XYZ() - origin);
  return result;
}

static std::vector<VekTessellation::Point> ListLonePoints(VekBody* body, const gp_XYZ& origin) {
  std::vector<VekTessellation::Point> points;
  // The last argument passes over vertices that belong to an edge and leaves those that stand
  // alone in the body.
  for (TopExp_Explorer vertex(ShapeOf(body), TopAbs_VERTEX, TopAbs_EDGE); vertex.More(); vertex.Next()) {
    auto* cell = dynamic_cast<VekVertex*>(vek::kernel::FindCell(body, vertex.Current()));
    if (!cell) continue;
    Append(points.emplace_back(VekTessellation::Point{cell, {}}).place,
           BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())).XYZ() - origin);
  }
  return points;
}

static VekTessellation Tessellate(VekGeometry* geometry, double sag, bool withEdges,
                                  const VekMathPoint& origin) {
  VekTessellation result;
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  VekBody* body = nullptr;
  VekCell* cell = nullptr;
  // Geometry that is neither face, edge nor body gives an empty result without any meshing. An
  // edge asked for by itself is listed even when withEdges is false.
  if (auto* face = dynamic_cast<VekFace*>(geometry)) {
    cell = face;
    faces.Append(face);
    if (withEdges) face->GetEdges(edges);
  } else if (auto* edge = dynamic_cast<VekEdge*>(geometry)) {
    cell = edge;
    edges.Append(edge);
  } else if ((body = dynamic_cast<VekBody*>(geometry))) {
    body->GetCells(2, faces);
    if (withEdges) body->GetCells(1, edges);
  } else {
    return result;
  }
  result.faces.reserve(faces.Size());
  result.edges.reserve(edges.Size());
  vek::kernel::Run("The shape can't be drawn.", [&] {
    // Has to come first: the loops below only pick up the triangles that this leaves on the shape.
    vek::kernel::Mesh(body ? ShapeOf(body) : ShapeOf(cell), sag);
    const gp_XYZ from(origin.GetX(), origin.GetY(), origin.GetZ());
    for (VekFace* face : faces) result.faces.push_back(TessellateFace(face, from));
    for (VekEdge* edge : edges) result.edges.push_back(TessellateEdge(edge, body, sag, from));
    if (body && withEdges) result.points = ListLonePoints(body, from);
    std::erase_if(result.edges, [](const VekTessellation::Edge& edge) { return edge.points.empty(); });
  });
  return result;
}

VekMathPoint VekChooseOrigin(const VekMathBox& box) {
  constexpr double kFar = 1e4, kMetre = 1000;  // whole metres have no rounding errors of their own
  const VekMathPoint middle = box.IsEmpty() ? VekMathPoint() : box.GetCenter();
  // Stays at zero when the middle is near, or when the shape is larger than its distance from
  // zero, as moving it would then gain little. A small box around 12,345 on X moves to 12,000; one
  // with a diagonal of 50,000 does not.
  if (middle.DistanceTo({}) < std::max(kFar, box.GetDiagonal())) return {};
  auto round = [](double length) { return std::round(length / kMetre) * kMetre; };
  return {round(middle.GetX()), round(middle.GetY()), round(middle.GetZ())};
}

VekTessellation VekTessellate(VekGeometry* geometry, double sag, const VekMathPoint& origin) {
  return Tessellate(geometry, sag, true, origin);
}
std::vector<VekTessellation::Face> VekTessellateFaces(VekGeometry* geometry, double sag,
                                                      const VekMathPoint& origin) {
  return Tessellate(geometry, sag, false, origin).faces;
}

// Meshes the faces in one go, so that asking for each of them later finds the triangles in place.
void VekPrepareTessellation(const std::vector<VekFace*>& faces, double sag) {
  std::vector<TopoDS_Face> shapes;
  shapes.reserve(faces.size());
  for (VekFace* face : faces) shapes.push_back(vek::kernel::FaceOf(face));
  try {
    vek::kernel::Run("The faces can't be drawn.", [&] { vek::kernel::MeshTogether(shapes, sag); });
  } catch (const VekErrorPtr<VekError>&) {
    // Which one is damaged shows when each is asked for.
  }
}

void VekPrepareTessellation(const std::vector<std::pair<VekBody*, double>>& bodies) {
  // A single body gains nothing from being shared out, and is meshed when it is asked for.
  if (bodies.size() < 2) return;
  std::vector<std::vector<TopoDS_Shape>> shapes;
  for (const auto& [body, sag] : bodies) shapes.push_back({ShapeOf(body)});
  vek::geometry::WorkSideBySide(shapes, [&](int i) {
    // Caught for each body by itself, so that one that fails does not stop the others.
    try {
      vek::kernel::Mesh(shapes[i].front(), bodies[i].second);
    } catch (const Standard_Failure&) {  // it shows when the body is asked for
    }
  });
}
