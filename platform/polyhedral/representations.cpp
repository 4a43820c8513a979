// Polyhedral bodies from representations and back.
#include "platform/visualisation/representations.h"

#include "platform/polyhedral/mesh.h"
#include "platform/polyhedral/operators.h"

using vek::mesh::PointGrid;
using vek::mesh::Side;

namespace {

// Meshes of solids often have cracks. Just under its faces a solid has material all the same: the mesh winds
// around such a point once, and half around one under a sheet.
bool IsSolid(const VekPolyBody& body, int openEdges) {
  if (openEdges == 0 || body.GetNbFaces() == 0) return body.GetNbFaces() > 0;
  const std::vector<VekMathPoint>& points = body.GetPoints();
  VekMathBox box;
  VekPolyGetBoundingBox(&body, nullptr, box);
  std::vector<VekPolyTriangle> triangles;
  for (int i = 0; i < body.GetNbFaces(); ++i)
    triangles.insert(triangles.end(), body.GetFace(i)->GetTriangles().begin(),
                     body.GetFace(i)->GetTriangles().end());
  constexpr int kSamples = 9;
  int inside = 0;
  for (int i = 0; i < kSamples; ++i) {
    const VekPolyTriangle& t = triangles[triangles.size() * i / kSamples];
    const VekMathPoint &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
    VekMathPoint under = a + ((b - a) + (c - a)) / 3 -
                         vek::mesh::AreaVector(a, b, c).Normalized() * (1.0e-4 * box.GetDiagonal());
    inside += vek::mesh::WindingNumber(under, [&](auto act) {
                for (const VekPolyTriangle& other : triangles)
                  act(points[other[0]], points[other[1]], points[other[2]]);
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

// A file of triangles knows no faces. What hangs together without a crease is taken for one, so that planes
// and round surfaces are told apart as in other meshes.
std::vector<std::vector<VekPolyTriangle>> SplitAtCreases(const std::vector<VekMathPoint>& points,
                                                         const std::vector<VekPolyTriangle>& triangles) {
  std::vector<Side> sides;
  sides.reserve(3 * triangles.size());
  std::vector<int> group(triangles.size());
  std::iota(group.begin(), group.end(), 0);
  auto leader = [&](int i) {
    while (group[i] != i) i = group[i] = group[group[i]];
    return i;
  };
  for (int i = 0; i < static_cast<int>(triangles.size()); ++i) vek::mesh::AddSides(triangles[i], i, sides);
  vek::mesh::ForEachEdge(sides, [&](auto first, auto end) {
    auto second = first + 1;
    if (end - first == 2 && !vek::mesh::IsCrease(points, triangles[first->owner], first->runsUp,
                                                 triangles[second->owner], second->runsUp))
      group[leader(second->owner)] = leader(first->owner);
  });
  std::vector<std::vector<VekPolyTriangle>> faces;
  std::unordered_map<int, std::size_t> faceOf;
  for (int i = 0; i < static_cast<int>(triangles.size()); ++i) {
    auto [face, isNew] = faceOf.emplace(leader(i), faces.size());
    if (isNew) faces.emplace_back();
    faces[face->second].push_back(triangles[i]);
  }
  return faces;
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

// Faces of one representation keep the points that they share bit by bit; healing joins those that are close.
VekPolyBody* ReadRep(Vek3DLeafRep& leaf, double tolerance, int& openEdges) {
  VekPolyBody* body = VekPolyBody::CreateNative();
  PointGrid grid(tolerance);
  auto addPoint = [&](const float* xyz) {
    VekMathPoint point(xyz[0], xyz[1], xyz[2]);
    int next = static_cast<int>(body->GetPoints().size()), known = grid.FindOrAdd(point, next);
    return known == next ? body->AddPoint(point) : known;
  };
  auto addPoints = [&](Vek3DBoundingGP& primitive) {
    const float* xyz = nullptr;
    int count = 0;
    primitive.GetVertices(xyz, count);
    std::vector<int> points;
    points.reserve(count);
    for (int i = 0; i < count; ++i) points.push_back(addPoint(xyz + 3 * i));
    return points;
  };
  std::vector<char> isOnFace;
  for (int i = 0; i < leaf.GetSize(); ++i) {
    auto* face = dynamic_cast<Vek3DFaceGP*>(leaf.GetGP(i));
    if (!face) continue;
    std::vector<int> points = addPoints(*face), corners = face->ListTriangles();
    std::vector<VekPolyTriangle> triangles;
    triangles.reserve(corners.size() / 3);
    isOnFace.resize(body->GetPoints().size());
    for (std::size_t k = 0; k + 2 < corners.size(); k += 3) {
      VekPolyTriangle triangle{points[corners[k] / 3], points[corners[k + 1] / 3],
                               points[corners[k + 2] / 3]};
      if (vek::mesh::IsDegenerate(triangle)) continue;
      for (int corner : triangle) isOnFace[corner] = 1;
      triangles.push_back(triangle);
    }
    for (std::vector<VekPolyTriangle>& smooth : SplitAtCreases(body->GetPoints(), triangles))
      body->AddFace(std::move(smooth))->SetColor(ColorOf(leaf, i));
  }
  // Representations of faces draw their edges and corners too: those are no wires and no lone points.
  auto before = [](const Side& a, const Side& b) {
    return std::pair(a.low, a.high) < std::pair(b.low, b.high);
  };
  std::vector<Side> sides;  // as soon as a line asks for them
  auto isSide = [&](int a, int b) {
    if (sides.empty()) {
      sides = vek::mesh::ListSides(*body);
      std::sort(sides.begin(), sides.end(), before);
    }
    return a == b || std::binary_search(sides.begin(), sides.end(),
                                        Side{std::min(a, b), std::max(a, b), 0, true}, before);
  };
  for (int i = 0; i < leaf.GetSize(); ++i) {
    if (auto* line = dynamic_cast<Vek3DLineGP*>(leaf.GetGP(i))) {
      std::vector<int> points = addPoints(*line);
      if (std::adjacent_find(points.begin(), points.end(), [&](int a, int b) { return !isSide(a, b); }) !=
          points.end())
        body->AddWire(std::move(points));
    } else if (auto* marker = dynamic_cast<Vek3DMarkerGP*>(leaf.GetGP(i))) {
      for (int point : addPoints(*marker))
        if (point >= static_cast<int>(isOnFace.size()) || !isOnFace[point]) body->AddLonePoint(point);
    }
  }
  VekPolyBodyIsClosed::IsBodyClosed(body, openEdges);
  body->SetDomainDimension(IsSolid(*body, openEdges) ? 3 : 2);
  return body;
}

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
    if (IsSound(leaf)) {
      VekPolyBody* body = *known.body.Receive() = ReadRep(leaf, 1.0e-6, known.openEdges);
      body->SetIdentifier(identifier);
    }
    ForgetDead();
    return known;
  }

 private:
  void ForgetDead() {
    if (conversions_.size() < enough_) return;
    std::erase_if(conversions_, [](const auto& entry) { return !entry.second.leaf.Get(); });
    enough_ = 2 * conversions_.size() + 16;
  }
  std::unordered_map<Vek3DLeafRep*, Conversion> conversions_;
  std::size_t enough_ = 16;  // before dead ones are looked for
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
  VekOwned<VekPolyBody> body(ReadRep(*leaf, VekGetDefaultTolerance().GetLength(), openEdges));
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
  auto put = [](std::vector<float>& to, const VekMathCoordinates& p) {
    for (double value : {p.GetX(), p.GetY(), p.GetZ()}) to.push_back(static_cast<float>(value));
  };
  for (int i = 0; i < body->GetNbFaces(); ++i) {
    VekFaceMesh mesh;
    for (const VekPolyTriangle& t : body->GetFace(i)->GetTriangles()) {
      VekMathVector normal = vek::mesh::AreaVector(points[t[0]], points[t[1]], points[t[2]]).Normalized();
      for (int corner : t) {
        mesh.triangles.push_back(static_cast<int>(mesh.vertices.size()));
        put(mesh.vertices, points[corner]);
        put(mesh.normals, normal);
      }
    }
    content->AddGP(new Vek3DFaceGP(std::move(mesh)), {});
  }
  for (int i = 0; i < body->GetNbEdges(); ++i) {
    std::vector<float> line;
    for (int point : body->GetEdge(i)->GetPoints()) put(line, points[point]);
    content->AddGP(new Vek3DLineGP(line.data(), static_cast<int>(line.size()) / 3), {});
  }
  Vek3DBagRep* rep = Vek3DBagRep::CreateRep();
  rep->AddChild(*content);
  rep->SetMatrix(placement);
  return rep;
}

void VekPolyVisuUtils::ToTransformation(const Vek4x4Matrix& matrix, VekMathTransformation& transformation) {
  VekMathVector first, second, third;
  VekMathPoint origin;
  matrix.GetComponents(first, second, third, origin);
  transformation = {{first, second, third}, origin - VekMathPoint()};
}
