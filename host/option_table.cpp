// All options of ./draw, and the functions of the small ones.
#include <algorithm>

#include "host/annotations.h"
#include "host/checked_drawing.h"
#include "host/derived_views.h"
#include "host/dimensions.h"
#include "host/front_view.h"
#include "host/kept_drawing.h"
#include "host/only_parts.h"
#include "host/options.h"
#include "host/section.h"
#include "host/whole_parts.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/generation_spec.h"

// In the isometric view they would only confuse.
static void ShowHiddenLines(DrawnView& view) {
  if (view.place != kIsometricPlace) VekGetGenerated<VekIDftGenView>(view.view)->SetHiddenLinesMode(true);
}

static void DrawWithRasterEngine(DrawnView& view) {
  VekGetGenerated<VekIDftGenView>(view.view)->SetGenerativeParametersMode(VekDrwApproximateMode);
}

// How many pixels the picture has depends on the scale, so that the view is computed once more.
static void ShadeIsometricView(Drawing& drawing) {
  constexpr int kAsResolution = 3, kShadedWithEdges = 3;
  constexpr double kDpi = 300;
  DrawnView& view = drawing.GetMainView(kIsometricPlace);
  const VekIGenerSpec_var parameters = view.view;
  int mode = VekDrwExactMode;
  parameters->GetGenerationMode(&mode);
  if (mode == VekDrwExactMode) {
    VekGetGenerated<VekIDftGenView>(view.view)->SetShadedBackgroundMode(true);
  } else {  // nothing can stand behind lines from a grid: all of it becomes a picture
    parameters->SetRasterMode(kShadedWithEdges, true);
    parameters->Set3DColorInheritance(1);
  }
  parameters->SetRasterResolutionModes(kAsResolution, kAsResolution, kDpi, kDpi);
  view.isComputed = false;
}

static void BreakFrontView(const std::string& text, Request& request) {
  Range range;
  ReadValue(text, range);
  request.work.firstBreak = std::min({request.work.firstBreak, range.from, range.to});
  Calls(AddBreak)(text, request);
}

// The shell completes the names of folders with a slash.
static void NameDrawing(const std::string& file, Request& request) {
  const std::string name = file.substr(0, file.find_last_not_of('/') + 1);
  request.drawing = name.ends_with(kKeptDrawing) ? name : file;
}

const std::vector<Option>& ListOptions() {
  static const std::vector<Option> options = {
      {"-o", "FILE",
       "the drawing: .svg, .pdf or .png, or .drawing to keep it (drawing.svg when nothing is said)",
       NameDrawing},
      {"--script", "FILE", "let this Python file draw the sheet, instead of the usual views",
       [](const std::string& file, Request& request) { request.script = file; }},
      {"--section", "X,Y,X,Y…",
       "cut along this line of the top view; takes the place of the front or left view", Calls(AddSection)},
      {"--whole", "NAME",
       "leave the parts of this name uncut, as screws are drawn; may be given several times",
       Calls(KeepWhole)},
      {"--only", "NAME", "show the parts of this name, and leave out the others; may be given several times",
       Calls(ShowOnly)},
      {"--breakout", "X,Z,X,Z", "open the front view between these corners, down to the middle of the model",
       Calls(AddBreakout)},
      {"--break", "FROM,TO", "leave out of the front view what lies between these X", BreakFrontView},
      {"--auxiliary", "ANGLE", "add a view across the front view in this direction: 0 right, 90 up",
       Calls(AddAuxiliary)},
      {"--detail", "X,Z,RADIUS", "add this spot of the front view, at least twice as large",
       Calls(AddDetail)},
      {"--annotations", "", "add the views with notes that the parts of the model bring along",
       Calls(AddAnnotationViews)},
      {"--dimensions", "", "add the sizes of the model, each in the view that shows it best",
       [](const std::string&, Request& request) {
         request.work.hasDimensions = true;
         request.work.Add(CheckHasSizes);
       }},
      {"--shaded", "", "shade the isometric view", Calls(ShadeIsometricView)},
      {"--hidden", "", "show hidden lines too, dashed, in all views but the isometric one",
       Calls(ShowHiddenLines)},
      {"--raster", "",
       "find out what can be seen on a grid instead of exactly: for many equal parts with intricate faces; "
       "leaves out threads seen from the side, and may lack what is finer than the grid",
       Calls(DrawWithRasterEngine)},
      {"--clean", "RULE", "mend what this rule finds in a drawing that was kept",
       [](const std::string& rule, Request& request) {
         CheckIsRule(rule);
         request.cleaning = rule;
       }},
  };
  return options;
}
