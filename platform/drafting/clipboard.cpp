// What becomes of elements when a drawing is opened or receives copies.
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/events.h"

void VekConnectSubscriber(VekBaseUnknown* element) {
  if (VekIDrwSubscriber_var subscriber = element) subscriber->DoConnection();
}

void VekDrwCont::AfterLoad() {
  VekFeatureContainer::AfterLoad();
  for (const VekBaseUnknown_var& subscriber : ListMembersHere(VekIDrwSubscriber::ClassName()))
    VekConnectSubscriber(subscriber);
}

class VekEDrawingClipboard : public ObjectCCP_SPEC {
  VEK_COMPONENT(VekEDrawingClipboard, ObjectCCP_SPEC)
 public:
  int Paste(const Objects& extracted, const Objects* targetPaths, VekFormat* format,
            Objects& pasted) override {
    for (const VekBaseUnknown_var& object : extracted) AskWhetherToPaste(object);
    Objects paths;
    int result = ObjectCCP_SPEC::Paste(extracted, targetPaths, format, paths);
    VekPathElement_var target = targetPaths && targetPaths->Size() ? (*targetPaths)[1] : VekBaseUnknown_var();
    VekBaseUnknown_var receiver = target ? target->InitToLeafElement() : nullptr;
    for (const VekPathElement_var path : paths) Arrive(path->InitToLeafElement(), receiver);
    pasted.VekList1::Append(paths);
    return result;
  }

 private:
  // A view's generation may refuse: it throws.
  static void AskWhetherToPaste(const VekISpecObject_var& view) {
    if (!view || !view->GetAttribute("HlrViewattr")) return;
    VekIDrwCCPViewExtension_var extension = VekFields(view).GetFeature("HlrViewattr");
    VekBaseUnknown_Associations views;
    views.SetAssociation(view, view);
    if (extension) extension->CheckPaste(views);
  }

  // A view lies on a sheet in a make-up of its own; in a view every kind of element has its list.
  void Adopt(const VekISpecObject_var& copy, VekBaseUnknown* target) override {
    if (VekISheet_var sheet = target; sheet && VekIView_var(copy)) {
      VekISpecObject_var makeUp;
      VekOsmSUHandler("ViewMakeUp").Instanciate(makeUp, copy->GetFeatContainer());
      VekFields(makeUp).AddFeature("ViewList", copy);
      sheet->AddViewMakeUp(makeUp);
    } else if (VekIView_var view = target) {
      if (copy->IsSubTypeOf("DrwCallout"))
        VekIDftGenCalloutOwner_var(view)->AddCallout(copy);
      else if (VekIDftGenSpecs_var(copy))
        VekIDftGenSpecsOwner_var(view)->AddSpec(copy);
      else
        VekFields(view).AddFeature(VekIDrwPicture_var(copy) ? "PictureList" : kViewElements, copy);
    } else {
      ObjectCCP_SPEC::Adopt(copy, target);
    }
  }

  // Each element adapts to its new place, and what is in it too.
  static void Arrive(const VekISpecObject_var& copy, const VekBaseUnknown_var& receiver) {
    VekListValVekISpecObject_var all;
    all.Append(copy);
    if (VekIDescendants_var below = copy) below->GetAllChildren(VekIDrwElement::ClassName(), all);
    for (const VekISpecObject_var& one : all)
      if (VekIDrwElement_var element = one) element->UpdateAfterPaste(receiver);
    all.RemoveAll();
    all.Append(copy);
    if (VekIDescendants_var below = copy) below->GetAllChildren(VekIDrwSubscriber::ClassName(), all);
    for (const VekISpecObject_var& one : all) VekConnectSubscriber(one);
  }
};
VEK_EXTENSION(VekEDrawingClipboard, VekDataExtension, "VekDrwCont")
VEK_ANSWERS(VekEDrawingClipboard, VekICutAndPastable)
