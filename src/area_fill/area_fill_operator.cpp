#include "area_fill/area_fill_operator.h"

// ---- Loading ----

HRESULT VekDftZulAreaFillOperator::AreaSetHpt(const Vek3DRep* representation, const Vek4x4Matrix& matrix,
                                              const int& mode, int& index) {
  index = ++representations_;
  std::vector<TessellatedBody> shapes;
  if (HRESULT result = ReadBodies(representation, matrix, shapes); FAILED(result)) return result;
  const int first = index;
  for (std::size_t i = 0; i < shapes.size(); ++i)
    bodies_.push_back({std::move(shapes[i]), first, mode != kOther, box_});
  // The last one loaded comes next.
  if (mode == kFillEachAlone)
    for (std::size_t i = 1; i < shapes.size(); ++i)
      bodies_[bodies_.size() - i].representation = ++representations_;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetHptType(const int& index, const int& mode) {
  if (index < 1 || index > representations_ || (mode != kFill && mode != kOther)) return E_FAIL;
  for (Body& body : bodies_)
    if (body.representation == index) body.isFilled = mode == kFill;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaGetHptNumber(int& count) const {
  count = representations_;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetBoundingBox(const VekMathPoint& origin, const VekMathVector& x,
                                                      const VekMathVector& y, const VekMathVector& z) {
  if (!((x ^ y) * z > 0)) return E_UNEXPECTED;
  const VekMathVector edges[] = {x, y, z};
  box_ = std::make_shared<TrimmingBox>(origin, edges);
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetIndicationline(const VekMathPoint& point, const int& rank) {
  hasLine_ = true;
  linePoint_ = point;
  lineRank_ = rank;
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaSetInterferenceCompute(const int& isWanted) {
  findsCrossings_ = isWanted;
  return S_OK;
}

// ---- Computing ----

HRESULT VekDftZulAreaFillOperator::AreaSetViewMatrix(const Vek4x4Matrix& matrix) {
  moved_ = moved_ * matrix;
  return S_OK;
}

AreaScene VekDftZulAreaFillOperator::MakeScene(double tolerance) const {
  AreaScene scene(tolerance);
  for (const Body& body : bodies_)
    scene.Add(body.shape, moved_, body.isFilled ? AreaScene::kSurface : AreaScene::kEmpty, body.box.get());
  return scene;
}

HRESULT VekDftZulAreaFillOperator::ChooseBodies(int index) {
  if (hasLine_) {
    const auto met = MakeScene(tolerance_).FindFilledBodies({linePoint_.GetX(), linePoint_.GetY()});
    if (met.empty()) return E_FAIL;
    const bool isRank = lineRank_ >= 1 && lineRank_ <= static_cast<int>(met.size());
    const int chosen = met[isRank ? lineRank_ - 1 : 0].second;
    for (int i = 0; i < static_cast<int>(bodies_.size()); ++i) bodies_[i].isFilled = i == chosen;
  } else if (index > representations_) {
    return E_FAIL;
  } else if (index >= 1) {
    for (Body& body : bodies_) body.isFilled = body.representation == index;
  }
  return S_OK;
}

// Each hole is joined to what lies next to the left of its leftmost point, where it begins. That is the
// outline or a hole joined before.
static std::vector<VekMathPoint2D> JoinHoles(PlanarRegion area) {
  std::vector<VekMathPoint2D> polygon = std::move(area.outline);
  std::sort(area.holes.begin(), area.holes.end(), [](const auto& a, const auto& b) {
    return std::pair(a.front().GetX(), a.front().GetY()) < std::pair(b.front().GetX(), b.front().GetY());
  });
  for (std::vector<VekMathPoint2D>& hole : area.holes) {
    const VekMathPoint2D start = hole.front();
    double nearest = -VekMathInfinite;
    std::size_t after = polygon.size();
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const VekMathPoint2D &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
      const double fromA = a.GetY() - start.GetY(), fromB = b.GetY() - start.GetY();
      if ((fromA < 0) == (fromB < 0)) continue;
      const double x = a.GetX() + (b.GetX() - a.GetX()) * (fromA / (fromA - fromB));
      if (x <= start.GetX() && x > nearest) nearest = x, after = i;
    }
    if (after == polygon.size()) continue;
    const VekMathPoint2D end(nearest, start.GetY());
    hole.insert(hole.begin(), end);
    hole.insert(hole.end(), {start, end});
    polygon.insert(polygon.begin() + static_cast<std::ptrdiff_t>(after) + 1, hole.begin(), hole.end());
  }
  return polygon;
}

HRESULT VekDftZulAreaFillOperator::AreaComputeAreaFill(const Vek4x4Matrix& view, const int& index,
                                                       const int& moves) {
  constexpr double kLeastSag = 0.001, kUnknownSag = 0.2, kFinest = 0.01, kCoarsest = 0.2;
  result_.clear();
  double sag = 0;
  for (const Body& body : bodies_) sag = std::max(sag, body.shape.sag);
  tolerance_ = std::clamp(sag < kLeastSag ? kUnknownSag : sag, kFinest, kCoarsest);
  if (HRESULT result = ChooseBodies(index); FAILED(result)) return result;
  if (moves == 1) AreaSetViewMatrix(view);
  for (const PlanarRegion& area : MakeScene(tolerance_).FindAreas(findsCrossings_))
    result_.push_back({area.kind, JoinHoles(area)});
  std::stable_sort(result_.begin(), result_.end(),
                   [](const Area& a, const Area& b) { return a.kind > b.kind; });
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaGetResult(VekRawCollint& kinds, VekRawCollint& sizes,
                                                 VekListVal<VekMathPoint2D>& points) const {
  kinds.RemoveAll();
  sizes.RemoveAll();
  points.RemoveAll();
  for (const Area& area : result_) {
    kinds.Append(area.kind);
    sizes.Append(static_cast<int>(area.polygon.size()));
    for (const VekMathPoint2D& point : area.polygon) points.Append(point);
  }
  return S_OK;
}

HRESULT VekDftZulAreaFillOperator::AreaReset2DData(const int& movesBack) {
  result_.clear();
  if (movesBack == 1) moved_ = Vek4x4Matrix();
  return S_OK;
}
