#include "view_spec/drawn_profile.h"

#include <algorithm>
#include <memory>

#include "interfaces/view_request.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/math/basics.h"
#include "platform/sketch/sketches.h"

// Older drawings did not keep it.
static constexpr char kDrawnProfile[] = "DrawnProfile";

namespace {

class Profile {
 public:
  explicit Profile(const VekISpecObject_var& viewOperator);
  const VekRawColldouble& GetValues() const { return values_; }

 private:
  void Add(std::initializer_list<double> values) {
    for (double value : values) values_.Append(value);
  }
  void AddCurve(const VekI2DCurve_var& curve);
  void AddSketch(VekISketch& sketch);
  void AddBreak(VekIDrwBrokenLines& lines);
  void AddBox(VekIDftGenBox3D& box);
  void AddVolume(VekIDftGen3DClipping& clipping);

  VekRawColldouble values_;
};

Profile::Profile(const VekISpecObject_var& viewOperator) {
  // Sketches of others are views.
  for (const char* holder : {"Sketch", "SketchSupport"})
    if (VekISketch_var sketch = VekFields(viewOperator).GetFeature(holder);
        sketch && VekISpecObject_var(sketch)->GetFather() == viewOperator)
      AddSketch(*sketch);
  if (VekIDrwBrokenLines_var lines = viewOperator) AddBreak(*lines);
  if (VekIDftGenBox3D_var box = viewOperator) AddBox(*box);
  if (VekIDftGen3DClipping_var clipping = viewOperator) AddVolume(*clipping);
}

// Three points tell where it runs.
void Profile::AddCurve(const VekI2DCurve_var& curve) {
  double start = 0, end = 0, point[2] = {};
  if (!curve) return;
  curve->GetParamRange(&start, &end);
  for (double at : {start, (start + end) / 2, end}) {
    curve->EvalPoint(at, point);
    Add({point[0], point[1]});
  }
}

void Profile::AddSketch(VekISketch& sketch) {
  double origin[3], u[3], v[3];
  sketch.GetAbsoluteAxis(origin, u, v);
  for (const double* axis : {origin, u, v}) Add({axis[0], axis[1], axis[2]});
  VekListValVekI2DWFGeometry_var curves;
  sketch.GetComponents(VekI2DCurve::ClassName(), curves);
  for (const VekI2DCurve_var curve : curves) AddCurve(curve);
}

void Profile::AddBreak(VekIDrwBrokenLines& lines) {
  VekListValVekISpecObject_var *first = nullptr, *second = nullptr;
  double gap = 0;
  if (FAILED(lines.GetSketchElements(&first, &second))) return;
  const std::unique_ptr<VekListValVekISpecObject_var> ownedFirst(first), ownedSecond(second);
  for (const auto* side : {first, second})
    for (const VekI2DCurve_var curve : *side) AddCurve(curve);
  lines.GetGapSize(&gap);
  Add({gap});
}

void Profile::AddBox(VekIDftGenBox3D& box) {
  constexpr int kAsSet = 1;
  VekMathPoint corners[4];
  int type = 0, mode = 0;
  if (FAILED(box.GetCuboidPoints(&corners[0], &corners[1], &corners[2], &corners[3], kAsSet))) return;
  for (const VekMathPoint& corner : corners) Add({corner.GetX(), corner.GetY(), corner.GetZ()});
  box.GetClippingTypeAndMode(type, mode);
  Add({static_cast<double>(type), static_cast<double>(mode)});
}

// The volume stands for itself: when it changed last, and where it is. While its part is away, it is as it
// was.
void Profile::AddVolume(VekIDftGen3DClipping& clipping) {
  VekIDftLinkableObject_var link;
  clipping.GetClippingObject(link);
  const VekISpecObject_var volume = link ? link->GetLinkedObject(0) : VekBaseUnknown_var();
  VekMathTransformation placement;
  if (!volume || FAILED(link->GetTransformation(placement))) {
    values_ = VekFields(&clipping).GetDoubles(kDrawnProfile);
    return;
  }
  double coefficients[12];
  placement.GetCoef(coefficients);
  Add({static_cast<double>(volume->GetUpdateStamp())});
  for (double coefficient : coefficients) Add({coefficient});
}

}  // namespace

VekListValVekISpecObject_var ListChangeable(const VekISpecObject_var& view) {
  VekListValVekISpecObject_var all;
  for (const VekISpecObject_var& viewOperator : VekFields(view).GetFeatures("Operator")) {
    all.Append(viewOperator);
    all.VekList1::Append(VekFields(viewOperator).GetFeatures("BrokenLn"));
  }
  return all;
}

VekRawColldouble ReadProfile(const VekISpecObject_var& viewOperator) {
  return Profile(viewOperator).GetValues();
}

bool FollowFaces(const VekISpecObject_var& viewOperator) {
  const VekListValVekISpecObject_var faces = VekFields(viewOperator).GetFeatures("ImportedGeomList");
  for (const VekIDrwImportedGeometry_var face : faces)
    if (VekISpecObject_var connector = face ? face->GetConnector() : VekIConnector_var()) connector->Build();
  const VekISketch_var profile = VekFields(viewOperator).GetFeature("Sketch");
  if (profile && faces.Size()) profile->Evaluate();
  return faces.Size() > 0;
}

bool HasChangedSinceDrawn(const VekISpecObject_var& viewOperator) {
  const VekFields fields(viewOperator);
  if (fields.Has("UpdateNeeded")) return true;
  const VekRawColldouble drawn = fields.GetDoubles(kDrawnProfile);
  if (!drawn.Size()) return false;
  const VekRawColldouble now = ReadProfile(viewOperator);
  return !std::equal(drawn.begin(), drawn.end(), now.begin(), now.end());
}

void KeepAsDrawn(const VekISpecObject_var& viewOperator) {
  const VekRawColldouble now = ReadProfile(viewOperator);
  if (now.Size()) VekFields(viewOperator).SetDoubles(kDrawnProfile, now);
}

bool AreCutsApart(const VekISection_var& mother, const VekISection_var& section, bool withSight) {
  if (!mother || !section) return false;
  const SectionProfile a = ReadSectionProfile(mother), b = ReadSectionProfile(section);
  const double angle = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance),
               length = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  const std::vector<VekMathPoint> from = a.GetPoints(), to = b.GetPoints();
  return a.unfolding != b.unfolding || (withSight && a.sight.GetAngleTo(b.sight) > angle) ||
         !std::equal(from.begin(), from.end(), to.begin(), to.end(),
                     [&](const VekMathPoint& p, const VekMathPoint& q) { return p.DistanceTo(q) <= length; });
}
