// What the user changes of a pattern, carried to all areas of the 3D object.
#include <memory>

#include "early_items/shape.h"
#include "early_items/shape_pattern.h"
#include "interfaces/early_objects.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/paths.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/events.h"
#include "view_spec/hatching_choice.h"

static VekISpecObject_var CopyPattern(const VekISpecObject_var& pattern, const VekIContainer_var& container) {
  return InstanciateForCopy(pattern, "", container, VekISpecObject::ClassName());
}

// ---- One area ----

void VekEarlyGenShapeDrawShapeExt::SetPattern(const VekIDrwPattern_var& pattern) {
  const VekIEarlySpec_var early = Early();
  VekISpecObject_var feature = pattern;
  if (!early) return;
  if (!pattern) return early->SetObject(nullptr, 1);
  if (feature && feature->GetFather()) return VekSysLogAbend("SetPattern Error: iPattern already used");
  if (VekIPatternMappingTable_var table = GetPatternMappingTable()) table->SetPattern(feature);
}

void VekEarlyGenShapeDrawShapeExt::ReplacePattern(const VekIDrwPattern_var& pattern, const int* chosen) {
  constexpr int kNoMaterial = 1, kReplaced = -1;
  VekISpecObject_var present = GetPattern();
  VekISpecObject_var father = present ? present->GetFather() : VekISpecObject_var();
  VekIPatternMappingTable_var table = father;
  VekISpecObject_var feature = pattern;
  if (!Early() || !table || !feature) return;
  // Its owner would be left without.
  if (feature->GetFather() && !father.IsEqual(feature->GetFather()))
    return VekSysLogAbend("ReplacePattern Error: iPattern already used");
  if (chosen) table->SetPatternNotFromMaterial(*chosen);
  if (table->GetMaterStamp() != kNoMaterial)
    table->UpdateMaterStamp();
  else if (VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(View()))
    table->SetMaterStamp(kReplaced);
  table->SetPattern(pattern);  // the old one goes
  int tag = 0;
  if (FAILED(GetHFRTag(tag))) PropagatePattern();
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
}

HRESULT VekEarlyGenShapeDrawShapeExt::SetStandardPattern(const VekUnicodeString& name, int propagate) {
  VekPatternVisu* description = nullptr;
  if (FAILED(VekDftPatternToolBox::GetStdPattern(name, View(), description))) return E_INVALIDARG;
  const std::unique_ptr<VekPatternVisu> owned(description);
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  if (!table || !GetPattern()) return E_FAIL;
  const VekIDrwPattern_var pattern = VekDftPatternToolBox::CreatePatternFromPatternVisu(
      description, VekIDrwFactory_var(VekISpecObject_var(GetImpl(0))->GetFeatContainer()));
  if (!pattern) return E_FAIL;
  table->SetPatternNotFromMaterial(1);
  SetPattern(pattern);
  if (propagate) PropagatePattern();
  return S_OK;
}

HRESULT VekEarlyGenShapeDrawShapeExt::SetHFRTag(int tag) {
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  return table ? VekFields(table).SetInteger(kTagOfMarks, tag) : E_FAIL;
}
HRESULT VekEarlyGenShapeDrawShapeExt::GetHFRTag(int& tag) {
  tag = 0;
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  if (!table || !VekFields(table).Has(kTagOfMarks)) return E_FAIL;
  tag = VekFields(table).GetInteger(kTagOfMarks);
  return S_OK;
}

// ---- All areas of the object ----

// What a table gives to the others of its object.
struct SharedPattern {
  explicit SharedPattern(const VekIPatternMappingTable_var& table)
      : table(table),
        pattern(table->GetPattern()),
        stamp(table->GetMaterStamp()),
        chosen(table->IsPatternNotFromMaterial()) {
    table->GetDftLink(object.Receive());
  }
  bool IsFor(const VekIPatternMappingTable_var& other) const {
    VekIDftLinkableObject_var otherObject;
    return object && !table.IsEqual(other) && !VekFields(table).Has(kTagOfMarks) &&
           !VekFields(other).Has(kTagOfMarks) && SUCCEEDED(other->GetDftLink(otherObject.Receive())) &&
           otherObject && SUCCEEDED(object->Compare(otherObject));
  }
  void GiveTo(const VekIPatternMappingTable_var& other) const {
    if (pattern) other->SetPattern(CopyPattern(pattern, VekISpecObject_var(other)->GetFeatContainer()));
    other->SetMaterStamp(stamp);
    other->SetPatternNotFromMaterial(chosen);
  }

  const VekIPatternMappingTable_var table;
  const VekISpecObject_var pattern;
  const int stamp, chosen;
  VekIDftLinkableObject_var object;
};

// Areas that look as before are not drawn anew: many may be painted one after the other.
static void Propagate(const SharedPattern& shared, const VekIDrwTechnoSpec_var& view) {
  VekListValVekBaseUnknown_var tables;
  view->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), 0, tables);
  for (const VekIPatternMappingTable_var table : tables)
    if (shared.IsFor(table)) shared.GiveTo(table);
}

HRESULT VekEarlyGenShapeDrawShapeExt::PropagatePattern() {
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  VekIDftView_var own = View();
  VekIDrawing_var drawing;
  if (!table || !own || FAILED(own->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny()))) return E_FAIL;
  const SharedPattern shared(table);
  for (const VekISheet_var sheet : drawing->GetSheets())
    for (const VekIView_var view : sheet->GetViews()) {
      VekIDrwTechnoSpec_var feature;
      if (view->GetViewKind() == 0 &&
          SUCCEEDED(VekIDftView_var(view)->GetGenView(VekIDrwTechnoSpec::ClassId(), feature.ReceiveAny())))
        Propagate(shared, feature);
    }
  VekRedrawAreas(table);
  return S_OK;
}

// ---- Painting one area like another ----

class VekEDrwGenShapePainterProperties : public VekIDrwPainterProperties {
  VEK_COMPONENT(VekEDrwGenShapePainterProperties)
 public:
  HRESULT ApplyPainterProperties(VekSO* selection) override;

 private:
  using Objects = std::vector<VekIDftLinkableObject_var>;
  // Those that look as they should go into the list: their other areas follow by themselves.
  static HRESULT Paint(VekIDrawShape& target, const VekIDrwPattern_var& pattern, Objects& painted);
};
VEK_EXTENSION(VekEDrwGenShapePainterProperties, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEDrwGenShapePainterProperties, VekIDrwPainterProperties)

HRESULT VekEDrwGenShapePainterProperties::Paint(VekIDrawShape& target, const VekIDrwPattern_var& pattern,
                                                Objects& painted) {
  VekIDftLinkableObject_var object;
  target.GetLinkableObject(object.Receive());
  auto isObject = [&](const VekIDftLinkableObject_var& other) {
    return other && object->Compare(other) == S_OK;
  };
  if (!object || std::any_of(painted.begin(), painted.end(), isObject)) return S_OK;
  VekISpecObject_var present = target.GetPattern();
  VekIPatternMappingTable_var table = present ? present->GetFather() : VekISpecObject_var();
  if (table && pattern) {
    table->SetPattern(CopyPattern(pattern, VekAnnViewContAccessTool::GetDrwCont(pattern)));
    table->SetPatternNotFromMaterial(1);
    painted.push_back(object);
  }
  return target.PropagatePattern();
}

static bool IsLocked(VekBaseUnknown* element) {
  VekIDrwEltInView_var inView = element;
  int locked = 1;
  return !inView || FAILED(VekDfuDSVToolbox::GetLockStatus(inView->GetView(), locked)) || locked;
}

HRESULT VekEDrwGenShapePainterProperties::ApplyPainterProperties(VekSO* selection) {
  VekIDrawShape_var source = GetImpl(0);
  if (!selection || !source) return E_FAIL;
  Objects painted(1);
  source->GetLinkableObject(painted[0].Receive());
  HRESULT rc = E_FAIL;
  for (int i = selection->GetSize(); i >= 1; --i) {
    const VekBaseUnknown_var element = (*selection)[i];
    auto* path = VekSysDynamicCast<VekPathElement>(element);
    if (!path) continue;
    VekIDrawShape_var target = path->InitToLeafElement();
    const bool canBePainted = target && !IsLocked(target);
    if (!canBePainted) selection->RemoveElement(element);
    if (target) rc = canBePainted ? Paint(*target, source->GetPattern(), painted) : E_FAIL;
  }
  return rc;
}
