/*
 * Makes a new area in a view from given contours and lets it take over the look of another area.
 * Whether the other one has a tag decides the path: without a tag its linkable object goes into
 * the new area, with one its pattern table and face tag do.
 */
#include "computation/contours.h"

#include "interfaces/early_objects.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/visualisation/properties.h"

VekIDrawShape_var AddAreaLike(VekIDrawShape& other, const VekIDrwHLREltFactory_var& view,
                              const Contours& contours) {
  const PackedContours packed(contours);
  int tag = 0;
  const bool isMarked = SUCCEEDED(other.GetHFRTag(tag));
  VekIDftLinkableObject_var object;
  if (!isMarked) other.GetLinkableObject(object.Receive());
  VekIDrawShape_var area = view->CreateDrawShapeInView(packed.Size(), packed.pointCounts.data(),
                                                       packed.coordinates.data(), 0, 0, object, nullptr, 0);
  if (!area) return area;
  int hidden = 0;
  if (SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(&other, hidden)) && hidden)
    VekDftVisPropertiesToolbox::SetShowMode(area, hidden);
  if (!isMarked) return area;
  // By its object it would be taken for a cut face.
  const VekISpecObject_var table = other.GetPatternMappingTable();
  const VekIDrwTechnoSpec_var holder = view;
  // The table is attached to the view before the area gets it, unless the view is already its
  // father.
  if (holder && !table->GetFather().IsEqual(holder)) holder->AttachTechnoSpec(table);
  area->SetPatternMappingTable(table);
  VekIAreaOfFace_var(area)->SetFaceTag(VekIAreaOfFace_var(&other)->GetFaceTag());
  return area;
}
