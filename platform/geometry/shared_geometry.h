// Work on many shapes at once. Inside this service only.
#pragma once

#include <TopoDS_Shape.hxx>
#include <functional>
#include <vector>

namespace vek::geometry {

// Does the work for each position in `shapes`, on all cores. The kernel leaves marks and meshes on shapes,
// also on those that it only looks at: what shares cells, curves or surfaces is done one after another, in
// order. The work must not throw.
void WorkSideBySide(const std::vector<std::vector<TopoDS_Shape>>& shapes,
                    const std::function<void(int)>& work);

}  // namespace vek::geometry
