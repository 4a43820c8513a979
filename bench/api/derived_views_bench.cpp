// Views of views, and what follows when one changes. Each pair belongs together: the second is to take at
// most so many times as long as the first as its comment says.
#include <benchmark/benchmark.h>

#include "platform/products/assembly.h"
#include "tests/support/changed_view.h"
#include "tests/support/drawings.h"

namespace {

using Modification = VekIDftGenViewModification;

// Bolts in a field, seen from above.
struct Field : DrawingFixture {
  explicit Field(int bolts) : root(VekProductServices::CreateProduct(products, "Field")) {
    VekIPrdObject_var product = VekProductServices::CreateProduct(products, "Bolt");
    VekProductServices::AddRepresentation(product, bolt.document);
    for (int i = 0; i < bolts; ++i)
      VekProductServices::AddInstance(root, product,
                                      VekMathTransformation(VekMathVector(i % 50 * 20, i / 50 * 20, 0)),
                                      ("Bolt." + std::to_string(i)).c_str());
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(root, link.Receive());
    sources->Add(0, link);
    parent = NewView({}, true);
  }
  VekIDftView_var NewView(const VekMathPlane& plane, bool update) const {
    VekIDftView_var view;
    views->CreateFrontView(0, 0, plane, sources, view.Receive(), "", update, nullptr, 0);
    return view;
  }
  void Remove(const VekIDftView_var& view) const {
    VekISpecObject_var makeUp = VekFindViewMakeUp(view);
    VekDibProtectedServices::DeleteSpecAndConnection(makeUp);
  }

  Bolt bolt;
  VekDocument_var products = VekProductServices::CreateDocument();
  VekIPrdObject_var root;
  VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  VekIDftGenViewFactory_var views = sheet;
  VekIDftView_var parent;
};

// Runs `make` again and again; what it makes is removed in between.
template <class Make>
void MakeViews(benchmark::State& state, int bolts, Make make) {
  const Field field(bolts);
  field.Remove(make(field));  // the first one also finds out where the lines of its parent lie
  for (auto _ : state) {
    const VekIDftView_var view = make(field);
    state.PauseTiming();
    field.Remove(view);
    state.ResumeTiming();
  }
}

const VekMathPlane kFromTheLeft({}, VekMathVector(0, 0, 1), VekMathVector(0, 1, 0));

// ---- 1.1 times

void ViewFromAPlane(benchmark::State& state) {
  MakeViews(state, 400, [](const Field& field) { return field.NewView(kFromTheLeft, true); });
}
void AuxiliaryView(benchmark::State& state) {
  MakeViews(state, 400, [](const Field& field) {
    VekIDftView_var view;
    field.views->CreateProjectionView(0, 0, {1, 0, 0}, field.parent, view.Receive(), "", 1, nullptr, nullptr,
                                      4);
    return view;
  });
}
BENCHMARK(ViewFromAPlane)->Unit(benchmark::kMillisecond);
BENCHMARK(AuxiliaryView)->Unit(benchmark::kMillisecond);

// ---- A fifth

void WholeView(benchmark::State& state) {
  MakeViews(state, 4000, [](const Field& field) { return field.NewView({}, true); });
}
VekIDftView_var EnlargeOneBolt(const Field& field, const VekIDftView_var& parent) {
  VekIDftView_var view;
  field.views->CreateDetailViewFromCircle(0, 0, 0, {400, 400}, 9, parent, view.Receive(), "", 1, nullptr, 4);
  return view;
}
void DetailOfOneBolt(benchmark::State& state) {
  MakeViews(state, 4000, [](const Field& field) { return EnlargeOneBolt(field, field.parent); });
}
// Of a parent that nobody has looked at yet: the mark's letter finds its place all the same.
void FirstDetail(benchmark::State& state) {
  const Field field(4000);
  for (auto _ : state) {
    state.PauseTiming();
    const VekIDftView_var parent = field.NewView({}, true);
    state.ResumeTiming();
    const VekIDftView_var view = EnlargeOneBolt(field, parent);
    state.PauseTiming();
    field.Remove(view);
    field.Remove(parent);
    state.ResumeTiming();
  }
}
BENCHMARK(WholeView)->Unit(benchmark::kMillisecond);
BENCHMARK(DetailOfOneBolt)->Unit(benchmark::kMillisecond);
BENCHMARK(FirstDetail)->Unit(benchmark::kMillisecond);

// ---- A third

// 1 draws the view, 2 the picture that stands in for it until then.
void UpdateOrWait(benchmark::State& state) {
  const Field field(4000);
  const VekIDftView_var view = field.NewView({}, false);
  const auto update = VekGetGenerated<VekIDftGenViewUpdate>(view);
  for (auto _ : state) {
    state.PauseTiming();
    VekIHlrView_var(update)->ClearResult(1);
    state.ResumeTiming();
    update->UpdateView(static_cast<int>(state.range(0)));
  }
}
BENCHMARK(UpdateOrWait)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

// ---- 12 times, for ten times as many

// Nothing is computed.
void TurnWithDependentViews(benchmark::State& state) {
  const Field field(1);
  for (int i = 0; i < state.range(0); ++i) {
    VekIDftView_var view;
    field.views->CreateProjectionView(i, 0, {1, 0, 0}, field.parent, view.Receive(), "", 0, nullptr, nullptr,
                                      4);
  }
  const auto modification = VekGetGenerated<Modification>(field.parent);
  bool isTurned = false;
  for (auto _ : state) {
    isTurned = !isTurned;
    modification->ChangeProjectionPlane(isTurned ? kFromTheLeft : VekMathPlane(), false, false);
  }
}
BENCHMARK(TurnWithDependentViews)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// The letters of their marks keep clear of each other.
void DetailsOfOneSpot(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    const Field field(1);
    state.ResumeTiming();
    for (int i = 0; i < state.range(0); ++i) {
      VekIDftView_var view;
      field.views->CreateDetailViewFromCircle(i, 0, 0, {0, 0}, 3, field.parent, view.Receive(), "", 0,
                                              nullptr, 4);
    }
  }
}
BENCHMARK(DetailsOfOneSpot)->Arg(160)->Arg(1600)->Unit(benchmark::kMillisecond);

void CopyChanges(benchmark::State& state) {
  const Field field(static_cast<int>(state.range(0) / 6 + 1));  // six lines each
  const ChangedView source(field.parent);
  const ChangedView::Items items = source.Feature()->GetDrawItemList();
  for (int i = 1; i <= std::min<int>(items.Size(), state.range(0)); ++i)
    ChangedView::Color(items[i], 255, 0, 0);
  const VekIDftView_var target = field.NewView({}, true);
  for (auto _ : state)
    VekIDftGenViewModification_var(source.Feature())->CopyGraphicOverloadsTo(target, false);
  state.counters["changes"] = source.Elements().Size();
}
BENCHMARK(CopyChanges)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
