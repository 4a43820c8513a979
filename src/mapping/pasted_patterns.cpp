// The patterns of views that are copied. In their new drawing, too, all areas of a 3D object share one table:
// that of the drawing, or what came with the copy.
#include "early_items/pattern_index.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

class VekCopiedPatterns : public VekIFeatureCopied, public VekIDrwElement {
  VEK_COMPONENT(VekCopiedPatterns)
 public:
  void CopyFrom(VekISpecObject* source, VekBaseUnknown_Associations& copies) override;
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override;
  HRESULT GetPointedElements(VekListValVekBaseUnknown_var&) override { return S_OK; }

 private:
  VekListValVekBaseUnknown_var ListTables() {
    VekListValVekBaseUnknown_var tables;
    VekIDrwTechnoSpec_var(GetImpl(0))->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), 0, tables);
    return tables;
  }
};
VEK_EXTENSION(VekCopiedPatterns, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekCopiedPatterns, VekIFeatureCopied)
VEK_ANSWERS(VekCopiedPatterns, VekIDrwElement)

// For all areas and views that lie where the new table does.
static void Replace(const VekISpecObject_var& table, const VekISpecObject_var& newTable) {
  constexpr int kTable = 1;  // field of an area
  VekListValVekBaseUnknown_var users;
  VekISpecAttrAccess_var(table)->ListPointingObjects(VekISpecObject::ClassName(), users);
  for (const VekISpecObject_var user : users) {
    if (user->GetFeatContainer() != newTable->GetFeatContainer()) continue;
    if (VekIDrwTechnoSpec_var view = user) {
      view->ReleaseElement(table);
      if (!newTable->GetFather().IsEqual(user)) view->AttachTechnoSpec(newTable);
    } else if (VekIDrawShape_var(user)) {
      VekIEarlySpec_var(user)->SetObject(newTable, kTable);
    }
  }
}

// The view that has the table may stay behind.
void VekCopiedPatterns::CopyFrom(VekISpecObject*, VekBaseUnknown_Associations& copies) {
  const VekISpecObject_var view = GetImpl(0);
  const VekIContainer_var clipboard = view->GetFeatContainer();
  if (!VekSpecIsClipSource(clipboard)) return;
  for (const VekISpecObject_var table : ListTables()) {
    if (table->GetFeatContainer() == clipboard) continue;
    const VekISpecObject_var copy =
        InstanciateForCopy(table, "", clipboard, VekISpecObject::ClassName(), &copies);
    if (!copy) continue;
    VekIDrwTechnoSpec_var(view)->AddTechnoSpec(copy);
    Replace(table, copy);
  }
}

HRESULT VekCopiedPatterns::UpdateAfterPaste(const VekBaseUnknown_var&) {
  const VekISpecObject_var feature = GetImpl(0);
  const VekListValVekBaseUnknown_var tables = ListTables();
  if (!tables.Size()) return S_OK;  // the index looks at all views
  PatternIndex drawing(feature->GetFather());
  for (const VekISpecObject_var table : tables) {
    VekIDftLinkableObject_var object;
    VekIPatternMappingTable_var(table)->GetDftLink(object.Receive());
    const VekISpecObject_var known = drawing.FindElsewhere(object);
    if (!known || VekFields(table).Has(kTagOfMarks) || !table->GetFather().IsEqual(feature)) continue;
    Replace(table, known);
    VekIDrwTechnoSpec_var(feature)->AttachTechnoSpec(known);
    VekDibProtectedServices::DeleteSpecAndConnection(table);
  }
  return S_OK;
}

// A table that is pasted without its view waits at the drawing until one needs it. One that the drawing
// refuses would stay for ever.
class VekPatternMappingTableForCCP : public VekIDrwElement {
  VEK_COMPONENT(VekPatternMappingTableForCCP)
 public:
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override {
    if (VekIHlrView_var(VekISpecObject_var(GetImpl(0))->GetFather())) return S_OK;
    VekISheet_var sheet = target;
    VekIDrwTechnoSpec_var drawing = sheet ? sheet->GetDrawing() : VekIDrawing_var(target);
    if (drawing && FAILED(drawing->AddTechnoSpec(GetImpl(0))))
      VekDibProtectedServices::DeleteSpecAndConnection(GetImpl(0));
    return S_OK;
  }
  HRESULT GetPointedElements(VekListValVekBaseUnknown_var&) override { return S_OK; }
};
VEK_EXTENSION(VekPatternMappingTableForCCP, VekDirectExtension, "PatternMappingTable")
VEK_ANSWERS(VekPatternMappingTableForCCP, VekIDrwElement)
