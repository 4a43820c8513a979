// Which distances and diameters of a part are told already: features that have a thickness in common, or a
// round face, each bring a size of it, and a sheet needs one.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "platform/part/constraints.h"

VEK_HANDLES(VekCell);

class ToldDistances {
 public:
  // True when another constraint that was added measures the same faces. What has a tolerance of
  // its own says more than the others.
  bool HaveOther(const VekIDimCst_var& constraint);
  void Add(const VekIDimCst_var& constraint);

 private:
  using Faces = std::pair<VekCell*, VekCell*>;  // the lower address comes first
  const std::vector<Faces>& GetFaces(const VekIDimCst_var& constraint);

  std::map<Faces, VekBaseUnknown*> tellers_;
  std::map<VekBaseUnknown*, std::vector<Faces>> known_;  // a face may lie there in pieces
};
