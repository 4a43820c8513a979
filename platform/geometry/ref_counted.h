// Counted objects of the modeler that are no components.
#pragma once

#include <memory>

// Made with one reference, which belongs to whoever made it.
class VekZulRefCounted {
 public:
  VekZulRefCounted() = default;
  VekZulRefCounted(const VekZulRefCounted&) = delete;
  VekZulRefCounted& operator=(const VekZulRefCounted&) = delete;
  unsigned AddRef() { return ++count_; }
  unsigned Release() {
    unsigned left = --count_;
    if (left == 0) delete this;
    return left;
  }

 protected:
  virtual ~VekZulRefCounted() = default;

 private:
  unsigned count_ = 1;
};

// Holds the one reference that came with an operator, an engine or a configuration, and releases it at the
// end of the block: `VekOwned<VekPGMOperator> cut(VekPGMCreateDynBoolean(…));`
struct VekReleaseReference {
  template <class T>
  void operator()(T* object) const {
    object->Release();
  }
};
template <class T>
using VekOwned = std::unique_ptr<T, VekReleaseReference>;
