// The lines where a breakout or a 3D box ends, which are drawn with a kink.
#include <algorithm>
#include <cmath>

#include "computation/hlr_computer.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/view_services.h"
#include "visualisation/zig_zags.h"

using Tools = VekDrwHLRInfoTools;

bool VekDrwHLRComputer::IsSeenEdgeOn(const VekHLRFace& face) const {
  constexpr double kLeastSine = 1e-4;
  VekMathVector normal;
  return SUCCEEDED(face.GetNormal(0.5, 0.5, normal)) && std::abs(normal * sight_) < kLeastSine;
}

// On a side of a breakout or a box, which runs along the sight.
bool VekDrwHLRComputer::LiesAtBorder(const Record& record) {
  for (int i = 1; i <= browser_->GetNbFaces(); ++i) {
    VekHLRFace* face = browser_->GetFace(i);
    const FaceInfo* info = face ? FindInfoOfFace(record, *face) : nullptr;
    if (info && info->code != Tools::kSectionFace && Tools::IsOfCut(info->code) && IsSeenEdgeOn(*face))
      return true;
  }
  return false;
}

// Else edges of the model that go on where a border ends would look like it, or the other way round.
void VekDrwHLRComputer::KeepBordersApart() {
  hasBorders_ = browser_ && (!request_.breakouts.empty() || request_.operators3D.Size());
  if (!hasBorders_) return;
  for (Record& record : records_) {
    if (record.faceInfos.empty() || !manager_->SetCurrentBody(record.managerIndex)) continue;
    infoOfFace_.clear();
    do {
      do {
        if (LiesAtBorder(record)) browser_->KeepApart();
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
  for (Record& record : records_) {
    const std::size_t count = record.functionalFaces.size();
    for (std::size_t i = 0; i < count; ++i)
      if (const auto edge = record.functionalFaces[i]; edge.line == line)
        record.functionalFaces.push_back({edge.face, position});
  }
  return position;
}
