#include "platform/geometry/sieve_mesh.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepLProp_SLProps.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <ElSLib.hxx>
#include <GCPnts_TangentialDeflection.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "platform/geometry/triangulation.h"

namespace vek::geometry {

namespace {

struct Chords {
  std::vector<gp_Pnt> points;
  std::vector<double> parameters;
};

// Twice as fine as asked for, as the kernel does: a pin is to fit into its hole.
Chords MakeChords(const TopoDS_Edge& edge, double sag, double angle) {
  const GCPnts_TangentialDeflection made(BRepAdaptor_Curve(edge), angle / 2, sag / 2);
  Chords chords;
  for (int i = 1; i <= made.NbPoints(); ++i) {
    chords.points.push_back(made.Value(i));
    chords.parameters.push_back(made.Parameter(i));
  }
  return chords;
}

// Both faces need the same points on their edge, or there would be gaps between them.
Chords FindChords(const TopoDS_Edge& edge, double sag, double angle) {
  Handle(BRep_CurveRepresentation) finest;
  for (const auto& line : static_cast<const BRep_TEdge*>(edge.TShape().get())->Curves()) {
    if (!line->IsPolygonOnTriangulation() || !line->PolygonOnTriangulation()->HasParameters()) continue;
    if (line->Triangulation()->Deflection() > sag) continue;
    finest = line;
    sag = line->Triangulation()->Deflection();
  }
  if (finest.IsNull()) return MakeChords(edge, sag, angle);
  const gp_Trsf place = (edge.Location() * finest->Location()).Transformation();
  const Handle(Poly_PolygonOnTriangulation) line = finest->PolygonOnTriangulation();
  Chords chords;
  for (int i = 1; i <= line->NbNodes(); ++i) {
    chords.points.push_back(finest->Triangulation()->Node(line->Node(i)).Transformed(place));
    chords.parameters.push_back(line->Parameter(i));
  }
  return chords;
}

// A grid over the face, which knows the cells that borders run through.
class BorderCells {
 public:
  // The cells are larger than wanted where there would be too many.
  BorderCells(const std::vector<PlanePoint>& places, double wantedSize) {
    constexpr double kMostCells = 1e6;
    const auto [low, high] = FindExtent(places);
    low_ = low;
    size_ = std::max(wantedSize, std::sqrt((high.x - low.x) * (high.y - low.y) / kMostCells));
    columns_ = 1 + static_cast<int>((high.x - low.x) / size_);
    rows_ = 1 + static_cast<int>((high.y - low.y) / size_);
    hasBorder_.resize(static_cast<std::size_t>(columns_) * rows_);
  }

  void Add(const PlanePoint& from, const PlanePoint& to) {
    const int steps = 1 + static_cast<int>(4 * std::hypot(to.x - from.x, to.y - from.y) / size_);
    for (int i = 0; i <= steps; ++i) {
      const double x = std::lerp(from.x, to.x, double(i) / steps),
                   y = std::lerp(from.y, to.y, double(i) / steps);
      hasBorder_[Find(static_cast<int>((x - low_.x) / size_), static_cast<int>((y - low_.y) / size_))] = true;
    }
  }

  // Calls `act(middle)` for each cell without border.
  template <class Act>
  void ForEachFree(Act act) const {
    for (int row = 0; row < rows_; ++row)
      for (int column = 0; column < columns_; ++column)
        if (!hasBorder_[Find(column, row)])
          act(PlanePoint{low_.x + (column + 0.5) * size_, low_.y + (row + 0.5) * size_});
  }

 private:
  std::size_t Find(int column, int row) const { return column + columns_ * static_cast<std::size_t>(row); }

  PlanePoint low_;
  double size_;
  int columns_, rows_;
  std::vector<bool> hasBorder_;
};

// The face is rolled out flat, as well as its parameters let it.
class SieveMesh {
 public:
  SieveMesh(const TopoDS_Face& face, double sag, double angle);
  void Store();

 private:
  struct Line {
    TopoDS_Edge edge;
    Handle(Poly_PolygonOnTriangulation) chords, otherSide;  // a seam has two
    bool isOutline = true;                                  // unless the face lies on both sides
  };
  void MeasureSurface();
  void AddLine(const TopoDS_Edge& edge);
  int AddEnd(const TopoDS_Vertex& vertex, const PlanePoint& place);
  int AddPoint(const gp_Pnt& point, const PlanePoint& place);
  std::vector<PlanePoint> RollOut(const TopoDS_Edge& edge, const Chords& chords) const;
  void AddPointsInside();
  std::vector<Border> ListBorders() const;
  void DropPointsBeside(std::vector<std::array<int, 3>>& triangles);

  const TopoDS_Face face_;
  const BRepAdaptor_Surface surface_;
  const bool isFlat_;
  const double sag_, angle_;
  PlanePoint scale_ = {1, 1};                                // from parameters to lengths
  double radius_ = std::numeric_limits<double>::infinity();  // where the face is bent most
  // Counted from 1, as the kernel does. Those of the borders come first.
  std::vector<gp_Pnt> points_;
  std::vector<PlanePoint> places_;
  // Where edges end. On a seam that is at both sides of the face.
  std::unordered_map<TopoDS_TShape*, std::vector<int>> ends_;
  std::vector<Line> lines_;
  std::unordered_map<TopoDS_TShape*, std::size_t> lineOf_;
};

SieveMesh::SieveMesh(const TopoDS_Face& face, double sag, double angle)
    : face_(TopoDS::Face(face.Oriented(TopAbs_FORWARD))),
      surface_(face_, false),
      isFlat_(surface_.GetType() == GeomAbs_Plane),
      sag_(sag),
      angle_(angle) {
  if (!isFlat_) MeasureSurface();
  for (TopExp_Explorer edge(face_, TopAbs_EDGE); edge.More(); edge.Next())
    AddLine(TopoDS::Edge(edge.Current()));
  const bool isSound = std::all_of(places_.begin(), places_.end(), [](const PlanePoint& place) {
    return std::isfinite(place.x) && std::isfinite(place.y);
  });
  if (!isSound) lines_.clear();  // damaged
  if (isSound && !isFlat_) AddPointsInside();
}

void SieveMesh::MeasureSurface() {
  constexpr int kSteps = 16;
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  BRepTools::UVBounds(face_, u1, u2, v1, v2);
  scale_ = {0, 0};
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      BRepLProp_SLProps at(surface_, std::lerp(u1, u2, double(i) / kSteps),
                           std::lerp(v1, v2, double(j) / kSteps), 2, Precision::Confusion());
      scale_ = {std::max(scale_.x, at.D1U().Magnitude()), std::max(scale_.y, at.D1V().Magnitude())};
      if (!at.IsCurvatureDefined()) continue;
      const double bend = std::max(std::abs(at.MinCurvature()), std::abs(at.MaxCurvature()));
      if (bend > 0) radius_ = std::min(radius_, 1 / bend);
    }
}

void SieveMesh::AddLine(const TopoDS_Edge& edge) {
  const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
  const auto [number, isNew] = lineOf_.try_emplace(edge.TShape().get(), lines_.size());
  const bool isSeam = BRep_Tool::IsClosed(edge, face_);
  if (isNew)
    lines_.emplace_back().edge = forward;
  else if (!isSeam)
    lines_[number->second].isOutline = false;
  if (!isNew && !isSeam) return;
  const Chords chords = FindChords(forward, sag_, angle_);
  const std::vector<PlanePoint> places = RollOut(edge, chords);
  const int count = static_cast<int>(chords.points.size());
  const Handle(Poly_PolygonOnTriangulation) line = new Poly_PolygonOnTriangulation(count, true);
  for (int i = 0; i < count; ++i) {
    const gp_Pnt& point = chords.points[i];
    int node = 0;
    if (i == 0)
      node = AddEnd(TopExp::FirstVertex(forward), places[i]);
    else if (i == count - 1)
      node = AddEnd(TopExp::LastVertex(forward), places[i]);
    else
      node = AddPoint(point, places[i]);
    line->SetNode(i + 1, node);
    line->SetParameter(i + 1, chords.parameters[i]);
  }
  Line& known = lines_[number->second];
  (isSeam && edge.Orientation() == TopAbs_REVERSED ? known.otherSide : known.chords) = line;
}

int SieveMesh::AddPoint(const gp_Pnt& point, const PlanePoint& place) {
  points_.push_back(point);
  places_.push_back(place);
  return static_cast<int>(points_.size());
}

// Curves end a little beside their vertex, each in a place of its own: both sides of a seam need one.
int SieveMesh::AddEnd(const TopoDS_Vertex& vertex, const PlanePoint& place) {
  const double width = (surface_.LastUParameter() - surface_.FirstUParameter()) * scale_.x,
               height = (surface_.LastVParameter() - surface_.FirstVParameter()) * scale_.y;
  auto isBeside = [&](const PlanePoint& other) {
    return (surface_.IsUClosed() && std::abs(place.x - other.x) > width / 2) ||
           (surface_.IsVClosed() && std::abs(place.y - other.y) > height / 2);
  };
  std::vector<int>& known = ends_[vertex.TShape().get()];
  for (int node : known)
    if (isFlat_ || !isBeside(places_[node - 1])) return node;
  known.push_back(AddPoint(BRep_Tool::Pnt(vertex), place));
  return known.back();
}

std::vector<PlanePoint> SieveMesh::RollOut(const TopoDS_Edge& edge, const Chords& chords) const {
  std::vector<PlanePoint> places(chords.points.size());
  if (isFlat_) {
    for (std::size_t i = 0; i < places.size(); ++i)
      ElSLib::Parameters(surface_.Plane(), chords.points[i], places[i].x, places[i].y);
    return places;
  }
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face_, first, last);
  if (curve.IsNull()) return places;  // there are no triangles between points in one place
  for (std::size_t i = 0; i < places.size(); ++i) {
    const gp_Pnt2d place = curve->Value(chords.parameters[i]);
    places[i] = {place.X() * scale_.x, place.Y() * scale_.y};
  }
  return places;
}

// Triangles from border to border would cut the round face short. Points close to a border would make some
// that stand upright on it: there are none in the cells that it runs through.
void SieveMesh::AddPointsInside() {
  const double chord = std::min(radius_ * angle_, std::sqrt(8 * radius_ * sag_));
  BorderCells cells(places_, chord / 3);
  for (const Border& border : ListBorders()) cells.Add(places_[border.from], places_[border.to]);
  cells.ForEachFree([&](const PlanePoint& middle) {
    AddPoint(surface_.Value(middle.x / scale_.x, middle.y / scale_.y), middle);
  });
}

std::vector<Border> SieveMesh::ListBorders() const {
  std::vector<Border> borders;
  for (const Line& line : lines_)
    for (const auto& chords : {line.chords, line.otherSide})
      for (int i = 1; !chords.IsNull() && i < chords->NbNodes(); ++i)
        borders.push_back({chords->Node(i) - 1, chords->Node(i + 1) - 1, line.isOutline});
  return borders;
}

// Those in holes.
void SieveMesh::DropPointsBeside(std::vector<std::array<int, 3>>& triangles) {
  std::vector<int> numbers(points_.size(), -1);
  int count = 0;
  for (std::array<int, 3>& corners : triangles)
    for (int corner : corners) numbers[corner] = 0;
  for (std::size_t i = 0; i < points_.size(); ++i)
    if (numbers[i] == 0) {
      points_[count] = points_[i];
      places_[count] = places_[i];
      numbers[i] = count++;
    }
  points_.resize(count);
  places_.resize(count);
  for (std::array<int, 3>& corners : triangles)
    for (int& corner : corners) corner = numbers[corner];
}

void SieveMesh::Store() {
  if (lines_.empty()) return;
  std::vector<std::array<int, 3>> triangles = Triangulate(places_, ListBorders());
  if (triangles.empty()) return;
  DropPointsBeside(triangles);
  const Handle(Poly_Triangulation) mesh = new Poly_Triangulation(
      static_cast<int>(points_.size()), static_cast<int>(triangles.size()), /*hasUVNodes=*/true);
  mesh->Deflection(sag_);
  const gp_Trsf intoFace = face_.Location().Transformation().Inverted();
  for (int i = 1; i <= mesh->NbNodes(); ++i) {
    const PlanePoint& place = places_[i - 1];
    mesh->SetNode(i, points_[i - 1].Transformed(intoFace));
    mesh->SetUVNode(i, {place.x / scale_.x, place.y / scale_.y});
  }
  for (int i = 1; i <= mesh->NbTriangles(); ++i) {
    const auto& [a, b, c] = triangles[i - 1];
    mesh->SetTriangle(i, {a + 1, b + 1, c + 1});
  }
  const BRep_Builder builder;
  builder.UpdateFace(face_, mesh);
  for (const Line& line : lines_)
    if (line.otherSide.IsNull())
      builder.UpdateEdge(line.edge, line.chords, mesh, face_.Location());
    else
      builder.UpdateEdge(line.edge, line.chords, line.otherSide, mesh, face_.Location());
}

// What the edges keep of the face's last mesh would be taken for a neighbour's.
void DropMesh(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
  if (mesh.IsNull()) return;
  const BRep_Builder builder;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    builder.UpdateEdge(TopoDS::Edge(edge.Current()), Handle(Poly_PolygonOnTriangulation)(), mesh,
                       face.Location());
  builder.UpdateFace(face, Handle(Poly_Triangulation)());
}

}  // namespace

bool IsSieve(const TopoDS_Face& face) {
  constexpr int kManyHoles = 100;
  if (face.NbChildren() <= kManyHoles) return false;
  // Where a face shrinks to a point, as on a ball, it can't be rolled out.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) return false;
  return true;
}

void MeshSieve(const TopoDS_Face& face, double sag, double angle) {
  DropMesh(face);
  SieveMesh(face, sag, angle).Store();
}

}  // namespace vek::geometry
