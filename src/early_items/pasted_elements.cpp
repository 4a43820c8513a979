// Generated lines, points and areas that are copied. Pasted into a view that follows a model they belong to
// what that shows, until its next update. Their curves come along with the clipboard.
#include "early_items/copied_element.h"
#include "early_items/point.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/paths.h"

VEK_EXTENSION(VekCopiedElement, VekDataExtension, VekNull)

bool VekCopiedElement::StaysBehind(unsigned copyType) {
  constexpr unsigned kWithoutGenerated = 4 | 8 | 16;
  return copyType & kWithoutGenerated;
}

// Nor has a part any place for them.
int VekCopiedElement::Create(VekBaseUnknown_Associations& copies, VekFormat* format) {
  const bool isForPart = format && format->GetName() == "VekPrtCont";
  if (!isForPart && !StaysBehind(VekCCP_global_services::GetCCPType()))
    return ObjectCCP_EARLYSPEC::Create(copies, format);
  copies.SetAssociation(GetImpl(0), nullptr);
  return 1;
}

// The generation of the view into which the element itself was pasted. One that came with its whole view is
// part of that already. Views that are drawn by hand have none, and the result of raster views takes no
// lines.
static VekIHlrView_var FindReceiver(const VekPathElement_var& path) {
  VekBaseUnknown* above = path && path->InitToLeafElement() ? path->NextFatherElement() : nullptr;
  while (above && !VekIView_var(above)) above = path->NextFatherElement();
  const VekIView_var view = above;
  const VekIHlrView_var generation =
      view && view->GetViewKind() == 0 ? FindViewFeature(view) : VekISpecObject_var();
  return generation && generation->IsAResultHRV() != S_OK ? generation : VekIHlrView_var();
}

int VekCopiedElement::Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) {
  const int done = ObjectCCP_EARLYSPEC::Update(copies, format, landing);
  if (landing)
    for (const VekBaseUnknown_var& path : *landing)
      if (const VekIHlrView_var view = FindReceiver(path))
        EnterInto(*view, copies.WasAssociatedTo(GetImpl(0)));
  return done;
}

// ---- Lines ----

class VekCCPEarlyGenItem : public VekCopiedElement {
  VEK_COMPONENT(VekCCPEarlyGenItem, VekCopiedElement)
 protected:
  // What it comes from is known to its new view, too.
  void EnterInto(VekIHlrView& view, const VekBaseUnknown_var& source) override {
    const VekIDrawItem_var item = GetImpl(0), original = source;
    view.AddDrawItem(item);
    VekIDftLinkableObject_var instance;
    if (original && SUCCEEDED(original->GetRepInstance(instance.Receive())) && instance)
      item->SetRepInstance(instance);
  }
};
VEK_EXTENSION(VekCCPEarlyGenItem, VekDataExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekCCPEarlyGenItem, VekICutAndPastable)

class VekCCPHybridGenItem : public VekCCPEarlyGenItem {
  VEK_COMPONENT(VekCCPHybridGenItem, VekCCPEarlyGenItem)
 protected:
  // Copies that are of several types at once take it along.
  bool StaysBehind(unsigned copyType) override { return copyType == 4 || copyType == 8 || copyType == 16; }
};
VEK_EXTENSION(VekCCPHybridGenItem, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekCCPHybridGenItem, VekICutAndPastable)

// ---- Points ----

// They come along when lines of meshes do.
class VekCCPEarlyGenPoint : public VekCCPHybridGenItem {
  VEK_COMPONENT(VekCCPEarlyGenPoint, VekCCPHybridGenItem)
 public:
  // 1 when a view received it. Elsewhere it comes from nothing.
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override;

 protected:
  void EnterInto(VekIHlrView& view, const VekBaseUnknown_var& source) override {
    VekCCPHybridGenItem::EnterInto(view, source);
    isReceived_ = true;
  }

 private:
  bool isReceived_ = false;
};
VEK_EXTENSION(VekCCPEarlyGenPoint, VekDataExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekCCPEarlyGenPoint, VekICutAndPastable)

int VekCCPEarlyGenPoint::Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) {
  isReceived_ = false;
  if (!VekCCPHybridGenItem::Update(copies, format, landing) || !landing || !format) return 0;
  const VekISpecObject_var point = GetImpl(0);
  if (!point->IsNull() && !point->GetFather()) {
    const VekIEarlySpec_var early = point;
    for (int field : {VekEarlyGenPointExt::kProvenanceTag, VekEarlyGenPointExt::kBodyTag})
      early->RemoveField(VekIntegerAttribute, field);
    for (int field : {1, 2, 3}) early->SetObject(nullptr, field);
  }
  return isReceived_;
}

// ---- Areas ----

class VekCCPEarlyGenShape : public VekCopiedElement {
  VEK_COMPONENT(VekCCPEarlyGenShape, VekCopiedElement)
 public:
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override {
    const int done = VekCopiedElement::Update(copies, format, landing);
    if (!done) VekThrow(new VekDrwError("Try to copy generated Shape into smth wrong", "VekDrwError", 2));
    return done;
  }

 protected:
  // In another drawing it takes the pattern that its part has there.
  void EnterInto(VekIHlrView& view, const VekBaseUnknown_var& source) override {
    const VekIDrawShape_var area = GetImpl(0), original = source;
    VekIDftLinkableObject_var object;
    if (original && !area->GetPatternMappingTable()) original->GetLinkableObject(object.Receive());
    view.AddDrawShape(area, object, 0);
  }
};
VEK_EXTENSION(VekCCPEarlyGenShape, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekCCPEarlyGenShape, VekICutAndPastable)
