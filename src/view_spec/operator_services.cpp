/*
 * Works out the line of a break, the volume that clips a view and the corners of a 3D box. Nothing
 * is kept between calls. The functions stand alone, except that IsSingleZigZagEnabled reads from
 * the style the choice that ComputePointsForZigzag takes as `single`.
 */
#include "view_spec/operator_services.h"

#include <cmath>
#include <vector>

#include "interfaces/view_operators.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/products/structure.h"
#include "platform/styles/style_services.h"

// ---- Zig-zags ----

// Where each zig-zag begins on a line of this length; all on paper.
static std::vector<double> PlaceZigZags(double length, bool single) {
  constexpr double kLength = 3, kDistance = 19;
  if (length < kLength) return {};
  if (single) return {(length - kLength) / 2};
  if (length < kDistance) return {length - kLength};
  std::vector<double> starts;
  // Each zig-zag ends at a multiple of 19 and starts 3 before: a length of 40 gives 16 and 35.
  // Lines shorter than 19 took the branch above, which puts one zig-zag at the very end: 10 gives
  // 7.
  for (double end = kDistance; end <= length; end += kDistance) starts.push_back(end - kLength);
  return starts;
}

HRESULT VekDftGenOperatorServices::ComputePointsForZigzag(double x1, double y1, double x2, double y2,
                                                          const double& scale, float** points, int* count,
                                                          unsigned char single) {
  if (!VekAssert(points) || !VekAssert(count)) return E_UNEXPECTED;
  // `scale` becomes part of a divisor below by way of `length`, so values near zero and negative
  // ones stop here.
  if (scale < VekDibTolerances::GetTolerance(3)) return E_INVALIDARG;
  const VekMathPoint2D start(x1, y1), end(x2, y2);
  const double length = start.DistanceTo(end) * scale;
  const bool isPoint = length <= VekDibTolerances::GetTolerance(3);

  std::vector<VekMathPoint2D> line{start};
  if (!isPoint) {
    // One unit on paper, measured in the model. From (0, 0) to (100, 0) at scale 0.5, `length` is
    // 50 and `along` is (2, 0), so a zig-zag of 3 on paper covers 6 in the model.
    const VekMathVector2D along = (end - start) / length, left(-along.GetY(), along.GetX());
    for (double at : PlaceZigZags(length, single)) {
      const VekMathPoint2D from = start + along * at;
      line.insert(line.end(), {from, from + along + left * 2, from + along * 2 - left * 2, from + along * 3});
    }
  }
  // A short line ends with its zig-zag.
  if (line.back().DistanceTo(end) * scale > 1e-6 || isPoint) line.push_back(isPoint ? start : end);
  *count = static_cast<int>(line.size());
  *points = new float[2 * line.size()];
  for (std::size_t i = 0; i < line.size(); ++i) {
    (*points)[2 * i] = static_cast<float>(line[i].GetX());
    (*points)[2 * i + 1] = static_cast<float>(line[i].GetY());
  }
  return isPoint ? S_FALSE : S_OK;
}

unsigned char VekDftGenOperatorServices::IsSingleZigZagEnabled(const VekIDrwResult_var& view) {
  VekIDftGenParamAccess_var style = view ? view->GetViewFeature() : VekISpecObject_var();
  unsigned char single = 0;
  // `single` stays 0 without a view or a style.
  if (style) VekDftGVSToolbox::GetGVSAttribute(style, "ViewDressup.Operators.Break.SingleZigZag", single);
  return single;
}

// ---- Volumes ----

HRESULT VekDftGenOperatorServices::Get3DClipGeometryFrom3DSpaceObject(VekBaseUnknown* object,
                                                                      VekBaseUnknown** geometry) {
  if (!geometry) return E_INVALIDARG;
  *geometry = nullptr;
  if (!object) return E_FAIL;
  VekBaseUnknown_var offering = object;
  if (VekIPrdObject_var product = object) product->GetReference(IID_IUnknown, offering.ReceiveAny());
  // The clipping in space is preferred when the object answers both.
  if (VekIDftGen3DSpaceClipping3DGeometry_var inSpace = offering) return inSpace.GiveTo(geometry);
  if (VekIDftGen3DClipping3DGeometry_var volume = offering) return volume.GiveTo(geometry);
  return E_FAIL;
}

// ---- 3D boxes ----

HRESULT VekDftGenOperatorServices::GetCuboid(const VekIDftGenBox3D_var& box, VekMathBox content,
                                             VekMathPoint& corner, VekMathPoint (&ends)[3]) {
  constexpr int kBox = 0;
  int type = kBox, mode = 0;
  if (!box) return E_NOINTERFACE;
  box->GetClippingTypeAndMode(type, mode);
  if (type == kBox) return box->GetCuboidPoints(&corner, &ends[0], &ends[1], &ends[2], 0);
  const VekIDftInternalGenBox3D_var fitted = VekBaseUnknown_var(box);
  // The points are left untouched here, so the caller must look for S_FALSE before reading them.
  if (!fitted || content.IsEmpty()) return S_FALSE;
  return fitted->FitCuboidToBox(corner, ends[0], ends[1], ends[2], content);
}
