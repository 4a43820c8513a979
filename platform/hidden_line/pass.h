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

// A face of a body, exact or polyhedral.
struct FaceOfPass {
  FaceOfPass(VekBody* body, const VekMathTransformation& placement, VekFace* face);
  FaceOfPass(VekPolyBody* body, const VekMathTransformation& placement, VekPolyFace* face);

  VekHLRFace answer{*this};
  VekFace* face = nullptr;
  VekPolyFace* polyFace = nullptr;
  VekMathTransformation placement;

  // Read when somebody asks for them: most faces are only asked who they are.
  std::vector<VekHLRLoop>& GetLoops();
  HRESULT GetNormal(double a, double b, VekMathVector& normal) const;
  int GetOrientation() const;

 private:
  void ReadLoops();
  void AddCoedge(const TopoDS_Edge& cell);
  void ReadPolyLoops();
  static VekHLRCoedge MakeStraightCoedge(const VekMathPoint& from, const VekMathPoint& to);

  VekBody* body_ = nullptr;
  VekPolyBody* polyBody_ = nullptr;
  std::vector<VekHLRLoop> loops_;
  VekMathVector polyNormal_;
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
  int Add(VekPolyBody* body, const VekMathTransformation* placement, VekBaseUnknown* object = nullptr);
  VekBaseUnknown* GetBody(int number) const;
  void SkipHidden(int number) { engine_->SkipHidden(number); }
  void Reset();

  // ---- Result ----
  void Compute();
  void Release();
  VekHLRResultBrowser* GetBrowser() const { return browser_.get(); }
  const Result& GetResult() const { return *result_; }
  std::optional<bool> IsCovered(const VekMathPoint& point) const;
  std::vector<VekHLRFace*> ListFaces();
  std::vector<VekHLRFace*> GetFaces(const Stretch& stretch);
  bool IsPolyhedral(const Stretch& stretch) const { return bodies_[stretch.body - 1].mesh != nullptr; }
  bool IsTangencyDoubtful(const Stretch& stretch) const {
    return stretch.edge >= 0 && engine_->GetShape(stretch.body).GetEdges()[stretch.edge].isDoubtful;
  }
  VekEdge* GetEdge(const Stretch& stretch) const;
  // Null on exact bodies.
  VekPolyEdge* GetPolyEdge(const Stretch& stretch) const;
  VekPolyFace* GetPolyFace(const Stretch& stretch) const;

 private:
  // Either exact or polyhedral.
  struct Body {
    VekBaseUnknown_var object;
    VekBody_var exact;
    std::shared_ptr<VekPolyBody> mesh;
    VekMathTransformation placement;
    std::map<const void*, std::unique_ptr<FaceOfPass>> faces;
  };
  template <class Cell>
  static VekHLRFace* GetFace(Body& body, Cell* cell);
  static TopoDS_Shape InBody(const Body& body, const TopoDS_Shape& cell);

  std::vector<Body> bodies_;
  std::map<const VekPolyBody*, std::shared_ptr<const Shape>> meshShapes_;
  std::unique_ptr<Engine> engine_ = std::make_unique<Engine>();
  const Result* result_ = nullptr;
  std::unique_ptr<VekHLRResultBrowser> browser_;
};

}  // namespace vek::hlr
