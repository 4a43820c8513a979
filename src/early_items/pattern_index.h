// The patterns that the cut parts of a drawing have already.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawShape);
VEK_HANDLES(VekIDrwTechnoSpec);
VEK_HANDLES(VekIPatternMappingTable);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekIView);

// Pattern tables as one view finds them: its own ones, those of other views, and pasted ones.
class PatternIndex : public virtual VekBaseUnknown {
  VEK_COMPONENT(PatternIndex)
 public:
  // During an update of the view one index serves all its areas.
  static VekHandle<PatternIndex> Of(const VekIView_var& view);

  PatternIndex();
  explicit PatternIndex(const VekIView_var& view);
  ~PatternIndex() override;
  bool IsOf(const VekIView_var& view) const { return view_ == view; }

  // Null when the 3D object has none. The view keeps what is found elsewhere, too.
  VekIPatternMappingTable_var Find(VekIDftLinkableObject* object);
  // The same, but not one that the view has itself.
  VekIPatternMappingTable_var FindElsewhere(VekIDftLinkableObject* object) const;
  // That of the faces which the object's source marked with this tag; null when the view has none yet.
  VekIPatternMappingTable_var FindOfMarks(VekIDftLinkableObject* object, int tag) const;
  // A new one, complete with link and pattern.
  void Add(const VekIPatternMappingTable_var& table);

  // The next questions are about this area. One after the other, all of a view are gone to.
  void GoTo(const VekIDrawShape_var& area);

  // Another one with each call. What some part has already comes again only when all others are taken, and
  // not beside it.
  struct Hatching {
    VekUnicodeString name;  // empty when the standard names none
    double angle = 0;       // in degrees
    // From 0 up to 180: lines have no front end.
    double GetDirection() const;
    auto operator<=>(const Hatching&) const = default;
  };
  Hatching FindFree();
  // The angle itself, unless some hatching of the drawing has it. Whole degrees count.
  double FindFreeAngle(double angle);
  // Around the choice of another one for a part that has one.
  void GiveBack(const VekISpecObject_var& pattern);
  void Use(const VekISpecObject_var& pattern);

  // Whether nobody asked before: one look at the material of a part serves all its areas.
  bool IsFirstLookAt(VekIPatternMappingTable& table);

 private:
  struct Entry {
    VekIDftLinkableObject_var object;
    VekIPatternMappingTable_var table;
    bool isOfView;
    // Marked faces have tables for themselves.
    bool IsFor(VekIDftLinkableObject& other, std::optional<int> tagOfMarks = {}) const;
  };
  void Add(const VekListVal<VekBaseUnknown_var>& tables, bool areOfView);
  VekIPatternMappingTable_var Find(VekIDftLinkableObject* object, bool isOfView,
                                   std::optional<int> tagOfMarks) const;
  // Each with the number of parts that have it.
  using Hatchings = std::map<Hatching, int>;
  Hatchings& Used();
  struct Neighbour {
    VekMathBox2D box;
    Hatching hatching;
  };
  Hatchings ListBeside();
  Hatching Ask();
  // `isLike` tells which hatchings are confused.
  template <class IsLike>
  Hatching FindNext(const IsLike& isLike);

  VekIView_var view_;
  VekIDrwTechnoSpec_var holder_;  // the view's generation feature
  std::unordered_multimap<std::size_t, Entry> entries_;
  std::optional<Hatchings> used_;  // read when the first one is wanted
  std::unordered_set<VekBaseUnknown*> lookedAt_;
  std::vector<VekIDrawShape_var> areas_;  // gone to
  std::vector<Neighbour> neighbours_;     // the first of them, read when somebody asks
  bool hasBegun_ = false, areAllUsed_ = false;
};
