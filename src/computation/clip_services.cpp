#include "computation/clip_services.h"

#include "computation/clipped_raster.h"
#include "computation/contours.h"
#include "computation/line_cutter.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/math/polygons.h"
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

}  // namespace

// ---- Lines ----

Services::Place VekDrwHrvClipServices::IsPolyLineInsideProfil(const Points& line, bool isClosed) const {
  if (line.empty()) return kInside;
  if (region_.IsEmpty()) return kOutside;
  const Clipper clipper(region_, kKeepInside);
  const LineCutter::Fate fate = clipper.Judge(GetBox(line));
  if (fate != LineCutter::kMayBeCut) return fate == LineCutter::kStays ? kInside : kOutside;
  const std::vector<Points> pieces = clipper.Cut(line, isClosed);
  if (line.size() == 1 && clipper.Keeps(line.front())) return kInside;
  if (pieces.empty()) return kOutside;
  const VekMathPoint2D& end = isClosed ? line.front() : line.back();
  const bool isWhole = pieces.size() == 1 && pieces[0].front() == line.front() && pieces[0].back() == end;
  return isWhole ? kInside : kCrosses;
}

Services::RelimitStatut VekDrwHrvClipServices::RelimitCloudOfPoints(const Points& line,
                                                                    std::vector<Points>& pieces,
                                                                    RelimitType type, bool isClosed) const {
  pieces.clear();
  if (line.empty()) return kNotRelimited;
  const Place place = IsPolyLineInsideProfil(line, isClosed);
  if (place != kCrosses) return place == kInside ? kUnchanged : kNothingLeft;
  pieces = Clipper(region_, type).Cut(line, isClosed);
  return pieces.empty() ? kNothingLeft : kChanged;
}

// ---- Areas ----

static double GetSurface(const Contours& contours) {
  double surface = 0;
  for (const Points& contour : contours)
    surface += (&contour == &contours.front() ? 1 : -1) * std::abs(VekGetArea(contour));
  return surface;
}

Services::RelimitStatut VekDrwHrvClipServices::RelimitShape(const VekIDrawShape_var& shape,
                                                            const VekIDrwHLREltFactory_var& factory,
                                                            RelimitType type) const {
  if (!shape || !factory || region_.IsEmpty()) return kNotRelimited;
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
  for (std::size_t i = 1; i < pieces.size(); ++i) AddAreaLike(*shape, factory, pieces[i]);
  WriteContours(*shape, pieces[0]);
  return kChanged;
}

VekListValVekBaseUnknown_var VekDrwHrvClipServices::CopyAndRelimitShape(
    const VekIDrawShape_var& shape, const VekIDrwHLREltFactory_var& factory,
    const VekMathVector2D& offset) const {
  VekListValVekBaseUnknown_var copies;
  if (!shape || !factory || region_.IsEmpty()) return copies;
  const Clipper clipper(region_, kKeepInside);
  const LineCutter::Fate fate = clipper.Judge(shape->GetBox2D());
  const Contours contours = ReadContours(*shape);
  std::vector<Contours> pieces;
  if (fate == LineCutter::kStays) pieces = {contours};
  if (fate == LineCutter::kMayBeCut) pieces = clipper.CutArea(contours);
  for (Contours& piece : pieces) {
    for (Points& contour : piece)
      for (VekMathPoint2D& point : contour) point = point + offset;
    copies.Append(AddAreaLike(*shape, factory, piece));
  }
  return copies;
}

// ---- Raster results ----

Services::RelimitStatut VekDrwHrvClipServices::RelimitHRVStabilizer(
    const VekIDftHRVStabilizer_var& stabilizer, RelimitType type) const {
  if (!stabilizer || region_.IsEmpty()) return kNotRelimited;
  const ClippedRaster clipped(stabilizer, Clipper(region_, type));
  clipped.Trim();
  if (!clipped.IsEmpty()) return kChanged;
  return type == kKeepOutside ? kUnchanged : kNothingLeft;  // whoever keeps the outside keeps an empty result
}

VekIDftHRVStabilizer_var VekDrwHrvClipServices::CopyAndRelimitHRVStabilizer(
    const VekIDftHRVStabilizer_var& stabilizer, const VekIDrwHLREltFactory_var& factory,
    const VekMathVector2D& offset) const {
  if (!stabilizer || !factory || region_.IsEmpty()) return nullptr;
  return ClippedRaster(stabilizer, Clipper(region_, kKeepInside)).CopyTo(*factory, offset);
}
