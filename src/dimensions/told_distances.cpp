#include "dimensions/told_distances.h"

#include <algorithm>

#include "dimensions/part_scan.h"
#include "platform/geometry/topology.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/curves.h"

// Those that bear the name, or were raised on an element of a sketch.
static std::vector<VekCell*> ListFaces(const VekBaseUnknown_var& element) {
  VekListValVekBaseUnknown_var names = VekListWalls(element);
  names.Append(element);
  std::vector<VekCell*> faces;
  for (const VekIBRepAccess_var name : names) {
    VekListPtrVekCell cells;
    if (name) name->GetCells(cells);
    for (VekCell* cell : cells)
      if (dynamic_cast<VekFace*>(cell)) faces.push_back(cell);
  }
  return faces;
}

// A thread has the diameter of its bolt, and tells more.
static bool IsOfThread(const VekIDimCst_var& constraint) {
  return VekIPrtTechResThread_var(VekISpecObject_var(constraint)->GetFather());
}

const std::vector<ToldDistances::Faces>& ToldDistances::GetFaces(const VekIDimCst_var& constraint) {
  const auto [known, isNew] = known_.try_emplace(constraint->GetImpl(0));
  std::vector<Faces>& between = known->second;
  if (!isNew || IsOfThread(constraint)) return between;
  const int type = GetConstraintType(constraint);
  const bool isRound = type == VekCstCylinder || type == VekCstRadius;
  const ConstrainedElements elements(constraint);
  if (!isRound && (type != VekCstLength || !elements.second)) return between;
  const std::vector<VekCell*> first = ListFaces(elements.first),
                              second = isRound ? first : ListFaces(elements.second);
  for (VekCell* one : first)
    for (VekCell* other : second) between.emplace_back(std::minmax(one, other));
  return between;
}

bool ToldDistances::HaveOther(const VekIDimCst_var& constraint) {
  const VekIParmTolerance_var value = constraint->GetValueParameter();
  if (value && value->HasTolerance()) return false;
  const std::vector<Faces>& faces = GetFaces(constraint);
  return std::any_of(faces.begin(), faces.end(), [&](const Faces& between) {
    const auto teller = tellers_.find(between);
    return teller != tellers_.end() && teller->second != constraint->GetImpl(0);
  });
}

void ToldDistances::Add(const VekIDimCst_var& constraint) {
  for (const Faces& between : GetFaces(constraint)) tellers_.emplace(between, constraint->GetImpl(0));
}
