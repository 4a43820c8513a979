// The record of what the user changed of a view's generated items, and its way onto the items of the next
// update.
//
// Each element of the table stands for one changed item, or for a product as the view sees it, and knows the
// 3D cells behind it. An update throws all items away; afterwards each element finds the new items that come
// from its cells, and puts the user's changes on them.
#pragma once

#include <optional>

#include "interfaces/early_objects.h"
#include "interfaces/mapping.h"
#include "links/link_table.h"
#include "mapping/element_index.h"
#include "mapping/light_mapping_element.h"
#include "mapping/mesh_items.h"
#include "mapping/part_areas.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/visualisation/events.h"

class VekGenOverloadPropertiesInfo;
VEK_HANDLES(VekGraphicPrimitive);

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

class VekGenItemMappingTable : public VekSpecObjectExt,
                               public VekIGenItemMappingTable,
                               public VekIDftGen2DTo3DStabilizerTable,
                               public VekIDftGenResetData,
                               public VekIDrwSubscriber {
  VEK_COMPONENT(VekGenItemMappingTable, VekSpecObjectExt)
 public:
  using Objects = VekListValVekBaseUnknown_var;
  using Items = VekListValVekIDrawItem_var;

  VekGenItemMappingTable();

  // ---- Life of the table
  HRESULT DoConnection() override;
  HRESULT RemoveConnection() override;
  HRESULT RemoveConnectionForChild(const VekBaseUnknown_var& child) override;
  int IsConnected() override { return connectionCount_ != 0; }
  void Init(int needed) override { elementsNeedUpdate_ = needed != 0; }
  HRESULT ResetData() override;
  void AllowGMECreation(int allowed) override { creationAllowed_ = allowed; }
  bool IsGMECreationAllowed() override { return creationAllowed_ != 0; }
  // While it is disabled it finds no elements of products.
  HRESULT Enable() override;
  HRESULT Disable() override;
  HRESULT RemoveHashTables() override;
  // Flag 0: elements that stand for a product; otherwise all others. 1 when there are none among the
  // elements, E_FAIL when there are no elements.
  HRESULT SplitGMEList(int flag, Objects* elements);

  // ---- Onto the new items. The modes are sums of VekMappingMask.
  HRESULT InternalUpdate(unsigned mode) override;
  HRESULT InternalUpdateWOSubset(const Objects& elements, unsigned mode) override;

  // ---- From an element to its items. New lists; null when there is nothing to search by.
  Items* FindDrawItemFromGME(VekISpecObject* element, int& isPoint) override;
  Items* FindDrawItemFromGME(VekGenItemMappingElt* element, int& isPoint);
  Items* FindDrawItemFromNewGME(VekGenItemMappingElt2* element, int& isPoint);
  HRESULT FindGPFromHrvGME(VekISpecObject* element, int& count, Vek2DCustomRep* rep) override;
  HRESULT IsImpactedByGME(unsigned char* impacted) override;
  // The detail, quick detail or breakout that an item belongs to; null when there is none.
  static HRESULT GetHLROperatorFromGenItem(VekIDrawItem* item, VekISpecObject_var& viewOperator);
  // Of raster results also the line of a section's profile.
  static HRESULT GetHRVOperatorFromGenItem(VekIDrawItem* item, VekISpecObject_var& viewOperator);
  static HRESULT GetHRVOperatorFromHRVStabilizer(VekIDftHRVStabilizer* stabilizer,
                                                 VekISpecObject_var& viewOperator);

  // ---- Recording what the user does
  void OnEventCalled(const VekUnicodeString& event, void* publisher, VekNotification* notification,
                     void* data, int id) override;
  // Without values, the item's own.
  void UpdateAssociatedGME(const VekIDrawItem_var& item, int deleted, VekVisPropertiesValues* values);
  HRESULT AddInstanceMgtOnHRV(VekVisPropertiesValues& values, const VekIDftLinkableObject_var& repOccurrence,
                              unsigned bodyTag, unsigned cellTag, int deleted, int isPoint,
                              const VekIDrawItem_var& item) override;
  // Mode 0: all of the item's properties, 1: whether it is shown, 2: the name of a point.
  HRESULT AddInstanceMgt(VekIDftGenGeom* item, int mode) override;
  void RecordChangeOfArea(const VekIDrawShape_var& area, VekVisPropertiesValues* values) override;
  HRESULT Discard3DGeometricalElement(VekIDftLinkableObject* object,
                                      VekBaseUnknown* geometricalElement) override;
  HRESULT AddOrModifyGME_DiscardBody(VekIDftLinkableObject* repOccurrence, const VekBody_var& body);
  std::vector<DiscardedBody> ListDiscardedBodies() override;
  static bool RepositoryAllowsGMECreation();

  // ---- Elements that stand for products
  HRESULT AddInstanceMgt(VekIDftLinkableObject* product, const IID& iid, void** out,
                         unsigned char noSpecTable) override;
  HRESULT GetInstanceMgtForProduct(VekIDftLinkableObject* product, const IID& iid, void** out,
                                   unsigned char useSpecTable) override;
  HRESULT GetAllInstanceMgt(const IID& iid, VekIUnknownList** elements) override;
  // Shows in the next update.
  HRESULT ApplyOverloadGraphicProperties(VekIPrdObject* product, VekVisPropertiesValues& values) override;
  // What was set on products goes onto all that the view shows of them. `notify` 0 tells nobody.
  HRESULT UpdateGraphicProperties(int notify) override;
  HRESULT GetOverloadPropertiesList(Objects* elements) override { return SplitGMEList(0, elements); }
  HRESULT GetLocalGraphicLayoutList(Objects* elements) override { return SplitGMEList(1, elements); }
  // The answer is 1 when there are elements at all, else 0.
  HRESULT IsThereAnyOverloadProperties(unsigned char* any) override;
  HRESULT IsThereAnyLocalGraphicLayout(unsigned char* any) override;
  // Looks no further than the first overload with mode 0, than the first local change with another one.
  HRESULT IsThereAnyOPorGO(unsigned char mode, unsigned char* overloads, unsigned char* localChanges);

  // ---- Copies of properties, which nobody records as the user's doing
  HRESULT DuplicateProperties(VekVisPropertiesValues* values, VekBaseUnknown* target, int isPoint);
  // A property whose bit is set in the mask stays as it is, or with `reset` becomes the target's own again.
  HRESULT DuplicateProperties(VekBaseUnknown* source, VekBaseUnknown* target, int isPoint, unsigned mask,
                              int reset);

 private:
  class RasterLines;
  struct ItemOrigin;
  struct TaggedLines;
  using Removals = std::vector<VekISpecObject_var>;
  using ProductTable = VekLinkTable<VekISpecObject_var>;
  using OverloadTable = VekLinkTable<VekGenOverloadPropertiesInfo>;

  static constexpr char kElements[] = "ListOfGME";
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekListValVekISpecObject_var Elements() { return Fields().GetFeatures(kElements); }
  VekIHlrView_var ViewFeature() { return GetFather(); }
  VekIView_var View();
  // In the table's list.
  VekISpecObject_var NewElement(const char* type);
  const VekMeshItems& MeshItems();

  // mapping_table.cpp
  void Unsubscribe(VekIHlrView* view);
  void InitHashTables();
  // Does nothing while there is no table. Of several elements with one product only the first is found.
  static void Enter(std::optional<ProductTable>& table, const VekISpecObject_var& element);
  enum ElementKind { kNoElement, kOfItem, kOfProduct };
  static ElementKind GetGMEType(VekBaseUnknown* element);
  static void ManageInitOnGIE(VekBaseUnknown* element, VekBaseUnknown* item);

  // reattachment.cpp
  int GMEInternalUpdate(const VekISpecObject_var& element, Removals& lost, const VekIHlrView_var& view,
                        unsigned mode, bool isChosen = false);
  void GMEHybridInternalUpdate(const VekISpecObject_var& element, Removals& lost, const VekIHlrView_var& view,
                               unsigned mode);
  void HrvGMEInternalUpdate(const VekISpecObject_var& element, Removals& lost, const VekIHlrView_var& view,
                            RasterLines& lines, unsigned mode);
  void GiveName(VekIDrawItem& point, const VekGenItemMappingElt2_var& element);
  // Looks at the model again. An element that stands for nothing any more joins those to be removed.
  int Revalidate(const VekISpecObject_var& element, const VekIHlrView_var& view, Removals& lost);
  static bool IsLost(int answer) { return answer == -1 || answer == 2; }
  void RemoveElements(const Removals& lost);
  void RemoveItem(const VekIHlrView_var& view, VekBaseUnknown* item);

  // areas.cpp
  void ForgetAreas();
  VekPartAreas& AreasOf(const VekIDftLinkableObject_var& place);
  VekListValVekIDrawItem_var FindLinesAt(const VekIDftLinkableObject_var& place);
  std::vector<VekIDrawShape_var> FindAreasOf(VekGenItemMappingElt2& element);
  // Null when the area is as it was generated.
  VekISpecObject_var& ElementOf(const VekIDrawShape_var& area);
  VekISpecObject_var CreateElementOfArea(const VekIDrawShape_var& area,
                                         const VekIDftLinkableObject_var& place);
  void UpdateArea(const VekISpecObject_var& element, Removals& lost, const VekIHlrView_var& view,
                  unsigned mode);

  // item_search.cpp: what comes from the cells or the operator of the element, whichever piece of it the user
  // changed
  Items* FindAllPieces(VekGenItemMappingElt2* element, int& isPoint);

  // recording.cpp
  bool MayRecord() { return creationAllowed_ && RepositoryAllowsGMECreation(); }
  // Lines of meshes and pictures are known by their numbers: they need no model.
  bool IsViewReady(bool needsModel = true);
  void RecordName(const VekIDrawItem_var& point);
  void RecordHybrid(const VekIDrawItem_var& item, int deleted, VekVisPropertiesValues* values);
  bool IsIndexed();
  VekMappingElementIndex& Index();
  // An element that was appended to the list while this was indexed; null when it was taken out again.
  void AddToIndex(const VekISpecObject_var& made);
  VekISpecObject_var FindElementOf(const ItemOrigin& item);
  static bool StandsFor(VekGenItemMappingElt& element, const ItemOrigin& item);
  static bool StandsFor(VekGenItemMappingElt2& element, const ItemOrigin& item);
  bool StandsForNoOther(VekGenItemMappingElt2& element, const VekIDrawItem_var& item);
  VekISpecObject_var FindElementOfMesh(const VekIDftLinkableObject_var& place, unsigned bodyTag,
                                       unsigned cellTag, const VekISpecObject_var& viewOperator,
                                       int outlineSide, const VekIDrawItem_var& item);
  const VekListValVekIDftHRVStabilizer_var& RasterResultsAt(const VekIDftLinkableObject_var& place);
  std::vector<VekIDrawItem_var> FindItemsOfTag(const VekIDrawItem_var& item,
                                               const VekMappingElementIndex::Tags& tags);
  void RecordRasterLine(VekGenItemMappingElt2& element, int outlineSide, const VekIDrawItem_var& item);
  TaggedLines ReadLinesOf(VekGenItemMappingElt2& element, const VekIDrawItem_var& item);
  void CreateElement(const ItemOrigin& item, int deleted, VekVisPropertiesValues* values);
  // Null when nothing leads from the item to 3D.
  VekISpecObject_var CreateElementOfThread(const ItemOrigin& item, int deleted,
                                           VekVisPropertiesValues* values);
  VekISpecObject_var CreateLightElement(const ItemOrigin& item, int deleted, VekVisPropertiesValues* values);
  HRESULT RecordProvenance(VekGenItemMappingElt2& element, const ItemOrigin& item);
  // Nothing for an item that is alone.
  std::optional<VekLinePiece> MakePiece(VekGenItemMappingElt2& element, const VekIDrawItem_var& item);
  void RecordProperties(VekBaseUnknown* element, const ItemOrigin& item, VekVisPropertiesValues* values);
  static void DisplayWarningMessage(int code);

  // overloads.cpp
  OverloadTable ReturnOverloadPropertiesList(const VekListValVekISpecObject_var& elements);
  VekListValVekIDftLinkableObject_var ReachedBy(const VekIDftLinkableObject_var& product, int& rank);
  // Another primitive may take the place of the one given.
  HRESULT DuplicateHrvProperties(const VekIVisProperties_var& source, VekIDftHRVStabilizer* stabilizer,
                                 VekGraphicPrimitive_var& primitive, int isPoint);

  // Made when first asked for, until RemoveHashTables.
  std::optional<ProductTable> products_, productsWithSpecs_;
  // Of the list with this stamp. The cells change with the view's items.
  std::optional<VekMappingElementIndex> index_;
  int indexStamp_ = 0;
  std::optional<VekMeshItems> meshItems_;  // listed when first asked for
  std::optional<VekLinkTable<VekListValVekIDftHRVStabilizer_var>> rasterResults_;  // the same
  std::optional<VekLinkTable<VekPartAreas>> areas_;                                // the same
  // Of those that the user changed. Made with the index.
  std::optional<std::unordered_map<VekBaseUnknown*, VekISpecObject_var>> elementsOfAreas_;
  unsigned connectionCount_ = 0;  // items when the table last subscribed
  int callback_ = 0;
  int creationAllowed_ = 1;
  bool elementsNeedUpdate_ = true;
  bool disabled_ = false;

  // A view that is locked or out of date takes no changes. Its state is looked at now and then, and after
  // each update.
  unsigned timer_;
  std::optional<unsigned> lastLook_;
  int lastWarning_ = 0;
};
VEK_HANDLES(VekGenItemMappingTable);
