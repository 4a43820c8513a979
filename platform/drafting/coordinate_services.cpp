/*
 * Carries points between space, a view, its sheet and the broken form of the view, in which bands
 * of the drawing are closed up. The convertor copies the placement of one view, so ModifyBaseView
 * has to run again when that placement changes. The functions on breaks share a sorted list of
 * bands, read from the view or from a written array, that turns a place along the break direction
 * into a shift. The list is read anew on each call unless a VekReadBreaksOnce holds it for that
 * view. The last function finds the transformation that unfolds a section.
 */
#include "platform/drafting/coordinate_services.h"

#include <algorithm>
#include <memory>

#include "platform/drafting/broken_view.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/sketch/planes.h"
#include "platform/visualisation/representations.h"

// ---- Conversions ----

VekDftGenCoordConvertor::VekDftGenCoordConvertor(VekBaseUnknown* view) {
  if (view) ModifyBaseView(view);
}

// The sketch plane decides whether the view can be used at all, but generation parameters replace
// it with their projection plane. After a failure the conversions return E_FAIL, even if an
// earlier view had been set.
HRESULT VekDftGenCoordConvertor::ModifyBaseView(VekBaseUnknown* view) {
  VekISketch_var sketch = view;
  const std::optional<VekMathPlane> plane = VekGetSketchPlane(sketch);
  valid_ = plane.has_value();
  if (!valid_) return E_FAIL;
  VekIGenerSpec_var parameters = view;
  plane_ = parameters ? parameters->GetProjectionPlane() : *plane;
  vector_ = parameters ? parameters->GetViewVector2D() : VekMathVector2D();
  // A profile that is being drawn lies on no sheet.
  double x = 0, y = 0;
  angle_ = 0;
  scale_ = VekGetScaleOnPaper(view);
  if (VekIDftView_var placed = view) {
    placed->GetPosition(x, y);
    placed->GetAngle(angle_);
  }
  position_ = {x, y};
  return S_OK;
}

// The distance from the plane is lost. With the origin at (10, 0, 0) and the directions along x
// and y, (13, 4, 7) becomes (3, 4), and ViewToSpace gives back (13, 4, 0).
HRESULT VekDftGenCoordConvertor::SpaceToView(const VekMathPoint& point, VekMathPoint2D& out) const {
  VekMathVector from = point - plane_.GetOrigin();
  if (valid_) out = {from * plane_.GetFirstDirection(), from * plane_.GetSecondDirection()};
  return valid_ ? S_OK : E_FAIL;
}
// A vector has no place, so the origin of the plane plays no part here or in its inverse.
HRESULT VekDftGenCoordConvertor::SpaceToView(const VekMathVector& vector, VekMathVector2D& out) const {
  if (valid_) out = {vector * plane_.GetFirstDirection(), vector * plane_.GetSecondDirection()};
  return valid_ ? S_OK : E_FAIL;
}
HRESULT VekDftGenCoordConvertor::ViewToSpace(const VekMathPoint2D& point, VekMathPoint& out) const {
  if (valid_) out = plane_.Eval(point.GetX(), point.GetY());
  return valid_ ? S_OK : E_FAIL;
}
HRESULT VekDftGenCoordConvertor::ViewToSpace(const VekMathVector2D& vector, VekMathVector& out) const {
  if (valid_) out = plane_.GetFirstDirection() * vector.GetX() + plane_.GetSecondDirection() * vector.GetY();
  return valid_ ? S_OK : E_FAIL;
}

// The order is shift, scale, turn, then move to the view's position. With no shift, scale 0.5, a
// quarter turn and position (100, 50), the point (20, 10) gives u = 10 and v = 5, and lands at
// (95, 60).
HRESULT VekDftGenCoordConvertor::ViewToSheet(double x, double y, double& sheetX, double& sheetY) const {
  if (!valid_) return E_FAIL;
  double u = scale_ * (x + vector_.GetX()), v = scale_ * (y + vector_.GetY());
  sheetX = position_.GetX() + u * std::cos(angle_) - v * std::sin(angle_);
  sheetY = position_.GetY() + u * std::sin(angle_) + v * std::cos(angle_);
  return S_OK;
}
// Undoes the steps of ViewToSheet in reverse order, so a change in one needs its match in the
// other. The division relies on VekGetScaleOnPaper giving a positive scale.
HRESULT VekDftGenCoordConvertor::SheetToView(const VekMathPoint2D& point, VekMathPoint2D& out) const {
  if (!valid_) return E_FAIL;
  double x = point.GetX() - position_.GetX(), y = point.GetY() - position_.GetY();
  out = {(x * std::cos(angle_) + y * std::sin(angle_)) / scale_ - vector_.GetX(),
         (y * std::cos(angle_) - x * std::sin(angle_)) / scale_ - vector_.GetY()};
  return S_OK;
}

// An element without a view, and a scale of zero or less, count as 1, so callers may divide by the
// result.
double VekGetScaleOnPaper(VekBaseUnknown* viewOrElement) {
  VekIDrwEltInView_var element = viewOrElement;
  VekIView_var view = element ? element->GetView() : VekIView_var();
  const double scale = view ? view->GetScale() : 1;
  return scale > 0 ? scale : 1;
}

// ---- Broken views ----

namespace {

// One break, measured along the break direction: the removed band, and how far what lies on its two sides
// moved.
struct Break {
  // Both moves are added to a place as it was before breaking. A band from 10 to 30 with the moves
  // 0 and -15 is seen as a gap from 10 to 15.
  double start, end, moveBefore, moveAfter;
};

struct Breaks {
  explicit Breaks(VekBaseUnknown* view);
  explicit Breaks(const VekRawColldouble& written);
  VekRawColldouble Write() const;

  // How far a point at that place moved. The closed band shrank to a gap, and its points with it.
  double MoveAt(double place, bool& removed) const {
    removed = false;
    double move = all.empty() ? 0 : all.front().moveBefore;
    for (const Break& one : all) {
      // A place exactly on the edge of a band still counts as kept. Past this test and inside the
      // band, end is greater than start, so the division below is sound.
      if (place <= one.start) break;
      removed = place < one.end;
      // For the band from 10 to 30 with moves 0 and -15, the place 20 moves by -7.5 to 12.5, while
      // 40 moves by the full -15 to 25.
      move = removed ? one.moveBefore +
                           (one.moveAfter - one.moveBefore) * (place - one.start) / (one.end - one.start)
                     : one.moveAfter;
      if (removed) break;
    }
    return move;
  }
  // The place that moved to this one.
  double MoveBackAt(double place) const {
    double move = all.empty() ? 0 : all.front().moveBefore;
    for (const Break& one : all) {
      // Compares with the edges as they are seen after the move. In the gap from 10 to 15, the
      // place 12.5 gives -7.5, and taking that away leads back to 20. A gap closed to nothing
      // never reaches the division.
      double start = one.start + one.moveBefore, end = one.end + one.moveAfter;
      if (place <= start) break;
      if (place < end)
        return one.moveBefore + (one.moveAfter - one.moveBefore) * (place - start) / (end - start);
      move = one.moveAfter;
    }
    return move;
  }

  VekMathDirection2D direction;
  // MoveAt and MoveBackAt stop at the first band beyond the place, so they need the bands sorted
  // and apart from each other.
  std::vector<Break> all;  // in the order of the direction
};

VekMathPoint2D StartOf(const VekI2DCurve_var& curve) {
  double start[2] = {0, 0}, end[2] = {0, 0};
  if (curve) curve->GetEndPoints(start, end);
  return {start[0], start[1]};
}

Breaks::Breaks(VekBaseUnknown* view) {
  VekISpecObject_var operation;
  // Should several operators match, the last one counts. With none the list stays empty and each
  // move is zero.
  for (const VekISpecObject_var& candidate : VekFields(view).GetFeatures("Operator"))
    if (candidate->IsSubTypeOf("DrwBreakView")) operation = candidate;
  if (!operation) return;
  VekFields fields(operation);
  direction = VekMathVector2D(fields.GetDouble("H_Direction", 1), fields.GetDouble("V_Direction"));
  for (const VekISpecObject_var& lines : fields.GetFeatures("BrokenLn")) {
    VekISpecAttribute_var secondLine = lines->GetAttribute("IndexElem");
    VekRawColldouble moves = VekFields(lines).GetDoubles("Translation");
    VekListValVekISpecObject_var curves = VekFields(lines).GetFeatures("SketchElem");
    // The index is stored from 0 while the curves count from 1: a stored 4 means the fifth curve.
    // Without the attribute this stays 0 and the break is skipped below.
    int second = secondLine ? secondLine->GetInteger(2) + 1 : 0;
    // Until its view was computed, a break moves nothing.
    if (moves.Size() < 2 || second < 2 || second > curves.Size()) continue;
    VekMathPoint2D origin;
    Break one{(StartOf(curves[1]) - origin) * direction, (StartOf(curves[second]) - origin) * direction,
              moves[1], moves[2]};
    // The lines may have been drawn against the direction. The moves change places with the edges,
    // so that each side keeps its own.
    if (one.end < one.start) one = {one.end, one.start, one.moveAfter, one.moveBefore};
    all.push_back(one);
  }
  std::sort(all.begin(), all.end(), [](const Break& a, const Break& b) { return a.start < b.start; });
  // Those that overlap leave out one band.
  std::vector<Break> bands;
  // Bands from 10 to 30 and from 20 to 50 become one from 10 to 50, with the first moveBefore and
  // the last moveAfter. Bands that only touch are joined too, and one that lies wholly inside
  // another adds nothing.
  for (const Break& one : all) {
    if (bands.empty() || one.start > bands.back().end) {
      bands.push_back(one);
    } else if (one.end > bands.back().end) {
      bands.back().end = one.end;
      bands.back().moveAfter = one.moveAfter;
    }
  }
  all = std::move(bands);
}

// The direction comes first, then four numbers for each.
VekRawColldouble Breaks::Write() const {
  VekRawColldouble written;
  for (double number : {direction.GetX(), direction.GetY()}) written.Append(number);
  for (const Break& one : all)
    for (double number : {one.start, one.end, one.moveBefore, one.moveAfter}) written.Append(number);
  return written;
}
Breaks::Breaks(const VekRawColldouble& written) {
  constexpr int kOfDirection = 2, kOfBreak = 4;
  if (written.Size() < kOfDirection) return;
  direction = VekMathVector2D(written[1], written[2]);
  // Reads groups of four from the third number on, in the order in which Write appends them. An
  // incomplete group at the end is ignored.
  for (int i = kOfDirection + 1; i + kOfBreak <= written.Size() + 1; i += kOfBreak)
    all.push_back({written[i], written[i + 1], written[i + 2], written[i + 3]});
}

// The one view whose breaks are read already.
struct KnownBreaks {
  VekBaseUnknown* view;
  std::shared_ptr<const Breaks> breaks;
};
// Filled and emptied by VekReadBreaksOnce alone. While it names a view, changes to the breaks of
// that view are not seen.
KnownBreaks known;

std::shared_ptr<const Breaks> ReadBreaks(VekBaseUnknown* view) {
  if (view && known.view == view->GetImpl(0)) return known.breaks;
  return std::make_shared<Breaks>(view);
}

// The element itself may be the view. Null comes back when no father is one.
VekISpecObject_var FindViewOf(VekBaseUnknown* element) {
  VekISpecObject_var feature = element;
  while (feature && !feature->Supports(VekIView::ClassId())) feature = feature->GetFather();
  return feature;
}

}  // namespace

struct VekReadBreaksOnce::Outer : KnownBreaks {};

// The former content is kept so that scopes can nest, and they have to end in the reverse order of
// their beginning. A null view leaves the outer one in force.
VekReadBreaksOnce::VekReadBreaksOnce(VekBaseUnknown* view) : outer_(new Outer{known}) {
  if (view) known = {view->GetImpl(0), ReadBreaks(view)};
}
VekReadBreaksOnce::~VekReadBreaksOnce() {
  known = *outer_;
}

// Only the part along the break direction changes. A point in a removed band still gets a place in
// the gap, but with S_FALSE, which the SUCCEEDED macro takes for success.
HRESULT GetPointInBrokenView(VekBaseUnknown* view, const VekMathPoint2D& point, VekMathPoint2D& out) {
  const auto breaks = ReadBreaks(view);
  bool removed = false;
  out = point + breaks->direction * breaks->MoveAt((point - VekMathPoint2D()) * breaks->direction, removed);
  return removed ? S_FALSE : S_OK;
}
HRESULT GetPointInUnbreakView(VekBaseUnknown* view, const VekMathPoint2D& point, VekMathPoint2D& out) {
  const auto breaks = ReadBreaks(view);
  out = point - breaks->direction * breaks->MoveBackAt((point - VekMathPoint2D()) * breaks->direction);
  return S_OK;
}

VekRawColldouble VekWriteBreaks(VekBaseUnknown* view) {
  return ReadBreaks(view)->Write();
}
// Works from an array that VekWriteBreaks made, without the view, so the move can be found for
// breaks that have changed since.
VekMathVector2D VekGetMoveByBreaks(const VekRawColldouble& written, const VekMathPoint2D& unbroken) {
  const Breaks breaks(written);
  bool removed = false;
  return breaks.direction * breaks.MoveAt((unbroken - VekMathPoint2D()) * breaks.direction, removed);
}

VekSegmentInBreaks VekClipSegmentInBrokenView(VekBaseUnknown* view, const VekMathPoint2D& from,
                                              const VekMathPoint2D& to) {
  const auto known = ReadBreaks(view);
  const Breaks& breaks = *known;
  const double first = (from - VekMathPoint2D()) * breaks.direction,
               last = (to - VekMathPoint2D()) * breaks.direction;
  // The names refer to first and last themselves, which is why both have to be variables that
  // outlive them.
  const auto [start, end] = std::minmax(first, last);
  VekSegmentInBreaks seen;
  const auto add = [&](double low, double high) {
    const auto at = [&](double place) { return from + (to - from) * ((place - first) / (last - first)); };
    bool isRemoved = false;
    // The middle decides, because at the edge of a band the moves of its two sides meet. The whole
    // piece then moves as one.
    const VekMathVector2D move = breaks.direction * breaks.MoveAt((low + high) / 2, isRemoved);
    if (isRemoved) return;
    // Comparing for equality works here, because the limits are passed on from first and last
    // without any calculation.
    seen.startKept |= low == first || high == first;
    seen.endKept |= low == last || high == last;
    if (first == last)
      seen.pieces.emplace_back(from + move, to + move);  // along the breaks
    else
      seen.pieces.emplace_back(at(low) + move, at(high) + move);
  };
  // A segment across the direction has a single place, so it is seen whole or not at all. It also
  // must not reach the division in the lambda above.
  if (start == end) {
    add(start, end);
    return seen;
  }
  double reached = start;  // up to here all is known
  // Collects what lies between the bands. A segment from 0 to 40 with a band from 10 to 30 leaves
  // 0 to 10 and 30 to 40.
  for (const Break& one : breaks.all) {
    if (one.end <= start || one.start >= end) continue;
    if (one.start > reached) add(reached, one.start);
    // A band can reach past the end of the segment; then nothing is added after the loop and that
    // end does not count as kept.
    reached = std::max(reached, one.end);
  }
  if (reached < end) add(reached, end);
  // Pieces were found in the order of the direction. For a segment from 40 to 0 they are turned
  // round to run from 40 to 30 and from 10 to 0.
  if (first > last) {
    std::reverse(seen.pieces.begin(), seen.pieces.end());
    for (auto& [low, high] : seen.pieces) std::swap(low, high);
  }
  return seen;
}
VekSeenOfSegment VekFindSeenOfSegment(VekBaseUnknown* view, const VekMathPoint2D& from,
                                      const VekMathPoint2D& to) {
  const VekSegmentInBreaks seen = VekClipSegmentInBrokenView(view, from, to);
  if (seen.pieces.empty()) return VekSeenOfSegment::kNothing;
  // Both ends may be kept while a band is missing in between, so the number of pieces has to be
  // tested as well.
  return seen.pieces.size() == 1 && seen.startKept && seen.endKept ? VekSeenOfSegment::kAll
                                                                   : VekSeenOfSegment::kPart;
}

HRESULT TranslateWithBroken(VekBaseUnknown* element, const VekMathPoint2D* points, VekMathPoint2D* out,
                            int count) {
  if (!points || !out || count < 1) return E_INVALIDARG;
  // All points get the move of the middle one, so the shape is not squeezed where a band shrinks.
  // Of five points that is the third; of four it is halfway between the second and third. The move
  // is found before anything is written, so out may be the same array as points.
  VekMathPoint2D middle = points[(count - 1) / 2], moved;
  if (count % 2 == 0) middle = middle + (points[count / 2] - middle) * 0.5;
  GetPointInBrokenView(FindViewOf(element), middle, moved);
  for (int i = 0; i < count; ++i) out[i] = points[i] + (moved - middle);
  return S_OK;
}

HRESULT TranslateBagRepWithPoint(Vek2DBagRep* group, const VekMathPoint2D& point, VekBaseUnknown* element) {
  if (!group) return E_INVALIDARG;
  VekMathPoint2D moved;
  GetPointInBrokenView(FindViewOf(element), point, moved);
  VekMathVector2D move = moved - point;
  if (move.SquareNorm() == 0) return S_OK;
  const float translation[2] = {static_cast<float>(move.GetX()), static_cast<float>(move.GetY())};
  Vek3x3Matrix matrix(translation);
  // The move is combined with a matrix that is already there, so calling this twice for one group
  // moves it twice.
  group->SetMatrix(group->GetMatrix() ? *group->GetMatrix() * matrix : matrix);
  return S_OK;
}

// ---- Unfolded sections ----

HRESULT GetDepliTransfo(VekBaseUnknown* object, VekMathTransformation** transformation) {
  if (!object || !transformation) return E_INVALIDARG;
  // A line of the profile lies in the sketch that its section holds.
  VekISpecObject_var feature = object, section = feature;
  while (section && !section->Supports(VekISection::ClassId())) section = section->GetFather();
  // Fails as well for a section that is not set to be unfolded, so callers can take a failure as
  // nothing to apply.
  if (!section || VekFields(section).GetInteger("Depli") == 0) return E_FAIL;
  VekListValVekI2DWFGeometry_var lines;
  VekISketch_var profile = VekISection_var(section)->GetSketch();
  // Asked for the section as a whole, this takes the first line of its profile; asked for a line,
  // it takes that line.
  if (section == feature && profile) profile->GetComponents("VekI2DLine", lines);
  VekI2DLine_var line = lines.Size() ? VekBaseUnknown_var(lines[1]) : VekBaseUnknown_var(feature);
  return line ? VekISection_var(section)->GetUnfoldTransformation(line, transformation) : E_FAIL;
}
