// Where the faces of a tool may touch something, as far as boxes can tell.
#pragma once

#include <Bnd_Box.hxx>
#include <TopoDS_Shape.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Pln.hxx>
#include <variant>
#include <vector>

namespace vek::geometry {

class ToolReach {
 public:
  explicit ToolReach(const TopoDS_Shape& tool);
  // Else no face of the tool comes near the box.
  bool IsNear(const Bnd_Box& box) const;

 private:
  struct Face {
    Bnd_Box box;
    std::variant<std::monostate, gp_Pln, gp_Cylinder> surface;
  };
  std::vector<Face> faces_;
};

}  // namespace vek::geometry
