/*
 * Keeps, in a target view, a sketch feature filled with copies of what a source view shows.
 * VekCopyViewWithLink adds the sketch, stores the link to the source and calls Synchronize, which
 * empties the sketch and walks the source through CopyInto. That walk asks VekIDrwCopyViewProtocol
 * of each object it meets: views hand over their children, plain elements put a copy into the
 * sketch. The list kViewElements is what the parts share: copying fills it, Synchronize clears it
 * and BuildRep draws it. The source's update stamp, stored after copying, lets IsUpToDate tell
 * whether another Synchronize is due.
 */
#include "platform/drafting/linked_sketches.h"

#include <algorithm>

#include "platform/drafting/adapters.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/events.h"

namespace {
// Type declaration, both extensions of the sketch and VekCopyViewWithLink use this one name; they
// must agree, or a new sketch would answer neither its interface nor its shape.
constexpr char kLinkedSketch[] = "DrwSubSketchWithLink";
constexpr char kSource[] = "ExternalReferenceView";
constexpr char kSourceStamp[] = "CopiedStamp";  // of the view, when it was copied
}  // namespace

VEK_FEATURE_TYPES(linked_sketches, {.name = kLinkedSketch,
                                    .base = "Sketch",
                                    .attributes = {{.name = kSource, .kind = VekFeatureAttribute},
                                                   {.name = kSourceStamp, .kind = VekIntegerAttribute}}})

using Elements = VekListValVekBaseUnknown_var;

// ---- What copies itself ----

// All that the view shows, the generated content first.
class VekEDrwCopyViewProtocolForView : public VekEDrwCopyViewProtocolAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForView, VekEDrwCopyViewProtocolAdapter)
 public:
  HRESULT GetChildrenToAnalyse(Elements& children) override {
    children.RemoveAll();
    if (const VekISpecObject_var generated = VekFields(GetImpl(0)).GetFeature("HlrViewattr"))
      children.Append(generated);
    return VekIDrwDressUpContainer_var(GetImpl(0))
        ->ListElements(VekIDrwCopyViewProtocol::ClassId(), children);
  }
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForView, VekCodeExtension, "View")
VEK_ANSWERS(VekEDrwCopyViewProtocolForView, VekIDrwCopyViewProtocol)

// Plain elements become equal ones, which follow no face of the model.
class VekEDrwCopyViewProtocolForElement : public VekEDrwCopyViewProtocolForLeafAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForElement, VekEDrwCopyViewProtocolForLeafAdapter)
 public:
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag, Elements& copies) override {
    using namespace vek::dress_up;
    const VekISpecObject_var sketch = target;
    // Both outputs are reset before anything can fail, so a failed call leaves no stale copies in
    // the list.
    flag = 0;
    copies.RemoveAll();
    const VekISpecObject_var copy =
        sketch ? InstanciateForCopy(GetImpl(0), "", sketch->GetFeatContainer(), VekISpecObject::ClassName())
               : VekISpecObject_var();
    if (!copy) return E_UNEXPECTED;
    // The ties are cut on the copy alone, before it joins the sketch; the source element keeps its
    // own.
    for (const char* tie : {kConnector, kLinkedObject, kReferenceFeature}) VekFields(copy).Unset(tie);
    VekFields(sketch).AddFeature(kViewElements, copy);
    copies.Append(copy);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForElement, VekCodeExtension, "SketchElement", "DrwText", "DrwPicture",
              vek::dress_up::kDressUp, vek::dress_up::kAreaFill)
VEK_ANSWERS(VekEDrwCopyViewProtocolForElement, VekIDrwCopyViewProtocol)

static void CopyInto(const VekBaseUnknown_var& target, const VekBaseUnknown_var& object) {
  // Goes depth first. An object that lacks the protocol, declines to be copied or lies outside the
  // clipping ends its branch: its children are not looked at either.
  const VekIDrwCopyViewProtocol_var protocol = object;
  int isInside = 0, isCut = 0, isCopied = 0, flag = 0;
  if (!protocol || FAILED(protocol->GetAmICopied(isCopied)) || !isCopied ||
      FAILED(protocol->IsInClipping(target, isInside, isCut)) || !isInside)
    return;
  Elements copies, children;
  protocol->CopyInTarget(target, flag, copies);
  protocol->GetChildrenToAnalyse(children);
  // The target stays the same at every depth, so copies from nested containers end up side by side
  // in one sketch.
  for (const VekBaseUnknown_var& child : children) CopyInto(target, child);
}

// ---- The sketch ----

class VekELinkedSketch : public VekIDrwSubSketchWithLink {
  VEK_COMPONENT(VekELinkedSketch)
 public:
  HRESULT GetLinkedView(VekIView_var& view) override {
    view = VekFields(GetImpl(0)).GetFeature(kSource);
    return view ? S_OK : E_FAIL;
  }
  // One that has lost its view keeps what it shows.
  bool IsUpToDate() override {
    VekIView_var source;
    // Stamps are compared for equality, not order: with 7 stored and the view now at 9, this is
    // false until Synchronize stores 9.
    return FAILED(GetLinkedView(source)) ||
           VekFields(GetImpl(0)).GetInteger(kSourceStamp) == VekISpecObject_var(source)->GetUpdateStamp();
  }
  HRESULT Synchronize() override {
    const VekISpecObject_var sketch = GetImpl(0);
    VekIView_var source;
    // The view is resolved before anything is cleared; if it is lost, the call fails and the old
    // copies stay.
    if (HRESULT rc = GetLinkedView(source); FAILED(rc)) return rc;
    const VekFields fields(sketch);
    // Copies are added to this list, so without emptying it a second run on five elements would
    // leave ten.
    fields.Unset(kViewElements);
    CopyInto(sketch, source);
    fields.SetInteger(kSourceStamp, VekISpecObject_var(source)->GetUpdateStamp());
    // Comes last, so that whoever reacts finds the new copies and the new stamp.
    VekDibVisuEventsToolbox::DispatchModify(sketch);
    return S_OK;
  }
};
VEK_EXTENSION(VekELinkedSketch, VekCodeExtension, kLinkedSketch)
VEK_ANSWERS(VekELinkedSketch, VekIDrwSubSketchWithLink)

class VekLinkedSketchShape : public VekExtElementVisu {
  VEK_COMPONENT(VekLinkedSketchShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override {
    constexpr int kScreen = 0;
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    VekListValVekISpecObject_var elements = VekFields(GetImpl(0)).GetFeatures(kViewElements);
    // Pictures move to the front and both groups keep their order: line A, picture P, text B,
    // picture Q become P, Q, A, B.
    std::stable_partition(elements.begin(), elements.end(), [](const VekISpecObject_var& element) {
      return bool(VekIDrwPicture_var(element));  // lines are drawn over them
    });
    for (const VekISpecObject_var& element : elements)
      VekDftVisuToolbox::RetrieveAndAddRep(bag, element, kScreen);
    VekShowObject(*bag, GetImpl(0));
    return bag;
  }
};
VEK_EXTENSION(VekLinkedSketchShape, VekDataExtension, kLinkedSketch)
VEK_ANSWERS(VekLinkedSketchShape, VekI2DGeoVisu)

VekIDrwSubSketchWithLink_var VekCopyViewWithLink(const VekIView_var& source, const VekIView_var& target) {
  const VekISpecObject_var from = source, into = target;
  // Tested before the sketch is added, so a refused call leaves nothing behind in the target.
  if (!from || !into || from == into || from->GetFeatContainer() != into->GetFeatContainer()) return nullptr;
  const VekISpecObject_var sketch = VekAddViewElement(target, kLinkedSketch);
  const VekIDrwSubSketchWithLink_var linked = sketch;
  if (!linked) return nullptr;
  // Must precede Synchronize, which finds its source through this link and fails without it.
  VekFields(sketch).SetLink(kSource, source);
  linked->Synchronize();
  return linked;
}
