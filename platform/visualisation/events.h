// Notifications of the model, and who hears of them.
//
// A notification goes to the representation of the object that it is about, then to the callbacks of the
// dispatcher, then to the objects that the sender was connected to, and so on upwards. All of this happens
// inside Dispatch.
#pragma once

#include "platform/runtime/events.h"
#include "platform/runtime/paths.h"
#include "platform/visualisation/properties.h"

// ---- Notifications ----

// Names the model object that a representation stands for.
class VekModelIdentificator {
 public:
  explicit VekModelIdentificator(VekBaseUnknown* object) : object_(object) {}
  VekBaseUnknown* GetObject() const { return object_; }

 private:
  VekBaseUnknown* object_;
};

// Something happened to one object.
class VekModelEntityNotification : public VekNotification {
  VEK_COMPONENT(VekModelEntityNotification, VekNotification)
 public:
  explicit VekModelEntityNotification(VekBaseUnknown* object) : object_(object) {}
  VekNotification* Clone() const override { return new VekModelEntityNotification(*this); }
  VekBaseUnknown* GetObject() const { return object_; }

 private:
  VekBaseUnknown_var object_;
};

class VekModify : public VekModelEntityNotification {
  VEK_COMPONENT(VekModify, VekModelEntityNotification)
 public:
  // `what` is the interface whose data changed.
  explicit VekModify(VekBaseUnknown* object, const IID& what = VekBaseUnknown::ClassId(), int repWillDie = 1)
      : VekModelEntityNotification(object), what_(what), repWillDie_(repWillDie) {}
  VekNotification* Clone() const override { return new VekModify(*this); }
  const IID& GetInterfaceID() const { return what_; }
  // 1 when the representation is about to be dropped.
  int IsRepWillDie() const { return repWillDie_; }

 private:
  IID what_;
  int repWillDie_;
};

class VekModifyVisProperties : public VekModify {
  VEK_COMPONENT(VekModifyVisProperties, VekModify)
 public:
  VekModifyVisProperties(VekBaseUnknown* object, const VekPathElement& path, int geomType, int propertyType,
                         const VekVisPropertiesValues& values)
      : VekModify(object, VekIVisProperties::ClassId(), 0),
        path_(path),
        geomType_(geomType),
        propertyType_(propertyType),
        values_(values) {}
  VekNotification* Clone() const override { return new VekModifyVisProperties(*this); }
  const VekPathElement& GetPath() const { return path_; }
  int GetGeomType() const { return geomType_; }
  int GetPropertyType() const { return propertyType_; }
  const VekVisPropertiesValues& GetValues() const { return values_; }

 private:
  VekPathElement path_;
  int geomType_, propertyType_;
  VekVisPropertiesValues values_;
};

// Siblings: none is a kind of another.
#define VEK_MODIFY_NOTIFICATION(Class)        \
  class Class : public VekModify {            \
    VEK_COMPONENT(Class, VekModify)           \
   public:                                    \
    using VekModify::VekModify;               \
    VekNotification* Clone() const override { \
      return new Class(*this);                \
    }                                         \
  }
VEK_MODIFY_NOTIFICATION(VekModifyAttribut);
VEK_MODIFY_NOTIFICATION(VekModifyShowAttribut);
VEK_MODIFY_NOTIFICATION(VekModifyPickAttribut);
VEK_MODIFY_NOTIFICATION(VekModifyLayerFilter);
#undef VEK_MODIFY_NOTIFICATION

// A view moved, turned or changed its scale.
class VekModifyPositionMatrix : public VekModify {
  VEK_COMPONENT(VekModifyPositionMatrix, VekModify)
 public:
  VekModifyPositionMatrix(VekBaseUnknown* object, int kind) : VekModify(object), kind_(kind) {}
  VekNotification* Clone() const override { return new VekModifyPositionMatrix(*this); }
  // 0 scale, 1 angle, 2 position.
  int GetKind() const { return kind_; }

 private:
  int kind_;
};

class VekCreate : public VekModelEntityNotification {
  VEK_COMPONENT(VekCreate, VekModelEntityNotification)
 public:
  VekCreate(VekBaseUnknown* object, VekBaseUnknown* father)
      : VekModelEntityNotification(object), father_(father) {}
  VekNotification* Clone() const override { return new VekCreate(*this); }
  VekBaseUnknown* GetFather() const { return father_; }

 private:
  VekBaseUnknown_var father_;
};

class VekDelete : public VekModelEntityNotification {
  VEK_COMPONENT(VekDelete, VekModelEntityNotification)
 public:
  explicit VekDelete(VekBaseUnknown* object) : VekModelEntityNotification(object) {}
  VekNotification* Clone() const override { return new VekDelete(*this); }
};

// A father received a child.
class VekDbiModifyAddChild : public VekModelEntityNotification {
  VEK_COMPONENT(VekDbiModifyAddChild, VekModelEntityNotification)
 public:
  VekDbiModifyAddChild(VekBaseUnknown* father, VekBaseUnknown* child)
      : VekModelEntityNotification(father), child_(child) {}
  VekNotification* Clone() const override { return new VekDbiModifyAddChild(*this); }
  VekBaseUnknown* GetChild() const { return child_; }

 private:
  VekBaseUnknown_var child_;
};

// ---- Model events ----

// Publishes what an object's model events receive: AddCallback(subscriber, dispatcher, GetConnexion(), …).
class VekNotificationDispatcher : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekNotificationDispatcher)
 public:
  const char* GetConnexion() const { return "VekModelEvent"; }
};
VEK_HANDLES(VekNotificationDispatcher);

class VekIModelEvents : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIModelEvents)
  virtual void Dispatch(VekNotification& notification) = 0;
  // Lives as long as the object.
  virtual VekNotificationDispatcher* GetDispatcher() = 0;
  // From now on what the child dispatches reaches this object too. Once is enough; neither keeps the other.
  virtual void ConnectTo(VekBaseUnknown* child) = 0;
  virtual void DeconnectFrom(VekBaseUnknown* child) = 0;
};
VEK_HANDLES(VekIModelEvents);

// Model events of any component.
class VekExtIModelEvents : public virtual VekIModelEvents {
  VEK_COMPONENT(VekExtIModelEvents)
 public:
  void Dispatch(VekNotification& notification) override;
  VekNotificationDispatcher* GetDispatcher() override;
  void ConnectTo(VekBaseUnknown* child) override;
  void DeconnectFrom(VekBaseUnknown* child) override;

 protected:
  // A notification that this object or one below it dispatched: to the callbacks, then upwards.
  virtual void Receive(VekNotification& notification);
  // Who hears of everything without being connected; null for nobody.
  virtual VekBaseUnknown_var FindHolder() { return nullptr; }

 private:
  void Disconnect(VekBaseUnknown* receiver);

  VekNotificationDispatcher_var dispatcher_;
  std::vector<VekBaseUnknown_WR> receivers_;  // objects that were connected to this one
  std::vector<VekNotification*> passing_;     // connections may form a ring
};
VEK_HANDLES(VekExtIModelEvents);

// Model events of features.
class VekMechFeatModelEvent : public VekExtIModelEvents {
  VEK_COMPONENT(VekMechFeatModelEvent, VekExtIModelEvents)
};

// Each sends its notification through the object's own model events; without them nothing happens.
struct VekDibVisuEventsToolbox {
  // The object's representation is drawn anew.
  static void DispatchModify(VekBaseUnknown* object, const IID& what = VekBaseUnknown::ClassId());
  static void DispatchCreate(VekBaseUnknown* object, VekBaseUnknown* father);
  static void DispatchModifyVisProperties(VekBaseUnknown* object, int geomType, int propertyType,
                                          const VekVisPropertiesValues& values);
  static void DispatchModifyPositionMatrix(VekBaseUnknown* object, int kind);
};
