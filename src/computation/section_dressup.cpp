// The edges of cut bodies: of the cut face and of what lies behind it.
#include <algorithm>
#include <cmath>

#include "computation/hlr_computer.h"
#include "visualisation/zig_zags.h"

void VekDrwHLRComputer::SetSectionEdgeProperties(VekIDrawItem& item, const Record& record,
                                                 const LineDressup& line, bool withColor) {
  constexpr int kSourceMayWin = 5020000, kPartialSection = 4;
  const int* own = record.solid->GraphicPriority;
  auto priority = [&](int property) { return own[property] && request_.version >= kSourceMayWin ? 1 : 4; };
  item.SetLineType(priority(1), GetLineTypeOfStyle(line.lineType));
  if (usesStyle_ && withColor) item.SetColor(priority(0), line.color[0], line.color[1], line.color[2]);
  item.SetWidth(priority(2), line.thickness);

  const bool isPartial = usesStyle_ && line.lineType == kPartialSection && drawsPartialSectionEdgesWavy_ &&
                         priority(1) == 4 && request_.section;
  if (isPartial) partialEdges_->Add(item, record.solid->Body);
}

void VekDrwHLRComputer::MakeLookLikeSection(VekIDrawItem& item, const Record& record) {
  if (section_.visible)
    SetSectionEdgeProperties(item, record, section_);
  else
    item.SetShowMode(VekDrwNotDrawn);
}

// `state`: 0 for the first face of the edge, then 1 once it looks like a section, -1 like a cut solid.
void VekDrwHLRComputer::DressBySection(Record& record, VekHLRFace& face, const FaceInfo& info,
                                       VekIDrawItem& item, int& state) {
  constexpr int kBreakoutsAreWires = 5016000, kOneLookAnEdge = 5014002;
  const int version = request_.version;
  const bool isWire =
      VekI2DWFGeometry_var(info.tool) || (version >= kBreakoutsAreWires && VekIDftGenBreakOut_var(info.tool));
  if (!isWire) {
    const bool wasDressed = state >= 1;
    if (version < kOneLookAnEdge && section_.visible && wasDressed)
      item.SetShowMode(VekDrwNotDrawn);
    else if (!wasDressed &&
             (version >= kOneLookAnEdge || (section_.visible && info.code != VekDrwHLRInfoTools::kScrew)))
      MakeLookLikeSection(item, record);
    state = 1;
    item.ClearProvenance();
    return;
  }
  if (CountCutPlanes(record, face) == 1) return;
  if (!record.Is(Record::kSolidSection) || IsSolidFace(record)) {
    if (usesStyle_ && state == 0 && !isOfDetail_) {
      SetSectionEdgeProperties(item, record, solidSection_, !inheritsSolidColor_);
      state = -1;
    }
  } else if (state == 0) {
    MakeLookLikeSection(item, record);
    state = 1;
  }
}

// Where the edge lay in a face before the cut, or on an edge of the body, it belongs to the solid.
bool VekDrwHLRComputer::IsSolidFace(const Record& record) const {
  VekEdge* edge = browser_->Get3DEdge();
  VekBody* body = record.solid->RetrievedBody;
  if (!edge) return true;
  const VekListPtrVekGeometry ancestors = record.GetAncestors(edge);
  return std::any_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekCell_var cell = ancestor;
    return VekFace_var(ancestor) || (cell && body && body->BelongsTo(cell));
  });
}

int VekDrwHLRComputer::CountCutPlanes(const Record& record, VekHLRFace& face) const {
  VekBody* body = record.solid->RetrievedBody;
  int planes = 0;
  if (!face.Get3DFace() || !record.Journal() || !body) return 0;
  for (VekGeometry* ancestor : record.GetAncestors(face.Get3DFace(), 1))
    if (VekFace_var original = ancestor) planes += original->GetPlane() && body->BelongsTo(original);
  return planes;
}

// ---- Where a section changes its plane ----

// Between its planes a section makes faces that are seen edge-on. Where a cut face ends, a wall of the body
// may stand as well.
void VekDrwHLRComputer::NoteStep(const Record& record, int line) {
  bool isAtStep = false;
  VekFace* cut = nullptr;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !VekDrwHLRInfoTools::IsOfCut(info->code)) continue;
    if (!IsSeenEdgeOn(*face))
      cut = face->Get3DFace();
    else if (info->code == VekDrwHLRInfoTools::kSectionFace)
      isAtStep = true;
  }
  if (isAtStep && line >= 0) stepLines_.push_back({line, &record, false});
  double* coordinates = nullptr;
  int count = 0;
  if (!cut || FAILED(browser_->GetPoints2D(coordinates, count))) return;
  const std::unique_ptr<double[]> xy(coordinates);
  if (count < 2) return;
  const VekMathPoint2D from(xy[0], xy[1]), to(xy[2 * count - 2], xy[2 * count - 1]);
  // The edge of a bore may begin and end there.
  for (int i = 1; i < count; ++i)
    if (!steps_->IsAtStep(from, {xy[2 * i], xy[2 * i + 1]})) return;
  const bool showsBody = request_.section->type != VekSectionFacesOnly;
  if (!isAtStep && showsBody && line >= 0) stepLines_.push_back({line, &record, true});
  VekMathBox box;
  cut->GetBoundingBox(box);
  double x = 0, y = 0;
  request_.plane.Project(record.placement * box.GetCenter(), x, y);
  // Of an unfolded section each piece has a record of its own.
  steps_->AddEdge({record.owner.Get(), record.solid->RetrievedBody.Get()}, {x, y}, from, to);
}

// Where hatching ends on one side, the body has an outline, and only there.
void VekDrwHLRComputer::OutlineSteps() {
  for (const auto& [line, record, isOfModel] : std::exchange(stepLines_, {})) {
    const VekIDrawItem_var item = items_[line];
    const VekPLine_var geometry = item->IsNull() ? nullptr : item->GetGeom();
    if (!geometry || VekDrwIsHiddenLine(item->GetShowMode())) continue;
    // No edge of the model stands behind the line: by this it is found again.
    const int segment = isOfModel ? 0 : steps_->FindSegment(geometry->GetStart(), geometry->GetEnd());
    if (segment) {
      item->SetSectionData(request_.section->segments[segment - 1].line);
      item->SetOperatorSegmentNumber(segment);
    }
    auto dress = [&](VekIDrawItem& piece, bool goesOn) {
      if (goesOn == !isOfModel) return;  // it looks like that already
      if (goesOn) return MakeLookLikeSection(piece, *record);
      if (piece.GetShowMode() == VekDrwNotDrawn) piece.SetShowMode(VekDrwVisible);
      usesStyle_ ? SetSectionEdgeProperties(piece, *record, solidSection_, !inheritsSolidColor_)
                 : ApplyDefault(piece);
    };
    const std::vector<SectionSteps::Piece> pieces = steps_->Split(geometry->GetStart(), geometry->GetEnd());
    for (std::size_t i = 1; i < pieces.size(); ++i)
      if (const int added = AddPiece(line, pieces[i].from, pieces[i].to); added >= 0)
        dress(*items_[added], pieces[i].goesOn);
    if (pieces.size() > 1) item->SetGeom(geoFactory_->CreatePLine(pieces[0].from, pieces[0].to, plane_));
    if (!pieces.empty()) dress(*item, pieces[0].goesOn);
  }
}
