// Counted objects of the modeler that are no components.
#pragma once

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
