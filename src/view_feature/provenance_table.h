// One table that leads from 3D objects back to the generated items of a view.
#pragma once

#include "items/provenance_keys.h"

// Objects are looked up by their implementation, so that any interface of one object finds the same entry.
class ItemsByObject {
 public:
  using Items = VekListValVekIDrawItem_var;
  virtual ~ItemsByObject() = default;
  // An item that is added twice is listed twice.
  virtual void Add(VekBaseUnknown* object, VekIDrawItem* item) = 0;
  // The entry stays, be it empty.
  virtual void Remove(VekBaseUnknown* object, VekIDrawItem* item) = 0;
  // In the order in which they were added.
  virtual Items ItemsOf(VekBaseUnknown* object) const = 0;
};

// `Key` is VekDrawBodyProv or VekDrawEdgeProv. The table owns its entries.
template <class Key>
class VekProvenanceTable : public ItemsByObject {
 public:
  VekProvenanceTable(VekSysSimpleHashTable::Hash hash, VekSysSimpleHashTable::Equal equal, int size)
      : table_(hash, equal, size < 1 ? 10 : size) {}
  VekProvenanceTable(const VekProvenanceTable&) = delete;
  ~VekProvenanceTable() override {
    for (int i = table_.Size() - 1; i >= 0; --i) delete Get(i);
  }

  int Size() const { return table_.Size(); }
  // Another one after each change of who is listed where.
  unsigned GetRevision() const { return revision_; }
  Key* Get(int position) const { return static_cast<Key*>(table_.Get(position)); }
  Key* Find(VekBaseUnknown* object) const {
    if (!object) return nullptr;
    Key probe(object->GetImpl(0));
    return static_cast<Key*>(table_.Locate(&probe));
  }
  // `isNew` may be null.
  Key& FindOrAdd(VekBaseUnknown* object, bool* isNew = nullptr) {
    Key* key = Find(object);
    if (isNew) *isNew = !key;
    if (!key) table_.Insert(key = new Key(object->GetImpl(0)));
    return *key;
  }

  void Add(VekBaseUnknown* object, VekIDrawItem* item) override {
    // The items of one part come in a row, and to look for its occurrence takes long.
    if (!last_ || last_.Get() != object->GetImpl(0)) {
      lastKey_ = &FindOrAdd(object);
      last_ = object->GetImpl(0);
    }
    lastKey_->Items().Append(item);
    ++revision_;
  }
  void Remove(VekBaseUnknown* object, VekIDrawItem* item) override {
    if (Key* key = Find(object)) key->Items().Remove(item);
    ++revision_;
  }
  Items ItemsOf(VekBaseUnknown* object) const override {
    Key* key = Find(object);
    return key ? key->Items().ToList() : Items();
  }

 private:
  VekSysSimpleHashTable table_;
  VekBaseUnknown_var last_;  // what an item was added for last, and its entry
  Key* lastKey_ = nullptr;
  unsigned revision_ = 0;
};

using VekBodyProvenanceTable = VekProvenanceTable<VekDrawBodyProv>;
using VekEdgeProvenanceTable = VekProvenanceTable<VekDrawEdgeProv>;
