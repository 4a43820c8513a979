// One computation of a view: what it knows and has made so far, and the steps that have files of their own.
#pragma once

#include "interfaces/view_feature.h"
#include "interfaces/view_request.h"
#include "loading/data_retriever.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "preprocessing/part_instance.h"

VEK_HANDLES(VekIProcessManager);

// Made for the computation, and gone with it: leftovers would reach the next one.
struct ViewRun {
  explicit ViewRun(const VekISpecObject_var& feature);
  ~ViewRun();
  ViewRun(const ViewRun&) = delete;

  // False when the view is none that has 3D content, or when that cannot be had.
  bool CanStart() const;
  void Warn(VekDrwViewUpdateError* warning) const {
    VekIDftGenUpdateErrorLog_var(feature)->AddError(warning);
  }
  bool Extracts(const char* type) const {
    bool extracted = false;
    return SUCCEEDED(parameters->GetExtractionMode(type, &extracted)) && extracted;
  }

  VekIView_var view;
  VekIHlrView_var feature;
  VekIHlrViewLists_var lists;  // of the same feature
  VekIGenerSpec_var parameters;
  ViewRequest request;
  int filterMask = 0;  // of the operators that leave something out
  bool extractsWires = false, extractsPoints = false, isUnfolded = false;
  bool isPicture = false;  // instead of lines

  VekDftGenContext_var context;
  VekListValVekIDftLinkableObject_var links;
  VekDrwGenDataRetriever_var retriever;  // null until the 3D content was fetched
  DocumentInstances instances;
  ThreadPreparation threads;
  VekIProcessManager_var processManager;  // null for views that report no progress
};

// The whole, a line a step.
void ComputeView(ViewRun& run);
// Its first steps, which change nothing in the drawing: what the view asks for, and its bodies. False when
// these cannot be had.
void ReadView(ViewRun& run);
bool FetchBodies(ViewRun& run);
// As the operators of the view say. The raster engine cuts by itself.
void CutBodies(ViewRun& run);

// Hands the bodies to the computer that suits the view, which draws their lines. Lone points come along.
void ComputeLines(ViewRun& run);
// What the view shows as a picture: all of it, or what stands behind its lines.
void DrawPicture(ViewRun& run);
// What stands for a view until its update.
void DrawSimplifiedPicture(ViewRun& run);
// Cuts the detail out of what another view shows, or the view itself.
void CutQuickDetail(const ViewRun& run, const VekIView_var& mother);
// All that needs the drawn lines: axis and center lines, symbols, and a warning when there is nothing.
void PostProcess(ViewRun& run);
// After an error, which left the view without lines. What the user changed of its marks waits.
void RemoveMarksOfOldResult(const ViewRun& run);
// Shows how edges are split along a profile, when a switch asks for it: one side of the view turns blue.
void SplitDemo(const ViewRun& run);
