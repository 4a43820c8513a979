// Creation and change of views by the library itself. New views are not updated at once, unless asked for.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// Declares two abstract interfaces: one makes views, the other changes what already exists.
// Creation starts from a plane with sources or with a filtered product, from a reference view, or
// from a 3D annotation view, and the new view comes back through the `view` pointer. The returned
// HRESULT tells success, so callers test it before they use that pointer. The modifying methods
// hand back no view, because they act on the object that implements them.
class VekDftGenViewProperties;
class VekMathPlane;
class VekMathPoint2D;
class VekMathVector;
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIPLOInfo);
VEK_HANDLES(VekISketch);

// `style`: name of the generative view style, empty for none. `mask`: what the new view takes over from its
// reference view. `rootContext`, `section` and `properties` may be null.
class VekIDftIternalGenViewFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftIternalGenViewFactory)
  virtual HRESULT CreateFrontView(const VekMathPlane& plane, const VekListValVekIDftLinkableObject& sources,
                                  VekIDftView** view, const VekUnicodeString& style,
                                  VekBaseUnknown* rootContext) = 0;
  // Takes the same parameter types in the same order as CreateFrontView, so the compiler won't
  // notice when one is called in place of the other.
  virtual HRESULT CreateIsometricView(const VekMathPlane& plane,
                                      const VekListValVekIDftLinkableObject& sources, VekIDftView** view,
                                      const VekUnicodeString& style, VekBaseUnknown* rootContext) = 0;
  // Takes one source handle where the front and isometric views take a list.
  virtual HRESULT CreateUnfoldedView(const VekMathPlane& plane, const VekIDftLinkableObject_var& source,
                                     VekIDftView** view, const VekUnicodeString& style,
                                     VekBaseUnknown* rootContext) = 0;
  // Has no `updateNow`, so the caller has to update the new view in a step of its own.
  virtual HRESULT CreateUnfoldedViewFromReference(int kind, VekIDftView* reference, VekIDftView** view,
                                                  const VekUnicodeString& style, int mask) = 0;
  // `mask` and `updateNow` stand side by side and convert into each other silently: passing (true,
  // 6) compiles, and arrives as mask 1 with an update.
  virtual HRESULT CreateProjectionView(const VekMathPoint2D& position, VekISketch* profile,
                                       const VekMathVector& direction, VekIDftView* reference,
                                       VekIDftView** view, const VekUnicodeString& style, int mask,
                                       bool updateNow, VekDftGenViewProperties* properties) = 0;
  // `depth` takes the orientation of the view from its profile.
  virtual HRESULT CreateSectionViewWithDepth(const VekMathPoint2D& position, int kind, VekISketch* profile,
                                             VekIDftLinkableObject* section, const VekMathVector& direction,
                                             VekIDftView* reference, VekIDftView** view,
                                             const VekUnicodeString& style, int mask, bool updateNow,
                                             VekDftGenViewProperties* properties, bool depth) = 0;
  virtual HRESULT CreateDetailView(const VekMathPoint2D& position, int kind, VekISketch* profile,
                                   VekIDftView* reference, VekIDftView** view, const VekUnicodeString& style,
                                   int mask, bool updateNow, VekDftGenViewProperties* properties) = 0;
  // Here `reference` comes last, after `style`, and there is no mask to go with it.
  virtual HRESULT CreateViewFrom3DAnnotationView(VekIPLOInfo* annotationView, VekIDftView** view,
                                                 const VekUnicodeString& style, VekIDftView* reference) = 0;
  // `product` and `filters` stand in for the list of sources. The filters are passed as a list of
  // unknowns, so the compiler can't check what kind of objects it holds.
  virtual HRESULT CreateFilteredFrontView(const VekMathPlane& plane, VekBaseUnknown* product,
                                          VekIUnknownListImpl* filters, VekIDftView** view,
                                          const VekUnicodeString& style, VekBaseUnknown* rootContext) = 0;
  virtual HRESULT CreateFilteredIsometricView(const VekMathPlane& plane, VekBaseUnknown* product,
                                              VekIUnknownListImpl* filters, VekIDftView** view,
                                              const VekUnicodeString& style, VekBaseUnknown* rootContext) = 0;
};
VEK_HANDLES(VekIDftIternalGenViewFactory);

class VekIDftIternalGenViewModification : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftIternalGenViewModification)
  // `kind`: a VekDrwDetailKind.
  virtual HRESULT ClipBySketch(int kind, VekISketch* profile, bool update) = 0;
  // The two planes have the same type, so only their order tells them apart: depth first, then
  // reference.
  virtual HRESULT AddBreakoutFromSketch(VekISketch* profile, const VekMathVector& direction,
                                        const VekMathPlane& depthPlane, const VekMathPlane& referencePlane,
                                        bool update) = 0;
  // `associated` tells that the links were rerouted, not replaced.
  virtual HRESULT ChangeCreationOrigin(bool* associated, VekIDftView* target, bool update) = 0;
};
VEK_HANDLES(VekIDftIternalGenViewModification);
