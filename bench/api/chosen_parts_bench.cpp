// Large drawings that are opened, limited to a part of their model, or led to another one.
#include <benchmark/benchmark.h>

#include "host/examples.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "platform/products/choices.h"
#include "platform/products/occurrences.h"
#include "platform/visualisation/events.h"

namespace {

// Times opening, redirecting, filtering and hiding on a product that holds many instances of one
// bracket. Plant builds that product and a drawing; Place turns an instance's index into its
// occurrence, and AddView makes a view linked to whatever it is given. The benchmarks hand the
// result of Place, or a product, to AddView, or pass occurrences to a filter or scene. Models and
// views are built ahead of the timed loops, and AddView does not update the view, so a benchmark
// that needs its lines calls UpdateView itself.
struct Plant {
  explicit Plant(int parts) {
    // The bracket is attached once, to the part that all instances refer to, so a larger count
    // adds placements and no further geometry.
    VekProductServices::AddRepresentation(part, bracket.document);
    for (int i = 0; i < parts; ++i)
      instances.push_back(
          VekProductServices::AddInstance(root, part, VekMathTransformation(VekMathVector(150.0 * i, 0, 0))));
  }
  VekBaseUnknown_var Place(int instance) const {
    // The instances hang directly below the root, so a path of one instance is enough to find an
    // occurrence. The index is not checked: it has to be from 0 to one less than the number of
    // parts.
    VekIPLMNavOccurrence_var top;
    VekIDftGenRootOccurrenceMgt_var(root)->GetRootOccurrence(top.Receive());
    return VekPLMOccurrenceWrapper(top, VekListValVekIPrdObject_var{instances[instance]}).GetOccurrence();
  }
  VekIHlrView_var AddView(VekBaseUnknown* shown) const {
    VekIDftView_var view;
    VekIDftGenViewLinks_var links;
    VekIDftSheet_var(VekGetDrawing(drawing)->GetSheets()[1])->CreateView(0, 0, {}, 1, "View", view.Receive());
    const auto feature = VekGetGenerated<VekIHlrView>(view);
    feature->GetViewLinks(links.Receive());
    links->AddPositiveLink(shown);
    return feature;
  }

  const Bracket bracket;
  // The order of these members matters: root and part are created in `products` by their own
  // initializers, so it has to stay declared above them.
  VekDocument_var products = VekProductServices::CreateDocument(), drawing = VekCreateDrawing("Drawing");
  VekIPrdObject_var root = VekProductServices::CreateProduct(products, "Plant"),
                    part = VekProductServices::CreateProduct(products, "Part");
  std::vector<VekIPrdObject_var> instances;
};

// Views of one part each, after their drawing was opened.
void BM_OpenViews(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  const Plant plant(count);
  VekListValVekBaseUnknown_var views, errors;
  for (int i = 0; i < count; ++i)
    views.Append(VekISpecObject_var(plant.AddView(plant.Place(i)))->GetFather());
  VekIDrwGenerativeToolBox_var toolbox;
  VekCreateVekIDrwGenerativeToolBox(toolbox.Receive());
  for (auto _ : state) toolbox->OpenViewSpec(views, &errors);
}
BENCHMARK(BM_OpenViews)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// A view with many changes of its user goes to another instance of what it shows, and back.
void BM_LeadToAnotherInstance(benchmark::State& state) {
  const int changes = static_cast<int>(state.range(0));
  // One bracket for every twenty changes, so the view grows with them: 1000 changes make 50 parts,
  // 10000 make 500. Fewer than 20 would leave the plant empty.
  Plant group(changes / 20);
  const VekIPrdObject_var hall = VekProductServices::CreateProduct(group.products, "Hall");
  VekListValVekBaseUnknown_var places;
  // The hall holds the same plant twice, so whatever the view shows of one place has its
  // counterpart in the other.
  for (int i = 0; i < 2; ++i) {
    const VekIPrdObject_var instance = VekProductServices::AddInstance(hall, group.root, {});
    VekIPLMNavOccurrence_var top;
    VekIDftGenRootOccurrenceMgt_var(hall)->GetRootOccurrence(top.Receive());
    places.Append(VekPLMOccurrenceWrapper(top, VekListValVekIPrdObject_var{instance}).GetOccurrence());
  }
  const VekIHlrView_var view = group.AddView(places[1]);
  // The lines to be changed are results of an update, so it has to come before the loop that
  // colours them.
  VekIDftGenViewUpdate_var(view)->UpdateView(1);
  int changed = 0;
  for (const VekIDrawItem_var& item : view->GetDrawItemList()) {
    if (changed++ == changes) break;
    VekVisPropertiesValues red;
    red.SetColor(255, 0, 0);
    VekIVisProperties_var(item)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
    VekDibVisuEventsToolbox::DispatchModifyVisProperties(item, VekGeomLines, VekPropertyColor, red);
  }
  // The view starts at places[1]. With `to` at 1 the first pass leads it to places[2], the next
  // one, with 0, back to places[1]. Starting at 0 would ask for the instance that is already
  // shown.
  int to = 1;
  for (auto _ : state) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(places[1 + to], link.Receive());
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    sources->Add(0, link);
    if (FAILED(VekIDftGenViewModification_var(view)->ReplaceLinks(sources, false)))
      state.SkipWithError("It stays");
    to = 1 - to;
  }
  state.counters["changes"] = changed;
}
BENCHMARK(BM_LeadToAnotherInstance)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// The whole of a product, then one part of it that a filter chooses.
void BM_DrawChosen(benchmark::State& state) {
  const Plant plant(4000);
  const VekIHlrView_var view = plant.AddView(plant.root);
  // With the argument 1, just the instance at index 2000 of the 4000 is to be drawn. The filter is
  // made and applied before the timing starts.
  if (state.range(0))
    VekIDftGenMultiFilteredView_var(view)->ApplyComponentFilters(
        VekChoiceServices::AddFilter(plant.root, "One", {plant.Place(2000)}), false);
  for (auto _ : state) VekIDftGenViewUpdate_var(view)->UpdateView(1);
  state.counters["lines"] = view->GetDrawItemList().Size();
}
// A single iteration, because nothing in the loop marks the view as out of date: the time is that
// of its first update.
BENCHMARK(BM_DrawChosen)->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);

// A scene that hides every part.
void BM_ChangeScene(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  const Plant plant(count);
  const VekBaseUnknown_var scene = VekChoiceServices::AddScene(plant.root, "Scene");
  VekSceneChange hidden;
  hidden.looks.SetShowAttr(VekHidden);
  // Finding each occurrence is timed along with changing it. From the second pass on, the scene is
  // given the state that it was given before.
  for (auto _ : state)
    for (int i = 0; i < count; ++i) VekChoiceServices::SetInScene(scene, plant.Place(i), hidden);
}
BENCHMARK(BM_ChangeScene)->Arg(400)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
