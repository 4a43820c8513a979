// The data block of a generated edge, and where everything lies in it.
#pragma once

#include "items/item_adapter.h"

class VekGenItemData {
 public:
  // Fields of the block. The provenance tail begins at kFirstCell.
  enum IntegerField {
    kFlags = 1,
    kSectionFlags = 3,
    kGeometryTag = 5,
    kBodyTag = 6,
    kCellCount = 7,
    kFirstCell = 8
  };
  enum ObjectField { kSectionData = 1, kTransfo = 2, kRepInstance = 3, kFeature3D = 4 };
  // The flags. One show mode at a time.
  enum Flag {
    kVisible = 0x1,
    kHidden = 0x2,
    kHiddenByClient = 0x4,
    kNotDrawn = 0x8,
    kFromFillet = 0x10,
    kZigZag = 0x40,
    kInverted = 0x80,
    kReplaced = 0x100,
    kGeneration = 0x400,  // stays out of the provenance tables; the next three bits tell its kind
  };
  // Follows the cells of an edge once they are complete. Points have it in a field of its own.
  static constexpr int kClosed = -1;

  using DocumentKind = VekDrwItemAdpt::DocumentKind;
  using enum VekDrwItemAdpt::DocumentKind;

  explicit VekGenItemData(const VekIEarlySpec_var& early) : early_(early) {}

  // The 3D faces and edges that the edge comes from, in the order in which they were added.
  VekRawCollint GetCells(DocumentKind kind) const;
  // Cells of an older model share one owner: that of the last one added.
  void AddCells(DocumentKind kind, const VekRawCollint& cells, int owner = 0);
  int GetOwner() const { return early_->GetInteger(kFirstCell); }
  // The whole provenance is stored. Parts only.
  void CloseCells();
  bool AreCellsClosed() const;
  void ClearCells();
  // The tag of the face that a line without cells stands for; 0 for none.
  void SetFilletFace(int tag);
  int GetFilletFace() const;

  // The dittos through which an older model reaches the cells. Of a part only their number is stored: it
  // reads as so many zeros.
  void SetDittos(DocumentKind kind, const VekRawCollint& dittos);
  VekRawCollint GetDittos() const;

 private:
  int CountCells() const;
  void DropBehind(int field);

  VekIEarlySpec_var early_;
};
