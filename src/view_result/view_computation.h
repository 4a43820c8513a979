// One computation of a view: fetch, cut, remove hidden lines, finish. It lasts as long as the computation,
// and drops what it fetched whatever happened.
#pragma once

#include <memory>

#include "computation/hlr_computer.h"
#include "loading/data_retriever.h"
#include "preprocessing/part_instance.h"
#include "view_result/points_generator.h"
#include "view_result/view_result.h"

class VekHlrView;
VEK_HANDLES(VekIProcessManager);

class ViewComputation {
 public:
  explicit ViewComputation(VekDrwViewResult& result);
  ~ViewComputation();
  ViewComputation(const ViewComputation&) = delete;

  // False when the view is none that has 3D content, or when that cannot be had.
  bool CanStart();
  void Run();

 private:
  enum Step { kPreparation = 2, kFinishing = 4, kDressup = 5 };

  // ---- In this order
  void ReadParameters();
  void CreateContext();
  void RefuseWhatCannotBeComputed() const;
  void RetrieveBodies();
  void PrepareThreads();
  void CutBodies();
  void ComputeLines();
  void PostProcess();

  void KeepBox(const VekMathBox& box, bool isIncomplete);
  int ChooseFilterMask() const;
  std::vector<VekMathPlane> ListThreadPlanes() const;
  unsigned GetTypeOfInstance() const;
  void FeedInstance(VekDocumentInstance& instance, VekDrwHLRComputer& computer,
                    VekDrw3DPointsGenerator& points);
  HlrBodyInput DescribeBody(VekDocumentInstance& instance, int solid, unsigned& type) const;
  void GenerateAxisAndCenterLines();
  void GenerateSymbolicRepresentations();
  void RemoveNonUpdatableElements();
  void UpdateViewVector();
  void WarnOfEmptyView();
  void ReportStep(Step step);
  bool Extracts(const char* type) const;

  VekIView_var view_;
  VekHandle<VekHlrView> feature_;
  VekIGenerSpec_var parameters_;
  VekMathPlane plane_;
  int filterMask_ = 0;
  int generationVersion_ = 0, filletMode_ = 0, wireframeMode_ = 0, generationMode_ = 0;
  bool extractsPoints_ = false, isUnfolded_ = false;
  VekDftGenContext_var context_;
  VekListValVekIDftLinkableObject_var links_;
  VekListValVekISpecObject_var operators3D_;
  VekDrwGenDataRetriever_var retriever_;
  DocumentInstances instances_;
  ThreadPreparation threads_;
  VekIProcessManager_var processManager_;
  bool hasRepresentations_ = false;
};
