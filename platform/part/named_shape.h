// Shapes whose faces bear lasting names, and the operations that carry the names along. Inside this service
// only: it shows the geometry kernel.
#pragma once

#include <TopoDS_Shape.hxx>
#include <gp_Pnt.hxx>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/geometry/kernel_releases.h"

namespace vek {

struct ShapeHash {
  std::size_t operator()(const TopoDS_Shape& shape) const { return kernel::HashOf(shape); }
};
struct SameShape {
  bool operator()(const TopoDS_Shape& a, const TopoDS_Shape& b) const { return a.IsSame(b); }
};
template <class Value>
using ShapeMap = std::unordered_map<TopoDS_Shape, Value, ShapeHash, SameShape>;

// The faces, edges or vertices of a shape, each once, in an order that also its copies have.
std::vector<TopoDS_Shape> CellsOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum type);
// Those that bear names: the faces, then edges that bound no face, then points that end no edge.
std::vector<TopoDS_Shape> NamedCellsOf(const TopoDS_Shape& shape);

// A solid, or several, with names for its faces. Lone edges and points are named as if they were faces.
//
// A face is named by the feature that made it and its role there: "Pad.1/End". A face that was merged of
// several bears all their names, the oldest first; a face that was split gave its name to all its pieces.
// Edges and vertices are named by the faces that meet in them.
class NamedShape {
 public:
  using Names = std::vector<std::string>;

  NamedShape() = default;
  explicit NamedShape(const TopoDS_Shape& shape) : shape_(shape) {}
  // Each is called `prefix` and its number in the shape.
  static NamedShape Numbered(const TopoDS_Shape& shape, const std::string& prefix);

  bool IsNull() const { return shape_.IsNull(); }
  const TopoDS_Shape& Shape() const { return shape_; }

  void Name(const TopoDS_Shape& face, const std::string& name);
  const Names& NamesOfFace(const TopoDS_Shape& face) const;
  const ShapeMap<Names>& Faces() const { return names_; }

  // Of a face, edge or vertex; empty when it is not in the shape.
  std::string NameOf(const TopoDS_Shape& cell) const;
  // The cells that the name designates, in the order of the shape; none when they are gone.
  std::vector<TopoDS_Shape> Find(const std::string& name) const;
  // The face or edge next to this point, the first of those that are equally near; null without any.
  TopoDS_Shape FindNearest(TopAbs_ShapeEnum type, const gp_Pnt& point) const;
  // The faces of this name, and their copies in patterns.
  std::vector<TopoDS_Shape> FindWithCopies(const std::string& nameOfFace) const;
  // In how many places it stands, with those.
  int CountCopies(const std::string& nameOfFace) const;

 private:
  class Index;
  const Index& GetIndex() const;

  TopoDS_Shape shape_;
  ShapeMap<Names> names_;
  mutable std::shared_ptr<const Index> index_;  // made when first asked for a name
};

// Whether a face has the original's name, or that of its copy in a pattern.
bool IsSameOrCopy(const std::string& name, const std::string& original);

// The features that made the faces of which a name tells: what stands before the first "/". Of a merged face
// the oldest alone.
std::vector<std::string> ListMakers(const std::string& name);

}  // namespace vek
