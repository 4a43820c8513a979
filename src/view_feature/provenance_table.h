// One table that leads from 3D objects back to the generated items of a view.
#pragma once

#include "items/provenance_keys.h"

// `Key` is VekDrawBodyProv or VekDrawEdgeProv. Objects are looked up by their implementation, so that any
// interface of one object finds the same entry. The table owns its entries.
template <class Key>
class VekProvenanceTable {
 public:
  using Items = VekListValVekIDrawItem_var;
  VekProvenanceTable(VekSysSimpleHashTable::Hash hash, VekSysSimpleHashTable::Equal equal, int size)
      : table_(hash, equal, size < 1 ? 10 : size) {}
  VekProvenanceTable(const VekProvenanceTable&) = delete;
  ~VekProvenanceTable() {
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

  // An item that is added twice is listed twice.
  HRESULT Add(VekBaseUnknown* object, VekIDrawItem* item) {
    if (!object || !item) return E_INVALIDARG;
    FindOrAdd(object).Items().Append(item);
    ++revision_;
    return S_OK;
  }
  // S_FALSE when it was not listed. The entry stays, be it empty.
  HRESULT Remove(VekBaseUnknown* object, VekIDrawItem* item) {
    if (!object || !item) return E_INVALIDARG;
    Key* key = Find(object);
    ++revision_;
    return key && key->Items().Remove(item) ? S_OK : S_FALSE;
  }
  // In the order in which they were added.
  Items ItemsOf(VekBaseUnknown* object) const {
    Key* key = Find(object);
    return key ? key->Items().ToList() : Items();
  }

 private:
  VekSysSimpleHashTable table_;
  unsigned revision_ = 0;
};

// The occurrence that a link designates, by which tables of representation instances are keyed; null without
// link.
VekBaseUnknown_var VekOccurrenceOf(VekIDftLinkableObject* link);

using VekBodyProvenanceTable = VekProvenanceTable<VekDrawBodyProv>;
using VekEdgeProvenanceTable = VekProvenanceTable<VekDrawEdgeProv>;
