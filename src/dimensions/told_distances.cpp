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
  VekListValVekBaseUnknown_var names;
  const VekISpecObject_var inSketch = VekI2DWFGeometry_var(element);
  const VekITerTechRes_var sketch = inSketch ? inSketch->GetFather() : VekISpecObject_var();
  if (sketch)
    sketch->GetBRepAccesses(element, names);
  else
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

const std::vector<ToldDistances::Faces>& ToldDistances::GetFaces(const VekIDimCst_var& constraint) {
  const auto [known, isNew] = known_.try_emplace(constraint->GetImpl(0));
  if (!isNew || GetConstraintType(constraint) != VekCstLength) return known->second;
  const ConstrainedElements elements(constraint);
  if (!elements.first || !elements.second) return known->second;
  const std::vector<VekCell*> first = ListFaces(elements.first), second = ListFaces(elements.second);
  for (VekCell* one : first)
    for (VekCell* other : second) known->second.emplace_back(std::minmax(one, other));
  return known->second;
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
