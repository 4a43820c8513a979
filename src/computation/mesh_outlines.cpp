#include "computation/mesh_outlines.h"

#include <memory>

#include "platform/polyhedral/body.h"

void MeshOutlines::BeginBody(const VekPolyBody* body, const VekMathTransformation& placement) {
  body_ = body;
  placement_ = placement;
  counts_.clear();
}

VekMathPoint2D MeshOutlines::CenterOf(const VekPolyFace& face) {
  auto [known, isNew] = centers_.try_emplace(&face);
  if (isNew) {
    VekMathVector sum;
    for (const VekPolyTriangle& triangle : face.GetTriangles())
      for (int corner : triangle) sum = sum + (body_->GetPoints()[corner] - VekMathPoint());
    known->second = VekMathPoint() + sum / (3.0 * face.GetTriangles().size());
  }
  double u = 0, v = 0;
  plane_.Project(placement_ * known->second, u, v);
  return {u, v};
}

int MeshOutlines::FindTag(const VekHLRResultBrowser& browser) {
  const VekPolyFace* face = browser.GetPolyFace();
  double* coordinates = nullptr;
  int count = 0;
  if (!face || !body_ || FAILED(browser.GetPoints2D(coordinates, count))) return 0;
  std::unique_ptr<double[]> xy(coordinates);
  bool isLeft = false;
  if (count > 1) {
    const VekMathPoint2D from(xy[0], xy[1]), to(xy[2], xy[3]);
    const VekMathVector2D along = to - from;
    const bool runsForward = std::pair(along.GetX(), along.GetY()) > std::pair(0.0, 0.0);
    isLeft = ((along ^ (CenterOf(*face) - from)) > 0) == runsForward;
  }
  return MakeTag(*face, 2 * counts_[{face->GetTag(), isLeft}]++ + isLeft);
}

int MeshOutlines::MakeTag(const VekPolyFace& face, unsigned number) {
  constexpr unsigned kSpread = 0x9E3779B9u;
  return static_cast<int>((face.GetTag() + number * kSpread) & 0x7FFFFFFF) | 1;
}
