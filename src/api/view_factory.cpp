// Views from a plane, a sketch, a planar element of the 3D, or another view.
#include "api/view_factory.h"

#include "interfaces/view_filters.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/sketch/planes.h"
#include "view_feature/update_operators.h"
#include "view_spec/plane_motion.h"
#include "view_spec/section_profile.h"

// Creates views on the sheet and hands them back through an out parameter. Requests with a plane
// run through MakeViewFromPlane, sections from a sketch, a plane or a planar element through
// MakeViewFromSketch, and projections and details of another view through MakeDerivedView; a
// clipping view from a sketch is put together in its own method. Entry points for clients first
// convert their sources or draw the profile, and pass the result to GiveToClient. Those for the
// library take linkable objects or a ready sketch, mark the creation as internal and return the
// result directly.
VEK_EXTENSION(VekEDftGenViewFactory, VekDirectExtension, "Sheet")
VEK_ANSWERS(VekEDftGenViewFactory, VekIDftGenViewFactory)
VEK_ANSWERS(VekEDftGenViewFactory, VekIDrwGenViewFactory)
VEK_ANSWERS(VekEDftGenViewFactory, VekIDftIternalGenViewFactory)

// ---- From a plane ----

HRESULT VekEDftGenViewFactory::MakeViewFromPlane(const ViewCreation& creation, const VekMathPlane& plane,
                                                 int viewType, VekIUnknownList* sources, Out out) {
  unsigned count = 0;
  // The out pointer is checked before it is emptied; from then on a failed step leaves the caller
  // with null.
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  // An empty list is refused like a missing one: the view needs at least one source to show.
  if (!sources || FAILED(sources->Count(&count)) || !count) return E_INVALIDARG;
  // Done while the sheet is still untouched, so that a refused source leaves no view behind.
  if (HRESULT rc = CheckSourceObjects(sources); FAILED(rc)) return rc;
  // Only tests that the extended object answers the sheet interface; the handle itself is not
  // kept.
  if (!VekIDftSheet_var(Sheet())) return E_NOINTERFACE;
  VekIDftView_var view;
  // The handle is tested as well as the code, because the steps below call the view without asking
  // again. Whatever went wrong here is reported as E_FAIL.
  if (FAILED(CreateViewOnSheet(creation, plane, viewType, view)) || !view ||
      FAILED(LinkSources(view, sources)))
    return E_FAIL;
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  VekIDftGenViewLinks_var links;
  // The links are required even when there is no root context to put into them.
  if (!generative || FAILED(generative->GetViewLinks(links.Receive()))) return E_FAIL;
  // MakeForLibrary can bring a root context; the client calls that end here leave it null and skip
  // this step.
  if (creation.rootContext) links->SetReferenceFeature(creation.rootContext, true);
  // Set before FinishViewCreation, so that the view already carries the mark while it is being
  // finished.
  if (viewType == VekDrwUnfoldedView) VekFields(view).SetInteger("UnfoldedView", 1);
  if (HRESULT rc = FinishViewCreation(creation, view); FAILED(rc)) return rc;
  if (HRESULT rc = view->SetPosition(creation.x, creation.y); FAILED(rc)) return rc;
  // The local handle gives the view to the caller only here, after all the steps above have
  // succeeded.
  return view.GiveTo(out);
}

// Does the same as CreateViewOfType with the front type, except that it can ask for the origin of
// the plane to be kept.
HRESULT VekEDftGenViewFactory::CreateFrontView(double x, double y, const VekMathPlane& plane, Sources sources,
                                               Out view, Style style, Flag updateNow, Properties properties,
                                               Flag withAxisSystem) {
  Clear(view);
  VekIUnknownList_var linkable;
  // Clients may pass objects that cannot be linked as they are, so the list is converted first;
  // MakeViewFromPlane then works on the converted list alone.
  if (FAILED(ConvertToLinkableList(sources, linkable))) return E_FAIL;
  ViewCreation creation{x, y, style, updateNow != 0, properties};
  creation.keepsOrigin = withAxisSystem != 0;
  return GiveToClient(MakeViewFromPlane(creation, plane, VekDrwFrontView, linkable, view), view);
}
HRESULT VekEDftGenViewFactory::CreateIsometricView(double x, double y, const VekMathPlane& plane,
                                                   Sources sources, Out view, Style style, Flag updateNow,
                                                   Properties properties) {
  return CreateViewOfType(x, y, VekDrwIsometricView, plane, sources, view, style, updateNow, properties);
}
// Takes the type as the client gives it, without a check of its own. The isometric and the
// unfolded view for clients are made through here too.
HRESULT VekEDftGenViewFactory::CreateViewOfType(double x, double y, int viewType, const VekMathPlane& plane,
                                                Sources sources, Out view, Style style, Flag updateNow,
                                                Properties properties) {
  Clear(view);
  VekIUnknownList_var linkable;
  if (FAILED(ConvertToLinkableList(sources, linkable))) return E_FAIL;
  ViewCreation creation{x, y, style, updateNow != 0, properties};
  return GiveToClient(MakeViewFromPlane(creation, plane, viewType, linkable, view), view);
}
HRESULT VekEDftGenViewFactory::CreateUnfoldedView(double x, double y, const VekMathPlane& plane,
                                                  VekOmbObjectInContext* source, Out view, Style style,
                                                  Flag updateNow, Properties properties) {
  Clear(view);
  if (!source) return E_INVALIDARG;
  VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  // CreateViewOfType expects a list, so the single source becomes its first and only entry, at
  // index 0.
  sources->Add(0, source);
  return CreateViewOfType(x, y, VekDrwUnfoldedView, plane, sources, view, style, updateNow, properties);
}

// ---- The same for the library itself ----

HRESULT VekEDftGenViewFactory::MakeForLibrary(const VekMathPlane& plane, int viewType,
                                              const VekListValVekIDftLinkableObject& sources, Out view,
                                              Style style, VekBaseUnknown* rootContext) {
  VekIUnknownList_var list = new VekIUnknownListImpl;
  // The list of linkable objects counts from 1, the interface list from 0: three sources at 1, 2
  // and 3 go to 0, 1 and 2.
  for (int i = 1; i <= sources.Size(); ++i) list->Add(i - 1, sources[i]);
  // Placed at (0, 0), without an update and without properties, since the calls for the library
  // have no parameters for these.
  ViewCreation creation{0, 0, style};
  creation.internal = true;
  creation.rootContext = rootContext;
  return MakeViewFromPlane(creation, plane, viewType, list, view);
}
HRESULT VekEDftGenViewFactory::CreateFrontView(const VekMathPlane& plane,
                                               const VekListValVekIDftLinkableObject& sources, Out view,
                                               Style style, VekBaseUnknown* rootContext) {
  return MakeForLibrary(plane, VekDrwFrontView, sources, view, style, rootContext);
}
HRESULT VekEDftGenViewFactory::CreateIsometricView(const VekMathPlane& plane,
                                                   const VekListValVekIDftLinkableObject& sources, Out view,
                                                   Style style, VekBaseUnknown* rootContext) {
  return MakeForLibrary(plane, VekDrwIsometricView, sources, view, style, rootContext);
}
HRESULT VekEDftGenViewFactory::CreateUnfoldedView(const VekMathPlane& plane,
                                                  const VekIDftLinkableObject_var& source, Out view,
                                                  Style style, VekBaseUnknown* rootContext) {
  // Has to be done here, because a missing source returns before MakeViewFromPlane could empty the
  // pointer.
  Clear(view);
  if (!source) return E_INVALIDARG;
  VekListValVekIDftLinkableObject sources;
  sources.Append(source);
  return MakeForLibrary(plane, VekDrwUnfoldedView, sources, view, style, rootContext);
}

HRESULT VekEDftGenViewFactory::MakeFilteredView(const VekMathPlane& plane, int viewType,
                                                VekBaseUnknown* product, VekIUnknownListImpl* filters,
                                                Out out, Style style, VekBaseUnknown* rootContext) {
  VekListValVekIDftLinkableObject sources;
  VekIDftLinkableObject_var link;
  // The product is turned into a link before anything is created; if that fails, the sheet stays
  // as it was.
  if (HRESULT rc = VekDfsLinksToolbox::BuildDftLink(product, link.Receive()); FAILED(rc)) return rc;
  sources.Append(link);
  if (HRESULT rc = MakeForLibrary(plane, viewType, sources, out, style, rootContext); FAILED(rc)) return rc;
  // The filters belong to the finished view, not to its creation, so they are applied through an
  // interface of the new view. Reading *out relies on both callers having refused a null pointer.
  const auto filtered = VekGetGenerated<VekIDftInternalGenMultiFilteredView>(*out);
  return filtered ? filtered->ApplyFilterList(filters) : E_FAIL;
}
HRESULT VekEDftGenViewFactory::CreateFilteredFrontView(const VekMathPlane& plane, VekBaseUnknown* product,
                                                       VekIUnknownListImpl* filters, Out view, Style style,
                                                       VekBaseUnknown* rootContext) {
  Clear(view);
  if (!product || !filters || !view) return E_INVALIDARG;
  return MakeFilteredView(plane, VekDrwFrontView, product, filters, view, style, rootContext);
}
HRESULT VekEDftGenViewFactory::CreateFilteredIsometricView(const VekMathPlane& plane, VekBaseUnknown* product,
                                                           VekIUnknownListImpl* filters, Out view,
                                                           Style style, VekBaseUnknown* rootContext) {
  Clear(view);
  // The same three arguments are required as for the front view, but a missing one is answered
  // with E_FAIL instead of E_INVALIDARG.
  if (!product || !filters || !view) return E_FAIL;
  return MakeFilteredView(plane, VekDrwIsometricView, product, filters, view, style, rootContext);
}

// ---- From a sketch ----

// The plane of a sketch whose profile can be used.
static HRESULT GetSketchPlane(const VekISketch_var& sketch, VekMathPlane& plane) {
  const std::optional<VekMathPlane> found = VekGetSketchPlane(sketch);
  // A plane alone is not enough: a sketch with a status other than 0 is refused too. The caller's
  // plane is written only on success.
  if (!found || sketch->GetStatus() != 0) return E_FAIL;
  plane = *found;
  return S_OK;
}

// A straight cut: the trace of the plane, seen along its first direction.
HRESULT VekEDftGenViewFactory::CreateSketchOnPlane(const VekMathPlane& plane, VekISketch_var& sketch) {
  // The line is 200 long whatever the size of the part; MakeViewFromSketch therefore marks such a
  // section as dependent on the bounding box.
  constexpr double kHalfLength = 100;
  // The second axis of the sketch is the reversed normal, so the cutting plane stands upright on
  // the sketch and appears in it as a straight line.
  const VekMathVector v = plane.GetNormal() * -1;
  // How far the plane lies from the origin, measured along that second axis. With the normal (0,
  // 0, 1) and the origin (0, 0, 30), v is (0, 0, -1) and the distance -30.
  const double distance = (plane.GetOrigin() - VekMathPoint()) * v;
  sketch = CreationGeometry::CreateSketch(Sheet(), {VekMathPoint(), plane.GetFirstDirection(), v});
  VekI2DWFFactory_var geometry = sketch;
  // Both ends have the same second coordinate, so the line is parallel to the first direction. In
  // the example with -30 it runs from (-100, -30) to (100, -30), which is the height 30 in space.
  const double start[] = {-kHalfLength, distance}, end[] = {kHalfLength, distance};
  return geometry && geometry->CreateLine(start, end) ? S_OK : E_FAIL;
}

HRESULT VekEDftGenViewFactory::DefineSection(const VekIDftView_var& view, const VekIDftView_var& reference,
                                             const SectionMode& mode, const VekISketch_var& sketch,
                                             const VekMathVector& direction, VekIUnknownList* sources,
                                             VekBaseUnknown* profile3D) {
  // The caller creates both views and also removes them: a failure in here is only reported, and
  // nothing is cleaned up.
  if (HRESULT rc = LinkSources(view, sources); FAILED(rc)) return rc;
  if (HRESULT rc = CheckSectionProfile(sketch, mode.isAligned); FAILED(rc)) return rc;
  // The sketch may come in closed, as the one with a cut line does, or still open; CreateSection
  // gets it open in both cases.
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  return VekIGenerSpec_var(view)->CreateSection(sketch, mode.isAligned, mode.isCut, direction, reference, 0,
                                                profile3D, nullptr);
}

HRESULT VekEDftGenViewFactory::MakeViewFromSketch(const ViewCreation& creation, const SectionMode& mode,
                                                  const VekMathPlane* plane, VekISketch_var sketch,
                                                  const VekMathVector& direction, VekIUnknownList* sources,
                                                  Out out, VekBaseUnknown* profile3D) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  // Either a plane or a sketch must be there. The norm of the direction is NaN or infinite as soon
  // as one component is, so one test covers all three; a direction of length zero passes.
  if (!sources || (!plane && !sketch) || !mode.isKnown || !std::isfinite(direction.Norm()))
    return E_INVALIDARG;
  if (plane && !IsSound(*plane)) return E_INVALIDARG;
  // A sketch takes precedence: when both are given, the plane is checked for soundness but does
  // not define the cut.
  const bool straight = !sketch;
  if (HRESULT rc = CheckSourceObjects(sources); FAILED(rc)) return rc;
  if (straight) CreateSketchOnPlane(*plane, sketch);
  // Only a sketch drawn in this method is handed to NewProfile; one that came from the caller
  // stays out of it.
  const NewProfile drawn(straight ? sketch : VekISketch_var());
  VekMathPlane support;
  // Read back from the sketch in both cases. For a straight cut this is the plane in which the
  // trace was drawn, not the cutting plane itself.
  if (HRESULT rc = GetSketchPlane(sketch, support); FAILED(rc)) return rc;

  VekIDftView_var reference, view;
  // The section needs a view in whose plane its profile lies. There is none yet, so a front view
  // on the plane of the sketch takes that part.
  if (HRESULT rc = CreateViewOnSheet(creation, support, VekDrwFrontView, reference); FAILED(rc)) return rc;
  if (HRESULT rc = CreateViewOnSheet(creation, support, mode.GetViewType(), view); FAILED(rc)) return rc;
  HRESULT rc = DefineSection(view, reference, mode, sketch, direction, sources, profile3D);
  // FinishViewCreation runs only when an update is wanted, so without one the settings have to be
  // applied here.
  if (SUCCEEDED(rc) && !creation.updateNow) rc = ApplySettings(creation, view, nullptr, 0);
  if (FAILED(rc)) {
    // The two views make sense only together, so a section that could not be defined takes both
    // off the sheet.
    CreationGeometry::DeleteView(view);
    CreationGeometry::DeleteView(reference);
    return rc;
  }
  // Only for the line drawn here, whose length is not derived from the part. The ends of a profile
  // from the caller are left as they are.
  if (VekISection_var section = VekIGenerSpec_var(view)->GetSection(); section && straight)
    section->SetBoundingBoxDependent(true);
  sketch->Evaluate();

  // Without an update the reference view stays on the sheet, for the callout of the section.
  if (creation.updateNow) {
    // The result is kept instead of returned at once, because the reference view has to go whether
    // finishing succeeded or not.
    HRESULT finished = FinishViewCreation(creation, view);
    if (HRESULT rc = CreationGeometry::DeleteView(reference); FAILED(rc)) return rc;
    if (FAILED(finished)) return finished;
  }
  if (HRESULT rc = view->SetPosition(creation.x, creation.y); FAILED(rc)) return rc;
  return view.GiveTo(out);
}

HRESULT VekEDftGenViewFactory::CreateSectionViewFromSketch(double x, double y, int mode,
                                                           const VekMathPlane* plane, VekBaseUnknown* profile,
                                                           const VekMathVector& direction, Sources sources,
                                                           Out view, Style style, Flag updateNow,
                                                           Properties properties) {
  Clear(view);
  VekIUnknownList_var linkable;
  if (FAILED(ConvertToLinkableList(sources, linkable))) return E_FAIL;
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  // The mode becomes a SectionMode and the profile a sketch handle on the way in. An object that
  // is no sketch gives an empty handle and counts as no profile: with a plane a straight cut is
  // made, without one the call fails.
  return GiveToClient(MakeViewFromSketch(creation, mode, plane, profile, direction, linkable, view), view);
}

HRESULT VekEDftGenViewFactory::CreateClippingViewFromSketch(double x, double y, int mode,
                                                            VekBaseUnknown* profile, const void*,
                                                            Sources sources, Out out, Style style,
                                                            Flag updateNow, Properties properties) {
  Clear(out);
  // The mode is a kind of detail here, not a mode of section, and a profile is required because
  // there is no plane to fall back on.
  if (!profile || !sources || !out || !IsDetailKind(mode)) return E_INVALIDARG;
  VekIUnknownList_var linkable;
  VekISketch_var sketch = profile;
  // A profile that does not answer the sketch interface leaves the handle empty and is refused
  // here.
  if (FAILED(ConvertToLinkableList(sources, linkable)) || !sketch) return E_FAIL;
  if (HRESULT rc = CheckSourceObjects(linkable); FAILED(rc)) return rc;
  VekMathPlane plane;
  if (HRESULT rc = GetSketchPlane(sketch, plane); FAILED(rc)) return rc;

  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  VekIDftView_var reference, view;
  if (HRESULT rc = CreateViewOnSheet(creation, plane, VekDrwFrontView, reference); FAILED(rc)) return rc;
  // The detail view is asked for directly from the sheet, while the reference view goes through
  // CreateViewOnSheet.
  if (HRESULT rc = VekIDftSheet_var(Sheet())->CreateView(x, y, plane, VekDrwDetailView, "", view.Receive());
      FAILED(rc))
    return rc;
  if (HRESULT rc = LinkSources(view, linkable); FAILED(rc)) return rc;
  int diagnosis = 0;
  // The clipping is set only if the analysis of the sketch as a closed profile succeeds. Otherwise
  // the view is finished without it, and the diagnosis is not passed on.
  if (SUCCEEDED(
          VekDftGenModelToolbox::AnalyzeSketch(sketch, VekDftProfileOfCommand, VekClosedProfile, diagnosis)))
    VekIGenerSpec_var(view)->CreateClipping(sketch, reference, mode);
  sketch->Evaluate();
  const HRESULT finished = FinishViewCreation(creation, view);
  // The reference view served only to define the clipping. It is removed before the result is
  // looked at, so a failed finish does not leave it on the sheet, and it goes with or without an
  // update.
  CreationGeometry::DeleteView(reference);
  if (FAILED(finished)) return finished;
  view->SetPosition(x, y);
  return GiveToClient(view.GiveTo(out), out);
}

// ---- From a planar element of the 3D ----

// That of the element itself, or through the axis of a face that is not planar.
static HRESULT GetSectionPlane(const VekBaseUnknown_var& element, const VekMathVector& direction,
                               VekMathPlane& plane) {
  VekFace_var face = element;
  // A face is asked for its plane, and gives none when it is curved; anything else has to be a
  // plane itself. The direction plays no part when a plane is found.
  VekPlane_var planar = face ? VekPlane_var(face->GetPlane()) : VekPlane_var(element);
  if (planar) {
    planar->GetMathPlane(plane);
    return S_OK;
  }
  VekMathPoint* point = nullptr;
  VekMathVector* axis = nullptr;
  if (!face || FAILED(GetAxisForProjection(face->GetSurface(), point, axis))) return E_FAIL;
  // The two objects come back as plain pointers that this function has to delete, so they are
  // owned from here on, also when only one of them was filled.
  std::unique_ptr<VekMathPoint> ownsPoint(point);
  std::unique_ptr<VekMathVector> ownsAxis(axis);
  // The plane holds the axis and faces the direction. With the axis (0, 0, 1) and the direction
  // (1, 0, 0) the cross product is (0, -1, 0), and the plane spanned by the two has the normal (1,
  // 0, 0).
  return point && axis && axis->Norm() > 0 ? plane.Set(*point, *axis, direction ^ *axis) : E_FAIL;
}

HRESULT VekEDftGenViewFactory::CreateSectionViewFromPlanarElement(
    double x, double y, int mode, VekBaseUnknown* planarElement, VekBaseUnknown* bodyElement,
    const VekMathVector& direction, Out out, Style style, const VekMathPoint& cutStart,
    const VekMathPoint& cutEnd, Flag updateNow, Properties properties) {
  Clear(out);
  // MakeViewFromSketch tests the mode again, but by then a sketch for the cut line could already
  // have been drawn.
  if (!planarElement || !bodyElement || !out || !SectionMode(mode).isKnown) return E_INVALIDARG;
  PickedElement element(planarElement), solid(bodyElement);
  VekBody_var body = solid.object;
  VekIDftLinkableObject_var link = element.Link();
  VekMathPlane plane;
  if (!body || FAILED(solid.info->Check()) || !link ||
      FAILED(GetSectionPlane(element.object, direction, plane)))
    return E_FAIL;
  VekMathTransformation placement;
  // The plane was read in the coordinates of the element. If the link knows a placement, the plane
  // is moved by it before the cut points are projected; otherwise it stays as it is.
  if (SUCCEEDED(link->GetTransformation(placement))) plane.Transform(placement);

  // Two equal points mean that no cut line is given, and the whole plane cuts.
  const bool hasCutLine = cutStart.DistanceTo(cutEnd) > 0;
  // With a cut line the sketch lies in the plane of the element; without one it stays empty, and
  // MakeViewFromSketch draws the trace of the plane.
  const VekISketch_var sketch = hasCutLine ? CreationGeometry::CreateSketch(Sheet(), plane) : nullptr;
  const NewProfile drawn(sketch);
  if (hasCutLine) {
    VekListValVekMathPoint2D line;
    for (const VekMathPoint& point : {cutStart, cutEnd}) {
      double s = 0, t = 0;
      // A point off the plane is not refused: its projection, as a pair of coordinates in the
      // plane, is what gets drawn.
      plane.Project(point, s, t);
      line.Append(VekMathPoint2D(s, t));
    }
    if (HRESULT rc = DrawProfilePolyline(sketch, line, false); FAILED(rc)) return rc;
    // DefineSection opens the sketch again when it needs to.
    sketch->CloseEdition();
  }

  VekIUnknownList_var sources;
  // The section is linked to what ListProduct returns for the picked element. The body is used
  // only for the checks above and for the imported geometry below.
  if (HRESULT rc = element.ListProduct(sources); FAILED(rc)) return rc;
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  // Just one of the two is handed over: the sketch if there is a cut line, otherwise the plane.
  HRESULT rc = MakeViewFromSketch(creation, mode, sketch ? nullptr : &plane, sketch, direction, sources, out);
  // The section follows the face that it was made from; a mere plane has nothing to follow.
  if (VekFace_var face = element.object; SUCCEEDED(rc) && face)
    rc = CreationGeometry::SetImportedGeometry(
        face->GetPlane() ? CreationGeometry::kProjectedPlane : CreationGeometry::kProjectedAxis,
        VekIView_var(*out), link->GetRepOccurrence(1), face, body);
  return GiveToClient(rc, out);
}

HRESULT VekEDftGenViewFactory::CreateViewFromPlanarFace(double x, double y, VekBaseUnknown* planarFace,
                                                        VekBaseUnknown* bodyElement,
                                                        const VekMathVector& direction,
                                                        VekIDftView* reference, Out out, Style style,
                                                        Flag updateNow, Properties properties,
                                                        const VekMathPoint2D* calloutCenter, int mask) {
  Clear(out);
  if (!planarFace || !bodyElement || !reference || !out) return E_INVALIDARG;
  bool perpendicular = false;
  VekMathVector normal(1, 0, 0);
  if (FAILED(VekDftGenViewServices::IsPlanarFacePerpendicularToGenView(planarFace, reference, perpendicular,
                                                                       normal)))
    return E_INVALIDARG;
  // A success without a view: a face that is not perpendicular to the reference view cannot be
  // seen straight on in a projection from it. Callers have to test the view as well as the code.
  if (!perpendicular) return S_OK;
  PickedElement element(planarFace), solid(bodyElement);
  VekFace_var face = element.object;
  VekBody_var body = solid.object;
  VekIDftLinkableObject_var link = element.Link();
  if (!face || !body || FAILED(solid.info->Check()) || !link) return E_FAIL;
  // The normal may point to either side of the face, so the given direction decides. With the
  // normal (0, 0, 1) and the direction (0, 0, -5) the product is -5, and the normal becomes (0, 0,
  // -1).
  if (normal * direction < 0) normal = (normal * -1).Normalized();

  mask = TakenOver::ComputeCreationOptions(mask, reference, style);
  // The update is held back with 0 even if the client asked for it, since the view must first be
  // tied to the face.
  HRESULT rc = CreateProjectionView(x, y, normal, reference, out, style, 0, properties, calloutCenter, mask);
  if (FAILED(rc) || !*out) return rc;
  rc = CreationGeometry::SetImportedGeometry(CreationGeometry::kProjectedPlane, VekIView_var(*out),
                                             link->GetRepOccurrence(1), face, body);
  const auto update = VekGetGenerated<VekIDftGenViewUpdate>(*out);
  // The update that was held back above, now that the imported geometry is set. A view without the
  // update interface keeps the result of that step.
  if (updateNow && update) rc = update->UpdateView(1);
  return GiveToClient(rc, out);
}

// ---- Projections of another view ----

HRESULT VekEDftGenViewFactory::CreateProjectionView(double x, double y, const VekMathVector& direction,
                                                    VekIDftView* referenceView, Out out, Style style,
                                                    Flag updateNow, Properties properties,
                                                    const VekMathPoint2D* calloutCenter, int mask) {
  Clear(out);
  if (!referenceView || !out) return E_INVALIDARG;
  // The sum is finite only if neither coordinate is NaN or infinite, so a single test covers both.
  if (calloutCenter && !std::isfinite(calloutCenter->GetX() + calloutCenter->GetY())) return E_INVALIDARG;
  const ReferenceView reference(referenceView);
  if (!reference.links) return E_FAIL;
  if (VekFields(VekFields(referenceView).GetFeature("HlrViewattr")).Has("OnCreation"))
    CenterContent(*reference.parameters);  // else the mark would move away with its first update
  const VekDftGenCoordConvertor convertor(referenceView);
  VekMathVector2D sight;
  // Leaves the part of the direction that lies in the plane of the reference view. For a direction
  // along the normal of that view this is (0, 0), which is refused below.
  convertor.SpaceToView(direction, sight);
  // Straight at the eye, or away from it, one would see the same again.
  const double length = sight.Norm();
  if (!std::isfinite(length) ||
      length <= VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekBoxTolerance, referenceView))
    return E_FAIL;

  // Has to come before GetPosition, which overwrites the requested x and y.
  const VekMathPoint2D place = reference.FindPlaceInLine({x, y}, sight);
  VekMathPoint2D middle;
  // From here on x and y are the position of the reference view; the new view uses place instead.
  referenceView->GetPosition(x, y);
  // Halfway between the two views: with the reference at (100, 100) and the new view at (300, 100)
  // the mark goes to (200, 100).
  middle = VekMathPoint2D(x, y) + (place - VekMathPoint2D(x, y)) * 0.5;
  // A centre from the client replaces the midpoint. Either one is a point on the sheet and is
  // converted, because the profile is drawn in the coordinates of the reference view.
  convertor.SheetToView(calloutCenter ? *calloutCenter : middle, middle);
  // The sight turned by a quarter, so that the line of the mark stands across it: the sight (0, 1)
  // gives (-1, 0), and the line runs from one unit left of the middle to one unit right of it.
  const VekMathVector2D across(-sight.GetY(), sight.GetX());
  NewProfile profile(Sheet(), reference);
  if (HRESULT rc = profile.DrawLines({middle + across, middle - across}, false); FAILED(rc)) return rc;

  mask = TakenOver::ComputeCreationOptions(mask, referenceView, style);
  const ViewCreation creation{place.GetX(), place.GetY(), style, updateNow != 0, properties};
  HRESULT rc = MakeDerivedView(creation, ProjectionOf(referenceView, profile, direction, mask), out);
  // Tested through the view rather than the code, because MakeDerivedView may have come back
  // without one.
  if (*out) (*out)->SetReferenceView(referenceView);
  return GiveToClient(rc, out);
}

HRESULT VekEDftGenViewFactory::CreateProjectionView(const VekMathPoint2D& position, VekISketch* profile,
                                                    const VekMathVector& direction, VekIDftView* reference,
                                                    Out out, Style style, int mask, bool updateNow,
                                                    Properties properties) {
  // Takes the position and the profile as they are: nothing is aligned with the reference view and
  // no line is drawn, unlike in the version for clients.
  ViewCreation creation{position.GetX(), position.GetY(), style, updateNow, properties};
  creation.internal = true;
  mask = TakenOver::GetCreationPropagationMask(mask);
  return MakeDerivedView(creation, ProjectionOf(reference, profile, direction, mask), out);
}

// ---- Details of another view ----

HRESULT VekEDftGenViewFactory::CreateDetailViewFromPolygon(double x, double y, int kind, Points points,
                                                           VekIDftView* referenceView, Out out, Style style,
                                                           Flag updateNow, Properties properties, int mask) {
  Clear(out);
  // Fewer than three points cannot enclose an area.
  if (points.Size() < 3) return E_INVALIDARG;
  // The drawing step refers to the points of this call without copying them, which works because
  // MakeDrawnDetail runs it before it returns.
  return MakeDrawnDetail({x, y, style, updateNow != 0, properties}, kind, referenceView, mask, out,
                         [&](NewProfile& profile) { return profile.DrawLines(points, true); });
}
HRESULT VekEDftGenViewFactory::CreateDetailViewFromCircle(double x, double y, int kind,
                                                          const VekMathPoint2D& center, double radius,
                                                          VekIDftView* referenceView, Out out, Style style,
                                                          Flag updateNow, Properties properties, int mask) {
  Clear(out);
  // A negative radius is accepted and loses its sign below, so -5 draws the same circle as 5; only
  // zero is refused.
  if (radius == 0) return E_INVALIDARG;
  return MakeDrawnDetail({x, y, style, updateNow != 0, properties}, kind, referenceView, mask, out,
                         [&](NewProfile& profile) { return profile.DrawCircle(center, std::abs(radius)); });
}

HRESULT VekEDftGenViewFactory::MakeDrawnDetail(const ViewCreation& creation, int kind,
                                               VekIDftView* referenceView, int mask, Out out,
                                               const std::function<HRESULT(NewProfile&)>& draw) {
  Clear(out);
  if (!referenceView || !out || !IsDetailKind(kind)) return E_INVALIDARG;
  const ReferenceView reference(referenceView);
  // The reason why the reference view could not be used is returned as it was found, not replaced
  // by E_FAIL.
  if (!reference.links) return reference.answer;
  NewProfile profile(Sheet(), reference);
  if (HRESULT rc = draw(profile); FAILED(rc)) return rc;
  // The outline is examined after drawing, and for an exact detail the check is told so. No view
  // has been created at this point, so a refusal concerns the profile alone.
  if (HRESULT rc = CheckOutline(static_cast<VekISketch*>(profile), kind == VekDrwExactDetail); FAILED(rc))
    return rc;
  if (HRESULT rc = profile.Check(VekClosedProfile); FAILED(rc)) return rc;
  mask = TakenOver::ComputeCreationOptions(mask, referenceView, creation.style);
  // Lets DetailOf tell a style that was asked for from none at all.
  const bool isStyled = !creation.style.IsEmpty();
  return GiveToClient(MakeDerivedView(creation, DetailOf(referenceView, profile, kind, isStyled, mask), out),
                      out);
}

HRESULT VekEDftGenViewFactory::CreateDetailView(const VekMathPoint2D& position, int kind, VekISketch* profile,
                                                VekIDftView* reference, Out out, Style style, int mask,
                                                bool updateNow, Properties properties) {
  Clear(out);
  if (!IsDetailKind(kind)) return E_INVALIDARG;
  ViewCreation creation{position.GetX(), position.GetY(), style, updateNow, properties};
  creation.internal = true;
  mask = TakenOver::GetCreationPropagationMask(mask);
  // The sketch goes on as it came: the tests of outline and closure in MakeDrawnDetail are not
  // made on this path.
  return MakeDerivedView(creation, DetailOf(reference, profile, kind, !style.IsEmpty(), mask), out);
}
