/*
 * Chooses and makes the pattern of a cut 3D object and keeps it in step with the object's
 * material. CreatePatternTable tries a copy of the material's pattern, then a hatching of the
 * standard that is still free, then plain lines, and stores the result in a new table.
 * FollowMaterial later renews such a table when its material has changed. Both work with the
 * caller's PatternIndex, which tells them what is free, so a pattern that is replaced has to be
 * given back and its successor entered.
 */
#include "early_items/shape_pattern.h"

#include <cmath>
#include <memory>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/events.h"
#include "view_spec/drafting_material.h"
#include "view_spec/hatching_choice.h"

static constexpr int kNoMaterial = 1;  // as stamp

// The first family of lines comes to lie at the angle, and the others keep their angle to it.
static void TurnTo(VekHatchingPattern& hatching, double degrees) {
  // Families at 45 and 135 degrees turned to 30 give 210 and 300 before the remainder, hence 30
  // and 120. The added 180 keeps the sum positive when a later family has a smaller angle than the
  // first: 135 and 45 turned to 30 give 30 and 120 as well.
  double first = 0;
  for (int i = 0; i < hatching.GetNbHatches(); ++i) {
    double offset, angle, pitch;
    int lineType, thickness;
    unsigned color;
    hatching.GetHatch(i, offset, angle, pitch, lineType, thickness, color);
    if (i == 0) first = angle;
    hatching.SetHatch(i, offset, std::fmod(angle - first + degrees + 180, 180), pitch, lineType, thickness,
                      color);
  }
}

// A copy, turned where another part has that hatching already.
static VekISpecObject_var CopyMaterialPattern(const VekISpecObject_var& source,
                                              const VekIContainer_var& container, PatternIndex& index) {
  VekIDrwHatchingPattern_var ofMaterial = source;
  // An angle of 0 stands for no turning: a pattern that is no hatching, or one whose angle is cut
  // down to 0, is copied as it is. Other angles count in whole degrees, so 45.7 is looked up as
  // 45.
  const double angle = ofMaterial ? std::trunc(ofMaterial->GetAngle()) : 0;
  const double free = angle != 0 ? std::trunc(index.FindFreeAngle(angle)) : 0;
  const VekISpecObject_var copy = InstanciateForCopy(source, "", container, VekISpecObject::ClassName());
  VekIDrwHatchingPattern_var hatching = copy;
  const std::unique_ptr<VekPatternVisu> description(hatching ? hatching->GetDescription() : nullptr);
  // The turning happens in a description apart from the copy, so it takes effect only once it is
  // written back with SetFromDescription.
  if (auto* lines = dynamic_cast<VekHatchingPattern*>(description.get()); lines && angle != 0) {
    TurnTo(*lines, free);
    VekIDrwPattern_var(copy)->SetFromDescription(lines);
  }
  return copy;
}

static VekIDrwFactory_var FactoryOf(const VekIView_var& view) {
  return VekISpecObject_var(view)->GetFeatContainer();
}

static VekISpecObject_var CreateStandardPattern(const VekIView_var& view, PatternIndex& index) {
  const PatternIndex::Hatching next = index.FindFree();
  VekPatternVisu* description = nullptr;
  // An empty name means that the index has no hatching of the standard left. The caller then falls
  // back on plain lines.
  if (next.name.IsEmpty() || FAILED(VekDftPatternToolBox::GetStdPattern(next.name, view, description)))
    return nullptr;
  const std::unique_ptr<VekPatternVisu> owned(description);
  // Descriptions of another kind have no line families and are used unturned.
  if (auto* lines = dynamic_cast<VekHatchingPattern*>(description)) TurnTo(*lines, next.angle);
  return VekDftPatternToolBox::CreatePatternFromPatternVisu(description, FactoryOf(view));
}

// Needs a container that also answers as a pattern factory. The new pattern belongs to no table
// yet; the caller has to give it to one.
VekIDrwPattern_var CreatePlainHatching(const VekIContainer_var& container, double degrees) {
  VekIDrwFactory_var factory = container;
  VekIDrwHatchingPattern_var hatching;
  if (!factory ||
      FAILED(factory->CreatePattern(VekHatching, VekIDrwHatchingPattern::ClassId(), hatching.ReceiveAny())))
    return nullptr;
  hatching->SetOffset(0);
  hatching->SetAngle(degrees);
  hatching->SetPitch(2);
  hatching->SetLineType(1);
  hatching->SetThickness(1);
  hatching->SetColor(0);
  return hatching;
}

// Null when the standard does not ask for it, or the object's material has none. Answers its stamp, too.
static VekISpecObject_var CreatePatternOfMaterial(VekIDftLinkableObject* object, const VekIView_var& view,
                                                  PatternIndex& index, int& stamp) {
  if (!VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(view)) return nullptr;
  try {
    // Without a source the stamp is not touched, so the caller keeps the kNoMaterial that it
    // started with.
    const VekISpecObject_var source = FindMaterialPattern(object);
    if (!source) return nullptr;
    stamp = source->GetUpdateStamp();
    return CopyMaterialPattern(source, VekISpecObject_var(view)->GetFeatContainer(), index);
  } catch (const VekErrorPtr<VekError>&) {
    return nullptr;  // the standard's will do
  }
}

VekIPatternMappingTable_var CreatePatternTable(VekIDftLinkableObject* object, const VekIView_var& view,
                                               PatternIndex& index) {
  const VekIDrwFactory_var factory = FactoryOf(view);
  if (!factory) return nullptr;
  int stamp = kNoMaterial;
  VekISpecObject_var pattern = CreatePatternOfMaterial(object, view, index, stamp);
  if (!pattern) pattern = CreateStandardPattern(view, index);
  if (!pattern) pattern = CreatePlainHatching(FactoryOf(view), index.FindFree().angle);

  VekIPatternMappingTable_var table;
  if (FAILED(factory->CreatePatternMappingTable(VekIPatternMappingTable::ClassId(), table.ReceiveAny())))
    return nullptr;
  // Propagate lists the tables of a view through this same interface, so a table that was not
  // added here would not be reached from other views.
  if (const auto holder = VekGetGenerated<VekIDrwTechnoSpec>(view)) holder->AddTechnoSpec(table);
  table->SetDftLink(object);
  table->SetPattern(pattern);
  table->SetMaterStamp(stamp);
  table->SetPatternNotFromMaterial(-1);  // nobody chose it, but it stays while the view is computed anew
  // Entered once it is complete, so that a later area of the same object can find it and share it
  // instead of making another.
  index.Add(table);
  return table;
}

void FollowMaterial(VekIPatternMappingTable& table, const VekIView_var& view, PatternIndex& index) {
  constexpr int kMaterialChanged = 0;
  // Does the work at the first look at a table only; further areas that share it pass by. Where
  // the standard does not take patterns from materials, nothing is changed.
  if (!index.IsFirstLookAt(table) || !VekDftGenPatternsToolbox::GetMaterialModeInUsedStandard(view)) return;
  // What had no material may have got one since.
  const bool isOfStandard = table.GetMaterStamp() == kNoMaterial && table.IsPatternNotFromMaterial() <= 0;
  // Goes on for a table without material that nobody chose a pattern for, whose mark is 0 or less
  // as with the -1 of a new table, and for one whose material has changed.
  if (!isOfStandard && table.IsPatternUpToDate() != kMaterialChanged) return;
  VekIDftLinkableObject_var object;
  table.GetDftLink(object.Receive());
  // Given back before the search, so that the table's own hatching counts as free and its angle
  // can be used again.
  index.GiveBack(table.GetPattern());
  int stamp = kNoMaterial;
  if (const VekISpecObject_var pattern = CreatePatternOfMaterial(object, view, index, stamp)) {
    table.SetPattern(pattern);
    table.SetMaterStamp(stamp);
  }
  // Enters whatever the table holds now. If the material gave no pattern that is the old one,
  // which would otherwise remain listed as free.
  index.Use(table.GetPattern());
}

// Starts from the table and asks who points at it, so no list of areas has to be kept up to date.
void VekRedrawAreas(const VekISpecObject_var& table) {
  VekListValVekBaseUnknown_var areas;
  VekISpecAttrAccess_var(table)->ListPointingObjects(VekIDrawShape::ClassName(), areas);
  for (const VekBaseUnknown_var& area : areas) VekDibVisuEventsToolbox::DispatchModify(area);
}
