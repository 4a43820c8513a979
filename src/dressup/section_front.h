// What the section and the breakouts of a view take away: all that lies before their cuts.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "dressup/near_places.h"
#include "interfaces/view_request.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"

class VekIDftLinkableObject;

class SectionFront : public virtual VekBaseUnknown {
  VEK_COMPONENT(SectionFront)
 public:
  // During an update of the view all that is published shares one.
  static VekHandle<SectionFront> Of(const VekIView_var& view);

  SectionFront() = default;
  explicit SectionFront(const VekIView_var& view);

  // The instance is not cut, and shows with all that belongs to it.
  void SpareInSection(VekIDftLinkableObject& instance) { spared_.insert(ReadPath(instance)); }
  void SpareInBreakouts(VekIDftLinkableObject& instance) { sparedInBreakouts_.insert(ReadPath(instance)); }
  // Whether the whole line goes, which belongs to the instance.
  bool Takes(VekIDftLinkableObject& instance, const VekMathPoint& start, const VekMathPoint& end);
  // Whether a hole goes that is seen from its end. It may be deeper than the cut: then its edge is still
  // drawn, around this point of the view.
  bool TakesHole(VekIDftLinkableObject& instance, const VekMathPoint& center, const VekMathPoint2D& drawn);

  bool IsOf(const VekIView_var& view) const { return view_ == view; }

 private:
  using Path = std::vector<const void*>;  // of instances, from the root down
  static Path ReadPath(VekIDftLinkableObject& link);
  VekMathPoint2D Flatten(const VekMathPoint& point) const;
  int CountCrossings(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  bool SectionTakes(VekIDftLinkableObject& instance, const VekMathPoint& start,
                    const VekMathPoint& end) const;
  bool BreakoutTakes(const BreakoutRequest& breakout, const VekMathPoint& start,
                     const VekMathPoint& end) const;

  VekIView_var view_;
  VekMathPlane plane_;                   // of the profile
  std::vector<VekMathPoint2D> profile_;  // whose ends run on; empty when nothing is cut
  VekMathPoint2D before_;                // a place before the cut
  VekMathVector sight_;                  // from there into what stays, as long as the tolerance
  std::set<Path> spared_, sparedInBreakouts_;
  std::vector<BreakoutRequest> breakouts_;
  VekMathVector toEye_;
  std::optional<std::vector<VekMathPoint2D>> centers_;  // of all drawn circles, once somebody asked
  NearPlaces placesOfCenters_;
};
