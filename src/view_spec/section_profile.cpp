#include "view_spec/section_profile.h"

#include <numbers>

#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/runtime/errors.h"

HRESULT DrawProfilePolyline(const VekISketch_var& sketch, const VekListValVekMathPoint2D& points,
                            bool closed) {
  if (sketch && !sketch->IsInEdition()) sketch->OpenEdition();
  VekI2DWFFactory_var factory = sketch;
  const int count = points.Size();
  if (!count) return E_FAIL;
  if (!factory) return E_NOINTERFACE;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, sketch);
  VekI2DPoint_var first, previous;
  auto draw = [&](const VekMathPoint2D& from, const VekMathPoint2D& to) -> VekI2DCurve_var {
    const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
    return factory->CreateLine(start, end);
  };
  auto tie = [&](const VekI2DPoint_var& one, const VekI2DPoint_var& other) {
    if (one && other) factory->CreateConstraint(one, other, nullptr, VekSketchCoincidence);
  };

  for (int i = 1; i < count; ++i) {
    if (points[i].DistanceTo(points[i + 1]) < tolerance) continue;
    VekI2DCurve_var line = draw(points[i], points[i + 1]);
    if (!line) return S_OK;
    if (i == 1)
      first = line->GetStartPoint();
    else
      tie(line->GetStartPoint(), previous);
    previous = line->GetEndPoint();
  }
  if (!closed) return S_OK;
  if (points[1].DistanceTo(points[count]) < tolerance) {
    tie(first, previous);
  } else if (VekI2DCurve_var line = draw(points[count], points[1])) {
    tie(line->GetStartPoint(), previous);
    tie(line->GetEndPoint(), first);
  }
  return S_OK;
}

HRESULT CheckSectionProfile(VekISketch* sketch, bool isAligned) {
  const auto check = [&](VekDftSectionProfileType type) {
    int diagnosis = 0;
    return VekDftGenModelToolbox::AnalyzeSketch(sketch, VekDftProfileOfCommand, type, diagnosis);
  };
  const HRESULT rc = check(isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile);
  if (FAILED(rc) && !isAligned && SUCCEEDED(check(VekAlignedSectionProfile)))
    VekHandle<VekDrwError>(new VekDrwError("VekDrwError.SlantingProfile", "VekDrwError"))->ThrowOrShow();
  return rc;
}

HRESULT ComputeAnnotationSection(const VekMathPlane& annotation, const VekMathPlane& view,
                                 const VekListVal<VekMathPoint>* points, AnnotationSection& out) {
  constexpr double kHalfLength = 10;
  auto inView = [&](const VekMathPoint& point) {
    double u = 0, v = 0;
    view.Project(point, u, v);
    return VekMathPoint2D(u, v);
  };
  VekMathLine line;
  if (points) {
    for (const VekMathPoint& point : *points) out.profile.Append(inView(point));
  } else if (annotation.Intersect(view, line)) {
    out.profile.Append(inView(line.GetOrigin() - line.GetDirection() * kHalfLength));
    out.profile.Append(inView(line.GetOrigin() + line.GetDirection() * kHalfLength));
  }
  if (out.profile.Size() < 2) return E_INVALIDARG;

  VekMathVector2D along = out.profile[2] - out.profile[1];
  VekMathVector2D normal = inView(VekMathPoint() + annotation.GetNormal()) - inView(VekMathPoint());
  VekMathDirection side = view.GetFirstDirection() * -along.GetY() + view.GetSecondDirection() * along.GetX();
  VekMathDirection axis = side ^ view.GetNormal();
  const bool turned = along.GetX() * normal.GetY() - along.GetY() * normal.GetX() > 0;
  const double sense = turned ? -1 : 1;
  out.direction = side * sense;
  out.section = view;
  out.section.Rotate(VekMathLine(view.GetOrigin(), axis * sense), std::numbers::pi / 2);
  return S_OK;
}
