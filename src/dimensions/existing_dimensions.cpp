#include "dimensions/existing_dimensions.h"

#include "platform/drafting/views.h"
#include "platform/features/feature.h"

// Those in views that were cut loose from the model stay as they are.
void ExistingDimensions::AddView(const VekIView_var& view, bool cleansUp) {
  if (!view || view->GetViewKind() != 0 || !views_.emplace(view->GetImpl(0), view).second) return;
  const VekListValVekISpecObject_var dimensions = view->GetDimensions();
  for (int i = dimensions.Size(); i > 0; --i) {
    const VekIDrwDimDimension_var dimension = dimensions[i];
    if (!dimension) continue;
    const VekIDrwDrwDimMdl_var model = dimension;
    if (model && cleansUp && dimension->IsConstraintDeleted())
      model->ChangeConstraint(model->GetSubstitute());
    if (dimension->IsConstraintDeleted()) {
      if (cleansUp) view->RemoveElement(dimensions[i]);
    } else if (const VekIDimCst_var constraint = dimension->GetConstraint()) {
      byConstraint_[constraint->GetImpl(0)].push_back({constraint, dimension, view});
    }
  }
}

VekIDrwDimDimension_var ExistingDimensions::Find(const VekIDimCst_var& constraint,
                                                 const IsWantedView& isWanted) const {
  const auto found = byConstraint_.find(constraint->GetImpl(0));
  if (found == byConstraint_.end()) return nullptr;
  VekIDrwDimDimension_var outOfSight;
  for (const Known& known : found->second) {
    if (!constraint->IsEqual(known.constraint) || !isWanted(known.view)) continue;
    if (known.dimension->IsInSight()) return known.dimension;
    if (!outOfSight) outOfSight = known.dimension;
  }
  return outOfSight;
}

void ExistingDimensions::HandOver(const VekIDimCst_var& constraint, const VekIDimCst_var& successor,
                                  const IsWantedView& isWanted) {
  const auto found = byConstraint_.find(constraint->GetImpl(0));
  if (found == byConstraint_.end()) return;
  const bool goesOn = successor && !Find(successor, [](const VekIView_var&) { return true; });
  std::vector<Known> successors;
  std::erase_if(found->second, [&](const Known& known) {
    if (!constraint->IsEqual(known.constraint) || !isWanted(known.view)) return false;
    if (goesOn) {
      VekIDrwDrwDimMdl_var(known.dimension)->ChangeConstraint(successor);
      successors.push_back({successor, known.dimension, known.view});
    } else {
      known.view->RemoveElement(VekISpecObject_var(known.dimension));
    }
    return true;
  });
  if (goesOn) byConstraint_[successor->GetImpl(0)] = successors;
}
