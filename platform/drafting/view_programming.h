// Generative views for client applications: they are made, updated and locked here.
//
// What else is done with views and their edges:
// - Delete: `VekDibProtectedServices::DeleteSpecAndConnection` (platform/features/services.h).
// - Hide edges: `VekDftVisPropertiesToolbox::SetShowMode`. Colour them: `VekIVisProperties`. Both stand in
//   platform/visualisation/properties.h. A view that is locked or out of date loses them at its next update.
// - Cut a view loose from the model: `VekIDftView::GetGenView` asks it for VekIIsolate.
// - Write a title: no view has one by itself. `VekDbiViewToolbox::GetViewNameValues` (view_services.h) tells
//   what marks call a section or detail, and VekIAnnBaseFactory writes texts (platform/annotation/texts.h).
// - Copy: `VekISpecObject::GetFeatContainer` of the view answers VekICutAndPastable, and so does that of the
//   sheet where it is to go. `Extract` from the one, `Paste` into the other, with the format "VekDrwCont"
//   (platform/runtime/object_services.h).
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekAdpPLMExpandSpecification;
class VekDftGenViewProperties;
class VekMathTransformation;
VEK_HANDLES(VekIAdpPLMIdentificator);
VEK_HANDLES(VekIDftGenContext);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekOmbObjectInContext);

// Answered by every sheet. Each call answers an error code, and no view, when there is nothing to make it of.
//
// - Sources are links: `VekDfsLinksToolbox::BuildDftLink` makes one of a product. The product itself is none.
// - The position is that of the middle of what the view shows, in millimetres on the sheet. A projection or
//   section comes to stand there in line with its reference view.
// - Planes and directions are those of the model. The plane tells what leads to the right and upwards on the
//   sheet, `direction` where one looks.
// - Points lie in the reference view. Coordinates in a view count from the origin of the model or, with axis
//   system, from that of its plane. What is drawn has single precision: of a model far from its own origin it
//   wants one nearby.
// - `style` is the name of the new view's style, empty for none. A name that nobody knows is passed over.
// - `properties` (generation_context.h) tell what the view shows. They may be null: without them, and without
//   style, there are neither axis lines nor center lines.
// - Without `updateNow` the view is empty until somebody updates it.
// - Kinds of sections and details are those of `VekDrwSectionKind` and `VekDrwDetailKind`.
// - The mask tells what the new view takes over from its reference view: bits of `VekDrwTakenOver`.
class VekIDftGenViewFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewFactory)
  virtual HRESULT CreateFrontView(double x, double y, const VekMathPlane& plane, VekIUnknownListImpl* sources,
                                  VekIDftView** view, const VekUnicodeString& style, unsigned char updateNow,
                                  VekDftGenViewProperties* properties, unsigned char withAxisSystem) = 0;
  virtual HRESULT CreateIsometricView(double x, double y, const VekMathPlane& plane,
                                      VekIUnknownListImpl* sources, VekIDftView** view,
                                      const VekUnicodeString& style, unsigned char updateNow,
                                      VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateUnfoldedView(double x, double y, const VekMathPlane& plane,
                                     VekOmbObjectInContext* source, VekIDftView** view,
                                     const VekUnicodeString& style, unsigned char updateNow,
                                     VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewFrom3DAnnotationView(double x, double y, VekOmbObjectInContext* annotationView,
                                                 VekIDftView** view, const VekUnicodeString& style,
                                                 unsigned char updateNow,
                                                 VekDftGenViewProperties* properties) = 0;
  // What one sees from another side of the reference view, from VekDrwLeftView to VekDrwRearView.
  virtual HRESULT CreateUnfoldedViewFromReference(double x, double y, int kind, VekIDftView* reference,
                                                  VekIDftView** view, const VekUnicodeString& style,
                                                  unsigned char updateNow,
                                                  VekDftGenViewProperties* properties, int mask) = 0;
  virtual HRESULT CreateViewOfType(double x, double y, int viewType, const VekMathPlane& plane,
                                   VekIUnknownListImpl* sources, VekIDftView** view,
                                   const VekUnicodeString& style, unsigned char updateNow,
                                   VekDftGenViewProperties* properties) = 0;
  // With arrows and a letter, at `calloutCenter` on the sheet; null puts them halfway between the views.
  virtual HRESULT CreateProjectionView(double x, double y, const VekMathVector& direction,
                                       VekIDftView* reference, VekIDftView** view,
                                       const VekUnicodeString& style, unsigned char updateNow,
                                       VekDftGenViewProperties* properties,
                                       const VekMathPoint2D* calloutCenter, int mask) = 0;
  // Two points at least. What lies beyond the ends of the profile is not shown: let it reach past the part,
  // as far as that may grow.
  virtual HRESULT CreateSectionView(double x, double y, int kind, const VekListVal<VekMathPoint2D>& profile,
                                    const VekMathVector& direction, VekIDftView* reference,
                                    VekIDftView** view, const VekUnicodeString& style,
                                    unsigned char updateNow, VekDftGenViewProperties* properties,
                                    int mask) = 0;
  // The plane or the profile may be null.
  virtual HRESULT CreateSectionViewFromSketch(double x, double y, int mode, const VekMathPlane* plane,
                                              VekBaseUnknown* profile, const VekMathVector& direction,
                                              VekIUnknownListImpl* sources, VekIDftView** view,
                                              const VekUnicodeString& style, unsigned char updateNow,
                                              VekDftGenViewProperties* properties) = 0;
  // Three points at least.
  virtual HRESULT CreateDetailViewFromPolygon(double x, double y, int kind,
                                              const VekListVal<VekMathPoint2D>& points,
                                              VekIDftView* reference, VekIDftView** view,
                                              const VekUnicodeString& style, unsigned char updateNow,
                                              VekDftGenViewProperties* properties, int mask) = 0;
  virtual HRESULT CreateDetailViewFromCircle(double x, double y, int kind, const VekMathPoint2D& center,
                                             double radius, VekIDftView* reference, VekIDftView** view,
                                             const VekUnicodeString& style, unsigned char updateNow,
                                             VekDftGenViewProperties* properties, int mask) = 0;
  virtual HRESULT CreateClippingViewFromSketch(double x, double y, int mode, VekBaseUnknown* sketch,
                                               const void*, VekIUnknownListImpl* sources, VekIDftView** view,
                                               const VekUnicodeString& style, unsigned char updateNow,
                                               VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewFrom3DProfile(double x, double y, int kind, VekOmbObjectInContext* profile,
                                          const VekMathVector* direction, VekIDftView** view,
                                          const VekUnicodeString& style, unsigned char updateNow,
                                          VekDftGenViewProperties* properties) = 0;
  // Cuts between the two points, or through all of the model when both are the same.
  virtual HRESULT CreateSectionViewFromPlanarElement(double x, double y, int mode,
                                                     VekBaseUnknown* planarElement, VekBaseUnknown* body,
                                                     const VekMathVector& direction, VekIDftView** view,
                                                     const VekUnicodeString& style,
                                                     const VekMathPoint& cutStart, const VekMathPoint& cutEnd,
                                                     unsigned char updateNow,
                                                     VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewFromPlanarFace(double x, double y, VekBaseUnknown* face, VekBaseUnknown* body,
                                           const VekMathVector& direction, VekIDftView* reference,
                                           VekIDftView** view, const VekUnicodeString& style,
                                           unsigned char updateNow, VekDftGenViewProperties* properties,
                                           const VekMathPoint2D* calloutCenter, int mask) = 0;
};
VEK_HANDLES(VekIDftGenViewFactory);

// The same for older clients: without axis system and callout centre, and settings are all that is taken
// over.
class VekIDrwGenViewFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwGenViewFactory)
  virtual HRESULT CreateFrontView(double x, double y, const VekMathPlane& plane, VekIUnknownListImpl* sources,
                                  VekIDftView** view, const VekUnicodeString& style, unsigned char updateNow,
                                  VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateIsometricView(double x, double y, const VekMathPlane& plane,
                                      VekIUnknownListImpl* sources, VekIDftView** view,
                                      const VekUnicodeString& style, unsigned char updateNow,
                                      VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateUnfoldedView(double x, double y, const VekMathPlane& plane,
                                     VekOmbObjectInContext* source, VekIDftView** view,
                                     const VekUnicodeString& style, unsigned char updateNow,
                                     VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewFrom3DAnnotationView(double x, double y, VekOmbObjectInContext* annotationView,
                                                 VekIDftView** view, const VekUnicodeString& style,
                                                 unsigned char updateNow,
                                                 VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateUnfoldedViewFromReference(double x, double y, int kind, VekIDftView* reference,
                                                  VekIDftView** view, const VekUnicodeString& style,
                                                  unsigned char updateNow,
                                                  VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewOfType(double x, double y, int viewType, const VekMathPlane& plane,
                                   VekIUnknownListImpl* sources, VekIDftView** view,
                                   const VekUnicodeString& style, unsigned char updateNow,
                                   VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateProjectionView(double x, double y, const VekMathVector& direction,
                                       VekIDftView* reference, VekIDftView** view,
                                       const VekUnicodeString& style, unsigned char updateNow,
                                       VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateSectionView(double x, double y, int kind, const VekListVal<VekMathPoint2D>& profile,
                                    const VekMathVector& direction, VekIDftView* reference,
                                    VekIDftView** view, const VekUnicodeString& style,
                                    unsigned char updateNow, VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateSectionViewFromSketch(double x, double y, int mode, const VekMathPlane* plane,
                                              VekBaseUnknown* profile, const VekMathVector& direction,
                                              VekIUnknownListImpl* sources, VekIDftView** view,
                                              const VekUnicodeString& style, unsigned char updateNow,
                                              VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateDetailViewFromPolygon(double x, double y, int kind,
                                              const VekListVal<VekMathPoint2D>& points,
                                              VekIDftView* reference, VekIDftView** view,
                                              const VekUnicodeString& style, unsigned char updateNow,
                                              VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateDetailViewFromCircle(double x, double y, int kind, const VekMathPoint2D& center,
                                             double radius, VekIDftView* reference, VekIDftView** view,
                                             const VekUnicodeString& style, unsigned char updateNow,
                                             VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateClippingViewFromSketch(double x, double y, int mode, VekBaseUnknown* sketch,
                                               const void*, VekIUnknownListImpl* sources, VekIDftView** view,
                                               const VekUnicodeString& style, unsigned char updateNow,
                                               VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateViewFrom3DProfile(double x, double y, int kind, VekOmbObjectInContext* profile,
                                          const VekMathVector* direction, VekIDftView** view,
                                          const VekUnicodeString& style, unsigned char updateNow,
                                          VekDftGenViewProperties* properties) = 0;
  virtual HRESULT CreateSectionViewFromPlanarElement(double x, double y, int mode,
                                                     VekBaseUnknown* planarElement, VekBaseUnknown* body,
                                                     const VekMathVector& direction, VekIDftView** view,
                                                     const VekUnicodeString& style,
                                                     const VekMathPoint& cutStart, const VekMathPoint& cutEnd,
                                                     unsigned char updateNow,
                                                     VekDftGenViewProperties* properties) = 0;
};
VEK_HANDLES(VekIDrwGenViewFactory);

// ---- Changes ----

// Changes a generative view. `update` computes it again at once.
class VekIDftGenViewModification : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewModification)
  // Along the first direction (0) or the second one (1). Afterwards the points have unbroken coordinates.
  virtual HRESULT AddBreak(VekMathPoint2D& first, VekMathPoint2D& second, int direction, bool update,
                           bool unbrokenCoordinates) = 0;
  HRESULT AddBreak(const VekMathPoint2D& first, const VekMathPoint2D& second, int direction, bool update,
                   bool unbrokenCoordinates) {
    VekMathPoint2D from = first, to = second;
    return AddBreak(from, to, direction, update, unbrokenCoordinates);
  }
  // A `VekDrwDetailKind`.
  virtual HRESULT ClipByPolygon(int kind, const VekListVal<VekMathPoint2D>& points, bool update) = 0;
  virtual HRESULT ClipByCircle(int kind, const VekMathPoint2D& center, double radius, bool update) = 0;
  virtual HRESULT AddBreakoutFromPolygon(const VekListVal<VekMathPoint2D>& points, const VekMathPlane& depth,
                                         bool update) = 0;
  // The corner, and the ends of the three edges that start there, seen from the origin.
  virtual HRESULT SetBox3D(const VekMathPoint& corner, const VekMathVector& alongI,
                           const VekMathVector& alongJ, const VekMathVector& alongK, bool update) = 0;
  virtual HRESULT SetBox3DClipping(int mode, int type) = 0;
  virtual HRESULT CopyBox3DTo(VekIDftView* target, bool update) = 0;
  virtual HRESULT ReplaceLinks(VekIUnknownListImpl* objects, bool update) = 0;
  virtual HRESULT ChangeCreationOrigin(VekIDftView* target, bool update) = 0;
  virtual HRESULT CopyGraphicOverloadsTo(VekIDftView* target, bool update) = 0;
  virtual HRESULT ChangeProjectionPlane(const VekMathPlane& plane, bool update, bool withAxisSystem) = 0;
  virtual HRESULT RemoveBreakView(bool update) = 0;
  virtual HRESULT RemoveClipping(bool update) = 0;
  virtual HRESULT RemoveBreakouts(bool update) = 0;
  virtual HRESULT CopyBreakoutsTo(VekIView* target, bool update) = 0;
  virtual HRESULT SetGenerationProperties(VekDftGenViewProperties* properties, bool update) = 0;
  virtual HRESULT RemoveBox3D() = 0;
};
VEK_HANDLES(VekIDftGenViewModification);

// ---- Updates ----

// Mode 2 computes a simplified view, 1 starts the graphic properties anew where the view was not up to date,
// 0 only updates. Both answer 0, or 1 when the view stays as it is: it is locked or isolated, or its model
// was closed, or never saved. What could not be shown is told by `VekIHlrView::GetPossibleGenerationErrors`:
// a view that misses parts of its model answers 0 too.
class VekIDftGenViewUpdate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenViewUpdate)
  virtual int RunUpdate(int mode) = 0;
  // The one to call after a change: it respects the lock.
  virtual int UpdateView(int mode) = 0;
  virtual HRESULT IsViewUpToDate(bool* upToDate) = 0;
};
VEK_HANDLES(VekIDftGenViewUpdate);

class VekIDftGenLockUpdate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenLockUpdate)
  virtual HRESULT SetLock(bool locked) = 0;
  virtual HRESULT IsLocked(bool* locked) = 0;
};
VEK_HANDLES(VekIDftGenLockUpdate);

// Whether the 3D content of a view can be extracted: it can when both codes are 0.
class VekIDftExtractableViewInfo : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftExtractableViewInfo)
  virtual HRESULT GetExtractionStatus(VekIDftGenContext* context, int* first, int* second) = 0;
};
VEK_HANDLES(VekIDftExtractableViewInfo);

// Client applications that take part in the updates of a view.
class VekIDftGenUpdateRegister : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenUpdateRegister)
  virtual HRESULT RegisterApplication(const VekUnicodeString& key) = 0;
};
VEK_HANDLES(VekIDftGenUpdateRegister);
class VekIDftGenUpdateRegisterBrowser : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenUpdateRegisterBrowser)
  virtual HRESULT ListRegisteredKeys(VekListValVekUnicodeString& keys) = 0;
};
VEK_HANDLES(VekIDftGenUpdateRegisterBrowser);

class VekIViewOperatorsObserver : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIViewOperatorsObserver)
  virtual void OnOperatorsChanged() = 0;
};
VEK_HANDLES(VekIViewOperatorsObserver);
class VekIViewOperatorsObservable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIViewOperatorsObservable)
  virtual HRESULT AddObserver(VekBaseUnknown* observer) = 0;
  virtual HRESULT RemoveObserver(VekBaseUnknown* observer) = 0;
};
VEK_HANDLES(VekIViewOperatorsObservable);

// ---- Filters ----

// A view that shows what one filter lets through. `update` computes the view again at once.
//
// Workspace filters become what the view is linked to. Advanced ones stand beside its links: they show with
// the next update, and are neither counted, named nor removed here. They go when the view takes over the
// source of one without (`ChangeCreationOrigin`).
class VekIDftGenFilteredView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenFilteredView)
  // In place of what the view shows now, with what the filter chooses now. A workspace filter may belong to
  // another product. None is accepted where the view has an advanced one.
  virtual HRESULT ApplyComponentFilters(VekBaseUnknown* filter, bool update) = 0;
  virtual HRESULT RemoveFilters(bool update) = 0;
  virtual HRESULT IsFiltered(bool* filtered) = 0;
  virtual HRESULT GetPLMExpandSpecification(VekAdpPLMExpandSpecification** specification) = 0;  // a new one
  virtual HRESULT GetFilterName(VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIDftGenFilteredView);

// The same with several filters; positions count from 1.
class VekIDftGenMultiFilteredView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenMultiFilteredView)
  // In addition to the workspace filters that the view has. Without any it does what the call above does.
  virtual HRESULT ApplyComponentFilters(VekBaseUnknown* filter, bool update) = 0;
  virtual HRESULT RemoveFilters(bool update) = 0;
  virtual HRESULT RemoveFilter(int position, bool update) = 0;
  virtual HRESULT IsFiltered(bool* filtered) = 0;
  virtual HRESULT GetNbFilters(unsigned* count) = 0;
  virtual HRESULT GetPLMExpandSpecification(int position, VekAdpPLMExpandSpecification** specification) = 0;
  virtual HRESULT GetFilterName(int position, VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIDftGenMultiFilteredView);

// ---- Questions about views ----

// What ProjectPoint leaves out.
enum VekDftProjectPointFlag : int {
  VekDftOpenProfileEnds = 0x2,  // the ends of a section's profile go on for ever
  VekDftNoBreakoutTest = 0x4,
  VekDftNoBreakShift = 0x8,
  VekDftNo3DBoxTest = 0x10,
  VekDftNoDetailTest = 0x20
};

// Component "VekDftGenerativeToolBoxImpl". S_FALSE: the view has no such operator. Arrays are new[], for the
// caller; positions count from 1.
class VekIDftGenToolBox : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenToolBox)
  // ---- Workspace filters. Names are appended.
  virtual HRESULT ListFilterNames(VekIPrdObject* product, VekListValVekUnicodeString& names) = 0;
  virtual HRESULT ListFilterNamesOfComponent(VekIAdpPLMIdentificator* product,
                                             VekListValVekUnicodeString& names) = 0;
  // A new specification, which loads what the filter lets through.
  virtual HRESULT GetFilterExpandSpecification(VekIPrdObject* product, const VekUnicodeString& name,
                                               VekAdpPLMExpandSpecification** specification) = 0;
  // Brings the copy that drawings use in line with the filter; an empty name stands for the filter's own.
  virtual HRESULT UpdateDraftingFilter(VekIAdpPLMIdentificator* filter, const VekUnicodeString& name) = 0;

  // ---- From space to the view
  virtual HRESULT GetUnfoldTransformation(VekBaseUnknown* item, VekMathTransformation* transformation) = 0;
  virtual HRESULT GetTransformationAtPoint(const VekMathPoint2D* point, VekIView* view,
                                           VekMathTransformation* transformation) = 0;
  // The plane in which the section was cut that shows this item; `cut`: it is cut there.
  virtual HRESULT GetProfileLinePlane(VekBaseUnknown* item, VekMathPlane* plane, bool* cut) = 0;
  // No point when the view does not show it. Flags of VekDftProjectPointFlag.
  virtual HRESULT ProjectPoint(const VekMathPoint* point, VekIView* view, int flags, VekMathPoint2D** points,
                               int* count) = 0;

  // ---- Operators of a view, in space
  virtual HRESULT GetSectionProfile(VekIView* view, VekMathPoint** points, int* count,
                                    VekMathVector* direction, bool* aligned, bool* sectionCut) = 0;
  virtual HRESULT GetClippingBoxCorners(VekIView* view, VekMathPoint* corner, VekMathPoint* alongI,
                                        VekMathPoint* alongJ, VekMathPoint* alongK) = 0;
  virtual HRESULT GetClippingSlabPlanes(VekIView* view, VekMathPlane* first, VekMathPlane* second) = 0;
  virtual HRESULT GetClippingPlane(VekIView* view, VekMathPlane* plane) = 0;
  virtual HRESULT GetBreakoutCount(VekIView* view, int* count) = 0;
  virtual HRESULT GetBreakoutProfile(VekIView* view, int index, VekMathPoint** points, int* count, int,
                                     VekMathPlane* first, VekMathPlane* second) = 0;
  virtual HRESULT GetBrokenLineCount(VekIView* view, int* count) = 0;
  // Both sides of a break, and how far each is moved.
  virtual HRESULT GetBreakPlanes(VekIView* view, int index, VekMathPlane* first, VekMathPlane* second,
                                 VekMathVector* firstShift, VekMathVector* secondShift) = 0;
  virtual HRESULT GetDetailPolygon(VekIView* view, VekMathPoint** points, int* count, int, bool* clipping,
                                   bool* quick) = 0;
  virtual HRESULT GetDetailCircle(VekIView* view, VekMathPoint* center, double* radius, int, bool* clipping,
                                  bool* quick) = 0;

  // Names of the files that hold styles of generative views.
  virtual HRESULT ListGenerativeParameterFiles(VekListValVekUnicodeString& names) = 0;
};
VEK_HANDLES(VekIDftGenToolBox);

// Answered by the same component.
class VekIDftGenerativeToolBox : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenerativeToolBox)
  // Loads what the views show.
  virtual HRESULT OpenViewSpecifications(VekListValVekBaseUnknown_var& views) = 0;
  // `normal` may be null.
  virtual HRESULT IsPlanarFacePerpendicularToView(VekOmbObjectInContext* face, VekIDftView* view,
                                                  unsigned char* perpendicular, VekMathDirection* normal) = 0;
  // Paths to the 3D elements that an axis line, center line or thread stands for, in a new list.
  virtual HRESULT GetLinkedElementPaths(VekBaseUnknown* element, VekIUnknownList** paths) = 0;
};
VEK_HANDLES(VekIDftGenerativeToolBox);
