/*
 * Turns loaded bodies into flat polygons, each with a kind that tells what is seen there. Bodies
 * and boxes are stored with the moves so far taken out, so that one matrix, applied when a scene
 * is built, places them all. A computation sets the tolerance, chooses what is filled, adds its
 * own move, builds a fresh scene and stores the regions with their holes joined in; reading then
 * simplifies them with that same tolerance. The choice of filled bodies and the moves outlast a
 * computation and so shape the next one.
 */
#include "area_fill/area_fill_operator.h"

#include <ranges>

#include "area_fill/area_scene.h"
#include "area_fill/line_network.h"
#include "platform/math/polygons.h"

// Literals side by side become one, so the name must be a literal too.
#define STEP(name) "VekDftZulAreaFillOperator::" name

static std::ostream& operator<<(std::ostream& out, const VekMathPoint& p) {
  return out << "( " << p.GetX() << " , " << p.GetY() << " , " << p.GetZ() << " )";
}
static std::ostream& operator<<(std::ostream& out, const VekMathVector& v) {
  return out << "( " << v.GetX() << " , " << v.GetY() << " , " << v.GetZ() << " )";
}

// Bodies that share a representation number are switched together. The box is the one in force
// when the body was loaded, null when there was none.
struct VekDftZulAreaFillOperator::Body {
  TessellatedBody shape;
  int representation;
  bool isFilled;
  std::shared_ptr<const TrimmingBox> box;
};
// The polygon already contains its holes, so one list of points is enough.
struct VekDftZulAreaFillOperator::Area {
  int kind;
  std::vector<VekMathPoint2D> polygon;
};

// These stand here because the vectors need the whole of Body and Area, which the header only
// declares.
VekDftZulAreaFillOperator::VekDftZulAreaFillOperator() = default;
VekDftZulAreaFillOperator::VekDftZulAreaFillOperator(const VekDftZulAreaFillOperator&) = default;
VekDftZulAreaFillOperator& VekDftZulAreaFillOperator::operator=(const VekDftZulAreaFillOperator&) = default;
VekDftZulAreaFillOperator::~VekDftZulAreaFillOperator() {
  AreaTraces::Print(traces_.replay > 0, "}\n\n");
  AreaTraces::Print(traces_.steps > 0, "\n\n ========== DELETE OF AN AREAFILL OPERATOR ==========\n\n");
}

// The values go by position: two of them swapped would still compile and switch the wrong traces.
HRESULT VekDftZulAreaFillOperator::AreaSetDebugTraces(const int& replay, const int& result, const int& steps,
                                                      const int& checks, const int& in3D, const int& split,
                                                      const int& dumps, const int& errors) {
  traces_ = {replay, result, steps, checks, in3D, split, dumps, errors};
  return S_OK;
}

// ---- Loading ----

HRESULT VekDftZulAreaFillOperator::AreaSetHpt(const Vek3DRep* representation, const Vek4x4Matrix& matrix,
                                              const int& mode, int& index) {
  traces_.Enter(STEP("AreaSetHpt"));
  // The number is taken before loading, so a load that fails still leaves a representation, one
  // without bodies.
  index = ++representations_;
  std::vector<TessellatedBody> shapes;
  // The inverse takes out the moves so far; MakeScene applies them to every body again, and the
  // new one ends up where its matrix puts it.
  const HRESULT result = AreaLoad3DStructure(representation, matrix * moved_.Inverse(), shapes);
  AreaTraces::Print(traces_.in3D > 0, "    Bodies: ", shapes.size());
  if (FAILED(result)) return traces_.Leave(STEP("AreaSetHpt"), result);
  const int first = index;
  // With kFillEachAlone, three bodies and the number 5, all start with 5; then the last one gets 6
  // and the middle one 7. The caller is told 5.
  for (std::size_t i = 0; i < shapes.size(); ++i)
    bodies_.push_back({std::move(shapes[i]), first, mode != kOther, box_});
  // The last one loaded comes next.
  if (mode == kFillEachAlone)
    for (std::size_t i = 1; i < shapes.size(); ++i)
      bodies_[bodies_.size() - i].representation = ++representations_;
  return traces_.Leave(STEP("AreaSetHpt"));
}

// Numbers count from 1. kFillEachAlone is refused, as it only makes sense while numbers are given
// out.
HRESULT VekDftZulAreaFillOperator::AreaSetHptType(const int& index, const int& mode) {
  AreaTraces::Print(traces_.replay > 0, "hr = AreaOperator.AreaSetHptType( ", index, " , ", mode, " );");
  if (index < 1 || index > representations_ || (mode != kFill && mode != kOther)) return E_FAIL;
  for (Body& body : bodies_)
    if (body.representation == index) body.isFilled = mode == kFill;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaGetHptNumber(int& count) const {
  count = representations_;
  AreaTraces::Print(traces_.replay > 0, "hr = AreaOperator.AreaGetHptNumber( ", count, " );");
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetBoundingBox(const VekMathPoint& origin, const VekMathVector& x,
                                                      const VekMathVector& y, const VekMathVector& z) {
  AreaTraces::Print(traces_.replay > 0, "if(SUCCEEDED(hr))\n{\nVekMathPoint Origin", origin,
                    ";\nVekMathVector VX", x, ";\nVekMathVector VY", y, ";\nVekMathVector VZ", z,
                    ";\nhr = AreaOperator.AreaSetBoundingBox(Origin, VX, VY, VZ);\n}");
  // A NaN in the vectors makes the product NaN and the comparison false, so such a box is refused
  // as well.
  const bool turnsRight = (x ^ y) * z > 0 && std::isfinite(origin.SquareDistanceTo({}));
  AreaTraces::Print(!turnsRight && traces_.errors > 0, "ERROR invalid box definition");
  constexpr double kNoRoom = 1e-9;
  const VekMathVector edges[] = {x, y, z}, none[] = {{kNoRoom, 0, 0}, {0, kNoRoom, 0}, {0, 0, kNoRoom}};
  // A new box is made instead of changing the old one, because bodies loaded earlier share that
  // one and stay trimmed by it. Like them, it is kept without the moves so far.
  if (turnsRight)
    box_ = std::make_shared<TrimmingBox>(TrimmingBox(origin, edges).Moved(moved_.Inverse()));
  else if (!box_)
    box_ = std::make_shared<TrimmingBox>(VekMathPoint(), none);
  if (!turnsRight) return E_UNEXPECTED;
  for (int plane = 0; plane < TrimmingBox::kPlanes; ++plane)
    AreaTraces::Print(traces_.in3D > 0, " Plane ", plane, " Pt", box_->points[plane], " Dir",
                      box_->normals[plane]);
  return S_OK;
}

// The line stays in force for later computations, where it goes before any index; AreaReset2DData
// does not take it away.
HRESULT VekDftZulAreaFillOperator::AreaSetIndicationline(const VekMathPoint& point, const int& rank) {
  AreaTraces::Print(traces_.replay > 0, "if(SUCCEEDED(hr))\n{\nVekMathPoint SelectionPoint", point,
                    ";\nhr = AreaOperator.AreaSetIndicationline(SelectionPoint, ", rank, " );\n}");
  hasLine_ = true;
  linePoint_ = point;
  lineRank_ = rank;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetInterferenceCompute(const int& isWanted) {
  AreaTraces::Print(traces_.replay > 0, "hr = AreaOperator.AreaSetInterferenceCompute( ", isWanted, " );");
  findsCrossings_ = isWanted;
  return S_OK;
}

// ---- Computing ----

HRESULT VekDftZulAreaFillOperator::AreaSetViewMatrix(const Vek4x4Matrix& matrix) {
  VekMathVector x, y, z;
  VekMathPoint origin;
  matrix.GetComponents(x, y, z, origin);
  // All terms are squares, so nothing cancels out: one infinite or NaN component is enough to make
  // the sum not finite.
  const double size = x.SquareNorm() + y.SquareNorm() + z.SquareNorm() + origin.SquareDistanceTo({});
  if (!std::isfinite(size)) return E_INVALIDARG;
  moved_ = moved_ * matrix;
  return S_OK;
}

// Bodies that are not filled go in too, since they can hide filled ones. The address of the box
// tells the scene which bodies share one.
AreaScene VekDftZulAreaFillOperator::MakeScene(double tolerance) const {
  AreaScene scene(tolerance, traces_);
  for (const Body& body : bodies_)
    scene.Add(body.shape, moved_, body.isFilled ? AreaScene::kSurface : AreaScene::kEmpty, body.box.get());
  return scene;
}

// The choice is written into the bodies and stays there. An index below 1 without a line leaves
// the flags as they are. Only bodies filled so far can be met by the line, so after a first choice
// the later ones find that body or fail.
HRESULT VekDftZulAreaFillOperator::ChooseBodies(int index) {
  if (hasLine_) {
    const auto met = MakeScene(tolerance_).FindFilledBodies({linePoint_.GetX(), linePoint_.GetY()});
    AreaTraces::Print(met.empty() && traces_.errors > 0, " ERROR selection line does not intersect any body");
    if (met.empty()) return E_FAIL;
    // A rank out of range falls back to the nearest body: of three met, rank 2 takes met[1], while
    // 0 or 5 takes met[0].
    const bool isRank = lineRank_ >= 1 && lineRank_ <= static_cast<int>(met.size());
    const int chosen = met[isRank ? lineRank_ - 1 : 0].second;
    for (int i = 0; i < static_cast<int>(bodies_.size()); ++i) bodies_[i].isFilled = i == chosen;
  } else if (index > representations_) {
    AreaTraces::Print(traces_.errors > 0, " ERROR invalid initial Hpt index");
    return E_FAIL;
  } else if (index >= 1) {
    for (Body& body : bodies_) body.isFilled = body.representation == index;
  }
  return S_OK;
}

namespace {

using Loops = std::vector<std::vector<VekMathPoint2D>>;

// Where a line leads from a loop to the start of another one.
struct Bridge {
  int loop, side;  // from the point of this number to the next one
  double along;    // that far from it
  VekMathPoint2D end;
  int hole;
  // The order in which a walk passes the bridges: by loop, then by side, then by distance from
  // where the side starts.
  auto GetPlace() const { return std::tuple(loop, side, along); }
};

// Each hole is joined to what lies next to the left of its leftmost point, where it begins. That is the
// outline or a hole that begins farther to the left, and so comes before it.
std::vector<Bridge> FindBridges(const Loops& loops) {
  // Sides and boxes run in parallel, so that an index from the tree leads back to loop and side.
  std::vector<std::pair<int, int>> sides;
  std::vector<vek::hlr::Box> boxes;
  for (int loop = 0; loop < static_cast<int>(loops.size()); ++loop)
    for (int side = 0; side < static_cast<int>(loops[loop].size()); ++side) {
      sides.emplace_back(loop, side);
      boxes.push_back(MakeBox(loops[loop][side], loops[loop][(side + 1) % loops[loop].size()]));
    }
  const vek::hlr::BoxTree tree(boxes);
  std::vector<Bridge> bridges;
  for (int hole = 1; hole < static_cast<int>(loops.size()); ++hole) {
    const VekMathPoint2D start = loops[hole].front();
    // Minus infinity lets the first hit win. If the loop stays -1, nothing lies to the left and
    // the hole gets no bridge.
    Bridge nearest{-1, 0, 0, {-VekMathInfinite, start.GetY()}, hole};
    // The end moves to the right with each better hit, so the first test turns down more and more
    // boxes. The second one answers false to keep the search going.
    tree.Search(
        [&](const vek::hlr::Box& box) {
          return box.low.y <= start.GetY() && box.high.y >= start.GetY() && box.low.x <= start.GetX() &&
                 box.high.x >= nearest.end.GetX();
        },
        [&](int index) {
          const auto& [loop, side] = sides[index];
          const VekMathPoint2D &a = loops[loop][side], &b = loops[loop][(side + 1) % loops[loop].size()];
          const double fromA = a.GetY() - start.GetY(), fromB = b.GetY() - start.GetY();
          // Zero counts as not negative. Level sides are skipped by this, and the division below
          // never meets a zero, since the two distances differ in sign.
          if (loop >= hole || (fromA < 0) == (fromB < 0)) return false;
          // From a = (0, 0) to b = (2, 4) with the start at y = 1, the distances are -1 and 3, the
          // share is 0.25 and the end is (0.5, 1).
          const VekMathPoint2D end(a.GetX() + (b.GetX() - a.GetX()) * (fromA / (fromA - fromB)),
                                   start.GetY());
          if (end.GetX() <= start.GetX() && end.GetX() > nearest.end.GetX())
            nearest = {loop, side, a.DistanceTo(end), end, hole};
          return false;
        });
    if (nearest.loop >= 0) bridges.push_back(nearest);
  }
  std::sort(bridges.begin(), bridges.end(),
            [](const Bridge& a, const Bridge& b) { return a.GetPlace() < b.GetPlace(); });
  return bridges;
}

// One walk around the outline, and around each hole on the way.
std::vector<VekMathPoint2D> AreaAttachInternalLoops(const PlanarRegion& area) {
  Loops loops = area.holes;
  // This order gives a hole a higher number than whatever it can be joined to, which FindBridges
  // relies on when it skips loops from the hole's own number on.
  std::sort(loops.begin(), loops.end(), [](const auto& a, const auto& b) {
    return std::pair(a.front().GetX(), a.front().GetY()) < std::pair(b.front().GetX(), b.front().GetY());
  });
  loops.insert(loops.begin(), area.outline);
  const std::vector<Bridge> bridges = FindBridges(loops);
  // The side is the number of the point put out last, -1 before the first; next is the first
  // bridge of this loop not yet taken.
  struct Walk {
    int loop, side;
    std::vector<Bridge>::const_iterator next;
    VekMathPoint2D cameFrom;
  };
  // The search by halves works because the bridges are sorted by loop before anything else.
  auto enter = [&](int loop, const VekMathPoint2D& from) {
    return Walk{loop, -1,
                std::partition_point(bridges.begin(), bridges.end(),
                                     [=](const Bridge& bridge) { return bridge.loop < loop; }),
                from};
  };
  std::vector<VekMathPoint2D> polygon;
  std::vector<Walk> walks = {enter(0, {})};
  while (!walks.empty()) {
    Walk& walk = walks.back();
    const std::vector<VekMathPoint2D>& loop = loops[walk.loop];
    // Bridges are looked for before the next point, so those on a side come after its first point
    // and before its second, several of them in order of distance.
    if (walk.next != bridges.end() && walk.next->loop == walk.loop && walk.next->side == walk.side) {
      // The bridge is stepped over before the push below, which may move the walks in memory and
      // leave the reference to this one dangling.
      const Bridge& bridge = *walk.next++;
      polygon.push_back(bridge.end);
      walks.push_back(enter(bridge.hole, bridge.end));
    } else if (++walk.side < static_cast<int>(loop.size())) {
      polygon.push_back(loop[walk.side]);
    } else {
      // A hole closes at its first point and goes back over its bridge. A square P0 to P3 with a
      // triangle h0 to h2 joined at E on the last side gives P0 P1 P2 P3 E h0 h1 h2 h0 E.
      if (walk.loop > 0) polygon.insert(polygon.end(), {loop.front(), walk.cameFrom});
      walks.pop_back();
    }
  }
  return polygon;
}

}  // namespace

// The old result goes first, so a failure leaves none. The tolerance must be set before
// ChooseBodies, which builds a scene with it.
HRESULT VekDftZulAreaFillOperator::AreaComputeAreaFill(const Vek4x4Matrix& view, const int& index,
                                                       const int& moves) {
  constexpr double kLeastSag = 0.001, kUnknownSag = 0.2, kFinest = 0.01, kCoarsest = 0.2;
  traces_.Enter(STEP("AreaComputeAreaFill"));
  result_.clear();
  double sag = 0;
  for (const Body& body : bodies_) sag = std::max(sag, body.shape.sag);
  // A sag this small counts as not known: 0.0005 becomes 0.2, while 0.005 is only raised to 0.01
  // below.
  if (sag < kLeastSag) sag = kUnknownSag;
  AreaTraces::Print(traces_.dumps > 0, " *********** Sag Estimation ", sag);
  tolerance_ = std::clamp(sag, kFinest, kCoarsest);
  if (HRESULT result = ChooseBodies(index); FAILED(result))
    return traces_.Leave(STEP("AreaComputeAreaFill"), result);
  // The move comes after the choice, so the point of the selection line is taken among the bodies
  // as they stood before this view.
  if (HRESULT result = moves == 1 ? AreaSetViewMatrix(view) : S_OK; FAILED(result))
    return traces_.Leave(STEP("AreaComputeAreaFill"), result);
  for (const PlanarRegion& area : MakeScene(tolerance_).FindAreas(findsCrossings_))
    result_.push_back({area.kind, AreaAttachInternalLoops(area)});
  // Planes of the box come first, hidden areas last; being stable, the sort keeps the scene's
  // order within a kind.
  std::stable_sort(result_.begin(), result_.end(),
                   [](const Area& a, const Area& b) { return a.kind > b.kind; });
  AreaTraces::Print(result_.empty() && traces_.steps > 0, " Empty geometry to relimit ");
  return traces_.Leave(STEP("AreaComputeAreaFill"));
}

// ---- The result ----

// Without points that lie on another one or bend nothing.
static std::vector<VekMathPoint2D> Simplify(const std::vector<VekMathPoint2D>& polygon, double tolerance) {
  constexpr double kStraight = 0.05;  // of the tolerance
  std::vector<VekMathPoint2D> kept;
  for (const VekMathPoint2D& point : polygon) {
    // The distance is taken from the last point kept, not the last one read, so many small steps
    // still add up: in steps of 0.4 tolerances the third one is kept.
    if (!kept.empty() && point.DistanceTo(kept.back()) <= tolerance) continue;
    if (kept.size() > 1) {
      const VekMathPoint2D& start = kept[kept.size() - 2];
      const VekMathVector2D along = (kept.back() - start).Normalized();
      // The direction has length 1, so the product is the distance from the line: with a tolerance
      // of 0.2, less than 0.01 counts as straight.
      if (std::abs(along ^ (point - start)) < kStraight * tolerance) {
        // The end is put onto the old line instead of taking the point itself, so the direction
        // can't creep round a gentle curve.
        kept.back() = start + along * (along * (point - start));
        continue;
      }
    }
    kept.push_back(point);
  }
  return kept;
}

// The lists are replaced, not extended. Sizes tell which points belong to which area: after sizes
// 4 and 10, the second area has points 5 to 14.
HRESULT VekDftZulAreaFillOperator::AreaGetResult(VekRawCollint& kinds, VekRawCollint& sizes,
                                                 VekListVal<VekMathPoint2D>& points) const {
  kinds.RemoveAll();
  sizes.RemoveAll();
  points.RemoveAll();
  AreaTraces::Print(result_.empty() && traces_.result > 0, " Empty result ");
  for (const Area& area : result_) {
    const std::vector<VekMathPoint2D> polygon = Simplify(area.polygon, tolerance_);
    kinds.Append(area.kind);
    sizes.Append(static_cast<int>(polygon.size()));
    for (const VekMathPoint2D& point : polygon) points.Append(point);
  }
  return S_OK;
}

// The lists count from 1, and the first `offset` values are passed over.
template <class Values>
static void PrintAsCode(const char* name, const Values& values, int offset, int count) {
  std::cout << name << "[" << count << "] = { ";
  for (int i = 1; i <= count; ++i) std::cout << (i > 1 ? " , " : "") << values[offset + i];
  std::cout << " };" << std::endl;
}

HRESULT VekDftZulAreaFillOperator::AreaGetResultAndCompare(const int& prints, const int& writesReference,
                                                           const int* referenceKinds,
                                                           const double* referenceAreas, const int& offset,
                                                           VekRawCollint& kinds, VekRawColldouble& areas,
                                                           int& count) const {
  constexpr double kSame = 0.01;
  VekRawCollint found, sizes;
  VekListValVekMathPoint2D points;
  AreaGetResult(found, sizes, points);
  count = found.Size();
  // Both lists must hold exactly what earlier calls appended, or the references would be matched
  // with the wrong areas.
  if (offset < 0 || kinds.Size() != offset || areas.Size() != offset) return E_INVALIDARG;
  AreaTraces::Print(prints == 1, "\n\n ************ FINAL RESULT *************");
  // First is the number of the area's first point: with sizes 4 and 3 it goes from 1 to 5.
  for (int i = 1, first = 1; i <= count; first += sizes[i++]) {
    const auto start = points.begin() + first - 1;
    kinds.Append(found[i]);
    areas.Append(VekGetArea(std::ranges::subrange(start, start + sizes[i])));
    AreaTraces::Print(prints == 1, " Face n: ", i, " vis: ", found[i]);
    for (int k = first; k < first + sizes[i]; ++k)
      AreaTraces::Print(prints == 1, "          iSom: ", k, "  x:", points[k].GetX(),
                        "     y:", points[k].GetY());
  }
  if (writesReference >= 1 && count) {
    PrintAsCode("int RefVis", kinds, offset, count);
    PrintAsCode("double RefArea", areas, offset, count);
  }
  // Without references the call succeeds only when values were to be printed or there is nothing
  // to compare. The new values are in the lists either way.
  if (!referenceKinds || !referenceAreas) return writesReference >= 1 || !count ? S_OK : E_INVALIDARG;
  int differing = 0;
  // The references count from 0, the lists from 1.
  for (int i = offset; i < offset + count; ++i) {
    const int kind = kinds[i + 1];
    const double area = areas[i + 1];
    // The way round does not count, only the size: an area of 200 matches references from 198 to
    // 202.
    const bool isSame = kind == referenceKinds[i] &&
                        std::abs(std::abs(referenceAreas[i]) - std::abs(area)) <= kSame * std::abs(area);
    differing += !isSame;
    if (isSame)
      AreaTraces::Print(true, " validation OK for element ", i - offset + 1, "   visibility ", kind,
                        "   area ", area);
    else
      AreaTraces::Print(true, " ERROR element different from its reference ", i - offset + 1, "   visib ",
                        kind, " ref vis ", referenceKinds[i], "\n   area ", area, " ref area ",
                        referenceAreas[i]);
  }
  return writesReference == 0 && differing ? E_FAIL : S_OK;
}

// Since bodies and boxes are stored without moves, an identity matrix is enough to bring them
// back. What is filled stays filled.
HRESULT VekDftZulAreaFillOperator::AreaReset2DData(const int& movesBack) {
  AreaTraces::Print(traces_.replay > 0, "if(SUCCEEDED(hr)) hr = AreaOperator.AreaReset2DData( ", movesBack,
                    " );");
  result_.clear();
  if (movesBack == 1) moved_ = Vek4x4Matrix();
  return S_OK;
}
