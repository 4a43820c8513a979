#include "view_result/drawn_content.h"

#include <memory>

#include "computation/contours.h"
#include "early_items/gen_item_data.h"
#include "early_items/isolation.h"
#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "view_result/points_generator.h"

// ---- Working out the cuts ----

static LineCutter::Points ReadPolyline(VekIDftGenHybridItemData& data) {
  double* array = nullptr;
  int count = 0;
  data.GetCoordinates(&array, &count);
  const std::unique_ptr<double[]> coordinates(array);
  LineCutter::Points points;
  for (int i = 0; i < count; ++i) points.emplace_back(coordinates[2 * i], coordinates[2 * i + 1]);
  return points;
}

DrawnContent::Cut DrawnContent::CutItem(const VekIDrawItem_var& item, LineCutter& cutter) {
  Cut cut{item};
  VekMathPoint2D* position = nullptr;
  if (SUCCEEDED(item->GetMathPoint(&position)) && position) {
    const std::unique_ptr<VekMathPoint2D> owned(position);
    cut.isWhole = cutter.Keeps(*position);
    return cut;
  }
  const LineCutter::Fate fate = cutter.Judge(item->Get2DBox());
  cut.isWhole = fate == LineCutter::kStays;
  if (fate != LineCutter::kMayBeCut) return cut;
  if (VekPCurve* curve = item->GetGeom()) {
    cut.stretches = cutter.Cut(*curve);
    VekCrvLimits whole;
    curve->GetLimits(whole);
    cut.isWhole = cut.stretches.size() == 1 && double(cut.stretches[0].GetStart()) == whole.GetStart() &&
                  double(cut.stretches[0].GetEnd()) == whole.GetEnd();
  } else if (VekIDftGenHybridItemData_var data = item) {
    cut.polylines = cutter.Cut(ReadPolyline(*data));
  }
  return cut;
}

DrawnContent::Area DrawnContent::CutShape(const VekIDrawShape_var& shape, const LineCutter& cutter) {
  Area area{shape};
  const LineCutter::Fate fate = cutter.Judge(shape->GetBox2D());
  area.isWhole = fate == LineCutter::kStays;
  if (fate == LineCutter::kMayBeCut) area.pieces = cutter.CutArea(ReadContours(*shape));
  return area;
}

DrawnContent::DrawnContent(const VekIHlrView_var& view, LineCutter& cutter) : view_(view) {
  for (const VekIDrawItem_var& item : view->GetDrawItemList()) cuts_.push_back(CutItem(item, cutter));
  if (VekIHlrViewLists_var lists = view)
    for (const VekIDrawItem_var& item : lists->GetOccludedDrawItemList()) {
      cuts_.push_back(CutItem(item, cutter));
      cuts_.back().isOccluded = true;
    }
  for (const VekIDrawShape_var shape : view->GetShapeList()) areas_.push_back(CutShape(shape, cutter));
}

bool DrawnContent::LeavesNothing() const {
  for (const Cut& cut : cuts_)
    if (cut.isWhole || !cut.stretches.empty() || !cut.polylines.empty()) return false;
  for (const Area& area : areas_)
    if (area.isWhole || !area.pieces.empty()) return false;
  return true;
}

std::vector<DrawnContent::CutEnd> DrawnContent::ListCutEnds() const {
  std::vector<CutEnd> ends;
  for (const Cut& cut : cuts_) {
    if (cut.isWhole || cut.stretches.empty() || cut.item->GetShowMode() != VekDrwVisible) continue;
    VekPCurve* curve = cut.item->GetGeom();
    VekCrvLimits whole;
    curve->GetLimits(whole);
    for (const VekCrvLimits& stretch : cut.stretches)
      for (const VekCrvParam& end : {stretch.GetStart(), stretch.GetEnd()}) {
        if (double(end) == whole.GetStart() || double(end) == whole.GetEnd()) continue;
        VekSurParam point;
        curve->EvalOnSurface(end, &point);
        ends.push_back({cut.item, point});
      }
  }
  return ends;
}

// ---- Copies ----

using Objects = VekIDrawItem::Objects;

// Hands a list over that the source answers as a new one.
template <class Read, class Write>
static void CopyCells(Read read, Write write) {
  Objects* list = nullptr;
  read(&list);
  const std::unique_ptr<Objects> owned(list);
  if (owned && owned->Size()) write(*owned);
}

static void CopyProvenance(VekIDrawItem& from, VekIDrawItem& to) {
  VekBody_var body;
  if (SUCCEEDED(from.GetPersistentProvBody(body, 1, 0))) to.SetPersistentProvBody(body);
  CopyCells([&](Objects** list) { from.GetProvFacesList(list, 1); },
            [&](const Objects& faces) { to.AddPersistentProvFaces(faces); });
  CopyCells([&](Objects** list) { from.GetProvEdgesList(list, 1); },
            [&](const Objects& edges) { to.AddPersistentProvEdges(edges); });
  VekBody_var cutBody;
  if (SUCCEEDED(from.GetTemporaryProvBody(cutBody))) to.SetTemporaryProvBody(cutBody);
  CopyCells([&](Objects** list) { from.GetTemporaryProvFaceList(list); },
            [&](const Objects& faces) { to.AddTemporaryProvFaces(faces); });
  CopyCells([&](Objects** list) { from.GetTemporaryProvEdgeList(list); },
            [&](const Objects& edges) { to.AddTemporaryProvEdges(edges); });
  bool isClosed = false;
  if (SUCCEEDED(from.IsProvenanceClosed(&isClosed)) && isClosed) to.ActivatePersistentProvApplicativeFlag();
}

// All that the line has, but its curve.
static void TakeOver(VekIDrawItem& from, VekIDrawItem& to, const VekIHlrView_var& view) {
  to.CopyGraphicPropertiesDef(VekIDrawItem_var(&from));
  to.SetTypeDoc(from.GetTypeDoc());
  VekIDftLinkableObject_var instance, feature, placed;
  if (SUCCEEDED(from.GetRepInstance(instance.Receive())) && instance) to.SetRepInstance(instance);
  CopyProvenance(from, to);
  const std::unique_ptr<VekMathTransformation> placement(from.GetTransfo());
  if (placement) to.SetTransfo(view->AddTransfo(*placement));
  VekString name;
  VekMathTransformation inPattern;
  if (SUCCEEDED(from.Get3DSpec(feature.Receive(), placed.Receive(), &name, &inPattern)) && feature)
    to.Set3DSpec(feature, placed, name, &inPattern);
  VekISpecObject_var section;
  int isCut = 1;
  if (SUCCEEDED(from.GetSectionDataCut(section.Receive(), isCut)) && section) to.SetSectionData(section);
  if (!isCut) to.SetDataNoCut();
  if (const int segment = from.GetOperatorSegmentNumber()) to.SetOperatorSegmentNumber(segment);
  VekIEarlySpec_var source = &from, copy = &to;
  if (!source || !copy || VekIEarlyGenPoint_var(source)) return;
  copy->OpenModification();
  copy->SetInteger(source->GetInteger(VekGenItemData::kFlags), VekGenItemData::kFlags);
  copy->CloseModification();
}

static VekPCurve* CopyCurve(VekPCurve& curve, const VekCrvLimits* stretch) {
  VekTransfoManager copier(VekMathTransformation(), VekGeoFactory_var(curve.GetContainer()), 10);
  copier.Add(&curve);
  copier.Run();
  auto* copy = dynamic_cast<VekPCurve*>(copier.ReadImage(&curve));
  if (copy && stretch) copy->SetLimits(*stretch);
  return copy;
}

static void AddPiece(VekIDrawItem& of, const VekIHlrView_var& view, const VekCrvLimits* stretch,
                     bool isOccluded) {
  const VekIDrwHLREltFactory_var factory = view;
  VekPCurve* curve = CopyCurve(*of.GetGeom(), stretch);
  if (!curve) return;
  const VekIDrawItem_var piece =
      isOccluded ? factory->CreateOccludedGenItem(curve, nullptr, of.GetShowMode(), nullptr)
                 : factory->CreateGenItem(curve, nullptr, of.GetShowMode(), nullptr);
  if (piece) TakeOver(of, *piece, view);
}

static void AddPoint(VekIDrawItem& of, const VekIHlrView_var& view, VekMathPoint2D position, bool isNamed) {
  const VekIDrawItem_var point = VekIDrwHLREltFactory_var(view)->CreateGenPointInView(&position);
  if (!point) return;
  TakeOver(of, *point, view);
  VekVertex_var vertex;
  if (SUCCEEDED(of.GetPersistentProvVertex(vertex, 1)) && vertex) point->SetPersistentProvVertex(vertex);
  if (SUCCEEDED(of.GetTemporaryProvVertex(vertex)) && vertex) point->SetTemporaryProvVertex(vertex);
  VekIAlias_var(point)->SetAlias(isNamed ? VekIAlias_var(&of)->GetAlias() : VekUnicodeString());
}

static void AddPolyline(VekIDrawItem& of, const VekIHlrView_var& view, const LineCutter::Points& points) {
  int bodyTag = 1, cellTag = 1;
  VekIDftGenHybridItemData_var(&of)->GetTags(&bodyTag, &cellTag);
  const VekIDrawItem_var piece = VekIDrwHLREltFactory_var(view)->CreateHybridItemInView(
      points.data(), static_cast<int>(points.size()), bodyTag, cellTag);
  if (!piece) return;
  TakeOver(of, *piece, view);
  piece->SetShowMode(of.GetShowMode());
  VekIAlias_var(piece)->SetAlias(VekIAlias_var(&of)->GetAlias());
}

static void AddArea(VekIDrawShape& of, const VekIHlrView_var& view,
                    const std::vector<LineCutter::Points>& contours) {
  const PackedContours packed(contours);
  VekIDftLinkableObject_var object;
  of.GetLinkableObject(object.Receive());
  VekIDrwHLREltFactory_var(view)->CreateDrawShapeInView(packed.Size(), packed.pointCounts.data(),
                                                        packed.coordinates.data(), 0, 0, object, nullptr, 0);
}

// ---- Doing them ----

void DrawnContent::Trim() const {
  for (const Cut& cut : cuts_) {
    if (cut.isWhole) continue;
    VekIDrawItem& item = *cut.item;
    if (cut.stretches.empty() && cut.polylines.empty()) {
      RemoveFromView(&item);
      continue;
    }
    for (std::size_t i = 1; i < cut.stretches.size(); ++i)
      AddPiece(item, view_, &cut.stretches[i], cut.isOccluded);
    for (std::size_t i = 1; i < cut.polylines.size(); ++i) AddPolyline(item, view_, cut.polylines[i]);
    if (!cut.stretches.empty()) {
      item.GetGeom()->SetLimits(cut.stretches[0]);
      if (VekIDftGenGeomResetData_var known = &item) known->ResetGeomData();
    } else {
      const PackedContours packed({cut.polylines[0]});
      VekIDftGenHybridItemData_var(&item)->SetCoordinates(packed.coordinates.data(), packed.pointCounts[0]);
    }
  }
  for (const Area& area : areas_) {
    if (area.isWhole) continue;
    for (std::size_t i = 1; i < area.pieces.size(); ++i) AddArea(*area.shape, view_, area.pieces[i]);
    if (area.pieces.empty()) {
      RemoveFromView(area.shape);
      continue;
    }
    WriteContours(*area.shape, area.pieces[0]);
  }
}

void DrawnContent::CopyTo(const VekIHlrView_var& target) const {
  const bool namesPoints = NamesPoints(target);
  for (const Cut& cut : cuts_) {
    if (cut.isOccluded) continue;
    VekIDrawItem& item = *cut.item;
    VekMathPoint2D* position = nullptr;
    if (SUCCEEDED(item.GetMathPoint(&position)) && position) {
      const std::unique_ptr<VekMathPoint2D> owned(position);
      if (cut.isWhole) AddPoint(item, target, *position, namesPoints);
    } else if (cut.isWhole && item.GetGeom()) {
      AddPiece(item, target, nullptr, false);
    } else if (cut.isWhole) {
      AddPolyline(item, target, ReadPolyline(*VekIDftGenHybridItemData_var(&item)));
    }
    if (cut.isWhole) continue;
    for (const VekCrvLimits& stretch : cut.stretches) AddPiece(item, target, &stretch, false);
    for (const Points& polyline : cut.polylines) AddPolyline(item, target, polyline);
  }
  for (const Area& area : areas_) {
    if (area.isWhole) AddArea(*area.shape, target, ReadContours(*area.shape));
    for (const std::vector<Points>& piece : area.pieces) AddArea(*area.shape, target, piece);
  }
}
