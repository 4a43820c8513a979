// Turns the bodies of a view into generated edges: visible, hidden and smooth ones, each with what it comes
// from and how it is to look.
//
// Init, SetGeoFactory, one Add for each record, Compute, Clean.
#pragma once

#include <memory>
#include <optional>

#include "computation/body_record.h"
#include "computation/cut_face_areas.h"
#include "computation/edge_dressup.h"
#include "computation/edge_provenance.h"
#include "computation/hlr_manager.h"
#include "computation/mesh_outlines.h"
#include "computation/meshed_faces.h"
#include "computation/partial_section_edges.h"
#include "computation/sbreak_edges.h"
#include "computation/shared_curves.h"
#include "computation/smooth_edges.h"
#include "computation/step_outlines.h"
#include "computation/thread_edges.h"
#include "computation/view_computer.h"

class VekDrwHLRComputer : public VekDrwLineComputer {
  VEK_COMPONENT(VekDrwHLRComputer, VekDrwLineComputer)
 public:
  VekDrwHLRComputer() = default;
  ~VekDrwHLRComputer() override;

  // E_INVALIDARG without view or generation feature.
  // `filterMask`: which kinds of operators may hide bodies, as VekDrwFilter::Mask.
  HRESULT Init(VekBaseUnknown* view, const ViewRequest& request, int filterMask);
  HRESULT SetGeoFactory(VekGeoFactory* factory, VekPlane* plane);
  // A representation is computed only where there is no body.
  HRESULT Add(const HlrBodyInput& input) override;
  // S_OK also for a body that has no edges. E_INVALIDARG when it lacks a body or its feature.
  HRESULT AddBody(const HlrBodyInput& input);
  HRESULT AddRep(Vek3DRep* rep, const HlrBodyInput& input);
  void AddUndrawn(const HlrBodyInput& input) override;
  void Compute() override;
  HRESULT Clean() override;

  const std::vector<VekIDrawItem_var>& GetItems() const { return items_; }

 private:
  using Record = VekDrwHLRBodyRecord;

  // ---- Passes
  void ComputePasses();
  void NoteUnfilled(const std::vector<const Record*>& records);
  // Of borders, of the pieces of an unfolded section, and of parts.
  void KeepLinesApart();
  void Project();
  void ProjectBody(Record& record);
  void RemoveUnusedPlane();

  // ---- One edge
  VekIDrawItem_var CreateItem(Record& record);
  // Hatching that ends at a face in the same plane has an outline, as smooth as the edge may be.
  std::optional<char> ChooseShowMode(const Record& record, bool endsCut, bool& handlesSmooth);
  bool NeedsHiddenEdges(const Record& record) const;
  // Breaks and details cut and move what is drawn.
  bool MovesNoLines() const { return !request_.breaks && !request_.detail; }
  // By a nearer edge that lies exactly over it.
  bool IsCovered(const Record& record) const;
  VekIDrawItem_var CreateExactItem(Record& record, char showMode, bool handlesSmooth,
                                   const EdgeProvenance& provenance);
  VekIDrawItem_var CreatePolylineItem(Record& record, char showMode, bool handlesSmooth,
                                      const EdgeProvenance& provenance);

  VekGeoFactory_var geoFactory_;
  VekPlane_var plane_;
  VekMathVector sight_;  // from the eye into the model
  std::unique_ptr<VekDrwHLRMgr> manager_;
  VekHLRResultBrowser* browser_ = nullptr;  // of the pass under way
  BodyRecords records_;
  BodyRecords undrawn_;                  // only their marked faces show
  VekListValVekUnicodeString unfilled_;  // parts with faces that cannot be filled
  std::optional<MeshOutlines> meshOutlines_;
  int outlineTag_ = 0;  // of the present group, on a mesh
  bool failed_ = false;

  bool generatesPatterns_ = false, makesCoveredItems_ = false;
  bool mergesEdges_ = true, isExact_ = true;

  std::vector<VekIDrawItem_var> items_;
  std::vector<int> borderLines_;                  // positions of this pass's in `items_`
  std::vector<std::vector<int>> chordsOfBodies_;  // likewise, of a round detail; those of each body
  bool hasBorders_ = false;

  // ---- The steps
  SharedCurves sharedCurves_;
  std::optional<SmoothEdges> smoothEdges_;
  std::optional<ThreadEdges> threads_;
  std::optional<StepOutlines> steps_;  // of a section; none when it has but one plane
  std::optional<CutFaceAreas> cutAreas_;
  std::unique_ptr<VekDrwSBreakEdgeGenerator> roundEnds_;  // that the detail cuts off; null without detail
  // Of this pass.
  std::optional<PartialSectionEdges> partialEdges_;
  std::optional<EdgeDressup> edgeDressup_;
  std::optional<MeshedFaces> meshedFaces_;  // of the body under way
};
