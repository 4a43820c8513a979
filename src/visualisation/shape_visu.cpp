// The representations of generated areas: their contours, filled with the pattern of the 3D object that was
// cut.
#include <numeric>

#include "platform/drafting/annotation_context.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/images/images.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/objects.h"
#include "visualisation/area_outline.h"

// Under these names hosts know what fills an area.
#define PLENDOR_PATTERN_REP(Class, Base) \
  class Class : public Base {            \
    VEK_COMPONENT(Class, Base)           \
   public:                               \
    using Base::Base;                    \
  };                                     \
  VEK_EXTENSION(Class, VekStandalone, VekNull)

PLENDOR_PATTERN_REP(VekDrwHatchingRep, Vek2DHatchingRep)
PLENDOR_PATTERN_REP(VekDrwDottingRep, Vek2DDottingRep)
PLENDOR_PATTERN_REP(VekDrwColoringRep, Vek2DColoringRep)
PLENDOR_PATTERN_REP(VekDrwShapeRep, Vek2DShapeRep)

namespace {

constexpr int kAreaPriority = 11, kImagePriority = 1;

// How the view lies on its sheet. Patterns have one size and direction there, whatever the view's.
struct Presentation {
  // These values stay when the view has no presentation to ask, and patterns are then drawn as
  // they are described.
  double scale = 1, degrees = 0;

  explicit Presentation(const VekIDftView_var& view) {
    const auto element = VekGetGenerated<VekIAnnEltInContext>(view);
    VekIAnn2DPresentationContext_var context;
    double second = 0, radians = 0;
    if (!element || FAILED(element->Get2DPresentationContext(context.Receive()))) return;
    context->GetScale(scale, second);
    if (SUCCEEDED(context->GetAngle(radians))) degrees = radians * 180 / VekPI;
  }
};

// The loops of one area, and what holds for every pattern in them.
class Filling {
 public:
  // The outline is worked out once here, and the pattern methods all draw the same loops.
  Filling(VekIDrawShape& shape, const VekIView_var& view)
      : view_(view), presentation_(view), outline_(shape, view) {}
  void SetAlignment(int alignment) { alignment_ = alignment; }

  // One representation for each direction of lines, all over the same loops and gathered in one
  // bag.
  VekRep* Hatch(const VekHatchingPattern& pattern) const {
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    for (int i = 0; i < pattern.GetNbHatches(); ++i) {
      double offset, angle, pitch;
      int lineType, thickness;
      unsigned color;
      pattern.GetHatch(i, offset, angle, pitch, lineType, thickness, color);
      // Only the last of them is marked, so a pattern of one hatch is marked at once.
      const bool isLast = i + 1 == pattern.GetNbHatches();
      // The view will turn and scale what is drawn in it, so both are taken out beforehand. In a
      // view turned by 30 degrees at scale 0.5, an angle of 45 is given as 15 and a pitch of 4 as
      // 8, which come out as 45 and 4 on the sheet.
      bag->AddChild(new VekDrwHatchingRep(Loops(), outline_.counts.data(), outline_.xy,
                                          LinesOf(color, lineType, thickness), isLast,
                                          angle - presentation_.degrees, pitch / presentation_.scale,
                                          offset / presentation_.scale, 1, alignment_, view_));
    }
    return bag;
  }

  VekRep* Dot(const VekDottingPattern& pattern) const {
    double pitch;
    int dots, shifted;
    unsigned color;
    pattern.GetDotting(pitch, dots, color, shifted);
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    // Dots have no angle of their own, so only the turn of the view is taken back.
    bag->AddChild(new VekDrwDottingRep(Loops(), outline_.counts.data(), outline_.xy, AttributesOf(color),
                                       -presentation_.degrees, pitch / presentation_.scale, dots));
    return bag;
  }

  VekRep* Color(const VekColoringPattern& pattern) const {
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    // The lowest byte is filled to make the colour opaque: 0x33669900 becomes 0x336699FF.
    bag->AddChild(new VekDrwColoringRep(Loops(), outline_.counts.data(), outline_.xy,
                                        AttributesOf(pattern.GetColor()), 0, pattern.GetColor() | 0xFF));
    return bag;
  }

  // One of the standard's. Whole degrees are all that it is drawn at.
  VekRep* HatchByName(const VekPatternVisu& pattern) {
    double angle, length;
    int lineType, thickness;
    unsigned color;
    pattern.GetNamedHatching(angle, length, lineType, thickness, color);
    // A single loop without points has nothing to fill, and the area gets no representation.
    if (outline_.counts == std::vector{0}) return nullptr;
    // Empty loops hold no coordinates, so dropping their counts leaves the others matched to their
    // points. It changes the outline, which is why this method is not const.
    std::erase(outline_.counts, 0);
    // The name tells the pattern, so pitch and offset are 0 and its length carries the size. The
    // angle loses its fraction towards zero: 45 in a view turned by 0.5 gives 44.5 and is drawn at
    // 44.
    return new VekDrwHatchingRep(Loops(), outline_.counts.data(), outline_.xy,
                                 LinesOf(color, lineType, thickness), 1,
                                 std::trunc(angle - presentation_.degrees), 0, 0, 1, 0, view_,
                                 pattern.GetName(), length / presentation_.scale);
  }

  VekRep* FillWithImage(VekBaseUnknown& shape, const VekIDrwPattern_var& pattern) const {
    constexpr int kImagesFollowTheScale = 6213000;
    constexpr char kMaterial[] = "DraftingMaterial";
    const auto versioned = VekGetGenerated<VekIDftGenVersion>(view_);
    int version = 0;
    if (!VekAssert(versioned)) return nullptr;
    versioned->GetGenVersion(&version);
    VekIDrwMotifPattern_var motif = pattern;
    // Views generated before that version get their image at scale 1 whatever their own scale, so
    // they keep their look.
    const VekPixelImage_var image =
        motif ? motif->GetImage(version >= kImagesFollowTheScale ? presentation_.scale : 1) : nullptr;
    VekIGraphicMaterial_var material = &shape;
    // The former image is taken off under the same name before the new one is set. Without a new
    // image the material stays untouched.
    if (material && image) {
      material->Remove(kMaterial, 0);
      material->SetImage(image, 1, kMaterial);
    }
    // The coordinates carry no length of their own, so it is added up from the loops: counts of 4
    // and 3 are 7 points and 14 numbers. The copy is needed because the representation takes
    // floats.
    const std::vector<float> single(
        outline_.xy, outline_.xy + 2 * std::accumulate(outline_.counts.begin(), outline_.counts.end(), 0));
    Vek2DPerforatedPolygonRep* rep =
        Vek2DPerforatedPolygonRep::CreateRep(single.data(), outline_.counts.data(), Loops());
    VekGraphicAttributeSet attributes;
    // Images get a priority of 1, where all other fillings of an area get 11.
    VekDibVisuToolbox::SetVisualPriority(attributes, kImagePriority);
    rep->SetGraphicAttributeSet(attributes);
    if (image) rep->SetGraphicMaterial(image);
    return rep;
  }

  // For a filling of none of the known kinds: the contours alone, in colour 0, which is black.
  VekRep* Leave() const {
    return new VekDrwShapeRep(Loops(), outline_.counts.data(), outline_.xy, AttributesOf(0));
  }

 private:
  int Loops() const { return static_cast<int>(outline_.counts.size()); }
  // Colours hold red in the highest byte, then green and blue: 0xFF8000FF gives 255, 128, 0. The
  // lowest byte is not used here.
  VekGraphicAttributeSet AttributesOf(unsigned color) const {
    VekGraphicAttributeSet attributes;
    attributes.SetColor(color >> 24, color >> 16 & 255, color >> 8 & 255);
    VekDibVisuToolbox::SetVisualPriority(attributes, kAreaPriority);
    return attributes;
  }
  VekGraphicAttributeSet LinesOf(unsigned color, int lineType, int thickness) const {
    VekGraphicAttributeSet attributes = AttributesOf(color);
    attributes.SetLineType(lineType);
    attributes.SetThickness(thickness);
    return attributes;
  }

  VekIView_var view_;
  Presentation presentation_;
  AreaOutline outline_;
  int alignment_ = 0;  // a setting of the user
};

}  // namespace

// Finds out what fills an area and lets Filling draw it. The object keeps nothing between calls,
// so each BuildRep reads shape, view and settings anew.
class VekDrawShapeVisu : public VekExtIVisu {
  VEK_COMPONENT(VekDrawShapeVisu, VekExtIVisu)
 public:
  VekRep* BuildRep() override;

 private:
  int FindAlignment();
};
VEK_EXTENSION(VekDrawShapeVisu, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekDrawShapeVisu, VekI2DGeoVisu)

VekRep* VekDrawShapeVisu::BuildRep() {
  VekIDrawShape_var shape = GetImpl(0);
  VekIDrwEltInView_var inView = GetImpl(0);
  const VekIView_var view = inView ? inView->GetView() : VekIView_var();
  const std::unique_ptr<VekPatternVisu> description = DescribeFilling(shape, view);
  // An area without a description still gets a node, though an empty one.
  if (!description) return Vek2DBagRep::CreateRep();

  Filling filling(*shape, view);
  filling.SetAlignment(FindAlignment());
  // Patterns with a class of their own are told apart by it, and the two others by their kind. The
  // order matters only in that Leave must come last, as it takes whatever remains.
  if (auto* hatching = dynamic_cast<VekHatchingPattern*>(description.get())) return filling.Hatch(*hatching);
  if (auto* dotting = dynamic_cast<VekDottingPattern*>(description.get())) return filling.Dot(*dotting);
  if (auto* coloring = dynamic_cast<VekColoringPattern*>(description.get())) return filling.Color(*coloring);
  // The shape itself goes along because the image is also set on its material.
  if (description->GetKind() == VekImagePattern) return filling.FillWithImage(*shape, shape->GetPattern());
  if (description->GetKind() == VekNamedHatching) return filling.HatchByName(*description);
  return filling.Leave();
}

int VekDrawShapeVisu::FindAlignment() {
  // These must stay the numbers that the observer in settings_observer.cpp listens to; it redraws
  // the areas when one of them changes what is shown, and the value is read again here.
  constexpr int kIsOn = 0, kAlignsHatching = 5, kAlignment = 6;
  VekI2DbSettingsObservable_var settings = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
  bool isOn = false, aligns = false;
  int alignment = 0;
  // The value counts only when the main switch and its own are both on and could be read; in all
  // other cases the alignment is 0.
  if (settings && SUCCEEDED(settings->GetBoolSetting(kIsOn, isOn)) && isOn &&
      SUCCEEDED(settings->GetBoolSetting(kAlignsHatching, aligns)) && aligns)
    settings->GetIntSetting(kAlignment, alignment);
  return alignment;
}
