// The detail operator as a feature: its name, and a profile that follows a point of the 3D model.
#include <memory>
#include <optional>

#include "operators/detail_toolbox.h"
#include "operators/model_tie.h"
#include "operators/operator_feature.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/part/naming.h"
#include "platform/sketch/sketches.h"

namespace {

constexpr char kTie[] = "Associative3DSpec";
// The place in the view where the point lay when it was last stored. MoveProfileTo measures the
// next move from here, so these must change together with the profile, or the same move would be
// made twice.
constexpr char kX[] = "Associative3DSpecPosX", kY[] = "Associative3DSpecPosY";
// Where the point lies on its edge or face, as fractions of the extent, of either sign. Older drawings lack
// them.
constexpr char kOnCurve[] = "AssociativeCurveParam", kIndex[] = "Index";
constexpr char kOnFaceU[] = "AssociativeFaceParamU", kOnFaceV[] = "AssociativeFaceParamV";

// The list is counted from 1 and stays empty where the cell's name cannot be decoded. Making the
// tie and following it both use this list, so a place stored by one can be looked up by the other.
VekListPtrVekCell ListNamedCells(VekCell* cell, VekBody* body) {
  VekListPtrVekCell cells;
  if (VekIBRepAccess_var name = VekBRepDecodeCellInBody(cell, body)) name->GetCells(cells);
  return cells;
}

// ---- Making the tie ----

struct PickedCell {
  VekBody_var body;
  VekCell_var cell;
};

// Faces count only where the item comes from no edge.
PickedCell Pick(const VekIDrawItem_var& item, int index) {
  PickedCell picked{item->GetBody(1, 0), nullptr};
  const std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(1, 0));
  // A list of edges, even one too short for the index, ends the search: an index of 3 with two
  // edges gives a null cell, not the third face.
  if (edges) {
    if (index > 0 && index <= edges->Size()) picked.cell = (*edges)[index];
    return picked;
  }
  const VekListPtrVekFace faces = item->GetProvFaces(1, 0);
  if (index > 0 && index <= faces.Size()) picked.cell = faces[index];
  return picked;
}

}  // namespace

HRESULT VekDetailOperatorToolBox::CreateConnector(const VekISpecAttrAccess_var& access,
                                                  const VekISpecAttrKey_var& key,
                                                  const VekIDrawItem_var& item, const VekIView_var& view,
                                                  int index) {
  if (!VekAssert(item) || !VekAssert(view) || !VekAssert(access) || !VekAssert(key)) return E_UNEXPECTED;
  const PickedCell picked = Pick(item, index);
  VekIDftLinkableObject_var source;
  item->GetRepInstance(source.Receive());
  if (!VekAssert(picked.body) || !VekAssert(source)) return E_UNEXPECTED;
  if (!picked.cell) return S_OK;
  CntrFactCtx context(view, source);
  context.SetOwner(access, key);
  if (VekCntrTopoUtilities::IsK1ZulObject(picked.cell)) {
    CntrFactTopoSpecK1 cell(picked.cell, picked.body);
    return VekDbiDrwConnectorFact::CreateDrwConnector(context, cell);
  }
  CntrFactTopoSpecK2 cell(picked.cell, picked.body);
  return VekDbiDrwConnectorFact::CreateDrwConnector(context, cell);
}

HRESULT VekDetailOperatorToolBox::CreateAssociativityAttributes(const VekISpecObject_var& detail, int index,
                                                                double curveParameter, double faceU,
                                                                double faceV, double x, double y,
                                                                const VekIDrawItem_var& item,
                                                                const VekIView_var& view) {
  VekISpecAttrAccess_var access = detail;
  if (!VekAssert(access)) return E_UNEXPECTED;
  detail->AddAttribute(kTie, VekComponentAttribute);
  const VekFields fields(detail);
  // The former tie goes first, so that it does not survive where the item shows no such cell.
  fields.Unset(kTie);
  // Success does not mean that there is a tie: without a cell the attribute stays unset, and the
  // values below are stored all the same until the next build clears them.
  if (HRESULT rc = CreateConnector(access, access->GetAttrKey(kTie), item, view, index); FAILED(rc))
    return rc;

  // Where the cell stands among those that bear its name.
  int place = index;
  const PickedCell picked = Pick(item, index);
  const VekListPtrVekCell named =
      picked.cell ? ListNamedCells(picked.cell, picked.body) : VekListPtrVekCell();
  // If the name stands for two cells and the picked one is the second, 2 is stored, although the
  // index may be 5. Without a match the index itself is kept.
  for (int i = 1; i <= named.Size(); ++i)
    if (named[i]->IsEqual(picked.cell)) place = i;
  const struct {
    const char* name;
    double value;
  } reals[] = {{kX, x}, {kY, y}, {kOnFaceU, faceU}, {kOnFaceV, faceV}, {kOnCurve, curveParameter}};
  for (const auto& real : reals)
    if (!fields.Has(real.name)) fields.SetDouble(real.name, real.value);
  if (!fields.Has(kIndex)) fields.SetInteger(kIndex, place);
  return S_OK;
}

// ---- Following it ----

class VekDetailSpecObjectExt : public VekDrwOperatorSpecObjectExt {
  VEK_COMPONENT(VekDetailSpecObjectExt, VekDrwOperatorSpecObjectExt)
 public:
  // A clipping is called by its own name, as its alias tells.
  VekUnicodeString GetDisplayName() override { return VekIAlias_var(GetImpl(0))->GetAlias(); }
  // A tied profile looks at the model whenever its view is updated.
  bool IsUpToDate(const VekBaseUnknown_var& context) override {
    // So Build runs at each of those updates, and the tolerance in MoveProfileTo is what keeps an
    // unmoved profile from being edited.
    return !Fields().IsSet(kTie) && VekSpecObjectExt::IsUpToDate(context);
  }
  int Build() override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // Where the point lies in 3D now; nothing while it cannot be read.
  std::optional<VekMathPoint> FindPoint();
  void MoveProfileTo(const VekMathPoint& point);
};
VEK_EXTENSION(VekDetailSpecObjectExt, VekDataExtension, "Detail", "QuickDetail")
VEK_ANSWERS(VekDetailSpecObjectExt, VekISpecObject)

// In older drawings the tie leads to the cell itself, and to the middle of it.
std::optional<VekMathPoint> VekDetailSpecObjectExt::FindPoint() {
  const ModelTie tie(Fields().GetFeature(kTie));
  // A tie that is merely out of reach is kept for a later build. A lost one is unset with its
  // place, and the next build, finding no tie, clears the fractions and the index. Either way the
  // profile stays where it is.
  if (!tie.GetCell()) {
    if (tie.IsLost())
      for (const char* attribute : {kTie, kX, kY}) Fields().Unset(attribute);
    return std::nullopt;
  }
  VekCell_var cell = tie.GetCell();
  const bool hasParameters =
      Fields().Has(kIndex) || Fields().Has(kOnCurve) || Fields().Has(kOnFaceU) || Fields().Has(kOnFaceV);
  if (hasParameters) {
    VekBody_var body;
    VekCntrTopoUtilities::GetBodyFromConnector(Fields().GetFeature(kTie), body.Receive());
    const VekListPtrVekCell named = ListNamedCells(cell, body);
    const int place = Fields().GetInteger(kIndex);
    // The tie's cell serves here only to find its name. If the model now has fewer cells of that
    // name than the stored place, the cell becomes null and the profile does not move.
    cell = place > 0 && place <= named.Size() ? VekCell_var(named[place]) : VekCell_var();
  }

  // -0.25 and 0.25 both mean a quarter of the extent.
  auto fraction = [&](const char* attribute) { return std::abs(Fields().GetDouble(attribute)); };
  VekMathPoint point;
  if (VekEdge_var edge = cell) {
    VekCurve* curve = edge->GetCurve();
    VekCrvLimits limits;
    curve->GetLimits(limits);
    point = curve->EvalPoint(limits.GetParam(hasParameters ? fraction(kOnCurve) : 0.5));
  } else if (VekFace_var face = cell) {
    VekSurParam parameter;
    face->GetInteriorParam(parameter);
    VekSurLimits limits;
    face->GetSurface()->GetLimits(limits);
    // Otherwise the face's own interior parameter stands, as the middle of the surface limits may
    // lie outside a trimmed face.
    if (hasParameters) parameter = limits.GetParam(fraction(kOnFaceU), fraction(kOnFaceV));
    point = face->GetSurface()->EvalPoint(parameter);
  } else {
    return std::nullopt;
  }
  // The point so far is in the coordinates of the cell's own geometry; the placement has to be
  // applied before the projection into the view.
  return tie.GetPlacement(VekSpecObjectExt::GetFather()) * point;
}

void VekDetailSpecObjectExt::MoveProfileTo(const VekMathPoint& point) {
  VekIDetail_var detail = GetImpl(0);
  VekIView_var view = VekSpecObjectExt::GetFather();
  VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  const VekMathPlane plane = parameters ? parameters->GetProjectionPlane() : VekMathPlane();
  double x = 0, y = 0;
  plane.Project(point, x, y);
  // With 10 stored for x and 12.5 found now, the curves move by 2.5 and 12.5 is stored, so the
  // next build finds a move of 0.
  const double dx = x - Fields().GetDouble(kX), dy = y - Fields().GetDouble(kY);
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, detail);
  VekISketch_var sketch = detail->GetSketch();
  VekListValVekI2DWFGeometry_var curves;
  if (sketch) sketch->GetComponents(VekI2DCurve::ClassName(), curves);
  // A move below the tolerance is not stored either, so small ones add up against the old place
  // until together they reach it. Nor is anything stored without curves to move.
  if (!curves.Size() || std::hypot(dx, dy) < tolerance) return;
  sketch->OpenEdition();
  sketch->Translate(curves, dx, dy);
  sketch->CloseEdition();
  Fields().SetDouble(kX, x);
  Fields().SetDouble(kY, y);
}

int VekDetailSpecObjectExt::Build() {
  VekIDetail_var detail = GetImpl(0);
  if (!detail) return 0;
  if (Fields().IsSet(kTie)) {
    if (const auto point = FindPoint()) MoveProfileTo(*point);
  } else {
    for (const char* attribute : {kX, kY, kOnCurve, kOnFaceU, kOnFaceV, kIndex}) Fields().Unset(attribute);
  }
  // This comes last, so that the callout is rebuilt when the profile already has its new place.
  RebuildCallout(VekISpecObject_var(detail), detail->GetCalloutView());
  return 0;
}
