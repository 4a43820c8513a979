// Changes views that exist: clips, breaks and opens them, gives them other sources, planes and settings.
#pragma once

#include "interfaces/view_creation.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"

// On the generation feature of a view. What answers E_NOTIMPL cannot be changed yet, and the view stays as it
// is.
class VekEDftGenViewModification : public VekIDftGenViewModification,
                                   public VekIDftIternalGenViewModification {
  VEK_COMPONENT(VekEDftGenViewModification)
 public:
  // ---- Settings and plane
  HRESULT SetGenerationProperties(VekDftGenViewProperties* properties, bool update) override;
  // Views that follow this one turn along. Each keeps its place on the sheet.
  HRESULT ChangeProjectionPlane(const VekMathPlane& plane, bool update, bool withAxisSystem) override;

  // ---- What it shows, and what users changed
  // Nothing changes when one of the objects cannot be shown, or they belong to different products.
  HRESULT ReplaceLinks(VekIUnknownListImpl* objects, bool update) override;
  // S_FALSE when the target shows the same already.
  HRESULT ChangeCreationOrigin(VekIDftView* target, bool update) override {
    bool associated = false;
    return ChangeCreationOrigin(&associated, target, update);
  }
  HRESULT ChangeCreationOrigin(bool* associated, VekIDftView* target, bool update) override;
  // In place of the target's own; both have to show the same product.
  HRESULT CopyGraphicOverloadsTo(VekIDftView* target, bool update) override;

  // ---- Clipping
  HRESULT ClipByPolygon(int kind, const VekListVal<VekMathPoint2D>& points, bool update) override;
  HRESULT ClipByCircle(int kind, const VekMathPoint2D& center, double radius, bool update) override;
  HRESULT ClipBySketch(int kind, VekISketch* profile, bool update) override;
  HRESULT RemoveClipping(bool update) override;

  // ---- Breaks
  HRESULT AddBreak(VekMathPoint2D& first, VekMathPoint2D& second, int direction, bool update,
                   bool unbrokenCoordinates) override;
  HRESULT RemoveBreakView(bool update) override;

  // ---- Breakouts and 3D box
  HRESULT AddBreakoutFromPolygon(const VekListVal<VekMathPoint2D>& points, const VekMathPlane& depth,
                                 bool update) override;
  HRESULT AddBreakoutFromSketch(VekISketch* profile, const VekMathVector& direction,
                                const VekMathPlane& depth, const VekMathPlane& reference,
                                bool update) override;
  HRESULT RemoveBreakouts(bool update) override;
  HRESULT CopyBreakoutsTo(VekIView* target, bool update) override;
  HRESULT SetBox3D(const VekMathPoint& corner, const VekMathVector& alongI, const VekMathVector& alongJ,
                   const VekMathVector& alongK, bool update) override;
  HRESULT SetBox3DClipping(int mode, int type) override;
  HRESULT CopyBox3DTo(VekIDftView* target, bool update) override;
  HRESULT RemoveBox3D() override;

 private:
  // The view of this feature. Null when it stands alone, and when the view was isolated: no change would
  // show.
  VekIDftView_var View();
};

// ---- How each change ends

// The view is computed again at once, or counts as out of date until its next update.
HRESULT MarkViewModified(const VekIDftView_var& view, bool update);
// The same after a change of the profile that clips or breaks the view. Where the user prevents automatic
// updates, the view shows itself simplified until then.
HRESULT MarkProfileModified(const VekIDftView_var& view, bool update);
// Tells who follows the operators of the view.
void TellOperatorsChanged(VekBaseUnknown* view);
