// Bodies whose mesh was cut in their place: which faces of the model their lines come from. Axes run as far
// as these lines, and where faces go over into each other the model tells whether a line shows.
#pragma once

#include <unordered_map>
#include <vector>

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/shared_outlines.h"

class VekHLRResultBrowser;

class MeshedFaces {
 public:
  // The record must outlive this object.
  explicit MeshedFaces(const VekDrwHLRBodyRecord& record);
  // The line that was drawn for the edge on which the browser stands.
  void AddLine(const VekIDrawItem_var& line, const VekHLRResultBrowser& browser,
               SharedOutlines& outlines) const;
  // Of the model, where the browser stands; null for a line that is none there.
  VekEdge* FindEdge(const VekHLRResultBrowser& browser) const;

 private:
  std::vector<VekFace*> ListFaces(const VekHLRResultBrowser& browser) const;

  const VekDrwHLRBodyRecord& record_;
  std::unordered_map<const void*, VekFace*> sources_;  // by what is left of the mesh
};
