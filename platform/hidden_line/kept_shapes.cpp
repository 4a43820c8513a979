#include "platform/hidden_line/kept_shapes.h"

#include <TopoDS_Shape.hxx>
#include <TopoDS_TShape.hxx>
#include <mutex>
#include <unordered_map>

#include "platform/hidden_line/shape.h"

namespace vek::hlr {

namespace {

struct Kept {
  TopoDS_Shape source;
  std::shared_ptr<const Shape> shape;
};

std::mutex theMutex;
int theKeepers = 0;
std::unordered_map<const TopoDS_TShape*, Kept> theShapes;

}  // namespace

KeptShapes::KeptShapes() {
  std::lock_guard lock(theMutex);
  ++theKeepers;
}

KeptShapes::~KeptShapes() {
  std::lock_guard lock(theMutex);
  if (--theKeepers == 0) theShapes.clear();
}

std::shared_ptr<const Shape> KeptShapes::Get(const TopoDS_Shape& source) {
  {
    std::lock_guard lock(theMutex);
    auto known = theShapes.find(source.TShape().get());
    if (known != theShapes.end() && known->second.source.IsEqual(source)) return known->second.shape;
  }
  auto shape = std::make_shared<const Shape>(source);
  std::lock_guard lock(theMutex);
  if (theKeepers > 0) theShapes.try_emplace(source.TShape().get(), Kept{source, shape});
  return shape;
}

void KeptShapes::Tidy() {
  std::lock_guard lock(theMutex);
  std::erase_if(theShapes, [](const auto& entry) { return entry.first->GetRefCount() == 1; });
}

}  // namespace vek::hlr
