#include "scripting/script_profiles.h"

#include <cmath>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"

VekMathVector LookAcross(const VekMathVector2D& line, const VekMathPlane& plane, bool toTheLeft) {
  const VekMathVector along =
      plane.GetFirstDirection() * line.GetX() + plane.GetSecondDirection() * line.GetY();
  return (toTheLeft ? plane.GetNormal() ^ along : along ^ plane.GetNormal()).Normalized();
}

HRESULT DrawSectionLine(const VekISketch_var& sketch, const VekListValVekMathPoint2D& points, bool isOffset) {
  const VekI2DWFFactory_var factory = sketch;
  if (!factory) return E_FAIL;
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, factory);
  VekI2DPoint_var end;
  VekI2DCurve_var before;
  for (int i = 1; i < points.Size(); ++i) {
    const VekMathPoint2D &from = points[i], &to = points[i + 1];
    const bool areApart =
        std::abs(from.GetX() - to.GetX()) >= tolerance || std::abs(from.GetY() - to.GetY()) >= tolerance;
    if (!VekDemand(areApart, "two points in a row are the same")) return E_FAIL;
    const double ends[2][2] = {{from.GetX(), from.GetY()}, {to.GetX(), to.GetY()}};
    const VekI2DCurve_var line = factory->CreateLine(ends[0], ends[1]);
    if (!line) continue;
    if (end)
      line->SetStartPoint(end);
    else
      line->CreateStartPoint(from.GetX(), from.GetY());
    end = line->CreateEndPoint(to.GetX(), to.GetY());
    if (i == 1 || i + 1 == points.Size()) factory->CreateConstraint(line, nullptr, nullptr, VekSketchFixture);
    if (isOffset && before) factory->CreateConstraint(before, line, nullptr, VekSketchAngle);
    before = line;
  }
  return S_OK;
}

bool LiesAcrossSight(const VekMathPlane& plane, const VekIView_var& view) {
  const VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters) return false;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance, view);
  const double slope = plane.GetNormal() * parameters->GetProjectionPlane().GetNormal();
  return VekDemand(std::abs(slope) > tolerance,
                   "the plane runs along the line of sight, and must lie across it");
}

bool IsRadius(double radius) {
  return VekDemand(radius != 0, "the radius is 0");
}
bool IsOutline(const VekListValVekMathPoint2D& points) {
  return VekDemand(points.Size() >= 3, "an outline needs three points");
}

std::optional<VekListValVekMathPoint2D> ReadOutline(SAFEARRAY* array) {
  auto points = ReadPoints(array);
  if (!points) return std::nullopt;
  const bool beginsSomewhere = points->Size() >= 2 && (*points)[1].DistanceTo((*points)[2]) > 0;
  return VekDemand(beginsSomewhere, "an outline needs corners that differ") ? points : std::nullopt;
}
