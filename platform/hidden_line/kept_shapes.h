// What hidden lines need to know of a body is the same in every view.
#pragma once

#include <memory>

class TopoDS_Shape;

namespace vek::hlr {

class Shape;

// While one lives, bodies are made ready once for all views that are computed meanwhile, as long as anybody
// else holds them.
class KeptShapes {
 public:
  KeptShapes();
  ~KeptShapes();
  KeptShapes(const KeptShapes&) = delete;

  // Several threads may ask. Throws as `Shape` does.
  static std::shared_ptr<const Shape> Get(const TopoDS_Shape& source);
  // Lets go of bodies that are gone, as those that a section cut.
  static void Tidy();
};

}  // namespace vek::hlr
