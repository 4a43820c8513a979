/*
 * Records where views stand on their sheet before a change and puts them back after it.
 * StorePositions and RestorePositions work with the positions of the frames; StorePictures and
 * RestorePictures work with the place of each view's origin, and correct the frame by as much as
 * that origin has moved. Both pairs share one list of places, so each restore has to follow its
 * own store, and a new store discards what the last one kept. The order of the list matters,
 * because moving a view takes along those positioned on it.
 */
#include "view_spec/position_keeper.h"

#include <unordered_set>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/visualisation/events.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwViewPosComputer, VekStandalone, VekNull)

VekDrwViewPosComputer::VekDrwViewPosComputer(const VekIHlrView_var& feature) : feature_(feature) {
  // Each step needs the one before: without a feature there is no view, and without a view no
  // sheet. The methods then find nothing to store.
  if (feature_) view_ = feature_->GetFather();
  if (view_) sheet_ = view_->GetSheet();
}

bool VekDrwViewPosComputer::KeepsPositions() const {
  VekIGenerativeSheet_var sheet = sheet_;
  int state = 1;
  // A state that cannot be read counts as 1, which keeps the positions.
  if (!sheet || FAILED(sheet->GetPositioningState(state)) || state == 1) return true;
  int imported = VekFields(feature_).GetInteger("PX1ToPX2Imported");
  return !Switch::DRW_GEN_DisablePos && (imported == 1 || imported == 3);
}

void VekDrwViewPosComputer::StorePositions(int force) {
  constexpr char kOnCreation[] = "OnCreation";
  // Cleared before any early return, so that a restore after it moves nothing.
  places_.clear();
  if (!sheet_ || !feature_) return;
  VekFields fields(feature_);
  // The mark goes before `force`, and is used up here: the next call stores as usual.
  if (fields.Has(kOnCreation)) {
    fields.Remove(kOnCreation);
    return;
  }
  if (!force && !KeepsPositions()) return;
  for (const VekIView_var& view : CollectViews()) {
    VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view);
    Place place{view, 0, 0, {}};
    if (!makeUp) {
      places_.clear();  // without one of them the others would be placed wrongly
      return;
    }
    makeUp->GetPosition(place.x, place.y);
    places_.push_back(place);
  }
}

void VekDrwViewPosComputer::RestorePositions() {
  for (const Place& place : places_)
    if (VekIDibViewMakeUp_var makeUp = VekFindViewMakeUp(place.view)) {
      // A place whose view has lost its frame since is passed over.
      makeUp->SetPosition(place.x, place.y);
      VekDibVisuEventsToolbox::DispatchModifyPositionMatrix(makeUp, 2);
    }
}

VekMathPoint2D VekDrwViewPosComputer::FindOrigin(const VekIView_var& view) {
  double x = 0, y = 0;
  VekDftGenCoordConvertor(view).ViewToSheet(0, 0, x, y);
  return {x, y};
}

// The view itself, and those that stand in line with it: no other one can move.
void VekDrwViewPosComputer::StorePictures() {
  places_.clear();
  // Keeps a view from being listed twice, and the search from running on when views refer to each
  // other in a ring.
  std::unordered_set<VekBaseUnknown*> known;
  const auto add = [&](const VekIView_var& view) {
    if (view && VekFindViewMakeUp(view) && known.insert(view->GetImpl(0)).second)
      places_.push_back({view, 0, 0, FindOrigin(view)});
  };
  add(view_);
  // The list grows while it is walked, which is why it goes by index and copies the view: an
  // append may move the entries. Views linked to this one are added only if it is their reference,
  // so each comes after the one that carries it.
  for (std::size_t i = 0; i < places_.size(); ++i) {
    const VekIView_var reference = places_[i].view;
    for (const VekIDftViewMakeUp_var makeUp : VekListLinkedByPosition(VekFindViewMakeUp(reference)))
      if (const VekIView_var view = makeUp ? makeUp->GetView() : VekIView_var();
          view && ReferenceView(view) == reference)
        add(view);
  }
}

// In this order, for a view takes along those that are positioned on it.
void VekDrwViewPosComputer::RestorePictures() {
  for (Place& place : places_) {
    // Measured only now, after the views before it have been moved. If the origin was at (100, 50)
    // and is at (104, 50), the move is (-4, 0), and a frame at x = 60 goes to 56.
    const VekMathVector2D move = place.origin - FindOrigin(place.view);
    const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(place.view);
    makeUp->GetPosition(place.x, place.y);
    place.x += move.GetX();
    place.y += move.GetY();
    makeUp->SetPosition(place.x, place.y);
  }
  // Sets the same positions again, this time with the events for the viewers.
  RestorePositions();
}

// ---- Which views, and in which order ----

VekIView_var VekDrwViewPosComputer::ReferenceView(const VekIView_var& view) {
  VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view), reference;
  if (!makeUp || FAILED(makeUp->GetPositionReference(reference.Receive(), nullptr)) || !reference)
    return nullptr;
  return reference->GetView();
}

// Those that others refer to come first, those that only refer to others last.
VekListValVekIView_var VekDrwViewPosComputer::CollectViews() const {
  constexpr int kFirstGenerated = 3;
  VekListValVekISpecObject_var features = sheet_->GetViews();
  VekListValVekIView_var views, referenced, roots, between, leaves;
  // The list counts from 1, so the first two views of the sheet are left out.
  for (int i = kFirstGenerated; i <= features.Size(); ++i) {
    VekIView_var view = features[i];
    if (!view) continue;
    views.Append(view);
    if (VekIView_var reference = ReferenceView(view); reference && !referenced.Locate(reference))
      referenced.Append(reference);
  }
  // If B stands on A and C on B, A is a root, B is between and C is a leaf. A view without either
  // link is dropped, unless it is the one being updated, which is added at the end.
  for (const VekIView_var& view : views) {
    bool isReferenced = referenced.Locate(view), refers = ReferenceView(view) != nullptr;
    if (isReferenced && refers)
      between.Append(view);
    else if (isReferenced)
      roots.Append(view);
    else if (refers)
      leaves.Append(view);
  }
  for (const VekIView_var& view : InDependencyOrder(between)) roots.Append(view);
  for (const VekIView_var& view : leaves) roots.Append(view);
  if (!roots.Locate(view_)) roots.Append(view_);
  return roots;
}

// Each pass takes the views whose reference is no longer waiting. It runs backwards, so that a
// removal does not shift those still to be visited. With B on A and C on B, the list B, C yields B
// in the first pass and C in the second.
VekListValVekIView_var VekDrwViewPosComputer::InDependencyOrder(VekListValVekIView_var views) {
  VekListValVekIView_var ordered;
  while (int before = views.Size()) {
    for (int i = views.Size(); i >= 1; --i)
      if (VekIView_var view = views[i]; !views.Locate(ReferenceView(view))) {
        ordered.Append(view);
        views.RemovePosition(i);
      }
    // A pass that took none would repeat for ever, so only progress leads to another.
    if (views.Size() < before) continue;
    for (const VekIView_var& view : views) ordered.Append(view);  // they refer to each other in a ring
    break;
  }
  return ordered;
}

void RefreshPosition(const VekIView_var& view) {
  const VekIDibViewMakeUp_var makeUp = view;
  const VekIDftViewMakeUp_var frame = VekFindViewMakeUp(view);
  if (!VekDrwMayShowModel(view->GetViewType()) || !makeUp || !frame) return;
  double x = 0, y = 0;
  if (SUCCEEDED(makeUp->GetPosition(x, y))) {
    // The detour makes it a change: (40, 20) goes to (50, 30) and back.
    makeUp->SetPosition(x + 10, y + 10);
    makeUp->SetPosition(x, y);
  }
  VekDibVisuEventsToolbox::DispatchModifyPositionMatrix(frame, 2);
}
