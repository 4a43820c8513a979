#include "platform/products/step_round_faces.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_Curve.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <ShapeConstruct_ProjectCurveOnSurface.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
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

#include "platform/geometry/kernel.h"
#include "platform/math/polygons.h"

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

// One of the two parameters of a surface.
struct Direction {
  double turn = 0;  // after which the surface meets itself; 0 where it doesn't
  double start = 0;
  double gap = kGap;  // nobody sees it
  bool isEndless = true;

  double Round(double way) const { return turn == 0 ? 0 : std::round(way / turn) * turn; }
  double ToFirstTurn(double place) const {
    return turn == 0 ? 0 : -std::floor((place - start) / turn) * turn;
  }
  bool Holds(double place) const { return isEndless || (place > start - gap && place < start + turn + gap); }
  static constexpr double kGap = 1.0e-3;
};

// A side of a surface that shrinks to a point.
struct Pole {
  int across;  // the parameter that is the same all along: 1 or 2
  double place;
  double scale;  // from parameters to lengths
};

bool IsFreeForm(const Geom_Surface& surface) {
  return surface.IsKind(STANDARD_TYPE(Geom_BSplineSurface)) ||
         surface.IsKind(STANDARD_TYPE(Geom_OffsetSurface));
}

// Where a surface closes around, and its poles.
class RoundSurface {
 public:
  explicit RoundSurface(const Handle(Geom_Surface) & surface) : surface_(surface) {
    if (IsFreeForm(*surface))
      MeasureFreeForm();
    else
      MeasureTurned();
  }

  const Handle(Geom_Surface) & Get() const { return surface_; }
  const Direction& X() const { return x_; }
  const Direction& Y() const { return y_; }
  const std::vector<Pole>& Poles() const { return poles_; }
  bool Holds(const gp_Pnt2d& point) const { return x_.Holds(point.X()) && y_.Holds(point.Y()); }
  bool Meets(const gp_Pnt2d& a, const gp_Pnt2d& b) const {
    return std::abs(a.X() - b.X()) < x_.gap && std::abs(a.Y() - b.Y()) < y_.gap;
  }
  bool IsLeap(const gp_Pnt2d& a, const gp_Pnt2d& b) const {
    return (x_.turn > 0 && std::abs(a.X() - b.X()) > x_.turn / 4) ||
           (y_.turn > 0 && std::abs(a.Y() - b.Y()) > y_.turn / 4);
  }
  // That bring a point closest to another one.
  gp_XY FindTurns(const gp_XY& from, const gp_XY& to) const {
    return {x_.Round(to.X() - from.X()), y_.Round(to.Y() - from.Y())};
  }
  bool IsRound() const { return x_.turn > 0 || y_.turn > 0; }
  // To the kernel, though it closes around.
  bool LooksOpen() const { return looksOpen_; }

 private:
  void MeasureTurned() {
    x_.turn = kTurn;
    if (surface_->IsKind(STANDARD_TYPE(Geom_ToroidalSurface))) y_.turn = kTurn;
    if (const auto ball = Handle(Geom_SphericalSurface)::DownCast(surface_); !ball.IsNull())
      poles_ = {{2, -kTurn / 4, ball->Radius()}, {2, kTurn / 4, ball->Radius()}};
    if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface_); !cone.IsNull())
      poles_ = {{2, -cone->RefRadius() / std::sin(cone->SemiAngle()), 1}};
    if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(surface_); !turned.IsNull())
      FindPoles(*turned);
  }

  void MeasureFreeForm() {
    // Hollowed bodies have surfaces that are longer than their faces: far out, they may be open.
    Handle(Geom_Surface) base = surface_;
    while (const auto offset = Handle(Geom_OffsetSurface)::DownCast(base)) base = offset->BasisSurface();
    double x1, x2, y1, y2;
    surface_->Bounds(x1, x2, y1, y2);
    auto measure = [](double from, double to, bool isClosed, bool isPeriodic) {
      return Direction{isClosed ? to - from : 0, from, Direction::kGap * (to - from) / kTurn,
                       !isClosed || isPeriodic};
    };
    x_ = measure(x1, x2, base->IsUClosed(), surface_->IsUPeriodic());
    y_ = measure(y1, y2, base->IsVClosed(), surface_->IsVPeriodic());
    looksOpen_ = (x_.turn > 0 && !surface_->IsUClosed()) || (y_.turn > 0 && !surface_->IsVClosed());
    if (x_.turn > 0 && y_.turn == 0)
      for (double y : {y1, y2}) FindPole(2, y, {x1, y}, {x2, y}, {x1, (y1 + y2) / 2});
    if (y_.turn > 0 && x_.turn == 0)
      for (double x : {x1, x2}) FindPole(1, x, {x, y1}, {x, y2}, {(x1 + x2) / 2, y1});
  }

  // Between two corners, `inside` tells where the surface lies.
  void FindPole(int across, double place, const gp_XY& from, const gp_XY& to, const gp_XY& inside) {
    if (Precision::IsInfinite(place)) return;
    auto at = [&](const gp_XY& point) { return surface_->Value(point.X(), point.Y()); };
    constexpr int kPieces = 8;
    const gp_Pnt pole = at(from);
    for (int i = 1; i < kPieces; ++i)
      if (at(from + (to - from) * i / kPieces).Distance(pole) > kNearPole) return;
    const gp_XY step = (inside - from) / 32;
    poles_.push_back({across, place, at(from + step).Distance(pole) / step.Modulus()});
  }

  // Where its profile ends on the axis.
  void FindPoles(const Geom_SurfaceOfRevolution& turned) {
    const gp_Lin axis(turned.Axis());
    const Handle(Geom_Curve) profile = turned.BasisCurve();
    for (double end : {profile->FirstParameter(), profile->LastParameter()}) {
      if (Precision::IsInfinite(end)) continue;
      gp_Pnt point;
      gp_Vec along;
      profile->D1(end, point, along);
      if (axis.Distance(point) <= kNearPole) poles_.push_back({2, end, along.Magnitude()});
    }
  }

  Handle(Geom_Surface) surface_;
  Direction x_, y_;
  bool looksOpen_ = false;
  std::vector<Pole> poles_;
};

class RoundLoop {
 public:
  RoundLoop(const TopoDS_Face& face, const RoundSurface& surface, const TopoDS_Shape& wire)
      : wire_(TopoDS::Wire(wire)), face_(face), surface_(surface) {}

  // False when it does not close.
  bool LayOut() {
    std::vector<Way> waiting;
    for (TopoDS_Iterator edge(wire_.Oriented(TopAbs_FORWARD)); edge.More(); edge.Next()) {
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Value()))) continue;  // made anew at each pole
      waiting.push_back(FindWay(TopoDS::Edge(edge.Value())));
      if (waiting.back().curve.IsNull()) return false;
    }
    if (waiting.empty()) waiting = MakeSeam();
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
    return surface_.Meets(first.At(0), start);
  }

  // Above 0 when the face lies inside.
  double GetArea() const {
    const double area = VekGetArea(kernel::FromKernel(ListPoints()));
    return wire_.Orientation() == TopAbs_REVERSED ? -area : area;
  }

  // By whole turns, so that its middle lies in the first one.
  void MoveToFirstTurn() {
    gp_Pnt2d low = ways_.front().At(0), high = low;
    for (const gp_Pnt2d& point : ListPoints()) {
      low.SetCoord(std::min(low.X(), point.X()), std::min(low.Y(), point.Y()));
      high.SetCoord(std::max(high.X(), point.X()), std::max(high.Y(), point.Y()));
    }
    Move(surface_.X().ToFirstTurn((low.X() + high.X()) / 2),
         surface_.Y().ToFirstTurn((low.Y() + high.Y()) / 2));
  }

  // By whole turns, into the other one. False when it lies outside.
  bool MoveInto(const RoundLoop& outer) {
    const std::vector<VekMathPoint2D> border = kernel::FromKernel(outer.ListPoints());
    const gp_Pnt2d point = ways_.front().At(0.5);
    for (int i = -2; i <= 2; ++i) {
      for (int j = -2; j <= 2; ++j) {
        const double x = i * surface_.X().turn, y = j * surface_.Y().turn;
        if (!VekIsInPolygon({point.X() + x, point.Y() + y}, border)) continue;
        Move(x, y);
        return true;
      }
    }
    return false;
  }

  // Surfaces that close around without a period end at their seam.
  bool StaysOnSurface() const {
    return std::ranges::all_of(ListPoints(), [&](const gp_Pnt2d& point) { return surface_.Holds(point); });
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
  // Wherever it lies by whole turns. The curve in the file is best, where it is right.
  Way FindWay(const TopoDS_Edge& edge) const {
    Way way{edge, {}, 0, 0};
    Handle(Geom_Curve) inSpace = BRep_Tool::Curve(edge, way.from, way.to);
    if (inSpace.IsNull()) return way;
    double first, last;
    way.curve = BRep_Tool::CurveOnSurface(edge, face_, first, last);
    // Edges of hollowed bodies lie a little beside their surface.
    const bool isRight = surface_.LooksOpen() ? first == way.from && last == way.to && !Leaps(way)
                                              : !way.curve.IsNull() && FollowsEdge(edge, *surface_.Get(),
                                                                                   *way.curve, first, last);
    if (!isRight) {
      ShapeConstruct_ProjectCurveOnSurface projection;
      projection.Init(surface_.Get(), Precision::Confusion());
      projection.Perform(inSpace, way.from, way.to, way.curve);
      if (surface_.LooksOpen() && Leaps(way)) way.curve = FollowAround(*inSpace, way.from, way.to);
    }
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(way.from, way.to);
    // The kernel writes some curves a turn below the ball.
    const bool isBall = surface_.Get()->IsKind(STANDARD_TYPE(Geom_SphericalSurface));
    if (isBall && !way.curve.IsNull()) way.Move(0, -std::round(way.At(0.5).Y() / kTurn) * kTurn);
    return way;
  }

  // Where the kernel takes the surface for open, its projection may leap from one side of the seam to the
  // other.
  bool Leaps(const Way& way) const {
    if (way.curve.IsNull()) return true;
    constexpr int kPieces = 64;
    for (int i = 0; i < kPieces; ++i)
      if (surface_.IsLeap(way.At(double(i) / kPieces), way.At((i + 1.0) / kPieces))) return true;
    return false;
  }

  Handle(Geom2d_Curve) FollowAround(const Geom_Curve& inSpace, double from, double to) const {
    constexpr int kPieces = 128;
    ShapeAnalysis_Surface places(surface_.Get());
    Handle(TColgp_HArray1OfPnt2d) points = new TColgp_HArray1OfPnt2d(1, kPieces + 1);
    Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, kPieces + 1);
    for (int i = 0; i <= kPieces; ++i) {
      const double parameter = from + (to - from) * i / kPieces;
      gp_XY place = places.ValueOfUV(inSpace.Value(parameter), Precision::Confusion()).XY();
      if (i > 0) place += surface_.FindTurns(place, points->Value(i).XY());
      points->SetValue(i + 1, place);
      parameters->SetValue(i + 1, parameter);
    }
    Geom2dAPI_Interpolate curve(points, parameters, false, Precision::PConfusion());
    curve.Perform();
    return Handle(Geom2d_Curve)(curve.Curve());
  }

  // Of a face that covers the whole surface but for holes, files tell a corner only. For balls the kernel
  // knows.
  std::vector<Way> MakeSeam() const {
    if (!IsFreeForm(*surface_.Get()) || surface_.Poles().size() != 2) return {};
    const Pole &low = surface_.Poles()[0], &high = surface_.Poles()[1];
    const bool isUpright = low.across == 2;
    const double x = surface_.X().start, y = surface_.Y().start;
    const Handle(Geom_Curve) inSpace = isUpright ? surface_.Get()->UIso(x) : surface_.Get()->VIso(y);
    const Handle(Geom2d_Curve) curve =
        isUpright ? new Geom2d_Line({x, 0}, gp::DY2d()) : new Geom2d_Line({0, y}, gp::DX2d());
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(inSpace, low.place, high.place);
    return {{edge, curve, low.place, high.place},
            {TopoDS::Edge(edge.Reversed()), curve, high.place, low.place}};
  }

  // Where an edge ends at a pole: the way along it that has the inside of a forward loop on its left. Else
  // nothing.
  gp_XY FindPole(const Way& way) const {
    const gp_XY end = way.At(1).XY(), before = way.At(0.5).XY();
    const double near = std::max(BRep_Tool::Tolerance(TopExp::LastVertex(way.edge, true)), kNearPole);
    for (const Pole& pole : surface_.Poles()) {
      if (std::abs(end.Coord(pole.across) - pole.place) * pole.scale > near) continue;
      const double arrival = before.Coord(pole.across) < end.Coord(pole.across) ? 1 : -1;
      return pole.across == 1 ? gp_XY(0, arrival) : gp_XY(-arrival, 0);
    }
    return {};
  }

  // Between an edge that ends at a vertex and one that starts there, on the side of the face. Above 0, up to
  // a whole turn.
  double FindAngle(const Way& last, const Way& next) const {
    const gp_XY pole = FindPole(last);
    const bool isAtPole = pole.Modulus() > 0;
    double angle =
        isAtPole ? pole * (next.At(0).XY() - last.At(1).XY()) : next.Leave().Angle(last.Arrive().Reversed());
    if (wire_.Orientation() == TopAbs_REVERSED) angle = -angle;
    Direction around{kTurn};
    if (isAtPole) around = pole.X() != 0 ? surface_.X() : surface_.Y();
    angle = std::remainder(angle, around.turn);
    return angle < around.gap ? angle + around.turn : angle;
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
    const gp_XY end = ways_.back().At(1).XY(), start = next.At(0).XY();
    const gp_XY pole = FindPole(ways_.back());
    if (pole.Modulus() == 0) {
      const gp_XY turns = surface_.FindTurns(start, end);
      next.Move(turns.X(), turns.Y());
      return;
    }
    const double angle = FindAngle(ways_.back(), next);
    const gp_XY way = pole * (wire_.Orientation() == TopAbs_REVERSED ? -angle : angle);
    const gp_XY shift = end + way - start;
    next.Move(pole.X() != 0 ? shift.X() : 0, pole.Y() != 0 ? shift.Y() : 0);
    const TopoDS_Vertex vertex = TopExp::LastVertex(ways_.back().edge, true);
    ways_.push_back(MakePole(vertex, end, way));
  }

  Way MakePole(const TopoDS_Vertex& vertex, const gp_XY& start, const gp_XY& way) const {
    const bool isForward = way.X() + way.Y() > 0;
    const gp_Dir2d direction = way.X() != 0 ? gp::DX2d() : gp::DY2d();
    BRep_Builder builder;
    Way pole{{}, new Geom2d_Line(isForward ? start : start + way, direction), 0, way.Modulus()};
    builder.MakeEdge(pole.edge);
    builder.Degenerated(pole.edge, true);
    builder.Add(pole.edge, vertex.Oriented(TopAbs_FORWARD));
    builder.Add(pole.edge, vertex.Oriented(TopAbs_REVERSED));
    if (isForward) return pole;
    pole.edge.Reverse();
    std::swap(pole.from, pole.to);
    return pole;
  }

  void Move(double x, double y) {
    for (Way& way : ways_) way.Move(x, y);
  }

  std::vector<gp_Pnt2d> ListPoints() const {
    constexpr int kPieces = 32;
    std::vector<gp_Pnt2d> points;
    for (const Way& way : ways_)
      for (int i = 0; i < kPieces; ++i) points.push_back(way.At(double(i) / kPieces));
    return points;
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
  const RoundSurface& surface_;
  std::vector<Way> ways_;
};

// The loops of a round face, the outer one and its holes; none when one of them doesn't close.
std::vector<RoundLoop> LayOutLoops(const TopoDS_Face& face, const RoundSurface& surface) {
  std::vector<RoundLoop> loops;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    loops.emplace_back(face, surface, wire.Value());
    if (!loops.back().LayOut()) return {};
  }
  const auto outer =
      std::find_if(loops.begin(), loops.end(), [](const RoundLoop& loop) { return loop.GetArea() > 0; });
  if (outer == loops.end()) return {};
  outer->MoveToFirstTurn();
  for (RoundLoop& loop : loops)
    if ((&loop != &*outer && !loop.MoveInto(*outer)) || !loop.StaysOnSurface()) return {};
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
      !surface->IsKind(STANDARD_TYPE(Geom_ToroidalSurface)) && !IsFreeForm(*surface) &&
      (cone.IsNull() || !ReachesTip(face, *cone)))
    return;
  try {
    const RoundSurface round(surface);
    if (!round.IsRound()) return;
    for (const RoundLoop& loop : LayOutLoops(face, round)) loop.Store();
  } catch (const Standard_Failure&) {  // the kernel's repair meets it next
  }
}

}  // namespace vek::step
