// The members of a feature container. Inside this service only.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "platform/features/feature_object.h"

struct VekFeatureStorage {
  // The storage behind a container of features. Of any other container: that of the features of its document.
  static VekFeatureStorage* Of(VekBaseUnknown* container);
  static VekFeatureStorage& Of(const VekFeatureContainer& features) { return *features.storage_; }
  // Null while nothing of that document was copied.
  static VekFeatureStorage* OfClipboard(VekDocument* source);

  VekHandle<VekFeature> Create(vek::FeatureType* type, const std::string& name, bool isEarly);
  // With the components that are made with it.
  VekHandle<VekFeature> Instantiate(vek::FeatureType* type, const std::string& name);
  void Add(VekFeature& feature);
  void Remove(VekFeature& feature);
  VekFeature* Find(int tag);
  int PlaceOf(int tag);  // where it stands among the members, or would stand

  VekFeatureContainer* container;
  vek::ChunkedList<VekHandle<VekFeature>> members;  // in the order of their tags
  int lastTag = 0;
  std::unordered_map<vek::FeatureType*, int> lastNumbers;
  std::unordered_set<std::string> names;  // given ones; all others end in the tag
};
