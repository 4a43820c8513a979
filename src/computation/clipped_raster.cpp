#include "computation/clipped_raster.h"

#include <cmath>

#include "platform/drafting/links.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/representations.h"
#include "visualisation/hrv_toolbox.h"
#include "visualisation/zig_zags.h"

using Points = LineCutter::Points;

// ---- Lines and markers ----

static VekGraphicPrimitive_var MakeLine(const Points& points, int kind, unsigned tag) {
  std::vector<float> xy;
  for (const VekMathPoint2D& point : points)
    xy.insert(xy.end(), {static_cast<float>(point.GetX()), static_cast<float>(point.GetY())});
  auto* line = new Vek2DLineGP(xy.data(), static_cast<int>(points.size()), 1, kind);
  line->SetPolyline(points.size() > 2);
  line->SetTag(tag);
  return line;
}

// So finely that a piece of it ends on the line that cuts it.
static Points TraceArc(const Vek2DArcCircleGP& arc) {
  constexpr double kStep = VekPI / 360;
  float center[2];
  arc.GetCenter(center);
  const double start = arc.GetStartAngle(), sweep = arc.GetEndAngle() - start;
  const int steps = std::max(1, static_cast<int>(std::lround(std::abs(sweep) / kStep)));
  Points points;
  for (int i = 0; i <= steps; ++i) {
    const double angle = start + sweep * i / steps;
    points.emplace_back(center[0] + arc.GetRadius() * std::cos(angle),
                        center[1] + arc.GetRadius() * std::sin(angle));
  }
  return points;
}

static VekGraphicPrimitive_var CopyArc(const Vek2DArcCircleGP& arc, double start, double end,
                                       const VekMathVector2D& offset = {}) {
  float center[2];
  arc.GetCenter(center);
  center[0] += static_cast<float>(offset.GetX());
  center[1] += static_cast<float>(offset.GetY());
  const VekGraphicPrimitive_var copy =
      new Vek2DArcCircleGP(center, arc.GetRadius(), static_cast<float>(start), static_cast<float>(end));
  copy->SetTag(arc.GetTag());
  return copy;
}

// A marker has one.
static Points ReadPoints(const VekGraphicPrimitive& primitive) {
  if (auto* arc = dynamic_cast<const Vek2DArcCircleGP*>(&primitive)) return TraceArc(*arc);
  const float* xy = nullptr;
  int count = 0;
  if (auto* marker = dynamic_cast<const Vek2DMarkerGP*>(&primitive)) marker->GetPoints(xy, count);
  if (auto* line = dynamic_cast<const Vek2DLineGP*>(&primitive)) line->GetPoints(xy, count);
  Points points;
  for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
  return points;
}

static VekGraphicPrimitive_var Move(const VekGraphicPrimitive& primitive, const VekMathVector2D& offset) {
  if (auto* arc = dynamic_cast<const Vek2DArcCircleGP*>(&primitive))
    return CopyArc(*arc, arc->GetStartAngle(), arc->GetEndAngle(), offset);
  Points points = ReadPoints(primitive);
  for (VekMathPoint2D& point : points) point = point + offset;
  if (auto* line = dynamic_cast<const Vek2DLineGP*>(&primitive))
    return MakeLine(points, line->GetLineKind(), line->GetTag());
  const float at[] = {static_cast<float>(points[0].GetX()), static_cast<float>(points[0].GetY())};
  const auto& marker = dynamic_cast<const Vek2DMarkerGP&>(primitive);
  VekGraphicPrimitive_var copy = new Vek2DMarkerGP(at, 1, marker.GetSymbolType());
  copy->SetTag(marker.GetTag());
  return copy;
}

bool ClippedRaster::AddMarker(const Entry& entry, const LineCutter& cutter) {
  const float* xy = nullptr;
  int count = 0;
  dynamic_cast<Vek2DMarkerGP&>(*entry.primitive).GetPoints(xy, count);
  if (!count || !cutter.Keeps({xy[0], xy[1]})) return false;
  stays_.push_back(entry);
  return true;
}

bool ClippedRaster::AddLine(const Entry& entry, const LineCutter& cutter) {
  VekGraphicPrimitive* plain = entry.primitive;
  if (entry.attributes.GetLineType() == kZigZagLine) {
    VekDrwHRVToolbox::CreateUnZigZagGP(entry.primitive, &plain);
    wholeZigZags_.push_back(ReadPoints(*plain));
  }
  const VekGraphicPrimitive_var owned = plain;
  auto& line = dynamic_cast<Vek2DLineGP&>(*plain);
  const float* xy = nullptr;
  int count = 0;
  line.GetPoints(xy, count);
  VekMathBox2D box;
  for (int i = 0; i < count; ++i) box.AddPoint({xy[2 * i], xy[2 * i + 1]});
  box.Inflate(cutter.GetSag());
  const LineCutter::Fate fate = count ? cutter.Judge(box) : LineCutter::kGoes;
  if (fate == LineCutter::kStays) stays_.push_back({owned, entry.attributes});
  if (fate != LineCutter::kMayBeCut) return fate == LineCutter::kStays;

  Points points = ReadPoints(line);
  const int kind = line.GetLineKind(), step = kind == Vek2DLineGP::kSegments ? 2 : count;
  std::vector<Points> pieces;
  for (int i = 0; i + step <= count; i += step) {
    Points part(points.begin() + i, points.begin() + i + step);
    cutter.PutOnSides(part, cutter.GetSag());  // the outline of a round face may seem to begin beside one
    for (Points& piece : cutter.Cut(part, kind == Vek2DLineGP::kClosed)) pieces.push_back(std::move(piece));
  }
  if (kind == Vek2DLineGP::kClosed) points.push_back(points.front());
  if (pieces.size() == 1 && pieces[0] == points) {
    stays_.push_back({owned, entry.attributes});
    return true;
  }
  for (const Points& piece : pieces)
    stays_.push_back(
        {MakeLine(piece, piece.size() > 2 ? Vek2DLineGP::kOpen : Vek2DLineGP::kSegments, line.GetTag()),
         entry.attributes});
  return false;
}

// As the border of a quick detail is one.
bool ClippedRaster::AddArc(const Entry& entry, const LineCutter& cutter) {
  const auto& arc = dynamic_cast<Vek2DArcCircleGP&>(*entry.primitive);
  constexpr double kJoined = 1e-5;
  Points points = TraceArc(arc);
  const std::size_t whole = points.size();
  const bool isClosed = arc.GetEndAngle() - arc.GetStartAngle() > 2 * VekPI - kJoined;
  if (isClosed) points.pop_back();
  const std::vector<Points> pieces = cutter.Cut(points, isClosed);
  if (pieces.size() == 1 && pieces[0].size() == whole && pieces[0].front() == points.front()) {
    stays_.push_back(entry);
    return true;
  }
  float xy[2];
  arc.GetCenter(xy);
  const VekMathPoint2D center(xy[0], xy[1]);
  for (const Points& piece : pieces) {
    const VekMathVector2D from = piece.front() - center, to = piece.back() - center;
    const double start = std::atan2(from.GetY(), from.GetX());
    double sweep = from.GetAngleTo(to);
    if (sweep <= 0) sweep += 2 * VekPI;
    stays_.push_back({CopyArc(arc, start, start + sweep), entry.attributes});
  }
  return false;
}

// ---- A result ----

ClippedRaster::ClippedRaster(const VekIDftHRVStabilizer_var& source, const LineCutter& cutter)
    : source_(source) {
  const Vek2DCustomRep* rep = source->GetRep();
  for (int i = 0; rep && i < rep->GetSize(); ++i) {
    Entry entry{rep->GetGP(i), {}};
    rep->GetAttribut(i, entry.attributes);
    if (dynamic_cast<Vek2DMarkerGP*>(entry.primitive.Get()))
      isWhole_ &= AddMarker(entry, cutter);
    else if (dynamic_cast<Vek2DArcCircleGP*>(entry.primitive.Get()))
      isWhole_ &= AddArc(entry, cutter);
    else
      isWhole_ &= dynamic_cast<Vek2DLineGP*>(entry.primitive.Get()) && AddLine(entry, cutter);
  }
}

std::vector<ClippedRaster> ClippedRaster::Split(std::size_t parts, const FindPart& findPart) const {
  std::vector<ClippedRaster> split(parts, ClippedRaster(source_));
  for (const Entry& entry : stays_)
    split[findPart(ReadPoints(*entry.primitive).front())].stays_.push_back(entry);
  for (ClippedRaster& part : split) part.isWhole_ = isWhole_ && part.stays_.size() == stays_.size();
  return split;
}

std::vector<Points> ClippedRaster::ListZigZags() const {
  std::vector<Points> zigZags;
  for (const Entry& entry : stays_)
    if (entry.attributes.GetLineType() == kZigZagLine) zigZags.push_back(ReadPoints(*entry.primitive));
  return zigZags;
}

void ClippedRaster::Trim() const {
  if (isWhole_) return;
  if (Vek2DCustomRep* rep = source_->GetRep()) rep->RemoveAllGP();
  for (const Entry& entry : stays_) source_->AddPrimitive(entry.primitive, entry.attributes);
}

VekIDftHRVStabilizer_var ClippedRaster::CopyTo(VekIDrwHLREltFactory& factory,
                                               const VekMathVector2D& offset) const {
  if (stays_.empty()) return nullptr;
  VekIDftLinkableObject_var instance;
  VekMathTransformation placement;
  VekBaseUnknown_var sectionData;
  int bodyTag = 0, cut = 0;
  source_->GetRepInstance(instance.Receive());
  source_->GetTransformation(&placement);
  source_->GetBodyTag(&bodyTag);
  VekIDftHRVStabilizer_var copy;
  if (FAILED(factory.CreateHRVStabilizerInView(instance, &placement, bodyTag, copy.Receive())))
    return nullptr;
  if (SUCCEEDED(source_->GetSectionData(sectionData.Receive(), &cut))) copy->SetSectionData(sectionData, cut);
  // Never the same primitives: lines of both views would count as one.
  for (const Entry& entry : stays_) copy->AddPrimitive(Move(*entry.primitive, offset), entry.attributes);
  return copy;
}
