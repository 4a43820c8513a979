// Exact bodies, and the cells that they hand out.
#pragma once

#include <TopTools_IndexedMapOfShape.hxx>
#include <algorithm>

#include "platform/geometry/kernel.h"
#include "platform/geometry/surfaces.h"

struct GeometryStorage;
namespace vek::geometry {
class VekCXBody;
}

namespace vek::kernel {

// Where a cell stands. It keeps its shape when the body dies first.
struct CellPlace {
  geometry::VekCXBody* body;
  int index;  // among all cells of the body, from 1
  TopoDS_Shape shape;
};

}  // namespace vek::kernel

namespace vek::geometry {

using kernel::CellPlace;

class VekCXBody : public VekBody {
  VEK_COMPONENT(VekCXBody, VekBody)
 public:
  explicit VekCXBody(const TopoDS_Shape& shape = {}) { AddShape(shape); }
  VekCXBody(const VekCXBody& other) : VekCXBody(other.shape_) {}
  ~VekCXBody() override;

  const TopoDS_Shape& GetShape() const { return shape_; }
  void AddShape(const TopoDS_Shape& shape);
  // Cells that somebody holds stay, in their order.
  void ReplaceShape(const std::vector<TopoDS_Shape>& parts);

  // Cells are numbered over all dimensions from 1. They are found when somebody asks for the first one.
  int CountCells();
  int FindIndex(const TopoDS_Shape& part);  // 0 when it is none of its cells
  const std::vector<int>& CellsOfDimension(int dimension);
  const TopoDS_Shape& ShapeAt(int index);
  VekCell* CellAt(int index);
  VekCell* Find(const TopoDS_Shape& part) {
    int index = FindIndex(part);
    return index ? CellAt(index) : nullptr;
  }
  // What the cell bounds, and what bounds it: one dimension up and down.
  const std::vector<int>& Above(int index);
  const std::vector<int>& Below(int index);

  // Each cell has two tags: its own, and behind it that of its geometry.
  unsigned TagOf(int index);
  VekGeoCont* GetFactory() const { return factory_; }

  // Faces that an operation made to round an edge; others are recognised by their shape.
  void MarkFillet(int index) {
    if (!IsMarkedFillet(index)) fillets_.push_back(index);
  }
  bool IsMarkedFillet(int index) const {
    return std::find(fillets_.begin(), fillets_.end(), index) != fillets_.end();
  }
  bool IsFillet(int index);

  bool IsATypeOf(int) override { return false; }
  VekGeometry* Copy() const override { return new VekCXBody(*this); }
  void TakeOver(const VekGeometry& other) override {
    ReplaceShape({static_cast<const VekCXBody&>(other).shape_});
  }
  void Transform(const VekMathTransformation& transformation) override;
  void GetBoundingBox(VekMathBox& box) override;
  int GetDimension() override;
  bool GetInfinite() override;
  void GetCells(int dimension, VekListPtrVekCell& cells) override;
  int GetNbCells() override;
  int BelongsTo(VekCell* cell) override;
  int GetNeighbours(VekCell* cell, int dimension, VekListPtrVekCell& neighbours) override;
  int GetNbDomains() override { return static_cast<int>(Domains().size()); }
  VekDomain* GetDomain(int position) override;
  void AddDomain(VekDomain* domain) override;
  const TopoDS_Shape* InKernel() override { return &shape_; }

 protected:
  void SetFactory(VekGeoCont* factory) override;
  VekGeometry* FindPart(unsigned tag) override;
  std::vector<unsigned> GetPartTags() const override;

 private:
  friend struct ::GeometryStorage;
  // Tags are given out in blocks: one for the cells there are when the first tag is asked for, more when
  // domains are added later.
  struct TagBlock {
    unsigned firstTag;
    int firstIndex, count;
  };
  struct Cells {
    TopTools_IndexedMapOfShape all;
    std::vector<int> ofDimension[4];
    std::vector<VekCell_var> made;
    std::vector<std::vector<int>> above, below;
  };
  Cells& FindCells();
  void ListCells(const TopoDS_Shape& part);
  void FindIncidence();

  const std::vector<VekDomain_var>& Domains();

  TopoDS_Shape shape_;
  std::vector<TopoDS_Shape> parts_;  // in the order in which they were added; the shape is all of them
  std::unique_ptr<Cells> cells_;
  std::vector<VekDomain_var> domains_;
  std::vector<TagBlock> tags_;
  std::vector<int> fillets_;
  VekMathBox box_;
  bool hasBox_ = false;
};

}  // namespace vek::geometry
