// Threads are bodies of their own: of their edges only those are drawn that tell a thread, and in holes that
// a section cuts some hidden ones come out.
#pragma once

#include <optional>
#include <vector>

#include "computation/body_record.h"
#include "platform/drafting/generated_items.h"

class VekHLRResultBrowser;

// One for all bodies of a view, as threads end at each other's faces. For each body: BeginBody, then Choose
// for an edge and Add for its item, EndBody.
class ThreadEdges {
 public:
  enum Look { kNotDrawn, kThin, kLikeEdges };

  // `version`: of the view. With `forcesLineType` thin lines are dashed, whatever the source says.
  ThreadEdges(int version, bool forcesLineType) : version_(version), forcesLineType_(forcesLineType) {}

  // False when the record has no body whose edges could be told apart. It must live until EndBody.
  bool BeginBody(const VekDrwHLRBodyRecord& record);
  // Of the edge on which the browser stands.
  Look Choose(const VekHLRResultBrowser& browser, char showMode);
  // The item that was made for the edge chosen last.
  void Add(const VekIDrawItem_var& item);
  void EndBody();

  void MakeThin(VekIDrawItem& item) const;

 private:
  // What an edge of a thread in a hole lies on.
  enum Kind { kPlain, kOnFace, kOnCone, kFirst, kSecond };
  struct Line {
    VekIDrawItem_var item;
    Kind kind;
  };
  bool IsFree(VekEdge* edge, const VekListPtrVekFace& faces) const;
  Kind Classify(const VekHLRResultBrowser& browser) const;
  void ShowConesAtVisibleEnds();

  const int version_;
  const bool forcesLineType_;
  VekListPtrVekFace planeFaces_;  // of all threads so far
  const VekDrwHLRBodyRecord* record_ = nullptr;
  VekListPtrVekEdge freeEdges_;  // those of the body that are not drawn
  Kind kind_ = kPlain;           // of the edge chosen last
  std::vector<Line> inHole_;
};
