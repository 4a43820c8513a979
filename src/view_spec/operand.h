// What 3D boxes and 3D clippings have in common: operands, each a set of bodies with one placement, and the
// operator that computes them.
#pragma once

#include <memory>
#include <vector>

#include "platform/drafting/operators.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "preprocessing/operator_body.h"

// Carries the extension that does the work of one operand.
class VekDftGenOperandImpl : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDftGenOperandImpl)
};

class VekDftGenOperandAdpt : public virtual VekIDftGenBox3DOperand {
  VEK_COMPONENT(VekDftGenOperandAdpt)
 public:
  HRESULT SetOperator(VekBaseUnknown* viewOperator) override;
  // Both setters forget earlier bodies and results. Polyhedral entries without a body are skipped.
  HRESULT SetPolyBodies(const VekListPtrVekDrwAdvBody* bodies, const VekMathTransformation* transformation,
                        const VekIContainer_var& container) override;
  // One journal a body; where it is null, a new one.
  HRESULT SetBodies(const Bodies* bodies, const Journals* journals,
                    const VekMathTransformation* transformation, const VekIContainer_var& container) override;
  // New lists with a reference for each body, and copies of the journals.
  HRESULT GetPolyResults(VekListPtrVekDrwAdvBody** bodies) override;
  HRESULT GetResults(Bodies** bodies, Journals** journals) override;
  // Positions count the bodies that are left, not those that were given.
  HRESULT GetGeometries(VekListPtrVekGeometry** geometries, int index) override;
  HRESULT GetAuxiliaryOutput(VekBaseUnknown** output) override;
  bool IsComputationEnabled() override { return true; }

 protected:
  struct Operand {
    VekBody_var body;
    std::unique_ptr<VekZulJournalList> journal;  // null without a body
  };

  VekIDftGenOperator_var GetOperator() const { return operator_.Get(); }
  // Where the bodies live. Elements of older models live nowhere: theirs is the container that came with
  // them.
  VekGeoFactory_var GetFactory() const;
  void ForgetResults();
  // What the faces of the tool have become in a body.
  void AddToolGeometry(const VekListPtrVekGeometry& toolFaces, const VekZulJournalList& journal);

  std::vector<Operand> operands_;
  std::vector<VekDrwAdvBody_var> polyBodies_, polyResults_;
  std::vector<VekBody_var> results_;  // one for each operand, null where nothing is left
  VekMathTransformation transformation_;
  bool computed_ = false;

 private:
  void Clean();

  VekBaseUnknown_WR operator_;  // it holds its operands
  VekIContainer_var container_;
  std::vector<VekListPtrVekGeometry> toolGeometries_;
};

class VekDftGenOperatorAdpt : public virtual VekIDftGenOperator {
  VEK_COMPONENT(VekDftGenOperatorAdpt)
 public:
  HRESULT RemoveOperands() override;
  HRESULT AddPolyOperand(VekBaseUnknown* operand, const VekListPtrVekDrwAdvBody* bodies,
                         const VekMathTransformation* transformation,
                         const VekIContainer_var& container) override;
  HRESULT AddOperand(VekBaseUnknown* operand, const Bodies* bodies, const Journals* journals,
                     const VekMathTransformation* transformation,
                     const VekIContainer_var& container) override;
  HRESULT ComputeOperands() override;
  HRESULT GetOperands(VekListValVekBaseUnknown_var** operands) override;
  HRESULT GetPolyResults(VekListPtrVekDrwAdvBody** bodies, int position) override;
  HRESULT GetResults(Bodies** bodies, Journals** journals, int position) override;
  HRESULT GetGeometries(VekListPtrVekGeometry** geometries, int position, int geometryIndex) override;
  HRESULT GetOperandIID(IID& iid) override;

 protected:
  using Operand = VekIDftGenBox3DOperand_var;
  virtual const IID& GetOperandInterfaceID() = 0;
  // By the operator's own interface: one object may carry operands of both kinds.
  virtual Operand AskForOperand(VekBaseUnknown* object) = 0;

 private:
  Operand FindOrMake(VekBaseUnknown* known);
  HRESULT Add(const Operand& operand, HRESULT filled);
  HRESULT Find(int position, Operand& operand);

  std::vector<Operand> operands_;
};
