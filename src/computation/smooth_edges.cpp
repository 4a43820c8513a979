/*
 * Decides which edges between faces that meet smoothly are left out of a view. The constructor
 * reads the parameters of the view and picks the curvature tolerance by version; after that the
 * object is only read. IsSmooth finds the edges in question, and Hides judges them: an enhanced
 * mode, when set in the view, overrides the plain wish for smooth edges.
 */
#include "computation/smooth_edges.h"

#include "interfaces/generated_view.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/measures.h"
#include "platform/hidden_line/exact.h"
#include "preprocessing/cell_helpers.h"
#include "startup/switches.h"

static bool TakesSmallerSmoothSteps(int version) {
  // True from 5023000 to 5999999 and again from 6214000 on; 6100000, in between, keeps the
  // tolerance of 0.001.
  return (version >= 5023000 && version < 6000000) || version >= 6214000;
}

SmoothEdges::SmoothEdges(const VekIView_var& view, int version) {
  const VekIGenerSpec_var parameters = view->GetGenerSpec();
  parameters->GetExtractionMode("GenSmoothEdges", &areWanted_);
  parameters->GetEdgeCurvatureValue(&edgeCurvature_);
  const VekFields fields(view);
  if (fields.IsSet("GenEnhSmoothEdges")) enhanced_ = fields.GetInteger("GenEnhSmoothEdges");

  // Unless they were told to go on as before.
  if (TakesSmallerSmoothSteps(version)) {
    const VekFields ofFeature(FindViewFeature(view));
    // Written to the feature, where a later run finds it whatever the switch says then. A value
    // that is already there is left as it is.
    if (Switch::DRW_OLD_CURVATURE_STEP_TOLERANCE && !ofFeature.Has("CurvatureStepOldTol"))
      ofFeature.SetBoolean("CurvatureStepOldTol", true);
    if (!ofFeature.GetBoolean("CurvatureStepOldTol")) curvatureTolerance_ = 0.0001;
  }
}

bool SmoothEdges::HidesAll(const VekDrwHLRBodyRecord& record) const {
  return !enhanced_ && !areWanted_ && record.filletMode != VekFilletBoundaries;
}

// What a cut left of an edge looks like all of it. Where a round face met itself there was none.
bool SmoothEdges::IsSmooth(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) {
  VekBody* body = record.solid->RetrievedBody;
  VekListPtrVekCell faces;
  // The exact body is asked only when the browser is in doubt, and only about an ancestor that
  // belongs to it and has exactly two faces beside it. Failing that, the browser decides.
  if (record.Journal() && body && browser.IsTangencyDoubtful())
    for (VekGeometry* ancestor : record.GetAncestors(browser.Get3DEdge()))
      if (const VekEdge_var own = ancestor;
          own && body->BelongsTo(own) && body->GetNeighbours(own, 2, faces) == 2)
        return VekPGMTopTools::IsSmooth(own, body);
  return browser.IsTangent();
}

bool SmoothEdges::Hides(const VekDrwHLRBodyRecord& record, VekEdge* edge) const {
  if (HidesAll(record)) return true;
  VekBody* body = record.solid->RetrievedBody;
  auto curvature = [&](double tolerance) {
    return VekPGMTopTools::GetCurvatureStep(edge, body, nullptr, tolerance);
  };
  if (!enhanced_) {
    const bool wantsAll = Switch::DRW_ALL_BOUNDARIES || areWanted_;
    // Only fillets drawn with boundaries get here, as HidesAll has dealt with the others.
    if (!wantsAll) return BendsLittle(record, edge);
    return Switch::DRW_EDGECURV_FILTER && areWanted_ && edge && curvature(0) <= edgeCurvature_;
  }
  if (*enhanced_ == 0) return true;
  if (*enhanced_ == 1) return BendsLittle(record, edge);
  // With the default limit a curvature step of 0.03 is hidden and one of 0.05 shown. Without an
  // exact edge there is nothing to measure, and the line stays.
  return edge && curvature(0) <= Switch::DRW_SMOOTHEDGE_LIMIT.Real(0.04);
}

bool SmoothEdges::BendsLittle(const VekDrwHLRBodyRecord& record, VekEdge* edge) const {
  if (!Switch::FILLET_EDGE_ENHANCED_FILTER)
    return VekPGMTopTools::GetCurvatureStep(edge, nullptr, nullptr, 0.001) <= curvatureTolerance_;
  return edge && VekPGMTopTools::GetCurvatureStep(edge, record.solid->RetrievedBody, nullptr,
                                                  curvatureTolerance_) <= 0.0001;
}
