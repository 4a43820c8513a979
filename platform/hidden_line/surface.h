// Surfaces in coordinates of their own: what a line hits, and where they turn away from a direction.
#pragma once

#include <Geom_Surface.hxx>
#include <functional>
#include <gp_XYZ.hxx>
#include <memory>
#include <vector>

#include "platform/hidden_line/box_tree.h"
#include "platform/hidden_line/curve.h"

namespace vek::hlr {

inline Vec ToVec(const gp_XYZ& p) {
  return {p.X(), p.Y(), p.Z()};
}

// Where a line meets a surface: how far along it, in multiples of its direction, and there the normal of
// length 1 and the parameters.
struct Hit {
  double distance;
  Vec normal, parameters;
};

inline constexpr double kEndless = 1e300;

using HitTest = std::function<bool(const Hit&)>;

// A curve along which a surface turns away from a direction. On a free surface `parameters` runs beside it.
struct Outline {
  Curve curve, parameters;
  double from, to;
  bool isClosed = false;
};

// What a surface must know that has no formula.
class FreeForm {
 public:
  virtual ~FreeForm() = default;
  virtual Vec NormalAt(const Vec& parameters) const = 0;
  virtual Vec NormalBeside(const Vec& parameters, const Vec& step) const = 0;
  // What fits exactly has every point that belongs to it where that is.
  virtual Vec PointFor(const Vec& point, const Vec& /*parameters*/) const { return point; }
  virtual void FindHits(const Vec& origin, const Vec& direction, double reach,
                        std::vector<Hit>& hits) const = 0;
  virtual bool FindCover(const Vec& origin, const Vec& direction, double /*outwards*/, const HitTest& covers,
                         std::vector<Hit>& hits) const {
    hits.clear();
    FindHits(origin, direction, kEndless, hits);
    return std::any_of(hits.begin(), hits.end(), covers);
  }
  virtual bool IsSeenFromSide(const Vec& direction, double tolerance) const = 0;
  virtual void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const = 0;
  const Box& GetSpace() const { return space_; }
  bool FoldsBack() const { return foldsBack_; }
  // Whether a point is no farther away than the tolerance. May say no where that would take long to find out.
  virtual bool IsNear(const Vec& /*point*/, double /*tolerance*/) const { return false; }
  // False when it stays farther than the margin from the straight way between two points.
  virtual bool MayMeet(const Vec& from, const Vec& to, double margin) const {
    const LineTest test(from, to - from, 0, 1);
    return parts_.Search([&](const Box& part) { return test(part.Grown(margin)); }, [](int) { return true; });
  }

 protected:
  Box space_;  // holds all of it
  BoxTree parts_;
  bool foldsBack_ = false;
};

// Parameters are scaled to lengths, roughly, so that one tolerance serves both of them.
class Surface {
 public:
  enum Kind { kPlane, kCylinder, kCone, kSphere, kTorus, kFree };

  Surface() = default;  // the plane z = 0
  explicit Surface(std::shared_ptr<const FreeForm> free)
      : kind_(kFree), space_(free->GetSpace()), free_(std::move(free)) {}
  // `u` and `v` are the middle of what is used of the kernel's surface; `place` receives where the
  // coordinates of this one stand among those of the kernel's.
  static Surface Make(const Handle(Geom_Surface) & kernel, double u, double v, Frame& place);

  Kind GetKind() const { return kind_; }
  // The normals here are opposite to the kernel's.
  bool IsTurned() const { return isTurned_; }
  Vec FromKernel(double u, double v) const { return {u * scaleU_, v * scaleV_, 0}; }

  // All parameters that are used. A free surface prepares its grid there.
  void SetBox(const Box& parameters);
  // Moved by whole turns into the box.
  Vec Wrapped(Vec parameters) const;
  // What lies beside a seam may lie at the other end of the box, too. Moves it there; false when it doesn't.
  bool MoveAcrossSeam(Vec& parameters) const;
  // Holds every point of the box where its border may not hold them all; else empty.
  const Box& GetSpace() const { return space_; }

  Vec NormalAt(const Vec& parameters) const;
  // Of a point on the surface; not for free ones.
  Vec ParametersOf(const Vec& point) const;
  Vec NormalOf(const Vec& point) const;

  // Appends everything on the line, also behind its origin. What is farther away than the reach, in multiples
  // of the direction, may be left out.
  void FindHits(const Vec& origin, const Vec& direction, std::vector<Hit>& hits,
                double reach = kEndless) const;
  // Whether `covers` says so of a hit that may hide the origin from an eye in that direction; it may be asked
  // about others, too. What looks away hides nothing when normals point out of the material (`outwards` is 1)
  // or into it (-1); 0 when there is none. `hits` is what the search works with: as the last one left it, it
  // tells where to begin.
  bool FindCover(const Vec& origin, const Vec& direction, double outwards, const HitTest& covers,
                 std::vector<Hit>& hits) const;
  // Whether the half of a plane or cylinder that looks in a direction lies there from all that is between the
  // points, farther than the tolerance. `where` receives the parameters that stand before them.
  bool StandsBefore(const std::vector<Vec>& points, const Vec& direction, double tolerance, Box& where) const;
  // Whether a point is no farther away than the tolerance. May say no of a free surface.
  bool IsNear(const Vec& point, double tolerance) const {
    return free_ ? free_->IsNear(point, tolerance) : std::abs(DistanceTo(point)) <= tolerance;
  }
  // False when it stays farther than the margin from the straight way between two points.
  bool MayMeet(const Vec& from, const Vec& to, double margin) const;
  // Where the surface has a point that should lie on it, but may be a little off. Free ones go by parameters.
  Vec PointFor(const Vec& point, const Vec& parameters) const {
    return free_ ? free_->PointFor(point, parameters) : point - NormalOf(point) * DistanceTo(point);
  }
  // Somewhere it is inside out: so it is where a profile was swept along a way that bends more tightly than
  // the profile is wide.
  bool FoldsBack() const { return free_ && free_->FoldsBack(); }
  // No line in this direction crosses the surface: all of it is seen from the side.
  bool IsSeenFromSide(const Vec& direction) const;
  void FindOutlines(const Vec& direction, std::vector<Outline>& outlines) const;
  // The normal a small step beside a point of the surface.
  Vec NormalBeside(const Vec& point, const Vec& parameters, const Vec& step) const;

 private:
  // How far a point is from the surface, below 0 on the side against the normal; not for free ones.
  double DistanceTo(const Vec& point) const;
  void FindTorusHits(const Vec& origin, const Vec& direction, std::vector<Hit>& hits) const;
  void FindTorusOutlines(const Vec& direction, std::vector<Outline>& outlines) const;

  Kind kind_ = kPlane;
  bool isTurned_ = false;
  double radius_ = 0;  // of a cone at z = 0, of a torus to the middle of its tube
  double second_ = 0;  // half angle of a cone, radius of the tube
  double scaleU_ = 1, scaleV_ = 1, periodU_ = 0, periodV_ = 0;
  Box parameters_, space_;
  Handle(Geom_Surface) kernel_;
  std::shared_ptr<const FreeForm> free_;
};

}  // namespace vek::hlr
