// The generative view style that a view follows.
#pragma once

#include "platform/features/feature.h"

class FollowedStyle {
 public:
  explicit FollowedStyle(VekISpecObject& viewFeature) : viewFeature_(viewFeature) {}

  // Whether the view follows one at all, as of the last Refresh.
  bool IsFollowed() const { return isFollowed_; }
  void Refresh();
  // E_FAIL without style. `keeps` spares an update to look it up again; Refresh and Forget drop it.
  HRESULT GetName(VekUnicodeString& name, bool keeps);
  void Forget() { name_ = ""; }

  // What the view already shows by settings of its own stays as it is.
  HRESULT Apply(const VekUnicodeString& name);
  void Remove();

 private:
  VekISpecObject& viewFeature_;
  VekUnicodeString name_;
  bool isFollowed_ = false;
};
