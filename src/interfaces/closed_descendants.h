// Of a feature that alone decides what stands below it: nobody lists, adds or takes away its direct children.
#pragma once

#include "platform/runtime/documents.h"

class VekClosedDescendants : public VekIDescendants {
 public:
  void Append(VekISpecObject*) override {}
  void Insert(int, VekISpecObject*) override {}
  void RemovePosition(int) override {}
  void RemoveAll() override {}
  int GetNumberOfDirectChildren() override { return 0; }
  void SetPosition(VekISpecObject*, int) override {}
  VekISpecObject_var GetElementAt(int) override { return nullptr; }
  int GetPositionOf(VekISpecObject*) override { return 0; }
  void GetDirectChildren(const char*, VekListValVekISpecObject_var&) override {}
};
