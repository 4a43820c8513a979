/*
 * Works out what a cutter leaves of the lines, raster results, areas and pictures of a view, and
 * keeps that as a plan. The constructor makes the plan without changing the lines, areas or
 * pictures; Trim then applies it to the view itself, while CopyTo draws what is left into another
 * view. Rasters and lines are planned before areas, because areas may run along their zig-zags.
 * LeavesNothing and ListCutEnds only read the plan. It refers to the items of the view and does
 * not copy them, so whatever needs their uncut state has to be asked before Trim.
 */
#include "view_result/drawn_content.h"

#include <cmath>
#include <memory>

#include "computation/contours.h"
#include "early_items/isolation.h"
#include "early_items/item_pieces.h"
#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "view_result/points_generator.h"
#include "visualisation/zig_zags.h"

// ---- Working out the cuts ----

static LineCutter::Points ReadPolyline(VekIDftGenHybridItemData& data) {
  // The array is handed over by the call and freed here. It holds x and y in turn, so two points
  // take the indices 0 to 3.
  double* array = nullptr;
  int count = 0;
  data.GetCoordinates(&array, &count);
  const std::unique_ptr<double[]> coordinates(array);
  LineCutter::Points points;
  for (int i = 0; i < count; ++i) points.emplace_back(coordinates[2 * i], coordinates[2 * i + 1]);
  return points;
}

// The outcome is one of three: whole, cut into stretches or polylines, or gone, which is not whole
// and without pieces. Points are tried first and have no pieces: they stay or go. For the rest,
// the box settles the plain cases, and only what may be cut is really cut.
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
    // The limits are compared exactly, so a curve is whole only if the cutter gave its own limits
    // back. With limits 0 to 10, one stretch 0 to 10 is whole; 0 to 4 and 6 to 10 are not. A whole
    // curve thus still has a stretch in its list, so Trim and CopyTo test isWhole first.
    cut.isWhole = cut.stretches.size() == 1 && double(cut.stretches[0].GetStart()) == whole.GetStart() &&
                  double(cut.stretches[0].GetEnd()) == whole.GetEnd();
  } else if (VekIDftGenHybridItemData_var data = item) {
    cut.polylines = cutter.Cut(ReadPolyline(*data));
  }
  return cut;
}

DrawnContent::Area DrawnContent::CutShape(const VekIDrawShape_var& shape, const LineCutter& cutter,
                                          const ZigZagEnds& zigZags) {
  Area area{shape};
  const LineCutter::Fate fate = cutter.Judge(shape->GetBox2D());
  area.isWhole = fate == LineCutter::kStays && zigZags.IsEmpty();
  if (area.isWhole || fate == LineCutter::kGoes) return area;
  Contours contours = ReadContours(*shape);
  bool followsZigZags = false;
  // Every contour has to be straightened, so |= is used, which does not stop at the first hit as
  // || would. An area that stays but follows a zig-zag is not whole: its one piece is the
  // straightened outline, which Follow later fits to the zig-zags as they then are.
  for (Points& contour : contours) followsZigZags |= zigZags.Straighten(contour);
  area.isWhole = fate == LineCutter::kStays && !followsZigZags;
  if (!area.isWhole)
    area.pieces = fate == LineCutter::kStays ? std::vector<Contours>{contours} : cutter.CutArea(contours);
  return area;
}

// ---- Zig-zags ----

static double GetScaleOf(const VekIHlrView_var& view) {
  return VekGetScaleOnPaper(VekISpecObject_var(view)->GetFather());
}

static void AddZigZags(const std::vector<LineCutter::Points>& lines, double scale, ZigZagEnds& ends) {
  for (const LineCutter::Points& line : lines)
    for (std::size_t i = 1; i < line.size(); ++i) ends.Add(line[i - 1], line[i], scale);
}

// Reads rasters_ and cuts_, so both have to be filled before. It takes the zig-zags as they are
// before the cut, to match the contours that the areas still have.
ZigZagEnds DrawnContent::ListWholeZigZags() const {
  const double scale = GetScaleOf(view_);
  ZigZagEnds ends;
  for (const ClippedRaster& raster : rasters_) AddZigZags(raster.ListWholeZigZags(), scale, ends);
  for (const Cut& cut : cuts_)
    if (cut.item->GetGeom() && IsZigZag(cut.item)) ends.Add(cut.item->GetGeom(), scale);
  return ends;
}

ZigZagEnds DrawnContent::ListZigZags(const VekIHlrView_var& target) const {
  const double scale = GetScaleOf(target);
  ZigZagEnds ends;
  // Only areas follow zig-zags, so without areas there is nothing to look up.
  if (areas_.empty()) return ends;
  for (const ClippedRaster& raster : rasters_) AddZigZags(raster.ListZigZags(), scale, ends);
  for (const Cut& cut : cuts_) {
    if (!cut.item->GetGeom() || !IsZigZag(cut.item)) continue;
    if (cut.isWhole) ends.Add(cut.item->GetGeom(), scale);
    for (const VekCrvLimits& stretch : cut.stretches) {
      VekSurParam start, end;
      cut.item->GetGeom()->EvalOnSurface(stretch.GetStart(), &start);
      cut.item->GetGeom()->EvalOnSurface(stretch.GetEnd(), &end);
      // Two end points describe a stretch only if it is straight; stretches of other curves are
      // left out.
      if (VekPLine_var(cut.item->GetGeom())) ends.Add(start, end, scale);
    }
  }
  return ends;
}

// ---- Pictures ----

// Blanks what lies beside the outline, whose corners count in pixels of the image.
static void Mask(VekPixelImage& image, const std::vector<VekMathPoint2D>& outline) {
  constexpr unsigned kBlank = 0x00FFFFFF, kStays = 0xFFFFFFFF;
  std::vector<int> x, y;
  for (const VekMathPoint2D& corner : outline) {
    x.push_back(static_cast<int>(std::lround(corner.GetX())));
    y.push_back(static_cast<int>(std::lround(corner.GetY())));
  }
  const VekPixelImage_var mask = new VekPixelImage(image.GetWidth(), image.GetHeight(), VekPixelImage::kRGBA);
  VekMMIHelperRGBA drawing(mask);
  drawing.Clear(kBlank);
  drawing.FillPolygon(x.data(), y.data(), static_cast<int>(x.size()), kStays);
  const int format = image.GetFormat();
  // The mask is RGBA, so the image is brought to that format for the blend and then put back to
  // the one it came in.
  image.ChangeFormat(VekPixelImage::kRGBA);
  VekMMIHelperRGBA(&image).Blend(mask, 0, 0);
  image.ChangeFormat(format);
}

std::vector<VekDrwCapturedImage> CutPicture(const VekDrwCapturedImage& picture, const LineCutter& cutter) {
  const VekMathPoint2D low(picture.x, picture.y),
      high(picture.x + picture.GetWidth(), picture.y + picture.GetHeight());
  const LineCutter::Fate fate = cutter.Judge({low, high});
  // Hands back the same image, not a copy: DrawnContent::CutPicture tells by this that nothing was
  // cut.
  if (fate == LineCutter::kStays) return {picture};
  std::vector<VekDrwCapturedImage> pieces;
  if (fate == LineCutter::kGoes) return pieces;
  const LineCutter::Points frame{low, {high.GetX(), low.GetY()}, high, {low.GetX(), high.GetY()}};
  for (const std::vector<LineCutter::Points>& contours : cutter.CutArea({frame})) {
    VekMathBox2D box;
    for (const VekMathPoint2D& corner : contours[0]) box.AddPoint(corner);
    auto pixel = [&](double length) { return static_cast<int>(std::lround(length * picture.density)); };
    // Both edges are rounded and the width is their difference, so pieces that share an edge meet
    // without a gap. With x 10 and density 2, a box from 11.3 to 14.2 gives the edges 3 and 8,
    // hence a width of 5. From here on, low is a pixel row and hides the corner of the same name.
    const int left = pixel(box.GetXMin() - picture.x), low = pixel(box.GetYMin() - picture.y);
    const int width = pixel(box.GetXMax() - picture.x) - left,
              height = pixel(box.GetYMax() - picture.y) - low;
    if (width < 1 || height < 1) continue;
    // The place is worked out from the rounded pixels, not from the box, so the piece stays on the
    // pixel grid of the whole: in the example at 10 + 3 / 2 = 11.5.
    VekDrwCapturedImage piece{picture.image->CreateSubImage(left + 1, low + 1, width, height),
                              picture.x + left / picture.density, picture.y + low / picture.density,
                              picture.density};
    LineCutter::Points outline;
    for (const VekMathPoint2D& corner : contours[0])
      outline.emplace_back((corner.GetX() - piece.x) * piece.density,
                           (corner.GetY() - piece.y) * piece.density);
    Mask(*piece.image, outline);
    pieces.push_back(piece);
  }
  return pieces;
}

DrawnContent::Picture DrawnContent::CutPicture(const VekISpecObject_var& feature, const LineCutter& cutter) {
  const VekIDrwPicture_var picture = feature;
  VekDrwCapturedImage drawn;
  double width = 0, height = 0;
  // The last test keeps a width of zero, or one that is no number, out of the division below. What
  // cannot be read gets no pieces.
  if (FAILED(picture->GetPixelImage(drawn.image.Receive())) ||
      FAILED(picture->GetPosition(drawn.x, drawn.y)) || FAILED(picture->GetSize(width, height)) ||
      !(width > 0))
    return {feature};
  drawn.density = drawn.image->GetWidth() / width;
  Picture cut{feature, false, ::CutPicture(drawn, cutter)};
  // One piece alone proves nothing, as it may be a cut one; only the same image shows that the
  // picture stayed. The whole picture remains in pieces, so CopyTo and LeavesNothing need no case
  // for it.
  cut.isWhole = cut.pieces.size() == 1 && cut.pieces[0].image == drawn.image;
  return cut;
}

// ---- All of it ----

void DrawnContent::CutItems(LineCutter& cutter) {
  for (const VekIDrawItem_var& item : view_->GetDrawItemList()) cuts_.push_back(CutItem(item, cutter));
  // Occluded items come from a list of their own, which not every view need offer. The mark makes
  // Trim create their further pieces as occluded, and CopyTo leave them out.
  if (VekIHlrViewLists_var lists = view_)
    for (const VekIDrawItem_var& item : lists->GetOccludedDrawItemList()) {
      cuts_.push_back(CutItem(item, cutter));
      cuts_.back().isOccluded = true;
    }
}

std::vector<VekIDftHRVStabilizer_var> ListRasterResults(VekIHlrView& view) {
  std::vector<VekIDftHRVStabilizer_var> results;
  VekIUnknownList_var list;
  unsigned count = 0;
  if (SUCCEEDED(view.GetHRVStabilizerList(list.Receive())) && list) list->Count(&count);
  for (unsigned i = 0; i < count; ++i)
    list->Item(i, VekIDftHRVStabilizer::ClassId(), results.emplace_back().ReceiveAny());
  return results;
}

DrawnContent::DrawnContent(const VekIHlrView_var& view, LineCutter& cutter) : view_(view) {
  for (const VekIDftHRVStabilizer_var& result : ListRasterResults(*view))
    rasters_.emplace_back(result, cutter);
  // Lines are planned one by one only where no raster result exists.
  if (rasters_.empty()) CutItems(cutter);
  const VekIHlrView::Objects shapes = view->GetShapeList();
  const ZigZagEnds zigZags = shapes.Size() ? ListWholeZigZags() : ZigZagEnds();
  for (const VekIDrawShape_var shape : shapes) areas_.push_back(CutShape(shape, cutter, zigZags));
  for (const VekISpecObject_var picture : view->GetImageList())
    if (VekIDrwPicture_var(picture)) pictures_.push_back(CutPicture(picture, cutter));
}

bool DrawnContent::LeavesNothing() const {
  for (const Cut& cut : cuts_)
    if (cut.isWhole || !cut.stretches.empty() || !cut.polylines.empty()) return false;
  for (const ClippedRaster& raster : rasters_)
    if (!raster.IsEmpty()) return false;
  for (const Area& area : areas_)
    if (area.isWhole || !area.pieces.empty()) return false;
  for (const Picture& picture : pictures_)
    if (!picture.pieces.empty()) return false;
  return true;
}

// Lists the ends that the cut made, not those that the curves had before. With limits 0 to 10 and
// the stretches 0 to 4 and 6 to 10, these are 4 and 6. It has to run before Trim, which sets the
// limits to 0 to 4, so that 4 would pass for an old end.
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

static void AddPiece(VekIDrawItem& of, const VekIHlrView_var& view, const VekCrvLimits* stretch,
                     bool isOccluded) {
  const VekIDrwHLREltFactory_var factory = view;
  VekPCurve* curve = VekCopyCurve(*of.GetGeom(), stretch);
  if (!curve) return;
  const VekIDrawItem_var piece =
      isOccluded ? factory->CreateOccludedGenItem(curve, nullptr, of.GetShowMode(), nullptr)
                 : factory->CreateGenItem(curve, nullptr, of.GetShowMode(), nullptr);
  if (piece) VekTakeOverItem(of, *piece, view, 1);
}

static void AddPoint(VekIDrawItem& of, const VekIHlrView_var& view, VekMathPoint2D position, bool isNamed) {
  const VekIDrawItem_var point = VekIDrwHLREltFactory_var(view)->CreateGenPointInView(&position);
  if (!point) return;
  VekTakeOverItem(of, *point, view, 1);
  VekVertex_var vertex;
  if (SUCCEEDED(of.GetPersistentProvVertex(vertex, 1)) && vertex) point->SetPersistentProvVertex(vertex);
  if (SUCCEEDED(of.GetTemporaryProvVertex(vertex)) && vertex) point->SetTemporaryProvVertex(vertex);
  VekIAlias_var(point)->SetAlias(isNamed ? VekIAlias_var(&of)->GetAlias() : VekUnicodeString());
}

static void AddPolyline(VekIDrawItem& of, const VekIHlrView_var& view, const LineCutter::Points& points) {
  // The tags stay 1 if the item does not fill them in.
  int bodyTag = 1, cellTag = 1;
  VekIDftGenHybridItemData_var(&of)->GetTags(&bodyTag, &cellTag);
  const VekIDrawItem_var piece = VekIDrwHLREltFactory_var(view)->CreateHybridItemInView(
      points.data(), static_cast<int>(points.size()), bodyTag, cellTag);
  if (!piece) return;
  VekTakeOverItem(of, *piece, view, 1);
  piece->SetShowMode(of.GetShowMode());
  VekIAlias_var(piece)->SetAlias(VekIAlias_var(&of)->GetAlias());
}

// Takes the contours by value, so the plan stays as it is and can be copied to several targets.
static Contours Follow(const ZigZagEnds& zigZags, Contours contours) {
  for (LineCutter::Points& contour : contours) zigZags.Follow(contour);
  return contours;
}

static void AddPicture(const VekDrwCapturedImage& picture, const VekIHlrView_var& view) {
  VekIDrwHLREltFactory_var(view)->CreatePictureInView(picture.image, picture.x, picture.y, picture.density);
}

// ---- Doing them ----

void DrawnContent::Trim() const {
  // Listed before the loops below, since they change the rasters and curves that it reads.
  const ZigZagEnds zigZags = ListZigZags(view_);
  for (const ClippedRaster& raster : rasters_) {
    raster.Trim();
    if (raster.IsEmpty()) RemoveFromView(raster.GetSource());
  }
  for (const Cut& cut : cuts_) {
    if (cut.isWhole) continue;
    VekIDrawItem& item = *cut.item;
    if (cut.stretches.empty() && cut.polylines.empty()) {
      RemoveFromView(&item);
      continue;
    }
    // The item itself becomes the first piece, and new ones are made for the others. They come
    // first because they copy the curve of the item, which SetLimits then narrows to the first
    // stretch.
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
    for (std::size_t i = 1; i < area.pieces.size(); ++i)
      AddAreaLike(*area.shape, view_, Follow(zigZags, area.pieces[i]));
    if (area.pieces.empty()) {
      RemoveFromView(area.shape);
      continue;
    }
    WriteContours(*area.shape, Follow(zigZags, area.pieces[0]));
  }
  for (const Picture& picture : pictures_) {
    if (picture.isWhole) continue;
    // No piece takes over the old picture, so it is removed even if it has pieces.
    for (const VekDrwCapturedImage& piece : picture.pieces) AddPicture(piece, view_);
    RemoveFromView(picture.feature);
  }
}

void DrawnContent::CopyTo(const VekIHlrView_var& target) const {
  for (const ClippedRaster& raster : rasters_) raster.CopyTo(*VekIDrwHLREltFactory_var(target));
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
    // A whole curve may still have its one stretch in the list and would be drawn twice without
    // this.
    if (cut.isWhole) continue;
    for (const VekCrvLimits& stretch : cut.stretches) AddPiece(item, target, &stretch, false);
    for (const Points& polyline : cut.polylines) AddPolyline(item, target, polyline);
  }
  // Uses the scale of the target, not of the view that the areas come from.
  const ZigZagEnds zigZags = ListZigZags(target);
  for (const Area& area : areas_) {
    if (area.isWhole) AddAreaLike(*area.shape, target, ReadContours(*area.shape));
    for (const std::vector<Points>& piece : area.pieces)
      AddAreaLike(*area.shape, target, Follow(zigZags, piece));
  }
  for (const Picture& picture : pictures_)
    for (const VekDrwCapturedImage& piece : picture.pieces) AddPicture(piece, target);
}
