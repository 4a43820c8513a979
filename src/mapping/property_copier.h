// Copies of graphic properties between elements of the mapping table and what a view shows.
#pragma once

#include "interfaces/mapping.h"
#include "platform/drafting/generated_items.h"
#include "platform/visualisation/primitives.h"
#include "platform/visualisation/properties.h"

// Which recorded changes an update leaves out.
enum VekMappingMask : unsigned {
  VekKeepShow = 0x01,
  VekKeepPick = 0x02,
  VekKeepLayer = 0x04,
  VekKeepColor = 0x08,
  VekKeepLineType = 0x10,
  VekKeepWidth = 0x20,
  VekKeepDeleted = 0x40,
  VekKeepSymbol = 0x80,
  VekKeepAll = 0xFF
};

// The table takes none of its copies for the user's doing.
class PropertyCopier {
 public:
  explicit PropertyCopier(VekIGenItemMappingTable& table) : table_(table) {}

  HRESULT DuplicateProperties(VekVisPropertiesValues* values, VekBaseUnknown* target, bool isPoint) const;
  // A property whose bit is set in the mask stays as it is, or with `reset` becomes the target's own again.
  HRESULT DuplicateProperties(VekBaseUnknown* source, VekBaseUnknown* target, bool isPoint, unsigned mask = 0,
                              bool reset = false) const;
  // Another primitive may take the place of the one given.
  HRESULT DuplicateHrvProperties(const VekIVisProperties_var& source, VekIDftHRVStabilizer* stabilizer,
                                 VekGraphicPrimitive_var& primitive, bool isPoint) const;

 private:
  VekIGenItemMappingTable& table_;
};
