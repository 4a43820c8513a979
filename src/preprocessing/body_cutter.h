// Cuts one body with one shape, whoever asks.
#pragma once

#include <map>
#include <tuple>

#include "interfaces/view_request.h"
#include "preprocessing/cutting_tool.h"

// What is to be said of a body that could not be cut.
struct FailedCut {
  VekBaseUnknown_var body;  // VekBody, or VekDrwPolyBody
  VekBaseUnknown_var tool;  // null when the operator's shape is at fault
  VekError_var cause;       // what the modeler says; null for a mesh
  int repairs = 0;          // of a mesh, before it was given up
};

// Whoever knows the body's name catches this, and hands it to a CutReport.
class VekDrwCutError : public VekError {
  VEK_ERROR(VekDrwCutError, VekError)
 public:
  explicit VekDrwCutError(const FailedCut& cut)
      : VekError("BooleanPartViewError", "VekMessageForViewUpdate"), cut(cut) {}
  const FailedCut cut;
};

// In the coordinates of the body; empty without one.
VekMathBox GetBoxOf(const VekDrwSolStruct& solid);

// A cut whose tool stands ready.
struct BegunCut {
  std::shared_ptr<CuttingTool> tool;      // null when the shape makes none
  std::shared_ptr<VekDrwSolStruct> left;  // the record of what will be left: still the whole body
  VekOwned<VekPGMOperator> relimitation;  // null for a mesh
};

class BodyCutter {
 public:
  using Record = std::shared_ptr<VekDrwSolStruct>;

  // What is left of the record: null for nothing, the record itself when no face of the shape comes near it.
  // `toView` leads there from the body, which lives in the factory, or could. Bodies that are cut alike share
  // their result; the shape must outlive the cutter.
  Record Cut(const Record& record, const VekGeoFactory_var& factory, const VekMathTransformation& toView,
             const CuttingShape& shape, ViewRegion::Side stays);

  // Different bodies are cut side by side when they are announced, each as it will be cut, and then worked
  // out before the first of them is. What comes of it, also a failure, shows when they are cut.
  void Announce(const Record& record, const VekGeoFactory_var& factory, const VekMathTransformation& toView,
                const CuttingShape& shape, ViewRegion::Side stays);
  void WorkOutAnnounced();

 private:
  struct Known {
    Record source;  // alive, so that no other body takes its place in memory
    Record cut;
  };
  using Key = std::tuple<const void*, const CuttingShape*, bool, std::vector<double>>;

  std::map<Key, Known> known_;
  std::map<Key, BegunCut> announced_;
  std::vector<VekPGMOperator*> waiting_;  // theirs, in their order
};
