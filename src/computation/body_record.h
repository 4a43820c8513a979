// A body that the hidden-line computer draws, with all that dresses its edges.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/drafting/links.h"
#include "preprocessing/info_records.h"
#include "preprocessing/solid_record.h"

class VekHLRFace;

// What the computer gets for one body.
struct HlrBodyInput {
  // Bits of `type`.
  enum Type : unsigned {
    kWireInfos = 0x1,     // with kSolidSection: its faces carry wireframe geometry
    kSkinSection = 0x2,   // cut by a section that is a view
    kSolidSection = 0x4,  // cut by a section that is a cut
    kDetail = 0x8,
    kCutFaces = 0x10,  // breakouts and 3D boxes made faces
    kFillet = 0x20,
  };
  std::shared_ptr<VekDrwSolStruct> solid;
  VekMathTransformation placement;  // from the body to the model
  unsigned type = 0;
  int hiddenLines = VekDrwNoHiddenLines;  // VekDrwHiddenLines
  int filletMode = 0;                     // VekFilletRepresentation
  VekIDftLinkableObject_var owner;        // its representation in the product
  std::vector<VekDrwHLRInfo_var> infos;   // of faces, and of the whole
  VekListPtrVekFace facesToRelateTo;      // edges that touch none of them are not drawn
};

struct VekDrwHLRBodyRecord : HlrBodyInput {
  // One for each info. Exact faces have no polyhedral face and the other way round; some infos have neither.
  struct FaceInfo {
    VekFace_var face;
    VekPolyFace* polyFace;
    VekBaseUnknown_var tool;  // operator, element of its profile, or one of the records of infos
    FaceMaker maker;
    int segmentNumber;
  };

  explicit VekDrwHLRBodyRecord(const HlrBodyInput& input);

  bool Is(unsigned types) const { return (type & types) != 0; }
  bool IsWireSection() const { return (type & (kWireInfos | kSolidSection)) == (kWireInfos | kSolidSection); }
  bool IsSection() const { return Is(kSkinSection | kSolidSection); }
  bool IsThread() const {
    return solid->BodyClass == VekDrwSolStruct::kThread || solid->BodyClass == VekDrwSolStruct::kThreadInHole;
  }
  // Persistent provenance, or only for this computation, or none of its own.
  bool HasProvenance() const {
    return solid->BodyClass == VekDrwSolStruct::kOrdinary || solid->BodyClass == VekDrwSolStruct::kTemporary;
  }
  // 3 when the body does not say.
  int GetBodyDimension() const;
  // Null when nothing was cut.
  const VekZulJournalList* Journal() const {
    return solid->JournalList && !solid->JournalList->IsEmpty() ? &*solid->JournalList : nullptr;
  }
  // What the face or edge was before any cut: itself when nothing was cut. None for null.
  VekListPtrVekGeometry GetAncestors(VekGeometry* object, int request = 0) const;
  // To the feature that the body is, as its product shows it. A new one each time.
  VekIDftLinkableObject_var MakeLink() const;
  // What is said of the face; null when it came with the model.
  const FaceInfo* FindInfo(const VekHLRFace& face) const;
  // Where an operator cut a surface, no face is left of it: the edge alone tells. Nothing for solids.
  std::optional<FaceInfo> FindCutOfSurface(VekEdge* edge) const;

  std::vector<FaceInfo> faceInfos;
  VekISpecObject_var specification;     // the feature that the body is
  VekIDftLinkableObject_var feature3D;  // the same as a link; made with the first item
  int managerIndex = 0;

 private:
  mutable int dimension_ = -1;
  // Positions in `faceInfos`, by the face; made when the first one is looked for.
  mutable std::optional<std::unordered_map<VekBaseUnknown*, std::size_t>> infoOfFace_;
};

// They stay where they are in memory.
using BodyRecords = std::deque<VekDrwHLRBodyRecord>;
