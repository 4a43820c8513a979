// A large product as a view update meets it: 20 parts, each of them placed many times.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "links/generation_context.h"
#include "links/scanned_tree.h"
#include "links/update_stamps.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/part/modeling.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"

namespace {

// A product tree of three levels: the root, groups of up to 100 instances, and the placed parts,
// each with a representation. The constructor also makes a view in a drawing, and paths keeps the
// way to each instance, from which MakeRequests and LinkAll work.
struct Machine {
  explicit Machine(int instances) {
    constexpr int kParts = 20, kInGroup = 100;
    std::vector<VekIPrdObject_var> parts;
    for (int i = 0; i < kParts; ++i) {
      parts.push_back(VekProductServices::CreateProduct(document, "Part"));
      representations.push_back(
          VekProductServices::AddRepresentation(parts.back(), VekPartServices::CreatePart("Part")));
    }
    for (int i = 0; i < instances; ++i) {
      // Pass 0 opens the first group, so group and groupInstance are set before they are used. 250
      // instances make three groups, the last with 50 in it; instance 230 shows part 230 % 20 =
      // 10.
      if (i % kInGroup == 0) {
        group = VekProductServices::CreateProduct(document, "Group");
        groupInstance = VekProductServices::AddInstance(root, group, VekMathTransformation());
      }
      VekIPrdObject_var part = VekProductServices::AddInstance(group, parts[i % kParts],
                                                               VekMathTransformation(VekMathVector(i, 0, 0)));
      // From the outside in: group instance, part instance, representation. The root is not among
      // them, as the occurrence wrapper gets it separately through rootOccurrence. The
      // representation must have the same index as the part above.
      paths.push_back({groupInstance, part, representations[i % kParts]});
    }
    VekIDftGenRootOccurrenceMgt_var(root)->GetRootOccurrence(rootOccurrence.Receive());
    VekCreateVekIDftGenRequestFactory(factory.Receive());
    VekIDftView_var drawn;
    VekIDftSheet_var(VekGetDrawing(drawing)->GetSheets()[1])
        ->CreateView(0, 0, {}, 1, "View", drawn.Receive());
    view = VekGetGenerated<VekIHlrView>(drawn);
  }

  std::vector<VekIDftGenRequestWithMatrix_var> MakeRequests() const {
    std::vector<VekIDftGenRequestWithMatrix_var> requests;
    for (const auto& path : paths) {
      // The reference holds only until the next emplace_back, which may move the vector, so each
      // request is filled completely within its pass.
      VekIDftGenRequestWithMatrix_var& request = requests.emplace_back();
      factory->CreateGenRequestWithMatrix(request);
      request->SetGenRequest(VekPLMOccurrenceWrapper(rootOccurrence, path).GetOccurrence());
      request->SetAbsolutePathOfInstances(&path);
    }
    return requests;
  }

  // Members are initialised in the order of their declaration, before the constructor's body runs:
  // root needs document, and the body needs both.
  VekDocument_var document = VekProductServices::CreateDocument(), drawing = VekCreateDrawing("Drawing");
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Machine"), group, groupInstance;
  std::vector<VekIPrdObject_var> representations;
  std::vector<VekListValVekIPrdObject_var> paths;
  VekIPLMNavOccurrence_var rootOccurrence;
  VekIDftGenRequestFactory_var factory;
  VekIHlrView_var view;
};

void BM_ScannedTree(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0));
  Machine machine(count);
  const auto requests = machine.MakeRequests();
  std::size_t bytes = 0;
  // The requests were made beforehand, so the time is that of creating the tree, filling it and
  // letting go of it at the end of the pass.
  for (auto _ : state) {
    const std::size_t before = mallinfo2().uordblks;
    VekHandle<VekDftGenUpdateBufferTreeImpl> tree =
        new VekDftGenUpdateBufferTreeImpl(machine.root, machine.rootOccurrence, machine.view, nullptr);
    for (const VekIDftGenRequestWithMatrix_var& request : requests) {
      VekIDftGenUpdateBufferNode_var node;
      tree->AddGenRequest(request, node);
    }
    // Read before the tree goes out of scope, so that what it holds is counted. 4,000,000 bytes
    // for 10,000 instances are reported as 400.
    bytes = mallinfo2().uordblks - before;
  }
  state.counters["bytes_an_instance"] = static_cast<double>(bytes) / count;
}
BENCHMARK(BM_ScannedTree)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

// What tells whether a view of the whole is up to date.
void BM_UpdateStamp(benchmark::State& state) {
  // Built once and not changed afterwards, so each pass asks for the stamp of the same tree.
  Machine machine(static_cast<int>(state.range(0)));
  for (auto _ : state)
    benchmark::DoNotOptimize(VekDftGenUpdateStampServices::GetGlobalUpdateStamp(
        machine.root, vekDftGenRepPolicy(2), nullptr, 6422014, 0));
}
BENCHMARK(BM_UpdateStamp)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// A view of each instance alone.
void LinkAll(const Machine& machine, const VekIDftGenViewLinks_var& links) {
  for (const auto& path : machine.paths) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(VekPLMOccurrenceWrapper(machine.rootOccurrence, path).GetOccurrence(),
                                     link.Receive());
    links->AddPositiveLink(link);
  }
}

// A user selects many things to be shown, one by one, and takes all but the last out again. Views of older
// drawings are placed by what all links have in common.
void BM_ViewLinks(benchmark::State& state) {
  Machine machine(static_cast<int>(state.range(0)));
  VekFields(machine.view).SetBoolean("GenOldPosition", state.range(1));
  VekIDftGenViewLinks_var links;
  machine.view->GetViewLinks(links.Receive());
  for (auto _ : state) {
    // The pass before left one link behind. Clearing it lets each pass begin with none.
    links->RemoveAllLinks();
    LinkAll(machine, links);
    VekIDftGenViewLinks::Links all;
    links->GetPositiveLinks(all);
    // Walks a list fetched beforehand, not the links that are being removed. Lists count from one,
    // so < leaves out the last: of 1000 links 999 go. SkipWithError marks the run as failed, but
    // does not leave this inner loop.
    for (int i = 1; i < all.Size(); ++i)
      if (FAILED(links->RemoveLink(all[i]))) state.SkipWithError("refused");
  }
}
// Each number of links is run with both values of the flag, which makes 4 * 2 = 8 runs.
BENCHMARK(BM_ViewLinks)
    ->ArgNames({"links", "old"})
    ->ArgsProduct({{1000, 2000, 4000, 8000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// Whether such a view is up to date, asked twice while its sheet is looked at: the second time from the
// cache.
void BM_StampsOfLinks(benchmark::State& state) {
  Machine machine(static_cast<int>(state.range(0)));
  VekIDftGenViewLinks_var links;
  machine.view->GetViewLinks(links.Receive());
  LinkAll(machine, links);
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context;
  NewGenContext(machine.view, context.Receive());
  for (auto _ : state) {
    // Created inside the loop, so that it ends with the pass. InitUse comes before the first
    // question and EndUse after the last, both within the life of the span.
    VekDrwGenBufferSpan cache(VekDrwStatusTestBuffer);
    int stamp = 0, second = 0;
    analyzer->InitUse(context);
    for (int i = 0; i < 2; ++i)
      if (FAILED(analyzer->GetCumulatedTS(context, stamp, second))) state.SkipWithError("no stamp");
    analyzer->EndUse(context);
  }
}
BENCHMARK(BM_StampsOfLinks)->Arg(1000)->Arg(2000)->Arg(4000)->Arg(8000)->Unit(benchmark::kMillisecond);

}  // namespace
