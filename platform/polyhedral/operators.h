// Operators on polyhedral bodies: boxes, Booleans, splitting, stitching and checks.
//
// A placement is a transformation or null for none. Bodies that are handed out bring a reference.
#pragma once

#include "platform/polyhedral/body.h"

HRESULT VekPolyGetBoundingBox(const VekPolyBody* body, const VekMathTransformation* placement,
                              VekMathBox& box);
HRESULT VekPolyGetBoundingBox(const VekPolyBody* body, const VekMathTransformation* placement, double& xmin,
                              double& ymin, double& zmin, double& xmax, double& ymax, double& zmax);

// ---- Booleans and splitting ----

// Hears for each face of a result where it comes from: a face of the first operand, or of the second, the
// other null.
class VekPolyBodyBinaryObserver {
 public:
  virtual ~VekPolyBodyBinaryObserver() = default;
  virtual void OnCell(VekPolyCell* result, VekPolyCell* first, VekPolyCell* second) {}
};

enum VekPolyBooleanOperation { VekPolyCommon = 2, VekPolyDifference = 3 };

class VekPolyBodyBoolean {
 public:
  explicit VekPolyBodyBoolean(const void* options = nullptr) {}
  // The common part, or the operand without the tool, in the operand's own coordinates. 0 with `out` null:
  // nothing is left. The tool is a closed solid; the operand may be a solid or a skin.
  HRESULT Run(VekPolyBody* operand, const VekMathTransformation* operandPlacement, VekPolyBody* tool,
              const VekMathTransformation* toolPlacement, int operation, VekPolyBodyBinaryObserver* observer,
              VekPolyBody*& out);
};

// The part of the tool skin that lies inside the operand: the cut face of a section.
class VekPolyBodySplitter {
 public:
  explicit VekPolyBodySplitter(const void* options = nullptr);
  ~VekPolyBodySplitter();
  HRESULT Run(VekPolyBody* tool, const VekMathTransformation& toolPlacement, int, VekPolyBody* operand,
              const VekMathTransformation& operandPlacement, int, int);
  // Null when the tool misses the operand. The observer hears the operand as first and the tool as second
  // cell.
  VekPolyBody* GetResult(VekPolyBodyBinaryObserver* observer, int, int);

 private:
  struct Split;
  std::unique_ptr<Split> split_;
};

// ---- Repair and checks ----

// Joins bodies: points no farther apart than the tolerance become one, and a point that lies on an open edge
// of a neighbour divides it.
class VekPolyBodyJoinDecimateBuilder {
 public:
  ~VekPolyBodyJoinDecimateBuilder();
  void Add(VekPolyBody* body, const VekMathTransformation* placement = nullptr);
  void SetStitchTolerance(double tolerance) { tolerance_ = tolerance; }
  void SetInsideFaceStitchTolerance(double) {}  // triangles of one face share their points already
  VekPolyBody* Run();                           // null when nothing was added

 private:
  struct Part {
    VekPolyBody* body;
    VekMathTransformation placement;
  };
  std::vector<Part> parts_;
  double tolerance_ = 0;
};

class VekPolyBodyIsClosed {
 public:
  // 0 open edges: every side of a triangle meets exactly one other.
  static HRESULT IsBodyClosed(const VekPolyBody* body, int& openEdges);
};
// Succeeds for a closed body of dimension 3.
HRESULT VekPolyIsSolidBody(const VekPolyBody* body);

class VekPolyBodySolidOrientationChecker {
 public:
  explicit VekPolyBodySolidOrientationChecker(const VekTolerance&) {}
  // 0: its triangles look outwards; 1: inwards; below 0: it cannot be told.
  int Run(VekPolyBody* body, int option = 2);
};

// Turns every triangle.
class VekPolyBodyFlipTrianglesOper {
 public:
  explicit VekPolyBodyFlipTrianglesOper(VekPolyBody* body) : body_(body) {}
  void Run();

 private:
  VekPolyBody* body_;
};

// Turns the shells of a closed body that look inwards. Those that lie in another one stay: they are the walls
// of a hollow.
void VekPolyTurnShells(VekPolyBody& body);

// What is wrong with a body.
class VekPolyDiagnosis {
 public:
  VekPolyDiagnosis(int code, int cells) : code_(code), cells_(cells) {}
  int GetErrorCode() const { return code_; }  // 1 open, 2 inside out
  int GetNbCellErrors() const { return cells_; }

 private:
  int code_, cells_;
};

namespace Poly {
// Null for a sound body; the caller deletes it.
VekPolyDiagnosis* GetDiagnosis(const VekPolyBody* body);
VekPolyDiagnosis* GetGeoDiagnosis(const VekPolyBody* body);
HRESULT IsValid(const VekPolyBody* body);
}  // namespace Poly
