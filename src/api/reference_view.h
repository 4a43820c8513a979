// The view that another one is derived from: what it hands on, and where the other one has its place.
#pragma once

#include "operators/profile_sketch.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/profile_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"

struct ReferenceView {
  // Ends the edition of the view.
  explicit ReferenceView(VekIDftView* reference);

  // The place on the sheet that is in line with the view, and next to the wished one. The direction is one in
  // the view's own plane.
  VekMathPoint2D FindPlaceInLine(const VekMathPoint2D& wish, const VekMathVector2D& direction) const;
  // The other view shows the same objects.
  HRESULT HandOnLinks(const VekIDftView_var& other) const;
  // It has the same scale, and is turned on the sheet as far.
  HRESULT HandOnPlacement(const VekIDftView_var& other) const;
  // Gives another view the breaks, breakouts and 3D box of this one, as far as the mask of VekDrwTakenOver
  // says.
  HRESULT HandOnCuts(const VekIDftView_var& other, int mask) const;
  // The other view leaves out the same bands, when they run across it.
  HRESULT HandOnBreaks(const VekIDftView_var& other) const;
  // Shows where the other view was taken from.
  void Mark(const VekIGenerSpec_var& other, const VekDftGenViewProperties* properties) const;

  VekIView_var view;
  VekIGenerSpec_var parameters;
  VekMathPlane plane;
  VekIDftGenViewLinks_var links;  // without them nothing can be derived
  HRESULT answer = E_FAIL;        // for who asks for a view all the same
};

// Fails for what encloses nothing: an open profile, or a line there and back. Bodies cannot be cut along an
// outline that crosses itself, drawn lines can.
HRESULT CheckOutline(const VekISketch_var& profile, bool cutsBodies = true);

// The profile of a new view, drawn in a sketch on its reference view, or that of an operator. One that nobody
// took is deleted again: nobody would ever find it.
class NewProfile {
 public:
  NewProfile(const VekISheet_var& sheet, const ReferenceView& reference);
  explicit NewProfile(const VekISketch_var& sketch) : sketch_(sketch) {}
  // In the plane of the view that it changes.
  explicit NewProfile(const VekIView_var& view) : sketch_(CreateProfile(view)) {}
  NewProfile(const NewProfile&) = delete;
  ~NewProfile();

  HRESULT DrawLines(const VekListValVekMathPoint2D& points, bool closed);
  // Of what is clipped or opened. For diagnosis, Gen_Dbg_NoWeirdClip divides all coordinates.
  HRESULT DrawOutline(const VekListValVekMathPoint2D& corners);
  HRESULT DrawCircle(const VekMathPoint2D& center, double radius);
  // Ends the drawing; fails when it is no profile of that type.
  HRESULT Check(VekDftSectionProfileType type);

  operator VekISketch*() const { return sketch_; }
  // It stays, though nobody holds it.
  VekISketch_var Release() { return std::exchange(sketch_, nullptr); }

 private:
  VekISketch_var sketch_;
};
