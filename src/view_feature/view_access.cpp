// How other applications reach what a view shows, and the view itself, without knowing its feature.
#include <algorithm>

#include "links/navigation_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/images/images.h"

using Items = VekIHlrView::Items;

// A null object gives a null link. What BuildDftLink returns is not looked at, so whoever cannot
// do without a link tests it, as the symbol queries below do with their place.
static VekIDftLinkableObject_var LinkTo(VekBaseUnknown* object) {
  VekIDftLinkableObject_var link;
  if (object) VekDfsLinksToolbox::BuildDftLink(object, link.Receive());
  return link;
}

using Places = VekListValVekIDftLinkableObject_var;
// A null context is passed on as a null link. The callers read an empty answer differently: Search
// and GetGeneratedItemsFromFeature take it as no restriction, while GetGeneratedItemsFromContext
// refuses to go on without a place.
static Places ListPlaces(VekBaseUnknown* context) {
  return VekDftGenNavigationServices::ListPlacesOfItems(LinkTo(context));
}

// Without places it looks everywhere.
static Items Search(VekIHlrView& view, VekListPtrVekGeometry* geometries, const Places& places) {
  if (!places.Size()) return view.SearchListDrawItem(geometries, nullptr);
  // One search is made for each place and the results are joined in the order of the places, so
  // three places cost three searches of the view.
  Items found;
  for (const VekIDftLinkableObject_var& place : places)
    found.Append(view.SearchListDrawItem(geometries, place));
  return found;
}

// ---- Generated geometry ----

class VekHlrViewGeomAccessExt : public VekIDftGenGeomAccess {
  VEK_COMPONENT(VekHlrViewGeomAccessExt)
 public:
  HRESULT HasGeneratedGeometry(unsigned char* has) override;
  HRESULT GetGeneratedItemsFromGeometry(const IID& iid, VekBaseUnknown* geometry, VekBaseUnknown* context,
                                        VekIUnknownList** items) override;
  HRESULT GetGeneratedItemsFromFeature(const IID& iid, VekBaseUnknown* feature, VekBaseUnknown* context,
                                       VekIUnknownList** items) override;
  HRESULT GetGeneratedItems(const IID& iid, VekIUnknownList** items) override;
  HRESULT GetBox2D(VekMathBox2D* box) override;
  HRESULT GetGeneratedShapes(const IID& iid, VekIUnknownList** shapes) override;
  HRESULT GetGeneratedItemsFromContext(const IID& iid, VekBaseUnknown* context,
                                       VekIUnknownList** items) override;
  HRESULT GetRasterImage(VekBaseUnknown** image, double* x, double* y, double* width,
                         double* height) override;
};
VEK_EXTENSION(VekHlrViewGeomAccessExt, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewGeomAccessExt, VekIDftGenGeomAccess)

// A new list of what answers the interface.
template <class Objects>
static VekHandle<VekIUnknownListImpl> Select(const IID& iid, const Objects& objects) {
  // The list is made even when nothing supports the interface, and the caller decides whether an
  // empty one is an answer. The count moves on just for objects taken, so positions have no gaps:
  // if the second and fourth of five objects qualify, they land at 0 and 1.
  VekHandle<VekIUnknownListImpl> list = new VekIUnknownListImpl;
  unsigned count = 0;
  for (const auto& object : objects)
    if (object && object->Supports(iid)) list->Add(count++, object);
  return list;
}
// Clears the output first, so that a caller who gets E_FAIL finds null there and not an old
// pointer. Selection by interface may leave nothing of a list that was not empty, which is why the
// count is taken here, after Select.
static HRESULT GiveUnlessEmpty(VekIUnknownList_var list, VekIUnknownList** out) {
  unsigned count = 0;
  *out = nullptr;
  list->Count(&count);
  return count ? list.GiveTo(out) : E_FAIL;
}

// The answer is set to 0 before the view is looked for, so it is defined on E_FAIL too. Having no
// geometry is no failure: the call then returns S_OK with 0, and a caller must read both.
HRESULT VekHlrViewGeomAccessExt::HasGeneratedGeometry(unsigned char* has) {
  if (!has) return E_INVALIDARG;
  *has = 0;
  VekISpecAttrAccess_var access = GetImpl(0);
  if (!VekIHlrView_var(access) || !access) return E_FAIL;
  // Either list is enough. A key that is missing counts like an empty list, since the size is
  // asked just for a key that was found.
  for (const char* list : {"OtherGeneratedObjects", "GeneratedGeometry"})
    if (VekISpecAttrKey_var key = access->GetAttrKey(list); key && access->GetListSize(key)) *has = 1;
  return S_OK;
}

// Fails in three cases that look alike to the caller: the view has no draw items, none of them
// answers the interface, or the view is itself a result.
HRESULT VekHlrViewGeomAccessExt::GetGeneratedItems(const IID& iid, VekIUnknownList** items) {
  VekIHlrView_var view = GetImpl(0);
  if (!items) return E_INVALIDARG;
  // The sense is easily misread: here success of IsAResultHRV is the reason to refuse.
  // GetGeneratedShapes makes no such test.
  if (!view || SUCCEEDED(view->IsAResultHRV())) return E_FAIL;
  const Items all = view->GetDrawItemList();
  return all.Size() ? GiveUnlessEmpty(Select(iid, all), items) : E_FAIL;
}

HRESULT VekHlrViewGeomAccessExt::GetGeneratedShapes(const IID& iid, VekIUnknownList** shapes) {
  VekIHlrView_var view = GetImpl(0);
  if (!shapes) return E_INVALIDARG;
  if (!view) return E_FAIL;
  const VekIHlrView::Objects all = view->GetShapeList();
  // A view without shapes is a normal case and gives S_FALSE, with the output left untouched.
  // E_FAIL means that there are shapes but none of them answers the interface.
  return all.Size() ? GiveUnlessEmpty(Select(iid, all), shapes) : S_FALSE;
}

// Geometry and context narrow the search together, and one of the two may be null. With a context
// alone the list of geometries stays empty; with geometry alone Search looks everywhere.
HRESULT VekHlrViewGeomAccessExt::GetGeneratedItemsFromGeometry(const IID& iid, VekBaseUnknown* geometry,
                                                               VekBaseUnknown* context,
                                                               VekIUnknownList** items) {
  if (!items || (!geometry && !context)) return E_INVALIDARG;
  // Just edges, faces and vertices can be searched for. Other geometry is refused as a wrong
  // argument, so that the caller does not take it for geometry that drew nothing.
  if (geometry && !VekEdge_var(geometry) && !VekFace_var(geometry) && !VekVertex_var(geometry))
    return E_INVALIDARG;
  VekIHlrView_var view = GetImpl(0);
  if (!view) return E_FAIL;
  // Prepares the view for searching, and so has to come before the first search call.
  view->InitSearch();
  VekListPtrVekGeometry geometries;
  if (geometry) geometries.Append(VekGeometry_var(geometry));
  const Items found = Search(*view, &geometries, ListPlaces(context));
  // The list is given out even if Select left nothing in it. S_OK therefore promises a list, not
  // an item, and a caller still has to count.
  return found.Size() ? Select(iid, found).GiveTo(items) : S_FALSE;
}

// Unlike the search by geometry, this one asks the view for everything the feature drew and
// applies the context afterwards, by comparing each item's instance with the places.
HRESULT VekHlrViewGeomAccessExt::GetGeneratedItemsFromFeature(const IID& iid, VekBaseUnknown* feature,
                                                              VekBaseUnknown* context,
                                                              VekIUnknownList** items) {
  VekISpecObject_var source = feature;
  if (!items || !source) return E_INVALIDARG;
  VekIHlrView_var view = GetImpl(0);
  if (!view) return E_FAIL;
  view->InitSearch();
  // The view hands over a list that belongs to the caller, hence the unique_ptr. Null means that
  // the search failed; an empty list means that the feature drew nothing.
  const std::unique_ptr<Items> found(view->SearchListDrawItemFromFeature(source));
  if (!found) return E_FAIL;
  const Places places = ListPlaces(context);
  Items inContext;
  for (const VekIDrawItem_var& item : *found) {
    VekIDftLinkableObject_var instance;
    item->GetRepInstance(instance.Receive());
    // Without places each item passes. With places an item needs an instance that equals one of
    // them, so one without an instance is dropped. The comparison must be with S_OK: SUCCEEDED
    // would let S_FALSE through as well.
    if (!places.Size() ||
        (instance && std::any_of(places.begin(), places.end(), [&](const VekIDftLinkableObject_var& place) {
           return instance->Compare(place) == S_OK;
         })))
      inContext.Append(item);
  }
  // The size tested is that before the context was applied. If the feature drew four items and
  // none lies in the context, the caller gets S_OK and an empty list; S_FALSE is left for a
  // feature that drew nothing.
  return found->Size() ? Select(iid, inContext).GiveTo(items) : S_FALSE;
}

HRESULT VekHlrViewGeomAccessExt::GetGeneratedItemsFromContext(const IID& iid, VekBaseUnknown* context,
                                                              VekIUnknownList** items) {
  // The caller's pointer has to be null on entry; a list already there is refused and not
  // replaced.
  if (!items || *items || !context) return E_INVALIDARG;
  VekIHlrView_var view = GetImpl(0);
  const Places places = ListPlaces(context);
  // Here the context is all there is to search by. Without this test an empty list of places would
  // make Search look everywhere and return the items of the whole view.
  if (!view || !places.Size()) return E_FAIL;
  const Items found = Search(*view, nullptr, places);
  return found.Size() ? GiveUnlessEmpty(Select(iid, found), items) : S_FALSE;
}

// An empty extent leaves the caller's box as it was, although the view's success code is returned.
// A caller who must tell the two apart passes in a box that is empty.
HRESULT VekHlrViewGeomAccessExt::GetBox2D(VekMathBox2D* box) {
  VekIHlrView_var view = GetImpl(0);
  if (!box) return E_INVALIDARG;
  if (!view) return E_UNEXPECTED;
  VekMathBox2D found;
  const HRESULT rc = view->GetBox2D(&found);
  if (SUCCEEDED(rc) && !found.IsEmpty()) *box = found;
  return rc;
}

// Answers for a view whose representation mode is the picture mode, and fails for the others. The
// first picture that yields pixels is the answer: if the first of three has none and the second
// has, the third is not looked at.
HRESULT VekHlrViewGeomAccessExt::GetRasterImage(VekBaseUnknown** image, double* x, double* y, double* width,
                                                double* height) {
  if (!image || !x || !y || !width || !height) return E_INVALIDARG;
  VekIHlrView_var view = GetImpl(0);
  VekIDftGenerSpec_var specification = GetImpl(0);
  VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  int mode = 0;
  constexpr int kPicture = 3;
  if (!view || !specification || FAILED(specification->GetGenerationProperties(properties)) ||
      FAILED(properties->GetRepresentationMode(mode)) || mode != kPicture)
    return E_FAIL;
  for (const VekIDrwPicture_var picture : view->GetImageList()) {
    VekPixelImage_var pixels;
    if (!picture || FAILED(picture->GetPixelImage(pixels.Receive())) || !pixels) continue;
    // Position and size are written just for the picture that is returned, after its pixels are
    // known, so that pictures passed over leave no values behind.
    picture->GetPosition(*x, *y);
    picture->GetSize(*width, *height);
    return VekBaseUnknown_var(pixels).GiveTo(image);
  }
  return E_FAIL;
}

// ---- Published symbols ----

class VekHlrViewSRAccessExt : public VekIDftGenSymbolicRepAccess,
                              public VekIDftGenSymbolicRepresentationTable {
  VEK_COMPONENT(VekHlrViewSRAccessExt)
 public:
  HRESULT GetSymbolicRepInfos(VekIDftLinkableObject* link, VekRawCollPV& infos) override;
  HRESULT DeleteSymbolicRep(VekBaseUnknown* representation) override {
    return VekDibProtectedServices::DeleteSpecAndConnection(representation);
  }
  HRESULT GetSymbolicRepresentations(
      VekBaseUnknown* context, VekListValVekIDftGenSymbolicRepresentation_var& representations) override;
  HRESULT GetSymbolicRepresentationFromElement(VekBaseUnknown* element,
                                               VekIDftGenSymbolicRepresentation** representation) override;
  HRESULT AddSymbolicRepresentation(VekIDftGenSymbolicRepresentationSpecification* specification,
                                    VekIDftGenSymbolicRepresentation** representation) override;
  HRESULT RemoveSymbolicRepresentation(VekIDftGenSymbolicRepresentation* representation,
                                       unsigned char withObject) override;

 private:
  VekIDftGenSRMgr_var Manager();
};
VEK_EXTENSION(VekHlrViewSRAccessExt, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewSRAccessExt, VekIDftGenSymbolicRepAccess)
VEK_ANSWERS(VekHlrViewSRAccessExt, VekIDftGenSymbolicRepresentationTable)

VekIDftGenSRMgr_var VekHlrViewSRAccessExt::Manager() {
  // The manager belongs to the view feature. It is null when there is no view or the view gives
  // none, so each method below tests it before use.
  VekIHlrView_var view = GetImpl(0);
  VekIDftGenSRMgr_var manager;
  if (view) view->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
  return manager;
}

HRESULT VekHlrViewSRAccessExt::GetSymbolicRepInfos(VekIDftLinkableObject* link, VekRawCollPV& infos) {
  if (!link) return E_NOTIMPL;
  VekIDftGenSRMgr_var manager = Manager();
  // The link is built anew from the object that the given one points to, and that new link is the
  // key for the manager's search.
  const VekIDftLinkableObject_var place = LinkTo(link->GetLinkedObject(0));
  VekListValVekBaseUnknown_var elements;
  if (!manager || !place || FAILED(manager->GetSRMappingElementsOf3DObject(place, elements))) return E_FAIL;
  // The list may come in with entries of the caller's. Comparing sizes tells whether this call
  // added some: from 3 to 5 is S_OK, from 3 to 3 is E_FAIL.
  const int before = infos.Size();
  for (const VekIDftGenSRMappingElement_var element : elements) {
    VekUnicodeString name;
    // Success is the reason to skip: an element that has an application name is left out, and the
    // nameless ones are reported.
    if (!element || SUCCEEDED(element->GetApplicationName(name))) continue;
    auto info = std::make_unique<VekDftSymbolicRepInfo>();
    VekListValVekBaseUnknown_var impacts;
    if (SUCCEEDED(element->GetImpacts(impacts))) info->object = impacts[1];
    element->GetEventsJournal(info->texts);
    element->GetApplicationTag(info->text);
    // The list holds plain pointers, so ownership leaves the unique_ptr here and passes to whoever
    // receives the list.
    infos.Append(info.release());
  }
  return infos.Size() > before ? S_OK : E_FAIL;
}

HRESULT VekHlrViewSRAccessExt::GetSymbolicRepresentations(
    VekBaseUnknown* context, VekListValVekIDftGenSymbolicRepresentation_var& representations) {
  if (!context) return E_INVALIDARG;
  VekIDftGenSRMgr_var manager = Manager();
  const VekIDftLinkableObject_var place = LinkTo(context);
  VekListValVekBaseUnknown_var elements;
  if (!manager || !place || FAILED(manager->GetSRMappingElementsOf3DObject(place, elements))) return E_FAIL;
  const int before = representations.Size();
  // The manager answers plain objects. The loop variable converts each one, and those that are no
  // symbolic representation become null and are skipped.
  for (const VekIDftGenSymbolicRepresentation_var element : elements)
    if (element) representations.Append(element);
  return representations.Size() > before ? S_OK : E_FAIL;
}

HRESULT VekHlrViewSRAccessExt::GetSymbolicRepresentationFromElement(
    VekBaseUnknown* element, VekIDftGenSymbolicRepresentation** representation) {
  if (!element || !representation) return E_INVALIDARG;
  VekIDftGenSRMgr_var manager = Manager();
  VekListValVekBaseUnknown_var elements;
  if (!manager || FAILED(manager->GetSRMappingElementsOf2DObject(element, elements))) return E_FAIL;
  // These lists count from 1, so this is the first element. Further elements mapped to the same 2D
  // object are not reported.
  VekIDftGenSymbolicRepresentation_var first = elements[1];
  return first ? first.GiveTo(representation) : E_FAIL;
}

HRESULT VekHlrViewSRAccessExt::AddSymbolicRepresentation(
    VekIDftGenSymbolicRepresentationSpecification* specification,
    VekIDftGenSymbolicRepresentation** representation) {
  if (!specification || !representation) return E_INVALIDARG;
  VekIDftGenSRMgr_var manager = Manager();
  if (!manager) return E_FAIL;
  VekIDftGenSRMappingElement_var element;
  const HRESULT rc = manager->FindOrCreateSRMappingElement(specification, element.Receive());
  // The manager answers a mapping element, and the caller wants its other interface. The output is
  // written on success alone; the manager's own code is returned in either case.
  if (SUCCEEDED(rc)) VekIDftGenSymbolicRepresentation_var(element).GiveTo(representation);
  return rc;
}

HRESULT VekHlrViewSRAccessExt::RemoveSymbolicRepresentation(VekIDftGenSymbolicRepresentation* representation,
                                                            unsigned char withObject) {
  if (!representation) return E_INVALIDARG;
  VekIDftGenSRMgr_var manager = Manager();
  return manager ? manager->RemoveSRMappingElement(representation, withObject) : E_FAIL;
}

// ---- The view that holds the feature ----

class VekHLREltInViewExt : public VekIDftElementInView {
  VEK_COMPONENT(VekHLREltInViewExt)
 public:
  HRESULT GetView(VekIDftView** view) override {
    if (!view) return E_INVALIDARG;
    VekISpecObject_var feature = GetImpl(0);
    VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
    // Just the direct father is asked. If it is not the view, the error of its QueryInterface is
    // the answer; GetDibView below climbs further.
    return father ? father->QueryInterface(VekIDftView::ClassId(), reinterpret_cast<void**>(view)) : E_FAIL;
  }
};
VEK_EXTENSION(VekHLREltInViewExt, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekHLREltInViewExt, VekIDftElementInView)

class VekEHlrViewDibViewComponent : public VekIDibViewComponent {
  VEK_COMPONENT(VekEHlrViewDibViewComponent)
 public:
  VekIDibView_var GetDibView() override;
};
VEK_EXTENSION(VekEHlrViewDibViewComponent, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekEHlrViewDibViewComponent, VekIDibViewComponent)

// A feature between the two may know the way.
VekIDibView_var VekEHlrViewDibViewComponent::GetDibView() {
  constexpr char kSource[] = "VekEHlrViewDibViewComponent";
  VekISpecObject_var feature = GetImpl(0);
  if (!feature) VekAssertionFailed("ON POINTER ", "NULL handler", kSource, 81);
  // A feature without a father ends in a null view without an assertion, because it simply is in
  // no view yet.
  VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
  if (!father) return nullptr;
  if (VekIDibView_var view = father) return view;
  // The father is asked the same question, so the search climbs one level at a time. With a
  // feature in a group in a view, the group is no view itself but can pass on what it finds above.
  // The assertion is reached just when the father is neither a view nor able to ask.
  if (VekIDibViewComponent_var above = father) return above->GetDibView();
  VekAssertionFailed("ON POINTER ", "NULL handler", kSource, 62);
  return nullptr;
}
