/*
 * Creates what a generated view consists of: edges, points, areas, placements, links, pictures,
 * polylines and provenance records. The factory extends the view's own object, so GetImpl(0) leads
 * to the view's container, its feature and its other interfaces. As a rule a method makes a
 * feature in that container, checks that it answers the interface needed, and fills it. The result
 * then stays free, for the caller to place, or joins the view: List writes it into an attribute of
 * the view's feature, and AddDrawItem or AddDrawShape hands it to the view object.
 */
#include "items/element_factory.h"

#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/images/images.h"
#include "platform/math/transformations.h"
#include "platform/products/structure.h"
#include "platform/visualisation/events.h"
#include "startup/switches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDrwHLRFactory, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwHLRFactory, VekIDrwHLREltFactory)

namespace {

// Attributes of the view's feature that List adds to. Edges, points and polylines go under kItems,
// placements under kPlacements, external links under kProducts, pictures and stabilizers under
// kOthers. Areas go under none of them.
constexpr char kItems[] = "GeneratedGeometry";
constexpr char kPlacements[] = "TransfoList";
constexpr char kProducts[] = "ProductList";
constexpr char kOthers[] = "OtherGeneratedObjects";

// As this never returns, callers can use their handle right after the check, without another
// branch.
[[noreturn]] void ThrowCreationFailed(const char* text) {
  VekThrow(new VekDrwError(text, "VekDrwError", 2));
  std::abort();  // the line above never returns
}

// Null when the new object does not answer the interface. Nobody could use it or find it then, so it goes:
// each update would leave more of them in the drawing.
template <class Interface>
VekHandle<Interface> KeepIfAnswered(const VekISpecObject_var& object) {
  // The assignment asks the object for the interface, and leaves the handle null when there is no
  // answer.
  VekHandle<Interface> answer = object;
  // A null object passes through as a null answer, so the result of Make can be handed in
  // unchecked.
  if (object && !answer) VekDibProtectedServices::DeleteSpecAndConnection(object);
  return answer;
}

// For items that are created free. Those made directly in the view do not come here; polylines do
// in both cases, because CreateHybridItemInView starts from the free one.
void PutOnLayer0(VekBaseUnknown* object) {
  VekDftVisPropertiesToolbox::SetLayer(object, 0, 0, 0);
}

}  // namespace

VekDrwHLRFactory::VekDrwHLRFactory() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekDrwHLRFactory::VekDrwHLRFactory");
}
VekDrwHLRFactory::~VekDrwHLRFactory() {
  Trace::GEN_DRW_RSLT.TraPutLN("GEN_DRW_RSLT : VekDrwHLRFactory::~VekDrwHLRFactory");
}

VekIContainer_var VekDrwHLRFactory::Container() const {
  // The cast is there because this method is const while GetImpl is called on a changeable object;
  // nothing is changed.
  VekISpecObject_var view = const_cast<VekDrwHLRFactory*>(this)->GetImpl(0);
  return view ? view->GetFeatContainer() : VekIContainer_var();
}
VekISpecObject_var VekDrwHLRFactory::Make(const char* earlyType) const {
  const VekIContainer_var container = Container();
  // Without a container nothing is made, and the null handle travels up to the caller of the
  // factory.
  return container ? VekCreateEarlySpec(earlyType, earlyType, container) : VekISpecObject_var();
}
void VekDrwHLRFactory::List(const char* attribute, const VekBaseUnknown_var& object) const {
  VekFields(const_cast<VekDrwHLRFactory*>(this)->GetImpl(0)).AddFeature(attribute, object);
}

// ---- Edges ----

VekIDrawItem_var VekDrwHLRFactory::CreateGenItemInView(const VekIView_var&) {
  // The view argument is unused: the item joins the view that this factory extends. Two failures
  // differ here: no container gives null, an object that is no draw item throws.
  VekISpecObject_var object = Make("VekEarlyGenItem");
  if (!object) return nullptr;
  VekIDrawItem_var item = KeepIfAnswered<VekIDrawItem>(object);
  if (!item) ThrowCreationFailed("Creation of GenItem failed");
  List(kItems, object);
  // When the object does not answer VekIHlrView, the item is still listed in the feature and still
  // returned.
  if (VekIHlrView_var view = GetImpl(0)) view->AddDrawItem(item);
  return item;
}

VekIDrawItem_var VekDrwHLRFactory::CreateGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                                 const VekIView_var& view) {
  VekIDrawItem_var item = CreateGenItemInView(view);
  // Null arrives here when the view has no container. This method makes an error of it, where
  // CreateFreeGenItem returns null.
  if (!item) ThrowCreationFailed("Creation of GenItem failed");
  // The item has already joined the view at this point, so AddDrawItem sees it before it has its
  // curve and show mode.
  if (curve) item->SetGeom(curve);
  item->SetShowMode(showMode);
  return item;
}

VekIDrawItem_var VekDrwHLRFactory::CreateFreeGenItem(VekCurve* curve, VekBaseUnknown*, char showMode,
                                                     const VekIView_var&) {
  // The same type of feature as in CreateGenItemInView, but neither listed nor handed to the view:
  // that is left to the caller.
  VekISpecObject_var object = Make("VekEarlyGenItem");
  if (!object) return nullptr;
  VekIDrawItem_var item = KeepIfAnswered<VekIDrawItem>(object);
  if (!item) ThrowCreationFailed("Creation of GenItem failed");
  if (curve) item->SetGeom(curve);
  item->SetShowMode(showMode);
  PutOnLayer0(item);
  return item;
}

VekIDrawItem_var VekDrwHLRFactory::CreateOccludedGenItem(VekCurve* curve, VekBaseUnknown* further,
                                                         char showMode, const VekIView_var& view) {
  VekIDrawItem_var item = CreateFreeGenItem(curve, further, showMode, view);
  VekIHlrViewLists_var lists = GetImpl(0);
  // The item goes to the occluded ones only and stays out of kItems, so whoever walks through that
  // attribute does not meet it. Without VekIHlrViewLists it comes back as a free item.
  if (item && lists) lists->AddOccludedDrawItem(item);
  return item;
}

// ---- Areas ----

VekIDrawShape_var VekDrwHLRFactory::CreateDrawShape(int loops, const int* pointCounts,
                                                    const double* coordinates, int, int,
                                                    const VekBaseUnknown_var&) {
  // Only the contours are used; the two integers after them and the last argument have no effect.
  // The shape is not put on layer 0, unlike a free edge or point.
  VekISpecObject_var object = Make("VekEarlyGenShape");
  if (!object) return nullptr;
  VekIDrawShape_var shape = KeepIfAnswered<VekIDrawShape>(object);
  if (!shape) ThrowCreationFailed("Creation of GenItem failed");
  shape->SetContours(loops, pointCounts, coordinates);
  return shape;
}

VekIDrawShape_var VekDrwHLRFactory::CreateDrawShapeInView(int loops, const int* pointCounts,
                                                          const double* coordinates, int, int,
                                                          VekIDftLinkableObject* link,
                                                          const VekBaseUnknown_var&,
                                                          unsigned char noTableSearch) {
  VekISpecObject_var object = Make("VekEarlyGenShape");
  if (!object) return nullptr;
  VekIDrawShape_var shape = KeepIfAnswered<VekIDrawShape>(object);
  if (!shape) ThrowCreationFailed("Creation of DrawShape failed");
  shape->SetContours(loops, pointCounts, coordinates);  // its pattern depends on what lies beside it
  // This alone brings the area into the view, since no List call goes with it. It has to follow
  // SetContours.
  if (VekIHlrView_var view = GetImpl(0)) view->AddDrawShape(shape, link, noTableSearch);
  return shape;
}

// ---- Points ----

static VekIDrawItem_var FillPoint(const VekISpecObject_var& object, VekMathPoint2D* position,
                                  const char* failure) {
  // Both callers have made sure that neither the object nor the position is null. When the item is
  // null the point is null too, so one test covers both interfaces.
  VekIDrawItem_var item = KeepIfAnswered<VekIDrawItem>(object);
  VekIEarlyGenPoint_var point = item;
  if (!point) ThrowCreationFailed(failure);
  point->InitData();
  point->SetCoordinates(position->GetX(), position->GetY());
  return item;
}

VekIDrawItem_var VekDrwHLRFactory::CreateGenPointInView(VekMathPoint2D* position) {
  // The position is checked before Make, so that a null one leaves no unused feature in the
  // container.
  VekISpecObject_var object = position ? Make("VekEarlyGenPoint") : VekISpecObject_var();
  if (!object) return nullptr;
  VekIDrawItem_var item = FillPoint(object, position, "Creation of GenPoint failed");
  List(kItems, object);
  if (VekIHlrView_var view = GetImpl(0)) view->AddDrawItem(item);
  return item;
}
VekIDrawItem_var VekDrwHLRFactory::CreateGenPoint(VekMathPoint2D* position) {
  // The free counterpart of CreateGenPointInView: it goes to layer 0 instead of into the view.
  VekISpecObject_var object = position ? Make("VekEarlyGenPoint") : VekISpecObject_var();
  if (!object) return nullptr;
  VekIDrawItem_var item = FillPoint(object, position, "Creation of GenItem failed");
  PutOnLayer0(item);
  return item;
}

// ---- Placements ----

VekISpecObject_var VekDrwHLRFactory::CreateTransfo(VekMathTransformation* transformation) {
  VekISpecObject_var object = Make("VekEarlyTransfo");
  VekIDftGenPersistentTransfo_var placement = object;
  // The object is returned even if nothing could be set, be it for want of a transformation or of
  // the interface. Unlike the items, it is neither deleted nor reported by an exception.
  if (placement && transformation) placement->SetTransfo(*transformation);
  return object;
}
VekISpecObject_var VekDrwHLRFactory::CreateTransfoInView(VekMathTransformation* transformation) {
  VekISpecObject_var object = CreateTransfo(transformation);
  // Listing is all that a placement needs to join the view; the view object is not told.
  if (object) List(kPlacements, object);
  return object;
}
VekISpecObject_var VekDrwHLRFactory::CreateTransfoStable(VekIDftLinkableObject* transformationFeature,
                                                         const VekString& name,
                                                         VekMathTransformation* transformation) {
  VekISpecObject_var object = Make("VekEarlyTransfoStable");
  if (VekIDftGen3DTransfoStable_var stable = object) {
    stable->SetTransfoFeature(transformationFeature);
    stable->SetInstanceName(name);
    // The feature and the name are set in any case, the matrix only when there is one.
    if (transformation) stable->StoreTransfo(*transformation);
  }
  return object;
}

// ---- Links to products and 3D features ----

VekISpecObject_var VekDrwHLRFactory::CreateExternalLink(VekIDftLinkableObject* target) {
  constexpr int kProduct = 1, kRepresentation = 2, kOtherProduct = 4;
  VekISpecObject_var object = target ? Make("VekDrwExternalLink") : VekISpecObject_var();
  if (!object) return nullptr;
  // Listed before the interface is asked for: an object that does not answer
  // VekIDftGenExternalLink stays in the view and is returned without a target.
  List(kProducts, object);
  VekIDftGenExternalLink_var link = object;
  if (!link) return object;
  link->CreateExternalData(true);
  int type = target->GetType();
  // Types 1, 2 and 4 are linked as products. Any other, 3 for example, is linked as an object,
  // with nothing as the second one.
  if (type == kProduct || type == kRepresentation || type == kOtherProduct)
    link->SetProductLink(target);
  else
    link->SetLinkedObjects(target, nullptr);
  return object;
}

HRESULT VekDrwHLRFactory::CreateExternalLinkWithTransfo(VekIDftLinkableObject* product,
                                                        VekBaseUnknown* element,
                                                        VekBaseUnknown* furtherElement, const VekString& name,
                                                        VekMathTransformation* transformation,
                                                        VekIDftGenExternalLink** out) {
  // The further element and the transformation may be null, but the product is needed to build
  // each link below. The new link is not listed under kProducts, as CreateExternalLink would do.
  if (!product || !element || !out) return E_INVALIDARG;
  VekIDftGenExternalLink_var link = KeepIfAnswered<VekIDftGenExternalLink>(Make("VekDrwExternalLink"));
  if (!link) return E_FAIL;
  link->CreateExternalData(true);
  // Builds a link to an object as seen from the product. It gives null for a null object and for
  // one that is not linkable, which is what makes the further element optional.
  auto linkTo = [&](VekBaseUnknown* object) {
    VekIDftLinkableObject_var made;
    if (VekILinkableObject_var linkable = object)
      VekDfsLinksToolbox::BuildDftLink(linkable, product->GetProduct(), nullptr, made.Receive());
    return made;
  };
  // An element that cannot be linked is passed over and the method goes on, so success does not
  // tell that this link was set.
  if (VekIDftLinkableObject_var feature = linkTo(element)) link->SetLinkedObjects(feature, nullptr);
  if (VekIDftLinkableObject_var placed = linkTo(furtherElement)) {
    // Only takes what AddTransfoStable hands out; the handle lets go of it at the end of the
    // block.
    VekBaseUnknown_var stable;
    link->AddTransfoStable(placed, name, VekBaseUnknown::ClassId(),
                           reinterpret_cast<void**>(stable.Receive()), transformation);
  }
  return link.GiveTo(out);
}

// ---- Raster results ----

VekISpecObject_var VekDrwHLRFactory::CreatePicture(VekPixelImage* image, double x, double y, double scale) {
  // The father of the view's feature creates the picture, so the picture does not belong to the
  // view itself.
  VekISpecObject_var view = VekISpecObject_var(GetImpl(0))->GetFather();
  VekIDrwPictureFactory_var factory = view;
  // Written as a negation so that a scale which is not a number is refused too, along with zero
  // and negative ones, before the division below.
  if (!image || !factory || !(scale > 0)) return nullptr;
  VekIDrwPicture_var picture = factory->CreatePicture(image, x, y);
  if (!picture) return nullptr;
  // The scale counts pixels per unit of length: an image of 1200 by 800 pixels at scale 4 becomes
  // 300 by 200.
  picture->SetSize(image->GetWidth() / scale, image->GetHeight() / scale);
  VekVisPropertiesValues values;
  values.SetPickAttr(0);
  if (VekIVisProperties_var properties = picture)
    properties->SetPropertiesAtt(values, VekPropertyPick, VekGeomObject, 0, 0);
  return picture;
}
VekISpecObject_var VekDrwHLRFactory::CreatePictureInView(VekPixelImage* image, double x, double y,
                                                         double scale) {
  VekISpecObject_var picture = CreatePicture(image, x, y, scale);
  if (picture) {
    // As the picture was made by the view's father, the view has to list it and connect to its
    // events to stay in touch with it.
    List(kOthers, picture);
    if (VekIModelEvents_var events = GetImpl(0)) events->ConnectTo(picture);
  }
  return picture;
}

HRESULT VekDrwHLRFactory::CreateHRVStabilizerInView(VekIDftLinkableObject* product,
                                                    VekMathTransformation* transformation, int bodyTag,
                                                    VekIDftHRVStabilizer** out) {
  // The product is not checked and reaches SetRepInstance as it is, even when null.
  if (!transformation || !out) return E_INVALIDARG;
  VekIDftHRVStabilizer_var stabilizer = KeepIfAnswered<VekIDftHRVStabilizer>(Make("VekEarlyHRVStabilizer"));
  if (!stabilizer) return E_FAIL;
  List(kOthers, stabilizer);
  stabilizer->SetRepInstance(product);
  stabilizer->SetTransformation(transformation);
  stabilizer->SetBodyTag(bodyTag);
  // Comes last, after the product, the transformation and the tag. The two methods below keep to
  // this order as well.
  stabilizer->CreateGenRep();
  return stabilizer.GiveTo(out);
}
HRESULT VekDrwHLRFactory::CreateHRVStabilizer(VekBaseUnknown*, VekBaseUnknown*, int bodyTag,
                                              VekIDftHRVStabilizer** out) {
  // The first two arguments are unused, and the stabilizer is not listed: the caller has to keep
  // hold of it.
  VekIDftHRVStabilizer_var stabilizer = KeepIfAnswered<VekIDftHRVStabilizer>(Make("VekEarlyHRVStabilizer"));
  if (!stabilizer) return E_FAIL;
  stabilizer->SetBodyTag(bodyTag);
  stabilizer->CreateGenRep();
  return stabilizer.GiveTo(out);
}
HRESULT VekDrwHLRFactory::CreateEmptyHRVStabilizerInView(VekIDftHRVStabilizer** out) {
  VekIDftHRVStabilizer_var stabilizer = KeepIfAnswered<VekIDftHRVStabilizer>(Make("VekEarlyHRVStabilizer"));
  if (!stabilizer) return E_FAIL;
  List(kOthers, stabilizer);
  // No product, transformation or tag is set before this, so filling them in is up to the caller.
  stabilizer->CreateGenRep();
  return stabilizer.GiveTo(out);
}

// ---- Polylines ----

static bool AreAligned(const VekMathPoint2D* points, int count) {
  // Tests all points together against one line, in both coordinates, within the line tolerance of
  // drafting.
  VekMathSetOfPointsND set(2);
  for (int i = 0; i < count; ++i) {
    const double xy[] = {points[i].GetX(), points[i].GetY()};
    set.AddPoint(xy);
  }
  constexpr int kPlane[] = {0, 1};
  return set.IsLinear(2, kPlane, VekDftGenEScaleServices::GetNewDftGenTolerance(4, VekLineTolerance));
}

VekIDrawItem_var VekDrwHLRFactory::CreateHybridItem(const VekMathPoint2D* points, int count, int bodyTag,
                                                    int geometryTag) {
  VekISpecObject_var object;
  const VekIContainer_var container = Container();
  // Everything is checked before Instanciate, so bad input creates nothing. The type comes from a
  // catalog, which is why Make is not used.
  if (count <= 0 || !points || !container ||
      FAILED(VekOsmSUHandler("DrwGenHybridItem", "", "DraftGenK3Catalog.feat")
                 .Instanciate(object, container, "")))
    return nullptr;
  VekIDrawItem_var item = KeepIfAnswered<VekIDrawItem>(object);
  if (!item) return nullptr;
  // The cheap tests come first: two points have nothing between them to leave out, and the
  // alignment is computed only when the switch is on.
  bool endsOnly = count > 2 && Switch::DRW_HYB_LINEAR_SIMPLIFY && AreAligned(points, count);
  VekRawColldouble data;
  for (int i = 0; i < count; ++i) {
    // Five aligned points keep just the first and the last, so Data holds 4 numbers instead of 10.
    // Otherwise point i has its x at 2i and its y at 2i + 1.
    if (endsOnly && i > 0 && i < count - 1) continue;
    data.Append(points[i].GetX());
    data.Append(points[i].GetY());
  }
  VekFields fields(object);
  fields.SetDoubles("Data", data);
  fields.SetInteger("BodyTag", bodyTag);
  fields.SetInteger("ZulTag", geometryTag);
  PutOnLayer0(object);
  return item;
}
VekIDrawItem_var VekDrwHLRFactory::CreateHybridItemInView(const VekMathPoint2D* points, int count,
                                                          int bodyTag, int geometryTag) {
  // The polyline is complete when it joins the view, whereas CreateGenItem sets the curve
  // afterwards.
  VekIDrawItem_var item = CreateHybridItem(points, count, bodyTag, geometryTag);
  if (!item) return nullptr;
  List(kItems, item);
  if (VekIHlrView_var view = GetImpl(0)) view->AddDrawItem(item);
  return item;
}

// ---- Provenance informations ----

VekIDftGenProvenanceInfoInternal_var VekDrwHLRFactory::CreateProvenanceInfo(
    const VekISpecObject_var& provenance) {
  VekISpecObject_var object;
  const VekIContainer_var container = Container();
  // Like the polylines this type comes from a catalog, and without a container nothing is created.
  if (!container || FAILED(VekOsmSUHandler("DftGenProvenanceInfo#6@DraftGenUseCatalog.feat", "")
                               .Instanciate(object, container, "")))
    return nullptr;
  VekIDftGenPersistentApplicativeInfo_var info = KeepIfAnswered<VekIDftGenPersistentApplicativeInfo>(object);
  // The information is handed out only once its owner is set; a refusal gives null.
  if (!info || FAILED(info->SetOwner("GenerativeDrafting"))) return nullptr;
  VekFields(object).SetLink("ProvenanceObject", provenance);
  // The conversion asks for the interface of the return type, so the result is null when the
  // object does not answer it.
  return object;
}
