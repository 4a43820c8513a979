// Which parts of a view bodies cover, and what is seen there.
#pragma once

#include <memory>
#include <vector>

#include "area_fill/area_traces.h"
#include "platform/math/transformations.h"
#include "platform/runtime/lists.h"

class AreaScene;
class Vek3DRep;
struct TrimmingBox;

// Load representations, compute, read the result. Bodies stay loaded for further views.
class VekDftZulAreaFillOperator {
 public:
  enum Mode { kFill = 0, kOther = 1, kFillEachAlone = 2 };

  VekDftZulAreaFillOperator();
  VekDftZulAreaFillOperator(const VekDftZulAreaFillOperator&);
  VekDftZulAreaFillOperator& operator=(const VekDftZulAreaFillOperator&);
  virtual ~VekDftZulAreaFillOperator();

  // Answers the number of the new representation; with the last mode each body gets one of its own. Fails
  // when the triangles make no sense: the representation is empty then.
  HRESULT AreaSetHpt(const Vek3DRep* representation, const Vek4x4Matrix& matrix, const int& mode, int& index);
  HRESULT AreaSetHptType(const int& index, const int& mode);
  HRESULT AreaGetHptNumber(int& count) const;
  // Trims what is loaded from now on. E_UNEXPECTED unless the vectors turn right: the former box stays, and
  // without one nothing is left of what comes. A body that should have been cut is not shown whole.
  HRESULT AreaSetBoundingBox(const VekMathPoint& origin, const VekMathVector& x, const VekMathVector& y,
                             const VekMathVector& z);
  // Fills one body alone: that which the line of sight through the point meets at this rank, the nearest
  // first.
  HRESULT AreaSetIndicationline(const VekMathPoint& point, const int& rank);
  // Whether other bodies that go through a filled one split its areas. Else each area is hidden or seen as a
  // whole.
  HRESULT AreaSetInterferenceCompute(const int& isWanted);

  // Levels of what goes to the standard output; see AreaTraces.
  HRESULT AreaSetDebugTraces(const int& replay, const int& result, const int& steps, const int& checks,
                             const int& in3D, const int& split, const int& dumps, const int& errors);

  // Moves all bodies, and the box. What comes later stands among the moved ones as it is placed.
  // E_INVALIDARG, with nothing moved, when the matrix holds what is no number.
  HRESULT AreaSetViewMatrix(const Vek4x4Matrix& matrix);
  // Looks against the z axis, once the matrix is applied; unless `moves` is 1 the bodies stay where they are.
  // With an index only the bodies of this representation are filled.
  HRESULT AreaComputeAreaFill(const Vek4x4Matrix& view, const int& index, const int& moves);
  // Kinds are -1 where another body is in front, 1 on the surface of a filled one, and 2 to 7 on the planes
  // of the box. Each polygon is closed, and joined to its holes by a line there and back. Points closer than
  // the tolerance are one.
  HRESULT AreaGetResult(VekRawCollint& kinds, VekRawCollint& sizes, VekListVal<VekMathPoint2D>& points) const;
  // Checks the result against known kinds and signed areas, of which the first `offset` belong to earlier
  // ones, and appends its own. E_FAIL when one differs by a hundredth, unless `writesReference`: then the new
  // values are printed as code.
  HRESULT AreaGetResultAndCompare(const int& prints, const int& writesReference, const int* referenceKinds,
                                  const double* referenceAreas, const int& offset, VekRawCollint& kinds,
                                  VekRawColldouble& areas, int& count) const;
  // Forgets the result; with 1 the bodies go back to where they were loaded.
  HRESULT AreaReset2DData(const int& movesBack);

 private:
  struct Body;
  struct Area;

  AreaScene MakeScene(double tolerance) const;
  HRESULT ChooseBodies(int index);

  std::vector<Body> bodies_;
  int representations_ = 0;
  // Bodies and box are kept as they stood before all moves.
  std::shared_ptr<const TrimmingBox> box_;
  Vek4x4Matrix moved_;
  bool hasLine_ = false, findsCrossings_ = false;
  VekMathPoint linePoint_;
  int lineRank_ = 0;
  double tolerance_ = 0.2;
  std::vector<Area> result_;
  AreaTraces traces_;
};
