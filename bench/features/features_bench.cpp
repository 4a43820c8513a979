// The life of a large view: 100,000 generated edges, made, saved, reopened and deleted.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <filesystem>

#include "tests/support/features.h"

// Takes a view feature with many edges through its life and times one stage in each benchmark.
// MakeEdges supplies the same content to all of them: one view, two placements and the edges that
// refer to these. Where a stage needs a new drawing in each pass, the timer is paused while it is
// built or taken down. Saving and reopening use the same path in the temporary directory.
static constexpr int kEdges = 100'000;

static std::size_t UsedMemory() {
  // The first number counts bytes in use on the heap, the second those in blocks mapped on their
  // own, where large arrays go. Only the sum covers both.
  return mallinfo2().uordblks + mallinfo2().hblkhd;
}

// As a part with visible faces leaves them: flags, tags of curve, body and three cells, and what they come
// from.
static void MakeEdges(const FeatureDocument& drawing) {
  VekISpecObject_var view = drawing.Make("HlrViewFeat");
  VekISpecAttrAccess_var access = view;
  VekISpecAttrKey_var geometry = access->GetAttrKey("GeneratedGeometry"),
                      placements = access->GetAttrKey("TransfoList");
  VekIEarlySpec_var placement = drawing.MakeEarly("VekEarlyTransfo"),
                    section = drawing.MakeEarly("VekEarlyTransfo");
  // Both placements are in the list before an edge refers to them, and all edges share these two.
  access->SetSpecObject(placements, placement);
  access->SetSpecObject(placements, section);
  for (int i = 1; i <= kEdges; ++i) {
    VekIEarlySpec_var edge = drawing.MakeEarly("VekEarlyGenItem");
    // The values are written between opening and closing, and the edge joins the view only when it
    // is complete.
    edge->OpenModification();
    edge->SetInteger(1, 1);
    edge->SetInteger(i, 5);
    edge->SetInteger(17, 6);
    edge->SetInteger(3, 7);
    // The tags of the cells differ from edge to edge: edge 1 gets 9, 10 and 11, edge 2 gets 10, 11
    // and 12.
    for (int cell = 8; cell < 11; ++cell) edge->SetInteger(i + cell, cell);
    edge->SetInteger(-1, 11);
    edge->SetObject(placement, 2);
    edge->SetObject(section, 3);
    edge->CloseModification();
    access->SetSpecObject(geometry, edge);
  }
}

static void CreateEdges(benchmark::State& state) {
  std::size_t used = 0;
  for (auto _ : state) {
    state.PauseTiming();
    std::size_t before = UsedMemory();
    state.ResumeTiming();
    auto drawing = std::make_unique<FeatureDocument>();
    MakeEdges(*drawing);
    state.PauseTiming();
    // Has to be read while the drawing still exists. The counter shows the last pass.
    used = UsedMemory() - before;
    drawing.reset();
    state.ResumeTiming();
  }
  state.counters["MB"] = static_cast<double>(used) / 1e6;
}
BENCHMARK(CreateEdges)->Unit(benchmark::kMillisecond);

static std::string DrawingPath() {
  return (std::filesystem::temp_directory_path() / "features_bench.drawing").string();
}

static void SaveEdges(benchmark::State& state) {
  FeatureDocument drawing;
  MakeEdges(drawing);
  for (auto _ : state) drawing.document->Save(DrawingPath());
  state.counters["MB"] = static_cast<double>(std::filesystem::file_size(DrawingPath())) / 1e6;
}
BENCHMARK(SaveEdges)->Unit(benchmark::kMillisecond);

static void ReopenEdges(benchmark::State& state) {
  {
    FeatureDocument drawing;
    MakeEdges(drawing);
    drawing.document->Save(DrawingPath());
  }
  for (auto _ : state) {
    VekDocument_var drawing = VekDocument::Open(DrawingPath());
    state.PauseTiming();
    // Releasing the document is left out of the time.
    drawing = nullptr;
    state.ResumeTiming();
  }
  std::filesystem::remove(DrawingPath());
}
BENCHMARK(ReopenEdges)->Unit(benchmark::kMillisecond);

// Every other edge, as when hidden ones are taken out: the slowest order for a list.
static void DeleteEdges(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto drawing = std::make_unique<FeatureDocument>();
    MakeEdges(*drawing);
    VekListValVekBaseUnknown_var members = drawing->container->ListMembersHere("VekIEarlySpec");
    state.ResumeTiming();
    // The list counts from 1, and its first two members are the placements, which must stay
    // because the remaining edges refer to them. From 3 on, every second member goes: 50,000 of
    // the 100,000 edges.
    for (int i = 3; i <= members.Size(); i += 2) VekDibProtectedServices::DeleteSpecAndConnection(members[i]);
    state.PauseTiming();
    // The list still holds references to the members, deleted ones too, and lets go of them before
    // the drawing is destroyed.
    members.RemoveAll();
    drawing.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(DeleteEdges)->Unit(benchmark::kMillisecond);

static void UndoAndRedoEdges(benchmark::State& state) {
  FeatureDocument drawing;
  // All edges are made in one step, so a single undo removes them and a single redo brings them
  // back. Each pass thus ends in the state in which it began.
  VekUndoManager::Begin("Update view");
  MakeEdges(drawing);
  VekUndoManager::Commit();
  for (auto _ : state) {
    VekUndoManager::Undo();
    VekUndoManager::Redo();
  }
}
BENCHMARK(UndoAndRedoEdges)->Unit(benchmark::kMillisecond);
