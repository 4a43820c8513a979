// Operators that make bodies, and the journal of what became of which cell.
//
// An operator is released by whoever made it; `VekOwned` does that. One that cannot be made is null. It
// throws when it fails, and answers a null body when nothing is left. A result is always a new body in the
// factory, with cells of its own, also where nothing was cut.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/geometry/topology.h"

class VekMathTransformation;

// ---- Journal ----

namespace vek {
class HistoryBlock;  // what one operation did; shared by all journals that know of it
}

// One face that an operation made.
class VekZulJournalItem {
 public:
  enum Type { kMadeFace = 21, kChangedFace = 31 };
  VekZulJournalItem* GetNext() const { return next_; }
  int GetType() const { return type_; }
  VekGeometry* GetConstructedObject() const { return object_; }

 private:
  friend class VekZulJournalList;
  Type type_ = kMadeFace;
  VekGeometry* object_ = nullptr;
  VekZulJournalItem* next_ = nullptr;
};

class VekZulJournal {
 public:
  virtual ~VekZulJournal() = default;
};
using VekListPtrVekZulJournal = VekListPtr<VekZulJournal>;

// It keeps the bodies that it knows of in memory, so its answers hold also after their removal. Copies are
// cheap.
class VekZulJournalList : public VekZulJournal {
 public:
  // It starts with what the parent knows.
  explicit VekZulJournalList(VekSoftwareConfiguration* configuration = nullptr,
                             VekZulJournalList* parent = nullptr);

  // A copy, which the caller owns. With a parent, that one takes over what this one knows, and is answered.
  VekZulJournalList* Duplicate(VekZulJournalList* parent = nullptr, int copy = 1) const;
  // Takes over what the other one knows; the other stays the caller's.
  void InsertJournal(const VekZulJournalList* other);

  // What the object has become: nothing when it was deleted, itself when the journal never met it.
  void FindLasts(VekGeometry* object, VekListPtrVekGeometry& images, int request = 1) const;
  // What the object was made from: 0 the oldest ancestors, 1 the direct ones; itself when it has none. An
  // edge where two faces were cut descends from both, a vertex on a cut edge from the edge.
  void FindFirsts(VekGeometry* object, VekListPtrVekGeometry& ancestors, int request = 0) const;

  // Nothing was done yet, or without a journal.
  bool IsEmpty() const { return blocks_.empty(); }
  // From the oldest; null when no operation left a face. Items live until the journal changes.
  VekZulJournalItem* GetFirst() const;

  // The journal that tools without arguments write to. Not owned.
  static void SetCurrentJournal(VekZulJournalList* journal);
  static VekZulJournalList* GetCurrentJournal();

  // For operators.
  void Add(std::shared_ptr<const vek::HistoryBlock> block);

 private:
  std::vector<std::shared_ptr<const vek::HistoryBlock>> blocks_;  // in the order of the operations
  mutable std::vector<VekZulJournalItem> items_;
};

// What creation functions need to know. It may go as soon as the operator exists.
class VekTopData {
 public:
  explicit VekTopData(VekSoftwareConfiguration* = nullptr, VekZulJournalList* journal = nullptr)
      : journal_(journal) {}
  VekZulJournalList* GetJournal() const { return journal_; }

 private:
  VekZulJournalList* journal_;
};

// ---- Operators ----

class VekPGMOperator : public VekZulRefCounted {
 public:
  virtual void SetOption(int) {}
  virtual void Run() = 0;
  virtual VekBody* GetResult() = 0;
};

class VekIZulDynBoolean : public VekPGMOperator {};
enum VekDynBooleanOperation { VekDynCommon = 2, VekDynDifference = 3 };
// Difference: the first body without the second.
VekIZulDynBoolean* VekPGMCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second);
VekIZulDynBoolean* VekZulCreateDynBoolean(VekGeoFactory* factory, VekTopData* data, int operation,
                                          VekBody* first, VekBody* second);

// As a lead screw, whose edges hold the way around a hundred turns: that makes whatever looks at it closely
// slow.
bool VekIsLongThread(VekBody* body);

// Side 1: the common part, in the lower dimension of both; of surfaces that cross, a line. Side -1: `b`
// without `a`.
VekPGMOperator* VekPGMCreateTopRelimitBody(VekGeoFactory* factory, VekTopData* data, VekBody* a, VekBody* b,
                                           int side);

class VekPGMTopBoolean : public VekZulRefCounted {
 public:
  virtual void SetOption(int) {}
  // Operation 1: the common part. Null when there is none.
  virtual VekBody* Run(VekBody* tool, VekBody* operand, int operation = 1) = 0;
};
VekPGMTopBoolean* VekPGMCreateTopBooleanOperator(VekGeoFactory* factory, VekTopData* data,
                                                 VekBody* = nullptr);

// A solid swept from a contour. The journal leads from each curve of the contour to its side face, and from a
// limiting plane to its cap.
class VekPGMDynPrism : public VekPGMOperator {
 public:
  // 0 the start, 1 the end: an offset from the support along the direction …
  virtual void SetLimit(int which, double offset) = 0;
  // … or up to a plane, and beyond it by the offset.
  virtual void SetLimit(int which, VekPlane* upTo, double offset = 0) = 0;
};
// The contour is one circle, or a closed chain of curves in order, some of which may run backwards.
VekPGMDynPrism* VekPGMCreateDynPrism(VekGeoFactory* factory, VekTopData* data,
                                     const VekMathDirection& direction, const VekListPtrVekGeometry& contour,
                                     VekSurface* support);

// One face bounded by curves on its surface.
class VekPGMSkin : public VekPGMOperator {
 public:
  virtual void SetMode(int) {}
  // A hole.
  virtual void AddLoop(int count, VekPCurve** curves, const VekCrvLimits* limits = nullptr) = 0;
};
VekPGMSkin* VekPGMCreateTopOldSkin(VekGeoFactory* factory, VekTopData* data, VekSurface* surface, int count,
                                   VekPCurve** curves, VekBody* = nullptr);

// A wire of curves, each over its own limits when none are given. Orientations are 1 and -1.
VekPGMOperator* VekPGMCreateTopWire(VekGeoFactory* factory, VekTopData* data, int count, VekCurve** curves,
                                    const VekCrvLimits* limits = nullptr,
                                    const short* orientations = nullptr);
VekPGMOperator* VekPGMCreateTopOldWire(VekGeoFactory* factory, VekTopData* data, int count, VekCurve** curves,
                                       const VekCrvLimits* limits = nullptr,
                                       const short* orientations = nullptr);
VekPGMOperator* VekPGMCreateEdgeOperator(VekGeoFactory* factory, VekTopData* data, VekCurve* curve,
                                         const VekCrvLimits& limits);

// Copies of the faces, sewn together where they meet.
VekPGMOperator* VekPGMDynCreateShellBody(VekGeoFactory* factory, VekTopData* data,
                                         const VekListPtrVekFace& faces);

// The wire, projected along the direction onto the shell.
VekPGMOperator* VekZulCreateTopProject(VekGeoFactory* factory, VekTopData* data, VekBody* wire,
                                       VekBody* shell, const VekMathDirection& direction);

VekPGMOperator* VekPGMCreateDynTransformation(VekGeoFactory* factory, VekTopData* data,
                                              const VekMathTransformation& transformation, VekBody* body);

// Exact bodies stay exact: never made.
class VekPGMConverter : public VekPGMOperator {
 public:
  virtual void SetSag(double sag) = 0;
};
inline VekPGMConverter* VekPGMCreateConverterToPolyhedralBody(VekGeoFactory*, VekTopData*, VekBody*) {
  return nullptr;
}

// Topology in one plane. Side codes: -1 inside, 0 on the boundary, 1 outside. Arrays belong to the caller.
class VekIPGMTopologicalOperator : public VekZulRefCounted {
 public:
  virtual void SetSkin(VekBody* skin) = 0;
  // Splits the edges of the wire where they cross the boundary of the face. One code an edge, in order along
  // the wire.
  virtual void RelimitWireByFace(VekBody* wire, VekFace* face, int& count, short*& codes) = 0;
  // The edge stays; each piece is a body of its own in the factory.
  virtual void SplitEdgeByFace(VekEdge* edge, VekFace* face, int& count, VekEdge**& pieces, short*& codes,
                               int = 1) = 0;
  // Null when nothing is left.
  virtual VekBody* Intersect(VekBody* skin, VekBody* face) = 0;
  virtual VekBody* Subtract(VekBody* face, VekBody* skin) = 0;
  // Lets go of a wire, or of one edge of it.
  virtual void Detach(VekBody* wire, VekEdge* edge = nullptr) = 0;
  virtual void Remove(VekBody* body) = 0;
};
VekIPGMTopologicalOperator* VekPGMCreateTopologicalOperator(VekGeoFactory* factory, VekTopData* data,
                                                            VekBody* = nullptr);

// ---- Copies ----

// Copies curves, surfaces, faces and bodies into a factory. A curve on a surface keeps its surface when that
// lives there already, else a copy of the surface comes along once for all.
class VekCloneManager {
 public:
  VekCloneManager(VekGeoFactory* destination, int mode, VekSoftwareConfiguration* = nullptr);
  void Add(VekGeometry* object, VekGeometry* target = nullptr);
  void Run();
  VekGeometry* ReadImage(VekGeometry* object) const;  // null when there is none

 private:
  VekGeoFactory_var destination_;
  std::vector<VekGeometry_var> objects_;
  std::unordered_map<VekBaseUnknown*, VekGeometry*> images_;
};

// Moves objects. Type 10 makes moved copies; types 3 and 50 move in place what lives in the destination, and
// copy the rest. A curve on a plane keeps its plane: its parameters change.
class VekTransfoManager {
 public:
  VekTransfoManager(const VekMathTransformation& transformation, VekGeoFactory* destination, int type,
                    VekSoftwareConfiguration* = nullptr);
  ~VekTransfoManager();
  void Add(VekGeometry* object);
  void Run();
  VekGeometry* ReadImage(VekGeometry* object) const;  // null when there is none

 private:
  std::unique_ptr<VekMathTransformation> transformation_;
  VekGeoFactory_var destination_;
  int type_;
  std::vector<VekGeometry_var> objects_;
  std::unordered_map<VekBaseUnknown*, VekGeometry*> images_;
};
