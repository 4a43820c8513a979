#include "view_spec/clipping_volume.h"

#include <algorithm>

#include "platform/geometry/tessellation.h"
#include "platform/polyhedral/mesh.h"
#include "preprocessing/placed_box.h"

// ---- Making it ----

std::shared_ptr<const ClippingVolume> ClippingVolume::Create(const VekIDftGen3DClipping_var& clipping,
                                                             const VekGeoFactory_var& factory,
                                                             HRESULT& answer) {
  answer = E_NOINTERFACE;
  if (!clipping || !factory) return nullptr;
  const VekMathTransformation inView;
  CuttingTool seen(factory);
  VekBody_var body;
  answer = clipping->ComputeClipTool(factory, &inView, body.Receive(), &seen.GetJournal());
  if (SUCCEEDED(answer) && !body) answer = E_FAIL;
  if (FAILED(answer)) return nullptr;
  seen.SetBody(body);

  std::shared_ptr<ClippingVolume> volume(new ClippingVolume(clipping));
  VekMathBox box;
  body->GetBoundingBox(box);
  const VekMathPoint origin = VekChooseOrigin(box);
  for (const VekTessellation::Face& face : VekTessellateFaces(body, PlacedBox::kNear / 2, origin))
    for (std::size_t i = 0; i + 2 < face.triangles.size(); i += 3) {
      Triangle& triangle = volume->triangles_.emplace_back();
      for (int corner = 0; corner < 3; ++corner) {
        const float* xyz = &face.vertices[3 * face.triangles[i + corner]];
        triangle[corner] = origin + VekMathVector(xyz[0], xyz[1], xyz[2]);
      }
    }
  return volume;
}

std::shared_ptr<CuttingTool> ClippingVolume::Make(const VekGeoFactory_var& factory, const VekMathBox&,
                                                  const VekMathTransformation& toView) const {
  auto tool = std::make_shared<CuttingTool>(factory);
  VekBody_var body;
  if (FAILED(clipping_->ComputeClipTool(factory, &toView, body.Receive(), &tool->GetJournal())) || !body)
    return nullptr;
  tool->SetBody(body);
  VekDrwFacStruct wall;
  wall.Maker = FaceMaker::kBox;
  tool->NameAllFaces(wall);
  return tool;
}

// ---- Who is cut by it ----

// Two convex bodies are apart when they are so along a normal of one of their faces, or at a right angle to
// an edge of each.
static bool Touches(const PlacedBox& box, const std::array<VekMathPoint, 3>& triangle) {
  auto isApart = [&](const VekMathVector& along) {
    if (along.SquareNorm() < 1e-18) return false;
    const VekMathDirection direction(along);
    double low = VekMathInfinite, high = -VekMathInfinite;
    for (const VekMathPoint& corner : triangle) {
      const double at = (corner - box.center) * direction;
      low = std::min(low, at);
      high = std::max(high, at);
    }
    const double reach = box.Reach(direction) + PlacedBox::kNear;
    return low > reach || high < -reach;
  };
  const VekMathVector sides[] = {triangle[1] - triangle[0], triangle[2] - triangle[1],
                                 triangle[0] - triangle[2]};
  for (const VekMathVector& edge : box.halves)
    if (isApart(edge)) return false;
  if (isApart(sides[0] ^ sides[1])) return false;
  for (const VekMathVector& edge : box.halves)
    for (const VekMathVector& side : sides)
      if (isApart(edge ^ side)) return false;
  return true;
}

bool ClippingVolume::Holds(const VekMathPoint& point) const {
  return vek::mesh::WindingNumber(point, [&](const auto& forEach) {
           for (const Triangle& triangle : triangles_) forEach(triangle[0], triangle[1], triangle[2]);
         }) > 0.5;
}

CuttingShape::Meeting ClippingVolume::Meet(const VekMathBox& body,
                                           const VekMathTransformation& toView) const {
  const PlacedBox box(body, toView);
  const bool isReached = std::any_of(triangles_.begin(), triangles_.end(),
                                     [&](const Triangle& triangle) { return Touches(box, triangle); });
  if (!isReached) return {Holds(box.center) ? Meeting::kInside : Meeting::kOutside, {}};
  // Only where they stand alike are equal bodies cut alike.
  Meeting meeting{Meeting::kReached, {}};
  for (int column = 1; column <= 3; ++column) {
    const VekMathVector direction = toView.GetColumn(column);
    for (double value : {direction.GetX(), direction.GetY(), direction.GetZ()})
      meeting.faces.push_back(value);
  }
  const VekMathVector& way = toView.GetVector();
  for (double value : {way.GetX(), way.GetY(), way.GetZ()}) meeting.faces.push_back(value);
  return meeting;
}
