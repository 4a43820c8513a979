/*
 * Turns face meshes, handed over directly or read from a tree of representations, into bodies of
 * triangles that share their points. Each mesh goes through a BodyBuilder: the matrix places its
 * vertices, those that fall together with known points are merged, and its triangles are
 * renumbered to match. Finish() pairs up the sides of the triangles once all faces are in. As the
 * faces of a body share one list of points, a border between two of them becomes an edge with
 * triangles on both sides.
 */
#include "area_fill/tessellated_body.h"

#include <bit>
#include <numeric>

#include "area_fill/by_vertex.h"

namespace {

// Counts that make no sense give an unsound mesh.
VekFaceMesh AreaExtractGP(const Vek3DBoundingGP& primitive) {
  int allocated = 0, vertexLength = 0, normalLength = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
  float *vertices = nullptr, *normals = nullptr;
  int *triangles = nullptr, *strips = nullptr, *stripSizes = nullptr, *fans = nullptr, *fanSizes = nullptr;
  primitive.GetTessellation(allocated, vertices, vertexLength, normals, normalLength, triangles,
                            triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes);
  VekFaceMesh mesh;
  auto copy = [](auto& to, const auto* from, int count) {
    if (from && count > 0) to.assign(from, from + count);
  };
  // Sizes of {4, 3} copy 7 indices. A single negative size keeps the indices out altogether while
  // the sizes stay, so the two no longer agree.
  auto copyGroups = [&](std::vector<int>& all, std::vector<int>& sizes, const int* from, const int* fromSizes,
                        int count) {
    copy(sizes, fromSizes, count);
    if (std::all_of(sizes.begin(), sizes.end(), [](int size) { return size >= 0; }))
      copy(all, from, std::accumulate(sizes.begin(), sizes.end(), 0));
  };
  copy(mesh.vertices, vertices, vertexLength);
  copy(mesh.normals, normals, normalLength);
  copy(mesh.triangles, triangles, 3 * triangleCount);
  copyGroups(mesh.strips, mesh.stripSizes, strips, stripSizes, stripCount);
  copyGroups(mesh.fans, mesh.fanSizes, fans, fanSizes, fanCount);
  // Only arrays allocated for this call are released, and only now that the mesh holds copies of
  // them.
  if (allocated)
    primitive.Clear(allocated, vertices, vertexLength, normals, normalLength, triangles, triangleCount,
                    strips, stripCount, stripSizes, fans, fanCount, fanSizes);
  return mesh;
}

// Takes Add() for each face, then Finish() once, which moves the body out. After a failed Add()
// points of that mesh may already be in, so the builder has to be dropped, as its callers do.
class BodyBuilder {
 public:
  explicit BodyBuilder(const Vek4x4Matrix& matrix) : matrix_(matrix) {
    VekMathVector x, y, z;
    VekMathPoint origin;
    matrix.GetComponents(x, y, z, origin);
    // Negative for left-handed axes: x = (-1, 0, 0) with y and z unchanged gives -1. Such a matrix
    // reverses the winding of triangles, so their corners are swapped back later.
    isMirrored_ = (x ^ y) * z < 0;
  }

  bool Add(const VekFaceMesh& mesh) {
    if (!mesh.IsSound()) return false;
    const std::size_t count = mesh.vertices.size() / 3;
    std::vector<int> points;
    points.reserve(count);
    if (body_.points.empty()) body_.points.reserve(count);
    // Has to come before the vertices are looked up, as the grid needs room for all of them. With
    // 10 points known, a mesh of 6 keeps to the plain search, one of 7 sets up the grid.
    if (body_.points.size() + count > kFew) MakeRoomFor(count);
    for (std::size_t i = 0; i + 2 < mesh.vertices.size(); i += 3) {
      const float* at = &mesh.vertices[i];
      const VekMathPoint place = matrix_ * VekMathPoint(at[0], at[1], at[2]);
      constexpr double kFarthest = 1e12;  // anything beyond is no place, nor is what is not a number
      // Negated, because a comparison with NaN is false and so fails here too. The limit also
      // keeps cell numbers, about 6.7e13 at most, well within 64 bits.
      if (!(place.SquareDistanceTo({}) < kFarthest * kFarthest)) return false;
      points.push_back(AreaClean3DData(place));
    }
    const std::vector<int> corners = mesh.ListTriangles();
    if (body_.triangles.empty()) body_.triangles.reserve(corners.size() / 3);
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) AreaAddTriangle(mesh, &corners[i], points);
    return true;
  }

  TessellatedBody Finish() {
    AreaRetrieveAdjacentEdges();
    return std::move(body_);
  }

 private:
  // One whose corners came together is none.
  void AreaAddTriangle(const VekFaceMesh& mesh, const int* corners, const std::vector<int>& points) {
    std::array<int, 3> triangle;
    // Corners count floats, not vertices: 6 means the third vertex, points[2], and the normal that
    // starts at normals[6].
    for (int k = 0; k < 3; ++k) triangle[k] = points[corners[k] / 3];
    if (triangle[0] == triangle[1] || triangle[1] == triangle[2] || triangle[2] == triangle[0]) return;
    if (isMirrored_) std::swap(triangle[1], triangle[2]);
    body_.triangles.push_back(triangle);
    if (mesh.normals.size() > 3) MeasureSag(mesh, corners, triangle);
  }

  // Faces meet in the same points, but for the last digits.
  int AreaClean3DData(const VekMathPoint& place) {
    constexpr double kSame = 1.7e-3;
    auto isSame = [&](const VekMathPoint& other) { return other.SquareDistanceTo(place) <= kSame * kSame; };
    if (first_.empty()) {
      const auto known = std::find_if(body_.points.begin(), body_.points.end(), isSame);
      // Taken before push_back(), which may invalidate the iterators. For a new place it is the
      // old size, hence its index.
      const auto point = known - body_.points.begin();
      if (known == body_.points.end()) body_.points.push_back(place);
      return static_cast<int>(point);
    }
    const VekMathVector reach(kSame, kSame, kSame);
    // A match may lie across a cell border, so every cell that the box around the place reaches is
    // searched. The box is 0.0034 wide and a cell 0.015, which makes at most two cells along an
    // axis, eight in all.
    const Cell low = CellOf(place - reach), high = CellOf(place + reach),
               own = low == high ? low : CellOf(place);
    for (std::int64_t x = low[0]; x <= high[0]; ++x)
      for (std::int64_t y = low[1]; y <= high[1]; ++y)
        for (std::int64_t z = low[2]; z <= high[2]; ++z)
          for (int near = FirstIn({x, y, z}); near >= 0; near = next_[near])
            if (isSame(body_.points[near])) return near;
    const int point = static_cast<int>(body_.points.size());
    body_.points.push_back(place);
    next_.push_back(std::exchange(FirstIn(own), point));
    return point;
  }

  // More than a few points are found by the cells of a grid, so coarse that few reach into a second one.
  // Cells of one hash share a chain of points.
  static constexpr std::size_t kFew = 16;
  using Cell = std::array<std::int64_t, 3>;
  static Cell CellOf(const VekMathPoint& place) {
    constexpr double kCells = 1 / 0.015;  // in a millimetre
    // The cast cuts towards zero and would put -0.4 into cell 0 along with 0.4; the correction
    // makes it -1.
    const auto roundDown = [](double at) {
      const auto whole = static_cast<std::int64_t>(at);
      return whole - (at < static_cast<double>(whole));
    };
    return {roundDown(place.GetX() * kCells), roundDown(place.GetY() * kCells),
            roundDown(place.GetZ() * kCells)};
  }
  // The mask needs a table whose size is a power of two. Cells that share a slot do no harm, since
  // distances are compared anyway.
  int& FirstIn(const Cell& cell) {
    std::uint64_t hash = 0;
    for (std::uint64_t part : cell) hash = hash * 1'000'003 + part;
    hash *= 0x9E3779B97F4A7C15;  // spreads over its upper half what differs
    return first_[hash >> 32 & (first_.size() - 1)];
  }
  // Keeps a slot for each point at least: 12 known and 20 more get 32 slots. One more than that
  // makes it 128, not 64, so that many small faces seldom chain all points anew.
  void MakeRoomFor(std::size_t more) {
    constexpr std::size_t kGrowth = 4;
    const std::size_t known = body_.points.size();
    if (known + more <= first_.size()) return;
    first_.assign(std::max(std::bit_ceil(known + more), kGrowth * first_.size()), -1);
    next_.resize(known);
    for (std::size_t i = 0; i < known; ++i)
      next_[i] = std::exchange(FirstIn(CellOf(body_.points[i])), static_cast<int>(i));
  }

  // Between two corners a surface leaves the chord by an eighth of what its tangents there differ.
  void MeasureSag(const VekFaceMesh& mesh, const int* corners, const std::array<int, 3>& triangle) {
    constexpr double kSmallestCosine = 0.05;
    const VekMathPoint& a = body_.points[triangle[0]];
    const VekMathVector face =
        ((body_.points[triangle[1]] - a) ^ (body_.points[triangle[2]] - a)).Normalized();
    VekMathVector normals[3];
    for (int k = 0; k < 3; ++k) {
      // Mirroring swapped corners 1 and 2 of the triangle but not of the mesh, so each reads the
      // other's normal.
      const float* at = &mesh.normals[corners[isMirrored_ && k ? 3 - k : k]];
      normals[k] = (matrix_ * VekMathVector(at[0], at[1], at[2])).Normalized();
    }
    for (int i = 0; i < 3; ++i) {
      const int j = (i + 1) % 3;
      const VekMathVector chord = body_.points[triangle[j]] - body_.points[triangle[i]];
      const double atI = face * normals[i], atJ = face * normals[j];
      // Each quotient is the climb of a tangent along the chord, with its sign turned. On a chord
      // 8 long that rises by 0.1 at one end and falls by 0.1 at the other, they are -0.8 and 0.8,
      // which gives a sag of 0.2.
      if (atI > kSmallestCosine && atJ > kSmallestCosine)
        body_.sag = std::max(body_.sag, std::abs(chord * normals[i] / atI - chord * normals[j] / atJ) / 8);
    }
  }

  void AreaRetrieveAdjacentEdges() {
    struct Side {
      int low, high, triangle;
      bool isRising;
    };
    std::vector<Side> sides;
    sides.reserve(3 * body_.triangles.size());
    for (int t = 0; t < static_cast<int>(body_.triangles.size()); ++t) {
      const auto& [a, b, c] = body_.triangles[t];
      for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
        sides.push_back({std::min(from, to), std::max(from, to), t, from < to});
    }
    ByVertex sidesAt(body_.points.size(), sides.size(), [&](const auto& add) {
      for (std::size_t i = 0; i < sides.size(); ++i) add(sides[i].low, static_cast<int>(i));
    });
    body_.edges.reserve(2 * body_.triangles.size() + 1);  // as flat faces without holes have
    for (int low = 0; low < static_cast<int>(body_.points.size()); ++low) {
      const std::span<int> around = sidesAt[low];
      std::sort(around.begin(), around.end(), [&](int a, int b) {
        return sides[a].high != sides[b].high ? sides[a].high < sides[b].high : a < b;
      });
      for (std::size_t begin = 0, end = 0; begin < around.size(); begin = end) {
        const Side& first = sides[around[begin]];
        int balance = 0;
        for (; end < around.size() && sides[around[end]].high == first.high; ++end)
          balance += sides[around[end]].isRising ? 1 : -1;
        // Neighbours of like winding run along their edge in opposite directions and cancel out; a
        // lone side leaves 1 or -1 and opens the body. Two triangles each way keep it closed, but
        // no single neighbour can be named, so the second stays -1.
        body_.isClosed &= balance == 0;
        body_.edges.push_back({low, first.high, first.triangle,
                               end - begin == 2 && balance == 0 ? sides[around[begin + 1]].triangle : -1});
      }
    }
  }

  const Vek4x4Matrix matrix_;
  bool isMirrored_ = false;
  TessellatedBody body_;
  std::vector<int> first_;  // a power of two; empty while there are few
  std::vector<int> next_;
};

// Bodies of earlier children stay in the list when a later one fails; AreaLoad3DStructure() takes
// them out. A null child fails as well, while kinds without faces are passed over.
HRESULT AreaExtractVisu(const VekRep* representation, const Vek4x4Matrix& matrix,
                        std::vector<TessellatedBody>& bodies) {
  if (!representation) return E_FAIL;
  if (auto* bag = dynamic_cast<const Vek3DBagRep*>(representation)) {
    const Vek4x4Matrix placed = bag->GetMatrix() ? *bag->GetMatrix() * matrix : matrix;
    for (int i = 1; i <= bag->GetChildren().Size(); ++i)
      if (HRESULT result = AreaExtractVisu(bag->GetChildren()[i], placed, bodies); FAILED(result))
        return result;
    return S_OK;
  }
  const bool isCustom = dynamic_cast<const Vek3DCustomRep*>(representation);
  if (!isCustom && !dynamic_cast<const VekSurfacicRep*>(representation)) return S_OK;
  const auto& leaf = dynamic_cast<const Vek3DLeafRep&>(*representation);
  BodyBuilder builder(matrix);
  for (int i = 0; i < leaf.GetSize(); ++i) {
    const Vek3DBoundingGP* primitive = leaf.GetGP(i);
    // A null primitive is skipped in a surfacic representation but fails a custom one.
    if (primitive ? !builder.Add(AreaExtractGP(*primitive)) : isCustom) return E_FAIL;
  }
  bodies.push_back(builder.Finish());
  return S_OK;
}

}  // namespace

// The body is assigned only after all faces are in, so a failure leaves it untouched.
HRESULT MakeBody(const std::vector<VekFaceMesh>& faces, const Vek4x4Matrix& matrix, TessellatedBody& body) {
  BodyBuilder builder(matrix);
  for (const VekFaceMesh& face : faces)
    if (!builder.Add(face)) return E_FAIL;
  body = builder.Finish();
  return S_OK;
}

HRESULT AreaLoad3DStructure(const Vek3DRep* representation, const Vek4x4Matrix& matrix,
                            std::vector<TessellatedBody>& bodies) {
  const std::size_t before = bodies.size();
  const HRESULT result = AreaExtractVisu(representation, matrix, bodies);
  if (FAILED(result)) bodies.resize(before);
  return result;
}
