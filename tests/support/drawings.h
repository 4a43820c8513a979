// A fresh drawing, and its one sheet.
#pragma once

#include "platform/drafting/drawing_model.h"

struct DrawingFixture {
  VekDocument_var document = VekCreateDrawing("Test");
  VekIDrawing_var drawing = VekGetDrawing(document);
  VekISheet_var sheet = drawing->GetSheets()[1];
  VekIDrwFactory_var factory = document->GetSpecContainer();

  // A generative view on the sheet, looking at the XY plane from above.
  VekIView_var AddView(double x, double y, const char* name, const VekMathPlane& plane = {}) const {
    VekIDftView_var view;
    VekIDftSheet_var(sheet)->CreateView(x, y, plane, 1, name, view.Receive());
    return view;
  }
};
