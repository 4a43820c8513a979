#include "host/scripted_drawing.h"

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "host/marks.h"
#include "host/refusal.h"
#include "host/sheet_layout.h"
#include "host/sheet_room.h"
#include "platform/drafting/assembly_update.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/view_scripting.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/products/structure.h"
#include "platform/python/python.h"

// Whoever runs the script reads it. From a pipe that can be done only once.
static bool IsPipe(const std::string& script) {
  std::error_code error;
  const std::filesystem::file_status status = std::filesystem::status(script, error);
  return std::filesystem::is_fifo(status) || std::filesystem::is_character_file(status);
}

void CheckScript(const std::string& script) {
  if (IsPipe(script)) return;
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

// Warns of a view that leaves the frame. False when a part of it lies off the paper, where nobody sees it.
static bool IsOnPaper(const VekIView_var& view, const VekMathBox2D& shown, const VekSheetSize& size) {
  const auto holds = [&](VekMathBox2D room) {
    constexpr double kRounding = 1e-3;
    room.Inflate(kRounding);
    return room.Contains(shown.GetLow()) && room.Contains(shown.GetHigh());
  };
  if (holds(GetFrameOnSheet(size.width, size.height))) return true;
  const VekIGenerSpec_var parameters = view->GetGenerSpec();
  const bool isSection = parameters->GetSection() && view->GetViewType() != VekDrwDetailView;
  const char* const advice = isSection || parameters->GetProjection()
                                 ? "Give it, or the view with which it stands in line, another place"
                                 : "Give it another place";
  std::fprintf(
      stderr,
      "%s leaves the frame of the sheet: it covers X %.9g to %.9g and Y %.9g to %.9g, in millimetres. "
      "%s, or choose a smaller scale.\n",
      VekIAlias_var(view)->GetAlias().ConvertToChar(), std::nearbyint(shown.GetXMin()),
      std::nearbyint(shown.GetXMax()), std::nearbyint(shown.GetYMin()), std::nearbyint(shown.GetYMax()),
      advice);
  return holds({{0, 0}, {size.width, size.height}});
}

// No update says so: a view without links is left as it is.
static bool HasModel(const VekIView_var& view) {
  const VekIADrawingGenView_var asked = view;
  int links = 0;
  if (!asked || FAILED(asked->GetLinkCount(links)) || links) return true;
  std::fprintf(
      stderr,
      "%s has no links to the model, and shows what it showed before. Add a link, or leave the view out.\n",
      VekIAlias_var(view)->GetAlias().ConvertToChar());
  return false;
}

bool ScriptedDrawing::Finish() {
  VekListValVekIPLMUpdateError_var errors;  // the views keep them, too, with all that they have to say
  bool isRight = VekUpdateAssembly(VekIAssemblyUpdateActor_var(sheet_->GetDrawing()), errors);
  const VekSheetSize size = VekGetSheetSize(sheet_);
  SheetRoom room(sheet_);
  for (const VekIDftView_var view : sheet_->GetViews()) {
    const VekIGenerSpec_var parameters = VekIView_var(view)->GetGenerSpec();
    if (!parameters) continue;
    isRight &= HasModel(view);
    const std::unique_ptr<VekDraftingBox2D> shown(parameters->GetBox2D());
    if (!shown || shown->IsEmpty()) continue;
    const VekMathBox2D onSheet = PutOnSheet(view, ListCorners(*shown));
    isRight &= IsOnPaper(view, onSheet, size);
    AddTitle(view, {GetMiddle(onSheet).GetX(), onSheet.GetYMax()}, room);
  }
  PlaceLetters(sheet_);
  return isRight;
}
