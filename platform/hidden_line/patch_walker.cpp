#include "platform/hidden_line/patch_walker.h"

namespace vek::hlr {

namespace {

// Of a cubic between two places: the weights of its values at both of them, then of its slopes there, for a
// value between them and for the slope.
struct CubicWeights {
  double value[4], slope[4];

  CubicWeights(double from, double to, double at) {
    double h = to - from, t = (at - from) / h, r = 1 - t;
    value[0] = r * r * (1 + 2 * t);
    value[1] = t * t * (1 + 2 * r);
    value[2] = h * t * r * r;
    value[3] = -h * t * t * r;
    slope[0] = -6 * t * r / h;
    slope[1] = -slope[0];
    slope[2] = r * (r - 2 * t);
    slope[3] = t * (t - 2 * r);
  }
};

// Mostly it is the one that was found last, or beside it.
int FindPosition(const std::vector<double>& lines, double at, int last) {
  const int end = static_cast<int>(lines.size()) - 1;
  if (last >= 0) {
    for (int near : {last, last + 1, last - 1})
      if (near >= 0 && near < end && lines[near] <= at && at < lines[near + 1]) return near;
  }
  return static_cast<int>(std::upper_bound(lines.begin() + 1, lines.end() - 1, at) - lines.begin()) - 1;
}

}  // namespace

Vec PatchWalker::Point::Follow(const Vec& step) const {
  const double uu = alongU * alongU, uv = alongU * alongV, vv = alongV * alongV, u = alongU * step,
               v = alongV * step, determinant = uu * vv - uv * uv;
  return determinant == 0 ? Vec() : Vec{u * vv - v * uv, v * uu - u * uv, 0} * (1 / determinant);
}

const PatchGrid::Corner& PatchWalker::GetCorner(int i, int j) {
  KnownCorner& known = corners_[i % 4][j % 4];
  if (known.i != i || known.j != j) known = {i, j, grid_.GetCorner(i, j)};
  return known.corner;
}

const PatchWalker::Patch& PatchWalker::GetPatch(int i, int j) {
  Patch& patch = patches_[i % 2][j % 2];
  if (patch.i == i && patch.j == j) return patch;
  patch.i = i;
  patch.j = j;
  for (int corner = 0; corner < 4; ++corner) {
    const PatchGrid::Corner& own = GetCorner(i + corner % 2, j + corner / 2);
    const Vec* numbers[] = {&own.point, &own.alongU, &own.alongV, &own.twist};
    for (int n = 0; n < 4; ++n) {
      patch.corners[corner][0][n] = Pair{numbers[n]->x, numbers[n]->x};
      patch.corners[corner][1][n] = Pair{numbers[n]->y, numbers[n]->y};
      patch.corners[corner][2][n] = Pair{numbers[n]->z, numbers[n]->z};
    }
  }
  return patch;
}

void PatchWalker::Evaluate(const Vec& parameters) {
  if (parameters.x == place_.x && parameters.y == place_.y) return;
  place_ = parameters;
  const std::vector<double>&us = grid_.GetUs(), &vs = grid_.GetVs();
  i_ = FindPosition(us, parameters.x, i_);
  j_ = FindPosition(vs, parameters.y, j_);
  const Patch& patch = GetPatch(i_, j_);
  const CubicWeights u(us[i_], us[i_ + 1], parameters.x), v(vs[j_], vs[j_ + 1], parameters.y);
  // Along u the value and the slope; across it one of them at a time.
  Pair ofU[4], values[4], slopes[4];
  for (int n = 0; n < 4; ++n) {
    ofU[n] = Pair{u.value[n], u.slope[n]};
    values[n] = Pair{v.value[n], v.value[n]};
    slopes[n] = Pair{v.slope[n], v.slope[n]};
  }
  Pair value[3], alongV[3];
  for (int axis = 0; axis < 3; ++axis) {
    value[axis] = alongV[axis] = Pair{};
    auto add = [&](int k, int l) {
      const Pair* own = patch.corners[k + 2 * l][axis];
      const Pair here = own[0] * ofU[k] + own[1] * ofU[k + 2], across = own[2] * ofU[k] + own[3] * ofU[k + 2];
      value[axis] += here * values[l] + across * values[l + 2];
      alongV[axis] += here * slopes[l] + across * slopes[l + 2];
    };
    add(0, 0);
    add(1, 0);
    add(0, 1);
    add(1, 1);
  }
  at_.point = {value[0][0], value[1][0], value[2][0]};
  at_.alongU = {value[0][1], value[1][1], value[2][1]};
  at_.alongV = {alongV[0][0], alongV[1][0], alongV[2][0]};
  at_.normal = at_.alongU ^ at_.alongV;
}

Vec PatchWalker::NormalAt(const Vec& parameters) {
  Evaluate(parameters);
  const double length = at_.normal.Length();
  if (length > kNoNormal) return at_.normal * (1 / length);
  // At a pole, where a side has no length, the normal is that of a point nearby on the way from the pole.
  const Vec inwards = (parameters_.Middle() - parameters) * 1e-6;
  const bool isAlongU = at_.alongU.Length() < at_.alongV.Length();
  Evaluate(parameters + (isAlongU ? Vec{0, inwards.y, 0} : Vec{inwards.x, 0, 0}));
  return at_.normal.Unit();
}

PatchBorder::End PatchBorder::Turned(const PatchGrid::Corner& corner, bool runsAlongU) {
  if (runsAlongU) return {corner.point, corner.alongU, corner.alongV, corner.twist};
  return {corner.point, corner.alongV, corner.alongU, corner.twist};
}

PatchBorder::PatchBorder(const PatchGrid& grid, PatchWalker& walker, int i, int j, int k, int l)
    : runsAlongU_(i != k),
      from_(runsAlongU_ ? grid.GetUs()[i] : grid.GetVs()[j]),
      to_(runsAlongU_ ? grid.GetUs()[k] : grid.GetVs()[l]),
      ends_{Turned(walker.GetCorner(i, j), runsAlongU_), Turned(walker.GetCorner(k, l), runsAlongU_)} {}

Vec PatchBorder::PointAt(const Vec& parameters) const {
  const CubicWeights weights(from_, to_, runsAlongU_ ? parameters.x : parameters.y);
  Vec point;
  for (int k : {0, 1})
    point = point + (ends_[k].point * weights.value[k] + ends_[k].along * weights.value[k + 2]);
  return point;
}

Vec PatchBorder::NormalAt(const Vec& parameters) const {
  const CubicWeights weights(from_, to_, runsAlongU_ ? parameters.x : parameters.y);
  Vec along, across;
  for (int k : {0, 1}) {
    const End& end = ends_[k];
    along = along + (end.point * weights.slope[k] + end.along * weights.slope[k + 2]);
    across = across + (end.across * weights.value[k] + end.twist * weights.value[k + 2]);
  }
  return runsAlongU_ ? along ^ across : across ^ along;
}

}  // namespace vek::hlr
