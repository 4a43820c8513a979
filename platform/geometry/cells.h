// Cells of exact bodies, and the surfaces of fillets, which know their face.
#pragma once

#include <optional>

#include "platform/geometry/body.h"
#include "platform/geometry/factory.h"

namespace vek::geometry {

// The cell of one place in a body.
VekCell* NewCell(const CellPlace& place);

// Whether two faces run into each other along their common edge. Imported ones never do so quite exactly.
bool IsSmooth(const TopoDS_Edge& edge, const TopoDS_Face& face, const TopoDS_Face& other);

// What all cells have in common.
template <class Interface>
class CellOf : public Interface {
 public:
  explicit CellOf(const CellPlace& place) : place_(place) {}

  unsigned GetPersistentTag() override {
    if (place_.body && place_.body->GetFactory()) this->tag_ = place_.body->TagOf(place_.index);
    return this->tag_;
  }
  int BelongsTo(VekBody* body) override { return place_.body && place_.body == body; }
  void GetBoundingCells(VekListPtrVekCell& cells) override {
    if (!place_.body) return;
    for (int below : place_.body->Below(place_.index)) cells.Append(place_.body->CellAt(below));
  }
  HRESULT GetMathPoint(VekMathPoint& point) override { return E_FAIL; }
  void GetBoundingBox(VekMathBox& box) override;
  CellPlace* InKernel() override { return &place_; }

 protected:
  void SetFactory(VekGeoCont* factory) override {
    Interface::SetFactory(factory);
    if (VekGeometry* geometry = MadeGeometry()) VekGeoCont::MovePart(geometry, factory);
  }
  // Its point, curve or surface, once somebody asked for it.
  virtual VekGeometry* MadeGeometry() { return nullptr; }
  template <class Geometry>
  Geometry* Keep(Geometry* geometry) {
    if (place_.body && place_.body->GetFactory())
      VekGeoCont::PlacePart(geometry, place_.body->GetFactory(), place_.body->TagOf(place_.index) + 1);
    return geometry;
  }

  CellPlace place_;

 private:
  std::optional<VekMathBox> box_;  // of a round face it takes a millisecond
};

class VekCXVertex : public CellOf<VekVertex> {
  VEK_COMPONENT(VekCXVertex, VekVertex)
 public:
  using CellOf::CellOf;
  bool IsATypeOf(int kind) override { return kind == VekKindVertex; }
  int GetDimension() override { return 0; }
  VekGeometry* GetGeometry() override { return GetPoint(); }
  HRESULT GetMathPoint(VekMathPoint& point) override;
  VekPoint* GetPoint() override;

 private:
  VekGeometry* MadeGeometry() override { return point_; }
  VekPoint_var point_;
};

class VekCXEdge : public CellOf<VekEdge> {
  VEK_COMPONENT(VekCXEdge, VekEdge)
 public:
  using CellOf::CellOf;
  bool IsATypeOf(int) override { return false; }
  int GetDimension() override { return 1; }
  VekGeometry* GetGeometry() override { return GetCurve(); }
  HRESULT GetMathPoint(VekMathPoint& point) override;
  VekCurve* GetCurve() override;
  void GetLimits(VekCrvLimits& limits) override;
  void SetCurve(VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end) override;
  void GetVertices(VekVertex*& start, VekVertex*& end) override;
  HRESULT GetPointAndNormal(const VekCrvParam& parameter, VekMathPoint& point,
                            VekMathVector& normal) override;

 private:
  VekGeometry* MadeGeometry() override { return isBound_ ? nullptr : curve_.Get(); }
  VekCurve_var curve_;
  VekCrvLimits bound_;  // on a curve that is not its own
  bool isBound_ = false;
};

class FilletSupports;

class VekCXFace : public CellOf<VekFace> {
  VEK_COMPONENT(VekCXFace, VekFace)
 public:
  using CellOf::CellOf;
  ~VekCXFace() override;
  bool IsATypeOf(int) override { return false; }
  int GetDimension() override { return 2; }
  VekGeometry* GetGeometry() override { return GetSurface(nullptr); }
  VekSurface* GetSurface(short* orientation) override;
  void GetSurLimits(VekSurLimits& limits) override;
  VekPlane* GetPlane() override;
  void GetInteriorParam(VekSurParam& parameter) override;
  HRESULT GetNormalInside(VekMathVector& normal) override;
  short GetSideOf(VekCell* volume) override;
  void GetEdges(VekListPtrVekEdge& edges) override;

 private:
  VekGeometry* MadeGeometry() override { return surface_; }
  VekSurface_var surface_;
  // Found along all edges. A plate has as many as its holes, and each rim asks for them.
  std::optional<VekSurLimits> limits_;
  std::optional<VekSurParam> inside_;
  FilletSupports* fillet_ = nullptr;  // of its surface
};

class VekCXVolume : public CellOf<VekCell> {
  VEK_COMPONENT(VekCXVolume, VekCell)
 public:
  using CellOf::CellOf;
  bool IsATypeOf(int) override { return false; }
  int GetDimension() override { return 3; }
  VekGeometry* GetGeometry() override { return nullptr; }
};

// ---- Fillets ----

// The two faces that the face joins smoothly as a fillet does, or none. `alongLongSides`: it must join them
// along its longest edges.
std::vector<int> FindFilletNeighbours(VekCXBody& body, int face, bool alongLongSides);

// The supports are found through the face: fillets stand on each other, and would never let go.
class FilletSupports : public VekFilletSurface {
 public:
  explicit FilletSupports(VekCXFace* face) : face_(face) {}
  FilletSupports(const FilletSupports&) : VekBaseUnknown(), face_(nullptr) {}
  FilletSupports& operator=(const FilletSupports&) { return *this; }
  int GetNbSupports() override;
  VekGeometry* GetSupport(int position) override;
  bool GetDefinition(int&, VekPCurve*&) override { return false; }
  void LoseFace() { face_ = nullptr; }

 private:
  VekCXFace* face_;
};

class VekFilletCylinderZul : public VekCylinderZul, public FilletSupports {
  VEK_COMPONENT(VekFilletCylinderZul, VekCylinderZul)
 public:
  VekFilletCylinderZul(const Handle(Geom_Surface) & surface, VekCXFace* face)
      : VekCylinderZul(surface), FilletSupports(face) {}
  bool IsATypeOf(int kind) override { return kind == VekKindFillet || VekCylinderZul::IsATypeOf(kind); }
  VekGeometry* Copy() const override { return new VekFilletCylinderZul(*this); }
};

class VekGenericFilletZul : public SurfaceOfKernel<VekGenericFillet>, public FilletSupports {
  VEK_COMPONENT(VekGenericFilletZul, VekGenericFillet)
 public:
  VekGenericFilletZul(const Handle(Geom_Surface) & surface, VekCXFace* face)
      : SurfaceOfKernel(surface), FilletSupports(face) {}
  VekGeometry* Copy() const override { return new VekGenericFilletZul(*this); }
  void TakeOver(const VekGeometry& other) override { *this = static_cast<const VekGenericFilletZul&>(other); }
};

}  // namespace vek::geometry
