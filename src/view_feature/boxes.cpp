// The 2D and 3D extent of a view: cached, kept in early boxes, and computed when neither knows it.
#include "interfaces/early_objects.h"
#include "links/generation_context.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/visualisation/primitives.h"
#include "view_feature/hlr_view.h"

// From this version on the extent of the view and that of its result are two boxes.
static constexpr int kTwoBoxes = 6209000;
// From kTwoBoxes on, "DrwBox2" holds the extent of the view and "DrwBox" that of its result; below
// that version GetBox3D reads "DrwBox" for the view as well.
static constexpr char kBox2D[] = "DrwBox2D", kBox3D[] = "DrwBox2", kResultBox[] = "DrwBox";

// Writes into the box that the attribute already holds, and makes one only while the attribute is
// unset. An attribute that is set to something without the EarlyBox interface is left as it is,
// and the result is false.
template <class EarlyBox, class Box>
bool VekHlrView::PersistBox(const char* attribute, const char* earlyType, const Box& box) {
  VekFields fields = Fields();
  VekHandle<EarlyBox> stored = fields.GetFeature(attribute);
  if (!stored && !fields.IsSet(attribute)) {
    VekISpecObject_var made = VekCreateEarlySpec(earlyType, earlyType, GetFeatContainer());
    VekISpecAttribute_var holder = AddAttribute(attribute, VekComponentAttribute);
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
  // True only for a box that exists but is undefined or fails to give its values. Without a stored
  // box it is false, so callers test separately whether there is one.
  isUnknown = stored && (!stored->IsDefined() || FAILED(stored->GetBox(&box)));
  return std::unique_ptr<Box>(box);
}

// ---- 2D ----

static int GeometryStamp(const VekISpecObject_var& view) {
  VekISpecAttribute_var geometry = view->GetAttribute("GeneratedGeometry");
  return geometry ? geometry->GetStamp() : 0;
}

// Takes ownership of the box; null changes nothing. The cache holds the new box even when storing
// fails, but the geometry stamp is taken only when storing succeeds.
void VekHlrView::SetBox2D(VekDraftingBox2D* box) {
  if (!box) return;
  box2D_.reset(box);
  if (PersistBox<VekIEarlyBox2D>(kBox2D, "VekEarlyBox2D", static_cast<const VekMathBox2D&>(*box)))
    geometryStamp_ = GeometryStamp(Self());
}

VekDraftingBox2D* VekHlrView::GetBox2D() {
  // A cached box is dropped when the stamp of the geometry differs from the one SetBox2D took, for
  // example 9 now against 7 then. The stamp is cleared afterwards, so the test runs once per
  // stored box; 0 means that there is nothing to compare.
  if (box2D_ && geometryStamp_ && geometryStamp_ != GeometryStamp(Self())) box2D_.reset();
  geometryStamp_ = 0;
  if (!box2D_) {
    VekISpecObject_var holder = Fields().GetFeature(kBox2D);
    bool isUnknown = false;
    if (auto stored = ReadBox<VekIEarlyBox2D, VekMathBox2D>(holder, isUnknown))
      box2D_ = std::make_unique<VekDraftingBox2D>(*stored);
    else if (!holder || isUnknown)
      ComputeEncombrancy2D();
  }
  // A copy that the caller deletes; the cached box stays with the view.
  return box2D_ ? new VekDraftingBox2D(*box2D_) : nullptr;
}
HRESULT VekHlrView::GetBox2D(VekMathBox2D* out) {
  std::unique_ptr<VekDraftingBox2D> box(GetBox2D());
  if (!box || !out) return E_FAIL;
  *out = *box;
  return S_OK;
}

void VekHlrView::ComputeEncombrancy2D() {
  auto box = std::make_unique<VekDraftingBox2D>();
  if (FAILED(IsAResultHRV()))
    for (const VekIDrawItem_var& item : GetDrawItemList())
      if (VekMathBox2D own = item->Get2DBox(); !own.IsEmpty()) box->Add(own);
  for (const VekBaseUnknown_var& image : GetImageList()) {
    VekIDrwPicture_var picture = image;
    double x = 0, y = 0, width = 0, height = 0;
    picture->GetPosition(x, y);
    picture->GetSize(width, height);
    // Two opposite corners are enough: a picture at (10, 20) with a size of 30 by 40 adds (10, 20)
    // and (40, 60).
    box->Add(VekMathPoint2D(x, y));
    box->Add(VekMathPoint2D(x + width, y + height));
  }
  for (const VekBaseUnknown_var& other : results_.GetOthers(VekIDftHRVStabilizer::ClassName())) {
    Vek2DBoundingBox own;
    if (SUCCEEDED(VekIDftHRVStabilizer_var(other)->ComputeBox(&own)) && !own.IsEmpty()) {
      float low[2], high[2];
      own.GetCorners(low, high);
      box->Add(VekMathPoint2D(low[0], low[1]));
      box->Add(VekMathPoint2D(high[0], high[1]));
    }
  }
  SetBox2D(box.release());
}

// ---- 3D ----

void VekHlrView::SetBox3D(VekDraftingBox3D* box) {
  if (!box) return;
  box3D_.reset(box);
  // Below kTwoBoxes only the cache changes, because "DrwBox" is the one stored box and
  // SetBox3DResult writes it.
  if (GenVersion(0) >= kTwoBoxes)
    PersistBox<VekIEarlyBox>(kBox3D, "VekEarlyBox", static_cast<const VekMathBox&>(*box));
}

VekDraftingBox3D* VekHlrView::GetBox3D() {
  if (!box3D_) {
    const char* attribute = GenVersion(0) >= kTwoBoxes ? kBox3D : kResultBox;
    bool isUnknown = false;
    if (auto stored = ReadBox<VekIEarlyBox, VekMathBox>(Fields().GetFeature(attribute), isUnknown))
      box3D_ = std::make_unique<VekDraftingBox3D>(*stored);
    else if (isUnknown || !Fields().IsSet(attribute))
      ComputeEncombrancy3D();
  }
  return box3D_ ? new VekDraftingBox3D(*box3D_) : nullptr;
}
HRESULT VekHlrView::GetBox3D(VekMathBox* out) {
  std::unique_ptr<VekDraftingBox3D> box(GetBox3D());
  if (!box || !out) return E_FAIL;
  *out = *box;
  return S_OK;
}

void VekHlrView::SetBox3DResult(VekDraftingBox3D* box) {
  if (!box) return;
  box3DResult_.reset(box);
  PersistBox<VekIEarlyBox>(kResultBox, "VekEarlyBox", static_cast<const VekMathBox&>(*box));
}
// Unlike GetBox3D this computes nothing: a box that is neither cached nor readable gives E_FAIL.
HRESULT VekHlrView::GetBox3DResult(VekMathBox* out) {
  if (!out) return E_INVALIDARG;
  bool isUnknown = false;
  if (!box3DResult_)
    if (auto stored = ReadBox<VekIEarlyBox, VekMathBox>(Fields().GetFeature(kResultBox), isUnknown))
      box3DResult_ = std::make_unique<VekDraftingBox3D>(*stored);
  if (!box3DResult_) return E_FAIL;
  *out = *box3DResult_;
  return S_OK;
}

// The extent of what the view's links show.
void VekHlrView::ComputeEncombrancy3D() {
  VekIDftGenViewLinks_var links;
  GetViewLinks(links.Receive());
  VekIDftGenViewLinksAnalyzer_var analyzer = links;
  VekDftGenContext_var context;
  if (!analyzer || FAILED(NewGenContext(GetImpl(0), context.Receive()))) return;
  context->AddDescription(Fields().Has("SimplifiedView") ? "SimplifiedContext" : "ForceQuickPreview");
  VekMathBox* computed = nullptr;
  analyzer->InitUse(context);
  HRESULT rc = analyzer->GetBoundingBox(context, &computed);
  // EndUse has to follow InitUse even when no box could be computed, so the result code is checked
  // only after it.
  analyzer->EndUse(context);
  std::unique_ptr<VekMathBox> box(computed);
  // After a failure nothing is cached or stored, so the next GetBox3D tries again.
  if (SUCCEEDED(rc) && box) SetBox3D(new VekDraftingBox3D(*box));
}
