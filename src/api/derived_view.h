// Makes a view that is there already a projection, section or detail of another one, or of the model seen
// from another side. Its place, its scale and the objects that it shows are the affair of whoever made it.
#pragma once

#include <functional>

#include "api/reference_view.h"

// What the kinds differ in; all else they have in common.
struct DerivedView {
  VekIDftView* reference;
  int mask;  // of VekDrwTakenOver: what this kind of view never takes over is left out
  int viewType;
  VekISketch* profile;  // drawn in the reference view
  // Gives the view the operator that makes it what it is, from the profile. A view that follows its profile
  // is turned until the first line of it runs level.
  std::function<HRESULT(const VekIGenerSpec_var& parameters, bool followsProfile)> createOperator;
  // It follows its profile whatever the user's settings say, and yet stands like its reference view.
  bool hasDepth = false;
};

DerivedView ProjectionOf(VekIDftView* reference, VekISketch* profile, const VekMathVector& direction,
                         int mask);

// What a VekDrwSectionKind means.
struct SectionMode {
  SectionMode(int kind)
      : kind(kind),
        isCut(kind == VekDrwOffsetSectionCut || kind == VekDrwAlignedSectionCut),
        isAligned(kind == VekDrwAlignedSection || kind == VekDrwAlignedSectionCut),
        isKnown(isCut || isAligned || kind == VekDrwOffsetSection) {}
  SectionMode(VekDftSectionProfileType profile, VekSectionType content)
      : SectionMode(FindKind(profile, content)) {}
  int GetViewType() const { return isCut ? VekDrwSectionCut : VekDrwSectionView; }
  VekDftSectionProfileType GetProfileType() const {
    return isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile;
  }
  int kind;
  bool isCut, isAligned, isKnown;

 private:
  static int FindKind(VekDftSectionProfileType profile, VekSectionType content) {
    const bool isCut = content == VekSectionFacesOnly;
    if (profile == VekAlignedSectionProfile) return isCut ? VekDrwAlignedSectionCut : VekDrwAlignedSection;
    return isCut ? VekDrwOffsetSectionCut : VekDrwOffsetSection;
  }
};
// `source`: what the profile was copied from, if it was.
DerivedView SectionOf(VekIDftView* reference, VekISketch* profile, const SectionMode& mode,
                      const VekMathVector& direction, int mask, bool hasDepth = false,
                      VekIDftLinkableObject* source = nullptr);

// False for numbers that are none of VekDrwDetailKind.
inline bool IsDetailKind(int number) {
  return number == VekDrwExactDetail || number == VekDrwQuickDetail;
}
DerivedView DetailOf(VekIDftView* reference, VekISketch* profile, int kind, bool hasStyle, int mask);

// With the orientation, settings and cuts of the reference view, which marks it. Of `properties` only those
// of the mark count.
HRESULT DeriveView(const VekIDftView_var& view, const ReferenceView& reference, const DerivedView& derived,
                   const VekDftGenViewProperties* properties = nullptr);

// Another side of the box around the model, as it is unfolded on the sheet: what the view there has to be. It
// takes over the rest by TakenOver::ApplyCreationOrientation and ReferenceView::HandOnCuts.
struct UnfoldedSide {
  // Called by the type of the view that shows it beside a front view.
  UnfoldedSide(int side, const ReferenceView& reference);
  int viewType;
  VekMathPlane plane;
};
