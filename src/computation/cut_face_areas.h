// The areas of faces that operators cut, each filled with the pattern of its 3D object.
#pragma once

#include <vector>

#include "computation/body_record.h"
#include "computation/visible_areas.h"

VEK_HANDLES(VekIHlrView);

// In each pass: one edge after the other, then Make. Lines are known by their positions in the list that Make
// gets; those of earlier passes stay in it.
class CutFaceAreas {
 public:
  using Record = VekDrwHLRBodyRecord;
  // `plane`: of the view. The records must outlive this object.
  CutFaceAreas(const VekIView_var& view, const VekMathPlane& plane);

  // The edge on which the browser stands. `line`: -1 when none was drawn for it.
  void AddEdge(const Record& record, const VekHLRResultBrowser& browser, int line);
  // A line that shows part of what the other one showed alone.
  void AddPiece(int line, int piece);
  // Hatching goes on below it.
  void PassOver(int line) { passedOver_.push_back(line); }
  // `strokes`: curves that were drawn in place of straight ends of the section. Answers the records of faces
  // that cannot be filled.
  std::vector<const Record*> Make(const VekHLRResultBrowser& browser,
                                  const std::vector<VekIDrawItem_var>& lines,
                                  const std::vector<VekPCurve_var>& strokes);
  // Where cuts ended so far.
  const ZigZagEnds& GetZigZags() const { return zigZags_; }

 private:
  struct Edge {
    const Record* record;
    VekHLRFace* face;
    int line;
  };
  struct Face {
    const Record* record;
    VekHLRFace* face;
    std::vector<int> lines;
  };
  std::vector<Face> ListFaces() const;
  bool IsTurnedToEye(const Face& face) const;
  void NoteZigZags(const std::vector<VekIDrawItem_var>& lines);
  void Fill(const Record& record, const std::vector<VisibleAreas::Area>& areas) const;

  const VekIView_var view_;
  const VekIHlrView_var feature_;
  const VekMathPlane plane_;
  ZigZagEnds zigZags_;
  std::vector<Edge> edges_;  // of this pass
  std::vector<int> passedOver_;
};
