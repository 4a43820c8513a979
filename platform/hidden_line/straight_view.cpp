#include "platform/hidden_line/straight_view.h"

namespace vek::hlr {

namespace {

// Up to this angle a view is as good as exact.
constexpr double kExact = 1e-8;

Box BoxOf(const std::vector<PlacedShape>& shapes) {
  Box box;
  for (const PlacedShape& placed : shapes)
    for (const Edge& edge : placed.shape->GetEdges())
      if (edge.to > edge.from)
        for (double ratio : {0.0, 0.4, 0.7, 1.0})
          box.Add(placed.place.Place(edge.curve.At(edge.from + ratio * (edge.to - edge.from))));
  return box;
}

// Of the normals of flat faces and the axes of round ones, those that a view runs along, or across, the most
// exactly.
struct Guides {
  Vec along, across, alsoAcross;
  double offAlong = 1, offAcross = 1, offAlsoAcross = 1;

  Guides(const Vec& sight, const std::vector<PlacedShape>& shapes) {
    auto forEachAxis = [&](auto act) {
      for (const PlacedShape& placed : shapes)
        for (const Face& face : placed.shape->GetFaces())
          if (face.surface.GetKind() != Surface::kFree) act(placed.place.Turn(face.place.z).Unit());
    };
    auto keepNearest = [](const Vec& axis, double off, Vec& nearest, double& least) {
      if (off < least) {
        nearest = axis;
        least = off;
      }
    };
    forEachAxis([&](const Vec& axis) {
      keepNearest(axis, (axis ^ sight).Length(), along, offAlong);
      keepNearest(axis, std::abs(axis * sight), across, offAcross);
    });
    forEachAxis([&](const Vec& axis) {
      constexpr double kParallel = 0.1;
      if ((axis ^ across).Length() > kParallel)
        keepNearest(axis, std::abs(axis * sight), alsoAcross, offAlsoAcross);
    });
  }
};

}  // namespace

Frame Straighten(const Frame& view, const std::vector<PlacedShape>& shapes) {
  constexpr double kLargestAngle = 1e-5, kLargestMove = 1e-3;
  const Guides guides(view.z, shapes);
  auto isNear = [](double off) { return off < kLargestAngle; };
  Vec sight = view.z;
  if (isNear(guides.offAlong)) {
    if (guides.offAlong > kExact) sight = guides.along;
  } else if (isNear(guides.offAlsoAcross)) {
    if (guides.offAlsoAcross > kExact) sight = (guides.across ^ guides.alsoAcross).Unit();
  } else if (isNear(guides.offAcross) && guides.offAcross > kExact) {
    sight = (sight - guides.across * (guides.across * sight)).Unit();
  }
  if (sight * view.z < 0) sight = -sight;
  const double angle = (sight - view.z).Length();
  if (angle == 0) return view;
  const Box box = BoxOf(shapes);
  if (angle * box.Size() > kLargestMove) return view;

  Frame straight;
  straight.z = sight;
  straight.x = (view.x - sight * (view.x * sight)).Unit();
  straight.y = sight ^ straight.x;
  // The middle of the model stays where it is.
  straight.o = box.Middle() - straight.Turn(view.PlaceBack(box.Middle()));
  return straight;
}

}  // namespace vek::hlr
