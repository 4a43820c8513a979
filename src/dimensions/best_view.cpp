/*
 * Picks the view for one constraint by elimination. The views that the engine found usable become
 * candidates, and one preference after another narrows the list: plane of the sketch, visibility,
 * axis, scale, then sections. The geometric preferences hand back the list they were given when no
 * view meets them, so they rank views but don't rule all of them out. ChooseBestView fixes the
 * order of these steps and stops once at most one candidate is left. The findings are only read,
 * and ties that survive go to the candidate that comes first in the engine's list of views.
 */
#include "dimensions/best_view.h"

#include "platform/drafting/annotation_context.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/topology.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/planes.h"
#include "platform/sketch/sketches.h"

namespace {

// ListCandidates fills this by position in braces, so the order of the fields matters.
struct Candidate {
  VekIView_var view;
  int visibility;
  VekMathVector normal;  // as the part sees it, which may be turned in its product
  bool endsAtNothing;
};
using Candidates = std::vector<Candidate>;

template <class Keeps>
Candidates Filter(const Candidates& all, const Keeps& keeps) {
  Candidates kept;
  for (const Candidate& one : all)
    if (keeps(one)) kept.push_back(one);
  return kept;
}
// Turns a filter into a preference: if nothing passed, the list from before the filter comes back.
Candidates OrAll(Candidates kept, const Candidates& all) {
  return kept.empty() ? all : kept;
}

// Those that show the elements, and cut neither end away if others don't; without any, all that can show the
// dimension when that is allowed.
Candidates ListCandidates(const EngineFindings& findings, const VekIDimCst_var& constraint,
                          bool withoutItems) {
  Candidates all;
  const int row = findings.constraintPositions.Find(constraint);
  // A row of 0 stops the loop before it starts, so a constraint that has no row gets no
  // candidates. Views and cells count from 1 but normals from 0, hence column - 1 below.
  for (int column = 1; row && column <= findings.views.Size(); ++column) {
    const VekGenDimCell& cell = findings.cells.At(row, column);
    if (cell.state >= VekDimGood)
      all.push_back(
          {findings.views[column], cell.visibility, findings.normals[column - 1], cell.endsAtNothing});
  }
  Candidates seen = Filter(all, [](const Candidate& one) { return one.visibility != 0; });
  // Views with a visibility of 0 return only when no view at all shows an element, and then all of
  // them do.
  if (seen.empty() && withoutItems) seen = all;
  // Only a cut view that draws nothing at an end of the size is dropped here. An uncut view with
  // such an end stays in the list.
  return OrAll(Filter(seen, [](const Candidate& one) { return !one.endsAtNothing || !IsCut(one.view); }),
               seen);
}

// ---- What the constraint prefers ----

VekISketch_var GetSketch(const VekIDimCst_var& constraint) {
  // Null when the father isn't a sketch, so callers test the result before they ask for its plane.
  const VekISpecObject_var feature = constraint;
  return feature ? feature->GetFather() : VekISpecObject_var();
}

Candidates PreferPlaneOfSketch(const Candidates& all, const VekIDimCst_var& constraint) {
  const VekISketch_var sketch = GetSketch(constraint);
  const std::optional<VekMathPlane> plane = sketch ? VekGetSketchPlane(sketch) : std::nullopt;
  if (!plane) return all;
  return OrAll(Filter(all,
                      [&](const Candidate& one) {
                        // The cross product of parallel vectors has length 0, whichever way they
                        // point. For a sketch normal of (0,0,1), views with (0,0,1) and (0,0,-1)
                        // both pass, while (1,0,0) gives length 1 and fails.
                        return (one.normal ^ plane->GetNormal()).Norm() <
                               VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance,
                                                                              one.view);
                      }),
               all);
}

template <class Feature>
std::optional<VekMathVector> ReadDirection(const VekHandle<Feature>& feature) {
  double direction[3] = {1, 0, 0};
  // No feature or a failed call yields no direction at all, not the initial x axis, so that
  // FindAxis can go on to its next source.
  if (!feature || FAILED(feature->GetDirection(direction))) return {};
  return VekMathVector(direction[0], direction[1], direction[2]);
}

VekCylinder_var FindCylinder(const VekBaseUnknown_var& element) {
  VekListPtrVekCell cells;
  if (const VekIBRepAccess_var name = element) name->GetCells(cells);
  // An element that has cells stands for the first of them; one without is tried as a face itself.
  // The result is null for a surface that isn't a cylinder.
  const VekFace_var face = cells.Size() ? VekBaseUnknown_var(cells[1]) : element;
  return face ? VekBaseUnknown_var(face->GetSurface()->GetBasicSurface()) : VekBaseUnknown_var();
}

// Of the cylinder, hole or thread that the constraint measures.
std::optional<VekMathVector> FindAxis(const VekIDimCst_var& constraint) {
  // Other types of constraint have no axis, and ChooseBestView then skips the preferences for
  // round things.
  if (constraint->GetTypeCode() != VekCstCylinder) return {};
  const ConstrainedElements elements(constraint);
  const VekISketch_var sketch = GetSketch(constraint);
  // With a single element, the axis comes from its cylinder or, failing that, from the normal of
  // the sketch: a circle drawn there turns about it. Two elements go straight to the thread.
  if (elements.first && !elements.second) {
    if (const VekCylinder_var cylinder = FindCylinder(elements.first))
      return VekMathVector(cylinder->GetAxisDirection());
    if (const auto plane = sketch ? VekGetSketchPlane(sketch) : std::nullopt)
      return VekMathVector(plane->GetNormal());
  }
  const VekIPrtThreadStandard_var thread = VekISpecObject_var(constraint)->GetFather();
  if (!thread || !thread->GetStandardIndicator()) return {};
  if (const auto ofHole = ReadDirection(VekINewHole_var(thread))) return ofHole;
  // A thread whose direction can't be read counts as lying along x, so an axis is still returned.
  return ReadDirection(VekIPrtThread_var(thread)).value_or(VekMathVector(1, 0, 0));
}

// Round things are shown from the side, or along their axis when the constraint says so.
Candidates PreferAxis(const Candidates& all, const VekMathVector& axis, bool alongAxis) {
  // With alongAxis this filter rejects every view, which leads on to the parallel ones. Without it
  // they are the second choice: for an axis of (0,0,1), a normal of (1,0,0) wins over (0,0,1), and
  // oblique views remain only if neither kind exists.
  const Candidates fromSide =
      Filter(all, [&](const Candidate& one) { return !alongAxis && axis.IsOrthogonal(one.normal); });
  if (!fromSide.empty()) return fromSide;
  return OrAll(Filter(all, [&](const Candidate& one) { return axis.IsParallel(one.normal); }), all);
}

// From above, say, a shaft whose side was milled off is less wide than it was turned.
Candidates PreferDrawnEnds(const Candidates& all) {
  return OrAll(Filter(all, [](const Candidate& one) { return !one.endsAtNothing; }), all);
}

// ---- What the views offer ----

double GetScale(const VekIView_var& view) {
  const auto element = VekGetGenerated<VekIAnnEltInContext>(VekIDftView_var(view));
  VekIAnn2DPresentationContext_var context;
  // A view whose context can't be had counts as drawn at 1:1.
  double scale = 1, second = 1;
  if (element && SUCCEEDED(element->Get2DPresentationContext(context.Receive())) && context)
    context->GetScale(scale, second);
  return scale;
}

Candidates PreferLargest(const Candidates& all) {
  constexpr double kUsual = 0.1;
  Candidates largest;
  double best = 0;
  for (const Candidate& one : all) {
    const double scale = GetScale(one.view);
    // A larger scale starts the list anew, and an equal one within the tolerance joins it: scales
    // of 1, 2 and 2 leave the last two views.
    if (scale > best) {
      best = scale;
      largest = {one};
    } else if (std::abs(scale - best) <
               VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, kUsual, one.view)) {
      largest.push_back(one);
    }
  }
  return largest;
}

// Unlike the preferences, this may return an empty list, because the caller needs the true number
// of sections.
Candidates ListSections(const Candidates& all) {
  return Filter(all, [](const Candidate& one) {
    const int type = one.view->GetViewType();
    return type == VekDrwSectionView || type == VekDrwSectionCut;
  });
}

}  // namespace

ViewChoice ChooseBestView(const EngineFindings& findings, const VekIDimCst_var& constraint,
                          bool withoutItems) {
  ViewChoice choice;
  // Also stores the winner. An empty list counts as settled too and leaves best null.
  const auto isSettled = [&](const Candidates& left) {
    if (left.size() == 1) choice.best = left[0].view;
    return left.size() <= 1;
  };
  Candidates left = ListCandidates(findings, constraint, withoutItems);
  if (isSettled(left)) return choice;
  left = PreferPlaneOfSketch(left, constraint);
  if (isSettled(left)) return choice;

  int most = 0;  // of those that are left: with a better one elsewhere, none of them would do
  for (const Candidate& one : left) most = std::max(most, one.visibility);
  const std::optional<VekMathVector> axis = FindAxis(constraint);
  // With an axis, a view that shows less stays as long as it shows something, since its direction
  // may suit better. Visibilities of 5, 3 and 0 keep the first two views with an axis and only the
  // first without. The last view dropped becomes the alternative.
  left = Filter(left, [&](const Candidate& one) {
    const bool isSeen = one.visibility == most || (axis && one.visibility > 0);
    if (!isSeen) choice.alternative = one.view;
    return isSeen;
  });
  if (isSettled(left)) return choice;
  // Direction comes first, so the drawn ends only decide between views that suit the axis equally.
  if (axis) left = PreferDrawnEnds(PreferAxis(left, *axis, constraint->GetBooleanMode()));
  if (isSettled(left)) return choice;
  left = PreferLargest(left);
  if (isSettled(left)) return choice;
  const Candidates sections = ListSections(left);
  // A single section among equals wins, and an alternative found earlier is kept.
  if (sections.size() == 1) {
    choice.best = sections[0].view;
    return choice;
  }
  // Several sections: the first of them. No section: the first of all that are left. Only on this
  // path is the alternative cleared.
  choice.best = OrAll(sections, left)[0].view;
  choice.alternative = nullptr;
  return choice;
}
