// Measure how large 3D graphics are, seen along planes.
#pragma once

#include <optional>

#include "platform/math/transformations.h"
#include "platform/visualisation/renders.h"

// The box on one projection plane, in its coordinates, of everything that is drawn.
class Vek2DBoundingBoxRender : public Vek3DBoundingBoxRender {
  VEK_COMPONENT(Vek2DBoundingBoxRender, Vek3DBoundingBoxRender)
 public:
  // Points with a coordinate that reaches `limit` count in space only.
  Vek2DBoundingBoxRender(VekSupport* support, const Vek4x4Matrix& matrix, const VekMathPlane& plane,
                         double limit)
      : Vek3DBoundingBoxRender(support, matrix), plane_(plane), limit_(limit) {}

  VekMathBox2D GetBoundingBox2D() const { return box_; }
  // Starts anew on another plane. The box in space stays.
  void ReInitialize(const VekMathPlane& plane);
  // Only what falls into a square around the point counts; several squares make one box.
  void Set2DBoxLimits(const VekMathPointf& center, float halfSize, const VekMathPlane& plane);
  int GetNbElements() const { return count_; }  // points that count
  // Fits a viewer to the box.
  static Vek3DBoundingSphere GetEquivalent3DBoundingSphere(const VekMathPlane& plane,
                                                           const VekMathBox2D& box);

  VekRender* PushMatrix() override;
  void PopMatrix(VekRender* pushed) override;
  void DrawRepresentation(VekRep& rep) override;

 protected:
  void InitializeExtremities(const float point[3]) override;
  void EvaluateAsNewExtremityPoint(const float point[3]) override;

 private:
  void Project(const float point[3]);
  bool IsAround(const VekMathPoint& point) const;

  VekMathPlane plane_;
  double limit_;
  VekMathBox2D box_;
  std::optional<VekMathBox2D> limits_;
  int count_ = 0;
  const Vek2DBoundingBoxRender* outer_ = nullptr;  // that of the group around
};

// The boxes of what is drawn in the coordinates of several planes: along the first direction, the second, and
// the normal. Planes whose directions are parallel are measured together.
class Vek2DMultiPlaneBBRender : public Vek3DBoundingBoxRender {
  VEK_COMPONENT(Vek2DMultiPlaneBBRender, Vek3DBoundingBoxRender)
 public:
  using Vek3DBoundingBoxRender::Vek3DBoundingBoxRender;

  int AddPlane(const VekMathPlane& plane);  // its index, from 0
  // Adds to the box. E_FAIL when nothing was drawn.
  HRESULT GetBoundingBox(int plane, VekMathBox& box) const;
  // From now on every representation that is drawn has a box of its own. Add the planes first.
  void ActivateElementRecording();
  // E_FAIL without recorded boxes.
  HRESULT GetElementBoxes(int plane, std::vector<VekMathBox>& boxes) const;
  void ResetElementRecords();

  VekRender* PushMatrix() override;
  void PopMatrix(VekRender* pushed) override;
  void PopReference() override;

 protected:
  void InitializeExtremities(const float point[3]) override { EvaluateAsNewExtremityPoint(point); }
  void EvaluateAsNewExtremityPoint(const float point[3]) override;

 private:
  struct Orientation {
    VekMathDirection axes[3];
    VekMathBox box;                                     // measured from the origin of space
    std::shared_ptr<std::vector<VekMathBox>> elements;  // shared by the renders of groups with a matrix
  };
  struct Plane {
    VekMathPlane plane;
    int orientation;
  };
  VekMathBox Convert(const Plane& plane, const VekMathBox& box) const;

  std::vector<Orientation> orientations_;
  std::vector<Plane> planes_;
};
