// The edges of cut bodies: of the cut face, of what lies behind it, and those where a partial section ends.
#include <algorithm>
#include <cmath>

#include "computation/hlr_computer.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/styles/style_services.h"
#include "preprocessing/hand_drawn.h"
#include "visualisation/zig_zags.h"

void VekDrwHLRComputer::SetSectionEdgeProperties(VekIDrawItem& item, const Record& record,
                                                 const LineDressup& line, bool withColor) {
  constexpr int kSourceMayWin = 5020000, kPartialSection = 4;
  const int* own = record.solid->GraphicPriority;
  auto priority = [&](int property) { return own[property] && request_.version >= kSourceMayWin ? 1 : 4; };
  item.SetLineType(priority(1), GetLineTypeOfStyle(line.lineType));
  if (usesStyle_ && withColor) item.SetColor(priority(0), line.color[0], line.color[1], line.color[2]);
  item.SetWidth(priority(2), line.thickness);

  const bool isPartial = usesStyle_ && line.lineType == kPartialSection && drawsPartialSectionEdgesWavy_ &&
                         priority(1) == 4 && request_.section;
  if (isPartial && (partialEdges_.empty() || !partialEdges_.back().first.IsEqual(&item)))
    partialEdges_.emplace_back(&item, &record);
}

void VekDrwHLRComputer::MakeLookLikeSection(VekIDrawItem& item, const Record& record) {
  if (section_.visible)
    SetSectionEdgeProperties(item, record, section_);
  else
    item.SetShowMode(VekDrwNotDrawn);
}

// `state`: 0 for the first face of the edge, then 1 once it looks like a section, -1 like a cut solid.
void VekDrwHLRComputer::DressBySection(Record& record, VekHLRFace& face, const FaceInfo& info,
                                       VekIDrawItem& item, int& state) {
  constexpr int kBreakoutsAreWires = 5016000, kOneLookAnEdge = 5014002;
  const int version = request_.version;
  const bool isWire =
      VekI2DWFGeometry_var(info.tool) || (version >= kBreakoutsAreWires && VekIDftGenBreakOut_var(info.tool));
  if (!isWire) {
    const bool wasDressed = state >= 1;
    if (version < kOneLookAnEdge && section_.visible && wasDressed)
      item.SetShowMode(VekDrwNotDrawn);
    else if (!wasDressed &&
             (version >= kOneLookAnEdge || (section_.visible && info.code != VekDrwHLRInfoTools::kScrew)))
      MakeLookLikeSection(item, record);
    state = 1;
    item.ClearProvenance();
    return;
  }
  if (CountCutPlanes(record, face) == 1) return;
  if (!record.Is(Record::kSolidSection) || IsSolidFace(record)) {
    if (usesStyle_ && state == 0 && !isOfDetail_) {
      SetSectionEdgeProperties(item, record, solidSection_, !inheritsSolidColor_);
      state = -1;
    }
  } else if (state == 0) {
    MakeLookLikeSection(item, record);
    state = 1;
  }
}

// Where the edge lay in a face before the cut, or on an edge of the body, it belongs to the solid.
bool VekDrwHLRComputer::IsSolidFace(const Record& record) const {
  VekEdge* edge = browser_->Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  if (!edge) return true;
  const VekListPtrVekGeometry ancestors = record.GetAncestors(edge);
  return std::any_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekCell_var cell = ancestor;
    return VekFace_var(ancestor) || (cell && body && body->BelongsTo(cell));
  });
}

int VekDrwHLRComputer::CountCutPlanes(const Record& record, VekHLRFace& face) const {
  VekBody* body = record.solid->RetrievedBody;
  int planes = 0;
  if (!face.Get3DFace() || !record.Journal() || !body) return 0;
  for (VekGeometry* ancestor : record.GetAncestors(face.Get3DFace(), 1))
    if (VekFace_var original = ancestor) planes += original->GetPlane() && body->BelongsTo(original);
  return planes;
}

// ---- Where a section changes its plane ----

// Between its planes a section makes faces that are seen edge-on. Where a cut face ends, a wall of the body
// may stand as well.
void VekDrwHLRComputer::NoteStep(const Record& record, int line) {
  bool isAtStep = false;
  VekFace* cut = nullptr;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !VekDrwHLRInfoTools::IsOfCut(info->code)) continue;
    if (!IsSeenEdgeOn(*face))
      cut = face->Get3DFace();
    else if (info->code == VekDrwHLRInfoTools::kSectionFace)
      isAtStep = true;
  }
  if (isAtStep && line >= 0) stepLines_.push_back({line, &record, false});
  double* coordinates = nullptr;
  int count = 0;
  if (!cut || FAILED(browser_->GetPoints2D(coordinates, count))) return;
  const std::unique_ptr<double[]> xy(coordinates);
  if (count < 2) return;
  const VekMathPoint2D from(xy[0], xy[1]), to(xy[2 * count - 2], xy[2 * count - 1]);
  // The edge of a bore may begin and end there.
  for (int i = 1; i < count; ++i)
    if (!steps_->IsAtStep(from, {xy[2 * i], xy[2 * i + 1]})) return;
  const bool showsBody = request_.section->type != VekSectionFacesOnly;
  if (!isAtStep && showsBody && line >= 0) stepLines_.push_back({line, &record, true});
  VekMathBox box;
  cut->GetBoundingBox(box);
  double x = 0, y = 0;
  request_.plane.Project(record.placement * box.GetCenter(), x, y);
  // Of an unfolded section each piece has a record of its own.
  steps_->AddEdge({record.owner.Get(), record.solid->RetrievedBody.Get()}, {x, y}, from, to);
}

// Where hatching ends on one side, the body has an outline, and only there.
void VekDrwHLRComputer::OutlineSteps() {
  for (const auto& [line, record, isOfModel] : std::exchange(stepLines_, {})) {
    const VekIDrawItem_var item = items_[line];
    const VekPLine_var geometry = item->IsNull() ? nullptr : item->GetGeom();
    if (!geometry || VekDrwIsHiddenLine(item->GetShowMode())) continue;
    // No edge of the model stands behind the line: by this it is found again.
    const int segment = isOfModel ? 0 : steps_->FindSegment(geometry->GetStart(), geometry->GetEnd());
    if (segment) {
      item->SetSectionData(request_.section->segments[segment - 1].line);
      item->SetOperatorSegmentNumber(segment);
    }
    auto dress = [&](VekIDrawItem& piece, bool goesOn) {
      if (goesOn == !isOfModel) return;  // it looks like that already
      if (goesOn) return MakeLookLikeSection(piece, *record);
      if (piece.GetShowMode() == VekDrwNotDrawn) piece.SetShowMode(VekDrwVisible);
      usesStyle_ ? SetSectionEdgeProperties(piece, *record, solidSection_, !inheritsSolidColor_)
                 : ApplyDefault(piece);
    };
    const std::vector<SectionSteps::Piece> pieces = steps_->Split(geometry->GetStart(), geometry->GetEnd());
    for (std::size_t i = 1; i < pieces.size(); ++i)
      if (const int added = AddPiece(line, pieces[i].from, pieces[i].to); added >= 0)
        dress(*items_[added], pieces[i].goesOn);
    if (pieces.size() > 1) item->SetGeom(geoFactory_->CreatePLine(pieces[0].from, pieces[0].to, plane_));
    if (!pieces.empty()) dress(*item, pieces[0].goesOn);
  }
}

// ---- Where a partial section ends ----

// The cut reaches a little past its profile.
static constexpr double kPastProfile = 0.01;

void VekDrwHLRComputer::DrawPartialSectionEdges() {
  VekIDftGenParamAccess_var access = feature_;
  VekUnicodeString look;
  if (access) {
    access->SetViewForGVSAccess(VekIDftGenView_var(feature_));
    VekDftGVSToolbox::GetGVSAttribute(access, "ViewDressup.Operators.Section.PartialSectionEdge", look);
  }
  if (look == "Wavy") DrawWavyEdges();
  if (look == "HandDrawn") DrawEdgesByHand();
}

void VekDrwHLRComputer::GiveStroke(VekIDrawItem& item, const VekMathSetOfPointsND& points,
                                   const int (&color)[3]) const {
  item.SetGeom(geoFactory_->CreatePSpline(points, plane_));
  item.SetColor(2, color[0], color[1], color[2]);
  item.SetWidth(2, wavy_.thickness);
  item.SetLineType(2, wavy_.lineType);
}

static std::vector<VekMathPoint2D> PointsAlong(VekCurve* curve, const VekDftGenCoordConvertor& convertor) {
  std::vector<VekMathPoint2D> points;
  if (!curve) return points;
  VekOwned<VekCurveTessellator> tessellator(
      VekZulCreateCurveTessellator(curve, curve->GetStartParam(), curve->GetEndParam(), 1.0, VekPI / 4));
  if (!tessellator) return points;
  tessellator->Run();
  VekMathPoint* inSpace = nullptr;
  int count = 0;
  tessellator->GetPoints(inSpace, count);
  std::unique_ptr<VekMathPoint[]> owned(inSpace);
  for (int i = 0; i < count; ++i) {
    VekMathPoint2D point;
    convertor.SpaceToView(inSpace[i], point);
    points.push_back(point);
  }
  return points;
}

// `alongView`: the profile runs across the view, and strokes stand at right angles to the edge.
static std::vector<VekMathPoint2D> ComputeWave(const VekMathPoint2D& from, const VekMathPoint2D& to,
                                               int strokes, bool alongView) {
  const double dx = to.GetX() - from.GetX(), dy = to.GetY() - from.GetY();
  std::vector<VekMathPoint2D> wave{from};
  if (alongView) {
    for (int s = 1; s < strokes; ++s) {
      const double side = (s % 2 ? 1 : -1) * 0.08;
      wave.emplace_back(from.GetX() + s * dx / strokes + side * std::abs(dy),
                        from.GetY() + s * dy / strokes + side * std::abs(dx));
    }
  } else {
    const int steps = 2 * strokes;
    VekMathPoint2D point = from;
    for (int s = 1; s < steps; ++s) {
      const double wide = s % 2 ? 1 : 3, high = s % 2 ? 3 : 1;
      point = {point.GetX() + wide * dx / steps, point.GetY() + high * dy / steps};
      if (std::abs(point.GetX() - to.GetX()) < 0.001 || std::abs(point.GetY() - to.GetY()) < 0.001) break;
      wave.push_back(point);
    }
  }
  wave.push_back(to);
  return wave;
}

// More strokes for bodies that are long and narrow; always an even number.
static int CountStrokes(VekBody* body, bool vertical) {
  VekMathBox box;
  body->GetBoundingBox(box);
  const double a = box.GetXMax() - box.GetXMin();
  const double b = vertical ? box.GetZMax() - box.GetZMin() : box.GetYMax() - box.GetYMin();
  if (a <= 0 || b <= 0) return 4;
  const int strokes = static_cast<int>(std::min(std::round(std::max(a / b, b / a)), 1000.0)) + 4;
  return strokes + strokes % 2;
}

bool VekDrwHLRComputer::IsPartialEdge(const VekIDrawItem_var& item,
                                      const std::vector<VekMathPoint2D>& profile, int unfoldMode,
                                      bool vertical) const {
  if (profile.size() < 3 || unfoldMode > VekSectionUnfolded) return true;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 1, view_);
  const VekDftGenCoordConvertor convertor(view_);
  const std::vector<VekMathPoint2D> points = PointsAlong(item->GetGeom(), convertor);
  if (unfoldMode == VekSectionAsDrawn) {
    auto position = [&](const VekMathPoint2D& p) { return vertical ? p.GetY() : p.GetX(); };
    return std::any_of(points.begin(), points.end(), [&](const VekMathPoint2D& p) {
      return std::abs(position(p) - position(profile.front())) < kPastProfile ||
             std::abs(position(p) - position(profile.back())) < kPastProfile;
    });
  }
  // Two pieces of an aligned section meet in edges that lie on each other: neither is an end.
  auto same = [&](const VekMathPoint2D& a, const VekMathPoint2D& b) { return a.DistanceTo(b) <= tolerance; };
  for (const auto& [other, record] : partialEdges_) {
    if (other.IsEqual(item) || points.size() < 2) continue;
    const std::vector<VekMathPoint2D> there = PointsAlong(other->GetGeom(), convertor);
    if (there.size() >= 2 && ((same(points[0], there[0]) && same(points[1], there[1])) ||
                              (same(points[0], there[1]) && same(points[1], there[0]))))
      return false;
  }
  return true;
}

void VekDrwHLRComputer::DrawWavyEdges() {
  if (!request_.section || request_.section->segments.empty() || !geoFactory_) return;
  const std::vector<VekMathPoint> points = request_.section->GetPoints();
  const VekDftGenCoordConvertor convertor(view_);
  std::vector<VekMathPoint2D> profile(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) convertor.SpaceToView(points[i], profile[i]);
  bool alongView = false, vertical = false;
  if (points.size() == 2) {
    const VekMathVector segment = points[1] - points[0];
    const VekMathVector u = request_.plane.GetFirstDirection(), v = request_.plane.GetSecondDirection();
    vertical = (segment ^ v).Norm() < 1e-6 * segment.Norm();
    alongView = vertical ? std::abs(segment * u) < 1e-6 * segment.Norm()
                         : (segment ^ u).Norm() < 1e-6 * segment.Norm();
  }

  std::vector<std::pair<VekIDrawItem_var, const Record*>> ends;
  for (const auto& edge : partialEdges_)
    if (IsPartialEdge(edge.first, profile, request_.section->unfolding, vertical)) ends.push_back(edge);
  for (const auto& [item, record] : ends) {
    const std::vector<VekMathPoint2D> along = PointsAlong(item->GetGeom(), convertor);
    if (along.size() < 2 || !record->solid->Body) continue;
    const std::vector<VekMathPoint2D> wave =
        ComputeWave(along[0], along[1], CountStrokes(record->solid->Body, vertical), alongView);
    VekMathSetOfPointsND set(2);
    for (const VekMathPoint2D& point : wave) {
      const double coordinates[2] = {point.GetX(), point.GetY()};
      set.AddPoint(coordinates);
    }
    GiveStroke(*item, set, wavy_.color);
  }
}

// ---- By hand ----

// The profile's own ends lie on a line through the view; its pieces meet in edges that are none.
std::vector<VekIDrawItem_var> VekDrwHLRComputer::FindEndsOfProfile() const {
  const SectionProfile& section = *request_.section;
  const VekDftGenCoordConvertor convertor(view_);
  VekMathPoint2D first, second;
  convertor.SpaceToView(section.segments[0].start, first);
  convertor.SpaceToView(section.segments[0].end, second);
  const VekMathDirection2D along(second - first);
  double length = 0;
  for (const SectionSegment& segment : section.segments)
    if (segment.cuts) length += segment.start.DistanceTo(segment.end);
  auto isEnd = [&](const VekMathPoint2D& point) {
    const double at = (point - first) * along;
    return std::abs(at) < kPastProfile || std::abs(at - length) < kPastProfile;
  };

  std::vector<VekIDrawItem_var> ends;
  for (const auto& [item, record] : partialEdges_) {
    const std::vector<VekMathPoint2D> points = PointsAlong(item->GetGeom(), convertor);
    if (section.segments.size() == 1 || (!points.empty() && (isEnd(points.front()) || isEnd(points.back()))))
      ends.push_back(item);
  }
  return ends;
}

// One edge may be too short for a stroke; the others are drawn all the same.
void VekDrwHLRComputer::DrawEdgesByHand() {
  constexpr int kGrey[] = {10, 10, 10};
  if (!request_.section || request_.section->segments.empty() || !geoFactory_) return;
  // An end of the cut lies on no line of the profile that could give a seed: the section itself does.
  const unsigned seed = VekISpecObject_var(request_.section->section)->GetTimeStamp();
  SeedHandDrawnStyle(nullptr, &seed);
  for (const VekIDrawItem_var& item : FindEndsOfProfile()) {
    VekMathSetOfPointsND points(2);
    if (SUCCEEDED(ApplyHandDrawnStyle(item, feature_, &points))) GiveStroke(*item, points, kGrey);
  }
}
