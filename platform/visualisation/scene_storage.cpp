// Trees of representations as bytes. All numbers are little-endian, as the machines that run this are.
#include <cstring>
#include <fstream>
#include <sstream>

#include "platform/visualisation/representations.h"

// Turns a tree of representations into one flat run of bytes and back. The public functions at the
// end check the mark and own the buffers or files; between them a recursive walk handles a node's
// kind, primitive, attributes, entries, matrix and children in that order. One set of functions
// serves both directions: a null object means reading, and the shared Stream either appends or
// consumes. Nothing in the bytes names or measures a field, so the order and types of the Exchange
// calls are the format itself. Errors are not returned step by step but stay in the Stream, to be
// asked for at the end.
static_assert(std::endian::native == std::endian::little);

namespace {

// Stands before the first node and is compared on reading. A changed layout under the same mark
// would be taken for the present one and misread.
constexpr char kMark[] = {'V', 'S', 'G', '1'};
constexpr int kMaxDepth = 500;  // deeper trees are damaged ones, and would use up the stack

// Reads or writes; what is exchanged is told once for both.
class Stream {
 public:
  Stream() = default;
  // The bytes are not copied, so the caller's buffer must outlive the Stream.
  Stream(const char* begin, std::size_t length) : at_(begin), end_(begin + length), reading_(true) {}

  // Copies the object's memory as it lies, so the size and layout of T become part of the format.
  // Vectors, matrices and strings have overloads of their own, which overload resolution prefers.
  template <class T>
  void Exchange(T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    Bytes(&value, sizeof value);
  }
  template <class T>
  void Exchange(std::vector<T>& list) {
    std::uint32_t size = static_cast<std::uint32_t>(list.size());
    Exchange(size);
    if (reading_) {
      // The size is checked against what is left before anything is allocated, and by division, so
      // that a huge one cannot overflow. With 10 bytes left, a list of floats may have 10 / 4 = 2
      // elements; 3 are refused and the list stays as it was.
      if (size > std::size_t(end_ - at_) / sizeof(T)) return Fail();
      list.resize(size);
    }
    Bytes(list.data(), size * sizeof(T));
  }
  // All twelve numbers in single precision.
  void Exchange(Vek4x4Matrix& matrix) {
    VekMathVector axes[3];
    VekMathPoint origin;
    // Done when reading too, so that after a failed read the matrix gets back the values it came
    // with, though rounded.
    matrix.GetComponents(axes[0], axes[1], axes[2], origin);
    VekMathPointf kept[] = {VekMathPoint() + axes[0], VekMathPoint() + axes[1], VekMathPoint() + axes[2],
                            origin};
    Exchange(kept);
    auto widen = [](const VekMathPointf& axis) { return VekMathVector(axis.x, axis.y, axis.z); };
    // Only a matrix that is read is touched; one being written keeps its double precision. What
    // comes back is rounded: near 1,000,000 neighbouring floats are 0.0625 apart.
    if (reading_) matrix.SetComponents(widen(kept[0]), widen(kept[1]), widen(kept[2]), kept[3]);
  }
  void Exchange(VekUnicodeString& text) {
    std::vector<char> bytes(text.ToStdString().begin(), text.ToStdString().end());
    Exchange(bytes);
    if (reading_) text = std::string(bytes.begin(), bytes.end());
  }

  // A failure lasts. Since nothing is left to read, later reads of one byte or more fail too and
  // leave their targets alone, so callers must give each variable a value before they exchange it.
  // When writing, bytes may still be appended; IsGood tells that they are of no use.
  void Fail() {
    good_ = false;
    at_ = end_;
  }
  bool IsGood() const { return good_; }
  bool IsReading() const { return reading_; }
  // Also true after Fail, so it proves a complete read only together with IsGood.
  bool IsAtEnd() const { return at_ == end_; }
  const std::string& GetBytes() const { return written_; }

 private:
  void Bytes(void* data, std::size_t size) {
    if (!reading_) {
      written_.append(static_cast<const char*>(data), size);
    } else if (size > std::size_t(end_ - at_)) {
      Fail();
    } else if (size) {
      std::memcpy(data, at_, size);
      at_ += size;
    }
  }

  std::string written_;
  const char *at_ = nullptr, *end_ = nullptr;
  bool reading_ = false, good_ = true;
};

// ---- Primitives: each function writes the primitive, or makes one from what it reads ----

using Primitive = VekGraphicPrimitive_var;

// A null primitive, or one of another class, gives an empty list, which is what the callers need
// as a start for reading. The braces in the return choose the constructor from two iterators, as
// pointers do not convert to float.
template <class GP>
std::vector<float> PointsOf(const VekGraphicPrimitive* primitive, int dimension) {
  const float* points = nullptr;
  int count = 0;
  if (auto* gp = dynamic_cast<const GP*>(primitive)) gp->GetPoints(points, count);
  return {points, points + count * dimension};
}

Primitive ExchangeLine(Stream& s, VekGraphicPrimitive* primitive) {
  std::vector<float> xy = PointsOf<Vek2DLineGP>(primitive, 2);
  auto* line = dynamic_cast<Vek2DLineGP*>(primitive);
  int kind = line ? line->GetLineKind() : 0, polyline = line ? line->IsPolyline() : 0;
  s.Exchange(xy);
  s.Exchange(kind);
  s.Exchange(polyline);
  // When writing, the work is done here and the given primitive goes back unchanged. When reading,
  // the numbers come in pairs: 6 floats make 3 points.
  if (line) return primitive;
  line = new Vek2DLineGP(xy.data(), static_cast<int>(xy.size()) / 2, 1, kind);
  line->SetPolyline(polyline);
  return line;
}

Primitive ExchangeCurve(Stream& s, VekGraphicPrimitive* primitive) {
  const float* controls = nullptr;
  int arcs = 0;
  if (primitive) static_cast<void>(dynamic_cast<Vek2DCurveGP&>(*primitive).GetControls(controls, arcs));
  // Neighbouring arcs share a point, so n arcs have 3n + 1 points: 2 arcs are 7 points, or 14
  // floats. No arcs means no floats at all, not the 2 that the formula would give.
  std::vector<float> xy(controls, controls + (arcs ? 6 * arcs + 2 : 0));
  s.Exchange(xy);
  if (primitive) return primitive;
  // The way back: (14 - 2) / 6 = 2 arcs. Below 8 floats there is not one whole arc, and for an
  // empty list the unsigned subtraction would wrap around.
  return new Vek2DCurveGP(xy.data(), xy.size() >= 8 ? static_cast<int>(xy.size() - 2) / 6 : 0);
}

Primitive ExchangeMarker(Stream& s, VekGraphicPrimitive* primitive) {
  std::vector<float> xy = PointsOf<Vek2DMarkerGP>(primitive, 2);
  VekSymbolType symbol = primitive ? dynamic_cast<Vek2DMarkerGP&>(*primitive).GetSymbolType() : 0;
  s.Exchange(xy);
  s.Exchange(symbol);
  if (primitive) return primitive;
  return new Vek2DMarkerGP(xy.data(), static_cast<int>(xy.size()) / 2, symbol);
}

Primitive ExchangeCircle(Stream& s, VekGraphicPrimitive* primitive) {
  // Center in the first two places, then radius, start and end angle. The order must match the
  // constructor call below, where v itself is passed as the center.
  float v[5] = {};
  int first = 0;
  if (primitive) {
    auto& arc = dynamic_cast<Vek2DArcCircleGP&>(*primitive);
    arc.GetCenter(v);
    v[2] = arc.GetRadius();
    v[3] = arc.GetStartAngle();
    v[4] = arc.GetEndAngle();
    first = arc.GetFirstInteger();
  }
  s.Exchange(v);
  s.Exchange(first);
  if (primitive) return primitive;
  return new Vek2DArcCircleGP(v, v[2], v[3], v[4], first);
}

Primitive ExchangeEllipse(Stream& s, VekGraphicPrimitive* primitive) {
  // Center, both radii, start and end angle, then the angle of the axis, in the order in which the
  // constructor takes them.
  float v[7] = {};
  if (primitive) {
    auto& arc = dynamic_cast<Vek2DArcEllipseGP&>(*primitive);
    arc.GetCenter(v);
    v[2] = arc.GetFirstRadius();
    v[3] = arc.GetSecondRadius();
    v[4] = arc.GetStartAngle();
    v[5] = arc.GetEndAngle();
    v[6] = arc.GetAxisAngle();
  }
  s.Exchange(v);
  if (primitive) return primitive;
  return new Vek2DArcEllipseGP(v, v[2], v[3], v[4], v[5], v[6]);
}

Primitive ExchangeRectangle(Stream& s, VekGraphicPrimitive* primitive) {
  float v[4] = {};
  int type = 0;
  if (primitive) {
    // The two corners come from the box, four numbers in all, and the constructor below takes them
    // back in the same order.
    primitive->GetBox().GetCorners(v, v + 2);
    type = dynamic_cast<Vek2DRectangleGP&>(*primitive).GetType();
  }
  s.Exchange(v);
  s.Exchange(type);
  if (primitive) return primitive;
  return new Vek2DRectangleGP(v, v + 2, type);
}

Primitive ExchangeArea(Stream& s, VekGraphicPrimitive* primitive) {
  std::vector<float> xy;
  std::vector<int> loops;
  if (primitive) {
    const float* points = nullptr;
    const int* sizes = nullptr;
    int count = 0, all = 0;
    dynamic_cast<Vek2DAreaGP&>(*primitive).GetLoops(points, sizes, count);
    loops.assign(sizes, sizes + count);
    // The loops lie one after another in a single array, so their sizes have to be added up to
    // know its length.
    for (int size : loops) all += size;
    xy.assign(points, points + 2 * all);
  }
  s.Exchange(xy);
  s.Exchange(loops);
  if (primitive) return primitive;
  std::size_t points = 0;
  // Negative sizes become 0 in the list itself, because that list is later handed to the
  // constructor and not just counted here.
  for (int& size : loops) points += size = std::max(size, 0);
  // The sizes must account for exactly the points that came. Loops of 4 and 3 points need 14
  // floats; with 12 the area would reach beyond the array, so the read fails instead.
  if (2 * points != xy.size()) {
    s.Fail();
    return nullptr;
  }
  return new Vek2DAreaGP(xy.data(), loops.data(), static_cast<int>(loops.size()));
}

Primitive ExchangeText(Stream& s, VekGraphicPrimitive* primitive) {
  float v[4] = {};
  int anchor[2] = {};
  VekUnicodeString content;
  if (primitive) {
    auto& text = dynamic_cast<Vek2DTextGP&>(*primitive);
    text.GetPosition(v);
    v[2] = text.GetHeight();
    v[3] = text.GetAngle();
    anchor[0] = text.GetHorizontal();
    anchor[1] = text.GetVertical();
    content = text.GetText();
  }
  s.Exchange(v);
  s.Exchange(anchor);
  s.Exchange(content);
  if (primitive) return primitive;
  return new Vek2DTextGP(v, content, v[2], v[3], anchor[0], anchor[1]);
}

Primitive ExchangeFace(Stream& s, VekGraphicPrimitive* primitive) {
  VekFaceMesh mesh;
  if (primitive) mesh = dynamic_cast<Vek3DFaceGP&>(*primitive).GetMesh();
  s.Exchange(mesh.vertices);
  s.Exchange(mesh.normals);
  s.Exchange(mesh.triangles);
  s.Exchange(mesh.strips);
  s.Exchange(mesh.stripSizes);
  s.Exchange(mesh.fans);
  s.Exchange(mesh.fanSizes);
  if (primitive) return primitive;
  // Indices and sizes come from the bytes, so the mesh is asked whether it is sound before a face
  // is built on it.
  if (!mesh.IsSound()) {
    s.Fail();
    return nullptr;
  }
  return new Vek3DFaceGP(std::move(mesh));
}

Primitive Exchange3DLine(Stream& s, VekGraphicPrimitive* primitive) {
  std::vector<float> xyz = PointsOf<Vek3DLineGP>(primitive, 3);
  s.Exchange(xyz);
  if (primitive) return primitive;
  return new Vek3DLineGP(xyz.data(), static_cast<int>(xyz.size()) / 3);
}

Primitive Exchange3DMarker(Stream& s, VekGraphicPrimitive* primitive) {
  std::vector<float> xyz = PointsOf<Vek3DMarkerGP>(primitive, 3);
  VekSymbolType symbol = primitive ? dynamic_cast<Vek3DMarkerGP&>(*primitive).GetSymbolType() : 0;
  s.Exchange(xyz);
  s.Exchange(symbol);
  if (primitive) return primitive;
  return new Vek3DMarkerGP(xyz.data(), static_cast<int>(xyz.size()) / 3, symbol);
}

Primitive Exchange3DText(Stream& s, VekGraphicPrimitive* primitive) {
  float position[3] = {};
  int anchor = 0;
  VekUnicodeString content;
  if (primitive) {
    auto& text = dynamic_cast<Vek3DAnnotationTextGP&>(*primitive);
    const float* xyz = nullptr;
    int count = 0;
    text.GetVertices(xyz, count);
    // The position is taken from the first vertex of the text; further ones are not stored.
    std::copy_n(xyz, 3, position);
    anchor = text.GetAnchor();
    content = text.GetText();
  }
  s.Exchange(position);
  s.Exchange(anchor);
  s.Exchange(content);
  if (primitive) return primitive;
  return new Vek3DAnnotationTextGP(position, content, anchor);
}

Primitive Exchange3DArrow(Stream& s, VekGraphicPrimitive* primitive) {
  float ends[6] = {};
  int head = 0;
  if (primitive) {
    const float* xyz = nullptr;
    int count = 0;
    auto& arrow = dynamic_cast<Vek3DArrowGP&>(*primitive);
    arrow.GetVertices(xyz, count);
    std::copy_n(xyz, 6, ends);
    head = arrow.GetHead();
  }
  s.Exchange(ends);
  s.Exchange(head);
  if (primitive) return primitive;
  // Both ends are stored, but the constructor wants a start and a direction. Ends (1, 2, 3) and
  // (4, 6, 3) give the direction (3, 4, 0).
  const float direction[] = {ends[3] - ends[0], ends[4] - ends[1], ends[5] - ends[2]};
  return new Vek3DArrowGP(ends, direction, 1, head);
}

// Kinds are stored by their place in these tables: append only. Special kinds stand before those that they
// derive from.
constexpr struct {
  // The name is what FindKind asks an object for when writing; when reading, only the index
  // counts. A Vek2DMarkerGP is stored as 2, so moving its row would send stored markers to another
  // function.
  const char* name;
  Primitive (*exchange)(Stream&, VekGraphicPrimitive*);
} kPrimitives[] = {
    {"Vek2DCurveGP", ExchangeCurve},        {"Vek2DLineGP", ExchangeLine},
    {"Vek2DMarkerGP", ExchangeMarker},      {"Vek2DArcCircleGP", ExchangeCircle},
    {"Vek2DArcEllipseGP", ExchangeEllipse}, {"Vek2DRectangleGP", ExchangeRectangle},
    {"Vek2DAreaGP", ExchangeArea},          {"Vek2DTextGP", ExchangeText},
    {"Vek3DFaceGP", ExchangeFace},          {"Vek3DLineGP", Exchange3DLine},
    {"Vek3DMarkerGP", Exchange3DMarker},    {"Vek3DAnnotationTextGP", Exchange3DText},
    {"Vek3DArrowGP", Exchange3DArrow},
};

// A leaf gets its primitive in the constructor, so the primitive has to be read before the node is
// made.
template <class Rep>
VekRep* MakeLeaf(VekGraphicPrimitive* primitive) {
  return new Rep(primitive);
}
// Has the signature of MakeLeaf so that both fit the table. The argument is ignored: entries and
// children are added to these nodes afterwards.
template <class Rep>
VekRep* Make(VekGraphicPrimitive*) {
  return new Rep;
}
constexpr struct {
  const char* name;
  VekRep* (*make)(VekGraphicPrimitive* primitive);
} kNodes[] = {
    {"Vek2DBagRep", Make<Vek2DBagRep>},
    {"Vek2DCustomRep", Make<Vek2DCustomRep>},
    {"Vek2DLineRep", MakeLeaf<Vek2DLineRep>},
    {"Vek2DPointRep", MakeLeaf<Vek2DPointRep>},
    {"Vek2DPolygonRep", MakeLeaf<Vek2DPolygonRep>},
    {"Vek2DArcCircleRep", MakeLeaf<Vek2DArcCircleRep>},
    {"Vek2DTextRep", MakeLeaf<Vek2DTextRep>},
    {"Vek2DPrimitiveRep", MakeLeaf<Vek2DPrimitiveRep>},
    {"Vek3DFinalBagRep", Make<Vek3DFinalBagRep>},
    {"Vek3DBagRep", Make<Vek3DBagRep>},
    {"VekSurfacicRep", Make<VekSurfacicRep>},
    {"Vek3DPointRep", Make<Vek3DPointRep>},
    {"Vek3DCustomRep", Make<Vek3DCustomRep>},
};

// The first name that fits wins, so an object of an unlisted class is stored as the first listed
// kind it answers to. The result is one byte and 255 means none, so a table must stay below 255
// rows.
template <class Table>
std::uint8_t FindKind(const Table& table, const VekBaseUnknown& object) {
  for (std::size_t i = 0; i < std::size(table); ++i)
    if (object.IsAKindOf(table[i].name)) return static_cast<std::uint8_t>(i);
  return 255;
}

// A null primitive means reading, or an empty slot when writing. The kind and the tag are stored
// even for an empty slot, and the reader takes both before it stops, or it would lose its place.
Primitive ExchangePrimitive(Stream& s, VekGraphicPrimitive* primitive) {
  std::uint8_t kind = primitive ? FindKind(kPrimitives, *primitive) : 255;
  unsigned tag = primitive ? primitive->GetTag() : 0;
  s.Exchange(kind);
  s.Exchange(tag);
  if (kind == 255) return nullptr;  // an empty slot, or nothing that can be kept
  if (kind >= std::size(kPrimitives)) {
    s.Fail();
    return nullptr;
  }
  Primitive result = kPrimitives[kind].exchange(s, primitive);
  // Null when an area or a face was refused; the Stream has failed by then.
  if (result) result->SetTag(tag);
  return result;
}

// ---- Nodes ----

template <class Rep, class GP>
void ExchangeEntries(Stream& s, Rep& rep) {
  std::uint32_t size = rep.GetSize();
  s.Exchange(size);
  // The size is not trusted for any allocation. If it is too large, the bytes run out, the Stream
  // fails and the loop ends.
  for (std::uint32_t i = 0; i < size && s.IsGood(); ++i) {
    VekGraphicAttributeSet attributes;
    rep.GetAttribut(i, attributes);
    // The attributes are stored as they lie in memory, so a change to the members of that class
    // changes the format.
    s.Exchange(attributes);
    Primitive primitive = ExchangePrimitive(s, s.IsReading() ? nullptr : rep.GetGP(i));
    if (s.IsReading() && s.IsGood()) rep.AddGP(dynamic_cast<GP*>(primitive.Get()), attributes);
  }
}

// The matrix is stored even where there is none, with a flag before it that tells whether to set
// it. A Vek3x3Matrix goes as raw memory, a Vek4x4Matrix through its own overload in single
// precision.
template <class Bag, class Matrix>
void ExchangeMatrix(Stream& s, Bag& bag) {
  const Matrix* placement = bag.GetMatrix();
  std::uint8_t placed = placement != nullptr;
  Matrix matrix = placement ? *placement : Matrix();
  s.Exchange(placed);
  s.Exchange(matrix);
  if (s.IsReading() && placed) bag.SetMatrix(matrix);
}

// Needed before its definition because nodes and children call each other.
VekRep* ExchangeNode(Stream& s, VekRep* rep, int depth);

template <class Bag>
void ExchangeChildren(Stream& s, Bag& bag, int depth) {
  std::uint32_t size = bag.GetChildren().Size();
  s.Exchange(size);
  // Children count from 1, unlike the entries above. The stored size includes children that are
  // left out: of three with a light in the middle, the light is a single byte 255, and reading
  // gives two.
  for (std::uint32_t i = 1; i <= size && s.IsGood(); ++i) {
    VekRep* child = ExchangeNode(s, s.IsReading() ? nullptr : bag.GetChildren()[i], depth + 1);
    // A child that came out incomplete is still added, so that everything new hangs from the root
    // that VekReadSceneGraph destroys on failure.
    if (!s.IsReading() || !child) continue;
    if constexpr (std::is_same_v<Bag, Vek2DBagRep>)
      bag.AddChild(child);
    else
      bag.AddChild(*child);
  }
}

// The node that was written, or a new one. After a failure that one is incomplete, but sound.
VekRep* ExchangeNode(Stream& s, VekRep* rep, int depth) {
  std::uint8_t kind = rep ? FindKind(kNodes, *rep) : 255;
  s.Exchange(kind);
  if (kind == 255) return nullptr;  // a picture or a light: left out
  // The root has depth 0, so 501 levels pass. This holds for writing as well: a deeper tree is
  // refused then, not only when someone tries to read it.
  if (kind >= std::size(kNodes) || depth > kMaxDepth) {
    s.Fail();
    return nullptr;
  }

  auto* leaf = dynamic_cast<Vek2DPrimitiveRep*>(rep);
  // Stored apart from the kind because the reader has no node yet that it could ask.
  std::uint8_t isLeaf = leaf != nullptr;
  s.Exchange(isLeaf);
  Primitive primitive = nullptr;
  if (isLeaf) primitive = ExchangePrimitive(s, leaf ? leaf->GetGP() : nullptr);
  if (!rep) rep = kNodes[kind].make(primitive);

  // The values start as those of the node, so if the bytes end here a new node keeps its own
  // defaults. When writing, the setters below put back what was just taken.
  VekGraphicAttributeSet attributes = rep->GetGraphicAttributeSet();
  unsigned inheritance = rep->GetInheritanceMode();
  int pick = rep->GetPickMode();
  VekDrawnKind drawnKind = rep->GetDrawnKind();
  s.Exchange(attributes);
  s.Exchange(inheritance);
  s.Exchange(pick);
  s.Exchange(drawnKind);
  rep->SetGraphicAttributeSet(attributes);
  rep->SetInheritanceMode(inheritance);
  rep->SetPickMode(pick);
  rep->SetDrawnKind(drawnKind);

  // The class of the node, not the bytes, decides which parts follow. Writer and reader agree only
  // as long as a listed kind keeps its base classes.
  if (auto* custom = dynamic_cast<Vek2DCustomRep*>(rep))
    ExchangeEntries<Vek2DCustomRep, VekGraphicPrimitive>(s, *custom);
  if (auto* body = dynamic_cast<Vek3DLeafRep*>(rep)) ExchangeEntries<Vek3DLeafRep, Vek3DBoundingGP>(s, *body);
  if (auto* bag = dynamic_cast<Vek2DBagRep*>(rep)) {
    ExchangeMatrix<Vek2DBagRep, Vek3x3Matrix>(s, *bag);
    ExchangeChildren(s, *bag, depth);
  }
  if (auto* bag = dynamic_cast<Vek3DBagRep*>(rep)) {
    ExchangeMatrix<Vek3DBagRep, Vek4x4Matrix>(s, *bag);
    ExchangeChildren(s, *bag, depth);
  }
  return rep;
}

}  // namespace

// On success the caller owns the buffer and must release it with free; on failure it is null and
// the length 0. A root of no listed kind gives E_FAIL, since there would be nothing to read back.
// The unnamed number has no effect.
HRESULT VekWriteSceneGraph(VekRep* rep, int, char*& buffer, int& length) {
  buffer = nullptr;
  length = 0;
  if (!rep) return E_INVALIDARG;
  Stream stream;
  // Exchange needs something it could write to, so the constant mark is copied first.
  char mark[sizeof kMark];
  std::copy_n(kMark, sizeof kMark, mark);
  stream.Exchange(mark);
  if (!ExchangeNode(stream, rep, 0)) return E_FAIL;
  const std::string& bytes = stream.GetBytes();
  // The length is handed out as an int, so a longer result is refused rather than cut.
  if (!stream.IsGood() || bytes.size() > std::size_t(std::numeric_limits<int>::max())) return E_FAIL;
  buffer = static_cast<char*>(std::malloc(bytes.size()));
  if (!buffer) return E_OUTOFMEMORY;
  length = static_cast<int>(bytes.size());
  std::copy(bytes.begin(), bytes.end(), buffer);
  return S_OK;
}

VekRep* VekReadSceneGraph(const char* buffer, int length) {
  // The length is tested first, so that memcmp does not read beyond a short buffer and the
  // subtraction below cannot go under zero.
  if (!buffer || length < int(sizeof kMark) || std::memcmp(buffer, kMark, sizeof kMark)) return nullptr;
  Stream stream(buffer + sizeof kMark, length - sizeof kMark);
  VekRep* rep = ExchangeNode(stream, nullptr, 0);
  // Bytes left over count as damage just as missing ones do. A partly read tree is destroyed,
  // never returned.
  if (rep && !(stream.IsGood() && stream.IsAtEnd())) {
    rep->Destroy();
    return nullptr;
  }
  return rep;
}

HRESULT VekWriteHpt(VekRep* rep, char*& buffer, int& length, const VekHptSetting& setting, void*, int, int) {
  return VekWriteSceneGraph(rep, setting.GetSetting(), buffer, length);
}

// The tree is turned into bytes before the file is opened, because opening empties the file: a
// tree that cannot be written leaves an existing file as it was.
HRESULT VekWriteHpt(VekRep* rep, const VekUnicodeString& path, const VekHptSetting& setting, void*, int,
                    int) {
  char* buffer = nullptr;
  int length = 0;
  HRESULT rc = VekWriteSceneGraph(rep, setting.GetSetting(), buffer, length);
  if (FAILED(rc)) return rc;
  std::ofstream file(path.ConvertToChar(), std::ios::binary);
  file.write(buffer, length);
  std::free(buffer);
  // Closing writes out what is still buffered, so the state is asked for only afterwards; a full
  // disk may show no earlier than here.
  file.close();
  return file ? S_OK : E_FAIL;
}

VekRep* VekReadHpt(const char* buffer, int length) {
  return VekReadSceneGraph(buffer, length);
}

VekRep* VekReadHpt(const VekUnicodeString& path) {
  std::ifstream file(path.ConvertToChar(), std::ios::binary);
  std::ostringstream content;
  // Inserting a stream buffer that yields no characters also counts as failure, so an empty file
  // ends here too.
  if (!file || !(content << file.rdbuf())) return nullptr;  // as from a folder
  std::string bytes = content.str();
  return VekReadSceneGraph(bytes.data(), static_cast<int>(std::min<std::size_t>(bytes.size(), 0x7FFFFFFF)));
}
