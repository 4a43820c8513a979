#include "platform/geometry/objects.h"

#include <BRepTools.hxx>
#include <filesystem>

#include "platform/geometry/factory.h"
#include "platform/geometry/kernel.h"

// Each interface is answered by whatever derives from it.
VEK_ANSWERS(VekIZulObject, VekIZulObject)
VEK_ANSWERS(VekGeometry, VekGeometry)
VEK_ANSWERS(VekGeometry, VekIGenericNamed)
VEK_ANSWERS(VekGeometry, LifeCycleObject)
VEK_ANSWERS(VekCurve, VekCurve)
VEK_ANSWERS(VekLine, VekLine)
VEK_ANSWERS(VekCircle, VekCircle)
VEK_ANSWERS(VekPCurve, VekPCurve)
VEK_ANSWERS(VekPLine, VekPLine)
VEK_ANSWERS(VekPCircle, VekPCircle)
VEK_ANSWERS(VekPEllipse, VekPEllipse)
VEK_ANSWERS(VekPSpline, VekPSpline)
VEK_ANSWERS(VekPNurbs, VekPNurbs)
VEK_ANSWERS(VekPHyperbola, VekPHyperbola)
VEK_ANSWERS(VekPParabola, VekPParabola)
VEK_ANSWERS(VekSurface, VekSurface)
VEK_ANSWERS(VekPlane, VekPlane)
VEK_ANSWERS(VekCylinder, VekCylinder)
VEK_ANSWERS(VekSphere, VekSphere)
VEK_ANSWERS(VekGenericFillet, VekGenericFillet)
VEK_ANSWERS(VekPoint, VekPoint)
VEK_ANSWERS(VekPointOnSurface, VekPointOnSurface)
VEK_ANSWERS(VekCell, VekCell)
VEK_ANSWERS(VekVertex, VekVertex)
VEK_ANSWERS(VekEdge, VekEdge)
VEK_ANSWERS(VekFace, VekFace)
VEK_ANSWERS(VekDomain, VekDomain)
VEK_ANSWERS(VekBody, VekBody)

VEK_EXTENSION(VekGeoObInError, VekStandalone)
VEK_EXTENSION(VekTopObInError, VekStandalone)
VEK_EXTENSION(VekTopOpInError, VekStandalone)
VEK_EXTENSION(VekZulInternalError, VekStandalone)

// ---- Objects ----

VekGeoFactory* VekGeometry::GetContainer(int, int) {
  return factory_;
}
void VekGeometry::SetState(const int& state) {
  state_ = static_cast<signed char>(state);
  if (state != 0 && factory_) factory_->NoteRelease(*this);
}
void VekGeometry::remove(int mode) {
  if (factory_) factory_->Remove(this, mode);
}
void VekGeometry::AboutToChange() {
  if (factory_) factory_->KeepState(this);
}
void VekGeometry::Transform(const VekMathTransformation&) {
  VekThrow(new VekGeoObInError("A cell moves with its body only."));
}

namespace {

// Links from other documents lead to geometry.
class VekGeometryLink : public VekILinkableObject {
  VEK_COMPONENT(VekGeometryLink)
 public:
  VekDocument* GetDocument() override {
    VekILinkableObject_var container = GetContainer();
    return container ? container->GetDocument() : nullptr;
  }
  VekIContainer* GetContainer() override {
    VekGeoFactory* factory = static_cast<VekGeometry*>(VekIZulObject_var(GetImpl()).Get())->GetContainer();
    return factory ? factory->GetContainer() : nullptr;
  }
};
VEK_EXTENSION(VekGeometryLink, VekCodeExtension, "VekGeometry")
VEK_ANSWERS(VekGeometryLink, VekILinkableObject)

}  // namespace

// ---- Configuration ----

int GetBSFCGMLevel() {
  return 1;
}
void ForceVUVLevelInSoftwareConfiguration(VekSoftwareConfiguration* configuration, int level) {
  if (configuration) configuration->SetFirstLevel(level);
}
VekSoftwareConfiguration* GetZulSoftwareConfiguration(VekZulVersionLevel level) {
  return new VekSoftwareConfiguration("", level, 0);
}

// ---- Errors ----

void VekZulnull() {
  VekThrow(new VekZulInternalError("An object of the geometric modeler is missing."));
  std::abort();
}

static std::filesystem::path recordDirectory;

void VekGeoRecorder::SetDirectory(const VekUnicodeString& path) {
  recordDirectory = path.ConvertToChar();
}

void VekGeoRecorder::Save(VekGeometry* object, const char* name) {
  VekBody_var body = object;
  TopoDS_Shape shape = body ? vek::kernel::ShapeOf(body) : vek::kernel::ShapeOf(VekCell_var(object));
  if (shape.IsNull() || !name) return;
  std::string file = std::string(name) + "_" + std::to_string(object->GetPersistentTag()) + ".brep";
  BRepTools::Write(shape, (recordDirectory / file).c_str());
}
