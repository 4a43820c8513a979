// Which distances and diameters of a part are told already: features that have a thickness in common, or a
// round face, each bring a size of it, and a sheet needs one.
#pragma once

#include <map>
#include <vector>

#include "platform/annotation/constraints.h"
#include "platform/part/constraints.h"

VEK_HANDLES(VekCell);

class ToldDistances {
 public:
  // A thread tells the diameter of the bolt that it covers, and what has a tolerance the size of those
  // without: they are to be added first, and have no other.
  bool SaysMore(const VekIDimCst_var& constraint);
  // Another constraint that was added and measures the same; null when there is none.
  VekIDimCst_var FindOther(const VekIDimCst_var& constraint, const VekDimMath& math);
  void Add(const VekIDimCst_var& constraint, const VekDimMath& math);

 private:
  // What a constraint measures. A face may lie there in pieces, and be gone: then its place alone counts.
  struct Measured {
    explicit Measured(const VekIDimCst_var& constraint);
    bool IsSameLength(const Measured& other) const;

    VekBaseUnknown* constraint;
    VekBaseUnknown* thread;  // that it belongs to, or null
    bool isRound, isLength, hasTolerance;
    std::vector<VekCell*> first, second;
    double radius = 0;  // of the hole or boss whose length it is
  };
  // From one plane to another.
  struct Span {
    explicit Span(const VekDimMath& math);
    double GetLength() const { return high - low; }
    bool IsSameAs(const Span& other) const;

    VekMathVector direction;
    double low, high;
  };
  const Measured& LookAt(const VekIDimCst_var& constraint);

  std::map<VekBaseUnknown*, Measured> known_;
  std::map<VekCell*, VekBaseUnknown*> tellers_;  // of diameters, by face
  std::multimap<double, std::pair<Span, const Measured*>> lengths_;
};
