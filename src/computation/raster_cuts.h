// What is to be seen of the cuts themselves in one slice of a raster view: their faces, and the walls at
// their ends. The engine looks at the model; the lines say exactly where something begins.
#pragma once

#include "area_fill/planar_map.h"
#include "computation/line_cutter.h"
#include "computation/raster_slices.h"
#include "platform/hidden_line/raster.h"

class RasterCuts {
 public:
  using Points = std::vector<VekMathPoint2D>;
  // What cuts the body in the slice; null when it stays whole there.
  using FindCut = std::function<const VekMathPlane*(const VekDrwHRVSlice& slice, int body)>;

  // `cell`: of the image of the slice, which the engine has just computed. All that is handed in has to live
  // as long.
  RasterCuts(const VekHRVComputer& engine, const ViewRequest& request,
             const std::vector<VekDrwHRVSlice>& slices, const VekDrwHRVSlice& slice, double cell,
             FindCut findCut);

  bool IsShown(const VekMathPoint2D& point) const { return IsShownBy(slice_, point); }

  // A part of a line.
  struct Wall {
    int body;
    Points line;
  };
  // Where a deeper slice begins, or nothing more is shown, the material of this one ends in a wall that is
  // seen from above. `border`: a line along which that may be.
  std::vector<Wall> FindWalls(const Points& border) const;

  // From one distance along a line to another.
  struct Span {
    double from, to;
  };
  // Where a straight line runs on a border of the slice, and that shows nothing beside it.
  std::vector<Span> FindGaps(const VekMathPoint2D& from, const VekMathPoint2D& to) const;

  // The kind of a region is the body that is cut there: of bodies that run into each other, the one with the
  // smallest face. `lines`: all at which that may change, labelled with their bodies.
  std::vector<PlanarRegion> FindFaces(const std::vector<PlanarLine>& lines) const;

 private:
  static bool IsShownBy(const VekDrwHRVSlice& slice, const VekMathPoint2D& point);
  VekHRVComputer::Sight Look(const VekMathPoint2D& point) const;
  bool LiesInCut(const VekHRVComputer::Sight& sight) const;
  std::vector<VekHRVComputer::Sight> LookThrough(const VekMathPoint2D& point) const;
  // What the slice shows beside a border. Where the next one cuts away what stands before a body that goes on
  // there from `shown`, it is that body.
  VekHRVComputer::Sight LookBeside(const VekHRVComputer::Sight& shown, const VekMathPoint2D& beside,
                                   const VekDrwHRVSlice& next) const;
  // Those whose cut faces are seen there: they lie on each other.
  std::vector<int> FindCutBodies(const VekMathPoint2D& point) const;
  std::vector<int> FindCutBodiesAround(const VekMathPoint2D& point) const;
  std::vector<PlanarRegion> FindFaces(std::vector<PlanarLine> lines, const FindKind& findBody) const;
  // The body whose wall stands there; 0: none.
  int FindWall(const VekMathPoint2D& point, const VekMathVector2D& aside) const;
  int FindWallBetween(const VekMathPoint2D& shown, const VekMathPoint2D& beside) const;

  const VekHRVComputer& engine_;
  const ViewRequest& request_;
  const std::vector<VekDrwHRVSlice>& slices_;
  const VekDrwHRVSlice& slice_;
  const VekMathTransformation toModel_;
  const double cell_;
  const FindCut findCut_;
};
