// On which side of its faces the material of a solid lies. Inside this service only.
#pragma once

#include <ShapeFix_Shape.hxx>

namespace vek::step {

// Each edge is used by two faces, in opposite directions, and the material lies inside.
bool IsSoundSolid(const TopoDS_Shape& shape);

// Itself, unless its material clearly lies outside: the kernel's repair turns some free-form solids over.
TopoDS_Shape TurnOutwards(const TopoDS_Shape& solid);

// Springs, threads and the like.
bool HasLongFaces(const TopoDS_Shape& shape);

// The kernel's repair for these. By itself the kernel takes longer to see whether they are inside out than
// for all the rest; their volume tells at once.
class QuickRepair : public ShapeFix_Shape {
 public:
  explicit QuickRepair(const TopoDS_Shape& shape);
};

}  // namespace vek::step
