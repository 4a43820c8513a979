#include "platform/products/step_repair.h"

#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Surface.hxx>
#include <Interface_Static.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_Wire.hxx>
#include <ShapeProcess_ShapeContext.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <XSAlgo.hxx>
#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/geometry/kernel_releases.h"
#include "platform/products/step_material.h"
#include "platform/products/step_round_faces.h"

namespace vek::step {

namespace {

// ---- What is right already ----

// One loop of a face, walked edge by edge in the parameters of the surface.
class Loop {
 public:
  Loop(const TopoDS_Face& face, const TopoDS_Shape& wire)
      : isReversed_(wire.Orientation() == TopAbs_REVERSED), isSound_(true) {
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    // The edges of a reversed wire lie in the order in which they would follow each other forwards.
    for (TopoDS_Iterator edge(wire.Oriented(TopAbs_FORWARD)); edge.More() && isSound_; edge.Next())
      isSound_ = Add(TopoDS::Edge(edge.Value()), face, *surface);
    isSound_ = isSound_ && !start_.IsNull() && end_.IsSame(start_) && Meets(from_, at_);
  }

  // Closed, and everywhere on the surface.
  bool IsSound() const { return isSound_; }
  // Above 0 when the face lies to its left.
  double GetArea() const { return isReversed_ ? -area_ : area_; }

 private:
  static bool Meets(const gp_Pnt2d& a, const gp_Pnt2d& b) {
    constexpr double kGap = 1.0e-3;  // of parameters: the vertex tells better whether two edges meet
    // Each by itself: around a long part a whole turn is little beside its length.
    auto meet = [](double p, double q) { return std::abs(p - q) <= kGap * (1 + std::abs(p)); };
    return meet(a.X(), b.X()) && meet(a.Y(), b.Y());
  }

  bool Add(const TopoDS_Edge& edge, const TopoDS_Face& face, const Geom_Surface& surface) {
    TopoDS_Vertex start, end;
    TopExp::Vertices(edge, start, end, true);
    // A seam has two curves on the surface. Which one is meant goes by its direction in the face.
    TopoDS_Edge inFace = edge;
    if (isReversed_) inFace.Reverse();
    double first, last;
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(inFace, face, first, last);
    if (start.IsNull() || end.IsNull() || curve.IsNull() || !FollowsEdge(edge, surface, *curve, first, last))
      return false;
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(first, last);
    const gp_Pnt2d begin = curve->Value(first);
    if (start_.IsNull()) {
      start_ = start;
      from_ = at_ = begin;
    } else if (!start.IsSame(end_) || !Meets(at_, begin)) {
      return false;
    }
    const int pieces = curve->IsKind(STANDARD_TYPE(Geom2d_Line)) ? 1 : 8;
    for (int i = 1; i <= pieces; ++i) {
      const gp_Pnt2d next = curve->Value(first + (last - first) * i / pieces);
      area_ += (at_.XY() - from_.XY()) ^ (next.XY() - from_.XY());
      at_ = next;
    }
    end_ = end;
    return true;
  }

  TopoDS_Vertex start_, end_;
  gp_Pnt2d from_, at_;
  double area_ = 0;
  bool isReversed_, isSound_;
};

// One loop runs around the face, all others around its holes.
bool IsSound(const TopoDS_Shape& shape) {
  const TopoDS_Face face = TopoDS::Face(shape.Oriented(TopAbs_FORWARD));
  double inside = 0, holes = 0;
  int outerLoops = 0;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    const Loop loop(face, wire.Value());
    if (!loop.IsSound()) return false;
    if (loop.GetArea() > 0) {
      inside += loop.GetArea();
      ++outerLoops;
    } else {
      holes -= loop.GetArea();
    }
  }
  return outerLoops == 1 && inside > holes;
}

std::vector<TopoDS_Face> ListDoubtfulFaces(const TopoDS_Shape& shape) {
  auto isSound = [](const TopoDS_Shape& face) {
    try {
      return IsSound(face);
    } catch (const Standard_Failure&) {
      return false;
    }
  };
  std::vector<TopoDS_Face> doubtful;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (!isSound(face.Current())) doubtful.push_back(TopoDS::Face(face.Current()));
  return doubtful;
}

// ---- Repair ----

// Splines may have knots beyond both ends. Where an edge lies a little beside its face the kernel looks for
// points out there, too, and writes past its own lists.
void TakeOffOuterKnots(const TopoDS_Shape& shape) {
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) {
    double first = 0, last = 0;
    const auto curve =
        Handle(Geom_BSplineCurve)::DownCast(BRep_Tool::Curve(TopoDS::Edge(edge.Current()), first, last));
    if (!curve.IsNull() && !curve->IsPeriodic() && curve->FirstUKnotIndex() > 1)
      curve->Segment(curve->FirstParameter(), curve->LastParameter());
  }
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    TopLoc_Location place;
    const auto surface =
        Handle(Geom_BSplineSurface)::DownCast(BRep_Tool::Surface(TopoDS::Face(face.Current()), place));
    if (surface.IsNull() || surface->IsUPeriodic() || surface->IsVPeriodic()) continue;
    if (surface->FirstUKnotIndex() == 1 && surface->FirstVKnotIndex() == 1) continue;
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    surface->Segment(u1, u2, v1, v2);
  }
}

// By this the kernel finds the cells again that names and colours belong to.
Handle(Standard_Transient)
    MakeHistory(const TopoDS_Shape& shape, const char* settings, const Handle(ShapeBuild_ReShape) & changes,
                const TopoDS_Shape& result) {
  Handle(ShapeProcess_ShapeContext) history =
      new ShapeProcess_ShapeContext(shape, Interface_Static::CVal(settings));
  history->SetDetalisation(TopAbs_EDGE);
  history->RecordModification(changes);
  history->SetResult(result);
  return history;
}

// The kernel repairs each loop of a face against all others, and copies the whole face for it: a plate with
// thousands of holes would take minutes. In shapes with such faces the loops stay as they are.
class CrowdedRepair {
 public:
  CrowdedRepair(const TopoDS_Shape& shape, double precision, double widest)
      : shape_(shape), precision_(precision), widest_(widest) {}

  TopoDS_Shape Run(const std::vector<TopoDS_Face>& doubtful) {
    RepairFaces(doubtful);
    if (!IsSoundSolid(result_)) RepairAll();
    return result_;
  }

  const Handle(ShapeBuild_ReShape) & GetChanges() const { return changes_; }

 private:
  template <class Tool>
  void SetUp(Tool& repair, ShapeFix_Face& ofFaces) const {
    repair.SetPrecision(precision_);
    repair.SetMaxTolerance(widest_);
    ofFaces.FixIntersectingWiresMode() = false;
    ofFaces.FixWireTool()->FixSelfIntersectionMode() = false;
  }

  void RepairFaces(const std::vector<TopoDS_Face>& faces) {
    changes_ = new ShapeBuild_ReShape;
    ShapeFix_Face repair;
    repair.SetContext(changes_);
    SetUp(repair, repair);
    for (const TopoDS_Face& face : faces) {
      repair.Init(face);
      repair.Perform();
    }
    result_ = changes_->Apply(shape_);
  }

  void RepairAll() {
    ShapeFix_Shape repair(shape_);
    SetUp(repair, *repair.FixFaceTool());
    repair.Perform();
    changes_ = repair.Context();
    result_ = repair.Shape();
  }

  const TopoDS_Shape& shape_;
  double precision_, widest_;
  Handle(ShapeBuild_ReShape) changes_;
  TopoDS_Shape result_;
};

class Repair : public kernel::ShapeFinisher {
 public:
  std::optional<TopoDS_Shape> Finish(const TopoDS_Shape& shape, const Request& request,
                                     Handle(Standard_Transient) & changes) const override {
    TakeOffOuterKnots(shape);
    const std::vector<TopoDS_Face> doubtful = ListDoubtfulFaces(shape);
    if (doubtful.empty() && IsSoundSolid(shape)) return shape;
    for (const TopoDS_Face& face : doubtful) LayOutRoundFace(face);
    if (HasCrowdedFace(shape)) {
      CrowdedRepair repair(shape, request.precision, request.widest);
      const TopoDS_Shape result = repair.Run(doubtful);
      changes = MakeHistory(shape, request.settings, repair.GetChanges(), result);
      return result;
    }
    if (HasLongFaces(shape)) try {
        QuickRepair repair(shape);
        repair.SetPrecision(request.precision);
        repair.SetMaxTolerance(request.widest);
        repair.FixWireTool()->FixSameParameterMode() = false;
        repair.Perform();
        changes = MakeHistory(shape, request.settings, repair.Context(), repair.Shape());
        return repair.Shape();
      } catch (const Standard_Failure&) {  // what is damaged the kernel leaves as it is
      }
    return std::nullopt;
  }
};

}  // namespace

bool HasCrowdedFace(const TopoDS_Shape& shape) {
  constexpr int kManyLoops = 200;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (face.Current().NbChildren() > kManyLoops) return true;
  return false;
}

RepairsOnlyWhatNeedsIt::RepairsOnlyWhatNeedsIt() : usual_(XSAlgo::AlgoContainer()) {
  XSAlgo::SetAlgoContainer(new Repair);
}
RepairsOnlyWhatNeedsIt::~RepairsOnlyWhatNeedsIt() {
  XSAlgo::SetAlgoContainer(usual_);
}

}  // namespace vek::step
