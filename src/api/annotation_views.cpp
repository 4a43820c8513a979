// Views made from annotation views of the 3D model: each shows what its source shows, and follows it.
#include "view_spec/annotation_views.h"

#include "api/view_factory.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/runtime/any.h"
#include "platform/runtime/system.h"
#include "startup/alias.h"
#include "view_spec/plane_motion.h"
#include "view_spec/section_profile.h"

HRESULT VekEDftGenViewFactory::CreateViewFrom3DAnnotationView(double x, double y,
                                                              VekOmbObjectInContext* annotationView, Out view,
                                                              Style style, Flag updateNow,
                                                              Properties properties) {
  VekIPLOInfo_var picked;
  VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(annotationView, picked.Receive());
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  return GiveToClient(MakeFromAnnotationView(creation, picked, nullptr, view), view);
}

HRESULT VekEDftGenViewFactory::CreateViewFrom3DAnnotationView(VekIPLOInfo* annotationView, Out view,
                                                              Style style, VekIDftView* reference) {
  ViewCreation creation{0, 0, style};
  creation.internal = true;
  return MakeFromAnnotationView(creation, annotationView, reference, view);
}

// ---- The source ----

// Notes of another drafting standard, or of a model that the drawing is not made of, stay there.
static bool BelongsToDrawing(VekIDftGenSelectTPSView& source, const VekISheet_var& sheet) {
  char16_t* text = nullptr;
  if (FAILED(source.GetSourceName(&text))) return false;
  const std::unique_ptr<char16_t[]> owned(text);
  VekUnicodeString name, ownName;
  name.BuildFromUTF16(text);
  const VekIDrawingServices_var drawing = sheet ? sheet->GetDrawing() : VekIDrawing_var();
  return drawing && SUCCEEDED(drawing->GetSourceName(ownName)) && name == ownName;
}

// Of sections that were named part by part, the number goes its own way, so that the drawing can count on.
static HRESULT TakeOverName(const VekIView_var& source, const VekUnicodeString& shownName,
                            const VekIView_var& view) {
  const int release = VekFields(source).GetInteger("Release");
  const bool isNamedByParts =
      VekIGenerSpec_var(view)->GetSection() && ((release >= 52000 && release <= 60000) || release >= 63500);
  if (!isNamedByParts) {
    if (!shownName.IsEmpty()) view->SetName(std::unique_ptr<char16_t[]>(shownName.ConvertToUTF16()).get());
    return S_OK;
  }
  VekUnicodeString prefix, identifier, suffix, formula, whole;
  const bool isNamed =
      SUCCEEDED(VekDbiViewToolbox::GetViewNameValues(source, prefix, identifier, suffix, formula, whole)) &&
      SUCCEEDED(VekDbiViewToolbox::SetViewName(view, prefix, identifier, suffix, formula));
  return VekAssert(isNamed) ? S_OK : E_UNEXPECTED;
}

// ---- The view ----

// A profile in another plane would turn the section, but only until its next update, which follows the
// source.
static bool LiesAsSource(const Source3DView& source, const VekMathPlane& drawn) {
  AnnotationSection section;
  return SUCCEEDED(source.CutIn(drawn, section)) && LookAlike(section.section, source.plane);
}

HRESULT VekEDftGenViewFactory::MakeSectionFromAnnotationPlane(const ViewCreation& creation,
                                                              const Source3DView& source,
                                                              VekIDftLinkableObject* link,
                                                              VekIDftView* reference, VekIDftView_var& view) {
  if (!source.IsSection()) return E_FAIL;
  const SectionMode mode(source.isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile,
                         source.viewKind == VekDrwSectionCut ? VekSectionFacesOnly : VekSectionAndBehind);
  const VekIGenerSpec_var shownIn = reference;
  const VekMathPlane drawn = shownIn && LiesAsSource(source, shownIn->GetProjectionPlane())
                                 ? shownIn->GetProjectionPlane()
                                 : source.GetProfilePlane();
  AnnotationSection section;
  if (HRESULT rc = source.CutIn(drawn, section); FAILED(rc)) return rc;
  const VekISketch_var sketch = CreationGeometry::CreateSketch(Sheet(), drawn);
  if (HRESULT rc = DrawProfilePolyline(sketch, section.profile, false); FAILED(rc)) return rc;
  const VekIUnknownList_var sources = new VekIUnknownListImpl;
  sources->Add(0, link);
  const ViewCreation withoutUpdate{creation.x, creation.y, creation.style};
  const HRESULT rc =
      MakeViewFromSketch(withoutUpdate, mode, nullptr, sketch, section.direction, sources, view.Receive());
  if (view) VekIGenerSpec_var(view)->SetProjectionPlane(section.section);
  return rc;
}

static std::int16_t ReadFlag(VekSettingRepository& settings, const char* name) {
  int value = 0;
  settings.ReadSetting(name, &value);
  return value == 1;
}

// How the view is to follow: whether the user lays out its notes, and whether lost ones are crossed out.
static void KeepWayToFollow(const VekIProperty_var& view) {
  VekSettingRepository* settings = VekSettingRepository::GetRepository("DraftingOptions");
  if (!settings || !view) return;
  view->SetProperty("TPSUpdateType", ReadFlag(*settings, "Drw3DAnnotationLayout"));
  view->SetProperty("TPSRedCrossType", ReadFlag(*settings, "DrwGenerateRedCross"));
}

static void TakeOverScale(const VekIDft3DViewContext_var& source, const VekIDftSheet_var& sheet,
                          const VekIView_var& view) {
  const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view);
  double scale = 1, ofSheet = 1;
  if (!makeUp) return;
  if (!source || FAILED(source->GetScale(scale)) || !(scale > 0)) scale = 1;
  sheet->GetScale(ofSheet);
  VekDftGenerativeModelToolbox::SetDrwAlgoPosOnMakeUp(makeUp, 1);
  makeUp->SetScale(ofSheet / scale);
}

HRESULT VekEDftGenViewFactory::MakeFromAnnotationView(const ViewCreation& creation, VekIPLOInfo* picked,
                                                      VekIDftView* reference, Out out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  if (!picked) return E_INVALIDARG;
  VekBaseUnknown_var object;
  VekOmbObjectInContext_var inContext;
  VekIDftLinkableObject_var link;
  if (FAILED(picked->GetObject(object.Receive())) || !object) return E_INVALIDARG;
  const VekIDftGenSelectTPSView_var selection = object;
  if (!selection || FAILED(picked->GetObjectInContext(inContext.Receive())) ||
      FAILED(VekDfsLinksToolbox::BuildDftLink(inContext, link.Receive())) || !VekIDftSheet_var(Sheet()) ||
      !BelongsToDrawing(*selection, Sheet()))
    return E_FAIL;
  VekMathTransformation placement;
  link->GetTransformation(placement);
  Source3DView source;
  if (FAILED(source.Read(object, placement))) return E_FAIL;

  constexpr int kIsometric = 16;
  const bool isSection = source.viewKind != VekDrwFrontView && source.viewKind != kIsometric;
  VekIDftView_var view;
  if (isSection) {
    if (FAILED(MakeSectionFromAnnotationPlane(creation, source, link, reference, view))) return E_FAIL;
  } else {
    const int type = source.viewKind == kIsometric ? VekDrwIsometricView : VekDrwFrontView;
    if (FAILED(CreateViewOnSheet(creation, source.plane, type, view))) return E_FAIL;
    VekIUnknownList_var sources = new VekIUnknownListImpl;
    sources->Add(0, link);
    LinkSources(view, sources);
  }
  if (HRESULT rc = TakeOverName(source.view, GetAliasOf(object), view); FAILED(rc)) return rc;

  CreationGeometry::CreateViewAxisSystem(source.plane, view);
  static const VekUnicodeString kOwner = "ViewFromTPSView";
  if (VekIOwner_var owner = view) owner->SetOwnerName(&kOwner);
  if (VekISection_var section = VekIGenerSpec_var(view)->GetSection(); section && !source.hasProfile)
    section->SetBoundingBoxDependent(true);
  TakeOverScale(object, Sheet(), view);
  KeepWayToFollow(view);
  if (FAILED(FinishViewCreation(creation, view))) return E_FAIL;
  if (isSection) CreationGeometry::DeleteSectionReferenceView(view);
  return view.GiveTo(out);
}
