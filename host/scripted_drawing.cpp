#include "host/scripted_drawing.h"

#include <fstream>

#include "host/marks.h"
#include "host/refusal.h"
#include "host/sheet_room.h"
#include "platform/drafting/assembly_update.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/products/structure.h"
#include "platform/python/python.h"

void CheckScript(const std::string& script) {
  std::ifstream file(script);
  if (!file || file.peek() == std::ifstream::traits_type::eof())
    throw Refusal(script + " holds no script. Write one in Python; examples/bracket.py shows how.");
}

// All parts are made of it, as far as no part has a material of its own.
static VekISpecObject_var MakeMaterial(const VekIPrdObject_var& model, const VekDocument_var& drawing) {
  VekISpecObject_var feature;
  VekOsmSUHandler("DrwFeatureMaterial").Instanciate(feature, drawing->GetSpecContainer());
  VekMatAppliedAccess::SetMaterial(VekILinkableObject_var(model)->GetDocument(), VekCreateMaterial(feature));
  return feature;
}

ScriptedDrawing::ScriptedDrawing(const VekIPrdObject_var& model, const std::string& script)
    : document_(VekCreateDrawing(VekIAlias_var(model)->GetAlias())),
      sheet_(VekGetDrawing(document_)->GetSheets()[1]) {
  const VekLettersWait wait;  // for all views: each mark would look for room anew
  const VekUnicodeString problem =
      VekRunPython(script.c_str(), {{"sheet", sheet_},
                                    {"model", model},
                                    {"material", MakeMaterial(model, document_)},
                                    {"properties", new VekDftGenViewProperties}});
  if (!problem.IsEmpty()) throw Refusal(problem.ConvertToChar());
}

// The highest point over the middle of what the view shows, on the sheet.
static VekMathPoint2D FindTop(const VekIDftView_var& view, const VekDraftingBox2D& shown) {
  const VekDftGenCoordConvertor convertor(view);
  VekMathBox2D onSheet;
  for (const VekMathPoint2D& corner :
       {shown.GetLow(), shown.GetHigh(), VekMathPoint2D(shown.GetXMin(), shown.GetYMax()),
        VekMathPoint2D(shown.GetXMax(), shown.GetYMin())}) {
    double x = 0, y = 0;
    convertor.ViewToSheet(corner.GetX(), corner.GetY(), x, y);
    onSheet.AddPoint({x, y});
  }
  return {(onSheet.GetXMin() + onSheet.GetXMax()) / 2, onSheet.GetYMax()};
}

bool ScriptedDrawing::Finish() {
  VekListValVekIPLMUpdateError_var errors;  // the views keep them, too, with all that they have to say
  const bool isRight = VekUpdateAssembly(VekIAssemblyUpdateActor_var(sheet_->GetDrawing()), errors);
  SheetRoom room(sheet_);
  for (const VekIDftView_var view : sheet_->GetViews()) {
    const VekIGenerSpec_var parameters = VekIView_var(view)->GetGenerSpec();
    const std::unique_ptr<VekDraftingBox2D> shown(parameters ? parameters->GetBox2D() : nullptr);
    if (shown && !shown->IsEmpty()) AddTitle(view, FindTop(view, *shown), room);
  }
  PlaceLetters(sheet_);
  return isRight;
}
