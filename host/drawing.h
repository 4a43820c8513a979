// A drawing in the making: one sheet with the main views of a model, and those that derive from them.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "host/sheet_layout.h"
#include "host/values.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"

VEK_HANDLES(VekIPrdObject);

struct DrawnView : SheetView {
  VekIDftView_var view;
  // What it shows, in its own coordinates; empty for the whole model.
  VekMathBox2D shown;
  // The cutting line of a section, in X and Y of the model; empty for other views.
  ProfileLine cut;
  bool hasSeveralCuts = false;  // side by side, as its line is stepped or angled
  // How far it reaches where breaks close it up; empty without breaks.
  VekMathBox2D closed;
  // The longer one of its halves on the sides of a break; empty without breaks.
  VekMathBox2D half;
  std::vector<VekMathBox2D> opened;   // its breakouts
  std::vector<VekMathBox2D> leftOut;  // by its breaks
  bool isComputed = false;            // as it is to be
  bool hasFailed = false;             // a cross around its origin is all that it shows

  // False when it stays incomplete.
  bool Compute();
  // Breaks and raster views are drawn for one scale: that of the sheet is known late.
  bool IsToBeComputed() const;
};

class Drawing;

// What a drawing gets beyond the usual views. Preparations change the model before any view shows it. Steps
// make views or change some, looks change each view as soon as it is there: what derives from it may take
// them over.
struct DrawingWork {
  void Add(std::function<void(VekIPrdObject&)> preparation) {
    preparations.push_back(std::move(preparation));
  }
  void Add(std::function<void(Drawing&)> step) { steps.push_back(std::move(step)); }
  void Add(std::function<void(DrawnView&)> look) { looks.push_back(std::move(look)); }
  bool IsEmpty() const { return preparations.empty() && steps.empty() && looks.empty(); }

  std::vector<std::function<void(VekIPrdObject&)>> preparations;
  std::vector<std::function<void(Drawing&)>> steps;
  std::vector<std::function<void(DrawnView&)>> looks;
  double firstBreak = VekMathInfinite;  // the X of the model at which the front view is broken first
  bool hasDimensions = false;           // that come from the model
};

class Drawing {
 public:
  explicit Drawing(const VekIPrdObject_var& model);

  // All views are made, then laid out, then computed in the order in which they were made: what derives from
  // a view finds it finished. False when one of them stays incomplete. Refuses a model that shows nothing.
  bool Make(const DrawingWork& work);
  const VekDocument_var& GetDocument() const { return document_; }
  const VekISheet_var& GetSheet() const { return sheet_; }

  // ---- For steps

  // Makes views of the sources, at any position and without update.
  VekIDftGenViewFactory_var GetFactory() const { return sheet_; }
  VekIUnknownListImpl* GetSources() const { return sources_; }
  const VekIPrdObject_var& GetModel() const { return product_; }
  // The view in this place: the usual one, unless a step put another there before.
  DrawnView& GetMainView(SheetPlace place);
  // Takes a new view in. Where it stands and what it shows can be said until all steps are done.
  DrawnView& AddView(const VekIDftView_var& view, const std::string& name, SheetPlace place = kOtherPlace);
  // In the order in which they are computed.
  std::deque<DrawnView>& GetViews() { return views_; }
  // What the model fills in space.
  const VekMathBox& GetExtent() const { return model_; }
  // In the view's own coordinates.
  VekMathBox2D GetShown(const DrawnView& view) const;
  // Where the front view shows this X and Z of the model: a section shows its cutting line, which may run
  // aslant and have corners.
  static VekMathPoint2D See(const DrawnView& front, double x, double z);
  // Refuses what lies beside the view: "The detail lies beside …".
  void CheckIsWithin(const DrawnView& view, const VekMathBox2D& spot, const std::string& what) const;

 private:
  bool MeasureModel(double firstBreak);
  bool PlaceOrigin(const DrawnView& view, double firstBreak);

  VekIPrdObject_var product_;
  VekDocument_var document_;
  VekISheet_var sheet_;
  VekHandle<VekIUnknownListImpl> sources_;
  VekMathBox model_;
  VekMathPoint origin_;  // of all main views, in space
  std::vector<std::function<void(DrawnView&)>> looks_;
  std::deque<DrawnView> views_;  // views refer to each other
};

// Tells what the last update of the views lacks, as the panel of view errors does: sheet, view, severity,
// description. True when none is worse than a warning.
bool ListErrors(const VekISheet_var& sheet);
