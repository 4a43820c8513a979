// What the user does to edges and points of an exact result, written into the element that stands for the
// item.
#pragma once

#include "mapping/element_list.h"
#include "mapping/item_origin.h"
#include "mapping/property_copier.h"
#include "mapping/view_readiness.h"

class ChangeRecorder {
 public:
  ChangeRecorder(ElementList& elements, const PropertyCopier& copier, ViewReadiness& readiness)
      : elements_(elements), copier_(copier), readiness_(readiness) {}

  // Without values, the item's own.
  void Record(const VekIDrawItem_var& item, bool isDeleted, VekVisPropertiesValues* values);
  // An empty one gives way to that of the model.
  void RecordName(const VekIDrawItem_var& point);

 private:
  void Record(const ItemOrigin& origin, bool isDeleted, VekVisPropertiesValues* values);
  VekISpecObject_var FindElementOf(const ItemOrigin& item);
  void CreateElementOfThread(const ItemOrigin& item, bool isDeleted, VekVisPropertiesValues* values);
  // Nothing stays of it when nothing leads from the item to 3D.
  void CreateLightElement(const ItemOrigin& item, bool isDeleted, VekVisPropertiesValues* values);
  HRESULT RecordProvenance(VekGenItemMappingElt2& element, const ItemOrigin& item) const;
  void RecordProperties(VekBaseUnknown* element, const ItemOrigin& item,
                        VekVisPropertiesValues* values) const;
  // Nothing for an item that is alone.
  std::optional<VekLinePiece> MakePiece(VekGenItemMappingElt2& element, const VekIDrawItem_var& item) const;

  ElementList& elements_;
  const PropertyCopier& copier_;
  ViewReadiness& readiness_;
};
