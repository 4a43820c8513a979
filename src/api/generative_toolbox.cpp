// What programs ask about generative views. Each question stands alone.
#include "api/operator_geometry.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "view_spec/point_projection.h"

class VekDftGenerativeToolBoxImpl : public VekIDftGenToolBox, public VekIDftGenerativeToolBox {
  VEK_COMPONENT(VekDftGenerativeToolBoxImpl)
  using Names = VekListValVekUnicodeString;

 public:
  // ---- Filters, style files and paths: not to be had yet
  HRESULT ListFilterNames(VekIPrdObject*, Names&) override { return E_NOTIMPL; }
  HRESULT ListFilterNamesOfComponent(VekIAdpPLMIdentificator*, Names&) override { return E_NOTIMPL; }
  HRESULT GetFilterExpandSpecification(VekIPrdObject*, const VekUnicodeString&,
                                       VekAdpPLMExpandSpecification**) override {
    return E_NOTIMPL;
  }
  HRESULT UpdateDraftingFilter(VekIAdpPLMIdentificator*, const VekUnicodeString&) override {
    return E_NOTIMPL;
  }
  HRESULT ListGenerativeParameterFiles(Names&) override { return E_NOTIMPL; }
  HRESULT GetLinkedElementPaths(VekBaseUnknown*, VekIUnknownList**) override { return E_NOTIMPL; }

  // ---- From space to the view
  HRESULT GetUnfoldTransformation(VekBaseUnknown* item, VekMathTransformation* transformation) override {
    return transformation ? ::GetUnfoldTransformation(item, *transformation) : E_INVALIDARG;
  }
  HRESULT GetTransformationAtPoint(const VekMathPoint2D* point, VekIView* view,
                                   VekMathTransformation* transformation) override {
    if (!point || !view || !transformation) return E_INVALIDARG;
    return ::GetTransformationAtPoint(*point, view, *transformation);
  }
  HRESULT GetProfileLinePlane(VekBaseUnknown* item, VekMathPlane* plane, bool* cut) override {
    return ::GetProfileLinePlane(item, plane, cut);
  }
  HRESULT ProjectPoint(const VekMathPoint* point, VekIView* view, int flags, VekMathPoint2D** points,
                       int* count) override {
    if (!point || !view || !points || !count) return E_INVALIDARG;
    *count = 0;
    if (const auto shown = ::ProjectPoint(*point, view, flags)) {
      *points = new VekMathPoint2D[1]{*shown};
      *count = 1;
    }
    return S_OK;
  }

  // ---- Operators of a view, in space
  HRESULT GetSectionProfile(VekIView* view, VekMathPoint** points, int* count, VekMathVector* direction,
                            bool* aligned, bool* sectionCut) override {
    return OperatorGeometry{view}.GetSectionProfile(points, count, direction, aligned, sectionCut);
  }
  HRESULT GetClippingBoxCorners(VekIView* view, VekMathPoint* corner, VekMathPoint* alongI,
                                VekMathPoint* alongJ, VekMathPoint* alongK) override {
    return OperatorGeometry{view}.GetClippingBoxCorners(corner, alongI, alongJ, alongK);
  }
  HRESULT GetClippingSlabPlanes(VekIView* view, VekMathPlane* first, VekMathPlane* second) override {
    return OperatorGeometry{view}.GetClippingSlabPlanes(first, second);
  }
  HRESULT GetClippingPlane(VekIView* view, VekMathPlane* plane) override {
    return OperatorGeometry{view}.GetClippingPlane(plane);
  }
  HRESULT GetBreakoutCount(VekIView* view, int* count) override {
    return Count(view, &VekIDftGenerSpec::GetNbBreakouts, count);
  }
  HRESULT GetBreakoutProfile(VekIView* view, int index, VekMathPoint** points, int* count, int,
                             VekMathPlane* first, VekMathPlane* second) override {
    return OperatorGeometry{view}.GetBreakoutProfile(index, points, count, first, second);
  }
  HRESULT GetBrokenLineCount(VekIView* view, int* count) override {
    return Count(view, &VekIDftGenerSpec::GetNbBrokenLines, count);
  }
  HRESULT GetBreakPlanes(VekIView* view, int index, VekMathPlane* first, VekMathPlane* second,
                         VekMathVector* firstShift, VekMathVector* secondShift) override {
    return OperatorGeometry{view}.GetBreakPlanes(index, first, second, firstShift, secondShift);
  }
  HRESULT GetDetailPolygon(VekIView* view, VekMathPoint** points, int* count, int, bool* clipping,
                           bool* quick) override {
    return OperatorGeometry{view}.GetDetailPolygon(points, count, clipping, quick);
  }
  HRESULT GetDetailCircle(VekIView* view, VekMathPoint* center, double* radius, int, bool* clipping,
                          bool* quick) override {
    return OperatorGeometry{view}.GetDetailCircle(center, radius, clipping, quick);
  }

  // ---- Known to the library's own toolbox
  HRESULT OpenViewSpecifications(VekListValVekBaseUnknown_var& views) override {
    VekIDrwGenerativeToolBox_var toolbox;
    return SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive())) ? toolbox->OpenViewSpec(views)
                                                                           : E_FAIL;
  }
  HRESULT IsPlanarFacePerpendicularToView(VekOmbObjectInContext* face, VekIDftView* view,
                                          unsigned char* perpendicular, VekMathDirection* normal) override {
    VekIDrwGenerativeToolBox_var toolbox;
    if (FAILED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()))) return E_FAIL;
    return toolbox->IsPlanarFacePerpendicularToGenView(face, view, perpendicular, normal);
  }

 private:
  static HRESULT Count(const VekIDftView_var& view, HRESULT (VekIDftGenerSpec::*operation)(int*),
                       int* count) {
    if (!view) return E_INVALIDARG;
    VekIDftGenerSpec_var spec;
    view->GetGenView(VekIDftGenerSpec::ClassId(), spec.ReceiveAny());
    return spec ? (spec.Get()->*operation)(count) : S_FALSE;
  }
};
VEK_EXTENSION(VekDftGenerativeToolBoxImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenerativeToolBoxImpl, VekIDftGenToolBox)
VEK_ANSWERS(VekDftGenerativeToolBoxImpl, VekIDftGenerativeToolBox)
VEK_CREATES(VekDftGenerativeToolBoxImpl)
