// What the user does to lines and points of meshes and raster results, written into the element that stands
// for them. They are known by the tags of the body and the cell that they come from.
#pragma once

#include "mapping/element_list.h"
#include "mapping/property_copier.h"
#include "mapping/tagged_lines.h"
#include "mapping/view_readiness.h"

class TaggedChangeRecorder {
 public:
  // The item is null when the tags are all that is known of the line.
  struct Line {
    VekIDftLinkableObject_var place;
    unsigned body, cell;
    bool isPoint;
    VekIDrawItem_var item;
  };

  TaggedChangeRecorder(ElementList& elements, const PropertyCopier& copier, ViewReadiness& readiness)
      : elements_(elements), copier_(copier), readiness_(readiness) {}

  HRESULT Record(Line line, bool isDeleted, VekVisPropertiesValues& values);
  // Of a mesh within an exact result. Without values it was deleted.
  void RecordHybrid(const VekIDrawItem_var& item, VekVisPropertiesValues* values);
  // The cells that lines come from change with each update.
  void Forget() { lines_.Forget(); }

 private:
  struct Origin;
  VekISpecObject_var FindElementOf(const Line& line, const Origin& origin);
  HRESULT CreateElement(const Line& line, const Origin& origin, bool isDeleted,
                        VekVisPropertiesValues& values);
  HRESULT RecordProvenance(VekGenItemMappingElt2& element, const Line& line, const Origin& origin) const;
  void RecordPiece(VekGenItemMappingElt2& element, const Line& line, const Origin& origin);

  ElementList& elements_;
  const PropertyCopier& copier_;
  ViewReadiness& readiness_;
  TaggedLines lines_{elements_};
};
