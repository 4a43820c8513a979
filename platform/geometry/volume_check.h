// Where edges lie off their faces, as in files of some programs, the kernel may lose faces when it cuts a
// solid, or whole pieces, and not say so. The volume of what it leaves tells.
#pragma once

#include <optional>
#include <vector>

#include "platform/geometry/operations.h"

namespace vek::geometry {

// Of the exact faces, also where one turns round and round.
double GetVolume(const TopoDS_Shape& solid);

class VolumeCheck {
 public:
  // `isSuspect`: whatever the edges of the object say.
  VolumeCheck(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool,
              bool isSuspect = false);
  // Also when it can't be told, unless what both have in common reaches out of one: the kernel cuts exact
  // solids well, and only what a prism leaves is known.
  bool IsRight(const TopoDS_Shape& left);

 private:
  struct Expected {
    gp_Trsf toBase;  // of the prism
    double volume, tolerance;
  };
  // Coarse meshes take a tenth of the time of fine ones. They only tell which part of the solid lies in the
  // prism: both volumes are those of the exact faces.
  struct Look {
    double sag;     // of what a fine mesh has
    double margin;  // of what fine meshes may differ
    bool isCoarse = false;
    bool isMeasured = false;
    std::optional<Expected> expected = std::nullopt;
  };
  std::optional<Expected> Measure(const Look& look) const;
  // Nothing when it can't be told.
  std::optional<bool> IsRightAt(Look& look, const TopoDS_Shape& left) const;
  bool IsTooLarge(const TopoDS_Shape& left) const;

  Operation operation_;
  TopoDS_Shape solid_, prism_;  // null when it can't be told
  bool isSuspect_ = false;      // whatever it leaves
  Look coarse_{10, 0.25, true}, fine_{1, 1};
};

}  // namespace vek::geometry
