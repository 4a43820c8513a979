// Turns the constraints of one part into dimensions of the views that show it: all at once, or size by size.
#pragma once

#include <memory>

#include "dimensions/existing_dimensions.h"
#include "dimensions/found_constraints.h"
#include "dimensions/view_scan.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/sheets.h"

// What engines of one generation share, one part after the other.
struct SheetFindings {
  SearchedViews searched;
  ExistingDimensions existing;
};

class VekGenDimStorage : public VekIGenDimStorage {
  VEK_COMPONENT(VekGenDimStorage)
 public:
  VekGenDimStorage() = default;
  // Without findings of others the engine looks for itself, anew for each run.
  explicit VekGenDimStorage(const VekISheet_var& sheet, SheetFindings* shared = nullptr)
      : sheet_(sheet), shared_(shared) {}

  // Unchanged while the constraint can't be shown there. An index of 0 is looked up.
  void GetCell(VekGenDimCell& cell, const VekIDimCst_var& constraint, int& index,
               const VekIView_var& view) const;
  void ComputeBestView(const VekIDimCst_var& constraint, int& index, VekIView_var& best,
                       VekIView_var& alternative) const;

  void Update() override;
  void NextIteration(int& finished) override;
  void GetStatusIteration(VekUnicodeString& text) override { text = statusText_; }
  void GetStatusDimension(VekIDrwDimDimension_var& dimension) override { dimension = statusDimension_; }
  void GetIndiceCst(int& index) override { index = current_; }

  void GetNbView(int& count) override { count = found_.views.Size(); }
  void GetViewList(Features& views) override { views = found_.views; }
  void GetNbCst(int& count) override { count = found_.constraints.Size(); }
  void GetListCstToBeGenerated(VekRawCollint& flags) override { flags = flags_; }
  void SetListCstToBeGenerated(VekRawCollint flags) override { flags_ = flags; }
  void GetListOfPreferentialViews(Objects& views) override { views = preferredViews_; }
  void SetListOfPreferentialViews(Objects views) override;

  void IsGenDimWithoutLinkDrawEltsAllowed(int& allowed) override { allowed = options_.withoutItems; }
  void AllowGenDimWithoutLinkDrawElts(int allowed) override { options_.withoutItems = allowed; }
  void IsWireFrame3DAllowed(int& allowed) override { allowed = options_.wires; }
  void AllowWireFrame3D(int allowed) override { options_.wires = allowed; }
  void IsWireFrameFromSketchAllowed(int& allowed) override { allowed = options_.wiresOfSketches; }
  void AllowWireFrameFromSketch(int allowed) override { options_.wiresOfSketches = allowed; }
  void IsMeasuredCstAllowed(int& allowed) override { allowed = options_.measured; }
  void AllowMeasuredCst(int allowed) override { options_.measured = allowed; }
  void IsDesignToleranceCstAllowed(int& allowed) override { allowed = options_.designTolerances; }
  void AllowDesignToleranceCst(int allowed) override { options_.designTolerances = allowed; }
  void IsAssemblyCstAllowed(int& allowed) override { allowed = options_.assembly; }
  void AllowAssemblyCst(int allowed) override { options_.assembly = allowed; }
  void SetGenDimSemiAuto(int stepByStep) override { isStepByStep_ = stepByStep; }
  void GetGenDimSemiAuto(int& stepByStep) override { stepByStep = isStepByStep_; }

  void GetCstList(Objects& constraints) override { constraints = found_.constraints; }
  void GetAssociatedSpec(VekBaseUnknown_var& object) override { object = object_.object; }
  void SetAssociatedSpec(VekBaseUnknown_var object) override;
  void InitGenDim() override;
  void SetAssociatedRepInstance(VekIDftLinkableObject* instance) override { object_.instance = instance; }
  void GetAssociatedRepInstance(VekIDftLinkableObject** instance) override {
    object_.instance.GiveTo(instance);
  }
  void Initialize() override { isInitialized_ = true; }
  void IsInitialized(int& initialized) override { initialized = isInitialized_; }
  void GetListOfPreferentialFeatures(Features& features) override { features = preferredFeatures_; }
  void SetListOfPreferentialFeatures(Features features) override;

 private:
  // Those of others, or fresh ones of its own.
  SheetFindings& ShareFindings();
  void ScanViews();
  void CleanUp(ExistingDimensions& existing) const;
  void HandOver(const VekIDimCst_var& constraint, const VekIDimCst_var& successor,
                ExistingDimensions& existing) const;
  void HandOverRepeated(ExistingDimensions& existing) const;
  void KeepSubstitute(const VekIDrwDimDimension_var& dimension, const VekIDimCst_var& constraint) const;
  // Those that don't show the object: some may have shown it. `everywhere` also in locked ones, cleaned up.
  void AddOtherViews(ExistingDimensions& existing, bool everywhere) const;
  void LayOut() const;
  void GenerateAll(ExistingDimensions& existing);
  struct Made {
    VekIDrwDimDimension_var dimension;
    VekDrwDimType kind;
  };
  Made Generate(int position, const VekIView_var& view, const VekIDrwPropTBManager_var& toolbar,
                int toolbarFlag);
  VekIDrwDimDimension_var FindKnown(const ExistingDimensions& existing,
                                    const VekIDimCst_var& constraint) const;
  bool IsShown(const VekIDrwDimDimension_var& dimension, const VekIView_var& best) const;
  // Into the best view, when the user wants that or its own one can't show it. Tells it in the status. False
  // when all stays as it is.
  bool Reuse(const VekIDrwDimDimension_var& dimension, const VekIView_var& best);
  VekIDimCst_var GetConstraint(int position) const { return found_.constraints[position]; }

  const VekISheet_var sheet_;
  SheetFindings* const shared_ = nullptr;
  std::unique_ptr<SheetFindings> own_;
  DimensionedObject object_;
  ConstraintOptions options_;
  EngineFindings found_;
  VekRawCollint flags_;  // of constraints that are to be generated
  Objects preferredViews_;
  Features preferredFeatures_;
  bool prefersFeatures_ = false, isStepByStep_ = false, isInitialized_ = false, isScanned_ = false;
  int stamp_ = 0;
  int current_ = 0;  // the constraint of the last step
  VekUnicodeString statusText_;
  VekIDrwDimDimension_var statusDimension_;
};
