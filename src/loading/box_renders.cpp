/*
 * Measures graphics by letting them be drawn into renders that collect boxes from the points they
 * receive. One render projects each placed point on a single plane at once; the other keeps a box
 * for each set of parallel axes and converts it to a plane only when asked. In both, PushMatrix
 * makes a copy with empty boxes for a group with a matrix, and PopMatrix adds what the copy
 * measured to the render around it. Planes and limits must be set before drawing, as earlier
 * points are not kept.
 */
#include "loading/box_renders.h"

VEK_EXTENSION(Vek2DBoundingBoxRender, VekStandalone, VekNull)
VEK_EXTENSION(Vek2DMultiPlaneBBRender, VekStandalone, VekNull)

static VekMathPoint Place(const Vek4x4Matrix& matrix, const float point[3]) {
  return matrix * VekMathPoint(point[0], point[1], point[2]);
}
// The matrix of the group that is drawn now, below what was there before.
static Vek4x4Matrix MatrixBelow(Vek3DBagRep* bag, const Vek4x4Matrix& matrix) {
  return bag && bag->GetMatrix() ? *bag->GetMatrix() * matrix : matrix;
}

// ---- One plane ----

void Vek2DBoundingBoxRender::ReInitialize(const VekMathPlane& plane) {
  // Only the measured plane box and its count are reset; limit_ and the squares from
  // Set2DBoxLimits remain in force.
  plane_ = plane;
  box_.SetEmpty();
  count_ = 0;
}

void Vek2DBoundingBoxRender::Set2DBoxLimits(const VekMathPointf& center, float halfSize,
                                            const VekMathPlane& plane) {
  // A centre that projects to (10, 20) with half size 5 lets u from 5 to 15 and v from 15 to 25
  // count. Squares are joined to one box, so what lies between two of them counts as well.
  double u = 0, v = 0;
  plane.Project(center, u, v);
  // Without any square the optional stays unset, which means no restriction. An empty box in it
  // would let nothing through.
  if (!limits_) limits_.emplace();
  limits_->AddBox({{u - halfSize, v - halfSize}, {u + halfSize, v + halfSize}});
}

Vek3DBoundingSphere Vek2DBoundingBoxRender::GetEquivalent3DBoundingSphere(const VekMathPlane& plane,
                                                                          const VekMathBox2D& box) {
  constexpr double kMargin = 1.05;
  // The shorter side decides the radius: a box of 210 by 105 gives 105 / 2 / 1.05 = 50, around the
  // middle of the box.
  const double width = box.GetXMax() - box.GetXMin(), height = box.GetYMax() - box.GetYMin();
  return {plane.Eval((box.GetXMin() + box.GetXMax()) / 2, (box.GetYMin() + box.GetYMax()) / 2),
          static_cast<float>(std::min(width, height) / 2 / kMargin)};
}

void Vek2DBoundingBoxRender::Project(const float point[3]) {
  // The limits apply to the point after it was placed in space, not to the coordinates it is drawn
  // with.
  const VekMathPoint placed = Place(matrix_, point);
  for (double coordinate : {placed.GetX(), placed.GetY(), placed.GetZ()})
    if (std::abs(coordinate) >= limit_) return;
  double u = 0, v = 0;
  plane_.Project(placed, u, v);
  // A point outside the squares is dropped before the box and the count see it, so count_ of 0 can
  // also mean that all of it lay elsewhere.
  if (limits_ && !limits_->Contains({u, v})) return;
  box_.AddPoint({u, v});
  ++count_;
}
// Points arrive here or in EvaluateAsNewExtremityPoint, so both must project, or the plane box
// would lack some. The base comes first and gets the point even where Project drops it.
void Vek2DBoundingBoxRender::InitializeExtremities(const float point[3]) {
  Vek3DBoundingBoxRender::InitializeExtremities(point);
  Project(point);
}
void Vek2DBoundingBoxRender::EvaluateAsNewExtremityPoint(const float point[3]) {
  Vek3DBoundingBoxRender::EvaluateAsNewExtremityPoint(point);
  Project(point);
}

VekRender* Vek2DBoundingBoxRender::PushMatrix() {
  auto* pushed = new Vek2DBoundingBoxRender(*this);
  // The copy starts with nothing measured in space or on the plane, but keeps the plane and the
  // limits. Its own boxes then hold just this group.
  pushed->empty_ = true;
  pushed->box_.SetEmpty();
  pushed->matrix_ = MatrixBelow(GetCurrentBag(), matrix_);
  // Lets DrawRepresentation compare the bodies of the group with what was measured before it. This
  // render must therefore outlive the pushed one.
  pushed->outer_ = this;
  return pushed;
}
void Vek2DBoundingBoxRender::PopMatrix(VekRender* pushed) {
  // Read before the base gets the pushed render, so that it doesn't matter what the base does with
  // it then.
  if (auto* measured = dynamic_cast<Vek2DBoundingBoxRender*>(pushed)) box_.AddBox(measured->box_);
  Vek3DBoundingBoxRender::PopMatrix(pushed);
}

// The point must lie in both the box in space and the box on the plane. While nothing has been
// measured in space the answer is no, so nothing is skipped for lack of a box.
bool Vek2DBoundingBoxRender::IsAround(const VekMathPoint& point) const {
  const double xyz[] = {point.GetX(), point.GetY(), point.GetZ()};
  for (int i = 0; i < 3; ++i)
    if (empty_ || xyz[i] < low_[i] || xyz[i] > high_[i]) return false;
  double u = 0, v = 0;
  plane_.Project(point, u, v);
  return box_.Contains({u, v});
}

// Of thousands of bodies few reach beyond what was measured before.
void Vek2DBoundingBoxRender::DrawRepresentation(VekRep& rep) {
  const auto* body = outer_ ? dynamic_cast<Vek3DLeafRep*>(&rep) : nullptr;
  const VekMathBox box = body ? body->GetBox() : VekMathBox();
  int inside = 0;
  // With all eight corners inside boxes that have no hollows, the content between them can't
  // enlarge either box, and drawing it is saved. An empty box leaves the sum at 0 and the
  // representation is drawn. At the outermost level outer_ is null, but then `box` is empty too.
  for (int i = 0; i < 8 && !box.IsEmpty(); ++i) inside += outer_->IsAround(matrix_ * box.GetCorner(i));
  if (inside < 8) Vek3DBoundingBoxRender::DrawRepresentation(rep);
}

// ---- Several planes ----

int Vek2DMultiPlaneBBRender::AddPlane(const VekMathPlane& plane) {
  // Order and sense of the axes don't matter: planes along XY and XZ both have axes parallel to X,
  // Y and Z and so share one orientation, whatever their origins.
  const VekMathDirection axes[] = {plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal()};
  auto isSame = [&](const Orientation& known) {
    return std::all_of(std::begin(axes), std::end(axes), [&](const VekMathDirection& axis) {
      return std::any_of(std::begin(known.axes), std::end(known.axes),
                         [&](const VekMathDirection& other) { return axis.IsParallel(other); });
    });
  };
  auto found = std::find_if(orientations_.begin(), orientations_.end(), isSame);
  if (found == orientations_.end())
    found = orientations_.insert(found, {{axes[0], axes[1], axes[2]}, {}, nullptr});
  // The orientation is kept as an index, because a later insertion may move the elements of the
  // vector.
  planes_.push_back({plane, static_cast<int>(found - orientations_.begin())});
  return static_cast<int>(planes_.size()) - 1;
}

// Axes are at most exchanged or reversed, so two opposite corners make the whole box.
VekMathBox Vek2DMultiPlaneBBRender::Convert(const Plane& plane, const VekMathBox& box) const {
  // Rebuilds each corner in space from the shared axes, then measures it from the origin of the
  // plane along the plane's own directions. With an origin at x = 10 and a first direction against
  // X, a box from 0 to 4 gives 10 and 6; AddPoint sorts them into 6 to 10.
  const auto& axes = orientations_[plane.orientation].axes;
  VekMathBox converted;
  for (const VekMathPoint& corner : {box.GetLow(), box.GetHigh()}) {
    const VekMathVector fromOrigin = axes[0] * corner.GetX() + axes[1] * corner.GetY() +
                                     axes[2] * corner.GetZ() - (plane.plane.GetOrigin() - VekMathPoint());
    converted.AddPoint({fromOrigin * plane.plane.GetFirstDirection(),
                        fromOrigin * plane.plane.GetSecondDirection(), fromOrigin * plane.plane.GetNormal()});
  }
  return converted;
}

HRESULT Vek2DMultiPlaneBBRender::GetBoundingBox(int index, VekMathBox& box) const {
  if (index < 0 || index >= static_cast<int>(planes_.size())) return E_FAIL;
  const Orientation& orientation = orientations_[planes_[index].orientation];
  // While boxes are recorded, PopReference moves the measured box into the list and empties it, so
  // the whole must be put together from the elements.
  if (orientation.elements) {
    std::vector<VekMathBox> boxes;
    HRESULT rc = GetElementBoxes(index, boxes);
    for (const VekMathBox& element : boxes) box.AddBox(element);
    return rc;
  }
  if (orientation.box.IsEmpty()) return E_FAIL;
  box.AddBox(Convert(planes_[index], orientation.box));
  return S_OK;
}

HRESULT Vek2DMultiPlaneBBRender::GetElementBoxes(int index, std::vector<VekMathBox>& boxes) const {
  if (index < 0 || index >= static_cast<int>(planes_.size())) return E_FAIL;
  const auto& elements = orientations_[planes_[index].orientation].elements;
  if (!elements || elements->empty()) return E_FAIL;
  // Appended to what the caller has in `boxes`; the order is that of recording.
  for (const VekMathBox& element : *elements) boxes.push_back(Convert(planes_[index], element));
  return S_OK;
}

void Vek2DMultiPlaneBBRender::ActivateElementRecording() {
  for (Orientation& orientation : orientations_)
    orientation.elements = std::make_shared<std::vector<VekMathBox>>();
}
void Vek2DMultiPlaneBBRender::ResetElementRecords() {
  for (Orientation& orientation : orientations_) {
    // Emptied but not released, so recording goes on into the same list.
    if (orientation.elements) orientation.elements->clear();
    orientation.box.SetEmpty();
  }
}

void Vek2DMultiPlaneBBRender::EvaluateAsNewExtremityPoint(const float point[3]) {
  // Multiplying by an axis gives the coordinate along it from the origin of space. Origins of
  // planes only enter in Convert, which is why planes at different places can share the box.
  const VekMathVector placed = Place(matrix_, point) - VekMathPoint();
  for (Orientation& orientation : orientations_)
    orientation.box.AddPoint(
        {placed * orientation.axes[0], placed * orientation.axes[1], placed * orientation.axes[2]});
}

void Vek2DMultiPlaneBBRender::PopReference() {
  for (Orientation& orientation : orientations_)
    if (orientation.elements && !orientation.box.IsEmpty()) {
      orientation.elements->push_back(orientation.box);
      orientation.box.SetEmpty();
    }
}

VekRender* Vek2DMultiPlaneBBRender::PushMatrix() {
  auto* pushed = new Vek2DMultiPlaneBBRender(*this);
  // Otherwise the first box recorded in the group would also hold what was measured before it. The
  // lists of elements are shared by the copy, not emptied.
  for (Orientation& orientation : pushed->orientations_) orientation.box.SetEmpty();
  pushed->matrix_ = MatrixBelow(GetCurrentBag(), matrix_);
  return pushed;
}
void Vek2DMultiPlaneBBRender::PopMatrix(VekRender* render) {
  // Recorded boxes are in the shared lists already.
  if (auto* pushed = dynamic_cast<Vek2DMultiPlaneBBRender*>(render))
    for (std::size_t i = 0; i < orientations_.size(); ++i)
      orientations_[i].box.AddBox(pushed->orientations_[i].box);
  Vek3DBoundingBoxRender::PopMatrix(render);
}
