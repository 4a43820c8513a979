// A set of objects for walks that must meet each of thousands once.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

// Knows objects by their address alone: it neither counts nor reads them. All lie in one piece of memory.
class VekObjectSet {
 public:
  // Whether it is a new one.
  bool Insert(const void* object) {
    if (2 * size_ >= places_.size()) Grow();
    const void*& place = places_[Find(object)];
    if (place) return false;
    place = object;
    ++size_;
    return true;
  }
  bool Contains(const void* object) const { return size_ && places_[Find(object)]; }

 private:
  // Where it lies, or would.
  std::size_t Find(const void* object) const {
    constexpr std::uint64_t kSpread = 0x9E3779B97F4A7C15;  // neighbours in memory land far from each other
    std::size_t i = (reinterpret_cast<std::uintptr_t>(object) * kSpread) >> 32;
    while (places_[i &= places_.size() - 1] && places_[i] != object) ++i;
    return i;
  }
  void Grow() {
    const std::vector<const void*> old =
        std::exchange(places_, std::vector<const void*>(std::max<std::size_t>(16, 2 * places_.size())));
    for (const void* object : old)
      if (object) places_[Find(object)] = object;
  }

  std::vector<const void*> places_;  // a power of two, at most half of them taken
  std::size_t size_ = 0;
};
