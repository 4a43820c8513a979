// Paths of objects: what was selected, and what it lies in.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/runtime/components.h"

// Model objects from the top to a leaf. It keeps a reference on each, and is copied by value.
class VekPathElement : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekPathElement)
 public:
  explicit VekPathElement(VekBaseUnknown* object = nullptr) { AddChildElement(object); }

  void AddChildElement(VekBaseUnknown* object, int = 0) {
    if (object) objects_.emplace_back(object);
  }
  int GetSize() const { return static_cast<int>(objects_.size()); }

  // A walk starts at one end, and each step answers where it stands; null past the other end.
  VekBaseUnknown* InitToLeafElement() { return GoTo(GetSize() - 1); }
  VekBaseUnknown* InitToTopElement() { return GoTo(0); }
  VekBaseUnknown* NextFatherElement() { return GoTo(position_ - 1); }
  VekBaseUnknown* NextChildElement() { return GoTo(position_ + 1); }

  // The object nearest to the leaf that answers the interface, with a reference.
  HRESULT FindElement(const IID& iid, void** out) const;

 private:
  VekBaseUnknown* GoTo(int position) {
    position_ = std::clamp(position, -1, GetSize());
    return position_ >= 0 && position_ < GetSize() ? objects_[position_].Get() : nullptr;
  }

  std::vector<VekBaseUnknown_var> objects_;
  int position_ = 0;
};
VEK_HANDLES(VekPathElement);

// Answered by what can be selected.
class VekIPathAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPathAccess)
  // From the sheet, or the top, down to the object. A new path, to be put into a handle.
  virtual VekPathElement* GetPath() = 0;
};
VEK_HANDLES(VekIPathAccess);

class VekIBuildPath : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBuildPath)
  // Below the context, or from the top without one.
  virtual HRESULT ExtractPathElement(VekPathElement* context, VekPathElement** path) = 0;
};
VEK_HANDLES(VekIBuildPath);
