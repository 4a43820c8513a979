// Takes away what stands on a profile between two planes, so that what lies behind shows.
//
// The first plane tells how deep it goes, and may hang on the model: it then passes through a face or a
// point, or a given depth before a point. The second one only has to lie beyond what the view shows.
#include <memory>
#include <optional>

#include "interfaces/early_objects.h"
#include "interfaces/generated_view.h"
#include "operators/model_tie.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

// Keeps the planes as stored and adapts them only when they are read. GetPlanes moves the first
// plane to where its tie to the model now lies, and GetPlanesForView builds on that to push the
// second plane beyond the content. Neither writes the moved planes back.
class VekBreakOutImpl : public VekIDftGenBreakOut {
  VEK_COMPONENT(VekBreakOutImpl)
 public:
  HRESULT GetSketchSupport(VekISketch** sketch) override;
  HRESULT SetPlanes(const VekMathPlane& first, const VekMathPlane& second) override;
  HRESULT GetPlanes(VekMathPlane* first, VekMathPlane* second) override;
  HRESULT SetDirection(const VekMathVector& direction) override;
  HRESULT GetDirection(VekMathVector* direction) override;
  HRESULT GetPlanesForView(const VekIView_var& view, VekMathPlane* first, VekMathPlane* second) override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  bool StorePlane(const char* attribute, const VekMathPlane& plane);
  bool ReadPlane(const char* attribute, VekMathPlane& plane);
  // Empty when there is no tie, or when the model gives no fitting place; the stored origin then
  // stands.
  std::optional<VekMathPoint> FindTiedOrigin();
};
VEK_EXTENSION(VekBreakOutImpl, VekDataExtension, "DrwBreakOut")
VEK_ANSWERS(VekBreakOutImpl, VekIDftGenBreakOut)

static constexpr const char* kDirection[] = {"X_Direction", "Y_Direction", "Z_Direction"};

HRESULT VekBreakOutImpl::GetSketchSupport(VekISketch** sketch) {
  VekISpecObject_var support = Fields().GetFeature("SketchSupport");
  if (!support) return E_FAIL;
  *sketch = nullptr;
  // A support that is no sketch leaves the result null, though the call succeeds.
  if (VekISketch_var profile = support) profile.GiveTo(sketch);
  return S_OK;
}

HRESULT VekBreakOutImpl::SetDirection(const VekMathVector& direction) {
  const double values[] = {direction.GetX(), direction.GetY(), direction.GetZ()};
  for (int i = 0; i < 3; ++i) {
    if (!Fields().Has(kDirection[i])) return E_FAIL;
    Fields().SetDouble(kDirection[i], values[i]);
  }
  return S_OK;
}
HRESULT VekBreakOutImpl::GetDirection(VekMathVector* direction) {
  if (!direction) return E_FAIL;
  // All three parts are checked before any is read, so the caller's vector is either filled whole
  // or left as it was.
  for (const char* attribute : kDirection)
    if (!Fields().Has(attribute)) return E_FAIL;
  *direction = {Fields().GetDouble(kDirection[0]), Fields().GetDouble(kDirection[1]),
                Fields().GetDouble(kDirection[2])};
  return S_OK;
}

// ---- Planes ----

bool VekBreakOutImpl::StorePlane(const char* attribute, const VekMathPlane& plane) {
  constexpr char kPlane[] = "VekEarlyMathPlane";
  VekISpecObject_var self = GetImpl(0);
  VekISpecAttribute_var target = self->GetAttribute(attribute);
  // Checked before the plane object is created, so that none is left in the container without a
  // link to it.
  if (!target) return false;
  VekISpecObject_var object = VekCreateEarlySpec(kPlane, kPlane, self->GetFeatContainer());
  if (!object) return false;
  VekIEarlyMathPlane_var(object)->SetPlane(plane);
  return SUCCEEDED(target->SetSpecObject(object));
}
HRESULT VekBreakOutImpl::SetPlanes(const VekMathPlane& first, const VekMathPlane& second) {
  StorePlane("Plane1", first);
  return StorePlane("Plane2", second) ? S_OK : E_FAIL;
}

bool VekBreakOutImpl::ReadPlane(const char* attribute, VekMathPlane& plane) {
  VekIEarlyMathPlane_var stored = Fields().GetFeature(attribute);
  // Without a stored plane the caller's plane is left as it was.
  if (stored) plane = stored->GetPlane();
  return stored;
}
HRESULT VekBreakOutImpl::GetPlanes(VekMathPlane* first, VekMathPlane* second) {
  if (!first || !second) return E_INVALIDARG;
  const bool hasFirst = ReadPlane("Plane1", *first), hasSecond = ReadPlane("Plane2", *second);
  if (!hasFirst || !hasSecond) return E_FAIL;
  // Only the origin follows the model; the plane keeps its stored orientation.
  if (const auto origin = FindTiedOrigin()) first->SetOrigin(*origin);
  return S_OK;
}

// ---- The tie to the model ----

// Where a plane at right angles to the direction passes through the face: on the axis of a round one, which
// must lie in that plane, or anywhere on a planar one.
static std::optional<VekMathPoint> FindPointOnFace(VekFace& face, const VekMathDirection& direction,
                                                   const VekMathTransformation& placement) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(2, VekLengthTolerance, &face);
  VekMathPoint* point = nullptr;
  VekMathVector* axis = nullptr;
  GetAxisForProjection(face.GetSurface(), point, axis);
  // Point and axis are handed over to the caller, so they are owned from here on, whichever way
  // the function returns.
  const std::unique_ptr<VekMathPoint> ownsPoint(point);
  const std::unique_ptr<VekMathVector> ownsAxis(axis);
  if (point && axis) {
    // An axis lies in a plane at right angles to the direction when their product is 0. With
    // direction (0, 0, 1), an axis along (1, 0, 0) passes, and one along (0, 0, 1) gives 1 and
    // yields no point.
    const bool isLevel = std::abs((placement * *axis) * direction) <= tolerance;
    return isLevel ? std::optional(placement * *point) : std::nullopt;
  }
  VekPlane* surface = face.GetPlane();
  if (!surface) return std::nullopt;
  VekMathPlane plane;
  surface->GetMathPlane(plane);
  // The face is known where the model has it, so it is placed before it is compared with the
  // direction.
  plane.Transform(placement);
  // The cross product vanishes for parallel normals whichever way they point, so a face that looks
  // against the direction is fine too.
  const bool isLevel = (plane.GetNormal() ^ direction).Norm() <= tolerance;
  return isLevel ? std::optional(plane.GetOrigin()) : std::nullopt;
}

std::optional<VekMathPoint> VekBreakOutImpl::FindTiedOrigin() {
  // The kind of tie depends on whether the feature has this attribute at all, not on whether it is
  // set.
  const bool isOnFace = Fields().Has("ConnectFace");
  const VekISpecObject_var connector = Fields().GetFeature(isOnFace ? "ConnectFace" : "ConnectOrigin");
  if (!connector) return std::nullopt;
  const ModelTie tie(connector);
  // Reading the planes can therefore change the feature: a connector that has lost its model is
  // deleted on the way.
  if (tie.IsLost()) VekDibProtectedServices::DeleteSpecAndConnection(connector);
  VekMathVector direction;
  if (!tie.GetCell() || FAILED(GetDirection(&direction))) return std::nullopt;

  const VekMathTransformation placement = tie.GetPlacement(VekISpecObject_var(GetImpl(0))->GetFather());
  std::optional<VekMathPoint> origin;
  // A face is tried first; any other cell must be able to give a point.
  if (VekFace_var face = tie.GetCell())
    origin = FindPointOnFace(*face, direction, placement);
  else if (VekMathPoint point; SUCCEEDED(tie.GetCell()->GetMathPoint(point)))
    origin = placement * point;
  if (!origin || isOnFace) return origin;
  // A point alone does not say how deep to go, so without a depth the stored origin stands.
  if (!Fields().IsSet("Depth")) return std::nullopt;
  // The depth is measured back against the direction: a point at z = 30 with direction (0, 0, 1)
  // and depth 12 puts the plane at z = 18.
  return *origin - VekMathDirection(direction) * Fields().GetDouble("Depth");
}

// ---- For a view ----

// How far the plane lies outside of the box, on the side of its low corner; 0 when it meets the box.
static double FindGap(const VekMathPlane& plane, const VekMathBox& box, VekBaseUnknown* feature) {
  const double tolerance =
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.01, feature);
  VekMathPlane throughLow = plane;
  throughLow.SetOrigin(box.GetLow());
  const double toHigh = plane.DistanceTo(box.GetHigh()), toLow = plane.DistanceTo(box.GetLow());
  // Outside on the low side, the way to the high corner is the thickness of the box plus the way
  // to the low one. For a box from z = 10 to 30, a plane at z = 4 has 26 = 20 + 6 and gives 6. A
  // plane at z = 15 has 15 against 25 and gives 0.
  return std::abs(toHigh - (throughLow.DistanceTo(box.GetHigh()) + toLow)) < tolerance ? toLow : 0;
}

HRESULT VekBreakOutImpl::GetPlanesForView(const VekIView_var& view, VekMathPlane* first,
                                          VekMathPlane* second) {
  // These numbers are read from the feature, so their order has to stay. Any other number is
  // treated like kBeyondContent.
  enum ReCompute { kAsStored, kBeyondContent, kBeyondGapAndContent };
  constexpr double kMargin = 1.2;
  if (!view || !first || !second) return E_INVALIDARG;
  const int mode = Fields().GetInteger("ReCompute");
  VekMathVector direction;
  if (FAILED(GetPlanes(first, second)) || mode == kAsStored || FAILED(GetDirection(&direction))) return S_OK;
  const VekIHlrView_var feature = FindViewFeature(view);
  VekMathBox box;
  // Without a view feature, or with nothing in its box, the planes stay as GetPlanes gave them.
  if (!feature || FAILED(feature->GetBox3D(&box)) || box.IsEmpty()) return S_OK;

  // The first axis of this plane is the direction, so the x extent of the projected box is how
  // deep the content reaches along it.
  const VekMathBox2D extent = box.ProjectOnPlane({first->GetOrigin(), direction, first->GetFirstDirection()});
  const double gap = mode == kBeyondGapAndContent ? FindGap(*first, box, feature) : 0;
  // Content 100 deep with a gap of 15 puts the second plane 1.2 * 100 + 15 = 135 behind the first
  // one. The margin applies to the content only.
  const double length = kMargin * (extent.GetXMax() - extent.GetXMin()) + gap;
  second->SetOrigin(first->GetOrigin() + VekMathDirection(direction) * length);
  return S_OK;
}
