/*
 * Judges how a body's box lies to a contour swept along a direction, and builds the solid that
 * cuts the body. Meet works in the space of the view and numbers the faces that may touch the box,
 * the sides first and then the limits. Make brings contour and limits into the coordinates of the
 * body through the inverse of toView, runs the prism there and names its faces through the tool's
 * journal. DrawContour makes its curves in the order of sides_, and the naming relies on that.
 */
#include "preprocessing/cutting_prism.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>

#include "platform/runtime/system.h"
#include "platform/sketch/sketches.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"
#include "startup/traces.h"

// sides_ is sized from contour_, since the parameter has been moved from by then. This needs
// contour_ to be declared before sides_ in the class.
CuttingPrism::CuttingPrism(ViewRegion contour, const VekMathDirection& direction)
    : contour_(std::move(contour)),
      direction_(direction),
      sides_(contour_.IsCircle() ? 1 : contour_.corners.size()) {}

static ViewRegion DrawRegion(const std::vector<VekMathPoint>& points) {
  ViewRegion region;
  // The first three points fix the plane, so there must be at least three of them, not on one
  // line.
  region.plane = VekMathPlane(points[0], points[1], points[2]);
  for (const VekMathPoint& point : points) {
    double u = 0, v = 0;
    region.plane.Project(point, u, v);
    region.corners.emplace_back(u, v);
  }
  return region;
}
CuttingPrism::CuttingPrism(const std::vector<VekMathPoint>& contour, const VekMathDirection& direction)
    : CuttingPrism(DrawRegion(contour), direction) {}

// ---- How a body lies to it ----

bool CuttingPrism::IsTouchedByCircle(const PlacedBox& body) const {
  const VekMathPoint center = GetCenter();
  // Takes away the part of the offset that runs along the direction. With the axis along z, an
  // offset of (3, 4, 9) leaves (3, 4, 0), which is 5 from the axis.
  auto fromAxis = [&](const VekMathPoint& point) {
    const VekMathVector v = point - center;
    return v - direction_ * (v * direction_);
  };
  double farthest = 0;
  // The bits of i choose the sign of each half: 5 is binary 101 and gives +, -, +. The point of a
  // box farthest from an axis is one of its corners, so these eight are enough.
  for (int i = 0; i < 8; ++i) {
    VekMathPoint corner = body.center;
    for (int k = 0; k < 3; ++k) corner += body.halves[k] * (i >> k & 1 ? 1 : -1);
    farthest = std::max(farthest, fromAxis(corner).Norm());
  }
  // The box is beside the circle when even its reach towards the axis stays outside: centre 10
  // away, reach 3 and radius 5 leave 7 > 5. A centre within the radius is sorted out first, so
  // Reach is not asked about a zero vector.
  const VekMathVector outwards = fromAxis(body.center);
  const bool isBeside = outwards.Norm() > contour_.radius &&
                        outwards.Norm() - body.Reach(outwards) > contour_.radius + PlacedBox::kNear;
  // A box whose farthest corner is still inside the circle does not touch its wall either.
  return !isBeside && farthest > contour_.radius - PlacedBox::kNear;
}

bool CuttingPrism::Surrounds(const VekMathPoint& point) const {
  double u = 0, v = 0;
  contour_.plane.Intersect(VekMathLine(point, direction_), u, v);
  // The answer of Keeps is turned round unless the inside stays, so the result speaks of the
  // contour and not of the side that is kept.
  return contour_.Keeps({u, v}) == (contour_.stays == ViewRegion::kInside);
}

CuttingShape::Meeting CuttingPrism::Meet(const VekMathBox& box, const VekMathTransformation& toView) const {
  const PlacedBox body(box, toView);
  Meeting meeting{Meeting::kReached, {}};
  auto add = [&](int number, const VekMathPoint& point, const VekMathDirection& direction,
                 double radius = 0) { body.Describe(number, point, direction, radius, meeting.faces); };
  const int sides = static_cast<int>(sides_.size());
  if (contour_.IsCircle()) {
    if (IsTouchedByCircle(body)) add(0, GetCenter(), direction_, contour_.radius);
  } else {
    for (int i = 0; i < sides; ++i)
      if (body.IsTouchedByStrip(GetCorner(i), GetCorner(i + 1), direction_))
        add(i, GetCorner(i), direction_ ^ (GetCorner(i + 1) - GetCorner(i)));
  }
  // With no side touched, the whole box lies on one side of the contour, and its centre can speak
  // for all of it.
  if (meeting.faces.empty() && !Surrounds(body.center)) return {Meeting::kOutside, {}};

  // Between both limits the ways along the direction lead to them in opposite senses.
  double between = -1;
  bool isAtLimit = false;
  for (std::size_t i = 0; i < limits_.size(); ++i) {
    const VekMathDirection normal = limits_[i].plane.GetNormal();
    const VekMathPoint& origin = limits_[i].plane.GetOrigin();
    // Multiplying by direction_ * normal makes the sense of the normal cancel out. With limits at
    // 0 and 10 and the centre at 4, the factors are -4 and 6, and -1 * -4 * 6 = 24 means between
    // them. With the centre at 15, -1 * -15 * -5 = -75 means beyond.
    between *= (origin - body.center) * normal * (direction_ * normal);
    if (body.IsApart(normal, origin)) continue;
    isAtLimit = true;
    // Limits are numbered after the sides: 4 and 5 for a contour of four corners, 1 and 2 for a
    // circle.
    add(sides + static_cast<int>(i), origin, normal);
  }
  // A box that crosses a limit counts as reached wherever its centre is. Without limits `between`
  // keeps its -1, hence the first test. Sides found above are dropped here too when the body lies
  // beyond the ends.
  if (!limits_.empty() && !isAtLimit && between < 0) return {Meeting::kOutside, {}};
  if (meeting.faces.empty()) meeting.place = Meeting::kInside;
  return meeting;
}

// ---- The solid ----

// For whoever wonders why an operator cuts where it does: a circle, and from where to where the tool reaches.
static void DumpTool(const ViewRegion& contour, const VekMathPoint& base, double start, double end) {
  if (!Switch::DRW_TOOLS_DUMP || !VekDevelopmentStage()) return;
  std::ofstream file(Switch::DRW_TOOLS_DUMP.Text());
  file << std::fixed;
  auto write = [&](const VekMathPoint& point) {
    file << point.GetX() << '\n' << point.GetY() << '\n' << point.GetZ() << '\n';
  };
  if (contour.IsCircle()) {
    file << "detail circulaire\n";
    write(contour.plane.Eval(contour.center.GetX(), contour.center.GetY()));
    file << contour.radius << '\n';
  }
  write(base);
  file << start << '\n' << end << '\n';
}

std::vector<VekGeometry*> CuttingPrism::DrawContour(VekGeoFactory& factory,
                                                    const VekMathTransformation& toBody) const {
  std::vector<VekGeometry*> curves;
  if (contour_.IsCircle()) {
    // CreateCircle is given no centre, only a plane, so a copy of the plane has its origin moved
    // there before it goes into body coordinates.
    VekMathPlane around = contour_.plane;
    around.SetOrigin(GetCenter());
    around.Transform(toBody);
    curves.push_back(factory.CreateCircle(around, contour_.radius));
  } else {
    for (int i = 0; i < static_cast<int>(sides_.size()); ++i)
      curves.push_back(factory.CreateLine(toBody * GetCorner(i), toBody * GetCorner(i + 1)));
  }
  return curves;
}

std::shared_ptr<CuttingTool> CuttingPrism::Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                                const VekMathTransformation& toView) const {
  const VekMathTransformation toBody = toView.Inverse();
  const VekMathDirection direction = toBody * direction_;
  // The tool owns the curves and planes made below, so when Make gives up and returns null, its
  // destructor takes them out of the document again.
  auto tool = std::make_shared<CuttingTool>(factory);
  const std::vector<VekGeometry*> curves = DrawContour(*factory, toBody);
  VekListPtrVekGeometry contour;
  for (VekGeometry* curve : curves) {
    contour.Append(curve);
    tool->Own(curve);
  }
  auto addPlane = [&](VekMathPlane plane) {
    plane.Transform(toBody);
    VekPlane* made = factory->CreatePlane(plane);
    tool->Own(made);
    return made;
  };
  VekPlane* support = addPlane(contour_.plane);
  std::vector<VekPlane*> ends;
  for (const Limit& limit : limits_) ends.push_back(addPlane(limit.plane));

  const VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  // The prism is handed the tool's journal, where NameFaces later looks up which faces came from
  // which curve or plane.
  VekTopData data(configuration.get(), &tool->GetJournal());
  try {
    VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory, &data, direction, contour, support));
    if (!prism) return nullptr;
    prism->SetOption(1);
    const VekMathPoint base = toBody * contour_.plane.GetOrigin();
    // Needed for the prism only when there are no limit planes, but DumpTool writes it in both
    // cases.
    const std::array<double, 2> depth = GetDepth(body, base, direction);
    for (int i = 0; i < 2; ++i) ends.empty() ? prism->SetLimit(i, depth[i]) : prism->SetLimit(i, ends[i]);
    DumpTool(contour_, base, depth[0], depth[1]);
    prism->Run();
    tool->SetBody(prism->GetResult());
  } catch (const VekErrorPtr<VekError>&) {
    Trace::DRWERROR.TraPutLN("DRWERROR : CuttingPrism::Make -----> Erreur dans creation du prisme");
    return nullptr;
  }
  // Curve i belongs to side i, and below plane i to limit i. Those without face information stay
  // unnamed.
  for (std::size_t i = 0; i < curves.size(); ++i)
    if (sides_[i]) tool->NameFaces(curves[i], *sides_[i]);
  for (std::size_t i = 0; i < ends.size(); ++i)
    if (limits_[i].face) tool->NameFaces(ends[i], *limits_[i].face);
  return tool;
}
