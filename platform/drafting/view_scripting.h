// What scripts do with drawings: they make, change and link views, and give materials their patterns.
//
// Python scripts read this header with `help`: the sentences above each interface and operation, and what the
// values mean. These mean the same wherever they occur, unless an operation says something else:
//
//   x, y         where the middle of what the view shows comes to stand on the sheet, in millimetres from its
//                lower left corner: an A3 sheet is 420 wide and 297 high
//   objects      products: [model], or parts of it, such as [model.GetItem(1)]
//   directions   which way of the model runs to the right on paper, and which one upwards:
//                [1, 0, 0, 0, 0, 1] draws the model from the front, [1, 0, 0, 0, 1, 0] from above
//   plane        a point of the plane, and its two directions, X, Y and Z of each
//   points       X and Y of each corner in turns, in millimetres of the model as its view shows it:
//                [0, 30, 100, 30] is a line, [0, 0, 40, 0, 40, 25] an outline with three corners
//   x1, y1, x2, y2  two points, in millimetres of the model, as the reference view shows them
//   centerX, centerY  the middle of the circle, in millimetres of the model, as the view shows it
//   radius       of the circle, in millimetres of the model
//   reference    the view from which the new one is taken
//   parent       the view from which this one is taken
//   kind         what one sees of the reference view: its right side (0), left (1), top (2), bottom (3) or
//                rear (4)
//   side         where one looks, going along the line: to its left (1), or to its right (0)
//   style        the name of a view style, empty for none
//   updateNow    True computes the view at once, False later: at the end, all views are brought up to date
//   properties   how the view is generated. It keeps a copy: change them before the next view
//   other, target  the view that is to be changed
//   product      the model, or a part of it
//   link         the number of the link, from 1 on
//   name         what it is called
//
// Whatever a script hands over may be wrong, so each operation checks it. It answers E_INVALIDARG or E_FAIL
// where it says nothing else. Texts and arrays may be null. Directions need not have length 1.
#pragma once

#include "platform/drafting/views.h"
#include "platform/runtime/scripting.h"

VEK_HANDLES(VekIADrawingGenViewProperties);
VEK_HANDLES(VekIAGenerativeViewLinks);

// ---- Sheets and views ----

// The scale of a sheet or view: 2 draws twice as large as the model is, 0.5 half as large.
class VekIADrawingScale : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingScale)
  virtual HRESULT GetScale(double& scale) = 0;
  // New views take that of the sheet, those that are there keep theirs.
  //   scale   paper / model
  virtual HRESULT SetScale(double scale) = 0;
};
VEK_HANDLES(VekIADrawingScale);

// What a view shows.
class VekIALinkedView : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIALinkedView)
  // Fails for a view that is drawn by hand.
  virtual HRESULT GetViewLinks(VekIAGenerativeViewLinks** links) = 0;
};
VEK_HANDLES(VekIALinkedView);

// Makes views on a sheet.
class VekIADrawingDefineGenView : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingDefineGenView, VekIABase)
  using Properties = VekIADrawingGenViewProperties;
  using View = VekIADrawingView;
  // Draws the model from any direction.
  virtual HRESULT MakeFrontView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                View** view) = 0;
  // As MakeFrontView; the view counts as an isometric one.
  //   directions   which way of the model runs to the right on paper, and which one upwards:
  //                [1, 1, 0, -1, 1, 2] shows front, right side and top alike
  virtual HRESULT MakeIsometricView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                    const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                    View** view) = 0;
  // Draws what one sees from another side of the reference view, and in line with that: of the place, one
  // value counts. Only the rear stands anywhere. As the sign in the title block says, the right side belongs
  // to the left of the reference view, and the top below it.
  virtual HRESULT MakeProjectionView(double x, double y, View* reference, int kind, const char16_t* style,
                                     VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
  // Cuts the reference view along a line. The section stands in line with that view, square to the cut: above
  // or below it when the line runs from left to right, beside it when it runs upwards. Of the place, one
  // value counts.
  //   sectionKind  "SectionView", or "SectionCut" without what lies behind the cut
  //   profileKind  "VekOffsetSectionProfile" for a straight or stepped line; "VekAlignedSectionProfile" for
  //                an angled one, whose pieces are laid side by side
  virtual HRESULT MakeSectionFromPoints(double x, double y, SAFEARRAY* points, const char16_t* sectionKind,
                                        const char16_t* profileKind, std::int16_t side, View* reference,
                                        const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                        View** view) = 0;
  // Shows what lies within a circle of the reference view, at the same scale: SetScale makes it larger.
  virtual HRESULT MakeCircularDetailView(double x, double y, double centerX, double centerY, double radius,
                                         View* reference, const char16_t* style, VARIANT_BOOL updateNow,
                                         Properties* properties, View** view) = 0;
  // Shows what lies within an outline of the reference view, at the same scale: SetScale makes it larger.
  virtual HRESULT MakePolygonalDetailView(double x, double y, SAFEARRAY* points, View* reference,
                                          const char16_t* style, VARIANT_BOOL updateNow,
                                          Properties* properties, View** view) = 0;
  // Looks across a line of the reference view, along the paper. The view moves into line with that one,
  // square to the line: it may not stand where it was to stand. Arrows halfway between both show where one
  // looks, so it belongs on the side that it shows.
  virtual HRESULT MakeAuxiliaryView(double x, double y, double x1, double y1, double x2, double y2,
                                    std::int16_t side, View* reference, const char16_t* style,
                                    VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
  // The flat pattern of the first object. Only sheet metal has one, and no STEP file brings it along.
  virtual HRESULT MakeViewFromPlane(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                    const char16_t* style, VARIANT_BOOL updateNow, Properties* properties,
                                    View** view) = 0;
  // A section without reference view: its line lies in a plane through the origin of the model. Whoever looks
  // along what runs upwards there sees the model upright, and the other way upside down.
  //   sectionKind  as for MakeSectionFromPoints
  //   profileKind  as for MakeSectionFromPoints
  //   directions   those of the plane
  //   side         where one looks, going along the line: to its left (1), or to its right (-1)
  virtual HRESULT MakeSectionFromSketch(double x, double y, SAFEARRAY* objects, SAFEARRAY* points,
                                        const char16_t* sectionKind, const char16_t* profileKind,
                                        SAFEARRAY* directions, std::int16_t side, const char16_t* style,
                                        VARIANT_BOOL updateNow, Properties* properties, View** view) = 0;
};
VEK_HANDLES(VekIADrawingDefineGenView);

// ---- A view that is there ----

// Changes a view that is there, and tells of it. What goes on to show keeps its place on the sheet. All
// changes are followed by the view's update, but for those of its links and style.
class VekIADrawingGenView : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingGenView, VekIABase)
  // Leaves out what lies between two lines, so that a long part becomes short. What lies to the left of them,
  // or below, keeps its place: Move brings what is left to where there is room.
  //   points      X and Y of four points in turns: the first one lies on one line, the last one on the other,
  //               and those between count for nothing
  //   direction   0 leaves out a piece along X, 1 along Y
  //   unused      any number
  virtual HRESULT MakeBreak(SAFEARRAY* points, double direction, double unused) = 0;
  // Clips the view: it shows what lies within a circle.
  //   computesAnew   True computes this from the model, False cuts the lines that are drawn
  virtual HRESULT SetCircularDetailProfile(double centerX, double centerY, double radius,
                                           VARIANT_BOOL computesAnew) = 0;
  // Clips the view: it shows what lies within an outline.
  //   computesAnew   True computes this from the model, False cuts the lines that are drawn
  virtual HRESULT SetPolygonalDetailProfile(SAFEARRAY* points, VARIANT_BOOL computesAnew) = 0;
  // Opens the view with a breakout. Within the outline it shows the model as if all in front of the plane
  // were away.
  //   plane    how deep: a point of the plane, and its two directions, X, Y, Z, X, Y, Z, X, Y, Z. It lies
  //            across the line of sight
  virtual HRESULT SetProfileInPlane(SAFEARRAY* points, SAFEARRAY* plane) = 0;
  // Shows what lies within a box.
  //   corners   one corner, and the ends of the three edges that start there: X, Y, Z of each
  virtual HRESULT SetBox3D(SAFEARRAY* corners) = 0;
  // Opens another view in the same way.
  virtual HRESULT CopyBreakoutsTo(VekIADrawingView* other) = 0;
  // Gives another view the same box.
  virtual HRESULT CopyBox3DTo(VekIADrawingView* other) = 0;
  // Looks at the model from another direction.
  virtual HRESULT SetProjectionPlane(SAFEARRAY* directions) = 0;
  // Shows again what breaks leave out.
  virtual HRESULT RemoveBreakView() = 0;
  // Shows all again that was clipped.
  virtual HRESULT RemoveDetail() = 0;
  // Closes the view where it was opened.
  virtual HRESULT RemoveBreakout() = 0;
  // A copy: ApplyGenerationProperties hands it back.
  virtual HRESULT GetGenerationProperties(VekIADrawingGenViewProperties** properties) = 0;
  // What was never set there stays as it is.
  virtual HRESULT ApplyGenerationProperties(VekIADrawingGenViewProperties* properties) = 0;
  // Computes the view, and moves others that stand in line with it.
  virtual HRESULT RunUpdate() = 0;
  // Computes the view; others keep their places on the sheet.
  virtual HRESULT UpdateView() = 0;

  // The whole model that the view belongs to.
  virtual HRESULT GetRootProduct(VekIABase** product) = 0;
  // The one that a detail, section or auxiliary view was taken from; get_ReferenceView knows that of others.
  virtual HRESULT GetReferenceView(VekIADrawingView** view) = 0;
  // Ties the view to a 3D axis system.
  //   product   in which the axis system stands
  //   element   the axis system
  virtual HRESULT SetAxisSystemReference(VekIABase* product, VekIABase* element) = 0;
  // The product in which the axis system stands, and the axis system.
  virtual HRESULT GetAxisSystemReference(VekIABase** product, VekIABase** element) = 0;

  // How many links say what the view shows.
  virtual HRESULT GetLinkCount(int& count) = 0;
  // How many objects a link names: one for a product, two for a representation, three for a body.
  virtual HRESULT GetLinkObjectCount(int link, int& count) = 0;
  // A product; a representation and its product; or a body, its representation and its product.
  //   objects   in this order
  virtual HRESULT GetLinkObjects(int link, SAFEARRAY** objects) = 0;
  // Without its last link, the view shows the whole model.
  virtual HRESULT RemoveLinkAt(int link) = 0;
  // Shows these objects alone.
  //   unused    any whole number
  //   objects   of all new links in a row, each as GetLinkObjects gives them: [model.GetItem(1)]
  virtual HRESULT ReplaceLinks(int unused, SAFEARRAY* objects) = 0;
  // Shows one more object of the model, or another model instead.
  //   objects   of one link, as GetLinkObjects gives them: [model.GetItem(1)]
  virtual HRESULT SetLink(SAFEARRAY* objects) = 0;

  // Fails for a view without style.
  virtual HRESULT GetStyleName(BSTR* name) = 0;
  //   name   of a view style, such as "DefaultGenerativeStyle.xml"
  virtual HRESULT SetStyleName(const char16_t* name) = 0;
  // Takes the style away from the view.
  virtual HRESULT RemoveStyle() = 0;
  virtual HRESULT GetBrokenLineCount(int& count) = 0;
  virtual HRESULT GetBreakoutCount(int& count) = 0;
  // Whether it shows no more than an outline holds.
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
// where nothing else is said.
class VekIAGenerativeViewBehavior : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAGenerativeViewBehavior)
  using View = VekIADrawingView;
  // Leaves alone what is up to date, or locked.
  virtual HRESULT UpdateView() = 0;
  // From now on UpdateView computes what is up to date, too.
  virtual HRESULT ForceUpdate() = 0;
  // The one object that a view of older drawings is linked to.
  virtual HRESULT GetDocument(VekIABase** object) = 0;
  // Links a view of older drawings to one object.
  //   object   the model, or a part of it
  virtual HRESULT SetDocument(VekIABase* object) = 0;
  virtual HRESULT GetHiddenLinesMode(int& mode) = 0;
  //   mode   0 draws no hidden lines, 3 those that tell something, any other number all
  virtual HRESULT SetHiddenLinesMode(int mode) = 0;
  virtual HRESULT GetFilletRepresentation(int& representation) = 0;
  //   representation   0 none, 1 boundaries, 2 symbolic, 3 edges, 4 projected edges
  virtual HRESULT SetFilletRepresentation(int representation) = 0;
  // The view that a detail or section was taken from.
  virtual HRESULT GetParentView(View** view) = 0;
  VEK_RESERVED_OPERATION(10)
  VEK_RESERVED_OPERATION(11)
  VEK_RESERVED_OPERATION(12)
  VEK_RESERVED_OPERATION(13)
  VEK_RESERVED_OPERATION(14)
  VEK_RESERVED_OPERATION(15)
  VEK_RESERVED_OPERATION(16)
  //   mode   0 exact lines, 1 a picture as SetRasterMode wants it, 2 lines on a grid of cells
  virtual HRESULT SetGenerativeParameters(int mode) = 0;
  virtual HRESULT GetRasterMode(int& mode) = 0;
  // How a raster view looks.
  //   mode   1 dynamic, 2 shaded, 3 shaded with edges; 4 and 5 the same two without light; 0, as any other
  //          number, lines alone
  virtual HRESULT SetRasterMode(int mode) = 0;
  // Looks at the model from another direction.
  //   ux, uy, uz   which way of the model runs to the right on paper
  //   vx, vy, vz   which way of the model runs upwards on paper
  virtual HRESULT DefineProjectionPlane(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  // Which way of the model runs to the right on paper, and which one upwards.
  virtual HRESULT GetProjectionPlaneDirections(double& ux, double& uy, double& uz, double& vx, double& vy,
                                               double& vz) = 0;
  // The direction from the model towards who looks at it.
  virtual HRESULT GetProjectionPlaneNormal(double& nx, double& ny, double& nz) = 0;

  // Becomes a front view.
  //   ux, uy, uz   which way of the model runs to the right on paper
  //   vx, vy, vz   which way of the model runs upwards on paper
  virtual HRESULT DefineType1View(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  // Becomes an isometric view.
  //   ux, uy, uz   which way of the model runs to the right on paper
  //   vx, vy, vz   which way of the model runs upwards on paper
  virtual HRESULT DefineType8View(double ux, double uy, double uz, double vx, double vy, double vz) = 0;
  // Shows what one sees from another side of the reference view.
  virtual HRESULT DefineStandardView(View* reference, int kind) = 0;
  // Becomes a section of the parent view.
  //   sectionKind  "SectionCut" without what lies behind the cut, any other text with it
  //   profileKind  "Offset" for a straight or stepped line; "Aligned" for an angled one, whose pieces are
  //                laid side by side
  virtual HRESULT DefineSectionFromParent(SAFEARRAY* points, const char16_t* sectionKind,
                                          const char16_t* profileKind, std::int16_t side, View* parent) = 0;
  // Becomes a detail of the parent view.
  virtual HRESULT DefineCircleDetail(double centerX, double centerY, double radius, View* parent) = 0;
  // Becomes a detail of the parent view.
  virtual HRESULT DefinePolygonDetail(SAFEARRAY* points, View* parent) = 0;
  // Looks across a line of the reference view, along the paper.
  virtual HRESULT DefineProjectionView(double x1, double y1, double x2, double y2, std::int16_t side,
                                       View* reference) = 0;
  // Becomes the flat pattern of sheet metal.
  //   ux, uy, uz   which way of the model runs to the right on paper
  //   vx, vy, vz   which way of the model runs upwards on paper
  virtual HRESULT DefineUnfoldedFromDirections(double ux, double uy, double uz, double vx, double vy,
                                               double vz) = 0;
  // Leaves out what lies between two lines, and computes the view at once.
  //   lines    the ends of the first line, then of the second one: X, Y of each
  //   dx, dy   the direction in which the view becomes shorter: 1, 0 along X or 0, 1 along Y
  virtual HRESULT AddBreak(SAFEARRAY* lines, double dx, double dy) = 0;
  VEK_RESERVED_OPERATION(32)
  VEK_RESERVED_OPERATION(33)
  VEK_RESERVED_OPERATION(34)
  VEK_RESERVED_OPERATION(35)
  VEK_RESERVED_OPERATION(36)
  // Opens another view in the same way.
  virtual HRESULT CopyBreakoutsTo(View* target) = 0;
  VEK_RESERVED_OPERATION(38)
  VEK_RESERVED_OPERATION(39)
  // Opens the view within an outline. What lies in front of the first plane, up to the second one, is taken
  // away.
  //   depth    a plane, across the line of sight: a point, and two directions, X, Y, Z, X, Y, Z, X, Y, Z
  //   front    another such plane, before the first one
  virtual HRESULT DefineBreakoutFromProfile(SAFEARRAY* points, SAFEARRAY* depth, SAFEARRAY* front) = 0;
  VEK_RESERVED_OPERATION(41)
  // Clips the view: it shows what lies within a circle.
  virtual HRESULT ClipByCircle(double centerX, double centerY, double radius) = 0;
  // Clips the lines that are drawn.
  virtual HRESULT ClipByPolygonAlternate(SAFEARRAY* points) = 0;
  // Clips the view: it shows what lies within an outline.
  virtual HRESULT ClipByPolygon(SAFEARRAY* points) = 0;
  // Becomes a section along a line in any plane of the model.
  //   sectionKind  as for DefineSectionFromParent
  //   profileKind  as for DefineSectionFromParent
  virtual HRESULT DefineSectionOnPlane(SAFEARRAY* points, const char16_t* sectionKind,
                                       const char16_t* profileKind, SAFEARRAY* plane, std::int16_t side) = 0;
  VEK_RESERVED_OPERATION(46)
  //   name   of a view style, such as "DefaultGenerativeStyle.xml"
  virtual HRESULT SetStyle(const char16_t* name) = 0;
  // Fails for a view without style.
  virtual HRESULT GetStyle(BSTR* name) = 0;
  virtual HRESULT GetSmallestPartSize(double& size) = 0;
  // Parts that are smaller in space are not drawn.
  //   size   in millimetres
  virtual HRESULT SetSmallestPartSize(double size) = 0;
};
VEK_HANDLES(VekIAGenerativeViewBehavior);
#undef VEK_RESERVED_OPERATION

// ---- Properties ----

// How views are generated: the type by which scripts know each property, its name, and what its values mean.
// Whoever declares, answers or lists the operations goes through these.
// clang-format off
#define VEK_SCRIPTED_VIEW_PROPERTIES(Property)                                                               \
  Property(int, FilletRep, "1 boundaries, 2 projected edges, 3 symbolic, 4 edges, 0 none")                   \
  Property(int, HiddenLinesMode, "1 draws hidden lines, any other number does not")                          \
  Property(VARIANT_BOOL, AutoHiddenLinesMode, "True draws hidden lines, but none of threads")                \
  Property(VARIANT_BOOL, CenterlineExtractionMode, "True draws center lines")                                \
  Property(VARIANT_BOOL, ThreadExtractionMode, "True draws threads")                                         \
  Property(VARIANT_BOOL, AxisLineExtractionMode, "True draws axis lines")                                    \
  Property(int, 3DColorInheritance, "1 draws lines in the colours of the model, 0 in black")                 \
  Property(int, 3DPointExtractionMode, "1 draws the points of the model, 0 does not")                        \
  Property(std::int16_t, 3DPointsSymbol, "the number of the symbol for these points")                        \
  Property(int, RepresentationMode, "0, 1 exact lines; 2 lines on a grid; 3 a picture if RasterMode is set") \
  Property(int, Scan3DRepsMode, "2 leaves the model unloaded when the drawing is opened, 0 loads it")        \
  Property(VARIANT_BOOL, OcclusionCullingMode, "True leaves out parts early that others hide")               \
  Property(int, RasterMode, "of pictures: 1 shaded, 2 with edges; 3 and 4 the same without light")           \
  Property(int, RasterLODForVisu, "on the screen: 0 coarse, 1 normal, 2 fine, 3 as RasterDPIForVisu says")   \
  Property(int, RasterLODForPrint, "in print: 0 coarse, 1 normal, 2 fine, 3 as RasterDPIForPrint says")      \
  Property(double, RasterDPIForVisu, "dots per inch on the screen; until both are set, detail is ignored")   \
  Property(double, RasterDPIForPrint, "dots per inch in print; until both are set, detail is ignored")       \
  Property(double, LimitRepSize, "smaller parts are not drawn, in millimetres of the model")                 \
  Property(std::int16_t, ApproximateParameters, "how fine approximate lines are, from 1 to 15")              \
  Property(int, WireframeExtractionMode, "1 draws wires, 2 also where something hides them, 0 none")         \
  Property(VARIANT_BOOL, PatternGenerationMode, "True hatches what is cut")                                  \
  Property(VARIANT_BOOL, SmoothEdgesGenerationMode, "True draws edges where faces meet smoothly")            \
  Property(VARIANT_BOOL, AnnCalloutGenerationMode, "True marks a section by an annotation")                  \
  Property(VARIANT_BOOL, ClashDetectionMode, "True looks for parts that run into each other")                \
  Property(VARIANT_BOOL, ShadedbackgroundForExact, "True puts a shaded picture behind exact lines")          \
  Property(VARIANT_BOOL, PolyhedralDataIntegrationInExact, "True draws meshes among exact lines, too")
// clang-format on

// How new views are generated. Each keeps a copy, so a change holds for those that are made after it. What is
// never set, they have from the user's settings: to ask for it fails.
class VekIADrawingGenViewProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIADrawingGenViewProperties)
#define VEK_DECLARE_PROPERTY(Type, Name, text) \
  virtual HRESULT Get##Name(Type& value) = 0;  \
  virtual HRESULT Set##Name(Type value) = 0;
  VEK_SCRIPTED_VIEW_PROPERTIES(VEK_DECLARE_PROPERTY)
#undef VEK_DECLARE_PROPERTY
  // Whether cut faces have the colour of the model, and their own one if not.
  virtual HRESULT GetBckColorPropertyForOp(VARIANT_BOOL& inherited, SAFEARRAY** color) = 0;
  // The colour of cut faces where SetShadedbackgroundForExact puts a picture behind them.
  //   inherited   True takes that of the model
  //   color       red, green and blue, from 0 to 255
  virtual HRESULT SetBckColorPropertyForOp(VARIANT_BOOL inherited, SAFEARRAY* color) = 0;
};

// ---- Links ----

// What a view shows, product by product.
class VekIAGenerativeViewLinks : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIAGenerativeViewLinks, VekIABase)
  // Shows one more product.
  virtual HRESULT AddLink(VekIABase* product) = 0;
  // Begins a walk over all links.
  virtual HRESULT GetFirstLink(VekIABase** object) = 0;
  // Goes on with it. Fails at the end.
  virtual HRESULT GetNextLink(VekIABase** object) = 0;
  // The view keeps what it shows, and is computed no more until it has a new link.
  virtual HRESULT RemoveAllLinks() = 0;
  // Another view shows the same.
  //   other   its links
  virtual HRESULT CopyLinksTo(VekIAGenerativeViewLinks* other) = 0;
};

// ---- Materials ----

// How the cut faces of a material are drawn: with the pattern that was made last. Colours are packed, red in
// the highest byte, then green and blue: 0xff000000 is red.
class VekIADrawingDomain : public virtual VekIABase {
  VEK_DECLARE_INTERFACE(VekIADrawingDomain, VekIABase)
  // Families of parallel lines. Each list has a value for each of them.
  //   count         how many families
  //   offset        by which all lines are moved, in millimetres on paper
  //   angle         of all lines, in degrees
  //   pitches       from line to line, in millimetres on paper
  //   lineTypes     1 solid, 2 dashed, 4 chain, 5 double chain, 6 dotted
  //   thicknesses   1 thin, 2 thick
  //   colors        such as 0xff000000 for red
  virtual HRESULT CreateHatchingPattern(const char16_t* name, int count, double offset, double angle,
                                        SAFEARRAY* pitches, SAFEARRAY* lineTypes, SAFEARRAY* thicknesses,
                                        SAFEARRAY* colors) = 0;
  // Dots in rows.
  //   pitch     from dot to dot, in millimetres on paper
  //   dots      any whole number: all dots look alike
  //   color     such as 0xff000000 for red
  //   shifted   any whole number: the rows stay as they are
  virtual HRESULT CreateDottingPattern(const char16_t* name, double pitch, int dots, unsigned color,
                                       int shifted) = 0;
  // Fills the faces.
  //   color   such as 0xff000000 for red
  virtual HRESULT CreateColoringPattern(const char16_t* name, unsigned color) = 0;
  // Leaves the faces empty.
  virtual HRESULT CreateNonePattern(const char16_t* name) = 0;
};
VEK_HANDLES(VekIADrawingDomain);
