#include "preprocessing/profile_tools.h"

#include <algorithm>
#include <fstream>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"
#include "startup/traces.h"

VekProfilePartTools::VekProfilePartTools(const VekIView_var& view, const VekGeoFactory_var& factory,
                                         const VekMathTransformation& placement)
    : view_(view),
      factory_(factory),
      toBodies_(placement.Inverse()),
      configuration_(GetGenSoftwareConfiguration()),
      journal_(configuration_.get()) {}

VekProfilePartTools::~VekProfilePartTools() {
  if (body_) Remove(body_);
  for (const Curve& curve : curves_) Remove(curve.geometry);
}
void VekProfilePartTools::Remove(VekGeometry* geometry) {
  try {
    factory_->Remove(geometry);
  } catch (const VekErrorPtr<VekError>&) {  // a body that was cut stands on it, and takes it along
  }
}

// ---- Contour ----

void VekProfilePartTools::DrawContour(const VekISketch_var& profile, const VekMathPlane& plane,
                                      bool withCircles) {
  VekListValVekI2DWFGeometry_var elements;
  profile->GetComponents(VekI2DCurve::ClassName(), elements);
  int number = 0;
  for (const VekI2DWFGeometry_var& element : elements) {
    ++number;
    VekI2DCircle_var circle = element;
    VekI2DLine_var line = element;
    if (line) {
      double start[2], end[2];
      line->GetEndPoints(start, end);
      VekGeometry* segment = factory_->CreateLine(toBodies_ * plane.Eval(start[0], start[1]),
                                                  toBodies_ * plane.Eval(end[0], end[1]));
      curves_.push_back({segment, element, number});
    } else if (circle && withCircles) {
      double center[2], radius = 0;
      circle->GetCenterAndRadius(center, &radius);
      VekMathPlane around = plane;
      around.SetOrigin(plane.Eval(center[0], center[1]));
      around.Transform(toBodies_);
      curves_.push_back({factory_->CreateCircle(around, radius), element, number});
    }
  }
  if (elements.Size() > 1) Close(elements, plane);
}

// The elements lie in a row. The free end of the last one is that which the one before it does not touch.
void VekProfilePartTools::Close(const VekListValVekI2DWFGeometry_var& elements, const VekMathPlane& plane) {
  using Ends = std::array<VekMathPoint2D, 2>;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 6, 0.0001, view_);
  auto endsOf = [&](int position) -> Ends {
    double start[2] = {}, end[2] = {};
    if (VekI2DCurve_var curve = elements[position]) curve->GetEndPoints(start, end);
    return {VekMathPoint2D(start[0], start[1]), VekMathPoint2D(end[0], end[1])};
  };
  auto coincide = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
    return std::abs(a.GetX() - b.GetX()) < tolerance && std::abs(a.GetY() - b.GetY()) < tolerance;
  };
  const int count = elements.Size();
  const Ends first = endsOf(1), last = endsOf(count), before = endsOf(count - 1);
  const bool startIsTied = coincide(last[0], before[0]) || coincide(last[0], before[1]);
  const VekMathPoint2D& free = last[startIsTied ? 1 : 0];
  if (coincide(free, first[0])) return;
  VekGeometry* line = factory_->CreateLine(toBodies_ * plane.Eval(first[0].GetX(), first[0].GetY()),
                                           toBodies_ * plane.Eval(free.GetX(), free.GetY()));
  curves_.push_back({line, nullptr, 0});
}

VekListPtrVekGeometry VekProfilePartTools::GetContour() const {
  VekListPtrVekGeometry contour;
  for (const Curve& curve : curves_) contour.Append(curve.geometry);
  return contour;
}
VekPlane* VekProfilePartTools::AddPlane(const VekMathPlane& plane) {
  VekPlane* made = factory_->CreatePlane(plane);
  curves_.push_back({made, nullptr, 0});
  return made;
}

void VekProfilePartTools::Run(VekPGMDynPrism& prism) {
  try {
    prism.SetOption(1);
    prism.Run();
    body_ = prism.GetResult();
  } catch (const VekErrorPtr<VekError>&) {
    Trace::DRWERROR.TraPutLN("DRWERROR : VekProfilePartTools::Run -----> Erreur dans creation du prisme");
  }
}

// ---- Faces ----

int VekProfilePartTools::GetGenerationVersion() const {
  VekIDrwResult_var result = view_;
  VekIDftGenVersion_var versioned = result ? result->GetViewFeature() : VekISpecObject_var();
  int version = 0;
  return versioned && SUCCEEDED(versioned->GetGenVersion(&version)) ? version : 0;
}

std::vector<VekDrwFacStruct> VekProfilePartTools::GetFunctionnalFaces() const {
  std::vector<VekDrwFacStruct> faces;
  const int version = GetGenerationVersion();
  for (const Curve& curve : curves_) {
    VekListPtrVekGeometry images;
    journal_.FindLasts(curve.geometry, images);
    for (VekGeometry* image : images) {
      VekFace_var face = image;
      if (!face) continue;
      VekDrwFacStruct& made = faces.emplace_back(Describe(curve));
      made.Face = face;
      made.Body = body_;
      made.GenerationVersion = version;
    }
  }
  return faces;
}

// ---- Detail ----

VekDetailPartTools::VekDetailPartTools(const VekIView_var& view, const VekGeoFactory_var& factory,
                                       const VekMathTransformation& placement)
    : VekProfilePartTools(view, factory, placement) {
  if (VekIGenerSpec_var parameters = view->GetGenerSpec()) detail_ = parameters->GetDetail();
}

// From before the first to behind the last corner of the box, and never less than a little around the
// profile.
static std::array<double, 2> GetDepth(const VekMathBox& box, const VekMathPoint& origin,
                                      const VekMathVector& direction) {
  constexpr double kAround = 10, kMargin = 1;
  double low = kAround, high = -kAround;
  for (int i = 0; i < 8; ++i) {
    const double depth = (box.GetCorner(i) - origin) * direction;
    low = std::min(low, depth);
    high = std::max(high, depth);
  }
  return {low - kMargin, high + kMargin};
}

// For whoever wonders why a detail cuts where it does: its circle, and how far the tool reaches.
static void DumpTool(const VekISketch_var& profile, const VekMathPlane& plane, const VekMathPoint& base,
                     const std::array<double, 2>& depth) {
  if (!Switch::DRW_TOOLS_DUMP) return;
  std::ofstream file(Switch::DRW_TOOLS_DUMP.Text());
  file << std::fixed;
  auto write = [&](const VekMathPoint& point) {
    file << point.GetX() << '\n' << point.GetY() << '\n' << point.GetZ() << '\n';
  };
  VekListValVekI2DWFGeometry_var elements;
  profile->GetComponents(VekI2DCurve::ClassName(), elements);
  for (const VekI2DCircle_var circle : elements) {
    double center[2], radius = 0;
    if (!circle) continue;
    circle->GetCenterAndRadius(center, &radius);
    file << "detail circulaire\n";
    write(plane.Eval(center[0], center[1]));
    file << radius << '\n';
  }
  write(base);
  file << depth[0] << '\n' << depth[1] << '\n';
}

void VekDetailPartTools::Build(const VekMathBox& box) {
  VekIGenerSpec_var parameters = view_->GetGenerSpec();
  VekISketch_var profile;
  double sight[3] = {}, o[3], u[3], v[3];
  if (!parameters ||
      FAILED(parameters->GetDetailDefinition(1, profile.Receive(), sight, sight + 1, sight + 2)) ||
      !profile || FAILED(profile->GetAbsoluteAxis(o, u, v)))
    return;
  const VekMathPlane plane(VekMathPoint(o[0], o[1], o[2]), VekMathVector(u[0], u[1], u[2]),
                           VekMathVector(v[0], v[1], v[2]));
  const VekMathDirection direction = toBodies_ * VekMathVector(sight[0], sight[1], sight[2]);
  DrawContour(profile, plane, true);
  const VekListPtrVekGeometry contour = GetContour();
  if (!contour.Size()) return;

  VekMathPlane support = plane;
  support.Transform(toBodies_);
  const std::array<double, 2> depth = GetDepth(box, support.GetOrigin(), direction);
  DumpTool(profile, plane, support.GetOrigin(), depth);
  VekPlane* base = factory_->CreatePlane(support);
  VekTopData data(configuration_.get(), &journal_);
  if (VekOwned<VekPGMDynPrism> prism{VekPGMCreateDynPrism(factory_, &data, direction, contour, base)}) {
    prism->SetLimit(0, depth[0]);
    prism->SetLimit(1, depth[1]);
    Run(*prism);
  }
  factory_->Remove(base);
}

VekDrwFacStruct VekDetailPartTools::Describe(const Curve& curve) const {
  VekDrwFacStruct face;
  face.Kind = 2;
  face.SegmentNumber = curve.number ? curve.number : static_cast<int>(curves_.size());
  face.Tool = detail_;
  return face;
}

// ---- Breakout ----

VekBreakoutPartTools::VekBreakoutPartTools(const VekIView_var& view, const VekISpecObject_var& breakout,
                                           const VekGeoFactory_var& factory,
                                           const VekMathTransformation& placement)
    : VekProfilePartTools(view, factory, placement), breakout_(breakout) {}

void VekBreakoutPartTools::Build() {
  VekIDftGenBreakOut_var breakout = breakout_;
  VekISketch_var profile;
  VekMathVector sight;
  VekMathPlane limits[2];
  double o[3], u[3], v[3];
  if (!breakout || FAILED(breakout->GetSketchSupport(profile.Receive())) || !profile ||
      FAILED(profile->GetAbsoluteAxis(o, u, v)))
    return;
  breakout->GetDirection(&sight);
  breakout->GetPlanesForView(view_, &limits[0], &limits[1]);
  for (VekMathPlane& limit : limits) limit.Transform(toBodies_);

  DrawContour(profile,
              VekMathPlane(VekMathPoint(o[0], o[1], o[2]), VekMathVector(u[0], u[1], u[2]),
                           VekMathVector(v[0], v[1], v[2])),
              false);
  const VekListPtrVekGeometry contour = GetContour();
  if (!contour.Size()) return;
  VekPlane *first = AddPlane(limits[0]), *second = AddPlane(limits[1]);
  VekTopData data(configuration_.get(), &journal_);
  const VekMathDirection direction = toBodies_ * sight;
  VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(factory_, &data, direction, contour, first));
  if (!prism) return;
  prism->SetLimit(0, first);
  prism->SetLimit(1, second);
  Run(*prism);
}

// Whatever closes the breakout belongs to the operator, and not to an element of its profile.
VekDrwFacStruct VekBreakoutPartTools::Describe(const Curve& curve) const {
  VekDrwFacStruct face;
  face.Kind = curve.element ? 11 : 12;
  face.SegmentNumber = curve.element ? curve.number : 1;
  face.Tool = curve.element ? curve.element : VekBaseUnknown_var(curve.geometry);
  if (!curve.element) face.Operator = breakout_;
  return face;
}

// The versions between did not tell the faces of breakouts apart.
int VekBreakoutPartTools::GetGenerationVersion() const {
  constexpr int kFirst = 5020000, kLastBefore = 6000000, kAgain = 6208000;
  const int version = VekProfilePartTools::GetGenerationVersion();
  return version >= kFirst && (version <= kLastBefore || version >= kAgain) ? version : 0;
}
