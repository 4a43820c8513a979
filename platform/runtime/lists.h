// Lists, raw arrays and hash tables. Positions of lists and arrays count from 1, those of tables and of the
// lists handed through interfaces from 0.
#pragma once

#include <algorithm>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "platform/runtime/components.h"

[[noreturn]] void VekThrowNoSuchPosition(int position, int size);

// Growable list with positions from 1; any other one throws a VekError. Walk it with a range-for.
template <class T>
class VekList1 {
  // A vector of bool hands out no references.
  using Stored = std::conditional_t<std::is_same_v<T, bool>, char, T>;

 public:
  using value_type = Stored;
  using const_iterator = typename std::vector<Stored>::const_iterator;
  VekList1() = default;
  VekList1(std::initializer_list<T> items) : items_(items.begin(), items.end()) {}
  explicit VekList1(std::vector<Stored> items) : items_(std::move(items)) {}

  void Append(const T& item) { items_.push_back(item); }
  void Append(const VekList1& other) {
    items_.insert(items_.end(), other.items_.begin(), other.items_.end());
  }
  // Beyond the end it appends: there are no gaps.
  void Insert(const T& item, int position) {
    items_.insert(items_.begin() + std::clamp(position - 1, 0, Size()), item);
  }
  void InsertAt(int position, const T& item) { Insert(item, position); }

  Stored& operator[](int position) { return items_[IndexOf(position)]; }
  const Stored& operator[](int position) const { return items_[IndexOf(position)]; }
  int Size() const { return static_cast<int>(items_.size()); }
  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

  // Position of the first equal item at or behind `from`, 0 when there is none. Handles compare by object.
  int Locate(const T& item, int from = 1) const {
    for (int i = std::max(from, 1); i <= Size(); ++i)
      if ((*this)[i] == item) return i;
    return 0;
  }
  void RemovePosition(int position) {
    if (position >= 1 && position <= Size()) items_.erase(items_.begin() + position - 1);
  }
  // Takes out the first equal item; 0 when there was none.
  int RemoveValue(const T& item) {
    int position = Locate(item);
    RemovePosition(position);
    return position;
  }
  void RemoveAll() { items_.clear(); }
  void RemoveDuplicates() {
    for (int i = Size(); i > 1; --i)
      if (Locate((*this)[i]) < i) RemovePosition(i);
  }
  void RemoveNulls() {
    std::erase_if(items_, [](const Stored& item) { return !item; });
  }
  void QuickSort() { std::sort(items_.begin(), items_.end()); }

  Stored* Data() { return items_.data(); }
  const Stored* Data() const { return items_.data(); }
  void Reserve(int size) { items_.reserve(size); }

 private:
  std::size_t IndexOf(int position) const {
    const std::size_t index = static_cast<std::size_t>(position) - 1;
    if (index >= items_.size()) VekThrowNoSuchPosition(position, Size());
    return index;
  }

  std::vector<Stored> items_;
};

// Holds values or handles, which it counts.
template <class T>
class VekListVal : public VekList1<T> {
 public:
  using VekList1<T>::VekList1;
};

// Holds plain pointers, which it neither counts nor deletes.
template <class T>
class VekListPtr : public VekList1<T*> {
 public:
  using VekList1<T*>::VekList1;
};

using VekListValVekUnicodeString = VekListVal<VekUnicodeString>;
using VekRawCollint = VekList1<int>;
using VekRawColldouble = VekList1<double>;
using VekRawCollPV = VekList1<void*>;

// List of components handed through interfaces; positions count from 0. It keeps a reference on each element.
class VekIUnknownList : public virtual VekBaseUnknown {
 public:
  static const char* ClassName() { return "VekIUnknownList"; }
  static const IID& ClassId();
  static VekMetaClass* MetaObject();
  virtual HRESULT Count(unsigned* count) = 0;
  // With a reference; fails past the end.
  virtual HRESULT Item(unsigned position, VekBaseUnknown** out) = 0;
  virtual HRESULT Item(unsigned position, const IID& iid, void** out) = 0;
  // A position beyond the end appends.
  virtual HRESULT Add(unsigned position, VekBaseUnknown* object) = 0;
};
VEK_HANDLES(VekIUnknownList);

class VekIUnknownListImpl : public VekIUnknownList {
  VEK_COMPONENT(VekIUnknownListImpl)
 public:
  HRESULT Count(unsigned* count) override;
  HRESULT Item(unsigned position, VekBaseUnknown** out) override;
  HRESULT Item(unsigned position, const IID& iid, void** out) override;
  HRESULT Add(unsigned position, VekBaseUnknown* object) override;
  void RemoveAll() { objects_.clear(); }

 private:
  std::vector<VekBaseUnknown_var> objects_;
};

// List of wide texts handed through interfaces; positions count from 0.
class VekIStringList : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIStringList)
  virtual HRESULT Count(unsigned* count) = 0;
  // A new array, which the caller deletes; fails past the end.
  virtual HRESULT Item(unsigned position, char16_t** out) = 0;
  virtual HRESULT Add(unsigned position, const char16_t* text) = 0;
};
VEK_HANDLES(VekIStringList);

class VekIStringListImpl : public VekIStringList {
  VEK_COMPONENT(VekIStringListImpl)
 public:
  HRESULT Count(unsigned* count) override;
  HRESULT Item(unsigned position, char16_t** out) override;
  HRESULT Add(unsigned position, const char16_t* text) override;

 private:
  std::vector<VekUnicodeString> texts_;
};

// Hash of the pointer itself, and equality of two pointers: 1 for equal, 0 for different.
unsigned VekSimpleHashIt(void* entry);
int VekSimpleHashCompare(void* a, void* b);

// Hash table of untyped entries, which stay the caller's. It keeps the order of insertion.
class VekSysSimpleHashTable {
 public:
  using Hash = unsigned (*)(void*);
  using Equal = int (*)(void*, void*);  // 1 for equal
  explicit VekSysSimpleHashTable(Hash hash = VekSimpleHashIt, Equal equal = VekSimpleHashCompare,
                                 int size = 10);

  // 1 for a new entry, 0 when an equal one is there already.
  int Insert(void* entry);
  // The entry, or the equal one that is there already.
  void* InsertAndReturn(void* entry);
  void* Locate(void* probe) const;
  // The entry that was taken out, or null.
  void* Remove(void* probe);
  void RemoveAll();
  int Size() const { return size_; }
  // Entries in the order of insertion, from 0; null past the end.
  void* Get(int position) const;

 private:
  void Pack();

  Hash hash_;
  Equal equal_;
  std::unordered_multimap<unsigned, std::size_t> positions_;  // hash to place in entries_
  std::vector<void*> entries_;                                // null where one was removed, until Pack
  int size_ = 0;
};
