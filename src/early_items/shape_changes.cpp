// What the user changes of a pattern, carried to all areas of the 3D object.
#include <memory>

#include "early_items/shape.h"
#include "early_items/shape_pattern.h"
#include "interfaces/early_objects.h"
#include "links/link_table.h"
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

// A pattern belongs to one table, and SetPattern refuses one that already has a father, so giving
// a pattern to a further table means giving it a copy.
static VekISpecObject_var CopyPattern(const VekISpecObject_var& pattern, const VekIContainer_var& container) {
  return InstanciateForCopy(pattern, "", container, VekISpecObject::ClassName());
}

// ---- One area ----

void VekEarlyGenShapeDrawShapeExt::SetPattern(const VekIDrwPattern_var& pattern) {
  const VekIEarlySpec_var early = Early();
  VekISpecObject_var feature = pattern;
  if (!early) return;
  // Clears the reference to the table, not merely the pattern in it. The next GetPattern then
  // searches the view's index again.
  if (!pattern) return early->SetObject(nullptr, 1);
  // A pattern with a father already belongs to something else and is refused before the table is
  // touched.
  if (feature && feature->GetFather()) return VekSysLogAbend("SetPattern Error: iPattern already used");
  if (VekIPatternMappingTable_var table = GetPatternMappingTable()) table->SetPattern(feature);
}

void VekEarlyGenShapeDrawShapeExt::ReplacePattern(const VekIDrwPattern_var& pattern, const int* chosen) {
  constexpr int kNoMaterial = 1, kReplaced = -1;
  // GetPattern may first have to find the table, so this also works on an area that had not looked
  // for one yet. The table is then reached as the father of the pattern, and without a father
  // nothing is changed.
  VekISpecObject_var present = GetPattern();
  VekISpecObject_var father = present ? present->GetFather() : VekISpecObject_var();
  VekIPatternMappingTable_var table = father;
  VekISpecObject_var feature = pattern;
  if (!Early() || !table || !feature) return;
  // Its owner would be left without.
  if (feature->GetFather() && !father.IsEqual(feature->GetFather()))
    return VekSysLogAbend("ReplacePattern Error: iPattern already used");
  // Null for chosen leaves the table's earlier mark as it is.
  if (chosen) table->SetPatternNotFromMaterial(*chosen);
  // A table with a material's stamp has it renewed. One with stamp 1 gets -1 if the standard takes
  // patterns from materials; FollowMaterial then no longer counts it among those that are waiting
  // for a material. If the standard does not, the stamp stays 1.
  if (table->GetMaterStamp() != kNoMaterial)
    table->UpdateMaterStamp();
  else if (VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(View()))
    table->SetMaterStamp(kReplaced);
  table->SetPattern(pattern);  // the old one goes
  int tag = 0;
  // No tag means that the table stands for the whole object, so the change goes on to the object's
  // other tables. A table of marks keeps it to itself.
  if (FAILED(GetHFRTag(tag))) PropagatePattern();
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
}

HRESULT VekEarlyGenShapeDrawShapeExt::SetStandardPattern(const VekUnicodeString& name, int propagate) {
  VekPatternVisu* description = nullptr;
  if (FAILED(VekDftPatternToolBox::GetStdPattern(name, View(), description))) return E_INVALIDARG;
  // The toolbox hands over a raw pointer; from here on it is freed on each way out, including the
  // failures below.
  const std::unique_ptr<VekPatternVisu> owned(description);
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  if (!table || !GetPattern()) return E_FAIL;
  const VekIDrwPattern_var pattern = VekDftPatternToolBox::CreatePatternFromPatternVisu(
      description, VekIDrwFactory_var(VekISpecObject_var(GetImpl(0))->GetFeatContainer()));
  if (!pattern) return E_FAIL;
  // Marks the pattern as chosen. FollowMaterial treats a table without material as replaceable
  // only while this value is 0 or less.
  table->SetPatternNotFromMaterial(1);
  SetPattern(pattern);
  // The result is not passed on: the area has its pattern even if the other tables could not be
  // reached.
  if (propagate) PropagatePattern();
  return S_OK;
}

// The tag is written to the table and not to the area, so all areas that point at the table share
// it.
HRESULT VekEarlyGenShapeDrawShapeExt::SetHFRTag(int tag) {
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  return table ? VekFields(table).SetInteger(kTagOfMarks, tag) : E_FAIL;
}
HRESULT VekEarlyGenShapeDrawShapeExt::GetHFRTag(int& tag) {
  // A failure leaves 0 behind, but 0 may also be a stored tag; the HRESULT tells the two apart.
  tag = 0;
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  if (!table || !VekFields(table).Has(kTagOfMarks)) return E_FAIL;
  tag = VekFields(table).GetInteger(kTagOfMarks);
  return S_OK;
}

// ---- All areas of the object ----

// By their objects. None is given on for an object without table.
using PatternTables = VekLinkTable<VekIPatternMappingTable_var>;

// Null for a table with a tag of marks, even if it links to an object. That keeps such tables out
// of the propagation, where the object is the key.
static VekIDftLinkableObject_var ObjectOf(const VekIPatternMappingTable_var& table) {
  VekIDftLinkableObject_var object;
  if (!VekFields(table).Has(kTagOfMarks)) table->GetDftLink(object.Receive());
  return object;
}

// The copy is made in the container of the receiving table, which may lie in another view. Stamp
// and mark go along even when the source has no pattern, so both tables answer FollowMaterial
// alike.
static void Copy(const VekIPatternMappingTable_var& from, const VekIPatternMappingTable_var& to) {
  if (const VekISpecObject_var pattern = from->GetPattern())
    to->SetPattern(CopyPattern(pattern, VekISpecObject_var(to)->GetFeatContainer()));
  to->SetMaterStamp(from->GetMaterStamp());
  to->SetPatternNotFromMaterial(from->IsPatternNotFromMaterial());
}

// Other tables of the same objects follow, in all views of the drawing.
static HRESULT Propagate(PatternTables& changed, const VekIDftView_var& own) {
  VekIDrawing_var drawing;
  if (!own || FAILED(own->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny()))) return E_FAIL;
  for (const VekISheet_var sheet : drawing->GetSheets())
    for (const VekIView_var view : sheet->GetViews()) {
      VekListValVekBaseUnknown_var tables;
      const auto feature = VekGetGenerated<VekIDrwTechnoSpec>(view);
      // Tables are collected from views of kind 0 that can hold them; for other views the list
      // stays empty.
      if (view->GetViewKind() == 0 && feature)
        feature->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), 0, tables);
      for (const VekIPatternMappingTable_var table : tables)
        if (const auto* source = changed.Find(ObjectOf(table)); source && *source && !source->IsEqual(table))
          Copy(*source, table);
    }
  return S_OK;
}

HRESULT VekEarlyGenShapeDrawShapeExt::PropagatePattern() {
  const VekIPatternMappingTable_var table = GetPatternMappingTable();
  if (!table) return E_FAIL;
  PatternTables changed(VekHashOfTarget);
  // For a table of marks the list stays empty: its own areas are redrawn, and no other table is
  // changed.
  if (const VekIDftLinkableObject_var object = ObjectOf(table)) changed.FindOrAdd(object) = table;
  VekRedrawAreas(table);
  return Propagate(changed, View());
}

// ---- Painting one area like another ----

class VekEDrwGenShapePainterProperties : public VekIDrwPainterProperties {
  VEK_COMPONENT(VekEDrwGenShapePainterProperties)
 public:
  HRESULT ApplyPainterProperties(VekSO* selection) override;
};
VEK_EXTENSION(VekEDrwGenShapePainterProperties, VekDirectExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEDrwGenShapePainterProperties, VekIDrwPainterProperties)

static void Paint(VekIDrawShape& target, const VekIDrwPattern_var& pattern, PatternTables& painted) {
  VekIDftLinkableObject_var object;
  target.GetLinkableObject(object.Receive());
  // An object in the list is done, whether or not a table is stored with it. With three selected
  // areas of one object, the first one met is painted and the other two return here.
  if (!object || painted.Find(object)) return;  // its other areas follow by themselves
  VekISpecObject_var present = target.GetPattern();
  VekIPatternMappingTable_var table = present ? present->GetFather() : VekISpecObject_var();
  if (!table || !pattern) return;
  table->SetPattern(CopyPattern(pattern, VekAnnViewContAccessTool::GetDrwCont(pattern)));
  table->SetPatternNotFromMaterial(1);
  // The object is entered in either case, but a table of marks leaves the entry null. Propagate
  // passes over null entries, so such a pattern is not carried to other tables.
  VekIPatternMappingTable_var& shared = painted.FindOrAdd(object);
  if (!VekFields(table).Has(kTagOfMarks)) shared = table;
}

static bool IsLocked(VekBaseUnknown* element) {
  VekIDrwEltInView_var inView = element;
  // Starts as locked, so that an element without a view or with a failed query is left alone.
  int locked = 1;
  return !inView || FAILED(VekDfuDSVToolbox::GetLockStatus(inView->GetView(), locked)) || locked;
}

HRESULT VekEDrwGenShapePainterProperties::ApplyPainterProperties(VekSO* selection) {
  VekIDrawShape_var source = GetImpl(0);
  if (!selection || !source) return E_FAIL;
  PatternTables painted(VekHashOfTarget);
  VekIDftLinkableObject_var own;
  // Enters the source's own object without a table. Its areas are then skipped by Paint, and
  // Propagate has nothing to copy for it.
  if (SUCCEEDED(source->GetLinkableObject(own.Receive()))) painted.FindOrAdd(own);
  HRESULT rc = E_FAIL;
  // Runs backwards because elements are removed on the way. Taking out number 3 of 4 moves only
  // number 4, which has been handled already.
  for (int i = selection->GetSize(); i >= 1; --i) {
    const VekBaseUnknown_var element = (*selection)[i];
    auto* path = VekSysDynamicCast<VekPathElement>(element);
    if (!path) continue;
    VekIDrawShape_var target = path->InitToLeafElement();
    const bool canBePainted = target && !IsLocked(target);
    // Also removes paths that do not lead to an area. Elements that are no path at all stay in the
    // selection.
    if (!canBePainted) selection->RemoveElement(element);
    if (canBePainted) Paint(*target, source->GetPattern(), painted);
    // The last area visited decides, which is the one nearest to the start of the selection.
    // Without any area the result stays E_FAIL.
    if (target) rc = canBePainted ? S_OK : E_FAIL;
  }
  if (painted.Size() > 1) Propagate(painted, VekIDrwEltInView_var(source)->GetView());
  return rc;
}
