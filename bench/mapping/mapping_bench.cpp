// Views in which the user changed many edges: what it costs to record the changes, and to find the changed
// edges again after an update. Twice as many edges must take twice as long.
#include <benchmark/benchmark.h>

#include "platform/drafting/elements.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/products.h"

namespace {

// Brackets in a field, with hidden lines and threads: some 57 edges each.
struct Field : DrawingFixture {
  // MakeRoot runs while the members are being initialised and uses products and product, which
  // therefore stand before root in the class. shown takes root and stands after it. In another
  // order they would be used before they are built.
  explicit Field(int brackets) : root(MakeRoot(brackets)) {}
  VekIPrdObject_var MakeRoot(int brackets) const {
    VekIPrdObject_var made = VekProductServices::CreateProduct(products, "Field");
    // Rows of 20, with steps of 120 in x and 100 in y: instance 45 is moved to (600, 200, 0) and
    // called Bracket.45. All are instances of one product, so ChangeModel reaches them with a
    // single edit.
    for (int i = 0; i < brackets; ++i)
      VekProductServices::AddInstance(made, product,
                                      VekMathTransformation(VekMathVector(i % 20 * 120, i / 20 * 100, 0)),
                                      ("Bracket." + std::to_string(i)).c_str());
    return made;
  }
  // The hole grows with each call, so the update that follows meets a model unlike the last. The
  // view is not updated here: callers do that with the clock running.
  void ChangeModel() {
    VekFields(bracket.hole).SetDouble("Diameter", VekFields(bracket.hole).GetDouble("Diameter") + 0.1);
    bracket.Update();
  }

  Bracket bracket;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bracket");
  VekIPrdObject_var content = VekProductServices::AddRepresentation(product, bracket.document);
  VekIPrdObject_var root;
  ChangedView shown{AddView(100, 100, "View", ChangedView::Plane()), root, true};
};

using Change = void (*)(Field&, const VekIDrawItem_var&);
void Color(Field&, const VekIDrawItem_var& item) {
  ChangedView::Color(item, 255, 0, 0);
}
void Delete(Field& field, const VekIDrawItem_var& item) {
  field.shown.Delete(item);
}
void ChangeHalf(Field& field, Change change) {
  // Fetched once, before the first change, so that deleting does not shift the places. Lists count
  // from one: of 57 items the 29 at odd places are changed.
  ChangedView::Items items = field.shown.Feature()->GetDrawItemList();
  for (int i = 1; i <= items.Size(); i += 2) change(field, items[i]);
}

// Changes stay in the view, so each pass needs a Field of its own, built and destroyed while the
// clock stands. The counter is read before reset takes the view away. PauseTiming needs a running
// clock, hence the ResumeTiming at the end of the pass.
void Record(benchmark::State& state, Change change) {
  for (auto _ : state) {
    state.PauseTiming();
    auto field = std::make_unique<Field>(static_cast<int>(state.range(0)));
    state.ResumeTiming();
    ChangeHalf(*field, change);
    state.PauseTiming();
    state.counters["elements"] = field->shown.Elements().Size();
    field.reset();
    state.ResumeTiming();
  }
}

// A part of many teeth, in a raster view: each has some ten lines, all in one result.
struct Comb : DrawingFixture {
  explicit Comb(int teeth) {
    // An outline of 4 * teeth + 2 corners. Two teeth give (0,50), then (0,0) (5,0) (5,20) (10,20),
    // then (10,0) (15,0) (15,20) (20,20), and last (20,50): teeth 5 wide and 20 long, with gaps of
    // 5.
    std::vector<VekMathPoint2D> corners{{0, 50}};
    for (double x = 0; x < 10 * teeth; x += 10)
      for (const VekMathPoint2D& corner : {VekMathPoint2D(x, 0), {x + 5, 0}, {x + 5, 20}, {x + 10, 20}})
        corners.push_back(corner);
    corners.emplace_back(10 * teeth, 50);
    plate = part.factory->CreatePad(ExampleSketch(part, 0).AddPolygon(corners), 10);
    part.Update();
    // Set before Show, so that the first result is already a raster one.
    view->GetGenerSpec()->SetGenerationMode(VekDrwApproximateMode);
    shown.Show(product.root);
  }
  ChangedView::Items Lines() const { return shown.Feature()->GetDrawItemList(); }
  void ChangeModel() {
    VekFields(plate).SetDouble("Length", VekFields(plate).GetDouble("Length") + 1);
    part.Update();
  }

  ExamplePart part{"Comb"};
  // Built from part, as shown is from view: each must be declared after what it is made from.
  const PartInProduct product{part};
  VekISpecObject_var plate;
  VekIView_var view = AddView(100, 100, "View", ChangedView::Plane());
  ChangedView shown{view};
};

void DeleteRasterLine(const VekIDrawItem_var& line) {
  VekIDftDelegatedDelete_var(line)->Delete();
}
void ColorRasterLine(const VekIDrawItem_var& line) {
  ChangedView::Color(line, 255, 0, 0);
}

void RecordRaster(benchmark::State& state, void (*change)(const VekIDrawItem_var&)) {
  for (auto _ : state) {
    state.PauseTiming();
    auto comb = std::make_unique<Comb>(static_cast<int>(state.range(0)));
    const ChangedView::Items lines = comb->Lines();
    state.ResumeTiming();
    for (const VekIDrawItem_var& line : lines) change(line);
    state.PauseTiming();
    state.counters["lines"] = lines.Size();
    comb.reset();
    state.ResumeTiming();
  }
}

// As users do it, each in a transaction of its own, which can be undone.
void ColorOneByOne(const ChangedView::Items& lines) {
  for (const VekIDrawItem_var& line : lines) {
    // A transaction for each line leaves as many steps to undo as there are lines, which
    // UndoRasterOneByOne then takes back.
    VekUndoManager::Begin("Color");
    ColorRasterLine(line);
    VekUndoManager::Commit();
  }
}
void RecordRasterOneByOne(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto comb = std::make_unique<Comb>(static_cast<int>(state.range(0)));
    const ChangedView::Items lines = comb->Lines();
    state.ResumeTiming();
    ColorOneByOne(lines);
    state.PauseTiming();
    state.counters["lines"] = lines.Size();
    comb.reset();
    state.ResumeTiming();
  }
}
void UndoRasterOneByOne(benchmark::State& state) {
  const Comb comb(static_cast<int>(state.range(0)));
  const ChangedView::Items lines = comb.Lines();
  state.counters["lines"] = lines.Size();
  for (auto _ : state) {
    state.PauseTiming();
    ColorOneByOne(lines);
    state.ResumeTiming();
    // Goes on until Undo no longer answers S_OK, so the steps need not be counted. As the colors
    // are taken back, one comb serves all passes, where RecordRasterOneByOne builds a new one each
    // time.
    while (VekUndoManager::Undo() == S_OK) {
    }
  }
}

void UpdateRaster(benchmark::State& state, void (*change)(const VekIDrawItem_var&)) {
  Comb comb(static_cast<int>(state.range(0)));
  // Done once and not timed. Each timed update then meets these changes on a model that has just
  // grown by 1.
  for (const VekIDrawItem_var& line : comb.Lines()) change(line);
  state.counters["changes"] = comb.shown.Elements().Size();
  for (auto _ : state) {
    state.PauseTiming();
    comb.ChangeModel();
    state.ResumeTiming();
    comb.shown.Update();
  }
}

// A plate behind a fence: one edge of it is seen in a piece between any two bars.
struct Fence : DrawingFixture {
  // The plate's lower edge lies at y = 10, and the bars, 5 wide in steps of 10, cover y from 0 to
  // 30. With 3 bars the edge shows at x from 5 to 10, 15 to 20 and 25 to 30.
  Fence(int bars, int mode) {
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, kEdge, 10 * bars, 50), 2);
    ExampleSketch profile(part, 10);
    for (int i = 0; i < bars; ++i) profile.AddRectangle(10 * i, 0, 10 * i + 5, 30);
    part.factory->CreatePad(profile, 5);
    part.Update();
    view->GetGenerSpec()->SetGenerationMode(mode);
    shown.Show(product.root);
  }
  ChangedView::Items ListPieces() const {
    ChangedView::Items pieces;
    for (const VekIDrawItem_var& item : shown.Feature()->GetDrawItemList()) {
      double start[2], end[2];
      // The arrays start out unset, so success is tested before they are read, and an item without
      // end points is passed over. Both ends must lie on the edge: the side of a bar crosses y =
      // 10, but ends at 0 and 30.
      if (SUCCEEDED(IDMCurve2D_var(item)->GetEndPoints(start, end)) && std::abs(start[1] - kEdge) < 1e-3 &&
          std::abs(end[1] - kEdge) < 1e-3)
        pieces.Append(item);
    }
    return pieces;
  }

  // Places the edge in the model and finds it again in the drawing. That works because the view's
  // axes are the model's x and y.
  static constexpr double kEdge = 10;
  ExamplePart part{"Fence"};
  const PartInProduct product{part};
  VekIView_var view =
      AddView(100, 100, "View", {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)});
  ChangedView shown{view};
};
void UpdatePieces(benchmark::State& state, int mode) {
  const Fence fence(static_cast<int>(state.range(0)), mode);
  for (const VekIDrawItem_var& piece : fence.ListPieces()) ChangedView::Color(piece, 255, 0, 0);
  for (auto _ : state) fence.shown.Update();
}
void RecordPieces(benchmark::State& state, int mode) {
  for (auto _ : state) {
    state.PauseTiming();
    auto fence = std::make_unique<Fence>(static_cast<int>(state.range(0)), mode);
    const ChangedView::Items pieces = fence->ListPieces();
    state.ResumeTiming();
    for (const VekIDrawItem_var& piece : pieces) ChangedView::Color(piece, 255, 0, 0);
    state.PauseTiming();
    state.counters["pieces"] = pieces.Size();
    fence.reset();
    state.ResumeTiming();
  }
}

// The same of many bodies: each has a result of its own.
void RecordRasterOfMany(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto field = std::make_unique<Field>(static_cast<int>(state.range(0)));
    // The view is the father of the generated feature. The lines are listed only after the update
    // below, which is the first in the new mode.
    VekIView_var(VekISpecObject_var(field->shown.Feature())->GetFather())
        ->GetGenerSpec()
        ->SetGenerationMode(VekDrwApproximateMode);
    field->shown.Update();
    const ChangedView::Items lines = field->shown.Feature()->GetDrawItemList();
    state.ResumeTiming();
    for (const VekIDrawItem_var& line : lines) ColorRasterLine(line);
    state.PauseTiming();
    state.counters["lines"] = lines.Size();
    field.reset();
    state.ResumeTiming();
  }
}

// The user gives each of many products a look of its own.
void UpdateProducts(benchmark::State& state, int mode) {
  Field field(static_cast<int>(state.range(0)));
  VekIView_var(VekISpecObject_var(field.shown.Feature())->GetFather())
      ->GetGenerSpec()
      ->SetGenerationMode(mode);
  const VekIDftGen2DTo3DStabilizerTable_var table = VekFields(field.shown.Feature()).GetFeature("GMETable");
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  VekListValVekBaseUnknown_var brackets;
  VekIPLMProducts_var(field.root)->ListChildren(VekIPrdObject::ClassId(), brackets);
  // The looks go to the occurrences, each found by its path of one bracket below the root, and
  // into the feature's table, not to drawn items. This is done once; what is timed is the update
  // after the hole has changed.
  for (const VekIPrdObject_var bracket : brackets)
    table->ApplyOverloadGraphicProperties(VekIPrdObject_var(FindOccurrence(field.root, {bracket})), red);
  for (auto _ : state) {
    state.PauseTiming();
    field.ChangeModel();
    state.ResumeTiming();
    field.shown.Update();
  }
}

// Each tooth of the comb is cut, and makes an area of its own.
struct CutComb : Comb {
  // The constructor of Comb has already shown the view in raster mode without a box, so a second
  // update at the end is needed for both settings.
  CutComb(int teeth, int mode) : Comb(teeth) {
    view->GetGenerSpec()->SetGenerationMode(mode);
    const VekIDftGenView_var generation = shown.Feature();
    const double end = 10.0 * teeth + 10;
    // One corner and the ends of the three edges that leave it. For 100 teeth the box runs from
    // -10 to 1010 in x and from 10 to 100 in y. Its side at y = 10 goes through the teeth, which
    // reach from 0 to 20.
    generation->SetBox3DPoints({-10, 10, -10}, {end, 10, -10}, {-10, 100, -10}, {-10, 10, 100});
    generation->SetBox3DClipping(0, 0);
    shown.Update();
  }
  void Change() const {
    bool isDeleted = false;
    for (const VekBaseUnknown_var& area : shown.Feature()->GetShapeList())
      if (isDeleted = !isDeleted; isDeleted)
        VekISpecObject_var(shown.Feature())->Remove(area);
      else
        VekDftVisPropertiesToolbox::SetShowMode(area, 1);
  }
};

void RecordAreas(benchmark::State& state, int mode) {
  for (auto _ : state) {
    state.PauseTiming();
    auto comb = std::make_unique<CutComb>(static_cast<int>(state.range(0)), mode);
    state.ResumeTiming();
    comb->Change();
    state.PauseTiming();
    state.counters["changes"] = comb->shown.Elements().Size();
    comb.reset();
    state.ResumeTiming();
  }
}
void UpdateAreas(benchmark::State& state, bool areChanged) {
  CutComb comb(static_cast<int>(state.range(0)), VekDrwExactMode);
  // Without the changes the same updates give a base line: what the other run takes beyond it is
  // the price of the changes.
  if (areChanged) comb.Change();
  for (auto _ : state) {
    state.PauseTiming();
    comb.ChangeModel();
    state.ResumeTiming();
    comb.shown.Update();
  }
  state.counters["areas"] = comb.shown.Feature()->GetShapeList().Size();
}

// The user deletes half of the lines of one large part, and the next update does it again.
void DeleteFromOnePart(benchmark::State& state) {
  const Comb comb(static_cast<int>(state.range(0)));
  comb.view->GetGenerSpec()->SetGenerationMode(VekDrwExactMode);
  // Comb starts in raster mode, so the lines are listed only after this update in exact mode.
  comb.shown.Update();
  const ChangedView::Items lines = comb.Lines();
  state.counters["lines"] = lines.Size();
  for (auto _ : state) {
    for (int i = 1; i <= lines.Size(); i += 2) comb.shown.Delete(lines[i]);
    // The model stays as it is, so the feature is marked out of date by hand to give the update
    // something to do.
    VekISpecObject_var(comb.shown.Feature())->SetUpToDate(false);
    comb.shown.Update();
  }
}

// An update of the changed model.
void Update(benchmark::State& state, Change change) {
  Field field(static_cast<int>(state.range(0)));
  ChangeHalf(field, change);
  for (auto _ : state) {
    state.PauseTiming();
    field.ChangeModel();
    state.ResumeTiming();
    field.shown.Update();
  }
}

}  // namespace

// Written behind a registration, hence the arrow at its start. With the iterations fixed at one,
// the library does not call the function again and again, set-up included, to find a number of
// passes.
#define SIZES ->Unit(benchmark::kMillisecond)->Arg(100)->Arg(200)->Arg(400)->Iterations(1)
BENCHMARK_CAPTURE(Record, colors, Color) SIZES;
BENCHMARK_CAPTURE(Record, deletions, Delete) SIZES;
// Changes no item, so this run shows the cost of the update alone, to set beside the two below.
BENCHMARK_CAPTURE(Update, nothing, [](Field&, const VekIDrawItem_var&) {}) SIZES;
BENCHMARK_CAPTURE(Update, colors, Color) SIZES;
BENCHMARK_CAPTURE(Update, deletions, Delete) SIZES;
BENCHMARK_CAPTURE(UpdateProducts, exact, VekDrwExactMode) SIZES;
BENCHMARK_CAPTURE(UpdateProducts, raster, VekDrwApproximateMode) SIZES;
#define TEETH ->Unit(benchmark::kMillisecond)->Arg(100)->Arg(1000)->Arg(4000)->Iterations(1)
BENCHMARK_CAPTURE(RecordRaster, colors, ColorRasterLine) TEETH;
BENCHMARK(RecordRasterOfMany) SIZES;
BENCHMARK_CAPTURE(RecordRaster, deletions, DeleteRasterLine) TEETH;
BENCHMARK(DeleteFromOnePart) TEETH;
BENCHMARK(RecordRasterOneByOne) TEETH;
BENCHMARK(UndoRasterOneByOne) TEETH;
BENCHMARK_CAPTURE(RecordPieces, exact, VekDrwExactMode) SIZES;
BENCHMARK_CAPTURE(RecordPieces, raster, VekDrwApproximateMode) SIZES;
BENCHMARK_CAPTURE(UpdatePieces, exact, VekDrwExactMode) SIZES;
BENCHMARK_CAPTURE(UpdatePieces, raster, VekDrwApproximateMode) SIZES;
BENCHMARK_CAPTURE(RecordAreas, exact, VekDrwExactMode) SIZES;
BENCHMARK_CAPTURE(RecordAreas, raster, VekDrwApproximateMode) SIZES;
BENCHMARK_CAPTURE(UpdateAreas, nothing, false) SIZES;
BENCHMARK_CAPTURE(UpdateAreas, changes, true) SIZES;
BENCHMARK_CAPTURE(UpdateRaster, nothing, [](const VekIDrawItem_var&) {}) TEETH;
BENCHMARK_CAPTURE(UpdateRaster, colors, ColorRasterLine) TEETH;
