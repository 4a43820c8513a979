// What all computers of a view share: the view that they work for, and how lines are to look.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"

struct HlrBodyInput;

// Of one kind of lines. Line types and thicknesses are indexes of the drafting standard.
struct LineDressup {
  int lineType, thickness;
  int color[3] = {0, 0, 0};
  bool visible = true;
};

// As the style of a view says, or the user's settings.
struct ViewDressup {
  bool usesStyle = false;
  LineDressup vivid{1, 2}, hidden{2, 1}, wavy{1, 1};
  LineDressup section{4, 1}, skinSection{1, 2}, solidSection{1, 2};
  LineDressup detail{4, 1}, breakout{0, 1}, clipping3D{0, 1};
  // Which properties come from 3D, and not from the view.
  bool uses3DColors = false, inheritsSolidColor = false;
  bool inheritsSolidThickness = false, inheritsSolidLineType = false;
  bool inheritsWireColor = false, inheritsWireThickness = false, inheritsWireLineType = false;
  bool drawsPartialSectionEdgesWavy = false;
};

class VekDrwComputer : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwComputer)
 protected:
  VekDrwComputer() = default;

  // Binds the computer to a view, instead of any other before. E_FAIL when something of the view is missing.
  HRESULT Init(VekBaseUnknown* view, const ViewRequest& request);
  // From the view's style, or from the user's settings when it follows none. What is said nowhere stays.
  HRESULT ReadDressup(bool mayFollowStyle = true);
  // Raster views and pictures that are older than their styles never do.
  bool MayRasterFollowStyle() const;

  VekIView_var view_;
  VekIHlrView_var feature_;
  VekIDrwHLREltFactory_var factory_;
  VekIGenerSpec_var parameters_;
  ViewRequest request_;
  ViewDressup dressup_;

 private:
  HRESULT ReadDressupFromStyle();
  HRESULT ReadDressupFromSettings();
};

// One that draws lines, whichever way it finds them. It serves one computation of one view: it takes all that
// the view shows, computes, and cleans up.
class VekDrwLineComputer : public VekDrwComputer {
  VEK_COMPONENT(VekDrwLineComputer, VekDrwComputer)
 public:
  // Takes the body or the representation of the record, whichever it can compute. S_OK also for a record that
  // has no edges.
  virtual HRESULT Add(const HlrBodyInput& input) = 0;
  // Of a body that is not drawn itself, what its source marked.
  virtual void AddUndrawn(const HlrBodyInput&) {}
  // Makes the items. Throws a view error when that fails; the items made before stay.
  virtual void Compute() = 0;
  virtual HRESULT Clean() = 0;
};
