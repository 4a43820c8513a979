/*
 * Draws a sketch as a ditto in one view. The setters store what CreateInView later reads.
 * CreateInView projects the model point, asks the base class whether the view keeps it, and makes
 * the ditto; Place then writes its matrix, Finish marks and lists it, and ApplySymbolProperties
 * sets its looks. If one of these three fails, the ditto is deleted again, so a failed call leaves
 * no symbol behind.
 */
#include "dressup/symbol_rep.h"

#include "platform/annotation/texts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/services.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"

VEK_EXTENSION(VekDrwSRSymbolImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRSymbolImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRSymbolImpl, VekIDftGenSRSymbol)

VekDrwSRSymbolImpl::~VekDrwSRSymbolImpl() = default;

// ---- What is set and asked ----

template <class T>
static HRESULT Read(const std::optional<T>& kept, T* out) {
  if (!out) return E_INVALIDARG;
  if (!kept) return E_FAIL;
  *out = *kept;
  return S_OK;
}
template <class T>
static HRESULT Read(const T& kept, T* out) {
  // A member with a default, such as scale_, counts as set, so here only a null out pointer fails.
  return Read(std::optional<T>(kept), out);
}

HRESULT VekDrwSRSymbolImpl::SetSymbolSketch(VekISketch* sketch) {
  if (!sketch) return E_INVALIDARG;
  sketch_ = sketch;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetSymbolSketch(VekISketch** sketch) {
  if (!sketch_) return E_FAIL;
  return sketch ? sketch_.GiveTo(sketch) : E_INVALIDARG;
}
HRESULT VekDrwSRSymbolImpl::SetSymbolPosition(const VekMathPoint& position) {
  position_ = position;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetSymbolPosition(VekMathPoint* position) {
  return Read(position_, position);
}
HRESULT VekDrwSRSymbolImpl::SetSymbolFrame(const VekMathVector& first, const VekMathVector& second) {
  frame_ = {first, second};
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetSymbolFrame(VekMathVector* first, VekMathVector* second) {
  if (!first || !second) return E_INVALIDARG;
  if (!frame_) return E_FAIL;
  *first = frame_->first;
  *second = frame_->second;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::SetScaleMode(int mode) {
  scaleMode_ = mode;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetScaleMode(int* mode) {
  return Read(scaleMode_, mode);
}
HRESULT VekDrwSRSymbolImpl::SetSymbolScale(double scale) {
  // The negated comparison refuses NaN too, along with zero and negative values.
  if (!(scale > VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekCosineTolerance))) return E_INVALIDARG;
  scale_ = scale;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetSymbolScale(double* scale) {
  return Read(scale_, scale);
}
HRESULT VekDrwSRSymbolImpl::SetSymbolProperties(const VekVisPropertiesValues& properties) {
  properties_ = properties;
  return S_OK;
}
HRESULT VekDrwSRSymbolImpl::GetSymbolProperties(VekVisPropertiesValues* properties) {
  return Read(properties_, properties);
}

// ---- In the view ----

HRESULT VekDrwSRSymbolImpl::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements) return E_INVALIDARG;
  if (!sketch_) return E_FAIL;
  const std::vector<VekIView_var> shown = GetViews(views);
  // One entry may still be null, as GetViews keeps a place for an item that lies in no view.
  if (shown.size() != 1) return E_INVALIDARG;
  const VekIView_var& view = shown.front();
  const VekMathPoint inSpace = position_.value_or(VekMathPoint());
  VekMathPoint2D position;
  if (!view || FAILED(VekDftGenCoordConvertor(view).SpaceToView(inSpace, position))) return E_FAIL;
  // Must run before Place, because breaks and unfolded sections move position. A point that is
  // taken away is no error: the call succeeds and adds nothing.
  if (!IsPointKept(view, position, &inSpace)) return S_OK;

  VekI2DDitto_var ditto;
  if (HRESULT rc = VekDfsDittoServices::CreateDitto(VekISketch_var(view), sketch_, ditto.Receive());
      FAILED(rc))
    return rc;
  VekDftVisPropertiesToolbox::SetLayer(ditto, 0, 0, 1);
  HRESULT rc = Place(view, *ditto, position);
  if (SUCCEEDED(rc)) rc = Finish(ditto, elements);
  // Comes after Finish because both may write layer and show on VekGeomObject, and the symbol's
  // own values are to win.
  if (SUCCEEDED(rc)) rc = ApplySymbolProperties(ditto);
  if (FAILED(rc)) {
    // Finish may already have added the ditto, and the list must not keep a deleted element.
    elements->RemoveValue(ditto);
    VekDibProtectedServices::DeleteSpecAndConnection(ditto);  // no update would ever remove it
    return rc;
  }
  VekIDftLinkableObject_var origin;
  if (SUCCEEDED(BuildOriginLink(origin.Receive())))
    VekAnnTextTemplateServices::SolveLinkTextsInDitto(ditto, origin);
  return S_OK;
}

// Starts from the ditto's own matrix: without a frame, or with one that gives no axes in this
// view, its directions stay and only scale and position change.
HRESULT VekDrwSRSymbolImpl::Place(const VekIView_var& view, VekI2DDitto& ditto,
                                  const VekMathPoint2D& position) const {
  double c0, c1, c2, c3, x, y;
  if (HRESULT rc = ditto.GetMatrix(c0, c1, c2, c3, x, y); FAILED(rc)) return rc;
  if (frame_) {
    const VekDftGenCoordConvertor convertor(view);
    VekMathVector2D first, second;
    convertor.SpaceToView(frame_->first, first);
    convertor.SpaceToView(frame_->second, second);
    VekMathAxis2D axes;
    // Where this fails, a first direction seen as (2, 0) is completed by its perpendicular (0, 2),
    // unless it is itself too short in this view.
    HRESULT set = axes.Set(first, second);
    // Seen along its second direction the frame still has its first.
    if (FAILED(set) &&
        first.Norm() > VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.001, view))
      set = axes.Set(first, VekMathVector2D(-first.GetY(), first.GetX()));
    if (SUCCEEDED(set)) {
      c0 = axes.GetFirstDirection().GetX();
      c1 = axes.GetFirstDirection().GetY();
      c2 = axes.GetSecondDirection().GetX();
      c3 = axes.GetSecondDirection().GetY();
    }
  }
  // In mode 0 the scale of the view cancels out on paper: scale_ 1 in a view at 0.5 gives 2 here.
  const double scale = scaleMode_ == 0 ? scale_ / VekGetScaleOnPaper(view) : scale_;
  return ditto.SetMatrix(c0 * scale, c1 * scale, c2 * scale, c3 * scale, position.GetX(), position.GetY());
}

HRESULT VekDrwSRSymbolImpl::ApplySymbolProperties(VekBaseUnknown* ditto) const {
  VekIVisProperties_var looks = ditto;
  if (!properties_) return S_OK;
  if (!looks) return E_NOINTERFACE;
  VekVisPropertiesValues values = *properties_;
  unsigned layer = 0;
  VekShowAttribut show;
  HRESULT rc = looks->SetPropertiesAtt(values, VekPropertyAll, VekGeomDittos);
  // GetLayer and GetShowAttr serve as tests: what the values do not carry is skipped and is no
  // error.
  if (SUCCEEDED(rc) && SUCCEEDED(values.GetLayer(layer)))
    rc = looks->SetPropertiesAtt(values, VekPropertyLayer, VekGeomObject);
  if (SUCCEEDED(rc) && SUCCEEDED(values.GetShowAttr(show)))
    rc = looks->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  if (SUCCEEDED(rc))
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(ditto, VekGeomDittos, VekPropertyAll, values);
  return rc;
}
