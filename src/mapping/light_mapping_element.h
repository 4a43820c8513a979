// The record of what the user changed of one generated item, with the 3D cells by which the next update finds
// it.
#pragma once

#include "interfaces/mapping.h"
#include "mapping/area_place.h"
#include "mapping/line_piece.h"
#include "mapping/mapping_element.h"

VEK_HANDLES(VekIBRepAccess);
VEK_HANDLES(VekIProduct);

// A list for each link.
using VekFaceGroups = VekListVal<VekListPtrVekFace>;
using VekEdgeGroups = VekListVal<VekListPtrVekEdge>;

// Cells are kept as links to their lasting names. What these lead to now is computed when first asked for,
// and kept until ResetCache. Cells answered live as long as this cache.
class VekGenItemMappingElt2 : public VekMappingElementExt,
                              public VekIDftGenMappingProvenance,
                              public VekIDrwUndoRedo {
  VEK_COMPONENT(VekGenItemMappingElt2, VekSpecObjectExt)
 public:
  // ---- What the item was, and what became of it
  HRESULT SetDeleted(int deleted) override;
  HRESULT IsDeleted() override { return Has(kDeleted); }
  HRESULT SetHidden() { return Add(kHidden); }
  HRESULT IsHidden() { return Has(kHidden); }
  HRESULT SetFromSection() { return Add(kFromSection); }
  HRESULT IsFromSection() { return Has(kFromSection); }
  HRESULT SetFromFillet() { return Add(kFromFillet); }
  HRESULT IsFromFillet() { return Has(kFromFillet); }
  HRESULT SetFromK1() { return Add(kFromK1); }
  HRESULT IsFromK1() { return Has(kFromK1); }
  HRESULT SetFromWireOnly() { return Add(kFromWireOnly); }
  HRESULT IsFromWireOnly() { return Has(kFromWireOnly); }
  HRESULT IsMigrated() { return Has(kMigrated); }
  // For new elements: a word that nobody has read yet is written anew.
  HRESULT SetFromPoint() { return Begin(kFromPoint); }
  HRESULT IsFromPoint() { return Has(kFromPoint); }
  HRESULT SetFromHybrid() { return Begin(kFromHybrid); }
  HRESULT IsFromHybrid() { return Has(kFromHybrid); }
  HRESULT MarkAsBodyFilter() { return Begin(kBodyFilter); }
  HRESULT IsABodyFilter() { return Has(kBodyFilter); }
  HRESULT SetAsHLROperatorGME() { return Begin(kHLROperator); }
  HRESULT IsAHLROperatorGME() { return Has(kHLROperator); }
  HRESULT SetAsHRVOperatorGME() { return Begin(kHRVOperator); }
  HRESULT IsAHRVOperatorGME() { return Has(kHRVOperator); }
  bool IsOfOperator() { return SUCCEEDED(IsAHLROperatorGME()) || SUCCEEDED(IsAHRVOperatorGME()); }
  // Its operator drew it on one part. What an operator draws in an exact view belongs to none.
  HRESULT SetOfOnePart() { return Begin(kOfOnePart); }
  // While its part is gone it stands nowhere.
  bool MayStandAt(const VekIDftLinkableObject_var& place);
  // It stands for an area, not for a line: its faces are those around the area.
  HRESULT SetFromArea() { return Begin(kFromArea); }
  HRESULT IsFromArea() { return Has(kFromArea); }
  // The first one is that which the area shows: no other one may take its place.
  HRESULT SetFromShownFace() { return Begin(kFromShownFace); }
  bool MayShow(unsigned faceTag);

  // ---- Where it comes from
  VekListPtrVekFace GetProvFaces() override;
  VekListPtrVekEdge GetProvEdges() override;
  VekVertex* GetProvVertex() override { return vertex_; }
  VekBody_var GetBody() override;
  // Faces that one name leads to belong to one group: the item comes from one of them.
  VekFaceGroups ArrangeProvFacesInGroup();
  // Groups of two faces and more, and the faces that stand alone.
  VekFaceGroups GetProvFacesGroup();
  VekListPtrVekFace GetProvSingleFaces();
  // It may come back with all that the item comes from.
  bool IsFileMissing();
  // Those that the model has no longer.
  int CountLostCells();
  // The features that made them are still there.
  bool MayLostCellsReturn();
  VekIDftLinkableObject_var GetRepOccurrence();
  VekIProduct_var GetProduct();
  using VekMappingElementExt::GetProduct;
  // Of a raster result. E_FAIL when one of them is missing.
  HRESULT GetProvTags(unsigned& body, unsigned& cell);
  HRESULT GetGMEOperatorReference(VekISpecObject_var& viewOperator) override;
  HRESULT GetGMEOperSegmentNumber(int& number) override;
  // Of an outline, as VekFindOutlineSide tells it; 0 for other items, and in older drawings.
  int GetOutlineSide() { return Fields().GetInteger("OutlineSide"); }
  // `side` is that of the line today.
  bool IsOfSide(const VekIDrawItem_var& line, int side);
  // Older drawings tell lines apart by where they were shown: these are the breaks that their view had then.
  // Empty for all that is known by where it would lie without breaks.
  VekRawColldouble GetBreaksThen();
  Polyline GetAsShownThen(Polyline unbroken);
  // It doesn't tell as exactly which line it stands for as one that is made for that side today.
  bool IsOfOlderDrawing(int outlineSide);
  // Empty unless the user gave it one.
  VekUnicodeString GetPointName() { return Fields().GetString("NameOfPoint"); }
  // Of a line that its source shares with others; nothing in older drawings. Pieces are told apart in its
  // frame.
  std::optional<VekLinePiece> GetPiece() { return VekLinePiece::Read(Fields().GetDoubles("PieceOfLine")); }
  // Older drawings tell a border of a cut from others without those that are in line with edges.
  bool IsKnownByWholeFace() { return SUCCEEDED(Has(kKnownByWholeFace)); }
  VekLineFrame GetLineFrame(const VekMathPlane& projection);
  // A piece of one is then told from the same others as a piece of the other one.
  bool HasSameLines(VekGenItemMappingElt2& other);
  std::optional<VekAreaPlace> GetAreaPlace() {
    return VekAreaPlace::Read(Fields().GetDoubles("PlaceOfArea"));
  }
  VekLineFrame GetAreaFrame(const VekMathPlane& projection);
  // Of the faces around an area, when it was last there.
  int GetLostAround() { return Fields().GetInteger("LostAroundArea"); }
  // An area went together with some of its faces, and comes back with them. What is seen there meanwhile is
  // another one.
  bool IsAway() { return SUCCEEDED(Has(kAway)) && CountLostCells() > GetLostAround(); }

  // ---- Recording. The internal parameters come first: links are made with them.
  HRESULT SetInternalParameter(const VekBody_var& body, VekIDftLinkableObject* repOccurrence, int raster);
  HRESULT SetProvFaces(const VekListPtrVekFace& faces, const VekIView_var& view, unsigned char flag);
  HRESULT SetProvEdges(const VekListPtrVekEdge& edges, const VekIView_var& view, unsigned char flag);
  HRESULT SetProvVertex(VekVertex* vertex, const VekIView_var& view, unsigned char flag);
  // Of an element that stands for the whole body.
  HRESULT SetProvBody(const VekBody_var& body, VekIDftLinkableObject* place, const VekIView_var& view);
  HRESULT SetProvTags(unsigned body, unsigned cell);
  // Tags last until the part is rebuilt only. The names beside them lead to those of today.
  HRESULT NameTags(const VekIDrawItem_var& item, const VekIView_var& view);
  void RenewTags();
  VekCell* GetNamedCell();  // the first one; null when the model has none any more
  // Of all cells that the names lead to: a hole may have parted an edge since.
  std::vector<unsigned> ListCellTags();
  // 0 when nobody knows it.
  unsigned GetBodyTag();
  HRESULT SetGMEOperatorReference(const VekISpecObject_var& viewOperator) override;
  HRESULT SetGMEOperSegmentNumber(int number) override;
  HRESULT SetOutlineSide(int side) { return Fields().SetInteger("OutlineSide", side); }
  // Before side and piece are recorded.
  void SetKnownWithoutBreaks();
  // Of an older drawing: before the breaks of its view change.
  void KeepBreaksThen();
  HRESULT SetPointName(const VekUnicodeString& name) { return Fields().SetString("NameOfPoint", name); }
  HRESULT SetPiece(const VekLinePiece& piece) { return Fields().SetDoubles("PieceOfLine", piece.Write()); }
  void ForgetPiece() {
    if (GetPiece()) Fields().SetDoubles("PieceOfLine", {});
  }
  HRESULT SetAreaPlace(const VekAreaPlace& place) {
    return Fields().SetDoubles("PlaceOfArea", place.Write());
  }
  HRESULT SetLostAround(int count) { return Fields().SetInteger("LostAroundArea", count); }
  void SetAway(bool isAway) {
    if (isAway != SUCCEEDED(Has(kAway))) isAway ? Add(kAway) : Remove(kAway);
  }
  // Drops the links to faces; the first link stays.
  HRESULT ResetProvFaces();

  HRESULT GetElementType(int& type) override;
  HRESULT IsProductValuated() override;
  HRESULT ResetCache() override;
  // Looks at the 3D model again. 1: it still stands for something; 2 or -1: it is to be removed.
  int InternalUpdate();
  void AfterUndoRedo() override {
    flags_ = kUnread;
    ResetCache();
  }

 private:
  enum Flag {
    kDeleted = 0x1,
    kFromFillet = 0x2,
    kFromSection = 0x4,
    kHidden = 0x8,
    kFromK1 = 0x10,
    kMigrated = 0x20,
    kFromWireOnly = 0x40,
    kFromPoint = 0x80,
    kBodyFilter = 0x100,
    kHLROperator = 0x200,
    kHRVOperator = 0x400,
    kFromHybrid = 0x800,
    kFromArea = 0x1000,
    kFromShownFace = 0x2000,
    kAway = 0x4000,
    kOfOnePart = 0x8000,
    kKnownWithoutBreaks = 0x10000,
    kKnownByWholeFace = 0x20000  // in older drawings by the first of the pieces in which others part it
  };
  static constexpr int kUnread = -1;
  void GetInfoSpec();
  HRESULT SetInfoSpec();
  HRESULT Has(Flag flag);
  HRESULT Add(Flag flag);
  HRESULT Remove(Flag flag);
  HRESULT Begin(Flag flag);

  // What became of all that is linked. A file that is missing may come back, with everything in it.
  enum class Links { kComplete, kFileMissing, kBroken };
  Links ComputeProvenance();
  void EnsureProvenance();
  bool AddCellsOf(VekIDftLinkableObject& link);
  bool AddCell(VekBaseUnknown* cell);
  bool FindProductOfRaster();
  void ForgetCells();
  template <class Cell>
  HRESULT SetCells(const VekListPtr<Cell>& cells, const VekIView_var& view, unsigned char flag);
  HRESULT LinkTo(VekBaseUnknown* element);
  HRESULT LinkToName(VekCell* cell, const VekIView_var& view, unsigned char flag);

  int flags_ = kUnread;
  bool computed_ = false;
  int lostCells_ = 0;
  bool isFirstLost_ = false, isMakerLost_ = false, isFileMissing_ = false;
  std::vector<VekBaseUnknown_var> held_;  // keeps the cells below alive
  VekFaceGroups faceGroups_;
  VekEdgeGroups edgeGroups_;
  VekVertex* vertex_ = nullptr;
  VekBody_var body_;
  VekIDftLinkableObject_var repOccurrence_;
  VekIProduct_var product_;
};
VEK_HANDLES(VekGenItemMappingElt2);
