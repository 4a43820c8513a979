// Tables of patterns that no area of a view uses.
#include "check_clean/rules.h"
#include "links/navigation_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

// Patterns wait for their areas, which may be out of sight today. Asked through its interface, the table
// would write down who chose it.
static bool WaitsForItsArea(const VekISpecObject_var& table) {
  VekIDftLinkableObject_var place;
  VekIDftGenViewLinks_var links;
  if (!table->GetFather()) return false;
  VekIPatternMappingTable_var(table)->GetDftLink(place.Receive());
  if (const VekIHlrView_var view = table->GetFather()) view->GetViewLinks(links.Receive());
  return VekFields(table).GetInteger("PatternNotFromMaterial") > 0 ||
         VekDftGenNavigationServices::MayShowAgain(place, links);
}

int IsPatternTableUnused(const VekISpecObject_var& table) {
  const VekIPatternMappingTable_var patterns = table;
  if (!patterns || VekDftCleanToolbox::GetNbFeaturePointingElements(table) > 0) return 0;
  int count = 0;
  return patterns->GetNbPointingElements(&count) != S_OK && !WaitsForItsArea(table);
}

static Repair RemoveAlone(const VekISpecObject_var& table) {
  const LifeCycleObject_var life = table;
  if (!life) return E_FAIL;
  if (!life->IsNull()) life->remove(0);
  return S_OK;
}

// Views that share the table let it go first.
Repair DeletePatternTable(const VekISpecObject_var& table) {
  const VekISpecObject_var father = table->GetFather();
  if (!father) return RemoveAlone(table);
  const VekIDrwTechnoSpec_var holder = father;
  if (holder && SUCCEEDED(holder->ReleaseElement(table))) return RemoveAlone(table);
  Delete(table);
  return S_OK;
}
