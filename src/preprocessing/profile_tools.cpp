#include "preprocessing/profile_tools.h"

#include "platform/drafting/views.h"
#include "platform/sketch/sketches.h"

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
    : CuttingRule(breakout.breakout), prism_(breakout.region, breakout.direction) {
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
  VekMathPlane start, end;
  VekIDftGenBreakOut_var(breakout.breakout)->GetPlanesForView(view, &start, &end);
  prism_.SetLimits({start, closing}, {end, closing});
}

Cuts VekBreakoutPartTools::GetCuts(const VekDocumentInstance&, const VekDrwSolStruct& solid) {
  const bool staysWhole = solid.Flags & (VekDrwSolStruct::kExcluded | VekDrwSolStruct::kNoBreakouts) ||
                          solid.Inhibits(VekDftGenBreakout);
  return {{staysWhole ? nullptr : &prism_, ViewRegion::kOutside}};
}
