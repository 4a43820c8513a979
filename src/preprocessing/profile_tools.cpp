#include "preprocessing/profile_tools.h"

#include "platform/drafting/views.h"
#include "platform/sketch/sketches.h"
#include "preprocessing/uncut_parts.h"

using Cuts = std::vector<CuttingRule::Cut>;

// ---- Detail ----

VekDetailPartTools::VekDetailPartTools(const DetailRequest& detail, int version)
    : CuttingRule(detail.detail), prism_(detail.region, detail.region.plane.GetNormal()) {
  VekDrwFacStruct face;
  face.Maker = FaceMaker::kDetail;
  face.GenerationVersion = version;
  face.Tool = detail.detail;
  for (int i = 0; i < static_cast<int>(detail.region.elements.size()); ++i) {
    face.SegmentNumber = i + 1;
    prism_.SetSide(i, face);
  }
}

Cuts VekDetailPartTools::GetCuts(const VekDocumentInstance&, const VekDrwSolStruct& solid) {
  const bool staysWhole = solid.Flags & VekDrwSolStruct::kExcluded || solid.Inhibits(VekDftGenDetail);
  return {{staysWhole ? nullptr : &prism_, ViewRegion::kInside}};
}

// ---- Breakout ----

// The versions between did not tell the faces of breakouts apart.
static int VersionOfFaces(int version) {
  constexpr int kFirst = 5020000, kLastBefore = 6000000, kAgain = 6208000;
  return version >= kFirst && (version <= kLastBefore || version >= kAgain) ? version : 0;
}

// Whatever closes the breakout belongs to the operator, and not to an element of its profile.
VekBreakoutPartTools::VekBreakoutPartTools(const BreakoutRequest& breakout, const VekIView_var& view,
                                           int version)
    : CuttingRule(breakout.breakout), prism_(breakout.region, breakout.direction), region_(breakout.region) {
  VekDrwFacStruct closing;
  closing.Maker = FaceMaker::kBreakoutEnd;
  closing.SegmentNumber = 1;
  closing.GenerationVersion = VersionOfFaces(version);
  closing.Operator = breakout.breakout;
  for (int i = 0; i < static_cast<int>(breakout.region.elements.size()); ++i) {
    VekDrwFacStruct side;
    side.Maker = FaceMaker::kBreakoutSide;
    side.SegmentNumber = i + 1;
    side.GenerationVersion = closing.GenerationVersion;
    side.Tool = breakout.region.elements[i];
    prism_.SetSide(i, side.Tool ? side : closing);
  }
  VekMathPlane end;
  VekIDftGenBreakOut_var(breakout.breakout)->GetPlanesForView(view, &depth_, &end);
  prism_.SetLimits({depth_, closing}, {end, closing});
  sight_ = depth_.GetNormal();
  if ((depth_.GetOrigin() - end.GetOrigin()) * sight_ < 0) sight_ = sight_ * -1;
}

void VekBreakoutPartTools::StepForward(const VekDocumentInstance& instance, const VekDrwSolStruct& solid,
                                       Cut& cut) const {
  constexpr double kMiddle = 1e-3;
  const UncutParts parts(instance, VekDrwSolStruct::kNoBreakouts, sight_, depth_.GetFirstDirection());
  if (prism_.Meet(parts.GetBox(), {}).place == CuttingShape::Meeting::kOutside) return;
  bool isOpened = true;
  for (int i = 0; i < 8; ++i) {
    double x = 0, y = 0;
    region_.plane.Project(parts.GetBox().GetCorner(i), x, y);
    isOpened &= region_.Keeps({x, y}) == (region_.stays == ViewRegion::kInside);
  }
  const double behind = (parts.GetMiddle() - depth_.GetOrigin()) * sight_;
  const auto forward = parts.StepBefore(behind);
  if (!forward || (!isOpened && behind > kMiddle)) return;
  cut.unfolding = solid.ToolTransformation ? *forward * *solid.ToolTransformation : *forward;
  cut.profileElement = solid.ProfileElement;
}

Cuts VekBreakoutPartTools::GetCuts(const VekDocumentInstance& instance, const VekDrwSolStruct& solid) {
  if (solid.Flags & VekDrwSolStruct::kExcluded || solid.Inhibits(VekDftGenBreakout)) return {{}};
  if (!(solid.Flags & VekDrwSolStruct::kNoBreakouts)) return {{&prism_, ViewRegion::kOutside}};
  Cut whole;
  StepForward(instance, solid, whole);
  return {whole};
}
