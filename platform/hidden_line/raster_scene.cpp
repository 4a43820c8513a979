/*
 * Turns the drawn primitives of a representation into a scene for hidden-line work: triangles,
 * lines with their kinds, markers and boxes. ListPrimitives gathers the primitives with their
 * frames; BuildRasterScene sends them through SceneBuilder, which cuts them by the clipping areas
 * and notes for each triangle which way it looks. The free functions after that share the scene
 * and refine its lines in turn: cut edges, edge kinds, outlines, false outlines. They depend on
 * that order, since each reads the kinds and points that the ones before it left. Measuring the
 * lines comes after sorting them.
 */
#include "platform/hidden_line/raster_scene.h"

#include <numeric>
#include <optional>
#include <unordered_map>

#include "platform/geometry/objects.h"
#include "platform/hidden_line/box_tree.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/renders.h"

namespace vek::hlr {

// ---- What there is ----

namespace {

// Collects primitives instead of drawing them. What was in force when a primitive came
// (representation, group, attributes, matrix) is stored with it, because the next call may change
// it.
class PrimitiveLister : public VekPlacedRender {
 public:
  // Only the reference is kept, so the frame must outlive the lister.
  explicit PrimitiveLister(const Frame& frame) : frame_(frame) {}

  void DrawRepresentation(VekRep& rep) override {
    // Representations nest. The outer one is put back afterwards, so that primitives it draws
    // after a nested one are again counted as its own. One that is no Vek3DRep leaves null here
    // for as long as it is drawn.
    auto* outer = std::exchange(rep_, dynamic_cast<Vek3DRep*>(&rep));
    const unsigned outerGroup = group_;
    // Without a model object the group of the outer representation stays in force.
    if (VekGeometry_var shown = rep.GetModelObject()) group_ = shown->GetPersistentTag();
    VekRender::DrawRepresentation(rep);
    group_ = outerGroup;
    rep_ = outer;
  }
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }
  void Draw3DFace(Vek3DFaceGP& face) override { Add(face); }
  void Draw3DLine(Vek3DLineGP& line) override { Add(line); }
  void Draw3DMarker(Vek3DMarkerGP& marker) override { Add(marker); }

  std::vector<ShownPrimitive> primitives;

 private:
  void Add(VekGraphicPrimitive& primitive) {
    VekMathVector x, y, z;
    VekMathPoint origin;
    matrix_.GetComponents(x, y, z, origin);
    const int last = primitives.empty() ? 0 : primitives.back().solid;
    // The solid number goes up whenever the representation differs from that of the primitive
    // before. Primitives of A, A, B, A get 0, 0, 1, 2: a representation that goes on after a
    // nested one counts as a new solid.
    const bool goesOn = primitives.empty() || primitives.back().rep == rep_;
    primitives.push_back({rep_, goesOn ? last : last + 1, group_, &primitive, attributes_,
                          frame_ * Frame{ToVec(x), ToVec(y), ToVec(z), ToVec(origin)}});
  }

  const Frame& frame_;
  Vek3DRep* rep_ = nullptr;
  unsigned group_ = 0;
  VekGraphicAttributeSet attributes_;
};

}  // namespace

std::vector<ShownPrimitive> ListPrimitives(VekRep& rep, const Frame& frame) {
  PrimitiveLister lister(frame);
  lister.DrawRepresentation(rep);
  // A member is not moved by itself on return; without the move the whole list would be copied.
  return std::move(lister.primitives);
}

// ---- Triangles and lines ----

namespace {

using Scene = RasterScene;

// Parts a polygon by a height above a plane: what is not above it, and the rest.
struct Halves {
  std::vector<Vec> below, above;
};
// Points at height 0 go to both halves, and so does the point between where a side changes sign.
// Heights -1, 1, 3 give three points below (the first corner and two between) and four above. The
// order of the corners stays, so both halves face as the polygon did. A half that is merely
// touched has fewer than three points, which callers must expect.
template <class Height>
Halves Part(const std::vector<Vec>& polygon, const Height& height) {
  Halves halves;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const Vec &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
    double atP = height(p), atQ = height(q);
    if (atP <= 0) halves.below.push_back(p);
    if (atP >= 0) halves.above.push_back(p);
    if ((atP < 0 && atQ > 0) || (atP > 0 && atQ < 0)) {
      Vec between = Between(p, q, atP, atQ);
      halves.below.push_back(between);
      halves.above.push_back(between);
    }
  }
  return halves;
}

// Free-form walls that are seen from the side wobble: where patches of them turn away, and come back within a
// cell, nobody sees an outline. They count as turned like what is around them.
// `leans`: how much the surface looks to the eye at each point; `eachSide` calls with both ends of a side.
void FlattenFolds(std::vector<double>& leans, const std::vector<double>& depths, const auto& eachSide) {
  // After both rounds over the borders, `low` and `high` span the depths of the patch up to where
  // it turns, and `lean` is its strongest lean.
  struct Patch {  // of points that turn the same way
    double low = 1e300, high = -1e300, lean = 0;
    bool isWithinLarger = false;
    void Add(double depth) {
      low = std::min(low, depth);
      high = std::max(high, depth);
    }
    // Half the strongest lean stands for the mean one, as the lean falls to 0 at the border. Times
    // the depth this is about how far the patch comes out sideways, in cells. A lean of 0.1 over a
    // depth of 15 gives 0.75, a fold; over 30 it gives 1.5, which is none.
    bool IsFold() const { return lean * (high - low) / 2 < 1; }
  };
  std::vector<int> parents(leans.size());
  std::iota(parents.begin(), parents.end(), 0);
  auto find = [&](int point) {
    while (parents[point] != point) point = parents[point] = parents[parents[point]];
    return point;
  };
  // Only points with the same strict sign are joined. A point with lean 0 stays a patch of its
  // own, and since it has no border by the test below, it is never turned over.
  eachSide([&](int a, int b) {
    if (leans[a] * leans[b] > 0) parents[find(a)] = find(b);
  });
  std::vector<Patch> patches(leans.size());
  for (std::size_t i = 0; i < leans.size(); ++i) {
    Patch& patch = patches[find(i)];
    patch.Add(depths[i]);
    patch.lean = std::max(patch.lean, std::abs(leans[i]));
  }
  auto eachBorder = [&](auto act) {
    eachSide([&](int a, int b) {
      if (leans[a] * leans[b] < 0) act(a, b, patches[find(a)], patches[find(b)]);
    });
  };
  eachBorder([&](int a, int b, Patch& patch, Patch& other) {
    // The depth at which the lean passes 0 if it changes evenly along the side. With leans 0.2 and
    // -0.1 at depths 10 and 16 this is 10 + 6 * 0.2 / 0.3 = 14. Without it a patch of a single
    // point would have no extent in depth and would count as a fold however long its sides are.
    const double between = depths[a] + (depths[b] - depths[a]) * leans[a] / (leans[a] - leans[b]);
    patch.Add(between);
    other.Add(between);
  });
  // This needs a round of its own: IsFold is right only once every border has added its depth to
  // both patches.
  eachBorder([](int, int, Patch& patch, Patch& other) {
    patch.isWithinLarger |= !other.IsFold();
    other.isWithinLarger |= !patch.IsFold();
  });
  // A fold that borders on other folds only is left as it is, since nothing larger tells which way
  // it should count. Turning the sign over keeps the amount of the lean, which later decides where
  // a triangle is parted.
  for (std::size_t i = 0; i < leans.size(); ++i)
    if (const Patch& patch = patches[find(i)]; patch.IsFold() && patch.isWithinLarger) leans[i] = -leans[i];
}

// Takes primitive after primitive, and cuts away what clipping areas take.
class SceneBuilder {
 public:
  // Leaves out what lies beside the image.
  SceneBuilder(Scene& scene, const Box& image) : scene_(scene), image_(image), areas_(scene.areas) {}

  void Add(int number, const RasterSceneOptions& options) {
    // The methods below read the frame through this pointer, so it has to be set before any of
    // them runs, and the list of primitives must not grow while the builder works.
    place_ = &scene_.primitives[number].place;
    VekGraphicPrimitive* primitive = scene_.primitives[number].primitive;
    if (auto* face = dynamic_cast<Vek3DFaceGP*>(primitive)) AddFace(*face, number);
    if (auto* line = dynamic_cast<Vek3DLineGP*>(primitive)) AddLine(*line, number);
    if (auto* marker = dynamic_cast<Vek3DMarkerGP*>(primitive); marker && options.points)
      AddMarker(*marker, number);
  }

 private:
  void AddFace(Vek3DFaceGP& face, int number) {
    const Vek3DRep* rep = scene_.primitives[number].rep;
    isSkin_ = rep->GetGraphicAttributeSet().GetKind() == VekGraphicAttributeSet::kSkin;
    const VekFaceMesh& mesh = face.GetMesh();
    const float* vertices = mesh.vertices.data();
    // Corners are offsets into the coordinates, not point numbers: corner 6 begins at the seventh
    // float and belongs to point 2. Hence the divisions by 3 below.
    const std::vector<int> corners = face.ListTriangles();
    // Also writes the kind of the face into `roundFaces`, which the next line reads. The two must
    // not change places.
    const std::vector<double> turns = FindTurns(mesh, corners, scene_.roundFaces[number]);
    const Scene::Side ofFace = FindSide(scene_.roundFaces[number]);
    // Each point of the mesh enters the scene once, and only when a triangle in the image needs
    // it, so neighbouring triangles share point numbers and thereby edges. With clipping areas the
    // list stays empty, as the cut polygons bring points of their own.
    std::vector<int> points(areas_.empty() ? mesh.vertices.size() / 3 : 0, -1);  // of the scene, where known
    std::vector<Vec> triangle(3);
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      for (int k = 0; k < 3; ++k) triangle[k] = Place(vertices + corners[i + k]);
      const Vec normal = FindNormal(mesh, &corners[i], triangle[0], triangle[1], triangle[2]);
      auto turnOf = [&](int corner) { return turns[corners[i + corner] / 3]; };
      // Without turns the whole face has one side, or an unknown one. With turns each triangle is
      // judged by its corners, and an empty result means that the outline runs through it.
      const std::optional<Scene::Side> side =
          turns.empty() ? ofFace : FindSide(turnOf(0), turnOf(1), turnOf(2));
      if (!side) {
        // The height finds its corner by address, which works because Part hands on references to
        // the elements of `triangle` itself. If Part copied its points first, the index would be
        // meaningless. Parting at turn 0 makes the outline an edge between the two halves, where
        // FindOutline finds it.
        const Halves halves =
            Part(triangle, [&](const Vec& corner) { return turnOf(&corner - triangle.data()); });
        AddPart(halves.below, number, normal, Scene::kAway);
        AddPart(halves.above, number, normal, Scene::kToEye);
      } else if (!areas_.empty()) {
        AddPart(triangle, number, normal, *side);
      } else if (IsInImage(triangle)) {
        int* point[3];
        for (int k = 0; k < 3; ++k) {
          point[k] = &points[corners[i + k] / 3];
          if (*point[k] < 0) *point[k] = scene_.mesh.AddPoint(triangle[k]);
        }
        scene_.mesh.AddTriangle(*point[0], *point[1], *point[2], number, normal);
        // `sides` runs parallel to the triangles of the mesh. Resizing gives the side to just
        // those triangles that were added since the last time, however many there are.
        scene_.sides.resize(scene_.mesh.GetTriangles().size(), *side);
      }
    }
  }
  static Scene::Side FindSide(Scene::RoundFace kind) {
    if (kind == Scene::kLooksToEye) return Scene::kToEye;
    return kind == Scene::kLooksAway ? Scene::kAway : Scene::kUnknown;
  }
  // Null when it turns away within the triangle.
  static std::optional<Scene::Side> FindSide(double a, double b, double c) {
    // Corners that are exactly sideways go with the others: 0, 0, 0.3 looks to the eye and -0.2,
    // 0, 0 looks away. Three zeros tell nothing, so FindOutline falls back on the normal of the
    // triangle or the kind of the face.
    const auto [low, high] = std::minmax({a, b, c});
    if (low < 0 && high > 0) return {};
    if (low == high && low == 0) return Scene::kUnknown;
    return high > 0 ? Scene::kToEye : Scene::kAway;
  }

  void AddPart(const std::vector<Vec>& part, int face, const Vec& normal, Scene::Side side) {
    // The cut faces get the part whole and before the test for the image below: a cut face in the
    // image may be bounded by triangles beside it. The part is a piece of a triangle, hence
    // convex, so a fan from its first point covers it.
    for (std::size_t i = 2; i < part.size(); ++i)
      for (CutFace& cut : isSkin_ ? scene_.skinCuts : scene_.cuts)
        cut.AddTriangle(part[0], part[i - 1], part[i], face, scene_.primitives[face].solid);
    if (part.size() < 3 || !IsInImage(part)) return;
    AddPolygon(part, 0, face, normal);
    scene_.sides.resize(scene_.mesh.GetTriangles().size(), side);
  }

  // How much a round face looks to the eye at each of its points. Empty when that changes nowhere within it,
  // or when it has points on its border only, as cylinders have: then the edges between its triangles tell
  // best where it turns away.
  std::vector<double> FindTurns(const VekFaceMesh& mesh, const std::vector<int>& corners,
                                Scene::RoundFace& kind) const {
    // A single normal is how a mesh says that it is plane. It needs no turns, as all its triangles
    // look the same way.
    if (mesh.normals.size() == 3) kind = Scene::kPlane;
    if (mesh.normals.size() != mesh.vertices.size()) return {};
    // This is the third row of the frame, so its product with a normal is the depth component of
    // the turned normal, and no normal has to be turned itself. The sign for mirrored frames
    // agrees with FindNormal.
    const Vec eye = Vec{place_->x.z, place_->y.z, place_->z.z}.Unit() * (IsMirrored() ? -1 : 1);
    std::vector<double> turns;
    for (std::size_t i = 0; i < mesh.normals.size(); i += 3) {
      const double turn = Vec{mesh.normals[i], mesh.normals[i + 1], mesh.normals[i + 2]} * eye;
      // Turns that are nearly 0 become exactly 0, which the comparisons with 0 here and in
      // HoldsUprightPart rely on.
      turns.push_back(std::abs(turn) < Scene::kSideways ? 0 : turn);
    }
    const auto [low, high] = std::minmax_element(turns.begin(), turns.end());
    if (turns.empty()) return {};
    if (*low <= 0 && *high >= 0 && StandsUpright(mesh, std::max(-*low, *high))) {
      kind = Scene::kStandsUpright;
      return {};
    }
    // The face changes its side nowhere. Its side is still noted only if no triangle may stand
    // upright; otherwise `kind` stays as it came and the triangles' own normals decide later.
    // Normals that are not exact must in addition have one strict sign throughout.
    if (*low >= 0 || *high <= 0) {
      const bool isKnown = mesh.hasExactNormals ? !HoldsUprightPart(turns, corners)
                                                : *low * *high > 0 && !MayHoldUprightPart(turns, corners);
      if (isKnown) kind = *high > 0 ? Scene::kLooksToEye : Scene::kLooksAway;
      return {};
    }

    // Sides that one triangle has, by their lower corner.
    std::vector<int> first(turns.size() + 1), others(corners.size());
    // A side between two triangles comes twice, once from each, and a side on the border once. The
    // lower point comes first, so both times it is the same pair.
    auto eachSide = [&](auto act) {
      for (std::size_t i = 0; i < corners.size(); ++i) {
        const auto [a, b] = std::minmax({corners[i] / 3, corners[i % 3 == 2 ? i - 2 : i + 1] / 3});
        act(a, b);
      }
    };
    std::vector<double> depths;
    for (std::size_t i = 0; i < mesh.vertices.size(); i += 3) depths.push_back(Place(&mesh.vertices[i]).z);
    FlattenFolds(turns, depths, eachSide);
    // Sorts the sides by their lower point without a list for each point. Sides 0-1, 0-2 and 1-2
    // of one triangle are counted as 0, 2, 1, 0 and summed to 0, 2, 3, 3: the partners of point 0
    // stand at 0 and 1, that of point 1 at 2.
    eachSide([&](int a, int) { ++first[a + 1]; });
    std::partial_sum(first.begin(), first.end(), first.begin());
    // A copy serves for filling, because `first` must still hold the starts for the walk below.
    std::vector<int> next = first;
    eachSide([&](int a, int b) { others[next[a]++] = b; });
    std::vector<char> isOnBorder(turns.size());
    for (int a = 0; a < static_cast<int>(turns.size()); ++a) {
      const auto begin = others.begin() + first[a], end = others.begin() + first[a + 1];
      std::sort(begin, end);
      for (auto side = begin; side != end;) {
        const auto behind = std::upper_bound(side, end, *side);
        const int b = *side;
        // A side that occurs once lies on the border. If the turn changes sign along it, the
        // weaker end is set to 0: 0.1 and -0.4 become 0 and -0.4. The triangle is then not parted
        // on this side, and the outline reaches the border in a point that is there already.
        if (behind - side == 1) {
          isOnBorder[a] = isOnBorder[b] = true;
          // The faces next to this one have no point between the two.
          if (turns[a] * turns[b] < 0) turns[std::abs(turns[a]) < std::abs(turns[b]) ? a : b] = 0;
        }
        side = behind;
      }
    }
    const bool hasInnerPoints = std::count(isOnBorder.begin(), isOnBorder.end(), false) > 0;
    return hasInnerPoints ? turns : std::vector<double>();
  }
  // With exact normals.
  static bool HoldsUprightPart(const std::vector<double>& turns, const std::vector<int>& corners) {
    auto isUpright = [&](std::size_t corner) { return turns[corners[corner] / 3] == 0; };
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3)
      if (isUpright(i) && isUpright(i + 1) && isUpright(i + 2)) return true;
    return false;
  }
  // Normals that come of triangles lean there like those of its neighbours: it has two that hardly do. One
  // alone is the tip of a narrow triangle, which bends the normal there.
  static bool MayHoldUprightPart(const std::vector<double>& turns, const std::vector<int>& corners) {
    constexpr double kClearly = 0.3;
    // The sum counts the corners that lean clearly. Turns 0.5, 0.1, 0.4 have two and pass; 0.5,
    // 0.1, 0.2 have one, so the triangle may belong to an upright part.
    auto leansClearly = [&](std::size_t corner) { return std::abs(turns[corners[corner] / 3]) > kClearly; };
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3)
      if (leansClearly(i) + leansClearly(i + 1) + leansClearly(i + 2) < 2) return true;
    return false;
  }
  // From top to bottom it comes out by less than a cell.
  bool StandsUpright(const VekFaceMesh& mesh, double lean) const {
    // Both conditions have to hold: a lean of 0.04 over a depth of 20 comes out by 0.8 cells and
    // stands upright, over 30 by 1.2 and does not. A stronger lean is refused even for a very flat
    // face.
    constexpr double kSteep = 0.05;
    if (lean > kSteep) return false;
    double low = 1e300, high = -1e300;
    for (std::size_t i = 0; i < mesh.vertices.size(); i += 3) {
      const double depth = Place(&mesh.vertices[i]).z;
      low = std::min(low, depth);
      high = std::max(high, depth);
    }
    return lean * (high - low) < 1;
  }
  // A negative triple product means a left-handed frame. Mirroring turns over the normal that
  // follows from the order of the corners, but not one that is merely placed, so stored normals
  // are reversed to agree with the triangles.
  bool IsMirrored() const { return (place_->x ^ place_->y) * place_->z < 0; }

  // Points are rounded: what remains of a triangle between three points in a row may face anywhere. Planes
  // have one normal for all, and the corners of other faces know it better, too.
  Vec FindNormal(const VekFaceMesh& mesh, const int* corners, const Vec& a, const Vec& b,
                 const Vec& c) const {
    constexpr double kNarrowest = 1;
    // The length of this product is the longest side times the height above it. Comparing it with
    // the longest side therefore asks whether the triangle is narrower than one cell: a length of
    // 8 with a longest side of 10 means a height of 0.8.
    const Vec across = (b - a) ^ (c - a);
    const double longest = std::max({(b - a).Length(), (c - b).Length(), (a - c).Length()});
    auto at = [&](int corner) {
      const float* xyz = &mesh.normals[corner];
      return place_->Turn({xyz[0], xyz[1], xyz[2]});
    };
    Vec normal;
    if (mesh.normals.size() == 3)
      normal = at(0);
    else if (mesh.normals.size() == mesh.vertices.size() && across.Length() < kNarrowest * longest)
      normal = at(corners[0]) + at(corners[1]) + at(corners[2]);
    // Nothing was chosen above, or the normals cancel each other out. The triangle's own normal
    // already carries the sign of a mirrored frame, so it must not be reversed again.
    if (normal.Length() == 0) return across.Unit();
    return normal.Unit() * (IsMirrored() ? -1 : 1);
  }

  void AddLine(const Vek3DLineGP& line, int number) {
    const float* xyz = nullptr;
    int count = 0;
    line.GetPoints(xyz, count);
    std::vector<Vec> points;
    for (int i = 0; i < count; ++i) {
      const Vec point = Place(xyz + 3 * i);
      // A segment beside the image ends the run, and its second point begins the next one. If of
      // five points the segment from the second to the third lies outside, two lines remain, of
      // two and of three points. A run of one point is dropped by the overload with areas.
      if (!points.empty() && !IsInImage({points.back(), point})) {
        AddLine(points, 0, number);
        points.clear();
      }
      points.push_back(point);
    }
    AddLine(points, 0, number);
  }

  void AddMarker(const Vek3DMarkerGP& marker, int number) {
    const float* xyz = nullptr;
    int count = 0;
    marker.GetPoints(xyz, count);
    for (int i = 0; i < count; ++i) {
      const Vec point = Place(xyz + 3 * i);
      auto takes = [&](const ClippingArea& area) { return area.Takes(point); };
      // Markers are tested against the areas but not against the image, so those beside it stay in
      // the list and count for the box of the scene.
      if (std::none_of(areas_.begin(), areas_.end(), takes)) scene_.markers.push_back({number, point});
    }
  }

  Vec Place(const float* xyz) const { return place_->Place({xyz[0], xyz[1], xyz[2]}); }
  // As far as its box can tell, so that an edge never stays without its triangles.
  template <class Points = std::initializer_list<Vec>>
  bool IsInImage(const Points& points) const {
    Box box;
    for (const Vec& point : points) box.Add(point);
    return box.Meets(image_);
  }

  // What the areas from the given one on leave of a polygon.
  void AddPolygon(const std::vector<Vec>& polygon, std::size_t area, int face, const Vec& normal) {
    if (polygon.size() < 3) return;
    // No area is left to cut the polygon, so what arrives here stays. It is convex, since planes
    // have cut it from a triangle, and can be added as a fan.
    if (area == areas_.size()) {
      int first = scene_.mesh.AddPoint(polygon[0]), last = scene_.mesh.AddPoint(polygon[1]);
      for (std::size_t i = 2; i < polygon.size(); ++i) {
        int next = scene_.mesh.AddPoint(polygon[i]);
        scene_.mesh.AddTriangle(first, last, next, face, normal);
        last = next;
      }
      return;
    }
    std::vector<Vec> rest = polygon;
    // What is below one side is outside this area and goes on to the next area. What is above is
    // carried to the next side. The remainder after the last side is above all of them, hence
    // inside the area, and is simply not added anywhere.
    for (int side = 0; side < ClippingArea::kSides && !rest.empty(); ++side) {
      auto height = [&](const Vec& point) { return areas_[area].GetHeight(side, point); };
      // What lies in the plane goes with the solid that it bounds, or gives way to the cut face.
      const bool boundsUpper =
          side == 0 && !isSkin_ && (areas_[area].cutsTouched || normal * areas_[area].place.z < 0);
      // A polygon wholly above this side has nothing to hand on. The two comparisons differ for
      // one that lies in the plane itself: with `boundsUpper` it counts as above and may be taken,
      // without it Part puts it below and it is kept.
      if (std::all_of(rest.begin(), rest.end(),
                      [&](const Vec& point) { return boundsUpper ? height(point) >= 0 : height(point) > 0; }))
        continue;
      Halves halves = Part(rest, height);
      AddPolygon(halves.below, area + 1, face, normal);
      rest = std::move(halves.above);
    }
  }

  void AddLine(const std::vector<Vec>& line, std::size_t area, int number) {
    if (line.size() < 2) return;
    if (area == areas_.size()) {
      // The kind is provisional. ClassifyLines decides later whether this is a smooth edge or a
      // wire, once the edges of the mesh are known.
      scene_.lines.push_back({number, VekHRVSharpEdge, 0, {}});
      for (const Vec& point : line) scene_.lines.back().points.push_back(scene_.mesh.AddPoint(point));
      return;
    }
    std::vector<Vec> kept = {};
    auto finish = [&] {
      AddLine(kept, area + 1, number);
      kept.clear();
    };
    for (std::size_t i = 0; i + 1 < line.size(); ++i) {
      Vec from = line[i], to = line[i + 1];
      if (kept.empty()) kept.push_back(line[i]);
      // FindTaken moves `from` and `to` to the ends of the stretch that the area takes. For a
      // segment from 0 to 10 that loses 4 to 6, the line ends at 4 and a new one begins with 6 and
      // 10.
      if (!areas_[area].FindTaken(from, to)) {
        kept.push_back(line[i + 1]);
        continue;
      }
      kept.push_back(from);
      finish();
      kept = {to, line[i + 1]};
    }
    finish();
  }

  Scene& scene_;
  const Box& image_;
  const std::vector<ClippingArea>& areas_;
  const Frame* place_ = nullptr;
  bool isSkin_ = false;  // the face at hand
};

// ---- Edges and outlines ----

void AddCutEdges(Scene& scene) {
  const std::vector<ClippingArea>& areas = scene.areas;
  for (int i = 0; i < static_cast<int>(areas.size()); ++i) {
    // By face of the solid, or by the two planes that meet there.
    std::map<std::pair<int, int>, std::vector<std::pair<int, int>>> joined;
    auto add = [&](const CutFace::Edge& edge, int other) {
      Vec start = edge.from, end = edge.to;
      // Narrows the edge to what lies in this area; CutSegment then hands on the pieces that the
      // areas leave of it.
      if (!areas[i].FindTaken(start, end, 1)) return;
      CutSegment(start, end, areas, {i, other}, [&](const Vec& from, const Vec& to) {
        const int a = scene.mesh.AddPoint(from), b = scene.mesh.AddPoint(to);
        // Both ends may fall on the same point of the mesh. Such a speck has no direction and
        // would only disturb the joining.
        if (a != b) joined[{edge.face, other}].push_back({a, b});
      });
    };
    for (const CutFace* cut : {&scene.cuts[i], &scene.skinCuts[i]})
      for (const CutFace::Edge& edge : cut->ListEdges()) add(edge, i);
    // Starting after `i` lets every pair of areas come up once, so the corner between them is not
    // drawn twice. Skins take no part here.
    for (int other = i + 1; other < static_cast<int>(areas.size()); ++other)
      for (const CutFace::Edge& edge : scene.cuts[i].FindCorners(areas[other])) add(edge, other);
    for (const auto& [source, edges] : joined)
      for (std::vector<int>& points : JoinEdges(edges))
        scene.lines.push_back({.primitive = source.first,
                               .kind = VekHRVCutEdge,
                               .area = areas[i].number,
                               .points = std::move(points),
                               .isBetweenAreas = source.second != i});
  }
}

bool IsSmooth(const TriangleMesh& mesh, const TriangleMesh::Edge& edge, double cosine) {
  return edge.left >= 0 && edge.right >= 0 && mesh.GetNormal(edge.left) * mesh.GetNormal(edge.right) > cosine;
}

// All along. Who made the line may know it better than the triangles.
bool IsSmooth(const Scene& scene, const Scene::Line& line) {
  // As a cosine this allows about 16 degrees between the normals. A single segment that bends
  // more, or has no two triangles, makes the whole line sharp.
  constexpr double kTangent = 0.96;
  auto* source = dynamic_cast<const Vek3DLineGP*>(scene.primitives[line.primitive].primitive);
  if (source && source->GetBend() != Vek3DLineGP::kUnknown) return source->GetBend() != Vek3DLineGP::kSharp;
  for (std::size_t i = 1; i < line.points.size(); ++i) {
    const TriangleMesh::Edge* edge = scene.mesh.FindEdge(line.points[i - 1], line.points[i]);
    if (!edge || !IsSmooth(scene.mesh, *edge, kTangent)) return false;
  }
  return true;
}

// Where a line was cut it may begin with a speck that no triangle has.
bool RunsBetweenTriangles(const TriangleMesh& mesh, const Scene::Line& line) {
  for (std::size_t i = 1; i < line.points.size(); ++i)
    if (mesh.FindEdge(line.points[i - 1], line.points[i])) return true;
  return false;
}

// Lines of the representation are edges where they run between triangles, and otherwise wires.
void ClassifyLines(Scene& scene, bool keepsWires) {
  std::erase_if(scene.lines, [&](Scene::Line& line) {
    if (line.kind == VekHRVCutEdge) return false;
    const bool isEdge = RunsBetweenTriangles(scene.mesh, line);
    if (isEdge && IsSmooth(scene, line)) line.kind = VekHRVTangentEdge;
    return !isEdge && !keepsWires &&
           scene.primitives[line.primitive].attributes.GetKind() != VekGraphicAttributeSet::kSectionLine;
  });
}

// Where a hollow turns away, as the fillet at the foot of a boss, material stands before it: what looks to
// the eye lies behind what doesn't.
bool IsHollow(const TriangleMesh& mesh, const TriangleMesh::Edge& edge, bool isLeftToEye) {
  constexpr double kClearly = 0.5;
  const std::vector<Vec>& points = mesh.GetPoints();
  const Vec along = (points[edge.to] - points[edge.from]).Unit();
  auto findCorner = [&](int triangle) {  // the one that is not on the edge
    for (int corner : mesh.GetTriangles()[triangle].corners)
      if (corner != edge.from && corner != edge.to) return points[corner] - points[edge.from];
    return Vec();
  };
  // Leads from the third corner of the triangle that looks away to that of the one that looks to
  // the eye. Removing the share along the edge leaves the direction across it, whatever the shape
  // of the triangles.
  const Vec way = findCorner(isLeftToEye ? edge.left : edge.right) -
                  findCorner(isLeftToEye ? edge.right : edge.left),
            across = way - along * (way * along);
  // Depth grows towards the eye, so a negative value leads away from it. For (3, 0, -4) the length
  // is 5 and -4 is below -2.5: a hollow. The margin keeps edges that are nearly level from
  // counting as such.
  return across.z < -kClearly * across.Length();
}

// Where the body turns away from the eye, or, behind that, another face is seen from the side.
enum OutlineKind { kNoOutline, kTurnsAway, kTurnsBehind };
OutlineKind FindOutline(const Scene& scene, const TriangleMesh::Edge& edge) {
  constexpr double kSideways = Scene::kSideways;
  const TriangleMesh& mesh = scene.mesh;
  if (edge.left < 0 || edge.right < 0) return kNoOutline;
  const std::vector<TriangleMesh::Triangle>& triangles = mesh.GetTriangles();
  const int face = triangles[edge.left].face;
  const bool isBetweenFaces = face != triangles[edge.right].face;
  // The side noted while building comes first, since it rests on the normals of the face and on
  // parted triangles. An upright face counts as exactly sideways, so that the small wobble of its
  // triangles makes no outlines.
  auto getTurn = [&](int triangle) {
    if (scene.sides[triangle] != Scene::kUnknown) return double(scene.sides[triangle]);
    if (scene.roundFaces[triangles[triangle].face] == Scene::kStandsUpright) return 0.0;
    return mesh.GetNormal(triangle).z;
  };
  // The braces matter: with a list minmax returns values, while its form with two arguments would
  // return references to results that are gone after this line.
  const auto [low, high] = std::minmax({getTurn(edge.left), getTurn(edge.right)});
  if (high > kSideways) {
    if (low > kSideways) return kNoOutline;
    const bool isLeftToEye = getTurn(edge.left) > kSideways;
    return !isBetweenFaces && IsHollow(mesh, edge, isLeftToEye) ? kTurnsBehind : kTurnsAway;
  }
  // Neither triangle looks to the eye here. One is seen sideways and the other looks away, which
  // counts only where two faces meet.
  return isBetweenFaces && high > -kSideways && low < -kSideways ? kTurnsBehind : kNoOutline;
}

// Where plane faces run on into each other there is nothing to be seen.
bool LiesInPlane(const Scene& scene, const Scene::Line& line) {
  const TriangleMesh::Edge* edge = scene.mesh.FindEdge(line.points[0], line.points[1]);
  auto isPlane = [&](int triangle) {
    if (triangle < 0) return false;
    const int face = scene.mesh.GetTriangles()[triangle].face;
    const auto* shown = dynamic_cast<const Vek3DFaceGP*>(scene.primitives[face].primitive);
    return shown && shown->GetMesh().normals.size() == 3;
  };
  return edge && isPlane(edge->left) && isPlane(edge->right);
}

// A smooth edge may be the outline of the body for a part of its way, as where a side goes over into a
// round corner.
void FindOutlinesAlongEdges(Scene& scene) {
  std::vector<Scene::Line> lines;
  for (Scene::Line& line : scene.lines) {
    if (line.kind != VekHRVTangentEdge) {
      lines.push_back(std::move(line));
      continue;
    }
    // Empty at first, so the first segment begins a piece whatever its outline is. Four points
    // whose segments are none, away, away give a smooth edge of points 0, 1 and an outline of 1,
    // 2, 3; the shared point leaves no gap.
    std::optional<OutlineKind> last;
    for (std::size_t i = 0; i + 1 < line.points.size(); ++i) {
      const TriangleMesh::Edge* edge = scene.mesh.FindEdge(line.points[i], line.points[i + 1]);
      const OutlineKind outline = edge ? FindOutline(scene, *edge) : kNoOutline;
      if (outline != last) {
        lines.push_back({line.primitive,
                         outline == kNoOutline ? line.kind : VekHRVSilhouette,
                         line.area,
                         {line.points[i]}});
        lines.back().isBehind = outline == kTurnsBehind;
        lines.back().isAlongSmoothEdge = outline != kNoOutline;
      }
      lines.back().points.push_back(line.points[i + 1]);
      last = outline;
    }
    if (lines.back().kind == VekHRVTangentEdge && LiesInPlane(scene, lines.back())) lines.pop_back();
  }
  scene.lines = std::move(lines);
}

// The two outlines of a cone meet in its tip.
std::vector<std::vector<int>> CutAtCorners(const TriangleMesh& mesh, std::vector<std::vector<int>> lines) {
  // Directions are compared in the image, without depth, and a cosine of 0.9 allows about 26
  // degrees. Steps shorter than 10 cells are passed over, as rounding makes their direction
  // unsure. The corner point belongs to both pieces.
  constexpr double kCorner = 0.9, kShortest = 10;
  std::vector<std::vector<int>> result;
  for (std::vector<int>& line : lines) {
    auto way = [&](std::size_t i) {
      const Vec step = mesh.GetPoints()[line[i + 1]] - mesh.GetPoints()[line[i]];
      return Vec{step.x, step.y, 0};
    };
    std::size_t first = 0;
    for (std::size_t i = 1; i + 1 < line.size(); ++i) {
      const Vec before = way(i - 1), next = way(i);
      if (std::min(before.Length(), next.Length()) < kShortest || before.Unit() * next.Unit() > kCorner)
        continue;
      result.emplace_back(line.begin() + first, line.begin() + i + 1);
      first = i;
    }
    result.emplace_back(line.begin() + first, line.end());
  }
  return result;
}

// Where the body turns away from the eye and, when it came without edges, where it is sharp.
void AddOutlines(Scene& scene) {
  constexpr double kSharp = 0.87;
  const TriangleMesh& mesh = scene.mesh;
  const std::vector<TriangleMesh::Edge>& edges = mesh.GetEdges();
  // By position in the list of edges. What a line already covers, outlines from
  // FindOutlinesAlongEdges included, is not to be drawn a second time.
  std::vector<char> isDrawn(edges.size());
  bool hasEdges = false;
  for (const Scene::Line& line : scene.lines) {
    hasEdges = hasEdges || line.kind != VekHRVCutEdge;
    for (std::size_t i = 0; i + 1 < line.points.size(); ++i)
      if (const TriangleMesh::Edge* edge = mesh.FindEdge(line.points[i], line.points[i + 1]))
        isDrawn[edge - edges.data()] = true;
  }
  // By face and kind.
  std::vector<std::vector<std::pair<int, int>>> outlines(scene.primitives.size()),
      behind(scene.primitives.size()), sharp(scene.primitives.size());
  for (std::size_t i = 0; i < edges.size(); ++i) {
    const TriangleMesh::Edge& edge = edges[i];
    if (isDrawn[i]) continue;
    // A missing triangle is -1, so the larger number is one that exists. Between two faces the
    // edge goes to the face of the later triangle.
    int face = mesh.GetTriangles()[std::max(edge.left, edge.right)].face;
    const OutlineKind outline = FindOutline(scene, edge);
    // Sharpness goes before outlines. An edge with a single triangle is not smooth, so the open
    // border of a body without edges is drawn, too.
    if (!hasEdges && !IsSmooth(mesh, edge, kSharp))
      sharp[face].push_back({edge.from, edge.to});
    else if (outline != kNoOutline)
      (outline == kTurnsAway ? outlines : behind)[face].push_back({edge.from, edge.to});
  }
  for (int face = 0; face < static_cast<int>(scene.primitives.size()); ++face) {
    for (std::vector<int>& points : JoinEdges(sharp[face]))
      scene.lines.push_back({face, VekHRVSharpEdge, 0, std::move(points)});
    for (std::vector<int>& points : CutAtCorners(mesh, JoinEdges(outlines[face])))
      scene.lines.push_back({face, VekHRVSilhouette, 0, std::move(points)});
    for (std::vector<int>& points : JoinEdges(behind[face])) {
      scene.lines.push_back({face, VekHRVSilhouette, 0, std::move(points)});
      scene.lines.back().isBehind = true;
    }
  }
}

// All lines but smooth edges, in groups that hang together.
std::vector<std::vector<Scene::Line*>> GroupLines(Scene& scene) {
  std::vector<int> parents(scene.mesh.GetPoints().size());
  std::iota(parents.begin(), parents.end(), 0);
  auto find = [&](int point) {
    while (parents[point] != point) point = parents[point] = parents[parents[point]];
    return point;
  };
  // Lines that share a point, directly or through others, end up with the same root. Smooth edges
  // are left out, or they would tie a speck of outline to the rest of the body and
  // RemoveFalseOutlines would find nothing.
  for (const Scene::Line& line : scene.lines)
    if (line.kind != VekHRVTangentEdge)
      for (int point : line.points) parents[find(point)] = find(line.points.front());
  std::vector<std::vector<Scene::Line*>> groups;
  std::unordered_map<int, std::size_t> numbers;
  for (Scene::Line& line : scene.lines) {
    if (line.kind == VekHRVTangentEdge) continue;
    // A root seen for the first time gets the next free number, which equals the count of groups
    // and so asks for a new one. The pointers in the groups hold only as long as the list of lines
    // is neither resized nor sorted.
    const std::size_t number = numbers.try_emplace(find(line.points.front()), groups.size()).first->second;
    if (number == groups.size()) groups.emplace_back();
    groups[number].push_back(&line);
  }
  return groups;
}

// Short, and no wider than a cell: what lies between the lines cannot be seen.
bool IsTinyFold(const std::vector<Vec>& points, const std::vector<Scene::Line*>& lines) {
  constexpr double kLongest = 32, kWidest = 1;
  const Vec& first = points[lines.front()->points.front()];
  std::vector<Vec> ways;
  Vec along;
  for (const Scene::Line* line : lines) {
    if (line->kind != VekHRVSilhouette) return false;
    for (int point : line->points) {
      const Vec way = points[point] - first;
      ways.push_back({way.x, way.y, 0});
      if (ways.back().Length() > kLongest) return false;
      // The point farthest from the first gives the direction against which the width is measured.
      if (ways.back().Length() > along.Length()) along = ways.back();
    }
  }
  double low = 0, high = 0;
  for (const Vec& way : ways) {
    // The cross product divided by the length is the distance beside that direction, with a sign
    // for either side. The lower limit avoids a division by 0 when all points coincide in the
    // image. Distances from -0.3 to 0.5 make a width of 0.8, which is tiny.
    const double beside = Cross2(along, way) / std::max(along.Length(), 1e-9);
    low = std::min(low, beside);
    high = std::max(high, beside);
  }
  return high - low < kWidest;
}

// Where a face is seen almost from the side, single triangles of it seem to turn away. Nothing else hangs
// together with what looks like their outlines.
void RemoveFalseOutlines(Scene& scene) {
  const auto isOutline = [](const Scene::Line& line) { return line.kind == VekHRVSilhouette; };
  if (std::none_of(scene.lines.begin(), scene.lines.end(), isOutline)) return;
  for (const std::vector<Scene::Line*>& lines : GroupLines(scene)) {
    if (!IsTinyFold(scene.mesh.GetPoints(), lines)) continue;
    for (Scene::Line* line : lines) {
      // Pieces of smooth edges become smooth edges again. Outlines that AddOutlines found have no
      // edge to go back to; they are emptied and erased after the loop, because erasing here would
      // spoil the pointers in the other groups.
      line->kind = VekHRVTangentEdge;
      if (!line->isAlongSmoothEdge) line->points.clear();
      line->isBehind = line->isAlongSmoothEdge = false;
    }
  }
  std::erase_if(scene.lines, [](const Scene::Line& line) { return line.points.empty(); });
}

// A bore that touches a face of the body has its outline on an edge of that face.
void FindOutlinesOnEdges(Scene& scene) {
  constexpr double kNear = 0.05;
  const std::vector<Vec>& points = scene.mesh.GetPoints();
  auto flat = [&](int point) { return Vec{points[point].x, points[point].y, 0}; };
  auto isStraight = [](const Scene::Line& line, VekHRVEdgeKind kind) {
    return line.kind == kind && line.points.size() == 2;
  };
  std::vector<const Scene::Line*> edges;
  std::vector<Box> boxes;
  for (const Scene::Line& line : scene.lines) {
    if (!isStraight(line, VekHRVSharpEdge)) continue;
    edges.push_back(&line);
    Box& box = boxes.emplace_back();
    for (int point : line.points) box.Add(flat(point));
  }
  const BoxTree tree(boxes);
  for (Scene::Line& line : scene.lines) {
    if (!isStraight(line, VekHRVSilhouette)) continue;
    const Vec start = flat(line.points[0]), end = flat(line.points[1]);
    // Both ends must lie in the grown box of the edge. This keeps the search short and also limits
    // the test below, which measures the distance to the endless line: beside an edge from 0 to
    // 100, an outline reaching to 110 is refused here.
    auto mayCover = [&](const Box& box) {
      const Box around = box.Grown(kNear);
      return around.Meets({start, start}) && around.Meets({end, end});
    };
    line.isOnEdge = tree.Search(mayCover, [&](int edge) {
      const Vec from = flat(edges[edge]->points[0]), along = (flat(edges[edge]->points[1]) - from).Unit();
      return std::max(std::abs(Cross2(along, start - from)), std::abs(Cross2(along, end - from))) < kNear;
    });
  }
}

// ---- What makes walks short ----

Box FindBox(const TriangleMesh& mesh, const auto& points) {
  Box box;
  for (int point : points) box.Add(mesh.GetPoints()[point]);
  return box;
}

// Numbers the looks along each line, about one per cell. Steps of 3.2 and 0.4 cells round up to 4
// and 1, so `looks` becomes 0, 4, 5. A step without length still gets one look, which keeps the
// numbers rising and GetPoint from dividing by 0.
void MeasureLines(Scene& scene) {
  constexpr double kMostCells = 1e6;  // who sees more of a line sees a part of it only
  for (std::size_t i = 0; i < scene.lines.size(); ++i) {
    Scene::Line& line = scene.lines[i];
    // Counts the lines of one primitive from its first on, which works only when they stand next
    // to each other, hence after the sorting.
    if (i > 0 && scene.lines[i - 1].primitive == line.primitive)
      line.element = scene.lines[i - 1].element + 1;
    line.box = FindBox(scene.mesh, line.points);
    line.looks = {0};
    for (std::size_t k = 0; k + 1 < line.points.size(); ++k) {
      const Vec step = scene.mesh.GetPoints()[line.points[k + 1]] - scene.mesh.GetPoints()[line.points[k]];
      const double cells = std::min(std::ceil(std::max(std::abs(step.x), std::abs(step.y))), kMostCells);
      // One entry for each segment, null where no triangle edge runs, as along wires.
      line.edges.push_back(scene.mesh.FindEdge(line.points[k], line.points[k + 1]));
      line.looks.push_back(line.looks.back() + std::max(1, static_cast<int>(cells)));
    }
  }
}

// Gives runs of 256 triangles a common box, so that a walk can pass over a whole run at once. 600
// triangles make runs from 0, 256 and 512, the last with 88.
void MakeChunks(Scene& scene) {
  constexpr int kSize = 256;
  const std::vector<TriangleMesh::Triangle>& triangles = scene.mesh.GetTriangles();
  for (int first = 0, count = static_cast<int>(triangles.size()); first < count; first += kSize) {
    Scene::Chunk chunk{first, std::min(count, first + kSize), {}};
    for (int i = chunk.first; i < chunk.end; ++i) chunk.box.Add(FindBox(scene.mesh, triangles[i].corners));
    scene.chunks.push_back(chunk);
  }
}

}  // namespace

Vec RasterScene::GetPoint(const Line& line, double look) const {
  // The search leaves out the first and the last entry, so `next` always has a point before it and
  // the final look stays within the last segment. With looks 0, 4, 5, look 2 is halfway along the
  // first segment, 4 begins the second and 5 ends it.
  const std::size_t next =
      std::upper_bound(line.looks.begin() + 1, line.looks.end() - 1, look) - line.looks.begin();
  const Vec &from = mesh.GetPoints()[line.points[next - 1]], &to = mesh.GetPoints()[line.points[next]];
  const double at = (look - line.looks[next - 1]) / (line.looks[next] - line.looks[next - 1]);
  // The end is returned itself, since computing it could differ from the stored point by rounding.
  return at == 1 ? to : from + (to - from) * at;
}

std::unique_ptr<RasterScene> BuildRasterScene(std::vector<ShownPrimitive> primitives,
                                              std::vector<ClippingArea> areas, const Box& image,
                                              const RasterSceneOptions& options) {
  auto scene = std::make_unique<RasterScene>();
  scene->primitives = std::move(primitives);
  scene->areas = std::move(areas);
  for (std::vector<CutFace>* cuts : {&scene->cuts, &scene->skinCuts})
    *cuts = std::vector<CutFace>(scene->areas.begin(), scene->areas.end());
  // One for each primitive, and in place before the builder fills it by number.
  scene->roundFaces.resize(scene->primitives.size());
  SceneBuilder builder(*scene, image);
  for (int i = 0; i < static_cast<int>(scene->primitives.size()); ++i) builder.Add(i, options);
  // All triangles have to be in by now; the edges of the cut faces are asked for right after this.
  for (CutFace& cut : scene->cuts) cut.IndexSides();
  AddCutEdges(*scene);
  // Comes after the last triangle and before the first FindEdge. The steps that follow add lines
  // but no points or triangles, so the edges stay valid, also as pointers in the measured lines.
  scene->mesh.FindEdges();
  ClassifyLines(*scene, options.wires);
  FindOutlinesAlongEdges(*scene);
  // Needs the outlines along smooth edges to be lines already, or it would draw them again. The
  // removal after it needs both kinds together to judge what hangs together.
  AddOutlines(*scene);
  RemoveFalseOutlines(*scene);
  FindOutlinesOnEdges(*scene);
  // By primitive; within one its own line comes first.
  std::stable_sort(scene->lines.begin(), scene->lines.end(),
                   [](const Scene::Line& a, const Scene::Line& b) { return a.primitive < b.primitive; });
  MeasureLines(*scene);
  MakeChunks(*scene);
  for (const Vec& point : scene->mesh.GetPoints()) scene->box.Add(point);
  // Markers are not points of the mesh, so the box has to take them separately.
  for (const auto& [primitive, point] : scene->markers) scene->box.Add(point);
  return scene;
}

}  // namespace vek::hlr
