// The lines that stand for the fillets of one body: along their middle, or the sharp edges that they
// replaced.
#pragma once

#include <optional>
#include <vector>

#include "platform/drafting/drafting_enums.h"
#include "platform/geometry/topology.h"
#include "preprocessing/fillet_provenance.h"

// What a view asks for.
struct FilletOptions {
  int mode = VekFilletSymbolic;  // or one of those after it
  int version = 0;               // of the view's algorithms
  // From the eye into the model, in the coordinates of the body.
  std::optional<VekMathDirection> sight;
  // Fillets whose supports are seen edge-on are left out of the projected original edges.
  bool leavesOutEdgeOn = false;
};

class VekDrwFilletBodyProcessor {
 public:
  // The lines are made in the factory of the body.
  VekDrwFilletBodyProcessor(const VekBody_var& body, const FilletOptions& options);
  // S_FALSE when the body has no fillet to show. A fillet that has no line is left out.
  HRESULT Run();

  // Wires; it stays in the factory.
  const VekBody_var& GetResultBody() const { return result_; }
  // Which fillet each edge of the result stands for.
  VekHandle<VekDrwFilletFaceProv> GetProjectionInfo() const;

 private:
  struct Spine;
  bool IsFilletToRepresent(VekFace* face) const;
  bool IsFilletSeenEdgeOn(VekFace* face) const;
  void ComputeFace(VekFace* face);

  void DrawMiddleLine(VekFace* face, const Spine& spine);
  VekCurve* MoveOff(VekCurve* piece, VekFace* face);
  VekCurve* FindOriginalEdge(const Spine& spine);
  std::optional<VekMathPoint> FindOriginalEdgePoint(const Spine& spine, double along) const;
  void Project(VekCurve* edge, VekFace* face);
  void AddCurve(VekCurve* curve, const VekCrvLimits& limits, VekFace* face);
  void AddWires(VekBody& wires, VekFace* face);

  VekBody_var body_;
  FilletOptions options_;
  VekGeoFactory_var factory_;
  VekBody_var result_;
  std::vector<VekFace*> faces_;  // one for each edge of the result
  std::vector<VekFace*> rejected_, failed_;
  int intervals_ = 10;  // along a fillet
};
