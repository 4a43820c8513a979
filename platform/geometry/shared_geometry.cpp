#include "platform/geometry/shared_geometry.h"

#include <BRep_Tool.hxx>
#include <OSD_Parallel.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <unordered_map>

namespace vek::geometry {

namespace {

// Positions that have something in common, directly or through others.
class Groups {
 public:
  void Add(const std::vector<TopoDS_Shape>& shapes) {
    const int number = static_cast<int>(leader_.size());
    leader_.push_back(number);
    for (const TopoDS_Shape& shape : shapes) {
      TopTools_IndexedMapOfShape parts;
      TopExp::MapShapes(shape, parts);
      for (int i = 1; i <= parts.Extent(); ++i) {
        Join(number, parts(i).TShape().get());
        Join(number, GeometryOf(parts(i)));
      }
    }
  }
  std::vector<std::vector<int>> List() {
    std::vector<std::vector<int>> groups(leader_.size());
    for (int i = 0; i < static_cast<int>(leader_.size()); ++i) groups[Find(i)].push_back(i);
    std::erase_if(groups, [](const std::vector<int>& group) { return group.empty(); });
    return groups;
  }

 private:
  static const Standard_Transient* GeometryOf(const TopoDS_Shape& part) {
    TopLoc_Location place;
    double first = 0, last = 0;
    if (part.ShapeType() == TopAbs_FACE) return BRep_Tool::Surface(TopoDS::Face(part), place).get();
    if (part.ShapeType() == TopAbs_EDGE)
      return BRep_Tool::Curve(TopoDS::Edge(part), place, first, last).get();
    return nullptr;
  }
  void Join(int number, const Standard_Transient* geometry) {
    if (geometry) leader_[Find(number)] = Find(users_.try_emplace(geometry, number).first->second);
  }
  int Find(int number) {
    while (leader_[number] != number) number = leader_[number] = leader_[leader_[number]];
    return number;
  }

  std::vector<int> leader_;                                   // another one of the same group, or itself
  std::unordered_map<const Standard_Transient*, int> users_;  // the first one of each
};

}  // namespace

void WorkSideBySide(const std::vector<std::vector<TopoDS_Shape>>& shapes,
                    const std::function<void(int)>& work) {
  Groups all;
  for (const std::vector<TopoDS_Shape>& own : shapes) all.Add(own);
  const std::vector<std::vector<int>> groups = all.List();
  OSD_Parallel::For(0, static_cast<int>(groups.size()), [&](int group) {
    for (int position : groups[group]) work(position);
  });
}

}  // namespace vek::geometry
