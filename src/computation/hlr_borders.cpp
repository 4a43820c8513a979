// The lines where a breakout or a 3D box ends, which are drawn with a kink, and where a piece of a section
// does.
#include <algorithm>
#include <cmath>

#include "computation/cut_edges.h"
#include "computation/hlr_computer.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/view_services.h"
#include "visualisation/zig_zags.h"

// Else edges of the model that go on where a border ends would look like it, or the other way round. And a
// line that runs on from one piece of an unfolded section into the next would belong to the first one alone.
void VekDrwHLRComputer::KeepLinesApart() {
  hasBorders_ = !request_.breakouts.empty() || request_.operators3D.Size();
  const bool hasPieces = request_.section && request_.section->IsUnfolded();
  if (!hasBorders_ && !hasPieces) return;
  for (Record& record : records_) {
    const SectionSegment* segment = FindPieceOfSection(record, request_);
    const int piece = segment ? static_cast<int>(segment - request_.section->segments.data()) + 1 : 0;
    const bool mayHaveBorders = hasBorders_ && !record.faceInfos.empty();
    if ((!piece && !mayHaveBorders) || !manager_->SetCurrentBody(record.managerIndex)) continue;
    do {
      do {
        const bool isBorder = mayHaveBorders && LiesAtBorder(record, *browser_, sight_);
        const int ownPiece = piece && !LiesBetweenPieces(record, *browser_, request_) ? piece : 0;
        browser_->KeepApart(2 * ownPiece + isBorder);
      } while (browser_->NextEdge());
    } while (browser_->NextEdgeGroup());
  }
  browser_->Evaluate(0);
}

// ---- Kinks ----

void VekDrwHLRComputer::MoveKinks() {
  constexpr double kNear = 0.001;
  std::vector<LineEnd> ends;  // listed for the first border
  for (int border : std::exchange(borderLines_, {})) {
    const VekIDrawItem_var item = items_[border];
    int lineType = 1;
    if (item->IsNull() || !VekDrwIsDrawn(item->GetShowMode()) ||
        FAILED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)) || lineType != kZigZagLine)
      continue;
    const VekPLine_var line = item->GetGeom();
    if (!line) continue;
    if (ends.empty()) ends = ListVisibleEnds();
    const std::vector<BorderPiece> pieces =
        PlaceKinks(line->GetStart(), line->GetEnd(), ends, kNear, VekGetScaleOnPaper(view_));
    for (const BorderPiece& piece : pieces)
      if (const int straight = piece.isZigZag ? -1 : AddPiece(border, piece.from, piece.to); straight >= 0)
        items_[straight]->SetLineType(4, 1);
    if (pieces.size() > 1) item->SetGeom(geoFactory_->CreatePLine(pieces[0].from, pieces[0].to, plane_));
  }
}

std::vector<LineEnd> VekDrwHLRComputer::ListVisibleEnds() const {
  constexpr double kNextTo = 0.01;  // of the line
  std::vector<LineEnd> ends;
  for (const VekIDrawItem_var& item : items_) {
    if (item->IsNull() || !VekDrwIsDrawn(item->GetShowMode()) || VekDrwIsHiddenLine(item->GetShowMode()))
      continue;
    VekPCurve* curve = item->GetGeom();
    if (!curve) continue;
    VekCrvLimits limits;
    curve->GetLimits(limits);
    for (double end : {0.0, 1.0}) {
      VekSurParam point, onLine;
      curve->EvalOnSurface(limits.GetParam(end), &point);
      curve->EvalOnSurface(limits.GetParam(std::abs(end - kNextTo)), &onLine);
      ends.push_back({point, onLine});
    }
  }
  return ends;
}

// What the item comes from, and how it looks.
static void TakeOver(VekIDrawItem& from, VekIDrawItem& to) {
  to.CopyGraphicPropertiesDef(&from);
  to.SetTypeDoc(from.GetTypeDoc());
  VekBody_var body;
  if (SUCCEEDED(from.GetPersistentProvBody(body, 0, 0))) to.SetPersistentProvBody(body);
  VekIDrawItem::Objects faces, edges;
  for (VekFace* face : from.GetProvFaces(0, 0)) faces.Append(VekBaseUnknown_var(face));
  if (const std::unique_ptr<VekListPtrVekEdge> own(from.GetProvEdges(0, 0)); own)
    for (VekEdge* edge : *own) edges.Append(VekBaseUnknown_var(edge));
  if (faces.Size()) to.AddPersistentProvFaces(faces);
  if (edges.Size()) to.AddPersistentProvEdges(edges);
  VekIDftLinkableObject_var instance, feature;
  if (SUCCEEDED(from.GetRepInstance(instance.Receive())) && instance) to.SetRepInstance(instance);
  if (SUCCEEDED(from.Get3DFeature(feature.Receive(), 0)) && feature) to.Set3DFeature(feature);
  if (const VekISpecObject_var data = from.GetSectionData()) to.SetSectionData(data);
  if (const int segment = from.GetOperatorSegmentNumber()) to.SetOperatorSegmentNumber(segment);
}

int VekDrwHLRComputer::AddPiece(int line, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  const VekIDrawItem_var item = items_[line];
  const VekIDrawItem_var piece = factory_->CreateGenItem(geoFactory_->CreatePLine(from, to, plane_), nullptr,
                                                         item->GetShowMode(), view_);
  if (!piece) return -1;
  TakeOver(*item, *piece);
  const int position = static_cast<int>(items_.size());
  items_.push_back(piece);
  cutAreas_->AddPiece(line, position);
  return position;
}

// ---- Where a section changes its plane ----

// Between its planes a section makes faces that are seen edge-on. Where a cut face ends, a wall of the body
// may stand as well.
void VekDrwHLRComputer::NoteStep(const Record& record, int line) {
  bool isAtStep = false;
  VekFace* cut = nullptr;
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const Record::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (!info || !VekDrwHLRInfoTools::IsOfCut(info->code)) continue;
    if (!IsSeenEdgeOn(*face, sight_))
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
      if (goesOn) return edgeDressup_->MakeLookLikeSection(piece, *record);
      if (piece.GetShowMode() == VekDrwNotDrawn) piece.SetShowMode(VekDrwVisible);
      edgeDressup_->MakeLookLikeSolid(piece, *record);
    };
    const std::vector<SectionSteps::Piece> pieces = steps_->Split(geometry->GetStart(), geometry->GetEnd());
    for (std::size_t i = 1; i < pieces.size(); ++i)
      if (const int added = AddPiece(line, pieces[i].from, pieces[i].to); added >= 0)
        dress(*items_[added], pieces[i].goesOn);
    if (pieces.size() > 1) item->SetGeom(geoFactory_->CreatePLine(pieces[0].from, pieces[0].to, plane_));
    if (!pieces.empty()) dress(*item, pieces[0].goesOn);
  }
}
