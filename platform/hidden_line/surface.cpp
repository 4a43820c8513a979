#include "platform/hidden_line/surface.h"

#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <numbers>

#include "platform/hidden_line/free_surface.h"

namespace vek::hlr {

Surface Surface::Make(const Handle(Geom_Surface) & kernel, double u, double v, Frame& place) {
  const Handle(Standard_Type)& type = kernel->DynamicType();
  if (type == STANDARD_TYPE(Geom_RectangularTrimmedSurface))
    return Make(Handle(Geom_RectangularTrimmedSurface)::DownCast(kernel)->BasisSurface(), u, v, place);

  Surface surface;
  auto elementary = Handle(Geom_ElementarySurface)::DownCast(kernel);
  if (elementary.IsNull()) {
    surface.kind_ = kFree;
    surface.kernel_ = kernel;
    gp_Pnt point;
    gp_Vec alongU, alongV;
    kernel->D1(u, v, point, alongU, alongV);
    surface.scaleU_ = std::max(alongU.Magnitude(), 1e-6);
    surface.scaleV_ = std::max(alongV.Magnitude(), 1e-6);
    if (kernel->IsUPeriodic()) surface.periodU_ = kernel->UPeriod() * surface.scaleU_;
    if (kernel->IsVPeriodic()) surface.periodV_ = kernel->VPeriod() * surface.scaleV_;
    return surface;
  }

  const gp_Ax3& axes = elementary->Position();
  place = {ToVec(axes.XDirection().XYZ()), ToVec(axes.YDirection().XYZ()), ToVec(axes.Direction().XYZ()),
           ToVec(axes.Location().XYZ())};
  surface.isTurned_ = !axes.Direct();
  if (type == STANDARD_TYPE(Geom_Plane)) return surface;
  surface.periodU_ = kTurn;
  if (type == STANDARD_TYPE(Geom_CylindricalSurface)) {
    surface.kind_ = kCylinder;
    surface.radius_ = surface.scaleU_ = Handle(Geom_CylindricalSurface)::DownCast(kernel)->Radius();
  } else if (type == STANDARD_TYPE(Geom_ConicalSurface)) {
    auto cone = Handle(Geom_ConicalSurface)::DownCast(kernel);
    surface.kind_ = kCone;
    surface.radius_ = cone->RefRadius();
    surface.second_ = cone->SemiAngle();
    surface.scaleU_ = std::max(std::abs(surface.radius_ + v * std::sin(surface.second_)), 1e-6);
  } else if (type == STANDARD_TYPE(Geom_SphericalSurface)) {
    surface.kind_ = kSphere;
    surface.radius_ = surface.scaleU_ = surface.scaleV_ =
        Handle(Geom_SphericalSurface)::DownCast(kernel)->Radius();
  } else {
    auto torus = Handle(Geom_ToroidalSurface)::DownCast(kernel);
    surface.kind_ = kTorus;
    surface.radius_ = torus->MajorRadius();
    surface.second_ = surface.scaleV_ = torus->MinorRadius();
    surface.scaleU_ = surface.radius_ + surface.second_;
    surface.periodV_ = kTurn * surface.scaleV_;
  }
  surface.periodU_ *= surface.scaleU_;
  return surface;
}

void Surface::SetBox(const Box& parameters) {
  parameters_ = parameters;
  if (kind_ == kSphere || kind_ == kTorus) {
    double reach = radius_ + second_, height = kind_ == kSphere ? radius_ : second_;
    space_ = {{-reach, -reach, -height}, {reach, reach, height}};
  } else if (kind_ == kFree) {
    // Beyond a pole, be it by a rounding error, the surface would look the other way.
    double lowU, highU, lowV, highV;
    kernel_->Bounds(lowU, highU, lowV, highV);
    Vec low = FromKernel(lowU, lowV), high = FromKernel(highU, highV);
    if (periodU_ == 0) parameters_.low.x = std::max(parameters_.low.x, low.x);
    if (periodU_ == 0) parameters_.high.x = std::min(parameters_.high.x, high.x);
    if (periodV_ == 0) parameters_.low.y = std::max(parameters_.low.y, low.y);
    if (periodV_ == 0) parameters_.high.y = std::min(parameters_.high.y, high.y);
    free_ = std::make_shared<const Patches>(kernel_, parameters_, scaleU_, scaleV_);
    space_ = free_->GetSpace();
  }
}

Vec Surface::Wrapped(Vec p) const {
  // What lies a rounding error below the box must not jump to its far end. The slack is less than what
  // counts as on the border: else points right before the far end would land outside.
  constexpr double kSlack = 5e-7;
  if (periodU_ > 0) p.x -= periodU_ * std::floor((p.x - parameters_.low.x + kSlack) / periodU_);
  if (periodV_ > 0) p.y -= periodV_ * std::floor((p.y - parameters_.low.y + kSlack) / periodV_);
  return p;
}

bool Surface::MoveAcrossSeam(Vec& p) const {
  constexpr double kBeside = 1e-4;
  auto move = [](double& at, double low, double high, double period) {
    if (period == 0) return false;
    const double other = at < (low + high) / 2 ? at + period : at - period;
    if (other < low - kBeside || other > high + kBeside) return false;
    at = other;
    return true;
  };
  return move(p.x, parameters_.low.x, parameters_.high.x, periodU_) ||
         move(p.y, parameters_.low.y, parameters_.high.y, periodV_);
}

Vec Surface::ParametersOf(const Vec& p) const {
  if (kind_ == kPlane) return {p.x, p.y, 0};
  double u = std::atan2(p.y, p.x) * scaleU_;
  switch (kind_) {
    case kCylinder:
      return Wrapped({u, p.z, 0});
    case kCone:
      return Wrapped({u, p.z / std::cos(second_), 0});
    case kSphere:
      return Wrapped({u, std::atan2(p.z, std::hypot(p.x, p.y)) * scaleV_, 0});
    default:
      return Wrapped({u, std::atan2(p.z, std::hypot(p.x, p.y) - radius_) * scaleV_, 0});
  }
}

Vec Surface::NormalOf(const Vec& p) const {
  switch (kind_) {
    case kPlane:
      return {0, 0, 1};
    case kCylinder:
      return Vec{p.x, p.y, 0}.Unit();
    case kCone: {
      Vec outwards = Vec{p.x, p.y, 0}.Unit() * std::cos(second_);
      return {outwards.x, outwards.y, -std::sin(second_)};
    }
    case kSphere:
      return p.Unit();
    default:
      return (p - Vec{p.x, p.y, 0}.Unit() * radius_).Unit();
  }
}

Vec Surface::NormalAt(const Vec& p) const {
  if (kind_ == kPlane) return {0, 0, 1};
  if (kind_ == kFree) return free_->NormalAt(p);
  double u = p.x / scaleU_, v = kind_ == kCone ? -second_ : kind_ == kCylinder ? 0 : p.y / scaleV_;
  return {std::cos(v) * std::cos(u), std::cos(v) * std::sin(u), std::sin(v)};
}

double Surface::DistanceTo(const Vec& p) const {
  double off = std::hypot(p.x, p.y);
  switch (kind_) {
    case kPlane:
      return p.z;
    case kCylinder:
      return off - radius_;
    case kCone:
      return (off - radius_) * std::cos(second_) - p.z * std::sin(second_);
    case kSphere:
      return p.Length() - radius_;
    case kTorus:
      return std::hypot(off - radius_, p.z) - second_;
    default:
      return 0;
  }
}

bool Surface::MayMeet(const Vec& from, const Vec& to, double margin) const {
  if (kind_ == kFree) return free_->MayMeet(from, to, margin);
  const double p = DistanceTo(from), q = DistanceTo(to);
  if ((p < 0) != (q < 0)) return true;
  // Between two points on one side of a round surface the way comes nearer to it.
  double radius = 1e300;
  if (kind_ == kCylinder || kind_ == kSphere) radius = radius_;
  if (kind_ == kCone) radius = std::min(Length2(from), Length2(to));
  if (kind_ == kTorus) radius = std::min(second_, radius_ - second_);
  const double half = (to - from).Length() / 2, nearer = half < radius ? half * half / radius : half;
  return std::min(std::abs(p), std::abs(q)) <= margin + nearer;
}

// ---- Hits ----

void Surface::FindHits(const Vec& o, const Vec& d, std::vector<Hit>& hits, double reach) const {
  auto add = [&](double distance) {
    Vec point = o + d * distance;
    hits.push_back({distance, NormalOf(point), ParametersOf(point)});
  };
  // Both solutions of a x² + 2 b x + c = 0.
  auto addRoots = [&](double a, double b, double c) {
    double square = b * b - a * c;
    if (square < 0 || a == 0) return;
    double root = std::sqrt(square);
    for (double distance : {(-b - root) / a, (-b + root) / a})
      // The other half of a cone, beyond its tip, does not count.
      if (kind_ != kCone || radius_ + (o.z + d.z * distance) * std::tan(second_) >= 0) add(distance);
  };
  switch (kind_) {
    case kPlane:
      if (d.z != 0) add(-o.z / d.z);
      break;
    case kCylinder:
      addRoots(Dot2(d, d), Dot2(o, d), Dot2(o, o) - radius_ * radius_);
      break;
    case kCone: {
      double slope = std::tan(second_), radius = radius_ + o.z * slope, growth = d.z * slope;
      addRoots(Dot2(d, d) - growth * growth, Dot2(o, d) - radius * growth, Dot2(o, o) - radius * radius);
      break;
    }
    case kSphere:
      addRoots(d * d, o * d, o * o - radius_ * radius_);
      break;
    case kTorus:
      FindTorusHits(o, d, hits);
      break;
    case kFree:
      free_->FindHits(o, d, reach, hits);
  }
}

bool Surface::FindCover(const Vec& o, const Vec& d, double outwards, const HitTest& covers,
                        std::vector<Hit>& hits) const {
  if (kind_ == kFree) return free_->FindCover(o, d, outwards, covers, hits);
  hits.clear();
  FindHits(o, d, hits);
  return std::any_of(hits.begin(), hits.end(), covers);
}

void Surface::FindTorusHits(const Vec& o, const Vec& d, std::vector<Hit>& hits) const {
  // Counted from the point nearest to the centre, where the numbers are small.
  double a = d * d, shift = -(o * d) / a;
  Vec q = o + d * shift;
  double k = q * q + radius_ * radius_ - second_ * second_, square = 4 * radius_ * radius_;
  double reach = (radius_ + second_) / std::sqrt(a) * 1.001;
  double quartic[5] = {k * k - square * Dot2(q, q), -2 * square * Dot2(q, d), 2 * a * k - square * Dot2(d, d),
                       0, a * a};
  double roots[4];
  int count = FindRoots(quartic, 4, -reach, reach, roots);
  for (int i = 0; i < count; ++i) {
    Vec point = q + d * roots[i];
    hits.push_back({shift + roots[i], NormalOf(point), ParametersOf(point)});
  }
}

bool Surface::StandsBefore(const std::vector<Vec>& points, const Vec& direction, double tolerance,
                           Box& where) const {
  if (kind_ != kPlane && kind_ != kCylinder) return false;
  std::vector<Hit> hits;
  double flattest = 1;
  for (const Vec& point : points) {
    hits.clear();
    FindHits(point, direction, hits);
    if (hits.empty() || hits.back().distance <= tolerance) return false;
    where.Add(hits.back().parameters);
    if (kind_ == kCylinder)
      flattest = std::min(flattest, hits.back().normal * direction / Length2(direction));
  }
  if (kind_ == kPlane) return true;
  // Between the points the cylinder comes nearer by its bulge: seen askew, that is farther along its axis.
  const double bulge = radius_ * (1 - flattest) * std::abs(direction.z) / Length2(direction);
  where.low.y -= bulge;
  where.high.y += bulge;
  return where.high.x - where.low.x < periodU_ / 2;  // or the seam lies between them
}

// ---- Outlines ----

bool Surface::IsSeenFromSide(const Vec& direction) const {
  Vec d = direction.Unit();
  if (kind_ == kPlane) return std::abs(d.z) < kFromSide;
  if (kind_ == kCylinder) return Length2(d) < kFromSide;
  return kind_ == kFree && free_->IsSeenFromSide(d, kFromSide);
}

void Surface::FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const {
  Vec d = direction.Unit();
  double across = Length2(d), angle = std::atan2(d.y, d.x);
  switch (kind_) {
    case kPlane:
      return;
    case kCylinder:
    case kCone: {
      // Straight lines on both sides of the direction.
      double cosine = std::tan(second_) * d.z / across;
      if (across < kFromSide || std::abs(cosine) >= 1) return;
      double sine = std::sin(second_), half = std::acos(cosine);
      for (double u : {angle - half, angle + half}) {
        Vec outwards = {std::cos(u), std::sin(u), 0};
        Curve line =
            Curve::Line(outwards * radius_, Vec{outwards.x * sine, outwards.y * sine, std::cos(second_)});
        outlines.push_back({line, {}, parameters_.low.y, parameters_.high.y});
      }
      return;
    }
    case kSphere: {
      Vec a = across > 0.5 ? Vec{d.y, -d.x, 0}.Unit() : Vec{0, d.z, -d.y}.Unit();
      outlines.push_back({Curve::Conic({}, a * radius_, (d ^ a) * radius_), {}, 0, kTurn, true});
      return;
    }
    case kTorus:
      return FindTorusOutlines(d, outlines);
    case kFree:
      free_->FindOutlines(d, outlines);
  }
}

// The same chain with lengths for parameters: whoever goes along it in even steps meets all of its bends.
static Curve RunEvenly(const Curve& chain) {
  std::vector<Curve::Knot> knots;
  double t = 0;
  for (std::size_t i = 1; i < chain.Knots().size(); ++i) {
    const Curve::Knot &a = chain.Knots()[i - 1], &b = chain.Knots()[i];
    const double length = (b.p - a.p).Length();
    if (length == 0) continue;
    const double speed = (b.t - a.t) / length;
    knots.push_back({t, a.p, a.d * speed});
    t += length;
    knots.push_back({t, b.p, b.d * speed});
  }
  return Curve::Chain(std::move(knots));
}

void Surface::FindTorusOutlines(const Vec& d, std::vector<Outline>& outlines) const {
  auto addCircle = [&](const Vec& centre, const Vec& a, const Vec& b, double radius) {
    outlines.push_back({Curve::Conic(centre, a * radius, b * radius), {}, 0, kTurn, true});
  };
  const Vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  if (Length2(d) < kFromSide) {
    addCircle({}, x, y, radius_ + second_);
    addCircle({}, x, y, radius_ - second_);
    return;
  }
  if (std::abs(d.z) < kFromSide) {
    addCircle(z * second_, x, y, radius_);
    addCircle(-z * second_, x, y, radius_);
    Vec side = Vec{d.y, -d.x, 0}.Unit();
    addCircle(side * radius_, side, z, second_);
    addCircle(-side * radius_, -side, z, second_);
    return;
  }
  // One point on either side of the tube, all the way round.
  for (double side : {1.0, -1.0}) {
    auto at = [&](double u) -> Curve::Knot {
      Vec outwards = {std::cos(u), std::sin(u), 0}, onwards = {-outwards.y, outwards.x, 0};
      double towards = d * outwards, turning = d * onwards;
      double v = std::atan2(-side * towards, side * d.z);
      double change = -turning * d.z / (d.z * d.z + towards * towards);
      Vec point = outwards * (radius_ + second_ * std::cos(v)) + z * (second_ * std::sin(v));
      return {u, point,
              onwards * (radius_ + second_ * std::cos(v)) +
                  (z * std::cos(v) - outwards * std::sin(v)) * (second_ * change)};
    };
    std::vector<double> breaks;
    for (int i = 0; i <= 8; ++i) breaks.push_back(std::atan2(d.y, d.x) + kTurn * i / 8);
    // Seen nearly from the side, an outline runs round the tube within a moment.
    constexpr double kNearlyFromSide = 0.1;
    const bool isNearlyFromSide = std::abs(d.z) < kNearlyFromSide;
    for (double off = std::abs(d.z) / 4; isNearlyFromSide && off < kTurn / 8; off *= 1.5)
      for (double place : {breaks[2], breaks[6]}) breaks.insert(breaks.end(), {place - off, place + off});
    std::sort(breaks.begin(), breaks.end());
    // However large the torus is: what lies farther off it may be covered by it.
    Curve outline = Curve::Fit(at, breaks, std::min(1e-7 * radius_, 5 * kFitTolerance));
    if (isNearlyFromSide) outline = RunEvenly(outline);
    const double from = outline.Knots().front().t, to = outline.Knots().back().t;
    outlines.push_back({std::move(outline), {}, from, to, true});
  }
}

Vec Surface::NormalBeside(const Vec& point, const Vec& parameters, const Vec& step) const {
  return kind_ == kFree ? free_->NormalBeside(parameters, step) : NormalOf(point + step);
}

}  // namespace vek::hlr
