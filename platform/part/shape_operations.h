// What features do to the shape of a body: extrude, drill, add, take away, round, repeat. Inside this service
// only.
//
// Whatever cannot be built throws a VekError with a sentence for the user, which begins with the feature's
// name.
#pragma once

#include <TopoDS_Edge.hxx>
#include <gp_Ax2.hxx>
#include <gp_Pln.hxx>
#include <gp_Trsf.hxx>

#include "platform/part/named_shape.h"
#include "platform/runtime/errors.h"

namespace vek {

// A key of the catalog "VekPart", whose texts begin with the name of the feature.
[[noreturn]] void ThrowFeatureError(const char* key, const VekUnicodeString& feature,
                                    std::vector<VekUnicodeString> more = {});

// A curve of a profile with the name of the sketch element that it stands for.
struct ProfileCurve {
  TopoDS_Edge edge;
  std::string name;
};

// What one feature makes, before it meets the body.
struct FeatureContext {
  std::string tag;         // what the names of its faces begin with
  VekUnicodeString label;  // for messages
};

// The solid between the profile and its image. Profiles may hold several loops; a loop within another is a
// hole.
NamedShape Extrude(const FeatureContext& feature, const std::vector<ProfileCurve>& profile,
                   const gp_Pln& plane, const gp_Vec& path);
// A cylinder along the main direction.
NamedShape Cylinder(const FeatureContext& feature, const gp_Ax2& axis, double diameter, double depth);
// A copy elsewhere; its faces are called `prefix` and their old name.
NamedShape Moved(const NamedShape& shape, const gp_Trsf& position, const std::string& prefix);

// All as they are, side by side. Those that are null are left out.
NamedShape PutTogether(const std::vector<NamedShape>& shapes);

// The body, which may be null, with the tools added or taken away. Neighbouring faces of one surface are
// merged.
NamedShape Combine(const FeatureContext& feature, const NamedShape& body,
                   const std::vector<NamedShape>& tools, bool add);
// Edges that are gone are left out; it fails when none is left.
NamedShape Round(const FeatureContext& feature, const NamedShape& body, const std::vector<std::string>& edges,
                 double radius);

}  // namespace vek
