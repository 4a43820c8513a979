// What commands ask of raster items: may they be copied, how are they deleted, how do they look.
#include "interfaces/view_feature.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"
#include "raster_items/raster_item.h"

// ---- Cut, copy and paste ----

class VekDrwItemCurveCCP : public VekICCPable {
  VEK_COMPONENT(VekDrwItemCurveCCP)
 public:
  HRESULT CanBeDeleted(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    return Refuse("VekDrwItemCurveCCPNLS.CanBeDeleted", allowed, message);
  }
  HRESULT CanBeCopied(VekBaseUnknown*, int& allowed, VekUnicodeString& message) override {
    return Refuse("VekDrwItemCurveCCPNLS.CanBeCopied", allowed, message);
  }

 private:
  // The question itself succeeds, hence S_OK; the refusal lies in `allowed` and the message.
  // Callers that look only at the result code would take it for a yes.
  static HRESULT Refuse(const char* key, int& allowed, VekUnicodeString& message) {
    allowed = 0;
    message = VekMsgCatalog::BuildMessage("VekDrwItemCurveCCPNLS", key);
    return S_OK;
  }
};
VEK_EXTENSION(VekDrwItemCurveCCP, VekDirectExtension, "VekDrwItemCurve", "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemCurveCCP, VekICCPable)

// ---- Sketch constraints ----

class VekDrwItemCurveSketchConstraintExt : public VekISktConstraintParent {
  VEK_COMPONENT(VekDrwItemCurveSketchConstraintExt)
};
VEK_EXTENSION(VekDrwItemCurveSketchConstraintExt, VekCodeExtension, "VekDrwItemCurve", "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemCurveSketchConstraintExt, VekISktConstraintParent)

// On all generated items. The most special geometry decides: a line is a curve, too.
class VekDrwItemCurveViewCreationQueryExt : public VekIDrwViewCreationQuery {
  VEK_COMPONENT(VekDrwItemCurveViewCreationQueryExt)
 public:
  HRESULT GetConstraintOnElement(VekSketchingAssistantModel* model, const VekSktConstraintManager* manager,
                                 VekSktConstraint*& constraint) override {
    using Toolbox = VekSktConstraintQueryToolbox;
    // Each handle below is empty if the object doesn't answer that interface, so the chain simply
    // tries one after the other.
    VekBaseUnknown* item = GetImpl(0);
    if (IDMLine2D_var line = item) return Toolbox::GetConstraintOnLine(line, model, manager, constraint);
    if (IDMCircle2D_var circle = item)
      return Toolbox::GetConstraintOnCircle(circle, model, manager, constraint);
    if (IDMEllipse2D_var ellipse = item)
      return Toolbox::GetConstraintOnEllipse(ellipse, model, manager, constraint);
    // Must stay behind the three above: lines, circles and ellipses answer IDMCurve2D, too, and
    // would all end here. What is left are plain polylines and other curves.
    if (IDMCurve2D_var curve = item) return Toolbox::GetConstraintOnCurve(curve, model, manager, constraint);
    if (IDMPoint2D_var point = item) return Toolbox::GetConstraintOnPoint(point, model, manager, constraint);
    // The object answers none of the five interfaces; `constraint` is left as it was.
    return E_FAIL;
  }
};
VEK_EXTENSION(VekDrwItemCurveViewCreationQueryExt, VekCodeExtension, "VekEarlyGenItem", "VekEarlyGenPoint",
              "VekDrwItemCurve", "VekDrwItemPoint", "DrwGenHybridItem")
VEK_ANSWERS(VekDrwItemCurveViewCreationQueryExt, VekIDrwViewCreationQuery)

// ---- Changes of the user, which the view remembers for its next update ----

static VekDrwItem* ItemOf(VekBaseUnknown* object) {
  // Null if the extension sits on something else, which the callers test.
  return dynamic_cast<VekDrwItem*>(object);
}

class VekDrwItemDelegatedDeleteExt : public VekIDftDelegatedDelete {
  VEK_COMPONENT(VekDrwItemDelegatedDeleteExt)
 public:
  HRESULT Delete() override {
    VekDrwItem* item = ItemOf(GetImpl(0));
    if (!item) return E_FAIL;
    // Stays empty: a deletion has no values. The flag `true` in Record sets it apart from the
    // changes of look below, which pass `false`.
    VekVisPropertiesValues none;
    // Recorded before the primitive is removed, while the item still has it. An item without one
    // has nothing to remember.
    if (item->GetGP()) item->Record(none, true);
    const HRESULT answer = item->RemoveGP();
    // Comes after the removal, so that what is stored no longer holds the primitive. It runs
    // whatever RemoveGP answered, and that answer is still the one returned.
    if (item->GetFather()) item->GetFather()->StoreRep();
    return answer;
  }
};
VEK_EXTENSION(VekDrwItemDelegatedDeleteExt, VekCodeExtension, "VekDrwItemCurve", "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemDelegatedDeleteExt, VekIDftDelegatedDelete)

// Lines and points have their look in the attributes of their primitive.
class RasterVisProperties : public VekExtIVisProperties {
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned,
                           int) override {
    VekDrwItem* item = ItemOf(GetImpl(0));
    // The setters are reached through the interface, so that the same code serves lines and
    // points.
    const VekIDrawItem_var drawn = item;
    // Has() is the gate: a property that the kind of item doesn't carry is refused before anything
    // is touched.
    if (!drawn || !Has(propertyType)) return E_FAIL;
    unsigned red = 0, green = 0, blue = 0, number = 0;
    VekSymbolType symbol = 0;
    VekShowAttribut show = VekShown;
    VekVisPropertiesValues changed;  // the values may hold more than what is set
    // The type asked for must match and the values must hold it. If they don't, `changed` stays
    // empty and the call ends with S_OK and no effect.
    if (propertyType == VekPropertyColor && SUCCEEDED(values.GetColor(red, green, blue))) {
      drawn->SetColor(VekLookOfItem, red, green, blue);
      changed.SetColor(red, green, blue);
    }
    if (propertyType == VekPropertyLineType && SUCCEEDED(values.GetLineType(number))) {
      // May replace the whole primitive and not only an attribute, since lines of type 0 are kept
      // as a zig-zag.
      drawn->SetLineType(VekLookOfItem, number);
      changed.SetLineType(number);
    }
    if (propertyType == VekPropertyWidth && SUCCEEDED(values.GetWidth(number))) {
      drawn->SetWidth(VekLookOfItem, number);
      changed.SetWidth(number);
    }
    if (propertyType == VekPropertySymbol && SUCCEEDED(values.GetSymbolType(symbol))) {
      // No slip: points take their symbol through SetLineType, which builds a new marker. The
      // record still files it as a symbol.
      drawn->SetLineType(VekLookOfItem, symbol);
      changed.SetSymbolType(symbol);
    }
    if (propertyType == VekPropertyShow && SUCCEEDED(values.GetShowAttr(show))) {
      // Visibility belongs to the item and not to the attributes of its primitive, so it bypasses
      // `drawn`.
      item->SetShow(show);
      changed.SetShowAttr(show);
    }
    // The look has been set by now; only the memory hangs on this test. With a geometry type that
    // isn't the item's own nothing is recorded or stored, and the answer is still S_OK.
    if (changed.IsEmpty() || FAILED(IsGeomTypeDefined(geomType))) return S_OK;
    // Only what was set goes into the record, not the caller's full values. StoreRep follows, so
    // that it finds the new state.
    item->Record(changed, false);
    if (item->GetFather()) item->GetFather()->StoreRep();
    return S_OK;
  }

  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int, unsigned, int) override {
    VekDrwItem* item = ItemOf(GetImpl(0));
    if (!item || !Has(propertyType)) return E_FAIL;
    VekGraphicAttributeSet attributes;
    item->GetAttribut(attributes);
    unsigned red = 0, green = 0, blue = 0;
    VekShowAttribut show = VekShown;
    // Remains the answer if the point has no marker to ask.
    int symbol = 1;
    attributes.GetColor(red, green, blue);
    item->GetShow(show);
    if (propertyType == VekPropertyColor) values.SetColor(red, green, blue);
    if (propertyType == VekPropertyLineType) values.SetLineType(attributes.GetLineType());
    if (propertyType == VekPropertyWidth) values.SetWidth(attributes.GetThickness());
    if (propertyType == VekPropertyShow) values.SetShowAttr(show);
    if (propertyType == VekPropertySymbol) {
      // The symbol isn't among the attributes. It has to be asked of the marker, through the
      // interface that also sets it.
      VekIDrawItem_var(item)->GetTypeFrom3D(symbol);
      values.SetSymbolType(symbol);
    }
    return S_OK;
  }

  // Only an update knows how the view drew it.
  HRESULT ResetPropertiesAtt(int, int) override { return E_NOTIMPL; }

  HRESULT GetSubTypeFromPath(VekPathElement&, int, int& geomType, int& subType) override {
    // The path isn't looked at: an item has one kind of geometry, fixed by its class.
    geomType = GetGeomType();
    subType = 0;
    return S_OK;
  }
  HRESULT IsGeomTypeDefined(int geomType) override {
    // The general object type fits lines and points alike; beyond that each accepts only its own.
    // Points therefore refuse the type of lines.
    return geomType == VekGeomObject || geomType == GetGeomType() ? S_OK : E_FAIL;
  }

 protected:
  virtual VekVisGeomType GetGeomType() const = 0;
  // Colour and visibility are common to both kinds. Overrides should add to this answer and not
  // replace it, as both below do, since reading and setting depend on it.
  virtual bool Has(int propertyType) const {
    return propertyType == VekPropertyColor || propertyType == VekPropertyShow;
  }
};

class VekDrwItemCurveExtIVisProperties : public RasterVisProperties {
  VEK_COMPONENT(VekDrwItemCurveExtIVisProperties, VekExtIVisProperties)
 protected:
  VekVisGeomType GetGeomType() const override { return VekGeomLines; }
  bool Has(int type) const override {
    return type == VekPropertyLineType || type == VekPropertyWidth || RasterVisProperties::Has(type);
  }
};
VEK_EXTENSION(VekDrwItemCurveExtIVisProperties, VekDataExtension, "VekDrwItemCurve")
VEK_ANSWERS(VekDrwItemCurveExtIVisProperties, VekIVisProperties)

class VekDrwItemPointExtIVisProperties : public RasterVisProperties {
  VEK_COMPONENT(VekDrwItemPointExtIVisProperties, VekExtIVisProperties)
 protected:
  VekVisGeomType GetGeomType() const override { return VekGeomPoints; }
  // Width isn't in the list, so a request for it ends in E_FAIL here and never gets to the
  // SetWidth of points.
  bool Has(int type) const override { return type == VekPropertySymbol || RasterVisProperties::Has(type); }
};
VEK_EXTENSION(VekDrwItemPointExtIVisProperties, VekDataExtension, "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemPointExtIVisProperties, VekIVisProperties)

// ---- Properties that clients name ----

class VekDrwItemProperties : public VekEOmbProperty {
  VEK_COMPONENT(VekDrwItemProperties, VekEOmbProperty)
};
// The class overrides nothing: lines and points both get the answers of VekEOmbProperty as they
// are.
VEK_EXTENSION(VekDrwItemProperties, VekDataExtension, "VekDrwItemCurve", "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemProperties, VekIProperty)
