/*
 * Settles how a body is drawn in a view by letting three sources write into the same options, one
 * after the other. The style, if the view uses one, can only switch options on; what the user
 * changed for the place then overrides it in both directions. A mark on the product comes last and
 * keeps the body uncut whatever the others said.
 */
#include "loading/body_options.h"

#include "platform/drafting/generated_items.h"
#include "platform/knowledge/knowledge.h"
#include "platform/styles/style_services.h"

static void ReadStyleBodyOptions(VekIHlrView* feature, VekBaseUnknown* object, BodyOptions& options) {
  VekIDftGenParamAccess_var ofView = feature, ofObject = object;
  if (!ofView) return;
  ofView->SetViewForGVSAccess(VekIDftGenView_var(feature));
  auto read = [&](const char* name, int otherwise) {
    // Preset because the call's result is not looked at: an attribute that is not delivered keeps
    // its default.
    int value = otherwise;
    VekDftGVSToolbox::GetGVSAttribute(ofView, ofObject, name, value);
    return value != 0;
  };
  options.uncutInSections |= !read("CutInSection", 1);
  options.notProjected |= !read("UseWhenProjected", 1);
  options.hiddenLines |= read("HiddenLines", 0);
}

// What the user changed for that place of the product.
static void ReadUsersBodyOptions(VekIHlrView* feature, VekIDftLinkableObject* place, BodyOptions& options) {
  VekIDftGen2DTo3DStabilizerTable_var table;
  VekIDftGen2DTo3DStabilizer_var changes;
  if (!place || FAILED(feature->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), table.ReceiveAny())) ||
      !table ||
      FAILED(table->GetInstanceMgtForProduct(place, VekIDftGen2DTo3DStabilizer::ClassId(),
                                             changes.ReceiveAny(), 1)) ||
      !changes)
    return;
  // A value that stays negative means no choice by the user, and the option keeps what it had. A
  // `cut` of 1 clears uncutInSections even if the style had set it; 0 sets it.
  int cut = -1, use = -1, hidden = -1;
  if (SUCCEEDED(changes->GetCutSpec(&cut)) && cut >= 0) options.uncutInSections = cut != 1;
  if (SUCCEEDED(changes->GetUseSpec(&use)) && use >= 0) options.notProjected = use == 0;
  if (SUCCEEDED(changes->GetHiddenSpec(&hidden)) && hidden >= 0) {
    options.hiddenLines = hidden == 1;
    options.hiddenLinesSet = true;
  }
}

static bool IsUncutProduct(const VekIPrdObject_var& product) {
  VekBaseUnknown_var reference;
  if (!product || FAILED(product->GetReference(VekBaseUnknown::ClassId(), reference.ReceiveAny())) ||
      VekIPsiRepresentationReference_var(reference))
    return false;
  VekIPsiPLMProperties_var properties = reference;
  VekIValue_var value;
  if (!properties) return false;
  // Either mark is enough: a property that is missing or false still leaves the supplier name to
  // be checked.
  if (SUCCEEDED(properties->GetValue("E_DrwUncutInSections", value.Receive())) && value && value->AsBoolean())
    return true;
  return SUCCEEDED(properties->GetValue("V_SupplierName", value.Receive())) && value &&
         value->AsString() == "DRW_Uncut";
}

void ReadBodyOptions(const RetrievedView& view, VekBaseUnknown* object, VekIDftLinkableObject* place,
                     BodyOptions& options) {
  if (view.usesStyle) ReadStyleBodyOptions(view.feature, object, options);
  ReadUsersBodyOptions(view.feature, place, options);
  if (IsUncutProduct(VekIPrdObject_var(object))) options.uncutInSections = true;
}
