// A drawing that a script makes: one sheet, which is the script's alone.
#pragma once

#include <string>

#include "platform/drafting/sheets.h"
#include "platform/features/feature.h"

VEK_HANDLES(VekDocument);
VEK_HANDLES(VekIPrdObject);

class ScriptedDrawing {
 public:
  // Throws a Refusal that says where the script stopped, and why.
  ScriptedDrawing(const VekIPrdObject_var& model, const std::string& script);

  // Brings all views up to date, and writes titles above them. Tells which ones leave the frame, or have no
  // model. False when one stays incomplete, or lies off the paper.
  bool Finish();
  const VekDocument_var& GetDocument() const { return document_; }
  const VekISheet_var& GetSheet() const { return sheet_; }

 private:
  VekDocument_var document_;
  VekISheet_var sheet_;
};

// Refuses a file that can't be a script. Ask before long work.
void CheckScript(const std::string& script);
