#include "platform/features/ahead.h"

#include "platform/features/feature_object.h"

VekFeaturesAhead::VekFeaturesAhead(VekBaseUnknown* owner, const char* list, int from) {
  VekFeature* feature = VekFeature::Of(owner);
  vek::AttributeKey* key = feature ? feature->FindKey(list) : nullptr;
  const int end = key ? std::min(from + kMost, feature->Count(key) + 1) : from;
  for (int i = from; i < end; ++i) Add(vek::FeatureIn(feature->Read(key, i)));
  FetchWhatTheyHold();
}

void VekFeaturesAhead::Add(VekFeature* feature) {
  if (!feature) return;
  constexpr int kLine = 64;
  const char* memory = reinterpret_cast<const char*>(feature);
  for (std::size_t i = 0; i < sizeof(VekFeature); i += kLine) __builtin_prefetch(memory + i);
  features_[size_++] = feature;
}

// Once they are there themselves.
void VekFeaturesAhead::FetchWhatTheyHold() const {
  for (int i = 0; i < size_; ++i) features_[i]->attributes.PrefetchHashes();
  // Whoever looks for an extension that nobody can have reads which ones there are.
  for (int i = 0; i < size_; ++i) features_[i]->Object()->Extension(VekBaseUnknown::MetaObject());
}

void VekFeaturesAhead::FetchNumbers(const char* attribute) const {
  std::array<const vek::ValueList*, kMost> lists;
  int count = 0;
  for (int i = 0; i < size_; ++i)
    if (const vek::Attribute* written = features_[i]->attributes.FindByName(attribute))
      if (const auto* list = std::get_if<vek::Box<vek::ValueList>>(&written->value)) {
        lists[count++] = &**list;
        __builtin_prefetch(&**list);
      }
  for (int i = 0; i < count; ++i)
    for (int k = 0; k < lists[i]->Size() && k < kMost; k += 4) __builtin_prefetch(&(*lists[i])[k]);
}

VekFeaturesAhead VekFeaturesAhead::Follow(const char* attribute) const {
  VekFeaturesAhead found;
  for (int i = 0; i < size_; ++i)
    if (const vek::Attribute* written = features_[i]->attributes.FindByName(attribute))
      found.Add(vek::FeatureIn(written->value));
  found.FetchWhatTheyHold();
  return found;
}

VekFeaturesAhead VekFeaturesAhead::GetFathers() const {
  VekFeaturesAhead fathers;
  for (int i = 0; i < size_; ++i) fathers.Add(features_[i]->father);
  fathers.FetchWhatTheyHold();
  return fathers;
}
