// The values of a view's generative view style.
#pragma once

#include "platform/styles/styles.h"
#include "view_feature/gener_spec.h"

class VekGenerSpec::Style {
 public:
  explicit Style(const VekISpecObject_var& generation);
  explicit operator bool() const { return access_ != nullptr; }
  // Empty when the style has no such value.
  VekUnicodeString Text(const char* name) const;
  int Integer(const char* name, int otherwise) const;
  bool Color(const char* name, int (&color)[3]) const;

 private:
  VekIDftGenParamAccess_var access_;
};
