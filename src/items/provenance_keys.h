// Entries of a view's reverse provenance tables: a 3D object with the generated items that come from it.
//
// A view makes one for each 3D face, edge and body that it shows, so they are allocated from pools of their
// own.
#pragma once

#include <cstddef>
#include <cstdint>

#include "items/ordered_objects.h"
#include "platform/drafting/generated_items.h"

// Common to both keys. The tables hash and compare the key object itself.
class VekProvenanceKey {
 public:
  VekProvenanceKey(const VekProvenanceKey&) = delete;
  VekProvenanceKey& operator=(const VekProvenanceKey&) = delete;

  OrderedObjects<VekIDrawItem>& Items() { return items_; }
  VekBaseUnknown* KeyObject() const { return object_; }

 protected:
  explicit VekProvenanceKey(VekBaseUnknown* object);
  ~VekProvenanceKey();

 private:
  OrderedObjects<VekIDrawItem> items_;
  VekBaseUnknown_var object_;
};

// A 3D body, or the implementation of a 3D feature.
class VekDrawBodyProv : public VekProvenanceKey {
 public:
  explicit VekDrawBodyProv(VekBaseUnknown* body = nullptr);
  virtual ~VekDrawBodyProv();

  static unsigned HashKeyVekDrawBodyProv(void* key);
  static int CompareVekDrawBodyProv(void* key1, void* key2);

  static void* operator new(std::size_t size);
  static void operator delete(void* memory);
};

// A 3D face or edge, a representation instance or a product, with the visual properties that its items
// inherit.
class VekDrawEdgeProv : public VekProvenanceKey {
 public:
  explicit VekDrawEdgeProv(VekBaseUnknown* object = nullptr);
  virtual ~VekDrawEdgeProv();

  static unsigned HashKeyVekDrawEdgeProv(void* key);
  static int CompareVekDrawEdgeProv(void* key1, void* key2);
  // Keys of representation instances are equal when they designate the same occurrence, whatever the object.
  static unsigned HashKeyVekRepInstanceProv(void* key);
  static int CompareVekRepInstanceProv(void* key1, void* key2);

  // Black says that there is a colour and keeps the one that was stored.
  void SetColor(int red, int green, int blue);
  void SetLineType(unsigned char lineType);
  // The largest thickness given counts.
  void SetLineThickness(unsigned thickness);
  void SetPointSymbol(unsigned char symbol);
  void SetLayer(unsigned layer);

  // E_FAIL when the property is not set.
  HRESULT GetColor(int& red, int& green, int& blue) const;
  HRESULT GetLineType(unsigned& lineType) const;  // from 1
  HRESULT GetLineThickness(unsigned& thickness) const;
  HRESULT GetPointSymbol(unsigned& symbol) const;
  HRESULT GetLayer(unsigned& layer) const;
  // No property counts as set any more.
  void ResetProperties() { flags_ = 0; }

  // The properties of the representation's whole geometry were read in one pass.
  void SetFastInitRepGeomVisuPropertiesDone() { flags_ |= kFastInitDone; }
  int IsFastInitRepGeomVisuPropertiesDone() const { return (flags_ & kFastInitDone) != 0; }

  static void* operator new(std::size_t size);
  static void operator delete(void* memory);

 private:
  enum Flag : std::uint8_t {
    kColor = 1,
    kLineType = 2,
    kThickness = 4,
    kSymbol = 8,
    kLayer = 16,
    kFastInitDone = 128,
  };
  HRESULT Get(Flag flag, unsigned stored, unsigned& out) const;

  std::uint8_t color_[3] = {};
  std::uint8_t lineType_ = 0, thickness_ = 0, symbol_ = 0;
  std::uint8_t layer_[2] = {};  // low byte first
  std::uint8_t flags_ = 0;
};
