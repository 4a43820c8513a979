// What scripts do with drawings: they make, change and link views, and give materials their patterns.
//
// Whatever a script hands over may be wrong, so each operation checks it. It answers E_INVALIDARG or E_FAIL
// where it says nothing else. Texts and arrays may be null. A plane is an array of numbers: its origin, where
// it takes one, and its two directions, which need not have length 1. Points are X and Y in turns, as their
// view shows them. `side` tells from which side of a line one looks.
#pragma once

#include "platform/drafting/views.h"
#include "platform/runtime/scripting.h"

VEK_HANDLES(VekIADrawingGenViewProperties);
VEK_HANDLES(VekIAGenerativeViewLinks);

// ---- Sheets and views ----

// On sheets and views, beside VekIADrawingSheet and VekIADrawingView. A new view has the scale of its sheet.
class VekIADrawingScale : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingScale)
  virtual HRESULT GetScale(double& scale) = 0;  // paper / model
  virtual HRESULT SetScale(double scale) = 0;
};
VEK_HANDLES(VekIADrawingScale);

// On views.
class VekIALinkedView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIALinkedView)
  // What it shows; fails for a view that is drawn by hand.
  virtual HRESULT GetViewLinks(VekIAGenerativeViewLinks** links) = 0;
};
VEK_HANDLES(VekIALinkedView);

// Makes views at a place on the sheet. `objects` are products. `style` is the name of a view style, empty for
// none; `updateNow` computes the view at once.
class VekIADrawingDefineGenView : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingDefineGenView, VekIABase)
  using Properties = VekIADrawingGenViewProperties;
  using View = VekIADrawingView;
  virtual HRESULT MakeFrontView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                View** view) = 0;
  virtual HRESULT MakeIsometricView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                    const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                    View** view) = 0;
  // What one sees from another side of the reference view: 0 right, 1 left, 2 top, 3 bottom, 4 rear.
  virtual HRESULT MakeProjectionView(double x, double y, View* reference, int kind, const char16_t* style,
                                     VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
  // "SectionView" or "SectionCut"; "VekOffsetSectionProfile" or "VekAlignedSectionProfile". Side 0 or 1.
  virtual HRESULT MakeSectionFromPoints(double x, double y, SAFEARRAY* points, const char16_t* sectionKind,
                                        const char16_t* profileKind, std::int16_t side, View* reference,
                                        const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                        View** view) = 0;
  virtual HRESULT MakeCircularDetailView(double x, double y, double centerX, double centerY, double radius,
                                         View* reference, const char16_t* style, VARIANT_BOOL updateNow,
                                         Properties* properties, View** view) = 0;
  virtual HRESULT MakePolygonalDetailView(double x, double y, SAFEARRAY* points, View* reference,
                                          const char16_t* style, VARIANT_BOOL updateNow,
                                          Properties* properties, View** view) = 0;
  // Looks across the line between two points of the reference view. Side 0 or 1.
  virtual HRESULT MakeAuxiliaryView(double x, double y, double x1, double y1, double x2, double y2,
                                    std::int16_t side, View* reference, const char16_t* style,
                                    VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
  // An unfolded view of the first object.
  virtual HRESULT MakeViewFromPlane(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                    const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                    View** view) = 0;
  // Without reference view: the points lie in a plane through the origin of the model. Side 1 or -1.
  virtual HRESULT MakeSectionFromSketch(double x, double y, SAFEARRAY* objects, SAFEARRAY* points,
                                        const char16_t* sectionKind, const char16_t* profileKind,
                                        SAFEARRAY* directions, std::int16_t side, const char16_t* style,
                                        VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
};
VEK_HANDLES(VekIADrawingDefineGenView);

// ---- A view that is there ----

// All changes are followed by an update of the view, but for those of its links and style.
class VekIADrawingGenView : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingGenView, VekIABase)
  // Four points, of which the first and last tell what is left out: along X, or along Y for direction 1.
  virtual HRESULT MakeBreak(SAFEARRAY* points, double direction, double) = 0;
  // Clips the view. `computesAnew`: from the model, and not from the lines that are drawn.
  virtual HRESULT SetCircularDetailProfile(double x, double y, double radius, VARIANT_BOOL computesAnew) = 0;
  virtual HRESULT SetPolygonalDetailProfile(SAFEARRAY* points, VARIANT_BOOL computesAnew) = 0;
  // Opens the view within the outline, down to the plane.
  virtual HRESULT SetProfileInPlane(SAFEARRAY* points, SAFEARRAY* plane) = 0;
  // A corner, and the ends of the three edges that start there.
  virtual HRESULT SetBox3D(SAFEARRAY* corners) = 0;
  virtual HRESULT CopyBreakoutsTo(VekIADrawingView* other) = 0;
  virtual HRESULT CopyBox3DTo(VekIADrawingView* other) = 0;
  virtual HRESULT SetProjectionPlane(SAFEARRAY* directions) = 0;
  virtual HRESULT RemoveBreakView() = 0;
  virtual HRESULT RemoveDetail() = 0;
  virtual HRESULT RemoveBreakout() = 0;
  virtual HRESULT GetGenerationProperties(VekIADrawingGenViewProperties** properties) = 0;  // a copy
  virtual HRESULT ApplyGenerationProperties(VekIADrawingGenViewProperties* properties) = 0;
  virtual HRESULT RunUpdate() = 0;
  // The usual one: other views keep their places on the sheet.
  virtual HRESULT UpdateView() = 0;

  virtual HRESULT GetRootProduct(VekIABase** product) = 0;
  // The one that a detail, section or projection was taken from.
  virtual HRESULT GetReferenceView(VekIADrawingView** view) = 0;
  // A 3D axis system, and the product that it stands in.
  virtual HRESULT SetAxisSystemReference(VekIABase* product, VekIABase* element) = 0;
  virtual HRESULT GetAxisSystemReference(VekIABase** product, VekIABase** element) = 0;

  // Links count from 1. Each is a product; a representation and its product; or a body, its representation
  // and its product.
  virtual HRESULT GetLinkCount(int& count) = 0;
  virtual HRESULT GetLinkObjectCount(int link, int& count) = 0;
  virtual HRESULT GetLinkObjects(int link, SAFEARRAY** objects) = 0;
  // Without its last link, the view shows the whole model.
  virtual HRESULT RemoveLinkAt(int link) = 0;
  // The objects of all new links in a row.
  virtual HRESULT ReplaceLinks(int, SAFEARRAY* objects) = 0;
  // One more object of the model that is shown already, or another model instead.
  virtual HRESULT SetLink(SAFEARRAY* objects) = 0;

  virtual HRESULT GetStyleName(BSTR* name) = 0;
  virtual HRESULT SetStyleName(const char16_t* name) = 0;
  virtual HRESULT RemoveStyle() = 0;
  virtual HRESULT GetBrokenLineCount(int& count) = 0;
  virtual HRESULT GetBreakoutCount(int& count) = 0;
  virtual HRESULT IsClipping(VARIANT_BOOL& clipping) = 0;
  virtual HRESULT HasBox3D(VARIANT_BOOL& has) = 0;
};
VEK_HANDLES(VekIADrawingGenView);

// An operation that older scripts may still call: it answers that it does nothing.
#define VEK_RESERVED_OPERATION(number) \
  virtual HRESULT Reserved##number() { \
    return E_NOTIMPL;                  \
  }

// Makes any view one of another kind. Neither its place nor its links change, and it waits for its update
// where nothing else is said. Side 1 or any other.
class VekIAGenerativeViewBehavior : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAGenerativeViewBehavior)
  using View = VekIADrawingView;
  // Leaves alone what is up to date, or locked.
  virtual HRESULT UpdateView() = 0;
  // From now on UpdateView computes what is up to date, too.
  virtual HRESULT ForceUpdate() = 0;
  // The one object that a view of older drawings is linked to.
  virtual HRESULT GetDocument(VekIABase** object) = 0;
  virtual HRESULT SetDocument(VekIABase* object) = 0;
  virtual HRESULT GetHiddenLinesMode(int& mode) = 0;
  virtual HRESULT SetHiddenLinesMode(int mode) = 0;
  virtual HRESULT GetFilletRepresentation(int& representation) = 0;
  virtual HRESULT SetFilletRepresentation(int representation) = 0;
  virtual HRESULT GetParentView(View** view) = 0;
  VEK_RESERVED_OPERATION(10)
  VEK_RESERVED_OPERATION(11)
  VEK_RESERVED_OPERATION(12)
  VEK_RESERVED_OPERATION(13)
  VEK_RESERVED_OPERATION(14)
  VEK_RESERVED_OPERATION(15)
  VEK_RESERVED_OPERATION(16)
  virtual HRESULT SetGenerativeParameters(int mode) = 0;  // VekDrwGenerationMode
  // 1 dynamic, 2 shaded, 3 with edges; 4 and 5 the same two without light; 0 none of these.
  virtual HRESULT GetRasterMode(int& mode) = 0;
  virtual HRESULT SetRasterMode(int mode) = 0;
  virtual HRESULT DefineProjectionPlane(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  virtual HRESULT GetProjectionPlaneDirections(double& ux, double& uy, double& uz, double& vx, double& vy,
                                               double& vz) = 0;
  virtual HRESULT GetProjectionPlaneNormal(double& x, double& y, double& z) = 0;

  // A front view, an isometric one.
  virtual HRESULT DefineType1View(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  virtual HRESULT DefineType8View(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  // Kinds as for MakeProjectionView.
  virtual HRESULT DefineStandardView(View* reference, int kind) = 0;
  // "SectionCut", any other text for a section; "Aligned" or "Offset".
  virtual HRESULT DefineSectionFromParent(SAFEARRAY* points, const char16_t* sectionKind,
                                          const char16_t* profileKind, std::int16_t side, View* parent) = 0;
  virtual HRESULT DefineCircleDetail(double x, double y, double radius, View* parent) = 0;
  virtual HRESULT DefinePolygonDetail(SAFEARRAY* points, View* parent) = 0;
  virtual HRESULT DefineProjectionView(double x1, double y1, double x2, double y2, std::int16_t side,
                                       View* reference) = 0;
  virtual HRESULT DefineUnfoldedFromDirections(double ux, double uy, double uz, double vx, double vy,
                                               double vz) = 0;
  // Both lines, and the direction in which the view becomes shorter. It is computed at once.
  virtual HRESULT AddBreak(SAFEARRAY* lines, double dx, double dy) = 0;
  VEK_RESERVED_OPERATION(32)
  VEK_RESERVED_OPERATION(33)
  VEK_RESERVED_OPERATION(34)
  VEK_RESERVED_OPERATION(35)
  VEK_RESERVED_OPERATION(36)
  virtual HRESULT CopyBreakoutsTo(View* target) = 0;
  VEK_RESERVED_OPERATION(38)
  VEK_RESERVED_OPERATION(39)
  // What lies in front of the first plane, up to the second one, is taken away.
  virtual HRESULT DefineBreakoutFromProfile(SAFEARRAY* points, SAFEARRAY* depth, SAFEARRAY* front) = 0;
  VEK_RESERVED_OPERATION(41)
  virtual HRESULT ClipByCircle(double x, double y, double radius) = 0;
  // Clips the lines that are drawn.
  virtual HRESULT ClipByPolygonAlternate(SAFEARRAY* points) = 0;
  virtual HRESULT ClipByPolygon(SAFEARRAY* points) = 0;
  // As DefineSectionFromParent, with the plane in which the points lie.
  virtual HRESULT DefineSectionOnPlane(SAFEARRAY* points, const char16_t* sectionKind,
                                       const char16_t* profileKind, SAFEARRAY* plane, std::int16_t side) = 0;
  VEK_RESERVED_OPERATION(46)
  virtual HRESULT SetStyle(const char16_t* name) = 0;
  virtual HRESULT GetStyle(BSTR* name) = 0;
  // Parts that are smaller in space are not drawn.
  virtual HRESULT GetSmallestPartSize(double& size) = 0;
  virtual HRESULT SetSmallestPartSize(double size) = 0;
};
VEK_HANDLES(VekIAGenerativeViewBehavior);
#undef VEK_RESERVED_OPERATION

// ---- Properties ----

// How views are generated, each with the type by which scripts know it: whoever declares, answers or lists
// the operations goes through these.
#define VEK_SCRIPTED_VIEW_PROPERTIES(Property)                                                             \
  Property(int, FilletRep)           /* 1 boundaries, 2 projected edges, 3 symbolic, 4 edges, 0 none */    \
      Property(int, HiddenLinesMode) /* 1 or 0, as all numbers that switch something on or off */          \
      Property(VARIANT_BOOL, AutoHiddenLinesMode) Property(VARIANT_BOOL, CenterlineExtractionMode)         \
          Property(VARIANT_BOOL, ThreadExtractionMode) Property(VARIANT_BOOL, AxisLineExtractionMode)      \
              Property(int, 3DColorInheritance) Property(int, 3DPointExtractionMode)                       \
                  Property(std::int16_t, 3DPointsSymbol) Property(                                         \
                      int, RepresentationMode) /* 0 exact, 1 picture, 2 approximate, 3 shaded picture */   \
      Property(int, Scan3DRepsMode) Property(VARIANT_BOOL, OcclusionCullingMode)                           \
          Property(int, RasterMode) /* 0 dynamic, 1 shaded, 2 with edges; 3 and 4 without light */         \
      Property(int, RasterLODForVisu) Property(int, RasterLODForPrint) Property(double, RasterDPIForVisu)  \
          Property(double, RasterDPIForPrint) Property(double, LimitRepSize)                               \
              Property(std::int16_t, ApproximateParameters)                                                \
                  Property(int, WireframeExtractionMode) /* 1 wires, 2 wires that nothing hides, 0 none */ \
      Property(VARIANT_BOOL, PatternGenerationMode) Property(VARIANT_BOOL, SmoothEdgesGenerationMode)      \
          Property(VARIANT_BOOL, AnnCalloutGenerationMode) Property(VARIANT_BOOL, ClashDetectionMode)      \
              Property(VARIANT_BOOL, ShadedbackgroundForExact)                                             \
                  Property(VARIANT_BOOL, PolyhedralDataIntegrationInExact)

// What is never set, a new view has from the user's settings. Getters fail for it.
class VekIADrawingGenViewProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingGenViewProperties)
#define VEK_DECLARE_PROPERTY(Type, Name)      \
  virtual HRESULT Get##Name(Type& value) = 0; \
  virtual HRESULT Set##Name(Type value) = 0;
  VEK_SCRIPTED_VIEW_PROPERTIES(VEK_DECLARE_PROPERTY)
#undef VEK_DECLARE_PROPERTY
  // Colour of what operators cut: that of the 3D, or red, green and blue.
  virtual HRESULT GetBckColorPropertyForOp(VARIANT_BOOL& inherited, SAFEARRAY** color) = 0;
  virtual HRESULT SetBckColorPropertyForOp(VARIANT_BOOL inherited, SAFEARRAY* color) = 0;
};

// ---- Links ----

// What a view shows, product by product.
class VekIAGenerativeViewLinks : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIAGenerativeViewLinks, VekIABase)
  virtual HRESULT AddLink(VekIABase* product) = 0;
  // A walk over all links: it fails at the end.
  virtual HRESULT GetFirstLink(VekIABase** object) = 0;
  virtual HRESULT GetNextLink(VekIABase** object) = 0;
  virtual HRESULT RemoveAllLinks() = 0;
  virtual HRESULT CopyLinksTo(VekIAGenerativeViewLinks* other) = 0;
};

// ---- Materials ----

// On the drafting feature of a material: its cut faces get the pattern that was made last. Colours are
// packed: red in the highest byte, then green and blue.
class VekIADrawingDomain : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingDomain, VekIABase)
  // Families of parallel lines; each array has a value for each of them. The angle is in degrees.
  virtual HRESULT CreateHatchingPattern(const char16_t* name, int count, double offset, double angle,
                                        SAFEARRAY* pitches, SAFEARRAY* lineTypes, SAFEARRAY* thicknesses,
                                        SAFEARRAY* colors) = 0;
  virtual HRESULT CreateDottingPattern(const char16_t* name, double pitch, int dots, unsigned color,
                                       int shifted) = 0;
  virtual HRESULT CreateColoringPattern(const char16_t* name, unsigned color) = 0;
  virtual HRESULT CreateNonePattern(const char16_t* name) = 0;
};
VEK_HANDLES(VekIADrawingDomain);
