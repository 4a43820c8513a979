#include <BOPAlgo_Alerts.hxx>
#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Section.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <Geom_BSplineCurve.hxx>
#include <IntTools_Context.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Wireframe.hxx>
#include <ShapeUpgrade_ShapeDivideClosed.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <functional>
#include <memory>
#include <sstream>
#include <vector>

#include "platform/geometry/distant_features.h"
#include "platform/geometry/nearby_boolean.h"
#include "platform/geometry/operations.h"
#include "platform/geometry/side_check.h"
#include "platform/geometry/volume_check.h"

namespace vek::geometry {

namespace {

constexpr double kResolution = 1.0e-4, kCoarsest = 100 * kResolution;

template <class Algorithm>
std::unique_ptr<BRepAlgoAPI_BuilderAlgo> Prepare(const TopTools_ListOfShape& tools) {
  auto work = std::make_unique<Algorithm>();
  work->SetTools(tools);
  return work;
}

bool IsEmpty(const TopoDS_Shape& shape) {
  return shape.IsNull() || !TopExp_Explorer(shape, TopAbs_VERTEX).More();
}

bool AreApart(const TopoDS_Shape& a, const TopoDS_Shape& b, double gap = 0) {
  Bnd_Box first, second;
  BRepBndLib::Add(a, first);
  first.Enlarge(gap);
  BRepBndLib::Add(b, second);
  return first.IsOut(second);
}

double SizeOf(const TopoDS_Shape& shape) {
  Bnd_Box box;
  BRepBndLib::Add(shape, box);
  return box.IsVoid() ? 0 : std::sqrt(box.SquareExtent());
}

bool HasMoreFaces(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  TopExp_Explorer ofA(a, TopAbs_FACE), ofB(b, TopAbs_FACE);
  for (; ofA.More() && ofB.More(); ofA.Next()) ofB.Next();
  return ofA.More();
}

// What both have in common may be asked either way round: then the one with more faces is cut.
bool CutsTool(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  return operation == Operation::Common && HasMoreFaces(tool, object);
}

bool IsWire(const TopoDS_Shape& shape) {
  return !TopExp_Explorer(shape, TopAbs_FACE).More() && TopExp_Explorer(shape, TopAbs_EDGE).More();
}

// Whether plane faces of both lie so near to each other that they count as one. A cut between them would
// leave a film that nobody sees, in place of the wall along which it runs.
bool HaveFacesThatAllButTouch(const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  constexpr double kTouching = 1e-7, kParallel = 1e-3;
  auto forEachPlane = [](const TopoDS_Shape& shape, auto act) {
    for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
      if (const BRepAdaptor_Surface surface(TopoDS::Face(face.Current()), false);
          surface.GetType() == GeomAbs_Plane)
        act(surface.Plane(), face.Current());
  };
  auto findGap = [](const gp_Pln& plane, const TopoDS_Shape& face) {
    double gap = 0;
    for (TopExp_Explorer corner(face, TopAbs_VERTEX); corner.More() && gap < kResolution; corner.Next())
      gap = std::max(gap, plane.Distance(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current()))));
    return gap;
  };
  std::vector<std::pair<gp_Pln, TopoDS_Shape>> sides;
  forEachPlane(tool, [&](const gp_Pln& plane, const TopoDS_Shape& face) { sides.emplace_back(plane, face); });
  bool isAny = false;
  forEachPlane(object, [&](const gp_Pln& plane, const TopoDS_Shape& face) {
    for (const auto& [side, sideFace] : sides) {
      if (isAny || !side.Axis().IsParallel(plane.Axis(), kParallel)) continue;
      const double gap = findGap(side, face);
      isAny = gap > kTouching && gap < kResolution && !AreApart(face, sideFace, kResolution);
    }
  });
  return isAny;
}

// Lines on the skin of what was taken away lie on what is left, as those of a thread do that is cut along its
// axis: they stay.
TopoDS_Shape DropLinesWithin(const TopoDS_Shape& pieces, const TopoDS_Shape& tool) {
  TopoDS_Compound kept;
  BRep_Builder builder;
  builder.MakeCompound(kept);
  BRepClass3d_SolidClassifier solid(tool);
  for (TopExp_Explorer edge(pieces, TopAbs_EDGE); edge.More(); edge.Next()) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
    solid.Perform(curve.Value((curve.FirstParameter() + curve.LastParameter()) / 2), kResolution);
    if (solid.State() != TopAbs_IN) builder.Add(kept, edge.Current());
  }
  return kept;
}

// Round bodies may have their corners in the very plane that cuts them: edges and faces are asked, too.
std::vector<gp_Pnt> ListPoints(const TopoDS_Shape& shape) {
  std::vector<gp_Pnt> points;
  for (TopExp_Explorer corner(shape, TopAbs_VERTEX); corner.More(); corner.Next())
    points.push_back(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())));
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) {
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge.Current()));
    points.push_back(curve.Value((curve.FirstParameter() + curve.LastParameter()) / 2));
  }
  const Handle(IntTools_Context) context = new IntTools_Context;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    gp_Pnt point;
    gp_Pnt2d onFace;
    if (!BOPTools_AlgoTools3D::PointInFace(TopoDS::Face(face.Current()), point, onFace, context))
      points.push_back(point);
  }
  return points;
}

bool HasPoint(const TopoDS_Shape& shape, TopAbs_State place, const TopoDS_Shape& solid) {
  if (!TopExp_Explorer(solid, TopAbs_SOLID).More()) return false;
  BRepClass3d_SolidClassifier classifier(solid);
  for (const gp_Pnt& point : ListPoints(shape)) {
    classifier.Perform(point, kResolution);
    if (classifier.State() == place) return true;
  }
  return false;
}

// Of faulty bodies the kernel may leave nothing, and not say that it failed.
bool MustLeaveSomething(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  if (operation == Operation::Cut) return HasPoint(object, TopAbs_OUT, tool);
  // What lies within a thread takes the kernel seconds to tell: the simpler one is asked first.
  const bool isToolSimpler = HasMoreFaces(object, tool);
  const TopoDS_Shape &simple = isToolSimpler ? tool : object, &other = isToolSimpler ? object : tool;
  return HasPoint(other, TopAbs_IN, simple) || HasPoint(simple, TopAbs_IN, other);
}

bool IsClosedSolid(const TopoDS_Shape& shape) {
  TopExp_Explorer shell(shape, TopAbs_SHELL);
  bool isClosed = shell.More() && !TopExp_Explorer(shape, TopAbs_FACE, TopAbs_SHELL).More();
  for (; isClosed && shell.More(); shell.Next()) isClosed = BRep_Tool::IsClosed(shell.Current());
  return isClosed;
}

// Nor does it say so when it lost faces: solids must leave solids.
bool IsTorn(const TopoDS_Shape& left, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  return !IsClosedSolid(left) && IsClosedSolid(object) && IsClosedSolid(tool);
}

}  // namespace

// What is left is null when that is nothing. Where nothing else helps, what lies closer than `coarsest` is
// taken for one; what needs less than `finest` was tried before.
static Outcome Build(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool,
                     double coarsest = kCoarsest, double finest = 0) {
  VolumeCheck check(operation, object, tool);
  const TopoDS_Shape& cutter = CutsTool(operation, object, tool) ? object : tool;
  const auto isRight = [&](const TopoDS_Shape& left, double fuzz) {
    if (IsEmpty(left)) return !MustLeaveSomething(operation, object, tool);
    return StaysOnSide(left, operation, cutter, fuzz) && check.IsRight(left);
  };
  const bool almostTouch = HaveFacesThatAllButTouch(object, tool);
  if (!almostTouch && finest == 0)
    if (std::optional<Outcome> outcome = CombineNearby(operation, object, tool);
        outcome && isRight(outcome->shape, 0))
      return *outcome;
  const bool cutsWires = operation == Operation::Cut && IsWire(object) && !IsWire(tool);
  TopTools_ListOfShape objects, tools;
  objects.Append(object);
  tools.Append(tool);
  std::string reasons;
  // Faces that all but touch need another try, which takes what lies closer than that for one.
  // Parts that were modeled far from their origin are less exact still: where that is nothing beside their
  // size, it is better than no cut.
  constexpr double kNothing = 5e-4;
  std::vector<double> attempts{0, kResolution, 10 * kResolution, kCoarsest};
  if (almostTouch) std::swap(attempts[0], attempts[1]);
  for (double fuzz : attempts) {
    if (fuzz > coarsest || (fuzz == kCoarsest && fuzz > kNothing * SizeOf(object))) break;
    if (fuzz < finest) continue;
    std::unique_ptr<BRepAlgoAPI_BuilderAlgo> work;
    if (operation == Operation::Common)
      work = Prepare<BRepAlgoAPI_Common>(tools);
    else if (cutsWires)
      work = Prepare<BRepAlgoAPI_Splitter>(tools);
    else
      work = Prepare<BRepAlgoAPI_Cut>(tools);
    work->SetArguments(objects);
    work->SetNonDestructive(true);  // the operands live on
    // On one core it is the fastest, and safe: several threads would share a table of the kernel that one of
    // them may read while another one lets it grow.
    work->SetRunParallel(false);
    work->SetFuzzyValue(fuzz);
    work->Build();
    if (!work->HasErrors()) {
      const TopoDS_Shape left = cutsWires ? DropLinesWithin(work->Shape(), tool) : work->Shape();
      const bool isNothing = IsEmpty(left);
      if ((isNothing || !IsTorn(left, object, tool)) && isRight(left, fuzz))
        return {isNothing ? TopoDS_Shape() : left, work->History()};
    }
    std::ostringstream report;
    work->DumpErrors(report);
    reasons = report.str();
  }
  throw Standard_Failure(reasons.c_str());
}

static Outcome BuildWithToolAt(const TopLoc_Location& aside, Operation operation, const TopoDS_Shape& object,
                               const TopoDS_Shape& tool) {
  const Outcome outcome = Build(operation, object, tool.Moved(aside));
  Handle(BRepTools_History) history = new BRepTools_History;
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(tool, cells);
  for (int i = 1; i <= cells.Extent(); ++i)
    if (BRepTools_History::IsSupportedType(cells(i))) history->AddModified(cells(i), cells(i).Moved(aside));
  history->Merge(outcome.history);
  return {outcome.shape, history};
}

// All its sides move outwards, so none leaves a film of a wall that it was in line with.
static Outcome BuildWithGrownTool(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  Bnd_Box box;
  BRepBndLib::Add(tool, box);
  const gp_XYZ low = box.CornerMin().XYZ(), high = box.CornerMax().XYZ();
  gp_Trsf growth;
  growth.SetScale((low + high) / 2, 1 + 20 * kResolution / (high - low).Modulus());
  BRepBuilderAPI_Transform grown(tool, growth, true);
  const Outcome outcome = Build(operation, object, grown.Shape());
  TopTools_ListOfShape tools;
  tools.Append(tool);
  Handle(BRepTools_History) history = new BRepTools_History(tools, grown);
  history->Merge(outcome.history);
  return {outcome.shape, history};
}

// Where a thread turns a hundred times, each of its edges may hold the way around all turns: then one attempt
// takes the kernel minutes.
static bool HasEndlessEdges(const TopoDS_Shape& shape) {
  constexpr long kMostPoles = 200000;  // other threads have a tenth
  long poles = 0;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) {
    TopLoc_Location place;
    double first = 0, last = 0;
    const auto curve = Handle(Geom_BSplineCurve)::DownCast(
        BRep_Tool::Curve(TopoDS::Edge(edge.Current()), place, first, last));
    if (!curve.IsNull()) poles += curve->NbPoles();
  }
  return poles > kMostPoles;
}

// Of a thread, a box around a round tool leaves faces that don't turn all around: those the kernel can cut.
// Of a long one that the tool runs along, only a close box does.
static std::optional<Outcome> BuildWithinBox(const TopoDS_Shape& solid, const TopoDS_Shape& tool) {
  Bnd_Box around;
  BRepBndLib::Add(tool, around);
  const gp_XYZ size = around.CornerMax().XYZ() - around.CornerMin().XYZ();
  around.Enlarge(0.01 * (HasEndlessEdges(solid) ? std::min({size.X(), size.Y(), size.Z()}) : size.Modulus()));
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(around.CornerMin(), around.CornerMax()).Shape();
  const std::optional<Outcome> within = CombineAtWalls(Operation::Common, solid, box);
  if (!within || within->shape.IsNull()) return within;
  std::optional<Outcome> outcome;
  try {
    outcome = Build(Operation::Common, within->shape, tool);
  } catch (const Standard_Failure&) {
    outcome = CombineAtRoundWall(within->shape, tool);
    if (!outcome) throw;
  }
  within->history->Merge(outcome->history);
  return Outcome{outcome->shape, within->history};
}

// Without the kernel, as far as the tool allows it.
static Outcome BuildAtWalls(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  std::optional<Outcome> outcome = CombineAtWalls(operation, object, tool);
  if (!outcome && operation == Operation::Common)
    outcome = CutsTool(operation, object, tool) ? BuildWithinBox(tool, object) : BuildWithinBox(object, tool);
  if (!outcome) throw Standard_Failure("The walls of the tool don't cut it.");
  return *outcome;
}

// Some places are too special for the kernel: a cut that touches one bore, and steps aside in the axis of
// another one that crosses it. Then the tool is moved by less than anybody sees. One way may leave a slit
// along that bore, or a film of a wall in line with the cut: another way has fewer faces then.
static Outcome BuildWithMovedTool(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  gp_Trsf way;
  way.SetTranslation(gp_Vec(3, 5, 7) * kResolution);
  const TopLoc_Location aside(way);  // one for all: the kernel tells equal ones apart
  Outcome best = BuildWithToolAt(aside, operation, object, tool);
  const auto tryAnother = [&](auto build) {
    try {
      const Outcome other = build();
      if (HasMoreFaces(best.shape, other.shape)) best = other;
    } catch (const Standard_Failure&) {
    }
  };
  tryAnother([&] { return BuildWithToolAt(aside.Inverted(), operation, object, tool); });
  tryAnother([&] { return BuildWithGrownTool(operation, object, tool); });
  return best;
}

// Where edges lie off their faces, it often copes with free-form faces in place of round ones.
static Outcome BuildWithFreeForms(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool,
                                  double coarsest) {
  const bool isTool = CutsTool(operation, object, tool);
  const TopoDS_Shape& body = isTool ? tool : object;
  BRepBuilderAPI_NurbsConvert free(body, true);
  const Outcome outcome =
      Build(operation, isTool ? object : free.Shape(), isTool ? free.Shape() : tool, coarsest);
  TopTools_ListOfShape bodies;
  bodies.Append(body);
  Handle(BRepTools_History) history = new BRepTools_History(bodies, free);
  history->Merge(outcome.history);
  return {outcome.shape, history};
}

// Both with other cells in the same places. `change` answers what became of them, or null when it has nothing
// to do. Of faulty bodies, whose corners lie off their faces, it would make wrong ones.
using Change = Handle(BRepTools_History) (*)(TopoDS_Shape& body);
static Outcome BuildWithOthers(Operation operation, TopoDS_Shape object, TopoDS_Shape tool, Change change) {
  for (const TopoDS_Shape& body : {object, tool})
    if (BRep_Tool::MaxTolerance(body, TopAbs_VERTEX) > kResolution) throw Standard_Failure("One is faulty.");
  Handle(BRepTools_History) history = new BRepTools_History;
  const Handle(BRepTools_History) changes[] = {change(object), change(tool)};
  if (!changes[0] && !changes[1]) throw Standard_Failure("They are as good as they can be.");
  const Outcome outcome = Build(operation, object, tool, 0);
  for (const Handle(BRepTools_History) & each : {changes[0], changes[1], outcome.history})
    if (each) history->Merge(each);
  return {outcome.shape, history};
}

// Two edges that share a stretch too short for the kernel to tell lead it astray.
static Outcome BuildWithoutShortEdges(Operation operation, const TopoDS_Shape& object,
                                      const TopoDS_Shape& tool) {
  return BuildWithOthers(operation, object, tool, [](TopoDS_Shape& body) {
    constexpr double kShortest = 1e-6;
    ShapeFix_Wireframe edges(body);
    edges.SetPrecision(kShortest);
    edges.ModeDropSmallEdges() = true;
    if (!edges.FixSmallEdges()) return Handle(BRepTools_History)();
    body = edges.Shape();
    return edges.Context()->History();
  });
}

// It may not see that a plane runs all around a bent wire with an uneven seam: halves have none.
static Outcome BuildWithHalves(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  return BuildWithOthers(operation, object, tool, [](TopoDS_Shape& body) {
    ShapeUpgrade_ShapeDivideClosed halves(body);
    if (!halves.Perform()) return Handle(BRepTools_History)();
    body = halves.Result();
    return halves.GetContext()->History();
  });
}

// Turned profiles, and others that are neither flat nor simply round.
static bool HasSweptFaces(const TopoDS_Shape& shape) {
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (BRepAdaptor_Surface(TopoDS::Face(face.Current()), false).GetType() > GeomAbs_Torus) return true;
  return false;
}

// Modelled threads have edges that lie off their faces, and turn round and round. It takes the kernel seconds
// to fail on one.
static bool HasLooseSweptFaces(const TopoDS_Shape& shape) {
  constexpr double kLoose = 1e-5;
  return HasSweptFaces(shape) && BRep_Tool::MaxTolerance(shape, TopAbs_EDGE) > kLoose;
}

// With swept faces, an attempt that takes what lies near for one may cost ten times as much as others, and
// seldom helps: those come last then.
static Outcome BuildSomehow(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  const auto attempt = [&](auto build) -> std::optional<Outcome> {
    try {
      return build();
    } catch (const Standard_Failure&) {
      return std::nullopt;
    }
  };
  const auto cutExactly = [&] { return Build(operation, object, tool, 0); };
  const auto cutAtWalls = [&] { return BuildAtWalls(operation, object, tool); };
  const auto cutFreeForms = [&] { return BuildWithFreeForms(operation, object, tool, 0); };
  std::vector<std::function<Outcome()>> ways;
  double finest = 0;
  const bool isLoose = HasLooseSweptFaces(object) || HasLooseSweptFaces(tool);
  if (isLoose && (HasEndlessEdges(object) || HasEndlessEdges(tool))) return cutAtWalls();
  if (isLoose) ways.push_back(cutAtWalls);
  if ((HasSweptFaces(object) || HasSweptFaces(tool)) && !HaveFacesThatAllButTouch(object, tool)) {
    ways.push_back(cutExactly);
    if (!isLoose) ways.push_back(cutAtWalls);
    ways.push_back(cutFreeForms);
    finest = kResolution;
  }
  const bool cutsAtWallsLast = ways.empty();
  ways.push_back([&] { return Build(operation, object, tool, kCoarsest, finest); });
  for (const auto build : {BuildWithoutShortEdges, BuildWithMovedTool, BuildWithHalves})
    ways.push_back([&, build] { return build(operation, object, tool); });
  if (cutsAtWallsLast) ways.push_back(cutAtWalls);
  for (const std::function<Outcome()>& way : ways)
    if (const auto outcome = attempt(way)) return *outcome;
  return BuildWithFreeForms(operation, object, tool, kResolution);
}

static Outcome BuildWithoutDistant(Operation operation, const TopoDS_Shape& object,
                                   const TopoDS_Shape& tool) {
  const bool cutsTool = CutsTool(operation, object, tool);
  DistantFeatures distant(cutsTool ? tool : object, cutsTool ? object : tool, operation == Operation::Common);
  if (distant.AreMany()) {
    const TopoDS_Shape rest = distant.TakeOut();
    Outcome outcome = BuildSomehow(operation, cutsTool ? object : rest, cutsTool ? rest : tool);
    if (outcome.shape.IsNull()) return outcome;
    if (const auto whole = distant.PutBack(outcome.shape, outcome.history)) return {*whole, outcome.history};
  }
  return BuildSomehow(operation, object, tool);
}

// The history of shapes that were moved back by the way, told of those that were not.
static Handle(BRepTools_History) MoveHistory(const BRepTools_History& ofMoved, const TopLoc_Location& way,
                                             const std::vector<TopoDS_Shape>& operands) {
  Handle(BRepTools_History) history = new BRepTools_History;
  TopTools_IndexedMapOfShape cells;
  for (const TopoDS_Shape& operand : operands) TopExp::MapShapes(operand, cells);
  for (int i = 1; i <= cells.Extent(); ++i) {
    const TopoDS_Shape& cell = cells(i);
    if (!BRepTools_History::IsSupportedType(cell)) continue;
    const TopoDS_Shape moved = cell.Moved(way.Inverted());
    for (const TopoDS_Shape& image : ofMoved.Modified(moved)) history->AddModified(cell, image.Moved(way));
    for (const TopoDS_Shape& made : ofMoved.Generated(moved)) history->AddGenerated(cell, made.Moved(way));
    if (ofMoved.IsRemoved(moved)) history->Remove(cell);
  }
  return history;
}

// Surfaces that cross have a line in common.
static Outcome CombineOrCross(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  const auto isSurface = [](const TopoDS_Shape& shape) {
    return TopExp_Explorer(shape, TopAbs_FACE).More() && !TopExp_Explorer(shape, TopAbs_SOLID).More();
  };
  Outcome outcome = BuildWithoutDistant(operation, object, tool);
  if (operation != Operation::Common || !outcome.shape.IsNull() || !isSurface(object) || !isSurface(tool))
    return outcome;
  BRepAlgoAPI_Section crossing(object, tool, false);
  crossing.SetNonDestructive(true);
  crossing.Build();
  if (crossing.HasErrors() || IsEmpty(crossing.Shape())) return outcome;
  return {crossing.Shape(), crossing.History()};
}

Outcome CombineShapes(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  if (AreApart(object, tool)) return {operation == Operation::Cut ? object : TopoDS_Shape(), nullptr};
  const TopLoc_Location way = kernel::FindWayTo(object);
  if (way.IsIdentity()) return CombineOrCross(operation, object, tool);
  const Outcome moved = CombineOrCross(operation, object.Moved(way.Inverted()), tool.Moved(way.Inverted()));
  return {moved.shape.IsNull() ? moved.shape : moved.shape.Moved(way),
          MoveHistory(*moved.history, way, {object, tool})};
}

static Outcome Explain(const std::function<Outcome()>& combine) {
  return kernel::Run("The bodies could not be combined. Move one of them a little, or repair them.", combine);
}

Outcome Combine(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool) {
  return Explain([&] { return CombineShapes(operation, object, tool); });
}

VekBody* CombineBodies(VekGeoFactory* factory, VekZulJournalList* journal, VekBody* object, VekBody* tool,
                       const std::function<Outcome()>& combine) {
  if (!object || !tool || IsEmpty(kernel::ShapeOf(object)) || IsEmpty(kernel::ShapeOf(tool))) return nullptr;
  const Outcome outcome = Explain(combine);
  VekBody* result = outcome.shape.IsNull() ? nullptr : kernel::CreateBody(factory, outcome.shape);
  kernel::RecordHistory(journal, {object, tool}, result, outcome.history);
  return result;
}
VekBody* CombineBodies(VekGeoFactory* factory, VekZulJournalList* journal, Operation operation,
                       VekBody* object, VekBody* tool) {
  return CombineBodies(factory, journal, object, tool, [&] {
    return CombineShapes(operation, kernel::ShapeOf(object), kernel::ShapeOf(tool));
  });
}

}  // namespace vek::geometry

using namespace vek::geometry;

bool VekIsLongThread(VekBody* body) {
  return HasEndlessEdges(vek::kernel::ShapeOf(body));
}

template <class Operator>
static Operator* NewBoolean(VekGeoFactory* factory, VekTopData* data, Operation operation, VekBody* object,
                            VekBody* tool) {
  return new Deferred<Operator>(
      [=, journal = JournalOf(data), factory = VekGeoFactory_var(factory), object = VekBody_var(object),
       tool = VekBody_var(tool)] { return CombineBodies(factory, journal, operation, object, tool); });
}

VekIZulDynBoolean* VekPGMCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second) {
  if (!factory || (operation != VekDynCommon && operation != VekDynDifference)) return nullptr;
  return NewBoolean<VekIZulDynBoolean>(
      factory, data, operation == VekDynCommon ? Operation::Common : Operation::Cut, first, second);
}
VekIZulDynBoolean* VekZulCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second) {
  return VekPGMCreateDynBoolean(factory, data, operation, first, second);
}

namespace {
class TopBoolean : public VekPGMTopBoolean {
 public:
  TopBoolean(VekGeoFactory* factory, VekZulJournalList* journal) : factory_(factory), journal_(journal) {}
  VekBody* Run(VekBody* tool, VekBody* operand, int operation) override {
    return operation == 1 ? CombineBodies(factory_, journal_, Operation::Common, operand, tool) : nullptr;
  }

 private:
  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
};
}  // namespace

VekPGMTopBoolean* VekPGMCreateTopBooleanOperator(VekGeoFactory* factory, VekTopData* data, VekBody*) {
  return factory ? new TopBoolean(factory, JournalOf(data)) : nullptr;
}
