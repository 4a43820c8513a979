// How drawings, sketches, dimensions and selection see generated items.
#pragma once

#include "items/item_adapter.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/elements.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"

// Selection path: that of the drawing view, then the generation feature, then the item.
class VekEEarlyGenItemPathAccess : public VekIPathAccess {
  VEK_COMPONENT(VekEEarlyGenItemPathAccess)
 public:
  VekPathElement* GetPath() override;
};

// The name is kept as long as the item is in memory, and not saved.
class VekEarlyGenItemAliasExt : public VekIAlias {
  VEK_COMPONENT(VekEarlyGenItemAliasExt)
 public:
  void SetAlias(const VekUnicodeString& alias) override { alias_ = alias; }
  VekUnicodeString GetAlias() override;

 private:
  VekUnicodeString alias_;
};

class VekEarlyGenItemForCst : public VekICstElement {
  VEK_COMPONENT(VekEarlyGenItemForCst)
 public:
  int CanBeConstrained() override { return 1; }
  int CanBeReference() override { return 1; }
  int CanBeMeasured() override { return 1; }
};

class VekEarlyGenItemGenGeomExt : public VekIDftGenGeom {
  VEK_COMPONENT(VekEarlyGenItemGenGeomExt)
 public:
  HRESULT GetGeometry(VekGeometry** geometry) override;
  HRESULT GetCells(VekListPtrVekGeometry** cells, unsigned char load) override;
  HRESULT GetBody(VekBody** body, unsigned char load) override;
  HRESULT GetLinkedObject(VekBaseUnknown** object) override;
  HRESULT GetFeature(const IID& iid, void** feature, unsigned char load) override;
  HRESULT GetKind(int* kind) override;
  HRESULT SetKind(int kind) override;
  HRESULT GetTransformation(VekMathTransformation** transformation) override;
  HRESULT IsCut(bool* cut) override;

 private:
  VekIDrawItem_var Item() { return GetImpl(0); }
};

// The first view above the element.
VekIView_var FindViewAbove(VekISpecObject_var element);
class VekEarlyGenItemInView : public VekIDrwEltInView {
  VEK_COMPONENT(VekEarlyGenItemInView)
 public:
  VekEarlyGenItemInView();
  ~VekEarlyGenItemInView() override;
  VekIView_var GetView() override;
};

class VekSktEarlyGenItem : public VekISketchElement {
  VEK_COMPONENT(VekSktEarlyGenItem)
 public:
  HRESULT GetSketch(const IID& iid, void** out) override;
};

// Marks edges on which sketch constraints may rest.
class VekCstParentGenItemExt : public VekISktConstraintParent {
  VEK_COMPONENT(VekCstParentGenItemExt)
};

// The same view for the drafting services.
class VekDftGenElementInViewExt : public VekIDftElementInView {
  VEK_COMPONENT(VekDftGenElementInViewExt)
 public:
  HRESULT GetView(VekIDftView** view) override;
};
