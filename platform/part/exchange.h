// Shapes of the geometry kernel into parts and out of them. For services that read and write files of other
// programs: it shows the kernel.
#pragma once

#include <TopoDS_Shape.hxx>
#include <optional>
#include <vector>

#include "platform/geometry/topology.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/properties.h"

struct VekSolidColors {
  using Color = unsigned;  // transparency (0 is opaque), red, green and blue, eight bits each
  std::optional<Color> all;
  std::vector<std::pair<TopoDS_Shape, Color>> faces;  // those of their own
};

VekVisPropertiesValues VekGetLooks(VekSolidColors::Color color);
// Nothing for looks without colour.
std::optional<VekSolidColors::Color> VekToColor(const VekVisPropertiesValues& looks);

// Adds a body that consists of this solid; the first one fills the empty body that the part came with. The
// caller updates the part.
void VekImportSolid(VekDocument* part, const TopoDS_Shape& solid, const VekSolidColors& colors = {});

// What was chosen for a body of a part, and for some of its faces.
VekSolidColors VekGetSolidColors(VekISpecObject* body);

struct VekPartBody {
  VekBody_var body;
  VekSolidColors colors;
};
// The bodies of a part as they were built last.
std::vector<VekPartBody> VekListPartBodies(VekDocument* part);
