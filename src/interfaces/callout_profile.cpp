#include "interfaces/callout_profile.h"

#include "interfaces/view_request.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/views.h"

namespace {

struct ProfileInSpace {
  std::vector<VekMathPoint> points;
  VekMathVector sight{1, 0, 0};
};

ProfileInSpace ReadProfile(VekBaseUnknown* viewOperator) {
  ProfileInSpace profile;
  if (VekISection_var section = viewOperator) {
    const SectionProfile cut = ReadSectionProfile(section);
    profile.points = cut.GetPoints();
    profile.sight = cut.sight;
  } else if (VekIProjection_var projection = viewOperator; projection && projection->GetSketch()) {
    profile.points.resize(2);
    projection->GetProfile(profile.points.data(), profile.sight);
  }
  return profile;
}

}  // namespace

CalloutProfile ReadCalloutProfile(VekBaseUnknown* viewOperator, const VekIView_var& parent) {
  CalloutProfile profile;
  profile.scale = VekGetScaleOnPaper(parent);
  const ProfileInSpace inSpace = ReadProfile(viewOperator);
  const VekDftGenCoordConvertor convertor(parent);
  VekMathVector2D sight;
  if (inSpace.points.size() < 2 || FAILED(convertor.SpaceToView(inSpace.sight, sight))) return profile;
  profile.sight = sight;
  for (const VekMathPoint& point : inSpace.points) {
    VekMathPoint2D& inView = profile.points.emplace_back();
    convertor.SpaceToView(point, inView);
  }
  return profile;
}
