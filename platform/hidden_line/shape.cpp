#include "platform/hidden_line/shape.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Ellipse.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Precision.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <cmath>
#include <optional>
#include <set>

#include "platform/geometry/kernel.h"
#include "platform/geometry/smoothness.h"
#include "platform/hidden_line/parallel.h"

namespace vek::hlr {

namespace {

template <class Adaptor>
std::vector<double> BreaksOf(const Adaptor& adaptor, double from, double to) {
  TColStd_Array1OfReal intervals(1, adaptor.NbIntervals(GeomAbs_C2) + 1);
  adaptor.Intervals(intervals, GeomAbs_C2);
  std::vector<double> breaks = {from};
  for (double t : intervals) {
    if (t <= from + Precision::PConfusion() || t >= to - Precision::PConfusion()) continue;
    breaks.push_back((breaks.back() + t) / 2);
    breaks.push_back(t);
  }
  breaks.push_back((breaks.back() + to) / 2);
  breaks.push_back(to);
  return breaks;
}

template <class Adaptor>
Curve FitSpace(const Adaptor& adaptor, double from, double to) {
  auto at = [&](double t) -> Curve::Knot {
    gp_Pnt point;
    gp_Vec along;
    adaptor.D1(t, point, along);
    return {t, ToVec(point.XYZ()), ToVec(along.XYZ())};
  };
  return Curve::Fit(at, BreaksOf(adaptor, from, to), kFitTolerance);
}

Curve ReadCurve(Handle(Geom_Curve) curve, double from, double to) {
  while (auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
  const Handle(Standard_Type)& type = curve->DynamicType();
  if (type == STANDARD_TYPE(Geom_Line)) {
    const gp_Ax1& line = static_cast<const Geom_Line&>(*curve).Position();
    return Curve::Line(ToVec(line.Location().XYZ()), ToVec(line.Direction().XYZ()));
  }
  if (type == STANDARD_TYPE(Geom_Circle) || type == STANDARD_TYPE(Geom_Ellipse)) {
    const gp_Ax2& axes = static_cast<const Geom_Conic&>(*curve).Position();
    bool isCircle = type == STANDARD_TYPE(Geom_Circle);
    double major = isCircle ? static_cast<const Geom_Circle&>(*curve).Radius()
                            : static_cast<const Geom_Ellipse&>(*curve).MajorRadius();
    double minor = isCircle ? major : static_cast<const Geom_Ellipse&>(*curve).MinorRadius();
    return Curve::Conic(ToVec(axes.Location().XYZ()), ToVec(axes.XDirection().XYZ()) * major,
                        ToVec(axes.YDirection().XYZ()) * minor);
  }
  return FitSpace(GeomAdaptor_Curve(curve), from, to);
}

// In the surface's scaled parameters.
Curve ReadCurveOnSurface(Handle(Geom2d_Curve) curve, double from, double to, const Surface& surface) {
  while (auto trimmed = Handle(Geom2d_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
  auto scaled = [&](const gp_XY& p, double factor = 1) {
    return surface.FromKernel(p.X() * factor, p.Y() * factor);
  };
  const Handle(Standard_Type)& type = curve->DynamicType();
  if (type == STANDARD_TYPE(Geom2d_Line)) {
    const gp_Ax2d& line = static_cast<const Geom2d_Line&>(*curve).Position();
    return Curve::Line(scaled(line.Location().XY()), scaled(line.Direction().XY()));
  }
  if (type == STANDARD_TYPE(Geom2d_Circle)) {
    const auto& circle = static_cast<const Geom2d_Circle&>(*curve);
    const gp_Ax22d& axes = circle.Position();
    return Curve::Conic(scaled(axes.Location().XY()), scaled(axes.XDirection().XY(), circle.Radius()),
                        scaled(axes.YDirection().XY(), circle.Radius()));
  }
  auto at = [&](double t) -> Curve::Knot {
    gp_Pnt2d point;
    gp_Vec2d along;
    curve->D1(t, point, along);
    return {t, scaled(point.XY()), scaled(along.XY())};
  };
  return Curve::Fit(at, BreaksOf(Geom2dAdaptor_Curve(curve), from, to), kFitTolerance);
}

// The unit vector of a function along an arc: constant, turning evenly with a conic, or fitted.
template <class Function>
Curve FitNormal(const Function& normal, const Edge& edge) {
  constexpr double kSame = 1e-10;
  double length = edge.to - edge.from;
  auto isGood = [&](const Curve& curve) {
    for (double ratio : {0.02, 0.31, 0.77, 0.96}) {
      double t = edge.from + ratio * length;
      if ((curve.At(t) - normal(t)).Length() > kSame) return false;
    }
    return true;
  };
  Curve constant = Curve::Line(normal(edge.from + length / 2), {});
  if (isGood(constant)) return constant;
  if (edge.curve.GetKind() == Curve::kConic) {
    // Three values determine c + a cos t + b sin t.
    double t = edge.from + length / 2, step = std::min(length / 2, 2.0);
    Vec before = normal(t - step), here = constant.Origin(), after = normal(t + step);
    Vec a = (before + after - here * 2) * (0.5 / (std::cos(step) - 1)),
        b = (after - before) * (0.5 / std::sin(step));
    double c = std::cos(t), s = std::sin(t);
    Curve turning = Curve::Conic(here - a, a * c - b * s, a * s + b * c);
    if (isGood(turning)) return turning;
  }
  double step = 1e-5 * length;
  auto at = [&](double t) -> Curve::Knot {
    double low = std::max(edge.from, t - step), high = std::min(edge.to, t + step);
    return {t, normal(t), (normal(high) - normal(low)) * (1 / (high - low))};
  };
  std::vector<double> breaks;
  for (int i = 0; i <= 4; ++i) breaks.push_back(edge.from + i * length / 4);
  return Curve::Fit(at, breaks, 1e-5);
}

}  // namespace

Frame ToFrame(const gp_Trsf& placement) {
  gp_Mat axes = placement.VectorialPart();
  return {ToVec(axes.Column(1)), ToVec(axes.Column(2)), ToVec(axes.Column(3)),
          ToVec(placement.TranslationPart())};
}

// Lists the cells first, in the kernel's order, then reads them on all cores.
class ShapeReader {
 public:
  ShapeReader(Shape& shape)
      : edges_(shape.edges_),
        uses_(shape.uses_),
        faces_(shape.faces_),
        edgeMap_(shape.edgeCells_),
        faceMap_(shape.faceCells_),
        crossesItself_(shape.crossesItself_) {}

  void Read(const TopoDS_Shape& shape) {
    List(shape, -1);
    edges_.resize(edgeMap_.Extent());
    ForEach(edgeMap_.Extent(), 64, [&](int i) { ReadEdge(TopoDS::Edge(edgeMap_(i + 1)), edges_[i]); });
    faces_.resize(faceMap_.Extent());
    ForEach(faceMap_.Extent(), 32, [&](int i) { ReadFace(i); });
    SortUses();
    ForEach(static_cast<int>(edges_.size()), 64, [&](int i) { JudgeEdge(edges_[i]); });
    for (int lump = 0; lump < lumpCount_; ++lump) JudgeLump(lump);
  }

 private:
  // An edge in a loop of a face.
  struct Coedge {
    TopoDS_Edge edge;
    int position;
  };
  struct FaceCells {
    TopoDS_Face face;
    int lump;
    std::vector<Coedge> coedges;
    std::vector<std::pair<int, Use>> uses;
  };

  // A lump is a solid, or a shell outside of any: what may bound material together.
  void List(const TopoDS_Shape& shape, int lump) {
    switch (shape.ShapeType()) {
      case TopAbs_FACE:
        return ListFace(TopoDS::Face(shape), lump);
      case TopAbs_EDGE:
        edgeMap_.Add(shape);
        return;
      case TopAbs_VERTEX:
        return;
      case TopAbs_SOLID:
      case TopAbs_SHELL:
        if (lump < 0) lump = lumpCount_++;
        break;
      default:
        break;
    }
    for (TopoDS_Iterator part(shape); part.More(); part.Next()) List(part.Value(), lump);
  }

  void ListFace(const TopoDS_Face& face, int lump) {
    int known = faceMap_.Extent();
    if (faceMap_.Add(face) <= known) return;
    FaceCells cells = {face, lump, {}, {}};
    TopoDS_Shape forward = face.Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
      for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next())
        if (edge.Value().ShapeType() == TopAbs_EDGE)
          cells.coedges.push_back({TopoDS::Edge(edge.Value()), edgeMap_.Add(edge.Value()) - 1});
    cells_.push_back(std::move(cells));
  }

  static void ReadEdge(const TopoDS_Edge& cell, Edge& edge) {
    edge.tolerance = BRep_Tool::Tolerance(cell);
    if (BRep_Tool::Degenerated(cell)) {
      edge.isDrawn = false;
      return;
    }
    TopLoc_Location location;
    Handle(Geom_Curve) curve = BRep_Tool::Curve(cell, location, edge.from, edge.to);
    if (curve.IsNull()) {
      BRepAdaptor_Curve onSurface(cell);
      edge.from = onSurface.FirstParameter();
      edge.to = onSurface.LastParameter();
      RefuseInfinite(edge.from, edge.to);
      edge.curve = FitSpace(onSurface, edge.from, edge.to);
    } else {
      RefuseInfinite(edge.from, edge.to);
      edge.curve = ReadCurve(curve, edge.from, edge.to);
      if (!location.IsIdentity()) edge.curve = edge.curve.Placed(ToFrame(location.Transformation()));
    }
    edge.isClosed = (edge.curve.At(edge.from) - edge.curve.At(edge.to)).Length() <= 2 * edge.tolerance;
  }

  static void RefuseInfinite(double from, double to) {
    if (Precision::IsInfinite(from) || Precision::IsInfinite(to))
      throw NotComputable("An edge has no end. Limit the body before it is drawn.");
  }

  void ReadFace(int position) {
    FaceCells& cells = cells_[position];
    Face& face = faces_[position];
    TopLoc_Location location;
    Handle(Geom_Surface) kernel = BRep_Tool::Surface(cells.face, location);
    if (kernel.IsNull() || cells.coedges.empty())
      throw NotComputable("A face has no surface or no border. Repair the body before it is drawn.");

    // The middle of the used parameters gives them their scale.
    struct Border {
      Handle(Geom2d_Curve) curve;
      double from, to;
    };
    std::vector<Border> borders;
    bool isPlane = kernel->DynamicType() == STANDARD_TYPE(Geom_Plane);
    Box used;
    if (!isPlane) {
      for (const Coedge& coedge : cells.coedges) {
        Border border;
        border.curve = BRep_Tool::CurveOnSurface(coedge.edge, kernel, location, border.from, border.to);
        // Mostly a speck that no modeler could lay on the face: the region closes without it.
        if (!border.curve.IsNull()) {
          RefuseInfinite(border.from, border.to);
          for (double t : {border.from, border.to}) {
            gp_Pnt2d point = border.curve->Value(t);
            used.Add(Vec{point.X(), point.Y(), 0});
          }
        }
        borders.push_back(border);
      }
      if (used.IsEmpty())
        throw NotComputable("No edge has a curve on its face. Repair the body before it is drawn.");
    }
    Vec middle = used.IsEmpty() ? Vec() : used.Middle();
    Frame place = ToFrame(location.Transformation());
    BringNear(kernel, place);
    face.surface = Surface::Make(kernel, middle.x, middle.y, face.place);
    if (!location.IsIdentity()) face.place = place * face.place;
    face.outwards = (cells.face.Orientation() == TopAbs_REVERSED) != face.surface.IsTurned() ? -1 : 1;

    Frame back = face.place.Inverted();
    std::vector<Curve> onSurface(cells.coedges.size());
    for (std::size_t i = 0; i < cells.coedges.size(); ++i) {
      const Edge& edge = edges_[cells.coedges[i].position];
      face.edges.push_back(cells.coedges[i].position);
      if (!isPlane && borders[i].curve.IsNull()) continue;
      Curve border = isPlane
                         ? edge.curve.Placed(back)
                         : ReadCurveOnSurface(borders[i].curve, borders[i].from, borders[i].to, face.surface);
      bool isSeam = !edge.isDrawn || IsSeam(cells, i);
      if (IsBorder(cells.coedges[i].edge) && (!isPlane || edge.isDrawn))
        face.region.AddBorder(border, isPlane ? edge.from : borders[i].from,
                              isPlane ? edge.to : borders[i].to, isSeam, edge.tolerance);
      onSurface[i] = std::move(border);
    }
    face.region.Close();
    face.surface.SetBox(Trimmed(face.region.GetBox(), face.surface.FromKernel(used.low.x, used.low.y),
                                face.surface.FromKernel(used.high.x, used.high.y)));
    for (std::size_t i = 0; i < cells.coedges.size(); ++i)
      if (face.surface.GetKind() != Surface::kFree || !borders[i].curve.IsNull())
        AddUse(position, cells.coedges[i], onSurface[i]);
  }

  // A surface that was made far from here answers rough points, even when it is placed here.
  static void BringNear(Handle(Geom_Surface) & surface, Frame& place) {
    constexpr double kFar = 1e4;
    if (place.o.Length() < kFar) return;
    const Vec here = place.PlaceBack({});
    surface = Handle(Geom_Surface)::DownCast(surface->Translated(gp_Vec(-here.x, -here.y, -here.z)));
    place.o = {};
  }

  // The region's box leaves room for curves that bulge. Where it is hardly larger than that of the corners,
  // it ends with them: beyond a seam or a pole the surface would begin anew.
  static Box Trimmed(Box box, const Vec& low, const Vec& high) {
    Vec slack = (box.high - box.low) * 1e-3;
    if (low.x - box.low.x < slack.x) box.low.x = low.x;
    if (low.y - box.low.y < slack.y) box.low.y = low.y;
    if (box.high.x - high.x < slack.x) box.high.x = high.x;
    if (box.high.y - high.y < slack.y) box.high.y = high.y;
    return box;
  }

  // Edges may also lie within a face, with the face on both sides of them.
  static bool IsBorder(const TopoDS_Edge& edge) {
    return edge.Orientation() == TopAbs_FORWARD || edge.Orientation() == TopAbs_REVERSED;
  }

  // The same edge comes twice, once on each side of a surface that closes.
  static bool IsSeam(const FaceCells& cells, std::size_t coedge) {
    for (std::size_t i = 0; i < cells.coedges.size(); ++i)
      if (i != coedge && cells.coedges[i].position == cells.coedges[coedge].position) return true;
    return false;
  }

  void AddUse(int position, const Coedge& coedge, const Curve& onSurface) {
    const Face& face = faces_[position];
    const Edge& edge = edges_[coedge.position];
    if (!edge.isDrawn || !IsBorder(coedge.edge)) return;
    double factor = face.outwards / face.place.Scale();
    const TopoDS_Face& cell = cells_[position].face;
    bool runsForward =
        (coedge.edge.Orientation() == TopAbs_FORWARD) == (cell.Orientation() == TopAbs_FORWARD);
    Use use = {position, {}, {}, runsForward != cell.Location().Transformation().IsNegative()};
    if (face.surface.GetKind() == Surface::kPlane) {
      use.normal = Curve::Line(face.place.z * factor, {});
    } else if (face.surface.GetKind() == Surface::kFree) {
      use.normal = FitNormal(
          [&](double t) { return face.place.Turn(face.surface.NormalAt(onSurface.At(t))) * factor; }, edge);
      use.onSurface = onSurface;
    } else {
      use.normal = FitNormal(
          [&](double t) {
            return face.place.Turn(face.surface.NormalOf(face.place.PlaceBack(edge.curve.At(t)))) * factor;
          },
          edge);
    }
    cells_[position].uses.push_back({coedge.position, std::move(use)});
  }

  void SortUses() {
    for (const FaceCells& cells : cells_)
      for (const auto& [edge, use] : cells.uses) ++edges_[edge].useCount;
    int next = 0;
    for (Edge& edge : edges_) {
      edge.firstUse = next;
      next += edge.useCount;
      edge.useCount = 0;
    }
    uses_.resize(next);
    for (FaceCells& cells : cells_)
      for (auto& [edge, use] : cells.uses)
        uses_[edges_[edge].firstUse + edges_[edge].useCount++] = std::move(use);
  }

  static bool IsFree(const Face& face) { return face.surface.GetKind() == Surface::kFree; }

  void JudgeEdge(Edge& edge) {
    if (edge.useCount != 2) return;
    const Use *a = &uses_[edge.firstUse], *b = a + 1;
    edge.isSolid = cells_[a->face].lump >= 0 && cells_[a->face].lump == cells_[b->face].lump;
    auto findAngle = [&](double share) {
      const double t = edge.from + share * (edge.to - edge.from);
      return (a->normal.At(t) - b->normal.At(t)).Length();
    };
    const bool isFitted = IsFree(faces_[a->face]) || IsFree(faces_[b->face]);
    constexpr double kMayBeSmooth = 0.1;
    edge.isSmooth = geometry::RunOn(isFitted, findAngle);
    edge.isDoubtful = isFitted && findAngle(0.5) < kMayBeSmooth;
    if (a->face == b->face && edge.isSmooth && faces_[a->face].surface.GetKind() != Surface::kPlane)
      edge.isDrawn = false;
  }

  // A lump bounds material when no edge of it is open. Its normals must then point outwards.
  void JudgeLump(int lump) {
    std::vector<int> faces;
    for (int i = 0; i < static_cast<int>(cells_.size()); ++i)
      if (cells_[i].lump == lump) faces.push_back(i);
    for (int face : faces)
      for (int edge : faces_[face].edges)
        if (edges_[edge].isDrawn && edges_[edge].useCount > 0 && !edges_[edge].isSolid)
          return OpenLump(faces);
    const std::set<int> depths = FindDepths(faces);
    const bool isInwards = !depths.empty() && *depths.begin() < 0;
    crossesItself_ = crossesItself_ || depths.size() > 1;
    // Inside out in places, it has no inside that hides anything.
    if (isInwards && *depths.rbegin() >= 0) return OpenLump(faces);
    for (int face : faces) faces_[face].isSolid = true;
    if (isInwards) TurnOver(faces);
    for (int face : faces)
      if (faces_[face].surface.FoldsBack()) OpenFace(faces_[face]);
  }

  // Which side of it the material is on cannot be told: it hides what is behind it from both sides.
  void OpenFace(Face& face) {
    face.isSolid = false;
    for (int edge : face.edges) edges_[edge].isSolid = false;
  }

  void OpenLump(const std::vector<int>& faces) {
    for (int face : faces)
      for (int edge : faces_[face].edges) edges_[edge].isSolid = false;
  }

  // How much deeper in the lump edges lie than their faces say: 0 as a rule, below that where normals point
  // inwards. They differ when the lump crosses itself, as a loft does that rises over its end on the way
  // there, and beside a faulty face.
  std::set<int> FindDepths(const std::vector<int>& faces) const {
    constexpr int kFew = 6;
    std::vector<int> freeFaces;
    std::copy_if(faces.begin(), faces.end(), std::back_inserter(freeFaces),
                 [&](int face) { return IsFree(faces_[face]); });
    std::set<int> depths = AskEdges(faces, kFew, faces);
    depths.merge(AskEdges(freeFaces, kAttempts, faces));
    return depths;
  }

  // The depths that edges of some faces tell. When the first ones agree, no others are asked.
  std::set<int> AskEdges(const std::vector<int>& some, int first, const std::vector<int>& faces) const {
    std::vector<int> edges;
    for (int face : some)
      std::copy_if(faces_[face].edges.begin(), faces_[face].edges.end(), std::back_inserter(edges),
                   [&](int edge) { return edges_[edge].useCount == 2; });
    std::set<int> depths;
    int answers = 0;
    for (int i = 0; i < kAttempts && !edges.empty(); ++i) {
      // Neighbours in the list may lie beside the same faulty face: those that are asked in turn lie apart.
      const int attempt = i * 39 % kAttempts;
      const Edge& edge = edges_[edges[attempt * edges.size() / kAttempts]];
      const std::optional<int> depth = FindDepthAt(edge, attempt, faces);
      if (!depth) continue;
      depths.insert(*depth);
      if (++answers == first && depths.size() == 1) break;
    }
    return depths;
  }

  // Null when nothing can be told there.
  std::optional<int> FindDepthAt(const Edge& edge, int attempt, const std::vector<int>& faces) const {
    constexpr double kShare = 1e-3, kFarthest = 0.01;
    const double length = edge.to - edge.from, t = edge.from + std::fmod(0.37 + 0.618 * attempt, 1) * length;
    const Vec along = edge.curve.Derivative(t);
    const Use* uses = &uses_[edge.firstUse];
    Vec normals[2], inwards[2];
    for (int i : {0, 1}) {
      normals[i] = uses[i].normal.At(t);
      inwards[i] = (normals[i] ^ along).Unit() * (uses[i].isToLeft ? 1 : -1);
    }
    // The spot lies on the wider side of the edge, where neither face is near: in the material of a hollow
    // one.
    const bool isHollow = inwards[0] * normals[1] > 0;
    const Vec away = ((normals[0] + normals[1]) * (isHollow ? -1 : 1) - (inwards[0] + inwards[1])).Unit();
    const Vec spot = edge.curve.At(t) +
                     away * (std::min(kShare * along.Length() * length, kFarthest) + 2 * edge.tolerance);
    // Two lines have to agree. They rarely run along a symmetry of the body.
    const std::optional<int> depth = CountAround(spot, away + Vec{0.053, 0.098, -0.035}, faces);
    if (!depth || depth != CountAround(spot, away + Vec{-0.083, 0.03, 0.075}, faces)) return {};
    return *depth - (isHollow ? 1 : 0);
  }

  // How many times faces enclose a point, told by those that a line from there meets. Null when it meets a
  // border.
  std::optional<int> CountAround(const Vec& point, const Vec& direction,
                                 const std::vector<int>& faces) const {
    int depth = 0;
    std::vector<Hit> hits;
    for (int position : faces) {
      const Face& face = faces_[position];
      const Frame back = face.place.Inverted();
      hits.clear();
      face.surface.FindHits(back.Place(point), back.Turn(direction), hits);
      for (const Hit& hit : hits) {
        if (hit.distance < 0) continue;
        const Region::Place place = face.Locate(hit.parameters, 1e-6);
        if (place == Region::kBorder) return {};
        if (place == Region::kOutside) continue;
        depth += face.place.Turn(hit.normal) * direction * face.outwards > 0 ? 1 : -1;
      }
    }
    return depth;
  }

  void TurnOver(const std::vector<int>& faces) {
    for (int face : faces) {
      faces_[face].outwards = -faces_[face].outwards;
      std::vector<int> edges = faces_[face].edges;
      std::sort(edges.begin(), edges.end());
      edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
      for (int edge : edges) {
        for (int i = 0; i < edges_[edge].useCount; ++i) {
          Use& use = uses_[edges_[edge].firstUse + i];
          if (use.face != face) continue;
          use.normal = use.normal.Placed({{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {}});
          use.isToLeft = !use.isToLeft;
        }
      }
    }
  }

  static constexpr int kAttempts = 64;

  std::vector<Edge>& edges_;
  std::vector<Use>& uses_;
  std::vector<Face>& faces_;
  TopTools_IndexedMapOfShape &edgeMap_, &faceMap_;
  bool& crossesItself_;
  std::vector<FaceCells> cells_;
  int lumpCount_ = 0;
};

Shape::Shape(const TopoDS_Shape& shape) : way_(kernel::FindWayTo(shape)) {
  ShapeReader(*this).Read(shape.Moved(way_.Inverted()));
}

}  // namespace vek::hlr
