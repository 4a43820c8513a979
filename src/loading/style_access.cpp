#include "loading/style_access.h"

#include "platform/drafting/view_services.h"
#include "platform/styles/style_services.h"
#include "startup/drafting_settings.h"

namespace {

constexpr char kDefaultStyle[] = "DefaultGenerativeStyle.xml";

VekIStandardManager_var FindStandardManager(VekDftGenContext* context) {
  VekBaseUnknown_var drawing = context->GetCurrentDrawing();
  if (!drawing) VekDftEditorToolbox::GetActiveWorkingForm(VekBaseUnknown::ClassId(), drawing.ReceiveAny());
  VekILinkableObject_var linkable = drawing;
  return linkable ? VekIStandardManager_var(linkable->GetContainer()) : VekIStandardManager_var();
}

// Without a view, its values are those of the usual style.
void UseDefaultStyle(VekBaseUnknown* object, VekDftGenContext* context) {
  VekIStandardManager_var manager = FindStandardManager(context);
  if (ReadDraftingSetting("DrwQuickPreview", 0) || !manager) return;
  VekIDftGenGVSReader_var reader = new VekDftGenGVSReaderImpl;
  if (FAILED(VekIDftGenGVSReaderInternal_var(reader)->DefineAccess(kDefaultStyle, manager))) return;
  context->SetGVSAccess(reader);
  VekIDftGenParamAccess_var ofObject = object;
  if (ofObject && SUCCEEDED(ofObject->DefineAccess(kDefaultStyle, manager)))
    context->SetGenParamAccess(ofObject);
}

// The context has read a style already, maybe for another object.
void FollowStyle(const VekIDftGenGVSReader_var& reader, VekBaseUnknown* object, VekDftGenContext* context) {
  VekIDftGenParamAccess_var ofObject = object;
  if (!ofObject) return;
  VekIDftGenView_var view;
  HRESULT answer = E_FAIL;
  if (SUCCEEDED(VekDftGenContextToolbox::GetGenerativeView(context, view.Receive()))) {
    answer = ofObject->SetViewForGVSAccess(view);
  } else {
    VekIDftGenGVSReaderInternal_var details = reader;
    answer = ofObject->DefineAccess(kDefaultStyle, details ? details->GetStandardManager() : nullptr);
  }
  if (SUCCEEDED(answer)) context->SetGenParamAccess(ofObject);
}

}  // namespace

void SetStyleAccess(const RetrievedView& view, VekBaseUnknown* object, VekDftGenContext* context) {
  if (!object || !context) return;
  VekIDftGenGVSReader_var reader;
  if (SUCCEEDED(context->GetGVSAccess(reader.Receive())) && reader)
    FollowStyle(reader, object, context);
  else if (view.usesStyle && view.view)
    VekDftGVSToolbox::TransformContextForGVSAccess(object, context);
  else if (view.usesStyle)
    UseDefaultStyle(object, context);
}

VekDftGenContext_var CreateContextOf(const RetrievedView& view, VekBaseUnknown* object,
                                     const VekDftGenContext& context) {
  VekDftGenContext_var own = new VekDftGenContext(context);
  SetStyleAccess(view, object, own);
  return own;
}
