// Straight lines that several bodies share because they lie flush. The drawn item names one of the bodies: of
// its round faces too much would seem to be seen, and of the others' too little.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/drafting/links.h"
#include "platform/geometry/topology.h"
#include "platform/math/basics.h"

VEK_HANDLES(VekIDrawItem);

class SharedOutlines : public virtual VekBaseUnknown {
  VEK_COMPONENT(SharedOutlines)
 public:
  // The part of such a line that one body draws.
  struct Outline {
    std::vector<VekFace*> faces;  // that it comes from
    VekIDftLinkableObject_var link;
    VekBaseUnknown_var piece;  // the line of a section's profile behind which it stands, if any
    VekMathPoint2D from, to;
  };

  // Known while the view is updated, and empty at other times.
  static VekHandle<SharedOutlines> Of(const VekBaseUnknown_var& view);

  SharedOutlines() = default;
  explicit SharedOutlines(const VekBaseUnknown_var& view) : view_(view) {}

  void Add(const VekIDrawItem_var& item, std::vector<Outline> outlines);
  bool Has(const VekIDrawItem_var& item) const;
  // In this piece of an unfolded section; null for all.
  std::vector<const Outline*> Find(VekFace* face, VekIDftLinkableObject* link,
                                   const VekBaseUnknown_var& piece) const;

  bool IsOf(const VekBaseUnknown_var& view) const { return view_ == view; }

 private:
  VekBaseUnknown_var view_;
  std::unordered_set<const void*> items_;
  std::vector<Outline> outlines_;
  std::unordered_multimap<const void*, std::size_t> byFace_;
};
