/*
 * Splits a raster view into slices, each with a cutting plane and the regions of the view in which
 * it holds. Section profiles give one slice for each segment that can be seen, breakouts one each,
 * and a view without a section starts from one uncut slice. These are sorted from the eye into the
 * depth, and the outline of each breakout is taken out of the slices before it. The first region
 * of a slice that has a cut is its own, and several steps rely on that, so others are only
 * appended. Two further helpers find bodies standing wholly before a section, and the planes that
 * bound 3D boxes.
 */
#include "computation/raster_slices.h"

#include <algorithm>
#include <cmath>

#include "computation/line_cutter.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/renders.h"
#include "preprocessing/solid_record.h"
#include "startup/view_errors.h"
#include "view_spec/operator_services.h"
#include "visualisation/hrv_toolbox.h"

using Slice = VekDrwHRVSlice;

static VekMathPoint2D ProjectOn(const VekMathPlane& view, const VekMathPoint& point) {
  double x = 0, y = 0;
  view.Project(point, x, y);
  return {x, y};
}

double GetHeight(const VekMathPlane& cut, const VekMathPlane& view, const VekMathPoint2D& point) {
  // Goes from the point of the view along its normal until it meets the cut. With the view at z =
  // 0 and a cut at z = 5 the height is 5. Turning the normal of the cut round changes nothing,
  // since it stands above and below the line. The cut must not run along the sight, or the divisor
  // is zero.
  const VekMathVector normal = cut.GetNormal();
  return (cut.GetOrigin() - view.Eval(point.GetX(), point.GetY())) * normal / (view.GetNormal() * normal);
}

const VekMathPlane* VekDrwHRVSlice::FindCut(const VekDrwSolStruct& solid) const {
  using Solid = VekDrwSolStruct;
  const bool staysInSections = solid.Flags & (Solid::kUncutInSections | Solid::kUncutInSections2) ||
                               solid.Inhibits(VekDftGenSection),
             staysInBreakouts =
                 solid.Flags & (Solid::kExcluded | Solid::kNoBreakouts) || solid.Inhibits(VekDftGenBreakout);
  // A slice that shows only cut faces cuts every solid, whatever its flags say.
  if (kind == kUncut || (kind == kSection && staysInSections)) return nullptr;
  // The result points into this slice: it lives as long as the slice does, and callers may compare
  // it with the address of cut.
  if (kind != kBreakout || !staysInBreakouts) return &cut;
  // A solid that the breakout spares is still cut by the section around it, unless it stays whole
  // in sections too.
  return section && !staysInSections ? &*section : nullptr;
}

// ---- Sections ----

// The band of the view that lies between two points, as far as the model reaches.
static ViewRegion MakeBand(const VekMathPlane& view, const VekMathPoint2D& from, const VekMathPoint2D& to,
                           const VekMathVector2D& across) {
  ViewRegion band;
  band.plane = view;
  // The side from the first corner to the second runs along the profile. DepthRender measures
  // along it, so the order has to stay.
  band.corners = {from - across, to - across, to + across, from + across};
  return band;
}

// Behind all of it, at right angles to the sight.
static VekMathPlane FindEnd(const SectionProfile& profile, const VekMathTransformation& toView,
                            const VekMathPlane& view) {
  const VekMathVector away = view.GetNormal() * -1;
  // The depth counts from the rearmost point of the profile; an unfolded one keeps the start of
  // its first segment. The depth must be set.
  VekMathPoint rearmost = toView * profile.segments.front().start;
  for (const SectionSegment& segment : profile.segments)
    for (const VekMathPoint& point : {toView * segment.start, toView * segment.end})
      if (!profile.IsUnfolded() && (point - rearmost) * away > 0) rearmost = point;
  // The directions are swapped, so that the normal points away from the eye, to what is gone. With
  // the view along z, a rearmost point at z = -2 and a depth of 10, all below z = -12 is left out.
  return {rearmost + away * *profile.depth, view.GetSecondDirection(), view.GetFirstDirection()};
}

static std::vector<Slice> ListSectionSlices(const ViewRequest& request, const VekMathBox& model) {
  constexpr double kMargin = 1.1, kStep = 1e-6;
  const SectionProfile& profile = *request.section;
  const VekMathPlane& view = request.plane;
  VekMathBox all = model;
  // The profile may reach beyond the model, so its points widen the box. A band that goes on by
  // the diagonal and a tenth more then covers both from wherever it starts.
  for (const VekMathPoint& point : profile.GetPoints()) all.AddPoint(point);
  const double reach = kMargin * all.GetDiagonal();
  std::vector<Slice> slices;
  for (const SectionSegment& segment : profile.segments) {
    // In a view of cut faces only, segments that do not cut have nothing to show.
    if (!segment.HasLength() || (profile.type == VekSectionFacesOnly && !segment.cuts)) continue;
    const VekMathPoint start = segment.unfolding * segment.start, end = segment.unfolding * segment.end;
    VekMathPoint2D from = ProjectOn(view, start), to = ProjectOn(view, end);
    if (from.DistanceTo(to) < kStep) continue;  // seen from the side, it only joins two cuts
    Slice& slice = slices.emplace_back();
    slice.kind = profile.type == VekSectionFacesOnly ? Slice::kSectionCut : Slice::kSection;
    slice.toView = segment.unfolding;
    slice.source = segment.line;
    const VekMathVector across = segment.unfolding * VekMathVector(profile.plane.GetNormal());
    slice.cut = VekMathPlane(start, end - start, across);
    // The normal has to point to the eye, as what lies on its side is removed. Swapping both
    // directions turns it round.
    if (slice.cut.GetNormal() * view.GetNormal() < 0) slice.cut.SetVectors(across, end - start);
    // No depth and a depth of zero both mean that there is no limit.
    if (profile.depth.value_or(0) > 0) slice.end = FindEnd(profile, slice.toView, view);
    const VekMathVector2D along = VekMathDirection2D(to - from);
    // Only a single segment may grow beyond its ends; with more, the bands would run into their
    // neighbours.
    if (profile.spansModel && profile.segments.size() == 1) {
      from = from - along * reach;
      to = to + along * reach;
    }
    // The third direction of the cut as it is seen in the view, which is where the band extends to
    // both sides.
    const VekMathVector2D upwards(across * view.GetFirstDirection(), across * view.GetSecondDirection());
    slice.regions.push_back(MakeBand(view, from, to, upwards * reach));
  }
  return slices;
}

// ---- Breakouts ----

static std::vector<Slice> ListBreakoutSlices(const ViewRequest& request, const VekIView_var& view) {
  std::vector<Slice> slices;
  for (const BreakoutRequest& breakout : request.breakouts) {
    VekMathPlane start, end;
    VekIDftGenBreakOut_var(breakout.breakout)->GetPlanesForView(view, &start, &end);
    Slice& slice = slices.emplace_back();
    slice.kind = Slice::kBreakout;
    slice.source = breakout.breakout;
    // Its own plane may be turned away from the eye.
    slice.cut = request.plane;
    // Only the place is taken from the breakout; the directions are those of the view, so the
    // normal points to the eye.
    slice.cut.SetOrigin(start.GetOrigin());
    slice.regions.push_back(SeeFrom(request.plane, breakout.region));
    // The own outline has to be the first region: the steps below copy it from there.
    slice.regions.front().stays = ViewRegion::kInside;
  }
  return slices;
}

// ---- All of them ----

static void Fail(const VekIView_var& view, const char* key) {
  VekThrow(new VekDrwViewError(VekBaseUnknown_var(view), key));
}

// A section shows nothing beside its profile, and cuts what breakouts leave whole.
static std::vector<Slice> DivideBreakouts(const std::vector<Slice>& slices) {
  // The slices must come with the sections first and all breakouts after them. Two sections and
  // three breakouts give 2 + 3 * 2 = 8 slices.
  const auto opened = std::find_if(slices.begin(), slices.end(),
                                   [](const Slice& slice) { return slice.kind == Slice::kBreakout; });
  std::vector<Slice> parts(slices.begin(), opened);
  for (auto breakout = opened; breakout != slices.end(); ++breakout)
    for (auto cut = slices.begin(); cut != opened; ++cut) {
      Slice& part = parts.emplace_back(*breakout);
      part.end = cut->end;
      part.section = cut->cut;
      // Only the band of the section is copied. Its further regions exclude the outlines of the
      // breakouts, this one among them, and would leave nothing of the part.
      part.regions.push_back(cut->regions.front());
    }
  return parts;
}

// What is cut deeper there takes the place of the rest.
static void GiveWayToDeeperOnes(std::vector<Slice>& slices) {
  // Needs the slices sorted from the eye into the depth. With a section and breakouts A and B
  // behind it, the section loses both outlines, A loses that of B, and B stays as it is.
  for (std::size_t i = 0; i < slices.size(); ++i)
    for (std::size_t deeper = i + 1; deeper < slices.size(); ++deeper) {
      if (slices[deeper].kind != Slice::kBreakout) continue;
      ViewRegion& region = slices[i].regions.emplace_back(slices[deeper].regions.front());
      region.stays = ViewRegion::kOutside;
    }
}

// Tests the corners of the box, so it may say yes for a model that does not fill it. Merely
// touching the plane is not enough.
static bool ReachesAbove(const VekMathBox& model, const VekMathPlane& cut) {
  for (int corner = 0; corner < 8; ++corner)
    if ((model.GetCorner(corner) - cut.GetOrigin()) * cut.GetNormal() > 0) return true;
  return false;
}

static std::vector<Slice> ListCuts(const ViewRequest& request, const VekIView_var& view,
                                   const VekMathBox& model) {
  std::vector<Slice> slices, opened = ListBreakoutSlices(request, view);
  if (request.section) slices = ListSectionSlices(request, model);
  if (request.section && slices.empty()) Fail(view, "SectionProfileError");
  // Without a section, the breakouts open a view that is otherwise uncut.
  if (!request.section) slices.emplace_back();
  if (opened.empty()) return slices;

  const bool cannotBeOpened =
      request.section && (request.section->IsUnfolded() || request.section->type == VekSectionFacesOnly);
  if (cannotBeOpened || FAILED(VekDrwHRVToolbox::IsBreakoutViewCompatibleWithHRV(view, nullptr)))
    Fail(view, "BreakoutApproximateError");
  // Uncut slices come before all others, then the higher cuts before the lower ones, measured at
  // the origin of the view. Equal heights come in neither order, so the stable sort leaves them as
  // listed.
  auto comesFirst = [&](const Slice& a, const Slice& b) {
    return b.kind != Slice::kUncut && (a.kind == Slice::kUncut || GetHeight(a.cut, request.plane, {}) >
                                                                      GetHeight(b.cut, request.plane, {}));
  };
  std::stable_sort(slices.begin(), slices.end(), comesFirst);
  std::stable_sort(opened.begin(), opened.end(), comesFirst);
  // Breakouts that end before the section, or before the model, open nothing.
  std::erase_if(opened, [&](const Slice& breakout) {
    return comesFirst(breakout, slices.front()) || !ReachesAbove(model, breakout.cut);
  });
  // After this test the breakouts can simply be appended. With sections at heights 10 and 4, a
  // breakout at 12 was dropped above, one at 7 fails here because it lies between them, and one at
  // 2 is accepted. The first breakout is the highest, so it speaks for the rest.
  if (!opened.empty() && comesFirst(opened.front(), slices.back()))
    Fail(view, "BreakoutSectionApproximateError");
  std::move(opened.begin(), opened.end(), std::back_inserter(slices));
  GiveWayToDeeperOnes(slices);
  return request.section ? DivideBreakouts(slices) : slices;
}

std::vector<VekDrwHRVSlice> ListSlices(const ViewRequest& request, const VekIView_var& view,
                                       const VekMathBox& model) {
  std::vector<Slice> slices = ListCuts(request, view, model);
  // The region of the detail comes last, since the steps before take the first region for that of
  // the cut itself.
  for (Slice& slice : slices)
    if (request.detail) slice.regions.push_back(SeeFrom(request.plane, request.detail->region));
  return slices;
}

// ---- Bodies that stay whole ----

namespace {

// Draws a representation only to learn whether any of it lies behind a section cut, within the
// band of that cut. Slices and view are not copied and must outlive it.
class DepthRender : public VekPlacedRender {
 public:
  DepthRender(std::span<const Slice> slices, const VekMathPlane& view) : slices_(slices), view_(view) {}
  void Draw3DFace(Vek3DFaceGP& face) override {
    const float* vertices = face.GetMesh().vertices.data();
    const std::vector<int> corners = face.ListTriangles();
    auto at = [&](std::size_t i) {
      // The entries are offsets into the floats, not numbers of vertices, so they are not
      // multiplied by three.
      const float* xyz = vertices + corners[i];
      return matrix_ * VekMathPoint(xyz[0], xyz[1], xyz[2]);
    };
    // Looks at the three sides of each triangle: 0-1, 1-2 and 2-0. That is enough, because within
    // a band the deepest point of a flat triangle lies on one of its sides. Once something is
    // found, further faces are passed over.
    for (std::size_t i = 0; i < corners.size() && !liesBehind; ++i)
      liesBehind = ReachesBehind(at(i), at(i % 3 == 2 ? i - 2 : i + 1));
  }
  bool liesBehind = false;

 private:
  bool ReachesBehind(const VekMathPoint& from, const VekMathPoint& to) const {
    return std::any_of(slices_.begin(), slices_.end(), [&](const Slice& slice) {
      if (slice.kind != Slice::kSection) return false;
      const VekMathPoint a = slice.toView * from, b = slice.toView * to;
      const VekMathVector normal = slice.cut.GetNormal();
      const double atA = (a - slice.cut.GetOrigin()) * normal, atB = (b - slice.cut.GetOrigin()) * normal;
      // The normals point to the eye, so a negative distance lies behind the cut. Here the whole
      // side stands before it.
      if (std::min(atA, atB) >= 0) return false;
      const std::vector<VekMathPoint2D>& band = slice.regions.front().corners;
      const VekMathVector2D along = band[1] - band[0];
      auto place = [&](const VekMathPoint& p) {
        // Gives 0 at the start of the segment and 1 at its end.
        return (ProjectOn(view_, p) - band[0]) * along / along.SquareNorm();
      };
      // The stretch within the band, as parts of the way.
      const double start = place(a), way = place(b) - start;
      double low = 0, high = 1;
      if (way != 0) {
        // Where the side enters and leaves the band. With a start of -1 and a way of 4 these are
        // 0.25 and 0.5; distances of 3 and -5 at its ends then give 1 and -1 there, so it does
        // reach behind.
        const double first = -start / way, last = (1 - start) / way;
        low = std::max(low, std::min(first, last));
        high = std::min(high, std::max(first, last));
      } else if (start < 0 || start > 1) {
        return false;
      }
      // The distance changes evenly along the side, so its least value is at one end of the
      // stretch.
      return low <= high && std::min(atA + (atB - atA) * low, atA + (atB - atA) * high) < 0;
    });
  }

  std::span<const Slice> slices_;
  const VekMathPlane& view_;
};

}  // namespace

bool IsBeforeSection(std::span<const VekDrwHRVSlice> slices, const VekMathPlane& view,
                     const VekDrwSolStruct& solid, Vek3DRep& rep) {
  // The first slice stands for all, so there must be one. Solids that are cut, or for which
  // sections are inhibited, are never left out here.
  if (slices.front().kind != Slice::kSection || !(solid.Flags & VekDrwSolStruct::kUncutInSections) ||
      solid.Inhibits(VekDftGenSection))
    return false;
  DepthRender render(slices, view);
  render.DrawRepresentation(rep);
  return !render.liesBehind;
}

// ---- 3D boxes ----

std::vector<VekMathPlane> ListBoxSides(const VekListValVekISpecObject_var& operators3D,
                                       const VekMathBox& model) {
  std::vector<VekMathPlane> sides;
  for (const VekIDftGenBox3D_var box : operators3D) {
    VekMathPoint corner, ends[3];
    // A box without a cuboid adds no planes.
    if (VekDftGenOperatorServices::GetCuboid(box, model, corner, ends) != S_OK) continue;
    for (int i = 0; i < 3; ++i) {
      const VekMathVector way = ends[i] - corner, first = ends[(i + 1) % 3] - corner,
                          second = ends[(i + 2) % 3] - corner;
      // The three edges may form a right-handed or a left-handed system, and the normals must
      // point outwards in both. With the corner at the origin and ends at x = 2, y = 3 and z = 4,
      // the first turn gives 24, so one side lies at x = 2 facing +x and the other at x = 0 facing
      // -x.
      const bool pointsAlong = (first ^ second) * way > 0;
      sides.emplace_back(ends[i], pointsAlong ? first : second, pointsAlong ? second : first);
      sides.emplace_back(corner, pointsAlong ? second : first, pointsAlong ? first : second);
    }
  }
  return sides;
}
