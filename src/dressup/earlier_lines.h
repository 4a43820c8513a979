// Axis and center lines that earlier updates made for 3D sources. Who publishes the same again takes the line
// over, and with it what the user changed on it.
#pragma once

#include <list>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"

class EarlierLines : public virtual VekBaseUnknown {
  VEK_COMPONENT(EarlierLines)
 public:
  // During an update of the view all that is published shares one, so that each line is taken once.
  static VekHandle<EarlierLines> Of(const VekIView_var& view);

  EarlierLines() = default;
  explicit EarlierLines(const VekIView_var& view);

  // Sources publish the lines of a feature in the same order each time: numbers tell them apart, also when
  // the view doesn't show all.
  struct Taken {
    // Sets the number of the line that stands there now.
    void Number(VekBaseUnknown* line) const;
    VekIDrwDressUp_var line;  // null when there is none left
    int number = 0;
  };
  // The line that stands for the feature in its instance, and for the cell when there is one. It may be out
  // of sight.
  Taken TakeAxisLine(const VekISpecObject_var& feature, VekIDftLinkableObject* instance, VekCell* cell) {
    return Take(axisLines_, feature, instance, cell);
  }
  Taken TakeCenterLine(const VekISpecObject_var& feature, VekIDftLinkableObject* instance) {
    return Take(centerLines_, feature, instance, nullptr);
  }
  // Around each source: what one took that fails in the end counts as not published again.
  void BeginSource() { taken_.clear(); }
  void TakeBack();
  // What was not published again, unless its file is missing. What the user changed waits for its source when
  // this one was not asked.
  void RemoveLeftOver();

  bool IsOf(const VekIView_var& view) const { return view_ == view; }

 private:
  struct Line {
    VekIDrwDressUp_var element;
    VekCell_var cell = nullptr;
    int number = 0;  // unknown in older drawings: there the first one is taken
  };
  // The lines of one feature in one instance.
  struct Group {
    VekISpecObject_var feature;
    VekIDftLinkableObject_var instance;
    std::list<Line> lines = {};
    int publishedAgain = 0;
  };
  using Groups = std::unordered_multimap<std::size_t, Group>;
  static Group* Find(Groups& groups, const VekISpecObject_var& feature, VekIDftLinkableObject* instance);
  static void Enter(Groups& groups, Line line);
  Taken Take(Groups& groups, const VekISpecObject_var& feature, VekIDftLinkableObject* instance,
             VekCell* cell);

  VekIView_var view_;
  Groups axisLines_, centerLines_;
  std::vector<std::pair<Group*, Line>> taken_;
};
