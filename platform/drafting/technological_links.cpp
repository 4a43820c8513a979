// From axis lines, center lines and threads to what they stand for in 3D.
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/visualisation/objects.h"

class VekDressUpTechnoLink : public VekITechnoLink, public VekIPathObjectFactory {
  VEK_COMPONENT(VekDressUpTechnoLink)
 public:
  // They have no parts that could be picked.
  VekBaseUnknown_var GetObjectFromName(const VekUnicodeString&) override { return nullptr; }

  // The round face behind both axes of a center line, and the threaded feature behind the circle of a thread.
  VekBaseUnknown* GetLinkedElement(const VekUnicodeString& name) override {
    element_ = nullptr;
    const VekIDrwCenterLine_var line = GetImpl();
    const VekIDrwThread_var thread = line;
    if (name == "ThreadCircle" && thread) thread->GetLinkedObject(element_);
    if (line && (name == "FirstAxis" || name == "SecondAxis")) {
      VekCell_var cell;
      VekBody_var body;
      VekIDftLinkableObject_var object;
      VekMathPoint2D center;
      double radius = 0;
      line->GetReference(cell, body, object, center, radius);
      element_ = cell;
    }
    return element_;
  }

  // The product or representation in which that lies.
  VekBaseUnknown* GetObject() override {
    object_ = nullptr;
    const VekIDrwDressUp_var line = GetImpl();
    VekIDftLinkableObject_var link = line ? line->GetLinkableObject() : VekIDftLinkableObject_var();
    const VekIDrwConnector_var connector = VekFields(GetImpl()).GetFeature(vek::dress_up::kConnector);
    if (!link && connector) link = connector->GetLinkedElement();
    if (link && FAILED(link->GetObjectInContext(IID_IUnknown, object_.ReceiveAny())))
      object_ = link->GetLinkedObject(0);
    return object_;
  }

  VekIPathObjectFactory* GetPathObjectFactory() override { return this; }
  HRESULT CreatePathObject(VekIUnknownList* elements, VekBaseUnknown** path) override {
    unsigned count = 0;
    if (!elements || !path || FAILED(elements->Count(&count)) || !count) return E_INVALIDARG;
    const VekPathElement_var made = new VekPathElement;
    while (count > 0) {
      VekBaseUnknown_var element;
      elements->Item(--count, element.Receive());
      if (!element) return E_FAIL;
      made->AddChildElement(element);
    }
    return VekBaseUnknown_var(made).GiveTo(path);
  }

 private:
  VekBaseUnknown_var element_, object_;  // held for whoever asked last
};
VEK_EXTENSION(VekDressUpTechnoLink, VekDataExtension, vek::dress_up::kAxisLine, vek::dress_up::kCenterLine)
VEK_ANSWERS(VekDressUpTechnoLink, VekITechnoLink)
VEK_ANSWERS(VekDressUpTechnoLink, VekIPathObjectFactory)
