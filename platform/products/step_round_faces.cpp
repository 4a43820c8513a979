#include "platform/products/step_round_faces.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_Curve.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeConstruct_ProjectCurveOnSurface.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace vek::step {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kNearPole = 1.0e-5;  // of parts kilometres away, files round corners off

// An edge of a loop, in the parameters of the surface.
struct Way {
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) curve;
  double from, to;  // along the loop: of a reversed edge, from is the greater one

  gp_Pnt2d At(double part) const { return curve->Value(from + (to - from) * part); }
  // Directions along the loop, close to its ends: right there edges may touch.
  gp_Vec2d Leave() const { return {At(0), At(kClose)}; }
  gp_Vec2d Arrive() const { return {At(1 - kClose), At(1)}; }
  static constexpr double kClose = 1.0 / 64;

  void Move(double x, double y) {
    if (x == 0 && y == 0) return;
    curve = Handle(Geom2d_Curve)::DownCast(curve->Translated(gp_Vec2d(x, y)));
  }
};

class RoundLoop {
 public:
  RoundLoop(const TopoDS_Face& face, const TopoDS_Shape& wire)
      : wire_(TopoDS::Wire(wire)), face_(face), surface_(BRep_Tool::Surface(face)) {
    isRing_ = surface_->IsKind(STANDARD_TYPE(Geom_ToroidalSurface));
    if (const auto ball = Handle(Geom_SphericalSurface)::DownCast(surface_); !ball.IsNull())
      poles_ = {{-kTurn / 4, ball->Radius()}, {kTurn / 4, ball->Radius()}};
    if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface_); !cone.IsNull())
      poles_ = {{-cone->RefRadius() / std::sin(cone->SemiAngle()), 1}};
    if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(surface_); !turned.IsNull())
      FindPoles(*turned);
  }

  // False when it does not close.
  bool LayOut() {
    std::vector<Way> waiting;
    for (TopoDS_Iterator edge(wire_.Oriented(TopAbs_FORWARD)); edge.More(); edge.Next()) {
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Value()))) continue;  // made anew at each pole
      waiting.push_back(FindWay(TopoDS::Edge(edge.Value())));
      if (waiting.back().curve.IsNull()) return false;
    }
    if (waiting.empty()) return false;
    Way first = waiting.front();
    ways_.push_back(first);
    waiting.erase(waiting.begin());
    while (!waiting.empty()) {
      const auto next = FindNext(waiting);
      if (next == waiting.end()) return false;
      Join(*next);
      ways_.push_back(*next);
      waiting.erase(next);
    }
    const gp_Pnt2d start = first.At(0);
    Join(first);
    return first.At(0).Distance(start) < kGap;
  }

  // Above 0 when the face lies inside.
  double GetArea() const {
    double area = 0;
    const std::vector<gp_Pnt2d> points = ListPoints();
    for (std::size_t i = 0; i < points.size(); ++i)
      area += points[i].XY() ^ points[(i + 1) % points.size()].XY();
    return wire_.Orientation() == TopAbs_REVERSED ? -area : area;
  }

  // By whole turns, so that its middle lies in the first one.
  void MoveToFirstTurn() {
    gp_Pnt2d low = ways_.front().At(0), high = low;
    for (const gp_Pnt2d& point : ListPoints()) {
      low.SetCoord(std::min(low.X(), point.X()), std::min(low.Y(), point.Y()));
      high.SetCoord(std::max(high.X(), point.X()), std::max(high.Y(), point.Y()));
    }
    auto countTurns = [](double from, double to) { return std::floor((from + to) / 2 / kTurn); };
    Move(-countTurns(low.X(), high.X()), isRing_ ? -countTurns(low.Y(), high.Y()) : 0);
  }

  // By whole turns, into the other one. False when it lies outside.
  bool MoveInto(const RoundLoop& outer) {
    const std::vector<gp_Pnt2d> border = outer.ListPoints();
    const gp_Pnt2d point = ways_.front().At(0.5);
    for (int x = -2; x <= 2; ++x) {
      for (int y = isRing_ ? -2 : 0; y <= (isRing_ ? 2 : 0); ++y) {
        if (!IsInside(border, {point.X() + x * kTurn, point.Y() + y * kTurn})) continue;
        Move(x, y);
        return true;
      }
    }
    return false;
  }

  void Store() const {
    BRep_Builder builder;
    TopoDS_Shape wire = wire_.Oriented(TopAbs_FORWARD);
    std::vector<TopoDS_Shape> old;
    for (TopoDS_Iterator edge(wire); edge.More(); edge.Next()) old.push_back(edge.Value());
    wire.Free(true);
    for (const TopoDS_Shape& edge : old) builder.Remove(wire, edge);
    for (const Way& way : ways_) {
      builder.Add(wire, way.edge);
      StoreCurve(way);
    }
    wire.Free(false);
  }

 private:
  static constexpr double kGap = 1.0e-3;

  // Where its profile ends on the axis.
  void FindPoles(const Geom_SurfaceOfRevolution& turned) {
    const gp_Lin axis(turned.Axis());
    const Handle(Geom_Curve) profile = turned.BasisCurve();
    for (double end : {profile->FirstParameter(), profile->LastParameter()}) {
      if (Precision::IsInfinite(end)) continue;
      gp_Pnt point;
      gp_Vec along;
      profile->D1(end, point, along);
      if (axis.Distance(point) <= kNearPole) poles_.push_back({end, along.Magnitude()});
    }
  }

  // Wherever it lies by whole turns. The curve in the file is best, where it is right.
  Way FindWay(const TopoDS_Edge& edge) const {
    Way way{edge, {}, 0, 0};
    Handle(Geom_Curve) inSpace = BRep_Tool::Curve(edge, way.from, way.to);
    if (inSpace.IsNull()) return way;
    double first, last;
    way.curve = BRep_Tool::CurveOnSurface(edge, face_, first, last);
    if (way.curve.IsNull() || !FollowsEdge(edge, *surface_, *way.curve, first, last)) {
      ShapeConstruct_ProjectCurveOnSurface projection;
      projection.Init(surface_, Precision::Confusion());
      projection.Perform(inSpace, way.from, way.to, way.curve);
    }
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(way.from, way.to);
    // The kernel writes some curves a turn below the ball.
    const bool isBall = surface_->IsKind(STANDARD_TYPE(Geom_SphericalSurface));
    if (isBall && !way.curve.IsNull()) way.Move(0, -std::round(way.At(0.5).Y() / kTurn) * kTurn);
    return way;
  }

  // Where an edge ends at a pole: 1 when it comes from below, else -1.
  int FindPole(const Way& way) const {
    const double end = way.At(1).Y();
    const double near = std::max(BRep_Tool::Tolerance(TopExp::LastVertex(way.edge, true)), kNearPole);
    for (const Pole& pole : poles_)
      if (std::abs(end - pole.y) * pole.scale <= near) return way.At(0.5).Y() < end ? 1 : -1;
    return 0;
  }

  // Between an edge that ends at a vertex and one that starts there, on the side of the face. Above 0, up to
  // a whole turn.
  double FindAngle(const Way& last, const Way& next) const {
    const gp_Pnt2d end = last.At(1);
    const int pole = FindPole(last);
    double angle =
        pole != 0 ? pole * (end.X() - next.At(0).X()) : next.Leave().Angle(last.Arrive().Reversed());
    if (wire_.Orientation() == TopAbs_REVERSED) angle = -angle;
    angle = std::remainder(angle, kTurn);
    return angle < kGap ? angle + kTurn : angle;
  }

  // Several edges can start at the same vertex, and files have them in any order: where the seams of a ring
  // cross, for one. The face lies between neighbours.
  std::vector<Way>::iterator FindNext(std::vector<Way>& waiting) const {
    const Way& last = ways_.back();
    const TopoDS_Vertex vertex = TopExp::LastVertex(last.edge, true);
    auto found = waiting.end();
    double smallest = 2 * kTurn;
    for (auto next = waiting.begin(); next != waiting.end(); ++next) {
      if (!TopExp::FirstVertex(next->edge, true).IsSame(vertex)) continue;
      const double angle = FindAngle(last, *next);
      if (angle >= smallest) continue;
      found = next;
      smallest = angle;
    }
    return found;
  }

  // Moves the next edge by whole turns to where the last one ends.
  void Join(Way& next) {
    const gp_Pnt2d end = ways_.back().At(1), start = next.At(0);
    const int pole = FindPole(ways_.back());
    if (pole == 0) {
      next.Move(std::round((end.X() - start.X()) / kTurn) * kTurn,
                isRing_ ? std::round((end.Y() - start.Y()) / kTurn) * kTurn : 0);
      return;
    }
    const double angle = FindAngle(ways_.back(), next);
    const bool isForward = (wire_.Orientation() == TopAbs_REVERSED) == (pole > 0);
    const double way = isForward ? angle : -angle;
    next.Move(end.X() + way - start.X(), 0);
    const TopoDS_Vertex vertex = TopExp::LastVertex(ways_.back().edge, true);
    ways_.push_back(MakePole(vertex, {std::min(end.X(), end.X() + way), end.Y()}, angle, isForward));
  }

  Way MakePole(const TopoDS_Vertex& vertex, const gp_Pnt2d& start, double angle, bool isForward) const {
    BRep_Builder builder;
    Way pole{{}, new Geom2d_Line(start, gp::DX2d()), 0, angle};
    builder.MakeEdge(pole.edge);
    builder.Degenerated(pole.edge, true);
    builder.Add(pole.edge, vertex.Oriented(TopAbs_FORWARD));
    builder.Add(pole.edge, vertex.Oriented(TopAbs_REVERSED));
    if (isForward) return pole;
    pole.edge.Reverse();
    std::swap(pole.from, pole.to);
    return pole;
  }

  void Move(double turnsX, double turnsY) {
    for (Way& way : ways_) way.Move(turnsX * kTurn, turnsY * kTurn);
  }

  std::vector<gp_Pnt2d> ListPoints() const {
    constexpr int kPieces = 32;
    std::vector<gp_Pnt2d> points;
    for (const Way& way : ways_)
      for (int i = 0; i < kPieces; ++i) points.push_back(way.At(double(i) / kPieces));
    return points;
  }

  static bool IsInside(const std::vector<gp_Pnt2d>& border, const gp_Pnt2d& point) {
    bool isInside = false;
    for (std::size_t i = 0; i < border.size(); ++i) {
      const gp_Pnt2d &a = border[i], &b = border[(i + 1) % border.size()];
      if ((a.Y() > point.Y()) != (b.Y() > point.Y()) &&
          point.X() < a.X() + (b.X() - a.X()) * (point.Y() - a.Y()) / (b.Y() - a.Y()))
        isInside = !isInside;
    }
    return isInside;
  }

  // A seam has a curve for each of its two directions.
  void StoreCurve(const Way& way) const {
    const bool isReversed = way.edge.Orientation() != wire_.Orientation();
    const TopoDS_Edge edge = TopoDS::Edge(way.edge.Oriented(TopAbs_FORWARD));
    const auto other = std::find_if(ways_.begin(), ways_.end(), [&](const Way& candidate) {
      return candidate.edge.IsSame(edge) && candidate.edge.Orientation() != way.edge.Orientation();
    });
    const double tolerance = BRep_Tool::Tolerance(edge);
    BRep_Builder builder;
    if (other == ways_.end())
      builder.UpdateEdge(edge, way.curve, face_, tolerance);
    else if (isReversed)
      builder.UpdateEdge(edge, other->curve, way.curve, face_, tolerance);
    else
      builder.UpdateEdge(edge, way.curve, other->curve, face_, tolerance);
    builder.Range(edge, face_, std::min(way.from, way.to), std::max(way.from, way.to));
  }

  TopoDS_Wire wire_;
  const TopoDS_Face& face_;
  Handle(Geom_Surface) surface_;
  bool isRing_;
  struct Pole {
    double y, scale;  // from parameters to lengths
  };
  std::vector<Pole> poles_;  // where the surface shrinks to a point
  std::vector<Way> ways_;
};

// The loops of a round face, the outer one and its holes; none when one of them doesn't close.
std::vector<RoundLoop> LayOutLoops(const TopoDS_Face& face) {
  std::vector<RoundLoop> loops;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    loops.emplace_back(face, wire.Value());
    if (!loops.back().LayOut()) return {};
  }
  const auto outer =
      std::find_if(loops.begin(), loops.end(), [](const RoundLoop& loop) { return loop.GetArea() > 0; });
  if (outer == loops.end()) return {};
  outer->MoveToFirstTurn();
  for (RoundLoop& loop : loops)
    if (&loop != &*outer && !loop.MoveInto(*outer)) return {};
  return loops;
}

bool ReachesTip(const TopoDS_Face& face, const Geom_ConicalSurface& cone) {
  for (TopExp_Explorer corner(face, TopAbs_VERTEX); corner.More(); corner.Next())
    if (BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())).Distance(cone.Apex()) <= kNearPole) return true;
  return false;
}

}  // namespace

bool FollowsEdge(const TopoDS_Edge& edge, const Geom_Surface& surface, const Geom2d_Curve& curve,
                 double first, double last) {
  double from, to;
  const Handle(Geom_Curve) inSpace = BRep_Tool::Curve(edge, from, to);
  if (inSpace.IsNull()) return BRep_Tool::Degenerated(edge);
  if (from != first || to != last) return false;
  constexpr int kSamples = 4;
  const double slack = std::max(BRep_Tool::Tolerance(edge), 1.0e-5);
  for (int i = 0; i <= kSamples; ++i) {
    const double t = first + (last - first) * i / kSamples;
    const gp_Pnt2d p = curve.Value(t);
    if (!(surface.Value(p.X(), p.Y()).Distance(inSpace->Value(t)) <= slack)) return false;
  }
  return true;
}

void LayOutRoundFace(const TopoDS_Face& anyFace) {
  const TopoDS_Face face = TopoDS::Face(anyFace.Oriented(TopAbs_FORWARD));
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface);
  const bool isTurned = surface->IsKind(STANDARD_TYPE(Geom_SurfaceOfRevolution)) && !surface->IsVPeriodic();
  if (!isTurned && !surface->IsKind(STANDARD_TYPE(Geom_SphericalSurface)) &&
      !surface->IsKind(STANDARD_TYPE(Geom_ToroidalSurface)) && (cone.IsNull() || !ReachesTip(face, *cone)))
    return;
  try {
    for (const RoundLoop& loop : LayOutLoops(face)) loop.Store();
  } catch (const Standard_Failure&) {  // the kernel's repair meets it next
  }
}

}  // namespace vek::step
