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
  deactivatedPositions.Clear();
  for (int i = 1; i <= constraints.Size(); ++i) constraintPositions.Add(constraints[i], i);
  for (int i = 1; i <= deactivated.Size(); ++i) deactivatedPositions.Add(deactivated[i], i);
  ResetCells();
}

const VekGenDimCell* EngineFindings::FindCell(const VekIDimCst_var& constraint,
                                              const VekIView_var& view) const {
  const int row = constraintPositions.Find(constraint), column = viewPositions.Find(view);
  return row && column ? &cells.At(row, column) : nullptr;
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
      views.push_back({view, generated, searched.LookAtCut(view)});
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

void Solve(const DimensionedObject& object, const VekDimContext& context, const VekISpecObject_var& feature,
           const ObjectIndex& rows, std::vector<SolvedConstraint>& solved) {
  const VekIDimVisualization_var shown = feature;
  VekDimSolution solution(context, object.object);
  const ZulTkCompatCtx errors;
  if (shown) shown->BuildThreadDimensions(solution);
  VekRawCollint supports;
  solution.GetListIndex(supports);
  for (int m = 0; m < std::min(solution.GetDimMathCount(), supports.Size()); ++m) {
    VekIDimCst_var constraint;
    VekBaseUnknown_var elements[3];
    solution.GetDimMath(m)->GetElements(constraint, elements[0], elements[1], elements[2]);
    if (const int row = rows.Find(constraint))
      solved.push_back({constraint, row, supports[m + 1], feature, solution.GetDimRepresentation(m), m});
  }
}

}  // namespace

void EngineFindings::FillCells(const DimensionedObject& object, const Wanted& wanted,
                               SearchedViews& searched) {
  ResetCells();
  repeated = VekListValVekBaseUnknown_var();
  const ViewPlanes planes(views, object, searched);
  normals = planes.normals;
  if (planes.supports.empty()) return;
  VekDimContext context;
  context.SetSupports(static_cast<int>(planes.supports.size()), planes.supports.data());
  std::vector<SolvedConstraint> solved;
  for (const VekISpecObject_var& feature : wanted.features)
    Solve(object, context, feature, constraintPositions, solved);
  std::erase_if(solved, [&](const SolvedConstraint& one) {
    return one.row > wanted.flags.Size() || !wanted.flags[one.row];
  });

  ToldDistances told;
  const auto saysMore = [&](const SolvedConstraint& one) { return told.SaysMore(one.constraint); };
  const auto hasDimension = [&](const SolvedConstraint& one) { return wanted.hasDimension(one.constraint); };
  std::stable_partition(std::stable_partition(solved.begin(), solved.end(), saysMore), solved.end(),
                        hasDimension);
  for (const auto& [constraint, row, support, feature, representation, index] : solved) {
    const VekDimMath& math = *representation->GetDimMath(index);
    if (told.HaveOther(constraint, math)) {
      repeated.Append(constraint);
      continue;
    }
    for (int column = 1; column <= views.Size(); ++column)
      if (planes.supportOfView[column - 1] == support &&
          FillCell(object, constraint, planes.views[column - 1], math, index, representation, feature,
                   cells.At(row, column)))
        told.Add(constraint, math);
  }
}
