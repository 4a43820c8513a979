// Dimensions as they are kept, and the figure that is drawn of them, as ISO 129 wants it. Inside this service
// only.
#pragma once

#include <string>
#include <vector>

#include "platform/features/fields.h"
#include "platform/math/basics.h"

enum VekDrwDimType : int;
VEK_HANDLES(VekIDimCst);

namespace vek {

// Attributes of a dimension.
struct DimensionKeys {
  static constexpr char kFeature[] = "DrwDimension";
  static constexpr char kType[] = "DimensionType";
  // What it is tied to: a constraint or a thread of 3D, or a generated edge.
  static constexpr char kConstraint[] = "Constraint";
  static constexpr char kThread[] = "Thread";
  static constexpr char kEdge[] = "MeasuredEdge";
  static constexpr char kPoints[] = "Points";      // what is measured, then the dimension line: each from, to
  static constexpr char kShift[] = "LineShift";    // moves the line on: x and y, in millimetres on paper
  static constexpr char kLeader[] = "Leader";      // to its text, in millimetres on paper: see DimensionPlace
  static constexpr char kPosition[] = "Position";  // of the text
  static constexpr char kValue[] = "Value";
  static constexpr char kText[] = "Text";              // instead of the value
  static constexpr char kTextValue[] = "TextValue";    // the value when that was written
  static constexpr char kThreadText[] = "ThreadText";  // as the thread told it last
  static constexpr char kCount[] = "Count";            // of equal places that it stands for
  static constexpr char kTolerance[] = "Tolerance";
  static constexpr char kDrawsCircle[] = "DrawsCircle";  // that it measures: the view shows none
  // Its part is hidden, say: nothing is drawn until the view shows again what is measured.
  static constexpr char kOutOfSight[] = "OutOfSight";
  static constexpr char kPlacedByHand[] = "PlacedByHand";  // it stays there
  static constexpr char kRepeats[] = "Repeats";  // another one, which is drawn: its view needs it once
};

// How a drawing shows the constraint.
VekDrwDimType GetDimensionType(const VekIDimCst_var& constraint);
// "⌀6.6", "R8", "45°"
std::string WriteSize(int dimensionType, double value, bool hasTolerance = false);

// A text that names the size, as "⌀35 H7" does, follows it: "⌀40 H7". False when it names another one, or
// none.
bool FollowSize(const VekFields& dimension, double value);

// What a dimension says, as wide as it is in the view.
struct DimensionText {
  // `paper` is a millimetre on paper.
  DimensionText(const VekFields& dimension, double paper);

  int type;  // of the dimension
  std::string text;
  double width;
};

// Where it lies, in the view's coordinates.
struct DimensionPlace {
  explicit DimensionPlace(const VekFields& dimension);
  // Writes only what changed. False when nothing did.
  bool Keep(const VekFields& dimension) const;

  // Of a circle seen as one the line lies on what is measured. Others are moved off it on paper.
  bool IsOnCircle() const { return from.DistanceTo(lineFrom) + to.DistanceTo(lineTo) + shift.Norm() < 1e-9; }

  VekMathPoint2D from, to, lineFrom, lineTo;
  VekMathVector2D shift;
  // How far away the text stands, in millimetres on paper: from a circle, beside it; from the middle of a
  // line, along it; of an angle the arc, from the corner, and below 0 on the other side of it, between the
  // sides made longer. 0 is the usual place.
  double leader = 0;
  double turn = 0;  // of the view on its sheet, which whoever draws it tells: texts are read there
  bool isComplete = false;
  bool drawsCircle = false;
  bool isPlacedByHand = false;
  bool isInSight = true;  // written by whoever reads what is measured
  bool repeats = false;   // written by the layout
  bool IsInSight() const { return isComplete && isInSight; }
  bool IsDrawn() const { return IsInSight() && !repeats; }
};

// In the view's coordinates.
struct DimensionFigure {
  DimensionFigure(const DimensionText& text, const DimensionPlace& place, double paper);
  DimensionFigure(const VekFields& dimension, const DimensionPlace& place, double paper)
      : DimensionFigure(DimensionText(dimension, paper), place, paper) {}

  // Sizes on paper, in millimetres.
  static constexpr double kTextHeight = 3.5, kHead = 3, kGap = 1, kOverrun = 1.5;
  // Whether both heads stand between the extension lines.
  static bool HaveHeadsRoom(double length, double paper) { return length > 2.5 * kHead * paper; }

  struct Line {
    VekMathPoint2D from, to;
  };
  struct Head {
    VekMathPoint2D tip;
    VekMathVector2D direction;
  };
  struct Arc {
    VekMathPoint2D center;
    double radius = 0, start = 0, sweep = 0;
  };
  std::vector<Line> lines;
  std::vector<Head> heads;
  Arc arc;     // without radius where there is none
  Arc circle;  // that is measured, where nothing else shows it
  std::string text;
  VekMathPoint2D textMiddle;  // of its base line
  double textAngle = 0;       // in the view
  double textWidth = 0;
  VekMathBox2D GetTextBox() const;
  // Around the text, with room on all sides.
  std::vector<VekMathPoint2D> ListTextCorners(double room = 0) const;
  bool IsTextSlanted() const;               // on the page of the view
  std::vector<Line> ListArcPieces() const;  // with those of the circle

 private:
  void DrawLine(const DimensionPlace& place, bool isRadius);
  void DrawLeader(const DimensionPlace& place);
  void DrawAngle(const DimensionPlace& place);
  void PutText(const VekMathPoint2D& middle, const VekMathVector2D& direction, bool isOverHead = false);

  const double paper_, turn_;
};

}  // namespace vek
