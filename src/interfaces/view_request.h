// What a view asks for, in words: read from the view in one place, and handed to all that fetch, cut, draw or
// dress its content.
//
// Points, planes and directions lie in the space of the 3D model, 2D points in the plane that is named with
// them. What the view lacks stays as it is here.
#pragma once

#include <optional>
#include <vector>

#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/operators.h"
#include "platform/math/transformations.h"

VEK_HANDLES(VekI2DWFGeometry);
VEK_HANDLES(VekIDrwBreakView);
VEK_HANDLES(VekIGenerSpec);
VEK_HANDLES(VekISection);

// ---- Regions: of details, clippings, breakouts and breaks

// A part of a plane, bounded by a polygon or a circle, and the side of the border that stays.
struct ViewRegion {
  enum Side { kInside, kOutside };

  bool IsCircle() const { return radius > 0; }
  // It has no border: nothing was drawn, or its lines do not hang together.
  bool IsEmpty() const { return !IsCircle() && corners.empty(); }
  // On the border either answer is possible. An empty region keeps everything.
  bool Keeps(const VekMathPoint2D& point) const;

  VekMathPlane plane;
  Side stays = kInside;
  std::vector<VekMathPoint2D> corners;  // of a polygon: the last leads back to the first
  VekMathPoint2D center;                // of a circle
  double radius = 0;
  // What draws each side, from each corner to the next, or the circle. Null for a side that closes an open
  // profile.
  std::vector<VekI2DWFGeometry_var> elements;
};

// The sketch holds one circle, or lines in a row, of which the last end may be open. An arc counts as its
// whole circle.
ViewRegion ReadRegion(const VekISketch_var& profile, ViewRegion::Side stays);

// ---- Sections

// One line of a section's profile.
struct SectionSegment {
  bool HasLength() const { return start.DistanceTo(end) > 1e-6; }

  VekMathPoint start, end;
  VekI2DWFGeometry_var line;                // of the sketch
  std::vector<VekI2DWFGeometry_var> runOn;  // its lines that go on straight from there
  bool cuts = true;                         // else it is a step between two cuts
  VekMathDirection sight;                   // from the cut into what stays behind it
  // Lays what the segment cuts in line with the first one: into the place where the view shows it.
  VekMathTransformation unfolding;
};

// Where a section cuts: a line of segments in the plane of its parent view.
struct SectionProfile {
  // Bits of the version: bodies that are to stay whole show even where they lie before the cut; and the
  // section was made for the tools of today.
  enum Version { kShowsAllUncut = 0x4, kCurrentTools = 0x8 };

  bool IsUnfolded() const { return unfolding != VekSectionAsDrawn; }
  // All ends, one more than segments; none without segments. A point in the middle of a straight stretch of
  // an unfolded profile is none.
  std::vector<VekMathPoint> GetPoints() const;
  // Null when the line is none of the profile.
  const SectionSegment* Find(VekBaseUnknown* line) const;

  VekISection_var section;
  int type = VekSectionAndBehind;     // VekSectionType
  int unfolding = VekSectionAsDrawn;  // VekSectionUnfolding
  int version = 0;
  VekMathPlane plane;            // that it is drawn in
  VekMathVector sight{1, 0, 0};  // of the first segment
  VekMathVector first{1, 0, 0};  // in which an unfolded profile is laid
  std::vector<SectionSegment> segments;
  bool spansModel = false;      // its one segment runs as far as the model does
  std::optional<double> depth;  // behind the cut; 0 for no limit
};

SectionProfile ReadSectionProfile(const VekISection_var& section);

// ---- Details, breakouts and breaks

struct DetailRequest {
  VekIDetail_var detail;
  ViewRegion region;
  bool isClipping = false;  // of its own view; else it enlarges a spot of another one
  bool isQuick = false;     // cuts the drawn lines, and not the bodies
};

// How deep it goes depends on what the view shows: ask the operator once the bodies are there.
struct BreakoutRequest {
  VekIDftGenBreakOut_var breakout;
  ViewRegion region;
  VekMathVector direction;
};

// A band that a broken view leaves out, between two chains of lines that run across the view. They are drawn
// in the view as it is without breaks.
struct ViewBreak {
  VekIDrwBrokenLines_var lines;
  std::vector<VekMathPoint2D> first, second;
  double gap = 5;  // that stays between the halves, in millimetres on the sheet
};
struct BreaksRequest {
  // Of a view that reaches from `low` to `high` in this direction, as it is without breaks.
  bool LeavesNothing(double low, double high, double tolerance) const;

  VekIDrwBreakView_var breakView;
  VekMathVector2D direction{1, 0};  // in which the view becomes shorter
  std::vector<ViewBreak> breaks;    // one after the other in this direction; none when one cannot be read
};
BreaksRequest ReadBreaks(const VekIDrwBreakView_var& breakView);

// ---- The view

struct ViewRequest {
  // That of a view which does not say it: older than all.
  static constexpr int kUnknownVersion = -1;

  // Whether an operator takes something away from the bodies.
  bool CutsBodies() const {
    return section || (detail && !detail->isQuick) || !breakouts.empty() || operators3D.Size();
  }

  VekMathPlane plane;
  int version = kUnknownVersion;  // of the algorithms that the view was made with
  int mode = VekDrwExactMode;     // VekDrwGenerationMode
  int hiddenLines = VekDrwNoHiddenLines;
  int fillets = VekFilletNone;  // VekFilletRepresentation
  int wires = VekDrwNoWires;    // VekDrwWireMode
  bool showsPoints = false;     // of the 3D model
  bool hasShadedBackground = false;
  bool mixesMeshes = false;  // with exact bodies, in one computation

  std::optional<SectionProfile> section;
  std::optional<DetailRequest> detail;
  std::vector<BreakoutRequest> breakouts;
  std::optional<BreaksRequest> breaks;
  VekListValVekISpecObject_var operators3D;  // boxes and clippings
};

ViewRequest ReadViewRequest(const VekIView_var& view);
// Boxes can be switched off.
VekListValVekISpecObject_var ListUsed3DOperators(VekIGenerSpec& parameters);
// For whoever wants to know where the view shows something, point by point: breakouts move nothing, and may
// be hundreds.
ViewRequest ReadViewWithoutBreakouts(const VekIView_var& view);
// The version alone.
int ReadGenerationVersion(const VekIView_var& view);
