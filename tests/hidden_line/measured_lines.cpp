#include "tests/hidden_line/measured_lines.h"

#include <BRepMesh_IncrementalMesh.hxx>
#include <BRep_Tool.hxx>
#include <HLRAlgo_EdgeIterator.hxx>
#include <HLRAlgo_EdgeStatus.hxx>
#include <HLRAlgo_Projector.hxx>
#include <HLRBRep_Algo.hxx>
#include <HLRBRep_Curve.hxx>
#include <HLRBRep_Data.hxx>
#include <HLRBRep_EdgeData.hxx>
#include <HLRBRep_ShapeBounds.hxx>
#include <HLRTopoBRep_OutLiner.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <array>
#include <fstream>

using namespace vek::hlr;

namespace {

Vec ToVec(const gp_XYZ& p) {
  return {p.X(), p.Y(), p.Z()};
}

const Result& Compute(Engine& engine, const bodies::Shapes& shapes, const TestView& view) {
  for (const TopoDS_Shape& shape : shapes) engine.Add(shape);
  gp_Ax2 axes = view.Axes();
  engine.SetView({}, ToVec(axes.XDirection().XYZ()), ToVec(axes.YDirection().XYZ()));
  return engine.Compute();
}

template <class Point>
double Measure(const Point& at, double from, double to) {
  constexpr int kSteps = 400;
  double length = 0;
  auto before = at(from);
  for (int i = 1; i <= kSteps; ++i) {
    auto next = at(from + (to - from) * i / kSteps);
    length += std::hypot(next.first - before.first, next.second - before.second);
    before = next;
  }
  return length;
}

double LengthOf(const Stretch& stretch) {
  return Measure([&](double t) { return std::pair(stretch.At(t).x, stretch.At(t).y); }, stretch.from,
                 stretch.to);
}

int CountEdges(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(shape, TopAbs_EDGE, edges);
  return edges.Extent();
}

}  // namespace

LineLengths MeasureEngine(const bodies::Shapes& shapes, const TestView& view) {
  Engine engine;
  LineLengths lengths;
  std::vector<int> firstEdge = {0};
  for (const TopoDS_Shape& shape : shapes) firstEdge.push_back(firstEdge.back() + CountEdges(shape));
  lengths.visibleOfEdge.resize(firstEdge.back());
  for (const Stretch& stretch : Compute(engine, shapes, view).stretches) {
    if (stretch.IsFaint()) continue;
    double length = LengthOf(stretch);
    bool isVisible = stretch.visibility == kVisible;
    (isVisible ? lengths.visible : lengths.hidden) += length;
    if (isVisible && stretch.edge >= 0 && !stretch.isSmooth)
      lengths.visibleOfEdge[firstEdge[stretch.body - 1] + stretch.edge] += length;
  }
  return lengths;
}

LineLengths MeasureKernel(const bodies::Shapes& shapes, const TestView& view) {
  Handle(HLRBRep_Algo) algorithm = new HLRBRep_Algo;
  for (const TopoDS_Shape& shape : shapes) algorithm->Add(shape);
  algorithm->Projector(HLRAlgo_Projector(view.Axes()));
  algorithm->Update();
  algorithm->Hide();

  LineLengths lengths;
  Handle(HLRBRep_Data) data = algorithm->DataStructure();
  for (std::size_t i = 0; i < shapes.size(); ++i) {
    TopTools_IndexedMapOfShape edges;
    TopExp::MapShapes(shapes[i], TopAbs_EDGE, edges);
    std::size_t firstEdge = lengths.visibleOfEdge.size();
    lengths.visibleOfEdge.resize(firstEdge + edges.Extent());
    HLRBRep_ShapeBounds& bounds = algorithm->ShapeBounds(static_cast<int>(i) + 1);
    int v1, v2, begin, end, f1, f2;
    bounds.Bounds(v1, v2, begin, end, f1, f2);
    for (int e = begin; e <= end; ++e) {
      HLRBRep_EdgeData& edge = data->EDataArray().ChangeValue(e);
      if (edge.Vertical() || edge.Rg1Line()) continue;
      int source = edges.FindIndex(bounds.Shape()->DataStructure().NewSOldS(data->EdgeMap()(e)));
      auto measure = [&](double from, double to) {
        return Measure(
            [&](double t) {
              gp_Pnt2d point;
              edge.Geometry().D0(t, point);
              return std::pair(point.X(), point.Y());
            },
            from, to);
      };
      HLRAlgo_EdgeIterator stretch;
      double from, to;
      float fromTolerance, toTolerance;
      for (stretch.InitVisible(edge.Status()); stretch.MoreVisible(); stretch.NextVisible()) {
        stretch.Visible(from, fromTolerance, to, toTolerance);
        lengths.visible += measure(from, to);
        if (source > 0) lengths.visibleOfEdge[firstEdge + source - 1] += measure(from, to);
      }
      for (stretch.InitHidden(edge.Status()); stretch.MoreHidden(); stretch.NextHidden()) {
        stretch.Hidden(from, fromTolerance, to, toTolerance);
        lengths.hidden += measure(from, to);
      }
    }
  }
  return lengths;
}

// ---- The mesh ----

namespace {

class Mesh {
 public:
  Mesh(const bodies::Shapes& shapes, const TestView& view) {
    gp_Trsf toView;
    toView.SetTransformation(gp_Ax3(view.Axes()));
    std::vector<Box> boxes;
    for (const TopoDS_Shape& shape : shapes) {
      BRepMesh_IncrementalMesh(shape, 0.003, false, 0.08, true);
      for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
        TopLoc_Location location;
        Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(TopoDS::Face(face.Current()), location);
        for (int i = 1; !mesh.IsNull() && i <= mesh->NbTriangles(); ++i) {
          int corners[3];
          mesh->Triangle(i).Get(corners[0], corners[1], corners[2]);
          std::array<Vec, 3> triangle;
          Box box;
          for (int j = 0; j < 3; ++j) {
            gp_Pnt point = mesh->Node(corners[j]).Transformed(toView * location.Transformation());
            triangle[j] = ToVec(point.XYZ());
            box.Add(triangle[j]);
          }
          triangles_.push_back(triangle);
          boxes.push_back(box);
        }
      }
    }
    tree_ = BoxTree(boxes);
  }

  // Whether something stands before the point, by the margin at least.
  bool Covers(const Vec& p, double margin) const {
    auto mayCover = [&](const Box& box) {
      return box.low.x <= p.x && p.x <= box.high.x && box.low.y <= p.y && p.y <= box.high.y &&
             box.high.z > p.z + margin;
    };
    return tree_.Search(mayCover, [&](int i) {
      const auto& [a, b, c] = triangles_[i];
      double area = Cross2(b - a, c - a);
      if (std::abs(area) < 1e-12) return false;
      double v = Cross2(p - a, c - a) / area, w = Cross2(b - a, p - a) / area;
      return v >= 0 && w >= 0 && v + w <= 1 && a.z + v * (b.z - a.z) + w * (c.z - a.z) > p.z + margin;
    });
  }

 private:
  std::vector<std::array<Vec, 3>> triangles_;
  BoxTree tree_;
};

}  // namespace

double LengthAgainstMesh(const bodies::Shapes& shapes, const TestView& view) {
  Engine engine;
  const Result& result = Compute(engine, shapes, view);
  Mesh mesh(shapes, view);
  double wrong = 0;
  for (const Stretch& stretch : result.stretches) {
    if (stretch.IsFaint() || stretch.visibility == kCovered) continue;
    double length = LengthOf(stretch);
    int steps = static_cast<int>(std::ceil(length / 0.1));
    for (int i = 0; i < steps; ++i) {
      double t = stretch.from + (i + 0.5) / steps * (stretch.to - stretch.from);
      Vec along = stretch.curve->Derivative(t), aside = Vec{-along.y, along.x, 0}.Unit() * 0.01;
      // A line is seen when one of its sides is free.
      auto isVisible = [&](double margin) {
        return !mesh.Covers(stretch.At(t) + aside, margin) || !mesh.Covers(stretch.At(t) - aside, margin);
      };
      bool isSeen = isVisible(0.05), isBehindSliver = isSeen && mesh.Covers(stretch.At(t), 0.05);
      bool isSure = isVisible(0.01) == isVisible(0.3) && !isBehindSliver;
      if (isSure && isSeen != (stretch.visibility == kVisible)) wrong += length / steps;
    }
  }
  return wrong;
}

// ---- Pictures ----

void WriteSvg(const Result& result, const char* path) {
  constexpr int kSteps = 60;
  auto pointAt = [](const Stretch& s, int i) { return s.At(s.from + (s.to - s.from) * i / kSteps); };
  Box box;
  for (const Stretch& stretch : result.stretches)
    for (int i = 0; i <= kSteps; ++i) box.Add(pointAt(stretch, i));
  double width = box.high.x - box.low.x, height = box.high.y - box.low.y,
         line = std::max(width, height) / 500;
  std::ofstream file(path);
  file << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='" << box.low.x - line << ' ' << -box.high.y - line
       << ' ' << width + 2 * line << ' ' << height + 2 * line << "' fill='none' stroke-width='" << line
       << "'>\n";
  for (Visibility visibility : {kCovered, kHidden, kVisible}) {
    for (const Stretch& stretch : result.stretches) {
      if (stretch.visibility != visibility) continue;
      const char* color = stretch.IsFaint() ? "#9d9" : visibility == kVisible ? "black" : "#f99";
      file << "<polyline stroke='" << color << "' points='";
      for (int i = 0; i <= kSteps; ++i) file << pointAt(stretch, i).x << ',' << -pointAt(stretch, i).y << ' ';
      file << "'/>\n";
    }
  }
  file << "</svg>\n";
}
