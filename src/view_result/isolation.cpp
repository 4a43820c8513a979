// Views cut loose from the model: what was generated becomes plain elements, and no update touches them
// again.
#include "interfaces/operator_place.h"
#include "operators/callout_isolation.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/object_services.h"
#include "platform/visualisation/properties.h"
#include "startup/switches.h"
#include "view_feature/pattern_tables.h"
#include "view_spec/position_keeper.h"

class VekDrwViewIsolation : public VekIIsolate {
  VEK_COMPONENT(VekDrwViewIsolation)
 public:
  // The list may be null, when the caller does not want to know what was made. Single steps that
  // fail are passed over, and the result is S_OK all the same.
  HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) override;
};
VEK_EXTENSION(VekDrwViewIsolation, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwViewIsolation, VekIIsolate)

using Elements = VekListValVekBaseUnknown_var;

// ---- What was generated ----

static void IsolateOne(const VekIIsolate_var& element, Elements* created) {
  // A null handle is let through, so callers can pass a cast or a list entry untested.
  if (element) element->Isolate(created);
}

static void IsolateLines(const VekIHlrView_var& feature, Elements* created) {
  for (const VekIDrwGeometry_var item : feature->GetDrawItemList()) {
    VekBaseUnknown_var element;
    // The list is tested last, so the geometry is asked for even when the caller wants no list. A
    // line that fails adds nothing, and the loop goes on.
    if (item && SUCCEEDED(item->GetIsolatedGeometry(element.Receive())) && element && created)
      created->Append(element);
  }
}

static void IsolateRasterResults(const VekIHlrView_var& feature, Elements* created) {
  // The attribute holds other objects too, such as the pictures that HandOverPictures moves out of
  // it, so the cast picks out the raster results.
  for (const VekISpecObject_var& object : VekFields(feature).GetFeatures("OtherGeneratedObjects"))
    if (VekIDftHRVStabilizer_var(object)) IsolateOne(object, created);
}

// They are the user's from now on.
static void HandOverPictures(const VekIHlrView_var& feature, const VekISpecObject_var& view) {
  VekVisPropertiesValues pickable;
  pickable.SetPickAttr(1);
  for (const VekISpecObject_var picture : feature->GetImageList()) {
    // The picture leaves the list of the generated feature and joins that of the view itself.
    picture->ChangeFather(VekISpecObject_var(feature)->GetAttribute("OtherGeneratedObjects"), view,
                          view->GetAttribute("PictureList"));
    if (const VekIVisProperties_var look = picture)
      look->SetPropertiesAtt(pickable, VekPropertyPick, VekGeomObject);
  }
}

// ---- Operators ----

static void Delete(VekBaseUnknown* feature) {
  if (feature) VekDibProtectedServices::DeleteSpecAndConnection(feature);
}

static void DeleteLinked(const VekBaseUnknown_var& viewOperator, std::initializer_list<const char*> links) {
  for (const char* link : links) Delete(VekFields(viewOperator).GetFeature(link));
}

// Its profile keeps what it was drawn on until the operator takes that over.
static void CutImportedGeometry(const VekBaseUnknown_var& viewOperator) {
  // Imports hang on the operator and on its profile, so both lists are gone through. Just the
  // connector of each is deleted; the imported geometry stays.
  VekListValVekISpecObject_var all = VekFields(viewOperator).GetFeatures("ImportedGeomList");
  all.VekList1::Append(VekFields(FindProfile(viewOperator)).GetFeatures("Asso3DList"));
  for (const VekIDrwImportedGeometry_var imported : all)
    if (imported) Delete(imported->GetConnector());
}

static void CutLinksToModel(VekIGenerSpec& parameters) {
  for (const VekISpecObject_var& breakout : parameters.GetBreakouts())
    DeleteLinked(breakout, {"ConnectFace", "ConnectOrigin"});
  if (const VekISpecObject_var section = parameters.GetSection()) {
    CutImportedGeometry(section);
    VekFields(section).Unset("NewLink3DSketch");
  }
  CutImportedGeometry(parameters.GetProjection());
  DeleteLinked(parameters.GetDetail(),
               {"Associative3DSpec", "Associative3DSpecPosX", "Associative3DSpecPosY"});
}

// From the last one on: they leave the list.
template <class Convert>
static void ConvertCallouts(const VekIView_var& view, Convert convert) {
  // The callback answers true when the callout has been dealt with and can go; on false it stays
  // in the view.
  const VekListValVekISpecObject_var callouts = view->GetCallouts();
  for (int i = callouts.Size(); i >= 1; --i)
    if (convert(callouts[i])) Delete(callouts[i]);
}

static void IsolateCallouts(const VekIView_var& view, Elements* created) {
  // The switch holds back this first pass alone; the callouts of break views below are converted
  // in either case.
  if (!Switch::DRW_GEN_CALLOUT_NOT_ISOLATED)
    ConvertCallouts(view, [&](const VekISpecObject_var& callout) {
      if (const VekIDrwSectionCallout_var ofSection = callout) {
        IsolateSectionCallout(view, ofSection, created);
        return true;
      }
      if (const VekIDrwProjectionCallout_var ofProjection = callout) {
        IsolateProjectionCallout(view, ofProjection, created);
        return true;
      }
      if (const VekIDrwDetailCallout_var ofDetail = callout) {
        IsolateDetailCallout(view, ofDetail, created);
        return true;
      }
      // Any other kind is isolated in place, not replaced: it must stay, hence false, and it is
      // not reported to the caller.
      if (const VekIAnnIsolate_var annotation = callout) annotation->Isolate(nullptr);
      return false;
    });
  ConvertCallouts(view, [&](const VekISpecObject_var& callout) {
    // A failed conversion keeps the callout, so that it does not vanish without a replacement.
    return VekIDrwBreakViewCallout_var(callout) && SUCCEEDED(IsolateBreakViewCallout(view, callout, created));
  });
}

static void RemoveOperatorAssociativity(const VekIView_var& view, Elements* created) {
  const VekIGenerSpec_var parameters = view;
  if (!parameters) return;
  CutLinksToModel(*parameters);
  // Callouts are converted while the break view and the 3D operators still exist; those are
  // deleted after it.
  IsolateCallouts(view, created);
  Delete(parameters->GetBreakView());
  const VekListValVekISpecObject_var volumes = parameters->Get3DOperators();
  for (int i = volumes.Size(); i >= 1; --i)
    if (VekIDftGenOperator_var(volumes[i])) Delete(volumes[i]);
}

// ---- The whole ----

HRESULT VekDrwViewIsolation::Isolate(Elements* created) {
  const VekIHlrView_var feature = GetImpl(0);
  const VekISpecObject_var view = VekISpecObject_var(feature)->GetFather();
  // Where the pictures lie is noted before anything changes, and put back as the last step, after
  // they have got a new father and the operators are gone.
  const VekDrwViewPosComputer_var positions = new VekDrwViewPosComputer(feature);
  positions->StorePictures();

  // A raster view has its result in stabilizer objects instead of lines, so just one of the two
  // steps runs.
  const bool isRaster = feature->IsAResultHRV() == S_OK;
  if (!isRaster) IsolateLines(feature, created);
  const VekIHlrView::Objects areas = feature->GetShapeList();
  for (int i = areas.Size(); i >= 1; --i) IsolateOne(areas[i], created);
  GiveUpPatternTables(feature);
  for (const VekISpecObject_var& mark : VekFields(feature).GetFeatures(vek::dress_up::kMarksOutOfSight))
    Delete(mark);
  if (isRaster) IsolateRasterResults(feature, created);
  // What follows up to the end of this block belongs to the view around the feature; without a
  // father it is skipped.
  if (view) {
    HandOverPictures(feature, view);
    // Null when the view carries no generation parameters: then the axis system and the operators
    // are passed over, while the pictures are still handed over and the view is still marked as
    // isolated.
    const VekIGenerSpec_var parameters = view;
    VekISpecObject_var axisSystem;
    if (parameters &&
        SUCCEEDED(parameters->GetAxisSystem(VekISpecObject::ClassId(), axisSystem.ReceiveAny())))
      IsolateOne(axisSystem, created);
    RemoveOperatorAssociativity(view, created);
    if (parameters) parameters->SetViewVector2D(0, 0);
    VekFields(view).SetBoolean("GenViewIsolated", true);
    VekFields(view).SetInteger("GenViewIsolatedVersion", 1);
  }
  VekISpecObject_var(feature)->SetUpToDate(true);  // its operators told it that they changed
  positions->RestorePictures();
  return S_OK;
}
