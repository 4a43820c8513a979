/*
 * Builds a filled area in a drawing view from a contour and a pattern that are set beforehand. The
 * setters only store: each pattern setter replaces pattern_, and SetContour replaces contour_.
 * CreateInView then turns both into drafting objects in the first view it is given, and needs a
 * contour by then.
 */
#include "dressup/area_fill_rep.h"

#include "platform/drafting/dress_up.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/styles/pattern_descriptions.h"

VEK_EXTENSION(VekDrwSRAreaFillImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRAreaFillImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRAreaFillImpl, VekIDftGenSRAreaFill)

VekDrwSRAreaFillImpl::VekDrwSRAreaFillImpl() = default;
// Constructor and destructor are defined here because the header only declares VekPatternVisu, and
// unique_ptr needs the complete type to delete it.
VekDrwSRAreaFillImpl::~VekDrwSRAreaFillImpl() = default;

// The flag may be null, and the call still succeeds.
HRESULT VekDrwSRAreaFillImpl::GetKindFlag(const void*, int* flag) {
  if (flag) *flag = 0;
  return S_OK;
}

// ---- What fills it ----

HRESULT VekDrwSRAreaFillImpl::SetColoringPattern(unsigned color) {
  auto coloring = std::make_unique<VekColoringPattern>();
  coloring->SetColor(color);
  // Ownership passes on only once the pattern is filled in, and the former pattern is deleted with
  // this step.
  pattern_ = std::move(coloring);
  return S_OK;
}
HRESULT VekDrwSRAreaFillImpl::SetHatchingPattern(double offset, double angle, double pitch, int lineType,
                                                 int thickness, unsigned color) {
  auto hatching = std::make_unique<VekHatchingPattern>();
  hatching->SetHatch(0, offset, angle, pitch, lineType, thickness, color);
  pattern_ = std::move(hatching);
  return S_OK;
}
HRESULT VekDrwSRAreaFillImpl::SetDottingPattern(double pitch, int dotting1, int dotting2, unsigned color) {
  auto dotting = std::make_unique<VekDottingPattern>();
  // The color goes between the two dotting values here, unlike in the parameters above.
  dotting->SetDotting(pitch, dotting1, color, dotting2);
  pattern_ = std::move(dotting);
  return S_OK;
}
HRESULT VekDrwSRAreaFillImpl::SetVectorPattern(const VekUnicodeString& name, double angle, double scale,
                                               int thickness, int lineType, unsigned color) {
  pattern_ = std::make_unique<VekPatternVisu>();
  pattern_->SetName(name);
  // Line type and thickness change places against the parameters above; both are int, so the
  // compiler would not notice a mix-up.
  pattern_->SetNamedHatching(angle, scale, lineType, thickness, color);
  return S_OK;
}

HRESULT VekDrwSRAreaFillImpl::SetContour(const VekListVal<VekMathPoint2D>& points) {
  // When refused, the former contour stays.
  if (points.Size() < 3) return E_INVALIDARG;
  contour_.assign(points.begin(), points.end());
  return S_OK;
}
HRESULT VekDrwSRAreaFillImpl::GetContour(VekListVal<VekMathPoint2D>& points) {
  // Points are appended: what the caller's list already holds stays in front.
  for (const VekMathPoint2D& point : contour_) points.Append(point);
  return contour_.empty() ? E_FAIL : S_OK;
}

// ---- In the view ----

HRESULT VekDrwSRAreaFillImpl::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements) return E_INVALIDARG;
  const std::vector<VekIView_var> shown = GetViews(views);
  const VekIView_var view = shown.empty() ? VekIView_var() : shown.front();
  // A copy goes into the check, so contour_ stays as it was set and can serve another call.
  std::vector<VekMathPoint2D> kept = contour_;
  VekIDrwDressUpFactory_var factory = view;
  // Without any view the handle is empty, and so is the factory: that case ends here, too.
  if (!factory || kept.empty() || !ArePointsKept(view, kept)) return E_FAIL;
  const VekIDrwPattern_var pattern = VekDftPatternToolBox::CreatePatternFromPatternVisu(
      pattern_.get(), VekIDrwFactory_var(VekISpecObject_var(view)->GetFeatContainer()));
  // The pattern is made before the area, so a failure here leaves no area without a pattern in the
  // view.
  if (!pattern) return E_FAIL;
  VekListVal<VekMathPoint2D> points;
  for (const VekMathPoint2D& point : kept) points.Append(point);
  const VekIDrwAreaFill_var area = factory->CreateAreaFill(points);
  if (!area) return E_FAIL;
  area->SetPattern(pattern);
  return Finish(area, elements);
}
