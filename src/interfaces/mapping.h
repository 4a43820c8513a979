// What mapping elements, which remember the user's changes to generated items, promise to other folders.
#pragma once

#include <utility>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawShape);
VEK_HANDLES(VekVertex);
class VekVisPropertiesValues;

// The 3D cells that an item came from.
class VekIDftGenMappingProvenance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenMappingProvenance)
  virtual VekListPtrVekFace GetProvFaces() = 0;
  virtual VekListPtrVekEdge GetProvEdges() = 0;
  virtual VekVertex* GetProvVertex() = 0;
  virtual VekBody_var GetBody() = 0;
};
VEK_HANDLES(VekIDftGenMappingProvenance);

// The table that keeps those elements, as the view feature drives it.
class VekIGenItemMappingTable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenItemMappingTable)
  // Other than 0: the elements must find their items anew.
  virtual void Init(int needed) = 0;
  // While it is 0, no change is recorded as the user's.
  virtual void AllowGMECreation(int allowed) = 0;
  virtual bool IsGMECreationAllowed() = 0;
  virtual HRESULT RemoveHashTables() = 0;
  // Before breaks change: changes of older drawings are known by where the view showed them.
  virtual void KeepBreaksOfOlderChanges() = 0;
  // After an update: colours and line types first, then all other changes, onto the new items.
  virtual HRESULT UpdateGraphicProperties(int mode) = 0;
  virtual HRESULT InternalUpdate(unsigned mode) = 0;
  // Null: the user is about to take the area out of the view.
  virtual void RecordChangeOfArea(const VekIDrawShape_var& area, VekVisPropertiesValues* values) = 0;
  // That the user took out of the view, as it stands there in the product.
  struct DiscardedBody {
    VekIDftLinkableObject_var place;
    VekBody_var body;
  };
  virtual std::vector<DiscardedBody> ListDiscardedBodies() = 0;
  // Once for each item that the view loses.
  virtual HRESULT RemoveConnectionForChild(const VekBaseUnknown_var& child) = 0;
};
VEK_HANDLES(VekIGenItemMappingTable);

// While it lives, nothing that changes is taken for the user's doing.
class VekUnrecordedChange {
 public:
  explicit VekUnrecordedChange(VekIGenItemMappingTable* table)
      : table_(table && table->IsGMECreationAllowed() ? table : nullptr) {
    if (table_) table_->AllowGMECreation(0);
  }
  VekUnrecordedChange(const VekUnrecordedChange&) = delete;
  VekUnrecordedChange& operator=(const VekUnrecordedChange&) = delete;
  ~VekUnrecordedChange() { End(); }
  void End() {
    if (auto* table = std::exchange(table_, nullptr)) table->AllowGMECreation(1);
  }

 private:
  VekIGenItemMappingTable* table_;
};
