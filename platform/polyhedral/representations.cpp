// Polyhedral bodies from representations and back.
#include "platform/visualisation/representations.h"

#include "platform/geometry/tessellation.h"
#include "platform/polyhedral/mesh.h"
#include "platform/polyhedral/operators.h"

using vek::mesh::PointGrid;
using vek::mesh::Side;
using vek::mesh::Sides;

namespace {

// Meshes of solids often have cracks. Just under its faces a solid has material all the same: the mesh winds
// around such a point once, and half around one under a sheet.
bool IsSolid(const VekPolyBody& body, int openEdges) {
  if (openEdges == 0 || body.GetNbFaces() == 0) return body.GetNbFaces() > 0;
  const std::vector<VekMathPoint>& points = body.GetPoints();
  const vek::mesh::TriangleNumbers triangles(body);
  VekMathBox box;
  VekPolyGetBoundingBox(&body, nullptr, box);
  constexpr int kSamples = 9;
  int inside = 0;
  for (int i = 0; i < kSamples; ++i) {
    const VekPolyTriangle& t = triangles[static_cast<int>(std::int64_t(triangles.Size()) * i / kSamples)];
    const VekMathPoint &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
    VekMathPoint under = a + ((b - a) + (c - a)) / 3 -
                         vek::mesh::AreaVector(a, b, c).Normalized() * (1.0e-4 * box.GetDiagonal());
    inside += vek::mesh::WindingNumber(under, [&](auto act) {
                vek::mesh::ForEachTriangle(body, [&](const VekPolyTriangle& other, int) {
                  act(points[other[0]], points[other[1]], points[other[2]]);
                });
              }) > 0.9;
  }
  return inside > kSamples / 2;
}

// Meshes come from files, which may be damaged.
bool IsSound(const Vek3DLeafRep& leaf) {
  for (int i = 0; i < leaf.GetSize(); ++i) {
    Vek3DBoundingGP* primitive = leaf.GetGP(i);
    auto* face = dynamic_cast<Vek3DFaceGP*>(primitive);
    const float* xyz = nullptr;
    int count = 0;
    if (primitive) primitive->GetVertices(xyz, count);
    if (!std::all_of(xyz, xyz + 3 * count, [](float x) { return std::isfinite(x); })) return false;
    if (face && !face->GetMesh().IsSound()) return false;
  }
  return true;
}

// The primitive's own colour, or else that of the whole.
std::optional<VekPolyColor> ColorOf(const Vek3DLeafRep& leaf, int primitive) {
  constexpr std::uint32_t kHasColor = 0xFF000000;
  VekGraphicAttributeSet ofPrimitive;
  leaf.GetAttribut(primitive, ofPrimitive);
  for (const VekGraphicAttributeSet& look : {ofPrimitive, leaf.GetGraphicAttributeSet()})
    if ((look.attributes & kHasColor) == kHasColor) {
      VekPolyColor color;
      look.GetColor(color[0], color[1], color[2]);
      return color;
    }
  return std::nullopt;
}

// Makes a body of a representation. Its faces keep the points that they share bit by bit; healing joins those
// that are close.
class RepReader {
 public:
  RepReader(Vek3DLeafRep& leaf, double tolerance)
      : leaf_(leaf), grid_(std::in_place, body_->GetPoints(), tolerance) {}

  VekPolyBody* Read(int& openEdges) {
    Reserve();
    for (int i = 0; i < leaf_.GetSize(); ++i) {
      if (auto* face = dynamic_cast<Vek3DFaceGP*>(leaf_.GetGP(i))) AddTriangles(*face);
      ends_.push_back(static_cast<int>(triangles_.size()));
    }
    const int pointsOfFaces = static_cast<int>(body_->GetPoints().size());
    for (int i = 0; i < leaf_.GetSize(); ++i) {
      auto* line = dynamic_cast<Vek3DLineGP*>(leaf_.GetGP(i));
      auto* marker = dynamic_cast<Vek3DMarkerGP*>(leaf_.GetGP(i));
      if (line) lines_.push_back(AddPoints(*line));
      if (marker) markers_.push_back(AddPoints(*marker));
    }
    grid_.reset();  // makes room for what comes
    const Sides sides(triangles_);
    AddLines(sides);
    AddMarkers(pointsOfFaces);
    openEdges = AddFaces(sides);
    body_->SetDomainDimension(IsSolid(*body_, openEdges) ? 3 : 2);
    return body_;
  }

 private:
  // Strips and fans have less triangles than corners, and closed meshes half as many points as triangles.
  void Reserve() {
    std::size_t triangles = 0, vertices = 0;
    for (int i = 0; i < leaf_.GetSize(); ++i)
      if (auto* face = dynamic_cast<Vek3DFaceGP*>(leaf_.GetGP(i))) {
        const VekFaceMesh& mesh = face->GetMesh();
        triangles += mesh.triangles.size() / 3 + mesh.strips.size() + mesh.fans.size();
        vertices += mesh.vertices.size() / 3;
      }
    triangles_.reserve(triangles);
    const std::size_t points = std::min(vertices, triangles);
    body_->ReservePoints(points);
    grid_->Reserve(points);
  }

  int AddPoint(const VekMathPoint& point) {
    int next = static_cast<int>(body_->GetPoints().size()), known = grid_->FindOrAdd(point, next);
    return known == next ? body_->AddPoint(point) : known;
  }
  std::vector<int> AddPoints(Vek3DBoundingGP& primitive) {
    const float* xyz = nullptr;
    int count = 0;
    primitive.GetVertices(xyz, count);
    std::vector<int> points;
    points.reserve(count);
    constexpr int kAhead = 16;
    auto at = [&](int i) { return VekMathPoint(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2]); };
    for (int i = 0; i < count; ++i) {
      if (i + kAhead < count) grid_->Prepare(at(i + kAhead));
      points.push_back(AddPoint(at(i)));
    }
    return points;
  }

  void AddTriangles(Vek3DFaceGP& face) {
    const std::vector<int> points = AddPoints(face);
    // Most meshes are mere triangles, which large ones had better not copy.
    const VekFaceMesh& mesh = face.GetMesh();
    const bool isPlain = mesh.stripSizes.empty() && mesh.fanSizes.empty();
    const std::vector<int> listed = isPlain ? std::vector<int>() : face.ListTriangles();
    const std::vector<int>& corners = isPlain ? mesh.triangles : listed;
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      VekPolyTriangle triangle{points[corners[i] / 3], points[corners[i + 1] / 3],
                               points[corners[i + 2] / 3]};
      if (vek::mesh::IsDegenerate(triangle)) continue;
      triangles_.push_back(triangle);
    }
  }

  // Representations of faces draw their edges and corners too: those are no wires and no lone points.
  void AddLines(const Sides& sides) {
    auto isNoSide = [&](int a, int b) {
      bool isSide = a == b;
      sides.ForEachBetween(a, b, [&](const Side&) { isSide = true; });
      return !isSide;
    };
    for (std::vector<int>& points : lines_)
      if (std::adjacent_find(points.begin(), points.end(), isNoSide) != points.end())
        body_->AddWire(std::move(points));
  }
  void AddMarkers(int pointsOfFaces) {
    if (markers_.empty()) return;
    std::vector<char> isOnFace(pointsOfFaces);
    for (const VekPolyTriangle& triangle : triangles_)
      for (int corner : triangle) isOnFace[corner] = 1;
    for (const std::vector<int>& points : markers_)
      for (int point : points)
        if (point >= pointsOfFaces || !isOnFace[point]) body_->AddLonePoint(point);
  }

  // A file of triangles knows no faces. What hangs together without a crease is taken for one, so that planes
  // and round surfaces are told apart as in other meshes. Answers how many edges are open.
  int AddFaces(const Sides& sides) {
    int openEdges = 0;
    std::vector<Side> onEdges;
    std::vector<int> group(triangles_.size());
    std::iota(group.begin(), group.end(), 0);
    auto leader = [&](int i) {
      while (group[i] != i) i = group[i] = group[group[i]];
      return i;
    };
    sides.ForEachEdge([&](auto first, auto end) {
      openEdges += vek::mesh::IsOpen(first, end);
      bool isInside = false;
      for (auto side = first, next = first; side != end; side = next) {
        const int endOfPrimitive = ends_[PrimitiveOf(side->triangle)];
        while (next != end && next->triangle < endOfPrimitive) ++next;
        if (next - side != 2 || IsCrease(side[0], side[1])) continue;
        group[leader(side[1].triangle)] = leader(side[0].triangle);
        isInside = end - first == 2;
      }
      if (!isInside) onEdges.insert(onEdges.end(), first, end);
    });
    AddGroups(leader, onEdges);
    body_->SetSidesOnEdges(std::move(onEdges));
    return openEdges;
  }

  // Each group of triangles with the same leader becomes a face. The sides get the numbers that the body
  // gives their triangles.
  template <class Leader>
  void AddGroups(Leader leader, std::vector<Side>& sides) {
    struct Face {
      int primitive, size, first;
      std::vector<VekPolyTriangle> triangles;
    };
    std::vector<Face> faces;
    std::vector<int> faceOf(triangles_.size(), -1);  // of each leader
    for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
      int& face = faceOf[leader(i)];
      if (face < 0) {
        face = static_cast<int>(faces.size());
        faces.push_back({PrimitiveOf(i), 0, 0, {}});
      }
      ++faces[face].size;
    }
    if (faces.size() == 1) {
      faces[0].triangles = std::move(triangles_);
    } else {
      int first = 0;
      for (Face& face : faces) {
        face.triangles.reserve(face.size);
        face.first = std::exchange(first, first + face.size);
      }
      std::vector<int> numbers(triangles_.size());
      for (int i = 0; i < static_cast<int>(triangles_.size()); ++i) {
        Face& face = faces[faceOf[leader(i)]];
        numbers[i] = face.first + static_cast<int>(face.triangles.size());
        face.triangles.push_back(triangles_[i]);
      }
      for (Side& side : sides) side.triangle = numbers[side.triangle];
    }
    for (Face& face : faces)
      body_->AddFace(std::move(face.triangles))->SetColor(ColorOf(leaf_, face.primitive));
  }

  int PrimitiveOf(int triangle) const {
    return static_cast<int>(std::upper_bound(ends_.begin(), ends_.end(), triangle) - ends_.begin());
  }
  bool IsCrease(const Side& a, const Side& b) const {
    return vek::mesh::IsCrease(body_->GetPoints(), triangles_[a.triangle], a.runsUp, triangles_[b.triangle],
                               b.runsUp);
  }

  Vek3DLeafRep& leaf_;
  VekPolyBody* body_ = VekPolyBody::CreateNative();
  std::optional<PointGrid> grid_;
  std::vector<VekPolyTriangle> triangles_;
  std::vector<std::vector<int>> lines_, markers_;  // their points
  std::vector<int> ends_;                          // of each primitive's triangles
};

// What representations became, so that a mesh is converted once for all its places and all updates. A leaf
// never loses a primitive: as long as it lives, has as many as before and the same colour, it is the same.
struct Conversion {
  VekBaseUnknown_WR leaf;
  int size, identifier;
  std::uint32_t color;
  VekHandle<VekPolyBody> body;  // null for a damaged mesh
  int openEdges;
};
class Conversions {
 public:
  const Conversion& Get(Vek3DLeafRep& leaf, int identifier) {
    Conversion& known = conversions_[&leaf];
    const std::uint32_t color = leaf.GetGraphicAttributeSet().color;
    if (known.leaf.Get() && known.size == leaf.GetSize() && known.identifier == identifier &&
        known.color == color)
      return known;
    known = {VekBaseUnknown_WR(&leaf), leaf.GetSize(), identifier, color, nullptr, 0};
    ForgetDead();
    if (IsSound(leaf)) {
      VekPolyBody* body = *known.body.Receive() = RepReader(leaf, 1.0e-6).Read(known.openEdges);
      body->SetIdentifier(identifier);
    }
    added_ += SizeOf(known);
    return known;
  }

 private:
  static std::size_t SizeOf(const Conversion& conversion) {
    return 100 + (conversion.body ? conversion.body.Get()->GetPoints().size() : 0);
  }
  // Whenever as much came as there was: so they never fill more memory than the living, nor take much time.
  void ForgetDead() {
    if (added_ < kept_) return;
    std::erase_if(conversions_, [](const auto& entry) { return !entry.second.leaf.Get(); });
    added_ = kept_ = 0;
    for (const auto& [leaf, conversion] : conversions_) kept_ += SizeOf(conversion);
  }
  std::unordered_map<Vek3DLeafRep*, Conversion> conversions_;
  std::size_t kept_ = 0, added_ = 0;  // since dead ones were looked for
};

}  // namespace

HRESULT VekPolyBodyRepAdapter::Run(Vek3DRep* rep, VekPolyBody*& out, VekPolyDiagnosis*& diagnosis) {
  static Conversions conversions;
  out = nullptr;
  diagnosis = nullptr;
  if (!rep) return E_INVALIDARG;
  auto* leaf = dynamic_cast<Vek3DLeafRep*>(rep);
  if (!leaf || leaf->GetSize() == 0) return S_OK;
  const Conversion& conversion = conversions.Get(*leaf, ++identifier_);
  if (!conversion.body) return E_FAIL;
  if (conversion.openEdges) diagnosis = new VekPolyDiagnosis(1, conversion.openEdges);
  out = conversion.body;
  out->AddRef();
  return S_OK;
}

HRESULT VekPolyBodyWithHealingRepImporter::CleanRep(Vek3DRep* rep, VekPolyBody*& out, void*) {
  out = nullptr;
  if (!rep) return E_INVALIDARG;
  auto* leaf = dynamic_cast<Vek3DLeafRep*>(rep);
  if (!leaf || leaf->GetSize() == 0) return S_OK;
  if (!IsSound(*leaf)) return E_FAIL;
  int openEdges = 0;
  VekOwned<VekPolyBody> body(RepReader(*leaf, VekGetDefaultTolerance().GetLength()).Read(openEdges));
  VekPolyBodyJoinDecimateBuilder builder;
  builder.Add(body.get());
  builder.SetStitchTolerance(VekGetDefaultTolerance().GetLength());
  out = builder.Run();
  out->SetIdentifier(1);
  return S_OK;
}

Vek3DRep* VekPolyBodyRepExporter::Export(VekPolyBody* body, const Vek4x4Matrix& placement, void*, int, int) {
  if (!body) return nullptr;
  VekSurfacicRep* content = VekSurfacicRep::CreateRep();
  const std::vector<VekMathPoint>& points = body->GetPoints();
  VekMathBox box;
  VekPolyGetBoundingBox(body, nullptr, box);
  const VekMathPoint origin = VekChooseOrigin(box);
  auto put = [](std::vector<float>& to, const VekMathCoordinates& p) {
    for (double value : {p.GetX(), p.GetY(), p.GetZ()}) to.push_back(static_cast<float>(value));
  };
  for (int i = 0; i < body->GetNbFaces(); ++i) {
    VekFaceMesh mesh;
    for (const VekPolyTriangle& t : body->GetFace(i)->GetTriangles()) {
      VekMathVector normal = vek::mesh::AreaVector(points[t[0]], points[t[1]], points[t[2]]).Normalized();
      for (int corner : t) {
        mesh.triangles.push_back(static_cast<int>(mesh.vertices.size()));
        put(mesh.vertices, points[corner] - origin);
        put(mesh.normals, normal);
      }
    }
    content->AddGP(new Vek3DFaceGP(std::move(mesh)), {});
  }
  for (int i = 0; i < body->GetNbEdges(); ++i) {
    std::vector<float> line;
    for (int point : body->GetEdge(i)->GetPoints()) put(line, points[point] - origin);
    content->AddGP(new Vek3DLineGP(line.data(), static_cast<int>(line.size()) / 3), {});
  }
  Vek3DBagRep* rep = Vek3DBagRep::CreateRep();
  rep->AddChild(*content);
  rep->SetMatrix(Vek4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, origin) * placement);
  return rep;
}

void VekPolyVisuUtils::ToTransformation(const Vek4x4Matrix& matrix, VekMathTransformation& transformation) {
  VekMathVector first, second, third;
  VekMathPoint origin;
  matrix.GetComponents(first, second, third, origin);
  transformation = {{first, second, third}, origin - VekMathPoint()};
}
