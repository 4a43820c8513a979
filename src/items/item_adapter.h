// What generated edges and points share.
#pragma once

#include <cstdint>

#include "interfaces/early_objects.h"
#include "interfaces/view_feature.h"
#include "items/draw_item_base.h"
#include "platform/features/behaviour.h"

// Reads and writes the fields of an early object by numbers that the derived class names; -1: it has no such
// field. Whenever provenance changes, the item leaves the view's reverse tables before and enters them again
// afterwards.
class VekDrwItemAdpt : public VekDrawItemBase, public VekSpecLifeCycleObjectExt, public VekIDftGenReadFields {
  VEK_COMPONENT(VekDrwItemAdpt, VekSpecLifeCycleObjectExt)
 public:
  void remove(int mode = 0) override;
  virtual HRESULT ResetCache();
  void ForgetReadFields() override;

  HRESULT SetTemporaryProvBody(const VekBody_var& body) override;
  HRESULT GetTemporaryProvBody(VekBody_var& body) override;
  HRESULT SetPersistentProvBody(const VekBody_var& body) override;
  HRESULT GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char compute) override;
  VekBody_var GetBody(unsigned char load, unsigned char compute, unsigned char* temporary = nullptr) override;
  VekIPrdObject_var GetProduct() override;
  VekMathTransformation* GetTransfo() override;
  HRESULT SetRepInstance(VekIDftLinkableObject* instance) override;
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override;
  VekIDftLinkableObject_var GetRepInstance();

  HRESULT Get3DSpec(VekIDftLinkableObject** feature, VekIDftLinkableObject** transformationFeature,
                    VekString* name, VekMathTransformation* transformation) override;
  HRESULT Get3DSpec(VekISpecObject** feature, VekISpecObject** transformationFeature, VekString* name,
                    VekMathTransformation* transformation) override;
  HRESULT Set3DSpec(VekIDftLinkableObject* feature, VekIDftLinkableObject* transformationFeature,
                    const VekString& name, VekMathTransformation* transformation) override;
  HRESULT Get3DFeature(VekIDftLinkableObject** feature, unsigned char load) override;
  HRESULT Get3DFeature(VekISpecObject** feature, unsigned char load) override;
  HRESULT Set3DFeature(VekIDftLinkableObject* feature) override;

  VekGeometry_var GetGeometry() override;
  void SetGeometry(VekGeometry* geometry) override;
  VekPCurve* GetGeom() override;
  void SetGeom(VekCurve* curve) override;

  HRESULT CopyGraphicPropertiesDef(const VekIDrawItem_var& source) override;

  void SetSectionData(const VekISpecObject_var& sectionData) override;
  VekISpecObject_var GetSectionData() override;
  HRESULT GetSectionDataCut(VekISpecObject** sectionData, int& cut) override;
  HRESULT SetDataNoCut() override;
  HRESULT Get3DGeometryState(VekDrwGeomState& state) override;
  // What elements of the 3D document are known by: an older model has numbering codes, a part persistent
  // tags.
  enum DocumentKind { kUnknown = 0, kOlderModel = 1, kPart = 2 };
  void SetTypeDoc(int type) override;
  int GetTypeDoc() override;
  HRESULT SetOperatorSegmentNumber(int number) override;
  int GetOperatorSegmentNumber() override;

 protected:
  // Numbers of the fields. Numbering restarts in each kind of field.
  virtual int GetBodyTagIdx() { return -1; }      // integer: tag of the 3D body
  virtual int GetGeomTagIdx() { return -1; }      // integer: tag of the 2D geometry
  virtual int GetRepInstanceIdx() { return -1; }  // object: link to the representation instance
  virtual int GetSketchDataIdx() { return -1; }   // integer: how operators cut the item
  virtual int GetSectionDataIdx() { return -1; }  // object
  virtual int GetFeature3DIdx() {
    return -1;
  }  // object: link to the 3D feature, or a stable transformation of it

  VekIEarlySpec_var Early() { return GetImpl(0); }
  // The generation feature that owns the item. Either may be null.
  VekIDftGenHlrViewInternal_var Tables();
  VekIHlrViewLists_var Lists();

  bool HasTemporaryProvenance() const { return state_ & kTemporary; }
  void SetTemporaryProvenance(bool temporary) {
    state_ = temporary ? state_ | kTemporary : state_ & ~kTemporary;
  }
  // E_FAIL for a property that has no priority.
  HRESULT GetVisPropPriority(VekVisPropertyType type, int& priority) const;
  HRESULT SetVisPropPriority(VekVisPropertyType type, int priority);
  HRESULT SetVisualProperty(VekLookOwner owner, VekVisPropertyType type, VekVisGeomType geometry,
                            VekVisPropertiesValues& values) override;

  VekBody_var temporaryBody_;

 private:
  static constexpr std::uint64_t kDocumentType = 0x7F, kTemporary = 0x80, kPriorities = ~std::uint64_t{0xFF};

  // Whether a weaker priority is refused: not in views of some older versions.
  bool ApplyPriority();
  VekISpecObject_var ReadObject(int index);
  HRESULT GetBodyFromDocument(VekDocument* document, VekBody** body);

  // Document type in bits 0 to 6, the temporary mark in bit 7, then a byte for the priority of each of
  // colour, width, line type and layer. It is not saved.
  std::uint64_t state_ = 0;
  VekGeometry_var geometry_;
  VekBody_var persistentBody_;
  VekIDftGenExternalLink_var repInstance_;
};

// Opens a bracket around writes to an early object, and closes it at the end of the block.
class EarlyModification {
 public:
  explicit EarlyModification(const VekIEarlySpec_var& early) : early_(early) { early_->OpenModification(); }
  ~EarlyModification() { early_->CloseModification(); }
  EarlyModification(const EarlyModification&) = delete;

 private:
  VekIEarlySpec_var early_;
};

// The geometry of a document, by way of its containers; null when it has none.
VekGeoFactory_var GetFactoryOf(VekDocument* document);
// Elements of older models are known by numbering codes, those of parts by tags.
bool IsOlderModel(const VekDocument& document);
VekIContainer_var GetRootContainerOf(VekDocument* document);

// The body or cell of this tag in the part that is seen in a place. Null for a tag below 1, and where no part
// is. `load`: handed to the look-up of the document.
VekGeometry_var FindInPart(const VekIDftLinkableObject_var& place, int tag, unsigned char load);
// The cell itself, or the faces that the edge bounds in its body.
VekListPtrVekFace ListFacesAt(const VekGeometry_var& cell, const VekBody_var& body);
// Fails when there is none.
template <class Cells>
HRESULT HandOutCells(const Cells& cells, VekIDrawItem::Objects** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  if (!cells.Size()) return E_FAIL;
  *out = new VekIDrawItem::Objects;
  for (auto* cell : cells) (*out)->Append(VekBaseUnknown_var(cell));
  return S_OK;
}
