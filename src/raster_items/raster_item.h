// What users select, measure and change in a raster result: one line, arc or point of it. The primitives
// themselves lie in the representation of a stabilizer; an item is made for whoever asks, and is gone with
// him.
#pragma once

#include "interfaces/polyline.h"
#include "platform/drafting/generated_items.h"
#include "platform/products/structure.h"
#include "platform/visualisation/representations.h"

// Two items of one primitive count as equal.
class VekDrwItem : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwItem)
 public:
  // `index`: where the primitive lies in the father's representation, from 0. The father may be null.
  VekDrwItem(VekGraphicPrimitive* primitive, int index, VekIDftHRVStabilizer* father);
  ~VekDrwItem() override;

  int IsEqual(const VekBaseUnknown* other) const override;
  VekIDftHRVStabilizer* GetFather() const { return father_; }
  // Null after it was removed.
  VekGraphicPrimitive* GetGP() const { return primitive_; }
  // Where it lies now.
  int GetGPIndex() const;
  void SetGP(VekGraphicPrimitive* primitive) { primitive_ = primitive; }

  // ---- Of the father; null when it has none
  Vek2DCustomRep* GetRep() const { return father_ ? father_->GetRep() : nullptr; }
  VekIDftLinkableObject_var GetRepInstance() const;
  VekIProduct_var GetProduct() const;
  // A new one, which the caller deletes.
  VekMathTransformation* GetTransformation() const;

  // ---- How it looks
  void GetAttribut(VekGraphicAttributeSet& attributes) const;
  // Another primitive, or the same one, with these attributes.
  HRESULT Change(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes);
  HRESULT GetShow(VekShowAttribut& show) const;
  HRESULT SetShow(VekShowAttribut show);
  // Takes the primitive out of the result.
  HRESULT RemoveGP();
  // For the updates to come: its new look, or that the user deleted it.
  void Record(VekVisPropertiesValues& values, bool isDeleted);
  // The primitive alone, for who highlights it. It stays the item's.
  Vek2DCustomRep* GetHLRep();

 private:
  void DropHighlight();
  // A zig-zag is made anew when its view gets another scale: whoever holds the line goes on with the new one.
  void FollowZigZag() const;

  VekIDftHRVStabilizer_var father_;
  mutable VekGraphicPrimitive_var primitive_;
  const int index_;  // where it lay when the item was made
  Vek2DCustomRep* highlight_ = nullptr;
};
VEK_HANDLES(VekDrwItem);

// ---- The kinds: extensions reach an item by them ----

#define PLENDOR_RASTER_ITEM(Class, Base) \
  class Class : public Base {            \
    VEK_COMPONENT(Class, Base)           \
   public:                               \
    using Base::Base;                    \
  }

PLENDOR_RASTER_ITEM(VekDrwItemCurve, VekDrwItem);
PLENDOR_RASTER_ITEM(VekDrwItemCircle, VekDrwItemCurve);
PLENDOR_RASTER_ITEM(VekDrwItemEllipse, VekDrwItemCurve);
PLENDOR_RASTER_ITEM(VekDrwItemLine, VekDrwItemCurve);
PLENDOR_RASTER_ITEM(VekDrwItemPoint, VekDrwItem);
#undef PLENDOR_RASTER_ITEM

// The item that suits the primitive. Null for a line without length, and for what is no line, arc or point.
VekDrwItem_var MakeRasterItem(VekGraphicPrimitive* primitive, int index, VekIDftHRVStabilizer* father);

// The points of a line; empty for any other primitive.
Polyline ReadPolyline(const VekGraphicPrimitive* primitive);
