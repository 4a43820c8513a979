#include "raster_items/raster_item.h"

#include <algorithm>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/feature.h"
#include "platform/math/transformations.h"

VEK_EXTENSION(VekDrwItem, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwItemCurve, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwItemCircle, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwItemEllipse, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwItemLine, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwItemPoint, VekStandalone, VekNull)

VekDrwItem::VekDrwItem(VekGraphicPrimitive* primitive, int index, VekIDftHRVStabilizer* father)
    : father_(father), primitive_(primitive), index_(index) {}
VekDrwItem::~VekDrwItem() {
  DropHighlight();
}

int VekDrwItem::IsEqual(const VekBaseUnknown* other) const {
  auto* item = other ? dynamic_cast<VekDrwItem*>(const_cast<VekBaseUnknown*>(other)->GetImpl(0)) : nullptr;
  return item && (item == this || (primitive_ && item->primitive_.Get() == primitive_.Get()));
}

// Primitives before it may have been removed since.
int VekDrwItem::GetGPIndex() const {
  const Vek2DCustomRep* rep = GetRep();
  const int now = rep && primitive_ ? rep->Find(primitive_) : -1;
  return now < 0 ? index_ : now;
}

// ---- Of the father ----

VekIDftLinkableObject_var VekDrwItem::GetRepInstance() const {
  VekIDftLinkableObject_var instance;
  if (father_) father_->GetRepInstance(instance.Receive());
  return instance;
}
VekIProduct_var VekDrwItem::GetProduct() const {
  const VekIDftLinkableObject_var instance = GetRepInstance();
  return instance ? instance->GetProduct() : VekIProduct_var();
}
VekMathTransformation* VekDrwItem::GetTransformation() const {
  auto placement = std::make_unique<VekMathTransformation>();
  return father_ && SUCCEEDED(father_->GetTransformation(placement.get())) ? placement.release() : nullptr;
}

// ---- How it looks ----

static bool HaveSameEnds(const Vek2DLineGP& a, const Vek2DLineGP& b) {
  const float *ofA = nullptr, *ofB = nullptr;
  int countA = 0, countB = 0;
  a.GetPoints(ofA, countA);
  b.GetPoints(ofB, countB);
  return countA && countB && std::equal(ofA, ofA + 2, ofB) &&
         std::equal(ofA + 2 * (countA - 1), ofA + 2 * countA, ofB + 2 * (countB - 1));
}

void VekDrwItem::FollowZigZag() const {
  const Vek2DCustomRep* rep = GetRep();
  const auto* line = dynamic_cast<Vek2DLineGP*>(primitive_.Get());
  if (!rep || !line || rep->Find(line) >= 0) return;
  for (int i = 0; i < rep->GetSize(); ++i) {
    auto* now = dynamic_cast<Vek2DLineGP*>(rep->GetGP(i));
    if (!now || now->GetTag() != line->GetTag() || !HaveSameEnds(*now, *line)) continue;
    primitive_ = now;
    return;
  }
}

void VekDrwItem::GetAttribut(VekGraphicAttributeSet& attributes) const {
  FollowZigZag();
  if (const Vek2DCustomRep* rep = GetRep()) rep->GetAttribut(primitive_, attributes);
}

HRESULT VekDrwItem::Change(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes) {
  Vek2DCustomRep* rep = GetRep();
  if (!rep || !primitive || !rep->ModifyGP(primitive_, primitive, attributes)) return E_FAIL;
  primitive_ = primitive;
  return S_OK;
}

HRESULT VekDrwItem::GetShow(VekShowAttribut& show) const {
  VekGraphicAttributeSet attributes;
  GetAttribut(attributes);
  show = attributes.IsHidden() ? VekHidden : VekShown;
  return S_OK;
}
HRESULT VekDrwItem::SetShow(VekShowAttribut show) {
  VekGraphicAttributeSet attributes;
  GetAttribut(attributes);
  attributes.SetHidden(show & 1);
  Change(primitive_, attributes);
  return S_OK;
}

HRESULT VekDrwItem::RemoveGP() {
  FollowZigZag();
  DropHighlight();
  if (!primitive_) return E_FAIL;
  if (father_) father_->RemovePrimitive(primitive_);
  primitive_ = nullptr;
  return S_OK;
}

void VekDrwItem::Record(VekVisPropertiesValues& values, bool isDeleted) {
  const VekISpecObject_var result = father_;
  const VekIHlrView_var view = result ? result->GetFather() : VekISpecObject_var();
  VekIDftGen2DTo3DStabilizerTable_var changes;
  const VekIDrawItem_var drawn = this;
  if (!view || !drawn ||
      FAILED(view->Get3DMgt(VekIDftGen2DTo3DStabilizerTable::ClassId(), changes.ReceiveAny())) || !changes)
    return;
  int bodyTag = 0;
  father_->GetBodyTag(&bodyTag);
  changes->AddInstanceMgtOnHRV(values, GetRepInstance(), bodyTag, primitive_ ? primitive_->GetTag() : 0,
                               isDeleted, dynamic_cast<Vek2DMarkerGP*>(primitive_.Get()) != nullptr, drawn);
}

Vek2DCustomRep* VekDrwItem::GetHLRep() {
  if (highlight_) return highlight_;
  VekGraphicAttributeSet attributes;
  GetAttribut(attributes);
  highlight_ = Vek2DCustomRep::CreateRep();
  highlight_->Hold();
  highlight_->AddGP(primitive_, attributes);  // nobody changes a primitive: another one takes its place
  return highlight_;
}
void VekDrwItem::DropHighlight() {
  if (!highlight_) return;
  highlight_->LetGo();
  std::exchange(highlight_, nullptr)->Destroy();
}

// ---- The kinds ----

VekDrwItem_var MakeRasterItem(VekGraphicPrimitive* primitive, int index, VekIDftHRVStabilizer* father) {
  if (dynamic_cast<Vek2DMarkerGP*>(primitive)) return new VekDrwItemPoint(primitive, index, father);
  if (dynamic_cast<Vek2DArcCircleGP*>(primitive)) return new VekDrwItemCircle(primitive, index, father);
  if (dynamic_cast<Vek2DArcEllipseGP*>(primitive)) return new VekDrwItemEllipse(primitive, index, father);
  auto* line = dynamic_cast<Vek2DLineGP*>(primitive);
  const float* xy = nullptr;
  int count = 0;
  if (line) line->GetPoints(xy, count);
  if (count < 2) return nullptr;
  if (count == 2 && line->GetLineKind() != Vek2DLineGP::kClosed)
    return new VekDrwItemLine(primitive, index, father);
  return new VekDrwItemCurve(primitive, index, father);
}

Polyline ReadPolyline(const VekGraphicPrimitive* primitive) {
  auto* line = dynamic_cast<const Vek2DLineGP*>(primitive);
  if (!line) return Polyline();
  const float* xy = nullptr;
  int count = 0;
  line->GetPoints(xy, count);
  Polyline::Kind kind = Polyline::kOpen;
  if (line->GetLineKind() == Vek2DLineGP::kSegments) kind = Polyline::kSeparate;
  if (line->GetLineKind() == Vek2DLineGP::kClosed) kind = Polyline::kClosed;
  return Polyline(xy, count, kind);
}
