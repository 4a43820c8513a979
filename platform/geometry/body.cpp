/*
 * Keeps a body as a list of kernel shapes and gives out its vertices, edges, faces and solids as
 * numbered cells. Numbering, incidence, cell objects, tags, domains and the box are each worked
 * out on first demand and then kept. The index in the shape map, from 1, ties them together: it
 * finds the shape, the cell object, the neighbours and the tag. AddShape only appends to this
 * numbering and drops what a new part makes stale, while ReplaceShape numbers anew and tries to
 * carry the existing cell objects over.
 */
#include "platform/geometry/body.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>
#include <unordered_set>

#include "platform/geometry/cells.h"
#include "platform/geometry/extent.h"
#include "platform/geometry/factory.h"
#include "platform/geometry/measures.h"

namespace vek::geometry {

VEK_EXTENSION(VekCXBody, VekStandalone)

namespace {

// The position in this table is the dimension. Wires and shells have no entry, so they never
// become cells.
constexpr TopAbs_ShapeEnum kTypes[] = {TopAbs_VERTEX, TopAbs_EDGE, TopAbs_FACE, TopAbs_SOLID};

// Cells of one dimension that hang together.
class VekDomainZul : public VekDomain {
  VEK_COMPONENT(VekDomainZul, VekDomain)
 public:
  explicit VekDomainZul(int dimension, std::vector<VekCell_var> cells)
      : dimension_(dimension), cells_(std::move(cells)) {}
  int GetDimension() override { return dimension_; }
  int GetNbCells() override { return static_cast<int>(cells_.size()); }
  // Positions count from 1, as in the other lists here; one outside the range gives null.
  VekCell* GetCell(int position) override {
    return position >= 1 && position <= GetNbCells() ? cells_[position - 1].Get() : nullptr;
  }

 private:
  int dimension_;
  std::vector<VekCell_var> cells_;
};

}  // namespace

VEK_EXTENSION(VekDomainZul, VekStandalone)

VekCXBody::~VekCXBody() {
  // Others may still hold cells when the body dies, so each one made loses its pointer back. Slots
  // of cells that nobody asked for are null.
  if (!cells_) return;
  for (const VekCell_var& cell : cells_->made)
    if (cell) cell->InKernel()->body = nullptr;
}

// A first part stays as it is; from the second on, a compound of all parts is built anew around
// them. The parts themselves are not copied, so cells found in them earlier keep their identity.
void VekCXBody::AddShape(const TopoDS_Shape& shape) {
  if (shape.IsNull()) return;
  parts_.push_back(shape);
  if (parts_.size() == 1) {
    shape_ = shape;
  } else {
    TopoDS_Compound all;
    BRep_Builder builder;
    builder.MakeCompound(all);
    for (const TopoDS_Shape& part : parts_) builder.Add(all, part);
    shape_ = all;
  }
  hasBox_ = false;
  domains_.clear();
  // Without a numbering there is nothing to extend: FindCells will list all parts later. With one,
  // only the new part is listed, and the empty incidence lists make FindIncidence start again.
  if (!cells_) return;
  ListCells(shape);
  cells_->above.clear();
  cells_->below.clear();
}

void VekCXBody::ReplaceShape(const std::vector<TopoDS_Shape>& parts) {
  AboutToChange();
  // Taken out before the parts are added, so that AddShape sees no numbering and does not append
  // the new shapes behind the old ones.
  std::unique_ptr<Cells> old = std::move(cells_);
  parts_.clear();
  shape_.Nullify();
  for (const TopoDS_Shape& part : parts) AddShape(part);
  if (!old) return;
  // A moved body has the same cells in the same order: whoever holds one keeps it. Others lose their body.
  FindCells();
  // Compares the index lists of the four dimensions, not the geometry: equal lists mean that index
  // 9, say, is an edge before and after.
  bool isSame = std::equal(old->ofDimension, old->ofDimension + 4, cells_->ofDimension);
  for (std::size_t i = 0; i < old->made.size(); ++i) {
    if (!old->made[i]) continue;
    CellPlace* place = old->made[i]->InKernel();
    if (isSame) {
      // The cell object survives and merely points to the new shape under its old index.
      place->shape = ShapeAt(place->index);
      cells_->made[i] = old->made[i];
    } else {
      place->body = nullptr;
    }
  }
}

void VekCXBody::Transform(const VekMathTransformation& transformation) {
  gp_Trsf map = kernel::ToKernel(transformation);
  std::vector<TopoDS_Shape> moved;
  for (const TopoDS_Shape& part : parts_) moved.push_back(kernel::Moved(part, map));
  ReplaceShape(moved);
}

// ---- Cells ----

VekCXBody::Cells& VekCXBody::FindCells() {
  if (cells_) return *cells_;
  cells_ = std::make_unique<Cells>();
  for (const TopoDS_Shape& part : parts_) ListCells(part);
  return *cells_;
}

// MapShapes adds only shapes that the map does not know, so the new ones are those behind the
// former extent. A plain box gets 1 to 8 for vertices, 9 to 20 for edges, 21 to 26 for faces and
// 27 for the solid; a separate second part begins at 28.
void VekCXBody::ListCells(const TopoDS_Shape& part) {
  for (int dimension = 0; dimension <= 3; ++dimension) {
    int before = cells_->all.Extent();
    TopExp::MapShapes(part, kTypes[dimension], cells_->all);
    for (int i = before + 1; i <= cells_->all.Extent(); ++i) {
      const TopoDS_Shape& shape = cells_->all(i);
      // The pole of a sphere is an edge to the kernel only.
      if (dimension != 1 || !BRep_Tool::Degenerated(TopoDS::Edge(shape)))
        cells_->ofDimension[dimension].push_back(i);
    }
  }
  // One slot for each index, at index - 1. Degenerated edges have one too, though no dimension
  // lists them. Growing leaves the cells made so far in place.
  cells_->made.resize(cells_->all.Extent());
}

int VekCXBody::CountCells() {
  return FindCells().all.Extent();
}
// 0 stands for a null shape and for one that is not in this body, since real indices begin at 1.
int VekCXBody::FindIndex(const TopoDS_Shape& part) {
  return part.IsNull() ? 0 : FindCells().all.FindIndex(part);
}
const std::vector<int>& VekCXBody::CellsOfDimension(int dimension) {
  static const std::vector<int> none;
  return dimension >= 0 && dimension <= 3 ? FindCells().ofDimension[dimension] : none;
}
const TopoDS_Shape& VekCXBody::ShapeAt(int index) {
  return FindCells().all(index);
}

// Makes the cell object at the first request and hands out the same one afterwards, so callers can
// compare pointers. The index must lie between 1 and CountCells().
VekCell* VekCXBody::CellAt(int index) {
  VekCell_var& cell = FindCells().made[index - 1];
  if (!cell) {
    cell = NewCell({this, index, ShapeAt(index)});
    VekGeoCont::MovePart(cell, factory_);
  }
  return cell;
}

void VekCXBody::FindIncidence() {
  Cells& cells = FindCells();
  if (!cells.above.empty()) return;
  // One more than there are cells, so that indices from 1 need no shift. It also leaves the list
  // non-empty for a body without cells, which marks the work as done.
  cells.above.resize(cells.all.Extent() + 1);
  cells.below.resize(cells.all.Extent() + 1);
  for (int dimension = 1; dimension <= 3; ++dimension)
    for (int index : cells.ofDimension[dimension])
      for (TopExp_Explorer part(cells.all(index), kTypes[dimension - 1]); part.More(); part.Next()) {
        int below = cells.all.FindIndex(part.Current());
        // The edge has an index in the map but counts as no cell, so it must not turn up as a
        // neighbour either.
        if (dimension == 2 && BRep_Tool::Degenerated(TopoDS::Edge(part.Current()))) continue;
        std::vector<int>& above = cells.above[below];
        // Looking at the last entry is enough: all parts of one cell are visited in a row, so an
        // earlier meeting with it can only be the latest one noted.
        if (!above.empty() && above.back() == index)
          continue;  // met before: a seam, or a vertex of two edges
        above.push_back(index);
        cells.below[index].push_back(below);
      }
}

// The reference holds until a shape is added, which empties these lists.
const std::vector<int>& VekCXBody::Above(int index) {
  FindIncidence();
  return cells_->above[index];
}
const std::vector<int>& VekCXBody::Below(int index) {
  FindIncidence();
  return cells_->below[index];
}

// ---- Tags ----

unsigned VekCXBody::TagOf(int index) {
  // Each cell takes two tags, the first for itself and the second for its geometry. In a block
  // with first tag 100 and first index 1, cell 5 has 108 and its geometry 109.
  for (const TagBlock& block : tags_)
    if (index >= block.firstIndex && index < block.firstIndex + block.count)
      return block.firstTag + 2 * (index - block.firstIndex);
  if (!factory_) return 0;
  // A new block covers only the cells behind the last one, so tags given before stay valid when
  // the body grows: after a block of 27 cells the next begins at index 28.
  int first = tags_.empty() ? 1 : tags_.back().firstIndex + tags_.back().count;
  int count = CountCells() - first + 1;
  tags_.push_back({factory_->ReserveTags(this, 2 * count), first, count});
  // The new block reaches up to the last cell, so this second call finds the index there.
  return TagOf(index);
}

// The way back from TagOf: with first tag 100, tag 109 has offset 9, so 9 / 2 = 4 leads to the
// fifth cell, and the odd offset to its geometry. The cell is made if need be; an unknown tag
// gives null.
VekGeometry* VekCXBody::FindPart(unsigned tag) {
  if (tag == tag_) return this;
  for (const TagBlock& block : tags_) {
    if (tag < block.firstTag || tag >= block.firstTag + 2 * block.count) continue;
    unsigned offset = tag - block.firstTag;
    VekCell* cell = CellAt(block.firstIndex + static_cast<int>(offset / 2));
    return offset % 2 ? cell->GetGeometry() : cell;
  }
  return nullptr;
}

std::vector<unsigned> VekCXBody::GetPartTags() const {
  std::vector<unsigned> tags;
  for (const TagBlock& block : tags_) tags.push_back(block.firstTag);
  return tags;
}

void VekCXBody::SetFactory(VekGeoCont* factory) {
  VekBody::SetFactory(factory);
  if (!cells_) return;
  // Cells not yet made need nothing here, as CellAt gives them the factory of that time.
  for (const VekCell_var& cell : cells_->made)
    if (cell) VekGeoCont::MovePart(cell, factory);
}

// ---- The body as a whole ----

static VekMathBox FindBox(const TopoDS_Shape& shape) {
  const Bnd_Box found = kernel::Run([&] { return MeasureClosely(shape); });
  if (found.IsVoid()) return {};
  // An open side lies beyond everything.
  auto bounded = [](const gp_Pnt& p) {
    auto value = [](double v) { return std::clamp(v, -VekGeoInfinite, VekGeoInfinite); };
    return VekMathPoint(value(p.X()), value(p.Y()), value(p.Z()));
  };
  return {bounded(found.CornerMin()), bounded(found.CornerMax())};
}
void VekCXBody::GetBoundingBox(VekMathBox& box) {
  if (!hasBox_ && !shape_.IsNull()) {
    box_ = FindBox(shape_);
    hasBox_ = true;
  }
  box = box_;
}

// The highest dimension of which the shape has a part, so a solid with a loose edge has 3. An
// empty body has -1.
int VekCXBody::GetDimension() {
  for (int dimension = 3; dimension >= 0 && !shape_.IsNull(); --dimension)
    if (TopExp_Explorer(shape_, kTypes[dimension]).More()) return dimension;
  return -1;
}

bool VekCXBody::GetInfinite() {
  VekMathBox box;
  GetBoundingBox(box);
  // A thousandth of the limit is enough, so a body that is open on one side only counts as well.
  return !box.IsEmpty() && (box.GetHigh() - box.GetLow()).Norm() > 1.0e-3 * VekGeoInfinite;
}

void VekCXBody::GetCells(int dimension, VekListPtrVekCell& cells) {
  for (int index : CellsOfDimension(dimension)) cells.Append(CellAt(index));
}

int VekCXBody::GetNbCells() {
  int count = 0;
  for (int dimension = 0; dimension <= 3; ++dimension)
    count += static_cast<int>(CellsOfDimension(dimension).size());
  return count;
}

int VekCXBody::BelongsTo(VekCell* cell) {
  return cell && cell->BelongsTo(this);
}

// Walks through the incidence lists one dimension at a time. From a face of a box to faces, the
// turn is at dimension 1: down to its four edges, then up to the faces beside them, which leaves
// four once the face itself is removed. From an edge to solids it goes straight up.
int VekCXBody::GetNeighbours(VekCell* cell, int dimension, VekListPtrVekCell& neighbours) {
  if (!BelongsTo(cell)) return 0;
  int from = cell->GetDimension(), start = cell->InKernel()->index;
  // To its own dimension the way leads over its boundary; a vertex has none, and meets others over its edges.
  int turn = dimension;
  if (dimension == from) turn = from > 0 ? from - 1 : 1;
  auto step = [&](const std::vector<int>& cells, bool isUp) {
    auto beside = [&](int index) -> const std::vector<int>& { return isUp ? Above(index) : Below(index); };
    // The list of a single cell has no repeats, so it needs no set. Several cells share
    // neighbours, and each is taken once, in the order of the first meeting.
    if (cells.size() == 1) return beside(cells[0]);
    std::vector<int> next;
    std::unordered_set<int> known;
    for (int index : cells)
      for (int other : beside(index))
        if (known.insert(other).second) next.push_back(other);
    return next;
  };
  auto walk = [&](std::vector<int> cells, int at, int to) {
    for (; at != to; at += to > at ? 1 : -1) cells = step(cells, to > at);
    return cells;
  };
  std::vector<int> found = walk(walk({start}, from, turn), turn, dimension);
  std::erase(found, start);
  for (int index : found) neighbours.Append(CellAt(index));
  return static_cast<int>(found.size());
}

// ---- Domains ----

const std::vector<VekDomain_var>& VekCXBody::Domains() {
  if (!domains_.empty() || shape_.IsNull()) return domains_;
  std::vector<char> seen(CountCells() + 1);
  for (int dimension = 3; dimension >= 0; --dimension)
    for (int index : CellsOfDimension(dimension)) {
      // Only a cell that bounds nothing higher can start a piece: the faces of a solid belong to
      // it and form no domain of their own.
      if (seen[index] || !Above(index).empty()) continue;
      std::vector<int> piece{index};
      seen[index] = 1;
      // Each volume and each lone vertex is a piece of its own.
      for (std::size_t i = 0; i < piece.size() && (dimension == 1 || dimension == 2); ++i)
        for (int below : Below(piece[i]))
          for (int other : Above(below))
            if (!seen[other] && Above(other).empty()) {
              seen[other] = 1;
              // The piece grows while the loop above runs over it, so it spreads until no free
              // cell shares a boundary with it. Two loose faces with a common edge thus become one
              // domain.
              piece.push_back(other);
            }
      std::vector<VekCell_var> cells;
      for (int member : piece) cells.emplace_back(CellAt(member));
      domains_.emplace_back(new VekDomainZul(dimension, std::move(cells)));
    }
  return domains_;
}

VekDomain* VekCXBody::GetDomain(int position) {
  return position >= 1 && position <= GetNbDomains() ? Domains()[position - 1].Get() : nullptr;
}

void VekCXBody::AddDomain(VekDomain* domain) {
  if (!domain || domain->GetNbCells() == 0) return;
  AboutToChange();
  BRep_Builder builder;
  TopoDS_Shape piece = kernel::ShapeOf(domain->GetCell(1));
  // Faces go into a shell even when there is just one; several cells of another dimension go into
  // a compound, and a single one is taken as it is.
  if (domain->GetNbCells() > 1 || domain->GetDimension() == 2) {
    TopoDS_Shell shell;
    TopoDS_Compound compound;
    domain->GetDimension() == 2 ? builder.MakeShell(shell) : builder.MakeCompound(compound);
    piece = domain->GetDimension() == 2 ? TopoDS_Shape(shell) : TopoDS_Shape(compound);
    for (int i = 1; i <= domain->GetNbCells(); ++i) builder.Add(piece, kernel::ShapeOf(domain->GetCell(i)));
  }
  // The copy has its own topology and shares only the geometry. Without it, cells that this body
  // already has would be recognised in the map and get no new index.
  AddShape(BRepBuilderAPI_Copy(piece, false).Shape());
}

// ---- Fillets ----

bool VekCXBody::IsFillet(int index) {
  // The mark is asked first, which spares marked faces the search among their neighbours.
  return IsMarkedFillet(index) || !FindFilletNeighbours(*this, index, true).empty();
}

}  // namespace vek::geometry

// ---- Services ----

void VekBody::GetCells(int, VekListPtrVekFace& faces) {
  VekListPtrVekCell cells;
  GetCells(2, cells);
  // The cast relies on cells of dimension 2 being faces; the int merely selects this overload and
  // is ignored.
  for (VekCell* cell : cells) faces.Append(static_cast<VekFace*>(cell));
}
void VekBody::GetCells(int, VekListPtrVekEdge& edges) {
  VekListPtrVekCell cells;
  GetCells(1, cells);
  for (VekCell* cell : cells) edges.Append(static_cast<VekEdge*>(cell));
}
VekCellHashTable* VekBody::GetCells(int dimension) {
  VekListPtrVekCell cells;
  GetCells(dimension, cells);
  return new VekCellHashTable(cells);
}

VekMathBox VekMeasureInPlace(VekBody& body, const VekMathTransformation& placement) {
  using namespace vek;
  // Measures the moved shape rather than moving the box of the body, which would grow when turned:
  // a sphere of radius 1 stays 2 wide, while its box turned by 45 degrees would need about 2.83.
  return geometry::FindBox(kernel::Moved(kernel::ShapeOf(&body), kernel::ToKernel(placement)));
}

VekCellHashTable::VekCellHashTable(VekListPtrVekCell cells) : cells_(std::move(cells)) {
  // Pairs sort by address and then by position, which Find relies on for its binary search.
  for (int i = 1; i <= cells_.Size(); ++i) sorted_.emplace_back(cells_[i], i);
  std::sort(sorted_.begin(), sorted_.end());
}
int VekCellHashTable::Find(VekCell* cell) const {
  // Positions start at 1, so the pair with 0 sorts before every entry of this cell. A cell listed
  // at 3 and 7 therefore gives 3, and one not listed gives 0.
  auto found = std::lower_bound(sorted_.begin(), sorted_.end(), std::pair(cell, 0));
  return found != sorted_.end() && found->first == cell ? found->second : 0;
}
