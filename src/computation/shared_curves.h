// Edges that lie on each other in the view share one curve, and are drawn as one item.
#pragma once

#include <unordered_map>
#include <vector>

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/shared_outlines.h"

class VekHLRResultBrowser;
struct EdgeProvenance;

class SharedCurves {
 public:
  // An edge on this curve, on which the browser stands. When an item stands there already, it learns that it
  // comes from this edge too; false when there is none. The boundary of a detail may run along edges of the
  // model: they don't share an item.
  bool Join(VekPCurve& curve, const VekDrwHLRBodyRecord& record, const EdgeProvenance& provenance,
            const VekHLRResultBrowser& browser);
  // The item that was made for the edge. The record must outlive this object.
  void Add(VekPCurve& curve, const VekIDrawItem_var& item, const VekDrwHLRBodyRecord& record,
           const EdgeProvenance& provenance, const VekHLRResultBrowser& browser);
  // Hands over the outlines of round faces in lines that several bodies share: they tell how far axes run.
  void MoveOutlinesTo(SharedOutlines& outlines);

 private:
  struct Curve {
    VekPCurve_var curve;  // alive, so that no later curve takes its place in memory
    VekIDrawItem_var ofModel, ofDetail;
    const VekDrwHLRBodyRecord* source = nullptr;  // of the item of the model
    std::vector<SharedOutlines::Outline> ofRoundFaces;
    bool isOfSeveral = false;  // bodies
  };
  static void AddProvenance(const Curve& shared, const VekDrwHLRBodyRecord& record,
                            const EdgeProvenance& provenance);
  static void NoteOutline(Curve& shared, const VekDrwHLRBodyRecord& record, const EdgeProvenance& provenance,
                          const VekHLRResultBrowser& browser);

  std::unordered_map<VekBaseUnknown*, Curve> curves_;
};
