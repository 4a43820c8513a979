/*
 * Measures how fast an object finds its interfaces when 27 extensions supply one each. The
 * templates make a separate interface and extension for each number, and Register enters every
 * pair in the dictionary. That has to come before the first question. One untimed round then binds
 * them all, which leaves only repeated lookups in the loop.
 */
#include <benchmark/benchmark.h>

#include "platform/runtime/components.h"

VEK_MODULE()

template <int number>
class VekIFace : public virtual VekBaseUnknown {
 public:
  static const char* ClassName() {
    // The string is static because the caller gets a pointer into it. The identifier below is made
    // from this name, so each number needs its own.
    static const std::string name = "VekIFace" + std::to_string(number);
    return name.c_str();
  }
  static const IID& ClassId() {
    static const IID id = GUID::FromName(ClassName());
    return id;
  }
  static VekMetaClass* MetaObject() {
    static VekMetaClass* meta = vek::BuildInterface<VekIFace>();
    return meta;
  }
};

template <int number>
class Extension : public VekIFace<number> {
 public:
  using VekBaseComponent = VekBaseUnknown;
  static VekMetaClass* MetaObject() {
    // The class named here must match the one the benchmark creates its object with, or the
    // extensions would not belong to it.
    static VekMetaClass* meta = vek::BuildMetaClass<Extension>(("Extension" + std::to_string(number)).c_str(),
                                                               VekDataExtension, {"Crowded"});
    return meta;
  }
  VekMetaClass* GetMetaObject() const override { return MetaObject(); }
};

template <int... numbers>
static void Register(std::integer_sequence<int, numbers...>) {
  (VekFillDictionary(Extension<numbers>::MetaObject(), VekIFace<numbers>::MetaObject(),
                     vek::Bind<Extension<numbers>, VekIFace<numbers>>),
   ...);
}
template <int... numbers>
static void AskAll(VekBaseUnknown* object, std::integer_sequence<int, numbers...>) {
  (benchmark::DoNotOptimize(VekHandle<VekIFace<numbers>>(object).Get()), ...);
}

// Each iteration asks one object for its 27 interfaces, all bound before.
static void LookUpBoundInterfaces(benchmark::State& state) {
  using All = std::make_integer_sequence<int, 27>;
  Register(All());
  VekBaseUnknown_var object = new VekObject("Crowded");
  AskAll(object, All());
  for (auto _ : state) AskAll(object, All());
  // Counts single lookups, so the rate reported is per interface and not per round.
  state.SetItemsProcessed(state.iterations() * 27);
}
BENCHMARK(LookUpBoundInterfaces);
