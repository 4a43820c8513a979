// Bodies and their cells.
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepGProp.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Hyperbola.hxx>
#include <Geom_Parabola.hxx>
#include <Geom_Plane.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <ShapeFix_Face.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>
#include <map>

#include "platform/geometry/kernel.h"
#include "platform/geometry/shared_geometry.h"
#include "platform/geometry/smoothness.h"
#include "platform/geometry/tessellation.h"
#include "platform/runtime/documents.h"
#include "tests/geometry/shapes.h"

namespace {
class Topology : public testing::Test, protected Shapes {};
}  // namespace

// Round faces are measured closely only where they stick out.
TEST_F(Topology, ABodyIsAsLargeAsItsFaces) {
  struct {
    const char* name;
    VekBody* round;
    VekMathPoint high;
  } cases[] = {{"ball within the block", Ball(factory, 5), {10, 10, 10}},
               {"ball around it", Ball(factory, 12), {12, 12, 12}},
               {"ring beyond its sides", Ring(factory, 20, 4), {22, 22, 10}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekBody* body = factory->CreateBody();
    body->AddDomain(c.round->GetDomain(1));
    body->AddDomain(Box({-10, -10, -10}, {10, 10, 10})->GetDomain(1));
    ExpectNear(BoxOf(body).GetHigh(), c.high);
    ExpectNear(BoxOf(body).GetLow(), VekMathPoint() - (c.high - VekMathPoint()));
  }
}

TEST_F(Topology, ARoundFaceReachesAsFarAsWhatIsLeftOfIt) {
  const double lean = VekPI / 6, top = std::asin(0.6);
  const gp_Ax2 leaning(gp::Origin(), gp_Dir(0, -std::sin(lean), std::cos(lean)), gp::DX());
  struct {
    const char* name;
    TopoDS_Shape shape;
    VekMathPoint low, high;
  } cases[] = {
      {"leaning ring",
       BRepPrimAPI_MakeTorus(leaning, 20, 2),
       {-22, -20 * std::cos(lean) - 2, -12},
       {22, 20 * std::cos(lean) + 2, 12}},
      {"half of it",
       BRepPrimAPI_MakeTorus(leaning, 20, 2, VekPI),
       {-22, -1, -std::sqrt(3.0)},
       {22, 20 * std::cos(lean) + 2, 12}},
      {"ball without its top", BRepPrimAPI_MakeSphere(5, -VekPI / 2, top), {-5, -5, -5}, {5, 5, 3}},
      {"its top", BRepPrimAPI_MakeSphere(5, top, VekPI / 2), {-4, -4, 3}, {4, 4, 5}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekBody_var body = vek::kernel::CreateBody(factory, c.shape);
    ExpectNear(BoxOf(body).GetLow(), c.low);
    ExpectNear(BoxOf(body).GetHigh(), c.high);
  }
}

// As the edges of cut cones.
TEST_F(Topology, OpenConicsReachAsFarAsTheirPoints) {
  const gp_Ax2 leaning({1, 2, 3}, gp_Dir(1, -2, 2), gp_Dir(2, 3, 2));
  for (const Handle(Geom_Curve) & conic : {Handle(Geom_Curve)(new Geom_Hyperbola(leaning, 3, 2)),
                                           Handle(Geom_Curve)(new Geom_Parabola(leaning, 1))}) {
    constexpr int kPoints = 10000;
    VekMathBox points;
    for (int i = 0; i <= kPoints; ++i)
      points.AddPoint(vek::kernel::FromKernel(conic->Value(-3 + 5.0 * i / kPoints)));
    const VekMathBox edge = BoxOf(vek::kernel::CreateBody(factory, BRepBuilderAPI_MakeEdge(conic, -3, 2)));
    ExpectNear(edge.GetLow(), points.GetLow(), 1e-5);
    ExpectNear(edge.GetHigh(), points.GetHigh(), 1e-5);
    VekMathBox curve;
    vek::kernel::CreateCurve(factory, conic, -3, 2)->GetBoundingBox(curve);
    ExpectNear(curve.GetHigh(), points.GetHigh(), 1e-5);
  }
}

// Its widest place lies within the face, and is partly cut off obliquely.
TEST_F(Topology, AFreeFaceReachesAsFarAsWhatIsLeftOfIt) {
  BRepOffsetAPI_ThruSections barrel(/*isSolid=*/true);
  for (const auto& [height, radius] : {std::pair(0, 5), {10, 8}, {20, 5}})
    barrel.AddWire(BRepBuilderAPI_MakeWire(
        BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2({0, 0, 1.0 * height}, gp::DZ()), radius))));
  const gp_Ax2 leaning({4, -20, 0}, gp_Dir(1, 0, 1), gp_Dir(0, 1, 0));
  const TopoDS_Shape left = BRepAlgoAPI_Cut(barrel.Shape(), BRepPrimAPI_MakeBox(leaning, 40, 40, 40).Shape());
  const VekMathBox whole = BoxOf(vek::kernel::CreateBody(factory, barrel.Shape())),
                   cut = BoxOf(vek::kernel::CreateBody(factory, left));
  ExpectNear(whole.GetLow(), {-8, -8, 0}, 1e-5);
  ExpectNear(whole.GetHigh(), {8, 8, 20}, 1e-5);
  ExpectNear(cut.GetLow(), {-8, -7.251, 0}, 1e-3);
  ExpectNear(cut.GetHigh(), {6.153, 7.251, 11.893}, 1e-3);
}

TEST_F(Topology, CellsAreTheSameObjectsEveryTime) {
  VekBody* box = Box({0, 0, 0}, {30, 20, 10});
  EXPECT_TRUE(box->IsAKindOf("VekCXBody"));
  struct {
    int dimension, count;
    const char* name;
  } cases[] = {{0, 8, "VekCXVertex"}, {1, 12, "VekCXEdge"}, {2, 6, "VekCXFace"}, {3, 1, "VekCell"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekListPtrVekCell cells, again;
    box->GetCells(c.dimension, cells);
    box->GetCells(c.dimension, again);
    ASSERT_EQ(cells.Size(), c.count);
    std::unique_ptr<VekCellHashTable> table(box->GetCells(c.dimension));
    for (int i = 1; i <= cells.Size(); ++i) {
      EXPECT_EQ(cells[i], again[i]);
      EXPECT_EQ(table->Find(cells[i]), i);
      EXPECT_TRUE(cells[i]->IsAKindOf(c.name));
      EXPECT_TRUE(box->BelongsTo(cells[i]));
      EXPECT_EQ(cells[i]->GetDimension(), c.dimension);
      EXPECT_EQ(factory->FindObject(cells[i]->GetPersistentTag()), cells[i]);
      VekGeometry* geometry = cells[i]->GetGeometry();
      EXPECT_TRUE(!geometry || factory->FindObject(geometry->GetPersistentTag()) == geometry);
    }
  }
  EXPECT_EQ(box->GetNbCells(), 27);
  EXPECT_EQ(box->GetDimension(), 3);
  EXPECT_FALSE(box->GetInfinite());
  EXPECT_FALSE(
      Box({0, 0, 0}, {1, 1, 1})->BelongsTo(VekCell_var(factory->FindObject(box->GetPersistentTag() + 1))));
}

TEST_F(Topology, CellsKnowTheirNeighbours) {
  VekBody* box = Box({0, 0, 0}, {30, 20, 10});
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  VekListPtrVekCell vertices, volumes;
  box->GetCells(2, faces);
  box->GetCells(1, edges);
  box->GetCells(0, vertices);
  box->GetCells(3, volumes);
  struct {
    const char* name;
    VekCell* cell;
    int dimension, count;
  } cases[] = {{"faces at an edge", edges[1], 2, 2},
               {"faces beside a face", faces[1], 2, 4},
               {"edges of a face", faces[1], 1, 4},
               {"edges at a vertex", vertices[1], 1, 3},
               {"faces at a vertex", vertices[1], 2, 3},
               {"edges that meet an edge", edges[1], 1, 4},
               {"volume behind a face", faces[1], 3, 1},
               {"vertices of the volume", volumes[1], 0, 8},
               {"vertices next to a vertex", vertices[1], 0, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekListPtrVekCell found;
    EXPECT_EQ(box->GetNeighbours(c.cell, c.dimension, found), c.count);
    EXPECT_EQ(found.Size(), c.count);
  }
  VekListPtrVekCell beside;
  box->GetNeighbours(edges[1], 2, beside);
  EXPECT_EQ(GetCommonEdge(static_cast<VekFace*>(beside[1]), static_cast<VekFace*>(beside[2])), edges[1]);
  for (VekFace* face : faces) {
    EXPECT_EQ(face->GetSideOf(volumes[1]), -1);
    EXPECT_EQ(VekPGMTopTools::GetBoundedDomains(face, box), -1);
  }
  EXPECT_EQ(VekPGMTopTools::GetBoundedDomains(faces[1], Box({0, 0, 0}, {1, 1, 1})), 0);
}

TEST_F(Topology, EdgesAndFacesLeadToTheirGeometry) {
  VekBody* cylinder = Cylinder({5, 5, 0}, 10, 40);
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  cylinder->GetCells(2, faces);
  cylinder->GetCells(1, edges);
  ASSERT_EQ(faces.Size(), 3);
  int planes = 0, rims = 0;
  for (VekFace* face : faces) {
    VekMathVector normal;
    VekSurParam inside;
    face->GetInteriorParam(inside);
    EXPECT_EQ(face->GetNormalInside(normal), S_OK);
    VekMathPoint point = face->GetSurface()->EvalPoint(inside);
    VekSurParam back;
    EXPECT_TRUE(face->GetSurface()->GetParam(point, back));
    EXPECT_FALSE(face->GetSurface()->GetParam(point + normal, back));
    if (face->GetPlane()) {
      ++planes;
      EXPECT_GT(normal * (point - VekMathPoint(5, 5, 20)), 0);
      continue;
    }
    VekCylinder_var surface = face->GetSurface();
    ASSERT_TRUE(surface);
    EXPECT_NEAR(surface->GetRadius(), 10, 1e-9);
    EXPECT_TRUE(surface->GetAxisDirection().IsParallel({0, 0, 1}));
    EXPECT_EQ(VekFGetType(face), 33);
    ExpectNear(normal * 10, point - VekMathPoint(5, 5, point.GetZ()));
    VekMathPoint* onAxis = nullptr;
    VekMathVector* along = nullptr;
    ASSERT_EQ(GetAxisForProjection(surface, onAxis, along), S_OK);
    std::unique_ptr<VekMathPoint> owner(onAxis);
    std::unique_ptr<VekMathVector> other(along);
    EXPECT_NEAR(VekMathLine(*onAxis, *along).DistanceTo({5, 5, 99}), 0, 1e-9);
  }
  EXPECT_EQ(planes, 2);
  for (VekEdge* edge : edges) {
    VekCrvLimits limits;
    VekPoint *start = nullptr, *end = nullptr;
    VekMathPoint point;
    edge->GetLimits(limits);
    edge->GetEndPoints(start, end);
    start->GetMathPoint(point);
    ExpectNear(edge->GetCurve()->EvalPoint(limits.GetStart()), point);
    end->GetMathPoint(point);
    ExpectNear(edge->GetCurve()->EvalPoint(limits.GetEnd()), point);
    if (VekCircle_var(edge->GetCurve())) {
      ++rims;
      EXPECT_NEAR(limits.GetEnd() - limits.GetStart(), 20 * VekPI, 1e-9);
    }
    EXPECT_EQ(edge->GetMathPoint(point), S_OK);
  }
  EXPECT_EQ(rims, 2);
  VekMathPoint* none = nullptr;
  VekMathVector* noDirection = nullptr;
  EXPECT_EQ(GetAxisForProjection(Level(0), none, noDirection), E_FAIL);
}

// A plate whose outline is rounded, with a slot; and its upper edges rounded by an operation.
TEST_F(Topology, FilletsAreRecognised) {
  struct {
    const char* name;
    VekBody* body;
    int cylinders, fillets;
  } cases[] = {{"a block with long rounded edges", RoundedBox(factory, 100, 5), 4, 4},
               {"a thin plate with wide corners", RoundedBox(factory, 4, 20), 4, 0},
               {"a cylinder", Cylinder({0, 0, 0}, 10, 40), 1, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    int cylinders = 0, fillets = 0;
    VekListPtrVekFace faces;
    c.body->GetCells(2, faces);
    for (VekFace* face : faces) {
      VekSurface* surface = face->GetSurface();
      cylinders += VekCylinder_var(surface) != nullptr;
      VekFilletSurface_var fillet = surface;
      EXPECT_EQ(fillet != nullptr, surface->IsATypeOf(VekKindFillet));
      if (!fillet) continue;
      ++fillets;
      ASSERT_EQ(fillet->GetNbSupports(), 2);
      EXPECT_TRUE(VekPlane_var(fillet->GetSupport(0)) && VekPlane_var(fillet->GetSupport(1)));
      EXPECT_EQ(fillet->GetSupport(2), nullptr);
    }
    EXPECT_EQ(cylinders, c.cylinders);
    EXPECT_EQ(fillets, c.fillets);
  }

  // Those of an operation are known whatever their shape, also after a cut and a reopening.
  VekBody* plate = RoundedBox(factory, 4, 20);
  MarkRoundFaces(plate);
  VekZulJournalList journal;
  VekTopData data(nullptr, &journal);
  VekBody* half = RunOperator(
      VekPGMCreateDynBoolean(factory, &data, VekDynDifference, plate, Box({50, -1, -1}, {200, 200, 9})));
  VekGeoFactory_var read = VekCreateGeoFactory();
  VekContainer_var(read)->Load(VekContainer_var(factory)->Save());
  VekBody_var sameHalf = read->FindObject(half->GetPersistentTag());
  for (VekBody* body : {half, sameHalf.Get()}) {
    int fillets = 0;
    VekListPtrVekFace faces;
    body->GetCells(2, faces);
    for (VekFace* face : faces) fillets += face->GetSurface()->IsATypeOf(VekKindFillet);
    EXPECT_EQ(fillets, 2);
  }
}

TEST_F(Topology, EdgesTellHowSharpTheyAre) {
  VekBody* block = RoundedBox(factory, 100, 5);
  VekListPtrVekEdge edges;
  block->GetCells(1, edges);
  int sharp = 0, smooth = 0;  // which end the roundings
  for (VekEdge* edge : edges) {
    double step = VekPGMTopTools::GetCurvatureStep(edge, block, nullptr, 0.01);
    step < 1 ? ++smooth : ++sharp;
    EXPECT_NEAR(step, step < 1 ? 1 / 5.0 : VekPIBY2, 1e-6);
    VekMathPoint point;
    VekMathVector normal;
    ASSERT_EQ(edge->GetPointAndNormal(edge->GetCurve()->GetStartParam(), point, normal), S_OK);
    ExpectNear(point, edge->GetCurve()->EvalPoint(edge->GetCurve()->GetStartParam()));
    EXPECT_NEAR(normal.Norm(), 1, 1e-9);
  }
  EXPECT_EQ(smooth, 8);
  EXPECT_EQ(sharp, 16);

  std::unique_ptr<VekTopMathEvalToolKit> evaluation(VekPGMCreateTopMathEvalToolKit(factory));
  VekVertex *start = nullptr, *end = nullptr;
  edges[1]->GetVertices(start, end);
  VekMathPoint fromVertex, fromPoint;
  EXPECT_EQ(evaluation->Evaluate(start, fromVertex), S_OK);
  EXPECT_EQ(evaluation->Evaluate(start->GetPoint(), fromPoint), S_OK);
  EXPECT_EQ(fromVertex, fromPoint);
  EXPECT_EQ(evaluation->Evaluate(edges[1], fromPoint), E_INVALIDARG);
}

// Pieces that do not touch are domains of their own; copies of them make up another body.
TEST_F(Topology, DomainsAreConnectedPieces) {
  VekCurve* lines[] = {factory->CreateLine({0, 0, 0}, {10, 0, 0}),
                       factory->CreateLine({10, 0, 0}, {10, 10, 0}),
                       factory->CreateLine({50, 0, 0}, {60, 0, 0})};
  VekBody* wires = RunOperator(VekPGMCreateTopWire(factory, nullptr, 3, lines));
  ASSERT_EQ(wires->GetNbDomains(), 2);
  EXPECT_EQ(wires->GetDomain(1)->GetDimension(), 1);
  EXPECT_EQ(wires->GetDomain(1)->GetNbCells(), 2);
  EXPECT_EQ(wires->GetDomain(2)->GetNbCells(), 1);
  EXPECT_EQ(wires->GetDomain(3), nullptr);

  VekBody* collected = factory->CreateBody();
  EXPECT_EQ(collected->GetNbCells(), 0);
  EXPECT_EQ(collected->GetNbDomains(), 0);
  collected->AddDomain(wires->GetDomain(2));
  VekCell_var first = collected->GetDomain(1)->GetCell(1);
  unsigned tag = first->GetPersistentTag();
  collected->AddDomain(wires->GetDomain(1));
  collected->AddDomain(Box({0, 0, 0}, {5, 5, 5})->GetDomain(1));
  EXPECT_EQ(Count(collected, 1), 3 + 12);
  EXPECT_EQ(collected->GetDimension(), 3);
  // What was there keeps its identity.
  EXPECT_TRUE(collected->BelongsTo(first));
  EXPECT_EQ(first->GetPersistentTag(), tag);
  EXPECT_EQ(factory->FindObject(tag), first);
  VekListPtrVekEdge edges;
  collected->GetCells(1, edges);
  EXPECT_EQ(edges[1], first.Get());
}

// Handles outlive what they hold, in either order.
TEST_F(Topology, RemovalAndLastReleaseGoInAnyOrder) {
  VekBody_var box = Box({0, 0, 0}, {10, 10, 10});
  VekListPtrVekCell cells;
  box->GetCells(2, cells);
  VekCell_var face = cells[1];
  VekSurface_var surface = static_cast<VekFace*>(cells[2])->GetSurface();
  unsigned tag = box->GetPersistentTag(), faceTag = face->GetPersistentTag();
  factory->Remove(box);
  factory->Remove(box);
  EXPECT_TRUE(box->IsNull() && face->IsNull() && surface->IsNull());
  EXPECT_FALSE(factory->FindObject(tag) || factory->FindObject(faceTag));
  EXPECT_EQ(face->GetContainer(), nullptr);
  EXPECT_EQ(Count(box, 2), 6);
  box = nullptr;
  VekMathBox extent;
  face->GetBoundingBox(extent);
  EXPECT_FALSE(extent.IsEmpty());
  EXPECT_TRUE(surface->EvalNormal({0, 0}).Norm() > 0);

  VekGeometry_var line = factory->CreateLine({0, 0, 0}, {1, 0, 0});
  VekGeoFactory_var old = std::exchange(factory, VekCreateGeoFactory());
  old = nullptr;
  EXPECT_TRUE(line->IsNull());
}

TEST_F(Topology, NothingIsTakenFromBelowOthers) {
  VekPlane* plane = Level(0);
  VekPLine* lines[] = {factory->CreatePLine({0, 0}, {1, 0}, plane),
                       factory->CreatePLine({0, 0}, {0, 1}, plane)};
  EXPECT_THROW(factory->Remove(plane), VekErrorPtr<VekGeoObInError>);
  EXPECT_THROW(plane->remove(), VekErrorPtr<VekGeoObInError>);
  factory->Remove(lines[0], 1);
  EXPECT_FALSE(plane->IsNull());
  VekPlane_var held = plane;
  factory->Remove(lines[1], 1);  // the last one takes the plane along
  EXPECT_TRUE(held->IsNull());
  VekListPtrVekCell cells;
  Box({0, 0, 0}, {1, 1, 1})->GetCells(2, cells);
  EXPECT_THROW(factory->Remove(cells[1]), VekErrorPtr<VekGeoObInError>);
}

// Of the angle between two faces, from one end of their edge to the other.
TEST(Smoothness, IsToldFromShallowEdges) {
  struct {
    const char* name;
    bool isFitted;
    double (*angle)(double share);
    bool isSmooth;
  } cases[] = {
      {"faces that touch", false, [](double) { return 0.0; }, true},
      {"draft of a degree", false, [](double) { return 0.0175; }, false},
      {"draft of a free face", true, [](double) { return 0.0175; }, false},
      {"fillet that was fitted", true, [](double at) { return std::abs(0.028 * std::sin(9 * at)); }, true},
      {"the same between exact faces", false, [](double at) { return 0.028 * at; }, false},
      {"edge that fades", true, [](double at) { return 0.2 * at; }, false},
  };
  for (const auto& c : cases) EXPECT_EQ(vek::geometry::RunOn(c.isFitted, c.angle), c.isSmooth) << c.name;
}

// Their seams lean by a rounding error. Neighbours share the points on their edge.
TEST(Meshes, OfCountersinksAreComplete) {
  for (int i = 1; i <= 4; ++i) {
    SCOPED_TRACE(i);
    const gp_Ax3 frame(gp_Pnt(37 * i, 11 * i, 5), gp_Dir(1, i, 3));
    auto circle = [&](double radius) {
      const gp_Ax2 place = frame.Ax2().Translated(gp_Vec(frame.Direction()) * radius);
      return BRepBuilderAPI_MakeEdge(gp_Circ(place, radius), VekPI, 3 * VekPI).Edge();
    };
    const TopoDS_Edge low = circle(1), high = circle(1.4),
                      seam = BRepBuilderAPI_MakeEdge(TopExp::FirstVertex(low), TopExp::FirstVertex(high));
    BRepBuilderAPI_MakeWire border(low, seam, high);
    border.Add(TopoDS::Edge(seam.Reversed()));
    ShapeFix_Face cone(BRepBuilderAPI_MakeFace(new Geom_ConicalSurface(frame, VekPI / 4, 0), border.Wire()));
    cone.Perform();
    TopoDS_Compound faces;
    BRep_Builder().MakeCompound(faces);
    BRep_Builder().Add(faces, cone.Face());
    BRep_Builder().Add(faces, BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(low).Wire()).Face());

    vek::kernel::Mesh(faces, 0.003);
    std::vector<int> points;
    for (TopExp_Explorer face(faces, TopAbs_FACE); face.More(); face.Next()) {
      TopLoc_Location place;
      const auto mesh = BRep_Tool::Triangulation(TopoDS::Face(face.Current()), place);
      ASSERT_FALSE(mesh.IsNull());
      for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
        if (edge.Current().IsSame(low))
          points.push_back(
              BRep_Tool::PolygonOnTriangulation(TopoDS::Edge(edge.Current()), mesh, place)->NbNodes());
    }
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[0], points[1]);
  }
}

// Sides of triangles that no other triangle has: gaps, or borders.
static int CountOpenSides(const std::vector<VekTessellation::Face>& faces) {
  using Point = std::array<float, 3>;
  std::map<std::pair<Point, Point>, int> sides;
  for (const VekTessellation::Face& face : faces)
    for (std::size_t i = 0; i < face.triangles.size(); ++i) {
      auto point = [&](std::size_t corner) {
        const float* place = &face.vertices[3 * face.triangles[corner]];
        return Point{place[0], place[1], place[2]};
      };
      const Point from = point(i), to = point(i % 3 == 2 ? i - 2 : i + 1);
      if (from != to) ++sides[std::minmax(from, to)];
    }
  return static_cast<int>(
      std::count_if(sides.begin(), sides.end(), [](const auto& side) { return side.second % 2 != 0; }));
}

// Many files have such seams, by a rounding error: the mesher would lose most of the face.
TEST_F(Topology, ConesWithALeaningSeamHaveNoGaps) {
  for (const double lean : {1e-15, 2e-9}) {
    SCOPED_TRACE(lean);
    const TopoDS_Shape cone = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCone(10, 5, 5).Shape(),
                                              BRepPrimAPI_MakeBox(gp_Pnt(-10, -10, 2), 12, 20, 10).Shape());
    std::vector<Handle(Geom2d_Line)> sides;
    for (TopExp_Explorer face(cone, TopAbs_FACE); face.More(); face.Next())
      for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next()) {
        const TopoDS_Face& round = TopoDS::Face(face.Current());
        if (!BRep_Tool::IsClosed(TopoDS::Edge(edge.Current()), round)) continue;
        double first, last;
        sides.push_back(Handle(Geom2d_Line)::DownCast(
            BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), round, first, last)));
        sides.back()->SetDirection(gp_Dir2d(lean, sides.back()->Direction().Y()));
      }
    EXPECT_EQ(CountOpenSides(VekTessellateFaces(vek::kernel::CreateBody(factory, cone), 0.01)), 0);
    // A mirrored body has the same lines, and may be meshed at the same time.
    for (const auto& side : sides) EXPECT_EQ(side->Direction().X(), lean);
  }
}

// Some holes lie on the seam, where both sides of the tube have to end in the same points.
TEST_F(Topology, PerforatedTubesHaveNoGaps) {
  constexpr int kAround = 9, kRows = 13;
  constexpr double kRadius = 20;
  const TopoDS_Shape tube = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(kRadius, 10 * kRows).Shape(),
                                            BRepPrimAPI_MakeCylinder(kRadius - 2, 10 * kRows).Shape());
  TopTools_ListOfShape tubes, drills;
  tubes.Append(tube);
  for (int i = 0; i < kAround * kRows; ++i) {
    const double angle = 2 * VekPI * (i % kAround) / kAround;
    const gp_Dir out(std::cos(angle), std::sin(angle), 0);
    drills.Append(BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(0, 0, 10 * (i / kAround) + 5), out), 3, 30).Shape());
  }
  BRepAlgoAPI_Cut cut;
  cut.SetArguments(tubes);
  cut.SetTools(drills);
  cut.SetRunParallel(true);
  cut.Build();
  // In files, curves end a little beside their vertices.
  for (TopExp_Explorer each(cut.Shape(), TopAbs_VERTEX); each.More(); each.Next()) {
    const TopoDS_Vertex vertex = TopoDS::Vertex(each.Current());
    if (BRep_Tool::Tolerance(vertex) < 1e-3)
      BRep_Builder().UpdateVertex(vertex, BRep_Tool::Pnt(vertex).Translated(gp_Vec(0, 0, 1e-4)), 1e-3);
  }
  VekBody* body = vek::kernel::CreateBody(factory, cut.Shape());
  EXPECT_EQ(CountOpenSides(VekTessellateFaces(body, 0.1)), 0);
}

// Holes in rows make the mesher of the kernel search for hours.
TEST_F(Topology, SievesAreClosedMeshes) {
  constexpr int kAcross = 12;
  constexpr double kSize = 10 * kAcross, kHeight = 5, kRadius = 3;
  BRepBuilderAPI_MakeFace sieve(gp_Pln(), 0, kSize, 0, kSize);
  for (int i = 0; i < kAcross * kAcross; ++i) {
    const gp_Ax2 place(gp_Pnt(10 * (i % kAcross) + 5, 10 * (i / kAcross) + 5, 0), -gp::DZ());
    sieve.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(place, kRadius))));
  }
  gp_Trsf turn, mirror;
  turn.SetRotation(gp_Ax1(gp_Pnt(3, 4, 5), gp_Dir(1, 2, 3)), 1);
  mirror.SetMirror(gp_Ax2(gp_Pnt(), gp_Dir(1, 2, 3)));
  const TopoDS_Shape plate = BRepPrimAPI_MakePrism(sieve, gp_Vec(0, 0, kHeight));
  for (const gp_Trsf& map : {gp_Trsf(), turn, mirror}) {
    VekBody* body = vek::kernel::CreateBody(factory, vek::kernel::Moved(plate, map));
    for (double sag : {0.5, 0.01}) {
      SCOPED_TRACE(sag);
      double volume = 0;
      const std::vector<VekTessellation::Face> faces = VekTessellateFaces(body, sag);
      EXPECT_EQ(CountOpenSides(faces), 0);
      for (const VekTessellation::Face& face : faces) {
        EXPECT_LE(face.sag, sag);
        auto corner = [&](int i) {
          const float* place = &face.vertices[3 * face.triangles[i]];
          return gp_XYZ(place[0], place[1], place[2]);
        };
        for (std::size_t i = 0; i < face.triangles.size(); i += 3)
          volume += corner(i) * (corner(i + 1) ^ corner(i + 2)) / 6;
      }
      const double holes = kAcross * kAcross * VekPI * kRadius * kRadius * kHeight;
      EXPECT_NEAR(volume, kSize * kSize * kHeight - holes, sag * holes);
    }
  }
}

// Else it would show through the gaps between them, or run into the plate.
TEST(Meshes, PinsFitIntoTheHolesOfSieves) {
  constexpr int kAcross = 12;
  constexpr double kSize = 10 * kAcross, kRadius = 3;
  auto measure = [](const TopoDS_Face& face, double sag) {
    vek::kernel::Mesh(face, sag);
    TopLoc_Location place;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
    double area = 0;
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
      auto corner = [&](int k) { return mesh->Node(mesh->Triangle(i)(k)).XYZ(); };
      area += ((corner(2) - corner(1)) ^ (corner(3) - corner(1))).Modulus() / 2;
    }
    return area;
  };
  for (double sag : {0.5, 0.1, 0.01}) {
    SCOPED_TRACE(sag);
    BRepBuilderAPI_MakeFace sieve(gp_Pln(), 0, kSize, 0, kSize);
    for (int i = 0; i < kAcross * kAcross; ++i) {
      const gp_Ax2 place(gp_Pnt(10 * (i % kAcross) + 5, 10 * (i / kAcross) + 5, 0), -gp::DZ());
      sieve.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(place, kRadius))));
    }
    const TopoDS_Wire round = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(gp::XOY(), kRadius)));
    const double pins = kAcross * kAcross * measure(BRepBuilderAPI_MakeFace(round).Face(), sag);
    EXPECT_NEAR(measure(sieve.Face(), sag) + pins, kSize * kSize, 0.01);
  }
}

TEST(Meshes, FollowRoundFacesWithManyHoles) {
  constexpr int kAcross = 12;
  constexpr double kSag = 0.1, kPart = 0.7;  // of the way from hole to hole
  const gp_Ax3 frame(gp_Pnt(300, 20, 10), gp_Dir(1, 2, 3));
  TColgp_Array2OfPnt waves(1, 9, 1, 9);
  for (int i = 1; i <= 9; ++i)
    for (int j = 1; j <= 9; ++j) waves.SetValue(i, j, gp_Pnt(i * 40, j * 40, 10 * std::sin(i) * std::cos(j)));
  const Handle(Geom_BSplineSurface) sheet = GeomAPI_PointsToBSplineSurface(waves).Surface();
  struct {
    const char* name;
    Handle(Geom_Surface) surface;
    double width, height;  // in its parameters
  } cases[] = {{"drum with its seam", new Geom_CylindricalSurface(frame, 40), 2 * VekPI, 180},
               {"part of a drum", new Geom_CylindricalSurface(frame, 40), 4, 180},
               {"funnel", new Geom_ConicalSurface(frame, 0.5, 20), 2 * VekPI, 180},
               {"ring", new Geom_ToroidalSurface(frame, 60, 20), 2 * VekPI, 2 * VekPI},
               {"waves", Handle(Geom_Surface)(sheet), 1, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    BRepBuilderAPI_MakeFace sieve(c.surface, 0, c.width, 0, c.height, 1e-6);
    const double across = c.width / kAcross, along = c.height / kAcross;
    for (int i = 0; i < kAcross * kAcross; ++i) {
      const gp_Pnt2d place((i % kAcross + 0.5) * across, (i / kAcross + 0.5) * along);
      const bool isHigh = along > across;
      const Handle(Geom2d_Curve) hole =
          new Geom2d_Ellipse(gp_Ax2d(place, isHigh ? gp_Dir2d(0, 1) : gp_Dir2d(1, 0)),
                             std::max(across, along) * kPart / 2, std::min(across, along) * kPart / 2);
      sieve.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(hole->Reversed(), c.surface)));
    }
    TopoDS_Face face = sieve.Face();
    BRepLib::BuildCurves3d(face);
    vek::kernel::Mesh(face, kSag);
    TopLoc_Location place;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
    ASSERT_FALSE(mesh.IsNull());
    ASSERT_TRUE(mesh->HasUVNodes());
    for (int i = 1; i <= mesh->NbNodes(); ++i) {
      const gp_Pnt2d onFace = mesh->UVNode(i);
      EXPECT_LT(c.surface->Value(onFace.X(), onFace.Y()).Distance(mesh->Node(i)), 1e-4);
    }
    double area = 0;
    GeomAPI_ProjectPointOnSurf foot;
    foot.Init(c.surface, 0, c.width, 0, c.height);
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
      auto corner = [&](int k) { return mesh->Node(mesh->Triangle(i)(k)).XYZ(); };
      const gp_XYZ a = corner(1), b = corner(2), c = corner(3), normal = (b - a) ^ (c - a);
      area += normal.Modulus() / 2;
      if (i % 50) continue;
      foot.Perform((a + b + c) / 3);
      ASSERT_GT(foot.NbPoints(), 0);
      EXPECT_LE(foot.LowerDistance(), kSag);
      double u = 0, v = 0;
      foot.LowerDistanceParameters(u, v);
      gp_Pnt point;
      gp_Vec du, dv;
      BRep_Tool::Surface(face)->D1(u, v, point, du, dv);
      EXPECT_GT(normal.Normalized() * du.Crossed(dv).Normalized().XYZ(), 0.95);
    }
    GProp_GProps exact;
    BRepGProp::SurfaceProperties(face, exact);
    EXPECT_NEAR(area, exact.Mass(), 0.02 * exact.Mass());
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
      EXPECT_FALSE(BRep_Tool::PolygonOnTriangulation(TopoDS::Edge(edge.Current()), mesh, place).IsNull());
  }
}

// A strip along X that turns over within some hundredths of a millimetre.
static TopoDS_Face AbruptlyTwisted() {
  constexpr double kHalf = 0.01;
  std::vector<double> places{0, 0, 0, 0, 20, 40};
  for (int i = -2; i <= 2; ++i) places.push_back(50 + i * kHalf / 2);
  places.insert(places.end(), {60, 80, 100, 100, 100, 100});
  const int count = static_cast<int>(places.size()) - 4;
  TColgp_Array2OfPnt poles(1, count, 1, 2);
  for (int i = 1; i <= count; ++i) {
    const double x = (places[i] + places[i + 1] + places[i + 2]) / 3,
                 turn = VekPI * std::clamp((x - 50 + kHalf) / (2 * kHalf), 0.0, 1.0);
    const gp_XYZ middle(x, 0, 0), half(0, 10 * std::cos(turn), 10 * std::sin(turn));
    poles(i, 1) = middle + half;
    poles(i, 2) = middle - half;
  }
  TColStd_Array1OfReal along(1, count - 2), across(1, 2);
  TColStd_Array1OfInteger timesAlong(1, count - 2), timesAcross(1, 2);
  for (int i = 1; i <= count - 2; ++i) along(i) = places[i + 2];
  timesAlong.Init(1);
  timesAlong(1) = timesAlong(count - 2) = 4;
  timesAcross.Init(2);
  across(1) = 0;
  across(2) = 20;
  return BRepBuilderAPI_MakeFace(new Geom_BSplineSurface(poles, along, across, timesAlong, timesAcross, 3, 1),
                                 1e-6);
}

// Triangles tell them only roughly, most of all at the border of a face.
TEST_F(Topology, NormalsOfMeshesAreThoseOfTheSurface) {
  gp_Trsf mirror;
  mirror.SetMirror(gp_Ax2({5, 0, 0}, {1, 0, 0}));
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(10);
  for (const TopoDS_Shape& shape : {ball, vek::kernel::Moved(ball, mirror)})
    for (const VekTessellation::Face& face :
         VekTessellateFaces(vek::kernel::CreateBody(factory, shape), 0.5)) {
      const float middle = shape.IsSame(ball) ? 0 : 10;
      for (std::size_t i = 0; i < face.vertices.size(); i += 3) {
        const VekMathVector out(face.vertices[i] - middle, face.vertices[i + 1], face.vertices[i + 2]);
        if (std::abs(out.GetZ()) > 9.99) continue;  // a pole
        EXPECT_NEAR(out * VekMathVector(face.normals[i], face.normals[i + 1], face.normals[i + 2]), 10, 1e-4);
      }
    }
}

// To refine the mesh of the twist takes minutes.
TEST_F(Topology, AbruptlyTwistedBodiesAreMeshedRoughly) {
  const TopoDS_Shape body = BRepPrimAPI_MakePrism(AbruptlyTwisted(), gp_Vec(0, 0, 5));
  const std::vector<VekTessellation::Face> faces =
      VekTessellateFaces(vek::kernel::CreateBody(factory, body), 0.02);
  std::size_t corners = 0;
  for (const VekTessellation::Face& face : faces) {
    EXPECT_FALSE(face.triangles.empty());
    corners += face.triangles.size();
  }
  EXPECT_LT(corners, 300000u);
}

// Its ends are one face in two places.
TEST_F(Topology, RodsAreClosedMeshesThoughSomebodyLookedCloserAtOneEnd) {
  const TopoDS_Wire round = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(gp::XOY(), 5)));
  const TopoDS_Face end = BRepBuilderAPI_MakeFace(round);
  const TopoDS_Shape rod = BRepPrimAPI_MakePrism(end, gp_Vec(0, 0, 20));
  vek::kernel::Mesh(end, 0.001);
  EXPECT_EQ(CountOpenSides(VekTessellateFaces(vek::kernel::CreateBody(factory, rod), 0.01)), 0);
}

// Where the mesher misses the sag it must not be asked again with each call.
TEST(Meshes, CountAsFineAsTheyWereWanted) {
  constexpr double kSag = 0.1;
  TColgp_Array2OfPnt points(1, 6, 1, 6);
  for (int i = 1; i <= 6; ++i)
    for (int j = 1; j <= 6; ++j) points.SetValue(i, j, gp_Pnt(i * 20, j * 20, 8 * std::sin(i) * std::cos(j)));
  const TopoDS_Face sheet =
      BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1.0e-6).Face();
  vek::kernel::Mesh(sheet, kSag);
  TopLoc_Location place;
  EXPECT_LE(BRep_Tool::Triangulation(sheet, place)->Deflection(), kSag);
}

// Faces of one surface are no cells of one another, but the kernel may write on their surface.
TEST(WorkSideBySide, GoesOneAfterAnotherWhereASurfaceIsShared) {
  constexpr int kSurfaces = 3, kFaces = 3000;
  Handle(Geom_Surface) surfaces[kSurfaces];
  for (Handle(Geom_Surface) & surface : surfaces) surface = new Geom_Plane(gp_Pln());
  std::vector<std::vector<TopoDS_Shape>> faces;
  std::vector<int> expected[kSurfaces], done[kSurfaces];
  for (int i = 0; i < kFaces; ++i) {
    faces.push_back({BRepBuilderAPI_MakeFace(surfaces[i % kSurfaces], 0, 1, 0, 1, 1e-6).Face()});
    expected[i % kSurfaces].push_back(i);
  }
  for (std::vector<int>& list : done) list.reserve(kFaces);
  vek::geometry::WorkSideBySide(faces, [&](int i) { done[i % kSurfaces].push_back(i); });
  for (int i = 0; i < kSurfaces; ++i) EXPECT_EQ(done[i], expected[i]);
}

TEST_F(Topology, DifferentBodiesAreMeshedSideBySide) {
  VekBody *rod = Cylinder({0, 0, 0}, 10, 5), *other = Cylinder({50, 0, 0}, 4, 9);
  VekPrepareTessellation({{rod, 0.01}, {other, 0.01}, {rod, 0.1}});
  for (VekBody* body : {rod, other}) {
    for (TopExp_Explorer face(vek::kernel::ShapeOf(body), TopAbs_FACE); face.More(); face.Next()) {
      TopLoc_Location place;
      EXPECT_TRUE(BRep_Tool::Triangulation(TopoDS::Face(face.Current()), place));
    }
    EXPECT_EQ(CountOpenSides(VekTessellateFaces(body, 0.01)), 0);
  }
}

// A flat face is exact however it was meshed, but its border is not.
TEST_F(Topology, DiscsAreRoundOnceSomebodyLooksCloser) {
  constexpr double kRadius = 10;
  for (bool areTogether : {false, true}) {
    SCOPED_TRACE(areTogether);
    VekListPtrVekFace faces;
    Cylinder({0, 0, 0}, kRadius, 5)->GetCells(2, faces);
    for (double sag : {2.0, 0.01}) {
      if (areTogether) VekPrepareTessellation({faces.begin(), faces.end()}, sag);
      for (VekFace* face : faces) {
        if (!face->GetPlane()) continue;
        const VekTessellation::Face disc = VekTessellateFaces(face, sag)[0];
        const auto corners = disc.vertices.size() / 3;
        EXPECT_LE(kRadius * (1 - std::cos(VekPI / corners)), disc.sag + 1e-6);
        EXPECT_LE(disc.sag, sag);
      }
    }
  }
}
