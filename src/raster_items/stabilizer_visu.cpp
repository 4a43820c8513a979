// How a raster result gets onto the screen, and how a click into it finds one of its lines.
#include <unordered_map>

#include "platform/dialogs/application.h"
#include "platform/features/feature.h"
#include "platform/visualisation/objects.h"
#include "raster_items/raster_item.h"

class VekDrwHRVStabVisu : public VekExtIVisu {
  VEK_COMPONENT(VekDrwHRVStabVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    const VekIDftHRVStabilizer_var stabilizer = GetImpl(0);
    VekRep* rep = stabilizer ? stabilizer->BuildBagRep() : nullptr;
    if (rep) rep->SetNewId(VekModelIdentificator(GetImpl(0)));
    return rep;
  }
  HRESULT BuildHighlightLook(VekPathElement& path, VekRepPath& reps) override;
  HRESULT DecodeGraphic(VekPickPath& pick, VekPathElement& path) override;
};
VEK_EXTENSION(VekDrwHRVStabVisu, VekDataExtension, "VekEarlyHRVStabilizer")
VEK_ANSWERS(VekDrwHRVStabVisu, VekI2DGeoVisu)

// What a click into a raster result selects.
class VekDrwHRVSelection : public VekSO {
  VEK_COMPONENT(VekDrwHRVSelection, VekSO)
 public:
  using VekSO::VekSO;
};
VEK_EXTENSION(VekDrwHRVSelection, VekStandalone, VekNull)

// At the end of the path, or right above it.
static VekDrwItem* FindItem(VekPathElement path) {
  if (auto* item = dynamic_cast<VekDrwItem*>(path.InitToLeafElement())) return item;
  return dynamic_cast<VekDrwItem*>(path.NextFatherElement());
}

namespace {

// Of the current selection. Thousands are picked at once: what was listed is not gone through again.
class SelectedItems {
 public:
  // Null when the primitive is not selected.
  VekDrwItem* Find(VekCSO& selection, const VekDrwItem& wanted) {
    List(selection);
    auto [first, end] = items_.equal_range(KeyOf(wanted));
    for (; first != end; ++first)
      if (first->second->IsEqual(&wanted)) return first->second;
    return nullptr;
  }

 private:
  // A primitive that takes the place of another one has its tag.
  static std::size_t KeyOf(const VekDrwItem& item) {
    const std::size_t ofResult = item.GetFather() ? std::size_t(item.GetFather()->GetImpl(0)) : 0;
    return ofResult + (item.GetGP() ? item.GetGP()->GetTag() * 0x9E3779B97F4A7C15ull : 0);
  }
  void List(VekCSO& selection) {
    if (selection_.Get().Get() != &selection || removals_ != selection.CountRemovals()) {
      items_.clear();
      count_ = 0;
      selection_ = VekBaseUnknown_WR(&selection);
      removals_ = selection.CountRemovals();
    }
    while (count_ < selection.GetSize()) {
      auto* path = dynamic_cast<VekPathElement*>(selection[++count_]);
      if (VekDrwItem* item = path ? FindItem(*path) : nullptr) items_.emplace(KeyOf(*item), item);
    }
  }

  VekBaseUnknown_WR selection_;
  int removals_ = 0, count_ = 0;
  std::unordered_multimap<std::size_t, VekDrwItem*> items_;  // the selection keeps them alive
};

}  // namespace

HRESULT VekDrwHRVStabVisu::BuildHighlightLook(VekPathElement& path, VekRepPath& reps) {
  if (VekDrwItem* item = FindItem(path)) {
    reps.AddRep(item->GetHLRep());
    return S_OK;
  }
  VekIDftHRVStabilizer_var stabilizer;
  if (FAILED(path.FindElement(VekIDftHRVStabilizer::ClassId(), stabilizer.ReceiveAny()))) return E_FAIL;
  reps.AddRep(stabilizer->GetRep());
  return S_OK;
}

HRESULT VekDrwHRVStabVisu::DecodeGraphic(VekPickPath& pick, VekPathElement& path) {
  const VekIDftHRVStabilizer_var stabilizer = GetImpl(0);
  if (!stabilizer) return VekExtIVisu::DecodeGraphic(pick, path);
  VekFrmEditor* editor = VekFrmEditor::GetCurrentEditor();
  const VekCSO_var selection = editor ? editor->GetCSO() : nullptr;
  if (!selection) return E_FAIL;
  path.AddChildElement(GetImpl(0));
  const int index = pick.GetSubElement();
  VekDrwItem_var item =
      index < 0 ? nullptr : MakeRasterItem(stabilizer->GetPrimitive(index), index, stabilizer);
  if (!item) return S_OK;

  // Whoever holds a selected item goes on to meet the same one.
  static SelectedItems selectedItems;
  if (VekDrwItem* known = selectedItems.Find(*selection, *item)) {
    path.AddChildElement(known);
    return S_OK;
  }
  path.AddChildElement(item);
  constexpr int kWholePath = 3;  // view, result and item
  if (path.GetSize() != kWholePath) return S_OK;
  const VekSO_var added = new VekDrwHRVSelection(new VekPathElement(path));
  selection->AddSO(added, 0);
  added->Complete();
  return S_OK;
}

// ---- Undo ----

// What is shown is read again as soon as its bytes are those of another time.
class VekDrwGenRepUndoVisu : public VekIDrwUndoRedo {
  VEK_COMPONENT(VekDrwGenRepUndoVisu)
 public:
  void AfterUndoRedo() override {
    const VekISpecObject_var result = VekISpecObject_var(GetImpl(0))->GetFather();
    const VekI2DGeoVisu_var shown = result;
    const VekIDftHRVStabilizer_var stabilizer = result;
    if (shown && stabilizer && shown->GiveRep()) stabilizer->GetRep();
  }
};
VEK_EXTENSION(VekDrwGenRepUndoVisu, VekCodeExtension, "DrwGenRep")
VEK_ANSWERS(VekDrwGenRepUndoVisu, VekIDrwUndoRedo)
