/*
 * Turns a constraint that the engine has rated into a dimension of a view, and makes the two
 * dimensions of a drawn thread. GenerateDimension fetches the engine's cell for the constraint and
 * view, lets Source work out the way from the geometry into the view, and passes both to the
 * factory of the view. The new dimension then gets its tolerance, the properties of the toolbar
 * and the text of a thread, in this order. The caller's handle is set last, so a failure leaves it
 * as it was.
 */
#include "dimensions/dimension_services.h"
#include "dimensions/generation_engine.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/objects.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/threads.h"
#include "platform/runtime/errors.h"
#include "startup/switches.h"

// ---- What the toolbar of dimension properties offers ----

VekListValVekUnicodeString ListToolbarTypes(VekDrwDimType kind) {
  constexpr char kLength[] = "DistanceLengthDimension", kAngle[] = "AngleDimension",
                 kRadius[] = "RadiusDimension", kDiameter[] = "DiameterDimension";
  if (VekDimIsAngle(kind)) return {kAngle};
  if (VekDimIsRadius(kind)) return {kRadius};
  if (VekDimIsDiameter(kind)) return {kDiameter};
  if (kind == VekDimChamfer) return {"ChamferDimension"};
  // A plain distance offers five types. A kind that none of these tests names offers the length
  // alone.
  if (kind == VekDimDistance) return {kLength, kAngle, kRadius, kDiameter, "CoordinateDimension"};
  return {kLength};
}

static void HandToToolbar(VekIDrwPropTBManager& toolbar, VekDrwDimType kind,
                          const VekIDrwDimDimension_var& made) {
  toolbar.SetTypes(ListToolbarTypes(kind), "", true);
  toolbar.Apply(made->GetImpl(0), 0, 0);
  toolbar.Apply(made->GetImpl(0), 1, 0);
}

// ---- The text of a thread ----

// A tapped hole has two diameters: only that of its thread bears the text.
static HRESULT FindThreadText(const VekISpecObject_var& feature, const VekIDimCst_var& constraint,
                              VekUnicodeString& text) {
  // The result steers ShowThread: S_OK comes with a text, S_FALSE means that no text applies, and
  // a failure that the constraint doesn't measure the thread. The two are matched by parameter:
  // the one behind the constraint's value must be the one that the thread names.
  if (const VekIPrtThreadStandard_var standard = feature) {
    if (!standard->GetStandardIndicator()) return S_FALSE;
    const VekICkeParm_var parameter = standard->GetParameter();
    const VekBaseUnknown_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
    if (!parameter || !value || !parameter->IsEqual(value)) return E_FAIL;
    return standard->GetText(text);
  }
  const VekIPrtTechResThread_var thread = feature;
  return thread ? thread->GetText(text) : S_FALSE;
}

static void ShowThread(const VekISpecObject_var& feature, const VekIDimCst_var& constraint,
                       VekDrwDimType kind, const VekIDrwDimDimension_var& made) {
  const VekIDrwDimDimensionMdl_var model = made;
  VekUnicodeString text;
  // Starting from S_FALSE lets kinds that can't name a thread pass the test below, so their model
  // is still updated. After a failure it is neither given a text nor updated.
  HRESULT rc = S_FALSE;
  if (VekDimMayNameThread(kind)) rc = FindThreadText(feature, constraint, text);
  if (!model || FAILED(rc)) return;
  if (rc == S_OK) model->SetText(text);
  model->Update();
}

// ---- One dimension ----

namespace {

// How the constrained geometry comes into the view.
struct Source {
  // Two links may be at hand. The engine's one wins as the instance, but if there is an item, its
  // own link gives the place, because that is where the item is drawn. Without an item, both come
  // from the engine.
  Source(const VekIDrawItem_var& item, const VekIDftLinkableObject_var& ofEngine) : instance(ofEngine) {
    VekIDftLinkableObject_var own;
    if (item) item->GetRepInstance(own.Receive());
    if (!instance) instance = own;
    if (const VekIDftLinkableObject_var placed = item ? own : ofEngine) placed->GetTransformation(toView);
    int cut = 1;
    VekMathTransformation* unfolding = nullptr;
    // Without section data there is nothing to unfold, and the transformation found so far is
    // complete.
    if (!item || FAILED(item->GetSectionDataCut(sectionData.Receive(), cut)) || !sectionData) return;
    // The unfolding arrives as an object that has to be deleted here, hence the unique_ptr. As the
    // left factor it acts last, on points that have already been placed.
    if (SUCCEEDED(GetDepliTransfo(sectionData, &unfolding)) && unfolding)
      toView = *std::unique_ptr<VekMathTransformation>(unfolding) * toView;
  }
  VekIDftLinkableObject_var instance;
  VekISpecObject_var sectionData;
  VekMathTransformation toView;
};

VekMathPoint2D FindTextPosition(const VekGenDimCell& cell, const VekIView_var& view,
                                const VekMathTransformation& toView) {
  VekMathPoint2D position;
  VekMathPoint middle;
  const VekDimMath* math = cell.representation ? cell.representation->GetDimMath(cell.mathIndex) : nullptr;
  // A cell without a representation, or without its mathematics, leaves the text at the default
  // position; the dimension is made all the same.
  if (!math) return position;
  math->GetDimLineMiddle(middle);
  // The middle of the line is in the space of the geometry, so it has to go through toView before
  // it becomes a point of the view.
  VekDftGenCoordConvertor(view).SpaceToView(toView * middle, position);
  return position;
}

void Subscribe(const VekIDrwDimDimension_var& made) {
  const VekISpecAttrAccess_var dimension = made;
  const VekISpecAttrKey_var key = VekKeySetDraftCatalog::GetKeyDrwDimensionDimensionEarly(dimension);
  // A dimension without this key, or with nothing stored under it, is left unconnected, and that
  // is no error.
  const VekIDrwSubscriber_var early = key ? dimension->GetSpecObject(key) : VekISpecObject_var();
  if (early) early->DoConnection();
}

}  // namespace

HRESULT VekGenDimServices::GenerateDimension(VekIDrwDimDimension_var& dimension, VekIGenDimStorage* engine,
                                             const VekIDimCst_var& constraint, int& index,
                                             const VekIView_var& view, VekISpecObject_var& feature,
                                             VekIDrwPropTBManager_var toolbar, int& toolbarFlag) {
  if (!engine || !constraint || !view || !feature) return E_INVALIDARG;
  auto* storage = VekSysDynamicCast<VekGenDimStorage>(engine->GetImpl(1));
  // A new cell is hidden. So if the storage is missing or GetCell fills in nothing, the test of
  // the state below ends in E_FAIL.
  VekGenDimCell cell;
  if (storage) storage->GetCell(cell, constraint, index, view);
  const VekIAnnFactory_var factory = view;
  if (cell.state == VekDimHidden || !factory) return E_FAIL;

  VekIDrwDimDimension_var made;
  const ZulTkCompatCtx context;
  try {
    VekIDftLinkableObject_var ofEngine;
    engine->GetAssociatedRepInstance(ofEngine.Receive());
    const Source source(cell.item, ofEngine);
    made = factory->CreateDimensionFromConstraint(
        cell.kind, cell.representation, feature, nullptr, source.instance, cell.mathIndex,
        FindTextPosition(cell, view, source.toView), 1, source.toView, source.sectionData);
    if (!made) return E_FAIL;
    // Stays 0 unless the engine allows tolerances, and the dimension then keeps the one it was
    // made with.
    int bearsTolerance = 0;
    engine->IsDesignToleranceCstAllowed(bearsTolerance);
    if (bearsTolerance) CopyTolerance(*made, constraint, view, 0);
    if (toolbar && !toolbarFlag) HandToToolbar(*toolbar, cell.kind, made);
    // Ends in the update of the model, so it follows the steps that change the dimension.
    ShowThread(feature, constraint, cell.kind, made);
  } catch (const VekErrorPtr<VekError>&) {
    // Any platform error in the steps above ends up here, even one thrown after the dimension was
    // made; the caller then gets no handle to it.
    return E_FAIL;
  }
  Subscribe(made);
  dimension = made;
  return S_OK;
}

// ---- Threads ----

HRESULT VekGenDimServices::GenerateThreadDimensions(VekIDrwDimDimension_var& diameter,
                                                    VekIDrwDimDimension_var& depth, VekIDrawItem_var& item) {
  constexpr int kInformation = 2, kMeasuringMode = 3;
  if (!Switch::BRQ_XTU_IN || !item) return E_NOTIMPL;
  // One definition serves both dimensions. The item, orientation, associativity and shift set here
  // for the diameter also hold for the depth.
  VekDimensionDefinition definition(VekDimThreadDiameter);
  definition.SetDimElement(0, item, {0, 0}, kInformation);
  definition.SetDimLineOrientation(kMeasuringMode, 0, nullptr, 0);
  definition.SetAssociativityMode(true);
  definition.SetDimLineShift(5);
  VekDrwDimFactory factory(VekIView_var(VekIDrwEltInView_var(item)->GetView()));
  if (FAILED(factory.CreateDimension(definition, diameter))) return E_NOTIMPL;
  // Only the type changes. If the depth can't be made, diameter is already set although the result
  // is E_NOTIMPL.
  definition.SetDimensionType(VekDimLength);
  return SUCCEEDED(factory.CreateDimension(definition, depth)) ? S_OK : E_NOTIMPL;
}
