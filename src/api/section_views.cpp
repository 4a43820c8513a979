// Sections along a line that was drawn in another view, or in 3D.
#include "api/view_factory.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

// ---- In another view ----

HRESULT VekEDftGenViewFactory::CreateSectionView(double x, double y, int mode, Points points,
                                                 const VekMathVector& direction, VekIDftView* referenceView,
                                                 Out out, Style style, Flag updateNow, Properties properties,
                                                 int mask) {
  // Clearing comes before the checks, so refused arguments do not leave an old view in the
  // client's pointer.
  Clear(out);
  // The norm is not finite as soon as one component is NaN or infinite, so one test covers all
  // three. A zero direction passes here.
  if (!referenceView || !out || !SectionMode(mode).isKnown || points.Size() < 2 ||
      !std::isfinite(direction.Norm()))
    return E_INVALIDARG;
  const ReferenceView reference(referenceView);
  // The answer tells the client why the links could not be had.
  if (!reference.links) return reference.answer;
  // Lives until the end of the method: on each early return below, its destructor removes the
  // sketch that nobody took.
  NewProfile profile(Sheet(), reference);
  if (HRESULT rc = profile.DrawLines(points, false); FAILED(rc)) return rc;
  if (HRESULT rc = profile.Check(SectionMode(mode).GetProfileType()); FAILED(rc)) return rc;

  // Points that follow on themselves draw no line.
  double start[2], end[2];
  // The lists count from 1. The first drawn line gives the direction, not the first two points:
  // for (0, 0), (0, 0), (20, 0) those would give a zero vector, while the line gives (20, 0).
  VekI2DLine_var(ListLines(VekISketch_var(profile))[1])->GetEndPoints(start, end);
  const VekMathVector2D along(end[0] - start[0], end[1] - start[1]);
  // The view is placed at right angles to the first line. For a line along (20, 0) the direction
  // is (0, 20), so in an unturned reference at (100, 50) a wish for (130, 200) ends at (100, 200).
  const VekMathPoint2D place = reference.FindPlaceInLine({x, y}, {-along.GetY(), along.GetX()});
  const ViewCreation creation{place.GetX(), place.GetY(), style, updateNow != 0, properties};
  mask = TakenOver::ComputeCreationOptions(mask, referenceView, style);
  const HRESULT rc = MakeDerivedView(creation, SectionOf(referenceView, profile, mode, direction, mask), out);
  // Tests the view and not rc, so a view that was returned along with an error is tied to its
  // reference as well.
  if (*out) (*out)->SetReferenceView(referenceView);
  return GiveToClient(rc, out);
}

// The variant for creation marked internal: the position is taken as given, without lining it up,
// and the profile is the caller's own sketch, which is not wrapped in a NewProfile and so not
// deleted here on failure.
HRESULT VekEDftGenViewFactory::CreateSectionViewWithDepth(const VekMathPoint2D& position, int mode,
                                                          VekISketch* profile, VekIDftLinkableObject* source,
                                                          const VekMathVector& direction,
                                                          VekIDftView* reference, Out out, Style style,
                                                          int mask, bool updateNow, Properties properties,
                                                          bool hasDepth) {
  Clear(out);
  if (!SectionMode(mode).isKnown) return E_INVALIDARG;
  ViewCreation creation{position.GetX(), position.GetY(), style, updateNow, properties};
  creation.internal = true;
  mask = TakenOver::GetCreationPropagationMask(mask);
  return MakeDerivedView(creation, SectionOf(reference, profile, mode, direction, mask, hasDepth, source),
                         out);
}

// ---- In 3D ----

HRESULT VekEDftGenViewFactory::CreateViewFrom3DProfile(double x, double y, int mode,
                                                       VekOmbObjectInContext* profile,
                                                       const VekMathVector* direction, Out out, Style style,
                                                       Flag updateNow, Properties properties) {
  Clear(out);
  if (!profile || !direction || !out || !SectionMode(mode).isKnown) return E_INVALIDARG;
  const PickedElement picked(profile);
  if (!picked.info) return E_FAIL;
  // The error of this check goes to the caller unchanged, which is why it comes before the test
  // for a missing object.
  if (HRESULT rc = picked.info->Check(); FAILED(rc)) return rc;
  if (!picked.object) return E_FAIL;
  const VekISketch_var source = picked.object;
  constexpr int kRefusedKind = 1;
  if (!source) return E_NOINTERFACE;
  if (source->GetKind() == kRefusedKind) return E_FAIL;

  // The copy lies where the sketch is seen in its product.
  const VekIDftLinkableObject_var link = picked.Link();
  // The same placement moves the plane and, further down, the copied geometry. Both must use it,
  // or the copy would not lie in its own sketch plane.
  VekMathTransformation placement;
  if (link) link->GetTransformation(placement);
  VekMathPlane plane = GetPlane(source);
  plane.Transform(placement);
  // Owned from here on, so a failure to list the product below does not leave the copy behind.
  const NewProfile copy(CreationGeometry::CreateSketch(Sheet(), plane));
  VekDftGenModelToolbox::Copy3DProfileInSketch(source, placement, SectionMode(mode).GetProfileType(), copy);

  VekIUnknownList_var sources;
  if (HRESULT rc = picked.ListProduct(sources); FAILED(rc)) return rc;
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  // The picked object itself stands in as the source when there is no link to it.
  return GiveToClient(MakeViewFromSketch(creation, mode, nullptr, VekISketch_var(copy), *direction, sources,
                                         out, link ? VekBaseUnknown_var(link) : picked.object),
                      out);
}
