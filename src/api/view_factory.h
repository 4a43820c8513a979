// Makes generative views on a sheet, for client applications and for the library itself.
#pragma once

#include <functional>

#include "api/creation_geometry.h"
#include "api/derived_view.h"
#include "api/taken_over.h"
#include "interfaces/view_creation.h"
#include "platform/drafting/view_programming.h"

// Declares the factory that puts generative views on a sheet, and the record that carries the
// common wishes for a new view through it. The public methods turn their arguments into such a
// record and pass it to a few private methods, one for each kind of origin: a plane, a sketch, an
// annotation view or another view. Those create the view, link it to its sources and finish it
// with its settings. Shorter overloads add a default and forward to the longer ones, so the work
// is done in one place. Results come back through an out pointer, which clients should test along
// with the code.
struct Source3DView;

// What every way of making a view has in common.
struct ViewCreation {
  // The first five members are filled by position in braces, in the order x, y, style, updateNow,
  // properties. A member put between them would shift the values of those calls.
  double x = 0, y = 0;  // on the sheet
  // Only a reference: the record must not outlive the string of the caller. That holds as long as
  // it stays a local variable or a temporary argument of the creating call.
  const VekUnicodeString& style;
  // Decides in a section from a sketch whether the reference view is removed after finishing or
  // stays on the sheet.
  bool updateNow = false;
  VekDftGenViewProperties* properties = nullptr;
  // If set, it becomes the reference feature in the links of a view from a plane; null leaves them
  // as they are.
  VekBaseUnknown* rootContext = nullptr;
  bool internal = false;     // for the library itself: the view is never shown simplified
  bool keepsOrigin = false;  // of its plane, in an axis system
};

// Overloads that share a name are told apart by their parameters. Those for clients take a
// position, an update flag and properties; those for the library take linkable objects or a
// finished sketch.
class VekEDftGenViewFactory : public VekIDftGenViewFactory,
                              public VekIDrwGenViewFactory,
                              public VekIDftIternalGenViewFactory {
  VEK_COMPONENT(VekEDftGenViewFactory)
  using Out = VekIDftView**;
  using Style = const VekUnicodeString&;
  using Properties = VekDftGenViewProperties*;
  using Sources = VekIUnknownListImpl*;
  using Flag = unsigned char;
  using Points = const VekListVal<VekMathPoint2D>&;

 public:
  // ---- From a plane
  HRESULT CreateFrontView(double x, double y, const VekMathPlane& plane, Sources sources, Out view,
                          Style style, Flag updateNow, Properties properties, Flag withAxisSystem) override;
  HRESULT CreateFrontView(double x, double y, const VekMathPlane& plane, Sources sources, Out view,
                          Style style, Flag updateNow, Properties properties) override {
    // The 0 means that the view is made without keeping the origin of its plane.
    return CreateFrontView(x, y, plane, sources, view, style, updateNow, properties, 0);
  }
  // The root context may be null. The sources are used as they are, without the conversion that
  // lists from clients go through.
  HRESULT CreateFrontView(const VekMathPlane& plane, const VekListValVekIDftLinkableObject& sources, Out view,
                          Style style, VekBaseUnknown* rootContext) override;
  HRESULT CreateIsometricView(double x, double y, const VekMathPlane& plane, Sources sources, Out view,
                              Style style, Flag updateNow, Properties properties) override;
  HRESULT CreateIsometricView(const VekMathPlane& plane, const VekListValVekIDftLinkableObject& sources,
                              Out view, Style style, VekBaseUnknown* rootContext) override;
  // A front view made this way does not keep the origin of its plane; only CreateFrontView can ask
  // for that. The unfolded type is also marked in the fields of the view.
  HRESULT CreateViewOfType(double x, double y, int viewType, const VekMathPlane& plane, Sources sources,
                           Out view, Style style, Flag updateNow, Properties properties) override;
  // Works on a single source, and a null one is answered with E_INVALIDARG before anything is
  // created.
  HRESULT CreateUnfoldedView(double x, double y, const VekMathPlane& plane, VekOmbObjectInContext* source,
                             Out view, Style style, Flag updateNow, Properties properties) override;
  HRESULT CreateUnfoldedView(const VekMathPlane& plane, const VekIDftLinkableObject_var& source, Out view,
                             Style style, VekBaseUnknown* rootContext) override;
  // The product, the filters and the out pointer must all be there. The view is made of the whole
  // product first and filtered afterwards.
  HRESULT CreateFilteredFrontView(const VekMathPlane& plane, VekBaseUnknown* product,
                                  VekIUnknownListImpl* filters, Out view, Style style,
                                  VekBaseUnknown* rootContext) override;
  HRESULT CreateFilteredIsometricView(const VekMathPlane& plane, VekBaseUnknown* product,
                                      VekIUnknownListImpl* filters, Out view, Style style,
                                      VekBaseUnknown* rootContext) override;

  // ---- From a sketch or an element of the 3D
  HRESULT CreateSectionViewFromSketch(double x, double y, int mode, const VekMathPlane* plane,
                                      VekBaseUnknown* profile, const VekMathVector& direction,
                                      Sources sources, Out view, Style style, Flag updateNow,
                                      Properties properties) override;
  // The sketch is required, and the mode is a kind of detail. The unnamed pointer is not read.
  HRESULT CreateClippingViewFromSketch(double x, double y, int mode, VekBaseUnknown* sketch, const void*,
                                       Sources sources, Out view, Style style, Flag updateNow,
                                       Properties properties) override;
  // Equal cut points ask for a cut by the whole plane of the element; different ones limit it to
  // the line between their projections. The direction also orients the plane when the element is a
  // face that is not planar.
  HRESULT CreateSectionViewFromPlanarElement(double x, double y, int mode, VekBaseUnknown* planarElement,
                                             VekBaseUnknown* body, const VekMathVector& direction, Out view,
                                             Style style, const VekMathPoint& cutStart,
                                             const VekMathPoint& cutEnd, Flag updateNow,
                                             Properties properties) override;
  // Returns S_OK with a null view if the face is not perpendicular to the reference view. The sign
  // of the direction against the normal of the face decides from which side it is seen.
  HRESULT CreateViewFromPlanarFace(double x, double y, VekBaseUnknown* face, VekBaseUnknown* body,
                                   const VekMathVector& direction, VekIDftView* reference, Out view,
                                   Style style, Flag updateNow, Properties properties,
                                   const VekMathPoint2D* calloutCenter, int mask) override;

  // ---- From another view
  HRESULT CreateProjectionView(double x, double y, const VekMathVector& direction, VekIDftView* reference,
                               Out view, Style style, Flag updateNow, Properties properties,
                               const VekMathPoint2D* calloutCenter, int mask) override;
  // Without a callout centre the mark goes halfway between the reference view and the new one.
  HRESULT CreateProjectionView(double x, double y, const VekMathVector& direction, VekIDftView* reference,
                               Out view, Style style, Flag updateNow, Properties properties) override {
    return CreateProjectionView(x, y, direction, reference, view, style, updateNow, properties, nullptr,
                                VekDrwTakeSettings);
  }
  // The caller supplies the profile and the final position. Nothing moves the view into line with
  // its reference, which the version with x and y does.
  HRESULT CreateProjectionView(const VekMathPoint2D& position, VekISketch* profile,
                               const VekMathVector& direction, VekIDftView* reference, Out view, Style style,
                               int mask, bool updateNow, Properties properties) override;
  // Needs at least three points, which are drawn as a closed outline in the reference view.
  HRESULT CreateDetailViewFromPolygon(double x, double y, int kind, Points points, VekIDftView* reference,
                                      Out view, Style style, Flag updateNow, Properties properties,
                                      int mask) override;
  HRESULT CreateDetailViewFromPolygon(double x, double y, int kind, Points points, VekIDftView* reference,
                                      Out view, Style style, Flag updateNow, Properties properties) override {
    return CreateDetailViewFromPolygon(x, y, kind, points, reference, view, style, updateNow, properties,
                                       VekDrwTakeSettings);
  }
  // The sign of the radius does not matter, but zero is refused with E_INVALIDARG.
  HRESULT CreateDetailViewFromCircle(double x, double y, int kind, const VekMathPoint2D& center,
                                     double radius, VekIDftView* reference, Out view, Style style,
                                     Flag updateNow, Properties properties, int mask) override;
  HRESULT CreateDetailViewFromCircle(double x, double y, int kind, const VekMathPoint2D& center,
                                     double radius, VekIDftView* reference, Out view, Style style,
                                     Flag updateNow, Properties properties) override {
    // Leaving the mask out means VekDrwTakeSettings here, as in the other short overloads for
    // views made from a reference.
    return CreateDetailViewFromCircle(x, y, kind, center, radius, reference, view, style, updateNow,
                                      properties, VekDrwTakeSettings);
  }
  // For a profile that already exists as a sketch. It is not examined here as a drawn polygon or
  // circle is, so the caller answers for its being closed.
  HRESULT CreateDetailView(const VekMathPoint2D& position, int kind, VekISketch* profile,
                           VekIDftView* reference, Out view, Style style, int mask, bool updateNow,
                           Properties properties) override;
  HRESULT CreateSectionView(double x, double y, int mode, Points points, const VekMathVector& direction,
                            VekIDftView* reference, Out view, Style style, Flag updateNow,
                            Properties properties, int mask) override;
  HRESULT CreateSectionView(double x, double y, int mode, Points points, const VekMathVector& direction,
                            VekIDftView* reference, Out view, Style style, Flag updateNow,
                            Properties properties) override {
    return CreateSectionView(x, y, mode, points, direction, reference, view, style, updateNow, properties,
                             VekDrwTakeSettings);
  }
  HRESULT CreateSectionViewWithDepth(const VekMathPoint2D& position, int mode, VekISketch* profile,
                                     VekIDftLinkableObject* source, const VekMathVector& direction,
                                     VekIDftView* reference, Out view, Style style, int mask, bool updateNow,
                                     Properties properties, bool hasDepth) override;

  HRESULT CreateUnfoldedViewFromReference(double x, double y, int side, VekIDftView* reference, Out view,
                                          Style style, Flag updateNow, Properties properties,
                                          int mask) override;
  HRESULT CreateUnfoldedViewFromReference(double x, double y, int side, VekIDftView* reference, Out view,
                                          Style style, Flag updateNow, Properties properties) override {
    return CreateUnfoldedViewFromReference(x, y, side, reference, view, style, updateNow, properties,
                                           VekDrwTakeSettings);
  }
  HRESULT CreateUnfoldedViewFromReference(int side, VekIDftView* reference, Out view, Style style,
                                          int mask) override;

  // ---- From a 3D profile
  HRESULT CreateViewFrom3DProfile(double x, double y, int mode, VekOmbObjectInContext* profile,
                                  const VekMathVector* direction, Out view, Style style, Flag updateNow,
                                  Properties properties) override;

  // ---- From an annotation view of the 3D
  HRESULT CreateViewFrom3DAnnotationView(double x, double y, VekOmbObjectInContext* annotationView, Out view,
                                         Style style, Flag updateNow, Properties properties) override;
  HRESULT CreateViewFrom3DAnnotationView(VekIPLOInfo* annotationView, Out view, Style style,
                                         VekIDftView* reference) override;

 private:
  // ---- The frame of every creation
  VekISheet_var Sheet() { return GetImpl(0); }
  // Also used for the auxiliary reference view of a section or a clipping, which therefore starts
  // from the same record as the view that is asked for.
  HRESULT CreateViewOnSheet(const ViewCreation& creation, const VekMathPlane& plane, int viewType,
                            VekIDftView_var& view);
  // Called directly for a section that is not updated. A view without a reference passes null and
  // a mask of 0, which are also the defaults of FinishViewCreation.
  static HRESULT ApplySettings(const ViewCreation& creation, const VekIDftView_var& view,
                               VekIDftView* reference, int mask);
  // A view that cannot have the settings asked for is taken off the sheet again.
  static HRESULT FinishViewCreation(const ViewCreation& creation, const VekIDftView_var& view,
                                    VekIDftView* reference = nullptr, int mask = 0);
  // With the sources, orientation and settings of the reference view, and its mark in there. One that cannot
  // be made leaves nothing behind.
  HRESULT MakeDerivedView(const ViewCreation& creation, const DerivedView& derived, Out view);
  // Comes before the check of the sources, which then sees the converted list. The client methods
  // answer a failure of this step with E_FAIL.
  static HRESULT ConvertToLinkableList(VekIUnknownList* sources, VekIUnknownList_var& linkable);
  // To be called before the first view or sketch is created, so that a bad source leaves the sheet
  // unchanged.
  static HRESULT CheckSourceObjects(VekIUnknownList* sources);
  // Needs a view that is already on the sheet. For a section it has to run before the profile is
  // checked and the section defined.
  static HRESULT LinkSources(const VekIDftView_var& view, VekIUnknownList* sources);
  // The last step of the methods for clients. It gets the address of the caller's pointer, not the
  // view, so it does not matter that both arguments are written in one call: the view is in place
  // when the body runs.
  static HRESULT GiveToClient(HRESULT rc, Out view);
  // First of all: whoever asked for a view must not take the one that stood there before for the new one.
  static void Clear(Out view) {
    // A null address is tolerated here, so this can run ahead of the argument checks; the methods
    // that follow refuse it.
    if (view) *view = nullptr;
  }

  // ---- The ways to make one
  HRESULT MakeViewFromPlane(const ViewCreation& creation, const VekMathPlane& plane, int viewType,
                            VekIUnknownList* sources, Out view);
  // Marks the creation as internal and leaves the update to the caller.
  HRESULT MakeForLibrary(const VekMathPlane& plane, int viewType,
                         const VekListValVekIDftLinkableObject& sources, Out view, Style style,
                         VekBaseUnknown* rootContext);
  // Does not test its pointers: both public methods that use it refuse a null product, filter list
  // or out pointer first.
  HRESULT MakeFilteredView(const VekMathPlane& plane, int viewType, VekBaseUnknown* product,
                           VekIUnknownListImpl* filters, Out view, Style style, VekBaseUnknown* rootContext);
  // Needs a plane or a sketch. If there is a sketch it defines the cut, otherwise the plane does
  // and a line is drawn for it. The 3D profile is only passed on to the definition of the section.
  HRESULT MakeViewFromSketch(const ViewCreation& creation, const SectionMode& mode, const VekMathPlane* plane,
                             VekISketch_var sketch, const VekMathVector& direction, VekIUnknownList* sources,
                             Out view, VekBaseUnknown* profile3D = nullptr);
  // `reference`: in whose plane the profile of a section is drawn; null for one of its own.
  HRESULT MakeFromAnnotationView(const ViewCreation& creation, VekIPLOInfo* picked, VekIDftView* reference,
                                 Out view);
  HRESULT MakeSectionFromAnnotationPlane(const ViewCreation& creation, const Source3DView& source,
                                         VekIDftLinkableObject* link, VekIDftView* reference,
                                         VekIDftView_var& view);
  // The function draws the outline into a profile prepared in the reference view. It is called
  // once, before the detail view is made, and an error from it ends the creation.
  HRESULT MakeDrawnDetail(const ViewCreation& creation, int kind, VekIDftView* reference, int mask, Out view,
                          const std::function<HRESULT(NewProfile&)>& draw);
  HRESULT MakeUnfoldedView(const ViewCreation& creation, int side, VekIDftView* reference, int mask,
                           Out view);
  // Makes a new view one of the profile, which was drawn in the reference view, or copied from 3D.
  HRESULT DefineSection(const VekIDftView_var& view, const VekIDftView_var& reference,
                        const SectionMode& mode, const VekISketch_var& sketch, const VekMathVector& direction,
                        VekIUnknownList* sources, VekBaseUnknown* profile3D);
  // Replaces the sketch passed in with a new one on this sheet that shows the plane edge-on. Its
  // own plane is therefore not the plane that was given but one at right angles to it.
  HRESULT CreateSketchOnPlane(const VekMathPlane& plane, VekISketch_var& sketch);
};
