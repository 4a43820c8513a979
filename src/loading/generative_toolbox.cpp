/*
 * Answers questions about what a generative view shows: where an element is placed in it, whether
 * a planar face stands square to it, how large a representation is in a plane, and which
 * representations a link leads to. The placement methods for a context and for a drawn item only
 * find the view and the element, then hand over to GetTransfoFromElemAccordingToView. The list of
 * representations starts from a request built from the link, which a data retriever then follows.
 */
#include "loading/generative_toolbox.h"

#include <numbers>

#include "interfaces/view_feature.h"
#include "links/navigation_services.h"
#include "loading/box_renders.h"
#include "loading/data_retriever.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/topology.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"

VEK_EXTENSION(VekDrwGenerativeToolBoxImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwGenerativeToolBoxImpl, VekIDrwGenerativeToolBox)
VEK_CREATES(VekDrwGenerativeToolBoxImpl)

using Toolbox = VekDrwGenerativeToolBoxImpl;

// ---- Places ----

// The scene that a view shows alone places its objects anew.
static VekIPLMState_var FindScene(VekIDftGenViewLinks& links) {
  VekIDftGenViewLinks::Links positive;
  // Only a view with exactly one positive link can show a scene alone. The list counts from 1.
  if (FAILED(links.GetPositiveLinks(positive)) || positive.Size() != 1) return nullptr;
  VekIDftLinkableObject_var link = positive[1];
  return link ? link->GetLinkedObject(1) : VekBaseUnknown_var();
}

// A scene has the first say, then the transformation of a link, then the position of a movable.
// The element must be a link or a product, or the call ends with E_INVALIDARG.
HRESULT Toolbox::GetTransfoFromElemAccordingToView(VekIView* view, VekBaseUnknown* element,
                                                   VekMathTransformation& transformation) {
  VekIDftLinkableObject_var link = element;
  VekIPrdObject_var product = element;
  VekIDftView_var drawn = view;
  if (!drawn || (!link && !product)) return E_INVALIDARG;
  const auto generated = VekGetGenerated<VekIDftGenView>(drawn);
  VekIDftGenViewLinks_var links;
  if (!generated || FAILED(generated->GetViewLinks(links.Receive())) || !links) return E_FAIL;
  // The scene's answer is final: neither the element's own position nor the older positioning is
  // applied to it. A link is first led to its product, since the scene places products.
  if (VekIPLMState_var scene = FindScene(*links)) {
    if (!product) product = link->GetProduct(0);
    return product ? scene->GetTransformation(product, transformation) : E_FAIL;
  }

  VekMathTransformation place, reference;
  VekIMovable_var movable = element;
  if (link) {
    if (FAILED(link->GetTransformation(place))) return E_FAIL;
  } else if (!movable) {
    return E_FAIL;
  } else if (HRESULT rc = movable->GetPosition(place); FAILED(rc)) {
    return rc;
  }
  // Older views show their model as it stands to the reference element.
  if (links->IsAnOldPositioningMode()) {
    if (FAILED(links->GetReferencePosition(reference))) return E_FAIL;
    // Takes the place relative to the reference: with the reference at x = 100 and the element at
    // x = 130, the element is shown at x = 30.
    place = reference.Inverse() * place;
  }
  // Written last, so that on this path a failure leaves the caller's transformation untouched.
  transformation = place;
  return S_OK;
}

// The first view of the context stands for all of them, and a context without one gives E_FAIL.
HRESULT Toolbox::GetTransfoAccordingToView(const VekDftGenContext* context, VekBaseUnknown* element,
                                           VekMathTransformation& transformation) {
  if (!context) return E_INVALIDARG;
  VekIUnknownList_var views;
  VekIDftGenView_var generative;
  VekIView_var view;
  if (FAILED(context->GetViews(VekIDftGenView::ClassId(), views.Receive())) || !views ||
      FAILED(views->Item(0, VekIDftGenView::ClassId(), generative.ReceiveAny())) ||
      FAILED(generative->GetDrawingView(VekIView::ClassId(), view.ReceiveAny())))
    return E_FAIL;
  return GetTransfoFromElemAccordingToView(view, element, transformation);
}

// The representation instance behind the item serves as the link. The item must also lie in a
// view.
HRESULT Toolbox::GetTransfoFromGenItem(VekIDrawItem* item, VekMathTransformation& transformation) {
  if (!item) return E_INVALIDARG;
  VekIDftLinkableObject_var instance;
  VekIDrwEltInView_var inView = VekBaseUnknown_var(item);
  VekIView_var view = inView ? inView->GetView() : VekIView_var();
  if (FAILED(item->GetRepInstance(instance.Receive())) || !view) return E_FAIL;
  return GetTransfoFromElemAccordingToView(view, instance, transformation);
}

HRESULT Toolbox::GetOccurrenceFromPrdObject(VekIPrdObject* object, VekIPLMNavOccurrence** occurrence) {
  VekIPLMNavOccurrence_var found;
  if (!object || !occurrence) return E_INVALIDARG;
  // The outcome is read from found alone, so an object without an occurrence gives E_INVALIDARG
  // just as a null argument does.
  VekDftGenNavigationServices::GetOccurrenceFromPrdObject(object, found);
  return found ? found.GiveTo(occurrence) : E_INVALIDARG;
}

// ---- Directions and extents ----

static bool GetPlaneOf(VekBaseUnknown* geometry, VekMathPlane& plane) {
  // Geometry that is no face may itself be a plane. If neither holds, plane is left as it was and
  // must not be used.
  VekFace_var face = geometry;
  VekPlane_var planar = face ? VekPlane_var(face->GetPlane()) : VekPlane_var(geometry);
  if (planar) planar->GetMathPlane(plane);
  return planar != nullptr;
}

// The answer is 0 unless the test succeeds, also when the call fails after its argument check. The
// normal is optional and is written only for a perpendicular face.
HRESULT Toolbox::IsPlanarFacePerpendicularToGenView(VekOmbObjectInContext* object, VekIDftView* view,
                                                    unsigned char* perpendicular, VekMathDirection* normal) {
  if (!object || !view || !perpendicular) return E_INVALIDARG;
  *perpendicular = 0;
  VekIPLOInfo_var info;
  VekBaseUnknown_var geometry;
  VekIDftLinkableObject_var link;
  VekMathPlane plane;
  VekIView_var drawn = view;
  VekIGenerSpec_var parameters = drawn ? drawn->GetGenerSpec() : VekIGenerSpec_var();
  if (FAILED(VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(object, info.Receive())) || !info ||
      FAILED(info->Check()) || FAILED(info->GetObject(geometry.Receive())) || !GetPlaneOf(geometry, plane) ||
      !parameters)
    return E_FAIL;
  VekMathTransformation place;
  // Without a link or its transformation the plane stays where the geometry has it, which is no
  // failure.
  if (SUCCEEDED(VekDfsLinksToolbox::BuildDftLink(object, link.Receive())) &&
      SUCCEEDED(link->GetTransformation(place)))
    plane.Transform(place);
  const VekMathDirection ofFace = plane.GetNormal(), sight = parameters->GetProjectionPlane().GetNormal();
  // Rounding can push the product of two unit vectors just past 1, where acos gives NaN. The
  // comparison below would then be false, and a face parallel to the view would pass as
  // perpendicular. Normals (1, 0, 0) and (0, 0, 1) give 0 and thus a right angle.
  const double angle = std::acos(std::clamp(ofFace * sight, -1.0, 1.0));
  if (std::abs(angle - std::numbers::pi / 2) >=
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view))
    return S_OK;
  *perpendicular = 1;
  if (normal) *normal = ofFace;
  return S_OK;
}

// The box comes from drawing the representation into a render that gathers it in the plane.
// Without a representation nothing is drawn, and the result is the box of an unused render.
VekMathBox2D Toolbox::Get2DBoundingBoxRender(Vek3DRep* rep, const VekMathPlane& plane, double limit) {
  VekHandle<VekSupport> support = new VekSupport(100, 100);
  VekHandle<Vek2DBoundingBoxRender> render =
      new Vek2DBoundingBoxRender(support, Vek4x4Matrix(), plane, limit);
  if (rep) rep->Draw(*render, 1);
  return render->GetBoundingBox2D();
}

// The version is set to 0 first, so a feature that has none leaves 0 along with E_FAIL.
HRESULT Toolbox::GetGenVersionDebug(VekISpecObject* feature, int& version) {
  version = 0;
  VekIDftGenVersionDebug_var versioned = feature;
  return versioned && SUCCEEDED(versioned->GetVersion(&version)) ? S_OK : E_FAIL;
}

// ---- What a link shows ----

static VekIDftGenRequestWithMatrix_var RequestFor(VekIDftLinkableObject& link) {
  VekIDftPublicGenRequest_var source = link.GetLinkedObject(1);
  VekIDftGenRequestFactory_var factory;
  VekIDftGenRequestWithMatrix_var request;
  VekInstantiateComponent("VekDftGenRequestFactoryImpl", VekIDftGenRequestFactory::ClassId(),
                          factory.ReceiveAny());
  if (!source || !factory || FAILED(factory->CreateGenRequestWithMatrix(request))) return nullptr;
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  // The representation goes last, after the instances that lead to it, and is left out if the link
  // has none.
  if (VekIPrdObject_var representation = link.GetRepInstance(0)) path.Append(representation);
  request->SetGenRequest(source);
  request->SetAbsolutePathOfInstances(&path);
  return request;
}

// A missing link is not an invalid argument here: it yields no request, so it is logged and ends
// as E_FAIL like a request that cannot be built.
HRESULT Toolbox::ComputeListOfResultRepresentations(VekIDftGenViewLinks* links, VekDftGenContext* context,
                                                    VekIDftLinkableObject* link,
                                                    VekListValVekIDftLinkableObject_var& representations) {
  if (!links || !context) return E_INVALIDARG;
  VekIDftGenRequestWithMatrix_var request = link ? RequestFor(*link) : VekIDftGenRequestWithMatrix_var();
  if (!request) {
    VekSysLogAbend(
        "VekDrwGenerativeToolBoxImpl::ComputeListOfResultRepresentations ERROR : Failed to construct a list "
        "of GenRequestWithMatrix for the recursion.");
    return E_FAIL;
  }
  VekHandle<VekDrwGenDataRetriever> retriever = new VekDrwGenDataRetriever(links, *context);
  // The search starts from a list with this one request.
  return retriever->ComputeListOfResultRepresentations({request}, representations);
}
