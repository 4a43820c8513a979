// The lines where a breakout or a 3D box ends, which are drawn with a kink, and where a piece of a section
// does.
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
    const FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (info && info->code != Tools::kSectionFace && Tools::IsOfCut(info->code) && IsSeenEdgeOn(*face))
      return true;
  }
  return false;
}

// The segment whose piece of an unfolded section the body is; null for others.
static const SectionSegment* FindPieceOfSection(const VekDrwHLRBodyRecord& record,
                                                const ViewRequest& request) {
  return request.section && request.section->IsUnfolded()
             ? request.section->Find(record.solid->ProfileElement)
             : nullptr;
}

// Where two pieces meet, a line belongs to both.
bool VekDrwHLRComputer::LiesBetweenPieces(const Record& record) const {
  constexpr double kAtEnd = 1e-4;
  const SectionSegment* segment = FindPieceOfSection(record, request_);
  double* coordinates = nullptr;
  int count = 0;
  if (!segment || FAILED(browser_->GetPoints2D(coordinates, count))) return false;
  const std::unique_ptr<double[]> owned(coordinates);
  if (count != 2) return false;
  const VekMathVector along = segment->unfolding * (segment->end - segment->start);
  double alongU = 0, alongV = 0, u = 0, v = 0;
  request_.plane.Project(request_.plane.GetOrigin() + along, alongU, alongV);
  const double length = std::hypot(alongU, alongV);
  auto liesAt = [&](const VekMathPoint& end) {
    request_.plane.Project(segment->unfolding * end, u, v);
    auto distance = [&](const double* xy) { return (xy[0] - u) * alongU + (xy[1] - v) * alongV; };
    return std::abs(distance(coordinates)) < kAtEnd * length &&
           std::abs(distance(coordinates + 2)) < kAtEnd * length;
  };
  const std::vector<SectionSegment>& all = request_.section->segments;
  return length > 0 && ((segment != &all.front() && liesAt(segment->start)) ||
                        (segment != &all.back() && liesAt(segment->end)));
}

// Else edges of the model that go on where a border ends would look like it, or the other way round. And a
// line that runs on from one piece of an unfolded section into the next would belong to the first one alone.
void VekDrwHLRComputer::KeepLinesApart() {
  hasBorders_ = browser_ && (!request_.breakouts.empty() || request_.operators3D.Size());
  const bool hasPieces = browser_ && request_.section && request_.section->IsUnfolded();
  if (!hasBorders_ && !hasPieces) return;
  for (Record& record : records_) {
    const SectionSegment* segment = FindPieceOfSection(record, request_);
    const int piece = segment ? static_cast<int>(segment - request_.section->segments.data()) + 1 : 0;
    const bool mayHaveBorders = hasBorders_ && !record.faceInfos.empty();
    if ((!piece && !mayHaveBorders) || !manager_->SetCurrentBody(record.managerIndex)) continue;
    do {
      do {
        const bool isBorder = mayHaveBorders && LiesAtBorder(record);
        const int ownPiece = piece && !LiesBetweenPieces(record) ? piece : 0;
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
