// How far shapes reach.
#pragma once

#include <Bnd_Box.hxx>
#include <TopoDS_Shape.hxx>

class Adaptor3d_Curve;

namespace vek::geometry {

// As small as it can be. Open where a side has no end.
Bnd_Box MeasureClosely(const TopoDS_Shape& shape);
Bnd_Box MeasureClosely(const Adaptor3d_Curve& curve);

}  // namespace vek::geometry
