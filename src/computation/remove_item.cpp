/*
 * Removes an item through its father, with user events switched off around the call; an item
 * without father stays.
 */
#include "computation/remove_item.h"

#include "interfaces/view_feature.h"

void RemoveItem(const VekIDrawItem_var& item) {
  VekISpecObject_var object = item;
  VekISpecObject_var parent = object ? object->GetFather() : VekISpecObject_var();
  VekIHlrViewLists_var lists = parent;
  if (!parent) return;
  if (lists) lists->SetNoUserEvent(1);
  parent->Remove(item, 0);
  if (lists) lists->SetNoUserEvent(0);
}
