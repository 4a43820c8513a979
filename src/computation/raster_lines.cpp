// How the lines that the raster engine finds become primitives of the view.
#include <cmath>

#include "computation/raster_computer.h"
#include "platform/math/transformations.h"
#include "startup/switches.h"

// ---- What comes back ----

void VekDrwHRVComputer::TakeStretch(void* computer, int body, unsigned group, int, int, Vek3DRep*,
                                    VekGraphicPrimitive* primitive, VekGraphicAttributeSet*, int hidden,
                                    int kind, int, float* xyz, int points, int closed, int, int,
                                    VekGraphicAttributeSet*) {
  Stretch stretch{body, group, primitive->GetTag(), hidden != 0, closed != 0, kind, {}};
  for (int i = 0; i < points; ++i) stretch.points.emplace_back(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2]);
  static_cast<VekDrwHRVComputer*>(computer)->Draw(stretch);
}

void VekDrwHRVComputer::TakePoint(void* computer, int body, unsigned group, int, Vek3DRep*,
                                  VekGraphicPrimitive* primitive, VekGraphicAttributeSet*, float* xyz) {
  auto& self = *static_cast<VekDrwHRVComputer*>(computer);
  auto* marker = dynamic_cast<Vek3DMarkerGP*>(primitive);
  double x = 0, y = 0;
  self.request_.plane.Project({xyz[0], xyz[1], xyz[2]}, x, y);
  const float xy[] = {static_cast<float>(x), static_cast<float>(y)};
  const int symbol = self.pointSymbol_ || !marker ? self.pointSymbol_ : marker->GetSymbolType();
  self.Store(body, group, new Vek2DMarkerGP(xy, 1, symbol), primitive->GetTag(), self.vivid_);
}

// ---- Lines ----

namespace {

// Edges of meshes come in many pieces. Null when they bend.
std::vector<VekMathPoint2D> Straighten(const std::vector<VekMathPoint2D>& points) {
  constexpr double kNear = 0.02;
  const VekMathPoint2D& first = points.front();
  auto far = std::find_if(points.begin(), points.end(),
                          [&](const VekMathPoint2D& point) { return point.DistanceTo(first) > kNear; });
  if (far == points.end()) return {first, points.back()};
  const double slack = Switch::DRW_GEN_HRV_OLD_ACCURACY ? 0.1 : kNear;
  VekMathPoint2D low = first, high = first;
  for (const VekMathPoint2D& point : points) {
    const VekMathVector2D along = *far - first;
    if ((point - first) * along > (high - first) * along) high = point;
    if ((point - first) * along < (low - first) * along) low = point;
  }
  const VekMathVector2D along = high - low;
  for (const VekMathPoint2D& point : points)
    if (std::abs((point - low) ^ along) > slack * along.Norm()) return points;
  return {low, high};
}

}  // namespace

void VekDrwHRVComputer::Draw(const Stretch& stretch) {
  constexpr int kStraightens = 5017001;
  const LineDressup* look = ChooseDressup(stretch);
  if (!look || stretch.points.size() < 2) return;
  std::vector<VekMathPoint2D> points;
  for (const VekMathPoint& point : stretch.points) {
    double x = 0, y = 0;
    request_.plane.Project(point, x, y);
    points.emplace_back(x, y);
  }
  if (!stretch.isClosed && points.size() > 2 && request_.version >= kStraightens) points = Straighten(points);

  std::vector<float> xy;
  for (const VekMathPoint2D& point : points)
    xy.insert(xy.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
  const int count = static_cast<int>(points.size());
  int kind = count > 2 ? Vek2DLineGP::kOpen : Vek2DLineGP::kSegments;
  if (stretch.isClosed) kind = Vek2DLineGP::kClosed;
  auto* line = new Vek2DLineGP(xy.data(), count, 1, kind);
  line->SetPolyline(count > 2);
  Store(stretch.body, stretch.group, line, stretch.tag, *look);
}

// Edges between faces that go over into each other are no outlines.
const LineDressup* VekDrwHRVComputer::ChooseDressup(const Stretch& stretch) const {
  if (stretch.kind == VekHRVTangentEdge) return drawsSmoothEdges_ && !stretch.isHidden ? &smooth_ : nullptr;
  return stretch.isHidden ? &hidden_ : &vivid_;
}

void VekDrwHRVComputer::Store(int body, unsigned group, VekGraphicPrimitive* primitive, unsigned tag,
                              const LineDressup& look) {
  const VekGraphicPrimitive_var owned = primitive;
  VekIDftHRVStabilizer* stabilizer = GetStabilizer(body, group);
  if (!stabilizer) return;
  VekGraphicAttributeSet attributes;
  attributes.SetLineType(look.lineType);
  attributes.SetThickness(look.thickness);
  if (usesStyle_) attributes.SetColor(look.color[0], look.color[1], look.color[2]);
  primitive->SetTag(tag);
  stabilizer->AddPrimitive(primitive, attributes);
  ++count_;
}

VekIDftHRVStabilizer* VekDrwHRVComputer::GetStabilizer(int body, unsigned group) {
  VekIDftHRVStabilizer_var& stabilizer = stabilizers_[{body, group}];
  if (!stabilizer) {
    Body& source = bodies_[body - 1];
    factory_->CreateHRVStabilizerInView(source.owner, &source.placement, static_cast<int>(group),
                                        stabilizer.Receive());
  }
  return stabilizer;
}
