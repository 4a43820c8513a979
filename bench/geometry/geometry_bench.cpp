// Exact and polyhedral geometry of the size that drawings have. A cut must stay within 1.2 times the time
// that the kernel takes alone.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>

#include "platform/geometry/kernel.h"
#include "platform/geometry/operations.h"
#include "platform/polyhedral/operators.h"
#include "platform/runtime/documents.h"
#include "tests/geometry/kernel_shapes.h"

using namespace vek;

// Times the geometric work behind drawings: cuts and meshes of solids, large numbers of plane
// curves, and polyhedral bodies. For the plate and the rack the same cut is timed twice, in the
// kernel alone and through the platform's operators, so that the two can be compared. The Make
// functions supply the shapes, which CreateBody turns into bodies of a factory and MakePolyhedral
// into triangles. A mesh is stored in the shape itself, so loops that mesh must clean the shape
// again, or the next pass would find the work done.
static constexpr int kHoles = 40;  // in each direction, 10 mm apart
// The same deflection for all meshes, which keeps the times comparable.
static constexpr double kSag = 0.1;

// A plate of 400 × 400 × 10 with 40 × 40 holes, or with another number across.
static TopoDS_Shape MakePlate(int across = kHoles) {
  BRepBuilderAPI_MakeFace face(gp_Pln(), 0, 10 * across, 0, 10 * across);
  for (int i = 0; i < across * across; ++i) {
    // Centers lie in the middle of squares of 10: i = 41 gives (15, 15). With radius 3, a wall of
    // 4 stays between neighbors.
    gp_Pnt center(10 * (i % across) + 5, 10 * (i / across) + 5, 0);
    // The axis points down, so that the circle runs against the outline of the face, as the
    // boundary of a hole has to.
    gp_Circ circle(gp_Ax2(center, -gp::DZ()), 3);
    face.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(circle)));
  }
  return BRepPrimAPI_MakePrism(face, gp_Vec(0, 0, 10));
}
// Cuts through a row of holes.
static TopoDS_Shape MakeTool() {
  // The holes of row 20 reach from y = 202 to 208, so a box that starts at 204 cuts through them
  // off center. On the other sides it stands out beyond the plate, and no two faces coincide.
  return BRepPrimAPI_MakeBox(gp_Pnt(-10, 204, -10), gp_Pnt(410, 410, 20));
}

static void CutPlateInKernel(benchmark::State& state) {
  TopoDS_Shape plate = MakePlate(), tool = MakeTool();
  for (auto _ : state) {
    BRepAlgoAPI_Cut cut(plate, tool);
    TopoDS_Shape result = cut.Shape();
    IMeshTools_Parameters parameters;
    // Meshing the result belongs to the timed work because CutPlate does it as well.
    parameters.Deflection = kSag;
    parameters.Angle = 0.35;
    parameters.MeshAlgo = IMeshTools_MeshAlgoType_Delabella;
    BRepMesh_IncrementalMesh(result, parameters);
    state.PauseTiming();
    // The result shares the faces that the cut left alone with the plate, and these have now been
    // meshed too. Left there, the triangles would make the next pass cheaper.
    BRepTools::Clean(plate);
    state.ResumeTiming();
  }
}
BENCHMARK(CutPlateInKernel)->Unit(benchmark::kMillisecond)->MinTime(5);

static void CutPlate(benchmark::State& state) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekBody *plate = kernel::CreateBody(factory, MakePlate()), *tool = kernel::CreateBody(factory, MakeTool());
  VekListPtrVekFace faces;
  tool->GetCells(2, faces);
  for (auto _ : state) {
    // The journal is declared first because data keeps a pointer to it, so it must be the last to
    // go.
    VekZulJournalList journal;
    VekTopData data(nullptr, &journal);
    VekOwned<VekIZulDynBoolean> cut(VekPGMCreateDynBoolean(factory, &data, VekDynDifference, plate, tool));
    cut->Run();
    kernel::Mesh(kernel::ShapeOf(cut->GetResult()), kSag);
    VekListPtrVekGeometry images;
    for (VekFace* face : faces) journal.FindLasts(face, images);
    // The plane at y = 204 meets 40 holes, which leave 41 strips of it: 39 between the holes and
    // one at each end. The other faces of the tool lie outside the plate and have no image.
    if (images.Size() != kHoles + 1) state.SkipWithError("The cut faces are not those between the holes.");
    state.PauseTiming();
    // The factory keeps each result until it is removed, and would grow from pass to pass.
    factory->Remove(cut->GetResult());
    BRepTools::Clean(kernel::ShapeOf(plate));
    state.ResumeTiming();
  }
}
BENCHMARK(CutPlate)->Unit(benchmark::kMillisecond)->MinTime(5);

// Four times the holes take four times as long. On its own way through them the kernel can get lost for
// hours.
static void MeshSieve(benchmark::State& state) {
  // The argument counts the holes along one side: 30 gives 900 holes, 60 gives 3600.
  const TopoDS_Shape plate = MakePlate(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    kernel::Mesh(plate, kSag);
    state.PauseTiming();
    BRepTools::Clean(plate);
    state.ResumeTiming();
  }
}
BENCHMARK(MeshSieve)->ArgName("across")->Arg(30)->Arg(60)->Unit(benchmark::kMillisecond);

// What a detail shows of a rack with 400 teeth must take less than a fifth of the time that the kernel takes
// alone.
static TopoDS_Shape MakeRack() {
  BRepBuilderAPI_MakePolygon outline;
  // Three corners for each tooth: the second has (10, 20), (13, 28) and (17, 28), and the first
  // corner of the next one ends its flank.
  for (int i = 0; i < 400; ++i)
    for (const gp_Pnt& corner : {gp_Pnt(10 * i, 20, 0), gp_Pnt(10 * i + 3, 28, 0), gp_Pnt(10 * i + 7, 28, 0)})
      outline.Add(corner);
  // The first of these ends the last tooth, as no other follows it; the other two form the base.
  for (const gp_Pnt& corner : {gp_Pnt(4000, 20, 0), gp_Pnt(4000, 0, 0), gp_Pnt(0, 0, 0)}) outline.Add(corner);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 30));
}
static TopoDS_Shape MakeSpot() {
  // The axis runs along y, from below the rack to above its tips. With radius 12 around x = 2005
  // the cylinder covers 1993 to 2017, so it meets only three of the 400 teeth.
  return BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(2005, -10, 15), gp::DY()), 12, 50);
}

static void CutSpotInKernel(benchmark::State& state) {
  const TopoDS_Shape rack = MakeRack(), spot = MakeSpot();
  for (auto _ : state) {
    TopoDS_Shape common = BRepAlgoAPI_Common(rack, spot).Shape();
    benchmark::DoNotOptimize(common);
  }
}
BENCHMARK(CutSpotInKernel)->Unit(benchmark::kMillisecond);

static void CutSpot(benchmark::State& state) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  VekBody *rack = kernel::CreateBody(factory, MakeRack()), *spot = kernel::CreateBody(factory, MakeSpot());
  for (auto _ : state) {
    VekOwned<VekPGMOperator> cut(VekPGMCreateTopRelimitBody(factory, nullptr, spot, rack, 1));
    cut->Run();
    if (!cut->GetResult()) state.SkipWithError("The spot is empty.");
  }
}
BENCHMARK(CutSpot)->Unit(benchmark::kMillisecond);

// A section through the middle of a thread. With twice as many turns it takes less than three times as long.
static void CutThread(benchmark::State& state) {
  // The box begins at y = 0, and that face of it makes the section; the half with positive y is
  // kept.
  const TopoDS_Shape thread = TwistedBar(static_cast<int>(state.range(0))),
                     tool = BRepPrimAPI_MakeBox(gp_Pnt(-50, 0, -50), gp_Pnt(50, 50, 500));
  for (auto _ : state)
    benchmark::DoNotOptimize(geometry::CombineShapes(geometry::Operation::Common, tool, thread));
}
BENCHMARK(CutThread)->ArgName("turns")->Arg(5)->Arg(10)->Unit(benchmark::kMillisecond);

// ---- Curves of a large drawing ----

static constexpr int kCurves = 100'000;

static void FillDrawing(VekGeoFactory* factory) {
  VekPlane* plane = factory->CreatePlane(VekMathPlane());
  for (int i = 0; i < kCurves; ++i) {
    // Curves start on a grid of 1000 × 100: i = 2503 begins at (503, 2). Every fifth is a circle,
    // which makes 20,000 circles and 80,000 lines.
    VekSurParam start(i % 1000, i / 1000);
    if (i % 5 == 0)
      factory->CreatePCircle(start, 0.5, 0, 2 * VekPI, plane);
    else
      factory->CreatePLine(start, start + VekMathVector2D(1, 0.5), plane);
  }
}

static void CreateCurves(benchmark::State& state) {
  std::size_t used = 0;
  for (auto _ : state) {
    std::size_t before = mallinfo2().uordblks;
    VekGeoFactory_var factory = VekCreateGeoFactory();
    FillDrawing(factory);
    // Must be read before the end of the pass, where the factory and its curves go.
    used = mallinfo2().uordblks - before;
  }
  state.counters["bytes per curve"] = static_cast<double>(used) / kCurves;
}
BENCHMARK(CreateCurves)->Unit(benchmark::kMillisecond);

static void SaveAndLoadCurves(benchmark::State& state) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  FillDrawing(factory);
  std::size_t size = 0;
  for (auto _ : state) {
    std::string bytes = VekContainer_var(factory)->Save();
    // The size has to be taken here, since the next line moves the bytes away.
    size = bytes.size();
    // Loading goes into a new factory, so the curves in the first one stay as they are for the
    // next pass.
    VekContainer_var(VekCreateGeoFactory())->Load(std::move(bytes));
  }
  state.counters["bytes per curve"] = static_cast<double>(size) / kCurves;
}
BENCHMARK(SaveAndLoadCurves)->Unit(benchmark::kMillisecond);

// Each curve is cut by the profile of a quick detail.
static void CutCurvesByProfile(benchmark::State& state) {
  VekGeoFactory_var factory = VekCreateGeoFactory();
  FillDrawing(factory);
  VekListValVekBaseUnknown_var curves = VekContainer_var(factory)->ListMembersHere("VekPCurve");
  // The profile must lie on the same surface as the curves that it cuts, so that surface is taken
  // from one of them.
  VekSurface* plane = VekPCurve_var(curves[1])->GetSurface();
  // The circle covers x from 470 to 530 and y from 20 to 80 in a drawing of about 1000 × 100, so
  // most curves lie outside.
  VekPCurve* profile[] = {factory->CreatePCircle({500, 50}, 30, 0, 2 * VekPI, plane)};
  VekOwned<VekPGMSkin> skin(VekPGMCreateTopOldSkin(factory, nullptr, plane, 1, profile));
  skin->Run();
  VekFace_var face = skin->GetResult()->GetDomain(1)->GetCell(1);
  for (auto _ : state) {
    VekOwned<VekIPGMTopologicalOperator> topology(VekPGMCreateTopologicalOperator(factory, nullptr));
    // Every tenth curve is taken. The list counts from 1, so the last index is 100,000, its very
    // end.
    for (int i = 1; i <= kCurves / 10; ++i) {
      VekCurve_var curve = curves[i * 10];
      VekCurve* source = curve;
      VekOwned<VekPGMOperator> wire(VekPGMCreateTopOldWire(factory, nullptr, 1, &source));
      wire->Run();
      int count = 0;
      short* codes = nullptr;
      topology->RelimitWireByFace(wire->GetResult(), face, count, codes);
      // The array of codes is left to the caller to free. When none was made the pointer is still
      // null, which delete[] accepts.
      delete[] codes;
      // The wire served this one cut. If it stayed, the factory would gain a body with each curve.
      topology->Remove(wire->GetResult());
    }
  }
  state.counters["curves"] = kCurves / 10;
}
BENCHMARK(CutCurvesByProfile)->Unit(benchmark::kMillisecond);

// ---- Polyhedral bodies ----

static VekOwned<VekPolyBody> MakePolyhedral(const TopoDS_Shape& shape) {
  // Has to come first: a face has no triangulation to read until the shape is meshed.
  kernel::Mesh(shape, kSag);
  VekPolyBodyJoinDecimateBuilder builder;
  builder.SetStitchTolerance(1.0e-5);
  VekOwned<VekPolyBody> body(VekPolyBody::CreateNative());
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    TopLoc_Location place;
    Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(TopoDS::Face(face.Current()), place);
    // Each face adds its own points after those of the faces before. Nodes count from 1 and points
    // from 0, so with 4 points already there, node 1 becomes index 4 + 1 - 1 = 4.
    int first = static_cast<int>(body->GetPoints().size());
    for (int i = 1; i <= mesh->NbNodes(); ++i)
      body->AddPoint(kernel::FromKernel(mesh->Node(i).Transformed(place)));
    std::vector<VekPolyTriangle> triangles;
    for (int i = 1; i <= mesh->NbTriangles(); ++i) {
      int a, b, c;
      mesh->Triangle(i).Get(a, b, c);
      // The triangles follow the surface, not the face. On a reversed face two corners are
      // swapped, so that they all point out of the solid.
      if (face.Current().Orientation() == TopAbs_REVERSED) std::swap(b, c);
      triangles.push_back({first + a - 1, first + b - 1, first + c - 1});
    }
    body->AddFace(std::move(triangles));
  }
  // Neighboring faces have brought their own points along shared edges; the builder joins those
  // within its tolerance. The body must live until it has run.
  builder.Add(body.get());
  return VekOwned<VekPolyBody>(builder.Run());
}

static void CutPolyhedralPlate(benchmark::State& state) {
  VekOwned<VekPolyBody> plate = MakePolyhedral(MakePlate()), tool = MakePolyhedral(MakeTool());
  int triangles = 0;
  // Only the triangles of the plate are counted, as the size of the input.
  for (int i = 0; i < plate->GetNbFaces(); ++i)
    triangles += static_cast<int>(plate->GetFace(i)->GetTriangles().size());
  for (auto _ : state) {
    VekPolyBody* out = nullptr;
    VekPolyBodyBoolean().Run(plate.get(), nullptr, tool.get(), nullptr, VekPolyDifference, nullptr, out);
    // The operator hands out a plain pointer, and each pass owns its result from here on.
    VekOwned<VekPolyBody> result(out);
    int open = 0;
    // Checks that the cut left no gap between the triangles, which would mean that the result no
    // longer encloses a solid.
    VekPolyBodyIsClosed::IsBodyClosed(out, open);
    if (open) state.SkipWithError("The result is open.");
  }
  state.counters["triangles"] = triangles;
}
BENCHMARK(CutPolyhedralPlate)->Unit(benchmark::kMillisecond);
