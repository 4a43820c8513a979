/*
 * Finds where the boxes of an element lie to one region of a view: kept, removed, cut by a side,
 * or crossed by a plane or depth limit. The setters bring profiles and breaks from their sketch
 * into the plane's coordinates, in which the boxes are given too. The status methods then join
 * tests of the footprint with tests along the normal and merge the pieces of an element. They
 * often do so by taking the greater number, so the order of the status values matters. Apart from
 * this, candidates are gathered over several calls and drawn together to find those that others
 * hide.
 */
#include "loading/filter_planes.h"

#include "startup/view_errors.h"

using Status = VekDrwFilterStatus;

// Drops the normal w, which leaves u and v for the flat tests against profiles and bands.
static VekMathBox2D FootOf(const VekMathBox& box) {
  return {{box.GetXMin(), box.GetYMin()}, {box.GetXMax(), box.GetYMax()}};
}

// ---- Profiles and bands ----

namespace {

// From a sketch to the coordinates of a plane.
class Transfer {
 public:
  // Holds references only, so it must not outlive its three arguments. Both setters use it within
  // one call.
  Transfer(const VekMathPlane& sketch, const VekMathTransformation& transformation, const VekMathPlane& plane)
      : sketch_(sketch), transformation_(transformation), plane_(plane) {}
  // The sketch point is first placed in space, then moved, then projected, so its distance from
  // the plane is lost.
  VekMathPoint2D operator()(const VekMathPoint2D& point) const {
    double u = 0, v = 0;
    plane_.Project(transformation_ * sketch_.Eval(point.GetX(), point.GetY()), u, v);
    return {u, v};
  }

 private:
  const VekMathPlane& sketch_;
  const VekMathTransformation& transformation_;
  const VekMathPlane& plane_;
};

}  // namespace

// The radius is taken over unchanged, so the transformation has to keep lengths. Corners are
// appended to those already there, which means one call for each plane.
void VekDrwFilterPlane::SetProfile(const ViewRegion& profile, const VekMathTransformation& transformation,
                                   const VekMathPlane& sketch) {
  const Transfer transfer(sketch, transformation, *this);
  if (profile.IsCircle()) circle_ = {transfer(profile.center), profile.radius};
  for (const VekMathPoint2D& corner : profile.corners) {
    const VekMathPoint2D here = transfer(corner);
    const double point[] = {here.GetX(), here.GetY()};
    polygon_.AddPoint(point);
  }
}

// A band is kept as an interval on a line square to the first break line. Just one point of the
// second line is read, so the two lines are taken as parallel.
void VekDrwFilterPlane::SetBreakBands(const std::vector<ViewBreak>& breaks,
                                      const VekMathTransformation& transformation,
                                      const VekMathPlane& sketch) {
  const Transfer transfer(sketch, transformation, *this);
  std::vector<Band> bands;
  for (const ViewBreak& lines : breaks) {
    const VekMathPoint2D a = transfer(lines.first[0]), b = transfer(lines.first[1]),
                         c = transfer(lines.second[0]);
    VekMathLine2D across;
    // With a at (0, 0) and b at (0, 4) the direction is (-4, 0), so a second line at u = 3 gets a
    // smaller parameter than the first; hence the minimum and maximum below. A failure leaves
    // bands_ as it was, without the bands read so far.
    if (FAILED(across.Set(a, VekMathVector2D(a.GetY() - b.GetY(), b.GetX() - a.GetX())))) return;
    const double from = across.GetParam(a), to = across.GetParam(c);
    bands.push_back({across, std::min(from, to), std::max(from, to)});
  }
  bands_ = std::move(bands);
}

// Walks the four sides of the box. A side with one end in the circle and one outside settles the
// matter, and a side with both ends outside may still pass through it.
int VekDrwFilterPlane::CircleStatus(const VekMathBox2D& box) const {
  const auto& [center, radius] = *circle_;
  const VekMathPoint2D corners[] = {{box.GetXMin(), box.GetYMin()},
                                    {box.GetXMax(), box.GetYMin()},
                                    {box.GetXMax(), box.GetYMax()},
                                    {box.GetXMin(), box.GetYMax()}};
  auto distance = [&, &center = center](const VekMathPoint2D& point) { return (point - center).Norm(); };
  for (int i = 0; i < 4; ++i) {
    const VekMathPoint2D &a = corners[i], &b = corners[(i + 1) % 4];
    const bool aIsIn = distance(a) <= radius, bIsIn = distance(b) <= radius;
    if (aIsIn != bIsIn) return Status::kCut;
    if (aIsIn) continue;
    const VekMathVector2D edge = b - a;
    const double along = (center - a) * edge;
    // The centre must project onto the side and be no farther from it than the radius. For radius
    // 5 around (0, 0) and a side from (-10, 3) to (10, 3), along is 200 of 400 and the cross
    // product 60 is within 5 * 20, so the box is cut.
    if (along >= 0 && along <= edge.SquareNorm() && std::abs(edge ^ (center - a)) <= radius * edge.Norm())
      return Status::kCut;
  }
  // No side meets the circle by now. Either the circle lies within the box, which its leftmost
  // point shows, or the corners are all in or all out and one of them answers for the box.
  if (box.Contains({center.GetX() - radius, center.GetY()})) return Status::kCut;
  return distance(corners[0]) < radius ? Status::kIn : Status::kOut;
}

int VekDrwFilterPlane::PolygonStatus(const VekMathBox2D& box, double tolerance) const {
  const int count = polygon_.GetNbPoints();
  auto corner = [&](int i) { return VekMathPoint2D(polygon_.GetPoint(i)[0], polygon_.GetPoint(i)[1]); };
  if (!count) return Status::kOut;
  for (int i = 0; i < count; ++i) {
    const VekMathPoint2D a = corner(i ? i - 1 : count - 1), b = corner(i);
    // An edge with both ends in the box is passed over here. If the whole polygon lies in the box,
    // the test of corner 0 after the loop finds it; otherwise another edge leaves the box and is
    // caught in this loop.
    if (box.IntersectsSegment(a, b) && !(box.Contains(a) && box.Contains(b))) return Status::kCut;
  }
  if (box.Contains(corner(0))) return Status::kCut;
  const double low[] = {box.GetXMin(), box.GetYMin()}, tolerances[] = {tolerance, tolerance};
  // Nothing crosses any more, so one corner of the box stands for all of it. A positive position
  // is taken as outside.
  return polygon_.PointPosition(low, tolerances) > 0 ? Status::kOut : Status::kIn;
}

// The footprint is widened by the tolerance beforehand, so the polygon test gets 0 and does not
// apply it twice. A circle goes before a polygon, and a plane without a profile leaves the
// question open.
int VekDrwFilterPlane::ProfileStatus(const VekMathBox& box) const {
  VekMathBox2D foot = FootOf(box);
  foot.Inflate(tolerance_);
  if (circle_) return CircleStatus(foot);
  return polygon_.GetNbPoints() ? PolygonStatus(foot, 0) : Status::kUndecided;
}

// The first band that the widened footprint meets decides. For a band from 10 to 20, a box from 12
// to 18 is out, one from 5 to 15 is cut, and one from 22 to 30 goes on to the next band.
int VekDrwFilterPlane::BandStatus(const VekMathBox& box) const {
  if (bands_.empty()) return Status::kUndecided;
  VekMathBox2D foot = FootOf(box);
  foot.Inflate(tolerance_);
  for (const Band& band : bands_) {
    double low = VekMathInfinite, high = -VekMathInfinite;
    for (const VekMathPoint2D& corner :
         {VekMathPoint2D(foot.GetXMin(), foot.GetYMin()), VekMathPoint2D(foot.GetXMax(), foot.GetYMin()),
          VekMathPoint2D(foot.GetXMax(), foot.GetYMax()), VekMathPoint2D(foot.GetXMin(), foot.GetYMax())}) {
      const double parameter = band.across.GetParam(corner);
      low = std::min(low, parameter);
      high = std::max(high, parameter);
    }
    if (band.from > high || band.to < low) continue;
    return low > band.from && high < band.to ? Status::kOut : Status::kCut;
  }
  return Status::kIn;
}

// ---- Older views ----

int VekDrwFilterPlane::PlainStatusOf(const VekMathBox& box, bool skipped) const {
  // The tests run from the sides over the depth and the size to the profile. Each can end with
  // kOut; otherwise they only raise the status. When skipped, the depth and profile tests are left
  // out.
  if (box.IsEmpty()) return Status::kOut;
  const double t = tolerance_, zmin = box.GetZMin(), zmax = box.GetZMax();
  const bool touches = std::abs(zmin) < t && std::abs(zmax) < t;
  int status = Status::kUndecided;
  // A range that is not finite says nothing and leaves the status alone. A box that merely touches
  // the end of a finite range is outside it.
  auto within = [&](const Range& range, double low, double high) {
    if (!range.IsFinite()) return true;
    if (low >= range.high || range.low >= high) return false;
    status = std::max<int>(status, low >= range.low && range.high >= high ? Status::kIn : Status::kCut);
    return true;
  };
  if (!within(u, box.GetXMin(), box.GetXMax()) || !within(v, box.GetYMin(), box.GetYMax()))
    return Status::kOut;
  if (!skipped) switch (kind) {
      case kSectionView:
        if (zmin > t) return Status::kOut;
        // The removed side is that of positive z. With a tolerance of 0.1, z from -5 to 3 is
        // kAcross and z from -5 to -1 is behind. A box lying in the plane itself counts as behind,
        // not as crossed.
        if (zmax >= -t && !touches)
          status = Status::kAcross;
        else
          status = status >= Status::kCut ? Status::kPartlyIn : Status::kIn;
        break;
      case kSectionCut:
        if (zmin > t || zmax < -t) return Status::kOut;
        status = touches ? std::max<int>(status, Status::kIn) : Status::kAcross;
        break;
      case kBreakout:
      case kBox:
        if (zmin >= w.high || w.low >= zmax) return Status::kOut;
        status = zmin >= w.low && w.high >= zmax ? std::max<int>(status, Status::kIn) : Status::kAcross;
        break;
      case kViewPlane:
        status = std::max<int>(status, Status::kIn);
    }
  // Both sides must be too small: with a minimum of 2, a box of 1 by 1 goes, while one of 1 by 10
  // stays.
  if (minimumSize_ && box.GetXMax() - box.GetXMin() < *minimumSize_ &&
      box.GetYMax() - box.GetYMin() < *minimumSize_)
    return Status::kOut;
  if (HasProfile() && !skipped) {
    const int profile = circle_ ? CircleStatus(FootOf(box)) : PolygonStatus(FootOf(box), tolerance_);
    if (profile == Status::kOut) return Status::kOut;
    status = std::max(status, profile);
  }
  return status;
}

// Merges the pieces in their order and stops at kAcross, which no later piece can change. An
// element without boxes is kNotFiltered, not out.
int VekDrwFilterPlane::ComputePlainStatus(const Boxes& boxes, bool skipped, int version) const {
  constexpr int kFirstAcrossWhenMixed = 6211000;
  if (boxes.empty()) return Status::kNotFiltered;
  std::optional<int> status;
  for (const VekMathBox& box : boxes) {
    int piece = PlainStatusOf(box, skipped);
    // A breakout removes what lies in it.
    if (kind == kBreakout && (piece == Status::kIn || piece == Status::kOut))
      piece = piece == Status::kIn ? Status::kOut : Status::kIn;
    // Pieces that differ give the greater status, except for a mix of just kOut and kIn. That
    // becomes kIn for versions below 6211000 and kAcross from there on; with an unknown version
    // the earlier answer stands.
    if (!status || piece == *status)
      status = piece;
    else if (std::min(piece, *status) != Status::kOut || std::max(piece, *status) != Status::kIn)
      status = std::max(piece, *status);
    else if (version != ViewRequest::kUnknownVersion)
      status = version < kFirstAcrossWhenMixed ? Status::kIn : Status::kAcross;
    if (*status == Status::kAcross) break;
  }
  return *status;
}

// One breakout or box is enough to remove an element, whatever the others say. For the other kinds
// one region that keeps it is enough, so kOut and kIn give kIn.
int VekDrwFilterPlane::MergeStatus(int known, int found) const {
  const bool outWins = kind == kBreakout || kind == kBox;
  return outWins && (known == Status::kOut || found == Status::kOut) ? int(Status::kOut)
                                                                     : std::max(known, found);
}

// ---- Newer views ----

static bool HasNothing(const VekDrwFilterPlane::Boxes& boxes) {
  if (!boxes.empty()) return false;
  VekSysLogAbend(
      "VekDrwFilterPlane ERROR : Trying to compute a status for an empty list of bounding boxes. The element "
      "is considered Out.");
  return true;
}
// Only logs and tells that the box is empty. Each caller turns that into what means out in its own
// terms.
static bool IsNothing(const VekMathBox& box) {
  if (!box.IsEmpty()) return false;
  VekSysLogAbend(
      "VekDrwFilterPlane ERROR : Trying to compute a status for an empty bounding box. The subelement is "
      "considered Out.");
  return true;
}

// Tests the profile first and the bands only for what is still within it. An element is cut as
// soon as one piece is, or when some pieces are inside and others outside.
int VekDrwFilterPlane::ComputeViewPlaneStatus(const Boxes& boxes, const Criteria& criteria) const {
  if (kind != kViewPlane) return Status::kUndecided;
  if (HasNothing(boxes)) return Status::kOut;
  int status = Status::kUndecided;
  for (const VekMathBox& box : boxes) {
    int piece = Status::kIn;
    if (IsNothing(box)) {
      piece = Status::kOut;
    } else {
      // A status of kUndecided, from a missing profile or missing bands, changes nothing, as piece
      // starts at kIn.
      auto restrict = [&](int found) {
        piece = found == Status::kOut ? int(Status::kOutsideProfile) : std::max(piece, found);
      };
      if (HasProfile() && criteria.profile) restrict(ProfileStatus(box));
      if (piece != Status::kOutsideProfile && criteria.bands) restrict(BandStatus(box));
    }
    // The greater of 2 and 5 would be kIn and hide that a part is missing. An empty piece is kOut,
    // not kOutsideProfile, so it gives way: 1 and 5 make 5.
    if (std::min(piece, status) == Status::kOutsideProfile && std::max(piece, status) == Status::kIn)
      return Status::kCut;
    status = std::max(status, piece);
    if (status == Status::kCut) return status;
  }
  return status == Status::kOutsideProfile ? int(Status::kOut) : status;
}

// Pieces on both sides of the plane make kAcross, and pieces inside and outside the profile make
// at least kCut, in either order. Other pairs give the greater value, so kUndecided is a neutral
// start.
int VekDrwFilterPlane::CombineSectionStatus(int known, int found) {
  if (known == Status::kInFront && found >= Status::kIn) return Status::kAcross;
  if (known >= Status::kIn && found == Status::kInFront) return Status::kAcross;
  if (known >= Status::kIn && found == Status::kOutsideProfile) return std::max<int>(known, Status::kCut);
  if (known == Status::kOutsideProfile && found >= Status::kIn) return std::max<int>(Status::kCut, found);
  return std::max(known, found);
}

// Unlike the other tests for newer views, this one may return kInFront or kOutsideProfile, which
// CombineSectionStatus needs to tell a crossing from a side cut when it merges further results.
int VekDrwFilterPlane::ComputeSectionStatus(const Boxes& boxes, bool skipped,
                                            const Criteria& criteria) const {
  if (kind != kSectionView && kind != kSectionCut) return Status::kUndecided;
  if (HasNothing(boxes)) return Status::kOut;
  const double t = tolerance_;
  auto statusOf = [&](const VekMathBox& box) -> int {
    int status = Status::kIn;
    // Being skipped spares an element the plane test of a section view only. A section cut still
    // applies it unless the criteria drop it.
    if (criteria.plane && !(kind == kSectionView && skipped)) {
      const double zmin = box.GetZMin(), zmax = box.GetZMax();
      const bool touches = std::abs(zmin) < t && std::abs(zmax) < t;
      // For a section cut, what lies wholly behind the plane counts as kInFront too, since only
      // what meets the plane is kept.
      if (zmin > t || (kind == kSectionCut && zmax < -t)) return Status::kInFront;
      if (!touches && !(kind == kSectionView && zmax < -t)) status = Status::kAcross;
    }
    // What is cut by the plane, but lies beyond the region, is on the removed side.
    const int beyond = status == Status::kAcross ? Status::kInFront : Status::kOutsideProfile;
    if (criteria.extent) {
      if (box.GetXMin() > u.high + t || u.low - t > box.GetXMax()) return beyond;
      // Coming within the tolerance of an end already counts as cut: with u from 0 to 100 and a
      // tolerance of 0.1, a box that reaches 99.95 is kCut. kAcross is greater and stays.
      if (box.GetXMin() <= u.low + t || box.GetXMax() >= u.high - t)
        status = std::max<int>(status, Status::kCut);
    }
    for (int found : {criteria.profile ? ProfileStatus(box) : 0, criteria.bands ? BandStatus(box) : 0}) {
      if (found == Status::kOut)
        return status == Status::kAcross ? Status::kInFront : Status::kOutsideProfile;
      status = std::max(status, found);
    }
    return status;
  };
  int status = Status::kUndecided;
  for (const VekMathBox& box : boxes) {
    status = CombineSectionStatus(status, IsNothing(box) ? int(Status::kOut) : statusOf(box));
    if (status == Status::kAcross) break;
  }
  return status;
}

// The answers are turned round, as a breakout removes what lies in it: kIn means untouched. The
// flags gather over the pieces, so one piece inside and another beyond a depth limit together make
// kAcross.
int VekDrwFilterPlane::ComputeBreakoutStatus(const Boxes& boxes) const {
  if (kind != kBreakout) return Status::kUndecided;
  const double t = tolerance_;
  bool inside = false, side = false, depth = false;
  for (const VekMathBox& box : boxes) {
    if (IsNothing(box)) {
      // Inside means removed here, so an element of empty boxes alone ends as kOut.
      inside = true;
    } else {
      // With w from 0 to 10, a piece within the profile from 2 to 8 is removed, and one from 2 to
      // 12 is kAcross. A piece from 20 to 30 sets depth too, but does not count as inside.
      if (box.GetZMin() <= w.low + t || box.GetZMax() >= w.high - t) depth = true;
      if (box.GetZMin() <= w.high + t && box.GetZMax() >= w.low - t) {
        const int profile = ProfileStatus(box);
        inside |= profile == Status::kIn || profile == Status::kCut;
        side |= profile == Status::kCut || profile == Status::kOut;
      }
    }
    if (inside && depth) return Status::kAcross;
  }
  if (!inside) return Status::kIn;
  return side ? Status::kCut : Status::kOut;
}

// The counterpart of the breakout test: what does not overlap the box is out. An empty list of
// boxes gives kOut as well.
int VekDrwFilterPlane::ComputeBoxStatus(const Boxes& boxes) const {
  if (kind != kBox) return Status::kUndecided;
  const double t = tolerance_;
  bool overlaps = false, side = false, depth = false;
  for (const VekMathBox& box : boxes) {
    if (IsNothing(box)) {
      // Alone, an empty piece leaves overlaps unset and gives kOut. Beside a piece that overlaps,
      // it makes the element kAcross.
      side = depth = true;
    } else {
      if (box.GetZMin() <= w.low + t || box.GetZMax() >= w.high - t) depth = true;
      if (box.GetZMin() <= w.high + t && box.GetZMax() >= w.low - t) {
        const bool meets = box.GetXMin() <= u.high + t && u.low - t <= box.GetXMax() &&
                           box.GetYMin() <= v.high + t && v.low - t <= box.GetYMax();
        overlaps |= meets;
        side |= !meets || box.GetXMin() <= u.low + t || box.GetXMax() >= u.high - t ||
                box.GetYMin() <= v.low + t || box.GetYMax() >= v.high - t;
      }
    }
    if (overlaps && depth) return Status::kAcross;
  }
  if (!overlaps) return Status::kOut;
  return side ? Status::kCut : Status::kIn;
}

// ---- What hides what ----

VekDrwFilterPlane::~VekDrwFilterPlane() {
  // The group is made in AddOcclusionCandidate and belongs to this plane, but the elements in it
  // do not, so they are taken out before it is destroyed.
  if (!candidates_) return;
  candidates_->Empty();
  candidates_->Destroy();
}

void VekDrwFilterPlane::AddOcclusionCandidate(VekRep* element, const Boxes& boxes) {
  if (!element) return;
  if (!candidates_) {
    candidates_ = new Vek3DBagRep;
    candidates_->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  }
  // An element enters the group once, however often it is given, while its boxes widen the common
  // box each time.
  if (candidateSet_.insert(element).second) candidates_->AddChild(*element);
  for (const VekMathBox& box : boxes) occlusionBox_.AddBox(box);
}

// Enough pixels to tell small elements apart, and no more than can be drawn.
static bool FitSize(double& width, double& height, VekBaseUnknown* view) {
  constexpr double kShorterSide = 512, kMostPixels = 2097152;
  if (width < 1 || height < 1) return false;
  int widest = 0, highest = 0;
  GetMaxViewportSize(&widest, &highest);
  if (!widest || !highest) {
    auto* error = new VekDrwViewError(view, "GetMaxViewportSizeError");
    error->SetNLSParameters(2, std::to_string(widest), std::to_string(highest));
    VekThrow(error);
  }
  auto scale = [&](double factor) {
    width = std::trunc(width * factor);
    height = std::trunc(height * factor);
  };
  // Enlarging comes first so that the two limits have the last word. A size of 256 by 4096 grows
  // to 512 by 8192, twice kMostPixels, and shrinks to 362 by 5792 if the viewport allows that
  // much.
  if (double larger = kShorterSide / std::min(width, height); larger > 1) scale(larger);
  if (double smaller = std::min(widest / width, highest / height); smaller < 1) scale(smaller);
  if (double times = std::trunc(width * height / kMostPixels); times > 1) scale(1 / std::sqrt(times));
  return width >= 1 && height >= 1;
}

HRESULT VekDrwFilterPlane::ComputeHardOcclusion(double pixelsPerUnit, VekBaseUnknown* view) {
  if (!candidates_ || !findsHidden || occlusionBox_.IsEmpty()) return E_FAIL;
  auto clamp = [](const Range& range, double low, double high) {
    // A range that does not meet the box of the candidates comes out with low above high. The size
    // is then negative and FitSize refuses it.
    return range.IsFinite() ? Range{std::max(low, range.low), std::min(high, range.high)} : Range{low, high};
  };
  const Range across = clamp(u, occlusionBox_.GetXMin(), occlusionBox_.GetXMax()),
              up = clamp(v, occlusionBox_.GetYMin(), occlusionBox_.GetYMax());
  double width = std::trunc((across.high - across.low) * pixelsPerUnit),
         height = std::trunc((up.high - up.low) * pixelsPerUnit);
  if (!FitSize(width, height, view)) return E_FAIL;

  Vek3DViewpoint_var viewpoint = new Vek3DViewpoint;
  viewpoint->SetParallelProjection();
  viewpoint->Set(GetOrigin(), GetNormal() * -1, GetSecondDirection());
  const double angle = viewpoint->GetAngle() * VekPI / 180, tolerance = VekGetDefaultTolerance().GetAngle();
  if (angle < tolerance || angle > VekPI / 2 - tolerance) return E_FAIL;
  // Half the height is seen under the angle, so a height of 100 at 45 degrees needs a focus of 50.
  // Angles near 0 or 90 degrees are refused above, as the tangent would be useless.
  const double focus = (up.high - up.low) / (2 * std::tan(angle));
  // The target lies at the greatest w of the candidates and the eye stands in front of it by the
  // focus, so that no candidate is behind the eye.
  const VekMathPoint target =
      Eval((across.low + across.high) / 2, (up.low + up.high) / 2) + GetNormal() * occlusionBox_.GetZMax();
  viewpoint->SetOrigin(target + GetNormal() * focus);
  viewpoint->SetFocus(static_cast<float>(focus));

  viewpoint->AddRep(candidates_);
  VekListPtrVekRepPath paths;
  VekComputeHardOcclusion computer(*viewpoint, paths);
  computer.SetSize(static_cast<int>(width), static_cast<int>(height));
  computer.Compute();
  viewpoint->RemoveRep(candidates_);
  // Cleared only after the computation, so that an early return or a thrown error leaves the
  // former answers whole.
  visible_.clear();
  constexpr int kElement = 3;  // below the root, the group of the viewpoint and the candidates
  for (VekRepPath* path : paths) {
    visible_.insert(path->GetRep(kElement));
    delete path;
  }
  return S_OK;
}

// Asks for a successful ComputeHardOcclusion after the last candidate was added; until then a new
// candidate reads as kHidden.
int VekDrwFilterPlane::GetOcclusionStatus(VekRep* element) const {
  if (!element || !findsHidden || !candidateSet_.count(element)) return Status::kUndecided;
  return visible_.count(element) ? Status::kIn : Status::kHidden;
}
