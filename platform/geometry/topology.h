// Bodies and their cells: vertices, edges, faces and volumes.
//
// The cells of a body come in one fixed order, the same on every run and after the document was opened again.
#pragma once

#include <vector>

#include "platform/geometry/curves_surfaces.h"

namespace vek::kernel {
struct CellPlace;
}
class TopoDS_Shape;

class VekCellHashTable;
class VekSoftwareConfiguration;
VEK_HANDLES(VekDomain);
VEK_HANDLES(VekVertex);

// ---- Cells ----

class VekCell : public VekGeometry {
  VEK_DECLARE_INTERFACE(VekCell, VekGeometry)
  virtual int GetDimension() = 0;  // 0 vertex, 1 edge, 2 face, 3 volume
  virtual int BelongsTo(VekBody* body) = 0;
  // Its point, curve or surface; null for a volume.
  virtual VekGeometry* GetGeometry() = 0;
  virtual void GetBoundingCells(VekListPtrVekCell& cells) = 0;
  // The point of a vertex, the middle of an edge; fails for a face.
  virtual HRESULT GetMathPoint(VekMathPoint& point) = 0;
  virtual void GetBoundingBox(VekMathBox& box) = 0;
  virtual vek::kernel::CellPlace* InKernel() { return nullptr; }
};

class VekVertex : public VekCell {
  VEK_DECLARE_INTERFACE(VekVertex, VekCell)
  virtual VekPoint* GetPoint() = 0;
};

class VekEdge : public VekCell {
  VEK_DECLARE_INTERFACE(VekEdge, VekCell)
  virtual VekCurve* GetCurve() = 0;
  // Parameters of its start and of its end on that curve. An edge runs with its curve.
  virtual void GetLimits(VekCrvLimits& limits) = 0;
  // Binds the edge of a wire to the curve that it was made from.
  virtual void SetCurve(VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end) = 0;
  virtual void GetVertices(VekVertex*& start, VekVertex*& end) = 0;
  void GetEndPoints(VekPoint*& start, VekPoint*& end) {
    VekVertex *first = nullptr, *second = nullptr;
    GetVertices(first, second);
    start = first ? first->GetPoint() : nullptr;
    end = second ? second->GetPoint() : nullptr;
  }
  // The normal is that of the first face at the edge; fails for an edge without faces.
  virtual HRESULT GetPointAndNormal(const VekCrvParam& parameter, VekMathPoint& point,
                                    VekMathVector& normal) = 0;
};

class VekFace : public VekCell {
  VEK_DECLARE_INTERFACE(VekFace, VekCell)
  // `orientation`: 1 when the surface's normal is the face's, else -1.
  virtual VekSurface* GetSurface(short* orientation = nullptr) = 0;
  virtual void GetSurLimits(VekSurLimits& limits) = 0;
  // Null unless the surface is a plane.
  virtual VekPlane* GetPlane() = 0;
  // Of a point inside the face.
  virtual void GetInteriorParam(VekSurParam& parameter) = 0;
  // The face's normal there, which points out of the material. Fails where the surface has none.
  virtual HRESULT GetNormalInside(VekMathVector& normal) = 0;
  // On which side of the face's normal the volume lies: -1 behind it, as in every sound solid, 1 before it, 0
  // when the face does not bound it.
  virtual short GetSideOf(VekCell* volume) = 0;
  virtual void GetEdges(VekListPtrVekEdge& edges) = 0;
};

// ---- Bodies ----

// A connected piece of a body: lump, shell, wire or lone vertex. Positions count from 1.
class VekDomain : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekDomain)
  virtual int GetDimension() = 0;
  virtual int GetNbCells() = 0;
  virtual VekCell* GetCell(int position) = 0;
};

class VekBody : public VekGeometry {
  VEK_DECLARE_INTERFACE(VekBody, VekGeometry)
  virtual void GetBoundingBox(VekMathBox& box) = 0;
  virtual int GetDimension() = 0;  // the highest of its cells; -1 for an empty body
  virtual bool GetInfinite() = 0;  // some surface has no bounds
  virtual void GetCells(int dimension, VekListPtrVekCell& cells) = 0;
  // For lists of one kind; the dimension is then that of the kind.
  void GetCells(int dimension, VekListPtrVekFace& faces);
  void GetCells(int dimension, VekListPtrVekEdge& edges);
  // The caller deletes the table.
  VekCellHashTable* GetCells(int dimension);
  virtual int GetNbCells() = 0;  // over all dimensions
  virtual int BelongsTo(VekCell* cell) = 0;
  // The cells of that dimension next to the cell: of a higher dimension, those that it bounds; of its own,
  // those that share a boundary with it; of a lower one, its boundary. Answers their number.
  virtual int GetNeighbours(VekCell* cell, int dimension, VekListPtrVekCell& neighbours) = 0;
  virtual int GetNbDomains() = 0;
  virtual VekDomain* GetDomain(int position) = 0;  // from 1
  // Copies the domain into this body.
  virtual void AddDomain(VekDomain* domain) = 0;
  virtual const TopoDS_Shape* InKernel() { return nullptr; }
};

// Of all these bodies or cells together; entries may be null.
template <class Piece>
VekMathBox GetBoundingBox(const VekListPtr<Piece>& pieces) {
  VekMathBox all;
  for (Piece* piece : pieces) {
    VekMathBox box;
    if (piece) piece->GetBoundingBox(box);
    all.AddBox(box);
  }
  return all;
}

// Cells in their order, found in no time.
class VekCellHashTable {
 public:
  explicit VekCellHashTable(VekListPtrVekCell cells);
  int Size() const { return cells_.Size(); }
  VekCell* Get(int position) const { return cells_[position]; }  // from 1
  // Its position, 0 when it is not there.
  int Find(VekCell* cell) const;

 private:
  VekListPtrVekCell cells_;
  std::vector<std::pair<VekCell*, int>> sorted_;
};

class VekPGMTopTools {
 public:
  // 0: the modeler holds exact bodies only.
  static int IsAZulPolyhedralTopology(VekBody*) { return 0; }
  // As VekFace::GetSideOf, for the material of the body: -1 on a sound solid, 0 when the face is not in the
  // body.
  static int GetBoundedDomains(VekFace* face, VekBody* body, int = 1);
  // Whether the two faces at the edge run on into each other.
  static bool IsSmooth(VekEdge* edge, VekBody* body);
  // The jump of the normal, in radians, or of the curvature; 0 within the tolerance. Null: its own body.
  static double GetCurvatureStep(VekEdge* edge, VekBody* body, VekSoftwareConfiguration* configuration,
                                 double tolerance);
};

// Shared by both faces, or null.
VekEdge* GetCommonEdge(VekFace* a, VekFace* b, VekIContainer* = nullptr);
// Answered by names of faces.
class VekINameOfFace : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekINameOfFace)
  virtual VekFace_var GetFace() = 0;  // the first of its pieces; null when it is gone
};
VEK_HANDLES(VekINameOfFace);
// The surface behind a face or its name, or the object itself when it is one; null for anything else.
VekSurface_var VekGetSurfaceOf(VekBaseUnknown* element);
// 33 when that is a cylinder, else 0.
int VekFGetType(VekBaseUnknown* element);
