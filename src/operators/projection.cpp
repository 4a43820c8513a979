// Where an auxiliary view looks from: a line drawn in its parent, and the side of it.
#include "operators/profile_sketch.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

class VekProjectionExt : public VekIProjection, public VekIDrwProjectionDriver {
  VEK_COMPONENT(VekProjectionExt)
 public:
  void Initialize(const VekISketch_var& sketch, const VekMathVector& sightDirection) override {
    if (!sketch) return;
    AdoptProfile(GetImpl(0), sketch);
    // A sketch without lines has no side, and the stored rotation then stays as it was.
    const auto side = FindSide(sketch, sightDirection);
    if (side && Fields().Has("Rotation")) Fields().SetInteger("Rotation", *side);
  }
  void GetProfile(VekMathPoint points[2], VekMathVector& sightDirection) override;
  VekISketch_var GetSketch() override { return Fields().GetFeature("Sketch"); }
  VekIView_var GetCalloutView() override { return Fields().GetFeature("CalloutViewDef"); }
  void SetCalloutView(const VekIView_var& view) override {
    if (Fields().Has("CalloutViewDef")) Fields().SetLink("CalloutViewDef", view);
  }
  // The leading `::` is needed, since the method's own name hides the free function.
  HRESULT TransferImportedGeometry() override { return ::TransferImportedGeometry(GetImpl(0), GetSketch()); }

  VekMathPlane GetProjectionPlane() override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
};
VEK_EXTENSION(VekProjectionExt, VekDataExtension, "Projection")
VEK_ANSWERS(VekProjectionExt, VekIProjection)
VEK_ANSWERS(VekProjectionExt, VekIDrwProjectionDriver)

void VekProjectionExt::GetProfile(VekMathPoint points[2], VekMathVector& sightDirection) {
  VekISketch_var sketch = GetSketch();
  // The first line that can be read and is no result of the sketch makes the profile; further ones
  // are ignored. If there is none, both arguments keep what the caller put into them.
  for (const VekI2DWFGeometry_var& element : ListLines(sketch)) {
    double start[2], end[2];
    if (VekI2DOutParameters_var(element) || FAILED(VekI2DLine_var(element)->GetEndPoints(start, end)))
      continue;
    const VekMathPlane plane = GetPlane(sketch);
    points[0] = plane.Eval(start[0], start[1]);
    points[1] = plane.Eval(end[0], end[1]);
    const VekMathDirection along = points[1] - points[0];
    // Normal ^ along points to the left of the line, and the rotation of 1 or -1 from FindSide
    // keeps or reverses it. With z as normal and a line along x this is y for 1, and -y for -1.
    sightDirection = VekMathDirection((plane.GetNormal() ^ along) * Fields().GetInteger("Rotation"));
    return;
  }
}

VekMathPlane VekProjectionExt::GetProjectionPlane() {
  VekISketch_var sketch = GetSketch();
  // GetPlane below would throw without a sketch, so a default plane is answered here.
  if (!sketch) return {};
  VekMathPoint ends[2];
  // GetProfile may leave the sight untouched, so it needs a value beforehand.
  VekMathVector sight(1, 0, 0);
  GetProfile(ends, sight);
  ProfileTurn turn = ProfileTurn::kNone;
  // 1 levels the image, 2 does so unless the line is upright, and other values leave it unturned.
  if (const int mode = Fields().GetInteger("ProjectionMode"); mode == 1 || mode == 2)
    turn = mode == 1 ? ProfileTurn::kLevel : ProfileTurn::kLevelUnlessUpright;
  return LookFromLine(GetPlane(sketch), ends[1] - ends[0], sight, turn);
}
