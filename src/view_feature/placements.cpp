/*
 * Gives each distinct placement in a view one feature, reusing a stored one where the numbers
 * agree within the tolerance. FindOrAdd reads the view's list into the table when its length
 * differs from the remembered count, then searches, and creates a feature only if nothing fits.
 * The table is sorted by one weighted sum, so that only neighbours are compared number by number.
 * A change that leaves the length as it was goes unnoticed until Forget is called.
 */
#include "view_feature/placements.h"

#include <array>
#include <cmath>
#include <numeric>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"

static constexpr int kNumbers = 12;

// One number for all twelve. The weights have no simple relation to each other: parts often stand in rows and
// grids, whose plain sums would be the same.
static double SumOf(const VekMathTransformation& placement) {
  // Made once, on first use: the sines of 1 to 12 radians, beginning with about 0.841 and 0.909.
  static const std::array<double, kNumbers> weights = [] {
    std::array<double, kNumbers> made;
    for (int i = 0; i < kNumbers; ++i) made[i] = std::sin(i + 1.);
    return made;
  }();
  double numbers[kNumbers];
  placement.GetCoef(numbers, kNumbers);
  return std::inner_product(weights.begin(), weights.end(), numbers, 0.);
}

static bool AreEqual(const VekMathTransformation& a, const VekMathTransformation& b, double tolerance) {
  double first[kNumbers], second[kNumbers];
  a.GetCoef(first, kNumbers);
  b.GetCoef(second, kNumbers);
  for (int i = 0; i < kNumbers; ++i)
    if (std::abs(first[i] - second[i]) > tolerance) return false;
  return true;
}

void PlacementTable::Add(const VekMathTransformation& placement, const VekISpecObject_var& feature) {
  // The size before the insertion serves as running number: 0 for the first, 1 for the second.
  bySum_.insert({SumOf(placement), {placement, feature, static_cast<int>(bySum_.size())}});
}

VekISpecObject_var PlacementTable::Find(const VekMathTransformation& placement) const {
  // Equal placements have sums that differ by less than this: no weight reaches one.
  const double reach = kNumbers * tolerance_, sum = SumOf(placement);
  const Entry* first = nullptr;
  // With a tolerance of 0.01 the reach is 0.12 to either side. The map runs by sum, not by age, so
  // the whole range is searched for the lowest order.
  for (auto near = bySum_.lower_bound(sum - reach); near != bySum_.end() && near->first <= sum + reach;
       ++near)
    if (const Entry& entry = near->second;
        (!first || entry.order < first->order) && AreEqual(entry.placement, placement, tolerance_))
      first = &entry;
  return first ? first->feature : VekISpecObject_var();
}

// ---- Those of a view ----

void Placements::Read(VekISpecAttribute& list) {
  table_ = PlacementTable(
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, viewFeature_.GetImpl(0)));
  for (const VekBaseUnknown_var& object : list.ListComponents(VekIDftGenPersistentTransfo::ClassName())) {
    std::unique_ptr<VekMathTransformation> stored(VekIDftGenPersistentTransfo_var(object)->GetTransfo());
    if (stored) table_.Add(*stored, object);
  }
  // The length of the list, not of the table: entries without a transformation are skipped above
  // but still count here.
  count_ = list.GetListSize();
}

VekISpecObject_var Placements::FindOrAdd(const VekMathTransformation& placement) {
  VekISpecAttribute_var list = viewFeature_.GetAttribute("TransfoList");
  if (!list) return nullptr;
  if (count_ != list->GetListSize()) Read(*list);
  if (VekISpecObject_var known = table_.Find(placement)) return known;
  VekIDrwHLREltFactory_var factory = viewFeature_.GetImpl(0);
  if (!factory) VekFatalError("AssertionFailed:0", __FILE__, __LINE__);
  VekMathTransformation copy = placement;
  VekISpecObject_var made = factory->CreateTransfoInView(&copy);
  if (made) table_.Add(placement, made);
  // Creating may have lengthened the list. Taking the new length spares the next call a full
  // reading.
  count_ = list->GetListSize();
  return made;
}
