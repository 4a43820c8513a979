// How a raster result gets onto the screen, and how a click into it finds one of its lines.
#include "platform/dialogs/application.h"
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
  for (int i = 1; i <= selection->GetSize(); ++i) {
    auto* selected = dynamic_cast<VekPathElement*>((*selection)[i]);
    VekDrwItem* known = selected ? FindItem(*selected) : nullptr;
    if (!known || !known->IsEqual(item)) continue;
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
