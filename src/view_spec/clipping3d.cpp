#include "view_spec/clipping3d.h"

#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "view_spec/operator_services.h"

VEK_EXTENSION(VekEDftGen3DClipping, VekDataExtension, "DrwGen3DClipping")
VEK_ANSWERS(VekEDftGen3DClipping, VekIDftGen3DClipping)
VEK_ANSWERS(VekEDftGen3DClipping, VekIDftGenOperator)
VEK_ANSWERS(VekEDftGen3DClipping, VekIDftExternalLinkForOpen)

static constexpr char kVolumeSource[] = "3DSpaceClippingType", kVolumeLink[] = "Link3DClipping";
// The volume comes from an object of the model, or from an extension of the view.
enum VolumeSource { kOfModel, kOfView };

// ---- Where the volume comes from ----

HRESULT VekEDftGen3DClipping::SetClippingType(int type) {
  Fields().SetInteger(kVolumeSource, type);
  return S_OK;
}
HRESULT VekEDftGen3DClipping::GetClippingType(int& type) {
  type = Fields().GetInteger(kVolumeSource);
  return S_OK;
}

HRESULT VekEDftGen3DClipping::SetClippingObject(VekBaseUnknown* object) {
  if (!object) return E_INVALIDARG;
  VekIDftLinkableObject_var link = object;
  const VekBaseUnknown_var designated = link ? link->GetLinkedObject(1) : VekBaseUnknown_var();
  VekBaseUnknown_var geometry;
  if (FAILED(VekDftGenOperatorServices::Get3DClipGeometryFrom3DSpaceObject(designated, geometry.Receive())) &&
      !VekIDib3DSpaceClipping_var(designated))
    return E_FAIL;
  VekISpecAttrAccess_var access = GetImpl(0);
  if (VekISpecAttrKey_var key = access->GetAttrKey(kVolumeLink))
    if (HRESULT rc = VekDfsLinksToolbox::SetExternalObject(link, access, key); FAILED(rc)) return rc;
  return SetClippingType(kOfModel);
}

HRESULT VekEDftGen3DClipping::GetClippingObject(VekIDftLinkableObject_var& object) {
  object = nullptr;
  VekISpecAttrAccess_var access = GetImpl(0);
  VekISpecAttrKey_var key = access->GetAttrKey(kVolumeLink);
  if (!key) return S_OK;
  return VekDfsLinksToolbox::GetExternalObject(access, key, 0, 0, 0, nullptr, object.Receive());
}

HRESULT VekEDftGen3DClipping::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys,
                                               int* count, unsigned char* mandatory) {
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  VekISpecAttrAccess_var own = GetImpl(0);
  VekISpecAttrKey_var key = own->GetAttrKey(kVolumeLink);
  if (Fields().GetInteger(kVolumeSource) != kOfModel || !key) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 1;
  return own.GiveTo(access);
}

// ---- The volume ----

VekBaseUnknown_var VekEDftGen3DClipping::FindGeometry(VekMathTransformation& placement) {
  VekBaseUnknown_var geometry;
  const VekISpecObject_var view = VekISpecObject_var(GetImpl(0))->GetFather();
  const int type = Fields().GetInteger(kVolumeSource);
  if (type == kOfModel) {
    VekIDftLinkableObject_var link;
    GetClippingObject(link);
    if (!link) return nullptr;
    if (VekIView_var(view)) VekDfsLinksToolbox::GetRelativeTransfo(link, view, placement);
    const VekBaseUnknown_var object = link->GetLinkedObject(0);
    VekDftGenOperatorServices::Get3DClipGeometryFrom3DSpaceObject(object, geometry.Receive());
    return geometry ? geometry : VekBaseUnknown_var(VekIDib3DSpaceClipping_var(object));
  }
  VekIDftGenExtendSpecsAccesProvider_var provider = type == kOfView ? view : VekISpecObject_var();
  if (provider) provider->GetSpecObject(geometry.Receive());
  return VekIDftGen3DSpaceClipping3DGeometry_var(geometry);
}

static HRESULT ReadBody(const VekBaseUnknown_var& geometry, VekBody_var& body) {
  if (VekIDftGen3DSpaceClipping3DGeometry_var inSpace = geometry) return inSpace->GetBody(body.Receive());
  if (VekIDftGen3DClipping3DGeometry_var volume = geometry) return volume->GetBody(body.Receive());
  int mode = 0;
  return VekIDib3DSpaceClipping_var(geometry)->GetBody(body.Receive(), &mode);
}

// The source is a fresh body, made for this call.
static VekBody_var MoveInto(const VekGeoFactory_var& factory, const VekBody_var& source,
                            const VekMathTransformation& placement) {
  VekBody_var moved;
  try {
    VekTransfoManager mover(placement, factory, 10);
    mover.Add(source);
    mover.Run();
    moved = mover.ReadImage(source);
  } catch (const VekErrorPtr<VekError>&) {
    // Whoever asked gets no tool.
  }
  if (VekGeoFactory_var origin = source->GetContainer()) origin->Remove(source, 1);
  return moved;
}

HRESULT VekEDftGen3DClipping::ComputeClipTool(const VekIContainer_var& target,
                                              const VekMathTransformation* transformation, VekBody** tool,
                                              VekZulJournalList*) {
  if (!tool) return E_INVALIDARG;
  *tool = nullptr;
  VekMathTransformation placement;
  const VekBaseUnknown_var geometry = FindGeometry(placement);
  if (!geometry) return E_FAIL;
  VekBody_var body;
  if (!VekAssert(SUCCEEDED(ReadBody(geometry, body)))) return E_UNEXPECTED;
  if (!body) return S_OK;
  const VekGeoFactory_var factory = target;
  if (factory)
    body = MoveInto(factory, body, transformation ? transformation->Inverse() * placement : placement);
  return body ? body.GiveTo(tool) : E_FAIL;
}

std::shared_ptr<const ClippingVolume> VekEDftGen3DClipping::GetVolume(HRESULT& answer) {
  answer = S_OK;
  const VekISpecObject_var view = VekISpecObject_var(GetImpl(0))->GetFather();
  if (!volume_) volume_ = ClippingVolume::Create(GetImpl(0), GetDrawingFactory(view), answer);
  return volume_;
}
HRESULT VekEDftGen3DClipping::RemoveOperands() {
  volume_.reset();
  return VekDftGenOperatorAdpt::RemoveOperands();
}
