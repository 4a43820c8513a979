#include "dimensions/found_constraints.h"

#include <algorithm>

#include "dimensions/told_distances.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/objects.h"

void EngineFindings::SetViews(const VekListValVekISpecObject_var& found) {
  views = found;
  viewPositions.Clear();
  for (int i = 1; i <= views.Size(); ++i) viewPositions.Add(views[i], i);
  ResetCells();
}

void EngineFindings::SetConstraints(const ScannedConstraints& found) {
  constraints = found.offered;
  deactivated = found.deactivated;
  unmeasured = found.unmeasured;
  constraintPositions.Clear();
  for (int i = 1; i <= constraints.Size(); ++i) constraintPositions.Add(constraints[i], i);
  ResetCells();
}

const VekGenDimCell* EngineFindings::FindCell(const VekIDimCst_var& constraint,
                                              const VekIView_var& view) const {
  const int row = constraintPositions.Find(constraint), column = viewPositions.Find(view);
  return row && column ? &cells.At(row, column) : nullptr;
}

VekListValVekBaseUnknown_var EngineFindings::ListRepeated(const VekIDimCst_var& teller) const {
  const auto found = repeated_.find(teller->GetImpl(0));
  return found != repeated_.end() ? found->second : VekListValVekBaseUnknown_var();
}

// ---- Cells ----

namespace {

// The planes of the views, as the object sees them. Parallel ones share a support.
struct ViewPlanes {
  ViewPlanes(const VekListValVekISpecObject_var& features, const DimensionedObject& object,
             SearchedViews& searched) {
    const VekMathTransformation toObject = object.GetPlace().Inverse();
    for (const VekIView_var view : features) {
      const VekIDrwResult_var result = view;
      const VekIHlrView_var generated = result ? result->GetViewFeature() : VekISpecObject_var();
      const VekIGenerSpec_var parameters = view;
      views.push_back({view, generated, searched.LookAtEnds(view)});
      supportOfView.push_back(0);
      normals.emplace_back();
      if (!generated || !parameters) continue;
      searched.Prepare(generated);
      const VekMathPlane inRoot = parameters->GetProjectionPlane();
      const VekMathPlane plane(toObject * inRoot.GetOrigin(),
                               toObject * VekMathVector(inRoot.GetFirstDirection()),
                               toObject * VekMathVector(inRoot.GetSecondDirection()));
      supportOfView.back() = FindSupport(plane);
      normals.back() = plane.GetNormal();
    }
  }
  int FindSupport(const VekMathPlane& plane) {
    for (std::size_t i = 0; i < supports.size(); ++i)
      if (VekMathVector(plane.GetNormal()).IsParallel(supports[i].GetNormal()))
        return static_cast<int>(i) + 1;
    supports.push_back(plane);
    return static_cast<int>(supports.size());
  }

  std::vector<RatedView> views;
  std::vector<int> supportOfView;  // from 1; 0 for a view without plane
  std::vector<VekMathVector> normals;
  std::vector<VekMathPlane> supports;
};

// A constraint as one of the supports shows it.
struct SolvedConstraint {
  VekIDimCst_var constraint;
  int row, support;
  VekISpecObject_var feature;
  VekIDimRepresentation_var representation;
  int index;
};

std::vector<SolvedConstraint> Solve(const DimensionedObject& object,
                                    const std::vector<VekMathPlane>& supports,
                                    const EngineFindings::Wanted& wanted, const ObjectIndex& rows) {
  std::vector<SolvedConstraint> solved;
  VekDimContext context;
  context.SetSupports(static_cast<int>(supports.size()), supports.data());
  for (const VekISpecObject_var& feature : wanted.features) {
    const VekIDimVisualization_var shown = feature;
    VekDimSolution solution(context, object.object);
    const ZulTkCompatCtx errors;
    if (shown) shown->BuildThreadDimensions(solution);
    VekRawCollint used;
    solution.GetListIndex(used);
    for (int m = 0; m < std::min(solution.GetDimMathCount(), used.Size()); ++m) {
      VekIDimCst_var constraint;
      VekBaseUnknown_var elements[3];
      solution.GetDimMath(m)->GetElements(constraint, elements[0], elements[1], elements[2]);
      const int row = rows.Find(constraint);
      if (row && row <= wanted.flags.Size() && wanted.flags[row])
        solved.push_back({constraint, row, used[m + 1], feature, solution.GetDimRepresentation(m), m});
    }
  }
  return solved;
}

}  // namespace

void EngineFindings::FillCells(const DimensionedObject& object, const Wanted& wanted,
                               SearchedViews& searched) {
  ResetCells();
  repeated_.clear();
  const ViewPlanes planes(views, object, searched);
  normals = planes.normals;
  if (planes.supports.empty()) return;
  std::vector<SolvedConstraint> solved = Solve(object, planes.supports, wanted, constraintPositions);

  ToldDistances told;
  const auto others = std::stable_partition(solved.begin(), solved.end(), [&](const SolvedConstraint& one) {
    return told.SaysMore(one.constraint);
  });
  std::stable_partition(others, solved.end(),
                        [&](const SolvedConstraint& one) { return wanted.hasDimension(one.constraint); });
  for (const auto& [constraint, row, support, feature, representation, index] : solved) {
    const VekDimMath& math = *representation->GetDimMath(index);
    if (const VekIDimCst_var teller = told.FindOther(constraint, math)) {
      repeated_[teller->GetImpl(0)].Append(constraint);
      continue;
    }
    for (int column = 1; column <= views.Size(); ++column) {
      if (planes.supportOfView[column - 1] != support) continue;
      VekGenDimCell& cell = cells.At(row, column);
      const bool isFilled =
          FillCell(object, constraint, planes.views[column - 1], math, index, representation, feature, cell);
      // A size that ends outside of a detail, say, is left to others.
      if (isFilled && cell.state >= VekDimGood) told.Add(constraint, math);
    }
  }
}
