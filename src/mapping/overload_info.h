// What several elements of a mapping table say of the look of one representation, made into one.
#pragma once

#include "platform/visualisation/properties.h"

class VekGenOverloadPropertiesInfo {
 public:
  // An element that names the representation itself. Of the others the higher rank wins, and of equals the
  // first.
  static constexpr int kNamed = -1;

  // Takes the values of that type, unless something stronger was taken before.
  void Take(const VekVisPropertiesValues& values, VekVisPropertyType type, int rank) {
    int& taken = ranks_[type];
    bool isWeaker = rank != kNamed && (taken == kNamed || rank <= taken);
    if ((taken == kNone || !isWeaker) && values_.Take(values, type)) taken = rank;
  }
  bool Has(VekVisPropertyType type) const { return ranks_[type] != kNone; }
  VekVisPropertiesValues& GetValues() { return values_; }

 private:
  static constexpr int kNone = -2;
  VekVisPropertiesValues values_;
  int ranks_[VekPropertyShow + 1] = {kNone, kNone, kNone, kNone, kNone, kNone, kNone, kNone};
};
