// Coordinates of a view: in space, in the view's plane, on the sheet, and in the view as its breaks show it.
#pragma once

#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class Vek2DBagRep;

// Converts for one view. It keeps plane, 2D vector, position, angle and scale as they were when it was made,
// so that elements can be carried over to what the view became since.
//
// View coordinates of a point P are ((P - O) * U, (P - O) * V) with origin and directions of the view's
// plane. The view's 2D vector is added only on the way to the sheet.
class VekDftGenCoordConvertor {
 public:
  // A view by any of its faces; without view, every conversion fails until ModifyBaseView.
  explicit VekDftGenCoordConvertor(VekBaseUnknown* view = nullptr);
  HRESULT ModifyBaseView(VekBaseUnknown* view);

  // A point is projected orthogonally on the view's plane first.
  HRESULT SpaceToView(const VekMathPoint& point, VekMathPoint2D& out) const;
  HRESULT SpaceToView(const VekMathVector& vector, VekMathVector2D& out) const;
  HRESULT ViewToSpace(const VekMathPoint2D& point, VekMathPoint& out) const;
  HRESULT ViewToSpace(const VekMathVector2D& vector, VekMathVector& out) const;
  HRESULT ViewToSheet(double x, double y, double& sheetX, double& sheetY) const;
  HRESULT SheetToView(const VekMathPoint2D& point, VekMathPoint2D& out) const;

 private:
  bool valid_ = false;
  VekMathPlane plane_;
  VekMathVector2D vector_, position_;
  double angle_ = 0, scale_ = 1;
};

// What keeps its size on paper is divided by this: the scale of the view, or of the view in which the element
// lies. No view is drawn with a scale of 0 or below, so these count as 1, as does having no view.
double VekGetScaleOnPaper(VekBaseUnknown* viewOrElement);

// ---- Broken views ----
// A broken view shows its kept regions moved together. In a view without breaks nothing moves.

// 0 when the point lies in a kept region, 1 in a removed one: it then comes to lie where the region closed.
HRESULT GetPointInBrokenView(VekBaseUnknown* view, const VekMathPoint2D& point, VekMathPoint2D& out);
// The way back.
HRESULT GetPointInUnbreakView(VekBaseUnknown* view, const VekMathPoint2D& point, VekMathPoint2D& out);
// What the breaks leave of a segment that is drawn in unbroken coordinates.
struct VekSegmentInBreaks {
  // In the order of the segment, each where the view shows it.
  std::vector<std::pair<VekMathPoint2D, VekMathPoint2D>> pieces;
  bool startKept = false, endKept = false;
};
VekSegmentInBreaks VekClipSegmentInBrokenView(VekBaseUnknown* view, const VekMathPoint2D& from,
                                              const VekMathPoint2D& to);
enum class VekSeenOfSegment { kAll, kPart, kNothing };
VekSeenOfSegment VekFindSeenOfSegment(VekBaseUnknown* view, const VekMathPoint2D& from,
                                      const VekMathPoint2D& to);
// Moves a run of points as one, by the offset in its middle, in the broken view of the element (or view).
HRESULT TranslateWithBroken(VekBaseUnknown* element, const VekMathPoint2D* points, VekMathPoint2D* out,
                            int count);
// Moves a group of representations by the offset at the point.
HRESULT TranslateBagRepWithPoint(Vek2DBagRep* group, const VekMathPoint2D& point, VekBaseUnknown* element);

// The transformation that unfolds what a segment of an aligned section cut; new, for the caller. Fails for
// whatever is not unfolded. The object is a section data, an element of the profile sketch, or the section
// itself.
HRESULT GetDepliTransfo(VekBaseUnknown* object, VekMathTransformation** transformation);

// Handed to the drawing's services when a view is opened for an assembly update; holds nothing.
class VekDrwCoordConverter {
 public:
  explicit VekDrwCoordConverter(VekBaseUnknown* view) {}
};

// The points of a zig-zag line: a new array of x and y that the caller frees with `free`, and the number of
// points. Its first and last point are the ends of the segment or arc, no two successive points coincide in
// between. The factor widens the strokes; 1 is the usual form.
class VekDrwComputingToolbox {
 public:
  static HRESULT ComputeLineicZigzagPoints(double x1, double y1, double x2, double y2, double factor,
                                           float** points, int* count);
  // Angles in radians, counter-clockwise.
  static HRESULT ComputeCircularZigzagPoints(const VekMathPoint2D& center, double radius, double start,
                                             double end, double factor, float** points, int* count);
};
