// One body on its way from a 3D source to the drawn edges of a view, and the faces that cutting gave it.
//
// Whoever cuts a body never changes its record: it makes a copy, changes that, and gives the document
// instance the new list.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/drafting/generation_protocol.h"
#include "platform/features/feature.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"
#include "preprocessing/poly_body.h"

class CuttingTool;

// A value that belongs to one record: a copy of the record starts without it.
template <class T>
struct NotCopied : T {
  NotCopied() = default;
  NotCopied(const NotCopied&) : T() {}
  NotCopied& operator=(const NotCopied&) { return *this; }
  using T::operator=;
};

// A representation that dies with its holder.
class OwnedRep {
 public:
  OwnedRep() = default;
  OwnedRep(const OwnedRep&) = delete;
  ~OwnedRep() { Reset(nullptr); }
  void Reset(VekRep* rep) {
    if (rep_ == rep) return;
    if (rep) rep->Hold();
    if (VekRep* old = Take()) old->Destroy();
    rep_ = rep;
  }
  VekRep* Take() {
    if (rep_) rep_->LetGo();
    return std::exchange(rep_, nullptr);
  }
  VekRep* Get() const { return rep_; }

 private:
  VekRep* rep_ = nullptr;
};

// What made a face of a body. The side of a breakout runs along its profile, what closes it is its end.
enum class FaceMaker {
  kNone,
  kSection,
  kDetail,
  kBreakoutSide,
  kBreakoutEnd,
  kBox,
  kBoxInDefaultLook,  // some older drawings show it like any edge
  kScrew,
};
// Such faces show the material that was cut.
constexpr bool ShowsMaterial(FaceMaker maker) {
  return maker == FaceMaker::kSection || maker == FaceMaker::kBreakoutSide ||
         maker == FaceMaker::kBreakoutEnd || maker == FaceMaker::kBox;
}

// A face that a cutting tool gave a body: hatched when the body's lines are drawn.
struct VekDrwFacStruct {
  VekFace_var Face;
  VekPolyFace* PolyFace = nullptr;
  VekBody_var Body;  // tool body; of a body's own face its retrieved body
  FaceMaker Maker = FaceMaker::kNone;
  int SegmentNumber = 0;  // of the profile, from 1
  int GenerationVersion = 0;
  VekBaseUnknown_var Tool;  // element of the profile
  VekBaseUnknown_var LinkableFeature;
  VekISpecObject_var Operator;
  const VekMathTransformation* Transformation = nullptr;  // the tool's
};

struct VekDrwSolStruct {
  enum Flag : unsigned {
    kUncutInSections = 0x1,
    kHiddenLines = 0x2,
    kNotDrawn = 0x4,  // it is there for its points, or for another dimension
    kExcluded = 0x8,  // from all cutting: every operator leaves it whole
    kWires = 0x10,
    kPoints = 0x20,
    kAutoHide = 0x40,
    kUncutInSections2 = 0x80,
    kNoBreakouts = 0x100,
    kNoScrewNut = 0x200,
    kUnshaded = 0x400,  // lines without shading behind them
  };
  // Classes of bodies. Threads bring their own cells with them.
  enum Class { kOrdinary = 0, kThread = 1, kThreadInHole = 2, kTemporary = 3, kSymbol = 4 };

  int State = 1;              // 0: a cut left nothing of it
  VekBody_var Body;           // exact; null when there is none
  VekBody_var RetrievedBody;  // as it came, before any cut
  VekDrwPolyBody_var PolyBody;
  VekListValVekGeometry_var Geometries;  // filled faces
  int Tag = 0;
  int BodyClass = kOrdinary;
  unsigned Flags = 0;

  // ---- Where it comes from
  VekBaseUnknown_var LinkableFeature;            // the request
  VekISpecObject_var BodyFeature;                // null when the request says it all
  std::optional<VekZulJournalList> JournalList;  // of the exact operations that made Body
  VekDrwPolyBodyJournal_var PolyJournal;
  // Where the mesh was cut in place of the body: faces as they came, and what stood for each in the mesh.
  std::vector<std::pair<VekFace_var, VekPolyFace*>> MeshedFaces;
  std::vector<std::shared_ptr<CuttingTool>> Tools;  // that cut it so far: some of its faces are theirs
  std::vector<VekDrwFacStruct> OperatorFaces;       // that 3D boxes gave it, as they left it
  VekBaseUnknown_var ProvenanceObject;              // of the operation: a fillet's faces, a section's element
  VekBaseUnknown_var ProfileElement;
  VekIDftGenApplicativeInfoContainer_var RequestInfo, ResultInfo;

  // ---- Where it stands, below the document instance
  std::optional<VekMathTransformation> Placement;
  std::optional<VekMathTransformation> ToolTransformation;  // that a cut adds, as a turned piece of a section

  // ---- How it is shown
  std::optional<VekVisPropertiesValues> VisualProperties;        // of the result
  std::optional<VekVisPropertiesValues> SecondVisualProperties;  // of its place in the product
  VekHandle<VekListOfVekDftGenOperatorType> OperatorTypes;       // that must not cut it
  bool IsReplaced = false;                                       // other elements stand for its edges
  struct {
    int Color = 0, LineType = 0, Width = 0;
  } GraphicPriority;  // other than 0: the source's own wish
  static constexpr int kBackground = 100;
  NotCopied<std::optional<int>> PriorityGroup;
  NotCopied<OwnedRep> Rep;

  // ---- Cells that come with a thread
  VekFace_var AuxiliaryFace;
  VekListPtrVekEdge Edges, SecondEdges;
  VekListPtrVekFace Faces;
  VekBaseUnknown_var ThreadInfo;
  NotCopied<VekListValVekBaseUnknown_var> ThreadSymbols;

  // The name of what it was requested from.
  VekUnicodeString GetBodyName() const;
  bool Inhibits(VekDftGenOperatorType type) const { return OperatorTypes && OperatorTypes->Locate(type) > 0; }
  // The caller owns it then.
  VekRep* TakeRep() { return Rep.Take(); }
  void SetRep(VekRep* rep) { Rep.Reset(rep); }
  // The record takes the journal over. Null leaves it without one.
  void SetOwnedJournal(std::unique_ptr<VekZulJournalList> journal);
};
using SolidRecords = std::vector<std::shared_ptr<VekDrwSolStruct>>;
