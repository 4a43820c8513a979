// The section operator as a feature: its profile follows the 3D element that it was taken from.
#include "interfaces/view_operators.h"
#include "links/view_links_toolbox.h"
#include "operators/operator_feature.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "view_spec/drawn_profile.h"

class VekSectionSpecObjectExt : public VekDrwOperatorSpecObjectExt {
  VEK_COMPONENT(VekSectionSpecObjectExt, VekDrwOperatorSpecObjectExt)
 public:
  // A section cut is called by its own name, as its alias tells.
  VekUnicodeString GetDisplayName() override { return VekIAlias_var(GetImpl(0))->GetAlias(); }
  int Build() override;
};
VEK_EXTENSION(VekSectionSpecObjectExt, VekDataExtension, "Section")
VEK_ANSWERS(VekSectionSpecObjectExt, VekISpecObject)

// ---- What it takes over from 3D ----

static void Refuse3DProfile() {
  VekThrow(new VekDrwError("VekDrwError.Invalid3DProfile", "VekDrwError", 2));
}

static VekDftSectionProfileType GetProfileType(VekISection& section) {
  return VekFields(&section).GetInteger("Depli") ? VekAlignedSectionProfile : VekOffsetSectionProfile;
}

static void CheckSketch(VekISketch* sketch, VekISection& section) {
  const VekDftSectionProfileType type = GetProfileType(section);
  int diagnosis = VekDftRefusedProfile;
  // Its lines may run to and fro: they are read in a row.
  if (SUCCEEDED(VekDftGenModelToolbox::AnalyzeSketch(sketch, VekDftProfileOf3DSketch, type, diagnosis)))
    return;
  // What is none in its own plane may be one as the parent view sees it.
  if (FAILED(VekDftGenModelToolbox::AnalyseSketchWithLink(sketch, section.GetCalloutView())))
    Refuse3DProfile();
}

static VekListPtrVekCurve ReadCurves(VekIDftLinkableObject& link, VekGeoFactory& scratch) {
  VekListPtrVekCurve curves;
  const VekBody_var wire = GetLinkedBody(link);
  if (!wire || FAILED(VekDftGenModelToolbox::AnalyseBody(wire, nullptr, VekAlignedSectionProfile, nullptr,
                                                         scratch, curves)))
    Refuse3DProfile();
  return curves;
}

// The view that sees the curves: one that is no section itself. Null when it is gone.
static VekIView_var FindViewOfCurves(VekISection& section) {
  const VekFields fields(&section);
  VekIView_var view = section.GetCalloutView();
  if (!view) return fields.GetInteger("BridgeView") ? VekISpecObject_var(&section)->GetFather() : nullptr;
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  VekISection_var own = parameters ? parameters->GetSection() : VekISpecObject_var();
  return own && view->GetViewType() != VekDrwFrontView ? own->GetCalloutView() : view;
}

// They hang together, and the first one stays where it is.
static void TieLines(const VekISketch_var& sketch) {
  VekI2DWFFactory_var factory = sketch;
  VekI2DCurve_var before;
  for (const VekI2DCurve_var line : ListLines(sketch)) {
    if (before) {
      line->SetStartPoint(before->GetEndPoint());
      factory->CreateConstraint(before, line, nullptr, VekSketchAngle);
    } else {
      factory->CreateConstraint(line, nullptr, nullptr, VekSketchFixture);
    }
    before = line;
  }
}

static void CopyCurves(const VekListPtrVekCurve& curves, const VekMathTransformation& placement,
                       VekISection& section, const VekISketch_var& profile) {
  const VekIView_var view = FindViewOfCurves(section);
  if (!view) return;  // asked first: the old profile is better than none
  VekDftGenModelToolbox::EraseMultiSketch(profile);
  VekDftGenModelToolbox::CopyMultiCurveProfileInSketch(curves, view, placement, profile);
  TieLines(profile);
}

// A section that ends at some depth runs along a curve, any other along a sketch. True when its profile may
// run elsewhere now.
static bool FollowLink(VekISection& section, VekIDftLinkableObject& link) {
  const VekFields fields(&section);
  const VekBaseUnknown_var source = link.GetLinkedObject(1);
  const VekISketch_var sketch = source;
  const bool hasDepth = fields.IsSet("SectionDepth");
  const bool isCurve = VekIMfMonoDimResult_var(source) || VekIGSMUseSpline_var(source);
  const VekGeoFactory_var scratch = VekCreateGeoFactory();
  VekListPtrVekCurve curves;
  if (hasDepth && isCurve && !fields.GetBoolean("CalloutEdition")) curves = ReadCurves(link, *scratch);
  if (sketch && !hasDepth) CheckSketch(sketch, section);
  const VekISketch_var profile = section.GetSketch();
  if ((!sketch && !curves.Size()) || !profile) return false;

  VekMathVector sight;
  int count = 0;
  VekMathPoint* points = nullptr;
  section.GetProfile3D(count, points, nullptr, &sight);
  delete[] points;
  VekMathTransformation placement;
  VekDfsLinksToolbox::GetRelativeTransfo(&link, VekISpecObject_var(&section)->GetFather(), placement);
  if (curves.Size())
    CopyCurves(curves, placement, section, profile);
  else if (!hasDepth)
    VekDftGenModelToolbox::Copy3DProfileInSketch(sketch, placement, GetProfileType(section), profile);
  constexpr int kStraightAhead = 1;
  if (const auto side = FindSide(profile, sight, kStraightAhead); side && count)
    fields.SetInteger("Rotation", *side);
  return true;
}

// ---- The feature ----

int VekSectionSpecObjectExt::Build() {
  const VekISection_var section = GetImpl(0);
  if (!section) return 0;
  const bool isMoved = HasChangedSinceDrawn(section);
  if (VekIGenSectionProfileModification_var observed = section) observed->NotifyProfileModified(section);
  VekIDftLinkableObject_var link;
  section->Get3DSketch(VekIDftLinkableObject::ClassId(), link.ReceiveAny());
  const bool hasFollowed = link ? FollowLink(*section, *link) : FollowFaces(GetImpl(0));
  if (hasFollowed || isMoved) RebuildCallout(VekISpecObject_var(section), section->GetCalloutView());
  return 0;
}
