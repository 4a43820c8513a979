// How generated content copies itself into a sketch or another view: as plain elements that look the same.
#include "early_items/plain_copies.h"
#include "interfaces/generated_view.h"
#include "operators/callout_isolation.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"
#include "raster_items/isolation.h"

using Elements = VekListValVekBaseUnknown_var;

// ---- The elements ----

namespace {

using CopyOne = VekISpecObject_var (*)(const VekBaseUnknown_var& element, const VekBaseUnknown_var& target);

// Of elements that become one each.
template <CopyOne copyOne>
class SingleCopy : public VekEDrwCopyViewProtocolForLeafAdapter {
 public:
  // The copy is made before the list is touched: if copyOne returns null, the call fails with
  // E_UNEXPECTED and copies keeps what it held. On success the list holds the one new element and
  // nothing from before.
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag, Elements& copies) override {
    const VekISpecObject_var copy = copyOne(GetImpl(0), target);
    if (!VekAssert(copy)) return E_UNEXPECTED;
    copies.RemoveAll();
    copies.Append(copy);
    flag = 0;
    return S_OK;
  }
};

template <CopyOne copyOne>
class LineCopy : public SingleCopy<copyOne> {
 protected:
  HRESULT GetElementBoundingBox(float& xmin, float& ymin, float& xmax, float& ymax) override {
    // The base class depends on a template argument, so GetImpl is found only through this->. An
    // element that is no draw item ends in E_UNEXPECTED, with the four outputs unset.
    const VekIDrawItem_var item = this->GetImpl(0);
    if (!VekAssert(item)) return E_UNEXPECTED;
    const VekMathBox2D box = item->Get2DBox();
    xmin = static_cast<float>(box.GetXMin());
    ymin = static_cast<float>(box.GetYMin());
    xmax = static_cast<float>(box.GetXMax());
    ymax = static_cast<float>(box.GetYMax());
    return S_OK;
  }
};

}  // namespace

// Derives a named class from a template instance, so that the component macros get a plain class
// name. Base must not contain a comma outside parentheses: the preprocessor would split something
// like Copy<a, b> into two arguments. LineCopy and SingleCopy take one argument each, so they
// pass.
#define PLENDOR_COPY_PROTOCOL(Class, Base, lateType)            \
  class Class : public Base {                                   \
    VEK_COMPONENT(Class, VekEDrwCopyViewProtocolForLeafAdapter) \
  };                                                            \
  VEK_EXTENSION(Class, VekDirectExtension, lateType)            \
  VEK_ANSWERS(Class, VekIDrwCopyViewProtocol)

PLENDOR_COPY_PROTOCOL(VekEDrwCopyViewProtocolForVekEarlyGenItem, LineCopy<CopyVisPropertiesForGenItem>,
                      "VekEarlyGenItem")
PLENDOR_COPY_PROTOCOL(VekEDrwCopyViewProtocolForDrwGenHybridItem, LineCopy<CopyVisPropertiesForHybridItem>,
                      "DrwGenHybridItem")
PLENDOR_COPY_PROTOCOL(VekEDrwCopyViewProtocolForVekEarlyGenPoint, SingleCopy<CopyVisPropertiesForGenPoint>,
                      "VekEarlyGenPoint")

class VekEDrwCopyViewProtocolForVekEarlyGenShape : public VekEDrwCopyViewProtocolForLeafAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForVekEarlyGenShape, VekEDrwCopyViewProtocolForLeafAdapter)
 public:
  // One shape may yield several elements, hence a list instead of SingleCopy. An empty list is no
  // failure here: the call returns S_OK whatever comes back.
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag, Elements& copies) override {
    copies = CopyVisPropertiesForGenShape(GetImpl(0), target);
    flag = 0;
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForVekEarlyGenShape, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEDrwCopyViewProtocolForVekEarlyGenShape, VekIDrwCopyViewProtocol)

class VekEDrwCopyViewProtocolForVekEarlyHRVStabilizer : public VekEDrwCopyViewProtocolForLeafAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForVekEarlyHRVStabilizer, VekEDrwCopyViewProtocolForLeafAdapter)
 public:
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag, Elements& copies) override {
    // The declarators are evaluated from left to right, so result is set when feature is read from
    // it. The copy also gets the father of that feature, two steps above the result, or null where
    // the result has no father.
    const VekISpecObject_var result = GetImpl(0), feature = result->GetFather();
    copies = CopyVisPropertiesForHRVStabilizer(result, target, feature ? feature->GetFather() : nullptr);
    flag = 0;
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForVekEarlyHRVStabilizer, VekDirectExtension, "VekEarlyHRVStabilizer")
VEK_ANSWERS(VekEDrwCopyViewProtocolForVekEarlyHRVStabilizer, VekIDrwCopyViewProtocol)

// ---- Breaks ----

// Only a sketch that copies a view takes the break lines along: it tells whose marks these are.
static Elements CopyVisPropertiesForBreakView(const VekBaseUnknown_var& breakView,
                                              const VekBaseUnknown_var& target, const VekIView_var& view) {
  const VekIDrwSubSketchWithLink_var sketch = target;
  Elements lines;
  VekIView_var linked;
  // Each of these conditions ends in an empty list. The view is only tested for being there: the
  // callouts come from the view that the sketch is linked to, so the sketch has to be tested
  // before it is asked for that view.
  if (!VekIDrwBreakView_var(breakView) || !view || !sketch || FAILED(sketch->GetLinkedView(linked)))
    return lines;
  // Callouts of other kinds convert to null and are passed over.
  for (const VekIDrwBreakViewCallout_var callout : linked->GetCallouts())
    if (callout) CreateBreakLineGeometry(callout, target, &lines);
  return lines;
}

class VekEDrwCopyViewProtocolForDrwBreakView : public VekEDrwCopyViewProtocolForLeafAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForDrwBreakView, VekEDrwCopyViewProtocolForLeafAdapter)
 public:
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag, Elements& copies) override {
    // The father of the break view serves as its view. The flag is 1 here, where the leaf classes
    // above set 0.
    copies = CopyVisPropertiesForBreakView(GetImpl(0), target, VekISpecObject_var(GetImpl(0))->GetFather());
    flag = 1;
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForDrwBreakView, VekDirectExtension, "DrwBreakView")
VEK_ANSWERS(VekEDrwCopyViewProtocolForDrwBreakView, VekIDrwCopyViewProtocol)

// ---- All of them ----

class VekEDrwCopyViewProtocolForHlrViewFeat : public VekEDrwCopyViewProtocolAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForHlrViewFeat, VekEDrwCopyViewProtocolAdapter)
 public:
  // Every element counts as inside and uncut, so the view is copied without regard to a clipping,
  // and GetResultOfClipping gives an empty list.
  HRESULT IsInClipping(const VekBaseUnknown_var&, int& inside, int& cut) override {
    inside = 1;
    cut = 0;
    return S_OK;
  }
  HRESULT GetResultOfClipping(const VekBaseUnknown_var&, const VekBaseUnknown_var&,
                              Elements& result) override {
    result.RemoveAll();
    return S_OK;
  }
  HRESULT GetChildrenToAnalyse(Elements& children) override;
};
VEK_EXTENSION(VekEDrwCopyViewProtocolForHlrViewFeat, VekDirectExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDrwCopyViewProtocolForHlrViewFeat, VekIDrwCopyViewProtocol)

// Lines of raster results come with these.
static void ListLines(VekIHlrView& feature, Elements& lines) {
  if (feature.IsAResultHRV() == S_OK) return;
  for (const VekIDrawItem_var& item : feature.GetDrawItemList())
    if (const char mode = item->GetShowMode(); VekDrwIsDrawn(mode) && mode != VekDrwHiddenByClient)
      lines.Append(item);
}

static void ListRasterResults(VekIHlrView& feature, Elements& results) {
  VekIUnknownList_var list;
  unsigned count = 0;
  if (FAILED(feature.GetHRVStabilizerList(list.Receive())) || !list) return;
  list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekISpecObject_var result;
    if (SUCCEEDED(list->Item(i, VekISpecObject::ClassId(), result.ReceiveAny()))) results.Append(result);
  }
}

// Collects the children in a fixed order: lines, raster results, shapes, images, and last the
// break view if there is one. The list is emptied first, so nothing from before is left in it
// after E_UNEXPECTED.
HRESULT VekEDrwCopyViewProtocolForHlrViewFeat::GetChildrenToAnalyse(Elements& children) {
  children.RemoveAll();
  const VekIHlrView_var feature = GetImpl(0);
  const VekISpecObject_var father = VekISpecObject_var(GetImpl(0))->GetFather();
  const VekIView_var view = father;
  if (!VekAssert(feature && view)) return E_UNEXPECTED;
  ListLines(*feature, children);
  ListRasterResults(*feature, children);
  // The braces hold both lists until the outer loop ends, so the references into them stay valid.
  for (const VekIHlrView::Objects& list : {feature->GetShapeList(), feature->GetImageList()})
    for (const VekBaseUnknown_var& object : list) children.Append(object);
  // A view need not offer generation parameters, and these need not have a break view; in both
  // cases the children end here.
  const VekIGenerSpec_var parameters = view;
  if (const VekISpecObject_var breaks = parameters ? parameters->GetBreakView() : VekISpecObject_var())
    children.Append(breaks);
  return S_OK;
}
