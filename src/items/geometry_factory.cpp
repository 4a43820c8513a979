// Client applications put 2D geometry of their own into a view, among the lines that were generated.
#include "interfaces/mapping.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/events.h"
#include "requests/specifications.h"

// Extends the view feature. A client asks for the factory and the plane, builds its geometry in
// that factory on that plane, fills a specification for each element and hands them all to
// CreateGeometries. There CanTake checks both conditions again before anything is made. The class
// declares no fields; what it needs from the view it asks of GetImpl(0).
class VekEDftGenGeomFactory : public VekIDftGenGeomFactory {
  VEK_COMPONENT(VekEDftGenGeomFactory)
 public:
  HRESULT GetGeometricFactory(VekGeoFactory_var& factory) override;
  HRESULT GetViewPlane(VekMathPlane& plane) override;
  HRESULT CreateGeomSpecification(VekIDftGenGeomSpecification_var& specification) override {
    specification = new VekDftGenGeomSpecificationImpl;
    return S_OK;
  }
  HRESULT CreateGeometries(const Specifications& specifications, unsigned char initProperties,
                           VekListValVekBaseUnknown_var& items) override;

 private:
  bool CanTake(VekIDftGenGeomSpecification& specification, const VekGeoFactory_var& factory,
               const VekMathPlane& plane);
};
VEK_EXTENSION(VekEDftGenGeomFactory, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenGeomFactory, VekIDftGenGeomFactory)

HRESULT VekEDftGenGeomFactory::GetGeometricFactory(VekGeoFactory_var& factory) {
  VekISpecObject_var view = GetImpl(0);
  VekIDrwAccessContainer_var container = view ? view->GetFeatContainer() : VekIContainer_var();
  // Emptied first, so that a caller's old handle does not survive a failure.
  factory = nullptr;
  return container && SUCCEEDED(container->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny())) &&
                 factory
             ? S_OK
             : E_FAIL;
}
HRESULT VekEDftGenGeomFactory::GetViewPlane(VekMathPlane& plane) {
  VekIDftGenerSpec_var spec = GetImpl(0);
  // The spec hands out a plane on the heap that belongs to its caller. It is copied and deleted
  // here; on failure the output keeps its old value.
  VekMathPlane* own = nullptr;
  if (!spec || FAILED(spec->GetProjectionPlane(&own)) || !own) return E_FAIL;
  plane = *own;
  delete own;
  return S_OK;
}

// ---- What can be taken ----

static VekBaseUnknown_var ReferenceOf(VekIDftGenGeomSpecification& specification,
                                      HRESULT (VekIDftGenGeomSpecification::*get)(VekBaseUnknown**)) {
  // The result code is dropped: a reference that was not given shows as an empty handle, which the
  // callers test.
  VekBaseUnknown_var reference;
  (specification.*get)(reference.Receive());
  return reference;
}
static VekBaseUnknown_var RepInstanceOf(VekIDftGenGeomSpecification& specification) {
  return ReferenceOf(specification, &VekIDftGenGeomSpecification::GetFirstReference);
}
static VekBaseUnknown_var FeatureOf(VekIDftGenGeomSpecification& specification) {
  return ReferenceOf(specification, &VekIDftGenGeomSpecification::GetSecondReference);
}

static VekIPLMComponent_var ComponentOf(const VekBaseUnknown_var& object) {
  VekOmbObjectInContext_var inContext = object;
  VekIPLMComponent_var component;
  if (inContext) inContext->GetPLMComponent(component.Receive());
  return component;
}

static bool IsRepresentation(const VekOmbObjectInContext_var& object) {
  VekIPLMNavRepOccurrence_var occurrence;
  return object &&
         SUCCEEDED(object->QueryInterface(VekIPLMNavRepOccurrence::ClassId(), occurrence.ReceiveAny()));
}

// A feature belongs to the representation in which the view shows it.
static bool BelongTogether(const VekBaseUnknown_var& repInstance, const VekBaseUnknown_var& feature) {
  // Four cases: no reference at all passes; a representation alone passes; a representation with a
  // feature passes if their components are equal; a feature alone fails, since there is no
  // component to compare it with.
  const VekIPLMComponent_var component = ComponentOf(repInstance), holder = ComponentOf(feature);
  if (repInstance && (!component || !IsRepresentation(repInstance))) return false;
  return !feature || (component && holder && component->IsEqual(holder));
}

// An empty answer means that the geometry cannot be taken. A point is judged by its surface alone;
// a curve must also be one of the six kinds listed, so another curve on the same plane is refused.
static VekPlane_var PlaneOf(const VekBaseUnknown_var& geometry) {
  if (VekPointOnSurface_var point = geometry) return point->GetSurface();
  VekPCurve_var curve = geometry;
  const bool isKnown = VekPLine_var(geometry) || VekPCircle_var(geometry) || VekPEllipse_var(geometry) ||
                       VekPSpline_var(geometry) || VekPNurbs_var(geometry) || VekPParabola_var(geometry);
  return curve && isKnown ? VekPlane_var(curve->GetSurface()) : VekPlane_var();
}

bool VekEDftGenGeomFactory::CanTake(VekIDftGenGeomSpecification& specification,
                                    const VekGeoFactory_var& factory, const VekMathPlane& plane) {
  VekGeometry_var geometry;
  // The geometry must live in the view's own container, because an item stores its tag and
  // searches for it there again.
  if (FAILED(specification.GetGeometry(geometry.Receive())) || !geometry || !geometry->GetContainer() ||
      !factory->IsEqual(geometry->GetContainer()))
    return false;
  const VekPlane_var surface = PlaneOf(geometry);
  if (!surface) return false;
  VekMathPlane support;
  surface->GetMathPlane(support);
  const double length = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, GetImpl(0)),
               direction = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekSineTolerance, GetImpl(0));
  // The origins must coincide, not just lie in one plane: MakeItem takes the surface parameters of
  // a point as its position in the view, so a shifted origin would shift the point. For unit
  // directions the norm of the cross product is the sine of their angle, hence the sine tolerance;
  // 0.1 radian apart gives about 0.0998.
  return support.GetOrigin().DistanceTo(plane.GetOrigin()) < length &&
         (support.GetFirstDirection() ^ plane.GetFirstDirection()).Norm() < direction &&
         (support.GetSecondDirection() ^ plane.GetSecondDirection()).Norm() < direction &&
         BelongTogether(RepInstanceOf(specification), FeatureOf(specification));
}

// ---- Making the items ----

namespace {

// What is made here is no change of the user's. The table hears and records again afterwards, whatever
// happens.
class QuietTable {
 public:
  explicit QuietTable(VekBaseUnknown* view)
      : table_(VekFields(view).GetFeature("GMETable")), subscriber_(table_) {
    // A view without a table leaves the subscriber empty, and one that was not connected before is
    // not connected afterwards.
    isConnected_ = subscriber_ && subscriber_->IsConnected();
    if (isConnected_) subscriber_->RemoveConnection();
  }
  // A copy would connect the subscriber a second time.
  QuietTable(const QuietTable&) = delete;
  ~QuietTable() {
    // The members are destroyed after this body, so the table is connected again while change_ is
    // still in force.
    if (isConnected_) subscriber_->DoConnection();
  }

 private:
  VekIGenItemMappingTable_var table_;
  VekIDrwSubscriber_var subscriber_;
  // Must stay below table_: members are initialised in the order of declaration, and this one is
  // built from it.
  VekUnrecordedChange change_{table_};
  bool isConnected_ = false;
};

// Writes just the properties that look holds, so what the client left out stays as it is on the
// item. Points take colour and symbol; curves take colour, line type and width.
void Paint(const VekIDrawItem_var& item, const VekVisPropertiesValues& look, bool isPoint) {
  VekIVisProperties_var properties = item;
  VekVisPropertiesValues values;
  unsigned red = 0, green = 0, blue = 0;
  const VekVisGeomType type = isPoint ? VekGeomPoints : VekGeomLines;
  if (!properties) return;
  if (SUCCEEDED(look.GetColor(red, green, blue))) {
    values.SetColor(red, green, blue);
    properties->SetPropertiesAtt(values, VekPropertyColor, type);
  }
  if (VekSymbolType symbol = 0; isPoint && SUCCEEDED(look.GetSymbolType(symbol))) {
    values.SetSymbolType(symbol);
    properties->SetPropertiesAtt(values, VekPropertySymbol, type);
  }
  if (unsigned lineType = 0; !isPoint && SUCCEEDED(look.GetLineType(lineType))) {
    values.SetLineType(lineType);
    properties->SetPropertiesAtt(values, VekPropertyLineType, type);
  }
  if (unsigned width = 0; !isPoint && SUCCEEDED(look.GetWidth(width))) {
    values.SetWidth(width);
    properties->SetPropertiesAtt(values, VekPropertyWidth, type);
  }
}

VekIDftLinkableObject_var LinkTo(const VekBaseUnknown_var& object) {
  VekIDftLinkableObject_var link;
  if (VekOmbObjectInContext_var inContext = object)
    VekDfsLinksToolbox::BuildDftLink(inContext, link.Receive());
  return link;
}

VekIDrawItem_var MakeItem(VekIDrwHLREltFactory& factory, VekIDftGenGeomSpecification& specification) {
  VekGeometry_var geometry;
  VekIDrawItem_var item;
  specification.GetGeometry(geometry.Receive());
  VekPointOnSurface_var point = geometry;
  if (point) {
    double u = 0, v = 0;
    point->GetSurParam(u, v);
    VekMathPoint2D position(u, v);
    item = factory.CreateGenPointInView(&position);
  } else {
    item = factory.CreateGenItemInView();
  }
  if (!item) return nullptr;
  item->SetGeometry(geometry);
  if (!point) item->SetShowMode(VekDrwVisible);
  VekVisPropertiesValues* look = nullptr;
  specification.GetVisuProperties(&look);
  // GetVisuProperties hands over a heap object, freed here; with a null pointer the item is not
  // painted.
  if (const std::unique_ptr<VekVisPropertiesValues> owned{look}) Paint(item, *owned, bool(point));
  if (VekIDftLinkableObject_var link = LinkTo(RepInstanceOf(specification))) item->SetRepInstance(link);
  if (VekIDftLinkableObject_var link = LinkTo(FeatureOf(specification))) item->Set3DFeature(link);
  return item;
}

}  // namespace

HRESULT VekEDftGenGeomFactory::CreateGeometries(const Specifications& specifications,
                                                unsigned char initProperties,
                                                VekListValVekBaseUnknown_var& items) {
  // Cleared before the checks, so a refused call leaves an empty list rather than the items of an
  // earlier one.
  items.RemoveAll();
  VekIDftGenerSpec_var spec = GetImpl(0);
  VekHandle<VekDftGenViewProperties> properties = new VekDftGenViewProperties;
  int representation = 0;
  if (!spec || FAILED(spec->GetGenerationProperties(properties)) ||
      FAILED(properties->GetRepresentationMode(representation)) || representation != 0)
    return E_FAIL;
  VekGeoFactory_var geometry;
  VekMathPlane plane;
  if (FAILED(GetGeometricFactory(geometry)) || FAILED(GetViewPlane(plane))) return E_INVALIDARG;
  // All are checked before the first is made: one bad specification among ten means that no item
  // is created.
  for (const VekIDftGenGeomSpecification_var& specification : specifications)
    if (!specification || !CanTake(*specification, geometry, plane)) return E_INVALIDARG;

  // Built after the checks and alive until the return, so it also covers the initialisation of
  // properties and the display event below.
  const QuietTable quiet(GetImpl(0));
  VekIDrwHLREltFactory_var factory = GetImpl(0);
  HRESULT rc = factory && specifications.Size() ? S_OK : E_FAIL;
  if (factory)
    for (const VekIDftGenGeomSpecification_var& specification : specifications) {
      const VekIDrawItem_var item = MakeItem(*factory, *specification);
      // A null item is appended too, so that items and specifications match by position. Three
      // specifications of which the second fails give item, null, item and S_FALSE, which
      // SUCCEEDED still counts as success.
      items.Append(item);
      if (!item) rc = S_FALSE;
    }
  if (!initProperties) return rc;
  VekDrwGenBufferSpan buffers(VekDrwViewUpdateBuffer);
  for (const VekIDrawItem_var item : items)
    if (item) VekDftGenModelToolbox::InitGraphicProperties(item);
  if (VekIHlrView_var view = GetImpl(0); view && !view->Updating())
    VekDibVisuEventsToolbox::DispatchModify(view);
  return rc;
}
