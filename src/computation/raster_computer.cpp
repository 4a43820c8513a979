#include "computation/raster_computer.h"

#include <cmath>
#include <numbers>

#include "computation/body_record.h"
#include "computation/contours.h"
#include "links/process_manager.h"
#include "loading/element_filter.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/tolerances.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "startup/view_errors.h"
#include "visualisation/zig_zags.h"

VEK_EXTENSION(VekDrwHRVComputer, VekStandalone, VekNull)

VekDrwHRVComputer::VekDrwHRVComputer() = default;
VekDrwHRVComputer::~VekDrwHRVComputer() {
  Clean();
}

// ---- Set-up ----

HRESULT VekDrwHRVComputer::Init(VekBaseUnknown* view, const ViewRequest& request, bool wires, bool points) {
  if (FAILED(VekDrwComputer::Init(view, request))) return E_FAIL;
  ReadLooks();
  tolerance_ = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.02, feature_);
  parameters_->GetExtractionMode("GenSmoothEdges", &drawsSmoothEdges_);
  parameters_->GetExtractionMode(VekIDrwPattern::ClassName(), &generatesPatterns_);
  parameters_->Get3DPointsSymbol(&pointSymbol_);
  drawsCustomPointsOnly_ = !Switch::DRWK1IDisableFilterPoints &&
                           (Switch::DRWFilterPoints || VekISpecObject_var(view_)->GetAttribute("ColorTable"));

  engine_ = std::make_unique<VekHRVComputer>();
  engine_->SetOutputContext(TakeStretch, 0, 0, this);
  engine_->SetOutputContextForPoints(TakePoint, 0, this);
  engine_->SetOutputOrigin(request_.plane.GetOrigin());
  engine_->SetKeepWireframe(wires);
  engine_->SetKeepPoints(points);
  SetUpTiles();
  filter_ = std::make_unique<VekDrwFilter>(view_, request_);
  filter_->InitProjectedBoxFilter(wires, points);
  return S_OK;
}

void VekDrwHRVComputer::ReadLooks() {
  VekDftGVSToolbox::GetUseGVSSetting(view_, dressup_.usesStyle);
  if (MayRasterFollowStyle() || !dressup_.usesStyle) ReadDressup();
  if (MayRasterFollowStyle()) {
    for (LineDressup* line : {&dressup_.vivid, &dressup_.hidden, &dressup_.section, &dressup_.skinSection,
                              &dressup_.breakout, &dressup_.clipping3D, &dressup_.solidSection})
      line->lineType = GetLineTypeOfStyle(line->lineType);
  } else {
    dressup_.usesStyle = false;
  }
  VekIDftStandard_var standard;
  if (!dressup_.usesStyle && SUCCEEDED(VekDftStandardToolbox::GetCurrentStandard(
                                 view_, VekIDftStandard::ClassId(), standard.ReceiveAny())))
    standard->GetInteger("View.Generation.ThicknessIndex", dressup_.vivid.thickness);
}

// Levels of detail above the usual one draw the same image finer, tile by tile.
void VekDrwHRVComputer::SetUpTiles() {
  int level = 0;
  parameters_->GetApproximateLevelOfDetail(&level);
  if (level <= kUsualLevel) return;
  const int steps = level - kUsualLevel + 1, quick = Switch::DRW_APPROXIMATE_QUICK_TILING.Integer(-1);
  const bool isQuick = quick >= 0 && quick < steps;
  engine_->SetTiledHRVMode(isQuick ? steps - quick : 1);
  engine_->SetMaxTileDichotomyLevel(isQuick ? quick + 1 : steps);
}

HRESULT VekDrwHRVComputer::Add(const HlrBodyInput& input) {
  if (!engine_ || !input.solid) return E_INVALIDARG;
  auto* rep = dynamic_cast<Vek3DRep*>(input.solid->Rep.Get());
  if (!rep) return S_OK;
  Vek3DBagRep* bag = filter_->Place(*rep, input.placement);
  if (!bag) return S_OK;
  // What stands whole before a cut face bounds it, seen or not.
  using Solid = VekDrwSolStruct;
  constexpr unsigned kWhole =
      Solid::kUncutInSections | Solid::kUncutInSections2 | Solid::kExcluded | Solid::kNoBreakouts;
  const bool mayCoverCuts = request_.CutsBodies() && generatesPatterns_ && input.solid->Flags & kWhole;
  engine_->AddBody(bag, input.hiddenLines || mayCoverCuts);
  drawsHiddenLines_ |= input.hiddenLines != 0;
  bodies_.push_back({input.solid, input.owner, input.placement, bag, input.hiddenLines != 0});
  return S_OK;
}

HRESULT VekDrwHRVComputer::Clean() {
  for (const Body& body : bodies_) body.bag->Destroy();
  bodies_.clear();
  stabilizers_.clear();
  slices_.clear();
  steps_.reset();
  cutter_.reset();
  engine_.reset();
  filter_.reset();
  return S_OK;
}

// ---- Slices ----

void VekDrwHRVComputer::Compute() {
  auto fail = [&](const char* key) { VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), key)); };
  if (!engine_) fail("UnspecifiedViewError");
  if (bodies_.empty()) fail("NoElementToProject");
  VekDftGenProcessMgrServices::SetNextTask(view_, "HLR", "Step 3/5", nullptr);
  engine_->SetOcclusion(drawsHiddenLines_ || request_.CutsBodies() ? 0 : 1);
  DrawSlices();
}

void VekDrwHRVComputer::Warn(const char* key) const {
  VekDrwViewUpdateError_var warning = new VekDrwViewUpdateError(key, "VekMessageForViewUpdate");
  warning->SetInformationOnErrorType(VekErrorWarning);
  VekIDftGenUpdateErrorLog_var(feature_)->AddError(warning);
}

void VekDrwHRVComputer::DrawSlices() {
  VekMathBox model;
  for (std::size_t i = 1; i <= bodies_.size(); ++i) model.AddBox(engine_->GetBox(static_cast<int>(i)));
  // One that is drawn wrongly leaves the others out, too.
  if (std::any_of(request_.breakouts.begin(), request_.breakouts.end(),
                  [](const BreakoutRequest& breakout) { return breakout.region.IsEmpty(); })) {
    request_.breakouts.clear();
    Warn("BreakoutApproximateError");
  }
  slices_ = ListSlices(request_, view_, model);
  if (request_.section && request_.section->segments.size() > 1 &&
      request_.section->type != VekSectionFacesOnly)
    steps_.emplace(*request_.section, request_.plane);
  boxSides_ = ListBoxSides(request_.operators3D, model);
  FindWhatIsBefore(slices_);
  VekMathBox2D seen;
  for (const VekDrwHRVSlice& slice : slices_) seen.AddBox(FindExtent(slice));
  if (seen.IsEmpty()) return;
  const double cell = ChooseCell(seen);
  tolerance_ = std::min(tolerance_, cell);  // of tiny parts
  for (const VekDrwHRVSlice& slice : slices_) {
    try {
      DrawSlice(slice, cell);
    } catch (const VekErrorPtr<VekMathInNoMoreMemory>&) {
      if (slices_.size() == 1) throw;
      Warn("IncompleteSectionWarning");
      break;
    }
  }
  SnapWalls(cell);
  OutlineSteps();
  UniteWalls(cell);
  for (const Wall& wall : walls_) NoteEnds(wall.line);
  for (const Wall& wall : walls_) DrawWall(wall, 2 * cell);
  DrawWhatLiesOnBorders();
  FillFaces();
}

void VekDrwHRVComputer::DrawSlice(const VekDrwHRVSlice& slice, double cell) {
  const VekMathBox2D seen = FindExtent(slice);
  if (seen.IsEmpty()) return;
  slice_ = &slice;
  cutter_ = std::make_unique<LineCutter>(slice.regions, request_.plane);
  if (request_.section && request_.section->IsUnfolded()) FindWhatIsBefore({&slice, 1});
  faceEdges_.clear();
  SetUpAreas(slice);
  SetUpImage(slice, seen, cell);
  engine_->Compute();
  if (!request_.CutsBodies()) return;
  const RasterCuts cuts(*engine_, request_, slices_, slice, cell,
                        [&](const VekDrwHRVSlice& cut, int body) { return FindCut(cut, bodies_[body - 1]); });
  AddWalls(cuts, seen, cell);
  for (BorderEdge& each : onBorders_)
    if (each.edge.slice == slice_ && !each.isHidden)
      each.gaps = cuts.FindGaps(each.edge.line.front(), each.edge.line.back());
  // A breakout within the material has no edge.
  if (generatesPatterns_ && (slice.kind != VekDrwHRVSlice::kUncut || !faceEdges_.empty())) AddFaces(cuts);
}

void VekDrwHRVComputer::AddFaces(const RasterCuts& cuts) {
  std::vector<PlanarRegion> faces = cuts.FindFaces(faceEdges_);
  for (const PlanarRegion& face : faces) {
    if (!steps_) break;
    const VekMathPoint2D inside = AreaPositionPointFace(face);
    auto add = [&](const Points& contour) {
      for (std::size_t i = 0; i < contour.size(); ++i)
        steps_->AddEdge(&bodies_[face.kind - 1], inside, contour[i], contour[(i + 1) % contour.size()]);
    };
    add(face.outline);
    std::for_each(face.holes.begin(), face.holes.end(), add);
  }
  std::move(faces.begin(), faces.end(), std::back_inserter(faces_));
}

// Where hatching ends on one side of a step, the body has an outline.
void VekDrwHRVComputer::OutlineSteps() {
  if (!steps_ || !generatesPatterns_) return;
  std::vector<Wall> walls;
  for (const Wall& wall : std::exchange(walls_, {})) {
    const std::vector<SectionSteps::Piece> pieces = steps_->Split(wall.line.front(), wall.line.back());
    if (pieces.empty()) walls.push_back(wall);
    for (const SectionSteps::Piece& piece : pieces) {
      Wall& part = walls.emplace_back(wall);
      part.line = {piece.from, piece.to};
      if (piece.goesOn) continue;
      part.look = dressup_.usesStyle ? dressup_.solidSection : dressup_.vivid;
      part.source.drawnBy = nullptr;  // what the user changes of the step leaves it alone
    }
  }
  walls_ = std::move(walls);
}

// In the place where the view shows it.
VekMathBox2D VekDrwHRVComputer::FindExtent(const VekDrwHRVSlice& slice) const {
  VekMathBox2D extent;
  for (std::size_t i = 1; i <= bodies_.size(); ++i) {
    const VekMathBox& box = engine_->GetBox(static_cast<int>(i));
    for (int corner = 0; corner < 8 && !box.IsEmpty(); ++corner) {
      double x = 0, y = 0;
      request_.plane.Project(slice.toView * box.GetCorner(corner), x, y);
      extent.AddPoint({x, y});
    }
  }
  for (const ViewRegion& region : slice.regions) {
    VekMathBox2D reached;
    for (const VekMathPoint2D& point : TraceRegion(region)) reached.AddPoint(point);
    if (region.stays == ViewRegion::kInside) extent.SetToIntersection(reached);
  }
  return extent;
}

// Each level of detail has four times the cells of the one before.
double VekDrwHRVComputer::ChooseCell(const VekMathBox2D& seen) const {
  constexpr double kLongest = 64;
  constexpr int kCellsOfLevel0 = 1 << 14;
  int level = 0, mostColumns = 0, mostRows = 0;
  parameters_->GetApproximateLevelOfDetail(&level);
  if (level < 1) level = kUsualLevel;
  const double cells = kCellsOfLevel0 * std::pow(4, std::min(level, kUsualLevel));
  const double longer = std::max({seen.GetXMax() - seen.GetXMin(), seen.GetYMax() - seen.GetYMin(), 1e-3});
  const double width = std::max(seen.GetXMax() - seen.GetXMin(), longer / kLongest);
  const double height = std::max(seen.GetYMax() - seen.GetYMin(), longer / kLongest);
  GetMaxPBufferSize(&mostColumns, &mostRows);
  return std::max(std::sqrt(width * height / cells),
                  longer / (std::min(mostColumns, mostRows) - 2 * kMargin));
}

// The eye looks at the middle of what is to be seen. Around it there is some room, so that lines at the
// border are judged from both sides.
void VekDrwHRVComputer::SetUpImage(const VekDrwHRVSlice& slice, const VekMathBox2D& seen, double cell) {
  constexpr double kHalfSight = std::numbers::pi / 12;
  const int columns = static_cast<int>(std::ceil((seen.GetXMax() - seen.GetXMin()) / cell)) + 2 * kMargin;
  const int rows = static_cast<int>(std::ceil((seen.GetYMax() - seen.GetYMin()) / cell)) + 2 * kMargin;
  engine_->SetSupport(new VekSupport(columns, rows));
  const VekMathTransformation toModel = slice.toView.Inverse();
  const VekMathPlane plane = toModel * request_.plane;
  const VekMathPoint target =
      plane.Eval((seen.GetXMin() + seen.GetXMax()) / 2, (seen.GetYMin() + seen.GetYMax()) / 2);
  const double distance = cell * std::max(columns, rows) / (2 * std::tan(kHalfSight));
  engine_->SetViewParameters(target + plane.GetNormal() * distance, target, 0);
  engine_->SetUpVector(plane.GetSecondDirection());
}

// ---- What is cut away ----

int VekDrwHRVComputer::AddArea(const VekMathPlane& side, const VekMathTransformation& toModel) {
  const VekMathPlane plane = toModel * side;
  VekMathAxis axis;
  axis.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  return engine_->AddPlanarClippingArea(axis, VekMathInfinite, VekMathInfinite, 0);
}

void VekDrwHRVComputer::FindWhatIsBefore(std::span<const VekDrwHRVSlice> slices) {
  for (Body& body : bodies_) body.isBefore = IsBeforeSection(slices, request_.plane, *body.solid, *body.bag);
}

const VekMathPlane* VekDrwHRVComputer::FindCut(const VekDrwHRVSlice& slice, const Body& body) {
  return body.isBefore ? &slice.cut : slice.FindCut(*body.solid);
}

int VekDrwHRVComputer::AddCut(const VekDrwHRVSlice& slice, const VekMathPlane& cut) {
  std::vector<int> spared;
  for (std::size_t i = 0; i < bodies_.size(); ++i)
    if (FindCut(slice, bodies_[i]) != &cut) spared.push_back(static_cast<int>(i) + 1);
  if (spared.size() == bodies_.size()) return 0;
  const int area = AddArea(cut, slice.toView.Inverse());
  for (int body : spared) engine_->SpareBody(area, body);
  return area;
}

// Nothing but its cut face is shown: edges between two areas count as those of the first.
void VekDrwHRVComputer::SetUpAreasOfSectionCut(const VekDrwHRVSlice& slice) {
  engine_->CutTouchedFaces(AddCut(slice, slice.cut));
  for (const VekMathPlane& side : boxSides_) ends_.insert(AddArea(side, {}));
}

void VekDrwHRVComputer::SetUpAreas(const VekDrwHRVSlice& slice) {
  constexpr double kEdgeOn = 1e-4;
  engine_->RemovePlanarClippingArea();
  limits_.clear();
  ends_.clear();
  if (slice.kind == VekDrwHRVSlice::kSectionCut) return SetUpAreasOfSectionCut(slice);
  const auto isLimit = [&](const VekMathPlane& side) {
    const double facesEye = (slice.toView * side.GetNormal()) * request_.plane.GetNormal();
    return dressup_.clipping3D.lineType != kZigZagLine || std::abs(facesEye) < kEdgeOn;
  };
  // The edge between two sides counts as one of the first.
  std::stable_partition(boxSides_.begin(), boxSides_.end(), isLimit);
  for (const VekMathPlane& side : boxSides_) {
    const int area = AddArea(side, {});
    if (isLimit(side)) limits_.insert(area);
  }
  if (slice.kind == VekDrwHRVSlice::kUncut) return;
  AddCut(slice, slice.cut);
  if (slice.section) AddCut(slice, *slice.section);
  if (!slice.end) return;
  const int end = AddArea(*slice.end, slice.toView.Inverse());
  ends_.insert(end);
  // What stays whole ends there all the same.
  for (std::size_t i = 0; i < bodies_.size(); ++i)
    if (bodies_[i].solid->Inhibits(VekDftGenSection)) engine_->SpareBody(end, static_cast<int>(i) + 1);
}

// ---- What is to be seen of the cuts ----

// A circle has one, traced so finely that each chord lies on it.
static std::vector<std::vector<VekMathPoint2D>> ListSides(const ViewRegion& region) {
  constexpr double kSag = 0.0005;
  const double chords = region.IsCircle() ? VekPI / std::acos(1 - std::min(0.5, kSag / region.radius)) : 0;
  std::vector<VekMathPoint2D> border = TraceRegion(region, static_cast<int>(std::ceil(chords)));
  border.push_back(border.front());
  if (region.IsCircle()) return {border};
  std::vector<std::vector<VekMathPoint2D>> sides;
  for (std::size_t i = 1; i < border.size(); ++i) sides.push_back({border[i - 1], border[i]});
  return sides;
}

// Whichever way they run.
static bool AreSame(const std::vector<VekMathPoint2D>& side, const std::vector<VekMathPoint2D>& other) {
  constexpr double kNear = 1e-6;
  auto joins = [&](const VekMathPoint2D& start, const VekMathPoint2D& end) {
    return side.front().DistanceTo(start) < kNear && side.back().DistanceTo(end) < kNear;
  };
  return side.size() == other.size() &&
         (joins(other.front(), other.back()) || joins(other.back(), other.front()));
}

void VekDrwHRVComputer::NoteEnds(const Points& line) {
  seenLines_.push_back(line);
  lineEnds_.push_back({line.front(), line[1]});
  lineEnds_.push_back({line.back(), line[line.size() - 2]});
}

// All lines at which a slice may end, with what looks like that. They may reach far beyond what is seen.
void VekDrwHRVComputer::AddWalls(const RasterCuts& cuts, VekMathBox2D seen, double cell) {
  seen.Inflate(kMargin * cell);
  ViewRegion frame;
  frame.plane = request_.plane;
  frame.corners = {
      seen.GetLow(), {seen.GetXMax(), seen.GetYMin()}, seen.GetHigh(), {seen.GetXMin(), seen.GetYMax()}};
  std::vector<ViewRegion> regions = slice_->regions;
  regions.push_back(frame);
  const LineCutter cutter(regions, request_.plane);
  std::vector<Points> known;  // neighbours share a side
  for (const VekDrwHRVSlice& slice : slices_) {
    if (slice.kind == VekDrwHRVSlice::kUncut) continue;
    const bool isBreakout = slice.kind == VekDrwHRVSlice::kBreakout;
    const ViewRegion& region = slice.regions.front();
    for (const Points& side : ListSides(region)) {
      if (std::any_of(known.begin(), known.end(), [&](const Points& other) { return AreSame(side, other); }))
        continue;
      for (const Points& part : cutter.Cut(side)) {
        for (const RasterCuts::Wall& wall : cuts.FindWalls(part))
          walls_.push_back({wall.line,
                            slice_,
                            {wall.body, 0, slice.source, isBreakout},
                            0,
                            isBreakout ? dressup_.breakout : dressup_.section,
                            region.IsCircle() ? &region : nullptr});
        crossings_.insert(crossings_.end(), {part.front(), part.back()});
      }
      known.push_back(side);
    }
  }
}

// A wall ends where an edge or another border crosses it: cells tell that only roughly. Straight ones stay in
// their line, or the steps of a section would not be known again.
void VekDrwHRVComputer::SnapWalls(double cell) {
  const double near = 2 * cell;
  for (Wall& wall : walls_) {
    const VekMathPoint2D start = wall.line.front();
    const VekMathVector2D along = VekMathDirection2D(wall.line.back() - start);
    const bool isStraight = wall.line.size() == 2;
    for (VekMathPoint2D* end : {&wall.line.front(), &wall.line.back()}) {
      const auto crossing = std::min_element(crossings_.begin(), crossings_.end(),
                                             [&](const VekMathPoint2D& a, const VekMathPoint2D& b) {
                                               return a.DistanceTo(*end) < b.DistanceTo(*end);
                                             });
      if (crossing == crossings_.end() || crossing->DistanceTo(*end) >= near) continue;
      *end = isStraight ? start + along * ((*crossing - start) * along) : *crossing;
    }
  }
}

// Adds a line that goes on where this one ends, or lies on it. Those on a circle run the same way.
static bool UniteStraight(std::vector<VekMathPoint2D>& line, const std::vector<VekMathPoint2D>& next,
                          double near) {
  constexpr double kParallel = 1e-4;
  const VekMathPoint2D start = line.front();
  const VekMathVector2D along = VekMathDirection2D(line.back() - start), way = next.back() - next.front();
  auto isBeside = [&](const VekMathPoint2D& point) { return std::abs((point - start) ^ along) > near; };
  if (std::abs(along ^ way) > kParallel * way.Norm() || std::any_of(line.begin(), line.end(), isBeside) ||
      std::any_of(next.begin(), next.end(), isBeside))
    return false;
  const double end = (line.back() - start) * along, first = (next.front() - start) * along,
               last = (next.back() - start) * along, low = std::min(first, last),
               high = std::max(first, last);
  if (high < -near || low > end + near) return false;
  auto at = [&](double place) { return start + along * place; };
  line = {at(std::min(low, 0.0)), at(std::max(high, end))};
  return true;
}
static bool UniteOnCircle(std::vector<VekMathPoint2D>& line, std::vector<VekMathPoint2D> next, double near) {
  auto touch = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) { return a.DistanceTo(b) < near; };
  if (touch(next.back(), line.front()) && !touch(line.back(), next.front())) std::swap(line, next);
  if (!touch(line.back(), next.front())) return false;
  line.insert(line.end(), next.begin() + 1, next.end());
  if (touch(line.front(), line.back())) line.back() = line.front();
  return true;
}

// Slices, and bodies, share one where it goes on: it has one zig-zag, as in exact views.
void VekDrwHRVComputer::UniteWalls(double cell) {
  const double near = 2 * cell;
  for (std::size_t i = 0; i < walls_.size(); ++i)
    for (std::size_t k = i + 1; k < walls_.size();) {
      Wall &wall = walls_[i], &next = walls_[k];
      if (wall.circle == next.circle && wall.look.lineType == next.look.lineType &&
          wall.look.thickness == next.look.thickness &&
          (wall.circle ? UniteOnCircle(wall.line, next.line, near)
                       : UniteStraight(wall.line, next.line, near))) {
        walls_.erase(walls_.begin() + k);
        k = i + 1;
      } else {
        ++k;
      }
    }
}

void VekDrwHRVComputer::DrawWall(const Wall& wall, double near) {
  const double scale = VekGetScaleOnPaper(view_);
  slice_ = wall.slice;
  LineDressup look = wall.look;
  Points line = wall.line;
  if (look.lineType == kZigZagLine && wall.circle) {
    auto turn = [&](const VekMathPoint2D& point) {
      return std::atan2(point.GetY() - wall.circle->center.GetY(), point.GetX() - wall.circle->center.GetX());
    };
    line =
        TraceZigZag(wall.circle->center, wall.circle->radius, turn(line.front()), turn(line.back()), scale);
    look.lineType = kSolidLine;  // only straight lines are kept with a zig-zag of their own
  } else if (look.lineType == kZigZagLine) {
    for (const BorderPiece& piece :
         PlaceKinks(line.front(), line.back(), lineEnds_, seenLines_, near, scale)) {
      look.lineType = piece.isZigZag ? kZigZagLine : kSolidLine;
      if (piece.isZigZag) zigZags_.Add(piece.from, piece.to, scale);
      StoreLine({piece.from, piece.to}, false, wall.tag, wall.source, look);
    }
    return;
  }
  StoreLine(line, false, wall.tag, wall.source, look);
}

// Just beside a bore, say, the material begins at its edge and ends in the wall. Both slices at a border may
// have an edge there.
void VekDrwHRVComputer::DrawWhatLiesOnBorders() {
  constexpr double kNear = 0.002;
  std::vector<Points> drawn = steps_ ? steps_->ListCutThrough() : std::vector<Points>();
  for (const Wall& wall : walls_) {
    const bool isStep = wall.source.drawnBy && !wall.source.isCut;  // a thin line
    if (!wall.circle && !isStep) drawn.push_back(wall.line);
  }
  for (const auto& [edge, isHidden, gaps] : onBorders_) {
    const VekMathPoint2D &from = edge.line.front(), &to = edge.line.back();
    const double length = from.DistanceTo(to);
    const VekMathVector2D along = VekMathDirection2D(to - from);
    std::vector<RasterCuts::Span> left = gaps;
    for (const Points& line : drawn) {
      const VekMathPoint2D &start = line.front(), &end = line.back();
      const VekMathVector2D way = VekMathDirection2D(end - start);
      if (std::abs((from - start) ^ way) > kNear || std::abs((to - start) ^ way) > kNear) continue;
      left.push_back({std::min((start - from) * along, (end - from) * along),
                      std::max((start - from) * along, (end - from) * along)});
    }
    left.push_back({length, length});
    std::sort(left.begin(), left.end(), [](const auto& a, const auto& b) { return a.from < b.from; });
    slice_ = edge.slice;
    double at = 0;
    for (const RasterCuts::Span& span : left) {
      const double next = std::min(span.from, length);  // what lies beyond covers nothing
      if (next > at + kNear) {
        const Points part{from + along * at, from + along * next};
        StoreLine(part, false, edge.tag, edge.source, edge.look);
        if (!isHidden) drawn.push_back(part);
      }
      at = std::max(at, span.to);
    }
  }
}

// Body by body, as exact views do: who comes first gets the first pattern.
void VekDrwHRVComputer::FillFaces() {
  std::stable_sort(faces_.begin(), faces_.end(),
                   [](const PlanarRegion& a, const PlanarRegion& b) { return a.kind < b.kind; });
  for (PlanarRegion& face : faces_) {
    const Body& body = bodies_[face.kind - 1];
    VekIDftLinkableObject_var object;
    if (feature_->GetGenShapesOnBodiesMode())
      VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(body.solid->LinkableFeature), body.owner,
                                          object.Receive());
    Contours contours{std::move(face.outline)};
    std::move(face.holes.begin(), face.holes.end(), std::back_inserter(contours));
    for (Points& contour : contours) zigZags_.Follow(contour);
    const PackedContours packed(contours);
    factory_->CreateDrawShapeInView(packed.Size(), packed.pointCounts.data(), packed.coordinates.data(), 0, 0,
                                    object ? object : body.owner, view_, 0);
  }
}
