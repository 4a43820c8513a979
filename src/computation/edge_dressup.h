// How a drawn edge looks: what it inherits from 3D, and what the operators that cut its body make of it.
#pragma once

#include "computation/body_record.h"
#include "computation/view_computer.h"

class PartialSectionEdges;
class VekDrwSBreakEdgeGenerator;
class VekHLRResultBrowser;

// For one pass. What it is made from must outlive it.
class EdgeDressup {
 public:
  using Record = VekDrwHLRBodyRecord;
  // `roundEnds` learns which round bodies the detail cuts off; null without detail. `partialEdges` learns
  // where a partial section may end.
  EdgeDressup(const ViewRequest& request, const ViewDressup& dressup, const VekHLRResultBrowser& browser,
              VekDrwSBreakEdgeGenerator* roundEnds, PartialSectionEdges& partialEdges);

  // The item that was just made for the edge on which the browser stands.
  void Dress(Record& record, VekIDrawItem& item);
  // Of the last one.
  bool IsBorderOfDetail() const { return isOfDetail_; }
  // Like the outline of a cut face.
  void MakeLookLikeSection(VekIDrawItem& item, const Record& record) const;
  // Like an edge that a cut body had before.
  void MakeLookLikeSolid(VekIDrawItem& item, const Record& record) const;

 private:
  using FaceInfo = VekDrwHLRBodyRecord::FaceInfo;
  void InheritProperties(const Record& record, VekIDrawItem& item) const;
  void NamePieceOfSection(const Record& record, VekIDrawItem& item) const;
  void DressByOperators(const Record& record, VekIDrawItem& item);
  void DressBySection(const Record& record, const VekHLRFace& face, const FaceInfo& info, VekIDrawItem& item,
                      int& state) const;
  void DressByDetail(const FaceInfo& info, VekIDrawItem& item);
  void DressBorderOfSurface(const Record& record, const FaceInfo& info, VekIDrawItem& item);
  void DressByBreakout(const Record& record, const FaceInfo& info, VekIDrawItem& item) const;
  void DressByBox(VekIDrawItem& item, bool isLimit) const;
  void SetSectionEdgeProperties(VekIDrawItem& item, const Record& record, const LineDressup& line,
                                bool withColor = true) const;
  bool IsSolidFace(const Record& record) const;

  const ViewRequest& request_;
  const ViewDressup& dressup_;
  const VekHLRResultBrowser& browser_;
  VekDrwSBreakEdgeGenerator* const roundEnds_;
  PartialSectionEdges& partialEdges_;
  const VekMathVector sight_;  // from the eye into the model
  bool isOfDetail_ = false;    // the item being dressed
};
