#include "computation/clip_services.h"

#include "computation/contours.h"
#include "computation/line_cutter.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/sketch/curves.h"
#include "platform/visualisation/representations.h"
#include "visualisation/hrv_toolbox.h"

// ---- The shape ----

HRESULT VekDrwHrvClipServices::SetClippingProfile(const Points& profile) {
  if (profile.empty()) return E_INVALIDARG;
  region_ = {};
  region_.corners = profile;
  return S_OK;
}
HRESULT VekDrwHrvClipServices::SetClippingCircle(const VekMathPoint2D& center, double radius) {
  region_ = {};
  region_.center = center;
  region_.radius = radius;
  return S_OK;
}
HRESULT VekDrwHrvClipServices::AppendPointToProfile(const VekMathPoint2D& point) {
  if (region_.IsCircle()) return E_UNEXPECTED;
  region_.corners.push_back(point);
  return S_OK;
}
bool VekDrwHrvClipServices::IsProfileClosed() const {
  const Points& corners = region_.corners;
  return region_.IsCircle() || (!corners.empty() && corners.front() == corners.back());
}
bool VekDrwHrvClipServices::IsPointInsideClosedProfile(const VekMathPoint2D& point) const {
  return region_.Keeps(point);
}

namespace {

using Services = VekDrwHrvClipServices;
using Points = Services::Points;

// What is cut along the shape.
class Clipper : public LineCutter {
 public:
  Clipper(const ViewRegion& region, Services::RelimitType type)
      : LineCutter({Facing(region, type)}, region.plane, type == Services::kKeepInside) {}

 private:
  static ViewRegion Facing(ViewRegion region, Services::RelimitType type) {
    region.stays = type == Services::kKeepInside ? ViewRegion::kInside : ViewRegion::kOutside;
    return region;
  }
};

VekMathBox2D GetBox(const Points& points) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : points) box.AddPoint(point);
  return box;
}

// ---- Primitives of raster results ----

struct Entry {
  VekGraphicPrimitive_var primitive;
  VekGraphicAttributeSet attributes;
};

VekGraphicPrimitive_var MakeLine(const Points& points, int kind, const VekMathVector2D& offset) {
  std::vector<float> xy;
  for (const VekMathPoint2D& point : points)
    xy.insert(xy.end(), {static_cast<float>(point.GetX() + offset.GetX()),
                         static_cast<float>(point.GetY() + offset.GetY())});
  auto* line = new Vek2DLineGP(xy.data(), static_cast<int>(points.size()), 1, kind);
  line->SetPolyline(points.size() > 2);
  return line;
}

// What stays of the primitives, moved by an offset. Zig-zags come in their plain form, and take their own
// when they are stored.
class PrimitiveClipper {
 public:
  PrimitiveClipper(const LineCutter& cutter, const VekMathVector2D& offset)
      : cutter_(cutter), offset_(offset), isMoved_(offset.Norm() > 0) {}

  void Add(const Entry& entry) {
    const std::size_t before = stays.size();
    bool isWhole = false;
    if (auto* marker = dynamic_cast<Vek2DMarkerGP*>(entry.primitive.Get()))
      isWhole = AddMarker(*marker, entry.attributes);
    else if (dynamic_cast<Vek2DLineGP*>(entry.primitive.Get()))
      isWhole = AddLine(entry);
    for (std::size_t i = before; i < stays.size(); ++i) stays[i].primitive->SetTag(entry.primitive->GetTag());
    isChanged |= !isWhole;
  }

  std::vector<Entry> stays;
  bool isChanged = false;

 private:
  // Both answer whether it stays as it is.
  bool AddMarker(Vek2DMarkerGP& marker, const VekGraphicAttributeSet& attributes) {
    const float* xy = nullptr;
    int count = 0;
    marker.GetPoints(xy, count);
    if (!count || !cutter_.Keeps({xy[0], xy[1]})) return false;
    const float moved[] = {static_cast<float>(xy[0] + offset_.GetX()),
                           static_cast<float>(xy[1] + offset_.GetY())};
    stays.push_back({isMoved_ ? new Vek2DMarkerGP(moved, 1, marker.GetSymbolType()) : &marker, attributes});
    return !isMoved_;
  }

  bool AddLine(const Entry& entry) {
    VekGraphicPrimitive* plain = entry.primitive;
    if (entry.attributes.GetLineType() == 0) VekDrwHRVToolbox::CreateUnZigZagGP(entry.primitive, &plain);
    const VekGraphicPrimitive_var owned = plain;
    auto& line = dynamic_cast<Vek2DLineGP&>(*plain);
    const float* xy = nullptr;
    int count = 0;
    line.GetPoints(xy, count);
    Points points;
    for (int i = 0; i < count; ++i) points.emplace_back(xy[2 * i], xy[2 * i + 1]);
    const LineCutter::Fate fate = count ? cutter_.Judge(GetBox(points)) : LineCutter::kGoes;
    if (fate == LineCutter::kGoes) return false;
    const int kind = line.GetLineKind(), step = kind == Vek2DLineGP::kSegments ? 2 : count;
    std::vector<Points> pieces;
    for (int i = 0; fate == LineCutter::kMayBeCut && i + step <= count; i += step) {
      const Points part(points.begin() + i, points.begin() + i + step);
      for (Points& piece : cutter_.Cut(part, kind == Vek2DLineGP::kClosed))
        pieces.push_back(std::move(piece));
    }
    Points whole = points;
    if (kind == Vek2DLineGP::kClosed) whole.push_back(points.front());
    const bool isWhole = fate == LineCutter::kStays || (pieces.size() == 1 && pieces[0] == whole);
    if (isWhole) {
      stays.push_back({isMoved_ ? MakeLine(points, kind, offset_) : owned, entry.attributes});
      return !isMoved_;
    }
    for (const Points& piece : pieces)
      stays.push_back(
          {MakeLine(piece, piece.size() > 2 ? Vek2DLineGP::kOpen : Vek2DLineGP::kSegments, offset_),
           entry.attributes});
    return false;
  }

  const LineCutter& cutter_;
  const VekMathVector2D offset_;
  const bool isMoved_;
};

PrimitiveClipper Clip(VekIDftHRVStabilizer& stabilizer, const LineCutter& cutter,
                      const VekMathVector2D& offset = {}) {
  PrimitiveClipper clipper(cutter, offset);
  int count = 0;
  stabilizer.GetNbPrimitives(&count);
  for (int i = 0; i < count; ++i) {
    Entry entry{stabilizer.GetPrimitive(i), {}};
    stabilizer.GetPrimitiveAttributes(i, &entry.attributes);
    clipper.Add(entry);
  }
  return clipper;
}

}  // namespace

// ---- Lines ----

Services::Place VekDrwHrvClipServices::IsPolyLineInsideProfil(const Points& line, bool isClosed) const {
  if (line.empty()) return kInside;
  std::vector<Points> pieces;
  switch (RelimitCloudOfPoints(line, pieces, kKeepInside, isClosed)) {
    case kUnchanged:
      return kInside;
    case kNothingLeft:
      return kOutside;
    default:
      return kCrosses;
  }
}

Services::RelimitStatut VekDrwHrvClipServices::RelimitCloudOfPoints(const Points& line,
                                                                    std::vector<Points>& pieces,
                                                                    RelimitType type, bool isClosed) const {
  pieces.clear();
  if (line.empty()) return kNotRelimited;
  const Clipper clipper(region_, type);
  const LineCutter::Fate fate = clipper.Judge(GetBox(line));
  if (fate != LineCutter::kMayBeCut) return fate == LineCutter::kStays ? kUnchanged : kNothingLeft;
  pieces = clipper.Cut(line, isClosed);
  if (pieces.empty()) return kNothingLeft;
  const VekMathPoint2D& end = isClosed ? line.front() : line.back();
  const bool isWhole = pieces.size() == 1 && pieces[0].front() == line.front() && pieces[0].back() == end;
  if (!isWhole) return kChanged;
  pieces.clear();
  return kUnchanged;
}

// ---- Areas ----

static double GetSurface(const Contours& contours) {
  double twice = 0;
  for (const Points& contour : contours) {
    double ofContour = 0;
    for (std::size_t i = 0; i < contour.size(); ++i)
      ofContour += (contour[i] - VekMathPoint2D()) ^ (contour[(i + 1) % contour.size()] - VekMathPoint2D());
    twice += &contour == &contours.front() ? std::abs(ofContour) : -std::abs(ofContour);
  }
  return twice / 2;
}

static VekIDrawShape_var AddShape(VekIDrawShape& of, VekIDrwHLREltFactory& factory,
                                  const Contours& contours) {
  const PackedContours packed(contours);
  VekIDftLinkableObject_var object;
  of.GetLinkableObject(object.Receive());
  return factory.CreateDrawShapeInView(packed.Size(), packed.pointCounts.data(), packed.coordinates.data(), 0,
                                       0, object, nullptr, 0);
}

Services::RelimitStatut VekDrwHrvClipServices::RelimitShape(const VekIDrawShape_var& shape,
                                                            const VekIDrwHLREltFactory_var& factory,
                                                            RelimitType type) const {
  if (!shape || !factory) return kNotRelimited;
  const Contours contours = ReadContours(*shape);
  if (contours.empty()) return kNotRelimited;
  const Clipper clipper(region_, type);
  const LineCutter::Fate fate = clipper.Judge(shape->GetBox2D());
  if (fate != LineCutter::kMayBeCut) return fate == LineCutter::kStays ? kUnchanged : kNothingLeft;
  const std::vector<Contours> pieces = clipper.CutArea(contours);
  if (pieces.empty()) return kNothingLeft;
  constexpr double kSame = 1e-6;
  const double surface = GetSurface(contours);
  if (pieces.size() == 1 && std::abs(GetSurface(pieces[0]) - surface) <= kSame * surface) return kUnchanged;
  for (std::size_t i = 1; i < pieces.size(); ++i) AddShape(*shape, *factory, pieces[i]);
  WriteContours(*shape, pieces[0]);
  return kChanged;
}

VekListValVekBaseUnknown_var VekDrwHrvClipServices::CopyAndRelimitShape(
    const VekIDrawShape_var& shape, const VekIDrwHLREltFactory_var& factory,
    const VekMathVector2D& offset) const {
  VekListValVekBaseUnknown_var copies;
  if (!shape || !factory) return copies;
  const Clipper clipper(region_, kKeepInside);
  const LineCutter::Fate fate = clipper.Judge(shape->GetBox2D());
  const Contours contours = ReadContours(*shape);
  std::vector<Contours> pieces;
  if (fate == LineCutter::kStays) pieces = {contours};
  if (fate == LineCutter::kMayBeCut) pieces = clipper.CutArea(contours);
  for (Contours& piece : pieces) {
    for (Points& contour : piece)
      for (VekMathPoint2D& point : contour) point = point + offset;
    copies.Append(AddShape(*shape, *factory, piece));
  }
  return copies;
}

// ---- Raster results ----

Services::RelimitStatut VekDrwHrvClipServices::RelimitHRVStabilizer(
    const VekIDftHRVStabilizer_var& stabilizer, RelimitType type) const {
  if (!stabilizer) return kNotRelimited;
  const PrimitiveClipper clipped = Clip(*stabilizer, Clipper(region_, type));
  if (clipped.isChanged) {
    if (Vek2DCustomRep* rep = stabilizer->GetRep()) rep->RemoveAllGP();
    for (const Entry& entry : clipped.stays) stabilizer->AddPrimitive(entry.primitive, entry.attributes);
  }
  if (clipped.stays.empty()) return kNothingLeft;
  return clipped.isChanged ? kChanged : kUnchanged;
}

VekIDftHRVStabilizer_var VekDrwHrvClipServices::CopyAndRelimitHRVStabilizer(
    const VekIDftHRVStabilizer_var& stabilizer, const VekIDrwHLREltFactory_var& factory,
    const VekMathVector2D& offset) const {
  if (!stabilizer || !factory) return nullptr;
  const PrimitiveClipper clipped = Clip(*stabilizer, Clipper(region_, kKeepInside), offset);
  if (clipped.stays.empty()) return nullptr;
  VekIDftLinkableObject_var instance;
  VekMathTransformation placement;
  VekBaseUnknown_var sectionData;
  int bodyTag = 0, cut = 0;
  stabilizer->GetRepInstance(instance.Receive());
  stabilizer->GetTransformation(&placement);
  stabilizer->GetBodyTag(&bodyTag);
  VekIDftHRVStabilizer_var copy;
  if (FAILED(factory->CreateHRVStabilizerInView(instance, &placement, bodyTag, copy.Receive())))
    return nullptr;
  if (SUCCEEDED(stabilizer->GetSectionData(sectionData.Receive(), &cut)))
    copy->SetSectionData(sectionData, cut);
  for (const Entry& entry : clipped.stays) copy->AddPrimitive(entry.primitive, entry.attributes);
  return copy;
}
