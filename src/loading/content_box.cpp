/*
 * Gathers the box of a view's content from bodies and pictures while measuring as little as
 * possible. Bodies whose box doesn't grow by their placement are added at once; the others wait in
 * turnedBodies_ until AddTurnedBodies, which is best called when everything else is in. Pictures
 * are measured by drawing them into one render that is kept for the next.
 */
#include "loading/content_box.h"

#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "platform/geometry/measures.h"

VekMathBox PlaceBox(const VekMathBox& box, const VekMathTransformation& placement) {
  VekMathBox placed;
  // All eight corners, since after a turn any of them can be the outermost. An empty box stays
  // empty.
  if (!box.IsEmpty())
    for (int corner = 0; corner < 8; ++corner) placed.AddPoint(placement * box.GetCorner(corner));
  return placed;
}

// ---- Bodies ----

void ContentBox::AddBody(const VekBody_var& body, const VekMathTransformation& placement) {
  constexpr double kRounding = 1e-9;
  VekMathBox box;
  body->GetBoundingBox(box);
  const VekMathBox placed = PlaceBox(box, placement);
  // Shifts and quarter turns keep the diagonal and the box stays tight. A flat square of side 10
  // turned by 45 degrees goes from a diagonal of 14.1 to 20 and has to wait.
  if (placed.GetDiagonal() > box.GetDiagonal() * (1 + kRounding))
    turnedBodies_.push_back({body, placement, placed});
  else
    box_.AddBox(placed);
}

void ContentBox::AddTurnedBodies() {
  // Thousands of equal ones may be turned alike: each by itself, as if it stood at the origin.
  std::map<std::pair<VekBody*, std::array<double, 9>>, VekMathBox> measured;
  // The list is taken out, so a second call doesn't add them again; it lives until the loop ends,
  // which keeps the bodies in the keys valid.
  for (const TurnedBody& turned : std::exchange(turnedBodies_, {})) {
    VekMathBox all = box_;
    all.AddBox(turned.box);
    // If even the box that is too large adds nothing, the exact one can't either, and the costly
    // measuring is saved.
    if (all.GetDiagonal() == box_.GetDiagonal()) continue;
    std::array<double, 9> turn;
    turned.placement.GetCoef(turn.data(), 9);
    const auto [known, isNew] = measured.try_emplace({turned.body.Get(), turn});
    // Measured with the turn but without the shift. The shift is applied afterwards and keeps the
    // box tight, so equal bodies turned alike share one measurement.
    if (isNew) known->second = VekMeasureInPlace(*turned.body, {turned.placement.GetMatrix(), {}});
    box_.AddBox(PlaceBox(known->second, VekMathTransformation(turned.placement.GetVector())));
  }
}

// ---- Pictures ----

// Planes and the like reach out of the box that can be measured: their sphere tells what is seen of them.
static VekMathBox BoxOfSphere(VekRep* rep) {
  auto* shown = dynamic_cast<Vek3DRep*>(rep);
  const Vek3DBoundingSphere sphere = shown ? shown->GetBoundingElement() : Vek3DBoundingSphere();
  if (!sphere.IsValid()) return {};
  // The cube around the sphere: radius 5 around the origin gives -5 to 5 on each axis.
  const VekMathVector reach(sphere.GetRadius(), sphere.GetRadius(), sphere.GetRadius());
  return {sphere.GetCenter() - reach, sphere.GetCenter() + reach};
}

static bool IsMeasurable(const VekMathPoint& corner) {
  constexpr double kMeasurable = 0.999 * VekMathInfinite;
  return std::max({std::abs(corner.GetX()), std::abs(corner.GetY()), std::abs(corner.GetZ())}) < kMeasurable;
}

std::optional<VekMathBox> ContentBox::Measure(VekRep* picture) {
  if (!picture) return std::nullopt;
  if (!render_) {
    // Made once, with the filters the view has at that moment; later changes of acceptsWires or
    // acceptsPoints would not reach it.
    support_ = new VekSupport(100, 100);
    render_ = new Vek3DBoundingBoxRender(support_, Vek4x4Matrix());
    if (!view_.acceptsPoints) render_->DisableMarkerElements();
    if (!view_.acceptsWires) render_->DisableLineicElements();
  }
  picture->Draw(*render_, 1);
  VekMathBox box = render_->GetBox();
  // The render is used again, and without this the next picture would also get the box of this
  // one.
  render_->Reset();
  if (box.IsEmpty()) return std::nullopt;
  if (!IsMeasurable(box.GetLow()) || !IsMeasurable(box.GetHigh())) box = BoxOfSphere(picture);
  return box.IsEmpty() ? std::nullopt : std::optional(box);
}
