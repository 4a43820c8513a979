// Cuts what raster views are made of, lines, points and areas, along one closed shape.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/generated_items.h"

// Give it a profile or a circle first, then any number of elements. Without either nothing is inside.
class VekDrwHrvClipServices {
 public:
  // On the border is inside.
  enum RelimitType { kKeepInside = 0, kKeepOutside = 1 };
  enum RelimitStatut {
    kUnchanged = 0,
    kNothingLeft = 1,  // the caller deletes the element
    kChanged = 2,
    kNotRelimited = 3  // it is missing
  };
  using Points = std::vector<VekMathPoint2D>;

  // The last point leads back to the first. E_INVALIDARG without points.
  HRESULT SetClippingProfile(const Points& profile);
  HRESULT SetClippingCircle(const VekMathPoint2D& center, double radius);
  // E_UNEXPECTED for a circle.
  HRESULT AppendPointToProfile(const VekMathPoint2D& point);
  // The last point is the first one again, or it is a circle.
  bool IsProfileClosed() const;
  // Everything is, while there is no profile.
  bool IsPointInsideClosedProfile(const VekMathPoint2D& point) const;

  enum Place { kCrosses = 0, kInside = 1, kOutside = 2 };
  Place IsPolyLineInsideProfil(const Points& line, bool isClosed) const;

  // kUnchanged for a line that lies inside, kNothingLeft for one outside: whether it stays is up to the type,
  // and to the caller. Pieces are handed out of all others. A closed line leads back to its first point.
  RelimitStatut RelimitCloudOfPoints(const Points& line, std::vector<Points>& pieces, RelimitType type,
                                     bool isClosed) const;

  // In place. An area that falls apart becomes several ones of the view.
  RelimitStatut RelimitShape(const VekIDrawShape_var& shape, const VekIDrwHLREltFactory_var& factory,
                             RelimitType type) const;
  // What lies inside, made by the factory of another view and moved by the offset.
  VekListValVekBaseUnknown_var CopyAndRelimitShape(const VekIDrawShape_var& shape,
                                                   const VekIDrwHLREltFactory_var& factory,
                                                   const VekMathVector2D& offset) const;

  RelimitStatut RelimitHRVStabilizer(const VekIDftHRVStabilizer_var& stabilizer, RelimitType type) const;
  // Null when nothing lies inside.
  VekIDftHRVStabilizer_var CopyAndRelimitHRVStabilizer(const VekIDftHRVStabilizer_var& stabilizer,
                                                       const VekIDrwHLREltFactory_var& factory,
                                                       const VekMathVector2D& offset) const;

 private:
  ViewRegion region_;
};
