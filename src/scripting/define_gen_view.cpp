// New views on a sheet, as scripts ask for them.
#include "api/creation_geometry.h"
#include "api/derived_view.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_scripting.h"
#include "platform/features/fields.h"
#include "platform/products/occurrences.h"
#include "scripting/reported_object.h"
#include "scripting/script_profiles.h"

namespace {

// What a script says of every new view.
struct NewView {
  // These fields are filled by position from braces in the public methods below, so their order
  // must stay x, y, style, updateNow, properties, out. Swapping x and y would still compile.
  double x, y;
  // Empty means that no style is asked for. Make then skips its check that the view got one.
  const char16_t* style;
  VARIANT_BOOL updateNow;
  // Required. Make casts what stands behind it to VekDftGenViewProperties and fails with E_FAIL
  // when it is something else.
  VekIADrawingGenViewProperties* properties;
  // Where the script gets its view. Make sets it to null before any other check, so a refused call
  // leaves null there and not an old pointer.
  VekIADrawingView** out;
};

// The same for the factory.
struct Creation {
  // A reference to what Make holds in a handle on its stack. A Creation must therefore not outlive
  // the call of `create`.
  VekIDftGenViewFactory& factory;
  VekUnicodeString style;
  // Just 0 or 1. VARIANT_TRUE is -1, which would turn into 255 here, so Make compares with
  // VARIANT_FALSE instead of converting.
  unsigned char updateNow;
  VekDftGenViewProperties* properties;
  // Points into a handle that belongs to Make. The script sees the view only after Make has
  // checked it and given it on.
  VekIDftView** view;
};

// Why the factory made no view is not for scripts to know.
HRESULT HideReason(HRESULT rc) {
  // Success codes pass unchanged: S_FALSE stays S_FALSE, while a failure such as E_INVALIDARG
  // becomes E_FAIL. E_INVALIDARG from a method that uses this thus comes from its own checks or
  // those in Make.
  return FAILED(rc) ? E_FAIL : rc;
}

}  // namespace

// Makes nine kinds of view on the sheet that it extends. Each public method packs the common
// arguments into a NewView and hands Make a lambda with its own checks and its factory call. Make
// checks the common part first, runs the lambda, then marks the view and gives it to the script.
// Each method has its own operation number from 1 to 9, which goes to Report; the 9 given to the
// base matches the highest.
class VekDrwDefineGenViewExt : public ReportedObject<VekIADrawingDefineGenView, 9> {
  VEK_COMPONENT(VekDrwDefineGenViewExt, VekBaseObject)
 public:
  // `directions` takes six numbers, two directions from which the projection plane is built.
  // `objects` needs at least one product, and a single object of another sort refuses them all.
  HRESULT MakeFrontView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions, const char16_t* style,
                        VARIANT_BOOL updateNow, VekIADrawingGenViewProperties* properties,
                        VekIADrawingView** view) override;
  HRESULT MakeIsometricView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                            const char16_t* style, VARIANT_BOOL updateNow,
                            VekIADrawingGenViewProperties* properties, VekIADrawingView** view) override;
  // `kind` is the script's own number from 0 to 4, not a value of the platform. The definition
  // maps it through a table.
  HRESULT MakeProjectionView(double x, double y, VekIADrawingView* reference, int kind, const char16_t* style,
                             VARIANT_BOOL updateNow, VekIADrawingGenViewProperties* properties,
                             VekIADrawingView** view) override;
  // Here `side` is 0 or 1, and the plane comes from the reference view, which must stand on this
  // sheet.
  HRESULT MakeSectionFromPoints(double x, double y, SAFEARRAY* points, const char16_t* sectionKind,
                                const char16_t* profileKind, std::int16_t side, VekIADrawingView* reference,
                                const char16_t* style, VARIANT_BOOL updateNow,
                                VekIADrawingGenViewProperties* properties, VekIADrawingView** view) override;
  HRESULT MakeCircularDetailView(double x, double y, double centerX, double centerY, double radius,
                                 VekIADrawingView* reference, const char16_t* style, VARIANT_BOOL updateNow,
                                 VekIADrawingGenViewProperties* properties, VekIADrawingView** view) override;
  HRESULT MakePolygonalDetailView(double x, double y, SAFEARRAY* points, VekIADrawingView* reference,
                                  const char16_t* style, VARIANT_BOOL updateNow,
                                  VekIADrawingGenViewProperties* properties,
                                  VekIADrawingView** view) override;
  // The two points give the line to look across. Their distance does not matter as long as it is
  // not zero.
  HRESULT MakeAuxiliaryView(double x, double y, double x1, double y1, double x2, double y2, std::int16_t side,
                            VekIADrawingView* reference, const char16_t* style, VARIANT_BOOL updateNow,
                            VekIADrawingGenViewProperties* properties, VekIADrawingView** view) override;
  HRESULT MakeViewFromPlane(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                            const char16_t* style, VARIANT_BOOL updateNow,
                            VekIADrawingGenViewProperties* properties, VekIADrawingView** view) override;
  // This section has no reference view, so it needs directions for its plane and products to show.
  // Its `side` is 1 or -1, unlike the 0 or 1 of MakeSectionFromPoints.
  HRESULT MakeSectionFromSketch(double x, double y, SAFEARRAY* objects, SAFEARRAY* points,
                                const char16_t* sectionKind, const char16_t* profileKind,
                                SAFEARRAY* directions, std::int16_t side, const char16_t* style,
                                VARIANT_BOOL updateNow, VekIADrawingGenViewProperties* properties,
                                VekIADrawingView** view) override;

 private:
  // Around all nine: `create` checks what is left to check, and calls the factory.
  template <class Create>
  HRESULT Make(int operation, const NewView& asked, Create create);
  // The front and the isometric view differ in their operation number and factory call alone, so
  // they share their checks here.
  HRESULT MakeFrontOrIsoView(bool isIsometric, SAFEARRAY* objects, SAFEARRAY* directions,
                             const NewView& asked);
  bool HasOnSheet(const VekIDftView_var& view);
};
// The extended object is the sheet itself. That is why `this` can be asked for the factory and for
// VekISheet, and why GetImpl(0) can be compared with the sheet of a view.
VEK_EXTENSION(VekDrwDefineGenViewExt, VekDataExtension, "Sheet")
VEK_ANSWERS(VekDrwDefineGenViewExt, VekIADrawingDefineGenView)

static bool HasStyle(const VekIDftView_var& view) {
  // The view is asked for its generated feature, which may be missing. Only the success of
  // GetGPSName counts, the name it returns is not compared with the one asked for.
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  VekUnicodeString name;
  return VekDemand(feature && SUCCEEDED(feature->GetGPSName(&name)), kNoSuchStyle);
}

// The order matters: the out pointer is checked and cleared first, then the common arguments, then
// the factory and properties, and `create` runs last. A lambda can thus rely on finite x and y, a
// factory and properties, and checks only what is its own.
template <class Create>
HRESULT VekDrwDefineGenViewExt::Make(int operation, const NewView& asked, Create create) {
  return Report(operation, [&] {
    if (!asked.out) return E_INVALIDARG;
    *asked.out = nullptr;
    // No value means that the text was refused, which is E_INVALIDARG. An empty name is a value
    // and passes.
    const auto style = ReadStyleName(asked.style);
    if (!asked.properties || !style || !AreFinite({asked.x, asked.y})) return E_INVALIDARG;
    // The conversion asks the sheet for its factory interface. Null means that it has none, which
    // is a failure of the object and not of the arguments, hence E_FAIL.
    const VekIDftGenViewFactory_var factory = this;
    auto* properties = VekSysDynamicCast<VekDftGenViewProperties>(asked.properties->GetImpl(0));
    if (!factory || !properties) return E_FAIL;

    // Holds the view until the end, so the early returns below release this reference by
    // themselves.
    VekIDftView_var view;
    const HRESULT rc =
        create(Creation{*factory, *style, asked.updateNow != VARIANT_FALSE, properties, view.Receive()});
    // The view decides, not the code. Success without a view becomes E_FAIL, whereas a failure
    // with a view goes on, so the script still gets that view along with the failing code.
    if (!view) return FAILED(rc) ? rc : E_FAIL;
    // The factory makes a view without style where it finds none.
    if (!style->IsEmpty() && !HasStyle(view)) return E_FAIL;
    // The value that tells views made by scripts from others in the field set below.
    constexpr int kMadeByScript = 2;
    VekFields(view).SetInteger("PyrVBCreated", kMadeByScript);
    const HRESULT given = VekIADrawingView_var(view).GiveTo(asked.out);
    // A failure of the factory comes before the result of GiveTo. With rc = E_FAIL and a view
    // handed out well, the script gets E_FAIL and the view.
    return FAILED(rc) ? rc : given;
  });
}

// ---- From planes ----

// Links to these products. None when there is no product, or another object among them.
static VekHandle<VekIUnknownListImpl> LinkProducts(SAFEARRAY* array) {
  // No value when the array can't be read. An empty array is refused too, since a view without
  // products would have nothing to show.
  const auto objects = ReadObjects(array);
  if (!objects || !VekDemand(objects->Size() > 0, "objects is empty")) return nullptr;
  const VekHandle<VekIUnknownListImpl> links = new VekIUnknownListImpl;
  // Positions in the list count from 0. MakeViewFromPlane relies on that when it takes item 0 as
  // the first product.
  unsigned position = 0;
  for (const VekBaseUnknown_var& object : *objects) {
    // Null when the object is no product. The check below also wants VekIPrdObject, so an object
    // must answer both before a link is built.
    const VekIProduct_var product = object;
    VekIDftLinkableObject_var link;
    if (!VekDemand(product && VekIPrdObject_var(object),
                   "objects must hold products: the model, or parts of it") ||
        FAILED(VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, product, nullptr, link.Receive())))
      return nullptr;
    // Links keep the order of the array. Since one bad object ends the loop with null, a returned
    // list has exactly one link for each object.
    links->Add(position++, link);
  }
  return links;
}

// None unless both directions are there.
static std::optional<ScriptDirections> ReadDirections(SAFEARRAY* array) {
  // Six numbers, three for each direction. An array that can't be read so gives no value.
  const auto numbers = ReadNumbers(array, "directions", 6);
  if (!numbers) return std::nullopt;
  const ScriptDirections directions = GetDirections(*numbers);
  // Refuses a direction of length zero, such as 1,0,0,0,0,0 whose second half is null. Whether the
  // two make a plane is a separate question, which GetPlane answers for the callers.
  return directions.AreLongerThan(0) ? std::optional(directions) : std::nullopt;
}

HRESULT VekDrwDefineGenViewExt::MakeFrontOrIsoView(bool isIsometric, SAFEARRAY* objects,
                                                   SAFEARRAY* directions, const NewView& asked) {
  return Make(isIsometric ? 2 : 1, asked, [&](const Creation& made) {
    const auto given = ReadDirections(directions);
    // Empty both when the directions were refused and when no plane can be made of them, so the
    // one check below covers both cases.
    const auto plane = given ? given->GetPlane() : std::nullopt;
    if (!plane) return E_INVALIDARG;
    // The links come after the plane, so wrong directions are told as E_INVALIDARG before any link
    // is built. Wrong objects are E_FAIL.
    const auto links = LinkProducts(objects);
    if (!links) return E_FAIL;
    // The platform can throw here. The catch turns its error into a code, so that it does not
    // leave the lambda as an exception.
    try {
      return isIsometric ? made.factory.CreateIsometricView(asked.x, asked.y, *plane, links, made.view,
                                                            made.style, made.updateNow, made.properties)
                         : made.factory.CreateFrontView(asked.x, asked.y, *plane, links, made.view,
                                                        made.style, made.updateNow, made.properties, false);
    } catch (const VekErrorPtr<VekError>&) {
      return E_FAIL;
    }
  });
}

HRESULT VekDrwDefineGenViewExt::MakeFrontView(double x, double y, SAFEARRAY* objects, SAFEARRAY* directions,
                                              const char16_t* style, VARIANT_BOOL updateNow,
                                              VekIADrawingGenViewProperties* properties,
                                              VekIADrawingView** view) {
  return MakeFrontOrIsoView(false, objects, directions, {x, y, style, updateNow, properties, view});
}
HRESULT VekDrwDefineGenViewExt::MakeIsometricView(double x, double y, SAFEARRAY* objects,
                                                  SAFEARRAY* directions, const char16_t* style,
                                                  VARIANT_BOOL updateNow,
                                                  VekIADrawingGenViewProperties* properties,
                                                  VekIADrawingView** view) {
  return MakeFrontOrIsoView(true, objects, directions, {x, y, style, updateNow, properties, view});
}

HRESULT VekDrwDefineGenViewExt::MakeViewFromPlane(double x, double y, SAFEARRAY* objects,
                                                  SAFEARRAY* directions, const char16_t* style,
                                                  VARIANT_BOOL updateNow,
                                                  VekIADrawingGenViewProperties* properties,
                                                  VekIADrawingView** view) {
  // Unlike the front view, this one answers E_FAIL when the directions can be read but make no
  // plane.
  return Make(8, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    const auto given = ReadDirections(directions);
    if (!given) return E_INVALIDARG;
    const auto plane = given->GetPlane();
    const auto links = LinkProducts(objects);
    // Every object must be a product, but only the first one, with its context, goes to the
    // factory. For an array of three products the other two are checked and not used.
    VekIDftLinkableObject_var first;
    if (!plane || !links || FAILED(links->Item(0, VekIDftLinkableObject::ClassId(), first.ReceiveAny())))
      return E_FAIL;
    return HideReason(made.factory.CreateUnfoldedView(x, y, *plane, first->GetObjectInContext(), made.view,
                                                      made.style, made.updateNow, made.properties));
  });
}

// ---- From other views ----

static bool IsSide(std::int16_t side) {
  // For the methods with a reference view. They pass on `side == 1`, so without this check a 2 or
  // a -1 would quietly count as 0.
  return VekDemand(side == 0 || side == 1, "the side must be 0 or 1");
}
static bool IsLine(const VekListValVekMathPoint2D& points) {
  // LookAcross is given points 1 and 2 of the list, so the sections must not get that far with
  // fewer than two.
  return VekDemand(points.Size() >= 2, "a line needs two points");
}
bool VekDrwDefineGenViewExt::HasOnSheet(const VekIDftView_var& view) {
  // The view must not be null, as it is used without a check; callers test it first. A view that
  // has no sheet counts as standing on another one.
  VekIDftSheet_var sheet;
  view->GetSheet(VekIDftSheet::ClassId(), sheet.ReceiveAny());
  return VekDemand(sheet && sheet->IsEqual(GetImpl(0)), "the reference view stands on another sheet");
}

HRESULT VekDrwDefineGenViewExt::MakeProjectionView(double x, double y, VekIADrawingView* referenceView,
                                                   int kind, const char16_t* style, VARIANT_BOOL updateNow,
                                                   VekIADrawingGenViewProperties* properties,
                                                   VekIADrawingView** view) {
  return Make(3, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    constexpr int kNoSide = VekDrwManualView;  // the factory makes none
    // The index is the script's kind: 0 is right, 1 left, 2 top, 3 bottom, 4 rear. Scripts depend
    // on this order, so new sides belong at the end, with the message below changed to match.
    constexpr int kSides[] = {VekDrwRightView, VekDrwLeftView, VekDrwTopView, VekDrwBottomView,
                              VekDrwRearView};
    const VekIDftView_var reference = referenceView;
    if (!reference) return E_INVALIDARG;
    // Both bounds are tested before the table is read, so kSides[kind] is never reached with -1 or
    // 5.
    const bool isSide = kind >= 0 && kind < static_cast<int>(std::size(kSides));
    // A wrong kind does not return here. It is reported by VekDemand and becomes kNoSide, for
    // which the factory makes no view, so the script gets E_FAIL and not E_INVALIDARG.
    const int side = VekDemand(isSide, "the kind must be 0 to 4") ? kSides[kind] : kNoSide;
    return HideReason(made.factory.CreateUnfoldedViewFromReference(
        x, y, side, reference, made.view, made.style, made.updateNow, made.properties, VekDrwTakeSettings));
  });
}

HRESULT VekDrwDefineGenViewExt::MakeAuxiliaryView(double x, double y, double x1, double y1, double x2,
                                                  double y2, std::int16_t side,
                                                  VekIADrawingView* referenceView, const char16_t* style,
                                                  VARIANT_BOOL updateNow,
                                                  VekIADrawingGenViewProperties* properties,
                                                  VekIADrawingView** view) {
  return Make(7, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    const VekIDftView_var reference = referenceView;
    // Asked of the reference view, as its projection plane is needed for the sight. A view without
    // this interface is refused as a wrong argument.
    const VekIGenerSpec_var parameters = reference;
    // Testing the difference covers all four coordinates, as NaN or infinity in one of them
    // carries over. It also refuses finite points whose difference overflows, such as -1e308 and
    // 1e308.
    const VekMathVector2D line(x2 - x1, y2 - y1);
    if (!parameters || !IsSide(side) || !AreFinite({line.GetX(), line.GetY()}) ||
        !VekDemand(line.Norm() > 0, "the two points are the same"))
      return E_INVALIDARG;
    // The line is flat, in two dimensions. The projection plane of the reference view is what
    // gives the sight its direction in space, and `side` picks which way to look.
    const VekMathVector sight = LookAcross(line, parameters->GetProjectionPlane(), side == 1);
    return HideReason(made.factory.CreateProjectionView(x, y, sight, reference, made.view, made.style,
                                                        made.updateNow, made.properties, nullptr,
                                                        VekDrwTakeSettings));
  });
}

// ---- Sections ----

// None for texts that tell of no section.
static std::optional<SectionMode> ReadSectionMode(const char16_t* section, const char16_t* profile) {
  // Texts must match to the letter, with no default for others.
  const VekUnicodeString sectionText = VekUnicodeString().BuildFromBSTR(section),
                         profileText = VekUnicodeString().BuildFromBSTR(profile);
  // Each flag is true for one of two allowed texts. False alone does not prove the other text, so
  // the checks below compare again before the flags are used.
  const bool isCut = sectionText == "SectionCut", isAligned = profileText == "VekAlignedSectionProfile";
  if (!VekDemand(isCut || sectionText == "SectionView",
                 "the section must be a \"SectionView\" or \"SectionCut\"") ||
      !VekDemand(isAligned || profileText == "VekOffsetSectionProfile",
                 "the profile must be a \"VekOffsetSectionProfile\" or \"VekAlignedSectionProfile\""))
    return std::nullopt;
  // "SectionCut" with "VekOffsetSectionProfile" gives the offset profile and VekSectionFacesOnly.
  // "SectionView" differs in the second value, VekSectionAndBehind.
  return SectionMode(isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile,
                     isCut ? VekSectionFacesOnly : VekSectionAndBehind);
}

HRESULT VekDrwDefineGenViewExt::MakeSectionFromPoints(
    double x, double y, SAFEARRAY* array, const char16_t* sectionKind, const char16_t* profileKind,
    std::int16_t side, VekIADrawingView* referenceView, const char16_t* style, VARIANT_BOOL updateNow,
    VekIADrawingGenViewProperties* properties, VekIADrawingView** view) {
  return Make(4, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    const VekIDftView_var reference = referenceView;
    const VekIGenerSpec_var parameters = reference;
    const auto points = ReadPoints(array);
    const auto mode = ReadSectionMode(sectionKind, profileKind);
    // IsLine reads the points, so it must stay behind the test that there are any. The sheet is
    // compared afterwards, when `parameters` shows that the reference view is there.
    if (!parameters || !points || !IsLine(*points) || !mode || !IsSide(side)) return E_INVALIDARG;
    if (!HasOnSheet(reference)) return E_FAIL;
    int diagnosis = 0;
    // The kind of profile goes in as the script's text, which ReadSectionMode has already found to
    // be one of the two known ones.
    const HRESULT analysed = VekDftGenModelToolbox::AnalyzeProfilePoints(
        *points, VekDftProfileOfScript, VekUnicodeString().BuildFromBSTR(profileKind), diagnosis);
    // The analysis can succeed and still refuse the profile through its diagnosis, so both are
    // tested before the factory is called.
    if (FAILED(analysed) || diagnosis == VekDftRefusedProfile) return E_FAIL;
    // The first segment, from point 1 to point 2, sets the sight for the whole section, also when
    // the profile has more segments.
    const VekMathVector sight =
        LookAcross((*points)[2] - (*points)[1], parameters->GetProjectionPlane(), side == 1);
    return HideReason(made.factory.CreateSectionView(x, y, mode->kind, *points, sight, reference, made.view,
                                                     made.style, made.updateNow, made.properties,
                                                     VekDrwTakeSettings));
  });
}

HRESULT VekDrwDefineGenViewExt::MakeSectionFromSketch(
    double x, double y, SAFEARRAY* objects, SAFEARRAY* array, const char16_t* sectionKind,
    const char16_t* profileKind, SAFEARRAY* directions, std::int16_t side, const char16_t* style,
    VARIANT_BOOL updateNow, VekIADrawingGenViewProperties* properties, VekIADrawingView** view) {
  return Make(9, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    // Directions, points, texts and side are all checked before the sketch is created, so that
    // none of these errors leaves a new sketch behind.
    const auto given = ReadDirections(directions);
    const auto plane = given ? given->GetPlane() : std::nullopt;
    const auto points = ReadPoints(array);
    const auto mode = ReadSectionMode(sectionKind, profileKind);
    if (!plane || !points || !IsLine(*points) || !mode ||
        !VekDemand(side == 1 || side == -1, "the side must be 1 or -1"))
      return E_INVALIDARG;

    // The sketch lies in the plane of the given directions. The same plane serves LookAcross
    // below, which keeps the sight and the drawn profile in one system.
    const VekISketch_var sketch = CreationGeometry::CreateSketch(VekISheet_var(this), *plane);
    NewProfile profile(sketch);
    int diagnosis = 0;
    // A failed drawing returns its own code, without HideReason, as the factory has not been asked
    // yet.
    if (HRESULT rc = profile.DrawLines(*points, false); FAILED(rc)) return rc;
    const auto links = LinkProducts(objects);
    if (!links) return E_FAIL;
    // The counterpart of AnalyzeProfilePoints for a drawn sketch. It takes the profile type from
    // `mode` instead of the script's text.
    const HRESULT analysed = VekDftGenModelToolbox::AnalyzeSketch(sketch, VekDftProfileOfScript,
                                                                  mode->GetProfileType(), diagnosis);
    if (FAILED(analysed) || diagnosis == VekDftRefusedProfile) return E_FAIL;
    // Side 1 gives true and -1 gives false, so -1 looks the way that 0 does in
    // MakeSectionFromPoints.
    const VekMathVector sight = LookAcross((*points)[2] - (*points)[1], *plane, side == 1);
    const HRESULT rc = made.factory.CreateSectionViewFromSketch(
        x, y, mode->kind, nullptr, VekISktUseSketch_var(sketch), sight, links, made.view, made.style,
        made.updateNow, made.properties);
    // The factory leaves an empty view beside a section that waits for its update. Scripts can't reach it.
    if (SUCCEEDED(rc) && !made.updateNow)
      CreationGeometry::DeleteSectionReferenceView(VekIView_var(*made.view));
    // The code of the factory alone decides here. The deletion above has no part in the result.
    return HideReason(rc);
  });
}

// ---- Details ----

HRESULT VekDrwDefineGenViewExt::MakeCircularDetailView(double x, double y, double centerX, double centerY,
                                                       double radius, VekIADrawingView* referenceView,
                                                       const char16_t* style, VARIANT_BOOL updateNow,
                                                       VekIADrawingGenViewProperties* properties,
                                                       VekIADrawingView** view) {
  return Make(5, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    const VekIDftView_var reference = referenceView;
    // The smallest radius comes from the platform's tolerance for the reference view, not from a
    // constant. A radius equal to it is still refused.
    const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekRadiusTolerance, reference);
    if (!reference || !AreFinite({centerX, centerY, radius}) ||
        !VekDemand(radius > smallest, "the radius is too small"))
      return E_INVALIDARG;
    // Comes after the null test, because HasOnSheet uses the view without one.
    if (!HasOnSheet(reference)) return E_FAIL;
    return HideReason(made.factory.CreateDetailViewFromCircle(
        x, y, VekDrwExactDetail, {centerX, centerY}, radius, reference, made.view, made.style, made.updateNow,
        made.properties, VekDrwTakeSettings));
  });
}

HRESULT VekDrwDefineGenViewExt::MakePolygonalDetailView(double x, double y, SAFEARRAY* array,
                                                        VekIADrawingView* referenceView,
                                                        const char16_t* style, VARIANT_BOOL updateNow,
                                                        VekIADrawingGenViewProperties* properties,
                                                        VekIADrawingView** view) {
  return Make(6, {x, y, style, updateNow, properties, view}, [&](const Creation& made) {
    const VekIDftView_var reference = referenceView;
    if (!reference) return E_INVALIDARG;
    const auto points = ReadPoints(array);
    // The order matters, since IsOutline needs points that could be read. Once the reference view
    // is there, all refusals are E_FAIL, while a circle with a bad radius gives E_INVALIDARG.
    if (!points || !IsOutline(*points) || !HasOnSheet(reference)) return E_FAIL;
    return HideReason(made.factory.CreateDetailViewFromPolygon(x, y, VekDrwExactDetail, *points, reference,
                                                               made.view, made.style, made.updateNow,
                                                               made.properties, VekDrwTakeSettings));
  });
}
