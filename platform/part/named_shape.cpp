/*
 * Turns the cells of a shape into texts, and such texts back into cells. Face names come in
 * through Name or Numbered; an Index, built from them at the first question and dropped by the
 * next Name, holds the tables for looking up cells. NameOf composes the text of an edge or vertex
 * from the faces around it and asks Find whether that text is enough, so the two must agree on the
 * format and on the order of the cells. Find tries an exact table, then a slower search by single
 * names, and narrows the result by ends and number. FindNearest goes by distance instead.
 */
#include "platform/part/named_shape.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <set>

#include "platform/geometry/kernel.h"

namespace vek {
namespace {

using Shapes = std::vector<TopoDS_Shape>;

// Texts of names. A face: its names, joined. An edge or vertex: its faces, then the faces at its ends, then
// its number among those that share all of these.
constexpr char kAlias = '+', kFace = '&', kEnds = '@', kNumber = '#';
// Arrays rather than pointers, because Find takes their lengths with sizeof.
constexpr char kEdgeMark[] = "Edge:", kVertexMark[] = "Vertex:";
// A face merged of hundreds is still told by its first names.
constexpr std::size_t kMostAliases = 4;

// Empty parts are dropped, so an empty text gives an empty list and "A&&B" gives just A and B.
std::vector<std::string> Split(const std::string& text, char separator) {
  std::vector<std::string> parts;
  for (std::size_t start = 0; start < text.size();) {
    std::size_t end = std::min(text.find(separator, start), text.size());
    if (end > start) parts.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  return parts;
}

template <class Texts>
std::string Join(const Texts& texts, char separator, std::size_t most = ~std::size_t{0}) {
  std::string joined;
  for (const std::string& text : texts) {
    if (most-- == 0) break;
    if (!joined.empty()) joined += separator;
    joined += text;
  }
  return joined;
}

// "Hole.1/Wall" of "Pattern.1/2.1/Hole.1/Wall".
std::string RoleOf(const std::string& name) {
  // Keeps the last two parts. With a single "/", as in "Pad.1/End", there is no second one to find
  // and the whole name is returned. A "/" at position 0 is tested for because role - 1 would wrap
  // around and find the same "/" again.
  const std::size_t role = name.rfind('/');
  const std::size_t feature =
      role && role != std::string::npos ? name.rfind('/', role - 1) : std::string::npos;
  return feature == std::string::npos ? name : name.substr(feature + 1);
}

gp_Pnt PlaceOf(const TopoDS_Shape& cell) {
  if (cell.ShapeType() == TopAbs_VERTEX) return BRep_Tool::Pnt(TopoDS::Vertex(cell));
  BRepAdaptor_Curve curve(TopoDS::Edge(cell));
  // The middle by parameter, which on an unevenly parametrized curve need not be the middle of its
  // length.
  return curve.Value((curve.FirstParameter() + curve.LastParameter()) / 2);
}

// From left to right, then front to back, then upwards. Places that agree but for noise go by the next axis.
void SortByPlace(Shapes& cells) {
  // Coordinates are rounded to thousandths before they are compared: 10.0000001 and 10 both become
  // 10000, and the next axis decides. Cells that agree on all three axes keep the order in which
  // they came, since the sort is stable; numbers in names depend on that.
  std::vector<std::pair<std::array<long long, 3>, TopoDS_Shape>> placed;
  for (const TopoDS_Shape& cell : cells) {
    gp_Pnt p = PlaceOf(cell);
    placed.push_back(
        {{std::llround(p.X() * 1e3), std::llround(p.Y() * 1e3), std::llround(p.Z() * 1e3)}, cell});
  }
  std::stable_sort(placed.begin(), placed.end(), [](auto& a, auto& b) { return a.first < b.first; });
  for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = placed[i].second;
}

}  // namespace

std::vector<TopoDS_Shape> CellsOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  // The map compares with IsSame, so an edge shared by two faces, once in each orientation, is
  // entered once.
  TopTools_IndexedMapOfShape map;
  if (!shape.IsNull()) TopExp::MapShapes(shape, type, map);
  std::vector<TopoDS_Shape> cells;
  cells.reserve(map.Extent());
  for (int i = 1; i <= map.Extent(); ++i) cells.push_back(map(i));
  return cells;
}

std::vector<TopoDS_Shape> NamedCellsOf(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape map;
  if (!shape.IsNull()) TopExp::MapShapes(shape, TopAbs_FACE, map);
  // The explorer's third argument leaves out whatever lies within a shape of that type: first
  // edges within faces, then vertices within edges.
  for (auto [type, owner] : {std::pair(TopAbs_EDGE, TopAbs_FACE), std::pair(TopAbs_VERTEX, TopAbs_EDGE)})
    for (TopExp_Explorer lone(shape, type, owner); lone.More(); lone.Next()) map.Add(lone.Current());
  return {map.cbegin(), map.cend()};
}

// Finds cells by the parts of their names.
class NamedShape::Index {
 public:
  explicit Index(const NamedShape& shape)
      : edges_(shape.Shape(), TopAbs_EDGE), vertices_(shape.Shape(), TopAbs_VERTEX) {
    for (const TopoDS_Shape& face : NamedCellsOf(shape.Shape())) {
      const Names& names = shape.NamesOfFace(face);
      // The text is cut to the first names, but the loop below enters the face under each of its
      // names, so a fifth name still leads to it.
      textOfFace_[face] = Join(names, kAlias, kMostAliases);
      for (const std::string& name : names) {
        facesByName_[name].push_back(face);
        // A face can bear "Hole.1/Wall" and "Pattern.1/2.1/Hole.1/Wall", which have one role. All
        // names of a face are handled in a row, so a look at the last entry is enough to keep it
        // from being listed twice.
        Shapes& alike = facesByRole_[RoleOf(name)];
        if (alike.empty() || !alike.back().IsSame(face)) alike.push_back(face);
      }
    }
    // Must come after the loop above: FacesAround reads textOfFace_, and the keys made here would
    // otherwise consist of empty texts.
    for (Meetings* meetings : {&edges_, &vertices_}) {
      for (int i = 1; i <= meetings->faces.Extent(); ++i) {
        const TopoDS_Shape& cell = meetings->faces.FindKey(i);
        // A degenerated edge, as at the pole of a sphere, is a mere point in space and gets no
        // entry under its faces.
        if (cell.ShapeType() == TopAbs_EDGE && BRep_Tool::Degenerated(TopoDS::Edge(cell))) continue;
        meetings->byFaces[Join(FacesAround(cell), kFace)].push_back(cell);
      }
      for (auto& [text, cells] : meetings->byFaces) SortByPlace(cells);
    }
  }

  const std::string& TextOfFace(const TopoDS_Shape& face) const {
    static const std::string kNone;
    auto found = textOfFace_.find(face);
    return found == textOfFace_.end() ? kNone : found->second;
  }

  // A merged face goes by its oldest name that still exists.
  Shapes FindFaces(const std::string& text) const {
    // For "Pad.1/End+Pad.2/End" the faces of Pad.1/End are returned alone if there are any;
    // Pad.2/End is tried only when that name is gone.
    for (const std::string& name : Split(text, kAlias)) {
      auto found = facesByName_.find(name);
      if (found != facesByName_.end()) return found->second;
    }
    return {};
  }

  // Those that have the same role in the same feature, wherever patterns put them.
  const Shapes& FindAlike(const std::string& name) const {
    static const Shapes kNone;
    const auto found = facesByRole_.find(RoleOf(name));
    return found == facesByRole_.end() ? kNone : found->second;
  }

  std::set<std::string> FacesAround(const TopoDS_Shape& cell) const {
    // The set sorts the texts and drops repeats, so the joined key does not depend on the order in
    // which the shape lists its faces, and a seam, with the same face on both sides, gets that
    // face once.
    std::set<std::string> texts;
    const auto& faces = MeetingsOf(cell.ShapeType()).faces;
    if (int position = faces.FindIndex(cell))
      for (const TopoDS_Shape& face : faces(position)) texts.insert(TextOfFace(face));
    return texts;
  }

  std::set<std::string> FacesAtEnds(const TopoDS_Shape& edge) const {
    std::set<std::string> texts;
    for (const TopoDS_Shape& vertex : CellsOf(edge, TopAbs_VERTEX)) texts.merge(FacesAround(vertex));
    // The edge's own faces also meet at its ends and would tell nothing. For an edge of a box
    // between top and front, left and right remain.
    for (const std::string& own : FacesAround(edge)) texts.erase(own);
    return texts;
  }

  // The edges or vertices in which these faces meet, from left to right.
  Shapes FindMeeting(const std::string& text, TopAbs_ShapeEnum type) const {
    const Meetings& meetings = MeetingsOf(type);
    // The key has to match in full. Once Pad.1/End has been merged with Pad.2/End, the key reads
    // "Pad.1/End+Pad.2/End&..." and a name that knows only Pad.1/End misses it; Search then finds
    // the edge by the single name.
    auto found = meetings.byFaces.find(text);
    return found != meetings.byFaces.end() ? found->second : Search(Split(text, kFace), type);
  }

  // Those whose ends agree best with the ones that the name remembers.
  void KeepBestEnds(Shapes& edges, const std::vector<std::string>& ends) const {
    if (edges.size() < 2) return;
    std::vector<long> scores;
    for (const TopoDS_Shape& edge : edges) {
      std::set<std::string> found = FacesAtEnds(edge);
      scores.push_back(
          std::count_if(ends.begin(), ends.end(), [&](auto& end) { return found.count(end) > 0; }));
    }
    // Scores of 1, 2 and 2 keep the last two edges, in their order. If no end agrees, all score 0
    // and all stay, so this never empties the list.
    long best = *std::max_element(scores.begin(), scores.end());
    Shapes kept;
    for (std::size_t i = 0; i < edges.size(); ++i)
      if (scores[i] == best) kept.push_back(edges[i]);
    edges = kept;
  }

  struct BoxedCell {
    TopoDS_Shape cell;
    Bnd_Box box;
  };
  const std::vector<BoxedCell>& ListWithBoxes(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) const {
    // Kept per type and filled at the first call; later calls don't look at the shape again, so it
    // has to be the one the index was made for. Once filled, the list is not changed, and
    // FindNearest can hold pointers into it.
    std::vector<BoxedCell>& boxed = boxed_[type];
    if (!boxed.empty()) return boxed;
    boxed = kernel::Run([&] {
      std::vector<BoxedCell> all;
      for (const TopoDS_Shape& cell : CellsOf(shape, type))
        if (type != TopAbs_EDGE || !IsSeam(TopoDS::Edge(cell)))
          BRepBndLib::Add(cell, all.emplace_back(BoxedCell{cell, {}}).box, false);
      return all;
    });
    return boxed;
  }

 private:
  // Where the kernel closes a round face: nobody sees an edge there.
  bool IsSeam(const TopoDS_Edge& edge) const {
    const auto& faces = edges_.faces;
    const int position = faces.FindIndex(edge);
    // An edge that bounds no face is in the map with an empty list, on which First() must not be
    // called.
    return position && faces(position).Extent() &&
           BRep_Tool::IsClosed(edge, TopoDS::Face(faces(position).First()));
  }

  struct Meetings {
    Meetings(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
      TopExp::MapShapesAndAncestors(shape, type, TopAbs_FACE, faces);
    }
    TopTools_IndexedDataMapOfShapeListOfShape faces;
    std::unordered_map<std::string, Shapes> byFaces;
  };
  const Meetings& MeetingsOf(TopAbs_ShapeEnum type) const { return type == TopAbs_EDGE ? edges_ : vertices_; }

  // For names whose faces were merged or split since.
  Shapes Search(const std::vector<std::string>& faceTexts, TopAbs_ShapeEnum type) const {
    std::vector<Shapes> wanted;
    // A face that is gone adds an empty list, which no cell can meet, so the whole search then
    // finds nothing.
    for (const std::string& text : faceTexts) wanted.push_back(FindFaces(text));
    // meetsAll reads wanted[0] and needs at least one entry.
    if (wanted.empty()) return {};
    auto isIn = [](const Shapes& faces, const TopoDS_Shape& face) {
      return std::any_of(faces.begin(), faces.end(),
                         [&](const TopoDS_Shape& other) { return other.IsSame(face); });
    };
    // Each wanted text must be met by some face around the cell. With two or more texts further
    // faces may be there as well, so a vertex is still found after another face has joined it.
    auto meetsAll = [&](const TopTools_ListOfShape& around) {
      for (const Shapes& faces : wanted)
        if (std::none_of(around.begin(), around.end(), [&](auto& face) { return isIn(faces, face); }))
          return false;
      // An edge inside one face, as the seam of a cylinder, has no other.
      return wanted.size() > 1 ||
             std::all_of(around.begin(), around.end(), [&](auto& face) { return isIn(wanted[0], face); });
    };

    Shapes cells;
    const auto& faces = MeetingsOf(type).faces;
    for (int i = 1; i <= faces.Extent(); ++i)
      if (meetsAll(faces(i))) cells.push_back(faces.FindKey(i));
    SortByPlace(cells);
    return cells;
  }

  ShapeMap<std::string> textOfFace_;
  std::unordered_map<std::string, Shapes> facesByName_, facesByRole_;
  Meetings edges_, vertices_;
  mutable std::map<TopAbs_ShapeEnum, std::vector<BoxedCell>> boxed_;
};

NamedShape NamedShape::Numbered(const TopoDS_Shape& shape, const std::string& prefix) {
  NamedShape named(shape);
  int number = 0;
  // Numbers start at 1 in the order of NamedCellsOf, so a copy of the shape gets the same names.
  for (const TopoDS_Shape& face : NamedCellsOf(shape)) named.Name(face, prefix + std::to_string(++number));
  return named;
}

void NamedShape::Name(const TopoDS_Shape& face, const std::string& name) {
  Names& names = names_[face];
  // Appending keeps the oldest name in front, which FindFaces and the cut to kMostAliases rely on.
  if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
  // The index holds texts made from the names. Copies of this object may share it; they keep
  // theirs, since only this pointer is let go.
  index_.reset();
}

const NamedShape::Names& NamedShape::NamesOfFace(const TopoDS_Shape& face) const {
  static const Names kNone;
  auto found = names_.find(face);
  return found == names_.end() ? kNone : found->second;
}

const NamedShape::Index& NamedShape::GetIndex() const {
  if (!index_) index_ = std::make_shared<Index>(*this);
  return *index_;
}

std::string NamedShape::NameOf(const TopoDS_Shape& cell) const {
  const Index& index = GetIndex();
  if (cell.ShapeType() == TopAbs_FACE) return index.TextOfFace(cell);

  bool isEdge = cell.ShapeType() == TopAbs_EDGE;
  std::string faces = Join(index.FacesAround(cell), kFace);
  // No named face around it: a lone edge or point, whose name is kept like that of a face, or a
  // cell that is not in the shape, which gives an empty text.
  if (faces.empty()) return index.TextOfFace(cell);
  std::string name = (isEdge ? kEdgeMark : kVertexMark) + faces;
  if (isEdge) name += kEnds + Join(index.FacesAtEnds(cell), kFace);

  // Find applies the same faces and ends as it will later, so the number counts within exactly the
  // list from which it will be picked. The second of two alike gets "#2"; a cell that is alone
  // gets no number.
  Shapes alike = Find(name);
  if (alike.size() < 2) return name;
  auto place = std::find_if(alike.begin(), alike.end(), [&](auto& other) { return other.IsSame(cell); });
  return place == alike.end() ? name : name + kNumber + std::to_string(place - alike.begin() + 1);
}

std::vector<TopoDS_Shape> NamedShape::Find(const std::string& name) const {
  if (IsNull()) return {};
  const Index& index = GetIndex();
  bool isEdge = name.rfind(kEdgeMark, 0) == 0;
  if (!isEdge && name.rfind(kVertexMark, 0) != 0) return index.FindFaces(name);

  std::string text = name.substr(isEdge ? sizeof kEdgeMark - 1 : sizeof kVertexMark - 1);
  // The number stands last and is cut off first. "A&B@C&D#2" gives number 2 and leaves "A&B@C&D",
  // which then splits into the faces A&B and the ends C and D.
  std::size_t numberAt = text.rfind(kNumber), number = 0;
  if (numberAt != std::string::npos) {
    number = std::strtoul(text.c_str() + numberAt + 1, nullptr, 10);
    text.resize(numberAt);
  }
  std::size_t endsAt = std::min(text.find(kEnds), text.size());
  Shapes cells = index.FindMeeting(text.substr(0, endsAt), isEdge ? TopAbs_EDGE : TopAbs_VERTEX);
  if (endsAt < text.size()) index.KeepBestEnds(cells, Split(text.substr(endsAt + 1), kFace));
  // A number beyond the list, as "#3" when two cells are left, is ignored and all of them are
  // returned, as they are without a number.
  if (number >= 1 && number <= cells.size()) return {cells[number - 1]};
  return cells;
}

// To measure the way to a face takes far longer than to its box: only few are near enough to be asked.
TopoDS_Shape NamedShape::FindNearest(TopAbs_ShapeEnum type, const gp_Pnt& point) const {
  if (IsNull()) return {};
  const TopoDS_Shape place = BRepBuilderAPI_MakeVertex(point);
  std::vector<std::pair<double, const TopoDS_Shape*>> order;
  // A void box tells nothing about where its cell is, so it counts as distance 0 and the cell is
  // measured among the first.
  for (const auto& [cell, box] : GetIndex().ListWithBoxes(shape_, type))
    order.emplace_back(box.IsVoid() ? 0 : box.Distance(Bnd_Box(point, point)), &cell);
  std::sort(order.begin(), order.end());
  double least = INFINITY;
  const TopoDS_Shape* nearest = nullptr;
  for (const auto& [toBox, cell] : order) {
    // A box encloses its cell, so the cell can't be nearer than the box. With boxes at 0, 2 and 5
    // and a first cell measured at 3, the second is still asked, but the third ends the loop.
    if (toBox > least) break;
    const auto way = kernel::Run([&, cell = cell] { return BRepExtrema_DistShapeShape(place, *cell); });
    // The pointers lead into one list in the order of the shape, so of equally near cells the
    // lower pointer is the earlier one.
    if (!way.IsDone() || way.Value() > least || (way.Value() == least && cell > nearest)) continue;
    least = way.Value();
    nearest = cell;
  }
  return nearest ? *nearest : TopoDS_Shape();
}

bool IsSameOrCopy(const std::string& name, const std::string& original) {
  // The "/" before the original keeps "BigHole.1/Wall" from passing as a copy of "Hole.1/Wall".
  return name == original || (name.size() > original.size() && name.ends_with("/" + original));
}

std::vector<TopoDS_Shape> NamedShape::FindWithCopies(const std::string& nameOfFace) const {
  auto isWanted = [&](const std::string& name) { return IsSameOrCopy(name, nameOfFace); };
  Shapes faces;
  if (IsNull()) return faces;
  // Expects a single name, not several joined by "+". FindAlike compares only the last two parts,
  // so for "Pattern.1/2.1/Hole.1/Wall" it also yields the original and other copies; isWanted
  // drops those.
  for (const TopoDS_Shape& face : GetIndex().FindAlike(nameOfFace)) {
    const Names& names = NamesOfFace(face);
    if (face.ShapeType() == TopAbs_FACE && std::any_of(names.begin(), names.end(), isWanted))
      faces.push_back(face);
  }
  return faces;
}

int NamedShape::CountCopies(const std::string& nameOfFace) const {
  // Names are counted, not faces: an original and three copies, one of them cut in two, are five
  // faces but 4 places.
  std::set<std::string> copies;  // others may have cut one in pieces
  for (const TopoDS_Shape& face : FindWithCopies(nameOfFace))
    for (const std::string& name : NamesOfFace(face))
      if (IsSameOrCopy(name, nameOfFace)) copies.insert(name);
  return static_cast<int>(copies.size());
}

std::vector<std::string> ListMakers(const std::string& name) {
  std::string faces = name.substr(0, name.find(kEnds));
  for (const char* mark : {kEdgeMark, kVertexMark})
    if (faces.rfind(mark, 0) == 0) faces.erase(0, std::strlen(mark));
  std::vector<std::string> makers;
  // "Edge:Pad.1/End+Pad.2/End&Hole.1/Wall@..." gives Pad.1 and Hole.1. A number at the end of a
  // vertex name goes with what follows the "/". A feature that made two of the faces is listed
  // twice.
  for (const std::string& face : Split(faces, kFace)) makers.push_back(face.substr(0, face.find('/')));
  return makers;
}

}  // namespace vek
