// How the lines that the raster engine finds become primitives of the view.
#include <cmath>

#include "computation/raster_computer.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/objects.h"
#include "startup/switches.h"

// ---- What comes back ----

void VekDrwHRVComputer::TakeStretch(void* computer, int body, unsigned group, int tag, int, Vek3DRep* rep,
                                    VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes,
                                    int hidden, int kind, int area, float* xyz, int points, int closed, int,
                                    int, VekGraphicAttributeSet*) {
  // A missing rep counts as not being a skin, and the cast below turns a null primitive into a
  // null edge, so neither has to be there. The attributes do: they are copied without a test.
  const bool isOfSkin = rep && rep->GetGraphicAttributeSet().GetKind() == VekGraphicAttributeSet::kSkin;
  const auto* edge = dynamic_cast<const Vek3DLineGP*>(primitive);
  const bool isSeamless = edge && edge->GetBend() == Vek3DLineGP::kSeamless;
  Stretch stretch{body,        group, unsigned(tag), VekHRVVisibility(hidden),
                  closed != 0, kind,  area,          isOfSkin,
                  isSeamless,  {}};
  stretch.attributes = *attributes;
  stretch.points.reserve(points);
  auto& self = *static_cast<VekDrwHRVComputer*>(computer);
  // Each point takes three floats, so point i begins at xyz + 3 * i.
  for (int i = 0; i < points; ++i) stretch.points.push_back(self.PlacePoint(xyz + 3 * i));
  self.Draw(stretch);
}

// Takes a single point, which is kept or dropped as a whole and goes to Store without passing
// through Draw. Its source names only the operator of the slice; lines may fall back on a 3D
// operator through FindOperator.
void VekDrwHRVComputer::TakePoint(void* computer, int body, unsigned group, int, Vek3DRep* rep,
                                  VekGraphicPrimitive* primitive, VekGraphicAttributeSet*, float* xyz) {
  auto& self = *static_cast<VekDrwHRVComputer*>(computer);
  auto* marker = dynamic_cast<Vek3DMarkerGP*>(primitive);
  if (self.drawsCustomPointsOnly_ && !dynamic_cast<Vek3DCustomRep*>(rep)) return;
  const VekMathPoint2D point = self.Project(self.PlacePoint(xyz));
  if (!self.cutter_->Keeps(point)) return;
  const float xy[] = {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())};
  // A nonzero pointSymbol_ goes before the symbol of the marker. Zero leaves the choice to the
  // marker, and stays zero if the primitive is not one.
  const int symbol = self.pointSymbol_ || !marker ? self.pointSymbol_ : marker->GetSymbolType();
  self.Store(new Vek2DMarkerGP(xy, 1, symbol), primitive->GetTag(), {body, group, self.slice_->source},
             self.dressup_.vivid);
}

// They count from the origin of the view.
VekMathPoint VekDrwHRVComputer::PlacePoint(const float* xyz) const {
  // This is only a shift: the axes stay those of the model, and turning into the view is left to
  // Project.
  return request_.plane.GetOrigin() + VekMathVector(xyz[0], xyz[1], xyz[2]);
}
VekMathPoint2D VekDrwHRVComputer::Project(const VekMathPoint& point) const {
  double x = 0, y = 0;
  // The transformation of the slice has to come first, since the plane of the view knows nothing
  // of how an unfolded profile is laid out.
  request_.plane.Project(slice_->toView * point, x, y);
  return {x, y};
}

// ---- Lines ----

namespace {

// Edges of meshes come in many pieces.
std::vector<VekMathPoint2D> Straighten(const std::vector<VekMathPoint2D>& points, double tolerance) {
  // Gives two points if all of them lie on one straight line, else the points as they came. The
  // list must not be empty.
  const VekMathPoint2D& first = points.front();
  // The first point that is clearly away from the start gives a direction to sort by; nearer ones
  // would give one made of rounding errors.
  auto far = std::find_if(points.begin(), points.end(),
                          [&](const VekMathPoint2D& point) { return point.DistanceTo(first) > tolerance; });
  // All points lie around the start, so there is no direction to measure along.
  if (far == points.end()) return {first, points.back()};
  const double slack = Switch::DRW_GEN_HRV_OLD_ACCURACY ? 5 * tolerance : tolerance;
  VekMathPoint2D low = first, high = first;
  // The line may double back or start in its middle, so its extremes count, not its ends: (2,0),
  // (10,0), (0,0) gives (0,0) and (10,0).
  for (const VekMathPoint2D& point : points) {
    const VekMathVector2D along = *far - first;
    if ((point - first) * along > (high - first) * along) high = point;
    if ((point - first) * along < (low - first) * along) low = point;
  }
  // The cross product is the distance from the line times the length of along, hence the factor on
  // the other side. With a slack of 0.001, (0,0), (5,0.0005), (10,0) compares 0.005 with 0.01 and
  // becomes straight.
  const VekMathVector2D along = high - low;
  for (const VekMathPoint2D& point : points)
    if (std::abs((point - low) ^ along) > slack * along.Norm()) return points;
  return {low, high};
}

// Tells whether a point lies on the way between two others, to within kNear sideways. Lengthwise
// there is no such margin: the foot of the point must fall between both ends.
bool LiesBetween(const VekMathPoint2D& point, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  constexpr double kNear = 1e-4;
  const VekMathVector2D way = to - from;
  if (way.Norm() <= kNear) return point.DistanceTo(from) <= kNear;  // a line may come back on itself
  const double along = (point - from) * way;
  return along >= 0 && along <= way.SquareNorm() && std::abs((point - from) ^ way) <= kNear * way.Norm();
}

// Where a cut runs across the triangles of a face, most points lie between two others. Without them an arc
// has its points on the arc again.
std::vector<VekMathPoint2D> DropPointsBetween(std::vector<VekMathPoint2D> points, bool isClosed) {
  if (isClosed) {
    // A ring may start in the middle of a side, and the loop below never drops its first point. So
    // it is turned until it starts at a corner, at most once round.
    for (std::size_t i = 1; i < points.size() && LiesBetween(points[0], points.back(), points[1]); ++i)
      std::rotate(points.begin(), points.begin() + 1, points.end());
    // With the start repeated at the end, the last point of the ring has a neighbour to be
    // compared with. The copy itself never gets into the corners.
    points.push_back(points.front());
  }
  std::vector<VekMathPoint2D> corners{points.front()};
  auto last = points.begin();  // of the corners
  for (auto point = last + 1; point + 1 < points.end(); ++point) {
    // All points since the last corner are tested against the new way, not just the latest one.
    // Otherwise a gentle arc could be dropped point by point. For (0,0), (1,0), (2,0), (2,1) the
    // second point goes, and the third stays because (1,0) is off the way from (0,0) to (2,1).
    auto isBetween = [&](const VekMathPoint2D& each) { return LiesBetween(each, *last, point[1]); };
    if (std::all_of(last + 1, point + 1, isBetween)) continue;
    corners.push_back(*point);
    last = point;
  }
  if (!isClosed) corners.push_back(points.back());
  return corners;
}

// White is for screens: on paper it is black.
LineDressup InColorOf(const VekGraphicAttributeSet& attributes, LineDressup look) {
  // Only the colour is replaced; the line type, thickness and visibility of the look passed in
  // stay.
  unsigned red = 0, green = 0, blue = 0;
  attributes.GetColor(red, green, blue);
  const int color[] = {int(red), int(green), int(blue)};
  const bool isWhite = red + green + blue == 3 * 255;
  for (int i = 0; i < 3; ++i) look.color[i] = isWhite ? 0 : color[i];
  return look;
}

}  // namespace

// Projects a stretch, chooses its look, cuts it to the part of the view that the slice shows, and
// hands the pieces to the list or the stabilizer they belong to.
void VekDrwHRVComputer::Draw(const Stretch& stretch) {
  if (stretch.points.size() < 2) return;
  Points points;
  points.reserve(stretch.points.size() + 1);
  VekMathBox2D box;
  for (const VekMathPoint& point : stretch.points) {
    points.push_back(Project(point));
    box.AddPoint(points.back());
  }
  // A round face comes as flat pieces: one that begins at a border may seem to begin beside it.
  const double sag =
      stretch.kind == VekHRVSharpEdge ? 0 : VekGetSagOfShapes(engine_->GetBox(stretch.body).GetDiagonal());
  // The box grows before it is judged, so that a line which only seems to miss the border by the
  // sag is still given to PutOnSides.
  box.Inflate(sag);
  const LineCutter::Fate fate = cutter_->Judge(box);
  if (fate == LineCutter::kMayBeCut) cutter_->PutOnSides(points, sag);
  // Bodies are numbered from 1. The address is compared, not the plane: a body that FindCut leaves
  // whole, or gives the cut of the section, counts as covering cuts.
  const bool isCut = IsCut(stretch);
  const bool coversCuts =
      slice_->kind != VekDrwHRVSlice::kUncut && FindCut(*slice_, bodies_[stretch.body - 1]) != &slice_->cut;
  if (generatesPatterns_ && request_.CutsBodies() && (isCut || coversCuts))
    faceEdges_.push_back({DropPointsBetween(points, stretch.isClosed), stretch.body, stretch.isClosed});

  // A null look ends the work here, after the edges for patterns were noted: these are needed
  // whole, even if the line itself is not drawn.
  const LineDressup* look = ChooseDressup(stretch);
  if (!look) return;
  const LineDressup own = Switch::DRWColorApproximateInternal ? InColorOf(stretch.attributes, *look) : *look;
  // Untagged cut edges share group 0, and so one stabilizer for the body, operator and kind of
  // cut.
  const unsigned group = stretch.kind == VekHRVCutEdge && !stretch.tag ? 0 : stretch.group;
  const Source source{stretch.body, group, FindOperator(), isCut};
  constexpr double kNear = 0.001;
  // The look is told by its address, so ChooseDressup has to return the members themselves and not
  // copies. Lines with the clipping look and straight ones along a border are set aside with their
  // slice; the others are stored at once. Borders only matter if there are several slices.
  auto store = [&](const Points& line, bool isClosed) {
    const Points edge = Straighten(line, kNear);
    const bool isStraight = slices_.size() > 1 && !isClosed && edge.size() == 2;
    if (look == &dressup_.clipping3D) {
      walls_.push_back({line, slice_, source, stretch.tag, own});
    } else if (isStraight && cutter_->RunsAlongBorder(edge.front(), edge.back())) {
      onBorders_.push_back({{edge, slice_, source, stretch.tag, own}, look == &dressup_.hidden, {}});
    } else {
      StoreLine(line, isClosed, stretch.tag, source, own);
    }
    const bool mayEndOnBorder =
        request_.CutsBodies() && look != &dressup_.clipping3D && look != &dressup_.hidden;
    if (mayEndOnBorder && !isClosed && line.size() > 1) NoteEnds(line);
  };
  // With any other fate than these two, nothing is stored.
  if (fate == LineCutter::kStays) store(points, stretch.isClosed);
  if (fate == LineCutter::kMayBeCut)
    for (const Points& piece : cutter_->Cut(points, stretch.isClosed)) {
      // A piece is open even if it was cut from a ring. Both of its ends are noted as crossings.
      store(piece, false);
      crossings_.insert(crossings_.end(), {piece.front(), piece.back()});
    }
}

// So lines tell the outlines that a 3D box leaves from its cuts.
VekBaseUnknown* VekDrwHRVComputer::FindOperator() const {
  // The operator of the slice goes first, then the first 3D operator, whose list counts from 1.
  // The result is null without either.
  if (slice_->source) return slice_->source;
  return request_.operators3D.Size() ? request_.operators3D[1].Get() : nullptr;
}

// Cut edges of the areas in ends_ do not count as cut: they look like ordinary edges, and a slice
// that shows only cut faces leaves them out.
bool VekDrwHRVComputer::IsCut(const Stretch& stretch) const {
  return stretch.kind == VekHRVCutEdge && !ends_.count(stretch.area);
}

// Edges between faces that go over into each other are no outlines. Among them, fillets have theirs where the
// curvature changes.
const LineDressup* VekDrwHRVComputer::ChooseDressup(const Stretch& stretch) const {
  // The order of the tests decides. Tangent edges are dealt with before hidden ones, so a hidden
  // tangent edge is not drawn at all. Among cut edges, those in limits_ come before skins, and
  // skins before solids. Null means that nothing is drawn.
  const bool isCut = IsCut(stretch), isHidden = stretch.visibility != VekHRVVisible;
  if (isHidden && !bodies_[stretch.body - 1].showsHidden) return nullptr;
  if (stretch.visibility == VekHRVHiddenUnderLine) return nullptr;
  if (!isCut && slice_->kind == VekDrwHRVSlice::kSectionCut) return nullptr;
  if (stretch.kind == VekHRVTangentEdge) {
    const bool isBorder = request_.fillets == VekFilletBoundaries && !stretch.isSeamless;
    return (drawsSmoothEdges_ || isBorder) && !isHidden ? &smooth_ : nullptr;
  }
  if (isHidden) return &dressup_.hidden;
  if (isCut && limits_.count(stretch.area)) return &dressup_.clipping3D;
  if (isCut && stretch.isOfSkin) return &dressup_.skinSection;
  return isCut && dressup_.usesStyle ? &dressup_.solidSection : &dressup_.vivid;
}

void VekDrwHRVComputer::StoreLine(const Points& line, bool isClosed, unsigned tag, const Source& source,
                                  const LineDressup& look) {
  // Requests of a lower version keep all points that are not exactly between others.
  constexpr int kStraightens = 5017001;
  // Of what runs towards the eye there is but a point.
  const double near = tolerance_ / 20;
  auto isAtStart = [&](const VekMathPoint2D& point) { return point.DistanceTo(line.front()) < near; };
  if (!look.visible || std::all_of(line.begin(), line.end(), isAtStart)) return;
  const bool mayBeStraight = line.size() > 2 && request_.version >= kStraightens;
  Points points = mayBeStraight ? Straighten(line, tolerance_) : line;
  // Straighten may have left two points of the ring. It has to be opened before DropPointsBetween,
  // which would treat them as a ring otherwise.
  isClosed &= points.size() > 2;  // a ring that is seen from the side is none
  points = DropPointsBetween(std::move(points), isClosed);
  std::vector<float> xy;
  xy.reserve(2 * points.size());
  for (const VekMathPoint2D& point : points)
    xy.insert(xy.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
  const int count = static_cast<int>(points.size());
  int kind = count > 2 ? Vek2DLineGP::kOpen : Vek2DLineGP::kSegments;
  // The points hold the start of a ring only once, so the kind has to tell that it is closed.
  if (isClosed) kind = Vek2DLineGP::kClosed;
  auto* primitive = new Vek2DLineGP(xy.data(), count, 1, kind);
  primitive->SetPolyline(count > 2);
  Store(primitive, tag, source, look);
}

void VekDrwHRVComputer::Store(VekGraphicPrimitive* primitive, unsigned tag, const Source& source,
                              const LineDressup& look) {
  // The handle takes the primitive before the early return, so that it has an owner even if there
  // is no stabilizer. Callers pass a new one and do not use it afterwards.
  const VekGraphicPrimitive_var owned = primitive;
  VekIDftHRVStabilizer* stabilizer = GetStabilizer(source);
  if (!stabilizer) return;
  VekGraphicAttributeSet attributes;
  attributes.SetLineType(look.lineType);
  attributes.SetThickness(look.thickness);
  // Without a style or the switch, the colour stays the one a new attribute set has.
  if (dressup_.usesStyle || Switch::DRWColorApproximateInternal)
    attributes.SetColor(look.color[0], look.color[1], look.color[2]);
  primitive->SetTag(tag);
  stabilizer->AddPrimitive(primitive, attributes);
}

VekIDftHRVStabilizer* VekDrwHRVComputer::GetStabilizer(const Source& source) {
  // A reference into the map, so what Receive fills in is kept for the next primitive of the same
  // source. If none could be made the entry stays null, and the next call tries again.
  VekIDftHRVStabilizer_var& stabilizer = stabilizers_[source];
  if (stabilizer) return stabilizer;
  const Body& body = bodies_[source.body - 1];
  // The body is first placed in the model, then moved by the slice.
  VekMathTransformation placement = slice_->toView * body.placement;
  factory_->CreateHRVStabilizerInView(body.owner, &placement, static_cast<int>(source.group),
                                      stabilizer.Receive());
  // Where nothing but cut faces is shown, their lines count as whole ones, as in exact views.
  const bool showsUncut = slice_->kind != VekDrwHRVSlice::kSectionCut;
  if (stabilizer && source.drawnBy) stabilizer->SetSectionData(source.drawnBy, source.isCut && showsUncut);
  return stabilizer;
}
