/*
 * Makes the early types known through global objects, each of which registers the name of its type
 * as it is constructed. OnInit() then gives a new object of that type the block named in the
 * table, and lets Prepare() set what else it needs. The table rows are the only difference between
 * most types; a type with a start of its own overrides Prepare().
 */
#include "early_items/early_types.h"

#include "early_items/gen_item_data.h"
#include "early_items/point_item.h"
#include "platform/runtime/errors.h"

void VekEarlyType::OnInit(const VekBaseUnknown_var& object) {
  // VekEarlyGenPoint names no block, so its new objects are left as they are, without the check
  // below.
  if (!names_.block) return;
  VekIEarlySpec_var early = object;
  if (!early) {
    std::string text = std::string("AssertionFailed:") + names_.variable + " != NULL_var";
    VekFatalError(text.c_str(), names_.source, names_.line);
  }
  early->OpenModification();
  early->AttachBlock(VekOsmCreateEarlateBlockByName(names_.block), names_.attribute, names_.mode, 0, 1);
  // Comes after the block is attached, because Prepare() may mark a field, and before the
  // modification is closed.
  Prepare(*early);
  early->CloseModification();
}

namespace {

// A new 3D box holds nothing yet, while a new 2D box counts as defined.
class Box3DType : public VekEarlyType {
 public:
  using VekEarlyType::VekEarlyType;
  void Prepare(VekIEarlySpec& box) override { box.MarkUndefined(1); }
};

VekEarlyType theTypes[] = {
    VekEarlyType({"VekEarlyGenItem", "VekEarlyGenDataEvol", "EarlyGenItem", 1, "Shape", "VekEarlyGenItem",
                  227, VekGenItemData::kGeometryTag}),
    VekEarlyType({"VekEarlyBox2D", "VekEarlyBox2DData", "DrwBox2DData", 1, "Box2D", "VekEarlyBox2D", 49}),
    VekEarlyType({"VekEarlyGenPoint", nullptr, "DrwGenPointData", 1, "", "VekEarlyGenPoint", 0,
                  VekDftGenPointItem::kGeometryTag}),
    VekEarlyType(
        {"VekEarlyGenShape", "VekEarlyShapeData", "EarlyGenShape", 1, "Shape", "VekEarlyGenShape", 116}),
    VekEarlyType(
        {"VekEarlyHRVStabilizer", "VekEarlyHRVData", "MyHRVStab", 1, "HrvStab", "VekEarlyHRVStabilizer", 64}),
    VekEarlyType(
        {"VekEarlyMathPlane", "VekMathPlaneData", "DrwMathPlData", 1, "plane", "VekEarlyMathPlane", 43}),
    VekEarlyType(
        {"VekEarlyTransfo", "VekTransfoData", "DrwTransfoData", 1, "transfo", "VekEarlyTransfo", 48}),
    VekEarlyType({"VekEarlyTransfoStable", "VekEarlyTransfoStableData", "DrwTransfoStab", 1024, "transfo",
                  "VekEarlyTransfoStable", 70}),
};
// Stands outside the array, whose elements are plain VekEarlyType: copied into it, this object
// would lose its own Prepare().
Box3DType theBox3DType({"VekEarlyBox", "VekEarlyBoxData", "DrwBoxData", 1, "Box", "VekEarlyBox", 53});

}  // namespace
