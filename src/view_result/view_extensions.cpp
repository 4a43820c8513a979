// Small things that views, their operators and items answer to the application around them.
#include "links/view_links_toolbox.h"
#include "loading/generative_toolbox.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/runtime/paths.h"
#include "platform/runtime/system.h"
#include "startup/switches.h"

// ---- The 3D object behind an element ----

class VekDftGen3DRepresentationAdpt : public VekIDftGen3DRepresentation {
  // The object is not kept here but looked up from the mappings that the generation left, so an
  // element whose view has no generation feature, or that has no mapping, answers E_FAIL.
  VEK_COMPONENT(VekDftGen3DRepresentationAdpt)
 public:
  HRESULT Get3DRepresentation(VekIDftLinkableObject** object) override;
  HRESULT Set3DRepresentation(VekIDftLinkableObject*) override { return E_NOTIMPL; }
};
VEK_EXTENSION(VekDftGen3DRepresentationAdpt, VekCodeExtension, VekNull)

HRESULT VekDftGen3DRepresentationAdpt::Get3DRepresentation(VekIDftLinkableObject** object) {
  // Checked before anything else, because the lookup ends by writing through this pointer.
  if (!object) return E_INVALIDARG;
  VekIDftElementInView_var element = GetImpl(0);
  VekIDftView_var view;
  VekIDftGenSRMgr_var manager;
  VekListValVekBaseUnknown_var found;
  if (!element || FAILED(element->GetView(view.Receive()))) return E_FAIL;
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  // The manager belongs to the generation feature, not to the element, so the way goes from the
  // element to its view, then to the feature, and only then to the mappings. An empty list counts
  // as a failure, which makes found[1] below valid.
  if (!feature || FAILED(feature->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny())) ||
      FAILED(manager->GetSRMappingElementsOf2DObject(GetImpl(0), found)) || !found.Size())
    return E_FAIL;
  // The list counts from 1. When several mappings exist, the first one decides.
  VekIDftGenSRMappingElement_var mapping = found[1];
  return mapping ? mapping->Get3DFeature(object) : E_FAIL;
}

// A detail of the older kind may keep the link itself.
class VekEDftGenDetail3DRepresentation : public VekDftGen3DRepresentationAdpt {
  VEK_COMPONENT(VekEDftGenDetail3DRepresentation, VekDftGen3DRepresentationAdpt)
 public:
  // The mapping has precedence; the attribute of the detail is read only when the base class found
  // nothing. With a null object the E_INVALIDARG of the base class goes straight back.
  HRESULT Get3DRepresentation(VekIDftLinkableObject** object) override {
    HRESULT rc = VekDftGen3DRepresentationAdpt::Get3DRepresentation(object);
    VekISpecAttrAccess_var access = GetImpl(0);
    if (!object || SUCCEEDED(rc) || !access) return rc;
    return VekDfsLinksToolbox::GetExternalObject(access, Key(access), 0, kAsItStands, kAsItStands, nullptr,
                                                 object);
  }
  // Writes the same attribute that Get3DRepresentation falls back to. As long as a mapping is
  // found for the detail, that one is still answered, not the object set here.
  HRESULT Set3DRepresentation(VekIDftLinkableObject* object) override {
    if (!object) return E_INVALIDARG;
    VekISpecAttrAccess_var access = GetImpl(0);
    return access ? VekDfsLinksToolbox::SetExternalObject(object, access, Key(access)) : E_FAIL;
  }

 private:
  static constexpr int kAsItStands = 3;
  static VekISpecAttrKey_var Key(const VekISpecAttrAccess_var& access) {
    return access->GetAttrKey("3DFeature");
  }
};
VEK_EXTENSION(VekEDftGenDetail3DRepresentation, VekCodeExtension, "DrwDetail")
VEK_ANSWERS(VekEDftGenDetail3DRepresentation, VekIDftGen3DRepresentation)

// ---- Operators that make their view what it is stay with it ----

class VekEDftGenSpecsCCPable : public VekICCPable {
  VEK_COMPONENT(VekEDftGenSpecsCCPable)
 public:
  HRESULT CanBeDeleted(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    return Answer("VekDftGenSpecsCCPable.CanBeDeleted", allowed, message);
  }
  HRESULT CanBeCopied(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    return Answer("VekDftGenSpecsCCPable.CanBeCopied", allowed, message);
  }

 private:
  // Allowed becomes 1 only for a detail whose IsClipping gives exactly S_OK. S_FALSE gives 0, and
  // so does an operator that does not answer VekIDetail. The return value is S_OK either way and
  // the message is filled even when the action is allowed, so callers must look at allowed.
  HRESULT Answer(const char* key, int& allowed, VekUnicodeString& message) {
    VekIDetail_var detail = GetImpl(0);
    allowed = detail && detail->IsClipping() == S_OK;
    message = VekMsgCatalog::BuildMessage("VekDftGenSpecsCCPable", key);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDftGenSpecsCCPable, VekDirectExtension, "Projection", "Section", "Detail")
VEK_ANSWERS(VekEDftGenSpecsCCPable, VekICCPable)

// ---- The update status of a whole drawing ----

class VekEDrwDrawingUpdateGlobalCacheGeneric : public VekPLMUpdateGlobalCacheADP {
  VEK_COMPONENT(VekEDrwDrawingUpdateGlobalCacheGeneric, VekPLMUpdateGlobalCacheADP)
};
// The name is handed to VEK_PRECONDITION below and must match it. The switch is read at each call,
// and gives 0 while it is off.
extern "C" int VekPreCondDrawingUpdateGlobalCache() {
  return bool(Switch::VEK_DrawingUpdateGlobalCache_LA);
}
VEK_EXTENSION(VekEDrwDrawingUpdateGlobalCacheGeneric, VekDataExtension, "DrwDrawing")
VEK_ANSWERS(VekEDrwDrawingUpdateGlobalCacheGeneric, VekIPLMUpdateGlobalCache)
VEK_PRECONDITION(VekEDrwDrawingUpdateGlobalCacheGeneric, VekPreCondDrawingUpdateGlobalCache)

// ---- The menu of an item that a breakout drew ----

class VekEarlyGenItemContextualSubMenu : public VekExtIContextualSubMenu {
  VEK_COMPONENT(VekEarlyGenItemContextualSubMenu, VekExtIContextualSubMenu)
 public:
  VekCmdStarter* GetContextualSubMenu() override;

 private:
  // Holds the starter that GetContextualSubMenu hands out as a bare pointer. The next call
  // replaces it.
  VekCmdStarter_var entry_;
};
VEK_EXTENSION(VekEarlyGenItemContextualSubMenu, VekDataExtension, "VekEarlyGenItem", "VekDrwItemCurve",
              "VekDrwItemPoint", "DrwGenHybridItem")
VEK_ANSWERS(VekEarlyGenItemContextualSubMenu, VekIContextualSubMenu)

// The first item of the selection, when all that is selected are items.
static VekIDrawItem_var FindSelectedItem() {
  VekFrmEditor* editor = VekFrmEditor::GetCurrentEditor();
  // Without an editor the selection is null, the loop does not run, and the answer is an empty
  // handle.
  VekCSO* selection = editor ? editor->GetCSO() : nullptr;
  VekIDrawItem_var first;
  // The selection counts from 1. One path that leads to no item ends the search with null, so a
  // mixed selection gets no menu entry.
  for (int i = 1; selection && i <= selection->GetSize(); ++i) {
    VekPathElement_var path = (*selection)[i];
    VekIDrawItem_var item;
    if (!path || FAILED(path->FindElement(VekIDrawItem::ClassId(), item.ReceiveAny()))) return nullptr;
    // Later items are only checked for being items. With three selected, the data of the first
    // alone decides about the breakout and the view.
    if (!first) first = item;
  }
  return first;
}

// The breakout itself, or a line of its profile.
static bool IsOfBreakout(const VekISpecObject_var& drawnBy) {
  if (!drawnBy) return false;
  // From a profile line the breakout is two levels up: the father is the sketch, and its father
  // the breakout. A drawn object without a father can only pass by being the breakout itself.
  VekISpecObject_var sketch = drawnBy->GetFather();
  return VekIDftGenBreakOut_var(drawnBy) || (sketch && VekIDftGenBreakOut_var(sketch->GetFather()));
}

// The cheap tests come first; a generation context is made only for a view that is in a drawing,
// not locked, and has extraction info.
static bool CanChange(const VekIView_var& view) {
  int locked = 0, first = 0, second = 0;
  if (view->IsCommandForbidden() || !view->GetSheet() || !view->GetSheet()->GetDrawing()) return false;
  VekDfuDSVToolbox::GetLockStatus(view, locked);
  if (locked) return false;
  const auto info = VekGetGenerated<VekIDftExtractableViewInfo>(view);
  // A view without extraction info has no status that could forbid the change.
  if (!info) return true;
  VekDftGenContext_var context;
  // Both status values must be 0. A context or a status that cannot be had counts as no, so in
  // doubt the command stays unavailable.
  return SUCCEEDED(NewGenContext(view, context.Receive())) &&
         SUCCEEDED(info->GetExtractionStatus(context, &first, &second)) && !first && !second;
}

// Null means no entry at all, for a selection that is not of a breakout. When the breakout is
// there but its view may not change, the entry is returned and made unavailable.
VekCmdStarter* VekEarlyGenItemContextualSubMenu::GetContextualSubMenu() {
  constexpr char kCommand[] = "UnBreakout";
  constexpr int kPersistence = 2;
  // Cleared first, so that a call that ends in null does not keep the starter of an earlier
  // selection.
  entry_ = nullptr;
  const VekIDrawItem_var item = FindSelectedItem();
  VekIDrwEltInView_var element = item;
  VekIView_var view = element ? element->GetView() : VekIView_var();
  // A view was found only through the item, so the item is not null here.
  if (!view || !IsOfBreakout(item->GetSectionData())) return nullptr;
  entry_ = new VekCmdStarter(kCommand, kPersistence);
  entry_->SetCommand(kCommand);
  entry_->GetHeader()->SetAvailable(CanChange(view));
  return entry_;
}
