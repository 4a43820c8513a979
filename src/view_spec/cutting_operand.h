// What 3D boxes and 3D clippings do with the bodies of one operand: they differ in their shape only.
#pragma once

#include "preprocessing/body_cutter.h"
#include "view_spec/operand.h"

class VekDftGenCuttingOperandAdpt : public VekDftGenOperandAdpt {
  VEK_COMPONENT(VekDftGenCuttingOperandAdpt, VekDftGenOperandAdpt)
 public:
  HRESULT Compute() override;

 protected:
  // An operator that is switched off leaves all bodies whole.
  virtual bool IsSwitchedOff() { return !IsComputationEnabled(); }
  // The shape in the space of the view; `bodies` holds all that it is to cut. Null with a failure, or with
  // S_FALSE when it leaves nothing.
  virtual std::shared_ptr<const CuttingShape> GetShape(const VekMathBox& bodies, HRESULT& answer) = 0;
  // Whether the view is told which faces the shape made.
  virtual bool NamesFaces() { return true; }

 private:
  HRESULT ComputeExact();
  HRESULT ComputePolyhedral();
  VekMathBox GetBoxOfBodies() const;
  VekMathBox GetBoxOfPolyBodies() const;
  VekDrwAdvBody_var Cut(VekDrwAdvBody& body, const VekGeoFactory_var& factory, BodyCutter& cutter);

  std::shared_ptr<const CuttingShape> shape_;  // outlives what it cut
  std::vector<BodyCutter::Record> cuts_;       // the tools that made the results live with them
};
