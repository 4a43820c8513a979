// Draws the lines of a view on a grid of cells instead of exactly: its time grows least with the size of the
// model. The lines of a body become primitives of one stabilizer.
#pragma once

#include <map>

#include "computation/view_computer.h"
#include "platform/hidden_line/raster.h"
#include "platform/visualisation/representations.h"

class VekDrwFilter;
struct VekDrwSolStruct;

class VekDrwHRVComputer : public VekDrwLineComputer {
  VEK_COMPONENT(VekDrwHRVComputer, VekDrwLineComputer)
 public:
  VekDrwHRVComputer();
  ~VekDrwHRVComputer() override;

  // E_FAIL when something of the view is missing. Lone lines and points of the model are drawn when asked
  // for.
  HRESULT Init(VekBaseUnknown* view, const ViewRequest& request, bool wires, bool points);
  // Takes the representation. S_OK also for a record without one.
  HRESULT Add(const HlrBodyInput& input) override;
  void Compute() override;
  HRESULT Clean() override;

 private:
  struct Body {
    std::shared_ptr<VekDrwSolStruct> solid;  // keeps the representation alive
    VekIDftLinkableObject_var owner;
    VekMathTransformation placement;
    Vek3DBagRep* bag;  // the representation in its place
  };
  // A connected stretch of a line, as the engine tells of it.
  struct Stretch {
    int body;
    unsigned group;  // tag of the body of the modeler, or 0
    unsigned tag;    // of the edge or face that it comes from, or 0
    bool isHidden, isClosed;
    int kind;  // VekHRVEdgeKind
    std::vector<VekMathPoint> points;
  };

  void SetUpEngine(const VekMathPlane& plane, VekMathBox2D seen);
  VekMathBox2D FindExtent(const VekMathPlane& plane) const;

  // ---- What comes back
  static void TakeStretch(void* computer, int body, unsigned group, int primitiveNumber, int elementNumber,
                          Vek3DRep* rep, VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes,
                          int hidden, int kind, int clippingArea, float* xyz, int points, int closed, int,
                          int, VekGraphicAttributeSet* others);
  static void TakePoint(void* computer, int body, unsigned group, int primitiveNumber, Vek3DRep* rep,
                        VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes, float* xyz);
  void Draw(const Stretch& stretch);
  // Null for a line that is not to be drawn.
  const LineDressup* ChooseDressup(const Stretch& stretch) const;
  void Store(int body, unsigned group, VekGraphicPrimitive* primitive, unsigned tag, const LineDressup& look);
  VekIDftHRVStabilizer* GetStabilizer(int body, unsigned group);

  std::unique_ptr<VekHRVComputer> engine_;
  std::unique_ptr<VekDrwFilter> filter_;
  std::vector<Body> bodies_;
  std::map<std::pair<int, unsigned>, VekIDftHRVStabilizer_var> stabilizers_;  // by body and group
  bool drawsSmoothEdges_ = false, drawsHiddenLines_ = false;
  int pointSymbol_ = 1;
  int count_ = 0;  // of the lines and points drawn
  LineDressup smooth_{1, 1};
};
