// Sections along a line that was drawn in another view, or in 3D.
#include "api/view_factory.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

namespace {

// As clients give it: bit 1 cuts only, bit 2 unfolds an angled profile.
struct SectionMode {
  explicit SectionMode(int mode) : isCut(mode & 1), isAligned(mode & 2), isKnown(mode >= 0 && mode <= 3) {}
  int GetViewType() const { return isCut ? VekDrwSectionCut : VekDrwSectionView; }
  VekDftSectionProfileType GetProfileType() const {
    return isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile;
  }
  bool isCut, isAligned, isKnown;
};

}  // namespace

// ---- In another view ----

// An unfolded section would lay the breaks of its pieces elsewhere.
static bool RunsAcrossBreaks(VekIDftView* reference, VekISketch* profile, bool isAligned) {
  VekListValVekMathPoint2D points;
  for (const VekMathPoint2D& point : ReadPolyline(profile)) points.Append(point);
  return (!isAligned || points.Size() == 2) && CreationGeometry::IsProfileAcrossBreak(reference, points);
}

HRESULT VekEDftGenViewFactory::MakeSection(const ViewCreation& creation, int mode, VekISketch* profile,
                                           VekIDftLinkableObject* source, const VekMathVector& direction,
                                           VekIDftView* reference, int mask, bool hasDepth, Out out) {
  const SectionMode kind(mode);
  if (!kind.isKnown) return E_INVALIDARG;
  // A cut shows nothing that one could open or clip.
  if (kind.isCut) mask &= ~(TakenOver::kBreakouts | TakenOver::kBox3D);
  if (!RunsAcrossBreaks(reference, profile, kind.isAligned)) mask &= ~TakenOver::kBreaks;
  DerivedView section{reference, mask, kind.GetViewType(), profile};
  section.hasDepth = hasDepth;
  section.createOperator = [&](const VekIGenerSpec_var& parameters, bool followsProfile) {
    constexpr int kLevel = 2;
    const HRESULT rc = parameters->CreateSection(profile, kind.isAligned, kind.isCut, direction, reference,
                                                 followsProfile ? kLevel : 0, source, nullptr);
    if (SUCCEEDED(rc) && hasDepth) VekFields(parameters->GetSection()).SetDouble("SectionDepth", 1);
    return rc;
  };
  return MakeDerivedView(creation, section, out);
}

HRESULT VekEDftGenViewFactory::CreateSectionView(double x, double y, int mode, Points points,
                                                 const VekMathVector& direction, VekIDftView* referenceView,
                                                 Out out, Style style, Flag updateNow, Properties properties,
                                                 int mask) {
  if (!referenceView || !out || !SectionMode(mode).isKnown || points.Size() < 2) return E_INVALIDARG;
  *out = nullptr;
  const ReferenceView reference(referenceView);
  if (!reference.links) return reference.answer;
  NewProfile profile(Sheet(), reference);
  if (HRESULT rc = profile.DrawLines(points, false); FAILED(rc)) return rc;
  if (HRESULT rc = profile.Check(SectionMode(mode).GetProfileType()); FAILED(rc)) return rc;

  // Points that follow on themselves draw no line.
  double start[2], end[2];
  VekI2DLine_var(ListLines(VekISketch_var(profile))[1])->GetEndPoints(start, end);
  const VekMathVector2D along(end[0] - start[0], end[1] - start[1]);
  const VekMathPoint2D place = reference.FindPlaceInLine({x, y}, {-along.GetY(), along.GetX()});
  const ViewCreation creation{place.GetX(), place.GetY(), style, updateNow != 0, properties};
  mask = TakenOver::ComputeCreationOptions(mask, referenceView, style);
  const HRESULT rc =
      MakeSection(creation, mode, profile, nullptr, direction, referenceView, mask, false, out);
  if (*out) (*out)->SetReferenceView(referenceView);
  return GiveToClient(rc, out);
}

HRESULT VekEDftGenViewFactory::CreateSectionViewWithDepth(const VekMathPoint2D& position, int mode,
                                                          VekISketch* profile, VekIDftLinkableObject* source,
                                                          const VekMathVector& direction,
                                                          VekIDftView* reference, Out out, Style style,
                                                          int mask, bool updateNow, Properties properties,
                                                          bool hasDepth) {
  ViewCreation creation{position.GetX(), position.GetY(), style, updateNow, properties};
  creation.internal = true;
  return MakeSection(creation, mode, profile, source, direction, reference,
                     TakenOver::GetCreationPropagationMask(mask), hasDepth, out);
}

// ---- In 3D ----

HRESULT VekEDftGenViewFactory::CreateViewFrom3DProfile(double x, double y, int mode,
                                                       VekOmbObjectInContext* profile,
                                                       const VekMathVector* direction, Out out, Style style,
                                                       Flag updateNow, Properties properties) {
  if (!profile || !direction || !out || !SectionMode(mode).isKnown) return E_INVALIDARG;
  *out = nullptr;
  const PickedElement picked(profile);
  if (!picked.info) return E_FAIL;
  if (HRESULT rc = picked.info->Check(); FAILED(rc)) return rc;
  if (!picked.object) return E_FAIL;
  const VekISketch_var source = picked.object;
  constexpr int kRefusedKind = 1;
  if (!source) return E_NOINTERFACE;
  if (source->GetKind() == kRefusedKind) return E_FAIL;

  // The copy lies where the sketch is seen in its product.
  const VekIDftLinkableObject_var link = picked.Link();
  VekMathTransformation placement;
  if (link) link->GetTransformation(placement);
  VekMathPlane plane = GetPlane(source);
  plane.Transform(placement);
  const NewProfile copy(CreationGeometry::CreateSketch(Sheet(), plane));
  VekDftGenModelToolbox::Copy3DProfileInSketch(source, placement, SectionMode(mode).GetProfileType(), copy);

  VekIUnknownList_var sources;
  if (HRESULT rc = picked.ListProduct(sources); FAILED(rc)) return rc;
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  return GiveToClient(MakeViewFromSketch(creation, mode, nullptr, VekISketch_var(copy), *direction, sources,
                                         out, link ? VekBaseUnknown_var(link) : picked.object),
                      out);
}
