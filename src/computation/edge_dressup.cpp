#include "computation/edge_dressup.h"

#include <algorithm>
#include <cmath>

#include "computation/cut_edges.h"
#include "computation/partial_section_edges.h"
#include "computation/sbreak_edges.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/hidden_line/exact.h"
#include "platform/sketch/curves.h"
#include "visualisation/zig_zags.h"

EdgeDressup::EdgeDressup(const ViewRequest& request, const ViewDressup& dressup,
                         const VekHLRResultBrowser& browser, VekDrwSBreakEdgeGenerator* roundEnds,
                         PartialSectionEdges& partialEdges)
    : request_(request),
      dressup_(dressup),
      browser_(browser),
      roundEnds_(roundEnds),
      partialEdges_(partialEdges),
      sight_(-request.plane.GetNormal()) {}

// The feature is the same for all edges of a body: one link serves them.
static void SetFeature(VekDrwHLRBodyRecord& record, VekIDrawItem& item) {
  if (!record.feature3D && record.owner && VekILinkableObject_var(record.solid->LinkableFeature))
    record.feature3D = record.MakeLink();
  if (record.feature3D) item.Set3DFeature(record.feature3D);
}

static void SetThreadSpecification(const VekDrwHLRBodyRecord& record, VekIDrawItem& item) {
  auto linkTo = [&](VekISpecObject* feature) {
    VekIDftLinkableObject_var link;
    if (VekILinkableObject_var linkable = feature)
      VekDfsLinksToolbox::BuildDftLinkOcc(linkable, record.owner, link.Receive());
    return link;
  };
  for (const VekDrwHLRBodyRecord::FaceInfo& info : record.faceInfos) {
    auto* thread = VekSysDynamicCast<VekDrwHLRInfoThread>(info.tool);
    if (!thread) continue;
    VekMathTransformation placement = thread->placement;
    if (thread->pattern)
      item.Set3DSpec(linkTo(thread->thread), linkTo(thread->pattern), thread->label, &placement);
    else
      item.Set3DSpec(linkTo(thread->thread), nullptr, VekString(), nullptr);
  }
}

void EdgeDressup::Dress(Record& record, VekIDrawItem& item) {
  isOfDetail_ = false;
  SetFeature(record, item);
  if (record.solid->IsReplaced) return item.SetShowMode(VekDrwReplaced);
  InheritProperties(record, item);
  const VekDrwSolStruct& solid = *record.solid;
  if (solid.RequestInfo || solid.ResultInfo)
    if (VekIDftGenGeomInfoAccessInternal_var info = &item)
      info->SetGenerationInfo(solid.RequestInfo, solid.ResultInfo);
  if (const std::optional<FaceInfo> cut = record.FindCutOfSurface(browser_.Get3DEdge()))
    DressBorderOfSurface(record, *cut, item);
  else if (!record.faceInfos.empty())
    DressByOperators(record, item);
  if (!record.faceInfos.empty() && record.IsThread()) SetThreadSpecification(record, item);
  NamePieceOfSection(record, item);
}

static bool LetsViewOverrulePriorities(int version) {
  return (version >= 5020001 && version <= 6000000) || version >= 6209000;
}

// Priorities of the source are weaker than the view's own wish to have one look for all.
void EdgeDressup::InheritProperties(const Record& record, VekIDrawItem& item) const {
  constexpr int kFilletsLookLikeTheView = 5017006;
  if (!record.solid->VisualProperties) return;
  const VekVisPropertiesValues& values = *record.solid->VisualProperties;
  const auto& priorities = record.solid->GraphicPriority;
  const bool viewMayOverrule = LetsViewOverrulePriorities(request_.version);
  const bool comesFromFaces = item.GetProvFaces(0, 0).Size() > 0;

  unsigned red, green, blue, value;
  const bool viewColors =
      dressup_.usesStyle && !comesFromFaces ? dressup_.inheritsWireColor : dressup_.inheritsSolidColor;
  if (SUCCEEDED(values.GetColor(red, green, blue)) && !(priorities.Color && viewMayOverrule && viewColors))
    item.SetColor(VekLookOfItem, red, green, blue);
  auto isWithheld = [&](int priority, bool ofFaces, bool ofEdges) {
    return priority && viewMayOverrule && dressup_.usesStyle && (comesFromFaces ? ofFaces : ofEdges);
  };
  const char showMode = item.GetShowMode();
  if (request_.version < kFilletsLookLikeTheView || (!VekDrwIsHiddenLine(showMode) && !item.IsFromFillet())) {
    if (SUCCEEDED(values.GetLineType(value)) &&
        !isWithheld(priorities.LineType, dressup_.inheritsSolidLineType, dressup_.inheritsWireLineType))
      item.SetLineType(VekLookOfItem, value);
    if (SUCCEEDED(values.GetWidth(value)) &&
        !isWithheld(priorities.Width, dressup_.inheritsSolidThickness, dressup_.inheritsWireThickness))
      item.SetWidth(VekLookOfItem, value);
  }
  if (SUCCEEDED(values.GetLayer(value))) item.SetLayer(VekLookOfItem, value);
}

// Also what a section leaves whole knows the line of the profile behind which the view shows it. Where two
// pieces meet, a line belongs to both.
void EdgeDressup::NamePieceOfSection(const Record& record, VekIDrawItem& item) const {
  if (!record.IsSection()) return;
  VekISpecObject_var line, known;
  int isCut = 0;
  for (const FaceInfo& info : record.faceInfos)
    if (auto* data = VekSysDynamicCast<VekDrwHLRInfoDataSection>(info.tool); data && !line)
      line = data->dataSection;
  if (!line && FAILED(item.GetSectionDataCut(known.Receive(), isCut)) &&
      !LiesBetweenPieces(record, browser_, request_))
    line = record.solid->ProfileElement;
  if (!line) return;
  item.SetSectionData(line);
  item.SetDataNoCut();
}

// ---- Operators ----

static void Apply(const LineDressup& line, VekIDrawItem& item) {
  if (!line.visible) return item.SetShowMode(VekDrwNotDrawn);
  item.SetLineType(VekLookOfView, line.lineType);
  item.SetWidth(VekLookOfView, line.thickness);
  item.SetColor(VekLookOfView, line.color[0], line.color[1], line.color[2]);
}

static void ApplyDefault(VekIDrawItem& item) {
  item.SetLineType(VekLookOfView, kSolidLine);
  item.SetWidth(VekLookOfView, 2);
}

static bool DrawsBoxCutsInDefaultLook(int version) {
  return version >= 6424001 && version <= 6425000;
}

void EdgeDressup::DressByOperators(const Record& record, VekIDrawItem& item) {
  int sectionState = 0, cutFaces = 0;
  bool isAtSide = false, isOfBox = false, isLimit = false, isAtEndOfSection = false;
  for (int i = 1; i <= browser_.GetNbFaces(); ++i) {
    VekHLRFace* face = browser_.GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info) continue;
    FaceInfo seen = *info;
    if (VekIDftGen3DClipping_var clipping = seen.tool) {
      int type = -1;
      if (DrawsBoxCutsInDefaultLook(request_.version) && SUCCEEDED(clipping->GetClippingType(type)) &&
          type == 0)
        seen.maker = FaceMaker::kBoxInDefaultLook;
    }

    if (record.Is(Record::kSkinSection) && browser_.GetNbFaces() == 1) {
      if (record.HasProvenance())
        SetSectionEdgeProperties(item, record, dressup_.skinSection, !dressup_.inheritsSolidColor);
    } else if (record.IsSection()) {
      DressBySection(record, *face, seen, item, sectionState);
    }
    isAtEndOfSection |=
        seen.maker == FaceMaker::kSection && !VekI2DWFGeometry_var(seen.tool) && IsSeenEdgeOn(*face, sight_);
    if (record.Is(Record::kDetail) && !isOfDetail_ && VekIDetail_var(seen.tool)) DressByDetail(seen, item);
    if (record.Is(Record::kCutFaces) && seen.maker != FaceMaker::kSection && ShowsMaterial(seen.maker)) {
      // Whichever of its faces comes first, a border of a breakout looks like one.
      const bool isSide = VekI2DWFGeometry_var(seen.tool) != nullptr;
      // The section ends there, however deep the body is opened.
      if (isAtEndOfSection && seen.maker == FaceMaker::kBreakoutEnd && !isSide) continue;
      if (++cutFaces == 1 || isSide)
        DressByBreakout(record, seen, item);
      else if (!isAtSide)
        ApplyDefault(item);
      isAtSide |= isSide;
    }
    if (seen.maker == FaceMaker::kBox) {
      isOfBox = true;
      isLimit |= IsSeenEdgeOn(*face, sight_);
    }
    if (seen.maker == FaceMaker::kBoxInDefaultLook && item.GetShowMode() != VekDrwHidden) ApplyDefault(item);
  }
  if (isOfBox && !isOfDetail_ && (isLimit || !isAtSide)) DressByBox(item, isLimit);
}

// The boundary of a detail is no edge of the model.
void EdgeDressup::DressByDetail(const FaceInfo& info, VekIDrawItem& item) {
  if (info.segmentNumber) item.SetOperatorSegmentNumber(info.segmentNumber);
  double radius = 0;
  if (roundEnds_ && dressup_.detail.visible)
    roundEnds_->CollectCutCylinders(&item, request_.detail->detail, info.segmentNumber, radius);
  Apply(dressup_.detail, item);
  isOfDetail_ = true;
  item.ClearProvenance();
}

// There the view ends, and the surface goes on.
void EdgeDressup::DressBorderOfSurface(const Record& record, const FaceInfo& info, VekIDrawItem& item) {
  if (VekIDetail_var(info.tool)) return DressByDetail(info, item);
  if (item.GetShowMode() == VekDrwHidden) return;
  if (info.maker == FaceMaker::kSection)
    return SetSectionEdgeProperties(item, record, dressup_.skinSection, !dressup_.inheritsSolidColor);
  const bool isOfBox = info.maker == FaceMaker::kBox || info.maker == FaceMaker::kBoxInDefaultLook;
  if (!isOfBox && info.segmentNumber) item.SetOperatorSegmentNumber(info.segmentNumber);
  Apply(isOfBox ? dressup_.clipping3D : dressup_.breakout, item);
}

// A zig-zag tells where the view ends though the model does not. A cut face that is seen has an outline like
// any other.
static void ApplyBoundary(const LineDressup& line, bool isLimit, VekIDrawItem& item) {
  if (line.visible && line.lineType == kZigZagLine && !isLimit)
    ApplyDefault(item);
  else
    Apply(line, item);
}

// A breakout that goes straight into the view has no boundary of its own: one would lie on the profile.
static bool IsAlongSight(const VekBaseUnknown_var& tool, const VekMathVector& sight) {
  VekIDftGenBreakOut_var breakout = tool;
  VekMathVector direction;
  if (!breakout || FAILED(breakout->GetDirection(&direction)) || direction.Norm() == 0) return false;
  const double cosine = std::clamp(direction * sight / direction.Norm(), -1.0, 1.0);
  const double angle = std::acos(cosine),
               tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance);
  return angle <= tolerance || angle >= VekPI - tolerance;
}

void EdgeDressup::DressByBreakout(const Record& record, const FaceInfo& info, VekIDrawItem& item) const {
  if (item.GetShowMode() == VekDrwHidden || !record.HasProvenance()) return;
  const bool hasFaces = item.GetProvFaces(0, 0).Size() > 0;
  if (VekI2DWFGeometry_var(info.tool)) {
    ApplyBoundary(dressup_.breakout, LiesAtBorder(record, browser_, sight_), item);
    if (info.segmentNumber) item.SetOperatorSegmentNumber(info.segmentNumber);
  } else if (info.maker == FaceMaker::kBreakoutSide) {
    return;
  } else if (!hasFaces) {
    if (!isOfDetail_) ApplyDefault(item);
  } else if (browser_.GetNbFaces() > 1) {
    if (!info.tool || VekIDftGenBreakOut_var(info.tool)) {
      if (!IsAlongSight(info.tool, sight_))
        ApplyBoundary(dressup_.breakout, LiesAtBorder(record, browser_, sight_), item);
    } else {
      Apply(dressup_.clipping3D, item);
    }
  }
}

void EdgeDressup::DressByBox(VekIDrawItem& item, bool isLimit) const {
  constexpr int kHiddenBoundariesVanish = 5024003;
  if (item.GetShowMode() == VekDrwHidden) {
    if (request_.version >= kHiddenBoundariesVanish && !dressup_.clipping3D.visible)
      item.SetShowMode(VekDrwNotDrawn);
    return;
  }
  ApplyBoundary(dressup_.clipping3D, isLimit, item);
}

// ---- Sections ----

void EdgeDressup::SetSectionEdgeProperties(VekIDrawItem& item, const Record& record, const LineDressup& line,
                                           bool withColor) const {
  constexpr int kSourceMayWin = 5020000, kPartialSection = 4;
  const auto& own = record.solid->GraphicPriority;
  auto owner = [&](int priority) {
    return priority && request_.version >= kSourceMayWin ? VekLookOfItem : VekLookOfView;
  };
  item.SetLineType(owner(own.LineType), GetLineTypeOfStyle(line.lineType));
  if (dressup_.usesStyle && withColor)
    item.SetColor(owner(own.Color), line.color[0], line.color[1], line.color[2]);
  item.SetWidth(owner(own.Width), line.thickness);

  const bool isPartial = dressup_.usesStyle && line.lineType == kPartialSection &&
                         dressup_.drawsPartialSectionEdgesWavy && owner(own.LineType) == VekLookOfView &&
                         request_.section;
  if (isPartial) partialEdges_.Add(item, record.solid->Body);
}

void EdgeDressup::MakeLookLikeSection(VekIDrawItem& item, const Record& record) const {
  if (dressup_.section.visible)
    SetSectionEdgeProperties(item, record, dressup_.section);
  else
    item.SetShowMode(VekDrwNotDrawn);
}

void EdgeDressup::MakeLookLikeSolid(VekIDrawItem& item, const Record& record) const {
  if (dressup_.usesStyle)
    SetSectionEdgeProperties(item, record, dressup_.solidSection, !dressup_.inheritsSolidColor);
  else
    ApplyDefault(item);
}

static int CountCutPlanes(const VekDrwHLRBodyRecord& record, const VekHLRFace& face) {
  VekBody* body = record.solid->RetrievedBody;
  int planes = 0;
  if (!face.Get3DFace() || !record.Journal() || !body) return 0;
  for (VekGeometry* ancestor : record.GetAncestors(face.Get3DFace(), 1))
    if (VekFace_var original = ancestor) planes += original->GetPlane() && body->BelongsTo(original);
  return planes;
}

// `state`: 0 for the first face of the edge, then 1 once it looks like a section, -1 like a cut solid.
void EdgeDressup::DressBySection(const Record& record, const VekHLRFace& face, const FaceInfo& info,
                                 VekIDrawItem& item, int& state) const {
  constexpr int kBreakoutsAreWires = 5016000, kOneLookAnEdge = 5014002;
  const int version = request_.version;
  const bool isWire =
      VekI2DWFGeometry_var(info.tool) || (version >= kBreakoutsAreWires && VekIDftGenBreakOut_var(info.tool));
  if (!isWire) {
    const bool wasDressed = state >= 1;
    if (version < kOneLookAnEdge && dressup_.section.visible && wasDressed)
      item.SetShowMode(VekDrwNotDrawn);
    else if (!wasDressed &&
             (version >= kOneLookAnEdge || (dressup_.section.visible && info.maker != FaceMaker::kScrew)))
      MakeLookLikeSection(item, record);
    state = 1;
    item.ClearProvenance();
    return;
  }
  if (CountCutPlanes(record, face) == 1) return;
  if (!record.Is(Record::kSolidSection) || IsSolidFace(record)) {
    if (dressup_.usesStyle && state == 0 && !isOfDetail_) {
      SetSectionEdgeProperties(item, record, dressup_.solidSection, !dressup_.inheritsSolidColor);
      state = -1;
    }
  } else if (state == 0) {
    MakeLookLikeSection(item, record);
    state = 1;
  }
}

// Where the edge lay in a face before the cut, or on an edge of the body, it belongs to the solid.
bool EdgeDressup::IsSolidFace(const Record& record) const {
  VekEdge* edge = browser_.Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  if (!edge && record.solid->PolyJournal) record.solid->PolyJournal->DUMP("CoupeUneFace");
  if (!edge) return true;
  const VekListPtrVekGeometry ancestors = record.GetAncestors(edge);
  return std::any_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekCell_var cell = ancestor;
    return VekFace_var(ancestor) || (cell && body && body->BelongsTo(cell));
  });
}
