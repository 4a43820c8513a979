/*
 * Cuts a detail view out of lines that already exist and then draws its boundary. The constructor
 * resolves the mother's feature, the request and the dress-up, or throws. Compute puts the target
 * in the mother's plane and sorts the drawn content against the profile region; StoreResult then
 * trims or copies that content, so it may run only after Compute has succeeded. Whether mother_
 * and view_ are the same view decides between trimming in place and copying, and the generation
 * mode decides between primitives and drawn items for the boundary.
 */
#include "view_result/quick_detail.h"

#include <cstdlib>

#include "interfaces/generated_view.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cutting_tool.h"
#include "preprocessing/topological_services.h"
#include "startup/view_errors.h"
#include "view_spec/plane_motion.h"
#include "visualisation/zig_zags.h"

VEK_EXTENSION(VekDrwQuickDetailProcessor, VekStandalone, VekNull)

void VekDrwQuickDetailProcessor::Fail(const char* key) const {
  VekThrow(new VekDrwViewError(VekBaseUnknown_var(mother_), key));
  // Keeps the [[noreturn]] promise: control may not run off the end here, even if VekThrow came
  // back.
  std::abort();
}

VekDrwQuickDetailProcessor::VekDrwQuickDetailProcessor(const VekIView_var& mother, const VekIView_var& target,
                                                       const ViewRequest& request)
    : mother_(mother) {
  constexpr int kLineOfProfile = 3;  // where neither style nor settings say it; raster views have their own
  // Goes before ReadDressup, because it is a default that style or settings may replace.
  if (request.mode != VekDrwApproximateMode) dressup_.detail.lineType = kLineOfProfile;
  motherFeature_ = FindViewFeature(mother);
  // The checks stop at the first that fails, so Init runs only with a mother feature and a detail
  // request at hand.
  if (!motherFeature_ || !request.detail || FAILED(Init(target, request))) Fail("QuickDetailViewError");
  ReadDressup(request.mode != VekDrwApproximateMode || MayRasterFollowStyle());
}

HRESULT VekDrwQuickDetailProcessor::Compute() {
  const VekIGenerSpec_var parameters = mother_;
  const VekMathPlane plane = parameters ? parameters->GetProjectionPlane() : request_.plane;
  // A separate target takes over the mother's plane, and both boundary methods later read it back
  // from parameters_. With one view for both there is nothing to take over.
  if (!mother_->IsEqual(view_)) parameters_->SetProjectionPlane(plane);
  if (request_.detail->region.IsEmpty()) Fail("QuickDetailViewError");
  cutter_ = std::make_unique<LineCutter>(std::vector{request_.detail->region}, plane);
  VekMathBox model;
  // Set before the content is built from the cutter. Without a readable, non-empty box the cutter
  // keeps the sag it was made with.
  if (request_.mode == VekDrwApproximateMode && SUCCEEDED(motherFeature_->GetBox3D(&model)) &&
      !model.IsEmpty())
    cutter_->SetSag(VekGetSagOfShapes(model.GetDiagonal()));
  content_ = std::make_unique<DrawnContent>(motherFeature_, *cutter_);
  if (request_.mode == VekDrwApproximateMode) return S_OK;  // within a face it shows its boundary alone
  if (content_->IsEmpty()) return E_FAIL;
  if (content_->LeavesNothing()) {
    if (mother_->IsEqual(view_)) content_->Trim();  // else it would show the whole model
    Fail("NoGeometryViewError");
  }
  return S_OK;
}

void VekDrwQuickDetailProcessor::StoreResult() {
  if (mother_->IsEqual(view_))
    content_->Trim();
  else
    content_->CopyTo(feature_);
  if (request_.mode == VekDrwApproximateMode)
    DrawRasterProfile();
  else
    DrawProfile();
}

// As the boundary of every detail looks.
void VekDrwQuickDetailProcessor::DrawRasterProfile() {
  // Corners and centre are converted into the plane of the target, in which the primitive is
  // drawn.
  const ViewRegion region = SeeFrom(parameters_->GetProjectionPlane(), request_.detail->region);
  VekIDftHRVStabilizer_var boundary;
  if (!dressup_.detail.visible || FAILED(factory_->CreateEmptyHRVStabilizerInView(boundary.Receive())))
    return;
  // Corners lie flat as x0, y0, x1, y1 and so on. Four corners give eight floats, but the line is
  // told the number of points, 4.
  std::vector<float> xy;
  for (const VekMathPoint2D& corner : region.corners)
    xy.insert(xy.end(), {static_cast<float>(corner.GetX()), static_cast<float>(corner.GetY())});
  const float center[] = {static_cast<float>(region.center.GetX()), static_cast<float>(region.center.GetY())};
  VekGraphicPrimitive_var line =
      region.IsCircle() ? VekGraphicPrimitive_var(new Vek2DArcCircleGP(center, region.radius, 0, 2 * VekPI))
                        : VekGraphicPrimitive_var(new Vek2DLineGP(
                              xy.data(), static_cast<int>(region.corners.size()), 1, Vek2DLineGP::kClosed));
  VekGraphicAttributeSet look;
  look.SetLineType(GetLineTypeOfStyle(dressup_.detail.lineType));
  look.SetThickness(dressup_.detail.thickness);
  if (dressup_.usesStyle)
    look.SetColor(dressup_.detail.color[0], dressup_.detail.color[1], dressup_.detail.color[2]);
  boundary->SetSectionData(request_.detail->detail, 1);
  boundary->AddPrimitive(line, look);
}

void VekDrwQuickDetailProcessor::DrawProfile() {
  const VekGeoFactory_var factory = GetDrawingFactory(view_);
  const VekISketch_var profile = VekIDetail_var(request_.detail->detail)->GetSketch();
  if (!factory) return;
  const VekMathPlane plane = parameters_->GetProjectionPlane();
  // The profile keeps the origin that its view had when it was drawn.
  const VekMathTransformation place = ComputePlaneMotion(plane, request_.detail->region.plane);
  // Counts each curve, even one for which no item comes about: if the second of three fails, the
  // others still carry 1 and 3. The numbers thus keep matching the order of the curves in the
  // sketch.
  int segment = 0;
  for (VekPCurve* curve : GetCurvesFromSketch(profile, factory, factory->CreatePlane(plane))) {
    ++segment;
    curve->Transform(place);
    const VekIDrawItem_var line = factory_->CreateGenItem(curve, nullptr, VekDrwUnmarked, view_);
    if (!line) continue;
    line->SetSectionData(request_.detail->detail);
    line->SetOperatorSegmentNumber(segment);
    line->SetLineType(VekLookOfView, GetLineTypeOfStyle(dressup_.detail.lineType));
    line->SetWidth(VekLookOfView, dressup_.detail.thickness);
    line->SetColor(VekLookOfView, dressup_.detail.color[0], dressup_.detail.color[1],
                   dressup_.detail.color[2]);
    // An invisible boundary still gets its items here, merely not drawn, whereas DrawRasterProfile
    // creates nothing for it.
    if (!dressup_.detail.visible) line->SetShowMode(VekDrwNotDrawn);
  }
}
