// A surface without a formula of its own, as cubic patches that the engine evaluates itself.
#pragma once

#include <optional>

#include "platform/hidden_line/patch_walker.h"
#include "platform/hidden_line/surface.h"

namespace vek::hlr {

class Patches : public FreeForm {
 public:
  Patches(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU, double scaleV);

  Vec NormalAt(const Vec& parameters) const override;
  Vec NormalBeside(const Vec& parameters, const Vec& step) const override;
  Vec PointFor(const Vec& point, const Vec& parameters) const override;
  void FindHits(const Vec& origin, const Vec& direction, double reach, std::vector<Hit>& hits) const override;
  bool FindCover(const Vec& origin, const Vec& direction, double outwards, const HitTest& covers,
                 std::vector<Hit>& hits) const override;
  bool IsNear(const Vec& point, double tolerance) const override;
  bool MayMeet(const Vec& from, const Vec& to, double margin) const override;
  bool IsSeenFromSide(const Vec& direction, double tolerance) const override;
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const override;

 private:
  class HitSearch;
  class Tracer;
  struct CornerList;

  // A side of the grid: its points are `first`, `first` + `step` ….
  struct Side {
    int first, step, count;
    bool isSeam = false;             // the surface goes on at the opposite side
    bool isPole = false;             // all of it is one point
    std::optional<Vec> normal = {};  // of a pole that has one
  };

  // Some patches that stand together, by the positions of their first and last corners.
  struct Tile {
    int left, low, right, high;
  };
  // Holds the normals of the corners of a tile, by its axis and the sine of its angle.
  struct Cone {
    float x, y, z, sine;
    // Of a direction: 1 when all normals look there, -1 when all look away, else 0.
    int GetSide(const Vec& direction, double slack) const;
    // By so much two of them may differ.
    double GetTurn() const;
  };

  Vec Clamped(const Vec& parameters) const;
  Tile GetTile(int number) const;
  // Calls `visit(i, j)` for the patches that may come within the margin of the straight way between two
  // points, until it answers true.
  template <class Visit>
  bool VisitAlong(const Vec& from, const Vec& to, double margin, const Visit& visit) const;
  bool MayPatchMeet(int i, int j, const Vec& from, const Vec& to, double margin) const;
  int FindPart(const Vec& parameters) const;
  Cone ConeAround(const CornerList& corners, const Tile& tile) const;
  int At(int i, int j) const { return j * width_ + i; }
  void FindSides(CornerList& corners);
  static void UnitePole(Side& side, std::vector<Vec>& normals);
  void IndexPatches(const CornerList& corners);
  static Box BoxAround(const Vec* points, const Vec* normals, int width);
  static Box BoxAround(const Vec* points, int width, double turn);
  Vec NormalOf(const PatchGrid::Corner& corner, int i, int j, PatchWalker& walker) const;
  Vec NormalOfCorner(const PatchGrid::Corner& corner, int i, int j, PatchWalker& walker) const;

  Box parameters_;
  PatchGrid grid_;
  int width_, height_;       // of the grid, in corners
  std::vector<Side> sides_;  // least and greatest u, least and greatest v
  // So many patches in each direction stand together in the index.
  static constexpr int kTile = 4;
  int tile_ = 1;
  std::vector<Cone> cones_;  // of each tile, where there are many
};

}  // namespace vek::hlr
