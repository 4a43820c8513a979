// The record of what the user changed of a view's generated items, as everybody else knows it. It checks what
// it is given and hands it on to the objects below.
//
// Each element of the table stands for one changed item, or for a product as the view sees it, and knows the
// 3D cells behind it. An update throws all items away; afterwards each element finds the new items that come
// from its cells, and puts the user's changes on them.
#pragma once

#include "interfaces/early_objects.h"
#include "interfaces/mapping.h"
#include "mapping/change_recorder.h"
#include "mapping/changed_areas.h"
#include "mapping/product_elements.h"
#include "mapping/tagged_change_recorder.h"
#include "platform/features/behaviour.h"
#include "platform/visualisation/events.h"

class VekGenItemMappingTable : public VekSpecObjectExt,
                               public VekIGenItemMappingTable,
                               public VekIDftGen2DTo3DStabilizerTable,
                               public VekIDftGenResetData,
                               public VekIDrwSubscriber {
  VEK_COMPONENT(VekGenItemMappingTable, VekSpecObjectExt)
 public:
  using Objects = VekListValVekBaseUnknown_var;
  using Items = VekListValVekIDrawItem_var;

  // ---- Life of the table
  HRESULT DoConnection() override;
  HRESULT RemoveConnection() override;
  HRESULT RemoveConnectionForChild(const VekBaseUnknown_var& child) override;
  int IsConnected() override { return connectionCount_ != 0; }
  void Init(int needed) override { elementsNeedUpdate_ = needed != 0; }
  HRESULT ResetData() override;
  void AllowGMECreation(int allowed) override { creationAllowed_ = allowed; }
  bool IsGMECreationAllowed() override { return creationAllowed_ != 0; }
  // While it is disabled, nobody finds the elements of products. Those that change them do.
  HRESULT Enable() override;
  HRESULT Disable() override;
  HRESULT RemoveHashTables() override;
  void KeepBreaksOfOlderChanges() override;

  // ---- Recording what the user does
  void OnEventCalled(const VekUnicodeString& event, void* publisher, VekNotification* notification,
                     void* data, int id) override;
  // Mode 0: all of the item's properties, 1: whether it is shown, 2: the name of a point.
  HRESULT AddInstanceMgt(VekIDftGenGeom* item, int mode) override;
  HRESULT AddInstanceMgtOnHRV(VekVisPropertiesValues& values, const VekIDftLinkableObject_var& repOccurrence,
                              unsigned bodyTag, unsigned cellTag, int deleted, int isPoint,
                              const VekIDrawItem_var& item) override;
  void RecordChangeOfArea(const VekIDrawShape_var& area, VekVisPropertiesValues* values) override;
  HRESULT Discard3DGeometricalElement(VekIDftLinkableObject* object,
                                      VekBaseUnknown* geometricalElement) override;
  std::vector<DiscardedBody> ListDiscardedBodies() override;

  // ---- Onto the new items. The modes are sums of VekMappingMask.
  HRESULT InternalUpdate(unsigned mode) override;
  HRESULT InternalUpdateWOSubset(const Objects& elements, unsigned mode) override;
  // What was set on products goes onto all that the view shows of them. `notify` 0 tells nobody.
  HRESULT UpdateGraphicProperties(int notify) override;

  // ---- From an element to its items. New lists; null when there is nothing to search by.
  Items* FindDrawItemFromGME(VekISpecObject* element, int& isPoint) override;
  HRESULT FindGPFromHrvGME(VekISpecObject* element, int& count, Vek2DCustomRep* rep) override;

  // ---- Elements that stand for products
  HRESULT AddInstanceMgt(VekIDftLinkableObject* product, const IID& iid, void** out,
                         unsigned char noSpecTable) override;
  HRESULT GetInstanceMgtForProduct(VekIDftLinkableObject* product, const IID& iid, void** out,
                                   unsigned char useSpecTable) override;
  // Shows in the next update.
  HRESULT ApplyOverloadGraphicProperties(VekIPrdObject* product, VekVisPropertiesValues& values) override;

  // ---- What there is
  HRESULT GetAllInstanceMgt(const IID& iid, VekIUnknownList** elements) override;
  // Flag 0: elements that stand for a product; otherwise all others. 1 when there are none among the
  // elements, E_FAIL when there are no elements.
  HRESULT SplitGMEList(int flag, Objects* elements);
  HRESULT GetOverloadPropertiesList(Objects* elements) override { return SplitGMEList(0, elements); }
  HRESULT GetLocalGraphicLayoutList(Objects* elements) override { return SplitGMEList(1, elements); }
  // The answer is 1 when there are elements at all, else 0.
  HRESULT IsThereAnyOverloadProperties(unsigned char* any) override;
  HRESULT IsThereAnyLocalGraphicLayout(unsigned char* any) override;
  // Looks no further than the first overload with mode 0, than the first local change with another one.
  HRESULT IsThereAnyOPorGO(unsigned char mode, unsigned char* overloads, unsigned char* localChanges);
  // Whether the changes touch one another.
  HRESULT IsImpactedByGME(unsigned char* impacted) override;

 private:
  void Unsubscribe(VekIHlrView* view);
  bool MayRecord() const;
  // Without values, the item's own.
  void UpdateAssociatedGME(const VekIDrawItem_var& item, int deleted, VekVisPropertiesValues* values);
  void RemoveElements(const std::vector<VekISpecObject_var>& lost);

  ElementList elements_{*this};
  PropertyCopier copier_{*this};
  ViewReadiness readiness_;
  ChangeRecorder changes_{elements_, copier_, readiness_};
  TaggedChangeRecorder taggedChanges_{elements_, copier_, readiness_};
  ChangedAreas areas_{elements_, copier_, readiness_};
  ProductElements products_{elements_};

  unsigned connectionCount_ = 0;  // items when the table last subscribed
  int callback_ = 0;
  int creationAllowed_ = 1;
  bool elementsNeedUpdate_ = true;
  bool isDisabled_ = false;
};
VEK_HANDLES(VekGenItemMappingTable);
