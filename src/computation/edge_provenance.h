// Where a drawn edge comes from: faces and edge of the model, or the operator that made it.
#pragma once

#include <optional>
#include <vector>

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"

class VekHLRResultBrowser;

struct EdgeProvenance {
  std::vector<VekFace*> faces;  // as the model has them, whatever operators left of them
  VekEdge* edge = nullptr;
  VekBaseUnknown_var info;  // of a face that an operator made
  bool isMarked = false;    // one of its faces makes it smooth
  bool isOfDetail = false;  // it bounds the detail, and is no edge of the model

  // Of the edge on which the browser stands. Nothing for one that must not be drawn: it belongs to none of
  // the wanted faces, or to a screw that shows its own.
  static std::optional<EdgeProvenance> Find(const VekDrwHLRBodyRecord& record,
                                            const VekHLRResultBrowser& browser);

  // Tells a new item of the record's body.
  void SetTo(VekIDrawItem& item, const VekDrwHLRBodyRecord& record) const;
  // Tells an item that stands for another edge of the same body already.
  void AddTo(VekIDrawItem& item, const VekDrwHLRBodyRecord& record) const;
};
