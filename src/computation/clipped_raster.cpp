#include "computation/clipped_raster.h"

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

// A marker has one.
static Points ReadPoints(const VekGraphicPrimitive& primitive) {
  const float* xy = nullptr;
  int count = 0;
  if (auto* marker = dynamic_cast<const Vek2DMarkerGP*>(&primitive)) marker->GetPoints(xy, count);
  if (auto* line = dynamic_cast<const Vek2DLineGP*>(&primitive)) line->GetPoints(xy, count);
  Points points;
  for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
  return points;
}

static VekGraphicPrimitive_var Move(const VekGraphicPrimitive& primitive, const VekMathVector2D& offset) {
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
  const LineCutter::Fate fate = count ? cutter.Judge(box) : LineCutter::kGoes;
  if (fate == LineCutter::kStays) stays_.push_back({owned, entry.attributes});
  if (fate != LineCutter::kMayBeCut) return fate == LineCutter::kStays;

  Points points = ReadPoints(line);
  const int kind = line.GetLineKind(), step = kind == Vek2DLineGP::kSegments ? 2 : count;
  std::vector<Points> pieces;
  for (int i = 0; i + step <= count; i += step) {
    const Points part(points.begin() + i, points.begin() + i + step);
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

// ---- A result ----

ClippedRaster::ClippedRaster(const VekIDftHRVStabilizer_var& source, const LineCutter& cutter)
    : source_(source) {
  const Vek2DCustomRep* rep = source->GetRep();
  for (int i = 0; rep && i < rep->GetSize(); ++i) {
    Entry entry{rep->GetGP(i), {}};
    rep->GetAttribut(i, entry.attributes);
    if (dynamic_cast<Vek2DMarkerGP*>(entry.primitive.Get()))
      isWhole_ &= AddMarker(entry, cutter);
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
