// What attributes and early fields hold. Inside this service only.
#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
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
// one by one in any order. Most lists are short, and have the last chunk only.
template <class T>
class ChunkedList {
 public:
  int Size() const { return size_; }
  T& operator[](int position) {
    std::vector<T>& chunk = ChunkOf(position);
    return chunk[position];
  }
  const T& operator[](int position) const { return const_cast<ChunkedList&>(*this)[position]; }
  void Insert(int position, T element) {
    std::vector<T>* chunk = &ChunkOf(position);
    if (chunk->size() == kFull) chunk = &Split(*chunk, position);
    chunk->insert(chunk->begin() + position, std::move(element));
    ++size_;
  }
  void Append(T element) { Insert(size_, std::move(element)); }
  void Erase(int position) {
    std::vector<T>& chunk = ChunkOf(position);
    chunk.erase(chunk.begin() + position);
    --size_;
    if (!chunk.empty()) return;
    if (&chunk != &last_) {
      others_.erase(others_.begin() + (&chunk - others_.data()));
    } else if (!others_.empty()) {
      last_ = std::move(others_.back());
      others_.pop_back();
    }
  }
  template <class Function>
  void ForEach(Function function) {
    for (std::vector<T>& chunk : others_)
      for (T& element : chunk) function(element);
    for (T& element : last_) function(element);
  }
  template <class Function>
  void ForEach(Function function) const {
    const_cast<ChunkedList&>(*this).ForEach([&](const T& element) { function(element); });
  }
  // Position of the first element for which the test fails, where it holds for all elements before that one.
  template <class Test>
  int FindBoundary(Test isBefore) const {
    const auto other = std::partition_point(others_.begin(), others_.end(),
                                            [&](const std::vector<T>& one) { return isBefore(one.back()); });
    int position = 0;
    for (auto before = others_.begin(); before != other; ++before)
      position += static_cast<int>(before->size());
    const std::vector<T>& chunk = other == others_.end() ? last_ : *other;
    return position +
           static_cast<int>(std::partition_point(chunk.begin(), chunk.end(), isBefore) - chunk.begin());
  }

 private:
  static constexpr int kFull = 512;
  // The chunk that holds the position, which becomes one in the chunk. Just behind the last element: the last
  // chunk.
  std::vector<T>& ChunkOf(int& position) {
    const int lastBegins = size_ - static_cast<int>(last_.size());
    if (position >= lastBegins) {
      position -= lastBegins;
      return last_;
    }
    auto chunk = others_.begin();
    while (position >= static_cast<int>(chunk->size())) position -= static_cast<int>((chunk++)->size());
    return *chunk;
  }

  // Hands back the part that holds the position, which becomes one in that part.
  std::vector<T>& Split(std::vector<T>& chunk, int& position) {
    // Appended elements leave full chunks behind, others make room on both sides.
    const int kept = position == kFull ? kFull : kFull / 2;
    const auto half = chunk.begin() + kept;
    std::vector<T> before(std::make_move_iterator(chunk.begin()), std::make_move_iterator(half));
    chunk.erase(chunk.begin(), half);
    const bool isLast = &chunk == &last_;
    const auto place = isLast ? others_.size() : &chunk - others_.data();
    others_.insert(others_.begin() + place, std::move(before));
    if (position < kept) return others_[place];
    position -= kept;
    return isLast ? last_ : others_[place + 1];
  }

  std::vector<std::vector<T>> others_;  // those before the last one, none empty
  std::vector<T> last_;                 // empty only when the list is
  int size_ = 0;
};
class ValueList : public ChunkedList<Value> {};

// The elements of a list, or the one value.
template <class SomeValue, class Function>
void ForEachIn(SomeValue& value, Function function) {
  if (auto list = std::get_if<Box<ValueList>>(&value))
    static_cast<std::conditional_t<std::is_const_v<SomeValue>, const ValueList&, ValueList&>>(**list).ForEach(
        function);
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

  static unsigned Hash(std::string_view name) {
    return static_cast<unsigned>(std::hash<std::string_view>()(name));
  }

  std::string name;
  unsigned hash = 0;  // of the name
  int kind = 0;       // of a list: the kind of its elements
  bool isList = false;
};

// One attribute of one feature, once it was written or added.
struct Attribute {
  AttributeKey* key;
  int order;  // in the type, added ones behind
  int stamp = 0;
  bool isAdded = false, isInput = false;
  Value value;  // a ValueList in lists that have any element

  bool MayLead() const { return key->kind == VekFeatureAttribute || key->kind == VekComponentAttribute; }
};

// The attributes that a feature wrote or added, in order. Copies share them until one changes, unless any of
// them leads to a feature: links and components belong to the one that has them.
class Attributes {
 public:
  Attributes() = default;
  Attributes(const Attributes& other) : held_(other.held_) {
    if (held_) ++held_->users;
  }
  Attributes(Attributes&& other) noexcept : held_(std::exchange(other.held_, nullptr)) {}
  Attributes& operator=(Attributes other) noexcept {
    std::swap(held_, other.held_);
    return *this;
  }
  ~Attributes() {
    if (!held_ || --held_->users > 0) return;
    std::destroy_n(held_->First(), held_->size);
    std::destroy_at(held_);
    ::operator delete(held_);
  }

  int Size() const { return held_ ? held_->size : 0; }
  const Attribute* begin() const { return held_ ? held_->First() : nullptr; }
  const Attribute* end() const { return begin() + Size(); }
  const Attribute* Find(const VekISpecAttrKey* key) const {
    if (!key) return nullptr;
    return FindIf(static_cast<const AttributeKey*>(key)->hash,
                  [&](const AttributeKey* known) { return known == key; });
  }
  const Attribute* FindByName(std::string_view name) const {
    return FindIf(AttributeKey::Hash(name), [&](const AttributeKey* known) { return known->name == name; });
  }
  // They will be read soon.
  void Prefetch() const { __builtin_prefetch(held_); }
  // The hashes of a few dozen, too.
  void PrefetchHashes() const {
    constexpr int kLine = 64;
    for (int i = 0; i < 3; ++i) __builtin_prefetch(reinterpret_cast<const char*>(held_) + i * kLine);
  }
  bool LeadToFeatures() const {
    return !IsShared() && std::any_of(begin(), end(), [](const Attribute& attribute) {
      return attribute.MayLead() && IsSet(attribute.value);
    });
  }

  // To be changed. Whoever shares them keeps the old ones.
  std::span<Attribute> Change() {
    if (IsShared()) Renew(Size());
    return {held_ ? held_->First() : nullptr, static_cast<std::size_t>(Size())};
  }
  void Reserve(int room) {
    if (IsShared() || !held_ || held_->room < room) Renew(std::max(room, Size()));
  }
  Attribute& Insert(Attribute attribute) {
    if (!held_ || IsShared() || held_->size == held_->room) Reserve(Size() + Size() / 2 + 1);
    Attribute* last = held_->First() + held_->size;
    Attribute* behind = std::find_if(held_->First(), last,
                                     [&](const Attribute& other) { return other.order > attribute.order; });
    unsigned *lastHash = held_->Hashes() + held_->size, *hash = lastHash - (last - behind);
    *lastHash = attribute.key->hash;
    std::construct_at(last, std::move(attribute));
    ++held_->size;
    std::rotate(behind, last, last + 1);
    std::rotate(hash, lastHash, lastHash + 1);
    return *behind;
  }
  // Nothing when there is none.
  std::optional<Attribute> Take(const VekISpecAttrKey* key) {
    const Attribute* known = Find(key);
    if (!known) return std::nullopt;
    const auto place = known - begin();
    const std::span<Attribute> all = Change();
    std::optional<Attribute> taken = std::move(all[place]);
    std::move(all.begin() + place + 1, all.end(), all.begin() + place);
    std::copy(held_->Hashes() + place + 1, held_->Hashes() + held_->size, held_->Hashes() + place);
    std::destroy_at(held_->First() + --held_->size);
    return taken;
  }

 private:
  // In the same piece of memory follow the hashes of all names, and then the attributes: who looks for one
  // reads the hashes and that one. A view has dozens, and a drawing thousands of views.
  struct alignas(Attribute) Held {
    explicit Held(int room) : room(room) {}
    static int RoomForHashes(int room) { return (room + 1) / 2 * 2; }  // they keep the attributes aligned
    static std::size_t SizeFor(int room) {
      return sizeof(Held) + RoomForHashes(room) * sizeof(unsigned) + room * sizeof(Attribute);
    }
    unsigned* Hashes() { return reinterpret_cast<unsigned*>(this + 1); }
    Attribute* First() { return reinterpret_cast<Attribute*>(Hashes() + RoomForHashes(room)); }
    std::atomic<int> users = 1;
    int size = 0;
    const int room;
  };

  // `isIt(key)` is asked for keys whose names have this hash.
  template <class Test>
  const Attribute* FindIf(unsigned hash, const Test& isIt) const {
    for (int i = 0; i < Size(); ++i)
      if (held_->Hashes()[i] == hash && isIt(held_->First()[i].key)) return &held_->First()[i];
    return nullptr;
  }

  bool IsShared() const { return held_ && held_->users > 1; }
  void Renew(int room) {
    Attributes next;
    next.held_ = new (::operator new(Held::SizeFor(room))) Held(room);
    if (held_) std::copy_n(held_->Hashes(), Size(), next.held_->Hashes());
    if (IsShared())
      std::uninitialized_copy_n(begin(), Size(), next.held_->First());
    else if (held_)
      std::uninitialized_move_n(held_->First(), Size(), next.held_->First());
    next.held_->size = Size();
    std::swap(held_, next.held_);
  }

  Held* held_ = nullptr;
};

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
  // The last one with a lower number.
  Field* FindBefore(unsigned number) {
    auto next = Place(number);
    return next == fields_.begin() ? nullptr : &*(next - 1);
  }
  Field& Make(unsigned number) {
    if (fields_.empty()) fields_.reserve(kFirst);
    // Most come in the order of their numbers.
    if (fields_.empty() || fields_.back().number < number) return fields_.emplace_back(Field{number, 0, T()});
    if (Field* known = Find(number)) return *known;
    return *fields_.insert(Place(number), Field{number, 0, T()});
  }
  void Remove(unsigned number) {
    if (Field* known = Find(number)) fields_.erase(fields_.begin() + (known - fields_.data()));
  }
  std::vector<Field>& All() { return fields_; }
  // All of them anew, numbered from 1.
  template <class Values>
  void Assign(const Values& values) {
    fields_.clear();
    fields_.reserve(values.Size());
    for (const T& value : values) fields_.push_back({static_cast<unsigned>(fields_.size()) + 1, 0, value});
  }

 private:
  auto Place(unsigned number) {
    return std::lower_bound(fields_.begin(), fields_.end(), number,
                            [](const Field& field, unsigned wanted) { return field.number < wanted; });
  }
  static constexpr int kFirst = 64 / sizeof(Field);  // as many as lie in one line of memory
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
