#include "platform/geometry/body.h"
#include "platform/geometry/factory.h"

using vek::geometry::VekCXBody;

namespace {

// A copy in the destination. A face is copied as a body of its own.
VekGeometry* CopyInto(VekGeoFactory* destination, VekGeometry* object) {
  auto& container = static_cast<VekGeoCont&>(*destination);
  if (auto* cell = dynamic_cast<VekCell*>(object)) {
    VekBody* body = container.Adopt(new VekCXBody(vek::kernel::ShapeOf(cell)));
    VekListPtrVekCell cells;
    body->GetCells(cell->GetDimension(), cells);
    return cells.Size() ? cells[1] : nullptr;
  }
  VekGeometry* copy = object->Copy();
  return copy ? container.Adopt(copy) : nullptr;
}

}  // namespace

// ---- Copies ----

VekCloneManager::VekCloneManager(VekGeoFactory* destination, int, VekSoftwareConfiguration*)
    : destination_(destination) {}

void VekCloneManager::Add(VekGeometry* object, VekGeometry* target) {
  if (target)
    images_[object->GetImpl()] = target;
  else if (object)
    objects_.emplace_back(object);
}

void VekCloneManager::Run() {
  if (!destination_) return;
  for (const VekGeometry_var& object : objects_) {
    VekGeometry*& image = images_[object->GetImpl()];
    if (image) continue;
    auto* curve = dynamic_cast<VekPCurve*>(object.Get());
    VekSurface* support = curve ? curve->GetSurface() : nullptr;
    image = CopyInto(destination_, object);
    if (!support || support->GetContainer() == destination_.Get()) continue;
    VekGeometry*& surface = images_[support->GetImpl()];
    if (!surface) surface = CopyInto(destination_, support);
    static_cast<VekPCurve*>(image)->SetSurface(static_cast<VekSurface*>(surface));
  }
}

VekGeometry* VekCloneManager::ReadImage(VekGeometry* object) const {
  auto found = object ? images_.find(object->GetImpl()) : images_.end();
  return found == images_.end() ? nullptr : found->second;
}

// ---- Moves ----

VekTransfoManager::VekTransfoManager(const VekMathTransformation& transformation, VekGeoFactory* destination,
                                     int type, VekSoftwareConfiguration*)
    : transformation_(std::make_unique<VekMathTransformation>(transformation)),
      destination_(destination),
      type_(type) {}
VekTransfoManager::~VekTransfoManager() = default;

void VekTransfoManager::Add(VekGeometry* object) {
  if (object) objects_.emplace_back(object);
}

void VekTransfoManager::Run() {
  bool staysInPlace = type_ == 3 || type_ == 50;
  bool isIdentity = transformation_->IsIdentity();
  for (const VekGeometry_var& object : objects_) {
    VekGeometry*& image = images_[object->GetImpl()];
    if (image) continue;  // run before
    bool moves = staysInPlace && object->GetContainer() == destination_.Get();
    image = moves ? object.Get() : CopyInto(destination_, object);
    if (!image || isIdentity) continue;
    if (auto* cell = dynamic_cast<VekCell*>(image); cell && !moves)
      cell->InKernel()->body->Transform(*transformation_);
    else
      image->Transform(*transformation_);
  }
}

VekGeometry* VekTransfoManager::ReadImage(VekGeometry* object) const {
  auto found = object ? images_.find(object->GetImpl()) : images_.end();
  return found == images_.end() ? nullptr : found->second;
}
