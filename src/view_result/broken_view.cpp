/*
 * Cuts the strips between pairs of break lines out of a computed view and moves the rest together
 * until only the gaps remain. Process works on the view itself: it cuts, adds S break edges,
 * computes one shift for each part, moves the content and stores how far the lines went. Break
 * does the cut and the moves for a captured picture. Parts are numbered along direction_, part i
 * before break i and the last one behind the final break; shifts and sBreaks_ use these numbers.
 * The breaks must come sorted along direction_, since overlaps are looked for between neighbours
 * only.
 */
#include "view_result/broken_view.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "computation/sbreak_edges.h"
#include "early_items/isolation.h"
#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "interfaces/view_operators.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/geometry/operators.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/cutting_tool.h"
#include "startup/traces.h"
#include "startup/view_errors.h"

static VekMathPoint2D GetMiddle(const VekMathBox2D& box) {
  return {(box.GetXMin() + box.GetXMax()) / 2, (box.GetYMin() + box.GetYMax()) / 2};
}

// across_ is direction_ turned by 90 degrees: (1, 0) gives (0, 1). It is computed from direction_,
// so the class has to declare direction_ first. Places are measured along direction_, heights
// along across_.
VekDrwBrokenViewProcessor::VekDrwBrokenViewProcessor(const VekIView_var& view, VekIHlrView& feature,
                                                     const ViewRequest& request)
    : view_(view),
      feature_(feature),
      request_(request),
      breaks_(request.breaks->breaks),
      direction_(request.breaks->direction),
      across_(VekMathVector2D(-direction_.GetY(), direction_.GetX())) {}

void VekDrwBrokenViewProcessor::Process() {
  try {
    if (breaks_.empty()) VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "BrokenViewError"));
    LineCutter cutter(ListRegions(GetBoxOfContent()), request_.plane);
    VekMathBox model;
    // Only an approximate view sets a sag, from the diagonal of its model; without a usable box
    // the cutter keeps the one it has.
    if (request_.mode == VekDrwApproximateMode && SUCCEEDED(feature_.GetBox3D(&model)) && !model.IsEmpty())
      cutter.SetSag(VekGetSagOfShapes(model.GetDiagonal()));
    const DrawnContent drawn(VekBaseUnknown_var(&feature_), cutter);
    if (drawn.LeavesNothing()) VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "BrokenViewError"));
    // Listed before the trim, used after it. AddSBreaks must run before ComputeShifts, as it may
    // widen the gaps.
    const std::vector<DrawnContent::CutEnd> ends = drawn.ListCutEnds();
    drawn.Trim();
    AddSBreaks(ends);
  } catch (const VekErrorPtr<VekError>&) {
    // A platform error while cutting becomes a critical entry in the update log and does not leave
    // this method. Nothing is shifted then, so each break gets the move (0, 0) in place of one
    // from an earlier update.
    VekDrwViewUpdateError_var error = new VekDrwViewUpdateError("BrokenViewError", "VekMessageForViewUpdate");
    error->SetInformationOnErrorType(VekErrorCritical);
    VekIDftGenUpdateErrorLog_var(&feature_)->AddError(error);
    return KeepMovesOfLines(std::vector<std::pair<double, double>>(breaks_.size()));
  }
  if (request_.mode == VekDrwApproximateMode) TracePlaces();
  const std::vector<double> shifts = ComputeShifts();
  Move(shifts);
  KeepMovesOfLines(FindMovesOfLines(shifts));
}

std::vector<VekDrwCapturedImage> VekDrwBrokenViewProcessor::Break(const VekDrwCapturedImage& whole) const {
  const VekMathBox2D content = whole.GetBox();
  std::vector<VekDrwCapturedImage> pieces =
      CutPicture(whole, LineCutter(ListRegions(content), request_.plane));
  const std::vector<double> shifts = ComputeShifts();
  for (VekDrwCapturedImage& piece : pieces) {
    // The middle of its box decides on the part of a piece, which works because the picture was
    // cut along the same lines before.
    const VekMathVector2D way = direction_ * shifts[FindPart(GetMiddle(piece.GetBox()))];
    piece.x += way.GetX();
    piece.y += way.GetY();
  }
  return pieces;
}

// ---- What is left out ----

static VekMathBox2D GetBox(VekIDrwPicture& picture) {
  double x = 0, y = 0, width = 0, height = 0;
  picture.GetPosition(x, y);
  picture.GetSize(width, height);
  return {VekMathPoint2D(x, y), VekMathPoint2D(x + width, y + height)};
}

VekMathBox2D VekDrwBrokenViewProcessor::GetBoxOfContent() const {
  VekMathBox2D box;
  const std::vector<VekIDftHRVStabilizer_var> results = ListRasterResults(feature_);
  for (const VekIDftHRVStabilizer_var& result : results) {
    Vek2DBoundingBox ofResult;
    float low[2], high[2];
    if (FAILED(result->ComputeBox(&ofResult))) continue;
    ofResult.GetCorners(low, high);
    box.AddBox({VekMathPoint2D(low[0], low[1]), VekMathPoint2D(high[0], high[1])});
  }
  // Drawn items count only when there are no raster results; shapes and pictures count in both
  // cases.
  if (results.empty())
    for (const VekIDrawItem_var& item : feature_.GetDrawItemList()) box.AddBox(item->Get2DBox());
  for (const VekIDrawShape_var shape : feature_.GetShapeList()) box.AddBox(shape->GetBox2D());
  for (const VekIDrwPicture_var picture : feature_.GetImageList()) box.AddBox(GetBox(*picture));
  return box;
}

std::vector<ViewRegion> VekDrwBrokenViewProcessor::ListRegions(const VekMathBox2D& content) const {
  std::vector<ViewRegion> regions;
  for (const ViewBreak& lines : breaks_) regions.push_back(GetRegion(lines, content));
  return regions;
}

// Builds a closed outline, up along the first line and back down along the second. What lies
// outside stays, so the strip between the lines goes. Both chains need at least one point.
ViewRegion VekDrwBrokenViewProcessor::GetRegion(const ViewBreak& lines, const VekMathBox2D& content) const {
  constexpr double kMargin = 0.1;
  auto place = [&](const VekMathPoint2D& point) { return (point - VekMathPoint2D()) * across_; };
  double low = VekMathInfinite, high = -VekMathInfinite;
  auto reach = [&](const VekMathPoint2D& point) {
    low = std::min(low, place(point));
    high = std::max(high, place(point));
  };
  for (double x : {content.GetXMin(), content.GetXMax()})
    for (double y : {content.GetYMin(), content.GetYMax()}) reach({x, y});
  for (const auto* chain : {&lines.first, &lines.second})
    for (const VekMathPoint2D& point : *chain) reach(point);
  // The 1 keeps a margin even for a height of zero. Heights from 0 to 100 give 0.1 * 100 + 1 = 11,
  // so the lines are drawn out to -11 and 111.
  const double margin = kMargin * (high - low) + 1;

  ViewRegion region;
  region.plane = request_.plane;
  region.stays = ViewRegion::kOutside;
  // From below to above, with ends beyond all content.
  auto stretch = [&](std::vector<VekMathPoint2D> chain) {
    // The chain is a copy, so the break itself is not turned round.
    if (place(chain.back()) < place(chain.front())) std::reverse(chain.begin(), chain.end());
    chain.insert(chain.begin(), chain.front() + across_ * (low - margin - place(chain.front())));
    chain.push_back(chain.back() + across_ * (high + margin - place(chain.back())));
    return chain;
  };
  region.corners = stretch(lines.first);
  std::vector<VekMathPoint2D> back = stretch(lines.second);
  region.corners.insert(region.corners.end(), back.rbegin(), back.rend());
  region.elements.resize(region.corners.size());
  return region;
}

// ---- Round bodies ----

// Where the chain runs at the height of the point.
static double FindPlace(const std::vector<VekMathPoint2D>& chain, const VekMathPoint2D& point,
                        const VekMathDirection2D& direction, const VekMathDirection2D& across) {
  const double height = (point - VekMathPoint2D()) * across;
  auto at = [&](const VekMathPoint2D& corner) { return (corner - VekMathPoint2D()) * direction; };
  auto up = [&](const VekMathPoint2D& corner) { return (corner - VekMathPoint2D()) * across; };
  for (std::size_t i = 1; i < chain.size(); ++i) {
    // A segment holds the height when the two differences have opposite signs or one is zero.
    // Level segments are passed over, as they would divide by zero below. The first match wins.
    const double from = up(chain[i - 1]), to = up(chain[i]);
    if ((height - from) * (height - to) > 0 || from == to) continue;
    // With direction (1, 0), a segment from (10, 0) to (14, 20) and height 5 give 10 + 4 * 5 / 20
    // = 11.
    return at(chain[i - 1]) + (at(chain[i]) - at(chain[i - 1])) * (height - from) / (to - from);
  }
  // Beyond the chain its nearer end counts, as if the line ran straight on along across, which is
  // how GetRegion draws it out.
  const bool isBeforeStart = std::abs(height - up(chain.front())) < std::abs(height - up(chain.back()));
  return at(isBeforeStart ? chain.front() : chain.back());
}

void VekDrwBrokenViewProcessor::AddSBreaks(const std::vector<DrawnContent::CutEnd>& ends) {
  constexpr double kNear = 0.01, kRoom = 0.8;  // of the radius
  for (std::size_t i = 0; i < breaks_.size(); ++i) {
    ViewBreak& lines = breaks_[i];
    VekDrwSBreakEdgeGenerator generator(VekDrwSBreakEdgeGenerator::kBrokenView);
    generator.Init(view_, VekBaseUnknown_var(&feature_));
    double largest = 0;
    bool areAllRound = true;  // else the others would end open
    for (const DrawnContent::CutEnd& end : ends) {
      const double place = (end.point - VekMathPoint2D()) * direction_;
      auto isOn = [&](const std::vector<VekMathPoint2D>& chain) {
        return std::abs(place - FindPlace(chain, end.point, direction_, across_)) < kNear;
      };
      int side = 0;
      if (isOn(lines.first))
        side = 1;
      else if (isOn(lines.second))
        side = 2;
      double radius = 0;
      if (!side) continue;
      if (SUCCEEDED(generator.CollectCutCylinders(end.item, lines.lines, side, radius, &end.point)))
        largest = std::max(largest, radius);
      else
        areAllRound = false;
    }
    VekListValVekBaseUnknown_var first, second;
    const HRESULT rc = generator.GenerateEdges(first, second);
    // S_OK itself is asked for: another success code clears the flag, though its edges are still
    // collected and the gap may still grow. A single end that CollectCutCylinders refuses clears
    // it as well.
    VekIDftInternalBreakLines_var(lines.lines)->SetShowFlag(rc == S_OK && areAllRound);
    if (FAILED(rc)) continue;
    // The first edges belong to part i, the second ones to part i + 1; MoveLines shifts them along
    // with these parts.
    for (const VekIDrwBreakS_var end : first) sBreaks_.emplace_back(end, static_cast<int>(i));
    for (const VekIDrwBreakS_var end : second) sBreaks_.emplace_back(end, static_cast<int>(i) + 1);
    // The gap is a size on paper, hence the scale: a radius of 50 at scale 0.1 asks for 0.8 * 50 *
    // 0.1 = 4. A gap that is large enough already stays as it is.
    const double room = kRoom * largest * VekGetScaleOnPaper(view_);
    if (lines.gap >= room) continue;
    lines.gap = room;
    VekIDrwBrokenLines_var(lines.lines)->SetGapSize(room);
  }
}

// ---- Where the rest moves ----

std::pair<double, double> VekDrwBrokenViewProcessor::GetPlaces(const ViewBreak& lines) const {
  // Both lines are taken at the height of this one point, so that the difference is the true width
  // of the strip even when the lines are slanted.
  const VekMathPoint2D& start = lines.first.front();
  return {(start - VekMathPoint2D()) * direction_, FindPlace(lines.second, start, direction_, across_)};
}

// Where the lines stand from one end of the view to the other, and which ones these are: 1 and 2 of the first
// break, 3 and 4 of the second. These traces go to the standard output.
void VekDrwBrokenViewProcessor::TracePlaces() const {
  if (!Trace::GEN_DRW_RSLT.IsActive()) return;
  std::vector<std::pair<double, int>> places;
  for (const ViewBreak& lines : breaks_)
    for (const auto* chain : {&lines.first, &lines.second})
      places.emplace_back((chain->front() - VekMathPoint2D()) * direction_,
                          static_cast<int>(places.size()) + 1);
  std::sort(places.begin(), places.end());
  for (std::size_t i = 0; i < places.size(); ++i) {
    std::printf("@@@@@@@@@@@@@@@@@@ List PT %zu  %g\n", i + 1, places[i].first);
    std::printf("@@@@@@@@@@@@@@@@@@ List Index %zu  %d\n", i + 1, places[i].second);
  }
}

// Turns the breaks into strips that do not overlap, so that no width is taken away twice. Breaks
// from 0 to 10 and from 5 to 20, with gaps of 2 at scale 1, give 0 to 10 with gap 2 and 10 to 20
// with gap 0. A break inside an earlier one gets the width zero but keeps its entry, so the
// indices still match breaks_.
std::vector<VekDrwBrokenViewProcessor::Band> VekDrwBrokenViewProcessor::ListBands() const {
  const double scale = VekGetScaleOnPaper(view_);
  std::vector<Band> bands;
  double reached = -VekMathInfinite;
  for (const ViewBreak& lines : breaks_) {
    const auto [start, end] = GetPlaces(lines);
    Band band{start, end, lines.gap / scale};
    if (band.start <= reached) {  // the gap is there already
      band.start = reached;
      band.end = std::max(band.end, reached);
      band.gap = 0;
    }
    reached = band.end;
    bands.push_back(band);
  }
  return bands;
}

std::vector<double> VekDrwBrokenViewProcessor::ComputeShifts() const {
  const std::vector<Band> bands = ListBands();
  std::vector<double> shifts(bands.size() + 1);
  for (std::size_t i = 0; i < bands.size(); ++i) {
    const Band& band = bands[i];
    const double width = band.end - band.start, closing = width - band.gap;
    double before = 0, behind = 0;
    // A band beyond the origin pulls only what is behind it: from 10 to 30 with a gap of 4 it
    // closes by 16, and the shifts are 0 and -16.
    if (band.start >= 0) {
      behind = -closing;
    } else if (band.end > 0) {
      // The middle of the gap of a raster view lies at the origin.
      const bool isRaster = request_.mode == VekDrwApproximateMode;
      // From -10 to 30 with a gap of 4, closing is 36. A raster view moves by 10 - 2 = 8 and by
      // -28, with the edges at -2 and 2. Other views divide the gap as the origin divides the
      // band: 10 * 36 / 40 = 9 and -27, with the edges at -1 and 3. The width cannot be zero here,
      // as start and end lie on different sides of the origin.
      before = isRaster ? -band.start - band.gap / 2 : -band.start * closing / width;
      behind = before - closing;
    } else {
      // The mirrored case: for a band from -30 to -10 with a gap of 4, what lies before it moves
      // by 16 towards the origin.
      before = closing;
    }
    for (std::size_t part = 0; part < shifts.size(); ++part) shifts[part] += part <= i ? before : behind;
  }
  return shifts;
}

// Counts the breaks whose middle the point has passed, so the result runs from 0 to the number of
// breaks and is a valid index into the shifts. With breaks from 10 to 30 and from 50 to 60, a
// place of 40 is past 20 but not past 55: part 1. Measuring against the middle leaves room for
// rounding at the cut ends.
int VekDrwBrokenViewProcessor::FindPart(const VekMathPoint2D& point) const {
  const double place = (point - VekMathPoint2D()) * direction_;
  int part = 0;
  for (const ViewBreak& lines : breaks_) {
    const double middle = (FindPlace(lines.first, point, direction_, across_) +
                           FindPlace(lines.second, point, direction_, across_)) /
                          2;
    part += place > middle;
  }
  return part;
}

// ---- Moving it ----

static VekMathPoint2D FindPointOf(VekIDrawItem& item) {
  // Takes a point on the curve itself, since the middle of the box of an arc can lie well off it.
  // This point stands for the whole item, so the item must no longer reach across a break.
  if (VekPCurve* curve = item.GetGeom()) {
    VekCrvLimits limits;
    VekSurParam middle;
    curve->GetLimits(limits);
    curve->EvalOnSurface(limits.GetParam(0.5), &middle);
    return middle;
  }
  return GetMiddle(item.Get2DBox());
}

static void MoveShape(VekIDrawShape& shape, const VekMathVector2D& way) {
  int count = 0;
  const int* pointCounts = nullptr;
  const double* coordinates = nullptr;
  shape.GetContours(count, pointCounts, coordinates);
  // Loops of 4 and 3 points make 7 points and 14 numbers, x and y in turn. The shift is applied to
  // a copy, which then replaces the contours as a whole.
  const std::vector<int> counts(pointCounts, pointCounts + count);
  int points = 0;
  for (int loop : counts) points += loop;
  std::vector<double> moved(coordinates, coordinates + 2 * points);
  for (int i = 0; i < points; ++i) {
    moved[2 * i] += way.GetX();
    moved[2 * i + 1] += way.GetY();
  }
  shape.SetContours(count, counts.data(), moved.data());
}

// Those without a curve of their own.
static void MovePointOrPolyline(VekIDrawItem& item, const VekMathVector2D& way) {
  VekMathPoint2D* position = nullptr;
  if (SUCCEEDED(item.GetMathPoint(&position)) && position) {
    // The point from GetMathPoint is owned here and deleted at the end of the block.
    const std::unique_ptr<VekMathPoint2D> owned(position);
    VekMathPoint2D moved = *position + way;
    item.SetMathPoint(&moved);
  } else if (VekIDftGenHybridItemData_var polyline = &item) {
    polyline->Translate(way.GetX(), way.GetY());
  }
}

VekMathTransformation VekDrwBrokenViewProcessor::GetMotion(const VekMathVector2D& way) const {
  // Turns a way in the plane of the view into one in space, along the two directions of that
  // plane.
  return VekMathTransformation(request_.plane.GetFirstDirection() * way.GetX() +
                               request_.plane.GetSecondDirection() * way.GetY());
}

// Each part becomes a result of its own: how far it moved is known for the whole of one.
void VekDrwBrokenViewProcessor::MoveRaster(const std::vector<double>& shifts) {
  const LineCutter cutsNothing({}, request_.plane);
  const VekIDrwHLREltFactory_var factory = VekBaseUnknown_var(&feature_);
  for (const VekIDftHRVStabilizer_var& result : ListRasterResults(feature_)) {
    const std::vector<ClippedRaster> parts =
        ClippedRaster(result, cutsNothing).Split(shifts.size(), [&](const VekMathPoint2D& point) {
          return FindPart(point);
        });
    bool stays = false;
    for (std::size_t i = 0; i < parts.size(); ++i) {
      // A result that lies whole in a part without a shift is kept. Any other is copied part by
      // part and then removed, so a part with shift 0 gets a copy too when its result is split.
      stays |= parts[i].IsWhole() && shifts[i] == 0;
      if (parts[i].IsEmpty() || stays) continue;
      const VekMathVector2D way = direction_ * shifts[i];
      VekMathTransformation motion = GetMotion(way);
      const VekIDftHRVStabilizer_var moved = parts[i].CopyTo(*factory, way);
      if (moved && shifts[i] != 0) moved->SetSecondTransformation(&motion);
    }
    if (!stays) RemoveFromView(result);
  }
}

void VekDrwBrokenViewProcessor::MoveLines(const std::vector<double>& shifts) {
  const VekGeoFactory_var factory = GetDrawingFactory(view_);
  std::vector<std::unique_ptr<VekTransfoManager>> movers;
  std::vector<VekMathVector2D> ways;
  std::vector<VekISpecObject_var> placements;
  for (double shift : shifts) {
    VekMathTransformation placement = GetMotion(ways.emplace_back(direction_ * shift));
    movers.push_back(std::make_unique<VekTransfoManager>(placement, factory, 50));
    placements.push_back(shift != 0 ? feature_.AddTransfo(placement) : VekISpecObject_var());
  }
  VekListValVekIDrawItem_var items = feature_.GetDrawItemList();
  const VekIHlrViewLists_var lists(&feature_);
  for (const VekIDrawItem_var& item : lists->GetOccludedDrawItemList()) items.Append(item);
  VekListValVekIDrawItem_var moved;
  for (const VekIDrawItem_var& item : items) {
    // FindPart knows the breaks as they were before the move, so it has to be asked while the item
    // is still in its old place. Curves are only gathered here and move when the movers run after
    // the loop.
    const int part = FindPart(FindPointOf(*item));
    if (shifts[part] == 0) continue;
    if (VekPCurve* curve = item->GetGeom())
      movers[part]->Add(curve);
    else
      MovePointOrPolyline(*item, ways[part]);
    item->SetTransfo(placements[part]);  // for who measures in space
    moved.Append(item);
  }
  for (const auto& mover : movers) mover->Run();
  // Comes after the movers, since until then the curves still have their old places.
  for (const VekIDrawItem_var& item : moved)
    if (VekIDftGenGeomResetData_var known = item) known->ResetGeomData();
  for (const auto& [end, part] : sBreaks_) end->Translate(ways[part].GetX(), ways[part].GetY());
}

void VekDrwBrokenViewProcessor::Move(const std::vector<double>& shifts) {
  if (SUCCEEDED(feature_.IsAResultHRV()))
    MoveRaster(shifts);
  else
    MoveLines(shifts);
  std::vector<VekMathVector2D> ways;
  for (double shift : shifts) ways.push_back(direction_ * shift);
  for (const VekIDrawShape_var shape : feature_.GetShapeList()) {
    const int part = FindPart(GetMiddle(shape->GetBox2D()));
    if (shifts[part] != 0) MoveShape(*shape, ways[part]);
  }
  for (const VekIDrwPicture_var picture : feature_.GetImageList()) {
    const VekMathBox2D box = GetBox(*picture);
    const int part = FindPart(GetMiddle(box));
    if (shifts[part] != 0)
      picture->SetPosition(box.GetXMin() + ways[part].GetX(), box.GetYMin() + ways[part].GetY());
  }
  // Computed last, when raster or lines, shapes and pictures all have their new places.
  VekIHlrViewLists_var(&feature_)->ComputeEncombrancy2D();
}

// Breaks that touch or overlap form a group, by the same test as in ListBands; the two must agree.
// All first lines of a group land at its start, all second ones at its end. Breaks from 0 to 10
// and from 5 to 20 with shifts 0, -8 and -18 give the moves (0, -8) and (-5, -18), so the lines
// meet at 0 and 2. next may equal the number of breaks, for which shifts has its extra entry.
std::vector<std::pair<double, double>> VekDrwBrokenViewProcessor::FindMovesOfLines(
    const std::vector<double>& shifts) const {
  std::vector<std::pair<double, double>> places, moves;
  for (const ViewBreak& lines : breaks_) places.push_back(GetPlaces(lines));
  for (std::size_t i = 0, next = 0; i < places.size(); i = next) {
    const double start = places[i].first;
    double end = std::max(start, places[i].second);
    for (next = i + 1; next < places.size() && places[next].first <= end; ++next)
      end = std::max(end, places[next].second);
    for (std::size_t k = i; k < next; ++k)
      moves.emplace_back(start + shifts[i] - places[k].first, end + shifts[next] - places[k].second);
  }
  return moves;
}

// From here on everybody can tell where a point of the whole view came to lie. What is the same is not
// written again.
void VekDrwBrokenViewProcessor::KeepMovesOfLines(const std::vector<std::pair<double, double>>& moves) {
  // Needs one move for each break. The comparison is exact, and a translation that cannot be read
  // counts as different.
  for (std::size_t i = 0; i < breaks_.size(); ++i) {
    VekIDrwBrokenLines_var lines = breaks_[i].lines;
    std::pair<double, double> known;
    if (FAILED(lines->GetTranslation(&known.first, &known.second)) || known != moves[i])
      lines->SetTranslation(moves[i].first, moves[i].second);
  }
}
