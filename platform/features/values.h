// What attributes and early fields hold.
#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/features/feature.h"

class VekFeature;

namespace vek {

// One function for each kind of value.
template <class... Functions>
struct Cases : Functions... {
  using Functions::operator()...;
};

// Something large behind one pointer, copied with what it holds.
template <class T>
class Box {
 public:
  explicit Box(T value) : value_(std::make_unique<T>(std::move(value))) {}
  Box(const Box& other) : value_(std::make_unique<T>(*other.value_)) {}
  Box(Box&&) noexcept = default;
  Box& operator=(const Box& other) { return *this = Box(other); }
  Box& operator=(Box&&) noexcept = default;
  T& operator*() const { return *value_; }
  T* operator->() const { return value_.get(); }

 private:
  std::unique_ptr<T> value_;
};

// The same for what never changes: copies share it.
template <class T>
class Shared {
 public:
  explicit Shared(T value) : held_(new Held{std::move(value)}) {}
  Shared(const Shared& other) : held_(other.held_) { ++held_->users; }
  Shared(Shared&& other) noexcept : held_(std::exchange(other.held_, nullptr)) {}
  Shared& operator=(Shared other) noexcept {
    std::swap(held_, other.held_);
    return *this;
  }
  ~Shared() {
    if (held_ && --held_->users == 0) delete held_;
  }
  const T& operator*() const { return held_->value; }
  const T* operator->() const { return &held_->value; }

 private:
  struct Held {
    T value;
    std::atomic<int> users = 1;
  };
  Held* held_;  // one pointer: a view holds millions of values
};

// A link to a feature. While the feature that holds it is in its container, the target knows the link.
struct FeatureLink {
  VekHandle<VekFeature> target;
  unsigned order = 0;            // grows with each link made: the order in which targets list them
  unsigned place = 0;            // among those that the target knows
  VekFeature* source = nullptr;  // null while the target does not know it
};

// A feature that another one holds.
struct Component {
  VekHandle<VekFeature> child;
};

// A link to an object of another container: all that finds it again.
struct ExternalLink {
  std::string document, documentType, path;  // the path where the document was last seen
  std::string container, name;
  std::vector<ExternalLink> context;  // where the object is seen, when it was linked in a context
};

class ValueList;
using Value = std::variant<std::monostate, int, double, bool, Box<std::string>, Box<VekOctets>,
                           Box<FeatureLink>, Component, Shared<ExternalLink>, Box<ValueList>>;

inline bool IsSet(const Value& value) {
  return value.index() != 0;
}

// A list whose elements lie in chunks, from position 0: a view holds a hundred thousand items, and loses them
// one by one in any order.
template <class T>
class ChunkedList {
 public:
  int Size() const { return size_; }
  T& operator[](int position) {
    std::size_t chunk = ChunkOf(position);
    return chunks_[chunk][position];
  }
  void Insert(int position, T element) {
    if (chunks_.empty()) chunks_.emplace_back();
    std::size_t chunk = ChunkOf(position);
    ++size_;
    if (chunks_[chunk].size() == kFull) {
      std::vector<T>& full = chunks_[chunk];
      // Appended elements leave full chunks behind, others make room on both sides.
      int kept = position == kFull ? kFull : kFull / 2;
      std::vector<T> next(std::make_move_iterator(full.begin() + kept), std::make_move_iterator(full.end()));
      full.resize(kept);
      chunks_.insert(chunks_.begin() + chunk + 1, std::move(next));
      if (position >= kept) {
        ++chunk;
        position -= kept;
      }
    }
    chunks_[chunk].insert(chunks_[chunk].begin() + position, std::move(element));
  }
  void Append(T element) { Insert(size_, std::move(element)); }
  void Erase(int position) {
    std::size_t chunk = ChunkOf(position);
    chunks_[chunk].erase(chunks_[chunk].begin() + position);
    if (chunks_[chunk].empty()) chunks_.erase(chunks_.begin() + chunk);
    --size_;
  }
  template <class Function>
  void ForEach(Function function) {
    for (std::vector<T>& chunk : chunks_)
      for (T& element : chunk) function(element);
  }
  // Position of the first element for which the test fails, where it holds for all elements before that one.
  template <class Test>
  int FindBoundary(Test isBefore) const {
    auto chunk = std::partition_point(chunks_.begin(), chunks_.end(),
                                      [&](const std::vector<T>& one) { return isBefore(one.back()); });
    int position = 0;
    for (auto before = chunks_.begin(); before != chunk; ++before)
      position += static_cast<int>(before->size());
    if (chunk == chunks_.end()) return position;
    return position +
           static_cast<int>(std::partition_point(chunk->begin(), chunk->end(), isBefore) - chunk->begin());
  }

 private:
  static constexpr int kFull = 512;
  // The chunk that holds the position, which becomes one in the chunk. Just behind the last element: the last
  // chunk.
  std::size_t ChunkOf(int& position) const {
    int lastBegins = size_ - static_cast<int>(chunks_.back().size());
    if (position >= lastBegins) {
      position -= lastBegins;
      return chunks_.size() - 1;
    }
    std::size_t chunk = 0;
    while (position >= static_cast<int>(chunks_[chunk].size()))
      position -= static_cast<int>(chunks_[chunk++].size());
    return chunk;
  }

  std::vector<std::vector<T>> chunks_;  // none empty
  int size_ = 0;
};
class ValueList : public ChunkedList<Value> {};

// The elements of a list, or the one value.
template <class Function>
void ForEachIn(Value& value, Function function) {
  if (auto list = std::get_if<Box<ValueList>>(&value))
    (*list)->ForEach(function);
  else
    function(value);
}

// A key. There is one for each name, kind, and list or single value, which lives until the process ends.
class AttributeKey : public VekISpecAttrKey {
  VEK_COMPONENT(AttributeKey)
 public:
  static AttributeKey* Get(const std::string& name, int kind, bool isList);
  VekUnicodeString GetName() override { return name; }
  int GetKind() override { return isList ? VekListAttribute : kind; }
  int GetElementKind() override { return kind; }

  std::string name;
  int kind = 0;  // of a list: the kind of its elements
  bool isList = false;
};

// One attribute of one feature, once it was written or added.
struct Attribute {
  AttributeKey* key;
  int order;  // in the type, added ones behind
  int stamp = 0;
  bool isAdded = false, isInput = false;
  Value value;  // a ValueList in lists that have any element
};

inline Attribute& InsertInOrder(std::vector<Attribute>& attributes, Attribute attribute) {
  auto behind = std::find_if(attributes.begin(), attributes.end(),
                             [&](const Attribute& other) { return other.order > attribute.order; });
  return *attributes.insert(behind, std::move(attribute));
}

// Numbered fields of one kind, in the order of their numbers.
template <class T>
class NumberedFields {
 public:
  struct Field {
    unsigned number : 31;
    unsigned isUndefined : 1;
    T value;
  };

  Field* Find(unsigned number) {
    if (number - 1 < fields_.size() && fields_[number - 1].number == number) return &fields_[number - 1];
    auto found = Place(number);
    return found != fields_.end() && found->number == number ? &*found : nullptr;
  }
  Field& Make(unsigned number) {
    if (Field* known = Find(number)) return *known;
    return *fields_.insert(Place(number), Field{number, 0, T()});
  }
  void Remove(unsigned number) {
    if (Field* known = Find(number)) fields_.erase(fields_.begin() + (known - fields_.data()));
  }
  std::vector<Field>& All() { return fields_; }

 private:
  auto Place(unsigned number) {
    return std::lower_bound(fields_.begin(), fields_.end(), number,
                            [](const Field& field, unsigned wanted) { return field.number < wanted; });
  }
  std::vector<Field> fields_;
};

// The state of an early object. Texts, links, owned objects and octets share `others`, numbered by kind.
struct EarlyBlock : VekEarlyData {
  static constexpr int kMostFields = 1 << 24;  // of one kind
  static bool IsNumber(int number) { return number > 0 && number < kMostFields; }
  static unsigned NumberOf(int kind, int number) { return static_cast<unsigned>(kind) << 24 | number; }

  NumberedFields<int> integers;
  NumberedFields<double> reals;
  NumberedFields<Value> others;
};

}  // namespace vek
