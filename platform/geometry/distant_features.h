// Boolean operations on bodies with thousands of holes: the kernel's time grows faster than their number.
//
// What a tool does not come near is taken out before, and put back on its side after the operation: holes,
// pockets and bosses, as long as each stands on whole inner loops of plane faces. The rest is a sound body
// without them.
#pragma once

#include <BRepTools_History.hxx>
#include <Bnd_Box.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Face.hxx>
#include <optional>
#include <vector>

#include "platform/geometry/tool_reach.h"

namespace vek::geometry {

class DistantFeatures {
 public:
  // `keepsInside`: what lies in the tool stays, else what lies outside.
  DistantFeatures(const TopoDS_Shape& object, const TopoDS_Shape& tool, bool keepsInside);
  // Else the kernel is as quick without this.
  bool AreMany() const { return gone_.size() > 30; }
  // The object without them.
  TopoDS_Shape TakeOut();
  // Into what became of the rest. The history, which led there, then leads from the object to the answer.
  // Nothing when they do not fit in.
  std::optional<TopoDS_Shape> PutBack(const TopoDS_Shape& result, Handle(BRepTools_History) & history) const;

 private:
  // An inner loop of a plane face, on which a feature stands.
  struct Loop {
    int host;           // a face
    TopoDS_Shape wire;  // as it runs when the host lies forward
    int feature = -1;   // a group; -1 when several meet there
  };
  // Faces that hang together, but for loops.
  struct Group {
    std::vector<int> faces, stands, carries;  // the last two are loops
    Bnd_Box box;
    enum { kUnknown, kStays, kTakenOut } state = kUnknown;
  };

  struct Piece;
  class Pieces;

  void FindGroups();
  bool IsTakenOut(int group);
  std::vector<bool> FindKept() const;  // groups
  // Each loop goes to the piece that surrounds it. False when one does not fit in.
  bool PlaceLoops(Pieces& pieces, BRepTools_History& history) const;
  Piece* FindAround(const Loop& loop, const std::vector<Piece*>& pieces) const;
  void AddFeature(int group, std::vector<bool>& isBack, TopoDS_Shape& shell) const;
  const TopoDS_Face& GetFace(int number) const;

  TopoDS_Shape object_, tool_;
  bool keepsInside_;
  ToolReach reach_;
  TopTools_IndexedMapOfShape faces_;  // of the object; all numbers count from 0
  std::vector<Loop> loops_;
  std::vector<Group> groups_;
  std::vector<int> gone_;              // loops of faces that stay
  TopTools_DataMapOfShapeShape bare_;  // faces that stay, without these loops
};

}  // namespace vek::geometry
