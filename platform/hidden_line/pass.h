// One computation of hidden lines: the bodies as they were handed in, the engine behind, and what callers ask
// of the result.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "platform/geometry/kernel.h"
#include "platform/hidden_line/engine.h"
#include "platform/hidden_line/exact.h"

namespace vek::hlr {

// A face of a body, read when somebody asks for it.
struct FaceOfPass {
  FaceOfPass(VekBody* body, const VekMathTransformation& placement, VekFace* face);

  VekHLRFace answer{*this};
  VekFace* face;
  VekMathTransformation placement;
  std::vector<VekHLRLoop> loops;

  HRESULT GetNormal(double a, double b, VekMathVector& normal) const;
  int GetOrientation() const;

 private:
  void AddCoedge(VekBody* body, const TopoDS_Edge& cell);
};

class Pass {
 public:
  // ---- Settings ----
  bool withHidden = true;  // hidden stretches come out
  bool marksCovered = true;
  bool listsFacesOnly = false;

  // Towards the eye; both are made to stand at right angles.
  void SetView(const VekMathPoint& origin, const VekMathVector& toEye, const VekMathVector& up);

  // ---- Bodies, from 1 ----
  int Add(VekBaseUnknown* body, const VekMathTransformation* placement);
  VekBaseUnknown* GetBody(int number) const;
  void Reset();

  // ---- Result ----
  void Compute();
  void Release();
  VekHLRResultBrowser* GetBrowser() const { return browser_.get(); }
  const Result& GetResult() const { return *result_; }
  std::vector<VekHLRFace*> ListFaces();
  std::vector<VekHLRFace*> GetFaces(const Stretch& stretch);
  VekEdge* GetEdge(const Stretch& stretch) const;

 private:
  struct Body {
    VekBaseUnknown_var object;
    VekBody_var exact;
    VekMathTransformation placement;
    std::map<VekFace*, std::unique_ptr<FaceOfPass>> faces;
  };
  static VekHLRFace* GetFace(Body& body, VekFace* face);

  std::vector<Body> bodies_;
  std::unique_ptr<Engine> engine_ = std::make_unique<Engine>();
  const Result* result_ = nullptr;
  std::unique_ptr<VekHLRResultBrowser> browser_;
};

}  // namespace vek::hlr
