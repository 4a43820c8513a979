/*
 * Each extent is looked for in three places in turn: the member that caches it, a box feature
 * stored under an attribute of the view, and a measurement. The setters take over the box, cache
 * it and write it through Keep; the getters read with ReadBox, measure if the stored box is
 * missing or undefined, and cache the outcome without storing it. The result box in space is the
 * exception, as it is read but not measured. Forget empties the cache, while Clear marks stored
 * boxes as undefined, which makes the next getter measure again.
 */
#include "view_feature/view_extent.h"

#include "interfaces/early_objects.h"
#include "links/generation_context.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/visualisation/primitives.h"
#include "view_feature/gen_version.h"
#include "view_feature/result_lists.h"

// From this version on the extent of the view and that of its result are two boxes.
static constexpr int kTwoBoxes = 6209000;
// The two 3D names differ by one character and are not interchangeable: DrwBox2 holds the extent
// of the view in 3D, DrwBox that of the result. Drawings are read by these names.
static constexpr char kBox2D[] = "DrwBox2D", kBox3D[] = "DrwBox2", kResultBox[] = "DrwBox";

// Writes the box into the feature under the attribute, making both at the first use. False means
// that the drawing does not hold this box, though the cache may.
template <class EarlyBox, class Box>
bool ViewExtent::Keep(const char* attribute, const char* earlyType, const Box& box) {
  const VekFields fields(&viewFeature_);
  VekHandle<EarlyBox> stored = fields.GetFeature(attribute);
  // A feature is made just when the attribute is not set. If it is set to something that is no
  // such box, that stays untouched and the call returns false.
  if (!stored && !fields.IsSet(attribute)) {
    VekISpecObject_var made = VekCreateEarlySpec(earlyType, earlyType, viewFeature_.GetFeatContainer());
    VekISpecAttribute_var holder = viewFeature_.AddAttribute(attribute, VekComponentAttribute);
    if (!made || !holder || FAILED(holder->SetSpecObject(made))) return false;
    stored = made;
  }
  return stored && SUCCEEDED(stored->SetBox(box));
}

// The stored box; `isUnknown` tells that it is worth computing one.
template <class EarlyBox, class Box>
static std::unique_ptr<Box> ReadBox(const VekISpecObject_var& holder, bool& isUnknown) {
  VekHandle<EarlyBox> stored = holder;
  Box* box = nullptr;
  // Three outcomes have to be told apart. A defined box is returned; one that is undefined or
  // fails to answer gives null and true; a holder that is missing or of another kind gives null
  // and false, and the caller decides about that case itself.
  isUnknown = stored && (!stored->IsDefined() || FAILED(stored->GetBox(&box)));
  return std::unique_ptr<Box>(box);
}

void ViewExtent::Forget() {
  box2D_.reset();
  box3D_.reset();
  resultBox3D_.reset();
}

void ViewExtent::Clear(bool alsoIn3D) {
  const VekFields fields(&viewFeature_);
  // Undefined is not the same as removed. The feature and its attribute stay for the next Keep to
  // fill, and ReadBox reports them as unknown until then. The cached 2D box is left to Forget.
  if (VekIEarlyBox2D_var box = fields.GetFeature(kBox2D)) box->SetUndefined();
  if (!alsoIn3D) return;
  resultBox3D_.reset();
  box3D_.reset();
  for (const char* attribute : {kResultBox, kBox3D})
    if (VekIEarlyBox_var box = fields.GetFeature(attribute)) box->SetUndefined();
}

// ---- 2D ----

int ViewExtent::GeometryStamp() const {
  VekISpecAttribute_var geometry = viewFeature_.GetAttribute("GeneratedGeometry");
  // A view without the attribute gives 0, which is also the value for no stamp, so GetBox2D then
  // makes no comparison.
  return geometry ? geometry->GetStamp() : 0;
}

void ViewExtent::SetBox2D(VekDraftingBox2D* box) {
  if (!box) return;
  box2D_.reset(box);
  // The stamp is taken just if the box reached the drawing. It ties the cached box to the geometry
  // it was stored with.
  if (Keep<VekIEarlyBox2D>(kBox2D, "VekEarlyBox2D", static_cast<const VekMathBox2D&>(*box)))
    geometryStamp_ = GeometryStamp();
}

VekDraftingBox2D* ViewExtent::GetBox2D() {
  // If the geometry has another stamp than when the box was stored, the cached box is dropped and
  // the drawing is asked again. The stamp serves for one comparison: it is set back to 0 below,
  // and later calls use the cache until the next SetBox2D.
  if (box2D_ && geometryStamp_ && geometryStamp_ != GeometryStamp()) box2D_.reset();
  geometryStamp_ = 0;
  if (!box2D_) {
    VekISpecObject_var holder = VekFields(&viewFeature_).GetFeature(kBox2D);
    bool isUnknown = false;
    if (auto stored = ReadBox<VekIEarlyBox2D, VekMathBox2D>(holder, isUnknown))
      box2D_ = std::make_unique<VekDraftingBox2D>(*stored);
    else if (!holder || isUnknown)
      box2D_ = MeasureResult();
  }
  // A copy is given out because the caller deletes what he gets, while the cache must live on.
  return box2D_ ? new VekDraftingBox2D(*box2D_) : nullptr;
}

// Joins the extents of draw items, pictures and stabilizers. The box returned is never null but
// may have had nothing added, so users test whether it is empty.
std::unique_ptr<VekDraftingBox2D> ViewExtent::MeasureResult() const {
  auto box = std::make_unique<VekDraftingBox2D>();
  if (!results_.IsRaster())
    for (const VekIDrawItem_var& item : results_.GetItems())
      if (VekMathBox2D own = item->Get2DBox(); !own.IsEmpty()) box->Add(own);
  for (const VekBaseUnknown_var& image : results_.GetOthers(VekIDrwPicture::ClassName())) {
    VekIDrwPicture_var picture = image;
    double x = 0, y = 0, width = 0, height = 0;
    if (FAILED(picture->GetPosition(x, y)) || FAILED(picture->GetSize(width, height))) continue;
    box->Add(VekMathPoint2D(x, y));
    // Position and opposite corner span the picture: at (10, 20) with size 30 by 40 the corners
    // added are (10, 20) and (40, 60).
    box->Add(VekMathPoint2D(x + width, y + height));
  }
  for (const VekBaseUnknown_var& other : results_.GetStabilizers()) {
    Vek2DBoundingBox own;
    if (SUCCEEDED(VekIDftHRVStabilizer_var(other)->ComputeBox(&own)) && !own.IsEmpty()) {
      float low[2], high[2];
      own.GetCorners(low, high);
      box->Add(VekMathPoint2D(low[0], low[1]));
      box->Add(VekMathPoint2D(high[0], high[1]));
    }
  }
  return box;
}

void ViewExtent::ComputeBox2D() {
  SetBox2D(MeasureResult().release());
}

// ---- 3D ----

void ViewExtent::SetBox3D(VekDraftingBox3D* box) {
  if (!box) return;
  box3D_.reset(box);
  // An older view has a single stored box, DrwBox, which belongs to the result. There the box is
  // just cached, so that it does not overwrite the result's: version 6208999 stores nothing here,
  // 6209000 does.
  if (GenVersionOf(&viewFeature_, 0) >= kTwoBoxes)
    Keep<VekIEarlyBox>(kBox3D, "VekEarlyBox", static_cast<const VekMathBox&>(*box));
}

VekDraftingBox3D* ViewExtent::GetBox3D() {
  if (!box3D_) {
    // Older views read the one box they have, that of the result, as the extent of the view.
    const char* attribute = GenVersionOf(&viewFeature_, 0) >= kTwoBoxes ? kBox3D : kResultBox;
    bool isUnknown = false;
    if (auto stored =
            ReadBox<VekIEarlyBox, VekMathBox>(VekFields(&viewFeature_).GetFeature(attribute), isUnknown))
      box3D_ = std::make_unique<VekDraftingBox3D>(*stored);
    else if (isUnknown || !VekFields(&viewFeature_).IsSet(attribute))
      box3D_ = MeasureSources();
  }
  // A measurement that failed leaves the cache null, so the next call tries again.
  return box3D_ ? new VekDraftingBox3D(*box3D_) : nullptr;
}

void ViewExtent::SetResultBox3D(VekDraftingBox3D* box) {
  if (!box) return;
  resultBox3D_.reset(box);
  Keep<VekIEarlyBox>(kResultBox, "VekEarlyBox", static_cast<const VekMathBox&>(*box));
}
HRESULT ViewExtent::GetResultBox3D(VekMathBox* out) {
  if (!out) return E_INVALIDARG;
  bool isUnknown = false;
  // No measuring follows if the stored box is unknown: this extent is known just from an update,
  // and until one sets it the call fails.
  if (!resultBox3D_)
    if (auto stored =
            ReadBox<VekIEarlyBox, VekMathBox>(VekFields(&viewFeature_).GetFeature(kResultBox), isUnknown))
      resultBox3D_ = std::make_unique<VekDraftingBox3D>(*stored);
  if (!resultBox3D_) return E_FAIL;
  *out = *resultBox3D_;
  return S_OK;
}

std::unique_ptr<VekDraftingBox3D> ViewExtent::MeasureSources() const {
  VekIDftGenViewLinksAnalyzer_var analyzer = VekFields(&viewFeature_).GetFeature("ViewLinks");
  VekDftGenContext_var context;
  if (!analyzer || FAILED(NewGenContext(&viewFeature_, context.Receive()))) return nullptr;
  // The context has to be described before the analyzer starts to use it.
  context->AddDescription(VekFields(&viewFeature_).Has("SimplifiedView") ? "SimplifiedContext"
                                                                         : "ForceQuickPreview");
  VekMathBox* computed = nullptr;
  analyzer->InitUse(context);
  HRESULT rc = analyzer->GetBoundingBox(context, &computed);
  // InitUse and EndUse are a pair, so EndUse comes before the result is judged and runs after a
  // failure too. The unique_ptr then frees the box in both cases.
  analyzer->EndUse(context);
  std::unique_ptr<VekMathBox> box(computed);
  return SUCCEEDED(rc) && box ? std::make_unique<VekDraftingBox3D>(*box) : nullptr;
}
