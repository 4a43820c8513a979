// How a generated edge looks: what it inherits from 3D, and what the operators that cut its body make of it.
#include <cmath>

#include "computation/hlr_computer.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/sketch/curves.h"
#include "visualisation/zig_zags.h"

using Tools = VekDrwHLRInfoTools;

void VekDrwHLRComputer::DressItem(Record& record, VekIDrawItem& item) {
  SetFeature(record, item);
  if (record.solid->GeometryType == 1) return item.SetShowMode(VekDrwReplaced);
  InheritProperties(record, item);
  const VekDrwSolStruct& solid = *record.solid;
  if (solid.RequestInfo || solid.ResultInfo)
    if (VekIDftGenGeomInfoAccessInternal_var info = &item)
      info->SetGenerationInfo(solid.RequestInfo, solid.ResultInfo);
  if (!record.faceInfos.empty()) DressByOperators(record, item);
  if (!record.faceInfos.empty() && record.IsThread()) SetThreadSpecification(record, item);
  NamePieceOfSection(record, item);
}

// Also what a section leaves whole knows the line of the profile behind which the view shows it. Where two
// pieces meet, a line belongs to both.
void VekDrwHLRComputer::NamePieceOfSection(const Record& record, VekIDrawItem& item) {
  if (!record.IsSection()) return;
  VekISpecObject_var line, known;
  int isCut = 0;
  for (const FaceInfo& info : record.faceInfos)
    if (auto* data = VekSysDynamicCast<VekDrwHLRInfoDataSection>(info.tool); data && !line)
      line = data->dataSection;
  if (!line && FAILED(item.GetSectionDataCut(known.Receive(), isCut)) && !LiesBetweenPieces(record))
    line = record.solid->ProfileElement;
  if (!line) return;
  item.SetSectionData(line);
  item.SetDataNoCut();
}

// The feature is the same for all edges of a body: one link serves them.
void VekDrwHLRComputer::SetFeature(Record& record, VekIDrawItem& item) const {
  if (!record.feature3D && record.owner && VekILinkableObject_var(record.solid->LinkableFeature))
    record.feature3D = record.MakeLink();
  if (record.feature3D) item.Set3DFeature(record.feature3D);
}

static bool LetsViewOverrulePriorities(int version) {
  return (version >= 5020001 && version <= 6000000) || version >= 6209000;
}

// Priorities of the source are weaker than the view's own wish to have one look for all.
void VekDrwHLRComputer::InheritProperties(const Record& record, VekIDrawItem& item) const {
  constexpr int kFilletsLookLikeTheView = 5017006;
  if (!record.solid->VisualProperties) return;
  const VekVisPropertiesValues& values = *record.solid->VisualProperties;
  const int* priorities = record.solid->GraphicPriority;
  const bool viewMayOverrule = LetsViewOverrulePriorities(request_.version);
  const bool comesFromFaces = item.GetProvFaces(0, 0).Size() > 0;

  unsigned red, green, blue, value;
  const bool viewColors = usesStyle_ && !comesFromFaces ? inheritsWireColor_ : inheritsSolidColor_;
  if (SUCCEEDED(values.GetColor(red, green, blue)) && !(priorities[0] && viewMayOverrule && viewColors))
    item.SetColor(1, red, green, blue);
  auto isWithheld = [&](int priority, bool ofFaces, bool ofEdges) {
    return priority && viewMayOverrule && usesStyle_ && (comesFromFaces ? ofFaces : ofEdges);
  };
  const char showMode = item.GetShowMode();
  if (request_.version < kFilletsLookLikeTheView || (!VekDrwIsHiddenLine(showMode) && !item.IsFromFillet())) {
    if (SUCCEEDED(values.GetLineType(value)) &&
        !isWithheld(priorities[1], inheritsSolidLineType_, inheritsWireLineType_))
      item.SetLineType(1, value);
    if (SUCCEEDED(values.GetWidth(value)) &&
        !isWithheld(priorities[2], inheritsSolidThickness_, inheritsWireThickness_))
      item.SetWidth(1, value);
  }
  if (SUCCEEDED(values.GetLayer(value))) item.SetLayer(1, value);
}

void VekDrwHLRComputer::SetThreadSpecification(const Record& record, VekIDrawItem& item) const {
  auto linkTo = [&](VekISpecObject* feature) {
    VekIDftLinkableObject_var link;
    if (VekILinkableObject_var linkable = feature)
      VekDfsLinksToolbox::BuildDftLinkOcc(linkable, record.owner, link.Receive());
    return link;
  };
  for (const FaceInfo& info : record.faceInfos) {
    auto* thread = VekSysDynamicCast<VekDrwHLRInfoThread>(info.tool);
    if (!thread) continue;
    VekMathTransformation placement = thread->placement;
    if (thread->pattern)
      item.Set3DSpec(linkTo(thread->thread), linkTo(thread->pattern), thread->label, &placement);
    else
      item.Set3DSpec(linkTo(thread->thread), nullptr, VekString(), nullptr);
  }
}

// ---- Operators ----

void VekDrwHLRComputer::Apply(const LineDressup& line, VekIDrawItem& item) {
  if (!line.visible) return item.SetShowMode(VekDrwNotDrawn);
  item.SetLineType(4, line.lineType);
  item.SetWidth(4, line.thickness);
  item.SetColor(4, line.color[0], line.color[1], line.color[2]);
}
void VekDrwHLRComputer::ApplyDefault(VekIDrawItem& item) {
  item.SetLineType(4, 1);
  item.SetWidth(4, 2);
}

static bool IsOf(int code, std::initializer_list<int> codes) {
  return std::find(codes.begin(), codes.end(), code) != codes.end();
}

static bool DrawsBoxCutsInDefaultLook(int version) {
  return version >= 6424001 && version <= 6425000;
}

void VekDrwHLRComputer::DressByOperators(Record& record, VekIDrawItem& item) {
  int sectionState = 0, cutFaces = 0;
  bool isAtSide = false, isOfBox = false, isLimit = false, isAtEndOfSection = false;
  isOfDetail_ = false;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info) continue;
    FaceInfo seen = *info;
    if (VekIDftGen3DClipping_var clipping = seen.tool) {
      int type = -1;
      if (DrawsBoxCutsInDefaultLook(request_.version) && SUCCEEDED(clipping->GetClippingType(type)) &&
          type == 0)
        seen.code = Tools::kDefaultDressup;
    }

    if (record.Is(Record::kSkinSection) && browser_->GetNbFaces() == 1) {
      if (record.HasProvenance()) SetSectionEdgeProperties(item, record, skinSection_, !inheritsSolidColor_);
    } else if (record.IsSection()) {
      DressBySection(record, *face, seen, item, sectionState);
    }
    isAtEndOfSection |=
        seen.code == Tools::kSectionFace && !VekI2DWFGeometry_var(seen.tool) && IsSeenEdgeOn(*face);
    if (record.Is(Record::kDetail) && !isOfDetail_ && VekIDetail_var(seen.tool)) DressByDetail(seen, item);
    if (record.Is(Record::kCutFaces) && IsOf(seen.code, {Tools::kSection, Tools::kBreakout, Tools::kBox3D})) {
      // Whichever of its faces comes first, a border of a breakout looks like one.
      const bool isSide = VekI2DWFGeometry_var(seen.tool) != nullptr;
      // The section ends there, however deep the body is opened.
      if (isAtEndOfSection && seen.code == Tools::kBreakout && !isSide) continue;
      if (++cutFaces == 1 || isSide)
        DressByBreakout(record, seen, item);
      else if (!isAtSide)
        ApplyDefault(item);
      isAtSide |= isSide;
    }
    if (seen.code == Tools::kBox3D) {
      isOfBox = true;
      isLimit |= IsSeenEdgeOn(*face);
    }
    if (seen.code == Tools::kDefaultDressup && item.GetShowMode() != VekDrwHidden) ApplyDefault(item);
  }
  if (isOfBox && !isOfDetail_ && (isLimit || !isAtSide)) DressByBox(item, isLimit);
}

// The boundary of a detail is no edge of the model.
void VekDrwHLRComputer::DressByDetail(const FaceInfo& info, VekIDrawItem& item) {
  if (info.segmentNumber) item.SetOperatorSegmentNumber(info.segmentNumber);
  double radius = 0;
  if (roundEnds_ && detail_.visible)
    roundEnds_->CollectCutCylinders(&item, request_.detail->detail, info.segmentNumber, radius);
  Apply(detail_, item);
  isOfDetail_ = true;
  item.ClearProvenance();
}

// A breakout that goes straight into the view has no boundary of its own: one would lie on the profile.
static bool IsAlongSight(const VekBaseUnknown_var& tool, const VekMathVector& sight, VekBaseUnknown* view) {
  VekIDftGenBreakOut_var breakout = tool;
  VekMathVector direction;
  if (!breakout || FAILED(breakout->GetDirection(&direction)) || direction.Norm() == 0) return false;
  const double cosine = std::clamp(direction * sight / direction.Norm(), -1.0, 1.0);
  const double angle = std::acos(cosine),
               tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, 4, view);
  return angle <= tolerance || angle >= VekPI - tolerance;
}

void VekDrwHLRComputer::DressByBreakout(const Record& record, const FaceInfo& info, VekIDrawItem& item) {
  if (item.GetShowMode() == VekDrwHidden || !record.HasProvenance()) return;
  const bool hasFaces = item.GetProvFaces(0, 0).Size() > 0;
  if (VekI2DWFGeometry_var(info.tool)) {
    Apply(breakout_, item);
    if (info.segmentNumber) item.SetOperatorSegmentNumber(info.segmentNumber);
  } else if (info.code == Tools::kSection) {
    return;
  } else if (!hasFaces) {
    if (!isOfDetail_) ApplyDefault(item);
  } else if (browser_->GetNbFaces() > 1) {
    if (!info.tool || VekIDftGenBreakOut_var(info.tool)) {
      if (!IsAlongSight(info.tool, sight_, view_)) Apply(breakout_, item);
    } else {
      Apply(clipping3D_, item);
    }
  }
}

// A zig-zag tells where the view ends though the model does not. A cut face that is seen has an outline like
// any other.
void VekDrwHLRComputer::DressByBox(VekIDrawItem& item, bool isLimit) {
  constexpr int kHiddenBoundariesVanish = 5024003;
  if (item.GetShowMode() == VekDrwHidden) {
    if (request_.version >= kHiddenBoundariesVanish && !clipping3D_.visible) item.SetShowMode(VekDrwNotDrawn);
    return;
  }
  if (clipping3D_.visible && clipping3D_.lineType == kZigZagLine && !isLimit) return ApplyDefault(item);
  Apply(clipping3D_, item);
}
