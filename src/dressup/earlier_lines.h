// Axis and center lines that earlier updates made for 3D sources. Who publishes the same again takes the line
// over, and with it what the user changed on it.
#pragma once

#include <list>
#include <unordered_map>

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

  // The line that stands for the feature in its instance, and for the cell when there is one; null when there
  // is none left.
  VekIDrwAxisLine_var TakeAxisLine(const VekISpecObject_var& feature, VekIDftLinkableObject* instance,
                                   VekCell* cell);
  VekIDrwCenterLine_var TakeCenterLine(const VekISpecObject_var& feature, VekIDftLinkableObject* instance);
  // What was not published again, unless its file is missing.
  void RemoveLeftOver();

  bool IsOf(const VekIView_var& view) const { return view_ == view; }

 private:
  struct Line {
    VekIDrwDressUp_var element;
    VekCell_var cell = nullptr;
  };
  // The lines of one feature in one instance. They come again in the order in which they came before, so
  // whoever is looked for stands at the front.
  struct Group {
    VekISpecObject_var feature;
    VekIDftLinkableObject_var instance;
    std::list<Line> lines = {};
    bool isPublishedAgain = false;
  };
  using Groups = std::unordered_multimap<std::size_t, Group>;
  static Group* Find(Groups& groups, const VekISpecObject_var& feature, VekIDftLinkableObject* instance);
  static void Enter(Groups& groups, Line line);
  static VekIDrwDressUp_var Take(Groups& groups, const VekISpecObject_var& feature,
                                 VekIDftLinkableObject* instance, VekCell* cell);

  VekIView_var view_;
  Groups axisLines_, centerLines_;
};
