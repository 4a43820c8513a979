/*
 * Keeps the origin of a view's projection plane, either typed in or taken from a linked 3D axis
 * system, and moves the plane when that origin moves. The feature holds the origin in its fields,
 * next to the link and the placement of the product at the last update. A build runs Follow, which
 * copies the 3D origin into the fields, stores the placement and shifts the plane; GetOrigin puts
 * fields and placement together again. The check for changes has to come before the build, since
 * it measures the shift against the old origin that Follow overwrites.
 */
#include "view_spec/axis_system.h"

#include <optional>

#include "platform/drafting/display_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/part/features.h"
#include "platform/products/structure.h"
#include "platform/visualisation/events.h"

static constexpr char kAxisSystem[] = "AxisSysteme";
static constexpr char kLink[] = "ProductAndAxis";    // to the 3D axis system; typed-in ones have none
static constexpr char kPlacement[] = "ProdTransfo";  // of its product, when the view was updated last

// ---- The typed-in origin ----

static VekMathPoint ReadOrigin(const VekFields& fields) {
  // With a link, these are the coordinates within the product, before its placement is applied;
  // without one, they already are the final position.
  return {fields.GetDouble("X_Origin"), fields.GetDouble("Y_Origin"), fields.GetDouble("Z_Origin")};
}
static void WriteOrigin(const VekFields& fields, const VekMathPoint& origin) {
  fields.SetDouble("X_Origin", origin.GetX());
  fields.SetDouble("Y_Origin", origin.GetY());
  fields.SetDouble("Z_Origin", origin.GetZ());
}

HRESULT GiveAxisSystem(const VekISpecObject_var& view, const VekISpecObject_var& axisSystem) {
  const VekISpecAttribute_var holder = view ? view->GetAttribute(kAxisSystem) : nullptr;
  if (!axisSystem || !holder || FAILED(holder->SetSpecObject(axisSystem))) return E_FAIL;
  // A connection made earlier dates from before the attribute changed, so it is taken down and
  // made again. Operators that are not connected stay that way.
  for (const VekIDrwSubscriber_var viewOperator : VekFields(view).GetFeatures("Operator"))
    if (viewOperator && viewOperator->IsConnected()) {
      viewOperator->RemoveConnection();
      viewOperator->DoConnection();
    }
  return S_OK;
}

VekISpecObject_var SetAxisSystemOrigin(const VekIView_var& view, const VekMathPoint& origin) {
  VekISpecObject_var feature = view, axes = VekFields(feature).GetFeature(kAxisSystem);
  VekIDrwFactory_var factory = feature ? feature->GetFeatContainer() : VekIContainer_var();
  if (!axes && factory && SUCCEEDED(factory->CreateAxisSystem(VekISpecObject::ClassId(), axes.ReceiveAny())))
    GiveAxisSystem(feature, axes);
  // An axis system that lacks this field is answered as it is, with nothing written.
  if (const VekFields fields(axes); fields.Has("X_Origin")) {
    fields.Unset(kLink);  // else the next update would bring it back to the 3D
    WriteOrigin(fields, origin);
  }
  return axes;
}

// ---- The feature ----

class VekDrwAxisSystemeExt : public VekSpecObjectExt,
                             public VekIDftAxisSysteme,
                             public VekIIsolate,
                             public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekDrwAxisSystemeExt, VekSpecObjectExt)
 public:
  int Update(const VekBaseUnknown_var& context) override {
    // Besides deciding, this call leaves the shift for GetOriginShift, so it has to run while the
    // fields still hold the old origin.
    if (IsUpToDate(context)) return 0;
    // The change may lie in the 3D axis system or its product, outside this feature's own fields,
    // hence the explicit mark before the base class takes over.
    MarkForRebuild();
    return VekSpecObjectExt::Update(context);
  }
  int Build() override {
    // The answer is not passed on: Follow gives E_FAIL for a typed-in origin even when it has
    // moved the plane as it should.
    Follow();
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0), VekIDftAxisSysteme::ClassId());
    return 0;
  }
  // One that follows a 3D axis system never is: only a look at that one tells.
  bool IsUpToDate(const VekBaseUnknown_var& context) override;

  HRESULT SetAxisLink(VekIDftLinkableObject* link) override;
  HRESULT SetAxisReference(VekIProduct* product, VekBaseUnknown* axisSystem) override;
  HRESULT GetAxisReference(VekIProduct** product, const IID& iid, void** axisSystem) override;
  HRESULT GetAxisLink(VekIDftLinkableObject** link) override {
    VekIDftGenExternalLink_var external = Link();
    if (!link) return E_INVALIDARG;
    return external ? external->GetLinkedObjects(link, 1, nullptr) : E_FAIL;
  }
  HRESULT GetOrigin(double* x, double* y, double* z) override;
  // How far the 3D axis system has moved since the last update, in the view's plane.
  HRESULT GetOriginShift(double* u, double* v) override {
    *u = shift_.GetX();
    *v = shift_.GetY();
    return S_OK;
  }

  HRESULT Isolate(VekListValVekBaseUnknown_var*) override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;

 private:
  using Placement = std::optional<VekMathTransformation>;
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekIDftGenExternalLink_var Link() { return Fields().GetFeature(kLink); }
  VekIMf3DAxisSystem_var FindLinkedAxes();
  Placement ReadStoredPlacement();
  // Of the product in which the 3D axis system stands; as it was when that cannot be reached.
  Placement FindPlacement();
  HRESULT StorePlacement(VekMathTransformation placement);
  bool UsesStoredPlacement();
  // Brings the plane of the view to where the origin is now.
  HRESULT Follow();

  // Written by IsUpToDate when the 3D origin lies apart from the stored one. It lives in memory
  // only, not in the fields.
  VekMathVector2D shift_;
};
VEK_EXTENSION(VekDrwAxisSystemeExt, VekDataExtension, "DrwAxisSysteme")
VEK_ANSWERS(VekDrwAxisSystemeExt, VekISpecObject)
VEK_ANSWERS(VekDrwAxisSystemeExt, VekIDftAxisSysteme)
VEK_ANSWERS(VekDrwAxisSystemeExt, VekIIsolate)
VEK_ANSWERS(VekDrwAxisSystemeExt, VekIDftExternalLinkForOpen)

// ---- The link to 3D ----

bool MayLeadToAxes(VekIDftLinkableObject& link) {
  const VekBaseUnknown_var linked = link.GetLinkedObject(1);
  return !linked || VekIMf3DAxisSystem_var(linked);
}

HRESULT VekDrwAxisSystemeExt::SetAxisLink(VekIDftLinkableObject* link) {
  if (!link) return E_INVALIDARG;
  if (!MayLeadToAxes(*link)) return E_FAIL;
  constexpr char kType[] = "VekDrwExternalLink";
  VekISpecObject_var feature = VekCreateEarlySpec(kType, kType, GetFeatContainer());
  VekIDftGenExternalLink_var external = feature;
  if (!external) return E_FAIL;
  // A new link feature takes the place of the previous one. The closing call of Follow then brings
  // origin, placement and plane in line at once, without waiting for an update.
  GetAttribute(kLink)->SetSpecObject(feature);
  external->CreateExternalData(true);
  external->SetLinkedObjects(link, nullptr);
  return Follow();
}
HRESULT VekDrwAxisSystemeExt::SetAxisReference(VekIProduct* product, VekBaseUnknown* axisSystem) {
  if (!axisSystem) return E_INVALIDARG;
  if (!VekISpecObject_var(axisSystem)) return E_NOINTERFACE;
  VekIDftLinkableObject_var link;
  // From here on the path is that of SetAxisLink, which turns down a link to anything other than a
  // 3D axis system.
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(axisSystem), product, nullptr, link.Receive());
  return link ? SetAxisLink(link) : E_FAIL;
}
HRESULT VekDrwAxisSystemeExt::GetAxisReference(VekIProduct** product, const IID& iid, void** axisSystem) {
  VekIDftGenExternalLink_var external = Link();
  VekISpecObject_var linked;
  VekIProduct_var holder;
  if (!product || !axisSystem) return E_INVALIDARG;
  *product = nullptr;
  if (!external ||
      FAILED(external->GetLinkedFeatures(linked.Receive(), 1, nullptr, holder.Receive(), nullptr)) || !linked)
    return E_FAIL;
  const HRESULT rc = linked->QueryInterface(iid, axisSystem);
  // When the linked feature comes without its product, the link itself is asked. The product stays
  // null for the caller if the interface was not found.
  if (!holder) holder = external->GetProduct();
  if (SUCCEEDED(rc) && holder) holder.GiveTo(product);
  return rc;
}

// Null without a link, for a deleted axis system, and when the linked feature is no 3D axis
// system. Callers then go on with the origin in the fields.
VekIMf3DAxisSystem_var VekDrwAxisSystemeExt::FindLinkedAxes() {
  VekIDftGenExternalLink_var external = Link();
  VekISpecObject_var linked;
  if (external) external->GetLinkedFeatures(linked.Receive(), 1, nullptr, nullptr, nullptr);
  // A deleted one still answers, but its origin is gone.
  return linked && linked->IsNull() ? VekISpecObject_var() : linked;
}

HRESULT VekDrwAxisSystemeExt::Isolate(VekListValVekBaseUnknown_var*) {
  VekMathPoint origin;
  double x = 0, y = 0, z = 0;
  // Has to happen while the link is there, because GetOrigin applies the placement only then. With
  // (10, 0, 0) in the fields and a product moved by (100, 0, 0), it writes (110, 0, 0); once the
  // link is gone no placement is added, so the origin stays where it was in space.
  if (SUCCEEDED(GetOrigin(&x, &y, &z))) WriteOrigin(Fields(), {x, y, z});
  Fields().Unset(kLink);
  return S_OK;
}

HRESULT VekDrwAxisSystemeExt::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys,
                                               int* count, unsigned char* mandatory) {
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  *access = nullptr;
  VekISpecAttrAccess_var external = Fields().GetFeature(kLink);
  // The key belongs to the link feature and not to the axis system, so that feature is what goes
  // out as the access. The array for the one key is allocated here and passes to the caller.
  VekISpecAttrKey_var key = external ? external->GetAttrKey("SpecFeature") : VekISpecAttrKey_var();
  if (!key) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 1;
  return external.GiveTo(access);
}

// ---- Where the origin is ----

VekDrwAxisSystemeExt::Placement VekDrwAxisSystemeExt::ReadStoredPlacement() {
  VekIDftGenPersistentTransfo_var stored = Fields().GetFeature(kPlacement);
  VekMathTransformation placement;
  return stored && SUCCEEDED(stored->GetTransfo(&placement)) ? Placement(placement) : std::nullopt;
}
VekDrwAxisSystemeExt::Placement VekDrwAxisSystemeExt::FindPlacement() {
  VekIDftGenExternalLink_var external = Link();
  VekMathTransformation placement;
  // A placement may still be stored from an earlier link, but it must not be applied to a typed-in
  // origin.
  if (!external) return std::nullopt;
  return SUCCEEDED(external->GetPosition(placement)) ? placement : ReadStoredPlacement();
}

HRESULT VekDrwAxisSystemeExt::StorePlacement(VekMathTransformation placement) {
  if (VekISpecObject_var feature = Fields().GetFeature(kPlacement)) {
    VekIDftGenPersistentTransfo_var stored = feature;
    if (!stored) return E_FAIL;
    stored->SetTransfo(placement);
    return S_OK;
  }
  // Only the first time is a feature created; later calls overwrite it. The factory comes from the
  // view, so without one nothing can be stored, and Follow stops before it moves the plane.
  VekIDrwHLREltFactory_var factory = VekFields(GetFather()).GetFeature("HlrViewattr");
  VekISpecObject_var stored = factory ? factory->CreateTransfo(&placement) : VekISpecObject_var();
  return stored ? GetAttribute(kPlacement)->SetSpecObject(stored) : E_FAIL;
}

// Newer views move with their product only when they are updated.
bool VekDrwAxisSystemeExt::UsesStoredPlacement() {
  constexpr int kMovesWhenUpdated = 5018001;
  const auto versioned = VekGetGenerated<VekIDftGenVersion>(GetFather());
  int version = 0;
  // A view that cannot tell its version counts as an older one.
  return versioned && SUCCEEDED(versioned->GetGenVersion(&version)) && version >= kMovesWhenUpdated;
}

HRESULT VekDrwAxisSystemeExt::GetOrigin(double* x, double* y, double* z) {
  if (!x || !y || !z) return E_INVALIDARG;
  if (!Fields().IsSet("X_Origin")) return E_FAIL;
  VekMathPoint origin = ReadOrigin(Fields());
  // A typed-in origin is no product's.
  Placement placement;
  // With the stored placement the answer stays that of the last update, even if the product has
  // moved since. Older views ask for the present position and fall back on the stored one.
  if (Link()) placement = UsesStoredPlacement() ? ReadStoredPlacement() : FindPlacement();
  if (placement) origin = *placement * origin;
  origin.GetCoord(*x, *y, *z);
  return S_OK;
}

static bool AreApart(const VekMathPoint& a, const VekMathPoint& b, VekBaseUnknown* view) {
  const VekMathVector way = a - b;
  // Compares the largest difference along one axis, not the distance: with a tolerance t, points
  // that differ by 0.9t in both x and y still count as one, though they are about 1.27t apart.
  return std::max({std::abs(way.GetX()), std::abs(way.GetY()), std::abs(way.GetZ())}) >
         VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
}

HRESULT VekDrwAxisSystemeExt::Follow() {
  // Stays E_FAIL when no 3D origin could be read. The rest still runs with the origin from the
  // fields, so the plane is brought in line in that case too.
  HRESULT rc = E_FAIL;
  VekMathPoint origin = ReadOrigin(Fields());
  if (VekIMf3DAxisSystem_var axes = FindLinkedAxes(); axes && SUCCEEDED(rc = axes->GetOrigin(origin)))
    WriteOrigin(Fields(), origin);
  VekIView_var view = GetFather();
  VekIGenerSpec_var parameters = view;
  if (!parameters) return rc;
  if (const Placement placement = FindPlacement()) {
    VekIHlrView_var feature = VekFields(view).GetFeature("HlrViewattr");
    VekIDftGenViewLinks_var links;
    const bool keepsPlacement =
        feature && SUCCEEDED(feature->GetViewLinks(links.Receive())) && links->IsAnOldPositioningMode();
    // In the old positioning mode the placement is not stored, but it is applied to the origin
    // below all the same.
    if (!keepsPlacement)
      if (HRESULT stored = StorePlacement(*placement); FAILED(stored)) return stored;
    origin = *placement * origin;
  }
  VekMathPlane plane = parameters->GetProjectionPlane();
  // Within the tolerance the parameters are left untouched. Otherwise only the origin of the plane
  // changes and its directions stay.
  if (!AreApart(plane.GetOrigin(), origin, view)) return rc;
  plane.SetOrigin(origin);
  parameters->SetProjectionPlane(plane);
  return rc;
}

bool VekDrwAxisSystemeExt::IsUpToDate(const VekBaseUnknown_var&) {
  if (VekIMf3DAxisSystem_var axes = FindLinkedAxes()) {
    const VekMathPoint stored = ReadOrigin(Fields());
    VekMathPoint origin;
    VekIGenerSpec_var view = GetFather();
    // Both origins are in the coordinates of the product, so a move of the product alone does not
    // show up here.
    if (SUCCEEDED(axes->GetOrigin(origin)) && view && AreApart(origin, stored, view)) {
      const VekMathPlane plane = view->GetProjectionPlane();
      // Runs from the new origin to the old one: if x goes from 10 to 12 and the first direction
      // is x, u becomes -2.
      const VekMathVector way = stored - origin;
      shift_ = {way * plane.GetFirstDirection(), way * plane.GetSecondDirection()};
    }
    return false;
  }
  // Reached only when no 3D axis system can be read. A typed-in origin has no present placement,
  // so the comparison is skipped. If the position of the link cannot be read either, the stored
  // placement is compared with itself and no change is found.
  const Placement stored = ReadStoredPlacement(), now = FindPlacement();
  if (stored && now) {
    const double tolerance =
        VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, GetImpl(0));
    double before[12], after[12];
    stored->GetCoef(before);
    now->GetCoef(after);
    for (int i = 0; i < 12; ++i)
      if (std::abs(before[i] - after[i]) > tolerance) return false;
  }
  return VekSpecObjectExt::IsUpToDate();
}
