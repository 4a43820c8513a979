/*
 * Gives the operators of a view their names, and keeps the view and its marks in step with them.
 * Display name and alias look at the same attribute first, so for types that have both, a name set
 * through one is seen through the other. A build redraws the mark of a changed projection, a
 * removal puts the view out of date, and an operator that ends takes its marks along. Each class
 * is bound to its own list of feature types, and these lists differ.
 */
#include "operators/operator_feature.h"

#include "links/view_links_toolbox.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "view_spec/drawn_profile.h"

// Read and written by the display name and the alias alike; the two would drift apart if one of
// them used another attribute.
static constexpr char kOperatorName[] = "Name";

// ---- Names ----

VEK_EXTENSION(VekDrwOperatorSpecObjectExt, VekDataExtension, "Projection", "BrokenLines", "DrwBreakOut",
              "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekDrwOperatorSpecObjectExt, VekISpecObject)

VekUnicodeString VekDrwOperatorSpecObjectExt::GetDisplayName() {
  const VekUnicodeString given = VekFields(GetImpl(0)).GetString(kOperatorName);
  return given.IsEmpty() ? VekSpecObjectExt::GetDisplayName() : given;
}
void VekDrwOperatorSpecObjectExt::SetDisplayName(const VekUnicodeString& name) {
  // Written in both places: GetDisplayName reads the attribute first, and falls back on the
  // inherited name when that is empty.
  VekFields(GetImpl(0)).SetString(kOperatorName, name);
  VekSpecObjectExt::SetDisplayName(name);
}

int VekDrwOperatorSpecObjectExt::Build() {
  // An operator that is no projection gives a null handle here and goes straight to the inherited
  // build, as does a projection that has not changed. The callout view may be null, since
  // RebuildCallout then returns at once.
  if (VekIProjection_var projection = GetImpl(0); projection && HasChangedSinceDrawn(projection))
    RebuildCallout(VekISpecObject_var(projection), projection->GetCalloutView());
  return VekSpecObjectExt::Build();
}

class VekEDrwOperatorAlias : public VekEOsmAlias {
  VEK_COMPONENT(VekEDrwOperatorAlias, VekEOsmAlias)
 public:
  void SetAlias(const VekUnicodeString& alias) override {
    VekFields(GetImpl(0)).SetString(kOperatorName, alias);
    VekEOsmAlias::SetAlias(alias);
  }
  VekUnicodeString GetAlias() override;

 private:
  const char* FindLabel();
};
VEK_EXTENSION(VekEDrwOperatorAlias, VekDirectExtension, "Section", "Projection", "Detail", "QuickDetail",
              "BrokenLines", "DrwBreakOut", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDrwOperatorAlias, VekIAlias)

// What the user calls an operator whose type is named for more than this one does; null for all others.
const char* VekEDrwOperatorAlias::FindLabel() {
  VekISection_var section = GetImpl(0);
  // The result is a key for the message catalog, not the text that the user sees.
  if (section && section->GetType() != VekSectionAndBehind) return "SectionCut";
  VekIDetail_var detail = GetImpl(0);
  // Compared with S_OK, since another success code such as S_FALSE would pass a SUCCEEDED test as
  // well.
  if (!detail || detail->IsClipping() != S_OK) return nullptr;
  return VekISpecObject_var(detail)->GetType() == "Detail" ? "Clipping" : "QuickClipping";
}

VekUnicodeString VekEDrwOperatorAlias::GetAlias() {
  const VekUnicodeString given = VekFields(GetImpl(0)).GetString(kOperatorName);
  // A given name is returned as it is; labels go only into default aliases.
  if (!given.IsEmpty()) return given;
  VekUnicodeString alias = VekEOsmAlias::GetAlias();
  const char* label = FindLabel();
  // Only the text before the dot is replaced, so that the number stays: in "Detail.3" the dot is
  // at 6, characters 0 to 5 give way to the label, and ".3" follows it. An alias without a dot
  // gives a negative position and is left alone.
  const int number = alias.SearchSubString(".", 0, true);
  if (label && number >= 0)
    alias.ReplaceSubString(0, number, VekMsgCatalog::BuildMessage("DraftCatalogNLS", label));
  return alias;
}

// ---- Removal ----

class VekEDrwOperatorApplicativeRemove : public VekIDbiApplicativeRemove {
  VEK_COMPONENT(VekEDrwOperatorApplicativeRemove)
 public:
  // The view shows what the operator did until it is updated.
  HRESULT OnRemove(int flag) override {
    if (flag) return S_OK;
    VekISpecObject_var viewOperator = GetImpl(0);
    if (!VekAssert(viewOperator)) return E_UNEXPECTED;
    VekISpecObject_var father = viewOperator->GetFather();
    // Break lines lie one level deeper than other operators.
    if (father && viewOperator->IsSubTypeOf("BrokenLines")) father = father->GetFather();
    // An operator without a parent has no view to mark, which is no error; a parent that is not a
    // drafting view is one.
    if (!father) return S_OK;
    VekIDftView_var view = father;
    if (!VekAssert(view)) return E_UNEXPECTED;
    const auto generative = VekGetGenerated<VekIDftGenView>(view);
    // The tree is drawn again only if the view could be marked. The removal gets S_OK in either
    // case.
    if (generative && SUCCEEDED(MarkOutOfDate(generative)))
      VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDrwOperatorApplicativeRemove, VekCodeExtension, "Projection", "Section", "Detail",
              "QuickDetail", "BrokenLines", "DrwBreakOut", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDrwOperatorApplicativeRemove, VekIDbiApplicativeRemove)

// Views are deleted with their operators. The marks of these stand in other views, where their letters would
// stay, and lead nowhere.
class VekEDrwMarkedOperatorLifeCycle : public VekSpecLifeCycleObjectExt {
  VEK_COMPONENT(VekEDrwMarkedOperatorLifeCycle, VekSpecLifeCycleObjectExt)
 public:
  void remove(int mode) override {
    VekListValVekBaseUnknown_var marks;
    // The marks are found by their links to the operator, so they are collected before the
    // inherited remove ends it.
    VekISpecAttrAccess_var(GetImpl(0))->ListPointingObjects(VekIDrwCallout::ClassName(), marks);
    for (const VekISpecObject_var mark : marks)
      if (mark->GetFather()) VekDibProtectedServices::DeleteSpecAndConnection(mark);
    VekSpecLifeCycleObjectExt::remove(mode);
  }
};
VEK_EXTENSION(VekEDrwMarkedOperatorLifeCycle, VekCodeExtension, "Projection", "Section", "Detail")
VEK_ANSWERS(VekEDrwMarkedOperatorLifeCycle, LifeCycleObject)

// ---- Callouts ----

void RebuildCallout(const VekISpecObject_var& viewOperator, const VekIView_var& calloutView) {
  if (!calloutView) return;
  // Elements that are no callouts are passed over. The search stops at the first callout of this
  // operator, so one call builds one mark at most.
  for (const VekISpecObject_var& element : calloutView->GetCallouts())
    if (VekIDrwCallout_var callout = element; callout && callout->GetFeature() == viewOperator) {
      element->Build();
      return;
    }
}
