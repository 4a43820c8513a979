/*
 * Splits lines of a generated view into several items, and uses this to rearrange border lines
 * drawn as zigzags. A new piece takes over origin and look of the line it comes from, is reported
 * to the cut face areas and goes to the end of the item list, so existing indices stay valid.
 * MoveKinks collects the visible lines and their ends, lets PlaceKinks divide each zigzag border,
 * adds the straight parts as solid lines and shortens the border itself.
 */
#include "computation/line_pieces.h"

#include <cmath>
#include <memory>

#include "computation/border_kinks.h"
#include "computation/cut_face_areas.h"
#include "interfaces/early_objects.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/sketch/curves.h"
#include "visualisation/zig_zags.h"

LinePieces::LinePieces(const VekIView_var& view, VekPlane* plane, std::vector<VekIDrawItem_var>& items,
                       CutFaceAreas& areas)
    : view_(view), plane_(plane), items_(items), areas_(areas) {}

// What the item comes from, and how it looks.
static void TakeOver(VekIDrawItem& from, VekIDrawItem& to) {
  to.CopyGraphicPropertiesDef(&from);
  to.SetTypeDoc(from.GetTypeDoc());
  VekBody_var body;
  if (SUCCEEDED(from.GetPersistentProvBody(body, 0, 0))) to.SetPersistentProvBody(body);
  VekIDrawItem::Objects faces, edges;
  for (VekFace* face : from.GetProvFaces(0, 0)) faces.Append(VekBaseUnknown_var(face));
  // The list of edges is owned here and may be null, unlike that of the faces. Empty lists are not
  // handed on.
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

VekIDrawItem_var LinePieces::Add(int line, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  return Add(line, plane_->GetContainer()->CreatePLine(from, to, plane_));
}
VekIDrawItem_var LinePieces::AddArc(int line, const VekMathPoint2D& center, double radius, double start,
                                    double end) {
  return Add(line, plane_->GetContainer()->CreatePCircle(center, radius, start, end, plane_));
}

VekIDrawItem_var LinePieces::Add(int line, VekPCurve* curve) {
  // A handle of its own, so the item stays within reach when the list grows below.
  const VekIDrawItem_var whole = items_[line];
  const VekIDrwHLREltFactory_var factory = FindViewFeature(view_);
  const VekIDrawItem_var piece = factory->CreateGenItem(curve, nullptr, whole->GetShowMode(), view_);
  // Nothing has been recorded yet at this point, so a failure leaves list and areas unchanged.
  // Callers have to expect null.
  if (!piece) return nullptr;
  TakeOver(*whole, *piece);
  // The size before the append is the index that the piece is about to get: with 12 items it is
  // 12. Swapping these two steps would report a wrong index.
  areas_.AddPiece(line, static_cast<int>(items_.size()));
  items_.push_back(piece);
  return piece;
}

void LinePieces::Shorten(int line, const VekMathPoint2D& from, const VekMathPoint2D& to) {
  // Only the geometry is replaced; the item keeps its index, look and origin.
  items_[line]->SetGeom(plane_->GetContainer()->CreatePLine(from, to, plane_));
}

// ---- Kinks ----

static std::vector<LineEnd> ListVisibleEnds(const std::vector<VekIDrawItem_var>& items) {
  constexpr double kNextTo = 0.01;  // of the line
  std::vector<LineEnd> ends;
  for (const VekIDrawItem_var& item : items) {
    if (item->IsNull() || !VekDrwIsDrawn(item->GetShowMode()) || VekDrwIsHiddenLine(item->GetShowMode()))
      continue;
    VekPCurve* curve = item->GetGeom();
    if (!curve) continue;
    VekCrvLimits limits;
    curve->GetLimits(limits);
    for (double end : {0.0, 1.0}) {
      VekSurParam point, onLine;
      curve->EvalOnSurface(limits.GetParam(end), &point);
      // A point slightly inside the line, at 0.01 for the start and at 0.99 for the end, which
      // shows the direction in which the line leaves its end.
      curve->EvalOnSurface(limits.GetParam(std::abs(end - kNextTo)), &onLine);
      ends.push_back({point, onLine});
    }
  }
  return ends;
}

// The points along all that can be seen, but for other borders.
static std::vector<SeenLine> ListVisibleLines(const std::vector<VekIDrawItem_var>& items) {
  constexpr int kSteps = 16;
  std::vector<SeenLine> lines;
  for (const VekIDrawItem_var& item : items) {
    VekPCurve* const curve = item->IsNull() ? nullptr : item->GetGeom();
    if (!curve || !VekDrwIsDrawn(item->GetShowMode()) || VekDrwIsHiddenLine(item->GetShowMode()) ||
        IsZigZag(item))
      continue;
    VekCrvLimits limits;
    curve->GetLimits(limits);
    // A straight line needs just its two ends; other curves get 17 points.
    const int steps = VekPLine_var(curve) ? 1 : kSteps;
    SeenLine& points = lines.emplace_back();
    for (int i = 0; i <= steps; ++i) {
      VekSurParam point;
      curve->EvalOnSurface(limits.GetParam(double(i) / steps), &point);
      points.push_back(point);
    }
  }
  return lines;
}

void MoveKinks(const std::vector<int>& borders, LinePieces& lines, double scaleOnPaper) {
  constexpr double kNear = 0.001;
  std::vector<LineEnd> ends;  // listed for the first border, as all lines
  std::vector<SeenLine> visible;
  for (int border : borders) {
    const VekIDrawItem_var item = lines.GetItems()[border];
    int lineType = 1;
    if (item->IsNull() || !VekDrwIsDrawn(item->GetShowMode()) ||
        FAILED(VekDftVisPropertiesToolbox::GetLineType(item, lineType)) || lineType != kZigZagLine)
      continue;
    const VekPLine_var line = item->GetGeom();
    if (!line) continue;
    // Filled before anything is added or shortened, and not renewed, so pieces made for one border
    // do not count as neighbours of the next.
    if (ends.empty()) {
      ends = ListVisibleEnds(lines.GetItems());
      visible = ListVisibleLines(lines.GetItems());
    }
    const std::vector<BorderPiece> pieces =
        PlaceKinks(line->GetStart(), line->GetEnd(), ends, visible, kNear, scaleOnPaper);
    for (const BorderPiece& piece : pieces) {
      if (piece.isZigZag) continue;
      // The piece has taken over the zigzag type with the rest of the look, so it is made solid
      // only after it was added.
      if (const VekIDrawItem_var straight = lines.Add(border, piece.from, piece.to))
        straight->SetLineType(VekLookOfView, kSolidLine);
    }
    // The border keeps its zigzag type and shrinks to the first piece, so that one has to be the
    // zigzag stretch. If there is only one piece, its geometry stays.
    if (pieces.size() > 1) lines.Shorten(border, pieces[0].from, pieces[0].to);
  }
}
