// Profiles of sections, details and breakouts, the views that hang together, and checks of callouts.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekRep;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekCurve);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekSurface);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekIDrwCallout);
VEK_HANDLES(VekIGenerSpec);
VEK_HANDLES(VekISketch);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

// Where a profile comes from.
enum VekDftProfileProvenance : int { VekDftProfileOfCommand, VekDftProfileOf3DSketch, VekDftProfileOfScript };
// What an analysis found. Other values are doubtful profiles that callers may still take.
enum VekDftProfileDiagnosis : int { VekDftGoodProfile = 0, VekDftRefusedProfile = 2 };

enum VekProfileInBreaks { VekProfilePlain, VekProfileBroken, VekProfileUnseen };

class VekDftGenModelToolbox {
 public:
  // Fails, with diagnosis 2, for what is no profile of that type: an open chain of two lines or more for an
  // aligned section, one of lines at right angles for an offset one, a closed outline or a circle for the
  // rest.
  static HRESULT AnalyzeSketch(VekISketch* sketch, int provenance, VekDftSectionProfileType type,
                               int& diagnosis);
  // "VekOffsetSectionProfile" or "VekAlignedSectionProfile".
  static HRESULT AnalyzeProfilePoints(const VekListValVekMathPoint2D& points, int provenance,
                                      const VekUnicodeString& type, int& diagnosis);
  // The same for a 3D sketch that only becomes a profile when it is seen in the view of its callout.
  static HRESULT AnalyseSketchWithLink(VekISketch* sketch, VekBaseUnknown* calloutView);
  // The edges of a wire as curves in a row; each line runs on where the curve before it ended. Lines are made
  // anew, in `scratch`: the wire may belong to a part, which is not the drawing's to change.
  static HRESULT AnalyseBody(VekBody* body, VekBaseUnknown* view, VekDftSectionProfileType type,
                             const VekMathPlane* plane, VekGeoFactory& scratch, VekListPtrVekCurve& curves);

  // The transformation leads from the coordinates of the source into those of the sketch's 3D space.
  static HRESULT Copy3DProfileInSketch(VekISketch* source, const VekMathTransformation& transformation,
                                       VekDftSectionProfileType type, VekISketch* sketch);
  static HRESULT CopyMultiCurveProfileInSketch(const VekListPtrVekCurve& curves, VekBaseUnknown* view,
                                               const VekMathTransformation& transformation,
                                               VekISketch* sketch, const VekMathPlane* support = nullptr);
  static HRESULT EraseMultiSketch(VekISketch* sketch);

  // The turn, in radians, that puts a view along its section or projection profile; fails when there is none.
  static HRESULT GetOrientationAccordingToProfile(VekBaseUnknown* view, double& angle);
  // Appends the views whose position hangs on this one, and the one that it hangs on. The relation is mutual:
  // whoever walks on remembers where it was.
  static HRESULT GetViewsLinkedByPosition(VekIGenerSpec* view, VekListValVekISpecObject_var& views);
  // The view that the callout's operator belongs to.
  static HRESULT GetResultingView(VekIDrwCallout* callout, VekIView** view);
  static HRESULT ChangeProjectionPlaneEnabled(VekBaseUnknown* view, bool& enabled);
  // Box of a detail's profile in view coordinates; fails for what is no detail.
  static HRESULT FindDetailBE(VekIGenerSpec* view, VekMathBox2D& box);
  // Whether a fillet made the surface.
  static bool IsAFilletSurface(VekSurface* surface);

  // How the breaks of a view cut the profile of a mark, a VekProfileInBreaks. There is no transformation and
  // no representation.
  static HRESULT IsCurrentProfileValid(VekBaseUnknown* view, const VekListValVekMathPoint2D& points,
                                       int& status, VekMathTransformation2D** transformation, int, int, int,
                                       VekRep** rep);
  // True for a segment that no break meets. `k` is 1 when one does, and leaves a part of it.
  static bool CheckPerpendicularityRule(VekBaseUnknown* view, const VekMathLine2D& line,
                                        const VekUnicodeString& type, int, int& m, int& k);
  static bool CheckEvenNumberedRule(VekBaseUnknown* view, const VekMathPoint2D& p, const VekMathPoint2D& q);
  static HRESULT IsBreakOutProfileValid(VekBaseUnknown* view, VekISketch* sketch, int& profileType,
                                        VekMathTransformation2D** transformation, int, VekRep** rep);

  // New items get their properties when they are displayed, and sheets need no repair.
  static HRESULT InitGraphicProperties(VekIDrawItem* item) { return S_OK; }
  static HRESULT ComputeSheetRepairing(VekIView* view) { return S_OK; }
};

class VekDftGenViewServices {
 public:
  // Whether a planar face is seen edge-on in the view, and its normal.
  static HRESULT IsPlanarFacePerpendicularToGenView(VekBaseUnknown* face, VekBaseUnknown* view,
                                                    bool& perpendicular, VekMathVector& normal);
};

// Where a callout stands that goes over several planes: its plane, and its corners in that plane.
class MultiPlaneCalloutDefinition {
 public:
  MultiPlaneCalloutDefinition(const VekMathPlane& support, const VekListValVekMathPoint2D& points)
      : support_(support), points_(points) {}
  virtual ~MultiPlaneCalloutDefinition() = default;
  const VekMathPlane& GetProfileSupport() const { return support_; }
  const VekListValVekMathPoint2D& GetProfileDefinition() const { return points_; }

 private:
  VekMathPlane support_;
  VekListValVekMathPoint2D points_;
};
