// How generated edges and points look: as the user, the view's style, their 3D element or the standard says.
#pragma once

#include <optional>

#include "platform/drafting/generated_items.h"
#include "platform/visualisation/properties.h"

// What a view's style says of generated geometry, as it is kept in the generation buffers: integers only.
struct StyleVisualValues {
  struct Line {
    int thickness, lineType, color[3];
  };
  // Of solids and wireframe: whether a property comes from 3D.
  struct Inherited {
    int solid, wireframe;
  };
  int filletsAreBoundaries, uses3DColors;
  Inherited thickness, lineType, color, layer;
  Line hidden, wireframe, visible, fillet;
};

class VekEarlyGenItemExtIVisProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekEarlyGenItemExtIVisProperties, VekExtIVisProperties)
 public:
  // What the user hides or shows is noted with the view, and holds after the next update.
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned = 0,
                           int = 0) override;
  HRESULT GetSubTypeFromPath(VekPathElement& path, int propertyType, int& geomType, int& subType) override;
  HRESULT IsGeomTypeDefined(int geomType) override;

  // The style of the item's view is read once for all its items, until the update ends.
  static void BeginPropertyCache(const VekIVisProperties_var& item);
  static void EndPropertyCache();

 protected:
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override;

 private:
  enum EdgeClass { kVisible, kHidden, kFillet };
  enum Provenance { kNothing, kSolid, kWireframe };

  bool IsViewCached();
  bool IsStyleDriven();
  Provenance GetProvenance();
  int GetViewVersion();
  StyleVisualValues GetStyle();
  bool Inherit(const StyleVisualValues::Inherited& inherited, bool isBoundary);
  int GetLayer(VekVisPropertiesValues& values);
  int GetOfPoint(VekVisPropertiesValues& values, int propertyType);
  int GetOfEdge(VekVisPropertiesValues& values, int propertyType);
  int GetOfStandard(VekVisPropertiesValues& values, int propertyType, char showMode);
  int GetOfStyle(VekVisPropertiesValues& values, int propertyType, char showMode);
  void KeepVisibleOnSheet(VekVisPropertiesValues& values);
  void RecordShowChange(VekVisPropertiesValues& values);

  VekIDrawItem_var Item() { return GetImpl(0); }
  VekBaseUnknown_var ViewFeature();

  std::optional<bool> isStyleDriven_;
  std::optional<Provenance> provenance_;
};

// Areas have no lines, but for the time in which their colour is at hand.
class VekEarlyGenShapeExtIVisProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekEarlyGenShapeExtIVisProperties, VekExtIVisProperties)
 public:
  // For the time in which the shape's colour is read, or a change of the user put on it again.
  void SetExtendedTypeAllowed(bool allowed) { allowsLines_ = allowed; }
  HRESULT IsGeomTypeDefined(int geomType) override {
    return geomType == VekGeomObject || (geomType == VekGeomLines && allowsLines_) ? S_OK : E_FAIL;
  }
  // Noted with the view, as for edges.
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned = 0,
                           int = 0) override;

 protected:
  // Unless the user gave it one, an area has the colour of its pattern, and lies on the first layer.
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override {
    if (geomType == VekGeomLines && propertyType == VekPropertyColor) return E_FAIL;
    if (propertyType == VekPropertyLayer) {
      values.SetLayer(0);
      return 0;
    }
    return VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
  }

 private:
  bool allowsLines_ = false;
};
