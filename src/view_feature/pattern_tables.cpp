/*
 * Removes pattern tables that have lost their users and maintains the list of objects that a view
 * feature uses. Tables are found in two ways: ListTables asks an owner for its technological
 * specifications, and ListUsedTables picks the tables out of the used list. The cleaning before an
 * update looks at the parent view's tables, the one after it at the feature's own. When a view
 * goes, tables are first handed to other holders and then deleted; isolation goes on to clear what
 * is left.
 */
#include "view_feature/pattern_tables.h"

#include "links/navigation_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "startup/traces.h"

static constexpr char kUsed[] = "Internally_used_objects";

static int CountUsers(const VekIPatternMappingTable_var& table) {
  int count = 0;
  // A count that cannot be had reads as 0, which both cleanings take as unused.
  return SUCCEEDED(table->GetNbPointingElements(&count)) ? count : 0;
}

static void Delete(const VekISpecObject_var& table, const char* reason) {
  // The name is read for the trace while the table still exists.
  if (Trace::GEN_DRW_PMT.IsActive())
    Trace::GEN_DRW_PMT.TraPutLN(reason + (" -----> SUPPRESSION DE " + table->GetDisplayName().ToStdString()));
  VekDibProtectedServices::DeleteSpecAndConnection(table);
}

// Mode 0 lists those of the owner, mode 2 those that came with imported elements.
static VekListValVekBaseUnknown_var ListTables(VekBaseUnknown* owner, int mode) {
  VekListValVekBaseUnknown_var tables;
  if (VekIDrwTechnoSpec_var specifications = owner)
    specifications->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), mode, tables);
  return tables;
}
static VekListValVekBaseUnknown_var ListUsedTables(VekBaseUnknown* viewFeature) {
  VekListValVekBaseUnknown_var tables;
  // The list may hold other objects than tables; those are passed over.
  for (const VekISpecObject_var& object : VekFields(viewFeature).GetFeatures(kUsed))
    if (VekIPatternMappingTable_var(object)) tables.Append(object);
  return tables;
}

// Patterns wait for parts that are out of sight today: all would look changed when they come back. That other
// views list a table, too, is no reason to keep it.
static bool IsNeeded(const VekIPatternMappingTable_var& table, const VekIHlrView_var& view) {
  VekListValVekBaseUnknown_var pointing;
  VekIDftLinkableObject_var place;
  VekIDftGenViewLinks_var links;
  table->GetDftLink(place.Receive());
  if (view) view->GetViewLinks(links.Receive());
  // Each of these alone keeps the table, also a failure to list its users: doubt counts as need.
  if (table->IsPatternNotFromMaterial() > 0 || VekDftGenNavigationServices::MayShowAgain(place, links) ||
      FAILED(VekISpecAttrAccess_var(table)->ListPointingObjects(VekBaseUnknown::ClassName(), pointing)))
    return true;
  // A user that is no technological specification counts at once. One that is counts only if its
  // own used list holds the table.
  return std::any_of(pointing.begin(), pointing.end(), [&](const VekBaseUnknown_var& user) {
    return !VekIDrwTechnoSpec_var(user) || ListUsedTables(user).Locate(table);
  });
}

void CleanPatternTablesBeforeUpdate(VekBaseUnknown* viewFeature) {
  VekISpecObject_var view = VekISpecObject_var(viewFeature)->GetFather();
  VekListValVekBaseUnknown_var tables = ListTables(view, 0);
  // Imported tables are looked at only when the view has none of its own.
  if (!tables.Size()) tables = ListTables(view, 2);
  for (const VekBaseUnknown_var& object : tables) {
    VekIPatternMappingTable_var table = object;
    table->MigrateImportedPart();
    // Tables made for something other than a material stay even with no users.
    if (!table->IsPatternNotFromMaterial() && CountUsers(table) == 0)
      Delete(object, "GEN_DRW_PMT : VekHlrView::CleanPMT");
  }
  // The feature's own tables are only migrated here; deleting them is left to the cleaning after
  // the update.
  for (const VekBaseUnknown_var& table : ListTables(viewFeature, 0))
    VekIPatternMappingTable_var(table)->MigrateImportedPart();
}

void CleanPatternTablesAfterUpdate(VekBaseUnknown* viewFeature) {
  constexpr char kReason[] = "GEN_DRW_RSLT : VekHlrView::CleanPMT";
  const VekListValVekBaseUnknown_var used = ListUsedTables(viewFeature);
  // Without a used list each table is judged by IsNeeded; with one, only the tables in that list
  // are considered.
  if (!used.Size()) {
    for (const VekBaseUnknown_var& table : ListTables(viewFeature, 0))
      if (!IsNeeded(table, viewFeature)) Delete(table, kReason);
    return;
  }
  VekISpecAttribute_var list = VekISpecObject_var(viewFeature)->GetAttribute(kUsed);
  for (const VekBaseUnknown_var& table : used) {
    // Going backwards keeps the positions still to be visited valid when an element is removed.
    // Positions start at 1.
    for (int position = list->GetListSize(); position >= 1; --position)
      if (table->IsEqual(list->GetSpecObject(position))) list->RemoveElement(position);
    // Counted after the entries are gone from the list. One remaining pointer does not keep the
    // table, two do.
    if (CountUsers(table) <= 1) Delete(table, kReason);
  }
}

// Else the areas there would lose their pattern, and what the user chose.
static void LeaveTablesToOtherViews(VekBaseUnknown* viewFeature) {
  for (const VekISpecObject_var table : ListTables(viewFeature, 0)) {
    // Only tables that this feature owns need a new owner.
    if (!table->GetFather().IsEqual(viewFeature)) continue;
    VekListValVekBaseUnknown_var holders;
    VekISpecAttrAccess_var(table)->ListPointingObjects(VekIDrwTechnoSpec::ClassName(), holders);
    if (!holders.Size()) continue;
    // The first holder inherits; the others go on pointing to the table.
    VekIDrwTechnoSpec_var heir = holders[1];
    heir->ReleaseElement(table);
    heir->AddTechnoSpec(table);
  }
}

void DeletePatternTables(VekBaseUnknown* viewFeature) {
  // Handing over has to come first, while the tables still have this view as their father.
  LeaveTablesToOtherViews(viewFeature);
  const VekListValVekBaseUnknown_var used = ListUsedTables(viewFeature);
  for (int i = used.Size(); i >= 1; --i) Delete(used[i], "GEN_DRW_PMT : VekHlrView::remove");
}

void GiveUpPatternTables(VekBaseUnknown* viewFeature) {
  DeletePatternTables(viewFeature);
  for (const VekISpecObject_var table : ListTables(viewFeature, 0))
    if (table->GetFather().IsEqual(viewFeature))
      Delete(table, "GEN_DRW_PMT : isolated");
    else
      VekIDrwTechnoSpec_var(viewFeature)->ReleaseElement(table);
}

HRESULT AddUsedObject(VekBaseUnknown* viewFeature, VekISpecObject* object, bool replaces) {
  if (!object) return E_INVALIDARG;
  VekISpecAttribute_var list = VekISpecObject_var(viewFeature)->GetAttribute(kUsed);
  if (!list) return E_UNEXPECTED;
  // The cleaning reads the used list, so it must run before the list is emptied.
  if (replaces) {
    CleanPatternTablesAfterUpdate(viewFeature);
    list->Unset();
  }
  // S_FALSE passes SUCCEEDED, so callers that must know whether the object was added have to
  // compare the result itself.
  for (int i = list->GetListSize(); i >= 1; --i)
    if (object->IsEqual(list->GetSpecObject(i))) return S_FALSE;
  return list->SetSpecObject(object);
}
