#include "host/sheet_room.h"

#include <memory>

#include "host/marks.h"
#include "host/sheet_layout.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"

VekMathBox2D PutOnSheet(const VekIDftView_var& view, const std::vector<VekMathPoint2D>& points) {
  const VekDftGenCoordConvertor convertor(view);
  VekMathBox2D onSheet;
  for (const VekMathPoint2D& point : points) {
    double x = 0, y = 0;
    convertor.ViewToSheet(point.GetX(), point.GetY(), x, y);
    onSheet.AddPoint({x, y});
  }
  return onSheet;
}

VekMathBox2D GetPlaceOfDimensions(const VekIDftView_var& view) {
  return PutOnSheet(view, VekListEndsOfDimensions(VekIView_var(view)));
}

std::vector<VekMathBox2D> ListMarksOnSheet(const VekIDftView_var& view) {
  std::vector<VekMathBox2D> boxes;
  for (const VekISpecObject_var& mark : VekIView_var(view)->GetCallouts())
    for (std::vector<VekMathPoint2D>& part : ListPartsOfMark(mark)) {
      for (VekMathPoint2D& end : part) GetPointInBrokenView(view, VekMathPoint2D(end), end);
      boxes.push_back(PutOnSheet(view, part));
    }
  return boxes;
}

SheetRoom::SheetRoom(const VekISheet_var& sheet) {
  const VekSheetSize size = VekGetSheetSize(sheet);
  frame_ = GetRoomOnSheet(size.width, size.height);
  centringMarks_ = ListCentringMarks(size.width, size.height);
  for (const VekIDftView_var view : sheet->GetViews()) Measure(view);
}

// What it shows of the model, its marks, its sizes, and all that is written there.
void SheetRoom::Measure(const VekIDftView_var& view) {
  std::vector<VekMathBox2D>& taken = taken_[view->GetImpl(0)];
  taken = ListMarksOnSheet(view);
  if (const VekMathBox2D sizes = GetPlaceOfDimensions(view); !sizes.IsEmpty()) taken.push_back(sizes);
  const VekIGenerSpec_var parameters = view;
  const std::unique_ptr<VekDraftingBox2D> shown(parameters ? parameters->GetBox2D() : nullptr);
  if (shown && !shown->IsEmpty()) taken.push_back(PutOnSheet(view, ListCorners(*shown)));
  VekListValVekBaseUnknown_var texts;
  VekIView_var(view)->ListElements(VekIDrwText::ClassId(), texts);
  for (const VekIDrwText_var text : texts) {
    VekMathPoint2D corners[4];
    if (SUCCEEDED(text->GetBoundingBox(corners)))
      taken.push_back(PutOnSheet(view, {std::begin(corners), std::end(corners)}));
  }
}

VekRoomOnSheet SheetRoom::GetRoomOf(const VekIDftView_var& view, const VekMathBox2D& area) const {
  VekRoomOnSheet room{frame_, centringMarks_};
  for (const auto& [other, taken] : taken_)
    for (const VekMathBox2D& box : taken)
      if (other != view->GetImpl(0) && (area.IsEmpty() || area.Intersects(box))) room.taken.push_back(box);
  return room;
}
