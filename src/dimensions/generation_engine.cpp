#include "dimensions/generation_engine.h"

#include "dimensions/best_view.h"
#include "dimensions/dimension_services.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "startup/drafting_settings.h"

VEK_EXTENSION(VekGenDimStorage, VekStandalone)
VEK_ANSWERS(VekGenDimStorage, VekIGenDimStorage)

// ---- What it is made for ----

void VekGenDimStorage::SetAssociatedSpec(VekBaseUnknown_var object) {
  object_.Set(object);
  stamp_ = object_.ReadStamp();
}
void VekGenDimStorage::SetListOfPreferentialViews(Objects views) {
  preferredViews_ = views;
  if (preferredViews_.Size()) ScanViews();
}
void VekGenDimStorage::SetListOfPreferentialFeatures(Features features) {
  preferredFeatures_ = features;
  prefersFeatures_ = true;
}

void VekGenDimStorage::GetCell(VekGenDimCell& cell, const VekIDimCst_var& constraint, int& index,
                               const VekIView_var& view) const {
  if (!index) index = found_.constraintPositions.Find(constraint);
  const int column = found_.viewPositions.Find(view);
  if (index > 0 && index <= found_.constraints.Size() && column) cell = found_.cells.At(index, column);
}

void VekGenDimStorage::ComputeBestView(const VekIDimCst_var& constraint, int& index, VekIView_var& best,
                                       VekIView_var& alternative) const {
  if (!constraint) return;
  if (!index) index = found_.constraintPositions.Find(constraint);
  const ViewChoice choice = ChooseBestView(found_, constraint, options_.withoutItems);
  best = choice.best;
  alternative = choice.alternative;
}

// ---- Scans ----

SheetFindings& VekGenDimStorage::ShareFindings() {
  if (shared_) return *shared_;
  own_ = std::make_unique<SheetFindings>();
  return *own_;
}

void VekGenDimStorage::ScanViews() {
  found_.SetViews(ListViewsShowing(sheet_, preferredViews_, object_));
}

void VekGenDimStorage::InitGenDim() {
  current_ = 0;
  ScanViews();
  found_.features = found_.views.Size() ? ScanFeatures(object_) : ScannedFeatures();
  found_.SetConstraints(ScanConstraints(object_, found_.features, options_));
  flags_ = VekRawCollint();
  for (int i = 0; i < found_.constraints.Size(); ++i) flags_.Append(1);
  isScanned_ = true;
}

// ---- All at once ----

static constexpr int kForced = 1;

void VekGenDimStorage::Update() {
  current_ = 0;
  const int stamp = object_.ReadStamp();
  if (stamp != stamp_) isScanned_ = false;
  stamp_ = stamp;
  if (!isScanned_) InitGenDim();
  if (!found_.views.Size() || object_.kind == DimensionedObject::kNone) return;
  SheetFindings& findings = ShareFindings();
  ExistingDimensions& existing = findings.existing;
  CleanUp(existing);
  const auto hasDimension = [&](const VekIDimCst_var& constraint) {
    return static_cast<bool>(existing.Find(constraint, [](const VekIView_var&) { return true; }));
  };
  found_.FillCells(object_,
                   {prefersFeatures_ ? preferredFeatures_ : found_.features.active, flags_, hasDimension},
                   findings.searched);
  HandOverRepeated(existing);
  if (!isStepByStep_) GenerateAll(existing);
  if (!shared_) LayOut();
  preferredViews_ = Objects();
  prefersFeatures_ = false;
}

// Whoever runs several engines does it once, after the last.
void VekGenDimStorage::LayOut() const {
  for (const VekIView_var view : found_.views) VekLayOutDimensions(view);
}

// Dimensions leave the views whose constraint is gone or deactivated. Those that measure nothing now wait
// there.
void VekGenDimStorage::CleanUp(ExistingDimensions& existing) const {
  for (const VekIView_var view : found_.views) existing.AddView(view, true);
  if (!shared_) AddOtherViews(existing, preferredViews_.Size() > 0);  // else it was done for all engines
  for (const VekIDimCst_var constraint : found_.deactivated)
    if (const VekIDrwDrwDimMdl_var known = FindKnown(existing, constraint)) {
      const VekIDimCst_var substitute = known->GetSubstitute();
      HandOver(constraint, found_.constraintPositions.Find(substitute) ? substitute : nullptr, existing);
    }
  for (const VekIDimCst_var constraint : found_.unmeasured)
    if (const VekIDrwDimDimension_var known = FindKnown(existing, constraint)) known->PutOutOfSight();
}

void VekGenDimStorage::HandOver(const VekIDimCst_var& constraint, const VekIDimCst_var& successor,
                                ExistingDimensions& existing) const {
  existing.HandOver(constraint, successor, [&](const VekIView_var& view) {
    return preferredViews_.Size() > 0 || found_.viewPositions.Find(view);
  });
}

// A size that another constraint tells now may have a dimension from before.
void VekGenDimStorage::HandOverRepeated(ExistingDimensions& existing) const {
  for (const VekIDimCst_var teller : found_.constraints) {
    for (const VekIDimCst_var constraint : found_.ListRepeated(teller)) {
      const VekIDrwDimDimension_var known = FindKnown(existing, constraint);
      if (known && known->GetStatus() != kForced) HandOver(constraint, teller, existing);
    }
    if (const VekIDrwDimDimension_var known = FindKnown(existing, teller)) KeepSubstitute(known, teller);
  }
}

void VekGenDimStorage::KeepSubstitute(const VekIDrwDimDimension_var& dimension,
                                      const VekIDimCst_var& constraint) const {
  const Objects repeated = found_.ListRepeated(constraint);
  if (const VekIDrwDrwDimMdl_var model = dimension)
    model->SetSubstitute(repeated.Size() ? VekIDimCst_var(repeated[1]) : VekIDimCst_var());
}

void VekGenDimStorage::AddOtherViews(ExistingDimensions& existing, bool everywhere) const {
  for (const VekIView_var view : sheet_ ? sheet_->GetViews() : Features())
    if (everywhere || !IsLocked(view)) existing.AddView(view, everywhere);
}

static VekIDrwPropTBManager_var FindToolbar() {
  const VekIDrwPropTBManager_var toolbar = VekBaseUnknown_var(VekFrmEditor::GetCurrentEditor());
  return toolbar && toolbar->IsActive() ? toolbar : VekIDrwPropTBManager_var();
}

// They get the properties that are set there now, one kind after the other.
static void GiveProperties(const std::vector<std::pair<VekDrwDimType, VekIDrwDimDimension_var>>& made) {
  const VekIDrwPropTBManager_var toolbar = FindToolbar();
  if (!toolbar) {
    for (const auto& [kind, dimension] : made)
      if (const VekIDrwProperties_var properties = dimension) properties->ApplyDefaults(0);
    return;
  }
  for (const char* type :
       {"DistanceLengthDimension", "AngleDimension", "RadiusDimension", "DiameterDimension"}) {
    bool isAnnounced = false;
    for (const auto& [kind, dimension] : made) {
      if (ListToolbarTypes(kind == VekDimChamfer ? VekDimLength : kind)[1] != type) continue;
      if (!isAnnounced) toolbar->SetTypes({type}, "", true);
      isAnnounced = true;
      toolbar->Apply(dimension->GetImpl(0), 0, 0);
      toolbar->Apply(dimension->GetImpl(0), 1, 0);
    }
  }
}

// One that its view does not show any more is taken over from there.
VekIDrwDimDimension_var VekGenDimStorage::FindKnown(const ExistingDimensions& existing,
                                                    const VekIDimCst_var& constraint) const {
  const auto isOwn = [&](const VekIView_var& view) { return found_.viewPositions.Find(view) != 0; };
  const VekIDrwDimDimension_var own = existing.Find(constraint, isOwn);
  if (own && !preferredViews_.Size()) return own;
  const VekIDrwDimDimension_var elsewhere =
      existing.Find(constraint, [&](const VekIView_var& view) { return !isOwn(view); });
  return elsewhere && (preferredViews_.Size() || !elsewhere->IsInSight()) ? elsewhere : own;
}

void VekGenDimStorage::GenerateAll(ExistingDimensions& existing) {
  std::vector<std::pair<VekDrwDimType, VekIDrwDimDimension_var>> all;
  for (int position = 1; position <= found_.constraints.Size(); ++position) {
    const VekIDimCst_var constraint = GetConstraint(position);
    const VekIDrwDimDimension_var known = FindKnown(existing, constraint);
    if (known && known->GetStatus() == kForced) continue;
    const VekIView_var best = ChooseBestView(found_, constraint, options_.withoutItems).best;
    if (!best) {
      if (known) known->PutOutOfSight();
      continue;
    }
    if (known) {
      Reuse(known, best);
      continue;
    }
    statusText_.Append("Creation of Dimension : ");
    if (const Made made = Generate(position, best, nullptr, 1); made.dimension)
      all.emplace_back(made.kind, made.dimension);
  }
  GiveProperties(all);
}

VekGenDimStorage::Made VekGenDimStorage::Generate(int position, const VekIView_var& view,
                                                  const VekIDrwPropTBManager_var& toolbar, int toolbarFlag) {
  const VekIDimCst_var constraint = GetConstraint(position);
  VekGenDimCell cell;
  GetCell(cell, constraint, position, view);
  Made made{nullptr, cell.kind};
  VekGenDimServices::GenerateDimension(made.dimension, this, constraint, position, view, cell.feature,
                                       toolbar, toolbarFlag);
  KeepSubstitute(made.dimension, constraint);
  return made;
}

// A view that was turned, or whose part was, may not show it any more. One that was cut may lack an end.
bool VekGenDimStorage::IsShown(const VekIDrwDimDimension_var& dimension, const VekIView_var& best) const {
  const VekIView_var view = VekIDrwEltInView_var(dimension)->GetView();
  const VekIDimCst_var constraint = dimension->GetConstraint();
  const VekGenDimCell* cell = view ? found_.FindCell(constraint, view) : nullptr;
  if (!dimension->IsInSight() || !cell) return dimension->IsInSight();
  const VekGenDimCell* better = found_.FindCell(constraint, best);
  return cell->state != VekDimHidden && (!IsCut(view) || (cell->CountDrawn() >= better->CountDrawn() &&
                                                          (!cell->endsAtNothing || better->endsAtNothing)));
}

bool VekGenDimStorage::Reuse(const VekIDrwDimDimension_var& dimension, const VekIView_var& best) {
  const VekIView_var now = VekIDrwEltInView_var(dimension)->GetView();
  const VekIDrwDrwDimMdl_var model = dimension;
  const bool wasOutOfSight = !dimension->IsInSight();
  if (options_.designTolerances) CopyTolerance(*dimension, dimension->GetConstraint(), sheet_, 1);
  // The same part may be seen in another place of the product.
  if (model && wasOutOfSight) model->ChangePlace(object_.instance);
  const VekUnicodeString name = VekISpecObject_var(dimension)->GetDisplayName();
  const bool moves = now && (!IsShown(dimension, best) || ReadDraftingSetting("GenDimAutoTrans", 0));
  statusDimension_ = dimension;
  if (!moves || now->IsEqual(best)) {
    statusText_.Append("Constraint Already represented by Dimension : ");
    statusText_.Append(name);
    return wasOutOfSight;
  }
  if (model) model->ChangeView(VekIDftView_var(best));
  for (const VekUnicodeString& part :
       {VekUnicodeString("Transfert of Dimension : "), name, VekUnicodeString(" in view : "),
        VekISpecObject_var(best)->GetDisplayName()})
    statusText_.Append(part);
  return true;
}

// ---- Size by size ----

void VekGenDimStorage::NextIteration(int& finished) {
  finished = 0;
  statusDimension_ = nullptr;
  statusText_ = " ";
  ExistingDimensions existing;
  for (const VekIView_var view : found_.views) existing.AddView(view, false);
  AddOtherViews(existing, false);
  while (current_ < found_.constraints.Size()) {
    const VekIDimCst_var constraint = GetConstraint(++current_);
    const VekIDrwDimDimension_var known = FindKnown(existing, constraint);
    if (known && known->GetStatus() == kForced) {
      statusText_.Append("Forced Dimension : ");
      statusText_.Append(VekISpecObject_var(known)->GetDisplayName());
      statusDimension_ = known;
      return;
    }
    const VekIView_var best = ChooseBestView(found_, constraint, options_.withoutItems).best;
    if (!best) continue;
    if (known) {
      const VekIView_var before = VekIDrwEltInView_var(known)->GetView();
      if (!Reuse(known, best)) return;
      VekLayOutDimensions(before);
    } else {
      const VekIDrwPropTBManager_var toolbar = FindToolbar();
      statusText_.Append("Creation of Dimension : ");
      statusDimension_ = Generate(current_, best, toolbar, toolbar ? 0 : 1).dimension;
      if (statusDimension_) statusText_.Append(VekISpecObject_var(statusDimension_)->GetDisplayName());
    }
    VekLayOutDimensions(best);
    return;
  }
  finished = 1;
}
