// Boxes of views, which are handed over as new objects that the receiver deletes.
#pragma once

#include "platform/math/basics.h"

class VekBody;

// In the plane of a view.
class VekDraftingBox2D : public VekMathBox2D {
 public:
  VekDraftingBox2D() = default;
  // Empty when a lower value lies above its upper one.
  VekDraftingBox2D(double xmin, double ymin, double xmax, double ymax) {
    if (xmin > xmax || ymin > ymax) return;
    SetLow({xmin, ymin});
    SetHigh({xmax, ymax});
  }
  VekDraftingBox2D(const VekMathPoint2D& low, const VekMathPoint2D& high)
      : VekDraftingBox2D(low.GetX(), low.GetY(), high.GetX(), high.GetY()) {}
  VekDraftingBox2D(const VekMathBox2D& box) : VekMathBox2D(box) {}

  void Add(const VekMathPoint2D& point) { AddPoint(point); }
  void Add(const VekMathBox2D& box) { AddBox(box); }
};

// In space.
class VekDraftingBox3D : public VekMathBox {
 public:
  VekDraftingBox3D() = default;
  // Empty when a lower value lies above its upper one.
  VekDraftingBox3D(const VekMathPoint& low, const VekMathPoint& high) {
    if (low.GetX() > high.GetX() || low.GetY() > high.GetY() || low.GetZ() > high.GetZ()) return;
    AddPoint(low);
    AddPoint(high);
  }
  VekDraftingBox3D(const VekMathBox& box) : VekMathBox(box) {}

  void Add(const VekMathPoint& point) { AddPoint(point); }
  void Add(const VekMathBox& box) { AddBox(box); }
  // The box of the eight projected corners in the plane's coordinates; the caller deletes it.
  VekDraftingBox2D* ProjectOnPlane(const VekMathPlane& plane) const {
    return new VekDraftingBox2D(VekMathBox::ProjectOnPlane(plane));
  }
};

// A new box, null when the body has none.
VekMathBox* GetBoundingBox(VekBody* body);
