// What every new view goes through: its place on the sheet, its links, its style and settings, its first
// update.
#include "api/taken_over.h"
#include "api/view_factory.h"
#include "interfaces/generated_view.h"
#include "interfaces/view_feature.h"
#include "links/pvs_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/products/filters.h"
#include "platform/styles/style_services.h"
#include "startup/drafting_settings.h"
#include "view_feature/gener_spec.h"
#include "view_feature/update_operators.h"
#include "view_spec/axis_system.h"
#include "view_spec/plane_motion.h"
#include "view_spec/style_services.h"

// Any value other than 1 counts as off.
static bool IsDelayedUpdateOn() {
  return ReadDraftingSetting("Drw_Gen_DelayedUpdate", 0) == 1;
}

// Checks everything before it creates anything, so bad input leaves the sheet as it was: a plane
// that fails IsSound, or a place that is infinite or not a number, ends in E_INVALIDARG.
HRESULT VekEDftGenViewFactory::CreateViewOnSheet(const ViewCreation& creation, const VekMathPlane& plane,
                                                 int viewType, VekIDftView_var& out) {
  VekIDftSheet_var sheet = Sheet();
  VekISpecObject_var feature = Sheet();
  VekIDrwFactory_var factory = feature ? feature->GetFeatContainer() : VekIContainer_var();
  if (!sheet || !factory || !IsSound(plane) || !std::isfinite(creation.x) || !std::isfinite(creation.y))
    return E_INVALIDARG;
  VekIDftViewMakeUp_var makeUp;
  HRESULT rc = factory->CreateViewMakeUp(VekIDftViewMakeUp::ClassId(), makeUp.ReceiveAny());
  if (!makeUp) return rc;
  makeUp->SetPosition(creation.x, creation.y);
  double scale = 1;
  // A sheet that cannot tell its scale leaves the make-up with the one it was created with; the 1
  // above is then not written.
  if (SUCCEEDED(sheet->GetScale(scale))) makeUp->SetScale(scale);
  VekIView_var view = makeUp->GetView();
  view->SetViewType(viewType);
  Sheet()->AddViewMakeUp(makeUp, 1);

  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  // What its style says holds until somebody sets it on the view: the settings are for views without style.
  const VekIHlrView_var generation = FindViewFeature(view);
  // The style counts only if there is a name, a feature to carry it and a successful assignment.
  // Otherwise the view starts from the settings.
  const bool isStyled =
      !creation.style.IsEmpty() && generation && SUCCEEDED(generation->SetGPSName(&creation.style));
  parameters->InitializeFromSettings(isStyled);
  // The origin of the model is that of the view, unless an axis system keeps another one.
  VekMathPoint origin;
  if (creation.keepsOrigin) {
    const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
    const VekMathPoint& o = plane.GetOrigin();
    const bool away = std::max({std::abs(o.GetX()), std::abs(o.GetY()), std::abs(o.GetZ())}) > tolerance;
    // With an origin of (0, 0, 5) and a tolerance of 0.1 the largest coordinate is 5, so an axis
    // system is set. An origin near zero still has to be written if the view has one already, else
    // its old place would stay. If that fails, the projection goes through the origin of the
    // model.
    if ((away || VekFields(view).GetFeature("AxisSysteme")) && SetAxisSystemOrigin(view, o)) origin = o;
  }
  VekMathPlane projection = plane;
  projection.SetOrigin(origin);
  parameters->SetProjectionPlane(projection);
  out = view;
  return S_OK;
}

// Properties come first, then the overrides and graphic changes of the reference view, each under
// its own bit of `mask`. The first failure ends the work, with what was applied before it still on
// the view.
HRESULT VekEDftGenViewFactory::ApplySettings(const ViewCreation& creation, const VekIDftView_var& view,
                                             VekIDftView* reference, int mask) {
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  if (creation.properties) {
    VekIDftGenViewModification_var modification = feature;
    if (!modification) return E_NOINTERFACE;  // else the view would silently be another one than asked for
    if (HRESULT rc = modification->SetGenerationProperties(creation.properties, false); FAILED(rc)) return rc;
  }
  if (reference && mask & VekDrwTakeStyle)
    if (HRESULT rc =
            VekDftGVSModelerServices::ApplyGVSOverridesToView(VekIDftGenView_var(feature), reference);
        FAILED(rc))
      return rc;
  if (!(mask & VekDrwTakeGraphicChanges)) return S_OK;
  const auto changes = VekGetGenerated<VekIDftGenViewModification>(reference);
  return changes ? changes->CopyGraphicOverloadsTo(view, false) : S_OK;
}

// The settings come before the update, which has to see them. If they fail, `view` is deleted
// here, so callers must neither use nor delete it afterwards; MakeDerivedView therefore just
// returns. A failed update deletes nothing.
HRESULT VekEDftGenViewFactory::FinishViewCreation(const ViewCreation& creation, const VekIDftView_var& view,
                                                  VekIDftView* reference, int mask) {
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  if (!generative) return E_FAIL;
  const HRESULT rc = ApplySettings(creation, view, reference, mask);
  if (FAILED(rc)) {
    CreationGeometry::DeleteView(view);  // nobody gets it
    return rc;
  }
  if (creation.updateNow) {
    VekIDftGenViewUpdate_var update = generative;
    return update ? update->UpdateView(1) : rc;
  }
  // Without an immediate update, a view gets the simplified one only if it is not internal, the
  // delayed update is on and the feature offers it. Otherwise nothing is computed here.
  VekIDftGenViewSimplifiedUpdate_var simplified = generative;
  return !creation.internal && IsDelayedUpdateOn() && simplified ? simplified->Compute() : rc;
}

// ---- Views of views ----

HRESULT VekEDftGenViewFactory::MakeDerivedView(const ViewCreation& creation, const DerivedView& derived,
                                               Out out) {
  Clear(out);
  if (!derived.reference || !derived.profile || !out) return E_INVALIDARG;
  const ReferenceView reference(derived.reference);
  if (!reference.links) return reference.answer;
  VekIDftView_var view;
  if (HRESULT rc = CreateViewOnSheet(creation, reference.plane, derived.viewType, view); FAILED(rc))
    return rc;
  HRESULT rc = reference.HandOnLinks(view);
  if (SUCCEEDED(rc)) rc = reference.HandOnPlacement(view);
  if (SUCCEEDED(rc)) rc = DeriveView(view, reference, derived, creation.properties);
  if (FAILED(rc)) {
    CreationGeometry::DeleteView(view);
    return rc;
  }
  if (rc = FinishViewCreation(creation, view, derived.reference, derived.mask); FAILED(rc)) return rc;
  // The place is written once more as the last step, so that the one asked for stands whatever the
  // steps in between did to it.
  if (rc = view->SetPosition(creation.x, creation.y); FAILED(rc)) return rc;
  return view.GiveTo(out);
}

// ---- Sources ----

HRESULT VekEDftGenViewFactory::ConvertToLinkableList(VekIUnknownList* sources,
                                                     VekIUnknownList_var& linkable) {
  unsigned count = 0;
  if (!sources || FAILED(sources->Count(&count)) || !count) return E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var source;
    if (FAILED(sources->Item(i, source.Receive())) || !source) continue;
    if (VekIDftLinkableObject_var(source)) {
      list->Add(i, source);
      continue;
    }
    VekIPLOInfo_var info;
    HRESULT rc =
        VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(VekOmbObjectInContext_var(source), info.Receive());
    if (FAILED(rc)) return rc;
    list->Add(i, info);
  }
  // Assigned only here, so that a source that cannot be converted leaves the caller's list
  // untouched.
  linkable = list;
  return S_OK;
}

// A view shows objects, or what filters let through, but not both.
HRESULT VekEDftGenViewFactory::CheckSourceObjects(VekIUnknownList* sources) {
  unsigned count = 0, found = 0, filters = 0;
  if (!sources) return E_FAIL;
  if (HRESULT rc = sources->Count(&count); FAILED(rc) || !count) return rc;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var source;
    if (FAILED(sources->Item(i, source.Receive())) || !source) continue;
    ++found;
    VekIPLOInfo_var info = source;
    if (VekIDftLinkableObject_var link = source) {
      // The object behind the link is looked up only among several sources: a single one cannot be
      // mixed, filter or not.
      VekBaseUnknown_var object = count > 1 ? link->GetLinkedObject(1) : VekBaseUnknown_var();
      if (VekDftGenPVSServices::IsFilter(object)) ++filters;
    } else if (info) {
      if (HRESULT rc = info->Check(); FAILED(rc)) return rc;
    }
  }
  // Null entries are in neither count. Three sources with one filter give filters = 1 and found =
  // 3, hence E_FAIL; three filters give 3 and 3 and pass, as does a list without filters.
  return filters && filters < found ? E_FAIL : S_OK;
}

// Takes both kinds that ConvertToLinkableList puts in its list: a linkable object is used
// directly, an info is resolved to its object in context and a link is built from that. A source
// that yields no link is passed over, and the answer is still S_OK.
HRESULT VekEDftGenViewFactory::LinkSources(const VekIDftView_var& view, VekIUnknownList* sources) {
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  VekIDftGenViewLinks_var links;
  if (!feature || FAILED(feature->GetViewLinks(links.Receive())) || !links) return E_FAIL;
  unsigned count = 0;
  if (FAILED(sources->Count(&count)) || !count) return E_INVALIDARG;
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var source;
    sources->Item(i, source.Receive());
    VekIDftLinkableObject_var link = source;
    VekOmbObjectInContext_var object;
    if (VekIPLOInfo_var info = source; info && !link && SUCCEEDED(info->GetObjectInContext(object.Receive())))
      VekDfsLinksToolbox::BuildDftLink(object, link.Receive());
    if (link) links->AddPositiveLink(link);
  }
  return S_OK;
}

// Marks the view as one that was made through the programming interface, whatever became of it after that.
HRESULT VekEDftGenViewFactory::GiveToClient(HRESULT rc, Out out) {
  // `rc` goes through unchanged, so this can wrap the result of a creation. A view that is there
  // gets the mark even when `rc` is a failure.
  if (!out || !*out) return rc;
  VekIView_var view = *out;
  KeepPlaceBesideReference(view);  // it was tied to it only after its update
  view->SetGenerativeState(1);
  VekFields(view).SetInteger("PyrVBCreated", 1);
  return rc;
}
