/*
 * Gathers what a view's parameters ask of its generation into one ViewRequest. ReadViewRequest is
 * the full way: ReadViewWithoutBreakouts fills in modes, section, detail, breaks and 3D operators,
 * then the breakouts are added. The detail has to be read before the mother view is looked up,
 * since only a quick detail has one to follow. The readers return no error codes: what can't be
 * read stays empty or at its default. Regions, section profiles and breaks also answer geometric
 * questions about what they hold.
 */
#include "interfaces/view_request.h"

#include <algorithm>
#include <memory>

#include "interfaces/generated_view.h"
#include "interfaces/operator_place.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/math/polygons.h"
#include "platform/sketch/planes.h"

// ---- Regions ----

bool ViewRegion::Keeps(const VekMathPoint2D& point) const {
  // An empty region restricts nothing, whichever side is meant to stay. A profile that could not
  // be read therefore hides no point.
  if (IsEmpty()) return true;
  const bool isInside = IsCircle() ? point.DistanceTo(center) <= radius : VekIsInPolygon(point, corners);
  // The border of a circle counts as inside. With radius 10 and the outside staying, a point at
  // distance 10 is inside, so true is compared with false and the point goes.
  return isInside == (stays == kInside);
}

namespace {

// `element` is null for the side that ReadRegion adds to close an open profile.
struct Side {
  VekMathPoint2D start, end;
  VekI2DWFGeometry_var element;
};

// Compares each coordinate by itself: with tolerance 0.1, (0, 0) and (0.09, 0.09) coincide
// although they are about 0.127 apart.
bool Coincide(const VekMathPoint2D& a, const VekMathPoint2D& b, double tolerance) {
  return std::abs(a.GetX() - b.GetX()) < tolerance && std::abs(a.GetY() - b.GetY()) < tolerance;
}

// Turns the sides round that were drawn backwards. False when two neighbours do not meet.
bool PutInARow(std::vector<Side>& sides, double tolerance) {
  auto touches = [&](const VekMathPoint2D& point, const Side& side) {
    return Coincide(point, side.start, tolerance) || Coincide(point, side.end, tolerance);
  };
  // Written as i + 1 < size because size - 1 would wrap round for an empty list.
  for (std::size_t i = 0; i + 1 < sides.size(); ++i) {
    Side &side = sides[i], &next = sides[i + 1];
    // Only the first side may still be turned here; later ones were settled by their predecessor.
    // If (4,0)-(0,0) is followed by (4,0)-(4,3), the end (0,0) touches nothing, so the first side
    // becomes (0,0)-(4,0).
    if (i == 0 && !touches(side.end, next)) std::swap(side.start, side.end);
    if (!touches(side.end, next)) return false;
    if (!Coincide(side.end, next.start, tolerance)) std::swap(next.start, next.end);
  }
  return true;
}

}  // namespace

// Fills `corners` only once all curves have passed, so a profile that fails halfway leaves none
// behind. The plane is set earlier and stays even then.
ViewRegion ReadRegion(const VekISketch_var& profile, ViewRegion::Side stays) {
  ViewRegion region;
  region.stays = stays;
  const std::optional<VekMathPlane> plane = VekGetSketchPlane(profile);
  if (!plane) return region;
  region.plane = *plane;

  VekListValVekI2DWFGeometry_var curves;
  profile->GetComponents("VekI2DCurve", curves);
  std::vector<Side> sides;
  for (const VekI2DWFGeometry_var& element : curves) {
    double start[2], end[2];
    VekI2DCircle_var circle = element;
    // A circle counts only when it is the sole curve; among others it fails the test for a line
    // below. `start` merely lends its room to the centre here.
    if (circle && curves.Size() == 1 && SUCCEEDED(circle->GetCenterAndRadius(start, &region.radius))) {
      region.center = {start[0], start[1]};
      region.elements = {element};
      return region;
    }
    VekI2DLine_var line = element;
    if (!line || FAILED(line->GetEndPoints(start, end))) return region;
    sides.push_back({{start[0], start[1]}, {end[0], end[1]}, element});
  }

  const double tolerance =
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekBoxTolerance, 0.0001, profile);
  if (sides.size() < 2 || !PutInARow(sides, tolerance)) return region;
  // Three lines (0,0)-(4,0)-(4,3)-(0,3) get a fourth side back to (0,0), so the region has four
  // corners and a null as its last element.
  if (!Coincide(sides.back().end, sides.front().start, tolerance))
    sides.push_back({sides.back().end, sides.front().start, nullptr});
  if (sides.size() < 3) return region;  // there and back again
  for (const Side& side : sides) {
    // Corner i is the start of the side drawn by element i, so both lists must grow together.
    region.corners.push_back(side.start);
    region.elements.push_back(side.element);
  }
  return region;
}

// ---- Sections ----

std::vector<VekMathPoint> SectionProfile::GetPoints() const {
  std::vector<VekMathPoint> points;
  // Each segment starts where the one before it ends, so three segments give four points. They are
  // the places before unfolding.
  for (const SectionSegment& segment : segments) {
    if (points.empty()) points.push_back(segment.start);
    points.push_back(segment.end);
  }
  return points;
}

// Also finds a segment by a line that was joined to it. A null line finds nothing, although
// segments may have no line. The pointer leads into `segments` and is valid only until that list
// changes.
const SectionSegment* SectionProfile::Find(VekBaseUnknown* line) const {
  auto isIt = [&](const VekI2DWFGeometry_var& known) { return vek::SameObject(known, line); };
  auto found = std::find_if(segments.begin(), segments.end(), [&](const SectionSegment& segment) {
    return line && (isIt(segment.line) || std::any_of(segment.runOn.begin(), segment.runOn.end(), isIt));
  });
  return found == segments.end() ? nullptr : &*found;
}

// Lines that are a result of the sketch belong to no profile.
static std::vector<VekI2DWFGeometry_var> ListLines(const VekISketch_var& sketch) {
  VekListValVekI2DWFGeometry_var all;
  if (sketch) sketch->GetComponents("VekI2DLine", all);
  std::vector<VekI2DWFGeometry_var> lines;
  for (const VekI2DWFGeometry_var& line : all)
    if (!VekI2DOutParameters_var(line)) lines.push_back(line);
  return lines;
}

// A bridge view begins at its origin.
static VekMathVector FindShiftOfBridge(const SectionProfile& profile) {
  // Needs `section` and at least one segment. With the plane's origin at (10,0,0) and the
  // profile's start at (4,0,0), the shift is (6,0,0).
  const VekIView_var owner = VekISpecObject_var(profile.section)->GetFather();
  const VekIGenerSpec_var parameters = owner ? owner->GetGenerSpec() : VekIGenerSpec_var();
  return parameters ? parameters->GetProjectionPlane().GetOrigin() - profile.segments.front().start
                    : VekMathVector();
}

// Where the profile doesn't bend, no piece ends.
static void JoinStraightOnes(std::vector<SectionSegment>& segments) {
  constexpr double kStraight = 1e-6;
  for (std::size_t i = 1; i < segments.size();) {
    SectionSegment &before = segments[i - 1], &next = segments[i];
    const VekMathVector way = before.end - before.start, on = next.end - next.start;
    // The cross product is measured against both lengths, so the limit bounds the sine of the
    // bend, whatever the size. The dot product keeps apart pieces that double back, which are
    // parallel too. Pieces without length have no direction and would pass as straight.
    if (!before.HasLength() || !next.HasLength() || way * on < 0 ||
        (way ^ on).Norm() > kStraight * way.Norm() * on.Norm()) {
      ++i;
      continue;
    }
    // `i` stays where it is, so the longer piece is compared with its new neighbour: 0-4, 4-7 and
    // 7-9 on one line become 0-9 with two lines in `runOn`. The line must be kept before the
    // erase, which invalidates `next`.
    before.end = next.end;
    before.runOn.push_back(next.line);
    segments.erase(segments.begin() + i);
  }
}

// Each segment is turned about its start, which lies where the one before it now ends.
static void Unfold(SectionProfile& profile) {
  const VekMathDirection axis = profile.plane.GetNormal();
  const bool turnsFirst =
      profile.unfolding == VekSectionBridge && (profile.version & SectionProfile::kCurrentTools);
  VekMathTransformation pushed;
  if (turnsFirst) pushed = VekMathTransformation(FindShiftOfBridge(profile));
  for (SectionSegment& segment : profile.segments) {
    // The first segment normally stays in place and keeps the common sight. Only a bridge with the
    // current tools turns it as well.
    if (&segment == &profile.segments.front() && !turnsFirst) continue;
    const double angle = profile.first.GetAngleTo(segment.end - segment.start, axis);
    const VekMathTransformation turn(-angle, segment.start, axis);
    // The inverse turn gives the direction in the model that becomes the common sight once the
    // segment is unfolded.
    segment.sight = turn.Inverse() * profile.sight;
    segment.unfolding = pushed * turn;
    // Adds how far the turn moved the segment's end, so that the next one joins on. For
    // (0,0)-(4,0)-(4,3)-(8,3), the second end goes to (7,0), a shift of (3,-3), and the third
    // segment then runs from (7,0) to (11,0).
    pushed = pushed * VekMathTransformation(turn * segment.end - segment.end);
  }
}

SectionProfile ReadSectionProfile(const VekISection_var& section) {
  SectionProfile profile;
  if (!section) return profile;
  profile.section = section;
  profile.type = section->GetType();
  profile.version = section->GetVersion();
  profile.spansModel = section->IsBoundingBoxDependent();
  if (const VekFields fields(section); fields.IsSet("SectionDepth"))
    profile.depth = fields.GetDouble("SectionDepth");

  int count = 0;
  VekMathPoint* array = nullptr;
  section->GetProfile3D(count, array, &profile.unfolding, &profile.sight, 1, &profile.first);
  // Takes over the array that GetProfile3D handed out, so every way out frees it.
  const std::unique_ptr<VekMathPoint[]> points(array);
  profile.plane = VekGetSketchPlane(section->GetSketch()).value_or(VekMathPlane());
  const std::vector<VekI2DWFGeometry_var> lines = ListLines(section->GetSketch());
  for (int i = 0; i + 1 < count; ++i) {
    SectionSegment& segment = profile.segments.emplace_back();
    segment.start = points[i];
    segment.end = points[i + 1];
    // Lines are matched to segments by their order in the sketch; a segment beyond the last line
    // keeps a null one.
    if (i < static_cast<int>(lines.size())) segment.line = lines[i];
    // A profile that isn't unfolded cuts with every second segment: of three, 0 and 2 cut and 1
    // only links them.
    segment.cuts = profile.IsUnfolded() || i % 2 == 0;
    segment.sight = profile.sight;
  }
  if (profile.IsUnfolded() && !profile.segments.empty()) {
    // Joining comes first, so that each straight stretch gets one turn and one sight. Unfold also
    // relies on the plane and first direction read above.
    JoinStraightOnes(profile.segments);
    Unfold(profile);
  }
  return profile;
}

// ---- Details, breakouts and breaks ----

static DetailRequest ReadDetail(const VekIDetail_var& detail) {
  // IsClipping answers by HRESULT, and S_FALSE is a success code too, so only a comparison with
  // S_OK tells a yes.
  return {detail, ReadRegion(detail->GetSketch(), ViewRegion::kInside), detail->IsClipping() == S_OK,
          detail->IsQuickDetail() != 0};
}

// The region keeps the outside, the reverse of a detail: points within the profile are those it
// doesn't keep.
static BreakoutRequest ReadBreakout(const VekIDftGenBreakOut_var& breakout) {
  BreakoutRequest request{breakout, {}, {}};
  request.region = ReadRegion(FindProfile(breakout), ViewRegion::kOutside);
  breakout->GetDirection(&request.direction);
  return request;
}

// Of curves that follow each other; empty when one has no ends.
static std::vector<VekMathPoint2D> ReadChain(const VekListValVekISpecObject_var* curves) {
  // Takes the curves in the direction they were drawn, and turns none round. Only the first start
  // is used, so two curves give three points.
  std::vector<VekMathPoint2D> points;
  if (!curves) return points;
  for (const VekISpecObject_var& element : *curves) {
    VekI2DCurve_var curve = element;
    double start[2], end[2];
    if (!curve || FAILED(curve->GetEndPoints(start, end))) return {};
    if (points.empty()) points.emplace_back(start[0], start[1]);
    points.emplace_back(end[0], end[1]);
  }
  return points;
}

BreaksRequest ReadBreaks(const VekIDrwBreakView_var& breakView) {
  BreaksRequest request;
  if (!breakView) return request;
  request.breakView = breakView;
  request.direction = breakView->GetDirection();
  VekIUnknownList_var list;
  unsigned count = 0;
  if (FAILED(breakView->GetBreakLines(0, list.Receive())) || !list) return request;
  list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    ViewBreak& band = request.breaks.emplace_back();
    VekListValVekISpecObject_var *first = nullptr, *second = nullptr;
    list->Item(i, VekIDrwBrokenLines::ClassId(), band.lines.ReceiveAny());
    if (band.lines) {
      band.lines->GetSketchElements(&first, &second);
      band.lines->GetGapSize(&band.gap);
    }
    const std::unique_ptr<VekListValVekISpecObject_var> ownedFirst(first), ownedSecond(second);
    band.first = ReadChain(first);
    band.second = ReadChain(second);
    // One band without both chains drops all of them, so whoever reads `breaks` may call front()
    // on each chain. The loop must end here, because `band` refers into the cleared list.
    if (!band.first.empty() && !band.second.empty()) continue;
    request.breaks.clear();
    break;
  }
  return request;
}

bool BreaksRequest::LeavesNothing(double low, double high, double tolerance) const {
  const auto place = [&](const VekMathPoint2D& point) { return (point - VekMathPoint2D()) * direction; };
  std::vector<std::pair<double, double>> bands;
  // The braces make minmax return values; with two plain arguments it would return references to
  // temporaries. The two lines of a band may come in either order.
  for (const ViewBreak& band : breaks)
    bands.push_back(std::minmax({place(band.first.front()), place(band.second.front())}));
  std::sort(bands.begin(), bands.end());
  for (const auto& [start, end] : bands) {
    if (start > low + tolerance) return false;
    // `low` moves up to where the bands have covered so far; max stops a band within another from
    // pulling it back. From 0 to 10, bands -1 to 4 and 3 to 11 leave nothing, but if the second
    // began at 5, the gap after 4 would remain.
    low = std::max(low, end);
  }
  return low > high - tolerance;
}

// ---- The view ----

int ReadGenerationVersion(const VekIView_var& view) {
  VekIDftGenVersion_var versioned = FindViewFeature(view);
  int version = 0;
  // A view without a version and a call that failed give the same answer, never the 0 set above.
  const bool isKnown = versioned && SUCCEEDED(versioned->GetGenVersion(&version));
  return isKnown ? version : ViewRequest::kUnknownVersion;
}

// A quick detail shows a spot of its mother view, opened as that one is, also where it has to be computed.
static VekIGenerSpec_var FindOpenedMother(const ViewRequest& request) {
  const bool isQuick = request.detail && request.detail->isQuick;
  const VekIView_var mother = isQuick ? request.detail->detail->GetCalloutView() : VekIView_var();
  return mother ? mother->GetGenerSpec() : VekIGenerSpec_var();
}

static bool IsSwitchedOff(const VekIDftGenBox3D_var& box) {
  constexpr int kSwitchedOff = 1;
  int type = 0, mode = 0;
  // An operator that is no box gives a null handle and counts as switched on, as does a box whose
  // mode can't be read.
  return box && SUCCEEDED(box->GetClippingTypeAndMode(type, mode)) && mode == kSwitchedOff;
}

VekListValVekISpecObject_var ListUsed3DOperators(VekIGenerSpec& parameters) {
  VekListValVekISpecObject_var used;
  for (const VekISpecObject_var& each : parameters.Get3DOperators())
    if (!IsSwitchedOff(each)) used.Append(each);
  return used;
}

ViewRequest ReadViewWithoutBreakouts(const VekIView_var& view) {
  ViewRequest request;
  // Read before the parameters are tested, so a view without them still reports its version.
  request.version = ReadGenerationVersion(view);
  VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  if (!parameters) return request;
  request.plane = parameters->GetProjectionPlane();
  request.hiddenLines = parameters->GetHiddenLinesMode();
  request.wires = parameters->GetWireframeMode();
  request.showsPoints = parameters->Get3DPointsExtraction() != 0;
  parameters->GetGenerationMode(&request.mode);
  parameters->GetFilletRepresentation(&request.fillets);
  parameters->GetShadedBackgroundForExact(&request.hasShadedBackground);
  parameters->GetPolyhedralDataIntegrationInExact(&request.mixesMeshes);

  if (VekISection_var section = parameters->GetSection()) request.section = ReadSectionProfile(section);
  if (VekIDetail_var detail = parameters->GetDetail()) request.detail = ReadDetail(detail);
  if (VekIDrwBreakView_var breaks = parameters->GetBreakView()) request.breaks = ReadBreaks(breaks);
  const VekIGenerSpec_var mother = FindOpenedMother(request);
  // Asks for all operators of the view's own, switched off or not: a quick detail whose only box
  // is off ends up with none, and doesn't take its mother's.
  const bool followsMother = mother && !parameters->Get3DOperators().Size();
  request.operators3D = ListUsed3DOperators(followsMother ? *mother : *parameters);
  return request;
}

ViewRequest ReadViewRequest(const VekIView_var& view) {
  ViewRequest request = ReadViewWithoutBreakouts(view);
  // Breakouts add up, the view's own first and then its mother's, whereas the mother's 3D
  // operators only stand in when the view has none.
  for (const VekIGenerSpec_var& opened :
       {view ? view->GetGenerSpec() : VekIGenerSpec_var(), FindOpenedMother(request)})
    if (opened)
      for (const VekISpecObject_var& breakout : opened->GetBreakouts())
        request.breakouts.push_back(ReadBreakout(breakout));
  return request;
}
