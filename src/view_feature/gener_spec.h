// How a view is generated: its parameters, its operators, and where it looks from.
#pragma once

#include <functional>

#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"

// What a view shows stands where the middle of its reference's content says. While that reference waits for
// its first update, this is the middle of the model: it is kept, since a reopened drawing may find another
// model.
void KeepPlaceBesideReference(const VekIView_var& view);

// The plane of the view.
class VekGenerSpecAdapter : public VekIGenerSpec {
  VEK_COMPONENT(VekGenerSpecAdapter)
 public:
  VekMathPlane GetProjectionPlane() override;
  // Annotations keep their places in space.
  void SetProjectionPlane(const VekMathPlane& plane) override;
  HRESULT GetAxisSystemOrigin(double* x, double* y, double* z) override;
};

// A parameter that was never set falls back to the view's style, and without style to what views always did.
// So none is written unless somebody wants it.
class VekGenerSpec : public VekGenerSpecAdapter {
  VEK_COMPONENT(VekGenerSpec, VekGenerSpecAdapter)
 public:
  void SetViewVector2D(double x, double y) override;
  VekMathVector2D GetViewVector2D() override;
  HRESULT GetAxisSystem(const IID& iid, void** axisSystem) override;
  HRESULT CopyAxisSystem(VekBaseUnknown* axisSystem) override;
  HRESULT GetAxisSystemLink(VekIDftLinkableObject** element) override;
  HRESULT SetAxisSystemLink(VekIDftLinkableObject* element) override;

  HRESULT InitializeFromSettings(int flag) override;
  // 0 is none, 1 boundaries, 2 symbolic, 3 original edges and 4 projected original edges. `isSet`
  // tells whether the view has its own value, with or without a style.
  HRESULT GetFilletRepresentation(int* representation, bool* isSet) override;
  HRESULT SetFilletRepresentation(int representation) override;
  // An unknown type is E_FAIL, here and in the setter. `isSet` is true only where an own value
  // overrides a style, so a view without style answers false.
  HRESULT GetExtractionMode(const VekUnicodeString& type, bool* extracted, bool* isSet) override;
  HRESULT SetExtractionMode(const VekUnicodeString& type, bool extracted) override;
  // A style gives 0, 1 or, with auto-hide, 3. A value of the view itself is passed on as stored.
  int GetHiddenLinesMode(bool* isSet) override;
  void SetHiddenLinesMode(int mode) override;
  // 0 is off, 1 visible parts, 2 always. Mode, 3D points, 3D colours and symbol share one integer,
  // so each of their setters rewrites it through WriteWireframe.
  int GetWireframeMode(bool* isSet) override;
  void SetWireframeMode(int mode) override;
  int Get3DPointsExtraction(bool* isSet) override;
  void Set3DPointsExtraction(int extracted) override;
  // E_FAIL means that neither colours nor symbol were set on the view; `inherited` is filled in
  // all the same.
  HRESULT Get3DColorInheritance(int* inherited, bool* isSet) override;
  HRESULT Set3DColorInheritance(int inherited) override;
  HRESULT Get3DPointsSymbol(int* symbol, bool* isSet) override;
  HRESULT Set3DPointsSymbol(unsigned char symbol) override;
  HRESULT GetScan3DRepsMode(int* mode) override;
  HRESULT SetScan3DRepsMode(int mode) override;
  // Kept on the generation feature, so a view without one answers E_FAIL.
  HRESULT GetOcclusionCullingMode(bool* culling) override;
  HRESULT SetOcclusionCullingMode(bool culling) override;
  // E_FAIL means that no usable limit is stored. 0 is a limit like any other, and the setter makes
  // it out of negative numbers.
  HRESULT GetSmallestDimensionForPart(double* dimension) override;
  HRESULT SetSmallestDimensionForPart(double dimension) override;
  // Levels go from 1 to 15. `level` is 4 whenever no usable one is found, also with E_FAIL.
  HRESULT GetApproximateLevelOfDetail(int* level, bool* isSet) override;
  HRESULT SetApproximateLevelOfDetail(int level) override;
  HRESULT GetEdgeCurvatureValue(double* value) override;
  HRESULT SetEdgeCurvatureValue(double value) override;

  HRESULT GetGenerationMode(int* mode) override;
  // E_INVALIDARG for a number that is no mode, E_FAIL for a view that can't take it: one without
  // the attribute, a detail computed anew, or, for the raster, a view that is cut.
  HRESULT SetGenerationMode(int mode) override;
  // `light` and `isSet` may be null, `mode` may not.
  HRESULT GetRasterMode(int* mode, bool* light, bool* isSet) override;
  // May change the generation mode too, since a raster mode needs a raster or a shaded background
  // to act on.
  HRESULT SetRasterMode(int mode, bool light) override;
  // None of the pointers may be null. Fill in both resolutions before the call: a style without a
  // usable number leaves them as they are.
  HRESULT GetRasterResolution(int* flags, double* screenDpi, double* printDpi) override;
  HRESULT GetRasterResolutionModes(int* screenMode, int* printMode, double* screenDpi,
                                   double* printDpi) override;
  // Both resolutions must be above 0, even when the flags choose low, normal or high.
  HRESULT SetRasterResolution(int flags, double screenDpi, double printDpi) override;
  HRESULT SetRasterResolutionModes(int screenMode, int printMode, double screenDpi, double printDpi) override;
  // E_FAIL for a view that is not exact, with `shaded` false.
  HRESULT GetShadedBackgroundForExact(bool* shaded, bool* isSet) override;
  HRESULT SetShadedBackgroundForExact(bool shaded) override;
  // Each colour pointer may be null; `inherited` may not. Success means that the flag or the
  // colour was found, not necessarily both.
  HRESULT GetBckColorPropertyForOp(bool* inherited, int* red, int* green, int* blue) override;
  HRESULT SetBckColorPropertyForOp(bool inherited, int red, int green, int blue) override;
  // S_FALSE or E_UNEXPECTED when neither the view nor a style decides; `detection` is then false.
  HRESULT GetClashDetectionMode(bool* detection, bool* isSet) override;
  HRESULT SetClashDetectionMode(bool detection) override;
  // A view that is not exact answers S_OK with false, unlike the shaded background, which fails
  // there.
  HRESULT GetPolyhedralDataIntegrationInExact(bool* integration, bool* isSet) override;
  HRESULT SetPolyhedralDataIntegrationInExact(bool integration) override;

  HRESULT CreateSection(const VekISketch_var& profile, int definition1, int definition2,
                        const VekMathVector& sightDirection, const VekIView_var& parent, int sectionMode,
                        VekBaseUnknown* profile3D, VekBaseUnknown* product) override;
  HRESULT CreateProjection(const VekISketch_var& profile, const VekMathVector& sightDirection,
                           const VekIView_var& parent) override;
  HRESULT CreateClipping(const VekISketch_var& profile, const VekIView_var& motherView, int quick) override;
  HRESULT CreateBreakout(const VekISketch_var& profile, const VekMathPoint& depth, const VekMathPlane& plane1,
                         const VekMathPlane& plane2) override;
  HRESULT CreateBreak(const VekISpecObject_var& sketchSupport, const double direction[2],
                      const Features& first, const Features& second) override;
  HRESULT AddOperator(const VekISpecObject_var& viewOperator) override;
  HRESULT CreateSectionFromBody(VekBaseUnknown* element) override;
  VekISpecObject_var GetSection() override;
  VekISpecObject_var GetDetail() override;
  VekISpecObject_var GetProjection() override;
  VekISpecObject_var GetBreakView() override;
  VekISpecObject_var GetBreakout() override;
  int IsSectionView() override;
  // Built on GetProjection, so the two can't disagree.
  int HasProjection() override { return GetProjection() ? 1 : 0; }
  int CountClippings() override;
  Features GetBreakouts() override;
  Features Get3DOperators() override;
  int GetSectionType() override;
  void GetSectionProfile(int& count, VekMathPoint*& points, int* unfoldMode, int* flag) override;
  HRESULT GetSectionProfile2D(Points2D& points, int* unfoldMode, int*) override;
  HRESULT GetDetailDefinition(int, VekISketch** profile, double* x, double* y, double* z) override;
  HRESULT GetDetailCircle(int, VekMathPoint* center, double* radius, double* x, double* y,
                          double* z) override;
  HRESULT GetDetailProfile2D(int* isCircle, Points2D& points, double* radius) override;
  HRESULT GetProjectionRotation(VekMathPoint points[2], VekMathVector* direction) override;
  HRESULT GetBreakVector(VekMathVector2D* direction) override;
  HRESULT GetBreakDefinitions(VekMathVector2D* direction, Features& first, Features& second,
                              VekRawColldouble& firstPositions, VekRawColldouble& secondPositions) override;
  HRESULT GetCallout(VekIDrwCalloutAccess** callout) override;

  HRESULT Get3DClipping(VekIDftGen3DClipping** clipping) override;
  HRESULT Get3DClippingType(int* type) override;
  HRESULT Set3DClippingElement(VekBaseUnknown* element) override;
  HRESULT Set3DClippingType(int type) override;
  HRESULT Remove3DClipping() override;

  // Has no way to report a failure: what is not raster or approximate comes back as exact.
  int GetGenerativeParametersMode() override;
  // A refusal goes unreported here; SetGenerationMode itself returns the reason.
  void SetGenerativeParametersMode(int mode) override { SetGenerationMode(mode); }
  HRESULT Get3DMgt(const IID& iid, void** manager) override;
  VekDraftingBox2D* GetBox2D() override;

 private:
  VekISpecObject_var View() { return GetImpl(0); }
  // Made anew for each call, from the view itself. Parameters are split between the view and its
  // generation feature, so a getter and its setter must use the same one of the two.
  VekFields OfView() { return VekFields(GetImpl(0)); }
  // May be null, which several methods test before they use what is stored there.
  VekISpecObject_var GenerationFeature() { return OfView().GetFeature("HlrViewattr"); }
  VekFields OfGeneration() { return VekFields(GenerationFeature()); }
  // Pass another `otherwise` where a view that doesn't tell its version should not count as the
  // oldest.
  int GenVersion(int otherwise = 0);

  // The values of the view's style; none when the view follows no style, or it cannot be opened.
  class Style;
  bool FollowsStyle();
  // Whether parameters of the generation feature fall back to the style, which newer views do.
  bool FallsBackToStyle();
  // With E_FAIL neither `value` nor `isSet` is written, so callers give them their defaults first.
  HRESULT GetFlagForExact(const char* attribute, const char* styleName, bool trueUnless, const char* text,
                          bool* value, bool* isSet);
  // Any failure comes back as E_UNEXPECTED, whether the view is too old or the writing failed.
  HRESULT SetFlagFrom(const char* attribute, bool value, int firstVersion);

  struct Wireframe;
  // Gives the values as the view shows them, with those of the style mixed in, so they are not
  // simply what is stored.
  Wireframe ReadWireframe();
  // `followsBit` is the mark of the one field that `change` sets. With another mark the field
  // would go on following the style, and the new value wouldn't show.
  template <class Change>
  void WriteWireframe(int followsBit, Change change);

  void InitializeFromDraftingSettings();
  void InitializeForStyle();
  template <class Interface>
  VekISpecObject_var FindOperator();
  HRESULT Register(const VekISpecObject_var& viewOperator, bool isAggregated);
  // Makes one where the view has none. When `define` refuses what is to clip, the view stays as it was.
  HRESULT Define3DClipping(const std::function<HRESULT(VekIDftGen3DClipping&)>& define);
};
